#include <openjpeg.h>

#include <algorithm>
#include <cstring>

#include "base/limits.h"
#include "base/numbers.h"
#include "host/codecs/own_codecs.h"

namespace host {
namespace {

using ImagePtr = std::unique_ptr<opj_image_t, decltype(&opj_image_destroy)>;
using StreamPtr = std::unique_ptr<opj_stream_t, decltype(&opj_stream_destroy)>;
using CodecPtr = std::unique_ptr<opj_codec_t, decltype(&opj_destroy_codec)>;

constexpr std::string_view kCodestreamStart = "\xFF\x4F\xFF\x51";

struct MemoryInput {
  base::ByteSpan data;
  size_t position = 0;
};

StreamPtr OpenStream(MemoryInput& input) {
  constexpr size_t kBufferSize = 64 * 1024;
  StreamPtr stream(opj_stream_create(kBufferSize, OPJ_TRUE), opj_stream_destroy);
  if (!stream) throw std::bad_alloc();
  opj_stream_set_user_data(stream.get(), &input, nullptr);
  opj_stream_set_user_data_length(stream.get(), input.data.size());
  opj_stream_set_read_function(stream.get(), [](void* buffer, OPJ_SIZE_T count, void* user) -> OPJ_SIZE_T {
    auto& [data, position] = *static_cast<MemoryInput*>(user);
    if (position >= data.size()) return -1;
    count = std::min(count, data.size() - position);
    std::memcpy(buffer, &data[position], count);
    position += count;
    return count;
  });
  opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T count, void* user) -> OPJ_OFF_T {
    auto& [data, position] = *static_cast<MemoryInput*>(user);
    if (count < 0) return -1;
    position += std::min<size_t>(count, data.size() - position);
    return count;
  });
  opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T target, void* user) -> OPJ_BOOL {
    auto& [data, position] = *static_cast<MemoryInput*>(user);
    position = std::min<size_t>(target, data.size());
    return target >= 0;
  });
  return stream;
}

// The library sets memory aside for every tile and component before it has seen any of their data.
bool HasPlausibleTiles(base::ByteSpan data) {
  constexpr size_t kSizeHeaderLength = 42;
  const size_t start = base::AsText(data).find(kCodestreamStart);
  if (start == std::string_view::npos || data.size() - start < kSizeHeaderLength) return false;
  const auto field = [&](size_t offset, size_t size = 4) {
    return base::BigEndian(data.subspan(start + offset, size));
  };
  const auto tiles = [&](size_t axis) {
    const uint64_t extent = field(8 + axis), tile_size = field(24 + axis), first_tile = field(32 + axis);
    return tile_size && extent > first_tile ? base::DivideRoundingUp(extent - first_tile, tile_size) : 0;
  };
  const auto parts = (base::Checked<uint64_t>(tiles(0)) * tiles(4) * field(40, 2)).Value();
  return parts && *parts <= base::limits::kMaxJpxTileComponents;
}

uint32_t Reduced(uint32_t size, uint32_t levels) {
  return base::DivideRoundingUp<uint64_t>(size, uint64_t{1} << levels);
}

uint32_t CountDroppableLevels(opj_codec_t* codec, const opj_image_t& image, const JpxOptions& options) {
  if (options.keep_indices || options.least_width <= 0 || options.least_height <= 0) return 0;
  opj_codestream_info_v2_t* info = opj_get_cstr_info(codec);
  if (!info) return 0;
  uint32_t resolutions = info->m_default_tile_info.tccp_info ? OPJ_J2K_MAXRLVLS : 1;
  for (uint32_t i = 0; resolutions > 1 && i < info->nbcomps; ++i) {
    resolutions = std::min(resolutions, info->m_default_tile_info.tccp_info[i].numresolutions);
  }
  opj_destroy_cstr_info(&info);

  uint32_t levels = 0;
  while (levels + 1 < resolutions && int64_t{image.x1 - image.x0} >> (levels + 1) >= options.least_width &&
         int64_t{image.y1 - image.y0} >> (levels + 1) >= options.least_height) {
    ++levels;
  }
  return levels;
}

// Averages of palette indices mean nothing.
bool HasPalette(base::ByteSpan data) {
  const std::string_view text = base::AsText(data);
  return text.substr(0, text.find(kCodestreamStart)).find("pclr") != std::string_view::npos;
}

ImagePtr DecodeImage(base::ByteSpan data, const JpxOptions& options) {
  ImagePtr none(nullptr, opj_image_destroy);
  const bool is_bare = base::AsText(data).starts_with(kCodestreamStart);
  const CodecPtr codec(opj_create_decompress(is_bare ? OPJ_CODEC_J2K : OPJ_CODEC_JP2), opj_destroy_codec);
  opj_dparameters_t parameters;
  opj_set_default_decoder_parameters(&parameters);
  if (options.keep_indices) parameters.flags |= OPJ_DPARAMETERS_IGNORE_PCLR_CMAP_CDEF_FLAG;
  if (!codec || !opj_setup_decoder(codec.get(), &parameters)) return none;
  // Strict mode stays on: without it OpenJPEG 2.5.0 reads far beyond its buffer on damaged packets.

  MemoryInput input{data};
  const StreamPtr stream = OpenStream(input);
  opj_image_t* header = nullptr;
  const bool has_header = opj_read_header(stream.get(), codec.get(), &header);
  ImagePtr image(header, opj_image_destroy);
  if (!has_header) return none;

  const uint32_t levels = HasPalette(data) ? 0 : CountDroppableLevels(codec.get(), *image, options);
  const auto samples = (base::Checked<uint64_t>(Reduced(image->x1 - image->x0, levels)) *
                        Reduced(image->y1 - image->y0, levels) * image->numcomps)
                           .Value();
  if (!samples || *samples > base::limits::kMaxJpxSamples) return none;
  if (levels > 0 && !(opj_set_decoded_resolution_factor(codec.get(), levels) &&
                      opj_set_decode_area(codec.get(), image.get(), 0, 0, 0, 0))) {
    return none;
  }
  return opj_decode(codec.get(), stream.get(), image.get()) ? std::move(image) : std::move(none);
}

bool HasSamples(const opj_image_comp_t& component) {
  return component.data && component.w > 0 && component.h > 0 && component.prec >= 1 && component.prec <= 31;
}

// `out[i * step]` become the component's samples in row `y` of an image of this size.
void CopyRow(const opj_image_comp_t& component, const JpxInfo& info, bool as_indices, int y, uint8_t* out,
             size_t step) {
  const int32_t* samples = component.data + uint64_t{component.h} * y / info.height * component.w;
  const size_t width = info.width;
  if (component.prec == 8 && !component.sgnd && component.w == width) {
    for (size_t x = 0; x < width; ++x) out[x * step] = samples[x];
    return;
  }
  const int bits = component.prec;
  const int64_t greatest = (int64_t{1} << bits) - 1;
  const int64_t bias = component.sgnd ? (greatest + 1) / 2 : 0;
  for (size_t x = 0; x < width; ++x) {
    const int64_t value = std::clamp<int64_t>(samples[x * component.w / width] + bias, 0, greatest);
    out[x * step] = bits >= 8    ? value >> (bits - 8)
                    : as_indices ? value << (8 - bits)
                                 : value * 255 / greatest;
  }
}

void YccToRgb(base::MutableByteSpan row, base::ByteSpan offsets) {
  for (size_t at = 0; at < row.size(); at += offsets.size()) {
    uint8_t &first = row[at + offsets[0]], &second = row[at + offsets[1]], &third = row[at + offsets[2]];
    const float luma = first + 0.5f, blue = second - 128, red = third - 128;
    first = std::clamp(luma + 1.402f * red, 0.0f, 255.0f);
    second = std::clamp(luma - 0.344136f * blue - 0.714136f * red, 0.0f, 255.0f);
    third = std::clamp(luma + 1.772f * blue, 0.0f, 255.0f);
  }
}

class DecodedImage final : public JpxImage {
 public:
  DecodedImage(ImagePtr image, bool keep_indices) : image_(std::move(image)), keep_indices_(keep_indices) {
    const uint32_t levels = image_->comps[0].factor;
    info_.full_width = image_->x1 - image_->x0;
    info_.full_height = image_->y1 - image_->y0;
    info_.width = Reduced(image_->x1, levels) - Reduced(image_->x0, levels);
    info_.height = Reduced(image_->y1, levels) - Reduced(image_->y0, levels);
    info_.components = image_->numcomps;
    info_.color_components = std::min(CountColorComponents(), info_.components);
  }

  const JpxInfo& GetInfo() const override { return info_; }

  bool Decode(base::MutableByteSpan destination, size_t pitch, base::ByteSpan offsets) const override {
    const size_t row_size = offsets.size() * info_.width;
    if (row_size == 0 || row_size > pitch || std::ranges::max(offsets) >= offsets.size()) return false;
    if (destination.size() < pitch * (info_.height - 1) + row_size) return false;

    const size_t count = std::min<size_t>(offsets.size(), info_.components);
    for (int y = 0; y < info_.height; ++y) {
      const base::MutableByteSpan row = destination.subspan(y * pitch, row_size);
      for (size_t i = 0; i < count; ++i) {
        CopyRow(image_->comps[i], info_, keep_indices_, y, &row[offsets[i]], offsets.size());
      }
      if (count >= 3 && IsYcc()) YccToRgb(row, offsets);
    }
    return true;
  }

 private:
  // Where the file does not say, only chroma is ever stored at a lower resolution.
  bool IsYcc() const {
    return image_->color_space == OPJ_CLRSPC_SYCC ||
           (image_->color_space != OPJ_CLRSPC_SRGB && image_->numcomps == 3 &&
            image_->comps[1].dx > image_->comps[0].dx);
  }

  int CountColorComponents() const {
    switch (image_->color_space) {
      case OPJ_CLRSPC_GRAY:
        return 1;
      case OPJ_CLRSPC_SRGB:
      case OPJ_CLRSPC_SYCC:
      case OPJ_CLRSPC_EYCC:
        return 3;
      case OPJ_CLRSPC_CMYK:
        return 4;
      default:
        return 0;
    }
  }

  ImagePtr image_;
  bool keep_indices_;
  JpxInfo info_;
};

class Jpeg2000Codec final : public IJXQ_HostJpxCodec {
 public:
  std::unique_ptr<JpxImage> Open(base::ByteSpan data, const JpxOptions& options) const override {
    if (!HasPlausibleTiles(data)) return nullptr;
    ImagePtr image = DecodeImage(data, options);
    // A single tile may have fewer levels than the main header promises.
    if (!image && options.least_width > 0) image = DecodeImage(data, {.keep_indices = options.keep_indices});
    if (!image || image->numcomps == 0 || image->x1 > INT32_MAX || image->y1 > INT32_MAX) return nullptr;
    if (!std::ranges::all_of(std::span(image->comps, image->numcomps), HasSamples)) return nullptr;
    return std::make_unique<DecodedImage>(std::move(image), options.keep_indices);
  }
};

constexpr Jpeg2000Codec kJpeg2000;

}  // namespace

constinit const IJXQ_HostJpxCodec& kJpeg2000Codec = kJpeg2000;

}  // namespace host
