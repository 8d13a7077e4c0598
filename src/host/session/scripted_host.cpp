/*
 * Plays the application around the form-filling engine: scripted clicks, keys and edits go in, and
 * what the engine asks of its window comes back to a listener as HostCall records. Input goes to
 * the text tool while that is chosen, and otherwise to the engine's view of the page. Repaints are
 * gathered while an Event lives and told when it ends. Pages open on first use and are kept by
 * index, taken from the XFA layout once a dynamic form is loaded and from the PDF otherwise. Keys
 * follow the focused annotation or the page clicked last.
 */
#include "host/session/scripted_host.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/utf8.h"
#include "editors/free_text/free_text_handler.h"
#include "editors/manager/edit_manager.h"
#include "editors/manager/format_state.h"
#include "editors/page_objects/page_object_editor.h"
#include "editors/text/text_command.h"
#include "graphics/device/render_device.h"
#include "host/file_writer.h"
#include "host/picture_size.h"
#include "host/session/stamps.h"
#include "host/session/text_tool.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/handlers/annotation_handler.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/form/handlers/tab_order.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_options.h"
#include "pdf/sdk/form_fill.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/text_styles.h"
#include "pdf/sdk/xfa_application.h"
#include "pdf/sdk/xfa_document.h"
#include "pdf/sdk/xfa_page.h"
#include "pdf/writing/content_generator.h"
#include "xfa/application/engine.h"
#include "xfa/application/form_events.h"
#include "xfa/application/render_context.h"
#include "xfa/application/store_form.h"
#include "xfa/pages/layout_processor.h"

namespace host {
namespace {

// Drops every ampersand, so "&Copy" and "Copy" compare as equal in ShowPopupMenu, which passes
// both sides through here.
std::u16string WithoutMnemonic(std::u16string label) {
  std::erase(label, u'&');
  return label;
}

// Null stands for a document without an XFA form, and the other methods test for that before they
// use it.
std::unique_ptr<CPDFXFA_Document> MakeXfaDocument(CJXQPDF_Document& document) {
  if (DocHasXFAForm(document) == pdf::XfaFormType::None) return nullptr;
  return std::make_unique<CPDFXFA_Document>(document, GetXFAApp());
}

// Forms count from the top of their pages.
CJXQ_FloatRect FromTop(const CPDFXFA_Page& page, const CJXQ_FloatRect& area) {
  // On a page 800 high, edges at 100 and 120 from the top lie at 700 and 680 from the bottom.
  // Flipping swaps which edge is the greater, so the result is normalized.
  const float height = page.GetPageHeight();
  return CJXQ_FloatRect{area.left, area.right, height - area.bottom, height - area.top}.Normalized();
}

// A page that the layout does not have counts as zero in size. If no bitmap can be made, the
// result is an empty picture.
CJXQ_DIBitmap DrawFormPage(xfa::ReadForm& form, int page, float scale) {
  constexpr uint32_t kWhite = 0xFFFFFFFF;
  CJXQ_DIBitmap picture;
  const IXFA_LayoutPage* const laid_out = form.GetLayout().GetPageAt(page);
  const CJXQ_PointF size = laid_out ? laid_out->GetPageDimensions() : CJXQ_PointF();
  if (!picture.Create(PixelsFor(size.x, scale), PixelsFor(size.y, scale), DIB_Rgb32)) return {};
  picture.Clear(kWhite);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  CJXQ_Graphics graphics;
  graphics.Create(device);
  CXFA_RenderContext context;
  // Both scales are positive, since form pages already count from the top as bitmaps do; Draw has
  // to flip PDF pages instead.
  context.StartRender(form, page, graphics, {scale, 0, 0, scale, 0, 0});
  context.DoRender(nullptr);
  return picture;
}

}  // namespace

// Tells what was gathered, one call for each page. The map is emptied before the first call, so a
// repaint that the listener causes goes into a new map instead of changing the one being walked.
// When events are nested, the inner one tells everything gathered up to its end.
ScriptedHost::Event::~Event() {
  for (const auto& [page, area] : std::exchange(host_.repaints_, {})) {
    host_.Tell({.what = "repaint", .page = page, .box = area});
  }
  // Notices are taken only from a chosen text tool. A notice reads as its text, then " in " the
  // font used and " instead of " the one requested, each part left out if its name is empty.
  TextTool* const tool = host_.ChosenTextTool();
  if (!tool) return;
  for (const CJXQPDF_SectionFontNotice& notice : tool->TakeFontNotices()) {
    std::u16string text = notice.text;
    if (!notice.used_name.empty()) text += u" in " + notice.used_name;
    if (!notice.requested_name.empty()) text += u" instead of " + notice.requested_name;
    host_.Tell({.what = "font", .text = std::move(text)});
  }
}

// The environment gets a plain pointer to the XFA document, null if there is none, and this host
// as the one to call back.
ScriptedHost::ScriptedHost(CJXQPDF_Document& document, std::function<void(const HostCall&)> listener)
    : document_(document),
      listener_(std::move(listener)),
      xfa_document_(MakeXfaDocument(document)),
      environment_(std::make_shared<CPDFDoc_Environment>(document, xfa_document_.get(), *this)) {
  // SetTextFormat later looks this handler up by the type FreeText to reach a note that is being
  // typed into.
  environment_->GetAnnotHandlerMgr().RegisterHandler(
      std::make_unique<CJXQPDF_FreeTextAnnotHandler>(*environment_));
  pdf::PageObjectEditor::Of(*environment_);  // the first call registers it
}

ScriptedHost::~ScriptedHost() {
  // Scripts of the document hear of its closing only if OpenDocument has run, and while the
  // environment is still whole.
  if (is_open_) FormFillRunDocumentAction(environment_, pdf::Trigger::CloseDocument);
  FormFillReleaseDocumentState(environment_);
  if (xfa_document_) xfa_document_->CloseXFA();
  FormFillExit(environment_);
  // The form pages are let go after the XFA document has closed but before the environment goes.
  form_pages_.clear();
  environment_.reset();
}

// ---- The document ----

void ScriptedHost::OpenDocument() {
  const Event event(*this);
  OpenForm();
  FormFillOpenDocument(environment_);
  // Set last, for the destructor runs the closing action only if this is true.
  is_open_ = true;
}

// Both tools may have changed one page, and either writes all of it: so first both lay down what they hold.
bool ScriptedHost::WriteEditedPages() {
  // Without a content editor the manager stays null, and the steps for it below are passed over.
  CJXQPDF_EditManager* const manager = environment_->GetPageEditor(pdf::PageEditorKind::Content)
                                           ? &FormFillEnvGetEditManager(*environment_)
                                           : nullptr;
  if (manager) {
    // Deselecting is how the manager lays down what it still holds, so it is done on every page
    // view before either tool writes.
    environment_->EnvGetSDKDocument().ForEachPageView(
        [manager](CPDFSDK_ViewPage& view) { manager->DeselectAllOnPage(&view); });
  }
  // The text tool writes first, and if it fails, the manager is not asked to write.
  if ((text_tool_ && !text_tool_->WriteEditedPages()) || (manager && !manager->WriteEditedPages()))
    return false;
  // What was drawn is written at once, but nobody heard if that failed.
  bool all_written = true;
  environment_->EnvGetSDKDocument().ForEachPageView([&](CPDFSDK_ViewPage& view) {
    CJXQPDF_Page* const page = view.PageViewGetPDFPage();
    // A view may have no PDF page, and a page with no edited kinds has nothing to write.
    if (!page || page->edited_kinds == 0) return;
    const bool is_written = CJXQPDF_ContentGenerator(page).GenerateContent();
    // Cleared only on success, so a page that failed is tried again at the next call.
    if (is_written) page->edited_kinds = 0;
    // One failure does not end the loop: the other pages are still written, and the result is
    // false.
    all_written = all_written && is_written;
  });
  return all_written;
}

// The order matters: open edits are ended and pages written first, then the saving action runs,
// then the form is stored, and only then does the file get its bytes. A failure in writing the
// pages returns before any action runs or any file is touched.
SavingResult ScriptedHost::Save(const std::string& path) {
  Commit();
  const Event event(*this);
  // Ending the editing must not change where the next keys go, so the page is remembered here and
  // put back.
  IJXQ_Page* const shown = current_page_;
  environment_->EnvGetSDKDocument().EndEditing();
  current_page_ = shown;
  if (!WriteEditedPages()) return {"not written, since the changes of a page are too large"};
  FormFillRunDocumentAction(environment_, pdf::Trigger::SaveDocument);
  // Stored after the saving action, so values that a script sets in it are kept too.
  StoreForm();
  pdf::AddedFonts::Of(document_).Refresh();
  SavingResult saved = SaveDocument(document_, path);
  // The action for a saved document runs only if the file was really written.
  if (saved) FormFillRunDocumentAction(environment_, pdf::Trigger::DocumentSaved);
  return saved;
}

// Nothing is printed; only the actions before and after printing run, in that order.
void ScriptedHost::Print() {
  const Event event(*this);
  FormFillRunDocumentAction(environment_, pdf::Trigger::PrintDocument);
  FormFillRunDocumentAction(environment_, pdf::Trigger::DocumentPrinted);
}

void ScriptedHost::StoreForm() {
  if (xfa_document_) xfa::StoreForm(*xfa_document_);
}

// Loads the form on the first call and afterwards just returns it. The result is null without an
// XFA form, or if the view of the document is of another type.
xfa::ReadForm* ScriptedHost::OpenForm() {
  if (!xfa_document_) return nullptr;
  if (!xfa_document_->GetDocView()) {
    // The engine belongs to the application object and not to this host, so it is set only if none
    // is there yet.
    if (!GetXFAApp().GetXFAEngine()) GetXFAApp().SetXFAEngine(std::make_unique<xfa::Engine>());
    // The environment is attached before loading, so it is already known while the form loads.
    xfa_document_->AttachSDKDocument(environment_);
    xfa_document_->LoadXFA();
  }
  const xfa::FormDocument* const form = GetFormDocument();
  return form ? &form->GetForm() : nullptr;
}

xfa::FormDocument* ScriptedHost::GetFormDocument() const {
  return xfa_document_ ? dynamic_cast<xfa::FormDocument*>(xfa_document_->GetDocView()) : nullptr;
}

// Does not load the form itself: until OpenForm has run, or without an XFA form, fill is called
// directly.
void ScriptedHost::FillField(std::u16string_view full_name, const std::function<void()>& fill) {
  xfa::FormDocument* const form = GetFormDocument();
  form ? form->FillField(full_name, fill) : fill();
}

// ---- Pages ----

bool ScriptedHost::HasFormPages() const {
  // The last condition makes this false until the form has been loaded. The answer can therefore
  // change once OpenForm has run, and with it which pages CountPages, OpenPage, FindField and Draw
  // work on. Forms that are not dynamic keep to the pages of the PDF.
  return xfa_document_ && xfa_document_->IsDynamic() && xfa_document_->GetDocView();
}

int ScriptedHost::CountPages() const {
  return HasFormPages() ? xfa_document_->GetPageCount() : document_.GetPageCount();
}

CPDFSDK_ViewPage& ScriptedHost::OpenFormPage(int index) {
  std::shared_ptr<CPDFXFA_Page>& page = form_pages_[index];
  // A form's layout can change, so a kept page is fetched again if it now has another index or has
  // lost its view.
  if (!page || page->GetPageIndex() != index || !page->GetPageView()) page = xfa_document_->GetPage(index);
  page->LoadPage();
  return *environment_->EnvGetSDKDocument().FormFillEnvGetPageView(page.get(), /*create=*/true);
}

// Callers count from the bottom on both kinds of page. Only pages in form_pages_ are flipped, so a
// page must be opened before its points are converted: 100 on a form page 800 high becomes 700,
// but stays 100 on one not yet opened.
CJXQ_PointF ScriptedHost::ToPage(int page, CJXQ_PointF at) const {
  const auto form_page = form_pages_.find(page);
  return form_page == form_pages_.end() ? at : CJXQ_PointF{at.x, form_page->second->GetPageHeight() - at.y};
}

// Applications draw a page before anybody can click on it. Objects know then whether their layers show.
void ScriptedHost::FindHiddenObjects(CJXQPDF_Page& page) {
  // Without OCProperties the document has no layers, and parsing the page early is spared.
  if (!document_.GetRoot() || !document_.GetRoot()->KeyExist("OCProperties")) return;
  page.ParseContent();
  CJXQPDF_OCContext layers(document_);
  for (const auto& object : page.GetObjects()) layers.UpdateObjectVisibility(object.get());
}

// Safe to call for each input: a page is loaded, and its opening action run, only the first time,
// or again after ClosePage.
CPDFSDK_ViewPage& ScriptedHost::OpenPage(int index) {
  if (HasFormPages()) return OpenFormPage(index);
  std::unique_ptr<CJXQPDF_Page>& page = pages_[index];
  if (!page) {
    // The page is in the map before its opening action runs, so IndexOf finds it if a script asks
    // for a repaint.
    page = std::make_unique<CJXQPDF_Page>();
    page->Load(&document_, document_.GetPage(index));
    FindHiddenObjects(*page);
    FormFillRunPageAction(environment_, page.get(), pdf::Trigger::OpenPage);
  }
  return *environment_->EnvGetSDKDocument().FormFillEnvGetPageView(page.get(), /*create=*/true);
}

// Only looks and opens nothing, so a page not yet used gives null.
IJXQ_Page* ScriptedHost::GetShownPage(int index) {
  if (const auto form_page = form_pages_.find(index); form_page != form_pages_.end())
    return form_page->second.get();
  const auto page = pages_.find(index);
  return page == pages_.end() ? nullptr : page->second.get();
}

// Pages are told apart by address, and one that is kept in neither map gives -1.
int ScriptedHost::IndexOf(const IJXQ_Page& page) const {
  for (const auto& [index, form_page] : form_pages_) {
    if (form_page.get() == &page) return index;
  }
  const auto found =
      std::ranges::find_if(pages_, [&](const auto& entry) { return entry.second.get() == &page; });
  return found == pages_.end() ? -1 : found->first;
}

// Works on PDF pages only; an index that is not open, or that belongs to a form page, does
// nothing.
void ScriptedHost::ClosePage(int index) {
  const auto page = pages_.find(index);
  if (page == pages_.end()) return;
  {
    // The inner block ends this event, and so tells its repaints, before the page is erased.
    const Event event(*this);
    FormFillRunPageAction(environment_, page->second.get(), pdf::Trigger::ClosePage);
    FormFillClosePage(environment_, page->second.get());
  }
  // current_page_ does not own its page and would point to freed memory after the erasing below.
  if (current_page_ == page->second.get()) current_page_ = nullptr;
  pages_.erase(page);
}

// nth counts from 0 among the controls of the field. An unknown name or a number out of range
// gives null.
const CJXQPDF_Dictionary* ScriptedHost::FindWidget(std::u16string_view full_name, int nth) const {
  CJXQPDF_InterForm& form = environment_->EnvGetSDKDocument().FormFillGetOrCreateInterForm().GetInterForm();
  const CJXQPDF_FormField* const field = form.GetFieldByName(full_name);
  if (!field || nth < 0 || nth >= std::ssize(field->GetControls())) return nullptr;
  return &field->GetControls()[nth]->GetWidget();
}

// Gives the centre of the nth widget, counted from the bottom of its page as Click expects it. The
// result is empty if the field or that widget is not found.
std::optional<ScriptedHost::Place> ScriptedHost::FindField(std::u16string_view full_name, int nth) {
  if (HasFormPages()) {
    xfa::ReadForm& form = *OpenForm();
    CXFA_Node* const field = form.FindField(full_name);
    if (!field) return std::nullopt;
    const std::vector<xfa::ReadForm::Widget> widgets = form.GetWidgets(*field);
    if (nth < 0 || nth >= std::ssize(widgets)) return std::nullopt;
    const auto& [page, box] = widgets[nth];
    const float height = form.GetLayout().GetPageAt(page)->GetPageDimensions().y;
    // The box counts from the top: at y 100 with a height of 20, on a page 800 high, its centre is
    // at 800 - 100 - 10 = 690.
    return Place{page, {box.x + box.width / 2, height - box.y - box.height / 2}};
  }
  const CJXQPDF_Dictionary* const widget = FindWidget(full_name, nth);
  for (int page = 0; page < CountPages(); ++page) {
    const CJXQPDF_Dictionary* const dictionary = document_.GetPage(page);
    const CJXQPDF_Array* const annotations = dictionary ? dictionary->GetArrayFor("Annots") : nullptr;
    for (size_t i = 0; annotations && i < annotations->size(); ++i) {
      // The widget is recognized as the very same dictionary in a page's annotations, so one that
      // no page lists has no place.
      if (widget && annotations->GetDictAt(i) == widget)
        return Place{page, widget->GetRectFor("Rect").Normalized().Center()};
    }
  }
  return std::nullopt;
}

// ---- The text of pages ----

TextTool& ScriptedHost::GetTextTool() {
  if (!text_tool_) text_tool_ = std::make_unique<TextTool>(*environment_);
  return *text_tool_;
}

// Never creates the tool, unlike GetTextTool, so asking costs nothing when it was never used.
TextTool* ScriptedHost::ChosenTextTool() {
  return text_tool_ && text_tool_->IsChosen() ? text_tool_.get() : nullptr;
}

void ScriptedHost::ChooseTextTool() { GetTextTool().Choose(); }

void ScriptedHost::ChooseNoteTool(int tool, bool fill_in) {
  const Event event(*this);
  // A note tool needs a page for the keys that follow, so the first one is opened if none was
  // clicked yet.
  if (!current_page_) current_page_ = OpenPage(0).page;
  for (const char* const kind : {"FreeText", "FreeTextCallout"}) {
    // A style that already has flags is left as it is, so settings made earlier survive choosing
    // the tool.
    if (pdf::GetNamedStyle(kind).flags != 0) continue;
    namespace prop = pdf::free_text_prop;
    pdf::SetNamedStyle(kind, {.flags = prop::kTextColor | prop::kBorderWidth | prop::kLineEnding,
                              .line_ending = u"OpenArrow"});
  }
  CPDFSDK_FormFillDoc& document = environment_->EnvGetSDKDocument();
  // The mode for boxes is kept, and then editing is not ended either; from other modes the
  // document changes to annotations.
  if (document.GetEditMode() != pdf::EditMode::Boxes) {
    document.EndEditing();
    document.SetEditMode(pdf::EditMode::Annotations);
  }
  document.SetFillInMode(fill_in);
  document.SetEditTool(tool);
}

// In contrast to ChooseNoteTool, this ends the editing and changes the mode whatever the mode was
// before.
void ScriptedHost::ChooseDrawingTool(int tool) {
  const Event event(*this);
  CPDFSDK_FormFillDoc& document = environment_->EnvGetSDKDocument();
  document.EndEditing();
  document.SetEditMode(pdf::EditMode::Annotations);
  document.SetEditTool(tool);
}

// The first taker gets the format: the chosen text tool, then a free text note being edited, and
// last the content editor. The result is false if the content editor may not modify the document.
bool ScriptedHost::SetTextFormat(const CJXQPDF_SectionTextFormat& format) {
  const Event event(*this);
  const UndoStack::Step step(undo_);
  if (TextTool* const tool = ChosenTextTool()) return tool->SetFormat(format);
  auto* const notes = dynamic_cast<CJXQPDF_FreeTextAnnotHandler*>(
      environment_->GetAnnotHandlerMgr().GetHandlerByType("FreeText"));
  // Without this check for an open edit, the format would go to the notes even when nobody is
  // typing in one.
  if (notes && notes->GetController().GetFocusEdit()) return notes->GetController().SetTextStyle(format);
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(*environment_);
  return manager.MayModify() && manager.GetFormatState().EditManagerRunCommand(
                                    TextCommand(format), KeyboardPage(), editors::Kind::Text);
}

void ScriptedHost::RewriteText(int page) {
  const Event event(*this);
  GetTextTool().Rewrite(OpenPage(page));
}

// Replacing goes through the same search, with the replacement handed on from the request, so the
// whole call lies within one undo step.
std::vector<std::vector<CJXQ_FloatRect>> ScriptedHost::FindText(int page, const FindRequest& request) {
  const Event event(*this);
  const UndoStack::Step step(undo_);
  const int options = (request.match_case ? pdf::find_option::kMatchCase : 0) |
                      (request.whole_words ? pdf::find_option::kWholeWords : 0);
  return GetTextTool().Find(OpenPage(page), request.text, options, request.replacement);
}

Stamps& ScriptedHost::GetStamps() {
  if (!stamps_) stamps_ = std::make_unique<Stamps>(*environment_);
  return *stamps_;
}

// ---- The mouse ----

void ScriptedHost::Click(int page, CJXQ_PointF at, Flags flags, int times, Button button) {
  // The page is opened first because ToPage needs it. Repaints from the opening are not lost: they
  // wait in the map until the event below ends.
  CPDFSDK_ViewPage& view = OpenPage(page);
  at = ToPage(page, at);
  current_page_ = view.page;
  const Event event(*this);
  if (TextTool* const tool = ChosenTextTool()) {
    // The text tool gets the number of clicks as a whole and does not go through the loop below.
    return button == Button::Left ? tool->Click(view, at, flags, times) : tool->RightClick(view, at, flags);
  }
  // Fields and notes have no third click.
  const bool is_content = environment_->EnvGetSDKDocument().GetEditMode() == pdf::EditMode::Content;
  // A real mouse arrives before it presses, so the view hears of a move first.
  view.OnMouseMove(at, flags);
  // With the left button, three clicks on content are a press, a double click and then the triple
  // click; on a field they end after the double click. Zero clicks only move the mouse.
  for (int i = 1; i <= std::min(times, is_content ? 3 : 2); ++i) {
    if (i == 3) {
      FormFillEnvGetEditManager(*environment_).OnTripleClick(&view, flags, at);
      break;
    }
    if (button == Button::Right) {
      view.OnRButtonDown(at, flags);
      view.OnRButtonUp(at, flags);
    } else {
      i == 2 ? view.OnLButtonDblClk(at, flags) : view.OnLButtonDown(at, flags);
      view.OnLButtonUp(at, flags);
    }
  }
}

void ScriptedHost::Drag(int page, CJXQ_PointF from, CJXQ_PointF to, Flags flags) {
  constexpr int kSteps = 8;
  CPDFSDK_ViewPage& view = OpenPage(page);
  from = ToPage(page, from);
  to = ToPage(page, to);
  current_page_ = view.page;
  const Event event(*this);
  if (TextTool* const tool = ChosenTextTool()) return tool->Drag(view, from, to, flags);
  view.OnMouseMove(from, flags);
  view.OnLButtonDown(from, flags);
  for (int i = 1; i <= kSteps; ++i) {
    // Going from x 60 to 140, the moves reach 70, 80 and so on up to 140, so the last one is
    // already at the place where the button is released.
    view.OnMouseMove(from + (to - from) * (static_cast<float>(i) / kSteps), flags);
  }
  view.OnLButtonUp(to, flags);
}

// Turning the wheel leaves current_page_ alone, so keys still go where they went before.
void ScriptedHost::TurnWheel(int page, CJXQ_PointF at, int delta) {
  const Event event(*this);
  OpenPage(page).OnMouseWheel(at, delta, 0);
}

// ---- The keyboard ----

CPDFSDK_ViewPage* ScriptedHost::KeyboardPage() {
  const CPDFSDK_FormFillDoc& document = environment_->EnvGetSDKDocument();
  CPDFSDK_Annot* const focus = document.GetFocusAnnot();
  // A focused annotation decides the page, unless a page editor is in use, which takes the keys on
  // the current page instead. Null means that nothing has been clicked or focused yet.
  if (focus && !document.GetPageEditorInUse()) return &focus->GetPageView();
  return current_page_ ? &OpenPage(IndexOf(*current_page_)) : nullptr;
}

// Sends a key as a keyboard does: first the key going down, then the character it makes, if it
// makes one. Arrows and other keys without a character end after the first part.
void ScriptedHost::Press(int key, Flags flags) {
  CPDFSDK_FormFillDoc& document = environment_->EnvGetSDKDocument();
  if (!KeyboardPage()) current_page_ = OpenPage(0).page;
  const Event event(*this);
  TextTool* const text_tool = ChosenTextTool();
  // With nothing focused, Tab enters the page at its first field or note, or at the last one with
  // Shift, and sends no character, which would otherwise reach the annotation just focused.
  if (key == pdf::key::kTab && !document.GetFocusAnnot() && !document.GetPageEditorInUse()) {
    const CBA_AnnotIterator order(*KeyboardPage(), "Widget FreeText");
    document.FormFillEnvSetFocusAnnot((flags & pdf::kShiftKey) != 0 ? order.GetLastAnnot()
                                                                    : order.GetFirstAnnot());
    return;
  }
  text_tool ? text_tool->Press(*KeyboardPage(), key, flags)
            : static_cast<void>(KeyboardPage()->OnKeyDown(key, flags));
  char32_t character = 0;
  if (key == pdf::key::kBackSpace || key == pdf::key::kTab || key == pdf::key::kEnter ||
      key == pdf::key::kEscape || key == pdf::key::kSpace) {
    // For these keys the key code itself serves as the character.
    character = static_cast<char32_t>(key);
  } else if (base::IsAsciiUpper(key)) {
    const bool is_command = (flags & pdf::kCtrlKey) != 0 && (flags & pdf::kAltKey) == 0;
    // For A, which is 65, Ctrl takes away 64 and gives the control character 1, Shift takes away
    // nothing, and a plain key takes away -32 and gives 97, a small a. Ctrl with Alt is no
    // command, so it still gives a letter.
    const int offset = is_command ? 'A' - 1 : (flags & pdf::kShiftKey) != 0 ? 0 : 'A' - 'a';
    character = static_cast<char32_t>(key - offset);
  }
  // The page is asked for again, since the key going down may have moved the focus or ended it.
  CPDFSDK_ViewPage* const view = character != 0 ? KeyboardPage() : nullptr;
  if (view) text_tool ? text_tool->Type(*view, character) : static_cast<void>(view->OnChar(character, flags));
}

void ScriptedHost::Type(std::u16string_view text) {
  for (size_t i = 0; i < text.size();) {
    // Moves i on by itself, over both halves of a surrogate pair, which is why the loop has no
    // step of its own.
    const char32_t character = base::NextCodePoint(text, i);
    // One event for each character, so the listener hears the repaints of each before the next is
    // typed.
    const Event event(*this);
    // Enter is a carriage return to the views, as it is on a keyboard.
    const char32_t key = character == '\n' ? '\r' : character;
    CPDFSDK_ViewPage* const view = KeyboardPage();
    TextTool* const tool = ChosenTextTool();
    // Only the character is sent, without a key going down. In contrast to Press, no page is
    // opened, so text typed before any click or focus is dropped.
    if (view) tool ? tool->Type(*view, key) : static_cast<void>(view->OnChar(key, 0));
  }
}

// The text of an input method goes to the chosen text tool, or to the content editor in its mode,
// or else to the focused annotation; with none of these it is dropped.
void ScriptedHost::Compose(std::u16string_view text, int caret) {
  const Event event(*this);
  if (TextTool* const tool = ChosenTextTool(); tool && current_page_)
    return tool->Compose(*KeyboardPage(), text, caret);
  if (environment_->EnvGetSDKDocument().GetEditMode() == pdf::EditMode::Content && current_page_) {
    FormFillEnvGetEditManager(*environment_).OnText(KeyboardPage(), text, /*composing=*/true, caret);
    return;
  }
  CPDFSDK_Annot* const focus = environment_->EnvGetSDKDocument().GetFocusAnnot();
  if (!focus) return;
  environment_->GetAnnotHandlerMgr().Forward(&IPDFSDK_AnnotHandler::OnInsertText, focus->GetPageView(), focus,
                                             text, caret);
}

void ScriptedHost::Commit() {
  const Event event(*this);
  // The tool commits even if it is no longer chosen, as it may still hold text from before.
  if (text_tool_) text_tool_->Commit();
  environment_->EnvGetSDKDocument().KillFocusAnnot();
}

bool ScriptedHost::Undo() {
  const Event event(*this);
  // Runs before the stack is touched, so if it records a step, that step is the newest and is
  // undone first.
  environment_->EnvGetSDKDocument().StoreChoice();
  return undo_.Undo();
}

bool ScriptedHost::Redo() {
  const Event event(*this);
  // As in Undo, this comes before the stack moves.
  environment_->EnvGetSDKDocument().StoreChoice();
  return undo_.Redo();
}

// ---- The window ----

CJXQ_DIBitmap ScriptedHost::Draw(int page, float scale) {
  const auto pixels = [=](float points) { return PixelsFor(points, scale); };
  CPDFSDK_ViewPage& view = OpenPage(page);
  // Form pages are drawn from their layout alone and skip the steps for PDF content and
  // annotations below.
  if (HasFormPages()) return DrawFormPage(*OpenForm(), page, scale);
  CJXQPDF_Page& content = *view.PageViewGetPDFPage();
  CJXQ_DIBitmap picture;
  if (!picture.Create(pixels(content.GetPageWidth()), pixels(content.GetPageHeight()), DIB_Rgb32)) return {};
  content.ParseContent();
  // Bitmaps count from the top, so y is flipped after the page's own matrix: at scale 2 on a page
  // 800 high, a y of 100 lands on 1600 - 200 = 1400.
  const CJXQ_Matrix to_picture =
      content.GetPageMatrix() * CJXQ_Matrix{scale, 0, 0, -scale, 0, content.GetPageHeight() * scale};
  CJXQPDF_OCContext optional_content(document_);
  CJXQPDF_RenderOptions options;
  options.flags = pdf::render_flag::kThirdPixelText;
  options.OptionalContent = &optional_content;
  CJXQPDF_RenderContext context;
  context.Init(content);
  context.AddLayer(content, to_picture);
  context.RenderIntoBitmap(picture, nullptr, &options);
  CJXQ_GeDevice device;
  device.Attach(&picture);
  device.set_render_options(&options);
  // Drawn after the content, so that fields and notes lie above it, and with the same flags and
  // matrix, so that both fit together.
  FormFillDraw(environment_, device, &content, nullptr, {0, 0, picture.width(), picture.height()}, to_picture,
               {.for_lcd = false, .in_night_colors = false, .option_flags = options.flags});
  return picture;
}

// ---- What the engine asks ----

void ScriptedHost::Tell(HostCall call) const {
  // A host may be made without a listener, and then what it would tell is dropped.
  if (listener_) listener_(call);
}

void ScriptedHost::RepaintRect(IJXQ_Page& page, const CJXQ_FloatRect& area) {
  // This hook hears each area at once and unmerged, whereas the listener hears one box for each
  // page when the event ends.
  if (on_repaint) on_repaint(IndexOf(page), area);
  const auto [entry, is_new] = repaints_.try_emplace(IndexOf(page), area);
  // Areas on one page grow into a single box: 10 to 20 and 50 to 60 become 10 to 60, including the
  // gap between them.
  if (!is_new) entry->second.Union(area);
}

void ScriptedHost::Repaint(CPDFXFA_Page& page, const CJXQ_FloatRect& area) {
  RepaintRect(page, FromTop(page, area));
}

void ScriptedHost::ShowCaret(CPDFXFA_Page& page, bool visible, const CJXQ_FloatRect& caret) {
  // Hiding the caret is not told.
  if (visible) OnCaretMoved(page, FromTop(page, caret));
}

void ScriptedHost::SetCursor(int cursor) {
  // Engines set the cursor at each move of the mouse, so only a change is told.
  if (std::exchange(cursor_, cursor) == cursor) return;
  const std::string number = std::to_string(cursor);
  Tell({.what = "cursor", .text = std::u16string(number.begin(), number.end())});
}

int ScriptedHost::ShowPopupMenu(const std::vector<pdf::MenuItem>& items, IJXQ_Page& page,
                                CJXQ_PointF /*point*/) {
  // Told before the queue is read, so a listener can still put in its choice for this very menu.
  Tell({.what = "menu", .page = IndexOf(page), .text = {}, .items = items});
  if (menu_choices.empty()) return 0;
  const std::u16string choice = WithoutMnemonic(menu_choices.front());
  // Each menu uses up one choice, even if no enabled item matches it. The result 0 stands for a
  // menu left without choosing.
  menu_choices.pop_front();
  const auto item = std::ranges::find_if(items, [&](const pdf::MenuItem& candidate) {
    return candidate.enabled && WithoutMnemonic(candidate.label) == choice;
  });
  return item == items.end() ? 0 : item->command;
}

std::string ScriptedHost::GetClipboardFormat(std::string_view name) {
  // A format that is not there gives an empty string, which SetClipboardData takes to mean that
  // there is no HTML.
  const auto found = clipboard_formats.find(std::string(name));
  return found == clipboard_formats.end() ? std::string() : found->second;
}

bool ScriptedHost::SetClipboardData(std::u16string_view text,
                                    const std::map<std::string, std::string>& formats) {
  clipboard = text;
  // Text and formats are replaced together, so no format of an earlier copy is left beside the new
  // text.
  clipboard_formats = formats;
  HostCall call{.what = "clipboard", .text = clipboard};
  if (std::string html = GetClipboardFormat("HTML Format"); !html.empty()) call.html = std::move(html);
  Tell(std::move(call));
  return true;
}

void ScriptedHost::OnFieldFocus(IJXQ_Page& page, const CJXQ_FloatRect& field) {
  Tell({.what = "focus", .page = IndexOf(page), .box = field});
}

void ScriptedHost::OnFieldFocusLost() { Tell({.what = "focus lost"}); }

void ScriptedHost::OnCaretMoved(IJXQ_Page& page, const CJXQ_FloatRect& caret) {
  Tell({.what = "caret", .page = IndexOf(page), .box = caret});
}

void ScriptedHost::HostTextLacksRoom(int page_index) {
  Tell({.what = "text lacks room", .page = page_index, .box = {}});
}

void ScriptedHost::HostNotifyUnsupported(pdf::UnsupportedEdit reason) {
  constexpr std::u16string_view kReasons[] = {u"unknown letters", u"vertical text", u"table on a turned page",
                                              u"scanned text"};
  // Reasons count from 1, so 3 gives "table on a turned page". The list has to keep the order of
  // the enumeration and cover all of it, or the index runs past its end.
  Tell({.what = "edit refused", .text = std::u16string(kReasons[static_cast<size_t>(reason) - 1])});
}

void ScriptedHost::OnFieldValueChanged(int page_index, int /*annotation_index*/) {
  // Only the page is passed on; which annotation changed is not told.
  Tell({.what = "value changed", .page = page_index, .box = {}});
}

}  // namespace host
