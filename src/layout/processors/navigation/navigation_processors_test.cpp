/*
 * Runs the bookmark and link steps on small made-up pages, and checks how printed page numbers are
 * matched and settled. The helpers build a tree of root, lines and spans from the texts of a page,
 * drive a step until it finishes, and write down what the lines were given. Tests with a page fill
 * the document memory, make the lines, run the code and then look at the lines, the budget or the
 * stored destinations.
 */
#include <gmock/gmock.h>

#include "layout/elements/document_outline.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/navigation/destination_processor.h"
#include "layout/processors/navigation/outlines_processor.h"
#include "layout/processors/navigation/printed_page_offset.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using testing::ElementsAre;

class PauseAtEveryQuestion final : public IJXQDFLR_CallBack {
 public:
  bool NeedToPauseNow() override { return true; }
};

// Every text of the page becomes a line of its own, but for those that follow each other in one row.
StructureList MakeLines(test::TestPage& page) {
  CJXQDFLR_RecognizeContext& context = page.context();
  std::vector<StructureList> rows;
  CJXQDFLR_Rect last;
  for (CJXQDFLR_ContentElement* text : page.Elements()) {
    // The centre is compared with that of the text just before, so the texts of a row must be
    // added one after the other.
    const bool is_in_row = std::fabs(BoxOf(*text).Vertical().Center() - last.Vertical().Center()) < 4;
    if (!is_in_row) rows.emplace_back();
    rows.back().push_back(&NewLeaf(context, StructureType::kSpan, {text}, ContentsKind::kTextRun));
    last = BoxOf(*text);
  }
  StructureList lines;
  for (StructureList& row : rows) {
    lines.push_back(&NewGroup(context, StructureType::kLine, std::move(row), ContentsKind::kFlow));
  }
  // Both steps finish at once without a root, so the lines must be made before a step runs.
  context.result_root = &NewGroup(context, StructureType::kRoot, lines);
  return lines;
}

template <class Processor>
void RunStep(test::TestPage& page, IJXQDFLR_CallBack* callback) {
  Processor step;
  step.Start(ContextRef(&page.context()));
  // Set so that Continue is called at least once; after a pause the loop resumes the same step.
  Status status = kToBeContinued;
  while (status == kToBeContinued) status = step.Continue(callback);
  EXPECT_EQ(status, kFinished);
}

// What leads to each line that anything leads to.
std::vector<std::string> TargetsOn(test::TestPage& page) {
  std::vector<std::string> targets;
  for (const CJXQDFLR_StructureElement* line : PageLines(page.context())) {
    std::string text(GetStructureElementText(*line).UTF8Encode());
    if (line->GetOutlineLevel() > 0) text += " L" + std::to_string(line->GetOutlineLevel());
    for (const LinkEntry& link : line->GetDestLinks()) text += " <" + link.name;
    if (line->GetOutlineLevel() > 0 || !line->GetDestLinks().empty()) targets.push_back(text);
  }
  return targets;
}

TEST(Navigation, BookmarksAndLinksLeadToTheirLines) {
  PauseAtEveryQuestion pause;
  // Once without a callback and once with pauses, and the results must be the same. The page is
  // made anew, as the steps leave marks on its lines.
  for (IJXQDFLR_CallBack* callback : {(IJXQDFLR_CallBack*)nullptr, (IJXQDFLR_CallBack*)&pause}) {
    DocumentMemory memory = DocumentMemory::WithAllStores();
    test::TestPage page(400, 600);
    page.options.memory = &memory;
    page.Text("Chapter One", {.x = 50, .y = 550, .size = 16});
    page.Text("Some text about nothing", {.x = 50, .y = 520});
    page.Text("Section Two", {.x = 50, .y = 400, .size = 12});
    page.Text("More of the same text", {.x = 50, .y = 380});
    for (int y = 360; y >= 100; y -= 10) page.Text("Line at " + std::to_string(y), {.x = 50, .y = float(y)});

    const auto at = [](float top, int index = 0) {
      return CJXQDFLR_DestInfo{index, pdf::ZoomMode::XYZ, {50, top, 0}};
    };
    // The second entry is on another page and is not gathered. The fourth finds the same line as
    // the first, but its level 2 is deeper than the 1 already set, so the chapter keeps its level.
    memory.outline->entries = {{1, 1, u"chapterone", at(566)},
                               {2, 1, u"elsewhere", at(400, 1)},
                               {3, 2, u"sectiontwo", at(412)},
                               {4, 2, u"chapterone", at(566)}};
    // "a" and "b" share one place and must both end on the line at 250; "c" is on page 3 and must
    // leave no trace.
    memory.link_targets->destinations = {
        {{0, "a"}, at(257)}, {{0, "b"}, at(257)}, {{0, "c"}, at(260, 3)}, {{0, "d"}, at(412)}};
    MakeLines(page);
    RunStep<CJXQDFLR_OutlinesProcessor>(page, callback);
    RunStep<CJXQDFLR_DestinationProcessor>(page, callback);
    EXPECT_THAT(TargetsOn(page), ElementsAre("Chapter One L1", "Section Two L2 <d", "Line at 250 <a <b"));
  }
}

TEST(Navigation, BookmarksNameNoLinesOfParagraphs) {
  DocumentMemory memory = DocumentMemory::WithAllStores();
  test::TestPage page(400, 600);
  page.options.memory = &memory;
  const auto entry = [](uint32_t number, const char16_t* title, float top) {
    return CJXQDFLR_OutlineEntry{number, 1, title, {0, pdf::ZoomMode::XYZ, {50, top, 0}}};
  };
  // Two paragraphs, one beginning and one ending with a word in another font. Both first lines end
  // in "saline", which neither "partone" nor "parttwo" holds, so their bookmarks must be dropped.
  page.Text("Some", {.x = 50, .y = 550, .font = "Courier-Oblique"});
  page.Text("text that is as long as a line", {.x = 80, .y = 550});
  page.Text("can be, and then goes on for a while", {.x = 50, .y = 538});
  page.Text("Some text that is as long as a", {.x = 50, .y = 500});
  page.Text("line", {.x = 236, .y = 500, .font = "Courier-Oblique"});
  page.Text("goes on, too, and that for a while", {.x = 50, .y = 488});
  // The first line of this title ends in "ethana", which the bookmark's title holds, so it stays a
  // heading.
  page.Text("A long title that needs more than a", {.x = 50, .y = 450});
  page.Text("line", {.x = 50, .y = 438});
  for (float y = 400; y >= 100; y -= 12) page.Text("more text that nobody has ever read", {.x = 50, .y = y});
  memory.outline->entries = {entry(1, u"partone", 562), entry(2, u"alongtitlethatneedsmorethanaline", 462),
                             entry(3, u"parttwo", 512)};
  MakeLines(page);
  RunStep<CJXQDFLR_OutlinesProcessor>(page, nullptr);
  EXPECT_THAT(TargetsOn(page), ElementsAre("A long title that needs more than a L1"));
}

TEST(Navigation, ThousandsOfEntriesForOnePageEnd) {
  DocumentMemory memory = DocumentMemory::WithAllStores();
  test::TestPage page(400, 3000);
  page.options.memory = &memory;
  for (int i = 0; i < 200; ++i)
    page.Text("A line of text " + std::to_string(i), {.x = 50, .y = 10.0f + 12 * i});
  // Each title differs, so no answer can be used twice. With 200 lines a question costs 50 * 200 =
  // 10,000 visits, and all of them together a billion, which the budget must refuse.
  for (int i = 0; i < 100'000; ++i) {
    const std::u16string title = u"title" + CJXQ_WideString::FromUTF8(std::to_string(i));
    memory.outline->entries.push_back({1, 1, title, {0, pdf::ZoomMode::Fit}});
  }
  MakeLines(page);
  RunStep<CJXQDFLR_OutlinesProcessor>(page, nullptr);
  EXPECT_TRUE(page.context().budget.HasRefused());
}

TEST(PrintedPages, AreSettledByTheFirstPageThatTells) {
  struct Entry {
    const char16_t *title, *label;
    int page;
  };
  // In the first case a 2 is printed on page 4 and the entry labelled 2 was put on page 1, so it
  // moves by 3. "2/5" stays pending because the entry has no label, without which running numbers
  // are not looked at.
  const struct {
    const char* what;
    int page;
    const char *first_line, *footer;
    Entry entry;
    int page_after;  // -1 when it stays pending
  } cases[] = {
      {"by the number in the footer", 4, "Some text", "- 2 -", {u"Introduction", u"2", 1}, 4},
      {"by a Roman number", 4, "Some text", "IV", {u"Introduction", u"iv", 3}, 4},
      {"by number and count", 4, "Some text", "2/5", {u"Introduction", u"", 1}, -1},
      {"no such number", 4, "Some text", "5", {u"Introduction", u"2", 1}, -1},
      {"by the title", 2, "Introduction", "", {u"Introduction", u"1", 0}, 2},
      {"by the title, but late", 3, "Introduction", "", {u"Introduction", u"1", 0}, -1},
      {"in the middle of the book", 2, "Introduction", "12", {u"Introduction", u"12", 11}, 2},
      {"the same with another title", 2, "Something else", "12", {u"Introduction", u"12", 11}, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    DocumentMemory memory = DocumentMemory::WithAllStores();
    test::TestPage page(400, 600);
    page.options.memory = &memory;
    for (int i = 0; i < c.page; ++i) page.pdf.AddPage("");
    page.Text(c.first_line, {.x = 50, .y = 550});
    if (*c.footer) page.Text(c.footer, {.x = 200, .y = 20});

    // The table of contents stands on page 1, so page 2 is the first one after it and page 3
    // already counts as late.
    CJXQDFLR_DestInfo target{.page_index = c.entry.page, .from_contents = true, .contents_page = 1};
    target.title = c.entry.title;
    target.number_text = c.entry.label;
    memory.outline->entries = {{0, 1, c.entry.title, target}};
    // The link has no page; the last check shows that moving the targets leaves its -1 alone.
    target.page_index = -1;
    memory.link_targets->destinations = {{{0, "no number"}, target}};
    // With 12 printed at the foot of page 2 the file starts 12 - 1 - 2 = 9 pages into the book,
    // which takes the entry on page 11 back to page 2.
    memory.page_numbers->first_page = 2;
    memory.page_numbers->first_footer = u"12";
    if (c.page == 3) memory.page_numbers->texts = {"1"};

    StructureList lines = MakeLines(page);
    // Running heads are read only from decorations, so the last line is wrapped in one and the
    // root built again around it.
    if (*c.footer) {
      CJXQDFLR_StructureElement& footer =
          NewGroup(page.context(), StructureType::kDecoration, {lines.back()});
      footer.SetAttr(attr::kDecoration, Decoration::kFooter);
      page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {lines[0], &footer});
    }
    CorrectPrintedPages(page.context());
    const CJXQDFLR_DestInfo& settled = memory.outline->entries[0].destination;
    EXPECT_EQ(settled.is_corrected, c.page_after >= 0);
    EXPECT_EQ(settled.page_index, c.page_after >= 0 ? c.page_after : c.entry.page);
    EXPECT_EQ(memory.link_targets->destinations.begin()->second.page_index, -1);
  }
}

TEST(PrintedPages, NumbersMatchInAnyForm) {
  // A sign before or after the number may go, but in "1-2" it parts two runs and nothing is left
  // to compare.
  const struct {
    const char16_t *text, *label;
    bool matches;
  } cases[] = {{u"12.", u"12", true}, {u"１２", u"12", true}, {u"Page12", u"12", false}, {u"iv", u"IV", true},
               {u"4", u"iv", false},  {u"1-2", u"12", false}, {u"", u"", true}};
  for (const auto& c : cases) EXPECT_EQ(TextMatchesLabel(c.text, c.label), c.matches) << &c - cases;
}

}  // namespace
}  // namespace layout
