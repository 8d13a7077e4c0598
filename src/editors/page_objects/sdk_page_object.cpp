/*
 * The common part of the wrappers around page objects: repainting, marking changes, recording undo
 * items, and taking an object off its page and putting it back. RemoveFromPage stores the object
 * and its index, and InsertIntoPage uses both to restore it. Either one writes the page's content
 * at once and then calls OnPresenceChanged. The caret timer belongs to the wrapper and ends with
 * it, or earlier when the object leaves the page.
 */
#include "editors/page_objects/sdk_page_object.h"

#include "editors/page_objects/page_object_editor.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/writing/content_generator.h"
#include "pdf/writing/resource_names.h"

namespace {

pdf::EditedKind EditedKindOf(pdf::PageObjectType type) {
  switch (type) {
    case pdf::PageObjectType::Text:
      return pdf::EditedKind::Text;
    case pdf::PageObjectType::Path:
      return pdf::EditedKind::Path;
    case pdf::PageObjectType::Shading:
      return pdf::EditedKind::Shading;
    default:
      // Forms are counted with images here.
      return pdf::EditedKind::Image;
  }
}

}  // namespace

CPDFSDK_PageObject::~CPDFSDK_PageObject() { StopCaretTimer(); }

// These names are what handlers are looked up by, so they must match the handlers' GetType. A kind
// without a handler gets no events.
std::string_view CPDFSDK_PageObject::GetKindName(const CJXQPDF_PageObject& object) {
  switch (object.GetType()) {
    case pdf::PageObjectType::Text:
      return "TextObject";
    case pdf::PageObjectType::Path:
      return "PathObject";
    case pdf::PageObjectType::Image:
      return "ImageObject";
    case pdf::PageObjectType::Shading:
      return "ShadingObject";
    case pdf::PageObjectType::Form:
      return "FormObject";
  }
  return {};
}

CJXQPDF_Page* CPDFSDK_PageObject::GetPage() const { return view_.PageViewGetPDFPage(); }
CPDFDoc_Environment& CPDFSDK_PageObject::GetEnvironment() const { return view_.GetEnvironment(); }
pdf::PageObjectEditor& CPDFSDK_PageObject::GetEditor() const {
  return pdf::PageObjectEditor::Of(GetEnvironment());
}

bool CPDFSDK_PageObject::Refresh() {
  // rect_ still holds the old box, and after the reset GetRect supplies the new one. Both need
  // repainting: moved from x 10..20 to 30..40, the area is 8..42 with the frame. So this is to be
  // called after the change.
  CJXQ_FloatRect area = rect_;
  rect_.Reset();
  area.UnionNonEmpty(GetRect());
  constexpr float kFrame = 2;  // it stands around the object
  area.Inflate(kFrame, kFrame);
  Repaint(area);
  return true;
}

void CPDFSDK_PageObject::Repaint(const CJXQ_FloatRect& area) const {
  GetEnvironment().FormFillEnvRepaintRect(view_.page, area);
}

// The flag is what the editor's EndEditing looks for; the page and the document are told as well.
void CPDFSDK_PageObject::MarkModified() {
  modified = true;
  if (CJXQPDF_Page* const page = GetPage()) page->SetKindEdited(EditedKindOf(object_->GetType()), true);
  view_.GetSDKDocument().SetChanged();
}

bool CPDFSDK_PageObject::RecordUndo(std::unique_ptr<IJXQPDF_EditUndoRedo> item) {
  return GetEnvironment().GetPageTurns().Record(std::move(item));
}

std::string CPDFSDK_PageObject::AddPageResource(std::string_view category, const CJXQPDF_Object& object) {
  CJXQPDF_Page* const page = GetPage();
  if (!page || !page->GetDocument() || !page->GetDict()) return {};
  // A resource that already has a name on the page is used again and not registered twice. An
  // empty answer means there is no page to add it to.
  const std::string known = CJXQPDF_ContentGenerator::FindResourceName(page, category, object);
  return known.empty() ? pdf::RegisterResource(*page, object, category) : known;
}

bool CPDFSDK_PageObject::RemoveFromPage() {
  StopCaretTimer();
  CJXQPDF_Page* const page = GetPage();
  if (page) {
    // The index must be read before the removal, as it is the place for InsertIntoPage. An object
    // that is not on the page gives false, with nothing marked or written.
    index_ = page->GetObjectIndex(object_);
    if (!index_) return false;
    off_page_ = page->RemoveObject(*index_);
    MarkModified();
    CJXQPDF_ContentGenerator(page).GenerateContent();
  }
  GetEditor().Forget(*this);
  OnPresenceChanged();
  Refresh();
  return true;
}

bool CPDFSDK_PageObject::InsertIntoPage() {
  CJXQPDF_Page* const page = GetPage();
  if (!page || !off_page_) return false;
  if (!object_->IsText()) object_->RecalcBBox();
  // The stored index fits only if later changes to the page's list were undone first. An object
  // that has no index yet goes to the end, on top of the others.
  page->InsertObject(index_.value_or(page->CountObjects()), std::move(off_page_));
  MarkModified();
  CJXQPDF_ContentGenerator(page).GenerateContent();
  OnPresenceChanged();
  Refresh();
  return true;
}

// A second start while the timer runs changes nothing. The wrapper must be owned by a shared
// pointer, or the weak one is empty and ticks do nothing.
void CPDFSDK_PageObject::StartCaretTimer(int milliseconds) {
  if (caret_timer_) return;
  // A tick may wait in the application's queue until the timer has ended.
  const auto on_tick = [self = weak_from_this()] {
    if (const auto object = self.lock(); object && object->caret_timer_) object->OnTimer();
  };
  caret_timer_ = GetEnvironment().GetSystemHandler().SetTimer(milliseconds, on_tick);
}

// Does nothing without a timer, so the destructor and RemoveFromPage can call it in any state.
void CPDFSDK_PageObject::StopCaretTimer() {
  if (caret_timer_) GetEnvironment().GetSystemHandler().KillTimer(*caret_timer_);
  caret_timer_.reset();
}
