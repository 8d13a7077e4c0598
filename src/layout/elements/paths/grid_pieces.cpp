// Finds a small grid, such as the boxes of a comb field, that is one filled path of thin bars. The two edges
// of each bar must make one unbroken ruling, and no two rulings may lie side by side.

#include "layout/basics/rule_thickness.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/pixel_grid.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_picture.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/scans/bitmap_runs.h"

namespace layout {
namespace {

// In page units.
constexpr float kWidestGrid = 50;  // on its short side
constexpr float kDotReach = 1;     // points

constexpr int kMaxCells = 1 << 20;  // each as wide as a rule is thick; beyond that no grid is small

// In the picture.
constexpr int kSolidAlpha = 210;
constexpr int kLeastRun = 3;     // pixels that make a line
constexpr int kThickestRow = 2;  // pixels
constexpr float kLeastBlank = 0.55f, kMostRuledRows = 0.75f;

// Thin bars look paler than their fill colour; what shows that very colour is an area.
bool IsPlainFill(const CJXQDFLR_PathElement& path) {
  const std::optional<Argb> shown = GetElementColor(path);
  return shown && shown == GetPathFillColor(*path.link());
}

bool HasSolidRun(const PathPicture& picture, int y) {
  int run = 0;
  for (int x = 0; x < picture.bounds().width; ++x) {
    const int alpha = picture.AlphaAt(x, y);
    if (alpha < kFaintestInk) run = 0;
    if (alpha >= kSolidAlpha && ++run == kLeastRun) return true;
  }
  return false;
}

bool ShowsThinLines(const PathPicture& picture) {
  CJXQDFLR_IntRangeSet ruled;
  for (int y = 0; y < picture.bounds().height; ++y) {
    if (HasSolidRun(picture, y)) ruled.Insert(CJXQDFLR_IntRange::At(y));
  }
  return picture.TransparentShare(picture.bounds()) >= kLeastBlank &&
         ruled.TotalLength() <= kMostRuledRows * picture.bounds().height &&
         ruled.ExtremeLength(Extreme::kLargest) <= kThickestRow;
}

struct Edges {
  PerAxis<std::vector<CJXQDFLR_Rect>> along;
  std::vector<CJXQDFLR_Rect> dots;  // the ends of bars
};

bool MeetsAnotherShape(const CJXQDFLR_PathElement& path, int shape) {
  const CJXQDFLR_Rect box = path.GetShapeRect(shape);
  for (int other = path.GetShapeRange().begin; other < path.GetShapeRange().end; ++other) {
    if (other != shape && path.GetShapeRect(other).Meets(box)) return true;
  }
  return false;
}

std::optional<Edges> SortEdges(const CJXQDFLR_PathElement& path, float thickness) {
  for (int shape = path.GetShapeRange().begin; shape < path.GetShapeRange().end; ++shape) {
    if (IsRuleOrDot(path.GetShapeRect(shape), thickness) && !MeetsAnotherShape(path, shape))
      return std::nullopt;
  }
  Edges edges;
  for (int index = path.GetSegmentRange().begin; index < path.GetSegmentRange().end; ++index) {
    const CJXQDFLR_Rect edge = path.GetSegmentRect(index);
    if (!IsRuleOrDot(edge, thickness)) return std::nullopt;
    (edge.LongSide() < thickness ? edges.dots : edges.along[LongAxis(edge)]).push_back(edge);
  }
  return edges;
}

// False when a ruling is too thick or has a gap.
bool JoinIntoRulings(std::span<const CJXQDFLR_Rect> edges, Axis axis, float thickness,
                     RulingPieces& rulings) {
  CJXQDFLR_RangeList tracks;
  for (const CJXQDFLR_Rect& edge : edges) tracks.InsertRange(Across(edge, axis));
  tracks.MergeCloserThan(thickness / 2);
  if (tracks.ExtremeLength(Extreme::kLargest) > thickest::kPlainRule) return false;

  std::vector<CJXQDFLR_RangeList> covered(tracks.Count());
  for (const CJXQDFLR_Rect& edge : edges) {
    covered[tracks.FindContainingRange(Across(edge, axis))].InsertRange(Along(edge, axis));
  }
  for (int track = 0; track < tracks.Count(); ++track) {
    if (covered[track].Count() != 1) return false;
    rulings.push_back(CJXQDFLR_Rect::FromRanges(axis, covered[track].Front(), tracks.At(track)));
  }
  return true;
}

RulingPieces FindRulings(const CJXQDFLR_PathElement& path, float thickness) {
  const std::optional<Edges> edges = SortEdges(path, thickness);
  if (!edges) return {};
  RulingPieces rulings;
  for (const Axis axis : base::kAxes) {
    if (!JoinIntoRulings(edges->along[axis], axis, thickness, rulings)) return {};
  }
  const auto lies_on_a_ruling = [&](const CJXQDFLR_Rect& dot) {
    return std::ranges::any_of(rulings, [&](const CJXQDFLR_Rect& ruling) {
      return ruling.Inflated(kDotReach, kDotReach).Contains(dot);
    });
  };
  if (!std::ranges::all_of(edges->dots, lies_on_a_ruling)) return {};
  return rulings;
}

// Whether the rulings, drawn at the resolution at which tables are read, are separate rows and columns.
bool ReadAsGrid(const RulingPieces& rulings, const CJXQDFLR_PixelGrid& grid) {
  const std::optional<PixelRect> all = ClipRectToGrid(grid, grid.rect);
  if (!all || all->Area() > kMaxCells) return false;
  std::vector<Argb> pixels(all->Area(), kKeyBlank);
  const KeyBitmap bitmap(pixels.data(), all->width, all->height, all->width);
  for (const CJXQDFLR_Rect& ruling : rulings) {
    const std::optional<PixelRect> cells = ClipRectToGrid(grid, ruling);
    if (!IsRuleOrDot(ruling, grid.cell) || !cells || !all->Contains(*cells)) return false;
    bitmap.Mark(*cells, kKeyRule);
  }
  const BitmapLineSet lines = FindBitmapLines(bitmap, kLeastRun);
  return !RowLines(lines).empty() && !ColumnLines(lines).empty() && !AdjacentIndexRatios(lines);
}

}  // namespace

RulingPieces PathElementGridPieces(const CJXQDFLR_PathElement& path, float thickness) {
  const std::optional<PieceKind> kind = path.GetPieceKind();
  if (kind.value_or(PieceKind::kGridOfBars) != PieceKind::kGridOfBars) return {};
  if (path.HasClip() || path.CarriesText() || path.GetPartCounts().curved > 0) return {};
  if (path.IsStrokedPath() || !path.IsFilledPath() || path.GetOpacity(Paint::kFill) < kFaintestInk) {
    return {};
  }
  const CJXQDFLR_Rect box = path.GetBBox().Intersection(path.GetRecognizeContext().GetPageRect());
  if (box.IsEmpty() || box.ShortSide() > kWidestGrid || IsRuleOrDot(box, thickness)) return {};
  if (!kind && IsPlainFill(path)) {
    path.SetPieceKind(PieceKind::kPlainFill);
    return {};
  }

  RulingPieces rulings = FindRulings(path, thickness);
  if (rulings.empty() || !ReadAsGrid(rulings, {box, thickness})) return {};
  const std::optional<PathPicture> picture = PathPicture::RenderThumbnail(path, box);
  if (!picture || !ShowsThinLines(*picture)) return {};
  path.SetPieceKind(PieceKind::kGridOfBars);
  return rulings;
}

}  // namespace layout
