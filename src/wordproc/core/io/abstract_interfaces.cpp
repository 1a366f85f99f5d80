/*
 * Default bodies for two bases: reading a package entry as text, and answering a host's query for
 * an interface.
 */
#include "wordproc/core/io/abstract_interfaces.h"

#include <cstring>

#include "platform/text/code_pages.h"

namespace vexa {

std::u16string TQXIoZIPInterfaceAbstract::ExtractToString(std::u16string_view name) {
  TMemoryStream entry;
  if (!ExtractToStream(name, entry)) return {};
  const std::string_view bytes = entry.Bytes();
  if (!bytes.starts_with("\xFF\xFE")) return FromSystem(bytes);
  // The mark is skipped and an odd last byte dropped: 7 bytes give 2 characters.
  std::u16string text((bytes.size() - 2) / 2, u'\0');
  std::memcpy(text.data(), bytes.data() + 2, text.size() * 2);
  return text;
}

Status TQXCollectionItem::QueryInterface(const Guid& id, void** object) {
  *object = id == IUnknown::kId ? static_cast<IUnknown*>(this) : nullptr;
  if (!*object) return kStatusNoInterface;
  AddRef();
  return kStatusOk;
}

}  // namespace vexa
