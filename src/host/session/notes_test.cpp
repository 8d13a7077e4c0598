/*
 * Drives notes on a PDF page the way a user would and checks what ends up in the document. A test
 * builds a small PDF in memory, lets a scripted host click, drag, type and commit, and then reads
 * the entries and the text objects of the stored appearance. Undo, redo, closing the page and a
 * second edit follow in many tests, because a note must survive being read back from its own
 * appearance. Tests that stand for an application's changes write into the annotation dictionary
 * and then ask the handler to refresh. The parsed appearance is shared state of the session,
 * replaced whenever the shown text is asked for.
 */
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <random>
#include <set>

#include "base/memory_stream.h"
#include "base/utf8.h"
#include "editors/free_text/free_text_controller.h"
#include "editors/html_paste/html_reader.h"
#include "host/file_writer.h"
#include "host/session/scripted_host.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_moving.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/page/form.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"
#include "testing/pdf_builder.h"
#include "testing/random_seeds.h"
#include "testing/repainted_window.h"
#include "testing/test_document.h"

namespace {

using editors::note_tool::kCallout;
using editors::note_tool::kTextBox;
using editors::note_tool::kTypewriter;

// A page of 400 by 600, turned or not, and somebody who writes notes on it. The second page is bare.
struct NoteSession {
  // The annotations are the inside of the page's "Annots" array, as dictionaries or references.
  // The objects are added to the file before the page, and the content is what the page itself
  // draws.
  explicit NoteSession(int rotate = 0, const std::string& annotations = "",
                       const std::vector<std::string>& objects = {}, const std::string& content = "")
      : document(Build(rotate, annotations, objects, content)), host(*document) {
    // The year differs from the D:2020 that tests put into "M", so a date written anew can be told
    // from one that was kept.
    host.now = {.year = 2026, .month = 1, .day = 2};
  }
  static std::string Build(int rotate, const std::string& annotations,
                           const std::vector<std::string>& objects, const std::string& content) {
    test::PdfBuilder pdf;
    // This stream must be added first: annotations name it as "3 0 R", and whatever is passed in
    // objects follows as 4, 5, 6 and so on. It paints a yellow ground and blue words whose
    // baseline starts at (4, 28).
    pdf.AddStream(
        "/Subtype/Form/BBox[0 0 100 40]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
        "/Encoding/WinAnsiEncoding>>>>>>",
        "q 1 1 0 rg 0 0 100 40 re f Q 0 0 100 40 re W n BT /F 10 Tf 0 0 1 rg 4 28 Td (Old words) Tj ET");
    for (const std::string& object : objects) pdf.Add(object);
    pdf.AddPage(content,
                "/MediaBox[0 0 400 600]/Rotate " + std::to_string(rotate) + "/Annots[" + annotations + "]");
    // Gives the tests another page to click on, which is one way to leave a note on the first.
    pdf.AddPage("");
    return pdf.Build();
  }

  // Opens the page again after ClosePage, so any helper below that goes through here may be called
  // on a closed page.
  CPDFSDK_ViewPage& view() { return host.OpenPage(0); }
  // New notes are appended, so the last annotation is the one just written or pasted. It is null
  // on a page without annotations, which is how tests see that a note is gone.
  CPDFSDK_Annot* Last() { return view().GetAnnots().empty() ? nullptr : view().GetAnnots().back().get(); }
  // Needs an annotation on the page, as Last() is not checked here. Tests in which the note may be
  // missing assert Last() first.
  CJXQPDF_Dictionary& Entries() { return *Last()->GetAnnotDict(); }
  std::u16string Contents() { return Entries().GetUnicodeTextFor("Contents"); }
  // An absent array gives an empty vector, so "CL" of a note that is no callout can be compared
  // like any other.
  std::vector<float> Numbers(const char* key) {
    std::vector<float> numbers;
    const CJXQPDF_Array* const array = Entries().GetArrayFor(key);
    for (size_t i = 0; array && i < array->size(); ++i) numbers.push_back(array->GetNumberAt(i));
    return numbers;
  }
  // The text of the stored appearance.
  std::vector<const CJXQPDF_TextObject*> ShownText() {
    // The returned pointers point into this form, so the member has to hold it while they are
    // used. Tests also read the form's other objects through the member, and must call ShownText()
    // first to have it refer to the present appearance.
    form = AnnotGetAppearanceForm(*Last()->GetPDFAnnot(), *view().PageViewGetPDFPage());
    std::vector<const CJXQPDF_TextObject*> texts;
    for (const auto& object : form->GetObjects()) {
      if (object->IsText()) texts.push_back(object->AsText());
    }
    return texts;
  }
  // Leaves the note open for typing, so that a test can choose formats or go on writing before it
  // commits.
  void Begin(int tool, CJXQ_PointF at, std::u16string_view text) {
    host.ChooseNoteTool(tool);
    host.Click(0, at);
    host.Type(text);
  }
  // Afterwards the tool is still in hand. Tests that want the next click to be an ordinary one
  // call ChooseNoteTool(0).
  void Write(int tool, CJXQ_PointF at, std::u16string_view text) {
    Begin(tool, at, text);
    host.Commit();
  }
  // The application has changed the last note's entries.
  bool ShowChanges() {
    // Entries that a test writes straight into the dictionary bypass the editor. This hands them
    // to the note's handler, and the result says whether it dealt with them.
    return host.GetEnvironment().GetAnnotHandlerMgr().Forward(&IPDFSDK_AnnotHandler::RefreshAnnotEditor,
                                                              view(), *Last());
  }
  // As the next person finds it.
  void Reopen() {
    // Closing ends what can be undone on the page, so nothing an editor kept in memory helps the
    // next edit. It has only the entries and the appearance to go by.
    host.ClosePage(0);
    view();
  }
  // Undo() returns false once nothing is left, which ends the loop. This also takes back the
  // creation of notes written in the session.
  void UndoAll() {
    while (host.Undo()) {
    }
  }
  void RedoAll() {
    while (host.Redo()) {
    }
  }

  // Declared before the host, which is built from it. Members are initialised in this order and
  // destroyed in the reverse one, so the host never outlives its document.
  test::TestDocument document;
  host::ScriptedHost host;
  std::shared_ptr<CJXQPDF_Form> form;
};

// Compares number by number with a tolerance of 0.05. The size is asserted first, since the loop
// would otherwise read past the shorter vector; a failed assertion leaves only this function, and
// the calling test goes on.
void ExpectNear(const std::vector<float>& found, const std::vector<float>& wanted) {
  ASSERT_EQ(found.size(), wanted.size());
  for (size_t i = 0; i < wanted.size(); ++i) EXPECT_NEAR(found[i], wanted[i], 0.05) << "number " << i;
}

// Runs all twelve pairs of page rotation and tool through a note's whole life: typed, dragged,
// undone, done again, and continued after the page was closed.
TEST(FreeText, IsWrittenMovedReopenedAndUndoneOnTurnedPages) {
  for (const int rotate : {0, 90, 180, 270}) {
    for (const int tool : {kTextBox, kCallout, kTypewriter}) {
      SCOPED_TRACE(std::to_string(rotate) + " tool " + std::to_string(tool));
      NoteSession session(rotate);
      session.Write(tool, {200, 300}, u"Zebu\u00E9");
      ASSERT_TRUE(session.Last());
      EXPECT_EQ(session.Contents(), u"Zebu\u00E9");
      ASSERT_EQ(session.ShownText().size(), 1);
      const CJXQPDF_TextObject& text = *session.ShownText()[0];
      const CJXQ_Matrix matrix = text.GetTextMatrix();
      // The vector (a, b) is the direction in which the letters run. On a page turned by 90 it has
      // to be (0, 1) times the size, so that the text is upright for the reader.
      EXPECT_NEAR(VectorAngleDegrees({matrix.a, matrix.b}), rotate, 0.1);
      const CJXQ_FloatRect rect = session.Last()->GetRect();
      // The centre of the painted letters is tested rather than their position, because the
      // position is the start of the baseline and lies on different sides of the text as the page
      // turns.
      EXPECT_TRUE(rect.ContainsPoint(text.GetPaintedBox().Center().x, text.GetPaintedBox().Center().y));
      EXPECT_EQ(session.Entries().GetIntegerFor("Rotate"), rotate);

      // Its frame lies beside the text.
      CJXQ_FloatRect box = AnnotGetInnerRect(*session.Last()->GetPDFAnnot());
      // Four below the inner box and at 30 percent of its width: outside the text, and away from
      // both the corners and the middle of the side.
      const CJXQ_PointF grip{box.left + box.Width() * 0.3f, box.bottom - 4};
      session.host.Drag(0, grip, grip + CJXQ_PointF{20, -50});
      session.host.Commit();
      const CJXQ_FloatRect moved = AnnotGetInnerRect(*session.Last()->GetPDFAnnot());
      // The drag goes by (20, -50), so left grows by 20 and top falls by 50, whatever the page's
      // rotation, since all of this is in page coordinates.
      EXPECT_NEAR(moved.left, box.left + 20, 0.1);
      EXPECT_NEAR(moved.top, box.top - 50, 0.1);
      EXPECT_TRUE(moved.ContainsPoint(session.ShownText()[0]->GetPaintedBox().Center().x,
                                      session.ShownText()[0]->GetPaintedBox().Center().y));

      // Takes back the move and the writing, so no note is left. Doing everything again must end
      // at the moved place, not at the first one.
      session.UndoAll();
      EXPECT_FALSE(session.Last());
      session.RedoAll();
      ASSERT_TRUE(session.Last());
      EXPECT_EQ(session.Contents(), u"Zebu\u00E9");
      EXPECT_NEAR(AnnotGetInnerRect(*session.Last()->GetPDFAnnot()).left, moved.left, 0.1);

      // The next line opens the page again through ShownText(). The tool is still chosen, yet a
      // click on the existing text has to continue that note instead of starting another.
      session.host.ClosePage(0);
      session.host.Click(0, session.ShownText()[0]->GetPaintedBox().Center());
      session.host.Press(pdf::key::kEnd);
      session.host.Type(u"!");
      session.host.Commit();
      EXPECT_EQ(session.Contents(), u"Zebu\u00E9!");
      EXPECT_EQ(session.ShownText().size(), 1);
      // The tolerance is wider here because the added letter can widen the box, and on a page
      // turned by 180 text grows towards smaller x.
      EXPECT_NEAR(AnnotGetInnerRect(*session.Last()->GetPDFAnnot()).left, moved.left, 5);
    }
  }
}

TEST(FreeText, AForeignNoteKeepsItsLookAndComesBackWhole) {
  // The appearance has coordinates of its own, and the colour of "DA" is grey.
  NoteSession session(
      0,
      "<</Subtype/FreeText/Rect[50 100 150 140]/C[1 1 0]/DA(/Helv 10 Tf 0 g)/BS<</W 0>>/Contents(Old words)"
      "/M(D:2020)/AP<</N 3 0 R>>>>");
  // The address of the stream is kept, not its content. Comparing addresses later shows that the
  // very same stream is still in place, and not one that merely looks alike.
  const CJXQPDF_Stream* const first = AnnotGetAppearanceStream(session.Entries());
  ASSERT_TRUE(first);
  for (const std::u16string typed : {u"", u"x"}) {
    // The form is shifted by (50, 100) onto the page, so its words start at (54, 128). The point
    // (70, 132) is therefore on the letters.
    session.host.Click(0, {70, 132});
    session.host.Type(typed);
    // The second round types a letter and removes it again. That has to count as no change at all,
    // for the appearance as well as for the date.
    if (!typed.empty()) session.host.Press(pdf::key::kBackSpace);
    session.host.Commit();
    EXPECT_EQ(AnnotGetAppearanceStream(session.Entries()), first);
    EXPECT_EQ(session.Entries().GetStringFor("M"), "D:2020");
  }

  session.host.Click(0, {70, 132});
  session.host.Press(pdf::key::kEnd);
  session.host.Type(u"!");
  session.host.Commit();
  EXPECT_EQ(session.Contents(), u"Old words!");
  const auto texts = session.ShownText();
  ASSERT_FALSE(texts.empty());
  // The first letter must stay where the other program put it: 50 + 4 and 100 + 28.
  EXPECT_NEAR(texts[0]->GetPosition().x, 54, 0.1);
  EXPECT_NEAR(texts[0]->GetPosition().y, 128, 0.1);
  // Blue comes from the old appearance. Taken from "DA" the letters would be black, so this shows
  // which of the two the editor follows.
  EXPECT_EQ(texts[0]->color_state->fill_color.GetRGB()->AsRgbWord(), 0x0000FF);
  EXPECT_EQ(session.form->GetObjects().size(), texts.size() + 1);  // the ground is still there
  ExpectNear(session.Numbers("Rect"), {50, 100, 150, 140});

  // Undoing must bring back the first stream itself along with the date, and must take away the
  // "RC" that the edit added.
  session.UndoAll();
  EXPECT_EQ(AnnotGetAppearanceStream(session.Entries()), first);
  EXPECT_EQ(session.Entries().GetStringFor("M"), "D:2020");
  EXPECT_FALSE(session.Entries().KeyExist("RC"));
}

// An appearance stream that another program has written.
std::string StoredLook(int height, const std::string& content) {
  // "/Length" counts the bytes of the content alone, without the line break before "endstream". It
  // is derived from the string so that tests can vary the content freely.
  return "<</Subtype/Form/BBox[0 0 100 " + std::to_string(height) +
         "]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>/Length " +
         std::to_string(content.size()) + ">>stream\n" + content + "\nendstream";
}

// Some programs name a colour in "C" that they do not paint.
TEST(FreeText, GetsNoGroundThatItDidNotHave) {
  // "C" says red while the stored look paints only red words. A ground taken from "C" would make
  // them unreadable.
  NoteSession session(
      0, "<</Subtype/FreeText/Rect[50 100 150 140]/C[1 0 0]/DA(/Helv 10 Tf 1 0 0 rg)/AP<</N 4 0 R>>>>",
      {StoredLook(40, "BT /F 10 Tf 1 0 0 rg 4 28 Td (Red words) Tj ET")});
  session.host.Click(0, {70, 132});
  session.host.Press(pdf::key::kEnd);
  session.host.Type(u"!");
  session.host.Commit();
  EXPECT_EQ(session.Contents(), u"Red words!");
  // The count is taken first because ShownText() refreshes the form that the next line reads.
  // Equal numbers mean that every object of the appearance is text.
  const size_t texts = session.ShownText().size();
  EXPECT_EQ(session.form->GetObjects().size(), texts);  // and nothing below them
}

// A paragraph break may carry a return beside its line feed. Without the returns, the contents
// equal what was typed only if each break still has its line feed.
std::u16string WithoutReturns(std::u16string text) {
  std::erase(text, u'\r');
  return text;
}

// Lines are made anew, paragraphs stay. U+12000 is in no installed font.
TEST(FreeText, KeepsItsParagraphsAndLettersWhenItIsOpenedAgain) {
  // The cases are those that are hard to recover from painted glyphs: wrapped lines and empty
  // paragraphs, right-to-left text with brackets and numbers, letters that join or are composed,
  // characters outside the basic plane, and spaces of unusual width.
  for (const std::u16string text :
       {u"Some words that take more than one line of a box\n\n\nand others", u"one\ntwo",
        u"\u05D0\u05D1 (\u05D2\u05D3) 1,234.56 \u05D4\u05D5 [\u05D6\u05D7] \u05D8\u05D9 (\u05DA\u05DB) "
        u"\u05DC",
        u"in \u05D0\u05D1 (\u05D2)", u"\u05D0\u05D1 (\u05D2\u05D3) Word 12\u05D4\u05D5",
        u"\u0627\u0644\u0633\u0644\u0627\u0645 a", u"\u0E0A\u0E33\u0E23\u0E30 \u0E19\u0E49\u0E33",
        u"a \U00012000\U00012001 b \U0001F600 c", u"one\u2009two\u2003ten\u200Deach"}) {
    SCOPED_TRACE(Utf16ToUtf8String(text));
    NoteSession session;
    session.host.ChooseNoteTool(kTextBox);
    // The box is 120 wide, so the first text has to wrap. Those wraps must not come back as
    // paragraph breaks.
    session.host.Drag(0, {100, 500}, {220, 300});
    session.host.Type(text);
    session.host.Commit();
    const std::u16string contents = session.Contents();
    EXPECT_EQ(WithoutReturns(contents), text);
    session.host.ChooseNoteTool(0);
    // The second round reads an appearance that was written by the first continuation, so errors
    // that only build up over several edits show as well.
    for (int i = 0; i < 2; ++i) {
      session.Reopen();
      // The click lands near the lower end of the box, below short texts. Ctrl+End then puts the
      // caret behind the last character, wherever the click had placed it.
      session.host.Click(0, {150, 310});
      session.host.Press(pdf::key::kEnd, pdf::kCtrlKey);
      session.host.Type(u"!");
      session.host.Commit();
    }
    EXPECT_EQ(session.Contents(), contents + u"!!");
  }
}

TEST(FreeText, KeepsItsBoxAndItsLooksWhenItIsOpenedAgain) {
  namespace bits = pdf::text_format;
  // Each entry sets one property; the mask says which field counts. The first three leave a
  // painted mark behind the letters, the last two only move them.
  const CJXQPDF_SectionTextFormat formats[] = {
      {.mask = bits::kUnderline, .underline = true},
      {.mask = bits::kStrikeOut, .strike_out = true},
      {.mask = bits::kHighlight, .highlight_color = 0xFFFF00, .highlighted = true},
      {.mask = bits::kAlignment, .alignment = 1},
      {.mask = bits::kAlignment, .alignment = 2}};
  for (const CJXQPDF_SectionTextFormat& format : formats) {
    SCOPED_TRACE(format.mask + static_cast<uint32_t>(format.alignment));
    NoteSession session;
    session.host.ChooseNoteTool(kTextBox);
    session.host.Drag(0, {100, 500}, {300, 400});
    session.host.Type(u"words");
    // Taken before the format is applied. The box must be exactly the same after formatting,
    // closing and typing again.
    const CJXQ_FloatRect box = session.Last()->GetRect();
    session.host.Press('A', pdf::kCtrlKey);
    ASSERT_TRUE(session.host.SetTextFormat(format));
    session.host.Commit();
    session.host.ChooseNoteTool(0);
    session.Reopen();
    session.host.Click(0, {200, 410});
    session.host.Press(pdf::key::kEnd, pdf::kCtrlKey);
    session.host.Type(u"!");
    session.host.Commit();
    EXPECT_EQ(session.Last()->GetRect(), box);
    // Called for its effect on the form, whose objects are counted below.
    session.ShownText();
    CJXQ_FloatRect text;
    int marks = 0;
    for (const auto& object : session.form->GetObjects()) {
      if (object->IsText()) text.UnionNonEmpty(object->GetPaintedBox());
      // An underline, a strike-out line and a highlight are each one filled path. Alignment paints
      // nothing, so it expects none.
      marks += object->AsPath() && object->AsPath()->IsFilled();
    }
    EXPECT_EQ(marks, format.mask == bits::kAlignment ? 0 : 1);
    if (format.mask != bits::kAlignment) continue;
    // The box spans 100 to 300. Centred text has its middle at 200; text set right ends at about
    // 297, a little inside the edge.
    EXPECT_NEAR(format.alignment == 1 ? text.Center().x : text.right, format.alignment == 1 ? 200 : 297, 2);
  }
}

TEST(FreeText, LinesGoOnAfterTheirAlignmentIsChosen) {
  struct Place {
    float left;
    std::string panel;
  };
  // The second place lies inside a drawn rectangle from x 35 to 285 and y 490 to 514, which holds
  // the click at (40, 500). The first has nothing around it.
  for (const auto& [left, panel] : {Place{200, ""}, {40, "35 490 250 24 re S"}}) {
    for (const int alignment : {1, 2, 3}) {
      SCOPED_TRACE(panel + std::to_string(alignment));
      NoteSession session(0, "", {}, panel);
      session.Begin(kTypewriter, {left, 500}, u"Zebu");
      // The alignment is chosen in the middle of writing. The box fitted to "Zebu" must not become
      // the width at which the following words wrap.
      ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = alignment}));
      session.host.Type(u" and gnu, ox and ibex");
      session.host.Commit();
      // Two lines of this text would be higher than 20, so the limit tells one line from two.
      EXPECT_LT(session.Last()->GetRect().Height(), 20) << "has a single line";
    }
  }
}

// The title can be typed before or after its alignment is chosen. Both orders must lead to the
// same layout, and the paragraph below must not inherit the narrow width of the title.
TEST(FreeText, ParagraphsBelowACentredTitleFillTheirLines) {
  for (const float left : {40, 200}) {
    for (const bool is_typed_first : {true, false}) {
      SCOPED_TRACE(std::to_string(left) + (is_typed_first ? ", aligned later" : ", aligned before"));
      NoteSession session;
      session.Begin(kTypewriter, {left, 500}, is_typed_first ? u"Zebu" : u"");
      ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 1}));
      if (!is_typed_first) session.host.Type(u"Zebu");
      session.host.Type(u"\n");
      // The caret is already in the new paragraph, so only that one returns to the left, and the
      // title stays centred.
      ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 0}));
      session.host.Type(u"It lives with the gnu, the ox and the ibex");
      session.host.Commit();
      const auto texts = session.ShownText();
      // One text for the title and one for the sentence, which means that the sentence was not
      // wrapped.
      ASSERT_EQ(texts.size(), 2);
      // A centred title starts further right than the longer line below it. The next check makes
      // sure that this line was not pushed out to the left edge of the page.
      EXPECT_GT(texts[0]->GetPosition().x, texts[1]->GetPosition().x);
      EXPECT_GT(texts[1]->GetPosition().x, 20);
    }
  }
}

TEST(FreeText, LinesSetRightEndBeforeTheEdgeOfThePage) {
  // The starting point and the rectangle around it vary, but the expected right end does not: near
  // 355 on a page 400 wide in all three cases.
  for (const auto& [left, content] : {std::pair(40, ""), {200, ""}, {200, "195 490 85 24 re S"}}) {
    SCOPED_TRACE(std::to_string(left) + content);
    NoteSession session(0, "", {}, content);
    session.Begin(kTypewriter, {static_cast<float>(left), 500}, u"Zebus and gnus\n");
    // Only the empty second paragraph gets the alignment, so the last text object, "Ida", is the
    // one to measure.
    ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 2}));
    session.host.Type(u"Ida");
    session.host.Commit();
    EXPECT_NEAR(session.ShownText().back()->GetPaintedBox().right, 355, 6);
  }
}

TEST(FreeText, AnAnswerThatIsAlignedStaysInItsPlace) {
  // The second label starts at 40 + 170 = 210, and the rectangle reaches from 75 to 215. Either
  // way the answer at 80 has a limited space, with something to its left and right.
  const std::string labels = "BT /F 11 Tf 40 500 Td (Name:) Tj 170 0 Td (Date:) Tj ET",
                    box = "75 490 140 24 re S";
  struct Case {
    std::string content;
    int alignment, before = 0;  // the latter chosen before anything is typed
  };
  for (const auto& [content, alignment, before] :
       {Case{labels, 1}, {labels, 2}, {box, 1}, {box, 2}, {box, 0, 2}}) {
    SCOPED_TRACE(content + std::to_string(alignment));
    // The labels need a font among the page's resources, which NoteSession does not provide, so
    // this test builds its own document and host.
    test::PdfBuilder pdf;
    const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    pdf.AddPage(content, "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
    const test::TestDocument document(pdf.Build());
    host::ScriptedHost host(*document);
    host.ChooseNoteTool(kTypewriter);
    host.Click(0, {80, 502});
    // The last case chooses right alignment before typing and goes back to left afterwards, which
    // must not leave the answer displaced.
    if (before > 0) host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = before});
    host.Type(u"Ida");
    ASSERT_TRUE(host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = alignment}));
    host.Commit();
    // An answer between labels keeps its left end near the click at 80, rather than moving to the
    // middle or the right of the page.
    EXPECT_NEAR(host.OpenPage(0).GetAnnots().back()->GetRect().left, 80, 4);
  }
}

// Only its bullet has a font for signs.
TEST(FreeText, TheNextItemOfAListLooksLikeTheFirst) {
  NoteSession session;
  session.Begin(kTypewriter, {40, 500}, u"Zebu");
  // Turns the paragraph already written into a list item, so the second item, typed later, has to
  // take its looks from the words and not from the bullet.
  ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kListKind, .list_kind = 2}));
  session.host.Type(u"\nGnu");
  session.host.Commit();
  const auto texts = session.ShownText();
  // Bullet, "Zebu", bullet, "Gnu", in this order. Hence 1 and 3 are the words whose fonts are
  // compared.
  ASSERT_EQ(texts.size(), 4);
  EXPECT_EQ(texts[1]->GetFont()->GetBaseFont(), texts[3]->GetFont()->GetBaseFont());
}

TEST(FreeText, ItemsStayBehindTheirLabelsWhenItIsContinued) {
  NoteSession session;
  // An empty note is started first so that the list is chosen before there is any text.
  session.Begin(kTypewriter, {40, 500}, u"");
  ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kListKind, .list_kind = 3}));
  session.host.Type(u"Zebu\nGnu");
  session.host.Commit();
  // Rounded to whole points, so that small differences from laying the text out again do not
  // matter while a lost indent does.
  const auto find_places = [&] {
    std::vector<std::pair<float, float>> places;
    for (const CJXQPDF_TextObject* const text : session.ShownText())
      places.emplace_back(std::round(text->GetPosition().x), std::round(text->GetPosition().y));
    return places;
  };
  const auto places = find_places();
  session.host.ChooseNoteTool(0);
  session.Reopen();
  session.host.Click(0, {60, 500});
  session.host.Press(pdf::key::kEnd, pdf::kCtrlKey);
  session.host.Type(u"!");
  session.host.Commit();
  // The added character lengthens the last item at its end, so no text object may start elsewhere.
  // The comparison also fails if the number of objects changes.
  EXPECT_EQ(find_places(), places);
}

TEST(FreeText, LinesStayWhereAnotherOneIsAligned) {
  for (const int alignment : {1, 2}) {
    SCOPED_TRACE(alignment);
    NoteSession session;
    session.Begin(kTypewriter, {200, 500}, u"Zebus and gnus\nOx\nIbex");
    // The caret moves from "Ibex" up to "Ox". Alignment belongs to the paragraph with the caret,
    // so the lines above and below must keep their start at 200.
    session.host.Press(pdf::key::kUp);
    ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = alignment}));
    session.host.Commit();
    const auto texts = session.ShownText();
    ASSERT_EQ(texts.size(), 3);
    EXPECT_NEAR(texts[0]->GetPosition().x, 200, 1);
    EXPECT_NEAR(texts[2]->GetPosition().x, 200, 1);
    // "Ox" moves to the right, but only within the width of the longest line. Aligned to the
    // page's edge it would start beyond the right end of the first line.
    EXPECT_GT(texts[1]->GetPosition().x, 220);
    EXPECT_LT(texts[1]->GetPosition().x, texts[0]->GetPaintedBox().right);
  }
}

TEST(FreeText, OnTheBarePageGoesOnAtTheRightWhereItIsSetThere) {
  NoteSession session;
  session.Begin(kTypewriter, {40, 500}, u"Zebus and gnus graze on the hills\nOx");
  ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 2}));
  session.host.Commit();
  // The right end of "Ox" serves as the measure, because after reopening the new paragraph has to
  // end at the same place.
  const float end = session.ShownText().back()->GetPaintedBox().right;
  session.host.ChooseNoteTool(0);
  session.Reopen();
  // A point three inside the right end and one line below the first baseline at about 500, so the
  // click meets "Ox" and not the empty space to its left.
  session.host.Click(0, {end - 3, 483});
  session.host.Press(pdf::key::kEnd, pdf::kCtrlKey);
  session.host.Type(u"\nIbex and ox");
  session.host.Commit();
  const auto texts = session.ShownText();
  ASSERT_EQ(texts.size(), 3);
  // The first line is left out because it was never set right. "Ox" and the new line must both end
  // where "Ox" ended before.
  for (const CJXQPDF_TextObject* const text : std::span(texts).subspan(1))
    EXPECT_NEAR(text->GetPaintedBox().right, end, 1);
}

TEST(FreeText, KeepsItsLinesWhenItIsContinued) {
  // Sorted from the top of the page downwards. Pieces with the same baseline are joined, so it
  // does not matter into how many objects a line is split.
  const auto shown_lines = [](NoteSession& session) {
    std::map<float, std::u16string, std::greater<>> lines;
    for (const CJXQPDF_TextObject* const text : session.ShownText())
      lines[text->GetPosition().y] += std::u16string_view(text->GetUnicodeText());
    return lines;
  };
  // Twenty widths, one point apart, bring the end of a word close to the edge in some of them.
  // There the smallest difference in measuring would wrap the line elsewhere.
  for (float right = 240; right < 260; ++right) {
    SCOPED_TRACE(right);
    NoteSession session;
    session.host.ChooseNoteTool(kTextBox);
    session.host.Drag(0, {100, 500}, {right, 370});
    session.host.Type(u"Please bring plums and a long rope for the raft, we meet at the old willow");
    session.host.Commit();
    auto lines = shown_lines(session);
    session.host.ChooseNoteTool(0);
    session.Reopen();
    session.host.Click(0, {120, 493});
    session.host.Press(pdf::key::kEnd, pdf::kCtrlKey);
    session.host.Type(u".");
    session.host.Commit();
    // The last entry is the lowest line, as the map is sorted by descending height. It is the one
    // line that may have changed, and only by the full stop.
    lines.rbegin()->second += u'.';
    EXPECT_EQ(shown_lines(session), lines);
  }
}

// No appearance, and nothing in the document that could show these letters.
TEST(FreeText, ThatOnlyHasItsTextKeepsItAndGetsFontsOfTheDocument) {
  // "Contents" is UTF-16 with a byte order mark, in Latin, Cyrillic and Hebrew letters. The
  // expected text below is the same with the exclamation mark added.
  NoteSession session(0,
                      "<</Subtype/FreeText/Rect[50 400 350 440]/DA(/Helv 12 Tf 0 g)"
                      "/Contents<FEFF017B006100C4002004340430002005D005D1>>>");
  session.host.Draw(0, 1);
  session.host.Click(0, {200, 410});
  session.host.Press(pdf::key::kEnd, pdf::kCtrlKey);
  session.host.Type(u"!");
  session.host.Commit();
  EXPECT_EQ(session.Contents(), u"\u017Ba\u00C4 \u0434\u0430 \u05D0\u05D1!");
  const CJXQPDF_Stream* const shown = session.Entries().GetDictFor("AP")->GetStreamFor("N");
  for (const auto& [name, font] : *shown->GetDict()->GetDictFor("Resources")->GetDictFor("Font")) {
    // An entry of the font resources can be a reference or the dictionary itself. References are
    // looked up in the note's own document, so a font that is not part of it would be noticed.
    const CJXQPDF_Reference* const reference = font->AsReference();
    const CJXQPDF_Object* const target =
        reference ? session.document->GetIndirectObject(reference->GetRefObjNum()) : font.get();
    EXPECT_EQ(target->GetDict()->GetStringFor("Type"), "Font") << name;
  }
}

TEST(FreeText, WithoutAnAppearanceKeepsItsLines) {
  // The underline and the strike-out exist only in "RC", since there is no appearance to read them
  // from. They have to survive the first edit.
  NoteSession session(0,
                      "<</Subtype/FreeText/Rect[50 400 350 440]/DA(/Helv 12 Tf 0 g)/C[1 1 0]"
                      "/Contents(one two ten)/RC(<body><p>one <u>two</u> <s>ten</s></p></body>)>>");
  session.host.Click(0, {200, 410});
  session.host.Press(pdf::key::kEnd, pdf::kCtrlKey);
  session.host.Type(u"!");
  session.host.Commit();
  session.ShownText();
  // Counts filled paths less than 2 high. The yellow ground from "C" is a filled path too, but as
  // high as the note, so it is not counted.
  const int lines =
      static_cast<int>(std::ranges::count_if(session.form->GetObjects(), [](const auto& object) {
        return object->AsPath() && object->AsPath()->IsFilled() && object->GetPaintedBox().Height() < 2;
      }));
  EXPECT_EQ(lines, 2);
}

// The box of a line ends below the accents of its capitals.
TEST(FreeText, OnTheBarePageHasRoomForItsAccents) {
  NoteSession session;
  session.Write(kTypewriter, {100, 500}, u"Zak");
  const CJXQ_FloatRect plain = AnnotGetInnerRect(*session.Last()->GetPDFAnnot());
  session.Write(kTypewriter, {100, 300}, u"\u017Bak");
  const CJXQ_FloatRect accent = session.ShownText().at(0)->GetPaintedBox();
  // The accent has to lie within the outer "Rect" while the inner box keeps the height of a line
  // without accents. So the room comes from the margin between the two.
  EXPECT_TRUE(session.Last()->GetRect().ContainsRect(accent));
  EXPECT_NEAR(AnnotGetInnerRect(*session.Last()->GetPDFAnnot()).Height(), plain.Height(), 0.01);
}

TEST(FreeText, OnTheBarePageGoesOnWrappingWhereItsLinesEnded) {
  // The stored look breaks the sentence after "that", whereas "Contents" has no break there. The
  // editor has to see this as one wrapped paragraph.
  NoteSession session(
      0,
      "<</Subtype/FreeText/IT/FreeTextTypewriter/Rect[50 100 150 140]/DA(/Helv 10 Tf 0 g)"
      "/Contents(Some words that take two lines)/AP<</N 4 0 R>>>>",
      {StoredLook(40, "BT /F 10 Tf 4 28 Td (Some words that) Tj 0 -12 Td (take two lines) Tj ET")});
  session.host.Click(0, {70, 132});
  session.host.Press(pdf::key::kEnd, pdf::kCtrlKey);
  session.host.Type(u"!");
  session.host.Commit();
  EXPECT_EQ(session.Contents(), u"Some words that take two lines!");
  // The right edge stays at 150. Were the wrapping width lost, the sentence would run on in one
  // line and widen the box.
  EXPECT_LE(session.Last()->GetRect().right, 151);
}

TEST(FreeText, LockedNotesAreLeftAlone) {
  // In PDF these are the flags ReadOnly (64), Locked (128), LockedContents (512) and Hidden (2).
  // Each alone must keep a click and typing from changing the text.
  for (const char* flags : {"/F 64", "/F 128", "/F 512", "/F 2"}) {
    NoteSession session(
        0, std::string("<</Subtype/FreeText/Rect[50 100 150 140]/Contents(Old words)") + flags + ">>");
    session.host.Click(0, {70, 132});
    session.host.Type(u"!");
    EXPECT_EQ(session.Contents(), u"Old words") << flags;
  }
}

// Three notes one above the other, 100 apart. The third is locked by flag 128 and must stay out of
// whatever is done to all.
constexpr const char* kThreeNotes =
    "<</Subtype/FreeText/Rect[50 100 150 140]/DA(/Helv 10 Tf 0 g)/Contents(First)>>"
    "<</Subtype/FreeText/Rect[50 200 150 240]/DA(/Helv 10 Tf 0 g)/Contents(Second)>>"
    "<</Subtype/FreeText/F 128/Rect[50 300 150 340]/DA(/Helv 10 Tf 0 g)/Contents(Locked)>>";

TEST(FreeText, AllNotesOfAPageAreSelectedAlsoThoseThatNobodyHasPressed) {
  NoteSession session(0, kThreeNotes);
  session.host.ChooseNoteTool(kTextBox);
  // Selects the first note without opening it, so that Ctrl+A afterwards means notes and not the
  // letters in one of them.
  session.host.Click(0, {70, 132}, pdf::kCtrlKey);
  session.host.Press('A', pdf::kCtrlKey);
  // Kept as pointers, in order. After undoing, the same annotations have to be in the same places
  // of the list.
  const std::vector<pdf::AnnotPtr> before = session.view().GetAnnotList()->GetAnnots();
  session.host.Press(pdf::key::kDelete);
  ASSERT_EQ(session.view().GetAnnots().size(), 1);
  EXPECT_EQ(session.Contents(), u"Locked");
  session.UndoAll();
  EXPECT_EQ(session.view().GetAnnotList()->GetAnnots(), before) << "in another order they would cover others";
}

// As an application asks that only has the handlers.
TEST(FreeText, HandlersServeNotesThatNobodyHasPressed) {
  using Handler = IPDFSDK_AnnotHandler;
  NoteSession session(0, kThreeNotes);
  CPDFSDK_AnnotHandlerMgr& handlers = session.host.GetEnvironment().GetAnnotHandlerMgr();
  CPDFSDK_ViewPage& view = session.view();
  CPDFSDK_Annot& first = *view.GetAnnots()[0];
  CJXQ_FloatRect rect;
  EXPECT_TRUE(handlers.Forward(&Handler::GetEditorRect, view, first, rect));
  EXPECT_TRUE(rect.ContainsPoint(100, 120));
  std::u16string html;
  EXPECT_TRUE(handlers.Forward(&Handler::GetRichText, view, first, html));
  // The rich text is HTML, so it is read back into runs instead of being compared as a string.
  EXPECT_EQ(CJXQPDF_HtmlPasteReader(html).ReadRuns().at(0).text, u"First");

  CPDFSDK_Annot& second = *view.GetAnnots()[1];
  // kWholeText applies the size to the entire note without a selection, which matters as nobody
  // has opened this one.
  const CJXQPDF_SectionTextFormat larger{.mask = pdf::text_format::kFontSize | pdf::text_format::kWholeText,
                                         .font_size = 20};
  // This call sets the format: the size of 20 comes back from FreeTextQueryB further down. The
  // first note must get no "RC" from it.
  EXPECT_TRUE(handlers.Forward(&Handler::FreeTextQueryA, view, &second, larger));
  EXPECT_EQ(first.GetAnnotDict()->GetUnicodeTextFor("RC"), u"");
  // From here on the keys pressed through the host reach the second note, though it was never
  // clicked.
  EXPECT_TRUE(handlers.Forward(&Handler::FreeTextAnnotOpA, view, second));
  session.host.Press(pdf::key::kHome);
  for (int i = 0; i < 3; ++i) session.host.Press(pdf::key::kRight, pdf::kShiftKey);
  int start = -1, end = -1;
  // With -1 in both, the call leaves the selection as it is and fills the variables: after Home
  // and three steps to the right with Shift, 0 and 3.
  EXPECT_TRUE(handlers.Forward(&Handler::SetTextSelection, second, start, end));
  EXPECT_EQ(std::pair(start, end), std::pair(0, 3));
  CJXQPDF_SectionTextFormat found{.mask = pdf::text_format::kFontSize};
  EXPECT_TRUE(handlers.Forward(&Handler::FreeTextQueryB, view, &second, found));
  EXPECT_EQ(found.font_size, 20);
  session.host.Type(u"X");
  // The typed letter replaces the three selected ones: "Second" without "Sec" is "ond".
  EXPECT_EQ(second.GetAnnotDict()->GetUnicodeTextFor("Contents"), u"Xond");
  const CJXQ_FloatRect box{60, 220, 180, 260};
  EXPECT_TRUE(handlers.Forward(&Handler::InvalidateEditors, view, &second, box));
  // The box handed over is the inner one, which is why it is compared with the inner rectangle and
  // not with "Rect".
  EXPECT_EQ(AnnotGetInnerRect(*second.GetPDFAnnot()), box);
  EXPECT_TRUE(view.GetSDKDocument().PageViewRouteEditTarget(view)) << "something is being edited";
}

TEST(FreeText, LooksAsTheApplicationHasChangedIt) {
  // The application may change the entries while the note is closed or while its editor is open.
  // An open editor has to drop its former text, or the next key would bring "Zebu" back.
  for (const bool is_typed_into : {false, true}) {
    SCOPED_TRACE(is_typed_into);
    NoteSession session;
    session.Write(kTextBox, {100, 500}, u"Zebu");
    session.host.ChooseNoteTool(0);
    if (is_typed_into) session.host.Click(0, session.ShownText().at(0)->GetPaintedBox().Center());
    CJXQPDF_Array& color = *session.Entries().SetFor("C", NewPdfArray());
    for (const float component : {1.f, 0.f, 0.f}) color.AddNumber(component);
    session.Entries().SetUnicodeTextFor("Contents", u"Gnu");
    // Checks the number of letters and looks for a filled red path. The stored colour has red in
    // its lowest byte, so 0x0000FF means red here.
    const auto expect_letters_on_red = [&](size_t letters) {
      size_t shown = 0;
      for (const CJXQPDF_TextObject* const text : session.ShownText()) shown += text->CountChars();
      EXPECT_EQ(shown, letters);
      EXPECT_TRUE(std::ranges::any_of(session.form->GetObjects(), [](const auto& object) {
        return object->AsPath() && object->AsPath()->IsFilled() &&
               (object->color_state->fill_value & 0xFFFFFF) == 0x0000FF;
      }));
    };
    EXPECT_TRUE(session.ShowChanges());
    expect_letters_on_red(3);
    // In the other round the editor has been open since before the change and simply goes on,
    // which is the harder case.
    if (!is_typed_into) session.host.Click(0, session.ShownText().at(0)->GetPaintedBox().Center());
    session.host.Press(pdf::key::kEnd);
    session.host.Type(u"!");
    session.host.Commit();
    EXPECT_EQ(session.Contents(), u"Gnu!");
    // Three letters of "Gnu" and the exclamation mark, still on red: neither the new text nor the
    // new ground may be lost by typing.
    expect_letters_on_red(4);
  }
}

// The box of typed text closes tightly around it, as do those of other programs, whose fonts may be narrower.
TEST(FreeText, KeepsItsWordsWhenTheApplicationHasChangedIt) {
  const std::string entries = "/DA(/Helv 10 Tf 0 g)/BS<</W 0>>/Contents(Please look here)";
  const std::u16string short_words = u"Please look here";
  // Tool 0 stands for a note that comes with the file; the others are written by the test itself.
  // The foreign box is only 70 by 14, about the size of its words.
  const struct {
    int tool;
    std::u16string words;
    std::string annotation;
  } cases[] = {{kTypewriter, short_words, ""},
               {kTextBox, u"Please look here once more, and then at all the others, too", ""},
               {kTextBox, u"2\n\u4E2D", ""},  // taller, from another font
               {0, short_words, "<</Subtype/FreeText/Rect[50 100 120 114]" + entries + ">>"}};
  for (const auto& [tool, words, annotation] : cases) {
    SCOPED_TRACE(annotation + Utf16ToUtf8String(words));
    NoteSession session(0, annotation);
    const auto line_distances = [&] {
      std::set<int> distances;
      for (const CJXQPDF_TextObject* const text : session.ShownText())
        distances.insert(int(session.ShownText()[0]->GetPosition().y - text->GetPosition().y + 0.5f));
      return distances;
    };
    const auto expect_all_words = [&] {
      EXPECT_TRUE(session.ShowChanges());
      CJXQ_FloatRect room = session.Last()->GetRect();
      // One point of tolerance on each side, because the painted box of a glyph can reach slightly
      // beyond the place it was given.
      room.Inflate(1, 1);
      size_t letters = 0;
      for (const CJXQPDF_TextObject* const text : session.ShownText()) {
        letters += text->CountChars();
        EXPECT_TRUE(room.ContainsRect(text->GetPaintedBox()));
      }
      // Line feeds are not painted, so they are left out. The check fails both when words are cut
      // off and when some appear twice.
      EXPECT_EQ(letters, std::ranges::count_if(words, [](char16_t c) { return c != u'\n'; }));
    };
    if (tool) session.Write(tool, {100, 500}, words);
    const std::set<int> typed = line_distances();
    // The opacity does not affect the layout, so whatever moves afterwards was moved by drawing
    // the appearance anew.
    session.Entries().SetNumberFor("CA", 0.5f);
    expect_all_words();
    // Skipped for the foreign note, which has no lines typed here to compare with, and for the
    // text ending in a letter from another font, whose line may be of another height.
    if (tool && words.back() < 0x80) {
      EXPECT_EQ(line_distances(), typed);
    }
    // A wider border takes room from the text. The words still have to fit, so the note must cope
    // with less space inside.
    AnnotSetBorderWidth(*session.Last()->GetPDFAnnot(), 1.5f);
    expect_all_words();
  }
}

// "DA" names the font by a key that the typed text's appearance no longer has.
TEST(FreeText, KeepsItsFontWhenTheApplicationHasChangedIt) {
  const std::string content = "BT /F 10 Tf 0 g 4 28 Td (Old words) Tj ET";
  // The font's name is written with # escapes for its UTF-8 bytes; the expected value further down
  // is the same name as characters.
  NoteSession session(0,
                      "<</Subtype/FreeText/Rect[50 100 150 140]/DA(/F 10 Tf 0 g)/Contents(Old words)"
                      "/AP<</N 4 0 R>>>>",
                      {"<</Subtype/Form/BBox[0 0 100 40]/Resources<</Font<</F<</Type/Font/Subtype/Type1"
                       "/BaseFont/#E5#AE#8B#E4#BD#93/Encoding/WinAnsiEncoding>>>>>>/Length " +
                       std::to_string(content.size()) + ">>stream\n" + content + "\nendstream"});
  session.host.Click(0, {70, 132});
  session.host.Press(pdf::key::kEnd);
  session.host.Type(u"!");
  session.host.Commit();
  // Twice, because the second refresh starts from the appearance that the first one made, and the
  // font could be lost at either step.
  for (int i = 0; i < 2; ++i) {
    session.Entries().SetNumberFor("CA", 0.5f);
    EXPECT_TRUE(session.ShowChanges());
    for (const CJXQPDF_TextObject* const text : session.ShownText())
      EXPECT_EQ(text->GetFont()->GetBaseFont(), "\u5B8B\u4F53");
  }
}

TEST(FreeText, KeepsItsAlignmentAndStylesWhenTheApplicationHasChangedIt) {
  NoteSession session;
  session.Begin(kTextBox, {100, 500}, u"left\n\u0644\u0627");
  // Sets only the paragraph with the caret, the second. The first stays left, so the two starts
  // lie far apart.
  session.host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 2});
  session.host.Commit();
  session.Reopen();  // from now on, lam and alef are one glyph
  session.host.Click(0, session.ShownText().at(0)->GetPaintedBox().Center());
  session.host.Type(u"!");
  session.host.Commit();
  // The smallest and the largest start of all text objects. There has to be at least one, as the
  // minimum of an empty vector is undefined.
  const auto places = [&] {
    std::vector<float> found;
    for (const CJXQPDF_TextObject* const text : session.ShownText()) found.push_back(text->GetPosition().x);
    return std::pair(std::ranges::min(found), std::ranges::max(found));
  };
  const auto [left, right] = places();
  // Makes sure that the two alignments really differ at this point; otherwise the checks after the
  // refresh would say nothing.
  EXPECT_GT(right, left + 80);
  session.Entries().SetNumberFor("CA", 0.5f);
  EXPECT_TRUE(session.ShowChanges());
  EXPECT_NEAR(places().first, left, 2);
  EXPECT_NEAR(places().second, right, 8);
  EXPECT_TRUE(session.Entries().KeyExist("RC")) << "which says the same as Contents";
}

// Those of many other programs do not hang behind their labels.
TEST(FreeText, HasItsItemsAsBeforeWhenTheApplicationHasChangedIt) {
  const std::string foreign =
      "<</Subtype/FreeText/Rect[50 100 150 160]/DA(/Helv 10 Tf 0 g)/BS<</W 0>>/AP<</N 4 0 R>>"
      "/Contents(1. Gloves and a lamp for us\\r2. Gloves and a lamp for us)>>";
  // The wrapped "for us" starts at the same x as the label above it. A refresh must keep it there
  // rather than indent it.
  const std::string shown =
      "BT /F 10 Tf 0 50 Td (1. Gloves and a lamp) Tj 0 -12 Td (for us) Tj 0 -12 Td (2. Gloves and a lamp) Tj "
      "0 -12 Td (for us) Tj ET";
  const struct {
    const char* what;
    std::u16string typed;
    bool is_list_chosen, hangs;
  } cases[] = {
      {"typed labels", u"1. Gloves and a lamp for us all\n2. Gloves and a lamp for us all", false, true},
      {"made a list later", u"Gloves and a lamp for us all\nGloves and a lamp for us all", true, true},
      {"of another program", u"", false, false}};
  for (const auto& [what, typed, is_list_chosen, hangs] : cases) {
    SCOPED_TRACE(what);
    // An empty typed text selects the foreign note. The stored look is added in every case, but
    // only that note refers to it.
    NoteSession session(0, typed.empty() ? foreign : "", {StoredLook(60, shown)});
    if (!typed.empty()) session.Begin(kTextBox, {100, 500}, typed);
    if (is_list_chosen) {
      session.host.Press('A', pdf::kCtrlKey);
      ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kListKind, .list_kind = 13}));
    }
    session.host.Commit();
    // In between, no line wraps.
    for (const float wider : hangs ? std::vector{0.0f, 100.0f, -100.0f} : std::vector{0.0f}) {
      // The widths change step by step: unchanged, 100 wider, then 100 narrower, which is the
      // first width again. The hanging indent must survive the step in between, although nothing
      // wraps there.
      CJXQ_FloatRect rect = session.Last()->GetRect();
      rect.right += wider;
      session.Entries().SetRectFor("Rect", rect);
      session.Entries().SetNumberFor("CA", 0.5f);
      EXPECT_TRUE(session.ShowChanges());
      if (wider > 0) continue;
      std::map<int, float, std::greater<>> starts;  // of lines, by their height
      // try_emplace keeps the first object of each line. That is the label where a line has one,
      // so the start of the line is what gets compared.
      for (const CJXQPDF_TextObject* const text : session.ShownText())
        starts.try_emplace(static_cast<int>(text->GetPosition().y), text->GetPosition().x);
      ASSERT_EQ(starts.size(), 4);
      // Of the four lines, the second and the last are the wrapped parts of the two items. They
      // must start at the same x.
      EXPECT_NEAR(std::next(starts.begin())->second, starts.rbegin()->second, 0.1);
      // Wrapped parts start more than 5 to the right of the label if items hang, and level with it
      // if they do not.
      EXPECT_EQ(starts.rbegin()->second > starts.begin()->second + 5, hangs);
    }
  }
}

TEST(FreeText, StaysAsSomebodyHasAlignedIt) {
  // Two ways in which a file can say that its text is centred. A chosen alignment must win over
  // either, and undoing must let the file's own count again.
  for (const std::string centred : {"/Q 1", "/DS(font:Helvetica 10pt;text-align:center)"}) {
    for (const bool is_undone : {false, true}) {
      SCOPED_TRACE(centred + (is_undone ? ", undone" : ""));
      NoteSession session(
          0,
          "<</Subtype/FreeText/Rect[50 100 150 140]/DA(/Helv 10 Tf 0 g)/Contents(Old words)/AP<</N 4 0 R>>" +
              centred + ">>",
          {StoredLook(40, "BT /F 10 Tf 0 g 28 28 Td (Old words) Tj ET")});
      const auto style = session.Entries().GetStringFor("DS");
      session.host.Click(0, {100, 132});
      session.host.Type(u"!");
      ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 2}));
      // Takes back the alignment alone. The exclamation mark typed before it stays, so both rounds
      // measure the same words.
      if (is_undone) session.host.Undo();
      if (is_undone && !style.IsEmpty()) {
        EXPECT_EQ(session.Entries().GetStringFor("DS"), style);
      }
      session.host.Commit();
      session.Entries().SetNumberFor("CA", 0.5f);
      EXPECT_TRUE(session.ShowChanges());
      // "Old words!" is about 48 wide at size 10 in Helvetica. Centred in the box from 50 to 150
      // it ends at 100 + 24 = 124; set right it ends at 147, a little before the edge.
      EXPECT_NEAR(session.ShownText().back()->GetPaintedBox().right, is_undone ? 124 : 147, 3);
    }
  }
}

// By its entries alone, its words would be red on red.
TEST(FreeText, KeepsTheLookOfItsFileUntilMoreThanItsPlaceHasChanged) {
  // The look is object 4 and the annotation object 5, so the page refers to the annotation instead
  // of containing it.
  NoteSession session(0, "5 0 R",
                      {StoredLook(40, "BT /F 10 Tf 1 0 0 rg 4 28 Td (Red words) Tj ET"),
                       "<</Subtype/FreeText/Rect[50 100 150 140]/C[1 0 0]/DA(/Helv 10 Tf 1 0 0 rg)"
                       "/Contents(Red words)/AP<</N 4 0 R>>>>"});
  const CJXQPDF_Stream* const first = AnnotGetAppearanceStream(session.Entries());
  // Refreshes first and then tells whether the stream is still the one from the file, by its
  // address.
  const auto shows_first = [&] {
    EXPECT_TRUE(session.ShowChanges());
    return AnnotGetAppearanceStream(session.Entries()) == first;
  };
  // Moving changes the place but not the size, so the stored look still fits and has to be kept as
  // it is.
  AnnotMoveBy(*session.Last()->GetPDFAnnot(), {30.1f, -8.2f});
  EXPECT_TRUE(shows_first());
  for (const float right : {150.0f, 160.0f}) {
    session.Entries().SetRectFor("Rect", {50, right, 100, 160});
    EXPECT_FALSE(shows_first());
    const size_t texts = session.ShownText().size();
    EXPECT_EQ(session.form->GetObjects().size(), texts);  // still without a ground
  }
}

// As an application's own undo does.
TEST(FreeText, LooksAsInItsFileAgainOnceItsChangesAreTakenBack) {
  // The border is object 6, outside the annotation's dictionary. A change to it alters no entry of
  // the annotation itself.
  NoteSession session(0, "5 0 R",
                      {StoredLook(40, "BT /F 10 Tf 1 0 0 rg 4 28 Td (Red words) Tj ET"),
                       "<</Subtype/FreeText/Rect[50 100 150 140]/C[1 0 0]/DA(/Helv 10 Tf 1 0 0 rg)/BS 6 0 R"
                       "/Contents(Red words)/AP<</N 4 0 R>>>>",
                       "<</W 1>>"});
  const CJXQPDF_Stream* const first = AnnotGetAppearanceStream(session.Entries());
  // Counts what the refreshed appearance has besides text, that is, grounds and borders.
  const auto shown_paths = [&] {
    EXPECT_TRUE(session.ShowChanges());
    const size_t texts = session.ShownText().size();
    return session.form->GetObjects().size() - texts;
  };
  const auto set_green = [&](bool green) {
    // Green makes the colour 1 1 0, which is yellow; without it the colour is red again. The
    // component is then written as 0.0 where the file had 0, so values have to be compared and not
    // spellings.
    session.Entries().GetArrayFor("C")->GetObjectAt(1)->SetString(green ? "1" : "0.0");  // a real now
  };
  set_green(true);
  EXPECT_GT(shown_paths(), 0);
  // With the colour as before but other words, the note needs a new appearance, yet still none of
  // the ground that the file's own look lacked.
  session.Entries().SetUnicodeTextFor("Contents", u"Other words");
  set_green(false);
  EXPECT_EQ(shown_paths(), 0) << "the file has no ground";
  session.Entries().SetUnicodeTextFor("Contents", u"Red words");
  EXPECT_EQ(shown_paths(), 0);
  // Once every entry has its old value the file's own stream returns, not a copy drawn to resemble
  // it.
  EXPECT_EQ(AnnotGetAppearanceStream(session.Entries()), first);
  session.Entries().GetDictFor("BS")->SetIntegerFor("W", 3);
  // The width of 3 is written into the separate border object, and the refresh has to notice it
  // there. A border may appear, but no filled path.
  EXPECT_GT(shown_paths(), 0) << "the border is an object of its own";
  EXPECT_TRUE(std::ranges::none_of(session.form->GetObjects(), [](const auto& object) {
    return object->AsPath() && object->AsPath()->IsFilled();
  })) << "with a ground, its words would be red on red";
}

// Some programs draw a wide border over the text.
TEST(FreeText, ShowsAllLettersBesideItsBorderOnceSomebodyTypes) {
  const std::string border = "0 0 1 RG 8 w 4 4 92 32 re S ";
  // The distances left and top are measured from the box's edges to the letters. With stays, the
  // letters already clear the border, or there is none, and they must not move.
  struct Case {
    std::string entries, look;
    int height;
    float left, top;  // of the text
    bool stays;
  };
  for (const auto& [entries, look, height, left, top, stays] :
       {Case{"", border, 40, 2, 14, false},
        {"", border, 40, 12, 4, false},
        {"", border, 14, 2, 3, false},  // no room between the borders
        {"/IT/FreeTextCallout", border, 40, 2, 14, false},
        {"/RD[4 4 4 4]", border, 40, 6, 6, false},
        {"/RD[8 8 8 8]", border, 40, 9, 9, true},
        {"", "", 40, 2, 4, true}}) {
    SCOPED_TRACE(entries + look + std::to_string(height) + ' ' + std::to_string(left));
    const float edge = 100 + static_cast<float>(height);
    // The baseline is put 8 below the wanted top of the letters. For height 40 and top 14 that
    // gives 140 - 108 - 14 = 18 in the look's coordinates.
    const std::string start = std::to_string(left) + ' ' + std::to_string(edge - 108 - top);
    NoteSession session(0,
                        "<</Subtype/FreeText/Rect[50 100 150 " + std::to_string(height + 100) +
                            "]/DA(/Helv 10 Tf 0 0 1 rg)/BS<</W 8>>/Contents(Old words)/AP<</N 4 0 R>>" +
                            entries + ">>",
                        {StoredLook(height, look + "BT /F 10 Tf 0 g " + start + " Td (Old words) Tj ET")});
    session.host.Click(0, {110, edge - static_cast<float>(height) / 2});
    session.host.Press(pdf::key::kEnd, pdf::kCtrlKey);
    session.host.Type(u"!");
    EXPECT_EQ(session.Contents(), u"Old words!");
    const CJXQ_FloatRect letters = session.ShownText()[0]->GetPaintedBox();
    // The border's 8 and 2 more. For left 12 and top 4 the letters keep their 12 but go down to
    // 10, so each direction is corrected on its own.
    const float least = stays ? 0 : 10;
    EXPECT_NEAR(letters.left, 50 + std::max(left, least), 1);
    EXPECT_NEAR(letters.top, edge - std::max(top, least), 3);
  }
}

TEST(FreeText, KeepsTheLineThatItsBoxFits) {
  // At size 22 in Helvetica "Old words" is about 99 wide and the box is 100. With the slightest
  // margin on both sides the second word would go to a new line.
  NoteSession session(0,
                      "<</Subtype/FreeText/Rect[50 100 150 125]/DA(/Helv 22 Tf 0 0 1 rg)/Contents(Old words)"
                      "/AP<</N 4 0 R>>>>",
                      {StoredLook(25, "0 0 1 RG .5 .5 99 24 re S BT /F 22 Tf 0 g 0 7 Td (Old words) Tj ET")});
  session.host.Click(0, {100, 112});
  session.host.Press('A', pdf::kCtrlKey);
  ASSERT_TRUE(session.host.SetTextFormat({.mask = pdf::text_format::kColor, .color = 0xFF0000}));
  session.host.Commit();
  const auto texts = session.ShownText();
  ASSERT_FALSE(texts.empty());
  // The value f is the height of the baseline. If first and last object share it, the words still
  // stand on one line.
  EXPECT_EQ(texts.front()->GetTextMatrix().f, texts.back()->GetTextMatrix().f);
}

TEST(FreeText, KeepsTheLinesForWhichItsBoxHasNoRoom) {
  // The look shows only the first three words, while "Contents" has the whole sentence. An editor
  // that trusted the look alone would drop the rest on the first key.
  NoteSession session(0,
                      "<</Subtype/FreeText/Rect[50 102 150 120]/DA(/Helv 12 Tf 0 g)"
                      "/Contents(Leave the parcel with Mr. Novak)/AP<</N 4 0 R>>>>",
                      {StoredLook(20, "BT /F 12 Tf 0 g 2 7 Td (Leave the parcel) Tj ET")});
  session.host.Click(0, {70, 110});
  session.host.Press(pdf::key::kHome);
  session.host.Type(u"!");
  session.host.Commit();
  EXPECT_EQ(session.Contents(), u"!Leave the parcel with Mr. Novak");
}

TEST(FreeText, DisappearsWithItsLastCharacterUntilThatComesBack) {
  for (const int tool : {kTextBox, kCallout, kTypewriter}) {
    SCOPED_TRACE(tool);
    NoteSession session;
    session.Write(tool, {50, 300}, u"ab");
    // Clicked twice to get into the text; after that, End and two backspaces remove both letters.
    session.host.Click(0, session.ShownText()[0]->GetPaintedBox().Center(), 0, /*times=*/2);
    session.host.Press(pdf::key::kEnd);
    session.host.Press(pdf::key::kBackSpace);
    session.host.Press(pdf::key::kBackSpace);
    session.host.Commit();
    EXPECT_FALSE(session.Last());
    for (int i = 0; i < 2; ++i) {
      // A single step brings back the note together with its last letter: "a", not "ab" and not an
      // empty note. Going back and forth twice shows that this step can be repeated.
      session.host.Undo();
      ASSERT_TRUE(session.Last());
      EXPECT_EQ(session.Contents(), u"a");
      session.host.Redo();
      session.host.Commit();
      EXPECT_FALSE(session.Last());
    }
  }
}

TEST(FreeText, IsNotLeftBehindWithoutText) {
  NoteSession session;
  session.host.ChooseNoteTool(kTypewriter);
  // The click makes a note without text, which has to go again when it is left.
  session.host.Click(0, {50, 500});
  session.host.Commit();
  EXPECT_TRUE(session.view().GetAnnots().empty());
}

// One without text goes when it is left, also after it was done again.
TEST(FreeText, ThatIsDoneAgainWaitsForText) {
  for (const int tool : {kTextBox, kCallout}) {
    SCOPED_TRACE(tool);
    NoteSession session;
    session.host.ChooseNoteTool(tool);
    session.host.Click(0, {50, 500});
    session.host.Undo();
    EXPECT_FALSE(session.Last());
    session.host.Redo();
    // The note came back empty by Redo(), and leaving it removes it just like a fresh one.
    session.host.Commit();
    EXPECT_FALSE(session.Last());
    session.host.Undo();
    session.host.Redo();
    // After another undo and redo the empty note has to be open for typing again, as these letters
    // need somewhere to go.
    session.host.Type(u"Zebu");
    session.host.Commit();
    ASSERT_TRUE(session.Last());
    EXPECT_EQ(session.Contents(), u"Zebu");
  }
}

TEST(FreeText, ComesBackAfterAClickThatMakesNothing) {
  for (const int tool : {kTextBox, kCallout}) {
    SCOPED_TRACE(tool);
    NoteSession session;
    session.Write(tool, {50, 500}, u"Zebu");
    session.UndoAll();
    // Such a click must not throw away what can be done again, or RedoAll() would find nothing.
    session.host.Click(0, {200, 200});  // with the tool, which is in hand again
    session.RedoAll();
    session.host.Commit();
    ASSERT_EQ(session.view().GetAnnots().size(), 1);
    EXPECT_EQ(session.Contents(), u"Zebu");
  }
}

TEST(Callout, HasItsLineWhereItIsDragged) {
  NoteSession session;
  session.Write(kCallout, {100, 500}, u"Here");
  // Tip, knee and end of the line. The tip is where the click was; the end lies on the left side
  // of the box at x 135, and the knee is 10 before it.
  ExpectNear(session.Numbers("CL"), {100, 500, 125, 460, 135, 460});
  const std::vector<float> first_rect = session.Numbers("Rect"), first_differences = session.Numbers("RD");

  // The tip goes to the other side of the box. Dropped inside it, it stays.
  session.host.Click(0, {180, 445});  // its frame
  session.host.Drag(0, {100, 500}, {300, 480});
  // The box spans 135 to 235. With the tip at 300 the line now ends on the right side at 235, with
  // its knee at 245.
  ExpectNear(session.Numbers("CL"), {300, 480, 245, 460, 235, 460});
  const std::vector<float> moved = session.Numbers("CL");
  session.host.Drag(0, {300, 480}, {180, 460});
  ExpectNear(session.Numbers("CL"), moved);

  // The line takes the box along.
  session.host.Drag(0, {270, 469}, {260, 409});
  // The drag started at (270, 469), which lies on the slanting part between (300, 480) and (245,
  // 460). It went by (-10, -60), and all three points have moved by just that.
  ExpectNear(session.Numbers("CL"), {290, 420, 235, 400, 225, 400});

  // Two steps for three drags: the one that was dropped inside the box changed nothing and so left
  // nothing to undo.
  for (int i = 0; i < 2; ++i) session.host.Undo();
  ExpectNear(session.Numbers("CL"), {100, 500, 125, 460, 135, 460});
  ExpectNear(session.Numbers("Rect"), first_rect);
  ExpectNear(session.Numbers("RD"), first_differences);
}

TEST(Callout, IsRepaintedWithItsLine) {
  NoteSession session;
  session.Write(kCallout, {100, 400}, u"Here");
  const CJXQ_PointF middle = AnnotGetInnerRect(*session.Last()->GetPDFAnnot()).Center();
  // Created before the events, so that it can follow what each of them has repainted. An empty
  // answer from FindStale() means that no part of the picture is out of date.
  test::RepaintedWindow window(session.host, 2.5f);
  const std::pair<const char*, std::function<void()>> events[] = {
      {"pressed", [&] { session.host.Click(0, middle); }},
      {"grows", [&] { session.host.Type(u" we meet, and there are the plums"); }},
      {"selected", [&] { session.host.Press(pdf::key::kEscape); }},
      {"left", [&] { session.host.Commit(); }}};
  for (const auto& [what, happen] : events) {
    happen();
    EXPECT_EQ(window.FindStale(), "") << what;
  }
}

TEST(Callout, StaysWholeUnderRandomDrags) {
  for (const int rotate : {0, 270}) {
    SCOPED_TRACE(rotate);
    NoteSession session(rotate);
    session.Write(kCallout, {100, 500}, u"Here");
    const std::vector<float> first_line = session.Numbers("CL"), first_rect = session.Numbers("Rect");
    // A fixed seed, so that a failure at some index can be reached again by running the test once
    // more.
    std::mt19937 random(7);
    const auto number = [&](float low, float high) {
      return std::uniform_real_distribution<float>(low, high)(random);
    };
    int undone = 0;
    for (int i = 0; i < 400; ++i) {
      const CJXQ_FloatRect rect = session.Last()->GetRect();
      // Up to 4 outside the rectangle as well, so that the frame is taken hold of and not just the
      // inside.
      const CJXQ_PointF from{number(rect.left - 4, rect.right + 4), number(rect.bottom - 4, rect.top + 4)};
      const std::vector<CJXQ_PointF> line = AnnotGetCalloutLine(*session.Last()->GetPDFAnnot());
      // Every third drag starts exactly at the tip or at the knee. Random points would rarely meet
      // them.
      session.host.Drag(0, i % 3 == 0 ? line[i % 2] : from, {number(0, 400), number(0, 600)});
      if (i % 7 == 0) undone += session.host.Undo();

      const CJXQ_FloatRect outer = session.Last()->GetRect(),
                           box = AnnotGetInnerRect(*session.Last()->GetPDFAnnot());
      // "Rect" has to enclose the inner box and every point of the line, since a viewer clips the
      // appearance to it.
      ASSERT_TRUE(outer.ContainsRect(box)) << i;
      for (const CJXQ_PointF point : AnnotGetCalloutLine(*session.Last()->GetPDFAnnot()))
        ASSERT_TRUE(outer.ContainsPoint(point.x, point.y)) << i;
      const CJXQ_PointF tip = AnnotGetCalloutLine(*session.Last()->GetPDFAnnot())[0];
      // The tip may touch the box's edge, with a tolerance of 1, but must not lie within it.
      ASSERT_FALSE(tip.x > box.left + 1 && tip.x < box.right - 1 && tip.y > box.bottom + 1 &&
                   tip.y < box.top - 1)
          << i;
    }
    // Undo is tried 58 times, for the indexes 0 to 399 that 7 divides. The limit makes sure that
    // many of the drags really changed something.
    EXPECT_GT(undone, 20);
    // Stops as soon as the line is the first one again. Going on would take back the writing of
    // the note itself, and then there would be no "Rect" to compare.
    while (session.Numbers("CL") != first_line && session.host.Undo()) {
    }
    ExpectNear(session.Numbers("Rect"), first_rect);
  }
}

TEST(FreeText, ShowsAFrameWhileItIsMarked) {
  std::string notes;
  for (const char* const rect : {"50 100 150 140", "50 200 150 240", "50 300 150 340"})
    notes += "<</Subtype/FreeText/Contents(a)/AP<</N 3 0 R>>/Rect[" + std::string(rect) + "]>>";
  NoteSession session(0, notes);
  const auto framed = [&] {  // the frames are blue, the notes yellow
    const CJXQ_DIBitmap picture = session.host.Draw(0, 2);
    std::vector<int> bottoms;
    for (const int bottom : {100, 200, 300}) {
      bool is_blue = false;
      // Looks at the five points below each note, along the column at x 100, in a picture of twice
      // the size. Rows are counted from the top, hence the subtraction from the height.
      for (int y = 2 * (bottom - 5); y < 2 * bottom; ++y) {
        const uint32_t pixel = picture.GetPixel(200, picture.height() - 1 - y);
        // Blue counts only when it exceeds red by more than 50, so neither the white page nor the
        // yellow ground qualifies.
        is_blue = is_blue || (pixel & 0xFF) > (pixel >> 16 & 0xFF) + 50;
      }
      if (is_blue) bottoms.push_back(bottom);
    }
    return bottoms;
  };
  EXPECT_EQ(framed(), std::vector<int>());
  session.host.ChooseNoteTool(kTextBox);
  session.host.ChooseNoteTool(0);
  // Clicking on another page and putting the tool away are both ways of leaving, and either has to
  // remove all frames at once.
  const std::function<void()> ways_to_leave[] = {[&] {
                                                   session.host.Click(1, {100, 100});
                                                 },
                                                 [&] { session.host.ChooseNoteTool(0); }};
  for (const auto& leave : ways_to_leave) {
    for (const float bottom : {100.0f, 200.0f}) session.host.Click(0, {60, bottom + 30}, pdf::kCtrlKey);
    session.view().OnMouseMove({300, 500}, 0);  // what is under the mouse has a frame, too
    // Exactly the two selected notes. The third, which was never pressed, must stay without a
    // frame.
    EXPECT_EQ(framed(), (std::vector{100, 200}));
    leave();
    EXPECT_EQ(framed(), std::vector<int>());
  }
}

TEST(FreeText, ShowsTheWordsThatAreSelectedBeforeAnythingIsTyped) {
  NoteSession session(
      0, "<</Subtype/FreeText/Rect[50 100 150 140]/DA(/Helv 10 Tf 0 g)/Contents(Old words)/AP<</N 3 0 R>>>>");
  const auto count_blue = [&] {
    const CJXQ_DIBitmap picture = session.host.Draw(0, 2);
    int count = 0;
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) {
        const uint32_t pixel = picture.GetPixel(x, y);
        // Counts strongly blue pixels, which are those of the letters: the blue above 150, red and
        // green below 60.
        count += (pixel & 0xFF) > 150 && (pixel >> 16 & 0xFF) < 60 && (pixel >> 8 & 0xFF) < 60;
      }
    }
    return count;
  };
  const int before = count_blue();
  ASSERT_GT(before, 50);
  session.host.Click(0, {85, 130});
  // The word "words" spans about x 72 to 99, so the point is on it. The first click goes to the
  // note and the double one selects the word.
  session.host.Click(0, {85, 130}, 0, /*times=*/2);
  // At least half of the blue must still be visible; a selection painted over the letters would
  // hide most of it.
  EXPECT_GT(count_blue(), before / 2);
}

TEST(FreeText, IsWrittenAfterPageTextWasEdited) {
  NoteSession session;
  session.host.ChooseTextTool();
  session.Write(kTypewriter, {100, 500}, u"Zebu");
  ASSERT_TRUE(session.Last());
  EXPECT_EQ(session.Contents(), u"Zebu");
}

TEST(FreeText, IsCopiedAndPasted) {
  for (const int tool : {kTextBox, kCallout, kTypewriter, kCallout + 90}) {
    SCOPED_TRACE(tool);
    // One number holds both the tool and the rotation: kCallout + 90 gives 90 / 90 * 90 = 90 here
    // and kCallout from the remainder. This works as long as the tools' values are below 90.
    NoteSession session(tool / 90 * 90);
    session.Write(tool % 90, {100, 500}, u"Zebu");
    const CJXQ_ByteString intent = AnnotGetIntent(*session.Last()->GetPDFAnnot());
    const CJXQ_FloatRect box = AnnotGetInnerRect(*session.Last()->GetPDFAnnot());
    std::vector<float> line = session.Numbers("CL");
    session.host.ChooseNoteTool(0);
    // On the frame and not in the text, so that copying takes the whole note and not selected
    // letters.
    session.host.Click(0, {box.left + 5, box.bottom - 4});
    session.host.Press('C', pdf::kCtrlKey);
    session.host.Click(0, {200, 200});  // where nothing is
    session.host.Press('V', pdf::kCtrlKey);
    session.host.Commit();
    ASSERT_EQ(session.view().GetAnnots().size(), 2);
    EXPECT_EQ(session.Contents(), u"Zebu");
    EXPECT_EQ(AnnotGetIntent(*session.Last()->GetPDFAnnot()), intent);
    const CJXQ_FloatRect pasted = AnnotGetInnerRect(*session.Last()->GetPDFAnnot());
    EXPECT_NEAR(pasted.left, 200, 2);
    // On a page turned by 90 the text begins at the lower left corner of the box in page
    // coordinates, so that corner is the one to reach the clicked point.
    EXPECT_NEAR(tool < 90 ? pasted.top : pasted.bottom, 200, 2);  // the corner where the text begins
    EXPECT_NEAR(pasted.Width(), box.Width(), 0.2);
    EXPECT_NEAR(pasted.Height(), box.Height(), 0.2);
    // The line holds x and y in turn. Even indexes move with the left side and odd ones with the
    // top; for notes without a line the vector is empty and so is the expected one.
    for (size_t i = 0; i < line.size(); ++i)
      line[i] += i % 2 == 0 ? pasted.left - box.left : pasted.top - box.top;
    ExpectNear(session.Numbers("CL"), line);
    ASSERT_EQ(session.ShownText().size(), 1);
    EXPECT_TRUE(pasted.ContainsPoint(session.ShownText()[0]->GetPaintedBox().Center().x,
                                     session.ShownText()[0]->GetPaintedBox().Center().y));
    // Pasting is one step, so a single undo removes the copy and leaves the first note.
    session.host.Undo();
    EXPECT_EQ(session.view().GetAnnots().size(), 1);
  }
}

TEST(FreeText, KeepsItsBoxInAnotherDocument) {
  NoteSession from(0,
                   "<</Subtype/FreeText/Rect[50 100 150 140]/DA(/Helv 10 Tf 0 g)/C[1 1 0]/BS<</W 3>>"
                   "/Contents(Boxed)>>");
  from.host.Click(0, {60, 96});  // its frame
  from.host.Press('C', pdf::kCtrlKey);
  NoteSession to;
  to.host.ChooseNoteTool(kTextBox);
  to.host.ChooseNoteTool(0);
  // The two sessions have separate hosts, so the clipboard is carried over by hand, with its
  // formats. Nothing else passes from one document to the other.
  to.host.clipboard = from.host.clipboard;
  to.host.clipboard_formats = from.host.clipboard_formats;
  to.host.Click(0, {200, 200});
  to.host.Press('V', pdf::kCtrlKey);
  to.host.Commit();
  ASSERT_TRUE(to.Last());
  EXPECT_EQ(to.Contents(), u"Boxed");
  // Border, colour and width must travel in the clipboard, as the second document has no note to
  // take them from.
  EXPECT_EQ(AnnotGetBorderWidth(*to.Last()->GetPDFAnnot()), 3);
  ExpectNear(to.Numbers("C"), {1, 1, 0});
  EXPECT_NEAR(to.Last()->GetRect().Width(), 100, 0.5);
}

TEST(FreeText, ThatIsMadeAtTheEdgeStaysOnThePage) {
  for (const int rotate : {0, 90, 180, 270}) {
    // One point close to each of the four edges. With every rotation, some of them leave no room
    // in the direction in which the text runs.
    for (const CJXQ_PointF at : {CJXQ_PointF{395, 300}, {5, 300}, {200, 5}, {200, 595}}) {
      SCOPED_TRACE(testing::Message() << at.x << "," << at.y << " turned " << rotate);
      NoteSession session(rotate);
      session.Write(kTextBox, at, u"Which zebu?");
      const CJXQ_FloatRect box = session.Last()->GetRect();
      EXPECT_TRUE(CJXQ_FloatRect::FromCorners(-1, -1, 401, 601).ContainsRect(box));
      // On a page turned by 90 or 270 the long side is vertical, so the longer one is taken. The
      // box has to be shifted inwards and not made narrower.
      EXPECT_GE(std::max(box.Width(), box.Height()), 129);
      EXPECT_EQ(session.ShownText().size(), 1) << "has a single line";
    }
  }
}

TEST(FreeText, ThatIsPastedAtTheEdgeStaysOnThePage) {
  NoteSession session;
  session.host.ChooseNoteTool(kTextBox);
  session.host.Drag(0, {100, 500}, {250, 400});
  session.host.Type(u"Zebu");
  // Leaves the text while the note stays selected, so the copy is one of the note with its box.
  session.host.Press(pdf::key::kEscape);
  session.host.Press('C', pdf::kCtrlKey);
  session.host.Click(0, {380, 20});
  session.host.Press('V', pdf::kCtrlKey);
  session.host.Commit();
  ASSERT_EQ(session.view().GetAnnots().size(), 2);
  const CJXQ_FloatRect pasted = session.Last()->GetRect();
  // A box of 150 by 100 starting at (380, 20) would reach x 530 and y -80. It is shifted to end at
  // the page's edges instead, with its size unchanged.
  EXPECT_NEAR(pasted.right, 400, 1);
  EXPECT_NEAR(pasted.bottom, 0, 1);
  EXPECT_NEAR(pasted.Width(), 150, 1);
}

TEST(Callout, KeepsItsLineWhereverItIsPasted) {
  struct Case {
    const char* what;
    int written_on;  // a page that is turned so far, and upright again afterwards
    CJXQ_PointF at;
  };
  const Case cases[] = {{"where there is room", 0, {200, 200}},
                        {"at the lower right corner", 0, {390, 10}},
                        {"at the left edge, where its tip has no room", 0, {5, 200}},
                        {"turned against the page", 90, {200, 200}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    NoteSession session(c.written_on);
    session.Write(kCallout, {100, 500}, u"Here");
    session.host.ChooseNoteTool(0);
    session.host.ClosePage(0);
    // Changed while the page is closed, so that the view opened next shows it upright while the
    // note still has the rotation it was written with.
    session.document->GetPage(0)->SetIntegerFor("Rotate", 0);
    session.view();
    const CJXQ_FloatRect box = AnnotGetInnerRect(*session.Last()->GetPDFAnnot());
    std::vector<float> line = session.Numbers("CL");
    session.host.Click(0, {box.left + 5, box.bottom - 4});  // its frame
    session.host.Press('C', pdf::kCtrlKey);
    session.host.Click(0, c.at);
    session.host.Press('V', pdf::kCtrlKey);
    session.host.Commit();
    ASSERT_EQ(session.view().GetAnnots().size(), 2);
    const CJXQ_FloatRect pasted = AnnotGetInnerRect(*session.Last()->GetPDFAnnot());
    // All points of the line must have moved by the same amount as the box, even where box and
    // line had to be shifted together to fit on the page.
    for (size_t i = 0; i < line.size(); ++i)
      line[i] += i % 2 == 0 ? pasted.left - box.left : pasted.bottom - box.bottom;
    ExpectNear(session.Numbers("CL"), line);
    EXPECT_EQ(session.Entries().GetIntegerFor("Rotate"), c.written_on);
    EXPECT_TRUE(CJXQ_FloatRect::FromCorners(-1, -1, 401, 601).ContainsRect(session.Last()->GetRect()));
  }
}

TEST(FreeText, ThatIsEmptiedAndBroughtBackKeepsItsDate) {
  NoteSession session(
      0, "<</Subtype/FreeText/Rect[50 100 150 140]/DA(/Helv 10 Tf 0 g)/Contents(Old words)/M(D:2020)>>");
  session.host.Click(0, {60, 132}, 0, /*times=*/2);
  session.host.Press('A', pdf::kCtrlKey);
  // Composed text replaces the selected words but is not confirmed. Leaving at this point leaves
  // the note without text, so it is removed.
  session.host.Compose(u"zh", 1);
  session.host.Commit();
  EXPECT_TRUE(session.view().GetAnnots().empty());
  session.UndoAll();
  ASSERT_EQ(session.view().GetAnnots().size(), 1);
  EXPECT_EQ(session.Contents(), u"Old words");
  // Bringing the note back is not a change of its own, so it must return with the date from the
  // file.
  EXPECT_EQ(session.Entries().GetStringFor("M"), "D:2020");
}

TEST(FreeText, WithoutTextDoesNotComeBackOnceDeleted) {
  NoteSession session;
  session.host.ChooseNoteTool(kTypewriter);
  session.host.Click(0, {100, 500});
  const CJXQ_FloatRect box = session.Last()->GetRect();
  session.host.Click(0, {box.left + 5, box.bottom - 4});  // its frame
  session.host.Press(pdf::key::kDelete);
  // Takes back every step of this session, the making of the note among them, so nothing may be
  // left when the editor is closed.
  session.UndoAll();
  session.host.Commit();
  EXPECT_TRUE(session.view().GetAnnots().empty());
}

// An empty text on the bare page has no extent of its own, and a new callout's frame is hit as easily as its
// text.
TEST(FreeText, WithoutTextGetsWhatIsTypedWhereverItsBoxWasClicked) {
  // Near the start of the text, below it, and in the lower right corner of the box: all three are
  // inside the note, though none need be on a line of text.
  for (const CJXQ_PointF at : {CJXQ_PointF{52, 130}, {56, 120}, {240, 104}}) {
    NoteSession session(
        0, "<</Subtype/FreeText/IT/FreeTextTypewriter/Rect[50 100 250 140]/DA(/Helv 12 Tf 0 g)>>");
    session.host.Click(0, at);
    session.host.Type(u"hello");
    session.host.Commit();
    EXPECT_EQ(session.Contents(), u"hello") << at.x;
  }
  NoteSession session;
  session.host.ChooseNoteTool(kCallout);
  session.host.Click(0, {100, 400});
  const CJXQ_FloatRect box = AnnotGetInnerRect(*session.Last()->GetPDFAnnot());
  // The middle of the lower edge, which belongs to the frame. As the new callout is empty, the
  // click must not take the typing away from it.
  session.host.Click(0, {box.Center().x, box.bottom});
  session.host.Type(u"hello");
  session.host.Commit();
  ASSERT_TRUE(session.Last());
  EXPECT_EQ(session.Contents(), u"hello");
}

// Such notes are frames, or cover something.
TEST(FreeText, ThatNeverHadTextStaysWithoutIt) {
  NoteSession session(0, "<</Subtype/FreeText/Rect[50 100 150 140]/C[1 1 0]/M(D:2020)>>");
  // Opening and leaving a note that came without text must not remove it, unlike one that was
  // emptied by the user.
  session.host.Click(0, {100, 120}, 0, /*times=*/2);
  session.host.Commit();
  ASSERT_TRUE(session.Last());
  session.host.Click(0, {100, 120}, 0, /*times=*/2);
  session.host.Type(u"a");
  session.host.Commit();
  EXPECT_EQ(session.Contents(), u"a");
  session.UndoAll();
  // Undoing makes the note empty again, but that is its original state, so it stays, with its
  // date.
  session.host.Commit();
  ASSERT_TRUE(session.Last());
  EXPECT_EQ(session.Entries().GetStringFor("M"), "D:2020");
}

// Whatever a user does in whatever order, all of it can be undone, and no editor outlives its note.
TEST(FreeText, SurvivesRandomEvents) {
  constexpr int kEvents = 400;
  for (const unsigned seed : test::RandomSeeds("RANDOM_NOTES", 6)) {
    // Ends after the first seed that fails, so the report is about one sequence of events.
    if (HasFailure()) break;
    SCOPED_TRACE(seed);
    NoteSession session(
        static_cast<int>(seed % 4 * 90),
        "<</Subtype/FreeText/Rect[50 100 150 140]/DA(/Helv 10 Tf 0 g)/Contents(Old words)/M(D:2020)"
        "/AP<</N 3 0 R>>>>");
    std::mt19937 random(seed);
    // Gives 0 to end - 1. The bound must be above zero, as it is the divisor.
    const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    const auto point = [&] {
      const auto& annots = session.view().GetAnnots();
      // One point in four is anywhere on the page, as are all points when there is no note. The
      // others lie on a note or up to 5 outside it, where most of the behaviour is.
      if (annots.empty() || below(4) == 0)
        return CJXQ_PointF{static_cast<float>(below(400)), static_cast<float>(below(600))};
      const CJXQ_FloatRect rect = annots[below(static_cast<int>(annots.size()))]->GetRect();
      return CJXQ_PointF{rect.left - 5 + static_cast<float>(below(static_cast<int>(rect.Width()) + 10)),
                         rect.bottom - 5 + static_cast<float>(below(static_cast<int>(rect.Height()) + 10))};
    };
    const bool closes_pages = seed % 2 == 1;  // which ends what can be undone there
    for (int i = 0; i < kEvents; ++i) {
      constexpr int kKeys[] = {pdf::key::kDelete, pdf::key::kBackSpace, pdf::key::kEscape, pdf::key::kLeft,
                               pdf::key::kHome,   pdf::key::kTab,       pdf::key::kEnter};
      switch (below(14)) {
        case 0:
          session.host.ChooseNoteTool(1 + below(3));
          break;
        case 1:
        case 2:
          session.host.Click(0, point(), below(8) == 0 ? pdf::kCtrlKey : 0, 1 + below(2));
          break;
        case 3:
        case 4:
          session.host.Drag(0, point(), point());
          break;
        case 5:
        case 6:
        case 7:
          session.host.Type(below(2) == 0 ? u"Zebu " : u"\u05D0\u05D1\n");
          break;
        case 8:
          session.host.Press(kKeys[below(std::size(kKeys))], below(3) == 0 ? pdf::kShiftKey : 0);
          break;
        case 9:
          // Up to seven steps, counted once at the start. Asking for more steps than there are is
          // part of the test.
          for (int steps = below(8); steps > 0; --steps) session.host.Undo();
          break;
        case 10:
          for (int steps = below(8); steps > 0; --steps) session.host.Redo();
          break;
        case 11:
          session.host.Commit();
          break;
        case 12:
          session.host.Compose(u"zh", 1);
          break;
        default:
          if (below(4) == 0 && closes_pages) session.host.ClosePage(0);
          if (below(4) == 0) session.host.Draw(0, 0.5f);
      }
    }
    session.host.Commit();
    session.UndoAll();
    // Where pages were closed, earlier changes can no longer be undone, so there is no known state
    // to compare with. Those seeds only show that nothing breaks on the way.
    if (closes_pages) continue;
    ASSERT_EQ(session.view().GetAnnots().size(), 1);
    EXPECT_EQ(session.Contents(), u"Old words");
    EXPECT_EQ(session.Entries().GetStringFor("M"), "D:2020");
    ExpectNear(session.Numbers("Rect"), {50, 100, 150, 140});
  }
}

TEST(FreeText, TakesItsRepliesAlongAndBringsThemBack) {
  // A callout and a plain note with the same inner box: 50 + 100 from "RD" is 150, the left side
  // of the second. So one click at (200, 396) meets the frame of either.
  for (const std::string kind :
       {"/IT/FreeTextCallout/Rect[50 400 250 440]/RD[100 0 0 0]/CL[50 400 140 420 150 420]",
        "/Rect[150 400 250 440]"}) {
    SCOPED_TRACE(kind);
    // Two replies, the second to the first, with a window, and a note of somebody else between them. The text
    // is object 4.
    NoteSession session(0,
                        "4 0 R 6 0 R 5 0 R<</Subtype/Square/Rect[0 0 9 9]/NM(b)>><</Subtype/Text/Rect[0 0 9 "
                        "9]/IRT 6 0 R/NM(c)>>",
                        {"<</Subtype/FreeText" + kind + "/Contents(Here)/DA(/Helv 10 Tf 0 g)>>",
                         "<</Subtype/Popup/Rect[0 0 9 9]/Open true/NM(d)>>",
                         "<</Subtype/Text/Rect[0 0 9 9]/IRT 4 0 R/NM(a)/Popup 5 0 R>>"});
    // Others may still name it.
    session.document->GetRoot()->SetReferenceFor("Named", session.document.get(), 4);
    // Writes the whole document and returns its bytes, so that the search below also finds what no
    // page refers to any more.
    const auto saved = [&] {
      CJXQ_MemoryStream file;
      EXPECT_TRUE(host::WriteDocument(*session.document, file));
      return std::string(base::AsText(file.GetBuffer()));
    };
    const auto names = [&] {
      std::string all;
      for (const auto& annot : session.view().GetAnnotList()->GetAnnots())
        all += annot->GetDict().GetStringFor("NM") + "|";
      return all;
    };
    const std::string before = names();
    // The note has no name, so the list starts with an empty one. Then follow the reply, its
    // window, the square and the reply to the reply.
    ASSERT_EQ(before, "|a|d|b|c|");
    session.host.Click(0, {200, 396});  // its frame
    session.host.Press(pdf::key::kDelete);
    // Deleting follows the replies down to the second level and takes the window along. The square
    // has nothing to do with the note and stays.
    EXPECT_EQ(names(), "b|");
    EXPECT_EQ(session.document->GetPage(0)->GetArrayFor("Annots")->size(), 1);
    // The catalog still refers to the note, so it is not enough to take it off the page: its
    // content must be gone from the written file.
    EXPECT_EQ(saved().find("Here"), std::string::npos);
    session.host.Undo();
    EXPECT_EQ(names(), before);
    EXPECT_EQ(session.document->GetPage(0)->GetArrayFor("Annots")->size(), 5);
    EXPECT_NE(saved().find("Here"), std::string::npos);
    // The third annotation is the window. It has to come back with its own entries, and not just
    // in its place.
    EXPECT_TRUE(session.view().GetAnnotList()->GetAnnots()[2]->GetDict().GetBooleanForOr("Open", false));
  }
}

// A line in the middle of a high box, also for whoever opens the file later.
TEST(FreeTextNotes, BlanksOfAPrintedFormAreFilledInTheirMiddle) {
  const auto baseline = [](bool fill_in) {
    NoteSession session;
    session.host.ChooseNoteTool(kTextBox, fill_in);
    session.host.Drag(0, {100, 400}, {200, 300});
    session.host.Type(u"x");
    session.host.Commit();
    // The look carries a mark only when the blank was filled in as a form. The page is opened anew
    // afterwards, so the second edit can know of the mode only from the file.
    EXPECT_EQ(session.Entries().GetDictFor("AP")->KeyExist("MetaData"), fill_in);
    session.host.ChooseNoteTool(0);
    session.Reopen();
    session.host.Click(0, {150, 350}, 0, 2);
    session.host.Press(pdf::key::kEnd);
    session.host.Type(u"y");
    session.host.Commit();
    EXPECT_EQ(session.Contents(), u"xy");
    return session.ShownText().at(0)->GetPosition().y;
  };
  // The box spans 300 to 400. An ordinary note starts at its top, while an answer has its baseline
  // within 8 of the middle at 350.
  EXPECT_GT(baseline(false), 375);
  EXPECT_NEAR(baseline(true), 350, 8);
}

TEST(FreeTextNotes, AnswersStandOnOneLineWhateverFontStandsInForTheirLetters) {
  for (const int rotate : {0, 90}) {
    // Kept across all names, so the answers are compared with one another and not just with their
    // own earlier states.
    std::vector<float> baselines;
    for (const std::u16string_view name : {u"Anna", u"\u5C71\u7530", u"\u0E2A\u0E21", u"Anna \u5C71"}) {
      SCOPED_TRACE(Utf16ToUtf8String(name));
      NoteSession session(rotate);
      // On a page turned by 90 the lines run upwards, and the distance of the baseline shows in x
      // instead of y.
      const auto baseline = [&] {
        const CJXQ_PointF place = session.ShownText().at(0)->GetPosition();
        return rotate ? place.x : place.y;
      };
      session.host.ChooseNoteTool(kTypewriter, /*fill_in=*/true);
      session.host.Click(0, {100, 400});
      session.host.Type(name);
      session.host.Commit();
      baselines.push_back(baseline());
      session.UndoAll();
      // The baseline is taken three times for each name: as typed, after undo and redo, and after
      // letters from other fonts were added to the reopened note.
      session.RedoAll();
      baselines.push_back(baseline());
      session.Reopen();
      // Five further along the direction of writing, so the click meets the text on the turned
      // page as well.
      session.host.Click(0, rotate ? CJXQ_PointF{100, 405} : CJXQ_PointF{105, 400});
      session.host.Press(pdf::key::kEnd);
      session.host.Type(u"b\u0E2A\u5C71");
      session.host.Commit();
      EXPECT_EQ(session.Contents(), std::u16string(name) + u"b\u0E2A\u5C71");
      baselines.push_back(baseline());
    }
    for (const float found : baselines) EXPECT_NEAR(found, baselines[0], 0.1);
  }
}

// People begin a remark wherever there is room, and don't know yet how long it will be.
TEST(FreeTextNotes, LinesForWhichThereIsNoRoomBelowRaiseTheirNote) {
  for (const int rotate : {0, 90}) {
    for (const int tool : {kTextBox, kCallout, kTypewriter}) {
      SCOPED_TRACE(testing::Message() << "tool " << tool << " turned " << rotate);
      NoteSession session(rotate);
      const auto box = [&] { return AnnotGetInnerRect(*session.Last()->GetPDFAnnot()); };
      // Both points are 40 from what the reader sees as the lower edge: y 40 on the upright page,
      // and x 360 of 400 on the one turned by 90.
      session.Begin(tool, rotate ? CJXQ_PointF{360, 200} : CJXQ_PointF{200, 40}, u"Bring");
      const CJXQ_FloatRect first = box();
      const std::u16string more =  // Enter would repaint the whole page
          u" warm gloves and a lamp for each of us, and the long rope that hangs behind the old blue door";
      // Created after the first word, so it watches the note while it is pushed upwards. The place
      // it has left must be repainted too.
      test::RepaintedWindow window(session.host, 1);
      session.host.Type(more);
      EXPECT_EQ(window.FindStale(), "");
      for (const CJXQPDF_TextObject* const text : session.ShownText())
        EXPECT_TRUE(CJXQ_FloatRect::FromCorners(0, 0, 400, 600).ContainsRect(text->GetPaintedBox()));
      for (size_t i = 0; i < more.size(); ++i) session.host.Press(pdf::key::kBackSpace);
      // Once the added words are gone, the box has to sink back to its first left and top instead
      // of staying raised.
      ExpectNear({box().left, box().top}, {first.left, first.top});
    }
  }
}

// One digit in each box, as on the forms of banks.
TEST(FreeTextNotes, AnAnswerCloseBesideAnotherIsOneOfItsOwn) {
  NoteSession session;
  session.host.ChooseNoteTool(kTypewriter, /*fill_in=*/true);
  for (const float x : {100.0f, 114.0f, 128.0f}) {
    // A drag of one point in each direction has to count as a click. The boxes are only 14 apart,
    // and the point still must not be taken for a part of the answer before it.
    session.host.Drag(0, {x, 400}, {x + 1, 399});  // a click, but of a hand that trembles
    session.host.Type(u"7");
  }
  session.host.Commit();
  EXPECT_EQ(session.view().GetAnnots().size(), 3U);
  // The tool is still in hand, but the drag starts just left of the first answer, on its frame. So
  // it moves that answer and makes no fourth one.
  session.host.Drag(0, {95, 400}, {60, 450});
  EXPECT_EQ(session.view().GetAnnots().size(), 3U) << "who drags the frame moves the answer";
}

}  // namespace
