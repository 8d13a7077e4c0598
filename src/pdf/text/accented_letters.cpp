/*
 * Finds accents and vowel signs that were painted as glyphs of their own and gives them to the
 * letter they stand on, judged by where the ink lies. Two passes walk the texts of a page in the
 * order given and share one result, objects_: the item of a letter gets the joined text, the item
 * of its mark an empty string. Accents go into one precomposed letter, while vowel signs are
 * inserted behind theirs. Items that are not in objects_ keep the text of their glyph.
 */
#include "pdf/text/accented_letters.h"

#include <unicode/unorm2.h>

#include <algorithm>
#include <utility>

#include "base/text/unicode_classes.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"
#include "pdf/text/glyph_table.h"

namespace pdf {

namespace {

// Returns 0 for what is no accent.
char16_t CombiningFormOf(char16_t accent) {
  constexpr std::pair<char16_t, char16_t> kAccents[] = {
      {u'`', 0x300}, {u'´', 0x301}, {u'^', 0x302}, {u'ˆ', 0x302}, {u'~', 0x303}, {u'˜', 0x303},
      {u'¯', 0x304}, {u'ˉ', 0x304}, {u'˘', 0x306}, {u'˙', 0x307}, {u'¨', 0x308}, {u'˚', 0x30A},
      {u'°', 0x30A}, {u'˝', 0x30B}, {u'ˇ', 0x30C}, {u'¸', 0x327}, {u'˛', 0x328}};
  const auto* const found = std::ranges::find(kAccents, accent, &std::pair<char16_t, char16_t>::first);
  return found == std::end(kAccents) ? u'\0' : found->second;
}

// A glyph as the accent pass remembers it. A unit of 0 stands for no glyph at all and for one
// whose text is not exactly one UTF-16 unit; neither can be joined. `text` points into the
// caller's span.
struct Character {
  char16_t unit = 0;
  const PlacedText* text = nullptr;
  int item = 0;
  GlyphBox glyph;
};

// In text space.
CJXQ_FloatRect InkOf(const Character& character) {
  const float size = character.text->object->GetFontSize();
  const GlyphBox& glyph = character.glyph;
  CJXQ_FloatRect box{ScaleToFontSize(glyph.left, size), ScaleToFontSize(glyph.right, size),
                     ScaleToFontSize(glyph.bottom, size), ScaleToFontSize(glyph.top, size)};
  // Only x moves, as an item's position runs along the baseline.
  box.Translate(character.text->object->GetItems()[character.item].position, 0);
  // StandsOnLetter compares with left and right as ordered edges, which a negative font size can
  // swap.
  return box.Normalized();
}

// In the text space of another text.
CJXQ_PointF MiddleSeenFrom(const PlacedText& text, const Character& mark) {
  const CJXQ_FloatRect ink = InkOf(mark);
  const CJXQ_PointF middle{(ink.left + ink.right) / 2, (ink.bottom + ink.top) / 2};
  // Within one object both share a text space, so the way over the page is needed only between
  // objects.
  if (mark.text->object == text.object) return middle;
  return text.ToPage().InverseOrIdentity().Transform(mark.text->ToPage().Transform(middle));
}

// Tests the middle of the accent's ink against the letter's box plus margins. At font size 10, a
// letter box from 0 to 5 both ways accepts x from -0.8 to 5.8 and y from -4 to 11, which leaves
// room for accents above and for cedillas below.
bool StandsOnLetter(const Character& accent, const Character& letter) {
  constexpr float kBeside = 0.08f, kAbove = 0.6f, kBelow = 0.4f;  // in font sizes
  const float size = std::abs(letter.text->object->GetFontSize());
  const CJXQ_FloatRect box = InkOf(letter);
  const CJXQ_PointF middle = MiddleSeenFrom(*letter.text, accent);
  return box.left - kBeside * size <= middle.x && middle.x <= box.right + kBeside * size &&
         box.bottom - kBelow * size <= middle.y && middle.y <= box.top + kAbove * size;
}

// Some fonts call their blank a vowel sign: that has no ink.
bool IsLoneVowelSign(const PlacedText& text, GlyphTables& glyphs) {
  constexpr int kMostItems = 5;
  // Kerning items count towards the limit too. An empty object has to be refused here, since
  // all_of holds for no items.
  if (text.object->CountItems() > kMostItems || text.object->CountItems() == 0) return false;
  GlyphTable& table = glyphs.Of(*text.object->GetFont());
  return std::ranges::all_of(text.object->GetItems(), [&](const TextItem& item) {
    if (item.IsKerning()) return true;
    const GlyphFacts& glyph = table[item.code];
    // Every unit must be a mark, so one glyph that carries a letter disqualifies the whole text.
    return glyph.has_unicode && glyph.box.left != glyph.box.right &&
           std::ranges::all_of(glyph.text, [](char16_t unit) {
             return GetCharClass(unit) == base::CharClass::NonSpacingMark &&
                    (base::InRange(unit, 0x591, 0x6FF) || base::InRange(unit, 0x8D3, 0x8FF));
           });
  });
}

// The right-to-left letter that a sign stands on.
struct NearestLetter {
  // Can be called for several texts in turn: a later call replaces the letter only if its own is
  // nearer. `object` stays null while nothing was near enough.
  void LookIn(const PlacedText& text, const PlacedText& sign, GlyphTables& glyphs) {
    constexpr float kGreatestHeight = 1.5f;  // above or below the baseline, in font sizes
    const float size = text.object->GetFontSize();
    if (size <= 0 || text.object->GetFont()->IsVerticalCIDFont()) return;
    // The first glyph stands for the whole text, so all its signs go to the same letter.
    const GlyphBox& ink = glyphs.Of(*sign.object->GetFont())[sign.object->GetItems()[0].code].box;
    const CJXQ_PointF middle = MiddleSeenFrom(text, {.text = &sign, .item = 0, .glyph = ink});
    if (std::abs(middle.y) > kGreatestHeight * size) return;
    GlyphTable& table = glyphs.Of(*text.object->GetFont());
    const std::span<const TextItem> items = text.object->GetItems();
    for (int i = 0; i < std::ssize(items); ++i) {
      if (items[i].IsKerning() || !table[items[i].code].is_right_to_left) continue;
      const float start = items[i].position;
      const float end = start + ScaleToFontSize(table[items[i].code].advance, size);
      // How far the sign's middle lies outside the letter's advance, 0 inside it. At size 10, a
      // letter from 20 to 26 and a middle at 28 give max(-8, 2, 0) / 10 = 0.2, which is below the
      // limit of 0.3.
      const float apart = std::max({start - middle.x, middle.x - end, 0.0f}) / size;
      // Of two letters equally near, the one found first stays.
      if (apart >= distance) continue;
      distance = apart;
      object = text.object;
      item = i;
    }
  }

  const CJXQPDF_TextObject* object = nullptr;
  int item = 0;
  // The starting value is also the limit: a letter this far away or farther is not taken.
  float distance = 0.3f;  // in font sizes
};

}  // namespace

char16_t JoinAccent(char16_t letter, char16_t accent) {
  const char16_t mark = CombiningFormOf(accent);
  // Unicode composes accents with the dotted letters only, so a dotless "ı" with "´" has to be
  // looked up as "i" to give "í".
  if (letter == u'ı') letter = u'i';
  if (letter == u'ȷ') letter = u'j';
  UErrorCode status = U_ZERO_ERROR;
  const UNormalizer2* const composer = unorm2_getNFCInstance(&status);
  const UChar32 joined = U_SUCCESS(status) && mark != 0 ? unorm2_composePair(composer, letter, mark) : -1;
  // The composer answers with a negative number where there is no such pair. What does not fit one
  // UTF-16 unit is refused as well.
  return joined > 0 && joined <= 0xFFFF ? static_cast<char16_t>(joined) : u'\0';
}

AccentedLetters::AccentedLetters(std::span<const PlacedText> texts, GlyphTables& glyphs) {
  // The accents go first: they assign the letter's entry and would overwrite signs already put
  // there, while the vowel signs add to an entry they find.
  JoinAccents(texts, glyphs);
  JoinVowelSigns(texts, glyphs);
}

void AccentedLetters::JoinAccents(std::span<const PlacedText> texts, GlyphTables& glyphs) {
  Character before, accent;  // the last character, and an accent that has no letter yet
  // Joins the waiting accent with the given letter if Unicode has the pair and the ink fits.
  // Nothing changes on failure, so the caller can try another letter; on success the accent is
  // used up.
  const auto join = [&](const Character& letter) {
    if (accent.unit == 0 || letter.unit == 0) return false;
    const char16_t joined = JoinAccent(letter.unit, accent.unit);
    if (joined == 0 || !StandsOnLetter(accent, letter)) return false;
    objects_[letter.text->object][letter.item] = joined;
    objects_[accent.text->object][accent.item].clear();
    accent = {};
    return true;
  };
  for (const PlacedText& text : texts) {
    const CJXQPDF_Font& font = *text.object->GetFont();
    if (font.IsVerticalCIDFont()) continue;
    GlyphTable& table = glyphs.Of(font);
    const std::span<const TextItem> items = text.object->GetItems();
    for (int i = 0; i < std::ssize(items); ++i) {
      // Kerning between accent and letter does not part them. Nor does the end of an object, as
      // both variables outlive the loop over the texts.
      if (items[i].IsKerning()) continue;
      const GlyphFacts& glyph = table[items[i].code];
      const char16_t unit = glyph.has_unicode && glyph.text.size() == 1 ? glyph.text[0] : u'\0';
      const Character character{unit, &text, i, glyph.box};
      // Most programs paint the accent first.
      if (accent.unit != 0 && !join(character)) join(before);
      // An accent waits for just one character: by now it was tried with the one behind it and the
      // one before it, and is given up.
      accent = CombiningFormOf(unit) != 0 ? character : Character{};
      if (accent.unit == 0) before = character;
    }
  }
  // An accent at the very end has no character behind it that would have set off the attempt.
  join(before);
}

void AccentedLetters::JoinVowelSigns(std::span<const PlacedText> texts, GlyphTables& glyphs) {
  for (size_t i = 0; i < texts.size(); ++i) {
    if (!IsLoneVowelSign(texts[i], glyphs)) continue;
    // Its letter is in the text before or behind it.
    NearestLetter nearest;
    // Other lone signs are passed over, so several signs in a row can reach the same letter. Only
    // the first other text in each direction is looked at.
    for (size_t before = i; before-- > 0;) {
      if (IsLoneVowelSign(texts[before], glyphs)) continue;
      nearest.LookIn(texts[before], texts[i], glyphs);
      break;
    }
    for (size_t behind = i + 1; behind < texts.size(); ++behind) {
      if (IsLoneVowelSign(texts[behind], glyphs)) continue;
      nearest.LookIn(texts[behind], texts[i], glyphs);
      break;
    }
    if (!nearest.object) continue;
    const std::span<const TextItem> letters = nearest.object->GetItems();
    const CJXQ_WideString& letter = glyphs.Of(*nearest.object->GetFont())[letters[nearest.item].code].text;
    // try_emplace keeps what the accent pass wrote, and else starts with the letter's own text.
    const auto [entry, is_new] =
        objects_[nearest.object].try_emplace(nearest.item, std::u16string(std::u16string_view(letter)));
    const std::span<const TextItem> signs = texts[i].object->GetItems();
    for (int sign = 0; sign < std::ssize(signs); ++sign) {
      if (signs[sign].IsKerning()) continue;
      // They are painted from left to right, and so the last of a letter first.
      entry->second.insert(letter.size(), glyphs.Of(*texts[i].object->GetFont())[signs[sign].code].text);
      // This may rehash objects_, but its inner maps stay where they are, and `entry` remains
      // valid.
      objects_[texts[i].object][sign].clear();
    }
  }
}

bool AccentedLetters::IsOnlyAccents(const CJXQPDF_TextObject& object) const {
  const OfObject* const accented = In(&object);
  // Entries exist only for joined items, so a smaller number means that some character was left
  // alone. A letter's entry is not empty and fails the test below.
  if (!accented || std::ssize(*accented) != object.CountChars()) return false;
  return std::ranges::all_of(*accented, [](const auto& entry) { return entry.second.empty(); });
}

}  // namespace pdf
