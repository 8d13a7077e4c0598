/*
 * Builds small pages out of text blocks, runs the title search on them and compares the headings
 * that are left with an expected string. One helper does the work: it wraps each text in a span, a
 * line and a block, gathers the blocks into sections under a root, drives the step until it
 * finishes and then reads the types back from the same blocks. The string therefore shows the
 * block that became the title, while headings that were turned into paragraphs drop out of it.
 */
#include "layout/processors/headings/document_heading_processor.h"

#include <gtest/gtest.h>

#include "layout/elements/document_outline.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/verdicts.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// Asks for a pause whenever the step consults it, so that the run is cut into pieces. The outcome
// must equal that of a run without pauses, which needs the state to carry over between calls.
class PauseAtEveryQuestion final : public IJXQDFLR_CallBack {
 public:
  bool NeedToPauseNow() override { return true; }
};

struct Block {
  const char* text;
  test::TextStyle style;
  StructureType type = StructureType::kParagraph;
};

// A page whose every text is a block. Headings have sections of their own. Returns its headings, with their
// types.
std::string HeadingsOf(std::initializer_list<Block> blocks, const char16_t* bookmark = u"",
                       int pages_before = 0, IJXQDFLR_CallBack* callback = nullptr) {
  // Declared before the page, whose options point to it, so that it is destroyed after the page.
  DocumentMemory memory = DocumentMemory::WithAllStores();
  if (*bookmark) memory.outline->entries = {{1, 1, bookmark, {0, pdf::ZoomMode::Fit}}};
  test::TestPage page(600, 800);
  page.options.memory = &memory;
  for (int i = 0; i < pages_before; ++i) page.pdf.AddPage("");
  for (const Block& block : blocks) page.Text(block.text, block.style);

  CJXQDFLR_RecognizeContext& context = page.context();
  StructureList elements;
  for (CJXQDFLR_ContentElement* text : page.Elements()) {
    CJXQDFLR_StructureElement& span = NewLeaf(context, StructureType::kSpan, {text}, ContentsKind::kTextRun);
    CJXQDFLR_StructureElement& line = NewGroup(context, StructureType::kLine, {&span}, ContentsKind::kFlow);
    // The number of blocks built so far is the index of the current one, because a block is
    // appended only after its line is finished. A text that starts with '1' gets the title flag.
    if (blocks.begin()[elements.size()].text[0] == '1') line.SetAttr(attr::kTitleFlag, {1, 1});
    elements.push_back(
        &NewGroup(context, blocks.begin()[elements.size()].type, {&line}, ContentsKind::kFlow));
  }
  StructureList sections;
  // A new section starts where the type changes from one block to the next: three paragraphs and a
  // chapter make two sections.
  for (const StructureList& blocks_of_section : SplitWhere(elements, [](const auto*above, const auto*block) {
         return above->GetType() != block->GetType();
       })) {
    sections.push_back(&NewGroup(context, StructureType::kSection, blocks_of_section, ContentsKind::kFlow));
  }
  context.result_root = &NewGroup(context, StructureType::kRoot, sections);

  CJXQDFLR_DocHeadingProcessor step;
  step.Start(ContextRef(&context));
  Status status = kToBeContinued;
  while (status == kToBeContinued) status = step.Continue(callback);
  EXPECT_EQ(status, kFinished);
  std::string headings;
  for (size_t i = 0; i < elements.size(); ++i) {
    if (elements[i]->Is(StructureType::kParagraph)) continue;
    // A full stop of the text's own is kept, so a sentence shows up with two.
    headings += std::string(TagOf(elements[i]->GetType())) + " " + blocks.begin()[i].text + ". ";
  }
  return headings;
}

TEST(DocumentHeading, IsTheBlockThatLooksLikeATitle) {
  constexpr const char* kText = "Some text that goes on over most of the width of the page, as text will do";
  const Block title{"A Title", {.x = 250, .y = 640, .size = 20}};
  const Block text{kText, {.x = 50, .y = 600}}, more{kText, {.x = 50, .y = 580}},
      last{kText, {.x = 50, .y = 100}};
  const Block low{"A Title", {.x = 250, .y = 200, .size = 20}};
  const Block beside{"Beside", {.x = 450, .y = 640, .size = 20}};
  const Block heading{"Heading", {.x = 50, .y = 660, .size = 12}, StructureType::kHeading};
  const Block first_level{"First", {.x = 50, .y = 300, .size = 12}, StructureType::kHeading1};
  const Block chapter{"1 Chapter", {.x = 50, .y = 300, .size = 12}, StructureType::kHeading1};
  const Block large_chapter{"1 Chapter", {.x = 50, .y = 700, .size = 20}, StructureType::kHeading1};

  PauseAtEveryQuestion pause;
  EXPECT_EQ(HeadingsOf({title, text, more, last}), "H1 A Title. ");
  EXPECT_EQ(HeadingsOf({title, text, more, chapter}), "H1 A Title. H2 1 Chapter. ");
  EXPECT_EQ(HeadingsOf({large_chapter, title, text, more, last}), "H1 1 Chapter. ")
      << "no larger than a chapter";
  EXPECT_EQ(HeadingsOf({title, text, more, last}, u"", 0, &pause), "H1 A Title. ");
  EXPECT_EQ(HeadingsOf({title, text, more, last}, u"", 1), "") << "on the second page";
  EXPECT_EQ(HeadingsOf({text, more, last}), "") << "no larger text";
  EXPECT_EQ(HeadingsOf({text, more, low, last}), "") << "in the lower half";
  // Neither is given a size of its own, and both stand 14 points above the line. Only the start
  // differs: 250 is indented by 200 points against that line, 50 not at all.
  const Block centred{"A Title", {.x = 250, .y = 614}}, flush{"A Title", {.x = 50, .y = 614}};
  const Block line{"1st point", {.x = 50, .y = 600}};
  EXPECT_EQ(HeadingsOf({centred, line, more, last}), "H1 A Title. ") << "centred over a flush line";
  EXPECT_EQ(HeadingsOf({flush, line, more, last}), "") << "flush like the line below";
  EXPECT_EQ(HeadingsOf({title, beside, text, more, last}), "") << "with text of its size beside it";
  const Block caption{"Figura 4. El puerto", {.x = 250, .y = 640, .size = 20}};
  EXPECT_EQ(HeadingsOf({caption, text, more, last}), "") << "a caption";
  EXPECT_EQ(HeadingsOf({title, text, more, first_level}), "H1 First. ") << "there is one already";
  EXPECT_EQ(HeadingsOf({heading, title, text, more, last}), "H1 A Title. ") << "headings before it";
  EXPECT_EQ(HeadingsOf({heading, title, text, more, last}, u"atitle"), "H Heading. ") << "trusted headings";
}

TEST(DocumentHeading, IsNoSentenceOfTheTextsSize) {
  const Block label{"Keys at the desk", {.x = 50, .y = 640}},
      sentence{"Keys are at the desk.", {.x = 50, .y = 640}};
  const Block large{"Keys are at the desk.", {.x = 50, .y = 640, .size = 20}},
      text{"Open from nine", {.x = 50, .y = 560}};
  EXPECT_EQ(HeadingsOf({label, text}), "H1 Keys at the desk. ");
  EXPECT_EQ(HeadingsOf({sentence, text}), "");
  EXPECT_EQ(HeadingsOf({large, text}), "H1 Keys are at the desk.. ");
  // Line sizes of 12, 8, 8 and 12 average 10, so the first paragraph is 2 points above the mean.
  // It is refused because the last block is a sentence of size 12 too. Without that block the mean
  // is about 9.3, no such twin is left, and the first becomes the title.
  const Block first{"We look at this.", {.x = 50, .y = 640, .size = 12}},
      listing{"int a = 0;", {.x = 70, .y = 600, .size = 8}},
      second{"It is short.", {.x = 50, .y = 560, .size = 12}};
  EXPECT_EQ(HeadingsOf({first, listing, listing, second}), "");
  EXPECT_EQ(HeadingsOf({first, listing, listing}), "H1 We look at this.. ");
}

}  // namespace
}  // namespace layout
