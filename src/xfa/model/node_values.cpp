// Attributes of nodes: read through the template and the defaults of XFA, written with all who must know.

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/ascii.h"
#include "base/number_text.h"
#include "xfa/locale/locale.h"
#include "xfa/model/document.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/xml/xml_tree.h"

const CXFA_Node::Value* CXFA_Node::FindStored(XfaAttribute attribute, bool use_template) const {
  for (const CXFA_Node* node = this; node; node = node->template_) {
    const auto found = std::ranges::find(node->attributes_, attribute, &Attribute::id);
    if (found != node->attributes_.end()) return &found->value;
    // Of a data node, that is its description.
    if (!use_template || node->IsIn(xfa::kDatasetsPacket)) break;
  }
  return nullptr;
}

std::optional<int> CXFA_Node::ReadTypedValue(XfaAttribute attribute, XfaAttributeType type,
                                             bool use_default) const {
  if (const Value* stored = FindStored(attribute)) {
    if (const int* number = std::get_if<int>(stored)) return *number;
  }
  const XfaDefault* value =
      use_default ? XfaGetAttributeDefault(GetElementId(), attribute, type, packet_) : nullptr;
  return value ? std::optional(value->number) : std::nullopt;
}

std::optional<XfaEnum> CXFA_Node::ReadEnumValue(XfaAttribute attribute, bool use_default) const {
  const std::optional<int> value = ReadTypedValue(attribute, XfaAttributeType::kEnum, use_default);
  return value ? std::optional(static_cast<XfaEnum>(*value)) : std::nullopt;
}
std::optional<bool> CXFA_Node::ReadBooleanValue(XfaAttribute attribute, bool use_default) const {
  const std::optional<int> value = ReadTypedValue(attribute, XfaAttributeType::kBoolean, use_default);
  return value ? std::optional(*value != 0) : std::nullopt;
}
std::optional<int> CXFA_Node::ReadIntegerValue(XfaAttribute attribute, bool use_default) const {
  return ReadTypedValue(attribute, XfaAttributeType::kInteger, use_default);
}

std::optional<XfaMeasurement> CXFA_Node::ReadMeasurementValue(XfaAttribute attribute,
                                                              bool use_default) const {
  if (const Value* stored = FindStored(attribute)) {
    if (const auto* measurement = std::get_if<XfaMeasurement>(stored)) return *measurement;
  }
  const XfaDefault* value =
      use_default ? XfaGetAttributeDefault(GetElementId(), attribute, XfaAttributeType::kMeasurement, packet_)
                  : nullptr;
  return value ? std::optional(value->measurement) : std::nullopt;
}

std::optional<CJXQ_WideString> CXFA_Node::ReadTextValue(XfaAttribute attribute, bool use_default,
                                                        bool use_template) const {
  if (const Value* stored = FindStored(attribute, use_template || attribute != XfaAttribute::kValue)) {
    if (const auto* text = std::get_if<CJXQ_WideString>(stored)) return *text;
  }
  if (!use_default) return std::nullopt;
  const XfaDefault* value =
      XfaGetAttributeDefault(GetElementId(), attribute, XfaAttributeType::kText, packet_);
  if (value) return CJXQ_WideString(value->text);
  // Attributes whose type depends on the element are text where it says nothing.
  if (XfaGetAttributeType(GetElementId(), attribute) == XfaAttributeType::kText) return CJXQ_WideString();
  return std::nullopt;
}

XfaEnum CXFA_Node::GetEnumOrUnknown(XfaAttribute attribute) const {
  return ReadEnumValue(attribute).value_or(XfaEnum::kUnknown);
}
int CXFA_Node::GetIntegerOrZero(XfaAttribute attribute) const {
  return ReadIntegerValue(attribute).value_or(0);
}
float CXFA_Node::GetPointsOrZero(XfaAttribute attribute) const {
  return ReadMeasurementValue(attribute).value_or(XfaMeasurement()).ToPoints();
}
CJXQ_WideString CXFA_Node::GetTextOrEmpty(XfaAttribute attribute) const {
  return ReadTextValue(attribute).value_or(CJXQ_WideString());
}
CJXQ_WideString CXFA_Node::GetName() const {
  return GetAttributeText(XfaAttribute::kName).value_or(CJXQ_WideString());
}

bool CXFA_Node::HasStoredAttribute(XfaAttribute attribute, bool use_template) const {
  return FindStored(attribute, use_template);
}

std::optional<CJXQ_WideString> CXFA_Node::GetAttributeText(XfaAttribute attribute, bool use_default) const {
  switch (XfaGetAttributeType(GetElementId(), attribute)) {
    case XfaAttributeType::kEnum: {
      const std::optional<XfaEnum> value = ReadEnumValue(attribute, use_default);
      return value ? std::optional<CJXQ_WideString>(XfaGetEnumInfo(*value)->name) : std::nullopt;
    }
    case XfaAttributeType::kBoolean: {
      const std::optional<bool> value = ReadBooleanValue(attribute, use_default);
      return value ? std::optional<CJXQ_WideString>(*value ? u"1" : u"0") : std::nullopt;
    }
    case XfaAttributeType::kInteger: {
      const std::optional<int> value = ReadIntegerValue(attribute, use_default);
      return value ? std::optional<CJXQ_WideString>(Int64ToWideText(*value)) : std::nullopt;
    }
    case XfaAttributeType::kMeasurement: {
      const std::optional<XfaMeasurement> value = ReadMeasurementValue(attribute, use_default);
      return value ? std::optional(value->ToText()) : std::nullopt;
    }
    default:
      return ReadTextValue(attribute, use_default);
  }
}

CJXQ_WideString CXFA_Node::GetAttributeTextByName(CJXQ_WideView name, bool use_default) const {
  if (const XfaAttributeInfo* info = XfaFindAttributeInfoByName(name)) {
    return GetAttributeText(info->id, use_default).value_or(CJXQ_WideString());
  }
  for (const CXFA_Node* node = this; node; node = node->GetTemplateNode()) {
    for (const auto& [custom_name, text] : node->custom_attributes_) {
      if (custom_name == name) return text;
    }
  }
  return {};
}

void CXFA_Node::SetAttributeTextByName(CJXQ_WideView name, CJXQ_WideView text, bool notify) {
  if (const XfaAttributeInfo* info = XfaFindAttributeInfoByName(name)) {
    return SetAttributeFromText(info->id, text, notify);
  }
  GetDocument().CountEdit();
  for (auto& [custom_name, old_text] : custom_attributes_) {
    if (custom_name == name) {
      old_text = text;
      return;
    }
  }
  custom_attributes_.emplace_back(name, text);
}

namespace {

// "1.2E3" of a number's content as "1200.000000"; anything else as it is.
CJXQ_WideString WithoutExponent(const CXFA_Node& node, CJXQ_WideView text) {
  const CXFA_Node* holder = node.GetParent();
  const bool is_number = holder && (holder->Is(XfaElement::kDecimal) || holder->Is(XfaElement::kFloat) ||
                                    holder->Is(XfaElement::kInteger));
  const size_t exponent = text.find_first_of(u"eE");
  if (!is_number || exponent == text.npos || exponent == 0) return text;

  CJXQ_WideString trimmed(text);
  trimmed.TrimLeft();
  trimmed.TrimRight();
  const std::string bytes = trimmed.UTF8Encode();
  const char* start = bytes.c_str() + bytes.starts_with('+');
  double number = 0;
  const auto [end, error] = std::from_chars(start, bytes.c_str() + bytes.size(), number);
  const char before = bytes[std::min(bytes.find_first_of("eE"), bytes.size()) - 1];
  if (error != std::errc() || *end != '\0' || !base::IsAsciiDigit(before) || !std::isfinite(number))
    return text;
  return CJXQ_WideString::Format(u"%f", number);
}

}  // namespace

void CXFA_Node::Store(XfaAttribute attribute, Value value, bool notify, bool by_script) {
  if (attribute == XfaAttribute::kValue) value = WithoutExponent(*this, std::get<CJXQ_WideString>(value));
  const bool tells = notify && (flags_ & kNodeInitialized);
  if (tells) GetDocument().GetFormNotify()->OnValueChanging(*this, attribute);
  const auto found = std::ranges::find(attributes_, attribute, &Attribute::id);
  if (found != attributes_.end()) {
    found->value = std::move(value);
  } else {
    attributes_.push_back({attribute, std::move(value)});
  }
  GetDocument().CountEdit();
  if (attribute == XfaAttribute::kName) RefreshNameHash();
  if (tells) NotifyAttributeChanged(attribute, by_script);
}

void CXFA_Node::WriteTypedValue(XfaAttribute attribute, int value, CJXQ_WideView xml_text, bool notify) {
  Store(attribute, value, notify, false);
  if (!MirrorsXml() || attribute == XfaAttribute::kContains) return;
  if (CFDE_XMLElement* element = GetXmlElement()) {
    element->SetString(XfaGetAttributeInfo(attribute)->name, xml_text);
  }
}

void CXFA_Node::WriteEnumValue(XfaAttribute attribute, XfaEnum value, bool notify) {
  WriteTypedValue(attribute, static_cast<int>(value), XfaGetEnumInfo(value)->name, notify);
}
void CXFA_Node::WriteBooleanValue(XfaAttribute attribute, bool value, bool notify) {
  WriteTypedValue(attribute, value, value ? u"1" : u"0", notify);
}
void CXFA_Node::WriteIntegerValue(XfaAttribute attribute, int value, bool notify) {
  WriteTypedValue(attribute, value, Int64ToWideText(value), notify);
}
void CXFA_Node::WriteMeasurementValue(XfaAttribute attribute, XfaMeasurement value, bool notify) {
  Store(attribute, value, notify, false);
}

void CXFA_Node::WriteTextValue(XfaAttribute attribute, CJXQ_WideView text, bool notify, bool by_script) {
  Store(attribute, CJXQ_WideString(text), notify, by_script);
  MirrorText(attribute, text);
}

void CXFA_Node::MirrorText(XfaAttribute attribute, CJXQ_WideView text) {
  if (!MirrorsXml()) return;
  CFDE_XMLElement* element = GetXmlElement();
  switch (attribute) {
    case XfaAttribute::kQualifiedName:
    case XfaAttribute::kBindingNode:
      return;
    case XfaAttribute::kName:
      // The name of data is that of its element.
      if (element && !Is(XfaElement::kDataValue) && !Is(XfaElement::kDataGroup))
        element->SetString(u"name", text);
      return;
    case XfaAttribute::kValue:
      if (!element) {
        if (CFDE_XMLText* xml_text = xml_->AsText()) xml_text->SetText(text);
      } else if (ValueIsXmlAttribute()) {
        element->SetString(GetTextOrEmpty(XfaAttribute::kQualifiedName), text);
      } else if (ShowsChildValues()) {
        element->SetTextData(text);
      } else {
        element->ReplaceText(text);
      }
      return;
    default: {
      const CJXQ_WideView name = XfaGetAttributeInfo(attribute)->name;
      if (element)
        element->SetString(attribute == XfaAttribute::kContentType ? u"xfa:contentType" : name, text);
    }
  }
}

// Whether fields show the parts of this node's value.
bool CXFA_Node::ShowsChildValues() const {
  return IsIn(xfa::kDatasetsPacket) &&
         std::ranges::any_of(Children(), [](const CXFA_Node& child) { return child.HasBoundNode(); });
}

void CXFA_Node::SetAttributeFromText(XfaAttribute attribute, CJXQ_WideView text, bool notify) {
  const XfaAttributeType type = XfaGetAttributeType(GetElementId(), attribute);
  switch (type) {
    case XfaAttributeType::kEnum: {
      const XfaEnumInfo* word = XfaFindEnumInfoByName(text);
      const XfaDefault* fallback = XfaGetAttributeDefault(GetElementId(), attribute, type);
      WriteEnumValue(attribute, word ? word->value : static_cast<XfaEnum>(fallback->number), notify);
      break;
    }
    case XfaAttributeType::kBoolean:
      WriteBooleanValue(attribute, text != u"0", notify);
      break;
    case XfaAttributeType::kInteger: {
      const float number = std::round(WideStringToFloat(text));
      constexpr float kMost = 2147483520.0f;  // the largest float that is an int
      WriteIntegerValue(attribute, static_cast<int>(std::clamp(number, -kMost, kMost)), notify);
      break;
    }
    case XfaAttributeType::kMeasurement:
      WriteMeasurementValue(attribute, XfaMeasurement::Parse(text), notify);
      break;
    default:
      WriteTextValue(attribute, text, notify);
  }
}

void CXFA_Node::RemoveAttribute(XfaAttribute attribute) {
  std::erase_if(attributes_, [&](const Attribute& stored) { return stored.id == attribute; });
  GetDocument().CountEdit();
  if (attribute == XfaAttribute::kName) RefreshNameHash();
}

void CXFA_Node::CopyStoredDataTo(CXFA_Node& target, bool overwrite) const {
  for (const Attribute& stored : attributes_) {
    const auto found = std::ranges::find(target.attributes_, stored.id, &Attribute::id);
    if (found == target.attributes_.end()) {
      target.attributes_.push_back(stored);
    } else if (overwrite) {
      found->value = stored.value;
    }
  }
  for (const auto& [name, text] : custom_attributes_) {
    if (overwrite || target.GetAttributeTextByName(name).empty()) target.SetAttributeTextByName(name, text);
  }
  GetDocument().CountEdit();
  target.RefreshNameHash();
}

void CXFA_Node::RefreshNameHash() {
  const CJXQ_WideString name = GetName();
  name_hash_ = name.empty() ? 0 : HashWideString(name);
  GetDocument().CountTreeEdit();
}

bool CXFA_Node::ValueIsXmlAttribute() const {
  return ReadEnumValue(XfaAttribute::kContains, false) == XfaEnum::kMetaData;
}

namespace {

CXFA_Node* ContainerOf(const CXFA_Node& node) {
  return node.IsContainer() ? const_cast<CXFA_Node*>(&node)
                            : node.GetRelativeOfType(XfaRelative::kParent, XfaObjectType::kFormContainerNode);
}

// The part of a field whose look depends on the node, and whether the layout does.
struct Affected {
  CXFA_Node* part = nullptr;
  CXFA_Node* owner = nullptr;
  bool needs_layout = true;
};

Affected FindAffected(CXFA_Node& node, bool by_script) {
  using enum XfaElement;
  CXFA_Node* parent = node.GetParent();
  CXFA_Node* grandparent = parent ? parent->GetParent() : nullptr;
  const auto part_of_parent = [](CXFA_Node* part, bool needs_layout) {
    return Affected{part, part ? part->GetParent() : nullptr, needs_layout};
  };
  switch (node.GetElementId()) {
    case kSubform:
    case kSubformSet:
    case kArea:
    case kField:
    case kExclGroup:
    case kDraw:
      return {&node, &node};
    case kCaption:
      return part_of_parent(&node, true);
    case kFont:
    case kPara:
      return part_of_parent(parent && parent->Is(XfaElement::kCaption) ? parent : &node, true);
    case kMargin:
      if (parent && parent->Is(kCaption)) return part_of_parent(parent, true);
      if (grandparent && grandparent->Is(kUi)) return part_of_parent(grandparent, true);
      return part_of_parent(parent && parent->IsContainer() ? &node : nullptr, true);
    case kCheckButton:
      return part_of_parent(parent, true);
    case kChoiceList:
    case kBarcode:
    case kButton:
    case kDateTimeEdit:
    case kPasswordEdit:
    case kNumericEdit:
    case kTextEdit:
      return part_of_parent(parent, false);
    case kComb:
      return part_of_parent(grandparent && grandparent->Is(kUi) ? grandparent : nullptr, false);
    case kBorder:
    case kEdge:
    case kCorner:
    case kFill:
    case kColor:
      return {&node, ContainerOf(node), false};
    case kKeep:
    case kBreak:
    case kBreakBefore:
    case kBreakAfter:
    case kOverflow:
    case kBookend:
      return {};
    case kTextNode:
    case kXmlNode:
    case kXhtmlNode: {
      CXFA_Node* owner = grandparent ? grandparent->GetParent() : nullptr;
      if (owner && grandparent->Is(kValue)) {
        if (!owner->IsContainer()) return part_of_parent(owner, true);
        return {by_script ? owner : grandparent, owner};
      }
      if (owner && grandparent->Is(kItems) && owner->IsContainer()) return {grandparent, owner, false};
      return {.needs_layout = false};
    }
    default:
      return {.needs_layout = false};
  }
}

}  // namespace

void CXFA_Node::NotifyAttributeChanged(XfaAttribute attribute, bool by_script) {
  XfaNotifyHandler& host = *GetDocument().GetFormNotify();
  if (!IsIn(xfa::kFormPacket)) return host.OnValueChanged(*this, attribute, *this, *this);
  const Affected affected = FindAffected(*this, by_script);
  CXFA_Node* container = affected.needs_layout ? ContainerOf(*this) : nullptr;
  if (container) GetDocument().EnsureLayoutProcessor()->MarkContainerChanged(*container);
  if (affected.part && affected.owner) host.OnValueChanged(*this, attribute, *affected.part, *affected.owner);
}

namespace {

CXFA_Node* KeepOf(const CXFA_Node& node) { return node.FindChildByElement(XfaElement::kKeep); }

bool KeepsWith(const CXFA_Node* keep, XfaAttribute side) {
  const XfaEnum with = keep ? keep->GetEnumOrUnknown(side) : XfaEnum::kUnknown;
  return with == XfaEnum::kContentArea || with == XfaEnum::kPageArea;
}

bool IsKeptWithRowBefore(const CXFA_Node& row) {
  const CXFA_Node* previous =
      row.GetRelativeOfType(XfaRelative::kPreviousSibling, XfaObjectType::kFormContainerNode);
  if (!previous || previous->GetEnumOrUnknown(XfaAttribute::kLayout) != XfaEnum::kRow) return false;
  return KeepsWith(KeepOf(row), XfaAttribute::kPrevious) || KeepsWith(KeepOf(*previous), XfaAttribute::kNext);
}

}  // namespace

XfaEnum CXFA_Node::ComputeKeepIntact() const {
  constexpr int kRowsKeepTogetherFrom = 208;  // the version of XFA that changed it
  const bool is_old = GetDocument().GetTemplateVersion() < kRowsKeepTogetherFrom;
  const XfaEnum layout = GetEnumOrUnknown(XfaAttribute::kLayout);
  const CXFA_Node* keep = KeepOf(*this);
  if (const auto stated = keep ? keep->ReadEnumValue(XfaAttribute::kIntact, false) : std::nullopt) {
    // In old forms a row that may be split is not, if it is kept with the row before it.
    const bool is_split_old_row = is_old && layout == XfaEnum::kRow && *stated == XfaEnum::kNone;
    return is_split_old_row && IsKeptWithRowBefore(*this) ? XfaEnum::kContentArea : *stated;
  }
  if (Is(XfaElement::kDraw)) return XfaEnum::kContentArea;
  if (Is(XfaElement::kSubform)) {
    return layout == XfaEnum::kRow || layout == XfaEnum::kPosition ? XfaEnum::kContentArea : XfaEnum::kNone;
  }
  if (!Is(XfaElement::kField)) return XfaEnum::kNone;
  if (!parent_ || parent_->Is(XfaElement::kPageArea) || parent_->ComputeKeepIntact() != XfaEnum::kNone) {
    return XfaEnum::kContentArea;
  }
  const bool is_fixed = parent_->GetEnumOrUnknown(XfaAttribute::kLayout) == XfaEnum::kTb && is_old &&
                        ReadMeasurementValue(XfaAttribute::kH, false);
  return is_fixed ? XfaEnum::kContentArea : XfaEnum::kNone;
}

std::optional<CJXQ_WideString> CXFA_Node::FindLocaleName() const {
  XfaDocument& document = GetDocument();
  const CXFA_Node* form = document.GetPacket(u"form");
  if (!form) return std::nullopt;
  const CXFA_Node* top = form->FindChildByElement(XfaElement::kSubform);
  for (const CXFA_Node* node = this; node && node != top; node = node->parent_) {
    if (auto name = node->ReadTextValue(XfaAttribute::kLocale, false)) return name;
  }
  IJXQ_LocaleMgr* locales = document.GetLocaleMgr();
  if (locales) {
    CJXQ_WideString name = locales->ConfiguredLocaleName(document.GetPacket(u"config"));
    if (!name.empty()) return name;
  }
  if (top) {
    if (auto name = top->ReadTextValue(XfaAttribute::kLocale, false)) return name;
  }
  const IJXQ_Locale* locale = locales ? locales->DefaultLocale() : nullptr;
  return locale ? std::optional(locale->GetName()) : std::nullopt;
}

std::optional<CJXQ_WideString> CXFA_Node::FindNamespaceUri() const {
  const CXFA_Node* node = this;
  const bool answers_itself = GetObjectType() == XfaObjectType::kPacketRootNode || Is(XfaElement::kPacket);
  if (!answers_itself && !IsIn(xfa::kDatasetsPacket)) node = GetPacketRoot();
  const CFDE_XMLElement* element = node ? node->GetXmlElement() : nullptr;
  if (!element) return std::nullopt;
  if (answers_itself || !ValueIsXmlAttribute()) return element->GetNamespaceURI();
  const CJXQ_WideString name = GetTextOrEmpty(XfaAttribute::kQualifiedName);
  const size_t colon = name.find(u':');
  return element->ResolveNamespacePrefix(colon == name.npos ? u"" : CJXQ_WideView(name).substr(0, colon));
}

CXFA_Node* CXFA_Node::GetPacketRoot() const {
  switch (packet_) {
    case xfa::kSourceSetPacket:
    case xfa::kXdcPacket:
    case xfa::kConfigPacket:
    case xfa::kLocaleSetPacket:
    case xfa::kTemplatePacket:
    case xfa::kDatasetsPacket:
    case xfa::kFormPacket:
    case xfa::kConnectionSetPacket:
      return GetDocument().GetPacket(XfaGetPacketInfo(packet_)->name);
    case xfa::kXdpPacket:
      return GetDocument().GetRoot();
    default:
      return const_cast<CXFA_Node*>(this);
  }
}
