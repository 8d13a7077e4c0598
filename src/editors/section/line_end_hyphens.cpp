#include "editors/section/line_end_hyphens.h"

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "base/wide_string.h"
#include "pdf/page/page.h"
#include "pdf/text/text_page.h"

namespace {

bool IsLetterOrMark(char16_t unit) {
  const base::MajorClass kind = base::MajorClassOf(unit);
  return kind == base::MajorClass::Letter || kind == base::MajorClass::Mark;
}

// What may touch a word without being part of it.
bool EndsWord(char16_t unit) {
  constexpr std::u16string_view kAround =
      u" \u00A0\"'()[]{}\u00AB\u00BB\u2018\u2019\u201C\u201D\u201E\u2013\u2014";
  return kAround.find(unit) != kAround.npos;
}

std::u16string LowerCase(std::u16string_view text) {
  CJXQ_WideString lower(text);
  lower.MakeLower();
  return std::u16string(std::u16string_view(lower));
}

std::u16string TextOf(const std::vector<CJXQPVT_Word>& words) {
  std::u16string text(words.size(), u'\0');
  std::ranges::transform(words, text.begin(), &CJXQPVT_Word::character);
  return text;
}

bool HasWord(std::u16string_view text, std::u16string_view word) {
  const auto goes_on = [&](size_t at) {
    return at < text.size() &&
           (IsLetterOrMark(text[at]) || text[at] == u'-' || text[at] == pdf::kHyphenMarkerText);
  };
  for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1))
    if (!goes_on(at - 1) && !goes_on(at + word.size())) return true;
  return false;
}

}  // namespace

bool editors::PartsWordAtLineEnd(std::u16string_view line, std::u16string_view next_line,
                                 base::FunctionRef<std::u16string()> page_text) {
  constexpr std::u16string_view kHyphens = u"-\u00AD\u2010";
  constexpr size_t kLeastPart = 2;
  if (line.empty() || next_line.empty() || kHyphens.find(line.back()) == kHyphens.npos) return false;
  if (GetCharClass(next_line[0]) != base::CharClass::LowerLetter) return false;

  const std::u16string_view before = line.substr(0, line.size() - 1);
  const auto word_begin = std::find_if(before.rbegin(), before.rend(), EndsWord).base();
  const std::u16string_view first(word_begin, before.end());
  std::u16string_view rest(next_line.begin(), std::ranges::find_if(next_line, EndsWord));
  while (!IsLetterOrMark(rest.back())) rest.remove_suffix(1);  // a full stop, or the number of a note
  // Addresses, formulas and words with more hyphens are not hyphenated.
  if (first.size() < kLeastPart || !std::ranges::all_of(first, IsLetterOrMark) ||
      !std::ranges::all_of(rest, IsLetterOrMark)) {
    return false;
  }
  if (line.back() == u'\u00AD') return true;

  const std::u16string text = LowerCase(page_text());
  const std::u16string head = LowerCase(first);
  if (head == rest || HasWord(text, head + u"-" + std::u16string(rest))) return false;
  // A word that the page has elsewhere is the first half of a compound: "bank-advised". German writes such
  // nouns as one word.
  constexpr size_t kLeastWord = 4;
  const bool may_be_compound = std::min(head.size(), rest.size()) >= kLeastWord && head[0] == first[0];
  return !may_be_compound || !HasWord(text, head) || HasWord(text, head + std::u16string(rest));
}

void editors::MarkLineEndHyphen(std::vector<CJXQPVT_Word>& line, const std::vector<CJXQPVT_Word>& next_line,
                                CJXQPDF_Page& page) {
  const auto read_page = [&] {
    CJXQPDF_TextPage text(&page, {.text_only = true});
    text.ExtractPage();
    return std::u16string(std::u16string_view(text.GetRangeText(0, pdf::kToTheEnd)));
  };
  if (PartsWordAtLineEnd(TextOf(line), TextOf(next_line), read_page))
    line.back().props.style_flags |= pdf::word_style::kLineEndHyphen;
}
