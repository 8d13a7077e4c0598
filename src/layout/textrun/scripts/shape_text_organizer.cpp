/*
 * Takes a line through the shaping passes for four scripts, one script after the other. A table
 * pairs each script with its tests for runs, elements and characters. Scripts that the edition
 * leaves out or that do not occur in the line are skipped, and later scripts work on the runs that
 * earlier ones have left.
 */
#include "layout/textrun/scripts/shape_text_organizer.h"

#include "base/text/unicode_classes.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/textrun/scripts/script_shaper.h"

namespace layout {
namespace {

constexpr CJXQDFLR_ShapeText kShapers[] = {
    {ShapedScript::kThai, IsThaiTextBlock, IsThaiElement, IsThaiChar},
    {ShapedScript::kTibetan, IsTibetanTextBlock, IsTibetanElement, IsTibetanChar},
    {ShapedScript::kDevanagari, IsDevanagariTextBlock, IsMostlyDevanagari, IsDevanagariChar},
    {ShapedScript::kMyanmar, IsMyanmarTextBlock, IsMostlyMyanmar, IsMyanmarChar, kFullOnly},
};

bool HasScript(const LineEdit& line, const CJXQDFLR_ShapeText& shaper) {
  bool found = false;
  for (const CJXQDFLR_StructureElement* child : line.children) {
    ForEachContentElement(*child, [&](const CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_TextElement* text = found ? nullptr : AsTextElement(&element);
      // The walk goes on after a hit, but an empty range then makes the remaining elements cost
      // nothing.
      const CJXQDFLR_IntRange range = text ? text->GetCharIntRange() : CJXQDFLR_IntRange{0, 0};
      for (int i = range.begin; i < range.end && !found; ++i) {
        found = shaper.IsScriptChar(text->GetCharCodePoint(i));
      }
    });
  }
  return found;
}

}  // namespace

void CJXQDFLR_TextRun_ShapeTextOrganizer::Process(LineEdit& line) {
  // A single element has no neighbour to overlap or to be sorted against.
  if (line.children.size() == 1 && GetContentElementsDeep(*line.children[0]).size() == 1) return;
  for (const CJXQDFLR_ShapeText& shaper : kShapers) {
    if (!shaper.editions[line.edition()] || !HasScript(line, shaper)) continue;
    // Merging needs runs of one script, and clusters need marks that already stand beside their
    // letters.
    shaper.SplitRunsByScript(line);
    shaper.MergeOverlappingRuns(line);
    shaper.JoinAdjacentScriptRuns(line);
    shaper.ReorderMarks(line);
    shaper.RegroupClusters(line);
  }
}

}  // namespace layout
