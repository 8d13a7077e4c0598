// How an image source gets at its packed samples, filter by filter. Where the compressed data has a
// header of its own, that holds over the dictionary.

#include <numeric>

#include "base/limits.h"
#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/images/decoding_work.h"
#include "pdf/page/images/pdf_image_source.h"
#include "services/host_module.h"

namespace {

enum class AlphaInData { Ignored = 0, Plain = 1, Preblended = 2 };

// Only the magnitude counts, so -8 asks for 8. It is taken in 64 bits because that of the lowest
// int does not fit an int.
int TargetSide(int side) { return static_cast<int>(std::min<int64_t>(std::abs(int64_t{side}), INT32_MAX)); }

int ScaleSide(int side, int to, int from) {
  // Rounds up so that a side does not shrink to 0: 50 of 64 columns at a decoder width of 16 make
  // 12.5, which becomes 13.
  return static_cast<int>(base::DivideRoundingUp(int64_t{side} * to, from));
}

// Grey and RGB may be followed by alpha.
int CountColorComponents(const host::JpxInfo& info) {
  if (info.color_components != 0 && info.color_components <= info.components) return info.color_components;
  // Without a usable count from the data, 2 components are taken for grey with alpha and give 1,
  // while 3 give 3 and 5 give 4.
  return info.components == 2 ? 1 : std::min(info.components, 4);
}

// The first `count` components of every pixel; empty on failure.
base::Bytes DecodeComponents(const host::JpxImage& image, int count) {
  base::Bytes offsets(count);
  // Component i goes to byte i of its pixel, so that alpha, where it is asked for, comes last.
  std::iota(offsets.begin(), offsets.end(), 0);
  const size_t pitch = static_cast<size_t>(image.GetInfo().width) * count;
  base::Bytes samples(pitch * image.GetInfo().height);
  return image.Decode(samples, pitch, offsets) ? std::move(samples) : base::Bytes();
}

}  // namespace

bool CJXQPDF_DIBSource::CreateDecoder(const pdf::ImageRequest& request) {
  const std::string& filter = reader_.GetImageFilter();
  const base::ByteSpan data = reader_.GetData();
  if (filter.empty()) {
    packed_ = data;
    return true;
  }
  if (filter == "DCTDecode") return CreateJpegDecoder(request);
  if (filter == "JPXDecode") return LoadJpxBitmap(request);
  if (filter == "JBIG2Decode") return AdoptSampleShape(1, 1) && CreateJbig2Decoder();

  const int components = samples_.component_count();
  // Fax data has one bit a pixel whatever the dictionary says. If no space fits that, the tests
  // below do not match either and decoder_ stays null.
  if (filter == "CCITTFaxDecode" && AdoptSampleShape(1, 1)) {
    decoder_ = CreateFaxDecoder(data, width_, height_, reader_.GetImageParameters());
  } else if (filter == "FlateDecode") {
    decoder_ =
        CreateFlateDecoder(data, width_, height_, components, samples_.bits, reader_.GetImageParameters());
  } else if (filter == "RunLengthDecode") {
    decoder_ = host::Codecs().run_length.CreateDecoder(data, {width_, height_, components, samples_.bits});
  }
  return decoder_ != nullptr;
}

bool CJXQPDF_DIBSource::AdoptSampleShape(int components, int bits) {
  pdf::ColorSpacePtr space = samples_.space;
  // A declared space stays if the count agrees. With none declared, deeper samples need a device
  // space, while one-bit data whose count agrees is left without one.
  if (components != samples_.component_count() || (lacks_color_space_ && bits > 1)) {
    if (space && space->family() == ColorSpaceFamily::Lab) return false;
    space = pdf::DeviceSpaceWithComponents(components);
    if (!space) return false;
  }
  samples_ = pdf::SampleFormat::Read(*dictionary_, std::move(space), bits);
  return true;
}

bool CJXQPDF_DIBSource::CreateJpegDecoder(const pdf::ImageRequest& request) {
  const IJXQ_HostDctCodec& codec = host::Codecs().dct;
  const CJXQPDF_Dictionary* parameters = reader_.GetImageParameters();
  const bool color_transform = !parameters || parameters->GetIntegerForOr("ColorTransform", 1) != 0;
  decoder_ =
      codec.CreateDecoder(reader_.GetData(), width_, height_, samples_.component_count(), color_transform);
  // The declared shape may not suit the data: a width of 99 for 64 columns gives way to the
  // header, while 48 is accepted and kept.
  if (!decoder_) {
    const std::optional<host::JpegHeader> header = codec.ReadHeader(reader_.GetData());
    if (!header) return false;
    width_ = header->layout.width;
    height_ = header->layout.height;
    decoder_ = codec.CreateDecoder(reader_.GetData(), width_, height_, 0, header->color_transform);
  }
  if (!decoder_ || !AdoptSampleShape(decoder_->CountComponents(), decoder_->GetBitsPerComponent()))
    return false;
  // Comes after AdoptSampleShape, as samples_ decides whether pixels may be averaged.
  ReduceDecoder(request.target_width, request.target_height);
  return true;
}

// The data may be larger than the image, which then keeps its share of it.
void CJXQPDF_DIBSource::ReduceDecoder(int width, int height) {
  if (width == 0 || height == 0 || !samples_.AllowsAveraging()) return;
  // Taken before DownScale, as the ratio needs the old size. A second call starts from the size
  // already reduced.
  const host::SampleLayout before = decoder_->Layout();
  decoder_->DownScale(TargetSide(width), TargetSide(height));
  if (decoder_->GetWidth() == before.width) return;
  width_ = ScaleSide(width_, decoder_->GetWidth(), before.width);
  height_ = ScaleSide(height_, decoder_->GetHeight(), before.height);
  is_reduced_ = true;
}

bool CJXQPDF_DIBSource::CreateJbig2Decoder() {
  if (const CJXQPDF_Dictionary* parameters = reader_.GetImageParameters()) {
    jbig2_globals_.LoadAllData(parameters->GetStreamFor("JBIG2Globals"));
  }
  const size_t pitch = PackedPitch(1, 1, width_);
  decoded_whole_.resize(pitch * height_);
  // The decoder writes into this memory during ContinueLoad, so the buffer must not be resized
  // while jbig2_ is at work.
  packed_ = decoded_whole_;
  jbig2_ = host::Codecs().jbig2.CreateDecoder(reader_.GetData(), jbig2_globals_.GetData(),
                                              {width_, height_, decoded_whole_, pitch});
  return jbig2_ != nullptr;
}

bool CJXQPDF_DIBSource::LoadJpxBitmap(const pdf::ImageRequest& request) {
  const pdf::DecodingWork work;
  host::JpxOptions options{.keep_indices = samples_.is_indexed()};
  if (samples_.AllowsAveraging()) {
    options.least_width = TargetSide(request.target_width);
    options.least_height = TargetSide(request.target_height);
  }
  const std::unique_ptr<host::JpxImage> image = host::Codecs().jpx.Open(reader_.GetData(), options);
  if (!image) {
    // The codec does not say why. It takes scans of any usual size.
    const int64_t samples = int64_t{width_} * height_ * std::max(samples_.component_count(), 1);
    // Lets is_too_large() explain the failure. The product is taken in 64 bits, with a component
    // count of at least 1.
    is_too_large_ = samples > static_cast<int64_t>(base::limits::kMaxJpxSamples);
    return false;
  }
  const host::JpxInfo& info = image->GetInfo();
  width_ = info.width;
  height_ = info.height;
  is_reduced_ = info.width != info.full_width;

  // The declared space holds if the data has its components, perhaps with alpha behind them.
  const int surplus = info.components - samples_.component_count();
  const bool fits_space = !lacks_color_space_ && (surplus == 0 || surplus == 1);
  const int count = fits_space ? samples_.component_count() : CountColorComponents(info);
  const int index_bits = fits_space && samples_.is_indexed() ? std::min(samples_.bits, 8) : 8;
  if (!AdoptSampleShape(count, index_bits)) return false;
  // AdoptSampleShape was given index_bits so that the format is read for the range of the index;
  // the samples themselves come as one byte each.
  samples_.bits = 8;

  decoded_whole_ = DecodeComponents(*image, count);
  if (index_bits < 8) {
    // The index sits in the high bits of its byte: shifting 0x50 down by 4 gives the four-bit
    // index 5.
    for (uint8_t& index : decoded_whole_) index >>= 8 - index_bits;
  }
  packed_ = decoded_whole_;
  // If the dictionary names a mask as well, StartLoadMask runs later and puts that one in its
  // place.
  if (request.with_mask && info.components > count) LoadJpxAlpha(*image);
  return !packed_.empty();
}

void CJXQPDF_DIBSource::LoadJpxAlpha(const host::JpxImage& image) {
  const auto alpha = AlphaInData{dictionary_->GetIntegerFor("SMaskInData")};
  if (alpha != AlphaInData::Plain && alpha != AlphaInData::Preblended) return;
  if (alpha == AlphaInData::Preblended) matte_ = ReadMatte(*dictionary_).value_or(pdf::Rgb8{});

  const size_t stride = samples_.component_count() + 1;
  const base::Bytes pixels = DecodeComponents(image, static_cast<int>(stride));
  if (pixels.empty()) return;

  auto mask = std::make_unique<CJXQPDF_DIBSource>();
  mask->decoded_whole_.resize(pixels.size() / stride);
  // With RGB the stride is 4, so alpha is at bytes 3, 7, 11 and so on.
  for (size_t i = 0; i < mask->decoded_whole_.size(); ++i)
    mask->decoded_whole_[i] = pixels[(i + 1) * stride - 1];
  // Points into the mask's own buffer, which stays put when mask_ takes over the pointer.
  mask->packed_ = mask->decoded_whole_;
  mask->width_ = width_;
  mask->height_ = height_;
  mask->samples_ = pdf::SampleFormat::Read({}, GetStockColorSpace(ColorSpaceFamily::DeviceGray), 8);
  if (mask->FinishLoad()) mask_ = std::move(mask);
}
