// The decoder of JPXDecode streams.

#include <openjpeg.h>

#include <algorithm>
#include <cstring>
#include <optional>

#include "base/limits.h"
#include "base/numbers.h"
#include "host/codecs/own_codecs.h"

namespace host {
namespace {

using ImagePtr = std::unique_ptr<opj_image_t, decltype(&opj_image_destroy)>;
using StreamPtr = std::unique_ptr<opj_stream_t, decltype(&opj_stream_destroy)>;
using CodecPtr = std::unique_ptr<opj_codec_t, decltype(&opj_destroy_codec)>;

// Data that begins with this is a bare codestream. Otherwise the boxes of a JP2 file come before
// it.
constexpr std::string_view kCodestreamStart = "\xFF\x4F\xFF\x51";

// `position` stays at or below the size of `data`; the callbacks of OpenStream rely on this when
// they subtract.
struct MemoryInput {
  base::ByteSpan data;
  size_t position = 0;
};

// The stream keeps a pointer to `input` without owning it, so `input` must stay in place for as
// long as the stream is used.
StreamPtr OpenStream(MemoryInput& input) {
  constexpr size_t kBufferSize = 64 * 1024;
  StreamPtr stream(opj_stream_create(kBufferSize, OPJ_TRUE), opj_stream_destroy);
  if (!stream) throw std::bad_alloc();
  opj_stream_set_user_data(stream.get(), &input, nullptr);
  opj_stream_set_user_data_length(stream.get(), input.data.size());
  opj_stream_set_read_function(stream.get(), [](void* buffer, OPJ_SIZE_T count, void* user) -> OPJ_SIZE_T {
    auto& [data, position] = *static_cast<MemoryInput*>(user);
    // The library takes this value, converted to its unsigned type, as the end of the stream.
    if (position >= data.size()) return -1;
    count = std::min(count, data.size() - position);
    std::memcpy(buffer, &data[position], count);
    position += count;
    return count;
  });
  opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T count, void* user) -> OPJ_OFF_T {
    auto& [data, position] = *static_cast<MemoryInput*>(user);
    if (count < 0) return -1;
    // A skip past the end stops there but still reports the full count. The next read then returns
    // the end of the stream.
    position += std::min<size_t>(count, data.size() - position);
    return count;
  });
  opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T target, void* user) -> OPJ_BOOL {
    auto& [data, position] = *static_cast<MemoryInput*>(user);
    // A target behind the end is moved to the end and succeeds. A negative one fails.
    position = std::min<size_t>(target, data.size());
    return target >= 0;
  });
  return stream;
}

// The library sets memory aside for every tile and component before it has seen any of their data.
bool HasPlausibleTiles(base::ByteSpan data) {
  // Reaches just past the component count, whose two bytes lie at offset 40.
  constexpr size_t kSizeHeaderLength = 42;
  const size_t start = base::AsText(data).find(kCodestreamStart);
  if (start == std::string_view::npos || data.size() - start < kSizeHeaderLength) return false;
  const auto field = [&](size_t offset, size_t size = 4) {
    return base::BigEndian(data.subspan(start + offset, size));
  };
  // `axis` is the byte distance between the horizontal field and its vertical partner, so 0 counts
  // the columns of tiles and 4 the rows. A 1000x600 image with tiles of 256x256 and 3 components
  // has 4 * 3 * 3 = 36 parts.
  const auto tiles = [&](size_t axis) {
    const uint64_t extent = field(8 + axis), tile_size = field(24 + axis), first_tile = field(32 + axis);
    return tile_size && extent > first_tile ? base::DivideRoundingUp(extent - first_tile, tile_size) : 0;
  };
  // Each direction can have nearly 2^32 tiles, so the product with the components may not fit 64
  // bits.
  const auto parts = (base::Checked<uint64_t>(tiles(0)) * tiles(4) * field(40, 2)).Value();
  return parts && *parts <= base::limits::kMaxJpxTileComponents;
}

uint32_t Reduced(uint32_t size, uint32_t levels) {
  // Rounds up, as the library does for reduced sizes: 1001 at two levels is 251. The 64-bit type
  // leaves room for the rounding of sizes near 2^32.
  return base::DivideRoundingUp<uint64_t>(size, uint64_t{1} << levels);
}

// Counts how often both sides can be halved without going below the least size. An image of
// 4000x3000 for at least 900x700 can lose two levels, giving 1000x750, if it has three resolutions
// or more. The header must have been read.
uint32_t CountDroppableLevels(opj_codec_t* codec, const opj_image_t& image, const JpxOptions& options) {
  // Indices must come out as stored, and a least size of zero or below asks for full resolution.
  if (options.keep_indices || options.least_width <= 0 || options.least_height <= 0) return 0;
  opj_codestream_info_v2_t* info = opj_get_cstr_info(codec);
  if (!info) return 0;
  // The component with the fewest resolutions decides, since the factor applies to all of them.
  // Without component details nothing is dropped.
  uint32_t resolutions = info->m_default_tile_info.tccp_info ? OPJ_J2K_MAXRLVLS : 1;
  for (uint32_t i = 0; resolutions > 1 && i < info->nbcomps; ++i) {
    resolutions = std::min(resolutions, info->m_default_tile_info.tccp_info[i].numresolutions);
  }
  opj_destroy_cstr_info(&info);

  uint32_t levels = 0;
  // One resolution must remain, so at most `resolutions - 1` levels go. The shift rounds down
  // where the real size rounds up, so the result is not smaller than asked.
  while (levels + 1 < resolutions && int64_t{image.x1 - image.x0} >> (levels + 1) >= options.least_width &&
         int64_t{image.y1 - image.y0} >> (levels + 1) >= options.least_height) {
    ++levels;
  }
  return levels;
}

// Averages of palette indices mean nothing.
bool HasPalette(base::ByteSpan data) {
  const std::string_view text = base::AsText(data);
  // Looks only at the boxes ahead of the codestream. A chance match there costs just the reduction
  // and the bands, not the correctness of the image.
  return text.substr(0, text.find(kCodestreamStart)).find("pclr") != std::string_view::npos;
}

// One pass through the data.
class Codestream {
 public:
  // `input_` is declared before `stream_`, which takes its address. ReadHeader comes first, then
  // DropLevels, then decoding; KeepColumns must precede DecodeBand.
  explicit Codestream(base::ByteSpan data) : input_{data}, stream_(OpenStream(input_)) {}
  // A copy would leave the stream pointing at the input of the original.
  Codestream(const Codestream&) = delete;
  Codestream& operator=(const Codestream&) = delete;

  bool ReadHeader(const JpxOptions& options) {
    const bool is_bare = base::AsText(input_.data).starts_with(kCodestreamStart);
    codec_.reset(opj_create_decompress(is_bare ? OPJ_CODEC_J2K : OPJ_CODEC_JP2));
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    // Leaves the palette, component mapping and channel definitions unapplied, so the samples stay
    // indices.
    if (options.keep_indices) parameters.flags |= OPJ_DPARAMETERS_IGNORE_PCLR_CMAP_CDEF_FLAG;
    if (!codec_ || !opj_setup_decoder(codec_.get(), &parameters)) return false;
    // Strict mode stays on: without it OpenJPEG 2.5.0 reads far beyond its buffer on damaged packets.

    opj_image_t* header = nullptr;
    const bool has_header = opj_read_header(stream_.get(), codec_.get(), &header);
    // Takes ownership whether or not reading succeeded. `image()` may be used only after success,
    // as it dereferences the pointer.
    image_.reset(header);
    return has_header;
  }

  const opj_image_t& image() const { return *image_; }
  opj_codec_t* codec() const { return codec_.get(); }

  bool DropLevels(uint32_t levels) {
    // Zeros for all four sides mean the whole image. Without levels to drop, the library's
    // defaults already do this.
    return levels == 0 || (opj_set_decoded_resolution_factor(codec_.get(), levels) &&
                           opj_set_decode_area(codec_.get(), image_.get(), 0, 0, 0, 0));
  }

  // Rows count as in the file. Several bands can be had only of an image that is a single tile.
  bool DecodeBand(uint32_t top, uint32_t bottom) {
    const auto side = [](uint32_t value) { return static_cast<OPJ_INT32>(value); };
    return opj_set_decode_area(codec_.get(), image_.get(), side(left_), side(top), side(right_),
                               side(bottom)) &&
           Decode();
  }
  bool Decode() { return opj_decode(codec_.get(), stream_.get(), image_.get()); }
  // The columns that DecodeBand asks for.
  void KeepColumns() {
    // Saved ahead of the first band because opj_set_decode_area writes the requested area back
    // into the image.
    left_ = image_->x0;
    right_ = image_->x1;
  }

  ImagePtr TakeImage() { return std::move(image_); }

 private:
  MemoryInput input_;
  StreamPtr stream_;
  CodecPtr codec_{nullptr, opj_destroy_codec};
  ImagePtr image_{nullptr, opj_image_destroy};
  uint32_t left_ = 0;
  uint32_t right_ = 0;
};

// CopyRow depends on these conditions: it reads through `data`, scales by `w` and `h`, and shifts
// by `prec`.
bool HasSamples(const opj_image_comp_t& component) {
  return component.data && component.w > 0 && component.h > 0 && component.prec >= 1 && component.prec <= 31;
}

// `out[i * step]` become the component's samples in row `y` of an image of this size.
void CopyRow(const opj_image_comp_t& component, const JpxInfo& info, bool as_indices, int y, uint8_t* out,
             size_t step) {
  // Picks the nearest row when the component is stored smaller. With 50 rows for an image of 100,
  // row 31 reads row 50 * 31 / 100 = 15. The division must come before the multiplication by `w`,
  // which turns the row into an offset.
  const int32_t* samples = component.data + uint64_t{component.h} * y / info.height * component.w;
  const size_t width = info.width;
  // Nothing to scale or convert here, only 32-bit samples to narrow.
  if (component.prec == 8 && !component.sgnd && component.w == width) {
    for (size_t x = 0; x < width; ++x) out[x * step] = samples[x];
    return;
  }
  const int bits = component.prec;
  const int64_t greatest = (int64_t{1} << bits) - 1;
  // Moves signed samples into the unsigned range: at 12 bits, -2048 becomes 0 and 2047 becomes
  // 4095.
  const int64_t bias = component.sgnd ? (greatest + 1) / 2 : 0;
  for (size_t x = 0; x < width; ++x) {
    const int64_t value = std::clamp<int64_t>(samples[x * component.w / width] + bias, 0, greatest);
    // Deep samples lose their low bits, so 4095 at 12 bits becomes 255. Shallow indices move to
    // the high bits, while shallow shades are stretched over the full range: a 4-bit 5 becomes 80
    // as an index and 85 as a shade.
    out[x * step] = bits >= 8    ? value >> (bits - 8)
                    : as_indices ? value << (8 - bits)
                                 : value * 255 / greatest;
  }
}

void YccToRgb(base::MutableByteSpan row, base::ByteSpan offsets) {
  for (size_t at = 0; at < row.size(); at += offsets.size()) {
    uint8_t &first = row[at + offsets[0]], &second = row[at + offsets[1]], &third = row[at + offsets[2]];
    // All three inputs are copied before the first write, since the results replace them in place.
    // The half rounds, because the conversion to bytes cuts off. For 100, 128, 200 the result is
    // 201, 49, 100.
    const float luma = first + 0.5f, blue = second - 128, red = third - 128;
    first = std::clamp(luma + 1.402f * red, 0.0f, 255.0f);
    second = std::clamp(luma - 0.344136f * blue - 0.714136f * red, 0.0f, 255.0f);
    third = std::clamp(luma + 1.772f * blue, 0.0f, 255.0f);
  }
}

// Where the file does not say, only chroma is ever stored at a lower resolution.
bool IsYcc(const opj_image_t& image) {
  return image.color_space == OPJ_CLRSPC_SYCC ||
         (image.color_space != OPJ_CLRSPC_SRGB && image.numcomps == 3 &&
          image.comps[1].dx > image.comps[0].dx);
}

int CountColorComponents(const opj_image_t& image) {
  // Zero means that the file does not name a color space known here. IsYcc may still recognize
  // such an image by its smaller chroma.
  switch (image.color_space) {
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

JpxInfo InfoOf(const opj_image_t& image, uint32_t levels) {
  JpxInfo info;
  info.full_width = image.x1 - image.x0;
  info.full_height = image.y1 - image.y0;
  // The corners are reduced and then subtracted, which can differ from reducing the width. Columns
  // 1 to 4 at one level give 2 - 1 = 1, while a width of 3 would give 2.
  info.width = Reduced(image.x1, levels) - Reduced(image.x0, levels);
  info.height = Reduced(image.y1, levels) - Reduced(image.y0, levels);
  info.components = image.numcomps;
  // Components beyond this number are not color. The limit matters when the color space calls for
  // more components than the image has.
  info.color_components = std::min(CountColorComponents(image), info.components);
  return info;
}

// Must hold before CopyImage, which reads the samples without checking them.
bool IsUsable(const opj_image_t& image) {
  return image.numcomps > 0 && image.x1 <= INT32_MAX && image.y1 <= INT32_MAX &&
         std::ranges::all_of(std::span(image.comps, image.numcomps), HasSamples);
}

// Writes what a decoded image or band holds; `info` is its own.
void CopyImage(const opj_image_t& image, const JpxInfo& info, bool keep_indices,
               base::MutableByteSpan destination, size_t pitch, base::ByteSpan offsets) {
  // Where a pixel has more bytes than the image has components, the others keep what the
  // destination held.
  const size_t count = std::min<size_t>(offsets.size(), info.components);
  for (int y = 0; y < info.height; ++y) {
    const base::MutableByteSpan row = destination.subspan(y * pitch, offsets.size() * info.width);
    for (size_t i = 0; i < count; ++i) {
      CopyRow(image.comps[i], info, keep_indices, y, &row[offsets[i]], offsets.size());
    }
    // Only once all three components of the row are in place, as each result needs several of
    // them.
    if (count >= 3 && IsYcc(image)) YccToRgb(row, offsets);
  }
}

bool FitsInto(const JpxInfo& info, base::ByteSpan destination, size_t pitch, base::ByteSpan offsets) {
  const size_t row_size = offsets.size() * info.width;
  // The size test also rules out empty `offsets`, of which no maximum may be taken, so it stands
  // first. The last row needs no padding: 10 rows of 90 bytes at a pitch of 100 need 990 bytes.
  return row_size > 0 && row_size <= pitch && std::ranges::max(offsets) < offsets.size() &&
         destination.size() >= pitch * (info.height - 1) + row_size;
}

class DecodedImage final : public JpxImage {
 public:
  // `info_` reads `*image_`, as the parameter has been moved from by then. This works because
  // `image_` is declared first.
  DecodedImage(ImagePtr image, uint32_t levels, bool keep_indices)
      : image_(std::move(image)), keep_indices_(keep_indices), info_(InfoOf(*image_, levels)) {}

  const JpxInfo& GetInfo() const override { return info_; }

  bool Decode(base::MutableByteSpan destination, size_t pitch, base::ByteSpan offsets) const override {
    if (!FitsInto(info_, destination, pitch, offsets)) return false;
    CopyImage(*image_, info_, keep_indices_, destination, pitch, offsets);
    return true;
  }

 private:
  ImagePtr image_;
  bool keep_indices_;
  JpxInfo info_;
};

uint64_t SamplesAtOnce(const JpxOptions& options) {
  return options.samples_at_once > 0 ? options.samples_at_once : base::limits::kJpxSamplesAtOnce;
}

// A large scan: the library takes four bytes and more for each sample at work, so it gets a band at a time.
class BandedImage final : public JpxImage {
 public:
  // Keeps the options because each Decode reads the data again from its start.
  BandedImage(base::ByteSpan data, const JpxOptions& options, uint32_t levels)
      : data_(data), options_(options), levels_(levels) {}

  // False if the data cannot be decoded. Reads only the first rows.
  bool Open() {
    Codestream stream(data_);
    if (!Start(stream)) return false;
    const opj_image_t& image = stream.image();
    info_ = InfoOf(image, levels_);
    top_ = image.y0;
    bottom_ = image.y1;
    const uint64_t samples_per_row = uint64_t{image.x1 - image.x0} * image.numcomps;
    // At least one row, and more rows where levels are dropped, since fewer samples come out of
    // each. A budget of 1,000,000 with 30,000 samples per row gives 33 rows, or 132 with two
    // levels dropped.
    band_rows_ = std::max<uint64_t>(SamplesAtOnce(options_) / samples_per_row, 1) << levels_;
    first_band_ = top_;

    opj_codestream_info_v2_t* info = opj_get_cstr_info(stream.codec());
    if (!info) return false;
    is_single_tile_ = info->tw * info->th == 1;
    if (!is_single_tile_) {  // whole rows of tiles, or some would be decoded twice
      // Rounds down to whole rows of tiles, but to one at least: with tiles 128 high, 300 rows
      // become 256 and 100 become 128.
      band_rows_ = std::max(band_rows_ / info->tdy, 1u) * info->tdy;
      first_band_ = info->ty0;
    }
    opj_destroy_cstr_info(&info);
    // Decoding one row shows early whether the data works, and the component counts below come
    // from its result rather than from the header.
    if (!stream.DecodeBand(top_, std::min(bottom_, top_ + 1)) || !IsUsable(stream.image())) return false;
    info_.components = stream.image().numcomps;
    info_.color_components = std::min(CountColorComponents(stream.image()), info_.components);
    return true;
  }

  const JpxInfo& GetInfo() const override { return info_; }

  bool Decode(base::MutableByteSpan destination, size_t pitch, base::ByteSpan offsets) const override {
    if (!FitsInto(info_, destination, pitch, offsets)) return false;
    std::optional<Codestream> stream;
    for (uint32_t top = top_, bottom; top < bottom_; top = bottom) {
      // Bands end at multiples of `band_rows_` counted from `first_band_`, so the first may be
      // shorter. With bands of 256 from 0 and an image from row 100, they are 100 to 256, then 256
      // to 512.
      bottom = std::min(first_band_ + ((top - first_band_) / band_rows_ + 1) * band_rows_, bottom_);
      // A single tile is decoded band after band by one Codestream. With several tiles each band
      // needs a fresh one.
      if ((!stream || !is_single_tile_) && !Start(stream.emplace(data_))) return false;
      if (!stream->DecodeBand(top, bottom) || !IsUsable(stream->image())) return false;

      JpxInfo band = info_;
      const uint32_t first = Reduced(top, levels_);
      // Both borders are reduced the same way, so neighboring bands meet without a gap or a shared
      // row. Rows 100 to 256 at two levels become 25 to 64, which is 39 rows.
      band.height = static_cast<int>(Reduced(bottom, levels_) - first);
      // A thin band can vanish: rows 5 to 8 at three levels both reduce to 1.
      if (band.height == 0) continue;
      // The destination starts at the first row of the image, which need not be row 0 of the grid.
      CopyImage(stream->image(), band, options_.keep_indices,
                destination.subspan((first - Reduced(top_, levels_)) * pitch), pitch, offsets);
    }
    return true;
  }

 private:
  bool Start(Codestream& stream) const {
    if (!stream.ReadHeader(options_) || !stream.DropLevels(levels_)) return false;
    stream.KeepColumns();
    return true;
  }

  base::ByteSpan data_;
  JpxOptions options_;
  uint32_t levels_;
  JpxInfo info_;
  uint32_t top_ = 0;
  uint32_t bottom_ = 0;
  uint32_t first_band_ = 0;  // where the first would start if the image did not begin within it
  uint32_t band_rows_ = 0;
  bool is_single_tile_ = true;
};

uint64_t MostSamples(base::ByteSpan data) {
  // The allowance grows with the data, so a large image must bring a matching number of bytes.
  return base::limits::kMaxJpxSamples + base::limits::kJpxSamplesPerByte * data.size();
}

std::unique_ptr<JpxImage> OpenImage(base::ByteSpan data, const JpxOptions& options) {
  Codestream stream(data);
  if (!stream.ReadHeader(options)) return nullptr;
  const opj_image_t& header = stream.image();
  const bool has_palette = HasPalette(data);
  const uint32_t levels = has_palette ? 0 : CountDroppableLevels(stream.codec(), header, options);
  // Counts the samples after reduction, so a huge scan can still be opened for a small request.
  // This comes before any decoding, which is what takes the memory.
  const auto samples = (base::Checked<uint64_t>(Reduced(header.x1 - header.x0, levels)) *
                        Reduced(header.y1 - header.y0, levels) * header.numcomps)
                           .Value();
  if (!samples || *samples > MostSamples(data)) return nullptr;
  // An image with a palette is decoded in one go, whatever its size.
  if (*samples > SamplesAtOnce(options) && !has_palette) {
    auto image = std::make_unique<BandedImage>(data, options, levels);
    return image->Open() ? std::move(image) : nullptr;
  }
  if (!stream.DropLevels(levels) || !stream.Decode() || !IsUsable(stream.image())) return nullptr;
  return std::make_unique<DecodedImage>(stream.TakeImage(), levels, options.keep_indices);
}

class Jpeg2000Codec final : public IJXQ_HostJpxCodec {
 public:
  std::unique_ptr<JpxImage> Open(base::ByteSpan data, const JpxOptions& options) const override {
    // Must precede OpenImage, since reading the header already makes the library allocate for the
    // tiles.
    if (!HasPlausibleTiles(data)) return nullptr;
    std::unique_ptr<JpxImage> image = OpenImage(data, options);
    // A single tile may have fewer levels than the main header promises.
    if (!image && options.least_width > 0) image = OpenImage(data, {.keep_indices = options.keep_indices});
    return image;
  }
};

constexpr Jpeg2000Codec kJpeg2000;

}  // namespace

constinit const IJXQ_HostJpxCodec& kJpeg2000Codec = kJpeg2000;

}  // namespace host
