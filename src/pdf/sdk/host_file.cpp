#include "pdf/sdk/host_file.h"

#include <algorithm>

CPDFSDK_FileStream::~CPDFSDK_FileStream() {
  if (file_.release) file_.release();
}

bool CPDFSDK_FileStream::Flush() { return !file_.flush || file_.flush(); }

int64_t CPDFSDK_FileStream::SourceSize() const {
  return file_.get_size ? std::max<int64_t>(file_.get_size(), 0) : 0;
}

bool CPDFSDK_FileStream::ReadSource(base::MutableByteSpan buffer, int64_t offset) const {
  return file_.read_block && file_.read_block(buffer, offset);
}

bool CPDFSDK_FileStream::WriteSource(base::ByteSpan bytes, int64_t offset) {
  return file_.write_block && file_.write_block(bytes, offset);
}
