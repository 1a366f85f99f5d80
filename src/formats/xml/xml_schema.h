// An XML Schema, and which of its declarations applies at a place in a text whose elements are marked by
// pairs of text objects. Named types and references are not followed.
//
// Nodes keep their prefix and all attributes, so that a schema is saved as it was read. What has no meaning
// here is noted in the debug output.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "formats/xml/xml_tree.h"
#include "platform/runtime/component.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

class TQXTextObjList;
class TQXXMLSchemaTag;
class TQXXMLSchmema;

enum TQXSchemaType : uint8_t {
  qxxs_unknown,
  qxxs_documentation,
  qxxs_schema,
  qxxs_element,
  qxxs_annotation,
  qxxs_complexType,
  qxxs_simpleType,
  qxxs_group,
  qxxs_attributeGroup,
  qxxs_choice,
  qxxs_all,
  qxxs_sequence,
};

enum TQXSchemaOption : uint8_t {
  qxschema_elementFormDefault_Qualified,
  qxschema_attributeFormDefault_Qualified
};
using TQXSchemaOptions = Set<TQXSchemaOption>;

// An entry of a menu, or the menu itself.
struct TXMLMenuItem {
  void Click();  // tells the schema, unless it is a title or has entries of its own

  std::u16string caption = {};
  bool enabled = true;
  TQXXMLSchemaTag* XMLTag = nullptr;
  TXMLMenuItem* XMLParent = nullptr;  // nullptr at the top
  std::vector<std::unique_ptr<TXMLMenuItem>> items = {};
};

class TQXXMLSchemaTag : public TQXXMLOneLevel {
 public:
  using TQXXMLOneLevel::TQXXMLOneLevel;
  void SetName(std::string_view name) override;
  void TakeParams(std::unique_ptr<TQXXMLParams>& params) override;

  TQXXMLSchmema* Schema() const;
  TQXSchemaType SchemaType() const { return schemaType_; }
  TQXSchemaOptions SchemaOptions() const;
  std::u16string XmlnsXs() const;  // the address of the schema's own prefix, where it is declared here
  std::u16string NameParam() const { return ParamText("name"); }
  std::u16string ParamType() const { return ParamText("type"); }
  int MinOccurs() const;  // both -1 when absent or unbounded
  int MaxOccurs() const;

  // Looks through types, sequences and choices, but not into other declarations.
  TQXXMLSchemaTag* FindElement(std::u16string_view name) const;
  // Appends a title and the elements that are allowed inside. False for a declaration without content.
  bool FillPopupMenu(TXMLMenuItem& menu) const;

 private:
  std::u16string ParamText(std::string_view name) const;

  TQXSchemaType schemaType_ = qxxs_unknown;
};

class TQXXMLSchmema : public TQXCustomXMLTree {
 public:
  explicit TQXXMLSchmema(TComponent* owner = nullptr);

  TQXXMLSchemaTag* SchemaTag();
  const std::string& Xmlns() const { return xmlns_; }  // the prefix of "schema", in lower case

  // The opening halves of the elements around a place, the innermost first. False when there are none.
  virtual bool GetTagsAtPosition(const TParagraph* par, int pos, TQXTextObjList* list) const;
  TQXXMLSchemaTag* LocateContext(const TParagraph* par, int pos);  // nullptr unless all of them are declared

  TQXTextObjType TagObjType = qxobjCode;
  std::function<void(TXMLMenuItem& item, TQXXMLSchmema& schema, TQXXMLSchemaTag& tag)> OnPopupMenuClick;

 private:
  friend class TQXXMLSchemaTag;

  std::string xmlns_ = "xsd";
};

}  // namespace vexa
