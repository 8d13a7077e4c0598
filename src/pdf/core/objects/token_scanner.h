#pragma once

// Cuts borrowed text in PDF syntax into words: default appearances, CMaps, calculator functions.

#include <cstddef>
#include <string_view>

#include "pdf/core/file/lexer.h"

class CJXQPDF_TokenScanner {
 public:
  explicit CJXQPDF_TokenScanner(std::string_view text) : cursor_(text) {}

  // A string's opening bracket is a token of its own.
  pdf::Token GetNextToken() { return pdf::ReadToken(cursor_); }
  // A token, but a string comes whole, with its brackets and undecoded. Empty at the end.
  std::string_view GetWord();
  // Reads on to `operator_word` and goes back to the first of its operands; false if there is none.
  bool FindOperatorParam(std::string_view operator_word, size_t operand_count);

  size_t GetPosition() const { return cursor_.position(); }
  void SetPosition(size_t position) { cursor_.Seek(position); }

 private:
  pdf::TextCursor cursor_;
};
