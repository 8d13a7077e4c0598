/*
 * Opens and closes page views, moves the focus between annotations and decides which page editor
 * is in charge. Views, handlers and editors may run scripts that call back into this class, so the
 * functions that change the focus or the views open an EventScope and look at the shared state
 * again after such calls. Pages are looked up by the key from KeyOf. views_ owns the views and
 * views_in_order_ lists the same ones, so both must change together. edit_mode_ and edit_tool_
 * together choose the editor.
 */
#include "pdf/sdk/sdk_document.h"

#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/xfa_document.h"

using pdf::AnnotationEvent;
using pdf::EditMode;
using pdf::PageEditorKind;

// Compares by address, so `image` has to be the document's own object, not a copy. Only the
// resources of the pages themselves are searched, not those of forms drawn on them.
bool IsImageUsedAsMask(CJXQPDF_Document& document, const CJXQPDF_Stream& image,
                       const CJXQPDF_Stream* except) {
  for (int i = 0; i < document.GetPageCount(); ++i) {
    CJXQPDF_Dictionary* const page = document.GetPage(i);
    // Resources may stand on a parent in the page tree instead of on the page.
    const auto* const resources =
        page ? pdf::As<CJXQPDF_Dictionary>(CJXQPDF_Page::GetInheritableAttr(page, "Resources")) : nullptr;
    const CJXQPDF_Dictionary* const objects = resources ? resources->GetDictFor("XObject") : nullptr;
    if (!objects) continue;
    for (const auto& [name, object] : *objects) {
      const CJXQPDF_Dictionary* const user = object->GetDict();
      if (!user || object->GetDirect() == except) continue;
      // Mask may also be an array of colours, which never equals a stream and so needs no test of
      // its own.
      if (user->GetDirectObjectFor("SMask") == &image || user->GetDirectObjectFor("Mask") == &image)
        return true;
    }
  }
  return false;
}

CPDFSDK_FormFillDoc::CPDFSDK_FormFillDoc(CPDFDoc_Environment& environment, CJXQPDF_Document& document,
                                         CPDFXFA_Document* xfa_document)
    : environment_(environment), document_(document), xfa_document_(xfa_document) {}

CPDFSDK_FormFillDoc::~CPDFSDK_FormFillDoc() { RemoveAllPageViews(); }

bool CPDFSDK_FormFillDoc::IsFullXfa() const {
  return xfa_document_ && xfa_document_->GetDocumentType() == pdf::XfaFormType::Dynamic;
}

bool CPDFSDK_FormFillDoc::IsMixedForm() const {
  return xfa_document_ && xfa_document_->GetDocumentType() == pdf::XfaFormType::Static;
}

// Nobody looks for fields first: a document without any gets a form too, since editors may add some.
CPDFSDK_InterForm& CPDFSDK_FormFillDoc::FormFillGetOrCreateInterForm() {
  if (!form_) form_ = std::make_unique<CPDFSDK_InterForm>(*this);
  return *form_;
}

CPWL_FontMap& CPDFSDK_FormFillDoc::FormFillGetOrCreateFontMap() {
  if (!fonts_) {
    fonts_ = std::make_unique<CPWL_FontMap>(document_);
    fonts_->SetSystemHandler(environment_.GetSystemHandler());
  }
  return *fonts_;
}

int CPDFSDK_FormFillDoc::GetPageCount() const {
  return xfa_document_ ? xfa_document_->GetPageCount() : document_.GetPageCount();
}

void CPDFSDK_FormFillDoc::SetChanged() { environment_.SetChanged(true); }

// Text still being typed into the focused field is not covered by the environment's flag, so the
// field's handler is asked as well.
bool CPDFSDK_FormFillDoc::IsDocumentChanged() const {
  const auto has_typed_text = [&](CPDFSDK_Annot& field) {
    return !field.IsXFAField() && environment_.GetAnnotHandlerMgr().Forward(&IPDFSDK_AnnotHandler::IsEditing,
                                                                            field.GetPageView(), &field);
  };
  return environment_.IsChanged() || (focus_ && has_typed_text(*focus_));
}

// One granted bit of those asked for is enough: a request for 0x30 succeeds if only 0x10 is
// granted.
bool CPDFSDK_FormFillDoc::CheckPermission(uint32_t permissions) const {
  if (document_.IsOwner()) return true;
  const uint32_t granted = document_.GetUserPermissions(/*check_revision=*/true);
  // Revision 2 has no rights of their own for filling in and for reading aloud. Who may annotate or copy may
  // do that, too (ISO 32000-1, table 22).
  constexpr uint32_t kCopy = 0x10, kAnnotate = 0x20, kFillIn = 0x100, kReadAloud = 0x200;
  // The two answers differ for such an old document. A request for 0x100 then becomes 0x120, so
  // the right to annotate, 0x20, is enough; one for 0x200 becomes 0x210.
  if (granted != document_.GetUserPermissions()) {
    if ((permissions & kFillIn) != 0) permissions |= kAnnotate;
    if ((permissions & kReadAloud) != 0) permissions |= kCopy;
  }
  return (granted & permissions) != 0;
}

// ---- Page views ----

IJXQ_Page* CPDFSDK_FormFillDoc::KeyOf(IJXQ_Page* page) const {
  // A PDF page and the XFA page behind it share one key, so either finds the same view. Pages must
  // be compared and looked up by this key. Null stays null and never has an entry.
  return page && xfa_document_ && page->GetXFAPage() ? page->GetXFAPage() : page;
}

CPDFSDK_ViewPage* CPDFSDK_FormFillDoc::GetPageViewIfAny(IJXQ_Page* page) const {
  const auto found = views_.find(KeyOf(page));
  return found == views_.end() ? nullptr : found->second.get();
}

CPDFSDK_ViewPage* CPDFSDK_FormFillDoc::FormFillEnvGetPageView(IJXQ_Page* page, bool create,
                                                              CJXQPDF_AnnotList* annotations) {
  CPDFSDK_ViewPage* const present = GetPageViewIfAny(page);
  if (present || !create || !page) return present;
  const pdf::EventScope scope;
  // The view is entered in both containers before its annotations load, since a script that runs
  // meanwhile may look it up or close it.
  CPDFSDK_ViewPage* const view =
      (views_[KeyOf(page)] = std::make_unique<CPDFSDK_ViewPage>(*this, *KeyOf(page), annotations)).get();
  views_in_order_.push_back(view);
  view->LoadPageAnnots();
  return GetPageViewIfAny(page);  // a script may have closed it again
}

IJXQ_Page* CPDFSDK_FormFillDoc::GetPageByIndex(int index) const {
  return KeyOf(environment_.GetHost().GetShownPage(index));
}

CPDFSDK_ViewPage* CPDFSDK_FormFillDoc::GetPageViewByIndex(int index) const {
  return GetPageViewIfAny(GetPageByIndex(index));
}

CPDFSDK_ViewPage* CPDFSDK_FormFillDoc::GetCurrentPageView() {
  return FormFillEnvGetPageView(environment_.GetHost().GetCurrentPage(), /*create=*/true);
}

// Closing may lead back here for the same page; is_closing_ makes that second call return at once.
// The view stays in views_ until Close is done, so it can still be found meanwhile, but its
// annotations can no longer take the focus.
void CPDFSDK_FormFillDoc::RemovePageView(IJXQ_Page* page) {
  const pdf::EventScope scope;
  CPDFSDK_ViewPage* const view = GetPageViewIfAny(page);
  if (!view || std::exchange(view->is_closing_, true)) return;
  pdf::FormHost& host = environment_.GetHost();
  if (KeyOf(host.GetCurrentPage()) == KeyOf(page)) host.SetCurrentPage(nullptr);
  view->Close();
  std::erase(views_in_order_, view);
  auto node = views_.extract(KeyOf(page));
  // The scope receives the view, so that it is not destroyed here while callers further up may
  // still be using it.
  pdf::EventScope::Release(std::move(node.mapped()));
}

void CPDFSDK_FormFillDoc::RemoveAllPageViews() {
  const pdf::EventScope scope;
  // RemovePageView takes entries out of views_, which would invalidate an iterator over it, so the
  // keys are copied first. A view that a script has closed meanwhile is just not found.
  std::vector<IJXQ_Page*> pages;
  for (const auto& [page, view] : views_) pages.push_back(page);
  for (IJXQ_Page* const page : pages) RemovePageView(page);
}

void CPDFSDK_FormFillDoc::RepaintOnOtherPages(IJXQ_Page* page, const CPDFSDK_Annot& annot) const {
  ForEachPageView([&](const CPDFSDK_ViewPage& view) {
    if (view.page != KeyOf(page)) view.RepaintPageObject(annot);
  });
}

// ---- Focus ----

void CPDFSDK_FormFillDoc::ForgetFocus(const CPDFSDK_Annot& annot) {
  if (focus_ == &annot) focus_ = nullptr;
}

// The former owner lets go first, then the handlers must accept the new one, and only then is
// focus_ set. A refusal by the former owner leaves everything as it was; a later one leaves
// nothing focused.
bool CPDFSDK_FormFillDoc::FormFillEnvSetFocusAnnot(CPDFSDK_Annot* annot, pdf::EventFlags flags) {
  if (focus_ == annot) return annot != nullptr;
  const pdf::EventScope scope;
  CPDFSDK_Annot* const former = focus_;
  if (focus_ && !KillFocusAnnot(flags)) return false;
  // Asked again after each step that may run scripts, as the annotation can go or its view can
  // start closing meanwhile.
  const auto can_take_it = [annot] { return !annot->IsGone() && !annot->GetPageView().is_closing_; };
  if (!annot || !can_take_it()) return false;

  CPDFSDK_AnnotHandlerMgr& handlers = environment_.GetAnnotHandlerMgr();
  if (xfa_document_ && !handlers.OnXFAFocusChange(annot, former)) return false;
  // A script may have given the focus to somebody else, or removed the annotation.
  if (focus_ || !can_take_it() || !handlers.OnSetFocus(*annot, flags)) return false;
  // OnSetFocus may itself have moved the focus. Overwriting focus_ would drop that other
  // annotation without OnKillFocus.
  if (focus_ || !can_take_it()) return false;
  focus_ = annot;
  return true;
}

bool CPDFSDK_FormFillDoc::KillFocusAnnot(pdf::EventFlags flags) {
  if (!focus_) return false;
  const pdf::EventScope scope;
  // focus_ is emptied before the handlers run, so a nested call finds nothing to end and does not
  // tell them twice.
  CPDFSDK_Annot& annot = *std::exchange(focus_, nullptr);
  CPDFSDK_AnnotHandlerMgr& handlers = environment_.GetAnnotHandlerMgr();
  if ((xfa_document_ && !handlers.OnXFAFocusChange(nullptr, &annot)) || !handlers.OnKillFocus(annot, flags)) {
    // A refusal gives the focus back, but not over one that a script has set meanwhile, nor to an
    // annotation that is gone.
    if (!focus_ && !annot.IsGone()) focus_ = &annot;
    return false;
  }
  pdf::FormHost& host = environment_.GetHost();
  if (const CPDFSDK_Widget* const widget = annot.AsWidget()) {
    if (pdf::HasTypedValue(widget->GetFieldType())) host.OnFieldFocusLost();
  } else if (annot.GetPDFAnnot() && AnnotIsFreeTextOrCallout(*annot.GetPDFAnnot()) && !annot.IsGone()) {
    const CPDFSDK_ViewPage& view = annot.GetPageView();
    host.OnAnnotationChanged(view.PageViewGetPageIndex(), view.PageViewGetAnnotIndex(&annot),
                             AnnotationEvent::FocusLost);
  }
  // Something else may have been focused by now, and that counts as failure.
  return focus_ == nullptr;
}

void CPDFSDK_FormFillDoc::StoreChoice() {
  CPDFSDK_Widget* const widget = focus_ ? focus_->AsWidget() : nullptr;
  const pdf::FieldType type = widget ? widget->GetFieldType() : pdf::FieldType::Unknown;
  if (type == pdf::FieldType::ListBox || type == pdf::FieldType::ComboBox)
    environment_.FormFillGetOrCreateFormFiller().StoreChoice(*widget);
}

void CPDFSDK_FormFillDoc::LeaveNote() {
  if (focus_ && !focus_->AsWidget()) KillFocusAnnot();
}

// ---- Editing of pages ----

void CPDFSDK_FormFillDoc::SetEditMode(pdf::EditMode mode) {
  if (edit_mode_ == mode) return;
  const pdf::EventScope scope;
  // Its keys go to the page from now on, and other fields calculate with what was typed.
  if (mode != EditMode::Annotations && mode != EditMode::Boxes) KillFocusAnnot();
  edit_mode_ = mode;
  EndPageEditing();
}

// Tool 0 ends what is open, and 22 to 25 are only remembered. Outside the content modes, 1 to 3
// switch to Boxes and other numbers just set edit_tool_, which for 5 to 21 is enough to bring in
// the page object editor.
void CPDFSDK_FormFillDoc::SetEditTool(int tool) {
  constexpr int kFirstTextTool = 1, kLastTextTool = 3;
  constexpr int kFirstFurtherTool = 22, kLastFurtherTool = 25;
  constexpr int kTextToolMode = 5;  // what the application calls the first text tool, less one
  const bool is_content_mode = edit_mode_ == EditMode::Sections || edit_mode_ == EditMode::Content;
  edit_tool_ = tool;
  if (tool == 0) {
    if (CPDFSDK_ViewPage* const view = GetCurrentPageView()) {
      if (!is_content_mode) {
        environment_.GetAnnotHandlerMgr().EndPageEditing(*view, /*flag=*/false);
      } else if (pdf::PageEditor* const editor = environment_.GetPageEditor(
                     edit_mode_ == EditMode::Sections ? PageEditorKind::Sections : PageEditorKind::Content)) {
        editor->EndEditing(*view);
      }
    }
    KillFocusAnnot();
  } else if (tool >= kFirstFurtherTool && tool <= kLastFurtherTool) {
    return;
  } else if (is_content_mode) {
    KillFocusAnnot();
    CPDFSDK_ViewPage* const view = GetCurrentPageView();
    pdf::PageEditor* const editor = environment_.GetPageEditor(PageEditorKind::Content);
    if (view && editor && edit_mode_ == EditMode::Content) editor->OnToolChosen(*view);
  } else if (tool >= kFirstTextTool && tool <= kLastTextTool) {
    // Set directly, not through SetEditMode, so neither the focus nor an open editor is ended. The
    // application gets 6, 7 or 8 for tools 1, 2 and 3.
    edit_mode_ = EditMode::Boxes;
    environment_.GetHost().OnEditModeChosen(tool + kTextToolMode);
  }
}

// The tool wins over the mode: with tool 7, a document in Content mode is still edited by the page
// object editor.
pdf::PageEditor* CPDFSDK_FormFillDoc::GetPageEditorInUse() const {
  if (IsPageObjectTool() || edit_mode_ == EditMode::PageObjects)
    return environment_.GetPageEditor(PageEditorKind::PageObjects);
  if (edit_mode_ == EditMode::Sections) return environment_.GetPageEditor(PageEditorKind::Sections);
  if (edit_mode_ == EditMode::Content) return environment_.GetPageEditor(PageEditorKind::Content);
  return nullptr;
}

// Asks all three editors, because edit_mode_ may already name the new one. ForEachPageView walks a
// copy of the list, so a view that closes during EndEditing does not upset the loop.
void CPDFSDK_FormFillDoc::EndPageEditing() {
  const pdf::EventScope scope;
  for (const PageEditorKind kind :
       {PageEditorKind::Sections, PageEditorKind::Content, PageEditorKind::PageObjects}) {
    pdf::PageEditor* const editor = environment_.GetPageEditor(kind);
    if (editor) ForEachPageView([&](CPDFSDK_ViewPage& view) { editor->EndEditing(view); });
  }
}

// In Boxes mode the handlers are asked about the view with a null annotation. In the other modes
// an annotation focused on another page does not count.
bool CPDFSDK_FormFillDoc::PageViewRouteEditTarget(CPDFSDK_ViewPage& view) {
  if (pdf::PageEditor* const editor = GetPageEditorInUse()) return editor->RouteEdit(view);
  CPDFSDK_Annot* const annot = edit_mode_ == EditMode::Boxes ? nullptr : view.GetFocusAnnotIfOnPage();
  if (!annot && edit_mode_ != EditMode::Boxes) return false;
  return environment_.GetAnnotHandlerMgr().Forward(&IPDFSDK_AnnotHandler::IsEditing, view, annot);
}

void CPDFSDK_FormFillDoc::EndEditing() {
  EndPageEditing();
  environment_.GetHost().SetCurrentPage(nullptr);
}
