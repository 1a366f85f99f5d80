// Which parts of a message are its texts.
#pragma once

#include <vector>

#include "platform/mime/message.h"

namespace vexa::mail {

using Texts = std::vector<const TMimePart*>;

// Finds the texts in a part. Of alternatives the last page is the best. In an archive the first text is the
// page, and the others with an address are its frames. Messages that earlier versions have saved repeat each
// page as plain text. A picture that stands between texts is one of them, as phones write it.
Texts TextsIn(const TMimePart& part, bool repeatsPages);
// Puts the pages that others show in their frames behind these.
void AddFrames(Texts& texts, const TMimePart& message);
void EraseShownInPages(Texts& texts);  // takes out the pictures that a page shows at a place of its own
bool SayNothing(const Texts& texts);
const TMimePart* PlainText(const TMimePart& part);  // the first that says something
// For a message without a text of its own: the first page that is attached, or else the first plain text.
const TMimePart* AttachedText(const TMimePart& part);

bool IsPage(const TMimePart& part);
bool IsPicture(const TMimePart& part);
bool IsUtf16(const TMimePart& part);

}  // namespace vexa::mail
