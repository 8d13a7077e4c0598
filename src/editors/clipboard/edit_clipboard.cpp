/*
 * Copies, cuts and pastes the objects that are being edited. Copying sends text, HTML and a
 * picture to the host's clipboard for other programs, and keeps clones of the objects in copies_
 * for pasting here without loss. What the clipboard then holds is remembered in sent_. Pasting
 * asks IsOwn about the clipboard's content: if it is this editor's own, the clones are cloned
 * again, else HTML, RTF, text and pictures are tried in that order. Clones belong to no page and
 * are lent one only while an editor works on them.
 */
#include "editors/clipboard/edit_clipboard.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/base64.h"
#include "base/memory_stream.h"
#include "editors/clipboard/html_envelope.h"
#include "editors/clipboard/rich_paste.h"
#include "editors/clipboard/words_html.h"
#include "editors/images/image_editor.h"
#include "editors/manager/edit_manager.h"
#include "editors/table/table_editor.h"
#include "editors/table/texts/table_text.h"
#include "editors/text/text_editor.h"
#include "editors/undo/object_undo.h"
#include "editors/undo/selection_undo.h"
#include "graphics/bitmap/jpeg_metadata.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using editors::Kind;
namespace flag = editors::handle_flag;

// The data for the host's clipboard, and the copies that are kept here.
struct EditClipboard::Outgoing {
  // Each text begins on a line of its own. Blanks alone count only if there is nothing else.
  void AddText(std::u16string_view text) {
    // An empty text counts as blank too, so the first text is taken as it is. Adding "  ", "a", "
    // " and "b" gives "a" and "b" with one paragraph end between them.
    const auto is_blank = [](std::u16string_view part) { return part.find_first_not_of(u' ') == part.npos; };
    if (is_blank(data.text)) {
      data.text = text;
    } else if (!is_blank(text)) {
      (data.text += pdf::kParagraphEnd) += text;
    }
  }

  ClipboardData data;
  // The head is that of the first copied table, or empty for the default one. The fragments are
  // the HTML of the objects, one after another.
  std::u16string head, fragments;
  std::vector<HeldCopy> copies;
};

namespace {

using Handle = CJXQPDF_EditHandle;

// True for text with the caret in it. With kActive the block is selected as an object, and copying
// and cutting take it whole.
bool IsTyped(const Handle& handle) { return handle.IsTextHandle() && !handle.Has(flag::kActive); }

CJXQ_PointF CornerOf(const Handle& handle) {
  const CJXQ_FloatRect rect = handle.GetObjectRect(/*expand=*/false);
  // Gives the corner as it lies once the rotation about the centre of the page box is applied.
  // PasteCopy shifts this point and then applies the reverse rotation on its own page, whose box
  // may differ.
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(handle.GetPDFPage()->GetBBox(), handle.GetRotation());
  return turn.Transform(CJXQ_PointF{rect.left, rect.top});
}

// Returns the JPEG file of a photo that is copied as it is stored. Pasted photos are turned as their files
// ask for, so the page must show it so, too.
std::string PhotoOf(const Handle& handle) {
  const CJXQPDF_ImageObject& photo = *handle.GetPageObject()->AsImage();
  // With resampling, the stored file is not what the settings ask to copy.
  if (SharedImageExportSettings().ResamplesToPage()) return {};
  const base::Bytes file = photo.image->GetJpegFile();
  const pdf::JpegMetadata metadata = pdf::ReadJpegMetadata(file);
  const CJXQ_Matrix turn = metadata.ToUpright(), seen = photo.matrix * handle.GetFormMatrix();
  // The sum is positive if both matrices point roughly the same way. A quarter turn (0, 1, -1, 0)
  // and an image shown unturned as (200, 0, 0, 100) give 0, so the file is withheld; shown as (0,
  // 200, -100, 0) it gives 300 and is used.
  const bool agrees = turn.a * seen.a + turn.b * seen.b + turn.c * seen.c + turn.d * seen.d > 0;
  // Orientation 1 asks for no turn, so such a file is taken without the comparison.
  return std::string(metadata.orientation == 1 || agrees ? base::AsText(file) : "");
}

// Returns the copied tables; nothing if other objects are copied too.
std::vector<const CJXQPDF_TableEditHandle*> OnlyTables(const Handle& handle) {
  EditHandleRegistry::Handles members;
  if (handle.IsMixedHandle()) members = static_cast<const CJXQPDF_MixedEditHandle&>(handle).GetMembers();
  std::vector<const CJXQPDF_TableEditHandle*> tables;
  if (handle.IsTableHandle()) tables.push_back(static_cast<const CJXQPDF_TableEditHandle*>(&handle));
  for (const auto& member : members) {
    // One member of another kind makes the whole answer empty, even if tables were found before
    // it.
    if (!member->IsTableHandle()) return {};
    tables.push_back(static_cast<const CJXQPDF_TableEditHandle*>(member.get()));
  }
  return tables;
}

void TellTablesCopied(pdf::HostEntries& host, const Handle& handle) {
  CJXQ_FloatRect area;
  std::set<CJXQPDF_PageObject*> objects;
  for (const CJXQPDF_TableEditHandle* const table : OnlyTables(handle)) {
    objects.merge(table->CollectPageObjects());
    // A table without selected cells counts with its whole area, otherwise only the selected cells
    // do. The objects above are collected from the whole table in both cases.
    if (!table->HasSelection()) area.UnionNonEmpty(table->GetObjectRect());
    for (const CJXQ_FloatRect& cell : table->SelectedCellRects()) area.UnionNonEmpty(cell);
  }
  if (objects.empty()) return;
  area.Intersect(handle.GetPDFPage()->GetBBox());
  host.OnTablesCopied(*handle.page->page, area, objects);
}

}  // namespace

pdf::HostEntries& EditClipboard::GetHost() const { return manager_.GetEnvironment().GetHost(); }

// ---- Copying ----

void EditClipboard::CopyOne(Handle& handle, bool whole, Outgoing& out) {
  IJXQPDF_EditorBase* const editor = manager_.GetEditorOf(&handle);
  if (!editor || !handle.IsValid() || handle.IsRemoved() || !handle.GetPDFPage()) return;
  if (handle.IsTextHandle()) {
    auto& text_editor = static_cast<CJXQPDF_TextEditor&>(*editor);
    const auto& block = static_cast<const CJXQPDF_TextEditHandle&>(handle);
    // Text that is being typed is copied only as far as it is selected; without a selection there
    // is nothing to copy.
    if (!whole && !(block.section && block.section->GetEdit().IsSelected())) return;
    std::vector<CJXQPVT_Word> words;
    std::u16string text;
    // Leaves before a clone is made, so an empty block is not held either.
    if (!text_editor.GetText(&handle, words, text) || text.empty()) return;
    CPWL_FontMap& fonts = manager_.GetEnvironment().EnvGetSDKDocument().FormFillGetOrCreateFontMap();
    out.AddText(text);
    out.fragments += editors::BuildCopyHtml(words, fonts, /*no_div=*/false) + u"\r\n";
  } else if (handle.IsImageHandle()) {
    const auto picture =
        static_cast<CJXQPDF_ImageEditor&>(*editor).ExportImageBitmap(&handle, SharedImageExportSettings());
    const std::string png = picture ? GetHost().GetPngAsBase64(*picture) : std::string();
    if (!png.empty()) {
      // The clipboard has room for one picture, so the first one wins, and its JPEG file must come
      // from the same object. Later pictures are found only in the HTML.
      if (out.data.picture.empty()) {
        out.data.picture = Base64Decode(png);
        if (std::string photo = PhotoOf(handle); !photo.empty())
          out.data.formats[editors::kPhotoFormat] = std::move(photo);
      }
      out.fragments += editors::PictureHtml(picture->width(), picture->height(), png) + u"\r\n";
    }
  }
  // Place and rotation are recorded now, because the clone loses its page below and the page may
  // be turned before the paste.
  HeldCopy held{.rect = handle.GetBoundingRect(/*with_owner=*/false),
                .corner = CornerOf(handle),
                .rotation = static_cast<int>(handle.page->PageViewGetRotationDegrees())};
  held.handle = editor->CreateEditHandle(&handle);
  if (handle.IsTableHandle()) {
    // Selected cells that form no rectangle are copied as text only.
    auto& table_editor = static_cast<CJXQPDF_TableEditor&>(*editor);
    Handle* const copy = held.handle.get();
    // Without a clone, the text comes from the original table and is limited to its selected
    // cells. With one, the clone is read in full.
    out.AddText(editors::GetTablePlainText(table_editor, copy ? copy : &handle, /*selected_only=*/!copy));
    if (copy) held.rect = copy->GetBoundingRect(/*with_owner=*/false);  // that of the selected cells
    if (copy) out.fragments += editors::GetTableHtml(table_editor, copy) + u"\r\n";
    if (copy && out.head.empty()) out.head = editors::GetCopyHtmlHead();
  }
  // The text that was added above stays in out, so a copy can succeed with nothing held.
  if (!held.handle) return;
  held.handle->SetPage(nullptr);
  out.copies.push_back(std::move(held));
}

bool EditClipboard::Copy(Handle& handle) { return CopyAll(handle, "CopyTable"); }

bool EditClipboard::CopyAll(Handle& handle, std::string_view report) {
  Outgoing out;
  if (handle.IsMixedHandle()) {
    // The clones are held in the order of the layers, and PasteCopies inserts them in that order,
    // so overlapping objects stay stacked as they were.
    for (const HandlePtr& member : static_cast<CJXQPDF_MixedEditHandle&>(handle).GetMembersByLayer())
      CopyOne(*member, /*whole=*/true, out);
  } else {
    CopyOne(handle, handle.Has(flag::kActive), out);
  }
  // Returns before anything is written: the clipboard and the earlier copies stay as they are.
  if (out.copies.empty() && out.data.IsEmpty()) return false;
  // A single picture is copied without HTML.
  const bool is_picture = out.copies.size() == 1 && out.copies[0].handle->IsImageHandle();
  if (!out.fragments.empty() && !is_picture) {
    out.data.html =
        CopyHtmlToClipboardFormat(out.head.empty() ? CopyHtmlDefaultHead() : out.head, out.fragments);
  }
  // Also replaces the former content of the clipboard if other programs can't use the copied objects.
  editors::WriteClipboard(GetHost(), out.data);
  copies_ = std::move(out.copies);
  // Reads the data back instead of keeping out.data, since a host may return it in another form,
  // such as HTML with its header. A comparison covers all fields, so one such difference would
  // make the own copy look foreign.
  sent_ = editors::ReadClipboard(GetHost());
  TellTablesCopied(GetHost(), handle);
  if (handle.IsTableHandle()) {
    if (IJXQPDF_EditorBase* const tables = manager_.GetEditorOf(&handle))
      tables->ReportScriptResult(report, true);
  }
  return true;
}

bool EditClipboard::Cut(Handle& handle) {
  // Nothing is deleted unless the copy succeeded.
  if (!CopyAll(handle, "CutTable")) return false;
  // Deletes text in a cell with the table editor, which arranges the cell again.
  Handle* const owner = handle.GetOwner();
  const bool is_typed = IsTyped(handle);
  // Only typed text goes to its owner's editor. A block selected as an object, or one without an
  // owner, is deleted by its own editor.
  IJXQPDF_EditorBase* const editor = manager_.GetEditorOf(is_typed && owner ? owner : &handle);
  IJXQPDF_EditorBase* const tables = manager_.GetEditorByKind(Kind::Table);
  if (!editor || !tables) return false;
  tables->SetScriptReports(false);  // only the cut is reported, not the deletion
  // The second argument is false for typed text, where only the selection goes and not the block.
  // The reports must be switched on again whatever the result.
  const bool is_deleted = editor->DeleteObject(&handle, !is_typed);
  tables->SetScriptReports(true);
  return is_deleted;
}

// ---- Pasting ----

bool EditClipboard::CanPasteIntoText() const {
  const ClipboardData data = editors::ReadClipboard(GetHost());
  // Plain text or RTF is enough by itself. HTML is examined only without them, and a picture alone
  // can't go into text.
  if (!data.text.empty() || !data.rtf.empty()) return true;
  if (!HoldsTable() && !editors::ReadRichText(data.html, {}).runs.empty()) return true;
  return IsOwn(data) &&
         std::ranges::any_of(copies_, [](const auto& copy) { return copy.handle->IsTextHandle(); });
}

bool EditClipboard::HoldsTable() const {
  const ClipboardData data = editors::ReadClipboard(GetHost());
  // Foreign content is judged by its HTML. For the own one the clones are asked, which also hold
  // when the HTML is missing.
  if (!IsOwn(data)) return base::Contains(data.html, u"<table");
  return std::ranges::any_of(copies_, [](const auto& copy) { return copy.handle->IsTableHandle(); });
}

bool EditClipboard::PasteIntoText(Handle& text, bool plain_text) {
  auto* const editor = dynamic_cast<CJXQPDF_TextEditor*>(manager_.GetEditorOf(&text));
  if (!editor || !text.IsValid()) return false;
  std::vector<CJXQPVT_Word> words;
  // The words of the held blocks keep their fonts and looks. They stay empty for plain text and
  // for foreign content, and the editor gets the empty list.
  if (!plain_text && IsOwn(editors::ReadClipboard(GetHost()))) {
    for (const HeldCopy& copy : copies_) {
      if (!copy.handle->IsTextHandle()) continue;
      const auto& block = static_cast<const CJXQPDF_TextEditHandle&>(*copy.handle);
      const std::vector<CJXQPVT_Word> of_block = block.section->GetWords(/*selected_only=*/false);
      words.insert(words.end(), of_block.begin(), of_block.end());
    }
  }
  auto* const tables = dynamic_cast<CJXQPDF_TableEditor*>(manager_.GetEditorOf(text.GetOwner()));
  if (!tables) return editor->Paste(&text, std::move(words), plain_text);
  bool done = false;
  // The table editor wraps the change so that it can arrange the cell around it. If it never runs
  // the function, done stays false.
  tables->ChangeCellText(&text, [&] { return done = editor->Paste(&text, words, plain_text); });
  return done;
}

bool EditClipboard::Paste(CPDFSDK_ViewPage& page, CJXQ_PointF point, bool plain_text) {
  auto* const text_editor = dynamic_cast<CJXQPDF_TextEditor*>(manager_.GetEditorByKind(Kind::Text));
  if (!text_editor || !page.PageViewGetPDFPage()) return false;
  const ClipboardData data = editors::ReadClipboard(GetHost());
  const bool is_own = IsOwn(data);
  // Foreign content may always go into text. Own copies may only if all of them are text, or a
  // copied table or image would lose its form.
  const bool is_text =
      !is_own || std::ranges::all_of(copies_, [](const auto& copy) { return copy.handle->IsTextHandle(); });

  // Text is pasted into the text or the cell at the point.
  const HandlePtr focus = manager_.GetFocusHandle() ? manager_.GetFocusHandle()->shared_from_this() : nullptr;
  const bool meets_focus = focus && focus->page == &page && focus->HitTest(point).inside;
  const bool has_table = !plain_text && base::Contains(data.html, u"<table");
  // HTML with a table is not pasted as text while a table can take it; it goes on to PasteHtml
  // below.
  if (is_text && meets_focus && !data.text.empty() && !(has_table && GetTargetTable(page))) {
    if (IsTyped(*focus)) return PasteIntoText(*focus, plain_text);
    IJXQPDF_EditorBase* const tables = focus->IsTableHandle() ? manager_.GetEditorOf(focus.get()) : nullptr;
    if (tables && tables->PlaceCaretInTable(focus.get(), point)) {
      // The caret has moved the focus from the table to the text of the cell, so it is asked for
      // anew. If no text has it, the paste goes on as if nothing had been hit.
      Handle* const cell_text = manager_.GetFocusHandle();
      if (cell_text && cell_text->IsTextHandle()) return PasteIntoText(*cell_text, plain_text);
    }
  }

  if (plain_text) return text_editor->PasteAsNewBlock(page, point, {}, data.text) != nullptr;
  if (is_own) {
    // A single table goes into the cells of the table being edited. Several copies are pasted as
    // objects, even if they are all tables.
    Handle* const table =
        copies_.size() == 1 && copies_[0].handle->IsTableHandle() ? GetTargetTable(page) : nullptr;
    return table ? PasteIntoTable(*table, copies_[0]) : PasteCopies(page, point);
  }
  if (!data.html.empty() && PasteHtml(page, point, data.html)) return true;
  // HTML is left out, since it is either empty or has just failed. If the RTF yields nothing
  // either, the block is made from the plain text.
  const editors::RichText rich = editors::ReadRichText({}, data.rtf);
  if (!rich.runs.empty() || !data.text.empty()) {
    if (!text_editor->PasteAsNewBlock(page, point, rich, data.text)) return false;
    if (!rich.runs.empty()) text_editor->ReportScriptEvent(editors::PasteReport(rich.format));
    return true;
  }
  // The JPEG file is preferred to the PNG of the same picture, which keeps the document small.
  const auto photo = data.formats.find(editors::kPhotoFormat);
  const std::string& picture = photo == data.formats.end() ? data.picture : photo->second;
  return !picture.empty() && PastePicture(page, point, picture);
}

bool EditClipboard::PastePicture(CPDFSDK_ViewPage& page, CJXQ_PointF point, std::string_view file) {
  auto* const editor = dynamic_cast<CJXQPDF_ImageEditor*>(manager_.GetEditorByKind(Kind::Image));
  constexpr std::string_view kPngStart = "\x89PNG\r\n\x1A\n";
  constexpr size_t kPngSizeAt = 16, kPngHeader = 24;
  int width = 0, height = 0;
  editors::PictureSource source;
  // A PNG starts with 8 bytes of signature, then 4 of length and 4 of chunk type, so the width is
  // at 16, the height at 20, and the header's sizes end at 24.
  if (file.starts_with(kPngStart) && file.size() > kPngHeader) {
    const auto read = [&](size_t at) {
      uint32_t value = 0;
      // The numbers are big-endian: the bytes 00 00 02 80 give 640. The cast keeps bytes above
      // 0x7F from becoming negative, and the limit keeps the result within an int.
      for (size_t i = at; i < at + 4; ++i) value = value << 8 | static_cast<uint8_t>(file[i]);
      return static_cast<int>(std::min(value, 0x7FFFFFFFu));
    };
    source.file_kind = pdf::PictureFile::Png;
    width = read(kPngSizeAt);
    height = read(kPngSizeAt + 4);
  } else if (const auto header = CJXQPDF_Image::SetJpegHeader(base::AsBytes(file))) {
    width = header->GetIntegerFor("Width");
    height = header->GetIntegerFor("Height");
    // The header has the sizes as stored. A photo of 4000 x 3000 that asks for a quarter turn is
    // placed as 3000 x 4000.
    if (pdf::ReadJpegMetadata(base::AsBytes(file)).SwapsSides()) std::swap(width, height);
  }
  source.file = std::make_shared<CJXQ_MemoryStream>(file);
  return editor && width > 0 && height > 0 &&
         editor->PasteImageFileAtPoint(&page, point, width, height, source);
}

EditClipboard::Handle* EditClipboard::GetTargetTable(const CPDFSDK_ViewPage& page) const {
  Handle* const focus = manager_.GetFocusHandle();
  if (!focus || focus->page != &page) return nullptr;
  // A table with selected cells is no target. With the caret in a cell, the focus is the cell's
  // text and the table is its owner.
  const bool has_cells =
      focus->IsTableHandle() && static_cast<const CJXQPDF_TableEditHandle*>(focus)->HasSelection();
  Handle* const table = focus->IsTextHandle() ? focus->GetOwner() : focus;
  return table && table->IsTableHandle() && !has_cells ? table : nullptr;
}

bool EditClipboard::PasteIntoTable(Handle& table, HeldCopy& copy) {
  auto& editor = static_cast<CJXQPDF_TableEditor&>(*manager_.GetEditorOf(&table));
  // The clone borrows the target's page for this one call and must give it back on failure too, as
  // it stays in copies_ for the next paste.
  copy.handle->SetPage(table.page);
  const bool done = editor.PasteTableIntoTable(copy.handle.get(), &table);
  copy.handle->SetPage(nullptr);
  editor.ReportScriptResult("PasteTable", done);
  return done;
}

EditClipboard::HandlePtr EditClipboard::PasteCopy(const HeldCopy& copy, CPDFSDK_ViewPage& page,
                                                  CJXQ_PointF by, std::optional<CJXQ_PointF> table_corner) {
  IJXQPDF_EditorBase* const editor = manager_.GetEditorOf(copy.handle.get());
  if (!editor) return nullptr;
  copy.handle->SetPage(&page);
  // Pastes a clone of the clone, so the same copy can be pasted again and again.
  HandlePtr pasted = editor->CreateEditHandle(copy.handle.get());
  copy.handle->SetPage(nullptr);
  if (!pasted) return nullptr;
  pasted->SetPage(&page);
  CJXQ_FloatRect target = pasted->GetObjectRect(/*expand=*/false);
  if (pasted->IsTextHandle()) {
    const CJXQ_Matrix upright = MakeRectCenterRotationMatrix(page.PageViewGetPDFPage()->GetBBox(),
                                                             pasted->GetRotation(), /*reverse=*/true);
    // The shift applies to the corner as seen, after its rotation, and the result is then turned
    // back into the block's own coordinates.
    const CJXQ_PointF corner = upright.Transform(CJXQ_PointF{copy.corner.x + by.x, copy.corner.y + by.y});
    target.Translate(corner.x - target.left, corner.y - target.top);
    editor->Move(pasted.get(), target, /*bind_to_table=*/false, editors::Undoable::No);
    return static_cast<CJXQPDF_TextEditor*>(editor)->AddNewBlock(pasted) ? pasted : nullptr;
  }
  if (pasted->IsTableHandle()) {
    // A given corner replaces the common shift: the table's top left goes exactly there, wherever
    // it was copied from.
    if (table_corner) by = *table_corner - CJXQ_PointF{target.left, target.top};
    target.Translate(by.x, by.y);
    // Moving is only preparation and gets no undo step of its own; placing the table does.
    editor->Move(pasted.get(), target, /*bind_to_table=*/false, editors::Undoable::No);
    const bool placed =
        static_cast<CJXQPDF_TableEditor*>(editor)->PlaceTableOnPage(pasted, &page, editors::Undoable::Yes);
    editor->ReportScriptResult("PasteTable", placed);
    return placed ? pasted : nullptr;
  }
  // Adding 360 keeps the remainder from being negative: copied at 90 degrees and pasted at 0 gives
  // 270.
  const int turn = (static_cast<int>(page.PageViewGetRotationDegrees()) - copy.rotation + 360) % 360;
  if (pasted->IsImageHandle() && turn > 0 && SharedImageExportSettings().as_shown)
    editor->Rotate(pasted.get(), static_cast<float>(turn), target, {}, /*bind_to_table=*/false,
                   editors::Undoable::No);
  // Asked again because the rotation may have changed the rectangle.
  target = pasted->GetObjectRect();
  target.Translate(by.x, by.y);
  editor->Move(pasted.get(), target, /*bind_to_table=*/false, editors::Undoable::No);
  if (pasted->IsImageHandle() && pasted->GetPageObject()->GetSourceStream())
    editor->AddPageResource(*page.PageViewGetPDFPage(), *pasted->GetPageObject()->GetSourceStream(),
                            "XObject");
  // Recorded for undo only once it has a layer, so a failure leaves no step behind.
  if (!manager_.GetLayerOrder().InsertAtLayer(pasted, /*keep_layer=*/false)) return nullptr;
  editor->RecordUndo(&page, std::make_unique<CJXQPDF_ObjAddUndoAction>(*editor, *pasted), pasted->kind);
  return pasted;
}

bool EditClipboard::PasteCopies(CPDFSDK_ViewPage& page, CJXQ_PointF point) {
  IJXQPDF_EditorBase* const mixed = manager_.GetEditorByKind(Kind::Mixed);
  if (!mixed) return false;
  CJXQ_FloatRect all;
  for (const HeldCopy& copy : copies_) all.UnionNonEmpty(copy.rect);
  // One shift for all copies keeps their distances. With left edges at 100 and 160 and the point
  // at 300, they land at 300 and 360.
  const CJXQ_PointF by{point.x - all.left, point.y - all.top};
  const bool is_turned = !editors::IsNearZero(page.PageViewGetRotationDegrees());
  // A pasted table must not cover the one that is being edited.
  constexpr CJXQ_PointF kBeside{20, -20};
  std::optional<CJXQ_PointF> table_corner;
  // Must come before the focus is cleared below, or the edited table would no longer be known.
  if (const Handle* const focus = manager_.GetFocusHandle();
      focus && focus->page == &page && focus->IsTableHandle()) {
    const CJXQ_FloatRect rect = focus->GetObjectRect();
    table_corner = CJXQ_PointF{rect.left, rect.top} + kBeside;
  }
  bool refused = false;
  std::vector<HandlePtr> pasted;
  {
    const editors::NoRefresh no_refresh(*mixed);
    manager_.SetFocusHandle(nullptr);
    mixed->BeginUndoGroup();
    for (const HeldCopy& copy : copies_) {
      if (copy.handle->IsTableHandle() && is_turned) {
        // A refused table does not stop the others; the host is told once, after the loop.
        refused = true;
      } else if (HandlePtr handle = PasteCopy(copy, page, by, table_corner)) {
        pasted.push_back(std::move(handle));
      }
    }
    // Belongs inside the group, so that one undo takes back the selection together with the pasted
    // objects.
    SelectPasted(page, pasted);
    mixed->EndUndoGroup(/*reverse_undo=*/false, /*last_item_last=*/false);
  }
  Handle* const focus = manager_.GetFocusHandle();
  if (IJXQPDF_EditorBase* const editor = pasted.empty() ? nullptr : manager_.GetEditorOf(focus))
    editor->ScrollIntoView(focus, focus->GetBoundingRect(), /*notify=*/true);
  if (refused) GetHost().HostNotifyUnsupported(pdf::UnsupportedEdit::TableOnTurnedPage);
  // A refusal counts as handled, because the host has already been told.
  return refused || !pasted.empty();
}

void EditClipboard::SelectPasted(CPDFSDK_ViewPage& page, const std::vector<HandlePtr>& pasted) {
  if (pasted.empty()) return;
  CJXQ_FloatRect area;
  for (const HandlePtr& handle : pasted) area.UnionNonEmpty(handle->GetBoundingRect());
  // PasteCopies has checked that this editor exists.
  IJXQPDF_EditorBase& mixed = *manager_.GetEditorByKind(Kind::Mixed);
  if (pasted.size() == 1) {
    // The former focus is given as null, since PasteCopies cleared it before pasting.
    manager_.GetUndoRecorder().Record(
        std::make_unique<CJXQPDF_EditFocusChangeRedoUndo>(mixed, nullptr, pasted.front().get(), area));
    manager_.SetFocusHandle(pasted.front().get());
  } else {
    CJXQPDF_MixedEditHandle& selection = manager_.GetMultiSelection();
    // The selection is one shared object, so its old members must go before the new ones are
    // added. It is recorded only when complete, as the undo step is built from it and its
    // rectangle.
    selection.Reset();
    selection.SetPage(&page);
    for (const HandlePtr& handle : pasted) selection.AddMember(handle.get());
    selection.MarkAllActive();
    const CJXQ_FloatRect rect = selection.GetObjectRect();
    manager_.GetUndoRecorder().Record(std::make_unique<CJXQPDF_SelectionRedoUndo>(
        mixed, &selection, rect, rect, SelectionChange::Restored));
    manager_.SetFocusHandle(&selection);
  }
  mixed.InvalidateArea(&page, area);
}
