/*
 * Tests the rules by which paragraphs and tables go on across columns and pages, from checks of
 * single texts up to a whole step run on drawn pages. The page tests draw lines with TestPage,
 * group the elements by hand into paragraphs and sections, and call the code under test on that
 * tree. Slices of the element list have to match the number and order of the drawing calls.
 * Document keeps one memory over several pages, so that the keys of their paragraphs can be
 * compared.
 */
#include <gmock/gmock.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/continuation/continuation_score.h"
#include "layout/processors/continuation/cross_column_paragraphs.h"
#include "layout/processors/continuation/cross_page_paragraphs.h"
#include "layout/processors/continuation/edge_line_rules.h"
#include "layout/processors/continuation/edge_paragraphs.h"
#include "layout/processors/continuation/para_line.h"
#include "layout/processors/continuation/table_comparison.h"
#include "layout/processors/continuation/table_record.h"
#include "layout/processors/continuation/text_marks.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using Element = CJXQDFLR_StructureElement;

std::string Utf8(std::u16string_view text) { return std::string(CJXQ_WideString(text).UTF8Encode()); }

// Each text is put to the three checks, so a caption must not pass for a note or a quantity
// either. The Chinese text with a figure number runs straight on into a phrase and is no caption.
TEST(Continuation, TextsOfEdges) {
  const struct {
    std::u16string_view text;
    bool is_caption, is_note, is_quantity;
  } cases[] = {
      {u"Figure 3 shows growth", true, false, false},
      {u"图3所示的结果", false, false, false},
      {u"3 kg of sand", false, false, true},
      {u"x=5 holds", false, false, true},
      {u"注1：如下", false, true, false},
      {u"Running text", false, false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Utf8(c.text));
    EXPECT_EQ(IsCaptionLabelText(c.text), c.is_caption);
    EXPECT_EQ(StartsWithNoteLabel(c.text), c.is_note);
    EXPECT_EQ(StartsWithQuantity(c.text), c.is_quantity);
  }
  EXPECT_TRUE(HasBracketOpenInTailClosedInHead(u"as (we", u"know) it"));
  // The head opens a bracket of its own before it closes one, and then the tail's bracket must not
  // count as closed there.
  EXPECT_FALSE(HasBracketOpenInTailClosedInHead(u"as (we", u"(do) know) it"));
  // One character of twenty differs, as when a running title carries the page number.
  EXPECT_TRUE(AreTextsNearlyEqual(u"The running title 12", u"The running title 13"));
  EXPECT_TRUE(IsSymmetricCommaPair(u"王小明，李大华"));
}

TEST(Continuation, Tables) {
  const TextRows before{{u"Nr", u"Name"}, {u"1", u"Ada"}, {u"2", u"Bob"}};
  const TextRows here{{u"Nr", u"Name"}, {u"3", u"Cyd"}};
  // `moved` is shifted by 10 but keeps the column widths of 40 and 40, while `other` has 10 and
  // 30. The shift must not matter, the widths must.
  const BoundRows bounds{{10, 50, 90}, {10, 50, 90}}, moved{{20, 60, 100}}, other{{10, 20, 50}};
  const CJXQ_TableAttribute previous{.title = {}, .bound_rows = bounds, .text_rows = before};
  EXPECT_EQ(ContinuedHeaderRows(previous, {.title = {}, .bound_rows = moved, .text_rows = here}), 1);
  EXPECT_EQ(ContinuedHeaderRows(previous, {.title = u"Table 2", .bound_rows = moved, .text_rows = here}),
            std::nullopt);
  EXPECT_EQ(ContinuedHeaderRows(previous, {.title = {}, .bound_rows = other, .text_rows = here}),
            std::nullopt);
  for (const std::u16string_view marker :
       {u"(continued)", u"Continued from the last page", u"Table 2 (cont.)"})
    EXPECT_TRUE(TableTitlesMatch(u"", marker)) << Utf8(marker);
  EXPECT_FALSE(TableTitlesMatch(u"", u"Works continued in spring"));
  // Cells without text are told apart by their numbers alone.
  const TextRows wordless(6, {u"\uFFFF12340", u"5"}), others(6, {u"\uFFFF13340", u"5"});
  EXPECT_FALSE(TableRowLabelsMatch(wordless, others));
  EXPECT_TRUE(SerialNumbersContinue(1, {{u"序号"}, {u"17"}}, {{u"序号"}, {u"18"}}));
  EXPECT_FALSE(SerialNumbersContinue(1, {{u"序号"}, {u"17"}}, {{u"序号"}, {u"19"}}));
  EXPECT_TRUE(IsTableCaptionText(u"Table 3: Sales"));
  EXPECT_FALSE(IsTableCaptionText(u"The 3: useful"));
}

// Text as a paragraph, one line for each element.
Element& MakeParagraph(CJXQDFLR_RecognizeContext& context, ElementSpan elements) {
  StructureList lines;
  for (CJXQDFLR_ContentElement* element : elements) {
    Element& span = NewLeaf(context, StructureType::kSpan, {element}, ContentsKind::kTextRun);
    lines.push_back(&NewGroup(context, StructureType::kLine, {&span}, ContentsKind::kFlow));
  }
  return NewGroup(context, StructureType::kParagraph, lines, ContentsKind::kFlow);
}

// A document whose pages go through a step one after the other.
class Document {
 public:
  bool has_group = true;  // around the blocks of a page

  // Text from one margin to the other; the last line may end early.
  int AddPage(std::string_view first, std::string_view last) {
    return AddBlocks({{first, last, 52}}).front();
  }

  // Text between two heights, or a line or a picture alone, which has no words.
  struct Block {
    std::string_view first, last;
    float bottom, top = 780, left = 72;
  };
  // Returns the keys of the paragraphs, 0 for a picture.
  std::vector<int> AddBlocks(const std::vector<Block>& blocks) {
    memory_.history->records.emplace_back().page_index = page_count_ + 1;  // as the comparison of pages does
    TestPage page(595, 842);
    page.options.memory = &memory_;
    for (int i = 0; i <= page_count_; ++i) page.pdf.AddPage("");
    ++page_count_;
    std::vector<size_t> counts;
    for (const Block& block : blocks) {
      if (block.first.empty()) {
        page.Image({block.left, 420, block.bottom, block.top}, {"rg", "b#"});
        counts.push_back(1);
        continue;
      }
      page.Text(block.first, {.x = block.left, .y = block.top});
      size_t lines = 1;
      // With a top of 780 and a bottom of 52 this draws 51 lines from 766 down to 66, which makes
      // 53 with the first and the last one. The margin of 8 keeps the last line at `bottom` clear
      // of the one above it. A block with top 104 and bottom 100 gets no line here and stays a
      // single line.
      for (float y = block.top - 14; y > block.bottom + 8; y -= 14, ++lines)
        page.Text("and so the words of the text go on from one line to the next line, ever",
                  {.x = 72, .y = y});
      if (!block.last.empty()) page.Text(block.last, {.x = 72, .y = block.bottom});
      counts.push_back(lines + !block.last.empty());
    }

    CJXQDFLR_RecognizeContext& context = page.context();
    const ElementList elements = page.Elements();
    ElementSpan rest(elements);
    StructureList children;
    std::vector<Element*> paragraphs;
    for (size_t i = 0; i < blocks.size(); ++i) {
      // Elements are handed out in drawing order, counts[i] to a block, so each drawing call above
      // has to be counted, or the later blocks get the wrong lines.
      const ElementSpan own = rest.first(counts[i]);
      rest = rest.subspan(counts[i]);
      if (blocks[i].first.empty()) {
        paragraphs.push_back(nullptr);
        children.push_back(&NewLeaf(context, StructureType::kFigure, ElementList(own.begin(), own.end())));
      } else {
        paragraphs.push_back(&MakeParagraph(context, own));
        children.push_back(
            &NewGroup(context, StructureType::kSection, {paragraphs.back()}, ContentsKind::kFlow));
      }
    }
    if (has_group) children = {&NewGroup(context, StructureType::kGroup, children)};
    context.result_root = &NewGroup(context, StructureType::kRoot, children);
    CJXQDFLR_CrossPageParaProcessor step;
    step.Start(ContextRef(&context));
    EXPECT_EQ(step.Continue(nullptr), kFinished);
    // The page is local to this call and ends with it, so numbers are returned and no elements.
    std::vector<int> keys;
    for (const Element* paragraph : paragraphs) keys.push_back(paragraph ? GetCrossKey(*paragraph) : 0);
    return keys;
  }

 private:
  // Lives as long as the Document, so a later page meets what the step has stored for the earlier
  // one.
  DocumentMemory memory_ = DocumentMemory::WithAllStores();
  int page_count_ = 0;
};

// `last` closes the first page and `first` opens the second. The tail is cut off in mid-sentence
// in the first and third cases, so there the head alone makes the difference: a caption must not
// be joined even to an open sentence.
TEST(Continuation, ParagraphsGoOnOnTheNextPage) {
  constexpr std::string_view kFull = "this line is as full as all of the others, and its sentence does go on";
  const struct {
    const char* what;
    std::string_view last, first;
    bool joined;
  } cases[] = {
      {"in the middle of a sentence", kFull,
       "until the next page has come, where it goes on for a good while yet.", true},
      {"the last line ends early", "It ends here.",
       "Here something new begins, and goes on as all of the others do..", false},
      {"a caption", kFull, "Figure 3. What was found in the course of the year that has gone by.", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Document document;
    const int before = document.AddPage("First", c.last);
    const int after = document.AddPage(c.first, "The end.");
    // Two keys of 0 would be equal as well without any chain, so the key also has to be above 0.
    EXPECT_EQ(before > 0 && before == after, c.joined);
  }
}

// At the foot, text down to 300 is followed by a picture from 120 to 280 and a caption at 104, yet
// the text must remain the tail, with and without a group around the blocks. At the head, a title
// that starts at 230 stands above new text.
TEST(Continuation, ParagraphsGoOnPastCaptionsAndTitles) {
  constexpr std::string_view kFull = "this line is as full as all of the others, and its sentence does go on",
                             kHead = "until the next page has come, where it goes on for a good while yet.";
  for (const bool has_group : {true, false}) {
    SCOPED_TRACE("a picture with a caption at the foot");
    Document document;
    document.has_group = has_group;
    const std::vector<int> before = document.AddBlocks(
        {{"First", kFull, 300}, {"", "", 120, 280, 180}, {"The old archive in spring", "", 100, 104, 180}});
    const std::vector<int> after = document.AddBlocks({{kHead, "The end.", 300}});
    // `before` was read before the second page was made, so the tail must get its key while its
    // own page is handled.
    EXPECT_GT(before[0], 0);
    EXPECT_EQ(after[0], before[0]);
  }
  {
    SCOPED_TRACE("a centred title at the head");
    Document document;
    const std::vector<int> before = document.AddBlocks({{"First", kFull, 52}});
    const std::vector<int> after = document.AddBlocks(
        {{"People of the archive", "", 776, 780, 230}, {"Here something new begins.", "The end.", 300, 740}});
    EXPECT_GT(before[0], 0);
    // after[0] is the title's key: the title must not be taken for the rest of the open paragraph.
    EXPECT_NE(after[0], before[0]);
  }
}

// A short rule close below the text counts as an underline of its last words.
TEST(Continuation, NotesUnderANearRuleDoNotGoOn) {
  // The page has 28 lines from 780 down to 402, then a rule 70 wide at 396.5 and one more text at
  // 386. The two runs differ in the size of that text: at 8.5 it is a note and the line above the
  // rule must be the tail, at 10 the tail must be something else.
  for (const bool is_note : {true, false}) {
    TestPage page(595, 842);
    for (float y = 780; y > 400; y -= 14)
      page.Text("and so the words of the text go on from one line to the next line, ever", {.x = 72, .y = y});
    page.Line({72, 396.5f}, {142, 396.5f});
    page.Text("The note is as long as all of the lines above, and no word of it goes on there.",
              {.x = 72, .y = 386, .size = is_note ? 8.5f : 10});
    CJXQDFLR_RecognizeContext& context = page.context();
    const ElementList elements = page.Elements();
    const ElementSpan all(elements);
    // Of the 30 elements the final three are the last full line, the rule and the text below it,
    // so `last` is 27 and the first paragraph takes elements 0 to 26.
    const size_t last = all.size() - 3;
    Element& words = NewLeaf(context, StructureType::kSpan, {all[last]}, ContentsKind::kTextRun);
    Element& rule = NewLeaf(context, StructureType::kDecoration, {all[last + 1]});
    rule.SetAttr(attr::kDecoration, Decoration::kUnderline);
    Element& line = NewGroup(context, StructureType::kLine, {&words, &rule}, ContentsKind::kFlow);
    Element& section = NewGroup(context, StructureType::kSection,
                                {&MakeParagraph(context, all.first(last)),
                                 &NewGroup(context, StructureType::kParagraph, {&line}, ContentsKind::kFlow),
                                 &MakeParagraph(context, all.last(1))},
                                ContentsKind::kFlow);
    Element& root = NewGroup(context, StructureType::kRoot, {&section});
    context.result_root = &root;
    const EdgeParagraphs edges = CollectEdgeParagraphs(root);
    ASSERT_EQ(edges.tails.size(), 1u);
    EXPECT_EQ(edges.tails[0].element == &line, is_note);
  }
}

// Captions at the head are passed over until text comes: two of them make the third paragraph the
// head. In the first case the second paragraph begins with a figure label too, but the lower-case
// text above it is already the head.
TEST(Continuation, APageBeginsBehindItsCaptions) {
  const struct {
    std::string_view first, second;
    size_t head;  // the paragraph with which the text of the page begins
  } cases[] = {
      {"winter and somewhat less in summer.", "Figure 2 shows the hall in which they met.", 0},
      {"Figure 2. The old hall", "winter and somewhat less in summer.", 1},
      {"Figure 2. The old hall", "Figure 3. The new hall", 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.first);
    TestPage page(595, 842);
    page.Text(c.first, {.x = 72, .y = 780});
    page.Text(c.second, {.x = 72, .y = 750});
    for (float y = 720; y > 300; y -= 14)
      page.Text("and so the words of the text go on from one line to the next line, ever", {.x = 72, .y = y});
    CJXQDFLR_RecognizeContext& context = page.context();
    const ElementList elements = page.Elements();
    const ElementSpan all(elements);
    const StructureList paragraphs = {&MakeParagraph(context, all.first(1)),
                                      &MakeParagraph(context, all.subspan(1, 1)),
                                      &MakeParagraph(context, all.subspan(2))};
    Element& section = NewGroup(context, StructureType::kSection, paragraphs, ContentsKind::kFlow);
    Element& root = NewGroup(context, StructureType::kRoot, {&section});
    context.result_root = &root;
    const EdgeParagraphs edges = CollectEdgeParagraphs(root);
    ASSERT_EQ(edges.heads.size(), 1u);
    EXPECT_EQ(&edges.heads[0].element, paragraphs[c.head]);
  }
}

// The second column opens with a paragraph of one line, and its other lines are a paragraph of
// their own. At size 10 the first column must go on in that short line; at 14 the sizes are 4
// apart and the key must not be shared.
TEST(Continuation, ParagraphsGoOnInTheNextColumn) {
  constexpr int kLines = 12;
  const struct {
    const char* what;
    std::string_view first;  // line of the second column
    float size;
    bool joined;
  } cases[] = {
      {"the last words stand alone", "the next column.", 10, true},
      {"in another size", "the next column.", 14, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(595, 842);
    const auto draw = [&](float x, std::string_view first, float size) {
      page.Text(first, {.x = x, .y = 780, .size = size});
      for (int i = 1; i < kLines; ++i)
        page.Text("and so the words go on for ever, they do", {.x = x, .y = 780.0f - 14 * i});
    };
    draw(50, "This is how it begins, and as for an end", 10);
    draw(320, c.first, c.size);
    CJXQDFLR_RecognizeContext& context = page.context();
    const ElementList elements = page.Elements();
    const ElementSpan all(elements);
    Element& tail = MakeParagraph(context, all.first(kLines));
    Element& head = MakeParagraph(context, all.subspan(kLines, 1));
    Element& next = MakeParagraph(context, all.subspan(kLines + 1));
    StructureList columns{&NewGroup(context, StructureType::kSection, {&tail}, ContentsKind::kFlow),
                          &NewGroup(context, StructureType::kSection, {&head, &next}, ContentsKind::kFlow)};
    // The row span stays empty, as children with row spans would, bibliographies aside, keep this
    // set from being searched for pairs.
    for (int i = 0; i < 2; ++i) columns[i]->SetAttr(attr::kRowColSpan, {.rows = {}, .columns = {i, i + 1}});
    Element& set = NewGroup(context, StructureType::kColumnSet, columns, ContentsKind::kSideBySide);
    context.result_root = &NewGroup(context, StructureType::kRoot, {&set});
    // Called past the step itself, which does nothing when no model is available.
    JoinParagraphsAcrossColumns(*context.result_root);
    EXPECT_EQ(GetCrossKey(tail) > 0 && GetCrossKey(tail) == GetCrossKey(head), c.joined);
  }
}

// The ranges follow from the penalty of 0.15 in ScoreInPage. The second case has a single head
// line that does not end a paragraph, so 0.65 to 0.8 drops to 0.5 to 0.65. The third has the same
// lines but a threshold of 0.9, above the highest possible sum of 0.8, so the penalty is not
// reached. In the last one a short tail that ends its sentence lowers the score.
TEST(Continuation, ParagraphsOfAPageAreComparedByTheirLinesAtTheBreak) {
  constexpr std::string_view kFull = "this line is as full as all the others,";
  const struct {
    const char* what;
    std::string_view last;
    std::vector<std::string_view> next;
    float threshold;
    float least, most;
  } cases[] = {
      {"goes on", kFull, {"and so it goes on for a good while yet,", "to the end."}, 0.5f, 0.65f, 0.8f},
      {"a line like a title", kFull, {"and so it goes on for a good while yet,"}, 0.5f, 0.5f, 0.65f},
      {"which is not looked at", kFull, {"and so it goes on for a good while yet,"}, 0.9f, 0.65f, 0.8f},
      {"ends early",
       "this line ends before the others do.",
       {"And so it goes on, and on,", "to the end."},
       0.3f,
       0.35f,
       0.5f},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page;
    float y = 700;
    const auto draw = [&](std::string_view line) { page.Text(line, {.x = 50, .y = y -= 14}); };
    for (int i = 0; i < 3; ++i) draw(kFull);
    draw(c.last);
    for (const std::string_view line : c.next) draw(line);
    CJXQDFLR_RecognizeContext& context = page.context();
    const ElementList elements = page.Elements();
    Element& tail = MakeParagraph(context, ElementSpan(elements).first(4));
    Element& head = MakeParagraph(context, ElementSpan(elements).subspan(4));
    context.result_root = &NewGroup(context, StructureType::kSection, {&tail, &head}, ContentsKind::kFlow);
    const float score = ScoreInPage(CJXQDFLR_ParaLineArray(tail), CJXQDFLR_ParaLineArray(head), c.threshold);
    EXPECT_GE(score, c.least);
    EXPECT_LE(score, c.most);
  }
}

}  // namespace
}  // namespace layout
