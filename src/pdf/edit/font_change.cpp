// Other fonts for selected words. A font may lack characters, and a bold face cannot be made plain by a flag.

#include <algorithm>
#include <numbers>

#include "base/ascii.h"
#include "base/utf8.h"
#include "pdf/edit/edit.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/pdf_font.h"

namespace {

using enum pdf::TextProperty;

std::u16string LowerCaseName(const CJXQPDF_Font& font) {
  CJXQ_WideString name = font.GetDisplayFontName(pdf::FontNameVariant::kBaseNameFirst);
  name.MakeLower();
  return std::u16string(std::u16string_view(name));
}

// Any one sign is enough: the flag, the face itself or the name. A name with "SemiBold" therefore
// counts as bold.
bool IsBoldFace(const CJXQPDF_Font& font) {
  const std::u16string name = LowerCaseName(font);
  return (font.GetFlags() & pdf::font_flag::kForceBold) || font.GetFace().IsBold() ||
         base::Contains(name, u"bold") || base::Contains(name, u"black");
}

bool IsItalicFace(const CJXQPDF_Font& font) {
  return (font.GetFlags() & pdf::font_flag::kItalic) || font.GetFace().IsItalic() ||
         base::Contains(LowerCaseName(font), u"italic");
}

// Choosing the plain face of the same family means just that.
bool IsPlainFaceOfOtherFamily(const CJXQPDF_Font& font, const CJXQPDF_Font& old_font) {
  const auto family = [](const CJXQPDF_Font& of) {
    return pdf::ParseFaceName(CJXQ_WideString::FromLocal(of.GetBaseFont())).family;
  };
  return !IsBoldFace(font) && !IsItalicFace(font) && family(font) != family(old_font);
}

// None for brackets: which way they face depends on the text around them.
uint32_t CodeToKeep(IJXQ_Edit_FontMap& fonts, int font, char32_t character) {
  return MirroredChar(character) == character ? fonts.GetCharCodeInFont(font, character) : pdf::kNoCharCode;
}

std::u16string WithoutBlanksAndHyphens(std::u16string_view name) {
  std::u16string letters(name);
  std::erase_if(letters, [](char16_t c) { return c == u' ' || c == u'-'; });
  return letters;
}

}  // namespace

// Returns false when the slant is already as asked. Turning it off affects only slants between the
// two limits; a steeper one is taken as part of the word's own shape and stays.
bool pdf::ApplySyntheticItalic(CJXQPVT_WordProps& props, bool on) {
  constexpr float kSlantAngle = 0.271213f, kLeastSlant = 0.2f, kMostSlant = 0.35f, kNothing = 1e-7f;
  CJXQ_Matrix& style = props.style_matrix;
  // The slant is measured relative to the height, so scaling does not matter. A zero or negative d
  // counts as upright and avoids the division.
  const float slant = style.d > kNothing ? std::abs(style.c / style.d) : 0;
  const bool is_slanted = slant > kLeastSlant && slant < kMostSlant;
  if (is_slanted == on) return false;
  if (on) {
    const float cosine = std::cos(kSlantAngle), sine = std::sin(kSlantAngle);
    const CJXQ_Matrix turned = style * CJXQ_Matrix{cosine, -sine, sine, cosine, 0, 0};
    // Only c is taken from the turned matrix, so the letters lean without being rotated. An
    // upright unit matrix gets c = sin(0.271213), about 0.268, which lies between the limits and
    // is recognised as slanted next time. A larger c that is already there is kept.
    if (std::abs(turned.c) > std::abs(style.c)) style.c = turned.c;
  } else {
    style.c = 0;
  }
  // The text matrix is the style matrix turned to the direction of the run. Its a and b stay, so
  // the baseline keeps its direction while the new slant reaches c and d.
  CJXQ_Matrix run = style;
  run.Rotate(std::atan2(props.text_matrix.b, props.text_matrix.a));
  props.text_matrix.c = run.c;
  props.text_matrix.d = run.d;
  return true;
}

pdf::FontPtr CJXQ_Edit::FontOf(const CJXQPVT_WordProps& props) const {
  return GetFontMap() ? GetFontMap()->GetFontByIndex(props.font_index) : nullptr;
}

// Needs a font map; callers check that first. Both 0 and kNoCharCode mean that the font has no
// code. Characters above 0xFFFF skip the second test, which takes 16 bits only.
bool CJXQ_Edit::HasGlyphFor(int font_index, char32_t character) const {
  const uint32_t code = GetFontMap()->GetCharCodeInFont(font_index, character);
  if (code == 0 || code == pdf::kNoCharCode) return false;
  const pdf::FontPtr font = GetFontMap()->GetFontByIndex(font_index);
  return font && (character > UINT16_MAX || !font->IsUnicodeMissing(static_cast<char16_t>(character)));
}

// ---- Bold and italic ----

bool CJXQ_Edit::SetSyntheticStyle(CJXQPVT_WordProps& props, bool bold, bool on) const {
  constexpr float kBoldStrokeWidth = 0.028571f;  // of the font size
  const uint32_t style = bold ? pdf::word_style::kSyntheticBold : pdf::word_style::kSyntheticItalic;
  // Past this line the flag is known to be the opposite of `on`, which is why toggling it below is
  // enough.
  if (props.HasStyle(style) == on) return false;
  if (on) {
    // A face that is bold or italic by itself does not get the synthetic style on top.
    const pdf::FontPtr font = FontOf(props);
    if (!font || (bold ? IsBoldFace(*font) : IsItalicFace(*font))) return false;
  }
  // When italic is turned on, a matrix that is slanted already means no change and the flag stays
  // off. When it is turned off, the result does not matter: the flag has to go even if no slant
  // was found.
  if (!bold && !pdf::ApplySyntheticItalic(props, on) && on) return false;
  props.style_flags ^= style;
  if (bold) {
    props.render_mode = on ? 2 : 0;  // fills and strokes
    // At size 12 the stroke is about 0.34 wide.
    props.stroke_width = on ? props.font_size * kBoldStrokeWidth : 0;
  }
  return true;
}

// A word in a bold face gets the plain face of the family; if the face is italic too, it is slanted instead.
// The same for italic faces.
bool CJXQ_Edit::LeaveStyledFace(CJXQPVT_Word& word, bool bold) {
  const pdf::FontPtr font = FontOf(word.props);
  if (!font || !(bold ? IsBoldFace(*font) : IsItalicFace(*font))) return false;
  const bool keeps_other = bold ? IsItalicFace(*font) : IsBoldFace(*font);
  const int plain = FindPlainFontIndex(word.props.font_index);
  // All tests come before the first assignment, so a word that cannot be moved to the plain face
  // is left untouched.
  if (plain < 0 || !HasGlyphFor(plain, word.character)) return false;
  if (!text_.IsCharCodeValid(word.font_index, word.code_point, word.props.char_code)) return false;
  word.props.font_index = plain;
  word.props.char_code = CodeToKeep(*GetFontMap(), plain, word.character);
  // Has to follow the change of font: SetSyntheticStyle looks at the current face and would refuse
  // while that is still the styled one.
  if (keeps_other) SetSyntheticStyle(word.props, !bold, true);
  return true;
}

// Cuts the style words off the font's name, asks the map for the rest and checks that the answer
// resembles it. Returns -1 if the name has no style word, if nothing stands before it, or if the
// map gives back the same font.
int CJXQ_Edit::FindPlainFontIndex(int font_index) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  const pdf::FontPtr font = fonts ? fonts->GetFontByIndex(font_index) : nullptr;
  if (!font) return -1;
  const std::u16string name = WithoutBlanksAndHyphens(font->GetDisplayFontName());
  CJXQ_WideString lower(name);
  lower.MakeLower();
  const int bold = lower.Find(u"bold"), black = lower.Find(u"black"), italic = lower.Find(u"italic");
  // The family ends at the first style word. "FooBoldItalic" has bold at 3 and italic at 7, so it
  // is cut at 3; "FooItalicBold" has italic at 3 and bold at 9 and is cut at 3 too. Position 0
  // would leave an empty family and ends in -1.
  const int weight = bold >= 1 && (black <= 0 || black >= bold) ? bold : black > 0 ? black : -1;
  const int family_end = weight > 0 && (italic <= 0 || italic >= weight) ? weight : italic;
  if (family_end <= 0) return -1;
  const std::u16string family = name.substr(0, family_end);

  const int plain = fonts->FontIndexForName(family, pdf::FontCharset::kDefault);
  const pdf::FontPtr found = plain == font_index ? nullptr : fonts->GetFontByIndex(plain);
  if (!found) return -1;
  // Maps answer with what they have; half of the name must be the same.
  const std::u16string found_family = WithoutBlanksAndHyphens(found->GetFace().GetFamilyName());
  // For the family "Foo" and a found "FooSans", 7 / 2 = 3 characters are compared and agree. A
  // found name of one letter or none gives 0, which is refused below, since comparing nothing
  // would succeed.
  const size_t compared = std::min(found_family.size() / 2, family.size());
  const bool is_same =
      std::equal(family.begin(), family.begin() + static_cast<ptrdiff_t>(compared), found_family.begin(),
                 [](char16_t a, char16_t b) { return IsSameChar(0, a, b); });
  return compared > 0 && is_same ? plain : -1;
}

// ---- Another font ----

// The character may come out in a font that stands in for the one asked for, or keep its own; then it
// remembers what was asked.
bool CJXQ_Edit::ChangeFont(CJXQPVT_Word& word, int font_index, std::vector<pdf::FontFallback>& fallbacks) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  CJXQPVT_WordProps& props = word.props;
  // A word that already uses this font still goes on if another one was requested for it earlier:
  // shown by font 5 with 7 requested, it must lose that request when 5 is chosen.
  if (!fonts || (props.font_index == font_index && props.requested_font_index < 0)) return false;
  using Reason = pdf::FontFallback::Reason;
  const auto report = [&](Reason reason, const pdf::FontPtr& font) {
    const std::u16string name(font ? std::u16string_view(font->GetDisplayFontName()) : std::u16string_view());
    fallbacks.push_back({reason, word.code_point, name});
  };
  // The word's code has no valid meaning in its own font, so the word stays as it is and is only
  // reported.
  if (!text_.IsCharCodeValid(word.font_index, word.code_point, props.char_code)) {
    report(Reason::kNotInOwnFont, FontOf(props));
    return false;
  }
  const pdf::FontPtr wanted = fonts->GetFontByIndex(font_index);
  if (!wanted) return false;

  int shown_by = font_index;
  const bool is_embedded = wanted->IsEmbedded();
  // Fonts that are flagged symbolic, and are either embedded or flagged nonsymbolic too, get their
  // own search: the code in the font itself, then a font by name and character, then the fallback.
  // Other fonts go by HasGlyphFor and the map's alternate.
  if ((is_embedded || (wanted->GetFlags() & pdf::font_flag::kNonSymbolic)) &&
      (wanted->GetFlags() & pdf::font_flag::kSymbolic)) {
    const uint32_t code = fonts->GetCharCodeInFont(font_index, word.code_point);
    if (code == 0 || code == pdf::kNoCharCode) {
      const CJXQ_WideString name = wanted->GetDisplayFontName();
      shown_by = fonts->FontIndexForCharName(name, word.code_point);
      if (shown_by < 0) shown_by = fonts->GetFallbackFontIndex(word.code_point);
      if (shown_by < 0) return false;
    }
  } else if (!HasGlyphFor(font_index, word.code_point)) {
    shown_by = fonts->GetAlternateFontIndex(word.code_point, font_index);
  }

  if (!fonts->GetFontByIndex(shown_by)) {
    // The word keeps its own font and code. It still returns true, because the remembered request
    // is a change of its properties.
    report(is_embedded ? Reason::kNoFont : Reason::kNoInstalledFont, wanted);
    props.requested_font_index = font_index;
    return true;
  }
  if (!HasGlyphFor(shown_by, word.code_point)) {
    props.requested_font_index = font_index;
    return true;
  }
  props.font_index = shown_by;
  props.char_code = CodeToKeep(*fonts, shown_by, word.code_point);
  props.requested_font_index = shown_by == font_index ? -1 : font_index;
  props.style_flags &= ~pdf::word_style::kSubstitutedFont;
  if (shown_by != font_index) props.style_flags |= pdf::word_style::kSubstitutedFont;
  // word.width is still the width from before the change. Its extra part has to be taken off here,
  // before the lines below reset it.
  const float own_width = word.width - props.extra_advance;
  props.baseline_offset = 0;
  if (!props.HasStyle(pdf::word_style::kListLabel)) props.extra_advance = 0;  // labels keep their gap
  // An accent that is drawn before its letter keeps its middle above it. For a capital it was raised, and
  // would now be hidden: there it stays beside it.
  if (pdf::IsAccent(word.character) && word.width < own_width / 2) {
    constexpr float kRaised = 0.1f;  // in font sizes
    const std::optional<CJXQPVT_Word> letter = GetWordAt(text_.GetNextWordPlace(word.place));
    // Example: an accent 6 wide that advances by 1 has its middle at 3, which is 2 into the
    // letter. A new glyph 8 wide gets 1 - (6 + 8) / 2 = -6 and advances by 2; its middle at 4 is
    // again 2 into the letter. The comparison of heights leaves out accents raised above a
    // capital.
    if (letter && std::abs(letter->y - word.y) < kRaised * props.font_size)
      props.extra_advance = word.width - (own_width + text_.GetWordWidth(word)) / 2;
  }
  return true;
}

// Returns false only if there is nothing to work on; a selection in which no word changed still
// gives true. ChangeWords runs the function below on the words of the range, and `previous`
// carries the last one, as changed, to the next.
bool CJXQ_Edit::SetSelWordProps(pdf::TextProperty property, const CJXQPVT_WordProps& wanted) {
  if (!IsReady() || !IsSelected()) return false;
  const Range range = NormalizedSelection();
  const bool is_font = property == kFont || property == kFontOfWords;
  const bool is_size = property == kFontSize || property == kEnlarge || property == kReduce;
  std::vector<pdf::FontFallback> fallbacks;
  std::optional<CJXQPVT_Word> previous;
  const bool changed = ChangeWords(range, [&](CJXQPVT_Word& word) {
    const CJXQPVT_Word old = word;
    bool differs = false;
    // The second half of a pair looks like the first. Other words without a code point are letters that have
    // no Unicode.
    if (word.code_point == 0 && base::IsLowSurrogate(word.character) && previous) {
      // Copied after the first half was handled, so both halves end up with the same font and
      // style.
      word.props = previous->props;
      differs = true;
    } else if (is_font) {
      // Fetched before ChangeFont overwrites the index. Bold or italic that came from the old face
      // would be lost with a plain face of another family, so it is added synthetically.
      const pdf::FontPtr old_font = FontOf(word.props);
      differs = ChangeFont(word, wanted.font_index, fallbacks);
      const pdf::FontPtr font = FontOf(word.props);
      if (differs && old_font && font && IsPlainFaceOfOtherFamily(*font, *old_font)) {
        if (IsBoldFace(*old_font)) SetSyntheticStyle(word.props, /*bold=*/true, true);
        if (IsItalicFace(*old_font)) SetSyntheticStyle(word.props, /*bold=*/false, true);
      }
    } else if (property == kBold || property == kItalic) {
      const bool is_bold = property == kBold;
      const uint32_t style = is_bold ? pdf::word_style::kSyntheticBold : pdf::word_style::kSyntheticItalic;
      const bool on = wanted.HasStyle(style);
      // Turning off first removes the synthetic style; only if that changed nothing is the face
      // itself exchanged for a plain one.
      differs = SetSyntheticStyle(word.props, is_bold, on) || (!on && LeaveStyledFace(word, is_bold));
    } else if (property == kHighlight && wanted.HasStyle(pdf::word_style::kHighlight) &&
               word.character == u' ' && previous && previous->font_size > 2 * word.font_size &&
               previous->place.section == old.place.section && previous->place.line == old.place.line) {
      // A tiny blank between large letters would be a blot.
    } else {
      // The blank that joins two lines is smaller than their text, and widened to its other blanks.
      if (is_size && previous && word.character == u' ' && word.props.extra_advance > 0 &&
          word.font_size < previous->font_size) {
        word.props.font_size = previous->font_size;
        word.props.extra_advance = 0;
        // The advance was set to 0 first so that only the blank itself is measured at its new
        // size. If the blank was 6 wide and now measures 3, the other 3 become extra advance and
        // the line keeps its width; a wider blank gets 0.
        word.props.extra_advance = std::max(word.width - text_.GetWordWidth(word), 0.0f);
      }
      differs = pdf::AssignProperty(property, wanted, word.props);
    }
    previous = word;
    return differs;
  });
  if (changed) ShowPropChange(range);
  // Told once for the whole selection, and also when no word changed, since words that had to be
  // left alone are reported too.
  if (!fallbacks.empty() && operation_notify_) operation_notify_->OnFontFallback(fallbacks);
  return true;
}

// Horizontal and vertical words need fonts of their own.
bool CJXQ_Edit::SetSelFontPair(int font_index, int vertical_font_index) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  if (!IsReady() || !IsSelected() || !fonts) return false;
  const Range range = NormalizedSelection();
  const bool changed = ChangeWords(range, [&](CJXQPVT_Word& word) {
    CJXQPVT_WordProps& props = word.props;
    // Words already in either font of the pair are left alone, even if their direction would call
    // for the other one.
    if (word.code_point == 0 || props.font_index == font_index || props.font_index == vertical_font_index ||
        !text_.IsCharCodeValid(word.font_index, word.code_point, props.char_code)) {
      return false;
    }
    const bool is_vertical = props.HasStyle(pdf::word_style::kVertical);
    // The map may answer with another font than the one proposed, so the code is looked up in the
    // font it returned. Font and code are stored together, and only when both are usable.
    const int font = fonts->GetCharFontIndex(word.code_point, word.charset,
                                             is_vertical ? vertical_font_index : font_index);
    const uint32_t code = fonts->GetCharCodeInFont(font, word.code_point);
    if (font < 0 || code == pdf::kNoCharCode) return false;
    props.font_index = font;
    props.char_code = code;
    return true;
  });
  if (changed) ShowPropChange(range);
  return true;
}
