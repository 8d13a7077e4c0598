#pragma once

#include <string>
#include <string_view>

#include "base/wide_string.h"

enum class FormCalcTokenKind {
  kAnd,
  kLeftParenthesis,
  kRightParenthesis,
  kTimes,
  kPlus,
  kComma,
  kMinus,
  kDot,
  kDivide,
  kLess,
  kAssign,
  kGreater,
  kLeftBracket,
  kRightBracket,
  kOr,
  kDotClass,
  kDotAll,
  kDotDot,
  kLessEqual,
  kNotEqual,
  kEqual,
  kGreaterEqual,
  kDo,
  kIf,
  kIn,
  kNull,
  kBreak,
  kEnd,
  kEndOfText,
  kFor,
  kNot,
  kVar,
  kThen,
  kElse,
  kDownto,
  kEndWhile,
  kForeach,
  kEndFunc,
  kElseIf,
  kWhile,
  kEndFor,
  kStep,
  kUpto,
  kContinue,
  kFunc,
  kEndIf,
  kUnused,  // words that the language keeps for itself, such as "return"
  kIdentifier,
  kString,
  kNumber,
  kNone,
};

struct FormCalcToken {
  CJXQ_WideView text = {};  // as written; empty for operators
  FormCalcTokenKind kind = FormCalcTokenKind::kNone;
  int line = 1;
};

struct FormCalcErrorInfo {
  int line = 0;
  std::u16string message = {};  // empty while there is no error
  bool is_final = false;        // the text can't be read further
};

// Returns how a token is written, for messages.
std::u16string_view WrittenForm(FormCalcTokenKind kind);

// Cuts a script into tokens, which are views of it. A copy continues from the same place. The first error
// ends the text.
class FormCalcLexer {
 public:
  FormCalcLexer(CJXQ_WideView source, FormCalcErrorInfo& error);

  FormCalcToken NextToken();

 private:
  FormCalcToken Fail(FormCalcToken token, std::u16string message);
  FormCalcToken FailAtUnit(FormCalcToken token);
  char16_t Peek(size_t ahead = 0) const {
    return position_ + ahead < source_.size() ? source_[position_ + ahead] : u'\0';
  }
  int SupportedUnits(size_t position) const;  // 1, 2 for a surrogate pair, or 0
  bool SkipBlanksAndComments();
  FormCalcToken ScanNumber(FormCalcToken token);
  FormCalcToken ScanString(FormCalcToken token);
  FormCalcToken ScanIdentifier(FormCalcToken token);

  CJXQ_WideView source_;
  FormCalcErrorInfo* error_;
  size_t position_ = 0;
  int line_ = 1;
};
