/*
 * Turns the bytes of a file or of memory into words and objects. PeekAt hands out bytes from a
 * window that LoadWindow refills, and Lex runs the lexer functions over that window and moves the
 * position. On top of them, ReadObject chooses by the first word what to build and recurses
 * through ReadArray and ReadDictionary. All of them share one position, so a lookahead that fails
 * has to put it back. A word is a view into the window and must be used before the next read.
 */
#include "pdf/core/file/syntax_parser.h"

#include "base/limits.h"
#include "base/number_text.h"
#include "base/streams.h"
#include "pdf/core/objects/doc_parser.h"
#include "pdf/core/objects/name_and_text_codec.h"

using pdf::TokenKind;

namespace {

// A jump reads little, since most objects are small; reading on doubles the window.
constexpr size_t kSmallestWindow = 4096;
// Caps only the reading ahead; a caller that asks for more in one piece still gets it.
constexpr size_t kLargestReadAhead = 64 * 1024;
// The "endstream" that we look for lies just before the length object that we have read.
constexpr int64_t kLookBehind = 64;

// The "0 R" of "12 0 R".
bool ReadReferenceTail(pdf::TextCursor& cursor) {
  return pdf::ReadToken(cursor).kind == TokenKind::Number && pdf::ReadToken(cursor).text == "R";
}

}  // namespace

// The window covers the whole text from the start, so PeekAt never comes to LoadWindow, which
// needs a file.
CJXQPDF_SyntaxParser::CJXQPDF_SyntaxParser(std::string_view text) : size_(std::ssize(text)), window_(text) {}

void CJXQPDF_SyntaxParser::InitParser(std::shared_ptr<IJXQ_FileRead> file, int64_t header_offset) {
  file_ = std::move(file);
  header_offset_ = header_offset;
  size_ = file_ ? std::max<int64_t>(file_->GetSize() - header_offset, 0) : 0;
  position_ = window_start_ = no_end_marker_from_ = no_end_marker_before_ = 0;
  window_ = {};
}

void CJXQPDF_SyntaxParser::LoadWindow(int64_t position, size_t size) {
  // A position in the window or right at its end counts as reading on, and one elsewhere as a
  // jump. After a window of 4160 bytes, reading on asks for 8320 bytes ahead.
  const bool reads_on = position >= window_start_ && position <= window_start_ + std::ssize(window_);
  const size_t ahead = reads_on ? std::min(2 * window_.size(), kLargestReadAhead) : 0;
  const int64_t end = std::min<int64_t>(position + std::max({size, ahead, kSmallestWindow}), size_);

  window_start_ = std::max<int64_t>(position - kLookBehind, 0);
  const size_t length = end - window_start_;
  // Emptied before the buffer may move and the read may fail; after a failure PeekAt finds no
  // window and returns nothing.
  window_ = {};
  if (buffer_.size() < length) buffer_.resize(length);
  if (file_->ReadBlockAt({reinterpret_cast<uint8_t*>(buffer_.data()), length},
                         header_offset_ + window_start_)) {
    window_ = {buffer_.data(), length};
  }
}

std::string_view CJXQPDF_SyntaxParser::PeekAt(int64_t position, size_t size) {
  if (position < 0 || position >= size_) return {};
  const int64_t wanted_end = std::min<int64_t>(position + size, size_);
  const auto is_in_window = [&] {
    return position >= window_start_ && wanted_end <= window_start_ + std::ssize(window_);
  };
  if (!is_in_window()) {
    LoadWindow(position, size);
    // Still outside the window means that the read failed.
    if (!is_in_window()) return {};
  }
  return window_.substr(position - window_start_);
}

// Runs a lexer function at the position. What touches the window's end may go on behind it, and is read
// again from a larger window.
template <class Read>
auto CJXQPDF_SyntaxParser::Lex(Read read) {
  for (size_t wanted = 1;;) {
    pdf::TextCursor cursor(PeekAt(position_, wanted));
    auto result = read(cursor);
    const size_t seen = cursor.text().size();
    // A result counts if the reader stopped before the window's end, or if no more bytes can be
    // had: the read fell short, the file ends here or the window is at its limit. Otherwise the
    // loop asks for twice as much, say 8192 after 4096, and runs the reader again from the same
    // position. So a reader must keep no state between runs.
    if (!cursor.AtEnd() || seen < wanted || position_ + std::ssize(cursor.text()) == size_ ||
        seen >= base::limits::kMaxSyntaxWindowBytes) {
      position_ += static_cast<int64_t>(cursor.position());
      return result;
    }
    wanted = 2 * seen;
  }
}

pdf::Token CJXQPDF_SyntaxParser::GetNextWord() {
  pdf::Token word = Lex([](pdf::TextCursor& cursor) { return pdf::ReadToken(cursor); });
  // Only the text is cut; the position is already behind the whole word.
  word.text = word.text.substr(0, base::limits::kMaxWordBytes);
  return word;
}

void CJXQPDF_SyntaxParser::ToNextWord() {
  Lex([](pdf::TextCursor& cursor) {
    pdf::SkipWhiteSpaceAndComments(cursor);
    return true;
  });
}

std::string CJXQPDF_SyntaxParser::ReadString() { return Lex(pdf::ReadLiteralString); }
std::string CJXQPDF_SyntaxParser::ReadHexString() { return Lex(pdf::ReadHexString); }

bool CJXQPDF_SyntaxParser::SkipKeyword(std::string_view keyword) {
  const int64_t start = position_;
  if (GetKeyword() == keyword) return true;
  position_ = start;
  return false;
}

std::optional<int64_t> CJXQPDF_SyntaxParser::GetNextInteger() {
  const int64_t start = position_;
  const pdf::Token word = GetNextWord();
  if (word.kind == TokenKind::Number) return ByteStringToInt64(word.text);
  position_ = start;
  return std::nullopt;
}

std::optional<pdf::ObjectHeader> CJXQPDF_SyntaxParser::GetObjectHeader() {
  const int64_t start = position_;
  const std::optional<int64_t> number = GetNextInteger();
  const std::optional<int64_t> generation = GetNextInteger();
  if (number && generation && *number >= 0 && *number <= INT32_MAX && SkipKeyword("obj")) {
    return pdf::ObjectHeader{static_cast<uint32_t>(*number), static_cast<uint16_t>(*generation)};
  }
  // Undoes all the words read, even if only the last one failed: at "12 0 R" the position returns
  // to before the 12.
  position_ = start;
  return std::nullopt;
}

pdf::ObjectPtr CJXQPDF_SyntaxParser::GetObject(CJXQPDF_IndirectObjects* holder,
                                               CJXQPDF_ParseContext* context) {
  return ReadObject({.holder = holder, .context = context});
}

pdf::ObjectPtr CJXQPDF_SyntaxParser::GetObjectByStrict(CJXQPDF_IndirectObjects* holder) {
  return ReadObject({.holder = holder, .strict = true});
}

pdf::ObjectPtr CJXQPDF_SyntaxParser::ReadObject(Reading reading) {
  // Bounds the recursion, since each nested array or dictionary takes another round of calls.
  if (reading.level > base::limits::kMaxObjectNesting) return nullptr;
  const int64_t start = position_;
  const auto [word, kind] = GetNextWord();

  if (kind == TokenKind::Number) return ReadNumberOrReference(word, reading);
  if (kind == TokenKind::Name) return NewPdfName(PdfNameDecode(word.substr(1)));
  if (word == "[") return ReadArray(reading);
  if (word == "(") return NewPdfString(ReadString());
  if (word == "<") return NewPdfString(ReadHexString(), true);
  if (word == "<<") {
    std::unique_ptr<CJXQPDF_Dictionary> dictionary = ReadDictionary(reading);
    if (reading.context) {
      // The range runs from where reading began, blanks before "<<" included, to behind the
      // dictionary. It is recorded before "stream" is looked for, so it never covers stream data.
      reading.context->dictionary_start = start;
      reading.context->dictionary_end = position_;
      if (reading.context->no_stream) return dictionary;
    }
    if (dictionary && SkipKeyword("stream")) return ReadStream(std::move(dictionary), reading.context);
    return dictionary;
  }
  if (word == "true" || word == "false") return std::make_unique<CJXQPDF_Boolean>(word == "true");
  if (word == "null") return NewPdfNull();
  if (word == ">>" || word == "endobj") position_ = start;  // they end what we are in
  return nullptr;
}

pdf::ObjectPtr CJXQPDF_SyntaxParser::ReadNumberOrReference(std::string_view word, Reading reading) {
  // Has to come before the lookahead, which may reload the window that `word` points into.
  const base::ParsedNumber number = ParseNumber(word);
  if (!number.is_integer) return std::make_unique<CJXQPDF_Number>(word);

  const int64_t end_of_number = position_;
  // "12 0 R" becomes a reference to 12; the middle number is only checked to be a number. In "1 2
  // 3" the lookahead fails after it has moved on, so the position goes back and the 2 is read as
  // the next object.
  if (Lex(ReadReferenceTail)) return NewPdfReference(reading.holder, number.integer);
  position_ = end_of_number;
  return std::make_unique<CJXQPDF_Number>(number.integer);
}

pdf::ObjectPtr CJXQPDF_SyntaxParser::ReadArray(Reading reading) {
  // Elements are read without strictness or context, as Deeper passes on only the holder and the
  // level. A word that begins no object ends the array, and outside strict mode what has been
  // gathered is kept.
  auto array = NewPdfArray();
  while (array->Add(ReadObject(reading.Deeper()))) continue;
  // ReadObject has already consumed the "]" as a word that begins no object, so it is looked for
  // just before the position.
  if (reading.strict && !PeekAt(position_ - 1, 1).starts_with(']')) return nullptr;
  return array;
}

std::unique_ptr<CJXQPDF_Dictionary> CJXQPDF_SyntaxParser::ReadDictionary(Reading reading) {
  auto dictionary = NewPdfDictionary();
  while (true) {
    // Kept so that an "endobj" can be given back to the caller.
    const int64_t start = position_;
    const auto [word, kind] = GetNextWord();
    if (kind == TokenKind::Name) {
      const CJXQ_ByteString key = PdfNameDecode(word.substr(1));
      pdf::ObjectPtr value = ReadObject(reading.Deeper());
      // In "/A >>" the key has no value, and ReadObject has put the ">>" back. Strict reading
      // gives up here; otherwise the key is dropped and the next round closes the dictionary.
      if (!value && reading.strict) return nullptr;
      if (value) dictionary->SetFor(key, std::move(value));
    } else if (word == ">>") {
      return dictionary;
    } else if (word == "endobj") {
      // Stands in for a missing ">>", in strict mode too. Words that match no branch here are
      // skipped.
      position_ = start;
      return dictionary;
    } else if (kind == TokenKind::None) {
      // At the end of the text the entries read so far are discarded, strict or not.
      return nullptr;
    }
  }
}
