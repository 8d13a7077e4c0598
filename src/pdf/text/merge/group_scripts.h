#pragma once

// Which scripts a group of text records is written in.

#include <cstdint>

#include "pdf/text/merge/merge_records.h"

namespace pdf {

namespace script_class {
inline constexpr uint32_t kThai = 1;
inline constexpr uint32_t kArabic = 2;
inline constexpr uint32_t kArabicMark = 4;
inline constexpr uint32_t kThaiMark = 8;
inline constexpr uint32_t kIndic = 16;
}  // namespace script_class

// The first UTF-16 unit of the object's first character; 0 if it has none.
char16_t FirstUnitOf(const TextObjAttr& attr);
bool IsArabicMark(char16_t unit);
bool HasScript(const TextObjAttr& attr, uint32_t classes);

}  // namespace pdf

bool GroupHasScript(const pdf::TextGroup& group, uint32_t classes);
// Returns false unless the engine context's feature switch is on.
bool GroupHasThai(const pdf::TextGroup& group);
