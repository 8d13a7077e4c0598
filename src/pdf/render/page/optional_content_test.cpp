/*
 * Checks the visibility rules by asking a context directly about groups and memberships, and then
 * by drawing a page on which hidden content must leave no trace.
 */
#include "pdf/render/page/optional_content.h"

#include <gtest/gtest.h>

#include <string>

#include "pdf/core/objects/object.h"
#include "testing/test_rendering.h"

namespace {

TEST(OptionalContent, JudgesGroupsAndMemberships) {
  struct Case {
    const char* what;
    std::string asked;  // object 5; the default configuration shows group 3 and hides group 4
    bool visible;
    std::string configuration = "/D<</OFF[4 0 R]>>";
    OCUsage usage = OCUsage::View;
  };
  // Speaks only of printing, so the same group shows when viewed and is hidden when printed.
  const std::string unprinted = "/Usage<</Print<</PrintState/OFF>>>>";
  const Case cases[] = {
      {"off wins over on", "", false, "/D<</ON[5 0 R]/OFF[5 0 R]>>"},
      {"base state", "", false, "/D<</BaseState/OFF>>"},
      {"on wins over the base state", "", true, "/D<</BaseState/OFF/ON[5 0 R]>>"},
      {"not meant for viewing", "/Intent/Design", true, "/D<</OFF[5 0 R]>>"},
      {"an alternate configuration comes first", "", false,
       "/D<<>>/Configs[<</Intent/Design>><</OFF[5 0 R]>>]"},
      {"unprinted, when viewing", unprinted, true},
      {"unprinted, when printing", unprinted, false, "/D<<>>", OCUsage::Print},
      {"printing falls back on viewing", "/Usage<</View<</ViewState/OFF>>>>", false, "/D<<>>",
       OCUsage::Print},
      {"any on", "/Type/OCMD/OCGs[4 0 R 3 0 R]", true},
      {"all on", "/Type/OCMD/P/AllOn/OCGs[3 0 R 4 0 R]", false},
      {"any off", "/Type/OCMD/P/AnyOff/OCGs[3 0 R]", false},
      {"all off", "/Type/OCMD/P/AllOff/OCGs[4 0 R]", true},
      {"and", "/Type/OCMD/VE[/And 3 0 R 3 0 R 4 0 R]", false},
      {"or, not", "/Type/OCMD/OCGs 4 0 R/VE[/Or 4 0 R[/Not 4 0 R]]", true},
      {"an expression in itself", "/Type/OCMD/VE 6 0 R", false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestDocument document;
    // The strings refer to objects by number, so the order counts: these two become 3 and 4, the
    // asked one 5 and the expression 6.
    document.Add("<</Type/OCG>>");
    document.Add("<</Type/OCG>>");
    const CJXQPDF_Dictionary* asked = document.Add("<<" + c.asked + ">>")->GetDict();
    // Its operands are the array itself. While it is being evaluated it counts as hidden, so the
    // "Or" finds nothing visible and ends with false.
    document.Add("[/Or 6 0 R 6 0 R 6 0 R]");
    document->GetRoot()->SetFor(
        "OCProperties",
        test::ParseObject("<</OCGs[3 0 R 4 0 R 5 0 R]" + c.configuration + ">>", document.get()));
    EXPECT_EQ(CJXQPDF_OCContext(*document, c.usage).IsGroupVisible(asked), c.visible);
  }
}

// The hidden mark is nested in a visible one at x 20 to 30, while the form at 40 and the image at
// 60 name the hidden group in their own dictionaries. Each would leave dark pixels if drawn, so
// the probes at 25, 45 and 65 expect white. The square at the origin shows that the page was drawn
// at all.
TEST(OptionalContent, HidesMarkedObjectsFormsAndImages) {
  test::PdfBuilder pdf;
  pdf.Add("<</Type/OCG>>");
  pdf.Add("<</Type/OCG>>");
  pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]/OC 4 0 R", "40 0 10 10 re f");
  pdf.AddStream("/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/OC 4 0 R", "0");
  pdf.AddToCatalog("/OCProperties<</OCGs[3 0 R 4 0 R]/D<</OFF[4 0 R]>>>>");
  const test::TestContent page(
      "/OC/On BDC 0 0 10 10 re f /OC/Off BDC 20 0 10 10 re f EMC EMC /X Do 10 0 0 10 60 0 cm /I Do",
      "/Properties<</On 3 0 R/Off 4 0 R>>/XObject<</X 5 0 R/I 6 0 R>>", pdf);
  const CJXQ_DIBitmap picture = test::Render(*page);
  EXPECT_TRUE(test::Shows(picture, {5, 5, 0}));
  for (const int x : {25, 45, 65}) EXPECT_TRUE(test::Shows(picture, {x, 5, 0xFFFFFF}));
}

}  // namespace
