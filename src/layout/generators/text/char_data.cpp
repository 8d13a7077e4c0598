/*
 * Turns text into the boxes from which lines are built. BuildCharData passes each text element to
 * AddText, which looks for a rule that takes the text as a whole and otherwise makes one entry for
 * each visible character; formulas and recognised graphics go through AddOther. Boxes of text are
 * measured and stretched in the turned space of the frame, then turned back before they are
 * stored. Elements that gave at least one entry leave the caller's list, and the others stay in
 * it.
 */
#include "layout/generators/text/char_data.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/text/font_size.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/generators/text/text_checks.h"

namespace layout {
namespace {

// Flat signs such as commas, quotes and tone marks get a box that reaches from where they are towards the
// middle of the line, or they would seem to stand in a line of their own. All boxes here are turned by the
// frame.

struct TextFacts {
  // Held by reference, so the facts must not outlive the call of AddText that made them.
  const CJXQDFLR_TextElement& text;
  const ReadingFrame& frame;
  float font_size;

  CJXQDFLR_Rect Box(Measure measure = Measure::kGlyphs) const { return TurnedBoxOf(text, frame, measure); }
  CJXQDFLR_Rect CharBox(int index, Measure measure) const {
    return frame.Turn(frame.rotation() ? text.GetCharRotatedBBox(index, *frame.rotation(), measure)
                                       : text.GetCharBBox(index, measure));
  }
  bool IsHorizontal() const { return frame.LineAxis() == Axis::X; }
  // At font size 10 and ratio 2.5, a box is low if it is less than 4 high. A box without height is
  // low at any positive size.
  bool IsLow(const CJXQDFLR_Rect& box, float ratio) const { return font_size > ratio * box.Height(); }
  // Less than what is really missing, so the stretched box stays below the full font size: a
  // height of 2 at size 10 gives 8 / 1.6 = 5, and the box becomes 7 high.
  float MissingHeight(const CJXQDFLR_Rect& box) const { return (font_size - box.Height()) / 1.6f; }
};

// ---- Texts that are taken whole

constexpr float kFlat = 2.5f;  // the font size is so many times the height

CJXQDFLR_Rect PlainBox(const TextFacts& facts) { return facts.Box(); }
CJXQDFLR_Rect FontClippedBox(const TextFacts& facts) { return facts.Box(Measure::kFontClipped); }

// In horizontal lines a quote hangs at the top and its box is stretched down: 7 to 9 at font size
// 10 becomes 2 to 9. In vertical lines it is stretched the other way. A quote that is tall enough
// keeps its box.
CJXQDFLR_Rect QuoteBox(const TextFacts& facts) {
  CJXQDFLR_Rect box = facts.Box();
  if (facts.font_size < kFlat * box.Height()) return box;
  if (facts.IsHorizontal()) {
    box.bottom -= facts.MissingHeight(box);
  } else {
    box.top += facts.MissingHeight(box);
  }
  return box;
}

// Vowels below and tone marks above, written as texts of their own.
CJXQDFLR_Rect ThaiBox(const TextFacts& facts) {
  constexpr Editions kMistrustsTallBoxes = kFullOnly;
  CJXQDFLR_Rect box = facts.Box();
  // The full edition does not believe a glyph box of more than 16 at font size 10, and takes the
  // one clipped to the font.
  if (kMistrustsTallBoxes[facts.text.GetVersion()] && box.Height() > 1.6f * facts.font_size) {
    return FontClippedBox(facts);
  }
  if (!facts.IsHorizontal() || !facts.IsLow(box, kFlat)) return box;
  const float missing = facts.MissingHeight(box);
  // These two vowels hang below the letter, so the box grows up towards it; the tone marks further
  // down grow downwards. A text that mixes both kinds passes neither test and keeps its box.
  if (AllUnicodeUnitsPass(facts.text, [](char32_t c) { return c == 0xE38 || c == 0xE39; }))
    box.top += missing;
  if (AllUnicodeUnitsPass(facts.text, [](char32_t c) { return base::InRange(c, 0xE48, 0xE4B); })) {
    box.bottom -= missing;
  }
  return box;
}

CJXQDFLR_Rect MyanmarBox(const TextFacts& facts) {
  CJXQDFLR_Rect box = facts.Box();
  constexpr char32_t kAsat = 0x103A;
  // The sign sits above its letter, so its box grows down. The limit is half the font size here,
  // looser than the one for Thai.
  if (facts.IsHorizontal() && facts.IsLow(box, 2) &&
      AllUnicodeUnitsPass(facts.text, [](char32_t c) { return c == kAsat; })) {
    box.bottom -= facts.MissingHeight(box);
  }
  return box;
}

// The vowel signs u and ri, and what else hangs below a letter of the scripts from Devanagari to Malayalam.
// Their blocks are laid out alike.
bool IsIndicSignBelow(char32_t c) {
  // Offsets within a block of 0x80 characters: 0x941 and 0xAC1 both give 0x41. The character class
  // is tested too, because some scripts have a spacing sign at the same place, such as Telugu at
  // 0xC41, which does not hang below.
  constexpr CharSet kPlaces = U"\x3C\x41\x42\x43\x44\x4D\x62\x63";
  return base::InRange(c, 0x900, 0xD7F) && kPlaces.Contains(c % 0x80) &&
         GetCharClass(c) == base::CharClass::NonSpacingMark;
}

// For what hangs below its line: signs of Indic scripts, and blanks to write on, as in "Name ____ Date ____".
CJXQDFLR_Rect HangingBox(const TextFacts& facts) {
  CJXQDFLR_Rect box = facts.Box();
  // Stretches upwards only, towards the line that the sign or blank belongs to. Vertical lines
  // keep the plain box.
  if (facts.IsHorizontal() && facts.IsLow(box, 2)) box.top += facts.MissingHeight(box);
  return box;
}

bool HasOnlyIndicSignsBelow(const CJXQDFLR_TextElement& text) {
  return AllUnicodeUnitsPass(text, IsIndicSignBelow);
}
bool IsMyanmar(const CJXQDFLR_TextElement& text) { return AllMappedCharsPass(text, IsMyanmarChar); }
bool IsOpeningQuote(const CJXQDFLR_TextElement& text) {
  return AllMappedCharsPass(text,
                            [](char32_t c) { return GetCharClass(c) == base::CharClass::InitialQuote; });
}
bool IsClosingOrPlainQuote(const CJXQDFLR_TextElement& text) {
  return AllMappedCharsPass(text, [](char32_t c) {
    return c == '"' || c == '\'' || GetCharClass(c) == base::CharClass::FinalQuote;
  });
}
bool IsThai(const CJXQDFLR_TextElement& text) { return IsThaiElement(text); }
bool LiesOnItsSide(const CJXQDFLR_TextElement& text) {
  return IsRotatedWesternText(text) || IsRotatedMongolianText(text);
}
// Kept apart from longer Western texts, since a single letter can stand upright in a vertical line
// and so tells nothing about the direction.
bool IsOneWesternChar(const CJXQDFLR_TextElement& text) {
  return text.GetCharCount() == 1 && TextElementIsWestern(text);
}
bool IsWestern(const CJXQDFLR_TextElement& text) {
  return text.GetCharCount() > 1 && TextElementIsWestern(text);
}

struct WholeText {
  bool (*applies)(const CJXQDFLR_TextElement&);
  CJXQDFLR_Rect (*box)(const TextFacts&);
  Editions editions = kBothEditions;
  bool follows_block = false;  // it can stand in lines of either direction
};

// The first that applies decides.
constexpr WholeText kWholeTexts[] = {
    {IsThai, ThaiBox},
    {IsMyanmar, MyanmarBox, kFullOnly},
    {HasOnlyIndicSignsBelow, HangingBox},
    {IsBlankToWriteOn, HangingBox},
    {IsOpeningQuote, QuoteBox},
    {LiesOnItsSide, PlainBox},
    {IsClosingOrPlainQuote, QuoteBox, kBothEditions, /*follows_block=*/true},
    {IsOneWesternChar, PlainBox, kFullOnly, /*follows_block=*/true},
    {IsWestern, FontClippedBox, kFullOnly},
};

// Null means that the text is taken character by character. The order of the table matters: a
// single Western letter that lies on its side is caught by LiesOnItsSide first, and so keeps its
// own direction instead of following the block.
const WholeText* FindWholeText(const CJXQDFLR_TextElement& text) {
  for (const WholeText& kind : kWholeTexts) {
    if (kind.editions[text.GetVersion()] && kind.applies(text)) return &kind;
  }
  return nullptr;
}

// ---- Characters

bool IsTildeLike(char32_t c, Edition edition) {
  constexpr Editions kDashesToo = kLiteOnly;
  // The lite edition counts dashes that can form a leader as well, but not the plain hyphen.
  return IsTildeChar(c) || (kDashesToo[edition] && c != '-' && IsDashLeaderChar(c));
}

bool IsIdeographicStop(char32_t c, Edition edition) {
  // In the lite edition U+3001 is no stop, but it is still among the dots of AddCharacters, and so
  // gets the box clipped to the font.
  constexpr PerEdition<CharSet> kStops{.full = U"\u3001\u3002", .lite = U"\u3002"};
  return kStops[edition].Contains(c);
}

// The vowel sign fathatan lies high above its letter; other boxes may be as high as a font that stacks signs.
CJXQDFLR_Rect ArabicBox(const TextFacts& facts, char32_t character, CJXQDFLR_Rect box,
                        const CJXQDFLR_Rect& clipped) {
  constexpr char32_t kFathatan = 0x64B;
  if (character == kFathatan && facts.IsLow(box, kFlat)) {
    // In vertical lines the sign keeps its box, and the trimming below is not tried either.
    if (facts.IsHorizontal()) box.bottom -= facts.MissingHeight(box);
  } else if (box.Height() > 5 * clipped.Height() && box.Height() > 1.3f * facts.font_size) {
    // Half the excess comes off each end, which leaves the font size around the same middle: 30
    // high at size 10 loses 10 above and 10 below. Both limits must be passed, so a box that is
    // merely a little tall stays.
    const float excess = (box.Height() - facts.font_size) / 2;
    box = box.Inflated(0, -excess);
  }
  return box;
}

// Null for a character without ink.
CJXQDFLR_Rect BoxOfChar(const TextFacts& facts, const CJXQDFLR_CharData& data, char32_t character,
                        float height_of_text) {
  // Reads the index and the flags of `data`, which the caller must have set before.
  if (IsArabicChar(character) && !data.is_cjk) {
    return ArabicBox(facts, character, facts.CharBox(data.index, Measure::kGlyphs),
                     facts.CharBox(data.index, Measure::kFontClipped));
  }
  if (IsIdeographicStop(character, facts.text.GetVersion())) {
    CJXQDFLR_Rect box = facts.Box();
    // The stop stands at the foot of the line, so the box grows upwards.
    if (facts.IsLow(box, kFlat)) box.top += facts.MissingHeight(box);
    return box;
  }
  if (data.is_tilde_like || data.is_dot_like) return facts.CharBox(data.index, Measure::kFontClipped);
  const CJXQDFLR_Rect box = facts.CharBox(data.index, Measure::kGlyphs);
  // In a text 10 high, a character of more than 12 is measured again, clipped to the font. CJK
  // characters keep their glyph box.
  const bool is_too_tall = !data.is_cjk && box.Height() > 1.2f * height_of_text;
  return is_too_tall ? facts.CharBox(data.index, Measure::kFontClipped) : box;
}

bool IsInklessSpace(const CJXQDFLR_TextElement& text, int code, char32_t character) {
  if (!IsSpaceChar(character)) return false;
  // Asks the font for the glyph itself, since some fonts draw something for a space; such a space
  // is kept like any other character.
  const CJXQDFLR_Rect glyph = text.GetFontUtils().GetCharBBox(text.GetFont(), code);
  return glyph.left >= glyph.right || glyph.bottom >= glyph.top;
}

void AddCharacters(CJXQDFLR_TextElement& text, const TextFacts& facts, std::vector<CJXQDFLR_CharData>& data) {
  constexpr CharSet kDots = U"\u3001.\u2022\u25CF";
  const Edition edition = text.GetVersion();
  const float height = facts.Box().Height();
  const auto [begin, end] = text.GetCharIntRange();
  // Goes through the text's own range, which need not begin at 0. Skipped characters leave gaps,
  // so `index` can't be worked out from the place in `data`.
  for (int i = begin; i < end; ++i) {
    const int code = text.GetCharCode(i);
    if (IsInvalidCharCode(code)) continue;
    const char32_t character = text.GetCharCodePoint(i);
    if (IsInklessSpace(text, code, character)) continue;

    CJXQDFLR_CharData datum{.element = &text, .index = i, .font_size = facts.font_size};
    datum.is_cjk = IsCjkScript(GetUnicodeScript(character));
    datum.is_dot_like = kDots.Contains(character);
    // Depends on `is_cjk` from above, and BoxOfChar needs all three flags, so the order of these
    // steps must stay.
    datum.is_tilde_like = !datum.is_cjk && IsTildeLike(character, edition);
    const CJXQDFLR_Rect box = BoxOfChar(facts, datum, character, height);
    // A text whose characters all end here or earlier adds nothing, and so stays in the caller's
    // list.
    if (box.IsEmpty()) continue;
    datum.box = facts.frame.Back(box);
    datum.runs_down = RunsDown(text, {i, i + 1});
    data.push_back(datum);
  }
}

void AddText(CJXQDFLR_TextElement& text, const ReadingFrame& frame, std::vector<CJXQDFLR_CharData>& data) {
  const TextFacts facts{text, frame, GetElementFontSize(text).value_or(kDefaultFontSize)};
  const WholeText* whole = FindWholeText(text);
  if (!whole) {
    AddCharacters(text, facts, data);
    return;
  }
  // One entry stands for the whole text. Kinds that follow their block never claim to run down,
  // whatever the text itself says.
  data.push_back({.element = &text,
                  .box = frame.Back(whole->box(facts)),
                  .font_size = facts.font_size,
                  .runs_down = !whole->follows_block && RunsDown(text)});
}

// Formulas, and graphics in which text has been recognised.
void AddOther(CJXQDFLR_ContentElement& element, const ReadingFrame& frame,
              std::vector<CJXQDFLR_CharData>& data) {
  constexpr PerEdition<Measure> kMeasureOfFormula{.full = Measure::kFontClipped, .lite = Measure::kGlyphs};
  CJXQDFLR_CharData datum{.element = &element,
                          .font_size = GetElementFontSize(element).value_or(kDefaultFontSize)};
  if (const CJXQDFLR_ElementPartList* parts = element.FindPartList()) {
    datum.box = BoxOf(element, frame);
    // Recognised graphics run down as soon as they have two parts or more.
    datum.runs_down = !parts->IsSingleOrEmpty();
    datum.is_cjk = MayRunVertically(element);
  } else {
    // Already in page space, so it is not turned back.
    datum.box = BoxOf(element, kMeasureOfFormula[element.GetVersion()]);
  }
  data.push_back(datum);
}

}  // namespace

bool CJXQDFLR_CharData::IsLeaderRule() const {
  // Formulas and graphics are no text elements and give false.
  const CJXQDFLR_TextElement* text = AsTextElement(element);
  return text && TextElementIsRuleText(*text, /*thickness=*/-1, /*allow_corner=*/false);
}

std::vector<CJXQDFLR_CharData> BuildCharData(ElementList& elements, const ReadingFrame& frame) {
  std::vector<CJXQDFLR_CharData> data;
  std::erase_if(elements, [&](CJXQDFLR_ContentElement* element) {
    // The count shows whether the element gave anything, so the helpers need not report it.
    // Entries keep the order of the elements, and the characters of one text stay together.
    const size_t count_before = data.size();
    if (CJXQDFLR_TextElement* text = AsTextElement(element)) {
      AddText(*text, frame, data);
    } else if (ShowsText(*element)) {
      AddOther(*element, frame, data);
    }
    return data.size() > count_before;
  });
  return data;
}

}  // namespace layout
