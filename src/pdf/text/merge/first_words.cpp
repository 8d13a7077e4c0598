#include "pdf/text/merge/first_words.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>
#include <utility>

#include "base/text/unicode_classes.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"

namespace {

// A bullet, "12.", "a)" or "(3)".
bool IsListLabel(std::u16string_view word) {
  constexpr size_t kLongest = 5;
  const auto is_letter = [](char16_t unit) { return base::MajorClassOf(unit) == base::MajorClass::Letter; };
  const auto is_digit = [](char16_t unit) { return unit >= u'0' && unit <= u'9'; };
  if (word.size() == 1) return !is_letter(word[0]) && !is_digit(word[0]);
  if (word.empty() || word.size() > kLongest || (word.back() != u'.' && word.back() != u')')) return false;
  word.remove_suffix(1);
  if (word[0] == u'(') word.remove_prefix(1);
  return (word.size() == 1 && is_letter(word[0])) || (!word.empty() && std::ranges::all_of(word, is_digit));
}

}  // namespace

pdf::FirstWord pdf::FindFirstWord(const TextBoxLine& line) {
  constexpr float kLeastGap = 0.15f, kBlank = 0.2f;  // of the font size
  FirstWord word;
  word.blank = kBlank * line.average_font_size;
  bool has_ended = false;
  for (const auto& attr : line.objects) {
    const std::span<const pdf::TextItem> items = attr->object->GetItems();
    for (int i = 0; i < std::ssize(items); ++i) {
      if (items[i].IsKerning()) continue;
      const CJXQ_FloatRect box = attr->object->GetCharBox(i, &attr->upright_matrix)->box;
      const CJXQ_WideString letter = attr->object->GetFont()->UnicodeFromCharCode(items[i].code);
      const bool is_first = word.text.empty();
      if (!letter.empty() && letter[0] == u' ') {
        if (!is_first && !std::exchange(has_ended, true)) word.blank = std::max(word.blank, box.Width());
        continue;
      }
      if (has_ended || (!is_first && box.left - word.box.right > kLeastGap * line.average_font_size)) {
        word.next = box.left;
        return word;
      }
      word.text += letter.empty() ? u'\uFFFD' : letter[0];
      if (is_first) {
        word.box = box;
      } else {
        word.box.Union(box);
      }
    }
  }
  return word;
}

bool pdf::HangsBelowLabel(const TextBoxLine& line, const TextBoxLine& next) {
  constexpr float kLeastIndent = 1;   // points
  constexpr float kSamePlace = 0.5f;  // in font sizes; labels may be wider than their room
  if (next.rect.left - line.rect.left < kLeastIndent) return false;
  const FirstWord word = FindFirstWord(line);
  return word.next && std::abs(*word.next - next.rect.left) < kSamePlace * line.average_font_size &&
         IsListLabel(word.text);
}
