/*
 * Checks on small hand-made pages whether painting order clashes with reading order, where a
 * destination points, and which lines a title or a point leads to. Rectangles are written left,
 * right, bottom, top, with y growing upward, so of two boxes the one with the larger y is read
 * first. The tests of the matcher put their questions to one fixed page, OutlinePage, and name its
 * lines by row number. A label or case index streamed after an expectation tells which row of a
 * table failed.
 */
#include <gtest/gtest.h>

#include <functional>

#include "layout/elements/link_destinations.h"
#include "layout/elements/order/outline_matching.h"
#include "layout/elements/order/reading_order.h"
#include "layout/elements/order/title_similarity.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

TEST(ReadingOrder, ConflictsWhenWhatCoversIsReadFirst) {
  // The two share the strip from y = 20 to 60. kHigh is read first, so painting it last lets it
  // cover something that is read after it, and that is the conflict.
  constexpr CJXQDFLR_Rect kLow{0, 100, 0, 60}, kHigh{0, 100, 20, 100};
  const auto boxes = [](std::vector<CJXQDFLR_Rect> all, float opacity = 1) {
    return [=](TestPage& page) {
      for (const CJXQDFLR_Rect& box : all) page.Box(box, {.opacity = opacity});
    };
  };
  const auto text_under = [](CJXQDFLR_Rect cover) {
    return [=](TestPage& page) {
      page.Text("covered", {.x = 20, .y = 50});
      page.Box(cover);
    };
  };
  struct Case {
    const char* what;
    bool conflicts;
    std::function<void(TestPage&)> draw;
  };
  // Cases lie close to the limits. The box from y = 49 shares 11 of kLow's 60 units, about 18
  // percent. "cowered" differs from "covered" by one letter, so it is no second print and the
  // covered text stays in the comparison.
  const Case cases[] = {
      {"the upper one first", false, boxes({kHigh, kLow})},
      {"the upper one last", true, boxes({kLow, kHigh})},
      {"translucent", false, boxes({kLow, kHigh}, 0.5f)},
      {"less than a fifth shared", false, boxes({kLow, {0, 100, 49, 150}})},
      {"level, the left one last", true, boxes({{40, 140, 0, 60}, kLow})},
      {"one box twice", false, boxes({kLow, kLow})},
      {"one box twice, with another in between", true, boxes({kLow, {150, 190, 150, 190}, kLow})},
      {"text under a box", true, text_under(kHigh)},
      {"text struck through", false, text_under({10, 150, 51, 54})},
      {"text on a box", false,
       [&](TestPage& page) {
         page.Box({22, 60, 30, 55});
         page.Text("covering", {.x = 20, .y = 50});
       }},
      {"covered text that is printed again", false,
       [&](TestPage& page) {
         // The second print lies 2 units off the first. The first is dropped as an overprinted
         // copy, and with it goes the text that the box covered.
         text_under(kHigh)(page);
         page.Text("covered", {.x = 22, .y = 52});
       }},
      {"covered text and another on top", true,
       [&](TestPage& page) {
         text_under(kHigh)(page);
         page.Text("cowered", {.x = 22, .y = 52});
       }},
  };
  for (const Case& c : cases) {
    TestPage page;
    c.draw(page);
    EXPECT_EQ(ContentOrderConflictsWithReadingOrder(page.Elements()), c.conflicts) << c.what;
  }
}

TEST(ReadingOrder, ManyElementsAreSorted) {
  // 250 boxes exceed the limit of 200 for the graph, so this runs the branch that sorts. With a
  // negative step each box lies lower than the one before and painting follows reading; with a
  // positive step the order is reversed.
  for (const float step : {-0.5f, 0.5f}) {
    TestPage page(200, 400);
    for (int index = 0; index < 250; ++index) {
      page.Box({0, 100, 150 + index * step, 200 + index * step});
      if (index % 10 == 0) page.Text(" ");  // has no box
    }
    EXPECT_EQ(ContentOrderConflictsWithReadingOrder(page.Elements()), step > 0);
  }
}

TEST(OutlineMatching, TargetPoints) {
  using enum pdf::ZoomMode;
  // The matrix only adds 1000 to y, and the page has its left at 5 and its top at 800. A missing x
  // therefore becomes 5 and a missing y 1800. FitR expects the middle of its rectangle: (100 +
  // 300) / 2 = 200 and (200 + 400) / 2 + 1000 = 1300.
  const std::pair<CJXQDFLR_DestInfo, CJXQDFLR_Point> cases[] = {
      {{0, XYZ, {30, 40}}, {30, 1040}},
      {{0, XYZ, {0, kNaN}}, {5, 1800}},
      {{0, FitBH, {40}}, {5, 1040}},
      {{0, FitV, {30}}, {30, 1800}},
      {{0, FitR, {100, 200, 300, 400}}, {200, 1300}},
      {{0, Unknown, {30, 40}}, {5, 1800}}};
  for (const auto& [destination, point] : cases) {
    EXPECT_EQ(DestinationTargetPoint(destination, {1, 0, 0, 1, 0, 1000}, {5, 600, 0, 800}), point);
  }
}

TEST(OutlineMatching, Similarities) {
  EXPECT_EQ(TextSimilarityInOrder(u"abc", u"abxc"), 1);
  // Three of the four characters are found in order, hence 0.75. In the next case the very first
  // character is missing, and the three that would fit after it count for nothing.
  EXPECT_EQ(TextSimilarityInOrder(u"abcx", u"abcyz"), 0.75f);
  EXPECT_EQ(TextSimilarityInOrder(u"xabc", u"abc"), 0);
  EXPECT_EQ(TextSimilarityInOrder(u"", u""), 0);
  EXPECT_TRUE(IsOrderedSubsequence(u"1.a.b.c.d", u"1、abcd"));
  EXPECT_FALSE(IsOrderedSubsequence(u"abcd", u"abxcd"));
  EXPECT_FALSE(IsOrderedSubsequence(u"abcde", u"abcde--------"));
  EXPECT_FALSE(IsOrderedSubsequence(u"abcde", u"abcxed"));
}

// A running head, and below it one text block.
class OutlinePage {
 public:
  OutlinePage() {
    page_.Text("Results", {.x = 20, .y = 385});
    page_.Text("A study of", {.x = 20, .y = 350, .size = 14, .font = "Courier-Bold"});
    page_.Text("small things", {.x = 20, .y = 330, .size = 14});
    page_.Text("Some words come first.", {.x = 20, .y = 300});
    page_.Text("Results", {.x = 20, .y = 250, .font = "Courier-Bold"});
    page_.Text("lt", {.x = 20, .y = 200});
    page_.Text("A full line that goes on", {.x = 20, .y = 42});
    page_.Text("to the end.", {.x = 20, .y = 30});

    CJXQDFLR_RecognizeContext& context = page_.context();
    for (CJXQDFLR_ContentElement* text : page_.Elements()) {
      // Rows run from 0 for the running head to 7 for the last line. The matcher finds the next
      // line of a title through this attribute, so without it no title could spread over two
      // lines.
      const int row = std::ssize(lines);
      lines.push_back(&Group(StructureType::kLine, {&NewLeaf(context, StructureType::kSpan, {text})}));
      lines.back()->SetAttr(attr::kRowColSpan, {.rows = {row, row + 1}});
    }
    CJXQDFLR_StructureElement& header = Group(StructureType::kDecoration, {lines[0]});
    header.SetAttr(attr::kDecoration, Decoration::kHeader);
    context.result_root = &Group(
        StructureType::kRoot, {&header, &Group(StructureType::kSection, {lines.begin() + 1, lines.end()})});
  }

  std::vector<int> Rows(const StructureList& found) const {
    std::vector<int> rows;
    for (const CJXQDFLR_StructureElement* line : found)
      rows.push_back(line->GetAttr(attr::kRowColSpan).rows.begin);
    return rows;
  }

  StructureList lines;

 private:
  CJXQDFLR_StructureElement& Group(StructureType type, StructureList children) {
    return NewGroup(page_.context(), type, std::move(children), ContentsKind::kFlow, {});
  }

  TestPage page_{300, 400};
};

TEST(OutlineMatching, ByPoint) {
  struct Case {
    std::u16string_view title;
    CJXQDFLR_Point point;
    std::vector<int> rows;
  };
  // Rows 1 and 2 together hold the long title, and the one nearer to the point comes first. Cut to
  // "smallthin", the rest has 9 of row 2's 11 characters, above the three quarters needed; "small"
  // has 5 and leaves row 1 alone. A point without numbers leaves the choice to the text.
  const Case cases[] = {
      {u"", {30, 303}, {3}},
      {u"results", {30, 388}, {4}},  // not the running head
      {u"astudyofsmallthings", {0, 370}, {1, 2}},
      {u"astudyofsmallthings", {60, 334}, {2, 1}},
      {u"astudyofsmallthin", {0, 370}, {1, 2}},
      {u"astudyofsmall", {0, 370}, {1}},
      {u"", {50, 33}, {}},
      {u"results", {kNaN, kNaN}, {4}},
  };
  const OutlinePage page;
  for (const Case& c : cases) {
    EXPECT_EQ(page.Rows(OutlineMatcher(page.lines).ByPoint(c.title, c.point)), c.rows) << &c - cases;
  }
}

TEST(OutlineMatching, ByTitle) {
  struct Case {
    std::u16string_view title;
    bool has_dest_page;
    std::optional<std::vector<int>> rows;
  };
  // "lt" in row 5 is a piece of "results" and of "astudyofsmallthings" too. It stays out of the
  // second answer because rows 3 and 4, which are no pieces, part it from rows 1 and 2.
  const Case cases[] = {
      {u"results", false, {{4}}},
      {u"results", true, {{4}}},  // although another line is a piece of it
      {u"ASTUDYOFSMALLTHINGS", true, {{1, 2}}},
      {u"astudyofsmallthings", false, std::nullopt},
      {u"somewordscomeﬁrst．", true, {{3}}},
      {u"", true, std::nullopt},
  };
  const OutlinePage page;
  for (const Case& c : cases) {
    const std::optional<TitleMatch> match = OutlineMatcher(page.lines).ByTitle(c.title, c.has_dest_page);
    EXPECT_EQ(match ? std::optional(page.Rows(match->blocks)) : std::nullopt, c.rows) << &c - cases;
  }
}

}  // namespace
}  // namespace layout
