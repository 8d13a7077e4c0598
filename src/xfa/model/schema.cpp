/*
 * Answers questions about the schema from constant tables: what an element, attribute, word or
 * packet is, which attributes and children an element takes, and what an attribute holds by
 * default. A number is an index into its table, while a name is hashed and searched for in an
 * array of hashes that runs parallel to the table. The lists and defaults of elements are found by
 * binary search, so the order of the tables is part of their meaning. Results point into these
 * tables, so callers neither own nor free them.
 */
#include "xfa/model/schema.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "base/number_text.h"

namespace {

// A default that depends on the element, for attributes whose own type is kPerElement. Rows must
// be sorted by element, since they are found with equal_range.
struct ElementDefault {
  XfaElement element;
  XfaAttribute attribute;
  XfaDefault value;
};

// Where an element's attributes and properties begin in the two shared lists. They end where those
// of the next row begin.
struct ListStart {
  int attribute, property;
};

#include "xfa/model/schema_tables.inc"

// The sum wraps at 32 bits, which is well defined for unsigned numbers. For "ab" it is 97 * 1313 +
// 98 = 127459. Changing the multiplier would change the order of the tables, and with it the
// numbers of the ids.
constexpr uint32_t NameHash(std::u16string_view name) {
  uint32_t hash = 0;
  for (const char16_t unit : name) hash = hash * 1313 + unit;
  return hash;
}

// The hashes of a table's names, in its order, which is theirs.
template <size_t kSize>
consteval auto HashNames(const auto(&table)[kSize]) {
  std::array<uint32_t, kSize> hashes = {};
  for (size_t i = 0; i < kSize; ++i) hashes[i] = NameHash(table[i].name);
  return hashes;
}

constexpr auto kElementHashes = HashNames(kElements);
constexpr auto kAttributeHashes = HashNames(kAttributes);
constexpr auto kWordHashes = HashNames(kWords);
// FindByName does a binary search in these arrays, so a new name has to go where its hash puts it,
// not at the end of the table.
static_assert(std::ranges::is_sorted(kElementHashes) && std::ranges::is_sorted(kAttributeHashes) &&
              std::ranges::is_sorted(kWordHashes));
// The extra row closes the lists of the last element, for which start[1] is read as well.
static_assert(std::size(kListStarts) == std::size(kElements) + 1);

// The search gives kSize when all hashes are smaller, so the index is tested before the row is
// read. The names are compared too, because an unknown name lands on the row of some other one.
template <class Row, size_t kSize>
const Row* FindByName(const Row (&table)[kSize], const std::array<uint32_t, kSize>& hashes,
                      std::u16string_view name) {
  const size_t index = std::ranges::lower_bound(hashes, NameHash(name)) - hashes.begin();
  return index < kSize && table[index].name == name ? &table[index] : nullptr;
}

// A number below zero would turn into a huge index and fail the same test as one past the end.
template <class Row, size_t kSize, class Id>
const Row* FindById(const Row (&table)[kSize], Id id) {
  const auto index = static_cast<size_t>(id);
  return index < kSize ? &table[index] : nullptr;
}

// kAnyPacket is 0 and would match nothing as a mask, hence its own test. With 0x1400 (template and
// datasets), asking for 0x400 succeeds and asking for 0x2000 fails.
bool OccursIn(XfaPackets where, XfaPackets asked) { return asked == xfa::kAnyPacket || (where & asked); }

constexpr XfaPacketInfo kPackets[] = {
    {{}, xfa::kUserPacket, {}, xfa::kUriIgnored | xfa::kAnyNumber},
    {u"sourceSet", xfa::kSourceSetPacket, u"http://www.xfa.org/schema/xfa-source-set/",
     xfa::kUriIgnored | xfa::kOnlyOne},
    {u"pdf", xfa::kPdfPacket, u"http://ns.adobe.com/xdp/pdf/", xfa::kUriEqual | xfa::kOnlyOne},
    {u"xdc", xfa::kXdcPacket, u"http://www.xfa.org/schema/xdc/", xfa::kUriIgnored | xfa::kOnlyOne},
    {u"xdp", xfa::kXdpPacket, u"http://ns.adobe.com/xdp/", xfa::kUriEqual | xfa::kOnlyOne},
    {u"xmpmeta", xfa::kXmpMetaPacket, u"http://ns.adobe.com/xmpmeta/", xfa::kUriIgnored | xfa::kAnyNumber},
    {u"xfdf", xfa::kXfdfPacket, u"http://ns.adobe.com/xfdf/", xfa::kUriIgnored | xfa::kOnlyOne},
    {u"config", xfa::kConfigPacket, u"http://www.xfa.org/schema/xci/", xfa::kUriIgnored | xfa::kOnlyOne},
    {u"localeSet", xfa::kLocaleSetPacket, u"http://www.xfa.org/schema/xfa-locale-set/",
     xfa::kUriIgnored | xfa::kOnlyOne},
    {u"stylesheet", xfa::kStylesheetPacket, u"http://www.w3.org/1999/XSL/Transform",
     xfa::kUriIgnored | xfa::kAnyNumber},
    {u"template", xfa::kTemplatePacket, u"http://www.xfa.org/schema/xfa-template/",
     xfa::kUriIgnored | xfa::kOnlyOne},
    {u"signature", xfa::kSignaturePacket, u"http://www.w3.org/2000/09/xmldsig#",
     xfa::kUriIgnored | xfa::kOnlyOne},
    {u"datasets", xfa::kDatasetsPacket, u"http://www.xfa.org/schema/xfa-data/",
     xfa::kUriPrefix | xfa::kOnlyOne},
    {u"form", xfa::kFormPacket, u"http://www.xfa.org/schema/xfa-form/", xfa::kUriIgnored | xfa::kOnlyOne},
    {u"connectionSet", xfa::kConnectionSetPacket, u"http://www.xfa.org/schema/xfa-connection-set/",
     xfa::kUriIgnored | xfa::kOnlyOne}};

}  // namespace

const XfaElementInfo* XfaGetElementInfo(XfaElement element) { return FindById(kElements, element); }
const XfaElementInfo* XfaFindElementInfoByName(std::u16string_view name) {
  return FindByName(kElements, kElementHashes, name);
}
const XfaAttributeInfo* XfaGetAttributeInfo(XfaAttribute attribute) {
  return FindById(kAttributes, attribute);
}
const XfaAttributeInfo* XfaFindAttributeInfoByName(std::u16string_view name) {
  return FindByName(kAttributes, kAttributeHashes, name);
}
const XfaEnumInfo* XfaGetEnumInfo(XfaEnum value) { return FindById(kWords, value); }
const XfaEnumInfo* XfaFindEnumInfoByName(std::u16string_view name) {
  // Forms have it as the XFA specification spells it.
  if (name == u"refAndDescendents") name = u"refAndDescendants";
  return FindByName(kWords, kWordHashes, name);
}

// Compares the whole number, so a set of several packets, or kAnyPacket, finds no row.
const XfaPacketInfo* XfaGetPacketInfo(XfaPackets packet) {
  const XfaPacketInfo* found = std::ranges::find(kPackets, packet, &XfaPacketInfo::packet);
  return found == std::end(kPackets) ? nullptr : found;
}
const XfaPacketInfo* XfaFindPacketInfoByName(std::u16string_view name) {
  const XfaPacketInfo* found = std::ranges::find(kPackets, name, &XfaPacketInfo::name);
  // An empty name would otherwise match the first row, which stands for packets of users.
  return name.empty() || found == std::end(kPackets) ? nullptr : found;
}

std::span<const XfaAttribute> XfaGetElementAttributeIds(XfaElement element) {
  if (!XfaGetElementInfo(element)) return {};
  const ListStart* start = &kListStarts[static_cast<size_t>(element)];
  // Starts of 12 and 15 give the three attributes at 12, 13 and 14; equal starts give an empty
  // list.
  return std::span(kElementAttributes).subspan(start[0].attribute, start[1].attribute - start[0].attribute);
}

const XfaAttributeInfo* XfaGetElementAttribute(XfaElement element, XfaAttribute attribute,
                                               XfaPackets packets) {
  // Needs the element's list sorted by number. An unknown element has an empty list and so ends
  // here too.
  if (!std::ranges::binary_search(XfaGetElementAttributeIds(element), attribute)) return nullptr;
  const XfaAttributeInfo* info = XfaGetAttributeInfo(attribute);
  return OccursIn(info->packets, packets) ? info : nullptr;
}

std::span<const XfaPropertyInfo> XfaGetElementChildren(XfaElement element) {
  if (!XfaGetElementInfo(element)) return {};
  const ListStart* start = &kListStarts[static_cast<size_t>(element)];
  return std::span(kElementProperties).subspan(start[0].property, start[1].property - start[0].property);
}

const XfaPropertyInfo* XfaGetElementChild(XfaElement element, XfaElement child, XfaPackets packets) {
  const std::span<const XfaPropertyInfo> properties = XfaGetElementChildren(element);
  const auto found = std::ranges::lower_bound(properties, child, {}, &XfaPropertyInfo::element);
  if (found == properties.end() || found->element != child) return nullptr;
  // It is the child's own packets that count here, not those of the element above it.
  return OccursIn(XfaGetElementInfo(child)->packets, packets) ? &*found : nullptr;
}

const XfaDefault* XfaFindElementAttributeDefault(XfaElement element, XfaAttribute attribute,
                                                 XfaAttributeType type) {
  for (const ElementDefault& row :
       std::ranges::equal_range(kElementDefaults, element, {}, &ElementDefault::element)) {
    if (row.attribute != attribute) continue;
    // The first row for the attribute decides: if its type is not the one asked for, there is no
    // default.
    return type == XfaAttributeType::kPerElement || type == row.value.type ? &row.value : nullptr;
  }
  return nullptr;
}

// Unless the attribute's type is kPerElement, its default is shared and the element is not looked
// at. A result therefore does not prove that the element has this attribute;
// XfaGetElementAttribute tells that.
const XfaDefault* XfaGetAttributeDefault(XfaElement element, XfaAttribute attribute, XfaAttributeType type,
                                         XfaPackets packets) {
  const XfaAttributeInfo* info = XfaGetAttributeInfo(attribute);
  if (!info || !OccursIn(info->packets, packets)) return nullptr;
  if (info->type() == XfaAttributeType::kPerElement)
    return XfaFindElementAttributeDefault(element, attribute, type);
  return type == XfaAttributeType::kPerElement || type == info->type() ? &info->default_value : nullptr;
}

bool XfaGetAttributeDefaultBoolean(XfaElement element, XfaAttribute attribute, XfaPackets packets) {
  const XfaDefault* value = XfaGetAttributeDefault(element, attribute, XfaAttributeType::kBoolean, packets);
  return value && value->number;
}

XfaEnum XfaGetAttributeDefaultEnum(XfaElement element, XfaAttribute attribute, XfaPackets packets) {
  const XfaDefault* value = XfaGetAttributeDefault(element, attribute, XfaAttributeType::kEnum, packets);
  return value ? static_cast<XfaEnum>(value->number) : XfaEnum::kUnknown;
}

XfaMeasurement XfaGetAttributeDefaultMeasurement(XfaElement element, XfaAttribute attribute,
                                                 XfaPackets packets) {
  const XfaDefault* value =
      XfaGetAttributeDefault(element, attribute, XfaAttributeType::kMeasurement, packets);
  // The value -1 without a unit stands for "no default of this type", as false and kUnknown do in
  // the two functions above.
  return value ? value->measurement : XfaMeasurement{-1, XfaUnit::kNone};
}

// The attribute must be a known one, as its row is read without a test for null.
XfaAttributeType XfaGetAttributeType(XfaElement element, XfaAttribute attribute) {
  const XfaAttributeType type = XfaGetAttributeInfo(attribute)->type();
  if (type != XfaAttributeType::kPerElement) return type;
  const XfaDefault* value = XfaFindElementAttributeDefault(element, attribute);
  return value ? value->type : XfaAttributeType::kText;
}
