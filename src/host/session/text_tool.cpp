/*
 * Acts on the text of a page as pointer and keyboard would, by passing events to the section
 * controller that the environment's editor holder creates. Calls for a page go through OpenPage
 * first, which recognises the text if the controller does not have the page yet; where that fails,
 * the call does nothing. Rewrite and Find turn the page's boxes into sections and work on these
 * directly. WriteEditedPages then has the controller put the sections into the content of the
 * pages whose text is marked as edited.
 */
#include "host/session/text_tool.h"

#include <ranges>

#include "editors/section/controller/change_sections.h"
#include "editors/section/controller/controller_holder.h"
#include "editors/section_merge/section_merge.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/layer_split.h"
#include "pdf/writing/editable_page.h"

using pdf::PointerKind;

namespace host {

TextTool::TextTool(CPDFDoc_Environment& environment) : environment_(environment) {
  auto holder = std::make_unique<SectionEditCtrlHolder>(environment);
  // Taken before the move below, after which `holder` is empty and the environment owns the
  // object.
  holder_ = holder.get();
  environment.SetPageEditor(pdf::PageEditorKind::Sections, std::move(holder));
}

bool TextTool::IsChosen() const {
  return environment_.EnvGetSDKDocument().GetEditMode() == pdf::EditMode::Sections;
}

void TextTool::Choose() {
  CPDFSDK_FormFillDoc& document = environment_.EnvGetSDKDocument();
  document.KillFocusAnnot();
  document.ResetEditTool();
  document.SetEditMode(pdf::EditMode::Sections);
}

CJXQPDF_PageSectionEditCtrl& TextTool::Controller() { return holder_->GetOrCreateCtrl(); }

CJXQPDF_PageSectionEditCtrl* TextTool::OpenPage(CPDFSDK_ViewPage& page) {
  CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  if (!pdf_page) return nullptr;
  CJXQPDF_PageSectionEditCtrl& controller = Controller();
  // True if the controller still has the page from before; only otherwise is its text recognised
  // and handed over.
  if (controller.OpenPage(page)) return &controller;
  if (pdf::OpenForEditing(*pdf_page) != pdf::Editable::Yes) return nullptr;
  std::vector<TextBoxBlock> blocks = editors::FindPageTexts(*pdf_page).TakeAllBlocks();
  SplitBlocksByLayer(*pdf_page, blocks);
  controller.SetPageTextBoxes(&page, std::move(blocks));
  return &controller;
}

void TextTool::Rewrite(CPDFSDK_ViewPage& page) {
  if (!OpenPage(page)) return;
  CJXQPDF_PageSectionEditCtrl& controller = Controller();
  controller.ConvertPageTextBoxes(&page);
  std::vector<editors::SectionId> ids;
  for (const CJXQPDF_PageSectionEdit* section : controller.GetSections(&page)) {
    // Sections that were modified before are left out, or undoing this would clear the mark of
    // their real changes.
    if (!section->IsModified()) ids.push_back(section->GetId());
  }
  // The undo item outlives this call, so it holds a copy of the ids; the controller, which it
  // holds by reference, must outlive it. True marks the sections as changed, false clears the
  // mark.
  const auto set_changed = [&controller, ids](bool changed) {
    return !editors::ChangeSections(controller, ids, [&](CJXQPDF_PageSectionEdit& section) {
              changed ? section.NotifyChanged() : section.ClearModified();
            }).empty();
  };
  RecordSectionUndo(environment_, std::make_unique<pdf::Change<bool>>(false, true, set_changed));
  controller.ExitEditing(/*keep=*/true);
}

std::vector<TextTool::Boxes> TextTool::Find(CPDFSDK_ViewPage& page, std::u16string_view text, int options,
                                            const std::optional<std::u16string>& replacement) {
  if (!OpenPage(page)) return {};
  CJXQPDF_PageSectionEditCtrl& controller = Controller();
  controller.ConvertPageTextBoxes(&page);
  std::vector<Boxes> found;
  for (CJXQPDF_PageSectionEdit* const section : controller.GetSections(&page)) {
    if (section->IsDeleted()) continue;
    const std::vector<pdf::TextMatch> matches = section->FindAll(text, options);
    for (const pdf::TextMatch& match : matches) {
      // The boxes are copied and turned before the replacement, so they tell where the text stood
      // until now.
      Boxes& boxes = found.emplace_back(match.rects);
      for (CJXQ_FloatRect& box : boxes) box = section->GetTurnedBox().ToPage().TransformRect(box);
    }
    // A section without a match stays untouched and gets no undo group.
    if (!replacement || matches.empty()) continue;
    controller.RemoveGeneratedObjects(&page, section);
    section->GetEdit().BeginGroupUndo();
    // The last one first: the places of the others still hold then.
    for (const pdf::TextMatch& match : std::views::reverse(matches))
      section->ReplaceMatch(match.begin, match.end, *replacement);
    section->GetEdit().EndGroupUndo();
  }
  controller.ExitEditing(/*keep=*/true);
  controller.ReleaseSections(&page);
  return found;
}

void TextTool::Click(CPDFSDK_ViewPage& page, CJXQ_PointF at, pdf::EventFlags flags, int times) {
  if (!OpenPage(page)) return;
  CJXQPDF_PageSectionEditCtrl& controller = Controller();
  const auto tell = [&](pdf::PointerKind kind) { controller.OnPointer(&page, {kind, at, flags}); };
  tell(PointerKind::Move);
  // Three times give down, up, double-click, up, triple-click, up. Beyond three it stays with
  // triple-clicks, and with zero nothing but the move above is sent.
  for (int i = 1; i <= times; ++i) {
    tell(i == 1   ? PointerKind::LeftDown
         : i == 2 ? PointerKind::LeftDoubleClick
                  : PointerKind::LeftTripleClick);
    tell(PointerKind::LeftUp);
  }
}

void TextTool::RightClick(CPDFSDK_ViewPage& page, CJXQ_PointF at, pdf::EventFlags flags) {
  if (!OpenPage(page)) return;
  CJXQPDF_PageSectionEditCtrl& controller = Controller();
  controller.OnPointer(&page, {PointerKind::RightDown, at, flags});
  controller.OnPointer(&page, {PointerKind::RightUp, at, flags});
}

void TextTool::Drag(CPDFSDK_ViewPage& page, CJXQ_PointF from, CJXQ_PointF to, pdf::EventFlags flags) {
  constexpr int kSteps = 8;
  if (!OpenPage(page)) return;
  CJXQPDF_PageSectionEditCtrl& controller = Controller();
  controller.OnPointer(&page, {PointerKind::LeftDown, from, flags});
  // From x 0 to 80 the pointer stops at 10, 20 and so on; the eighth move already lies on `to`,
  // where the button is then released.
  for (int i = 1; i <= kSteps; ++i) {
    controller.OnPointer(&page,
                         {PointerKind::Move, from + (to - from) * (static_cast<float>(i) / kSteps), flags});
  }
  controller.OnPointer(&page, {PointerKind::LeftUp, to, flags});
}

void TextTool::Press(CPDFSDK_ViewPage& page, int key, pdf::EventFlags flags) {
  if (OpenPage(page)) Controller().OnKeyDown(&page, key, flags, {});
}

void TextTool::Type(CPDFSDK_ViewPage& page, char32_t character) {
  if (OpenPage(page)) Controller().OnChar(&page, character, 0);
}

std::vector<CJXQPDF_SectionFontNotice> TextTool::TakeFontNotices() {
  CJXQPDF_PageSectionEdit* const section = Controller().GetFocusEdit();
  // Without a focused section there are no notices to take.
  return section ? section->TakeFontNotices() : std::vector<CJXQPDF_SectionFontNotice>();
}

void TextTool::Compose(CPDFSDK_ViewPage& page, std::u16string_view text, int caret) {
  if (OpenPage(page)) Controller().OnTextInput(&page, text, /*composing=*/true, caret);
}

bool TextTool::SetFormat(const CJXQPDF_SectionTextFormat& format) {
  return Controller().SetTextStyle(format);
}

bool TextTool::WriteEditedPages() {
  bool all_written = true;
  environment_.EnvGetSDKDocument().ForEachPageView([&](CPDFSDK_ViewPage& view) {
    CJXQPDF_Page* const page = view.PageViewGetPDFPage();
    if (!page || !page->IsKindEdited(pdf::EditedKind::Text)) return;
    if (Controller().WriteSectionsToContent(&view)) {
      page->edited_kinds = 0;  // all else was written too, and only here with the text
    } else {
      // The other pages are still written. This one keeps its mark, so that a later call tries it
      // again.
      all_written = false;
    }
  });
  return all_written;
}

void TextTool::Commit() { Controller().ExitEditing(/*keep=*/true); }

}  // namespace host
