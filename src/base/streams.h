#pragma once

// What the parser reads from and the writers write to. Streams are held by std::shared_ptr.

#include <cstdint>
#include <optional>
#include <string>

#include "base/bytes.h"

class IJXQ_StreamRead {
 public:
  virtual ~IJXQ_StreamRead() = default;

  virtual bool IsEOF() const = 0;
  virtual int64_t GetPosition() const = 0;

  // Reads on from the position; returns how many bytes there were.
  virtual size_t ReadBlock(base::MutableByteSpan buffer) = 0;
};

// Bytes that can be read at any offset. A source supplies its size and one way of reading; the
// position and the window are kept here.
class IJXQ_FileRead : public IJXQ_StreamRead {
 public:
  bool IsEOF() const final { return position_ >= GetSize(); }
  int64_t GetPosition() const final { return position_; }
  size_t ReadBlock(base::MutableByteSpan buffer) final;

  int64_t SeekToEnd() { return position_ = GetSize(); }

  int64_t GetSize() const { return window_ ? window_->size : SourceSize(); }

  // Returns false once another program has changed what was read of the source, or bytes of it could not be
  // read: then nobody can say what it held.
  virtual bool IsIntact() const { return true; }

  // Returns true only when the whole buffer was filled. Leaves the position alone, so several threads may
  // read at once.
  bool ReadBlockAt(base::MutableByteSpan buffer, int64_t offset) const;

  // Shows only this part of the source: size, offsets and the position, which becomes 0, count from
  // its start. Returns false when it does not lie inside the source.
  bool SetRange(int64_t offset, int64_t size);
  // The position stays at the same byte.
  void ClearRange();

  // A document that lives long need not hold its file: it closes it, and later reads on in the same file or a
  // copy, at the same position and with the same window. Whatever is read in between counts as lost (see
  // IsIntact). Each returns false for a source without a file, and when the file cannot be opened; then there
  // is none.
  virtual bool CloseKeepPosition() { return false; }
  virtual bool ReopenPath(const std::string& /*path*/) { return false; }
  bool SwitchPath(const std::string& path) { return CloseKeepPosition() && ReopenPath(path); }

 protected:
  virtual int64_t SourceSize() const = 0;
  // The bytes asked for lie inside SourceSize().
  virtual bool ReadSource(base::MutableByteSpan buffer, int64_t offset) const = 0;

  int64_t WindowStart() const { return window_ ? window_->start : 0; }
  void Rewind() {
    window_.reset();
    position_ = 0;
  }

 private:
  struct Window {
    int64_t start, size;
  };

  std::optional<Window> window_;
  int64_t position_ = 0;
};

class IJXQ_StreamWrite {
 public:
  virtual ~IJXQ_StreamWrite() = default;

  // Appends the bytes. Returns true only when all were written.
  virtual bool WriteBlock(base::ByteSpan bytes) = 0;
  bool WriteText(std::string_view text) { return WriteBlock(base::AsBytes(text)); }
};

class IJXQ_FileWrite : public IJXQ_StreamWrite {
 public:
  bool WriteBlock(base::ByteSpan bytes) final { return WriteBlockAt(bytes, GetSize()); }

  virtual int64_t GetSize() const = 0;
  virtual bool WriteBlockAt(base::ByteSpan bytes, int64_t offset) = 0;
  virtual bool Flush() = 0;
};

// Both sides of one source.
class IJXQ_FileStream : public IJXQ_FileRead, public IJXQ_FileWrite {
 public:
  int64_t GetSize() const final { return IJXQ_FileRead::GetSize(); }
  bool WriteBlockAt(base::ByteSpan bytes, int64_t offset) final;

 protected:
  virtual bool WriteSource(base::ByteSpan bytes, int64_t offset) = 0;
};
