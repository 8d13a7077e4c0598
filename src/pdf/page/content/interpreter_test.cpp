/*
 * Feeds short pieces of content through the interpreter and checks the objects that come out. Most
 * path and text cases are tables of content against a compact spelling, which PathsText and
 * GlyphsText make from the finished objects, so a row covers operators, state and matrices
 * together. The other tests look straight into an object's clip, colour, general state or marks.
 * Many rows are damaged on purpose, and their expectation fixes what is passed over and what still
 * takes effect.
 */
#include <gmock/gmock.h>

#include <string>

#include "base/number_text.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/form_object.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "testing/test_content.h"

namespace {

using test::TestContent;
using testing::ElementsAre;

std::string PointText(CJXQ_PointF point) { return FloatToChars(point.x) + "," + FloatToChars(point.y); }

// Such as "m1,2 l3,4h S"; several objects are parted by "; ".
std::string PathsText(const TestContent& page) {
  // A page without path objects gives an empty text, which is how rows expect that nothing was
  // painted.
  std::string text;
  for (size_t i = 0; i < page.size(); ++i) {
    const CJXQPDF_PathObject& path = page.Path(i);
    if (i > 0) text += "; ";
    for (const CJXQ_PathPoint& point : path.path.GetPoints()) {
      // A curve shows as three "c" points: two controls and the end.
      text += point.kind == pdf::PointKind::Move ? 'm' : point.kind == pdf::PointKind::Line ? 'l' : 'c';
      // Points are spelled after the object's matrix, so the rows with "cm" expect places on the
      // page and not the numbers in the content.
      text += PointText(path.matrix.Transform(point.position())) + (point.close ? "h " : " ");
    }
    if (path.IsFilled()) text += path.fill_rule == pdf::FillRule::EvenOdd ? "f*" : "f";
    if (path.stroke) text += "S";
  }
  return text;
}

TEST(PathOperators, BuildThePathsThatTheContentSpells) {
  // A move counts only if something is drawn from it, so "10 10 m" before another "m" and a
  // trailing "5 5 m" both vanish. Closing with "h" marks a last line that already ends at the
  // start, while "b*" adds one more point there. In the row of nines, nineteen operands overflow
  // the stack of sixteen, yet "re" still finds its own last four.
  const std::pair<const char*, const char*> cases[] = {
      {"10 10 m 20 20 m 30 30 l 5 5 m S", "m20,20 l30,30 S"},
      {"5 5 l S 0 0 m S 0 0 9 9 re n", ""},
      {"5 5 m h S", "m5,5 l5,5h S"},  // a dot
      {"0 0 m 9 0 l 9 9 l s", "m0,0 l9,0 l9,9 l0,0h S"},
      {"0 0 m 9 0 l 0 0 l h F", "m0,0 l9,0 l0,0h f"},
      {"0 0 m 9 0 l 0 0 l b*", "m0,0 l9,0 l0,0 l0,0h f*S"},
      {"0 0 m 1 1 2 2 v 3 3 4 4 y B", "m0,0 c0,0 c1,1 c2,2 c3,3 c4,4 c4,4 fS"},
      {"0 0 m 1 w 1 1 2 2 v 3 3 4 4 y 1 2 3 4 5 6 c f*",
       "m0,0 c0,0 c1,1 c2,2 c3,3 c4,4 c4,4 c1,2 c3,4 c5,6 f*"},
      {"1 2 m 5 6 l 7 l S", "m1,2 l5,6 l7,6 S"},
      {"9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 1 2 3 4 re f", "m1,2 l4,2 l4,6 l1,6 l1,2h f"},
      {"2 0 0 1 0 0 cm 1 0 0 1 10 0 cm 0 0 m 1 1 l S", "m20,0 l22,1 S"},
      {"Q q 2 0 0 2 0 0 cm 1 1 m 2 2 l S Q Q 1 1 m 2 2 l S", "m2,2 l4,4 S; m1,1 l2,2 S"},
      {"1 2 3 m 4 4 l S 1 0 0 k 0 0 m 1 1 l S", "m0,0 l1,1 S"},  // a wrong count spoils only its operator
      {"2 0 0 2 0 0 cmx 0 0 m % 5 5 l\n1 1 l (S) pop [S <</S/S>>] null S", "m0,0 l1,1 S"},
  };
  for (const auto& [content, expected] : cases)
    EXPECT_EQ(PathsText(TestContent(content)), expected) << content;
}

TEST(PathOperators, ClipWhatFollows) {
  struct Case {
    const char* clip;
    size_t paths;
    // Runs from left to right and then from low to high: "1 2 3 4 re" would be {1, 4, 2, 6}.
    CJXQ_FloatRect box;
  };
  // The third row keeps both rectangles because neither lies within the other: 0 to 10 and 5 to 15
  // leave 5 to 10. A clip from a lone "m" is kept as well, with an empty box, since dropping it
  // would show what it must hide.
  const Case cases[] = {
      {"2 0 0 2 0 0 cm 0 0 10 10 re W n", 1, {0, 20, 0, 20}},
      {"0 0 40 40 re W n 5 5 10 10 re W* n", 1, {5, 15, 5, 15}},  // the inner rectangle replaces the outer
      {"0 0 10 10 re W n 5 5 10 10 re W n", 2, {5, 10, 5, 10}},
      {"0 0 m W n", 1, {}},
      {"0 0 90 90 re W n", 0, {}},  // cuts nothing off
      {"q 0 0 10 10 re W n Q", 0, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.clip);
    const TestContent page(std::string(c.clip) + " 0 0 50 50 re f");
    const CJXQPDF_ClipPath& clip = page[0].clip_path;
    // A null clip counts as no paths, which is what an object gets when the clip is wider than
    // itself.
    EXPECT_EQ(clip ? clip->paths.size() : 0, c.paths);
    EXPECT_EQ(clip.GetClipBox(), c.box);
  }
}

TEST(PathOperators, ClipsInEachOtherTakeNoMoreMemoryThanTheirSum) {
  std::string content;
  // Triangles, because a rectangle inside another replaces it and the list would not grow. The "q"
  // is never undone, so object i has i + 1 paths in its clip; separate lists would add up to
  // 200,010,000 entries.
  for (int i = 0; i < 20'000; ++i) content += "q 0 0 m 90 0 l 0 90 l W n 0 0 1 1 re f ";
  const TestContent page(content);
  EXPECT_FALSE(page->HasLostContent());
  EXPECT_EQ(page[19'999].clip_path->paths.size(), 20'000);
}

// The path object keeps 0 to 10 as written and leaves the doubling to its matrix, whereas the clip
// stores points that are already doubled, 0 to 20.
TEST(PathOperators, APathThatPaintsAndClipsIsTransformedOnlyInTheClip) {
  const TestContent page("2 0 0 2 0 0 cm 0 0 10 10 re W f 0 0 50 50 re f");
  EXPECT_EQ(page[0].GetPaintedBox(), (CJXQ_FloatRect{0, 20, 0, 20}));
  EXPECT_EQ(page.Path(0).path->GetBoundingBox(), (CJXQ_FloatRect{0, 10, 0, 10}));
  EXPECT_EQ(page[1].clip_path.GetClipBox(), (CJXQ_FloatRect{0, 20, 0, 20}));
}

// Every character with its origin, such as "a0,0 b6,0"; objects are parted by "|".
std::string GlyphsText(const TestContent& page) {
  std::string text;
  for (size_t i = 0; i < page.size(); ++i) {
    const CJXQPDF_TextObject& object = page.Text(i);
    for (int n = 0; n < object.CountChars(); ++n) {
      const pdf::TextItemInfo glyph = object.GetCharInfo(n);
      // An object without characters leaves no trace, not even a "|", so these rows cannot tell it
      // from a missing object.
      if (!text.empty()) text += n == 0 ? '|' : ' ';
      text += static_cast<char>(glyph.code) + PointText(object.GetTextMatrix().Transform(glyph.origin));
    }
  }
  return text;
}

TEST(TextOperators, PlaceEveryGlyph) {
  // At size 10 each glyph of the font M is 6 wide. In the second row "a" starts at -1 and ends at
  // 5, the two 100s take off 2, so "b" stands at 3; it ends at 9, and -500 adds 5 for "c" at 14.
  // With "1 Tc 2 Tw" the space at 7 advances by 6 + 1 + 2 to 16. "50 60 Tz" has an operand too
  // many and is passed over.
  const std::pair<const char*, const char*> cases[] = {
      {"10 70 Td (ab) Tj () Tj (c) Tj", "a10,70 b16,70|c22,70"},
      {"[100 (a) 100 () 100 (b) -500] TJ (c) Tj", "a-1,0 b3,0|c14,0"},
      {"[100 200] TJ (a) Tj", "a-3,0"},
      {"50 Tz [-200 (a) -200 (b) -200] TJ (c) Tj", "a1,0 b5,0|c9,0"},
      {"50 60 Tz (ab) Tj", "a0,0 b6,0"},
      {"1 Tc 2 Tw (a b) Tj", "a0,0  7,0 b16,0"},
      {"10 -14 TD (a) Tj T* (b) Tj (c) ' 2 1 ( d) \"", "a10,-14|b10,-28|c10,-42| 10,-56 d19,-56"},
      {"5 Ts 0 2 -2 0 50 50 Tm (ab) Tj", "a40,50 b40,62"},
      {"(a) Tj 2 0 0 2 0 0 cm (bc) Tj", "a0,0|b12,0 c24,0"},
      {"/M -10 Tf 1 Tc (ab) Tj (c) Tj", "a0,0 b-5,0|c-10,0"},
      {"9 9 Td ET BT (a) Tj", "a0,0"},
      {"<61 6> Tj (\\101(\\)\\\n)) Tj", "a0,0 `6,0|A12,0 (18,0 )24,0 )30,0"},
      {"[(a) [(b)] (c)] TJ /#4D 20 Tf (de) Tj", "d0,0 e12,0"},  // the inner bracket ends the array
  };
  for (const auto& [content, expected] : cases) {
    EXPECT_EQ(GlyphsText(TestContent("BT /M 10 Tf " + std::string(content))), expected) << content;
  }
}

// Before any "Tf" both "Tj" and "TJ" show nothing. A font name that the resources lack still
// counts as a choice of font, so only "b" becomes an object.
TEST(TextOperators, AMissingFontIsHelveticaButNoFontShowsNothing) {
  const TestContent page("BT (a) Tj [1 (a)] TJ /Nowhere 10 Tf (b) Tj ET");
  ASSERT_EQ(page.size(), 1);
  EXPECT_EQ(page.Text(0).GetFont()->GetBaseFont(), "Helvetica");
}

TEST(TextOperators, ClippingTextClipsFromItsEnd) {
  // No render mode 8 exists, so 7, which only clips, stays in force. The two letters, each 6 wide,
  // clip from 20 to 32.
  const TestContent page("BT /M 10 Tf 7 Tr 8 Tr 20 20 Td (H) Tj (H) Tj ET 0 0 99 99 re f");
  EXPECT_TRUE(page[1].clip_path.IsNull());
  ASSERT_TRUE(page[2].clip_path);
  const CJXQ_FloatRect box = page[2].clip_path.GetClipBox();
  EXPECT_EQ(box.left, 20);
  EXPECT_EQ(box.right, 32);
}

TEST(TextOperators, LinesOfEqualTextShareTheirState) {
  // Both lines set the same font, colour and scale anew and differ only in their place, 0 0
  // against 0 9, which must not split the shared state.
  const TestContent page("BT /M 9 Tf 0 g 2 0 0 2 0 0 Tm (a) Tj ET BT /M 9 Tf 0 g 2 0 0 2 0 9 Tm (b) Tj ET");
  EXPECT_EQ(page[0].text_state.Get(), page[1].text_state.Get());
  EXPECT_EQ(page[0].color_state.Get(), page[1].color_state.Get());
}

TEST(ColorOperators, SetTheFillAndLeaveEarlierObjectsAlone) {
  test::PdfBuilder pdf;
  const std::string tiles = "/PatternType 1/BBox[0 0 1 1]/XStep 1/YStep 1/PaintType ";
  const std::string resources =
      "/ColorSpace<</Two[/Indexed/DeviceRGB 1<000000 102030>]/Ink[/Pattern/DeviceRGB]>>"
      "/Pattern<</Own " +
      pdf.AddStream(tiles + "1", "") + "/Bare " + pdf.AddStream(tiles + "2", "") + ">>";
  // Red is the lowest byte of the value: "1 0 0 rg" gives 0x0000FF, and the palette entry 102030
  // gives 0x302010. An unknown space leaves the RGB of the earlier "rg" current, so the "0 0 1 sc"
  // after it is blue. The tile "Bare" has no colours of its own and takes the three components
  // before its name.
  const std::pair<const char*, uint32_t> cases[] = {
      {"1 0 0 rg 0 0 1 RG", 0x0000FF},
      {"g", 0x000000},
      {".5 .5 rg", 0x00FF00},
      {"/DeviceGray cs", 0x000000},
      {"/Nowhere cs 0 0 1 sc", 0xFF0000},
      {"1 sc", 0x00FF00},
      {"/Two cs 1 scn", 0x302010},
      {"/Pattern cs /Own scn", 0xBFBFBF},
      {"/Ink cs 1 0 1 /Bare scn", 0xFF00FF},
      {"/Nowhere scn", 0x00FF00},
  };
  for (const auto& [operators, expected] : cases) {
    const TestContent page("0 1 0 rg 0 0 1 1 re f " + std::string(operators) + " 0 0 1 1 re f", resources,
                           pdf);
    // The first object was painted before the row's operators ran, so it must stay green whatever
    // they do to the state.
    EXPECT_EQ(page[0].color_state->fill_value, 0x00FF00) << operators;
    EXPECT_EQ(page[1].color_state->fill_value, expected) << operators;
  }
}

TEST(StateOperators, NormaliseDashesAndWidths) {
  // The negative gap becomes 0, which makes the pattern 3 long; phase 7 is two whole rounds and 1.
  // The cap 1.5 is cut to 1, which is round. A pattern of zeros alone would never advance and
  // counts as a solid line.
  const TestContent page("7000000 w 1.5 J 9 j [3 -2] 7 d 0 0 1 1 re S [0 0] 5 d 0 0 1 1 re S");
  const CJXQ_StrokeStyleData& style = *page[0].stroke_style;
  EXPECT_EQ(style.line_width, 10);
  EXPECT_EQ(style.line_cap, pdf::LineCap::Round);
  EXPECT_EQ(style.line_join, pdf::LineJoin::Miter);
  EXPECT_THAT(style.dashes, ElementsAre(3, 0));
  EXPECT_EQ(style.dash_phase, 1);
  EXPECT_TRUE(page[1].stroke_style->dashes.empty());
}

TEST(StateOperators, ExtGStateAppliesItsEntriesInAnyOrder) {
  // "op" stands before "OP" and "TR2" before "TR", so that an entry read later must not override
  // the one that has precedence. In B "OP" stands alone and therefore sets the fill as well.
  const TestContent page(
      "2 0 0 2 0 0 cm /A gs BT (a) Tj /B gs (b) Tj",
      "/ExtGState<</A<</op false/OP true/TR2/Identity/TR<<>>/CA 1.5/ca -.2/BM[/Multiply]"
      "/SMask<</S/Alpha>>/LW 3/D[[2 1]4]/Font[/M 7]>>/B<</SMask/None/BM/ColorBurn/OP true>>>>");
  const CJXQPDF_ExtGStateData& first = *page[0].general_state;
  EXPECT_TRUE(first.stroke_overprint && !first.fill_overprint);
  EXPECT_EQ(first.transfer_function, nullptr);
  EXPECT_EQ(first.stroke_alpha, 1);
  EXPECT_EQ(first.fill_alpha, 0);
  EXPECT_EQ(first.blend_mode, BlendType::Multiply);
  // The mask remembers the matrix in force at its "gs", here the doubling.
  EXPECT_TRUE(first.soft_mask && first.soft_mask_matrix.a == 2);
  EXPECT_EQ(page[0].stroke_style->line_width, 3);
  EXPECT_EQ(page[0].stroke_style->dash_phase, 1);
  EXPECT_EQ(page.Text(0).GetFontSize(), 7);

  const CJXQPDF_ExtGStateData& second = *page[1].general_state;
  EXPECT_TRUE(second.fill_overprint && !second.soft_mask);
  EXPECT_EQ(second.blend_mode, BlendType::ColorBurn);
  EXPECT_TRUE(page->IsBackgroundAlphaNeeded());
}

TEST(MarkedContent, EveryEndMatchesItsBeginning) {
  // The first "EMC" has nothing to close. D and E lack usable properties but are opened all the
  // same; otherwise their two ends would close A before the second rectangle.
  const TestContent page(
      "EMC /A BMC /B <</N[1[2]]>> BDC /C /Known BDC 0 0 1 1 re f EMC EMC "
      "/D /Unknown BDC /E <</N>> BDC EMC EMC 0 0 1 1 re f EMC 0 0 1 1 re f",
      "/Properties<</Known<</N 5>>>>");
  const CJXQPDF_ContentMarks& marks = page[0].content_marks;
  ASSERT_EQ(marks.GetItems().size(), 3);
  EXPECT_EQ(marks.LookupMark("A")->GetProperties(), nullptr);
  EXPECT_EQ(marks.LookupMark("B")->GetProperties()->GetArrayFor("N")->GetArrayAt(1)->GetIntegerAt(0), 2);
  EXPECT_EQ(marks.LookupMark("C")->GetProperties()->GetIntegerFor("N"), 5);
  EXPECT_THAT(page[1].content_marks.GetItems(),
              ElementsAre(testing::Field(&CJXQPDF_MarkedContentItem::name, "A")));
  EXPECT_TRUE(page[2].content_marks.IsNull());
}

TEST(Forms, InheritStateAndResourcesSeparateOrInPlace) {
  test::PdfBuilder pdf;
  const std::string form = pdf.AddStream("/Subtype/Form/Matrix[2 0 0 2 0 0]/BBox[0 0 5 5]",
                                         "0 0 9 9 re f /Half gs 0 0 1 rg 0 0 1 1 re f Q Q");
  const std::string content = "q 1 0 0 rg 1 0 0 1 100 0 cm /X Do 0 0 1 1 re f";
  const std::string resources = "/XObject<</X " + form + ">>/ExtGState<</Half<</ca .5>>>>";

  const TestContent separate(content, resources, pdf);
  const CJXQPDF_Form& inner = *separate.Form(0).form;
  // The rectangle of 9 is doubled to 18 by the form's matrix and then moved by 100.
  EXPECT_EQ(separate[0].GetPaintedBox(), (CJXQ_FloatRect{100, 118, 0, 18}));
  // The inner clip is the box of 5, doubled. It lacks the shift by 100, which belongs to the form
  // object.
  EXPECT_EQ(inner.GetObjectAtIndex(0)->clip_path.GetClipBox(), (CJXQ_FloatRect{0, 10, 0, 10}));
  EXPECT_EQ(inner.GetObjectAtIndex(0)->color_state->fill_value, 0x0000FF);
  EXPECT_EQ(inner.GetObjectAtIndex(1)->general_state->fill_alpha, 0.5f);
  EXPECT_TRUE(inner.IsCompletelyParsed());

  const TestContent in_place(content, resources, pdf, {.separate_forms = false});
  EXPECT_EQ(in_place[0].GetPaintedBox(), separate[0].GetPaintedBox());
  EXPECT_EQ(in_place[0].clip_path.GetClipBox(), (CJXQ_FloatRect{100, 110, 0, 10}));
  // Whichever way the form ran, its blue and its matrix must be gone afterwards; the page's red
  // and its shift remain. In place, the form's own two objects come first, hence index 2.
  for (const CJXQPDF_PageObject* after : {&separate[1], &in_place[2]}) {
    EXPECT_EQ(after->GetPaintedBox(), (CJXQ_FloatRect{100, 101, 0, 1}));
    EXPECT_EQ(after->color_state->fill_value, 0x0000FF);
  }
}

TEST(Forms, TheContentOfAGroupStartsOpaque) {
  test::PdfBuilder pdf;
  const std::string form = pdf.AddStream("/Subtype/Form/Group<</S/Transparency/K true>>", "0 0 9 9 re f");
  const TestContent page("/G gs /X Do", "/XObject<</X " + form + ">>/ExtGState<</G<</ca .5/BM/Screen>>>>",
                         pdf);
  const CJXQPDF_Form& group = *page.Form(0).form;
  EXPECT_TRUE(group.GetTransparency().knockout);
  // The half alpha stays with the form object. If the content inherited it too, it would be
  // applied twice.
  EXPECT_EQ(page[0].general_state->fill_alpha, 0.5f);
  EXPECT_EQ(group.GetObjectAtIndex(0)->general_state->fill_alpha, 1);
  EXPECT_EQ(group.GetObjectAtIndex(0)->general_state->blend_mode, BlendType::Normal);
}

TEST(Forms, AGlyphProcedureTellsItsMetrics) {
  test::TestDocument document;
  CJXQPDF_Form form(document.get(), document.Add(test::ParseStream("<<>>", "500 0 0 -10 400 700 d1 /I Do")));
  pdf::Type3GlyphMetrics glyph;
  form.ParseContent({.glyph = &glyph});
  // The numbers are thousandths of the operands, -10 becoming -10'000. The second operand, the
  // vertical advance, is not kept.
  EXPECT_THAT(glyph, testing::FieldsAre(false, true, 500'000, 0, -10'000, 400'000, 700'000));
}

TEST(Shadings, CoverTheirClipOrElseThePage) {
  const TestContent page("/S sh /Broken sh 1 2 3 4 re W n /S sh",
                         "/Shading<</Broken<<>>/S<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 1 1]"
                         "/Function<</FunctionType 2/Domain[0 1]/N 1>>>>>>");
  // The broken shading adds no object and does not stop the content.
  ASSERT_EQ(page.size(), 2);
  EXPECT_EQ(page[0].GetPaintedBox(), (CJXQ_FloatRect{0, 200, 0, 200}));
  EXPECT_EQ(page[1].GetPaintedBox(), (CJXQ_FloatRect{1, 4, 2, 6}));
  EXPECT_TRUE(page[1].clip_path);
}

}  // namespace
