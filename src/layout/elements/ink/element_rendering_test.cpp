/*
 * Checks the pictures of elements against the page rendered in one go. RenderedAtOnce gives the
 * reference without the code under test; OnPaper lays element pictures on the same white ground,
 * and CountUnlikePixels compares the two. Most cases are small content streams that draw on the
 * resources from AddResources. The later tests look at positions, sizes and missing pictures
 * directly, and the last one covers the canvas that joins tiles.
 */
#include "layout/elements/ink/element_rendering.h"

#include <gtest/gtest.h>

#include <limits>

#include "layout/elements/ink/argb_pixels.h"
#include "layout/elements/ink/bitmap_canvas.h"
#include "layout/elements/path_element.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/tree/tree_walk.h"
#include "pdf/page/page.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_options.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// The page measures as many units as the paper has pixels, so at scale 1 a unit is a pixel.
constexpr int kSide = 100;
// Rects are written left, right, bottom, top.
constexpr CJXQDFLR_Rect kPage{0, kSide, 0, kSide};

CJXQ_DIBitmap Paper() {
  CJXQ_DIBitmap paper;
  paper.Create(kSide, kSide, DIB_Argb32);
  paper.Clear(pdf::kOpaqueWhite);
  return paper;
}

// The added matrix turns the page upside down for the bitmap: y 0 goes to 100 and y 100 to 0.
// GetDisplayMatrix comes first, so that a rotated page is compared as it is displayed.
CJXQ_DIBitmap RenderedAtOnce(TestPage& page) {
  CJXQ_DIBitmap picture = Paper();
  CJXQPDF_RenderContext context;
  context.Init(page.page());
  context.AddLayer(page.page(), page.context().GetDisplayMatrix() * CJXQ_Matrix{.d = -1, .f = kSide});
  CJXQPDF_RenderOptions options;
  options.flags = 0;
  context.RenderIntoBitmap(picture, nullptr, &options);
  return picture;
}

// Tiles are laid down in the order given, each with the blend mode noted in it, so a wrong mode
// shows up as unlike pixels. A picture's y is its lower edge counted from below: with y 20 and
// height 30 it starts in row 100 - 20 - 30 = 50.
CJXQ_DIBitmap OnPaper(const std::vector<ElementPicture>& tiles) {
  CJXQ_DIBitmap paper = Paper();
  for (const auto& [bitmap, x, y, blend] : tiles) {
    if (bitmap.HasBuffer()) {
      paper.CompositeBitmap(x, kSide - y - bitmap.height(), bitmap.width(), bitmap.height(), bitmap, 0, 0,
                            {.blend = blend});
    }
  }
  return paper;
}

// The extra unit around the box takes in soft edges. A missing picture makes value() throw, which
// fails the test.
CJXQ_DIBitmap RenderedOneByOne(ElementSpan elements) {
  std::vector<ElementPicture> tiles;
  for (const CJXQDFLR_ContentElement* element : elements) {
    tiles.push_back(
        RenderElementToBitmap(*element, BoxOf(*element).Inflated(1, 1).Intersection(kPage), 1).value());
  }
  return OnPaper(tiles);
}

// Both pictures must be of the same size, as the loops follow `a`. A pixel counts once, however
// many channels differ, and a difference of up to 3 passes as rounding. Alpha is left out, since
// both sides stand on opaque paper.
int CountUnlikePixels(ArgbPixels a, ArgbPixels b) {
  int unlike = 0;
  for (int y = 0; y < a.height(); ++y) {
    for (int x = 0; x < a.width(); ++x) {
      const auto off = [&](auto channel) { return std::abs(channel(a.At(x, y)) - channel(b.At(x, y))) > 3; };
      unlike += off(pdf::RedOf) || off(pdf::GreenOf) || off(pdf::BlueOf);
    }
  }
  return unlike;
}

// The forms have no resources of their own, so names used inside them, such as /Inner in Outer,
// have to be found among those of the page.
void AddResources(TestPage& page) {
  const auto form = [&](std::string_view name, const std::string& entries, std::string_view content) {
    const std::string stream = page.pdf.AddStream("/Subtype/Form/BBox[0 0 40 40]" + entries, content);
    page.AddResource("XObject", name, stream);
    return stream;
  };
  const std::string group = "/Group<</S/Transparency/CS/DeviceGray>>";
  // Both rectangles reach beyond the 40 by 40 BBox, so a picture that forgets the form's clip
  // differs from the page.
  form("Inner", "/Matrix[1 0 0 1 5 5]", "0 0 60 20 re f 1 0 0 rg 10 10 10 50 re f");
  form("Outer", "", "0 0 1 rg 0.8 0 0 0.8 2 2 cm /Inner Do");
  form("Group", group, "0 0.5 1 rg 0 0 15 30 re f 1 1 0 rg 20 0 15 30 re f");
  form("Isolated", "/Group<</S/Transparency/I true>>", "/Screen gs 1 0 0 rg 10 10 20 20 re f");
  form("Picture", "", "30 0 0 30 0 0 cm BI /W 2 /H 1 /BPC 8 /CS /G /F /AHx ID 20A0> EI");
  page.AddResource("ExtGState", "Half", "<</ca 0.5/CA 0.5>>");
  for (const std::string mode : {"Multiply", "Screen", "Difference"}) {
    page.AddResource("ExtGState", mode, "<</BM/" + mode + ">>");
  }
  // The mask is 0.6 bright up to x 30 and black beyond. Of the second bar in Group, which starts
  // at x 20, the part right of 30 disappears and the rest is faded.
  page.AddResource("ExtGState", "Masked",
                   "<</SMask<</S/Luminosity/G " + form("Mask", group, "0.6 g 0 0 30 40 re f") + ">>>>");
  // Runs from red at x 10 to blue at x 90, so x 50 is an even mix. It is used both directly with
  // sh and as a pattern.
  const std::string shading =
      "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[10 0 90 0]"
      "/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>>>";
  page.AddResource("Shading", "Ramp", shading);
  page.AddResource("Pattern", "Ramp", "<</PatternType 2/Shading " + shading + ">>");
  page.AddFont("H", "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
}

TEST(ElementRendering, ElementsMergeIntoThePage) {
  const char* const contents[] = {
      "BT /H 20 Tf 1 0 0 rg 10 40 Td (Ink) Tj 0 0 1 rg 0.8 0.6 -0.6 0.8 40 10 Tm (blot) Tj ET",
      "20 20 m 80 20 l 50 90 l W n 1 0 0 rg 0 0 100 50 re f 5 w 0 60 m 100 60 l S",
      "10 10 45 80 re W n 2 0 0 2 0 0 cm /Outer Do",
      "0 1 0 rg 0 1 -1 0 70 20 cm /Inner Do",
      "/Half gs 1 0 0 1 20 20 cm /Group Do",
      "/Masked gs /Group Do",
      "1 0 0 1 30 30 cm /Picture Do",
      "/Multiply gs 1 1 0 rg 20 20 50 50 re f",
      "/Screen gs 1 0 0 rg 20 20 30 30 re f",
      "/Difference gs 1 0 0 1 20 20 cm /Group Do",
      "/Isolated Do",
      "20 30 50 40 re W n /Ramp sh",
      "/Pattern cs /Ramp scn 1 0 0 1 30 30 cm /Inner Do",
  };
  for (const char* content : contents) {
    for (const char* rotation : {"", "/Rotate 90"}) {
      SCOPED_TRACE(std::string(content) + rotation);
      TestPage page(kSide, kSide);
      page.page_entries = rotation;
      AddResources(page);
      // A coloured ground below the content, without which blend modes would hardly be tested: on
      // white, Multiply looks like Normal and Screen leaves nothing to see.
      page.Box({5, 95, 5, 95}, {.fill = 0x80C0A0});
      page.Draw(content);
      const CJXQ_DIBitmap whole = RenderedAtOnce(page);
      ElementList elements = page.Elements();
      // The first element alone must differ clearly, or the zero below could come from content
      // that never showed.
      EXPECT_GT(CountUnlikePixels(RenderedOneByOne(std::span(elements).first(1)), whole), 100);
      EXPECT_EQ(CountUnlikePixels(RenderedOneByOne(elements), whole), 0);

      // The reversed list must give the same picture, because the elements are sorted into
      // painting order again.
      std::ranges::reverse(elements);
      std::vector<ElementPicture> together;
      together.push_back(RenderElementsToBitmap(elements, kPage, 1).value());
      EXPECT_LE(CountUnlikePixels(OnPaper(together), whole), 20);  // soft edges beyond a box
    }
  }
}

// Half transparent forms hide what they paint twice, and each is faded only once.
TEST(ElementRendering, ElementsThatAreDrawnTogetherShareTheirForms) {
  TestPage page(kSide, kSide);
  AddResources(page);
  page.Draw("/Half gs 1 0 0 1 20 20 cm /Overlap Do");
  page.AddResource("XObject", "Overlap",
                   page.pdf.AddStream("/Subtype/Form/BBox[0 0 40 40]/Group<</S/Transparency>>",
                                      "1 0 0 rg 0 0 30 30 re f 0 0 1 rg 10 10 30 30 re f"));
  const ElementList elements = page.Elements();
  // Where the squares overlap, blue hides red inside the group and is then faded once, which gives
  // about (127, 127, 255) on white. Faded one by one, red would shine through and give about (127,
  // 63, 191).
  std::vector<ElementPicture> together;
  together.push_back(RenderElementsToBitmap(elements, kPage, 1, Drawn::kTogether).value());
  EXPECT_EQ(CountUnlikePixels(OnPaper(together), RenderedAtOnce(page)), 0);

  // The form starts only at (20, 20), yet the picture covers the whole region: 30 by 25 units at
  // scale 2 are 60 by 50 pixels.
  const auto corner = RenderElementsToBitmap(elements, {0, 30, 0, 25}, 2, Drawn::kTogether).value();
  EXPECT_EQ((PixelRect{corner.x, corner.y, corner.bitmap.width(), corner.bitmap.height()}),
            (PixelRect{0, 0, 60, 50}));
  // The form ends at 60, so nothing meets this region.
  EXPECT_FALSE(RenderElementsToBitmap(elements, {80, 90, 80, 90}, 1, Drawn::kTogether));
}

TEST(ElementRendering, PiecesDrawTheirOwnShareWhereItWas) {
  // The text has character spacing, horizontal scaling and shifts between its strings, so the tail
  // lands in the right place only if the advance of the undrawn head is still counted.
  const std::pair<const char*, int> cases[] = {
      {"BT /H 14 Tf 3 Tc 80 Tz 5 40 Td [(ab) -700 (cd) 90 (ef)] TJ ET", 4},
      {"2 w 10 10 m 90 10 l 10 50 m 90 50 l 10 80 m 90 80 l S", 1},
      {"10 10 80 4 re 10 50 80 4 re 10 80 80 4 re f", 13},
  };
  for (const auto& [content, cut] : cases) {
    SCOPED_TRACE(content);
    TestPage page(kSide, kSide);
    AddResources(page);
    page.Draw(content);
    const CJXQDFLR_ContentElement& element = page.Element(0);
    const CJXQDFLR_IntRange head{0, cut}, tail{cut, element.GetCharIntRange().end};
    const auto missing = [&](std::initializer_list<CJXQDFLR_IntRange> ranges) {
      std::vector<ElementPicture> tiles;
      for (const auto range : ranges)
        tiles.push_back(RenderElementToBitmap(element, range, kPage, 1).value());
      return CountUnlikePixels(OnPaper(tiles), RenderedAtOnce(page));
    };
    // Each piece alone must leave a visible gap, which shows that it does not draw the whole
    // element. Together they must leave none, which shows that both stand where they belong.
    EXPECT_GT(missing({head}), 30);
    EXPECT_GT(missing({tail}), 30);
    EXPECT_EQ(missing({head, tail}), 0);
  }
}

TEST(ElementRendering, AnnotationsShowTheirAppearanceUnlessHidden) {
  // In annotation flags 4 means print and 2 means hidden. The hidden stamp must leave transparent
  // pixels where the other is red.
  for (const auto& [flags, color] : {std::pair<std::string, Argb>{"4", 0xFFFF0000}, {"2", 0}}) {
    TestPage page(kSide, kSide);
    // The 2 by 2 BBox is stretched onto the 40 by 20 Rect, so the unit square at (1, 1) fills x 40
    // to 60 and y 30 to 40. The points below lie just inside two of its corners and just outside
    // the first.
    const std::string look = page.pdf.AddStream("/BBox[0 0 2 2]", "1 0 0 rg 1 1 1 1 re f");
    page.page_entries = "/Annots[<</Subtype/Stamp/Rect[20 20 60 40]/F " + flags + "/AP<</N " + look + ">>>>]";
    const ElementList elements = GetContentElementsDeep(*page.Recognize().root);
    // A hidden annotation may also yield no element at all, which is as good as an empty picture.
    if (elements.empty() && color == 0) continue;
    const auto picture = RenderElementsToBitmap(elements, kPage, 1).value();
    const auto at = [&](int x, int y) {
      // Page y counts upwards and rows downwards: in a picture with y 20 and height 20, y 31 is
      // row 20 + 20 - 1 - 31 = 8.
      return picture.bitmap.GetPixel(x - picture.x, picture.y + picture.bitmap.height() - 1 - y);
    };
    EXPECT_EQ(at(41, 31), color);
    EXPECT_EQ(at(58, 38), color);
    EXPECT_EQ(at(38, 28), 0u);
  }
}

TEST(ElementRendering, RegionsAreDrawnThroughTheirChildren) {
  TestPage page(kSide, kSide);
  page.Box({10, 20, 10, 20});
  page.Box({30, 40, 50, 60});
  auto& figure = page.context().New<CJXQDFLR_AIFigureElement>(page.context(), nullptr, page.Elements());
  auto& note = page.context().New<CJXQDFLR_FootNoteElement>(page.context(), nullptr, page.Elements());
  // The picture shrinks from the page to the two boxes: x 10 to 40 and y 10 to 60, at scale 2 a
  // picture of 60 by 100 that starts at (20, 20).
  const ElementPicture picture = RenderElementToBitmap(figure, kPage, 2).value();
  EXPECT_EQ((PixelRect{picture.x, picture.y, picture.bitmap.width(), picture.bitmap.height()}),
            (PixelRect{20, 20, 60, 100}));
  // Lies within the page but misses both boxes.
  EXPECT_FALSE(RenderElementToBitmap(figure, {70, 90, 70, 90}, 1));
  // The figure could be drawn, but the footnote cannot, and one such element is enough to have no
  // picture.
  EXPECT_FALSE(RenderElementsToBitmap(ElementList{&figure, &note}, kPage, 1));
}

TEST(ElementRendering, OddBoxesGiveSmallPicturesOrNone) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  struct Case {
    CJXQDFLR_Rect rect;
    float scale;
    int width, height;
  };
  // A width and height of 0 stand for no picture. In the second case the long side sets the scale:
  // 33264 / 50000 = 0.66528, so the height of 66.5 rounds up to 67. In the third the area does:
  // 16384 units at scale 0.25 are 4096 pixels. An infinite scale is cut down in the same way.
  const Case cases[] = {
      {{5, 5.2f, 5, 5}, 1, 1, 1},
      {{0, 50'000, 0, 100}, 1, 33'264, 67},
      {{0, 16'384, 0, 16'384}, 1, 4096, 4096},
      {{0, 64, 0, 64}, kInfinity, 4096, 4096},
      {{}, 1, 0, 0},
      {{0, 10, kNaN, 10}, 1, 0, 0},
      {{10, 5, 0, 10}, 1, 0, 0},
      {{0, kInfinity, 0, 10}, 1, 0, 0},
      {{1e30f, 1e30f, 0, 10}, 1, 0, 0},
      {kPage, kNaN, 0, 0},
      {kPage, 0, 0, 0},
  };
  TestPage page(kSide, kSide);
  // The element is smaller than most of the rects, as the size of a picture follows the rect asked
  // for and not the element.
  page.Box({0, 1, 0, 1});
  for (const Case& c : cases) {
    SCOPED_TRACE(&c - cases);
    const auto picture = RenderElementToBitmap(page.Element(0), c.rect, c.scale);
    EXPECT_EQ(picture ? picture->bitmap.width() : 0, c.width);
    EXPECT_EQ(picture ? picture->bitmap.height() : 0, c.height);
  }
}

TEST(BitmapCanvas, GrowsAroundItsTilesAndKeepsTheirOrder) {
  const auto tile = [](int x, int y, Argb color) {
    ElementPicture made{{}, x, y};
    made.bitmap.Create(2, 2, DIB_Argb32);
    made.bitmap.Clear(color);
    return made;
  };
  CJXQDFTR_BitmapCanvas canvas;
  // The tiles climb to the left in steps of one, so neighbours overlap in one pixel. They span x
  // -9 to 2 and y 0 to 11, hence 11 by 11.
  for (int i = 0; i < 10; ++i) canvas.Add(tile(-i, i, 0xFF000000 + i));
  canvas.Add(tile(0, 0, 0xFFFF0000));  // inside the base, but after tiles that are still waiting
  const ElementPicture all = canvas.TakeBitmap().value();
  EXPECT_EQ((PixelRect{all.x, all.y, all.bitmap.width(), all.bitmap.height()}), (PixelRect{-9, 0, 11, 11}));
  // Tiles 8 and 9 both cover this pixel, and the later one must win.
  EXPECT_EQ(all.bitmap.GetPixel(1, 1), 0xFF000009);
  // Column 9 is x 0 and row 9 is y 1, inside both the first tile and the red one that was added
  // last.
  EXPECT_EQ(all.bitmap.GetPixel(9, 9), 0xFFFF0000);
  EXPECT_EQ(all.bitmap.GetPixel(0, 10), 0u);

  // The canvas is used again after its bitmap was taken. Two tiny tiles this far apart would need
  // a picture of 30002 by 30002 pixels, so there is none.
  canvas.Add(tile(0, 0, 1));
  canvas.Add(tile(30'000, 30'000, 1));
  EXPECT_FALSE(canvas.TakeBitmap());
}

}  // namespace
}  // namespace layout
