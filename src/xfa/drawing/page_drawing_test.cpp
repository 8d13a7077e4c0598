/*
 * Checks drawn pages by their pixels: a template goes through parsing, merging and layout,
 * PageDrawing makes a PDF page of it, and that is rendered to a bitmap. LaidOutForm holds this
 * chain for one template. The first test probes single points for frames, marks, lines and turned
 * fields, the second compares the corners of photos in several orientations, and the third counts
 * the lines of a text cut by a page break.
 */
#include "xfa/drawing/page_drawing.h"

#include <gtest/gtest.h>

#include "base/base64.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page_object.h"
#include "testing/picture_files.h"
#include "testing/test_document.h"
#include "testing/test_form.h"
#include "testing/test_rendering.h"
#include "xfa/data/merge.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/som/plain_names.h"
#include "xfa/text/reading_host.h"

namespace {

// A page of 100 by 100 points.
struct LaidOutForm {
  // The steps build on one another: the parser fills the form from the XML, merging makes the form
  // nodes of the template, and only these can be laid out. The content area is as large as the
  // page and starts at its corner, so places in the template are places on the page.
  explicit LaidOutForm(const std::string& content) {
    xml =
        "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
        "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f' "
        "layout='tb'><pageSet><pageArea>"
        "<contentArea w='100pt' h='100pt'/><medium short='100pt' long='100pt'/></pageArea></pageSet>" +
        content + "</subform></template></xdp:xdp>";
    CXFA_SimpleParser parser(form);
    parser.BeginParse(xml);
    parser.ContinueParse();
    form.GetMerge()->MergeFormData();
    form.EnsureLayoutProcessor()->RelayoutChanged();
  }
  // The page must exist: what GetPageAt returns is dereferenced unchecked.
  std::unique_ptr<xfa::DrawnPage> Draw(int page, xfa::LayoutStatus where = xfa::kOnScreen) {
    return drawing.DrawPage(
        static_cast<CXFA_ContainerLayoutItem&>(*form.EnsureLayoutProcessor()->GetPageAt(page)), where);
  }

  // The order of these members matters. The font map takes the document, the host the font map,
  // the form the host, and the drawing needs the first three; they are destroyed in reverse.
  test::TestDocument pdf;
  CPWL_FontMap fonts{*pdf};
  xfa::ReadingHost host{fonts};
  std::string xml;
  XfaDocument form{
      &host, {.scripts = xfa::MakeNamesOnlyContext, .layout = MakeLayoutProcessor, .merge = MakeDataMerge}};
  xfa::PageDrawing drawing{*pdf, fonts, host.GetMeasure()};
};

// The outer subform stacks its content from top to bottom. This one names no layout, so what it
// holds stands at its own x and y. It is left open for the test to close.
constexpr char kArea[] = "<subform w='100pt' h='100pt'>";

TEST(PageDrawing, ShowsFramesAndMarksWhereTheyStand) {
  const std::string red = "<border><edge presence='hidden'/><fill><color value='255,0,0'/></fill></border>";
  const std::string mark =
      "<ui><checkButton size='10pt' mark='square'/></ui><items><integer>1</integer></items>";
  const std::string thick = "<border><edge thickness='4pt'/><corner radius='15pt'";
  struct Case {
    const char* what;
    std::string content;
    std::vector<test::Probe> probes;
  };
  // Probes count y from the bottom, the template from the top: y 20 and h 10 cover the heights 70
  // to 80, so the ground is probed at 78 and 71, and just below it at 68. The turned field reaches
  // from 50 up to 90; its caption takes the first 30 points, which leaves 80 to 90 for the red
  // part.
  const Case cases[] = {
      {"a ground",
       "<draw x='10pt' y='20pt' w='30pt' h='10pt'>" + red + "</draw>",
       {{11, 78, 0xFF0000}, {38, 71, 0xFF0000}, {8, 75, 0xFFFFFF}, {20, 68, 0xFFFFFF}}},
      {"hidden",
       "<draw presence='invisible' x='10pt' y='20pt' w='30pt' h='10pt'>" + red + "</draw>",
       {{20, 75, 0xFFFFFF}}},
      {"a frame of which nothing is said",
       "<draw x='20pt' y='20pt' w='30pt' h='30pt'><border/></draw>",
       {{35, 79, 0x808080, 100}, {35, 65, 0xFFFFFF}}},
      {"a round corner",
       "<draw x='20pt' y='20pt' w='40pt' h='40pt'>" + thick + " join='round'/></border></draw>",
       {{40, 79, 0x000000}, {20, 79, 0xFFFFFF}}},
      {"a square corner, whose radius means nothing",
       "<draw x='20pt' y='20pt' w='40pt' h='40pt'>" + thick + "/></border></draw>",
       {{40, 79, 0x000000}, {20, 79, 0x000000}}},
      {"red in the middle, blue at the edge",
       "<draw x='20pt' y='20pt' w='40pt' h='40pt'><border><edge presence='hidden'/><fill><color "
       "value='255,0,0'/><radial><color value='0,0,255'/></radial></fill></border></draw>",
       {{40, 60, 0xFF0000, 20}, {21, 78, 0x0000FF, 30}, {18, 60, 0xFFFFFF}}},
      {"a quarter of a circle, against the clock from the right",
       "<draw w='100pt' h='100pt'><value><arc startAngle='0' sweepAngle='90'><edge thickness='6pt'/></arc>"
       "</value></draw>",
       {{85, 85, 0x000000}, {15, 85, 0xFFFFFF}, {15, 15, 0xFFFFFF}, {85, 15, 0xFFFFFF}}},
      {"in print only",
       "<draw relevant='+print' x='10pt' y='20pt' w='30pt' h='10pt'>" + red + "</draw>",
       {{20, 75, 0xFFFFFF}}},
      {"ticked",
       "<field w='10pt' h='10pt'>" + mark + "<value><integer>1</integer></value></field>",
       {{5, 95, 0x000000}}},
      {"not ticked",
       "<field w='10pt' h='10pt'>" + mark + "<value><integer>0</integer></value></field>",
       {{5, 95, 0xFFFFFF}}},
      {"two lines under each word, none between them",
       "<draw x='10pt' y='20pt' w='80pt' h='50pt'><font typeface='Arial' size='36pt' underline='2' "
       "underlinePeriod='word'/><value><text>l l</text></value></draw>",
       {{14, 44, 0x000000}, {14, 48, 0x000000}, {23, 44, 0xFFFFFF}, {32, 44, 0x000000}}},
      {"turned against the clock: the right end is on top",
       "<field x='50pt' y='50pt' w='40pt' h='10pt' rotate='90'><caption reserve='30pt'/><ui><textEdit>" +
           red + "</textEdit></ui></field>",
       {{55, 85, 0xFF0000}, {55, 70, 0xFFFFFF}}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    LaidOutForm form(kArea + c.content + "</subform>");
    const auto page = form.Draw(0);
    // Until its content stream is parsed the page has no objects to render.
    page->GetPage().ParseContent();
    const CJXQ_DIBitmap picture = test::Render(page->GetPage());
    for (const test::Probe& probe : c.probes) EXPECT_TRUE(test::Shows(picture, probe));
  }
}

TEST(PageDrawing, PhotosStandUpright) {
  for (const test::CornerPhoto& photo : test::kPhotosOfAllTurns) {
    SCOPED_TRACE(photo.orientation);
    // Orientations from 5 on swap width and height, so the box is made high instead of wide to fit
    // the upright picture.
    const bool is_high = photo.orientation >= 5;
    const std::string size = is_high ? "w='16pt' h='32pt'" : "w='32pt' h='16pt'";
    LaidOutForm form("<draw " + size + "><value><image contentType='image/jpeg'>" +
                     Base64Encode(photo.Build()) + "</image></value></draw>");
    const auto page = form.Draw(0);
    page->GetPage().ParseContent();
    const CJXQ_IntRect area = is_high ? CJXQ_IntRect{0, 0, 16, 32} : CJXQ_IntRect{0, 0, 32, 16};
    EXPECT_EQ(test::CornerPhoto::CornersOf(test::Render(page->GetPage()), area), photo.corners);
  }
}

// Eight lines of 14.4 points, of which six fit on the first page.
TEST(PageDrawing, EachPartOfACutTextShowsItsOwnLines) {
  // The eight lines need 115.2 points. Six take 86.4; a seventh would end at 100.8, just past the
  // area of 100.
  std::string lines;
  for (const char* const line : {"1", "2", "3", "4", "5", "6", "7", "8"}) lines += std::string(line) + "\n";
  // A line feed at the end could count as one more, empty line.
  lines.pop_back();
  // The field has no height, so it grows with its text, and it stands directly in the flowing
  // subform, where it can break across pages; kArea would give it a fixed frame.
  LaidOutForm form(
      "<field w='90pt'><font typeface='Arial' size='12pt'/><ui><textEdit multiLine='1'/></ui><value>"
      "<text>" +
      lines + "</text></value></field>");
  ASSERT_EQ(form.form.EnsureLayoutProcessor()->GetPageCount(), 2);
  for (const int index : {0, 1}) {
    const auto page = form.Draw(index);
    page->GetPage().ParseContent();
    const CJXQ_DIBitmap picture = test::Render(page->GetPage());
    // Counts bands of inked rows: a line begins where an inked row follows a blank one. This works
    // because a digit has no gap from top to bottom, while an "i" would count twice.
    int inked_lines = 0;
    bool was_inked = false;
    for (int y = 0; y < 100; ++y) {
      bool is_inked = false;
      // The digits stand at the left edge, so the first 20 columns are enough.
      for (int x = 0; x < 20; ++x) is_inked |= !test::Shows(picture, {x, y, 0xFFFFFF, 60});
      inked_lines += is_inked && !was_inked;
      was_inked = is_inked;
    }
    EXPECT_EQ(inked_lines, index == 0 ? 6 : 2);
  }
}

}  // namespace
