/*
 * Learns from the words of a text whether a hyphen at a line's end belongs to its word. The
 * constructor marks such hyphens, collects the words that stand whole, and only then looks up the
 * parted ones to find out whether the text breaks words at all. HaveHyphenBetween asks the same
 * set about two halves and falls back on that finding. WordsOfPages feeds it groups of five pages
 * and keeps the latest result.
 */
#include "pdf/text/hyphenated_words.h"

#include <algorithm>
#include <vector>

#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/page.h"
#include "pdf/text/text_page.h"

namespace pdf {

namespace {

constexpr std::u16string_view kBlanks = u" \r\n\u00A0";

bool IsLetterOrMark(char16_t unit) {
  const base::MajorClass kind = base::MajorClassOf(unit);
  return kind == base::MajorClass::Letter || kind == base::MajorClass::Mark;
}

bool IsSmallLetter(char16_t unit) { return GetCharClass(unit) == base::CharClass::LowerLetter; }

std::u16string InSmallLetters(std::u16string_view text) {
  std::u16string small(text);
  std::ranges::transform(small, small.begin(), base::ToLowerCase);
  return small;
}

// Counts the line ends within a sentence that part no word.
int CountWholeLineEnds(std::u16string_view text) {
  int count = 0;
  for (size_t end = text.find(u'\n'); end != text.npos; end = text.find(u'\n', end + 1)) {
    // A small letter must follow, so that line ends before headings and new sentences stay out,
    // and a hyphen in front does not count.
    const size_t last = text.find_last_not_of(kBlanks, end), next = text.find_first_not_of(kBlanks, end);
    if (last == text.npos || next == text.npos) continue;
    count += (IsLetterOrMark(text[last]) || text[last] == u',') && IsSmallLetter(text[next]);
  }
  return count;
}

// A hyphen at a line's end has a sign of its own, unless a blank stands behind it.
std::u16string MarkLineEndHyphens(std::u16string_view text) {
  std::u16string marked;
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t next = text[i] == u'-' ? text.find_first_not_of(kBlanks, i + 1) : text.npos;
    // "light-\r\nhouse" loses its blanks here, so that the later split at blanks keeps both halves
    // in one chunk. "pre- and" has no line feed behind its hyphen and stays as it is.
    const bool ends_line = next != text.npos && text.substr(i, next - i).find(u'\n') != text.npos;
    marked += ends_line ? kHyphenMarkerText : text[i];
    if (ends_line) i = next - 1;
  }
  return marked;
}

// "example.org/light-pollution": its parts are no words of the text.
bool IsAddress(std::u16string_view text) {
  const size_t dot = text.find(u'.');
  // "example.org" and "e.g." are left out; "end." and "3.5" are not, as no letter follows the dot.
  return text.find_first_of(u"/@_") != text.npos ||
         (dot != text.npos && dot + 1 < text.size() && IsLetterOrMark(text[dot + 1]));
}

std::u16string ReadText(CJXQPDF_Page& page) {
  CJXQPDF_TextPage text(&page, {.text_only = true});
  text.ExtractPage();
  // Keeps the last word of a page apart from the first of the text that is appended next.
  return std::u16string(std::u16string_view(text.GetRangeText(0, kToTheEnd))) + u"\r\n";
}

}  // namespace

HyphenatedWords::HyphenatedWords(std::u16string_view text) {
  const std::u16string marked = InSmallLetters(MarkLineEndHyphens(text));
  const auto is_of_word = [](char16_t unit) {
    return IsLetterOrMark(unit) || unit == u'-' || unit == kHyphenMarkerText;
  };
  std::vector<std::u16string> parted;
  for (size_t begin = 0, end = 0; begin < marked.size(); begin = end + 1) {
    end = std::min(marked.find_first_of(kBlanks, begin), marked.size());
    const std::u16string_view chunk = std::u16string_view(marked).substr(begin, end - begin);
    if (IsAddress(chunk)) continue;
    for (auto first = std::ranges::find_if(chunk, IsLetterOrMark); first != chunk.end();) {
      const auto last = std::find_if_not(first, chunk.end(), is_of_word);
      std::u16string word(first, last);
      word.find(kHyphenMarkerText) != word.npos ? parted.push_back(std::move(word))
                                                : AddWord(std::move(word));
      first = std::find_if(last, chunk.end(), IsLetterOrMark);
    }
  }

  // Where words are broken, this happens at one line's end in ten, and the text has some of them whole too.
  constexpr int kLineEndsForEach = 14;
  int count = 0;
  // Has to wait for the whole text, since the word that settles a case may come later.
  for (const std::u16string& word : parted) {
    const size_t marker = word.find(kHyphenMarkerText);
    const std::u16string first_half = word.substr(0, marker), second_half = word.substr(marker + 1);
    if (HasWordFrom(first_half + u"-" + second_half)) continue;
    // "lighthouse" elsewhere proves that "light" and "house" were broken. If second_half has
    // another marker, nothing in words_ matches and the word is only counted.
    breaks_words_ |= HasWordFrom(first_half + second_half);
    ++count;
  }
  // Three such words are enough for 3 * 14 = 42 whole line ends. An empty text passes too, as 0 >=
  // 0.
  breaks_words_ |= count * kLineEndsForEach >= CountWholeLineEnds(text);
}

void HyphenatedWords::AddWord(std::u16string word) {
  constexpr size_t kLongestWord = 100;
  if (word.size() > kLongestWord) return;
  while (word.ends_with(u'-')) word.pop_back();
  // "a-b-c" leaves "a-", "-b", "b-c", "b-", "-c" and "c". At the last hyphen find returns npos,
  // and substr stops at the word's end.
  for (size_t begin = 0, hyphen = word.find(u'-'); hyphen != word.npos; hyphen = word.find(u'-', begin)) {
    words_.insert(word.substr(begin, hyphen + 1 - begin));
    begin = hyphen + 1;
    words_.insert(word.substr(hyphen, word.find(u'-', begin) - hyphen));
    words_.insert(word.substr(begin));
  }
  words_.insert(std::move(word));
}

// Words may be inflected.
bool HyphenatedWords::HasWordFrom(const std::u16string& beginning) const {
  // Words with the same beginning are neighbours in the set, and this is the first of them, so one
  // lookup is enough.
  const auto word = words_.lower_bound(beginning);
  return word != words_.end() && word->starts_with(beginning);
}

bool HyphenatedWords::HaveHyphenBetween(std::u16string_view first_half,
                                        std::u16string_view second_half) const {
  const std::u16string first = InSmallLetters(first_half), second = InSmallLetters(second_half);
  // The order matters: where the text has both forms, the one with the hyphen wins.
  if (HasWordFrom(first + u"-" + second)) return true;
  if (HasWordFrom(first + second)) return false;
  if (!breaks_words_) return true;
  // Who writes "long-range" and "text-based" also writes "long-lasting" and "time-based". Short halves tell
  // nothing: there is "in-house", and "in-ternational".
  constexpr size_t kLongFirstHalf = 4, kLongSecondHalf = 5;
  // With "text-based" in the text, "time" and "based" get a hyphen through "-based", as 5 letters
  // are just enough.
  return second.size() >= kLongSecondHalf &&
         (words_.contains(u"-" + second) ||
          (first.size() >= kLongFirstHalf && words_.contains(first + u"-")));
}

// The reference holds until a later call replaces words_. Only the neighbours are loaded and
// parsed here; the page itself is read as it comes.
const HyphenatedWords& WordsOfPages::Around(CJXQPDF_Page& page) {
  constexpr int kPages = 5;  // one page knows two words of three, five know most
  CJXQPDF_Document* const document = page.GetDocument();
  const int index = document && page.GetDict() ? document->GetPageIndex(page.GetDict()->GetObjNum()) : -1;
  // Index 7 gives 7 - 2 = 5, so pages 5 to 9 share one reading.
  const int first_page = index - index % kPages;
  if (words_ && index >= 0 && first_page == first_page_) return *words_;
  first_page_ = first_page;
  std::u16string text = ReadText(page);
  // An index from 0 up also implies that document is not null.
  for (int other = first_page; index >= 0 && other < first_page + kPages; ++other) {
    CJXQPDF_Dictionary* const dictionary = other == index ? nullptr : document->GetPage(other);
    if (!dictionary) continue;
    CJXQPDF_Page neighbour;
    neighbour.Load(document, dictionary, /*create_render_cache=*/false);
    neighbour.ParseContent({.text_only = true});
    text += ReadText(neighbour);
  }
  return words_.emplace(text);
}

}  // namespace pdf
