// The classes that the process knows: readers, writers, embedded objects and editors inside paragraphs.
// Units register theirs at their start and take them away at their end; in between the lists are only read.
//
//   const TQXReaderClass kReader{"TQXRTFReader", CreateReaderOf<TQXRTFReader>, kNames, LooksLikeRtf};
//   QuorileGlobalEnviroment->RegisterReader({&kReader});
#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "platform/runtime/component.h"
#include "wordproc/core/basics/print_options.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TCanvas;
struct TQXObjectClass;

// How an input begins, for readers to say whether it is theirs.
struct InputHead {
  std::string_view text;    // 64 KB at most, without a byte order mark; UTF-16 has become UTF-8
  bool isWhole = true;      // no more follows
  bool isTextFile = false;  // its name speaks of plain text, or of a format that another reader has
};

template <class Base>
struct TQXFormatClass {
  std::string_view name;
  std::unique_ptr<Base> (*create)(TQXRTFDataCollectionBase& document);
  std::span<const std::string_view> formatNames = {};   // and extensions, without their dot
  bool (*recognizes)(const InputHead& head) = nullptr;  // only readers
  // Only readers. This one may fail for damaged input, where others give the text before the damage.
  bool mayRefuse = false;

  // Whether the text is the name of the class or one of its format names, in any letter case.
  bool UseForFilterName(std::u16string_view format) const;
  bool UseForContents(const InputHead& head) const { return recognizes && recognizes(head); }
};
using TQXReaderClass = TQXFormatClass<TQXCustomTextReader>;
using TQXWriterClass = TQXFormatClass<TQXCustomTextWriter>;
extern template struct TQXFormatClass<TQXCustomTextReader>;
extern template struct TQXFormatClass<TQXCustomTextWriter>;

template <class Reader>
std::unique_ptr<TQXCustomTextReader> CreateReaderOf(TQXRTFDataCollectionBase& document) {
  return std::make_unique<Reader>(document);
}
template <class Writer>
std::unique_ptr<TQXCustomTextWriter> CreateWriterOf(TQXRTFDataCollectionBase& document) {
  return std::make_unique<Writer>(document);
}

struct TQXInplaceEditorClass {
  std::u16string_view inplaceClass;
  std::unique_ptr<TQuorileInplaceEditorAbstractBase> (*create)(int paragraphObjectType);
};

// What the painter sees of a print job, to which several editors may add their pages.
struct QXSharedPrinting {
  int combinedPrintPageCount = 0;
  int printing = 0;
  int pageNr = 0;
  TQXPrintOptions options;
};

class TQuorileBasicEnviroment : public TComponent {
 public:
  static const ClassInfo kClass;
  const ClassInfo& Class() const override { return kClass; }

  // Takes the readers, writers and object classes of another registry, with its events and its image class.
  void Assign(const TPersistent* source) override;
  void Loaded() override;

  // In the order of registration: the first reader or writer that fits is taken.
  const std::vector<const TQXReaderClass*>& ReaderList() const { return readers_; }
  const std::vector<const TQXWriterClass*>& WriterList() const { return writers_; }

  void RegisterReader(std::initializer_list<const TQXReaderClass*> classes);
  void RegisterWriter(std::initializer_list<const TQXWriterClass*> classes);
  void RegisterQXObject(std::initializer_list<const TQXObjectClass*> classes);
  void RegisterParEditor(std::initializer_list<const TQXInplaceEditorClass*> classes);
  void UnRegisterReader(std::initializer_list<const TQXReaderClass*> classes);
  void UnRegisterWriter(std::initializer_list<const TQXWriterClass*> classes);
  void UnRegisterQXObject(std::initializer_list<const TQXObjectClass*> classes);
  void UnRegisterParEditor(std::initializer_list<const TQXInplaceEditorClass*> classes);

  // For an extension, with or without its dot, or a class name. The last class that fits is taken.
  virtual const TQXObjectClass* GetQXObjectForExtension(TQXRTFDataCollectionBase* document,
                                                        std::u16string_view extension) const;
  const TQXInplaceEditorClass* FindParEditor(std::u16string_view inplaceClass) const;  // letter case counts

  // What text is measured on, and pixels an inch. The base has no devices and answers the screen's for all.
  virtual TCanvas* GetScreenReference() { return nullptr; }
  virtual TCanvas* GetPrinterReference() { return nullptr; }
  virtual int GetScreenPX() const;
  virtual int GetScreenPY() const;
  virtual int GetPrinterPX() const;
  virtual int GetPrinterPY() const;

  const TQXObjectClass* DefaultImageClass = nullptr;     // for an empty extension
  static inline thread_local QXSharedPrinting printing;  // other threads convert while one prints

  std::function<void(TQuorileBasicEnviroment&)> OnCreate;
  // A class that it answers holds over all registered ones.
  std::function<const TQXObjectClass*(TQXRTFDataCollectionBase*, std::u16string_view extension)>
      OnCreateObject;
  std::function<void(TObject* sender, std::u16string_view fieldName, TObject* contents)> OnMailMergeGetText;

 private:
  std::vector<const TQXReaderClass*> readers_;
  std::vector<const TQXWriterClass*> writers_;
  std::vector<const TQXObjectClass*> objectClasses_;
  std::vector<const TQXInplaceEditorClass*> parEditors_;
};

// There from StartCore on.
extern TQuorileBasicEnviroment* QuorileGlobalEnviroment;

// What files say of the program that wrote them.
constexpr std::string_view QXProductName = "Vexa";
constexpr std::string_view QXVersionText = "8.0.0.0 Standard";

// Enciphers what editors of this process hand each other through the clipboard; new in every process.
const std::string& QXInternalClipboardKey();

// Before every unit that registers something.
void StartCore();

}  // namespace vexa
