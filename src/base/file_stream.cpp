/*
 * Wraps POSIX descriptors of regular files as streams, turns path bytes into UTF-16 text and back,
 * and swaps whole files into place. Reads and writes carry their own offset through TransferAll.
 * For a file opened only for reading, Note keeps digests of what was read, and IsIntact compares
 * them with the disk when size and times do not settle the matter; mutex_ guards that record.
 * CloseKeepPosition leaves the record for ReopenPath, while Close drops it. A ReplacingFile is
 * written through Stream and then committed, or discarded by its destructor.
 */
#include "base/file_stream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <functional>

#include "base/clock_and_ids.h"
#include "base/utf8.h"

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
    // Zero means that the file ended before the span was full, and asking again would loop for
    // good. A read of 100 bytes that yields 60 goes on with 40 at offset + 60.
    if (count <= 0) return false;
    bytes = bytes.subspan(count);
    offset += count;
  }
  return true;
}

bool IsSameTime(const timespec& a, const timespec& b) {
  return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
}

size_t DigestOf(base::ByteSpan bytes) { return std::hash<std::string_view>()(base::AsText(bytes)); }

}  // namespace

bool CJXQ_CRTFileStream::Open(const std::string& path, base::OpenMode mode) {
  if (descriptor_ >= 0 || !IsUsablePath(path)) return false;
  descriptor_ = open(path.c_str(), OpenFlags(mode), 0666);
  if (descriptor_ < 0) return false;

  struct stat status {};
  // The non-blocking open lets a pipe or device get this far. It is turned away here, since pread
  // and pwrite need a file with offsets.
  if (fstat(descriptor_, &status) != 0 || !S_ISREG(status.st_mode)) {
    // Closes before errno is set, because close may set it too. The digests stay for another
    // ReopenPath.
    CloseKeepPosition();
    errno = S_ISDIR(status.st_mode) ? EISDIR : ESPIPE;
    return false;
  }
  size_ = status.st_size;
  // Only this mode starts a record. On a fresh stream opened otherwise the optional stays empty,
  // so Note records nothing and IsIntact answers true unless a read has failed.
  if (mode == base::OpenMode::Read) unchanged_since_ = {status.st_mtim, status.st_ctim};
  return true;
}

bool CJXQ_CRTFileStream::OpenNameless(const std::string& folder) {
  // GiveName links the file through this folder of /proc, so without it the content could not get
  // a path.
  if (descriptor_ >= 0 || !IsUsablePath(folder) || access("/proc/self/fd", X_OK) != 0) return false;
  descriptor_ = open(folder.c_str(), O_TMPFILE | O_CLOEXEC | O_RDWR, 0666);
  return descriptor_ >= 0;
}

bool CJXQ_CRTFileStream::GiveName(const std::string& path) const {
  const std::string here = "/proc/self/fd/" + std::to_string(descriptor_);
  // The entry in /proc is a link to the open file, and following it gives that file a name. linkat
  // does not replace an existing path, which Commit relies on.
  return linkat(AT_FDCWD, here.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

void CJXQ_CRTFileStream::TakeRightsOf(const struct stat& other) const {
  [[maybe_unused]] const int is_refused = fchown(descriptor_, other.st_uid, other.st_gid);
  fchmod(descriptor_, other.st_mode & ACCESSPERMS);  // after fchown, which clears some of them
}

void CJXQ_CRTFileStream::Close() {
  if (descriptor_ >= 0) close(descriptor_);
  descriptor_ = -1;
  size_ = 0;
  unchanged_since_.reset();
  digests_.clear();
  has_seen_all_ = true;
  has_changed_ = false;
}

// Unlike Close, keeps size, times and digests, so that ReopenPath can hold the file it finds
// against them. Returns false if nothing was open.
bool CJXQ_CRTFileStream::CloseKeepPosition() {
  if (descriptor_ < 0) return false;
  close(descriptor_);
  descriptor_ = -1;
  return true;
}

// What was read of the file before still has to stand there.
bool CJXQ_CRTFileStream::ReopenPath(const std::string& path) {
  // Copied first, because Open overwrites both with those of the file it finds.
  const std::optional<Times> unchanged_since = unchanged_since_;
  const int64_t size = size_;
  if (!Open(path, base::OpenMode::Read)) return false;
  const std::lock_guard lock(mutex_);
  // Another file may have the same times, so that only its content tells.
  if (unchanged_since) unchanged_since_ = {unchanged_since->content, {}};
  if (size_ != size) has_changed_ = true;
  return true;
}

bool CJXQ_CRTFileStream::Flush() { return fdatasync(descriptor_) == 0; }

bool CJXQ_CRTFileStream::Truncate(int64_t size) {
  if (ftruncate(descriptor_, size) != 0) return false;
  size_ = size;
  return true;
}

// A place read again is compared with its first digest, even when the map is full. Reads of 100
// and of 200 bytes at offset 0 are two entries.
void CJXQ_CRTFileStream::Note(base::ByteSpan bytes, int64_t offset) const {
  constexpr size_t kMaxDigests = 200'000;
  const std::lock_guard lock(mutex_);
  if (!unchanged_since_) return;
  const std::pair place(offset, bytes.size());
  const auto known = digests_.find(place);
  if (known == digests_.end() && digests_.size() >= kMaxDigests) {
    // From here on the digests do not cover all that was read, so IsIntact goes by the
    // modification time instead.
    has_seen_all_ = false;
  } else if (digests_.try_emplace(place, DigestOf(bytes)).first->second != DigestOf(bytes)) {
    has_changed_ = true;
  }
}

// Times alone would not do: backups and whoever touches the file change them, and a copy may bring the old
// time.
bool CJXQ_CRTFileStream::IsIntact() const {
  const std::lock_guard lock(mutex_);
  if (has_changed_) return false;
  if (!unchanged_since_) return true;
  struct stat status {};
  if (fstat(descriptor_, &status) != 0 || status.st_size != size_) return false;
  const bool is_written = !IsSameTime(status.st_mtim, unchanged_since_->content);
  // Equal times spare the reading. ReopenPath leaves a zero inode time, which an ordinary file
  // will not match, so that the digests get compared after it.
  if (!is_written && IsSameTime(status.st_ctim, unchanged_since_->inode)) return true;
  if (!has_seen_all_) return !is_written;

  base::Bytes bytes;
  for (const auto& [place, digest] : digests_) {
    bytes.resize(place.second);
    if (!TransferAll(pread, descriptor_, base::MutableByteSpan(bytes), place.first)) return false;
    if (DigestOf(bytes) != digest) return false;
  }
  // The content has proved equal, so the new times become the reference and the next call need not
  // read it again.
  unchanged_since_ = {status.st_mtim, status.st_ctim};
  return true;
}

bool CJXQ_CRTFileStream::IsAt(const std::string& path) const {
  struct stat here {
  }, there{};
  return fstat(descriptor_, &here) == 0 && stat(path.c_str(), &there) == 0 && here.st_dev == there.st_dev &&
         here.st_ino == there.st_ino;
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
  if (TransferAll(pread, descriptor_, buffer, offset)) {
    Note(buffer, offset);
    return true;
  }
  const std::lock_guard lock(mutex_);
  has_changed_ = true;
  return false;
}

bool CJXQ_CRTFileStream::WriteSource(base::ByteSpan bytes, int64_t offset) {
  if (!TransferAll(pwrite, descriptor_, bytes, offset)) return false;
  // Writing inside the file leaves the size alone: with 100 bytes, 20 written at 50 keep it, and
  // 20 written at 90 make it 110.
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
namespace {

constexpr char16_t kFirstStrayByte = 0xDC00;

// The length of the well-formed UTF-8 sequence that the text starts with; 0 if there is none.
size_t Utf8SequenceLength(std::string_view text) {
  // The leading one bits of the first byte give the length: 0x41 has none and stands alone, 0xC3
  // has two, 0xE2 three. A stray 0x80 has one and is left for IsValidUtf8 to refuse. The text must
  // not be empty.
  const int leading_ones = std::countl_one(static_cast<uint8_t>(text[0]));
  const size_t length = std::max(leading_ones, 1);
  return length <= text.size() && IsValidUtf8(text.substr(0, length)) ? length : 0;
}

// Where the last of a chain of links leads, even if nothing is there yet.
std::string FollowLinks(std::string path) {
  constexpr int kMaxLinks = 40;  // as the system allows
  std::error_code error;
  for (int i = 0; i < kMaxLinks; ++i) {
    const std::filesystem::path target = std::filesystem::read_symlink(path, error);
    if (error) break;
    // A relative target counts from the link's folder: /a/b leading to c gives /a/c. An absolute
    // one replaces the folder altogether.
    path = std::filesystem::path(path).parent_path() / target;
  }
  return path;
}

}  // namespace

CJXQ_WideString PathToText(std::string_view path) {
  CJXQ_WideString text;
  while (!path.empty()) {
    const size_t length = Utf8SequenceLength(path);
    if (length > 0) {
      text += CJXQ_WideString::FromUTF8(path.substr(0, length));
    } else {
      // The byte 0xE9 becomes U+DCE9, which PathFromText turns back into 0xE9.
      text += static_cast<char16_t>(kFirstStrayByte + static_cast<uint8_t>(path[0]));
    }
    path.remove_prefix(std::max<size_t>(length, 1));
  }
  return text;
}

std::string PathFromText(std::u16string_view text) {
  std::string path;
  for (size_t i = 0; i < text.size();) {
    const char32_t code_point = NextCodePoint(text, i);
    // U+DC00 to U+DC7F are left out, as PathToText makes none of them: bytes below 0x80 are UTF-8
    // by themselves.
    if (code_point >= kFirstStrayByte + 0x80 && code_point <= kFirstStrayByte + 0xFF) {
      path += static_cast<char>(code_point - kFirstStrayByte);
    } else {
      AppendUtf8CodePoint(path, code_point);
    }
  }
  return path;
}

std::optional<Bytes> ReadWholeFile(const std::string& path, int64_t max_size) {
  CJXQ_CRTFileStream file;
  if (!file.Open(path, OpenMode::Read) || file.GetSize() > max_size) return std::nullopt;
  Bytes bytes(file.GetSize());
  if (!file.ReadBlockAt(bytes, 0)) return std::nullopt;
  return bytes;
}

ReplacingFile::ReplacingFile(std::string path) : path_(FollowLinks(std::move(path))) {
  // Renaming would put a plain file in the place of a device such as /dev/null.
  struct stat status {};
  const bool exists = stat(path_.c_str(), &status) == 0;
  if (!exists && errno == ELOOP) return;  // links that lead to themselves
  if (exists && !S_ISREG(status.st_mode)) {
    errno = S_ISDIR(status.st_mode) ? EISDIR : ESPIPE;
    return;
  }

  // Renaming asks only the folder for permission.
  if (exists && access(path_.c_str(), W_OK) != 0) return;

  // The path's own name may be as long as the system allows.
  const std::filesystem::path folder = std::filesystem::path(path_).parent_path();
  // The name lies in the folder of the path itself, because rename cannot move a file to another
  // file system.
  const std::string name = folder / (MakeUuidString({.dashes = false}).substr(0, 12) + ".part");
  is_named_ =
      !stream_.OpenNameless(folder.empty() ? "." : folder.string()) && stream_.Open(name, OpenMode::Replace);
  is_open_ = is_named_ || stream_.IsOpen();
  temporary_path_ = name;
  if (is_open_ && exists) stream_.TakeRightsOf(status);  // a private file stays private, and its owner's
}

ReplacingFile::~ReplacingFile() {
  if (is_named_) DeleteFilePath(temporary_path_);
}

bool ReplacingFile::Commit() {
  if (!is_open_) return false;
  // Where no file is yet, one can take its place without another name.
  if (!is_named_ && stream_.GiveName(path_)) {
    stream_.Close();
    is_open_ = false;
    return true;
  }
  // If the path is taken, GiveName has failed above. The nameless file then gets the temporary
  // name, and rename puts it over the old file in one step.
  is_named_ = is_named_ || stream_.GiveName(temporary_path_);
  stream_.Close();
  // After a failed rename is_named_ stays true, so the destructor removes the temporary file.
  if (!is_named_ || std::rename(temporary_path_.c_str(), path_.c_str()) != 0) return false;
  is_open_ = is_named_ = false;
  return true;
}

bool WriteWholeFile(const std::string& path, ByteSpan bytes) {
  ReplacingFile file(path);
  // A failed write skips Commit; the destructor then drops the partial file, and the old one
  // stays.
  return file.Stream().WriteBlock(bytes) && file.Commit();
}

}  // namespace base
