/*
 * Checks how citations and footnote marks are cut out of lines and led to their entries. NotedPage
 * collects texts and notes, and its Build makes the structure tree by hand, so the tests depend on
 * no recognition of the layout. A test adds all its lines, calls Build once, runs the functions
 * under test on single lines, and compares the pieces that PiecesOf shows or the targets left in
 * the document's memory.
 */
#include <gmock/gmock.h>

#include "layout/elements/link_destinations.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/notes/citations.h"
#include "layout/processors/notes/footnotes.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using testing::ElementsAre;

// Spans as high as usual, and raised by a part of that.
struct SpanStyle {
  // Not copied: the characters must live until Build has painted them.
  const char* text;
  float raised = 0;
};

// A page with running text and a block of notes or of references.
class NotedPage {
 public:
  NotedPage() : page_(400, 800) { page_.options.memory = &memory_; }

  void AddText(std::initializer_list<SpanStyle> spans) { text_.push_back(spans); }
  void AddNote(const char* text, StructureType type = StructureType::kListItem) {
    notes_.push_back({text, type});
  }

  // Builds the tree, and returns the section with the text.
  Element& Build(Decoration kind) {
    for (const auto& line : text_) {
      float x = 20;
      for (const SpanStyle& span : line) {
        page_.Text(span.text, {.x = x, .y = 700});
        // Moves on by 6 for each byte, so that the spans of a line stand side by side in their
        // order.
        x += 6 * static_cast<float>(std::string_view(span.text).size());
      }
    }
    for (const auto& note : notes_) page_.Text(note.first, {.x = 20, .y = 50});
    CJXQDFLR_RecognizeContext& context = page_.context();
    const ElementList elements = page_.Elements();
    // Walks the painted elements in the order of the Text calls, first all spans, then all notes.
    // This needs one element for each call.
    size_t next = 0;
    StructureList paragraphs, noted;
    for (const auto& line : text_) {
      StructureList spans;
      for (const SpanStyle& span : line) {
        spans.push_back(&NewLeaf(context, StructureType::kSpan, {elements[next++]}, ContentsKind::kTextRun));
        spans.back()->SetAttr(attr::kLineHeight, 10.0f);
        // The shift is a part of the line height of 10: raised by 0.3 gives 3, which is above the
        // quarter that counts as clearly raised.
        spans.back()->SetAttr(attr::kBaselineShift, 10 * span.raised);
      }
      paragraphs.push_back(&NewGroup(context, StructureType::kParagraph, {&NewLine(spans)}));
    }
    for (const auto& [text, type] : notes_) {
      Element& span = NewLeaf(context, StructureType::kSpan, {elements[next++]}, ContentsKind::kTextRun);
      span.SetAttr(attr::kLineHeight, 10.0f);
      Element& note = NewGroup(context, type, {&NewLine({&span})});
      const bool is_item = type == StructureType::kListItem;
      // Each list item gets a list of its own, while a paragraph goes straight into the section.
      noted.push_back(is_item ? &NewGroup(context, StructureType::kList, {&note}) : &note);
    }
    text_section_ = &NewGroup(context, StructureType::kSection, paragraphs);
    notes_section_ = &NewGroup(context, StructureType::kSection, noted);
    Element& block = NewGroup(context, StructureType::kDecoration, {notes_section_});
    block.SetAttr(attr::kDecoration, kind);
    context.result_root = &NewGroup(context, StructureType::kRoot, {text_section_, &block});
    return *text_section_;
  }

  Element& notes() { return *notes_section_; }
  // Text lines come first, then the notes: after two texts, index 3 is the second note.
  Element& Line(size_t index) { return *PageLines(page_.context())[index]; }
  DocumentMemory& memory() { return memory_; }
  test::TestPage& page() { return page_; }

 private:
  Element& NewLine(const StructureList& spans) {
    return NewGroup(page_.context(), StructureType::kLine, spans, ContentsKind::kFlow);
  }

  // Declared before the page, whose options point to it, so that it is built earlier and destroyed
  // later.
  DocumentMemory memory_ = DocumentMemory::WithAllStores();
  test::TestPage page_;
  std::vector<std::vector<SpanStyle>> text_;
  std::vector<std::pair<const char*, StructureType>> notes_;
  Element *text_section_ = nullptr, *notes_section_ = nullptr;
};

// The pieces of a line, with references in angle brackets.
std::string PiecesOf(const Element& line) {
  std::string shown;
  for (const Element* part : MainChildren(line)) {
    const std::string text(TextOf(*part).UTF8Encode());
    if (!shown.empty()) shown += '|';
    shown += part->Is(StructureType::kReference) ? '<' + text + '>' : text;
  }
  return shown;
}

// The first three cases are cut, one of them across spans. The other six keep their spans: a blank
// after the comma, a letter before the number, an empty number, a comma at the end, a letter
// before the closing bracket, and a lowered span.
TEST(Citations, EachNumberBecomesReference) {
  const struct {
    std::initializer_list<SpanStyle> spans;
    const char* pieces;
  } cases[] = {
      {{{"as in [3,5] here"}}, "as in|[|<3>|,|<5>|]|here"},
      {{{"[12] and [7]"}}, "[|<12>|]|and|[|<7>|]"},
      {{{"see"}, {"["}, {"12"}, {"]"}, {"too"}}, "see|[|<12>|]|too"},
      {{{"[3, 5]"}}, "[3, 5]"},
      {{{"[a1]"}}, "[a1]"},
      {{{"[3,,5]"}}, "[3,,5]"},
      {{{"[3,]"}}, "[3,]"},
      {{{"["}, {"12"}, {"b]"}}, "[|12|b]"},
      {{{"x"}, {"[3]", -0.2f}}, "x|[3]"},
  };
  for (const auto& c : cases) {
    NotedPage page;
    page.AddText(c.spans);
    Element& section = page.Build(Decoration::kBibliography);
    ASSERT_TRUE(MayHoldCitations(section));
    LinkCitations(page.Line(0));
    EXPECT_EQ(PiecesOf(page.Line(0)), c.pieces);
  }
}

// Entries 1 and 3 exist. Number 2 lies between them and is expected to be settled on page 0
// without a place, while 4 lies beyond the last entry and stays open with page -1.
TEST(Citations, BibliographyResolvesOpenOnes) {
  NotedPage page;
  page.AddText({{"as told in [1,2,4]"}});
  page.AddText({{"and in [3]"}});
  page.AddNote("[1] Smith");
  page.AddNote("[3] Jones");
  Element& section = page.Build(Decoration::kBibliography);
  ASSERT_TRUE(MayHoldCitations(section));
  LinkCitations(page.Line(0));
  LinkCitations(page.Line(1));
  EXPECT_FALSE(MayHoldCitations(page.notes()));
  ResolveCitationsFrom(page.notes());

  // The second entry is missing; the fourth may stand on a later page.
  std::vector<std::string> links;
  // In a name such as "Reference_EndNote_0_1_3" the numbers are the page, the line of the citation
  // and the number cited.
  for (const auto& [key, target] : page.memory().link_targets->destinations) {
    links.push_back(key.name + ' ' + std::to_string(target.page_index) +
                    (target.zoom_mode == pdf::ZoomMode::XYZ ? " found" : ""));
  }
  EXPECT_THAT(links, ElementsAre("Reference_EndNote_0_0_1 0 found", "Reference_EndNote_0_0_2 0",
                                 "Reference_EndNote_0_0_4 -1", "Reference_EndNote_0_1_3 0 found"));
  // The entry "[3] Jones" is expected to carry the name of the citation that speaks of it.
  ASSERT_EQ(page.Line(3).GetDestLinks().size(), 1);
  EXPECT_EQ(page.Line(3).GetDestLinks()[0].name, "Reference_EndNote_0_1_3");
}

// "word3" is raised by 0.22, which suffices because it contains the label "3". "23" passes that
// test too, but the 2 before the 3 makes it another number. "4" is raised clearly and still stays,
// since a paragraph that begins with a digit is no note.
TEST(Footnotes, RaisedLabelsLeadToTheirNotes) {
  const struct {
    std::initializer_list<SpanStyle> spans;
    const char* pieces;
  } cases[] = {
      {{{"word"}, {"3", 0.3f}}, "word|<3>"},
      {{{"word3", 0.22f}, {"more"}}, "<3>"},
      {{{"23", 0.22f}}, "23"},
      {{{"3"}}, "3"},
      {{{"text"}, {"*", 0.3f}}, "text|<*>"},
      {{{"text"}, {"4", 0.3f}}, "text|4"},
  };
  for (const auto& c : cases) {
    NotedPage page;
    page.AddText(c.spans);
    page.AddNote("3 The third note");
    page.AddNote("* A remark", StructureType::kParagraph);
    page.AddNote("4 No list", StructureType::kParagraph);
    Element& section = page.Build(Decoration::kFootNote);
    ASSERT_TRUE(HasFootnotes(section));
    EXPECT_FALSE(HasFootnotes(page.notes()));
    LinkFootnotes(page.Line(0));
    // Looks for a part of the line, as "more" follows the reference in the second case.
    EXPECT_THAT(PiecesOf(page.Line(0)), testing::HasSubstr(c.pieces));
    for (const Element* part : MainChildren(page.Line(0))) {
      if (!part->Is(StructureType::kReference)) continue;
      EXPECT_TRUE(part->GetAttr(attr::kFootNoteRef).Get());
      EXPECT_EQ(part->GetDestLinks().size(), 1);
    }
  }
}

TEST(Citations, ThousandsInOneSpanEnd) {
  NotedPage page;
  std::string text;
  // Each round gives four pieces, "[", "1", "]" and "a", so 8,000 rounds make the 32,000 expected
  // below.
  for (int i = 0; i < 8'000; ++i) text += "[1]a";
  page.AddText({{text.c_str()}});
  page.Build(Decoration::kBibliography);
  LinkCitations(page.Line(0));
  EXPECT_EQ(MainChildren(page.Line(0)).size(), 32'000);
}

}  // namespace
}  // namespace layout
