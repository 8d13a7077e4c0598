/*
 * Splits lines into words and judges from these whether lines are list items, separate entries or
 * running sentences. WordsOf does the splitting from character boxes and blanks, and FindFirstWord
 * is the same walk stopped after one word. The tests for labels rely on the place where the second
 * word begins, while AreEntries weighs first words, word counts and capitals over a whole group of
 * lines.
 */
#include "pdf/text/merge/first_words.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>
#include <utility>

#include "base/text/list_label.h"
#include "base/text/unicode_classes.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"

namespace {

constexpr float kLeastIndent = 1;  // points

bool IsAddress(const pdf::LineWord& word) {
  return word.text.starts_with(u"www.") || word.text.find(u'@') != word.text.npos;
}

// The word must have text. Digits, signs and capitals count, other letters do not, except in an
// address.
bool IsLikeEntry(const pdf::LineWord& word) {
  const base::CharClass kind = GetCharClass(word.text[0]);
  return base::MajorOf(kind) != base::MajorClass::Letter || kind == base::CharClass::UpperLetter ||
         IsAddress(word);
}

// "Phone: 1234" and "Account of the club: 1234".
bool HasLabel(std::span<const pdf::LineWord> line) {
  constexpr size_t kMostWords = 6;
  // The last word is left out, so a colon at the very end of a line makes no label. In "Phone:
  // 1234" only "Phone:" is looked at. The line must not be empty, or the subtraction wraps around.
  const auto label = line.first(std::min(line.size() - 1, kMostWords));
  return std::ranges::any_of(label, [](const pdf::LineWord& word) { return word.text.ends_with(u':'); });
}

bool EndsSentence(std::span<const pdf::LineWord> line) {
  constexpr std::u16string_view kEnds = u".!?";
  return kEnds.find(line.back().text.back()) != kEnds.npos;
}

bool IsNumber(const pdf::LineWord& word) {
  return base::MajorClassOf(word.text[0]) == base::MajorClass::Number;
}

// Units such as "mW": text that goes on would have several of such words in a line.
bool IsShortWord(const TextBoxLine& line) {
  constexpr size_t kMostLetters = 4;
  // Two words are enough to tell that there is more than one.
  const std::vector<pdf::LineWord> words = pdf::WordsOf(line, 2);
  return words.size() == 1 && words[0].text.size() <= kMostLetters;
}

// Names and addresses have no punctuation. Text often goes on with an ending in Hiragana.
bool IsShortCjkEntry(const TextBoxLine& line) {
  constexpr size_t kMostLetters = 16;
  size_t letters = 0;
  for (const pdf::LineWord& word : pdf::WordsOf(line)) {
    letters += word.text.size();
    if (!std::ranges::all_of(word.text, [](char16_t unit) {
          return base::IsCjk(unit) || base::MajorClassOf(unit) == base::MajorClass::Number;
        }))
      return false;
  }
  const pdf::LineWord first = pdf::FindFirstWord(line);
  // The count is tested first, so a line without words never has its first letter read.
  return letters > 0 && letters <= kMostLetters && GetUnicodeScript(first.text[0]) != base::Script::Hiragana;
}

}  // namespace

std::vector<pdf::LineWord> pdf::WordsOf(const TextBoxLine& line, size_t most) {
  constexpr float kLeastGap = 0.15f, kBlank = 0.2f;  // of the font size
  constexpr char16_t kIdeographicSpace = 0x3000;
  std::vector<LineWord> words;
  // Starting as ended lets leading blanks pass without a word to belong to, and makes the first
  // character open one.
  bool has_ended = true;
  for (const auto& attr : line.objects) {
    const std::span<const pdf::TextItem> items = attr->object->GetItems();
    for (int i = 0; i < std::ssize(items); ++i) {
      if (items[i].IsKerning()) continue;
      const CJXQ_FloatRect box = attr->object->GetCharBox(i, &attr->upright_matrix)->box;
      const CJXQ_WideString letter = attr->object->GetFont()->UnicodeFromCharCode(items[i].code);
      if (!letter.empty() && (letter[0] == u' ' || letter[0] == kIdeographicSpace)) {
        // Only the first blank after a word can widen its blank; the rest of a run is skipped.
        if (!std::exchange(has_ended, true)) words.back().blank = std::max(words.back().blank, box.Width());
        continue;
      }
      // Some lines have no blank characters, so a gap parts words too: at size 10, one of more
      // than 1.5.
      if (has_ended || box.left - words.back().box.right > kLeastGap * line.average_font_size) {
        // The start of the next word is noted before the limit is tested. So even a search for one
        // word tells where the second begins, which HangsBelowLabel needs.
        if (!words.empty()) words.back().next = box.left;
        if (words.size() == most) return words;
        words.push_back({.box = box, .blank = kBlank * line.average_font_size});
        has_ended = false;
      }
      // Only the first unit of the mapped text is kept. A character without a mapping adds U+FFFD,
      // so no word in the result has empty text.
      words.back().text += letter.empty() ? u'\uFFFD' : letter[0];
      words.back().box.Union(box);
    }
  }
  return words;
}

pdf::LineWord pdf::FindFirstWord(const TextBoxLine& line) {
  std::vector<LineWord> words = WordsOf(line, 1);
  // A line without words gives a word with empty text and no next, which callers must test before
  // they read a letter.
  return words.empty() ? LineWord() : std::move(words[0]);
}

bool pdf::HangsBelowLabel(const TextBoxLine& line, const TextBoxLine& next) {
  constexpr float kSamePlace = 0.5f;  // in font sizes; labels may be wider than their room
  if (next.rect.left - line.rect.left < kLeastIndent) return false;
  const LineWord word = FindFirstWord(line);
  // A label alone on its line has no next word and so nothing to hang below. At size 12, the next
  // line must begin less than 6 from the second word.
  return word.next && std::abs(*word.next - next.rect.left) < kSamePlace * line.average_font_size &&
         (base::IsListLabel(word.text) || base::IsSectionNumber(word.text));
}

bool pdf::MayFollowList(const TextBoxLine& item, const TextBoxLine& next) {
  const LineWord label = FindFirstWord(item), word = FindFirstWord(next);
  // The next line must begin at the same left edge as the label, within a point, and not with a
  // small letter, which would continue a sentence.
  return label.next && base::IsListLabel(label.text) &&
         std::abs(next.rect.left - item.rect.left) < kLeastIndent && !word.text.empty() &&
         GetCharClass(word.text[0]) != base::CharClass::LowerLetter;
}

bool pdf::StartsLikeEntry(const TextBoxLine& line) {
  const LineWord word = FindFirstWord(line);
  return !word.text.empty() && IsLikeEntry(word);
}

bool pdf::AreSentences(std::span<const TextBoxLine> lines) {
  return lines.size() > 1 && std::ranges::all_of(lines, [](const TextBoxLine& line) {
           const std::vector<LineWord> words = WordsOf(line);
           return !words.empty() && IsLikeEntry(words[0]) && EndsSentence(words);
         });
}

bool pdf::AreEntries(std::span<const TextBoxLine> lines) {
  constexpr size_t kMostWords = 4;
  const auto starts_with_small_letter = [](const TextBoxLine& line) {
    const LineWord word = FindFirstWord(line);
    return !word.text.empty() && !IsLikeEntry(word);
  };
  const auto starts_with_list_label = [](const TextBoxLine& line) {
    return base::IsListLabel(FindFirstWord(line).text);
  };
  if (lines.size() < 2) return false;
  // Any one of these signs is enough if all lines share it, even where lines begin with small
  // letters.
  if (std::ranges::all_of(lines, starts_with_list_label) || std::ranges::all_of(lines, IsShortCjkEntry) ||
      std::ranges::all_of(lines, IsShortWord))
    return true;
  if (std::ranges::any_of(lines, starts_with_small_letter)) return false;
  std::vector<std::vector<LineWord>> entries;
  for (const TextBoxLine& line : lines) {
    // Lines without words are dropped here, so the tests below may read the first word of each
    // entry.
    if (std::vector<LineWord> words = WordsOf(line); !words.empty()) entries.push_back(std::move(words));
  }
  const auto all = [&](auto test) { return std::ranges::all_of(entries, test); };
  if (entries.size() < 2) return false;
  const auto addresses = std::ranges::count_if(entries, [](const auto& line) { return IsAddress(line[0]); });
  if (addresses > 1 || all([](const auto& line) { return line.size() <= kMostWords; }) || all(HasLabel) ||
      all([](const auto& line) { return IsNumber(line[0]); }) ||
      all([&](const auto& line) { return line[0].text == entries[0][0].text; }))
    return true;

  // Running text begins all its lines with capitals only by chance, and hardly ever if it has few of them.
  // Addresses tell nothing: they are long, and often begin a line.
  constexpr float kLeastChance = 0.02f, kSameEnd = 1;
  const auto ends_at_first = [&](const TextBoxLine& line) {
    return std::abs(line.rect.right - lines[0].rect.right) < kSameEnd;
  };
  // The last line may end anywhere. Of two lines only the first is tested, against itself, so a
  // pair never gets to the estimate below.
  if (std::ranges::all_of(lines.first(lines.size() - 1), ends_at_first)) return false;  // justified
  // Starting at 1 of 2 keeps the share of capitals above 0 and below 1, however few words there
  // are.
  float words = 2, capitals = 1;
  for (const std::vector<LineWord>& line : entries) {
    words += static_cast<float>(line.size() - 1);
    capitals += static_cast<float>(std::count_if(line.begin() + 1, line.end(), IsLikeEntry));
  }
  // The share is raised to the number of further lines that began like entries. Five lines of six
  // words with 4 capitals behind the first words give 5 / 27, and its fourth power is about 0.001:
  // entries. With 12 capitals it is 13 / 27 and about 0.05: running text.
  return std::pow(capitals / words, static_cast<float>(std::ssize(entries) - addresses - 1)) < kLeastChance;
}
