// Whom to believe: the font, or a model that answers from a list.

#include "layout/input/glyph_ocr/auto_ocr.h"

#include <gmock/gmock.h>

#include <functional>

#include "layout/elements/lookalike_characters.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/model_modules.h"
#include "layout/input/glyph_ocr/ocr_votes.h"
#include "layout/input/text_similarity.h"
#include "pdf/page/text_object.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using Reader = std::function<std::optional<GlyphReading>(int code, const GlyphPose&)>;

// Passes each request to `read` and leaves the font out, so a test decides what the model answers
// for a code and a pose. Lookalikes still go through the real `CharsMatchFolded`, so the expected
// texts below depend on its table.
struct ListedGlyphs : GlyphImager {
  explicit ListedGlyphs(Reader read) : read(std::move(read)) {}
  std::optional<GlyphReading> Recognize(const CJXQPDF_Font&, int code, const GlyphPose& pose) override {
    return read(code, pose);
  }
  bool LookAlike(char16_t a, char16_t b) const override { return CharsMatchFolded(a, b); }

  Reader read;
};

// The codes from "a" on, of which the font says one thing and the model another.
struct DisputedText {
  // Glyph i gets the code 'a' + i, a ToUnicode entry for `said[i]` and a place in the drawn
  // string. For u"AB" the codes are "ab", mapped to 0041 and 0042. A test can thus tell apart what
  // the font says, what the model reads and the bare code. Each entry holds one UTF-16 unit.
  DisputedText(std::u16string_view said, Reader read, const std::string& font_name = "Helvetica") {
    std::string codes, map;
    for (const char16_t unit : said) {
      codes += static_cast<char>('a' + codes.size());
      map += CJXQ_ByteString::Format("1 beginbfchar <%02x> <%04x> endbfchar ", codes.back(), unit);
    }
    page.AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/" + font_name + "/ToUnicode " +
                          page.pdf.AddStream("", map) + ">>");
    page.Draw("BT /F 9 Tf 20 20 Td (" + codes + ") Tj ET");
    const CJXQPDF_TextObject* object = page.Link(0).GetPageObject()->AsText();
    const CJXQPDF_Font& font = *object->GetFont();

    CJXQDFLR_FontUtils& fonts = FontUtilsOf(page.context());
    // The imager has to be in place before the steps below ask for readings. They run in order:
    // collect the candidates, decide the page, hand that decision on, decide the font, and only
    // then fetch the texts, which depend on it.
    fonts.glyph_imager = std::make_unique<ListedGlyphs>(std::move(read));
    CJXQDFLR_AutoOCR& ocr = GetOrCreateAutoOCR(fonts);
    ocr.CollectFontCandidates({&object, 1}, font);
    ocr.ApplyPageDecision(ocr.DecidePage());
    ocr.DecideFont(font);
    for (const char code : codes) text += fonts.GetCodeText(&font, code);
    orientation = ocr.GetGlyphOrientation(font);
  }

  test::TestPage page;
  CJXQ_WideString text;
  GlyphOrientation orientation;
};

// Answers alike in every pose. The lambda copies the view and not its characters, so `text` must
// outlive it, as the literals here do. An empty text means a model without answers, and is caught
// before `at` would throw.
Reader Reads(std::u16string_view text, float confidence) {
  return [=](int code, const GlyphPose&) -> std::optional<GlyphReading> {
    if (text.empty()) return std::nullopt;
    return GlyphReading{text.at(code - 'a'), confidence};
  };
}

// Each case runs from what the font says and what the model reads to the text that comes out, with
// one confidence for all its glyphs. The twelve-glyph cases give the vote a sample: in the first,
// eleven of twelve readings agree with the font, so T stays although it was read as k at 0.99.
TEST(AutoOcr, WeighsTheFontAgainstTheModel) {
  struct Case {
    const char* what;
    std::u16string_view said, read;
    float confidence;
    std::u16string_view text;
  };
  // Several cases sit on a threshold of auto_ocr_text.cpp: 0.5 and 0.49 for a space, 0.3 for a
  // private character, 0.9 and 0.89 for a glyph judged singly, 0.55 against an ideograph, 0.75 for
  // the query. Change the numbers there and here together. In "the codes were right" the fifth
  // glyph was read as x, yet its code gives e.
  const Case cases[] = {
      {"a sound font outlasts a misreading", u"ABDEFGHLNQRT", u"ABDEFGHLNQRk", 0.99f, u"ABDEFGHLNQRT"},
      {"a scrambled font loses, but keeps a lookalike", u"ABDEFGHLNQRO", u"kmprstuvwxy0", 0.99f,
       u"kmprstuvwxyO"},
      {"but not to an unsure model", u"ABDEFGHLNQRT", u"kmprstuvwxyz", 0.5f, u"ABDEFGHLNQRT"},
      {"nor to one without answers", u"ABDEFGHLNQRT", u"", 0, u"ABDEFGHLNQRT"},
      {"nor in a script that it cannot read", u"бгджлфцшщэюя", u"kmprstuvwxyz", 0.99f, u"бгджлфцшщэюя"},
      {"nor on symbols", u"ABDEFGHLNQR★", u"kmprstuvwxyz", 0.99f, u"kmprstuvwxy★"},
      {"the codes were right", u"KMPRSTUVWXYZ", u"abcdxfghijkl", 0.99f, u"abcdefghijkl"},
      {"ink is no space", u"ABDEFGHLNQR ", u"ABDEFGHLNQRk", 0.5f, u"ABDEFGHLNQRk"},
      {"even if unreadable", u"ABDEFGHLNQR ", u"ABDEFGHLNQRk", 0.49f, u"ABDEFGHLNQR\xFFFE"},
      {"private characters give way", u"ABDEFGHLNQR\uE001", u"ABDEFGHLNQRk", 0.3f, u"ABDEFGHLNQRk"},
      {"two glyphs with one text", u"ABDEFGHLNQRR", u"ABDEFGHLNQRk", 0.95f, u"ABDEFGHLNQRk"},
      {"few glyphs are judged singly", u"AB", u"Ak", 0.9f, u"Ak"},
      {"and then need a sure reading", u"AB", u"Ak", 0.89f, u"AB"},
      {"less so against an ideograph", u"人大", u"k入", 0.55f, u"k大"},
      {"a known misreading", u"CB", u"留留", 0.98f, u"C留"},
      {"a query taken for a digit", u"23", u"??", 0.75f, u"?3"},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(DisputedText(c.said, Reads(c.read, c.confidence)).text.UTF8Encode(),
              CJXQ_WideString(c.text).UTF8Encode())
        << c.what;
  }
}

// The prefix "My" shows that the known name may be just a part of the font's name. The first font
// takes readings even at 0.2 and turns one arrow into another; the second gives U+FFFE for both
// glyphs even at 0.99.
TEST(AutoOcr, DingbatFontsAreKnownByName) {
  EXPECT_EQ(DisputedText(u"AB", Reads(u"→k", 0.2f), "MyWingdings").text, u"⇨k");
  EXPECT_EQ(DisputedText(u"AB", Reads(u"→k", 0.99f), "MyWebdings").text, u"\xFFFE\xFFFE");
}

TEST(AutoOcr, ReadsAMirroredFontInAMirror) {
  for (const bool mirror_helps : {true, false}) {
    // Upright, each glyph reads as z at 0.5 with a hint that it is mirrored. In the mirror the
    // reading has 0.95 or 0.4, one above and one below that 0.5. With 0.4 the hint alone must
    // change neither the orientation nor the text.
    const DisputedText sample(u"ABDE", [&](int code, const GlyphPose& pose) -> GlyphReading {
      if (pose.mirror_x)
        return {u"kmrt"[code - 'a'], mirror_helps ? 0.95f : 0.4f, GlyphOrientation::kUpright, 0.9f};
      return {u'z', 0.5f, GlyphOrientation::kMirroredX, 0.7f};
    });
    EXPECT_EQ(sample.orientation, mirror_helps ? GlyphOrientation::kMirroredX : GlyphOrientation::kUpright);
    EXPECT_EQ(sample.text, mirror_helps ? u"kmrt" : u"ABDE");
  }
}

TEST(OcrVotes, NeedEnoughAgreement) {
  using enum TextSource;
  struct Case {
    std::string_view agrees;  // for each glyph: with the font, the alternative, or neither
    float confidence;
    bool plausible;
    TextSource source;
  };
  // Neighbouring cases differ in one respect to pin down a limit. At 0.95, three of six agreeing
  // are enough for the font and two are not; with implausible boxes three no longer are. Of ten at
  // 0.9 it takes six, and of ten implausible ones at 0.7 it takes eight. Without any agreement,
  // 0.76 goes to the model and 0.74 to the font.
  const Case cases[] = {
      {"ffff", 0.99f, true, kUndecided},     {"fff---", 0.95f, true, kFont},
      {"ff----", 0.95f, true, kOcr},         {"fff---", 0.95f, false, kOcr},
      {"aaa---", 0.76f, true, kAlternative}, {"------", 0.76f, true, kOcr},
      {"------", 0.74f, true, kFont},        {"ffffff----", 0.9f, true, kFont},
      {"fffff-----", 0.9f, true, kOcr},      {"ffffffff--", 0.7f, false, kFont},
      {"fffffff---", 0.7f, false, kOcr},     {"aaaaaaaaaa", 0.9f, true, kAlternative},
  };
  for (const Case& c : cases) {
    // `sample` holds pointers to these. A deque leaves its elements where they are when it grows
    // at the end; a vector could move them and leave the pointers dangling.
    std::deque<CJXQDFLR_OcrCandidate> candidates;
    CandidateList sample;
    for (const char agrees : c.agrees) {
      // The reading is the letter from `agrees` itself: 'f' equals the font's text, 'a' the
      // alternative, and '-' neither.
      sample.push_back(&candidates.emplace_back(
          CJXQDFLR_OcrCandidate{.font_text = u"f", .alternative = u"a", .box_is_plausible = c.plausible}));
      sample.back()->SetReading(GlyphReading{static_cast<char16_t>(agrees), c.confidence});
    }
    EXPECT_EQ(VoteOnSample(sample), c.source) << c.agrees << " " << c.confidence << " " << c.plausible;
  }
}

TEST(Lookalikes, MatchWithinTwoSteps) {
  const std::tuple<char16_t, char16_t, bool> cases[] = {
      {u'ａ', u'a', true}, {u'\u3000', u' ', true}, {u'0', u'o', true},   {u'o', u'0', true},
      {u'Ο', u'0', true},  {u'士', u'土', true},    {u'⼈', u'人', true}, {u'ǎ', u'&', false},
      {u'a', u'b', false}, {u'A', u'a', false},
  };
  for (const auto& [a, b, match] : cases) {
    // The cast prints the code as a number, since a stream takes no char16_t.
    EXPECT_EQ(CharsMatchFolded(a, b), match) << int{a};
    EXPECT_EQ(FirstCharsMatchFolded({&a, 1}, {&b, 1}), match) << int{a};
  }
  EXPECT_FALSE(FirstCharsMatchFolded(u"", u"a"));
}

TEST(TextSimilarity, AsksAboutTheClausesThatMeetAndNotAboutLatin) {
  struct Model : CJXQDF_ReadingOrderModel_Module {
    std::optional<float> Similarity(std::u16string_view, std::u16string_view) override { return 0.5f; }
    // Only this one pair of clauses is said to follow. The first expectation thus holds only if
    // the long texts were trimmed to exactly these ends.
    std::optional<ModelVerdict> PairScore(std::u16string_view first, std::u16string_view second) override {
      return ModelVerdict{first == u"丙丁，戊" && second == u"子，丑" ? kFollows : 0, 0.75f};
    }
  } model;
  EXPECT_EQ(TextSimilarityByModelTrimmed(u"甲，乙，丙丁，戊", u"子，丑，寅", &model), 0.75f);
  // A verdict other than `kFollows` counts the other way round: 0.75 sure of it leaves 1 - 0.75 =
  // 0.25.
  EXPECT_EQ(TextSimilarityByModelTrimmed(u"甲", u"子", &model), 0.25f);
  EXPECT_EQ(TextSimilarityByModel(u"甲乙a", u"子", &model), 0.5f);
  // One Latin letter among three characters still gets an answer, one among two does not.
  EXPECT_EQ(TextSimilarityByModel(u"甲a", u"子", &model), std::nullopt);
  // Equal texts give 1 although they are Latin, but without a model there is no answer even for
  // them.
  EXPECT_EQ(TextSimilarityByModel(u"same", u"same", &model), 1);
  EXPECT_EQ(TextSimilarityByModel(u"same", u"same", nullptr), std::nullopt);
}

}  // namespace
}  // namespace layout
