/*
 * Drives the edit manager as a user would, with clicks, drags and keys sent to a page view, and
 * checks what becomes of the page. Apart from the checks of ConstrainAspect and BuildGripRects,
 * the tests build a small PDF in an EditSession, act on it and then compare object boxes, content
 * or undo results. Order matters: a thing is selected before its grips are dragged, and page views
 * are removed before the document is read again for what was kept. Rectangles are written as left,
 * right, bottom, top, and y runs upwards. The tables of cases open a new session per case where
 * undo or leftover focus could mix them up.
 */
#include "editors/manager/edit_manager.h"

#include <gmock/gmock.h>

#include <functional>

#include "editors/manager/format_state.h"
#include "editors/manager/grips.h"
#include "editors/text/text_command.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/placed_objects.h"
#include "testing/edit_session.h"
#include "testing/lines_of_page.h"

namespace {

using test::EditSession;

// A filled square from 40 to 100 both ways, so its centre is at 70, 70 and its upper right corner
// at 100, 100. The drags below rely on these numbers.
constexpr std::string_view kSquare = "1 0 0 rg 40 40 60 60 re f";

// Reads the content stream from the document itself, not from the objects of the open page, so it
// shows only what has been written back.
std::string StoredContent(EditSession& session) {
  return std::string(CJXQPDF_StreamReader(session.document().GetPage(0)->GetStreamFor("Contents")).GetText());
}

TEST(EditManager, ClickingChangesNothing) {
  EditSession session("0 0 1 RG 2 w 20 150 m 180 170 l S\n1 0 0 rg 40 40 60 60 re f");
  const std::string stored = StoredContent(session);
  // The points lie on the slanted line (at x 100 it has y 160), inside the square, on its left
  // side and on empty paper.
  for (const CJXQ_PointF at : {CJXQ_PointF{100, 160}, {70, 70}, {40, 70}, {190, 10}}) session.Click(at);
  // Edits have to be in the document once the views are gone, so the comparison comes after this
  // and would notice a page that was rewritten without need.
  session.sdk().RemoveAllPageViews();
  EXPECT_EQ(StoredContent(session), stored);
  EXPECT_FALSE(session.undo.Undo());
}

TEST(EditManager, DragsByThePartUnderThePointer) {
  struct Case {
    const char* what;
    CJXQ_PointF from, to;
    CJXQ_FloatRect expected;
  };
  // The square spans 40 to 100. Moving by 20, -10 gives 60 to 120 and 30 to 90. The corner follows
  // the pointer both ways, while the side takes only the 30 across and ignores the 40 upwards. The
  // rotate grip sits 12 above the top side, at y 112.
  const Case cases[] = {
      {"inside: moved", {70, 70}, {90, 60}, {60, 120, 30, 90}},
      {"a corner: resized", {100, 100}, {130, 110}, {40, 130, 40, 110}},
      {"a side: one way", {100, 70}, {130, 110}, {40, 130, 40, 100}},
      {"the rotate grip: a quarter turn, to the right", {70, 112}, {112, 70}, {40, 100, 40, 100}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EditSession session(kSquare);
    const std::string untouched = session.Content();
    // Selects the square first, since the corner, side and rotate cases start on parts of the
    // frame of a selected object.
    session.Click({70, 70});
    EXPECT_EQ(session.selected, pdf::SelectionKind::Path);
    session.Drag(c.from, c.to);
    const CJXQ_FloatRect rect = session.Handle(0).GetObjectRect();
    EXPECT_NEAR(rect.left, c.expected.left, 0.1);
    EXPECT_NEAR(rect.right, c.expected.right, 0.1);
    EXPECT_NEAR(rect.bottom, c.expected.bottom, 0.1);
    EXPECT_NEAR(rect.top, c.expected.top, 0.1);
    // A quarter turn maps the square onto its own box, so the four checks above would pass even if
    // nothing had happened. Only the content tells the difference.
    EXPECT_NE(session.Content(), untouched);
    EXPECT_TRUE(session.undo.Undo());
    EXPECT_EQ(session.Content(), untouched);
  }
}

constexpr std::string_view kHelvetica =
    "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>";

TEST(EditManager, AllIsSelectedAlsoIfAllWasSelected) {
  EditSession session("20 20 40 20 re f BT /F 10 Tf 70 90 Td (Text) Tj ET", kHelvetica);
  // A click on empty paper, so that the first Ctrl+A starts with neither object selected.
  session.Click({190, 10});
  // The second Ctrl+A finds both objects selected already. It must keep them so, or Delete would
  // leave something behind.
  for (int i = 0; i < 2; ++i) session.view.OnKeyDown('A', pdf::kCtrlKey);
  session.view.OnKeyDown(pdf::key::kDelete, 0);
  EXPECT_EQ(session.page().CountObjects(), 0u);
}

// The first letter lies within a corner of the frame.
TEST(EditManager, AClickOnALetterStartsTyping) {
  EditSession session("BT /F 10 Tf 70 90 Td (Text) Tj ET", kHelvetica);
  session.Click({71, 96});
  ASSERT_TRUE(session.manager().GetFocusHandle());
  // Without kActive the text has the focus for typing but isn't taken as a whole, so Delete would
  // remove a letter and not the object.
  EXPECT_FALSE(session.manager().GetFocusHandle()->Has(editors::handle_flag::kActive));
}

// Nobody hits a letter exactly: the next key must not take the whole text.
TEST(EditManager, AClickBesideATextIsForTypingAndADragTakesItsFrame) {
  // Each case presses at one point, releases at another, then sends Delete and types an A. The
  // resulting lines show where the caret was: "Aext" means before the T, "TextA" behind the last
  // letter, and an empty page means that the whole text was selected and deleted.
  constexpr std::string_view kText = "BT /F 10 Tf 70 90 Td (Text) Tj ET";
  const struct {
    const char* what;
    std::string content;
    // The way from press to release; zero makes it a plain click. The case with 1.5, -1 must still
    // count as a click, while 20, 0 is a real drag.
    CJXQ_PointF at, way;
    std::u16string_view expected;  // after Delete and an "A"
    // A click made beforehand to set a caret or a focus. At 82, 94 the caret lands behind "Te", as
    // these letters take 11.67 units from x 70. Shift and a click before the text then select
    // both, so Delete and the A leave "Axt".
    std::optional<CJXQ_PointF> clicked_before = {};
    pdf::EventFlags keys = 0;
  } cases[] = {
      {"right before it", "", {68, 94}, {}, u"Aext|"},
      {"some way before it", "", {62, 94}, {}, u"Aext|"},
      {"some way before it, with Shift", "", {62, 94}, {}, u"Aext|", {}, pdf::kShiftKey},
      {"between the grips, with Shift and a caret in it",
       "",
       {66, 92},
       {},
       u"Axt|",
       CJXQ_PointF{82, 94},
       pdf::kShiftKey},
      {"the same on a white page",
       "1 g 0 0 200 200 re f 0 g ",
       {66, 92},
       {},
       u"Axt|",
       CJXQ_PointF{82, 94},
       pdf::kShiftKey},
      {"the same on a panel",
       "0.9 g 40 60 90 70 re f 0 g ",
       {66, 92},
       {},
       u"Axt|",
       CJXQ_PointF{82, 94},
       pdf::kShiftKey},
      {"behind it, with a hand that trembles", "", {92, 94}, {1.5f, -1}, u"TextA|"},
      {"behind it, on a white page", "1 g 0 0 200 200 re f 0 g ", {94, 94}, {}, u"TextA|"},
      {"below one that runs upwards", "0 1 -1 0 160 0 cm ", {66, 68}, {}, u"A|ext|"},
      {"behind it, on the frame of the one above",
       "BT /F 16 Tf 70 102 Td (Title) Tj ET ",
       {90, 97},
       {},
       u"Title|TextA|",
       CJXQ_PointF{80, 107}},
      {"in the box behind a label", "92 85 50 16 re S ", {95, 94}, {}, u"Text|", CJXQ_PointF{80, 94}},
      {"on the frame above it", "", {80, 100}, {}, u"", CJXQ_PointF{80, 94}},
      {"a drag", "", {68, 94}, {20, 0}, u""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The extra content comes first and so lies below the text. Its cm also applies to the text:
    // with "0 1 -1 0 160 0" the start at 70, 90 goes to 70, 70 and the text runs upwards from
    // there.
    EditSession session(c.content + std::string(kText), kHelvetica);
    if (c.clicked_before) session.Click(*c.clicked_before);
    session.Drag(c.at, c.at + c.way, c.keys);
    session.view.OnKeyDown(pdf::key::kDelete, 0);
    session.manager().OnText(&session.view, u"A");
    // Ends the typing before the lines of the page are read.
    session.manager().DropFocus(&session.view, /*keep_hover=*/false);
    EXPECT_EQ(test::LinesOf(session.page()), c.expected);
  }
}

TEST(EditManager, KeysGoOnWithWhatWasTypedIntoASelectedText) {
  EditSession session("BT /F 10 Tf 70 90 Td (Text) Tj ET", kHelvetica);
  session.Click({80, 94});
  // The first click puts a caret into the text; this one, on the frame above the letters, takes
  // the text as a whole.
  session.Click({80, 100});
  ASSERT_TRUE(session.manager().GetFocusHandle()->Has(editors::handle_flag::kActive));
  ASSERT_TRUE(session.manager().OnText(&session.view, u"A"));
  // Backspace must remove only the A just typed. Were the text still treated as a selected object,
  // the page would end up empty.
  session.view.OnKeyDown(pdf::key::kBackSpace, 0);
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  EXPECT_EQ(test::LinesOf(session.page()), u"Text|");
}

TEST(EditManager, ASwiftPointerSelectsAsFarAsTheLastLetter) {
  EditSession session("BT /F 10 Tf 70 90 Td (Text) Tj ET", kHelvetica);
  session.view.OnLButtonDown({70, 94}, 0);
  // A single move jumps from the start of the text to x 180, far beyond its end near 89.5, with no
  // stop over a letter.
  session.view.OnMouseMove({180, 94}, 0);
  session.view.OnLButtonUp({180, 94}, 0);
  ASSERT_TRUE(session.manager().OnText(&session.view, u"A"));
  // "Text" is about 19.5 wide at this size and an A about 6.7. A width below 16 shows that the A
  // replaced letters and wasn't added to them.
  EXPECT_LT(session.Handle(0).GetObjectRect().Width(), 16);
}

// A table with a slanted text can't be edited as a whole: its texts are like others on the page.
TEST(EditManager, NumbersInTheColumnOfAnyTableKeepTheirEnd) {
  // The right column spans 150 to 250, and its numbers are set by their right end. A digit is 5.56
  // wide here, so 1250 ends at 222.76 + 22.24 = 245 and 80 at 233.88 + 11.12 = 245. "Paid" is
  // turned by about 15 degrees.
  EditSession session(
      "50 700 100 30 re S 150 700 100 30 re S 50 670 100 30 re S 150 670 100 30 re S "
      "50 640 100 30 re S 150 640 100 30 re S 50 610 100 30 re S 150 610 100 30 re S "
      "BT /F 10 Tf 55 710 Td (Goods) Tj 0 -30 Td (Tea) Tj 0 -30 Td (Silk) Tj 0 -30 Td (Salt) Tj ET "
      "BT /F 10 Tf 0.966 0.259 -0.259 0.966 180 706 Tm (Paid) Tj ET "
      "BT /F 10 Tf 222.76 680 Td (1250) Tj 11.12 -30 Td (80) Tj -2.56 -30 Td (475) Tj ET",
      "/MediaBox[0 0 595 842]" + std::string(kHelvetica));
  for (const auto& handle : session.manager().GetRegistry().GetPageHandles(&session.view))
    ASSERT_FALSE(handle->IsTableHandle());
  // Hits the 80, whose baseline is at y 650. The text typed next makes it longer, and it must grow
  // to the left.
  session.Click({235, 654});
  ASSERT_TRUE(session.manager().OnText(&session.view, u"1,000,"));
  session.manager().DropFocus(&session.view, /*keep_hover=*/false);
  CJXQ_FloatRect typed;
  // The typed text may consist of several objects, so their boxes are joined. Testing at the box's
  // own middle x leaves only the height to decide: y 653 crosses the row of the 80, and left > 150
  // keeps out the first column.
  for (const auto& object : session.page().GetObjects()) {
    const CJXQ_FloatRect& box = object->GetPaintedBox();
    if (object->IsText() && box.left > 150 && box.ContainsPoint(box.Center().x, 653))
      typed.UnionNonEmpty(box);
  }
  EXPECT_GT(typed.Width(), 30);
  // The end stays at 245, where the 80 ended before the typing.
  EXPECT_NEAR(typed.right, 245, 1);
}

// The grip is above the room that the text takes up, however it is turned.
TEST(EditManager, TextTurnsByItsGrip) {
  // The second matrix has the cosine 0.8 and the sine 0.6, a turn of 36.87 degrees to the left.
  for (const auto& [matrix, angle] :
       {std::pair("1 0 0 1 70 90", 0.0f), std::pair("0.8 0.6 -0.6 0.8 70 90", 36.87f)}) {
    SCOPED_TRACE(angle);
    EditSession session("BT /F 20 Tf " + std::string(matrix) + " Tm (Text) Tj ET", kHelvetica);
    session.Click(session.Handle(0).GetBoundingRect().Center());
    const CJXQ_FloatRect box = session.Handle(0).GetBoundingRect();
    // The distance from the centre of the box to the rotate grip, which sits 12 above the top
    // side.
    const float reach = box.Height() / 2 + 12;
    session.Drag(box.Center() + CJXQ_PointF{0, reach}, box.Center() + CJXQ_PointF{reach, 0});
    // Rotation counts to the left, so a quarter turn to the right appears as 270 more: 0 becomes
    // 270 and 36.87 becomes 306.87.
    EXPECT_NEAR(session.Handle(0).GetRotation(), angle + 270, 1);
  }
}

// Both pages show the same form.
TEST(EditManager, TextInFormsCanBeEditedOnOnePage) {
  test::PdfBuilder pdf;
  const std::string form =
      pdf.AddStream("/Type/XObject/Subtype/Form/BBox[0 0 200 200]" + std::string(kHelvetica),
                    "0 0 1 rg 10 10 30 30 re f BT /F 20 Tf 70 90 Td (Text) Tj ET");
  // Both pages name the same form object, so a change written into that object would show on both.
  for (int i = 0; i < 2; ++i) pdf.AddPage("/Fm Do", "/Resources<</XObject<</Fm " + form + ">>>>");
  EditSession session(EditSession::File{pdf.Build()});
  // Loads the page anew from the document and counts the letters inside forms too, where a loop
  // over the page's own objects would find only the form.
  const auto count_letters = [&](int index) {
    CJXQPDF_Page page;
    page.Load(&session.document(), session.document().GetPage(index));
    page.ParseContent();
    int letters = 0;
    pdf::VisitObjects(page, [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix&) {
      if (object.IsText()) letters += object.AsText()->CountChars();
    });
    return letters;
  };
  session.Click({90, 97});
  EXPECT_EQ(session.selected, pdf::SelectionKind::Text);
  EXPECT_TRUE(session.manager().OnText(&session.view, u"ab"));
  // Has to come before the counting, which reads the document and not the open view.
  session.sdk().RemoveAllPageViews();
  // The four letters of "Text" and the two typed ones. The other page keeps its four, so the
  // edited page must have got a form of its own.
  EXPECT_EQ(count_letters(0), 6);
  EXPECT_EQ(count_letters(1), 4);
}

// A quarter turn to the right, about the centre of all that is selected.
TEST(EditManager, HiddenThingsCannotBeSelectedButStayOnThePage) {
  EditSession session("BT /F 20 Tf 20 150 Td (Text) Tj ET " + std::string(kSquare), kHelvetica);
  session.Click({40, 157});
  EXPECT_TRUE(session.manager().OnText(&session.view, u"ab"));
  // Though only the text was clicked, the square must be out of reach as well: neither click below
  // may select anything.
  ASSERT_TRUE(session.manager().ToggleHidden(&session.view));
  // Reset by hand, so that the check after the clicks tells of these clicks alone and not of the
  // earlier selection.
  session.selected = pdf::SelectionKind::None;
  for (const CJXQ_PointF at : {CJXQ_PointF{40, 157}, {70, 70}}) session.Click(at);
  EXPECT_EQ(session.selected, pdf::SelectionKind::None);
  // Pages are written here while things are hidden, which must not drop them from the content.
  EXPECT_TRUE(session.manager().WriteEditedPages());

  ASSERT_TRUE(session.manager().ToggleHidden(&session.view));
  session.Click({70, 70});
  EXPECT_EQ(session.selected, pdf::SelectionKind::Path);
  // Hidden once more before the views go, so the counts below show that hiding doesn't reach the
  // saved page.
  session.manager().ToggleHidden(&session.view);
  session.sdk().RemoveAllPageViews();
  CJXQPDF_Page page;
  page.Load(&session.document(), session.document().GetPage(0));
  page.ParseContent();
  int letters = 0, paths = 0;
  for (const auto& object : page.GetObjects()) {
    if (object->IsText()) letters += object->AsText()->CountChars();
    paths += object->AsPath() != nullptr;
  }
  // "Text" plus "ab": both the typing and the hidden objects have survived.
  EXPECT_EQ(letters, 6);
  EXPECT_EQ(paths, 1);
  EXPECT_FALSE(session.manager().ToggleHidden(nullptr));
}

TEST(EditManager, ACommandForTextEndsTheEditingOfOtherThings) {
  EditSession session(kSquare);
  session.Click({70, 70});
  ASSERT_TRUE(session.manager().GetFocusHandle());
  // The focus is on a path, to which a command of the text kind can't apply, so the manager is
  // expected to drop the focus.
  session.manager().GetFormatState().EditManagerRunCommand(TextCommand(CJXQPDF_SectionTextFormat()),
                                                           &session.view, editors::Kind::Text);
  EXPECT_FALSE(session.manager().GetFocusHandle());
}

TEST(EditManager, ACoarsePointerSelectsAPathByItsBox) {
  EditSession session("20 20 m 180 180 l S");
  // The exact pointer goes first, while no path is selected. The point 50, 150 lies inside the box
  // of the diagonal but some 70 units from the line, so only the coarse pointer may hit it.
  for (const bool is_coarse : {false, true}) {
    session.view.SetPageCoarseHitFlag(is_coarse);
    session.Click({50, 150});
    EXPECT_EQ(session.selected == pdf::SelectionKind::Path, is_coarse);
  }
}

TEST(EditManager, KnowsWhichPicturesThePageShowsTwice) {
  test::PdfBuilder pdf;
  // Each call adds a new stream object. The two pictures have equal data but are different
  // objects, so /A must not count as shared because of /B.
  const auto picture = [&] {
    return pdf.AddStream(
        "/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray", "a");
  };
  const std::string once = picture(), twice = picture();
  pdf.AddPage("q 40 0 0 40 10 10 cm /A Do Q q 40 0 0 40 80 10 cm /B Do Q q 40 0 0 40 10 80 cm /B Do Q",
              "/Resources<</XObject<</A " + once + "/B " + twice + ">>>>");
  EditSession session(EditSession::File{pdf.Build()});
  const EditHandleRegistry& registry = session.manager().GetRegistry();
  // One of the two places that show /B, covering 80 to 120 across and 10 to 50 upwards. The other
  // is above /A, at 80 to 120 upwards.
  CJXQPDF_EditHandle* const copy = registry.HitTest(&session.view, {100, 30});
  ASSERT_TRUE(copy);
  EXPECT_FALSE(registry.IsImageShared(*registry.HitTest(&session.view, {30, 30})));
  EXPECT_TRUE(registry.IsImageShared(*copy));
  // The handle comes from a hit test and not from a click, so the flag is set by hand before the
  // deletion.
  SetFlagBits(copy->flags, editors::handle_flag::kActive);
  ASSERT_TRUE(session.manager().GetEditorOf(copy)->DeleteHandle(copy));
  // With one of its two uses gone, /B is no longer shared. The answer must follow the deletion and
  // not the count found earlier.
  EXPECT_FALSE(registry.IsImageShared(*registry.HitTest(&session.view, {30, 100})));
}

TEST(Selection, MembersAreSortedAsSomebodyReadsUpwards) {
  EditSession session("10 150 20 20 re f 10 10 20 20 re f 150 10 20 20 re f");
  CJXQPDF_MixedEditHandle selection(&session.view);
  for (int i = 0; i < 3; ++i) selection.AddMember(&session.Handle(i));
  selection.SortMembersByPosition();
  std::vector<const CJXQPDF_EditHandle*> members;
  for (const auto& member : selection.GetMembers()) members.push_back(member.get());
  // The lowest row comes first and is read from left to right, then the row above. Handle 0 is
  // added first but stands highest, at y 150, so it ends up last.
  EXPECT_THAT(members, testing::ElementsAre(&session.Handle(1), &session.Handle(2), &session.Handle(0)));
}

TEST(EditManager, SeveralThingsTurnTogether) {
  // Two ways to the same quarter turn to the right about the common centre, so both can be held
  // against the same expected boxes.
  const std::pair<const char*, std::function<void(EditSession&, const CJXQ_FloatRect&)>> cases[] = {
      {"by the rotate grip",
       [](EditSession& session, const CJXQ_FloatRect& all) {
         const float reach = all.Height() / 2 + 12;
         session.Drag(all.Center() + CJXQ_PointF{0, reach}, all.Center() + CJXQ_PointF{reach, 0});
       }},
      {"by the application's angles",
       [](EditSession& session, const CJXQ_FloatRect&) {
         // The steps add up to 60 - 10 + 40 = 90 degrees. The last call, with false and no angle,
         // ends the turning, and all of it must become a single undo step.
         for (const float step : {60, -10, 40}) session.manager().OnRotateByAngle(&session.view, step, true);
         session.manager().OnRotateByAngle(&session.view, 0, false);
       }},
  };
  for (const auto& [what, turn] : cases) {
    SCOPED_TRACE(what);
    EditSession session("20 80 40 20 re f 100 80 40 20 re f BT /F 20 Tf 70 90 Td (Text) Tj ET",
                        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>");
    session.manager().SelectAllOnPage(&session.view);
    const CJXQ_FloatRect all = session.manager().GetFocusHandle()->GetBoundingRect();
    const CJXQ_PointF centre = all.Center();
    std::vector<CJXQ_FloatRect> expected;
    for (size_t i = 0; i < 3; ++i) {
      CJXQ_FloatRect rect = session.Handle(i).GetBoundingRect();
      // Maps x, y to y + cx - cy, -x + cx + cy, a quarter turn to the right that leaves the centre
      // in place. A point 10 above the centre lands 10 to its right.
      rect.Transform({0, -1, 1, 0, centre.x - centre.y, centre.y + centre.x});
      expected.push_back(rect);
    }
    const std::string untouched = session.Content();
    turn(session, all);
    for (size_t i = 0; i < 3; ++i) {
      const CJXQ_FloatRect rect = session.Handle(i).GetBoundingRect();
      EXPECT_NEAR(rect.left, expected[i].left, 0.1) << i;
      EXPECT_NEAR(rect.right, expected[i].right, 0.1) << i;
      EXPECT_NEAR(rect.bottom, expected[i].bottom, 0.1) << i;
      EXPECT_NEAR(rect.top, expected[i].top, 0.1) << i;
    }
    const std::string turned = session.Content();
    ASSERT_TRUE(session.undo.Undo());
    EXPECT_EQ(session.Content(), untouched);
    // A second undo must find nothing: three objects turned, yet only one step was recorded.
    EXPECT_FALSE(session.undo.Undo());
    ASSERT_TRUE(session.undo.Redo());
    EXPECT_EQ(session.Content(), turned);
  }
}

TEST(EditManager, EscapeGivesUpADrag) {
  EditSession session(kSquare);
  const std::string untouched = session.Content();
  session.Click({70, 70});
  session.view.OnLButtonDown({70, 70}, 0);
  session.view.OnMouseMove({90, 90}, 0);
  // Escape arrives while the button is still down. The release after it must not complete the
  // move.
  session.view.OnKeyDown(pdf::key::kEscape, 0);
  session.view.OnLButtonUp({90, 90}, 0);
  EXPECT_EQ(session.Content(), untouched);
}

TEST(EditManager, ArrowsMoveAsThePageIsShown) {
  // The expected shifts are in page space. A page with /Rotate 90 is shown turned to the right, so
  // left on the screen is down on the page: 0, -1. One press moves by one unit.
  const std::pair<const char*, CJXQ_PointF> cases[] = {
      {"", {-1, 0}}, {"/Rotate 90", {0, -1}}, {"/Rotate 180", {1, 0}}, {"/Rotate 270", {0, 1}}};
  for (const auto& [entries, moved_by] : cases) {
    SCOPED_TRACE(entries);
    EditSession session(kSquare, entries);
    session.Click({70, 70});
    const CJXQ_FloatRect before = session.Handle(0).GetObjectRect();
    session.view.OnKeyDown(pdf::key::kLeft, 0);
    const CJXQ_FloatRect after = session.Handle(0).GetObjectRect();
    EXPECT_NEAR(after.left - before.left, moved_by.x, 0.01);
    EXPECT_NEAR(after.bottom - before.bottom, moved_by.y, 0.01);
  }
}

TEST(EditManager, WhatWasDeletedComesBackToItsPlace) {
  EditSession session("1 g 10 10 30 30 re f 0.5 g 60 60 30 30 re f 0 g 120 120 30 30 re f");
  const std::string untouched = session.Content();
  // Deletes the middle square and then the first, which had places 1 and 0 in the list. Undo must
  // put them back in the opposite order, each at its place, for the content to match.
  for (const float at : {75.0f, 25.0f}) {
    session.Click({at, at});
    session.view.OnKeyDown(pdf::key::kDelete, 0);
  }
  EXPECT_EQ(session.page().CountObjects(), 1U);
  while (session.undo.Undo()) continue;
  EXPECT_EQ(session.Content(), untouched);
}

TEST(EditManager, PicturesAreChangedAndDeletedButNoScannedPage) {
  // The size holds the numbers for cm: width and height, then the offset. The text mode 3 Tr draws
  // nothing, as under a scan with recognised words. A picture counts as a scanned page when such
  // unseen words lie on it, even if it doesn't fill the paper. The last case closes a scan of its
  // own and then places the stamp on it.
  const struct {
    const char* what;
    std::string_view size, text;
    bool may_change;
  } cases[] = {
      {"a scan with its words", "200 0 0 200 0 0", "3 Tr (Over the hills) Tj", false},
      {"a picture below text", "200 0 0 200 0 0", "(Over the hills) Tj", true},
      {"a small picture beside unseen words", "50 0 0 50 80 80", "3 Tr (Over the hills) Tj", true},
      {"a scanned receipt", "100 0 0 100 10 10", "3 Tr (Over the hills) Tj", false},
      {"a stamp on a scan", "200 0 0 200 0 0 cm /P Do Q q 100 0 0 100 10 10", "3 Tr (Over the hills) Tj",
       true},
  };
  for (const auto& c : cases) {
    // Deleting and cutting are separate ways to lose the picture, so both are tried on a new
    // document.
    for (const int key : {pdf::key::kDelete, static_cast<int>('X')}) {
      SCOPED_TRACE(c.what);
      test::PdfBuilder pdf;
      const std::string picture = pdf.AddStream(
          "/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray", "a");
      pdf.AddPage(
          "q " + std::string(c.size) + " cm /P Do Q BT /F 12 Tf 20 20 Td " + std::string(c.text) + " ET",
          "/Resources<</XObject<</P " + picture +
              ">>/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>");
      EditSession session(EditSession::File{pdf.Build()});
      // This point lies in the picture of each case: the small one covers 80 to 130 and the
      // receipt 10 to 110. In the last case it must find the stamp and not the scan below.
      session.Click({100, 100});
      EXPECT_EQ(session.selected, pdf::SelectionKind::Image);
      CJXQPDF_EditHandle* const image = session.manager().GetFocusHandle();
      IJXQPDF_EditorBase& editor = *session.manager().GetEditorOf(image);
      const CJXQ_FloatRect rect = image->GetObjectRect(), other{40, 80, 40, 80};
      constexpr auto kUndoable = editors::Undoable::Yes;
      // The editor is called directly, so the refusal has to come from its own methods and not
      // from the handling of pointer or keys.
      EXPECT_EQ(editor.Flip(image, /*vertical=*/true, kUndoable), c.may_change);
      EXPECT_EQ(editor.Rotate(image, 90, rect, {}, /*bind_to_table=*/true, kUndoable), c.may_change);
      EXPECT_EQ(editor.Resize(image, rect, other, /*bind_to_table=*/true, kUndoable), c.may_change);
      EXPECT_EQ(editor.Move(image, rect, /*bind_to_table=*/true, kUndoable), c.may_change);
      if (!c.may_change) {
        EXPECT_EQ(editor.MoveToPage(image, other, &session.view), nullptr);
      }
      // Counted after the changes above, so the comparison is about the key alone.
      const size_t count = session.page().CountObjects();
      session.view.OnKeyDown(key, pdf::kCtrlKey);
      EXPECT_EQ(session.page().CountObjects(), c.may_change ? count - 1 : count);
    }
  }
}

// Undo items, the focus and the hover must not reach into a page that has gone.
TEST(EditManager, AClosedPageKeepsItsChangesAndEndsItsUndo) {
  EditSession session(kSquare);
  session.Click({70, 70});
  // Moves the square by 10, 20, so its left side goes from 40 to 50. This drag is finished and
  // must be kept.
  session.Drag({70, 70}, {80, 90});
  session.view.OnLButtonDown({80, 80}, 0);  // and in the middle of another drag
  session.view.OnMouseMove({60, 60}, 0);
  // Closes the page with the button still down and a drag by -20, -20 under way.
  session.sdk().RemoveAllPageViews();
  EXPECT_EQ(session.manager().GetFocusHandle(), nullptr);
  EXPECT_FALSE(session.undo.Undo());
  CJXQPDF_Page page;
  page.Load(&session.document(), session.document().GetPage(0));
  page.ParseContent();
  ASSERT_EQ(page.CountObjects(), 1U);
  // 50 is the result of the finished drag; the unfinished one would have given 30.
  EXPECT_NEAR(page.GetObjectAtIndex(0)->GetPaintedBox().left, 50, 0.1);
  CPDFSDK_ViewPage& again = session.Open(0);
  // The new view must find the square where it was left, at 50 to 110 across, and take the hover
  // without touching the closed one.
  EXPECT_TRUE(again.OnMouseMove({80, 80}, 0));
}

TEST(EditManager, MovedThingsStickToOthers) {
  EditSession session("20 20 40 40 re f 100 120 40 40 re f");
  session.Click({120, 140});
  session.Drag({120, 140}, {44, 140});  // its left edge at 24, four units from the other's
  EXPECT_NEAR(session.Handle(1).GetObjectRect().left, 20, 0.1);
  // The drag had no upward part, and sticking to the other square must not add one.
  EXPECT_NEAR(session.Handle(1).GetObjectRect().bottom, 120, 0.1);
}

TEST(EditManager, KeepsTheRatioOfARectangle) {
  constexpr CJXQ_FloatRect kRect{10, 50, 10, 30};  // twice as wide as high
  struct Case {
    int grip;
    CJXQ_PointF point, expected;
    bool done;
  };
  // Even grips are corners: 0 lower left, 2 lower right, 4 upper right. For grip 0 the fixed
  // corner is 50, 30; the point 30, 5 is 20 and 25 away, so the width of 20 stays and the height
  // becomes 10, giving 30, 20. An odd grip is a side and leaves the point alone.
  const Case cases[] = {
      {4, {90, 30}, {50, 30}, true},  // the smaller side decides
      {4, {70, 60}, {110, 60}, true}, {0, {30, 5}, {30, 20}, true},
      {2, {90, 20}, {30, 20}, true},  {4, {-10, -20}, {-10, 0}, true},  // beyond the fixed corner: mirrored
      {3, {90, 30}, {90, 30}, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.grip << ": " << c.point.x << ", " << c.point.y);
    CJXQ_PointF point = c.point;
    EXPECT_EQ(IJXQPDF_EditorBase::ConstrainAspect(kRect, c.grip, point), c.done);
    EXPECT_NEAR(point.x, c.expected.x, 0.001);
    EXPECT_NEAR(point.y, c.expected.y, 0.001);
  }
}

TEST(Grips, SidesNeedRoom) {
  // With 1 as second argument the square is too small for grips on its sides, and with 2 there is
  // room. Grip 1 then lies on the bottom side from 5 to 15, half of its 3 units above the edge and
  // half below.
  constexpr CJXQ_FloatRect kRect{0, 20, 0, 20};
  EXPECT_FALSE(BuildGripRects(kRect, 0));
  EXPECT_TRUE((*BuildGripRects(kRect, 1))[1].IsEmpty());
  EXPECT_EQ((*BuildGripRects(kRect, 2))[1], (CJXQ_FloatRect{5, 15, -1.5f, 1.5f}));
}

}  // namespace
