#include "base/text/writing_habits.h"

#include <algorithm>
#include <optional>

#include "base/text/bidi_runs.h"
#include "base/text/list_label.h"
#include "base/text/unicode_classes.h"

namespace base {
namespace {

constexpr char32_t kApostrophe = 0x2019;
constexpr int kMostMarks = 3;  // between a mark and its word, such as a quotation mark within a bracket

bool Opens(char32_t c) { return GetCharClass(c) == CharClass::OpenPunctuation; }
bool Closes(char32_t c) { return GetCharClass(c) == CharClass::ClosePunctuation; }
bool OpensQuote(char32_t c) { return GetCharClass(c) == CharClass::InitialQuote; }
bool ClosesQuote(char32_t c) { return GetCharClass(c) == CharClass::FinalQuote; }
bool IsDash(char32_t c) { return GetCharClass(c) == CharClass::Dash; }

// The line with blanks beyond its ends.
class ShownText {
 public:
  explicit ShownText(std::u32string_view text) : text_(text) {}

  char32_t operator[](size_t index) const { return index < text_.size() ? text_[index] : U' '; }
  bool IsWord(size_t index) const { return DirectionOf((*this)[index]) != BidiDirection::Neutral; }
  bool IsDigit(size_t index) const { return IsNumberChar((*this)[index]) && IsWord(index); }
  bool IsBlank(size_t index) const { return IsSpaceChar((*this)[index]); }

  // Returns how many marks stand between a character and the word beside it; kMostMarks if there is none.
  int MarksBeforeWord(size_t index, int step) const {
    for (int marks = 0; marks < kMostMarks; ++marks) {
      index += step;
      if (IsBlank(index)) break;
      if (IsWord(index)) return marks;
    }
    return kMostMarks;
  }

  // Positive if the character stands at the word on its left, negative at the one on its right, 0 between
  // two.
  int SideOfWord(size_t index) const { return MarksBeforeWord(index, 1) - MarksBeforeWord(index, -1); }

  // Hebrew words such as "and" and "in" are letters before the next word: "ב-2017".
  bool IsPrefix(size_t index) const {
    return IsHebrewChar((*this)[index]) && (IsBlank(index - 1) || IsBlank(index + 1));
  }
  // Labels such as "A8" and "A10:2017" stand before their titles.
  bool IsLabel(size_t index) const {
    const size_t start = index;
    while (GetCharClass((*this)[index]) == CharClass::UpperLetter) ++index;
    const size_t digits = index;
    while (IsDigit(index) || ((*this)[index] == U':' && IsDigit(index + 1))) ++index;
    return digits > start && index > digits && IsBlank(index);
  }
  bool StandsAlone(size_t index) const { return IsBlank(index - 1) && IsBlank(index + 1); }
  // The same for the whole text: nothing but blanks is on the other side.
  int SideOfText(size_t index) const {
    const auto is_ink = [](char32_t c) { return !IsSpaceChar(c); };
    return std::ranges::any_of(text_.substr(0, index), is_ink) -
           std::ranges::any_of(text_.substr(index + 1), is_ink);
  }

 private:
  std::u32string_view text_;
};

// A bracket or quotation mark touches its text and has a blank or another mark on its other side. Nullopt
// where both sides are alike, between two brackets such as those of "f()", and for other characters.
std::optional<bool> FacesItsText(const ShownText& shown, size_t index) {
  const char32_t c = shown[index];
  const bool is_bracket = Opens(c) || Closes(c), opens = Opens(c) || OpensQuote(c);
  if (!opens && !is_bracket && !ClosesQuote(c)) return std::nullopt;
  const auto is_other_side = [&](char32_t neighbour) { return opens ? Closes(neighbour) : Opens(neighbour); };
  if (is_bracket && (is_other_side(shown[index - 1]) || is_other_side(shown[index + 1]))) return std::nullopt;
  const int side = shown.StandsAlone(index) ? shown.SideOfText(index) : shown.SideOfWord(index);
  return side == 0 ? std::nullopt : std::optional(opens == (side < 0));
}

// Whether most of the line's brackets are named by what they mean.
bool AreBracketsAsMeant(std::u32string_view text) {
  const ShownText shown(text);
  int as_meant = 0, as_seen = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (!Opens(text[i]) && !Closes(text[i])) continue;
    const std::optional<bool> faces_text = FacesItsText(shown, i);
    as_meant += faces_text == false;
    // Those of Latin words tell nothing.
    const char32_t neighbour = shown[Opens(text[i]) ? i + 1 : i - 1];
    as_seen += faces_text == true && DirectionOf(neighbour) == BidiDirection::RightToLeft;
  }
  if (as_meant != as_seen) return as_meant > as_seen;
  // Seen from the left, the line's brackets close before they open.
  return std::ranges::count_if(text, Closes) == std::ranges::count_if(text, Opens) &&
         std::ranges::find_if(text, Closes) < std::ranges::find_if(text, Opens);
}

// The number on one side of a dash, perhaps behind a blank. Nullopt where it is part of something longer,
// such as a date, or follows a Latin word, as in "NIST 800-63".
std::optional<double> NumberBeside(const ShownText& shown, size_t dash, int step) {
  const auto belongs = [&](size_t i) {
    const bool separates = GetUnicodeBidiClass(shown[i]) == BidiClass::CS;
    return shown.IsDigit(i) || (separates && shown.IsDigit(i - 1) && shown.IsDigit(i + 1));
  };
  size_t first = dash + step;
  if (shown.IsBlank(first)) first += step;
  size_t end = first;
  while (belongs(end)) end += step;
  if (end == first) return std::nullopt;
  const size_t beyond = shown.IsBlank(end) ? end + step : end;
  if (IsDash(shown[beyond]) || GetUnicodeBidiClass(shown[beyond]) == BidiClass::L) return std::nullopt;
  if (step < 0) std::swap(++first, ++end);
  // Telephone numbers begin with the area.
  if (shown[first] == U'0' && shown.IsDigit(first + 1) && !(shown[first + 2] == U':'))
    return step > 0 ? std::nullopt : std::optional(0.0);
  double value = 0, unit = 0;
  for (size_t i = first; i != end; ++i) {
    if (shown[i] == U'.') unit = 1;
    if (!shown.IsDigit(i)) continue;
    const int digit = static_cast<int>(shown[i] & 0xF);  // in ASCII and both Arabic sets
    value = unit > 0 ? value + digit * (unit /= 10) : 10 * value + digit;
  }
  return value;
}

}  // namespace

std::vector<bool> FindNamedAsMeant(std::u32string_view text) {
  std::vector<bool> named_as_meant(text.size(), AreBracketsAsMeant(text));
  for (size_t i = 0; i < text.size(); ++i) {
    if (const std::optional<bool> faces_text = FacesItsText(ShownText(text), i))
      named_as_meant[i] = !*faces_text;
  }
  return named_as_meant;
}

std::vector<int> FindPairs(std::u32string_view text, const std::vector<bool>& named_as_meant) {
  const ShownText shown(text);
  std::vector<int> pairs(text.size(), -1), brackets, quotes;
  for (int i = 0; i < std::ssize(text); ++i) {
    const char32_t c = text[i];
    const bool is_bracket = Opens(c) || Closes(c);
    if (!is_bracket && !OpensQuote(c) && !ClosesQuote(c) && c != U'"') continue;
    int side = is_bracket ? (Closes(c) != named_as_meant[i] ? 1 : -1) : shown.SideOfWord(i);
    if (side == 0 && c != kApostrophe) side = ClosesQuote(c) - OpensQuote(c);
    std::vector<int>& open = is_bracket ? brackets : quotes;
    if (side < 0) open.push_back(i);
    if (side <= 0 || open.empty()) continue;
    pairs[i] = open.back();
    pairs[open.back()] = i;
    open.pop_back();
  }
  return pairs;
}

std::vector<Oddness> FindOddness(std::u32string_view text, const std::vector<bool>& named_as_meant,
                                 const std::vector<int>& pairs) {
  constexpr std::u32string_view kBehindWords = U".,;:!?%\u060C\u061B\u061F\u066A", kBeforeWords = U"@\\";
  const ShownText shown(text);
  const bool has_mirrored = std::ranges::find(named_as_meant, true) != named_as_meant.end();
  std::vector<Oddness> oddness(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    const char32_t c = text[i];
    const bool stands_alone = shown.StandsAlone(i);
    const int side = stands_alone ? shown.SideOfText(i) : shown.SideOfWord(i);
    const bool is_leader = c == U'.' && (shown[i - 1] == c || shown[i + 1] == c);
    if (IsBulletOrBox(c)) {
      (shown.SideOfText(i) > 0 ? oddness[i].rightward : oddness[i].leftward) = kOdd;
    } else if (kBehindWords.find(c) != kBehindWords.npos && !is_leader) {
      const float odd = stands_alone ? kSlightlyOdd : kOdd;
      if (side > 0) oddness[i].leftward = odd;
      if (side < 0) oddness[i].rightward = odd;
    } else if (kBeforeWords.find(c) != kBeforeWords.npos) {
      if (side > 0) oddness[i].rightward = kOdd;
      if (side < 0) oddness[i].leftward = kOdd;
    } else if (!InRange(c, 0x2018, 0x201F) && (Opens(c) || Closes(c) || OpensQuote(c) || ClosesQuote(c))) {
      // A bracket that is named by its meaning is one that was mirrored.
      // Where it is so, other pairs were not.
      if (named_as_meant[i]) oddness[i].rightward = kOdd;
      if (!named_as_meant[i] && has_mirrored && pairs[i] >= 0) oddness[i].leftward = kOdd;
    } else if (OpensQuote(c) || (ClosesQuote(c) && c != kApostrophe)) {
      // These quotation marks are never mirrored, but some people take the wrong ones for Hebrew words.
      const std::optional<bool> faces_text = FacesItsText(shown, i);
      const bool is_at_leftward_word =
          DirectionOf(shown[side > 0 ? i - 1 : i + 1]) == BidiDirection::RightToLeft;
      if (faces_text == true && !is_at_leftward_word) oddness[i].leftward = kOdd;
      if (faces_text == false || (faces_text && is_at_leftward_word)) oddness[i].rightward = kOdd;
    } else if (IsDash(c)) {
      const std::optional<double> left = NumberBeside(shown, i, -1), right = NumberBeside(shown, i, 1);
      if (left && right && *left < *right) oddness[i].leftward = kOdd;
      if (left && right && *left > *right) oddness[i].rightward = kOdd;
      if (stands_alone && shown.IsLabel(i + 2)) oddness[i].rightward = kOdd;
      if (shown.IsPrefix(i - 1) && shown.IsWord(i + 1)) oddness[i].leftward = kOdd;
      if (shown.IsPrefix(i + 1) && shown.IsWord(i - 1)) oddness[i].rightward = kOdd;
    }
  }
  // The full stop of ".NET" stands behind it in a right-to-left line.
  for (const std::u32string_view name : {U"NET.", U"Net."}) {
    for (size_t i = text.find(name); i != text.npos; i = text.find(name, i + 1)) {
      if (!shown.IsWord(i - 1) && !shown.IsWord(i + name.size()))
        oddness[i + name.size() - 1] = {.rightward = kOdd};
    }
  }
  return oddness;
}

std::vector<bool> FindNames(std::u32string_view text) {
  constexpr std::u32string_view kNames[] = {U"C++", U"C#", U"F#", U".NET", U".Net"};
  constexpr int kDigitsOfTelephone = 7;
  const ShownText shown(text);
  std::vector<bool> names(text.size());
  for (const std::u32string_view name : kNames) {
    for (size_t i = text.find(name); i != text.npos; i = text.find(name, i + 1)) {
      if (!shown.IsWord(i - 1) && !shown.IsWord(i + name.size()))
        std::fill_n(names.begin() + i, name.size(), true);
    }
  }
  for (size_t i = text.find(U'+'); i != text.npos; i = text.find(U'+', i + 1)) {
    size_t end = i + 1;
    int digits = 0;
    for (; IsDash(shown[end]) || shown.IsDigit(end); ++end) digits += shown.IsDigit(end);
    if (digits >= kDigitsOfTelephone && !shown.IsWord(i - 1))
      std::fill(names.begin() + i, names.begin() + end, true);
  }
  return names;
}

bool EndsInUnit(std::u32string_view text) {
  constexpr std::u32string_view kUnits[] = {U"KB", U"MB",  U"GB",  U"TB",  U"mm", U"cm", U"km", U"kg",
                                            U"Hz", U"kHz", U"MHz", U"GHz", U"kW", U"MW", U"px"};
  const auto is_letter = [](char32_t c) { return GetUnicodeBidiClass(c) == BidiClass::L; };
  const auto start = std::find_if_not(text.rbegin(), text.rend(), is_letter).base();
  return std::ranges::find(kUnits, std::u32string_view(start, text.end())) != std::end(kUnits);
}

}  // namespace base
