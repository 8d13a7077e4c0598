/*
 * Decides whether the rulings of a region enclose all of it. DetectFramedSection tries the edge
 * pixels first and extracts rulings if these do not settle it, while CheckGridFillsBitmap works on
 * rulings found before. Both lay an OuterLines over the bitmap and the positions to measure what
 * lies outside the outermost lines. Both accept a narrow margin as long as it holds little or no
 * text.
 */
#include "layout/generators/tables/frame/framed_section.h"

#include "layout/elements/scans/ruled_edges.h"
#include "layout/generators/tables/frame/region_shape_checks.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// The outermost lines of a grid that has at least two each way, and what lies beyond them.
class OuterLines {
 public:
  OuterLines(const KeyBitmap& bitmap, const BitmapLineSet& positions)
      : bitmap_(bitmap), positions_(positions) {}

  // Taken from the ends of the lists, so these must be sorted and not empty. HasLinesEachWay is
  // checked before an OuterLines is made.
  int First(Axis axis) const { return positions_[axis].front(); }
  int Last(Axis axis) const { return positions_[axis].back(); }
  int LinesBehind(Axis axis) const { return LastLine(bitmap_, axis) - Last(axis); }

  bool AreOnEdges() const {
    return std::ranges::all_of(base::kAxes,
                               [&](Axis axis) { return First(axis) <= 0 && LinesBehind(axis) <= 0; });
  }
  bool AreNearEdges() const {
    constexpr int kNear = 2;  // pixels
    return std::ranges::all_of(base::kAxes,
                               [&](Axis axis) { return First(axis) <= kNear && LinesBehind(axis) <= kNear; });
  }

  // All four are ruled from corner to corner. In a picture that is not tiny, the next line may help out where
  // there is a gap.
  bool AreClosed() const {
    return std::ranges::all_of(base::kAxes, [&](Axis axis) {
      return IsClosed(axis, First(axis), First(axis) + 1) && IsClosed(axis, Last(axis), Last(axis) - 1);
    });
  }

  PixelRect MarginBefore(Axis axis) const { return Margin(axis, {0, First(axis)}); }
  PixelRect MarginBehind(Axis axis) const { return Margin(axis, {Last(axis) + 1, LineCount(bitmap_, axis)}); }

 private:
  bool IsClosed(Axis axis, int line, int next) const {
    constexpr int kTiny = 20;
    // `next` helps only if it is a ruling itself and the axis has more than 20 lines. A hole in
    // the outer line is then filled by a ruled pixel at the same place in the next one.
    const bool next_helps = LineCount(bitmap_, axis) > kTiny && VectorContains(positions_[axis], next);
    const auto is_ruled = [&](int at, int place) {
      return IsRulePixel(axis == Axis::X ? bitmap_.At(place, at) : bitmap_.At(at, place));
    };
    for (int place = First(Other(axis)); place < Last(Other(axis)); ++place) {
      if (!is_ruled(line, place) && !(next_helps && is_ruled(next, place))) return false;
    }
    return true;
  }
  static bool VectorContains(const std::vector<int>& lines, int line) {
    return std::ranges::binary_search(lines, line);
  }

  PixelRect Margin(Axis axis, CJXQDFLR_IntRange lines) const {
    return PixelRect::FromRanges(axis, Along(bitmap_.Bounds(), axis), lines);
  }

  const KeyBitmap& bitmap_;
  const BitmapLineSet& positions_;
};

bool HasLinesEachWay(const BitmapLineSet& positions) {
  return positions.x.size() >= 2 && positions.y.size() >= 2;
}

bool IsWholePage(const TableRegion& region) {
  const CJXQDFLR_Rect box = BoxOf(region.section()), page = region.context().GetPageRect();
  return FloatNearlyEqual(box.left, page.left) && FloatNearlyEqual(box.right, page.right) &&
         FloatNearlyEqual(box.bottom, page.bottom) && FloatNearlyEqual(box.top, page.top);
}

bool EdgesAreRuled(const TableRegion& region, const KeyBitmap& bitmap) {
  // An empty list of elements counts as text too, since `all_of` holds for it, and takes the
  // second test unless an area was seen.
  const bool is_text = std::ranges::all_of(region.elements, &CJXQDFLR_ContentElement::IsText);
  return region.seen.area || !is_text ? IsRectOutlineSet(bitmap)
                                      : IsBorderMostlyRuled(bitmap, /*skip_dark_border=*/true);
}

// More text than might stick out of the frame.
bool MarginHoldsText(const KeyBitmap& bitmap, const PixelRect& margin, float allowed_share) {
  // An empty margin passes, as 0 is not more than 0.
  return static_cast<float>(bitmap.Count<IsTextPixel>(margin)) >
         allowed_share * static_cast<float>(margin.Area());
}

// Between the rulings, the text ends just where they do; so what lies below the last one is its own descent.
bool LastTextEndsAtLastRule(const TableRegion& region) {
  constexpr size_t kMaxElements = 9999;
  constexpr float kNearlyAll = 0.9f;
  if (region.elements.size() > kMaxElements) return false;
  CJXQDFLR_Rect text, rules;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (element->IsText()) text.Union(box);
    if (element->IsPath() && box.Width() > box.Height() && box.IsRuleLike()) rules.Union(box);
  }
  // The box around the rules must cover more than nine tenths of the section, so that a lone
  // underline does not stand for a grid. The text may then reach below the last rule by less than
  // one pixel.
  return !text.IsInvalid() && !rules.IsInvalid() &&
         rules.Area() > kNearlyAll * BoxOf(region.section()).Area() &&
         rules.bottom - text.bottom < region.pixel_size();
}

}  // namespace

bool DetectFramedSection(TableRegion& region, const KeyBitmap& bitmap) {
  constexpr int kLeastSide = 3;  // pixels
  constexpr float kMostMargin = 0.050001f, kTextBefore = 0.2f, kTextBehind = 0.5f;
  if (std::min(bitmap.width(), bitmap.height()) < kLeastSide) return false;
  if (EdgesAreRuled(region, bitmap)) return true;
  if (!ExtractRulingLines(region, {.bitmap = bitmap}) || !HasLinesEachWay(region.rulings.positions))
    return false;

  const OuterLines frame(bitmap, region.rulings.positions);
  // A section as large as the page is allowed no margin at all.
  if (!frame.AreNearEdges() || !frame.AreClosed() || (IsWholePage(region) && !frame.AreOnEdges()))
    return false;
  // The margins of both sides add up: 60 lines allow 3, and 20 or fewer allow 1. Text may fill a
  // fifth of the margin before the grid, and half of the one behind it.
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const int margins = frame.First(axis) + frame.LinesBehind(axis);
    return static_cast<float>(margins) <=
               std::max(1.0f, kMostMargin * static_cast<float>(LineCount(bitmap, axis))) &&
           !MarginHoldsText(bitmap, frame.MarginBefore(axis), kTextBefore) &&
           !MarginHoldsText(bitmap, frame.MarginBehind(axis), kTextBehind);
  });
}

bool CheckGridFillsBitmap(const TableRegion& region) {
  constexpr float kMostText = 0.4f;
  if (!HasLinesEachWay(region.rulings.positions)) return false;
  const KeyBitmap bitmap = region.picture();
  const OuterLines frame(bitmap, region.rulings.positions);
  // A grid on the edges is accepted at once, without the search for an inner table.
  if (frame.AreOnEdges()) return true;
  if (!frame.AreNearEdges()) return false;

  const auto is_free = [&](Axis axis, int line) {
    return IsBitmapLineBlank(bitmap, axis, line) || BitmapLineMostlyDark(bitmap, axis, line);
  };
  for (const Axis axis : base::kAxes) {
    for (int line = 0; line < frame.First(axis); ++line) {
      if (!is_free(axis, line)) return false;
    }
  }
  // To the right, stray text is tolerated: in a picture 100 pixels high, a column may hold up to
  // 40 text pixels. To the left and above, one line that is neither blank nor mostly dark is
  // enough to refuse.
  for (int column = frame.Last(Axis::Y) + 1; column < bitmap.width(); ++column) {
    if (!is_free(Axis::Y, column) && static_cast<float>(CountOnLine<IsTextPixel>(bitmap, Axis::Y, column)) >
                                         kMostText * static_cast<float>(bitmap.height())) {
      return false;
    }
  }
  for (int row = frame.Last(Axis::X) + 1; row < bitmap.height(); ++row) {
    // Below the grid, content is accepted in a margin of exactly one row, and there only as the
    // descent of the last text.
    if (!is_free(Axis::X, row) && (frame.LinesBehind(Axis::X) != 1 || !LastTextEndsAtLastRule(region)))
      return false;
  }
  return !HasFramedInnerTable(region);
}

}  // namespace layout
