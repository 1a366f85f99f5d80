// An embedded object whose picture is an HTML or XML fragment (box_tree.h). The pictures that the fragment
// names are kept and saved with it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "formats/xmlpaint/box_tree.h"
#include "wordproc/core/textobjects/markup_box.h"
#include "wordproc/objects/image.h"

namespace vexa {

class TQXOTableObject : public TQXOCustomImage, public MarkupBox {
 public:
  using TQXOCustomImage::TQXOCustomImage;
  static const TQXObjectClass kClass;
  const TQXObjectClass& Class() const override { return kClass; }

  std::u16string Markup() const override { return markup_; }
  void SetMarkup(std::u16string_view markup) override;  // HTML when "<html>" stands near its start
  std::u16string ParStyleGroup() const override { return tree_->ParStyleGroup; }
  void SetParStyleGroup(std::u16string_view group) override { tree_->ParStyleGroup = group; }

  const std::vector<QXSubImage>& SubImages() const { return subImages_; }
  bool AddSubImage(std::u16string_view name,
                   std::unique_ptr<TQXObject> image) override;  // replaces its namesake
  bool ClearSubImages() override;

  bool IsEmpty() const override { return markup_.empty(); }
  TQXSize GetContentsWH(bool physical) const override;
  bool GetDefaultWH(int& width, int& height) const override;  // true when the fragment needs more

  void Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
             TQXTextObjectPaintModes modes) override;
  void PaintEx(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj, TQXTextObjectPaintModes modes,
               int xres, int yres, TQXRTFEngineBasis* engine) override;

  void WriteRTFData(TQXCustomTextWriter& writer, const TQXTextObj& textObj, bool allowBinary,
                    std::u16string_view linkedToFile) override;  // as a metafile

 protected:
  void WriteProps(ComponentWriter& out) const override;
  void ReadProps(const StoredComponent& in) override;

 private:
  void ShareDocument() const;
  TQXSize Measure(int maxWidth) const;  // twips; nothing but that width without a document
  std::string StoredSubImages() const;
  void LoadSubImages(std::string_view bytes);

  std::u16string markup_;
  std::unique_ptr<TQXPaintXMLTree> tree_ = std::make_unique<TQXPaintXMLTree>();
  std::vector<QXSubImage> subImages_;
};

void StartTableObject();

}  // namespace vexa
