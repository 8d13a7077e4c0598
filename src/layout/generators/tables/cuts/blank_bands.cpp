/*
 * Finds blank bands that part a region into pieces, and cuts the section at one of them.
 * FindGapBands collects gaps in the paint of the pristine picture, then drops those that belong
 * within a table, those crossed by an element, and those whose sides cannot stand alone.
 * RowGapJudge makes the first of these tests and remembers how its last comparison of text came
 * out, which PartsTables uses later. Half-ruled regions first try a shortcut through
 * FindBandBesideShading. The result stays in the region's gap_bands, from which SplitAtGapBand
 * takes its cut.
 */
#include "layout/generators/tables/cuts/blank_bands.h"

#include "layout/basics/range_places.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/cuts/section_cut.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/marks/mark_profile.h"

namespace layout {
namespace {

constexpr float kNearlyWholeLine = 0.95f;

bool IsNearlyWhole(int length, int whole) {
  return static_cast<float>(length) >= kNearlyWholeLine * static_cast<float>(whole);
}

// ---- Half-ruled tables: two full rules with nothing between them, one of which ends a shaded part

std::optional<CJXQDFLR_IntRange> FindBandBesideShading(const TableRegion& region, Axis axis) {
  const MarkProfile marks(region.picture());
  const int length = LineLength(region.picture(), axis);
  const std::vector<int>& lines = region.rulings.positions[axis];
  for (size_t i = 1; i < lines.size(); ++i) {
    // The band starts behind one line and stops before the next: lines at 40 and 44 give the three
    // pixels 41 to 43. Lines side by side leave none.
    const CJXQDFLR_IntRange band{lines[i - 1] + 1, lines[i]};
    if (band.Length() < 1) continue;
    const RowFacts &before = marks(axis, lines[i - 1]), &behind = marks(axis, lines[i]);
    // The shading may be on either line, so the higher count decides, while the rules must be
    // nearly whole on both. If that higher count is the full length, the band is refused.
    const int shaded = std::max(before.graphic.count, behind.graphic.count);
    if (IsNearlyWhole(std::min(before.rule.count, behind.rule.count), length) &&
        IsNearlyWhole(shaded, length) && shaded != length &&
        IsBlankRectInBitmap(region.pristine(),
                            PixelRect::FromRanges(axis, Along(region.pristine().Bounds(), axis), band))) {
      return band;
    }
  }
  return std::nullopt;
}

// ---- Does a blank band between rows lie within one table?

class RowGapJudge {
 public:
  explicit RowGapJudge(const TableRegion& region)
      : region_(region), picture_(region.pristine()), strips_(region) {
    // Rows without a record are listed apart, since LiesAmongTableRows looks for its two full
    // rules among these alone.
    for (const int row : region.rulings.rows()) {
      if (!FindRecord(region.rulings.records.x, row)) unrecorded_rows_.push_back(row);
    }
    for (const ElementMarks::Entry& entry : region.marks.entries()) {
      if (!entry.element->IsText()) continue;
      for (const ElementMark& mark : entry.marks) texts_.push_back({mark.place.box, entry.element});
    }
    // AreTableRows finds its first text by a binary search on the top edge, which needs this
    // order.
    std::ranges::stable_sort(texts_, {}, [](const PlacedText& text) { return text.box.y; });
  }

  bool IsWithinTable(CJXQDFLR_IntRange gap) {
    // The text is compared only when both tests on lines fail, and only that comparison changes
    // last_gap_similar_.
    if (IsCrossedByColumnLine(gap) || LiesAmongTableRows(gap)) return true;
    // The strips read on both sides are two pixels high, so a gap must leave room for them: it
    // begins at 2 or later and ends at least two rows before the bottom.
    return gap.begin > 1 && gap.end < picture_.height() - 1 && HasLikeTextOnBothSides(gap);
  }
  // What the last band that was compared has told.
  bool last_gap_similar() const { return last_gap_similar_; }

 private:
  struct PlacedText {
    PixelRect box;
    CJXQDFLR_ContentElement* element;
  };

  bool IsCrossedByColumnLine(CJXQDFLR_IntRange gap) const {
    const std::vector<int>& columns = region_.rulings.columns();
    // Only inner lines can show that columns go on through the gap, so the two outermost are
    // passed over.
    for (size_t i = 1; i + 1 < columns.size(); ++i) {
      const RulingRecord* const record = FindRecord(region_.rulings.records.y, columns[i]);
      if (record && record->segments.ContainsRange(gap)) return true;
    }
    return false;
  }

  // Between two full rules around the gap, half of the lines of text have three columns.
  bool LiesAmongTableRows(CJXQDFLR_IntRange gap) {
    // The gap may touch the lower line, as its end is exclusive: {41, 44} fits between rows at 40
    // and 44.
    const auto is_around = [gap](int above, int below) { return above < gap.begin && below >= gap.end; };
    const auto above = std::ranges::adjacent_find(unrecorded_rows_, is_around);
    if (above == unrecorded_rows_.end()) return false;
    const CJXQDFLR_IntRange rows{*above + 1, *std::next(above)};
    const auto is_full = [&](int row) {
      return IsNearlyWhole(RunOf(region_.rulings.lengths.x, row), picture_.width());
    };
    if (!is_full(*above) || !is_full(*std::next(above))) return false;
    // Several gaps can lie between the same two rules, so the answer is kept for the last pair
    // that was asked about.
    if (rows != asked_rows_) {
      asked_rows_ = rows;
      are_table_rows_ = AreTableRows(rows);
    }
    return are_table_rows_;
  }

  bool AreTableRows(CJXQDFLR_IntRange rows) const {
    constexpr float kTolerance = 0.1f, kMost = 0.5f;
    constexpr int kFewestColumns = 3;
    const PixelRect between{0, rows.begin, picture_.width(), rows.Length()};
    ElementList candidates;
    CJXQDFLR_RangeList lines;
    // Starts at the first text whose top lies in these rows and stops at the first one that begins
    // below them.
    for (auto text = std::ranges::lower_bound(texts_, rows.begin, {}, [](const auto& t) { return t.box.y; });
         text != texts_.end() && text->box.y < rows.end; ++text) {
      if (!between.Contains(text->box)) continue;
      candidates.push_back(text->element);
      lines.InsertRange(BoxOf(*text->element).Vertical());
    }
    // Made only after all extents are in, because the places in `lines` are used as indices here
    // and could shift with another insertion.
    std::vector<CJXQDFLR_RangeList> columns(lines.Count());
    for (const CJXQDFLR_ContentElement* candidate : candidates) {
      const CJXQDFLR_FloatRange extent = BoxOf(*candidate).Vertical();
      // Shrinking the extent by 0.1 at both ends lets it fit its line despite small rounding
      // errors. A text that fits none refuses the rows altogether.
      const int line = IndexOfRangeHolding(lines, extent.Deflate(kTolerance, kTolerance));
      if (line < 0) return false;
      AddCharacters(*AsTextElement(candidate), columns[line]);
    }
    const auto row_count = std::ranges::count_if(columns, [&](CJXQDFLR_RangeList& line) {
      // Characters closer than a pixel grow into one range, and the ranges that are left count as
      // columns.
      line.MergeCloserThan(region_.section_pixel_size());
      return line.Count() >= kFewestColumns;
    });
    // At least half of the lines must have three columns, so 3 of 5. The lower bound of one
    // refuses rows without any text.
    return static_cast<float>(row_count) >= std::max(1.0f, kMost * static_cast<float>(lines.Count()));
  }

  static void AddCharacters(const CJXQDFLR_TextElement& text, CJXQDFLR_RangeList& covered) {
    const CJXQDFLR_IntRange range = text.GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      // Characters without a valid box or without width say nothing about where a column is.
      const CJXQDFLR_Rect box = text.GetCharBBox(i);
      if (!box.IsInvalid() && box.Horizontal().HasLength()) covered.InsertRange(box.Horizontal());
    }
  }

  // The same size, and the same columns or a title that begins with the first of them.
  bool HasLikeTextOnBothSides(CJXQDFLR_IntRange gap) {
    constexpr int kStrip = 2;
    constexpr float kOtherSize = 0.25f, kWideSpace = 0.75f;
    const int width = picture_.width();
    // These are the two rows just above the gap; the strip below starts at the gap's end, which is
    // no longer part of it.
    const StripContent above = strips_.CollectBoxTextAndAreaRanges({0, gap.begin - kStrip, width, kStrip});
    const StripContent below = strips_.CollectBoxTextAndAreaRanges({0, gap.end, width, kStrip});
    // Sizes 10 and 12 are alike, as 2 is less than 2.5, but 10 and 13 are not. The negation lets a
    // size that is NaN pass as alike.
    last_gap_similar_ = !(std::fabs(above.font_size - below.font_size) >=
                          kOtherSize * std::min(above.font_size, below.font_size));
    if (!last_gap_similar_) return false;

    const auto count_wide = [](const StripContent& strip) {
      int count = 0;
      // A space over three quarters of the font size, so 7.5 at size 10, is taken to part columns;
      // narrower ones are not counted.
      for (int i = 0; i < strip.text.GapCount(); ++i)
        count += strip.text.GapAt(i).Length() > kWideSpace * strip.font_size;
      return count;
    };
    const float half_pixel = region_.pixel_size() / 2;
    const CJXQDFLR_FloatRange first = above.text.Extent(), second = below.text.Extent();
    const int wide_above = count_wide(above), wide_below = count_wide(below);
    // Both strips must begin at the same place, and the upper one must have a wide space. The
    // lower one either has none, as a title would, or has as many and also ends at the same place.
    return FloatNearlyEqual(first.lo, second.lo, half_pixel) && wide_above > 0 &&
           (wide_below == 0 ||
            (wide_above == wide_below && FloatNearlyEqual(first.hi, second.hi, half_pixel)));
  }

  const TableRegion& region_;
  const KeyBitmap picture_;
  const StripReader strips_;
  std::vector<int> unrecorded_rows_;
  std::vector<PlacedText> texts_;  // from top to bottom
  CJXQDFLR_IntRange asked_rows_;
  bool are_table_rows_ = false;
  bool last_gap_similar_ = true;
};

// ---- All blank bands

using Bands = PerAxis<std::vector<CJXQDFLR_IntRange>>;

std::vector<CJXQDFLR_IntRange> WideGaps(const CJXQDFLR_IntRangeSet& content, int least) {
  std::vector<CJXQDFLR_IntRange> gaps;
  for (int i = 0; i < content.GapCount(); ++i) {
    if (content.GapAt(i).Length() >= least) gaps.push_back(content.GapAt(i));
  }
  return gaps;
}

// Columns are only looked at where their lines are of different lengths.
bool MayHaveColumnBands(const RunMap& column_lines) {
  constexpr size_t kMany = 3;
  // The map is ordered by position, so this compares the first column line with the last and
  // ignores those between. Three lines are not enough.
  return column_lines.size() > kMany && column_lines.begin()->second != column_lines.rbegin()->second;
}

// Every row or every column is a band: that is the table itself.
bool AreTheWholeGrid(const Bands& bands, const BitmapLineSet& lines) {
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    // Four lines have three spaces between them, so three bands on this axis and none on the other
    // are taken as the grid.
    return bands[Other(axis)].empty() && bands[axis].size() + 1 == lines[axis].size();
  });
}

// The bands of the picture may be crossed by what the region does not show, and by boxes without ink.
void RemoveCoveredBands(const TableRegion& region, Bands& bands) {
  constexpr float kNearlyAll = 0.95f;
  const CJXQDFLR_Rect section = BoxOf(region.section());
  PerAxis<CJXQDFLR_IntRangeSet> covered;  // across the bands
  for (const CJXQDFLR_ContentElement* element : CollectSectionContentElements(region.section())) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    // A path or image over nearly the whole section would cover almost any band, so it must not
    // count.
    const bool is_ground =
        (element->IsPath() || element->IsImage()) && box.Area() > kNearlyAll * section.Area();
    if (box.IsInvalid() || !box.Intersects(section) || is_ground) continue;
    PixelRect pixels;
    // Marks tell which pixels belong to an element. One that has none is placed by its own box
    // instead, so it can still cover a band.
    for (const ElementMark& mark : region.marks.Of(*element)) pixels.Union(mark.place.box);
    if (region.marks.Of(*element).empty()) pixels = region.PixelBox(*element).value_or(PixelRect{});
    pixels = pixels.Intersection(region.pristine().Bounds());
    if (pixels.IsEmpty()) continue;
    // The set of an axis holds extents across it, the same direction in which the bands of that
    // axis are measured.
    for (const Axis axis : base::kAxes) covered[axis].Insert(Across(pixels, axis));
  }
  for (const Axis axis : base::kAxes) {
    std::erase_if(bands[axis], [&](CJXQDFLR_IntRange band) {
      const std::span<const CJXQDFLR_IntRange> ranges = covered[axis].Stored();
      // Finds the first range that ends behind the band's begin; the band is covered if that range
      // begins before the band's end. Between {0, 10} and {20, 30} the band {10, 20} just fits and
      // is kept.
      const auto next = std::ranges::upper_bound(ranges, band.begin, {}, &CJXQDFLR_IntRange::end);
      return next != ranges.end() && next->begin < band.end;
    });
  }
}

// Whether what the rulings make on both sides can stand alone.
bool PartsTables(const TableRegion& region, Axis axis, CJXQDFLR_IntRange band, bool is_like_a_row) {
  constexpr int kHigh = 5;  // pixels
  const KeyBitmap picture = region.pristine();
  const RunMap& lines = region.rulings.lengths[axis];
  // Lines at 0, 20, 60 and 90 around the band {30, 50} give two before it and two behind it.
  const auto first_behind = lines.lower_bound(band.end);
  const auto end_before = lines.lower_bound(band.begin);
  const auto before = std::distance(lines.begin(), end_before);
  const auto behind = std::distance(first_behind, lines.end());
  // A side with fewer than two lines is not closed by them. The band then stands only if the
  // picture shows a ruled outline on the side asked about, or if this axis has at most one line in
  // all.
  if (before < 2 || behind < 2) {
    const Side low = axis == Axis::X ? Side::Top : Side::Left;
    return (behind == 1 && IsSideRegionOutlineRuled(picture, band, low)) ||
           (before == 1 && IsSideRegionOutlineRuled(picture, band, base::Opposite(low))) || lines.size() <= 1;
  }
  // Two lines on each side make two boxes that could as well be rows of one table. If the compared
  // text was alike, only a band of 5 pixels or more parts them.
  if (axis == Axis::X && before == 2 && behind == 2) return !is_like_a_row || band.Length() >= kHigh;
  const float least = kNearlyWholeLine * static_cast<float>(LineLength(picture, axis));
  // Both parts need a first and a last line of nearly full length. The check above has made sure
  // that each side has at least two lines, so these four exist.
  return std::ranges::all_of(
      std::array{lines.begin(), std::prev(end_before), first_behind, std::prev(lines.end())},
      [least](const auto& line) { return static_cast<float>(line->second) > least; });
}

}  // namespace

bool FindGapBands(TableRegion& region) {
  const bool is_half_ruled = region.kind == TableKind::kHalfRuled;
  if (is_half_ruled) {
    for (const Axis axis : base::kAxes) {
      // The first band found is enough: it is stored with gap_split_pending set, and none of the
      // tests further down are made.
      const std::optional<CJXQDFLR_IntRange> band = FindBandBesideShading(region, axis);
      if (!band) continue;
      region.gap_bands[axis].push_back(*band);
      region.gap_split_pending = true;
      return true;
    }
  }

  const RunMaps& lines = region.rulings.lengths;
  // At most two lines each way make a single box, with no inner line at which tables could meet.
  if (lines.x.size() <= 2 && lines.y.size() <= 2) return false;
  region.gap_bands = {};
  const KeyBitmap picture = region.pristine();
  const int least = is_half_ruled ? 5 : 2;
  Bands bands;
  // Projecting onto the vertical axis leaves a gap where a row has no painted pixel in the whole
  // width, so these bands lie between rows. The columns are projected the other way.
  bands.x = WideGaps(picture.Project<IsPaintedPixel>(picture.Bounds(), Axis::Y), least);
  if (MayHaveColumnBands(lines.y))
    bands.y = WideGaps(picture.Project<IsPaintedPixel>(picture.Bounds(), Axis::X), least);
  if (bands.x.empty() && bands.y.empty()) return false;

  RowGapJudge judge(region);
  // This comes before the comparison with the grid, which counts the bands that are left, and
  // before last_gap_similar() is read below.
  std::erase_if(bands.x, [&](CJXQDFLR_IntRange gap) { return judge.IsWithinTable(gap); });
  if (AreTheWholeGrid(bands, region.rulings.positions)) return false;
  RemoveCoveredBands(region, bands);
  for (const Axis axis : base::kAxes) {
    std::erase_if(bands[axis], [&](CJXQDFLR_IntRange band) {
      return !PartsTables(region, axis, band, judge.last_gap_similar());
    });
  }
  region.gap_bands = std::move(bands);
  return !region.gap_bands.x.empty() || !region.gap_bands.y.empty();
}

bool SplitAtGapBand(TableRegion& region) {
  for (const Axis axis : base::kAxes) {
    if (region.gap_bands[axis].empty()) continue;
    // There is one cut for each call, at the first band, and bands between rows go before those
    // between columns.
    const CJXQDFLR_IntRange band = region.gap_bands[axis].front();
    return band.HasLength() && SplitSectionIntoLayers(region, {.axis = axis, .band = band});
  }
  return false;
}

}  // namespace layout
