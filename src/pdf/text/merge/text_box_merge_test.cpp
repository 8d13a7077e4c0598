/*
 * Checks the merging of page text on small pages written as PDF operators, whose coordinates are
 * chosen so that one distance, colour or order decides the result. Most tests build a page, run a
 * merge and compare its blocks, written out as a string, with the expected grouping. Others pass
 * the blocks or lines on to the helpers for paragraphs, drop caps, columns and entries, or look at
 * the page afterwards to see where lifted text has gone. The last ones compare the box index with
 * a plain search and bound its work.
 */
#include "pdf/text/merge/text_box_merge.h"

#include <gmock/gmock.h>

#include <random>

#include "base/utf8.h"
#include "pdf/page/form_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/box_index.h"
#include "pdf/text/merge/column_alignment.h"
#include "pdf/text/merge/drop_caps.h"
#include "pdf/text/merge/first_words.h"
#include "pdf/text/merge/paragraph_split.h"
#include "pdf/text/merge/similarity_merge.h"
#include "pdf/text/merge/stamps.h"
#include "testing/test_content.h"

namespace {

using namespace pdf::merge_mode;
using pdf::BlockAlignment;

// Courier is 6 wide at size 10.
std::string Typed(const std::string& operators) {
  // The first baseline is at (20, 150), and the operator ' goes 14 down before it shows its
  // string. Td counts from the start of the current line and not from the end of the last string,
  // so "(a) Tj 80 0 Td (x) Tj" puts the x at 100. The blank at the end lets path operators follow
  // directly.
  return "BT /M 10 Tf 14 TL 20 150 Td " + operators + " ET ";
}

// Objects are parted by "+", lines by "/", blocks stand in brackets.
std::string Describe(CPDFSDK_TextBoxMerge& merge) {
  std::string text;
  for (const TextBoxBlock& block : merge.GetBlocks()) {
    text += '[';
    for (const TextBoxLine& line : block.lines) {
      for (const auto& attr : line.objects) text += Utf16ToUtf8String(attr->object->GetUnicodeText()) + '+';
      // The separator after the last object becomes that of the line, and below, that of the last
      // line becomes the closing bracket. This relies on lines with at least one object and blocks
      // with at least one line.
      text.back() = '/';
    }
    text.back() = ']';
  }
  return text;
}

// Each case is a page of its own, and many come in pairs that differ in one thing. A "2" of size 4
// on the baseline of the "a" becomes a block of its own, but raised by 4 it joins the line as a
// superscript. The same ruled page gives two blocks, or a single one with kReading.
TEST(TextBoxMerge, FormsLinesAndBlocks) {
  struct Case {
    const char* what;
    std::string content;
    uint32_t mode;
    const char* blocks;
  };
  // The baselines are at 150 and 130, and the bar fills 142 to 143 between them, wider than both
  // words.
  const std::string ruled = Typed("(aa) Tj 0 -20 Td (bb) Tj") + "0 142 100 1 re f";
  std::string crowd;
  // 1200 blank texts and 300 tiny squares near the foot of the page, none of them close to the
  // ruled words. The rule has to part the lines however many objects come before it.
  for (int i = 0; i < 1500; ++i)
    crowd += i < 1200 ? "BT /M 10 Tf ( ) Tj ET " : std::to_string(i - 1200) + " 5 .5 .5 re f ";
  // Fourteen letters are 84 wide, so the left column runs from 20 to 104 and the right one starts
  // at 112. The gutter of 8 is little more than one letter.
  const std::string two_columns = Typed(
      "(aaaaaaaaaaaaaa) Tj 92 0 Td (xxxxxxxxxxxxxx) Tj -92 0 Td (bbbbbbbbbbbbbb) ' 92 0 Td (yyyyyyyyyyyyyy) "
      "Tj "
      "-92 0 Td (cccccccccccccc) ' 92 0 Td (zzzzzzzzzzzzzz) Tj");
  // For the indent as wide as the room at the line's end, the first line runs from 32 to 80 and
  // the longest ends at 92, so 12 are free on both sides and the block stays whole. In the
  // underline case the bar is as wide as "aa" and lies 2.5 below its baseline, so it belongs to
  // the word and does not part the lines as a rule would.
  const Case cases[] = {
      {"a wide gap", Typed("(a) Tj (b) ' (c) ' (d) ' 0 -40 Td (e) Tj"), kBlocks, "[a/b/c/d][e]"},
      {"columns", Typed("(a) Tj 80 0 Td (x) Tj -80 -14 Td (b) Tj 80 0 Td (y) Tj"), kBlocks, "[a/b][x/y]"},
      {"a title over columns", Typed("(aaaaaaaaaaaaaaaa) Tj (b) ' 80 0 Td (y) Tj"), kBlocks,
       "[aaaaaaaaaaaaaaaa][b][y]"},
      {"a rule", ruled, kBlocks, "[aa][bb]"},
      {"a rule on a crowded page", crowd + ruled, kBlocks, "[aa][bb]"},
      {"a rule, for reading", ruled, kBlocks | kReading, "[aa/bb]"},
      {"the rules of a grid that is one path",
       Typed("(aa) Tj 0 -20 Td (bb) Tj") +
           "10 164 m 90 164 l 10 142 m 90 142 l 10 122 m 90 122 l 10 122 m 10 164 l 90 122 m 90 164 l S",
       kBlocks, "[aa][bb]"},
      {"the rules of rows that are one path",
       Typed("(aa) Tj 0 -20 Td (bb) Tj") + "10 164 m 90 164 l 10 142 m 90 142 l 10 122 m 90 122 l S", kBlocks,
       "[aa][bb]"},
      {"a grid close to its letters",
       Typed("(aa) Tj 0 -11 Td (bb) Tj") +
           "10 159 m 90 159 l 10 146.5 m 90 146.5 l 10 135 m 90 135 l 10 135 m 10 159 l 90 135 m 90 159 l S",
       kBlocks, "[aa][bb]"},
      {"an underline", Typed("(aa) Tj 0 -20 Td (bb) Tj") + "20 147.5 12 .5 re f", kBlocks, "[aa/bb]"},
      {"a word on a ground of its own",
       Typed("(aa) Tj") + ".9 g 34 147 14 11 re f 0 g BT /M 10 Tf 35 150 Td (bb) Tj 15 0 Td (cc) Tj ET",
       kBlocks, "[aa+bb+cc]"},
      {"shaded cells", Typed("(aa) Tj") + ".9 g 40 147 34 11 re f 0 g BT /M 10 Tf 42 150 Td (bb) Tj ET",
       kBlocks, "[aa][bb]"},
      {"a superscript", Typed("(a) Tj /M 6 Tf 6 3.5 Td (2) Tj"), kBlocks, "[a+2]"},
      {"much smaller text", Typed("(a) Tj /M 4 Tf (2) Tj"), kBlocks, "[a][2]"},
      {"a small superscript", Typed("(a) Tj /M 4 Tf 6 4 Td (2) Tj /M 10 Tf 2.4 -4 Td (b) Tj"), kBlocks,
       "[a+2+b]"},
      {"a small subscript", Typed("(a) Tj /M 4 Tf 6 -2 Td (2) Tj /M 10 Tf 2.4 2 Td (b) Tj"), kBlocks,
       "[a+2+b]"},
      {"the mark of a note", Typed("/M 5 Tf 0 4 Td (1) Tj /M 10 Tf 3 -4 Td (aaa) Tj"), kBlocks, "[1+aaa]"},
      {"a drop cap", Typed("/M 24 Tf (A) Tj /M 10 Tf 14.4 12 Td (bb) Tj 0 -12 Td (cc) Tj"), kBlocks,
       "[A][bb/cc]"},
      {"overprinted", Typed("(aaa) Tj 6 0 Td (b) Tj"), kBlocks, "[aaa][b]"},
      {"overprinted, keeping forms", Typed("(aaa) Tj 6 0 Td (b) Tj"), kBlocks | kKeepForms, "[aaa+b]"},
      {"a rule, keeping forms", ruled, kBlocks | kKeepForms, "[aa][bb]"},
      {"lines without blocks", Typed("(aa) Tj"), kLines, ""},
      {"joined", Typed("(a) Tj 7 0 Td (b) Tj 1 0 0 rg 7 0 Td (c) Tj"), kBlocks | kJoinObjects, "[ab+c]"},
      {"a short line ends a paragraph", Typed("(aaaaa) Tj (bb) ' (ccccc) '"),
       kBlocks | kReading | kParagraphs, "[aaaaa/bb][ccccc]"},
      {"a short line set to the right", Typed("(aaaaa) Tj 18 0 Td (bb) ' -18 0 Td (ccccc) '"),
       kBlocks | kReading | kParagraphs, "[aaaaa/bb][ccccc]"},
      {"an indent", Typed("(aaaaa) Tj (bb) ' 12 0 Td (ccc) ' -12 0 Td (ddddd) '"), kBlocks,
       "[aaaaa/bb][ccc/ddddd]"},
      {"an indent as wide as the room at the line's end",
       Typed("12 0 Td (aaaaaaaa) Tj -12 0 Td (bbbbbbbbbbb) ' (cccccccccccc) ' (dd) '"), kBlocks,
       "[aaaaaaaa/bbbbbbbbbbb/cccccccccccc/dd]"},
      {"a short line", Typed("(aaaaa) Tj (bb) ' (ccccc) '"), kBlocks, "[aaaaa/bb/ccccc]"},
      {"bullets", Typed("(\\267 aaa) Tj 7 0 Td (bb) ' -7 0 Td (\\267 c) '"), kBlocks, "[• aaa/bb][• c]"},
      {"a centred title", Typed("18 0 Td (t) Tj -18 0 Td (aaaaaaa) ' (bb) '"), kBlocks, "[t][aaaaaaa/bb]"},
      {"simple lines", Typed("(a) Tj (b) Tj 80 0 Td (c) Tj 0 -90 Td (d) Tj"), kSimpleLines, "[a+b/c/d]"},
      {"a blank at a line's end, sized by the matrix",
       "BT /M 1 Tf 10 0 0 10 20 150 Tm (aa ) Tj 3 0 Td (b) Tj ET", kBlocks, "[aa ][b]"},
      {"a narrow gutter", two_columns, kBlocks,
       "[aaaaaaaaaaaaaa/bbbbbbbbbbbbbb/cccccccccccccc]"
       "[xxxxxxxxxxxxxx/yyyyyyyyyyyyyy/zzzzzzzzzzzzzz]"},
      {"columns whose lines are not level",
       Typed("(aaaaa) Tj (bbbbb) ' (ccccc) '") +
           "BT /M 10 Tf 14 TL 70 143 Td (xxxxx) Tj (yyyyy) ' (zzzzz) ' ET",
       kBlocks, "[aaaaa/bbbbb/ccccc][xxxxx/yyyyy/zzzzz]"},
      {"separators", Typed("(-----) Tj (-----) '"), kBlocks, "[-----][-----]"},
      {"rows with dashes between them", Typed("(-----) Tj (aaaaa) ' (-----) '"), kBlocks,
       "[-----/aaaaa/-----]"},
      {"labels",
       Typed("(\\(1\\)) Tj 23 0 Td (aaaaaaaaaaaaaa) Tj -23 0 Td (\\(2\\)) ' 23 0 Td (bbbbbbbbbbbbbb) Tj -23 "
             "0 Td (\\(3\\)) ' "
             "23 0 Td (cccccccccccccc) Tj"),
       kBlocks, "[(1)+aaaaaaaaaaaaaa/(2)+bbbbbbbbbbbbbb/(3)+cccccccccccccc]"},
  };
  // The description names the case in a failure, since the content alone is hard to tell apart.
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestContent page(c.content);
    CPDFSDK_TextBoxMerge merge;
    ASSERT_TRUE(merge.Merge(&*page, c.mode));
    EXPECT_EQ(Describe(merge), c.blocks);
  }
}

// At size 10 the font claims 18.41 above the baseline and 4.31 below, while the lines are 14
// apart. The claimed box of the second line thus reaches up to 154.41, over the baseline of the
// first at 150. Boxes taken from the font's claims would overlap, and the lines must stack all the
// same.
TEST(TextBoxMerge, StacksLinesWhoseFontClaimsMoreThanTheirHeight) {
  const test::TestContent page(
      "20 161 18 .5 re f "
      "BT /H 10 Tf 14 TL 20 150 Td (aaa) Tj 100 0 Td (aaa) Tj -100 0 Td (bbb) ' (ccc) ' ET",
      "/Font<</H<</Type/Font/Subtype/TrueType/BaseFont/High/FirstChar 97/Widths[600 600 600]/FontDescriptor"
      "<</Type/FontDescriptor/FontName/High/Flags 32/Ascent 1841/Descent -431/FontBBox[0 -431 600 "
      "1841]>>>>>>");
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&*page, kBlocks);
  EXPECT_EQ(Describe(merge), "[aaa/bbb/ccc][aaa]");
  // The rule at 161 lies inside the claimed ascent, which ends at 168.41, so the height must come
  // from the letters.
  EXPECT_TRUE(merge.GetBlocks()[0].lines[0].decorations.empty()) << "the rule is above the letters";
}

// The glyph is known once by the name of a letter and once by that of a sign, and the grouping
// must not depend on it. The small raised "2" after it must not break the line either.
TEST(TextBoxMerge, SignsOfType3FontsStayInTheirLine) {
  for (const std::string name : {"H", "plus"}) {
    test::PdfBuilder pdf;
    const std::string font =
        "/Font<</T<</Type/Font/Subtype/Type3/FontBBox[0 0 60 69]/FontMatrix[1 0 0 -1 0 0]"
        "/FirstChar 72/LastChar 72/Widths[60]/Encoding<</Differences[72/" +
        name + "]>>/CharProcs<</" + name + " " + pdf.AddStream("", "60 0 5 0 55 69 d1 5 0 50 69 re f") +
        ">>>>>>";
    // The font matrix and the text matrix both flip the vertical axis, so the glyph stands
    // upright. Scaled by .1, its ink is 5 wide and 6.9 high and starts at 34.5, between "aa",
    // which ends at 32, and "bb" at 46.
    const test::TestContent page(
        Typed("(aa) Tj") + "BT /T 1 Tf .1 0 0 -.1 34 150 Tm (H) Tj ET BT /M 6 Tf 40 153.5 Td (2) Tj ET " +
            "BT /M 10 Tf 46 150 Td (bb) Tj ET",
        font, pdf);
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, kBlocks);
    EXPECT_EQ(merge.GetBlocks().size(), 1u) << Describe(merge);
    EXPECT_EQ(merge.GetLines().size(), 1u) << Describe(merge);
  }
}

// The font box is 3400 high at size 1 and covers the whole page, but the ink of a glyph is a
// square of 1. If the font box counted as the text's extent, the hatching would share a row with
// all three lines.
TEST(TextBoxMerge, HatchingInAFontOfManyPagesHeightDisturbsNoText) {
  test::PdfBuilder pdf;
  const std::string font =
      "/Font<</T<</Type/Font/Subtype/Type3/FontBBox[-300 -3000 4000 400]/FontMatrix[1 0 0 1 0 0]"
      "/FirstChar 33/LastChar 33/Widths[1]/Encoding<</Differences[33/X]>>/CharProcs<</X " +
      pdf.AddStream("", "1 0 -300 -3000 4000 400 d1 0 0 1 1 re f") + ">>>>>>";
  const test::TestContent page(
      "BT /T 1 Tf 90 145 Td (!!!) Tj ET " + Typed("12 0 Td (aaaa) Tj -12 0 Td (bbbbbb) ' (cc) '"), font, pdf);
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&*page, kBlocks);
  EXPECT_EQ(Describe(merge), "[aaaa/bbbbbb/cc]");
}

// After "bb" 18 are free up to the end of the longest line. The word "c" needs 12 with its blank
// and would have fitted, so it begins a paragraph; "ccccc" needs 36 and was wrapped. Line distance
// counts as well: 14 followed by 20 parts the lines, while an even 26 does not. At 20, a capital
// at the start of the next line makes the difference.
TEST(TextBoxMerge, ShortLinesEndParagraphsIfTheNextWordHadRoom) {
  const std::pair<const char*, const char*> cases[] = {
      {"(aaaaa) Tj (bb) ' (c ccc) '", "[aaaaa/bb][c ccc]"},
      {"(aaaaa) Tj (bb) ' (ccccc) '", "[aaaaa/bb/ccccc]"},
      {"(aaaaa) Tj (bbbbb) ' 20 TL (ccccc) '", "[aaaaa/bbbbb][ccccc]"},
      {"20 TL (aaaaa) Tj (bbbbb) '", "[aaaaa/bbbbb]"},
      {"26 TL (aaaaa) Tj (bbbbb) ' (ccccc) '", "[aaaaa/bbbbb/ccccc]"},
      {"20 TL (aaaaa) Tj (Bbbbb) '", "[aaaaa][Bbbbb]"},
      {"20 TL (aaaaaaa) Tj 6 0 Td (Bbbbb) '", "[aaaaaaa][Bbbbb]"},
      {"20 TL (aa aaaa) Tj 6 0 Td (bb bb) '", "[aa aaaa/bb bb]"},
      {"6 0 Td (aaa aaa) Tj -6 0 Td (bbb bbbb) ' 18 0 Td (cc cc) '", "[aaa aaa/bbb bbbb/cc cc]"},
      {"18 0 Td (aa aa) Tj -18 0 Td (b bbbbbb) ' 6 0 Td (ccc ccc) '", "[aa aa][b bbbbbb/ccc ccc]"},
      {"12 0 Td (aaaaaaaaa) Tj -6 0 Td (bbbbbbb) ' -6 0 Td (cc ccccccccc) '",
       "[aaaaaaaaa/bbbbbbb][cc ccccccccc]"}};
  for (const auto& [lines, blocks] : cases) {
    const test::TestContent page(Typed(lines));
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, kBlocks);
    std::vector<TextBoxBlock> paragraphs;
    for (const TextBoxBlock& block : merge.GetBlocks()) {
      // The least distance is taken over the whole block, so that a wider step stands out even
      // where the current paragraph has just one line.
      const float least_distance = pdf::LeastLineDistance(block);
      for (size_t i = 0; i < block.lines.size(); ++i) {
        if (i == 0 || pdf::IsNextLineApart(block, i - 1, least_distance)) paragraphs.emplace_back();
        paragraphs.back().AppendLine(block.lines[i]);
      }
    }
    // The paragraphs replace the merge's own blocks only so that Describe can print them.
    merge.GetBlocks() = std::move(paragraphs);
    EXPECT_EQ(Describe(merge), blocks) << lines;
  }
}

// The lines end at 92, 74 and 44. After the second, 18 are free and the next word needs 12 with
// its blank, which would end a paragraph in centred text. In a right-aligned block the shorter
// lines are taken to hang below the first one, and their free room says nothing.
TEST(TextBoxMerge, LinesThatHangBelowALabelOnTheRightAreFull) {
  const test::TestContent page(Typed("(aaaaaaaaaaaa) Tj (bbbbbbbbb) ' (c cc) '"));
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&*page, kBlocks | kReading);
  TextBoxBlock block = merge.GetBlocks().at(0);
  for (const auto& [alignment, is_apart] :
       {std::pair(BlockAlignment::Right, false), {BlockAlignment::Centred, true}}) {
    // The alignment found by the merge is overwritten, so the same lines can be judged under both.
    block.SetAlignment(alignment);
    EXPECT_EQ(pdf::IsNextLineApart(block, 1, pdf::LeastLineDistance(block)), is_apart);
  }
}

// The long word at the right end of the last line had no room before it, the letter at its left end had.
TEST(TextBoxMerge, HebrewLinesBeginAtTheirRightEnd) {
  for (const bool is_hebrew : {false, true}) {
    test::PdfBuilder pdf;
    // The letters a to d are mapped to four Hebrew ones from U+05D0 on. The glyphs and their
    // places are the same in both rounds, so the script alone decides.
    const std::string letters = is_hebrew ? "1 beginbfrange <61> <64> <05D0> endbfrange" : "";
    const std::string font = "/Font<</R<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode " +
                             pdf.AddStream("", letters) + ">>>>";
    // All three lines end at 92. The second is 48 wide against 72 for the first, which leaves 24.
    // Read from the left, the third begins with "c", which needs 12 with its blank and had room.
    // Read from the right it begins with "ddddddd", which needs 48 and had none.
    const test::TestContent page(
        "BT /R 10 Tf 14 TL 20 150 Td (aaaaaaaaaaaa) Tj 24 0 Td (bbbbbbbb) ' -6 0 Td (c ddddddd) ' ET", font,
        pdf);
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, kBlocks);
    TextBoxBlock block = merge.GetBlocks().at(0);
    ASSERT_EQ(block.lines.size(), 3u);
    block.SetAlignment(BlockAlignment::Right);
    EXPECT_EQ(pdf::IsNextLineApart(block, 1, pdf::LeastLineDistance(block)), !is_hebrew);
  }
}

// The letter hangs beside two or three lines, and the others begin below it.
TEST(TextBoxMerge, DropCapsBelongToTheirParagraph) {
  // At size 36 the letter is 21.6 wide and ends at 41.6, just before the text at 44, and its
  // baseline of 136 is that of the second line. At size 50 it ends at 50, before the text at 52,
  // and stands on the third line at 122.
  const std::string cap = "BT /M 36 Tf 20 136 Td (A) Tj ET ", low_cap = "BT /M 50 Tf 20 122 Td (A) Tj ET ";
  const std::string two = Typed("24 0 Td (bbbbbbbbb) Tj (cccccccc) ' -24 0 Td (ddddddddddddd) '");
  const std::string three =
      Typed("32 0 Td (bbbbbbbbb) Tj (ccccccccc) ' (ccccccccc) ' -32 0 Td (dddddddddddddd) '");
  // The second case draws the letter after the text, so the order in the content must not matter.
  // In the fourth the first line consists of two objects of different sizes, and both have to
  // follow the letter. In the last the letter stands on the first baseline and rises above the
  // paragraph, so it stays apart.
  const std::pair<std::string, const char*> cases[] = {
      {cap + two, "[A+bbbbbbbbb/cccccccc/ddddddddddddd]"},
      {two + cap, "[A+bbbbbbbbb/cccccccc/ddddddddddddd]"},
      {low_cap + three, "[A+bbbbbbbbb/ccccccccc/ccccccccc/dddddddddddddd]"},
      {cap + Typed("24 0 Td /M 8 Tf (bb b) Tj /M 10 Tf 19.2 0 Td ( bbbb) Tj -19.2 0 Td (cccccccc) ' -24 0 Td "
                   "(ddddddddddd) '"),
       "[A+bb b+ bbbb/cccccccc/ddddddddddd]"},
      {"BT /M 36 Tf 20 150 Td (A) Tj ET " + two, "[A][bbbbbbbbb/cccccccc/ddddddddddddd]"}};
  for (const auto& [content, blocks] : cases) {
    const test::TestContent page(content);
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, kBlocks);
    // The two steps run in this order on the blocks of the merge, which by itself leaves a drop
    // cap in a block of its own.
    pdf::JoinDropCaps(merge.GetBlocks());
    pdf::JoinLinesAtDropCaps(merge.GetBlocks());
    EXPECT_EQ(Describe(merge), blocks) << content;
  }
}

// A single line has no second edge to compare with, so its alignment has to come from the lines
// above and below it.
TEST(TextBoxMerge, SingleLinesAreAlignedAsTheirColumn) {
  struct Case {
    const char* what;
    std::string content;
    std::vector<BlockAlignment> alignments;  // row by row
  };
  using enum BlockAlignment;
  // The numbers start at 102, 108 and 114 and are 18, 12 and 6 wide, so they share the right edge
  // at 120 and no left one. In the second case the words of a column share both edges, and left is
  // preferred.
  const Case cases[] = {
      {"numbers that end at one place",
       Typed("(aaa a) Tj 82 0 Td (100) Tj -82 0 Td (bbb bb) ' 88 0 Td (20) Tj -88 0 Td (ccccc) ' 94 0 Td (3) "
             "Tj"),
       {Left, Right, Left, Right, Left, Right}},
      {"words of one width",
       Typed(
           "(aaa) Tj 40 0 Td (100) Tj 40 0 Td (cccc) Tj -80 0 Td (bbb) ' 40 0 Td (200) Tj 40 0 Td (dddd) Tj"),
       {Left, Left, Left, Left, Left, Left}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestContent page(c.content);
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, kBlocks);
    std::vector<TextBoxBlock> blocks;
    // Each line gets a block of its own, as if the merge had found no paragraphs in the table.
    for (const TextBoxLine& line : merge.GetLines()) blocks.emplace_back().AppendLine(line);
    pdf::AlignColumns(blocks);
    std::vector<BlockAlignment> alignments;
    for (const TextBoxBlock& block : blocks) alignments.push_back(block.alignment);
    EXPECT_EQ(alignments, c.alignments);
  }
}

// Names, labels with a colon, list marks and web addresses speak for entries; a sentence that runs
// on into the next line speaks against them. Capitals at the line starts are not enough, as the
// lines about the House of the Lords show. An address at the start of a line counts even with
// words after it, but not where it merely falls there within a sentence.
TEST(TextBoxMerge, LinesThatStandForThemselvesAreToldFromRunningText) {
  const std::pair<const char*, bool> cases[] = {
      {"(Anna Miller) Tj (12 Mill Road) ' (Old Town) '", true},
      {"(Anna Miller met the man) Tj (in the old town) '", false},
      {"(Sort code of the branch: 20 30) Tj (Account of the club: 12 34) '", true},
      {"(Sort code of the branch 20 30) Tj (Account of the club: 12 34) '", false},
      {"(First point of the list) Tj (Second point of the list) ' (Third point of the list) '", true},
      {"(kHz) Tj (mW) ' (mW) '", true},
      {"(a\\) the first point of the list) Tj (b\\) the second point of the list) '", true},
      {"(The House of the Lords and) Tj (Commons met in the Old Hall) ' (Nobody spoke for an Hour) '", false},
      {"(The council met in the hall) Tj (Nobody knew why in the town) ' (Anna had the key to it) '", false},
      {"(The council met in the hall.) Tj (Nobody knew why it was so cold.) '", false},  // perhaps by chance
      {"(mill@old.example) Tj (www.old.example) '", true},
      {"(mill@old.example for all who have lost a key) Tj (www.old.example for maps of the way to it) '",
       true},
      {"(How to build a small mill at home) Tj (www.mill.example) ' (Where to buy the old parts of it) ' "
       "(www.old.example) '",
       true},
      {"(All who came to the feast on) Tj (Sunday may send photos of it to) ' (us@old.example or our office) "
       "'",
       false},
  };
  for (const auto& [lines, are_entries] : cases) {
    const test::TestContent page(Typed(lines));
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, kBlocks | kReading);
    EXPECT_EQ(pdf::AreEntries(merge.GetLines()), are_entries) << lines;
  }
}

// The first line runs from 20 to 50, and the second is 24 wide. An indent of 0 lets them share the
// left edge, 6 the right one at 50, and 3 leaves 3 free on both sides. Both kinds of merge must
// agree.
TEST(TextBoxMerge, TellsAlignments) {
  const std::pair<const char*, BlockAlignment> cases[] = {
      {"0", BlockAlignment::Left}, {"3", BlockAlignment::Centred}, {"6", BlockAlignment::Right}};
  for (const auto& [indent, alignment] : cases) {
    const test::TestContent page(Typed(std::string("(aaaaa) Tj ") + indent + " 0 Td (bbbb) '"));
    CPDFSDK_TextBoxMerge boxes;
    CPDFSDK_SimilarityMerge similar;
    // The cast gives both list entries one pointer type, without which the list could not be
    // deduced.
    for (CPDFSDK_TextBoxMerge* merge : {&boxes, static_cast<CPDFSDK_TextBoxMerge*>(&similar)}) {
      merge->Merge(&*page, kBlocks);
      ASSERT_EQ(merge->GetBlocks().size(), 1u);
      EXPECT_EQ(merge->GetBlocks()[0].lines[1].alignment, alignment) << indent;
    }
  }
}

// The lines start at 26 or 20, but all end at 80, so no short line marks the end of the first
// paragraph and the indent alone has to. The common right edge must not make the blocks
// right-aligned either.
TEST(TextBoxMerge, IndentedLinesBelongToTheirParagraph) {
  const test::TestContent page(
      Typed("6 0 Td (aaaaaaaaa) Tj -6 0 Td (aaaaaaaaaa) ' (aaaaaaaaaa) ' "
            "6 0 Td (bbbbbbbbb) ' -6 0 Td (bbbbbbbbbb) '"));
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&*page, kBlocks);
  EXPECT_EQ(Describe(merge), "[aaaaaaaaa/aaaaaaaaaa/aaaaaaaaaa][bbbbbbbbb/bbbbbbbbbb]");
  for (const TextBoxBlock& block : merge.GetBlocks()) EXPECT_EQ(block.alignment, BlockAlignment::Left);
}

TEST(TextBoxMerge, ClaimsDecorations) {
  using enum pdf::Decoration;
  // The word runs from 20 to 44 on the baseline 150. A bar of its width counts as an underline,
  // but not in another colour than the text, at twice the width, or where it meets an upright bar
  // as in a frame. A yellow ground with an equally wide one right below looks like shaded cells
  // and is refused, while a narrower one below, or white for both, leaves it a highlight. A ground
  // 22 high is too tall for one line.
  const std::pair<const char*, pdf::Decoration> cases[] = {
      {"20 148 24 .5 re f", Underline},
      {"20 152 24 .5 re f", Strikeout},
      {"1 0 0 rg 20 148 24 .5 re f", None},
      {"20 148 48 .5 re f", None},
      {"20 148 24 .5 re f 43.5 130 .5 18.5 re f", None},
      {"20.5 148 .7 .7 re f", None},
      {"1 1 0 rg 20 148 24 9.5 re f", Highlight},
      {"1 1 0 rg 20 148 24 9.5 re f 20 138.5 12 9.5 re f", Highlight},
      {"1 1 0 rg 20 148 24 9.5 re f 20 138.5 24 9.5 re f", None},
      {"1 g 20 148 24 9.5 re f 20 138.5 24 9.5 re f", Highlight},
      {"1 1 0 rg 20 142 24 22 re f", None}};
  for (const auto& [path, kind] : cases) {
    // The path is drawn between q and Q, so its colour does not reach the word, which stays black.
    const test::TestContent page(std::string("q ") + path + " Q " + Typed("(word) Tj"));
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, kBlocks);
    const std::vector<MergePathRect>& found = merge.GetLines().at(0).decorations;
    EXPECT_EQ(found.empty() ? None : found[0].kind, kind) << path;
  }
}

// The box covers "hidden" but not the two lines below it. Whatever the form got from its
// surroundings, such as place, opacity and layer, has to go along with the text, or it would look
// different once outside.
TEST(TextBoxMerge, LiftsTextOutOfFormsWithoutChangingItsLook) {
  test::PdfBuilder pdf;
  const std::string layer = pdf.Add("<</Type/OCG/Name(Notes)>>");
  const std::string form = pdf.AddStream(
      "/Subtype/Form/BBox[0 0 200 200]/Group<</S/Transparency>>/OC " + layer,
      Typed("(hidden) Tj") + "0 140 100 30 re f /Span BMC " + Typed("0 -50 Td (one) Tj (two) '") + "EMC");
  const test::TestContent page("/G gs 1 0 0 1 5 0 cm /X Do",
                               "/ExtGState<</G<</ca .2>>>>/XObject<</X " + form + ">>", pdf);
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&*page, kBlocks | kReading);
  // With kReading the page is left as it was, though the text inside the form is still collected.
  EXPECT_EQ(page.size(), 1u);
  EXPECT_EQ(merge.GetRects(pdf::MergeRects::Paths).size(), 1u);

  // The second run finds the texts already on the page and must neither lose nor double them.
  for (int run = 0; run < 2; ++run) {
    merge.Merge(&*page, kBlocks);
    EXPECT_EQ(merge.GetLines().size(), 3u);
  }
  // The covered text goes before the form, so that the box still hides it, and the other two go
  // after it.
  ASSERT_EQ(page.size(), 4u);
  EXPECT_EQ(page.Text(0).GetUnicodeText(), u"hidden");
  // Only the box is left inside.
  EXPECT_EQ(page.Form(1).form->CountObjects(), 1u);
  const CJXQPDF_TextObject& one = page.Text(2);
  // The text stood at (20, 100) within the form, and the page moves the form 5 to the right.
  EXPECT_EQ(one.GetPosition(), (CJXQ_PointF{25, 100}));
  EXPECT_FLOAT_EQ(one.general_state.GetFillAlpha(), 0.2f);
  EXPECT_TRUE(one.content_marks.HasMark("OC") && one.content_marks.HasMark("Span"));
}

// An MCID is unique only within its own content stream. A form with "StructParents" has a
// numbering of its own, so its 0 would mean something else on the page and is dropped in favour of
// the 4 around the form. Without that entry, and with no number outside, the 0 is kept.
TEST(TextBoxMerge, LiftedTextKeepsItsPlaceInTheStructure) {
  const struct {
    const char *entries, *around, *within;
    std::vector<int> marks;
  } cases[] = {{"", "/P<</MCID 4>>BDC", "/Span BMC", {4}},
               {"/StructParents 1", "/P<</MCID 4>>BDC", "/Span<</MCID 0>>BDC", {4}},
               {"", "/Artifact BMC", "/Span<</MCID 0>>BDC", {0}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.entries) + c.around + c.within);
    test::PdfBuilder pdf;
    const std::string form = pdf.AddStream(std::string("/Subtype/Form/BBox[0 0 200 200]") + c.entries,
                                           std::string(c.within) + " " + Typed("(one) Tj") + "EMC");
    const test::TestContent page(std::string(c.around) + " /X Do EMC", "/XObject<</X " + form + ">>", pdf);
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, kBlocks);
    ASSERT_EQ(page.size(), 2u);
    std::vector<int> marks;
    for (const CJXQPDF_MarkedContentItem& mark : page.Text(1).content_marks.GetItems()) {
      // Marks opened with BMC have no properties and therefore no number.
      if (mark.GetProperties()) marks.push_back(mark.GetProperties()->GetIntegerFor("MCID"));
    }
    EXPECT_EQ(marks, c.marks);
  }
}

// Printers' marks stand beside what the page shows of a form.
TEST(TextBoxMerge, LiftedTextIsClippedAsItsFormsAre) {
  test::PdfBuilder pdf;
  const std::string inner =
      pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]", Typed("(word) Tj 0 -60 Td (mark) Tj"));
  const std::string outer =
      pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]/Resources<</XObject<</X " + inner + ">>>>",
                    "0 0 200 200 re W n /X Do");
  // The inner form draws "word" at 150 and "mark" at 90. The page's clip begins at 120 and hides
  // the mark; the outer form's own clip would show both. The lifted text therefore needs the clips
  // of all levels, not just that of the nearest form.
  const test::TestContent page("0 120 200 80 re W n 1 0 0 1 5 0 cm /X Do", "/XObject<</X " + outer + ">>",
                               pdf);
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&*page, kBlocks);
  const auto shows = [&](std::u16string_view letters) {
    for (size_t i = 0; i < page.size(); ++i) {
      const CJXQPDF_PageObject& object = *(*page).GetObjectAtIndex(i);
      if (!object.IsText() || object.AsText()->GetUnicodeText() != letters) continue;
      // A text without a clip path is shown in full; otherwise its box must reach into the clip.
      return object.clip_path.IsNull() || object.clip_path.GetClipBox().Overlaps(object.GetPaintedBox());
    }
    // Without this, a mark that was never lifted would pass for one that is clipped away.
    ADD_FAILURE() << "not lifted";
    return false;
  };
  EXPECT_TRUE(shows(u"word"));
  EXPECT_FALSE(shows(u"mark"));
}

// Text may go before the form if nothing the form paints hides it that was not above it already,
// and after the form if nothing above it is lost. The white ground lies under the word, so going
// before the form would bury it. If a box also covers half of the word, going after the form would
// uncover that half. Neither place then keeps the look, and the word stays inside.
TEST(TextBoxMerge, TextIsLiftedToWhereNothingOfItsFormHidesIt) {
  // Where the text ends up in relation to its form in the page's order.
  enum Place { Before, Behind, Inside };
  constexpr const char* kGround = "1 g 0 100 200 100 re f 0 g ";
  const struct {
    const char* what;
    std::string ground;
    const char* above;
    Place place;
  } cases[] = {
      {"an underline", kGround, "20 148 m 60 148 l S", Behind},
      {"a filled underline", kGround, "20 147 40 1 re f", Behind},
      {"a round frame", kGround, "10 145 m 70 145 l 75 150 70 165 60 165 c 10 165 l s", Behind},
      {"a translucent box", kGround, "/G gs 20 140 30 30 re f", Behind},
      {"a box over one half, on a ground", kGround, "20 140 10 30 re f", Inside},
      {"a box over one half", "", "20 140 10 30 re f", Before},
      {"a frame, then a box", "", "10 140 60 30 re S 20 140 30 30 re f", Before},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    const std::string form =
        pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]/Resources<</ExtGState<</G<</ca .5>>>>>>",
                      c.ground + Typed("(word) Tj") + c.above);
    const test::TestContent page("/X Do", "/XObject<</X " + form + ">>", pdf);
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, kBlocks);
    // Text that stays in the form yields no line, since this mode works on what lies on the page.
    EXPECT_EQ(merge.GetLines().size(), c.place == Inside ? 0u : 1u);
    ASSERT_EQ(page.size(), c.place == Inside ? 1u : 2u);
    EXPECT_TRUE((*page).GetObjectAtIndex(c.place == Before ? 1 : 0)->IsForm());
  }
}

// The header and the watermark are marked as artifacts around their forms. By default neither is
// lifted; the flag for headers brings in the header alone. With kKeepForms the text of both is
// found in place, and everything comes out as one block.
TEST(TextBoxMerge, LiftsTextOfHeadersIfAsked) {
  const std::pair<uint32_t, const char*> cases[] = {{kBlocks, "[text]"},
                                                    {kBlocks | kHeadersAndFooters, "[head][text]"},
                                                    {kBlocks | kKeepForms, "[head/seal/text]"}};
  for (const auto& [mode, blocks] : cases) {
    test::PdfBuilder pdf;
    const auto form = [&](const char* text, const char* y) {
      return pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]",
                           std::string("BT /M 10 Tf 20 ") + y + " Td (" + text + ") Tj ET");
    };
    const std::string head = form("head", "190"), seal = form("seal", "90");
    const test::TestContent page(
        "/Artifact<</Type/Pagination/Subtype/Header>>BDC /H Do EMC "
        "/Artifact<</Type/Pagination/Subtype/Watermark>>BDC /S Do EMC BT /M 10 Tf 20 20 Td (text) Tj ET",
        "/XObject<</H " + head + "/S " + seal + ">>", pdf);
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, mode);
    EXPECT_EQ(Describe(merge), blocks);
  }
}

TEST(Stamps, AreTakenWhereTheyHaveAPlaceToThemselves) {
  // "paid" runs from 20 to 44 on the baseline 150, and "in full" from 20 to 62 on 136. Page text
  // at x 80 on that second baseline is clear of it; at x 40 it runs into it, and the stamp must
  // stay as it is.
  const std::string form_text = Typed("(paid) Tj (in full) '"), note = "/PieceInfo<</Maker<<>>>>";
  const struct {
    const char* what;
    const char* tag;
    std::string entries, page;
    const char* blocks;
  } cases[] = {
      {"a watermark", "Watermark", "", Typed("0 -60 Td (text) Tj"), "[paid/in full]"},
      {"a header", "Header", "", Typed("0 -60 Td (text) Tj"), "[paid/in full]"},
      {"one on a layer", "Watermark", "/OC<</Type/OCG/Name(Paid)>>", Typed("0 -60 Td (text) Tj"),
       "[paid/in full]"},
      {"text beside it", "Watermark", "", Typed("60 -14 Td (text) Tj"), "[paid/in full]"},
      {"text under it", "Watermark", "", Typed("20 -14 Td (text) Tj"), ""},
      {"one that its maker can change", "Watermark", note, Typed("0 -60 Td (text) Tj"), ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    const std::string form = pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]" + c.entries, form_text);
    const test::TestContent page(c.page + "/Artifact<</Type/Pagination/Subtype/" + c.tag + ">>BDC /S Do EMC",
                                 "/XObject<</S " + form + ">>", pdf);
    // At 50 the point lies past the end of "paid", though still inside the form's box. This call
    // must leave the page alone, or the second one would start from a changed page.
    EXPECT_TRUE(pdf::TakeStampAt(*page, {50, 153}).empty()) << "beside the text";
    CPDFSDK_TextBoxMerge merge;
    merge.GetBlocks() = pdf::TakeStampAt(*page, {30, 153});
    EXPECT_EQ(Describe(merge), c.blocks);
    // The page text and the form make two objects, and a taken stamp adds its two lines.
    EXPECT_EQ(page.size(), *c.blocks ? 4u : 2u) << "with the lifted texts";
    // The last object is a lifted text if the stamp was taken and the form itself if not. Both
    // must carry the mark.
    EXPECT_TRUE(page[page.size() - 1].content_marks.HasMark("Artifact"));
  }
}

TEST(SimilarityMerge, StacksLinesOfOneSizeAndWeight) {
  // Rendering mode 2 also strokes the letters, which makes the first line bold and parts it from
  // the "a". Size 11.9 still joins the line of size 10 above it. Size 12 does not, though it is
  // just .1 away from its direct neighbour.
  const test::TestContent page(
      Typed("2 Tr (bold) Tj 0 Tr (a) ' 80 0 Td (x) Tj -80 0 Td /M 11.9 Tf (b) ' /M 12 Tf (c) '"));
  CPDFSDK_SimilarityMerge merge;
  merge.Merge(&*page, kBlocks);
  EXPECT_EQ(Describe(merge), "[bold][a/b][x][c]");
}

TEST(BoxIndex, AgreesWithLookingAtEveryBox) {
  // The seed is fixed, so a failure can be repeated. A width or height can come out as 0, which
  // tests empty boxes too.
  std::mt19937 random(1);
  const auto make_box = [&] {
    const auto x = static_cast<float>(random() % 100), y = static_cast<float>(random() % 100);
    return CJXQ_FloatRect{x, x + static_cast<float>(random() % 30), y, y + static_cast<float>(random() % 30)};
  };
  // Some counts lie at and just past 8 and 64, others far from them.
  for (const size_t count : {1, 8, 9, 17, 64, 65, 500}) {
    std::vector<CJXQ_FloatRect> boxes(count);
    std::ranges::generate(boxes, make_box);
    pdf::BoxIndex index(boxes);
    for (size_t round = 0; round < 2 * count; ++round) {
      const CJXQ_FloatRect region = make_box();
      const size_t from = random() % count;
      std::optional<size_t> expected;
      // The loop runs downwards, so the last hit it stores is the lowest index from the start
      // position on. It skips empty boxes and those the filter rejects, as the index must.
      for (size_t i = count; i-- > from;) {
        if (!boxes[i].IsEmpty() && boxes[i].Overlaps(region) && i % 3 != 1) expected = i;
      }
      ASSERT_EQ(index.FindFirst(region, from, [](size_t i) { return i % 3 != 1; }), expected);
      const size_t removed = random() % count;
      // The same box may be removed more than once in these rounds, which has to do no harm. The
      // plain list marks a removed box by emptying it.
      index.Remove(removed);
      boxes[removed] = {};
    }
  }
}

// Thousands of texts that a page has drawn in one place are all neighbours.
TEST(BoxIndex, EndsItsSearchesInAPile) {
  constexpr size_t kCount = 10'000;
  const CJXQ_FloatRect box{0, 9, 0, 9};
  const pdf::BoxIndex index(std::vector<CJXQ_FloatRect>(kCount, box));
  size_t looks = 0;
  // The filter counts its calls and rejects everything, so no search ends early with a hit.
  for (size_t i = 0; i < kCount; ++i) index.FindFirst(box, 0, [&](size_t) { return ++looks, false; });
  // Looking at each box in each search would take 100 million calls. Staying below half of that
  // requires searches to stop before they have gone through the pile.
  EXPECT_LT(looks, kCount * kCount / 2);
}

}  // namespace
