// Pastes and copies text.

#include "editors/clipboard/rich_paste.h"
#include "editors/clipboard/words_html.h"
#include "editors/manager/edit_manager.h"
#include "editors/text/text_editor.h"
#include "editors/text/text_undo.h"
#include "pdf/edit/word_properties.h"
#include "pdf/form/fonts/widget_font_map.h"

// An empty list hands the work to the section's own paste, the one case where plain_only counts.
// Editing is switched on only after a successful paste; a failed one leaves the handle selected.
bool CJXQPDF_TextEditor::Paste(Handle* handle, std::vector<CJXQPVT_Word> words, bool plain_only) {
  if (!SelectHandle(handle, /*notify=*/true)) return false;
  Section& section = *WithSection(handle)->section;
  bool done = false;
  if (words.empty()) {
    done = section.Paste(plain_only);
  } else {
    const CJXQPVT_WordProps& typed = section.GetWordProps();
    // Inserted words take the matrices of the section's current word properties, not those they
    // came with. The synthetic italic has to follow the two assignments, since they would
    // overwrite a slant already put into the matrices.
    for (CJXQPVT_Word& word : words) {
      word.props.text_matrix = typed.text_matrix;
      word.props.style_matrix = typed.style_matrix;
      pdf::ApplySyntheticItalic(word.props, word.props.HasStyle(pdf::word_style::kSyntheticItalic));
    }
    done = section.InsertWords(std::move(words));
  }
  if (done) SetEditing(handle, true);
  return done;
}

IJXQPDF_EditorBase::HandlePtr CJXQPDF_TextEditor::PasteAsNewBlock(CPDFSDK_ViewPage& page, CJXQ_PointF point,
                                                                  const editors::RichText& rich,
                                                                  std::u16string_view plain) {
  const HandlePtr handle = CreateTextBlockAt(page, point);
  CJXQPDF_TextEditHandle* const block = WithSection(handle.get());
  if (!block) return nullptr;
  Section& section = *block->section;
  // Plain text is the fallback for rich text that yields no words. The insert keeps no undo step
  // of its own, because AddNewBlock records one step for the whole block.
  std::vector<CJXQPVT_Word> words = editors::WordsOfRichText(rich, section.GetWordProps(), fonts_);
  if (words.empty()) words = editors::WordsOfPlainText(plain, section.GetWordProps(), fonts_);
  if (words.empty() || !section.GetEdit().InsertWords(words, /*undo=*/false)) return nullptr;
  return AddNewBlock(handle) ? handle : nullptr;
}

bool CJXQPDF_TextEditor::AddNewBlock(const HandlePtr& handle) {
  CJXQPDF_TextEditHandle* const block = WithSection(handle.get());
  if (!block || !GetManager()) return false;
  EditHandleLayerOrder& order = GetManager()->GetLayerOrder();
  // One above the highest layer of the page, so with 7 on top the block gets 8.
  block->SetLayer(order.HighestLayer(block->page) + 1);
  if (!order.AddAndSort(handle)) return false;
  block->section->NotifyChanged();
  SetPageModified(block->page, true);
  RecordTextUndo(*block, block->page, std::make_unique<CJXQPDF_TextPasteRedoUndo>(*this, *block),
                 editors::Kind::Text);
  ClearFlagBits(block->flags, editors::handle_flag::kNewText | editors::handle_flag::kActive);
  // A batch skips this notice, but the area is still invalidated for each block.
  if (!IsBatchMode()) NotifyChanged(block);
  InvalidateArea(block->page, block->GetBoundingRect());
  return true;
}

// Gives an empty string when GetText fails.
std::u16string CJXQPDF_TextEditor::GetCopyHtml(Handle* handle) {
  std::vector<CJXQPVT_Word> words;
  std::u16string text;
  return GetText(handle, words, text) ? editors::TextCopyHtml(words, fonts_) : std::u16string();
}
