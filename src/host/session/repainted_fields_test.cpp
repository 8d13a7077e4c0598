/*
 * Checks that a window showing a form is repainted wherever its look changes. The tests build a
 * PDF whose single field stands in two places, so a change made in one must also show in the
 * other. Hand sends mouse and keyboard events to the page and asks the RepaintedWindow after each
 * one for stale parts, where an empty text means none. The last test changes a widget's dictionary
 * instead of sending events.
 */
#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "host/session/scripted_host.h"
#include "testing/pdf_builder.h"
#include "testing/repainted_window.h"
#include "testing/test_document.h"

namespace {

// Measured against the upper place, [20 140 120 160]: kOnArrow is 5 from its right edge, kOnItem
// is 10 below its lower edge, where an open list shows, and kBesideFields is to the right of both
// places.
constexpr CJXQ_PointF kOnText{40, 150}, kOnArrow{115, 150}, kOnItem{40, 130}, kBesideFields{190, 190};

// A coloured field that stands in two places, each 20 high and 100 wide, the upper one at [20 140]. With ink,
// the page has printed something below its end.
std::string FieldInTwoPlaces(const std::string& entries, bool has_ink) {
  test::PdfBuilder pdf;
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  // The widgets name their parent before it is added. Exactly two objects, the widgets, must be
  // added between this line and the field, or the reference points elsewhere.
  const std::string field = pdf.NextReference(2);
  std::string places;
  for (const char* const rect : {"[20 140 120 160]", "[20 20 120 40]"}) {
    places += pdf.Add("<</Subtype/Widget/F 4/Parent " + field + "/Rect" + rect +
                      "/MK<</BC[0 .5 0]/BG[1 1 .6]>>>>") +
              " ";
  }
  pdf.Add("<</T(field)/DA(/F 9 Tf 0 g)/Kids[" + places + "]" + entries + ">>");
  // The ink covers 90 to 145 across and 100 to 155 up, so it lies partly under the upper place and
  // partly below it.
  pdf.AddPage(has_ink ? ".5 .5 1 rg 90 100 55 55 re f" : "", "/Annots[" + places + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]/DR<</Font<</F " + font + ">>>>>>");
  return pdf.Build();
}

// Looks at the window after each single event.
class Hand {
 public:
  Hand(host::ScriptedHost& host, float scale) : page_(host.OpenPage(0)), window_(host, scale) {}

  void Move(CJXQ_PointF at) {
    page_.OnMouseMove(at, 0);
    EXPECT_EQ(window_.FindStale(), "") << "after a move";
  }
  void Click(CJXQ_PointF at) {
    // A press comes after a move to the same point, so one click makes three checks.
    Move(at);
    page_.OnLButtonDown(at, 0);
    EXPECT_EQ(window_.FindStale(), "") << "after a press";
    page_.OnLButtonUp(at, 0);
    EXPECT_EQ(window_.FindStale(), "") << "after a click";
  }
  void Key(int key) {
    page_.OnKeyDown(key, 0);
    EXPECT_EQ(window_.FindStale(), "") << "after a key";
  }
  void Type(std::u32string_view text) {
    for (const char32_t character : text) {
      page_.OnChar(character, 0);
      EXPECT_EQ(window_.FindStale(), "") << "after a character";
    }
  }

 private:
  // Declared before window_, so the page is opened before the window is made.
  CPDFSDK_ViewPage& page_;
  test::RepaintedWindow window_;
};

TEST(RepaintedFields, ShowWhatHasChanged) {
  constexpr int kTab = 9, kDown = 0x28;
  // The /Ff numbers are sums of PDF field flags: 393216 is 131072 + 262144, a drop-down that can
  // be typed in; 4096 is multiline; 49152 is 32768 + 16384, a radio button that can't be switched
  // off; 2097152 allows several choices.
  const struct {
    const char *what, *field;
    std::function<void(Hand&)> act;
  } cases[] = {
      {"a drop-down that takes other text", "/FT/Ch/Ff 393216/Opt[(ab)(cd)(ef)]",
       [](Hand& hand) {
         hand.Click(kOnText);
         hand.Type(U"xy");
         hand.Key(kDown);
         hand.Click(kOnArrow);
         hand.Key(kDown);
         hand.Move(kOnItem);
         hand.Click(kOnItem);
         hand.Key(kTab);
       }},
      {"a text that grows out of its field", "/FT/Tx/Ff 4096",
       [](Hand& hand) {
         hand.Click(kOnText);
         // Each \r starts a new line. Four lines at 9 points need at least 36, and the field is 20
         // high.
         hand.Type(U"a\rb\rc\rd");
         hand.Key(kTab);
       }},
      {"a field left by the keyboard before the mouse", "/FT/Tx",
       [](Hand& hand) {
         hand.Click(kOnText);
         hand.Type(U"ab");
         hand.Key(kTab);
         // The mouse still rests on the field when Tab takes the focus away, and leaves only now.
         hand.Move(kBesideFields);
       }},
      {"a radio button, given up and pressed again", "/FT/Btn/Ff 49152",
       [](Hand& hand) {
         hand.Click(kOnText);
         hand.Type(U"\x1B");  // Escape
         hand.Click(kOnText);
       }},
      {"a list with several choices", "/FT/Ch/Ff 2097152/Opt[(ab)(cd)]",
       [](Hand& hand) {
         hand.Click(kOnText);
         hand.Key(kTab);
       }},
  };
  for (const auto& c : cases) {
    // Five cases, two scales and two backgrounds make 20 runs, each with its own document and
    // host.
    for (const float scale : {1.0f, 3.0f}) {
      for (const bool has_ink : {false, true}) {
        SCOPED_TRACE(std::string(c.what) + (has_ink ? ", on ink" : "") + ", at " + std::to_string(scale));
        const test::TestDocument document(FieldInTwoPlaces(c.field, has_ink));
        host::ScriptedHost host(*document);
        Hand hand(host, scale);
        c.act(hand);
      }
    }
  }
}

TEST(RepaintedFields, ShowTheirNewLook) {
  const test::TestDocument document(FieldInTwoPlaces("/FT/Tx/V(ab)", false));
  host::ScriptedHost host(*document);
  // Made before the change, so that it holds the old look to compare with.
  test::RepaintedWindow window(host);
  const auto widget = host.OpenPage(0).PageViewGetPDFPage()->GetDict()->GetArrayFor("Annots")->GetDictAt(0);
  // Takes the background colour from the upper widget only, the first in Annots.
  widget->GetDictFor("MK")->RemoveFor("BG");
  EXPECT_TRUE(host.GetEnvironment().RegenerateWidgetAppearance(*widget, /*shows_value=*/true));
  EXPECT_EQ(window.FindStale(), "");
}

}  // namespace
