/*
 * Turns transfer functions into byte tables and passes image rows through them. A function is
 * sampled once for each byte value, so that pixels cost a lookup instead of a call. Load builds
 * the tables for red, green and blue, and the image filter applies them row by row.
 * SampleTransferFunction and IdentityTable also work alone, for callers that need a single table.
 */
#include "pdf/render/page/transfer_functions.h"

#include <numeric>

#include "pdf/core/functions/component_scratch.h"
#include "pdf/core/functions/function.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/color/fwd.h"

pdf::TransferTable pdf::IdentityTable() {
  TransferTable table;
  std::iota(table.begin(), table.end(), 0);
  return table;
}

pdf::TransferTable pdf::SampleTransferFunction(const CJXQPDF_Function& function) {
  TransferTable table = IdentityTable();
  ComponentScratch outputs(function.output_count());
  for (uint8_t& entry : table) {
    // The entry still holds its own index here, so 128 asks the function for about 0.502.
    const float input = entry / 255.0f;
    // If the function has no output or fails, the entry keeps its identity value.
    if (outputs.size() > 0 && function.Call({&input, 1}, outputs)) entry = ChannelToByte(outputs[0]);
  }
  return table;
}

std::shared_ptr<const CJXQPDF_TransferTables> CJXQPDF_TransferTables::Load(const CJXQPDF_Object& object) {
  auto tables = std::make_shared<CJXQPDF_TransferTables>();
  tables->identity = true;
  size_t index = 0;
  for (pdf::TransferTable* table : {&tables->red, &tables->green, &tables->blue}) {
    // An array supplies one function per channel, in the order red, green, blue; a single object
    // serves all three.
    const auto function =
        CreatePdfFunction(object.IsArray() ? object.AsArray()->GetDirectObjectAt(index++) : &object);
    // One missing function rejects the whole set.
    if (!function) return nullptr;
    *table = pdf::SampleTransferFunction(*function);
    tables->identity &= *table == pdf::IdentityTable();
  }
  return tables;
}

DIBFormat CJXQPDF_DIBTransferFunc::GetOutputFormat() const {
  if (source().IsMask()) return DIB_Mask8;
  return source().HasAlpha() ? DIB_Argb32 : DIB_Rgb24;
}

void CJXQPDF_DIBTransferFunc::FilterScanline(base::MutableByteSpan out, base::ByteSpan source_row) const {
  uint8_t* next = out.data();
  if (source().IsMask()) {
    // A single bit becomes index 0 or 255, the two ends of the table. Masks have one channel and
    // use the red table.
    const bool has_bits = source().bits_per_pixel() == 1;
    for (int x = 0; x < width(); ++x) {
      *next++ = tables_->red[has_bits ? 255 * pdf::BitAt(source_row.data(), x) : source_row[x]];
    }
    return;
  }
  for (int x = 0; x < width(); ++x) {
    // Written as blue, green, red and then an unchanged alpha if there is one, which matches the
    // formats of GetOutputFormat.
    const pdf::Argb pixel = source().GetPixelInScanline(source_row, x);
    *next++ = tables_->blue[pdf::BlueOf(pixel)];
    *next++ = tables_->green[pdf::GreenOf(pixel)];
    *next++ = tables_->red[pdf::RedOf(pixel)];
    if (HasAlpha()) *next++ = pdf::AlphaOf(pixel);
  }
}
