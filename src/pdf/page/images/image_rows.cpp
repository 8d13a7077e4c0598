/*
 * Turns one row of packed samples at a time into bitmap bytes. The constructor picks the output
 * format and prepares tables, a palette or a list of keyed colours; Convert then works by lookup.
 * Images whose pixels have few possible values go by one index a pixel, the others by a table for
 * each component and a line conversion in the colour space. The steps share values_, bgr_ and row_
 * as scratch memory.
 */
#include "pdf/page/images/image_rows.h"

#include <algorithm>
#include <cstring>

#include "base/sample_bits.h"
#include "graphics/bitmap/pixel_format.h"

namespace pdf {
namespace {

constexpr int kByteValues = 256;

// Of 16-bit samples only the high byte is looked at.
int SignificantBits(int bits) { return std::min(bits, 8); }
// Repeats the byte so that the ends of the range still meet: 0xFF becomes 0xFFFF, which is full
// scale, and 0x12 becomes 0x1212.
uint32_t SampleOfValue(uint32_t value, int bits) { return bits == 16 ? value * 0x101 : value; }

bool IsGrey(Argb color) { return RedOf(color) == GreenOf(color) && RedOf(color) == BlueOf(color); }

template <class Function>
std::array<uint8_t, kByteValues> Tabulate(Function function) {
  std::array<uint8_t, kByteValues> table;
  // The counter is wider than a byte, as a byte would wrap to 0 after 255 and the loop would not
  // end.
  for (uint32_t value = 0; value < kByteValues; ++value) table[value] = static_cast<uint8_t>(function(value));
  return table;
}

bool IsIdentity(const std::array<uint8_t, kByteValues>& table) { return table == Tabulate(std::identity()); }

template <unsigned kBits>
void UnpackNarrow(base::MutableByteSpan values, const uint8_t* packed) {
  constexpr unsigned kPerByte = 8 / kBits;
  for (size_t i = 0; i < values.size(); ++i) {
    // The first sample is in the highest bits. With two bits, 0x70 is 01 11 00 00: sample 1 is
    // shifted down by 8 - 2 - 2 = 4 to give 7, and the mask leaves 3.
    values[i] = packed[i / kPerByte] >> (8 - kBits - i % kPerByte * kBits) & MaxSample(kBits);
  }
}

}  // namespace

ImageRowConverter::ImageRowConverter(SampleFormat samples, int width, LinePurpose purpose)
    : samples_(std::move(samples)), width_(width), purpose_(purpose) {
  if (samples_.is_stencil()) {
    PrepareStencil();
  } else if (HasFewColors()) {
    PrepareFewColors();
  } else {
    PrepareManyColors();
  }
  // All tables go or none does, since ApplyTables takes their number as the number of bytes in a
  // pixel.
  if (std::ranges::all_of(tables_, IsIdentity)) tables_.clear();
  values_.resize(static_cast<size_t>(width) * samples_.component_count());
  row_.resize(RowPitch(format_, width));
}

// RGB with two bits a sample makes 6 bits and 64 colours; with four bits it makes 12, which is too
// many. Convert asks again later, so samples_ must stay as it was in the constructor.
bool ImageRowConverter::HasFewColors() const {
  if (samples_.bits == 16 && samples_.has_color_key) return false;  // the key needs the low bytes
  return SignificantBits(samples_.bits) * samples_.component_count() <= 8;
}

// In an index the first component has the lowest bits.
std::vector<Argb> ImageRowConverter::ListColors() const {
  const int bits = SignificantBits(samples_.bits);
  std::vector<Argb> colors(size_t{1} << bits * samples_.component_count());
  ComponentScratch components(samples_.components.size());
  // Kept across the loop so that an index without a colour repeats the last one: with three
  // colours in two bits, index 3 shows colour 2.
  Rgb8 color;
  for (uint32_t index = 0; index < colors.size(); ++index) {
    bool keyed_out = samples_.has_color_key;
    for (size_t i = 0; i < components.size(); ++i) {
      const uint32_t sample = SampleOfValue(index >> i * bits & MaxSample(bits), samples_.bits);
      components[i] = samples_.components[i].Decode(sample);
      keyed_out = keyed_out && samples_.components[i].IsInKey(sample);
    }
    // An index above the highest colour stands for that one (ISO 32000-1, 8.6.6.3).
    if (const std::optional<Rgb> known = samples_.space->ComponentsToRGB(components)) color = ToRgb8(*known);
    colors[index] = WithAlpha(color.AsRgbWord(), keyed_out ? 0 : 255);
  }
  return colors;
}

// JPEG and JPEG 2000 give even stencils eight bits.
void ImageRowConverter::PrepareStencil() {
  format_ = samples_.bits == 1 ? DIB_Mask1 : DIB_Mask8;
  // Flipping a whole byte serves both formats: it inverts eight one-bit pixels at once, or turns a
  // level v into 255 - v.
  if (samples_.components[0].minimum != 0) tables_.push_back(Tabulate(std::bit_not()));
}

void ImageRowConverter::PrepareFewColors() {
  std::vector<Argb> colors = ListColors();
  if (samples_.has_color_key) {
    format_ = DIB_Argb32;
    keyed_colors_ = std::move(colors);
  } else if (samples_.bits_per_pixel() == 1) {
    format_ = DIB_Pal1;
    if (colors[0] != kOpaqueBlack || colors[1] != kOpaqueWhite) palette_ = std::move(colors);
  } else {
    format_ = DIB_Pal8;
    const bool all_grey = std::ranges::all_of(colors, IsGrey);
    // Fills up the list before the table below reads all 256 entries. Index 255, which BlankRow
    // writes, thereby shows white if the image has fewer colours.
    colors.resize(kByteValues, kOpaqueWhite);
    if (all_grey) {  // plain grey scales three times as fast as a palette
      tables_.push_back(Tabulate([&](uint32_t index) { return BlueOf(colors[index]); }));
    } else {
      palette_ = std::move(colors);
    }
  }
}

void ImageRowConverter::PrepareManyColors() {
  format_ = samples_.has_color_key ? DIB_Argb32 : DIB_Rgb24;
  bgr_.resize(RowPitch(DIB_Rgb24, width_));
  for (int i = 0; i < samples_.component_count(); ++i) {
    // Takes a byte through Decode and back to the byte that the space expects: in RGB with
    // /Decode[1 0 ...], a red of 0x10 becomes 0xEF.
    tables_.push_back(Tabulate([&](uint32_t value) {
      const float component = samples_.components[i].Decode(SampleOfValue(value, samples_.bits));
      return samples_.space->ComponentToSample(i, component);
    }));
  }
}

base::ByteSpan ImageRowConverter::Convert(base::ByteSpan packed) {
  packed = packed.first(packed_size());
  if (BitsPerPixel(format_) == 1) return ApplyTables(packed);

  const base::ByteSpan values = Unpack(packed);
  if (HasFewColors()) {
    const base::ByteSpan indices = PackIndices(values);
    return samples_.has_color_key ? LookUpKeyedColors(indices) : ApplyTables(indices);
  }
  const base::MutableByteSpan bgr = std::span(bgr_).first(RowBytes(DIB_Rgb24, width_));
  samples_.space->ConvertImageLine(bgr, ApplyTables(values), purpose_);
  // The key is checked against the packed samples, since it applies before Decode and values_ may
  // already hold the mapped bytes.
  return samples_.has_color_key ? AddKeyAlpha(bgr, packed) : bgr;
}

base::ByteSpan ImageRowConverter::BlankRow() {
  std::ranges::fill(row_, 0xFF);
  return row_;
}

// One byte for each sample.
base::ByteSpan ImageRowConverter::Unpack(base::ByteSpan packed) {
  switch (samples_.bits) {
    case 1:
      UnpackNarrow<1>(values_, packed.data());
      break;
    case 2:
      UnpackNarrow<2>(values_, packed.data());
      break;
    case 4:
      UnpackNarrow<4>(values_, packed.data());
      break;
    case 8:
      return packed;
    default:
      for (size_t i = 0; i < values_.size(); ++i) values_[i] = packed[2 * i];
  }
  return values_;
}

// One byte for each pixel.
base::ByteSpan ImageRowConverter::PackIndices(base::ByteSpan samples) {
  const size_t count = samples_.components.size();
  if (count == 1) return samples;
  const base::MutableByteSpan indices = std::span(values_).first(width_);
  // Works in place: with at least two samples a pixel, index x never lands on a sample still to be
  // read. One-bit samples 0, 1, 1 give 0 + 2 + 4 = 6.
  for (size_t x = 0; x < indices.size(); ++x) {
    unsigned index = 0;
    for (size_t i = 0; i < count; ++i) index |= samples[x * count + i] << i * samples_.bits;
    indices[x] = static_cast<uint8_t>(index);
  }
  return indices;
}

// The input may be values_ itself, as each byte is read just before it is replaced. With three
// tables, bytes 0, 3 and 6 go through the first.
base::ByteSpan ImageRowConverter::ApplyTables(base::ByteSpan values) {
  if (tables_.empty()) return values;
  uint8_t* const out = values_.data();
  const size_t stride = tables_.size();
  for (size_t first = 0; first < stride; ++first) {
    const uint8_t* const table = tables_[first].data();
    for (size_t i = first; i < values.size(); i += stride) out[i] = table[values[i]];
  }
  return {out, values.size()};
}

base::ByteSpan ImageRowConverter::LookUpKeyedColors(base::ByteSpan indices) {
  for (size_t x = 0; x < indices.size(); ++x) std::memcpy(&row_[4 * x], &keyed_colors_[indices[x]], 4);
  return row_;
}

base::ByteSpan ImageRowConverter::AddKeyAlpha(base::ByteSpan bgr, base::ByteSpan packed) {
  for (size_t x = 0; x < bgr.size() / 3; ++x) {
    std::memcpy(&row_[4 * x], &bgr[3 * x], 3);
    row_[4 * x + 3] = IsKeyedOut(packed, x) ? 0 : 255;
  }
  return row_;
}

bool ImageRowConverter::IsKeyedOut(base::ByteSpan packed, size_t x) const {
  uint64_t position = x * samples_.bits_per_pixel();
  for (const ComponentRecord& component : samples_.components) {
    // Compares all the bits: of the 16-bit greys 0x1234 and 0x1235, a key from 0 to 4660 takes in
    // only the first, though both show as 0x12.
    if (!component.IsInKey(ReadSampleBits(packed, position, samples_.bits))) return false;
    position += samples_.bits;
  }
  return true;
}

}  // namespace pdf
