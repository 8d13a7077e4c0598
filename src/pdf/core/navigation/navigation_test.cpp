/*
 * Checks how actions, destinations, name trees, number trees and page labels are read from a
 * document. A test builds a small document or parses an object from PDF source text, passes it to
 * the functions or tree classes, and compares the answers, mostly with a table of cases. The tests
 * share only WithCatalog, which supplies two pages and the catalog entries asked for.
 */
#include <gmock/gmock.h>

#include "pdf/core/navigation/actions.h"
#include "pdf/core/navigation/destinations.h"
#include "pdf/core/navigation/name_tree.h"
#include "pdf/core/navigation/number_tree.h"
#include "pdf/core/navigation/page_labels.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

// Also puts a /Dests dictionary into the catalog, where the destination old leads to the second
// page, index 1.
test::TestDocument WithCatalog(std::string_view entries) {
  test::PdfBuilder pdf;
  pdf.AddPage("");
  const std::string second_page = pdf.AddPage("");
  pdf.AddToCatalog("/Dests<</old<</D[" + second_page + "/FitH 700]>>>>");
  pdf.AddToCatalog(entries);
  return test::TestDocument(pdf.Build());
}

TEST(Navigation, ActionsLeadToTheirDestinations) {
  // The second leaf gives its limits in reverse, z before c, and the key c must still be found in
  // it.
  const test::TestDocument document = WithCatalog(
      "/Names<</Dests<</Kids[<</Limits[(a)(b)]/Names[(a)[5/Fit]]>>"
      "<</Limits[(z)(c)]/Names[(c)[6/Fit]]>>]>>>>");
  struct Case {
    const char* action;
    int page;
    pdf::ZoomMode mode;
    float first_parameter;
  };
  // A reference to something other than a page gives -1, while a missing name gives page 0 and
  // mode Unknown. The Launch case names c, which exists, so only the action's type can rule it
  // out.
  const Case cases[] = {
      {"<</S/GoTo/D(c)>>", 6, pdf::ZoomMode::Fit, 0},
      {"<</S/GoTo/D/old>>", 1, pdf::ZoomMode::FitH, 700},
      {"<</S/GoToR/D[3/XYZ 10 20 0]>>", 3, pdf::ZoomMode::XYZ, 10},
      {"<</S/GoTo/D[1 0 R/Odd]>>", -1, pdf::ZoomMode::Unknown, 0},
      {"<</S/GoTo/D(missing)>>", 0, pdf::ZoomMode::Unknown, 0},
      {"<</S/Launch/D(c)>>", 0, pdf::ZoomMode::Unknown, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.action);
    const auto action = test::ParseDictionary(c.action, document.get());
    const CJXQPDF_Array* destination = ActionGetDest(action.get(), *document);
    EXPECT_EQ(DestGetPageIndex(destination, *document), c.page);
    EXPECT_EQ(DestGetZoomMode(destination), c.mode);
    EXPECT_EQ(DestGetParam(destination, 0), c.first_parameter);
  }
}

TEST(Navigation, WhateverStandsForAnActionHasAType) {
  struct Case {
    const char* action;
    std::string_view type;
    std::u16string_view script;
  };
  // A bare array or string is a destination in place of an action and counts as GoTo. Rendition
  // has a JS entry too, yet no script is expected from it.
  const Case cases[] = {{"[0 /Fit]", "GoTo", u""},
                        {"(chapter)", "GoTo", u""},
                        {"<</S/JavaScript/JS(x)>>", "JavaScript", u"x"},
                        {"<</S/Rendition/JS(x)>>", "Rendition", u""},
                        {"7", "", u""}};
  for (const Case& c : cases) {
    const pdf::ObjectPtr action = test::ParseObject(c.action);
    EXPECT_EQ(ActionGetType(*action), c.type);
    EXPECT_EQ(ActionGetJavaScript(*action), c.script);
  }
}

TEST(Navigation, TreesThatContainThemselvesEnd) {
  test::TestDocument document;
  // Object 3 lists itself twice before the one leaf, so a search that followed the cycle would
  // double its work at each level.
  const CJXQPDF_Dictionary* root =
      document.Add("<</Kids[3 0 R 3 0 R <</Names[(k)1]/Nums[4 2]>>]>>")->GetDict();
  EXPECT_TRUE(NameTreeSearchNode(root, "k").value);
  EXPECT_FALSE(NameTreeSearchNode(root, "other").value);
  EXPECT_TRUE(CJXQPDF_NumberTree(root).LookupAtOrBelow(4));
  EXPECT_FALSE(CJXQPDF_NumberTree(root).LookupAtOrBelow(3));
}

TEST(Navigation, PageLabels) {
  const test::TestDocument document = WithCatalog(
      "/PageLabels<</Kids[<</Limits[2 10]/Nums[2<</S/r>>10<</P(A-)/S/D/St 8>>]>>"
      "<</Limits[20 40]/Nums[20<</S/A/St 26>>30<</S/R/St 1999>>40<</P(Cover)>>]>>]>>");
  // Page 1 comes before the first range and gets its plain number; 19 lies between the two leaves
  // and still belongs to the range from 10.
  const std::pair<int, std::string_view> cases[] = {{1, "2"},  {2, "i"},   {5, "iv"},       {19, "A-17"},
                                                    {20, "Z"}, {21, "AA"}, {30, "MCMXCIX"}, {1000, "Cover"}};
  for (const auto& [index, label] : cases) EXPECT_EQ(PageLabelGetLabel(*document, index).UTF8Encode(), label);
}

TEST(Navigation, FilesAndAddressesOfActions) {
  const test::TestDocument document = WithCatalog("/URI<</Base(base/)>>");
  const std::pair<const char*, std::string_view> cases[] = {
      {"<</S/GoToR/F(a)>>", "a"},
      {"<</S/Launch/F<</F(plain)/UF<FEFF002F00E9>>>>>", "/é"},
      {"<</S/ImportData/F<</Unix(/dir/a.fdf)>>>>", "/dir/a.fdf"},
      {"<</S/Launch/Win<</F(a.exe)>>>>", "a.exe"},
      {"<</S/GoTo/F(a)/URI(b)>>", ""},
      {"<</S/URI/URI(page.html)>>", "base/page.html"},
      {"<</S/URI/URI(mailto:me)>>", "mailto:me"},
  };
  for (const auto& [text, target] : cases) {
    const auto action = test::ParseDictionary(text);
    // Joining both answers also shows that the function not meant for the action returned nothing.
    EXPECT_EQ(ActionGetFilePath(action.get()).UTF8Encode() + ActionGetURI(action.get(), *document), target)
        << text;
  }
}

}  // namespace
