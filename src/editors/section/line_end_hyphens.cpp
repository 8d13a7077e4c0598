#include "editors/section/line_end_hyphens.h"

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "base/wide_string.h"
#include "editors/section/word_order.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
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

// Returns whether the word stands in the text; with `inflected`, a longer one may begin with it.
bool HasWord(std::u16string_view text, std::u16string_view word, bool inflected = false) {
  const auto goes_on = [&](size_t at) {
    return at < text.size() && (IsLetterOrMark(text[at]) || text[at] == pdf::kHyphenMarkerText);
  };
  for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1))
    if (!goes_on(at - 1) && (inflected || !goes_on(at + word.size()))) return true;
  return false;
}

// A hyphen at a line's end has a sign of its own, unless a blank stands behind it.
std::u16string MarkLineEndHyphens(std::u16string_view text) {
  std::u16string marked;
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t next = text[i] == u'-' ? text.find_first_not_of(u" \r\n", i + 1) : text.npos;
    const bool ends_line = next != text.npos && text.substr(i, next - i).find(u'\n') != text.npos;
    marked += ends_line ? pdf::kHyphenMarkerText : text[i];
    if (ends_line) i = next - 1;
  }
  return marked;
}

std::u16string ReadText(CJXQPDF_Page& page) {
  CJXQPDF_TextPage text(&page, {.text_only = true});
  text.ExtractPage();
  return MarkLineEndHyphens(LowerCase(std::u16string_view(text.GetRangeText(0, pdf::kToTheEnd))));
}

// Of the page and those beside it.
std::u16string ReadTextAround(CJXQPDF_Page& page) {
  constexpr int kPagesAround = 2;  // on each side; one page knows two words of three, five know most
  std::u16string text = ReadText(page);
  CJXQPDF_Document* const document = page.GetDocument();
  if (!document || !page.GetDict()) return text;
  const int index = document->GetPageIndex(page.GetDict()->GetObjNum());
  for (int other = index - kPagesAround; index >= 0 && other <= index + kPagesAround; ++other) {
    CJXQPDF_Dictionary* const dictionary = other == index ? nullptr : document->GetPage(other);
    if (!dictionary) continue;
    CJXQPDF_Page neighbour;
    neighbour.Load(document, dictionary, /*create_render_cache=*/false);
    neighbour.ParseContent({.text_only = true});
    text += u' ';
    text += ReadText(neighbour);
  }
  return text;
}

}  // namespace

bool editors::PartsWordAtLineEnd(std::u16string_view line, std::u16string_view next_line,
                                 base::FunctionRef<std::u16string_view()> text_around) {
  constexpr std::u16string_view kHyphens = u"-\u00AD\u2010";
  constexpr size_t kLeastPart = 2;
  if (line.empty() || next_line.empty() || kHyphens.find(line.back()) == kHyphens.npos) return false;
  const base::CharClass next_case = GetCharClass(next_line[0]);
  if (next_case != base::CharClass::LowerLetter && next_case != base::CharClass::UpperLetter) return false;

  const std::u16string_view before = line.substr(0, line.size() - 1);
  const auto word_begin = std::find_if(before.rbegin(), before.rend(), EndsWord).base();
  const std::u16string_view first(word_begin, before.end());
  std::u16string_view rest(next_line.begin(), std::ranges::find_if(next_line, EndsWord));
  while (!IsLetterOrMark(rest.back())) rest.remove_suffix(1);  // a full stop, or the number of a note
  // Addresses, formulas, names and words with more hyphens are not hyphenated.
  if (first.size() < kLeastPart || GetCharClass(first.back()) != next_case ||
      !std::ranges::all_of(first, IsLetterOrMark) || !std::ranges::all_of(rest, IsLetterOrMark)) {
    return false;
  }
  if (line.back() == u'\u00AD') return true;

  const std::u16string_view text = text_around();
  const std::u16string head = LowerCase(first), tail = LowerCase(rest);
  if (HasWord(text, head + u"-" + tail, /*inflected=*/true)) return false;
  if (HasWord(text, head + tail, /*inflected=*/true)) return true;
  // Halves of "well-known" are words too, which the text may have elsewhere; those of "docu-ment" are not.
  // Many words begin like a short one, as "in-ternational" does.
  constexpr size_t kLeastTelling = 4;
  return !HasWord(text, tail) && (head.size() < kLeastTelling || !HasWord(text, head));
}

void editors::RemoveBlankBehindHyphen(std::vector<CJXQPVT_Word>& line,
                                      const std::vector<CJXQPVT_Word>& next_line) {
  constexpr std::u16string_view kHyphens = u"-\u00AD\u2010\u2013\u2014";
  // What joins two words that share their second half.
  constexpr std::u16string_view kJoining[] = {u"and", u"or",  u"to", u"und",   u"oder", u"bis", u"et",
                                              u"ou",  u"och", u"og", u"eller", u"en",   u"of"};
  const std::u16string text = TextOf(line), next = TextOf(next_line);
  const size_t end = text.find_last_not_of(u' ') + 1;
  if (RunsToTheLeft(line) || end == text.size() || end < 2 || kHyphens.find(text[end - 1]) == kHyphens.npos ||
      text[end - 2] == u' ')
    return;
  const std::u16string_view first_word(next.begin(), std::ranges::find_if(next, EndsWord));
  if (std::ranges::find(kJoining, first_word) == std::end(kJoining)) line.resize(end);
}

void editors::LineEndHyphens::Mark(CJXQPDF_Page& page, std::vector<CJXQPVT_Word>& line,
                                   const std::vector<CJXQPVT_Word>& next_line) {
  const auto text_around = [&]() -> std::u16string_view {
    const uint32_t number = page.GetDict() ? page.GetDict()->GetObjNum() : 0;
    if (number == 0 || number != page_number_) text_ = ReadTextAround(page);
    page_number_ = number;
    return text_;
  };
  if (PartsWordAtLineEnd(TextOf(line), TextOf(next_line), text_around))
    line.back().props.style_flags |= pdf::word_style::kLineEndHyphen;
}
