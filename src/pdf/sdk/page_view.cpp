#include "pdf/sdk/page_view.h"

#include <algorithm>

#include "base/scope_exit.h"
#include "graphics/device/render_device.h"
#include "pdf/annot/annotation_border.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/removed_objects.h"
#include "pdf/form/handlers/annotation_iterator.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_options.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/xfa_document.h"
#include "pdf/sdk/xfa_page.h"
#include "pdf/writing/content_generator.h"

using pdf::AnnotPtr;

namespace {

bool HasMedia(std::string_view subtype) {
  return subtype == "Screen" || subtype == "Movie" || subtype == "Sound" || subtype == "RichMedia" ||
         subtype == "3D";
}

pdf::UsageEvent UsageOf(const CJXQPDF_Dictionary& annotation, std::string_view subtype) {
  if (subtype == "3D") return pdf::UsageEvent::Model3D;
  if (subtype == "Movie") return pdf::UsageEvent::Movie;
  if (subtype == "Sound") return pdf::UsageEvent::Sound;
  if (subtype == "Screen" && annotation.GetConstStringFor("IT") != "Img") return pdf::UsageEvent::Screen;
  if (subtype == "RichMedia") return pdf::UsageEvent::RichMedia;
  if (subtype == "FileAttachment") return pdf::UsageEvent::FileAttachment;
  if (subtype == "Widget" && annotation.GetConstStringFor("FT") == "Sig") return pdf::UsageEvent::Signature;
  return pdf::UsageEvent::None;
}

bool IsFreeTextTool(const CPDFSDK_FormFillDoc& document) {
  return document.GetEditTool() == 1 || document.GetEditTool() == 2;
}

}  // namespace

CPDFSDK_ViewPage::CPDFSDK_ViewPage(CPDFSDK_FormFillDoc& document, IJXQ_Page& shown_page,
                                   CJXQPDF_AnnotList* annotations)
    : document_(document), list_(annotations) {
  page = &shown_page;
  const CJXQPDF_Page* const pdf_page = shown_page.GetPDFPage();
  CJXQPDF_InterForm& form = document.FormFillGetOrCreateInterForm().GetInterForm();
  if (pdf_page && pdf_page->GetDict()) form.InterFormLoadPageFields(*pdf_page->GetDict());
}

CPDFSDK_ViewPage::~CPDFSDK_ViewPage() = default;

CPDFDoc_Environment& CPDFSDK_ViewPage::GetEnvironment() const { return document_.GetEnvironment(); }

int CPDFSDK_ViewPage::PageViewGetPageIndex() const {
  if (IsGone()) return -1;
  if (const auto* const xfa_page = dynamic_cast<const CPDFXFA_Page*>(page)) return xfa_page->GetPageIndex();
  const CJXQPDF_Page* const pdf_page = PageViewGetPDFPage();
  if (!pdf_page || !pdf_page->GetDict()) return -1;
  return document_.GetPDFDocument().GetPageIndex(pdf_page->GetDict()->GetObjNum());
}

float CPDFSDK_ViewPage::PageViewGetRotationDegrees() const {
  const CJXQPDF_Page* const pdf_page = PageViewGetPDFPage();
  return pdf_page ? pdf_page->GetRotation() * 90.0f : 0;
}

// ---- Finding annotations ----

int CPDFSDK_ViewPage::PageViewGetAnnotCount() const {
  return list_ ? static_cast<int>(list_->GetAnnots().size()) : 0;
}

CPDFSDK_Annot* CPDFSDK_ViewPage::PageViewGetAnnotByIndex(int index) const {
  if (index < 0 || index >= PageViewGetAnnotCount()) return nullptr;
  return PageViewFindAnnotByDict(&list_->GetAnnots()[index]->GetDict());
}

CPDFSDK_Annot* CPDFSDK_ViewPage::PageViewFindAnnotByDict(const CJXQPDF_Dictionary* dictionary) const {
  const auto found = by_dictionary_.find(dictionary);
  return found == by_dictionary_.end() ? nullptr : found->second;
}

CPDFSDK_Annot* CPDFSDK_ViewPage::FindRemovedAnnotByDict(const CJXQPDF_Dictionary* dictionary) const {
  const auto found = std::ranges::find_if(
      removed_, [&](const RemovedAnnot& removed) { return &removed.annot->GetDict() == dictionary; });
  return found == removed_.end() ? nullptr : found->sdk_annot.get();
}

CPDFSDK_Annot* CPDFSDK_ViewPage::FindAnnotByAnnot(const CJXQPDF_Annot* annot) const {
  return annot ? PageViewFindAnnotByDict(&annot->GetDict()) : nullptr;
}

int CPDFSDK_ViewPage::PageViewGetAnnotIndex(const CPDFSDK_Annot* annot) const {
  return annot && list_ ? AnnotListIndexOf(*list_, annot->GetPDFAnnot()) : -1;
}

CPDFSDK_Annot* CPDFSDK_ViewPage::FindXFAWidgetAnnot(const IXFA_Widget* widget) const {
  if (!widget) return nullptr;
  const auto found =
      std::ranges::find_if(annots_, [&](const auto& annot) { return annot->GetXFAWidgetNode() == widget; });
  return found == annots_.end() ? nullptr : found->get();
}

bool CPDFSDK_ViewPage::AnnotListContains(const CPDFSDK_Annot* annot) const {
  return std::ranges::any_of(annots_, [annot](const auto& listed) { return listed.get() == annot; });
}

bool CPDFSDK_ViewPage::PageViewHasAnnot(const CJXQPDF_Annot* annot) const {
  return annot && list_ && AnnotListIndexOf(*list_, annot) >= 0;
}

CPDFSDK_Annot* CPDFSDK_ViewPage::GetFocusAnnotIfOnPage() const {
  CPDFSDK_Annot* const focus = document_.GetFocusAnnot();
  return focus && &focus->GetPageView() == this ? focus : nullptr;
}

// ---- Changing them ----

CPDFSDK_Annot* CPDFSDK_ViewPage::Adopt(std::unique_ptr<CPDFSDK_Annot> annot, int index) {
  CPDFSDK_Annot* const adopted = annot.get();
  if (!adopted) return nullptr;
  if (const CJXQPDF_Dictionary* const dictionary = adopted->GetAnnotDict())
    by_dictionary_[dictionary] = adopted;
  const bool is_inside = index >= 0 && index < std::ssize(annots_);
  annots_.insert(is_inside ? annots_.begin() + index : annots_.end(), std::move(annot));
  return adopted;
}

std::unique_ptr<CPDFSDK_Annot> CPDFSDK_ViewPage::Disown(const CPDFSDK_Annot* annot) {
  const auto found = std::ranges::find(annots_, annot, [](const auto& listed) { return listed.get(); });
  if (found == annots_.end()) return nullptr;
  std::unique_ptr<CPDFSDK_Annot> disowned = std::move(*found);
  annots_.erase(found);
  by_dictionary_.erase(disowned->GetAnnotDict());
  if (captured_ == annot) captured_ = nullptr;
  if (hovered_ == annot) hovered_ = nullptr;
  return disowned;
}

void CPDFSDK_ViewPage::LoadPageAnnots() {
  const pdf::EventScope scope;
  CJXQPDF_Page* const pdf_page = PageViewGetPDFPage();
  if (document_.IsFullXfa()) {  // which brings its widgets itself
    auto* const xfa_page = dynamic_cast<CPDFXFA_Page*>(page);
    if (xfa_page && xfa_page->GetPageView()) xfa_page->GetPageView()->LoadViewPage();
    return;
  }
  if (!pdf_page) return;
  ++loading_;
  const base::ScopeExit loaded([this] { --loading_; });
  if (!list_) {
    own_list_ = std::make_unique<CJXQPDF_AnnotList>(*pdf_page);
    list_ = own_list_.get();
    pdf::StandardAppearances().ShowMissingAppearances(*list_);
  }
  CPDFSDK_AnnotHandlerMgr& handlers = GetEnvironment().GetAnnotHandlerMgr();
  const std::vector<AnnotPtr> annots = list_->GetAnnots();  // scripts may change the list
  for (size_t i = 0; i < annots.size() && !IsGone(); ++i) {
    const CJXQ_ByteString subtype = AnnotGetSubtype(*annots[i]);
    const pdf::UsageEvent usage = UsageOf(annots[i]->GetDict(), subtype);
    if (usage != pdf::UsageEvent::None) GetEnvironment().GetHost().OnUsage(usage);
    if (HasMedia(subtype))
      GetEnvironment().GetHost().OnMediaAnnotation(PageViewGetPageIndex(), static_cast<int>(i), subtype);
    const bool is_changed = list_->GetAnnots().size() != annots.size();
    if (FindAnnotByAnnot(annots[i].get()) || (is_changed && !PageViewHasAnnot(annots[i].get()))) continue;
    if (CPDFSDK_Annot* const annot = Adopt(handlers.NewAnnot(annots[i], *this))) handlers.OnLoad(*annot);
  }
}

CPDFSDK_Annot* CPDFSDK_ViewPage::PageViewCreateAnnotWrapper(const AnnotPtr& annot, bool tell_handler,
                                                            int index) {
  if (!annot) return nullptr;
  if (CPDFSDK_Annot* const present = FindAnnotByAnnot(annot.get())) return present;
  CPDFSDK_AnnotHandlerMgr& handlers = GetEnvironment().GetAnnotHandlerMgr();
  std::erase_if(removed_, [&](RemovedAnnot& removed) {
    if (&removed.annot->GetDict() != &annot->GetDict()) return false;
    if (removed.sdk_annot) handlers.ReleaseAnnot(std::move(removed.sdk_annot));
    return true;
  });
  CPDFSDK_Annot* const made = Adopt(handlers.NewAnnot(annot, *this), index);
  if (made && tell_handler) handlers.OnCreate(*made);
  return made;
}

void CPDFSDK_ViewPage::ForgetInput(const CPDFSDK_Annot& annot) {
  if (document_.GetFocusAnnot() == &annot) document_.KillFocusAnnot();
  document_.ForgetFocus(annot);  // it cannot refuse to go
}

void CPDFSDK_ViewPage::ForgetAnnot(const CJXQPDF_Annot& annot) {
  const pdf::EventScope scope;
  CPDFSDK_Annot* const sdk_annot = FindAnnotByAnnot(&annot);
  if (!sdk_annot) return;
  ForgetInput(*sdk_annot);
  if (std::unique_ptr<CPDFSDK_Annot> disowned = Disown(sdk_annot))
    GetEnvironment().GetAnnotHandlerMgr().ReleaseAnnot(std::move(disowned));
}

bool CPDFSDK_ViewPage::TakeOff(CJXQPDF_Annot& annot, bool keep) {
  const pdf::EventScope scope;
  const CJXQPDF_Page* const pdf_page = PageViewGetPDFPage();
  CJXQPDF_Array* const entries =
      pdf_page && pdf_page->GetDict() ? pdf_page->GetDict()->GetArrayFor("Annots") : nullptr;
  if (!entries || !list_) return false;
  ++loading_;
  const base::ScopeExit done([this] { --loading_; });

  list_->NumberDirectAnnots();  // or this one would go with its entry
  RemovedAnnot removed;
  removed.annot = list_->Find(&annot.GetDict());
  if (!removed.annot) return false;
  if (CPDFSDK_Annot* const sdk_annot = FindAnnotByAnnot(&annot)) {
    ForgetInput(*sdk_annot);
    removed.sdk_annot = Disown(sdk_annot);
  }
  removed.list_index = AnnotListIndexOf(*list_, removed.annot.get());
  for (size_t i = 0; i < entries->size(); ++i) {
    if (entries->GetDirectObjectAt(i) != &annot.GetDict()) continue;
    removed.entry_index = i;
    entries->RemoveAt(i);
    break;
  }
  entries->MarkChanged();
  pdf_page->GetDict()->MarkChanged();
  document_.SetChanged();
  AnnotListRemove(*list_, removed.annot.get(), pdf::KeepRemoved::No);
  document_.GetPDFDocument().GetService<pdf::RemovedObjects>().SetDetached(annot.GetDict(), true);
  if (keep) {
    removed_.push_back(std::move(removed));
  } else if (removed.sdk_annot) {
    GetEnvironment().GetAnnotHandlerMgr().ReleaseAnnot(std::move(removed.sdk_annot));
  }
  return true;
}

bool CPDFSDK_ViewPage::PageViewRestoreAnnot(const AnnotPtr& annot) {
  const auto found =
      std::ranges::find_if(removed_, [&](const RemovedAnnot& removed) { return removed.annot == annot; });
  const CJXQPDF_Page* const pdf_page = PageViewGetPDFPage();
  CJXQPDF_Array* const entries = pdf_page ? pdf_page->GetDict()->GetArrayFor("Annots") : nullptr;
  if (!entries || !list_ || found == removed_.end()) return false;
  RemovedAnnot removed = std::move(*found);
  removed_.erase(found);

  AnnotListInsertAt(*list_, annot, removed.list_index);
  document_.GetPDFDocument().GetService<pdf::RemovedObjects>().SetDetached(annot->GetDict(), false);
  if (!entries->Contains(&annot->GetDict(), /*resolve=*/true)) {
    entries->InsertAt(removed.entry_index,
                      NewPdfReference(&document_.GetPDFDocument(), annot->GetDict().GetObjNum()));
  }
  entries->MarkChanged();
  pdf_page->GetDict()->MarkChanged();
  document_.SetChanged();
  Adopt(std::move(removed.sdk_annot), removed.list_index);
  return true;
}

CPDFSDK_Annot* CPDFSDK_ViewPage::AddXFAWidgetAnnot(IXFA_Widget& widget) {
  if (CPDFSDK_Annot* const present = FindXFAWidgetAnnot(&widget)) return present;
  return Adopt(GetEnvironment().GetAnnotHandlerMgr().NewXFAAnnot(widget, *this));
}

bool CPDFSDK_ViewPage::DeleteXFAWidgetAnnot(CPDFSDK_Annot& annot) {
  const pdf::EventScope scope;
  if (!AnnotListContains(&annot)) return false;
  ForgetInput(annot);
  if (std::unique_ptr<CPDFSDK_Annot> disowned = Disown(&annot))
    GetEnvironment().GetAnnotHandlerMgr().ReleaseAnnot(std::move(disowned));
  return true;
}

// What is being typed is stored first; the scripts that this runs may close the page, too.
void CPDFSDK_ViewPage::Close() {
  if (CPDFSDK_Annot* const focus = GetFocusAnnotIfOnPage()) {
    document_.KillFocusAnnot(pdf::kPageCloses);
    document_.ForgetFocus(*focus);
  }
  for (const pdf::PageEditorKind kind :
       {pdf::PageEditorKind::Sections, pdf::PageEditorKind::PageObjects, pdf::PageEditorKind::Content}) {
    if (pdf::PageEditor* const editor = GetEnvironment().GetPageEditor(kind)) editor->OnViewClosing(*this);
  }
  GetEnvironment().GetPageTurns().Forget(*this);
  // An editor that had the page before may have changed it, too.
  CJXQPDF_Page* const pdf_page = PageViewGetPDFPage();
  if (pdf_page && pdf_page->edited_kinds != 0 && CJXQPDF_ContentGenerator(pdf_page).GenerateContent())
    pdf_page->edited_kinds = 0;
  CPDFSDK_AnnotHandlerMgr& handlers = GetEnvironment().GetAnnotHandlerMgr();
  handlers.GetHandlerByType("FreeText")->RebuildPageEditors(*this);  // none outlives its page
  while (!annots_.empty()) handlers.ReleaseAnnot(Disown(annots_.back().get()));
  for (RemovedAnnot& removed : std::exchange(removed_, {})) {
    if (removed.sdk_annot) handlers.ReleaseAnnot(std::move(removed.sdk_annot));
  }
}

// ---- Showing ----

void CPDFSDK_ViewPage::Repaint(const CJXQ_FloatRect& area) const {
  GetEnvironment().FormFillEnvRepaintRect(page, area);
}

void CPDFSDK_ViewPage::RepaintPageObject(const CPDFSDK_Annot& annot) const { Repaint(annot.GetRect()); }

bool CPDFSDK_ViewPage::IsAnnotHiddenForDraw(const CPDFSDK_Annot* annot) const {
  return hides_notes_ && !(annot && (annot->GetType() == "Link" || annot->GetType() == "Widget"));
}

bool CPDFSDK_ViewPage::IsAnnotShown(const CPDFSDK_Annot& annot, const CJXQPDF_RenderOptions& options) const {
  if (!annot.GetPDFAnnot()) return true;
  if (IsAnnotHiddenForDraw(&annot)) return false;
  const bool printing = options.Has(pdf::render_flag::kPrinting);
  if (!pdf::IsVisibleByFlags(*annot.GetPDFAnnot(), printing)) return false;
  const CJXQPDF_Dictionary& dictionary = *annot.GetAnnotDict();
  // A reply has no icon of its own.
  if (dictionary.GetDictFor("IRT") && dictionary.GetConstStringFor("Subtype") == "Text") return false;
  return !options.OptionalContent || options.OptionalContent->IsGroupVisible(dictionary.GetDictFor("OC"));
}

void CPDFSDK_ViewPage::PageViewDraw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                                    const CJXQPDF_RenderOptions& options, bool hides_text_notes) {
  const pdf::EventScope scope;
  view_matrix = page_to_device;
  const CPDFXFA_Document* const form = document_.GetXFADocument();
  if (form && form->IsDynamic() && page->GetXFAPage()) {
    if (IXFA_PageView* const laid_out = static_cast<CPDFXFA_Page*>(page->GetXFAPage())->GetPageView())
      laid_out->Draw(device, page_to_device, options.Has(pdf::render_flag::kPrinting));
    return;
  }
  CPDFSDK_AnnotHandlerMgr& handlers = GetEnvironment().GetAnnotHandlerMgr();
  const auto draw = [&](CPDFSDK_Annot* annot) {
    handlers.Forward(&IPDFSDK_AnnotHandler::OnDraw, *this, annot, device, page_to_device, &options);
  };
  bool has_free_text = false;
  for (size_t i = 0; i < annots_.size(); ++i) {
    CPDFSDK_Annot& annot = *annots_[i];
    if (annot.AsWidget() || !IsAnnotShown(annot, options)) continue;
    if (hides_text_notes && annot.GetSubType() == "Text") continue;
    has_free_text = has_free_text || annot.GetSubType() == "FreeText";
    draw(&annot);
  }
  if (!has_free_text && IsFreeTextTool(document_) && !IsAnnotHiddenForDraw(nullptr))
    draw(nullptr);  // a box that is just being made

  const CPDFSDK_AnnotIterator widgets(*this);
  for (auto annot = widgets.GetAnnots().rbegin(); annot != widgets.GetAnnots().rend(); ++annot) {
    const CPDFSDK_Widget* const widget = (*annot)->AsWidget();
    if (widget && widget->GetFormControl() && IsAnnotShown(*widget, options)) draw(*annot);
  }

  const auto draw_editor = [&](pdf::PageEditorKind kind) {
    if (pdf::PageEditor* const editor = GetEnvironment().GetPageEditor(kind))
      editor->Draw(*this, device, page_to_device, options);
  };
  draw_editor(pdf::PageEditorKind::Sections);
  const pdf::EditMode mode = document_.GetEditMode();
  if (mode == pdf::EditMode::PageObjects || document_.IsPageObjectTool()) {
    draw_editor(pdf::PageEditorKind::PageObjects);  // also a shape that is just being made
  } else if (mode == pdf::EditMode::Content) {
    draw_editor(pdf::PageEditorKind::Content);
  }
}
