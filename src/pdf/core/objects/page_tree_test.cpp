/*
 * Builds small page trees from node texts and checks the page count, the page at each index and
 * the way back from object number to index. The cases cover sound trees as well as wrong counts,
 * lost kids and circles, and a last test covers branches that are shared many times over.
 */
#include <gmock/gmock.h>

#include "testing/test_document.h"

namespace {

// The nodes become objects 3, 4, ...; the first is the root.
test::TestDocument WithPageTree(const std::vector<std::string>& nodes) {
  test::TestDocument document;
  for (const std::string& node : nodes) document.Add(node);
  document->GetRoot()->SetReferenceFor("Pages", document.get(), 3);
  // Comes after "Pages" is set, since the pages have to be counted from the new root.
  document->ReloadPages();
  return document;
}

TEST(PageTree, GivesPagesInOrder) {
  struct Case {
    const char* what;
    std::vector<std::string> nodes;
    std::vector<uint32_t> pages;  // 0: lost
  };
  // In the nested case the root's kids are page 5 and branch 4, whose own kids are 7 and 6, hence
  // 5, 7, 6.
  const Case cases[] = {
      {"nested",
       {"<</Count 3/Kids[5 0 R 4 0 R]>>", "<</Count 2/Kids[7 0 R 6 0 R]>>", "<<>>", "<<>>", "<<>>"},
       {5, 7, 6}},
      {"senseless counts",
       {"<</Count 2000000/Kids[4 0 R 6 0 R]>>", "<</Count -1/Kids[5 0 R]>>", "<<>>", "<<>>"},
       {5, 6}},
      {"a branch without a count", {"<</Count 1/Kids[4 0 R]>>", "<</Kids[5 0 R]>>", "<<>>"}, {5}},
      {"an empty branch", {"<</Count 1/Kids[4 0 R 5 0 R]>>", "<</Count 0/Kids[]>>", "<<>>"}, {5}},
      {"a lost kid keeps its place", {"<</Count 2/Kids[99 0 R 4 0 R]>>", "<<>>"}, {0, 4}},
      {"its own kid", {"<</Kids[3 0 R 4 0 R]>>", "<<>>"}, {4}},
      {"a circle", {"<</Count 1/Kids[4 0 R]>>", "<</Count 1/Kids[3 0 R]>>"}, {0}},
      {"the root is the page", {"<</Type/Page>>"}, {3}},
      {"a count without kids", {"<</Count 2>>"}, {0, 0}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestDocument document = WithPageTree(c.nodes);
    const int count = document->GetPageCount();
    ASSERT_EQ(count, std::ssize(c.pages));
    // Going backwards makes the first search one for the last page, with no earlier search to
    // build on.
    for (int index = count - 1; index >= 0; --index) {
      const CJXQPDF_Dictionary* page = document->GetPage(index);
      EXPECT_EQ(page ? page->GetObjNum() : 0, c.pages[index]);
      // For a lost page this asks for number 0, which has the index -1.
      EXPECT_EQ(document->GetPageIndex(c.pages[index]), page ? index : -1);
    }
    EXPECT_FALSE(document->GetPage(count));
    EXPECT_EQ(document->GetPageIndex(1), -1);
  }
}

// Each of the 96 nodes names the next one twice, so following every path would mean 2^96 visits.
// The last names object 99, which does not exist, so no page is found.
TEST(PageTree, SharedBranchesDoNotMultiplyTheWork) {
  std::vector<std::string> nodes;
  for (int next = 4; next < 100; ++next) {
    nodes.push_back(CJXQ_ByteString::Format("<</Kids[%d 0 R %d 0 R]>>", next, next));
  }
  EXPECT_EQ(WithPageTree(nodes)->GetPageCount(), 0);
}

}  // namespace
