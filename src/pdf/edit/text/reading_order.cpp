#include "pdf/edit/text/reading_order.h"

#include <unicode/ubidi.h>

#include <algorithm>
#include <memory>
#include <numeric>
#include <utility>

#include "base/text/unicode_properties.h"
#include "base/text/unicode_records.h"
#include "base/utf8.h"

namespace {

constexpr UBiDiLevel kLeftToRightLevel = 0, kRightToLeftLevel = 1;

UBiDiLevel LevelOf(CJXQPDF_Text_Layout::Paragraph paragraph) {
  switch (paragraph) {
    case CJXQPDF_Text_Layout::Paragraph::RightToLeft:
      return kRightToLeftLevel;
    case CJXQPDF_Text_Layout::Paragraph::LeftToRight:
      return kLeftToRightLevel;
    default:
      return UBIDI_DEFAULT_RTL;
  }
}

struct BidiDeleter {
  void operator()(UBiDi* bidi) const { ubidi_close(bidi); }
};

}  // namespace

bool IsRightToLeftChar(char16_t unit) {
  const base::BidiClass direction = GetUnicodeBidiClass(unit);
  return direction == base::BidiClass::R || direction == base::BidiClass::AL;
}

char32_t MirroredChar(char32_t c) {
  return c > UINT16_MAX ? c
                        : GetUnicodeCharProps(static_cast<char16_t>(c), /*mirror=*/true, /*vertical=*/false);
}

void CJXQPDF_Text_Layout::Reorder(std::u16string_view text, Paragraph paragraph) {
  levels_.clear();
  if (std::ranges::none_of(text, IsRightToLeftChar)) return;

  UErrorCode error = U_ZERO_ERROR;
  const int length = static_cast<int>(text.size());
  const std::unique_ptr<UBiDi, BidiDeleter> bidi(ubidi_openSized(length, 0, &error));
  ubidi_setPara(bidi.get(), text.data(), length, LevelOf(paragraph), nullptr, &error);
  const UBiDiLevel* const levels = ubidi_getLevels(bidi.get(), &error);
  if (U_FAILURE(error)) return;
  levels_.assign(levels, levels + length);
  paragraph_level_ = ubidi_getParaLevel(bidi.get());
}

bool CJXQPDF_Text_Layout::IsRightToLeft(int index) const {
  return index >= 0 && index < std::ssize(levels_) && levels_[index] % 2 == 1;
}

void CJXQPDF_Text_Layout::GetDisplayOrder(int first, int count, int blanks_at_end,
                                          std::vector<int>& order) const {
  order.resize(count);
  if (first < 0 || first + count > std::ssize(levels_)) {
    std::iota(order.begin(), order.end(), first);
    return;
  }
  std::vector<uint8_t> levels(levels_.begin() + first, levels_.begin() + first + count);
  std::fill(levels.end() - std::clamp(blanks_at_end, 0, count), levels.end(), paragraph_level_);
  ubidi_reorderVisual(levels.data(), count, order.data());
  for (int& index : order) index += first;
}

namespace {

using Layout = CJXQPDF_Text_Layout;

bool RunsRight(char16_t unit) { return GetUnicodeBidiClass(unit) == base::BidiClass::L; }

bool IsMostlyLeft(std::u16string_view text) {
  return std::ranges::count_if(text, IsRightToLeftChar) > std::ranges::count_if(text, RunsRight);
}

// ICU turns the halves of surrogate pairs round, too.
void KeepPairs(std::u16string_view text, std::vector<int>& order) {
  for (size_t i = 1; i < order.size(); ++i) {
    const bool is_turned = order[i - 1] == order[i] + 1 && base::IsHighSurrogate(text[order[i]]) &&
                           base::IsLowSurrogate(text[order[i - 1]]);
    if (is_turned) std::swap(order[i - 1], order[i]);
  }
}

std::u16string Reordered(std::u16string_view text, const std::vector<int>& order) {
  std::u16string reordered(order.size(), u'\0');
  std::ranges::transform(order, reordered.begin(), [&](int index) { return text[index]; });
  return reordered;
}

// Returns how a line looks, or with `turns_brackets` false, in which order its characters stand.
std::u16string Display(std::u16string_view read, Layout::Paragraph paragraph, bool turns_brackets) {
  Layout layout;
  layout.Reorder(read, paragraph);
  std::vector<int> order;
  layout.GetDisplayOrder(0, static_cast<int>(read.size()), 0, order);
  KeepPairs(read, order);
  std::u16string shown = Reordered(read, order);
  for (size_t i = 0; turns_brackets && i < shown.size(); ++i)
    if (layout.IsRightToLeft(order[i])) shown[i] = static_cast<char16_t>(MirroredChar(shown[i]));
  return shown;
}

struct BracketPair {
  size_t open = 0, close = 0;
};

// Either bracket may stand first: those of runs to the left face the other way in the text.
std::vector<BracketPair> FindPairs(std::u16string_view displayed) {
  std::vector<BracketPair> pairs;
  std::vector<size_t> open;
  for (size_t i = 0; i < displayed.size(); ++i) {
    const char32_t partner = MirroredChar(displayed[i]);
    if (partner == displayed[i]) continue;
    if (open.empty() || displayed[open.back()] != partner) {
      open.push_back(i);
    } else {
      pairs.push_back({open.back(), i});
      open.pop_back();
    }
  }
  return pairs;
}

// ICU's reverse algorithm knows no pairs, and would take the last bracket of "word(s)" out of the phrase.
// Letters in their place keep them in the run by which they face.
std::u16string BindBrackets(std::u16string_view displayed) {
  constexpr char16_t kLatin = u'a', kHebrew = 0x5D0;
  std::u16string bound(displayed);
  for (const BracketPair& pair : FindPairs(displayed))
    bound[pair.open] = bound[pair.close] = displayed[pair.open] < displayed[pair.close] ? kLatin : kHebrew;
  return bound;
}

constexpr int kSameOrder = 1, kSameLook = 2;

// Returns how far a text is shown like the line from which it was read: its brackets have to face each other,
// too.
int LikenessTo(std::u16string_view displayed, std::u16string_view read, Layout::Paragraph paragraph) {
  if (Display(read, paragraph, /*turns_brackets=*/false) != displayed) return 0;
  const std::u16string shown = Display(read, paragraph, /*turns_brackets=*/true);
  const bool faces = std::ranges::all_of(
      FindPairs(displayed), [&](const BracketPair& pair) { return shown[pair.open] < shown[pair.close]; });
  return faces ? kSameLook : kSameOrder;
}

}  // namespace

std::vector<int> CJXQPDF_Text_Layout::GetReadingOrder(std::u16string_view displayed, Paragraph paragraph) {
  const int length = static_cast<int>(displayed.size());
  std::vector<int> order(length);
  std::iota(order.begin(), order.end(), 0);
  if (std::ranges::none_of(displayed, IsRightToLeftChar)) return order;

  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UBiDi, BidiDeleter> bidi(ubidi_openSized(length, 0, &error));
  ubidi_setReorderingMode(bidi.get(), UBIDI_REORDER_INVERSE_LIKE_DIRECT);
  const auto read = [&](std::u16string_view line, bool is_right_to_left) {
    const UBiDiLevel level = is_right_to_left ? kRightToLeftLevel : kLeftToRightLevel;
    ubidi_setPara(bidi.get(), line.data(), length, level, nullptr, &error);
    ubidi_getVisualMap(bidi.get(), order.data(), &error);
    if (U_SUCCESS(error)) KeepPairs(line, order);
  };
  // By the first letter, which is not known, the paragraph may run either way. The right text is one that
  // will be shown just so; if two are, that in the direction of most letters.
  const bool is_mostly_left = paragraph == Paragraph::RightToLeft ||
                              (paragraph == Paragraph::ByFirstLetter && IsMostlyLeft(displayed));
  read(displayed, /*is_right_to_left=*/paragraph != Paragraph::LeftToRight);
  std::vector<int> best_order = order;
  int best = 0;
  for (const std::u16string& line : {std::u16string(displayed), BindBrackets(displayed)}) {
    for (const bool is_right_to_left : {is_mostly_left, !is_mostly_left}) {
      read(line, is_right_to_left);
      if (U_FAILURE(error)) return best_order;
      const int likeness = LikenessTo(displayed, Reordered(displayed, order), paragraph);
      if (likeness > best) best_order = order;
      best = std::max(best, likeness);
      if (best == kSameLook) return best_order;
    }
  }
  return best_order;
}

std::u16string CJXQPDF_Text_Layout::TurnBrackets(std::u16string_view displayed, Paragraph paragraph) {
  std::u16string meant(displayed);
  if (std::ranges::none_of(displayed, IsRightToLeftChar)) return meant;
  const auto turn = [&](size_t i) { meant[i] = static_cast<char16_t>(MirroredChar(displayed[i])); };
  const auto is_right = [&] {
    const std::u16string read = Reordered(meant, GetReadingOrder(meant, paragraph));
    return Display(read, paragraph, /*turns_brackets=*/true) == displayed;
  };
  // How the brackets face decides on how the line is read, and that on which of them are turned.
  constexpr int kMaxRounds = 4;
  std::vector<bool> is_turned(displayed.size(), IsMostlyLeft(displayed));
  for (int round = 0; round < kMaxRounds; ++round) {
    meant = displayed;
    for (size_t i = 0; i < meant.size(); ++i)
      if (is_turned[i]) turn(i);
    const std::vector<int> order = GetReadingOrder(meant, paragraph);
    CJXQPDF_Text_Layout layout;
    layout.Reorder(Reordered(meant, order), paragraph);
    std::vector<bool> runs_left(displayed.size());
    for (size_t i = 0; i < order.size(); ++i) runs_left[order[i]] = layout.IsRightToLeft(static_cast<int>(i));
    if (std::exchange(is_turned, runs_left) == runs_left) break;
  }
  if (is_right()) return meant;

  // Some belong to runs to the right, such as "word(s)", and some don't: try which.
  constexpr size_t kMostPairs = 4;
  const std::u16string first_meant = meant;
  const std::vector<BracketPair> pairs = FindPairs(displayed);
  const size_t choices = size_t{1} << std::min(pairs.size(), kMostPairs);
  for (size_t choice = 0; choice < choices; ++choice) {
    meant = displayed;
    for (size_t i = 0; i < pairs.size(); ++i) {
      if ((choice >> i & 1) == 0) continue;
      turn(pairs[i].open);
      turn(pairs[i].close);
    }
    if (is_right()) return meant;
  }
  return first_meant;
}

CJXQPDF_Text_Layout::Paragraph CJXQPDF_Text_Layout::DirectionOf(std::span<const std::u16string> lines,
                                                                bool turns_brackets) {
  std::u16string text;
  for (const std::u16string& line : lines) text += line;
  if (IsMostlyLeft(text)) return Paragraph::RightToLeft;
  // A Hebrew title may begin with an English name that has more letters than the rest.
  const auto is_shown_so = [&](Paragraph paragraph) {
    const std::u16string meant = turns_brackets ? TurnBrackets(text, paragraph) : text;
    return Display(Reordered(meant, GetReadingOrder(meant, paragraph)), paragraph, turns_brackets) == text;
  };
  const bool runs_left =
      lines.size() == 1 && !is_shown_so(Paragraph::ByFirstLetter) && is_shown_so(Paragraph::RightToLeft);
  return runs_left ? Paragraph::RightToLeft : Paragraph::ByFirstLetter;
}
