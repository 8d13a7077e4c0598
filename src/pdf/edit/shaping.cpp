// Arabic letters join their neighbours and Thai marks stand over their letters: which glyph shows such a
// word, and where, depends on the words beside it.

#include "pdf/edit/shaping.h"

#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "pdf/edit/edit.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/writing/joined_letters.h"
#include "pdf/writing/text_shaper.h"
#include "services/engine_context.h"

namespace {

using Place = CJXQPVT_WordPlace;

enum class ShapedScript : uint8_t { None, Thai, Arabic };

constexpr char16_t kSaraAm = 0x0E33;

// SARA AM is two glyphs for one word, and fonts draw it well as one.
ShapedScript ScriptOf(char16_t unit) {
  if (IsThaiBlockChar(unit) && unit != kSaraAm) return ShapedScript::Thai;
  return IsArabicBlockChar(unit) && !IsArabicIndicDigit(unit) ? ShapedScript::Arabic : ShapedScript::None;
}

bool IsThaiMarkAbove(char16_t unit) { return IsThaiCombiningChar(unit) && !IsThaiBelowVowel(unit); }

// Where a Thai mark stands above its letter.
struct MarkPlace {
  bool is_raised = false;   // above a vowel that stands there, too
  bool is_at_left = false;  // of a stroke of the letter
};

MarkPlace PlaceOfThaiMark(std::u16string_view text, size_t mark) {
  constexpr std::u16string_view kTallLetters = u"\u0E1B\u0E1D\u0E1F\u0E2C";
  size_t letter = mark;
  while (letter > 0 && IsThaiCombiningChar(text[letter])) --letter;
  return {.is_raised = mark > 0 && IsThaiMarkAbove(text[mark - 1]),
          .is_at_left = kTallLetters.find(text[letter]) != kTallLetters.npos};
}

// Embedded Thai fonts have most marks several times under one name, for the places where they stand.
uint32_t CodeOfThaiMark(const CJXQPDF_Font& font, char16_t mark, const MarkPlace& place, uint32_t present) {
  constexpr int kSameHeight = 60;  // in 1/1000 em
  const CJXQPDF_ToUnicodeMap* const texts = font.GetToUnicodeMap();
  if (!texts || !font.IsEmbedded()) return present;
  uint32_t found = pdf::kNoCharCode;
  pdf::GlyphBox best;
  for (const uint32_t code : texts->GetCodes()) {
    if (font.UnicodeFromCharCode(code) != std::u16string_view(&mark, 1)) continue;
    const pdf::GlyphBox box = font.GetCharBox(code);
    if (box.top <= box.bottom) continue;  // a subset may lack it
    const int higher = box.bottom - best.bottom, farther_left = best.left - box.left;
    const bool is_better = std::abs(higher) > kSameHeight ? (higher > 0) == place.is_raised
                           : farther_left != 0            ? (farther_left > 0) == place.is_at_left
                                                          : code == present;
    if (found != pdf::kNoCharCode && !is_better) continue;
    found = code;
    best = box;
  }
  return found;
}

// Returns the present code of a letter, which may be another form of it, unless it belongs to another font.
uint32_t PresentCodeOf(const CJXQPDF_Font& font, const std::optional<CJXQPVT_Word>& word, char16_t unit) {
  const uint32_t code = word ? word->props.char_code : pdf::kNoCharCode;
  const bool is_own =
      code != pdf::kNoCharCode && font.UnicodeFromCharCode(code) == std::u16string_view(&unit, 1);
  return is_own ? code : pdf::kNoCharCode;
}

void PlaceThaiMarks(CJXQPDF_VariableText& text, const CJXQPVT_WordRange& run, const CJXQPDF_Font& font) {
  const std::u16string letters = text.GetText(run);
  auto it = text.GetIterator();
  it.SetAt(run.begin);
  for (size_t i = 0; i < letters.size() && it.NextWord();) {
    const std::optional<CJXQPVT_Word> word = it.GetAt().word >= 0 ? it.GetWord() : std::nullopt;
    if (!word) continue;
    const size_t mark = i++;
    if (!IsThaiMarkAbove(letters[mark])) continue;
    // Its circle may be a part of its glyph or not: some files call the plain vowel SARA AM, too.
    const bool is_before_sara_am =
        i == letters.size() && text.GetCharacter(text.GetNextWordPlace(it.GetAt())) == kSaraAm;
    const bool is_of_page =
        word->props.on_page.glyph != 0 && PresentCodeOf(font, word, letters[mark]) != pdf::kNoCharCode;
    if (is_before_sara_am && is_of_page) continue;
    MarkPlace place = PlaceOfThaiMark(letters, mark);
    if (is_before_sara_am && font.GetCharBox(font.CharCodeFromUnicode(kSaraAm)).left < 0)
      place.is_raised = true;
    const uint32_t code = CodeOfThaiMark(font, letters[mark], place, word->props.char_code);
    if (code != word->props.char_code)
      it.SetGlyph(word->font_index, code, word->continues_cluster, {}, /*shaped=*/false);
  }
}

}  // namespace

bool CJXQ_Edit::Shape(Range range) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  const CJXQ_EngineContext* const context = GetThreadEngineContext();
  const bool is_off = context && context->HasFeature(pdf::kEditWithoutShaping);
  if (!fonts || is_off || text_.GetPasswordChar()) return false;
  text_.UpdateWordPlace(range.begin);
  text_.UpdateWordPlace(range.end);

  // An Arabic letter changes with all that it is joined to, a Thai one with its marks.
  for (bool is_joined = true; is_joined;) {
    const char16_t unit = text_.GetCharacter(range.begin);
    const ShapedScript script = ScriptOf(unit);
    if (script == ShapedScript::None) break;
    is_joined = script == ShapedScript::Arabic || IsThaiCombiningChar(unit);
    range.begin = text_.GetPrevWordPlace(range.begin);
  }
  while (true) {
    const Place next = text_.AdjustLineHeader(text_.GetNextWordPlace(range.end), /*prefer_previous=*/false);
    if (next == range.end || next.section != range.end.section) break;
    const char16_t unit = text_.GetCharacter(next);
    if (ScriptOf(unit) != ShapedScript::Arabic && !IsThaiCombiningChar(unit)) break;
    range.end = next;
  }

  // Runs of one script, font and size.
  struct Run {
    ShapedScript script = ShapedScript::None;
    int font_index = -1;
    float font_size = 0;
    bool operator==(const Run&) const = default;
  };
  struct PlacedRun {
    Run run;
    Range range;
  };
  std::vector<PlacedRun> runs;
  auto it = text_.GetIterator();
  it.SetAt(range.begin);
  Place before = range.begin;
  while (it.NextWord() && it.GetAt() <= range.end) {
    const bool is_line_head = it.GetAt().word < 0;  // letters join across the ends of lines
    if (is_line_head && it.GetAt().section == before.section) continue;
    const Place begin = std::exchange(before, it.GetAt());
    Run run{.script = ScriptOf(text_.GetCharacter(it.GetAt()))};
    if (run.script == ShapedScript::None) continue;
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    run.font_index = word->font_index;
    run.font_size = word->font_size;
    if (!runs.empty() && runs.back().run == run && runs.back().range.end == begin) {
      runs.back().range.end = it.GetAt();
    } else {
      runs.push_back({run, {begin, it.GetAt()}});
    }
  }
  for (const PlacedRun& placed : runs) {
    const bool is_arabic = placed.run.script == ShapedScript::Arabic;
    ShapeRun(placed.range, placed.run.font_index, is_arabic);
    const pdf::FontPtr font = fonts->GetFontByIndex(placed.run.font_index);
    if (!is_arabic && IsRichText() && font && !font->UsesGlyphIdCodes())
      PlaceThaiMarks(text_, placed.range, *font);
  }
  return !runs.empty();
}

CJXQ_FontShaper& CJXQ_Edit::ShaperFor(const pdf::FontPtr& font) {
  if (shaped_font_ != font) {
    shaped_font_ = font;
    shaper_ = std::make_unique<CJXQ_FontShaper>(font->GetFace());
  }
  return *shaper_;
}

// ---- Fonts that join ----

// Returns where the Arabic letters before a place begin.
CJXQPVT_WordPlace CJXQ_Edit::FindWordToJoin(Place place) const {
  if (!IsRichText() || !GetFontMap()) return place;
  while (ScriptOf(text_.GetCharacter(place)) == ShapedScript::Arabic) {
    const Place before = text_.GetPrevWordPlace(place);
    if (before == place || before.section != place.section) break;
    place = before;
  }
  text_.UpdateWordPlace(place);  // the head of a line means another place once the text is typeset anew
  return place;
}

// Returns where the Arabic letters behind a place end.
CJXQPVT_WordPlace CJXQ_Edit::FindEndToJoin(Place place) const {
  if (!IsRichText() || !GetFontMap()) return place;
  while (true) {
    const Place next = text_.AdjustLineHeader(text_.GetNextWordPlace(place), /*prefer_previous=*/false);
    if (next == place || next.section != place.section) return place;
    if (ScriptOf(text_.GetCharacter(next)) != ShapedScript::Arabic) return place;
    place = next;
  }
}

// Embedded fonts have often lost the tables that tell how letters join.
bool CJXQ_Edit::JoinsLetters(int font_index, std::u16string_view word) {
  constexpr std::u16string_view kJoinNothingBehind =
      u"\u0621\u0622\u0623\u0624\u0625\u0627\u0629\u062F\u0630\u0631\u0632\u0648\u0688\u0691\u0698"
      u"\u06D2";
  const pdf::FontPtr font = GetFontMap()->GetFontByIndex(font_index);
  if (!font || !font->UsesGlyphIdCodes()) return false;
  const CJXQ_FontShaper& shaper = ShaperFor(font);
  bool has_joint = false, is_joined = false;
  for (const CJXQ_ShapedCluster& cluster : shaper.ShapeText(word)) {
    if (cluster.glyph == 0) return false;
    const std::vector<CJXQ_ShapedCluster> alone = shaper.ShapeText(cluster.characters);
    is_joined =
        is_joined || cluster.characters.size() > 1 || alone.empty() || alone[0].glyph != cluster.glyph;
  }
  for (size_t i = 0; i + 1 < word.size(); ++i)
    has_joint = has_joint || kJoinNothingBehind.find(word[i]) == kJoinNothingBehind.npos;
  return is_joined || !has_joint;
}

struct CJXQ_Edit::ArabicWord {
  std::vector<Place> places;
  std::u16string text;
  std::vector<uint32_t> codes;
  int font_index = -1;       // that was asked for
  int shown_by = -1;         // the font that stands in for it, or itself
  float font_size = 0;       // of its largest letter
  bool has_one_font = true;  // that was asked for
  bool has_one_look = true;
  bool is_new = false;  // a letter of it at least

  void Append(const Place& place, const CJXQPVT_Word& letter) {
    const int requested = letter.props.requested_font_index;
    const int font = requested >= 0 ? requested : letter.font_index;
    if (places.empty()) font_index = font, shown_by = letter.font_index;
    places.push_back(place);
    text += letter.character;
    codes.push_back(letter.font_index == font ? letter.props.char_code : pdf::kNoCharCode);
    font_size = std::max(font_size, letter.font_size);
    has_one_font = has_one_font && font == font_index;
    has_one_look = has_one_look && letter.font_index == shown_by;
    is_new = is_new || letter.props.on_page.glyph == 0;
  }
};

// Returns false if the font is not embedded in the page, or lacks a letter that is joined so.
bool CJXQ_Edit::TakeEmbeddedGlyphs(const ArabicWord& word) {
  const pdf::FontPtr font = GetFontMap()->GetFontByIndex(word.font_index);
  if (!word.has_one_font || !font || font->UsesGlyphIdCodes()) return false;
  std::unique_ptr<pdf::JoinedLetters>& letters = joined_letters_[font];
  if (!letters) letters = std::make_unique<pdf::JoinedLetters>(*font);
  auto it = text_.GetIterator();
  size_t position = 0;
  for (const pdf::JoinedGlyph& glyph : letters->ShapeWord(word.text, word.codes)) {
    for (int i = 0; i < glyph.letters; ++i, ++position) {
      it.SetAt(word.places[position]);
      std::optional<CJXQPVT_Word> letter = it.GetWord();
      const bool draws_none = i > 0;  // the first one's glyph draws it too
      if (!letter || (word.codes[position] == glyph.code &&
                      letter->props.HasStyle(pdf::word_style::kNoOwnGlyph) == draws_none))
        continue;
      letter->font_index = letter->props.font_index = word.font_index;
      letter->props.requested_font_index = -1;
      letter->props.char_code = glyph.code;
      letter->props.on_page.glyph = 0;
      letter->props.style_flags &= ~pdf::word_style::kNoOwnGlyph;
      if (draws_none) letter->props.style_flags |= pdf::word_style::kNoOwnGlyph;
      letter->continues_cluster = draws_none;
      letter->glyph_offset_x = letter->glyph_offset_y = 0;
      letter->shaped = false;
      it.SetWordFull(*letter);
    }
  }
  return position > 0;
}

// Returns -1 if there is none.
int CJXQ_Edit::FindJoiningFont(const ArabicWord& word) {
  IJXQ_Edit_FontMap& fonts = *GetFontMap();
  const int alike = fonts.GetLookalikeFontIndex(word.text[0], word.font_index);
  if (alike >= 0 && JoinsLetters(alike, word.text)) return alike;
  const int usual = fonts.GetScriptFontIndex({}, pdf::FontCharset::kArabic);
  return usual >= 0 && JoinsLetters(usual, word.text) ? usual : -1;
}

void CJXQ_Edit::TakeJoiningFont(const Range& range) {
  const CJXQ_EngineContext* const context = GetThreadEngineContext();
  const bool is_off = context && context->HasFeature(pdf::kEditWithoutShaping);
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  if (!fonts || !IsRichText() || is_off || text_.GetPasswordChar()) return;

  std::vector<ArabicWord> words;
  bool goes_on = false;
  auto it = text_.GetIterator();
  it.SetAt(range.begin);
  while (it.NextWord() && it.GetAt() <= range.end) {
    const std::optional<CJXQPVT_Word> letter = it.GetWord();
    if (!letter) continue;
    if (ScriptOf(letter->character) != ShapedScript::Arabic) {
      goes_on = false;
      continue;
    }
    if (!std::exchange(goes_on, true)) words.emplace_back();
    words.back().Append(it.GetAt(), *letter);
  }
  for (const ArabicWord& word : words) {
    if (TakeEmbeddedGlyphs(word) || !word.is_new) continue;
    if (word.has_one_look && JoinsLetters(word.shown_by, word.text)) continue;
    const int font = FindJoiningFont(word);
    if (font < 0) continue;
    for (const Place& place : word.places) {
      it.SetAt(place);
      std::optional<CJXQPVT_Word> letter = it.GetWord();
      if (!letter) continue;
      letter->font_index = letter->props.font_index = font;
      if (word.has_one_font) letter->props.requested_font_index = word.font_index;
      letter->font_size = letter->props.font_size = word.font_size;
      letter->props.char_code = fonts->GetCharCodeInFont(font, letter->character);
      letter->props.on_page.glyph = 0;
      it.SetWord(*letter);
    }
  }
}

// ---- Shaping ----

void CJXQ_Edit::ShapeRun(const Range& run, int font_index, bool is_arabic) {
  const pdf::FontPtr font = GetFontMap()->GetFontByIndex(font_index);
  if (!font) return;
  // Only fonts that are written by glyph numbers can show glyphs that no character names. Plain text has no
  // place for them; it is joined when it is drawn.
  const bool takes_glyphs = IsRichText() && font->UsesGlyphIdCodes();
  if (is_arabic && !takes_glyphs) return;
  const CJXQ_FontShaper& shaper = ShaperFor(font);
  const std::u16string text = text_.GetText(run);
  const std::vector<CJXQ_ShapedCluster> clusters =
      is_arabic ? shaper.ShapeText(text) : shaper.ShapeThaiLetters(text);
  const bool has_glyphs =
      std::ranges::any_of(clusters, [](const auto& cluster) { return cluster.glyph != 0; });
  if (!has_glyphs) return;

  auto it = text_.GetIterator();
  it.SetAt(run.begin);
  const auto next_word = [&] {  // beyond line heads
    while (it.NextWord() && it.GetAt() <= run.end) {
      if (it.GetAt().word >= 0) return true;
    }
    return false;
  };
  size_t position = 0;
  for (const CJXQ_ShapedCluster& cluster : clusters) {
    const CJXQ_PointF offset{static_cast<float>(cluster.x_offset), static_cast<float>(cluster.y_offset)};
    if (!is_arabic) {
      if (!next_word()) return;
      const char16_t unit = text[position++];
      const uint32_t code =
          takes_glyphs ? static_cast<uint32_t>(cluster.glyph) : PresentCodeOf(*font, it.GetWord(), unit);
      it.SetGlyph(font_index, code, cluster.continues_cluster, takes_glyphs ? offset : CJXQ_PointF{},
                  takes_glyphs);
      if (takes_glyphs) font->SetToUnicodeText(code, {&unit, 1});
      continue;
    }
    for (size_t i = 0; i < cluster.characters.size(); ++i) {
      if (!next_word()) return;
      if (i == 0) {
        it.SetGlyph(font_index, cluster.glyph, /*continues_cluster=*/false, offset, /*shaped=*/true);
      } else {  // the first one's glyph draws it too
        const std::optional<CJXQPVT_Word> word = it.GetWord();
        it.SetStyleFlags(word->props.style_flags | pdf::word_style::kNoOwnGlyph, /*shaped=*/true);
      }
    }
    if (!cluster.characters.empty()) font->SetToUnicodeText(cluster.glyph, cluster.characters);
  }
}
