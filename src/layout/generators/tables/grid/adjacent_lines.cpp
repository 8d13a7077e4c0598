/*
 * Decides which of two neighbouring grid lines survives. DoubleLines gathers the text boxes and
 * the thin single-rule paths once, and both clean-up functions ask it whether a pair was drawn as
 * two lines. DropLinesBesideFullLines judges by a given list of full lines and also erases lengths
 * and records, while ResolveAdjacentLinePairs goes by records and pixels and lets WeakerLine pick
 * the loser.
 */
#include "layout/generators/tables/grid/adjacent_lines.h"

#include "layout/basics/rule_thickness.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

bool IsRuledText(Argb pixel) { return IsRulePixel(pixel) && IsTextPixel(pixel); }

bool LineTouchesTextMark(const KeyBitmap& bitmap, Axis axis, int line) {
  return bitmap.Any<IsRuledText>(bitmap.Line(axis, line));
}

// From 0 to 255. Rules that were drawn twice are stronger.
int MeanRulingStrength(const KeyBitmap& bitmap, Axis axis, int line) {
  // The share is applied to each pixel, so the sum is a mean over the whole line: half the pixels
  // at 200 and the rest at 0 give about 100.
  const float share = 1.0f / static_cast<float>(LineLength(bitmap, axis));
  float strength = 0;
  bitmap.ForEach(bitmap.Line(axis, line),
                 [&](Argb pixel) { strength += static_cast<float>(pixel & kRuleChannel) * share; });
  return static_cast<int>(strength);
}

// Of two lines side by side, the one that goes.
int WeakerLine(const TableRegion& region, Axis axis, int line) {
  const KeyBitmap bitmap = region.picture();
  const int next = line + 1;
  // The outermost lines win outright: of 0 and 1 the 1 goes, and of the last two the one before
  // the edge goes.
  if (line == 0) return next;
  if (next == LastLine(bitmap, axis)) return line;

  const auto length_of = [&](int position) {
    const auto known = region.rulings.lengths[axis].find(position);
    // A line without a stored length is measured in the picture, so both candidates can be
    // compared.
    return known != region.rulings.lengths[axis].end()
               ? known->second
               : FindBitmapRunsInRange(bitmap, axis, position, {0, LineLength(bitmap, axis)}).length;
  };
  const int length = length_of(line), next_length = length_of(next);
  // The shorter line goes. At equal length it is the one that touches text, if only one does, and
  // then the fainter one; a full tie drops the first.
  if (length != next_length) return length < next_length ? line : next;
  const bool has_text = LineTouchesTextMark(bitmap, axis, line);
  if (has_text != LineTouchesTextMark(bitmap, axis, next)) return has_text ? line : next;
  return MeanRulingStrength(bitmap, axis, next) < MeanRulingStrength(bitmap, axis, line) ? next : line;
}

}  // namespace

DoubleLines::DoubleLines(const TableRegion& region) {
  const PixelRect bounds = region.picture().Bounds();
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    if (element->IsText()) texts_.push_back(BoxOf(*element));
  }
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    const ElementMark& mark = entry.marks.front();
    // With a single mark per path, the element's box surely describes this one line and no other
    // part of a larger shape.
    if (entry.marks.size() != 1 || !mark.IsRule() || !entry.element->IsPath() ||
        !bounds.Contains(mark.place.box)) {
      continue;
    }
    for (const Axis axis : base::kAxes) {
      if (Across(mark.place.box, axis).Length() != 1 ||
          !(Across(mark.place.rect, axis).Length() <= thickest::kFineRule)) {
        continue;
      }
      // Pieces on the same line are joined into one rectangle, so a border drawn in parts counts
      // with its full extent.
      drawn_[axis][Across(mark.place.box, axis).begin].Union(BoxOf(*entry.element));
    }
  }
}

bool DoubleLines::IsTrueDoubleLine(Axis axis, int position) const {
  constexpr float kLeastLength = 0.1f, kApart = 2;
  const auto line = drawn_[axis].find(position), next = drawn_[axis].find(position + 1);
  if (line == drawn_[axis].end() || next == drawn_[axis].end()) return false;
  const CJXQDFLR_Rect &first = line->second, &second = next->second;
  const float length = Along(first, axis).Length(), next_length = Along(second, axis).Length();
  // The thickness is tested again because joined pieces may spread further across than each alone.
  // Lengths may differ up to tenfold: 100 and 12 pass, 100 and 9 do not.
  if (Across(first, axis).Length() > thickest::kFineRule ||
      Across(second, axis).Length() > thickest::kFineRule ||
      std::min(length, next_length) < kLeastLength * std::max(length, next_length)) {
    return false;
  }
  // Row numbers grow downwards while page heights grow upwards, so between rows the space runs
  // from the top of the second rule up to the bottom of the first: 496 to 500 is 4 and wide
  // enough.
  const CJXQDFLR_FloatRange between = axis == Axis::X ? CJXQDFLR_FloatRange{second.top, first.bottom}
                                                      : CJXQDFLR_FloatRange{first.right, second.left};
  if (!(between.Length() > kApart)) return false;
  // A double border has nothing between its rules; a low row has, but in an empty grid.
  return texts_.empty() || std::ranges::any_of(texts_, [&](const CJXQDFLR_Rect& text) {
           const float centre = Across(text, axis).Center();
           return between.lo < centre && centre < between.hi &&
                  Along(text, axis).Intersects(Along(first, axis));
         });
}

bool DoubleLines::HasTextBetween(Axis axis, const CJXQDFLR_FloatRange& places) const {
  return std::ranges::any_of(
      texts_, [&](const CJXQDFLR_Rect& text) { return places.ContainsValue(Across(text, axis).Center()); });
}

void DropLinesBesideFullLines(RulingGrid& rulings, const DoubleLines& doubles, Axis axis,
                              const std::vector<int>& full_lines) {
  std::vector<int>& positions = rulings.positions[axis];
  // Fewer than three lines leave no inner one to drop, and without a full line there is nothing to
  // compare with.
  if (full_lines.empty() || full_lines.size() == positions.size() || positions.size() < 3) return;
  LineFlags is_full(full_lines);
  std::vector<int> kept{positions.front()};
  for (size_t i = 1; i + 1 < positions.size(); ++i) {
    const int line = positions[i];
    if (!is_full.HasNeighbour(line) || doubles.IsTrueDoubleLine(axis, is_full[line - 1] ? line - 1 : line)) {
      kept.push_back(line);
      continue;
    }
    rulings.lengths[axis].erase(line);
    std::erase_if(rulings.records[axis],
                  [line](const RulingRecord& record) { return record.position == line; });
    // A dropped line must not count as a full neighbour any more. If 10 and 11 are both full, 10
    // goes, and 11 then stays unless 12 is full too.
    is_full.Remove(line);
  }
  kept.push_back(positions.back());
  positions = std::move(kept);
}

void ResolveAdjacentLinePairs(TableRegion& region, const DoubleLines& doubles, Axis axis) {
  const KeyBitmap bitmap = region.picture();
  const std::vector<RulingRecord>& records = region.rulings.records[axis];
  // A line that has a record was added or found on purpose.
  const auto are_one_line = [&](int line) {
    const bool is_recorded = FindRecord(records, line), next_is_recorded = FindRecord(records, line + 1);
    // Two recorded lines are one only where their records overlap; a single recorded line absorbs
    // its unrecorded neighbour.
    if (is_recorded) return !next_is_recorded || RulingRecordsOverlap(records, line, line + 1);
    // Without records, a pair at the picture's edge is one line, and elsewhere the two must be
    // ruled side by side.
    return next_is_recorded || line == 0 || line + 1 == LastLine(bitmap, axis) ||
           AdjacentLinesShareRuns(bitmap, axis, line, line + 1);
  };
  // In a coarse picture a low last row has no pixels of its own above the lower edge.
  const auto is_above_last_row = [&](int line) {
    const RulingRecord* const record = FindRecord(records, line);
    return axis == Axis::X && record && line + 1 == LastLine(bitmap, axis) &&
           doubles.HasTextBetween(axis, {region.grid().rect.bottom, record->page_position});
  };
  std::vector<int> kept;
  // Each position is compared with the last one kept. Of 5, 6 and 7, if 5 beats 6, then 7 is no
  // longer a neighbour and stays; if 6 wins, it is compared with 7.
  for (const int next : region.rulings.positions[axis]) {
    const bool is_pair = !kept.empty() && kept.back() + 1 == next;
    if (!is_pair || !are_one_line(kept.back()) || is_above_last_row(kept.back()) ||
        doubles.IsTrueDoubleLine(axis, kept.back())) {
      kept.push_back(next);
    } else if (WeakerLine(region, axis, kept.back()) != next) {
      kept.back() = next;
    }
  }
  region.rulings.positions[axis] = std::move(kept);
}

bool AdjacentLinesShareRuns(const KeyBitmap& bitmap, Axis axis, int line, int other) {
  return InnerRangesOverlap(bitmap.Runs<IsRulePixel>(axis, line), bitmap.Runs<IsRulePixel>(axis, other));
}

}  // namespace layout
