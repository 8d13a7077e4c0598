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

constexpr WrittenToken kWords[] = {
    {u"and", Kind::And},         {u"break", Kind::Break},     {u"continue", Kind::Continue},
    {u"do", Kind::Do},           {u"downto", Kind::Downto},   {u"else", Kind::Else},
    {u"elseif", Kind::ElseIf},   {u"end", Kind::End},         {u"endfor", Kind::EndFor},
    {u"endfunc", Kind::EndFunc}, {u"endif", Kind::EndIf},     {u"endwhile", Kind::EndWhile},
    {u"eof", Kind::EndOfText},   {u"eq", Kind::Equal},        {u"exit", Kind::Unused},
    {u"for", Kind::For},         {u"foreach", Kind::Foreach}, {u"func", Kind::Func},
    {u"ge", Kind::GreaterEqual}, {u"gt", Kind::Greater},      {u"if", Kind::If},
    {u"in", Kind::In},           {u"infinity", Kind::Unused}, {u"le", Kind::LessEqual},
    {u"lt", Kind::Less},         {u"nan", Kind::Unused},      {u"ne", Kind::NotEqual},
    {u"not", Kind::Not},         {u"null", Kind::Null},       {u"or", Kind::Or},
    {u"return", Kind::Unused},   {u"step", Kind::Step},       {u"then", Kind::Then},
    {u"throw", Kind::Unused},    {u"upto", Kind::Upto},       {u"var", Kind::Var},
    {u"while", Kind::While}};

// Longer ones first: ".." before ".".
constexpr WrittenToken kOperators[] = {{u"..", Kind::DotDot},
                                       {u".#", Kind::DotClass},
                                       {u".*", Kind::DotAll},
                                       {u"<=", Kind::LessEqual},
                                       {u"<>", Kind::NotEqual},
                                       {u"==", Kind::Equal},
                                       {u">=", Kind::GreaterEqual},
                                       {u"&", Kind::And},
                                       {u"(", Kind::LeftParenthesis},
                                       {u")", Kind::RightParenthesis},
                                       {u"*", Kind::Times},
                                       {u"+", Kind::Plus},
                                       {u",", Kind::Comma},
                                       {u"-", Kind::Minus},
                                       {u".", Kind::Dot},
                                       {u"/", Kind::Divide},
                                       {u"<", Kind::Less},
                                       {u"=", Kind::Assign},
                                       {u">", Kind::Greater},
                                       {u"[", Kind::LeftBracket},
                                       {u"]", Kind::RightBracket},
                                       {u"|", Kind::Or}};

constexpr std::u16string_view kWordEnds = u"\t\n\v\f\r .;\"=<>,()[]&|+-*/";

bool IsSameWord(std::u16string_view a, std::u16string_view lower_case) {
  return std::ranges::equal(a, lower_case, {}, [](char16_t c) { return base::ToAsciiLower(c); });
}

}  // namespace

std::u16string_view WrittenForm(FormCalcTokenKind kind) {
  for (const WrittenToken& token : kOperators) {
    if (token.kind == kind) return token.text;
  }
  for (const WrittenToken& token : kWords) {
    if (token.kind == kind) return token.text;
  }
  return {};
}

FormCalcLexer::FormCalcLexer(CJXQ_WideView source, FormCalcErrorInfo& error)
    : source_(source.substr(0, source.find(u'\0'))), error_(&error) {}

FormCalcToken FormCalcLexer::Fail(FormCalcToken token, std::u16string message) {
  *error_ = {.line = line_, .message = std::move(message), .is_final = true};
  token.kind = Kind::EndOfText;
  return token;
}

FormCalcToken FormCalcLexer::FailAtUnit(FormCalcToken token) {
  return Fail(token, u"unsupported char '" + std::u16string(1, Peek()) + u"'");
}

int FormCalcLexer::SupportedUnits(size_t position) const {
  const char16_t unit = source_[position];
  if (base::IsHighSurrogate(unit))
    return position + 1 < source_.size() && base::IsLowSurrogate(source_[position + 1]) ? 2 : 0;
  return base::IsAsciiSpace(unit) || (unit >= 0x20 && unit <= 0xFFFD && !base::IsSurrogate(unit)) ? 1 : 0;
}

bool FormCalcLexer::SkipBlanksAndComments() {
  for (; position_ < source_.size(); ++position_) {
    if (Peek() == ';' || (Peek() == '/' && Peek(1) == '/'))
      position_ = std::min(source_.find_first_of(u"\r\n", position_), source_.size());
    if (Peek() == '\n') {
      ++line_;
    } else if (!base::IsAsciiSpace(Peek())) {
      break;
    }
  }
  return position_ < source_.size();
}

FormCalcToken FormCalcLexer::NextToken() {
  const bool has_more = !error_->is_final && SkipBlanksAndComments();
  FormCalcToken token{.line = line_};
  if (!has_more) {
    token.kind = Kind::EndOfText;
    return token;
  }

  const char16_t unit = Peek();
  if (!SupportedUnits(position_)) return FailAtUnit(token);
  if (unit == '"') return ScanString(token);
  if (base::IsAsciiDigit(unit) || (unit == '.' && base::IsAsciiDigit(Peek(1)))) return ScanNumber(token);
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
  if (Peek() == '0' && base::ToAsciiLower(Peek(1)) == 'x' && base::HexDigitValue(Peek(2)) >= 0) {
    position_ += 2;
    while (base::HexDigitValue(Peek()) >= 0) ++position_;
  } else {
    skip_digits();
    if (Peek() == '.') {
      ++position_;
      skip_digits();
    }
    const size_t sign = Peek(1) == '+' || Peek(1) == '-' ? 1 : 0;
    if (base::ToAsciiLower(Peek()) == 'e' && base::IsAsciiDigit(Peek(1 + sign))) {
      position_ += 1 + sign;
      skip_digits();
    }
  }
  if (base::IsAsciiLetter(Peek())) return Fail(token, u"bad suffix on number");
  token.text = source_.substr(start, position_ - start);
  token.kind = Kind::Number;
  return token;
}

// A quote inside is written twice. Without an end the literal runs to the end of the script.
FormCalcToken FormCalcLexer::ScanString(FormCalcToken token) {
  const size_t start = position_++;
  while (position_ < source_.size()) {
    if (Peek() == '"') {
      ++position_;
      if (Peek() != '"') break;
    }
    const int units = SupportedUnits(position_);
    if (!units) return FailAtUnit(token);
    position_ += units;
  }
  token.text = source_.substr(start, position_ - start);
  token.kind = Kind::String;
  return token;
}

FormCalcToken FormCalcLexer::ScanIdentifier(FormCalcToken token) {
  const size_t start = position_;
  while (position_ < source_.size() && kWordEnds.find(Peek()) == kWordEnds.npos) {
    const int units = SupportedUnits(position_);
    if (!units) return FailAtUnit(token);
    position_ += units;
  }
  token.text = source_.substr(start, position_ - start);
  const auto* const word =
      std::ranges::find_if(kWords, [&](const WrittenToken& w) { return IsSameWord(token.text, w.text); });
  token.kind = word == std::end(kWords) ? Kind::Identifier : word->kind;
  return token;
}
