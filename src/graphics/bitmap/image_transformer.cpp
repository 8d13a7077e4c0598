/*
 * Places a picture that fills the unit square into a device bitmap by scaling it first and turning
 * it afterwards. Start picks one of three ways from the matrix and sets the scaler to fill
 * storer_. Continue drives the scaler and, once that is done, swaps the axes of the stored bitmap,
 * resamples it at a slant or leaves it as it is. The flips and the clip chosen in Start must agree
 * with those applied in Continue. TransformTo and TransformToWithEdgeAlpha run the whole sequence
 * in one call, while SwapXY uses the axis swap alone.
 */
#include "graphics/bitmap/image_transformer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "base/limits.h"
#include "graphics/bitmap/image_resampler.h"

namespace {

// Two edges at opposite limits are 1 << 30 apart, which still fits an int.
constexpr int kFarthestEdge = 1 << 29;
// Pixels by which a picture's far corner may stray and it still counts as upright, or as turned by a quarter.
constexpr float kUprightTolerance = 0.05f;
constexpr float kQuarterTurnTolerance = 0.5f;
constexpr float kQuarterTurnSlope = 20;
// A strong shear packs any number of scaled pixels into few of the result. No more are made than this.
constexpr int64_t kScaledPixelsPerResultPixel = 8;
// Lets small results keep a finely scaled picture: 100 by 100 pixels allow 1,048,576 + 80,000
// scaled ones.
constexpr int64_t kScaledPixelsAtLeast = 1 << 20;
// Caps the area before it is multiplied by 8. A box of 2^30 by 2^30 pixels would otherwise reach
// 2^63 and overflow int64_t.
constexpr int64_t kMaxResultPixels = base::limits::kMaxBitmapBytes;

int64_t Area(const CJXQ_IntRect& box) { return int64_t{box.Width()} * box.Height(); }

// Rounded away from zero.
int WholeLength(float length) {
  // The sign survives, as it tells the scaler to mirror: 2.1 becomes 3 and -2.1 becomes -3. A
  // picture thinner than a pixel still gets one.
  return std::clamp(length > 0 ? base::CeilToInt(length) : base::FloorToInt(length), -kFarthestEdge,
                    kFarthestEdge);
}

// Writes source rows [top, top + count) as columns, the first at `column` and each further one `step` beside
// it. Taking several rows at once lets each line of the cache be filled while it is there.
template <int Bytes>
void CopyRowsToColumns(CJXQ_DIBitmap& result, int column, int step, bool flip_y, const CJXQ_DIBitmap& source,
                       int top, int count) {
  const size_t pitch = source.pitch();
  for (int x = 0; x < source.width(); ++x) {
    uint8_t* out = result.RowAt(flip_y ? source.width() - 1 - x : x);
    const uint8_t* row = source.RowAt(top);
    for (int i = 0; i < count; ++i, row += pitch) {
      // Zero bytes per pixel stands for the 1-bit formats, whose pixels have to be moved bit by
      // bit.
      if constexpr (Bytes == 0) {
        pdf::SetBitAt(out, column + i * step, pdf::BitAt(row, x));
      } else {
        std::memcpy(out + (column + i * step) * Bytes, row + x * Bytes, Bytes);
      }
    }
  }
}

void Transpose(CJXQ_DIBitmap& result, const CJXQ_DIBitmap& source, bool flip_x, bool flip_y) {
  constexpr int kRowsAtOnce = 32;
  constexpr std::array kCopiers = {CopyRowsToColumns<0>, CopyRowsToColumns<1>, CopyRowsToColumns<2>,
                                   CopyRowsToColumns<3>, CopyRowsToColumns<4>};
  // Each band of rows becomes a band of columns. With 70 rows and flip_x the bands start at
  // columns 69, 37 and 5 and run to the left, the last with 6 rows.
  for (int top = 0; top < source.height(); top += kRowsAtOnce) {
    kCopiers.at(source.bytes_per_pixel())(result, flip_x ? source.height() - 1 - top : top, flip_x ? -1 : 1,
                                          flip_y, source, top, std::min(kRowsAtOnce, source.height() - top));
  }
}

std::unique_ptr<CJXQ_DIBitmap> Transposed(const CJXQ_DIBitmap& source, bool flip_x, bool flip_y) {
  auto result = CJXQ_DIBitmap::Make(source.height(), source.width(), source.format());
  if (!result) return nullptr;
  result->SetPalette(source.palette());
  Transpose(*result, source, flip_x, flip_y);
  // A separate alpha mask is a bitmap of its own and needs the same turn, or the transparency
  // would no longer match the colours.
  if (source.alpha_mask() && result->alpha_mask())
    Transpose(*result->alpha_mask(), *source.alpha_mask(), flip_x, flip_y);
  return result;
}

// Gives the picture a format that can be transparent. Inks stay inks: CMYK targets take nothing else.
bool MakeRoomForCorners(CJXQ_DIBitmap& picture) {
  // An existing mask is kept; a new one starts at 255, so the picture's own pixels stay opaque.
  if (picture.IsCmyk()) return picture.alpha_mask() || picture.LoadChannelConst(DIBChannel::Alpha, 255);
  return picture.ChangeFormat(picture.IsMask() ? DIB_Mask8 : DIB_Argb32);
}

int MeanBorderAlpha(const CJXQ_DIBSource& source) {
  int64_t sum = 0, count = 0;
  for (int y = 0; y < source.height(); ++y) {
    const base::ByteSpan row = source.GetScanline(y);
    // The first and last rows count in full, the others just at both ends: a 5 by 5 picture gives
    // 5 + 5 + 3 * 2 = 16 pixels. The lower limit of 1 keeps the loop moving when the picture is
    // one pixel wide.
    const int step = y == 0 || y == source.height() - 1 ? 1 : std::max(source.width() - 1, 1);
    for (int x = 0; x < source.width(); x += step, ++count)
      sum += pdf::AlphaOf(source.GetPixelInScanline(row, x));
  }
  return count == 0 ? 0 : static_cast<int>(sum / count);
}

pdf::PlacedBitmap TransformAtOnce(const CJXQ_DIBSource& source, const CJXQ_Matrix& matrix,
                                  pdf::ScaleOptions options, const CJXQ_IntRect* clip, pdf::Argb background) {
  CJXQ_DIBTransformer transformer;
  transformer.set_background(background);
  // If Start returns false nothing has been stored, and the result carries a null bitmap.
  if (transformer.Start(source, matrix, options, clip)) transformer.Continue(nullptr);
  return transformer.TakeResult();
}

}  // namespace

bool pdf::IsQuarterTurn(const CJXQ_Matrix& matrix) {
  // The slope limit tightens the test for small pictures: with b = 30 the bound on a is 0.5, with
  // b = 4 it is 4 / 20 = 0.2. A zero b or c never passes, because the comparison is strict.
  return std::abs(matrix.a) < std::min(std::abs(matrix.b) / kQuarterTurnSlope, kQuarterTurnTolerance) &&
         std::abs(matrix.d) < std::min(std::abs(matrix.c) / kQuarterTurnSlope, kQuarterTurnTolerance);
}

CJXQ_IntRect pdf::ImageBox(const CJXQ_Matrix& matrix) {
  return matrix.GetUnitRect().GetOuterRect().Intersected(
      {-kFarthestEdge, -kFarthestEdge, kFarthestEdge, kFarthestEdge});
}

CJXQ_IntRect QuarterTurnRect(const CJXQ_IntRect& rect, int width, int height, bool flip_x, bool flip_y) {
  // For a 10 by 4 picture with flip_x, {2, 1, 5, 3} becomes {1, 8, 3, 5}. A flip reverses the
  // order of two edges, which Normalize puts right: {1, 5, 3, 8}.
  CJXQ_IntRect turned = {flip_y ? height - rect.top : rect.top, flip_x ? width - rect.left : rect.left,
                         flip_y ? height - rect.bottom : rect.bottom,
                         flip_x ? width - rect.right : rect.right};
  turned.Normalize();
  return turned;
}

bool CJXQ_DIBTransformer::Start(const CJXQ_DIBSource& source, const CJXQ_Matrix& matrix,
                                pdf::ScaleOptions options, const CJXQ_IntRect* clip) {
  matrix_ = matrix;
  options_ = options;
  method_ = Method::None;
  const CJXQ_IntRect whole = pdf::ImageBox(matrix);
  result_box_ = clip ? whole.Intersected(*clip) : whole;
  if (result_box_.IsEmpty()) return false;
  CJXQ_IntRect wanted = result_box_;
  // The scaler counts its clip from the corner of the whole picture, not from the device's origin.
  wanted.Offset(-whole.left, -whole.top);

  if (pdf::IsQuarterTurn(matrix)) {
    method_ = Method::QuarterTurn;
    // Width and height change places because the axes are swapped after scaling. The first row
    // lies at y = 1 of the unit square, so c > 0 puts it at the right and needs flip_x; b < 0 puts
    // the first column at the bottom and needs flip_y.
    scaler_.Start(storer_, source, whole.Height(), whole.Width(),
                  QuarterTurnRect(wanted, whole.Width(), whole.Height(), matrix.c > 0, matrix.b < 0),
                  options);
    // True even if the scaler has already finished, since the turn itself is left to Continue.
    return true;
  }
  if (std::abs(matrix.b) < kUprightTolerance && std::abs(matrix.c) < kUprightTolerance) {
    method_ = Method::ScaleOnly;
    // The unit square's y runs up and rows run down, so an ordinary picture has a negative d:
    // -20.3 becomes -21 and then a height of 21, without mirroring.
    scaler_.Start(storer_, source, WholeLength(matrix.a), -WholeLength(matrix.d), wanted, options);
    return true;
  }
  return StartGeneral(source);
}

bool CJXQ_DIBTransformer::StartGeneral(const CJXQ_DIBSource& source) {
  const std::optional<CJXQ_Matrix> to_unit_square = matrix_.Inverse();
  if (!to_unit_square) return false;
  const int64_t most_pixels =
      kScaledPixelsAtLeast + kScaledPixelsPerResultPixel * std::min(Area(result_box_), kMaxResultPixels);
  int width = WholeLength(matrix_.GetXUnit()), height = WholeLength(matrix_.GetYUnit());
  CJXQ_IntRect needed;
  // Halves both sides until the part needed fits the limit. 4000 by 1000 scaled pixels for a 100
  // by 100 result exceed 1,128,576, while 2000 by 500 fit. Sides stop shrinking at 1, so the loop
  // ends.
  for (;; width = (width + 1) / 2, height = (height + 1) / 2) {
    const auto x_size = static_cast<float>(width), y_size = static_cast<float>(height);
    // Goes from the device to the unit square and on to scaled pixels, turning y over so that row
    // 0 lies at y = 1.
    result_to_scaled_ = *to_unit_square * CJXQ_Matrix{x_size, 0, 0, -y_size, 0, y_size};
    CJXQ_FloatRect box = result_to_scaled_.TransformRect(CJXQ_FloatRect::FromIntRect(result_box_));
    box.Inflate(2, 2);  // the neighbours that interpolation reads
    needed = box.GetOuterRect().Intersected({0, 0, width, height});
    if (Area(needed) <= most_pixels) break;
  }
  // The result counts from the corner of result_box_ and the scaled bitmap from the corner of
  // `needed`. The first shift therefore applies ahead of the matrix and the second after it.
  result_to_scaled_.Translate(static_cast<float>(result_box_.left), static_cast<float>(result_box_.top),
                              true);
  result_to_scaled_.Translate(static_cast<float>(-needed.left), static_cast<float>(-needed.top));
  method_ = Method::General;
  scaler_.Start(storer_, source, width, height, needed, options_);
  return true;
}

std::unique_ptr<CJXQ_DIBitmap> CJXQ_DIBTransformer::Slanted(CJXQ_DIBitmap& scaled) const {
  if (!MakeRoomForCorners(scaled)) return nullptr;
  auto result = CJXQ_DIBitmap::Make(result_box_.Width(), result_box_.Height(), scaled.format());
  if (!result) return nullptr;
  // Has to come before resampling: corners that the picture does not reach keep this colour.
  if (background_ != 0) result->Clear(background_);
  pdf::Resample(*result, scaled, result_to_scaled_, options_);
  if (scaled.alpha_mask()) {
    // The mask takes the background's alpha first, then the picture's alpha through the same
    // matrix as the colours.
    result->LoadChannelConst(DIBChannel::Alpha, pdf::AlphaOf(background_));
    pdf::Resample(*result->alpha_mask(), *scaled.alpha_mask(), result_to_scaled_, options_);
  }
  return result;
}

bool CJXQ_DIBTransformer::Continue(IJXQ_Pause* pause) {
  if (scaler_.Continue(pause)) return true;
  // Clearing the method keeps a further call from turning the finished bitmap again.
  const Method method = std::exchange(method_, Method::None);
  CJXQ_DIBitmap* scaled = storer_.bitmap();
  if (scaled && method == Method::QuarterTurn) {
    storer_.Replace(Transposed(*scaled, matrix_.c > 0, matrix_.b < 0));
  } else if (scaled && method == Method::General) {
    storer_.Replace(Slanted(*scaled));
  }
  return false;
}

std::unique_ptr<CJXQ_DIBitmap> CJXQ_DIBSource::SwapXY(bool flip_x, bool flip_y,
                                                      const CJXQ_IntRect* clip) const {
  const CJXQ_IntRect whole = {0, 0, height_, width_};
  // The clip counts in the swapped picture, so it is traced back to the source and just that part
  // is copied before the swap.
  const CJXQ_IntRect part =
      QuarterTurnRect(clip ? whole.Intersected(*clip) : whole, height_, width_, flip_x, flip_y);
  const auto pixels = Clone(&part);
  return pixels ? Transposed(*pixels, flip_x, flip_y) : nullptr;
}

pdf::PlacedBitmap CJXQ_DIBSource::TransformTo(const CJXQ_Matrix& matrix, pdf::ScaleOptions options,
                                              const CJXQ_IntRect* clip) const {
  return TransformAtOnce(*this, matrix, options, clip, 0);
}

pdf::PlacedBitmap CJXQ_DIBSource::TransformToWithEdgeAlpha(const CJXQ_Matrix& matrix,
                                                           pdf::ScaleOptions options,
                                                           const CJXQ_IntRect* clip) const {
  // Whole degrees decide: 45 leaves corners, 90 does not, and then the extra pass over the
  // source's border is saved.
  const bool leaves_corners = base::ToIntClamped(VectorAngleDegrees({matrix.a, matrix.b})) % 90 != 0;
  const int alpha = leaves_corners ? MeanBorderAlpha(*this) : 0;
  return TransformAtOnce(*this, matrix, options, clip, pdf::WithAlpha(pdf::kOpaqueWhite, alpha));
}
