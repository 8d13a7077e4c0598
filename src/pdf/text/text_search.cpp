/*
 * Searches a copy of the page's text for a phrase, word by word. StartSearch has to come first: it
 * brings text and phrase into the same form and splits the phrase. Both search directions rely on
 * FindPhrase, which looks for the first word and has CompletePhrase follow the others from there.
 * Report keeps the match and moves the limits of both directions, so they can be mixed. A search
 * that fails leaves those limits alone.
 */
#include "pdf/text/text_search.h"

#include <algorithm>

#include "base/text/unicode_properties.h"
#include "pdf/edit/text/search_rules.h"
#include "pdf/font/fonts/thai_forms.h"

using pdf::FoundText;
using pdf::kHyphenMarkerText;

namespace {

bool IsBlank(char16_t unit) { return unit == u' ' || unit == u'\n' || unit == u'\r' || unit == u'\u00A0'; }

// Such characters need no space between them, and may have one: a line can end anywhere.
bool IsSpacelessScriptChar(char16_t unit) {
  constexpr std::pair<char16_t, char16_t> kSpaced[] = {
      {0, 0xFE},                                             // Latin-1
      {0x400, 0x52F},   {0x2DE0, 0x2DFF}, {0xA640, 0xA69F},  // Cyrillic
      {0x600, 0x6FF},   {0xFB50, 0xFDFF}, {0xFE70, 0xFEFF},  // Arabic
      {0x2000, 0x206F}, {0x2113, 0x2113}};                   // punctuation, the litre
  return std::ranges::none_of(
      kSpaced, [&](const auto& range) { return base::InRange(unit, range.first, range.second); });
}

// In "ab 中文" the words are "ab", "中" and "文": a character of a spaceless script ends the word
// before it, and nothing is added to it.
std::vector<CJXQ_WideString> SplitSearchWords(std::u16string_view phrase) {
  std::vector<CJXQ_WideString> words;
  bool is_open = false;
  for (const char16_t unit : phrase) {
    const bool stands_alone = IsSpacelessScriptChar(unit);
    if (unit != u' ') (is_open && !stands_alone ? words.back() : words.emplace_back()) += unit;
    is_open = unit != u' ' && !stands_alone;
  }
  return words;
}

bool IsWholeWordMatch(std::u16string_view text, FoundText match) {
  const auto parts_word = [&](int position) {
    if (position == 0 || position == std::ssize(text)) return false;
    const char16_t before = text[position - 1], behind = text[position];
    return before == kHyphenMarkerText || behind == kHyphenMarkerText || pdf::AreInOneWord(before, behind);
  };
  return !parts_word(match.first) && !parts_word(match.last + 1);
}

// A plain word is also found with hyphens in it: "email" finds "e-mail".
bool PassesOverHyphens(std::u16string_view word) {
  return std::ranges::all_of(word, [](char16_t unit) { return unit < 0x80 && unit != u'-'; });
}

// A marker may be a hyphen of the word, or only part it.
std::optional<FoundText> MatchAt(std::u16string_view text, std::u16string_view word, int start) {
  int position = start;
  for (const char16_t wanted : word) {
    for (;; ++position) {
      if (position >= std::ssize(text)) return std::nullopt;
      const char16_t unit = text[position];
      if (unit == wanted || (unit == kHyphenMarkerText && wanted == u'-')) break;
      // A marker may be passed in any word, a hyphen only in a plain one, and neither at the
      // start, so that a match begins on its first letter. In "e-mail", "email" passes position 1
      // and gives {0, 5}.
      const bool is_passed = unit == kHyphenMarkerText || (unit == u'-' && PassesOverHyphens(word));
      if (position == start || !is_passed) return std::nullopt;
    }
    ++position;
  }
  return FoundText{start, position - 1};
}

// Files may have SARA AM as two letters. Here it stands in the place of the second, behind a blank or more.
void ComposeInPlace(CJXQ_WideString& text) {
  std::vector<size_t> places;
  const std::u16string composed = ComposeThaiSaraAm(text, &places);
  if (composed.size() == text.size()) return;
  // The length has to stay, since positions in this text are handed to TextPosToCharIndex. The
  // blanks do not hinder a match: Thai letters become words of their own, and CompletePhrase
  // passes blanks between words.
  std::ranges::fill(text, u' ');
  for (size_t i = 0; i < composed.size(); ++i) text[places[i]] = composed[i];
}

}  // namespace

bool CJXQPDF_TextPageFind::StartSearch(std::u16string_view phrase, pdf::SearchFlags flags, int start) {
  text_ = text_page_.GetRangeText(0, pdf::kToTheEnd);
  ComposeInPlace(text_);
  std::u16string wanted = pdf::AsTyped(phrase);
  std::erase(wanted, kHyphenMarkerText);  // copied text has one where a line parts a word
  if (!flags.match_case) {
    std::ranges::transform(text_, text_.begin(), base::ToLowerCase);
    std::ranges::transform(wanted, wanted.begin(), base::ToLowerCase);
  }
  words_ = SplitSearchWords(wanted);
  has_leading_space_ = !words_.empty() && wanted.front() == u' ';
  has_trailing_space_ = !words_.empty() && wanted.back() == u' ';
  // A phrase of nothing but spaces is searched for as it stands. The two flags are set before
  // this, so they stay false: such a word holds its spaces itself.
  if (words_.empty() && !wanted.empty()) words_.emplace_back(wanted);
  flags_ = flags;
  next_start_ = start;
  previous_end_ = start == pdf::kFromTheEnd ? text_.GetLength() - 1 : start;
  all_matches_.reset();
  match_ = {};
  result_rects_.clear();
  return !words_.empty();
}

std::optional<FoundText> CJXQPDF_TextPageFind::MatchWord(std::u16string_view word, int start) const {
  if (word.empty()) return std::nullopt;
  for (int position = std::max(start, 0); position < text_.GetLength(); ++position) {
    if (const auto match = MatchAt(text_, word, position)) return match;
  }
  return std::nullopt;
}

std::optional<FoundText> CJXQPDF_TextPageFind::CompletePhrase(FoundText match) const {
  if (has_leading_space_ && match.first > 0 && !IsBlank(text_[match.first - 1])) return std::nullopt;

  for (size_t i = 1; i < words_.size(); ++i) {
    const bool needs_space =
        !IsSpacelessScriptChar(words_[i - 1].back()) && !IsSpacelessScriptChar(words_[i][0]);
    int position = match.last + 1;
    // The marker is not passed if the next word begins with a hyphen, as MatchAt may take it for
    // that hyphen.
    if (!needs_space && text_[position] == kHyphenMarkerText && words_[i][0] != u'-') ++position;
    while (IsBlank(text_[position])) ++position;
    // For "two words", "twowords" fails here, while in "two\nwords" the position moves from 3 to 4
    // and the match ends at 8.
    if (needs_space && position == match.last + 1) return std::nullopt;

    const std::optional<FoundText> word = MatchAt(text_, words_[i], position);
    if (!word) return std::nullopt;
    match.last = word->last;
  }
  if (flags_.whole_words && !IsWholeWordMatch(text_, match)) return std::nullopt;
  if (has_trailing_space_ && !IsBlank(text_[match.last + 1])) return std::nullopt;
  // This comes after the whole-word test, which has to look at the border of the first word and
  // not at that of the space.
  if (has_leading_space_ && match.first > 0) --match.first;
  return match;
}

std::optional<FoundText> CJXQPDF_TextPageFind::FindPhrase(int start) const {
  if (words_.empty() || start < 0 || start >= text_.GetLength()) return std::nullopt;
  // Without this step an overlapping search could find one match for ever: " a" in "x a" gives {1,
  // 2}, the next start is 2, and "a" stands there again.
  if (has_leading_space_ && start > 0) ++start;  // the space is part of the match
  while (const std::optional<FoundText> first_word = MatchWord(words_[0], start)) {
    if (const auto match = CompletePhrase(*first_word)) return match;
    start = first_word->first + 1;
  }
  return std::nullopt;
}

int CJXQPDF_TextPageFind::NextStartAfter(const FoundText& match) const {
  return (flags_.consecutive ? match.first : match.last) + 1;
}

bool CJXQPDF_TextPageFind::Report(const FoundText& match) {
  match_ = match;
  next_start_ = NextStartAfter(match);
  // This limits where an earlier match may end. After {4, 6} that is 3, or 5 if matches may
  // overlap.
  previous_end_ = (flags_.consecutive ? match.last : match.first) - 1;
  result_rects_ = text_page_.GetRangeRects(GetMatchCharStart(), GetMatchCharCount());
  return true;
}

bool CJXQPDF_TextPageFind::SearchForward() {
  result_rects_.clear();
  const std::optional<FoundText> match = FindPhrase(next_start_);
  return match && Report(*match);
}

bool CJXQPDF_TextPageFind::SearchBackward() {
  result_rects_.clear();
  if (!all_matches_) {
    all_matches_.emplace();
    for (auto match = FindPhrase(0); match; match = FindPhrase(NextStartAfter(*match)))
      all_matches_->push_back(*match);
  }
  // Finds the first match that ends behind the limit, and reports the one before it. With ends 1,
  // 5 and 9 and a limit of 7, that is the match ending at 5. The binary search needs the ends to
  // ascend.
  const auto later = std::ranges::upper_bound(*all_matches_, previous_end_, {}, &FoundText::last);
  return later != all_matches_->begin() && Report(later[-1]);
}

int CJXQPDF_TextPageFind::GetMatchCharCount() const {
  // Before the first match, match_.last is -1, which has no character, so the count is 0.
  const int last = text_page_.TextPosToCharIndex(match_.last);
  return last == pdf::kNoIndex ? 0 : last - GetMatchCharStart() + 1;
}

std::unique_ptr<IJXQPDF_TextPageFind> CJXQPDF_TextPageFindCreate(const IJXQPDF_TextPage* text_page) {
  return text_page ? std::make_unique<CJXQPDF_TextPageFind>(*text_page) : nullptr;
}
