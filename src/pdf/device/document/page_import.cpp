#include "pdf/device/document/page_import.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <map>
#include <tuple>

#include "pdf/device/pdf_device.h"
#include "pdf/input/appearances.h"
#include "pdf/input/copy.h"
#include "pdf/input/page_content.h"
#include "pdf/objects/page.h"
#include "pdf/objects/stream.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

std::string BoxText(const RectF& box) {
  std::string text = "[";
  for (double corner : {box.left, box.bottom, box.right, box.top}) text += PDFFloatToStr(corner) + " ";
  text.back() = ']';
  return text;
}

// Those that several pages inherit are an object that the file itself does not list.
std::string ResourcesOf(const InputPage& page, const InputCopy& copy) {
  const std::string& resources = page.attributes.resources;
  return resources.starts_with("<<") ? copy.TextFor(resources) : resources;
}

// A page of the input file in the new tree. It keeps its number, so links to it still lead there.
class PageOfInputFile : public TQXPDFPage {
 public:
  PageOfInputFile(TQXPDFDevice* owner, const InputPage& page, const InputCopy& copy)
      : TQXPDFPage(owner), generation(page.generation) {
    FObjNumber = page.number;
    CurrentPageSize72cx = static_cast<float>(page.Width());
    CurrentPageSize72cy = cy72 = static_cast<float>(page.Height());
    const InputPageAttributes& attributes = page.attributes;
    // The structure tree that the numbers of its marks belong to does not come along, and what would run
    // when the page is opened must not.
    FExtra = copy.TextFor(page.entries.TextWithout(
        {"Type", "Parent", "StructParents", "Resources", "MediaBox", "CropBox", "Rotate", "AA"}));
    FExtra += "/Resources " + ResourcesOf(page, copy) + "\n/MediaBox " + BoxText(page.Box());
    if (attributes.cropBox) FExtra += "\n/CropBox " + BoxText(*attributes.cropBox);
    if (attributes.rotate != 0) FExtra += "\n/Rotate " + IntToStr(attributes.rotate);
  }

  std::string AsReferenceString() override {
    return IntToStr(AsReferenceNr()) + " " + IntToStr(generation) + " R";
  }

  void WriteIt() override {
    UpdateXRef();
    Owner->XRef().at(static_cast<size_t>(FObjNumber)).generation = static_cast<uint16_t>(generation);
    Owner->RawWriteLN(IntToStr(FObjNumber) + " " + IntToStr(generation) + " obj\r\n<<");
    Owner->RawWriteLN("/Type/Page/Parent " + FParentPages->AsReferenceString());
    Owner->RawWriteLN(FExtra);
    Owner->RawWriteLN(">>\r\nendobj");
  }

 private:
  int32_t generation;
};

// The entry of the catalog that says which layers are shown. Without it, readers show all of them.
std::string LayersOf(const InputPdf& file) {
  const InputValue layers = InputDictionary(file.Resolve(file.Trailer().Find("Root"))).Find("OCProperties");
  return file.IsDictionary(layers) ? std::string(layers.text) : std::string();
}

struct HiddenLayers {
  bool any = false, switchThemselves = false;  // as those that are only seen on paper
};

HiddenLayers FindHiddenLayers(const InputPdf& file, const std::string& layers) {
  const InputDictionary all(file.Resolve(InputScanner(layers).Value()));
  const InputDictionary shown(file.Resolve(all.Find("D")));
  const auto lists = [&](std::string_view key) {
    const InputValue list = file.Resolve(shown.Find(key));
    return list.kind == InputValue::Array && InputScanner(list.Inside()).Value().kind != InputValue::None;
  };
  const bool isOff = file.Resolve(shown.Find("BaseState")).AsName() == "OFF" || lists("OFF");
  return {isOff || lists("AS"), lists("AS")};
}

// The objects of the file keep their numbers; those of the device follow behind the highest one.
void MakeRoomForObjects(TQXPDFDevice& device, const InputPdf& file) {
  if (device.Enciphers()) throw Error("Pages of a file cannot be taken into an encrypted document");
  const std::string version = "1." + IntToStr(std::max(device.FPDFVersion, 4));
  if (device.OutputPosition() == 0) {
    device.RawWriteLN("%PDF-" + std::max(version, std::string(file.Version())));
    device.RawWriteLN("%\xE2\xE3\xCF\xD3");
  }
  device.XRef().resize(static_cast<size_t>(file.ObjectCount()), {.state = XRefEntry::Free});
}

void WriteObjects(TQXPDFDevice& device, const InputPdf& file, InputCopy& copy,
                  const std::vector<InputPage>& pages, InputContentReader& reader) {
  std::string layers = LayersOf(file);
  // An archive has them only when it must: its first standard forbids them, the second asks for more.
  const HiddenLayers hidden = FindHiddenLayers(file, layers);
  const bool hidesLayers = hidden.any || (!layers.empty() && copy.HidesByShownLayers());
  if (device.FPDFAMode != vexaaOff && !hidesLayers) layers.clear();
  layers = copy.TextFor(layers);
  copy.Take(layers);
  copy.Write(device);
  device.FCatalog->FLayers = layers;
  if (device.FPDFAMode == vexaaOff) return;
  const bool firstStandard = device.FPDFAMode == vexaaLevelA || device.FPDFAMode == vexaaLevelB;
  const auto showsText = [&](const InputPage& page) { return reader.ShowsText(page); };
  if (copy.NamesFonts() && (copy.HasForms() || std::ranges::any_of(pages, showsText)))
    device.Error(qxeText, u"The file is no PDF/A: the pages taken over lack a font");
  if (firstStandard && hidesLayers)
    device.Error(qxeText, u"The file is no PDF/A-1: the pages taken over have layers that hide something");
  if (!firstStandard && hidden.switchThemselves)
    device.Error(qxeText, u"The file is no PDF/A: the pages taken over have layers that switch themselves");
  if (firstStandard && copy.HasSoftMasks())
    device.Error(qxeText, u"The file is no PDF/A-1: the pages taken over are transparent in parts");
}

// Moves the lower left corner of the page, as it is turned, to the origin.
std::string ShownMatrix(const InputPage& page) {
  const RectF& box = page.Box();
  auto text = [](std::string_view turn, double x, double y) {
    return std::string(turn) + " " + PDFFloatToStr(x) + " " + PDFFloatToStr(y);
  };
  switch (page.attributes.rotate) {
    case 90: return text("0 -1 1 0", -box.bottom, box.right);
    case 180: return text("-1 0 0 -1", box.right, box.top);
    case 270: return text("0 1 -1 0", box.top, -box.left);
    default: return text("1 0 0 1", -box.left, -box.bottom);
  }
}

// What the file cuts off, such as the marks of a print shop, is no part of the page that viewers show. A cut
// that leaves nothing is a mistake.
RectF ShownPart(const InputPage& page) {
  const RectF& box = page.Box();
  const RectF cut = page.attributes.cropBox.value_or(box);
  const RectF part{std::max(box.left, cut.left), std::min(box.top, cut.top), std::min(box.right, cut.right),
                   std::max(box.bottom, cut.bottom)};
  return part.left < part.right && part.bottom < part.top ? part : box;
}

void WriteContents(TQXPDFStream& form, const InputContent& contents, const InputCopy& copy) {
  form.FNoFilter = true;
  form.FContents = contents.Data();
  form.FPresetFilter = copy.TextFor(contents.filter);
  if (!contents.parameters.empty())
    form.AnyStreamParams.append("/DecodeParms ").append(copy.TextFor(contents.parameters)).append("\n");
  form.WriteEnd();
}

struct Drawing {
  std::string operators, resources;
};

// The contents of a page, which are a form themselves, and its annotations above them.
Drawing DrawAll(const std::string& contents, const std::vector<InputAppearance>& annotations,
                const InputCopy& copy) {
  std::string operators = "/Page Do\n", forms = "/Page " + contents, layers;
  for (size_t i = 0; i < annotations.size(); ++i) {
    const auto& [form, place, layer, words, width, height, object] = annotations[i];
    const std::string number = IntToStr(static_cast<int64_t>(i));
    forms.append("/A").append(number).append(" ").append(form);
    if (!layer.empty()) {
      layers.append("/L").append(number).append(" ").append(copy.TextFor(layer));
      operators.append("/OC/L").append(number).append(" BDC ");
    }
    operators += "q ";
    for (const double value : {place.m11, place.m12, place.m21, place.m22, place.dx, place.dy}) {
      AppendFixed(operators, value, 5);
      operators += ' ';
    }
    operators.append("cm /A").append(number).append(layer.empty() ? " Do Q\n" : " Do Q EMC\n");
  }
  return {std::move(operators), "<</XObject<<" + forms + ">>/Properties<<" + layers + ">>>>"};
}

void CountPage(TQXPDFDevice& device, const InputPage& page) {
  constexpr int64_t kWidth = 10000;
  ++device.FInputFilePageCount;
  device.FInputPDFList.push_back(Round(page.ShownWidth()) * kWidth + Round(page.ShownHeight()));
}

// 0 size of the data (i32)   4 number of the page (i32)   8 set by the host: stop (i32)   16 1 (i32)
// 28 width   32 height (floats, points)   44 address of the data (u64)
// True when the host wants no more.
bool CallHost(TQXPDFDevice& device, const InputPage& page, int32_t number, const std::string& content) {
  std::array<uint8_t, 104> record{};
  auto put = [&record](size_t at, auto value) { std::memcpy(record.data() + at, &value, sizeof value); };
  auto size = static_cast<int32_t>(std::min<int64_t>(std::ssize(content), INT32_MAX));
  put(0, size);
  put(4, number);
  put(16, int32_t(1));
  put(28, static_cast<float>(page.Width()));
  put(32, static_cast<float>(page.Height()));
  put(44, reinterpret_cast<uintptr_t>(content.data()));
  device.QXGlobalEvent(device.ParentPtr, kEngineReadsPage, size, record.data());
  int32_t stop = 0;
  std::memcpy(&stop, record.data() + 8, sizeof stop);
  return stop != 0;
}

// Readers draw the words of fields themselves only where there is a form.
void DrawValuesOfFields(TQXPDFDevice& device, const InputPdf& file, const InputDictionary& fileForm,
                        const InputPage& page, InputCopy& copy) {
  bool isWhole = true;
  for (const InputAppearance& field : PrintedAppearances(file, fileForm, page, isWhole))
    if (field.words && field.annotation > 0)
      copy.GiveAppearance(field.annotation,
                          device.DrawWords(*field.words, Round(field.width), Round(field.height)));
}

}  // namespace

void TakePagesOver(TQXPDFDevice& device, const InputPdf& file, const std::vector<InputPage>& pages,
                   bool atTheEnd) {
  InputCopy copy(file);
  InputContentReader reader(device, file);
  std::vector<std::unique_ptr<TQXPDFPage>> taken;
  for (const InputPage& page : pages) {
    reader.Check(page);
    taken.push_back(std::make_unique<PageOfInputFile>(&device, page, copy));
    copy.Take(taken.back()->FExtra);
  }
  MakeRoomForObjects(device, file);
  const InputDictionary fileForm = FormOf(file);
  for (const InputPage& page : pages) DrawValuesOfFields(device, file, fileForm, page, copy);
  WriteObjects(device, file, copy, pages, reader);
  for (std::unique_ptr<TQXPDFPage>& page : taken) {
    if (atTheEnd) {
      device.AppendAtEnd(std::move(page));
    } else {
      device.FCatalog->AddPage(std::move(page));
      ++device.FInputFilePageCount;
    }
  }
}

void ImportPagesAsForms(TQXPDFDevice& device, InputPdf& file, std::vector<InputPage> pages) {
  InputCopy copy(file);
  InputContentReader reader(device, file);
  struct ContentsForm {
    int64_t pages = 0;
    std::string reference;  // once it is written
  };
  struct Parts {
    const InputContent* contents = nullptr;
    std::vector<InputAppearance> annotations;
    ContentsForm* form = nullptr;
  };
  const InputDictionary fileForm = FormOf(file);
  std::vector<Parts> parts;
  // Pages that draw the same share it, which may be thousands.
  std::map<std::tuple<const InputContent*, std::string_view, std::string>, ContentsForm> forms;
  std::map<const char*, std::string> resourcesOfNotes;  // which share those of their page, by their place
  bool isWhole = true;
  for (InputPage& page : pages) {
    page.attributes.mediaBox = ShownPart(page);
    Parts& read = parts.emplace_back(&reader.Stored(page), PrintedAppearances(file, fileForm, page, isWhole));
    const InputContent& contents = *read.contents;
    if (const InputValue own = page.entries.Find("Resources");
        own.kind == InputValue::Dictionary && !read.annotations.empty()) {
      std::string& object = resourcesOfNotes[own.text.data()];
      if (object.empty()) object = file.MakeObject(own);
      page.attributes.resources = object;
    } else {
      page.attributes.resources = ResourcesOf(page, copy);
    }
    copy.Take(page.attributes.resources);
    read.form = &forms[{&contents, page.attributes.resources, BoxText(page.Box())}];
    if (++read.form->pages == 1) {
      copy.Take(contents.filter);
      copy.Take(contents.parameters);
    }
    for (const InputAppearance& annotation : read.annotations) {
      copy.Take(annotation.layer);
      if (annotation.words) continue;
      copy.Take(annotation.form);
      copy.GiveResources(annotation.form, page.attributes.resources);
    }
  }
  MakeRoomForObjects(device, file);
  WriteObjects(device, file, copy, pages, reader);
  for (size_t i = 0; i < pages.size(); ++i) {
    const InputPage& page = pages[i];
    Parts& read = parts[i];
    CountPage(device, page);
    const std::string box = BoxText(page.Box());
    Drawing drawing{{}, page.attributes.resources};
    for (InputAppearance& annotation : read.annotations)
      if (annotation.words)
        annotation.form =
            device.DrawWords(*annotation.words, Round(annotation.width), Round(annotation.height));
    isWhole &= std::erase_if(read.annotations, [](const auto& each) { return each.form.empty(); }) == 0;
    const bool hasOwnForm = !read.annotations.empty() || read.form->pages > 1;
    if (hasOwnForm) {
      std::string& reference = read.form->reference;
      if (reference.empty()) {
        TQXPDFStream contents(&device, 'I');
        contents.AnyStreamParams =
            "\n/Type/XObject/Subtype/Form\n/BBox " + box + "\n/Resources " + drawing.resources + "\n";
        WriteContents(contents, *read.contents, copy);
        reference = contents.AsReferenceString();
      }
      drawing = DrawAll(reference, read.annotations, copy);
    }
    TQXPDFStream& form =
        *device.AddXFORM(u"inpage" + IntToStr16(device.FInputFilePageCount), Round(page.ShownWidth()),
                         Round(page.ShownHeight()), 72, 72, 0, drawing.resources, box, ShownMatrix(page));
    if (hasOwnForm) {
      form.FContents = drawing.operators;
      form.WriteEnd();
    } else {
      WriteContents(form, *read.contents, copy);
    }
    read = {};
  }
  if (!isWhole)
    device.Error(qxeText, u"Notes on the pages of the input file are not shown: they have no drawing");
}

void HandPagesToHost(TQXPDFDevice& device, const InputPdf& file, const std::vector<InputPage>& pages) {
  InputContentReader reader(device, file);
  int32_t handed = 0;
  for (const InputPage& page : pages) {
    CountPage(device, page);
    std::string content = reader.Decoded(page);
    if (content.empty() || !device.QXGlobalEvent) continue;
    if (CallHost(device, page, ++handed, content)) return;
  }
}

}  // namespace vexa
