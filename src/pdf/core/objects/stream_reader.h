#pragma once

// The data of a stream, decoded or raw. It may borrow them from the stream, which must then stay unchanged.
//
//   const CJXQPDF_StreamReader reader(dictionary.GetStreamFor("ToUnicode"));
//   Parse(reader.GetText());

#include <string>
#include <string_view>

#include "base/bytes.h"
#include "pdf/core/objects/fwd.h"

class IJXQ_StreamWrite;

namespace pdf {

struct StreamLoadOptions {
  bool raw = false;           // leave all filters undone
  size_t estimated_size = 0;  // of the decoded data, if known
  bool image_only = false;    // leave the last filter to an image decoder, even a general one like Flate
  // This is set for a font, a table or a function, which holds more than a few values over and over: what was
  // compressed beyond reason is no data, and nothing is once the thread's budget is spent.
  bool dense = false;
};

}  // namespace pdf

class CJXQPDF_StreamReader {
 public:
  CJXQPDF_StreamReader() = default;
  explicit CJXQPDF_StreamReader(const CJXQPDF_Stream* stream, const pdf::StreamLoadOptions& options = {}) {
    LoadAllData(stream, options);
  }

  // A null stream gives no data. Data that cannot be decoded are given as they are stored, but nothing is
  // once the thread's budget is spent. False if the stream is null or its file cannot be read.
  bool LoadAllData(const CJXQPDF_Stream* stream, const pdf::StreamLoadOptions& options = {});

  base::ByteSpan GetData() const { return borrowed_.empty() ? base::ByteSpan(owned_) : borrowed_; }
  std::string_view GetText() const { return base::AsText(GetData()); }
  size_t GetSize() const { return GetData().size(); }
  base::Bytes DetachData();

  // Copies the stored data to `output`, however large they are. False if they cannot be read or written.
  static bool CopyRawData(const CJXQPDF_Stream& stream, IJXQ_StreamWrite& output);

  const CJXQPDF_Stream* GetStream() const { return stream_; }
  // Returns whether the data are still as they are stored, since a limit or senseless parameters forbid
  // decoding.
  bool HasFailedToDecode() const { return has_failed_to_decode_; }
  // The image filter that the data still need, or empty; and its parameters, or null.
  const std::string& GetImageFilter() const { return image_filter_; }
  const CJXQPDF_Dictionary* GetImageParameters() const { return image_parameters_; }

 private:
  void Decode(const pdf::StreamLoadOptions& options);

  const CJXQPDF_Stream* stream_ = nullptr;
  base::ByteSpan borrowed_;
  base::Bytes owned_;
  bool has_failed_to_decode_ = false;
  std::string image_filter_;
  const CJXQPDF_Dictionary* image_parameters_ = nullptr;
};
