// Tiny pages, 200 units square, and the colours that they must show at a few places.

#include "pdf/render/page/render_status.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "graphics/device/render_device.h"
#include "pdf/page/text_object.h"
#include "pdf/render/page/image_renderer.h"
#include "pdf/render/page/render_context.h"
#include "testing/test_rendering.h"

namespace {

using std::string;

// Colours are 0xRRGGBB without alpha, the form in which the probes state what they expect.
constexpr uint32_t kWhite = 0xFFFFFF, kBlack = 0, kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF;

// One PDF stream object: the entries of its dictionary without the enclosing brackets, and its
// bytes as they stand in the file, thus still encoded if the entries name a filter.
struct Stream {
  string entries, data;
};

// The cases are written as positional brace lists, so the order of these fields is part of every
// table below. A new field belongs at the end, with a default.
struct Case {
  string what;
  string content;
  string resources;
  std::vector<Stream> streams;  // objects 3, 4, ...
  // Places are in page units with y upwards, and a place stands for the pixel whose lower left
  // corner it is. Pixel 75 is thus sampled at 75.5, which is why expected gradient colours are
  // slightly off the round values.
  std::vector<test::Probe> probes;
  uint32_t flags = 0;
  // Compared for equality, so a case that loses content without saying so fails just like one that
  // should lose some and does not.
  bool loses_content = false;
};

// /Half is half transparent; /Multiply and the like blend.
constexpr std::string_view kStates =
    "/Half<</ca .5/CA .5>>/Multiply<</BM/Multiply>>/Difference<</BM/Difference>>";

// The extra text lands inside the ExtGState dictionary, so it must be pairs of a name and a
// dictionary, like "/B<</BM/Hue>>".
string States(const string& more = "") { return "/ExtGState<<" + string(kStates) + more + ">>"; }

// Renders each case on a page of its own and compares the probes. The builder is new for each case
// and takes the streams before the page, so that the first stream is object 3 again, as the
// resource strings assume.
void Check(const std::vector<Case>& cases) {
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    for (const Stream& stream : c.streams) pdf.AddStream(stream.entries, stream.data);
    const test::TestContent page(c.content, c.resources, pdf);
    bool has_lost_content = false;
    const CJXQ_DIBitmap picture = test::Render(*page, {.flags = c.flags}, &has_lost_content);
    EXPECT_EQ(has_lost_content, c.loses_content);
    for (const test::Probe& probe : c.probes) EXPECT_TRUE(test::Shows(picture, probe));
  }
}

// The box covers the whole page, so that nothing in these forms is clipped by accident.
Stream Form(const string& entries, const string& content) {
  return {"/Subtype/Form/BBox[0 0 200 200]" + entries, content};
}
// The entries go into the group dictionary and not into that of the form. This is the place for
// /I, /K and /CS.
Stream Group(const string& entries, const string& content) {
  return Form("/Group<</S/Transparency" + entries + ">>", content);
}
// The closing > is the end mark of hexadecimal data, so callers pass digits only.
Stream Image(const string& entries, const string& hex) {
  return {"/Subtype/Image/Filter/ASCIIHexDecode" + entries, hex + ">"};
}
Stream Tile(const string& entries, const string& content) {
  return {"/PatternType 1/TilingType 1" + entries, content};
}

// X is the first stream of a case and Y the second. Reordering a case's streams therefore changes
// which one its content draws.
const string kForms = "/XObject<</X 3 0 R/Y 4 0 R>>";
// Tinted is the colour space for uncoloured tiles: the scn operator then takes three RGB
// components before the name of the pattern.
const string kPatterns = "/Pattern<</P 3 0 R/Q 4 0 R>>/ColorSpace<</Tinted[/Pattern/DeviceRGB]>>";
// The spaces at both ends let this be joined to other operators without running into them.
const string kFillPage = " 0 0 200 200 re f ";
// Red covers 0 to 100 and blue 50 to 150, in that order. So (10, 10) shows red alone, (120, 120)
// blue alone and (70, 70) the overlap, where the treatment of the lower square matters.
const string kTwoSquares = " 1 0 0 rg 0 0 100 100 re f 0 0 1 rg 50 50 100 100 re f ";
// With exponent 1 the colour at t is (1 - t, 0, t). On an axis from 50 to 150, pixel 75 lies at t
// = 0.255, which gives 0xBE0041.
const string kRedToBlue =
    "/ColorSpace/DeviceRGB/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>";

// In the first case the red fill is held by both the triangle and the strip, the green one by the
// triangle alone after the inner Q, and the blue one by neither. (150, 150) is white because it
// lies beyond the slanted side, where x + y is 200.
TEST(PageRendering, Clips) {
  Check({
      {"each object has its own",
       "q 0 0 m 200 0 l 0 200 l W n q 0 0 50 200 re W n 1 0 0 rg" + kFillPage +
           "Q 0 1 0 rg 100 0 100 200 re f Q 0 0 1 rg 180 180 20 20 re f",
       "",
       {},
       {{10, 10, kRed}, {70, 10, kWhite}, {110, 10, kGreen}, {150, 150, kWhite}, {190, 190, kBlue}}},
      {"text",
       "BT 7 Tr /F 200 Tf (I) Tj ET 1 0 0 rg" + kFillPage,
       "",
       {},
       {{28, 70, kRed}, {80, 70, kWhite}}},
      {"a form's ends with it",
       "/X Do 0 0 1 rg 150 0 50 50 re f",
       kForms,
       {{"/Subtype/Form/BBox[0 0 50 50]", kFillPage}},
       {{10, 10, kBlack}, {70, 10, kWhite}, {170, 10, kBlue}}},
  });
}

// As windows do that repaint only what has changed.
TEST(PageRendering, ThinLinesReachIntoTheRowBeside) {
  const test::TestContent page(".1 w 10 50.9 m 190 50.9 l S");
  const CJXQ_DIBitmap whole = test::Render(*page);
  CJXQ_DIBitmap rows = test::WhitePicture(*page);
  // All passes draw into the same bitmap, each allowed to touch a single row. The line is 0.1
  // wide, and its box may lie wholly in the row beside one that its drawn pixels reach. Leaving
  // out objects by the bare box would then lose pixels that the whole picture has.
  for (int row = 0; row < rows.height(); ++row) {
    // A device for each row, so that the clip of one pass cannot narrow the next.
    CJXQ_GeDevice device;
    device.Attach(&rows);
    device.SetClipRect({0, row, rows.width(), row + 1});
    CJXQPDF_RenderContext(*page).AppendLayerAndRender(device, *page, test::PageToPicture(*page));
    EXPECT_EQ(rows.GetPixel(100, row), whole.GetPixel(100, row)) << row;
  }
}

// Multiply gives 0.8 x 0.2 = 0.16, or 0x29, for red. Hue and Color agree because both colours have
// the same saturation, 0.8 - 0.2 = 0.6, and for that reason Saturation returns the backdrop.
// ColorDodge and ColorBurn come out exactly at their limits in all three components.
TEST(PageRendering, BlendModes) {
  // (0.2, 0.6, 0.8) over (0.8, 0.4, 0.2), by the formulas of ISO 32000.
  const std::pair<string, uint32_t> modes[] = {
      {"Normal", 0x3399CC},    {"Multiply", 0x293D29},   {"Screen", 0xD6C2D6},     {"Overlay", 0xAD7A52},
      {"Darken", 0x336633},    {"Lighten", 0xCC99CC},    {"ColorDodge", 0xFFFFFF}, {"ColorBurn", 0x000000},
      {"HardLight", 0x5285AD}, {"SoftLight", 0xB47259},  {"Difference", 0x993399}, {"Exclusion", 0xAD85AD},
      {"Hue", 0x2F95C8},       {"Saturation", 0xCC6633}, {"Color", 0x2F95C8},      {"Luminosity", 0xD06A37}};
  for (const auto& [mode, rgb] : modes) {
    Check({{mode,
            ".8 .4 .2 rg" + kFillPage + "/B gs .2 .6 .8 rg" + kFillPage,
            States("/B<</BM/" + mode + ">>"),
            {},
            {{9, 9, rgb}}}});
  }
}

// The first two cases differ only in the group entry. As a group, blue hides red before the fade,
// and half blue over white is 0x8080FF. Object by object, half red gives 0xFF8080 first, and half
// blue over that gives 0x8040C0.
TEST(PageRendering, Groups) {
  const string resources = kForms + States();
  const string yellow = "1 1 0 rg" + kFillPage;
  // Cyan multiplied with the yellow page is green, whereas in an isolated group there is nothing
  // to multiply with and it stays cyan. Halved over yellow, the green becomes 0x80FF00.
  const string multiplied_cyan = "/Multiply gs 0 1 1 rg 0 0 100 100 re f";
  // In the see-through case the inner group paints nothing at (150, 150), but its small square at
  // 190 stretches its extent beyond that place. Half red must stay 0xFF8080 there, and would be
  // deeper if the backdrop were put down a second time. In the first knockout case the overlap is
  // 0x808080, half blue over yellow with no red left in it.
  Check({
      {"a group fades as a whole",
       "/Half gs /X Do",
       resources,
       {Group("", kTwoSquares)},
       {{10, 10, 0xFF8080}, {70, 70, 0x8080FF}}},
      {"a plain form fades object by object",
       "/Half gs /X Do",
       resources,
       {Form("", kTwoSquares)},
       {{10, 10, 0xFF8080}, {70, 70, 0x8040C0}}},
      {"not isolated: blends with the page",
       yellow + "/X Do",
       resources,
       {Group("", multiplied_cyan)},
       {{9, 9, kGreen}}},
      {"isolated: does not",
       yellow + "/X Do",
       resources,
       {Group("/I true", multiplied_cyan)},
       {{9, 9, 0x00FFFF}}},
      {"not isolated, and faded",
       yellow + "/Half gs /X Do",
       resources,
       {Group("", multiplied_cyan)},
       {{9, 9, 0x80FF00}, {150, 150, 0xFFFF00}}},
      {"a see-through backdrop counts once",
       "/X Do",
       resources,
       {Group("/I true", "/Half gs 1 0 0 rg" + kFillPage + "/Y Do"),
        Group("", multiplied_cyan + " 190 190 5 5 re f")},
       {{150, 150, 0xFF8080}}},
      {"knockout",
       yellow + "/X Do",
       resources,
       {Group("/K true", "/Half gs" + kTwoSquares)},
       {{10, 10, 0xFF8000}, {70, 70, 0x808080}, {120, 120, 0x808080}}},
      {"knockout blends with what is beneath the group",
       yellow + "/X Do",
       resources,
       {Group("/K true", "1 0 0 rg" + kFillPage + multiplied_cyan)},
       {{9, 9, kGreen}, {150, 150, kRed}}},
  });
}

TEST(PageRendering, SoftMasks) {
  // The mask's group is object 3, so it has to be the first stream of each case.
  const auto mask = [](const string& entries) {
    return kForms + States("/M<</SMask<</G 3 0 R" + entries + ">>>>");
  };
  // Three zones: white up to 50, mid grey up to 100, nothing beyond. As luminosity they let
  // through 1, 0.5 and 0, and as alpha 1, 1 and 0. With a white backdrop the empty zone counts as
  // 1.
  const Stream greys = Group("/CS/DeviceGray", "1 g 0 0 50 200 re f .5 g 50 0 50 200 re f");
  const string masked = "/M gs" + kFillPage;
  // The content paints black on white, so a darker probe means that the mask let more through. In
  // the last case the form moves by 30 but the mask does not: (60, 9) is in the grey zone. It must
  // be 0x808080, since masking the form and then its content again would leave only a quarter of
  // the black.
  Check({
      {"luminosity",
       masked,
       mask("/S/Luminosity"),
       {greys},
       {{9, 9, kBlack}, {70, 9, 0x808080}, {150, 9, kWhite}}},
      {"alpha", masked, mask("/S/Alpha"), {greys}, {{70, 9, kBlack}, {150, 9, kWhite}}},
      {"backdrop", masked, mask("/S/Luminosity/BC[1]"), {greys}, {{70, 9, 0x808080}, {150, 9, kBlack}}},
      {"transfer function",
       masked,
       mask("/S/Luminosity/TR<</FunctionType 2/Domain[0 1]/N 1/C0[1]/C1[0]>>"),
       {greys},
       {{9, 9, kWhite}, {150, 9, kBlack}}},
      {"stays where it was set",
       "1 0 0 1 100 0 cm /M gs 1 0 0 1 -100 0 cm" + kFillPage,
       mask("/S/Luminosity"),
       {greys},
       {{9, 9, kWhite}, {110, 9, kBlack}}},
      {"applied once to a plain form",
       "/M gs 1 0 0 1 30 0 cm /Y Do",
       mask("/S/Luminosity"),
       {greys, Form("", kFillPage)},
       {{40, 9, kBlack}, {60, 9, 0x808080}, {90, 9, 0x808080}}},
  });
}

TEST(PageRendering, Shadings) {
  const auto shading = [](const string& entries) { return "/Shading<</S<<" + entries + ">>>>"; };
  // The decode array maps coordinate bytes to themselves, so 64 in the data means 100 units, and
  // colour bytes to 0 to 1. In triangle meshes a vertex is a flag, x, y and three colour bytes,
  // while the lattice has no flags.
  const auto mesh = [](const string& entries, const string& hex) {
    return Stream{
        "/ColorSpace/DeviceRGB/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag 8/Filter/ASCIIHexDecode"
        "/Decode[0 255 0 255 0 1 0 1 0 1]" +
            entries,
        hex + ">"};
  };
  const string streamed = "/Shading<</S 3 0 R>>";
  // A patch with flag 0 and its twelve outer points, up the left side from the origin and around.
  // They lie at thirds of each side, which keeps the edges straight and the colours evenly spread.
  const string square = "00 0000 001E 003C 005A 1E5A 3C5A 5A5A 5A3C 5A1E 5A00 3C00 1E00 ";  // 90 units wide
  // The colours follow the points: red at the origin, green above it, blue opposite and black at
  // the lower right.
  const string corners = " FF0000 00FF00 0000FF 000000 ";
  // Flag 2 takes over the right edge of the patch before, with its two colours, so only eight
  // points and two colours follow. The new patch spans 90 to 180.
  const string next_square = "02 7800 9600 B400 B41E B43C B45A 965A 785A FFFF00 FFFF00";
  // In the tensor case each of the four inner points is 30 units right of its even place. At the
  // middle they carry 0.75 x 0.75 of the weight, which shifts it by about 17, so the colour
  // otherwise found at 44 appears at 61.
  Check({
      {"function",
       "/S sh",
       shading("/ShadingType 1/ColorSpace/DeviceRGB/Matrix[100 0 0 100 0 0]/Function 3 0 R"),
       {{"/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]", "{0}"}},
       {{25, 75, 0x41C100}, {150, 50, kWhite}}},
      {"a step in a function stays sharp",
       "/S sh",
       shading("/ShadingType 1/ColorSpace/DeviceGray/Matrix[100 0 0 100 0 0]/Function 3 0 R"),
       {{"/FunctionType 4/Domain[0 1 0 1]/Range[0 1]", "{pop 0.5 lt {0} {0.5} ifelse}"}},
       {{49, 50, 0x000000}, {50, 50, 0x808080}}},
      {"samples are mixed from all four corners",
       "/S sh",
       shading("/ShadingType 1/ColorSpace/DeviceGray/Matrix[200 0 0 200 0 0]/Function 3 0 R"),
       {{"/FunctionType 0/Domain[0 1 0 1]/Range[0 1]/Size[2 2]/BitsPerSample 8/Filter/ASCIIHexDecode",
         "000000FF>"}},
       {{100, 100, 0x404040}}},
      {"axial",
       "/S sh",
       shading("/ShadingType 2/Coords[50 0 150 0]/Extend[false true]/Background[0 1 0]" + kRedToBlue),
       {},
       {{40, 9, kWhite}, {75, 9, 0xBE0041}, {190, 9, kBlue}}},
      {"radial",
       "/S sh",
       shading("/ShadingType 3/Coords[100 100 20 100 100 70]/Extend[true false]" + kRedToBlue),
       {},
       {{100, 100, kRed}, {144, 100, 0x82007D}, {180, 100, kWhite}}},
      {"a cone shows its later circles",
       "/S sh",
       shading("/ShadingType 3/Coords[50 100 20 150 100 20]" + kRedToBlue),
       {},
       {{79, 100, 0x81007E}, {100, 130, kWhite}}},
      {"triangles",
       "/S sh",
       streamed,
       {mesh("/ShadingType 4", "00 0000 FF0000 00 6400 00FF00 00 0064 0000FF 01 6464 000000")},
       {{33, 33, 0x545555}, {80, 80, 0x003232}, {120, 50, kWhite}}},
      {"lattice",
       "/S sh",
       streamed,
       {mesh("/ShadingType 5/VerticesPerRow 2",
             "0000 FF0000 6400 FF0000 0064 0000FF 6464 0000FF 00C8 00FF00 64C8 00FF00")},
       {{50, 25, 0xBE0041}, {50, 175, 0x00C13E}, {120, 50, kWhite}}},
      {"two Coons patches, and trailing bytes",
       "/S sh",
       streamed,
       {mesh("/ShadingType 6", square + corners + next_square + "00 00 00")},
       {{0, 89, 0x01FC01}, {44, 44, 0x41403E}, {179, 44, 0xFEFE01}, {44, 120, kWhite}}},
      {"a tensor patch's inner points pull its middle aside",
       "/S sh",
       streamed,
       {mesh("/ShadingType 7", square + "3C1E 3C3C 5A3C 5A1E" + corners)},
       {{61, 44, 0x41403E, 5}}},
      {"as a pattern, with a background",
       "/Pattern cs /P scn 0 0 200 100 re f",
       "/Pattern<</P<</PatternType 2/Matrix[1 0 0 1 50 0]/Shading<</ShadingType 2/Coords[0 0 100 "
       "0]/Background[0 1 0]" +
           kRedToBlue + ">>>>>>",
       {},
       {{40, 9, kGreen}, {75, 9, 0xBE0041}, {75, 150, kWhite}}},
  });
}

TEST(PageRendering, Tilings) {
  // Squares of 10 repeat every 20 units, so a place is painted where both x and y, modulo 20, are
  // below 10: 189 is in, 190 is out.
  const string cell = "/BBox[0 0 10 10]/XStep 20/YStep 20";
  const string red_square = "1 0 0 rg 0 0 10 10 re f";
  const string paint = "/Pattern cs /P scn" + kFillPage;
  // With a step of 10.3 the nineteenth cell covers 185.4 to 190.4. A step rounded to 10 would
  // leave 187 white and paint 193, just the reverse of the probes. The turned case is checked by
  // turning back: the centre of (59, 87) becomes (105.7, 4.9), inside a square. In the last case a
  // pattern that moved with the form would swap its two colours.
  Check({
      {"coloured",
       paint,
       kPatterns,
       {Tile("/PaintType 1" + cell, red_square)},
       {{0, 0, kRed}, {189, 189, kRed}, {190, 189, kWhite}, {189, 190, kWhite}}},
      {"uncoloured, half transparent",
       "/Half gs /Tinted cs 0 0 1 /P scn" + kFillPage,
       kPatterns + States(),
       {Tile("/PaintType 2" + cell, red_square)},
       {{45, 45, 0x8080FF}, {55, 45, kWhite}}},
      {"a step between pixels does not drift",
       paint,
       kPatterns,
       {Tile("/PaintType 1/BBox[0 0 5 10]/XStep 10.3/YStep 10", red_square)},
       {{187, 9, kRed}, {193, 9, kWhite}}},
      {"turned",
       paint,
       kPatterns,
       {Tile("/PaintType 1/Matrix[.6 .8 -.8 .6 0 0]" + cell, red_square)},
       {{59, 87, kRed}, {65, 95, kWhite}}},
      {"cells that overlap",
       paint,
       kPatterns,
       {Tile("/PaintType 1/BBox[0 0 40 10]/XStep 20/YStep 20", "0 0 1 rg 30 0 10 10 re f")},
       {{55, 5, kBlue}, {45, 5, kWhite}}},
      {"few large cells",
       "/Half gs" + paint,
       kPatterns + States(),
       {Tile("/PaintType 1/Matrix[8 0 0 8 0 0]" + cell, red_square)},
       {{70, 70, 0xFF8080}, {90, 70, kWhite}, {170, 170, 0xFF8080}}},
      {"on a stroke",
       "/Pattern CS /P SCN 20 w 0 10 m 200 10 l S",
       kPatterns,
       {Tile("/PaintType 1" + cell, red_square)},
       {{45, 5, kRed}, {45, 25, kWhite}}},
      {"inherited by a form, it stays in place",
       "/Pattern cs /P scn 1 0 0 1 10 0 cm /Y Do",
       kPatterns + kForms,
       {Tile("/PaintType 1" + cell, red_square), Form("", kFillPage)},
       {{45, 5, kRed}, {55, 5, kWhite}}},
  });
}

TEST(PageRendering, HugeImagesAreAveraged) {
  // Nearly 213 million pixels, or about 73 rows to each row of the picture. Taking single samples
  // would show black or white, and only an average gives the middle grey.
  constexpr int kSide = 114 * 128;
  string rows;  // black and white in turn, in runs of 128
  // In run-length data a byte n above 128 repeats the next one 257 - n times, so 0x81 stands for
  // 128. A row takes 114 such pairs, hence i / 114 is the row. Appending a list of characters
  // keeps the zero bytes, which a C string would end at.
  for (int i = 0; i < kSide * 114; ++i) rows += {'\x81', i / 114 % 2 == 0 ? '\x00' : '\xFF'};
  const string side = std::to_string(kSide);
  Check({{"thin lines",
          "200 0 0 200 0 0 cm /X Do",
          kForms,
          {{"/Subtype/Image/Filter/RunLengthDecode/BitsPerComponent 8/ColorSpace/DeviceGray/Width " + side +
                "/Height " + side,
            rows}},
          {{9, 9, 0x7F7F7F}, {100, 101, 0x7F7F7F}}}});
}

TEST(PageRendering, Images) {
  const string draw = " 200 0 0 200 0 0 cm /X Do";
  const string two_greys = "/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray";
  // The bits are 0 and 1, and in a stencil 0 is what gets painted: the left half.
  const Stream left_half = Image("/Width 2/Height 1/ImageMask true", "40");
  // A tint of FF is full ink, which the function turns into cyan, and no ink is white.
  const Stream cyan = Image(
      "/Width 1/Height 1/BitsPerComponent 8/ColorSpace[/Separation/Ink/DeviceRGB"
      "<</FunctionType 2/Domain[0 1]/N 1/C0[1 1 1]/C1[0 1 1]>>]",
      "FF");
  const string overprint = "1 1 0 rg" + kFillPage + "/O gs" + draw;
  // In the matte case the samples were mixed with white at alpha 0x80. Undoing that turns 0x7F
  // into black, which at half strength over white is 0x7F again. The transfer function inverts, so
  // 0xC0 becomes 0x3F for the image and the fill of 0.25 becomes 0xBF. Cyan overprinted on yellow
  // gives green, while mode 1 shows the plain cyan unless the flag asks for overprint.
  Check({
      {"the first row is on top",
       draw,
       kForms,
       {Image("/Width 1/Height 2/BitsPerComponent 8/ColorSpace/DeviceRGB", "FF0000 0000FF")},
       {{9, 190, kRed}, {9, 9, kBlue}}},
      {"a stencil fades once",
       "/Half gs 1 0 0 rg" + draw,
       kForms + States(),
       {left_half},
       {{9, 9, 0xFF8080}, {190, 9, kWhite}}},
      {"a stencil in a pattern",
       "/Pattern cs /Q scn" + draw,
       kForms + kPatterns,
       {left_half, Tile("/PaintType 1/BBox[0 0 10 10]/XStep 20/YStep 20", "0 1 0 rg" + kFillPage)},
       {{45, 5, kGreen}, {55, 5, kWhite}, {145, 5, kWhite}}},
      {"soft mask",
       draw,
       kForms,
       {Image(two_greys + "/SMask 4 0 R", "0000"), Image(two_greys, "FF40")},
       {{9, 9, kBlack}, {190, 9, 0xBFBFBF}}},
      {"matte",
       draw,
       kForms,
       {Image(two_greys + "/SMask 4 0 R", "7F7F"), Image(two_greys + "/Matte[1]", "8080")},
       {{9, 9, 0x7F7F7F}}},
      {"transfer function",
       "/T gs q" + draw + " Q .25 g 0 0 9 9 re f",
       kForms + States("/T<</TR<</FunctionType 2/Domain[0 1]/N 1/C0[1]/C1[0]>>>>"),
       {Image(two_greys, "00C0")},
       {{20, 20, kWhite}, {190, 9, 0x3F3F3F}, {5, 5, 0xBFBFBF}}},
      {"overprint", overprint, kForms + States("/O<</OP true>>"), {cyan}, {{9, 9, kGreen}}},
      {"overprint mode 1", overprint, kForms + States("/O<</OP true/OPM 1>>"), {cyan}, {{9, 9, 0x00FFFF}}},
      {"overprint on request",
       overprint,
       kForms + States("/O<</OP true/OPM 1>>"),
       {cyan},
       {{9, 9, kGreen}},
       pdf::render_flag::kOverprint},
  });
}

// Glyph a is object 3 and b object 4. At size 20 the matrix makes a glyph unit 2 page units: a box
// of 10 covers 20, and a width of 20 advances by 40. So a lies at 0 to 20 and b at 40 to 60.
string Type3Font(const string& entries = "") {
  return "/Font<</T<</Type/Font/Subtype/Type3/FontBBox[0 0 10 10]/FontMatrix[.1 0 0 .1 0 0]/FirstChar "
         "97/LastChar 98"
         "/Widths[20 20]/Encoding<</Differences[97/a/b]>>/CharProcs<</a 3 0 R/b 4 0 R>>" +
         entries + ">>>>";
}

TEST(PageRendering, Text) {
  const string two_glyphs = " 1 0 0 rg BT /T 20 Tf (ab) Tj ET";
  // The two rows of the inline stencil are 0, painted, and 1, left out, with the first row on top.
  // Paint therefore covers y from 10 to 20 of the glyph on the page.
  const Stream upper_half = {"", "20 0 0 0 10 10 d1 10 0 0 10 0 0 cm BI /W 1/H 2/IM true/F/AHx ID 00 80> EI"};
  // Glyph a starts with d1, so its own green is ignored and it takes the red of the text. After d0
  // the colour operators count: the left half of b still has the text's red, and the right half
  // turns green at 50. In the last case the stencil and the path must fade to the same 0xFF8080.
  Check({
      {"from glyph images",
       "1 0 0 rg BT /F 48 Tf 100 100 Td (I) Tj ET",
       "",
       {},
       {{106, 120, kRed}, {106, 140, kWhite}}},
      {"stroked, in a scaled space",
       "4 0 0 4 0 0 cm 1 0 0 rg 0 0 1 RG 2 w BT 2 Tr /F 50 Tf (I) Tj ET",
       "",
       {},
       {{28, 70, kRed}, {18, 70, kBlue}, {10, 70, kWhite}}},
      {"invisible", "BT 3 Tr /F 200 Tf (I) Tj ET", "", {}, {{28, 70, kWhite}}},
      {"in a pattern",
       "/Pattern cs /P scn BT /F 200 Tf (I) Tj ET",
       kPatterns,
       {Tile("/PaintType 1/BBox[0 0 10 10]/XStep 10/YStep 10", "0 1 0 rg" + kFillPage)},
       {{28, 70, kGreen}, {80, 70, kWhite}}},
      {"Type 3: only a d0 glyph keeps its colour",
       two_glyphs,
       Type3Font(),
       {{"", "20 0 0 0 10 10 d1 0 1 0 rg 0 0 10 10 re f"},
        {"", "20 0 d0 0 0 5 10 re f 0 1 0 rg 5 0 5 10 re f"}},
       {{9, 9, kRed}, {30, 9, kWhite}, {45, 9, kRed}, {55, 9, kGreen}}},
      {"Type 3: images and paths fade alike",
       "/Half gs" + two_glyphs,
       Type3Font() + States(),
       {upper_half, {"", "20 0 0 0 10 10 d1 0 0 10 10 re f"}},
       {{9, 17, 0xFF8080}, {9, 2, kWhite}, {45, 9, 0xFF8080}}},
  });
}

string Times(int count, const string& text) {
  string all;
  while (count-- > 0) all += text;
  return all;
}

// Small files that ask for much, as maps, plans and plots do.
TEST(PageRendering, LargeSheetsAreDrawnWhole) {
  // At x = 1000 strip i covers 550 + 8i to 554 + 8i. The probe at 1344 is inside strip 99, the
  // last, so it shows whether drawing got to the end.
  string strips, zigzag = "0 100 m ";
  for (int i = 0; i < 100; ++i) {
    const auto y = [i](int offset) { return std::to_string(offset + 8 * i) + ' '; };
    strips += "0 " + y(100) + "m 2000 " + y(1000) + "l 2000 " + y(1004) + "l 0 " + y(104) + "l # ";
  }
  // Each of the 2500 strokes is 1890 units high, which makes some 4.7 million units of line. The
  // probe at x = 1995 is again near the end.
  for (int i = 0; i < 2500; ++i) zigzag += std::to_string(i * .8) + (i % 2 ? " 100 l " : " 1990 l ");
  const auto each = [&](const string& paint) {
    string content = strips;
    // Puts the painting operators in the place of each mark. The replacement must not contain the
    // mark itself, or the loop would not end.
    for (size_t at; (at = content.find('#')) != string::npos;) content.replace(at, 1, paint);
    return content;
  };
  const string states = "/ExtGState<</Multiply<</BM/Multiply>>/Normal<</BM/Normal>>>>";
  const struct {
    const char* what;
    string content;
    test::Probe probe;
  } cases[] = {
      {"hatched strips", "/Pattern cs /P scn " + each("f"), {1000, 1344, kGreen}},
      {"strips in a gradient", Times(2, "/Pattern cs /Q scn " + each("f")), {1000, 1344, 0x800080}},
      {"strips that multiply", "/Multiply gs 1 0 1 rg " + each("f") + "/Normal gs", {1000, 1344, 0xFF00FF}},
      {"strips as clips", Times(5, "0 1 0 rg " + each("q W n 0 0 2000 2000 re f Q")), {1000, 1344, kGreen}},
      {"a line that crosses millions of pixels", zigzag + "S", {1995, 1000, kBlack}},
      {"millions of dashes", "[1 0] 0 d " + zigzag + "S", {1995, 1000, kBlack}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    const Stream tile =
        Tile("/PaintType 1/BBox[0 0 8 8]/XStep 8/YStep 8/Resources<<>>", "0 1 0 rg 0 0 8 8 re f");
    const string hatch = pdf.AddStream(tile.entries, tile.data);
    // The blue square comes after the expensive part, so it also shows that nothing behind that
    // part was dropped.
    pdf.AddPage(c.content + " 0 0 1 rg 0 0 50 50 re f",
                "/MediaBox[0 0 2000 2000]/Resources<<" + states + "/Pattern<</P " + hatch +
                    "/Q<</PatternType 2/Shading<</ShadingType 2/Coords[0 0 2000 0]" + kRedToBlue +
                    ">>>>>>>>");
    const test::TestDocument document(pdf.Build());
    CJXQPDF_Page page;
    page.Load(document.get(), document->GetPage(0));
    page.ParseContent();
    // Starts as true, so the test also fails if rendering does not set it.
    bool has_lost_content = true;
    const CJXQ_DIBitmap picture = test::Render(page, {}, &has_lost_content);
    EXPECT_FALSE(has_lost_content);
    EXPECT_TRUE(test::Shows(picture, c.probe));
    EXPECT_TRUE(test::Shows(picture, {25, 25, kBlue}));
  }
}

// Content that refers to itself or asks for boundless work must come to an end, and what follows
// it on the page must still be drawn. Cases without probes of their own check just that. The ones
// marked true must also report that content was lost.
TEST(PageRendering, EndlessContentEnds) {
  const string paint = " /Pattern cs /P scn" + kFillPage;
  // The Q closes the q put before each case below, so the blue square is free of its clip, mask
  // and fading.
  const string afterwards = " Q 0 0 1 rg 0 0 9 9 re f";
  const string masked = States("/M<</SMask<</S/Luminosity/G 3 0 R>>>>");
  std::vector<Case> cases = {
      {"a pattern in itself",
       paint,
       kPatterns,
       {Tile("/PaintType 1/BBox[0 0 10 10]/XStep 10/YStep 10/Resources<<" + kPatterns + ">>",
             Times(20, paint))},
       {}},
      {"a mask in itself", "/M gs" + kFillPage, masked, {Group("", "/M gs 1 g" + Times(20, kFillPage))}, {}},
      {"a form in itself", "/X Do", kForms, {Group("/K true", Times(20, "/X Do "))}, {}},
      {"a glyph in itself",
       "BT /T 20 Tf (a) Tj ET",
       Type3Font(),
       {{"", "20 0 d0 BT /T 10 Tf (aaaaaaaaaaaa) Tj ET"}},
       {}},
      {"tiny steps",
       paint,
       kPatterns,
       {Tile("/PaintType 1/BBox[0 0 10 10]/XStep .0001/YStep .0001", "1 0 0 rg" + kFillPage)},
       {{100, 100, kRed}}},
      {"a huge cell",
       paint,
       kPatterns,
       {Tile("/PaintType 1/BBox[-999999999 -999999999 999999999 999999999]/XStep 3/YStep 999999999",
             kFillPage)},
       {}},
      {"long edges, dear beyond their number",
       "/X Do",
       kForms,
       {Form("", Times(1000, "/Y Do ")), Form("", "0 0 m " + Times(500, "200 200 l 0 1 l ") + "f")},
       {},
       0,
       true},
      {"a shading that takes a thousand sines for each pixel",
       "/S sh",
       "/Shading<</S<</ShadingType 1/ColorSpace/DeviceGray/Matrix[200 0 0 200 0 0]/Function 3 0 R>>>>",
       {{"/FunctionType 4/Domain[0 1 0 1]/Range[0 1]", "{ mul " + Times(20000, "977 mul sin ") + "}"}},
       {},
       0,
       true},
      {"a huge group",
       "/Half gs 99999999 0 0 99999999 -9 -9 cm /X Do",
       kForms + States(),
       {Group("", kFillPage)},
       {{100, 100, 0x808080}}},
  };

  Case chain{"masks that each use the next ten times", "/M gs" + kFillPage, masked, {}, {}, 0, true};
  // Twenty forms, objects 3 to 22, each masked by the next and filling ten times. Rendering the
  // mask anew for each fill would multiply the work by ten at every level, up to about 10 to the
  // 20th.
  for (int next = 4; next < 24; ++next) {
    chain.streams.push_back(
        Form("/Resources<</ExtGState<</M<</SMask<</S/Luminosity/G " + std::to_string(next) + " 0 R>>>>>>>>",
             "/M gs 1 g" + Times(10, kFillPage)));
  }
  cases.push_back(chain);

  chain = {"patterns that each use the next ten times", paint, kPatterns, {}, {}, 0, true};
  // The same chain with cells as large as the page. Each tile has resources of its own, in which P
  // means the next object.
  for (int next = 4; next < 24; ++next) {
    chain.streams.push_back(
        Tile("/PaintType 1/BBox[0 0 200 200]/XStep 200/YStep 200/Resources<</Pattern<</P " +
                 std::to_string(next) + " 0 R>>>>",
             Times(10, paint)));
  }
  cases.push_back(chain);

  // Taken by reference because each case is completed here with the wrapping and the blue probe.
  for (Case& c : cases) {
    c.content = "q " + c.content + afterwards;
    c.probes.push_back({5, 5, kBlue});
    Check({c});
  }
}

// The image covers 20 to 170 both ways in mid grey. Without the flag the first probe must keep
// that grey. The second lies just below the image, at y = 19, so it shows that the mark reaches
// beyond the edge.
TEST(ImageRenderer, MarksAnImportantImage) {
  test::PdfBuilder pdf;
  pdf.AddStream("/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray", "\x80");
  for (const bool is_important : {true, false}) {
    // The flag is written as the number 1 or 0, since to_string turns the bool into an int.
    const test::TestContent page(
        "/G gs 150 0 0 150 20 20 cm /I Do",
        "/XObject<</I 3 0 R>>/ExtGState<</G<</JXQ_ImportantFlag " + std::to_string(is_important) + ">>>>",
        pdf);
    CJXQ_DIBitmap picture = test::Render(*page);
    CJXQ_GeDevice device;
    device.Attach(&picture);
    CJXQPDF_RenderContext context(*page);
    // Despite the local variable of the same name, pdf:: is the namespace here, because lookup
    // before the two colons skips variables.
    pdf::RenderRun run(context);
    // Declared after the device and the run, which it holds by reference. It thus goes first,
    // while the device whose clip it restores still exists.
    CJXQPDF_RenderStatus status(run, device, {});
    CJXQPDF_ImageRenderer(status, page.Image(0), test::PageToPicture(*page)).DrawEmphasisMark();
    EXPECT_TRUE(test::Shows(picture, {139, 137, is_important ? 0xFFCB4FU : 0x808080U}));
    EXPECT_TRUE(test::Shows(picture, {22, 19, is_important ? 0x5E5E5EU : kWhite}));
  }
}

TEST(PageRendering, TextThatCannotBeDrawnIsNotVisible) {
  const test::TestContent page("BT /F 9 Tf (a) Tj 0 20 Td (b) Tj ET",
                               "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>");
  // The font is taken away after parsing and from the first text alone. Rendering then records
  // visibility in the objects, and the second text must still count as visible.
  page.Text(0).text_state.GetModify().font = nullptr;
  test::Render(*page);
  EXPECT_FALSE(page.Text(0).IsVisible());
  EXPECT_TRUE(page.Text(1).IsVisible());
}

}  // namespace
