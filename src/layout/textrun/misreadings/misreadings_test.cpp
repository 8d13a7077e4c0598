// What is made of characters that were read from pictures.

#include <map>

#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/model_modules.h"
#include "layout/textrun/misreadings/checked_line.h"
#include "layout/textrun/misreadings/checker_organizer.h"
#include "layout/textrun/misreadings/list_style_organizer.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

// Characters in [] may be misread. A space parts words. Each is ten units high in a line of ten; a digit in
// {} before a character puts a small one at that tenth of the line's height, from the top.
std::string Corrected(std::u16string_view text) {
  CheckedLine line{.characters = {}, .box = {0, 1000, 0, 10}};
  float x = 0, top = 10, size = 10;
  bool may_be_misread = false;
  line.words.push_back({0, 0});
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    if (c == '[' || c == ']') {
      may_be_misread = c == '[';
    } else if (c == '{') {
      // The digit is taken as a distance from the top: {8} puts the mark between 0 and 2, so its
      // centre is at 0.9 of the height. Two characters are skipped here and the loop skips the
      // third, so the digit and closing brace must be there.
      top = 10 - (text[i + 1] - '0');
      size = 2;
      i += 2;
    } else if (c == ' ') {
      // A new word starts empty where the last one ended, so the words cover the characters
      // without holes, as FindWords would make them.
      line.words.push_back({line.words.back().end, line.words.back().end});
    } else {
      line.characters.push_back(
          {.character = c, .box = {x, x + 5, top - size, top}, .may_be_misread = may_be_misread});
      ++line.words.back().end;
      // Height and size hold for one character only; the next is full-sized again unless it has
      // its own braces.
      top = size = 10;
      x += 5;
    }
  }
  CorrectMisreadings(line);
  CJXQ_WideString corrected;
  for (const CJXQDFLR_IntRange word : line.words) {
    if (!corrected.empty()) corrected += ' ';
    for (int i = word.begin; i < word.end; ++i) corrected += line.characters[i].character;
  }
  return corrected.UTF8Encode();
}

TEST(Misreadings, AreSetRightByWhatStandsAround) {
  // Most rows pair a change with a near case that must stay. The comma in "第,页" is a 9 at {1},
  // with its centre at 0.2, and a comma at {8}, with its centre at 0.9. Characters outside the
  // brackets serve as evidence but are not corrected.
  const struct {
    std::u16string_view text;
    std::string_view corrected;
  } cases[] = {
      // Digits and letters
      {u"2[o]24", "2024"},
      {u"2o24", "2o24"},  // by a font
      {u"2[〇]4 二[〇]二", "204 二〇二"},
      {u"w[0]rd [0]nly d[9]t", "word only dgt"},
      {u"a[|]l 3[己]", "aIl 32"},
      {u"a[巳]b [ſ]", "aeb ("},
      {u"2[oo]3 a[00]b", "2003 aoob"},
      // Upper and lower case
      {u"C[o]MPANY h[O]me", "COMPANY home"},
      {u"END. [w]", "END. w"},
      {u"END! [w]e", "END! We"},
      // Marks
      {u"第{1}[,]页", "第9页"},
      {u"第{8}[,]页", "第,页"},
      {u"第{4}[_]页", "第一页"},
      {u"好{8}[o]", "好。"},
      {u"好[o]", "好o"},  // as large as a letter
      {u"don{1}[,]t 1{8}[’]5", "don’t 1,5"},
      // Dates, Thai, known words
      {u"年[王]月 年，[王]月", "年壬月 年，王月"},
      {u"ก[。]", "กํ"},
      {u"[陀文] [陀]文", "论文 陀文"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Corrected(c.text), c.corrected) << CJXQ_WideString(c.text).UTF8Encode();
  }
}

TEST(Misreadings, LongWordsTakeNoLongerThanShortOnes) {
  // Every letter here is doubtful, so no search finds a signal before the end of the word. Walking
  // there anew from each letter would take about 20 billion steps in each direction; FindSignals
  // takes 200,000. Only the result is compared, so a slow search would show as a test that hardly
  // ends.
  EXPECT_EQ(Corrected(u"[" + std::u16string(200'000, 'o') + u"]"), std::string(200'000, 'o'));
}

// Says that some codes were read from pictures.
struct ReadCodes final : UnicodeProvider {
  // Codes in the map give the mapped character and count as read by OCR. Other codes stand for
  // themselves and count as known.
  explicit ReadCodes(std::map<int, char16_t> read) : read(std::move(read)) {}
  std::optional<CJXQ_WideString> GetUnicode(const CJXQPDF_Font&, int code) override {
    return CJXQ_WideString(1, read.contains(code) ? read.at(code) : static_cast<char16_t>(code));
  }
  bool IsOcrApplied(const CJXQPDF_Font&, int code) override { return read.contains(code); }
  GlyphOrientation GetGlyphOrientation(const CJXQPDF_Font&) override { return GlyphOrientation::kUpright; }

  const std::map<int, char16_t> read;
};

TEST(Misreadings, MostOfTheVotesDecideWhatACodeMeans) {
  TestLine line;
  line.page().Text("2z4 4z5 azb", {.x = 20, .y = 100});
  CJXQDFLR_FontUtils& fonts = FontUtilsOf(line.page().context());
  fonts.unicode_provider = std::make_unique<ReadCodes>(std::map<int, char16_t>{{'z', u'o'}});
  // The line still shows the old text, because the check only votes. The code "z" gets two votes
  // for 0, from "2o4" and "4o5", and one for o, from "aob".
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_CheckerOrganizer::Process), "2o4 4o5 aob");
  EXPECT_TRUE(TraitsOf(*line) & kRecognizedText);
  EXPECT_TRUE(fonts.ApplyMajorityCharText());
  // The majority holds for the code everywhere, so even the o that was right between letters
  // becomes 0.
  EXPECT_EQ(TestLine::Describe(*line), "204 405 a0b");
}

TEST(Misreadings, SoundTextCastsNoVotes) {
  TestLine line;
  line.page().Text("2o1", {.x = 20, .y = 100});
  line.After(CJXQDFLR_TextRun_CheckerOrganizer::Process);
  EXPECT_FALSE(TraitsOf(*line) & kRecognizedText);
  // The o stands between digits, but no character may be misread, so Process returns before Report
  // and there is nothing to apply.
  EXPECT_FALSE(FontUtilsOf(line.page().context()).ApplyMajorityCharText());
}

// Reads every picture as one character.
struct OneCharacter final : CJXQDF_LineOCR_Module {
  bool Recognize(const CJXQ_DIBitmap&, std::span<Guess>) override { return true; }
  std::vector<Guess> Decode(std::span<const Guess>) override { return {{character, confidence}}; }
  std::optional<std::vector<CJXQDFLR_FloatRange>> GetCharSpans(std::span<const Guess> strips) override {
    return std::vector<CJXQDFLR_FloatRange>{{0, 4.0f * strips.size()}};
  }

  // Each case sets these two before the line is processed.
  char16_t character = u'☐';
  float confidence = 0.99f;
};

struct OneGlyph final : CJXQDF_OCRV2_Module {
  std::optional<GlyphReading> Recognize(const CJXQ_DIBitmap&) override { return reading; }

  // Left empty, it means that the second model has no reading to offer.
  std::optional<GlyphReading> reading;
};

TEST(ListStyle, DrawnBoxesGetACharacter) {
  // An empty text means that the bullet must stay as it was. The reading at 0.5 is below the least
  // confidence of 0.6; the one at 0.7 comes with a second reading of the same character. The last
  // case has the right reading but the wrong kind of contents, so FindBullet refuses it.
  const struct {
    const char* what;
    char16_t character;
    float confidence;
    std::optional<GlyphReading> glyph;
    ContentsKind kind;
    std::u16string_view text;
  } cases[] = {
      {"a box", u'☐', 0.99f, {}, ContentsKind::kContent, u"☐"},
      {"another letter", u'A', 0.99f, {}, ContentsKind::kContent, u""},
      {"an unsure reading", u'☐', 0.5f, {}, ContentsKind::kContent, u""},
      {"that is confirmed", u'☐', 0.7f, GlyphReading{u'☐', 0.9f}, ContentsKind::kContent, u"☐"},
      {"text", u'☐', 0.99f, {}, ContentsKind::kTextRun, u""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestLine line;
    line.page().Box({20, 28, 100, 108}, {.fill = std::nullopt, .stroke = 0});
    line.page().Text("Milk", {.x = 40, .y = 100});
    // The box and the word go into separate runs, as a bullet that is also the last child is not
    // considered.
    line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
    CJXQDFLR_StructureElement& bullet = *Children(*line)[0];
    bullet.GetContents().SetChildren({Content(bullet)[0]}, c.kind);
    OneCharacter lines;
    lines.character = c.character;
    lines.confidence = c.confidence;
    OneGlyph glyphs;
    glyphs.reading = c.glyph;
    const ModelModules models{.glyph_ocr = &glyphs, .line_ocr = &lines};
    // The options keep a pointer, so the models must live until Process has run.
    line.page().context().options.models = &models;
    line.After(CJXQDFLR_TextRun_ListStyleOrganizer::Process);
    EXPECT_EQ(bullet.Is(StructureType::kActualText), !c.text.empty());
    EXPECT_EQ(bullet.GetPartList().CollectEntryTexts(), c.text);
  }
}

TEST(ListStyle, ABoxIsNoIdeograph) {
  for (const std::u16string_view text : {u"口", u"口口"}) {
    TestLine line;
    line.page().Box({20, 28, 100, 108});
    line.page().Text("Milk", {.x = 40, .y = 100});
    line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
    CJXQDFLR_StructureElement& bullet = *Children(*line)[0];
    // As actual text, the bullet is no longer a span that the OCR step would take, so only the
    // swap of 口 can act on it. Two ideographs in one part are not the exact text looked for and
    // stay.
    bullet.SetType(StructureType::kActualText);
    bullet.GetPartList().Add({{20, 28, 100, 108}, {}, CJXQ_WideString(text)});
    OneCharacter lines;
    OneGlyph glyphs;
    // Both models are still needed, though neither is asked: without them Process returns before
    // the swap.
    const ModelModules models{.glyph_ocr = &glyphs, .line_ocr = &lines};
    line.page().context().options.models = &models;
    line.After(CJXQDFLR_TextRun_ListStyleOrganizer::Process);
    EXPECT_EQ(bullet.FindPartList()->CollectEntryTexts(), text == u"口" ? u"□" : text);
  }
}

}  // namespace
}  // namespace layout
