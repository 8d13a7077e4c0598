// Values of fields and of the elements that hold them, and shortcuts to the looks and checks of a field.

#include "base/ascii.h"
#include "base/number_text.h"
#include "xfa/fields/field_numbers.h"
#include "xfa/fields/property_views.h"
#include "xfa/locale/decimal.h"
#include "xfa/model/document.h"
#include "xfa/script/members/field_access.h"
#include "xfa/script/members/lists.h"

namespace xfa {
namespace {

// Lets scripts read and write the values of fields, draws and content elements, and reach border,
// fill, font and validation settings straight from the field. Getters read the content as text and
// turn it into a number, truth value or null according to the element that holds it. Setters of
// raw values turn what the script gives into text, and most of them end in WriteByScript, which
// also works out the form that the data get, by the picture of a bound field. The tables at the
// end say which elements have which members.
double NumberOf(CJXQ_WideView text) { return CJXQ_DecimalNumber(text).ToDouble(); }

// Scripts add numbers up. Those that would lose digits, such as numbers of accounts, they can only copy.
Value NumberOrLongText(CJXQ_WideView text) {
  // A double keeps any 15 decimal digits. Only digits before the point count, leading zeros
  // included: 123456789012345.5 has 15 and becomes a number, while 1234567890123456 has 16 and
  // stays text.
  constexpr std::ptrdiff_t kMaxDigits = 15;
  const CJXQ_WideView whole = text.substr(0, text.find(u'.'));
  if (std::ranges::count_if(whole, base::IsAsciiDigit) > kMaxDigits) return CJXQ_WideString(text);
  return NumberOf(text);
}
// The fraction is cut off, not rounded: 12.7 gives 12.
Value IntegerOf(CJXQ_WideView text) { return NumberOrLongText(text.substr(0, text.find(u'.'))); }

// ---- Pictures for data ----

bool HasDataPicture(CXFA_Node& field) {
  const auto picture = FieldAccess(field)->GetPictureFor(ValueKind::kDataBinding);
  return picture && !picture->empty();
}

// The first field bound to the data that has a picture for them.
CXFA_Node* FindPictureSourceOfData(const CXFA_Node& data) {
  for (CXFA_Node* const field : data.CollectBoundNodes()) {
    // Detached fields are passed over, though the data still list them as bound.
    if (!field->TestFlag(kNodeDetached) && HasDataPicture(*field)) return field;
  }
  return nullptr;
}

// The field whose picture a value of the form goes through on its way to the data: that which holds it, or
// another one that shows the same data. May be null.
CXFA_Node* FindPictureSource(CXFA_Node& node) {
  CXFA_Node* field = &node;
  while (field && !field->IsContainer()) field = field->GetParent();
  if (!field || !field->Is(XfaElement::kField) || IsMultiSelectChoiceList(*field)) return nullptr;
  // The picture of the field itself goes before those of others bound to the same data.
  if (HasDataPicture(*field)) return field;
  const CXFA_Node* const data = field->GetBoundDataNode();
  return data ? FindPictureSourceOfData(*data) : nullptr;
}

// ---- Fields ----

void SetFieldValue(CXFA_Node& field, Value value) {
  FieldAccess data(field);
  CJXQ_WideString text = FromValue<CJXQ_WideString>(value);
  // Fractions of fields that are still empty.
  const bool is_no_number = value.AsNumber() && !std::isfinite(*value.AsNumber());
  if (is_no_number && data->GetUiElement() == XfaElement::kNumericEdit) text = {};
  if (!text.empty() && data->GetUiElement() == XfaElement::kNumericEdit) {
    // A limit that the field does not set is passed as -1.
    const std::optional<CJXQ_WideString> limited =
        LimitDigits(text, data->GetLeadDigits().value_or(-1), data->GetFracDigits().value_or(-1));
    // This return comes before MarkNull and the write, so neither the null mark nor the value
    // changes.
    if (!limited) return;  // more digits than the field takes: it keeps its value
    text = *limited;
  }
  // After each layout, pages write their numbers. The same number must not ask for yet another layout.
  IXFA_ScriptContext& scripts = *field.GetDocument().GetScriptContext();
  if (scripts.GetCurrentThis() == &field) field.ReadContent(true);  // the calculation uses its own field
  const Event* const event = scripts.GetCurrentEvent();
  // Only for layoutReady: during other events an equal value is still written.
  if (event && event->type == EventType::kLayoutReady && data->GetRawValue() == text) return;
  // Null and empty text can look the same once written, so the field is told separately which of
  // them the script assigned.
  data->MarkNull(value.IsNull());
  WriteByScript(field, text);
}

Value GetFieldValue(CXFA_Node& field) {
  const CJXQ_WideString text = field.ReadContent(true).value_or(CJXQ_WideString());
  // Empty fields read as null whatever their type, so the type is looked at only for text that is
  // there.
  if (text.empty()) return nullptr;
  const CXFA_Node* const holder = field.FindChildByElement(XfaElement::kValue);
  // The type comes from the first child of the value element. Without one, the text is returned
  // unconverted.
  const CXFA_Node* const content = holder ? holder->GetFirstChild() : nullptr;
  if (!content) return text;
  switch (content->GetElementId()) {
    case XfaElement::kDecimal:
    case XfaElement::kFloat:
      return NumberOrLongText(text);
    case XfaElement::kInteger:
      return IntegerOf(text);
    case XfaElement::kBoolean:
      // 0 reads as false and any other integer as true.
      return WideStringToInt(text) != 0;
    default:
      return text;
  }
}

CJXQ_WideString GetEditValue(CXFA_Node& field) {
  field.ReadContent(true);  // a calculation depends on it
  return FieldAccess(field)->GetValue(ValueKind::kEdit);
}
void SetEditValue(CXFA_Node& field, CJXQ_WideString text) {
  FieldAccess(field)->SetValue(text, ValueKind::kEdit);
}
CJXQ_WideString GetFormattedValue(CXFA_Node& field) {
  // The result is dropped on purpose: as in GetEditValue, the call is there for the calculation
  // that depends on the field.
  field.ReadContent(true);
  return FieldAccess(field)->GetValue(ValueKind::kDisplay);
}
void SetFormattedValue(CXFA_Node& field, CJXQ_WideString text) {
  FieldAccess(field)->SetValue(text, ValueKind::kDisplay);
}

Value GetDrawValue(CXFA_Node& draw) {
  const CJXQ_WideString text = draw.ReadContent(true).value_or(CJXQ_WideString());
  return text.empty() ? Value(nullptr) : Value(text);
}
void SetDrawValue(CXFA_Node& draw, Value value) {
  const CJXQ_WideString* const text = value.AsText();
  // Numbers, truth values and null are ignored without an error, and so is text for a draw whose
  // UI element is not kText.
  if (text && FieldAccess(draw)->GetUiElement() == XfaElement::kText) draw.WriteContent(*text, kByScript);
}

// ---- What holds a value ----

void SetContent(CXFA_Node& node, Value value) { WriteByScript(node, FromValue<CJXQ_WideString>(value)); }

Value GetContent(CXFA_Node& node) {
  const CJXQ_WideString text = node.ReadContent(true).value_or(CJXQ_WideString());
  if (text.empty()) {
    // For these two, empty text is a value of its own; the other elements answer null.
    const bool is_text = node.Is(XfaElement::kText) || node.Is(XfaElement::kSubmitUrl);
    return is_text ? Value(text) : Value(nullptr);
  }
  if (node.Is(XfaElement::kDecimal) || node.Is(XfaElement::kFloat)) return NumberOf(text);
  if (node.Is(XfaElement::kInteger)) return IntegerOf(text);
  return text;
}

void SetTruth(CXFA_Node& node, Value value) {
  const bool* const truth = value.AsBoolean();
  // Anything but a truth value goes through its text: 2 is on, 0 is off. SetContent then stores
  // just 1 or 0, which GetTruth needs, as it takes only an exact 1 for true.
  const bool is_on = truth ? *truth : WideStringToInt(FromValue<CJXQ_WideString>(value)) != 0;
  SetContent(node, is_on ? u"1" : u"0");
}
bool GetTruth(CXFA_Node& node) { return node.ReadContent(true) == u"1"; }

// ---- Looks ----

CJXQ_WideString ColorText(Color color) {
  // Red, green and blue from the high bits to the low: 0xFF8000 gives 255,128,0. Bits above them
  // are not shown.
  return CJXQ_WideString::Format(u"%d,%d,%d", int(color >> 16 & 0xFF), int(color >> 8 & 0xFF),
                                 int(color & 0xFF));
}

// Whatever else stands between the digits and commas does not matter.
Color ReadColorText(CJXQ_WideView text) {
  unsigned parts[3] = {};
  size_t part = 0;
  for (const char16_t c : text) {
    // A third comma ends the reading, which keeps part within the array of three.
    if (c == ',' && ++part == 3) break;
    // The mask stops long runs of digits from overflowing and leaves the low byte, the only one
    // used, as it would be.
    if (base::IsAsciiDigit(c)) parts[part] = (parts[part] * 10 + (c - '0')) & 0xFFFF;
  }
  // Parts that are missing count as 0, and larger ones wrap: 300 becomes 44. The text 255,128,0
  // gives kBlack with 0xFF8000 set in it.
  return kBlack | (parts[0] & 0xFF) << 16 | (parts[1] & 0xFF) << 8 | (parts[2] & 0xFF);
}

CXFA_Node* BorderOf(CXFA_Node& node) { return node.GetProperty(XfaElement::kBorder); }
std::vector<CXFA_Node*> EdgesOf(CXFA_Node& node) {
  CXFA_Node* const border = BorderOf(node);
  return border ? border->CollectChildren(kAllChildren, XfaElement::kEdge) : std::vector<CXFA_Node*>();
}
CXFA_StrokeData FirstEdgeOf(CXFA_Node& node) {
  const std::vector<CXFA_Node*> edges = EdgesOf(node);
  // Reading looks at the first edge only, while the setters below change every edge. Without edges
  // the stroke data are made from null and answer for themselves, and the setters do nothing.
  return CXFA_StrokeData(edges.empty() ? nullptr : edges[0]);
}

CJXQ_WideString GetBorderColor(CXFA_Node& node) { return ColorText(FirstEdgeOf(node).GetStrokeColor()); }
void SetBorderColor(CXFA_Node& node, CJXQ_WideString color) {
  for (CXFA_Node* const edge : EdgesOf(node))
    CXFA_StrokeData(edge).SetStrokeColor(ReadColorText(color), true);
}
CJXQ_WideString GetBorderWidth(CXFA_Node& node) { return FirstEdgeOf(node).GetThickness().ToText(); }
void SetBorderWidth(CXFA_Node& node, CJXQ_WideString width) {
  for (CXFA_Node* const edge : EdgesOf(node))
    CXFA_StrokeData(edge).SetThickness(XfaMeasurement::Parse(width), true);
}

CXFA_Node* FillOf(CXFA_Node& node) {
  CXFA_Node* const border = BorderOf(node);
  return border ? border->GetProperty(XfaElement::kFill) : nullptr;
}
CJXQ_WideString GetFillColor(CXFA_Node& node) {
  return ColorText(CXFA_FillData(FillOf(node)).GetFillColor(false));
}
void SetFillColor(CXFA_Node& node, CJXQ_WideString color) {
  CXFA_FillData(FillOf(node)).SetFillColor(ReadColorText(color), true);
}

CJXQ_WideString GetFontColor(CXFA_Node& field) {
  CXFA_Node* const font = field.GetProperty(XfaElement::kFont);
  // The font may have no fill; then the colour is asked of fill data without a node. The flag is
  // true here for text and false in GetFillColor for areas.
  return ColorText(
      CXFA_FillData(font ? font->FindChildByElement(XfaElement::kFill) : nullptr).GetFillColor(true));
}
void SetFontColor(CXFA_Node& field, CJXQ_WideString color) {
  CXFA_FontData(field.GetProperty(XfaElement::kFont)).SetFontColor(ReadColorText(color), true);
}

// ---- Checks ----

CJXQ_WideString GetMandatory(CXFA_Node& node) {
  const CXFA_ValidateData validate(node.GetProperty(XfaElement::kValidate));
  const XfaEnumInfo* const test = XfaGetEnumInfo(validate.GetNullTest());
  // A test that has no entry in the table of enum names reads as empty text.
  return test ? CJXQ_WideString(test->name) : CJXQ_WideString();
}
void SetMandatory(CXFA_Node& node, CJXQ_WideString test) {
  CXFA_ValidateData(node.GetProperty(XfaElement::kValidate)).SetNullTest(test);
}

// Template arguments cannot be string literals, so the names are arrays with static storage.
// GetMessage and SetMessage are instantiated once for each test used.
constexpr char16_t kScriptTest[] = u"scriptTest", kFormatTest[] = u"formatTest", kNullTest[] = u"nullTest";

template <const char16_t* kTest>
CJXQ_WideString GetMessage(CXFA_Node& node) {
  const CXFA_ValidateData validate(node.GetProperty(XfaElement::kValidate));
  return validate.GetTestMessage(kTest).value_or(CJXQ_WideString());
}
template <const char16_t* kTest>
void SetMessage(CXFA_Node& node, CJXQ_WideString text) {
  // Asked before GetProperty is called, so that the answer is about the node as it was. Only a
  // node that already had checks is queued again.
  const bool was_checked = node.FindChildByElement(XfaElement::kValidate);
  CXFA_ValidateData(node.GetProperty(XfaElement::kValidate)).SetTestMessage(kTest, text);
  if (was_checked) node.GetDocument().GetFormNotify()->AddToCalculation(node);
}

CXFA_Node* GetDataNode(CXFA_Node& node) { return node.GetBoundDataNode(); }
// Always null, though no expression goes through it.
Value GetParentSubform(CXFA_Node&) { return nullptr; }

constexpr XfaElement kFields[] = {XfaElement::kField};
// rawValue and {default} share their functions, here and for draws, so both names must be changed
// together.
constexpr Member kFieldMembers[] = {
    Property<GetFieldValue, SetFieldValue>(u"rawValue"),
    Property<GetFieldValue, SetFieldValue>(u"{default}"),
    Property<GetEditValue, SetEditValue>(u"editValue"),
    Property<GetFormattedValue, SetFormattedValue>(u"formattedValue"),
    Property<GetParentSubform>(u"parentSubform"),
    Property<GetFontColor, SetFontColor>(u"fontColor"),
    Property<GetMessage<kFormatTest>, SetMessage<kFormatTest>>(u"formatMessage"),
};
constexpr XfaElement kDraws[] = {XfaElement::kDraw};
constexpr Member kDrawMembers[] = {Property<GetDrawValue, SetDrawValue>(u"rawValue"),
                                   Property<GetDrawValue, SetDrawValue>(u"{default}")};
constexpr XfaElement kFieldsAndGroups[] = {XfaElement::kField, XfaElement::kExclGroup};
constexpr Member kMandatoryMembers[] = {
    Property<GetMandatory, SetMandatory>(u"mandatory"),
    Property<GetMessage<kNullTest>, SetMessage<kNullTest>>(u"mandatoryMessage"),
};
constexpr XfaElement kWithLooks[] = {XfaElement::kField, XfaElement::kExclGroup, XfaElement::kSubform};
constexpr Member kLookMembers[] = {
    Property<GetBorderColor, SetBorderColor>(u"borderColor"),
    Property<GetBorderWidth, SetBorderWidth>(u"borderWidth"),
    Property<GetFillColor, SetFillColor>(u"fillColor"),
    Property<GetMessage<kScriptTest>, SetMessage<kScriptTest>>(u"validationMessage"),
    Property<GetDataNode>(u"dataNode"),
};
constexpr XfaElement kBooleans[] = {XfaElement::kBoolean};
constexpr Member kBooleanMembers[] = {Property<GetTruth, SetTruth>(u"value"),
                                      Property<GetTruth, SetTruth>(u"{default}")};
constexpr XfaElement kWithContent[] = {
    XfaElement::kDataValue, XfaElement::kDate,  XfaElement::kDateTime, XfaElement::kDecimal,
    XfaElement::kExData,    XfaElement::kFloat, XfaElement::kInteger,  XfaElement::kPicture,
    XfaElement::kScript,    XfaElement::kText,  XfaElement::kTime,
};
constexpr Member kContentMembers[] = {Property<GetContent, SetContent>(u"value"),
                                      Property<GetContent, SetContent>(u"{default}")};
constexpr XfaElement kUrls[] = {XfaElement::kSubmitUrl};
constexpr Member kUrlMembers[] = {Property<GetContent, SetContent>(u"value")};
constexpr XfaElement kManifestValues[] = {XfaElement::kManifest};
constexpr Member kManifestValueMembers[] = {Property<GetContent, SetContent>(u"{default}")};
// Images and dynamicRender have no setter here: scripts can only read these values.
constexpr XfaElement kImages[] = {XfaElement::kImage};
constexpr Member kImageMembers[] = {Property<GetDrawValue>(u"value"), Property<GetDrawValue>(u"{default}")};
constexpr XfaElement kRendered[] = {XfaElement::kDynamicRender};
constexpr Member kRenderedMembers[] = {Property<GetDrawValue>(u"value")};

// One element can match several entries: a field takes its members from kFields, kFieldsAndGroups
// and kWithLooks, an exclGroup from the last two. A lookup that stopped at the first match would
// lose the others.
constexpr ElementMembers kAllValueMembers[] = {
    {kFields, kFieldMembers},
    {kDraws, kDrawMembers},
    {kFieldsAndGroups, kMandatoryMembers},
    {kWithLooks, kLookMembers},
    {kBooleans, kBooleanMembers},
    {kWithContent, kContentMembers},
    {kUrls, kUrlMembers},
    {kManifestValues, kManifestValueMembers},
    {kImages, kImageMembers},
    {kRendered, kRenderedMembers},
};

}  // namespace

void WriteByScript(CXFA_Node& node, CJXQ_WideView text) {
  CXFA_Node* source = nullptr;
  if (node.IsIn(kDatasetsPacket)) source = FindPictureSourceOfData(node);
  if (node.IsIn(kFormPacket)) source = FindPictureSource(node);
  // The node gets the text as given, and beside it the text for the data, put through the picture
  // if there is a source. Nodes outside the datasets and form packets have none, so both texts are
  // the same.
  node.WriteContent(text, source ? FieldAccess(*source)->ApplyBindPicture(text) : CJXQ_WideString(text),
                    kByScript);
}

std::span<const ElementMembers> GetValueMembers() { return kAllValueMembers; }
// Text nodes share the table of the content elements, so a change to it reaches both.
std::span<const Member> GetTextNodeMembers() { return kContentMembers; }

}  // namespace xfa
