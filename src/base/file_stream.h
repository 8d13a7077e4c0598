#pragma once

// Files of the operating system. Paths are bytes, as the system takes them.

#include <sys/stat.h>
#include <time.h>

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "base/streams.h"
#include "base/wide_string.h"

namespace base {

// A path as text, and back. Bytes that are no UTF-8 become lone surrogates, U+DC80 to U+DCFF, so that no two
// paths are ever one.
CJXQ_WideString PathToText(std::string_view path);
std::string PathFromText(std::u16string_view text);

enum class OpenMode {
  Read,     // a regular file that exists
  Update,   // made if it is missing
  Replace,  // made or emptied
};

// Seconds since 1970.
struct FileTimes {
  int64_t created = 0, accessed = 0, written = 0;
};

}  // namespace base

// A stream over an open file.
class CJXQ_CRTFileStream final : public IJXQ_FileStream {
 public:
  CJXQ_CRTFileStream() = default;
  CJXQ_CRTFileStream(const CJXQ_CRTFileStream&) = delete;
  CJXQ_CRTFileStream& operator=(const CJXQ_CRTFileStream&) = delete;
  ~CJXQ_CRTFileStream() override { Close(); }

  // Returns false when a file is open already, or with errno telling why this one cannot be.
  bool Open(const std::string& path, base::OpenMode mode);
  // Makes a file in a folder that has no name there, and so is gone with its process. Not every system can.
  bool OpenNameless(const std::string& folder);
  bool GiveName(const std::string& path) const;
  bool IsOpen() const { return descriptor_ >= 0; }

  // Forgets the file wholly: the next one is another.
  void Close();
  bool CloseKeepPosition() override;
  // The file is only read from now on.
  bool ReopenPath(const std::string& path) override;

  bool Flush() override;
  bool Truncate(int64_t size);
  bool IsIntact() const override;
  // Returns whether this path leads to the open file. Programs that save often put a new file in the place of
  // the old.
  bool IsAt(const std::string& path) const;
  // Its owner and permissions become those of another one, as far as this process may decide that.
  void TakeRightsOf(const struct stat& other) const;
  // Returns nothing while no file is open.
  std::optional<base::FileTimes> GetFileTimes() const;

 private:
  int64_t SourceSize() const override { return size_; }
  bool ReadSource(base::MutableByteSpan buffer, int64_t offset) const override;
  bool WriteSource(base::ByteSpan bytes, int64_t offset) override;

  struct Times {
    timespec content, inode;
  };
  // Remembers what was read, to tell whether it still stands there.
  void Note(base::ByteSpan bytes, int64_t offset) const;

  int descriptor_ = -1;
  int64_t size_ = 0;

  mutable std::mutex mutex_;                                      // for what follows
  mutable std::optional<Times> unchanged_since_;                  // of a file that is only read
  mutable std::map<std::pair<int64_t, size_t>, size_t> digests_;  // by offset and length
  mutable bool has_seen_all_ = true;                              // there is a digest of whatever was read
  mutable bool has_changed_ = false;                              // or could not be read
};

// Returns null on failure, with errno telling why.
std::shared_ptr<CJXQ_CRTFileStream> CreateFileStreamFromPath(const std::string& path, base::OpenMode mode);
std::shared_ptr<IJXQ_FileRead> CreateFileReadFromPath(const std::string& path);
std::shared_ptr<IJXQ_FileWrite> CreateFileWriteFromPath(const std::string& path);

bool DeleteFilePath(const std::string& path);
// Returns false for a folder.
bool FileExistsW(const std::string& path);

namespace base {

// Returns nothing when the file cannot be read or has more than `max_size` bytes.
std::optional<Bytes> ReadWholeFile(const std::string& path, int64_t max_size);

// A file that appears whole or not at all: it is written without a name, or under another one beside its
// path, and takes the path's place with Commit. Without Commit nothing is left behind. A link stays, and its
// target is replaced.
class ReplacingFile {
 public:
  explicit ReplacingFile(std::string path);
  ReplacingFile(const ReplacingFile&) = delete;
  ReplacingFile& operator=(const ReplacingFile&) = delete;
  ~ReplacingFile();

  // Returns false if the file could not be made, or the one in its place is write-protected. Just after the
  // constructor errno tells why. Writes fail then.
  bool IsOpen() const { return is_open_; }
  // Flush before Commit what must survive a power cut.
  IJXQ_FileWrite& Stream() { return stream_; }
  bool Commit();

 private:
  std::string path_;
  std::string temporary_path_;
  bool is_open_ = false;
  bool is_named_ = false;  // there is a file under the temporary path
  CJXQ_CRTFileStream stream_;
};

// Writes the file whole or not at all.
bool WriteWholeFile(const std::string& path, ByteSpan bytes);

}  // namespace base
