#pragma once

#include <algorithm>
#include <limits>

#include "services/host_codecs.h"

namespace host {

// Makes a decoder that can only deliver its next row answer for any row.
class RowDecoder : public IJXQ_HostScanlineDecoder {
 public:
  static bool IsUsable(const SampleLayout& layout);

  base::ByteSpan GetScanline(int line) final;
  int CountRowsInData() const final { return std::min(rows_in_data_, layout_.height); }
  bool SkipToScanline(int line, IJXQ_Pause* pause) final;

 protected:
  // This is called before the first row, and again whenever an earlier row is wanted.
  virtual bool Rewind() = 0;
  // Returns an empty span if there is none.
  virtual base::ByteSpan NextRow() = 0;

  // Says that the data ends before the row that comes next.
  void NoteEndOfData() { rows_in_data_ = std::min(rows_in_data_, next_line_); }

  void ForgetPosition() { next_line_ = kNotStarted; }

 private:
  static constexpr int kNotStarted = -1;

  int next_line_ = kNotStarted;
  bool exhausted_ = false;
  int rows_in_data_ = std::numeric_limits<int>::max();
  base::ByteSpan row_;  // the one before `next_line_`
};

}  // namespace host
