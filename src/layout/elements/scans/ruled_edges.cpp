/*
 * Decides whether the outermost lines of a key-colour picture are ruled, and closes the frame of a
 * picture that has passed. A size guard usually comes first, so that the outer and inner line of
 * an edge exist; then the ink on the edges is weighed against their length. The tests differ in
 * what counts as ink, in the gaps they forgive and in whether the line one step inside may stand
 * in for the edge. Those that take a histogram use its totals to turn pictures down before they
 * read lines. Nothing is kept between calls, and only MarkFramedLayer writes pixels.
 */
#include "layout/elements/scans/ruled_edges.h"

#include "layout/elements/scans/bitmap_lines.h"

namespace layout {
namespace {

// A line at the edge of a picture, and its neighbour towards the middle.
struct Edge {
  int outer, inner;
};

// Ten rows give {0, 1} and {9, 8}. In a picture of a single line the inner line lies outside, so
// callers check the size, or look the inner line up in a run map, before they read its pixels.
std::array<Edge, 2> EdgesAlong(const KeyBitmap& bitmap, Axis axis) {
  const int last = LastLine(bitmap, axis);
  return {{{0, 1}, {last, last - 1}}};
}

bool BothSidesExceed(const KeyBitmap& bitmap, int pixels) {
  return bitmap.width() > pixels && bitmap.height() > pixels;
}

// ---- IsBorderMostlyRuled

using Frame = PerAxis<CJXQDFLR_IntRange>;  // its columns (x) and its rows (y)

// Takes a dark, unruled line off each side that has one, so that the line behind it is judged
// instead. Both sides of the picture must exceed 1, as the probes sit one pixel away from the
// corners.
Frame InsideDarkBorder(const KeyBitmap& bitmap) {
  const auto is_dark = [&](Axis axis, PixelPoint probe) {
    // The probe lies beside the corner because the corner belongs to the crossing edge as well. A
    // rule pixel there settles the matter without a look at the whole line.
    return !IsRulePixel(bitmap.At(probe.x, probe.y)) &&
           BitmapLineMostlyDarkRgb(bitmap, axis, axis == Axis::X ? probe.y : probe.x);
  };
  const int width = bitmap.width(), height = bitmap.height();
  Frame frame{{0, width}, {0, height}};
  if (is_dark(Axis::Y, {0, 1})) ++frame.x.begin;
  if (is_dark(Axis::X, {1, 0})) ++frame.y.begin;
  // The far side needs a third line: at a width of 2, trimming both sides would leave the empty
  // range {1, 1}.
  if (width > 2 && is_dark(Axis::Y, {width - 1, height - 2})) --frame.x.end;
  // The probed column follows the trim just made: at a width of 10 it is 8, or 7 once the right
  // column is gone. This step must therefore stay behind the one for the columns.
  if (height > 2 && is_dark(Axis::X, {frame.x.end - 2, height - 1})) --frame.y.end;
  return frame;
}

bool SidesMostlyRuled(const KeyBitmap& bitmap, const Frame& frame, Axis axis) {
  constexpr int kMaxMissing = 5, kShortSide = 5;  // pixels
  // A side that runs along `axis` is numbered in the other direction, so its line numbers come
  // from the other range.
  const CJXQDFLR_IntRange along = frame[axis], across = frame[Other(axis)];
  if (along.end == 2 && across.end >= 3) return true;  // the ends of a double rule

  // Of 20 pixels 4 may be missing, of 5 only one (0.35 * 5 = 1.75), and of 100 no more than 5,
  // because the fixed limit then takes over.
  const float missing_share = along.end > kShortSide ? 0.2f : 0.35f;
  return std::ranges::all_of(std::array{across.begin, across.end - 1}, [&](int line) {
    const int missing = along.Length() - MeasureInk(bitmap, axis, line, along).pixels;
    return missing <= kMaxMissing && missing <= missing_share * along.end;
  });
}

// ---- FindRuledOppositeEdges

// Rounding puts the pieces of one rule into neighbouring rows, so the inner row may stand in for the outer.
int CountUnruled(const KeyBitmap& bitmap, Edge rows) {
  const std::span<const Argb> outer = bitmap.Row(rows.outer), inner = bitmap.Row(rows.inner);
  int count = 0;
  // A rule that steps from the outer to the inner row halfway along has no unruled column at all.
  for (size_t x = 0; x < outer.size(); ++x) count += !IsRulePixel(outer[x]) && !IsRulePixel(inner[x]);
  return count;
}

// An edge may be nearly solid or dashed. Of 250 pixels a solid one may lack 2, or 12 if lenient. A
// dashed one may lack 37, but then both edges need the same extent, gaps of one pixel at most and
// 50 ruled pixels.
bool BothEdgesRuled(const KeyBitmap& bitmap, Axis axis, bool lenient) {
  constexpr float kMissingOfDashed = 0.15f;
  constexpr int kLeastInkOfDashed = 50;
  const float missing_of_solid = lenient ? 0.05f : 0.01f;
  // With three rows both edges would borrow the same middle row, and a single rule there could
  // pass for two. Only rows qualify, since CountUnruled compares rows.
  const bool inner_stands_in = lenient && axis == Axis::X && bitmap.height() > 3;

  const int length = LineLength(bitmap, axis);
  const auto [first_edge, last_edge] = EdgesAlong(bitmap, axis);
  const LineInk first = MeasureInk(bitmap, axis, first_edge.outer);
  const LineInk last = MeasureInk(bitmap, axis, last_edge.outer);
  // The weaker edge decides for both. The dashed test uses this count of the outer lines even
  // where the inner rows have lowered `missing`.
  const int least_ink = std::min(first.pixels, last.pixels);
  const int missing = inner_stands_in
                          ? std::max(CountUnruled(bitmap, first_edge), CountUnruled(bitmap, last_edge))
                          : length - least_ink;
  if (missing <= missing_of_solid * length) return true;
  return missing <= kMissingOfDashed * length && least_ink >= kLeastInkOfDashed &&
         first.extent == last.extent && first.widest_gap <= 1 && last.widest_gap <= 1;
}

// ---- Frames of graphics or rules

// Enough to be more than a stray mark, too little to be what the picture shows.
bool IsMinorShare(int pixels, const ColorHistogram& histogram) {
  // Of 100 coloured pixels, 10 to 50 pass; of 20, 3 to 10. Below 6 the lower bound exceeds the
  // upper one and nothing passes.
  return pixels >= std::max(3, histogram.colored / 10) && pixels <= histogram.colored / 2;
}

// ---- LayerHasMostlyClosedFrame

std::optional<BitmapLineSet> OpenSidesOfFrame(const KeyBitmap& bitmap, const Frame& frame) {
  if (bitmap.IsEmpty()) return std::nullopt;
  BitmapLineSet open;
  int not_in_one_piece = 0;
  for (const Axis axis : base::kAxes) {
    for (const int line : {frame[Other(axis)].begin, frame[Other(axis)].end - 1}) {
      const LineInk ink = MeasureInk(bitmap, axis, line, frame[axis]);
      // One missing pixel makes a side open, but a short line without gaps is still in one piece.
      // A side without ink is open and not in one piece.
      if (ink.pixels < frame[axis].Length()) open[axis].push_back(line);
      not_in_one_piece += ink.runs != 1;
    }
  }
  const size_t open_count = RowLines(open).size() + ColumnLines(open).size();
  // With two open sides, at least one must be a single run. A closed frame gives an empty set,
  // which callers must tell apart from nullopt.
  if (open_count > 2 || (open_count == 2 && not_in_one_piece >= 2)) return std::nullopt;
  return open;
}

Frame WholeFrame(const KeyBitmap& bitmap) { return {bitmap.Bounds().Columns(), bitmap.Bounds().Rows()}; }

}  // namespace

bool IsBorderMostlyRuled(const KeyBitmap& bitmap, bool skip_dark_border) {
  if (!BothSidesExceed(bitmap, 1)) return false;
  const Frame frame = skip_dark_border ? InsideDarkBorder(bitmap) : WholeFrame(bitmap);
  return SidesMostlyRuled(bitmap, frame, Axis::X) && SidesMostlyRuled(bitmap, frame, Axis::Y);
}

std::optional<Axis> FindRuledOppositeEdges(const KeyBitmap& bitmap, bool lenient) {
  // From three lines on, the inner line of one edge is never the outer line of the other.
  if (!BothSidesExceed(bitmap, 2)) return std::nullopt;
  for (const Axis axis : base::kAxes) {
    if (BothEdgesRuled(bitmap, axis, lenient)) return axis;
  }
  return std::nullopt;
}

bool MarkFramedLayer(const KeyBitmap& bitmap) {
  // A refused picture stays untouched. Passing also means at least two pixels each way, so the
  // four corners are different pixels.
  if (!HasRuledEdges(bitmap)) return false;
  for (const int y : {0, bitmap.height() - 1}) {
    for (const int x : {0, bitmap.width() - 1}) {
      Argb& corner = bitmap.Row(y)[x];
      // The edges may pass with gaps, so a corner can lack its rule. The old value of the corner
      // chooses what is added to it, and the pixel changes in place although the bitmap is const.
      corner |= corner & kRuleChannel ? kKeyBlank : kKeyRule;
    }
  }
  FillPixelRect(bitmap, kKeyTint, bitmap.Bounds());
  return true;
}

int CountRuledSidePairs(const ColorHistogram& histogram, const KeyBitmap& bitmap, bool many_runs) {
  constexpr float kSolid = 0.95f, kTooFewDotsPerPixel = 0.15f;
  const int too_few_dots = many_runs ? 4 : 2;
  if (histogram.CountWhere(IsGraphicOrRulePixel) > 0 || !BothSidesExceed(bitmap, 2)) return 0;

  return static_cast<int>(std::ranges::count_if(base::kAxes, [&](Axis axis) {
    const int length = LineLength(bitmap, axis);
    return std::ranges::all_of(EdgesAlong(bitmap, axis), [&](Edge edge) {
      // A mostly dark outer line is skipped in favour of its neighbour, and the two edges choose
      // independently. Of 50 pixels, 48 make a line solid.
      const int line = BitmapLineMostlyDarkRgb(bitmap, axis, edge.outer) ? edge.inner : edge.outer;
      const LineInk ink = MeasureInk(bitmap, axis, line);
      return ink.pixels > kSolid * length || ink.IsDotted(length, too_few_dots, kTooFewDotsPerPixel);
    });
  }));
}

bool LayerHasThinFrame(const ColorHistogram& histogram, const KeyBitmap& bitmap) {
  constexpr float kAcross = 0.95f;
  if (!BothSidesExceed(bitmap, 4) || !IsMinorShare(histogram.CountWhere(IsRulePixel), histogram) ||
      !IsMinorShare(histogram.CountWhere(IsGraphicPixel), histogram)) {
    return false;
  }
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    const auto is_drawn = [&](int line) {
      // The largest run counts and not the sum: a single gap in the middle of a 100-pixel edge
      // leaves runs of about 50, and more than 95 are needed.
      return CollectGraphicOrRuledRuns(bitmap, axis, line).ExtremeLength(Extreme::kLargest) >
             kAcross * LineLength(bitmap, axis);
    };
    // An edge two pixels thick fails, because its inner line is drawn as well.
    return std::ranges::all_of(EdgesAlong(bitmap, axis),
                               [&](Edge edge) { return is_drawn(edge.outer) && !is_drawn(edge.inner); });
  });
}

bool LayerHasFullFrame(const ColorHistogram& histogram, const KeyBitmap& bitmap) {
  constexpr float kMostPainted = 0.8f, kMostOfOneMark = 0.4f, kAcross = 0.92f;
  if (!BothSidesExceed(bitmap, 9) || histogram.colored > kMostPainted * histogram.total ||
      histogram.CountWhere(IsRulePixel) > kMostOfOneMark * histogram.total ||
      histogram.CountWhere(IsGraphicPixel) > kMostOfOneMark * histogram.total) {
    return false;
  }
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const auto is_drawn = [&](int line) {
      // Pixels are summed here, so gaps do no harm as they do in LayerHasThinFrame: 56 of 60 are
      // enough, wherever the other 4 lie.
      return CountOnLine<IsGraphicOrRulePixel>(bitmap, axis, line) > kAcross * LineLength(bitmap, axis);
    };
    return std::ranges::all_of(EdgesAlong(bitmap, axis),
                               [&](Edge edge) { return is_drawn(edge.outer) || is_drawn(edge.inner); });
  });
}

bool ShadedLayerWithParallelRules(const ColorHistogram& histogram, const KeyBitmap& bitmap) {
  constexpr float kLeastShaded = 0.8f, kLeastSpread = 0.33f, kAcross = 0.95f, kUnbrokenShading = 0.85f;
  constexpr int kMaxMissing = 3;  // pixels
  if (!BothSidesExceed(bitmap, 4) || !IsMinorShare(histogram.CountWhere(IsRulePixel), histogram) ||
      histogram.CountWhere(IsGraphicPixel) < kLeastShaded * histogram.total) {
    return false;
  }
  const RunMaps runs = FindRunMaps(bitmap);
  // Rows win if there are any. The next test then refuses rulings in the other direction, and its
  // minimum of two keeps begin() and rbegin() valid.
  const Axis axis = RowLines(runs).empty() ? Axis::Y : Axis::X;
  if (runs[axis].size() < 2 || !runs[Other(axis)].empty() || AdjacentIndexRatios(LinesOf(runs))) return false;

  const int length = LineLength(bitmap, axis), lines = LineCount(bitmap, axis);
  const auto [first, first_run] = *runs[axis].begin();
  const auto [last, last_run] = *runs[axis].rbegin();
  const int shorter = std::min(first_run, last_run);
  // Both length limits hold: 40 pixels need a run of 38 because of the share, 200 need 197 because
  // of the 3 pixels that may be missing.
  if (last - first < kLeastSpread * lines || shorter < kAcross * length || shorter < length - kMaxMissing) {
    return false;
  }
  // The lines counted run across the rulings, so the shading has to continue through them. The two
  // edge lines are left out, as an unshaded one would break every count.
  const PixelRect between_edges = PixelRect::FromRanges(axis, {0, length}, {1, lines - 1});
  return CountUnbrokenLines<IsGraphicPixel>(bitmap, between_edges, Other(axis)) > kUnbrokenShading * length;
}

std::optional<BitmapLineSet> LayerHasMostlyClosedFrame(const KeyBitmap& bitmap) {
  return OpenSidesOfFrame(bitmap, WholeFrame(bitmap));
}

std::optional<BitmapLineSet> LayerHasMostlyClosedFrame(const KeyBitmap& bitmap, const RunMaps& runs,
                                                       Edition edition) {
  constexpr float kMostThickRows = 0.3f;
  constexpr PerEdition<float> kMostThickColumns{.full = 0.4f, .lite = 0.3f};
  const std::optional<PerAxis<float>> thick = AdjacentIndexRatios(LinesOf(runs));
  // No ratios at all means that nothing is too thick.
  if (thick && (thick->x > kMostThickRows || thick->y > kMostThickColumns[edition])) return std::nullopt;

  Frame frame;
  for (const Axis axis : base::kAxes) {
    const auto side_at = [&](Edge edge) {
      // The run map is asked first, so no pixels are read where a small picture has no inner line.
      const bool lies_inside = !runs[axis].contains(edge.outer) && runs[axis].contains(edge.inner) &&
                               BitmapLineMostlyDarkRgb(bitmap, axis, edge.outer);
      return lies_inside ? edge.inner : edge.outer;
    };
    const auto [first, last] = EdgesAlong(bitmap, axis);
    // The rulings along one axis bound the range of the other. The end is exclusive, hence the +
    // 1. Open sides are reported by their number in the whole picture, so 1 and not 0 for a first
    // side that lies inside.
    frame[Other(axis)] = {side_at(first), side_at(last) + 1};
  }
  return OpenSidesOfFrame(bitmap, frame);
}

}  // namespace layout
