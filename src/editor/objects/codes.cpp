// Inserting, renaming and deleting text objects of any type, and exchanging the text between a pair.
#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/char_stack.h"
#include "wordproc/core/interfaces/kept_typing_attr.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/object_env.h"

namespace vexa {

// Leaves the cursor at the start of what the pair will enclose, and nothing selected.
TextSpan EditorObjects::RoomForPair(TQXTextObjType code, TQXInputCodeOptions options) {
  TQXRTFDataCursor& cursor = *TextCursor();
  TextSpan room;
  if (IsSelected() && options.Has(qxinpWrapSelectedText) && !options.Has(qxinpDeleteSelectedText))
    room = OrderedSpan(PlaceInText(cursor.Selection().start), PlaceInText(cursor.Selection().end));
  else if (IsSelected())
    cursor.ClearSelection({.makesRoom = true});
  if (room && code != qxobjMergeField) room = RoundMergeField(room);
  cursor.HideSelection();
  if (!CheckHasBody()) return {};
  const auto atCursor = [&] { return TextSpan{cursor.Place(), cursor.Place()}; };
  cursor.SetPlace(room ? room.start : PlaceInText(cursor.Place()));
  if (!room) room = atCursor();

  const auto indent = [&](int tabs) {
    if (tabs > 0) InputString(std::u16string(tabs, u'\t'));
  };
  if (options.Has(qxinpNewParagraph) && room.start.par->HasObjects({code})) {
    TParagraph* rest = room.start.par->SplitAt(room.start.pos);
    TParagraph* middle = room.start.par->SplitAt(room.start.pos);
    cursor.SetPlace({rest, 0});
    const TQXTextObj* first = rest->GetObjectRef(0);
    if (options.Has(qxinpAutoTabs) && IsEndTag(first) && first->ObjType() == code)
      indent(OpenCodesAtCPDepth(qxobjCode) - 1);
    cursor.SetPlace({middle, 0});
    room = atCursor();
  }
  if (options.Has(qxinpAutoTabs) && room.start.pos == 0) {
    indent(OpenCodesAtCPDepth(qxobjCode));
    room = atCursor();
  }
  return room;
}

TQXTextObj& EditorObjects::EnclosePair(TextSpan text, TQXTextObjType code, std::u16string_view name,
                                       std::u16string_view command) {
  TQXTextObj& opening = *TextObjects()->InsertClass({}, 0, 0, ObjectHalf::Opening, text.start);
  if (text.start.par == text.end.par) ++text.end.pos;
  TQXTextObj& closing = *TextObjects()->InsertClass({}, 0, 0, ObjectHalf::Closing, text.end);
  for (TQXTextObj* half : {&opening, &closing}) {
    half->_SetObjType(code);
    half->SetName(name);
  }
  opening.SetSource(command);
  closing.SetTag(opening.NewTag());
  return opening;
}

TQXTextObj* EditorObjects::PutPair(TQXTextObjType code, std::u16string_view name, std::u16string_view command,
                                   TQXInputCodeOptions options) {
  inputCodeMarker_ = 0;
  const TextSpan room = RoomForPair(code, options);
  if (!room) return nullptr;
  TQXTextObj& opening = EnclosePair(room, code, name, command);
  TQXRTFDataCursor& cursor = *TextCursor();
  const TextSpan inside = SpanOfPair(&opening, false), outside = SpanOfPair(&opening, true);
  const auto dropMarkers = [&](TextSpan span) {
    cursor.DropMarkerAt(span.start.par, span.start.pos);
    inputCodeMarker_ = cursor.DropMarkerAt(span.end.par, span.end.pos);
  };
  if (options.Has(qxinpDropMarkersOutside)) dropMarkers(outside);
  if (options.Has(qxinpDropMarkersInside)) dropMarkers(inside);
  if (!room.Empty()) SelectSpan(cursor, inside);
  cursor.SetPlace(options.Has(qxinpPlaceCursorAfterStart) ? inside.start : outside.end);
  return &opening;
}

void EditorObjects::FinishChange() {
  DelayedReformat(false);
  ChangeApplied();
}

TQXTextObj* EditorObjects::InputCode(TQXTextObjType code, std::u16string_view name,
                                     std::u16string_view command, TQXInputCodeOptions options) {
  return Inserted([&] { return PutPair(code, name, command, options); });
}

TQXTextObj* EditorObjects::Inserted(const std::function<TQXTextObj*()>& insert, Protection protection) {
  if (!CheckHasBody() || !Changing()) return nullptr;
  TQXTextObj* object = nullptr;
  {
    const EditorChange change(*this, protection);
    TextCursor()->SetPlace(PlaceInText(TextCursor()->Place()));
    object = insert();
  }
  if (object) FinishChange();
  return object;
}

TQXTextObj* EditorObjects::PutSingle(TQXTextObjType code, std::u16string_view name,
                                     std::u16string_view command) {
  TQXTextObj* object = TextObjects()->InsertClass({}, 0, 0);
  if (!object) return nullptr;
  object->_SetObjType(code);
  object->SetName(name);
  object->SetSource(command);
  return object;
}

TQXTextObj* EditorObjects::InputSingleCode(TQXTextObjType code, std::u16string_view name,
                                           std::u16string_view command) {
  return InsertedSingle([&] { return PutSingle(code, name, command); });
}

TQXTextObj* EditorObjects::InputTextProtection(TQXInputCodeOptions options) {
  return InputCode(qxobjTextProtection, {}, {}, options);
}

int EditorObjects::CodeRename(TQXTextObjType type, std::u16string_view oldName, std::u16string_view newName,
                              CodeRenaming how) {
  if (Readonly()) return 0;
  const std::u16string from(oldName), to(newName);  // they may be the names of objects
  int count = 0;
  {
    const EditorChange change(*this);
    for (TQXTextObj* object : ObjectsOfType(type, how.fromAllBlocks)) {
      if (how.caseSensitive ? object->Name() != from : !object->NameIs(from)) continue;
      change.Save(object->ParentPar(), qxuReplaceParText, qxutChangeObject);
      object->SetName(to);
      object->ParentPar()->MarkStale();
      ++count;
    }
  }
  if (count == 0) return 0;
  SaveChanging();
  DelayedReformat(true);
  return count;
}

namespace {

// A program that fills in the fields of a saved file again would bring those to life that stand within
// others: links, and merge fields in the address of a link.
int ForgetNested(TQXTextObjType type, std::u16string_view name, TQXRTFDataCollectionBase& document,
                 const EditorChange& change) {
  if ((type != qxobjHyperlink && type != qxobjMergeField) || name != kAllCodeNames) return 0;
  int count = 0;
  document.LoopAllObj([&](TQXRTFDataBlock*, TParagraph* par, TQXTextObj* object) {
    const bool isAddress = object->ObjType() == qxobjHyperlink && !InstructionWithFields(*object).empty();
    if (type == qxobjHyperlink ? !HoldsNestedLink(*object) : !isAddress) return;
    change.Save(par, qxuReplaceParText, qxutChangeObject);
    ForgetNestedFields(*object);
    ++count;
  });
  return count;
}

// The links of web pages hold the look of their text, which stays when they go. What the text or a span in
// the link says is stronger.
void GiveLookToText(TParagraph& par, const std::unordered_set<const TQXTextObj*>& links,
                    const EditorChange& change) {
  if (!par.NeedAttr() || par.Document()->Has(qxDontUseSPANStyles)) return;
  TQXAttrCache& attributes = par.RTFProps()->Attributes();
  TQXCharAttrStack looks(par.Document());
  bool saved = false;
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    const TQXTextObj* object = par.GetObjectRef(pos);
    if (object && (looks.Count() > 0 || links.contains(object))) looks.Handle(object);
    if (looks.ca.Empty()) continue;
    if (!std::exchange(saved, true)) change.Save(&par, qxuReplaceParText, qxutDeleteText);
    const uint32_t word = par.CharAttr(pos);
    par.SetCharAttr(pos,
                    WithCharAttrIndex(word, attributes.GetIndex(attributes.MergeCharAttr(looks.ca, word))));
  }
}

}  // namespace

int EditorObjects::RemovePairs(TQXTextObjType type, std::u16string_view name) {
  const EditorChange change(*this);
  const KeptSelection kept(*TextCursor());
  const TQXTextObjList pairs = CodeListTags(type, name, true);
  std::unordered_set<const TQXTextObj*> halves, ofContents;
  int count = 0;
  for (const TQXTextObjListItem& pair : pairs) {
    // A table of contents is no field to fill, and could not be made anew without its own.
    const bool isContents = name == kAllCodeNames && pair.single->Name() == kContentsFieldName;
    (isContents ? ofContents : halves).insert({pair.closing, pair.single});
    count += !isContents;
  }
  // Damaged files have halves without a partner, which show as links all the same.
  if (name == kAllCodeNames)
    for (const TQXTextObj* object : ObjectsOfType(type, true))
      if (!ofContents.contains(object)) count += halves.insert(object).second;
  count += ForgetNested(type, name, *RTFData(), change);
  if (type == qxobjHyperlink) {
    std::unordered_set<TParagraph*> paragraphs;
    for (const TQXTextObj* half : halves)
      if (half && half->Has(qxobjIsOpening)) paragraphs.insert(half->ParentPar());
    for (TParagraph* par : paragraphs) GiveLookToText(*par, halves, change);
  }
  change.RemoveObjects(halves);
  return count;
}

int EditorObjects::RemovePairsWithText(TQXTextObjType type, std::u16string_view name) {
  const EditorChange change(*this);
  TQXRTFDataCursor& cursor = *TextCursor();
  const KeptSelection kept(cursor);
  const std::u16string pattern(name);
  const auto wanted = [&](const TQXTextObj& object, TextPlace) {
    return object.ObjType() == type && object.IsStartTag() &&
           (pattern == kAllCodeNames ? object.Name() != kContentsFieldName : object.CompareName(pattern));
  };
  int count = 0;
  for (TextPlace at{cursor.FirstPar(), 0}; (at = FindObjectFrom(at, false, wanted));) {
    const TextMarker behind(cursor, {at.par, at.pos + 1});
    const TextSpan span = SpanOfPair(ObjectAt(at), true);
    if (span)
      count += cursor
                   .ClearTextInbetween(span.start.par, span.start.pos, span.end.par, span.end.pos,
                                       {.withUndo = change.WithUndo(), .overrideProtection = true})
                   .done;
    at = behind.Place();
  }
  count += ForgetNested(type, pattern, *RTFData(), change);
  return count;
}

int EditorObjects::CodeDeletePairs(TQXTextObjType type, std::u16string_view name, bool contents) {
  if (!CheckHasBody() || !Changing()) return 0;
  const int count = contents ? RemovePairsWithText(type, name) : RemovePairs(type, name);
  if (count > 0) FinishChange();
  return count;
}

// The old text goes only when the new one has been read.
bool EditorObjects::ReplaceEmbeddedText(TextSpan old, TStream* stream, std::u16string_view format) {
  if (Readonly() || (stream && !RTFData()->GetReaderClass(*stream, format.empty() ? u"AUTO" : format)))
    return false;
  TQXRTFDataCursor& cursor = *TextCursor();
  const KeptSelection kept(cursor);
  cursor.SetRTFData(old.start.par->RTFData());
  if (cursor.RTFData() != old.start.par->RTFData()) return false;
  const EditorChange change(*this);
  const auto clearOld = [&] {
    cursor.ClearTextInbetween(old.start.par, old.start.pos, old.end.par, old.end.pos,
                              {.withUndo = change.WithUndo()});
    cursor.SetPlace(old.start);
    SetModified(true);
    DelayedReformat(false);
  };
  if (!stream) {
    clearOld();
    return true;
  }
  cursor.SetPlace(old.start);
  const KeptTypingAttr lookOfOld(old.start);
  const auto afterLoad = [&](Document& document, TStream& source, TQXCustomTextReader& reader, bool onlyBody,
                             TQXRTFDataBlock*& loaded) {
    if (document.AfterLoadFromStream)
      document.AfterLoadFromStream(document, source, reader, onlyBody, loaded);
    if (loaded) clearOld();
  };
  return RTFData()->LoadFromStream(*stream, {.formatName = std::u16string(format),
                                             .insertText = true,
                                             .textLoadFormat = u"AUTO",
                                             .afterLoadEvent = afterLoad});
}

bool EditorObjects::CodeLoadSaveEmbeddedText(TStream* stream, std::u16string_view format, bool saveText,
                                             std::u16string_view name, TQXTextObjType code,
                                             TQXCodeLocateOptions options) {
  const TextSpan text = SpanOfPair(ObjectAt(CodeLocate(name, code, {qxobjIsOpening}, options)), false);
  if (!text) return false;
  const TextMarker behind(*TextCursor(), {text.end.par, text.end.pos + 1});
  const bool done = saveText ? stream && RTFData()->SaveSectionToStream(text, *stream, format)
                             : ReplaceEmbeddedText(text, stream, format);
  if (done && options.Has(qxStartAtCursorPosition)) TextCursor()->MoveTo(behind.Place());
  return done;
}

}  // namespace vexa
