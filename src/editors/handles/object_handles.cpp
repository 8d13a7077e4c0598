// Handles through which single objects of a page, such as images and paths, are edited.

#include <algorithm>
#include <cmath>

#include "editors/handles/edit_handle.h"
#include "editors/handles/path_hit.h"
#include "editors/manager/edit_manager.h"
#include "editors/section/moving.h"
#include "editors/section/object_loan.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/shading_object.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"

namespace {

float LineWidthOf(const CJXQPDF_PageObject& object) {
  return object.stroke_style ? object.stroke_style->line_width : 1.0f;
}

}  // namespace

// `point` is in page space while the path is brought there by `to_page`; `width` is used as it
// stands, without being scaled by the matrix.
bool HostPathHitTest(const CJXQPDF_Path& path, const CJXQ_Matrix& to_page, CJXQ_PointF point, float width,
                     pdf::FillRule rule) {
  constexpr float kLeastReach = 1;
  // With FillRule::None the area inside does not count, and the outline alone decides.
  if (rule != pdf::FillRule::None && path.PointInFill(point, rule, &to_page)) return true;
  // Half the width lies on either side of the line. A width of 0.5 would reach 0.25 and is raised
  // to 1, while a width of 6 reaches 3. The test below uses a square around the point with this
  // reach.
  const float reach = std::max(width / 2, kLeastReach);
  return path.OutlineIntersectsRect({point.x - reach, point.x + reach, point.y - reach, point.y + reach},
                                    &to_page);
}

// ---- Images, paths and shadings ----

editors::ListPlace editors::ListPlace::Of(const CJXQPDF_PageObjects& list, size_t index) {
  // Must be called while the object is still in the list, because the neighbours are read from
  // either side of it. At index 0 there is nothing below.
  return {index, index > 0 ? list.GetObjectAtIndex(index - 1) : nullptr, list.GetObjectAtIndex(index + 1)};
}

// Meant for the list after the object has been taken off: what stood above it has then moved down
// to its index. An object taken from index 3 had neighbours at 2 and 4, which are now expected at
// 2 and 3. If another object was put in between or a neighbour is gone, the pointers differ.
bool editors::ListPlace::IsAsItWas(const CJXQPDF_PageObjects& list) const {
  return index <= list.CountObjects() && below == (index > 0 ? list.GetObjectAtIndex(index - 1) : nullptr) &&
         above == list.GetObjectAtIndex(index);
}

CJXQPDF_ObjectEditHandle::~CJXQPDF_ObjectEditHandle() = default;

CJXQPDF_PageObjects* CJXQPDF_ObjectEditHandle::GetObjectList() const {
  if (form) return form->form.get();
  return GetPDFPage();
}

// Returns the index the object had, or nothing if it is not in its list, in which case nothing has
// changed. Afterwards `off_page` owns the object and `object` still points to it.
std::optional<size_t> CJXQPDF_ObjectEditHandle::TakeObjectOff() {
  CJXQPDF_PageObjects* const list = GetObjectList();
  const std::optional<size_t> index = list ? list->GetObjectIndex(object) : std::nullopt;
  if (!index) return index;
  // Both places have to be noted before RemoveObject, since they are read from the list with the
  // object in it.
  last_place = editors::ListPlace::Of(*list, *index);
  // Objects within a form have no such place, as they are not in the page's own list.
  if (!form) kept_place = editors::ObjectLoan::KeepPlace(*GetPDFPage(), *object);
  off_page = list->RemoveObject(*index);
  return index;
}

// The caller's index counts only if the neighbours have changed since TakeObjectOff; otherwise the
// remembered one is more exact. Returns false if there is nothing to put back, so a second call in
// a row does nothing.
bool CJXQPDF_ObjectEditHandle::PutObjectBack(size_t index) {
  CJXQPDF_PageObjects* const list = GetObjectList();
  if (!list || !off_page) return false;
  if (last_place && last_place->IsAsItWas(*list)) index = last_place->index;
  // An index past the end appends: 7 in a list of 5 becomes 5.
  list->InsertObject(std::min(index, list->CountObjects()), std::move(off_page));
  return true;
}

// Taking the object off first moves its ownership to `off_page`, whose reset then deletes it. If
// it was taken off earlier, the first call finds nothing and the reset still deletes it. `object`
// is cleared because it would point to freed memory.
void CJXQPDF_ObjectEditHandle::DestroyPageObject() {
  TakeObjectOff();
  off_page.reset();
  object = nullptr;
}

CJXQ_FloatRect CJXQPDF_ObjectEditHandle::GetObjectRect(bool) const {
  if (!IsValid()) return {};
  // This box and the clip box below are in the space of the list that holds the object, so they
  // are intersected before the form's matrix brings the result to the page.
  CJXQ_FloatRect rect = object->IsPath() ? object->GetBBox() : object->GetPaintedBox().Normalized();
  if (IsClipped() && object->clip_path) {
    const CJXQ_FloatRect clip = object->clip_path.GetClipBox().Normalized();
    // An empty clip box is ignored instead of making the whole rect empty.
    if (!clip.IsEmpty()) rect.Intersect(clip);
  }
  return form ? form->matrix.TransformRect(rect) : rect;
}

CJXQ_FloatRect CJXQPDF_ObjectEditHandle::GetBoundingRect(bool with_owner) const {
  CJXQ_FloatRect rect = GetObjectRect();
  const auto table = with_owner ? owner.lock() : nullptr;
  if (table) rect.UnionNonEmpty(table->GetBoundingRect());
  return rect;
}

std::vector<CJXQPDF_PageObject*> CJXQPDF_ObjectEditHandle::GetObjects() const {
  if (!IsValid()) return {};
  // An object within a form is represented by the form, so MoveBy moves the form as a whole and
  // not the one object.
  return {form ? form : object};
}

void CJXQPDF_ObjectEditHandle::MoveBy(CJXQ_PointF by) {
  for (CJXQPDF_PageObject* const moved : GetObjects()) editors::MoveObject(*moved, by);
}

int CJXQPDF_ImageEditHandle::GetImageObjNum() const {
  // -1 stands for an image without a source stream, and for a stream with number 0, which is no
  // indirect object.
  const CJXQPDF_Stream* const stream = object ? object->GetSourceStream() : nullptr;
  return stream && stream->GetObjNum() ? static_cast<int>(stream->GetObjNum()) : -1;
}

CJXQPDF_EditHandle::Hit CJXQPDF_PathEditHandle::HitTest(CJXQ_PointF point, float tolerance) const {
  constexpr float kBand = 0.65f, kWidestBand = 5;
  const CJXQPDF_PathObject* const path = GetPath();
  if (!page || !path) return {};
  // The band shrinks as the tolerance grows: 1 gives 0.65 and 2 gives 0.325. A tolerance of 0.1
  // would give 6.5 and is held at 5; one near zero takes 0.65 and so avoids the division.
  const float band = std::min(std::abs(tolerance) < 0.0001f ? kBand : kBand / tolerance, kWidestBand);
  Hit hit = HitRect(GetObjectRect(), point, band);
  // The rect is the cheap first test. Outside of it, or where the page asks for coarse hits, the
  // path itself is not looked at.
  if (!hit.inside || page->PageCoarseHitFlag()) return hit;
  // Paths without a fill need a wider outline to be clicked on.
  const float width = LineWidthOf(*path) * (path->IsFilled() ? 2.0f : 4.0f);
  const CJXQ_Matrix to_page = path->matrix * GetFormMatrix();
  // With a path tool in use a click inside the filled area does not count. For a line width of 1,
  // an unfilled path is tested with 4, a reach of 2, and a filled one with 2, a reach of 1.
  hit.inside = HostPathHitTest(path->path, to_page, point, width,
                               editors::IsPathTool(*page) ? pdf::FillRule::None : path->fill_rule);
  return hit;
}

CJXQPDF_EditHandle::Hit CJXQPDF_ShadingEditHandle::HitTest(CJXQ_PointF point, float) const {
  const CJXQPDF_ShadingObject* const shading = GetShading();
  if (!page || !shading) return {};
  Hit hit = HitRect(GetObjectRect(), point, kFrameBand);
  if (!hit.inside) return hit;
  // A shading's shape is taken from its clip, so being within the rect is not enough. The other
  // fields of the hit stay as HitRect has set them, also when there is no clip.
  hit.inside = false;
  const CJXQPDF_ClipPathData* const clip = shading->clip_path.Get();
  if (!clip) return hit;
  const CJXQ_Matrix to_page = GetFormMatrix();
  for (const CJXQPDF_ClipPathData::Entry& entry : clip->paths) {
    // Clip paths without a fill rule can be hit on their outline alone, so it is made twice as
    // wide: a width of 3 reaches 3 instead of 1.5.
    const float width = LineWidthOf(*shading) * (entry.rule == pdf::FillRule::None ? 2.0f : 1.0f);
    if (HostPathHitTest(entry.path, to_page, point, width, entry.rule)) hit.inside = true;
  }
  for (const CJXQPDF_ClipPathData::TextGroup& group : clip->text_groups) {
    for (const auto& text : group) {
      const CJXQ_IntRect box = text->GetBBoxRect(&to_page);
      // The box has whole numbers, so the point's fractions are cut off: 10.7 is tested as 10.
      if (box.Contains(static_cast<int>(point.x), static_cast<int>(point.y))) hit.inside = true;
    }
  }
  return hit;
}
