/*
 * Checks the column step in two ways. The tests built on CutPage hand the processor a page already
 * cut into pieces, run it until it is finished and compare a short drawing of the resulting tree
 * with the expected string. The tests built on test::TestPage paint characters, run the
 * recognition on them and look at nothing but the order in which the content comes out, told by
 * the left edges of the boxes. Each test goes through all of kEditions, and where the editions
 * differ the expectation says so.
 */
#include "layout/processors/columns/column_processor.h"

#include <gtest/gtest.h>

#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_walk.h"
#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using enum StructureType;

// Asks for a pause whenever it is consulted, so that the loop in Recognize has to resume the
// processor and the outcome must be the same as without pauses.
struct AlwaysPausing final : IJXQDFLR_CallBack {
  bool NeedToPauseNow() override { return true; }
};

// The pieces that a page of 500 by 700 units was cut into. Text has a letter, and lines 10 units high. All is
// told as if the text were horizontal; on a vertical page it lies turned accordingly.
class CutPage {
 public:
  // The direction is kept in the frame alone. Tests give their boxes as for horizontal text and
  // Box turns them, so one set of numbers and one expected drawing serve both kinds of page.
  explicit CutPage(Edition edition, bool is_vertical = false)
      : tree_(OptionsFor(edition)),
        frame_({BlockRotation::kUpright,
                is_vertical ? WritingDirection::kVerticalRightToLeft : WritingDirection::kLeftToRight}) {}

  CJXQDFLR_StructureElement& Text(char name, const CJXQDFLR_Rect& box) {
    StructureList lines;
    // A box 600 high gives 60 lines and one 40 high gives 4. With a height that is no multiple of
    // 10 the last line would reach below the box.
    for (float top = box.top; top > box.bottom; top -= 10)
      lines.push_back(&tree_.Leaf(kLine, {&Box({box.left, box.right, top - 10, top})}));
    return Named(name, Group(kSection, std::move(lines)));
  }
  CJXQDFLR_StructureElement& Graphic(char name, const CJXQDFLR_Rect& box) {
    return Named(name, tree_.Leaf(kFigure, {&Box(box)}));
  }
  CJXQDFLR_StructureElement& SideBySide(StructureList parts, StructureType type = kGroup) {
    // The numbers follow the order of the list, and they must be given before the list is moved
    // into the piece.
    NumberColumns(parts);
    return Piece(std::move(parts), type);
  }
  CJXQDFLR_StructureElement& Stack(StructureList parts) {
    NumberRows(parts);
    return Piece(std::move(parts), kGroup);
  }

  // The page with these parts, after the step: columns as [a|b], a line between them as "-", what is stacked
  // as (a b). Text that has lost its letter shows its lines, and a part with a wrong number a "!".
  std::string Recognize(StructureList parts, IJXQDFLR_CallBack* callback = nullptr) {
    NumberRows(parts);
    CJXQDFLR_StructureElement& root = Group(kRoot, std::move(parts));
    // Start is handed nothing but the context, so the root has to be in place there first.
    tree_.context().result_root = &root;
    // Counted before the step and again after it, so that content which is lost or taken in twice
    // shows up even where the drawing would look right.
    const size_t content = GetContentElementsDeep(root).size();
    CJXQDFLR_ColumnProcessor processor;
    processor.Start(tree_.context_ref());
    // Beginning with this status makes the loop call Continue at least once, and again after each
    // pause.
    Status status = kToBeContinued;
    while (status == kToBeContinued) status = processor.Continue(callback);
    EXPECT_EQ(status, kFinished);
    EXPECT_EQ(CheckTree(root), std::nullopt);
    EXPECT_EQ(GetContentElementsDeep(root).size(), content);
    return Draw(root);
  }

 private:
  static CJXQDFLR_RecognizeOptions OptionsFor(Edition edition) {
    CJXQDFLR_RecognizeOptions options;
    options.version = edition;
    return options;
  }

  test::BoxElement& Box(const CJXQDFLR_Rect& box) { return tree_.Box(frame_.Back(box)); }
  CJXQDFLR_StructureElement& Group(StructureType type, StructureList children) {
    CJXQDFLR_StructureElement& group = tree_.Group(type, std::move(children), frame_.orientation());
    // What would be found from the characters.
    if (frame_.LineAxis() == Axis::Y)
      group.SetAttr(attr::kColumnWritingMode, WritingMode::kVerticalRightToLeft);
    return group;
  }
  static CJXQDFLR_StructureElement& Named(char name, CJXQDFLR_StructureElement& element) {
    // The outline level serves as a label that stays with the element. Draw casts it back to the
    // letter, and an element whose level is zero is drawn by its type and children instead.
    element.SetOutlineLevel(name);
    return element;
  }
  CJXQDFLR_StructureElement& Piece(StructureList parts, StructureType type) {
    CJXQDFLR_StructureElement& piece = Group(type, std::move(parts));
    piece.SetAttr(attr::kLRMode, LRMode::kColumn);
    return piece;
  }

  // The separator is asked for first because a graphic that has become one still has its letter:
  // 'r' must then come out as "-". Letters come before types, so a named text is not opened, and a
  // section without one gives its count of lines.
  static std::string Draw(const CJXQDFLR_StructureElement& element) {
    if (HasCode(element, attr::kDecoration, Decoration::kColumnSeparator)) return "-";
    if (element.GetOutlineLevel()) return {static_cast<char>(element.GetOutlineLevel())};
    if (element.Is(kSection)) return std::to_string(Children(element).size());
    const bool is_set = element.Is(kColumnSet);
    std::string drawn;
    int number = 0;
    for (const CJXQDFLR_StructureElement* child : Children(element)) {
      if (!drawn.empty()) drawn += is_set ? '|' : ' ';
      drawn += Draw(*child);
      // A child without a number, such as a separator, does not move the count on. In [a|-|b] the
      // text b is therefore expected to have number 1, not 2.
      if (!child->HasAttr(attr::kRowColSpan)) continue;
      const CellSpan span = child->GetAttr(attr::kRowColSpan);
      // Columns are numbered in one part of the span and stacked parts in the other, so the rows
      // are used when there are no columns.
      const CJXQDFLR_IntRange place = span.columns.IsNull() ? span.rows : span.columns;
      // The place must be exactly the one position that is due, so a gap, a repeated number or a
      // span over two places gets the mark.
      if (place != CJXQDFLR_IntRange::At(number++)) drawn += '!';
    }
    return is_set ? '[' + drawn + ']' : '(' + drawn + ')';
  }

  test::TestTree tree_;
  ReadingFrame frame_;
};

TEST(ColumnProcessor, ColumnsWithinColumnsComeOnOneLevel) {
  AlwaysPausing pausing;
  for (const Edition edition : kEditions) {
    // The type is written out because nullptr and a pointer to the callback have no common type
    // that could be deduced from the braces.
    for (IJXQDFLR_CallBack* callback : std::initializer_list<IJXQDFLR_CallBack*>{nullptr, &pausing}) {
      // The pointer converts to bool, so the run with pauses is also the vertical one and the run
      // without a callback the horizontal one.
      CutPage page(edition, /*is_vertical=*/callback);
      auto& right =
          page.SideBySide({&page.Text('b', {170, 330, 0, 600}), &page.Text('c', {340, 500, 0, 600})});
      auto& columns = page.SideBySide({&page.Text('a', {0, 160, 0, 600}), &right});
      // In their own group b and c had the numbers 0 and 1. As no "!" is drawn, they must have
      // been renumbered to 1 and 2 when they moved up.
      EXPECT_EQ(page.Recognize({&page.Text('H', {0, 500, 620, 640}), &columns}, callback), "(H [a|b|c])");
    }
  }
}

// A heading over two columns, and a third one beside them that reaches up to `top`.
std::string ColumnsBelowHeading(Edition edition, float top) {
  CutPage page(edition);
  // The inner columns end at 550 and the heading above them fills 560 to 600. What varies is how
  // far c, which is two lines high, stands up beside that heading.
  auto& inner = page.SideBySide({&page.Text('a', {0, 160, 510, 550}), &page.Text('b', {170, 330, 510, 550})});
  auto& left = page.Stack({&page.Text('H', {0, 330, 560, 600}), &inner});
  return page.Recognize({&page.SideBySide({&left, &page.Text('c', {340, 500, top - 20, top})})});
}

TEST(ColumnProcessor, InnerColumnsJoinTheOuterOnesIfTheyAreAsHigh) {
  for (const Edition edition : kEditions) {
    // With 560 the column c ends just where the heading begins, so the heading can stand above all
    // three. With 580 it covers half the height of the heading, and a, b and c must not come out
    // as one set.
    EXPECT_EQ(ColumnsBelowHeading(edition, 560), "(H [a|b|c])");
    // Only the joined form is ruled out here; what the tree looks like instead is left open.
    EXPECT_EQ(ColumnsBelowHeading(edition, 580).find("a|b|c"), std::string::npos);
  }
  // Only the full edition lets a column reach into the heading.
  EXPECT_EQ(ColumnsBelowHeading(Edition::Full, 562), "(H [a|b|c])");
  // At 562 the column reaches 2 units into the heading, which is where the editions part.
  EXPECT_EQ(ColumnsBelowHeading(Edition::Lite, 562).find("a|b|c"), std::string::npos);
}

TEST(ColumnProcessor, TextBlocksOfAColumnThatGoOnBecomeOne) {
  struct Case {
    const char* what;
    CJXQDFLR_Rect upper, lower;
    PerEdition<const char*> result;
  };
  // The first case has 30 and 29 lines, which join to a text of 59. In the last one 60 and 99
  // lines would make 159, and they stay apart. In the third case `upper` is merely the text that
  // comes first: its box lies below the other one, and just one of the editions joins the two.
  const Case cases[] = {
      {"one below the other", {0, 240, 300, 600}, {0, 240, 0, 290}, {"([59|c])", "([59|c])"}},
      {"beside each other", {0, 110, 0, 600}, {120, 240, 0, 500}, {"([(a b)|c])", "([(a b)|c])"}},
      {"painted from below", {0, 240, 0, 290}, {0, 240, 300, 600}, {"([(a b)|c])", "([59|c])"}},
      {"too many lines", {0, 240, 1000, 1600}, {0, 240, 0, 990}, {"([(a b)|c])", "([(a b)|c])"}},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      // Each edition is tried in one direction here, Lite on a vertical page and otherwise a
      // horizontal one.
      CutPage page(edition, /*is_vertical=*/edition == Edition::Lite);
      auto& column = page.Stack({&page.Text('a', c.upper), &page.Text('b', c.lower)});
      EXPECT_EQ(page.Recognize({&page.SideBySide({&column, &page.Text('c', {260, 500, 0, 600})})}),
                c.result[edition]);
    }
  }
}

TEST(ColumnProcessor, OnlyLinesAsLongAsTheColumnsPartThem) {
  for (const Edition edition : kEditions) {
    // Beside columns 500 high a line of 450 has 0.9 of their length and one of 400 has 0.8. The
    // least share that makes a separator, 0.85, lies between them. The shorter line stays a column
    // of its own and keeps its number.
    for (const auto& [length, result] : {std::pair(450.0f, "([a|-|b])"), std::pair(400.0f, "([a|r|b])")}) {
      CutPage page(edition);
      EXPECT_EQ(page.Recognize({&page.SideBySide({&page.Text('a', {0, 240, 0, 500}),
                                                  &page.Graphic('r', {249, 250, 0, length}),
                                                  &page.Text('b', {260, 500, 0, 500})})}),
                result);
    }
  }
}

TEST(ColumnProcessor, WhatStandsSideBySideNeedNotBeColumns) {
  struct Case {
    const char* what;
    // A plain function pointer is enough, as the lambdas capture nothing. Each builds its pieces
    // on the page it is given, so a case can be repeated for every edition and direction.
    std::string (*recognize)(CutPage& page);
    const char* result;
  };
  const Case cases[] = {
      {"two columns",
       [](CutPage& page) {
         // This is the case that does become columns, although b is 100 units shorter than a. The
         // others show what prevents it.
         return page.Recognize(
             {&page.SideBySide({&page.Text('a', {0, 240, 0, 600}), &page.Text('b', {260, 500, 100, 600})})});
       },
       "([a|b])"},
      {"a picture with its caption",
       [](CutPage& page) {
         return page.Recognize(
             {&page.SideBySide({&page.Graphic('p', {0, 240, 0, 600}), &page.Text('b', {260, 500, 0, 600})})});
       },
       "((p b))"},
      {"a text with a margin note",
       [](CutPage& page) {
         // The note is two lines high and 50 wide, beside a text of 60 lines that is 440 wide.
         return page.Recognize(
             {&page.SideBySide({&page.Text('a', {0, 440, 0, 600}), &page.Text('n', {450, 500, 300, 320})})});
       },
       "((a n))"},
      {"a picture over both",
       [](CutPage& page) {
         // The picture covers the gap from 240 to 260 and reaches 40 units into each of the two
         // texts.
         return page.Recognize(
             {&page.SideBySide({&page.Text('a', {0, 240, 0, 600}), &page.Text('b', {260, 500, 0, 600})}),
              &page.Graphic('p', {200, 300, 200, 300})});
       },
       "((a b) p)"},
      {"a running head",
       [](CutPage& page) {
         // The head is drawn one level deeper than it is built here, as ((a b)), and its texts are
         // not made columns.
         auto& head = page.SideBySide(
             {&page.Text('a', {0, 240, 600, 660}), &page.Text('b', {260, 500, 600, 660})}, kDecoration);
         // Draw gives "-" for a column separator but not for this code, so the head is still drawn
         // by its children.
         head.SetAttr(attr::kDecoration, Decoration::kHeader);
         return page.Recognize({&head, &page.Text('c', {0, 500, 0, 590})});
       },
       "(((a b)) c)"},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      for (const bool is_vertical : {false, true}) {
        CutPage page(edition, is_vertical);
        EXPECT_EQ(c.recognize(page), c.result);
      }
    }
  }
}

TEST(ColumnProcessor, HebrewColumnsAreReadFromTheRight) {
  for (const Edition edition : kEditions) {
    for (const bool is_hebrew : {false, true}) {
      test::TestPage page(500, 300, edition);
      // The left column is painted first in both runs. Right before left can therefore not come
      // from the order of painting.
      for (const float x : {40.0f, 280.0f}) {
        for (float y = 240; y > 60; y -= 14)
          page.Ideographs(is_hebrew ? u"שורהבטורהזה" : u"aline ofthis", {.x = x, .y = y, .size = 12});
      }
      const ElementList texts = GetContentElementsDeep(*page.Recognize().root);
      // Comparing the two ends of the list is enough to tell which column came first.
      EXPECT_EQ(BoxOf(*texts.front()).left > BoxOf(*texts.back()).left, is_hebrew);
    }
  }
}

TEST(ColumnProcessor, UpsideDownColumnsAreReadFromTheRight) {
  for (const Edition edition : kEditions) {
    for (const float angle : {0.0f, 180.0f}) {
      test::TestPage page(500, 300, edition);
      for (const float x : {20.0f, 260.0f}) {
        // With 14 on the left and 15 on the right the lines of the two columns drift apart and do
        // not form common rows.
        const float pitch = edition == Edition::Full && x < 100 ? 14 : 15;  // there, rows would be a table
        bool is_odd = false;
        // The turned text starts at its right end, 100 units further on, and its height is
        // mirrored on a page 300 high, so that both runs fill about the same places.
        for (float y = 240; y > 60; y -= pitch, is_odd = !is_odd)
          page.Text(is_odd ? "a line of the column" : "and another one", {.x = angle > 0 ? x + 100 : x,
                                                                          .y = angle > 0 ? 300 - y : y,
                                                                          .size = 12,
                                                                          .angle = angle,
                                                                          .font = "Helvetica"});
      }
      std::string order;
      for (const CJXQDFLR_ContentElement* text : GetContentElementsDeep(*page.Recognize().root)) {
        const char column = BoxOf(*text).left < 240 ? 'l' : 'r';
        // A letter is added only when the column changes. Columns read one after the other give
        // two letters, while reading across them would give a longer string.
        if (order.empty() || order.back() != column) order += column;
      }
      EXPECT_EQ(order, angle > 0 ? "rl" : "lr");
    }
  }
}

TEST(ColumnProcessor, LabelsAreReadWithTheTextsBesideThem) {
  for (const Edition edition : kEditions) {
    test::TestPage page(500, 300, edition);
    float y = 250;
    for (const char* label : {"Houses", "Mills and rivers", "Schools"}) {
      // The label lies halfway between the two lines beside it, which are at y and y - 10, so it
      // shares a baseline with neither.
      page.Text(label, {.x = 40, .y = y - 5, .size = 10, .font = "Helvetica-Bold"});
      for (const char* line : {"They were with us when the water came, and had", "more than one of them."}) {
        page.Text(line, {.x = 200, .y = y, .size = 8, .font = "Helvetica"});
        y -= 10;
      }
      // With the two steps of 10 for the lines, this puts the blocks 30 apart, at 250, 220 and
      // 190.
      y -= 10;
    }
    std::string order;
    for (const CJXQDFLR_ContentElement* text : GetContentElementsDeep(*page.Recognize().root)) {
      const char kind = BoxOf(*text).left < 200 ? 'L' : 't';
      if (order.empty() || order.back() != kind) order += kind;
    }
    // If the labels were taken for a column and read first, this would be "Lt".
    EXPECT_EQ(order, "LtLtLt");
  }
}

TEST(ColumnProcessor, FramedBoxesAreReadAsThePageIs) {
  for (const Edition edition : kEditions) {
    for (const bool is_hebrew : {false, true}) {
      test::TestPage page(500, 300, edition);
      for (const float x : {40.0f, 280.0f}) page.Box({x - 10, x + 170, 40, 260}, {.fill = {}, .stroke = 0});
      // The left box has 6 lines that never change, the right one has 13. In the Hebrew run most
      // lines of the page thus run from the right, though none in the left box do, and the order
      // of the boxes has to follow the page.
      for (float y = 240; y > 160; y -= 14) page.Ideographs(u"onlyalink", {.x = 40, .y = y, .size = 12});
      for (float y = 240; y > 60; y -= 14)
        page.Ideographs(is_hebrew ? u"שורהבטורהזה" : u"alineofthis", {.x = 280, .y = y, .size = 12});
      const ElementList texts = GetContentElementsDeep(*page.Recognize().root);
      EXPECT_EQ(BoxOf(*texts.front()).left > BoxOf(*texts.back()).left, is_hebrew);
    }
  }
}

}  // namespace
}  // namespace layout
