/*
 * Drives a section controller through pointer and key events on small PDFs built in memory, then
 * checks the page's text, the frames and the undo stack. A SectionSession parses the page, merges
 * its text into boxes and gives these to the controller before the first event. A test clicks to
 * focus a text, types or drags, and clicks on an empty place before it reads typed text back from
 * the page objects. Coordinates are page units with y growing upwards, so the expected positions
 * follow from the Td, TL and Ts operators in the test content.
 */
#include "editors/section/controller/section_controller.h"

#include <gtest/gtest.h>

#include <map>

#include "base/utf8.h"
#include "editors/section/controller/controller_holder.h"
#include "host/session/undo_stack.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/text_box_merge.h"
#include "testing/files.h"
#include "testing/form_session.h"
#include "testing/lines_of_page.h"
#include "testing/pdf_builder.h"

using namespace std::string_view_literals;

namespace {

// Base and members are set up in order: the form session with its environment, then the undo
// stack, the opened view, the holder made from the environment, and last the controller, which is
// a reference to what the holder returns. Moving a member changes that order, and controller must
// stay behind holder.
struct SectionSession : test::FormSession {
  explicit SectionSession(int rotate = 0) : SectionSession(Build(rotate)) {}
  explicit SectionSession(const std::string& document)
      : test::FormSession(document),
        view(Open(0)),
        holder(*environment),
        controller(holder.GetOrCreateCtrl()) {
    sdk().SetEditMode(pdf::EditMode::Sections);
    // The merge reads the objects of the page, so the content has to be parsed before it, and the
    // boxes have to exist before the controller can find a text under a click.
    page().ParseContent();
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&page(), pdf::merge_mode::kBlocks);
    controller.SetPageTextBoxes(&view, merge.GetBlocks());
    // Plain addresses, kept for comparison after undoing and not followed later, so it doesn't
    // matter if an edit takes an object off the page meanwhile.
    for (const auto& object : page().GetObjects()) at_first.push_back(object.get());
  }
  static std::string Build(int rotate) {
    return Build("BT /F 12 Tf 10 150 Td (First words) Tj ET BT /F 16 Tf 80 80 Td (Second line) Tj ET",
                 rotate);
  }
  // The content has to select its font as /F, the one name in the resources. A new BT starts at
  // the origin again, so the first Td after it gives a place on the page.
  static std::string Build(const std::string& content, int rotate = 0) {
    test::PdfBuilder pdf;
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
    pdf.AddPage(content, "/Rotate " + std::to_string(rotate) + "/Resources<</Font<</F " + font + ">>>>");
    return pdf.Build();
  }

  pdf::UndoRecorder* GetUndoRecorder() override { return &undo; }
  CJXQPDF_Page& page() { return *view.PageViewGetPDFPage(); }
  void Click(CJXQ_PointF at, pdf::EventFlags flags = 0) {
    controller.OnPointer(&view, {pdf::PointerKind::LeftDown, at, flags});
    controller.OnPointer(&view, {pdf::PointerKind::LeftUp, at, flags});
  }
  // Sends two moves, one halfway and one at the end, so that a drag is seen in progress. With a
  // distance of {0, 0} it is a click that also has moves in it.
  void Drag(CJXQ_PointF from, CJXQ_PointF by) {
    controller.OnPointer(&view, {pdf::PointerKind::LeftDown, from});
    controller.OnPointer(&view, {pdf::PointerKind::Move, from + by * 0.5f});
    controller.OnPointer(&view, {pdf::PointerKind::Move, from + by});
    controller.OnPointer(&view, {pdf::PointerKind::LeftUp, from + by});
  }
  void Leave() { Click({5, 195}); }  // where nothing is
  // Needs a text that has the focus. Home makes the result independent of the letter that was
  // clicked, a \r in the text starts a new line, and afterwards the focus is gone, so a caller has
  // to click again to type more.
  void TypeAtStartOfLine(std::u32string_view text) {
    controller.OnKeyDown(&view, pdf::key::kHome, 0, {});
    for (const char32_t letter : text) controller.OnChar(&view, letter, 0);
    Leave();
  }
  const CJXQ_FloatRect& FocusRect() { return controller.GetFocusEdit()->GetRect(); }
  std::u16string Text() { return test::LinesOf(page()); }
  // Undoes until nothing is left and then compares addresses, not contents: the page must hold the
  // very objects it had at first, in the same order. Equal copies would fail. An edit can still
  // have the focus after an undo, hence the Leave before the comparison.
  void ExpectFirstObjectsAfterUndo() {
    while (undo.Undo()) {
    }
    Leave();
    std::vector<const CJXQPDF_PageObject*> now;
    for (const auto& object : page().GetObjects()) now.push_back(object.get());
    EXPECT_EQ(now, at_first);
  }

  // Stays ahead of view, so the recorder handed out by GetUndoRecorder already exists while the
  // page is being opened.
  host::UndoStack undo;
  CPDFSDK_ViewPage& view;
  SectionEditCtrlHolder holder;
  CJXQPDF_PageSectionEditCtrl& controller;
  std::vector<const CJXQPDF_PageObject*> at_first;
};

TEST(SectionController, AWordIsCorrected) {
  SectionSession session;
  session.Click({60, 154});  // behind "words"
  ASSERT_TRUE(session.controller.GetFocusEdit());
  // The click lands within the last word, so End brings the caret behind its last letter.
  // Backspace then takes the "s" and "!" follows "word".
  session.controller.OnKeyDown(&session.view, pdf::key::kEnd, 0, {});
  session.controller.OnKeyDown(&session.view, pdf::key::kBackSpace, 0, {});
  session.controller.OnChar(&session.view, U'!', 0);
  session.Leave();
  EXPECT_EQ(session.Text(), u"First word!|Second line|");
  session.ExpectFirstObjectsAfterUndo();
}

TEST(SectionController, FramesAreMovedResizedAndTurned) {
  for (const int rotate : {0, 90}) {
    SCOPED_TRACE(rotate);
    SectionSession session(rotate);
    session.Click({90, 84});
    ASSERT_TRUE(session.controller.GetFocusEdit());
    const CJXQ_FloatRect rect = session.FocusRect();
    // Takes the frame by its lower border, 4 below the box and 12 from its left end, away from the
    // middle. The whole frame should follow: left grows by 20 and top falls by 30, with the size
    // untouched.
    session.Drag({rect.left + 12, rect.bottom - 4}, {20, -30});
    EXPECT_NEAR(session.FocusRect().left, rect.left + 20, 0.1);
    EXPECT_NEAR(session.FocusRect().top, rect.top - 30, 0.1);

    // The middle of its right side, far enough to the left for the words to break.
    const CJXQ_FloatRect moved = session.FocusRect();
    session.Drag({moved.right + 3, moved.Center().y}, {-30, 0});
    // One line has become at least two. The factor of 1.5 leaves room for line spacing while still
    // ruling out a single line.
    EXPECT_GT(session.FocusRect().Height(), 1.5f * moved.Height());
    // One undo takes back the resizing alone. The frame must keep the place it was moved to, as
    // the rest of the test measures from there.
    ASSERT_TRUE(session.undo.Undo());
    EXPECT_NEAR(session.FocusRect().Height(), moved.Height(), 0.1);

    const CJXQ_PointF centre = moved.Center();
    // The handle is above the middle of the upper side, 0.75 + 15 + 10 = 25.75 away from it. It is
    // dragged from straight above the centre to 40 left of it at the same height, which is a
    // quarter turn anticlockwise: 90 degrees, with the centre staying where it was.
    const CJXQ_PointF handle{centre.x, moved.top + 0.75f + 15 + 10};
    session.Drag(handle, {centre.x - 40 - handle.x, centre.y - handle.y});
    EXPECT_NEAR(session.controller.GetFocusEdit()->GetAngle(), 90, 0.01);
    EXPECT_NEAR(session.controller.GetFocusEdit()->GetTurnedBox().OnPage().Center().x, centre.x, 0.5);
    EXPECT_NEAR(session.controller.GetFocusEdit()->GetTurnedBox().OnPage().Center().y, centre.y, 0.5);
    session.ExpectFirstObjectsAfterUndo();
  }
}

TEST(SectionController, ASecondClickAtTheEdgeOfATextPlacesTheCaret) {
  SectionSession session;
  session.Click({20, 154});
  // The first click is needed to have a frame to measure. The second is half a unit inside its
  // left edge, close enough to be taken for the border, yet it must put the caret before the "F".
  session.Click({session.FocusRect().left + 0.5f, session.FocusRect().Center().y});
  session.controller.OnChar(&session.view, U'x', 0);
  session.Leave();
  EXPECT_EQ(session.Text(), u"xFirst words|Second line|");
}

TEST(SectionController, AClickWithShiftBesideALineSelectsItsRestFromTheCaret) {
  // The click at x = 52 falls between "wo" and "rds": in Helvetica "First wo" is 3500 thousandths
  // wide, and 3500 * 12 / 1000 = 42 from the start at 10. One click keeps "First wo". A double
  // click picks the word, so the selection runs from the word's start and "First " is kept.
  // Without an earlier caret nothing may be deleted.
  const std::pair<int, std::u16string_view> cases[] = {
      {0, u"First words|Second line|"}, {1, u"First wo|Second line|"}, {2, u"First |Second line|"}};
  for (const auto& [clicks_before, expected] : cases) {
    SCOPED_TRACE(clicks_before);
    SectionSession session;
    constexpr CJXQ_PointF kInWord{52, 154};
    if (clicks_before > 0) session.Click(kInWord);
    if (clicks_before > 1)
      session.controller.OnPointer(&session.view, {pdf::PointerKind::LeftDoubleClick, kInWord});
    session.Click({72, 154}, pdf::kShiftKey);
    session.controller.OnKeyDown(&session.view, pdf::key::kDelete, 0, {});
    session.Leave();
    EXPECT_EQ(session.Text(), expected);
  }
}

TEST(SectionController, AClickThroughAFrameMeansTheTextBehindIt) {
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  pdf.AddPage(
      "BT /F 20 Tf 10 150 Td (Heading) Tj ET BT /F 8 Tf 10 138 Td (Some small letters) Tj ET "
      "BT /F 12 Tf 10 104 Td (Last line) Tj ET",
      "/Resources<</Font<</F " + font + ">>>>");
  struct Case {
    const char* what;
    CJXQ_PointF open, at;
  };
  // First the border of the small letters' frame lies over the bottom of "Heading", then the
  // rotation handle of "Last line" hangs over the small letters. Both times the second click must
  // open the text under it and not take hold of the frame in use.
  const Case cases[] = {{"border", {20, 141}, {11, 149}}, {"rotation handle", {20, 107}, {34, 141}}};
  const std::string document = pdf.Build();
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    SectionSession session(document);
    session.Click(c.open);
    ASSERT_TRUE(session.controller.GetFocusEdit());
    session.Click(c.at);
    ASSERT_TRUE(session.controller.GetFocusEdit());
    EXPECT_TRUE(session.controller.GetFocusEdit()->HasFocus());
    EXPECT_TRUE(session.FocusRect().ContainsPoint(c.at.x, c.at.y));
  }
}

// The text before it has a longer line above, and so a box that reaches over it.
TEST(SectionController, AClickOnALineMeansItsText) {
  SectionSession session(SectionSession::Build(
      "BT /F 12 Tf 10 150 Td (First words of a long line) Tj 0 -14 Td (end) Tj 90 0 Td (Next) Tj ET"));
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&session.page(), pdf::merge_mode::kBlocks);
  std::vector<TextBoxBlock> boxes(2);
  for (const TextBoxBlock& block : merge.GetBlocks()) {
    // The comparison picks the box: "Next" starts at 10 + 90 = 100 and goes to box 1, the two
    // lines starting at 10 go to box 0. Sorting them by hand keeps the test independent of how the
    // merge groups them. Box 0 is as wide as its long line, so it also covers the click at 102.
    for (const TextBoxLine& line : block.lines) boxes[line.rect.left > 50].AppendLine(line);
  }
  session.controller.SetPageTextBoxes(&session.view, std::move(boxes));
  session.Click({102, 139});
  ASSERT_TRUE(session.controller.GetFocusEdit());
  EXPECT_NEAR(session.FocusRect().left, 100, 1);
}

TEST(SectionController, AClickWhereLinesOverlapMeansTheNearerOne) {
  SectionSession session(SectionSession::Build("BT /F 12 Tf 10 150 Td (Upper) Tj 0 -8 Td (Lower) Tj ET"));
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&session.page(), pdf::merge_mode::kBlocks);
  std::vector<TextBoxBlock> boxes;
  for (const TextBoxBlock& block : merge.GetBlocks())
    for (const TextBoxLine& line : block.lines) boxes.emplace_back().AppendLine(line);
  ASSERT_EQ(boxes.size(), 2u);
  // Has to be read here, since the boxes are moved into the controller next.
  const float bottom_of_upper = boxes[0].rect.bottom;
  session.controller.SetPageTextBoxes(&session.view, std::move(boxes));
  // The baselines are 8 apart with letters of size 12, so the two boxes overlap. One above the
  // bottom of "Upper" is inside both, but nearer to "Lower", whose bottom is the lower one.
  session.Click({20, bottom_of_upper + 1});
  ASSERT_TRUE(session.controller.GetFocusEdit());
  EXPECT_LT(session.FocusRect().bottom, bottom_of_upper);
}

TEST(SectionController, AClickBesideATextInATableCellTypesIntoIt) {
  struct Case {
    const char* what;
    std::string rules;
    CJXQ_PointF at;
    std::u16string text;
  };
  // The level rules are at y = 20, 80 and 140 and the upright ones at x = 10, 100 and 190.
  // Together they make two rows of two cells with one word in each.
  const std::string level = "10 20 m 190 20 l S 10 80 m 190 80 l S 10 140 m 190 140 l S ";
  const std::string upright = "10 20 m 10 140 l S 100 20 m 100 140 l S 190 20 m 190 140 l S ";
  // The "!" shows which word got the caret. At {120, 85} "four" is nearer than "two", but the rule
  // at 80 lies between. With level rules alone, {60, 45} belongs to "three", which ends at 14 + 5
  // * 6 = 44, and not to "four", which starts at 104. A single rectangle around everything makes
  // no cells, so there nothing is typed.
  const Case cases[] = {
      {"right of the text", level + upright, {90, 105}, u"one!twothreefour"},
      {"below the text, across the rule from another", level + upright, {120, 85}, u"onetwo!threefour"},
      {"rules between the rows only", level, {60, 45}, u"onetwothree!four"},
      {"outside the table", level + upright, {90, 180}, u"onetwothreefour"},
      {"a frame around all", "10 20 180 120 re S ", {90, 105}, u"onetwothreefour"},
  };
  for (const int rotate : {0, 90}) {
    for (const Case& c : cases) {
      SCOPED_TRACE(std::string(c.what) + ", turned by " + std::to_string(rotate));
      test::PdfBuilder pdf;
      const std::string font =
          pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>");
      // This matrix takes {x, y} to {200 - y, x}, and /Rotate turns the page back, so a reader
      // sees the same upright table. The click needs the same mapping: {90, 105} becomes {95, 90}.
      const std::string turn = rotate ? "0 1 -1 0 200 0 cm " : "";
      pdf.AddPage(turn + c.rules +
                      "BT /F 10 Tf 14 120 Td (one) Tj ET BT /F 10 Tf 104 120 Td (two) Tj ET "
                      "BT /F 10 Tf 14 60 Td (three) Tj ET BT /F 10 Tf 104 60 Td (four) Tj ET",
                  "/Rotate " + std::to_string(rotate) + "/Resources<</Font<</F " + font + ">>>>");
      SectionSession session(pdf.Build());
      session.Click(rotate ? CJXQ_PointF{200 - c.at.y, c.at.x} : c.at);
      // Two of the cases expect that no text gets the focus, and then there is nothing to type
      // into.
      if (session.controller.GetFocusEdit()) {
        session.controller.OnKeyDown(&session.view, pdf::key::kEnd, 0, {});
        session.controller.OnChar(&session.view, U'!', 0);
        // A press near the corner ends the edit. {2, 2} is outside the table whether the page is
        // turned or not.
        session.controller.OnPointer(&session.view, {pdf::PointerKind::LeftDown, {2, 2}});
      }
      std::u16string texts;
      for (const auto& object : session.page().GetObjects()) {
        if (object->IsText()) texts += object->AsText()->GetUnicodeText();
      }
      EXPECT_EQ(Utf16ToUtf8String(texts), Utf16ToUtf8String(c.text));
    }
  }
}

TEST(SectionController, AnXInABoxToTickIsATextOfItsOwn) {
  // "yes" ends near 49 and "no" starts at 30 + 40 = 70. The box from 54 to 64 is between them,
  // close enough to "yes" for an X to be joined to it by mistake.
  SectionSession session(
      SectionSession::Build("BT /F 12 Tf 30 150 Td (yes) Tj 40 0 Td (no) Tj ET 54 149 10 10 re S"));
  constexpr int kAddTextTool = 4;
  session.sdk().SetEditTool(kAddTextTool);
  session.Click({56, 154});
  session.controller.OnChar(&session.view, U'X', 0);
  session.Leave();
  std::vector<float> places;
  for (const auto& object : session.page().GetObjects())
    if (object->IsText()) places.push_back(std::round(object->AsText()->GetTextMatrix().e));
  std::ranges::sort(places);
  // Three texts, the new one starting where the click was. Had the X been added to "yes" or "no",
  // there would be no place at 56.
  EXPECT_EQ(places, (std::vector<float>{30, 56, 70}));
}

TEST(SectionController, AFrameStaysOnThePage) {
  SectionSession session;
  session.Click({90, 84});
  const CJXQ_FloatRect rect = session.FocusRect();
  // The line starts out at y = 80, so a move by 300 downwards would take it far off the page. The
  // frame has to stop at the lower edge.
  session.Drag({rect.left + 12, rect.bottom - 4}, {0, -300});
  EXPECT_GE(session.FocusRect().bottom, 0);
}

TEST(SectionController, MarkedSectionsAreDeletedAndComeBackTogether) {
  SectionSession session;
  session.Click({20, 154}, pdf::kCtrlKey);
  session.Click({90, 84}, pdf::kCtrlKey);
  EXPECT_EQ(session.controller.CollectMarkedSections(&session.view).size(), 2u);
  session.controller.OnKeyDown(&session.view, pdf::key::kBackSpace, 0, {});
  // Backspace must leave marked sections alone. Delete is the key that removes them.
  EXPECT_EQ(session.controller.CollectMarkedSections(&session.view).size(), 2u);
  session.controller.OnKeyDown(&session.view, pdf::key::kDelete, 0, {});
  session.Leave();
  EXPECT_EQ(session.Text(), u"");
  // A single undo has to bring back both sections, and still marked, so deleting them counts as
  // one step.
  session.undo.Undo();
  EXPECT_EQ(session.controller.CollectMarkedSections(&session.view).size(), 2u);
  session.ExpectFirstObjectsAfterUndo();
}

TEST(SectionController, AWordIsPickedWithoutItsNeighbours) {
  SectionSession session;
  session.Click({20, 154});
  const auto span = session.controller.GetWordAtPoint(&session.view, {55, 154});
  ASSERT_TRUE(span);
  // The word's ends are counted from one and both belong to it: "First " has six characters, so
  // "w" is the seventh and "s" the eleventh.
  EXPECT_EQ(span->first, 7);
  EXPECT_EQ(span->last, 11);
  // A selection is given by places between letters instead, so the same word runs from 6 to 11.
  // Passing the word's ends on unchanged would lose the "w".
  session.controller.SetSelection(&session.view, 6, 11);
  EXPECT_EQ(session.controller.GetSelectedText(), u"words");
  const std::vector<CJXQ_FloatRect> rects = session.controller.GetSelectionRects();
  ASSERT_EQ(rects.size(), 1u);
  EXPECT_NEAR(rects[0].right, session.FocusRect().right, 0.1);
  // The selected word starts at about 10 + 26.7 = 36.7, behind "First ". A rectangle over the
  // whole line would start at 10.
  EXPECT_GT(rects[0].left, 30);
}

TEST(SectionController, RaisedAndLoweredLettersKeepTheirHeightOnOtherLines) {
  for (const char* const size : {"7.2", "9.6"}) {  // of the text: three fifths, and too much for an index
    SCOPED_TRACE(size);
    // Shows one digit in its own size and at its own rise, then sets both back so that the text
    // after it is plain again.
    const auto digit = [size](const char* rise, const char* shown) {
      return std::string("/F ") + size + " Tf " + rise + " Ts " + shown + " Tj 0 Ts /F 12 Tf ";
    };
    test::PdfBuilder pdf;
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>");
    pdf.AddPage("BT /F 12 Tf 14 TL 10 150 Td (The hall has 20 m) Tj " + digit("4", "(3)") + "T* (and H) Tj " +
                    digit("-2", "(5)") + "(O, as we know) Tj ET",
                "/Resources<</Font<</F " + font + ">>>>");
    SectionSession session(pdf.Build());
    session.Click({11, 153});
    ASSERT_TRUE(session.controller.GetFocusEdit());
    session.TypeAtStartOfLine(U"All ");
    std::map<std::u16string, float> heights;
    for (const auto& object : session.page().GetObjects()) {
      const CJXQPDF_TextObject& text = *object->AsText();
      heights[std::u16string(text.GetUnicodeText())] = text.GetPosition().y;
    }
    // Looking up a key that is absent would add it with height 0, so both digits are required to
    // be texts of their own before they are compared.
    ASSERT_TRUE(heights.contains(u"3") && heights.contains(u"5")) << Utf16ToUtf8String(session.Text());
    // The second baseline is 150 - 14 = 136. Raised by 4, the "3" is at 140 there, while on the
    // first line it would be at 154.
    EXPECT_LT(heights[u"3"], 145) << "it has come to the second line";
    // With rises of 4 and -2 the digits are 140 - 134 = 6 apart, once both stand on the second
    // line.
    EXPECT_NEAR(heights[u"3"] - heights[u"5"], 6, 0.1);
  }
}

TEST(SectionController, AClickBesideALineTypesThereButADragTakesItsFrame) {
  const std::string box = " 70 145 60 20 re S", above = "BT /F 9 Tf 10 160 Td (Names of all who sail) Tj ET ";
  // Expected text and place of the press for each case. "First words" ends near 69, so 4 behind it
  // is already inside the answer box, which starts at 70. A click there must not type into the
  // label, even if the label was in use just before.
  const struct {
    const char* what;
    std::string drawn;
    float behind;  // less than 0: before the line
    float drag;
    std::u16string line;           // empty: none has the focus
    CJXQ_PointF first = {5, 195};  // where somebody has clicked before
  } cases[] = {{"a click", "", 4, 0, u"First words7"},
               {"a click with a hand that trembles", "", 4, 1.5f, u"First words7"},
               {"a click before it", "", -4, 0, u"7First words"},
               {"a drag", "", 4, 20, u"First words"},
               {"a drag from before it", "", -4, 20, u"First words"},
               {"close below a longer line", above, 4, 0, u"First words7"},
               {"close below a longer line that is in use", above, 4, 0, u"First words7", {80, 163}},
               {"into a box for the answer", box, 4, 0, u""},
               {"into that box, from its label", box, 4, 0, u"", {12, 153}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    SectionSession session(SectionSession::Build(c.drawn + " BT /F 12 Tf 10 150 Td (First words) Tj ET"));
    // This click serves to measure the line. The focus is given up again so that the case starts
    // from its own first click.
    session.Click({12, 153});
    const CJXQ_FloatRect rect = session.FocusRect();
    session.Leave();
    session.Click(c.first);
    session.Drag({c.behind < 0 ? rect.left + c.behind : rect.right + c.behind, rect.Center().y}, {c.drag, 0});
    ASSERT_EQ(session.controller.GetFocusEdit() != nullptr, !c.line.empty());
    if (c.line.empty()) continue;
    // A hand that trembles by 1.5 still means a click and gets a caret. Movement by 20 means a
    // drag and selects the frame, so no text is typed then.
    const bool is_drag = c.drag > 3;
    EXPECT_EQ(session.controller.GetFocusEdit()->HasFlag(editors::section_flag::kBoxSelected), is_drag);
    if (is_drag) continue;
    session.controller.OnChar(&session.view, U'7', 0);
    session.Leave();
    // Searched for and not compared as a whole, since some cases have another line above. The bar
    // makes sure that nothing follows on the same line.
    EXPECT_NE(session.Text().find(c.line + u"|"), std::u16string::npos) << Utf16ToUtf8String(session.Text());
  }
}

// What is typed next would replace all that was selected.
TEST(SectionController, AHandThatTremblesBetweenTwoLinesSelectsNothing) {
  SectionSession session(SectionSession::Build("BT /F 12 Tf 14 TL 10 150 Td (First words) Tj (Others) ' ET"));
  // The baselines are 150 and 136. Starting points from 155 down to 138 make the step of 2 cross
  // from one line to the other at some point, wherever exactly the border between them is.
  for (float y = 155; y > 137; --y) {
    session.Drag({30, y}, {0, -2});
    ASSERT_TRUE(session.controller.GetFocusEdit());
    EXPECT_FALSE(session.controller.GetFocusEdit()->GetEdit().IsSelected()) << y;
  }
  // The counterpart: 14 is a full line, so this drag is meant and has to select.
  session.Drag({30, 153}, {0, -14});
  EXPECT_TRUE(session.controller.GetFocusEdit()->GetEdit().IsSelected());
}

TEST(SectionController, WhatALastLetterStandsForDoesNotTakeInTheLineEnd) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>");
  // ActualText says that the "c" at the end of the first line stands for "z". The typing happens
  // at the end of the second line, in the same block, so the mark has to survive a change
  // elsewhere.
  pdf.AddPage(
      "BT /F 12 Tf 14 TL 10 150 Td (aaaaa) Tj /Span<</ActualText(z)>>BDC (c) Tj EMC T* (b bbbbbbbbbbbb) Tj "
      "ET",
      "/Resources<</Font<</F " + font + ">>>>");
  SectionSession session(pdf.Build());
  session.Click({11, 139});
  ASSERT_TRUE(session.controller.GetFocusEdit());
  session.controller.OnKeyDown(&session.view, pdf::key::kEnd, 0, {});
  session.controller.OnChar(&session.view, U'b', 0);
  session.Leave();
  std::vector<std::u16string> said;
  for (const auto& object : session.page().GetObjects()) {
    for (const CJXQPDF_MarkedContentItem& mark : object->content_marks.GetItems())
      said.emplace_back(mark.GetProperties()->GetUnicodeTextFor("ActualText"));
  }
  // Exactly one entry: a mark spread over further objects would be listed again, and a lost one
  // would leave the list empty.
  EXPECT_EQ(said, std::vector<std::u16string>{u"z"});
}

TEST(SectionController, NewWordsHaveThePlaceOfTheOldInTheStructure) {
  // A caret at the start of the second line is also right behind the first, so the number tells
  // which neighbour the new word was given to. Four deletions remove "room", and its replacement
  // must still carry 1.
  const struct {
    const char* what;
    float y;
    int deleted, number;
  } cases[] = {{"before the first line", 153, 0, 0},
               {"before the second line", 139, 0, 1},
               {"in place of its first word", 139, 4, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    SectionSession session(
        SectionSession::Build("BT /F 12 Tf 14 TL 10 150 Td /P<</MCID 0>>BDC (The hall has) Tj EMC T* "
                              "/P<</MCID 1>>BDC (room for all) "
                              "Tj EMC ET"));
    session.Click({11, c.y});
    ASSERT_TRUE(session.controller.GetFocusEdit());
    session.controller.OnKeyDown(&session.view, pdf::key::kHome, 0, {});
    for (int i = 0; i < c.deleted; ++i) session.controller.OnKeyDown(&session.view, pdf::key::kDelete, 0, {});
    // The view is needed here: looping over the plain literal would type its closing null
    // character as well.
    for (const char32_t letter : U"Zebu"sv) session.controller.OnChar(&session.view, letter, 0);
    session.Leave();
    std::vector<int> numbers;
    for (const auto& object : session.page().GetObjects()) {
      if (!std::u16string(object->AsText()->GetUnicodeText()).starts_with(u"Zebu")) continue;
      for (const CJXQPDF_MarkedContentItem& mark : object->content_marks.GetItems())
        numbers.push_back(mark.GetProperties()->GetIntegerFor("MCID"));
    }
    // One number and no more, so a new word without a mark fails just like one that carries the
    // marks of both lines.
    EXPECT_EQ(numbers, std::vector<int>{c.number}) << Utf16ToUtf8String(session.Text());
  }
}

TEST(SectionController, FormattedAndTurnedWordsKeepTheirPlaceInTheStructure) {
  for (const bool is_turned : {false, true}) {
    SCOPED_TRACE(is_turned);
    SectionSession session(
        SectionSession::Build("BT /F 12 Tf 14 TL 10 150 Td /P<</MCID 0>>BDC (The hall ) Tj EMC "
                              "/P<</MCID 1>>BDC (has ) Tj EMC T* /P<</MCID 2>>BDC (room for all) Tj EMC ET"));
    session.Click({11, 153});
    ASSERT_TRUE(session.controller.GetFocusEdit());
    if (is_turned) {
      // Two steps of 30 in one turn. The flag is set for the first and cleared for the last.
      for (const bool continues : {true, false})
        session.controller.OnRotateStep(&session.view, 30, continues);
    } else {
      session.controller.OnKeyDown(&session.view, 'A', pdf::kCtrlKey, {});
      session.controller.GetFocusEdit()->ApplyTextFormat(
          {.mask = pdf::text_format::kColor, .color = 0x0000FF}, editors::Undoable::Yes);
    }
    session.Leave();
    // Pieces with the same number are joined in page order, so a line may be split into several
    // objects as long as its words stay with their number.
    std::map<int, std::u16string> texts;
    for (const auto& object : session.page().GetObjects()) {
      for (const CJXQPDF_MarkedContentItem& mark : object->content_marks.GetItems())
        texts[mark.GetProperties()->GetIntegerFor("MCID")] += object->AsText()->GetUnicodeText();
    }
    EXPECT_EQ(texts, (std::map<int, std::u16string>{{0, u"The hall "}, {1, u"has "}, {2, u"room for all"}}));
  }
}

TEST(SectionController, RaisedLettersStayRaisedWhenTheirLineJoinsTheOneAbove) {
  for (const char* const size : {"7.2", "9.6"}) {  // three fifths of the text, and too much for an index
    SCOPED_TRACE(size);
    test::PdfBuilder pdf;
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>");
    // The first line ends with a larger word and the second has a "3" raised by 4. The rise has to
    // hold when both are set on one line.
    pdf.AddPage(
        "BT /F 12 Tf 14 TL 10 150 Td (The hall has room ) Tj /F 14 Tf (for) Tj T* /F 12 Tf (20 m) Tj /F " +
            std::string(size) + " Tf 4 Ts (3) Tj ET",
        "/Resources<</Font<</F " + font + ">>>>");
    SectionSession session(pdf.Build());
    session.Click({11, 153});
    ASSERT_TRUE(session.controller.GetFocusEdit());
    session.controller.OnKeyDown(&session.view, pdf::key::kHome, 0, {});
    // Removes the 13 characters of "The hall has ", about 94 units in Courier at size 12, which
    // makes room for "20 m" and its digit to move up.
    for (size_t i = 0; i < "The hall has "sv.size(); ++i)
      session.controller.OnKeyDown(&session.view, pdf::key::kDelete, 0, {});
    session.Leave();
    std::map<char16_t, float> heights;
    for (const auto& object : session.page().GetObjects()) {
      const CJXQPDF_TextObject& shown = *object->AsText();
      heights[shown.GetUnicodeText()[0]] = shown.GetPosition().y;
    }
    // Both have come to the first baseline at 150, the digit 4 above it. Left on their own line
    // they would be at 136 and 140.
    EXPECT_NEAR(heights[u'2'], 150, 0.1) << Utf16ToUtf8String(session.Text());
    EXPECT_NEAR(heights[u'3'], 154, 0.1);
  }
}

// Some programs draw the glyphs in pixels, and text from the top down.
TEST(SectionController, Type3FontsAreTypedInWithTheirOwnGlyphs) {
  // The three ways to type give the same look. A glyph 60 wide is 60 * .01 * 10 = 6 on the page in
  // ems and 60 * 1 * .1 = 6 in pixels, and the two minus signs of the last one cancel out. Names
  // such as /a0 tell nothing about the letter, so that text cannot be opened.
  const struct {
    const char* what;
    const char* names;
    const char* font_matrix;
    const char* show;
    bool can_type;
  } cases[] = {
      {"in ems", "/H/I", ".01 0 0 .01", "/T 10 Tf 1 0 0 1", true},
      {"in pixels", "/H/I", "1 0 0 1", "/T 1 Tf .1 0 0 .1", true},
      {"upside down", "/H/I", "1 0 0 -1", "/T 1 Tf .1 0 0 -.1", true},
      {"letters that nobody knows", "/a0/a1", "1 0 0 1", "/T 1 Tf .1 0 0 .1", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    const std::string glyph = pdf.AddStream("", "60 0 5 0 55 69 d1 5 0 50 69 re f");
    // Splits the names at the last slash: "/H/I" gives "/H" and "/I". They become codes 72 and 73,
    // the codes of H and I, and share one glyph stream.
    const std::string second = std::string(c.names).substr(std::string(c.names).rfind('/'));
    const std::string first = std::string(c.names).substr(0, std::string(c.names).rfind('/'));
    const std::string font = pdf.Add(
        "<</Type/Font/Subtype/Type3/FontBBox[0 0 60 69]/FirstChar 72/LastChar 73/Widths[60 60]/FontMatrix[" +
        std::string(c.font_matrix) + " 0 0]/Encoding<</Differences[72" + c.names + "]>>/CharProcs<<" + first +
        " " + glyph + second + " " + glyph + ">>>>");
    pdf.AddPage("BT " + std::string(c.show) + " 20 100 Tm (HIH) Tj ET",
                "/Resources<</Font<</T " + font + ">>>>");
    SectionSession session(pdf.Build());
    session.Click({21, 103});
    ASSERT_EQ(session.controller.GetFocusEdit() != nullptr, c.can_type);
    if (!c.can_type) continue;

    // The font has an "I" but no "x", so this covers a letter it can show and one it can't.
    session.TypeAtStartOfLine(U"Ix");
    EXPECT_EQ(session.Text(), u"IxHIH|");
    const auto text_at = [&](size_t i) -> const CJXQPDF_TextObject& {
      return *session.page().GetObjectAtIndex(i)->AsText();
    };
    EXPECT_TRUE(text_at(0).GetFont()->AsType3Font());
    // The second object starts right behind the typed "I": 20 + 6 = 26.
    EXPECT_NEAR(text_at(1).GetPosition().x, 26, 0.01);
    EXPECT_TRUE(text_at(1).GetFont()->AsType3Font()) << "a letter of another font would part the word";
    // Size and matrix are tested as a product, as a height can be divided between them in
    // different ways. The page's own text has 1 * .1 in pixels and 1 * -.1 upside down, yet 10 is
    // expected in each case.
    EXPECT_NEAR(text_at(1).GetFontSize() * text_at(1).GetTextMatrix().d, 10, 0.01)
        << "upright, as large as the others";
  }
}

// Some programs embed fonts whose letters are twice as large as the size of the text.
TEST(SectionController, LettersOfAnotherFontLookAsLargeAsTheirLine) {
  for (const int times : {1, 2}) {
    SCOPED_TRACE(times);
    std::string program = test::ReadFile("/usr/share/fonts/truetype/liberation/LiberationSerif-Regular.ttf");
    // Finds the entry of the head table in the directory at the start of the font file. The limit
    // of 1000 guards against a chance match further inside the data.
    const size_t entry = program.find("head");
    ASSERT_LT(entry, 1000u);
    const auto byte_at = [&](size_t at) { return static_cast<unsigned char>(program[at]); };
    // The entry holds a tag, a checksum and then a big-endian offset from byte 8 on. Its three
    // lower bytes are read, which is enough for files below 16 MB.
    const size_t head = byte_at(entry + 9) << 16 | byte_at(entry + 10) << 8 | byte_at(entry + 11);
    ASSERT_EQ(byte_at(head + 18), 8);  // 2048 units an em
    // The units per em are two bytes, 0x0800 for 2048. Halving the upper one gives 0x0400, or
    // 1024, so the same outlines come out twice as large while the widths in the PDF stay as they
    // were.
    program[head + 18] = static_cast<char>(8 / times);

    test::PdfBuilder pdf;
    const std::string font = pdf.Add(
        "<</Type/Font/Subtype/TrueType/BaseFont/LiberationSerif/Encoding/WinAnsiEncoding"
        "/FirstChar 72/LastChar 73/Widths[722 333]"
        "/FontDescriptor<</Type/FontDescriptor/FontName/LiberationSerif/Flags 32"
        "/Ascent 891/Descent -216/FontBBox[0 -216 999 891]/FontFile2 " +
        pdf.AddStream("", program) + ">>>>");
    pdf.AddPage("BT /F 10 Tf 20 100 Td (HIH) Tj ET", "/Resources<</Font<</F " + font + ">>>>");
    const std::string document = pdf.Build();
    SectionSession session(document);
    session.Click({21, 103});
    ASSERT_TRUE(session.controller.GetFocusEdit());
    session.TypeAtStartOfLine(U"ZI");
    EXPECT_EQ(session.Text(), u"ZIHIH|");
    // Measures the "H" of the font an object uses, whatever letters it shows, so that "Z" and "I"
    // can be compared even when their fonts differ. At size 10 it is about 6.6 high, or 13.2 with
    // the halved em.
    const auto height_at = [&](size_t i) {  // of capital letters
      const CJXQPDF_TextObject& text = *session.page().GetObjectAtIndex(i)->AsText();
      const CJXQ_Font& face = text.GetFont()->GetFace();
      return text.GetFontSize() * text.GetTextMatrix().d * face.GetGlyphBBox(face.GlyphOfCode('H')).top /
             1000;
    };
    EXPECT_NEAR(height_at(0), 6.6 * times, 0.2);
    EXPECT_NEAR(height_at(1), 6.6 * times, 0.2);

    // A fresh session on the same document, since the first one has already been typed in.
    SectionSession lines(document);
    lines.Click({21, 103});
    lines.TypeAtStartOfLine(U"I\rMZ\r");
    ASSERT_EQ(lines.Text(), u"I|MZ|HIH|");
    const CJXQPDF_TextObject &above = *lines.page().GetObjectAtIndex(0)->AsText(),
                             &typed = *lines.page().GetObjectAtIndex(1)->AsText();
    // Line spacing has to grow with the visible letters: between 9 and 15 for the plain font,
    // between 18 and 30 for the doubled one.
    EXPECT_GT(above.GetPosition().y - typed.GetPosition().y, 9 * times)
        << "as far apart as letters are large";
    EXPECT_LT(above.GetPosition().y - typed.GetPosition().y, 15 * times);
    EXPECT_EQ(typed.CountItems(), 2) << "no gaps behind wide letters";
  }
}

}  // namespace
