/*
 * Runs small state machines over a line: one finds the end of the first word, one reads a contents
 * line backwards from its page number, one finds a speaker's name with its colon. Read picks a
 * branch by the current state, and the branch enters another state, answers without changing it,
 * or settles what all later characters get. An answer that is not settled leaves the machine open,
 * so the caller has to stop by itself.
 */
#include "layout/framework/characters/text_recognizers.h"

#include "base/ascii.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/list_recognizers.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

using base::CharClass;
using base::MajorClass;

bool Is(char32_t c, CharClass kind) { return GetCharClass(c) == kind; }
bool IsLatin(char32_t c) { return GetUnicodeScript(c) == base::Script::Latin; }
// Of a script that sets no blanks between its words, so a line may end behind each of its characters.
bool IsWordByItself(char32_t c) { return base::IsCjk(c) && GetUnicodeScript(c) != base::Script::Hangul; }
// Of a script that sets them, as Latin, Cyrillic, Arabic and Korean do.
bool IsWordLetter(char32_t c) {
  // The script test adds Latin characters that are not classed as letters, such as the Roman
  // numeral Ⅳ.
  return IsLatin(c) || (base::MajorClassOf(c) == MajorClass::Letter && !IsWordByItself(c));
}

bool MayStandInName(char32_t c) {
  const MajorClass major = base::MajorClassOf(c);
  return major == MajorClass::Letter || major == MajorClass::Number || major == MajorClass::Separator ||
         IsOneOf(c, U"(),.<>`、（）") || IsDashLeaderChar(c);
}

}  // namespace

std::unique_ptr<CJXQDFLR_TextRecognizer> CJXQDFLR_FontUtils::CreateTextRecognizer(RecognizerKind kind) {
  switch (kind) {
    case RecognizerKind::kWordBreak:
      return std::make_unique<CJXQDFLR_TxtRcgr_Wordbreak>();
    case RecognizerKind::kPageNumber:
      return std::make_unique<CJXQDFLR_TxtRcgr_TOC_PageNumber>();
    case RecognizerKind::kList:
      return std::make_unique<CJXQDFLR_TxtRcgr_List>();
    case RecognizerKind::kListLabel:
      return std::make_unique<CJXQDFLR_TxtRcgr_ListLbl>();
    case RecognizerKind::kListBullet:
      return std::make_unique<CJXQDFLR_TxtRcgr_ListBullet>(*this);
    case RecognizerKind::kDialogue:
      return std::make_unique<CJXQDFLR_TxtRcgr_Dialogue>();
  }
  // Reached only with a value that is none of the enumerators; the caller then gets null.
  return nullptr;
}

// ---- The first word

int CJXQDFLR_TxtRcgr_Wordbreak::Read(char32_t c) {
  using enum State;
  const bool letter = IsWordLetter(c), cjk = IsWordByItself(c), space = Is(c, CharClass::Space);
  const bool separator = base::MajorClassOf(c) == MajorClass::Separator;
  // Neither answer changes the state, so a state passes over whatever does not end the word.
  const auto ends_if = [](bool ends) { return ends ? kWordEnded : kMore; };

  switch (state_) {
    case kStart:
      return letter ? Enter(state_, kOneLetter) : ReadOpening(c);
    case kAfterBullet:
      // A letter behind a bullet goes straight to kWord, without the rule for short words: "•a b"
      // ends before the blank, while "• a" ends right behind the bullet.
      return separator ? kWordEnded : letter ? Enter(state_, kWord) : ReadOpening(c);
    case kAfterHyphen:
      // "well-known" ends before the "k". A digit or a blank behind the hyphen stays with the
      // word.
      return ends_if(letter);
    case kIdeograph:
      // Punctuation and a closing quote must not begin a line, so they stay with the character
      // before them: "好。”他" ends before 他.
      if (Is(c, CharClass::OtherPunctuation)) return Enter(state_, kAfterPunctuation);
      return ends_if(letter || cjk || space || Is(c, CharClass::OpenPunctuation));
    case kAfterPunctuation:
      return Is(c, CharClass::FinalQuote) ? Enter(state_, kAfterClosingQuote)
                                          : ends_if(letter || cjk || space);
    case kAfterClosingQuote:
      return ends_if(letter || cjk || space);
    case kAfterWordAndMark:
      // A letter right behind the mark shows that the mark did not end a word: "a.b-c d" is kept
      // whole up to the blank.
      return letter ? Enter(state_, kAddress) : ends_if(cjk || space);
    case kAddress:
      return ends_if(cjk || space);
    case kAfterPictograph:
      return letter || separator ? kWordEnded : ReadOpening(c);
    case kAfterCornerBracket:
      return cjk ? Enter(state_, kIdeograph) : kMore;
    case kAfterDash:
      // Digits and further signs leave the state as it is, so "-5 a" ends before the "a".
      return Enter(state_, letter ? kWord : cjk ? kIdeograph : space ? kAfterDashAndSpace : kAfterDash);
    case kAfterDashAndSpace:
      return ends_if(letter || cjk);
    case kNumber:
      // An ideograph ends the word only behind a dot: "3月" stays whole, "3.月" is divided before 月.
      return c == '.' ? Enter(state_, kAfterNumberAndDot) : ends_if(separator);
    case kAfterNumberAndDot:
      return ends_if(separator || cjk);
    default:
      return ReadInWord(c);
  }
}

int CJXQDFLR_TxtRcgr_Wordbreak::ReadOpening(char32_t c) {
  using enum State;
  if (Is(c, CharClass::Dash)) return Enter(state_, kAfterDash);
  if (base::MajorClassOf(c) == MajorClass::Number) return Enter(state_, kNumber);
  if (IsWordByItself(c)) return Enter(state_, kIdeograph);
  if (c == U'﹁') return Enter(state_, kAfterCornerBracket);
  // "✉ a@b.org": the sign begins a line of its own.
  if (IsPictograph(c) || base::InRange(c, 0x2600, 0x27BF)) return Enter(state_, kAfterPictograph);
  // The private code points are those that PrivateCodeText gives to codes without usable text;
  // such a glyph in front of a word is taken for a bullet.
  if (c == U'•' || c >= kFirstPrivateCodePoint) return Enter(state_, kAfterBullet);
  return kMore;
}

int CJXQDFLR_TxtRcgr_Wordbreak::ReadInWord(char32_t c) {
  using enum State;
  // Only lower-case ASCII letters are counted here, and the count has to come before the general
  // test for letters. "Fig" reaches kThreeLetters and keeps its blank; the fourth letter of "Figs"
  // and the second of "FIG" lead to kWord, which ends at the blank.
  if (base::IsAsciiLower(c) && state_ == kOneLetter) return Enter(state_, kTwoLetters);
  if (base::IsAsciiLower(c) && state_ == kTwoLetters) return Enter(state_, kThreeLetters);
  if (IsWordLetter(c)) return Enter(state_, kWord);
  // Has to come before the test for punctuation, which would take the "t" of "don't" for the rest
  // of an address.
  if (c == '\'') return Enter(state_, kWord);
  if (Is(c, CharClass::OtherPunctuation)) return Enter(state_, kAfterWordAndMark);
  if (Is(c, CharClass::Space))
    return state_ == kWord || state_ == kAfterShortWord ? kWordEnded : Enter(state_, kAfterShortWord);
  if (IsWordByItself(c)) return kWordEnded;
  return c == '-' ? Enter(state_, kAfterHyphen) : kMore;
}

// ---- The page number

int CJXQDFLR_TxtRcgr_TOC_PageNumber::FeedElement(const IJXQDFLR_Element&) {
  // An element counts as a leader only behind one or two dots. Anywhere else it rejects the line
  // for good, even when an answer was settled before.
  return IsIn(State::kOneDot) || IsIn(State::kTwoDots) ? kAfterLeader : Reject();
}

int CJXQDFLR_TxtRcgr_TOC_PageNumber::FeedGap() {
  return IsIn(State::kNumber) ? Settle(kAfterWord) : Reject();
}

int CJXQDFLR_TxtRcgr_TOC_PageNumber::FeedWideGap() {
  if (IsIn(State::kSpaceBeforeNumber)) return Settle(kAfterWord);
  return IsIn(State::kOneDot) || IsIn(State::kTwoDots) ? kAfterLeader : Reject();
}

// Characters arrive from right to left: "(12)" is fed as ")", "2", "1", "(", and the opening
// bracket gives kBracketed.
int CJXQDFLR_TxtRcgr_TOC_PageNumber::Read(char32_t c) {
  using enum State;
  const bool digit = Is(c, CharClass::Digit), space = Is(c, CharClass::Space);
  switch (state_) {
    case kStart:
      return ReadLast(c);
    case kNumber:
      return ReadInNumber(c);
    case kSpaceBeforeNumber:
    case kMonth:
      return ReadInMonth(c);
    case kOneDot:
    case kTwoDots:
      return ReadInLeader(c);
    case kClosingBracket:
      return digit ? Enter(state_, kNumberInBrackets) : space ? kMore : Reject();
    case kNumberInBrackets:
      if (digit) return kMore;
      return space || Is(c, CharClass::OpenPunctuation) ? Settle(kBracketed, kRejected) : Reject();
    case kRomanNumber:
      // A letter that is no Roman digit rejects the line, for then the digits were just the end of
      // a word.
      if (RomanNumeralDigitValue(c)) return kMore;
      return space || IsDotLeaderChar(c) ? Settle(kAfterWord, kRejected) : Reject();
    case kClosingHyphen:
      return digit ? Enter(state_, kNumberInHyphens) : c == ' ' ? kMore : Reject();
    case kNumberInHyphens:
      if (c == '-') return Settle(kAfterHyphen, kRejected);
      // The blank answers without settling, so the first hyphen of "- 12 -" gets the same answer
      // if the caller feeds on.
      return c == ' ' ? kAfterHyphen : digit ? kMore : Reject();
  }
  return Reject();
}

int CJXQDFLR_TxtRcgr_TOC_PageNumber::ReadLast(char32_t c) {
  if (Is(c, CharClass::Digit)) return Enter(state_, State::kNumber);
  if (Is(c, CharClass::Space)) return kMore;
  if (Is(c, CharClass::ClosePunctuation)) return Enter(state_, State::kClosingBracket);
  if (RomanNumeralDigitValue(c)) return Enter(state_, State::kRomanNumber);
  return c == '-' ? Enter(state_, State::kClosingHyphen) : Reject();
}

// Three dots make a leader. Nothing for a character that is no dot.
std::optional<int> CJXQDFLR_TxtRcgr_TOC_PageNumber::ReadDots(char32_t c, int known_dots) {
  if (!IsDotLeaderChar(c)) return std::nullopt;
  // One character may stand for several dots: "…" is enough alone, and "‥" is enough behind one
  // known dot.
  const int dots = known_dots + (IsOneOf(c, U"…┅┉") ? 3 : c == U'‥' ? 2 : 1);
  if (dots >= 3) return Settle(kAfterLeader, kRejected);
  return Enter(state_, dots == 1 ? State::kOneDot : State::kTwoDots);
}

int CJXQDFLR_TxtRcgr_TOC_PageNumber::ReadInNumber(char32_t c) {
  // Roman digits are passed over here too, so they never reach the test for letters below.
  if (Is(c, CharClass::Digit) || RomanNumeralDigitValue(c)) return kMore;
  if (Is(c, CharClass::Space)) return Enter(state_, State::kSpaceBeforeNumber);
  if (const std::optional<int> answer = ReadDots(c, 0)) return *answer;
  if (c == '-' || c == '_') return Settle(kAfterHyphen, kRejected);
  if (c == '/') return kAfterSlash;
  if (base::IsAsciiLetter(c)) return kAfterWord;
  return IsOneOf(c, U"–—") ? Settle(kAfterWord) : Reject();
}

int CJXQDFLR_TxtRcgr_TOC_PageNumber::ReadInLeader(char32_t c) {
  const bool after_one_dot = state_ == State::kOneDot;
  // Blanks between the dots do not count, so ". . ." is a leader as well.
  if (c == ' ') return kMore;
  if (const std::optional<int> answer = ReadDots(c, after_one_dot ? 1 : 2)) return *answer;
  if (!after_one_dot) return Reject();
  if (ClassifyNumberingChar(c) == NumberingKind::kDigit) return kMore;  // "2.14" is a page number too
  return c == 'P' ? Settle(kAfterCapitals, kAfterWord) : Reject();
}

int CJXQDFLR_TxtRcgr_TOC_PageNumber::ReadInMonth(char32_t c) {
  static constexpr std::u32string_view kMonths[] = {U"JAN", U"FEB", U"MAR",  U"APR", U"MAY", U"JUN",
                                                    U"JUL", U"AUG", U"SEPT", U"OCT", U"NOV", U"DEC"};
  // That the month is whole shows only with the next character. "OCT 12" has gathered "OCT" by
  // then: a blank makes it a date, anything else the end of a longer word. If the line ends there,
  // Finish rejects it.
  if (std::ranges::count(kMonths, month_ending_) > 0)
    return Is(c, CharClass::Space) ? Reject() : Settle(kAfterLongWord, kAfterWord);

  // Put in front because the line is read backwards: "T", "CT", "OCT".
  month_ending_.insert(0, 1, c);
  if (std::ranges::any_of(kMonths, [&](std::u32string_view month) { return month.ends_with(month_ending_); }))
    return Enter(state_, State::kMonth);
  // "PAPER 12" matches with "R", as in MAR, and fails with "ER", so it gives kAfterCapitals. A
  // first character that fails gives kAfterWord.
  return Settle(state_ == State::kMonth ? kAfterCapitals : kAfterWord, kAfterWord);
}

// ---- The speaker

int CJXQDFLR_TxtRcgr_Dialogue::Read(char32_t c) {
  if (state_ == State::kAfterColon && c == '/') return Reject();  // "http://"
  if (state_ == State::kAfterColon)
    return Is(c, CharClass::Space) ? Settle(kMore, kSpeechBegins) : kSpeechBegins;
  if (state_ == State::kName && c == ':') return Enter(state_, State::kAfterColon);
  // No address is written with the full-width colon, so whatever follows it begins the speech.
  if (state_ == State::kName && c == U'：') return Settle(kMore, kSpeechBegins);
  return MayStandInName(c) ? Enter(state_, State::kName) : kRejected;
}

}  // namespace layout
