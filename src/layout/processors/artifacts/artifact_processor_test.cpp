/*
 * Draws small PDF pages, runs the artifact step on them and compares what each part of the page
 * then holds. Most tests go through Check, which builds a page per case and edition, lets
 * SetArtifactsApart run the step to its end, and turns the tree into one line of text with
 * TextsOf. Tests of links, annotations and pop-ups run the whole recognition instead. The
 * ArtifactRules tests at the end call single rules on one block and look only at the partition,
 * which is never applied there.
 */
#include "layout/processors/artifacts/artifact_processor.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "layout/elements/region_elements.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/artifacts/marked_artifacts.h"
#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using test::TestPage;

// Runs the step alone, on a page whose content is all in its root.
CJXQDFLR_StructureElement& SetArtifactsApart(TestPage& page, IJXQDFLR_CallBack* callback = nullptr) {
  CJXQDFLR_RecognizeContext& context = page.context();
  // The step reads its input from result_root and fails without it, so the root must be in place
  // before Start.
  context.result_root = &NewLeaf(context, StructureType::kRoot, page.Elements());
  CJXQDFLR_ArtifactProcessor step;
  step.Start(ContextRef(&context));
  while (step.Continue(callback) == kToBeContinued) {
  }
  // The loop drops the status it ends with. Asking once more shows that the step has finished, not
  // failed, and that it keeps saying so.
  EXPECT_EQ(step.Continue(callback), kFinished);
  // Moving elements between parts must leave a sound tree, whatever the test itself looks at.
  EXPECT_EQ(CheckTree(*context.result_root), std::nullopt);
  return *context.result_root;
}

// What each child of the page holds, such as "NonStruct: hidden | Div: some words".
std::string TextsOf(const CJXQDFLR_StructureElement& root) {
  const auto describe = [](const CJXQDFLR_StructureElement& element) {
    std::string texts(TagOf(element.GetType()));
    // A decoration says more than the tag, so its letters replace it: a header reads "hadr", not
    // the name of its structure type.
    if (const Decoration decoration = element.GetAttr(attr::kDecoration); decoration != Decoration::kNone) {
      texts = LettersOf(static_cast<Code>(decoration));
    }
    texts += ':';
    ForEachContentElement(element, [&](const CJXQDFLR_ContentElement& content) {
      const std::string text = content.GetText().UTF8Encode();
      // Boxes, lines and images have no text and leave no trace in the result, so the expected
      // strings speak of words alone.
      if (!text.empty()) texts += ' ' + text;
    });
    return texts;
  };
  // The root starts as a leaf that holds all content. If it still is one, no rule has divided the
  // page, and the result starts with "Page:".
  if (root.IsLeaf()) return describe(root);
  std::string all;
  for (const CJXQDFLR_StructureElement* child : Children(root)) {
    all += (all.empty() ? "" : " | ") + describe(*child);
  }
  return all;
}

// `draw` is called once per edition, each time on a fresh page, so it must not depend on an
// earlier call.
struct PageCase {
  const char* what;
  std::function<void(TestPage&)> draw;
  const char* texts;
};

void Check(std::initializer_list<PageCase> cases) {
  // Both editions must give the same texts; the traces tell which case and which edition failed.
  for (const Edition edition : kEditions) {
    for (const PageCase& c : cases) {
      SCOPED_TRACE(c.what);
      SCOPED_TRACE(edition == Edition::Full ? "full" : "lite");
      TestPage page(400, 400, edition);
      c.draw(page);
      EXPECT_EQ(TextsOf(SetArtifactsApart(page)), c.texts);
    }
  }
}

constexpr test::PathStyle kWhiteFill{.fill = 0xFFFFFF};

// What is hidden is gathered in one NonStruct element that stands before the Div with the rest.
// The order of drawing matters in these cases, as a box hides only what was drawn before it.
TEST(ArtifactProcessor, SetsAsideWhatNobodySees) {
  Check({
      {"nothing to set aside", [](auto& page) { page.Text("plain words", {.x = 50, .y = 200}); },
       "Page: plain words"},
      {"text under a white box, with other text on that box",
       [](auto& page) {
         page.Text("old", {.x = 60, .y = 200});
         page.Text("beside", {.x = 200, .y = 200});
         // Box takes left, right, bottom, top. This one spans x from 50 to 120, so it covers "old"
         // at 60 but not "beside" at 200; "new" is drawn later and lies on top of it.
         page.Box({50, 120, 190, 220}, kWhiteFill);
         page.Text("new", {.x = 70, .y = 204});
       },
       "NonStruct: old | Div: beside new"},
      {"only the words that a box covers",
       [](auto& page) {
         page.Text("shown hidden", {.x = 50, .y = 200});
         // The left edge at x = 84 falls between the two words, so a single run of text has to be
         // cut in two.
         page.Box({84, 130, 190, 220}, {.fill = 0xCC3333});
       },
       "NonStruct: hidden | Div: shown"},
      {"white text on paper and on a dark ground",
       [](auto& page) {
         page.Box({40, 200, 240, 280}, {.fill = 0x203040});
         page.Text("light", {.x = 60, .y = 255, .size = 16, .color = 0xFFFFFF});
         // Outside the box, whose lower edge is at y = 200, so this is white on bare paper.
         page.Text("lost", {.x = 60, .y = 100, .size = 16, .color = 0xFFFFFF});
         page.Text("dark", {.x = 60, .y = 60, .size = 16});
       },
       "NonStruct: lost | Div: light dark"},
      {"white text on a dark translucent ground, and beside it",
       [](auto& page) {
         // At 60 percent over white paper the red part becomes 0.6 * 32 + 0.4 * 255, about 121,
         // and the others about 131 and 140. That is still dark enough for white letters, so
         // opacity alone must not rule the ground out.
         page.Box({40, 200, 240, 280}, {.fill = 0x203040, .opacity = 0.6f});
         page.Text("light", {.x = 60, .y = 255, .size = 16, .color = 0xFFFFFF});
         page.Text("lost", {.x = 60, .y = 100, .size = 16, .color = 0xFFFFFF});
         page.Text("dark", {.x = 60, .y = 60, .size = 16});
       },
       "NonStruct: lost | Div: light dark"},
      {"text off the page, and across its edge",
       [](auto& page) {
         page.Text("gone", {.x = 450, .y = 200});
         // Starts just inside the right edge at 400. Only "in" is kept, so the cut can fall within
         // a word.
         page.Text("inoutside", {.x = 388.2f, .y = 100});
       },
       "NonStruct: gone outside | Div: in"},
      {"text clipped away, and without ink",
       [](auto& page) {
         page.Text("kept", {.x = 50, .y = 300});
         // The clip is the 10 by 10 corner at the origin, far from the text at 50, 200.
         page.Draw("0 0 10 10 re W n BT /Courier 10 Tf 50 200 Td (clipped) Tj ET");
         // Text rendering mode 3 neither fills nor strokes the letters.
         page.Draw("BT /Courier 10 Tf 3 Tr 50 250 Td (unpainted) Tj ET");
       },
       "NonStruct: clipped unpainted | Div: kept"},
      {"a line of which a cell shows but the tips of its letters",
       [](auto& page) {
         page.Text("kept", {.x = 50, .y = 300});
         // The clip begins 6 units above the baseline of 10-point text, so that at most the tips
         // of the tall letters show. The whole line counts as hidden, with no letters kept from
         // it.
         page.Draw("0 206 400 50 re W n BT /Courier 10 Tf 50 200 Td (old hall) Tj ET");
       },
       "NonStruct: old hall | Div: kept"},
  });
}

// The counterpart to the test before: nothing may be set aside here, so each expected text starts
// with "Page:", the mark of a root that was not divided.
TEST(ArtifactProcessor, KeepsWhatOnlyLooksHidden) {
  Check({
      {"text on a picture and on a tinted panel",
       [](auto& page) {
         // The picture fills the page and the panel lies on it, but both are drawn before the text
         // and so lie beneath it.
         page.Image({0, 400, 0, 400}, {"rg", "b#"});
         page.Box({40, 300, 150, 250}, {.fill = 0xFFF0C0});
         page.Text("on top", {.x = 60, .y = 200});
       },
       "Page: on top"},
      {"a heading filled with a gradient",
       [](auto& page) {
         page.AddResource(
             "Pattern", "Fade",
             "<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceRGB/Coords[50 0 300 0]/Extend"
             "[true true]/Function<</FunctionType 2/Domain[0 1]/C0[0 0 1]/C1[1 0 0]/N 1>>>>>>");
         // The letters are filled with an axial shading from blue to red in place of a plain
         // colour, so there is no single text colour to compare with the ground.
         page.Draw("/Pattern cs /Fade scn BT /Courier 30 Tf 50 200 Td (Heading) Tj ET");
         page.Text("text", {.x = 60, .y = 100});
       },
       "Page: Heading text"},
      {"text that is filled through its own clip",
       [](auto& page) {
         // Mode 7 paints nothing and adds the letters to the clip. The blue rectangle that follows
         // is then seen only through them, which makes the heading visible although its own text
         // operator leaves no ink.
         page.Draw("BT /Courier 30 Tf 7 Tr 50 200 Td (Heading) Tj ET 0 0 1 rg 40 180 300 50 re f");
         page.Text("text", {.x = 60, .y = 100});
       },
       "Page: Heading text"},
      {"text under a translucent box",
       [](auto& page) {
         page.Text("marked", {.x = 60, .y = 200});
         // Drawn over the text like the white box further up, but at an opacity of 0.4 the word
         // shows through.
         page.Box({50, 120, 190, 220}, {.fill = 0xFFFF00, .opacity = 0.4f});
       },
       "Page: marked"},
      {"a long word in small white print on a dark band, among white cells and rules",
       [](auto& page) {
         page.Box({40, 360, 200, 300}, {.fill = 0x808080});
         for (int i = 0; i < 12; ++i) {
           // Two rows of six white cells on the grey panel, at y = 210 and y = 250, with x running
           // from 45 to 295 in steps of 50.
           const float x = 45 + 50 * static_cast<float>(i % 6), y = i < 6 ? 210.0f : 250.0f;
           page.Box({x, x + 40, y, y + 30}, kWhiteFill);
         }
         for (int i = 0; i < 25; ++i) {
           const float y = 30 + 4 * static_cast<float>(i);
           page.Line({40, y}, {360, y}, 0.5f);
         }
         // Only 9 units high, and drawn after the cells and rules. The white word at y = 322 must
         // be judged against this band, not against the white found elsewhere on the page.
         page.Box({40, 360, 320, 329}, {.fill = 0});
         page.Text("Gewichthebertraining", {.x = 50, .y = 322, .size = 6, .color = 0xFFFFFF});
       },
       "Page: Gewichthebertraining"},
      {"a title and a table at the top of the page",
       [](auto& page) {
         page.Text("Title", {.x = 60, .y = 370, .size = 24});
         // An outline without a fill, from y = 300 to 340. Together with the title it stands near
         // the top edge, but no mark calls it a header.
         page.Box({50, 250, 300, 340}, {.fill = std::nullopt, .stroke = 0});
         page.Line({50, 320}, {250, 320});
         page.Text("cell", {.x = 60, .y = 325});
         page.Text("body", {.x = 60, .y = 200});
       },
       "Page: Title cell body"},
      {"an opaque title at a slant, and a small translucent one",
       [](auto& page) {
         // Each text lacks one sign of an unmarked watermark: this one is large and slanted but
         // opaque, the next is slanted and translucent but only 20 points in size.
         page.Text("Poster", {.x = 60, .y = 60, .size = 48, .angle = 30});
         page.Text("faint", {.x = 60, .y = 300, .size = 20, .angle = 30, .opacity = 0.5f});
       },
       "Page: Poster faint"},
  });
}

// Wraps a line of 10-point Courier at x = 50 in a marked-content sequence whose property list
// names the kind of artifact. `text` goes into a PDF string as it is, so unbalanced parentheses or
// a backslash in it would spoil the content stream.
std::string Marked(std::string_view kind, std::string_view text, int y, std::string_view more = "") {
  return "/Artifact <</Type/Pagination/Subtype/" + std::string(kind) + ">> BDC BT /Courier 10 Tf 50 " +
         std::to_string(y) + " Td (" + std::string(text) + ") Tj ET " + std::string(more) + " EMC";
}

TEST(ArtifactProcessor, BelievesMarksOfHeadersAndFootersOnlyAtTheEdges) {
  Check({
      {"one of each, both with the mark of a header",
       [](auto& page) {
         page.Draw(Marked("Header", "above", 380));
         page.Text("body", {.x = 50, .y = 200});
         // Marked as a header but standing at y = 15, and expected as "fotr": the place on the
         // page decides between head and foot, not the name in the mark.
         page.Draw(Marked("Header", "below", 15));
       },
       "hadr: above | Div: body | fotr: below"},
      {"with a line whose lower letters stand further in",
       [](auto& page) {
         // Both pieces share a baseline. The four leading spaces move "page" 24 units to the
         // right, just behind "HEAD". Its small letters end lower than the capitals, yet the two
         // must stay together as one header.
         page.Draw(Marked("Header", "HEAD", 329) + Marked("Header", "    page", 329));
         page.Text("body", {.x = 50, .y = 200});
       },
       "hadr: HEAD page | Div: body"},
      {"in the middle of the page",
       [](auto& page) {
         // On a page 400 high this is too far from either edge, so the mark is not believed and
         // the page stays whole.
         page.Draw(Marked("Header", "middle", 250));
         page.Text("body", {.x = 50, .y = 100});
       },
       "Page: middle body"},
      {"with a title beside it",
       [](auto& page) {
         page.Draw(Marked("Header", "above", 375));
         // Unmarked text at nearly the same height as the marked line. Setting the line aside
         // would tear the two apart, so nothing is taken.
         page.Text("Title", {.x = 200, .y = 378});
         page.Text("body", {.x = 50, .y = 200});
       },
       "Page: above Title body"},
      {"without saying what it is",
       [](auto& page) {
         // BMC carries no property list, so nothing says whether this is a header, a footer or a
         // watermark.
         page.Draw("/Artifact BMC BT /Courier 10 Tf 50 380 Td (plain) Tj ET EMC");
         page.Text("body", {.x = 50, .y = 200});
       },
       "Page: plain body"},
  });
}

TEST(ArtifactMarks, WhatAFormDrawsIsTakenWithItsInnerForms) {
  TestPage page(400, 400);
  // `entries` lands inside the resource dictionary, next to the fonts, which is how the outer form
  // gets to name the inner one.
  const auto form = [&](const std::string& entries, const char* content) {
    return page.pdf.AddStream(
        "/Type/XObject/Subtype/Form/BBox[0 0 400 400]/Resources<</Font<</F<</Type/Font"
        "/Subtype/Type1/BaseFont/Courier>>>>" +
            entries + ">>",
        content);
  };
  // Made first, because the outer form needs the reference that this call returns.
  const std::string inner = form("", "BT /F 10 Tf 50 100 Td (inner) Tj ET");
  page.AddResource("XObject", "Outer",
                   form("/XObject<</I " + inner + ">>", "/I Do BT /F 10 Tf 50 200 Td (outer) Tj ET"));
  page.Text("before", {.x = 50, .y = 300});
  page.Draw("/Outer Do ");
  page.Text("after", {.x = 50, .y = 50});

  ElementList elements = page.Elements();
  ASSERT_EQ(elements.size(), 4);
  // A copy, since the call below removes what it takes from `elements`. The size is asserted first
  // because the indices rely on it.
  const ElementList all = elements;
  // "outer" is drawn directly by the outer form, so its parent in the page's objects is that form;
  // "inner" lies one form deeper and must be taken as well.
  const CJXQDFLR_PageObjectElement& outer = *all[2]->link()->GetParent();
  EXPECT_EQ(TakeElementsUnderPageObject(outer, elements), (ElementList{all[1], all[2]}));
  EXPECT_EQ(elements, (ElementList{all[0], all[3]}));
  // One level further up is the page itself, which holds everything. Taking its elements would
  // empty the list, so the call must return none.
  EXPECT_TRUE(TakeElementsUnderPageObject(*outer.GetParent(), elements).empty()) << "the page is no object";
}

TEST(ArtifactProcessor, LinksGoWithTheHeadersTheyCover) {
  for (const Edition edition : kEditions) {
    TestPage page(400, 400, edition);
    // PDF rectangles run left, bottom, right, top, unlike those of Box. The first link surrounds
    // "above" at y = 380, the second "body" at y = 200.
    page.page_entries = "/Annots[<</Subtype/Link/Rect[47 375 83 391]>><</Subtype/Link/Rect[49 198 81 208]>>]";
    page.Draw(Marked("Header", "above", 380));
    page.Text("body", {.x = 50, .y = 200});
    for (const CJXQDFLR_StructureElement* part : Children(*page.Recognize().root)) {
      if (part->Is(StructureType::kArtifacts)) continue;
      // Exactly one annotation per part: a link that stayed behind would give one part two and
      // another none.
      EXPECT_EQ(std::ranges::count_if(GetContentElementsDeep(*part), &CJXQDFLR_ContentElement::IsAnnotation),
                1);
    }
  }
}

TEST(ArtifactProcessor, SetsWatermarksApart) {
  Check({
      {"marked",
       [](auto& page) {
         // Level, small and opaque, so only the mark can make it a watermark.
         page.Draw(Marked("Watermark", "COPY", 200));
         page.Text("body", {.x = 50, .y = 300});
       },
       "wtmh: COPY | Div: body"},
      {"large, slanted and translucent",
       [](auto& page) {
         page.Text("body", {.x = 50, .y = 300});
         // Without a mark; size, slant and opacity have to tell together.
         page.Text("DRAFT", {.x = 100, .y = 100, .size = 60, .angle = 45, .opacity = 0.4f});
       },
       "wtmh: DRAFT | Div: body"},
  });
}

// Word processors draw each letter as a shape, and mark all of them as head of the page.
TEST(ArtifactProcessor, AWatermarkMayBeDrawnWithTheHeadOfThePage) {
  constexpr int kLetters = 10, kStep = 18;
  for (const Edition edition : kEditions) {
    TestPage page(400, 400, edition);
    page.AddResource("ExtGState", "Pale", "<</ca 0.5>>");
    std::string letters = "/Artifact <</Type/Pagination/Subtype/Header>> BDC /Pale gs 1 0 0 1 100 100 cm ";
    for (int i = 0; i < kLetters; ++i) {
      letters +=
          "0 0 m 8 6 l 16 18 l 24 22 l 32 34 l 36 36 l 40 40 l 36 40 l 28 34 l 20 24 l 12 18 l 4 8 l f ";
      // The matrix changes add up, as nothing restores the state between letters: the first shape
      // starts at 100, 100 and the tenth at 262, 262, a diagonal rising at 45 degrees.
      letters += "1 0 0 1 " + std::to_string(kStep) + " " + std::to_string(kStep) + " cm ";
    }
    page.Draw(letters + "EMC");
    page.Draw(Marked("Footer", "4", 100));
    // Fifteen lines, from y = 350 down to 154, many of them crossing the diagonal of letters.
    for (float y = 350; y > 150; y -= 14) page.Text("body text goes on and on", {.x = 50, .y = y});
    // One watermark with exactly ten elements: the letters are neither split among several parts
    // nor mixed with body text or the footer.
    EXPECT_EQ(std::ranges::count_if(Children(SetArtifactsApart(page)),
                                    [](const auto* part) {
                                      return part->GetAttr(attr::kDecoration) == Decoration::kWatermark &&
                                             GetContentElementsDeep(*part).size() == kLetters;
                                    }),
              1);
  }
}

TEST(ArtifactProcessor, AWatermarkAnnotationMayHoldALevelLine) {
  TestPage page(400, 400);
  for (float y = 300; y > 200; y -= 14) page.Text("body text goes on and on", {.x = 50, .y = y});
  const std::string look = page.pdf.AddStream(
      "/Type/XObject/Subtype/Form/BBox[0 0 200 20]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont"
      "/Courier>>>>>>",
      "BT /F 10 Tf 0 5 Td (printed copy) Tj ET");
  // The rectangle is 200 by 20 like the form's box, so the look is neither scaled nor turned. The
  // text is level, and only the subtype of the annotation tells what it is.
  page.page_entries = "/Annots[<</Subtype/Watermark/Rect[50 60 250 80]/AP<</N " + look + ">>>>]";
  std::string watermark;
  for (const CJXQDFLR_StructureElement* child : Children(*page.Recognize().root)) {
    if (child->GetAttr(attr::kDecoration) == Decoration::kWatermark)
      watermark += TextOf(GetContentElementsDeep(*child)).UTF8Encode();
  }
  // The space of "printed copy" does not appear in the joined text of the elements.
  EXPECT_EQ(watermark, "printedcopy");
}

TEST(ArtifactProcessor, PausingChangesNothing) {
  const auto draw = [](TestPage& page) {
    page.Draw(Marked("Header", "above", 380));
    page.Text("some hidden words", {.x = 50, .y = 200});
    page.Box({80, 130, 190, 220}, kWhiteFill);
    page.Text("DRAFT", {.x = 100, .y = 100, .size = 60, .angle = 45, .opacity = 0.4f});
  };
  struct : IJXQDFLR_CallBack {
    // Counts first and then compares, so the answer is yes from the very first question on.
    bool NeedToPauseNow() override { return ++questions > 0; }
    int questions = 0;
  } pause;
  // Two pages with the same drawing, because the step rearranges the tree of the page it runs on.
  TestPage page(400, 400), paused_page(400, 400);
  draw(page);
  draw(paused_page);
  const std::string texts = TextsOf(SetArtifactsApart(page));
  // Also fixes the order of the parts: hidden content, watermark, header, then the rest.
  EXPECT_EQ(texts, "NonStruct: hidden | wtmh: DRAFT | hadr: above | Div: some words");
  EXPECT_EQ(TextsOf(SetArtifactsApart(paused_page, &pause)), texts);
  // Without this, a callback that is hardly ever asked would let the comparison above pass and
  // prove nothing.
  EXPECT_GT(pause.questions, 20);
}

TEST(ArtifactProcessor, APopupHangsUnderItsAnnotation) {
  TestPage page(400, 400, Edition::Lite);
  page.options.lite_mode = LiteMode::kArtifacts;
  page.Text("body", {.x = 50, .y = 300});
  const std::string icon =
      page.pdf.AddStream("/Type/XObject/Subtype/Form/BBox[0 0 20 20]", "1 0 0 rg 0 0 20 20 re f");
  const std::string note =
      page.pdf.Add("<</Subtype/Text/Contents(Why?)/Rect[10 10 30 30]/AP<</N " + icon + ">>>>");
  // /Parent ties this pop-up to the note, which must therefore be added first; the stray one below
  // has no such entry.
  const std::string popup = page.pdf.Add("<</Subtype/Popup/Open true/Parent " + note +
                                         "/Rect[40 10 90 60]/AP<</N " + icon + ">>>>");
  const std::string stray =
      page.pdf.Add("<</Subtype/Popup/Open true/Rect[140 10 190 60]/AP<</N " + icon + ">>>>");
  page.page_entries = "/Annots[" + note + " " + popup + " " + stray + "]";
  // A pop-up without an annotation of its own stays.
  std::vector<std::string> annotations;
  for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*page.Recognize().root)) {
    if (const CJXQDFLR_AnnotElement* annotation = AsAnnotElement(element)) {
      annotations.push_back(std::string(GetAnnotSubtypeString(*annotation)) +
                            (annotation->GetPopupElement() ? " with pop-up" : ""));
    }
  }
  // Three annotations go in and two are listed: the first pop-up is now reached only through its
  // note, while the stray one still stands among the content.
  EXPECT_THAT(annotations, testing::ElementsAre("Text with pop-up", "Popup"));
}

// ---- Single rules, on content that is not rendered

// With the numbers of their elements.
std::vector<std::pair<GroupKind, size_t>> GroupsOf(const Partition& partition) {
  // An empty result means that the rule leaves the block as it is.
  std::vector<std::pair<GroupKind, size_t>> groups;
  for (const ContentGroup& group : partition.groups()) groups.emplace_back(group.kind, group.elements.size());
  return groups;
}

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

TEST(ArtifactRules, TensOfThousandsOfEqualDotsAreADrawing) {
  // The limit lies between these two counts: 21,845 dots are left alone, one more makes a drawing.
  for (const int count : {21'845, 21'846}) {
    TestPage page;
    std::string dots = "BT /Courier 2 Tf 10 10 Td ";
    // A text operator per dot, so that each becomes an element of its own.
    for (int i = 0; i < count; ++i) dots += "(.) Tj ";
    page.Text("before");
    page.Draw(dots + "ET");
    page.Text("after");
    auto& block = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
    Partition partition;
    SeparateRepeatedTextBands(block, partition);
    if (count == 21'845) {
      EXPECT_THAT(GroupsOf(partition), IsEmpty());
    } else {
      // The band comes first although "before" was drawn ahead of it, and the text on its two
      // sides stays in two separate groups.
      EXPECT_THAT(GroupsOf(partition),
                  ElementsAre(Pair(GroupKind::kGraphic, 21'846), Pair(GroupKind::kContent, 1),
                              Pair(GroupKind::kContent, 1)));
    }
  }
}

TEST(ArtifactRules, HugeDrawingsAreCutIntoTiles) {
  struct Case {
    const char* what;
    float width, height;
    int count;
    size_t least_groups, most_groups;
  };
  // Three columns by two rows make six tiles, and one more group takes what crosses the borders,
  // hence 7. The square sheet has the larger area, 9 million against 8 million, and still stays
  // whole, so area alone does not decide. On the endless page the number of groups must not grow
  // with its size, so the number of elements bounds it.
  const Case cases[] = {
      {"three columns by two rows, and what crosses their borders", 4000, 2000, 6501, 7, 7},
      {"too few elements", 4000, 2000, 6500, 0, 0},
      {"a sheet of ordinary size", 3000, 3000, 6501, 0, 0},
      {"a few marks on a page without end", 1e9f, 1e9f, 6501, 1000, 6501},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(c.width, c.height);
    ElementList content;
    for (int i = 0; i < c.count; ++i) {
      // Fills a grid of 81 by 81 places from the bottom row up; 6501 elements reach into the last
      // row, as 80 * 81 is 6480.
      const float x = c.width * static_cast<float>(i % 81) / 81,
                  y = c.height * static_cast<float>(i / 81) / 81;
      // 20 units on the page 4000 wide, where columns are about 49 apart and rows about 25, so the
      // boxes do not touch.
      const float side = std::min(c.width / 200, 100.0f);
      content.push_back(
          &page.context().New<test::BoxElement>(page.context(), CJXQDFLR_Rect{x, x + side, y, y + side}, i));
    }
    auto& block = NewLeaf(page.context(), StructureType::kGroup, content);
    Partition partition;
    SplitLargeDrawing(block, partition);
    EXPECT_GE(partition.groups().size(), c.least_groups);
    EXPECT_LE(partition.groups().size(), c.most_groups);
  }
}

TEST(ArtifactRules, LongSheetsOfTextStayWhole) {
  for (const bool has_strokes : {false, true}) {
    SCOPED_TRACE(has_strokes);
    TestPage page(600, 9000);
    for (int i = 0; i < 6600; ++i) {
      const float x = 20 + static_cast<float>(i % 10) * 50, y = 10 + static_cast<float>(i / 10) * 13;
      // With strokes, every fifth element is a line, 1320 of 6600. They are slanted, so they do
      // not form a ruled grid, which would be spared.
      if (has_strokes && i % 5 == 0) {
        page.Line({x, y}, {x + 40, y + 12}, 0.5f);
      } else {
        page.Text("word", {.x = x, .y = y, .size = 8});
      }
    }
    auto& block = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
    Partition partition;
    SplitLargeDrawing(block, partition);
    // Count and page are the same in both runs, so it is the strokes that make the sheet a drawing
    // to be cut.
    EXPECT_EQ(partition.groups().empty(), !has_strokes);
  }
}

TEST(ArtifactRules, ImagesWithGapsBetweenThemAreSeveralPictures) {
  struct Case {
    float gap;
    size_t pictures;
  };
  for (const Case& c : {Case{20, 6}, Case{5, 1}}) {
    TestPage page(400, 400);
    for (int i = 0; i < 6; ++i) {
      // Three columns and two rows of squares 50 wide: with a gap of 20 the columns start at 20,
      // 90 and 160, with a gap of 5 at 20, 75 and 130.
      const float x = 20 + static_cast<float>(i % 3) * (50 + c.gap);
      const float y = 20 + static_cast<float>(i / 3) * (50 + c.gap);
      page.Image({x, x + 50, y, y + 50});
    }
    auto& block = NewLeaf(page.context(), StructureType::kRoot, page.Elements());
    Partition partition;
    RecognizeImageMosaics(block, partition);
    // Wide gaps give a group per image, narrow ones a single group for all six.
    EXPECT_EQ(partition.groups().size(), c.pictures);
  }
}

TEST(ArtifactRules, LongRunsOfStrokesAreADrawingButATableIsNot) {
  for (const bool is_table : {false, true}) {
    SCOPED_TRACE(is_table);
    TestPage page(600, 800);
    page.Text("before", {.x = 50, .y = 750});
    for (int i = 0; i < 1600; ++i) {
      const bool stands = i % 2;
      // Two strokes share each of the 20 by 40 places, which are 24 apart across and 15 apart
      // upwards. The strokes end at y = 680, between "after" at 50 and "before" at 750.
      const float x = 50 + 24 * static_cast<float>(i / 2 % 20), y = 80 + 15 * static_cast<float>(i / 40);
      if (is_table) {
        // The pair draws the lower and the left edge of a cell, so that neighbouring cells close
        // into a full grid.
        page.Line({x, y}, {x + (stands ? 0 : 24), y + (stands ? 15 : 0)}, 0.5f);
      } else {
        // Slanted and between 5 and 11 high, so these strokes line up to no grid.
        page.Line({x, y}, {x + 9, y + 5 + static_cast<float>(i % 7)}, 0.5f);
      }
    }
    page.Text("after", {.x = 50, .y = 50});
    auto& block = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
    Partition partition;
    // Empty findings stand for a page that was not cut into tiles and has no excess of paths.
    RecognizeGraphicBlocks(block, {}, partition);
    if (is_table) {
      EXPECT_THAT(GroupsOf(partition), IsEmpty());
    } else {
      // The drawing keeps its place between the two texts, unlike the band of dots, which moves to
      // the front.
      EXPECT_THAT(GroupsOf(partition),
                  ElementsAre(Pair(GroupKind::kContent, 1), Pair(GroupKind::kGraphic, 1600),
                              Pair(GroupKind::kContent, 1)));
    }
  }
}

}  // namespace
}  // namespace layout
