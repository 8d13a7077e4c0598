#pragma once

// A paragraph as the variable text keeps it: its words in reading order, and the lines into which typesetting
// has broken them. Positions count from the section's top left corner, and y grows downwards.

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/utf8.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/edit/text/records.h"

namespace pdf {

// y grows downwards.
struct InnerRect {
  float left = 0, top = 0, right = 0, bottom = 0;

  float Width() const { return right - left; }
  float Height() const { return bottom - top; }
  void Union(const InnerRect& other) {
    *this = {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
             std::max(bottom, other.bottom)};
  }
};

}  // namespace pdf

struct CJXQPVT_WordInfo {
  char16_t character = 0;
  pdf::FontCharset charset = pdf::FontCharset::kAnsi;
  bool continues_cluster = false;
  bool shaped = false;
  bool shares_previous_metrics = false;
  bool may_start_line = true;  // by a dictionary, where words have no blanks between them
  int font_index = -1;         // in plain text
  int joined_width = -1;       // there, of a letter that joins others, in 1/1000 em
  std::shared_ptr<const CJXQPVT_WordProps> props{};  // in rich text; equal words share them
  float glyph_offset_x = 0, glyph_offset_y = 0;      // in 1/1000 em

  // What typesetting leaves here.
  float x = 0, y = 0;
  float justify_space = 0;
  int display_index = -1;
  CJXQPVT_WordPlace laid_out{};  // see CJXQPVT_WordProps
  uint32_t mark = 0;             // by which its owner knows the word again; copies in undo items have it
  static constexpr int kPutBack = -2;  // its line, when a change was undone: its baseline offset is right

  bool HasNoOwnGlyph() const { return props && props->HasStyle(pdf::word_style::kNoOwnGlyph); }
  bool IsHidden() const { return props && props->IsHidden(); }
  float BaselineOffset() const { return props ? props->baseline_offset : 0; }
};

struct CJXQPVT_SectionInfo {
  std::optional<CJXQPVT_SecProps> sec_props{};    // in rich text
  std::optional<CJXQPVT_WordProps> word_props{};  // in rich text
  bool has_right_to_left = false;
  bool reorder_enabled = true;
  CJXQPDF_Text_Layout::Paragraph direction = CJXQPDF_Text_Layout::Paragraph::ByFirstLetter;
  const void* drawn_bullet = nullptr;  // its owner knows it; paragraphs that are split share it
  bool has_number_on_bullet = false;   // with which the paragraph begins
  bool is_line_of_page = false;        // so a new word begins with it; else somebody has typed Enter there
};

struct CJXQPVT_LineInfo {
  int word_count = 0;
  int begin_word = -1, end_word = -1;
  float x = 0, y = 0;  // the start of the baseline
  float width = 0;
  float ascent = 0, descent = 0;
  float previous_ascent = 0, previous_descent = 0;  // from the typesetting before
  bool has_outgrown = false;                        // letters may reach over its height
  pdf::RoomForPicture beside{};                     // what the line has left free
  float pushed = 0;                                 // down, where letters would touch those of the line above
  // Of a row in which a text wraps in its column: where the line begins, and whether it stands beside the
  // first line of the section, at whose height the texts of the row begin.
  std::optional<float> column{};
  bool is_beside = false;

  float Height() const { return ascent - descent; }
  bool Contains(int word) const { return word >= begin_word && word <= end_word; }
};

class CSection {
 public:
  CJXQPVT_SectionInfo info;
  std::vector<CJXQPVT_WordInfo> words;
  std::vector<CJXQPVT_LineInfo> lines;
  std::vector<CJXQPVT_LineProps> line_props;  // one for each line, or none
  CJXQPDF_Text_Layout layout;
  pdf::InnerRect rect;
  float height = 0;         // of all lines, as they were broken
  float bottom_gap = 0;     // below the last line, for lowered text
  uint64_t typeset_at = 0;  // the settings under which the section was typeset; 0: it has changed since

  int WordCount() const { return static_cast<int>(words.size()); }
  int LineCount() const { return static_cast<int>(lines.size()); }
  int LastLine() const { return std::max(LineCount() - 1, 0); }
  // ---- Lines that may stand beside each other; see row_columns.cpp ----
  bool HasColumns() const { return std::ranges::any_of(lines, &CJXQPVT_LineInfo::is_beside); }
  int LowestLine() const;
  int CountRows() const;                  // the most lines that stand below each other
  int FindLine(CJXQ_PointF inner) const;  // the nearest one in the column there
  bool IsAtTop(int line) const { return line <= 0 || (line < LineCount() && lines[line].is_beside); }
  bool IsAtBottom(int line) const { return line + 1 >= LineCount() || lines[line + 1].is_beside; }

  // Such a one, which an editor may put where text was, keeps the height of that text.
  bool HasLoneBlank() const { return !lines.empty() && WordCount() == 1 && words[0].character == u' '; }

  // Returns null outside.
  const CJXQPVT_WordInfo* WordAt(int index) const {
    return index >= 0 && index < WordCount() ? &words[index] : nullptr;
  }
  const CJXQPVT_LineInfo* LineAt(int index) const {
    return index >= 0 && index < LineCount() ? &lines[index] : nullptr;
  }
  bool ContinuesCluster(int index) const {
    const CJXQPVT_WordInfo* const word = WordAt(index);
    return word && (word->continues_cluster || IsSecondHalf(index));
  }
  // Returns whether no caret stands before the word.
  bool StaysWithPrevious(int index) const {
    const CJXQPVT_WordInfo* const word = WordAt(index);
    return ContinuesCluster(index) || (word && word->IsHidden());
  }
  // Returns whether the word is a hyphen that has parted a word at the end of a line, and still could.
  bool IsLineEndHyphen(int index) const;
  bool IsSecondHalf(int index) const {  // of a surrogate pair
    const CJXQPVT_WordInfo* const word = WordAt(index);
    return word && base::IsLowSurrogate(word->character) && index > 0 &&
           base::IsHighSurrogate(words[index - 1].character);
  }

  // The whole character of which the unit is the first half; 0 for the second half of a pair.
  char32_t CodePointAt(int index) const;

  // The line's last word but for blanks, which hang over.
  int TextEndOf(const CJXQPVT_LineInfo& line) const;
  // The line's words from left to right.
  void GetDisplayOrder(const CJXQPVT_LineInfo& line, std::vector<int>& order) const;
  // Returns -1 if no line holds the word.
  int LineOfWord(int word) const;

  // The returned places are in the section of `place`.
  CJXQPVT_WordPlace EndPlace(int section) const { return {section, LastLine(), WordCount() - 1}; }
  CJXQPVT_WordPlace NextPlace(const CJXQPVT_WordPlace& place, bool skip_clusters) const;
  CJXQPVT_WordPlace PreviousPlace(const CJXQPVT_WordPlace& place, bool skip_clusters) const;

  // Moves a line and all below it, on top of what has pushed them before.
  void PushDown(int line, float distance);
  // The text is no longer as it was typeset.
  void MarkChanged() { typeset_at = 0; }
  void UpdateReadingOrder();

  // `place` is where the first word goes; returns the place behind the last.
  CJXQPVT_WordPlace Insert(const CJXQPVT_WordPlace& place, std::vector<CJXQPVT_WordInfo> added);
  // Erases the words behind `from`, up to `to`.
  void Erase(int from, int to);
};
