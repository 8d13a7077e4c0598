// Decides by the counted characters which way the runs, and then the whole line, are read.

#include "base/text/line_direction.h"

#include <algorithm>
#include <ranges>

#include "base/text/unicode_classes.h"
#include "layout/elements/page_facts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/char_direction.h"
#include "layout/textrun/bidi/direction.h"

namespace layout {
namespace {

// Those of a run in the order of the page become those of its own order. None when nothing decides.
PageDirection VoteDirection(CJXQDFLR_StructureElement& element) {
  const ContentsKind kind = element.GetContentsKind();
  // Other kinds of contents have no vote and are not turned, nor is anything inside them.
  if (kind != ContentsKind::kTextRun && kind != ContentsKind::kFlow) return PageDirection::kNone;

  PageDirection direction = PageDirection::kNone;
  const bool is_drawn = element.Is(StructureType::kActualText) && element.FindPartList();
  if (is_drawn) {
    for (const char16_t c : element.FindPartList()->CollectEntryTexts()) {
      direction = CharOrientationCode(c);
      if (direction != PageDirection::kNone) break;
    }
  } else if (element.IsLeaf()) {
    for (const CJXQDFLR_ContentElement* content : Content(element)) {
      // The first character with a direction speaks for the whole leaf. That suffices once
      // SplitRunsByDirection has cut the runs to one direction each.
      direction = DirectionOf(*content);
      if (direction != PageDirection::kNone) break;
    }
  } else {
    int balance = 0;
    for (CJXQDFLR_StructureElement* child : Children(element)) {
      const PageDirection vote = VoteDirection(*child);
      // Each child has one vote, however long it is, and is itself turned by the call. Two votes
      // for left and one for right give 1, hence kLeft. A tie leaves this element as it is, though
      // its children may have been turned.
      balance += vote == PageDirection::kLeft ? 1 : vote == PageDirection::kRight ? -1 : 0;
    }
    if (balance != 0) direction = balance > 0 ? PageDirection::kLeft : PageDirection::kRight;
  }
  if (direction == PageDirection::kNone || (direction == PageDirection::kLeft) == IsReadLeftwards(element)) {
    return direction;
  }

  // From here on the direction changes, so the order must change with it: contents stored as A, B,
  // C become C, B, A. Turning only the orientation would make them read backwards.
  const BlockOrientation orientation = MakeBlockOrientation(element.GetOrientation(), direction);
  if (is_drawn && element.IsLeaf()) {
    // The parts are copied because Clear empties the list before they are added again in reverse.
    const std::vector<CJXQDFLR_ElementPart> parts = element.GetPartList().parts();
    element.GetPartList().Clear();
    for (const CJXQDFLR_ElementPart& part : parts | std::views::reverse) element.GetPartList().Add(part);
    ApplyBlockOrientation(element, orientation);
  } else if (element.IsLeaf()) {
    ElementList content(Content(element).rbegin(), Content(element).rend());
    element.GetContents().SetChildren(std::move(content), kind, orientation);
  } else {
    StructureList children(MainChildren(element).rbegin(), MainChildren(element).rend());
    element.GetContents().SetStructureChildren(std::move(children), kind, orientation);
  }
  return direction;
}

// Entries of contents: dots that lead to a page number on the left.
bool LeadsToTheLeft(std::u32string shown) {
  // Blanks go first, so spaced dots count as well: "12 . . . Index" becomes "12...Index", and the
  // part before the first letter, "12...", starts with a digit and holds three dots. "Index ...
  // 12" fails because nothing precedes its first letter.
  std::erase_if(shown, [](char32_t c) { return IsSpaceChar(c); });
  const auto is_letter = [](char32_t c) { return base::MajorClassOf(c) == base::MajorClass::Letter; };
  const auto letter = std::ranges::find_if(shown, is_letter);
  const std::u32string_view number(shown.begin(), letter);
  return letter != shown.end() && !number.empty() && IsNumberChar(number.front()) &&
         (number.find(U"...") != number.npos);
}

// Positive if the lines around it begin where it does on the left and end elsewhere, negative if they are
// flush on the right.
int SideOfNeighbours(const LineEdit& line) {
  constexpr float kSamePlace = 0.3f;  // of the line's height
  const bool is_leftwards = IsReadLeftwards(line.element);
  int balance = 0;
  for (const CJXQDFLR_StructureElement* neighbour : {line.previous, line.next}) {
    if (!neighbour) continue;
    const auto is_flush = [&](LogicalEdge edge) {
      // With a height of 10, edges less than 3 apart count as the same place.
      const float inset =
          line.frame.Inset(BoxOf(line.element, line.frame), BoxOf(*neighbour, line.frame), edge);
      return std::fabs(inset) < kSamePlace * line.OldHeight();
    };
    // The first term is the left edge and the second the right one, whichever way the line is
    // read. A neighbour flush on both sides, as in justified text, adds 0; the sum lies between -2
    // and 2.
    balance +=
        is_flush(is_leftwards ? kLineEnd : kLineStart) - is_flush(is_leftwards ? kLineStart : kLineEnd);
  }
  return balance;
}

// Long Latin names and numbers don't turn a line of Hebrew text.
bool ReadsLineFromRight(const LineEdit& line, const DirectionCounts& counts) {
  PageFacts& page = FactsOf(line.context());
  const std::u32string shown = DisplayedTextOf(line);
  // Uses the direction that the previous line has now, so the result depends on that line having
  // been decided before this one.
  const bool follows_leftward_line = line.previous && IsReadLeftwards(*line.previous);
  if (counts.right_to_left == 0) {
    // A line without any right-to-left character is turned only on a page read from the right, and
    // then only if it continues a leftward line flush on the right or looks like an entry of
    // contents.
    const bool continues = follows_leftward_line && SideOfNeighbours(line) < 0;
    return page.ReadsFromRight() && (continues || LeadsToTheLeft(shown));
  }
  if (page.ReadsFromLeft()) {
    const bool is_mixed =
        std::ranges::any_of(shown, [](char32_t c) { return GetUnicodeBidiClass(c) == base::BidiClass::L; });
    // On a page read from the left, a line that also holds left-to-right letters stays as it is
    // when its neighbours line up with it on the left only.
    if (is_mixed && SideOfNeighbours(line) > 0) return false;
  }
  // Exactly half is not enough for is_leftward. The counts 13 and 6 of "ab cd אב" give 12 > 13,
  // which is false.
  return base::ReadsFromRight(shown, {.is_from_left = page.ReadsFromLeft(),
                                      .is_from_right = page.ReadsFromRight(),
                                      .follows_leftward_line = follows_leftward_line,
                                      .is_leftward = 2 * counts.right_to_left > counts.examined});
}

}  // namespace

void DecideContainerDirection(LineEdit& line, const DirectionCounts& counts) {
  // The runs have to be turned first, because DisplayedTextOf lays out each run by its own
  // direction, and the decision about the line rests on that text.
  for (CJXQDFLR_StructureElement* child : line.children) VoteDirection(*child);
  const bool is_leftwards = ReadsLineFromRight(line, counts);
  if (is_leftwards == IsReadLeftwards(line.element)) return;

  const BlockOrientation orientation = MakeBlockOrientation(
      line.element.GetOrientation(), is_leftwards ? PageDirection::kLeft : PageDirection::kRight);
  ApplyBlockOrientation(line.element, orientation);
  // The frame is taken from the element after it was turned, so that the children are sorted from
  // the new line start.
  SortElementsByOrientation(line.children, line.FrameOf(line.element), kLineStart);
  // Reached only when the line has changed; one that was read from the right before has already
  // returned above.
  if (is_leftwards) ReorderRightToLeftContainer(line);
}

}  // namespace layout
