// Whole pages whose paragraphs could be torn.

#include <gtest/gtest.h>

#include "layout/elements/tree/tree_walk.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// Only the second paragraph meets the picture or the table of the tests below. Its 467 characters
// do not fit beside them, so its lines change their width on the way, and each change is a place
// where it could be torn.
constexpr std::string_view kParagraphs[] = {
    "Harbours live by their tides, and twice a day the water comes in with all the boats that have "
    "been out at sea since the morning.",
    "People stand on the wall and look at what has been caught in all those hours. Nobody knows how "
    "long they have done this, or whether they will go on with it, since there is less to see every "
    "year, and the boats have become so large that few of them can be brought into the old harbour. "
    "The new one lies an hour away, behind the hills, where no road had led before it was built, and "
    "has neither a wall to stand on nor a house from which one could see the boats come in.",
    "Elsewhere there are no tides at all, and boats come and go when their owners like."};

// Text that flows around a picture. As in many files, each word is an object of its own.
void WriteAround(TestPage& page, const CJXQDFLR_Rect& picture, float lead = 14.5f) {
  constexpr float kLeft = 60, kRight = 540, kAdvance = 6, kMargin = 10;
  float y = 740;
  for (const std::string_view text : kParagraphs) {
    // Starting at the right end makes the first word overflow, so the code that breaks lines also
    // sets up the first line of each paragraph.
    float x = kRight, end = kRight;
    for (size_t from = 0; from < text.size();) {
      const size_t to = std::min(text.find(' ', from), text.size());
      const float width = kAdvance * static_cast<float>(to - from);
      if (x + width > end) {
        y -= lead;
        // A line counts as reaching from 2 below its baseline to 8 above. Beside a picture from
        // 560 to 684 these are the baselines between 552 and 686.
        const bool is_beside = y - 2 < picture.top && y + 8 > picture.bottom;
        // Room is made only for a picture that touches kLeft or kRight exactly. One from 60 to 240
        // lets the line start at 250, one that begins at 300 lets it end at 290.
        x = is_beside && picture.left == kLeft ? picture.right + kMargin : kLeft;
        end = is_beside && picture.right == kRight ? picture.left - kMargin : kRight;
      }
      page.Text(text.substr(from, to - from), {.x = x, .y = y});
      x += width + kAdvance;
      from = to + 1;
    }
    y -= lead;
  }
}

// The first word of each paragraph.
std::string BeginningsOf(TestPage& page) {
  // A torn paragraph adds a word from its middle, and two joined ones lose a beginning, so one
  // string shows both.
  std::string words;
  for (const auto* paragraph : CollectDescendants(*page.Recognize().root, StructureType::kParagraph)) {
    const CJXQDFLR_ContentElement* first = nullptr;
    ForEachContentElement(*paragraph, [&](const CJXQDFLR_ContentElement& content) {
      if (!first) first = &content;
    });
    if (first) words += first->GetText().UTF8Encode() + '|';
  }
  return words;
}

TEST(ParagraphsOnPages, FlowAroundPictures) {
  struct Case {
    const char* what;
    CJXQDFLR_Rect picture;
    bool is_page_framed = false;
    float caption_height = 0;
  };
  for (const Case& c : {Case{"at the left", {60, 240, 560, 684}},
                        Case{"in the frame of the page", {300, 540, 546, 670}, true},
                        Case{"with a caption", {360, 540, 610, 670}, false, 14}}) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      SCOPED_TRACE(static_cast<int>(edition));
      TestPage page(600, 800, edition);
      if (c.is_page_framed) page.Box({40, 560, 40, 760}, {.fill = std::nullopt, .stroke = 0});
      CJXQDFLR_Rect picture = c.picture;
      // The text keeps clear of the whole rectangle, but the image leaves its lowest 14 points,
      // 610 to 624, to the caption, whose baseline is 613.
      picture.bottom += c.caption_height;
      WriteAround(page, c.picture);
      page.Image(picture, {"rg", "b#"});
      if (c.caption_height > 0) page.Text("Boats in the harbour", {.x = 360, .y = 613, .size = 8});
      EXPECT_EQ(BeginningsOf(page),
                c.caption_height > 0 ? "Harbours|People|Elsewhere|Boats|" : "Harbours|People|Elsewhere|");
    }
  }
}

// The first row of the table shares its line with two lines of the text.
TEST(ParagraphsOnPages, FlowAroundTables) {
  // Five rows of kRow lead from 684 down to 629, the bottom given here. The lines of the text are
  // 11.5 apart, so the baselines 682.5 and 671 lie on either side of the first row's 676.5.
  constexpr CJXQDFLR_Rect kTable{400, 540, 629, 684};
  constexpr float kRow = 11, kMiddle = 490;
  TestPage page(600, 800);
  WriteAround(page, kTable, 11.5f);
  float y = kTable.top;
  for (const std::string_view farm : {"Mill Farm", "Upper Barn", "Old Bridge", "Hill House", "Lower Mill"}) {
    page.Line({kTable.left, y}, {kTable.right, y}, 0.6f);
    y -= kRow;
    page.Text(farm, {.x = kTable.left + 3, .y = y + 3.5f, .size = 8});
    page.Text("27", {.x = kMiddle + 3, .y = y + 3.5f, .size = 8});
  }
  page.Line({kTable.left, y}, {kTable.right, y}, 0.6f);
  for (const float x : {kTable.left, kMiddle, kTable.right}) page.Line({x, kTable.top}, {x, y}, 0.6f);

  std::string cells;
  for (const auto* row : CollectDescendants(*page.Recognize().root, StructureType::kTableRow)) {
    ForEachContentElement(*row, [&](const CJXQDFLR_ContentElement& content) {
      if (content.IsText()) cells += content.GetText().UTF8Encode();
    });
    cells += '|';
  }
  EXPECT_EQ(cells, "MillFarm27|UpperBarn27|OldBridge27|HillHouse27|LowerMill27|");
}

}  // namespace
}  // namespace layout
