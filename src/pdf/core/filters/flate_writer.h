#pragma once

#include <memory>

#include "base/bytes.h"

struct z_stream_s;

// Compresses data that comes in pieces into one zlib stream.
class CJXQPDF_FlateWriter {
 public:
  CJXQPDF_FlateWriter();
  ~CJXQPDF_FlateWriter();

  bool Init();
  // Both fail before Init and after Finish.
  bool Write(base::ByteSpan data);
  bool Finish();

  base::Bytes TakeOutput();

 private:
  bool Compress(base::ByteSpan data, int flush_mode);
  void Close();

  std::unique_ptr<z_stream_s> stream_;
  base::Bytes output_;
};
