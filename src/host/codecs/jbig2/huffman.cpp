/*
 * Builds prefix codes from nothing but their lengths, and reads numbers with them. A table pairs
 * such a code with a list of ranges: the code yields an index, the range at that index says how
 * many more bits to read, and these are added to or taken from its start. Tables come from the
 * built-in descriptions or from a segment, and both go through the same Description. The code for
 * symbol ids uses a prefix code alone, without ranges.
 */
#include "host/codecs/jbig2/huffman.h"

#include <numeric>

namespace host::jbig2 {
namespace {

constexpr uint8_t kOpenRangeBits = 32;

// The order here fixes the index that each code yields: the lines, then below, above and out of
// band. The constructor of HuffmanTable must push its ranges in the same order.
base::Bytes PrefixLengths(const HuffmanTable::Description& description) {
  base::Bytes lengths;
  for (const HuffmanTable::Line& line : description.lines) lengths.push_back(line.prefix_length);
  lengths.push_back(description.below_prefix_length);
  lengths.push_back(description.above_prefix_length);
  lengths.push_back(description.out_of_band_prefix_length);
  return lengths;
}

// Each entry gives the least value, the lines as prefix length and range bits, then the prefix
// lengths for below, above and out of band, which are 0 when left out. The first entry covers 0 to
// 15 with code 0, 16 to 271 with 10, 272 to 65807 with 110, and all from 65808 up with 111.
std::vector<HuffmanTable> MakeStandardTables() {
  // clang-format off
  const HuffmanTable::Description descriptions[] = {
      {0, {{1, 4}, {2, 8}, {3, 16}}, 0, 3},
      {0, {{1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 0, 6, 6},
      {-256, {{8, 8}, {1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 8, 7, 6},
      {1, {{1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 0, 5},
      {-255, {{7, 8}, {1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 7, 6},
      {-2048, {{5, 10}, {4, 9}, {4, 8}, {4, 7}, {5, 6}, {5, 5}, {4, 5}, {2, 7}, {3, 7}, {3, 8}, {4, 9},
               {4, 10}}, 6, 6},
      {-1024, {{4, 9}, {3, 8}, {4, 7}, {5, 6}, {5, 5}, {4, 5}, {4, 5}, {5, 5}, {5, 6}, {4, 7}, {3, 8},
               {3, 9}, {3, 10}}, 5, 5},
      {-15, {{8, 3}, {9, 1}, {8, 1}, {9, 0}, {7, 0}, {4, 0}, {2, 1}, {5, 0}, {6, 0}, {3, 4}, {6, 1},
             {4, 4}, {4, 5}, {5, 6}, {5, 7}, {6, 7}, {7, 8}, {6, 10}}, 9, 9, 2},
      {-31, {{8, 4}, {9, 2}, {8, 2}, {9, 1}, {7, 1}, {4, 1}, {3, 1}, {3, 1}, {5, 1}, {6, 1}, {3, 5},
             {6, 2}, {4, 5}, {4, 6}, {5, 7}, {5, 8}, {6, 8}, {7, 9}, {6, 11}}, 9, 9, 2},
      {-21, {{7, 4}, {8, 0}, {7, 0}, {5, 0}, {2, 2}, {5, 0}, {6, 0}, {7, 0}, {8, 0}, {2, 6}, {5, 5},
             {6, 5}, {6, 6}, {6, 7}, {6, 8}, {6, 9}, {6, 10}, {7, 11}}, 8, 8, 2},
      {1, {{1, 0}, {2, 1}, {4, 0}, {4, 1}, {5, 1}, {5, 2}, {6, 2}, {7, 2}, {7, 3}, {7, 4}, {7, 5}, {7, 6}}, 0, 7},
      {1, {{1, 0}, {2, 0}, {3, 1}, {5, 0}, {5, 1}, {6, 1}, {7, 0}, {7, 1}, {7, 2}, {7, 3}, {7, 4}, {8, 5}}, 0, 8},
      {1, {{1, 0}, {3, 0}, {4, 0}, {5, 0}, {4, 1}, {3, 3}, {6, 1}, {6, 2}, {6, 3}, {6, 4}, {6, 5}, {7, 6}}, 0, 7},
      {-2, {{3, 0}, {3, 0}, {1, 0}, {3, 0}, {3, 0}}},
      {-24, {{7, 4}, {6, 2}, {5, 1}, {4, 0}, {3, 0}, {1, 0}, {3, 0}, {4, 0}, {5, 1}, {6, 2}, {7, 4}}, 7, 7},
  };
  // clang-format on
  return std::vector<HuffmanTable>(std::begin(descriptions), std::end(descriptions));
}

}  // namespace

PrefixCode::PrefixCode(base::ByteSpan lengths) {
  for (const uint8_t length : lengths) {
    Require(length <= kLongestCode);
    // Zeros must stay uncounted: a count at length 0 would shift the places of all codes.
    if (length > 0) ++count_of_length_[length];
  }
  std::array<uint32_t, kLongestCode + 1> next_place;
  // The codes are stored by length, and by number within a length; next_place holds how many codes
  // are shorter. Lengths {2, 1, 2} give numbers_by_code_ = {1, 0, 2}, for the codes 0, 10 and 11.
  std::exclusive_scan(count_of_length_.begin(), count_of_length_.end(), next_place.begin(), 0u);
  numbers_by_code_.resize(next_place.back() + count_of_length_.back());
  for (uint32_t number = 0; number < lengths.size(); ++number) {
    if (lengths[number] > 0) numbers_by_code_[next_place[lengths[number]]++] = number;
  }
}

uint32_t PrefixCode::Read(pdf::BitCursor& bits) const {
  Require(!bits.IsPastEnd());
  const uint32_t next_bits = bits.Peek(kLongestCode);
  uint64_t first_code = 0;  // of the present length
  size_t first_place = 0;
  for (size_t length = 1; length <= kLongestCode; ++length) {
    // A prefix that found no match is at least first_code plus the count, so its extension never
    // falls below the next first_code and the subtraction can't wrap. For lengths {2, 1, 2} and
    // bits 11, length 1 has rank 1 of 1 and fails; length 2 has rank 3 - 2 = 1 and yields number
    // 2.
    const uint64_t rank = (next_bits >> (kLongestCode - length)) - first_code;
    if (rank < count_of_length_[length]) {
      bits.Skip(length);
      return numbers_by_code_[first_place + rank];
    }
    first_code = (first_code + count_of_length_[length]) * 2;
    first_place += count_of_length_[length];
  }
  // The lengths may leave some bit patterns without a code, or give no codes at all.
  throw BadData();
}

HuffmanTable::HuffmanTable(const Description& description) : code_(PrefixLengths(description)) {
  int64_t start = description.least;
  for (const Line& line : description.lines) {
    // A line with prefix length 0 can't be chosen, but still takes its index and its share of the
    // values.
    ranges_.push_back({start, 1, line.range_bits});
    start += int64_t{1} << line.range_bits;
  }
  // This range counts downwards: an offset of 5 means least - 6.
  ranges_.push_back({description.least - 1, -1, kOpenRangeBits});
  ranges_.push_back({description.least_above.value_or(start), 1, kOpenRangeBits});
}

const HuffmanTable& HuffmanTable::Standard(int number) {
  // Built at the first call and shared from then on. The number counts from 1 and isn't checked.
  static const std::vector<HuffmanTable> tables = MakeStandardTables();
  return tables[number - 1];
}

HuffmanTable HuffmanTable::FromSegment(ByteReader segment, Budget& budget) {
  Flags flags(segment.Unsigned(1));
  const bool has_out_of_band = flags.TakeBit();
  const unsigned prefix_field = flags.Take(3) + 1;
  const unsigned range_field = flags.Take(3) + 1;
  // Braced initializers run in order, so the least value is read before least_above.
  Description description{.least = segment.Signed32(), .lines = {}, .least_above = segment.Signed32()};

  pdf::BitCursor bits(segment.Rest());
  // The number of lines isn't stored; they go on until their ranges reach least_above. From 0 to
  // 10, two lines of 3 bits cover 0 to 15 and end the loop, while the range above still starts at
  // 10.
  for (int64_t start = description.least; start < *description.least_above;) {
    const Line line{static_cast<uint8_t>(bits.Read(prefix_field)),
                    static_cast<uint8_t>(bits.Read(range_field))};
    // The field can hold up to 255, far more than the shift below or a Range can take.
    Require(!bits.IsPastEnd() && line.range_bits <= kOpenRangeBits);
    budget.SpendMemory(2 * sizeof(Range));
    description.lines.push_back(line);
    start += int64_t{1} << line.range_bits;
  }
  description.below_prefix_length = bits.Read(prefix_field);
  description.above_prefix_length = bits.Read(prefix_field);
  if (has_out_of_band) description.out_of_band_prefix_length = bits.Read(prefix_field);
  return HuffmanTable(description);
}

std::optional<int64_t> HuffmanTable::Read(pdf::BitCursor& bits) const {
  const uint32_t index = code_.Read(bits);
  // Out of band has a prefix but no range, so its index is one past the last.
  if (index == ranges_.size()) return std::nullopt;
  const Range& range = ranges_[index];
  // The offset is widened before the sign is applied, so that all 32 bits of an open range fit in
  // either direction.
  return range.start + range.direction * int64_t{bits.Read(range.bits)};
}

// The lengths of the codes are Huffman-coded themselves, with three codes for repetitions (7.4.3.1.7).
PrefixCode ReadSymbolIdCode(pdf::BitCursor& bits, size_t symbol_count) {
  constexpr uint32_t kRepeatLast = 32, kFewZeros = 33, kManyZeros = 34;
  std::array<uint8_t, kManyZeros + 1> run_code_lengths;
  for (uint8_t& length : run_code_lengths) length = bits.Read(4);
  const PrefixCode run_code(run_code_lengths);

  base::Bytes lengths;
  while (lengths.size() < symbol_count) {
    const uint32_t code = run_code.Read(bits);
    if (code < kRepeatLast) {
      lengths.push_back(code);
    } else if (code == kRepeatLast) {
      Require(!lengths.empty());
      // Repeats 3 to 6 times. The length is copied first, so that it doesn't refer into the vector
      // that grows.
      lengths.insert(lengths.end(), 3 + bits.Read(2), uint8_t{lengths.back()});
    } else {
      lengths.resize(lengths.size() + (code == kFewZeros ? 3 + bits.Read(3) : 11 + bits.Read(7)));
    }
  }
  bits.AlignToByte();
  // The last run may overshoot the symbol count, and the surplus is dropped.
  return PrefixCode(std::span(lengths).first(symbol_count));
}

}  // namespace host::jbig2
