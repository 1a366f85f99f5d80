/*
 * Keeps lists of pointers to class descriptors and picks from them by name or extension. StartCore
 * creates the global registry with one object class in it; units then add and remove their own
 * descriptors, which must outlive their stay in the lists. Order of registration decides between
 * candidates: object classes are searched from the newest to the oldest, paragraph editors from
 * the oldest on.
 */
#include "wordproc/core/io/registry.h"

#include <algorithm>
#include <array>

#include "platform/files/random.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

template <class Class>
void RemoveClasses(std::vector<const Class*>& list, std::initializer_list<const Class*> classes) {
  // Descriptors are compared by address, and each one passed removes a single occurrence. A class
  // registered twice needs two removals; one that is not in the list is skipped.
  for (const Class* removed : classes)
    if (const auto found = std::ranges::find(list, removed); found != list.end()) list.erase(found);
}

std::string RandomClipboardKey() {
  std::array<uint8_t, 20> bytes;
  RandomBytes(bytes);
  std::string key;
  // The remainder runs from 0 to 31, giving characters from 65 ('A') to 96. As 256 is a multiple
  // of 32, each of them is equally likely.
  for (uint8_t byte : bytes) key += static_cast<char>('A' + byte % 32);
  return key;
}

}  // namespace

template <class Base>
bool TQXFormatClass<Base>::UseForFilterName(std::u16string_view format) const {
  const auto same = [wanted = ToUtf8(format)](std::string_view known) { return SameText(known, wanted); };
  return same(name) || std::ranges::any_of(formatNames, same);
}
// The header declares these two as extern templates and the body of UseForFilterName is here, so a
// further base class needs its own line.
template struct TQXFormatClass<TQXCustomTextReader>;
template struct TQXFormatClass<TQXCustomTextWriter>;

const ClassInfo TQuorileBasicEnviroment::kClass{"TQuorileBasicEnviroment"};

void TQuorileBasicEnviroment::Assign(const TPersistent* source) {
  // The cast gives nullptr for a null source as well as for another class, and both leave this
  // registry unchanged. Otherwise the lists are replaced, not extended; parEditors_ and
  // OnMailMergeGetText keep their own values.
  const auto* other = dynamic_cast<const TQuorileBasicEnviroment*>(source);
  if (!other) return;
  readers_ = other->readers_;
  writers_ = other->writers_;
  objectClasses_ = other->objectClasses_;
  OnCreate = other->OnCreate;
  OnCreateObject = other->OnCreateObject;
  DefaultImageClass = other->DefaultImageClass;
}

void TQuorileBasicEnviroment::Loaded() {
  if (OnCreate) OnCreate(*this);
}

void TQuorileBasicEnviroment::RegisterReader(std::initializer_list<const TQXReaderClass*> classes) {
  readers_.insert(readers_.end(), classes);
}

void TQuorileBasicEnviroment::RegisterWriter(std::initializer_list<const TQXWriterClass*> classes) {
  writers_.insert(writers_.end(), classes);
}

void TQuorileBasicEnviroment::RegisterQXObject(std::initializer_list<const TQXObjectClass*> classes) {
  objectClasses_.insert(objectClasses_.end(), classes);
}

void TQuorileBasicEnviroment::RegisterParEditor(std::initializer_list<const TQXInplaceEditorClass*> classes) {
  parEditors_.insert(parEditors_.end(), classes);
}

void TQuorileBasicEnviroment::UnRegisterReader(std::initializer_list<const TQXReaderClass*> classes) {
  RemoveClasses(readers_, classes);
}

void TQuorileBasicEnviroment::UnRegisterWriter(std::initializer_list<const TQXWriterClass*> classes) {
  RemoveClasses(writers_, classes);
}

void TQuorileBasicEnviroment::UnRegisterQXObject(std::initializer_list<const TQXObjectClass*> classes) {
  RemoveClasses(objectClasses_, classes);
}

void TQuorileBasicEnviroment::UnRegisterParEditor(
    std::initializer_list<const TQXInplaceEditorClass*> classes) {
  RemoveClasses(parEditors_, classes);
}

const TQXObjectClass* TQuorileBasicEnviroment::GetQXObjectForExtension(TQXRTFDataCollectionBase* document,
                                                                       std::u16string_view extension) const {
  if (extension.starts_with(u'.')) extension.remove_prefix(1);
  // Asked before the test for an empty extension, so the event can also override
  // DefaultImageClass. An extension of "." has become empty by now and is treated the same way.
  if (const TQXObjectClass* chosen = OnCreateObject ? OnCreateObject(document, extension) : nullptr)
    return chosen;
  if (extension.empty()) return DefaultImageClass;
  // Going backwards lets a unit registered later take over an extension from an earlier one.
  for (auto known = objectClasses_.rbegin(); known != objectClasses_.rend(); ++known)
    if ((*known)->UseForExtension(extension)) return *known;
  // The base class is tried last without being registered; nullptr means that nobody takes the
  // extension.
  return TQXObject::kClass.UseForExtension(extension) ? &TQXObject::kClass : nullptr;
}

const TQXInplaceEditorClass* TQuorileBasicEnviroment::FindParEditor(std::u16string_view inplaceClass) const {
  const auto found = std::ranges::find(parEditors_, inplaceClass, &TQXInplaceEditorClass::inplaceClass);
  return found == parEditors_.end() ? nullptr : *found;
}

int TQuorileBasicEnviroment::GetScreenPX() const {
  return QXScreenPixelsPerInch;
}

int TQuorileBasicEnviroment::GetScreenPY() const {
  return QXScreenPixelsPerInch;
}

int TQuorileBasicEnviroment::GetPrinterPX() const {
  return QXScreenPixelsPerInch;
}

int TQuorileBasicEnviroment::GetPrinterPY() const {
  return QXScreenPixelsPerInch;
}

TQuorileBasicEnviroment* QuorileGlobalEnviroment = nullptr;

const std::string& QXInternalClipboardKey() {
  // The string is allocated once and not destroyed, so the reference remains usable while other
  // static objects are torn down at exit.
  static const std::string& key = *new std::string(RandomClipboardKey());
  return key;
}

void StartCore() {
  if (QuorileGlobalEnviroment) return;
  // The global pointer is set only after registration has succeeded; if that throws, unique_ptr
  // frees the registry and a later call can start again.
  auto environment = std::make_unique<TQuorileBasicEnviroment>();
  environment->RegisterQXObject({&TQXTempSaveTextObjHelper::kClass});
  QuorileGlobalEnviroment = environment.release();
}

}  // namespace vexa
