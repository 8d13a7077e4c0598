/*
 * Checks the painting order after layer moves, and the hit test and tab order of the handle
 * registry. Each test builds a page from a short content stream in an EditSession. The moves go
 * through the editor and are then undone, so page objects, layers and undo are checked together.
 * Objects are recognised by their address in a list taken before the move, which turns an order
 * into a string such as ACB.
 */
#include "editors/handles/layer_order.h"

#include <gmock/gmock.h>

#include "testing/edit_session.h"

namespace {

using editors::LayerMove;
using test::EditSession;

// Each square is named by its grey.
constexpr std::string_view kOverlapping =
    "0.1 g 10 10 60 60 re f 0.2 g 30 30 60 60 re f 0.3 g 50 50 60 60 re f";
// No two of these squares touch: they span 10 to 30, 50 to 70 and 90 to 110.
constexpr std::string_view kApart = "0.1 g 10 10 20 20 re f 0.2 g 50 50 20 20 re f 0.3 g 90 90 20 20 re f";

// An object gets the letter of its index in `named`. One that isn't in there gets the letter after
// the last, so with four names a new object is E.
std::string DrawnOrder(EditSession& session, const std::vector<const CJXQPDF_PageObject*>& named) {
  std::string order;
  for (const auto& object : session.page().GetObjects())
    order += static_cast<char>('A' + (std::ranges::find(named, object.get()) - named.begin()));
  return order;
}

TEST(LayerOrder, ThePageIsPaintedInTheOrderOfTheLayers) {
  struct Case {
    std::string_view content;
    size_t moved;
    LayerMove move;
    const char* expected;
  };
  const Case cases[] = {
      {kOverlapping, 0, LayerMove::BringToFront, "BCA"}, {kOverlapping, 2, LayerMove::SendToBack, "CAB"},
      {kOverlapping, 2, LayerMove::SendBackward, "ACB"}, {kOverlapping, 0, LayerMove::BringForward, "BAC"},
      {kOverlapping, 2, LayerMove::BringToFront, "ABC"},  // there already
      {kApart, 2, LayerMove::SendBackward, "ACB"},        // past the next one, though it lies elsewhere
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.expected) + " from " + std::to_string(c.moved));
    EditSession session(c.content);
    std::vector<const CJXQPDF_PageObject*> named;
    for (const auto& object : session.page().GetObjects()) named.push_back(object.get());
    CJXQPDF_EditHandle& handle = session.Handle(c.moved);
    // ABC is the order at the start, so a case that expects it expects no change and nothing to
    // undo.
    const bool changes = std::string_view(c.expected) != "ABC";
    EXPECT_EQ(session.manager().GetEditorOf(&handle)->ChangeLayer(&handle, c.move), changes);
    EXPECT_EQ(DrawnOrder(session, named), c.expected);
    // The registry's list must follow the page, since later searches for a neighbour go by it.
    std::string by_layer;
    for (const auto& each : session.manager().GetRegistry().GetPageHandles(&session.view))
      by_layer += static_cast<char>('A' + (std::ranges::find(named, each->GetPageObject()) - named.begin()));
    EXPECT_EQ(by_layer, c.expected);
    EXPECT_EQ(session.undo.Undo(), changes);
    EXPECT_EQ(DrawnOrder(session, named), "ABC");
  }
}

// A table draws its rulings anew whenever it changes.
TEST(LayerOrder, AnObjectReturnsToItsPlaceThoughANeighbourWasDrawnAnew) {
  EditSession session(
      "0.1 g 10 10 150 150 re f 0.2 g 20 20 60 60 re f 0.3 g 30 30 60 60 re f 0.4 g 40 40 60 60 re f");
  CJXQPDF_Page& page = session.page();
  std::vector<const CJXQPDF_PageObject*> named;
  for (const auto& object : page.GetObjects()) named.push_back(object.get());
  CJXQPDF_EditHandle& handle = session.Handle(1);
  ASSERT_TRUE(session.manager().GetEditorOf(&handle)->ChangeLayer(&handle, LayerMove::BringForward));
  ASSERT_EQ(DrawnOrder(session, named), "ACBD");
  // `old` lives until the end of the test, so the copy can't get the same address and pass for C.
  const auto old = page.RemoveObject(1);
  page.InsertObject(1, old->Clone());
  EXPECT_TRUE(session.undo.Undo());
  // B is directly above A again, its lower neighbour from before, although C, the upper one, has
  // become E.
  EXPECT_EQ(DrawnOrder(session, named), "ABED");
  EXPECT_TRUE(session.undo.Redo());
  EXPECT_EQ(DrawnOrder(session, named), "AEBD");
}

TEST(HandleRegistry, FindsTheSmallestThingAndThenTheTopmost) {
  struct Case {
    const char* what;
    std::string_view content;
    CJXQ_PointF point;
    int expected;  // -1: nothing
  };
  // The square of 40 at 60 ends at 100. Both equals contain the point at 85, so the upper one
  // wins. Within the outline the point is 20 away from every edge, while the thin line runs
  // through 90, 90, less than one unit from its point.
  const Case cases[] = {
      {"a small one on a large one", "10 10 150 150 re f 60 60 40 40 re f", {80, 80}, 1},
      {"a small one beneath", "60 60 40 40 re f 10 10 150 150 re f", {80, 80}, 0},
      {"equals", "60 60 40 40 re f 70 70 40 40 re f", {85, 85}, 1},
      {"the frame of a lower one", "60 60 40 40 re f 10 10 150 150 re f", {61, 80}, 0},
      {"beside all", "60 60 40 40 re f", {150, 150}, -1},
      {"within an outline", "60 60 40 40 re S", {80, 80}, -1},
      {"on a thin line", "20 20 m 180 180 l S", {90, 91}, 0},
      {"a word beneath a watermark",
       "BT /F 10 Tf 30 80 Td (A line of many small words) Tj ET BT /F 90 Tf 40 60 Td (No) Tj ET",
       {90, 83},
       0},
      {"a word in the frame of a heading",
       "BT /F 10 Tf 30 80 Td (Below) Tj ET BT /F 30 Tf 30 96 Td (Above) Tj ET",
       {40, 86},
       0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EditSession session(c.content,
                        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>");
    const CJXQPDF_EditHandle* const expected =
        c.expected < 0 ? nullptr : &session.Handle(static_cast<size_t>(c.expected));
    EXPECT_EQ(session.manager().GetRegistry().HitTest(&session.view, c.point), expected);
  }
}

TEST(HandleRegistry, WalksInReadingOrder) {
  // Y grows upwards, so the first square is at the bottom left, the second at the top right and
  // the third at the top left. The reading order is therefore 2, 1, 0.
  EditSession session("10 10 20 20 re f 100 150 20 20 re f 10 150 20 20 re f");
  const EditHandleRegistry& registry = session.manager().GetRegistry();
  using Neighbour = EditHandleRegistry::Neighbour;
  const auto neighbour = [&](size_t of, Neighbour which) {
    return registry.GetTabNeighbour(&session.view, &session.Handle(of), which);
  };
  EXPECT_EQ(neighbour(0, Neighbour::First), &session.Handle(2));
  EXPECT_EQ(neighbour(2, Neighbour::Next), &session.Handle(1));
  // The walk is a ring: the last is followed by the first, and the first is preceded by the last.
  EXPECT_EQ(neighbour(0, Neighbour::Next), &session.Handle(2));
  EXPECT_EQ(neighbour(2, Neighbour::Previous), &session.Handle(0));
}

}  // namespace
