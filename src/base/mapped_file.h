#pragma once

#include <memory>
#include <string>

#include "base/bytes.h"

namespace base {

// A file's bytes, paged in as they are read. For installed files only: one that shrinks while it is
// mapped ends the process.
class MappedFile {
 public:
  // Returns null if the file is missing, empty or not a regular file.
  static std::shared_ptr<const MappedFile> Open(const std::string& path);

  explicit MappedFile(ByteSpan mapping) : bytes_(mapping) {}
  MappedFile(const MappedFile&) = delete;
  MappedFile& operator=(const MappedFile&) = delete;
  ~MappedFile();

  ByteSpan bytes() const { return bytes_; }

 private:
  ByteSpan bytes_;
};

}  // namespace base
