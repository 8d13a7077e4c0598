#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/text/bidi_runs.h"
#include "base/text/line_direction.h"
#include "pdf/text/char_records.h"

namespace pdf {

// Returns whether right-to-left runs are at least as many as left-to-right words.
bool IsMostlyRightToLeft(std::span<const PageCharRecord> records);

// Turns the order of the glyphs around; the units of each keep theirs.
void ReverseGlyphs(std::span<PageCharRecord> records);

// The line that is being collected, as it is drawn from left to right. Once complete it goes into the page
// text in the order in which it is read.
class PendingLine {
 public:
  // Counts the letters of the whole page. Asked once, and only where right-to-left text stands.
  using LetterCounter = std::function<base::LetterCounts()>;

  PendingLine(const TextPageOptions& options, PageCharacters& page, LetterCounter count_letters)
      : options_(options), page_(page), count_letters_(std::move(count_letters)) {}

  void Append(const PageCharRecord& record) { records_.push_back(record); }
  size_t size() const { return records_.size(); }
  std::span<PageCharRecord> From(size_t index) { return std::span(records_).subspan(index); }
  // Returns the last record of this line or the one before; null at the start of the page.
  const PageCharRecord* LastRecord() const;

  // Returns whether the line ends in a hyphen that parts a word, which goes on with `next`.
  bool EndsWithJoinHyphen(char16_t next) const;
  // May be called only after EndsWithJoinHyphen.
  void MarkHyphen();

  // What the line holds is the number or the sign before a text that goes on to its left.
  bool IsLabelFromTheRight();
  void GoOnToTheLeft(const PageCharRecord& space);

  void FlushPendingLine();
  // Puts the character straight into the page; the line must have been flushed.
  void AppendToPage(const PageCharRecord& record) { Commit(record); }

  // Returns whether most letters of the page are read from the right.
  bool IsPageFromTheRight() { return CountLetters().AreMostlyFromRight(); }

 private:
  const base::LetterCounts& CountLetters();
  std::u32string ShownText();
  base::BidiDirection DirectionOf(std::u32string_view shown);
  void AppendCharForward(const PageCharRecord& record);
  void AppendCharMirrored(PageCharRecord record, bool mirrors);
  void CommitPieces(PageCharRecord record);
  void Commit(const PageCharRecord& record);

  const TextPageOptions& options_;
  PageCharacters& page_;
  std::vector<PageCharRecord> records_;
  std::vector<PageCharRecord> label_;  // on their right
  std::optional<PageCharRecord> last_flushed_;
  const LetterCounter count_letters_;
  std::optional<base::LetterCounts> letters_;
  bool follows_leftward_line_ = false;
};

bool IsHyphen(char16_t unit);

}  // namespace pdf
