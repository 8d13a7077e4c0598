/*
 * Draws small pages, runs the watermark step on them and compares the shape of the resulting tree
 * with a string. In such a string the number after a name counts the content elements of that
 * leaf: "Page(Div40 Decoration18)" is a body of 40 lines with 18 elements set apart, and "Page41"
 * is a root that was left whole. The page tests go through SetWatermarksApart, mostly in each
 * edition. The others build trees or boxes by hand and test the merging, the output, the grouping
 * and the tilted line directly.
 */
#include "layout/processors/watermarks/watermark_processor.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <string>

#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/processors/watermarks/publisher_notice.h"
#include "layout/processors/watermarks/tilted_line.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "layout/processors/watermarks/watermark_output.h"
#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

constexpr float kPageWidth = 595, kPageHeight = 842;

// Runs the step alone, on a page whose content is all in its root.
CJXQDFLR_StructureElement& SetWatermarksApart(test::TestPage& page, IJXQDFLR_CallBack* callback = nullptr) {
  CJXQDFLR_RecognizeContext& context = page.context();
  // The root is the only leaf here, so the rules see all the content at once. When one of them
  // finds something, the rest of the content moves into a Div beside the new Decoration.
  context.result_root = &NewLeaf(context, StructureType::kRoot, page.Elements());
  CJXQDFLR_WatermarkProcessor step;
  step.Start(ContextRef(&context));
  // Without a callback the first call already runs to the end; with one, each pause comes back
  // here.
  while (step.Continue(callback) == kToBeContinued) {
  }
  // The loop also ends on a failure, so this checks the outcome, and that a further call repeats
  // it.
  EXPECT_EQ(step.Continue(callback), kFinished);
  EXPECT_EQ(CheckTree(*context.result_root), std::nullopt);
  return *context.result_root;
}

// 40 lines of black text.
void DrawBody(test::TestPage& page) {
  // The baselines run from 760 down to 760 - 17 * 39 = 97. Cases below rely on this to place text
  // across the lines, above them or below them.
  for (int line = 0; line < 40; ++line) {
    page.Text("the quick brown fox jumps over the lazy dog and runs away at last",
              {.x = 60, .y = 760 - 17.0f * line, .size = 11});
  }
}

void DrawTiles(test::TestPage& page, const test::TextStyle& style) {
  // 6 rows of 3 make the 18 elements that the expected shapes count. Columns start at 20, 210 and
  // 400, rows at 10 to 710.
  for (int row = 0; row < 6; ++row) {
    for (int column = 0; column < 3; ++column) {
      // The style comes from the caller, but its position is overwritten for each tile.
      test::TextStyle tile = style;
      tile.x = 20 + 190.0f * column;
      tile.y = 10 + 140.0f * row;
      page.Text("DRAFT COPY", tile);
    }
  }
}

TEST(WatermarkProcessor, SetsTextWatermarksApart) {
  struct Case {
    const char* what;
    std::function<void(test::TestPage&)> draw;
    const char* shape;
  };
  // The first four must be set apart. The last four come close and must stay: a word in the colour
  // of the text, a title, a pale title at 785 above the first line at 760, and labels of size 8
  // beside text of size 11. What stays is counted with the body, so one extra text gives Page41
  // and 18 labels give Page58.
  const Case cases[] = {
      {"a text tiled over the page",
       [](auto& page) { DrawTiles(page, {.size = 20, .angle = 45, .opacity = 0.5f}); },
       "Page(Div40 Decoration18)"},
      {"the same painted letter by letter",
       [](auto& page) {
         // 15 tiles of 10 characters give the 150 elements of the expected shape; the space inside
         // the text is painted and counted like a letter.
         for (int tile = 0; tile < 15; ++tile) {
           for (int letter = 0; letter < 10; ++letter) {
             // Added to x and to y alike, so the letters climb at the 45 degrees by which each is
             // turned.
             const float along = 10.0f * letter;
             page.Text(std::string_view("DRAFT COPY").substr(letter, 1),
                       {.x = 40 + 180.0f * (tile % 3) + along,
                        .y = 20 + 160.0f * (tile / 3) + along,
                        .size = 20,
                        .angle = 45,
                        .opacity = 0.5f});
           }
         }
       },
       "Page(Div40 Decoration150)"},
      {"one diagonal stamp",
       [](auto& page) {
         page.Text("CONFIDENTIAL", {.x = 110, .y = 200, .size = 70, .angle = 50, .color = 0xC0C0C0});
       },
       "Page(Div40 Decoration1)"},
      {"a large pale word across the text",
       [](auto& page) { page.Text("SAMPLE", {.x = 60, .y = 400, .size = 130, .color = 0xD0D0D0}); },
       "Page(Div40 Decoration1)"},
      {"a large word in the colour of the text",
       [](auto& page) { page.Text("SAMPLE", {.x = 60, .y = 400, .size = 130}); }, "Page41"},
      {"a title", [](auto& page) { page.Text("Annual report", {.x = 60, .y = 790, .size = 40}); }, "Page41"},
      {"a pale title that crosses nothing",
       [](auto& page) { page.Text("REPORT", {.x = 60, .y = 785, .size = 50, .color = 0xD0D0D0}); }, "Page41"},
      {"slanted labels as small as the text", [](auto& page) { DrawTiles(page, {.size = 8, .angle = 45}); },
       "Page58"},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(kPageWidth, kPageHeight, edition);
      // The body is painted first, so these watermarks lie on top of the text.
      DrawBody(page);
      c.draw(page);
      EXPECT_EQ(test::ShapeOf(SetWatermarksApart(page)), c.shape);
    }
  }
}

// 40 elements: baselines from 700 down to 320, with columns that start at 60 and at 310. Below 320
// there is room for pictures that no line crosses.
void DrawColumns(test::TestPage& page) {
  for (int line = 0; line < 20; ++line) {
    const float y = 700 - 20.0f * line;
    page.Text("the quick brown fox jumps over", {.x = 60, .y = y, .size = 11});
    page.Text("the lazy dog and runs away now", {.x = 310, .y = y, .size = 11});
  }
}

void DrawPicture(test::TestPage& page, const CJXQDFLR_Rect& box) {
  // One pattern serves for all these pictures, so that the cases differ in place and size and not
  // in what is depicted.
  page.Image(box, {"rg#b", "#brg", "gr#b", "b#gr"});
}

void DrawLogos(test::TestPage& page) {
  for (int copy = 0; copy < 12; ++copy) {
    // Three copies to a row and four rows: x is 20, 200 or 380, and y runs from 20 to 620.
    const float x = 20 + 180.0f * (copy % 3), y = 20 + 200.0f * (copy / 3);
    DrawPicture(page, {x, x + 60, y, y + 60});
    // A triangle that begins two units to the right of its picture. Each copy is thus two objects
    // painted one after the other, and 12 copies give the 24 elements expected.
    page.Path(std::to_string(x + 62) + " " + std::to_string(y) + " m " + std::to_string(x + 99) + " " +
              std::to_string(y + 9) + " l " + std::to_string(x + 70) + " " + std::to_string(y + 50) + " l h");
  }
}

// Twenty lines of text in two columns.
// On the lower third of the page.
void DrawHundredWords(test::TestPage& page) {
  for (int word = 0; word < 100; ++word) {
    // Five words to a row and 20 rows, with baselines from 290 down to 43.
    page.Text("word", {.x = 60 + 90.0f * (word % 5), .y = 290 - 13.0f * (word / 5), .size = 10});
  }
}

void DrawFramedPicture(test::TestPage& page) {
  DrawPicture(page, {60, 340, 320, 720});
  // The picture covers 60 to 340 by 320 to 720, and the frame runs one unit outside it on each
  // side. Its lower edge at 319 stays above the words, which begin at 290.
  page.Path("59 319 282 402 re", {.fill = std::nullopt, .stroke = 0, .line_width = 2});
  DrawHundredWords(page);
}

// A star of 120 rays across the words.
void DrawStar(test::TestPage& page, float opacity) {
  std::string star = "450 200 m";
  for (int ray = 0; ray < 120; ++ray) {
    // 120 steps of 0.05236 make a full turn of about 6.283. The radius alternates between 150 and
    // 60, which gives the spikes; ray 0 falls on the starting point, 300 + 150 = 450.
    const float angle = 0.05236f * static_cast<float>(ray), radius = ray % 2 == 0 ? 150 : 60;
    star += " " + std::to_string(300 + radius * std::cos(angle)) + " " +
            std::to_string(200 + radius * std::sin(angle)) + " l";
  }
  page.Path(star + " h", {.fill = 0x404040, .opacity = opacity});
}

void DrawMarked(test::TestPage& page, std::string_view properties) {
  // Two filled rectangles inside one marked sequence, the first as large as the page. They count
  // as two elements.
  page.Draw("/Artifact <</Type/Pagination " + std::string(properties) +
            ">> BDC 0.9 g 0 0 595 842 re f 0.8 g 90 90 400 600 re f EMC");
}

TEST(WatermarkProcessor, SetsGraphicsApart) {
  struct Case {
    const char* what;
    std::function<void(test::TestPage&)> draw;
    // The editions differ in one case only, the background marked by its producer, because the
    // rule for such artifacts is limited to the full edition.
    const char *full, *lite;
  };
  const Case cases[] = {
      {"a picture across which two columns run on",
       [](auto& page) {
         // Lines between 400 and 600 cross the picture: the left column starts outside it at 60,
         // the right one inside it at 310.
         DrawPicture(page, {150, 450, 400, 600});
         DrawColumns(page);
       },
       "Page(Div40 Decoration(Figure1))", "Page(Div40 Decoration(Figure1))"},
      {"a picture with a caption on it",
       [](auto& page) {
         // The picture ends at 250, well below the last line at 320, so the caption is the only
         // text on it. All 42 elements stay together.
         DrawPicture(page, {60, 260, 100, 250});
         page.Text("A small fox", {.x = 90, .y = 110, .size = 11});
         DrawColumns(page);
       },
       "Page42", "Page42"},
      {"a picture that fills the page but has no text on it",
       [](auto& page) {
         // As wide as in the map case below, and again clear of the columns, whose last baseline
         // is at 320.
         DrawPicture(page, {30, 560, 30, 250});
         DrawColumns(page);
       },
       "Page41", "Page41"},
      {"a picture as wide as the page that touches the line below it",
       [](auto& page) {
         // The first line has its baseline at 700 and a size of 11, so its tall letters reach just
         // past the lower edge at 706. Such a touch must not count as text running across.
         DrawPicture(page, {30, 560, 706, 790});
         DrawColumns(page);
       },
       "Page41", "Page41"},
      {"a map as wide as the page, with names on it",
       [](auto& page) {
         DrawPicture(page, {30, 560, 30, 250});
         // Both names lie wholly within the picture, so nothing runs on beyond its edges.
         page.Text("North pier", {.x = 90, .y = 200, .size = 9});
         page.Text("Old lighthouse", {.x = 400, .y = 70, .size = 9});
         DrawColumns(page);
       },
       "Page43", "Page43"},
      {"a row of pictures with a caption that touches them",
       [](auto& page) {
         // Three pictures side by side with their lower edges at 708, near the line at 700. The
         // first is taller than the others.
         DrawPicture(page, {60, 185, 708, 800});
         for (const float x : {200.0f, 340.0f}) DrawPicture(page, {x, x + 125, 708, 745});
         DrawColumns(page);
       },
       "Page43", "Page43"},
      {"a picture in a frame", DrawFramedPicture, "Page102", "Page102"},
      {"a picture behind a word",
       [](auto& page) {
         DrawFramedPicture(page);
         // This one word inside the picture is all that differs from the case before. Only the
         // picture is set apart: the frame stays with the 101 words, which makes Div102.
         page.Text("word", {.x = 150, .y = 500});
       },
       "Page(Div102 Decoration(Figure1))", "Page(Div102 Decoration(Figure1))"},
      {"a faint drawing behind the text",
       [](auto& page) {
         // The star reaches from 50 to 350 in height, behind nearly all the words. Only its
         // opacity differs from the next case, where it must stay.
         DrawStar(page, 0.15f);
         DrawHundredWords(page);
       },
       "Page(Div100 Decoration(Figure1))", "Page(Div100 Decoration(Figure1))"},
      {"the same, dark",
       [](auto& page) {
         DrawStar(page, 1);
         DrawHundredWords(page);
       },
       "Page101", "Page101"},
      {"a thin pattern of a thousand tiny images",
       [](auto& page) {
         for (int tile = 0; tile < 1008; ++tile) {
           // 42 rows of 24 images make 1008. Each row is shifted by 0.35 of its height on the
           // page, which slants the pattern, and fmod keeps the shift below one column so that no
           // image leaves the page.
           const float y = 10 + 19.5f * (tile / 24), x = 10 + 24.0f * (tile % 24) + std::fmod(0.35f * y, 24);
           page.Image({x, x + 1, y, y + 1}, 0x808080);
         }
         DrawColumns(page);
       },
       "Page(Div40 Decoration1008)", "Page(Div40 Decoration1008)"},
      {"a background that its producer has marked",
       [](auto& page) {
         DrawMarked(page, "/Attached [/Top /Bottom /Left /Right]");
         DrawColumns(page);
       },
       "Page(Div40 Decoration2)", "Page42"},
      {"a marked header of the same size",
       [](auto& page) {
         // Attached to the same four edges as the background above; the subtype alone must keep it
         // in the content.
         DrawMarked(page, "/Subtype/Header /Attached [/Top /Bottom /Left /Right]");
         DrawColumns(page);
       },
       "Page42", "Page42"},
      {"a logo of a picture and a drawing, again and again",
       [](auto& page) {
         // With this word in front, the repetition does not begin at the first element. The next
         // case leaves it out to cover that start too.
         page.Text("Minutes", {.x = 60, .y = 730});
         DrawLogos(page);
         DrawColumns(page);
       },
       "Page(Div41 Decoration24)", "Page(Div41 Decoration24)"},
      {"the same with nothing before it",
       [](auto& page) {
         DrawLogos(page);
         DrawColumns(page);
       },
       "Page(Div40 Decoration24)", "Page(Div40 Decoration24)"},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(kPageWidth, kPageHeight, edition);
      // Each case draws its own text here, because whether a graphic is painted before or after
      // the words is part of the case.
      c.draw(page);
      EXPECT_EQ(test::ShapeOf(SetWatermarksApart(page)), edition == Edition::Full ? c.full : c.lite);
    }
  }
}

// A letter of the given size, drawn as an outline.
void DrawLetter(test::TestPage& page, float x, float y, float size) {
  // Scales a point of the unit square to the letter: for a letter of size 60 at (80, 200), the
  // point (0.4, 1) becomes (104, 260).
  const auto point = [&](float dx, float dy) {
    return std::to_string(x + dx * size) + " " + std::to_string(y + dy * size) + " ";
  };
  page.Path(point(0, 0) + "m " + point(0.4f, 1) + "l " + point(0.6f, 1) + "l " + point(1, 0) + "l " +
                point(0.8f, 0) + "l " + point(0.7f, 0.3f) + "l " + point(0.3f, 0.3f) + "l " + point(0.2f, 0) +
                "l h",
            {.fill = 0xC0C0C0});
}

void DrawOutlinedWord(test::TestPage& page, float slope) {
  for (int letter = 0; letter < 8; ++letter) {
    // Letters are 60 wide and 50 apart, so neighbours overlap a little. With a slope of 0.9 each
    // stands 45 higher than the one before, and the last starts at (430, 515).
    const float along = 50.0f * letter;
    DrawLetter(page, 80 + along, 200 + slope * along, 60);
  }
}

TEST(WatermarkProcessor, SetsOutlinedLettersAndNoticesApart) {
  struct Case {
    const char* what;
    std::function<void(test::TestPage&)> draw;
    const char* shape;
  };
  const Case cases[] = {
      {"a slanted word drawn as outlines", [](auto& page) { DrawOutlinedWord(page, 0.9f); },
       "Page(Div40 Decoration8)"},
      {"a level word drawn as outlines", [](auto& page) { DrawOutlinedWord(page, 0); }, "Page48"},
      {"a faint copyright line across the text",
       [](auto& page) {
         page.Text("Copyright by the fox", {.x = 60, .y = 421, .size = 12, .color = 0x808080});
       },
       "Page(Div40 Decoration1)"},
      {"the same below the text",
       [](auto& page) {
         page.Text("Copyright by the fox", {.x = 60, .y = 30, .size = 12, .color = 0x808080});
       },
       "Page41"},
      {"a faint line that says something else",
       [](auto& page) {
         page.Text("Some notes by the fox", {.x = 60, .y = 421, .size = 12, .color = 0x808080});
       },
       "Page41"},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(kPageWidth, kPageHeight, edition);
      c.draw(page);
      // Painted after the case's own drawing, so the outlines and notices here lie beneath the
      // text.
      DrawBody(page);
      EXPECT_EQ(test::ShapeOf(SetWatermarksApart(page)), c.shape);
    }
  }
}

TEST(WatermarkProcessor, TakesTheNoticeOfAKnownPublisherWithItsName) {
  // The printed text names the first host only. With the other one the eight outlined letters are
  // still taken, but the line of text stays with the body, hence Div41 and Decoration8 in place of
  // Div40 and Decoration9.
  const PublisherNotice known = PublisherNotice::ForWebHost("www.journals.example");
  const PublisherNotice other = PublisherNotice::ForWebHost("www.papers.example");
  for (const Edition edition : kEditions) {
    for (const auto& [notice, shape] :
         {std::pair(&known, "Page(Div40 Decoration9)"), std::pair(&other, "Page(Div41 Decoration8)")}) {
      test::TestPage page(kPageWidth, kPageHeight, edition);
      DrawOutlinedWord(page, 0.9f);
      page.Text("China Academic Journal Electronic Publishing House. http://www.journals.example",
                {.x = 60, .y = 25, .size = 8, .color = 0x808080});
      DrawBody(page);
      page.context().options.publisher_notice = notice;
      EXPECT_EQ(test::ShapeOf(SetWatermarksApart(page)), shape);
    }
  }
}

TEST(WatermarkProcessor, GivesTheSameTreeWhenPausedAtEveryQuestion) {
  test::TestPage page(kPageWidth, kPageHeight);
  DrawBody(page);
  DrawTiles(page, {.size = 20, .angle = 45, .opacity = 0.5f});
  struct : IJXQDFLR_CallBack {
    // Asks for a pause at each opportunity, which splits the run as finely as it can be. The shape
    // must equal that of the same tiles without a pause.
    bool NeedToPauseNow() override { return true; }
  } callback;
  EXPECT_EQ(test::ShapeOf(SetWatermarksApart(page, &callback)), "Page(Div40 Decoration18)");
}

CJXQDFLR_StructureElement& Marked(CJXQDFLR_StructureElement& element) {
  element.SetAttr(attr::kDecoration, Decoration::kWatermark);
  return element;
}

TEST(WatermarkProcessor, MergesWhatIsMarkedAlready) {
  test::TestTree tree;
  const auto watermark = [&](ElementList content) -> CJXQDFLR_StructureElement& {
    return Marked(tree.Leaf(StructureType::kDecoration, std::move(content)));
  };
  auto& first = watermark({&tree.Box()});
  // Three marked leaves with 1, 2 and 0 boxes around a plain one. The merged watermark holds 1 + 2
  // + 0 = 3 boxes and comes last; the empty one adds nothing.
  auto& root = tree.Root({&first, &tree.Leaf(StructureType::kGroup, {&tree.Box()}),
                          &watermark({&tree.Box(), &tree.Box()}), &watermark({})});
  CJXQDFLR_WatermarkProcessor step;
  step.Start(tree.context_ref());
  EXPECT_EQ(step.Continue(nullptr), kFinished);
  EXPECT_EQ(test::ShapeOf(root), "Page(Div1 Decoration3)");
  // The merged watermark is a new element; none of the old ones is used again for it.
  EXPECT_TRUE(first.IsRetired());
  EXPECT_EQ(CheckTree(root), std::nullopt);
}

TEST(MarkWatermark, TidiesTheTreeAndTakesNothingTwice) {
  test::TestTree tree;
  auto &a = tree.Box(), &b = tree.Box(), &elsewhere = tree.Box();
  auto& leaf = tree.Leaf(StructureType::kGroup, {&a, &b});
  auto& other = tree.Leaf(StructureType::kGroup, {&elsewhere});
  auto& root = tree.Root({&tree.Group(StructureType::kGroup, {&leaf, &other})});
  // `a` is named in two groups and `elsewhere` belongs to another leaf. The watermark still holds
  // two elements, `a` and `b` once each, and `elsewhere` is left alone. The group around the two
  // leaves is gone as well, so `other` ends up right below the page.
  MarkWatermark(leaf, {{&b, &a}, {&elsewhere, &a}});
  EXPECT_EQ(test::ShapeOf(root), "Page(Div1 Decoration2)");
  EXPECT_TRUE(leaf.IsRetired());
  EXPECT_EQ(Content(other).front(), &elsewhere);
  EXPECT_EQ(CheckTree(root), std::nullopt);
}

TEST(MarkWatermark, SaysOfEachGroupWhereItLies) {
  test::TestTree tree;
  auto &front = tree.Box(), &behind = tree.Box();
  // The third box is in no group and must remain as the page's own content.
  auto& leaf = tree.Leaf(StructureType::kGroup, {&front, &behind, &tree.Box()});
  auto& root = tree.Root({&leaf});
  MarkWatermarkGroups(leaf, /*weak=*/true, {{{&front}, false}, {{&behind}, true}});
  // An assertion that stops the test, because the lines below index into these children.
  ASSERT_EQ(test::ShapeOf(root), "Page(Div1 Decoration(Figure1 Figure1))");
  const CJXQDFLR_StructureElement& watermark = *Children(root).back();
  EXPECT_EQ(watermark.GetAttr(attr::kWeakWatermark), 1);
  EXPECT_TRUE(HasCode(*Children(watermark)[0], attr::kPlacement, Placement::kForeground));
  EXPECT_TRUE(HasCode(*Children(watermark)[1], attr::kPlacement, Placement::kBackground));
}

TEST(MergeNearbyGroups, JoinsWhatIsCloserThanAThirdOfItsSize) {
  test::TestTree tree;
  // The boxes are 10 wide and not in order from left to right. The gap of 3 between the first and
  // the third is less than 10 / 3, and the third touches the second. Together they span 33, a
  // third of which is 11, so the gap of 7 to the fourth is small enough; a single box of 10 would
  // not have reached it.
  const ElementList boxes = {&tree.Box({0, 10, 0, 10}), &tree.Box({23, 33, 0, 10}),
                             &tree.Box({13, 23, 0, 10}), &tree.Box({40, 50, 0, 10})};
  const ElementGroups groups = MergeNearbyElements(boxes);
  // The first three make a wide group, to which the fourth is close.
  EXPECT_EQ(groups.size(), 1u);
  // Without the box between them the gap is 13, far more than a third of either.
  EXPECT_EQ(MergeNearbyElements(ElementList{boxes[0], boxes[1]}).size(), 2u);
}

TEST(TiltedLine, NeedsEvenSteps) {
  const auto letters = [](std::initializer_list<float> steps, float slope) {
    std::vector<CJXQDFLR_Rect> boxes;
    for (const float step : steps) {
      // Steps are counted in units of 30 and the boxes are 20 wide, so a step of 2 is a box at 60.
      // At a slope of 0.6 it stands 36 higher than the first.
      const float x = 30 * step, y = 300 + slope * x;
      boxes.push_back({x, x + 20, y, y + 20});
    }
    return boxes;
  };
  struct Case {
    const char* what;
    std::vector<CJXQDFLR_Rect> boxes;
    bool expected;
  };
  // The last gap may be twice the usual step, 60 in place of 30, as if one letter were missing,
  // but not three times. A slope of 0.1 counts as level, and two boxes are not enough.
  const Case cases[] = {
      {"rising", letters({0, 1, 2, 3}, 0.6f), true},
      {"falling", letters({0, 1, 2, 3}, -0.6f), true},
      {"level", letters({0, 1, 2, 3}, 0.1f), false},
      {"a gap of two steps", letters({0, 1, 2, 4}, 0.6f), true},
      {"a gap of three steps", letters({0, 1, 2, 5}, 0.6f), false},
      {"too few", letters({0, 1}, 0.6f), false},
  };
  for (const Case& c : cases) EXPECT_EQ(RectsLieOnTiltedLine(c.boxes), c.expected) << c.what;
}

}  // namespace
}  // namespace layout
