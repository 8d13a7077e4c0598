// Decides by the counted characters which way the runs, and then the whole line, are read.

#include <algorithm>
#include <ranges>

#include "base/text/bidi_runs.h"
#include "base/text/unicode_classes.h"
#include "layout/elements/page_facts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/char_direction.h"
#include "layout/textrun/bidi/direction.h"

namespace layout {
namespace {

using base::BidiDirection;

// Those of a run in the order of the page become those of its own order. None when nothing decides.
PageDirection VoteDirection(CJXQDFLR_StructureElement& element) {
  const ContentsKind kind = element.GetContentsKind();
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
      direction = DirectionOf(*content);
      if (direction != PageDirection::kNone) break;
    }
  } else {
    int balance = 0;
    for (CJXQDFLR_StructureElement* child : Children(element)) {
      const PageDirection vote = VoteDirection(*child);
      balance += vote == PageDirection::kLeft ? 1 : vote == PageDirection::kRight ? -1 : 0;
    }
    if (balance != 0) direction = balance > 0 ? PageDirection::kLeft : PageDirection::kRight;
  }
  if (direction == PageDirection::kNone || (direction == PageDirection::kLeft) == IsReadLeftwards(element)) {
    return direction;
  }

  const BlockOrientation orientation = MakeBlockOrientation(element.GetOrientation(), direction);
  if (is_drawn && element.IsLeaf()) {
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

// "A1 - אבג" and "A1: אבג" begin on the left, also on a page that is read from the right.
bool BeginsWithLabel(std::u32string_view shown) {
  const auto is_leftward = [](char32_t c) { return base::DirectionOf(c) == BidiDirection::RightToLeft; };
  const auto is_rightward = [](char32_t c) { return base::DirectionOf(c) == BidiDirection::LeftToRight; };
  const auto word = std::ranges::find_if(shown, is_leftward);
  const auto label_end = std::find_if(std::reverse_iterator(word), shown.rend(), is_rightward).base();
  const std::u32string_view between(label_end, word);
  const auto is_dash = [](char32_t c) { return GetCharClass(c) == base::CharClass::Dash; };
  return label_end != shown.begin() && (between.starts_with(U": ") || std::ranges::any_of(between, is_dash));
}

// "אבג - A1" is read from the right.
bool EndsWithLabel(std::u32string_view shown) {
  const auto is_leftward = [](char32_t c) { return base::DirectionOf(c) == BidiDirection::RightToLeft; };
  const std::u32string_view rest(std::ranges::find_if(shown | std::views::reverse, is_leftward).base(),
                                 shown.end());
  const auto dash = std::ranges::find(rest, base::CharClass::Dash, GetCharClass);
  return dash != rest.end() && base::CountLeftwardMajority({dash, rest.end()}) == -1;
}

// Dots that lead to the right edge, or to a number there. They may stand apart.
bool LeadsToTheRight(std::u32string shown) {
  constexpr int kLeastDots = 4;  // a sentence may begin with three
  std::erase_if(shown, [](char32_t c) { return IsSpaceChar(c); });
  const auto is_letter = [](char32_t c) { return base::MajorClassOf(c) == base::MajorClass::Letter; };
  const auto last_letter = std::ranges::find_if(shown | std::views::reverse, is_letter).base();
  return std::count(last_letter, shown.end(), U'.') + 3 * std::count(last_letter, shown.end(), U'…') >=
         kLeastDots;
}

// Cells of a table, and what else stands apart, count once each. The columns of a table follow the page.
bool HasAsManyPartsFromRight(std::u32string_view shown) {
  constexpr int kTableRow = 4;
  if (std::ranges::count(shown, kWideGap) >= kTableRow - 1) return true;
  int balance = 0;
  for (const auto part : std::views::split(shown, kWideGap)) {
    const int majority = base::CountLeftwardMajority({part.begin(), part.end()});
    balance += (majority > 0) - (majority < 0);
  }
  return balance >= 0;
}

// Entries of contents: dots that lead to a page number on the left.
bool LeadsToTheLeft(std::u32string shown) {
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
      const float inset =
          line.frame.Inset(BoxOf(line.element, line.frame), BoxOf(*neighbour, line.frame), edge);
      return std::fabs(inset) < kSamePlace * line.OldHeight();
    };
    balance +=
        is_flush(is_leftwards ? kLineEnd : kLineStart) - is_flush(is_leftwards ? kLineStart : kLineEnd);
  }
  return balance;
}

// Long Latin names and numbers don't turn a line of Hebrew text. Where they are as many words as the others,
// or more, the text around the line decides.
bool ReadsLineFromRight(const LineEdit& line, const DirectionCounts& counts) {
  PageFacts& page = FactsOf(line.context());
  const bool has_most_letters = 2 * counts.right_to_left > counts.examined;
  const std::u32string shown = DisplayedTextOf(line);
  if (counts.right_to_left == 0) {
    const bool continues = line.previous && IsReadLeftwards(*line.previous) && SideOfNeighbours(line) < 0;
    return page.ReadsFromRight() && (continues || LeadsToTheLeft(shown));
  }
  const int majority = base::CountLeftwardMajority(shown);
  if (page.ReadsFromLeft()) {
    const bool is_mixed =
        std::ranges::any_of(shown, [](char32_t c) { return GetUnicodeBidiClass(c) == base::BidiClass::L; });
    if (majority <= 0 || (is_mixed && SideOfNeighbours(line) > 0)) return false;
  }
  if (LeadsToTheRight(shown)) return false;
  if (has_most_letters || majority > 0) return true;
  const bool continues = line.previous && IsReadLeftwards(*line.previous);
  const bool is_on_such_page = page.ReadsFromRight();
  return majority == 0
             ? continues || (is_on_such_page && !BeginsWithLabel(shown))
             : is_on_such_page && (continues || EndsWithLabel(shown) || HasAsManyPartsFromRight(shown));
}

}  // namespace

void DecideContainerDirection(LineEdit& line, const DirectionCounts& counts) {
  for (CJXQDFLR_StructureElement* child : line.children) VoteDirection(*child);
  const bool is_leftwards = ReadsLineFromRight(line, counts);
  if (is_leftwards == IsReadLeftwards(line.element)) return;

  const BlockOrientation orientation = MakeBlockOrientation(
      line.element.GetOrientation(), is_leftwards ? PageDirection::kLeft : PageDirection::kRight);
  ApplyBlockOrientation(line.element, orientation);
  SortElementsByOrientation(line.children, line.FrameOf(line.element), kLineStart);
  if (is_leftwards) ReorderRightToLeftContainer(line);
}

}  // namespace layout
