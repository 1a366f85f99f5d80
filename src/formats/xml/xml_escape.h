// Characters as they stand in the text and the values of XML.
#pragma once

#include <string>

namespace vexa {

enum class XmlQuotes { ByName, ByNumber };  // &quot; or &#34;

// Appends nothing for what XML cannot hold.
inline void AppendXmlEscaped(std::u16string& markup, char16_t c, XmlQuotes quotes) {
  switch (c) {
    case u'&': markup += u"&amp;"; break;
    case u'<': markup += u"&lt;"; break;
    case u'>': markup += u"&gt;"; break;
    case u'"': markup += quotes == XmlQuotes::ByName ? u"&quot;" : u"&#34;"; break;
    case u'\'': markup += quotes == XmlQuotes::ByName ? u"&apos;" : u"&#39;"; break;
    case u'\t': markup += u"&#9;"; break;  // in a value they would become blanks
    case u'\n': markup += u"&#10;"; break;
    case u'\r': markup += u"&#13;"; break;
    default:
      if (c >= u' ' && c < 0xFFFE) markup += c;
  }
}

}  // namespace vexa
