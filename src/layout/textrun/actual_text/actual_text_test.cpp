// Lines with drawn letters, and a model that answers from a list.

#include "graphics/bitmap/bitmap.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/model_modules.h"
#include "layout/framework/page_records.h"
#include "layout/textrun/actual_text/actual_text_organizer.h"
#include "layout/textrun/marks/mark_runs.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;
using Organizer = CJXQDFLR_TextRun_ActualTextOrganizer;

// Reads its answers one after the other, and nothing once they are used up. The characters of each are
// spread evenly over the ink.
struct ListedLines : CJXQDF_LineOCR_Module {
  // Each call uses up one answer, whatever the bitmap shows. Decode and GetCharSpans look at
  // answers[calls - 1], so they are valid only after a call that returned true.
  bool Recognize(const CJXQ_DIBitmap& line, std::span<Guess>) override {
    if (calls++ >= std::ssize(answers)) return false;
    // Starts afresh for each bitmap, or the ink of the previous one would widen the range.
    ink = {};
    for (int x = 0; x < line.width(); ++x) {
      for (int y = 0; y < line.height(); ++y) {
        // A column belongs to the ink as soon as one of its pixels is darker than mid-grey.
        if (pdf::GrayOf(line.GetPixel(x, y)) < 128) ink.AddIndex(x);
      }
    }
    return true;
  }
  std::vector<Guess> Decode(std::span<const Guess>) override {
    std::vector<Guess> guesses;
    for (const char16_t c : answers[calls - 1]) guesses.push_back({c, confidence});
    return guesses;
  }
  std::optional<std::vector<CJXQDFLR_FloatRange>> GetCharSpans(std::span<const Guess>) override {
    std::vector<CJXQDFLR_FloatRange> spans;
    // Ink from 10 to 40 with the answer "ABC" gives a width of 10 and the spans 10 to 20, 20 to 30
    // and 30 to 40. An empty answer yields no spans, as the loop does not run.
    const float width = static_cast<float>(ink.Length()) / answers[calls - 1].size();
    for (size_t i = 0; i < answers[calls - 1].size(); ++i)
      spans.push_back({ink.begin + i * width, ink.begin + (i + 1) * width});
    return spans;
  }

  std::vector<std::u16string> answers;
  float confidence = 0.9f;
  int calls = 0;
  CJXQDFLR_IntRange ink;
};

// Gives the same answer for every glyph, and none unless a test sets one.
struct ListedGlyphs : CJXQDF_OCRV2_Module {
  std::optional<GlyphReading> Recognize(const CJXQ_DIBitmap&) override { return answer; }
  std::optional<GlyphReading> answer;
};

// A line whose page options point at the models and the memory held in this same object, so it has
// to stay where it was built. Tests draw on the page first, then form the children with Divide or
// SetRuns, and then call Read.
struct DrawnLine : TestLine {
  explicit DrawnLine(std::vector<std::u16string> answers, Edition edition = Edition::Full,
                     BlockOrientation orientation = {})
      : TestLine(edition, orientation) {
    model.answers = std::move(answers);
    page().options.models = &models;
    page().options.memory = &memory;
  }

  // As high as the capitals of the text at y = 50.
  void Letter(float x, const char* color = "1 0 0 rg") {
    // An L, 5 wide and 6 high, with strokes of 1.5. Every letter has this shape, since what is
    // read comes from the list of answers. Letters at 80 and 86 leave a gap of 1 between them.
    page().Draw("1 0 0 1 " + std::to_string(x) + " 50 cm " + color +
                " 0 0 m 5 0 l 5 1.5 l 1.5 1.5 l 1.5 6 l 0 6 l h f");
  }
  void Word(std::string_view text, float x, float y = 50) { page().Text(text, {.x = x, .y = y}); }

  // Each object by itself.
  void Divide() {
    std::vector<ElementList> runs;
    for (CJXQDFLR_ContentElement* element : page().Elements()) runs.push_back({element});
    SetRuns(runs);
    for (CJXQDFLR_StructureElement* child : Children(**this)) {
      if (Content(*child)[0]->IsImage()) child->SetType(StructureType::kFigure);
      if (Content(*child)[0]->IsPath()) child->SetType(StructureType::kDecoration);
    }
  }

  // What was read stands in "<>".
  std::string Read(void (*process)(LineEdit&) = Organizer::Process) {
    After(process);
    std::string text;
    for (const CJXQDFLR_StructureElement* child : Children(**this)) {
      if (!text.empty()) text += "|";
      text += child->Is(StructureType::kActualText)
                  ? "<" + child->FindPartList()->CollectEntryTexts().UTF8Encode() + ">"
                  : Describe(*child);
    }
    return text;
  }

  ListedLines model;
  ListedGlyphs glyph_model;
  ModelModules models{.line_ocr = &model};
  DocumentMemory memory = DocumentMemory::WithAllStores();
};

TEST(ActualText, DrawnLettersBecomeTextAmongWords) {
  struct Case {
    const char* what;
    std::vector<std::u16string> answers;
    void (*draw)(DrawnLine&);
    const char* line;
  };
  // Words next to the letters may be part of the answer, as in "NAB" for a typed N and two drawn
  // letters, but the N does not enter the reading. "XAB" lacks that N, so the letters end up as
  // two readings and not as one. In the last case the literal is split because C would otherwise
  // count as another hex digit of the escape.
  const Case cases[] = {
      {"letters side by side are one word",
       {u"ABC"},
       [](DrawnLine& l) { l.Word("LONGWORDS", 10), l.Letter(80), l.Letter(86), l.Letter(92); },
       "LONGWORDS|<ABC>"},
      {"a short word beside them is read too, and is not theirs",
       {u"NAB"},
       [](DrawnLine& l) { l.Word("N", 10), l.Letter(18), l.Letter(24); },
       "N|<AB>"},
      {"on both sides",
       {u"NA5"},
       [](DrawnLine& l) { l.Word("N", 10), l.Letter(18), l.Word("5", 26); },
       "N|<A>|5"},
      {"a word that is not found again refuses the reading, and they are tried alone",
       {u"XAB", u"A", u"XB", u"B"},
       [](DrawnLine& l) { l.Word("N", 10), l.Letter(18), l.Letter(24); },
       "N|<A>|<B>"},
      {"not over a character",
       {u"A"},
       [](DrawnLine& l) { l.Word("LONGWORDS", 10), l.Letter(10); },
       "LONGWORDS|#"},
      {"no rules and patches",
       {u"-"},
       [](DrawnLine& l) {
         l.Word("LONGWORDS", 10), l.page().Box({80, 120, 52, 53}), l.page().Box({130, 138, 50, 58});
       },
       "LONGWORDS|#|#"},
      {"unreadable ink",
       {u"A\xFFFF"
        u"C"},
       [](DrawnLine& l) { l.Word("LONGWORDS", 10), l.Letter(80); },
       "LONGWORDS|#"},
  };
  for (const Case& c : cases) {
    // Built anew for each case, since the model counts its calls and the reading changes the line.
    DrawnLine line(c.answers);
    c.draw(line);
    line.Divide();
    EXPECT_EQ(line.Read(), c.line) << c.what;
  }
}

TEST(ActualText, PartsHaveThePlaceAndTheLookOfTheCharacters) {
  DrawnLine line({u"AB"});
  line.Word("LONGWORDS", 10);
  line.Letter(80);
  line.Letter(90, "0 0 1 rg");
  line.Divide();
  ASSERT_EQ(line.Read(), "LONGWORDS|<AB>");
  const auto& parts = Children(*line)[1]->FindPartList()->parts();
  // The ink runs from 80 to 95, so the evenly spread spans of the model would meet at 87.5. The
  // parts are expected at 80 to 85 and 90 to 95 instead, which is where the letters are drawn.
  // Colors are ARGB: red for the default, blue for the second letter.
  for (const auto& [index, left, color] : {std::tuple{0, 80, 0xFFFF0000}, {1, 90, 0xFF0000FF}}) {
    EXPECT_NEAR(parts[index].box.left, left, 0.5);
    EXPECT_NEAR(parts[index].box.right, left + 5, 0.5);
    EXPECT_EQ(parts[index].color, color);
    EXPECT_NEAR(parts[index].line_height, 6, 1);
  }
}

TEST(ActualText, WhatCannotBeReadStaysAsItWas) {
  // Two ways to fail: at 0.9 the list is empty and the model reads nothing, while at 0.6 it
  // answers "AB" each time but with too little confidence.
  for (const float confidence : {0.9f, 0.6f}) {
    DrawnLine line(confidence < 0.9f ? std::vector<std::u16string>(9, u"AB") : std::vector<std::u16string>());
    line.model.confidence = confidence;
    line.Letter(80);
    line.Word("LONGWORDS", 10);
    line.page().Image({100, 106, 50, 56}, {"#.", ".#"});
    CJXQDFLR_ContentElement& image = line.page().Element(2);
    // The last two children both come from element 2, the image, so the line holds marks that
    // share a page object. The letter at 80 stands before the word at 10, an order that must
    // survive as well.
    line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}, {&image}, {&line.page().Element(2)}});
    const StructureList before(Children(*line).begin(), Children(*line).end());
    for (const int mark : {0, 2, 3}) before[mark]->SetType(StructureType::kFigure);
    EXPECT_EQ(line.Read(), "#|LONGWORDS|#|#");
    // Compares pointers, not looks: the line must have its own children back, not copies that
    // would be described the same way.
    EXPECT_TRUE(std::ranges::equal(before, Children(*line)));
    // Shows that the line was really tried and not turned away before the model was asked.
    EXPECT_GT(line.model.calls, 0);
  }
}

TEST(ActualText, SurroundingsSpeakAgainstAReading) {
  struct Case {
    const char* what;
    std::vector<std::u16string> answers;
    void (*draw)(DrawnLine&);
    const char* line;
  };
  // In each case the model does give a reading, and it is the rest of the line that decides. In
  // the first, only one of three letters is read. The two pictures get the same answer "1", but
  // the one 14 high stays a picture and the one 10 high becomes text. In the long line an "A" is
  // refused where a "1" is kept.
  const Case cases[] = {
      {"most of a diagram is no text",
       {u"", u"", u"A"},
       [](DrawnLine& l) {
         for (const float x : {30, 60, 90}) l.Letter(x);
         l.Word("X", 140);
       },
       "#|#|#|X"},
      {"a ring before a text is its bullet",
       {u"。"},
       [](DrawnLine& l) { l.Letter(10), l.Word("LONGWORDS", 40); },
       "#|LONGWORDS"},
      {"a picture much taller than the text",
       {u"1"},
       [](DrawnLine& l) {
         l.Word("LONGWORDS", 10);
         l.page().Image({80, 94, 48, 62}, {"#.#", ".#."});
       },
       "LONGWORDS|#"},
      {"and one that is not",
       {u"1"},
       [](DrawnLine& l) {
         l.Word("LONGWORDS", 10);
         l.page().Image({80, 90, 48, 58}, {"#.#", ".#."});
       },
       "LONGWORDS|<1>"},
      {"one letter in a long line",
       {u"A"},
       [](DrawnLine& l) { l.Word("LONGER WORDS", 10), l.Letter(120); },
       "LONGER WORDS|#"},
      {"but a digit may be",
       {u"1"},
       [](DrawnLine& l) { l.Word("LONGER WORDS", 10), l.Letter(120); },
       "LONGER WORDS|<1>"},
  };
  for (const Case& c : cases) {
    DrawnLine line(c.answers);
    c.draw(line);
    line.Divide();
    EXPECT_EQ(line.Read(), c.line) << c.what;
  }
}

TEST(ActualText, IconsOfTablesAndOfHeadersAreNoText) {
  struct Case {
    const char* what;
    bool has_figure_above;
    const char* text;
  };
  const Case cases[] = {
      {"a table of check marks", false, "<√>"},
      {"a picture in the next row", true, "#"},
  };
  for (const Case& c : cases) {
    // The model answers with a check mark both times; only the type of the cell above differs.
    DrawnLine line({u"√"});
    line.page().Image({50, 60, 50, 60}, {"#..#", ".##."});
    // Lies 30 higher than the first image and is left out of the line, as it is to fill the other
    // row.
    line.page().Image({50, 60, 80, 90}, {"#..#", ".##."});
    line.SetRuns({{&line.page().Element(0)}});
    Children(*line)[0]->SetType(StructureType::kFigure);
    CJXQDFLR_RecognizeContext& context = line.page().context();
    // Both cells get column 2, with rows 0 and 1, so that one stands directly above the other.
    const auto row = [&](int index, CJXQDFLR_StructureElement& content) {
      CJXQDFLR_StructureElement& cell = NewGroup(context, StructureType::kTableCell, {&content});
      cell.SetAttr(attr::kRowColSpan, {.rows = {index, index + 1}, .columns = {2, 3}});
      return &NewGroup(context, StructureType::kTableRow, {&cell});
    };
    CJXQDFLR_StructureElement& other =
        NewLeaf(context, c.has_figure_above ? StructureType::kFigure : StructureType::kSpan,
                {&line.page().Element(1)});
    // The table has to exist before the line is read, since the outcome depends on the
    // neighbouring cell.
    NewGroup(context, StructureType::kTable, {row(0, other), row(1, *line)});
    EXPECT_EQ(line.Read(), c.text) << c.what;
  }

  for (const Decoration kind : {Decoration::kHeader, Decoration::kWatermark}) {
    // The empty answers leave the first two letters unread, so one in three is read. The same
    // reading falls in a header and stands in a watermark.
    DrawnLine line({u"", u"", u"1"});
    for (const float x : {10, 60, 110}) line.Letter(x);
    line.Divide();
    NewGroup(line.page().context(), StructureType::kDecoration, {&*line}).SetAttr(attr::kDecoration, kind);
    EXPECT_EQ(line.Read(), kind == Decoration::kHeader ? "#|#|#" : "#|#|<1>");
  }
}

TEST(ActualText, HebrewLinesKeepDrawnWordsReadable) {
  // The answer follows the ink from left to right, the drawn letter at 10 and then the N at 18.
  // The children follow the writing direction, so the N comes first in the result.
  DrawnLine line({u"1N"}, Edition::Full, {BlockRotation::kUpright, WritingDirection::kRightToLeft});
  line.Letter(10);
  line.Word("N", 18);
  line.Divide();
  EXPECT_EQ(line.Read(), "N|<1>");
}

TEST(ActualText, IsFoundOnWholePagesOfTheFullEdition) {
  for (const Edition edition : {Edition::Full, Edition::Lite}) {
    // Offers the same answer up to nine times, so the result does not hang on how often the model
    // is asked.
    DrawnLine line(std::vector<std::u16string>(9, u"56"), edition);
    // The baselines are 98, 86, 74, 62, 50 and 38. The fifth is at 50, where Letter draws, so the
    // two letters continue that line.
    for (int i = 0; i < 6; ++i) line.Word("Some running text that goes on and on to the", 40, 98 - 12.0f * i);
    line.Letter(310);
    line.Letter(316);
    const CJXQDFLR_StructureElement& root = *line.page().Recognize().root;
    const StructureList read = CollectDescendants(root, StructureType::kActualText);
    // Holds for both editions: whether or not they are read, the two paths are in the tree once
    // each, neither lost nor doubled by the copies.
    EXPECT_EQ(std::ranges::count_if(GetContentElementsDeep(root), &CJXQDFLR_ContentElement::IsPath), 2);
    // The Lite edition must find nothing, although its model would answer just the same.
    ASSERT_EQ(read.size(), edition == Edition::Full ? 1 : 0);
    if (read.empty()) continue;
    EXPECT_EQ(read[0]->FindPartList()->CollectEntryTexts(), u"56");
    EXPECT_TRUE(HasAncestorOfType(*read[0], StructureType::kLine));
  }
}

TEST(ActualText, RoundShapesAreReadOnceMore) {
  // The second reading replaces the first at 0.85 but not at 0.75. The ink is the usual L, so it
  // is the answer "o" and not the shape that calls for another look.
  for (const auto& [confidence, text] : {std::pair{0.85f, "LONGWORDS|<0>"}, {0.75f, "LONGWORDS|<o>"}}) {
    DrawnLine line({u"o"});
    line.models.glyph_ocr = &line.glyph_model;
    line.model.confidence = 0.96f;
    line.glyph_model.answer = GlyphReading{u'0', confidence};
    line.Word("LONGWORDS", 10);
    line.Letter(80);
    line.Divide();
    EXPECT_EQ(line.Read(), text);
  }
}

TEST(ActualText, NeighboursBecomeOneUnlessTextStandsBetweenThem) {
  DrawnLine line({u"A", u"B", u"C"});
  // The gaps of 45 and 95 are wide enough for each letter to be read by itself, which uses up the
  // three answers in turn.
  for (const float x : {10, 60, 160}) line.Letter(x);
  line.Word("LONGWORDS", 90);
  line.Divide();
  // The second pass builds on this result, so the test stops here if it is not as expected.
  ASSERT_EQ(line.Read(), "<A>|<B>|LONGWORDS|<C>");
  // A and B are joined across their gap of 45, while the word at 90 keeps C apart.
  EXPECT_EQ(line.Read(Organizer::MergeAndFileLegends), "<AB>|LONGWORDS|<C>");
}

TEST(ActualText, LegendsAreFiledOncePerLine) {
  struct Case {
    std::u16string_view text;
    const char* legend;
  };
  // Either form of the colon will do, but there has to be one: the last case differs from the
  // third only by its absence. The fifth differs from the third only by one character at the end,
  // and that is enough for nothing to be filed.
  const Case cases[] = {
      {u"注：●标配〇选配-无此配置", "●=标配 〇=选配 -=无此配置 "},
      {u"注:●标准〇选装-无此配置", "●=标准 〇=选装 -=无此配置 "},
      {u"注:√有配×无配", "√=有配 ×=无配 "},
      {u"注：√标配×无配", "√=标配 ×=无配 "},
      {u"注:√有配×无配备", ""},
      {u"注√有配×无配", ""},
  };
  for (const Case& c : cases) {
    // Draws the first character as a text object of its own the second time, which must make no
    // difference to the legend.
    for (const bool is_apart : {false, true}) {
      DrawnLine line({});
      line.page().Ideographs(is_apart ? c.text.substr(0, 1) : c.text, {.x = 10, .y = 50});
      if (is_apart) line.page().Ideographs(c.text.substr(1), {.x = 20, .y = 50});
      CJXQDFLR_RecognizeContext& context = line.page().context();
      // The line needs a root above it here, as no whole page is recognized that would provide
      // one.
      context.result_root = &NewGroup(context, StructureType::kRoot, {&*line});
      line.After(Organizer::MergeAndFileLegends);
      // Run twice on purpose: the second run must not file the line again, which the count of
      // lines below checks.
      line.After(Organizer::MergeAndFileLegends);
      std::string legend;
      // Where no legend is expected, there may be no page at all; the loop then does not run and
      // the string stays empty.
      for (const JXQDFLR_AltTextPage& page : line.memory.legends->pages) {
        ASSERT_EQ(page.lines.size(), 1);
        EXPECT_EQ(page.lines[0].name.UTF8Encode(), "AltText_Line_0_0");
        for (const JXQDFLR_AltTextItem& item : page.lines[0].items)
          legend += item.symbol.UTF8Encode() + "=" + item.meaning.UTF8Encode() + " ";
      }
      EXPECT_EQ(legend, c.legend);
    }
  }
}

}  // namespace
}  // namespace layout
