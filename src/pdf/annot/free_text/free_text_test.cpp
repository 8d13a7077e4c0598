/*
 * Checks where a callout's line and box go, and what text is shown for a free text that has no
 * appearance of its own. The callout tests call the geometry functions directly with plain
 * numbers. The text tests build a one-page document in memory, let the standard appearances fill
 * the gap, and compare each text object's place, colour and content as one string.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/utf8.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/annot/free_text/callout.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

TEST(Callout, LineLeavesTheSideThatTheTipLiesOn) {
  // Rectangles are given as left, right, bottom, top, so the middle of this box is (150, 60). A
  // tip beyond a corner, such as (250, 10), takes the right side rather than the bottom. A tip
  // inside the box goes by the half it lies in, and the exact middle counts as left. The knee
  // stands 10 out from the side.
  const CJXQ_FloatRect box{100, 200, 50, 70};
  const struct {
    CJXQ_PointF tip, attach, knee;
  } cases[] = {
      {{160, 60}, {200, 60}, {210, 60}}, {{150, 60}, {100, 60}, {90, 60}},  {{20, 10}, {100, 60}, {90, 60}},
      {{120, 10}, {150, 50}, {150, 40}}, {{250, 10}, {200, 60}, {210, 60}}, {{200, 90}, {150, 70}, {150, 80}},
      {{250, 90}, {200, 60}, {210, 60}}, {{20, 60}, {100, 60}, {90, 60}},
  };
  for (const auto& c : cases) {
    const auto [attach, knee] = pdf::ComputeCalloutKnee(box, c.tip, 10);
    EXPECT_EQ(attach, c.attach) << c.tip.x << " " << c.tip.y;
    EXPECT_EQ(knee, c.knee) << c.tip.x << " " << c.tip.y;
  }
}

TEST(Callout, ANewBoxComesBackOntoThePageAndClearOfTheTip) {
  const CJXQ_FloatRect page{0, 300, 0, 400};
  // The tip is close to the lower right corner, so moving a box back onto the page could push it
  // over the tip. That is why the tip is tested again after the fit.
  const CJXQ_PointF tip{290, 5};
  for (int turns = 0; turns < 4; ++turns) {
    SCOPED_TRACE(turns);
    CJXQ_FloatRect box = pdf::MakeDefaultCalloutBox(pdf::OffsetCalloutAnchor(tip, turns), turns);
    EXPECT_FALSE(box.ContainsPoint(tip.x, tip.y));
    pdf::FitBoxIntoPage(page, tip, box);
    EXPECT_TRUE(page.ContainsRect(box));
    EXPECT_FALSE(box.ContainsPoint(tip.x, tip.y));
  }
  CJXQ_FloatRect endless{-1e30f, 1e30f, 0, 10};
  EXPECT_TRUE(pdf::FitBoxIntoPage(page, tip, endless));
}

// What a page shows of a free text that has no appearance, as "x y colour text" of each text object.
std::vector<std::string> ShownTexts(const std::string& entries) {
  test::PdfBuilder pdf;
  // The entries go into the dictionary as they are, so they must be valid PDF syntax. The zero
  // border replaces the default width of 1, which would shift the expected positions.
  pdf.AddPage("", "/Annots[<</Subtype/FreeText/Rect[100 100 200 160]/Border[0 0 0]" + entries + ">>]");
  const test::TestDocument document(pdf.Build());
  CJXQPDF_Page page;
  page.Load(document.get(), document->GetPage(0));
  CJXQPDF_AnnotList list(page);
  pdf::StandardAppearances().ShowMissingAppearances(list);
  const auto form = AnnotGetAppearanceForm(*list.GetAnnots()[0], page);
  std::vector<std::string> lines;
  for (const auto& object : form->GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text) continue;
    char place[64];
    // Positions are rounded to whole units, so small differences in font metrics do not break the
    // comparison.
    std::snprintf(place, sizeof place, "%.0f %.0f %06x ", text->GetPosition().x, text->GetPosition().y,
                  text->color_state->fill_color.GetRGB()->AsRgbWord());
    lines.push_back(place + std::string(WideStringToUtf8(text->GetUnicodeText())));
  }
  return lines;
}

TEST(FreeText, ShowsItsContentsWithoutAStoredAppearance) {
  using Texts = std::vector<std::string>;
  const std::string red = "/DA(/Helv 10 Tf 1 0 0 rg)";
  EXPECT_EQ(ShownTexts(red + "/Contents(One\rtwo)"), (Texts{"100 151 ff0000 One", "100 139 ff0000 two"}));
  // Turned, it runs up along its left side.
  EXPECT_EQ(ShownTexts(red + "/Contents(One)/Rotate 90"), Texts{"109 100 ff0000 One"});
  EXPECT_EQ(ShownTexts(red + "/BS<</W 100000000>>/Contents(One)").size(), 1) << "no room within the border";
  // The left edge of 100 plus a border of 5 gives the 105 that each line starts with.
  EXPECT_THAT(ShownTexts(red + "/BS<</W 5>>/Contents(1\r2\r3\r4\r5)"),
              testing::Each(testing::StartsWith("105 ")))
      << "a border hides what is below it";

  const std::string rich =
      "/RC(<body style=\"font-size:10pt;color:#00FF00\"><p>One <span "
      "style=\"color:#0000FF\">two</span></p></body>)";
  // The rich text wins over the red of "DA": the first run inherits green from the body, the
  // second has its own blue. The space after "One" must survive parsing.
  EXPECT_EQ(ShownTexts(red + rich), (Texts{"100 151 00ff00 One ", "122 151 0000ff two"}));
  // Somebody has changed only the plain text.
  EXPECT_EQ(ShownTexts(red + rich + "/Contents(Three)"), Texts{"100 151 ff0000 Three"});
}

}  // namespace
