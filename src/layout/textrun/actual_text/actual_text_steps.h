#pragma once

// The steps of the organizer, in the order in which they run. All boxes are turned so that the text runs to
// the right.

#include <span>

#include "layout/framework/model_modules.h"
#include "layout/textrun/marks/mark_runs.h"

namespace layout {

using ElementParts = std::vector<CJXQDFLR_ElementPart>;

inline bool IsActualText(const CJXQDFLR_StructureElement& child) {
  return child.IsLeaf() && child.Is(StructureType::kActualText);
}
inline bool HasActualText(const LineEdit& line) {
  return std::ranges::any_of(line.children, [](const auto* child) { return IsActualText(*child); });
}
inline std::span<const CJXQDFLR_ElementPart> PartsOf(const CJXQDFLR_StructureElement& child) {
  const CJXQDFLR_ElementPartList* list = child.FindPartList();
  return list ? std::span(list->parts()) : std::span<const CJXQDFLR_ElementPart>();
}
inline CJXQ_WideString TextOfParts(const CJXQDFLR_StructureElement& child) {
  const CJXQDFLR_ElementPartList* list = child.FindPartList();
  return list ? list->CollectEntryTexts() : CJXQ_WideString();
}
void SetParts(CJXQDFLR_StructureElement& child, ElementParts parts);

CJXQDFLR_StructureElement& NewActualText(const LineEdit& line, ElementList graphics, ElementParts parts);

// Returns whether `inner` lies within `outer`, but for a tenth (or `slack`) of its own length, or 2.5 units,
// at each end.
inline bool FitsInto(CJXQDFLR_FloatRange inner, CJXQDFLR_FloatRange outer) {
  return FloatRangesOverlapByRatio(outer, inner, 0.9f);
}
inline bool FitsInto(const CJXQDFLR_Rect& inner, const CJXQDFLR_Rect& outer, float slack = 0.1f) {
  return outer.NearlyContains(inner, 1 - slack);
}

// ---- text_overlap.cpp: graphics that belong to text which is there already

// Collects underlines, and graphics that repeat or overprint a character.
StructureList CollectDecorationGraphics(const LineEdit& line);
void DissolveDecorationActualText(LineEdit& line, const StructureList& decorations);

// ---- graphic_runs.cpp

// Returns whether anything was read.
bool RecognizeGraphicText(LineEdit& line, const StructureList& decorations);

// ---- dissolving.cpp: readings that their surroundings contradict become graphics again

// One figure for each page object, of type kDecoration where it is drawn.
StructureList DissolveActualTextElement(const LineEdit& line, CJXQDFLR_StructureElement& child);
void DissolveActualTextChildren(LineEdit& line);

void CheckLatinActualText(LineEdit& line);
void DissolveLeadingFullStop(LineEdit& line);
void RejectActualTextAmongSpans(LineEdit& line);
void DissolveActualTextBesideFigureCells(LineEdit& line);
void DissolveMinorityActualText(LineEdit& line);

// ---- corrections.cpp

// Both cut readings: where something else stands between two characters, and at wide gaps.
void SplitActualTextPerPart(LineEdit& line);
void SplitActualTextAtWideGaps(LineEdit& line);
// Has dots and rings read once more, each by itself.
void RecheckRoundGlyphs(LineEdit& line);
// Gives all characters one size.
void SetActualTextFontSize(LineEdit& line);

// ---- The second pass

void MergeAdjacentActualText(LineEdit& line);
// legends.cpp
void CaptureLegendLine(const LineEdit& line);

}  // namespace layout
