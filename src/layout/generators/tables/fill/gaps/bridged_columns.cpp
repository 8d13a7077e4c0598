/*
 * Joins columns that the body seems to part but the header holds together. Both entry points
 * reduce the body to blocks, go through the gaps between them and change `columns` in place
 * through JoinAcross. One asks HeaderOverBody whether a gap between titles backs the gap, and if
 * not, whether a title stands over it; the other looks for dates that cover it. Columns are only
 * ever merged, so the division can get coarser but not finer.
 */
#include "layout/generators/tables/fill/gaps/bridged_columns.h"

#include "layout/elements/element_access.h"
#include "layout/generators/tables/fill/gaps/dates_as_header.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/measure/element_lines.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_kinds.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// Merges at each gap of `columns` that meets `gap`. With columns 0 to 20, 30 to 50 and 60 to 80
// and a gap from 20 to 60, both blanks meet it and one column from 0 to 80 is left.
void JoinAcross(CJXQDFLR_RangeList& columns, const CJXQDFLR_FloatRange& gap) {
  for (int i = 0; i < columns.GapCount();) {
    if (columns.GapAt(i).Intersects(gap)) {
      // The index stays, because the next gap has now moved to this place.
      columns.MergeWithNext(i);
    } else {
      ++i;
    }
  }
}

// "2019", or "2019H" for a half of it.
bool IsYearLabel(std::u16string_view text) {
  return (text.size() == 4 || (text.size() == 5 && text[4] == u'H')) && IsAllNumberChars(text.substr(0, 4));
}

// Holds the titles of the header against the blocks of the body. Both lists are its own, so
// merging `columns` in the caller's loop does not shift the gap indexes that the tests below rely
// on.
class HeaderOverBody {
 public:
  HeaderOverBody(std::span<const TableGridBand> rows, const CJXQDFLR_Rect& box, const CJXQDFLR_RangeList& top,
                 const CJXQDFLR_RangeList& body, float size)
      : box_(box), size_(size), top_(WithoutGapsBelow(top, size)), body_(WithoutGapsBelow(body, 2 * size)) {
    for (const TableGridBand& row : rows) {
      // Elements are picked by height alone; LinesIn cuts them to a width later.
      std::ranges::copy_if(row.elements, std::back_inserter(header_.elements),
                           [&](const CJXQDFLR_ContentElement* element) {
                             return box.Vertical().Intersects(BoxOf(*element).Vertical());
                           });
    }
  }

  const CJXQDFLR_RangeList& body() const { return body_; }

  // A gap of the header parts the same columns.
  bool IsConfirmed(const RangeGap& gap) const {
    for (const RangeGap& title_gap : WideGapsOver(gap)) {
      // Each title must reach over the block on its own side. Without an area there are no lines
      // to compare, and the places decide alone.
      if (title_gap.before.Intersects(gap.before) && title_gap.after.Intersects(gap.after) &&
          (!box_.HasArea() || AreTitles(title_gap, Lines::kMayDiffer))) {
        return true;
      }
    }
    // It may also lie between titles that stand over the gap itself.
    return std::ranges::any_of(WideGapsOver(gap), [&](const RangeGap& title_gap) {
      return StandsOverGap(title_gap, gap) && (!box_.HasArea() || AreTitles(title_gap, Lines::kMustBeEqual));
    });
  }

  // What stands over the gap is centred on it, or is a year.
  bool IsTitleOver(const RangeGap& gap, const CJXQDFLR_RangeList& columns) const {
    constexpr float kCentred = 0.2f;
    CJXQDFLR_RangeList inside, above;
    for (const CJXQDFLR_FloatRange& column : columns) {
      // Only columns that lie wholly in the gap count. Without one there is nothing for a title to
      // stand over, and the gap stays.
      if (gap.range.Contains(column)) inside.InsertRange(column);
    }
    if (inside.IsEmpty()) return false;
    for (const CJXQDFLR_FloatRange& title : top_) {
      if (title.Intersects(inside.Extent())) above.InsertRange(title);
    }
    // Titles with a clear gap between them are several, not one that spans the gap.
    if (above.IsEmpty() || CountClearGaps(above, 0.5f * size_) > 0) return false;
    if (!box_.HasArea()) return Middle(gap.range, kCentred).ContainsValue(above.Extent().Center());

    const std::vector<TableGridBand> lines = LinesIn(gap.before.lo - size_, gap.after.hi + size_);
    // The title needs at least one line below it. The last line must fall into exactly two pieces,
    // as "Jan" and "Jul" do under "2019", and their gap must share a character's width with that
    // of the body.
    if (lines.size() != 2 && lines.size() != 3) return false;
    const CJXQDFLR_RangeList last = WithoutGapsBelow(lines.back().cross_extents, 2 * size_);
    if (last.GapCount() != 1 || gap.range.Intersection(last.GapAt(0)).Length() < size_) return false;
    const CJXQDFLR_FloatRange title = lines.front().cross_extents.Extent();
    const auto text = CollectBandTextInRange(lines.front(), title);
    // A year passes without being centred; other titles must have their centre in the middle of
    // the gap below them.
    return (text && IsYearLabel(*text)) || Middle(last.GapAt(0), kCentred).ContainsValue(title.Center());
  }

 private:
  enum class Lines : bool { kMustBeEqual, kMayDiffer };

  std::vector<TableGridBand> LinesIn(float left, float right) const {
    return BuildRowBandsInRect({&header_, 1}, {left, right, box_.bottom, box_.top}, size_);
  }

  std::vector<RangeGap> WideGapsOver(const RangeGap& gap) const {
    std::vector<RangeGap> gaps = GapsMeeting(top_, gap.range);
    std::erase_if(gaps, [&](const RangeGap& each) {
      // Where less than half a character is shared, the title gap is no evidence for this one.
      return each.range.Intersection(gap.range).Length() < 0.5f * size_;
    });
    return gaps;
  }

  // The titles on both sides have as many lines, and the left one is not the title of the right one.
  bool AreTitles(const RangeGap& gap, Lines lines) const {
    const std::vector<TableGridBand> left = LinesIn(gap.before.lo, gap.before.hi),
                                     right = LinesIn(gap.after.lo, gap.after.hi);
    // Under kMayDiffer, titles whose first lines meet in height pass with different numbers of
    // lines, such as one beside three.
    const bool side_by_side = lines == Lines::kMayDiffer && !left.empty() && !right.empty() &&
                              left.front().extent.Intersects(right.front().extent);
    if (!side_by_side && left.size() != right.size()) return false;
    // A single line wholly above the first line on the right is a heading of it, so the gap does
    // not part two titles. The first title gap is exempt.
    const bool is_over_right = gap.index > 0 && left.size() == 1 && !right.empty() &&
                               right.front().extent.hi < left.front().extent.lo;
    return !is_over_right;
  }

  // Holds if the titles beside the title gap miss the blocks beside the body gap, and the next
  // titles further out miss them too. Columns out of range count as not met, and title + 2 exists
  // because title + 1 is still a gap.
  bool StandsOverGap(const RangeGap& title_gap, const RangeGap& gap) const {
    const auto meets_column = [&](const CJXQDFLR_FloatRange& title, int column) {
      return column >= 0 && column < body_.Count() && title.Intersects(body_.At(column));
    };
    const int before = gap.index, after = gap.index + 1, title = title_gap.index;
    if (meets_column(title_gap.before, before) || meets_column(title_gap.after, after) ||
        (title > 0 && meets_column(top_.At(title - 1), before)) ||
        (title + 1 < top_.GapCount() && meets_column(top_.At(title + 2), after))) {
      return false;
    }
    // One outer block is tested as well: the third one for the first gap, else the one before the
    // left neighbour.
    return before == 0 ? !meets_column(title_gap.after, 2) : !meets_column(title_gap.before, before - 1);
  }

  const CJXQDFLR_Rect box_;
  const float size_;
  const CJXQDFLR_RangeList top_, body_;
  TableGridBand header_;  // only its elements
};

}  // namespace

void MergeColumnsAcrossUnconfirmedGaps(std::span<const TableGridBand> rows, const CJXQDFLR_Rect& box,
                                       const CJXQDFLR_RangeList& top, const CJXQDFLR_RangeList& body,
                                       CJXQDFLR_RangeList& columns, float size) {
  const HeaderOverBody header(rows, box, top, body, size);
  // `columns` may shrink in each round, so later gaps are judged by what earlier merges have left.
  for (const RangeGap& gap : Gaps(header.body())) {
    if (!header.IsConfirmed(gap) && header.IsTitleOver(gap, columns)) JoinAcross(columns, gap.range);
  }
}

void MergeColumnsAcrossCoveredGaps(std::span<const TableGridBand> rows, const CJXQDFLR_Rect& box,
                                   const CJXQDFLR_RangeList& top, const CJXQDFLR_RangeList& body,
                                   CJXQDFLR_RangeList& columns, float size) {
  if (rows.empty() || top.IsEmpty() || body.IsEmpty() || columns.IsEmpty()) return;
  const std::vector<TableGridBand> header = BuildRowBandsInRect(rows, box, size);
  const CJXQDFLR_RangeList blocks = WithoutGapsBelow(body, 2 * size);
  if (header.size() < 2 || blocks.GapCount() == 0) return;
  // A first line of dates is used as it stands; otherwise the dates are built from all header
  // lines, and without a result nothing is joined.
  const std::optional<CJXQDFLR_RangeList> dates =
      IsBandDateRow(header.front()) ? WithoutGapsBelow(header.front().cross_extents, 2 * size)
                                    : BuildColumnsFromDateRow(header, size);
  if (!dates) return;
  for (const CJXQDFLR_FloatRange& date : *dates) {
    for (const RangeGap& gap : Gaps(blocks)) {
      const float shared = date.Intersection(gap.range).Length();
      // One of three is enough. With a size of 10 and a gap of 30, a date that shares 21 passes by
      // the last test, since 10 + 21 is more than 30; a date 12 long passes by the second once it
      // shares more than 6.
      if (!date.Contains(gap.range) && !(shared > 0.5f * date.Length()) && !(size + shared > gap.Width()))
        continue;
      if (gap.range.HasLength()) JoinAcross(columns, gap.range);
      // Each date bridges at most one gap, the first that fits.
      break;
    }
  }
}

}  // namespace layout
