// Finds underlines and strokes that white paint covers, and dots that are leaders.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/code_text.h"
#include "layout/processors/supplement/line_ink.h"
#include "layout/processors/supplement/supplement.h"
#include "layout/textrun/decorations/rule_position.h"

namespace layout {

// Unites the boxes of single characters instead of whole text elements, so that the result follows
// the glyphs.
CJXQDFLR_Rect InkBoxOf(const CJXQDFLR_StructureElement& line) {
  CJXQDFLR_Rect ink;
  ForEachContentElement(line, [&](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_TextElement* text = AsTextElement(&element);
    if (!text) {
      ink.Union(BoxOf(element));
      return;
    }
    const auto [begin, end] = text->GetCharIntRange();
    for (int i = begin; i < end; ++i) {
      // Positions without a character code have no glyph and would only widen the box.
      if (text->GetCharCode(i) == kNoCharCode) continue;
      const CJXQDFLR_Rect box = text->GetCharFontClippedBBox(i);
      // A glyph with an empty clipped box still counts with its full one.
      ink.Union(box.IsEmpty() ? text->GetCharBBox(i) : box);
    }
  });
  return ink;
}

void MarkContentsLeaderDots(Supplement&, CJXQDFLR_StructureElement& line) {
  StructureSpan children = MainChildren(line);
  // A line that consists of one link is searched inside that link.
  if (children.size() == 1) {
    if (!children[0]->Is(StructureType::kLink) || children[0]->IsLeaf()) return;
    children = Children(*children[0]);
  }
  std::optional<CJXQDFLR_Rect> ink;
  for (CJXQDFLR_StructureElement* dots : children) {
    if (!dots->Is(StructureType::kDecoration) || !HasCode(*dots, attr::kAltDot, LeaderDots::kPlain)) continue;
    // Measured at most once, and only if the line has plain dots at all.
    if (!ink) ink = InkBoxOf(line);
    // Dots at any position other than above the text are marked as decoration.
    if (ClassifyRulePosition(BoxOf(*dots), *ink, line.GetOrientation()) != Decoration::kOverline)
      dots->SetAttr(attr::kAltDot, LeaderDots::kLikeDecoration);
  }
}

bool FindWhitePaths(Supplement& supplement) {
  // A page section with more elements than this is skipped, and the result is the same as if no
  // white path had been found.
  constexpr size_t kMaxElements = 3000;
  const CJXQDFLR_StructureElement* artifacts = GetStructureSubtreeRoot(supplement.section);
  if (!artifacts) return false;
  const ElementList elements = GetContentElementsDeep(*artifacts);
  if (elements.size() > kMaxElements) return false;
  const CJXQDFLR_Rect section = BoxOf(supplement.section);
  std::ranges::copy_if(
      elements, std::back_inserter(supplement.white_paths), [&](const CJXQDFLR_ContentElement* element) {
        // The colour is asked last, only for paths that touch the section.
        return element->IsPath() && BoxOf(*element).Meets(section) && GetElementColor(*element) == kWhite;
      });
  return !supplement.white_paths.empty();
}

void MarkCoveredDecorations(Supplement& supplement, CJXQDFLR_StructureElement& line) {
  for (CJXQDFLR_StructureElement* mark : LeadingChildren(line)) {
    const Decoration decoration = mark->GetAttr(attr::kDecoration);
    if (!mark->Is(StructureType::kDecoration) ||
        (decoration != Decoration::kLineThrough && decoration != Decoration::kOverline &&
         decoration != Decoration::kUnderline)) {
      continue;
    }
    // The index of the mark's last painted object; -1 remains if it has no content, and then
    // nothing can be told about what covers it.
    int painted = -1;
    ForEachContentElement(*mark, [&](const CJXQDFLR_ContentElement& element) {
      painted = std::max(painted, element.GetPageObjectIndex());
    });
    if (painted < 0) continue;
    const CJXQDFLR_Rect box = BoxOf(*mark);
    CJXQDFLR_Rect cover;
    for (const CJXQDFLR_ContentElement* path : supplement.white_paths) {
      // Only what was painted later can hide the mark. For a mark at index 7, a white path at 5 is
      // ignored and one at 9 counts.
      if (path->GetPageObjectIndex() > painted && BoxOf(*path).Meets(box)) cover.Union(BoxOf(*path));
    }
    if (!cover.Contains(box)) continue;
    // The mark loses its meaning as an underline or stroke. Solid without a colour is the form
    // that IsApartFromLine passes on to KeepDecorationInLine.
    mark->SetAttr(attr::kDecoration, Decoration::kSolid);
    mark->RemoveAttr(attr::kColor);
  }
}

}  // namespace layout
