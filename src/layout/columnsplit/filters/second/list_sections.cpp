// Items of a list whose labels stand in a column of their own, with the lines that go on below them:
//
//   1.   The first item, which takes
//        more than one line
//   2.   The second item

#include <algorithm>
#include <array>
#include <optional>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/grids/grid_layouts.h"

namespace layout::ColumnSplit {
namespace {

using Range = CJXQDFLR_FloatRange;

// What the parts of a list cover along the lines.
struct ListColumns {
  Range labels, texts;
  Range indented;  // where the text of a line begins that is indented further; may be null
};

// Compares where the two begin, so a short last line of an item still fits its column.
bool BeginsAt(const Range& text, const Range& column, float tolerance) {
  return RangesWithinDistance(text, column, tolerance, Align::Starts);
}

// Tries each band as the head of a list. A head gives the columns of labels and texts, and from
// there the section grows both ways over the bands that fit these columns.
class ListSections {
 public:
  explicit ListSections(const ColumnContext& context)
      : context_(context), bands_(GapContextStrips(context, Axis::Y)), unit_(GetContextMinUnit(context)) {}

  struct Section {
    Range extent;  // across the lines
    ListColumns columns;
  };

  std::vector<Section> Find() {
    std::vector<Section> sections;
    CJXQDFLR_RangeList found;
    for (int i = 0; i < bands_.Count(); ++i) {
      // Bands inside a section already found are passed over, or its second item would start a
      // section again.
      if (found.ContainsRange(bands_.items[i].extent)) continue;
      const std::optional<ListColumns> columns = ReadListHead(i);
      const Range extent = columns ? ExtentOfSection(i, *columns) : Range{};
      // The extent stays empty if no other band belongs to the head, so a section holds at least
      // two bands.
      if (!extent.HasLength()) continue;
      sections.push_back({extent, *columns});
      found.InsertRange(extent);
    }
    return sections;
  }

 private:
  // In a box 400 wide with a unit of 10 labels may take 100; in a box 150 wide the five units win,
  // which gives 50.
  float MostLabelWidth() const { return std::max(0.25f * context_.box.Width(), 5 * unit_); }
  float WordGapWidth() const { return GetScaledGapTolerance(unit_, GapTolerance::kWide); }

  // The band must have labels, set off by a blank, and the bands around it must keep to its columns.
  std::optional<ListColumns> ReadListHead(int head) {
    const ColumnBlock& block = bands_.items[head];
    Range labels;
    for (const RangeGap& gap : Gaps(block.profile)) {
      // Later gaps overwrite earlier ones, so the labels reach up to the last blank that is wider
      // than half a unit.
      if (gap.Width() > 0.5f * unit_) labels = {block.cross_extent.lo, gap.range.lo};
    }
    if (!(labels.Length() >= 0.8f * unit_) || labels.Length() > MostLabelWidth()) return {};
    Range indented;
    // The bands after the head are tried first, those before it only if that fails.
    for (const int step : {1, -1}) {
      if (const auto columns = ReadColumns(head, step, labels, indented)) return columns;
    }
    return {};
  }

  // Up to the first band that is not indented past the labels.
  std::optional<ListColumns> ReadColumns(int head, int step, const Range& labels, Range& indented) {
    CJXQDFLR_RangeList covered = bands_.items[head].profile;
    int last = head + step;
    for (; last >= 0 && last < bands_.Count(); last += step) {
      // The band that ends the walk is added as well: it starts in the column of labels, so it is
      // likely to show the next label and must agree with the columns too.
      covered.AddAll(bands_.items[last].profile);
      if (bands_.items[last].cross_extent.lo < labels.hi) break;
    }
    // With the blanks between words closed, what is left should be the columns: labels in front,
    // texts at the back.
    covered = WithoutGapsBelow(covered, WordGapWidth());
    const Range texts = covered.Back();
    // If last is the direct neighbour, no indented line follows the head in this direction, and
    // nothing shows that the texts have a column of their own. The texts must also take up most of
    // the width: at least 165 of 300.
    if (covered.Count() < 2 || last == head + step || !covered.Front().Contains(labels) ||
        covered.Front().Length() > MostLabelWidth() ||
        texts.Length() < std::max(5 * unit_, 0.55f * covered.Extent().Length())) {
      return {};
    }
    // Runs from the head to last, both included. Last may be one step outside the bands, hence the
    // checks of the index.
    for (int i = head; i != last + step && i >= 0 && i < bands_.Count(); i += step) {
      if (i != head && i != last &&
          RangesOverlap(bands_.items[i].cross_extent, labels, Touching::DoesNotCount)) {
        return {};
      }
      if (!KeepsToColumns(i, i == head ? i : i - step, texts, indented)) return {};
    }
    return ListColumns{covered.Front(), texts, indented};
  }

  bool KeepsToColumns(int index, int previous, const Range& texts, Range& indented) {
    // The tolerance is 4.8 for a unit of 8, 6 for 10 and 9 for 30.
    const float tolerance = std::min(0.6f * unit_, std::max(0.3f * unit_, 6.0f));
    const ColumnBlock& band = bands_.items[index];
    const Range text = RangeListSpanOverlapping(band.profile, texts);
    if (BeginsAt(text, texts, tolerance)) return true;
    // The first line that is indented by 1.2 to 2.5 units sets the second column, and the lines
    // after it are measured against that one.
    if (indented.IsNull() && GapWithinRange(text, texts, {1.2f * unit_, 2.5f * unit_}, Margin::Lower)) {
      indented = {text.lo, texts.hi};
    }
    // A line that begins elsewhere, say a centred one, may still pass if it lies within the texts
    // and can be joined to the band before it.
    return BeginsAt(text, indented, tolerance) ||
           (texts.Contains(band.cross_extent) &&
            AreBlockPartsJoinableInSpan(context_, bands_.items[previous], band, text));
  }

  Range ExtentOfSection(int head, const ListColumns& columns) {
    const float tolerance = std::min(0.6f * unit_, std::max(0.3f * unit_, 8.0f));
    const ColumnBlock& first = bands_.items[head];
    Range extent;
    // Each direction ends at its own first break, so a stop below the head does not keep the
    // section from growing above it.
    for (const int step : {1, -1}) {
      for (int i = head + step; i >= 0 && i < bands_.Count(); i += step) {
        const ColumnBlock& band = bands_.items[i];
        // Gap i lies between bands i and i + 1. Going forward the gap just crossed is i - 1, going
        // back it is i.
        if (IsEndOfSection(bands_.ranges.GapAt(step > 0 ? i - 1 : i), first, band)) break;
        const Range text =
            RangeListSpanOverlapping(WithoutGapsBelow(band.profile, WordGapWidth()), columns.texts);
        bool belongs =
            BeginsAt(text, columns.texts, tolerance) || BeginsAt(text, columns.indented, tolerance);
        if (!belongs) {
          if (!columns.texts.Contains(band.cross_extent)) break;
          const ColumnBlock& before = context_.edition() == Edition::Lite ? bands_.items[i - step] : first;
          belongs = AreBlockPartsJoinableInSpan(context_, before, band, band.cross_extent);
        }
        // The union runs from the head to this band. A band in between that did not belong, but
        // did not end the walk either, is thereby taken in.
        if (belongs) extent.Union(first.extent.United(band.extent));
      }
    }
    return extent;
  }

  // A wide gap that stands out, or behind which the lines are built otherwise.
  bool IsEndOfSection(const Range& gap, const ColumnBlock& first, const ColumnBlock& band) {
    // Width alone does not end a section: the gap must also stand out from its neighbours, or the
    // alignment of the parts must change behind it.
    return gap.Length() > 1.5f * GetWideGapThreshold(context_) &&
           (TestSpanAgainstBlockProfile(context_, Axis::Y, gap, GapSides::kBoth, 1.5f, /*fallback=*/false) ||
            SubBlocksLineAligned(context_, band, 0.75f) != SubBlocksLineAligned(context_, first, 0.75f));
  }

  const ColumnContext& context_;
  const ColumnStrips& bands_;
  const float unit_;
};

// Whether the texts stand behind the last gutter of these bands, and the labels before it. In a table the
// columns of values follow.
bool HasListColumns(const ColumnContext& context, const Range& rows,
                    const std::vector<ListSections::Section>& sections) {
  Range labels, texts;
  for (const ListSections::Section& section : sections) {
    if (!RangesOverlap(section.extent, rows)) continue;
    labels.Union(section.columns.labels);
    texts.Union(section.columns.texts);
  }
  // Sections in the same rows may disagree. If the labels of one reach into the texts of another,
  // there are no common columns.
  if (!labels.IsValid() || !texts.IsValid() || RangesOverlap(labels, texts)) return false;
  const std::span<const ColumnBlock> bands = CollectBlocksOverlapping(context, rows, Axis::Y);
  const CJXQDFLR_RangeList gutters = MergeBlocksRangesInto(context, bands);
  if (gutters.IsEmpty()) return false;
  // With a last gutter at 40 to 50 and bands that end at 300, texts from 50 to 290 pass. A further
  // gutter at 200 to 210 leaves 210 to 300, and the same texts fail.
  const Range behind{gutters.Back().hi, GetBlocksSpan(bands).hi};
  return behind.IsValid() && !RangesOverlap(behind, labels) && behind.Contains(texts);
}

}  // namespace

void CJXQDFLR_ListSection_SOFilter(GapRun& run) {
  const ColumnContext& context = run.Region();
  const std::vector<ListSections::Section> sections = ListSections(context).Find();
  if (sections.empty()) return;
  CJXQDFLR_RangeList rows = run.Ranges(), lists;
  // Sections join the bands they span into one row, so the columns are tested over the whole list
  // at once.
  for (const ListSections::Section& section : sections) rows.InsertRange(section.extent);
  for (const Range& range : rows) {
    if (HasListColumns(context, range, sections)) lists.InsertRange(range);
  }
  constexpr Editions kKnowsGrids = kFullOnly;
  run.CloseIf([&](const Gap& gap) {
    // In the editions that know grids, a gap of a grid stays open even inside a list.
    return lists.ContainsRange(gap.Range()) &&
           !(kKnowsGrids[run.edition()] && IsGridLayoutGap(context, gap.Range()));
  });
}

}  // namespace layout::ColumnSplit
