#pragma once

// Attributes for readers that go by four-letter keys and do not know our types: callers of the engine, and
// dumps.

#include <variant>
#include <vector>

#include "layout/elements/tree/structure_attribute.h"

namespace layout {

enum class AttrType : uint16_t {
  kAbsent = 0,
  kEnum = 1,
  kInt = 2,
  kFloat = 3,
  kColor = 4,
  kElement = 5,
  kEnumArray = 0x101,
  kIntArray = 0x102,
  kFloatArray = 0x103,
  kColorArray = 0x104,
  kElementArray = 0x105,
};

struct AttrValues {
  // Codes and colours are both uint32_t. A value that has not been set is std::monostate.
  using Value = std::variant<std::monostate, uint32_t, int, float, CJXQDFLR_StructureElement*>;

  AttrType type = AttrType::kAbsent;
  std::vector<Value> values{};
};

// The values have the type kAbsent when the attribute is absent, or is one that steps keep for themselves.
AttrValues GetAttrInfo(const AttributeMap& element, Code key);

// The fallback when there is no such value of that type.
Code GetAttrEnum(const AttributeMap& element, Code key, Code fallback, int index = 0);
int GetAttrInt(const AttributeMap& element, Code key, int fallback, int index = 0);
float GetAttrFloat(const AttributeMap& element, Code key, float fallback, int index = 0);
Argb GetAttrColor(const AttributeMap& element, Code key, Argb fallback, int index = 0);
CJXQDFLR_StructureElement* GetAttrElement(const AttributeMap& element, Code key, int index = 0);

}  // namespace layout
