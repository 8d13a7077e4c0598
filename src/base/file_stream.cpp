#include "base/file_stream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "base/clock_and_ids.h"

namespace {

// The system would read such a path only up to the zero byte, and so name another file.
bool IsUsablePath(const std::string& path) {
  if (path.find('\0') == path.npos) return true;
  errno = EINVAL;
  return false;
}

int OpenFlags(base::OpenMode mode) {
  constexpr int kAlways = O_CLOEXEC | O_NONBLOCK;  // opening a pipe must not wait for a writer
  if (mode == base::OpenMode::Read) return kAlways | O_RDONLY;
  return kAlways | O_RDWR | O_CREAT | (mode == base::OpenMode::Replace ? O_TRUNC : 0);
}

// Calls pread or pwrite until all bytes have gone through.
template <class Span>
bool TransferAll(auto transfer, int descriptor, Span bytes, int64_t offset) {
  while (!bytes.empty()) {
    const ssize_t count = transfer(descriptor, bytes.data(), bytes.size(), offset);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    bytes = bytes.subspan(count);
    offset += count;
  }
  return true;
}

}  // namespace

bool CJXQ_CRTFileStream::Open(const std::string& path, base::OpenMode mode) {
  if (descriptor_ >= 0 || !IsUsablePath(path)) return false;
  descriptor_ = open(path.c_str(), OpenFlags(mode), 0666);
  if (descriptor_ < 0) return false;

  struct stat status {};
  if (fstat(descriptor_, &status) != 0 || !S_ISREG(status.st_mode)) {
    CloseKeepPosition();
    errno = S_ISDIR(status.st_mode) ? EISDIR : ESPIPE;
    return false;
  }
  size_ = status.st_size;
  return true;
}

void CJXQ_CRTFileStream::CloseKeepPosition() {
  if (descriptor_ >= 0) close(descriptor_);
  descriptor_ = -1;
  size_ = 0;
}

bool CJXQ_CRTFileStream::SwitchPath(const std::string& path) {
  CloseKeepPosition();
  return ReopenPath(path);
}

bool CJXQ_CRTFileStream::Flush() { return fdatasync(descriptor_) == 0; }

bool CJXQ_CRTFileStream::Truncate(int64_t size) {
  if (ftruncate(descriptor_, size) != 0) return false;
  size_ = size;
  return true;
}

std::optional<base::FileTimes> CJXQ_CRTFileStream::GetFileTimes() const {
  struct statx status {};
  if (statx(descriptor_, "", AT_EMPTY_PATH, STATX_BTIME | STATX_ATIME | STATX_MTIME, &status) != 0)
    return std::nullopt;
  const bool knows_birth = status.stx_mask & STATX_BTIME;
  return base::FileTimes{.created = (knows_birth ? status.stx_btime : status.stx_mtime).tv_sec,
                         .accessed = status.stx_atime.tv_sec,
                         .written = status.stx_mtime.tv_sec};
}

bool CJXQ_CRTFileStream::ReadSource(base::MutableByteSpan buffer, int64_t offset) const {
  return TransferAll(pread, descriptor_, buffer, offset);
}

bool CJXQ_CRTFileStream::WriteSource(base::ByteSpan bytes, int64_t offset) {
  if (!TransferAll(pwrite, descriptor_, bytes, offset)) return false;
  size_ = std::max(size_, offset + std::ssize(bytes));
  return true;
}

std::shared_ptr<CJXQ_CRTFileStream> CreateFileStreamFromPath(const std::string& path, base::OpenMode mode) {
  auto stream = std::make_shared<CJXQ_CRTFileStream>();
  return stream->Open(path, mode) ? stream : nullptr;
}

std::shared_ptr<IJXQ_FileRead> CreateFileReadFromPath(const std::string& path) {
  return CreateFileStreamFromPath(path, base::OpenMode::Read);
}

std::shared_ptr<IJXQ_FileWrite> CreateFileWriteFromPath(const std::string& path) {
  return CreateFileStreamFromPath(path, base::OpenMode::Replace);
}

bool DeleteFilePath(const std::string& path) { return IsUsablePath(path) && unlink(path.c_str()) == 0; }

bool FileExistsW(const std::string& path) {
  struct stat status {};
  return IsUsablePath(path) && stat(path.c_str(), &status) == 0 && !S_ISDIR(status.st_mode);
}

namespace base {

std::optional<Bytes> ReadWholeFile(const std::string& path, int64_t max_size) {
  CJXQ_CRTFileStream file;
  if (!file.Open(path, OpenMode::Read) || file.GetSize() > max_size) return std::nullopt;
  Bytes bytes(file.GetSize());
  if (!file.ReadBlockAt(bytes, 0)) return std::nullopt;
  return bytes;
}

ReplacingFile::ReplacingFile(std::string path) : path_(std::move(path)) {
  // Renaming would put a plain file in the place of a device such as /dev/null.
  struct stat status {};
  const bool exists = stat(path_.c_str(), &status) == 0;
  if (exists && !S_ISREG(status.st_mode)) {
    errno = S_ISDIR(status.st_mode) ? EISDIR : ESPIPE;
    return;
  }

  const std::string name = path_ + "." + MakeUuidString({.dashes = false}).substr(0, 12) + ".part";
  if (!stream_.Open(name, OpenMode::Replace)) return;
  temporary_path_ = name;
  if (exists) chmod(name.c_str(), status.st_mode & ACCESSPERMS);  // a private file stays private
}

ReplacingFile::~ReplacingFile() {
  if (!temporary_path_.empty()) DeleteFilePath(temporary_path_);
}

bool ReplacingFile::Commit() {
  stream_.CloseKeepPosition();
  if (temporary_path_.empty() || std::rename(temporary_path_.c_str(), path_.c_str()) != 0) return false;
  temporary_path_.clear();
  return true;
}

bool WriteWholeFile(const std::string& path, ByteSpan bytes) {
  ReplacingFile file(path);
  return file.Stream().WriteBlock(bytes) && file.Commit();
}

}  // namespace base
