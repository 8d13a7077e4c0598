#include <gmock/gmock.h>
#include <malloc.h>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/link_destinations.h"
#include "layout/elements/page_labels.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/observer.h"
#include "layout/job/page_context.h"
#include "pdf/page/page.h"
#include "pdf/render/page/optional_content.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/test_page.h"

namespace layout {
namespace {

std::string Repeat(int times, const std::string& content) {
  std::string all;
  for (int i = 0; i < times; ++i) all += content + " ";
  return all;
}

// In Courier of 10 units: each character is 6 wide.
std::string Text(const char* direction, int x, int y, size_t characters) {
  return "BT /M 10 Tf " + std::string(direction) + " " + std::to_string(x) + " " + std::to_string(y) +
         " Tm (" + std::string(characters, 'X') + ") Tj ET ";
}
constexpr const char *kLevel = "1 0 0 1", *kUp = "0 1 -1 0", *kUpsideDown = "-1 0 0 -1", *kDown = "0 -1 1 0";

// A page of 200 by 200 units that goes through the parsing step only.
class ParsedPage : public RecognitionObserver {
 public:
  explicit ParsedPage(const std::string& content, const std::string& entries = "")
      : document_(Build(content, entries)) {
    page_.Load(document_.get(), document_->GetPage(0));
    options.observer = this;
  }

  // Returns how often it was paused.
  int Run(IJXQDFLR_CallBack* callback = nullptr) {
    job->Start(&page_, &options);
    int pauses = 0;
    while (job->Continue(callback) == kToBeContinued) ++pauses;
    return pauses;
  }

  CJXQPDF_Document& document() const { return *document_; }
  ElementSpan elements() const { return Content(*job->GetResult()); }

  // A letter for each element, and a dot for each link between it and the page.
  std::string Census() const {
    std::string census;
    int index = 0;
    for (const CJXQDFLR_ContentElement* element : elements()) {
      EXPECT_EQ(element->GetPageObjectIndex(), index++);
      census += element->IsText() ? 't' : element->IsPath() ? 'p' : element->IsImage() ? 'i' : 'a';
      for (auto* link = element->link()->GetParent(); link->GetParent(); link = link->GetParent())
        census += '.';
    }
    return census;
  }

 private:
  static std::string Build(const std::string& content, const std::string& entries) {
    test::PdfBuilder pdf;
    const std::string form = "/Subtype/Form/BBox[0 0 50 50]/Resources 3 0 R";
    pdf.Add(
        "<</Font<</M<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>/Properties<</Off 4 0 R>>"
        "/XObject<</Box 5 0 R/Word 6 0 R/Both 7 0 R/Group 8 0 R/Hidden 12 0 R>>"
        "/ExtGState<</Half<</ca 0.5>>/Multiply<</BM/Multiply>>>>>>");
    pdf.Add("<</Type/OCG/Name(off)>>");
    pdf.AddStream(form, "0 0 20 20 re f");
    pdf.AddStream(form, Text(kLevel, 5, 5, 3));
    pdf.AddStream(form, "/Box Do /Word Do");
    pdf.AddStream(form + "/Group<</S/Transparency>>", "/Half gs 0 0 20 20 re f");
    pdf.AddPage(content, "/Resources 3 0 R" + entries);
    pdf.Add("<</Subtype/Popup/Rect[0 0 9 9]/Open true>>");     // object 11
    pdf.AddStream(form + "/OC 4 0 R", Text(kLevel, 5, 5, 3));  // object 12
    pdf.AddToCatalog("/OCProperties<</OCGs[4 0 R]/D<</OFF[4 0 R]>>>>/PageLabels<</Nums[0<</S/r>>]>>");
    return pdf.Build();
  }

  bool StepFinished(std::string_view, CJXQDFLR_RecognizeContext&) override { return false; }

  const test::TestDocument document_;
  CJXQPDF_Page page_;

 public:
  CJXQDFLR_RecognizeOptions options;
  const std::unique_ptr<IJXQDFLR_Context> job = CreatePageContext();
};

TEST(ParsingProcessor, LinksWhatIsShownInPaintingOrder) {
  const std::string content = "q 2 0 0 2 100 100 cm /Both Do Q BI /W 1 /H 1 /BPC 8 /CS /G ID x EI " +
                              ("/OC /Off BDC /Box Do " + Text(kLevel, 150, 150, 3) + "EMC /Word Do");
  ParsedPage page(content);
  page.Run();
  EXPECT_EQ(page.Census(), "p..t..ip.tt.");

  CJXQPDF_OCContext layers(page.document());
  page.options.optional_content = &layers;
  page.Run();
  EXPECT_EQ(page.Census(), "p..t..it.");

  // Only the enlarged box reaches so far up.
  page.options.clip = {.left = 100, .right = 200, .bottom = 135, .top = 200};
  page.Run();
  EXPECT_EQ(page.Census(), "p..");
}

// Forms and annotations may name a layer themselves.
TEST(ParsingProcessor, JoinsAccentsWithTheirLetters) {
  ParsedPage page("BT /M 10 Tf 20 100 Td [(caf) (\\302) 600 (e)] TJ ET");
  page.Run();
  ASSERT_EQ(page.elements().size(), 1);
  EXPECT_EQ(AsTextElement(page.elements()[0])->GetAllText(), u"caf\u00E9");
}

TEST(ParsingProcessor, ReadsWhatAGlyphIsSaidToShow) {
  const std::pair<const char*, const char16_t*> cases[] = {
      {"/Span<</ActualText(ffi)>>BDC (X) Tj EMC", u"ffi"},
      {"/Span<</ActualText(a longer text)>>BDC (X) Tj EMC", u"X"},
      {"/Span<</ActualText(ffi)>>BDC (XY) Tj EMC", u"XY"},  // which of the two is meant?
      {"/Span<</ActualText<FEFF0E490E33>>>BDC (XY) Tj EMC", u"\u0E49\u0E33"},
  };
  for (const auto& [operators, text] : cases) {
    SCOPED_TRACE(operators);
    ParsedPage page("BT /M 10 Tf 20 100 Td " + std::string(operators) + " ET");
    page.Run();
    ASSERT_EQ(page.elements().size(), 1);
    EXPECT_EQ(AsTextElement(page.elements()[0])->GetAllText(), text);
  }
}

TEST(ParsingProcessor, LeavesOutHiddenForms) {
  const std::string stamp = "<</Rect[100 100 200 150]/Subtype/Stamp/AP<</N ";
  ParsedPage page("/Hidden Do /Box Do", "/Annots[" + stamp + "6 0 R>>/OC 4 0 R>>" + stamp + "12 0 R>>>>]");
  page.Run();
  EXPECT_EQ(page.Census(), "t.p.t..t..");
  CJXQPDF_OCContext layers(page.document());
  page.options.optional_content = &layers;
  page.Run();
  EXPECT_EQ(page.Census(), "p.");
}

TEST(TextDirectionVote, TurnsThePageOnlyForAClearMajority) {
  const std::string grid = Repeat(26, "1 0 0 1 0 7 cm " + Repeat(20, "10 0 180 0.5 re f"));
  const std::string figures = Repeat(60, "20 20 30 30 re f");
  const std::tuple<const char*, std::string, int, int> cases[] = {
      {"empty", "", 90, 1},
      {"running up", Text(kUp, 100, 20, 20), 0, 1},
      {"running down", Text(kDown, 100, 180, 20), 0, 3},
      {"upside down is meant so", Text(kUpsideDown, 180, 100, 20), 0, 0},
      {"but not when it slants", Text("-0.98 0.17 -0.17 -0.98", 180, 100, 20), 0, 2},
      {"steep, but not enough", Text("0.3 0.95 -0.95 0.3", 50, 20, 20), 0, 0},
      {"Rotate is undone", Text(kLevel, 20, 100, 20), 270, 0},
      {"also by a half turn", Text(kLevel, 20, 100, 20), 180, 0},
      {"Rotate is right", Text(kUp, 100, 20, 20), 90, 1},
      {"more characters up", Repeat(4, Text(kUp, 100, 20, 21) + Text(kLevel, 40, 100, 20)), 0, 1},
      {"as many", Repeat(4, Text(kUp, 100, 20, 20) + Text(kLevel, 40, 100, 20)), 0, 0},
      {"more, but little text in all",
       Text(kUp, 100, 20, 25) + Text(kLevel, 40, 100, 20) + "0 0 m 200 200 l S", 0, 0},
      {"text off the page has no vote", Text(kUp, 100, 20, 10) + Text(kLevel, 300, 100, 40), 0, 1},
      {"nor have blanks", Text(kUp, 100, 20, 10) + "BT /M 10 Tf 9 9 Td (                ) Tj ET", 0, 1},
      {"a label among many figures", figures + Text(kUp, 60, 20, 5), 0, 0},
      {"rules vote too", Repeat(80, "10 20 180 4 re f") + Text(kUp, 60, 20, 5), 0, 0},
      {"but not on a dense plan", Text(kUp, 60, 20, 5) + grid, 0, 1},
  };
  for (const auto& [what, content, rotate, upright] : cases) {
    for (const Edition edition : kEditions) {
      ParsedPage page(content, "/Rotate " + std::to_string(rotate));
      page.options.version = edition;
      page.Run();
      EXPECT_EQ(page.job->GetOrientation(), upright) << what;
    }
  }
}

TEST(ParsingProcessor, ReadsAppearancesThatAreContent) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"Link", "", "a"},
      {"Square", "/AP<</N 5 0 R>>", "p.."},
      {"Stamp", "/AP<</N 6 0 R>>", "t.."},
      {"Stamp", "/AP<</N 7 0 R>>", "a"},
      {"Widget", "/AP<</N 7 0 R>>", "p...t..."},
      {"Widget", "/AP<</N 5 0 R>>", "a"},
      {"Highlight", "/AP<</N 5 0 R>>", "p.."},
      {"Highlight", "/AP<</N 5 0 R>>/Popup 11 0 R", "a"},
      {"Highlight", "/AP<</N 6 0 R>>/Popup 11 0 R", "t.."},
  };
  for (const auto& [subtype, entries, census] : cases) {
    SCOPED_TRACE(std::string(subtype) + entries);
    ParsedPage page(
        "", "/Annots[<</Rect[100 100 200 150]/Subtype/" + std::string(subtype) + entries + ">> 11 0 R]");
    page.options.clip = {.left = 50, .right = 200, .bottom = 50, .top = 200};  // without the pop-up
    page.Run();
    ASSERT_EQ(page.Census(), census);
    if (census[0] == 'p') {
      EXPECT_EQ(BoxOf(*page.elements()[0]), (CJXQDFLR_Rect{100, 140, 100, 120}));
    }
  }
}

TEST(ParsingProcessor, ReadsMarkupWhoseLookIsLeftToTheViewer) {
  for (const char* subtype : {"Highlight", "Underline", "StrikeOut"}) {
    ParsedPage page("", "/Annots[<</Rect[100 100 200 150]/C[1 1 0]/F 4/Subtype/" + std::string(subtype) +
                            "/QuadPoints[100 150 200 150 100 100 200 100]>>]");
    page.Run();
    EXPECT_EQ(page.Census()[0], 'p') << subtype;
  }
}

struct Impatient : IJXQDFLR_CallBack {
  bool NeedToPauseNow() override { return true; }
  void Report(int turns) override { reports.push_back(turns); }
  std::vector<int> reports;
};

TEST(ParsingProcessor, PausingAtEveryQuestionChangesNothing) {
  const std::string content = Repeat(120, "/Word Do " + Text(kUp, 100, 20, 20));
  const std::string links = "/Annots[" + Repeat(60, "<</Subtype/Link/Rect[0 0 9 9]/A<</S/Launch>>>>") + "]";
  for (const Edition edition : kEditions) {
    ParsedPage at_once(content, links), paused(content, links);
    DocumentMemory memory = DocumentMemory::WithAllStores();
    at_once.options.version = paused.options.version = edition;
    paused.options.memory = &memory;
    Impatient callback;
    EXPECT_EQ(at_once.Run(), 0);
    EXPECT_GT(paused.Run(&callback), 8);

    EXPECT_EQ(paused.Census(), at_once.Census());
    EXPECT_EQ(BoxesOf(paused.elements()), BoxesOf(at_once.elements()));
    EXPECT_THAT(callback.reports, testing::ElementsAre(1));
    EXPECT_EQ(memory.link_targets->collected_pages.size(), 1u);
    EXPECT_TRUE(memory.page_labels->has_custom_labels);
  }
}

TEST(PageObjectReaders, OnlyGroupsPassTheirStateInwards) {
  const std::tuple<const char*, bool, int> cases[] = {
      {"/Multiply gs 0 0 9 9 re f", false, 255},
      {"/Multiply gs /Group Do", false, 128},
      {"/Half gs /Group Do", true, 64},
      {"/Group Do", true, 128},
  };
  for (const auto& [content, normal, alpha] : cases) {
    ParsedPage page(content);
    page.Run();
    EXPECT_EQ(BlendsNormally(*page.elements()[0]->link()), normal) << content;
    EXPECT_EQ(GetPageObjectAlpha(*page.elements()[0]->link(), Paint::kFill), alpha) << content;
  }
}

TEST(PageObjectReaders, ReadColorsClipsAndDirections) {
  ParsedPage page("1 0 0 rg 0 0 1 RG /Half gs 10 20 150 160 re W n " + Text("1 0.08 -0.08 1", 20, 30, 20) +
                  "2 Tr " + Text(kDown, 50, 100, 2) + "3 Tr " + Text("1 1 -1 1", 50, 50, 2) +
                  "2 0 0 2 0 0 cm 0 0 50 50 re f");
  page.Run();
  const auto link = [&](size_t i) -> const auto& { return *page.elements()[i]->link(); };
  constexpr Argb kHalfRed = 0x80FF0000, kBlue = 0xFF0000FF;
  using Colors = std::pair<std::optional<Argb>, std::optional<Argb>>;
  const auto text_colors = [&](size_t i) {
    return Colors(GetTextFillColor(link(i)), GetTextStrokeColor(link(i)));
  };
  EXPECT_EQ(text_colors(0), Colors(kHalfRed, {}));
  EXPECT_EQ(text_colors(1), Colors(kHalfRed, kBlue));
  EXPECT_EQ(text_colors(2), Colors());
  EXPECT_EQ(Colors(GetPathFillColor(link(3)), GetPathStrokeColor(link(3))), Colors(kHalfRed, {}));

  EXPECT_EQ(GetTextElementDirectionCode(link(0)), PageDirection::kRight);
  EXPECT_EQ(GetTextElementDirectionCode(link(1)), PageDirection::kDown);
  EXPECT_EQ(GetTextElementDirectionCode(link(2)), PageDirection::kOblique);

  EXPECT_EQ(GetPageObjectClipBox(link(3), Space::kPage), (CJXQDFLR_Rect{10, 160, 20, 180}));
  EXPECT_EQ(GetPageObjectClipBox(link(3), Space::kObject), (CJXQDFLR_Rect{5, 80, 10, 90}));
}

TEST(PageContext, AThousandPagesLeaveMemoryWhereItWas) {
  constexpr size_t kSlack = 8000;  // less than any allocation per page would add up to
  test::TestPage drawing;
  drawing.Typewriter({"Region   2021", "North      12"}, {.x = 20, .y = 150});
  drawing.Box({10, 120, 130, 165}, {.fill = std::nullopt, .stroke = 0});
  drawing.Image({10, 60, 10, 60});
  drawing.page_entries = "/Annots[<</Subtype/Link/Rect[20 150 60 160]/Dest[0/Fit]>>]";
  const test::TestDocument document(drawing.File());
  DocumentMemory memory = DocumentMemory::WithAllStores();

  const auto in_use_after = [&](int pages) {
    for (int i = 0; i < pages; ++i) {
      CJXQPDF_Page page;
      page.Load(document.get(), document->GetPage(0));
      CJXQDFLR_RecognizeOptions options;
      options.version = kEditions[i % 2];
      options.memory = &memory;
      const std::unique_ptr<IJXQDFLR_Context> job = CreatePageContext();
      job->Start(&page, &options);
      // Some jobs are given up half way.
      Impatient callback;
      if (job->Continue(i % 5 == 0 ? &callback : nullptr) != kFinished) continue;
      for (const auto* element : GetContentElementsDeep(*job->GetResult())) {
        EXPECT_TRUE(element->IsAnnotation() || InkOf(*element).IsVisible());
      }
    }
    return mallinfo2().uordblks + mallinfo2().hblkhd;
  };
  const size_t before = in_use_after(1000);  // the heap keeps some freed blocks of each size
  EXPECT_LT(in_use_after(1000), before + kSlack);
}

}  // namespace
}  // namespace layout
