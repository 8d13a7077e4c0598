// The columns of a strip have a say in its rows: before they are sought, and once they are found.

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/gaps/column_agreement.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/rows/strip_rows.h"

namespace layout {
namespace {

// The overlap is measured against the shorter range, so a low label still matches a tall line: for
// lengths of 4 and 10, anything above 3 will do.
bool ShareMostOfLine(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  return a.Intersection(b).Length() > 0.75f * std::min(a.Length(), b.Length());
}

// How the lines between rows suit one column.
struct ColumnVote {
  // The default is a vote against, which is what a column with fewer than two texts casts.
  bool is_against = true;
  bool is_centred = false;  // its content lies around the middle of the lines
  bool is_strong = false;
};

// `places` must not be empty and must be sorted upwards, because its ends are taken as the lowest
// and the highest line.
ColumnVote Vote(const CJXQDFLR_RangeList& texts, std::span<const float> places, int fitting,
                bool only_first_fits) {
  const auto count = static_cast<float>(places.size()), fits = static_cast<float>(fitting);
  ColumnVote vote;
  vote.is_against = fitting == 0 || fitting < static_cast<int>(places.size()) / 2 ||
                    (only_first_fits && places.size() == 2);
  const bool nearly_all = fits > 0.9f * count;
  const float middle = texts.Extent().Center(), lowest = places.front(), highest = places.back();
  // The content's middle must lie in the middle fifth: for lines from 100 to 200, between 140 and
  // 160.
  vote.is_centred = nearly_all || (fits > 0.5f * count && middle > 0.6f * lowest + 0.4f * highest &&
                                   middle < 0.4f * lowest + 0.6f * highest);
  vote.is_strong = nearly_all || fitting > 10;
  return vote;
}

bool AreColumnsInFavour(const Fill& fill, const Area& strip, std::span<const ColumnVote> votes,
                        size_t columns) {
  const CJXQDFLR_IntRange header = fill.whole_header;
  if (header.HasLength() && std::abs(strip.box().y - header.end) <= 1 && votes.front().is_centred)
    return true;
  const auto count_centred = [&](size_t first) {
    return static_cast<size_t>(std::ranges::count_if(votes.first(first), &ColumnVote::is_centred));
  };
  // Both shares round up. Of 7 columns, either the first 3 must all be centred or any 3 of the
  // first 4. With 2 or 3 columns the first one is enough.
  const size_t third = (votes.size() + 2) / 3, half = (votes.size() + 1) / 2;
  if (count_centred(third) == third) return true;
  if (votes.size() >= 5 && count_centred(half) + 1 >= half) return true;
  const auto count = [&](bool ColumnVote::*what) {
    return static_cast<size_t>(std::ranges::count_if(votes, what));
  };
  // More than three quarters must be strong, so of 4 columns all 4.
  if (votes.front().is_centred && ((votes.size() > 1 && votes[1].is_centred) || votes.back().is_centred) &&
      4 * count(&ColumnVote::is_strong) > 3 * columns) {
    return true;
  }
  return 2 * count(&ColumnVote::is_against) <= columns;
}

}  // namespace

// Without a value, BuildStripRowSeparators gives the strip up. Otherwise `have_all_rows` makes it
// skip the blocks of the columns, and `has_finer_first` makes it try the sub-table and spares the
// lines the final vote.
std::optional<ColumnHints> AssessStripColumns(const StripRows& rows) {
  const CJXQDFLR_RangeList& lines = rows.lines;
  const std::vector<Area> columns = rows.strip.Columns();
  if (lines.Count() < 2 || columns.empty()) return std::nullopt;

  ColumnHints hints;
  std::vector<CJXQDFLR_RangeList> spans;
  std::vector<bool> are_complete;
  for (const Area& column : columns) {
    spans.push_back(UniteExtents(column.ContentRows(), &TableGridBand::along_extents));
    are_complete.push_back(static_cast<int>(column.ContentRows().size()) == lines.Count());
  }
  const TextRows& labels = columns.front().ContentRows();
  hints.have_all_rows =
      are_complete.front() && (AreBandsAlignedAtTableEdge(labels, TextEnd::kStart, InnerGaps::kAllowed) ||
                               AreBandsAlignedAtTableEdge(labels, TextEnd::kEnd, InnerGaps::kAllowed));
  const CJXQDFLR_RangeList& first = spans.front();
  if (first.IsEmpty()) return hints;

  // Ranges run from bottom to top, so that the back is the top line.
  const bool meet_at_top = ShareMostOfLine(first.Back(), lines.Back()),
             meet_at_bottom = ShareMostOfLine(first.Front(), lines.Front());
  if (first.Count() == 1) {
    // A label in the middle of its row.
    const bool is_one_row = columns.size() == 1 ||
                            Middle(lines.Extent(), 0.2f).ContainsValue(first.Front().Center()) ||
                            !(meet_at_top || meet_at_bottom);
    return is_one_row ? std::nullopt : std::optional(hints);
  }
  if (lines.Count() == 2) {
    const TextRows& texts = rows.strip.ContentRows();
    if (texts.size() != 2) return std::nullopt;
    const bool are_aligned = AreListsAlignedPerStrip(rows.strip, texts[0].cross_extents,
                                                     texts[1].cross_extents, rows.character.width);
    return ColumnHints{are_aligned, are_aligned};
  }
  if (columns.size() < 2) return hints;
  // With several columns this replaces the first estimate, and the later tests can only turn it
  // from false to true.
  hints.have_all_rows = RowsFollowFirstRowDivision(lines, spans, are_complete);
  if (!meet_at_top) return hints;
  hints.has_finer_first = RowsShareDivisionAfterMerge(spans, are_complete, rows.character.width);
  if (!hints.have_all_rows) hints.have_all_rows = RowsMatchFirstAndLastRowColumns(lines, spans);
  if (!hints.have_all_rows && hints.has_finer_first)
    hints.have_all_rows = InnerRowsUnionMatchesDivision(lines, spans);
  return hints;
}

bool AcceptStripRowSeparators(const Fill& fill, const Area& strip, std::span<const float> places) {
  if (places.empty()) return false;
  const std::vector<Area> columns = strip.Columns();
  if (columns.size() < 2) return true;
  std::vector<ColumnVote> votes;
  for (const Area& column : columns) {
    if (!column.PageBox()) return false;
    const CJXQDFLR_RangeList& texts = column.Content(Axis::Y);
    if (texts.Count() < 2) {
      votes.push_back({});
      continue;
    }
    int fitting = 0, last_gap = -1;  // each gap takes one line
    bool first_fits = false;
    for (const float& place : places) {
      // A negative index is no fit. As the places are sorted, lines in the same gap follow each
      // other, and the last index is enough to spot them.
      const int gap = RangeListIndexAt(texts, place);
      if (gap < 0 || gap == last_gap) continue;
      last_gap = gap;
      ++fitting;
      // This compares addresses, so the loop has to go over references and not copies.
      first_fits |= &place == &places.front();
    }
    // Only the first column can end the vote early: if 4 or more lines all fit it, the others are
    // not asked.
    if (votes.empty() && fitting == static_cast<int>(places.size()) && fitting >= 4) return true;
    votes.push_back(Vote(texts, places, fitting, first_fits && fitting == 1));
  }
  return AreColumnsInFavour(fill, strip, votes, columns.size());
}

}  // namespace layout
