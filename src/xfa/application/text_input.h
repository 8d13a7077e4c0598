#pragma once

#include <vector>

#include "base/wide_string.h"

namespace xfa {

// A line or text that is being typed into a field.
class TextInput {
 public:
  TextInput(CJXQ_WideString text, bool has_lines)
      : before_(text), text_(std::move(text)), caret_(text_.size()), has_lines_(has_lines) {}

  const CJXQ_WideString& GetText() const { return text_; }
  bool HasChanged() const { return text_ != before_; }
  bool HasLines() const { return has_lines_; }
  size_t GetCaret() const { return caret_; }
  size_t GetAnchor() const { return anchor_ == CJXQ_WideString::npos ? caret_ : anchor_; }
  CJXQ_WideString GetSelectedText() const;
  // Both return whether they had something to do.
  bool Type(char32_t character);
  bool Press(int key, bool with_shift, bool with_ctrl);
  void Insert(std::u16string_view text);  // in place of what is selected
  bool CanUndo() const { return done_ > 0; }
  bool CanRedo() const { return done_ < steps_.size(); }
  bool Undo();
  bool Redo();
  void SelectAll() { anchor_ = 0, caret_ = text_.size(); }
  void SelectWord();  // around the caret
  void MoveTo(size_t place, bool selects);

 private:
  size_t Before(size_t place) const;  // a step over a whole character
  size_t Behind(size_t place) const;
  void Replace(size_t from, size_t to, std::u16string_view with);
  void Write(size_t from, size_t length, CJXQ_WideView with);
  bool DropSelection();

  CJXQ_WideString before_;
  CJXQ_WideString text_;
  size_t caret_ = 0;
  size_t anchor_ = CJXQ_WideString::npos;  // the other end of what is selected
  bool has_lines_;

  struct Step {
    size_t place;
    CJXQ_WideString before, after;
  };
  std::vector<Step> steps_;
  size_t done_ = 0;  // those behind have been undone
};

}  // namespace xfa
