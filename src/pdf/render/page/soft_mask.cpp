// A soft mask is a form whose brightness, or whose coverage, says how much of an object shows.

#include "pdf/core/functions/function.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/form.h"
#include "pdf/render/page/render_buffer.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_status.h"
#include "pdf/render/page/transfer_functions.h"

namespace {

// Budget units per pixel of the whole rectangle, so a mask of 200 by 100 pixels is charged 40000.
constexpr int kMaskWorkPerPixel = 2;
constexpr int kTransferWork = 20000;

// Many objects in a row tend to have the same mask.
const CJXQPDF_Form& ParsedMask(pdf::RenderRun& run, CJXQPDF_Stream& stream) {
  // The run owns the parsed form, keyed by the address of its stream. The first request finds an
  // empty entry and fills it, and later ones get the same form back without parsing.
  std::unique_ptr<CJXQPDF_Form>& form = run.soft_mask_forms[&stream];
  if (!form) {
    form = std::make_unique<CJXQPDF_Form>(run.context.document(), &stream,
                                          pdf::FormResources{.page = run.context.page_resources()});
    form->ParseContent();
  }
  return *form;
}

// Null when there is no document or the form has no Group dictionary. The backdrop colour then
// cannot be read, and BuildSoftMask leaves it out.
pdf::ColorSpacePtr GroupSpace(CJXQPDF_Document* document, const CJXQPDF_Stream& form) {
  const CJXQPDF_Dictionary* group = form.GetDict()->GetDictFor("Group");
  return document && group ? document->GetDocPageData().GetColorSpace(group->GetDirectObjectFor("CS"))
                           : nullptr;
}

// Turns each drawn pixel into one mask byte through the table. A drawn mask supplies its coverage
// directly, a colour bitmap the gray value of its blue, green and red bytes. The drawn bitmap must
// be at least as large as the mask, since rows and pixels are read in step.
void MapToMask(CJXQ_DIBitmap& mask, const CJXQ_DIBitmap& drawn, const pdf::TransferTable& table) {
  for (int y = 0; y < mask.height(); ++y) {
    const std::span<uint8_t> row = mask.GetWritableScanline(y).first(mask.width());
    const uint8_t* pixel = drawn.RowAt(y);
    if (drawn.IsMask()) {
      for (uint8_t& value : row) value = table[*pixel++];
      continue;
    }
    for (uint8_t& value : row) {
      value = table[pdf::GrayOf(pixel[2], pixel[1], pixel[0])];
      pixel += pdf::BytesPerPixel(DIB_Rgb32);
    }
  }
}

}  // namespace

// Null leaves the object unmasked.
std::unique_ptr<CJXQ_DIBitmap> CJXQPDF_RenderStatus::BuildSoftMask(const CJXQPDF_Dictionary& dictionary,
                                                                   const CJXQ_IntRect& rect,
                                                                   const CJXQ_Matrix& matrix) {
  CJXQPDF_Stream* stream = dictionary.GetStreamFor("G");
  if (!stream) return nullptr;
  // The visit is held until the function returns, so a mask whose content leads back to its own
  // stream ends here instead of recursing without end.
  const auto visit = run_.open_streams.Enter(stream);
  if (!visit) return nullptr;

  // Whatever is not "Alpha" counts as luminosity, a missing S included.
  const bool luminosity = dictionary.GetConstStringFor("S") != "Alpha";
  CJXQPDF_ScaledRenderBuffer buffer(run_);
  if (!buffer.Setup(rect, luminosity ? DIB_Rgb32 : DIB_Mask8)) return nullptr;
  // Charged without asking whether the budget still suffices, unlike the Spend calls of shadings
  // and patterns.
  run_.budget.Charge(int64_t{rect.Width()} * rect.Height() * kMaskWorkPerPixel);

  const CJXQPDF_Form& form = ParsedMask(run_, *stream);
  pdf::RenderSetup setup = setup_.ChildWithOwnState(form);
  // Brightness must be measured on the colours as the form sets them, so a viewer's colour scheme
  // may not reach a luminosity mask. For coverage the colours do not matter.
  setup.options.ColorScheme = luminosity ? CJXQPDF_ColorScheme::Normal : CJXQPDF_ColorScheme::Alpha;
  // Subpixel smoothing gives the three channels different coverage, which would distort the gray
  // value taken from them.
  setup.options.flags &= ~pdf::render_flag::kSubpixelText;
  setup.in_luminosity_mask = luminosity;
  setup.group_family = ColorSpaceFamily::None;
  // Only a luminosity mask has a backdrop. It is cleared in before the form is drawn, so that
  // areas the form leaves bare take the brightness of the backdrop.
  if (const CJXQPDF_Array* backdrop = luminosity ? dictionary.GetArrayFor("BC") : nullptr) {
    if (const pdf::ColorSpacePtr space = GroupSpace(run_.context.document(), *stream)) {
      setup.group_family = space->family();
      buffer.bitmap().Clear(pdf::OpaqueColorOf(*space, *backdrop));
    }
  }
  // The buffer's matrix comes last, because it moves device coordinates to the buffer's own.
  CJXQPDF_RenderStatus(run_, buffer.device(), setup).DrawObjectList(form, matrix * buffer.matrix());

  const std::unique_ptr<CJXQPDF_Function> transfer = CreatePdfFunction(dictionary.GetDirectObjectFor("TR"));
  if (transfer) run_.budget.Charge(kTransferWork);
  auto mask = CJXQ_DIBitmap::Make(rect.Width(), rect.Height(), DIB_Mask8);
  // Without a transfer function the identity table passes the values through unchanged.
  if (mask)
    MapToMask(*mask, buffer.bitmap(),
              transfer ? pdf::SampleTransferFunction(*transfer) : pdf::IdentityTable());
  return mask;
}
