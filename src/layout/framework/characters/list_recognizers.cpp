/*
 * Recognises the label or bullet of a list item one character at a time. Each recogniser is a
 * state machine: Read looks at state_ and the next character, then moves on, rejects, or answers
 * with a form of label. ReadFirst picks the branch; later states mostly wait for the character
 * behind the label, which tells a label from a mere figure. The recognisers of numbers gather the
 * number in value_, and most accepting paths copy it to result_value. AcceptNext also compares it
 * with previous_value, so that field, like the font, has to be set before the characters are fed.
 */
#include "layout/framework/characters/list_recognizers.h"

#include "base/ascii.h"
#include "base/roman_numerals.h"
#include "base/text/list_label.h"
#include "layout/elements/element_access.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

using base::CharClass;
using base::InRange;
using base::IsCjk;

constexpr CharSet kOpeningParentheses = U"(（";
constexpr CharSet kClosingParentheses = U")）";
constexpr CharSet kWideStops = U"、，．";

bool IsSpace(char32_t c) { return GetCharClass(c) == CharClass::Space; }
bool IsDash(char32_t c) { return c == '-' || InRange(c, U'‐', U'―'); }
bool IsCommonIdeograph(char32_t c) { return InRange(c, 0x4E00, 0x9FFF); }

bool OpensSentence(char32_t c) {
  const CharClass kind = GetCharClass(c);
  return kind == CharClass::UpperLetter || kind == CharClass::OpenPunctuation ||
         kind == CharClass::InitialQuote;
}

// Of a question with its answers: "1.A", "2:C".
bool IsChoiceLetter(char32_t c) { return InRange(c, 'A', 'D'); }

// Needs an ASCII letter; 'c' and 'C' both give 3.
int LetterValue(char32_t c) { return static_cast<int>(base::ToAsciiLower(c) - 'a' + 1); }

// The range is contiguous, so ⑫ gives 12; it ends with ⑳, which gives 20.
std::optional<int> CircledNumberValue(char32_t c) {
  return InRange(c, U'①', U'⑳') ? std::optional(static_cast<int>(c - U'①' + 1)) : std::nullopt;
}

// A private character is a bullet unless its glyph is blank.
bool HasGlyph(const CJXQPDF_Font* font, char32_t c) {
  // The comparison must come first: the subtraction is unsigned and would wrap for a smaller code.
  // Without a font no character has a glyph.
  return font && c >= kFirstPrivateCodePoint &&
         GetRawCharBBox(*font, static_cast<int>(c - kFirstPrivateCodePoint)).HasArea();
}

// The box of a path in an element of that type; null for anything else.
CJXQDFLR_Rect BoxOfPathIn(const IJXQDFLR_Element& element, StructureType owner_type) {
  const CJXQDFLR_ContentElement* content = element.AsContentElement();
  const bool fits = content && content->IsPath() && element.GetOwner() && element.GetOwner()->Is(owner_type);
  return fits ? BoxOf(element) : CJXQDFLR_Rect{};
}

// The number comes from the text of the owner, not from the drawing; the path only has to have a
// valid box that is not rule-like.
std::optional<int> DrawnCircledNumberValue(const IJXQDFLR_Element& element) {
  const CJXQDFLR_Rect box = BoxOfPathIn(element, StructureType::kActualText);
  if (box.IsInvalid() || box.IsRuleLike()) return std::nullopt;
  // The owner exists here: BoxOfPathIn gives a null box for an element without one, and that was
  // turned away above.
  const std::optional<CJXQDFLR_ElementPart> part = element.GetOwner()->GetPart(0);
  return part ? CircledNumberValue(CharAt(part->text, 0)) : std::nullopt;
}

bool IsDrawnBullet(const IJXQDFLR_Element& element) {
  constexpr float kBulletSizeLimit = 8.5f;  // points
  const CJXQDFLR_Rect box = BoxOfPathIn(element, StructureType::kDecoration);
  // The diagonal of a flat or very narrow box is level or upright, which marks the path as a
  // stroke and not a bullet.
  const CJXQDFLR_Segment diagonal{{box.left, box.bottom}, {box.right, box.top}};
  return !box.IsInvalid() && !diagonal.IsHorizontalLine() && !diagonal.IsVerticalLine() &&
         box.LongSide() < kBulletSizeLimit;
}

}  // namespace

// Does not look at previous_value; forms that must continue the list go through AcceptNext.
int NumberedLabelRecognizer::Accept(int answer, int afterwards) {
  result_value = value_;
  return Settle(answer, afterwards);
}

// Called once the label is complete, because value_ is provisional until then: after 11, the label
// "12)" holds 1 at its first digit and fits only at its second. A negative previous_value lets any
// number begin the list.
int NumberedLabelRecognizer::AcceptNext(bool fits, int answer, int afterwards) {
  return fits && IsInSequence() ? Accept(answer, afterwards) : Reject();
}

// Takes full-width digits too: "１２" makes value_ 1 and then 12. On anything else value_ stays as
// it was, so callers can go on to test the character for another meaning.
bool NumberedLabelRecognizer::ReadDigit(char32_t c) {
  const char32_t digit = FullwidthDigitToAscii(c);
  if (!base::IsAsciiDigit(digit)) return false;
  value_ = AppendDigit(value_, static_cast<int>(digit - '0'));
  return true;
}

// ---- Western labels

int CJXQDFLR_TxtRcgr_List::Read(char32_t c) {
  using enum State;
  // "2) " runs from kStart to kNumber with value_ 2, then to kNeedsSpace with kNumberBracket
  // awaited, and the space accepts it if previous_value is negative or 1.
  switch (state_) {
    case kStart:
      return ReadFirst(c);
    case kBullet:
      // For a bullet value_ is not a number but the negative answer that ReadFirst prepared.
      return IsSpace(c) ? Settle(value_) : Reject();
    case kNumber:
      // The ASCII test keeps out full-width digits, which ReadDigit alone would take, as it does
      // inside brackets.
      if (base::IsAsciiDigit(c) && ReadDigit(c)) return kMore;
      if (c == ' ') return Enter(state_, kNumberAndSpace);
      return c == ')' ? AwaitSpace(kNumberBracket) : c == '.' ? AwaitSpace(kNumberDot) : Reject();
    case kNumberAndSpace:
      if (IsDash(c)) return AwaitSpace(kNumberDash);
      // A word behind the number settles without a check of the sequence, and result_value is left
      // alone.
      return base::IsAsciiLetter(c) ? Settle(kNumberWord, kRejected) : Reject();
    case kLetter:
      return c == ')' ? AwaitSpace(kLetterBracket) : c == '.' ? AwaitSpace(kLetterDot) : Reject();
    case kOpeningBracket:
      return ReadDigit(c) ? Enter(state_, kNumberInBrackets) : Reject();
    case kNumberInBrackets:
      // At least one digit was read to get here, so "()" is rejected. The closing bracket may be
      // of the other width than the opening one.
      return ReadDigit(c) ? kMore : AcceptNext(kClosingParentheses(c), kBracketed);
    case kCircled:
      // Any character behind the circled number will do, and the sequence is not checked.
      return Accept(kCircledNumber);
    case kNeedsSpace:
      return AcceptNext(IsSpace(c), awaited_, awaited_ == kNumberDash ? kRejected : awaited_);
  }
  return Reject();
}

int CJXQDFLR_TxtRcgr_List::ReadFirst(char32_t c) {
  // Sets the value together with the state, so that nothing is left from before.
  const auto begin = [&](State state, int value) {
    value_ = value;
    return Enter(state_, state);
  };
  const CharClassSet bullets = GetCharClassSet(CharClassType::kBullets);
  // A private character without a glyph leaves the state at kStart, so blanks ahead of the label
  // are skipped. All those with a glyph share one answer.
  if (IsPrivateUseCodePoint(c))
    return HasGlyph(font, c) ? begin(State::kBullet, -1 - bullets.CountRanges()) : kMore;
  if (kOpeningParentheses(c)) return Enter(state_, State::kOpeningBracket);
  if (base::IsAsciiDigit(c)) return begin(State::kNumber, static_cast<int>(c - '0'));
  if (base::IsAsciiLetter(c)) return begin(State::kLetter, LetterValue(c));
  if (const std::optional<int> value = CircledNumberValue(c)) return begin(State::kCircled, *value);
  // The bullet set is asked last, so a character that is also a digit, letter or circled number
  // counts as a number. The extra -1 keeps the answer negative even for index 0.
  return bullets.Contains(c) ? begin(State::kBullet, -1 - bullets.IndexOfChar(c)) : Reject();
}

// Keeps the answer until the next character proves to be a space; without one, as in "1.5", the
// label is rejected.
int CJXQDFLR_TxtRcgr_List::AwaitSpace(Answer answer) {
  awaited_ = answer;
  return Enter(state_, State::kNeedsSpace);
}

// ---- Labels of all scripts

int CJXQDFLR_TxtRcgr_ListLbl::FeedElement(const IJXQDFLR_Element& element) {
  if (IsSettled()) return Reject();
  // An element right behind "1 " takes the place of the word that would otherwise follow.
  if (state_ == State::kNumberAndSpace) return Settle(kNumberWord);
  // A drawn number counts only as the very first thing; later in the label it rejects.
  const std::optional<int> drawn = state_ == State::kStart ? DrawnCircledNumberValue(element) : std::nullopt;
  if (!drawn) return Reject();
  value_ = *drawn;
  return Accept(kCircledNumber);
}

int CJXQDFLR_TxtRcgr_ListLbl::Read(char32_t c) {
  using enum State;
  switch (state_) {
    case kStart:
      return ReadFirst(c);
    case kCircled:
      return Accept(kCircledNumber);
    case kOpeningBracket:
    case kNumberInBrackets:
      return ReadInBrackets(c);

    case kNumber:
      return ReadInNumber(c);
    case kNumberAndDot:
      // A digit behind the dot begins the next level, so "1.2" returns to kNumber and may go on to
      // a third.
      if (ReadDigit(c)) return Enter(state_, kNumber);
      return AcceptNext(IsSpace(c) || IsCjk(c) || IsChoiceLetter(c), kNumberDot);
    case kNumberAndBracket:
      return AcceptNext(IsSpace(c) || IsCjk(c), kNumberBracket);
    case kNumberAndSpace:
      return ReadAfterNumberAndSpace(c);
    case kNumberAndDash:
      return AcceptNext(IsSpace(c), kNumberDash, kRejected);
    case kNumberAndColon:
      return ReadAfterNumberAndColon(c);
    case kNeedsIdeograph:
      // Answers without settling, so every further character is tested too, and the first that is
      // not CJK rejects.
      return IsCjk(c) ? kNumberDot : Reject();

    case kLetter:
      return ReadAfterLetter(c);
    case kLetterAndDot:
      // Settles without touching result_value, so for this form the number has to be found
      // elsewhere.
      return c == ' ' || OpensSentence(c) || IsCommonIdeograph(c) ? Settle(kLetterDot) : Reject();
    case kLetterAndHyphen:
      // Roman numerals come here as well, so "i-)" is answered as kLetterBracket with 1 as its
      // number.
      return c == ')' ? Enter(state_, kLetterAndBracket) : Reject();
    case kLetterAndBracket:
      return AcceptNext(IsSpace(c), kLetterBracket);

    case kAfterOrdinalPrefix:
      // Tests whether there is an index, not its value: 一 has index 0 and counts all the same.
      // "第三回" goes on as a Chinese number, "第1步" as an ordinal.
      if (ChineseDigitIndex(c)) return Enter(state_, kChinese);
      return IsUnicodeDigit(c) ? Enter(state_, kOrdinalNumber) : IsSpace(c) ? kMore : Reject();
    case kOrdinalNumber:
      return IsUnicodeDigit(c) ? kMore : IsSpace(c) || c == U'步' ? Settle(kOrdinal, kRejected) : Reject();
    case kChinese:
      if (ChineseDigitIndex(c)) return kMore;
      // Nothing on this path sets value_, so result_value becomes 0 and does not tell the number.
      return IsOneOf(c, U":、回，：") ? Accept(kChineseNumber, kNumberComma) : Reject();

    case kRoman:
      return ReadInRoman(c);
    case kRomanAndDot:
      // What follows the dot decides the form: "iv.A" is answered like a letter, "iv. " like a
      // number.
      if (OpensSentence(c)) return Settle(kLetterDot);
      return c == ' ' || IsCommonIdeograph(c) ? Settle(kNumberDot, kRejected) : Reject();
    case kRomanAndSpace:
      return RomanNumeralDigitValue(c) || IsCommonIdeograph(c) ? Settle(kNumberWord, kRejected) : Reject();
    case kRomanAndBracket:
      return AcceptNext(IsSpace(c), kNumberBracket, kRejected);
  }
  return Reject();
}

int CJXQDFLR_TxtRcgr_ListLbl::ReadFirst(char32_t c) {
  const auto begin = [&](State state, int value) {
    value_ = value;
    return Enter(state_, state);
  };
  if (ReadDigit(c)) return Enter(state_, State::kNumber);
  if (InRange(c, U'๐', U'๙')) return begin(State::kNumber, static_cast<int>(c - U'๐'));
  // Must stand before the test for letters: I, V, X, L, C, D and M in either case are ASCII
  // letters too and would never begin a Roman numeral after it.
  if (const std::optional<int> value = RomanNumeralDigitValue(c)) return begin(State::kRoman, *value);
  if (kOpeningParentheses(c) || c == U'【') return Enter(state_, State::kOpeningBracket);
  if (base::IsAsciiLetter(c)) return begin(State::kLetter, LetterValue(c));
  if (const std::optional<int> value = CircledNumberValue(c)) return begin(State::kCircled, *value);
  if (ChineseDigitIndex(c)) return Enter(state_, State::kChinese);
  return c == kOrdinalPrefix ? Enter(state_, State::kAfterOrdinalPrefix) : Reject();
}

int CJXQDFLR_TxtRcgr_ListLbl::ReadInNumber(char32_t c) {
  constexpr int kGreatestLevel = 999;
  if (ReadDigit(c)) return kMore;
  if (kClosingParentheses(c)) return Enter(state_, State::kNumberAndBracket);
  switch (c) {
    case U' ':
      return Enter(state_, State::kNumberAndSpace);
    case U',':
      // Only 1 to 9 may have a comma behind them; "12," is rejected.
      return value_ >= 1 && value_ <= 9 ? Enter(state_, State::kNumberAndDot) : Reject();
    case U'.':
      if (value_ <= kGreatestLevel) value_ = 0;  // of "1.2" the last level counts
      return Enter(state_, State::kNumberAndDot);
    case U'、':
      // The wide marks need no space behind them and accept at once, whatever previous_value is.
      return Accept(kNumberComma);
    case U'．':
      return Accept(kNumberDot);
    case U':':
    case U'：':
      return Enter(state_, State::kNumberAndColon);
    default:
      return IsArabicChar(c) ? Settle(kNumberWord) : Reject();
  }
}

int CJXQDFLR_TxtRcgr_ListLbl::ReadAfterNumberAndSpace(char32_t c) {
  constexpr int kGreatestBeforeIdeograph = 1000;
  if (IsDash(c)) return Enter(state_, State::kNumberAndDash);
  if (base::IsAsciiLetterOrDigit(c)) return Accept(kNumberWord);
  if (!IsCjk(c)) return Reject();
  // "5 月" is part of a date and "2021 中" has too great a number, while exactly 1000 still passes.
  const bool is_date_or_amount = IsOneOf(c, U"年月日") || value_ > kGreatestBeforeIdeograph;
  // The first ideograph is answered with kMore and only what comes after it with kNumberWord, so
  // "3 中" alone is not yet a label.
  return is_date_or_amount ? kRejected : Settle(kMore, kNumberWord);
}

int CJXQDFLR_TxtRcgr_ListLbl::ReadAfterNumberAndColon(char32_t c) {
  // E to Z are no choice letters: they give no label yet, skip the check of the sequence, and
  // leave it to the next character to be CJK.
  if (InRange(c, 'E', 'Z')) return Enter(state_, State::kNeedsIdeograph);
  if (!(IsCjk(c) || IsChoiceLetter(c) || IsSpace(c)) || !IsInSequence()) return Reject();
  result_value = value_;
  // Already answers with the label but stays unsettled, so the next character can still reject it.
  return Enter(state_, State::kNeedsIdeograph, kNumberDot);
}

int CJXQDFLR_TxtRcgr_ListLbl::ReadAfterLetter(char32_t c) {
  if (c == ')') return Enter(state_, State::kLetterAndBracket);
  if (c == '-') return Enter(state_, State::kLetterAndHyphen);  // "a-)"
  if (kWideStops(c)) return Accept(kLetterDot);
  return c == '.' || IsColonChar(c) ? Enter(state_, State::kLetterAndDot) : Reject();
}

int CJXQDFLR_TxtRcgr_ListLbl::ReadInBrackets(char32_t c) {
  // Has to be read before state_ changes in the next statement; it allows one space behind the
  // bracket and forbids an empty pair.
  const bool is_first = state_ == State::kOpeningBracket;
  state_ = State::kNumberInBrackets;
  if (ReadDigit(c) || (is_first && c == ' ')) return kMore;
  if (const std::optional<int> index = ChineseDigitIndex(c)) {
    // The index is one less than the numeral, so (一) gives 0 and (二) gives 1; neighbours still
    // differ by one, which is what the sequence needs.
    value_ = AppendDigit(value_, *index);
    return kMore;
  }
  if (const std::optional<int> roman = RomanNumeralDigitValue(c)) {
    if (is_first) value_ = *roman;
    return kMore;
  }
  return AcceptNext(!is_first && (kClosingParentheses(c) || c == U'】'), kBracketed);
}

int CJXQDFLR_TxtRcgr_ListLbl::ReadInRoman(char32_t c) {
  constexpr int kGreatestRoman = 3999;
  if (c == ' ') return Enter(state_, State::kRomanAndSpace);
  if (kClosingParentheses(c)) return Enter(state_, State::kRomanAndBracket);
  if (c == '-') return Enter(state_, State::kLetterAndHyphen);
  if (c == '.' || kWideStops(c) || IsColonChar(c)) return Enter(state_, State::kRomanAndDot);
  if (!RomanNumeralDigitValue(c)) return Reject();

  // The text read so far is not kept but spelled anew from value_. For "xiv" value_ goes from 10
  // to 11, and then "XI" with "v" parses as 14. The limit keeps numbers above 3999 away from the
  // speller.
  const CJXQ_WideString so_far =
      CJXQ_WideString::FromLatin1(value_ <= kGreatestRoman ? base::RomanNumeral(value_) : "");
  const std::optional<int> value = ParseRomanNumeral(so_far + static_cast<char16_t>(c));
  // A letter that breaks the numeral rejects the whole label, as the fourth "i" of "iiii" does.
  if (!value) return Reject();
  value_ = *value;
  return kMore;
}

// ---- Bullets

int CJXQDFLR_TxtRcgr_ListBullet::FeedElement(const IJXQDFLR_Element& element) {
  // A drawn bullet is only half the work: text must still follow before there is an answer.
  const bool is_bullet = !IsSettled() && state_ == State::kStart && IsDrawnBullet(element);
  return is_bullet ? Enter(state_, State::kAfterBullet) : Reject();
}

int CJXQDFLR_TxtRcgr_ListBullet::Read(char32_t c) {
  const auto recognise_if = [&](bool opens_item) {
    // A bullet with a space behind it gives 0x4000 + 0x20 = 0x4020.
    return opens_item ? Enter(state_, State::kRecognised, kBullet + static_cast<int>(c)) : Reject();
  };
  switch (state_) {
    case State::kStart:
      return ReadFirst(c);
    case State::kAfterBullet:
      // Runs such as "**" or "*--" count as one bullet.
      if (c == '*' || c == '-') return kMore;
      return recognise_if(IsUnicodeDigit(c) || IsSpace(c) || c == U'“' ||
                          ClassifyScriptCode(GetUnicodeScript(c)) != base::ScriptGroup::None);
    case State::kAfterLetterO:
      // Stricter than for other bullets, because "o" also begins words: "of" is rejected, "o " is
      // not.
      return recognise_if(IsSpace(c) || GetCharClass(c) == CharClass::UpperLetter || IsArabicChar(c));
    case State::kAfterPlus:
      return recognise_if(IsSpace(c));
    case State::kRecognised:
      break;
  }
  // Once recognised, nothing rejects any more. The answer is made from the character just read, so
  // only the first one tells what stands directly behind the bullet.
  return recognise_if(true);
}

namespace {

// "✓", "❑" and "➔", but neither "✉" nor a circled digit.
bool IsDingbat(char32_t c) { return base::InRange(c, 0x2713, 0x2767) || base::InRange(c, 0x2794, 0x27BE); }

}  // namespace

int CJXQDFLR_TxtRcgr_ListBullet::ReadFirst(char32_t c) {
  if (IsPrivateUseCodePoint(c)) return HasGlyph(font, c) ? Enter(state_, State::kAfterBullet) : kMore;
  // In a symbol font any character is a bullet, even "+" and "o", so their own stricter branches
  // come after this test.
  const bool is_bullet = fonts_.IsSymbolFont(font) || IsOneOf(c, U"#*.>¥·‡€★☆⭐。→") || IsPictograph(c) ||
                         IsDingbat(c) || base::IsBullet(c) ||
                         GetCharClassSet(CharClassType::kBullets).Contains(c);
  if (is_bullet) return Enter(state_, State::kAfterBullet);
  if (c == '+') return Enter(state_, State::kAfterPlus);
  return c == 'o' ? Enter(state_, State::kAfterLetterO) : Reject();
}

}  // namespace layout
