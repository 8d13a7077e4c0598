/*
 * Edits text blocks that may have a picture behind them, and moves that picture on and off the
 * page as the block is selected and left. While it is off the page, the handle owns it in
 * `off_page_background`; selecting puts it back, and leaving a block that must be rebuilt takes it
 * off again. Applying the edits of a removed block destroys the picture for good, unless the block
 * carries `kRestoreState`. Leaving a block can also repair its fonts first: characters set in a
 * substitute get the font they were meant for, or one requested from the host with rendered
 * samples of the text.
 */
#include "editors/text/scanned_text.h"

#include <algorithm>
#include <mutex>

#include "base/ascii.h"
#include "editors/manager/edit_manager.h"
#include "editors/objects/object_editor.h"
#include "editors/text/text_undo.h"
#include "graphics/device/render_device.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/typeface.h"
#include "pdf/form/fonts/character_sets.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/page.h"
#include "pdf/render/text/glyph_images.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using ScannedTextEditor = CJXQPDF_ScannedTextEditor;
using ScannedHandle = CJXQPDF_ScannedTextEditHandle;
using editors::Kind;
namespace handle_flag = editors::handle_flag;

// Gives null for a null handle, an invalid one or one of another type, so callers need a single
// check.
ScannedHandle* ScannedTextEditor::AsScanned(Handle* handle) {
  return handle && handle->IsValid() ? dynamic_cast<ScannedHandle*>(handle) : nullptr;
}

std::shared_ptr<CJXQPDF_TextEditHandle> ScannedTextEditor::NewTextHandle(CPDFSDK_ViewPage* page) {
  const auto handle = std::make_shared<ScannedHandle>(page);
  // A new block starts without the flag, so no restore item is recorded for it and its picture may
  // be destroyed once it is removed.
  ClearFlagBits(handle->flags, handle_flag::kRestoreState);
  return handle;
}

bool ScannedTextEditor::RecordTextUndo(Handle& handle, CPDFSDK_ViewPage* page,
                                       std::unique_ptr<IJXQPDF_EditUndoRedo> item, Kind kind) {
  const bool recorded = CJXQPDF_TextEditor::RecordTextUndo(handle, page, std::move(item), kind);
  // The restore item is recorded after the item of the text itself. The call names the base class
  // to record it directly, without passing through this override again.
  if (handle.Has(handle_flag::kRestoreState)) {
    IJXQPDF_EditorBase::RecordUndo(handle.page, std::make_unique<CJXQPDF_TextRestoreRedoUndo>(*this, handle),
                                   Kind::ScannedText);
  }
  return recorded;
}

// ---- The picture behind the text ----

void ScannedTextEditor::RemoveBackgroundImage(ScannedHandle& handle) {
  // Ownership passes from the page to the handle, while `background` still refers to the picture.
  // If the picture is already off the page, no index is found and the function returns before it
  // could overwrite `off_page_background`.
  CJXQPDF_Page* const page = handle.GetPDFPage();
  if (!page || !handle.background) return;
  const std::optional<size_t> index = page->GetObjectIndex(handle.background);
  if (!index) return;
  handle.off_page_background = page->RemoveObject(*index);
}

void ScannedTextEditor::PutBackgroundBack(ScannedHandle& handle) {
  CJXQPDF_Page* const page = handle.GetPDFPage();
  if (!page || !handle.off_page_background) return;
  // The remembered index may no longer fit if the page has lost objects since. With 10 objects,
  // index 4 is used as it is, while 12 falls back to 10, which appends the picture.
  const bool has_place =
      handle.background_index > 0 && static_cast<size_t>(handle.background_index) <= page->CountObjects();
  page->InsertObject(has_place ? static_cast<size_t>(handle.background_index) : page->CountObjects(),
                     std::move(handle.off_page_background));
}

// The caller must have checked that `background` is set, as it is dereferenced at once. Resources
// come first, because releasing them still needs the picture.
void ScannedTextEditor::DestroyBackground(ScannedHandle& handle) {
  CJXQPDF_Page* const page = handle.GetPDFPage();
  CJXQPDF_Stream* const stream = handle.background->GetSourceStream();
  if (!page || !stream) return;
  // The resource entry goes only if nothing else shares the stream. The stricter check that
  // follows, which counts any use, decides about the streams themselves.
  if (!IsResourceObjectShared(stream, "XObject")) RemoveResourceEntry(page, stream, "XObject");
  if (!IsResourceObjectShared(stream, "XObject", /*any_use=*/true)) ReleaseObjectResources(&handle);
  // Takes the picture off the page if it is still there, so that the reset destroys it in either
  // case. Clearing `background` then makes later calls skip this block's picture.
  RemoveBackgroundImage(handle);
  handle.off_page_background.reset();
  handle.background = nullptr;
}

// ---- The life of an edit ----

bool ScannedTextEditor::ReleaseObjectResources(Handle* handle) {
  // A block without a picture counts as success; false means that the handle is not a scanned
  // block.
  ScannedHandle* const block = AsScanned(handle);
  if (!block) return false;
  if (block->background) editors::ReleaseImageStreams(GetEnvironment(), *block->background);
  return true;
}

// The picture is destroyed before the base class applies the edits, and only for a removed block.
// With `kRestoreState` set it is kept, because the block can still come back.
bool ScannedTextEditor::ApplyEdits(Handle* handle) {
  ScannedHandle* const block = AsScanned(handle);
  if (!block) return false;
  if (block->IsRemoved() && !block->Has(handle_flag::kRestoreState) && block->background)
    DestroyBackground(*block);
  return CJXQPDF_TextEditor::ApplyEdits(handle);
}

// The picture is taken off after the base class has released its edits, and the handle is looked
// up again only then.
bool ScannedTextEditor::ReleaseHandleEdits(Handle* handle) {
  const bool released = CJXQPDF_TextEditor::ReleaseHandleEdits(handle);
  ScannedHandle* const block = AsScanned(handle);
  if (block && block->Has(handle_flag::kRestoreState)) RemoveBackgroundImage(*block);
  return released;
}

// The picture returns to the page only once the base class has selected the block and a section
// exists. After a failure it stays with the handle.
bool ScannedTextEditor::SelectHandle(Handle* handle, bool notify) {
  if (!CJXQPDF_TextEditor::SelectHandle(handle, notify)) return false;
  ScannedHandle* const block = AsScanned(handle);
  if (!block || !block->section) return false;
  PutBackgroundBack(*block);
  return true;
}

bool ScannedTextEditor::DeselectHandle(Handle* handle, bool flag) {
  ScannedHandle* const block = AsScanned(handle);
  if (!block) return false;
  // Must come before the block is left, since the repair changes words in the live section. Its
  // result is ignored: a block whose fonts can't be repaired is still left.
  if (!flag) RepairFallbackFonts(handle);
  if (!block->section) return false;
  if (block->IsRemoved()) return true;
  // Without a picture, or without a need to rebuild, the ordinary way of leaving a text block is
  // enough.
  if (!block->background || !block->Has(handle_flag::kRebuildOnDeselect)) {
    return CJXQPDF_TextEditor::DeselectHandle(handle, flag);
  }
  // Restores the part of the scan from which the text had been removed.
  const bool selected = SelectHandle(handle, /*notify=*/true);
  SetEditDirtyFlags(*block, handle_flag::kWrittenBack);
  const bool left = SetEditing(handle, false);
  // Selecting the block above put the picture on the page, so it is taken off again here and waits
  // in the handle for the next selection.
  RemoveBackgroundImage(*block);
  return selected && left;
}

// ---- Fonts ----

pdf::GlyphSamples ScannedTextEditor::RenderSampleGlyphs(const CJXQPDF_Font& font,
                                                        const std::vector<CJXQPVT_Word>& words) {
  constexpr size_t kMaxSamples = 5;
  constexpr float kPixelsPerEm = 128;
  // Prefers the characters that show most of a typeface: East Asian ones, then ASCII letters,
  // digits and the rest. The sort is stable, so equals keep their order in the text: "7a,b"
  // becomes "ab7,".
  const auto rank = [](const CJXQPVT_Word& word) {
    const char16_t unit = word.character;
    switch (CharsetOfChar(unit)) {
      case pdf::FontCharset::kGb2312:
      case pdf::FontCharset::kBig5:
      case pdf::FontCharset::kShiftJis:
      case pdf::FontCharset::kHangul:
        return 0;
      default:
        break;
    }
    if (base::IsAsciiLetter(unit)) return 1;
    return base::IsAsciiDigit(unit) ? 2 : 3;
  };
  std::vector<CJXQPVT_Word> chosen = words;
  std::ranges::stable_sort(chosen, {}, rank);
  if (chosen.size() > kMaxSamples) chosen.resize(kMaxSamples);

  pdf::GlyphSamples samples;
  for (const CJXQPVT_Word& word : chosen) {
    const pdf::FontGlyph glyph = font.GlyphForCharCode(word.props.char_code);
    if (!glyph.face || !glyph.face->HasFace()) continue;
    // Held until the end of this pass, so that nobody else uses the typeface while the glyph is
    // drawn from it.
    const auto lock = glyph.face->GetTypeface()->Lock();
    const std::unique_ptr<CJXQ_GlyphBitmap> image = pdf::RenderGlyph(
        *glyph.face, glyph.index, 0, {kPixelsPerEm, 0, 0, kPixelsPerEm, 0, 0}, pdf::GlyphMode::Smooth);
    if (!image) continue;
    const auto sample = std::make_shared<CJXQ_DIBitmap>();
    if (!sample->Create(image->bitmap.width(), image->bitmap.height(), DIB_Argb32)) continue;
    // The samples are black on opaque white, so the background has to be filled before the glyph
    // is drawn.
    sample->Clear(pdf::kOpaqueWhite);
    CJXQ_GeDevice device;
    if (device.Attach(sample.get())) device.DrawBitmap(image->bitmap, 0, 0, pdf::kOpaqueBlack);
    // Samples are keyed by character, so a repeated character leaves one sample.
    samples.insert_or_assign(word.character, sample);
  }
  return samples;
}

// Asks the host for a font that resembles `former` and has the `missing` characters. It only adds
// to `changes`, which the caller applies; without a usable font the map stays as it was.
void ScannedTextEditor::SetInSuppliedFont(CJXQPDF_TextEditHandle& handle, const CJXQPDF_Font& former,
                                          const std::vector<CJXQPVT_Word>& samples, const Characters& missing,
                                          std::map<int, CJXQPVT_WordProps>& changes) {
  pdf::FontRequest request{.page_index = handle.page->PageViewGetPageIndex(),
                           .family = std::u16string(former.GetFace().GetFamilyName()),
                           .characters = {},
                           .block = {},
                           .samples = RenderSampleGlyphs(former, samples)};
  for (const auto& [index, word] : missing) request.characters.push_back(word.character);
  // The block is described as it lies before its rotation, with the angle given separately. If
  // there is no such rectangle, the request goes out without a position.
  if (const std::optional<TurnedRect> place = GetUnrotatedRect(&handle)) {
    request.block = place->rect;
    request.rotation = place->angle;
  }
  const std::optional<pdf::SuppliedFont> supplied = GetEnvironment().GetHost().RequestFont(request);
  const pdf::FontPtr font =
      supplied ? handle.page->GetSDKDocument().AddFontByDescriptor(*supplied) : pdf::FontPtr();
  const int font_index = font ? fonts().GetOrAddFont(font) : -1;
  if (font_index < 0) return;
  for (const auto& [index, word] : missing) {
    CJXQPVT_WordProps props = word.props;
    const uint32_t code = font->CharCodeFromUnicode(word.character);
    if (code != pdf::kNoCharCode) {
      props.font_index = font_index;
      props.char_code = code;
    }
    // Cleared even if the supplied font lacks the character, which then keeps its present font and
    // code. The next repair therefore doesn't ask the host for it again.
    props.style_flags &= ~pdf::word_style::kSubstitutedFont;
    changes.insert_or_assign(index, props);
  }
}

// Returns true when nothing needs repair or the repair was attempted, even if some characters keep
// their substitute; false means there is no live section to work on.
bool ScannedTextEditor::RepairFallbackFonts(Handle* handle) {
  if (handle && handle->Has(handle_flag::kWrittenBack)) return true;
  ScannedHandle* const block = AsScanned(handle);
  if (!block || !block->section) return false;
  CJXQ_Edit& edit = block->section->GetEdit();

  // One pass over the words fills both maps. `symbolic_words` provides the samples, and
  // `fallbacks` groups substituted characters under the font that had been requested, each with
  // its word index.
  std::map<int, std::vector<CJXQPVT_Word>> symbolic_words;  // by font
  std::map<int, Characters> fallbacks;                      // by the font that they had before
  for (const CJXQPVT_Word& word : edit.GetAllWords()) {
    const pdf::FontPtr font = fonts().GetFontByIndex(word.font_index);
    if (!font || pdf::IsBreakWord(word)) continue;
    if (font->GetFlags() & pdf::font_flag::kSymbolic) symbolic_words[word.font_index].push_back(word);
    if (word.props.HasStyle(pdf::word_style::kSubstitutedFont)) {
      fallbacks[word.props.requested_font_index].emplace(edit.WordPlaceToWordIndex(word.place), word);
    }
  }
  if (fallbacks.empty()) return true;
  // A drag that is under way is ended before the text changes beneath it.
  if (GetManager()) GetManager()->CancelTracking();

  for (const auto& [font_index, characters] : fallbacks) {
    const auto samples = symbolic_words.find(font_index);
    const pdf::FontPtr font = fonts().GetFontByIndex(font_index);
    // The requested font must still be in use by some symbolic word of the block; otherwise there
    // is nothing to take samples from and the characters keep their substitute.
    if (!font || samples == symbolic_words.end()) continue;
    std::map<int, CJXQPVT_WordProps> changes;
    Characters missing;
    for (const auto& [index, word] : characters) {
      const uint32_t code = font->CharCodeFromUnicode(word.character);
      // Code 0 is treated like no code at all, so such a character is looked for in a supplied
      // font.
      if (code == pdf::kNoCharCode || code == 0) {
        missing.emplace(index, word);
        continue;
      }
      CJXQPVT_WordProps props = word.props;
      props.font_index = font_index;
      // The word now has the font it asked for, so the request and the substitution mark are both
      // cleared.
      props.requested_font_index = -1;
      props.char_code = code;
      props.style_flags &= ~pdf::word_style::kSubstitutedFont;
      changes.emplace(index, props);
    }
    if (!missing.empty()) SetInSuppliedFont(*block, *font, samples->second, missing, changes);
    if (changes.empty()) continue;
    // All changes for one font are applied in one call, with the caret hidden while the words
    // change their font and so possibly their width.
    SetCaretVisible(handle, false);
    edit.SetWordPropsByIndex(changes);
    SetCaretVisible(handle, true);
  }
  return true;
}
