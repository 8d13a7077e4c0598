/*
 * Runs the multi-selection editor on small PDFs built in memory. The session selects the objects
 * of the first page and records the rectangles they start with. A test then carries out an
 * operation and checks the result against those rectangles, the page's object count or the
 * properties returned. Undo runs on the session's own history, so a test can also tell how many
 * steps an operation left there.
 */
#include "editors/selection/selection_editor.h"

#include <gtest/gtest.h>

#include "editors/manager/edit_manager.h"
#include "editors/paths/path_editor.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "testing/edit_session.h"
#include "testing/pdf_builder.h"

namespace {

using editors::AlignmentReference;
using editors::PageAlignment;

// Each text starts further right and lower than the one before, and the horizontal gaps differ, so
// both aligning and spacing have something to move.
constexpr std::string_view kThreeTexts =
    "BT /F 12 Tf 20 170 Td (one) Tj ET BT /F 12 Tf 45 120 Td (two) Tj ET BT /F 12 Tf 150 60 Td (three) Tj ET";

struct SelectionSession : test::EditSession {
  explicit SelectionSession(std::string_view content = kThreeTexts)
      : test::EditSession(File{Build(content)}) {
    for (const auto& handle : manager().GetRegistry().GetPageHandles(&view))
      selection().AddMember(handle.get());
    selection().page = &view;
    // Entry i belongs to member i, so the rectangles must be recorded before anything moves and
    // the order of members must stay the same.
    for (const auto& handle : selection().GetMembers()) first_rects.push_back(handle->GetObjectRect());
  }
  static std::string Build(std::string_view content) {
    test::PdfBuilder pdf;
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
    pdf.AddPage(content, "/Resources<</Font<</F " + font + ">>>>");
    // The empty second page is the target for drops from the first.
    pdf.AddPage("");
    return pdf.Build();
  }
  CJXQPDF_MixedEditHandle& selection() { return manager().GetMultiSelection(); }
  IJXQPDF_EditorBase& editor() { return *manager().GetEditorByKind(editors::Kind::Mixed); }
  CJXQ_FloatRect Rect(int member) { return selection().MemberAt(member)->GetObjectRect(); }
  // The first undo must bring back every left and top edge, and the second must find nothing to
  // undo. That holds only if the tested operation is the sole step in the history.
  void ExpectOneStepBack() {
    ASSERT_TRUE(undo.Undo());
    for (size_t i = 0; i < first_rects.size(); ++i) {
      EXPECT_NEAR(Rect(static_cast<int>(i)).left, first_rects[i].left, 0.01) << i;
      EXPECT_NEAR(Rect(static_cast<int>(i)).top, first_rects[i].top, 0.01) << i;
    }
    EXPECT_FALSE(undo.Undo());
  }

  std::vector<CJXQ_FloatRect> first_rects;
};

TEST(SelectionEditor, AlignsItsMembersInOneStep) {
  SelectionSession session;
  ASSERT_EQ(session.selection().CountMembers(), 3u);
  ASSERT_TRUE(
      session.editor().AlignToPage(&session.selection(), PageAlignment::Left, AlignmentReference::Selection));
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(session.Rect(i).left, session.first_rects[0].left, 0.01);
  session.ExpectOneStepBack();
}

TEST(SelectionEditor, SpacesItsMembersEvenly) {
  SelectionSession session;
  ASSERT_TRUE(session.editor().AlignByCommand(&session.selection(), 7, AlignmentReference::Selection));
  EXPECT_NEAR(session.Rect(1).left - session.Rect(0).right, session.Rect(2).left - session.Rect(1).right,
              0.01);
  EXPECT_NEAR(session.Rect(2).left, session.first_rects[2].left, 0.01);
  session.ExpectOneStepBack();
  // Two members have a single gap between them, so there is nothing to even out and the command
  // must report failure.
  session.selection().RemoveMember(session.selection().MemberAt(2));
  EXPECT_FALSE(session.editor().AlignByCommand(&session.selection(), 7, AlignmentReference::Selection));
}

TEST(SelectionEditor, TellsWhatPathsHaveInCommon) {
  // The red set before the first path still applies to the second, so the colours agree. The
  // widths 0.5 and 0.6 both round to 1, so only a comparison of fractions tells them apart.
  SelectionSession session("0.5 w 1 0 0 RG 20 20 m 60 60 l S 0.6 w 100 20 m 140 60 l S");
  ASSERT_EQ(session.selection().CountMembers(), 2u);
  PathPropertyRecord colors(editors::path_step::kStrokeColor);
  EXPECT_TRUE(session.editor().QueryProperties(&session.selection(), colors));
  EXPECT_EQ(colors.stroke.color, 0xFF0000u);
  PathPropertyRecord widths(editors::path_step::kLineWidth);
  EXPECT_FALSE(session.editor().QueryProperties(&session.selection(), widths));
}

TEST(SelectionEditor, ThingsDroppedOnAnotherPageStandAsBefore) {
  SelectionSession session("10 10 20 20 re f BT /F 12 Tf 45 120 Td (two) Tj ET");
  CPDFSDK_ViewPage& other = session.Open(1);
  session.manager().OpenPage(other);
  // The pointer is at (60, 60) in every phase, so the drag adds no offset and the objects must
  // keep their coordinates on the new page.
  const auto drag = [&](CPDFSDK_ViewPage& view, editors::Phase phase) {
    session.manager().SetLastPointerPage(&view);
    session.editor().TrackMove(&view, &session.selection(), {60, 60}, phase, /*snaps=*/false);
  };
  drag(session.view, editors::Phase::Press);
  drag(session.view, editors::Phase::Drag);
  drag(other, editors::Phase::Release);
  const auto& moved = session.manager().GetRegistry().GetPageHandles(&other);
  ASSERT_EQ(moved.size(), 2u);
  for (size_t i = 0; i < 2; ++i) {
    EXPECT_NEAR(moved[i]->GetObjectRect().left, session.first_rects[i].left, 0.01);
    EXPECT_NEAR(moved[i]->GetObjectRect().top, session.first_rects[i].top, 0.01);
  }
}

// The text takes its bullet along.
TEST(SelectionEditor, ABulletMovesAsFarAsTheTextThatIsSelectedWithIt) {
  constexpr std::string_view kBullet = "30 73 4 4 re f ", kText = "BT /F 12 Tf 45 70 Td (Tea) Tj ET ";
  for (const bool is_below : {true, false}) {
    SCOPED_TRACE(is_below);
    SelectionSession session(is_below ? std::string(kBullet) + std::string(kText)
                                      : std::string(kText) + std::string(kBullet));
    ASSERT_TRUE(session.manager().SelectAllOnPage(&session.view));
    // A bullet moved both by its text and as a member would be 4 to the right after two key
    // presses, not 2.
    const auto expect_moved = [&](float by) {
      for (int i = 0; i < 2; ++i)
        EXPECT_NEAR(session.Rect(i).left, session.first_rects[i].left + by, 0.1) << i;
    };
    // Each key press moves by 1 and is a step of its own, so one undo leaves the members at 1.
    for (int i = 0; i < 2; ++i) session.view.OnKeyDown(pdf::key::kRight, 0);
    expect_moved(2);
    ASSERT_TRUE(session.undo.Undo());
    expect_moved(1);
    ASSERT_TRUE(session.undo.Redo());
    expect_moved(2);
  }
}

TEST(SelectionEditor, DeletedMembersComeBackTogether) {
  SelectionSession session;
  // The count must be taken before the deletion, which empties the page because all its objects
  // are selected.
  const size_t count = session.view.PageViewGetPDFPage()->CountObjects();
  ASSERT_TRUE(session.editor().DeleteObject(&session.selection()));
  EXPECT_EQ(session.view.PageViewGetPDFPage()->CountObjects(), 0u);
  ASSERT_TRUE(session.undo.Undo());
  session.manager().DeselectAllOnPage(&session.view);
  EXPECT_EQ(session.view.PageViewGetPDFPage()->CountObjects(), count);
}

}  // namespace
