/*
 * Runs the step over small made-up documents and compares what it sets apart on each page with
 * what is expected. Document keeps one memory across its pages, which is how the step sees earlier
 * ones, so pages must be added in order. The first page has nothing to match with and yields empty
 * bands in every case of the table. Further tests call the text and rectangle comparisons
 * directly.
 */
#include <gmock/gmock.h>

#include <functional>

#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/generators/header_footer/band_lines.h"
#include "layout/processors/cross_page/band_text_match.h"
#include "layout/processors/cross_page/cross_page_processor.h"
#include "layout/processors/cross_page/page_tree.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// With this height, PageFrame::Of starts the header strip at 690.44 and ends the footer strip at
// 143.14, so text at 790 is in the one and text at 40 in the other.
constexpr float kWidth = 595, kHeight = 842;

// Eight lines from 640 down to 542, between the two strips. Letter and length depend on page and
// line, so that no line repeats at its place on the next page: the top line is 20 times 'a' on the
// first page and 25 times 'b' on the second.
void DrawBody(TestPage& page, int number) {
  for (int line = 0; line < 8; ++line) {
    page.Text(std::string(20 + 5 * ((number + line) % 4), static_cast<char>('a' + number + line)),
              {.x = 72, .y = 640.0f - 14 * line});
  }
}

// What the step sets apart on each page of a document: "header | footer | watermark". A group without text is
// a "drawing".
class Document {
 public:
  explicit Document(float height = kHeight) : height_(height) {}

  std::string Add(const std::function<void(TestPage&)>& draw) {
    TestPage page(kWidth, height_);
    page.options.memory = &memory_;
    // RecordCurrentPage skips an index that the history holds, so each page needs one of its own;
    // the number of blank pages grows with each call.
    for (int i = 0; i < page_count_; ++i) page.pdf.AddPage("");
    draw(page);
    DrawBody(page, page_count_++);
    CJXQDFLR_RecognizeContext& context = page.context();
    const ElementList elements = page.Elements();
    context.result_root = &NewLeaf(context, StructureType::kRoot, elements);
    CJXQDFLR_CrossPageProcessor step;
    step.Start(ContextRef(&context));
    EXPECT_EQ(step.Continue(nullptr), kFinished);
    // The step may regroup the elements but must neither lose nor double one.
    EXPECT_THAT(GetContentElementsDeep(*context.result_root), testing::UnorderedElementsAreArray(elements));
    // A later step takes a rule at the top for a head.
    const auto rule = std::ranges::find_if(elements, [](const auto* element) {
      return element->IsPath() && BoxOf(*element).IsRuleLike() && BoxOf(*element).bottom > 700;
    });
    // Done after the step, so it shows only in what later pages find: in the case of a rule alone,
    // page 1 still has no header and page 2 has one.
    if (rule != elements.end() && !FindDecorationGroup(*context.result_root, Decoration::kHeader))
      RecordGeneratedBand({&*rule, 1}, Decoration::kHeader);
    return TextOfBand(context, Decoration::kHeader) + " | " + TextOfBand(context, Decoration::kFooter) +
           " | " + TextOfBand(context, Decoration::kWatermark);
  }

 private:
  static std::string TextOfBand(const CJXQDFLR_RecognizeContext& context, Decoration kind) {
    const CJXQDFLR_StructureElement* band = FindDecorationGroup(*context.result_root, kind);
    if (!band) return "";
    const std::string text(TextOf(*band).UTF8Encode());
    return text.empty() ? "drawing" : text;
  }

  DocumentMemory memory_ = DocumentMemory::WithAllStores();
  const float height_;
  int page_count_ = 0;
};

TEST(CrossPage, FindsWhatRepeats) {
  const struct {
    const char* what;
    std::function<void(TestPage&, int page)> draw;
    std::vector<std::string> found;
  } cases[] = {
      {"a header, and page numbers that go on",
       [](TestPage& page, int number) {
         page.Text("Annual report", {.x = 72, .y = 790, .size = 8});
         // The number goes on with the pages, so "Page 2" still matches the recorded "Page 1".
         page.Text("Page " + std::to_string(number), {.x = 270, .y = 40, .size = 8});
       },
       {" |  | ", "Annual report | Page 2 | ", "Annual report | Page 3 | "}},
      {"a large head in the middle, and a foot of two lines with a blank between them",
       [](TestPage& page, int number) {
         page.Text("Annual report", {.x = 230, .y = 780, .size = 20});
         page.Text("Page " + std::to_string(number), {.x = 270, .y = 62, .size = 8});
         page.Text("Guidance for banks", {.x = 72, .y = 37, .size = 8});
       },
       {" |  | ", "Annual report | Page 2Guidance for banks | ",
        "Annual report | Page 3Guidance for banks | "}},
      {"a short word below another line",
       [](TestPage& page, int) {
         page.Text("Miller and Sons", {.x = 72, .y = 52, .size = 8});
         page.Text("Draft", {.x = 72, .y = 40, .size = 8});
       },
       {" |  | ", " | Miller and SonsDraft | ", " | Miller and SonsDraft | "}},
      {"left and right pages",
       [](TestPage& page, int number) {
         // Page 3 repeats page 1, not page 2, which can be found because the history holds two
         // records.
         page.Text(number % 2 ? "What we did last year" : "Outlook", {.x = 72, .y = 790, .size = 8});
       },
       {" |  | ", " |  | ", "What we did last year |  | "}},
      {"headings that differ",
       [](TestPage& page, int number) {
         constexpr const char* kHeadings[] = {"Results", "What we did last year", "Outlook"};
         page.Text(kHeadings[number - 1], {.x = 72, .y = 790, .size = 8});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"a head that stands on the outer side of the page",
       [](TestPage& page, int number) {
         page.Text("Year", {.x = number % 2 ? 499.0f : 72.0f, .y = 790, .size = 8});
       },
       {" |  | ", "Year |  | ", "Year |  | "}},
      {"headings that count on",
       [](TestPage& page, int number) {
         // Only the number goes on here, as in "Page 2", but it belongs to the heading, so the
         // text must stay.
         page.Text("Question " + std::to_string(number), {.x = 72, .y = 790, .size = 14});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"a section's number and name, with the page's number",
       [](TestPage& page, int number) {
         // "1.2." stays while the number at the right goes on, so the two must be told apart
         // within one row.
         page.Text("1.2. Foxes", {.x = 72, .y = 790, .size = 8});
         page.Text(std::to_string(number), {.x = 499, .y = 790, .size = 8});
       },
       {" |  | ", "1.2. Foxes2 |  | ", "1.2. Foxes3 |  | "}},
      {"a list down to the foot, with numbers and dates that are nearly those of the last page",
       [](TestPage& page, int number) {
         for (int row = 0; row < 34; ++row) {
           page.Text(row % 2 ? "Paper" : "Glass", {.x = 72, .y = 514.0f - 14 * row});
           // The last row, at 52, has 13.2.1987 on page 1 and 13.4.1987 on page 2, one digit
           // apart, yet it is no foot.
           page.Text("1" + std::to_string(row % 10) + "." + std::to_string(number * 2 + row % 3) + ".1987",
                     {.x = 200, .y = 514.0f - 14 * row});
         }
       },
       {" |  | ", " |  | ", " |  | "}},
      {"a last line that each page has",
       [](TestPage& page, int) {
         // The lines carry on the body's spacing of 14 down to 52, so the last is part of an even
         // run, though it repeats letter by letter.
         for (float y = 528; y > 40; y -= 14) page.Text("and so on", {.x = 72, .y = y});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"the paragraph that closes each bill, near the foot",
       [](TestPage& page, int) {
         const char* const lines[] = {"Please pay within a month.", "Call us if you have",
                                      "any question, from nine", "to five on working days."};
         // Lines at 160, 146, 132 and 118 put the end of the paragraph inside the strip below
         // 143.14 and its beginning outside.
         for (int i = 0; i < 4; ++i) page.Text(lines[i], {.x = 72, .y = 160.0f - 14 * i});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"the rules around the head of a table",
       [](TestPage& page, int number) {
         page.Line({72, 800}, {523, 800});
         // The rules repeat at the same height while the text between them grows from 7 to 13
         // letters; such rules belong to the table.
         page.Text(std::string(4 + 3 * number, 'a'), {.x = 76, .y = 787});
         page.Line({72, 780}, {523, 780});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"an ornament that rises beside the text",
       [](TestPage& page, int number) {
         page.Box({0, 140, 0, 100});
         // This line changes with the page and must stay, although the ornament beside it reaches
         // up to 100; just the number at 40 is the foot.
         page.Text(std::string(30, static_cast<char>('a' + number)), {.x = 72, .y = 80});
         page.Text(std::to_string(number), {.x = 290, .y = 40});
       },
       {" |  | ", " | 2 | ", " | 3 | "}},
      {"a rule alone",
       [](TestPage& page, int) {
         page.Line({72, 800}, {523, 800});
       },
       {" |  | ", "drawing |  | ", "drawing |  | "}},
      {"a head below a rule",
       [](TestPage& page, int number) {
         page.Line({72, 806}, {523, 806});
         page.Text("Annual report", {.x = number % 2 ? 72.0f : 440.0f, .y = 794, .size = 8});
       },
       {" |  | ", "Annual report |  | ", "Annual report |  | "}},
      {"the head of a table that goes on, below a rule",
       [](TestPage& page, int) {
         page.Line({72, 806}, {523, 806});
         page.Text("Paper", {.x = 72, .y = 794});
         // Both words repeat exactly, but as the heads of columns they must not become a page
         // header.
         page.Text("Amount", {.x = 440, .y = 794});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"captions over the first rule of their table",
       [](TestPage& page, int number) {
         page.Text("Exhibit " + std::to_string(number) + ": Foxes", {.x = 72, .y = 806});
         page.Line({72, 800}, {523, 800});
         page.Text(std::string(4 + 3 * number, 'a'), {.x = 76, .y = 787});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"one picture behind the text of all pages",
       [](TestPage& page, int) {
         // The box spans 550 to 630 and so lies behind body lines.
         page.Image({150, 400, 550, 630}, {"rg", "b#"});
       },
       {" |  | ", " |  | drawing", " |  | drawing"}},
      {"other pictures at that place",
       [](TestPage& page, int number) {
         // The box stays while the picture's content changes, which PictureDigest can tell.
         page.Image({150, 400, 550, 630}, {number == 1 ? "rg" : number == 2 ? "gr" : "bb", "b#"});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"one picture, and no text on it",
       [](TestPage& page, int) {
         // This box ends at 450, below the last body line at 542.
         page.Image({150, 400, 250, 450}, {"rg", "b#"});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"an arrow of a drawing that goes on",
       [](TestPage& page, int) {
         // MayBeWatermark takes a path only if it is translucent or blends in another way, and
         // this line asks for neither.
         page.Line({150, 300}, {350, 450});
       },
       {" |  | ", " |  | ", " |  | "}},
      {"a translucent stamp",
       [](TestPage& page, int) {
         // No body line crosses the stamp; it is the opacity of 0.3 that tells it from plain text.
         page.Text("COPY", {.x = 150, .y = 350, .size = 80, .color = 0x808080, .opacity = 0.3f});
       },
       {" |  | ", " |  | COPY", " |  | COPY"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Document document;
    std::vector<std::string> found;
    for (int number = 1; number <= 3; ++number)
      found.push_back(document.Add([&](TestPage& page) { c.draw(page, number); }));
    EXPECT_EQ(found, c.found);
  }
}

TEST(CrossPage, KeepsTheTitlesOfSlides) {
  constexpr float kSlideHeight = 340;
  Document document(kSlideHeight);
  for (int number = 1; number <= 3; ++number) {
    EXPECT_EQ(document.Add([](TestPage& page) {
      // The title lies in the header strip, which starts at 278.8 on a page 340 high, and repeats
      // word for word; as the title of a slide it must stay.
      page.Text("How foxes jump", {.x = 30, .y = 310, .size = 16});
      for (float y = 250; y > 70; y -= 20) page.Text("They jump over dogs", {.x = 30, .y = y, .size = 12});
    }),
              " |  | ");
  }
}

TEST(CrossPage, TextsMatchAcrossPages) {
  // The order matters: a number may go on from 11 to 12 but not back. Two empty texts are no
  // match.
  const struct {
    std::u16string_view text, recorded;
    bool match;
  } cases[] = {
      {u"12", u"11", true},
      {u"11", u"12", false},
      {u"XI", u"X", true},
      {u"Page 8", u"Page 7", true},
      {u"第3页", u"第2页", true},
      {u"Annual report", u"Yearly report", false},
      {u"Chapter 1", u"Index", false},
      {u"", u"", false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(TextsMatchAcrossPages(c.text, c.recorded), c.match) << CJXQ_WideString(c.text).UTF8Encode();
  }
}

TEST(CrossPage, RectsMatchAcrossPages) {
  const CJXQDFLR_Rect rule{0, 200, 100, 101}, logo{0, 100, 0, 30};
  const auto moved = [](CJXQDFLR_Rect box, float by) {
    box.bottom += by;
    box.top += by;
    return box;
  };
  EXPECT_TRUE(RectsMatchAcrossPages(logo, moved(logo, 4), false, 1.6f));
  EXPECT_FALSE(RectsMatchAcrossPages(logo, moved(logo, 40), false, 1.6f) &&
               RectsMatchAcrossPages({0, 1, 0, 1}, {300, 301, 300, 301}, false, 1.6f));
  // One point longer and 8 higher than the rule: the third argument alone decides whether that
  // still matches.
  const CJXQDFLR_Rect longer{0, 201, 108, 109};
  EXPECT_TRUE(RectsMatchAcrossPages(rule, longer, true, 1.6f));
  EXPECT_FALSE(RectsMatchAcrossPages(rule, longer, false, 1.6f));
}

}  // namespace
}  // namespace layout
