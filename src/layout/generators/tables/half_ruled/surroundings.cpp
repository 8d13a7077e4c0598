/*
 * Compares the rulings of a region with what surrounds them: a panel behind the section, the
 * region's own edges, the margins, and content before or behind a framed block. The four entry
 * points are independent of one another and change nothing. Lengths and positions come from
 * region.rulings, but whether a frame is closed is decided on the pixels of the picture, so both
 * must describe the same region.
 */
#include "layout/generators/tables/half_ruled/surroundings.h"

#include "layout/generators/tables/half_ruled/frame_shapes.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/marks/mark_profile.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

constexpr float kNearlyAll = 0.95f;

// The comparison is strict, so an empty whole gives false even for an empty part.
bool IsNearlyAll(int64_t part, int64_t whole) {
  return static_cast<float>(part) > kNearlyAll * static_cast<float>(whole);
}

// Whether an element that contains the section has that one for its ground.
bool IsBackgroundAbove(const CJXQDFLR_StructureElement& section, const CJXQDFLR_StructureElement& ground) {
  const CJXQDFLR_StructureElement* above = section.GetOwner();
  // Looks at the owner and at the owner's owner, and no higher.
  for (int level = 0; above && level < 2; ++level, above = above->GetOwner()) {
    const ElementRef* const reference = above->FindAttr(attr::kBackgroundRef);
    if (reference && reference->Get() == &ground) return true;
  }
  return false;
}

// A panel of the section's size beside it in the tree; null when there is none.
const CJXQDFLR_StructureElement* FindBackgroundSibling(const CJXQDFLR_StructureElement& section) {
  constexpr float kMostOutside = 6, kLeastRatio = 0.9f;
  const CJXQDFLR_Rect own = BoxOf(section);
  if (!section.GetOwner() || !own.HasArea()) return nullptr;
  // A short side of 100 gives 0.94; one of 40 would give 0.85 and is raised to 0.9. HasArea has
  // ruled out a division by zero.
  const float ratio = std::max(1 - kMostOutside / own.ShortSide(), kLeastRatio);
  for (const CJXQDFLR_StructureElement* child : Children(*section.GetOwner())) {
    // A panel that an owner already names as its ground belongs to that owner, and is no frame of
    // this section.
    if (child != &section && !child->Is(StructureType::kArtifacts) && !IsBackgroundAbove(section, *child) &&
        BoxOf(*child).NearlyContains(own, ratio) &&
        HasCode(*child, attr::kPlacement, Placement::kBackground)) {
      return child;
    }
  }
  return nullptr;
}

// From the first to the last of the longest lines.
struct LongestLines {
  explicit LongestLines(const RunMap& lengths) {
    for (const auto& [line, run] : lengths) {
      if (run > length) length = run, first = line;
      if (run == length) last = line;
    }
  }
  int length = 0, first = 0, last = 0;
};

}  // namespace

std::optional<CJXQDFLR_Rect> FindBackgroundFrame(const TableRegion& region) {
  const CJXQDFLR_StructureElement* const ground = FindBackgroundSibling(region.section());
  if (!ground) return std::nullopt;
  const PixelRect lines = MeasureGridExtent(region.picture(), region.rulings.positions);
  const auto reaches = [](int extent, int whole) {
    return static_cast<float>(extent) >= kNearlyAll * static_cast<float>(whole);
  };
  const bool is_framed = reaches(lines.width, region.width()) && reaches(lines.height, region.height()) &&
                         IsBoxFullyFramed(region, lines);
  // The result is the box of the panel, not the extent of the rulings, which may fall short of the
  // region by a twentieth each way.
  return is_framed ? std::optional(BoxOf(*ground)) : std::nullopt;
}

bool IsLineBoxFramed(const TableRegion& region, const PixelRect& lines) {
  constexpr int kFewestEdges = 3;
  if (region.rulings.rows().size() < 2 || region.rulings.columns().size() < 2) return false;
  const LongestLines rows(region.rulings.lengths.x), columns(region.rulings.lengths.y);
  const int width = columns.last - columns.first, height = rows.last - rows.first;
  // No line may be longer than the box that the longest ones span: with rows at 0 and 99, columns
  // may have at most 100 pixels. The box must also equal the extent of all rulings, so none lies
  // outside.
  if (width <= 0 || height <= 0 || height < columns.length - 1 || width < rows.length - 1 ||
      !(lines == PixelRect{columns.first, rows.first, width + 1, height + 1})) {
    return false;
  }
  // Each comparison counts as 0 or 1. Three sides must lie on the edge of the region; the fourth
  // may stand further in.
  const int edges = (rows.last == region.height() - 1) + (columns.last == region.width() - 1) +
                    (rows.first == 0) + (columns.first == 0);
  return edges >= kFewestEdges && IsClosedFrame(region.picture(), lines) &&
         IsNearlyAll(lines.Area(), region.picture().Bounds().Area());
}

bool CheckMarginStrips(const KeyBitmap& picture, const PixelRect& lines) {
  constexpr float kMostlyGraphic = 0.8f, kMuchText = 0.2f;
  const MarkProfile profile(picture);
  const auto is_free = [&](Axis axis, CJXQDFLR_IntRange margin, int edge, int outer) {
    const int length = LineLength(picture, axis), count = LineCount(picture, axis);
    if (margin.Length() <= 0) return true;
    // An outermost ruling that covers less than half of its line bounds nothing, so the text
    // beyond it does not matter: 49 of 100 pixels pass here, 50 go on to the next tests.
    if (edge < 0 || edge >= count || 2 * profile(axis, edge).rule.count < length) return true;
    if (IsNearlyAll(profile(axis, outer).graphic.count, length)) return true;
    const PixelRect strip = PixelRect::FromRanges(axis, Along(picture.Bounds(), axis), margin);
    // What fails is a strip with text on more than a fifth of its area, unless graphics cover more
    // than four fifths of it.
    const auto area = static_cast<float>(strip.Area());
    return static_cast<float>(picture.Count<IsGraphicPixel>(strip)) > kMostlyGraphic * area ||
           static_cast<float>(picture.Count<IsTextPixel>(strip)) <= kMuchText * area;
  };
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const CJXQDFLR_IntRange extent = Across(lines, axis);
    const int count = LineCount(picture, axis);
    // The range ends are exclusive, so the last ruling is at end - 1, and the margin behind it
    // starts at end.
    return is_free(axis, {0, extent.begin}, extent.begin, 0) &&
           is_free(axis, {extent.end, count}, extent.end - 1, count - 1);
  });
}

std::optional<PixelRect> FindDetachedBlock(const TableRegion& region) {
  const KeyBitmap picture = region.picture();
  const RunMaps& lengths = region.rulings.lengths;
  if (lengths.x.size() < 2 || lengths.y.size() < 2) return std::nullopt;
  const PerAxis<int> longest{LongestLines(lengths.x).length, LongestLines(lengths.y).length};
  const bool has_full_rows = longest.x == picture.width();
  const Axis axis = has_full_rows ? Axis::X : Axis::Y, across = Other(axis);
  const int count = LineCount(picture, axis);
  // A cross line over the whole height, or all but one pixel of it, would tie the block to what
  // lies beside it.
  if (longest[axis] != LineLength(picture, axis) || longest[across] >= count - 1) return std::nullopt;

  // The longest ruled run on the first cross line is taken for one side of the frame, and gives
  // the lines that the block covers.
  const CJXQDFLR_IntRangeSet edge = picture.Runs<IsRulePixel>(across, 0);
  const CJXQDFLR_IntRange block = edge.At(edge.ExtremeIntLengthIndex(Extreme::kLargest));
  const auto box_of = [&](CJXQDFLR_IntRange lines) {
    return PixelRect::FromRanges(axis, Along(picture.Bounds(), axis), lines);
  };
  if (block.IsNull() || static_cast<float>(block.Length()) < kNearlyAll * static_cast<float>(count) ||
      !IsRectOutlineSet(picture, box_of(block))) {
    return std::nullopt;
  }
  // A strip counts as something apart only if at least one of its lines has no ruling pixel at
  // all. A single line is too little.
  const auto has_unruled_line = [&](CJXQDFLR_IntRange lines) {
    return lines.Length() > 1 &&
           picture.Project<IsRulePixel>(box_of(lines), across).TotalLength() < lines.Length();
  };
  const bool is_apart = has_unruled_line({0, block.begin}) || has_unruled_line({block.end, count});
  return is_apart ? std::optional(box_of(block)) : std::nullopt;
}

}  // namespace layout
