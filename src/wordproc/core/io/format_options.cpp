#include <algorithm>

#include "platform/text/unicode.h"
#include "wordproc/core/io/reader_writer.h"

namespace vexa {
namespace {

struct OptionWord {
  std::u16string_view word;
  bool QXFormatOptions::*flag;
};

constexpr OptionWord kOptionWords[] = {
    {u"-listimages,", &QXFormatOptions::listImages},
    {u"-softlinebreaks,", &QXFormatOptions::softLineBreaks},
    {u"-onlybody,", &QXFormatOptions::onlyBody},
    {u"-dontwriteopengroups,", &QXFormatOptions::dontWriteOpenGroups},
    {u"-noparnames,", &QXFormatOptions::noParNames},
    {u"-nocompression,", &QXFormatOptions::noCompression},
    {u"-writeheaderfooter,", &QXFormatOptions::writeHeaderFooter},
    {u"-inheritparattr,", &QXFormatOptions::inheritParAttr},
    {u"-ignorefonts,", &QXFormatOptions::ignoreFonts},
    {u"-clipboardoperation,", &QXFormatOptions::clipboardOperation},
    {u"-ignorefontsize,", &QXFormatOptions::ignoreFontSize},
    {u"-nostyles,", &QXFormatOptions::noStyles},
    {u"-noimages,", &QXFormatOptions::noImages},
    {u"-basetext,", &QXFormatOptions::baseText},
    {u"-nomergefields,", &QXFormatOptions::noMergeFields},
    {u"-divtree,", &QXFormatOptions::divTree},
    {u"-nohyperlinks,", &QXFormatOptions::noHyperlinks},
    {u"-nobookmarks,", &QXFormatOptions::noBookmarks},
    {u"-novariables,", &QXFormatOptions::noVariables},
    {u"-nobinary,", &QXFormatOptions::noBinary},
    {u"-nopageinfo,", &QXFormatOptions::noPageInfo},
    {u"-nopagebreaks,", &QXFormatOptions::noPageBreaks},
    {u"-nodefaultfont,", &QXFormatOptions::noDefaultFont},
    {u"-ignorekeepn,", &QXFormatOptions::ignoreKeepN},
    {u"-ignorecollapsedpar,", &QXFormatOptions::ignoreCollapsedPar},
    {u"-alwaysembed,", &QXFormatOptions::alwaysEmbed},
    {u"-dontnesttable,", &QXFormatOptions::dontNestTable},
    {u"-dontaddrtfvariables", &QXFormatOptions::dontAddRTFVariables},
    {u"-nostarttags", &QXFormatOptions::noStartTags},
    {u"-noafsprotected", &QXFormatOptions::noAfsProtected},
    {u"-utf8", &QXFormatOptions::utf8},
    {u"-addoutlinelevels", &QXFormatOptions::addOutlineLevels},
    {u"-noinplaceeditors", &QXFormatOptions::noInplaceEditors},
};

// Cuts the quoted path behind the word out of the options. Without a closing quote it reaches to their end.
std::optional<std::u16string> TakeQuotedPath(std::u16string& options, std::u16string_view wordAndQuote) {
  const size_t word = FoldAscii(options).find(wordAndQuote);
  if (word == std::u16string::npos) return std::nullopt;
  const size_t start = word + wordAndQuote.size();
  const size_t length = std::min(options.find(u'"', start), options.size()) - start;
  std::u16string path = options.substr(start, length);
  options.erase(start, length);
  return path;
}

}  // namespace

QXOptionWords::QXOptionWords(std::u16string_view format) {
  const size_t dash = format.find(u'-');
  if (dash == std::u16string_view::npos) return;
  std::u16string options(format.substr(dash));
  imgPath = TakeQuotedPath(options, u"-imgpath:\"");
  cssPath = TakeQuotedPath(options, u"-csspath:\"");
  words_ = FoldAscii(options) + u',';
}

std::optional<int> QXOptionWords::NumberBehind(std::u16string_view word) const {
  constexpr int kLargest = 99'999'999;
  size_t at = words_.find(word);
  if (at == std::u16string::npos) return std::nullopt;
  int number = 0;
  for (at += word.size(); words_[at] >= u'0' && words_[at] <= u'9' && number <= kLargest; ++at)
    number = number * 10 + (words_[at] - u'0');
  return number;
}

void TQuorileReaderWriter::SetOptions(std::u16string_view format) {
  const QXOptionWords words(format);
  opt.noNumStyles = !words.Has(u"-usenumstyles,");
  for (const OptionWord& option : kOptionWords)
    if (words.Has(option.word)) opt.*option.flag = true;

  if (words.imgPath) opt.defImgPath = false;
  if (words.imgPath && !words.imgPath->empty()) opt.imgPath = *words.imgPath;
  if (words.cssPath && !words.cssPath->empty()) opt.cssPath = *words.cssPath;
  if (const std::optional<int> codePage = words.NumberBehind(u"-codepage")) {
    opt.codePage = *codePage;
    opt.hasCodePage = true;
  }
}

}  // namespace vexa
