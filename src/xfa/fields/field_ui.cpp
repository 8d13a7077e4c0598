/*
 * Works out which widget a field or draw uses and which element holds its value, and adds
 * whichever of the two the form leaves out. One table leads from a value's element to its widget
 * and type; ContentFor goes the other way, from a widget to the element for its value.
 * ResolveFieldUi changes the node, whereas CreateFieldValue only reads it.
 */
#include "xfa/fields/field_ui.h"

namespace {

using enum XfaElement;

struct ContentKind {
  XfaElement content, ui;
  XfaValueType type;
};
// The lines with kDefaultUi are shapes, which have no widget of their own; ContentTypeOfDraw tells
// them by that. Elements without a typed value have kNull.
constexpr ContentKind kContentKinds[] = {{kArc, kDefaultUi, XfaValueType::kNull},
                                         {kRectangle, kDefaultUi, XfaValueType::kNull},
                                         {kLine, kDefaultUi, XfaValueType::kNull},
                                         {kText, kTextEdit, XfaValueType::kText},
                                         {kExData, kTextEdit, XfaValueType::kNull},
                                         {kTime, kDateTimeEdit, XfaValueType::kTime},
                                         {kDateTime, kDateTimeEdit, XfaValueType::kDateTime},
                                         {kDate, kDateTimeEdit, XfaValueType::kDate},
                                         {kImage, kImageEdit, XfaValueType::kNull},
                                         {kDecimal, kNumericEdit, XfaValueType::kDecimal},
                                         {kInteger, kNumericEdit, XfaValueType::kInteger},
                                         {kFloat, kNumericEdit, XfaValueType::kFloat},
                                         {kBoolean, kCheckButton, XfaValueType::kBoolean}};

const ContentKind* FindContentKind(const CXFA_Node* content) {
  for (const ContentKind& kind : kContentKinds) {
    // Absent content and an element that is not in the table both end in null, and callers then
    // fall back to text.
    if (content && content->Is(kind.content)) return &kind;
  }
  return nullptr;
}

CXFA_Node* ContentOf(CXFA_Node& node) {
  CXFA_Node* const value = node.GetProperty(kValue);
  return value ? value->GetFirstChild() : nullptr;
}

CXFA_Node* FindUiChild(CXFA_Node& ui) {
  for (CXFA_Node& child : ui.Children()) {
    // A picture or extras may stand beside the widget and must not be mistaken for it.
    if (child.Is(kExtras) || child.Is(kPicture)) continue;
    const XfaPropertyInfo* const property = XfaGetElementChild(kUi, child.GetElementId());
    if (property && property->is_choice) return &child;
  }
  return nullptr;
}

XfaElement ContentFor(CXFA_Node& node, const CXFA_Node& ui) {
  switch (ui.GetElementId()) {
    case kCheckButton: {
      // A check box stores one of its items, so its value takes the element of the first: an
      // integer item makes an integer value.
      const CXFA_Node* const items = node.FindChildByElement(kItems);
      return items && items->GetFirstChild() ? items->GetFirstChild()->GetElementId() : kText;
    }
    case kChoiceList:
      // Several choices do not fit a plain text element.
      return IsMultiSelectChoiceList(node) ? kExData : kText;
    case kDateTimeEdit:
      return kDateTime;
    case kImageEdit:
      return kImage;
    case kNumericEdit:
      return kFloat;
    default:
      return kText;
  }
}

// The draw's own image or text widget decides first. After that shapes and images show themselves,
// and the rest, such as a date, is shown as text.
std::optional<XfaElement> ContentTypeOfDraw(const CXFA_Node* ui, const ContentKind* kind) {
  if (ui && ui->Is(kImageEdit)) return kImage;
  if (ui && ui->Is(kTextEdit)) return kText;
  if (!kind) return kText;
  if (kind->ui == kDefaultUi || kind->content == kImage) return kind->content;
  return kText;
}

}  // namespace

xfa::FieldUi ResolveFieldUi(CXFA_Node& node) {
  if (!node.Is(kField) && !node.Is(kDraw)) return {};
  // Looked up before anything is added below, so it tells what the form itself said.
  const ContentKind* const kind = FindContentKind(ContentOf(node));
  CXFA_Node* const ui = node.GetProperty(kUi);
  if (!ui) return {};
  CXFA_Node* const given = FindUiChild(*ui);

  xfa::FieldUi result{.node = given};
  if (node.Is(kDraw)) {
    result.content_type = ContentTypeOfDraw(given, kind);
  } else if (given) {
    // A default widget is treated as a text edit, though the node returned is still the default
    // one.
    result.content_type = given->Is(kDefaultUi) ? kTextEdit : given->GetElementId();
  } else {
    result.content_type = kind ? kind->ui : kTextEdit;
  }
  // The made child is found by FindUiChild the next time, so repeated calls return the same node.
  if (!given) result.node = ui->GetProperty(kind ? kind->ui : kTextEdit);
  // Here GetProperty is called for its effect: it makes the element for the value.
  if (!kind) {
    if (CXFA_Node* const value = node.GetProperty(kValue))
      value->GetProperty(given ? ContentFor(node, *given) : kText);
  }
  return result;
}

CXFA_CanonicalValue CreateFieldValue(CXFA_Node& field, IJXQ_LocaleMgr& locales) {
  const CXFA_Node* const value = field.FindChildByElement(kValue);
  const CXFA_Node* const content = value ? value->GetFirstChild() : nullptr;
  if (!content) return CXFA_CanonicalValue(locales);
  const ContentKind* const kind = FindContentKind(content);
  // An element that is not in the table still passes on its text, but without a type.
  return CXFA_CanonicalValue(kind ? kind->type : XfaValueType::kNull, field.GetContentText(), locales);
}
