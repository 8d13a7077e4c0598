// What moves, grows or stays when text grows: shapes, marks, links, and the lines under words.

#include <gmock/gmock.h>

#include <cmath>

#include "editors/manager/format_state.h"
#include "host/session/scripted_host.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/path_object.h"
#include "pdf/text/merge/placed_objects.h"
#include "testing/files.h"
#include "testing/growing_text.h"
#include "testing/test_document.h"

namespace {

using test::GrowingText;
using test::ReopenedPage;

// The red square spans heights 55 to 69 and the 7 beside it has its baseline at 57, so both stand
// on one line. Enter and X add a line above, which pushes "Two lines" down from 120, and the
// square must not follow it.
TEST_P(GrowingText, LeavesThePictureBesideTheNumberOfThePage) {
  Open(
      "BT /F 12 Tf 50 160 Td (One line) Tj 0 -40 Td (Two lines) Tj 0 -20 Td (Three lines) Tj ET "
      "1 0 0 rg 50 55 14 14 re f 0 g BT /F 10 Tf 300 57 Td (7) Tj ET");
  // Reads the square from a saved and reopened file, so that the check covers what is written and
  // not just what the open page holds.
  const auto find_mark = [&] {
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    float bottom = 0;
    const auto find = [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix& to_page) {
      if (object.IsPath()) bottom = to_page.TransformRect(object.GetPaintedBox()).bottom;
    };
    pdf::VisitObjects(ReopenedPage(*saved).page, find);
    return bottom;
  };
  const float bottom = find_mark();
  host->Click(0, {90, 163});
  host->Press(pdf::key::kEnd);
  host->Press(pdf::key::kEnter);
  host->Type(u"X");
  EXPECT_LT(HeightOf(u'w'), 120);
  EXPECT_NEAR(find_mark(), bottom, 0.01);
}

// A capital of 36 points is about 25 high. From the baseline 500 it would reach 525, above the
// heading's baseline at 518 but well below 560, so the text has to give way in the first case and
// stays where it is in the second.
TEST_P(GrowingText, MovesDownForLettersThatWouldTouchWhatStandsAbove) {
  for (const auto& [heading, moves] : {std::pair("518", true), {"560", false}}) {
    SCOPED_TRACE(heading);
    host.reset();
    Open("BT /F 20 Tf 50 " + std::string(heading) +
         " Td (Heading) Tj ET BT /F 12 Tf 50 500 Td (One line) Tj 0 -14 Td (Two lines) Tj ET");
    const float above = HeightOf(u'H');
    host->Click(0, {80, 503});
    host->Type(u"M");
    // Shift and Left select the M that was just typed, so the new size applies to that letter and
    // not to the line.
    host->Press(pdf::key::kLeft, pdf::kShiftKey);
    host->SetTextFormat({.mask = pdf::text_format::kFontSize, .font_size = 36});
    EXPECT_EQ(HeightOf(u'O') < 499, moves);
    EXPECT_NEAR(HeightOf(u'O') - HeightOf(u'T'), 14, 0.1);
    EXPECT_LT(HeightOf(u'M') + 25, above);
    EXPECT_NEAR(HeightOf(u'H'), above, 0.01);
    while (host->Undo()) continue;
    EXPECT_NEAR(HeightOf(u'O'), 500, 0.01);
  }
}

// Four pages on a sheet, each in a form.
TEST_P(GrowingText, TakesOnlyTheRulesOfItsOwnPageOnASheetAlong) {
  // The form is drawn four times at half size. Its lower boxes begin at 460, which gives 530 on
  // the upper pages (460 * .5 + 300) and 230 on the lower ones.
  Open(
      "q .5 0 0 .5 0 300 cm /X Do Q q .5 0 0 .5 200 300 cm /X Do Q q .5 0 0 .5 0 0 cm /X Do Q "
      "q .5 0 0 .5 200 0 cm /X Do Q",
      "",
      "40 500 150 40 re S 190 500 150 40 re S 40 460 150 40 re S 190 460 150 40 re S "
      "BT /F 20 Tf 48 512 Td (Ab) Tj 150 0 Td (Cd) Tj -150 -40 Td (Ef) Tj 150 0 Td (Gh) Tj ET");
  // The lower ends of the tables: at the left, then at the right.
  const auto measure = [&] {
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    std::array<float, 4> ends = {600, 300, 600, 300};
    const auto add = [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix& to_page) {
      const CJXQ_FloatRect box = to_page.TransformRect(object.GetPaintedBox());
      // Boxes at the right begin at 220 or 295, those at the left at 20 or 95. The boxes of the
      // lower pages end at 270, which makes 300 a clear border between the two rows.
      float& end = ends[(box.left > 200 ? 2 : 0) + (box.top < 300 ? 1 : 0)];
      if (object.IsPath()) end = std::min(end, std::round(box.bottom));
    };
    pdf::VisitObjects(ReopenedPage(*saved).page, add);
    return ends;
  };
  const std::array<float, 4> at_first = {530, 230, 530, 230};
  EXPECT_EQ(measure(), at_first);
  host->Click(0, {104, 559});
  host->Press(pdf::key::kEnd);
  host->Type(u" and some more words");
  const std::array<float, 4> now = measure();
  EXPECT_LT(now[0], 522);
  // The first number is compared with itself, so this line is about the other three, which must
  // not have changed.
  EXPECT_EQ(now, (std::array{now[0], 230.f, 530.f, 230.f}));
  while (host->Undo()) continue;
  EXPECT_EQ(measure(), at_first);
}

// The text has baselines 500, 486 and 472, and what is typed makes it two lines longer. A frame or
// ground that belongs to it therefore has to reach 28 lower, while the chart and the frame of the
// page must keep their size although the text grows just the same.
TEST_P(GrowingText, TakesItsFrameOrGroundAlong) {
  const struct {
    const char* what;
    const char* drawing;
    bool grows = true;
  } cases[] = {
      {"a ground", ".9 g 50 460 200 54 re f 0 g"},
      {"a frame of rules",
       "50 514 m 250 514 l S 50 460 m 250 460 l S 50 460 m 50 514 l S 250 460 m 250 514 l S"},
      {"sides with a piece for each line",
       "50 514 200 .5 re f 50 460 200 .5 re f 50 496 .5 18 re f 50 482 .5 14 re f 50 460 .5 22 re f 249.5 "
       "496 .5 "
       "18 re f 249.5 482 .5 14 re f 249.5 460 .5 22 re f"},
      {"round corners",
       "60 460 m 240 460 l 245 460 250 465 250 470 c 250 504 l 250 509 245 514 240 514 c 60 514 l 55 514 50 "
       "509 "
       "50 504 c 50 470 l 50 465 55 460 60 460 c h S"},
      {"dashes with corners of their own",
       "[8 8] 0 d 62 460 m 238 460 l S 62 514 m 238 514 l S 50 472 m 50 502 l S 250 472 m 250 502 l S [] 0 d "
       "50 466 m 50 460 l 56 460 l 244 460 m 250 460 l 250 466 l 250 508 m 250 514 l 244 514 l 56 514 m 50 "
       "514 l "
       "50 508 l S"},
      {"a chart", "50 460 200 54 re S 60 470 m 90 490 l 150 475 l 200 505 l 230 480 l S", false},
      {"the frame of the page", "20 20 360 560 re S", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Open(std::string(c.drawing) +
         " BT /F 11 Tf 14 TL 60 500 Td (Note that the harbour is closed) Tj (when there is a storm, and all) "
         "' "
         "(who sleep there) ' ET BT /F 11 Tf 50 430 Td (Xylophones) Tj ET");
    const std::vector<float> shapes = HeightsOfShapes();
    host->Click(0, {65, 503});
    host->Press(pdf::key::kHome);
    host->Type(u"Over the hills and far away it is known, and so we say: ");
    const std::vector<float> now = HeightsOfShapes();
    EXPECT_NEAR(shapes.back() - now.back(), c.grows ? 28 : 0, 6);
    // With a single shape the first and the last height are the same number, so the tolerance of
    // 40 lets it move by 28. With several, the highest one has to stay.
    EXPECT_NEAR(shapes.front(), now.front(), shapes.size() > 1 ? 0.1 : 40);
    EXPECT_LT(HeightOf(u'X'), 425);
    while (host->Undo()) continue;
    EXPECT_EQ(HeightsOfShapes(), shapes);
    EXPECT_NEAR(HeightOf(u'X'), 430, 0.01);
  }
}

// "Hills" and "Xylophones" are 500 - 474 = 26 apart. "Zebu" becomes the last line of the upper
// text, so "Xylophones" has to go down until it is 26 below that line.
TEST_P(GrowingText, KeepsItsDistanceToWhatFollowsOnAWhiteGround) {
  Open(
      "1 g 20 180 366 400 re f 0 g 20 530 366 .7 re f BT /F 10 Tf 50 500 Td (Hills) Tj 0 -26 Td (Xylophones) "
      "Tj "
      "ET");
  host->Click(0, {55, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nZebu");
  EXPECT_NEAR(HeightOf(u'Z') - HeightOf(u'X'), 26, 0.5);
}

// Web pages are printed with a white ground, which touches the outer frames.
TEST_P(GrowingText, LeavesTheTextOfTheFrameBesideItInPlace) {
  Open(
      "1 g 20 20 360 560 re f 0 g 20 420 160 100 re S 220 420 160 100 re S "
      "BT /F 11 Tf 14 TL 30 500 Td (Harbour master) Tj (Quay street) ' (Xanten) ' ET "
      "BT /F 11 Tf 14 TL 230 500 Td (Payable) Tj (Until Monday) ' (Zero) ' ET");
  // Clicks in "Until Monday" in the right frame. The X of the left frame and the Z of the right
  // one both start at 500 - 2 * 14 = 472, and typing here may lower the Z alone.
  host->Click(0, {240, 489});
  host->Press(pdf::key::kEnd);
  host->Type(u" and not a single day later than that");
  EXPECT_LT(HeightOf(u'Z'), 465);
  EXPECT_NEAR(HeightOf(u'X'), 472, 0.01);
}

TEST_P(GrowingText, MovesShapesAndTheirTextsTogether) {
  std::string table = ".8 g 50 540 200 20 re f 0 g ";
  for (const std::string y : {"560", "540", "520", "500"}) table += "50 " + y + " m 250 " + y + " l S ";
  for (const std::string x : {"50 ", "150 ", "250 "}) table += x + "500 m " + x + "560 l S ";
  for (const std::string y : {"546", "526", "506"})
    table += "BT /F 10 Tf 54 " + y + " Td (Ab) Tj 100 0 Td (" + (y == "506" ? "Xy" : "Cd") + ") Tj ET ";
  const std::string line = "BT /F 10 Tf 50 480 Td (Note that there is a storm at sea) Tj ET";
  const struct {
    const char* what;
    std::string content;
    CJXQ_PointF click = {65, 483};
  } cases[] = {{"boxes to tick",
                "50 507 10 10 re S 50 457 10 10 re S 50 432 10 10 re S 50 407 10 10 re S BT /F 10 Tf 70 508 "
                "Td (Apples) "
                "Tj ET BT /F 10 Tf 70 458 Td (Cherries) Tj ET BT /F 10 Tf 70 433 Td (Damsons) Tj ET BT /F 10 "
                "Tf 70 408 "
                "Td (Xigua) Tj ET " +
                    line},
               {"a row on a ground that reaches to the end of the page",
                "1 g 50 0 200 580 re f 0 g " + table,
                {160, 549}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Open(c.content);
    const float shape = HeightsOfShapes().back(), text = HeightOf(u'X');
    host->Click(0, c.click);
    host->Press(pdf::key::kEnd);
    host->Press(pdf::key::kEnter);
    host->Type(u"Quite so");
    const float moved = text - HeightOf(u'X');
    EXPECT_GT(moved, 3);
    // The white ground of the second case begins at height 0, so it gives no measure and the text
    // alone is compared there.
    if (shape > 0) {
      EXPECT_NEAR(shape - HeightsOfShapes().back(), moved, 0.1);
    }
  }
}

// As word processors shade paragraphs. They look like the rows of a table, of which the last one grows.
TEST_P(GrowingText, OnAGroundForEachLineMovesTheNextByALine) {
  Open(
      "1 g 50 496 200 14 re f 50 482 200 14 re f 50 468 200 14 re f 50 454 200 14 re f 0 g "
      "BT /F 11 Tf 14 TL 60 499 Td (Note that the harbour is closed) Tj (when there is a storm, and all) ' "
      "(who sleep there have to leave) ' (at once.) ' ET BT /F 11 Tf 50 434 Td (Xylophones) Tj ET");
  host->Click(0, {65, 502});
  host->Press(pdf::key::kHome);
  host->Type(u"Over the hills it is known: ");
  // One line more takes the X from 434 to 420. The tolerance of 7 is half a line, which rules out
  // that it stays at 434 or goes down two lines to 406.
  EXPECT_NEAR(HeightOf(u'X'), 420, 7);
}

TEST_P(GrowingText, TakesLinksAndNotesAlong) {
  Open(
      "BT /F 12 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze.) Tj ET "
      "BT /F 12 Tf 50 455 Td (They sleep at night,) Tj 0 -14 Td (but not for long.) Tj ET",
      "/Annots[<</Subtype/Link/Rect[50 452 90 466]>>"
      "<</Subtype/Highlight/Rect[50 438 90 452]/QuadPoints[50 452 90 452 50 438 90 438]>>"
      "<</Subtype/Text/Rect[8 440 24 456]>><</Subtype/Link/Rect[50 497 90 510]>>]");
  const auto bottoms = [&] {
    std::vector<float> all;
    const CJXQPDF_Array& annotations = *(**document).GetPage(0)->GetArrayFor("Annots");
    for (size_t i = 0; i < annotations.size(); ++i)
      all.push_back(annotations.GetDictAt(i)->GetRectFor("Rect").bottom);
    const CJXQPDF_Array& marked = *annotations.GetDictAt(1)->GetArrayFor("QuadPoints");
    all.push_back(marked.GetNumberAt(5));
    return all;
  };
  host->Click(0, {51, 503});
  host->Type(u"Far away from here, and far ");
  // T stands in "They" alone, so this is how far the second text was pushed, and its link,
  // highlight and note must follow by just that. The last link goes from 497 to 483 instead, one
  // line of 14, because its words wrapped into the second line.
  const float moved = 455 - HeightOf(u'T');
  EXPECT_GT(moved, 5);
  EXPECT_THAT(bottoms(), testing::Pointwise(testing::FloatNear(0.1f),
                                            {452 - moved, 438 - moved, 440 - moved, 483.f, 438 - moved}));
  while (host->Undo()) continue;
  EXPECT_THAT(bottoms(), testing::Pointwise(testing::FloatNear(0.01f), {452.f, 438.f, 440.f, 497.f, 438.f}));
}

TEST_P(GrowingText, AHeadingStaysInTheFrameThatItSharesWithItsText) {
  // The frame spans 405 to 515 and holds the heading as well as the five lines below it. The new
  // line after the heading pushes those lines down, so the lower edge has to follow while the
  // upper one stays at 515.
  Open(
      "45 405 210 110 re S BT /F 12 Tf 50 500 Td (Hills) Tj ET "
      "BT /F 12 Tf 14 TL 50 480 Td (Over the hills and "
      "far away the) Tj (zebus graze in the sun all day.) ' (They sleep at night, but not for) ' (long, and "
      "then they graze again) ' (until the sun is high, and rest.) ' ET");
  host->Click(0, {55, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nXylophones");
  EXPECT_LT(HeightOf(u'O'), 475);
  const CJXQ_FloatRect frame = BoxesOfShapes().at(0);
  EXPECT_NEAR(frame.top, 515, 1);
  EXPECT_LT(frame.bottom, 400);
}

// They stay where the picture shows them, and so does what marks them.
TEST_P(GrowingText, LeavesTheUnseenWordsOfAScanInPlace) {
  // Rendering mode 3 of PDF paints nothing, which is how scans carry words for searching. Eight
  // new lines run from 500 past the unseen word at 450 and push "Zebus" down from 400, yet the
  // word and its highlight must keep their heights.
  Open(
      "BT /F 12 Tf 50 500 Td (Hills) Tj ET BT 3 Tr /F 12 Tf 50 450 Td (Xylophones) Tj 0 Tr ET "
      "BT /F 12 Tf 50 400 Td (Zebus) Tj ET",
      "/Annots[<</Subtype/Highlight/Rect[50 447 120 460]/QuadPoints[50 460 120 460 50 447 120 447]>>]");
  host->Click(0, {55, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nA\nB\nC\nD\nE\nF\nG\nH");
  EXPECT_LT(HeightOf(u'Z'), 395);
  EXPECT_NEAR(HeightOf(u'X'), 450, 0.01);
  EXPECT_NEAR((**document).GetPage(0)->GetArrayFor("Annots")->GetDictAt(0)->GetRectFor("Rect").top, 460,
              0.01);
}

TEST_P(GrowingText, StillHasItsRoomWhenItIsAligned) {
  Open(std::string(test::kTwoLines) + " BT /F 12 Tf 50 466 Td (Xylophones) Tj ET");
  host->Click(0, {55, 503});
  host->Type(u"When it is quite early in the morning: ");
  const float now = HeightOf(u'X');
  EXPECT_LT(now, 460);
  // The click far from the words lets go of the text, and the next one opens it anew. Aligning
  // then has to find the room that the text had already gained, so the X neither moves back up nor
  // is pushed a second time.
  host->Click(0, {350, 40});
  host->Click(0, {55, 503});
  host->Press(u'A', pdf::kCtrlKey);
  ASSERT_TRUE(host->SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 1}));
  EXPECT_NEAR(HeightOf(u'X'), now, 0.01);
}

TEST_P(GrowingText, WordsTakeTheirLinksAndMarksAlong) {
  // On "hills", on "far away / the zebus" in two lines, and a note on "graze".
  Open("BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze in the sun.) Tj ET",
       "/Annots[<</Subtype/Link/Rect[91.1 497 110 509]>>"
       "<</Subtype/Highlight/Rect[50 483 172 509]"
       "/QuadPoints[131 509 172 509 131 497 172 497 50 495 94 495 50 483 94 483]>>"
       "<</Subtype/Text/Rect[97 483 109 495]>>]");
  // Gives an empty list for an annotation that lacks the key. This keeps the positions in step, so
  // that [1] is the highlight for both keys.
  const auto places = [&](const char* key) {
    std::vector<std::vector<int>> all;
    const CJXQPDF_Array& annotations = *(**document).GetPage(0)->GetArrayFor("Annots");
    for (size_t i = 0; i < annotations.size(); ++i) {
      const CJXQPDF_Array* const numbers = annotations.GetDictAt(i)->GetArrayFor(key);
      all.emplace_back();
      for (size_t k = 0; numbers && k < numbers->size(); ++k)
        all.back().push_back(static_cast<int>(std::lround(numbers->GetNumberAt(k))));
    }
    return all;
  };
  const auto rects = places("Rect"), quads = places("QuadPoints");
  host->Click(0, {50.5f, 503});
  host->Type(u"Up ");
  using Places = std::vector<std::vector<int>>;
  // "Up " is 15.6 wide at 10 points, which takes the link from 91.1 to 106.7. "away " no longer
  // fits and begins the second line, 26.1 wide, so the note on "graze" goes from 97 to 123.
  EXPECT_EQ(places("Rect"), Places({{107, 497, 126, 509}, {50, 483, 158, 509}, {123, 483, 135, 495}}));
  // The first part of the mark shrinks to "far", 147 to 158, and the second now begins with "away"
  // and ends at 120 instead of 94.
  EXPECT_EQ(places("QuadPoints")[1], std::vector({147, 509, 158, 509, 147, 497, 158, 497,  //
                                                  50, 495, 120, 495, 50, 483, 120, 483}));
  while (host->Undo()) continue;
  EXPECT_EQ(places("Rect"), rects);
  EXPECT_EQ(places("QuadPoints"), quads);
}

// Web pages draw grey lines under their links: here under "hills" and under "far away".
TEST_P(GrowingText, WordsTakeTheLinesUnderThemAlong) {
  const std::string lines = ".6 g 91.1 497.5 17.3 .5 re f 130.6 497.5 37.8 .5 re f 0 g ";
  for (const bool in_form : {false, true}) {
    SCOPED_TRACE(in_form);
    host.reset();
    Open((in_form ? "/X Do " : lines) +
             "BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze in the sun.) "
             "Tj ET",
         "", in_form ? lines : "");
    // Left, right and bottom of all pieces.
    const auto pieces = [&] {
      EXPECT_TRUE(host->Save(file));
      const test::TestDocument saved(test::ReadFile(file));
      std::vector<std::array<int, 3>> all;
      const auto add = [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix&) {
        if (!object.IsPath()) return;
        CJXQ_PathData piece;
        const auto end = [&] {
          const CJXQ_FloatRect box = object.AsPath()->matrix.TransformRect(piece.GetBoundingBox());
          if (!piece.empty())
            all.push_back(
                {base::RoundToInt(box.left), base::RoundToInt(box.right), base::RoundToInt(box.top)});
          piece.Clear();
        };
        for (const CJXQ_PathPoint& point : object.AsPath()->path.GetPoints()) {
          // One path object may hold several rectangles, so it is cut where a new one begins. The
          // first Move finds an empty piece, which end() leaves out, and the last piece needs the
          // call after the loop, as no Move follows it.
          if (point.kind == pdf::PointKind::Move) end();
          piece.AppendPoint(point);
        }
        end();
      };
      pdf::VisitObjects(ReopenedPage(*saved).page, add);
      return all;
    };
    using Pieces = std::vector<std::array<int, 3>>;
    const Pieces at_first = {{91, 108, 498}, {131, 168, 498}};
    EXPECT_EQ(pieces(), at_first);
    host->Click(0, {50.5f, 503});
    host->Type(u"Up ");
    // "away" has gone to the second line, so the line under "far away" is cut in two: 146 to 158
    // under "far", and 50 to 73 under "away", 14 lower.
    EXPECT_EQ(pieces(), Pieces({{107, 124, 498}, {146, 158, 498}, {50, 73, 484}}));
    // Two clicks select "hills". "Kilns" is 21.7 wide instead of 17.3, so its line has to end at
    // 128 and not at 124.
    host->Click(0, {115, 503}, 0, /*times=*/2);
    host->Type(u"Kilns");
    EXPECT_EQ(pieces()[0], (std::array{107, 128, 498})) << "what is typed in place of the word has its line";
    while (host->Undo()) continue;
    EXPECT_EQ(pieces(), at_first);
  }
}

TEST_P(GrowingText, FractionsMoveWithTheirLine) {
  // The numerator has its baseline at 503.9, the bar is at 502.4 and the denominator at 496.5,
  // around the line at 500. These are separate texts and a path, and they have to move as one with
  // the "=" before them.
  Open(
      "BT /F 10 Tf 50 500 Td (The rate of the cows is r =) Tj 150 0 Td (, and that of the kids is low) Tj "
      "-150 -13 Td (on all the hills that we have seen so far this year and last) Tj "
      "/F 7 Tf 124 16.9 Td (2X) Tj -3 -7.4 Td (Y+Z) Tj ET 170 502.4 m 184 502.4 l S");
  const CJXQ_PointF above = PlaceOf(u'X'), below = PlaceOf(u'Y'), base = PlaceOf(u'=');
  const float bar = HeightsOfShapes()[0];
  for (const std::u16string_view typed : {u"Now ", u"and many other animals know "}) {
    host->Click(0, {50.5f, 503});
    host->Type(typed);
    const CJXQ_PointF way = PlaceOf(u'=') - base;
    const auto moved = [&](char16_t letter, CJXQ_PointF from) {
      // What is left of the way of a letter once the way of the "=" is taken off. Both count from
      // the very start, since the second text is typed without an undo after the first.
      const CJXQ_PointF apart = PlaceOf(letter) - from - way;
      return std::hypot(apart.x, apart.y);
    };
    EXPECT_LT(moved(u'X', above), 0.5f);
    EXPECT_LT(moved(u'Y', below), 0.5f);
    EXPECT_NEAR(HeightsOfShapes()[0], bar + way.y, 0.2);
  }
  EXPECT_LT(PlaceOf(u'=').y, 490) << "in the next line";
  while (host->Undo()) continue;
  EXPECT_NEAR(PlaceOf(u'X').x, above.x, 0.01);
  EXPECT_NEAR(HeightsOfShapes()[0], bar, 0.01);
}

// One comes to lie where another was before.
TEST_P(GrowingText, LinesThroughMovedWordsKeepTheirShape) {
  if (GetParam() == test::Way::InForm) GTEST_SKIP() << "Lines in a form are no part of the text.";
  Open(
      "BT /F 10 Tf 14 TL 50 500 Td (Over the hills and far away the) Tj (zebus graze in the sun) ' (but "
      "never "
      "at night) ' ET 50 488 105.1 1.2 re f 50 474 79.5 1.2 re f");
  // The bars run through the second and the third line. The new line takes them from 488 to 474
  // and from 474 to 460, so the wide one, 105.1 against 79.5, ends up where the narrow one was.
  // The width tells them apart below.
  host->Click(0, {100, 503});
  host->Press(pdf::key::kEnd);
  host->Press(pdf::key::kEnter);
  host->Type(u"Q");
  host->Press(pdf::key::kEnter);
  for (const CJXQ_FloatRect& line : BoxesOfShapes()) {
    EXPECT_NEAR(line.Height(), 1.2f, 0.01);
    EXPECT_NEAR(line.bottom, line.Width() > 90 ? 474 : 460, 0.1);
  }
}

// Letters that another font has to show may be a little smaller, too.
TEST_P(GrowingText, NewLinesUnderWordsLookLikeThoseOfTheText) {
  if (GetParam() == test::Way::InForm) GTEST_SKIP() << "Lines in a form are no part of the text.";
  Open("50 497.2 58.4 1.2 re f BT /F 10 Tf 50 500 Td (Over the hills) Tj 0 -14 Td (the zebus graze) Tj ET");
  host->Click(0, {100, 503});
  host->Press(pdf::key::kEnd);
  host->Press(pdf::key::kEnter);
  host->Type(u"and ");
  host->SetTextFormat({.mask = pdf::text_format::kFontSize, .font_size = 9});
  host->Type(u"far away");
  float end = 0;
  for (const CJXQ_FloatRect& line : BoxesOfShapes()) {
    EXPECT_NEAR(line.Height(), 1.2f, 0.01);
    // The line under "Over the hills" has its upper edge at 498.4, so a top below 497 belongs to
    // the new words. "and " ends at about 69 and "far away" at about 103, so reaching beyond 90
    // needs a line under both.
    if (line.top < 497) end = std::max(end, line.right);
  }
  EXPECT_GT(end, 90) << "all new words have a line";
}

// The second of three pieces begins and ends where a word does.
TEST_P(GrowingText, WordsLeaveTheRulesOfTheirPageInPlace) {
  // The pieces touch at 91.1 and 108.4 and make one rule from 30 to 308.4. Although the middle one
  // fits "hills" exactly, it must not follow the word to the right, or the rule would have a gap.
  Open(
      ".6 g 30 497.5 61.1 .5 re f 91.1 497.5 17.3 .5 re f 108.4 497.5 200 .5 re f 0 g "
      "BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj ET");
  host->Click(0, {50.5f, 503});
  host->Type(u"Up ");
  std::vector<float> begins;
  for (const CJXQ_FloatRect& rule : BoxesOfShapes()) begins.push_back(rule.left);
  EXPECT_THAT(begins, testing::UnorderedPointwise(testing::FloatNear(0.1f), {30.f, 91.1f, 108.4f}));
}

// The text reaches the rule with the first of them.
TEST_P(GrowingText, SeveralReplacedWordsLeaveTheRuleAboveTheNotesBelowThem) {
  if (GetParam() == test::Way::ContentTool) GTEST_SKIP() << "It replaces nothing.";
  Open(
      "BT /F 12 Tf 50 500 Td (Over the hills and far away the) Tj 0 -14 Td (zebus graze in the hills all "
      "day.) "
      "Tj ET 50 474 m 120 474 l S BT /F 8 Tf 50 462 Td (Notes) Tj ET");
  // "hills" stands in both lines, so two replacements make the text grow. The rule at 474 and the
  // notes at 462 have to go down together and stay 12 apart.
  host->FindText(0, {.text = u"hills", .replacement = u"mountains and the valleys"});
  EXPECT_LT(HeightOf(u'N'), 455);
  EXPECT_NEAR(HeightsOfShapes().at(0) - HeightOf(u'N'), 12, 1);
}

TEST_P(GrowingText, TurnsWithItsLinks) {
  Open("BT /F 12 Tf 150 400 Td (Over the Kilns) Tj ET", "/Annots[<</Subtype/Link/Rect[199.3 397 226 410]>>]");
  const auto link = [&] {
    return (**document).GetPage(0)->GetArrayFor("Annots")->GetDictAt(0)->GetRectFor("Rect");
  };
  host->Click(0, {150.5f, 403});
  // The text is about 75 wide, so its middle is near 188. Taking the grip from above the middle to
  // the left of it turns the text by a quarter, and it then reads upwards.
  host->Drag(0, {188, 428}, {120, 404});  // the grip above its middle
  host->Press(pdf::key::kHome);
  host->Type(u"Up ");
  const CJXQ_PointF up = PlaceOf(u'U'), kilns = PlaceOf(u'K');
  EXPECT_NEAR(kilns.x, up.x, 2);
  EXPECT_GT(kilns.y, up.y + 60);
  // The link reached 3 below the baseline, 397 against 400. After the turn this side lies at the
  // right, so its right edge is 3 beyond the baseline of "Kilns".
  EXPECT_NEAR(link().right, kilns.x + 3, 2);
  EXPECT_NEAR(link().bottom, kilns.y, 2);
  EXPECT_GT(link().Height(), link().Width());
  while (host->Undo()) continue;
  EXPECT_NEAR(link().bottom, 397, 0.01);
}

TEST_P(GrowingText, AMarkOverTwoTextsStaysWhole) {
  // The mark has three parts of 8 numbers, two on the lines of the first text and one on the
  // second text. Editing the first must not cost the mark its part on the other, so 24 numbers
  // remain.
  Open(
      "BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze.) Tj ET "
      "BT /F 10 Tf 50 440 Td (They sleep) Tj ET",
      "/Annots[<</Subtype/Highlight/Rect[50 437 172 509]/QuadPoints[50 509 172 509 50 497 172 497 "
      "50 495 118 495 50 483 118 483 50 449 95 449 50 437 95 437]>>]");
  host->Click(0, {50.5f, 503});
  host->Type(u"Up ");
  EXPECT_EQ((**document).GetPage(0)->GetArrayFor("Annots")->GetDictAt(0)->GetArrayFor("QuadPoints")->size(),
            24u);
}

}  // namespace
