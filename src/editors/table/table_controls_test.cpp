/*
 * Checks the rectangles of TableGrips against fixed numbers, the editor's hit tests against the
 * middle of drawn controls in both styles, and the hits on borders between cells. Rectangles are
 * written as left, right, bottom, top, with y growing upwards. The style comes from an option of
 * the thread's engine context, which the fixture sets before a test and clears after it, so that
 * other tests start with tabs.
 */
#include "editors/table/table_controls.h"

#include <gtest/gtest.h>

#include "services/engine_context.h"
#include "testing/table_session.h"

namespace {

using editors::TableGrips;
using editors::TableZone;
using Rect = CJXQ_FloatRect;
using base::Side;

void ExpectRect(const Rect& rect, const Rect& expected) {
  EXPECT_NEAR(rect.left, expected.left, 0.001);
  EXPECT_NEAR(rect.right, expected.right, 0.001);
  EXPECT_NEAR(rect.bottom, expected.bottom, 0.001);
  EXPECT_NEAR(rect.top, expected.top, 0.001);
}

TEST(TableGrips, KeepTheirSizeOnTheScreenAndTheirSideOnATurnedPage) {
  const Rect table = {100, 300, 500, 700}, cell = {100, 150, 670, 700};
  const TableGrips upright(table, 1, 0);
  // The move grip sits outside the upper left corner, 15 wide at scale 1 but 9 at scale 2, and
  // moves 8 further out when there are markers.
  ExpectRect(upright.MoveGrip(false), {85, 100, 700, 715});
  ExpectRect(upright.MoveGrip(true), {77, 92, 708, 723});
  ExpectRect(upright.ResizeGrip(true), {309, 324, 480, 495});
  ExpectRect(upright.RightTab(), {300, 315, 585, 615});
  ExpectRect(upright.RowSelector(cell), {89, 97, 670, 700});
  ExpectRect(upright.InsertMarker(cell, Side::Right, Side::Top, false), {148.25, 151.75, 705.25, 708.75});
  ExpectRect(upright.InsertMarker(cell, Side::Bottom, Side::Right, true), {303, 317, 663, 677});
  ExpectRect(TableGrips(table, 2, 0).MoveGrip(false), {91, 100, 700, 709});
  // A table only 10 high gets a tab of 5 by 10 instead of 15 by 30, so that the tab does not stick
  // out past its side.
  ExpectRect(TableGrips({0, 100, 0, 10}, 1, 0).RightTab(), {100, 105, 0, 10});

  // Turned by 90, the page's lower left corner is shown at the upper left, so the move grip goes
  // there. At 180 the resize grip, shown at the lower right, takes the page's upper left.
  ExpectRect(TableGrips(table, 1, 90).MoveGrip(false), {85, 100, 485, 500});
  ExpectRect(TableGrips(table, 1, 90).ColumnSelector(cell), {89, 97, 670, 700});
  ExpectRect(TableGrips(table, 1, 180).ResizeGrip(false), {85, 100, 700, 715});
  ExpectRect(TableGrips(table, 1, 270).RowSelector(cell), {100, 150, 703, 711});
  const pdf::EditGuideLine line = TableGrips(table, 1, 90).InsertionLine(cell, Side::Left);
  EXPECT_EQ(line.from.y, 670);
  EXPECT_EQ(line.to.y, 670);
  EXPECT_FALSE(TableGrips(table, 0, 0));
}

// With tabs, and with markers, which the application chooses.
class TableControlsTest : public testing::TestWithParam<bool> {
 protected:
  void SetUp() override { GetThreadEngineContext()->Options().table_editor_switch = GetParam(); }
  void TearDown() override { GetThreadEngineContext()->Options().table_editor_switch = false; }
};

// The middle of whatever is drawn is what it looks like, and nothing else.
TEST_P(TableControlsTest, ThePointerHitsWhatIsDrawn) {
  test::TableSession session({{"A", "B", "C"}, {"D", "E", "F"}});
  for (const float scale : {0.25f, 1.0f, 8.0f}) {
    SCOPED_TRACE(scale);
    const editors::TableControls controls(session.table(), scale);
    // The editor's hit tests work with the stored scale, so it has to match the one the grips were
    // made with.
    session.editor.StoreDrawnScale(scale);
    const TableGrips& grips = controls.grips();
    const Rect cell = session.table().CellAt(1, 0)->GetRect();
    struct Control {
      const char* what;
      Rect rect;
      std::optional<TableZone> zone;  // none: a grip
      int index = -1;
    };
    // The index is a row or a column, depending on the control: the right tab gives 2, the last of
    // three columns, and the bottom tab gives 1, the second row.
    const std::vector<Control> drawn =
        GetParam() ? std::vector<Control>{{"move", grips.MoveGrip(true), {}},
                                          {"resize", grips.ResizeGrip(true), {}},
                                          {"row", grips.RowSelector(cell), TableZone::RowSelector, 1},
                                          {"last column",
                                           grips.ColumnSelector(session.table().CellAt(0, 2)->GetRect()),
                                           TableZone::ColumnSelector, 2}}
                   : std::vector<Control>{{"move", grips.MoveGrip(false), {}},
                                          {"resize", grips.ResizeGrip(false), {}},
                                          {"right tab", grips.RightTab(), TableZone::RightTab, 2},
                                          {"bottom tab", grips.BottomTab(), TableZone::BottomTab, 1}};
    for (const Control& control : drawn) {
      SCOPED_TRACE(control.what);
      const CJXQ_PointF at = control.rect.Center();
      EXPECT_TRUE(session.editor.HitMoveArea(&session.table(), at));
      EXPECT_EQ(session.editor.HitMoveAreaAt(&session.table(), at), control.what == std::string_view("move"));
      EXPECT_EQ(session.editor.HitGrip(&session.table(), at).has_value(),
                control.what == std::string_view("resize"));
      // The loop relies on ColumnHeader being the last value of the enum. A grip has no zone, so
      // nullopt is expected for each of them.
      for (int i = 0; i <= static_cast<int>(TableZone::ColumnHeader); ++i) {
        const auto zone = static_cast<TableZone>(i);
        const std::optional<int> index = session.editor.HitTableZone(&session.table(), at, zone);
        EXPECT_EQ(index, control.zone == zone ? std::optional(control.index) : std::nullopt) << i;
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Styles, TableControlsTest, testing::Bool());

TEST(TableControls, BordersBetweenCellsBelongToTheFirst) {
  test::TableSession session({{"A", "B"}, {"C", "D"}});
  // Hits are compared as row, column and direction, where 0 is left, 1 bottom, 2 right and 3 top;
  // three times -1 stands for no border. The line between B and D at y = 670 is thus reported as
  // B's bottom, {0, 1, 1}, and not as D's top.
  const auto hit = [&](float x, float y) {
    const auto border = session.editor.HitTableBorder(&session.table(), {x, y});
    return border ? std::array{border->first, border->second, border->direction} : std::array{-1, -1, -1};
  };
  EXPECT_EQ(hit(150.5f, 685), (std::array{0, 0, 2}));
  EXPECT_EQ(hit(50, 655), (std::array{1, 0, 0}));
  EXPECT_EQ(hit(200, 670), (std::array{0, 1, 1}));
  EXPECT_EQ(hit(200, 700), (std::array{0, 1, 3}));
  EXPECT_EQ(hit(100, 685), (std::array{-1, -1, -1}));
}

}  // namespace
