/*
 * Tests the reading of outlines, link destinations and page labels, and the dropping of loaded
 * fonts, each on a small PDF built in memory. Results are mostly turned into text and compared as
 * a whole, which checks their order too. The first object added to a builder has number 3, so
 * inserting or moving an Add call shifts the references written in the strings.
 */
#include <gmock/gmock.h>

#include "layout/elements/document_outline.h"
#include "layout/elements/link_destinations.h"
#include "layout/elements/page_labels.h"
#include "layout/input/doc_data_revert.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace layout {
namespace {

using testing::ElementsAre;

std::string Describe(const CJXQDFLR_DestInfo& info) {
  std::string text = "p" + std::to_string(info.page_index) + " z" + std::to_string(int(info.zoom_mode));
  for (const float parameter : info.parameters) text += " " + std::to_string(int(parameter));
  return text;
}

// Object 5 points back to its sibling 4, object 7 to the root 3, and object 8 to itself, so the
// reader must stop at what it has already visited. The entry that leads nowhere is left out, but
// its child "Orphan" keeps level 2. Both entries of level 2 come before "Deep" on level 3.
TEST(Outline, IsReadLevelByLevelThroughCirclesAndDeadEnds) {
  test::PdfBuilder pdf;
  pdf.Add("<</First 4 0 R>>");
  pdf.Add("<</Title(Chapter 1 Introduction)/Dest[0/XYZ 100 700 2 9]/First 6 0 R/Next 5 0 R>>");
  pdf.Add("<</Title(Leads nowhere)/Dest(unknown)/First 7 0 R/Next 4 0 R>>");
  pdf.Add("<</Title(By Name)/A<</S/GoTo/D(known)>>/First 8 0 R>>");
  pdf.Add("<</Title(Orphan)/Dest[1/Fit 5]/First 3 0 R>>");
  pdf.Add("<</Title(Deep)/Dest/known/First 8 0 R>>");
  pdf.AddPage("");
  const std::string page = pdf.AddPage("");
  pdf.AddToCatalog("/Outlines 3 0 R/Names<</Dests<</Names[(known)[" + page + "/FitH 500]]>>>>");
  const test::TestDocument document(pdf.Build());

  CJXQDFLR_OutlineData outline;
  ReadDocumentOutlines(*document, outline);
  std::vector<std::string> lines;
  for (const CJXQDFLR_OutlineEntry& entry : outline.entries) {
    lines.push_back(std::to_string(entry.level) + " " + std::string(entry.title.UTF8Encode()) + " " +
                    Describe(entry.destination));
  }
  // The 9 after XYZ and the 5 after Fit show up as 0, because these modes take three parameters
  // and none.
  EXPECT_THAT(lines, ElementsAre("1 chapter1introduction p0 z1 100 700 2 0", "2 byname p1 z3 500 0 0 0",
                                 "2 orphan p1 z2 0 0 0 0", "3 deep p1 z3 500 0 0 0"));
}

TEST(LinkDestinations, AreKeyedByArrayNameActionOrLink) {
  test::PdfBuilder pdf;
  pdf.Add("[0/FitV 3]");
  pdf.Add("<</S/GoTo/D[0/FitV 4]>>");
  pdf.Add("<</Dest[0/FitV 5]>>");
  // The links get, in turn, the name b, their own number 5, the number 4 of their action, which
  // wins over Dest(a), and the number 3 of their array. The 17 is no dictionary and is skipped.
  pdf.AddPage("", "/Annots[<</Dest(b)>> 5 0 R <</A 4 0 R/Dest(a)>> <</Dest 3 0 R>> 17]");
  // None of these is stored: the first has no number or name for a key, the second is a URI action
  // without a Dest, and the third names an unknown destination.
  pdf.AddPage("", "/Annots[<</Dest[0/Fit]>> <</A<</S/URI/D(a)>>>> <</Dest(missing)>>]");
  pdf.AddPage("", "/Annots[<</A<</S/URI>>/Dest/a>> <</Dest(b)>>]");
  pdf.AddToCatalog("/Dests<</a[1/FitV 6]/b[2/FitR 1 2 3 4]>>");
  const test::TestDocument document(pdf.Build());

  CJXQDFLR_DestStore store;
  const auto collect = [&] {
    for (int cursor = 0; CollectAnnotDestinations(*document, store, cursor);) continue;
    std::vector<std::string> lines;
    for (const auto& [key, info] : store.destinations) {
      lines.push_back(std::to_string(key.object_number) + key.name + " " + Describe(info));
    }
    return lines;
  };
  // The store is not emptied between the two readings. The second one skips page 2, so the entry
  // "a", which only that page supplies, must survive from the first.
  store.only_page = 2;
  EXPECT_THAT(collect(), ElementsAre("0a p1 z4 6 0 0 0", "0b p2 z5 1 2 3 4"));
  store.only_page = -1;
  EXPECT_THAT(collect(), ElementsAre("3 p0 z4 3 0 0 0", "4 p0 z4 4 0 0 0", "5 p0 z4 5 0 0 0",
                                     "0a p1 z4 6 0 0 0", "0b p2 z5 1 2 3 4"));
}

TEST(PageLabels, SayWhetherTheyDifferFromThePageNumbers) {
  // The expected text holds label, index and number of each page. In the last case the third page
  // is labelled 1 but has number 3, which makes the labels custom; the longest is "ii".
  const std::tuple<const char*, const char*, bool, size_t> cases[] = {
      {"", "", false, 0},
      {"/PageLabels<</Nums[0<</S/D>>1<<>>]>>", "1,0,1 2,1,2 3,2,3 ", false, 1},
      {"/PageLabels<</Nums[0<</S/r>>2<</S/D>>]>>", "i,0,1 ii,1,2 1,2,3 ", true, 2},
  };
  for (const auto& [entries, expected, custom, longest] : cases) {
    test::PdfBuilder pdf;
    for (int page = 0; page < 3; ++page) pdf.AddPage("");
    pdf.AddToCatalog(entries);
    CJXQDFLR_PageLabelData labels;
    ReadPageLabels(*test::TestDocument(pdf.Build()), labels);

    CJXQ_WideString all;
    for (const auto& entry : labels.entries)
      all += entry.label + u"," + entry.index + u"," + entry.number + u" ";
    EXPECT_EQ(all.UTF8Encode(), expected);
    EXPECT_EQ(std::pair(labels.has_custom_labels, labels.longest_label), std::pair(custom, longest));
  }
}

TEST(DocDataRevert, DropsOnlyWhatIsNewAndIdle) {
  test::PdfBuilder pdf;
  for (int font = 0; font < 3; ++font) pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
  pdf.AddPage("");
  const test::TestDocument document(pdf.Build());
  const auto load = [&](int number) {
    return document->LoadFont(document->GetIndirectObject(number)->GetDict());
  };

  // A weak pointer lets go of the font at once, so it shows whether the document still holds it.
  // This font is loaded before the revert object exists and must outlive all calls below.
  const std::weak_ptr<CJXQPDF_Font> old = load(3);
  CJXQDFLR_DocDataRevert revert(*document);
  load(3);
  const std::weak_ptr<CJXQPDF_Font> idle = load(4);
  const std::shared_ptr<CJXQPDF_Font> held = load(5);
  EXPECT_FALSE(revert.Revert(2));
  EXPECT_FALSE(idle.expired());
  EXPECT_TRUE(revert.Revert(1));
  EXPECT_TRUE(idle.expired());
  const std::weak_ptr<CJXQPDF_Font> idle_again = load(4);
  EXPECT_FALSE(revert.RevertCaches(3));
  EXPECT_FALSE(idle_again.expired());
  EXPECT_TRUE(revert.RevertCaches(2));
  EXPECT_TRUE(idle_again.expired());
  EXPECT_FALSE(old.expired());
  EXPECT_EQ(load(5), held);
}

}  // namespace
}  // namespace layout
