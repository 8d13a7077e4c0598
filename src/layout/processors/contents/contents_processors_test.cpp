/*
 * Small pages are built in code and the contents and title steps run on them: texts are placed by
 * coordinates, wrapped into lines, and hung into a tree that becomes the page's result root before
 * the step starts. The attributes the steps read from lines are set by hand, so each case controls
 * exactly what a step sees. Where a DocumentMemory is used, it outlives the pages that point to
 * it, and carries bookmarks, contents levels and page numbers from one page to the next.
 */
#include <gmock/gmock.h>

#include "layout/elements/document_outline.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/contents/title_processor.h"
#include "layout/processors/contents/toc_outlines_processor.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using testing::ElementsAre;

// Gives each text of a page a line.
StructureList NewLines(test::TestPage& page) {
  // The lines keep the order of the texts, so lines[i] in a test is the i-th text placed on the
  // page.
  StructureList lines;
  for (CJXQDFLR_ContentElement* text : page.Elements()) {
    Element& span = NewLeaf(page.context(), StructureType::kSpan, {text}, ContentsKind::kTextRun);
    lines.push_back(&NewGroup(page.context(), StructureType::kLine, {&span}, ContentsKind::kFlow));
  }
  return lines;
}

// Called without a callback, the step has to finish in a single Continue. The result root must be
// set before, since both steps return at once without one.
template <class Processor>
void RunStep(test::TestPage& page) {
  Processor step;
  step.Start(ContextRef(&page.context()));
  EXPECT_EQ(step.Continue(nullptr), kFinished);
}

// A contents page of a document of two pages: a chapter, an entry over two lines, a section without a number.
TEST(ContentsOutlines, EntriesBecomeBookmarks) {
  DocumentMemory memory = DocumentMemory::WithAllStores();
  // A second page is added below because a document of one page is not searched for contents at
  // all.
  test::TestPage page(400, 600);
  page.options.memory = &memory;
  page.pdf.AddPage("");
  page.Text("Chapter One", {.x = 50, .y = 500});
  page.Text("A title that goes on", {.x = 50, .y = 480});
  page.Text("in a second line", {.x = 50, .y = 468});
  page.Text("Section", {.x = 70, .y = 450});
  page.Text("Chapter Two", {.x = 50, .y = 430});
  const StructureList lines = NewLines(page);
  lines[0]->SetAttr(attr::kTociInfo, {u"ChapterOne", 5, u"5"});
  lines[2]->SetAttr(attr::kTociInfo, {u"inasecondline", 9, u"9"});
  lines[4]->SetAttr(attr::kTociInfo, {u"ChapterTwo", 12, u"12"});
  CJXQDFLR_RecognizeContext& context = page.context();
  const auto item = [&](const StructureList& of) {
    return &NewGroup(context, StructureType::kContentsItem, of);
  };
  // The level of an entry is the number of contents elements above it, so this nesting puts
  // "Section" on level 2.
  Element& inner = NewGroup(context, StructureType::kContents, {item({lines[3]})});
  Element& contents = NewGroup(context, StructureType::kContents,
                               {item({lines[0]}), item({lines[1], lines[2]}), &inner, item({lines[4]})});
  context.result_root = &NewGroup(context, StructureType::kRoot, {&contents});
  RunStep<CJXQDFLR_TOCOutlinesProcessor>(page);

  std::vector<std::string> bookmarks;
  for (const CJXQDFLR_OutlineEntry& entry : memory.outline->entries) {
    const CJXQDFLR_DestInfo& target = entry.destination;
    bookmarks.push_back(std::to_string(entry.level) + ' ' + std::string(entry.title.UTF8Encode()) + ' ' +
                        std::to_string(target.page_index) + ' ' +
                        std::to_string(target.possible_pages.begin) + '-' +
                        std::to_string(target.possible_pages.end));
  }
  // Printed number 5 becomes page index 4. The two lines of the second entry join into one title.
  // "Section" has no target, only the range from index 8, the page of the entry before, to 12, the
  // number of the entry behind.
  EXPECT_THAT(bookmarks, ElementsAre("1 ChapterOne 4 0-0", "1 A title that goes oninasecondline 8 0-0",
                                     "2 Section -1 8-12", "1 ChapterTwo 11 0-0"));
  EXPECT_NEAR(memory.outline->entries[2].start, BoxOf(*lines[3]).left, 0.1);
  EXPECT_EQ(memory.outline->entries[2].height, BoxOf(*lines[3]).Height());
  // Five lines make four destinations, as both lines of the second entry lead to the same one.
  EXPECT_EQ(memory.link_targets->destinations.size(), 4);
  EXPECT_EQ(lines[1]->GetContentsDestLinks()[0], lines[2]->GetContentsDestLinks()[0]);
  // One record for each level that occurs, not for each entry.
  EXPECT_EQ(memory.contents->levels.size(), 2);

  // The next page goes on with a section, which only its indent tells.
  memory.contents->last_box = {50, 350, 20, 30};
  // An offset is looked for only on the page right behind the stored one, and only if the contents
  // there ended in the lowest fifth, here below 120 of 600 points.
  memory.contents->page_index = 0;
  test::TestPage next(400, 600);
  next.options.memory = &memory;
  next.pdf.AddPage("");
  next.Text("Another section", {.x = 70, .y = 550});
  const StructureList more = NewLines(next);
  // The entry lies in a single contents element, so its depth alone would be 1. Its start at 70
  // matches the stored start of level 2, not the 50 of level 1, which gives the offset 2 - 1 = 1.
  more[0]->SetAttr(attr::kTociInfo, {u"Another", 14, u"14"});
  Element& entry = NewGroup(next.context(), StructureType::kContentsItem, more);
  next.context().result_root = &NewGroup(next.context(), StructureType::kRoot,
                                         {&NewGroup(next.context(), StructureType::kContents, {&entry})});
  RunStep<CJXQDFLR_TOCOutlinesProcessor>(next);
  EXPECT_EQ(entry.GetAttr(attr::kTitleLevel), 2);
  EXPECT_EQ(entry.GetAttr(attr::kTitleLevelOffset), 1);
}

TEST(ContentsOutlines, CollectsPageNumbers) {
  DocumentMemory memory = DocumentMemory::WithAllStores();
  // "Page 6" is turned down for its letters, and the second "5" is only noted as a repeat. These
  // documents have one page each, so no contents are looked for, yet the page numbers are still
  // collected.
  for (const char* text : {"-4-", "5", "Page 6", "5"}) {
    test::TestPage page(400, 600);
    page.options.memory = &memory;
    page.Text(text, {.x = 200, .y = 20});
    Element& footer = NewGroup(page.context(), StructureType::kDecoration, NewLines(page));
    footer.SetAttr(attr::kDecoration, Decoration::kFooter);
    page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&footer});
    RunStep<CJXQDFLR_TOCOutlinesProcessor>(page);
  }
  EXPECT_THAT(memory.page_numbers->texts, ElementsAre("-4-", "5"));
  EXPECT_TRUE(memory.page_numbers->has_repeats);
  // The first page that shows a number fixes this text, and later ones leave it alone.
  EXPECT_EQ(memory.page_numbers->first_footer, u"-4-");
}

TEST(Titles, SizeOfTextGivesLevel) {
  struct Line {
    float size;
    // Emphasised and numbered, in this order. Both must be set for a title.
    std::array<int, 2> flags{1, 1};
    int outline_level = 0;
  };
  // The sizes used lead to levels 1 for 24, 2 for 16, 4 for 12 and 5 for 11 points. Lines of 16
  // and 16.5 points differ by less than one point and stay one heading, while 24 and 12 are split
  // into two.
  const struct {
    const char* what;
    std::vector<Line> lines;
    std::vector<StructureType> types;
  } cases[] = {
      {"large", {{24}}, {StructureType::kHeading1}},
      {"as body text", {{11}}, {StructureType::kHeading5}},
      {"not numbered", {{24, {1, 0}}}, {StructureType::kParagraph}},
      {"a bookmark knows better", {{24, {1, 1}, 1}}, {StructureType::kParagraph}},
      {"two lines", {{16}, {16.5f}}, {StructureType::kHeading2}},
      {"title and subtitle", {{24}, {12}}, {StructureType::kHeading1, StructureType::kHeading4}},
      {"three lines", {{24}, {24}, {24}}, {StructureType::kParagraph}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(400, 600);
    float y = 500;
    // The height is lowered before each use, so the first line stands at 470 and the next ones 30
    // points further down.
    for (const Line& line : c.lines) page.Text("1. Title", {.x = 50, .y = y -= 30, .size = line.size});
    const StructureList lines = NewLines(page);
    for (size_t i = 0; i < lines.size(); ++i) {
      lines[i]->SetAttr(attr::kTitleFlag, c.lines[i].flags);
      lines[i]->SetOutlineLevel(c.lines[i].outline_level);
    }
    CJXQDFLR_RecognizeContext& context = page.context();
    Element& section = NewGroup(context, StructureType::kSection,
                                {&NewGroup(context, StructureType::kParagraph, lines, ContentsKind::kFlow)});
    context.result_root = &NewGroup(context, StructureType::kRoot, {&section});
    RunStep<CJXQDFLR_TitleProcessor>(page);
    std::vector<StructureType> types;
    for (const Element* block : Children(section)) types.push_back(block->GetType());
    EXPECT_EQ(types, c.types);
    // A split must leave both lines in the tree.
    EXPECT_EQ(PageLines(context).size(), c.lines.size());
  }
}

// The headings of earlier pages are kept in the same place as the bookmarks.
TEST(Titles, LeaveHeadingsToTheOutline) {
  for (const bool has_bookmarks : {false, true}) {
    DocumentMemory memory = DocumentMemory::WithAllStores();
    // The entry is there in both rounds, so that only is_frozen decides whether the outline counts
    // as bookmarks.
    memory.outline->entries.emplace_back().level = 1;
    memory.outline->is_frozen = has_bookmarks;
    test::TestPage page(400, 600);
    page.options.memory = &memory;
    page.Text("1. Title", {.x = 50, .y = 500, .size = 24});
    const StructureList lines = NewLines(page);
    lines[0]->SetAttr(attr::kTitleFlag, {1, 1});
    CJXQDFLR_RecognizeContext& context = page.context();
    Element& paragraph = NewGroup(context, StructureType::kParagraph, lines, ContentsKind::kFlow);
    context.result_root = &NewGroup(context, StructureType::kRoot, {&paragraph});
    RunStep<CJXQDFLR_TitleProcessor>(page);
    EXPECT_EQ(paragraph.Is(StructureType::kParagraph), has_bookmarks);
  }
}

}  // namespace
}  // namespace layout
