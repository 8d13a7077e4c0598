#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "pdf/core/file/lexer.h"
#include "pdf/page/content/operand_stack.h"

// Cuts borrowed content into operands and operators. It never fails: damage ends an element early.
class CJXQPDF_ContentLexer {
 public:
  CJXQPDF_ContentLexer() = default;
  explicit CJXQPDF_ContentLexer(std::string_view content) : cursor_(content) {}

  // Reads up to the next operator and returns it; empty at the end of the content.
  std::string_view ReadStatement(pdf::OperandStack& operands);

  // A number of the last statement in double precision.
  double GetExactNumber(const ContentOperand& operand) const;

  // A string, array or dictionary gives only its opening bracket.
  pdf::Token NextWord() { return pdf::ReadToken(cursor_); }
  // Returns null for what is no object.
  pdf::ObjectPtr ReadObject();
  // Reads on to the keyword, over whole objects; returns where the element before it ended. Nothing if there
  // is no such keyword: then the text is at its end.
  std::optional<size_t> SkipPastKeyword(std::string_view keyword);

  size_t GetPosition() const { return cursor_.position(); }
  void SetPosition(size_t position) { cursor_.Seek(position); }
  std::string_view GetRest() const { return cursor_.Rest(); }

 private:
  ContentOperand ReadSimpleOperand(const pdf::Token& token, pdf::OperandStack& operands);
  ContentOperand ReadLiteralOperand(pdf::OperandStack& operands);
  void ReadArrayOperand(pdf::OperandStack& operands);

  pdf::ObjectPtr ReadObject(const pdf::Token& token, bool allow_nested_arrays);
  std::unique_ptr<CJXQPDF_Array> ReadArray(bool allow_nested_arrays);
  std::unique_ptr<CJXQPDF_Dictionary> ReadDictionary();

  pdf::TextCursor cursor_;
  int nesting_ = 0;
};
