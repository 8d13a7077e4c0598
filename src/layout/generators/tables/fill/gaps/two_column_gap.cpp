/*
 * Finds the gap between two columns when the lines laid over each other leave none that is clearly
 * wide. Both searches start from that union and give up when it shows clear gaps. One then takes
 * the gap from the divided lines and tolerates a few that run across it; the other takes the room
 * the header leaves and lets the lines vote on it. For a gap under half a character both also look
 * at the text on its two sides, in the lines that do not settle the matter.
 */
#include "layout/generators/tables/fill/gaps/two_column_gap.h"

#include "base/text/unicode_classes.h"
#include "layout/basics/typical_size.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

using Gap = CJXQDFLR_FloatRange;

constexpr float kClearGap = 1.5f, kHalf = 0.5f;  // in characters

// All lines together, when they show no clear gap.
struct UnclearColumns {
  CJXQDFLR_RangeList all;
  float character;  // its width

  // Both need a list that is not empty, which FindUnclearColumns ensures.
  CJXQDFLR_FloatRange Before(float x) const { return {all.LeadingEdgeAt(0), x}; }
  CJXQDFLR_FloatRange After(float x) const { return {x, all.TrailingEdgeAt(all.Count() - 1)}; }
};

std::optional<UnclearColumns> FindUnclearColumns(std::span<const TableGridBand> rows) {
  std::vector<float> widths;
  for (const TableGridBand& row : rows) {
    // One unmeasured line is enough to give up, as later steps divide each line by its own
    // character width.
    if (std::fabs(row.char_width) < kEpsilon) return std::nullopt;
    widths.push_back(row.char_width);
  }
  const std::optional<float> character = Typical(std::move(widths));
  if (!character) return std::nullopt;
  CJXQDFLR_RangeList all = UniteExtents(rows);
  // What remains has gaps, none of them clear by a whole character and at most one by half of one.
  if (all.Count() < 2 || CountClearGaps(all, *character) > 0 || CountClearGaps(all, kHalf * *character) > 1)
    return std::nullopt;
  return UnclearColumns{std::move(all), *character};
}

CJXQDFLR_RangeList WordsOf(const TableGridBand& row) {
  return WithoutGapsBelow(row.cross_extents, row.char_width);
}

// The only gap of the lines that have gaps.
std::optional<Gap> FindOnlyGap(std::span<const TableGridBand> rows, std::span<const TableGridBand> header,
                               float character) {
  CJXQDFLR_RangeList columns;
  for (const TableGridBand& row : rows) {
    // Undivided lines are left out here, as they could cover the gap; FindColumnGapByLines checks
    // them afterwards.
    if (const CJXQDFLR_RangeList words = WordsOf(row); words.Count() >= 2) columns.AddAll(words);
  }
  // For a character of 10, a gap of 17 is taken as it is, one of 4 is refused, and one of 8 needs
  // a header whose two titles leave at least that stretch free.
  if (columns.Count() != 2 || columns.GapAt(0).Length() >= kClearGap * character) {
    columns.MergeCloserThan(kClearGap * character);
    return columns.Count() == 2 ? std::optional(columns.GapAt(0)) : std::nullopt;
  }
  const Gap gap = columns.GapAt(0);
  if (gap.Length() < kHalf * character || header.empty()) return std::nullopt;
  const CJXQDFLR_RangeList titles = WithoutGapsBelow(UniteExtents(header), character);
  return titles.Count() == 2 && titles.GapAt(0).Contains(gap) ? std::optional(gap) : std::nullopt;
}

bool IsLeftFreeBy(const TableGridBand& row, const Gap& gap) {
  // The limit shrinks to the gap's own length, so that a line parted by just this gap still falls
  // into two words.
  const CJXQDFLR_RangeList words =
      WithoutGapsBelow(row.cross_extents, std::min(row.char_width, gap.Length()));
  // A line without words counts as one that runs across.
  return words.Count() >= 2 ||
         (words.Count() == 1 && (gap.hi > words.Front().hi || words.Front().lo > gap.lo));
}

// Words on one side and figures on the other, in lines that run across. The same on both sides is one text.
bool AreTwoKindsOfText(std::span<const TableGridBand* const> rows, const CJXQDFLR_FloatRange& left,
                       const CJXQDFLR_FloatRange& right) {
  bool found = false;
  for (const TableGridBand* const row : rows) {
    const auto before = CollectBandTextInRange(*row, left), after = CollectBandTextInRange(*row, right);
    if (!before || !after) return false;
    const bool words_before = IsMostlyAsciiAlphanumeric(*before),
               words_after = IsMostlyAsciiAlphanumeric(*after);
    const bool figures_before = IsMostlyDigitsOrHan(*before), figures_after = IsMostlyDigitsOrHan(*after);
    if ((words_before && figures_after) || (figures_before && words_after)) {
      found = true;
    } else if ((words_before && words_after) || (figures_before && figures_after)) {
      // One line with the same kind on both sides overrules the others, while a line that fits
      // neither case is passed over.
      return false;
    }
  }
  // An empty list gives false, so FindColumnGapByLines refuses a narrow gap that no line crosses.
  return found;
}

// ---- By the header

// Where the titles leave room for a gap: between two, or before the only one.
std::optional<Gap> FindRoomInHeader(std::span<const TableGridBand> header, const UnclearColumns& columns) {
  const CJXQDFLR_RangeList titles = WithoutGapsBelow(UniteExtents(header), columns.character);
  if (titles.Count() == 2) return titles.GapAt(0);
  const CJXQDFLR_FloatRange extent = columns.all.Extent();
  // For columns 0-100, a lone title from 60 on leaves the room 0-60, while one from 40 on starts
  // left of the centre and leaves none.
  if (titles.Count() != 1 || extent.Center() > titles.Front().lo) return std::nullopt;
  return Gap{extent.lo, titles.Front().lo};
}

// What the lines say about the gap in that room.
class GapVote {
 public:
  GapVote(std::span<const TableGridBand> rows, const Gap& room) {
    int short_rows = 0;
    for (const TableGridBand& row : rows) {
      const CJXQDFLR_RangeList words = WordsOf(row);
      if (words.Count() == 1 && room.hi > words.Front().hi) {
        ++short_rows;
      } else if (words.Count() == 2) {
        Narrow(words.GapAt(0));
      } else {
        // These are lines with no word or more than two, and single words that reach the right end
        // of the room or go beyond it.
        unsettled_.push_back(&row);
      }
    }
    // With 9 lines, up to 3 may be short and 1 unsettled.
    agreed_ = unsettled_.size() <= 1 && 3 * short_rows <= std::ssize(rows) && common_.HasLength() &&
              room.Contains(common_);
  }

  std::optional<Gap> Find(const UnclearColumns& columns) const {
    if (!agreed_ || apart_.Count() > 1) return std::nullopt;
    if (apart_.Count() == 1) {
      const Gap between = apart_.Front();
      const bool follows = FloatNearlyEqual(common_.hi, between.lo);
      // For a character of 10, a common gap 10-14 and another at 16-20 leave 14-16 between them,
      // and 2 <= 2.5 accepts it. A gap that lies apart on the left is refused, as the piece
      // between must begin at the common gap's right end.
      return follows && between.Length() <= 0.25f * columns.character && between.HasLength()
                 ? std::optional(between)
                 : std::nullopt;
    }
    for (int i = 0; i + 1 < columns.all.GapCount(); ++i) {
      const Gap gap = columns.all.GapAt(i);
      if (gap.Intersects(common_)) return gap.HasLength() ? std::optional(gap) : std::nullopt;
    }
    return std::nullopt;
  }

  const std::vector<const TableGridBand*>& unsettled() const { return unsettled_; }

 private:
  void Narrow(const Gap& gap) {
    if (!common_.HasLength()) {
      common_ = gap;
      return;
    }
    const Gap shared = common_.Intersection(gap);
    if (shared.HasLength()) {
      common_ = shared;
    } else {
      // For gaps that do not meet, the intersection comes out turned round; swapping its ends
      // gives the piece between them.
      apart_.InsertRange({shared.hi, shared.lo});
    }
  }

  Gap common_;
  CJXQDFLR_RangeList apart_;  // between gaps that do not meet
  // Points into the rows given to the constructor, which must outlive the vote.
  std::vector<const TableGridBand*> unsettled_;
  bool agreed_;
};

// Lines that reach beyond the gap have their widest gap there, or further left.
bool AgreesWithWidestGaps(std::span<const TableGridBand> rows, const Gap& gap) {
  return std::ranges::all_of(rows, [&](const TableGridBand& row) {
    const CJXQDFLR_RangeList& pieces = row.cross_extents;
    if (pieces.IsEmpty() || pieces.TrailingEdgeAt(pieces.Count() - 1) < gap.Center()) return true;
    const int widest = pieces.ExtremeGapIndex(Extreme::kLargest);
    // A line that reaches past the centre without a single gap speaks against it.
    if (widest < 0) return false;
    const float start = pieces.GapAt(widest).lo;
    return start < gap.Center() || FloatNearlyEqual(start, gap.hi);
  });
}

bool IsFigureBeforeLabel(const TableGridBand& row, const CJXQDFLR_FloatRange& left,
                         const CJXQDFLR_FloatRange& right) {
  const auto figure = CollectBandTextInRange(row, left), label = CollectBandTextInRange(row, right);
  return figure && label && IsMostlyDigitsOrHan(*figure) &&
         (IsAllNumberChars(*label) || IsMostlyAsciiAlphanumeric(*label));
}

}  // namespace

std::optional<Gap> FindColumnGapByLines(std::span<const TableGridBand> rows,
                                        std::span<const TableGridBand> header) {
  constexpr size_t kMaxAcross = 2;
  const std::optional<UnclearColumns> columns = FindUnclearColumns(rows);
  if (!columns) return std::nullopt;
  const std::optional<Gap> gap = FindOnlyGap(rows, header, columns->character);
  if (!gap) return std::nullopt;

  std::vector<const TableGridBand*> across;
  for (const TableGridBand& row : rows) {
    if (!IsLeftFreeBy(row, *gap)) across.push_back(&row);
  }
  if (across.size() > kMaxAcross ||
      !AreBandsAlignedInColumn(rows, columns->After(gap->hi), columns->character, TextEnd::kStart)) {
    return std::nullopt;
  }
  // The union includes the lines that run across, so what is really free can be narrower than the
  // gap found above. This looks for the last free stretch that begins left of that gap's right
  // end.
  int last = columns->all.GapCount() - 1;
  while (last >= 0 && columns->all.GapAt(last).lo >= gap->hi) --last;
  const Gap free = columns->all.GapAt(last);
  if (!free.HasLength()) return std::nullopt;
  const bool is_wide = free.Length() >= kHalf * columns->character;
  return is_wide || AreTwoKindsOfText(across, columns->Before(free.Center()), columns->After(free.Center()))
             ? std::optional(free)
             : std::nullopt;
}

std::optional<Gap> FindColumnGapByHeader(std::span<const TableGridBand> rows,
                                         std::span<const TableGridBand> header) {
  const std::optional<UnclearColumns> columns = FindUnclearColumns(rows);
  if (!columns) return std::nullopt;
  const std::optional<Gap> room = FindRoomInHeader(header, *columns);
  if (!room) return std::nullopt;
  const GapVote vote(rows, *room);
  const std::optional<Gap> gap = vote.Find(*columns);
  if (!gap || !AgreesWithWidestGaps(rows, *gap)) return std::nullopt;
  const float middle = gap->Center();
  const bool is_wide = gap->Length() >= kHalf * columns->character;
  // Holds of itself when no line is unsettled; otherwise the vote has left just one to look at.
  return is_wide || std::ranges::all_of(vote.unsettled(),
                                        [&](const TableGridBand* row) {
                                          return IsFigureBeforeLabel(*row, columns->Before(middle),
                                                                     columns->After(middle));
                                        })
             ? gap
             : std::nullopt;
}

}  // namespace layout
