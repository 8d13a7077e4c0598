// Pictures of numbers, such as "num{($z,zz9.99)}". The digits in front of the point are matched from the
// point to the left, those behind it to the right.

#include <algorithm>
#include <charconv>
#include <limits>
#include <ranges>

#include "base/ascii.h"
#include "xfa/locale/decimal.h"
#include "xfa/locale/picture.h"
#include "xfa/locale/picture_parts.h"

using xfa::NumberSymbol;
using xfa::PictureSymbol;

namespace {

constexpr int kMaxPlaces = 1000;  // that an exponent may move the point

// ---- The picture ----

bool IsDigitSymbol(char16_t kind) { return kind == '9' || kind == 'z' || kind == 'Z'; }
// The first of these splits a picture in two. Which of them show a decimal symbol is decided in
// WriteFraction.
bool IsPointSymbol(char16_t kind) { return kind == '.' || kind == 'V' || kind == 'v'; }

// A picture split into symbols, as NumberWriter and NumberReader use it. After SplitNumberPicture
// `locale` is not null; it is borrowed, not owned.
struct NumberPicture {
  IJXQ_Locale* locale = nullptr;
  std::vector<PictureSymbol> symbols;
  size_t point = 0;  // or the number of symbols
  bool is_percent = false, has_exponent = false;

  // What the locale lacks or leaves empty is replaced by `fallback`. Grouping and currency are
  // asked for without one, so they can be empty and their users have to cope with that.
  std::u16string Symbol(NumberSymbol symbol, std::u16string_view fallback = u"") const {
    const std::optional<CJXQ_WideString> text = locale->GetNumberSymbol(symbol);
    return std::u16string(text && !text->empty() ? CJXQ_WideView(*text) : fallback);
  }
  std::u16string Decimal() const { return Symbol(NumberSymbol::kDecimal, u"."); }
  std::u16string Minus() const { return Symbol(NumberSymbol::kMinus, u"-"); }

  auto IntegerPart() const { return std::span(symbols).first(point); }
  // The minimum keeps the start inside the vector: without a point this part is empty.
  auto FractionPart() const { return std::span(symbols).subspan(std::min(point + 1, symbols.size())); }
  bool HasPoint() const { return point < symbols.size(); }
};

xfa::NumberStyle StyleNamed(CJXQ_WideView name) {
  if (name == u"percent") return xfa::NumberStyle::kPercent;
  if (name == u"currency") return xfa::NumberStyle::kCurrency;
  // A name that is not known counts as decimal.
  return name == u"integer" ? xfa::NumberStyle::kInteger : xfa::NumberStyle::kDecimal;
}

// "CR" and the like are one symbol, "88" is as good as "8".
void JoinSymbols(std::vector<PictureSymbol>& symbols) {
  std::vector<PictureSymbol> joined;
  for (PictureSymbol& symbol : symbols) {
    if (!joined.empty()) {
      PictureSymbol& last = joined.back();
      const std::u16string pair = {last.kind, symbol.kind};
      if (pair == u"CR" || pair == u"cr" || pair == u"DB" || pair == u"db") {
        // Replaces the first letter, which is already stored. The spelling is kept because upper
        // and lower case are written differently for numbers that are not negative.
        last = {.kind = PictureSymbol::kCredit, .text = pair};
        continue;
      }
      // The stored "8" stays the last symbol, so a run of any length shrinks to one.
      if (pair == u"88") continue;
    }
    joined.push_back(std::move(symbol));
  }
  symbols = std::move(joined);
}

std::optional<NumberPicture> SplitNumberPicture(CJXQ_WideView picture, IJXQ_LocaleMgr& locales,
                                                IJXQ_Locale* default_locale) {
  // Collects the body of the picture without head and braces, then turns it into symbols. A head
  // like "num.integer{}" brings no digits of its own; there the locale's pattern becomes the body.
  NumberPicture result;
  std::u16string body;
  bool has_head = false;
  for (size_t i = 0; i < picture.size();) {
    if (picture[i] == '\'') {
      body += xfa::TakeQuoted(picture, i);
    } else if (!has_head && !xfa::IsConstantCharacter(picture[i])) {
      has_head = true;
      if (xfa::PeekWord(picture, i) != u"num") {  // the picture is nothing but a body
        // Starts again from the front. What was copied before this word would otherwise stand in
        // the body twice; has_head is set by now, so the second pass does not come here again.
        body.clear();
        i = 0;
        continue;
      }
      const xfa::SectionHead head = xfa::TakeSectionHead(picture, i, locales);
      result.locale = head.locale;
      if (!head.subcategory.empty()) {
        // The pattern comes from the locale that the head names, and from the default one only if
        // it names none.
        const IJXQ_Locale* const locale = head.locale ? head.locale : default_locale;
        if (locale) body += locale->GetNumberPattern(StyleNamed(head.subcategory));
      }
    } else {
      // Only a brace outside quotes is dropped, since quoted text was copied above.
      if (picture[i] != '}') body += picture[i];
      ++i;
    }
  }
  if (!result.locale) result.locale = default_locale;
  // Everything behind this line, and every user of the result, relies on a locale being there.
  if (!result.locale || body.empty()) return std::nullopt;

  // Has to come before the flags and the point are worked out, because joining shifts the
  // positions.
  result.symbols = xfa::ReadSymbols(body, {});
  JoinSymbols(result.symbols);
  const auto has_kind = [&](char16_t kind) {
    return std::ranges::count(result.symbols, kind, &PictureSymbol::kind) > 0;
  };
  result.is_percent = has_kind('%');
  result.has_exponent = has_kind('E');
  result.point =
      std::ranges::find_if(result.symbols, IsPointSymbol, &PictureSymbol::kind) - result.symbols.begin();
  return result;
}

// ---- The number ----

// Decimal digits of any length.
struct DigitText {
  bool is_negative = false;
  std::u16string integer, fraction;  // no zeros in front

  // Accepts an optional "-", digits and at most one ".", with digits on at least one side: "5."
  // and ".5" are numbers, "-" and "." are not. A second point ends up in the fraction and fails
  // the digit check. "007.50" is kept as "7" and "50".
  static std::optional<DigitText> Read(CJXQ_WideView text) {
    DigitText result;
    result.is_negative = text.starts_with(u'-');
    if (result.is_negative) text.remove_prefix(1);
    const size_t point = std::min(text.find(u'.'), text.size());
    result.integer = text.substr(0, point);
    result.fraction = text.substr(std::min(point + 1, text.size()));
    const auto are_digits = [](CJXQ_WideView digits) {
      return std::ranges::all_of(digits, [](char16_t c) { return base::IsAsciiDigit(c); });
    };
    if (text.empty() || text == u"." || !are_digits(result.integer) || !are_digits(result.fraction))
      return std::nullopt;
    result.Trim();
    return result;
  }

  void Trim() { integer.erase(0, std::min(integer.find_first_not_of(u'0'), integer.size())); }
  // Zeros in front are trimmed, so the integer part of zero is empty.
  bool IsZero() const { return integer.empty() && fraction.find_first_not_of(u'0') == fraction.npos; }

  // Multiplies by a power of ten without arithmetic, filling up with zeros: 1.5 moved by 2 is 150,
  // 5 moved by -2 is 0.05. Trimming comes last, as 0.05 moved by 2 first gives "05".
  void MovePoint(int places) {  // to the right
    if (places > 0) {
      if (fraction.size() < static_cast<size_t>(places)) fraction.resize(places, u'0');
      integer += fraction.substr(0, places);
      fraction.erase(0, places);
    } else if (places < 0) {
      const size_t count = -places;
      if (integer.size() < count) integer.insert(0, count - integer.size(), u'0');
      fraction.insert(0, integer, integer.size() - count, count);
      integer.resize(integer.size() - count);
    }
    Trim();
  }

  // Cuts the fraction but never lengthens it. The sign is not looked at, so -2.5 becomes -3.
  void RoundTo(size_t places) {  // halves away from zero
    if (fraction.size() <= places) return;
    const bool rounds_up = fraction[places] >= '5';
    fraction.resize(places);
    if (!rounds_up) return;
    // Carries from the last kept digit to the left, across the point. 9.99 with one place: "9" and
    // "9" both turn to "0", and the 1 inserted below makes it 10.0.
    for (std::u16string* digits : {&fraction, &integer}) {
      for (auto digit = digits->rbegin(); digit != digits->rend(); ++digit) {
        if (*digit != '9') {
          ++*digit;
          return;
        }
        *digit = u'0';
      }
    }
    integer.insert(0, 1, u'1');
  }

  void DropZeros() { fraction.resize(fraction.find_last_not_of(u'0') + 1); }  // npos + 1 is 0

  // Where the first digit that counts stands: 1 for units, 0 for tenths.
  int Magnitude() const {
    // Needs a number that is not zero to mean anything: 0.05 gives -1, 123 gives 3.
    return !integer.empty() ? static_cast<int>(integer.size())
                            : -static_cast<int>(fraction.find_first_not_of(u'0'));
  }

  std::u16string ToText() const {
    std::u16string text = is_negative ? u"-" : u"";
    text += integer.empty() ? u"0" : integer;
    if (!fraction.empty()) text.append(u".").append(fraction);
    return text;
  }
};

// Moves the point until `places` digits stand in front of it and adds the shift to `exponent`, so
// the value stays the same. With one place 1234.5 becomes 1.2345 and 3, 0.05 becomes 5 and -2.
// Zero has no first digit to place and is left alone.
void ApplyExponent(DigitText& number, int places, int& exponent) {
  if (number.IsZero()) return;
  const int shift = number.Magnitude() - places;
  exponent += shift;
  number.MovePoint(-shift);
}

// ---- Formatting ----

class NumberWriter {
 public:
  // Prepares the number in a fixed order: percent, exponent, rounding, sign. Rounding has to see
  // the digits where they will be shown. The picture is held by reference and has to outlive the
  // writer.
  NumberWriter(const NumberPicture& picture, DigitText number)
      : picture_(picture), number_(std::move(number)) {
    if (picture_.is_percent) number_.MovePoint(2);
    // At least one, so that a picture without digits in front of the point still yields an
    // exponent.
    const int places =
        std::max<int>(1, std::ranges::count_if(picture.IntegerPart(), IsDigitSymbol, &PictureSymbol::kind));
    if (picture_.has_exponent) ApplyExponent(number_, places, exponent_);
    Round();
    if (picture_.has_exponent && number_.Magnitude() > places) {  // 9.99 has become 10
      ApplyExponent(number_, places, exponent_);
      Round();
    }
    // Only after rounding is it known whether anything is left: -0.001 with two places is shown
    // without a sign.
    if (number_.IsZero()) number_.is_negative = false;
  }

  std::optional<CJXQ_WideString> Write() {
    // Pieces are gathered from the point to the left and joined in reverse, so a symbol of several
    // characters keeps its own order. Writing changes number_ and has_sign_, so a writer is good
    // for one text.
    std::vector<std::u16string> pieces;
    // Digits not placed yet; the next one to write is at left - 1.
    size_t left = number_.integer.size();
    // A value below 1 has the digit 0, which only "9" and "Z" show.
    const bool is_below_one = left == 0;
    if (is_below_one) {
      number_.integer = u"0";
      left = 1;
    }
    for (const PictureSymbol& symbol : picture_.IntegerPart() | std::views::reverse) {
      switch (symbol.kind) {
        case '9':
          // Without digits "9" goes on with zeros: 7 in "999" is "007".
          pieces.emplace_back(1, left > 0 ? number_.integer[--left] : u'0');
          break;
        case 'Z':
        case 'z': {
          // Where the digits have run out, "z" writes nothing and "Z" a space: 5 is "5" in "zz9"
          // and "  5" in "ZZ9".
          const bool has_digit = left > 0;
          if (has_digit) --left;
          if (has_digit && !is_below_one) {
            pieces.emplace_back(1, number_.integer[left]);
          } else if (symbol.kind == 'Z') {
            pieces.emplace_back(u" ");
          }
          break;
        }
        case ',':
          // A separator needs a digit on its left: "z,zz9" shows 234 without one and 1234 with
          // one.
          if (left > 0) pieces.push_back(picture_.Symbol(NumberSymbol::kGrouping));
          break;
        case 'S':
        case 's':
          if (number_.is_negative) {
            pieces.push_back(picture_.Minus());
            has_sign_ = true;
          } else if (symbol.kind == 'S') {
            pieces.emplace_back(u" ");
          }
          break;
        default:
          pieces.push_back(WriteOther(symbol).value_or(std::u16string(1, symbol.kind)));
      }
    }
    // 1234 does not fit "zz9", and cutting off digits would show another number. The 0 of a value
    // below 1 may be left over, as in ".99".
    if (left > 0 && !is_below_one) return std::nullopt;  // too few places
    std::u16string text;
    for (const std::u16string& piece : pieces | std::views::reverse) text += piece;
    if (picture_.HasPoint()) text += WriteFraction();
    // Has to follow WriteFraction, because a "CR" behind the point also shows the sign. Otherwise
    // -5 in "z9.99CR" would get a minus as well.
    if (number_.is_negative && !has_sign_) text.insert(0, picture_.Minus());
    return CJXQ_WideString(std::move(text));
  }

  // For a picture that has too few places.
  CJXQ_WideString WritePlain() const {
    // Ignores the places of the picture and groups by three, from the right: 1234567 gets its
    // separators before "567" and before "234". The number was already rounded by the constructor.
    std::u16string text = number_.integer.empty() ? u"0" : number_.integer;
    const std::u16string grouping = picture_.Symbol(NumberSymbol::kGrouping);
    for (size_t at = text.size(); at > 3;) text.insert(at -= 3, grouping);
    if (!number_.fraction.empty()) text += picture_.Decimal() + number_.fraction;
    if (number_.is_negative) text.insert(0, picture_.Minus());
    return text;
  }

 private:
  // Rounds to the number of digit symbols behind the point; with none it rounds to a whole number.
  void Round() {
    size_t places = 0;
    bool trims = false;
    for (const PictureSymbol& symbol : picture_.FractionPart()) {
      if (symbol.kind == '8') return;  // all digits
      if (!IsDigitSymbol(symbol.kind)) continue;
      ++places;
      // The last digit symbol decides. "9.9z" drops zeros at the end, and WriteFraction puts back
      // the one that "9" demands, so 2 becomes "2.0".
      trims = symbol.kind != '9';
    }
    number_.RoundTo(places);
    if (trims) number_.DropZeros();
  }

  // Needs a picture with a point, which is read from `symbols` by index.
  std::u16string WriteFraction() {
    std::u16string text;
    const PictureSymbol& point = picture_.symbols[picture_.point];
    const auto rest = picture_.FractionPart();
    const bool shows_digit = !rest.empty() && (rest[0].kind == '9' || rest[0].kind == 'Z');
    // "V" shows the decimal symbol in any case, "v" does not, and "." only if a digit follows: 5
    // is "5" in "z9.zz" but "5.00" in "z9.99".
    if (point.kind == 'V' || (point.kind == '.' && (!number_.fraction.empty() || shows_digit)))
      text += picture_.Decimal();
    size_t used = 0;
    for (const PictureSymbol& symbol : rest) {
      if (symbol.kind == '8') {
        text += number_.fraction.substr(used);
        used = number_.fraction.size();
      } else if (!IsDigitSymbol(symbol.kind)) {
        if (symbol.kind == ',') {
          // "S" and "s" write nothing on this side and leave has_sign_ alone, so Write puts the
          // minus in front.
          text += picture_.Symbol(NumberSymbol::kGrouping);
        } else if (symbol.kind != 'S' && symbol.kind != 's') {
          text += WriteOther(symbol).value_or(std::u16string(1, symbol.kind));
        }
      } else if (used < number_.fraction.size()) {
        text += number_.fraction[used++];
      } else if (symbol.kind != 'z') {
        text += u'0';
      }
    }
    return text;
  }

  // What is the same on both sides of the point; nothing for other characters.
  std::optional<std::u16string> WriteOther(const PictureSymbol& symbol) {
    const bool is_negative = number_.is_negative;
    switch (symbol.kind) {
      case PictureSymbol::kLiteral:
        return symbol.text;
      case '(':
        has_sign_ = true;
        return is_negative ? u"(" : u" ";
      case ')':
        return is_negative ? u")" : u" ";
      case PictureSymbol::kCredit:
        has_sign_ = true;
        if (is_negative) return symbol.text == u"cr" ? u"CR" : symbol.text;
        // Upper case holds its two places, lower case vanishes.
        return symbol.text == u"CR" || symbol.text == u"DB" ? u"  " : u"";
      case 'E':
        return CJXQ_WideString::Format(u"E%+d", exponent_);
      case '$':
        return picture_.Symbol(NumberSymbol::kCurrency);
      case '%':
        return picture_.Symbol(NumberSymbol::kPercent, u"%");
      default:
        return std::nullopt;
    }
  }

  const NumberPicture& picture_;
  DigitText number_;
  int exponent_ = 0;
  bool has_sign_ = false;
};

// ---- Parsing ----

// Takes characters from one end of a text.
class TextEnd {
 public:
  TextEnd(CJXQ_WideView text, bool at_back) : text_(text), at_back_(at_back) {}

  bool IsEmpty() const { return text_.empty(); }
  CJXQ_WideView Rest() const { return text_; }
  // The null character is no digit, so callers can test for digits without asking first whether
  // the text is empty.
  char16_t Next() const { return text_.empty() ? u'\0' : at_back_ ? text_.back() : text_.front(); }
  // The text must not be empty; both callers look at Next() first.
  char16_t TakeNext() {
    const char16_t c = Next();
    Drop(1);
    return c;
  }
  bool Take(CJXQ_WideView part) {
    // An empty part is refused, so a symbol that the locale lacks never counts as found. After a
    // failure the text is unchanged and another spelling can be tried.
    if (part.empty() || !(at_back_ ? text_.ends_with(part) : text_.starts_with(part))) return false;
    Drop(part.size());
    return true;
  }

 private:
  void Drop(size_t count) { at_back_ ? text_.remove_suffix(count) : text_.remove_prefix(count); }

  CJXQ_WideView text_;
  bool at_back_;
};

// Matches a text against a picture and collects digits, sign and exponent in its fields. These are
// not reset, so each attempt needs a fresh reader.
class NumberReader {
 public:
  explicit NumberReader(const NumberPicture& picture) : picture_(picture) {}

  std::optional<CJXQ_WideString> Read(CJXQ_WideView text) {
    const std::optional<size_t> point = FindDecimalSymbol(text);
    if (point) return ReadParts(text.substr(0, *point), text.substr(*point + point_size_), true);
    // Copied before the first attempt, because a failed one leaves digits and flags behind.
    NumberReader other = *this;
    if (std::optional<CJXQ_WideString> value = ReadParts(text, {}, false)) return value;
    // "25 %" or "(5)" for a picture in which the last signs stand behind a fraction.
    if (!picture_.HasPoint()) return std::nullopt;
    // Splits behind the first run of digits and grouping symbols: "(5)" becomes "(5" and ")". In
    // "(z9.99)" the bracket at the end belongs to the fraction part and cannot match while
    // everything counts as integer.
    const size_t digits = text.find_first_of(u"0123456789");
    size_t end = std::min(digits, text.size());
    const std::u16string grouping = picture_.Symbol(NumberSymbol::kGrouping);
    while (end < text.size()) {
      if (!grouping.empty() && text.substr(end).starts_with(grouping)) {
        end += grouping.size();
      } else if (base::IsAsciiDigit(text[end])) {
        ++end;
      } else {
        break;
      }
    }
    return other.ReadParts(text.substr(0, end), text.substr(end), false);
  }

 private:
  // Also sets point_size_, which Read needs to skip the symbol; the "." of the second try may
  // differ in length from the locale's.
  std::optional<size_t> FindDecimalSymbol(CJXQ_WideView text) {
    const std::u16string decimal = picture_.Decimal();
    point_size_ = decimal.size();
    size_t at = text.find(decimal);
    // Canonical numbers are accepted too, but "1.234" is a thousand and more where "." groups digits.
    if (at == text.npos && picture_.Symbol(NumberSymbol::kGrouping) != u".") {
      point_size_ = 1;
      at = text.find(u'.');
    }
    return at == text.npos ? std::nullopt : std::optional(at);
  }

  std::optional<CJXQ_WideString> ReadParts(CJXQ_WideView integer, CJXQ_WideView fraction, bool has_point) {
    // Read from the back, so the last digit meets the symbol next to the point, however many
    // places the picture has.
    TextEnd left(integer, true);
    for (const PictureSymbol& symbol : picture_.IntegerPart() | std::views::reverse) {
      // The text may be shorter than the picture: "5" is accepted for "z,zz9".
      if (left.IsEmpty()) break;
      if (!Match(symbol, left, true)) return std::nullopt;
    }
    if (!left.IsEmpty()) {
      // A minus is allowed in front even if the picture has no symbol for it; anything else left
      // over is an error.
      if (left.Rest() != picture_.Minus() && left.Rest() != u"-") return std::nullopt;
      is_negative_ = true;
    }
    TextEnd right(fraction, false);
    for (const PictureSymbol& symbol : picture_.FractionPart()) {
      if (right.IsEmpty()) break;
      if (!has_point && IsDigitSymbol(symbol.kind)) continue;  // "(5)" has none of them
      if (!Match(symbol, right, false)) return std::nullopt;
    }
    // More digits than places are refused, not rounded: "1.234" does not fit "9.99".
    if (!right.IsEmpty()) return std::nullopt;
    return Result(has_point);
  }

  CJXQ_WideString Result(bool has_point) const {
    // Without exponent and percent the digits stay as typed, so "1.50" keeps its zero.
    std::u16string text = integer_;
    if (has_point && picture_.HasPoint()) text.append(u".").append(fraction_);
    if (exponent_ != 0 || is_percent_) {
      DigitText number{.integer = integer_, .fraction = fraction_};
      // "25%" moves by -2 and gives 0.25. The loop below drops zeros that only the move brought
      // into the fraction: "50%" is 0.5, while "50.00%" keeps two places and is 0.50.
      number.MovePoint(exponent_ - (is_percent_ ? 2 : 0));
      while (number.fraction.size() > fraction_.size() && number.fraction.ends_with(u'0'))
        number.fraction.pop_back();
      text = number.ToText();
    }
    return (is_negative_ ? u"-" : u"") + text;
  }

  bool TakeDigit(TextEnd& source, bool is_integer) {
    if (!base::IsAsciiDigit(source.Next())) return false;
    const char16_t digit = source.TakeNext();
    if (is_integer) {
      // Integer digits arrive from right to left, so each goes in front of the earlier ones.
      integer_.insert(integer_.begin(), digit);
    } else {
      fraction_ += digit;
    }
    return true;
  }

  // Takes what one symbol stands for from the open end of `source`. True does not mean that
  // something was taken: optional symbols succeed on nothing and leave the text to the next one.
  bool Match(const PictureSymbol& symbol, TextEnd& source, bool is_integer) {
    switch (symbol.kind) {
      case PictureSymbol::kLiteral:
        return symbol.text.empty() || source.Take(symbol.text);
      case PictureSymbol::kCredit:
        if (source.Take(u"CR") || source.Take(u"DB") || source.Take(u"db")) {
          is_negative_ = true;
        } else if (symbol.text == u"CR" || symbol.text == u"DB") {
          // Skips the spaces that the writer puts in place of an upper case sign.
          while (source.Take(u" ")) {
          }
        }
        return true;
      case '9':
        return TakeDigit(source, is_integer);
      case 'Z':
        // The writer shows a missing digit as a space here.
        if (is_integer) source.Take(u" ");
        [[fallthrough]];
      case 'z':
        // "|=" does not short-circuit, so a digit is taken even if an earlier place was empty.
        has_empty_place_ |= !TakeDigit(source, is_integer);
        return true;
      case '8':
        if (is_integer) return false;
        while (TakeDigit(source, false)) {
        }
        return true;
      case ',':  // "12,50" is not 1,250
        // The symbol is optional, so "1234" fits "z,zz9" too. After an empty place it is not
        // taken: in "12,50" the third place meets the comma, which then stays over and makes
        // ReadParts fail.
        if (!is_integer || !has_empty_place_) source.Take(picture_.Symbol(NumberSymbol::kGrouping));
        return true;
      case '$': {
        const std::u16string currency = picture_.Symbol(NumberSymbol::kCurrency);
        return currency.empty() || source.Take(currency);
      }
      case '%': {
        const bool is_there = source.Take(picture_.Symbol(NumberSymbol::kPercent, u"%"));
        is_percent_ = true;
        return is_there || !is_integer;
      }
      case '(':
      case ')':
        // Mirrors WriteOther: a space means not negative. With neither space nor bracket the text
        // is refused, so "(z9)" reads " 5 " but not "5".
        if (source.Take(u" ")) return true;
        is_negative_ = true;
        return source.Take(CJXQ_WideView(&symbol.kind, 1));
      case 'S':
        if (source.Take(u" ")) return true;
        [[fallthrough]];
      case 's':
        if (source.Take(u"+")) return true;
        if (source.Take(picture_.Minus()) || source.Take(u"-")) return is_negative_ = true;
        // "s" may be missing, "S" has to be there as a space, a plus or a minus.
        return symbol.kind == 's';
      case 'E':
        return is_integer ? ReadExponentBackwards(source) : ReadExponent(source);
      case '.':
      case 'V':
      case 'v':
        // The splitting point is in neither part, so this is a further one, which no text matches.
        return false;
      default:
        return source.Take(CJXQ_WideView(&symbol.kind, 1));
    }
  }

  bool ReadExponent(TextEnd& source) {
    if (!source.Take(u"E") && !source.Take(u"e")) return false;
    const bool is_negative = source.Take(u"-") || source.Take(picture_.Minus());
    if (!is_negative) source.Take(u"+");
    while (base::IsAsciiDigit(source.Next())) {
      exponent_ = exponent_ * 10 + (source.TakeNext() - '0');
      // Checked after each digit, which also keeps the int from overflowing on a long row of
      // digits.
      if (exponent_ > kMaxPlaces) return false;
    }
    if (is_negative) exponent_ = -exponent_;
    return true;
  }

  bool ReadExponentBackwards(TextEnd& source) {
    // The source gives characters from its back, but an exponent reads forwards. So the last "E"
    // is looked up, the piece from there is read from its front and must be used up, and then it
    // is taken as a whole: "1E+3" leaves "1" for the digits.
    const size_t start = source.Rest().find_last_of(u"Ee");
    if (start == source.Rest().npos) return false;
    TextEnd exponent(source.Rest().substr(start), false);
    if (!ReadExponent(exponent) || !exponent.IsEmpty()) return false;
    return source.Take(source.Rest().substr(start));
  }

  const NumberPicture& picture_;
  size_t point_size_ = 1;
  std::u16string integer_, fraction_;
  int exponent_ = 0;
  bool is_percent_ = false, is_negative_ = false, has_empty_place_ = false;
};

}  // namespace

std::optional<CJXQ_WideString> CJXQ_FormatString::FormatNumber(CJXQ_WideView value,
                                                               CJXQ_WideView picture) const {
  // The value is in canonical form, with "." and no grouping, whatever the locale. Nullopt can
  // mean a bad value, an unusable picture or too few places for the digits.
  const std::optional<DigitText> number = DigitText::Read(value);
  const std::optional<NumberPicture> parts = SplitNumberPicture(picture, locales_, default_locale_);
  if (!number || !parts) return std::nullopt;
  return NumberWriter(*parts, *number).Write();
}

std::optional<CJXQ_WideString> CJXQ_FormatString::FormatFloat(float value, CJXQ_WideView picture) const {
  // The shortest text that is this number: 0.1, not 0.100000001.
  char digits[std::numeric_limits<float>::max_exponent10 - std::numeric_limits<float>::min_exponent10 + 32];
  // Fixed notation, because DigitText::Read knows no exponents. Infinity and NaN come out as
  // letters, which it refuses, so they give nullopt.
  const auto [end, error] = std::to_chars(digits, std::end(digits), value, std::chars_format::fixed);
  return FormatNumber(CJXQ_WideString::FromLatin1({digits, end}), picture);
}

std::optional<CJXQ_WideString> CJXQ_FormatString::FormatPlainNumber(CJXQ_WideView value,
                                                                    CJXQ_WideView picture) const {
  const std::optional<DigitText> number = DigitText::Read(value);
  const std::optional<NumberPicture> parts = SplitNumberPicture(picture, locales_, default_locale_);
  if (!number || !parts) return std::nullopt;
  // The picture still supplies the locale and the rounding, but a number with many digits does not
  // fail here.
  return NumberWriter(*parts, *number).WritePlain();
}

bool CJXQ_FormatString::ShowsPercent(CJXQ_WideView picture) const {
  const std::optional<NumberPicture> parts = SplitNumberPicture(picture, locales_, default_locale_);
  // Holds for a "%" that comes from the locale's pattern as well, as with "num.percent{}".
  return parts && parts->is_percent;
}

std::optional<CJXQ_WideString> CJXQ_FormatString::ParseNumberToText(CJXQ_WideView text,
                                                                    CJXQ_WideView picture) const {
  const std::optional<NumberPicture> parts = SplitNumberPicture(picture, locales_, default_locale_);
  // An empty text is no number, not zero.
  if (text.empty() || !parts) return std::nullopt;
  return NumberReader(*parts).Read(text);
}

std::optional<float> CJXQ_FormatString::ParseNumberToFloat(CJXQ_WideView text, CJXQ_WideView picture) const {
  const std::optional<CJXQ_WideString> number = ParseNumberToText(text, picture);
  if (!number) return std::nullopt;
  return static_cast<float>(CJXQ_DecimalNumber(*number).ToDouble());
}
