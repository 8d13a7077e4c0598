// The checks, in their order. Each looks at the characters of a word as they were before it came to that
// word, and at those of the word before as it left them.

#include "base/ascii.h"
#include "base/function_ref.h"
#include "base/text/unicode_classes.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/textrun/misreadings/checked_line.h"

namespace layout {
namespace {

// ---- Characters

enum class CharKind : uint8_t {
  // This must stay the value 0, because FindSignals ends its search at Kind{}. In "a-0" the hyphen
  // thus keeps the zero from seeing the letter.
  kOther,
  kDigit,
  kLatin,
  kHan,   // also the brackets and quotes that stand beside it
  kNone,  // there is no character
};

bool IsFullwidthAscii(char32_t c) { return base::InRange(c, 0xFF01, 0xFF5E); }
// Fullwidth forms as plain ones.
char32_t Plain(char32_t c) { return IsFullwidthAscii(c) ? c - 0xFEE0 : c; }

// Digits and letters are tested in their plain form, so fullwidth ones count as well. Only ASCII
// letters are kLatin: "é" is kOther and ends a search for signals.
CharKind KindOf(char32_t c) {
  constexpr CharSet kBesideHan = U"\")“”）";
  const char32_t plain = Plain(c);
  if (base::IsAsciiDigit(plain)) return CharKind::kDigit;
  if (base::IsAsciiLetter(plain)) return CharKind::kLatin;
  return GetUnicodeScript(c) == base::Script::Han || kBesideHan.Contains(c) ? CharKind::kHan
                                                                            : CharKind::kOther;
}

// kNone is the value 0 for FindSignals, so digits, marks and ideographs end the search for a
// letter whose case is known.
enum class LetterCase : uint8_t { kNone, kUpper, kLower };

LetterCase CaseOf(char32_t c) {
  const char32_t plain = Plain(c);
  if (base::IsAsciiUpper(plain)) return LetterCase::kUpper;
  const bool is_accented = base::InRange(c, 0xC0, 0x17F) || base::InRange(c, 0x1CD, 0x1DC);
  return base::IsAsciiLower(plain) || is_accented ? LetterCase::kLower : LetterCase::kNone;
}

// What each of some characters becomes; all others stay.
class Replacements {
 public:
  // Being consteval, the constructor turns the throw into a compile error when the two strings
  // differ in length. The operator can therefore use an index found in one string for the other
  // without a check.
  consteval Replacements(std::u16string_view from, std::u16string_view to) : from_(from), to_(to) {
    if (from.size() != to.size()) throw "each character needs its replacement";
  }

  char16_t operator()(char16_t c) const {
    const size_t index = from_.find(c);
    return index == from_.npos ? c : to_[index];
  }

 private:
  std::u16string_view from_, to_;
};

constexpr Replacements kDigitToLetter{u"09", u"og"};
constexpr Replacements kLetterToDigit{u"Oog", u"009"};
constexpr Replacements kRingToFullStop{u"0OoòóŌōŎŏŐőǒ◎", u"。。。。。。。。。。。。。"};
constexpr Replacements kUnderscoreToOne{u"_", u"一"}, kOneToUnderscore{u"一", u"_"};
// Used for small marks by their height: a high "," becomes 9 and a high "，" becomes ’. The table
// below goes the other way for low ones, where 9 becomes "," and ’ becomes "，".
constexpr Replacements kHighInLine{u",6n聂wĲ》乃刀刃刊力吶呐轱úūűα《妊绎轨轴辐、，",
                                   u"9‘\"\"”””””””””””““““““““““丶’"};
constexpr Replacements kLowInLine{u"9\\‘’丶", u",丶6，、"};
constexpr Replacements kToComma{u"_’●", u"-,·"};
constexpr Replacements kToApostrophe{u",，·", u"’’●"};

// ---- Going through the words

struct CharPlace {
  // Neighbours are looked up in the whole line, so the last character of the word before counts as
  // well. At() does not check its index; callers keep it within the line.
  const CheckedLine& line;
  CJXQDFLR_IntRange word;
  int index;  // in the line

  const CheckedChar& Get() const { return line.characters[index]; }
  char16_t At(int other) const { return line.characters[other].character; }
  bool IsFirstInWord() const { return index == word.begin; }
  bool IsLastInWord() const { return index + 1 == word.end; }
  // Beyond the word too; 0 at the ends of the line.
  char16_t Before() const { return index > 0 ? At(index - 1) : u'\0'; }
  char16_t After() const { return index + 1 < std::ssize(line.characters) ? At(index + 1) : u'\0'; }
  CharKind KindBefore() const { return index > 0 ? KindOf(Before()) : CharKind::kNone; }
  CharKind KindAfter() const {
    return index + 1 < std::ssize(line.characters) ? KindOf(After()) : CharKind::kNone;
  }
};

using Candidates = base::FunctionRef<bool(char16_t)>;
using Correction = base::FunctionRef<char16_t(const CharPlace&)>;

// Results are gathered first and written after the loop, so no correction feeds the next one in
// the same word. In "ก。。" only the first ring touches the Thai letter; written at once, it would
// become Thai itself and pull the second one along. To leave a character alone, the correction
// returns it unchanged.
void CorrectWord(CheckedLine& line, CJXQDFLR_IntRange word, Candidates candidates, Correction correct) {
  std::vector<std::pair<int, char16_t>> corrected;
  for (int i = word.begin; i < word.end; ++i) {
    const CheckedChar& c = line.characters[i];
    if (c.may_be_misread && candidates(c.character)) corrected.emplace_back(i, correct({line, word, i}));
  }
  for (const auto& [index, character] : corrected) line.characters[index].character = character;
}

void CorrectWords(CheckedLine& line, Candidates candidates, Correction correct) {
  for (const CJXQDFLR_IntRange word : line.words) CorrectWord(line, word, candidates, correct);
}

// The nearest character on one side that tells what the word is made of.
template <class Kind>
struct Signal {
  // Counts within the line, while the vectors of Signals are indexed within the word. In "0o",
  // with both doubtful, the o has no signal before it, but the kind still says digit.
  int index = -1;
  Kind kind{};  // without a signal, of the last character that was looked at

  explicit operator bool() const { return index >= 0; }
};

template <class Kind>
struct Signals {
  std::vector<Signal<Kind>> before, after;  // by the index in the word
};

// The search passes over doubtful characters, and ends at one of the kind 0.
template <class Kind, class KindOfChar>
Signals<Kind> FindSignals(const CheckedLine& line, CJXQDFLR_IntRange word, CharSet doubtful,
                          KindOfChar kind_of) {
  const int length = word.Length();
  Signals<Kind> found{std::vector<Signal<Kind>>(length), std::vector<Signal<Kind>>(length)};
  // Each place takes over what its neighbour has already found, so one pass in each direction is
  // enough, however long the word is. In "a00b", the second zero takes the signal "a" from the
  // first, and the first takes "b" from the second. The passes must run away from the end they
  // start at, or the neighbour's entry would still be empty.
  const auto look = [&](std::vector<Signal<Kind>>& signals, int neighbour, int first) {
    const char16_t c = line.characters[word.begin + neighbour].character;
    const Kind kind = kind_of(c);
    if (kind == Kind{}) return Signal<Kind>{};
    if (!doubtful.Contains(c)) return Signal<Kind>{word.begin + neighbour, kind};
    return neighbour == first ? Signal<Kind>{-1, kind} : signals[neighbour];
  };
  for (int i = 1; i < length; ++i) found.before[i] = look(found.before, i - 1, 0);
  for (int i = length - 2; i >= 0; --i) found.after[i] = look(found.after, i + 1, length - 1);
  return found;
}

bool HasCandidate(const CheckedLine& line, CJXQDFLR_IntRange word, CharSet candidates) {
  return std::any_of(
      line.characters.begin() + word.begin, line.characters.begin() + word.end,
      [&](const CheckedChar& c) { return c.may_be_misread && candidates.Contains(c.character); });
}

// ---- The checks

// "2o24", "w0rd", "9ood".
void FixDigitLetterConfusions(CheckedLine& line) {
  using enum CharKind;
  constexpr CharSet kDoubtful = U"019IO\\go|űſ〇丶几己巳";
  for (const CJXQDFLR_IntRange word : line.words) {
    if (!HasCandidate(line, word, kDoubtful)) continue;
    const auto signals = FindSignals<CharKind>(line, word, kDoubtful, KindOf);
    CorrectWord(line, word, kDoubtful, [&](const CharPlace& place) {
      char16_t c = place.Get().character;
      const Signal before = signals.before[place.index - word.begin];
      const Signal after = signals.after[place.index - word.begin];
      // At the edge of a word one signal is enough for a zero, so "0nly" becomes "only". Other
      // digits need letters on both sides, as the 9 in "d9t" has.
      if (c == '0' && place.IsFirstInWord() && after && after.kind == kLatin) c = 'o';
      if (c == '0' && place.IsLastInWord() && before && before.kind == kLatin) c = 'o';
      if (before && after && before.kind == after.kind) {
        // The ideographic zero stays in "二〇二" and turns into 0 only between digits, as in "2〇4".
        if (c == u'〇') {
          if (before.kind == kDigit) c = '0';
        } else {
          c = (before.kind == kLatin ? kDigitToLetter : kLetterToDigit)(c);
        }
      }
      const bool is_beside_latin = before.kind == kLatin || after.kind == kLatin;
      // A bar that passes this test, as in "a|l", becomes I. One that fails it but has a signal
      // becomes l further down, through kToBracket.
      if (c == '|' && before && after && is_beside_latin && before.kind != kDigit && after.kind != kDigit) {
        c = 'I';
      }
      if (c == u'己' && ((before && before.kind == kDigit) || (after && after.kind == kDigit))) {
        c = '2';
      }
      // With nothing to go by on either side, only the long s is changed, into a bracket.
      if (!before && !after) return c == u'ſ' ? u'(' : c;
      constexpr Replacements kToLatin{u"巳几", u"en"}, kToBracket{u"\\|ſ", u")l("};
      const char16_t latin = is_beside_latin ? kToLatin(c) : c;
      return latin == c ? kToBracket(c) : latin;
    });
  }
}

// Changes ASCII letters only; accented ones and the case kNone leave the character as it is.
char16_t SetLetterCase(char16_t c, LetterCase letter_case) {
  if (letter_case == LetterCase::kUpper && base::IsAsciiLower(c)) return c - 'a' + 'A';
  if (letter_case == LetterCase::kLower && base::IsAsciiUpper(c)) return c - 'A' + 'a';
  return c;
}

// "CoMPANY". The first letter of a word follows the others, unless a sentence has ended before it.
void FixLetterCase(CheckedLine& line) {
  using enum LetterCase;
  constexpr CharSet kAlikeInBothCases = U"CKOPSUVWXYZckopsuvwxyzǎ";
  constexpr float kSameCase = 1.2f;  // how much taller a capital may be than another
  const auto count = [&](LetterCase letter_case) {
    return std::ranges::count(line.characters, letter_case,
                              [](const CheckedChar& c) { return CaseOf(c.character); });
  };
  // Counted once, before any word is changed, and with the doubtful letters included. A tie gives
  // lower case. It decides only for letters that have no signal on either side and do not begin a
  // word.
  const LetterCase usual = count(kLower) < count(kUpper) ? kUpper : kLower;

  for (const CJXQDFLR_IntRange word : line.words) {
    if (!HasCandidate(line, word, kAlikeInBothCases)) continue;
    const auto signals = FindSignals<LetterCase>(line, word, kAlikeInBothCases, CaseOf);
    CorrectWord(line, word, kAlikeInBothCases, [&](const CharPlace& place) {
      const char16_t c = place.Get().character;
      const Signal before = signals.before[place.index - word.begin];
      const Signal after = signals.after[place.index - word.begin];
      if (place.IsFirstInWord()) {
        // This is the end of the word before, already corrected. After "END!" a "w" becomes "W";
        // after "END." it follows its own word, as a full stop is not among the signs tested.
        const char16_t last = place.Before();
        if (last == '?' || last == '!' || CaseOf(last) == kUpper) return SetLetterCase(c, kUpper);
        return after ? SetLetterCase(c, after.kind) : c;
      }
      // A lower-case letter before wins over whatever follows, so "hOme" becomes "home".
      if (before && before.kind == kLower) return SetLetterCase(c, kLower);
      if (after) return SetLetterCase(c, after.kind);
      if (!before) return SetLetterCase(c, usual);
      // Only a capital stands before and nothing after, so size decides. After an N of height 10,
      // an o of height 10 gives a ratio of 1 and becomes O; one of height 7 gives about 1.43 and
      // stays small.
      const float ratio = line.characters[before.index].box.Height() / place.Get().box.Height();
      return SetLetterCase(c, ratio <= kSameCase ? kUpper : kLower);
    });
  }
}

struct HeightInLine {
  float size;    // of the character
  float centre;  // below the top of the line; both as shares of the line's height

  // Upwards is positive, so the centre is measured down from the top. In a line from 0 to 10, a
  // mark from 7 to 9 has its centre at 8, which gives 0.2 and is high; one from 0 to 2 gives 0.9
  // and is low.
  explicit HeightInLine(const CharPlace& place)
      : size(place.Get().box.Height() / place.line.box.Height()),
        centre((place.line.box.top - place.Get().box.Center().y) / place.line.box.Height()) {}

  bool IsHigh() const { return centre < 0.33f; }
  bool IsLow() const { return centre > 0.67f; }
};

constexpr float kSmallMark = 0.5f;  // of the line's height

// The steps work on c in turn, so a later one sees what an earlier one made of it, while the kinds
// of the neighbours stay fixed. Marks as large as letters are left alone: an "o" after 好 becomes a
// full stop only when it is small.
char16_t FixMark(const CharPlace& place) {
  using enum CharKind;
  const HeightInLine height(place);
  const CharKind before = place.KindBefore(), after = place.KindAfter();
  const auto is_beside = [&](CharKind kind) { return before == kind || after == kind; };
  char16_t c = place.Get().character;
  if (!(height.size < kSmallMark)) return c;

  if (is_beside(kHan)) {
    if (height.IsHigh()) {
      // The first table that knows the character decides, and the others are not asked.
      for (const Replacements& replace : {kHighInLine, kOneToUnderscore, kRingToFullStop}) {
        if (replace(c) == c) continue;
        c = replace(c);
        break;
      }
    } else {
      c = height.IsLow() ? kLowInLine(c) : kHighInLine(kUnderscoreToOne(c));
    }
  }
  if (before == kHan || after == kNone) c = kRingToFullStop(c);
  // The comma is held back here, since this table would make it a 9. In "don,t" it reaches the
  // step for marks between two letters and becomes an apostrophe.
  if (is_beside(kLatin) && height.IsHigh() && c != ',') c = kHighInLine(c);
  if (is_beside(kDigit) && height.centre > 0.6f) c = kToComma(c);
  if (before == kLatin && after == kLatin) {
    if (height.IsHigh()) c = kToApostrophe(c);
    if (height.IsLow()) c = kToComma(c);
  }
  return c;
}

// FixMark sees only these characters, so a new entry in one of its tables works only if it stands
// here too. The Thai check uses the same set.
constexpr CharSet kMarks = U",-069O\\_nowòóúĲŌōŎŏŐőūűǒα‘’◎●《》一丶乃刀刃刊力吶呐妊绎聂轨轱轴辐，";

// Quotes, commas, dashes and full stops are told by how high they stand.
void FixPunctuationByPosition(CheckedLine& line) { CorrectWords(line, kMarks, FixMark); }

// 壬 is one of the stems by which years and months are counted: "辛丑年 王 月".
void FixDateStem(CheckedLine& line) {
  constexpr int kFarthestYear = 5, kFarthestMonth = 4;
  CorrectWords(line, CharSet(U"王"), [](const CharPlace& place) {
    // The search stays in the word and gives up at the first character that is not Han, so the
    // comma in "年，王月" keeps 王 as it is. Both 年 before and 月 after must be found.
    const auto finds = [&](char16_t sought, int step, int farthest) {
      for (int i = place.index + step; place.word.ContainsValue(i) && farthest > 0; i += step, --farthest) {
        if (KindOf(place.At(i)) != CharKind::kHan) return false;
        if (place.At(i) == sought) return true;
      }
      return false;
    };
    return finds(u'年', -1, kFarthestYear) && finds(u'月', 1, kFarthestMonth) ? u'壬' : u'王';
  });
}

// The ring above Thai letters.
void FixThaiNikhahit(CheckedLine& line) {
  // The ideographic full stop has to be included because the check of marks runs earlier and may
  // have turned a small "o" at the end of the line into one.
  const auto may_be_ring = [](char16_t c) { return c == u'。' || c == 0xFFFE || kMarks.Contains(c); };
  CorrectWords(line, may_be_ring, [](const CharPlace& place) {
    const auto is_thai = [](char16_t c) { return base::InRange(c, 0xE00, 0xE7F); };
    return is_thai(place.Before()) || is_thai(place.After()) ? u'\u0E4D' : place.Get().character;
  });
}

// A full stop is a black square too.
void FixSquareAsPeriod(CheckedLine& line) {
  constexpr float kLeastTextSize = 5, kLeastRatio = 3.5f;
  CorrectWords(line, CharSet(U"■"), [](const CharPlace& place) {
    const CheckedChar& square = place.Get();
    // A square from a drawing has no font size and gets 0, so it stays a square. In text of size
    // 12, a side of 3 gives a ratio of 4 and becomes a full stop; a side of 4 gives 3 and does
    // not.
    const float text_size = square.text ? GetElementFontSize(*square.text).value_or(0) : 0;
    return text_size > kLeastTextSize && !square.box.IsInvalid() &&
                   text_size / (square.box.LongSide() + kEpsilon) > kLeastRatio
               ? u'.'
               : u'■';
  });
}

// Whole words that are known to be misread: 论文, a thesis.
void FixWordDictionary(CheckedLine& line) {
  constexpr std::u16string_view kMisread = u"陀文", kMeant = u"论文";
  for (const CJXQDFLR_IntRange word : line.words) {
    if (word.Length() != std::ssize(kMisread)) continue;
    const std::span characters(&line.characters[word.begin], kMisread.size());
    // Takes its argument by reference, since the position in the word is worked out from the
    // address. One character that a font vouches for is enough to keep the whole word.
    const auto is_misread = [&](const CheckedChar& c) {
      return c.may_be_misread && c.character == kMisread[&c - characters.data()];
    };
    if (!std::ranges::all_of(characters, is_misread)) continue;
    for (size_t i = 0; i < kMeant.size(); ++i) characters[i].character = kMeant[i];
  }
}

}  // namespace

// The order matters, as each check works on the results of those before it. In "C0MPANY" the zero
// first becomes "o" between letters, and only then can the case check make it "O".
void CorrectMisreadings(CheckedLine& line) {
  FixDigitLetterConfusions(line);
  FixLetterCase(line);
  FixPunctuationByPosition(line);
  FixDateStem(line);
  FixThaiNikhahit(line);
  FixSquareAsPeriod(line);
  FixWordDictionary(line);
}

}  // namespace layout
