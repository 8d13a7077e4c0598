/*
 * Turns row-by-row decoding into access by row number: asking for a later row decodes up to it,
 * and asking for one before the held row starts over through Rewind. Once NextRow yields nothing,
 * later rows are empty too. SkipToScanline only moves ahead, so the row itself still has to be
 * fetched with GetScanline.
 */
#include "host/codecs/row_decoder.h"

#include "base/limits.h"
#include "base/pause.h"
#include "pdf/core/filters/decode_stream.h"

namespace host {

bool RowDecoder::IsUsable(const SampleLayout& layout) {
  return layout.height > 0 && CheckDimensions(layout.components, layout.bits, layout.width) &&
         layout.RowSize() > 0 && layout.RowSize() <= base::limits::kMaxCodecRowBytes;
}

base::ByteSpan RowDecoder::GetScanline(int line) {
  if (line < 0 || line >= layout_.height) return {};
  if (next_line_ == kNotStarted || line < next_line_ - 1) {
    exhausted_ = !Rewind();
    next_line_ = 0;
    rows_in_data_ = exhausted_ ? 0 : std::numeric_limits<int>::max();
  }
  while (next_line_ <= line) {
    if (exhausted_) return {};
    row_ = NextRow();
    exhausted_ = row_.empty();
    if (exhausted_) NoteEndOfData();
    ++next_line_;
  }
  return row_;
}

bool RowDecoder::SkipToScanline(int line, IJXQ_Pause* pause) {
  if (line == next_line_ - 1) return false;
  const int first = next_line_ == kNotStarted || line < next_line_ ? 0 : next_line_;
  // True means paused with work left; the next call goes on from next_line_, not from row 0.
  for (int skipped = first; skipped < line; ++skipped) {
    if (GetScanline(skipped).empty()) return false;
    if (skipped + 1 < line && base::ShouldPause(pause)) return true;
  }
  return false;
}

}  // namespace host
