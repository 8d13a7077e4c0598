/*
 * Builds a syntax tree from the tokens of a FormCalc script and has it written as JavaScript if no
 * error was met. The parser holds one current token; a parse method leaves the first token behind
 * its construct as the current one. Statements call down into assignments, binary operators by
 * level, unary operators, primaries and then postfix accesses. Errors don't unwind: the shared
 * error record gets a message, nodes come out null from then on, and reading continues. Two limits
 * bound the tree, one on recursion and one on height.
 */
#include "xfa/formcalc/translator/parser.h"

#include <algorithm>
#include <iterator>

#include "xfa/formcalc/translator/translate.h"

using Kind = FormCalcTokenKind;

namespace {

// Parentheses and blocks inside each other. Branches that go on with "elseif" nest too, but a list of all
// countries is an honest script.
constexpr int kNestingOfBlock = 10;
// The limit is 2560, so about 256 blocks or parentheses fit inside each other. A chain of "elseif"
// can have about 2550 links: each costs 1, and the block before it has given its 10 back by then.
constexpr int kNestingOfBranch = 1;
constexpr int kMaxNesting = 256 * kNestingOfBlock;
// Operators and accesses in a row.
constexpr int kMaxHeight = 2000;

constexpr int kLowestLevel = 0;
constexpr int kUnaryLevel = 6;

// "end", "endwhile" and "endfor" are not here: ParseBlock tests for them itself, and outside a
// block ParseStatement reports them as unexpected.
bool EndsStatementList(Kind kind) {
  return kind == Kind::kEndOfText || kind == Kind::kElse || kind == Kind::kEndFunc || kind == Kind::kElseIf ||
         kind == Kind::kEndIf;
}

}  // namespace

struct FormCalcParser::BinaryOperator {
  Kind kind;
  int level;
  std::u16string_view member;  // of the runtime
};

// Holds its share of the depth for as long as the scope lives, so early returns give it back too.
class FormCalcParser::Nesting {
 public:
  Nesting(FormCalcParser& parser, int depth) : parser_(parser), depth_(depth) {
    parser_.nesting_ += depth_;
    if (parser_.nesting_ <= kMaxNesting) return;
    // The message has to come before the mark, because ReportError drops whatever follows a final
    // error. The next token is read last, when the lexer, which has the same error record, can see
    // the mark.
    parser_.ReportError(u"too many nested expressions");
    parser_.error_.is_final = true;
    parser_.NextToken();
  }
  Nesting(const Nesting&) = delete;
  Nesting& operator=(const Nesting&) = delete;
  ~Nesting() { parser_.nesting_ -= depth_; }

 private:
  FormCalcParser& parser_;
  int depth_;
};

FormCalcParser::FormCalcParser(CJXQ_WideView source, FormCalcErrorInfo& error)
    : error_(error), lexer_(source, error) {
  NextToken();
}

// A later message replaces an earlier one unless that was final. A message that isn't empty is
// also what makes Make return null, so a report must never be empty. The line comes from the
// current token, so callers report before they move on.
void FormCalcParser::ReportError(std::u16string message) {
  if (error_.is_final) return;
  error_.line = token_.line;
  error_.message = std::move(message);
}

void FormCalcParser::ReportUnexpected(std::u16string_view expected) {
  std::u16string message = u"expected ";
  message.append(expected).append(u" instead of '").append(token_.text);
  ReportError(message += u'\'');
}

bool FormCalcParser::Take(Kind kind) {
  if (token_.kind != kind) return false;
  NextToken();
  return true;
}

void FormCalcParser::Check(Kind kind) {
  if (token_.kind != kind) ReportUnexpected(u"'" + std::u16string(WrittenForm(kind)) + u"'");
  NextToken();
}

std::optional<CJXQ_WideView> FormCalcParser::TakeIdentifier() {
  if (token_.kind != Kind::kIdentifier) {
    // Unlike in Check, the wrong token stays current and can still be matched. In "func f(a,)" the
    // ")" is reported here and then taken as the end of the parameters.
    ReportUnexpected(u"identifier");
    return std::nullopt;
  }
  const CJXQ_WideView name = token_.text;
  NextToken();
  return name;
}

// ---- Statements ----

FormCalcStatements FormCalcParser::ParseStatementList() {
  FormCalcStatements statements;
  while (!EndsStatementList(token_.kind)) {
    FormCalcStatement statement = ParseStatement();
    if (!statement) break;
    statements.push_back(std::move(statement));
  }
  return statements;
}

// Stops in front of the closing word. The caller checks for the one it needs, so an "endfor"
// behind the body of a "while" is reported there. Unlike ParseStatementList, this goes on after a
// failed statement to reach the closing word. ParseStatement consumes at least one token each
// time, so the loop ends.
FormCalcStatement FormCalcParser::ParseBlock() {
  const Nesting nesting(*this, kNestingOfBlock);
  FormCalcStatements statements;
  while (!EndsStatementList(token_.kind) && token_.kind != Kind::kEnd && token_.kind != Kind::kEndWhile &&
         token_.kind != Kind::kEndFor) {
    if (FormCalcStatement statement = ParseStatement()) statements.push_back(std::move(statement));
  }
  return Make<CXFA_FMBlockExpression>(std::move(statements));
}

FormCalcStatement FormCalcParser::ParseStatement() {
  switch (token_.kind) {
    case Kind::kLeftParenthesis:
    case Kind::kPlus:
    case Kind::kMinus:
    case Kind::kNull:
    case Kind::kNot:
    case Kind::kIdentifier:
    case Kind::kString:
    case Kind::kNumber:
      return ParseExpressionStatement();
    case Kind::kDo: {
      NextToken();
      FormCalcStatement body = ParseBlock();
      Check(Kind::kEnd);
      return body;
    }
    case Kind::kBreak:
      NextToken();
      return Make<CXFA_FMBreakExpression>(u"break");
    case Kind::kContinue:
      NextToken();
      return Make<CXFA_FMBreakExpression>(u"continue");
    case Kind::kIf:
      return ParseIfStatement();
    case Kind::kFor:
      return ParseForStatement();
    case Kind::kForeach:
      return ParseForeachStatement();
    case Kind::kFunc:
      return ParseFunctionDefinition();
    case Kind::kVar:
      return ParseVariable();
    case Kind::kWhile:
      return ParseWhileStatement();
    default:
      ReportError(u"unexpected expression '" + std::u16string(token_.text) + u"'");
      NextToken();
      return nullptr;
  }
}

FormCalcStatement FormCalcParser::ParseExpressionStatement() {
  FormCalcExpression expression = ParseAssignment();
  return Make<CXFA_FMExpExpression>(std::move(expression));
}

FormCalcStatement FormCalcParser::ParseVariable() {
  NextToken();
  const std::optional<CJXQ_WideView> name = TakeIdentifier();
  // Without "=" the value stays null and is emitted as an empty string. A missing name has already
  // set an error, so the empty name never gets into a node.
  FormCalcExpression value = Take(Kind::kAssign) ? ParseAssignment() : nullptr;
  return Make<CXFA_FMVarExpression>(name.value_or(u""), std::move(value));
}

FormCalcStatement FormCalcParser::ParseFunctionDefinition() {
  const Nesting nesting(*this, kNestingOfBlock);
  NextToken();
  const std::optional<CJXQ_WideView> name = TakeIdentifier();
  Check(Kind::kLeftParenthesis);
  std::vector<CJXQ_WideView> parameters;
  if (!Take(Kind::kRightParenthesis)) {
    do {
      const std::optional<CJXQ_WideView> parameter = TakeIdentifier();
      if (!parameter) break;
      parameters.push_back(*parameter);
    } while (Take(Kind::kComma));
    Check(Kind::kRightParenthesis);
  }
  Check(Kind::kDo);
  FormCalcStatements body;
  // The list also ends at a stray "else" or "endif", which the check for "endfunc" then reports.
  if (token_.kind != Kind::kEndFunc) body = ParseStatementList();
  Check(Kind::kEndFunc);
  return Make<CXFA_FMFunctionDefinition>(name.value_or(u""), std::move(parameters), std::move(body));
}

FormCalcStatement FormCalcParser::ParseIfStatement() {
  const Nesting nesting(*this, kNestingOfBranch);
  const FormCalcToken word = token_;
  // Only the token behind the parentheses tells the statement from a call of the function If, so
  // the place to return to is kept.
  const FormCalcLexer behind_word = lexer_;
  NextToken();
  Check(Kind::kLeftParenthesis);
  FormCalcExpression condition;
  // This also reads the arguments of a call: for If(a, b, c) it goes through all three and ends
  // with c, which is dropped when the text is read again. "if ()" leaves the condition null.
  while (token_.kind != Kind::kRightParenthesis) {
    condition = ParseAssignment();  // of several, the last one counts
    if (!Take(Kind::kComma)) break;
  }
  Check(Kind::kRightParenthesis);

  if (token_.kind != Kind::kThen) {  // the function If(…) and not a statement
    // Goes back and reads the word as a name, which makes the parentheses an argument list. An
    // "if" inside them is handled by ParsePrimary and not here, so the text is read twice at most.
    // An error from the first reading stays.
    lexer_ = behind_word;
    token_ = {.text = u"if", .kind = Kind::kIdentifier, .line = word.line};
    return ParseExpressionStatement();
  }
  NextToken();
  FormCalcStatement then_branch = ParseBlock();
  FormCalcStatement else_branch;
  // In "if (a) then x elseif (b) then y endif" the second if becomes the else branch of the first.
  // The nested call consumes the "endif", so this one must not check for it.
  if (token_.kind == Kind::kElseIf) {
    else_branch = ParseIfStatement();  // up to the one "endif"
  } else {
    if (Take(Kind::kElse)) else_branch = ParseBlock();
    Check(Kind::kEndIf);
  }
  return Make<CXFA_FMIfExpression>(std::move(condition), std::move(then_branch), std::move(else_branch));
}

FormCalcStatement FormCalcParser::ParseWhileStatement() {
  NextToken();
  FormCalcExpression condition = ParseParenthesized();
  Check(Kind::kDo);
  FormCalcStatement body = ParseBlock();
  Check(Kind::kEndWhile);
  return Make<CXFA_FMWhileExpression>(std::move(condition), std::move(body));
}

FormCalcStatement FormCalcParser::ParseForStatement() {
  CXFA_FMForExpression::Parts parts;
  NextToken();
  if (token_.kind != Kind::kIdentifier) ReportUnexpected(u"identifier");
  parts.variable = token_.text;
  NextToken();
  if (Take(Kind::kAssign)) {
    parts.start = ParseAssignment();
  } else {
    ReportUnexpected(u"'='");
  }
  parts.goes_up = token_.kind == Kind::kUpto;
  if (!parts.goes_up && token_.kind != Kind::kDownto) ReportUnexpected(u"'upto or downto'");
  NextToken();
  parts.end = ParseAssignment();
  if (Take(Kind::kStep)) parts.step = ParseAssignment();
  Check(Kind::kDo);
  parts.body = ParseBlock();
  Check(Kind::kEndFor);
  return Make<CXFA_FMForExpression>(std::move(parts));
}

FormCalcStatement FormCalcParser::ParseForeachStatement() {
  NextToken();
  if (token_.kind != Kind::kIdentifier) ReportUnexpected(u"identifier");
  const CJXQ_WideView variable = token_.text;
  NextToken();
  Check(Kind::kIn);
  Check(Kind::kLeftParenthesis);
  FormCalcExpressions values;
  if (token_.kind == Kind::kRightParenthesis) {
    ReportError(u"unexpected expression ''");
  } else {
    do {
      // Lets the list end with a comma, as in "(a, b,)".
      if (token_.kind == Kind::kRightParenthesis) break;
      if (FormCalcExpression value = ParseAssignment()) values.push_back(std::move(value));
    } while (Take(Kind::kComma));
  }
  Check(Kind::kRightParenthesis);
  Check(Kind::kDo);
  FormCalcStatement body = ParseBlock();
  Check(Kind::kEndFor);
  return Make<CXFA_FMForeachExpression>(variable, std::move(values), std::move(body));
}

// ---- Expressions ----

// All operators with two operands group from the left, "=" included.
FormCalcExpression FormCalcParser::ParseAssignment() {
  FormCalcExpression left = ParseBinary(kLowestLevel);
  while (Take(Kind::kAssign)) {
    FormCalcExpression right = ParseBinary(kLowestLevel);
    left = Make<CXFA_FMAssignExpression>(std::move(left), std::move(right));
    // The loop grows a tree that leans to the left without recursing, so Nesting doesn't notice
    // it. The height is limited here because emitting the tree does recurse. After an error left
    // is null.
    if (left && left->Height() > kMaxHeight) ReportError(u"too many nested expressions");
  }
  return left;
}

// Operands come from the next higher level, so higher levels bind more tightly. For 1 + 2 * 3,
// level 4 gets 1, takes "+" and asks level 5 for the right side, which returns 2 * 3. For 5 - 2 -
// 1 the right side is read above level 4 and stops before the second "-", which gives (5 - 2) - 1.
FormCalcExpression FormCalcParser::ParseBinary(int level) {
  static constexpr BinaryOperator kOperators[] = {
      {Kind::kOr, 0, u"logical_or_operator"},       {Kind::kAnd, 1, u"logical_and_operator"},
      {Kind::kEqual, 2, u"equality_operator"},      {Kind::kNotEqual, 2, u"notequality_operator"},
      {Kind::kLess, 3, u"less_operator"},           {Kind::kGreater, 3, u"greater_operator"},
      {Kind::kLessEqual, 3, u"lessequal_operator"}, {Kind::kGreaterEqual, 3, u"greaterequal_operator"},
      {Kind::kPlus, 4, u"plus_operator"},           {Kind::kMinus, 4, u"minus_operator"},
      {Kind::kTimes, 5, u"multiple_operator"},      {Kind::kDivide, 5, u"divide_operator"}};

  if (level == kUnaryLevel) return ParseUnary();
  FormCalcExpression left = ParseBinary(level + 1);
  while (true) {
    const auto* const found = std::ranges::find_if(
        kOperators, [&](const BinaryOperator& op) { return op.kind == token_.kind && op.level == level; });
    if (found == std::end(kOperators)) return left;
    NextToken();
    FormCalcExpression right = ParseBinary(level + 1);
    left = Make<CXFA_FMBinExpression>(found->member, std::move(left), std::move(right));
    if (left && left->Height() > kMaxHeight) ReportError(u"too many nested expressions");
  }
}

// Null stands for "()" as well as for an error. A "while" accepts the empty condition;
// ParsePrimary reports it.
FormCalcExpression FormCalcParser::ParseParenthesized() {
  Check(Kind::kLeftParenthesis);
  if (Take(Kind::kRightParenthesis)) return nullptr;
  FormCalcExpression expression = ParseAssignment();
  Check(Kind::kRightParenthesis);
  return expression;
}

FormCalcExpression FormCalcParser::ParseUnary() {
  // Nested parentheses, indexes, arguments and signs in a row all come back through here, so this
  // one guard covers the recursion of expressions.
  const Nesting nesting(*this, kNestingOfBlock);
  const std::u16string_view member = token_.kind == Kind::kPlus    ? u"positive_operator"
                                     : token_.kind == Kind::kMinus ? u"negative_operator"
                                     : token_.kind == Kind::kNot   ? u"logical_not_operator"
                                                                   : u"";
  if (member.empty()) return ParsePrimary();
  NextToken();
  // The operand includes accesses but no binary operator: -a.b * c is (-(a.b)) * c.
  FormCalcExpression operand = ParseUnary();
  return Make<CXFA_FMUnaryExpression>(member, std::move(operand));
}

FormCalcExpression FormCalcParser::ParsePrimary() {
  const FormCalcToken first = token_;
  FormCalcExpression expression;
  switch (first.kind) {
    case Kind::kLeftParenthesis:
      expression = ParseParenthesized();
      if (!expression) ReportError(u"unexpected expression ''");
      break;
    case Kind::kIf:
      // Inside an expression "if" can only be the function, so it becomes a name and ParsePostfix
      // reads its arguments.
      NextToken();
      expression = Make<CXFA_FMIdentifierExpressionn>(first.text);
      break;
    case Kind::kNull:
      NextToken();
      expression = Make<CXFA_FMNullExpression>();
      break;
    case Kind::kString:
      NextToken();
      expression = Make<CXFA_FMStringExpression>(first.text);
      break;
    case Kind::kNumber:
      NextToken();
      expression = Make<CXFA_FMNumberExpression>(first.text);
      break;
    case Kind::kIdentifier:
      NextToken();
      if (token_.kind == Kind::kLeftBracket) {
        auto index = ParseIndex();
        // A bare "a[1]" is an access to the member a, with null for the object.
        expression = Make<CXFA_FMDotAccessorExpression>(Kind::kDot, nullptr, first.text, std::move(index));
      } else {
        expression = Make<CXFA_FMIdentifierExpressionn>(first.text);
      }
      break;
    default:
      ReportError(u"unexpected expression '" + std::u16string(first.text) + u"'");
      NextToken();
      return nullptr;
  }
  return ParsePostfix(std::move(expression));
}

FormCalcExpression FormCalcParser::ParsePostfix(FormCalcExpression expression) {
  while (true) {
    const Kind access = token_.kind;
    switch (access) {
      case Kind::kLeftParenthesis: {
        FormCalcExpressions arguments = ParseArguments();
        expression =
            ParseIndexOfResult(Make<CXFA_FMCallExpression>(std::move(expression), std::move(arguments)));
        break;
      }
      case Kind::kDotAll:
        NextToken();
        expression = Make<CXFA_FMDotAccessorExpression>(
            access, std::move(expression), u"*",
            std::make_unique<CXFA_FMIndexExpression>(CXFA_FMIndexExpression::kNone, nullptr));
        break;
      case Kind::kDot:
      case Kind::kDotClass:
      case Kind::kDotDot:
        NextToken();
        if (token_.kind != Kind::kIdentifier) {
          ReportUnexpected(u"identifier");
          return expression;
        }
        expression = ParseMember(std::move(expression), access);
        break;
      default:
        return expression;
    }
    if (expression && expression->Height() > kMaxHeight) ReportError(u"too many nested expressions");
  }
}

FormCalcExpression FormCalcParser::ParseMember(FormCalcExpression object, Kind access) {
  const CJXQ_WideView name = token_.text;
  NextToken();
  // Only a plain dot makes a method call. After the other accesses the "(" stays, and ParsePostfix
  // makes the member the callee of an ordinary call.
  if (access == Kind::kDot && token_.kind == Kind::kLeftParenthesis) {
    FormCalcExpressions arguments = ParseArguments();
    return ParseIndexOfResult(
        Make<CXFA_FMMethodCallExpression>(std::move(object), name, std::move(arguments)));
  }
  auto index = token_.kind == Kind::kLeftBracket
                   ? ParseIndex()
                   : std::make_unique<CXFA_FMIndexExpression>(CXFA_FMIndexExpression::kNone, nullptr);
  return Make<CXFA_FMDotAccessorExpression>(access, std::move(object), name, std::move(index));
}

FormCalcExpression FormCalcParser::ParseIndexOfResult(FormCalcExpression result) {
  if (token_.kind != Kind::kLeftBracket) return result;
  auto index = ParseIndex();
  // The empty member name marks an index on the result itself, as in f(x)[2].
  return Make<CXFA_FMDotAccessorExpression>(Kind::kDot, std::move(result), u"", std::move(index));
}

// Commas may be missing.
FormCalcExpressions FormCalcParser::ParseArguments() {
  FormCalcExpressions arguments;
  NextToken();
  while (token_.kind != Kind::kRightParenthesis && token_.kind != Kind::kEndOfText) {
    if (FormCalcExpression argument = ParseAssignment()) arguments.push_back(std::move(argument));
    // f(a b) therefore has two arguments, like f(a, b).
    Take(Kind::kComma);
  }
  Check(Kind::kRightParenthesis);
  return arguments;
}

std::unique_ptr<CXFA_FMIndexExpression> FormCalcParser::ParseIndex() {
  using Index = CXFA_FMIndexExpression;
  NextToken();
  Index::Kind kind = Index::kAbsolute;
  FormCalcExpression value;
  if (Take(Kind::kTimes)) {
    kind = Index::kAll;
  } else {
    // A leading sign chooses the kind and isn't part of the value: [-1] is kBackward with 1, while
    // [1] is kAbsolute with 1.
    if (Take(Kind::kPlus)) {
      kind = Index::kForward;
    } else if (Take(Kind::kMinus)) {
      kind = Index::kBackward;
    }
    value = ParseAssignment();
  }
  Check(Kind::kRightBracket);
  return Make<Index>(kind, std::move(value));
}

bool FormCalcToJavaScript(std::u16string_view source, std::u16string& javascript, std::u16string& error) {
  javascript.clear();
  error.clear();
  if (source.empty()) return true;
  FormCalcErrorInfo error_info;
  FormCalcParser parser(source, error_info);
  const FormCalcStatements statements = parser.ParseStatementList();
  // Nodes are null only after an error, so past this point the emitter may follow the required
  // parts without testing them.
  if (!error_info.message.empty()) {
    error = std::move(error_info.message);
    return false;
  }
  javascript = EmitProgram(statements);
  return true;
}
