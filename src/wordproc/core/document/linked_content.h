// Pictures that a text only names.
#pragma once

#include <string_view>

namespace vexa {

class TQXCustomTextReader;
class TQXRTFDataCollectionBase;
class TQXTextObj;

// Asks the document's owner and then its host, before anything is fetched. True when one of them has
// answered.
bool AskForLinkedImage(TQXRTFDataCollectionBase& document, TQXCustomTextReader* reader,
                       std::u16string_view loadPath, std::u16string_view address, TQXTextObj* textObject);

}  // namespace vexa
