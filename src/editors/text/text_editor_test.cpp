/*
 * These tests open small PDF files built in memory, change their text through the text editor, and
 * read the page back. Some call the editor's methods directly; others send clicks, drags and
 * letters through the page view. Text that is selected is off its page, so a test first deselects
 * the block or leaves the editing mode, and only then compares text, boxes or page content. Undo
 * is checked in two ways: by the content of the page, or more strictly by the identity and order
 * of its objects. The session types hold what tests share: the document, the editor, the first
 * objects and the repainted area.
 */
#include "editors/text/text_editor.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "editors/manager/edit_manager.h"
#include "editors/section/text_converter.h"
#include "editors/text/text_command.h"
#include "pdf/interaction/font_survey.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "testing/edit_session.h"
#include "testing/lines_of_page.h"
#include "testing/pdf_builder.h"

using namespace std::string_view_literals;

namespace {

using editors::Phase;

// Opens the first page as `view` and the second as `other_view`. Further pages of the file are
// opened by the tests that need them, by index from 0.
struct TextSession : test::EditSession {
  explicit TextSession(int rotate = 0) : test::EditSession(File{Build(rotate)}), other_view(Open(1)) {
    manager().OpenPage(other_view);
    for (const auto& object : page().GetObjects()) at_first.push_back(object.get());
  }
  // This is static because its result goes to the constructor of the base, before any member
  // exists. Tests address the pages by index and rely on the exact positions and wording, so a
  // changed string here changes expected numbers further down.
  static std::string Build(int rotate) {
    test::PdfBuilder pdf;
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
    const std::string entries =
        "/Rotate " + std::to_string(rotate) + "/Resources<</Font<</F " + font + ">>>>";
    // Three texts of different sizes stand far apart, so that each is recognised as a block of its
    // own. The rectangle is an object without text, which must keep its place in the object list
    // too.
    pdf.AddPage(
        "0 0 1 rg 10 10 20 20 re f BT /F 12 Tf 10 160 Td (First words) Tj ET "
        "BT /F 16 Tf 130 100 Td (Second) Tj ET BT /F 8 Tf 20 40 Td (Third line) Tj ET",
        entries);
    pdf.AddPage("BT /F 12 Tf 20 20 Td (Elsewhere) Tj ET", entries);
    pdf.AddPage(
        "BT /F 12 Tf 20 150 Td (Twice a day the tide goes out) Tj 0 -14 Td (again as soon as it is in, and) "
        "Tj "
        "0 -14 Td (never rests) Tj ET",
        entries);
    // The rectangle covers 115 to 180 across and 100 to 135 up. Baselines start at 150 and go down
    // by 12, so those at 126, 114 and 102 lie beside it, and their lines are short.
    pdf.AddPage(
        "115 100 65 35 re f BT /F 10 Tf 12 TL 20 150 Td (the tide goes out twice a day and) Tj "
        "(comes in again as soon as it is out) ' (so that no boat in) ' (the harbour has) ' "
        "(much time to leave) ' (and none of the men may rest for) ' (long when there is a storm at sea) ' "
        "ET",
        entries);
    // "Boats" is 30.7 wide in Helvetica at 12 points, so a start at 84.66 puts its centre at 84.66
    // + 15.34 = 100. The paragraph below it starts at 20.
    pdf.AddPage(
        "BT /F 12 Tf 84.66 150 Td (Boats) Tj ET BT /F 10 Tf 12 TL 20 100 Td (twice a day the tide goes out "
        "and) "
        "Tj (comes in as soon as it is out, so) ' (it never rests) ' ET",
        entries);
    return pdf.Build();
  }

  CJXQPDF_TextEditor& editor() {
    // A cast to a reference throws if the manager has another type of editor for texts, so no test
    // goes on with a wrong one.
    return dynamic_cast<CJXQPDF_TextEditor&>(*manager().GetEditorByKind(editors::Kind::Text));
  }
  // By its first letters.
  CJXQPDF_EditHandle* Block(std::u16string_view begin) {
    for (const auto& handle : manager().GetRegistry().GetPageHandles(&view)) {
      const auto* block = CJXQPDF_TextEditor::AsTextHandle(handle.get());
      // Removed blocks stay in the registry, and the next line reads the first line of the block,
      // so blocks without lines are passed over as well.
      if (!block || block->IsRemoved() || block->GetTextBoxRecord().lines.empty()) continue;
      // Only the first object of the first line is looked at. The name a test gives must therefore
      // lie within that one object.
      const CJXQPDF_TextObject* text = block->GetTextBoxRecord().lines[0].objects[0]->object;
      if (std::u16string_view(text->GetUnicodeText()).starts_with(begin)) return handle.get();
    }
    // The fatal checks of GoogleTest work only in functions that return nothing. This one records
    // the failure, and the caller gets null.
    ADD_FAILURE() << "there is no such block";
    return nullptr;
  }
  // Each line is followed by a bar. Lines come in the order of the page's objects and not by
  // height: a block brought to the front is named last, wherever it stands.
  static std::u16string TextOf(CPDFSDK_ViewPage& view) { return test::LinesOf(*view.PageViewGetPDFPage()); }
  // Compares addresses and their order, not content. New objects with the same text at the same
  // place do not pass, which is how a test tells returned objects from rewritten ones.
  bool HasItsFirstObjects() {
    std::vector<const CJXQPDF_PageObject*> now;
    for (const auto& object : page().GetObjects()) now.push_back(object.get());
    return now == at_first;
  }
  void UndoAll() {
    while (undo.Undo()) {
    }
  }

  CPDFSDK_ViewPage& other_view;
  // The objects of the first page before any edit, in their order. The pointers are only compared
  // and never followed, as an edit may have ended the life of an object.
  std::vector<const CJXQPDF_PageObject*> at_first;
};

TEST(TextEditor, TypedTextReachesThePageAndCanBeTakenBack) {
  TextSession session;
  CJXQPDF_EditHandle* const block = session.Block(u"Second");
  ASSERT_TRUE(session.editor().SelectHandle(block, true));
  // The selected block is drawn by the editor, so its text is missing from the page until it is
  // deselected.
  EXPECT_EQ(TextSession::TextOf(session.view), u"First words|Third line|");
  session.editor().SetEditing(block, true);
  session.editor().OnEndKey(block, 0);
  session.editor().InsertText(block, u"ly");
  ASSERT_TRUE(session.editor().DeselectHandle(block, false));
  EXPECT_EQ(TextSession::TextOf(session.view), u"First words|Secondly|Third line|");

  session.UndoAll();
  // Undo has changed the section, which is still open or at rest. Deselecting lets the editor find
  // that nothing differs any more and return the block's own objects.
  session.editor().DeselectHandle(block, false);
  EXPECT_TRUE(session.HasItsFirstObjects());
  while (session.undo.Redo()) {
  }
  session.editor().DeselectHandle(block, false);
  EXPECT_EQ(TextSession::TextOf(session.view), u"First words|Secondly|Third line|");
}

TEST(TextEditor, AMovedTextIsShownWhenItIsRedoneAfterEditing) {
  TextSession session;
  CJXQPDF_EditHandle* const block = session.Block(u"Second");
  ASSERT_TRUE(session.editor().SelectHandle(block, /*notify=*/true));
  CJXQ_FloatRect rect = block->GetObjectRect();
  rect.Translate(0, -30);
  ASSERT_TRUE(session.editor().Move(block, rect, /*binds_to_table=*/false, editors::Undoable::Yes));
  // Leaving the editing mode writes the moved text. From here on no block is deselected by the
  // test, so undo and redo must themselves bring the page up to date.
  session.sdk().SetEditMode(pdf::EditMode::Annotations);
  const std::string moved = session.Content();
  session.UndoAll();
  EXPECT_NE(session.Content(), moved);
  EXPECT_EQ(TextSession::TextOf(session.view), u"First words|Second|Third line|");
  ASSERT_TRUE(session.undo.Redo());
  EXPECT_EQ(session.Content(), moved);
}

// What is undone before may set its lines to another place in their box.
TEST(TextEditor, ABoxGoesBackAsFarAsItWasMoved) {
  TextSession session;
  CJXQPDF_EditHandle* const block = session.Block(u"Second");
  ASSERT_TRUE(session.editor().SelectHandle(block, /*notify=*/true));
  CJXQ_Edit& edit = editors::SectionOf(*block)->GetEdit();
  const CJXQ_FloatRect first = edit.GetPlateRect();
  CJXQ_FloatRect rect = block->GetObjectRect(/*expand=*/false);
  rect.Translate(10, -30);
  ASSERT_TRUE(session.editor().Move(block, rect, /*binds_to_table=*/false, editors::Undoable::Yes));
  // The alignment is set without an undo step. The next undo thus takes back the move, but finds
  // the lines at another place in their box than the move left them.
  edit.EnableUndo(false);
  edit.SelectAll();
  ASSERT_TRUE(edit.SetRichAlignment(pdf::TextAlignment::Right));
  ASSERT_TRUE(session.undo.Undo());
  EXPECT_NEAR(edit.GetPlateRect().left, first.left, 0.01);
  // A second round shows whether the box drifts: an error of one undo would be added to that of
  // the next.
  ASSERT_TRUE(session.undo.Redo());
  ASSERT_TRUE(session.undo.Undo());
  EXPECT_NEAR(edit.GetPlateRect().left, first.left, 0.01);
}

// Typed words push others under a note, which isn't theirs.
TEST(TextEditor, ANoteStaysWhenWhatWasTypedBeforeItIsTakenBack) {
  test::EditSession session(
      "BT /F 10 Tf 12 TL 20 150 Td (The boats lie in the harbour all day) Tj T* (Text at the quay) Tj ET",
      "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>"
      "/Annots[<</Subtype/Square/Rect[105 136 115 146]>>]");
  // The click falls behind "Text" in the second line, which ends near 91.7, left of the note at
  // 105. Each typed letter pushes "at the quay" further towards the note and then under it.
  session.Click({39, 142});
  for (const char32_t letter : U" and more words"sv) session.view.OnChar(letter, 0);
  while (session.undo.Undo()) {
  }
  const CJXQPDF_Dictionary* const note = session.document().GetPage(0)->GetArrayFor("Annots")->GetDictAt(0);
  // The number is compared exactly, since a note that was never the text's own must not be moved
  // at all, not even there and back.
  EXPECT_EQ(note->GetRectFor("Rect").left, 105);
}

struct NotedSession : test::EditSession {
  // `text` is put between the font and the end of the text object. A caller can therefore close
  // the text object, draw something and open another one, as the test with the rule does.
  explicit NotedSession(std::string_view rect, const std::string& text =
                                                   "20 150 Td (Text at the quay) Tj "
                                                   "0 -12 Td (and in the harbour) Tj")
      : test::EditSession("BT /F 10 Tf " + text + " ET",
                          "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>"
                          "/Annots[<</Subtype/Square/Rect[" +
                              std::string(rect) + "]>>]"),
        note(view.GetAnnotList()->GetAnnots().at(0)),
        text(Handle(0)),
        editor(dynamic_cast<CJXQPDF_TextEditor&>(*manager().GetEditorByKind(editors::Kind::Text))) {}
  // Reads the rectangle from the dictionary of the note, so a move counts only once it has reached
  // the document.
  CJXQ_FloatRect Place() const { return note->GetDict().GetRectFor("Rect"); }
  void RepaintRect(IJXQ_Page&, const CJXQ_FloatRect& area) override { repainted.UnionNonEmpty(area); }
  // Deselects first, because the objects of an open block are not on the page and would be missing
  // from the content.
  std::string ContentAtRest() {
    manager().DeselectAllOnPage(&view);
    return Content();
  }

  // Shared ownership keeps the note alive while it is deleted from its page, so that the same one
  // can be restored.
  const std::shared_ptr<CJXQPDF_Annot> note;
  CJXQPDF_EditHandle& text;
  CJXQPDF_TextEditor& editor;
  // The union of all areas reported so far. Tests empty it just before the step they check, or
  // earlier repaints would hide a missing one.
  CJXQ_FloatRect repainted;
};

TEST(TextEditor, ANoteFollowsItsWordAlsoIfItCameAfterTheFirstEdit) {
  NotedSession session("70 146 130 160");  // on "quay", and beyond
  const auto type = [&](char32_t letter) {
    // The text starts at 20, and its first letter is about 6 wide, so a click at 21 sets the caret
    // before it.
    session.Click({21, 154});
    session.view.OnChar(letter, 0);
    session.manager().DeselectAllOnPage(&session.view);
  };
  // The block is first edited while the note is gone. The note is restored before the second edit,
  // which must notice it anew and not rely on what was around the text the first time.
  ASSERT_TRUE(session.view.PageViewDeleteAnnot(*session.note));
  type('W');
  ASSERT_TRUE(session.view.PageViewRestoreAnnot(session.note));
  session.repainted = {};
  type('W');
  // A "W" is 0.944 of the font size wide, thus 9.44 at 10 points, and 70 + 9.44 = 79.44. The first
  // "W" was typed without the note on the page and does not count.
  EXPECT_NEAR(session.Place().left, 79.4, 0.1) << "by the width of a letter";
  EXPECT_TRUE(session.repainted.ContainsRect(session.Place()));
}

TEST(TextEditor, ANoteAndARuleStayWhenATextLeavesThemAgain) {
  // The second argument closes the text object to draw a thin rule at height 98, which is just
  // below the first line once that has moved from 150 to 100. The note covers both moved lines.
  NotedSession session(
      "20 84 92 110",
      "20 150 Td (Text at the quay) Tj 0 -12 Td (and in the harbour) Tj ET 20 98 72 .5 re f BT");
  const std::string before = session.Content();
  session.Click({21, 154});
  CJXQ_FloatRect rect = session.text.GetObjectRect();
  rect.Translate(0, -50);
  session.editor.Move(&session.text, rect, /*bind_to_table=*/false, editors::Undoable::Yes);
  // The text is written at its new place, over the note and the rule. The click at 104, which is
  // 154 less 50, opens it there, and undo then takes it away from them.
  session.manager().DeselectAllOnPage(&session.view);
  session.Click({21, 104});
  session.undo.Undo();
  EXPECT_EQ(session.Place().bottom, 84);
  EXPECT_EQ(session.ContentAtRest(), before);
}

struct RepaintSession : TextSession {
  void RepaintRect(IJXQ_Page&, const CJXQ_FloatRect& area) override { repainted.UnionNonEmpty(area); }
  CJXQ_FloatRect repainted;
};

// The page draws a changed text below the notes on it, its editor above them.
TEST(TextEditor, ATextThatLeavesThePageAgainIsRepainted) {
  RepaintSession session;
  CJXQPDF_EditHandle* const block = session.Block(u"First");
  ASSERT_TRUE(session.editor().SelectHandle(block, /*notify=*/false));
  CJXQ_FloatRect rect = block->GetObjectRect();
  rect.Translate(0, -10);
  ASSERT_TRUE(session.editor().Move(block, rect, /*bind_to_table=*/false, editors::Undoable::Yes));
  session.manager().DeselectAllOnPage(&session.view);
  // Forgets the repaints of the move and of the deselection, so that only those of `BeginTrack`
  // are counted.
  session.repainted = {};
  ASSERT_TRUE(session.editor().BeginTrack(block));
  EXPECT_TRUE(session.repainted.ContainsRect(block->GetObjectRect(/*expand=*/false)));
}

// Undo may leave several open.
TEST(TextEditor, EachTextThatGoesBackToThePageIsRepainted) {
  for (const bool mode_ends : {false, true}) {
    SCOPED_TRACE(mode_ends);
    RepaintSession session;
    CJXQPDF_EditHandle* const block = session.Block(u"Third");
    ASSERT_TRUE(session.editor().SelectHandle(block, /*notify=*/false));
    // "Third" was selected through the editor and not through the manager, so it is still open
    // when the focus goes to "First". Ending the mode or dropping the focus must then put back
    // both.
    session.manager().SetFocusHandle(session.Block(u"First"));
    session.repainted = {};
    if (mode_ends) {
      session.sdk().SetEditMode(pdf::EditMode::Annotations);
    } else {
      session.manager().DropFocus(&session.view, /*keep_hover=*/false);
    }
    EXPECT_TRUE(session.repainted.ContainsRect(block->GetObjectRect(/*expand=*/false)));
  }
}

TEST(TextEditor, AResizedTextReturnsToItsPlaceHoweverOftenThatIsUndone) {
  NotedSession session("0 0 9 9", "64.15 150 Td (Text at the quay) Tj");  // in the middle of the page
  const std::string before = session.Content();
  session.Click({80, 153});
  // The text is 71.7 wide and spans 64.15 to 135.86, so the drag takes hold of its right edge.
  // Half the width is left, and the text has to break into more lines.
  session.Drag({136.3f, 148}, {100, 148});
  const std::string resized = session.ContentAtRest();
  EXPECT_NE(resized, before);
  // The content is read at rest after each step, so the block is written and taken up again every
  // time. The second round finds small shifts that a single undo would not show.
  for (int round = 0; round < 2; ++round) {
    session.undo.Undo();
    EXPECT_EQ(session.ContentAtRest(), before);
    session.undo.Redo();
    EXPECT_EQ(session.ContentAtRest(), resized);
  }
}

TEST(TextEditor, TheWordsOfABlockCanBeReadWithoutOpeningIt) {
  TextSession session;
  const auto* const block = CJXQPDF_TextEditor::AsTextHandle(session.Block(u"First"));
  CJXQPDF_SectionTextConverter converter(session.sdk().FormFillGetOrCreateFontMap());
  const auto section = converter.CreateSectionEdit(session.view, block->GetObjectRect());
  const auto words = converter.BuildSectionWords(block->GetTextBoxRecord(), *section);
  ASSERT_TRUE(words);
  std::u16string text;
  for (const CJXQPVT_Word& word : *words) text += word.character;
  // The two characters at the end stand for no letter on the page; they are words of the section
  // too, and code that counts words must expect them.
  EXPECT_EQ(text, u"First words\n\r");
  EXPECT_NEAR((*words)[0].props.font_size, 12, 0.01);
  EXPECT_TRUE(session.HasItsFirstObjects());
}

// As on all pages that some programs print. Lines end at blanks only.
TEST(TextEditor, ABlankThatItsFontCallsTwoIsOne) {
  TextSession session;
  const auto* const block = CJXQPDF_TextEditor::AsTextHandle(session.Block(u"First"));
  const CJXQPDF_TextObject& text = *block->GetTextBoxRecord().lines[0].objects[0]->object;
  // The code of the blank now stands for a blank and a no-break blank. If both became words,
  // number 6 would be the second blank and not the "w" after "First ".
  text.GetFont()->SetToUnicodeText(' ', u" \u00A0");
  CJXQPDF_SectionTextConverter converter(session.sdk().FormFillGetOrCreateFontMap());
  const auto section = converter.CreateSectionEdit(session.view, block->GetObjectRect());
  const auto words = converter.BuildSectionWords(block->GetTextBoxRecord(), *section);
  ASSERT_TRUE(words && words->size() > 6);
  EXPECT_EQ((*words)[5].character, u' ');
  EXPECT_EQ((*words)[6].character, u'w');
}

// An application may know better than a font which letters its codes show.
TEST(TextEditor, AHostTellsTheTextOfCodesInFontsThatDoNot) {
  struct SurveySession : TextSession {
    struct Survey : pdf::FontSurvey {
      // Only the code of "S" gets an answer. The empty text for other codes leaves what the font
      // says, which gives "Wecond".
      std::u16string GetText(const CJXQPDF_Font&, uint32_t code) const override {
        return code == 'S' ? u"W" : u"";
      }
    };
    bool HasFontSurveys() const override { return true; }
    std::shared_ptr<const pdf::FontSurvey> SurveyFonts(CJXQPDF_Page&,
                                                       const pdf::SurveyedFonts& fonts) override {
      // Adds up the texts over all calls and fonts. The page has three text objects, so a second
      // survey, made when "Second" is read after "First", would raise the sum above 3.
      for (const auto& [font, texts] : fonts.texts) surveyed += texts.size();
      return std::make_shared<Survey>();
    }
    size_t surveyed = 0;
  } session;
  ASSERT_TRUE(session.editor().SelectHandle(session.Block(u"First"), true));
  CJXQPDF_EditHandle* const block = session.Block(u"Second");
  std::vector<CJXQPVT_Word> words;
  std::u16string text;
  ASSERT_TRUE(session.editor().GetText(block, words, text));
  EXPECT_EQ(text, u"Wecond");
  EXPECT_EQ(session.surveyed, 3u) << "once, with all texts of the page";
}

// Lines that go on are joined by a blank that may be smaller than their letters.
TEST(TextEditor, TextIsTypedWhereLinesMeet) {
  // Widths are those of Helvetica at 12 points from a left edge of 20. "So never rests" is 77.4
  // wide and ends at 97.4. "out again as soon as it is in, " is 151.4 wide with its last blank and
  // ends at 171.4, as "and" no longer fits and moves on.
  const struct {
    const char* what;
    unsigned home_keys;
    const char16_t* text;
    float left, right;
  } cases[] = {
      {"\"out\" moves to the second line", pdf::kCtrlKey, u"out again", 20, 171.4f},
      {"typed before the last line", 0, u"So never rests", 20, 97.4f},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TextSession session;
    CPDFSDK_ViewPage& view = session.Open(2);
    session.manager().OpenPage(view);
    CJXQPDF_EditHandle* const block = session.manager().GetRegistry().GetPageHandles(&view)[0].get();
    ASSERT_TRUE(session.editor().SelectHandle(block, true));
    session.editor().SetEditing(block, true);
    // With Ctrl the caret goes to the head of the block, without it only to the head of its
    // present line, which here is the last one.
    session.editor().OnHomeKey(block, c.home_keys);
    session.editor().InsertText(block, u"So ");
    ASSERT_TRUE(session.editor().DeselectHandle(block, false));
    // One line may consist of several objects. Those of equal height are joined in the order of
    // the page, both their texts and their boxes.
    std::map<float, std::u16string> lines;  // by their height
    std::map<float, CJXQ_FloatRect> boxes;
    for (const auto& object : view.PageViewGetPDFPage()->GetObjects()) {
      const float height = object->AsText()->GetPosition().y;
      lines[height] += std::u16string_view(object->AsText()->GetUnicodeText());
      boxes[height].UnionNonEmpty(object->GetBBox());
    }
    const auto found =
        std::ranges::find_if(lines, [&](const auto& line) { return line.second.starts_with(c.text); });
    ASSERT_NE(found, lines.end());
    EXPECT_NEAR(boxes[found->first].left, c.left, 0.1);
    EXPECT_NEAR(boxes[found->first].right, c.right, 0.1);
  }
}

TEST(TextEditor, AHandThatTremblesBetweenTwoLinesSelectsNothing) {
  TextSession session;
  CPDFSDK_ViewPage& view = session.Open(2);
  // Sends a whole press, drag and release through the view and tells whether words are selected
  // afterwards. No block in focus counts as no selection.
  const auto selects = [&](float from, float to) {
    view.OnLButtonDown({60, from}, 0);
    view.OnMouseMove({60, to}, 0);
    view.OnLButtonUp({60, to}, 0);
    CJXQPDF_EditHandle* const focus = session.manager().GetFocusHandle();
    return focus && editors::SectionOf(*focus)->GetEdit().IsSelected();
  };
  // Steps through the heights of the first two lines and the gap between them. Some of these drags
  // of 2 units cross from one line to the other, which alone must not select; a drag of 14, a full
  // line, must.
  for (float y = 155; y > 125; --y) EXPECT_FALSE(selects(y, y - 2)) << y;
  EXPECT_TRUE(selects(153, 139));
}

// The boxes of a page's lines, from the lowest up, after something was typed at the head of its first text.
std::vector<CJXQ_FloatRect> LinesAfterTyping(int page, std::u16string_view typed) {
  TextSession session;
  CPDFSDK_ViewPage& view = session.Open(page);
  session.manager().OpenPage(view);
  const auto handles = session.manager().GetRegistry().GetPageHandles(&view);
  CJXQPDF_EditHandle* const block =
      std::ranges::find_if(handles, [](const auto& handle) { return handle->IsTextHandle(); })->get();
  EXPECT_TRUE(session.editor().SelectHandle(block, true));
  session.editor().SetEditing(block, true);
  session.editor().OnHomeKey(block, pdf::kCtrlKey);
  session.editor().InsertText(block, typed);
  EXPECT_TRUE(session.editor().DeselectHandle(block, false));
  std::map<float, CJXQ_FloatRect> lines;  // by their height
  for (const auto& object : view.PageViewGetPDFPage()->GetObjects())
    if (object->IsText())
      lines[std::round(object->AsText()->GetPosition().y)].UnionNonEmpty(object->GetBBox());
  std::vector<CJXQ_FloatRect> boxes;
  for (const auto& [y, box] : lines) boxes.push_back(box);
  return boxes;
}

TEST(TextEditor, TextFlowsAroundPictures) {
  const std::vector<CJXQ_FloatRect> lines = LinesAfterTyping(3, u"Each day and night of the ");
  // There were seven lines; the typed words need two more.
  EXPECT_EQ(lines.size(), 9u);
  // The drawn rectangle less one unit below and above, so that a line which merely touches its
  // edge does not count as an overlap.
  constexpr CJXQ_FloatRect kPicture{115, 180, 101, 134};
  for (const CJXQ_FloatRect& line : lines) EXPECT_FALSE(line.Overlaps(kPicture)) << line.bottom;
}

TEST(TextEditor, TitlesInTheMiddleStayThere) {
  const std::vector<CJXQ_FloatRect> lines = LinesAfterTyping(4, u"Many small ");
  ASSERT_EQ(lines.size(), 4u);
  // "Boats" alone is 30.7 wide and "Many small Boats" about 94.7. A width over 80 shows that the
  // title stayed in one line, and the next check that it grew to both sides of 100.
  EXPECT_GT(lines.back().Width(), 80);
  EXPECT_NEAR(lines.back().Center().x, 100, 0.5);
}

TEST(TextEditor, ABlockThatIsOnlyLookedAtChangesNothing) {
  TextSession session;
  for (const char16_t* name : {u"First", u"Second", u"Third"}) {
    CJXQPDF_EditHandle* const block = session.Block(name);
    session.editor().SelectHandle(block, true);
    session.editor().DeselectHandle(block, false);
  }
  EXPECT_TRUE(session.HasItsFirstObjects());
  // The same objects are not enough: looking at a block must not mark the page as edited either.
  EXPECT_EQ(session.page().edited_kinds, 0u);
}

TEST(TextEditor, MovedResizedTurnedAndDeletedBlocksComeBack) {
  for (const int rotate : {0, 90}) {
    SCOPED_TRACE(rotate);
    TextSession session(rotate);
    CJXQPDF_TextEditor& editor = session.editor();
    CJXQPDF_EditHandle* const block = session.Block(u"Second");
    const CJXQ_FloatRect rect = block->GetObjectRect();
    // `TrackMove` is called here without any pointer events of the view, so the test itself has to
    // say which page the pointer is on.
    session.manager().SetLastPointerPage(&session.view);

    editor.TrackMove(&session.view, block, {70, 105}, Phase::Press, false);
    editor.TrackMove(&session.view, block, {90, 98}, Phase::Drag, false);
    editor.TrackMove(&session.view, block, {90, 98}, Phase::Release, false);
    EXPECT_NEAR(block->GetObjectRect().left, rect.left + 20, 0.1);
    EXPECT_NEAR(block->GetObjectRect().top, rect.top - 7, 0.1);

    const CJXQ_FloatRect moved = block->GetObjectRect();
    editor.TrackRotate(block, {moved.Center().x, moved.Center().y + 30}, moved, Phase::Press, false);
    // The pointer goes from straight above the centre to straight left of it, a quarter turn
    // anticlockwise, hence 90 degrees. The centre of the block must stay where it was.
    editor.TrackRotate(block, {moved.Center().x - 30, moved.Center().y}, moved, Phase::Drag, false);
    editor.TrackRotate(block, {moved.Center().x - 30, moved.Center().y}, moved, Phase::Release, false);
    EXPECT_NEAR(block->GetRotation(), 90, 0.01);
    EXPECT_NEAR(block->GetBoundingRect(false).Center().x, moved.Center().x, 0.5);
    EXPECT_NEAR(block->GetBoundingRect(false).Center().y, moved.Center().y, 0.5);
    for (const Phase phase : {Phase::Press, Phase::Release})  // a click turns nothing
      editor.TrackRotate(block, moved.Center(), moved, phase, false);
    EXPECT_NEAR(block->GetRotation(), 90, 0.01);

    EXPECT_TRUE(editor.DeleteObject(block, /*whole_block=*/true));
    editor.DeselectHandle(block, false);
    EXPECT_EQ(TextSession::TextOf(session.view), u"First words|Third line|");

    // Takes back the deletion, the turn and the move. The block must then count as unchanged and
    // get its own objects, also on a page that is shown turned.
    session.UndoAll();
    editor.DeselectHandle(block, false);
    EXPECT_TRUE(session.HasItsFirstObjects());
  }
}

TEST(TextEditor, ABlockThatWasOnlyInFrontGetsItsObjectsBack) {
  TextSession session;
  CJXQPDF_EditHandle* const block = session.Block(u"Second");
  ASSERT_TRUE(session.editor().ChangeLayer(block, editors::LayerMove::BringToFront));
  session.editor().DeselectHandle(block, false);
  // The text has not moved on the page; only its place in the object order is now the last. After
  // undo that order has to be the first one again.
  EXPECT_EQ(TextSession::TextOf(session.view), u"First words|Third line|Second|");
  session.UndoAll();
  session.editor().DeselectHandle(block, false);
  EXPECT_TRUE(session.HasItsFirstObjects());
}

TEST(TextEditor, ABlockDroppedOnAnotherPageLeavesItsOwn) {
  TextSession session;
  CJXQPDF_EditHandle* const block = session.Block(u"First");
  // The drop concerns two pages, and each is written only when its own blocks are deselected.
  const auto write = [&] {
    session.manager().DeselectAllOnPage(&session.view);
    session.manager().DeselectAllOnPage(&session.other_view);
  };
  session.manager().SetLastPointerPage(&session.view);
  session.editor().TrackMove(&session.view, block, {60, 155}, Phase::Press, false);
  session.editor().TrackMove(&session.view, block, {60, 120}, Phase::Drag, false);
  // The pointer changes pages between the drag and the release. This makes the release a drop on
  // the other page, where the block is added on top.
  session.manager().SetLastPointerPage(&session.other_view);
  session.editor().TrackMove(&session.other_view, block, {60, 120}, Phase::Release, false);
  write();
  EXPECT_EQ(TextSession::TextOf(session.view), u"Second|Third line|");
  EXPECT_EQ(TextSession::TextOf(session.other_view), u"Elsewhere|First words|");
  session.UndoAll();
  write();
  EXPECT_TRUE(session.HasItsFirstObjects());
  EXPECT_EQ(TextSession::TextOf(session.other_view), u"Elsewhere|");
}

TEST(TextEditor, TextOfHiddenLayersStaysAsItIs) {
  test::PdfBuilder pdf;
  const std::string layer = pdf.Add("<</Type/OCG/Name(Layer)>>");
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  pdf.AddPage("/OC /L BDC BT /F 12 Tf 20 150 Td (Layered) Tj ET EMC",
              "/Resources<</Font<</F " + font + ">>/Properties<</L " + layer + ">>>>");
  test::EditSession session(test::EditSession::File{pdf.Build()});
  // The same handle is asked twice. The answer has to follow the present visibility of the object
  // and must not be kept from the first time.
  EXPECT_TRUE(session.manager().CanEditHandle(&session.Handle(0)));
  session.page().GetObjectAtIndex(0)->SetVisible(false);  // as the layer would once it is painted
  EXPECT_FALSE(session.manager().CanEditHandle(&session.Handle(0)));
}

TEST(TextEditor, TypingNextToAHiddenLayerKeepsItHidden) {
  test::EditSession session(
      "/OC /L BDC BT /F 12 Tf 20 100 Td (Hidden) Tj ET EMC BT /F 12 Tf 62 100 Td (Shown text) Tj ET",
      "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>/Properties<</L<</Type/OCG/"
      "Name(L)"
      ">>>>>>");
  // "Hidden" ends at about 58 and "Shown text" starts at 62 on the same baseline, close enough to
  // be taken for one line. The click falls into the visible part.
  session.Click({90, 104});
  ASSERT_TRUE(session.manager().OnText(&session.view, u"ab"));
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  int hidden = 0, shown = 0;
  for (const auto& object : session.page().GetObjects())
    (object->content_marks.HasMark("OC") ? hidden : shown) += object->AsText()->CountChars();
  EXPECT_EQ(hidden, 6);
  EXPECT_EQ(shown, 12);
}

TEST(TextEditor, BlocksAboveEachOtherMerge) {
  TextSession session;
  const auto share = [&](std::u16string_view name) { return session.Block(name)->shared_from_this(); };
  using enum CJXQPDF_TextEditor::MergeResult;
  std::shared_ptr<CJXQPDF_EditHandle> merged;
  EXPECT_EQ(session.editor().MergeTextBlocks({share(u"First")}, false, merged), TooFew);
  // A block given twice shares its height with itself, so it cannot be put in order from top to
  // bottom.
  EXPECT_EQ(session.editor().MergeTextBlocks({share(u"First"), share(u"First")}, false, merged), SideBySide);
  // The lower block is passed first. As the order is not to be kept, the merged block must still
  // begin with the upper one.
  ASSERT_EQ(session.editor().MergeTextBlocks({share(u"Third"), share(u"First")}, false, merged), Merged);
  const auto& record = static_cast<CJXQPDF_TextEditHandle&>(*merged).GetTextBoxRecord();
  ASSERT_EQ(record.lines.size(), 2u);
  EXPECT_EQ(record.lines[0].objects[0]->object->GetUnicodeText(), u"First words");
  // Both old blocks have left their places, and the merged one lies at the end of the object
  // order, after "Second".
  EXPECT_EQ(TextSession::TextOf(session.view), u"Second|First words|Third line|");
}

}  // namespace
