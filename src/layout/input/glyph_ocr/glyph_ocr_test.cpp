// Whole pages with models that read bars, and the pictures that the models are given.

#include <gmock/gmock.h>

#include <numbers>

#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/observer.h"
#include "layout/input/glyph_ocr/character_cells.h"
#include "layout/input/glyph_ocr/glyph_images.h"
#include "layout/input/glyph_ocr/glyph_recognition.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"
#include "layout/input/glyph_ocr/ocr_result_cache.h"
#include "layout/input/glyph_ocr/path_text.h"
#include "layout/job/page_context.h"
#include "testing/line_model.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using Options = CJXQDFLR_RecognizeOptions;

bool IsDark(Argb pixel) { return pdf::GrayOf(pixel) < 128; }

int InkInColumn(const CJXQ_DIBitmap& picture, int x) {
  int ink = 0;
  for (int y = 0; y < picture.height(); ++y) ink += IsDark(picture.GetPixel(x, y));
  return ink;
}

// Black between the columns of each pair.
CJXQ_DIBitmap Bars(int width, int height, std::initializer_list<CJXQDFLR_IntRange> bars = {}) {
  // The end of a pair is not included, and a bar runs over the full height: {1, 9} blackens 8
  // columns.
  CJXQ_DIBitmap picture;
  picture.Create(width, height, DIB_Argb32);
  picture.Clear(pdf::kOpaqueWhite);
  for (const auto bar : bars) picture.CompositeRect(bar.begin, 0, bar.Length(), height, pdf::kOpaqueBlack);
  return picture;
}

// One bar is "a", two are "b", three "c".
struct GlyphModel : CJXQDF_OCRV2_Module {
  std::optional<GlyphReading> Recognize(const CJXQ_DIBitmap& glyph) override {
    ++calls;
    EXPECT_LE(std::max(glyph.width(), glyph.height()), kLongestSide);
    if (answer) return answer;
    int bars = 0;
    // A bar begins at a column with ink whose left neighbour has none, so its width does not
    // matter.
    for (int x = 0; x < glyph.width(); ++x) bars += InkInColumn(glyph, x) && !InkInColumn(glyph, x - 1);
    return GlyphReading{static_cast<char16_t>(u'a' + bars - 1), 0.99f};
  }

  std::optional<GlyphReading> answer;
  int calls = 0;
};

// A tall bar is "T", a short one "n".
struct LineModel : test::LineModel {
  bool Recognize(const CJXQ_DIBitmap& line, std::span<Guess> strips) override {
    ++calls;
    EXPECT_EQ(line.height(), kHeight);
    EXPECT_LE(line.width(), kMaxWidth);
    for (size_t i = 0; i < strips.size(); ++i) {
      const int ink = InkInColumn(line, i * kStripWidth + kStripWidth / 2);
      // Short bars are half as high as tall ones. The limit lies between them and lets the 20 rows
      // of the span test pass as tall.
      if (ink > 0) strips[i] = {ink > 18 ? letters[0] : letters[1], confidence};
    }
    return true;
  }
  std::vector<Guess> Decode(std::span<const Guess> strips) override {
    std::vector<Guess> characters;
    const auto spans = GetCharSpans(strips);
    // Takes the strip in the middle of each span, at 4 pixels a strip: 8 to 20 covers strips 2 to
    // 4, and 12 / 8 + 8 / 4 = 3.5 picks strip 3.
    for (const CJXQDFLR_FloatRange span : *spans)
      characters.push_back(strips[span.Length() / 8 + span.lo / 4]);
    return characters;
  }

  std::u16string_view letters = u"Tn";
  float confidence = 0.9f;
  int calls = 0;
};

// Asks for a pause at each chance, so that a job has to resume from the state it kept.
struct AlwaysPause : IJXQDFLR_CallBack {
  bool NeedToPauseNow() override { return true; }
};

// A page that goes through the parsing step only.
struct ReadPage : TestPage, RecognitionObserver {
  explicit ReadPage(Edition edition = Edition::Full) : TestPage(400, 400, edition) {
    // The options hold a pointer to `models`, so a test that changes a member of it later still
    // reaches the job.
    options.models = &models;
    options.observer = this;
  }

  // Returning false stops the job here, so later steps cannot alter what was read.
  bool StepFinished(std::string_view, CJXQDFLR_RecognizeContext&) override { return false; }

  // Glyphs of one to three bars under the codes 1 to 3, which say nothing.
  void BarText(std::string_view codes) {
    const auto glyph = [&](const char* bars) {
      return pdf.AddStream("", "900 0 0 0 800 700 d1 " + std::string(bars) + " f");
    };
    AddFont("Bars",
            "<</Type/Font/Subtype/Type3/FontMatrix[.001 0 0 .001 0 0]/FontBBox[0 0 800 700]/FirstChar "
            "1/LastChar 3"
            "/Widths[900 900 900]/Encoding<</Differences[1/x1/x2/x3]>>/CharProcs<</x1 " +
                glyph("0 0 800 700 re") + "/x2 " + glyph("0 0 200 700 re 600 0 200 700 re") + "/x3 " +
                glyph("0 0 150 700 re 325 0 150 700 re 650 0 150 700 re") + ">>>>");
    // The codes are hexadecimal, two digits each: 03010203 shows the glyphs 3, 1, 2 and 3, which
    // GlyphModel reads as "cabc".
    Draw("BT /Bars 10 Tf 50 300 Td <" + std::string(codes) + "> Tj ET");
  }
  // Each is "TnT", 25 by 10.
  void BarImage(float x, float y) { Image({x, x + 25, y, y + 10}, {"#...#", "#.#.#"}); }
  void BarPath(int x, int y, const char* color = "0 g") {
    Draw("1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " cm " + color +
         " 0 0 5 10 re 10 0 5 5 re 20 0 5 10 re f");
  }

  // The texts of all elements, each followed by a bar.
  std::string Read(IJXQDFLR_CallBack* callback = nullptr) {
    job->Start(&page(), &options);
    while (job->Continue(callback) == kToBeContinued) continue;
    CJXQ_WideString all;
    for (const CJXQDFLR_ContentElement* element : elements()) {
      // Images and paths that were read carry their text in parts; an element without a part list
      // gives its own text.
      all += element->FindPartList() ? element->FindPartList()->CollectEntryTexts() : element->GetText();
      all += u'|';
    }
    return all.UTF8Encode();
  }
  ElementList elements() const { return GetContentElementsDeep(*job->GetResult()); }

  GlyphModel glyph_model;
  LineModel line_model;
  ModelModules models{.glyph_ocr = &glyph_model, .line_ocr = &line_model};
  // Declared last and so destroyed first, while the models that the job uses still exist.
  std::unique_ptr<IJXQDFLR_Context> job = CreatePageContext();
};

TEST(PageOcr, GlyphsImagesAndPathsGetTheirTextWithAndWithoutPauses) {
  ReadPage page;
  page.BarText("03010203");
  page.BarImage(50, 200);
  page.BarPath(50, 150, "1 0 0 rg");
  page.BarPath(100, 150, "0.85 g");  // too pale to be read as it is
  AlwaysPause pause;
  EXPECT_EQ(page.Read(&pause), "cabc|TnT|TnT|TnT|");
  EXPECT_EQ(page.Read(), "cabc|TnT|TnT|TnT|");
  // Each of the two readings asks once for the image and once for both paths.
  EXPECT_EQ(page.line_model.calls, 2 * 2);  // the paths go together

  for (const auto& [index, y, color] : {std::tuple{1, 200, 0xFF000000}, {2, 150, 0xFFFF0000}}) {
    // Part 1 is the "n", whose bar runs from 50 + 10 to 50 + 15. Its box takes the height of the
    // whole line, though the bar is only half as high.
    const CJXQDFLR_ElementPart middle = page.elements()[index]->FindPartList()->parts().at(1);
    EXPECT_NEAR(middle.box.left, 60, 1);
    EXPECT_NEAR(middle.box.right, 65, 1);
    EXPECT_NEAR(middle.box.bottom, y, 1);
    EXPECT_NEAR(middle.box.top, y + 10, 1);
    EXPECT_EQ(middle.color, color);
  }
}

TEST(PageOcr, SwitchesDecideWhatIsRead) {
  struct Case {
    const char* what;
    void (*set)(ReadPage&);
    bool reads_glyphs;
    const char* others;
  };
  // The last member is the expected text of the image and the path. A confidence of 0.84 is too
  // low where the usual 0.9 passes. "InI" is accepted in the image but not in the path, as
  // ReadImage asks for a lenient check of plausibility.
  const Case cases[] = {
      {"no models", [](ReadPage& p) { p.options.models = nullptr; }, false, "||"},
      {"no glyph model", [](ReadPage& p) { p.models.glyph_ocr = nullptr; }, false, "||"},
      {"no line model", [](ReadPage& p) { p.models.line_ocr = nullptr; }, true, "||"},
      {"lite", [](ReadPage& p) { p.options.version = Edition::Lite; }, false, "||"},
      {"every glyph", [](ReadPage& p) { p.options.glyph_text = GlyphTextSource::kGlyphOcr; }, true,
       "TnT|TnT|"},
      {"no glyphs", [](ReadPage& p) { p.options.glyph_text = GlyphTextSource::kNone; }, false, "TnT|TnT|"},
      {"no lines", [](ReadPage& p) { p.options.line_ocr = Options::kLineOcrOff; }, true, "||"},
      {"no images", [](ReadPage& p) { p.options.line_ocr = Options::kLineOcrOffForImages; }, true, "|TnT|"},
      {"no paths", [](ReadPage& p) { p.options.line_ocr = Options::kLineOcrOffForPaths; }, true, "TnT||"},
      {"unsure", [](ReadPage& p) { p.line_model.confidence = 0.84f; }, true, "||"},
      {"only plain shapes", [](ReadPage& p) { p.line_model.letters = u"Io"; }, true, "||"},
      {"some plain shapes", [](ReadPage& p) { p.line_model.letters = u"In"; }, true, "InI||"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    ReadPage page;
    page.BarText("0201");
    page.BarImage(50, 200);
    page.BarPath(50, 150);
    c.set(page);
    const std::string text = page.Read();
    EXPECT_EQ(text.starts_with("ba|"), c.reads_glyphs);
    EXPECT_EQ(text.substr(text.find('|') + 1), c.others);
  }
}

TEST(PageOcr, SurroundingsTellWhatIsText) {
  struct Case {
    const char* what;
    void (*draw)(ReadPage&);
    const char* text;
  };
  // The page is 400 high and the image 10, so the margin is 27.5. At 364 the image ends 26 below
  // the top and is refused; at 362 it ends 28 below and is read.
  const Case cases[] = {
      {"image in the top margin", [](ReadPage& p) { p.BarImage(50, 364); }, "|"},
      {"image below it", [](ReadPage& p) { p.BarImage(50, 362); }, "TnT|"},
      {"image of one colour",
       [](ReadPage& p) {
         p.Image({50, 75, 200, 210});
       },
       "|"},
      {"image over its text", [](ReadPage& p) { p.Text("x", {.x = 55, .y = 202}), p.BarImage(50, 200); },
       "x||"},
      {"image painted over",
       [](ReadPage& p) {
         // The box is painted later and covers the whole image, so the look at later neighbours
         // refuses it.
         p.BarImage(50, 200), p.Box({40, 90, 190, 220});
       },
       "||"},
      {"a frame",
       [](ReadPage& p) {
         p.Box({50, 75, 200, 210}, {.fill = {}, .stroke = 0});
       },
       "|"},
      {"paths over each other",
       [](ReadPage& p) { p.Path("50 150 9 20 re 70 150 9 9 re"), p.Path("50 146 9 20 re 70 146 9 9 re"); },
       "||"},
      {"one path twice", [](ReadPage& p) { p.BarPath(50, 150), p.BarPath(50, 150); }, "TnT|TnT|"},
      {"unsure, but under invisible text",
       [](ReadPage& p) {
         // At 0.7 a path is refused by itself. The invisible "x" lies over the first path only, so
         // that one is accepted and the second is not.
         p.line_model.confidence = 0.7f;
         p.BarPath(50, 150);
         p.BarPath(150, 150);
         p.Text("x", {.x = 55, .y = 152, .opacity = 0});
       },
       "TnT||x|"},
  };
  for (const Case& c : cases) {
    ReadPage page;
    page.options.glyph_text = GlyphTextSource::kNone;
    c.draw(page);
    EXPECT_EQ(page.Read(), c.text) << c.what;
    // Where no "T" is expected, the line model must not even have been asked: the refusal has to
    // come from the surroundings, not from an unsure reading.
    if (std::string_view(c.text).find('T') == std::string_view::npos) {
      EXPECT_EQ(page.line_model.calls, 0) << c.what;
    }
  }
}

TEST(PageOcr, CrowdedPagesAreLeftAloneAndLongOnesResume) {
  struct Case {
    int images, glyph_paths, boxes, read;
  };
  // 500 images are read, and one more stops them all. For paths the boxes matter too: 84 readable
  // ones among 214 are read, 85 among 215 are not, while 400 without boxes are.
  const Case cases[] = {
      {500, 0, 0, 500}, {501, 0, 0, 0}, {0, 84, 130, 84}, {0, 85, 130, 0}, {0, 400, 0, 400}};
  for (const Case& c : cases) {
    ReadPage page;
    // Columns are 30 apart for images 25 wide. After 260 images the places repeat, but the copy
    // comes far outside the ten neighbours that IsTextImageCandidate looks at, so it does not hide
    // the first.
    for (int i = 0; i < c.images; ++i) page.BarImage(i % 13 * 30, 50 + i / 13 % 20 * 15);
    for (int i = 0; i < c.glyph_paths; ++i) page.BarPath(i % 13 * 30, i / 13 * 12);
    for (int i = 0; i < c.boxes; ++i) page.Box({10, 20, 380, 390});
    AlwaysPause pause;
    // Each line that is read has one "n", so counting them counts the lines.
    EXPECT_EQ(std::ranges::count(page.Read(&pause), 'n'), c.read) << c.images << " " << c.glyph_paths;
  }
}

TEST(PageOcr, ACacheSavesReadingGlyphsAgain) {
  ReadPage page;
  page.BarText("010203");
  page.options.glyph_text = GlyphTextSource::kGlyphOcr;
  // With room for three glyphs the second reading finds them all. With room for two, each glyph
  // has been pushed out by the time it returns, so all three are read twice.
  for (const auto& [room, calls] : {std::pair{3, 3}, {2, 6}}) {
    CJXQDFLR_OcrResultCache cache(1, room);
    page.models.glyph_readings = &cache;
    page.glyph_model.calls = 0;
    EXPECT_EQ(page.Read() + page.Read(), "abc|abc|");
    EXPECT_EQ(page.glyph_model.calls, calls);
  }
}

TEST(GlyphImages, LieAsTheyArePosed) {
  struct Case {
    const char* what;
    const char* text_matrix;
    GlyphPose pose;
    const char* corner;  // where the strokes of the "L" meet
  };
  // A quarter turn on the page counts as no mirror and leaves the "L" upright. A half turn keeps
  // both mirrors, which turns the picture.
  const Case cases[] = {
      {"plain", "1 0 0 1", {}, "lower left"},
      {"sideways on the page", "0 1 -1 0", {}, "lower left"},
      {"a mirror that the font was not made for", "1 0 0 -1", {}, "lower left"},
      {"upside down on the page", "-1 0 0 -1", {}, "upper right"},
      {"mirrored in x", "1 0 0 1", {.mirror_x = true}, "lower right"},
      {"mirrored in y", "1 0 0 1", {.mirror_y = true}, "upper left"},
      {"turned clockwise", "1 0 0 1", {.radians = -std::numbers::pi_v<float> / 2}, "upper left"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page;
    page.AddFont("H", "<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>");
    // White text must still come out black on white. The six letters are enough for
    // GetInitialScale to do without the font's box. The blank is registered too, so its refusal
    // below comes from its missing area.
    page.Draw("1 g BT /H 9 Tf " + std::string(c.text_matrix) + " 90 90 Tm (Labc de) Tj ET");
    const CJXQDFLR_TextElement& text = page.TextElement(0);
    auto& images = GetOrCreateMissingUnicodeDataHolder(page.context());
    images.RegisterGlyphs(text.GetTextObject(), text.GetMatrix());
    EXPECT_FALSE(images.RenderGlyph(*text.GetFont(), ' ', c.pose));

    const CJXQ_DIBitmap picture = images.RenderGlyph(*text.GetFont(), 'L', c.pose).value();
    CJXQDFLR_Rect ink;
    float count = 0, sum_x = 0, sum_y = 0;
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) {
        if (!IsDark(picture.GetPixel(x, y))) continue;
        ink.AddPoint(x, y);
        ++count, sum_x += x, sum_y += y;
      }
    }
    // The "L" is drawn 24 pixels long, and from the first to the last pixel index that makes 23.
    EXPECT_NEAR(ink.LongSide(), 23, 1);
    // Rows count downwards, so a mean row beyond the centre means that the ink is heavier below.
    // The corner where the strokes meet pulls the mean towards itself and so tells how the "L"
    // lies.
    EXPECT_EQ(std::string(sum_y / count > ink.Center().y ? "lower" : "upper") +
                  (sum_x / count < ink.Center().x ? " left" : " right"),
              c.corner);
  }
}

TEST(SingleGlyph, SecondOpinion) {
  using enum GlyphOrientation;
  struct Case {
    const char* what;
    char16_t line;
    float line_confidence;
    GlyphReading glyph;
    std::optional<std::pair<char16_t, float>> result;
  };
  // A line confidence of 0.95 is not above the limit and is still checked. In "confirmed", 0.9 is
  // not more than 0.8 + 0.2, so the letter stays and only its confidence rises; in "bettered", 0.9
  // exceeds 0.5 + 0.2 and the full-width letter takes over. Ambiguous shapes leave the confidence
  // at 0.8. "A" at 0.86 passes the 0.85 for letters, "7" at 0.9 misses the 0.95 for digits.
  const Case cases[] = {
      {"needs no check", u'a', 0.96f, {u'k', 0.99f}, {{u'a', 0.96f}}},
      {"contradicted", u'a', 0.95f, {u'k', 0.99f}, {}},
      {"confirmed", u'a', 0.8f, {u'ａ', 0.9f}, {{u'a', 0.9f}}},
      {"bettered", u'a', 0.5f, {u'ａ', 0.9f}, {{u'ａ', 0.9f}}},
      {"confirmed by an ambiguous one", u'X', 0.8f, {u'X', 0.9f}, {{u'X', 0.8f}}},
      {"surely turned", u'a', 0.8f, {u'a', 0.9f, kHalfTurn, 0.86f}, {}},
      {"turned, but it may look so", u'N', 0.8f, {u'N', 0.9f, kHalfTurn, 0.86f}, {{u'N', 0.8f}}},
      {"a letter fills a gap", 0xFFFF, 0.1f, {u'A', 0.86f}, {{u'A', 0.86f}}},
      {"a digit must be surer", 0xFFFF, 0.1f, {u'7', 0.9f}, {}},
  };
  for (const Case& c : cases) {
    GlyphModel model;
    model.answer = c.glyph;
    LineReading reading{CJXQ_WideString(std::u16string(1, c.line)), {c.line_confidence}};
    const bool accepted = AcceptSingleGlyphOcr(Bars(64, 48), reading, model);
    EXPECT_EQ(accepted ? std::optional(std::pair(reading.text[0], reading.confidences[0])) : std::nullopt,
              c.result)
        << c.what;
  }
  GlyphModel model;
  // 39 / 10 is 3 in whole numbers and passes; 40 / 10 is 4 and does not.
  EXPECT_TRUE(RecognizeGlyphBitmap(Bars(10, 39), model));
  EXPECT_FALSE(RecognizeGlyphBitmap(Bars(10, 40), model));
  // Only column 34 is black, next to the last one. It counts with 13 dark pixels but not with 12.
  EXPECT_TRUE(GlyphBitmapTouchesBorder(Bars(36, 13, {{34, 35}})));
  EXPECT_FALSE(GlyphBitmapTouchesBorder(Bars(36, 12, {{34, 35}})));
}

TEST(LineOcr, SpansCountFromTheStartOfTheWholeLine) {
  LineModel model;
  // The line is wider than the model takes at once, so it is read in slices whose positions must
  // be shifted back. All edges are multiples of 4, so whole strips give them exactly.
  const LineReading reading =
      RecognizeTextLineWithBoxes(Bars(4496, 20, {{8, 20}, {2100, 2120}, {4400, 4412}}), model).value();
  EXPECT_EQ(reading.text, u"TTT");
  EXPECT_EQ(reading.spans, (std::vector<CJXQDFLR_FloatRange>{{8, 20}, {2100, 2120}, {4400, 4412}}));

  EXPECT_FALSE(RecognizeTextLine(Bars(4496, 20, {{8, 20}}), model));  // an empty slice
  EXPECT_FALSE(RecognizeTextLine(Bars(40, 33, {{8, 20}}), model));
  EXPECT_EQ(CountNextBatch(std::vector{100, 100, 100, 100, 100}), 4u);
  EXPECT_EQ(CountNextBatch(std::vector{2100, 10}), 1u);
}

TEST(CharacterCells, FollowTheInk) {
  using Cells = std::vector<CJXQDFLR_IntRange>;
  struct Case {
    const char* what;
    CJXQ_DIBitmap picture;
    std::vector<CJXQDFLR_FloatRange> expected;
    std::optional<Cells> cells;
  };
  // The spans after each picture tell where characters are expected. Two strokes near the same
  // place share a cell. Ink from 1 to 29 is cut at 12, midway between the places, while a run of 9
  // columns for two characters is cut at 4. A single column cannot serve two characters and gives
  // no cells at all.
  const Case cases[] = {
      {"apart", Bars(30, 2, {{1, 9}, {14, 29}}), {{4, 8}, {16, 20}}, Cells{{1, 9}, {14, 29}}},
      {"of two strokes",
       Bars(30, 2, {{1, 3}, {6, 9}, {16, 20}}),
       {{4, 8}, {16, 20}},
       Cells{{1, 9}, {16, 20}}},
      {"touching", Bars(30, 2, {{1, 29}}), {{4, 8}, {16, 20}}, Cells{{1, 12}, {12, 29}}},
      {"too few", Bars(30, 2, {{0, 9}}), {{2, 6}, {16, 20}}, Cells{{0, 4}, {4, 9}}},
      {"too little ink", Bars(30, 2, {{3, 4}}), {{2, 6}, {16, 20}}, {}},
      {"no ink", Bars(30, 2), {{2, 6}}, {}},
  };
  for (const Case& c : cases) EXPECT_EQ(AssignInkColumnsToCells(c.picture, c.expected), c.cells) << c.what;
}

}  // namespace
}  // namespace layout
