/*
 * Tests the steps that turn the lines of a page into paragraphs, lists, runs and references. Small
 * pages are typed or drawn and then passed through a step, while other tests build trees, lines or
 * records by hand to reach one function directly. Two helpers drive a step until it no longer asks
 * to be continued, so the same expectations can be checked with and without pauses. Tests that
 * depend on the edition run once for each, and the others are plain tests.
 */
#include <gtest/gtest.h>

#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/page_records.h"
#include "layout/paragraph/indent_clusters.h"
#include "layout/paragraph/types/single_line_recognizer.h"
#include "layout/processors/text_blocks/contents_from_lists.h"
#include "layout/processors/text_blocks/link_references.h"
#include "layout/processors/text_blocks/segmentation.h"
#include "layout/processors/text_blocks/text_block_processor.h"
#include "layout/processors/text_blocks/text_run_processor.h"
#include "testing/test_block.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using test::TestBlock;

// Asks for a pause whenever a step looks, so that the step has to pick up its work from its saved
// state as often as possible.
class PauseAlways final : public IJXQDFLR_CallBack {
 public:
  bool NeedToPauseNow() override { return true; }
};

// The number of lines in each paragraph that the block is made into.
std::vector<int> ParagraphsOf(TestBlock& block, IJXQDFLR_CallBack* callback = nullptr) {
  // A new step for each call, so nothing but the tree is carried over when the same block is
  // processed twice.
  CJXQDFLR_TextBlockProcessor step;
  step.Start({block->context, block->element});
  Status status = kToBeContinued;
  while (status == kToBeContinued) status = step.Continue(callback);
  EXPECT_EQ(status, kFinished);
  // An empty result means that the check of the tree found nothing to report.
  EXPECT_EQ(CheckTree(*block->element), std::nullopt);
  std::vector<int> lines;
  for (const CJXQDFLR_StructureElement* paragraph : Children(*block->element)) {
    // A child of another type fails the test, but its children are still counted, so the
    // comparison of the numbers is reported too.
    EXPECT_TRUE(paragraph->Is(StructureType::kParagraph));
    lines.push_back(static_cast<int>(Children(*paragraph).size()));
  }
  return lines;
}

class TextBlocksTest : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(Editions, TextBlocksTest, testing::ValuesIn(kEditions));

TEST_P(TextBlocksTest, LinesBecomeParagraphs) {
  PauseAlways pause;
  // The null pointer stands for a run without pauses. The casts give both entries of the list the
  // same type.
  for (IJXQDFLR_CallBack* callback : {(IJXQDFLR_CallBack*)nullptr, (IJXQDFLR_CallBack*)&pause}) {
    TestBlock block(GetParam());
    // The heading's call returns the height at which the next text goes on, so the two pieces do
    // not overlap.
    const float y = block.Type({"A large heading"}, {.x = 50, .y = 700, .size = 16});
    block.Type({"  Some text that begins with an indent and", "goes on with the next line, so that both are",
                "one paragraph.", "  Here the next one begins, which will be as",
                "long as the first, or nearly so, and then it", "stops."},
               {.x = 50, .y = y});
    // Remembered as pointers: the comparison below shows that the line elements are kept and stay
    // in order, and are not just replaced by equal ones.
    const StructureList lines = CollectDescendants(*block->element, StructureType::kLine);
    // The heading stands alone; the two indented lines each begin a paragraph of three.
    EXPECT_EQ(ParagraphsOf(block, callback), (std::vector{1, 3, 3}));
    EXPECT_EQ(CollectDescendants(*block->element, StructureType::kLine), lines);
    // A section can be visited again.
    EXPECT_EQ(ParagraphsOf(block, callback), (std::vector{1, 3, 3}));
  }
}

// Lines of all sorts: pieces of different size, rows above each other, wide gaps, text printed twice.
TestBlock& DrawMixedLines(TestBlock& block) {
  // The double spaces make the wide gaps, and the returned height places the pieces below on a
  // common row.
  const float y = block.Type({"SOME WORDS  AND MORE    FAR APART", "x²+y² IS A SUM", "PLAIN"});
  test::TestPage& page = block.page();
  // Half a row up and smaller, like a raised figure beside the text.
  page.Text("7", {.x = 90, .y = y + 2, .size = 5});
  page.Text("PRINTED TWICE", {.x = 100, .y = y});
  // Shifted by only 0.3, so the two copies lie almost exactly on each other.
  page.Text("PRINTED TWICE", {.x = 100.3f, .y = y});
  return block;
}

// Writes the tag of an element, the texts of its content and then its children in brackets, so
// that two trees can be compared as strings and a difference can be read in the failure message.
std::string Describe(const CJXQDFLR_StructureElement& element) {
  std::string text(TagOf(element.GetType()));
  for (const CJXQDFLR_ContentElement* content : Content(element))
    text += " " + content->GetText().UTF8Encode();
  for (const CJXQDFLR_StructureElement* child : Children(element)) text += "(" + Describe(*child) + ")";
  return text;
}

// Runs the step on the block as it stands, without drawing anything, so a second call works on the
// result of the first.
std::string AfterTextRuns(TestBlock& block, IJXQDFLR_CallBack* callback = nullptr) {
  CJXQDFLR_TextRunProcessor step;
  step.Start({block->context, block->element});
  Status status = kToBeContinued;
  while (status == kToBeContinued) status = step.Continue(callback);
  EXPECT_EQ(status, kFinished);
  return Describe(*block->element);
}

TEST_P(TextBlocksTest, EveryWayThroughTheLinesGivesTheSameRuns) {
  // Three blocks with the same drawing, since the step changes the tree it works on.
  TestBlock block(GetParam()), paused(GetParam()), complete(GetParam());
  const std::string runs = AfterTextRuns(DrawMixedLines(block));
  // The runs must be stable: going over lines that are already organised changes nothing.
  EXPECT_EQ(AfterTextRuns(block), runs) << "a second time";

  PauseAlways pause;
  EXPECT_EQ(AfterTextRuns(DrawMixedLines(paused), &pause), runs) << "with pauses";

  // Every pass over every line.
  CJXQDFLR_StructureElement& section = *DrawMixedLines(complete)->element;
  // Here the organisers are applied by hand, one after the other, each to all lines before the
  // next begins. The result must equal that of the step, whichever way the step takes.
  for (const CJXQDFLR_TextRunOrganizer& organizer : TextRunOrganizers()) {
    for (CJXQDFLR_StructureElement* line : Children(section)) {
      // Made anew for every line and organiser, so no edit outlives the pass it belongs to.
      LineEdit edit(*line);
      organizer.Process(edit);
    }
  }
  EXPECT_EQ(Describe(section), runs);
}

TEST_P(TextBlocksTest, WordsPaintedFromTheRightAreReadFromTheLeft) {
  test::TestPage page(400, 200, GetParam());
  page.AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
  // The numbers in TJ move back by thousandths of the font size. At size 10, 1200 is 12 to the
  // left, while a Courier letter is 6 wide, so each letter starts 6 to the left of the one before:
  // s at 80, t at 74, and p last at 56.
  page.Draw("BT /F 10 Tf 80 100 Td [(s) 1200 (t) 1200 (r) 1200 (a) 1200 (p)] TJ ET");
  EXPECT_EQ(TextOf(*page.Recognize().root).UTF8Encode(), "parts");
}

// "M = (a b; c d; e f)" below an item. Each bracket has two pieces, as those of formula editors do.
TEST_P(TextBlocksTest, ItemsEndAboveMatrices) {
  // A bullet, written as its octal code in WinAnsiEncoding, and a letter with a bracket, which
  // must be escaped in a PDF string.
  for (const char* const label : {"\\225", "a\\)"}) {
    test::TestPage page(420, 330, GetParam());
    page.AddFont("F", "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/Times-Roman>>");
    page.AddFont("S", "<</Type/Font/Subtype/Type1/BaseFont/Symbol>>");
    // Td moves from the start of the line before, so the numbers add up: the text is at height
    // 260, the rows of the matrix at 239, 224 and 209, and "M =" is level with the middle row.
    page.Draw("BT /F 11 Tf 60 260 Td (" + std::string(label) +
              ") Tj 15 0 Td (The goals of each team against the others are written as a matrix) Tj "
              "106 -21 Td (9) Tj 20 0 Td (2) Tj -20 -15 Td (8) Tj 20 0 Td (6) Tj -20 -15 Td (0) Tj "
              "20 0 Td (9) Tj -78 15 Td (M =) Tj /S 22 Tf 30 5 Td (\\346) Tj 0 -22 Td (\\350) Tj "
              "53 22 Td (\\366) Tj 0 -22 Td (\\370) Tj ET");
    const CJXQDFLR_StructureElement& root = *page.Recognize().root;
    const size_t texts = CollectDescendants(root, StructureType::kParagraph).size() +
                         CollectDescendants(root, StructureType::kListItem).size();
    // As many texts as lines means that no text has taken in a line below it; an item that ran on
    // into the matrix would leave fewer texts than lines.
    EXPECT_EQ(texts, CollectDescendants(root, StructureType::kLine).size()) << label;
  }
}

// A record for each range of lines that has a score.
class FakeRecord final : public CJXQDFLR_TBPRecord {
 public:
  FakeRecord(CJXQDFLR_TBPSubProcessor& creator, CJXQDFLR_IntRange lines, float new_score)
      : CJXQDFLR_TBPRecord(creator, lines) {
    // The base class is given only the creator and the lines, so the score is set afterwards.
    score = new_score;
  }
  // Any type would do, because the segmentation goes by the scores alone.
  RecordType TypeCode() const override { return RecordType::kParagraph; }
};

TEST(Segmentation, FewRecordsWithHighScoresWin) {
  CJXQDFLR_TextBlockProcessorState block;
  // No recognition is done with it; a record just needs a creator to refer to, and this one
  // outlives the records.
  CJXQDFLR_TBPDumbRecognizer creator(block);
  struct Scored {
    CJXQDFLR_IntRange lines;
    float score;
  };
  const struct {
    const char* what;
    std::vector<Scored> records;
    // Where the chosen ranges end. The last one is also the number of lines in the case.
    std::vector<int> ends;
  } cases[] = {
      {"one good record", {{{0, 1}, 1}, {{1, 2}, 1}, {{0, 2}, 0.6f}}, {2}},
      {"as good as both together", {{{0, 1}, 1}, {{1, 2}, 1}, {{0, 2}, 0.5f}}, {2}},
      {"worse than both together", {{{0, 1}, 1}, {{1, 2}, 1}, {{0, 2}, 0.4f}}, {1, 2}},
      {"in the middle",
       {{{0, 1}, 0.3f}, {{1, 3}, 0.5f}, {{3, 4}, 0.3f}, {{1, 2}, 0.3f}, {{2, 3}, 0.3f}},
       {1, 3, 4}},
      {"a line without a record", {{{0, 1}, 0.3f}, {{2, 3}, 0.3f}}, {1, 2, 3}},
  };
  // The same lines again in front of a block so long that not every range is looked at.
  for (const int lines_before : {0, 1000}) {
    for (const auto& c : cases) {
      RecordTable records(lines_before + c.ends.back());
      const auto add = [&](CJXQDFLR_IntRange lines, float score) {
        records.Set(lines, MakeCounted<FakeRecord>(creator, lines, score));
      };
      // The lines in front have records only for themselves, so they stay single and cannot draw
      // the lines of the case into a range.
      for (int i = 0; i < lines_before; ++i) add({i, i + 1}, 0.3f);
      for (const Scored& record : c.records) {
        add({lines_before + record.lines.begin, lines_before + record.lines.end}, record.score);
      }
      std::vector<int> ends;
      for (const CJXQDFLR_IntRange part : ChooseBestSegmentation(records)) {
        // Ranges of the lines in front are left out, and the others are counted from the start of
        // the case: an end at 1002 becomes 2.
        if (part.end > lines_before) ends.push_back(part.end - lines_before);
      }
      EXPECT_EQ(ends, c.ends) << c.what << " after " << lines_before;
    }
  }
}

TEST(IndentClusters, NumberThePlacesWhereLinesStart) {
  TestBlock block;
  block.Type({"a", "b", "c", "d"});
  const float indents[] = {0, 4, 20, 10};
  for (int i = 0; i < 4; ++i) {
    block->lines[i]->start_indent = indents[i];
    block->lines[i]->line_height = 12;  // lines may start 6 apart
  }
  ClusterLineStarts(*block);
  std::vector<int> levels;
  for (const auto& line : block->lines) levels.push_back(line->indent_level);
  // 0 and 4 are close enough to share level 1, 10 gets level 2 and 20 level 3. Levels follow the
  // position, not the order of the lines, so the last line has a lower one than the third.
  EXPECT_EQ(levels, (std::vector{1, 1, 3, 2}));
}

TEST(LinkReferences, LinksAndWhatTheyCoverReferToEachOther) {
  test::TestTree tree;
  const auto line = [&](const CJXQDFLR_Rect& box, int link_part = -1) {
    CJXQDFLR_StructureElement& element = tree.Leaf(StructureType::kLine, {&tree.Box(box)});
    // Lines without a part number get no attribute at all, as its mere presence makes a line part
    // of a wrapped link.
    if (link_part >= 0) element.SetAttr(attr::kLinkWrap, link_part);
    return &element;
  };
  CJXQDFLR_StructureElement* lines[] = {
      line({0, 100, 80, 90}),   line({0, 102, 65, 75}),  // sticks out a little
      line({0, 140, 50, 60}),                            // sticks out much
      line({0, 100, 0, 10}, 0), line({0, 100, 20, 30}, 1),
  };
  // The link below shares 90 of its 100 in width with this figure, and 37 of the figure's 40 in
  // height, which is 0.925 and just enough.
  CJXQDFLR_StructureElement& figure = tree.Leaf(StructureType::kFigure, {&tree.Box({0, 90, 60, 100})});
  CJXQDFLR_StructureElement& link = tree.Leaf(StructureType::kLink, {&tree.Box({0, 100, 48, 97})});
  // The link is the only child of a line, so that line is taken for an annotation and not for
  // something to be covered.
  tree.Root({&tree.Group(StructureType::kLine, {&link}), &figure,
             &tree.Group(StructureType::kSection, {std::begin(lines), std::end(lines)})});

  CJXQDFLR_LinkRefProcessor step;
  step.Start(tree.context_ref());
  EXPECT_EQ(step.Continue(nullptr), kFinished);
  const auto targets = [](const CJXQDFLR_StructureElement& element, auto key) {
    StructureList found;
    for (const ElementRef& reference : element.GetAttr(key)) found.push_back(reference.Get());
    return found;
  };
  // The reference is found on the link itself and not on the line around it. Figures come before
  // lines.
  EXPECT_EQ(targets(link, attr::kLinkElementRef), (StructureList{&figure, lines[0], lines[1]}));
  EXPECT_EQ(targets(*lines[1], attr::kLinkElement), StructureList{&link});
  EXPECT_EQ(targets(*lines[3], attr::kLinkElementRef), StructureList{lines[4]});
  EXPECT_EQ(targets(*lines[4], attr::kLinkElement), StructureList{lines[3]});
}

TEST(ContentsFromLists, ListsOnContentsPagesArePartOfThem) {
  // The second round gives the last item two paragraphs, which keeps the list from being
  // converted.
  for (const int children_of_last_item : {1, 2}) {
    DocumentMemory memory = DocumentMemory::WithAllStores();
    // The page needs a record in the history, as that is where it is marked as one of contents.
    memory.history->records.emplace_back();
    CJXQDFLR_RecognizeOptions options;
    options.memory = &memory;
    test::TestTree tree(options);
    const auto item = [&](int children) -> CJXQDFLR_StructureElement* {
      StructureList paragraphs;
      for (int i = 0; i < children; ++i) {
        paragraphs.push_back(
            &tree.Group(StructureType::kParagraph, {&tree.Leaf(StructureType::kLine, {&tree.Box()})}));
      }
      return &tree.Group(StructureType::kListItem, paragraphs);
    };
    CJXQDFLR_StructureElement& list =
        tree.Group(StructureType::kList, {item(1), item(children_of_last_item)});
    CJXQDFLR_StructureElement& section = tree.Group(StructureType::kSection, {&list});
    tree.Root({&section});

    CJXQDFLR_TextBlockProcessorState block;
    // Only the parts of the state that this test needs are filled in by hand; no recogniser is
    // run.
    block.Bind({tree.context_ref(), &section});
    block.block_rect = BoxOf(section);
    block.block_contents_mark = true;
    ConvertListToContents(block);
    // The type of the list, the type of its items and the mark on the page must change together or
    // not at all.
    const bool is_converted = children_of_last_item == 1;
    EXPECT_EQ(list.Is(StructureType::kContents), is_converted);
    EXPECT_EQ(Children(list)[0]->Is(StructureType::kContentsItem), is_converted);
    EXPECT_EQ(memory.history->FindPage(-1)->has_contents, is_converted);
  }
}

}  // namespace
}  // namespace layout
