/*
 * Each test builds a small PDF in memory, opens it for content editing and drives the editors
 * through their own calls, through commands or through mouse events. It then looks at the page
 * objects, at the page's regenerated content text or at the document read afresh. Editors record
 * their changes in the session's undo stack, so many tests undo until nothing is left and compare
 * the result with the start. The first editing tests repeat their steps for objects on the page
 * and in forms with different matrices, because rectangles are given on the page while the objects
 * keep the form's coordinates.
 */
#include <gmock/gmock.h>

#include "editors/images/image_editor.h"
#include "editors/images/object_pictures.h"
#include "editors/manager/edit_manager.h"
#include "editors/paths/clip_path_editor.h"
#include "editors/paths/path_editor.h"
#include "editors/paths/shading_editor.h"
#include "host/session/undo_stack.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/removed_objects.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/path_object.h"
#include "pdf/writing/content_generator.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

using editors::Kind;
using editors::Undoable;

// The same image, path and shading on the page or in a form; two more pages show the form too.
constexpr std::string_view kObjects =
    "q 30 0 0 20 10 10 cm /Im Do Q\n"
    "q 2 w 1 0 0 RG 0 1 0 rg 60 10 m 90 10 l 90 40 l b Q\n"
    "q 110 10 30 20 re W n /Sh sh Q\n";

// The outline is 10 wide and centred on the edge at x = 20, so on the left it covers 15 to 25. Its
// outer half lies on bare page and its inner half, 20 to 25, over the fill.
constexpr std::string_view kFaintSquare = "/Faint gs 10 w 1 0 0 RG 0 1 0 rg 20 20 40 40 re b";

// A session in content editing mode whose page 0 shows the given content. The mode is set before
// the manager opens the page, and the handles that the tests ask for come from the manager's
// registry for this view.
struct ContentSession : test::FormSession {
  // Marks a finished PDF. Without this wrapper a string of file bytes would be taken for page
  // content and wrapped in another file.
  struct File {
    std::string bytes;
  };
  explicit ContentSession(std::string_view content) : ContentSession(File{Build(content)}) {}
  explicit ContentSession(const File& file) : test::FormSession(file.bytes), view(Open(0)) {
    sdk().SetEditMode(pdf::EditMode::Content);
    manager().OpenPage(view);
  }
  // Page 0 gets the caller's content. Pages 1 and 2 share its resources, so all three refer to one
  // form object, and a change to that form's stream would show on each of them.
  static std::string Build(std::string_view content) {
    test::PdfBuilder pdf;
    const std::string image = pdf.AddStream(
        "/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray", "x");
    const std::string function = pdf.Add("<</FunctionType 2/Domain[0 1]/C0[0 0 0]/C1[1 1 1]/N 1>>");
    const std::string shading =
        pdf.Add("<</ShadingType 2/ColorSpace/DeviceRGB/Coords[110 0 140 0]/Function " + function +
                "/Extend[true true]>>");
    const std::string resources = "/XObject<</Im " + image + ">>/Shading<</Sh " + shading + ">>";
    // The form has resources of its own, with the image and the shading but without /Fm, so it
    // can't draw itself.
    const std::string form = pdf.AddStream(
        "/Type/XObject/Subtype/Form/BBox[0 0 200 200]/Resources<<" + resources + ">>", kObjects);
    const std::string entries = "/Resources<</XObject<</Im " + image + "/Fm " + form + ">>/Shading<</Sh " +
                                shading + ">>/ExtGState<</Faint<</ca 0.5/CA 0.5>>>>>>";
    pdf.AddPage(content, entries);
    pdf.AddPage("/Fm Do", entries);
    pdf.AddPage("/Im Do /Fm Do", entries);
    return pdf.Build();
  }

  pdf::UndoRecorder* GetUndoRecorder() override { return &undo; }
  CJXQPDF_EditManager& manager() { return FormFillEnvGetEditManager(*environment); }
  CJXQPDF_Page& page() { return *view.PageViewGetPDFPage(); }
  // Writes the text anew from the page's current objects instead of reading the stored stream.
  // Texts from before and after an edit therefore come from the same writer and can be compared as
  // strings.
  std::string Content() { return CJXQPDF_ContentGenerator(&page()).GetContentText(); }
  // Counts from zero among the handles of this kind that are not removed, since nth goes down for
  // those alone. After a deletion the same call thus finds the next object. It throws when there
  // is none, so no test goes on with a missing handle.
  CJXQPDF_EditHandle& Handle(Kind kind, int nth = 0) {
    for (const auto& handle : manager().GetRegistry().GetPageHandles(&view)) {
      if (handle->kind == kind && !handle->IsRemoved() && nth-- == 0) return *handle;
    }
    throw std::runtime_error("there is no such object");
  }
  IJXQPDF_EditorBase& Editor(Kind kind) { return *manager().GetEditorByKind(kind); }

  // Declared before view, because members are built in this order and opening the page in view's
  // initializer may already ask for the undo recorder.
  host::UndoStack undo;
  CPDFSDK_ViewPage& view;
};

// Rectangles in braces list left, right, bottom and top, in that order.
void ExpectRect(const CJXQ_FloatRect& rect, const CJXQ_FloatRect& expected, float tolerance = 0.02f) {
  EXPECT_NEAR(rect.left, expected.left, tolerance);
  EXPECT_NEAR(rect.right, expected.right, tolerance);
  EXPECT_NEAR(rect.bottom, expected.bottom, tolerance);
  EXPECT_NEAR(rect.top, expected.top, tolerance);
}

// The image covers 10 to 40 by 10 to 30 in its own coordinates. The turned form maps x to 150 - y
// and y to x + 20, which shows it at 120 to 140 by 30 to 60. The mirrored form maps x to 190 -
// 1.2x and y to 0.5y + 20, which gives 142 to 178 by 25 to 30.
constexpr struct {
  const char* what;
  const char* form;  // null: the objects lie on the page itself
} kPlaces[] = {
    {"on the page", nullptr},
    {"in a plain form", "q /Fm Do Q"},
    {"in a turned form", "q 0 1 -1 0 150 20 cm /Fm Do Q"},
    {"in a mirrored, flat form", "q -1.2 0 0 0.5 190 20 cm /Fm Do Q"},
};

// Each pair of place and kind starts with a fresh session, and within it the edits build on one
// another: move, resize, flip, turn. Rectangles are compared on the page, so an editor that forgot
// the form's matrix would fail in the turned and mirrored forms.
TEST(ObjectEditing, ObjectsFollowAsThePageShowsThem) {
  for (const auto& place : kPlaces) {
    for (const Kind kind : {Kind::Image, Kind::Path, Kind::Shading}) {
      SCOPED_TRACE(std::string(place.what) + ", kind " + std::to_string(static_cast<int>(kind)));
      ContentSession session(place.form ? place.form : kObjects);
      const std::string untouched = session.Content();
      CJXQPDF_EditHandle& handle = session.Handle(kind);
      IJXQPDF_EditorBase& editor = session.Editor(kind);
      const CJXQ_FloatRect rect = handle.GetObjectRect();

      CJXQ_FloatRect moved = rect;
      moved.Translate(5, 7);
      ASSERT_TRUE(editor.Move(&handle, moved, false, Undoable::Yes));
      ExpectRect(handle.GetObjectRect(), moved);

      // The factors differ so that mixed up axes show. The image in the turned form, 20 wide and
      // 30 high, becomes 40 by 90.
      const CJXQ_FloatRect resized{20, 20 + 2 * rect.Width(), 30, 30 + 3 * rect.Height()};
      ASSERT_TRUE(editor.Resize(&handle, moved, resized, false, Undoable::Yes));
      ExpectRect(handle.GetObjectRect(), resized);

      ASSERT_TRUE(editor.Flip(&handle, true, Undoable::Yes));
      // A flip keeps the frame where it is. For a path this is checked roughly, to within 10
      // units.
      ExpectRect(handle.GetObjectRect(), resized, kind == Kind::Path ? 10 : 0.02f);

      // Rotate takes its rectangle in the coordinates of the object, whereas resized lies on the
      // page, so for an object in a form it goes back through the form's matrix first.
      CJXQ_FloatRect centre = resized;
      if (handle.form) centre = handle.GetFormMatrix().InverseOrIdentity().TransformRect(resized);
      ASSERT_TRUE(editor.Rotate(&handle, 90, centre, {}, false, Undoable::Yes));
      const CJXQ_PointF middle = resized.Center();
      // A quarter turn about the middle swaps width and height. The 40 by 90 frame from above has
      // its middle at (40, 75), so it ends at -5 to 85 by 55 to 95.
      if (kind != Kind::Path) {
        ExpectRect(handle.GetObjectRect(), {middle.x - resized.Height() / 2, middle.x + resized.Height() / 2,
                                            middle.y - resized.Width() / 2, middle.y + resized.Width() / 2});
      }

      const std::string edited = session.Content();
      // The second round undoes edits that were themselves redone, which shows that undo and redo
      // leave the stack fit for use again.
      for (int times = 0; times < 2; ++times) {
        while (session.undo.Undo()) continue;
        EXPECT_EQ(session.Content(), untouched);
        while (session.undo.Redo()) continue;
        EXPECT_EQ(session.Content(), edited);
      }
    }
  }
}

// As a text does that grows above them.
TEST(ObjectEditing, WhatIsPushedAsideIsFoundWhereItHasGone) {
  for (const auto& place : kPlaces) {
    SCOPED_TRACE(place.what);
    ContentSession session(place.form ? place.form : kObjects);
    CJXQPDF_EditHandle& handle = session.Handle(Kind::Image);
    CJXQ_FloatRect rect = handle.GetObjectRect();
    {
      // The block ends the edit scope before the rectangle is read.
      const editors::EditScope event(session.manager());
      // The offset is meant on the page. In the turned form (3, -20) on the page is (-20, -3) in
      // the form's own coordinates.
      handle.MoveBy({3, -20});
    }
    rect.Translate(3, -20);
    ExpectRect(handle.GetObjectRect(), rect);
    // The move must go into the object and not into the handle's matrix, which stays that of the
    // form, or the identity on the page.
    EXPECT_EQ(handle.matrix, handle.form ? handle.form->matrix : CJXQ_Matrix());
  }
}

TEST(ObjectEditing, TheMouseMovesResizesAndTurns) {
  using editors::Phase;
  ContentSession session(kObjects);
  const std::string untouched = session.Content();
  CJXQPDF_EditHandle& image = session.Handle(Kind::Image);
  IJXQPDF_EditorBase& editor = session.Editor(Kind::Image);
  // The first pass presses and releases at the image's middle and must change nothing. The second
  // drags from there by (60, 100), which takes 10 to 40 by 10 to 30 to 70 to 100 by 110 to 130.
  for (const bool drags : {false, true}) {  // a click selects it
    session.view.OnLButtonDown({25, 20}, 0);
    if (drags) session.view.OnMouseMove({85, 120}, 0);
    session.view.OnLButtonUp(drags ? CJXQ_PointF{85, 120} : CJXQ_PointF{25, 20}, 0);
    EXPECT_EQ(session.Content() == untouched, !drags);
  }
  ExpectRect(image.GetObjectRect(), {70, 100, 110, 130}, 6);  // it may stick to its neighbours

  const CJXQ_FloatRect rect = image.GetObjectRect();
  // A drag is told as press, drag and release. The press lies exactly on the top right corner, so
  // the later point is the corner's full way of (30, 20), while the left and bottom edges stay.
  for (const Phase phase : {Phase::Press, Phase::Drag, Phase::Release}) {
    const CJXQ_PointF corner{rect.right, rect.top};
    editor.TrackResize(&image, phase == Phase::Press ? corner : corner + CJXQ_PointF{30, 20}, 4, phase,
                       false);
  }
  ExpectRect(image.GetObjectRect(), {rect.left, rect.right + 30, rect.bottom, rect.top + 20});

  // From above the middle to its right is three quarters counter-clockwise. Then a turn ends at a whole
  // degree.
  const CJXQ_PointF centre = image.GetObjectRect().Center();
  // Returns the direction of the image's x axis after the turn, so the angle is absolute and
  // includes earlier turns.
  const auto turn = [&](CJXQ_PointF from, CJXQ_PointF to, bool free) {
    // Measured once before the press and passed unchanged to all three phases, although the
    // image's own rectangle may change while it turns.
    const CJXQ_FloatRect frame = image.GetObjectRect();
    editor.TrackRotate(&image, centre + from, frame, Phase::Press, free);
    editor.TrackRotate(&image, centre + to, frame, Phase::Drag, free);
    editor.TrackRotate(&image, centre + to, frame, Phase::Release, free);
    const CJXQ_Matrix& matrix = *image.GetPageObject()->GetMatrix();
    return VectorAngleDegrees({matrix.a, matrix.b});
  };
  EXPECT_NEAR(turn({0, 40}, {40, 0}, false), 270, 0.01);
  ASSERT_TRUE(editor.Rotate(&image, 100.5f, image.GetObjectRect(), {}, false, Undoable::Yes));  // 10.5 now
  // The pointer swings by about 20.2 degrees, from 0 to the angle of (37.5, 13.8). Added to 10.5
  // that makes about 30.7, and the turn ends at 30, the whole degree below.
  EXPECT_NEAR(turn({40, 0}, {37.5f, 13.8f}, false), 30, 0.01);
  while (session.undo.Undo()) continue;
  EXPECT_EQ(session.Content(), untouched);
}

TEST(ObjectEditing, AFormThatOtherPagesShowIsLeftAlone) {
  ContentSession session("/Fm Do");
  CPDFSDK_ViewPage& other = session.Open(1);
  // The second page is open and parsed too, so a live view shows the same form while the first
  // page is edited.
  other.PageViewGetPDFPage()->ParseContent();
  // Loads page 1 anew from the document instead of asking the open view, so that it sees what has
  // been written.
  const auto stored = [&] {
    CJXQPDF_Page page;
    page.Load(&session.document(), session.document().GetPage(1));
    page.ParseContent();
    return CJXQPDF_ContentGenerator::GenerateFormContent(*page.GetObjectAtIndex(0)->AsForm()->form);
  };
  const auto before = stored();
  for (const Kind kind : {Kind::Image, Kind::Path, Kind::Shading})
    ASSERT_TRUE(session.Editor(kind).Delete(&session.Handle(kind), false, Undoable::Yes));
  ASSERT_TRUE(session.manager().WriteEditedPages());
  EXPECT_EQ(stored(), before);
  CJXQPDF_Page again;
  again.Load(&session.document(), session.document().GetPage(0));
  again.ParseContent();
  // Page 0 may have lost its form altogether or show an empty one. Both mean that the three
  // deletions arrived here.
  const CJXQPDF_PageObject* const form = again.GetObjectAtIndex(0);
  EXPECT_TRUE(!form || form->AsForm()->form->CountObjects() == 0U);
}

TEST(ImageEditing, DeletingOneOfTwoEqualImagesKeepsTheOther) {
  ContentSession session("q 30 0 0 20 10 10 cm /Im Do Q q 30 0 0 20 90 90 cm /Im Do Q");
  ASSERT_TRUE(session.Editor(Kind::Image).Delete(&session.Handle(Kind::Image), false, Undoable::Yes));
  // The page is read from the document below, so the edits have to be in it once the views are
  // closed.
  session.sdk().RemoveAllPageViews();
  CJXQPDF_Page page;
  page.Load(&session.document(), session.document().GetPage(0));
  page.ParseContent();
  ASSERT_EQ(page.CountObjects(), 1U);
  // Both drawings use the one stream behind /Im. Had the deletion given it up, the remaining image
  // would have no source.
  EXPECT_TRUE(page.GetObjectAtIndex(0)->AsImage()->GetSourceStream());
}

// Follows which objects are counted as removed after deletions. The image a has a mask to itself,
// b and c share one, and /N is shown by the next page too. The shading reaches part through
// function, so giving it up has to follow references over more than one level.
TEST(ObjectEditing, WhatDeletedObjectsAloneUsedIsGivenUp) {
  test::PdfBuilder pdf;
  const auto add_image = [&](const std::string& entries) {
    return pdf.AddStream("/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray" + entries,
                         "x");
  };
  const std::string own_mask = add_image(""), shared_mask = add_image("");
  const std::string a = add_image("/SMask " + own_mask), b = add_image("/SMask " + shared_mask);
  const std::string c = add_image("/SMask " + shared_mask), on_next_page = add_image("");
  const std::string part = pdf.Add("<</FunctionType 2/Domain[0 1]/C0[0]/C1[1]/N 1>>");
  const std::string function =
      pdf.Add("<</FunctionType 3/Domain[0 1]/Bounds[]/Encode[0 1]/Functions[" + part + "]>>");
  const std::string shading =
      pdf.Add("<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 9 0]/Function " + function + ">>");
  pdf.AddPage("/A Do /B Do /N Do /C Do 0 0 9 9 re W n /S sh", "/Resources<</XObject<</A " + a + "/B " + b +
                                                                  "/C " + c + "/N " + on_next_page +
                                                                  ">>/Shading<</S " + shading + ">>>>");
  pdf.AddPage("/N Do", "/Resources<</XObject<</N " + on_next_page + ">>>>");
  ContentSession session(ContentSession::File{pdf.Build()});
  const auto given_up = [&] {
    std::vector<std::string> numbers;
    const auto& removed = session.document().GetService<pdf::RemovedObjects>();
    for (const std::string& reference :
         {own_mask, shared_mask, a, b, c, on_next_page, part, function, shading}) {
      // A reference begins with the object's number, and stoi stops at the first character that is
      // no digit.
      if (removed.IsExcluded(std::stoi(reference))) numbers.push_back(reference);
    }
    return numbers;
  };

  CJXQPDF_EditHandle& filled = session.Handle(Kind::Shading);
  // The call succeeds in both states, but it gives something up only once the shading is deleted.
  EXPECT_TRUE(session.Editor(Kind::Shading).ReleaseObjectResources(&filled));
  EXPECT_THAT(given_up(), testing::IsEmpty()) << "it is still shown";
  ASSERT_TRUE(session.Editor(Kind::Shading).Delete(&filled, false, Undoable::Yes));
  EXPECT_TRUE(session.Editor(Kind::Shading).ReleaseObjectResources(&filled));
  EXPECT_THAT(given_up(), testing::ElementsAre(part, function, shading));
  ASSERT_TRUE(session.undo.Undo());
  // Undo brings the shading back, and after the pages are written none of its objects may still
  // count as removed.
  ASSERT_TRUE(session.manager().WriteEditedPages());
  EXPECT_THAT(given_up(), testing::IsEmpty());

  // The handle is looked up anew each time, so this deletes /A, /B and /N in drawing order and
  // leaves /C. The shared mask stays because c needs it, and /N's image because the next page
  // shows it. What goes is own_mask, a and b.
  for (int i = 0; i < 3; ++i)
    ASSERT_TRUE(session.Editor(Kind::Image).Delete(&session.Handle(Kind::Image), false, Undoable::Yes));
  session.sdk().RemoveAllPageViews();
  EXPECT_THAT(given_up(), testing::ElementsAre(own_mask, a, b));
}

TEST(ImageEditing, AReplacementTakesOverPlaceOpacityAndBlending) {
  for (const bool in_form : {false, true}) {
    SCOPED_TRACE(in_form);
    ContentSession session(in_form ? "/Fm Do" : kObjects);
    const std::string untouched = session.Content();
    CJXQPDF_EditHandle& old = session.Handle(Kind::Image);
    const CJXQ_FloatRect rect = old.GetObjectRect();
    ASSERT_TRUE(session.Editor(Kind::Image).SetOpacity(&old, 0.5f, Undoable::Yes));
    // Set on the object directly, past the editor, so this change is no step for undo.
    old.GetPageObject()->general_state.GetModify().SetBlendMode("Multiply");
    ImageCommandRecord record(editors::image_step::kReplaceKeepingOpacity);
    record.source.bitmap = CJXQ_DIBitmap::Make(4, 4, DIB_Rgb24);
    ASSERT_TRUE(session.Editor(Kind::Image).ExecuteCommand(&old, record, &session.view));
    // The old handle now counts as removed, so the same lookup finds the new one. The old one
    // stays in memory, as the comparisons below need it.
    CJXQPDF_EditHandle& replacement = session.Handle(Kind::Image);
    ASSERT_NE(&replacement, &old);
    ExpectRect(replacement.GetObjectRect(), rect);
    // An object's index counts within the list that holds it, the form's or the page's. The image
    // is drawn first in both, so its replacement must be at 0 to stay below the others.
    const CJXQPDF_PageObjects& list =
        in_form ? static_cast<const CJXQPDF_PageObjects&>(*replacement.form->form) : session.page();
    EXPECT_EQ(list.GetObjectIndex(replacement.GetPageObject()), 0U);
    EXPECT_EQ(replacement.GetPageObject()->general_state.GetFillAlpha(), 0.5f);
    EXPECT_EQ(replacement.GetPageObject()->general_state.GetBlendMode(), BlendType::Multiply);
    while (session.undo.Undo()) continue;
    // Undo has to put back the very same object, not an equal one.
    EXPECT_EQ(session.Handle(Kind::Image).GetPageObject(), old.GetPageObject());
  }
}

TEST(ImageEditing, PastedPicturesStayOnThePage) {
  const CJXQ_FloatRect page{100, 700, 50, 850};  // its corner is not the origin
  struct Case {
    int rotation;
    CJXQ_PointF point;
    float width, height;
    CJXQ_FloatRect expected;
  };
  // The point is the picture's top left corner as the reader sees the turned page, so at 90
  // degrees it is the lower left one in page coordinates. A picture that would stick out shrinks
  // in proportion: from x = 600 there are 100 units up to the edge at 700, so 200 by 100 becomes
  // 100 by 50. At 270 degrees 50 units remain below y = 100, which halves 100 by 50.
  const Case cases[] = {
      {0, {200, 700}, 200, 100, {200, 400, 600, 700}}, {0, {600, 700}, 200, 100, {600, 700, 650, 700}},
      {90, {200, 700}, 100, 50, {200, 250, 700, 800}}, {180, {400, 700}, 100, 50, {300, 400, 700, 750}},
      {270, {400, 100}, 100, 50, {375, 400, 50, 100}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.rotation);
    ExpectRect(editors::PictureRectAt(page, c.rotation, c.point, c.width, c.height), c.expected);
  }
}

TEST(ImageEditing, AMovedPictureOfAScanRestoresItsPartWhenItIsTakenBack) {
  ContentSession session("q 30 0 0 20 10 10 cm /Im Do Q");
  CJXQPDF_EditHandle& image = session.Handle(Kind::Image);
  // The test sets the flag itself. Moving through the editor of scans must clear it, and undo must
  // set it again along with the old place.
  SetFlagBits(image.flags, editors::handle_flag::kRestoreState);
  session.Editor(Kind::ScannedImage).Move(&image, {20, 50, 20, 40}, /*binds_to_table=*/false, Undoable::Yes);
  EXPECT_FALSE(image.Has(editors::handle_flag::kRestoreState));
  while (session.undo.Undo()) {
  }
  EXPECT_TRUE(image.Has(editors::handle_flag::kRestoreState));
}

TEST(ImageEditing, TheTransparentColorOfAPictureStaysUnseenInCopies) {
  test::PdfBuilder pdf;
  // The mask names one colour, red 255 with green and blue 0. Of the two pixels the first is that
  // red and the second is blue. The length is given because the data contains zero bytes, at which
  // a plain literal would end.
  const std::string image = pdf.AddStream(
      "/Type/XObject/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB"
      "/Mask[255 255 0 0 0 0]",
      std::string("\xFF\0\0\0\0\xFF", 6));
  pdf.AddPage("q 30 0 0 20 10 10 cm /Im Do Q", "/Resources<</XObject<</Im " + image + ">>>>");
  ContentSession session(ContentSession::File{pdf.Build()});
  auto& images = dynamic_cast<CJXQPDF_ImageEditor&>(*session.manager().GetEditorByKind(Kind::Image));
  const auto& handles = session.manager().GetRegistry().GetPageHandles(&session.view);
  const auto copy = images.ExportImageBitmap(handles.front().get(), ImageExportOptions());
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->GetPixel(0, 0), ImageExportOptions().background);
  EXPECT_EQ(copy->GetPixel(1, 0), 0xFF0000FF);
}

// As on the page: the fill doesn't show through the inner half of a faint outline.
TEST(PathEditing, APictureOfAPathShowsFillAndOutlineAsOne) {
  ContentSession session(kFaintSquare);
  const auto picture = RenderPathsToBitmap({&session.Handle(Kind::Path)});
  ASSERT_TRUE(picture);
  const int middle = picture->height() / 2;
  // In the middle row, away from the upper and lower edges, column 8 lies in the outer half of the
  // outline, 13 in the inner half and 25 in the fill alone.
  EXPECT_EQ(picture->GetPixel(8, middle), picture->GetPixel(13, middle));
  EXPECT_NE(picture->GetPixel(8, middle), picture->GetPixel(25, middle));
}

TEST(PathEditing, StylesAreSetAndUndoneExactly) {
  // The colours are CMYK and the line has dashes, whereas the command sets RGB and no dashes. Undo
  // therefore can't come close by converting back, it has to restore the old values themselves.
  ContentSession session("0.2 0.3 0.4 0.5 k 0 0 0 1 K 3 w [5 2] 1 d 10 10 40 40 re 20 20 20 20 re B*");
  const std::string untouched = session.Content();
  PathCommandRecord record(editors::path_step::kFillColor | editors::path_step::kStrokeColor |
                           editors::path_step::kLineWidth | editors::path_step::kDashes |
                           editors::path_step::kLineCap | editors::path_step::kLineJoin |
                           editors::path_step::kOpacity);
  record.fill.color = 0x00FF00;
  record.stroke.none = true;
  record.line = {
      .line_width = 7, .line_cap = pdf::LineCap::Round, .line_join = pdf::LineJoin::Bevel, .dashes = {}};
  record.opacity = 0.25f;
  CJXQPDF_EditHandle& handle = session.Handle(Kind::Path);
  ASSERT_TRUE(session.Editor(Kind::Path).ExecuteCommand(&handle, record, &session.view));
  const CJXQPDF_PathObject& path = *handle.GetPageObject()->AsPath();
  EXPECT_FALSE(path.stroke);
  EXPECT_EQ(path.fill_rule, pdf::FillRule::EvenOdd);  // the hole stays
  EXPECT_EQ(path.color_state->fill_color.GetRGB()->AsRgbWord(), 0x00FF00U);
  // The width is kept although the path is no longer stroked.
  EXPECT_EQ(path.stroke_style->line_width, 7);
  EXPECT_EQ(path.general_state.GetFillAlpha(), 0.25f);
  while (session.undo.Undo()) continue;
  EXPECT_EQ(session.Content(), untouched);
}

// Checks the number of points and the second one, which shows where the outline starts and in
// which direction it goes.
TEST(PathEditing, ShapesHaveTheirPoints) {
  using editors::Corner;
  using editors::Shape;
  struct Case {
    const char* what;
    Shape shape;
    editors::ShapeSpec spec;
    size_t points;  // 0: refused
    CJXQ_PointF second;
  };
  // A rectangle has four corners and the point that closes it, and a radius of 0.09 counts as
  // sharp. Round corners make 1 + 4 * (3 + 1) = 17 points. There the radius 20 is cut to 10, a
  // quarter of the height 40, and the control point lies at 10 * (1 - 0.5523) = 4.477. An ellipse
  // has 1 + 4 * 3 = 13 points, and the circle about (10, 10) gets 10 + 5 * 0.5523 = 12.761.
  const Case cases[] = {
      {"a line", Shape::Line, {{{0, 0}, {9, 9}}, {}, 0}, 2, {9, 9}},
      {"a line through three points", Shape::Line, {{{0, 0}, {9, 9}, {5, 5}}, {}, 0}, 0, {}},
      {"sharp corners", Shape::Rectangle, {{{100, 40}, {0, 0}}, {}, 0.09f}, 5, {0, 40}},
      {"round corners, a quarter at most",
       Shape::Rectangle,
       {{{0, 0}, {100, 40}}, {}, 20},
       17,
       {4.4771522f, 0}},
      {"an ellipse", Shape::Ellipse, {{{0, 0}, {100, 50}}, {}, 0}, 13, {0, 38.80711f}},
      {"a flat ellipse", Shape::Ellipse, {{{3, 3}, {3, 5}}, {}, 0}, 0, {}},
      {"a circle", Shape::Ellipse, {{}, {10, 10}, 5}, 13, {5, 12.761424f}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const auto points = editors::BuildShape(c.shape, c.spec, Corner::OfPath);
    ASSERT_EQ(points ? points->size() : 0, c.points);
    if (!points) continue;
    EXPECT_NEAR((*points)[1].x, c.second.x, 0.001);
    EXPECT_NEAR((*points)[1].y, c.second.y, 0.001);
  }
}

TEST(PathEditing, NewShapesComeOnTop) {
  ContentSession session(kObjects);
  PathCommandRecord record(editors::path_step::kInsertRectangle | editors::path_step::kFillColor);
  record.shape.points = {{150, 150}, {180, 180}};
  record.fill.color = 0x0000FF;
  // An insertion needs no handle. The fill colour in the same mask goes to the new path, which is
  // last in the page's list and so painted on top.
  ASSERT_TRUE(session.Editor(Kind::Path).ExecuteCommand(nullptr, record, &session.view));
  EXPECT_EQ(session.page().CountObjects(), 4U);
  EXPECT_TRUE(session.page().GetObjectAtIndex(3)->AsPath()->IsFilled());
  while (session.undo.Undo()) continue;
  EXPECT_EQ(session.page().CountObjects(), 3U);
}

TEST(ClipEditing, AnUntouchedClipKeepsItsDigits) {
  for (const auto& place : kPlaces) {
    SCOPED_TRACE(place.what);
    ContentSession session(place.form ? place.form : kObjects);
    const std::string untouched = session.Content();
    CJXQPDF_EditHandle& handle = session.Handle(Kind::Shading);
    IJXQPDF_EditorBase& editor = session.Editor(Kind::ClipPath);
    ASSERT_TRUE(editor.SetEditing(&handle, true));
    // While the clip is edited the object is without it, so finishing has to put it back.
    EXPECT_FALSE(handle.GetPageObject()->clip_path);
    ClipPathProperties properties;
    ASSERT_TRUE(editor.QueryProperties(&handle, properties));
    ClipPathEditParams finish(editors::clip_step::kFinish);
    finish.apply = true;
    // The points go back just as they were handed out. The text must then be the same to the last
    // digit, and no undo item may arise, even where a form's matrix lies between page and object.
    finish.points = properties.points;
    ASSERT_TRUE(editor.ExecuteCommand(&handle, finish, &session.view));
    EXPECT_EQ(session.Content(), untouched);
    EXPECT_FALSE(session.undo.Undo());

    // A new clip lies where it was drawn, whatever the form does.
    ASSERT_TRUE(editor.SetEditing(&handle, true));
    ClipPathEditParams rectangle(editors::clip_step::kRectangle | editors::clip_step::kFinish);
    rectangle.apply = true;
    rectangle.shape.points = {{40, 50}, {60, 80}};
    ASSERT_TRUE(editor.ExecuteCommand(&handle, rectangle, &session.view));
    // The clip is kept in the form's coordinates. In the turned form the drawn 40 to 60 by 50 to
    // 80 is stored as 30 to 60 by 90 to 110, and the matrix brings it back.
    ExpectRect(handle.GetFormMatrix().TransformRect(handle.GetPageObject()->clip_path.GetClipBox()),
               {40, 60, 50, 80});
    // Drawing and finishing in one command make a single undo item.
    ASSERT_TRUE(session.undo.Undo());
    EXPECT_EQ(session.Content(), untouched);
  }
}

}  // namespace
