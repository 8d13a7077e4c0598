#include "editors/section_merge/section_merge.h"

#include <gtest/gtest.h>

#include "base/utf8.h"
#include "editors/section_merge/section_merge_proxy.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"
#include "testing/test_content.h"

namespace {

using editors::MergeKind;

// Two rows of two cells, 80 wide and 30 high, with the lower left corner at (20, 100).
std::string CellRules() {
  std::string content;
  for (const int y : {100, 130, 160})
    content += "20 " + std::to_string(y) + " m 180 " + std::to_string(y) + " l S ";
  for (const int x : {20, 100, 180})
    content += std::to_string(x) + " 100 m " + std::to_string(x) + " 160 l S ";
  return content;
}

// A line of text stands below the table.
std::string TableAndText() {
  std::string content = CellRules() + "BT /M 10 Tf 20 40 Td (below) Tj ET ";
  int letter = 'a';
  for (const int y : {140, 110}) {
    for (const int x : {30, 110}) {
      content += "BT /M 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" +
                 std::string(3, static_cast<char>(letter++)) + ") Tj ET ";
    }
  }
  return content;
}

TEST(SectionMergeProxy, ExportsTheTablesOfAPage) {
  const test::TestContent page(TableAndText()), other("");
  CPDFSDK_SectionMergeProxy merge(MergeKind::Sections);
  merge.SetMergeOption(&*page);
  ASSERT_TRUE(merge.Merge(&*page, pdf::merge_mode::kTables));
  EXPECT_TRUE(merge.GetBlocks().empty()) << "the text below is in no table";
  const std::vector<LayoutTableHtml> tables = merge.TakeTableLayouts();
  ASSERT_EQ(tables.size(), 1u);
  std::string texts;
  for (const auto& row : tables[0].table.rows) {
    for (const HtmlCell& cell : row) texts += Utf16ToUtf8String(cell.text_items.at(0).text) + ' ';
  }
  EXPECT_EQ(texts, "aaa bbb ccc ddd ");
  EXPECT_TRUE(merge.TakeTableLayouts().empty());

  page->GetDict()->SetIntegerFor("Rotate", 90);
  EXPECT_TRUE(merge.Merge(&*page, pdf::merge_mode::kTables));
  EXPECT_EQ(merge.GetSectionRecords().size(), 1u);
  EXPECT_TRUE(merge.TakeTableLayouts().empty()) << "the page is shown turned";

  merge.SetMergeOption(&*other);
  EXPECT_FALSE(merge.Merge(&*page, pdf::merge_mode::kTables));
  EXPECT_FALSE(merge.Merge(nullptr, pdf::merge_mode::kTables));
}

TEST(SectionMergeProxy, TellsHowTheTextsOfATableAreAligned) {
  using namespace editors::cell_alignment;
  // Letters are 6 points wide.
  const test::TestContent page(CellRules() +
                               "BT /M 10 Tf 22 150 Td (top) Tj 100 -8 Td (middle) Tj "
                               "-80 -40 Td (bottom) Tj 100 18 Td (corner) Tj ET");
  CPDFSDK_SectionMergeProxy merge(MergeKind::Sections);
  ASSERT_TRUE(merge.Merge(&*page, pdf::merge_mode::kTables));
  std::vector<int> alignments;
  for (const auto& row : merge.GetSectionRecords().at(0).rows) {
    for (const MergeTableCell& cell : row) alignments.push_back(cell.alignment);
  }
  EXPECT_EQ(alignments, (std::vector{kLeft | kTop, kCentre | kMiddle, kCentre | kBottom, kRight | kTop}));
}

TEST(SectionMerge, ALineNeverGoesOnBelowAnotherColumn) {
  const auto line = [](float left, float top) {
    TextBoxLine text;
    text.rect = {left, left + 80, top - 10, top};
    text.objects = {std::make_shared<TextObjAttr>()};
    TextBoxBlock block;
    block.AppendLine(std::move(text));
    return block;
  };
  using Texts = std::vector<std::pair<float, size_t>>;
  const auto merge = [](std::vector<TextBoxBlock> lines) {
    Texts texts;
    for (const TextBoxBlock& text : CPDFSDK_LrSectionMerge::MergeParagraphBlocks(std::move(lines)))
      texts.emplace_back(text.rect.left, text.lines.size());
    return texts;
  };
  // A day of two lines and its date at the right, then another day.
  EXPECT_EQ(merge({line(20, 100), line(200, 100), line(20, 88), line(20, 76), line(200, 76)}),
            (Texts{{20, 1}, {200, 1}, {20, 2}, {200, 1}}));
  // The first line of a paragraph, or one of a listing, may be indented by more than the next one is long.
  EXPECT_EQ(merge({line(120, 100), line(20, 88)}), (Texts{{20, 2}}));
}

// Returns the letters of all texts, with a bar between lines, and two between blocks.
std::string LettersOf(const std::vector<TextBoxBlock>& blocks) {
  std::string letters;
  for (const TextBoxBlock& block : blocks) {
    if (&block != &blocks.front()) letters += "||";
    for (const TextBoxLine& line : block.lines) {
      if (&line != &block.lines.front()) letters += '|';
      for (const auto& text : line.objects)
        for (const uint32_t code : text->object->GetCharCodes()) letters += static_cast<char>(code);
    }
  }
  return letters;
}

// Some programs print letter by letter, and what is bold once more, a little to the left.
TEST(SectionMergeProxy, WordsThatArePrintedTwiceStandInTheirLineOnce) {
  std::string bold;
  for (const float x : {50.0f, 49.7f}) {
    for (const int letter : {0, 1, 2, 3})
      bold += "BT /M 10 Tf " + std::to_string(x + 6 * static_cast<float>(letter)) + " 150 Td (" +
              "bold"[letter] + ") Tj ET ";
  }
  const test::TestContent page("BT /M 10 Tf 20 150 Td (some) Tj ET " + bold +
                               "BT /M 10 Tf 80 150 Td (words) Tj ET");
  CPDFSDK_SectionMergeProxy merge(MergeKind::Sections);
  ASSERT_TRUE(merge.Merge(&*page, pdf::merge_mode::kBlocks));
  EXPECT_EQ(LettersOf(merge.GetBlocks()), "someboldwords");
}

// Vowel marks may be texts of their own, without a width, that lie nearer to the line above.
TEST(SectionMergeProxy, AMarkStandsInTheLineOfItsLetter) {
  const test::TestContent page(
      "BT /M 10 Tf 20 150 Td (first line) Tj /Z 10 Tf 0 -8 Td (`) Tj /M 10 Tf 0 -4 Td (another) Tj ET",
      "/Font<</M<</Type/Font/Subtype/Type1/BaseFont/Courier>>"
      "/Z<</Type/Font/Subtype/Type1/BaseFont/Courier/FirstChar 96/LastChar 96/Widths[0]>>>>");
  CPDFSDK_SectionMergeProxy merge(MergeKind::Sections);
  ASSERT_TRUE(merge.Merge(&*page, pdf::merge_mode::kBlocks));
  EXPECT_EQ(LettersOf(merge.GetBlocks()), "first line||another`");
}

TEST(SectionMergeProxy, MergesInTheWayThatItIsMadeFor) {
  // A title in bold: only the merge by look parts it from a text that stands close.
  const char* const content = "BT /M 10 Tf 12 TL 20 150 Td 2 Tr (title) Tj 0 Tr (text) ' (goes) ' (on) ' ET";
  for (const auto& [kind, blocks] :
       {std::pair(MergeKind::TextBoxes, 1u), std::pair(MergeKind::Similarity, 2u)}) {
    const test::TestContent page(content);
    CPDFSDK_SectionMergeProxy merge(kind);
    ASSERT_TRUE(merge.Merge(&*page, pdf::merge_mode::kBlocks));
    EXPECT_EQ(merge.GetBlocks().size(), blocks);
    EXPECT_TRUE(merge.GetSectionRecords().empty() && merge.GetOrderedTextObjects().empty());
  }
}

}  // namespace
