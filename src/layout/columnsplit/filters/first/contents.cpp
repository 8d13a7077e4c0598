// The entries of a printed table of contents, and their page numbers, stand in columns of their own.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/context/continuous_column.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

// IsFound has to run first: it decides whether the run is a contents list and notes how far the
// entries reach and whether there is just one. IsGapInEntries then judges each gap by these notes
// and by the lines gathered at construction.
class ContentsPage {
 public:
  // The members are initialised in the order of their declaration, and each uses those before it:
  // rows_ needs run_, and lines_ needs region_ and rows_. Moving a declaration would read a member
  // before it is set.
  explicit ContentsPage(const GapRun& run)
      : run_(run),
        region_(run.Region()),
        rows_(GetBlocksSpan(run.Blocks())),
        lines_(CollectLinesOverlappingSpan(region_, rows_)) {}

  bool IsFound() {
    const int columns = run_.Ranges().Count();
    // The count is tested first because the index of the last gap follows from it: two columns
    // give gap 0, three give gap 1. The test for lines also guards the later use of
    // lines_.front().
    if ((columns != 2 && columns != 3) || lines_.empty() ||
        (!IsContentsRegion() && !IsContentsAcrossLastGap(run_.Ranges().GapAt(columns - 2)))) {
      return false;
    }
    for (const ColumnTextLine& line : lines_) {
      if (!IsContentsLine(region_, line)) continue;
      entries_.Union(line.cross_extent);
      // Set at the first entry and dropped at the second, so it stays null both for no entry and
      // for several.
      only_entry_ = ++entry_count_ == 1 ? &line : nullptr;
    }
    return entries_.IsValid();
  }

  // True closes the gap. The gap must lie within the reach of the entries and have matching lines
  // on both sides; after that, true is the usual answer, and the exceptions below keep it open.
  bool IsGapInEntries(const Gap& gap) {
    const bool is_full = run_.edition() == Edition::Full;
    const ColumnBlock &a = gap.Before(), &b = gap.After();
    const CJXQDFLR_FloatRange range = gap.Range();
    // The full edition asks for less agreement between the blocks, 0.5 instead of 0.6, and also
    // accepts rows that share their baselines across the gap.
    if (!entries_.Contains(range) ||
        (!AreBlocksLineAligned(a, b, is_full ? 0.5f : 0.6f,
                               {.allow_unmatched = true, .profile = Profile::kMainText}) &&
         !(is_full && AreRowsBaselineAlignedAcrossGap(region_, rows_, range)))) {
      return false;
    }
    // A lone entry with leaders between two columns proves little. The gap stays open unless the
    // lines of the right block match those of the left, now asked in the other direction, or the
    // entry was written on across the gap.
    if (is_full && only_entry_ && run_.Ranges().Count() == 2 && only_entry_->contents.leaders &&
        only_entry_->cross_extent.Contains(range) &&
        !AreBlocksLineAligned(b, a, 0.6f, {.allow_unmatched = true}) &&
        !IsRObjSucInlineGapOver(region_, *only_entry_, range)) {
      return false;
    }
    // With no text on one side, or something standing in the gap, there cannot be two lists to
    // keep apart, so the halves of the lines are not examined.
    if (IsWithoutText(a) || IsWithoutText(b) || !IsGapCleanAcrossLines(region_, rows_, range)) {
      return true;
    }
    // Entries side by side.
    return std::ranges::none_of(lines_, [&](const ColumnTextLine& line) {
      // One line whose halves are both contents lines is enough to keep the gap open. The full
      // edition tries every line across the gap, the other only those that are contents lines as a
      // whole.
      return line.cross_extent.Contains(range) && (is_full || IsContentsLine(region_, line)) &&
             AreLineHalvesContentsLines(region_, line, range);
    });
  }

 private:
  // Most lines that cross the gap have leaders, and the others are written through.
  bool IsContentsAcrossLastGap(const CJXQDFLR_FloatRange& gap) {
    int across = 0, with_leaders = 0, written_on = 0;
    for (const ColumnTextLine& line : lines_) {
      // Only lines that do not reach across the gap are asked whether they were written on.
      if (line.cross_extent.Contains(gap)) {
        ++across;
        with_leaders += IsContentsLine(region_, line) && line.contents.leaders;
      } else {
        written_on += LineHasRObjSucInlineGap(region_, line);
      }
    }
    // Of 10 lines, 7 across with 4 leaders and 2 written on pass: 4 > 3.5 and 9 > 8. With no line
    // across, 0 > 0 fails.
    return with_leaders > 0.5f * across && across + written_on > 0.8f * lines_.size();
  }

  bool IsContentsRegion() {
    if (!PassesContentsRegionChecks()) return false;
    int entries = 0, numbers_first = 0, numbers_last = 0;
    for (const ColumnTextLine& line : lines_) {
      if (!IsContentsLine(region_, line)) continue;
      ++entries;
      // A line with a number at both ends counts in both sums.
      numbers_first += line.contents.number_first;
      numbers_last += line.contents.number_last;
    }
    // Rounded down: 5 entries need 3 numbers at one end. A single entry needs none, as 0.75
    // becomes 0.
    const int most = static_cast<int>(0.75f * entries);
    if ((numbers_first < most && numbers_last < most) || entries < 0.5f * lines_.size()) return false;
    // Numbers in front may also be the serial numbers of an ordinary table, so only then is the
    // heading looked at.
    return numbers_first < most || !IsNumberedTable();
  }

  // Its first column is headed "No".
  bool IsNumberedTable() {
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(region_, lines_.front());
    return IsSerialNumberHeader(CollectLineItemsInSpan(lines_.front(), phrases.At(0))) &&
           ReadTableRows(region_, lines_).share >= 0.66f;
  }

  // A part of a page is a contents list only if the section around it was cut at one, or if it fills most of
  // the page's width and has no column beside it.
  bool PassesContentsRegionChecks() {
    // The checks below concern only a region that is a continuous column; any other passes at
    // once.
    if (!IsContinuousColumnRegion(region_)) return true;
    // If items of the region's own lines still stand at different heights, the cut says nothing
    // about entries, and only width and neighbours decide.
    if (std::ranges::none_of(lines_, HasMisalignedLineItems)) {
      const CJXQDFLR_FloatRange cut = ColumnContextAxisExtent(region_, Axis::X);
      if (cut.IsValid() &&
          (HasContentsLinesInParentLine(cut) || HasContentsLinesOverParentGraphicRows(cut))) {
        return true;
      }
    }
    constexpr float kUsualWidth = 350.4f;  // points
    // Turned into the frame of the region, so that both widths are measured along the lines.
    const CJXQDFLR_Rect page = region_.frame.Turn(GetContextPageRect(region_));
    if (!page.HasArea()) return false;
    const float width = page.Width();
    // A page 600 wide needs min(480, 350.4) = 350.4, one 800 wide needs 400, and one 400 wide
    // needs 320.
    return region_.box.Width() >= std::min(0.8f * width, std::max(0.5f * width, kUsualWidth)) &&
           !IsSiblingColumnAligned(layout::Neighbour::kPrevious) &&
           !IsSiblingColumnAligned(layout::Neighbour::kNext);
  }

  // Only the direct owner is asked. Null when it has no context or is turned otherwise, since its
  // lines could not be compared with the region's; the callers take that as no.
  const ColumnContext* Parent() const {
    const ColumnContext* parent = LookupColumnContext(region_.region.GetOwner());
    return parent && parent->frame.orientation() == region_.frame.orientation() ? parent : nullptr;
  }

  // `cut` is where the parent was cut. There one of its lines holds entries that stand in several rows.
  bool HasContentsLinesInParentLine(const CJXQDFLR_FloatRange& cut) {
    const ColumnContext* parent = Parent();
    return parent && std::ranges::any_of(parent->lines, [&](const ColumnTextLine& whole) {
             if (!whole.cross_extent.Contains(cut) || !HasMisalignedLineItems(whole)) return false;
             const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(region_, whole.extent);
             // The test for empty is needed, since zero entries among zero lines would also be
             // equal. A single line is weak evidence, so the parent's items must then show the
             // split at the cut.
             return !lines.empty() && CountNumberedEntries(lines) == std::ssize(lines) &&
                    (lines.size() > 1 || AreParentLineItemsSplitAt(whole, cut));
           });
  }

  bool IsNumberedEntry(const ColumnTextLine& line) {
    return IsContentsLine(region_, line) && (line.contents.number_first || line.contents.number_last);
  }
  int CountNumberedEntries(std::span<const ColumnTextLine> lines) {
    return std::ranges::count_if(lines, [&](const ColumnTextLine& line) { return IsNumberedEntry(line); });
  }

  // Whether the items of the line stand at one height on each side of the cut, and at two across it.
  static bool AreParentLineItemsSplitAt(const ColumnTextLine& line, const CJXQDFLR_FloatRange& cut) {
    // With a character width of 6 and size 10 this is min(2.1, 2) = 2; it never falls below 1.
    const float tolerance = std::max(1.0f, std::min(0.35f * line.char_width, 0.2f * line.font_size));
    for (size_t i = 1; i < line.items.size(); ++i) {
      const LineItem &left = line.items[i - 1], &right = line.items[i];
      if (left.profile.Count() != 1 || right.profile.Count() != 1) return false;
      const CJXQDFLR_FloatRange a = left.profile.At(0), b = right.profile.At(0);
      // The cut belongs to this pair if it starts before the right item does and ends after the
      // left item starts. With items starting at 10, 50 and 90, a cut from 30 to 40 belongs to the
      // first pair only.
      const bool is_cut = cut.lo <= right.extent.lo - kEpsilon && cut.hi >= left.extent.lo + kEpsilon;
      const bool start_alike = RangesWithinDistance(a, b, tolerance, Align::Starts);
      const auto correspond = [&](float ratio) {
        return RangeListsCorrespond(left.profile, right.profile, Counts::kMustBeEqual, ratio,
                                    Unmatched::kRefused);
      };
      // At the cut, any sign of a common height refuses the line. Elsewhere both the starts and
      // the rows have to agree.
      if (is_cut ? a.Contains(b) || b.Contains(a) || start_alike || correspond(0.55f)
                 : !start_alike || !correspond(0.75f)) {
        return false;
      }
    }
    return true;
  }

  // Before the cut the parent has nothing but frames or shades, each with several entries beside it.
  bool HasContentsLinesOverParentGraphicRows(const CJXQDFLR_FloatRange& cut) {
    const ColumnContext* parent = Parent();
    if (!parent) return false;
    const ColumnStrips& columns = GapContextStrips(*parent, Axis::X);
    const int gap = columns.FindGap(cut);
    // Where the cut falls in a gap of the parent's columns, the whole gap is used instead of the
    // cut.
    const CJXQDFLR_FloatRange probe = gap < 0 ? cut : columns.ranges.At(gap);
    CJXQDFLR_RangeList frames;
    for (const ColumnBlock& column : columns.Over(probe, Touching::DoesNotCount)) {
      // A single column with text ends the check.
      if (!IsWithoutText(column)) return false;
      frames.AddAll(UniteRangeLists(column.graphic_profile, column.line_profile));
    }
    // The frames together must fill at least half the parent's height. One of them with two
    // numbered entries in its rows is then enough.
    return frames.TotalLength() >= 0.5f * parent->box.Height() &&
           std::ranges::any_of(frames, [&](const CJXQDFLR_FloatRange& frame) {
             return CountNumberedEntries(CollectLinesOverlappingSpan(region_, frame)) >= 2;
           });
  }

  bool IsSiblingColumnAligned(layout::Neighbour which) {
    const CJXQDFLR_StructureElement* sibling = FindAdjacentColumnSection(region_.region, which);
    if (!sibling) return false;
    const CJXQDFLR_FloatRange own = region_.box.Vertical(),
                              other = region_.frame.Turn(sibling->GetBBox()).Vertical();
    const CJXQDFLR_FloatRange common = own.Intersection(other);
    // A neighbour must share at least half of the longer height and start or end level with the
    // region. Heights 0 to 100 and 0 to 40 share only 40 of the 50 needed.
    return common.HasLength() && common.Length() >= 0.5f * std::max(own.Length(), other.Length()) &&
           RangesWithinDistance(own, other, GetContextMinUnit(region_), Align::StartsOrEnds);
  }

  // The run is held by reference, so the page must not outlive it.
  const GapRun& run_;
  const ColumnContext& region_;
  const CJXQDFLR_FloatRange rows_;  // that all blocks cover
  const std::span<const ColumnTextLine> lines_;

  CJXQDFLR_FloatRange entries_;  // how far they reach along the lines
  int entry_count_ = 0;
  // Points into lines_.
  const ColumnTextLine* only_entry_ = nullptr;
};

}  // namespace

void CJXQDFLR_CatalogGapFilter(GapRun& run) {
  ContentsPage page(run);
  // The search comes first because the test of each gap reads the entries that it gathers. If it
  // fails, this filter closes nothing.
  if (page.IsFound()) run.CloseIf([&](const Gap& gap) { return page.IsGapInEntries(gap); });
}

}  // namespace layout::ColumnSplit
