/*
 * Runs small documents, written as text, through the content parser and compares the resulting
 * page objects. The first group covers ordinary behaviour: pauses, odd contents, text-only parsing
 * and images. The HostileContent group checks that nesting, repetition and sheer size are cut off
 * while what was parsed before stays usable. Two answers matter throughout: IsCompletelyParsed
 * tells whether the objects stand for all the content, and HasLostContent whether a limit cut
 * something off.
 */
#include <gtest/gtest.h>

#include <string>
#include <tuple>

#include "base/pause.h"
#include "pdf/page/form_object.h"
#include "pdf/page/text_object.h"
#include "testing/test_content.h"

namespace {

using test::TestContent;

std::string Repeat(std::string_view text, int times) {
  std::string all;
  for (int i = 0; i < times; ++i) all += text;
  return all;
}

class AlwaysPause final : public IJXQ_Pause {
 public:
  // Asks for a pause at every chance, so that each call of ContinueParse does the least it can.
  bool NeedToPauseNow() override { return true; }
};

// A page whose "Contents" is the given text.
class PageWithContents {
 public:
  PageWithContents(test::PdfBuilder pdf, const std::string& contents) : document_(pdf.Build()) {
    page.Load(document_.get(), document_.Add("<</Contents " + contents + ">>")->AsDictionary());
  }

 private:
  // Declared before the page, and so destroyed after it.
  test::TestDocument document_;

 public:
  CJXQPDF_Page page;
};

// Reduces each object to values that can be compared, among them its clip, fill colour and number
// of marks, which would differ if a pause disturbed the graphics state.
auto Fingerprints(const CJXQPDF_PageObjects& objects) {
  std::vector<std::tuple<pdf::PageObjectType, CJXQ_FloatRect, CJXQ_FloatRect, uint32_t, size_t>> all;
  for (const auto& object : objects.GetObjects()) {
    all.emplace_back(object->GetType(), object->GetPaintedBox(), object->clip_path.GetClipBox(),
                     object->color_state->fill_value, object->content_marks.GetItems().size());
  }
  return all;
}

TEST(ContentParser, PausesChangeNothing) {
  // Seven objects a round, so that pauses fall inside saved states, marks and clipping text.
  const std::string round =
      "1 0 0 1 1 0 cm q /A BMC 1 0 0 rg 0 0 5 5 re W f BT /F 9 Tf 7 Tr (a) Tj (b) Tj (c) Tj ET "
      "0 0 9 9 re f EMC 0 0 m 1 1 l S Q 0 0 1 1 re f ";
  test::PdfBuilder pdf;
  // The rectangle's operands are split between the streams: "0 0" here and "7 7 re" in the second.
  // The comment would swallow the latter if the streams were joined without a line end.
  const std::string first = pdf.AddStream("", Repeat(round, 120) + "0 0 % cut here");
  const std::string second = pdf.AddStream("", "7 7 re f");
  PageWithContents file(pdf, "[" + first + " null " + second + "]");
  CJXQPDF_Page& page = file.page;

  page.ParseContent();
  const auto at_once = Fingerprints(page);
  ASSERT_EQ(at_once.size(), 7 * 120 + 1);
  // Each round moves the origin by 1 outside its q and Q, so after 120 rounds the last rectangle
  // runs from 120 to 127.
  EXPECT_EQ(page.GetObjects().back()->GetPaintedBox(), (CJXQ_FloatRect{120, 127, 0, 7}));

  AlwaysPause pause;
  std::vector<size_t> counts;
  for (page.StartParse({}, /*reparse=*/true); page.GetParseState() == pdf::ParseState::Parsing;) {
    EXPECT_FALSE(page.IsCompletelyParsed());
    page.ContinueParse(&pause);
    counts.push_back(page.CountObjects());
  }
  // The three zeros are the entries of the array, null included, gathered one a step. Then come a
  // hundred objects a step, and 41 in the last.
  EXPECT_EQ(counts, (std::vector<size_t>{0, 0, 0, 100, 200, 300, 400, 500, 600, 700, 800, 841}));
  EXPECT_EQ(Fingerprints(page), at_once);
  EXPECT_TRUE(page.IsCompletelyParsed());
}

TEST(ContentParser, WhatIsNoContentGivesAnEmptyPage) {
  // None of these leads to a stream; the last one refers to an object that does not exist.
  for (const char* contents : {"[]", "5", "null", "[[1]]", "99 0 R"}) {
    PageWithContents file({}, contents);
    file.page.ParseContent();
    EXPECT_EQ(file.page.GetParseState(), pdf::ParseState::Parsed) << contents;
    EXPECT_EQ(file.page.CountObjects(), 0) << contents;
  }
}

TEST(ContentParser, TextOnlyLeavesTheRestOutAndSaysSo) {
  // The bracket in the image data would open a string and swallow the text after it if the data
  // were read as content.
  const TestContent page("0 0 m 1 1 l S 0 0 1 1 re W f BI /W 8/H 1 ID ( EI BT /F 9 Tf (a) Tj", "", {},
                         {.text_only = true});
  ASSERT_EQ(page.size(), 1);
  EXPECT_TRUE(page.Text(0).clip_path.IsNull());
  EXPECT_FALSE(page->IsCompletelyParsed());
}

TEST(ContentParser, AnImageThatNobodyCanDecodeIsNoLoss) {
  const std::string image = "BI /W 9/H 9/BPC 8/CS/G/F/DCT ID garbage ";
  const TestContent page("0 0 1 1 re f " + image + "EI 0 0 2 2 re f " + image + "EI");
  EXPECT_EQ(page.size(), 2);
  EXPECT_TRUE(page->IsCompletelyParsed());

  // With no EI to end the image, the second rectangle is lost, and the page must say so.
  const TestContent unended("0 0 1 1 re f " + image + "0 0 2 2 re f");
  EXPECT_EQ(unended.size(), 1);
  EXPECT_FALSE(unended->IsCompletelyParsed());
}

// A chain of forms, each of which shows the next with `content`.
TestContent NestedForms(int count, std::string_view content,
                        const CJXQPDF_ContentParseOptions& options = {}) {
  test::PdfBuilder pdf;
  const std::string first = pdf.NextReference();
  for (int i = 0; i < count; ++i) {
    // Each form names the one to be added after it, so the last names something that is no form of
    // this chain.
    pdf.AddStream("/Subtype/Form/Resources<</XObject<</X " + pdf.NextReference(1) + ">>>>", content);
  }
  return TestContent("/X Do", "/XObject<</X " + first + ">>", pdf, options);
}

TEST(HostileContent, FormsNestThirtyDeep) {
  const TestContent page = NestedForms(40, "0 0 1 1 re f /X Do", {.separate_forms = false});
  // Every level draws one rectangle straight into the page, so the count is the depth reached.
  EXPECT_EQ(page.size(), 30);
  EXPECT_FALSE(page->IsCompletelyParsed());
  EXPECT_TRUE(page->HasLostContent());
}

TEST(HostileContent, AFormThatShowsItselfIsShownOnce) {
  test::PdfBuilder pdf;
  const std::string form = pdf.AddStream("/Subtype/Form", "/X Do /X Do");
  const TestContent page("/X Do", "/XObject<</X " + form + ">>", pdf);
  // The first form holds two objects for its two calls of itself, and the form inside each stays
  // empty.
  const CJXQPDF_Form& inner = *page.Form(0).form->GetObjectAtIndex(1)->AsForm()->form;
  EXPECT_EQ(inner.CountObjects(), 0);
  EXPECT_FALSE(inner.IsCompletelyParsed());  // or its stream would be written empty
  EXPECT_FALSE(page->HasLostContent());
}

TEST(HostileContent, FormsThatMultiplyRunOutOfBudget) {
  // With four calls on each level, the 29th would hold 4^28 forms. The depth stays below thirty,
  // so only the budget can stop this.
  const TestContent page = NestedForms(29, "/X Do /X Do /X Do /X Do");
  EXPECT_FALSE(page.Form(0).form->IsCompletelyParsed());
  EXPECT_TRUE(page->HasLostContent());
}

TEST(HostileContent, AMillionSavesAndMarksStillMatchTheirEnds) {
  constexpr int kMany = 1'000'000;
  // If saves or marks beyond some depth were dropped without being counted, the ends would close
  // the outer pair too early, and the first rectangle would lose its scale of 2 or its mark.
  const TestContent page("q /A BMC 2 0 0 2 0 0 cm " + Repeat("q/B BMC ", kMany) + Repeat("Q EMC ", kMany) +
                         "0 0 1 1 re f Q EMC 0 0 1 1 re f");
  EXPECT_EQ(page[0].GetPaintedBox().right, 2);
  EXPECT_EQ(page[0].content_marks.GetItems().size(), 1);
  EXPECT_EQ(page[1].GetPaintedBox().right, 1);
}

TEST(HostileContent, OneStreamNamedAThousandTimesIsCutOff) {
  test::PdfBuilder pdf;
  // The file holds these 4 MiB once, but joining a thousand copies would take about 4 GB. Each
  // copy adds one rectangle, so the object count shows how many were read.
  const std::string stream = pdf.AddStream("", "0 0 1 1 re f %" + std::string(4 << 20, 'x'));
  PageWithContents file(pdf, "[" + Repeat(stream + " ", 1000) + "]");
  file.page.ParseContent();
  EXPECT_GT(file.page.CountObjects(), 0);
  EXPECT_LT(file.page.CountObjects(), 10);
  EXPECT_FALSE(file.page.IsCompletelyParsed());
}

TEST(HostileContent, FormsApartFromPagesShareOneBudgetWhileTheyLive) {
  test::TestDocument document;
  CJXQPDF_Stream* stream =
      document.Add(test::ParseStream("<<>>", "0 0 1 1 re f %" + std::string(8 << 20, 'x')));
  const auto parse = [&] {
    auto form = std::make_unique<CJXQPDF_Form>(document.get(), stream);
    form->ParseContent();
    return form;
  };
  std::vector<std::unique_ptr<CJXQPDF_Form>> forms(20);
  // All twenty forms stay alive, so their charges add up to 160 MiB, too much for the last one.
  for (auto& form : forms) form = parse();
  EXPECT_TRUE(forms.front()->IsCompletelyParsed());
  EXPECT_FALSE(forms.back()->IsCompletelyParsed());
  forms.clear();
  // The forms gave back their charges when they were destroyed, so the same stream fits again.
  EXPECT_TRUE(parse()->IsCompletelyParsed());
}

TEST(HostileContent, DeepOperandsDoNotOverflowTheStack) {
  // Dictionaries and arrays alternate here, so a limit on just one kind would not be enough. The
  // rectangle before them must survive.
  const TestContent page("0 0 1 1 re f /A " + Repeat("<</A[", 200'000) + " BDC");
  EXPECT_EQ(page.size(), 1);
}

}  // namespace
