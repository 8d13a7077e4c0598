/*
 * Prepares rows for the kernel that Init picks. For masks, Init converts the paint colour once and
 * each row supplies coverage; other sources are converted to colours row by row, with their alpha
 * as coverage. Both ways meet in Run, which joins the clip to the coverage, unless an opaque row
 * can simply overwrite the target. Init must succeed first, and as row_ and the buffers are
 * reused, one object cannot work on two rows at once.
 */
#include "graphics/bitmap/row_compositor.h"

#include <optional>

namespace {

// Never shrinks, so later rows reuse the memory. Growing may move the buffer, which makes pointers
// taken earlier invalid.
uint8_t* AtLeast(base::Bytes& buffer, size_t size) {
  if (buffer.size() < size) buffer.resize(size);
  return buffer.data();
}

}  // namespace

bool CJXQ_RowCompositor::Init(DIBFormat target, DIBFormat source, std::span<const uint32_t> palette,
                              pdf::PaintColor mask_color, const pdf::CompositeOptions& options,
                              uint8_t alpha) {
  target_ = target;
  source_ = source;
  alpha_ = alpha;
  row_.blend = options.blend;
  row_.rgb_order = options.rgb_order;
  kernel_ = pdf::ChooseRowKernel(target, options.blend, pdf::IsMask(source));
  if (!kernel_) return false;

  const pdf::ColorTarget color_target = {target, options.rgb_order, options.transform};
  if (!pdf::IsMask(source)) return converter_.Init(source, palette, color_target);
  const std::optional<uint32_t> color = pdf::ConvertColor(mask_color, color_target);
  row_.solid_color = color.value_or(0);
  // The colour's own alpha and the general one become a single factor, rounded down: 200 and 128
  // give 25600 / 255 = 100.
  alpha_ = alpha * mask_color.alpha / 255;
  return color.has_value();
}

// The mask format given here only steers Init and CompositeRow; the methods for bit masks and
// solid rows do not look at it and work after this call too.
bool CJXQ_RowCompositor::InitMaskColor(DIBFormat target, pdf::PaintColor color,
                                       const pdf::CompositeOptions& options) {
  return Init(target, DIB_Mask8, {}, color, options);
}

void CJXQ_RowCompositor::CompositeRow(const pdf::TargetRow& target, const uint8_t* source,
                                      const uint8_t* source_alpha, int first, int width) {
  if (source_ == DIB_Mask8) return CompositeByteMaskRow(target, source + first, width);
  if (source_ == DIB_Mask1) return CompositeBitMaskRow(target, source, first, width);
  CompositeColorRow(target, source, source_alpha, first, width);
}

void CJXQ_RowCompositor::CompositeBitMaskRow(const pdf::TargetRow& target, const uint8_t* mask, int first,
                                             int width) {
  pdf::ExpandBits(AtLeast(coverage_, width), mask, first, width);
  Run(target, coverage_.data(), alpha_, width);
}

void CJXQ_RowCompositor::CompositeMaskArea(CJXQ_DIBitmap& target, const pdf::Transfer& area,
                                           const CJXQ_DIBitmap& mask, const CJXQ_DeviceClip* clip) {
  for (int y = 0; y < area.height; ++y) {
    const pdf::TargetRow row(target, area.dest_left, area.dest_top + y, clip);
    const uint8_t* coverage = mask.RowAt(area.source_top + y);
    if (mask.format() == DIB_Mask8) {
      CompositeByteMaskRow(row, coverage + area.source_left, area.width);
    } else {
      CompositeBitMaskRow(row, coverage, area.source_left, area.width);
    }
  }
}

void CJXQ_RowCompositor::CompositeColorRow(const pdf::TargetRow& target, const uint8_t* source,
                                           const uint8_t* source_alpha, int first, int width) {
  const uint8_t* coverage = source_alpha ? source_alpha + first : nullptr;
  // Alpha between the colour bytes is pulled out into a row of its own, the shape in which kernels
  // take coverage.
  if (source_ == DIB_Argb32) {
    pdf::ExtractAlpha(AtLeast(coverage_, width), source + size_t{4} * first, width);
    coverage = coverage_.data();
  }
  // With nothing to blend, fade or clip, the kernel is skipped. A DIB_Argb32 source never gets
  // here, even if opaque, because its coverage is set.
  const bool replaces = !coverage && !target.clip && !target.alpha && alpha_ == 255 &&
                        row_.blend == BlendType::Normal && !pdf::IsMask(target_);
  const int target_bytes = pdf::BytesPerPixel(target_);
  if (replaces && target_bytes == 4) return converter_.Convert(target.pixels, source, first, width);

  // Colours already in the right order are read from the source without a copy. A mask target
  // takes no colours, so conversion is skipped for it.
  if (converter_.IsIdentity()) {
    row_.colors = source + size_t{4} * first;
  } else if (!pdf::IsMask(target_)) {
    converter_.Convert(AtLeast(colors_, size_t{4} * width), source, first, width);
    row_.colors = colors_.data();
  }
  if (replaces) return pdf::PackColors(target.pixels, row_.colors, target_bytes, width);
  Run(target, coverage, alpha_, width);
}

// Needs a clip. All pointers advance together: if 3 to 8 of 10 pixels are occupied, a DIB_Rgb24
// target moves on by 9 bytes and the width becomes 5.
bool CJXQ_RowCompositor::SkipClippedEnds(pdf::TargetRow& target, int& width) const {
  const auto [begin, end] = pdf::FindOccupied({target.clip, static_cast<size_t>(width)});
  target.pixels += begin * pdf::BytesPerPixel(target_);
  if (target.alpha) target.alpha += begin;
  target.clip += begin;
  width = static_cast<int>(end - begin);
  return width > 0;
}

// The product goes into the compositor's own buffer, since the coverage may be the caller's mask,
// which must not change.
const uint8_t* CJXQ_RowCompositor::ClipCoverage(const uint8_t* coverage, const uint8_t* clip, int width) {
  if (!coverage) return clip;
  // Coverage that lies in the buffer already has made it long enough, so it does not move.
  pdf::MultiplyRows(AtLeast(coverage_, width), coverage, clip, width);
  return coverage_.data();
}
