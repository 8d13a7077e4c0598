/*
 * Tests the editing of texts and shapes on small pages built in memory. Most tests open an
 * EditSession, send its view the presses and keys a user would, and then look at the page's
 * objects, the content generated from them and the undo stack. Comparing the generated content
 * before an edit and after its undo shows whether everything came back. The tests of composite
 * text and of handle geometry need no session and go through tables of cases.
 */
#include <gmock/gmock.h>

#include "editors/page_objects/composite_text.h"
#include "editors/page_objects/page_object_editor.h"
#include "editors/page_objects/shape_object.h"
#include "editors/page_objects/text_editing.h"
#include "graphics/device/render_device.h"
#include "host/session/undo_stack.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/color/pattern.h"
#include "pdf/page/path_object.h"
#include "pdf/page/shading_object.h"
#include "pdf/page/text_object.h"
#include "pdf/writing/content_generator.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"
#include "testing/test_rendering.h"

namespace {

using pdf::EditMode;

// A document of one page with its view open. The session is its own host: it supplies the undo
// stack and a clipboard that is just a string, so tests can read both directly.
struct EditSession : test::FormSession {
  explicit EditSession(std::string_view content, std::string_view entries = "")
      : test::FormSession(Build(content, entries)), view(Open(0)) {}
  static std::string Build(std::string_view content, std::string_view entries) {
    test::PdfBuilder pdf;
    const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    // The entries go into the page's dictionary beside its resources, such as "/Rotate 90".
    pdf.AddPage(content, "/Resources<</Font<</F " + font + ">>>>" + std::string(entries));
    return pdf.Build();
  }

  pdf::UndoRecorder* GetUndoRecorder() override { return &undo; }
  bool SetClipboardText(std::u16string_view text) override {
    clipboard = text;
    return true;
  }
  std::u16string GetClipboardText() override { return clipboard; }

  pdf::PageObjectEditor& Editor(EditMode mode) {
    // The mode must be set before GetObjects, which makes its list for the mode it finds.
    sdk().SetEditMode(mode);
    pdf::PageObjectEditor& editor = pdf::PageObjectEditor::Of(*environment);
    editor.GetObjects(view);  // parses the page
    return editor;
  }
  CJXQPDF_Page& Page() { return *view.PageViewGetPDFPage(); }
  std::string Text(size_t index) {
    // Each UTF-16 unit is cut down to one char below, so this suits ASCII texts only. The index
    // counts all objects of the page, not just texts.
    const std::u16string text = Page().GetObjectAtIndex(index)->AsText()->GetUnicodeText();
    return {text.begin(), text.end()};
  }
  // Generated from the page's objects at each call, so it shows their present state even before
  // EndEditing has written anything.
  std::string Content() { return CJXQPDF_ContentGenerator(&Page()).GetContentText(); }

  // Declared before view, and so ready when the constructor opens the page.
  host::UndoStack undo;
  std::u16string clipboard;
  CPDFSDK_ViewPage& view;
};

// Kernings stand among the character codes as entries of their own, and the answer is the number
// of entries removed. In a b k c with the cursor at 1, b goes, and the kerning that followed it
// goes too: a c is left and the answer is 2. Asking for more entries than there are removes none
// and answers 0.
TEST(CompositeText, DeletingTakesKerningsThatWouldBeLeftOver) {
  constexpr uint32_t k = pdf::kKerningCode;
  struct Case {
    const char* what;
    std::vector<uint32_t> before;
    int cursor;
    int count;  // 0: DeleteAtCursor
    std::vector<uint32_t> after;
    int answer;
  };
  const Case cases[] = {
      {"the last letter of a run", {'a', 'b', k, 'c'}, 1, 0, {'a', 'c'}, 2},
      {"the only letter before a kerning", {'a', k, 'c'}, 0, 0, {'c'}, 2},
      {"a kerning takes the letter before it", {'a', 'b', k, 'c'}, 2, 0, {'a', 'c'}, 2},
      {"one kerning in the middle", {'a', k, 'b', 'c'}, 1, 1, {'a', 'c'}, 1},
      {"more than there are", {'a', 'b'}, 1, 2, {'a', 'b'}, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    CJXQPDF_TextObject text;
    text.SetCharCodes(c.before, std::vector<float>(c.before.size(), 50));
    CPDFSDK_CompositeText composite(text);
    composite.cursor = c.cursor;
    EXPECT_EQ(c.count ? composite.DeleteCount(c.count) : composite.DeleteAtCursor(), c.answer);
    EXPECT_EQ(text.GetCharCodes(), c.after);
  }
}

// The text is shown in two runs with a kerning between them, so undo has more to restore than the
// letters.
TEST(TextPageObject, TypesDeletesAndUndoes) {
  EditSession session("BT /F 20 Tf 20 100 Td [(Ha) -30 (t)] TJ ET");
  pdf::PageObjectEditor& editor = session.Editor(EditMode::PageObjects);
  const std::string untouched = session.Content();
  // The text starts at x = 20, so a press at 22 puts the cursor before the H. One step right then
  // places the X after it: HXat.
  session.view.OnLButtonDown({22, 105}, 0);
  session.view.OnLButtonUp({22, 105}, 0);
  ASSERT_EQ(editor.GetObjects(session.view).size(), 1U);
  session.view.OnKeyDown(pdf::key::kRight, 0);
  session.view.OnChar('X', 0);
  EXPECT_EQ(session.Text(0), "HXat");
  session.view.OnKeyDown(pdf::key::kBackSpace, 0);
  EXPECT_EQ(session.Text(0), "Hat");
  session.view.OnKeyDown('A', pdf::kCtrlKey);
  session.view.OnKeyDown('X', pdf::kCtrlKey);
  EXPECT_EQ(session.clipboard, u"Hat");
  EXPECT_EQ(session.Text(0), "");
  session.view.OnChar('Z', 0);  // what was emptied can still be typed into
  EXPECT_EQ(session.Text(0), "Z");
  while (session.undo.Undo()) continue;
  // Text would not show a lost kerning; the generated content does.
  EXPECT_EQ(session.Content(), untouched);
  while (session.undo.Redo()) continue;
  EXPECT_EQ(session.Text(0), "Z");
}

// U+FFFF is a noncharacter in Unicode. All text is selected when it is typed, so this also checks
// that the selection isn't deleted before the character is refused. Undo has nothing to do, hence
// nothing was recorded.
TEST(TextPageObject, ACharacterThatNoFontHasChangesNothing) {
  EditSession session("BT /F 20 Tf 20 100 Td (Hat) Tj ET");
  session.Editor(EditMode::PageObjects);
  session.view.OnLButtonDown({22, 105}, 0);
  session.view.OnLButtonUp({22, 105}, 0);
  session.view.OnKeyDown('A', pdf::kCtrlKey);
  EXPECT_FALSE(session.view.OnChar(0xFFFF, 0));
  EXPECT_EQ(session.Text(0), "Hat");
  EXPECT_FALSE(session.undo.Undo());
}

TEST(TextPageObject, ArrowKeysMoveItAnyDistance) {
  EditSession session("BT /F 20 Tf 20.1 100 Td (Hat) Tj ET");
  pdf::PageObjectEditor& editor = session.Editor(EditMode::PageObjects);
  auto& text = static_cast<CPDFSDK_TextPageObject&>(*editor.GetObjects(session.view)[0]);
  // Selected as a whole, the text itself is moved by the arrow keys, not its cursor.
  text.selected = true;
  for (int i = 0; i < 120; ++i) text.OnKeyDown(pdf::key::kRight, 0);
  // 120 steps of 1 from 20.1 give 140.1: the fraction of the start is kept and the steps add up
  // without drift.
  EXPECT_NEAR(text.GetPDFObject().AsText()->GetPosition().x, 140.1f, 0.01f);
}

TEST(TextPageObject, GetsItsOwnColoursBackNotTheirLikes) {
  // Filled in CMYK and stroked in grey. Setting an RGB colour replaces these, and undo must bring
  // back the same colour spaces and numbers, not an RGB colour that looks alike. The comparison of
  // content would show the difference.
  EditSession session("BT 2 Tr 0.2 0.4 0 0.1 k 0.5 G /F 20 Tf 20 100 Td (Hat) Tj ET");
  pdf::PageObjectEditor& editor = session.Editor(EditMode::PageObjects);
  const std::string untouched = session.Content();
  pdf::TextAttributes attributes;
  attributes.color = 0xFF0000;
  ASSERT_TRUE(editor.GetObjects(session.view)[0]->SetTextAttributes(attributes));
  const std::string red = session.Content();
  EXPECT_NE(red, untouched);
  ASSERT_TRUE(session.undo.Undo());
  EXPECT_EQ(session.Content(), untouched);
  ASSERT_TRUE(session.undo.Redo());
  EXPECT_EQ(session.Content(), red);
}

TEST(TextPageObject, IsMovedByItsBorderAndStaysOnThePage) {
  EditSession session("BT /F 20 Tf 20 100 Td (Hat) Tj ET");
  pdf::PageObjectEditor& editor = session.Editor(EditMode::PageObjects);
  const CJXQ_FloatRect box = editor.GetObjects(session.view)[0]->GetRect();
  // Half a unit left of the box, so the press takes hold of the border and not of the letters.
  const CJXQ_PointF border{box.left - 0.5f, box.Center().y};
  session.view.OnLButtonDown(border, 0);
  session.view.OnMouseMove(border + CJXQ_PointF{500, 10}, 0);
  session.view.OnLButtonUp(border + CJXQ_PointF{500, 10}, 0);
  const CJXQ_FloatRect moved = editor.GetObjects(session.view)[0]->GetRect();
  // The way of 500 to the right is cut short near 199, while the 10 upwards are kept in full: the
  // limit works on each direction by itself.
  EXPECT_NEAR(moved.right, 199, 1.5);
  EXPECT_NEAR(moved.bottom, box.bottom + 10, 0.01);
  ASSERT_TRUE(session.undo.Undo());
  EXPECT_EQ(session.Page().GetObjectAtIndex(0)->AsText()->GetPosition(), (CJXQ_PointF{20, 100}));
}

TEST(PageObjectIterator, StepsByPosition) {
  EditSession session("0 0 9 9 re f 0 20 9 9 re f 0 40 9 9 re f");
  const auto& objects = session.Editor(EditMode::PathObjects).GetObjects(session.view);
  for (const bool wrap : {false, true}) {
    const CPDFSDK_PageObjectIterator iterator(objects, nullptr, {.wrap = wrap});
    int position = -1;
    // From -1 the positions run 0, 1, 2. The next step gives 0 again with wrap, and otherwise -1
    // with a null object.
    for (const int wanted : {0, 1, 2, wrap ? 0 : -1}) {
      CPDFSDK_PageObject* const found = iterator.Next(position);
      EXPECT_EQ(position, wanted);
      EXPECT_EQ(found, wanted < 0 ? nullptr : iterator.GetObjects()[wanted]);
    }
    position = 0;
    // Going back from the first object works only with wrap.
    EXPECT_EQ(iterator.Previous(position) != nullptr, wrap);
  }
}

TEST(GeometryPageObject, DeletedNeighboursComeBackToTheirPlaces) {
  EditSession session("0 0 20 20 re f 40 40 20 20 re f 80 80 20 20 re f");
  session.Editor(EditMode::PathObjects);
  const std::string untouched = session.Content();
  // The first deletion takes index 0, and the second square then moves from index 1 to 0, so both
  // are stored with index 0. Undo runs in reverse: the second returns to 0, then the first to 0,
  // which pushes the second back to 1.
  for (const float at : {10.0f, 50.0f}) {
    session.view.OnLButtonDown({at, at}, 0);
    session.view.OnLButtonUp({at, at}, 0);
    session.view.OnKeyDown(pdf::key::kDelete, 0);
  }
  EXPECT_EQ(session.Page().CountObjects(), 1U);
  while (session.undo.Undo()) continue;
  EXPECT_EQ(session.Content(), untouched);
  session.sdk().RemoveAllPageViews();
  EXPECT_FALSE(session.undo.Redo());  // the page is closed
}

// Corners are given as left, bottom, right, top, with y upwards. Pulling LeftTop by (10, 5) moves
// left from 10 to 20 and top from 60 to 65, while right and bottom stay. Side handles ignore the
// travel along their side. Pulling Right by -200 would turn the box over, so its width stops at
// 0.01.
TEST(GeometryPageObject, HandlesResizeAboutTheOppositeSide) {
  const CJXQ_FloatRect box = CJXQ_FloatRect::FromCorners(10, 10, 110, 60);
  struct Case {
    pdf::ShapeHandle handle;
    CJXQ_PointF travel;
    CJXQ_FloatRect after;
  };
  const Case cases[] = {
      {pdf::ShapeHandle::LeftTop, {10, 5}, CJXQ_FloatRect::FromCorners(20, 10, 110, 65)},
      {pdf::ShapeHandle::RightBottom, {10, 5}, CJXQ_FloatRect::FromCorners(10, 15, 120, 60)},
      {pdf::ShapeHandle::Top, {10, 5}, CJXQ_FloatRect::FromCorners(10, 10, 110, 65)},
      {pdf::ShapeHandle::Left, {10, 5}, CJXQ_FloatRect::FromCorners(20, 10, 110, 60)},
      {pdf::ShapeHandle::Inside, {10, 5}, CJXQ_FloatRect::FromCorners(20, 15, 120, 65)},
      {pdf::ShapeHandle::Right, {-200, 0}, CJXQ_FloatRect::FromCorners(10, 10, 10.01f, 60)},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(static_cast<int>(c.handle));
    // The drag starts at (50, 50) for each handle, since only the travel counts, not where the
    // handle was gripped.
    const CJXQ_Matrix step = pdf::StepOfHandle(c.handle, box, {50, 50}, CJXQ_PointF{50, 50} + c.travel);
    const CJXQ_FloatRect after = step.TransformRect(box);
    EXPECT_NEAR(after.left, c.after.left, 0.001);
    EXPECT_NEAR(after.right, c.after.right, 0.001);
    EXPECT_NEAR(after.bottom, c.after.bottom, 0.001);
    EXPECT_NEAR(after.top, c.after.top, 0.001);
  }
}

TEST(GeometryPageObject, ItsHandlesStayBesideIt) {
  EditSession session("20 20 40 40 re f");
  pdf::PageObjectEditor& editor = session.Editor(EditMode::PathObjects);
  session.view.OnLButtonDown({40, 40}, 0);
  session.view.OnLButtonUp({40, 40}, 0);
  CJXQ_DIBitmap picture = test::WhitePicture(session.Page());
  CJXQ_GeDevice device;
  device.Attach(&picture);
  // The page's own content is not rendered here, so the pixels found below come from the editor
  // alone.
  editor.Draw(session.view, device, test::PageToPicture(session.Page()), {});
  // Starting values from the wrong ends: if nothing were drawn, both checks would fail.
  int left = 200, right = 0;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      if ((picture.GetPixel(x, y) & 0xFFFFFF) == 0xFFFFFF) continue;
      left = std::min(left, x);
      right = std::max(right, x);
    }
  }
  // The square reaches from 20 to 60, and its frame and handles about 2 beyond on either side.
  EXPECT_NEAR(left, 18, 3);
  EXPECT_NEAR(right, 62, 3);
}

TEST(GeometryPageObject, DrawsNewShapesOnTopAndUndoesThem) {
  struct Case {
    int tool;
    size_t points;
    bool gradient;
  };
  for (const Case& c :
       {Case{5, 2, false}, Case{6, 5, false}, Case{7, 17, false}, Case{8, 13, false}, Case{15, 17, true}}) {
    SCOPED_TRACE(c.tool);
    EditSession session("0 0 20 20 re f", "/Rotate 90");
    session.sdk().SetEditTool(c.tool);
    // The mode lists no page objects, yet the shape is drawn: the tool alone decides that.
    session.Editor(EditMode::Annotations);
    session.view.OnLButtonDown({30, 30}, 0);
    session.view.OnMouseMove({130, 80}, 0);
    session.view.OnLButtonUp({130, 80}, 0);
    ASSERT_EQ(session.Page().CountObjects(), 2U);
    // The last object is painted last, so index 1 puts the new shape on top of the old square.
    const CJXQPDF_PageObject& made = *session.Page().GetObjectAtIndex(1);
    ASSERT_EQ(made.IsShading(), c.gradient);
    // A gradient is a shading cut to the drawn shape, so its outline is found in the clip path.
    const CJXQPDF_Path& path = c.gradient ? made.clip_path->paths.Top().path : made.AsPath()->path;
    EXPECT_EQ(path->size(), c.points);
    if (c.gradient) {
      const CJXQPDF_Dictionary* const shading = made.AsShading()->shading->shading_object()->GetDict();
      // Coords holds x0, y0, x1, y1. The drag spans x from 30 to 130, with its middle at 80, and y
      // from 30 to 80, which with the added 10 gives a length of 60.
      const CJXQPDF_Array& ends = *shading->GetArrayFor("Coords");
      EXPECT_NEAR(ends.GetNumberAt(0), 80, 0.01);  // upright on the page, level on the screen
      EXPECT_NEAR(std::abs(ends.GetNumberAt(3) - ends.GetNumberAt(1)), 50 + 2 * (1 + 4),
                  0.01);  // with its line, and beyond
    }
    ASSERT_TRUE(session.undo.Undo());
    EXPECT_EQ(session.Page().CountObjects(), 1U);
    ASSERT_TRUE(session.undo.Redo());
    // Redo must bring back the very same object, not a copy, since wrappers are filed by its
    // address.
    EXPECT_EQ(session.Page().GetObjectAtIndex(1), &made);
  }
}

}  // namespace
