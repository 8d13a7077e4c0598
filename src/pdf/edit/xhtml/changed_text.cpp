// The looks of a text that was changed as a whole, by a script or another program.

#include <algorithm>

#include "pdf/edit/xhtml/rich_text.h"

namespace pdf {
namespace {

// Finds the letters of a text that were there before, the longest stretches first.
class LetterMatcher {
 public:
  LetterMatcher(std::u16string_view text, std::u16string_view old)
      : text_(text),
        old_(old),
        least_(std::min<size_t>(kLeastStretch, old.size())),
        places_(text.size(), -1) {
    Match({0, text.size()}, {0, old.size()});
  }

  // Where in the old text each letter stood; -1: it is new.
  const std::vector<int>& GetPlaces() const { return places_; }

 private:
  static constexpr size_t kLeastStretch = 3;  // fewer letters are alike by chance

  struct Part {
    size_t begin, end;
    size_t Size() const { return end - begin; }
  };

  void Keep(size_t at, size_t old_at, size_t count) {
    for (size_t i = 0; i < count; ++i) places_[at + i] = static_cast<int>(old_at + i);
  }

  void Match(Part part, Part old) {
    const size_t most = std::min(part.Size(), old.Size());
    size_t front = 0, back = 0;
    while (front < most && text_[part.begin + front] == old_[old.begin + front]) ++front;
    if (front < least_) front = 0;
    while (back < most - front && text_[part.end - back - 1] == old_[old.end - back - 1]) ++back;
    if (back < least_) back = 0;
    Keep(part.begin, old.begin, front);
    Keep(part.end - back, old.end - back, back);
    part = {part.begin + front, part.end - back};
    old = {old.begin + front, old.end - back};

    const size_t work = part.Size() * old.Size();
    if (work == 0 || work > work_left_) return;
    work_left_ -= work;
    // For each letter of the old text, how many up to it stand before the present one, too.
    std::vector<size_t> lengths(old.Size() + 1);
    size_t longest = 0;
    Part found{}, found_old{};
    for (size_t i = part.begin; i < part.end; ++i) {
      for (size_t k = old.Size(); k-- > 0;) {
        lengths[k + 1] = text_[i] == old_[old.begin + k] ? lengths[k] + 1 : 0;
        if (lengths[k + 1] <= longest) continue;
        longest = lengths[k + 1];
        found = {i + 1 - longest, i + 1};
        found_old = {old.begin + k + 1 - longest, old.begin + k + 1};
      }
    }
    if (longest < least_) return;
    Keep(found.begin, found_old.begin, longest);
    Match({part.begin, found.begin}, {old.begin, found_old.begin});
    Match({found.end, part.end}, {found_old.end, old.end});
  }

  const std::u16string_view text_, old_;
  const size_t least_;
  std::vector<int> places_;
  size_t work_left_ = 20'000'000;
};

}  // namespace

std::u16string WithoutBlanks(std::u16string_view text) {
  std::u16string letters(text);
  std::erase_if(letters, IsMarkupBlank);
  return letters;
}

bool HasLettersOf(const RichText& rich, std::u16string_view text) {
  return WithoutBlanks(rich.text) == WithoutBlanks(text);
}

RichText WithText(const RichText& old, std::u16string_view text) {
  std::u16string old_letters;
  std::vector<int> styles, gaps;  // of each old letter, and of the blank behind it
  for (size_t i = 0; i < old.text.size(); ++i) {
    if (!IsMarkupBlank(old.text[i])) {
      old_letters += old.text[i];
      styles.push_back(old.style_of[i]);
      gaps.push_back(old.style_of[i]);
    } else if (i > 0 && !IsMarkupBlank(old.text[i - 1]) && old.text[i] != u'\r') {
      gaps.back() = old.style_of[i];
    }
  }
  const std::u16string letters = WithoutBlanks(text);
  const LetterMatcher matcher(letters, old_letters);
  const std::vector<int>& places = matcher.GetPlaces();

  RichText rich{
      .text = std::u16string(text), .style_of = {}, .styles = old.styles, .body_style = old.body_style};
  const auto first_known = std::ranges::find_if(places, [](int place) { return place >= 0; });
  int style = first_known != places.end() ? styles[*first_known] : styles.empty() ? -1 : styles[0];
  if (style < 0) {
    style = static_cast<int>(rich.styles.size());
    rich.styles.emplace_back();
  }
  size_t next = 0;
  int gap = style;
  for (const char16_t unit : text) {
    if (IsMarkupBlank(unit)) {
      rich.style_of.push_back(gap);
      continue;
    }
    const int place = places[next++];
    if (place >= 0) style = styles[place];
    rich.style_of.push_back(style);
    gap = place >= 0 ? gaps[place] : style;
  }
  return rich;
}

}  // namespace pdf
