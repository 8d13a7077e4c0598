/*
 * Looks in a small picture of a page for the stretch over which its contents stand side by side,
 * so that the page can be cut before and after it. SplitSearch does this for either axis: lines
 * run along the axis, and a band is a range of positions on them. For rows, the lines are pixel
 * columns, and a long rule is tried before a long gap; for columns, the lines are pixel rows, and
 * only figures count. Long runs are gathered per line, filtered, and joined to a band, whose ends
 * are then moved to where a cut meets blank. A band that would be the whole length is no split and
 * gives nothing.
 */
#include "layout/generators/split/band_search.h"

#include <algorithm>
#include <tuple>

#include "layout/generators/split/long_runs.h"

namespace layout {
namespace {

constexpr bool HasGreen(Argb pixel) { return pixel & kGraphicChannel; }
constexpr bool HasInk(Argb pixel) { return !IsBlankPixel(pixel); }

constexpr float kLongRule = 0.6f, kLongGap = 0.7f;  // shares of a line

// Lines that have no entry do no harm: the bounds simply fall on the next ones present.
void EraseLines(LongRuns& long_runs, const CJXQDFLR_IntRange& lines) {
  long_runs.erase(long_runs.lower_bound(lines.begin), long_runs.lower_bound(lines.end));
}

// Lines run along `axis`, and a band is a stretch of it.
class SplitSearch {
 public:
  SplitSearch(const KeyBitmap& picture, Axis axis)
      : picture_(picture),
        axis_(axis),
        whole_(Along(picture.Bounds(), axis)),
        lines_(Across(picture.Bounds(), axis)) {}

  // A line that is nothing but a rule or a figure would be cut by any band.
  bool HasSolidLine() const {
    for (int line = 0; line < lines_.end; ++line) {
      const PixelRect pixels = picture_.Line(axis_, line);
      if (picture_.AllMatch<IsRulePixel>(pixels) || picture_.AllMatch<HasGreen>(pixels)) return true;
    }
    return false;
  }

  // Along a thin rule between two columns.
  std::optional<CJXQDFLR_IntRange> FindBandOfRule() const {
    const LongRuns rules = FindLongRuns<IsRulePixel>(picture_, axis_, kLongRule);
    // If every line has a long rule, none of them parts anything.
    if (rules.empty() || std::ssize(rules) == lines_.Length()) return std::nullopt;
    CJXQDFLR_IntRange band;
    for (const auto& [line, runs] : rules) band.Union(runs.Extent());

    const int middle = lines_.Length() / 2;
    // The rule nearest to the middle stands for the divider. Of 100 lines with rules at 30 and 55,
    // it is 55; at equal distance the lower line wins.
    const int rule = std::ranges::min_element(rules, {}, [&](const auto& entry) {
                       return std::abs(entry.first - middle);
                     })->first;
    if (IsThick(rule, band.begin) || IsThick(rule, band.end - 1)) return std::nullopt;
    return Widened(band, CJXQDFLR_IntRange::At(rule));
  }

  std::optional<CJXQDFLR_IntRange> FindBandOfFigure() const {
    const LongRuns figures = FindLongRuns<HasGreen>(picture_, axis_, kLongRule);
    CJXQDFLR_IntRange band, band_lines;
    for (const CJXQDFLR_IntRange& block : BlocksOfLines(figures)) {
      CJXQDFLR_IntRange extent;
      for (int line = block.begin; line < block.end; ++line) extent.Union(figures.at(line).Extent());
      // The block with the longest extent wins, and the first of equals. Its lines are kept along
      // with it, because Widened looks for blank beside the figure in just these.
      if (!band.IsNull() && extent.Length() <= band.Length()) continue;
      band = extent;
      band_lines = block;
    }
    return band.IsNull() ? std::nullopt : Widened(band, band_lines);
  }

  std::optional<CJXQDFLR_IntRange> FindBandOfGap(base::FunctionRef<IsGapCovered> is_covered) const {
    constexpr float kMostMoved = 0.2f;  // of a line
    LongRuns gaps = FindLongRuns<IsBlankPixel>(picture_, axis_, kLongGap);
    // Balance is judged first, while all gaps are still there to bound the content on either side.
    // The callback comes last and is asked only about gaps that have passed the rest.
    KeepBalanced(gaps);
    KeepCentral(gaps);
    KeepClear(gaps, is_covered);
    if (gaps.empty()) return std::nullopt;
    const auto reaches_through = [&](const auto& entry) { return entry.second.Extent() == whole_; };
    // A gap from end to end leaves nothing before or after the band to cut off.
    if (std::ranges::any_of(gaps, reaches_through)) return std::nullopt;

    const int most_moved = static_cast<int>(double{kMostMoved} * whole_.Length());
    for (CJXQDFLR_IntRange band : CandidatesByCount(gaps)) {
      const CJXQDFLR_IntRange given = band;
      // An end at the edge of the picture needs no cut. The check also keeps RefineEnd, which
      // looks one position outside the band, within the picture.
      if (given.begin != whole_.begin) {
        const std::optional<int> depth = RefineEnd(given, most_moved, /*at_start=*/true);
        if (!depth) continue;
        band.begin = given.begin + *depth;
      }
      if (given.end != whole_.end) {
        // The second end is measured on the band as already shortened. If either end finds no
        // place, the next candidate is tried from its own extent.
        const CJXQDFLR_IntRange moved{band.begin, given.end};
        const std::optional<int> depth = RefineEnd(moved, most_moved, /*at_start=*/false);
        if (!depth) continue;
        band.end = given.end - *depth;
      }
      if (band.HasLength()) return band;
    }
    return std::nullopt;
  }

 private:
  PixelRect Box(const CJXQDFLR_IntRange& along, const CJXQDFLR_IntRange& lines) const {
    return PixelRect::FromRanges(axis_, along, lines);
  }
  bool IsBlankAt(int position, const CJXQDFLR_IntRange& lines) const {
    return picture_.AllMatch<IsBlankPixel>(Box(CJXQDFLR_IntRange::At(position), lines));
  }

  // A bar, or a rule that ends at another one.
  bool IsThick(int line, int position) const {
    constexpr int kThick = 3;  // pixels
    const CJXQDFLR_IntRange near{std::max(line - kThick, 0), std::min(line + kThick, lines_.end - 1) + 1};
    const PixelRect ruled = picture_.BoxAround<IsRulePixel>(Box(CJXQDFLR_IntRange::At(position), near));
    return Across(ruled, axis_).Length() > kThick;
  }

  // With the blank around it, up to the line of text before it and after it. `beside` are the lines by which
  // the blank is first seen.
  std::optional<CJXQDFLR_IntRange> Widened(CJXQDFLR_IntRange band, const CJXQDFLR_IntRange& beside) const {
    // First outwards while the lines beside stay blank, then back inwards to the first position
    // that is blank over all lines. With a band from 40, blank beside it from 30 on, and other
    // text down to 33, the band begins at 34. If no such position is found, the outward end
    // stands.
    int before = band.begin, after = band.end;
    while (before > whole_.begin && IsBlankAt(before - 1, beside)) --before;
    while (after < whole_.end && IsBlankAt(after, beside)) ++after;
    if (before != whole_.begin) {
      int edge = before;
      while (edge < band.begin && !IsBlankAt(edge, lines_)) ++edge;
      band.begin = edge < band.begin ? edge : before;
    }
    if (after != whole_.end) {
      int edge = after;
      while (edge > band.end && !IsBlankAt(edge - 1, lines_)) --edge;
      band.end = edge > band.end ? edge : after;
    }
    return band == whole_ ? std::nullopt : std::optional(band);
  }

  // ---- Which gaps part two columns?

  // About as much content on either side.
  void KeepBalanced(LongRuns& gaps) const {
    // Taken once before anything is erased, so a gap that has been dropped still bounds the
    // content of its neighbours.
    const CJXQDFLR_IntRangeSet blocks = BlocksOfLines(gaps);
    const auto inked_beside = [&](int begin, int end) {
      return begin < end ? picture_.Project<HasInk>(Box(whole_, {begin, end}), axis_)
                         : CJXQDFLR_IntRangeSet();
    };
    for (int i = 0; i < blocks.Count(); ++i) {
      const CJXQDFLR_IntRange block = blocks.At(i);
      const CJXQDFLR_IntRangeSet before = inked_beside(i ? blocks.At(i - 1).end : 0, block.begin);
      const CJXQDFLR_IntRangeSet after =
          inked_beside(block.end, i + 1 < blocks.Count() ? blocks.At(i + 1).begin : lines_.end);
      const auto [less, more] = std::minmax({before.TotalLength(), after.TotalLength()});
      const auto extent = [](const CJXQDFLR_IntRangeSet& set) {
        return set.IsEmpty() ? 0 : set.Extent().Length();
      };
      const int longest = std::max(extent(before), extent(after));
      // Counts the positions that have ink. With 90 before and 40 after, the gap goes, as 40 is
      // not more than 45. The second test drops content that is thinly spread: 90 inked positions
      // over an extent of 200 are too few. Two empty sides fail as well.
      if (less <= 0.5f * more || more <= 0.5f * longest) EraseLines(gaps, block);
    }
  }

  // In the middle half, and between what lies there.
  void KeepCentral(LongRuns& gaps) const {
    if (std::ssize(gaps) == lines_.Length()) gaps.clear();
    const int quarter = lines_.Length() / 4;
    // Of 100 lines the window is 25 to 74. A block must lie in it entirely, so one from 20 to 30
    // is dropped although it reaches in.
    const CJXQDFLR_IntRange window{quarter, lines_.end - quarter};
    CJXQDFLR_IntRange kept;
    for (const CJXQDFLR_IntRange& block : BlocksOfLines(gaps)) {
      if (window.Contains(block)) kept.Union(block);
    }
    std::erase_if(gaps, [&](const auto& entry) { return !kept.ContainsValue(entry.first); });
  }

  // A narrow gap may only be one of the picture, in which text is drawn smaller than it is.
  void KeepClear(LongRuns& gaps, base::FunctionRef<IsGapCovered> is_covered) const {
    constexpr int kNarrow = 5;  // pixels
    for (const CJXQDFLR_IntRange& block : BlocksOfLines(gaps)) {
      if (block.Length() >= kNarrow) continue;
      const CJXQDFLR_IntRangeSet& runs = gaps.at(block.begin);
      const int begin = runs.Front().begin;
      // The runs are read before their lines are erased; the reference to them must not be used
      // afterwards.
      if (is_covered(Box({begin, begin + runs.TotalLength()}, block))) EraseLines(gaps, block);
    }
  }

  // ---- Where does the band begin and end?

  // The extents of the gaps, those first that most lines share.
  std::vector<CJXQDFLR_IntRange> CandidatesByCount(const LongRuns& gaps) const {
    struct Candidate {
      int count = 0;
      CJXQDFLR_IntRange band{};
    };
    // Extents are grouped by whether they touch an edge and by length, with touching and longer
    // ones first. Extents of one kind at different places share an entry, and the last line's is
    // kept.
    std::map<std::pair<bool, int>, Candidate, std::greater<>> by_kind;
    for (const auto& [line, runs] : gaps) {
      const CJXQDFLR_IntRange extent = runs.Extent();
      const bool touches = extent.begin == whole_.begin || extent.end == whole_.end;
      Candidate& candidate = by_kind[{touches, extent.Length()}];
      ++candidate.count;
      candidate.band = extent;
    }
    std::vector<Candidate> candidates;
    for (const auto& [kind, candidate] : by_kind) candidates.push_back(candidate);
    // Stable, so that among equal counts the order of the map still holds: five lines with a gap
    // of 80 come before five with 60.
    std::ranges::stable_sort(candidates, std::greater(), &Candidate::count);
    std::vector<CJXQDFLR_IntRange> bands;
    for (const Candidate& candidate : candidates) bands.push_back(candidate.band);
    return bands;
  }

  // How far an end of the band moves inwards: behind a figure that lies across it, or else to the widest
  // blank. Positions count from that end of the band; -1 is the one just outside.
  std::optional<int> RefineEnd(const CJXQDFLR_IntRange& band, int most_moved, bool at_start) const {
    CJXQDFLR_IntRangeSet blanks;
    CJXQDFLR_IntRange figure;
    bool begins_with_figure = true;
    for (int depth = -1; depth < band.Length(); ++depth) {
      const int position = at_start ? band.begin + depth : band.end - 1 - depth;
      const PixelRect across = Box(CJXQDFLR_IntRange::At(position), lines_);
      if (picture_.AllMatch<IsBlankPixel>(across)) {
        // Blank is noted before the limit is checked, so a blank stretch that starts within the
        // limit is followed to its end.
        blanks.InsertRange(CJXQDFLR_IntRange::At(depth));
        // The far side of the figure has been reached, and the blanks seen so far decide.
        if (!figure.IsNull()) return WidestBlank(blanks, most_moved);
        continue;
      }
      // Beyond the limit, the first position that is not blank ends the search.
      if (depth >= most_moved) break;
      if (picture_.Count<HasGreen>(across) > 1) {
        if (blanks.Count() >= 2) break;
        figure.AddIndex(depth);
        if (!begins_with_figure) break;
      } else {
        if (!figure.IsNull()) break;
        begins_with_figure = false;
      }
    }
    if (figure.IsNull()) return WidestBlank(blanks, most_moved);
    // A figure met before any text is passed by, and the band starts behind it; after text, the
    // band stops where the figure begins.
    return begins_with_figure ? figure.end : figure.begin;
  }

  static std::optional<int> WidestBlank(const CJXQDFLR_IntRangeSet& blanks, int most_moved) {
    // A single blank over the whole way in shows no boundary to cut at.
    if (blanks.IsEmpty() || (blanks.Count() == 1 && blanks.Front().Contains({0, most_moved})))
      return std::nullopt;
    // Of blanks from -1 to 1 and from 8 to 14, the second is wider, and the end moves by 8. A
    // result of -1 moves it outwards by one.
    return blanks.At(blanks.ExtremeLengthIndex(Extreme::kLargest)).begin;
  }

  const KeyBitmap picture_;
  const Axis axis_;
  const CJXQDFLR_IntRange whole_, lines_;
};

}  // namespace

std::optional<CJXQDFLR_IntRange> FindSplitRows(const KeyBitmap& picture,
                                               base::FunctionRef<IsGapCovered> is_covered) {
  const SplitSearch search(picture, Axis::Y);
  if (search.HasSolidLine()) return std::nullopt;
  const std::optional<CJXQDFLR_IntRange> band = search.FindBandOfRule();
  // The gap is also tried when there is a rule but it yields no band, for example because it is
  // too thick at one end.
  return band ? band : search.FindBandOfGap(is_covered);
}

std::optional<CJXQDFLR_IntRange> FindSplitColumns(const KeyBitmap& picture) {
  const SplitSearch search(picture, Axis::X);
  return search.HasSolidLine() ? std::nullopt : search.FindBandOfFigure();
}

}  // namespace layout
