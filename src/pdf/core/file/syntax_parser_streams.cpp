// Where a stream's data begin and end, and the searches that this takes.

#include <climits>

#include "pdf/core/file/syntax_parser.h"
#include "pdf/core/objects/doc_parser.h"

namespace {

constexpr std::string_view kEndStream = "endstream";
constexpr std::string_view kEndObject = "endobj";

}  // namespace

int CJXQPDF_SyntaxParser::CheckLineEnd(int64_t position) {
  const std::string_view text = PeekAt(position, 2);
  if (text.starts_with("\r\n")) return 2;
  return !text.empty() && pdf::IsLineEnd(text[0]);
}

std::optional<int64_t> CJXQPDF_SyntaxParser::FindTag(std::string_view tag, int64_t start) {
  while (true) {
    const std::string_view text = PeekAt(start, tag.size());
    if (text.size() < tag.size()) return std::nullopt;
    if (const size_t found = text.find(tag); found != text.npos) return start + static_cast<int64_t>(found);
    start += std::ssize(text) - std::ssize(tag) + 1;
  }
}

bool CJXQPDF_SyntaxParser::IsWholeWord(int64_t position, std::string_view word) {
  const auto is_word_byte = [this](int64_t at) {
    const std::string_view text = PeekAt(at, 1);
    return !text.empty() && pdf::IsWordByte(text[0]);
  };
  // A delimiter at an end of the word, as in "/Form", parts it from its neighbour.
  return PeekAt(position, word.size()).starts_with(word) &&
         !(pdf::IsWordByte(word.front()) && is_word_byte(position - 1)) &&
         !(pdf::IsWordByte(word.back()) && is_word_byte(position + std::ssize(word)));
}

std::optional<int64_t> CJXQPDF_SyntaxParser::SearchWordFromEnd(std::string_view word, size_t limit) {
  const int64_t start = std::max<int64_t>(size_ - static_cast<int64_t>(limit), 0);
  const std::string tail(PeekAt(start, limit));
  for (size_t end = tail.size(); end > 0;) {
    end = tail.rfind(word, end - 1);
    if (end == tail.npos) break;
    if (const int64_t position = start + static_cast<int64_t>(end); IsWholeWord(position, word))
      return position;
  }
  return std::nullopt;
}

std::optional<size_t> CJXQPDF_SyntaxParser::SearchMultiWord(std::span<const std::string_view> words,
                                                            int64_t limit) {
  std::optional<size_t> first;
  int64_t end = limit > 0 ? std::min(position_ + limit, size_) : size_;
  for (size_t i = 0; i < words.size(); ++i) {
    std::optional<int64_t> found = FindTag(words[i], position_);
    while (found && *found + std::ssize(words[i]) <= end && !IsWholeWord(*found, words[i])) {
      found = FindTag(words[i], *found + 1);
    }
    if (!found || *found + std::ssize(words[i]) > end) continue;
    end = *found + std::ssize(words[i]) - 1;  // another has to end before
    first = i;
  }
  return first;
}

// Passes the line end behind "stream". Where there is none, the data begin at once.
void CJXQPDF_SyntaxParser::SkipToStreamData() {
  int64_t line_end = position_;
  while (PeekAt(line_end, 1).starts_with(' ') || PeekAt(line_end, 1).starts_with('\t')) ++line_end;
  position_ = line_end + CheckLineEnd(line_end);
}

bool CJXQPDF_SyntaxParser::StreamEndsAt(int64_t position) {
  constexpr size_t kReach = 256;  // for the blanks before the marker
  pdf::TextCursor cursor(PeekAt(position, kReach).substr(0, kReach));
  return pdf::ReadToken(cursor).text.starts_with(kEndStream);
}

// The data end at the line end before the nearest "endstream" or "endobj".
std::optional<int64_t> CJXQPDF_SyntaxParser::SearchStreamEnd(int64_t data_start) {
  const bool searched_before = data_start >= no_end_marker_from_ && data_start <= no_end_marker_before_;
  std::optional<int64_t> marker = FindTag("end", searched_before ? no_end_marker_before_ : data_start);
  // Data often run right up to their "endstream", so what follows it must do as proof.
  const auto is_marker = [this](int64_t at) {
    const std::string_view text = PeekAt(at, kEndStream.size() + 1);
    if (!text.starts_with(kEndStream)) return IsWholeWord(at, kEndObject);
    return text.size() == kEndStream.size() || pdf::IsWhiteSpace(text[kEndStream.size()]);
  };
  while (marker && !is_marker(*marker)) marker = FindTag("end", *marker + 1);
  if (!searched_before) no_end_marker_from_ = data_start;
  no_end_marker_before_ = marker.value_or(size_);
  if (!marker) return std::nullopt;

  const int line_end = CheckLineEnd(*marker - 2) == 2 ? 2 : CheckLineEnd(*marker - 1);
  return std::max(*marker - line_end, data_start);
}

pdf::ObjectPtr CJXQPDF_SyntaxParser::ReadStream(std::unique_ptr<CJXQPDF_Dictionary> dictionary,
                                                CJXQPDF_ParseContext* context) {
  SkipToStreamData();
  const int64_t start = position_;

  // This may load another object, with this very parser.
  const int stated_length = dictionary->GetIntegerForOr("Length", -1);
  const bool length_holds = stated_length >= 0 && StreamEndsAt(start + stated_length);
  std::optional<int64_t> end = length_holds ? start + stated_length : SearchStreamEnd(start);
  // The file is cut off within an object stream: what is left of it may hold the pages.
  if (!end && dictionary->GetConstStringFor("Type") == "ObjStm") end = size_;
  if (!end || *end - start > INT_MAX) return nullptr;

  const size_t length = *end - start;
  position_ = *end;
  SkipKeyword(kEndStream);
  if (context) {
    context->data_start = start;
    context->data_end = *end;
  }
  if (!file_) {
    return NewPdfStream(base::ToBytes(base::AsBytes(window_.substr(start, length))), std::move(dictionary));
  }
  return std::make_unique<CJXQPDF_Stream>(CJXQPDF_Stream::FileRange{file_, header_offset_ + start, length},
                                          std::move(dictionary));
}
