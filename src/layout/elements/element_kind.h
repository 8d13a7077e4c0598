#pragma once

#include <cstdint>

namespace layout {

enum class ElementKind : uint16_t {
  kNone = 0,
  kText = 0x8001,
  kPath = 0x8002,
  kImage = 0x8003,
  kShading = 0x8004,
  // Detected regions: groups of elements that act as one.
  kFormula = 0x8010,
  kAxisChart = 0x8020,
  kFlowChart = 0x8030,
  kPieChart = 0x8040,
  kChemFormula = 0x8050,
  kFigure = 0x8060,
  kFootNote = 0x8070,
  kBibliography = 0x8080,

  kAnnotation = 0x8100,
};

constexpr bool IsRegionKind(ElementKind kind) {
  return kind >= ElementKind::kFormula && kind <= ElementKind::kBibliography;
}

}  // namespace layout
