#include "host/cursor/text_interfaces.h"

#include "host/editor/host_document.h"
#include "vexa/host/attributes.h"

namespace vexa {

namespace {

using ObjectBinding = TQXCurrObjInterface::Binding;

void HandOutParagraphs(TQXDataBlockInt& block, std::unique_ptr<TQXParStyleInterface> current) {
  IQXParInterface* face = current.get();
  block.SetCurrPar(std::move(current), face);
  block.OnParagraphHandle = [](TParagraph& par) { return ReferenceOf(&par); };
}

}  // namespace

TextInterfaces::TextInterfaces(TQXDllRichText& editor)
    : currPar(editor),
      currStyle(editor),
      eventPar(&editor),
      currObj(&editor, ObjectBinding::Cursor),
      currSelObj(&editor, ObjectBinding::Selected),
      openObj(&editor),
      eventObj(&editor),
      specialTextAttr(editor),
      writingTextAttr(editor),
      textCursor(editor, currObj, openObj) {
  activeText.OnResolveDataBlock = [&editor] {
    if (!editor.ActiveText()) editor.CheckHasBody();
    return editor.ActiveText();
  };
  HandOutParagraphs(activeText, std::make_unique<TQXParStyleInterface>(&editor));
}

EventBinding TextInterfaces::Bind(TQXTextObj& object) {
  const Watched before(eventObj.ThisObj());
  eventObj.SetThisObj(&object);
  return {&eventObj, nullptr, [this, before] { eventObj.SetThisObj(before.Get()); }};
}

EventBinding TextInterfaces::BindStyle(TQXTextStyle& paragraphOrStyle) {
  const TQXParStyleInterface::Targets before = eventPar.Bound();
  eventPar.BindTo(&paragraphOrStyle);
  return {&eventPar, eventPar.HostInterface(), [this, before] { eventPar.Rebind(before); }};
}

void StartTextInterfaces() {
  QXMakeEditorInterfacesHook = [](TQXDllRichText& editor) -> std::unique_ptr<EditorInterfaces> {
    return std::make_unique<TextInterfaces>(editor);
  };
  QXPrepareBlockInterfaceHook = [](TQXDataBlockInt& object, TQXRTFDataBlock& block) {
    auto current = std::make_unique<TQXParStyleInterface>();
    current->SetDataCol(block.DataCollection());
    HandOutParagraphs(object, std::move(current));
  };
}

}  // namespace vexa
