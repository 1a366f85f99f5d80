#include "host/references/references.h"

#include <mutex>
#include <unordered_map>

#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

// Smaller numbers have meanings of their own where a reference is taken.
constexpr int32_t kFirstReference = 1001;

struct ReferenceTable {
  struct Entry {
    TObject* object;
    // Only compared, so that a made-up number never leads into the document of another thread.
    const TQXRTFDataCollectionBase* document;
  };

  std::mutex lock;
  std::unordered_map<int32_t, Entry> entries;
  int32_t next = kFirstReference;
};

// Never destroyed, since documents may outlive the static objects.
ReferenceTable& TheReferences() {
  static auto* table = new ReferenceTable;
  return *table;
}

// The object holds it, and so its end takes the entry out.
struct ReferenceTicket : TObject {
  ~ReferenceTicket() override {
    ReferenceTable& table = TheReferences();
    const std::lock_guard lock(table.lock);
    table.entries.erase(number);
  }
  int32_t number = 0;
};

template <class Object>
int32_t Enter(Object& object, const TQXRTFDataCollectionBase* document) {
  if (!object.hostTicket) object.hostTicket = std::make_unique<ReferenceTicket>();
  int32_t& number = static_cast<ReferenceTicket&>(*object.hostTicket).number;
  ReferenceTable& table = TheReferences();
  const std::lock_guard lock(table.lock);
  while (number == 0) {
    if (!table.entries.contains(table.next)) number = table.next;
    table.next = table.next == INT32_MAX ? kFirstReference : table.next + 1;
  }
  table.entries[number] = {&object, document};
  return number;
}

template <class Object>
Object* Resolve(int64_t number, const TQXRTFDataCollectionBase* document) {
  if (number < kFirstReference || number > INT32_MAX || !document) return nullptr;
  ReferenceTable& table = TheReferences();
  const std::lock_guard lock(table.lock);
  const auto found = table.entries.find(static_cast<int32_t>(number));
  if (found == table.entries.end() || found->second.document != document) return nullptr;
  return dynamic_cast<Object*>(found->second.object);
}

}  // namespace

int32_t ReferenceOf(TQXTextStyle* paragraphOrStyle) {
  if (!paragraphOrStyle) return 0;
  const TQXRTFDataBlock* block = paragraphOrStyle->RTFDataBlock();
  return Enter(*paragraphOrStyle, block ? block->DataCollection() : nullptr);
}

int32_t ReferenceOf(TQXTextObj* object) {
  return object ? Enter(*object, object->DataCollection()) : 0;
}

int32_t ReferenceOf(TQXObject* embedded) {
  return embedded ? Enter(*embedded, embedded->ParentDataCollection()) : 0;
}

bool StandsInText(const TParagraph& par) {
  return par.ParentParentPar()->FirstSibling() == FirstParOf(par.RTFData());
}

TParagraph* ParagraphOfReference(int64_t number, const TQXRTFDataCollectionBase* document) {
  TParagraph* par = Resolve<TParagraph>(number, document);
  return par && par->Document() == document && StandsInText(*par) ? par : nullptr;
}

TQXTextObj* TextObjectOfReference(int64_t number, const TQXRTFDataCollectionBase* document) {
  TQXTextObj* object = Resolve<TQXTextObj>(number, document);
  const TParagraph* par = object ? object->ParentPar() : nullptr;
  return par && par->Document() == document && StandsInText(*par) ? object : nullptr;
}

TQXObject* EmbeddedOfReference(int64_t number, const TQXRTFDataCollectionBase* document) {
  TQXObject* embedded = Resolve<TQXObject>(number, document);
  return embedded && document->VerifyQXObject(embedded) ? embedded : nullptr;
}

bool IsAlive(int32_t number) {
  ReferenceTable& table = TheReferences();
  const std::lock_guard lock(table.lock);
  return table.entries.contains(number);
}

bool IsInUse(const TQXTextStyle& paragraphOrStyle) {
  const auto* par = dynamic_cast<const TParagraph*>(&paragraphOrStyle);
  return !par || StandsInText(*par);
}

// A reader offers images before they have their place.
bool IsInUse(const TQXTextObj& object) {
  return !object.ParentPar() || object.ParentPar()->Document();
}

}  // namespace vexa
