#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "xfa/formcalc/translator/lexer.h"
#include "xfa/formcalc/translator/syntax_tree.h"

// Reads a script by recursive descent. After a syntax error it goes on, without making nodes, and the last
// message stays; text that can't be cut into tokens ends the script.
class FormCalcParser {
 public:
  FormCalcParser(CJXQ_WideView source, FormCalcErrorInfo& error);

  // Reads up to the end of the text, or to a word such as "endif" that closes what was never opened.
  FormCalcStatements ParseStatementList();

 private:
  using Kind = FormCalcTokenKind;
  struct BinaryOperator;

  void NextToken() { token_ = lexer_.NextToken(); }
  bool Take(Kind kind);   // only if it is the current token
  void Check(Kind kind);  // always consumes one
  bool HasError() const { return !error_.message.empty(); }
  void ReportError(std::u16string message);
  void ReportUnexpected(std::u16string_view expected);  // "expected 'x' instead of …"
  std::optional<CJXQ_WideView> TakeIdentifier();

  template <class T, class... A>
  std::unique_ptr<T> Make(A&&... arguments) {
    if (HasError()) return nullptr;
    return std::make_unique<T>(std::forward<A>(arguments)...);
  }

  FormCalcStatement ParseStatement();
  FormCalcStatement ParseBlock();
  FormCalcStatement ParseFunctionDefinition();
  FormCalcStatement ParseVariable();
  FormCalcStatement ParseIfStatement();
  FormCalcStatement ParseWhileStatement();
  FormCalcStatement ParseForStatement();
  FormCalcStatement ParseForeachStatement();
  FormCalcStatement ParseExpressionStatement();

  FormCalcExpression ParseAssignment();
  FormCalcExpression ParseBinary(int level);
  FormCalcExpression ParseParenthesized();
  FormCalcExpression ParseUnary();
  FormCalcExpression ParsePrimary();
  FormCalcExpression ParsePostfix(FormCalcExpression expression);
  FormCalcExpression ParseMember(FormCalcExpression object, Kind access);
  FormCalcExpression ParseIndexOfResult(FormCalcExpression result);
  FormCalcExpressions ParseArguments();
  std::unique_ptr<CXFA_FMIndexExpression> ParseIndex();

  class Nesting;

  FormCalcErrorInfo& error_;
  FormCalcLexer lexer_;
  FormCalcToken token_;
  int nesting_ = 0;
};
