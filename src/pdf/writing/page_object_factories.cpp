/*
 * Builds image, path and text objects for a page from plain values, and returns null where there
 * is nothing to show or a picture cannot be read. Images are first loaded into a shared image
 * resource, then `Place` fits them to a rectangle by way of `SetImageObjectRect`. For text,
 * `CodesOf` chooses the character codes and `OriginOf` the starting point; both need the font, so
 * they run before it is handed to the new object.
 */
#include "pdf/writing/page_object_factories.h"

#include <array>
#include <cmath>

#include "graphics/bitmap/jpeg_metadata.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"

namespace {

// Colors are packed as alpha, red, green and blue from the top byte down: 0x80FF0000 has red 1 and
// alpha 128/255, about 0.5.
float Channel(uint32_t color, int shift) { return static_cast<float>((color >> shift) & 0xFF) / 255; }

std::array<float, 3> RgbOf(uint32_t color) {
  return {Channel(color, 16), Channel(color, 8), Channel(color, 0)};
}

std::unique_ptr<CJXQPDF_ImageObject> Place(std::shared_ptr<CJXQPDF_Image> image, const CJXQ_FloatRect& rect,
                                           float degrees, const CJXQ_Matrix& turn = {}) {
  auto object = std::make_unique<CJXQPDF_ImageObject>();
  object->image = std::move(image);
  // `turn` has to come first: it rights the picture within its own square, which is then fitted to
  // `rect`.
  object->Transform(turn);
  SetImageObjectRect(*object, rect, degrees);
  return object;
}

CJXQ_Matrix UnitSquareOnto(const CJXQ_FloatRect& rect, float degrees) {
  // Angles are floats, so they are compared with a small tolerance.
  const auto is = [&](float angle) { return std::abs(degrees - angle) < 0.0001f; };
  const float width = rect.Width();
  const float height = rect.Height();
  if (is(0) || is(360)) return {width, 0, 0, height, rect.left, rect.bottom};
  // With left 10, bottom 20, width 100 and height 50, the corner (0, 0) goes to (110, 20) and (1,
  // 0) to (110, 70): a quarter turn counterclockwise that still fills `rect`.
  if (is(90)) return {0, height, -width, 0, rect.right, rect.bottom};
  if (is(180)) return {-width, 0, 0, -height, rect.right, rect.top};
  // Whatever matched none of the angles above is treated as 270 degrees.
  return {0, -height, width, 0, rect.left, rect.top};
}

std::vector<uint32_t> CodesOf(const CJXQPDF_TextObjectSpec& spec, const CJXQPDF_Font& font) {
  // Such fonts have codes of their own, so the caller's are used as they are and `spec.text` is
  // not read.
  const bool has_own_codes = (font.GetFlags() & pdf::font_flag::kSymbolic) || font.IsEmbedded();
  if (has_own_codes || font.GetKind() == FontKind::kType3) return spec.codes;
  std::vector<uint32_t> codes;
  for (const char16_t unit : spec.text) {
    // Characters that the font has no code for are left out, so the result may be shorter than the
    // text, or empty.
    if (const uint32_t code = font.CharCodeFromUnicode(unit); code != pdf::kNoCharCode) codes.push_back(code);
  }
  return codes;
}

CJXQ_PointF OriginOf(const CJXQPDF_TextObjectSpec& spec, const CJXQPDF_Font& font, uint32_t first_code) {
  const float ascent = pdf::ScaleToFontSize(font.GetAscent(), spec.font_size);
  const float descent = pdf::ScaleToFontSize(font.GetDescent(), spec.font_size);
  // The descent is usually negative and lifts the baseline off the bottom of the box. With an
  // ascent of 8, a descent of -2 and a bottom of 100 the baseline is at 102; superscript raises it
  // by 5, subscript lowers it by 2.
  CJXQ_PointF origin =
      spec.origins.empty() ? CJXQ_PointF{spec.box.left, spec.box.bottom - descent} : spec.origins[0];
  if (spec.superscript) {
    origin.y += (ascent - descent) / 2;
  } else if (spec.subscript) {
    origin.y += descent;
  }
  if (!spec.vertical) return origin;

  origin = MakeRectCenterRotationMatrix(spec.box, 270, /*reverse=*/true).Transform(origin);
  if (const CJXQPDF_CIDFont* cid_font = font.AsCIDFont()) {
    const pdf::VerticalOrigin hanging = cid_font->GetVertOrigin(cid_font->CIDFromCharCode(first_code));
    // The text is turned, so the axes change places: the y of the glyph's vertical origin shifts
    // x, and its x shifts y.
    origin.x -= pdf::ScaleToFontSize(hanging.y, spec.font_size);
    origin.y += pdf::ScaleToFontSize(hanging.x, spec.font_size);
  }
  return origin;
}

}  // namespace

std::unique_ptr<CJXQPDF_ImageObject> CreateImageObject(CJXQPDF_Document& document, pdf::PictureFile kind,
                                                       std::shared_ptr<IJXQ_FileRead> file,
                                                       const CJXQ_FloatRect& rect, float degrees,
                                                       base::ByteSpan decoded_pixels) {
  if (!file) return nullptr;
  auto image = std::make_shared<CJXQPDF_Image>(document);
  if (kind == pdf::PictureFile::Png)
    return image->SetPngFile(*file, decoded_pixels) ? Place(std::move(image), rect, degrees) : nullptr;
  if (!image->SetJpegFile(*file)) return nullptr;
  // The raw bytes are wanted, because the metadata is in the JPEG file and not in its pixels. The
  // reader is opened while `image` still holds the resource, which is moved away below.
  const CJXQPDF_StreamReader jpeg(image->GetStream(), {.raw = true});
  return Place(std::move(image), rect, degrees, pdf::ReadJpegMetadata(jpeg.GetData()).ToUpright());
}

std::unique_ptr<CJXQPDF_ImageObject> CreateImageObjectFromBitmap(CJXQPDF_Document& document,
                                                                 const CJXQ_DIBSource& bitmap,
                                                                 const CJXQ_FloatRect& rect, float degrees,
                                                                 const pdf::ImageWriteOptions& options) {
  auto image = std::make_shared<CJXQPDF_Image>(document);
  return BuildImageXObject(*image, bitmap, options) ? Place(std::move(image), rect, degrees) : nullptr;
}

void SetImageObjectRect(CJXQPDF_ImageObject& image, const CJXQ_FloatRect& rect, float degrees) {
  image.Transform(UnitSquareOnto(rect, degrees));
}

std::unique_ptr<CJXQPDF_PathObject> CreatePathObject(std::span<const CJXQ_PathPoint> points, float line_width,
                                                     pdf::LineCap cap, pdf::LineJoin join, uint32_t rgb) {
  // An empty path would have no bounds.
  if (points.empty()) return nullptr;
  auto object = std::make_unique<CJXQPDF_PathObject>();
  object->color_state.SetFillColor(GetStockColorSpace(ColorSpaceFamily::DeviceRGB), RgbOf(rgb));
  CJXQ_StrokeStyleData& style = object->stroke_style.Emplace();
  style.line_width = line_width;
  style.line_cap = cap;
  style.line_join = join;
  object->general_state.Emplace();
  object->fill_rule = pdf::FillRule::EvenOdd;
  // The points are copied, so the caller's span may end after the call.
  object->path.Emplace(std::vector(points.begin(), points.end()));
  // This comes last, as the bounds depend on the path set just before.
  object->RecalcBBox();
  return object;
}

std::unique_ptr<CJXQPDF_TextObject> CreateTextObject(const CJXQPDF_TextObjectSpec& spec,
                                                     std::shared_ptr<CJXQPDF_Font> font) {
  const std::vector<uint32_t> codes = font ? CodesOf(spec, *font) : std::vector<uint32_t>();
  // This also covers a null font, and it guarantees the `codes[0]` that the next line reads.
  if (codes.empty()) return nullptr;
  // The origin is computed now because `font` is moved into the text state below.
  const CJXQ_PointF origin = OriginOf(spec, *font, codes[0]);

  auto text = std::make_unique<CJXQPDF_TextObject>();
  CJXQPDF_TextStateData& state = text->text_state.Emplace();
  state.font = std::move(font);
  state.font_size = spec.font_size * spec.size_factor;
  // The state takes a percentage: a scale of 1 is stored as 100.
  state.horizontal_scale = spec.horizontal_scale * 100;
  state.char_spacing = spec.char_spacing;
  if (spec.bold) text->SetBold(true);
  // The size set above is halved: 12 becomes 6. `OriginOf` has worked with the full size.
  if (spec.superscript || spec.subscript) text->text_state.GetModify().font_size /= 2;

  const pdf::ColorSpacePtr rgb = GetStockColorSpace(ColorSpaceFamily::DeviceRGB);
  text->color_state.SetFillColor(rgb, RgbOf(spec.color));
  text->color_state.SetStrokeColor(rgb, RgbOf(spec.color));
  CJXQPDF_ExtGStateData& general = text->general_state.Emplace();
  // The top byte of the color holds the opacity, which belongs to the graphics state and not to
  // the color itself.
  general.fill_alpha = general.stroke_alpha = Channel(spec.color, 24);

  text->SetCharCodesFromVectors(codes);
  text->Transform({spec.horizontal_scale, 0, 0, 1, 0, 0});
  // The position is set after the scaling, so that the origin stays as computed.
  text->SetPosition(origin);
  if (spec.italic) text->SetItalic(true);
  return text;
}
