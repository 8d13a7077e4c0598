#pragma once

// Reads words and whole objects from a file or from memory. It knows nothing of cross-reference tables or
// encryption. Positions count from the file's "%PDF". Stream data stay in the file until somebody reads them.

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/streams.h"
#include "pdf/core/file/lexer.h"
#include "pdf/core/objects/object.h"

namespace pdf {

// "12 0 obj"
struct ObjectHeader {
  uint32_t number = 0;
  uint16_t generation = 0;
};

}  // namespace pdf

class CJXQPDF_SyntaxParser {
 public:
  CJXQPDF_SyntaxParser() = default;
  explicit CJXQPDF_SyntaxParser(std::string_view text);  // borrowed
  CJXQPDF_SyntaxParser(const CJXQPDF_SyntaxParser&) = delete;
  CJXQPDF_SyntaxParser& operator=(const CJXQPDF_SyntaxParser&) = delete;

  void InitParser(std::shared_ptr<IJXQ_FileRead> file, int64_t header_offset);

  int64_t GetSize() const { return size_; }
  bool IsFileIntact() const { return !file_ || file_->IsIntact(); }
  int64_t GetPosition() const { return position_; }
  void SetPosition(int64_t position) { position_ = std::clamp<int64_t>(position, 0, size_); }

  // The views that these give hold until the next call that reads.
  pdf::Token GetNextWord();
  std::string_view GetKeyword() { return GetNextWord().text; }
  // `size` bytes or all that are left, often more.
  std::string_view PeekAt(int64_t position, size_t size);

  void ToNextWord();
  // These three leave the position alone when something else comes.
  bool SkipKeyword(std::string_view keyword);
  std::optional<int64_t> GetNextInteger();
  std::optional<pdf::ObjectHeader> GetObjectHeader();

  // Returns null if no object comes. References will resolve through `holder`; `context` may be null.
  pdf::ObjectPtr GetObject(CJXQPDF_IndirectObjects* holder, CJXQPDF_ParseContext* context = nullptr);
  // Returns null also for an array that is not closed, or a dictionary with a key that has no value.
  pdf::ObjectPtr GetObjectByStrict(CJXQPDF_IndirectObjects* holder);
  // The bodies of strings whose opening bracket has been read.
  std::string ReadString();
  std::string ReadHexString();

  // Finds where `tag` next starts, from `start` on.
  std::optional<int64_t> FindTag(std::string_view tag, int64_t start);
  // Finds which of the words comes first, as a whole word, within `limit` bytes of the position; 0: of all.
  std::optional<size_t> SearchMultiWord(std::span<const std::string_view> words, int64_t limit = 0);
  // Finds where `word` last stands as a whole word within the final `limit` bytes.
  std::optional<int64_t> SearchWordFromEnd(std::string_view word, size_t limit);
  // The length of the line end at `position`: 0, 1 or 2.
  int CheckLineEnd(int64_t position);

 private:
  struct Reading {
    CJXQPDF_IndirectObjects* holder = nullptr;
    bool strict = false;
    int level = 0;
    CJXQPDF_ParseContext* context = nullptr;

    Reading Deeper() const { return {.holder = holder, .level = level + 1}; }
  };

  template <class Read>
  auto Lex(Read read);
  void LoadWindow(int64_t position, size_t size);

  pdf::ObjectPtr ReadObject(Reading reading);
  pdf::ObjectPtr ReadNumberOrReference(std::string_view word, Reading reading);
  pdf::ObjectPtr ReadArray(Reading reading);
  std::unique_ptr<CJXQPDF_Dictionary> ReadDictionary(Reading reading);

  pdf::ObjectPtr ReadStream(std::unique_ptr<CJXQPDF_Dictionary> dictionary, CJXQPDF_ParseContext* context);
  void SkipToStreamData();
  bool StreamEndsAt(int64_t position);
  std::optional<int64_t> SearchStreamEnd(int64_t data_start);
  bool IsWholeWord(int64_t position, std::string_view word);

  std::shared_ptr<IJXQ_FileRead> file_;  // null when all is in the window
  int64_t header_offset_ = 0;
  int64_t size_ = 0;
  int64_t position_ = 0;

  std::string buffer_;
  std::string_view window_;
  int64_t window_start_ = 0;

  // What the last search for a stream's end found, so that no stretch is searched again and again.
  int64_t no_end_marker_from_ = 0;
  int64_t no_end_marker_before_ = 0;
};
