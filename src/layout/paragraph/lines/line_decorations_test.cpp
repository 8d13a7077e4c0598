/*
 * Checks the flags that measuring gives to lines of typed text, with and without shapes drawn near
 * them. DecoratedLine types a line, lets the test draw on its page, works what was drawn into the
 * line's tree and then measures the line afresh. The order matters: its methods pick up the
 * objects drawn last, so drawing comes first, then the insertion, then Measure. The link test
 * builds its own tree out of recognised content, and the tests on column gaps and captions read
 * the lines that TestBlock holds after typing.
 */
#include <gtest/gtest.h>

#include "layout/elements/page_facts.h"
#include "layout/elements/tree/tree_walk.h"
#include "testing/test_block.h"

namespace layout {
namespace {

using test::TestBlock;

// The first line of a block, which shapes on the page are added to.
class DecoratedLine {
 public:
  // The text is typed here, before the test can draw, so shapes come after it in the page's list
  // of objects.
  explicit DecoratedLine(std::string_view text, Edition edition = Edition::Full) : block_(edition) {
    block_.Type({text});
  }

  test::TestPage& page() { return block_.page(); }
  // Leads the line with what was drawn last.
  void Lead(Decoration kind) {
    CJXQDFLR_StructureElement& shape = NewShape();
    shape.SetAttr(attr::kDecoration, kind);
    // The block took it for a word if it is as high as the text.
    StructureList children = TakeChildren(Line());
    // Keeps the children whose first leaf is text. Without this the shape would stand in the line
    // twice, as a word and as its decoration.
    std::erase_if(children, [](const auto* child) { return !GetFirstLeafContentElement(*child)->IsText(); });
    StoreChildren(Line(), children);
    // As a leading child the shape stays apart from the main children, which DetectBannerLine
    // takes for the text.
    Line().GetContents().SetLeadingChildren({&shape});
  }
  // Puts it between the first and the second text.
  void InsertDots() {
    CJXQDFLR_StructureElement& shape = NewShape();
    shape.SetAttr(attr::kAltDot, LeaderDots::kPlain);
    StructureList children = TakeChildren(Line());
    // Needs at least one child in the line, since the shape goes in right after the first.
    children.insert(children.begin() + 1, &shape);
    StoreChildren(Line(), children);
  }
  // Puts what was drawn in the last two objects behind the first text, or behind all.
  void InsertGraphic(std::u16string_view text, bool at_end) {
    // At least two objects must have been drawn, as the graphic takes the last and the one before
    // it.
    const size_t last = page().context().object_links.size() - 1;
    CJXQDFLR_StructureElement& graphic = NewLeaf(page().context(), StructureType::kActualText,
                                                 {&page().Element(last - 1), &page().Element(last)});
    // One part spans both pieces and carries the text, so the text belongs to the graphic as a
    // whole and not to each piece.
    graphic.GetPartList().Add({BoxOf(graphic), {}, CJXQ_WideString(text)});
    StructureList children = TakeChildren(Line());
    children.insert(at_end ? children.end() : children.begin() + 1, &graphic);
    StoreChildren(Line(), children);
  }
  const CJXQDFLR_StatisticLine& Measure() {
    // The block's own lines are dropped first, so that the state given to ComputeFeatures no
    // longer holds them.
    block_->lines.clear();
    // The result belongs to this object, and the next call of Measure replaces it, so a returned
    // reference must not be kept beyond that.
    measured_ = std::make_unique<CJXQDFLR_StatisticLine>(&Line());
    measured_->ComputeFeatures(*block_);
    return *measured_;
  }

 private:
  CJXQDFLR_StructureElement& Line() { return *Children(*block_->element)[0]; }
  CJXQDFLR_StructureElement& NewShape() {
    const size_t last = page().context().object_links.size() - 1;
    return NewLeaf(page().context(), StructureType::kDecoration, {&page().Element(last)});
  }

  // Declared before measured_ and so destroyed after it: the measured line points to an element of
  // this block.
  TestBlock block_;
  std::unique_ptr<CJXQDFLR_StatisticLine> measured_;
};

class LineDecorationsTest : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(Editions, LineDecorationsTest, testing::ValuesIn(kEditions));

// "Introduction ______ 12": the title ends at 122, the number begins at 290.
TEST_P(LineDecorationsTest, RuleInGapIsLeader) {
  // The gap is 168 wide. A rule of 160 in it is a leader and one of 80 is not; the third is the
  // longest, but it begins at 60, under the title.
  const struct {
    const char* what;
    float from, to;
    bool is_leader;
  } cases[] = {{"fills the gap", 126, 286, true},
               {"fills half of it", 126, 206, false},
               {"goes on below the title", 60, 286, false}};
  for (const auto& c : cases) {
    DecoratedLine line("Introduction                            12", GetParam());
    line.page().Line({c.from, 699}, {c.to, 699}, 0.5f);
    line.Lead(Decoration::kUnderline);
    const CJXQDFLR_StatisticLine& measured = line.Measure();
    EXPECT_EQ(measured.has_drawn_leader, c.is_leader) << c.what;
    // The page number is expected in all three cases, whether or not the rule counts as a leader.
    EXPECT_EQ(measured.contents_info.number, 12) << c.what;
  }
}

TEST_P(LineDecorationsTest, DrawnDotsAreLeader) {
  const struct {
    float length;
    bool is_leader;
  } cases[] = {{46, true}, {43, false}};
  // The two lengths close in on the limit from both sides: 46 is enough and 43 is not.
  for (const auto& c : cases) {
    DecoratedLine line("Introduction                            12", GetParam());
    line.page().Box({150, 150 + c.length, 700, 701});
    line.InsertDots();
    EXPECT_EQ(line.Measure().has_leader, c.is_leader) << c.length;
  }
}

// Their text counts once, not once for each piece.
TEST_P(LineDecorationsTest, LeadersAndPageNumbersMayBeGraphicsOfSeveralPieces) {
  // The first two cases draw the same two boxes in the same place and differ only in the text
  // given to them, eight dots or four. So it is the text that makes the leader.
  const struct {
    const char* what;
    const char* typed;
    const char16_t* drawn;
    float left;
    bool at_end, has_leader;
  } cases[] = {{"a leader", "Introduction                            12", u"........", 150, false, true},
               {"half a leader", "Introduction                            12", u"....", 150, false, false},
               {"a number", "Introduction ............", u"12", 206, true, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    DecoratedLine line(c.typed, GetParam());
    // Two boxes, each 4 wide and 2 apart. Nothing else may be drawn before InsertGraphic, which
    // takes the last two objects.
    line.page().Box({c.left, c.left + 4, 700, 707});
    line.page().Box({c.left + 6, c.left + 10, 700, 707});
    line.InsertGraphic(c.drawn, c.at_end);
    const CJXQDFLR_StatisticLine& measured = line.Measure();
    EXPECT_EQ(measured.has_leader, c.has_leader);
    if (c.at_end) {
      EXPECT_EQ(measured.contents_info.number, 12);
    }
  }
}

TEST_P(LineDecorationsTest, BannerHasCentredTextOnItsOwnGround) {
  // Characters are 6 wide and begin at 50, so the text runs from 50 to 110. On the ground from 0
  // to 160 both indents are 50. From 45 to 205 they are 5 and 95, too far apart. From 45 to 115
  // they are equal, but 60 is more than the 56 that 0.8 of the length allows.
  const struct {
    const char* what;
    float left, right;
    bool is_banner;
  } cases[] = {{"centred", 0, 160, true}, {"at the left", 45, 205, false}, {"narrow", 45, 115, false}};
  for (const auto& c : cases) {
    DecoratedLine line("some words", GetParam());
    line.page().Box({c.left, c.right, 695, 710}, {.fill = 0xDDDDDD});
    line.Lead(Decoration::kBackground);
    // Indents count from the block, which is as wide as its ground.
    EXPECT_EQ(line.Measure().is_banner_line, c.is_banner) << c.what;
  }
}

// The links of a page may stand in a figure beside the text over which they lie.
TEST(LineLinks, LinksLieOverTheirLines) {
  test::TestPage page(400, 400, Edition::Lite);
  page.options.lite_mode = LiteMode::kArtifacts;  // the text is only read
  page.Typewriter({"The first line has some words,", "the second one is a link, and", "so is a word here."},
                  {.x = 50, .y = 300});
  // The first rectangle is 174 wide, just the 29 characters of the second line at 6 each. The
  // second is 40 wide and covers less than half of the third line.
  page.page_entries = "/Annots[<</Subtype/Link/Rect[50 285 224 297]>><</Subtype/Link/Rect[50 273 90 285]>>]";
  CJXQDFLR_StructureElement& root = *page.Recognize().root;
  CJXQDFLR_RecognizeContext& context = root.GetRecognizeContext();
  ASSERT_EQ(FactsOf(context).LinkAnnotations(root).size(), 2);
  // This list holds texts and links alike until the texts have been copied out and erased below.
  ElementList links = DetachContentElementsDeep(root), texts;
  std::ranges::copy_if(links, std::back_inserter(texts), &CJXQDFLR_ContentElement::IsText);
  std::erase_if(links, [](const CJXQDFLR_ContentElement* content) { return content->IsText(); });
  const auto is_in_next_line = [](const CJXQDFLR_ContentElement* above, const CJXQDFLR_ContentElement* text) {
    return !SameRow(BoxOf(*above), BoxOf(*text), 0.5f);
  };
  StructureList lines;
  // A new line begins wherever a text does not share the row of the one before it.
  for (const ElementList& words : SplitWhere(texts, is_in_next_line)) {
    auto& span = NewLeaf(context, StructureType::kSpan, words, ContentsKind::kTextRun);
    lines.push_back(&NewGroup(context, StructureType::kLine, {&span}, ContentsKind::kFlow));
  }
  ASSERT_EQ(links.size(), 2);
  CJXQDFLR_StructureElement& section = NewGroup(context, StructureType::kSection, lines);
  // The links go into a figure beside the section, not into the lines, so measuring has to find
  // them by where they lie.
  NewGroup(context, StructureType::kGroup, {&section, &NewLeaf(context, StructureType::kFigure, links)});

  std::string found;
  for (CJXQDFLR_StructureElement* line : lines) {
    // A fresh state for each line, so nothing carries over from the line before. The block's
    // rectangle has to be set by hand here.
    CJXQDFLR_TextBlockProcessorState state;
    state.Bind({ContextRef(&context), &section});
    state.block_rect = BoxOf(section);
    CJXQDFLR_StatisticLine measured(line);
    measured.ComputeFeatures(state);
    // The covering link is asked about first, so a line with both flags reads as covered.
    found += measured.link_covers_line ? "covered " : measured.is_link ? "link " : "text ";
  }
  EXPECT_EQ(found, "text covered link ");
}

TEST(ColumnGaps, TellColumnsFromWords) {
  const struct {
    const char* text;
    // Flags default to false, so a row names them only as far as the last that is true.
    bool columns = false, answer = false, equation = false;
  } cases[] = {
      {"three words here"},
      {"one   two   three"},
      {"one          two", true},
      {"one  two      three", true},
      {"What is that? (          )", false, true},
      {"What is that?        (two points)", true},
      {"      a = b + c          (12)", true, false, true},
      {"      a = b + c          (see)", true},
  };
  for (const auto& c : cases) {
    TestBlock block;
    // The wide first line sets the width of the block; the line under test is the second. Brackets
    // around blanks make an answer and no columns, while a number in brackets after a wide gap
    // makes columns and an equation number.
    block.Type({"The block is as wide as this one is", c.text});
    const CJXQDFLR_StatisticLine& line = *block->lines[1];
    EXPECT_EQ(line.has_column_gaps, c.columns) << c.text;
    EXPECT_EQ(line.answer_bracket_line, c.answer) << c.text;
    EXPECT_EQ(line.has_equation_number, c.equation) << c.text;
  }
}

TEST(Captions, KeywordsAndBrackets) {
  const struct {
    const char* text;
    bool keyword = false, contents = false, caption = false;
  } cases[] = {{"Figure 3.1 The engine", true, false, true},
               {"Contents", true, true},
               {"Table of Contents", true, true},
               {"The figure shows it"}};
  for (const auto& c : cases) {
    TestBlock block;
    block.Type({c.text});
    const CJXQDFLR_StatisticLine& line = *block->lines[0];
    EXPECT_EQ(line.has_caption_keyword, c.keyword) << c.text;
    EXPECT_EQ(line.is_contents_title, c.contents) << c.text;
    EXPECT_EQ(line.is_caption_number_line, c.caption) << c.text;
  }

  TestBlock block;
  block.Type({"it (as was told", "above) goes on (and", "(this) is not it) here"});
  EXPECT_TRUE(block->lines[1]->closes_open_bracket);
  // This line also has a closing bracket too many, but its first bracket is an opening one, and
  // that keeps the flag false.
  EXPECT_FALSE(block->lines[2]->closes_open_bracket);
}

}  // namespace
}  // namespace layout
