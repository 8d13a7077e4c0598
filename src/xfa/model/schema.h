#pragma once

// What XFA knows: elements, attributes, the words that attributes may hold, and packets. Each has a number by
// which the engine names it; the numbers follow the order of the names' hashes.

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "xfa/model/measurement.h"
#include "xfa/model/schema_ids.h"

// Bits, so that a set of packets is one number.
using XfaPackets = uint16_t;
namespace xfa {
inline constexpr XfaPackets kAnyPacket = 0;
inline constexpr XfaPackets kUserPacket = 0x1;
inline constexpr XfaPackets kSourceSetPacket = 0x2;
inline constexpr XfaPackets kPdfPacket = 0x4;
inline constexpr XfaPackets kXdcPacket = 0x8;
inline constexpr XfaPackets kXdpPacket = 0x10;
inline constexpr XfaPackets kXmpMetaPacket = 0x20;
inline constexpr XfaPackets kXfdfPacket = 0x40;
inline constexpr XfaPackets kConfigPacket = 0x80;
inline constexpr XfaPackets kLocaleSetPacket = 0x100;
inline constexpr XfaPackets kStylesheetPacket = 0x200;
inline constexpr XfaPackets kTemplatePacket = 0x400;
inline constexpr XfaPackets kSignaturePacket = 0x800;
inline constexpr XfaPackets kDatasetsPacket = 0x1000;
inline constexpr XfaPackets kFormPacket = 0x2000;
inline constexpr XfaPackets kConnectionSetPacket = 0x4000;
}  // namespace xfa

// What an object is to scripts and to the engine. From kStructureNode on it is a node of the tree.
enum class XfaObjectType : uint8_t {
  kScriptObject = 0,
  kScriptList = 1,
  kNodeList = 2,
  kStructureNode = 4,  // attributes and child elements only
  kValueNode = 5,      // text in its own "value"
  kTextLeafNode = 6,   // the same; in a form it reaches the bound data
  kPacketRootNode = 8,
  kContentValueNode = 9,    // text in its own "value"
  kFormContainerNode = 10,  // what a form is made of: fields, subforms, pages
  kContentHolderNode = 11,  // text in a single child #text, #xml or #xHTML
  kThisProxy = 12,          // no node: what "this" is in a script of variables
  kAnyType = 15
};

enum class XfaAttributeType : uint8_t { kPerElement, kEnum, kText, kBoolean, kInteger, kMeasurement };

struct XfaElementInfo {
  std::u16string_view name;
  XfaElement id;
  XfaPackets packets;  // where it may occur
  XfaObjectType type;
};

// The type says which of the values counts.
struct XfaDefault {
  XfaAttributeType type = XfaAttributeType::kPerElement;
  int number = 0;  // also an XfaEnum, or 0 and 1
  std::u16string_view text = {};
  XfaMeasurement measurement = {};
};

struct XfaAttributeInfo {
  std::u16string_view name;
  XfaAttribute id;
  XfaPackets packets;
  XfaDefault default_value;

  XfaAttributeType type() const { return default_value.type; }
};

struct XfaEnumInfo {
  std::u16string_view name;
  XfaEnum value;
};

// A child that an element may have as a property, not as its content.
struct XfaPropertyInfo {
  XfaElement element;
  uint8_t max_count = 1;
  bool is_choice = false;   // at most one of the element's choices may exist
  bool is_default = false;  // the one that is made on demand
};

struct XfaPacketInfo {
  std::u16string_view name;  // empty for packets of users
  XfaPackets packet;
  std::u16string_view uri;
  uint8_t match;  // kUriEqual and the other bits
};
namespace xfa {
inline constexpr uint8_t kUriEqual = 1;
inline constexpr uint8_t kUriPrefix = 2;
inline constexpr uint8_t kUriIgnored = 4;
inline constexpr uint8_t kOnlyOne = 8;  // in a document
inline constexpr uint8_t kAnyNumber = 16;
}  // namespace xfa

// Returns null for an unknown name or number. Names are told apart by case.
const XfaElementInfo* XfaGetElementInfo(XfaElement element);
const XfaElementInfo* XfaFindElementInfoByName(std::u16string_view name);
const XfaAttributeInfo* XfaGetAttributeInfo(XfaAttribute attribute);
const XfaAttributeInfo* XfaFindAttributeInfoByName(std::u16string_view name);
const XfaEnumInfo* XfaGetEnumInfo(XfaEnum value);
const XfaEnumInfo* XfaFindEnumInfoByName(std::u16string_view name);
const XfaPacketInfo* XfaGetPacketInfo(XfaPackets packet);
const XfaPacketInfo* XfaFindPacketInfoByName(std::u16string_view name);

// Both lists are in the order of their numbers. With `packets`, only what occurs in one of them is found.
std::span<const XfaAttribute> XfaGetElementAttributeIds(XfaElement element);
const XfaAttributeInfo* XfaGetElementAttribute(XfaElement element, XfaAttribute attribute,
                                               XfaPackets packets = xfa::kAnyPacket);
std::span<const XfaPropertyInfo> XfaGetElementChildren(XfaElement element);
const XfaPropertyInfo* XfaGetElementChild(XfaElement element, XfaElement child,
                                          XfaPackets packets = xfa::kAnyPacket);

// Finds a default of that type only; kPerElement asks for any. Null if there is none.
const XfaDefault* XfaGetAttributeDefault(XfaElement element, XfaAttribute attribute, XfaAttributeType type,
                                         XfaPackets packets = xfa::kAnyPacket);
const XfaDefault* XfaFindElementAttributeDefault(XfaElement element, XfaAttribute attribute,
                                                 XfaAttributeType type = XfaAttributeType::kPerElement);
bool XfaGetAttributeDefaultBoolean(XfaElement element, XfaAttribute attribute, XfaPackets packets);
XfaEnum XfaGetAttributeDefaultEnum(XfaElement element, XfaAttribute attribute, XfaPackets packets);
XfaMeasurement XfaGetAttributeDefaultMeasurement(XfaElement element, XfaAttribute attribute,
                                                 XfaPackets packets);
// Returns how the attribute is kept on this element: kPerElement is resolved, to text where nothing says
// more.
XfaAttributeType XfaGetAttributeType(XfaElement element, XfaAttribute attribute);
