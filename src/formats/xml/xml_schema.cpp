/*
 * Gives each node of an XML Schema a type when its name is set, and uses these types to tell which
 * declaration applies at a place in a text. Searches and menus look through nodes that are no
 * elements, as if their children stood in their place. LocateContext joins text and schema: it
 * collects the tags open before a position and walks down from the schema node by their names.
 * Menu entries hold plain pointers to nodes, so the tree has to outlive them.
 */
#include "formats/xml/xml_schema.h"

#include <algorithm>

#include "platform/files/debug_output.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/object_lists.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

// As TQXSchemaType counts.
constexpr std::string_view kSchemaTypeNames[] = {
    "",           "documentation", "schema",         "element", "annotation", "complextype",
    "simpletype", "group",         "attributegroup", "choice",  "all",        "sequence"};
// In lower case, because TakeParams folds a name before it looks here.
constexpr std::string_view kSchemaParams[] = {
    "name", "type", "minoccurs", "maxoccurs", "elementformdefault", "attributeformdefault"};

TQXXMLSchemaTag& AsSchemaTag(const std::unique_ptr<TQXXMLOneLevel>& node) {
  return dynamic_cast<TQXXMLSchemaTag&>(*node);
}

TXMLMenuItem& AddMenuItem(TXMLMenuItem& menu, TXMLMenuItem item) {
  // A menu without a tag is the top, and its entries get no parent. Otherwise the entry points at
  // the menu, which must then stay at its address; entries do, as each is allocated on its own.
  item.XMLParent = menu.XMLTag ? &menu : nullptr;
  return *menu.items.emplace_back(std::make_unique<TXMLMenuItem>(std::move(item)));
}

void OfferElements(const TQXXMLSchemaTag& node, TXMLMenuItem& menu) {
  for (const auto& each : node.SubElements()) {
    TQXXMLSchemaTag& child = AsSchemaTag(each);
    if (child.SchemaType() != qxxs_element) {
      OfferElements(child, menu);
      continue;
    }
    AddMenuItem(menu, {.caption = child.NameParam(), .XMLTag = &child});
    // An element with children gets two entries: "book" to choose the element itself and "[book]",
    // which opens what may stand inside it.
    if (child.Count() > 0)
      OfferElements(child, AddMenuItem(menu, {.caption = u'[' + child.NameParam() + u']', .XMLTag = &child}));
  }
}

}  // namespace

void TXMLMenuItem::Click() {
  TQXXMLSchmema* schema = XMLTag ? XMLTag->Schema() : nullptr;
  if (schema && items.empty() && schema->OnPopupMenuClick) schema->OnPopupMenuClick(*this, *schema, *XMLTag);
}

// ---- Nodes

void TQXXMLSchemaTag::SetName(std::string_view name) {
  TQXXMLOneLevel::SetName(name);
  const auto parts = SplitNameValue(name, ':');
  // The place in the table is the type: "xs:element" is split at the colon, "element" is found at
  // 3, and 3 is qxxs_element. An empty name finds place 0 and so is unknown without a note.
  const auto known = std::ranges::find(kSchemaTypeNames, FoldAscii(parts.hasValue ? parts.value : name));
  const bool expected = known != std::end(kSchemaTypeNames);
  schemaType_ = expected ? static_cast<TQXSchemaType>(known - kSchemaTypeNames) : qxxs_unknown;
  if (!expected) DebugOutput("Dont expect Tag\r" + std::string(name));
  // TakeParams compares with this prefix to accept an attribute such as "xmlns:xs", so a schema
  // node needs its name before its attributes.
  if (schemaType_ == qxxs_schema && Schema()) Schema()->xmlns_ = parts.hasValue ? FoldAscii(parts.name) : "";
}

void TQXXMLSchemaTag::TakeParams(std::unique_ptr<TQXXMLParams>& params) {
  TQXXMLOneLevel::TakeParams(params);
  for (int i = 0; i < ParamCount() && Schema(); ++i) {
    const std::string name = FoldAscii(Params().Name(i));
    if (std::ranges::find(kSchemaParams, name) == std::end(kSchemaParams) &&
        name != "xmlns:" + Schema()->Xmlns())
      DebugOutput("Dont expect Parameter\r" + name);
  }
}

TQXXMLSchmema* TQXXMLSchemaTag::Schema() const {
  return dynamic_cast<TQXXMLSchmema*>(OwnerTree());
}

std::u16string TQXXMLSchemaTag::ParamText(std::string_view name) const {
  return UTF8() ? FromUtf8(GetParamValue(name)) : FromSystem(GetParamValue(name));
}

TQXSchemaOptions TQXXMLSchemaTag::SchemaOptions() const {
  TQXSchemaOptions options;
  options.Put(qxschema_elementFormDefault_Qualified, HasParam("elementFormDefault", "qualified"));
  options.Put(qxschema_attributeFormDefault_Qualified, HasParam("attributeFormDefault", "qualified"));
  return options;
}

std::u16string TQXXMLSchemaTag::XmlnsXs() const {
  return Schema() ? ParamText("xmlns:" + Schema()->Xmlns()) : std::u16string();
}

int TQXXMLSchemaTag::MinOccurs() const {
  return StrToIntDef(GetParamValue("minOccurs"), -1);
}

int TQXXMLSchemaTag::MaxOccurs() const {
  return StrToIntDef(GetParamValue("maxOccurs"), -1);
}

TQXXMLSchemaTag* TQXXMLSchemaTag::FindElement(std::u16string_view name) const {
  for (const auto& each : SubElements()) {
    TQXXMLSchemaTag& child = AsSchemaTag(each);
    if (child.SchemaType() != qxxs_element) {
      if (TQXXMLSchemaTag* found = child.FindElement(name)) return found;
    } else if (SameText(child.NameParam(), name)) {
      return &child;
    }
  }
  return nullptr;
}

bool TQXXMLSchemaTag::FillPopupMenu(TXMLMenuItem& menu) const {
  AddMenuItem(menu, {.caption = NameParam(), .enabled = false});
  for (const auto& each : SubElements()) {
    TQXXMLSchemaTag& child = AsSchemaTag(each);
    if (child.SchemaType() == qxxs_element)
      AddMenuItem(menu, {.caption = child.NameParam(), .XMLTag = &child});
    if (child.SchemaType() == qxxs_complexType) OfferElements(child, menu);
  }
  return Count() > 0;
}

// ---- The schema

TQXXMLSchmema::TQXXMLSchmema(TComponent* owner) : TQXCustomXMLTree(owner, MakeXMLNode<TQXXMLSchemaTag>) {
  SetLoadEmptyParams(true);  // value="" is a value
}

TQXXMLSchemaTag* TQXXMLSchmema::SchemaTag() {
  for (const auto& node : Tree()->SubElements())
    if (AsSchemaTag(node).SchemaType() == qxxs_schema) return &AsSchemaTag(node);
  return nullptr;
}

// Walks back from the position to the start of the text and counts the end tags whose start is
// still to come. With the place behind <a><b></b>, the end of b makes closed 1, the start of b
// takes it back to 0, and the start of a is then open. Tags are paired by this count, not by name.
bool TQXXMLSchmema::GetTagsAtPosition(const TParagraph* par, int pos, TQXTextObjList* list) const {
  bool found = false;
  for (int closed = 0; par; par = par->Prev(), pos = INT32_MAX) {
    // The object at the position itself is not looked at, just those before it. Earlier paragraphs
    // begin with INT32_MAX, which is cut to their length.
    for (pos = par->HasObjects() ? std::min(pos, par->CharCount()) : 0; pos-- > 0;) {
      TQXTextObj* object = par->GetObjectRef(pos);
      if (!object || object->ObjType() != TagObjType || !object->Has(qxobjUsedPairwise)) continue;
      if (object->IsEndTag()) {
        ++closed;
      } else if (object->IsStartTag() && closed > 0) {
        --closed;
      } else if (object->IsStartTag()) {
        found = true;
        if (list) list->Add(object);
      }
    }
  }
  return found;
}

TQXXMLSchemaTag* TQXXMLSchmema::LocateContext(const TParagraph* par, int pos) {
  TQXTextObjList open;
  TQXXMLSchemaTag* node = GetTagsAtPosition(par, pos, &open) ? SchemaTag() : nullptr;
  // The list has the innermost tag first, so it is read from its end: for b, a the node of a is
  // sought in the schema and then b within a. A name that is not found ends the loop with nullptr.
  for (int i = open.Count() - 1; i >= 0 && node; --i) node = node->FindElement(open.GetAItem(i)->Name());
  return node;
}

}  // namespace vexa
