/*
 * Decides from its rulings whether a key-colour picture is a table. Both ways in, with rulings
 * found here or given by the caller, meet in JudgeRulings, which thins out crowded rulings, tries
 * patterns of the whole picture, fills in missing run lengths and leaves the rest to
 * RulingAnalysis. That class measures both directions once, on construction, and then goes through
 * a chain of tests whose order matters. BitmapShowsGrid looks for ruled edges before this
 * judgement and for further patterns after it, using the runs that come back with a refusal.
 */
#include "layout/elements/scans/ruled_table.h"

#include "base/numbers.h"
#include "layout/elements/ink/color_distance.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruling_patterns.h"

namespace layout {
namespace {

constexpr float kFull = 0.95f;  // a ruling that is longer than this share of its line is "full"

// Whether two or more rulings are full, and in one direction three quarters of all.
bool MostAreFull(PerAxis<int> full, PerAxis<int> all) {
  constexpr float kMost = 0.75f;
  // The two conditions may be met by different directions: 2 full of 8 rows and 1 full of 1 column
  // pass, the rows by number and the column by share. With 2 of 5 rows and no full column the
  // share is missed.
  return std::max(full.x, full.y) >= 2 && std::ranges::any_of(base::kAxes, [&](Axis axis) {
           return all[axis] > 0 && full[axis] >= kMost * all[axis];
         });
}

// A grid of many rulings, some of them perhaps broken, that begins in the top left corner.
bool HasOuterFrame(const KeyBitmap& bitmap, const BitmapLineSet& lines) {
  constexpr size_t kLeastRulings = 6;
  constexpr int kMaxInset = 2;  // pixels
  constexpr float kLeastInk = 0.6f;

  PerAxis<int> inset;
  for (const Axis axis : base::kAxes) {
    if (lines[axis].size() < kLeastRulings || lines[axis].front() != 0) return false;
    inset[axis] = LastLine(bitmap, axis) - lines[axis].back();
  }
  // One direction must reach its far edge exactly; the other may stop up to 2 lines short of it.
  if (std::min(inset.x, inset.y) > 0 || std::max(inset.x, inset.y) > kMaxInset) return false;

  int full_sides = 0;
  // Counts full sides while it tests: of 64 pixels, 39 are enough for a side to be drawn, and 61
  // also raise `full_sides`.
  const auto is_drawn = [&](Axis axis, int line) {
    const int ink = CountOnLine<IsRulePixel>(bitmap, axis, line);
    full_sides += ink > kFull * LineLength(bitmap, axis);
    return ink >= kLeastInk * LineLength(bitmap, axis);
  };
  // If both directions reach their far edges, only the first row and column are weighed, and both
  // must be full to make two. Otherwise the far rulings are weighed too, and any two full sides
  // will do.
  const bool far_sides_count = inset != PerAxis<int>{};
  for (const Axis axis : base::kAxes) {
    if (!is_drawn(axis, 0) || (far_sides_count && !is_drawn(axis, lines[axis].back()))) return false;
  }
  return full_sides >= 2;
}

bool CrossesInMiddleThird(const KeyBitmap& bitmap, const BitmapLineSet& lines) {
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const int count = LineCount(bitmap, axis);
    // Of 90 lines, 30 to 59 qualify. Both directions need a ruling, since front() is read.
    return lines[axis].front() >= count / 3 && lines[axis].front() < 2 * count / 3;
  });
}

// The rulings of one direction.
struct Rulings {
  int length = 0;  // of a line
  int count = 0;
  int longest = 0;
  // Line numbers in ascending order. A thick ruling appears once for each line it covers.
  std::vector<int> full, nearly_whole;
  int distinct_full = 0;  // a thick ruling counted once
  bool at_first_edge = false, at_last_edge = false;

  bool AllAreFull() const { return count > 0 && std::ssize(full) == count; }
  bool AtBothEdges() const { return at_first_edge && at_last_edge; }
  bool OneIsWhole() const { return longest == length; }
  bool OneIsNearlyWhole() const { return longest >= length - CountGrade(length); }
  bool OneIsFull() const { return longest > kFull * length; }
  bool ManyAreFull() const {
    // Six full rulings pass among 7 (more than 5.6) but not among 8 (6.4). From 11 on the share no
    // longer matters.
    return distinct_full > 10 || (distinct_full > 5 && distinct_full > 0.8f * count);
  }
};

// Weighs the rulings one by one. There are at least two.
class RulingAnalysis {
 public:
  RulingAnalysis(const KeyBitmap& bitmap, const BitmapLineSet& lines, const RunMaps& runs, Edition edition)
      : bitmap_(bitmap), runs_(runs), edition_(edition), thick_(AdjacentLineOverlapRatios(bitmap, lines)) {
    // Measure reads the other members, so it can run only after they are set. `runs` is held by
    // reference and must outlive this object.
    for (const Axis axis : base::kAxes) rulings_[axis] = Measure(lines, axis);
  }

  // The order matters, because the first test that applies settles the answer.
  bool ShowsTable(bool lenient) const {
    if (IsUnderlinedText()) return false;
    if (rows_.AllAreFull() && columns_.AllAreFull()) return true;
    if (FullRulingsCross()) {
      // Without thick rulings this answer is final: a lone full row and a lone full column must
      // cross near the centre, and no later test can make up for it. With thick ones only even
      // spacing accepts here, and a failure goes on to the tests below.
      if (!thick_) return rows_.full.size() > 1 || columns_.full.size() > 1 || CrossIsCentred(lenient);
      if (IsEvenlyRuled(Axis::X) && IsEvenlyRuled(Axis::Y)) return true;
    }
    return HasManyFullRulings() || IsThinGridAtEdges() || IsOpenTable();
  }

 private:
  Rulings Measure(const BitmapLineSet& lines, Axis axis) const {
    const RunMap& runs = runs_[axis];
    const int length = LineLength(bitmap_, axis);
    Rulings found;
    found.length = length;
    found.count = static_cast<int>(runs.size());
    // For a direction without runs the span below replaces the 0: rows at 0, 20 and 40 give the
    // columns a reach of 41, which is whole in a picture 41 high. That reads the other direction's
    // first and last line, which exist because there are at least two rulings.
    for (const auto& [line, run] : runs) found.longest = std::max(found.longest, run);
    // Without rulings of its own, a direction reaches as far as those of the other are spread.
    if (runs.empty()) found.longest = lines[Other(axis)].back() - lines[Other(axis)].front() + 1;
    found.full = LinesWhere(runs, [&](int run) { return run > kFull * length; });
    found.nearly_whole = LinesWhere(runs, [&](int run) { return run >= length - CountGrade(length); });
    // Thick rulings are discounted by their share of adjoining lines: 4 full lines at a ratio of
    // 0.5 leave 2.
    found.distinct_full = base::ToIntClamped((1 - (thick_ ? (*thick_)[axis] : 0)) * found.full.size());
    found.at_first_edge = runs.contains(0);
    found.at_last_edge = runs.contains(LastLine(bitmap_, axis));
    return found;
  }

  bool IsUnderlinedText() const {
    constexpr int kLowestTable = 5;  // pixels
    return rows_.count == 1 && rows_.at_last_edge && bitmap_.height() < kLowestTable;
  }

  bool FullRulingsCross() const {
    return !rows_.full.empty() && !columns_.full.empty() && rows_.OneIsNearlyWhole() &&
           columns_.OneIsNearlyWhole();
  }

  bool CrossIsCentred(bool lenient) const {
    const CJXQDFLR_FloatRange middle =
        lenient ? CJXQDFLR_FloatRange{0.15f, 0.85f} : CJXQDFLR_FloatRange{0.33f, 0.66f};
    return std::ranges::all_of(base::kAxes, [&](Axis axis) {
      // FullRulingsCross must have held, or there may be no full ruling to read. Of 90 lines, 30
      // to 59 count as centred, or 14 to 76 if lenient.
      const int line = rulings_[axis].full.front(), lines = LineCount(bitmap_, axis);
      return line > middle.lo * lines && line < middle.hi * lines;
    });
  }

  // Inner rulings that part the picture into equal cells.
  bool IsEvenlyRuled(Axis axis) const {
    constexpr int kLeastLines = 30, kTolerance = 3;
    constexpr PerEdition<bool> kFirstCellCounts{.full = false, .lite = true};
    const int lines = LineCount(bitmap_, axis);
    std::vector<int> borders = rulings_[axis].nearly_whole;
    // Two rulings part 90 lines into three cells of 30. At 30 and 60 they leave cells of 30 and 29
    // up to the border at 89, both within the tolerance.
    const int spacing = lines / static_cast<int>(borders.size() + 1);
    // Without this border the cell before the first ruling goes unchecked.
    if (kFirstCellCounts[edition_]) borders.insert(borders.begin(), 0);
    borders.push_back(lines - 1);
    const auto is_uneven = [&](int line, int next) { return std::abs(next - line - spacing) > kTolerance; };
    // The search stops at the first uneven cell. A single border has no pair to compare and would
    // pass, but FullRulingsCross has already asked for a nearly whole ruling in both directions.
    return lines >= kLeastLines && std::ranges::adjacent_find(borders, is_uneven) == borders.end();
  }

  bool HasManyFullRulings() const {
    // A direction without rulings can be whole through the span that Measure gives it, so rows
    // alone may pass.
    return (rows_.ManyAreFull() || columns_.ManyAreFull()) && rows_.OneIsWhole() && columns_.OneIsWhole();
  }

  bool IsThinGridAtEdges() const {
    constexpr int kLeastRulings = 4, kManyRulings = 10;
    const int edges =
        rows_.at_first_edge + rows_.at_last_edge + columns_.at_first_edge + columns_.at_last_edge;
    if (thick_ || edges < 2 || std::min(rows_.count, columns_.count) < kLeastRulings) return false;
    if (rows_.OneIsWhole() && columns_.OneIsWhole()) return true;
    // More than 10 rulings in one direction make up for the lack of a whole one in either, as long
    // as both directions have a full one.
    return std::max(rows_.count, columns_.count) > kManyRulings &&
           (rows_.OneIsWhole() || columns_.OneIsWhole()) && rows_.OneIsFull() && columns_.OneIsFull();
  }

  // Tables that lack sides, or have a shaded head in place of the top rule.
  bool IsOpenTable() const {
    const std::optional<PixelRect> head = FindShadedHeadBand(bitmap_, edition_);
    // A shaded head excuses a stray pair of rows, but not a stray pair of columns.
    if (IsStrayPair(Axis::Y) || (!head && IsStrayPair(Axis::X))) return false;
    return IsRuledFromEdgeToEdge() || (head && IsClosedBelow(*head)) ||
           IsTableWithoutGround(bitmap_, runs_) || IsGridBox(bitmap_, runs_);
  }

  // Just two full rulings, which do not enclose the content.
  bool IsStrayPair(Axis axis) const {
    return rulings_[axis].distinct_full == 2 && rulings_[Other(axis)].distinct_full == 0 &&
           !rulings_[axis].AtBothEdges();
  }

  bool IsRuledFromEdgeToEdge() const {
    // The full ruling need not be one of those at the edges.
    return MostAreFull({rows_.distinct_full, columns_.distinct_full}, {rows_.count, columns_.count}) &&
           ((rows_.AtBothEdges() && rows_.OneIsFull()) || (columns_.AtBothEdges() && columns_.OneIsFull()));
  }

  bool IsClosedBelow(const PixelRect& head) const {
    // Both side columns must cover the height below the head, so the shorter one decides: at least
    // 80 pixels for a head of 20 in a height of 100.
    const int shorter_side =
        std::min(RunOf(ColumnLines(runs_), 0), RunOf(ColumnLines(runs_), bitmap_.width() - 1));
    return RunOf(RowLines(runs_), bitmap_.height() - 1) > kFull * bitmap_.width() ||
           shorter_side >= bitmap_.height() - head.height;
  }

  const KeyBitmap bitmap_;
  const RunMaps& runs_;
  const Edition edition_;
  const std::optional<PerAxis<float>> thick_;
  PerAxis<Rulings> rulings_;
  // These refer into `rulings_` of the same object, so a copy of the object would still read the
  // rulings of its source.
  const Rulings& rows_ = RowLines(rulings_);
  const Rulings& columns_ = ColumnLines(rulings_);
};

// `runs` has all of `lines`, or none.
RuledTableFinding JudgeRulings(const KeyBitmap& bitmap, BitmapLineSet lines, RunMaps runs, bool lenient,
                               Edition edition) {
  if (bitmap.IsEmpty()) return {};
  for (const Axis axis : base::kAxes) {
    // In 40 rows, 21 rulings are crowded and 20 are not.
    if (std::ssize(lines[axis]) > LineCount(bitmap, axis) / 2) {
      RemoveLinesMatchingCrossPattern(bitmap, lines, runs, axis);
    }
  }

  // The early answers from here on hand back no runs, only the verdict.
  if (HasOuterFrame(bitmap, lines) || LayerHasStripedRows(bitmap, RowLines(runs))) return {true};
  if (kFullOnly[edition] && LayerHasHeadAndShadedColumn(bitmap, runs)) return {true};
  if (RowLines(lines).size() < 2 && ColumnLines(lines).size() < 2) {
    // At most one ruling each way leaves three cases: no column, which the band test decides; a
    // lone column, which is refused; and one of each, which must cross in the middle third.
    if (ColumnLines(lines).empty()) return {LayerHasTopBandAndBottomRule(bitmap, RowLines(runs), edition)};
    if (RowLines(lines).empty() || !CrossesInMiddleThird(bitmap, lines)) return {};
  }

  for (const Axis axis : base::kAxes) {
    if (!runs[axis].empty()) continue;
    // This is the ink summed along the line, not its longest piece: pieces of 40 and 30 give 70.
    for (const int line : lines[axis]) runs[axis][line] = CountOnLine<IsRulePixel>(bitmap, axis, line);
  }
  // The verdict needs a statement of its own, since the analysis refers to `runs` and the return
  // moves them away.
  const bool is_table = RulingAnalysis(bitmap, lines, runs, edition).ShowsTable(lenient);
  return {is_table, std::move(runs)};
}

constexpr bool IsMoreThanBackground(Argb pixel) {
  // Pure shading is left out: a graphic pixel counts only if its text or rule channel holds
  // something as well.
  return IsPaintedPixel(pixel) && (!IsGraphicPixel(pixel) || (pixel & (kTextChannel | kRuleChannel)) != 0);
}

}  // namespace

bool BitmapShowsGrid(const KeyBitmap& bitmap, bool lenient, Edition edition) {
  if (bitmap.width() < 3 || bitmap.height() < 3) return false;
  // This look at the edges is lenient whatever the caller asked for; `lenient` affects only the
  // judgement of the rulings.
  if (FindRuledOppositeEdges(bitmap, /*lenient=*/true)) return true;
  const auto [is_table, runs] = BitmapLooksRuledTable(bitmap, lenient, edition);
  return is_table || LayerHasMostlyClosedFrame(bitmap, runs, edition) ||
         LayerIsRuledTextTable(bitmap, runs) || LayerIsRegularRuledGrid(bitmap, runs) ||
         LayerHasSeparatedOuterBands(bitmap, runs) || LayerRulesConnected(bitmap, runs);
}

RuledTableFinding BitmapLooksRuledTable(const KeyBitmap& bitmap, bool lenient, Edition edition) {
  RunMaps runs = FindRunMaps(bitmap);
  // Has to be taken before `runs` is moved.
  BitmapLineSet lines = LinesOf(runs);
  return JudgeRulings(bitmap, std::move(lines), std::move(runs), lenient, edition);
}

RuledTableFinding BitmapLooksRuledTable(const KeyBitmap& bitmap, BitmapLineSet lines, bool lenient,
                                        Edition edition) {
  // With no runs given, the lines are weighed by their ink.
  return JudgeRulings(bitmap, std::move(lines), {}, lenient, edition);
}

bool IsTableWithoutGround(const KeyBitmap& bitmap, const RunMaps& runs) {
  constexpr float kAcross = 0.9f;
  // The edges are sought around the content, so a margin or plain shading outside the table does
  // not hide them.
  const KeyBitmap content = bitmap.Part(bitmap.BoxAround<IsMoreThanBackground>(bitmap.Bounds()));
  if (!FindRuledOppositeEdges(content, /*lenient=*/true)) return false;

  PerAxis<int> full, all;
  for (const Axis axis : base::kAxes) {
    // The runs come from the whole picture but are measured against the content: a run of 90 is
    // full for content 95 wide (more than 85.5), even if the picture is 120 wide.
    for (const auto& [line, run] : runs[axis]) full[axis] += run > kAcross * LineLength(content, axis);
    all[axis] = static_cast<int>(runs[axis].size());
  }
  return MostAreFull(full, all);
}

}  // namespace layout
