// Strips with one gap that are lists or forms, and no tables:
//
//   1   Bolt, galvanised      one column
//   2   Nut
//
//   Name:  Miller             two, and the line between them is missing
//   Town:  Leeds

#include "base/ascii.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/separator_placement.h"
#include "layout/generators/tables/fill/text/line_text.h"
#include "layout/generators/tables/fill/text/row_numbers.h"

namespace layout {
namespace {

// ---- Numbered items

// The gap behind the numbers lies in the first quarter. It may be narrow if there is no other.
std::optional<RangeGap> FindGapBehindNumbers(const CJXQDFLR_RangeList& content, const CharSize& size) {
  const CJXQDFLR_FloatRange extent = content.Extent();
  // The gap need only begin in the first quarter and may end beyond it. With content from 0 to 400
  // the limit is 100, so a gap from 95 to 130 qualifies.
  const float quarter = 0.75f * extent.lo + 0.25f * extent.hi;
  for (const float least : {size.Gap(), 0.5f * size.Gap()}) {
    std::optional<RangeGap> found;
    for (const RangeGap& gap : Gaps(content)) {
      if (!(gap.range.lo <= quarter) || !(gap.Padded(size.width) >= least)) continue;
      // Two gaps leave it open which one follows the numbers. That ends the search at once; the
      // half width is tried only when the full width finds nothing.
      if (found) return std::nullopt;
      found = gap;
    }
    if (found) return found;
  }
  return std::nullopt;
}

// Looks only to the right of the numbers. The centre of each clear gap there is put to
// SelectColumnSeparators on its own, and one accepted place is enough to show that the strip is
// more than a list.
bool HasFurtherColumn(const Fill& fill, const Area& strip, const RangeGap& behind_numbers,
                      const CharSize& size) {
  const CJXQDFLR_RangeList& content = strip.Content(Axis::X);
  return std::ranges::any_of(Gaps(content), [&](const RangeGap& gap) {
    if (!(gap.range.lo >= behind_numbers.range.hi) || !(gap.Padded(size.width) >= size.Gap())) return false;
    const float place[] = {gap.range.Center()};
    return !SelectColumnSeparators(fill, strip, content, place, size.Gap()).accepted.empty();
  });
}

bool HasRowWithWideGap(const Area& strip, const RangeGap& behind_numbers, float width) {
  constexpr float kWide = 4;
  const TextRows& lines = strip.Text();
  size_t next = 0;  // both come from the top
  for (const Area& row : strip.Rows()) {
    const CJXQDFLR_Rect box = row.PageBox().value_or(CJXQDFLR_Rect{});
    CJXQDFLR_RangeList content;
    while (next < lines.size() && lines[next].extent.hi >= box.top) ++next;
    // On the page, hi is the upper edge. A row takes the lines that lie wholly between its top and
    // bottom. One that crosses the border to the next row is left here and skipped there, so it
    // counts for neither.
    for (; next < lines.size() && lines[next].extent.lo > box.bottom; ++next)
      content.AddAll(lines[next].cross_extents);
    for (const RangeGap& gap : Gaps(content)) {
      // The gap behind the numbers may be as wide as it likes, so a gap that spans it is passed
      // over. For others the limit is four times the width: with a width of 5, a gap of 21 counts
      // and one of 20 does not.
      if (!gap.range.Contains(behind_numbers.range) && gap.Width() > kWide * width) return true;
    }
  }
  return false;
}

// "12a": digits and letters, the first one a digit.
bool StartsWithItemNumber(TableGridBand line, float end) {
  SortBandTextElements({}, line);
  bool is_first = true;
  for (const MeasuredChar& c : MeasuredChars(line.elements)) {
    if (c.kind == CharKind::kBlank) continue;
    if (is_first && !base::IsAsciiDigit(c.code_point)) return false;
    is_first = false;
    const CJXQDFLR_Rect box = c.Box(Measure::kFontClipped);
    // What begins behind the end is the text of the item and may be anything. Up to there "12a"
    // passes, while "12." fails because of its full stop.
    if (box.HasArea() && !(box.left > end) && !base::IsAsciiDigit(c.code_point) &&
        !base::IsAsciiLetter(c.code_point)) {
      return false;
    }
  }
  // Still true when the line holds nothing but blanks, and then there is no number.
  return !is_first;
}

// The numbers stand in the middle of their column, or end at the gap.
bool AreNumbersAligned(std::span<const TableGridBand> lines, float start, const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_FloatRange middle = Middle({start, gap.lo}, 0.2f);
  std::vector<bool> centred, at_end;
  for (const TableGridBand& line : lines) {
    CJXQDFLR_RangeList number;
    for (const CJXQDFLR_FloatRange& piece : line.cross_extents) {
      // Pieces that reach the right end of the gap are the text of the item, not its number.
      if (piece.hi < gap.hi) number.InsertRange(piece);
    }
    const CJXQDFLR_FloatRange extent = number.Extent();
    // A number close to the gap is not centred, even if its centre lies in the middle. With
    // characters 10 high and the gap starting at 50, one that ends at 46 is only 4 away, less than
    // the 5 needed.
    const bool is_centred = !number.IsEmpty() && std::fabs(extent.hi - gap.lo) >= 0.5f * line.char_height &&
                            middle.ContainsValue(extent.Center());
    centred.push_back(is_centred);
    // A line without a number sets neither flag but still counts in the total, so it weighs
    // against both kinds of alignment.
    at_end.push_back(!number.IsEmpty() && !is_centred);
  }
  const auto count = static_cast<int>(lines.size());
  return IsFlagRunMostlySet(centred, count) || IsFlagRunMostlySet(at_end, count);
}

bool AreLinesNumberedItems(const Area& strip, const RangeGap& behind_numbers, const CharSize& size) {
  std::vector<TableGridBand> numbered, others;
  for (const TableGridBand& line : strip.Text()) {
    const float height = line.extent.Length();
    if (height > 2 * line.char_height && height > 2 * size.height) return false;
    // A line that starts behind the gap carries on the text of an item and has no say.
    if (line.cross_extents.IsEmpty() || line.cross_extents.Extent().lo > behind_numbers.range.hi) continue;
    // Text runs across the gap here, as in a heading between the items.
    if (line.cross_extents.FindContainingGap(behind_numbers.range) < 0) {
      others.push_back(line);
    } else if (StartsWithItemNumber(line, behind_numbers.range.hi)) {
      numbered.push_back(line);
    } else {
      // One line that leaves the gap but does not start with a number is enough to rule out the
      // list.
      return false;
    }
  }
  const auto start_alike = [](std::span<const TableGridBand> lines) {
    return AreBandsAlignedAtTableEdge(lines, TextEnd::kStart, InnerGaps::kAllowed);
  };
  // A single line across the gap may start anywhere; from two on they must start alike.
  if (numbered.size() < 2 || (others.size() >= 2 && !start_alike(others))) return false;
  return start_alike(numbered) ||
         AreNumbersAligned(numbered, strip.Content(Axis::X).Extent().lo, behind_numbers.range);
}

// ---- Labels with colons

// Where the colons stand, if each line has exactly one, and all stand below each other.
std::optional<CJXQDFLR_FloatRange> FindColonColumn(std::span<const TableGridBand> lines, char32_t colon,
                                                   float least_size) {
  CJXQDFLR_RangeList column;
  std::vector<CJXQDFLR_FloatRange> colons;
  for (const TableGridBand& line : lines) {
    const size_t before = colons.size();
    for (const MeasuredChar& c : MeasuredChars(line.elements)) {
      if (c.code_point != colon) continue;
      CJXQDFLR_Rect box = c.Box(Measure::kFontClipped);
      // The clipped box of a colon can be too small to measure; the default box then takes its
      // place.
      if (box.Width() < least_size || box.Height() < least_size) box = c.Box();
      if (!box.HasArea()) continue;
      colons.push_back(box.Horizontal());
      column.InsertRange(box.Horizontal());
    }
    // No colon, or a second one in the same line, spoils the whole column. A colon without any
    // area was skipped above and counts as missing.
    if (colons.size() != before + 1) return std::nullopt;
  }
  if (column.Count() != 1) return std::nullopt;
  const float centre = column.Front().Center();
  // Colons that overlap in steps also merge into one range. From 10-13, 12-15 and 14-17 comes
  // 10-17 with its centre at 13.5, which only the second one contains, so they are refused.
  const bool is_straight = std::ranges::all_of(
      colons, [centre](const CJXQDFLR_FloatRange& range) { return range.ContainsValue(centre); });
  return is_straight ? std::optional(column.Front()) : std::nullopt;
}

std::optional<CJXQDFLR_FloatRange> FindOnlyColonColumn(const Area& part) {
  constexpr float kLeastSize = 0.2f;  // of a pixel
  const float least = kLeastSize * part.lines().region_pixel();
  // The ordinary and the full-width colon are sought separately, and each must stand in every
  // line. Lines that mix the two forms therefore give no column.
  const std::optional<CJXQDFLR_FloatRange> narrow = FindColonColumn(part.Text(), U':', least),
                                           wide = FindColonColumn(part.Text(), U'\uFF1A', least);
  if (narrow && wide) return std::nullopt;
  return narrow ? narrow : wide;
}

// The column line goes into the gap behind the colons. Where the labels take up more than half, the part
// stays whole. False when the line would lie too far right.
bool AddLineBehindColons(Fill& fill, const Area& part, const RangeGap& gap) {
  const float centre = part.Content(Axis::X).Extent().Center();
  // True without a line means that the part is settled as one column. With content from 0 to 400,
  // a gap centred at 210 ends here.
  if (!(gap.range.Center() < centre)) return true;
  const float x = SnapSeparatorToRuling(fill, kColumnLines, gap.range, gap.range.Center());
  // Snapping can move the line past the centre although the gap lies before it.
  if (x > centre) return false;
  const std::optional<int> column = PixelLineAt(fill.lines, kColumnLines, x);
  const CJXQDFLR_IntRange columns = part.Span(Axis::X);
  // A line on the edge of the part would leave nothing on one side, so none is added.
  if (!column || *column <= columns.begin || *column >= columns.end) return true;
  AddColumn(fill, *column, x, part.Span(Axis::Y), "values begin behind the colons");
  // Both sides are finished only after the line is in, because they are cut at its column.
  Finish(fill, kColumnLines, part.Before(kColumnLines, *column));
  return Finish(fill, kColumnLines, part.After(kColumnLines, *column));
}

// Clear gaps take precedence: the plain width is asked only if no gap is clear. One clear gap
// among three wide ones gives 1.
int CountColumnGaps(const CJXQDFLR_RangeList& content, const CharSize& size) {
  const Gaps gaps(content);
  const auto clear =
      std::ranges::count_if(gaps, [&](const RangeGap& gap) { return gap.Padded(size.width) >= size.Gap(); });
  const auto wide =
      std::ranges::count_if(gaps, [&](const RangeGap& gap) { return gap.Width() > size.Gap(); });
  return static_cast<int>(clear > 0 ? clear : wide);
}

}  // namespace

bool SettleNumberedItems(Fill& fill, const Area& strip) {
  constexpr float kWholeWidth = 0.95f;
  const std::vector<int>& columns = strip.Lines(kColumnLines);
  if (columns.size() != 2) return false;
  const RunMap& drawn = fill.lines.Lengths(kColumnLines);
  // With neither side line drawn, the strip must fill nearly the whole box: at least 570 of 600
  // pixels.
  if (!drawn.contains(columns[0]) && !drawn.contains(columns[1]) &&
      static_cast<float>(strip.Width()) < kWholeWidth * static_cast<float>(fill.fill_box.width)) {
    return false;
  }
  const CharSize size = CharactersOf(strip);
  const std::optional<RangeGap> gap = FindGapBehindNumbers(strip.Content(Axis::X), size);
  if (!gap || strip.Lines(kRowLines).size() < 2 || HasRowWithWideGap(strip, *gap, size.Gap()) ||
      !AreLinesNumberedItems(strip, *gap, size) || HasFurtherColumn(fill, strip, *gap, size)) {
    return false;
  }
  // A numbered list is finished in both directions, so its rows are closed too; bulleted items
  // finish their columns alone.
  Finish(fill, kRowLines, strip);
  return Finish(fill, kColumnLines, strip);
}

// Every character that begins before the gap must be a bullet, blanks aside, and there must be two
// or more of them. Unlike numbered items, these need no particular width or alignment.
bool SettleBulletedItems(Fill& fill, const Area& strip) {
  constexpr int kFewest = 2;
  if (strip.Lines(kColumnLines).size() != 2) return false;
  const CharSize size = CharactersOf(strip);
  const std::optional<RangeGap> gap = FindGapBehindNumbers(strip.Content(Axis::X), size);
  if (!gap || HasFurtherColumn(fill, strip, *gap, size)) return false;
  const CharClassSet marks = GetCharClassSet(CharClassType::kBullets);
  int bullets = 0;
  for (const TableGridBand& line : strip.Text()) {
    for (const MeasuredChar& c : MeasuredChars(line.elements)) {
      if (c.kind == CharKind::kBlank || !(c.Box().left < gap->range.lo)) continue;
      if (!marks.Contains(c.code_point)) return false;
      ++bullets;
    }
  }
  return bullets >= kFewest && Finish(fill, kColumnLines, strip);
}

// True means that the strip needs no more work, with or without a new line; false leaves it to the
// caller.
bool ResolveUnruledStrip(Fill& fill, const Area& part) {
  if (part.Lines(kColumnLines).size() != 2) return false;
  const CJXQDFLR_RangeList& content = part.Content(Axis::X);
  if (content.IsEmpty()) return true;
  if (CountColumnGaps(content, CharactersOf(part)) != 1) return false;
  const TextRows& lines = part.Text();
  // Each line of text must have a row of its own: five lines need six row lines.
  if (lines.empty() || part.Lines(kRowLines).size() != lines.size() + 1) return false;

  RowNumbers numbers = AreRowsDigitNumbered(lines);
  if (!numbers) numbers = AreRowsLetterNumbered(lines);
  // Numbers settle the strip as one column only if every line has a value.
  if (numbers && numbers.values.size() == lines.size()) return Finish(fill, kColumnLines, part);

  const std::optional<CJXQDFLR_FloatRange> colons = FindOnlyColonColumn(part);
  if (!colons) return false;
  for (const RangeGap& gap : Gaps(content)) {
    // The line belongs where the piece on the left holds the colons and the one on the right does
    // not. If the colons are in the last piece, no gap fits.
    if (gap.before.Intersects(*colons) && !gap.after.Intersects(*colons))
      return AddLineBehindColons(fill, part, gap);
  }
  return false;
}

}  // namespace layout
