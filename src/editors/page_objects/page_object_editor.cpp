/*
 * Keeps the wrappers of page content objects for each page view and passes them pointer events,
 * keys and drawing calls. GetObjects makes the list for the present mode, and pages_ stores it
 * with the wrappers made so far. A press picks the object under the pointer and gives it the
 * focus; keys and releases then go to the focus. While a drawing tool is in use, shape_ takes the
 * pointer events instead, until FinishShape hands it to the page's wrappers or drops it.
 * EndEditing writes the page's content if a wrapper is marked as modified.
 */
#include "editors/page_objects/page_object_editor.h"

#include <algorithm>
#include <ranges>

#include "editors/page_objects/page_object_lists.h"
#include "editors/page_objects/shape_object.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/writing/content_generator.h"

namespace pdf {
namespace {

// Content written anew from a page that was not read whole would lose the rest.
bool IsEditable(CPDFSDK_ViewPage& view) {
  // A view without a page counts as not editable. Parsing has to come before the question whether
  // it was complete.
  CJXQPDF_Page* const page = view.PageViewGetPDFPage();
  if (page) page->ParseContent();
  return page && page->IsCompletelyParsed();
}

}  // namespace

PageObjectEditor& PageObjectEditor::Of(CPDFDoc_Environment& environment) {
  if (!environment.GetPageEditor(PageEditorKind::PageObjects)) {
    environment.SetPageEditor(PageEditorKind::PageObjects,
                              std::make_unique<PageObjectEditor>(environment.EnvGetPDFDocument()));
  }
  // The cast holds only as long as nothing but a PageObjectEditor is stored under this kind.
  return *static_cast<PageObjectEditor*>(environment.GetPageEditor(PageEditorKind::PageObjects));
}

const CPDFSDK_PageObjectIterator::Objects& PageObjectEditor::GetObjects(CPDFSDK_ViewPage& view) {
  view.GetEnvironment().GetPageTurns().Take(view, PageEditorKind::PageObjects);
  PageObjects& objects = pages_[&view];
  const EditMode mode = view.GetSDKDocument().GetEditMode();
  // The list stays as it is while the mode does, even when an object is taken off the page. That
  // is why FindAt asks IsRemoved.
  if (objects.mode == static_cast<int>(mode)) return objects.listed;
  // Set before the test below, so a page that can't be edited keeps its empty list and is not
  // tried again until the mode changes.
  objects.mode = static_cast<int>(mode);
  objects.listed.clear();
  if (!IsEditable(view)) return objects.listed;
  const auto list = [&](const std::vector<CJXQPDF_PageObject*>& found) {
    for (CJXQPDF_PageObject* const object : found) {
      // An object listed before gets the same wrapper again, so a change of mode and back loses
      // neither its state nor the pointers to it.
      std::shared_ptr<CPDFSDK_PageObject>& wrapper = objects.known[object];
      if (!wrapper) wrapper = handlers_.CreatePageObject(*object, view);
      objects.listed.push_back(wrapper);
    }
  };
  // The list object is a temporary that lives to the end of the statement, long enough for the
  // reference from its GetObjects. In a mode other than these three nothing is listed.
  if (mode == EditMode::PageObjects) list(CJXQPDF_PageObjectList(*view.page).GetObjects());
  if (mode == EditMode::PathObjects)
    list(CJXQPDF_GeomObjectList(*view.page, PageObjectType::Path).GetObjects());
  if (mode == EditMode::ShadingObjects)
    list(CJXQPDF_GeomObjectList(*view.page, PageObjectType::Shading).GetObjects());
  return objects.listed;
}

// The focus has already moved on when the old object's EndEditing runs, so GetFocus gives the new
// one there. The local shared pointer keeps the old object alive during that call. Setting the
// same object again does not end its editing.
void PageObjectEditor::SetFocus(CPDFSDK_PageObject* object) {
  const std::shared_ptr<CPDFSDK_PageObject> before = focus_.lock();
  if (before.get() == object) return;
  focus_ = object ? object->weak_from_this() : std::weak_ptr<CPDFSDK_PageObject>();
  if (before) before->EndEditing();
}

// RemoveFromPage calls this, so that an object taken off the page gets no Leave event later. The
// focus is left alone.
void PageObjectEditor::Forget(const CPDFSDK_PageObject& object) {
  if (hovered_.lock().get() == &object) hovered_.reset();
}

// ---- Events ----

CPDFSDK_PageObject* PageObjectEditor::FindAt(CPDFSDK_ViewPage& view, CJXQ_PointF point) {
  CPDFSDK_PageObject* const focus = GetFocus();  // its handles lie outside its box
  if (focus && &focus->GetView() == &view && !focus->IsRemoved() && focus->HitTest(point)) return focus;
  // The list is in painting order, so going backwards finds the topmost object first where two
  // overlap.
  for (const auto& object : std::views::reverse(GetObjects(view))) {
    if (!object->IsRemoved() && object->HitTest(point)) return object.get();
  }
  return nullptr;
}

// The new path has a black stroke and no points yet. Only shape_ owns its wrapper until
// FinishShape, so GetObjects does not list it.
CPDFSDK_PageObject* PageObjectEditor::StartShape(CPDFSDK_ViewPage& view) {
  auto path = std::make_unique<CJXQPDF_PathObject>();
  path->path.Emplace();
  path->stroke = true;
  path->stroke_style.Emplace();
  path->general_state.Emplace();
  const float black[] = {0, 0, 0};
  path->color_state.SetStrokeColor(GetStockColorSpace(ColorSpaceFamily::DeviceRGB), black);
  shape_ = std::make_shared<CPDFSDK_GeometryPageObject>(std::move(path), view);
  return shape_.get();
}

void PageObjectEditor::Hover(CPDFSDK_ViewPage& view, CPDFSDK_PageObject* object, EventFlags keys) {
  const std::shared_ptr<CPDFSDK_PageObject> left = hovered_.lock();
  if (left.get() == object) return;
  if (left) left->OnPointer(view, {.kind = PointerKind::Leave, .keys = keys});
  hovered_ = object ? object->weak_from_this() : std::weak_ptr<CPDFSDK_PageObject>();
  if (object) object->OnPointer(view, {.kind = PointerKind::Enter, .keys = keys});
}

bool PageObjectEditor::OnPointer(CPDFSDK_ViewPage& view, const PointerEvent& event) {
  const bool is_press = event.kind == PointerKind::LeftDown, is_release = event.kind == PointerKind::LeftUp;
  const bool is_menu = event.kind == PointerKind::RightUp;
  if (!is_press && !is_release && !is_menu && event.kind != PointerKind::Move) return false;
  // A press while shape_ exists goes on with that shape and does not start another.
  if (is_press && !shape_ && ShapeOfTool(view.GetSDKDocument().GetEditTool()) != ShapeTool::None) {
    SetFocus(nullptr);
    if (!IsEditable(view)) return false;
    view.GetEnvironment().GetPageTurns().Take(view, PageEditorKind::PageObjects);
    StartShape(view);
  }
  if (shape_) {
    bool is_used = shape_->OnPointer(view, event);
    // A right release also ends the shape: it is followed by a left release at the same point,
    // whose answer is the one returned.
    if (is_menu) is_used = shape_->OnPointer(view, {PointerKind::LeftUp, event.point, event.keys});
    if (is_release || is_menu) FinishShape(view);
    return is_used;
  }
  // A release goes to the focus wherever the pointer is, so a drag ends at the object it began
  // with.
  if (is_release) return handlers_.Forward(&CPDFSDK_PageObject::OnPointer, GetFocus(), view, event);

  CPDFSDK_PageObject* object = FindAt(view, event.point);
  if (event.kind == PointerKind::Move) {
    Hover(view, object, event.keys);
    if (CPDFSDK_PageObject* const focus = GetFocus()) object = focus;  // a drag goes on outside the object
  } else {
    // A press or right release on an empty place passes null and so clears the focus.
    SetFocus(object);
    if (is_press && object && !object->GetPDFObject().IsText()) object->selected = true;
  }
  return handlers_.Forward(&CPDFSDK_PageObject::OnPointer, object, view, event);
}

// Needs a shape_, and the cast relies on StartShape being the one place that makes it. A shape
// that is still being drawn stays for the next events.
void PageObjectEditor::FinishShape(CPDFSDK_ViewPage& view) {
  const auto& shape = static_cast<const CPDFSDK_GeometryPageObject&>(*shape_);
  if (shape.IsDrawing()) return;
  if (shape.IsOnPage()) {
    PageObjects& objects = pages_[&view];
    // Filed under its page object, so that GetObjects finds this wrapper and does not make a
    // second one. The mode of -1 makes it build the list anew, now with the new object.
    objects.known[&shape.GetPDFObject()] = shape_;
    objects.mode = -1;
  }
  shape_.reset();
}

// Without a focus Forward returns a default Result, here false, so the key counts as unused.
bool PageObjectEditor::OnKeyDown(CPDFSDK_ViewPage&, int key, EventFlags flags) {
  return handlers_.Forward(&CPDFSDK_PageObject::OnKeyDown, GetFocus(), key, flags);
}

bool PageObjectEditor::OnChar(CPDFSDK_ViewPage&, char32_t character, EventFlags flags) {
  return handlers_.Forward(&CPDFSDK_PageObject::OnChar, GetFocus(), character, flags);
}

// ---- The page view ----

void PageObjectEditor::Draw(CPDFSDK_ViewPage& view, CJXQ_RenderDevice& device,
                            const CJXQ_Matrix& page_to_device, const CJXQPDF_RenderOptions&) {
  // This has to come before GetObjects, which calls Take for the view.
  if (view.GetEnvironment().GetPageTurns().HasOther(view, PageEditorKind::PageObjects)) return;
  const CPDFSDK_PageObjectIterator objects(GetObjects(view), GetFocus(), {.focus_in_place = true});
  for (CPDFSDK_PageObject* const object : objects.GetObjects())
    handlers_.Forward(&CPDFSDK_PageObject::OnDraw, object, device, page_to_device);
  // The shape is in no list yet, so it is drawn by itself, after the others.
  if (shape_ && &shape_->GetView() == &view) shape_->OnDraw(device, page_to_device);
}

void PageObjectEditor::EndEditing(CPDFSDK_ViewPage& view) {
  if (shape_ && &shape_->GetView() == &view) shape_.reset();
  // Losing the focus ends the object's own editing, and what that still marks as modified must be
  // seen by the loop below.
  if (CPDFSDK_PageObject* const focus = GetFocus(); focus && &focus->GetView() == &view) SetFocus(nullptr);
  const auto page = pages_.find(&view);
  if (page == pages_.end()) return;
  bool is_modified = false;
  // Goes through known, not listed, to include objects changed in an earlier mode. The exchange
  // stands left of the || so that it runs for each wrapper: with two modified ones, the other
  // order would leave the second flag set.
  for (const auto& [object, wrapper] : page->second.known)
    is_modified = std::exchange(wrapper->modified, false) || is_modified;
  if (is_modified) CJXQPDF_ContentGenerator(view.PageViewGetPDFPage()).GenerateContent();
}

// The content must be written first, since erasing the entry gives up the wrappers that say what
// was modified.
void PageObjectEditor::OnViewClosing(CPDFSDK_ViewPage& view) {
  EndEditing(view);
  pages_.erase(&view);
}

bool PageObjectEditor::RouteEdit(CPDFSDK_ViewPage& view) {
  const CPDFSDK_PageObject* const focus = GetFocus();
  return focus && &focus->GetView() == &view;
}

// Moves the view's wrappers out whole, so the same ones return with Resume. A view without an
// entry gives null, which Resume ignores.
std::shared_ptr<void> PageObjectEditor::Suspend(CPDFSDK_ViewPage& view) {
  EndEditing(view);
  auto page = pages_.extract(&view);
  return page ? std::make_shared<PageObjects>(std::move(page.mapped())) : nullptr;
}

void PageObjectEditor::Resume(CPDFSDK_ViewPage& view, const std::shared_ptr<void>& suspended) {
  // Only a pointer from Suspend may come here, because the cast is unchecked. Its contents are
  // moved out, so it serves once.
  if (suspended) pages_[&view] = std::move(*std::static_pointer_cast<PageObjects>(suspended));
}

}  // namespace pdf
