// The glyphs of a Type 3 font are little forms. Most are a single image mask, which is scaled once and
// then stamped like the glyph of any other font.

#include <cmath>

#include "base/limits.h"
#include "graphics/device/render_device.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/form.h"
#include "pdf/render/page/doc_render_data.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_status.h"
#include "pdf/render/page/text_renderer.h"
#include "pdf/render/page/type3_glyph_cache.h"

namespace {

constexpr float kLargestStamp = 256;  // pixels
// Up to 2^24 a float holds every whole number exactly, and the sums in StampBatch::Add stay far
// from the limits of int.
constexpr float kFarAway = 1 << 24;

// The origin is tested apart from the box because StampBatch::Add rounds it on its own. A NaN
// fails the comparisons, so such a glyph is not stamped.
bool CanStamp(const CJXQPDF_Type3Glyph& glyph, const CJXQ_Matrix& matrix) {
  const CJXQ_FloatRect box = (glyph.image_matrix * matrix).GetUnitRect();
  return box.Width() < kLargestStamp && box.Height() < kLargestStamp && std::abs(box.left) < kFarAway &&
         std::abs(box.top) < kFarAway && std::abs(matrix.e) < kFarAway && std::abs(matrix.f) < kFarAway;
}

// Collects glyph images, to draw them in one go.
class StampBatch {
 public:
  StampBatch(CJXQ_RenderDevice& device, pdf::Argb color) : device_(device), color_(color) {}

  void Add(std::shared_ptr<const CJXQ_GlyphBitmap> image, const CJXQ_Matrix& matrix) {
    if (!image) return;
    // An origin at (100.4, 50) with left 2 and top 8 puts the mask at (102, 42). This entry points
    // into the image, so it must be made before `image` is moved from.
    masks_.push_back(
        {&image->bitmap, base::RoundToInt(matrix.e) + image->left, base::RoundToInt(matrix.f) - image->top});
    // Shares ownership until the flush, as the cache may drop its entries while masks still wait
    // here.
    images_.push_back(std::move(image));
    if (masks_.size() == kMaxSize) Flush();
  }

  // No destructor does this, so whoever fills a batch must flush it at the end.
  void Flush() {
    if (!masks_.empty()) device_.DrawMasks(masks_, color_);
    masks_.clear();
    images_.clear();
  }

 private:
  static constexpr size_t kMaxSize = 256;

  CJXQ_RenderDevice& device_;
  pdf::Argb color_;
  std::vector<pdf::PlacedMask> masks_;
  std::vector<std::shared_ptr<const CJXQ_GlyphBitmap>> images_;
};

}  // namespace

void CJXQPDF_RenderStatus::DrawType3Text(const std::shared_ptr<CJXQPDF_Font>& font, float font_size,
                                         std::span<const pdf::TextItem> items,
                                         const CJXQ_Matrix& text_to_device, const pdf::Paint& paint) {
  // A glyph's form can itself contain Type 3 text, even in this same font. `visit` lives until the
  // method returns, so the font counts as in use while its glyphs are drawn.
  const auto visit = run_.open_fonts.Enter(font.get(), base::limits::kMaxType3FontsInUse);
  CJXQPDF_Document* document = font->GetDocument();
  if (!visit || !document) return;

  const CJXQPDF_Type3Font& type3 = *font->AsType3Font();
  const CJXQ_Matrix glyph_to_text = type3.GetFontMatrix() * CJXQ_Matrix{.a = font_size, .d = font_size};
  const std::shared_ptr<CJXQPDF_Type3GlyphCache> cache = document->GetDocRenderData().AcquireType3Cache(font);
  StampBatch stamps(device_, GetFillColor(paint, pdf::PageObjectType::Text));
  for (const pdf::TextItem& item : items) {
    if (!device_.MayDraw()) break;
    CJXQPDF_Type3Glyph* glyph = item.IsKerning() ? nullptr : type3.LoadGlyph(item.code);
    if (!glyph || !glyph->form) continue;
    CJXQ_Matrix matrix = glyph_to_text;
    // Added after the font size and before the device matrix, so the position counts in text
    // space. With a font matrix of 0.001 and size 12, glyph x 500 becomes 6, and a position of 20
    // makes it 26.
    matrix.e += item.position;
    matrix.Concat(text_to_device);
    // The order matters: TakeSingleImage fills in the image matrix that CanStamp reads and the
    // bitmap that the cache scales. A pattern rules stamping out, since a batch has one plain
    // colour.
    if (!paint.pattern && glyph->TakeSingleImage(document) && CanStamp(*glyph, matrix)) {
      stamps.Add(cache->GetGlyphBitmap(*glyph, matrix), matrix);
    } else {
      // The waiting stamps come earlier in the text, so they must reach the device before this
      // glyph.
      stamps.Flush();
      DrawType3Content(*glyph, matrix, paint);
    }
  }
  stamps.Flush();
}

void CJXQPDF_RenderStatus::DrawType3Content(const CJXQPDF_Type3Glyph& glyph, const CJXQ_Matrix& matrix,
                                            const pdf::Paint& paint) {
  pdf::RenderSetup setup = setup_.ChildWithOwnState(*glyph.form);
  setup.options.flags &= ~pdf::render_flag::kCoarseImages;
  setup.options.flags |= pdf::render_flag::kSmoothRectangles;
  // Strokes in the glyph's form take the text's paint as well as fills.
  setup.fill = setup.stroke = paint;
  // Once inside an uncoloured glyph, nested glyphs stay uncoloured, whatever they say themselves.
  setup.uncolored = !glyph.is_colored || setup_.uncolored;
  setup.opacity = paint.opacity;
  setup.in_glyph = true;
  CJXQPDF_RenderStatus(run_, device_, setup).DrawObjectList(*glyph.form, matrix);
}

// False means that the font is not a Type 3 font and nothing was drawn. True does not promise that
// any glyph could be drawn.
bool DrawType3GlyphRun(CJXQ_RenderDevice& device, const std::shared_ptr<CJXQPDF_Font>& font, float font_size,
                       std::span<const pdf::TextItem> items, const CJXQ_Matrix& text_to_device,
                       pdf::Argb fill) {
  if (!font->AsType3Font()) return false;
  CJXQPDF_RenderContext context;
  context.InitForDocument(font->GetDocument(), nullptr, nullptr);
  pdf::RenderRun run(context);
  pdf::Paint paint;
  // The paint keeps colour and opacity apart, with red in the lowest byte: 0x80FF0000 becomes the
  // value 0x000000FF with an opacity of 128 / 255, about 0.5.
  paint.value = pdf::WithAlpha(pdf::SwapRedAndBlue(fill), 0);
  paint.opacity = pdf::AlphaOf(fill) / 255.0f;
  CJXQPDF_RenderStatus(run, device, {}).DrawType3Text(font, font_size, items, text_to_device, paint);
  return true;
}
