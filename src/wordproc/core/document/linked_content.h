// Pictures and texts that a text only names.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

class TQXCustomTextReader;
class TQXRTFDataCollectionBase;
class TQXTextObj;

// These ask the document's owner and then its host, before anything is fetched. True when one of them has
// answered.
bool AskForLinkedImage(TQXRTFDataCollectionBase& document, TQXCustomTextReader* reader,
                       std::u16string_view loadPath, std::u16string_view address, TQXTextObj* textObject);
bool AskForLinkedText(TQXRTFDataCollectionBase& document, TQXCustomTextReader* reader,
                      std::u16string_view loadPath, std::u16string_view address, std::string& text);

}  // namespace vexa
