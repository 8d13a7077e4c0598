// Scaling streams: it holds a few rows, never the picture. Summing rows is cheap, because it runs
// along memory in wide registers, and scaling within a row is not. So a picture that shrinks has its rows
// summed first, one that grows has them summed last; either way the dear step sees the fewer rows.

#include "graphics/bitmap/image_scaler.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>

#include "base/limits.h"
#include "base/pause.h"
#include "graphics/bitmap/row_converter.h"
#include "graphics/bitmap/row_kernels.h"
#include "graphics/bitmap/scale_kernels.h"
#include "graphics/bitmap/vectors.h"

namespace {

// Start finishes sources of up to this many pixels by itself; larger ones wait for Continue.
constexpr int64_t kPixelsScaledAtOnce = 999'999;
// Counted in source rows that go into the result, not in rows delivered.
constexpr int kRowsBetweenPauses = 10;
// A picture that grows to this many times its area shows its pixels as blocks.
constexpr int64_t kBlockyAreaFactor = 8;
// Also the number of scaled rows that the engine keeps, so that all rows of one sum are there
// together.
constexpr int kMaxTapsWhenGrowing = 4;

bool HasTransparentInks(const CJXQ_DIBSource& source) {
  return source.format() == DIB_Cmyk32A && source.alpha_mask();
}

// The order of the tests matters. A 1-bit source has a palette but becomes 8-bit levels, whose
// colours ShadesOfBits provides. Other palettes have to give way to real colours, because the
// average of two indices means nothing.
DIBFormat ScaledFormat(const CJXQ_DIBSource& source) {
  if (source.IsMask()) return DIB_Mask8;
  if (source.bits_per_pixel() == 1) return source.IsCmyk() ? DIB_CmykPal8 : DIB_Pal8;
  if (HasTransparentInks(source)) return DIB_Cmyk32A;
  if (pdf::HasAlphaPlane(source.format())) return DIB_Rgb24A;
  if (source.palette().empty()) return source.format();
  return source.IsCmyk() ? DIB_Cmyk32 : DIB_Rgb24;
}

// The shades between the two colours of a 1-bit source; none if they are black and white.
std::vector<uint32_t> ShadesOfBits(const CJXQ_DIBSource& source) {
  if (source.bits_per_pixel() != 1 || source.IsMask()) return {};
  const auto color = [&](int index) {
    const uint32_t entry = source.GetPaletteArgb(index);
    // The top byte is an ink in CMYK, so it is made opaque for RGB alone.
    return source.IsCmyk() ? entry : entry | pdf::kOpaqueBlack;
  };
  // Plain levels already run from black to white, so they need no palette.
  if (color(0) == pdf::kOpaqueBlack && color(1) == pdf::kOpaqueWhite && !source.IsCmyk()) return {};
  const pdf::ArgbChannels from = ArgbDecode(color(0)), to = ArgbDecode(color(1));
  std::vector<uint32_t> shades(256);
  for (int i = 0; i < 256; ++i) {
    shades[i] = pdf::MakeArgb(pdf::Mix(from.alpha, to.alpha, i), pdf::Mix(from.red, to.red, i),
                              pdf::Mix(from.green, to.green, i), pdf::Mix(from.blue, to.blue, i));
  }
  return shades;
}

pdf::ScaleOptions SettleOptions(pdf::ScaleOptions options, const CJXQ_DIBSource& source, int width,
                                int height) {
  if (options.quick) {
    options.no_smoothing = true;
    // The quick way goes through DownSampleScanline, past the conversion and the alpha steps of
    // the engine. Formats that need those lose the flag but stay without smoothing.
    options.quick =
        !pdf::HasAlphaPlane(source.format()) && !(source.IsCmyk() && source.bits_per_pixel() <= 8);
  }
  const int64_t source_area = int64_t{source.width()} * source.height();
  // Compares the areas by a division, so that width times height cannot overflow. From 100 by 100
  // to a width of 200 the limit is 80000 / 200 = 400: a height of 300 is smoothed, one of 400 is
  // not forced to be. Start has made sure that the width is not 0.
  if (std::abs(height) < source_area * kBlockyAreaFactor / std::abs(width)) options.bilinear = true;
  return options;
}

// The engine has room for four channels, which the inks take, so their alpha is scaled beside them.
void ScaleInksWithAlpha(IJXQ_ScanlineComposer& composer, const CJXQ_DIBSource& source, int width, int height,
                        const CJXQ_IntRect& box, pdf::ScaleOptions options) {
  const CJXQ_DIBitmap& mask = *source.alpha_mask();
  const auto inks = CJXQ_DIBitmap::Make(source.width(), source.height(), DIB_Cmyk32);
  // The composer has already begun its image, but gets no rows in this case.
  if (!inks) return;
  for (int y = 0; y < inks->height(); ++y) {
    const base::ByteSpan row = source.GetScanline(y);
    for (size_t i = 0; i < std::min<size_t>(row.size(), 4 * inks->width()); ++i) {
      // The inks are weighted by their alpha, so that pixels which cannot be seen do not colour
      // their neighbours when they are averaged.
      inks->RowAt(y)[i] = (row[i] * mask.RowAt(y)[i / 4] + 127) / 255;
    }
  }
  // Both calls take the same size, options and box, so that inks and alphas match pixel by pixel.
  const auto scaled = inks->StretchTo(width, height, options, &box);
  const auto alphas = mask.StretchTo(width, height, options, &box);
  for (int y = 0; scaled && alphas && y < scaled->height(); ++y) {
    const uint8_t* alpha = alphas->RowAt(y);
    for (int i = 0; i < 4 * scaled->width(); ++i) {
      uint8_t& ink = scaled->RowAt(y)[i];
      // Takes the weighting back. Nothing can be recovered under an alpha of 0, and the bound
      // catches results that rounding puts above 255.
      if (alpha[i / 4] != 0) ink = std::min((ink * 255 + alpha[i / 4] / 2) / alpha[i / 4], 255);
    }
    composer.PutScanline(y, scaled->GetScanline(y), alphas->GetScanline(y));
  }
}

}  // namespace

// Makes the target's rows one by one and can stop between them. The row functions return pointers
// into the buffers below or into the source's own row, which hold only until that buffer is filled
// again or the source moves on. The composer and the source are kept by reference and must outlive
// the engine.
class CJXQ_ScaleEngine {
 public:
  CJXQ_ScaleEngine(IJXQ_ScanlineComposer& composer, const CJXQ_DIBSource& source, int dest_width,
                   int dest_height, const CJXQ_IntRect& clip, pdf::ScaleOptions options);

  // True if it paused.
  bool Run(IJXQ_Pause* pause);

 private:
  using RowGetter = const uint8_t* (CJXQ_ScaleEngine::*)(int);

  const uint8_t* SourceRow(int row);
  const uint8_t* ScaledSourceRow(int row);
  const uint8_t* ScaleWithinRow(const uint8_t* row, base::Bytes& out);
  const uint8_t* SumRows(int position, RowGetter get_row, int count);
  const uint8_t* ProduceRow(int position);
  void Deliver(int position, const uint8_t* pixels);

  IJXQ_ScanlineComposer& composer_;
  const CJXQ_DIBSource& source_;
  // Has to stand before channels_ and sampling_, which are computed from it: members are
  // initialised in the order of their declaration.
  const DIBFormat format_;
  const int channels_;
  const bool quick_;
  // Also true if the height stays the same.
  const bool shrinks_vertically_;
  const bool flipped_;
  const pdf::RowSampling sampling_;
  const CJXQ_ScaleWeights columns_;
  const CJXQ_ScaleWeights rows_;
  pdf::RowConverter converter_;
  // Survives a pause, so that the next Run goes on with the row that is due.
  int rows_done_ = 0;

  // The last row taken from the source, or -1 before the first. SourceRow uses it as a cache of
  // one row, and Run to see whether rows must be skipped.
  int fetched_row_ = -1;
  const uint8_t* fetched_pixels_ = nullptr;
  struct ScaledRow {
    int row = -1;
    base::Bytes pixels;
  };
  // A row lies at its number modulo the size, so up to four successive rows never displace each
  // other.
  std::array<ScaledRow, kMaxTapsWhenGrowing> recent_rows_;
  std::vector<int32_t> sums_;
  // unpacked_ holds a source row as channels, summed_ the output of SumRows and scaled_ a finished
  // row. spare_ is for steps in between, and alphas_ is empty if the source has no alpha.
  base::Bytes unpacked_, summed_, scaled_, spare_, alphas_;
};

CJXQ_ScaleEngine::CJXQ_ScaleEngine(IJXQ_ScanlineComposer& composer, const CJXQ_DIBSource& source,
                                   int dest_width, int dest_height, const CJXQ_IntRect& clip,
                                   pdf::ScaleOptions options)
    : composer_(composer),
      source_(source),
      format_(ScaledFormat(source)),
      channels_(pdf::HasAlpha(format_) ? 4 : pdf::BytesPerPixel(format_)),
      quick_(options.quick),
      shrinks_vertically_(std::abs(dest_height) <= source.height()),
      flipped_(dest_height < 0),
      sampling_{pdf::BitsPerPixel(format_), std::abs(dest_width), dest_width < 0, clip.left, clip.Width()},
      columns_(dest_width, clip.left, clip.right, source.width(), options),
      rows_(dest_height, clip.top, clip.bottom, source.height(), options) {
  // Sources of 1 bit go through ExpandBits and need no converter.
  if (source.bits_per_pixel() > 1) converter_.Init(source.format(), source.palette(), {.format = format_});
  // The same buffers hold rows before and after the scaling in width, so they are made for the
  // longer of the two.
  const size_t widest = std::max(columns_.source_count(), columns_.size());
  sums_.resize(widest * channels_);
  for (base::Bytes* row : {&unpacked_, &summed_, &scaled_, &spare_})
    row->resize(widest * 4 + pdf::kScaleRowSlack);
  if (source.HasAlpha()) alphas_.resize(widest);
}

// The needed columns as bytes of `channels_` each. Rows that the source cannot give are white or transparent.
const uint8_t* CJXQ_ScaleEngine::SourceRow(int row) {
  // Neighbouring target rows share source rows, and a source that decodes as it goes cannot give
  // one a second time.
  if (row == fetched_row_) return fetched_pixels_;
  fetched_row_ = row;
  uint8_t* out = unpacked_.data();
  fetched_pixels_ = out;
  const int first = columns_.source_begin(), count = columns_.source_count();
  const base::ByteSpan pixels = source_.GetScanline(row);
  // Rows are read up to first + count, so a shorter one, also an empty one, is replaced as a
  // whole. Zero means no ink or transparent; 255 is white.
  if (pixels.size() < pdf::RowBytes(source_.format(), first + count)) {
    std::ranges::fill(unpacked_, source_.IsMask() || source_.HasAlpha() || format_ == DIB_Cmyk32 ? 0 : 255);
  } else if (source_.bits_per_pixel() == 1) {
    pdf::ExpandBits(out, pixels.data(), first, count);
  } else if (source_.format() == DIB_Argb32) {
    pdf::ExtractAlpha(alphas_.data(), pixels.data() + 4 * first, count);
    // Colours are weighted by alpha before any sum, or the hidden colour of transparent pixels
    // would show at edges. Deliver divides it out again.
    pdf::Premultiply(out, pixels.data() + 4 * first, alphas_.data(), count);
  } else if (source_.HasAlpha()) {
    converter_.Convert(spare_.data(), pixels.data(), first, count);
    // Without a mask, full alpha leaves the colours as they are.
    if (!source_.alpha_mask()) std::ranges::fill(alphas_, 255);
    pdf::Premultiply(out, spare_.data(),
                     source_.alpha_mask() ? source_.alpha_mask()->RowAt(row) + first : alphas_.data(), count);
  } else if (!source_.palette().empty()) {
    converter_.Convert(spare_.data(), pixels.data(), first, count);
    pdf::PackColors(out, spare_.data(), channels_, count);
  } else {
    // The row already has the right layout, so it is used where it lies, without a copy.
    fetched_pixels_ = pixels.data() + first * channels_;
  }
  return fetched_pixels_;
}

const uint8_t* CJXQ_ScaleEngine::ScaleWithinRow(const uint8_t* row, base::Bytes& out) {
  // SumRows may hand on a source row untouched, so the pointer is compared to tell it from
  // summed_, which has slack at its end.
  if (channels_ == 3 && row != summed_.data()) {  // the source's own rows have no bytes to spare
    std::copy_n(row, 3 * columns_.source_count(), spare_.data());
    row = spare_.data();
  }
  pdf::ScaleRow(out.data(), row, channels_, columns_);
  return out.data();
}

const uint8_t* CJXQ_ScaleEngine::ScaledSourceRow(int row) {
  // Holds the row scaled in width. When a picture grows, many target rows use the same few source
  // rows, and each is scaled once as long as it stays here.
  ScaledRow& recent = recent_rows_[row % kMaxTapsWhenGrowing];
  if (recent.row != row) {
    recent.row = row;
    recent.pixels.resize(scaled_.size());
    ScaleWithinRow(SourceRow(row), recent.pixels);
  }
  return recent.pixels.data();
}

const uint8_t* CJXQ_ScaleEngine::SumRows(int position, RowGetter get_row, int count) {
  const int32_t* weights = rows_.weights(position);
  // Rows of no weight at either end are left out, so that they are not fetched for nothing. Both
  // loops rely on at least one weight that is not 0.
  int first = 0, last = rows_.taps() - 1;
  while (weights[first] == 0) ++first;
  while (weights[last] == 0) --last;
  const auto row = [&](int tap) {
    return (this->*get_row)(rows_.source_begin() + rows_.firsts()[position] + tap);
  };
  // A single row carries the whole weight and is passed on without a copy. Callers must therefore
  // not expect the result in summed_.
  if (first == last) return row(first);

  // The rows are asked for in rising order, as the source needs, and each is added before the next
  // is fetched, since SourceRow fills the same buffer again. The last row stands apart because its
  // step also turns the sums into bytes.
  pdf::StartRowSum(sums_.data(), row(first), weights[first], count);
  for (int tap = first + 1; tap < last; ++tap) pdf::AddToRowSum(sums_.data(), row(tap), weights[tap], count);
  pdf::FinishRowSum(summed_.data(), sums_.data(), row(last), weights[last], count);
  return summed_.data();
}

const uint8_t* CJXQ_ScaleEngine::ProduceRow(int position) {
  // Takes the first row of the position alone, unweighted. SourceRow is bypassed, so the number of
  // the fetched row is set here for Run.
  if (quick_) {
    fetched_row_ = rows_.source_begin() + rows_.firsts()[position];
    source_.DownSampleScanline(fetched_row_, scaled_, sampling_);
    return scaled_.data();
  }
  // Growing from 10 rows to 100, this scales 10 rows in width rather than 100.
  if (!shrinks_vertically_)
    return SumRows(position, &CJXQ_ScaleEngine::ScaledSourceRow, columns_.size() * channels_);
  const uint8_t* row = SumRows(position, &CJXQ_ScaleEngine::SourceRow, columns_.source_count() * channels_);
  // If no column changes, the summed row is already the result.
  return columns_.IsIdentity() ? row : ScaleWithinRow(row, scaled_);
}

void CJXQ_ScaleEngine::Deliver(int position, const uint8_t* pixels) {
  const int width = columns_.size();
  base::ByteSpan alphas;
  // The colours come out in spare_, which leaves scaled_ free for the packing below, even if the
  // row came from there.
  if (source_.HasAlpha() && !quick_) {
    pdf::Unpremultiply(spare_.data(), pixels, width);
    pixels = spare_.data();
  }
  if (format_ == DIB_Rgb24A) {
    // The alphas are taken out first, because packing to three bytes drops them.
    pdf::ExtractAlpha(alphas_.data(), pixels, width);
    pdf::PackColors(scaled_.data(), pixels, 3, width);
    pixels = scaled_.data();
    alphas = base::ByteSpan(alphas_).first(width);
  }
  composer_.PutScanline(position, {pixels, pdf::RowBytes(format_, width)}, alphas);
}

bool CJXQ_ScaleEngine::Run(IJXQ_Pause* pause) {
  int rows_since_asking = 0;
  for (; rows_done_ < rows_.size(); ++rows_done_) {
    // The count starts at 0 in each call, so even with a pause that always asks to stop, some rows
    // are made each time. Nothing is half done at this point.
    if (rows_since_asking >= kRowsBetweenPauses) {
      if (base::ShouldPause(pause)) return true;
      rows_since_asking = 0;
    }
    // Decoders only go forwards: a mirrored picture is made from its last row to its first.
    const int position = flipped_ ? rows_.size() - 1 - rows_done_ : rows_done_;
    const int first_needed = rows_.source_begin() + rows_.firsts()[position];
    // A row that directly follows the last one needs no skip. If the source has not got there, it
    // says whether going on later makes sense; if not, the result is false as after a finished
    // picture, and the remaining rows are never delivered.
    if (first_needed > fetched_row_ + 1 && source_.SkipToScanline(first_needed, pause)) {
      return source_.CanResumeDecoding();
    }
    Deliver(position, ProduceRow(position));
    rows_since_asking += rows_.taps();
  }
  return false;
}

CJXQ_DIBScaler::CJXQ_DIBScaler() = default;
CJXQ_DIBScaler::~CJXQ_DIBScaler() = default;

// True means that Continue has to be called. False means that nothing is left to do, whether the
// picture is finished or could not be started.
bool CJXQ_DIBScaler::Start(IJXQ_ScanlineComposer& composer, const CJXQ_DIBSource& source, int dest_width,
                           int dest_height, const CJXQ_IntRect& clip, pdf::ScaleOptions options) {
  engine_.reset();
  constexpr int kUnmirrorable = std::numeric_limits<int>::min();
  // The least int has no positive counterpart, so this must come before std::abs is applied to the
  // sizes.
  if (source.bounds().IsEmpty() || dest_width == kUnmirrorable || dest_height == kUnmirrorable) return false;
  // The clip is in target pixels, counted from the top left corner even of a mirrored picture.
  const CJXQ_IntRect box = clip.Intersected({0, 0, std::abs(dest_width), std::abs(dest_height)});
  if (box.IsEmpty() || std::max(box.Width(), box.Height()) > base::limits::kMaxScaledLength) return false;
  // The composer has to know the size and palette before the first row. It gets the size of the
  // visible box, not of the whole target.
  if (!composer.BeginImage(box.Width(), box.Height(), ScaledFormat(source), ShadesOfBits(source)))
    return false;
  // This way cannot pause, so it is complete when it returns.
  if (HasTransparentInks(source)) {
    ScaleInksWithAlpha(composer, source, dest_width, dest_height, box, options);
    return false;
  }

  engine_ = std::make_unique<CJXQ_ScaleEngine>(composer, source, dest_width, dest_height, box,
                                               SettleOptions(options, source, dest_width, dest_height));
  // A source of 1000 by 1000 pixels is just over the limit and returns at once with its work
  // undone, while one of 999 by 1000 is scaled right here.
  return int64_t{source.width()} * source.height() > kPixelsScaledAtOnce || Continue(nullptr);
}

bool CJXQ_DIBScaler::Continue(IJXQ_Pause* pause) {
  // The engine exists as long as there is work left. Calling again after the end does nothing and
  // gives false.
  if (engine_ && !engine_->Run(pause)) engine_.reset();
  return engine_ != nullptr;
}

std::unique_ptr<CJXQ_DIBitmap> CJXQ_DIBSource::StretchTo(int width, int height, pdf::ScaleOptions options,
                                                         const CJXQ_IntRect* clip) const {
  // Mirroring has a negative size and so never counts as unchanged.
  if (width == width_ && height == height_) return Clone(clip);
  constexpr int kFar = std::numeric_limits<int>::max();
  CJXQ_BitmapStorer storer;
  CJXQ_DIBScaler scaler;
  // Without a clip the box is boundless, and Start cuts it down to the target. Large pictures are
  // left to the second call, which has no pause to ask.
  if (scaler.Start(storer, *this, width, height, clip ? *clip : CJXQ_IntRect{0, 0, kFar, kFar}, options)) {
    scaler.Continue(nullptr);
  }
  return storer.Detach();
}
