// Which parts of a message are its texts.
#pragma once

#include <vector>

#include "platform/mime/message.h"

namespace vexa::mail {

using Texts = std::vector<const TMimePart*>;

// Of alternatives the last page is the best. In an archive the first text is the page, and the others with an
// address are its frames. Messages that earlier versions have saved repeat each page as plain text. A picture
// that stands between texts is one of them, as phones write it.
Texts TextsIn(const TMimePart& part, bool repeatsPages);
void AddFrames(Texts& texts,
               const TMimePart& message);  // the pages that others show within them, behind these
void EraseShownInPages(Texts& texts);      // the pictures to which a page gives a place of its own
bool SayNothing(const Texts& texts);
const TMimePart* PlainText(const TMimePart& part);  // the first that says something
// For a message without a text of its own: the first page that is attached, or else the first plain text.
const TMimePart* AttachedText(const TMimePart& part);

bool IsPage(const TMimePart& part);
bool IsPicture(const TMimePart& part);
bool IsUtf16(const TMimePart& part);

}  // namespace vexa::mail
