/*
 * Picks, among the gaps between lines of text inside a window, the one that parts two table rows.
 * Cheap evidence goes first: a lone candidate or a clearly widest one wins at once. Otherwise the
 * columns after the first are heard, their gaps narrow the window, and a middle gap, a gap they
 * share, or a choice by position and width follows. The steps work on shared state, so their order
 * matters: hearing fills the list that narrowing cuts down, and the later steps read what
 * narrowing left.
 */
#include "layout/generators/tables/fill/gaps/row_gap.h"

#include "layout/basics/range_algebra.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"

namespace layout {
namespace {

using Gap = CJXQDFLR_FloatRange;

constexpr float kClearlyWider = 1.5f;

// The widest, when it is clearly wider than the next; the last of equal ones counts.
std::optional<Gap> FindClearlyWidest(std::span<const Gap> gaps) {
  Gap widest, next;
  for (const Gap& gap : gaps) {
    if (!(gap.Length() < widest.Length())) {
      // The former widest becomes the runner-up. Lengths 10 and 6 give the 10, as 10 > 9, while 10
      // and 7 give nothing, as 10 < 10.5.
      next = widest;
      widest = gap;
    } else if (!(gap.Length() < next.Length())) {
      next = gap;
    }
  }
  return widest.Length() > kClearlyWider * next.Length() ? std::optional(widest) : std::nullopt;
}

std::vector<Gap> GapsOf(const CJXQDFLR_RangeList& list) {
  std::vector<Gap> gaps;
  for (const RangeGap& gap : Gaps(list)) gaps.push_back(gap.range);
  return gaps;
}

// The two lines beside a gap, in one column. Where the lower one begins further left and ends elsewhere, it
// begins a row.
class LinesBesideGap {
 public:
  LinesBesideGap(const TextRows& lines, const Gap& gap, float character)
      : lines_(lines), character_(character) {
    // The lines come from the top: look for the first that begins below the gap's upper edge.
    const auto below =
        std::ranges::partition_point(lines, [&](const TableGridBand& line) { return TopOf(line) >= gap.hi; });
    // With no line on one side of the gap, upper_ stays -1 and BeginRow answers false.
    if (below == lines.begin() || below == lines.end()) return;
    const auto above = std::prev(below);
    const CJXQDFLR_FloatRange between{TopOf(*below), above->along_extents.LeadingEdgeAt(0)};
    if (between.Intersects(gap)) upper_ = static_cast<int>(above - lines.begin());
  }

  bool BeginRow() const {
    if (upper_ < 0 || !HasText(upper_) || !HasText(upper_ + 1)) return false;
    // The shift is positive where the lower line starts further left, the reach where it ends
    // further right.
    const float shift = StartOf(upper_) - StartOf(upper_ + 1), reach = EndOf(upper_ + 1) - EndOf(upper_);
    if (shift > 2 * character_ && std::fabs(reach) > character_) return true;
    if (std::fabs(shift) > character_ || std::fabs(reach) < character_) return false;
    // From here on the starts agree to within a character and the ends differ by at least one.
    if (upper_ == 0) return true;
    if (!HasText(upper_ - 1)) return false;
    const float step = EndOf(upper_) - EndOf(upper_ - 1);
    // Refuses only when the ends move right twice and the first move is the longer. Ends at 100,
    // 130 and 150 give false (30 > 20), ends at 100, 110 and 140 give true.
    return reach <= 0 || step <= 0 || step <= reach;
  }

 private:
  static float TopOf(const TableGridBand& line) {
    return line.along_extents.TrailingEdgeAt(line.along_extents.Count() - 1);
  }
  const CJXQDFLR_RangeList& TextOf(int line) const { return lines_[line].cross_extents; }
  bool HasText(int line) const { return !TextOf(line).IsEmpty(); }
  float StartOf(int line) const { return TextOf(line).LeadingEdgeAt(0); }
  float EndOf(int line) const { return TextOf(line).TrailingEdgeAt(TextOf(line).Count() - 1); }

  const TextRows& lines_;
  float character_;
  int upper_ = -1;
};

class SeparatorChoice {
 public:
  SeparatorChoice(const RowGapFacts& facts, const Gap& window)
      : facts_(facts), window_(window), narrowed_(window) {
    for (const RangeGap& gap : GapsMeeting(facts.table, window)) {
      if (window.Contains(gap.range)) candidates_.push_back(gap.range);
    }
  }

  std::optional<Gap> Choose() {
    if (candidates_.empty()) return std::nullopt;
    if (candidates_.size() == 1) return candidates_.front();
    if (const std::optional<Gap> widest = FindClearlyWidest(candidates_)) return widest;
    if (facts_.columns.size() < 2 || !HearColumns()) return std::nullopt;
    if (NarrowWindow()) {
      if (const std::optional<Gap> middle = FindMiddleGap()) return middle;
    }
    if (const std::optional<Gap> agreed = FindAgreedGap()) return agreed;
    return ChooseWithoutColumns();
  }

 private:
  // Collects what the columns show within the window. False when one of them contradicts all candidates, or
  // none shows anything.
  bool HearColumns() {
    constexpr float kPart = 0.25f;
    for (const CJXQDFLR_RangeList& column : facts_.columns.subspan(1)) {
      CJXQDFLR_RangeList shown;
      for (const RangeGap& gap : GapsMeeting(column, window_)) {
        // With a line gap of 8, a gap cut by the window's edge still counts when at least 2 of it
        // lie inside.
        const Gap inside = window_.Intersection(gap.range);
        if (inside.HasLength() &&
            (inside.NearlyEqual(gap.range) || inside.Length() >= kPart * facts_.line_gap)) {
          shown.InsertRange(gap.before);
          shown.InsertRange(gap.after);
        }
      }
      if (shown.Count() < 2) continue;
      // Gaps that meet no candidate are closed, and i stays put after a merge because the next gap
      // moves into its place.
      for (int i = 0; i < shown.GapCount();) {
        const Gap gap = shown.GapAt(i);
        if (std::ranges::any_of(candidates_, [&](const Gap& each) { return each.Intersects(gap); })) {
          ++i;
        } else {
          shown.MergeWithNext(i);
        }
      }
      // This column had gaps here, but none at a candidate, so Choose gives up.
      if (shown.Count() < 2) return false;
      heard_.push_back(std::move(shown));
    }
    return !heard_.empty();
  }

  // Columns that show one gap, or a clearly widest one, narrow the window. When something is left of it, only
  // the undecided ones are asked again.
  bool NarrowWindow() {
    constexpr float kPart = 0.25f;
    std::vector<CJXQDFLR_RangeList> undecided;
    for (const CJXQDFLR_RangeList& shown : heard_) {
      if (!narrowed_.HasLength()) break;
      if (shown.GapCount() == 1) {
        const Gap gap = shown.GapAt(0);
        // The overlap must be a quarter of the shorter of the two: for a window of 20 and a gap of
        // 8, at least 2. A column that fails this neither narrows the window nor counts as
        // undecided.
        if (window_.Intersection(gap).Length() >= kPart * std::min(window_.Length(), gap.Length()))
          narrowed_.Intersect(gap);
      } else if (const std::optional<Gap> widest = FindClearlyWidest(GapsOf(shown))) {
        narrowed_.Intersect(*widest);
      } else {
        undecided.push_back(shown);
      }
    }
    if (!narrowed_.HasLength()) return false;
    // Settled columns now speak only through narrowed_. With none left undecided, the later tests
    // over heard_ pass of themselves.
    heard_ = std::move(undecided);
    return true;
  }

  // Rows with as many lines above the gap as below it.
  std::optional<Gap> FindMiddleGap() const {
    CJXQDFLR_RangeList lines;
    for (const RangeGap& gap : GapsMeeting(facts_.table, narrowed_)) {
      lines.InsertRange(gap.before);
      lines.InsertRange(gap.after);
    }
    CJXQDFLR_RangeList bridged;
    CopyRangesBridgingGaps(lines, facts_.character, bridged);
    // An odd number of gaps, at least 3, means an even number of lines: with 4 lines and 3 gaps,
    // GapAt(1) leaves two on each side.
    if (lines.GapCount() < 3 || lines.GapCount() % 2 == 0 || bridged.Count() != 1) return std::nullopt;
    const Gap middle = lines.GapAt(lines.GapCount() / 2);
    const bool is_centred = middle.ContainsValue(window_.Center()) &&
                            Middle(facts_.table.Extent(), 0.1f).ContainsValue(window_.Center());
    return is_centred &&
                   std::ranges::all_of(
                       heard_, [&](const CJXQDFLR_RangeList& shown) { return DivideAlike(shown, lines); })
               ? std::optional(middle)
               : std::nullopt;
  }

  // The first candidate at which all columns begin a row; else the first that all of them leave free.
  std::optional<Gap> FindAgreedGap() const {
    std::optional<Gap> free;
    for (const Gap& gap : candidates_) {
      if (!gap.Intersects(narrowed_) || !std::ranges::all_of(heard_, [&](const CJXQDFLR_RangeList& shown) {
            return shown.FindGapContainingValue(gap.Center()) >= 0;
          })) {
        continue;
      }
      if (!free) free = gap;
      // Without lines for each column none can be asked whether a row begins, and the first free
      // gap stands.
      if (facts_.columns.size() != facts_.lines.size()) continue;
      bool agree = true;
      for (size_t i = 1; i < facts_.columns.size() && agree; ++i)
        agree = BeginsRow(facts_.columns[i], facts_.lines[i], gap);
      if (agree) return gap;
    }
    return free;
  }

  bool BeginsRow(const CJXQDFLR_RangeList& column, const TextRows& lines, const Gap& gap) const {
    // Where pieces and lines differ in number they no longer correspond, so the column cannot
    // confirm a row.
    if (column.Count() != std::ssize(lines)) return false;
    CJXQDFLR_RangeList around;
    for (const RangeGap& each : GapsMeeting(column, narrowed_)) {
      around.InsertRange(each.before);
      around.InsertRange(each.after);
    }
    // With one gap or none around, the column has no other place to offer and agrees.
    return around.GapCount() <= 1 || LinesBesideGap(lines, gap, facts_.character).BeginRow();
  }

  Gap ChooseWithoutColumns() const {
    const Gap middle = candidates_[candidates_.size() / 2], first = candidates_.front();
    if (candidates_.size() % 2 == 1 && middle.ContainsValue(window_.Center())) return middle;
    Gap widest = first;
    for (const Gap& gap : candidates_) {
      if (gap.Length() >= widest.Length()) widest = gap;
    }
    // When the middle one was not taken, lengths 4, 5 and 7 give the 7, as 7 > 6; lengths 5, 6 and
    // 7 give the first, as 7 < 7.5.
    return widest.Length() > kClearlyWider * first.Length() ? widest : first;
  }

  const RowGapFacts& facts_;
  const Gap window_;
  Gap narrowed_;
  std::vector<Gap> candidates_;
  std::vector<CJXQDFLR_RangeList> heard_;  // for each column, what lies around its gaps
};

}  // namespace

std::optional<Gap> SelectSeparatorGap(const RowGapFacts& facts, const Gap& window) {
  return window.IsValid() ? SeparatorChoice(facts, window).Choose() : std::nullopt;
}

}  // namespace layout
