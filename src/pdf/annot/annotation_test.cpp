#include "pdf/annot/annotation.h"

#include <gmock/gmock.h>

#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/annotation_moving.h"
#include "pdf/annot/appearance_maker.h"
#include "pdf/annot/free_text_entries.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

using pdf::AppearanceMode;
using testing::ElementsAre;

// Objects 3 and 4 are appearances with one and two paths; 5 is an "AP" that names the first.
struct AnnotatedPage {
  explicit AnnotatedPage(const std::string& annots, const std::string& page_entries = "")
      : document(Build(annots, page_entries)) {
    page.Load(document.get(), document->GetPage(0));
    list.emplace(page);
  }

  static std::string Build(const std::string& annots, const std::string& page_entries) {
    test::PdfBuilder pdf;
    pdf.AddStream("/BBox[0 0 9 9]", "0 0 1 1 re f");
    pdf.AddStream("/BBox[0 0 9 9]", "0 0 1 1 re f 2 2 1 1 re f");
    pdf.Add("<</N 3 0 R>>");
    pdf.AddPage("", "/Annots[" + annots + "]" + page_entries);
    pdf.AddToCatalog("/AcroForm<</NeedAppearances true>>");
    return pdf.Build();
  }

  CJXQPDF_Annot& operator[](size_t index) { return *list->GetAnnots().at(index); }
  size_t CountPaths(size_t index) { return AnnotGetAppearanceForm((*this)[index], page)->CountObjects(); }

  test::TestDocument document;
  CJXQPDF_Page page;
  std::optional<CJXQPDF_AnnotList> list;
};

std::vector<float> Numbers(const CJXQPDF_Annot& annot, std::string_view key) {
  std::vector<float> numbers;
  for (const auto& number : *annot.GetDict().GetArrayFor(key)) numbers.push_back(number->GetNumber());
  return numbers;
}

TEST(AnnotList, NumberedAnnotationsStayWhereOtherListsSeeThem) {
  AnnotatedPage read("<</Subtype/Text>> 7 null 99 0 R <</Subtype/Widget>>");
  ASSERT_EQ(read.list->GetAnnots().size(), 2);
  EXPECT_EQ(read[1].GetDict().GetObjNum(), 0);

  CJXQPDF_AnnotList(read.page).NumberDirectAnnots();
  const CJXQPDF_Object* entry = read.page.GetDict()->GetArrayFor("Annots")->GetObjectAt(4);
  EXPECT_TRUE(entry->IsReference());
  EXPECT_EQ(entry->GetDirect(), &read[1].GetDict())
      << "the first list must not be left with a freed dictionary";
}

TEST(Annotation, KeepsALookThatIsNotStoredWhereverItMoves) {
  AnnotatedPage page("<</Subtype/Widget/AP 5 0 R/Rect[10 10 20 20]>>");
  page[0].appearances.unstored = {.stream = test::ParseStream("<</BBox[0 0 9 9]>>", ""),
                                  .replaces_stored = true,
                                  .rect = {10, 20, 10, 20}};
  EXPECT_EQ(page.CountPaths(0), 0);
  AnnotMoveBy(page[0], {0, -5});
  EXPECT_EQ(page.CountPaths(0), 0);
  EXPECT_EQ(AnnotGetShownRect(page[0]), (CJXQ_FloatRect{10, 20, 5, 15}));
}

TEST(AnnotList, AnAnnotationHasOneListAndMayOutliveIt) {
  AnnotatedPage page("<</AP 5 0 R>> <<>>");
  const pdf::AnnotPtr annot = page.list->GetAnnots()[0];
  EXPECT_EQ(AnnotListInsertAt(*page.list, annot, 1), 0);
  AnnotListRemove(*page.list, annot.get(), pdf::KeepRemoved::Yes);
  EXPECT_EQ(AnnotListIndexOf(*page.list, annot.get()), -1);
  {
    CJXQPDF_AnnotList other(page.page);
    EXPECT_EQ(AnnotListInsertAt(other, annot, 9), 9);
    EXPECT_EQ(AnnotListIndexOf(other, annot.get()), 2);
    page.list.reset();
    EXPECT_TRUE(AnnotGetAppearanceForm(*annot, page.page));
  }
  EXPECT_FALSE(annot->GetDocument());
  EXPECT_FALSE(AnnotGetAppearanceForm(*annot, page.page));
}

TEST(Annot, ChoosesTheAppearanceByModeAndState) {
  const struct {
    const char* entries;
    AppearanceMode mode;
    uint32_t stream;
  } cases[] = {
      {"/AP<</N 3 0 R/D 4 0 R>>", AppearanceMode::Down, 4},
      {"/AP<</N 3 0 R/D 4 0 R>>", AppearanceMode::Rollover, 3},
      {"/AP<</N<</Off 3 0 R/Yes 4 0 R>>>>/AS/Off/V/Yes", AppearanceMode::Normal, 3},
      {"/AP<</N<</Off 3 0 R/Yes 4 0 R>>>>/Parent<</V/Yes>>", AppearanceMode::Normal, 4},
      {"/AP<</N<</Off 3 0 R/Yes 4 0 R>>>>/Parent<</AS/Yes>>", AppearanceMode::Normal, 4},
      {"/AP<</N<</Off 3 0 R/Yes 4 0 R>>>>/V/Other", AppearanceMode::Normal, 3},
      {"/AP<</N<</Off 3 0 R>>>>/AS/Other", AppearanceMode::Normal, 0},
      {"/AP<</N 7>>", AppearanceMode::Normal, 0},
  };
  for (const auto& c : cases) {
    AnnotatedPage page(std::string("<<") + c.entries + ">>");
    const CJXQPDF_Stream* stream = AnnotGetAppearanceStream(page[0].GetDict(), c.mode);
    EXPECT_EQ(stream ? stream->GetObjNum() : 0, c.stream) << c.entries;
  }
}

TEST(Annot, StoringAnAppearanceLeavesThoseOfOthersAlone) {
  AnnotatedPage page("<</Subtype/Stamp/Name/A/AP 5 0 R>> <</AP 5 0 R>> <</Subtype/Stamp/Name/A>>");
  const auto old_form = AnnotGetAppearanceForm(page[0], page.page);
  EXPECT_EQ(AnnotGetAppearanceForm(page[0], page.page), old_form);

  AnnotSetAppearanceStream(page[0], AppearanceMode::Normal, "0 0 1 1 re f 0 0 2 2 re f");
  ASSERT_TRUE(AnnotShareSiblingAppearance(page[2]));
  AnnotSetAppearanceStream(page[0], AppearanceMode::Normal, "");
  EXPECT_THAT((std::array{page.CountPaths(0), page.CountPaths(1), page.CountPaths(2)}), ElementsAre(0, 1, 2));
  EXPECT_EQ(old_form->CountObjects(), 1);

  const uint32_t last_number = page.document->GetLastObjNum();
  AnnotSetAppearanceStream(page[0], AppearanceMode::Normal, "n");
  EXPECT_EQ(page.document->GetLastObjNum(), last_number) << "a stream of its own is rewritten";
}

TEST(Annot, InkMarkupKeepsTheDigestOfItsAppearance) {
  AnnotatedPage page("<</InkML<<>>/MK<<>>>>");
  AnnotSetAppearanceStream(page[0], AppearanceMode::Normal, "0 0 m");
  EXPECT_EQ(page[0].GetDict().GetDictFor("InkML")->GetStringFor("Md5"), "076d9c998b41dde6d5775e9ce8cde5a3");
}

TEST(AnnotEntries, FallBackWhereEntriesAreMissingOrOdd) {
  AnnotatedPage page(
      "<</Rect[100 200 50 20]/BS<<>>/Border[0 0 2]/CA 0.5>>"
      "<</Kids[<</Rect[9 9 9 9]>> <</Subtype/Widget/Rect[1 2 3 4]>>]/CA 1.01>>");
  EXPECT_EQ(AnnotGetRectFromDict(page[0]), CJXQ_FloatRect::FromCorners(50, 20, 100, 200));
  EXPECT_EQ(AnnotGetRectFromDict(page[1]), CJXQ_FloatRect::FromCorners(1, 2, 3, 4));
  EXPECT_EQ(AnnotGetBorderWidth(page[0]), 2);
  EXPECT_EQ(AnnotGetBorderWidth(page[1]), 1);
  EXPECT_EQ(AnnotAlphaByte(page[0]), 127);
  EXPECT_EQ(AnnotAlphaByte(page[1]), 255);
  for (int alpha = 0; alpha <= 255; ++alpha) {
    AnnotSetOpacity(page[0], alpha);
    ASSERT_EQ(AnnotAlphaByte(page[0]), alpha);
  }
}

TEST(AnnotEntries, CloudsAroundACalloutLeaveItsBoxInPlace) {
  AnnotatedPage page("<</Subtype/FreeText/IT/FreeTextCallout/Rect[0 0 100 50]/RD[40 1 1 1]>>");
  for (int round = 0; round < 2; ++round) {
    AnnotSetBorderEffect(page[0], 1);
    EXPECT_THAT(Numbers(page[0], "Rect"),
                testing::Pointwise(testing::FloatNear(0.01), {0., -4.09, 104.09, 54.09}));
    EXPECT_THAT(Numbers(page[0], "RD"),
                testing::Pointwise(testing::FloatNear(0.01), {40., 5.09, 5.09, 5.09}));
  }
  AnnotSetBorderStyle(page[0], std::array{3, 2});
  EXPECT_FALSE(AnnotGetBorderEffect(page[0]));
  EXPECT_THAT(AnnotGetBorderDash(page[0]), ElementsAre(3, 2));
}

TEST(AnnotEntries, QuadrilateralsFollowTheWritingDirection) {
  const struct {
    const char* page;
    float height;
    std::vector<float> corners;
  } cases[] = {
      {"", 20, {10, 0, 20, 0, 10, 20, 20, 20}},
      {"", 21, {20, 21, 20, 0, 10, 21, 10, 0}},
      {"/Rotate 90", 5, {10, 5, 10, 0, 20, 5, 20, 0}},
  };
  for (const auto& c : cases) {
    AnnotatedPage page("<</Rect[0 0 1 1]>>", c.page);
    AnnotAddQuadPoints(page[0], {10, 20, 0, c.height});
    EXPECT_EQ(Numbers(page[0], "QuadPoints"), c.corners);
    EXPECT_THAT(Numbers(page[0], "Rect"), ElementsAre(0, 0, 20, c.height));
  }
}

TEST(FreeTextEntries, ApplyToTheirKindsOnly) {
  AnnotatedPage page(
      "<</Subtype/FreeText/IT/FreeTextCallout/DA(/F 9 Tf 0 g)>>"
      "<</Subtype/FreeText/IT/FreeTextTypewriter/DA(/F 9 Tf)>>");
  for (size_t i : {0, 1}) {
    AnnotSetDAFontSize(page[i], 11);
    AnnotSetDATextColor(page[i], pdf::RgbColor(1, 0, 0));
    AnnotSetCalloutSecondPoint(page[i], {9, 9});  // too early
    AnnotSetCalloutFirstPoint(page[i], {1, 2});
    AnnotSetCalloutSecondPoint(page[i], {3, 4});
    AnnotSetCalloutFirstPoint(page[i], {5, 6});
  }
  EXPECT_EQ(page[0].GetDict().GetStringFor("DA"), "1 0 0 rg /F 11 Tf ");
  EXPECT_THAT(Numbers(page[0], "CL"), ElementsAre(5, 6, 3, 4));
  EXPECT_EQ(page[1].GetDict().GetStringFor("DA"), "/F 9 Tf");
  EXPECT_FALSE(page[1].GetDict().KeyExist("CL"));
}

}  // namespace
