/*
 * Reads and writes small property groups of form nodes, turning attribute text into colours,
 * limits, script kinds and messages. The views keep no copy of what they read, so each call goes
 * to the node again. Getters of views that may have no node fall back on defaults, and their
 * setters then do nothing. Colours pass through ParseColor on the way in and WriteColor on the way
 * out, and the occurrence setters keep minimum and maximum consistent with each other.
 */
#include "xfa/fields/property_views.h"

#include <algorithm>
#include <cmath>

#include "base/ascii.h"

namespace xfa {

// Starts from an alpha of 0xFF and shifts in three parts, so the result is always opaque. Parts
// that are not reached become 0: "255,128" gives 0xFFFF8000 and an empty text gives black.
Color ParseColor(CJXQ_WideView text) {
  constexpr CJXQ_WideView kBlanks = u" \t\r\n";
  Color color = 0xFF;
  bool goes_on = true;
  for (int i = 0; i < 3; ++i) {
    uint8_t part = 0;
    if (goes_on) {
      // For a text of blanks alone the search returns npos, which has to be cut to the size before
      // removing.
      text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
      for (; !text.empty() && base::IsAsciiDigit(text[0]); text.remove_prefix(1)) {
        // Only the low eight bits are kept, so 300 reads as 44.
        part = static_cast<uint8_t>(part * 10 + (text[0] - u'0'));
      }
      // The comma must follow the digits directly; blanks are skipped only in front of a number.
      // "255 ,9,9" therefore ends after the red part.
      goes_on = text.starts_with(u',');
      if (goes_on) text.remove_prefix(1);
    }
    color = color << 8 | part;
  }
  return color;
}

int QuarterTurns(const CXFA_Node& node) {
  const auto rotation = node.ReadMeasurementValue(XfaAttribute::kRotate, false);
  // Infinity and NaN have no int value, so they are sorted out before the cast below.
  if (!rotation || !std::isfinite(rotation->value)) return 0;
  // Reducing by whole turns first keeps large angles within the range of int. Rounding comes
  // before that, so 89.6 counts as 90.
  const int degrees = static_cast<int>(std::fmod(std::round(rotation->value), 360.0f));
  // Adding 360 makes negative angles positive: -90 becomes 270 and gives 3. Angles between
  // quarters round down, so 135 gives 1.
  return (degrees + 360) % 360 / 90;
}

bool TakesSpace(const CXFA_Node& node) {
  const XfaEnum presence = node.GetEnumOrUnknown(XfaAttribute::kPresence);
  return presence == XfaEnum::kVisible || presence == XfaEnum::kInvisible;
}

}  // namespace xfa

namespace {

// Passes null through, so lookups can be chained without a check at each step.
CXFA_Node* ChildOf(const CXFA_Node* node, XfaElement element) {
  return node ? node->FindChildByElement(element) : nullptr;
}

// The alpha part is not written, so 0x80FF0000 is stored as "255,0,0" and reads back as
// 0xFFFF0000.
void WriteColor(CXFA_Node* holder, xfa::Color color, bool notify) {
  CXFA_Node* const node = holder ? holder->GetProperty(XfaElement::kColor) : nullptr;
  if (!node) return;
  const int red = color >> 16 & 0xFF, green = color >> 8 & 0xFF, blue = color & 0xFF;
  node->WriteTextValue(XfaAttribute::kValue, CJXQ_WideString::Format(u"%d,%d,%d", red, green, blue), notify);
}

// The first text for the test, or for all of them.
CXFA_Node* FindMessage(const CXFA_Node* validate, CJXQ_WideView test) {
  const CXFA_Node* const message = ChildOf(validate, XfaElement::kMessage);
  for (CXFA_Node* text = ChildOf(message, XfaElement::kText); text;
       text = text->FindNextSiblingByElement(XfaElement::kText)) {
    const CJXQ_WideString name = text->GetName();
    // Document order decides: a text without a name wins over a later one that names the test.
    if (name.empty() || name == test) return text;
  }
  return nullptr;
}

}  // namespace

XfaEnum CXFA_ValidateData::Read(XfaAttribute attribute) const {
  return node_ ? node_->GetEnumOrUnknown(attribute) : XfaEnum::kUnknown;
}

void CXFA_ValidateData::SetNullTest(CJXQ_WideView name) {
  const XfaEnumInfo* const value = XfaFindEnumInfoByName(name);
  if (node_) node_->WriteEnumValue(XfaAttribute::kNullTest, value ? value->value : XfaEnum::kDisabled);
}

// No value means there is no matching text, which differs from a text that is empty.
std::optional<CJXQ_WideString> CXFA_ValidateData::GetTestMessage(CJXQ_WideView test) const {
  CXFA_Node* const text = FindMessage(node_, test);
  return text ? std::optional(text->GetContentText()) : std::nullopt;
}

void CXFA_ValidateData::SetTestMessage(CJXQ_WideView test, CJXQ_WideView text) {
  CXFA_Node* const message = node_ ? node_->GetProperty(XfaElement::kMessage) : nullptr;
  if (!message) return;
  // The match may be a text without a name. Its content is then replaced for all tests that use
  // it, and no named text is added.
  CXFA_Node* node = FindMessage(node_, test);
  if (!node) {
    node = message->CreateNodeInPacket(XfaElement::kText);
    if (!node) return;
    message->AppendChild(*node);
    node->WriteTextValue(XfaAttribute::kName, test);
  }
  node->WriteContent(text);
}

CJXQ_WideString CXFA_ValidateData::GetValidatePicture() const {
  CXFA_Node* const picture = ChildOf(node_, XfaElement::kPicture);
  return picture ? picture->GetContentText() : CJXQ_WideString();
}

CJXQ_WideString CXFA_ScriptData::GetContentType() const {
  return node_ ? node_->GetTextOrEmpty(XfaAttribute::kContentType) : CJXQ_WideString();
}

void CXFA_ScriptData::SetContentType(CJXQ_WideView type) {
  if (node_) node_->WriteTextValue(XfaAttribute::kContentType, type);
}

// A missing node or type means FormCalc. Types are compared exactly, so "text/javascript" gives
// kNone.
xfa::ScriptType CXFA_ScriptData::GetScriptKind() const {
  const auto type =
      node_ ? node_->ReadTextValue(XfaAttribute::kContentType, false) : std::optional<CJXQ_WideString>();
  if (!type || *type == u"application/x-formcalc") return xfa::ScriptType::kFormCalc;
  return *type == u"application/x-javascript" ? xfa::ScriptType::kJavaScript : xfa::ScriptType::kNone;
}

XfaEnum CXFA_ScriptData::GetRunAt() const {
  return node_ ? node_->GetEnumOrUnknown(XfaAttribute::kRunAt) : XfaEnum::kUnknown;
}

// Zero is a valid minimum; a negative one is read as 1.
int CXFA_OccurData::GetOccurMin() const {
  const int min = node_ ? node_->ReadIntegerValue(XfaAttribute::kMin).value_or(1) : 1;
  return min >= 0 ? min : 1;
}

int CXFA_OccurData::GetOccurMax() const {
  if (!node_) return 1;
  // Without a maximum of its own the node allows as many as its minimum, but at least one: a
  // minimum of 3 gives 3, and 0 gives 1.
  return node_->ReadIntegerValue(XfaAttribute::kMax, false).value_or(std::max(GetOccurMin(), 1));
}

xfa::OccurLimits CXFA_OccurData::GetOccurLimits() const {
  if (!node_) return {};
  xfa::OccurLimits limits;
  limits.min = node_->ReadIntegerValue(XfaAttribute::kMin, false).value_or(1);
  if (limits.min < 0) limits.min = 1;
  limits.max = node_->ReadIntegerValue(XfaAttribute::kMax, false).value_or(std::max(limits.min, 1));
  // The initial count is never below the minimum: a minimum of 2 with an initial count of 1 starts
  // with 2.
  limits.initial =
      std::max(limits.min, node_->ReadIntegerValue(XfaAttribute::kInitial, false).value_or(limits.min));
  return limits;
}

void CXFA_OccurData::SetOccurMax(int max) {
  if (!node_) return;
  // Only -1 is kept as "any number"; 0 and other negatives become 1.
  if (max < 1 && max != -1) max = 1;
  node_->WriteIntegerValue(XfaAttribute::kMax, max);
  // The newer limit wins: with a minimum of 3, setting a maximum of 2 lowers the minimum to 2.
  if (max != -1 && max < GetOccurMin()) node_->WriteIntegerValue(XfaAttribute::kMin, max);
}

void CXFA_OccurData::SetOccurMin(int min) {
  if (!node_) return;
  if (min < 0) min = 1;
  node_->WriteIntegerValue(XfaAttribute::kMin, min);
  // Read after the minimum is written, because a missing maximum is derived from it and then needs
  // no write. An explicit maximum of 2 is raised to 5 for a minimum of 5, and a negative one is
  // left alone.
  const int max = GetOccurMax();
  if (max > 0 && max < min) node_->WriteIntegerValue(XfaAttribute::kMax, min);
}

xfa::Color CXFA_StrokeData::GetStrokeColor() const {
  const CXFA_Node* const color = ChildOf(node_, XfaElement::kColor);
  return color ? xfa::ParseColor(color->GetTextOrEmpty(XfaAttribute::kValue)) : xfa::kBlack;
}

void CXFA_StrokeData::SetStrokeColor(xfa::Color color, bool notify) { WriteColor(node_, color, notify); }

XfaMeasurement CXFA_StrokeData::GetThickness() const {
  if (node_) return node_->ReadMeasurementValue(XfaAttribute::kThickness).value_or(XfaMeasurement());
  // Without a node, the default is that of an edge element.
  return XfaGetAttributeDefaultMeasurement(XfaElement::kEdge, XfaAttribute::kThickness, xfa::kFormPacket);
}

void CXFA_StrokeData::SetThickness(XfaMeasurement thickness, bool notify) {
  if (node_) node_->WriteMeasurementValue(XfaAttribute::kThickness, thickness, notify);
}

xfa::Color CXFA_FillData::GetFillColor(bool is_text) const {
  const CXFA_Node* const color = ChildOf(node_, XfaElement::kColor);
  const auto value = color ? color->ReadTextValue(XfaAttribute::kValue) : std::optional<CJXQ_WideString>();
  // A colour element without a value is treated like a missing one.
  return value ? xfa::ParseColor(*value) : is_text ? xfa::kBlack : 0xFFFFFFFF;
}

void CXFA_FillData::SetFillColor(xfa::Color color, bool notify) { WriteColor(node_, color, notify); }

void CXFA_FontData::SetFontColor(xfa::Color color, bool notify) {
  // A font keeps its colour one level down, in the colour of its fill.
  if (node_) WriteColor(node_->GetProperty(XfaElement::kFill), color, notify);
}

// Takes the first child whatever its element is, and returns nothing for an empty value.
std::optional<CXFA_ImageData> CXFA_ImageData::GetImageOfValue(const CXFA_Node& value) {
  if (!value.GetFirstChild()) return std::nullopt;
  return CXFA_ImageData(*value.GetFirstChild(), true);
}

CJXQ_WideString CXFA_ImageData::GetImageHref() const {
  // The two kinds of image reach the address differently, by known attribute or by plain name, and
  // the setter has to choose the same way.
  return is_field_value_ ? node_.GetTextOrEmpty(XfaAttribute::kHref) : node_.GetAttributeTextByName(u"href");
}

void CXFA_ImageData::SetImageHref(CJXQ_WideView href) {
  if (is_field_value_) {
    node_.WriteTextValue(XfaAttribute::kHref, href);
  } else {
    node_.SetAttributeTextByName(u"href", href);
  }
}

xfa::Color GetBoxFillColor(const CXFA_Node* box) {
  const CXFA_Node* const fill = ChildOf(box, XfaElement::kFill);
  // Passing true makes a fill without a colour black rather than white, the same as no fill at
  // all. The cast is only for the constructor, as nothing is written.
  return fill ? CXFA_FillData(const_cast<CXFA_Node*>(fill)).GetFillColor(true) : xfa::kBlack;
}
