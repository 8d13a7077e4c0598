/*
 * Cuts a script into tokens, one for each call of NextToken. That skips blanks and comments, looks
 * at the next characters and hands over to the scanner for strings, numbers or identifiers, or
 * matches an operator itself. Place and line belong to each lexer, but the error belongs to the
 * caller and is shared by copies. A failure in one copy therefore ends the text for all of them,
 * and from then on NextToken returns kEndOfText.
 */
#include "xfa/formcalc/translator/lexer.h"

#include <algorithm>
#include <utility>

#include "base/ascii.h"
#include "base/utf8.h"

namespace {

using Kind = FormCalcTokenKind;

struct WrittenToken {
  std::u16string_view text;
  Kind kind;
};

// Entries must be in lower case, since IsSameWord lowers only the script's side. Words and
// operators can share a kind: "and" and "&" are both kAnd.
constexpr WrittenToken kWords[] = {
    {u"and", Kind::kAnd},         {u"break", Kind::kBreak},     {u"continue", Kind::kContinue},
    {u"do", Kind::kDo},           {u"downto", Kind::kDownto},   {u"else", Kind::kElse},
    {u"elseif", Kind::kElseIf},   {u"end", Kind::kEnd},         {u"endfor", Kind::kEndFor},
    {u"endfunc", Kind::kEndFunc}, {u"endif", Kind::kEndIf},     {u"endwhile", Kind::kEndWhile},
    {u"eof", Kind::kEndOfText},   {u"eq", Kind::kEqual},        {u"exit", Kind::kUnused},
    {u"for", Kind::kFor},         {u"foreach", Kind::kForeach}, {u"func", Kind::kFunc},
    {u"ge", Kind::kGreaterEqual}, {u"gt", Kind::kGreater},      {u"if", Kind::kIf},
    {u"in", Kind::kIn},           {u"infinity", Kind::kUnused}, {u"le", Kind::kLessEqual},
    {u"lt", Kind::kLess},         {u"nan", Kind::kUnused},      {u"ne", Kind::kNotEqual},
    {u"not", Kind::kNot},         {u"null", Kind::kNull},       {u"or", Kind::kOr},
    {u"return", Kind::kUnused},   {u"step", Kind::kStep},       {u"then", Kind::kThen},
    {u"throw", Kind::kUnused},    {u"upto", Kind::kUpto},       {u"var", Kind::kVar},
    {u"while", Kind::kWhile}};

// Longer ones first: ".." before ".".
constexpr WrittenToken kOperators[] = {{u"..", Kind::kDotDot},
                                       {u".#", Kind::kDotClass},
                                       {u".*", Kind::kDotAll},
                                       {u"<=", Kind::kLessEqual},
                                       {u"<>", Kind::kNotEqual},
                                       {u"==", Kind::kEqual},
                                       {u">=", Kind::kGreaterEqual},
                                       {u"&", Kind::kAnd},
                                       {u"(", Kind::kLeftParenthesis},
                                       {u")", Kind::kRightParenthesis},
                                       {u"*", Kind::kTimes},
                                       {u"+", Kind::kPlus},
                                       {u",", Kind::kComma},
                                       {u"-", Kind::kMinus},
                                       {u".", Kind::kDot},
                                       {u"/", Kind::kDivide},
                                       {u"<", Kind::kLess},
                                       {u"=", Kind::kAssign},
                                       {u">", Kind::kGreater},
                                       {u"[", Kind::kLeftBracket},
                                       {u"]", Kind::kRightBracket},
                                       {u"|", Kind::kOr}};

// The first character of every operator is in here, and so are the quote, the semicolon and
// blanks, which NextToken deals with earlier. ScanIdentifier thus finds at least one character to
// take. A character added here but handled nowhere else would give empty tokens without end.
constexpr std::u16string_view kWordEnds = u"\t\n\v\f\r .;\"=<>,()[]&|+-*/";

bool IsSameWord(std::u16string_view a, std::u16string_view lower_case) {
  return std::ranges::equal(a, lower_case, {}, [](char16_t c) { return base::ToAsciiLower(c); });
}

}  // namespace

// Operators are searched first, so kEqual gives "==" and not "eq". Kinds without a fixed spelling,
// such as kIdentifier or kNumber, give an empty view.
std::u16string_view WrittenForm(FormCalcTokenKind kind) {
  for (const WrittenToken& token : kOperators) {
    if (token.kind == kind) return token.text;
  }
  for (const WrittenToken& token : kWords) {
    if (token.kind == kind) return token.text;
  }
  return {};
}

// The script ends at its first null character, because Peek returns that for the end of the text.
// Without one, find gives npos and the whole source is kept.
FormCalcLexer::FormCalcLexer(CJXQ_WideView source, FormCalcErrorInfo& error)
    : source_(source.substr(0, source.find(u'\0'))), error_(&error) {}

// Setting is_final is what stops NextToken. The token becomes kEndOfText so that a caller needs no
// separate check to stop reading.
FormCalcToken FormCalcLexer::Fail(FormCalcToken token, std::u16string message) {
  *error_ = {.line = line_, .message = std::move(message), .is_final = true};
  token.kind = Kind::kEndOfText;
  return token;
}

FormCalcToken FormCalcLexer::FailAtUnit(FormCalcToken token) {
  return Fail(token, u"unsupported char '" + std::u16string(1, Peek()) + u"'");
}

// Position must lie inside the source. Surrogates count only as a high one followed by a low one;
// a lone one gives 0, as do 0xFFFE, 0xFFFF and control characters that aren't blanks.
int FormCalcLexer::SupportedUnits(size_t position) const {
  const char16_t unit = source_[position];
  if (base::IsHighSurrogate(unit))
    return position + 1 < source_.size() && base::IsLowSurrogate(source_[position + 1]) ? 2 : 0;
  return base::IsAsciiSpace(unit) || (unit >= 0x20 && unit <= 0xFFFD && !base::IsSurrogate(unit)) ? 1 : 0;
}

bool FormCalcLexer::SkipBlanksAndComments() {
  for (; position_ < source_.size(); ++position_) {
    // A comment runs up to its line break, which stays for the tests below so that the line is
    // counted. In the last line nothing is found, and min turns npos into the end of the text.
    if (Peek() == ';' || (Peek() == '/' && Peek(1) == '/'))
      position_ = std::min(source_.find_first_of(u"\r\n", position_), source_.size());
    // Only "\n" counts, so "\r\n" is one line and not two.
    if (Peek() == '\n') {
      ++line_;
    } else if (!base::IsAsciiSpace(Peek())) {
      break;
    }
  }
  return position_ < source_.size();
}

FormCalcToken FormCalcLexer::NextToken() {
  // The error is checked first, so after a failure nothing more of the source is read.
  const bool has_more = !error_->is_final && SkipBlanksAndComments();
  // Made after the blanks are skipped, so it holds the line on which the token starts.
  FormCalcToken token{.line = line_};
  if (!has_more) {
    token.kind = Kind::kEndOfText;
    return token;
  }

  const char16_t unit = Peek();
  if (!SupportedUnits(position_)) return FailAtUnit(token);
  if (unit == '"') return ScanString(token);
  // Must come before the operators, or ".5" would be read as a dot and the number 5.
  if (base::IsAsciiDigit(unit) || (unit == '.' && base::IsAsciiDigit(Peek(1)))) return ScanNumber(token);
  // The first match wins, which is why "<=" has to stand before "<" in the table.
  for (const WrittenToken& written : kOperators) {
    if (!source_.substr(position_).starts_with(written.text)) continue;
    position_ += written.text.size();
    token.kind = written.kind;
    return token;
  }
  return ScanIdentifier(token);
}

FormCalcToken FormCalcLexer::ScanNumber(FormCalcToken token) {
  const size_t start = position_;
  const auto skip_digits = [&] {
    while (base::IsAsciiDigit(Peek())) ++position_;
  };
  // A hexadecimal number needs a digit after the x. In "0x" alone just the 0 is read as a number,
  // and the x then fails as a bad suffix.
  if (Peek() == '0' && base::ToAsciiLower(Peek(1)) == 'x' && base::HexDigitValue(Peek(2)) >= 0) {
    position_ += 2;
    while (base::HexDigitValue(Peek()) >= 0) ++position_;
  } else {
    skip_digits();
    if (Peek() == '.') {
      ++position_;
      skip_digits();
    }
    // An exponent is taken only when a digit follows it, after a sign or directly. For "1e+5" sign
    // is 1 and Peek(2) is the 5; in "1e" or "1e+" the e is left and fails below.
    const size_t sign = Peek(1) == '+' || Peek(1) == '-' ? 1 : 0;
    if (base::ToAsciiLower(Peek()) == 'e' && base::IsAsciiDigit(Peek(1 + sign))) {
      position_ += 1 + sign;
      skip_digits();
    }
  }
  // A letter right after the digits is an error and doesn't start a new token: "12ab" fails as a
  // whole.
  if (base::IsAsciiLetter(Peek())) return Fail(token, u"bad suffix on number");
  token.text = source_.substr(start, position_ - start);
  token.kind = Kind::kNumber;
  return token;
}

// A quote inside is written twice. Without an end the literal runs to the end of the script.
FormCalcToken FormCalcLexer::ScanString(FormCalcToken token) {
  // The text keeps its outer quotes and its doubled ones, as written.
  const size_t start = position_++;
  while (position_ < source_.size()) {
    if (Peek() == '"') {
      ++position_;
      // Another quote right after this one is the second of a pair, which the code below takes as
      // an ordinary character. So "a""b" is one token of six characters.
      if (Peek() != '"') break;
    }
    const int units = SupportedUnits(position_);
    if (!units) return FailAtUnit(token);
    position_ += units;
  }
  token.text = source_.substr(start, position_ - start);
  token.kind = Kind::kString;
  return token;
}

FormCalcToken FormCalcLexer::ScanIdentifier(FormCalcToken token) {
  const size_t start = position_;
  // Whatever isn't in kWordEnds belongs to the word, digits and signs like $ included, while "a.b"
  // ends at the dot and gives three tokens.
  while (position_ < source_.size() && kWordEnds.find(Peek()) == kWordEnds.npos) {
    const int units = SupportedUnits(position_);
    if (!units) return FailAtUnit(token);
    position_ += units;
  }
  token.text = source_.substr(start, position_ - start);
  // Compares whole words: "format" is an identifier although it begins with "for", and "EndIf" is
  // the same as "endif". Words of the language keep their text as well.
  const auto* const word =
      std::ranges::find_if(kWords, [&](const WrittenToken& w) { return IsSameWord(token.text, w.text); });
  token.kind = word == std::end(kWords) ? Kind::kIdentifier : word->kind;
  return token;
}
