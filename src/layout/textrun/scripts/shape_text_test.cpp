#include "layout/textrun/scripts/shape_text_organizer.h"
#include "testing/script_font.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;
using test::TextStyle;

// Letters of Courier that stand for ก, the vowel ิ and the tone ่; for क, the vowel ि and र.
void AddScripts(TestLine& line) {
  test::AddScriptFont(line.page(), "Thai", {{'k', u"ก"}, {'i', u"ิ"}, {'t', u"่"}, {'r', u"ร"}});
  test::AddScriptFont(line.page(), "Hindi", {{'k', u"क"}, {'i', u"ि"}, {'r', u"र"}});
}

struct DrawnText {
  const char* text;
  float x;
  const char* font = "Thai";
};

TEST(ShapeTextOrganizer, ClustersStayWhole) {
  const struct {
    const char* what;
    std::vector<DrawnText> drawn;
    const char* line;
    Edition edition = Edition::Full;
  } cases[] = {
      {"marks within a word", {{"rkitr", 10}, {"r", 60}}, "ร|กิ่|รร"},
      {"other text in the same object", {{"rkib", 10}, {"ab", 60, "Courier"}}, "ร|กิ|bab"},
      {"Hindi", {{"rki", 10, "Hindi"}, {"r", 60, "Hindi"}}, "र|कि|र"},
      {"no marks", {{"rk", 10}, {"rr", 60}}, "รกรร"},
  };
  for (const auto& c : cases) {
    for (const Edition edition : {Edition::Full, Edition::Lite}) {
      TestLine line(edition);
      AddScripts(line);
      for (const DrawnText& text : c.drawn)
        line.page().Text(text.text, {.x = text.x, .y = 50, .font = text.font});
      EXPECT_EQ(line.After(CJXQDFLR_TextRun_ShapeTextOrganizer::Process), c.line) << c.what;
    }
  }
}

// Two runs over the same stretch: what lies there becomes one.
TEST(ShapeTextOrganizer, RunsThatLieOverEachOther) {
  TestLine line;
  AddScripts(line);
  line.page().Text("rkrrr", {.x = 10, .y = 50, .font = "Thai"});
  line.page().Text("t", {.x = 16, .y = 50, .font = "Thai"});
  line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_ShapeTextOrganizer::Process), "ร|ก่|รรร");
}

// The order of painting tells to which letter a mark belongs that begins before it.
TEST(ShapeTextOrganizer, MarksThatBeginBeforeTheirLetter) {
  TestLine line;
  AddScripts(line);
  for (const DrawnText& text : {DrawnText{"k", 15}, {"i", 14.5f}, {"t", 14}}) {
    line.page().Text(text.text, {.x = text.x, .y = 50, .font = text.font});
  }
  line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}, {&line.page().Element(2)}});
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_ShapeTextOrganizer::Process), "กิ่");
}

}  // namespace
}  // namespace layout
