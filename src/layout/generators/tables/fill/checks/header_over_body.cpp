// Does a header stand over the columns of the cell below it?

#include "layout/basics/range_queries.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/checks/cell_content.h"
#include "layout/generators/tables/fill/clear_gaps.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"

namespace layout {
namespace {

// Compares the gaps between titles with the gaps in the content below, to tell whether both follow
// the same columns. Each test projects header and body from one shared content, so that a single
// character width measures them all, then closes slits in the projections below the titles and
// looks for a remaining gap under the title gaps. The plain test wants a match for every title
// gap; the ruled one counts matches and forgives a few misses. A title gap of at least this many
// characters is wide, and less free space is asked below it.
constexpr float kNarrowTitleGap = 2;  // characters

// Closes narrow gaps of a projection, but for those under a wide gap between titles.
void CloseSlits(CJXQDFLR_RangeList& columns, const CJXQDFLR_RangeList& title_gaps, float character) {
  constexpr float kSlit = 0.25f, kNarrow = 0.5f, kNearlyAll = 0.9f;
  // The first title gap that overlaps enough decides, even if a later one would be wide.
  const auto is_under_wide_gap = [&](const CJXQDFLR_FloatRange& gap) {
    const CJXQDFLR_IntRange near = RangeListIndexRangeOverlapping(title_gaps, gap);
    for (int i = near.begin; i < near.end; ++i) {
      const CJXQDFLR_FloatRange title_gap = title_gaps.At(i);
      if (FloatRangesOverlapByRatio(title_gap, gap, kNearlyAll))
        return title_gap.Length() >= kNarrowTitleGap * character;
    }
    return false;
  };
  // After a merge the index stays, because the next gap has moved to this place. The gaps are
  // taken anew in each pass, as a merge changes their neighbours.
  for (int i = 0; i < columns.GapCount();) {
    const float width = Gaps(columns).At(i).Padded(character);
    // With characters 8 wide, a padded gap below 2 is closed in any case, and one from 2 up to 4
    // only if no title gap of 16 or more lies over it.
    if (width < kSlit * character || (width < kNarrow * character && !is_under_wide_gap(columns.GapAt(i)))) {
      columns.MergeWithNext(i);
    } else {
      ++i;
    }
  }
}

Area FromHeaderToBody(const Area& header, const Area& body) {
  return header.At({header.box().x, header.box().y, header.box().width,
                    std::max(body.Span(Axis::Y).end - header.box().y, 0)});
}

// Below a narrow gap between titles, more of it must be free.
bool SharesEnough(const CJXQDFLR_FloatRange& title_gap, const CJXQDFLR_FloatRange& gap, float character) {
  // With characters 8 wide, a title gap of 20 needs more than 2 shared, and one of 10 needs more
  // than 4.
  const float least = title_gap.Length() >= kNarrowTitleGap * character ? 0.25f : 0.5f;
  return gap.Intersection(title_gap).Length() > least * character;
}

bool HasGapUnder(const CJXQDFLR_RangeList& columns, const CJXQDFLR_FloatRange& title_gap, float character) {
  return std::ranges::any_of(GapsMeeting(columns, title_gap), [&](const RangeGap& gap) {
    return SharesEnough(title_gap, gap.range, character);
  });
}

}  // namespace

bool DoesHeaderRowMatchBody(const Area& header, const Area& body) {
  if (header.Span(Axis::Y).end != body.box().y || header.Height() > kOneLine ||
      header.Lines(kRowLines).size() != 2) {
    return false;
  }
  const std::optional<CJXQDFLR_Rect> header_page = header.PageBox(), body_page = body.PageBox();
  if (!header_page || !body_page) return false;
  CellContent content(FromHeaderToBody(header, body));
  const CJXQDFLR_RangeList titles = content.ColumnsIn(*header_page);
  CJXQDFLR_RangeList columns = content.ColumnsIn(*body_page);
  const std::optional<float> character = content.CharacterWidth();
  if (titles.Count() < 2 || columns.Count() < 2 || !character) return false;

  const CJXQDFLR_RangeList title_gaps = ClearGaps(titles, *character);
  if (title_gaps.Count() < 2) return false;
  CloseSlits(columns, title_gaps, *character);
  // Closing slits may have left a single column, so the count is tested again. A shared part
  // between a quarter and half a character is enough only when the body's gap lies wholly within
  // the title gap.
  return columns.Count() >= 2 && std::ranges::all_of(title_gaps, [&](const CJXQDFLR_FloatRange& title_gap) {
           return std::ranges::any_of(GapsMeeting(columns, title_gap), [&](const RangeGap& gap) {
             const float shared = title_gap.Intersection(gap.range).Length();
             return shared > 0.5f * *character ||
                    (shared > 0.25f * *character && title_gap.Contains(gap.range));
           });
         });
}

bool DoesRuledHeaderMatchBody(const Area& header, const Area& body) {
  constexpr float kLeastSpread = 0.33f;
  const std::vector<int>& rows = header.Lines(kRowLines);
  if (rows.size() < 3 || rows[1] - rows[0] > kLowHeader) return false;
  // The first row holds the titles. What remains of the header below its first inner line is
  // tested as a body of its own.
  const std::optional<CJXQDFLR_Rect> titles_page = header.Part(Axis::Y, {rows[0], rows[1]}).PageBox(),
                                     rest_page =
                                         header.Part(Axis::Y, {rows[1], header.Span(Axis::Y).end}).PageBox(),
                                     body_page = body.PageBox();
  if (!titles_page || !rest_page || !body_page) return false;
  CellContent content(FromHeaderToBody(header, body));
  const CJXQDFLR_RangeList titles = content.ColumnsIn(*titles_page);
  CJXQDFLR_RangeList rest = content.ColumnsIn(*rest_page), columns = content.ColumnsIn(*body_page);
  const std::optional<float> character = content.CharacterWidth();
  if (titles.Count() < 2 || rest.Count() < 2 || columns.Count() < 2 || !character ||
      columns.Extent().Length() < kLeastSpread * rest.Extent().Length()) {
    return false;
  }

  const CJXQDFLR_RangeList title_gaps = ClearGaps(titles, *character);
  if (title_gaps.Count() < 2) return false;
  CloseSlits(columns, title_gaps, *character);
  CloseSlits(rest, title_gaps, *character);
  if (columns.Count() < 2 || rest.Count() < 2) return false;
  // A gap in the union is free in the rest of the header and in the body alike. Joining them can
  // narrow gaps to slits, so these are closed once more.
  CJXQDFLR_RangeList both = rest;
  both.AddAll(columns);
  CloseSlits(both, title_gaps, *character);
  if (both.Count() < 2) return false;

  int in_rest = 0, in_both = 0, in_columns = 0;
  for (const CJXQDFLR_FloatRange& title_gap : title_gaps) {
    if (!HasGapUnder(rest, title_gap, *character)) continue;
    ++in_rest;
    if (!HasGapUnder(both, title_gap, *character)) continue;
    ++in_both;
    // The part of the body's gap under the titles must also meet a gap of the union, or the body
    // would be free at one place and the header's rest at another.
    in_columns += std::ranges::any_of(GapsMeeting(columns, title_gap), [&](const RangeGap& gap) {
      const CJXQDFLR_FloatRange shared = gap.range.Intersection(title_gap);
      return SharesEnough(title_gap, gap.range, *character) &&
             std::ranges::any_of(GapsMeeting(both, shared), [&](const RangeGap& common) {
               return SharesEnough(title_gap, common.range, *character);
             });
    });
  }
  // Of three or more title gaps one may fail in the rest of the header; of two, none.
  const int least = title_gaps.Count() >= 3 ? title_gaps.Count() - 1 : title_gaps.Count();
  // If 4 gaps are free in both, 2 found in the body are enough; if 2 are, both must be found. Zero
  // never passes.
  return in_rest >= least && in_columns > 0 && in_columns >= (in_both > 2 ? in_both - 2 : in_both);
}

}  // namespace layout
