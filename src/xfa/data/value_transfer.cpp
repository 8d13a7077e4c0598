/*
 * Ties a form node to a data node and copies the value once, in the direction the caller names.
 * BindFormToData links both sides and goes on only for fields and exclGroups: ShowData then fills
 * the form, or StoreForm the data, and each picks its conversion by the kind of UI element. The
 * form holds canonical text while the data may hold text shaped by the bind picture, so values
 * pass through that picture on their way. SetFormValueText does the writing into a form value.
 */
#include "xfa/data/value_transfer.h"

#include "xfa/fields/field_data.h"
#include "xfa/fields/field_numbers.h"
#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"

namespace {

constexpr CJXQ_WideView kContentTypeName = u"xfa:contentType";

CXFA_Node* ImageIn(const CXFA_Node& value) { return value.FindChildByElement(XfaElement::kImage); }

// Each item is named "value", as in <a><value>x</value><value>y</value></a>. If no node can be
// made, the group stays unchanged and the result is null.
CXFA_Node* AppendDataValue(CXFA_Node& group, CJXQ_WideView text) {
  CXFA_Node* const item = group.CreateNodeInPacket(XfaElement::kDataValue);
  if (!item) return nullptr;
  item->WriteTextValue(XfaAttribute::kName, u"value");
  item->GetOrCreateXmlNode();
  group.AppendChild(*item);
  item->WriteContent(text);
  return item;
}

CJXQ_WideString NumberOf(const CXFA_Node& value, CJXQ_WideView text) {
  const CXFA_Node* const decimal = value.FindChildByElement(XfaElement::kDecimal);
  // Decimal places are limited only where the value holds a decimal element; otherwise the number
  // is just normalised, as from 0012.500 to 12.5.
  return xfa::NormalizeNumber(
      text, decimal ? decimal->ReadIntegerValue(XfaAttribute::kFracDigits, false) : std::optional<int>());
}

// ---- Data into the form ----

void ShowSelection(CXFA_Node& value, const CXFA_Node& data, CJXQ_WideView text) {
  const int count = data.TallyChildren(XfaElement::kDataValue);
  CJXQ_WideString lines;
  for (CXFA_Node& item : data.Children()) {
    if (!item.Is(XfaElement::kDataValue)) continue;
    lines.append(item.GetContentText());
    // Two values x and y become "x\ny\n", with a line feed after the last one too, while a single
    // x stays "x".
    if (count > 1) lines += u'\n';
  }
  if (CXFA_Node* const content = value.GetProperty(XfaElement::kExData)) {
    if (count > 0)
      content->WriteTextValue(XfaAttribute::kContentType, count > 1 ? u"text/xml" : u"text/plain");
  }
  // Data without value children may still hold plain text, which then counts as the selection.
  SetFormValueText(value, count > 0 ? CJXQ_WideView(lines) : text, XfaElement::kExData);
}

void ShowImage(CXFA_Node& value, CXFA_Node& data, CJXQ_WideView text) {
  // Has to come before the search for the image, which an empty value may only get through this
  // call.
  SetFormValueText(value, text, XfaElement::kImage);
  CXFA_Node* const image = ImageIn(value);
  const CFDE_XMLElement* const xml = data.GetXmlElement();
  if (!image || !xml) return;
  // An attribute that the XML lacks is skipped, so the one from the template stays.
  if (const CJXQ_WideString type = xml->GetString(kContentTypeName); !type.empty()) {
    data.WriteTextValue(XfaAttribute::kContentType, type);
    image->WriteTextValue(XfaAttribute::kContentType, type);
  }
  if (const CJXQ_WideString href = xml->GetString(u"href"); !href.empty())
    image->WriteTextValue(XfaAttribute::kHref, href);
}

void ShowData(CXFA_FieldData& field, CXFA_Node& value, CXFA_Node& data) {
  const CJXQ_WideString text = data.GetContentText();
  const CJXQ_WideString canonical = field.RemoveBindPicture(text);
  // The canonical value comes first and the text as it stood in the data second, such as
  // 2024-02-29 and 29/02/2024, so the data keep their own notation.
  if (canonical != text) data.WriteContent(canonical, text, {});
  switch (field.GetUiElement().value_or(XfaElement::kTextEdit)) {
    case XfaElement::kExclGroup:
      return field.SelectMemberByValue(canonical, {});
    case XfaElement::kChoiceList:
      if (field.GetListOpenMode() == XfaEnum::kMultiSelect) return ShowSelection(value, data, canonical);
      return SetFormValueText(value, canonical, XfaElement::kText);
    case XfaElement::kDateTimeEdit:
      return SetFormValueText(value, canonical, XfaElement::kDateTime);
    case XfaElement::kImageEdit:
      return ShowImage(value, data, canonical);
    case XfaElement::kNumericEdit: {
      // With a picture, the text has been made canonical above; without one, NumberOf has to do
      // it.
      const auto picture = field.GetPictureFor(xfa::ValueKind::kDataBinding);
      const bool has_picture = picture && !picture->empty();
      return SetFormValueText(value, has_picture ? canonical : NumberOf(value, canonical),
                              XfaElement::kFloat);
    }
    default:
      SetFormValueText(value, canonical, XfaElement::kText);
  }
}

// ---- The form into data ----

void StoreSelection(CXFA_FieldData& field, CXFA_Node& data) {
  const std::vector<CJXQ_WideString> selected = field.GetSelectedValues();
  for (const CJXQ_WideString& item : selected) AppendDataValue(data, item);
  if (!selected.empty()) return;
  // With no items below it, the element would look like an empty single value; the mark keeps it a
  // group.
  if (CFDE_XMLElement* const xml = data.GetXmlElement()) xml->SetString(u"xfa:dataNode", u"dataGroup");
}

void StoreImage(CXFA_FieldData& field, const CXFA_Node& value, CXFA_Node& data) {
  CXFA_Node* const image = ImageIn(value);
  if (!image) return;
  const CJXQ_WideString content = image->GetContentText();
  data.WriteContent(content, field.ApplyBindPicture(content), {});
  if (const CJXQ_WideString type = image->GetTextOrEmpty(XfaAttribute::kContentType); !type.empty())
    data.WriteTextValue(XfaAttribute::kContentType, type);
  const CJXQ_WideString href = image->GetTextOrEmpty(XfaAttribute::kHref);
  if (CFDE_XMLElement* const xml = data.GetXmlElement(); xml && !href.empty()) xml->SetString(u"href", href);
}

void StoreGroup(CXFA_FieldData& group, CXFA_Node& data) {
  CXFA_Node* const member = group.FindSelectedMember();
  if (!member) return;
  const CJXQ_WideString text = member->GetContentText();
  data.WriteContent(text);
  // Sets the members by the stored text, just as ShowData would when reading it back. With no
  // member selected, neither side is touched.
  group.SelectMemberByValue(text, {});
}

void StoreForm(CXFA_FieldData& field, CXFA_Node& value, CXFA_Node& data) {
  const XfaElement ui = field.GetUiElement().value_or(XfaElement::kTextEdit);
  if (ui == XfaElement::kExclGroup) return StoreGroup(field, data);
  if (ui == XfaElement::kImageEdit) return StoreImage(field, value, data);
  if (ui == XfaElement::kChoiceList && field.GetListOpenMode() == XfaEnum::kMultiSelect)
    return StoreSelection(field, data);
  CXFA_Node* const content = value.GetFirstChild();
  CJXQ_WideString text = content ? content->GetContentText() : CJXQ_WideString();
  // An empty form value writes nothing, so a data node just made stays empty, as in <d/>.
  if (text.empty()) return;
  if (ui == XfaElement::kNumericEdit) {
    text = NumberOf(value, text);
    // The normalised number goes back into the form as well, so that both sides hold the same one.
    SetFormValueText(value, text, XfaElement::kFloat);
  }
  data.WriteContent(text, field.ApplyBindPicture(text), {});
}

}  // namespace

void BindFormToData(CXFA_Node& form_node, CXFA_Node& data, XfaTransfer transfer) {
  // The link is made in both directions and before any value moves. For a subform it is all that
  // happens.
  form_node.SetBoundDataNode(&data);
  data.AddBoundNode(form_node);
  if (!form_node.Is(XfaElement::kField) && !form_node.Is(XfaElement::kExclGroup)) return;
  CXFA_FieldData field(form_node);
  field.GetUiElement();  // makes the value's content where the template has none
  CXFA_Node* const value = form_node.GetProperty(XfaElement::kValue);
  // A group may lack a value of its own; its text is handled through its members, so the node
  // itself can stand in here.
  CXFA_Node& holder = value ? *value : form_node;
  if (transfer == XfaTransfer::kDataToForm) {
    ShowData(field, holder, data);
  } else {
    StoreForm(field, holder, data);
  }
}

void SetFormValueText(CXFA_Node& value, CJXQ_WideView text, std::optional<XfaElement> element) {
  // An existing first child is written to whatever its kind, and `element` matters only for an
  // empty value. With neither, the text is dropped.
  CXFA_Node* content = value.GetFirstChild();
  if (!content && element) content = value.GetProperty(*element);
  if (content) content->WriteContent(text);
}
