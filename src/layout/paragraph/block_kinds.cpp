/*
 * Decides whether a block is a contents list with columns, a column of labels beside a drawing, a
 * listing of an algorithm, or the body under a contents title. Each question is answered on its
 * own, from the block's lines and from its place in the tree, and nothing in the block is changed.
 * Cheap conditions on counts and types mostly come first, and walks through the tree and reading
 * of text follow. Lengths are measured in the block's own frame, along and across its lines.
 */
#include "layout/paragraph/block_kinds.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "base/numbers.h"
#include "base/text/unicode_classes.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/fonts/font_name.h"

namespace layout {
namespace {

using Block = CJXQDFLR_TextBlockProcessorState;

// How little one thing may stick out of another, along the lines, to stand over its full width.
constexpr float kFullWidth = 0.9f;

// ---- Listings

// Between two rules of the width of the block.
bool IsFramedByRules(const Block& block) {
  const CJXQDFLR_StructureElement* around = block.element->GetOwner();
  if (!around || !around->Is(StructureType::kGroup)) return false;
  const StructureSpan siblings = Children(*around);
  const auto here = std::ranges::find(siblings, block.element);
  // The block must have a neighbour on both sides, which makes the two accesses below valid.
  if (here == siblings.end() || here == siblings.begin() || here + 1 == siblings.end()) return false;
  return std::ranges::all_of(std::array{here[-1], here[1]}, [&](const CJXQDFLR_StructureElement* sibling) {
    const CJXQDFLR_Rect box = BoxOf(*sibling);
    return sibling->Is(StructureType::kDecoration) && box.IsRuleLike() &&
           FloatRangesOverlapByRatio(block.frame.Along(box), block.frame.Along(block.block_rect), kFullWidth);
  });
}

// "12: x = y"
bool StartsWithListingNumber(std::u16string_view text) {
  constexpr size_t kMaxDigits = 3;
  const size_t colon = text.find(u':');
  // With no colon the position is npos, which is larger than 3 and fails here too. "12: x" has its
  // colon at 2 and passes, "1234: x" at 4 does not.
  return colon <= kMaxDigits && std::ranges::all_of(text.substr(0, colon), IsUnicodeDigit);
}

// A table of two rows, of which the second holds just the lines of the block.
bool IsBodyOfAlgorithmTable(const Block& block) {
  const CJXQDFLR_StructureElement* table = FindAncestor(*block.element, StructureType::kTable);
  if (!table) return false;
  const StructureList rows = CollectDescendants(*table, StructureType::kTableRow);
  if (rows.size() != 2) return false;
  const StructureList title = CollectDescendants(*rows[0], StructureType::kLine);
  // The title row may hold a single line only. The equal counts in the second row mean that the
  // block has no company there.
  return title.size() == 1 && GetStructureElementText(*title[0]).starts_with(u"Algorithm") &&
         std::ssize(CollectDescendants(*rows[1], StructureType::kLine)) == block.StateGetItemCount();
}

// ---- The section before this one

// The last section at or below an element, as the tree lists them. Sections within sections don't count.
const CJXQDFLR_StructureElement* LastSectionIn(const CJXQDFLR_StructureElement& element) {
  // A section is returned without a look at its children, so the outermost one on a path is found.
  if (element.Is(StructureType::kSection)) return &element;
  const StructureSpan children = Children(element);
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    if (const CJXQDFLR_StructureElement* found = LastSectionIn(**child)) return found;
  }
  return nullptr;
}

const CJXQDFLR_StructureElement* SectionBefore(const CJXQDFLR_StructureElement& section) {
  if (!GetRootStructureElement(section) || HasAncestorOfType(section, StructureType::kSection))
    return nullptr;
  // At each level the siblings are tried from the nearest backwards, then the climb goes on with
  // the owner. The result is thus the closest section earlier in the tree, however deep it lies.
  for (const CJXQDFLR_StructureElement* here = &section; here->GetOwner(); here = here->GetOwner()) {
    const StructureSpan siblings = Children(*here->GetOwner());
    // The step back comes before the access, so the element itself is skipped and the first
    // sibling is still tried.
    for (auto sibling = std::ranges::find(siblings, here); sibling != siblings.begin();) {
      if (const CJXQDFLR_StructureElement* found = LastSectionIn(**--sibling)) return found;
    }
  }
  return nullptr;
}

}  // namespace

std::optional<CJXQDFLR_RangeList> DetectLeaderColumns(const Block& block) {
  constexpr int kFewestLines = 10;
  constexpr float kMostOfLines = 0.65f;
  constexpr float kNarrowestGap = 3;  // in line heights
  const int count = block.StateGetItemCount();
  if (count < kFewestLines) return std::nullopt;

  CJXQDFLR_IntRange entries;
  int numbered = 0;
  for (int i = 0; i < count; ++i) {
    if (!block.lines[i]->is_contents_entry) continue;
    entries.AddIndex(i);
    ++numbered;
  }
  // Where every line has a number, the recogniser of contents needs no columns.
  if (numbered < kMostOfLines * count || numbered == entries.Length()) return std::nullopt;

  CJXQDFLR_RangeList columns(block.frame.Sign(kLineStart) > 0);
  // Lines between the entries add their ranges too, so a long section line can close the gap
  // between the columns.
  for (int i = entries.begin; i < entries.end; ++i) columns.AddAll(block.lines[i]->coarse_ranges);
  // At a line height of 10, parts less than 30 apart become one column. Gaps between words vanish
  // that way, and the wide gap before the numbers stays.
  columns.MergeCloserThan(kNarrowestGap * block.block_mean_line_height);
  if (columns.Count() < 2) return std::nullopt;

  const CJXQDFLR_FloatRange numbers = columns.Back();
  for (int i = entries.begin; i < entries.end; ++i) {
    const CJXQDFLR_StatisticLine& line = *block.lines[i];
    // A line that doesn't reach the last column, such as the heading of a part, has nothing to
    // check.
    if (!block.frame.Along(line.bbox).Intersects(numbers)) continue;
    // Only the piece of the line inside the column is read, or the words of the title would fail
    // the test.
    const CJXQ_WideString text = GetStructureElementText(
        *line.element, block.frame.orientation().MakeOrientedRecord(numbers, block.frame.Across(line.bbox)));
    const bool is_number = std::ranges::all_of(
        text, [](char32_t c) { return IsLeaderChar(c) || IsUnicodeDigit(c) || RomanNumeralDigitValue(c); });
    if (!is_number) return std::nullopt;
  }
  return columns;
}

bool DetectLabelColumn(const Block& block) {
  constexpr int kFewestLines = 5;
  constexpr float kWidest = 70;  // points
  constexpr size_t kFewestLevels = 4;
  const CJXQDFLR_StructureElement* around = block.element->GetOwner();
  if (block.StateGetItemCount() < kFewestLines || !around || !around->Is(StructureType::kGroup)) return false;
  const StructureSpan siblings = Children(*around);
  const auto figure =
      std::ranges::find_if(siblings, [](const auto* sibling) { return sibling->Is(StructureType::kFigure); });
  if (figure == siblings.end()) return false;

  const CJXQDFLR_Rect labels = block.frame.Turn(block.block_rect),
                      drawing = block.frame.Turn(BoxOf(**figure));
  // The labels must end before the drawing begins and stand beside it over nearly its full height
  // or theirs.
  if (!(labels.right <= drawing.left) || labels.Width() > kWidest ||
      !FloatRangesOverlapByRatio(drawing.Vertical(), labels.Vertical(), kFullWidth)) {
    return false;
  }
  // Indents are compared in steps of a line height, at least 10 points, so small differences don't
  // count: at a step of 10, indents of 12 and 14 are one level.
  const float unit = std::max(block.block_mean_line_height, 10.0f);
  std::set<int> starts, ends;
  // The first line is left out. In a block of 5 lines the other four must therefore all start at
  // different levels, and all end at the same one.
  for (int i = 1; i < block.StateGetItemCount(); ++i) {
    starts.insert(RoundFloatToInt(block.lines[i]->start_indent / unit));
    ends.insert(RoundFloatToInt(block.lines[i]->end_indent / unit));
  }
  return starts.size() >= kFewestLevels && ends.size() == 1;
}

// There are two ways to pass. Numbered lines between rules count in every edition and region; the
// table with an "Algorithm" title counts only in a table region and not in Lite.
bool DetectAlgorithmListing(const Block& block) {
  constexpr int kMaxLines = 30, kMaxLinesOfText = 1;
  const auto is_numbered = [](const auto& line) { return StartsWithListingNumber(line->text); };
  if (block.StateGetItemCount() <= kMaxLines && IsFramedByRules(block) &&
      std::ranges::all_of(block.lines, is_numbered)) {
    return true;
  }
  if (block.edition() == Edition::Lite || block.region_kind != RegionKind::kTable) return false;
  const auto is_text = [](const auto& line) { return !line->latin_only && !line->has_no_content; };
  // One line that has content and is not purely Latin is tolerated, a second one rules the listing
  // out.
  return IsBodyOfAlgorithmTable(block) && std::ranges::count_if(block.lines, is_text) <= kMaxLinesOfText;
}

bool DetectContentsHeading(const Block& block) {
  constexpr std::u16string_view kTitles[] = {u"contents", u"tableofcontents", u"listoffiguresandtables",
                                             u"目录", u"目次"};
  const CJXQDFLR_StructureElement* before = SectionBefore(*block.element);
  // Coming earlier in the tree is not enough: the section must also end before the block begins,
  // so an overlap gives a negative gap and fails.
  if (!before || !(block.frame.GapAcross(BoxOf(*before), block.block_rect) >= 0)) return false;
  const StructureList lines = CollectDescendants(*before, StructureType::kLine);
  if (lines.size() != 1) return false;
  CJXQ_WideString text = GetStructureElementText(*lines[0]);
  LowerCaseWithoutSpaces(text);
  // The whole title must match after blanks and capitals are gone: "Table of Contents" becomes
  // "tableofcontents" and is found, "Contents of a box" is not.
  return std::ranges::find(kTitles, std::u16string_view(text)) != std::end(kTitles);
}

}  // namespace layout
