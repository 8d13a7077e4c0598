/*
 * Drives copy, cut and paste through a whole edit session: a two-page document, the edit manager
 * with its editors, an undo stack, and a host whose clipboard is the two members `text` and
 * `formats`. A test copies from a page or fills those members as another program would, pastes,
 * and then judges the outcome by the handles and text objects on the page. Paste takes the kept
 * copies only while the host's data is still what the last copy left there, so the order of Copy,
 * SetForeign and Paste matters. Many tests also undo, because a paste has to be a single step.
 */
#include "editors/clipboard/edit_clipboard.h"

#include <gtest/gtest.h>

#include "base/base64.h"
#include "base/utf8.h"
#include "editors/manager/edit_manager.h"
#include "editors/table/table_editor.h"
#include "editors/text/text_editor.h"
#include "graphics/bitmap/bitmap.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "services/host_module.h"
#include "testing/clipboard_session.h"
#include "testing/edit_session.h"
#include "testing/pdf_builder.h"
#include "testing/picture_files.h"

namespace {

// The first page holds a blue square, a black "First words" and a red "Second", in this drawing
// order, which tests rely on when they pick handles by index. The second page is empty, and it
// alone is turned by `rotate`.
struct ContentSession : test::WithClipboard<test::EditSession> {
  explicit ContentSession(int rotate = 0) : WithClipboard(File{Build(rotate)}), first(view), second(Open(1)) {
    manager().OpenPage(second);
  }
  static std::string Build(int rotate) {
    test::PdfBuilder pdf;
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
    const std::string entries = "/MediaBox[0 0 400 400]/Resources<</Font<</F " + font + ">>>>";
    pdf.AddPage(
        "0 0 1 rg 10 10 20 20 re f BT /F 12 Tf 20 360 Td (First words) Tj ET "
        "BT 1 0 0 rg /F 16 Tf 230 200 Td (Second) Tj ET",
        entries);
    pdf.AddPage("", entries + "/Rotate " + std::to_string(rotate));
    return pdf.Build();
  }

  void HostNotifyUnsupported(pdf::UnsupportedEdit) override { ++refusals; }
  // Stands for a copy made in another program. Clearing the formats drops what an earlier Copy
  // left there, so the clipboard no longer matches the kept copies and Paste has to read it.
  void SetForeign(std::u16string_view plain, const std::string& html = {}) {
    text = plain;
    formats.clear();
    if (!html.empty()) formats["HTML Format"] = html;
  }

  EditClipboard& clipboard() { return manager().GetClipboard(); }
  // Handles can stay in the registry after their object is gone, for example when a paste is
  // undone, so the removed ones are left out here.
  EditHandleRegistry::Handles Handles(CPDFSDK_ViewPage& view) {
    EditHandleRegistry::Handles present;
    for (const auto& handle : manager().GetRegistry().GetPageHandles(&view)) {
      if (!handle->IsRemoved()) present.push_back(handle);
    }
    return present;
  }
  // Of all that is on the page once nothing is edited, in reading order.
  std::string TextOf(CPDFSDK_ViewPage& view) {
    // This also ends any selection or editing on the page. A test that goes on typing or pasting
    // into a table must place its caret again after calling TextOf.
    manager().DeselectAllOnPage(&view);
    struct Piece {
      CJXQ_PointF at;
      std::string text;
    };
    std::vector<Piece> pieces;
    for (const auto& object : view.PageViewGetPDFPage()->GetObjects()) {
      if (object->IsText())
        pieces.push_back(
            {object->AsText()->GetPosition(), Utf16ToUtf8String(object->AsText()->GetUnicodeText())});
    }
    // Baselines within 2 units count as one line and are read from left to right. Otherwise the
    // higher one comes first, as y grows upwards in a PDF: a text at y 360 precedes one at y 200.
    std::ranges::stable_sort(pieces, [](const Piece& a, const Piece& b) {
      return std::abs(a.at.y - b.at.y) > 2 ? a.at.y > b.at.y : a.at.x < b.at.x;
    });
    // The bar follows each text object and not each line, so the result also shows where a line is
    // split: a line with a bold last word gives "Below |it|".
    std::string all;
    for (const Piece& piece : pieces) all += piece.text + "|";
    return all;
  }
  void UndoAll() {
    while (undo.Undo()) {
    }
  }

  // Joins all areas that were to be redrawn into one rectangle, which a test can compare with the
  // places of the pasted objects.
  void RepaintRect(IJXQ_Page&, const CJXQ_FloatRect& area) override { repainted.UnionNonEmpty(area); }

  CJXQ_FloatRect repainted;
  int refusals = 0;
  CPDFSDK_ViewPage &first, &second;
};

TEST(EditClipboard, SeveralThingsComeAsTheyStoodToEachOther) {
  ContentSession session;
  session.manager().SelectAllOnPage(&session.first);
  CJXQPDF_EditHandle* const all = session.manager().GetFocusHandle();
  ASSERT_TRUE(all && all->IsMixedHandle());
  const CJXQ_FloatRect from = all->GetObjectRect();
  ASSERT_TRUE(session.clipboard().Copy(*all));
  // The square has no text and leaves no empty line. The colour looked for in the HTML is that of
  // "Second", drawn with "1 0 0 rg".
  EXPECT_EQ(session.text, u"First words\r\nSecond");
  EXPECT_NE(session.formats["HTML Format"].find("color: #ff0000"), std::string::npos);

  // The point is the upper left corner of the whole selection, 10 to the right of and 5 below the
  // old one. Checking the lower edge as well as the left one shows that the group has kept its
  // height.
  ASSERT_TRUE(
      session.clipboard().Paste(session.second, {from.left + 10, from.top - 5}, /*plain_text=*/false));
  EXPECT_EQ(session.Handles(session.second).size(), 3u);
  CJXQPDF_EditHandle* const pasted = session.manager().GetFocusHandle();
  ASSERT_TRUE(pasted && pasted->IsMixedHandle());
  EXPECT_NEAR(pasted->GetObjectRect().left, from.left + 10, 0.5);
  EXPECT_NEAR(pasted->GetObjectRect().bottom, from.bottom - 5, 0.5);
  EXPECT_EQ(session.TextOf(session.second), "First words|Second|");
  EXPECT_EQ(session.second.PageViewGetPDFPage()->GetObjects().size(), 3u);

  // One step takes back all three objects, and one brings them back.
  ASSERT_TRUE(session.undo.Undo());
  EXPECT_TRUE(session.Handles(session.second).empty());
  EXPECT_EQ(session.TextOf(session.second), "");
  ASSERT_TRUE(session.undo.Redo());
  EXPECT_EQ(session.TextOf(session.second), "First words|Second|");
}

// A selection with a single member goes through the mixed handle when it is copied, but what is
// pasted has to be selected by itself. Undo must drop the focus, as it would otherwise point to a
// removed object. Redo has to bring back the very same handle, so the pointers are compared.
TEST(EditClipboard, OnePastedThingIsSelectedWhileItIsThere) {
  for (const size_t copied : {0, 1}) {  // a path, a text
    SCOPED_TRACE(copied);
    ContentSession session;
    CJXQPDF_MixedEditHandle& selection = session.manager().GetMultiSelection();
    selection.SetPage(&session.first);
    selection.AddMember(session.Handles(session.first)[copied].get());
    ASSERT_TRUE(session.clipboard().Copy(selection));
    ASSERT_TRUE(session.clipboard().Paste(session.second, {100, 100}, false));
    const CJXQPDF_EditHandle* const pasted = session.manager().GetFocusHandle();
    ASSERT_TRUE(session.undo.Undo());
    EXPECT_FALSE(session.manager().GetFocusHandle());
    ASSERT_TRUE(session.undo.Redo());
    EXPECT_EQ(session.manager().GetFocusHandle(), pasted);
  }
}

// The first paste puts down the kept square. After SetForeign the host's data differs from what
// was sent, so the second paste must bring the foreign text and no second square. The tab in it
// arrives as a blank.
TEST(EditClipboard, WhatOthersCopyGoesBeforeTheKeptCopies) {
  ContentSession session;
  session.manager().SelectAllOnPage(&session.first, editors::Kind::Path);
  ASSERT_TRUE(session.clipboard().Copy(*session.manager().GetFocusHandle()));
  EXPECT_TRUE(session.clipboard().Paste(session.second, {100, 100}, false));
  EXPECT_EQ(session.second.PageViewGetPDFPage()->GetObjects().size(), 1u);
  session.SetForeign(u"from\telsewhere");
  EXPECT_TRUE(session.clipboard().Paste(session.second, {100, 300}, false));
  EXPECT_EQ(session.TextOf(session.second), "from elsewhere|");
}

TEST(EditClipboard, TextIsCutFromOneBlockAndGoesIntoAnother) {
  ContentSession session;
  auto& editor = dynamic_cast<CJXQPDF_TextEditor&>(*session.manager().GetEditorByKind(editors::Kind::Text));
  std::vector<CJXQPDF_EditHandle*> blocks;
  for (const auto& handle : session.Handles(session.first)) {
    if (handle->IsTextHandle()) blocks.push_back(handle.get());
  }
  ASSERT_EQ(blocks.size(), 2u);
  ASSERT_TRUE(editor.SelectHandle(blocks[1], true));
  // While a block is being edited, Copy refers to its selected characters. With just a caret there
  // are none, and it must not fall back to the whole block.
  EXPECT_FALSE(session.clipboard().Copy(*blocks[1]));  // nothing is selected
  editor.SelectAll(blocks[1]);
  ASSERT_TRUE(session.clipboard().Cut(*blocks[1]));
  EXPECT_EQ(session.text, u"Second");
  ASSERT_TRUE(editor.SelectHandle(blocks[0], true));
  // Puts the caret behind "First words", so that the cut word is added at the end of this block.
  editor.OnEndKey(blocks[0], 0);
  ASSERT_TRUE(session.clipboard().PasteIntoText(*blocks[0], /*plain_text=*/false));
  // The string is the same as before the cut, though "Second" now stands in the other block. It
  // remains a text object of its own there, and the loop below finds it by its text to check that
  // its red colour came along.
  EXPECT_EQ(session.TextOf(session.first), "First words|Second|");
  for (const auto& object : session.first.PageViewGetPDFPage()->GetObjects()) {
    if (object->IsText() && object->AsText()->GetUnicodeText() == u"Second") {
      EXPECT_EQ(object->color_state->fill_color.GetRGB(), (pdf::Rgb8{255, 0, 0}));
    }
  }
  session.UndoAll();
  EXPECT_EQ(session.TextOf(session.first), "First words|Second|");
}

// Some documents draw an accent as a character of its own above the letter. Other programs should
// get the usual combined letter, while a paste from the kept copy must bring back the separate
// characters with their places.
TEST(EditClipboard, OthersGetAccentedLettersThatStayAsTheyAreDrawn) {
  ContentSession session;
  auto& editor = dynamic_cast<CJXQPDF_TextEditor&>(*session.manager().GetEditorByKind(editors::Kind::Text));
  CJXQPDF_EditHandle* const block = session.Handles(session.first).back().get();
  ASSERT_TRUE(editor.SelectHandle(block, true));
  CJXQPDF_PageSectionEdit& section = *CJXQPDF_TextEditor::AsTextHandle(block)->section;
  section.SelectAll();
  section.InsertText(u"f\u00A8ur");
  // The words are taken out, changed and put back over the full selection, since GetWords returns
  // them by value here and changing the list alone would not touch the section.
  CJXQPDF_PageSectionEdit::Words words = section.GetWords(/*selected_only=*/false);
  // The advance of the accent becomes its width less 1.3 times its width, which is -0.3 widths.
  // The next letter therefore starts slightly to the left of the accent.
  words[1].props.extra_advance = -1.3f * words[1].width;  // the accent stands above the next letter
  section.SelectAll();
  section.InsertWords(words);
  editor.SelectAll(block);
  ASSERT_TRUE(session.clipboard().Copy(*block));
  EXPECT_EQ(session.text, u"f\u00FCr");
  ASSERT_TRUE(session.clipboard().Paste(session.second, {100, 100}, /*plain_text=*/false));
  EXPECT_EQ(session.TextOf(session.second), "f\u00A8ur|");
}

// The cells are left unclosed, as HTML allows. "tall" covers two rows, so the last row lists one
// cell although the table has two columns. The picture at the end has a file address, which a
// paste must not open.
constexpr char kHtml[] =
    "<html><body><p>Above</p><table><tr><th>Name<th>Sum<tr><td rowspan=2>tall<td>1<tr><td>2</table>"
    "<p>Below <b>it</b></p><img src='file:///etc/passwd'></body></html>";

TEST(EditClipboard, HtmlBecomesTextsAndTables) {
  ContentSession session;
  session.SetForeign(u"plain", kHtml);
  ASSERT_TRUE(session.clipboard().Paste(session.second, {50, 350}, false));
  const auto handles = session.Handles(session.second);
  // Refreshing is held back while the parts are pasted, so this catches a repaint that was
  // forgotten or is too small afterwards.
  for (const auto& handle : handles)
    EXPECT_TRUE(session.repainted.ContainsRect(handle->GetObjectRect())) << "the window shows it";
  const auto table =
      std::ranges::find_if(handles, [](const auto& handle) { return handle->IsTableHandle(); });
  ASSERT_NE(table, handles.end());
  const auto& grid = static_cast<const CJXQPDF_TableEditHandle&>(**table);
  EXPECT_EQ(grid.GetRowCount(), 3);
  EXPECT_EQ(grid.GetColumnCount(), 2);
  EXPECT_EQ(grid.CellAt(1, 0)->row_span, 2);
  // "1" is read before "tall" although it stands to the right, because its baseline is higher:
  // "tall" lies between the baselines of the two rows that it covers.
  EXPECT_EQ(session.TextOf(session.second), "Above|Name|Sum|1|tall|2|Below |it|");
  session.UndoAll();
  EXPECT_EQ(session.TextOf(session.second), "");
  EXPECT_TRUE(session.second.PageViewGetPDFPage()->GetObjects().empty());
}

// The alignment has to be found in the text of the cell itself, and not just in how its lines
// happen to be placed. The list must hold exactly one 0 for the left cell and one 3 for the
// justified cell.
TEST(EditClipboard, CellsOfPastedTablesStayJustified) {
  ContentSession session;
  session.SetForeign(u"plain",
                     "<table><tr><td width=100 style='text-align:justify'>some words that take several lines"
                     "</td><td align=left>left</td></tr></table>");
  ASSERT_TRUE(session.clipboard().Paste(session.second, {50, 350}, false));
  std::vector<int> alignments;
  for (const auto& handle : session.Handles(session.second)) {
    const auto* const text = CJXQPDF_TextEditor::AsTextHandle(handle.get());
    if (!text || !text->section) continue;
    // The mask tells which properties are asked for. The text is selected first so that the answer
    // covers the whole cell.
    CJXQPDF_SectionTextFormat format{.mask = pdf::text_format::kAlignment};
    text->section->SelectAll();
    text->section->GetTextFormat(format);
    alignments.push_back(format.alignment);
  }
  std::ranges::sort(alignments);
  EXPECT_EQ(alignments, (std::vector{0, 3}));
}

TEST(EditClipboard, CopiedTablesComeBackWhole) {
  ContentSession session;
  session.SetForeign(u"plain", kHtml);
  session.clipboard().Paste(session.second, {50, 350}, false);
  const auto table_on = [&](CPDFSDK_ViewPage& view) -> CJXQPDF_TableEditHandle* {
    for (const auto& handle : session.Handles(view)) {
      if (handle->IsTableHandle()) return static_cast<CJXQPDF_TableEditHandle*>(handle.get());
    }
    return nullptr;
  };
  CJXQPDF_TableEditHandle* const source = table_on(session.second);
  ASSERT_TRUE(source);
  session.manager().SetFocusHandle(source);
  ASSERT_TRUE(session.clipboard().Copy(*source));
  EXPECT_NE(session.formats["HTML Format"].find("<table"), std::string::npos);
  // Saved before the next copies replace it, because the second round below pastes it as if
  // another program had written it.
  const std::string copied_html = session.formats["HTML Format"];

  // Two single cells, "1" and "2", are selected. The copy must hold just these: "tall" stands
  // beside both of them but isn't selected, and so must be missing from the HTML.
  source->SelectCellAt(1, 1);
  source->SelectCellAt(2, 1);
  ASSERT_TRUE(session.clipboard().Copy(*source));
  EXPECT_EQ(session.text, u"1 \n2 ");
  EXPECT_NE(session.formats["HTML Format"].find("<table"), std::string::npos);
  EXPECT_EQ(session.formats["HTML Format"].find("tall"), std::string::npos);
  // Without selected cells Copy takes the whole table again, which makes it the kept copy for the
  // first round below.
  source->selection.Clear();
  ASSERT_TRUE(session.clipboard().Copy(*source));

  // The kept copy, and what any other program would read.
  for (const bool is_own : {true, false}) {
    SCOPED_TRACE(is_own);
    if (!is_own) session.SetForeign(u"", copied_html);
    session.manager().SetFocusHandle(nullptr);
    ASSERT_TRUE(session.clipboard().Paste(session.first, {100, 150}, false));
    const CJXQPDF_TableEditHandle* const pasted = table_on(session.first);
    ASSERT_TRUE(pasted);
    EXPECT_EQ(pasted->GetRowCount(), 3);
    EXPECT_EQ(pasted->CellAt(1, 0)->row_span, 2);
    EXPECT_NEAR(pasted->GetObjectRect().left, 100, 0.5);
    EXPECT_EQ(session.TextOf(session.first), "First words|Second|Name|Sum|1|tall|2|");
    ASSERT_TRUE(session.undo.Undo());
    EXPECT_EQ(session.TextOf(session.first), "First words|Second|");
  }
}

TEST(EditClipboard, ATableGoesIntoTheOneThatIsEdited) {
  ContentSession session;
  session.SetForeign(u"plain", kHtml);
  session.clipboard().Paste(session.second, {50, 350}, false);
  auto& tables = dynamic_cast<CJXQPDF_TableEditor&>(*session.manager().GetEditorByKind(editors::Kind::Table));
  CJXQPDF_TableEditHandle* table = nullptr;
  for (const auto& handle : session.Handles(session.second)) {
    if (handle->IsTableHandle()) table = static_cast<CJXQPDF_TableEditHandle*>(handle.get());
  }
  ASSERT_TRUE(table);
  session.manager().SetFocusHandle(nullptr);
  // This is the cell with the "2", in the last row and the last column. The point serves both for
  // the caret and for the paste.
  const CJXQ_PointF in_last_cell = table->CellAt(2, 1)->GetRect().Center();
  ASSERT_TRUE(tables.PlaceCaretInTable(table, in_last_cell));
  session.SetForeign(u"x y", "<html><body><table><tr><td>new<td>cells</table></body></html>");
  ASSERT_TRUE(session.clipboard().Paste(session.second, in_last_cell, false));
  // Two cells pasted at column 1 need columns 1 and 2, so the table grows from two columns to
  // three. "new" takes the place of "2", and "cells" goes into the added column.
  EXPECT_EQ(table->GetColumnCount(), 3);
  EXPECT_EQ(session.TextOf(session.second), "Above|Name|Sum|1|tall|new|cells|Below |it|");
  ASSERT_TRUE(session.undo.Undo());
  EXPECT_EQ(session.TextOf(session.second), "Above|Name|Sum|1|tall|2|Below |it|");

  // The page has no room for forty rows, and gets no words in their place.
  std::string rows;
  for (int i = 0; i < 40; ++i) rows += "<tr><td>new";
  // TextOf has ended the editing, so the caret is needed again. Otherwise the rows would be pasted
  // as a table of their own.
  ASSERT_TRUE(tables.PlaceCaretInTable(table, in_last_cell));
  session.SetForeign(u"x y", "<html><body><table>" + rows + "</table></body></html>");
  session.clipboard().Paste(session.second, in_last_cell, false);
  EXPECT_EQ(session.TextOf(session.second), "Above|Name|Sum|1|tall|2|Below |it|");
}

// A picture can be part of the HTML or stand on the clipboard as a PNG file. The HTML also names a
// picture on the web, for which this session's host supplies nothing. That one must be left out
// without spoiling the rest.
TEST(EditClipboard, PicturesComeFromTheClipboardItself) {
  const std::string png = test::TinyPng{.color_type = 2, .row = "FF00000000FF"}.Build();
  const std::string html = "<html><body>a<img src='data:image/png;base64," + Base64Encode(png) +
                           "'><img src='http://x/y.png'>b</body></html>";
  for (const bool is_html : {true, false}) {
    SCOPED_TRACE(is_html);
    ContentSession session;
    session.SetForeign(u"", is_html ? html : "");
    if (!is_html) session.formats["PNG"] = png;
    ASSERT_TRUE(session.clipboard().Paste(session.second, {50, 350}, false));
    int pictures = 0;
    for (const auto& handle : session.Handles(session.second)) {
      if (!handle->IsImageHandle()) continue;
      ++pictures;
      EXPECT_NEAR(handle->GetObjectRect().left, 50, 0.1);
    }
    EXPECT_EQ(pictures, 1);
    EXPECT_EQ(session.TextOf(session.second), is_html ? "a|b|" : "");
    session.UndoAll();
    EXPECT_TRUE(session.Handles(session.second).empty());
  }
  ContentSession session;
  // The file signature and the first chunk of a PNG file take 8 + 25 = 33 bytes, so 30 bytes end
  // within the header. With no text or HTML beside it, nothing is left to paste.
  session.formats["PNG"] = png.substr(0, 30);
  EXPECT_FALSE(session.clipboard().Paste(session.second, {50, 350}, false));
}

// A copied JPEG photo should arrive in another document as the same photo, and not as the PNG
// picture that is on the clipboard for other programs. Where the photo file alone wouldn't look
// like the picture on the page, the PNG has to be used.
TEST(EditClipboard, PhotosAreTheSameInOtherDocuments) {
  struct PhotoSession : test::WithClipboard<test::EditSession> {
    using WithClipboard::WithClipboard;
    // The host always delivers the same tiny picture, whose width isn't 32. The width after the
    // paste therefore tells whether the photo or the PNG was used.
    std::string GetPngAsBase64(const CJXQ_DIBitmap&) override {
      return Base64Encode(test::TinyPng{.color_type = 2, .row = "FF00000000FF"}.Build());
    }
    const CJXQPDF_ImageObject& Photo() { return *Handle(0).GetPageObject()->AsImage(); }
  };
  const auto grey = CJXQ_DIBitmap::Make(32, 16, DIB_Rgb24);
  grey->Clear(0xFF333333);
  const std::string photo(base::AsText(*host::Codecs().dct.Encode(*grey, 90)));
  // One segment of a JPEG file holds at most 65,533 bytes of data, so a profile of more than
  // 100,000 bytes doesn't fit into a single one.
  const std::string long_profile = test::RgbProfile(1) + std::string(100'000, 0);
  const struct {
    const char* what;
    std::string file, entries;
    std::string place = "32 0 0 16 50 50 cm";
    bool stays_photo = true;
  } cases[] = {
      {"plain", photo, "/ColorSpace/DeviceRGB"},
      {"with a profile that says nothing in a PDF file",
       test::WithJpegSegment(photo, '\xE2', std::string("ICC_PROFILE\0\1\1", 14) + test::RgbProfile(1)),
       "/ColorSpace/DeviceRGB"},
      {"with a colour profile", photo, "/ColorSpace[/ICCBased 4 0 R]"},
      {"held upright", test::kPhotosOfAllTurns[5].Build(), "/ColorSpace/DeviceGray", "0 -32 16 0 50 150 cm"},
      {"turned by a program that left the camera's turn in the file", test::kPhotosOfAllTurns[5].Build(),
       "/ColorSpace/DeviceGray", "32 0 0 16 50 50 cm", false},
      {"cut out", photo, "/ColorSpace/DeviceRGB/Mask[0 1 0 1 0 1]", "32 0 0 16 50 50 cm", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    const std::string image = pdf.AddStream(
        "/Type/XObject/Subtype/Image/Width 32/Height 16/BitsPerComponent 8"
        "/Filter/DCTDecode" +
            c.entries,
        c.file);
    // The case with a colour profile refers to object 4, so this stream has to be added right
    // after the image.
    pdf.AddStream("/N 3", long_profile);
    pdf.AddPage("q " + c.place + " /I Do Q", "/Resources<</XObject<</I " + image + ">>>>");
    PhotoSession from(PhotoSession::File{pdf.Build()}), to("");
    ASSERT_TRUE(from.manager().GetClipboard().Copy(from.Handle(0)));
    EXPECT_TRUE(from.formats["PNG"].starts_with("\x89PNG"));
    // Only the formats are handed over. The second session has no kept copies and must do with
    // what is on the clipboard.
    to.formats = from.formats;
    ASSERT_TRUE(to.manager().GetClipboard().Paste(to.view, {50, 100}, /*plain_text=*/false));

    const CJXQPDF_ImageObject &before = from.Photo(), &after = to.Photo();
    EXPECT_EQ(after.image->width() == 32, c.stays_photo);
    if (!c.stays_photo) continue;
    // The first column of the matrix gives the length and direction of the picture's lower edge,
    // so it shows both the size and the turn.
    EXPECT_NEAR(after.matrix.a, before.matrix.a, 0.01);
    EXPECT_NEAR(after.matrix.b, before.matrix.b, 0.01);
    EXPECT_EQ(test::PixelsOf(*after.image->LoadDIBSource().bitmap),
              test::PixelsOf(*before.image->LoadDIBSource().bitmap));
    // Equal pixels alone would also allow an unpacked copy. The stream must not have grown either.
    EXPECT_LE(after.image->GetStream()->GetRawSize(), before.image->GetStream()->GetRawSize());
  }
}

TEST(EditClipboard, PicturesOfWebPagesComeFromTheHost) {
  struct WebSession : ContentSession {
    // Notes the addresses that the host is asked for, including those it has no picture for. The
    // failed one must not stop the paste.
    std::shared_ptr<const CJXQ_DIBitmap> HostFetchHtmlImage(std::string_view address) override {
      asked.emplace_back(address);
      if (address.ends_with("gone.png")) return nullptr;
      auto picture = std::make_shared<CJXQ_DIBitmap>();
      picture->Create(30, 20, DIB_Rgb32);
      return picture;
    }
    std::vector<std::string> asked;
  } session;
  session.SetForeign(u"",
                     "<html><body>a<img src='HTTPS://x/y.png'><img src='http://x/gone.png'>"
                     "<img src='/etc/picture.png'><img src='file:///etc/picture.png'>b</body></html>");
  ASSERT_TRUE(session.clipboard().Paste(session.second, {50, 350}, false));
  // The scheme is recognised in capitals too. The bare path and the file address must not even
  // reach the host, so looking at the pasted pictures alone would not be enough.
  EXPECT_EQ(session.asked, (std::vector<std::string>{"HTTPS://x/y.png", "http://x/gone.png"}));
  const auto handles = session.Handles(session.second);
  ASSERT_EQ(std::ranges::count_if(handles, [](const auto& handle) { return handle->IsImageHandle(); }), 1);
  const auto picture =
      std::ranges::find_if(handles, [](const auto& handle) { return handle->IsImageHandle(); });
  // A pixel of a web picture becomes one unit on the page, so 30 pixels give a width of 30.
  EXPECT_NEAR((*picture)->GetObjectRect().Width(), 30, 0.1);
  EXPECT_EQ(session.TextOf(session.second), "a|b|");
}

// The texts around the table are still pasted, so Paste succeeds, and the host is told about the
// table once. The texts take the rotation of the page and thus look upright on it.
TEST(EditClipboard, TurnedPagesTakeNoTables) {
  ContentSession session(90);
  session.SetForeign(u"plain", kHtml);
  ASSERT_TRUE(session.clipboard().Paste(session.second, {50, 50}, false));
  EXPECT_EQ(session.refusals, 1);
  for (const auto& handle : session.Handles(session.second)) EXPECT_NEAR(handle->GetRotation(), 90, 0.1);
}

}  // namespace
