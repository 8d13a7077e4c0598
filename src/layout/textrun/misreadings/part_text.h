#pragma once

#include <utility>
#include <vector>

#include "layout/elements/tree/structure_element.h"

namespace layout {

// New characters for parts of a drawing, by the indices of these.
using PartTexts = std::vector<std::pair<int, char16_t>>;

inline void SetPartTexts(CJXQDFLR_StructureElement& drawing, const PartTexts& texts) {
  CJXQDFLR_ElementPartList& list = drawing.GetPartList();
  std::vector<CJXQDFLR_ElementPart> parts = list.parts();
  for (const auto& [index, character] : texts) parts[index].text = CJXQ_WideString(1, character);
  list.Clear();
  for (CJXQDFLR_ElementPart& part : parts) list.Add(std::move(part));
}

}  // namespace layout
