/*
 * Supplies a stream's bytes, either borrowed from a stream in memory or owned after a file read or
 * a decoding. Loading fetches the stored bytes first and then, unless raw data are wanted,
 * replaces them with the decoded ones. A borrowed view takes precedence over owned data, so it has
 * to be cleared when decoded data arrive. Copying raw data works without a reader and goes block
 * by block.
 */
#include "pdf/core/objects/stream_reader.h"

#include <algorithm>
#include <new>

#include "base/limits.h"
#include "base/streams.h"
#include "base/work_limits.h"
#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/objects/object.h"

bool CJXQPDF_StreamReader::LoadAllData(const CJXQPDF_Stream* stream, const pdf::StreamLoadOptions& options) {
  *this = {};
  if (!stream) return false;
  try {
    if (stream->IsMemoryBased()) {
      borrowed_ = stream->data_;
    } else {
      base::Bytes raw(stream->range_.size);
      if (!raw.empty() && !stream->range_.file->ReadBlockAt(raw, stream->range_.offset)) return false;
      owned_ = std::move(raw);
    }
    // Must be set before Decode(), which takes the dictionary from it.
    stream_ = stream;
    if (!options.raw && GetSize() > 0 && stream->GetDict()->KeyExist("Filter")) Decode(options);
    return true;
  } catch (const std::bad_alloc&) {
    *this = {};
    // Running out of memory counts as a failed load and leaves the reader empty.
    return false;
  }
}

void CJXQPDF_StreamReader::Decode(const pdf::StreamLoadOptions& options) {
  constexpr int64_t kWorkPerByte = 2;
  // With the budget spent the reader ends up empty, yet LoadAllData() still returns true.
  if (options.dense && !base::BudgetScope::Spend(0)) {
    *this = {};
    return;
  }
  const size_t most_bytes =
      options.dense ? base::limits::kMaxDenseBytes + GetSize() * base::limits::kDenseBytesPerStoredByte
                    : SIZE_MAX;
  std::optional<pdf::DecodedStream> decoded = DecodeStreamData(
      GetData(), *stream_->GetDict(), options.estimated_size, options.image_only, most_bytes);
  if (!decoded && options.dense) base::BudgetScope::NoteRefusal();
  has_failed_to_decode_ = !decoded;
  if (!decoded) return;
  image_filter_ = std::move(decoded->image_filter);
  image_parameters_ = decoded->image_parameters;
  // Without new data the stored bytes stay in place, with the image filter noted above still to be
  // applied.
  if (!decoded->data) return;
  base::BudgetScope::Charge(std::ssize(*decoded->data) * kWorkPerByte);
  owned_ = std::move(*decoded->data);
  borrowed_ = {};
}

base::Bytes CJXQPDF_StreamReader::DetachData() {
  return borrowed_.empty() ? std::move(owned_) : base::ToBytes(borrowed_);
}

bool CJXQPDF_StreamReader::CopyRawData(const CJXQPDF_Stream& stream, IJXQ_StreamWrite& output) {
  constexpr size_t kBlockSize = 1 << 20;
  if (stream.IsMemoryBased()) return output.WriteBlock(stream.data_);
  const CJXQPDF_Stream::FileRange& range = stream.range_;
  base::Bytes block;
  // 2.5 MiB go out as blocks of 1, 1 and 0.5 MiB, so memory use stays at one block.
  for (size_t done = 0; done < range.size; done += block.size()) {
    block.resize(std::min(kBlockSize, range.size - done));
    if (!range.file->ReadBlockAt(block, range.offset + static_cast<int64_t>(done)) ||
        !output.WriteBlock(block))
      return false;
  }
  return true;
}
