/*
 * Presents a range of a path's parts as one content element, and works out the boxes of images and
 * shadings. Parts share one numbering, segments first and shapes after them; the range picks from
 * it, and the rect functions place a part in the wanted space and cut it to the clip. The geometry
 * comes from a cache for the job, while page rects and clips are kept in the element. A change of
 * range therefore trims the range to what is visible and then drops what was kept.
 */
#include "layout/elements/path_element.h"

#include "layout/elements/ink/element_ink.h"
#include "layout/elements/paths/path_shapes.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/paths/thick_borders.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

std::shared_ptr<const PathAnatomy> AnatomyOf(const CJXQDFLR_PageObjectElement& link) {
  return link.GetRecognizeContext().PerJob<PathShapeCache>().AnatomyOf(*link.GetPageObject()->AsPath());
}

// Segments count only in a painted path, shapes only in a filled one or where no segments were
// counted. So a path with no paint has shapes alone, a stroked one normally segments alone, and a
// filled one can have both.
CJXQDFLR_PathElement::PartCounts CountParts(const CJXQDFLR_PageObjectElement& link) {
  const CJXQPDF_PathObject& path = *link.GetPageObject()->AsPath();
  const auto anatomy = AnatomyOf(link);
  const bool filled = PathIsFilled(path);
  const SegmentCounts segments =
      filled || PathIsStroked(path) ? anatomy->GetPathPartCounts() : SegmentCounts{};
  CJXQDFLR_PathElement::PartCounts counts{segments.straight, segments.curved};
  if (filled || counts.Segments() == 0) counts.shapes = anatomy->GetPathShapeCount();
  return counts;
}

CJXQDFLR_Rect ShrunkToInk(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) {
  // Only some editions look at the ink. The others keep the box as it is, and so does an element
  // for which no ink box is found.
  constexpr Editions kLooksAtInk = kFullOnly;
  return kLooksAtInk[element.GetVersion()] ? GetElementInkBoxWithin(element, box).value_or(box) : box;
}

CJXQDFLR_ElementPartList& MadeOnFirstUse(std::unique_ptr<CJXQDFLR_ElementPartList>& list) {
  if (!list) list = std::make_unique<CJXQDFLR_ElementPartList>();
  return *list;
}

}  // namespace

// The link is copied into the call, not moved, because CountParts reads it in the same argument
// list and the order of evaluation is not fixed.
CJXQDFLR_PathElement::CJXQDFLR_PathElement(LinkRef link, CJXQDFLR_IntRange range,
                                           CJXQDFLR_StructureElement* owner)
    : CJXQDFLR_PathElement(link, range, owner, CountParts(*link)) {}

CJXQDFLR_PathElement::CJXQDFLR_PathElement(LinkRef link, CJXQDFLR_IntRange range,
                                           CJXQDFLR_StructureElement* owner, PartCounts counts)
    : CJXQDFLR_ContentElement(kKind, std::move(link), owner),
      counts_(counts),
      range_{0, counts.Segments() + counts.shapes} {
  // An invalid range stands for all parts; a valid one is cut to the parts that exist.
  if (range.IsValid()) {
    range_ = {std::clamp(range.begin, 0, range_.end), std::clamp(range.end, 0, range_.end)};
  }
  TrimToClip();
}

const CJXQPDF_PathObject& CJXQDFLR_PathElement::GetPathObject() const { return *GetPageObject()->AsPath(); }

bool CJXQDFLR_PathElement::IsFilledPath() const { return PathIsFilled(GetPathObject()); }

bool CJXQDFLR_PathElement::IsStrokedPath() const { return PathIsStroked(GetPathObject()); }

bool CJXQDFLR_PathElement::Shows(Paint paint) const {
  return (paint == Paint::kFill ? IsFilledPath() : IsStrokedPath()) && GetOpacity(paint) > 0;
}

// ---- Parts

CJXQDFLR_IntRange CJXQDFLR_PathElement::GetSegmentRange() const {
  // With 4 segments and 1 shape, the range {2, 5} means segments {2, 4} and shapes {0, 1}, while
  // {0, 3} leaves the shape range empty at {0, 0}.
  return {std::min(range_.begin, counts_.Segments()), std::min(range_.end, counts_.Segments())};
}

CJXQDFLR_IntRange CJXQDFLR_PathElement::GetShapeRange() const {
  return {std::max(range_.begin - counts_.Segments(), 0), std::max(range_.end - counts_.Segments(), 0)};
}

// No shape in the range is told by -1, not by 0.
int CJXQDFLR_PathElement::GetShapePartCount() const {
  return GetShapeRange().HasLength() ? GetShapeRange().Length() : -1;
}

// The count is tested first, so a path without curves need not look up its anatomy.
bool CJXQDFLR_PathElement::PartIsCurve(int index) const {
  return counts_.curved > 0 && SegmentRangeContains(index) && GetPartPoint(index).IsCurve();
}

std::shared_ptr<const PathAnatomy> CJXQDFLR_PathElement::GetAnatomy() const { return AnatomyOf(*link()); }

PathPart CJXQDFLR_PathElement::GetPartPoint(int index) const {
  const auto anatomy = GetAnatomy();
  const PathParts found = anatomy->PartsIn(CJXQDFLR_IntRange::At(index));
  return found.empty() ? PathPart{} : found.front();
}

// The ends are moved to page space but, unlike the rects, not cut to the clip.
CJXQDFLR_Segment CJXQDFLR_PathElement::GetSegmentLine(int index) const {
  CJXQDFLR_Segment line = GetPartPoint(index);
  for (CJXQDFLR_Point* end : {&line.start, &line.end}) link()->GetMatrix().TransformPoint(end->x, end->y);
  return line;
}

PathShape CJXQDFLR_PathElement::GetShapeGroup(int index) const {
  // The index runs over all parts, so the first shape is at counts_.Segments(), not at 0.
  if (index < counts_.Segments() || index >= counts_.Segments() + counts_.shapes) return {};
  // A lone shape is the whole path, so its points are taken without the anatomy.
  if (counts_.shapes == 1) return {{0, static_cast<int>(GetPathObject().path.GetPoints().size())}};
  const auto anatomy = GetAnatomy();
  const int shape = index - counts_.Segments();
  return shape < anatomy->GetPathShapeCount() ? anatomy->GetPathShapes()[shape] : PathShape{};
}

// ---- Boxes

namespace {

// On a page that was laid askew a rule may slant by its own points. Its box in its own space would be that of
// a large rectangle; the turned points give the rule's.
CJXQDFLR_Rect BoxOfTurnedPath(const CJXQ_PathData& part, const CJXQPDF_PathObject& path,
                              const CJXQ_Matrix& matrix) {
  std::vector<CJXQ_PathPoint> points(part.points().begin(), part.points().end());
  for (CJXQ_PathPoint& point : points) matrix.TransformPoint(point.x, point.y);
  if (!path.stroke_style) return GetPathStrokedBox(points, nullptr);
  CJXQ_StrokeStyleData style = *path.stroke_style;
  // The width has to grow with the points, or the margin around them would be in the wrong scale.
  style.line_width = matrix.TransformDistance(style.line_width);
  return GetPathStrokedBox(points, &style);
}

}  // namespace

// Falls back to the clip rect when the link's visible box is empty. The reference points into
// clips_, so it must not be used after ResetCaches.
const CJXQDFLR_Rect& CJXQDFLR_PathElement::GetClip(Space space) const {
  std::optional<CJXQDFLR_Rect>& clip = clips_[static_cast<size_t>(space)];
  if (!clip) {
    clip = link()->GetVisibleBBox(space);
    if (clip->IsEmpty()) clip = GetClipRect(space);
  }
  return *clip;
}

CJXQDFLR_Rect CJXQDFLR_PathElement::PlaceAndClip(const CJXQDFLR_Rect& rect, Space space) const {
  return (space == Space::kPage ? rect.Transformed(GetMatrix()) : rect).Intersection(GetClip(space));
}

CJXQDFLR_Rect CJXQDFLR_PathElement::CalcBBox(Space space) const {
  if (!range_.HasLength()) return {};
  CJXQDFLR_Rect placed;
  if (GetRecognizeContext().askew != 0 && space == Space::kPage) {
    for (int index = range_.begin; index < range_.end; ++index) placed.Union(CalcPartRect(index, space));
  } else {
    const auto anatomy = GetAnatomy();
    CJXQDFLR_Rect box = anatomy->GetPathPartRangeRect(GetSegmentRange());
    for (int shape = GetShapeRange().begin; shape < GetShapeRange().end; ++shape) {
      box.Union(anatomy->GetPathShapeRect(shape));
    }
    placed = PlaceAndClip(box, space);
  }
  return space == Space::kPage ? ThickBorders::BoxAsRule(*link(), placed) : placed;
}

// Takes an index over all parts and does not look at the range.
CJXQDFLR_Rect CJXQDFLR_PathElement::CalcPartRect(int index, Space space) const {
  const auto anatomy = GetAnatomy();
  if (GetRecognizeContext().askew != 0 && space == Space::kPage) {
    const CJXQ_PathData part = index < counts_.Segments()
                                   ? anatomy->ExtractPathParts(CJXQDFLR_IntRange::At(index))
                                   : anatomy->ExtractPathShape(index - counts_.Segments());
    return BoxOfTurnedPath(part, GetPathObject(), GetMatrix()).Intersection(GetClip(space));
  }
  if (index >= counts_.Segments())
    return PlaceAndClip(anatomy->GetPathShapeRect(index - counts_.Segments()), space);
  const CJXQDFLR_Rect segment = PlaceAndClip(anatomy->GetPathPartRangeRect({index, index + 1}), space);
  return space == Space::kPage ? ThickBorders::SideAsRule(*link(), segment) : segment;
}

CJXQDFLR_Rect CJXQDFLR_PathElement::GetPartRect(int index, Space space) const {
  // Object space is neither cached nor checked against the range.
  if (space == Space::kObject) return CalcPartRect(index, space);
  if (!range_.ContainsValue(index)) return {};
  part_rects_.resize(range_.Length());
  // Slots count from range_.begin: with the range {3, 7}, part 5 is in slot 2. Once the range
  // moves, the slots would answer for other parts, so the cache must be cleared with it.
  std::optional<CJXQDFLR_Rect>& rect = part_rects_[index - range_.begin];
  if (!rect) rect = CalcPartRect(index, space);
  return *rect;
}

CJXQDFLR_Rect CJXQDFLR_PathElement::GetSegmentRect(int index, Space space) const {
  return index < counts_.Segments() ? GetPartRect(index, space) : CJXQDFLR_Rect{};
}

CJXQDFLR_Rect CJXQDFLR_PathElement::GetShapeRect(int shape_index, Space space) const {
  if (shape_index < 0 || shape_index >= counts_.shapes) return {};
  return GetPartRect(counts_.Segments() + shape_index, space);
}

// ---- Changes

CJXQDFLR_PathElement& CJXQDFLR_PathElement::SplitOffTail(int index) {
  // The clamp lets any index pass: {2, 8} split at 5 gives {2, 5} and {5, 8}, and split at 10
  // leaves an empty tail. The tail is taken before range_.end is overwritten.
  const CJXQDFLR_IntRange tail{std::clamp(index, range_.begin, range_.end), range_.end};
  range_.end = tail.begin;
  TrimToClip();
  recognised_.reset();
  ResetCaches();
  // The counts are handed on, so both elements number the parts alike and the path is not counted
  // again.
  return GetRecognizeContext().New<CJXQDFLR_PathElement>(link(), tail, GetOwner(), counts_);
}

void CJXQDFLR_PathElement::SetPartRange(CJXQDFLR_IntRange range) {
  // What was recognised belongs to the old range. The comparison is with the trimmed range: if {0,
  // 5} was trimmed to {1, 4}, setting {0, 5} again drops it. The new range is not clamped here, so
  // it must fit the counts.
  if (range != range_) recognised_.reset();
  range_ = range;
  TrimToClip();
  ResetCaches();
}

void CJXQDFLR_PathElement::TrimToClip() {
  // Uses CalcPartRect, as the slots of GetPartRect would shift while range_.begin moves. Only the
  // ends are trimmed: if just parts 1 and 3 of {0, 5} show, {1, 4} remains, with part 2 in it.
  // After the first loop the range is empty or starts with a visible part, so the second can stop
  // at one.
  const auto is_clipped_away = [this](int index) { return CalcPartRect(index, Space::kPage).IsEmpty(); };
  while (range_.HasLength() && is_clipped_away(range_.begin)) ++range_.begin;
  while (range_.Length() > 1 && is_clipped_away(range_.end - 1)) --range_.end;
}

// recognised_ is not dropped here; the callers decide on that.
void CJXQDFLR_PathElement::ResetCaches() {
  ForgetMeasurements();
  findings_ = {};
  part_rects_.clear();
  clips_ = {};
}

// ---- What it shows

bool CJXQDFLR_PathElement::CarriesText() const {
  // Looks at the list without making one, unlike GetPartList.
  return recognised_ && !recognised_->CollectEntryTexts().empty();
}

CJXQDFLR_ElementPartList& CJXQDFLR_PathElement::GetPartList() { return MadeOnFirstUse(recognised_); }

// ---- Images and shadings

CJXQDFLR_Rect CJXQDFLR_ImageElement::CalcBBox(Space space) const {
  const CJXQDFLR_Rect box = link()->GetVisibleBBox(space);
  return space == Space::kPage ? ShrunkToInk(*this, box) : box;
}

CJXQDFLR_ElementPartList& CJXQDFLR_ImageElement::GetPartList() { return MadeOnFirstUse(recognised_); }

CJXQDFLR_Rect CJXQDFLR_ShadingElement::CalcBBox(Space space) const {
  constexpr float kEndless = 1e10f;
  const CJXQDFLR_Rect box = link()->GetVisibleBBox(space);
  if (space == Space::kObject) return box;
  // Width and height are tested besides the edges, as edges at -8e9 and 8e9 each pass while the
  // width of 1.6e10 does not.
  const bool endless =
      std::ranges::any_of(std::array{box.left, box.right, box.bottom, box.top, box.Width(), box.Height()},
                          [](float measure) { return std::fabs(measure) > kEndless; });
  // An endless box is replaced by an empty one, which is also the result if no ink box is found.
  return ShrunkToInk(*this, endless ? CJXQDFLR_Rect{} : box);
}

}  // namespace layout
