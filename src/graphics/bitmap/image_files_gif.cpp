// Decodes GIF files; see image_files.h.

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "base/limits.h"
#include "base/sample_bits.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"

namespace pdf {
namespace {

// Numbers beyond the end are 0.
class GifReader {
 public:
  // The span is only viewed, so the file's bytes must outlive the reader.
  explicit GifReader(base::ByteSpan file) : rest_(file) {}

  // A number that is cut short still uses up what is left: TakeBytes moves on first, and the sizes
  // are compared afterwards. So a failed Take leaves the reader at its end, where IsAtEnd stops
  // the loop of DecodeGif.
  uint32_t Take(size_t size) {
    const base::ByteSpan bytes = TakeBytes(size);
    return bytes.size() == size ? static_cast<uint32_t>(base::LittleEndian(bytes)) : 0;
  }
  base::ByteSpan TakeBytes(size_t size) {
    const base::ByteSpan bytes = rest_.first(std::min(size, rest_.size()));
    rest_ = rest_.subspan(bytes.size());
    return bytes;
  }
  // Data stands in blocks of up to 255 bytes, of which an empty one is the last.
  base::Bytes TakeBlocks() {
    // At the end of the file Take gives 0, which ends the loop just as an empty block does. A last
    // block that is cut short adds the bytes it has.
    base::Bytes data;
    while (const uint32_t size = Take(1)) {
      const base::ByteSpan block = TakeBytes(size);
      data.insert(data.end(), block.begin(), block.end());
    }
    return data;
  }
  std::vector<Argb> TakePalette(uint32_t flags) {
    constexpr uint32_t kHasPalette = 0x80;
    // The low three bits give the size: flags of 0x81 mean 2 << 1 = 4 colours, thus 12 bytes.
    // Without the top bit nothing is read and the result is empty. Colours beyond the end of the
    // file stay 0, which is transparent.
    std::vector<Argb> colors(flags & kHasPalette ? size_t{2} << (flags & 7) : 0);
    for (Argb& color : colors) {
      const base::ByteSpan rgb = TakeBytes(3);
      if (rgb.size() == 3) color = 0xFF000000u | rgb[0] << 16 | rgb[1] << 8 | rgb[2];
    }
    return colors;
  }
  bool IsAtEnd() const { return rest_.empty(); }

 private:
  base::ByteSpan rest_;
};

// LZW with the lowest bits first, unlike that of PDF and TIFF. Ends early where the data is damaged.
std::vector<uint8_t> ExpandGifCodes(base::ByteSpan data, int first_bits, size_t wanted) {
  constexpr int kMaxBits = 12;
  // A string of bytes, kept as a link to the string before its last byte. The first byte is stored
  // too, so that a new entry can be made without walking down the links, and the length tells how
  // many links to follow.
  struct Entry {
    uint16_t before = 0;
    uint8_t last = 0, first = 0;
    uint16_t length = 1;
  };
  std::vector<uint8_t> out;
  // Plain codes must fit in a byte. With 8 bits, 256 clears, 257 ends and 258 is the first free
  // number, so reading starts with codes of 9 bits.
  if (first_bits < 1 || first_bits > 8) return out;
  const uint32_t clear = 1u << first_bits, end = clear + 1;
  std::vector<Entry> entries(1 << kMaxBits);
  for (uint32_t i = 0; i < clear; ++i)
    entries[i] = {.last = static_cast<uint8_t>(i), .first = static_cast<uint8_t>(i)};
  uint32_t count = end + 1;
  int bits = first_bits + 1;
  size_t bit = 0;
  const auto take_code = [&] {
    uint32_t code = 0;
    // A code of 12 bits that starts at bit 7 of a byte reaches bit 19, so three bytes always
    // suffice. In the bytes 00 01 04, nine bits from bit 0 give 0x100, the clear code for 8 first
    // bits.
    for (size_t i = 0; i < 3 && bit / 8 + i < data.size(); ++i) code |= uint32_t{data[bit / 8 + i]} << 8 * i;
    code = code >> bit % 8 & ((1u << bits) - 1);
    bit += bits;
    return code;
  };
  // No code came before. The first code after a clear therefore adds no entry, as there is no
  // string to lengthen.
  int before = -1;
  while (bit + bits <= data.size() * 8 && out.size() < wanted) {
    const uint32_t code = take_code();
    if (code == clear) {
      bits = first_bits + 1;
      count = end + 1;
      before = -1;
      continue;
    }
    // The entry is added before the code is looked up, because the code may be the very number
    // being added. With clear = 4 and count = 6, the codes 1, 6 make entry 6 from string 1 and its
    // own first byte, and the output is 1, 1, 1. Once the table is full nothing is added, but
    // codes still work.
    if (before >= 0 && count < entries.size() && code <= count) {
      const Entry& longer = entries[before];  // by the first byte of what comes now, which may be itself
      entries[count] = {.before = static_cast<uint16_t>(before),
                        .last = code == count ? longer.first : entries[code].first,
                        .first = longer.first,
                        .length = static_cast<uint16_t>(longer.length + 1)};
      ++count;
    }
    // A number that still has no entry means damaged data. What was expanded up to here is kept.
    if (code == end || code >= count) break;
    // The links lead from the last byte to the first, so room is made at once and filled
    // backwards. The iterator is taken after the resize, which may move the bytes.
    out.resize(out.size() + entries[code].length);
    auto place = out.rbegin();
    for (uint32_t i = code, left = entries[code].length; left > 0; i = entries[i].before, --left)
      *place++ = entries[i].last;
    before = static_cast<int>(code);
    // Codes widen as soon as the next free number needs another bit: from 3 to 4 bits when count
    // reaches 8. At 12 bits they stay as wide until a clear code.
    if (count == 1u << bits && bits < kMaxBits) ++bits;
  }
  // The last string may run past the picture. Fewer pixels than wanted are not filled up.
  out.resize(std::min(out.size(), wanted));
  return out;
}

// Interlaced pictures hold every eighth row, then those between them, and so on.
std::vector<int> GifRowOrder(int height, bool is_interlaced) {
  std::vector<int> rows;
  if (!is_interlaced) {
    for (int y = 0; y < height; ++y) rows.push_back(y);
    return rows;
  }
  // For a height of 10 the rows come as 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9.
  for (const auto& [start, step] : {std::pair(0, 8), {4, 8}, {2, 4}, {1, 2}}) {
    for (int y = start; y < height; y += step) rows.push_back(y);
  }
  return rows;
}

}  // namespace

// Gives the first picture in the file and ignores what follows. Extensions before it are skipped,
// apart from the one that names the transparent colour.
std::unique_ptr<CJXQ_DIBitmap> DecodeGif(base::ByteSpan file) {
  GifReader reader(file);
  reader.TakeBytes(6);  // "GIF89a"
  const int screen_width = static_cast<int>(reader.Take(2)), screen_height = static_cast<int>(reader.Take(2));
  const uint32_t screen_flags = reader.Take(1);
  reader.TakeBytes(2);
  std::vector<Argb> colors = reader.TakePalette(screen_flags);
  std::optional<uint32_t> transparent;
  while (!reader.IsAtEnd()) {
    constexpr uint32_t kExtension = 0x21, kPicture = 0x2C, kGraphicControl = 0xF9;
    const uint32_t kind = reader.Take(1);
    if (kind == kExtension) {
      const uint32_t label = reader.Take(1);
      const base::Bytes data = reader.TakeBlocks();
      if (label == kGraphicControl && data.size() >= 4 && (data[0] & 1)) transparent = data[3];
      continue;
    }
    // The end mark lands here too, as no picture came before it.
    if (kind != kPicture) return nullptr;
    const int left = static_cast<int>(reader.Take(2)), top = static_cast<int>(reader.Take(2));
    const int columns = static_cast<int>(reader.Take(2)), rows = static_cast<int>(reader.Take(2));
    const uint32_t flags = reader.Take(1);
    // A palette of the picture's own replaces the common one entirely.
    if (std::vector<Argb> own = reader.TakePalette(flags); !own.empty()) colors = std::move(own);
    const int first_bits = static_cast<int>(reader.Take(1));
    // Some programs leave the size of the whole empty.
    const int width = std::max(screen_width, left + columns), height = std::max(screen_height, top + rows);
    // Checked before memory is taken, as a few bytes can claim sides of up to 131070.
    if (std::max(width, height) > base::limits::kMaxImageSide) return nullptr;
    auto bitmap = CJXQ_DIBitmap::Make(width, height, DIB_Argb32);
    if (!bitmap) return nullptr;
    const std::vector<uint8_t> pixels =
        ExpandGifCodes(reader.TakeBlocks(), first_bits, static_cast<size_t>(columns) * rows);
    if (pixels.empty()) return nullptr;
    constexpr uint32_t kInterlaced = 0x40;
    auto pixel = pixels.begin();
    for (const int row : GifRowOrder(rows, flags & kInterlaced)) {
      // Pixels may run out early in damaged data. The remaining ones stay as Make left them.
      for (int x = left; x < left + columns && pixel != pixels.end(); ++x, ++pixel) {
        // An index outside the palette is left out like the transparent one. While no transparent
        // index is set, the comparison with the empty optional is true for all pixels.
        if (*pixel < colors.size() && *pixel != transparent) bitmap->SetPixel(x, top + row, colors[*pixel]);
      }
    }
    return bitmap;
  }
  return nullptr;
}

}  // namespace pdf
