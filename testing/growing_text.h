/*
 * Builds small PDFs, has a scripted host edit them, and measures what the saved file shows. In the
 * fixture, Open or OpenHebrew makes the document, starts the host on it and chooses the tool that
 * the test's parameter asks for. After the edits, PlaceOf and BoxesOfShapes save the document and
 * load it again, so they see what was written and not the state of the editor. Letters are read
 * through GlyphsOf, which gives them places on the page and an order from top to bottom.
 */
#pragma once

// A page whose text grows while somebody types, and what it shows when it is opened anew.

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/placed_objects.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace test {

struct ShownGlyph {
  char16_t letter;
  CJXQ_PointF at;
  float size;
};

// From top to bottom, blanks left out.
inline std::vector<ShownGlyph> GlyphsOf(const CJXQPDF_Page& page) {
  std::vector<ShownGlyph> glyphs;
  for (const pdf::PlacedText& placed : pdf::CollectTextObjects(page)) {
    const CJXQPDF_TextObject* const text = placed.object;
    for (int i = 0; i < text->CountItems(); ++i) {
      const pdf::TextItemInfo item = text->GetItemInfo(i);
      // A kerning item is a shift between glyphs, with no character to look up.
      if (item.code == pdf::kKerningCode) continue;
      const CJXQ_WideString letter = text->GetFont()->UnicodeFromCharCode(item.code);
      // Only the plain space is left out; a no-break space counts as a letter. Of a code that
      // stands for several characters, the first is kept.
      if (letter != u" ") {
        const CJXQ_Matrix matrix = placed.ToPage();
        // The size as seen on the page: 12 under a matrix with d = 2 gives 24. It means something
        // for upright text only, as d is 0 after a quarter turn.
        glyphs.push_back({letter[0], matrix.Transform(item.origin), matrix.d * text->GetFontSize()});
      }
    }
  }
  std::ranges::stable_sort(glyphs, [](const ShownGlyph& a, const ShownGlyph& b) {
    // Heights up to 1 apart count as one line, which runs from left to right; otherwise the
    // greater y comes first. Glyphs at 500 and 499.5 are ordered by x, while one at 486 follows
    // both. The lines of a page have to stand clearly further apart than that.
    return std::abs(a.at.y - b.at.y) > 1 ? a.at.y > b.at.y : a.at.x < b.at.x;
  });
  return glyphs;
}

// What a page shows when it is opened anew.
class ReopenedPage {
 public:
  // Takes the first page. The document has to outlive this object.
  explicit ReopenedPage(CJXQPDF_Document& document) {
    page.Load(&document, document.GetPage(0));
    page.ParseContent();
  }

  std::vector<ShownGlyph> Glyphs() const { return GlyphsOf(page); }
  // Without blanks or line breaks: "far away" at the end of one line and "the" on the next read
  // "farawaythe".
  std::u16string Text() const {
    std::u16string text;
    for (const ShownGlyph& glyph : Glyphs()) text += glyph.letter;
    return text;
  }

  CJXQPDF_Page page;
};

struct PageOfText {
  explicit PageOfText(const std::string& content, const std::string& properties = "", int rotate = 0,
                      const std::string& font_entries = "", const std::string& name_of_dot = "002E") {
    PdfBuilder pdf;
    // Maps one code, 2E, the dot. name_of_dot is the hex value that it reads as: the default is
    // the dot itself, and with "0041" a drawn dot would read as the letter A.
    const std::string to_unicode =
        pdf.AddStream("", "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <2E> <" +
                              name_of_dot + "> endbfchar endcmap");
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding" + font_entries +
                "/ToUnicode " + to_unicode + ">>");
    // properties land inside the resources, beside the fonts, while font_entries went into the
    // font itself.
    pdf.AddPage(content, "/MediaBox[0 0 400 600]/Rotate " + std::to_string(rotate) +
                             "/Resources<</Font<</F " + font + ">>" + properties + ">>");
    bytes = pdf.Build();
  }
  std::string bytes;
};

inline std::string ContentOf(CJXQPDF_Document& document) {
  // Copied into a string, because the reader is gone at the end of this line.
  return std::string(CJXQPDF_StreamReader(document.GetPage(0)->GetStreamFor("Contents")).GetText());
}

// The baselines are at 500 and 500 - 14 = 486, and both lines start at x = 50.
inline constexpr char kTwoLines[] =
    "BT /F 12 Tf 50 500 Td (Over the hills and far away the) Tj 0 -14 Td (zebus graze in the sun all day.) "
    "Tj ET";

enum class Way {
  TextTool,
  ContentTool,  // edits all that pages show
  InForm,       // the text tool, on a page that keeps its content in a form
};

class GrowingText : public testing::TestWithParam<Way> {
 protected:
  // The content can draw a form, /X.
  void Open(const std::string& content, const std::string& annotations = "", const std::string& form = "") {
    host.reset();  // before its document
    PdfBuilder pdf;
    // Differences counts up from 1, so code 1 is a no-break space, U+00A0, and code 2 a tab,
    // U+0009.
    const std::string font = pdf.Add(
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
        "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[1/uni00A0/uni0009]>>>>");
    const std::string drawn = pdf.AddStream("/Subtype/Form/BBox[0 0 400 600]", form);
    AddPage(pdf, content, "/Resources<</Font<</F " + font + ">>/XObject<</X " + drawn + ">>>>", annotations);
    document.emplace(pdf.Build());
    // The comparison adds 1 for a lack of room and 0 for other calls. The count is not set back
    // when a test opens a second document.
    host.emplace(**document,
                 [&](const host::HostCall& call) { times_without_room += call.what == "text lacks room"; });
    ChooseTool();
  }
  void AddPage(PdfBuilder& pdf, const std::string& content, const std::string& resources,
               const std::string& others = "") {
    const std::string box = "/MediaBox[0 0 400 600]" + others;
    // The form takes over the content with its resources, and the page just draws it. Its box
    // equals the page's and it has no matrix, so coordinates mean the same in all three ways.
    if (GetParam() == Way::InForm) {
      const std::string form = pdf.AddStream("/Subtype/Form/BBox[0 0 400 600]" + resources, content);
      pdf.AddPage("/Content Do", box + "/Resources<</XObject<</Content " + form + ">>>>");
    } else {
      pdf.AddPage(content, box + resources);
    }
  }
  void ChooseTool() {
    GetParam() == Way::ContentTool ? host::SetContentEditing(*host, true) : host->ChooseTextTool();
  }

  // The letters a to z are Hebrew, from alef on, and stand where a reader expects them.
  void OpenHebrew(const std::string& content) {
    host.reset();  // before its document
    PdfBuilder pdf;
    // The range runs from 61, a, to 7A, z, so a reads as U+05D0 and z as U+05D0 + 25 = U+05E9.
    const std::string letters = pdf.AddStream(
        "", "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <61> <7A> <05D0> endbfrange");
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode " + letters + ">>");
    AddPage(pdf, content, "/Resources<</Font<</F " + font + ">>>>");
    document.emplace(pdf.Build());
    // Started without a callback, so times_without_room does not count here.
    host.emplace(**document);
    ChooseTool();
  }

  // Of the first such letter on the saved page.
  CJXQ_PointF PlaceOf(char16_t letter) {
    // Each call saves over the same file, so the place is that after the edits made so far.
    EXPECT_TRUE(host->Save(file));
    const TestDocument saved(ReadFile(file));
    const std::vector<ShownGlyph> glyphs = ReopenedPage(*saved).Glyphs();
    const auto glyph = std::ranges::find(glyphs, letter, &ShownGlyph::letter);
    // A missing letter gives a default point, which is not a place on the page.
    return glyph == glyphs.end() ? CJXQ_PointF{} : glyph->at;
  }
  float HeightOf(char16_t letter) { return PlaceOf(letter).y; }
  // Of all shapes on the saved page, in drawing order.
  std::vector<CJXQ_FloatRect> BoxesOfShapes() {
    EXPECT_TRUE(host->Save(file));
    const TestDocument saved(ReadFile(file));
    const ReopenedPage page(*saved);
    std::vector<CJXQ_FloatRect> boxes;
    // The matrix is not applied to the boxes. That does no harm to content from AddPage, whose
    // form is drawn unscaled and unmoved.
    pdf::VisitObjects(page.page, [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix&) {
      if (object.IsPath()) boxes.push_back(object.GetPaintedBox());
    });
    return boxes;
  }
  // From the top.
  std::vector<float> HeightsOfShapes() {
    std::vector<float> heights;
    // The lower edge of each box; y grows upwards, so the greatest comes first.
    for (const CJXQ_FloatRect& box : BoxesOfShapes()) heights.push_back(box.bottom);
    std::ranges::sort(heights, std::greater());
    return heights;
  }

  // Declared before file, whose path is made from it, and destroyed after the host and the
  // document.
  const ScratchFolder folder;
  const std::string file = folder.Path("saved.pdf");
  std::optional<TestDocument> document;
  // Declared after the document, so that it also goes first when the test ends.
  std::optional<host::ScriptedHost> host;
  int times_without_room = 0;
};

// A fixture name of its own lets gtest run these tests with their own choice of ways.
class GrowingLine : public GrowingText {};

}  // namespace test
