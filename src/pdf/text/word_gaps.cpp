#include "pdf/text/word_gaps.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

#include "base/text/presentation_forms.h"
#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"
#include "pdf/text/letter_spacing.h"

namespace pdf {

namespace {

// Distances between the characters of one object, in thousandths of its font size and in writing direction.
class Spacing {
 public:
  Spacing(const MeasuredText& text, GlyphTable& glyphs) : forwards_(text.is_vertical ? -1 : 1) {
    const CJXQPDF_TextObject& object = *text.object;
    const float size = object.GetFontSize();
    if (size != 0) char_spacing_ = forwards_ * object.text_state->char_spacing * kGlyphUnitsPerEm / size;

    // In letter-spaced text only what exceeds the narrowest gap counts.
    constexpr int kFewestItems = 3;
    if (char_spacing_ == 0) usual_ = NarrowestKernedGap(text, glyphs);
    if (char_spacing_ == 0 || object.CountItems() < kFewestItems) return;
    usual_ = char_spacing_;
    for (const TextItem& item : object.GetItems()) {
      if (!item.IsKerning()) continue;
      usual_ = object.CountItems() == kFewestItems
                   ? 0
                   : std::min(usual_, char_spacing_ - forwards_ * item.position);
    }
    usual_ = usual_ > kGreatestCharSpacing * kGlyphUnitsPerEm ? 0 : std::max(usual_, 0.0f);
  }

  float ExtraGap(float kerning) const { return char_spacing_ - forwards_ * kerning - usual_; }

 private:
  // Some programs space out the letters of a word by a kerning behind each.
  float NarrowestKernedGap(const MeasuredText& text, GlyphTable& glyphs) const {
    const std::span<const TextItem> items = text.object->GetItems();
    float narrowest = std::numeric_limits<float>::max();
    int letters = 0;
    bool has_blanks = false;
    for (size_t i = 0; i < items.size(); ++i) {
      if (items[i].IsKerning()) {
        narrowest = std::min(narrowest, -forwards_ * items[i].position);
      } else if (i > 0 && !items[i - 1].IsKerning()) {
        return 0;
      } else {
        const bool is_blank = glyphs[items[i].code].text == u" ";
        has_blanks |= is_blank;
        letters += !is_blank;
      }
    }
    const bool is_spaced_out = letters >= kFewestSpacedLetters && narrowest > 0 &&
                               narrowest <= GreatestLetterSpacing(has_blanks) * kGlyphUnitsPerEm;
    return is_spaced_out ? narrowest : 0;
  }

  float forwards_;
  float char_spacing_ = 0;
  float usual_ = 0;
};

// The glyphs of a Type 3 font may be many times as large as its size, and their kernings too.
float EmSizeOf(const CJXQPDF_Font& font) {
  const CJXQPDF_Type3Font* type3 = font.AsType3Font();
  return type3 ? std::abs(type3->GetEmSize()) : 1;
}

// `gap` lies before the glyph, in thousandths of the font size.
bool PartsWords(float gap, const CJXQPDF_Font& font, uint32_t code, GlyphTable& glyphs) {
  constexpr float kJumpBack = -2000;  // in 1/1000 em; further than any accent steps back
  return gap > 0 ? IsWordGap(gap, glyphs.SpaceWidth(), glyphs[code].advance)
                 : gap <= kJumpBack && gap <= kJumpBack * EmSizeOf(font);
}

// Returns whether a word may go on behind the letter without being joined to it. Letters may be written in
// their shapes.
bool MayGoOnUnjoined(char16_t letter) {
  constexpr std::u16string_view kNeverJoined = u"ءآأؤإادذرزوٱڈڑژەۇۆۈۋ", kAtWordEnds = u"ךםןףץ";
  const char16_t plain = DecomposeUnicodeChar(letter)[0];
  return GetUnicodeScript(plain) == base::Script::Arabic ? kNeverJoined.find(plain) != kNeverJoined.npos
                                                         : kAtWordEnds.find(plain) == kAtWordEnds.npos;
}

bool IsMark(const GlyphFacts& glyph) { return base::MajorClassOf(glyph.text[0]) == base::MajorClass::Mark; }

// Word processors put blanks into Hebrew and Arabic words, and draw the letters on as if there were none.
// Where such a blank keeps two letters from being joined, it is meant, as in Persian.
std::vector<int> FindBlanksWithoutRoom(const MeasuredText& text, GlyphTable& glyphs) {
  constexpr float kTouching = 0.02f;  // in font sizes
  const std::span<const TextItem> items = text.object->GetItems();
  const float size = text.object->GetFontSize();
  std::vector<int> found;
  int left = -1, blank = -1;
  const auto visit = [&](int index) {
    if (items[index].IsKerning() || IsMark(glyphs[items[index].code])) return;
    const GlyphFacts& glyph = glyphs[items[index].code];
    if (glyph.text == u" ") {
      if (blank >= 0) left = -1;
      blank = index;
      return;
    }
    if (left >= 0 && blank >= 0 && glyph.is_right_to_left && MayGoOnUnjoined(glyph.text[0])) {
      const GlyphFacts& next = glyphs[items[left].code];
      const float room = items[index].position - items[left].position - ScaleToFontSize(next.advance, size);
      if (next.is_right_to_left && room < kTouching * size) found.push_back(blank);
    }
    left = index;
    blank = -1;
  };
  if (text.visual_order.empty()) {
    for (int i = 0; i < std::ssize(items); ++i) visit(i);
  } else {
    std::ranges::for_each(text.visual_order, visit);
  }
  return found;
}

}  // namespace

std::vector<DrawnItem> FindWordGaps(const MeasuredText& text, GlyphTable& glyphs) {
  const CJXQPDF_Font& font = *text.object->GetFont();
  const std::span<const TextItem> items = text.object->GetItems();
  std::vector<DrawnItem> drawn;
  drawn.reserve(items.size());
  const auto add = [&](int index, float gap) {
    drawn.push_back({index, !drawn.empty() && PartsWords(gap, font, items[index].code, glyphs)});
  };

  // A blank beneath a ligature takes no room, and parts no word.
  const auto is_blank = [&](int index) { return glyphs[items[index].code].text == u" "; };
  // Thai "ำ" may be painted as its ring, which some fonts call a blank, and the rest. It begins no word.
  const auto is_ring = [&](int index) {
    constexpr char16_t kSaraAm = 0xE33;
    const auto next = std::ranges::find_if_not(items.subspan(index + 1), &TextItem::IsKerning);
    return is_blank(index) && next != items.end() && glyphs[next->code].text[0] == kSaraAm;
  };

  const std::vector<int> without_room =
      text.is_vertical ? std::vector<int>() : FindBlanksWithoutRoom(text, glyphs);
  const auto takes_no_room = [&](int index) {
    return std::ranges::find(without_room, index) != without_room.end();
  };

  const auto follows_ligature = [&] {
    if (drawn.empty()) return false;
    const CJXQ_WideString& last = glyphs[items[drawn.back().index].code].text;
    return last.size() > 1 || base::IsLatinLigature(last[0]);
  };

  if (text.visual_order.empty()) {
    const Spacing spacing(text, glyphs);
    float kerning = 0;
    for (int i = 0; i < std::ssize(items); ++i) {
      if (items[i].IsKerning()) {
        kerning += items[i].position;
      } else if (is_ring(i)) {
        kerning = 0;
      } else if (const auto advance = static_cast<float>(glyphs[items[i].code].advance);
                 IsJoinedAccent(text.accented, i) || takes_no_room(i) ||
                 (kerning > 0 && kerning >= advance && follows_ligature() && is_blank(i))) {
        kerning -= advance;
      } else {
        add(i, spacing.ExtraGap(std::exchange(kerning, 0)));
      }
    }
    return drawn;
  }

  // A sign above or below a letter takes no room, and its origin may lie anywhere.
  const auto is_mark = [&](int index) { return IsMark(glyphs[items[index].code]); };
  std::optional<float> reached;
  const auto end = text.visual_order.end();
  for (auto item = text.visual_order.begin(), letter = item; item != end; ++item) {
    if (takes_no_room(*item)) continue;
    letter = std::find_if_not(std::max(letter, item), end, is_mark);
    const float start =
        items[letter == end ? *item : *letter].position * kGlyphUnitsPerEm / text.object->GetFontSize();
    const int advance = letter == item ? glyphs[items[*item].code].advance : 0;
    add(*item, start - reached.value_or(start));
    reached = std::max(reached.value_or(start), start + static_cast<float>(advance));
  }
  return drawn;
}

}  // namespace pdf
