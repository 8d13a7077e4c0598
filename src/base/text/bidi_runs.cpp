#include "base/text/bidi_runs.h"

#include <algorithm>
#include <optional>

#include "base/text/unicode_classes.h"

using base::BidiDirection;

namespace {

using base::BidiClass;
using base::BidiRun;

bool Opens(char32_t c) { return GetCharClass(c) == base::CharClass::OpenPunctuation; }
bool Closes(char32_t c) { return GetCharClass(c) == base::CharClass::ClosePunctuation; }
bool OpensQuote(char32_t c) { return GetCharClass(c) == base::CharClass::InitialQuote; }
bool ClosesQuote(char32_t c) { return GetCharClass(c) == base::CharClass::FinalQuote; }

// Digits that are typed among the words of a right-to-left script, not behind Latin ones.
bool IsArabicDigit(char32_t c) {
  constexpr char32_t kPersianZero = 0x6F0, kPersianNine = 0x6F9;
  return GetUnicodeBidiClass(c) == BidiClass::AN || (c >= kPersianZero && c <= kPersianNine);
}

bool PartsNumberFromWord(char32_t before, char32_t after) {
  const auto is_letter = [](char32_t c) { return GetUnicodeBidiClass(c) == BidiClass::L; };
  return (IsArabicDigit(before) && is_letter(after)) || (is_letter(before) && IsArabicDigit(after));
}

bool IsWordAt(std::u32string_view shown, size_t index) {
  return index < shown.size() && base::DirectionOf(shown[index]) != BidiDirection::Neutral;
}

// Looks past further punctuation, such as a quotation mark within a bracket.
bool HasWordBeside(std::u32string_view shown, size_t index, int step) {
  constexpr int kMostMarks = 3;
  for (int i = 0; i < kMostMarks; ++i) {
    index += step;
    if (index >= shown.size() || IsSpaceChar(shown[index])) return false;
    if (IsWordAt(shown, index)) return true;
  }
  return false;
}

// A bracket or quotation mark has its text on one side and a blank on the other. Nullopt where it has text on
// both or none, between two brackets such as those of "f()", and for other characters.
std::optional<bool> FacesItsText(std::u32string_view shown, size_t index) {
  const bool opens = Opens(shown[index]) || OpensQuote(shown[index]);
  if (!opens && !Closes(shown[index]) && !ClosesQuote(shown[index])) return std::nullopt;
  const auto is_other_side = [&](size_t neighbour) {
    return neighbour < shown.size() && (opens ? Closes(shown[neighbour]) : Opens(shown[neighbour]));
  };
  if (is_other_side(index - 1) || is_other_side(index + 1)) return std::nullopt;
  const bool has_left = HasWordBeside(shown, index, -1), has_right = HasWordBeside(shown, index, 1);
  return has_left == has_right ? std::nullopt : std::optional(opens == has_right);
}

// A comma stands right behind its word: with a blank on its left and a word on its right, it ends what is
// read from the right.
bool IsCommaOfRightWord(std::u32string_view shown, size_t index) {
  constexpr std::u32string_view kCommas = U",;:\u060C";
  return kCommas.find(shown[index]) != kCommas.npos && !IsWordAt(shown, index - 1) &&
         IsWordAt(shown, index + 1);
}

// Whether most of the line's brackets are named by what they mean.
bool AreBracketsAsMeant(std::u32string_view shown) {
  const auto is_of_leftward_word = [&](size_t index) {
    return index < shown.size() && base::DirectionOf(shown[index]) == BidiDirection::RightToLeft;
  };
  int as_meant = 0, as_seen = 0;
  for (size_t i = 0; i < shown.size(); ++i) {
    if (!Opens(shown[i]) && !Closes(shown[i])) continue;
    const std::optional<bool> faces_text = FacesItsText(shown, i);
    as_meant += faces_text == false;
    // Those of Latin words tell nothing.
    as_seen += faces_text == true && is_of_leftward_word(Opens(shown[i]) ? i + 1 : i - 1);
  }
  if (as_meant != as_seen) return as_meant > as_seen;
  // Seen from the left, the line's brackets close before they open.
  return std::ranges::count_if(shown, Closes) == std::ranges::count_if(shown, Opens) &&
         std::ranges::find_if(shown, Closes) < std::ranges::find_if(shown, Opens);
}

// Brackets follow the line, unless they stand behind a word of the other direction and enclose nothing else:
// those of "Transport Layer Security (TLS)" belong to the name in Hebrew text too (Unicode Standard Annex 9,
// rule N0). Quotation marks are not mirrored, nor are brackets that are named as they are meant: those that
// face Latin words from both sides belong to them.
void ResolvePunctuation(std::u32string_view shown, std::vector<BidiDirection>& directions) {
  struct Pair {
    size_t first, last;
  };
  constexpr char32_t kApostrophe = 0x2019;
  const bool are_as_meant = AreBracketsAsMeant(shown);
  std::vector<Pair> pairs;
  std::vector<size_t> open;
  for (size_t i = 0; i < shown.size(); ++i) {
    if (IsCommaOfRightWord(shown, i)) directions[i] = BidiDirection::RightToLeft;
    // These stand before Latin names.
    if (shown[i] == U'@' || shown[i] == U'\\') directions[i] = BidiDirection::LeftToRight;
    const bool is_quote = OpensQuote(shown[i]) || ClosesQuote(shown[i]);
    if (!Opens(shown[i]) && !Closes(shown[i]) && !is_quote) continue;
    const std::optional<bool> faces_text = FacesItsText(shown, i);
    if (shown[i] == kApostrophe && !faces_text) continue;
    if (faces_text == false) {
      directions[i] = BidiDirection::RightToLeft;
    } else if (Opens(shown[i]) || OpensQuote(shown[i])) {
      open.push_back(i);
    } else if (!open.empty()) {
      if (open.back() + 1 < i) pairs.push_back({open.back(), i});
      open.pop_back();
    }
  }
  std::vector<int> leftward_before(shown.size() + 1);
  for (size_t i = 0; i < shown.size(); ++i)
    leftward_before[i + 1] = leftward_before[i] + (directions[i] == BidiDirection::RightToLeft);
  std::ranges::sort(pairs, {}, &Pair::first);
  for (const auto [first, last] : pairs) {
    size_t before = first;
    while (before > 0 && directions[before - 1] == BidiDirection::Neutral) --before;
    const bool follows_word = before > 0 && directions[before - 1] == BidiDirection::LeftToRight;
    const bool keeps_place = are_as_meant || OpensQuote(shown[first]);
    const bool has_leftward = leftward_before[last] > leftward_before[first];
    directions[first] = directions[last] = (follows_word || keeps_place) && !has_leftward
                                               ? BidiDirection::LeftToRight
                                               : BidiDirection::RightToLeft;
  }
}

}  // namespace

BidiDirection base::DirectionOf(char32_t c) {
  switch (GetUnicodeBidiClass(c)) {
    case BidiClass::L:
    case BidiClass::AN:
    case BidiClass::EN:
      return BidiDirection::LeftToRight;
    case BidiClass::R:
    case BidiClass::AL:
      return BidiDirection::RightToLeft;
    default:
      return BidiDirection::Neutral;
  }
}

int base::CountLeftwardMajority(std::u32string_view shown) {
  int majority = 0;
  const auto count = [&](const BidiRun& run) {
    const std::u32string_view text = shown.substr(run.start, run.length);
    const auto is_letter = [](char32_t c) { return GetUnicodeBidiClass(c) == BidiClass::L; };
    if (run.direction == BidiDirection::RightToLeft) ++majority;
    if (run.direction == BidiDirection::LeftToRight && std::ranges::any_of(text, is_letter)) --majority;
  };
  CJXQ_BidiChar segmenter;
  for (const char32_t c : shown) {
    if (segmenter.AppendChar(c)) count(segmenter.GetBidiInfo());
  }
  if (segmenter.EndChar()) count(segmenter.GetBidiInfo());
  return majority;
}

std::vector<BidiRun> base::FindDisplayedRuns(std::u32string_view shown, BidiDirection line) {
  std::vector<BidiDirection> directions(shown.size());
  std::ranges::transform(shown, directions.begin(), DirectionOf);
  if (line == BidiDirection::RightToLeft) ResolvePunctuation(shown, directions);

  std::vector<BidiRun> runs;
  const auto append = [&](BidiDirection direction, size_t begin, size_t end) {
    if (runs.empty() || runs.back().direction != direction)
      runs.push_back({direction, static_cast<int>(begin)});
    runs.back().length += static_cast<int>(end - begin);
  };
  for (size_t begin = 0, end = 0; begin < shown.size(); begin = end) {
    const BidiDirection direction = directions[begin];
    while (end < shown.size() && directions[end] == direction) ++end;
    if (direction != BidiDirection::Neutral) {
      append(direction, begin, end);
      continue;
    }
    const bool is_enclosed = begin > 0 && end < shown.size() && directions[begin - 1] == directions[end] &&
                             !PartsNumberFromWord(shown[begin - 1], shown[end]);
    append(is_enclosed ? directions[end] : line, begin, end);
  }
  return runs;
}

std::vector<bool> base::FindNamedAsMeant(std::u32string_view shown) {
  std::vector<bool> named_as_meant(shown.size(), AreBracketsAsMeant(shown));
  for (size_t i = 0; i < shown.size(); ++i) {
    if (const std::optional<bool> faces_text = FacesItsText(shown, i)) named_as_meant[i] = !*faces_text;
  }
  return named_as_meant;
}

bool CJXQ_BidiChar::AppendChar(char32_t c) {
  const BidiDirection direction = base::DirectionOf(c);
  const bool closes = direction != open_.direction;
  if (closes) EndChar();
  open_.direction = direction;
  ++open_.length;
  return closes;
}

bool CJXQ_BidiChar::EndChar() {
  closed_ = open_;
  open_.start += open_.length;
  open_.length = 0;
  return closed_.length > 0;
}
