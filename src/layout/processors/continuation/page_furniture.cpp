/*
 * Tests a page's element tree for blocks that are no running text, such as running heads, notes,
 * captions and text set on a picture, and for a layout of two pages in one. The tests take the
 * tree as const and keep no state, so they can be called in any order. They look at a section's
 * neighbours under its owner or climb its ancestors, then compare boxes. Many distances go through
 * a ReadingFrame, so that along and across follow the direction of the text.
 */
#include "layout/processors/continuation/page_furniture.h"

#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/continuation/edge_line_rules.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsRuleDecoration(const Element& element) {
  return element.Is(StructureType::kDecoration) && BoxOf(element).IsRuleLike();
}

bool IsBackgroundBlock(const Element& element) {
  if (const Placement* placement = element.FindAttr(attr::kPlacement))
    return *placement == Placement::kBackground || *placement == Placement::kForeground;
  // Without a placement of its own, a group is background if each child is, down through nested
  // groups. The check for children is needed because all_of is true of an empty range.
  return element.Is(StructureType::kGroup) && !Children(element).empty() &&
         std::ranges::all_of(Children(element),
                             [](const Element* child) { return IsBackgroundBlock(*child); });
}

StructureList ChildrenOfType(const Element& element, StructureType type) {
  StructureList found;
  std::ranges::copy_if(Children(element), std::back_inserter(found),
                       [type](const Element* child) { return child->Is(type); });
  return found;
}

// Its lines stand in paragraphs and lists.
size_t LineCount(const Element& section) { return CollectDescendants(section, StructureType::kLine).size(); }

// A section that opens with a lower-case letter probably carries on a sentence, so
// IsSectBesideRule does not take it for a running head.
bool BeginsWithinSentence(const Element& section) {
  const StructureList lines = CollectDescendants(section, StructureType::kLine);
  const CJXQ_WideString text = lines.empty() ? CJXQ_WideString() : TextOfLine(*lines[0]);
  return !text.empty() && GetCharClass(text[0]) == base::CharClass::LowerLetter;
}

CJXQDFLR_Rect PageBoxOf(const Element& element) { return element.GetRecognizeContext().GetPageRect(); }

ReadingFrame FrameOf(const Element& element) { return ReadingFrame(element.GetOrientation()); }

// Compares by address and returns siblings.size() if the element is not there, so check the result
// before indexing with it.
size_t IndexAmong(StructureSpan siblings, const Element& element) {
  return std::ranges::find(siblings, &element) - siblings.begin();
}

// The gap must be positive, which puts the section after the figure, and under half the figure's
// height: below a figure 120 high, a gap of 40 passes and one of 60 does not.
bool IsCaptionBelow(const Element& section, const Element& figure) {
  const ReadingFrame frame = FrameOf(section);
  if (frame.Along(BoxOf(figure)).Length() > 0.8f * frame.Along(PageBoxOf(section)).Length()) return false;
  const float gap = frame.GapAcross(BoxOf(figure), BoxOf(section));
  return gap > 0 && gap < BoxOf(figure).Height() / 2;
}

// The figure on which the element is set, unless it fills the page.
bool IsSetOnFigure(const CJXQDFLR_Rect& box, const Element& figure) {
  constexpr float kPageMargin = 10, kOffCenter = 15;  // in points
  const CJXQDFLR_Rect ground = BoxOf(figure), page = PageBoxOf(figure);
  // A ground within 10 points of the page in both width and height is the page's backdrop and says
  // nothing about the element. A band that matches in width alone still counts.
  if (!IsBackgroundBlock(figure) || (std::fabs(ground.Width() - page.Width()) <= kPageMargin &&
                                     std::fabs(ground.Height() - page.Height()) <= kPageMargin)) {
    return false;
  }
  if (!ground.Intersects(box) || !ground.Intersection(box).NearlyContains(box, 0.9f)) return false;
  return std::fabs(ground.Vertical().Center() - box.Vertical().Center()) < kOffCenter ||
         std::ranges::any_of(GetContentElementsDeep(figure), &CJXQDFLR_ContentElement::IsImage);
}

}  // namespace

// Tries three signs in turn: a set of two columns, the place of the first section if there are no
// column sets, and an empty strip down the middle. On a page 800 wide, each column must be at
// least 200 wide and the strip runs from 350 to 450.
bool IsTwoPageSpread(const Element& root, const CJXQDFLR_Rect& page) {
  constexpr float kHalfBand = 50;  // points
  if (root.IsLeaf() || page.IsInvalid()) return false;
  const float middle = page.Horizontal().Center();
  CJXQDFLR_Rect left = page, right = page;
  left.right = right.left = middle;
  const StructureList column_sets = CollectDescendants(root, StructureType::kColumnSet);
  if (column_sets.size() == 1 && Children(*column_sets[0]).size() == 2) {
    const CJXQDFLR_Rect first = BoxOf(*Children(*column_sets[0])[0]),
                        second = BoxOf(*Children(*column_sets[0])[1]);
    // Columns that keep to their own halves settle the answer, yes or no. If one crosses the
    // middle, the strip decides.
    if (left.Contains(first) && right.Contains(second))
      return first.Width() >= left.Width() / 2 && second.Width() >= right.Width() / 2;
  }
  if (column_sets.empty()) {
    const StructureList sections = ChildrenOfType(root, StructureType::kSection);
    const CJXQDFLR_Rect box = sections.empty() ? CJXQDFLR_Rect() : BoxOf(*sections[0]);
    if (left.Contains(box)) return true;
    // A first section in the right half that is too low ends the test with false; the strip is not
    // tried.
    if (right.Contains(box)) return box.Height() >= 0.3f * page.Height();
  }
  const CJXQDFLR_Rect band{middle - kHalfBand, middle + kHalfBand, page.bottom, page.top};
  return std::ranges::none_of(GetContentElementsDeep(root),
                              [&](const auto* element) { return BoxOf(*element).Intersects(band); });
}

// Accepts the first child of its owner with a rule below it near the head, or the last child with
// a rule above it near the foot. The demand for two children also keeps the indexes 1 and size - 2
// valid.
bool IsSectBesideRule(const Element& section) {
  constexpr float kPointsAboveRule = 8, kPointsBelowRule = 9;  // the widest gaps between text and rule
  // How far from the other end of the page the rule must be, in shares of its height.
  constexpr float kRuleOfHeader = 0.75f, kRuleOfFooter = 0.7f;
  const Element* parent = section.GetOwner();
  if (!section.Is(StructureType::kSection) || FindAncestor(section, StructureType::kColumnSet) || !parent ||
      Children(*parent).size() < 2) {
    return false;
  }
  const ReadingFrame frame = FrameOf(section);
  const CJXQDFLR_Rect box = BoxOf(section), page = PageBoxOf(section);
  const float page_height = frame.Across(page).Length();
  const StructureSpan siblings = Children(*parent);
  if (&section == siblings[0] && LineCount(section) < 3 && IsRuleDecoration(*siblings[1]) &&
      !BeginsWithinSentence(section)) {
    const CJXQDFLR_Rect rule = BoxOf(*siblings[1]);
    // The inset is taken from the foot: on a page 800 high, the rule must stand at least 600 above
    // it. The gap has no lower limit, so text that touches the rule passes.
    if (frame.Along(box).Length() <= frame.Along(rule).Length() &&
        frame.GapAcross(box, rule) <= kPointsAboveRule &&
        frame.Inset(rule, page, kFoot) >= kRuleOfHeader * page_height) {
      return true;
    }
  }
  if (&section != siblings.back()) return false;
  const Element* before = siblings[siblings.size() - 2];
  // The rule above the notes may stand at the end of the first column, so after a column set that
  // column's last child is tested instead.
  if (before->Is(StructureType::kColumnSet) && !Children(*before).empty()) {
    const Element* column = Children(*before)[0];
    if (column->Is(StructureType::kGroup) && !Children(*column).empty() &&
        IsRuleDecoration(*Children(*column).back())) {
      before = Children(*column).back();
    }
  }
  if (!IsRuleDecoration(*before)) return false;
  const CJXQDFLR_Rect rule = BoxOf(*before);
  return frame.Along(rule).Length() <= 0.5f * frame.Along(page).Length() &&
         frame.GapAcross(rule, box) <= kPointsBelowRule &&
         frame.Inset(rule, page, kHead) >= kRuleOfFooter * page_height;
}

bool IsMidDivSect(const Element& section) {
  const Element* parent = section.GetOwner();
  if (!parent || !parent->Is(StructureType::kGroup)) return false;
  const CJXQDFLR_Rect box = BoxOf(section);
  // Background blocks and blocks inside the section's own box do not count as neighbours. The
  // section is let in by address, because its box could contain itself.
  StructureList siblings;
  std::ranges::copy_if(Children(*parent), std::back_inserter(siblings), [&](const Element* child) {
    return child == &section || (!IsBackgroundBlock(*child) && !box.Contains(BoxOf(*child)));
  });
  const auto is_border = [](const Element& element) {
    return element.Is(StructureType::kTable) || IsRuleDecoration(element);
  };
  const size_t index = IndexAmong(siblings, section);
  // Needs one neighbour before, neither table nor rule, and two after: among four siblings index 1
  // passes, while index 2 fails because 2 + 2 reaches 4.
  if (index == 0 || index + 2 >= siblings.size() || is_border(*siblings[index - 1])) return false;
  const Element& next = *siblings[index + 1];
  const CJXQDFLR_Rect next_box = BoxOf(next);
  // If just two blocks follow and the first is a long thin rule, say 200 by 1, the section is in
  // effect the last one above what the rule sets off.
  return !(siblings.size() - index - 1 == 2 && IsRuleDecoration(next) &&
           next_box.Width() > 10 * next_box.Height());
}

bool IsOverBackgroundFigure(const Element& element) {
  const Element* section = SectionOf(element);
  if (!section) return false;
  // The nearest group of two children that has a figure decides, even if the answer is no; groups
  // further out are not tried.
  for (const Element* above = section->GetOwner(); above; above = above->GetOwner()) {
    if (!above->Is(StructureType::kGroup) || Children(*above).size() != 2) continue;
    const StructureList figures = ChildrenOfType(*above, StructureType::kFigure);
    if (!figures.empty()) return IsSetOnFigure(BoxOf(*section), *figures[0]);
  }
  return false;
}

bool IsDecorationOnlySect(const Element& section) {
  const StructureList lines = CollectDescendants(section, StructureType::kLine);
  return !lines.empty() && std::ranges::all_of(lines, [](const Element* line) {
    return line->GetContents().Count() == 1 && !Children(*line).empty() &&
           Children(*line)[0]->Is(StructureType::kDecoration);
  });
}

// Takes the caption itself, right after its figure, or a group that holds one short section and
// its figures. With several figures there is no single gap to measure, so the wording of the first
// line decides; is_short has ensured that this line exists.
bool IsFigureCaptionBlock(const Element& element) {
  const auto is_short = [](const Element& section) {
    const size_t lines = LineCount(section);
    return lines == 1 || lines == 2;
  };
  if (element.Is(StructureType::kSection)) {
    const Element* parent = element.GetOwner();
    if (!is_short(element) || !parent || !HoldsBlocks(*parent)) return false;
    const size_t index = IndexAmong(Children(*parent), element);
    return index > 0 && index < Children(*parent).size() &&
           Children(*parent)[index - 1]->Is(StructureType::kFigure) &&
           IsCaptionBelow(element, *Children(*parent)[index - 1]);
  }
  if (!element.Is(StructureType::kGroup)) return false;
  const StructureList sections = ChildrenOfType(element, StructureType::kSection);
  const StructureList figures = ChildrenOfType(element, StructureType::kFigure);
  if (sections.size() != 1 || !is_short(*sections[0]) || figures.empty()) return false;
  return figures.size() == 1
             ? IsCaptionBelow(*sections[0], *figures[0])
             : IsCaptionLabelText(TextOfLine(*CollectDescendants(*sections[0], StructureType::kLine)[0]));
}

bool IsInTwoCellColumnTable(const Element& section) {
  const Element* table = FindAncestor(section, StructureType::kTable);
  const Element* group = table ? table->GetOwner() : nullptr;
  if (!group || !group->Is(StructureType::kGroup) || !group->GetOwner() ||
      !group->GetOwner()->Is(StructureType::kColumnSet)) {
    return false;
  }
  const StructureList rows = CollectDescendants(*table, StructureType::kTableRow);
  const StructureList cells =
      rows.size() == 1 ? CollectDescendants(*rows[0], StructureType::kTableCell) : StructureList();
  // One cell of more than ten lines is enough, so a second column that ends early does not hide
  // the layout.
  return cells.size() == 2 && std::ranges::any_of(cells, [](const Element* cell) {
           return CollectDescendants(*cell, StructureType::kLine).size() > 10;
         });
}

bool HasAdjacentTableOrFigure(const Element& section, Beside side) {
  constexpr float kAdjacent = 20, kSmallBlock = 5.25f;  // points
  const Element* parent = section.GetOwner();
  const CJXQDFLR_Rect box = BoxOf(section);
  if (box.IsInvalid() || !parent || !parent->Is(StructureType::kGroup)) return false;
  const ReadingFrame frame = FrameOf(section);
  // A figure must be as long as the section, though 100 points suffice: the limit is 100 for a
  // section 300 long and 60 for one 60 long. Tables are not held to it.
  const float least_length = std::min(frame.Along(box).Length(), 100.0f);
  return std::ranges::any_of(Children(*parent), [&](const Element* child) {
    const CJXQDFLR_Rect other = BoxOf(*child);
    if (other.IsInvalid() || !(child->Is(StructureType::kTable) || child->Is(StructureType::kFigure)))
      return false;
    const bool is_no_picture =
        frame.Along(other).Length() < least_length || other.IsRuleLike() || other.IsDotLike(2 * kSmallBlock);
    if (child->Is(StructureType::kFigure) && is_no_picture) return false;
    // The order of the arguments follows the side, so a positive gap means that the block lies on
    // the side asked for. Blocks that touch or overlap the section do not count.
    const float gap = side == Beside::kAfter ? frame.GapAcross(box, other) : frame.GapAcross(other, box);
    return gap > 0 && gap < kAdjacent;
  });
}

}  // namespace layout
