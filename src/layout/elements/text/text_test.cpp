/*
 * Tests font sizes, measured characters, cuts and joins on small pages that are drawn as PDF
 * content and then read through the layout elements. SpanOf and Holding put a small tree above the
 * page's elements where a test needs owners or attributes. AddSquareFont supplies glyphs of known
 * height, and a code without text. Texts turns either kind of element into strings for comparison.
 */
#include <gmock/gmock.h>

#include "layout/elements/text/font_size.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text/text_cuts.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using testing::ElementsAre;

CJXQDFLR_StructureElement& SpanOf(TestPage& page) {
  return NewLeaf(page.context(), StructureType::kSpan, page.Elements(), ContentsKind::kTextRun);
}

// The child gets an owner this way, which CutSpan needs to put the pieces in its place.
CJXQDFLR_StructureElement& Holding(StructureType type, CJXQDFLR_StructureElement& child) {
  return NewGroup(child.GetRecognizeContext(), type, {&child}, ContentsKind::kFlow);
}

std::vector<std::string> Texts(const auto& elements) {
  std::vector<std::string> texts;
  for (IJXQDFLR_Element* element : elements) {
    const auto* span = element->AsStructureElement();
    texts.push_back((span ? TextOf(*span) : element->AsContentElement()->GetText()).UTF8Encode());
  }
  return texts;
}

// ---- Font sizes

// The glyph of every code is a square of `side` text units.
void AddSquareFont(TestPage& page, float side) {
  const std::string glyph = page.pdf.AddStream("", "100 0 0 0 100 100 d1 0 0 100 100 re f");
  // The glyph is drawn 100 units wide and high, so a matrix of side / 100 brings it to `side`.
  const std::string scale = std::to_string(side / 100);
  page.AddFont("Squares", "<</Type/Font/Subtype/Type3/FontBBox[0 0 100 100]/FontMatrix[" + scale + " 0 0 " +
                              scale + " 0 0]/CharProcs<</a " + glyph + "/period " + glyph + "/nameless " +
                              glyph + ">>/Encoding<</Differences[46/period 97/a 1/nameless]>>>>");
}

// The glyphs are side times size high. With 0.4 and 20 they are 8 high and the stated 20 stands;
// with 1/3 and 24 they are also 8 high, but 24 is three times that, and 8 is expected. Dots say
// little about the size of letters, so the same font keeps 24 for them.
TEST(FontSize, IsWhatTheGlyphsShowWhereTheStatedSizeIsFarOff) {
  const struct {
    const char* what;
    float side, size;
    const char* text;
    float expected;
  } cases[] = {
      {"honest", 0.7f, 10, "aa", 10},
      {"2.5 times the glyphs", 0.4f, 20, "aa", 20},
      {"3 times the glyphs", 1 / 3.0f, 24, "aa", 8},
      {"3 times, but dots are low", 1 / 3.0f, 24, "..", 24},
      {"size 2 with huge glyphs", 6, 2, "aa", 12},
      {"size 0.12 with huge glyphs", 100, 0.12f, "aa", 12},
      {"size 0.12 with huge punctuation", 100, 0.12f, "..", 3},
  };
  for (const auto& c : cases) {
    TestPage page;
    AddSquareFont(page, c.side);
    page.Text(c.text, {.size = c.size, .font = "Squares"});
    EXPECT_NEAR(GetElementFontSize(page.Element(0)).value(), c.expected, 0.05) << c.what;
  }
}

// Both cases draw the same shape, 43 units high, or 5.16 at size 0.12. Under its own name it is a
// small o beside a taller l, and the em of 12 is expected. In the other case the code of l has the
// lower shape, so the codes do not tell which letters are drawn, and the height itself counts.
TEST(FontSize, CountsSmallLettersOfBitmapFontsByTheirEm) {
  const struct {
    const char *what, *names;
    float expected;
  } cases[] = {{"letters with their names", "108/l 111/o", 12},
               {"glyphs in the order of their use", "108/low 111/high", 5.2f}};
  for (const auto& c : cases) {
    TestPage page;
    const std::string l = page.pdf.AddStream("", "30 0 0 0 30 69 d1 0 0 30 69 re f");
    const std::string o = page.pdf.AddStream("", "45 0 0 0 45 43 d1 0 0 45 43 re f");
    page.AddFont("Bitmaps",
                 "<</Type/Font/Subtype/Type3/FontBBox[0 0 45 69]/FontMatrix[1 0 0 1 0 0]/CharProcs<</high " +
                     l + "/low " + o + "/l " + l + "/o " + o + ">>/Encoding<</Differences[" + c.names +
                     "]>>>>");
    page.Text(c.expected == 12 ? "oo" : "ll", {.size = 0.12f, .font = "Bitmaps"});
    EXPECT_NEAR(GetElementFontSize(page.Element(0)).value(), c.expected, 0.1) << c.what;
  }
}

TEST(FontSize, FollowsTheMatrixAndIgnoresOutliers) {
  TestPage page;
  page.Text("Heading", {.size = 40});
  page.Text("note", {.size = 4});
  // The matrix turns the text by 90 degrees and scales it by 11, with a stated size of 1. With 40
  // and 4 among the ten sizes, a plain mean would give 13.2.
  for (int i = 0; i < 8; ++i) page.Draw("0 11 -11 0 50 50 cm BT /Courier 1 Tf (body) Tj ET");
  EXPECT_FLOAT_EQ(MeanFontSize(page.Elements()).value(), 11);
  EXPECT_EQ(MeanFontSize(ElementList{}), std::nullopt);
}

TEST(FontSize, IsLimitedByItsLineUnlessSlantedOrALoneDash) {
  const auto size_in_low_line = [](const char* text, Edition edition, int slant) {
    TestPage page(200, 200, edition);
    page.Text(text, {.size = 20});
    CJXQDFLR_StructureElement &span = SpanOf(page), &line = Holding(StructureType::kLine, span);
    // The box is 4 high, far below the font size of 20, so the result shows whether the limit was
    // applied.
    span.SetRect({0, 20, 0, 4});
    line.SetAttr(attr::kRowColSpan, {.rows = {0, 1}});
    Holding(StructureType::kSection, line).SetAttr(attr::kRotation, slant);
    return GetElementFontSize(*Content(span)[0]);
  };
  EXPECT_EQ(size_in_low_line("a", Edition::Full, 0), 4);
  EXPECT_EQ(size_in_low_line("a", Edition::Full, 30), 20);
  EXPECT_EQ(size_in_low_line("-", Edition::Full, 0), 20);
  EXPECT_EQ(size_in_low_line("-", Edition::Lite, 0), 4);
}

// ---- Characters and cuts

TEST(MeasuredChars, TellsKindsAndSkipsKernings) {
  TestPage page;
  page.Text("x");
  // At size 10 a Courier character is 6 wide. The kerning of 50 moves the dash back by 0.5, from
  // 18 to 17.5, so it ends at 23.5.
  page.Draw("BT /Courier 10 Tf [(a .) 50 (-)] TJ ET");
  const std::vector<MeasuredChar> chars = MeasuredChars(page.TextElement(1));
  std::vector<CharKind> kinds;
  for (const MeasuredChar& c : chars) kinds.push_back(c.kind);
  EXPECT_THAT(kinds,
              ElementsAre(CharKind::kOther, CharKind::kBlank, CharKind::kLeaderDot, CharKind::kLeaderDash));
  EXPECT_FLOAT_EQ(chars.back().Box().right, 23.5f);
}

TEST(CutSpan, PutsThePiecesInThePlaceOfTheSpan) {
  TestPage page;
  page.Text("see [3, 5");
  page.Text("]", {.x = 54});
  page.Text("below", {.x = 66});
  CJXQDFLR_StructureElement &span = SpanOf(page), &line = Holding(StructureType::kLine, span);
  span.SetAttr(attr::kRotation, 7);

  constexpr StructureType kReference = StructureType::kReference;
  // The lengths add up to the 15 characters of the three texts. The fourth piece is a blank and
  // gives no span, so "5", the fifth piece, is cut[3]. The last piece starts with a text element
  // and takes in the one after it.
  const SpanPiece pieces[] = {{5}, {1, kReference}, {1}, {1}, {1, kReference}, {6}};
  const StructureList cut = CutSpan(span, pieces);
  EXPECT_THAT(Texts(Children(line)), ElementsAre("see [", "3", ",", "5", "]below"));
  ASSERT_THAT(cut, testing::ElementsAreArray(Children(line)));
  EXPECT_EQ(cut[3]->GetType(), kReference);
  EXPECT_EQ(cut[3]->GetAttr(attr::kRotation), 7);
  // The new text element must belong to the new span, not to the one it was cut from.
  EXPECT_EQ(Content(*cut[3])[0]->GetOwner(), cut[3]);
}

TEST(CutSpan, ChangesNothingWhenThePiecesDoNotFit) {
  TestPage page;
  AddSquareFont(page, 1);
  page.Text("a\1", {.font = "Squares"});  // the second has no text, and reads as a surrogate pair
  CJXQDFLR_StructureElement& span = SpanOf(page);
  const CJXQ_WideString text = TextOf(span);
  ASSERT_EQ(text.size(), 3);
  // The text is one unit and then a pair. The first list stops short of the end, the second asks
  // for 3 units where 2 are left, and the third would part the pair.
  for (const std::vector<SpanPiece>& pieces : {std::vector<SpanPiece>{{1}}, {{1}, {3}}, {{2}, {1}}}) {
    EXPECT_TRUE(CutSpan(span, pieces).empty());
    EXPECT_EQ(TextOf(span), text);
  }
}

TEST(CutText, CanBeTakenBackPieceByPiece) {
  TestPage page;
  page.Text("ab cd ef gh");
  CJXQDFLR_TextElement& text = page.TextElement(0);
  EXPECT_FALSE(CutText(text, {100, 120, -5, 15}));
  EXPECT_EQ(CutText(text, {-5, 120, -5, 15})->inside, &text);

  // Characters are 6 wide, so "cd" lies from 18 to 30 and "ef" from 36 to 48. The edges of both
  // boxes run through the blanks around them.
  const TextPieces first = CutText(text, {15, 33, -5, 15}).value();
  const TextPieces second = CutText(*first.after, {33, 51, -5, 15}).value();
  // Only a blank could lie between the two cuts, and that makes no piece.
  EXPECT_EQ(second.before, nullptr);
  // Without "cd" there is ink between "ab" and "ef", so these stay apart, while "ef" and "gh" are
  // united across their blank.
  ElementList with_gap = {first.before, second.inside, second.after};
  JoinPieces(with_gap);
  EXPECT_THAT(Texts(with_gap), ElementsAre("ab", "ef gh"));

  ElementList all = {with_gap[0], first.inside, with_gap[1]};
  JoinPieces(all);
  // With "cd" back in the list the range is whole again, so the very element that was cut is
  // expected, not a new one with the same text.
  EXPECT_THAT(all, ElementsAre(&text));
  EXPECT_EQ(text.GetText(), u"ab cd ef gh");
}

}  // namespace
}  // namespace layout
