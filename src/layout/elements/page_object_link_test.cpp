/*
 * Checks boxes, content bytes, digests and known colours on one small page, whose first two
 * objects are the same image and whose third is a form that shows it again. The fixture builds the
 * page, then a context, then a chain of links from the page through the form to the image inside
 * it. The expected page boxes follow from the two matrices on that chain; a rect lists left,
 * right, bottom, top.
 */
#include "layout/elements/page_object_link.h"

#include <gtest/gtest.h>

#include "layout/elements/content_digest.h"
#include "layout/elements/content_element.h"
#include "pdf/page/form_object.h"
#include "testing/test_content.h"

namespace layout {
namespace {

using Rect = CJXQDFLR_Rect;

// One image: twice on the page, and once in a form.
class PageObjectLink : public testing::Test {
 protected:
  static test::TestContent MakePage() {
    test::PdfBuilder pdf;
    const std::string grey = "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray";
    const std::string image = pdf.AddStream(grey + "/SMask " + pdf.AddStream(grey, "m"), "i");
    // The form has no resources of its own, so its /I is looked up in those of the page.
    const std::string form = pdf.AddStream("/Subtype/Form/BBox[0 0 99 99]", "20 0 0 10 1 2 cm /I Do");
    return test::TestContent("/I Do q 5 0 0 5 0 0 cm /I Do Q 2 0 0 2 100 50 cm /X Do",
                             "/XObject<</I " + image + "/X " + form + ">>", pdf);
  }

  // Members are initialised in this order, and the later ones use those above them.
  test::TestContent page_ = MakePage();
  ContextRef context_ = MakeCounted<CJXQDFLR_RecognizeContext>(*page_);
  LinkRef root_ = CreatePageElement(*context_);
  LinkRef form_ = CreatePageObjectElement(root_, page_[2], 2);
  LinkRef in_form_ = CreatePageObjectElement(form_, *page_.Form(2).form->GetObjectAtIndex(0), 2);
};

TEST_F(PageObjectLink, BoxesGoThroughFormsAndFollowThePageWhenItTurns) {
  EXPECT_EQ(in_form_->GetBBox(Space::kObject), (Rect{0, 1, 0, 1}));
  // The image fills 1 to 21 by 2 to 12 in the form; doubled and shifted by 100, 50 that is 102 to
  // 142 by 54 to 74. The first quarter turn takes x, y to y, 200 - x, hence 54 to 74 by 58 to 98.
  const Rect by_rotation[] = {{102, 142, 54, 74}, {54, 74, 58, 98}, {58, 98, 126, 146}, {126, 146, 102, 142}};
  for (context_->rotation = 0; context_->rotation < 4; ++context_->rotation) {
    EXPECT_EQ(in_form_->GetBBox(Space::kPage), by_rotation[context_->rotation]);
    EXPECT_EQ(form_->GetBBox(Space::kPage), by_rotation[context_->rotation]);
    EXPECT_EQ(root_->GetBBox(Space::kPage), context_->GetPageRect());
  }
}

TEST_F(PageObjectLink, APictureIsItsPixelsAndItsMask) {
  EXPECT_EQ(CreatePageObjectElement(root_, page_[0], 0)->GetContentBytes(), "im");
  EXPECT_EQ(in_form_->GetContentBytes(), "im");
  EXPECT_EQ(root_->GetContentBytes(), std::nullopt);
}

TEST_F(PageObjectLink, DigestsTellAnImageOnThePageFromTheSameInAForm) {
  const std::optional<ContentDigest> on_page = GetContentDigest(*CreatePageObjectElement(root_, page_[0], 0));
  EXPECT_TRUE(on_page);
  // Drawn five times as large, the image keeps its digest.
  EXPECT_EQ(GetContentDigest(*CreatePageObjectElement(root_, page_[1], 1)), on_page);
  EXPECT_NE(GetContentDigest(*in_form_), on_page);
  EXPECT_EQ(GetContentDigest(*root_), std::nullopt);
}

TEST_F(PageObjectLink, AnAnnotationIsItsAppearanceWithAllItShows) {
  const auto dictionary = test::ParseDictionary("<</Subtype/Stamp/Rect[1 2 3 4]>>");
  const LinkRef stamp = CreateAnnotElement(
      root_, {nullptr, dictionary.get(), {1, 3, 2, 4}, page_.Form(2).form.get()}, 3, nullptr);
  // The stream, BBox and Rect come first, then the nested image, whose soft mask "m" is not added.
  EXPECT_EQ(stamp->GetContentBytes(),
            "20 0 0 10 1 2 cm /I Do"
            "009999"
            "1234"
            "i");
}

class PlainElement final : public CJXQDFLR_ContentElement {
 public:
  explicit PlainElement(LinkRef link)
      : CJXQDFLR_ContentElement(ElementKind::kImage, std::move(link), nullptr) {}
};

TEST_F(PageObjectLink, AnElementTurnsAlikeByBothMeasures) {
  const PlainElement element(in_form_);
  for (const Measure measure : {Measure::kGlyphs, Measure::kFontClipped}) {
    // The box of 40 by 20 turns clockwise about its lower left corner, so it becomes 20 wide and
    // reaches from 54 down to 14.
    EXPECT_EQ(element.GetTurnedBox(measure, {90, CJXQDFLR_Point{102, 54}}), (Rect{102, 122, 14, 54}));
  }
  EXPECT_EQ(element.GetParentPageObject(), &page_[2]);
}

TEST_F(PageObjectLink, AnElementKeepsOnlyAnUndisputedColorOfItsWhole) {
  const PlainElement element(in_form_);
  const Rect part{102, 110, 54, 74}, whole{0, 200, 0, 200};
  EXPECT_FALSE(element.SetKnownColor(part, 1));
  EXPECT_TRUE(element.SetKnownColor(whole, 2));
  EXPECT_EQ(element.GetKnownColor({}), 2);
  EXPECT_EQ(element.GetKnownColor(part), std::nullopt);
  // An empty rect stands for the whole element. A second, different colour for it is refused and
  // also wipes out the first.
  EXPECT_FALSE(element.SetKnownColor({}, 3));
  EXPECT_EQ(element.GetKnownColor(whole), std::nullopt);
}

}  // namespace
}  // namespace layout
