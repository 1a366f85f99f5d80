#include "host/link/errors.h"

#include <optional>

#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr std::u16string_view kErrorMessages[] = {
    u"OK",
    u"OK: ResultValue (integer) has been set",
    u"OK: ResultName (unicode) has been set",
    u"OK: We have copied data to buffer 2",
    u"OK: Please request the data string return value",
    u"OK: Please request the HGloabal return value",
    u"OK: Please request the interface return value",
    u"OK: We have an extended return value. Please request it.",
    u"OK: A dialog has been opened",
    u"%s",
    u"Command %d -> Exception %s: \"%s\"",
    u"Parameter for message %s is null!",
    u"Buffer[%d] for message %s does not have the correct size %d!",
    u"The value %d for \"param\" is not supported",
    u"The parameter \"%s\" is not supported",
    u"Command %d -> IO error \"%s\"!",
    u"Editor is not Initialized",
    u"Method \"%s\" is not implemented",
    u"Command ID %d is too large",
    u"Command ID %d not found",
    u"File %s does not exist",
    u"Name %s does not exist",
    u"The value %d is not allowed for parameter %s",
    u"The value %d cannot be used as property id",
    u"Currently no attribute interface has been selected!",
    u"Currently no style has been selected. QXAT_BaseStyle can be used.",
    u"Cannot find Style %s!",
    u"No text block is currently active!",
    u"No or incorrect XML data loaded since <%s> was not found. Use QXDLL_DATA_SETXML!",
    u"This API requires some other API to be used before",
    u"Cannot access interface %s!",
    u"Dialog %d is not implemented!",
    u"",
};
static_assert(std::size(kErrorMessages) == errLast + 1);

std::optional<std::u16string> FillMessage(std::u16string_view message, ErrorArguments arguments) {
  std::u16string text;
  auto next = arguments.begin();
  for (size_t at; (at = message.find(u'%')) != message.npos; message.remove_prefix(at + 2), ++next) {
    const bool wantsNumber = message[at + 1] == u'd';
    if (next == arguments.end() || wantsNumber != std::holds_alternative<int>(*next)) return std::nullopt;
    text += message.substr(0, at);
    if (wantsNumber)
      text += IntToStr16(std::get<int>(*next));
    else
      text += std::get<std::u16string_view>(*next);
  }
  return text.append(message);
}

}  // namespace

std::u16string ErrorText(TQXErrNr number, ErrorArguments arguments) {
  if (number <= errLast)
    if (auto text = FillMessage(kErrorMessages[number], arguments)) return *text;
  return u"### INTERNAL ### wrong parameters to ErrorMsg " + IntToStr16(number);
}

}  // namespace vexa
