#include "editors/text/text_editor.h"

#include <algorithm>
#include <unordered_set>

#include "editors/manager/edit_manager.h"
#include "editors/manager/format_state.h"
#include "editors/section/controller/text_picking.h"
#include "editors/section/copied_content.h"
#include "editors/section/editable_text.h"
#include "editors/section/moving.h"
#include "editors/section/room_below/neighbours.h"
#include "editors/section/text_converter.h"
#include "editors/section/typing_properties.h"
#include "editors/table/model/table_edit_handle.h"
#include "editors/text/text_command.h"
#include "editors/text/text_undo.h"
#include "editors/undo/object_undo.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/interaction/font_survey.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/layer_split.h"

using TextEditor = CJXQPDF_TextEditor;
using TextHandle = CJXQPDF_TextEditHandle;
using editors::Kind;
namespace handle_flag = editors::handle_flag;

namespace {

constexpr int kTextCursor = 208;

template <class Visit>
void ForEachTextObject(const TextBoxBlock& block, Visit visit) {
  for (const TextBoxLine& line : block.lines) {
    for (const auto& text : line.objects) {
      if (text && text->object) visit(*text->object);
    }
  }
}

// Returns the recognised text of the block, as it was before it was edited.
TextBoxBlock OriginalRecord(TextHandle& handle) {
  const auto section = std::exchange(handle.section, nullptr);
  TextBoxBlock record = handle.GetTextBoxRecord();
  handle.section = section;
  return record;
}

}  // namespace

TextEditor::CJXQPDF_TextEditor(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager)
    : IJXQPDF_EditorBase(environment, manager),
      fonts_(environment.EnvGetSDKDocument().FormFillGetOrCreateFontMap()),
      converter_(std::make_unique<CJXQPDF_SectionTextConverter>(fonts_)) {}

TextEditor::~CJXQPDF_TextEditor() = default;

// ---- Blocks ----

TextHandle* TextEditor::AsTextHandle(Handle* handle) {
  return handle && handle->IsTextHandle() && handle->IsValid() ? static_cast<TextHandle*>(handle) : nullptr;
}

TextHandle* TextEditor::WithSection(Handle* handle) {
  TextHandle* text = AsTextHandle(handle);
  return text && text->section ? text : nullptr;
}

std::shared_ptr<TextHandle> TextEditor::NewTextHandle(CPDFSDK_ViewPage* page) {
  return std::make_shared<TextHandle>(page);
}

std::shared_ptr<TextHandle> TextEditor::ChooseTextEditor(CPDFSDK_ViewPage& page, TextBoxBlock block,
                                                         bool add_to_registry) {
  bool is_symbolic = false;
  ForEachTextObject(block, [&](const CJXQPDF_TextObject& text) {
    const pdf::FontPtr font = text.text_state.IsNull() ? nullptr : text.text_state->font;
    if (!font) return;
    is_symbolic = is_symbolic || (font->GetFlags() & pdf::font_flag::kSymbolic);
    fonts_.GetOrAddFont(font);
  });
  auto* const scanned = is_symbolic && GetManager()
                            ? dynamic_cast<TextEditor*>(GetManager()->GetEditorByKind(Kind::ScannedText))
                            : nullptr;
  std::shared_ptr<TextHandle> handle = (scanned ? scanned : this)->NewTextHandle(&page);
  handle->SetTextBoxRecord(std::move(block));
  if (add_to_registry && GetManager()) GetManager()->GetRegistry().AddHandle(handle);
  handle->SetLayer(handle->GetObjectIndex(/*lowest=*/false));
  return handle;
}

// Omits text that has stayed in a form, such as a watermark.
void TextEditor::AddTextHandles(CPDFSDK_ViewPage& page, std::vector<TextBoxBlock> blocks) {
  SplitBlocksByLayer(*page.PageViewGetPDFPage(), blocks);
  std::unordered_set<const CJXQPDF_PageObject*> on_page;
  for (const auto& object : page.PageViewGetPDFPage()->GetObjects()) on_page.insert(object.get());
  for (TextBoxBlock& block : blocks) {
    bool is_on_page = !block.lines.empty();
    ForEachTextObject(
        block, [&](const CJXQPDF_TextObject& text) { is_on_page = is_on_page && on_page.contains(&text); });
    if (!is_on_page) continue;
    for (TextBoxLine& line : block.lines) {
      for (const auto& text : line.objects) {
        if (!text->object || !text->char_origins.empty()) continue;
        for (int i = 0; i < text->object->CountItems(); ++i) {
          const auto box = text->object->GetCharBox(i, &text->upright_matrix);
          text->char_origins.push_back(box ? box->origin : CJXQ_PointF{});
        }
      }
    }
    ChooseTextEditor(page, std::move(block), /*add_to_registry=*/true);
  }
}

IJXQPDF_EditorBase::HandlePtr TextEditor::CreateEditHandle(Handle* handle) {
  SelectToRead(handle);
  TextHandle* const source = WithSection(handle);
  if (!source) return nullptr;
  Section& section = *source->section;
  const editors::SectionContent content =
      editors::CopyContent(section, /*selected_only=*/section.GetEdit().IsSelected());
  if (content.words.empty()) return nullptr;

  const std::shared_ptr<TextHandle> copy = NewTextHandle(handle->page);
  copy->section = converter_->CreateSectionEdit(*handle->page, section.GetRect());
  if (!copy->section) return nullptr;
  copy->section->SetAngle(section.GetAngle());
  copy->section->SetVertical(section.IsVertical());
  copy->section->SetPlateRect(section.GetEdit().GetPlateRect(), /*refresh=*/false);
  copy->section->SetObserver(this);
  if (!copy->section->SetRichText(content.words, content.paragraphs, content.lines)) return nullptr;
  copy->SetLayer(handle->layer);
  return copy;
}

IJXQPDF_EditorBase::HandlePtr TextEditor::CreateTextBlockAt(CPDFSDK_ViewPage& page, CJXQ_PointF point) {
  const CJXQPDF_Page* pdf_page = page.PageViewGetPDFPage();
  if (!pdf_page) return nullptr;
  const CJXQPDF_SectionTextFormat style = page.GetSDKDocument().GetTextStyleFor();
  const float rotation = page.PageViewGetRotationDegrees();
  const CJXQ_FloatRect& box = pdf_page->GetBBox();
  // One line, from the point to the right edge of the page as it is shown.
  const CJXQ_Matrix upright = MakeRectCenterRotationMatrix(box, rotation, /*reverse=*/true);
  const CJXQ_PointF start = upright.Transform(point);
  const float bottom = start.y - style.font_size / 2;
  const float right = std::max(upright.TransformRect(box).right, start.x + style.font_size);
  const std::shared_ptr<TextHandle> handle = NewTextHandle(&page);
  handle->section = converter_->CreateSectionEdit(page, {start.x, right, bottom, bottom + style.font_size});
  if (!handle->section) return nullptr;
  Section& section = *handle->section;
  section.GetEdit().SetFontSize(style.font_size);
  section.SetAngle(rotation);
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(box, rotation), not_slanted;
  section.SetWordFormat(style, &turn, &not_slanted);
  section.SetObserver(this);
  section.SetRunsOn(Section::RunsOn::Lines);
  section.GetEdit().GetVariableText().SetKeepsLineHeights(false);  // it has none of the page
  section.SetFocus(true);
  handle->flags |= handle_flag::kNewText;
  SetCursor(kTextCursor);
  return handle;
}

bool TextEditor::GetText(Handle* handle, std::vector<CJXQPVT_Word>& words, std::u16string& text) {
  const bool was_at_rest = handle && handle->Has(handle_flag::kWrittenBack);
  SelectToRead(handle);
  const TextHandle* const block = WithSection(handle);
  if (!block) return false;
  std::vector<CJXQPVT_Word> of_block = block->section->GetWords(block->section->GetEdit().IsSelected());
  editors::JoinAccents(of_block);
  for (CJXQPVT_Word& word : of_block) {
    if (!word.character) continue;
    text.push_back(word.character);
    words.push_back(std::move(word));
  }
  if (was_at_rest) DeselectHandle(handle, /*flag=*/true);
  return true;
}

std::optional<size_t> TextEditor::GetTableInsertIndex(const Handle& handle) const {
  if (!handle.GetPDFPage() || !GetManager() || !IsInTableCell(const_cast<Handle*>(&handle))) return {};
  int highest = -1;
  for (const HandlePtr& other : GetManager()->GetRegistry().GetPageHandles(handle.page)) {
    if (other.get() == &handle || other->GetOwner() != handle.GetOwner() || other->IsRemoved() ||
        other->cell_row != handle.cell_row || other->cell_column != handle.cell_column) {
      continue;
    }
    highest = std::max(highest, other->GetObjectIndex(/*lowest=*/false));
  }
  return highest < 0 ? std::nullopt : std::optional(static_cast<size_t>(highest));
}

// ---- Showing ----

uint32_t TextEditor::SelectionColor() const {
  constexpr int kDarkMode = 5;
  return QueryHostDrawMode() == kDarkMode ? editors::color::kHoverFillAlternative
                                          : editors::color::kHoverFill;
}

void TextEditor::DrawSelectionFrame(CPDFSDK_ViewPage* page, float scale, const CJXQ_FloatRect& rect,
                                    float rotation) {
  std::optional<pdf::SelectionFrameRecord> record = MakeSelectionFrame(page, scale, rect, rotation);
  if (!record) return;
  record->page_rotation = page->PageViewGetRotationDegrees();
  if (GetKind() == Kind::ScannedText) {
    record->line_color = editors::color::kScannedTextLine;
    record->select_color = editors::color::kScannedTextSelect;
    record->frame_color = editors::color::kScannedText;
  }
  Notify({pdf::EditNotice::ShowSelection, *record});
}

bool TextEditor::Draw(Handle* handle, CPDFSDK_ViewPage* page, const editors::Painting* painting,
                      float scale) {
  IJXQPDF_EditorBase::Draw(handle, page, painting, scale);
  TextHandle* const block = WithSection(handle);
  if (!painting || !block || block->IsRemoved() || block->page != page || !block->GetPDFPage() ||
      block->Has(handle_flag::kWrittenBack)) {
    return true;
  }
  block->section->Draw(painting->device, painting->page_to_device, TurnOf(*block), SelectionColor(),
                       /*draw_caret=*/!block->Has(handle_flag::kActive));
  return true;
}

bool TextEditor::DrawHandle(CPDFSDK_ViewPage* page, Handle* handle) {
  if (handle && handle->IsRemoved()) return true;
  TextHandle* const block = AsTextHandle(handle);
  if (!page || !block || !block->GetPDFPage()) return false;
  if (block->section &&
      std::ranges::all_of(block->section->GetWords(/*selected_only=*/false), pdf::IsBreakWord)) {
    PostNotice(pdf::EditNotice::HideSelection);
    PostNotice(pdf::EditNotice::FocusOverlayGone);
    return true;
  }
  if (ShowsFrame(handle)) {
    DrawSelectionFrame(page, DrawnScale(), block->GetBoundingRect(/*with_owner=*/false),
                       360 - block->GetRotation());
  }
  return true;
}

void TextEditor::AddSelectionFrames(Handle& handle, std::vector<pdf::EditFrameRecord>& frames) {
  const TextHandle* const block = WithSection(&handle);
  if (!block || !block->GetPDFPage()) return;
  for (const editors::TextStretch& stretch : editors::StretchesOfSelection(block->section->GetEdit())) {
    frames.push_back(editors::MakeFrameRecord(*block->page, stretch.rect, TurnOf(handle), SelectionColor()));
    frames.back().is_selection = true;
  }
}

// ---- The life of an edit ----

bool TextEditor::IsInTableCell(Handle* handle) const {
  const Handle* owner = handle ? handle->GetOwner() : nullptr;
  return owner && owner->IsTableHandle();
}

bool TextEditor::CanEdit(Handle* handle) const {
  // A block whose text belongs to layers that are all switched off can't be seen, and stays as it is.
  const TextHandle* const block = AsTextHandle(handle);
  if (!block) return true;
  bool is_on_layer = false, is_shown = false;
  ForEachTextObject(block->GetTextBoxRecord(), [&](const CJXQPDF_TextObject& text) {
    is_shown = is_shown || text.IsVisible() || text.content_marks.GetItems().empty();
    is_on_layer = is_on_layer || text.content_marks.HasMark("OC");
  });
  return is_shown || !is_on_layer;
}

void TextEditor::SurveyPageFonts(CPDFSDK_ViewPage& page) {
  pdf::FormHost& host = GetEnvironment().GetHost();
  if (!host.HasFontSurveys() || !GetManager() || !page.PageViewGetPDFPage()) return;
  pdf::SurveyedFonts fonts;
  for (const HandlePtr& handle : GetManager()->GetRegistry().GetPageHandles(&page)) {
    const TextHandle* const block = AsTextHandle(handle.get());
    if (!block || block->section) continue;
    for (const TextBoxLine& line : block->GetTextBoxRecord().lines) {
      for (const auto& text : line.objects) {
        if (const CJXQPDF_Font* const font = text->object ? text->object->GetFont() : nullptr)
          fonts.texts[font].emplace(text->object, text->object->GetTextMatrix() * text->parent_matrix);
      }
    }
  }
  if (!fonts.texts.empty()) page.PageViewSetFontSurvey(host.SurveyFonts(*page.PageViewGetPDFPage(), fonts));
}

bool TextEditor::IsInTurnedTable(Handle* handle) const {
  return IsInTableCell(handle) && handle->GetPDFPage() &&
         !editors::IsNearZero(handle->page->PageViewGetRotationDegrees());
}

bool TextEditor::SelectHandle(Handle* handle, bool notify) {
  if (!AsTextHandle(handle) || !IsInTurnedTable(handle)) return OpenSection(handle, notify);
  GetEnvironment().GetHost().HostNotifyUnsupported(pdf::UnsupportedEdit::TableOnTurnedPage);
  return false;
}

bool TextEditor::SelectToRead(Handle* handle) {
  return IsInTurnedTable(handle) ? OpenSection(handle, /*notify=*/true)
                                 : SelectHandle(handle, /*notify=*/true);
}

bool TextEditor::OpenSection(Handle* handle, bool notify) {
  TextHandle* const block = AsTextHandle(handle);
  if (!block || !block->GetPDFPage()) return false;
  if (block->section) return BeginTrack(handle);
  TextBoxBlock record = block->GetTextBoxRecord();
  if (const auto reason = editors::ReasonAgainstEditing(record)) {
    if (notify) GetEnvironment().GetHost().HostNotifyUnsupported(*reason);
    return false;
  }
  if (!block->page->PageViewGetFontSurvey()) SurveyPageFonts(*block->page);

  block->section = converter_->CreateSectionEditForBlock(*block->page, record, block->GetTextRect(),
                                                         /*consume=*/false);
  if (!block->section) return false;
  block->section->SetObserver(this);
  block->section->FindAnnotationsOnText();  // before a table moves it
  return true;
}

bool TextEditor::BeginTrack(Handle* handle) {
  TextHandle* const block = WithSection(handle);
  if (!block || !block->GetPDFPage()) return false;
  if (!block->Has(handle_flag::kWrittenBack)) return true;
  editors::ObjectLoan& loan = block->section->GetLoan();
  if (const auto own = returned_.extract(block->section->GetId())) {
    loan.Take(*block->GetPDFPage(), own.mapped());
  } else {
    loan.HideStandIns();
  }
  ClearFlagBits(block->flags, handle_flag::kWrittenBack);
  InvalidateArea(block->page, block->section->GetRect(), block->section->GetAngle());
  return true;
}

bool TextEditor::MakeObjects(TextHandle& handle) {
  TextBoxBlock record;
  Section::Objects objects;
  const bool has_text = converter_->ConvertSectionToObjects(*handle.section, record, objects);
  handle.section->SetSourceSection(std::move(record));
  handle.section->SetGeneratedObjects(std::move(objects), converter_->TakePlaces());
  return has_text;
}

void TextEditor::ShowObjects(TextHandle& handle) {
  CJXQPDF_Page& page = *handle.GetPDFPage();
  editors::ObjectLoan& loan = handle.section->GetLoan();
  if (!handle.section->IsPositionChanged() || !GetManager())
    return loan.ShowStandIns(page, handle.section->WasMoved());
  // The layer of the block has been changed.
  GetManager()->GetLayerOrder().InsertObjectsForLayer(handle, loan.ShowStandInsElsewhere(page), nullptr,
                                                      GetTableInsertIndex(handle));
}

bool TextEditor::DeselectHandle(Handle* handle, bool /*flag*/) {
  TextHandle* const block = WithSection(handle);
  if (!block) return false;
  Section& section = *block->section;
  if (section.IsComposing()) section.EndComposition(/*clear_composing=*/true);
  if (block->Has(handle_flag::kWrittenBack) || block->IsRemoved() || !block->GetPDFPage()) return true;
  // The page draws the lines below words, and what covers the text, otherwise than the editor.
  InvalidateArea(block->page, section.GetRect(), section.GetAngle());
  if (!section.IsModified() && !section.HasUndoItems() && handle != GetFocusHandle()) {
    section.SelectNone();
    return ReleaseHandleEdits(handle);
  }
  // One that was only moved does not look for what lies on it now: that may belong to another text.
  if (section.HasFocus()) section.SetFocus(false);
  section.SelectNone();
  if (section.IsModified()) {
    MakeObjects(*block);
    ShowObjects(*block);
  } else {
    // All changes were undone. They can still be redone.
    std::vector<CJXQPDF_PageObject*>& own = returned_[section.GetId()];
    for (const auto& object : section.GetReplacedObjects()) own.push_back(object.get());
    section.SetSourceSection(OriginalRecord(*block));
    section.ReleaseReplacedObjects();
  }
  SetFlagBits(block->flags, handle_flag::kWrittenBack);
  return true;
}

bool TextEditor::ReleaseHandleEdits(Handle* handle) {
  TextHandle* const block = WithSection(handle);
  if (!block) return false;
  BeginTrack(handle);
  block->section->ReleaseReplacedObjects();
  block->section.reset();
  return true;
}

bool TextEditor::ApplyEdits(Handle* handle) {
  TextHandle* const block = AsTextHandle(handle);
  if (!block) return false;
  CJXQPDF_Page* const page = block->GetPDFPage();
  if (!block->section) {
    if (!block->IsRemoved() || !page) return false;
    ForEachTextObject(block->GetTextBoxRecord(), [&](const CJXQPDF_TextObject& text) {
      const auto index = page->GetObjectIndex(&text);
      if (index) page->RemoveObject(*index);
    });
    block->SetTextBoxRecord({});
    return true;
  }

  const bool is_empty = block->IsEmpty();
  const auto is_unchanged = !block->IsRemoved() && !block->section->IsModified();
  if (is_unchanged || !page) {
    ReleaseHandleEdits(handle);
  } else {
    if (block->IsRemoved()) {
      BeginTrack(handle);
      block->section->SetSourceSection({});
    } else if (!block->Has(handle_flag::kWrittenBack)) {
      MakeObjects(*block);
      ShowObjects(*block);
    }
    TextBoxBlock record = block->section->GetSourceSection();
    block->section->GetLoan().Replace(*page);
    block->section.reset();
    block->SetTextBoxRecord(std::move(record));
  }
  ClearFlagBits(block->flags, handle_flag::kWrittenBack);
  if (is_empty) SetEditDirtyFlags(*block, handle_flag::kDeleted);
  return true;
}

bool TextEditor::SetEditing(Handle* handle, bool on) {
  TextHandle* const block = WithSection(handle);
  if (!block) return false;
  block->section->SetFocus(on);
  if (on && handle == GetFocusHandle() && GetPageModified(block->page)) NotifyChanged(handle);
  return true;
}

bool TextEditor::SetCaretVisible(Handle* handle, bool on) {
  TextHandle* const block = WithSection(handle);
  if (!block) return false;
  block->section->GetEdit().SetGateFlag(on);
  return true;
}

// ---- Commands ----

bool TextEditor::QueryProperties(Handle* handle, editors::EditProperties& properties) {
  auto* const wanted = dynamic_cast<TextProperties*>(&properties);
  TextHandle* const block = WithSection(handle);
  if (!wanted || !block) return false;
  CJXQ_Edit& edit = block->section->GetEdit();
  const bool asks_all = block->Has(handle_flag::kActive);
  edit.EnableRefresh(false);
  if (asks_all) edit.SelectAll();
  const bool is_known = block->section->GetTextFormat(wanted->format);
  if (asks_all) edit.SelectNone();
  edit.EnableRefresh(true);
  wanted->mask = wanted->format.mask;
  return is_known;
}

bool TextEditor::ExecuteCommand(Handle* handle, const editors::EditCommand& command,
                                CPDFSDK_ViewPage* /*page*/) {
  const auto* const text_command = dynamic_cast<const TextCommand*>(&command);
  TextHandle* const block = AsTextHandle(handle);
  if (!text_command || !block) return false;
  if (command.mask & editors::kChangeLayer) return ChangeLayer(handle, text_command->layer_move);
  if (!SelectHandle(handle, /*notify=*/true)) return false;
  Section& section = *block->section;
  if (!block->Has(handle_flag::kActive)) return section.ApplyTextFormat(text_command->format, Undoable::Yes);

  const auto apply_to_all = [&] {
    section.SelectAll();
    const bool applied = section.ApplyTextFormat(text_command->format, Undoable::Yes);
    section.SelectNone();
    return applied;
  };
  if (IsBatchMode()) return apply_to_all();
  BeginUndoGroup();
  RecordUndo(block->page, std::make_unique<CJXQPDF_TextSelectRedoUndo>(*this, *block), Kind::Text);
  const CJXQ_FloatRect before = block->GetBoundingRect();
  const bool applied = apply_to_all();
  RecordUndo(block->page, std::make_unique<CJXQPDF_TextPageRefreshUndoAction>(*this, *block), Kind::Text);
  RecordUndo(block->page,
             std::make_unique<CJXQPDF_ObjRefreshUndoAction>(*this, *block, before, block->GetBoundingRect()),
             Kind::Text);
  EndUndoGroup(/*reverse_undo=*/false, /*last_item_last=*/false);
  return applied;
}

bool TextEditor::DeleteObject(Handle* handle, bool whole_block) {
  TextHandle* const block = AsTextHandle(handle);
  if (!block) return false;
  if (whole_block) return Delete(handle, /*mark=*/false, Undoable::Yes);
  const bool deleted = block->section && block->section->OnDeleteKey();
  if (deleted) block->section->MakeRoomBelow();
  return deleted;
}

// `index` is always 0, since the objects of a text return to their own places.
bool TextEditor::Delete(Handle* handle, bool /*mark*/, Undoable undoable, size_t* index) {
  if (index) *index = 0;
  if (!SelectHandle(handle, /*notify=*/true)) return false;
  CJXQPDF_TextDeleteRedoUndo::SetDeleted(*handle, true);
  ClearFlagBits(handle->flags, handle_flag::kNewText);
  if (undoable == Undoable::No) return true;
  if (!IsBatchMode()) NotifyChanged(nullptr);
  return RecordTextUndo(*handle, handle->page, std::make_unique<CJXQPDF_TextDeleteRedoUndo>(*this, *handle),
                        Kind::Text);
}

bool TextEditor::RestoreObject(Handle* handle, size_t /*index*/, bool /*keep_layer*/) {
  return SelectHandle(handle, /*notify=*/true) && CJXQPDF_TextDeleteRedoUndo::SetDeleted(*handle, false);
}

// ---- Keys and typing ----

namespace {

template <class Use>
bool InSection(CJXQPDF_EditHandle* handle, Use use) {
  TextHandle* const block = TextEditor::AsTextHandle(handle);
  return block && block->section && use(*block->section);
}

template <class Change>
bool ChangeSection(CJXQPDF_EditHandle* handle, Change change) {
  return InSection(handle, [&](CJXQPDF_PageSectionEdit& section) {
    const bool changed = change(section);
    section.MakeRoomBelow();
    return changed;
  });
}

}  // namespace

bool TextEditor::OnHomeKey(Handle* handle, pdf::EventFlags flags) {
  return InSection(handle, [&](Section& section) { return section.OnHomeKey(flags); });
}
bool TextEditor::OnEndKey(Handle* handle, pdf::EventFlags flags) {
  return InSection(handle, [&](Section& section) { return section.OnEndKey(flags); });
}
bool TextEditor::OnArrowKey(Handle* handle, int key, pdf::EventFlags flags) {
  return InSection(handle, [&](Section& section) { return section.OnArrowKey(key, flags); });
}
bool TextEditor::OnBackDelete(Handle* handle) {
  return ChangeSection(handle, [&](Section& section) { return section.OnBackDeleteKey(); });
}
bool TextEditor::SelectAll(Handle* handle) {
  if (!InSection(handle, [&](Section& section) { return section.SelectAll(); })) return false;
  InvalidateArea(handle->page, handle->GetBoundingRect());
  return true;
}
bool TextEditor::InsertText(Handle* handle, std::u16string_view text) {
  return ChangeSection(handle, [&](Section& section) { return section.InsertText(text); });
}
bool TextEditor::InsertTextWithFont(Handle* handle, std::u16string_view font, std::u16string_view text) {
  return ChangeSection(handle, [&](Section& section) { return section.InsertTextWithFont(font, text); });
}
bool TextEditor::SetCompositionText(Handle* handle, std::u16string_view text, int cursor) {
  return ChangeSection(handle, [&](Section& section) { return section.SetCompositionText(text, cursor); });
}

// ---- The pointer inside a block ----

bool TextEditor::OnPointerDownInObject(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) {
  if (!WithSection(handle)) return false;
  press_point_ = point;
  SetCaretVisible(handle, false);
  SetEditing(handle, true);
  SetCaretVisible(handle, true);
  return InSection(handle, [&](Section& section) {
    section.OnLButtonDown(MapPointToObject(handle, point), flags);
    return true;
  });
}

bool TextEditor::OnPointerDragInObject(Handle* handle, CJXQ_PointF point, pdf::EventFlags flags, bool moving,
                                       bool pressed) {
  return InSection(handle, [&](Section& section) {
    const CJXQ_PointF end =
        pdf::SelectionEnd(MapPointToObject(handle, press_point_.value_or(point)),
                          MapPointToObject(handle, point), handle->page->view_matrix.GetXUnit());
    section.OnMouseMove(end, flags, moving, pressed);
    return true;
  });
}

bool TextEditor::OnDoubleClick(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) {
  return InSection(handle, [&](Section& section) {
    section.OnLButtonDblClk(MapPointToObject(handle, point), flags);
    InvalidateArea(handle->page, handle->GetBoundingRect());
    return true;
  });
}

bool TextEditor::OnTripleClick(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) {
  return InSection(handle, [&](Section& section) {
    section.OnLButtonTripleClk(MapPointToObject(handle, point), flags);
    InvalidateArea(handle->page, handle->GetBoundingRect());
    return true;
  });
}

// ---- Undo and reports ----

bool TextEditor::RecordTextUndo(Handle& /*handle*/, CPDFSDK_ViewPage* page,
                                std::unique_ptr<IJXQPDF_EditUndoRedo> item, Kind kind) {
  return RecordUndo(page, std::move(item), kind);
}

void TextEditor::OnSectionChanged(Section& section) {
  Handle* const handle =
      GetManager() ? GetManager()->GetRegistry().FindHandle(section.GetPageView(), &section) : nullptr;
  if (!handle) return;
  section.RememberOpening();
  section.NotifyChanged();
  ClearFlagBits(handle->flags, handle_flag::kNewText);
  // The rows of tables grow by themselves.
  std::shared_ptr<editors::Pushes> pushes = IsInTableCell(handle) ? nullptr : section.BeginPushes();
  RecordTextUndo(*handle, handle->page,
                 std::make_unique<CJXQPDF_TextEditRedoUndo>(*this, *handle, std::move(pushes)), GetKind());
}

editors::TextsAround TextEditor::GetTextsAround(const Section& section) {
  if (!GetManager()) return {};
  const EditHandleRegistry& registry = GetManager()->GetRegistry();
  return GetTextsAround(*section.GetPageView(), registry.FindHandle(section.GetPageView(), &section));
}

bool TextEditor::BelongsToOther(const Section& section, const CJXQPDF_Annot& annot) {
  if (!GetManager()) return false;
  const CJXQ_PointF centre = AnnotGetRectFromDict(annot).Center();
  const auto has_it = [&](const HandlePtr& handle) {
    const bool is_in_cell = handle->GetOwner();
    if (!handle->IsTextHandle() || (handle->IsRemoved() && !is_in_cell)) return false;
    // What lies on a deleted row comes back with it.
    if (const Section* const other = editors::SectionOf(*handle))
      return other != &section && other->TakesAlong(&annot.GetDict());
    return is_in_cell && !handle->IsRemoved() &&
           static_cast<const TextHandle&>(*handle).GetTextRect().ContainsPoint(centre.x, centre.y);
  };
  return std::ranges::any_of(GetManager()->GetRegistry().GetPageHandles(section.GetPageView()), has_it);
}

editors::TextsAround TextEditor::GetTextsAround(CPDFSDK_ViewPage& page, const Handle* edited) {
  editors::TextsAround around;
  if (!GetManager()) return around;
  for (const HandlePtr& handle : GetManager()->GetRegistry().GetPageHandles(&page)) {
    if (!handle->IsTextHandle() && !handle->IsTableHandle()) continue;
    const bool is_other_table =
        handle->IsTableHandle() && handle.get() != edited && !(edited && edited->GetOwner() == handle.get());
    for (const CJXQPDF_PageObject* const object : handle->GetObjects()) {
      around.objects.insert(object);
      if (is_other_table) around.in_tables.insert(object);
    }
    if (handle.get() == edited || handle->IsRemoved() || handle->GetOwner() ||
        handle->Has(handle_flag::kNewText))
      continue;
    CJXQ_FloatRect rect = handle->GetObjectRect(/*expand=*/false);
    // Of texts in symbolic fonts, as scans have them, that is the frame. Margins are those of the text.
    if (handle->IsTextHandle()) {
      const CJXQ_FloatRect text = static_cast<const TextHandle&>(*handle).GetTextRect();
      rect.left = text.left;
      rect.right = text.right;
    }
    const editors::TurnedBox box(rect, handle->GetRotation(), *handle->GetPDFPage());
    around.texts.push_back({.key = handle.get(),
                            .on_page = handle->IsTableHandle() ? handle->GetBoundingRect() : box.OnPage(),
                            .move = [moved = handle.get()](CJXQ_PointF by) { moved->MoveBy(by); },
                            .is_text = true,
                            .slanted = handle->IsTableHandle() ? std::nullopt : box.IfSlanted(),
                            .has_ink = handle->IsTableHandle() || editors::HaveInk(handle->GetObjects())});
  }
  return around;
}

void TextEditor::CountEdit(editors::EditCount kind, int amount) {
  if (GetManager()) GetManager()->GetFormatState().EditFormatCount(static_cast<int>(kind), amount);
}

CJXQ_FloatRect TextEditor::GetBoundsRect(const Section& section) {
  CPDFSDK_ViewPage* const page = section.GetPageView();
  if (!page || !page->PageViewGetPDFPage()) return {};
  const CJXQ_FloatRect& box = page->PageViewGetPDFPage()->GetBBox();
  CJXQ_FloatRect bounds =
      MakeRectCenterRotationMatrix(box, page->PageViewGetRotationDegrees(), /*reverse=*/true)
          .TransformRect(box);
  Handle* const handle = GetManager() ? GetManager()->GetRegistry().FindHandle(page, &section) : nullptr;
  if (handle && IsInTableCell(handle)) {
    const TableCellPtr cell = static_cast<CJXQPDF_TableEditHandle&>(*handle->GetOwner()).CellOf(*handle);
    if (!cell) return {};
    const float left = bounds.left;  // what is aligned there may begin before the cell
    bounds = cell->GetRect();
    bounds.left = left;
  }
  return bounds;
}
