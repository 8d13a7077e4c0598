/*
 * Decodes fax data row by row, either from run lengths alone or from differences to the row
 * before. Rows are packed bits with 1 for white; they start out white, and just the black runs are
 * painted. FaxRowDecoder works on a copy of the caller's cursor and moves cursor and reference row
 * forward together, once a row is complete. A row cut short can therefore be decoded again from
 * its start when more data is there.
 */
#include "pdf/core/filters/fax.h"

#include <algorithm>
#include <bit>

#include "pdf/core/filters/fax_codes.h"

namespace {

using pdf::BitCursor;

constexpr size_t kEndOfLineZeros = 11;
constexpr int kLongestTerminatingRun = 63;
constexpr int kLongestRun = 1 << 28;  // wider than any row, and sums of a few do not overflow

// The first position from `start` on whose bit has this value, or `limit`.
size_t FaxFindBit(base::ByteSpan bytes, size_t limit, size_t start, bool value) {
  // The flip makes the wanted value a 1, for countl_zero to find. The shift drops the bits before
  // `start`: from 13, byte 1 is loaded and shifted by 5, which leaves 59 bits, and the search goes
  // on at 72. Hits in what lies behind the row are cut to `limit`.
  const uint64_t flip = value ? 0 : ~uint64_t{0};
  while (start < limit) {
    const uint64_t word = (pdf::LoadBigEndian64(bytes, start / 8) ^ flip) << start % 8;
    if (word) return std::min(limit, start + std::countl_zero(word));
    start += 64 - start % 8;
  }
  return limit;
}

// The first change to the other colour after a0; the change after it is b2.
int FaxFindB1(base::ByteSpan reference, int columns, int a0, bool white) {
  // Before the row lies an imaginary white pixel, so a reference row that starts black has its
  // first change at 0. Otherwise a0's colour is sought first and then its end: with pixels 3 and 4
  // black, a0 = 3 in black gives 5.
  const size_t same_color = a0 < 0 && white ? 0 : FaxFindBit(reference, columns, std::max(a0, 0), white);
  return FaxFindBit(reference, columns, same_color, !white);
}

// Paints [start, end) black.
void FaxFillBits(base::MutableByteSpan row, int columns, int start, int end) {
  start = std::max(start, 0);
  end = std::min(end, columns);
  if (start >= end) return;
  const int first = start / 8, last = (end - 1) / 8;
  // Masks of the bits to keep on either side. Painting [3, 6) keeps 0xE0 and 0x03, so `row[0]` is
  // ANDed with 0xE3.
  const uint8_t before = ~(0xFF >> start % 8), after = 0x7F >> (end - 1) % 8;
  if (first == last) {
    row[first] &= before | after;
    return;
  }
  row[first] &= before;
  std::fill(&row[first + 1], &row[last], 0);
  row[last] &= after;
}

// A run with all its make-up codes; -1 at bits that are no code.
int FaxGetRun(BitCursor& bits, bool white) {
  const pdf::FaxCodeTable& table = white ? pdf::kWhiteFaxCodes : pdf::kBlackFaxCodes;
  // Codes above 63 are make-up codes and ask for another: a run of 100 is 64 and then 36. The cap
  // keeps a long series of them from overflowing.
  for (int run = 0;;) {
    const pdf::FaxCode code = table[bits.Peek(pdf::kLongestFaxCode)];
    if (code.length == 0) return -1;
    bits.Skip(code.length);
    run = std::min(run + code.run, kLongestRun);
    if (code.run <= kLongestTerminatingRun) return run;
  }
}

size_t CountZeros(const BitCursor& bits) {
  if (bits.AtEnd()) return 0;
  return FaxFindBit(bits.Bytes(), bits.Bytes().size() * 8, bits.Position(), true) - bits.Position();
}

// What follows an error is lost up to the next end-of-line code.
bool SkipDamagedRow(BitCursor& bits) {
  while (!bits.AtEnd()) {
    const size_t zeros = CountZeros(bits);
    // Stops in front of the code, which the next row's CcittFaxSkipEol takes. True lets the
    // damaged row count as complete; zeros that run to the end of the data are no such code.
    if (zeros >= kEndOfLineZeros) return zeros < bits.BitsLeft();
    bits.Skip(zeros + 1);
  }
  return false;
}

enum class Mode : uint8_t { Vertical, Horizontal, Pass, Extension, EndOfLine };

struct ModeCode {
  Mode mode;
  uint8_t length;
  int8_t offset = 0;  // of a1 from b1
};

// The number of leading zeros tells the modes apart, and the last bit of a vertical code gives the
// side: 011 is one to the right, 010 one to the left.
ModeCode PeekMode(const BitCursor& bits) {
  const uint8_t next = bits.Peek(8);
  const auto sign = [&](int length) { return next >> (8 - length) & 1 ? 1 : -1; };
  switch (std::countl_zero(next)) {
    case 0:
      return {Mode::Vertical, 1};
    case 1:
      return {Mode::Vertical, 3, static_cast<int8_t>(sign(3))};
    case 2:
      return {Mode::Horizontal, 3};
    case 3:
      return {Mode::Pass, 4};
    case 4:
      return {Mode::Vertical, 6, static_cast<int8_t>(2 * sign(6))};
    case 5:
      return {Mode::Vertical, 7, static_cast<int8_t>(3 * sign(7))};
    case 6:
      return {Mode::Extension, 10};
    default:
      return {Mode::EndOfLine, 12};
  }
}

}  // namespace

bool CcittFaxSkipEol(BitCursor& bits) {
  const size_t zeros = CountZeros(bits);
  // False means that nothing but zeros is left, or nothing at all. True does not mean that a code
  // was skipped: fewer than 11 zeros stay, as they may begin a code of the row.
  if (zeros == bits.BitsLeft()) return false;
  if (zeros >= kEndOfLineZeros) bits.Skip(zeros + 1);
  return true;
}

bool CcittFaxDecode1D(BitCursor& bits, base::MutableByteSpan row, int columns) {
  bool white = true;
  // Colours alternate from white, so a row that starts black opens with a white run of 0.
  for (int at = 0; at < columns; white = !white) {
    const int run = FaxGetRun(bits, white);
    if (run < 0) return SkipDamagedRow(bits);
    if (!white) FaxFillBits(row, columns, at, at + run);
    at += run;
  }
  return !bits.IsPastEnd();
}

bool CcittFaxDecode2D(BitCursor& bits, base::MutableByteSpan row, base::ByteSpan reference, int columns) {
  int a0 = -1;
  bool white = true;
  const auto advance = [&](int end, bool in_white) {
    if (!in_white) FaxFillBits(row, columns, a0, end);
    // a0 does not move back, even if an offset to the left points before it; that also makes the
    // loop's progress depend on the bits read, which run out at AtEnd.
    a0 = std::max({a0, end, 0});
  };
  while (a0 < columns) {
    if (bits.AtEnd()) return false;
    const ModeCode code = PeekMode(bits);
    bits.Skip(code.length);
    switch (code.mode) {
      case Mode::Vertical:
        advance(FaxFindB1(reference, columns, a0, white) + code.offset, white);
        white = !white;
        break;
      case Mode::Horizontal:
        // A bad code yields -1, an end before the start, and so counts as an empty run.
        advance(std::max(a0, 0) + FaxGetRun(bits, white), white);
        advance(a0 + FaxGetRun(bits, !white), !white);
        break;
      case Mode::Pass:
        // Moves to b2 and keeps the colour, so the run goes on below it.
        advance(FaxFindBit(reference, columns, FaxFindB1(reference, columns, a0, white), white), white);
        break;
      case Mode::Extension:
        break;
      case Mode::EndOfLine:
        // The rest of the row stays white and the row still counts as complete.
        return !bits.IsPastEnd();
    }
  }
  return !bits.IsPastEnd();
}

namespace pdf {

FaxRowDecoder::FaxRowDecoder(const FaxParameters& parameters)
    : parameters_(parameters), row_((parameters.columns + 7) / 8, 0xFF), reference_(row_), output_(row_) {}

FaxRowDecoder::Result FaxRowDecoder::DecodeRow(BitCursor& bits, size_t least_bits_after) {
  BitCursor next = bits;
  if (!CcittFaxSkipEol(next)) return Result::NoData;

  std::ranges::fill(row_, 0xFF);
  // A negative k means two-dimensional rows throughout. With a positive k a tag bit precedes the
  // row, 1 for one-dimensional; Read must not run otherwise, as it would eat the row's first bit.
  const bool one_dimensional = parameters_.k == 0 || (parameters_.k > 0 && next.Read(1));
  const bool complete = one_dimensional ? CcittFaxDecode1D(next, row_, parameters_.columns)
                                        : CcittFaxDecode2D(next, row_, reference_, parameters_.columns);
  // Inverted in a copy, because `row_` becomes the next reference and has to keep 1 for white. It
  // is set before the check below, so a cut row can be shown too.
  output_ = row_;
  if (parameters_.black_is_1) {
    for (uint8_t& byte : output_) byte = ~byte;
  }
  if (!complete || next.BitsLeft() < least_bits_after) return Result::Cut;

  // Fill before an end-of-line code goes with that code, whose first zeros may lie in this very byte.
  const bool before_end_of_line = parameters_.end_of_line && CountZeros(next) >= kEndOfLineZeros;
  if (parameters_.encoded_byte_align && !before_end_of_line) next.AlignToByte();
  row_.swap(reference_);
  bits = next;
  return Result::Complete;
}

void FaxRowDecoder::SkipEndOfBlock(BitCursor& bits) const {
  // The count has to be tested first: CcittFaxSkipEol also returns true when it skips nothing,
  // which would keep the loop going forever.
  while (CountZeros(bits) >= kEndOfLineZeros && CcittFaxSkipEol(bits)) {
    if (parameters_.k > 0) bits.Skip(1);
  }
}

}  // namespace pdf
