// The text of one glyph, once its font has been decided. Even a font that is believed is overruled where it
// calls ink a space, a control or a dingbat.

#include "base/text/unicode_classes.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/input/glyph_ocr/ambiguous_characters.h"
#include "layout/input/glyph_ocr/auto_ocr.h"

namespace layout {
namespace {

using Candidate = CJXQDFLR_OcrCandidate;
using Text = std::optional<CJXQ_WideString>;

bool IsDingbat(char32_t c) { return base::InRange(c, 0x2700, 0x27BF); }

// Goes by the font's text alone: a space there sends the glyph to `ResolveSpace`, even where the
// alternative would be used.
bool IsSaidToBeSpace(const Candidate& candidate) {
  const char32_t c = SingleCodePointOfText(candidate.font_text);
  return c != 0 && IsSpaceChar(c);
}

// Whatever comes from the model, and the mark for an unreadable glyph, is returned through here,
// so `ocr_applied` tells it from the font's text, the alternative or the code, which leave the
// flag alone.
CJXQ_WideString Apply(Candidate& candidate, std::u16string_view text) {
  candidate.ocr_applied = true;
  return CJXQ_WideString(text);
}

// No candidate is blank, whatever its font says.
Text ResolveSpace(Candidate& candidate, CJXQDFLR_FontUtils& fonts) {
  if (!candidate.EnsureOcr(fonts)) return std::nullopt;
  // A space that the model itself reads is taken at any confidence. Otherwise k at 0.5 is taken,
  // while k at 0.49 only serves to confirm the code; if the code is 'l', the glyph becomes
  // unreadable rather than a space.
  if (candidate.ocr_text[0] == u' ' || candidate.confidence >= 0.5f)
    return Apply(candidate, candidate.ocr_text);
  const CJXQ_WideString code = candidate.CodeAsText();
  return candidate.OcrMatches(code) ? code : Apply(candidate, kUnreadableGlyph);
}

// The font's text or the alternative, if it looks like `read`.
Text OwnTextLike(const Candidate& candidate, std::u16string_view read) {
  // The font's text comes first and wins if both match. Only first characters are compared, but
  // the whole text is returned.
  for (const CJXQ_WideString* own : {&candidate.font_text, &candidate.alternative}) {
    if (FirstCharsMatchFolded(read, *own)) return *own;
  }
  return std::nullopt;
}

// A font knows better than the model which of several lookalikes it means. A turned glyph gets a second look,
// in a mirror.
Text VerifyByTransformedOcr(const Candidate& candidate, CJXQDFLR_FontUtils& fonts) {
  // Nothing here means that no text of the candidate's own fits, and the caller then falls back on
  // the reading.
  if (Text own = OwnTextLike(candidate, candidate.ocr_text)) return own;
  const bool has_text = !candidate.font_text.empty() || !candidate.alternative.empty();
  // Without a text of its own there is nothing a second look could confirm.
  if (!has_text || candidate.orientation == GlyphOrientation::kUpright) return std::nullopt;
  GlyphPose pose = PoseFor(candidate.orientation);
  // Exactly one of the two mirrors is set. The second reading only picks among the candidate's own
  // texts and is never returned itself.
  pose.mirror_y = !pose.mirror_x;
  const std::optional<GlyphReading> again = fonts.RecognizeGlyphText(candidate.font, candidate.code, pose);
  return again ? OwnTextLike(candidate, {&again->character, 1}) : std::nullopt;
}

Text ResolveByOcr(Candidate& candidate, CJXQDFLR_FontUtils& fonts) {
  // Spaces go first because `ResolveSpace` asks for a confidence; below this line a reading is
  // taken at any.
  if (IsSaidToBeSpace(candidate)) return ResolveSpace(candidate, fonts);
  if (!candidate.EnsureOcr(fonts)) return std::nullopt;
  const Text own = VerifyByTransformedOcr(candidate, fonts);
  return own ? *own : Apply(candidate, candidate.ocr_text);
}

Text ResolveByText(Candidate& candidate, const CJXQ_WideString& text, CJXQDFLR_FontUtils& fonts) {
  constexpr float kBeatsNonText = 0.3f, kBeatsDingbat = 0.9f;
  if (IsSaidToBeSpace(candidate)) return ResolveSpace(candidate, fonts);
  const auto is_read = [&](float least) {
    // `confidence` is looked at only after `EnsureOcr`. As the callers test the character first,
    // ordinary text needs no reading here.
    return candidate.EnsureOcr(fonts) && candidate.confidence >= least;
  };
  const char32_t c = SingleCodePointOfText(text);
  if (IsNonTextCode(c) && is_read(kBeatsNonText)) return Apply(candidate, candidate.ocr_text);
  if (IsDingbat(c) && is_read(kBeatsDingbat)) {
    return candidate.OcrMatches(text) ? text : Apply(candidate, candidate.ocr_text);
  }
  if (text.size() < 2) return text;

  // Several characters may be a choice.
  if (!candidate.EnsureOcr(fonts)) return std::nullopt;
  // The result is the text's own character and not the model's: if the text is "x0" and the
  // reading "o", the 0 is returned. If none matches, the whole text stands.
  for (const char16_t& unit : text) {
    if (CharsMatchFolded(candidate.ocr_text[0], unit)) return CJXQ_WideString(std::u16string_view(&unit, 1));
  }
  return text;
}

// Whether the reading of one glyph outweighs what its font says.
bool Overrules(char32_t read, float confidence, char32_t said, float least_confidence) {
  // C read as 留 at 0.98 stays C, though 0.98 would pass either limit that `ResolvePerCharacter`
  // sets.
  const bool is_known_misreading = (said == U'C' && read == U'留') || (said == U'⊕' && read == U'田');
  if (is_known_misreading && confidence >= 0.97f) return false;
  const auto is_ideograph = [](char32_t c) { return GetUnicodeScript(c) == base::Script::Han; };
  // At 0.55, 人 read as k is overruled, but 大 read as 入 is not, since both are ideographs.
  return confidence >= least_confidence ||
         (confidence >= 0.55f && is_ideograph(said) && !is_ideograph(read)) ||
         (confidence >= 0.75f && said == U'2' && read == U'?');
}

}  // namespace

Text CJXQDFLR_AutoOCR::GetUnicode(const CJXQPDF_Font& font, int code) {
  Candidate* const found = FindDecision(font, code);
  if (!found) return std::nullopt;
  Candidate& candidate = *found;
  // Comes before the look at `source`, so such a symbol stays even in a font whose text is given
  // up.
  if (IsAcceptedSymbol(SingleCodePointOfText(candidate.font_text))) return candidate.font_text;

  if (candidate.source == TextSource::kCode) return candidate.CodeAsText();
  if (candidate.source == TextSource::kOcr) return ResolveByOcr(candidate, fonts_);
  if (candidate.source == TextSource::kUndecided) return ResolvePerCharacter(candidate);
  const CJXQ_WideString& text =
      candidate.source == TextSource::kFont ? candidate.font_text : candidate.alternative;
  // An empty text leaves only the reading, whatever source was decided.
  return text.empty() ? ResolveByOcr(candidate, fonts_) : ResolveByText(candidate, text, fonts_);
}

// The caller names the source, and the decision for the font is passed over. A reading is given as
// it is, without the search for lookalikes: a 0 stays 0 even if the font says O.
Text CJXQDFLR_AutoOCR::GetUnicodeFrom(Source source, const CJXQPDF_Font& font, int code) {
  Candidate* const candidate = FindDecision(font, code);
  if (!candidate) return std::nullopt;
  if (source == Source::kAlternative) return ResolveByText(*candidate, candidate->alternative, fonts_);
  if (IsSaidToBeSpace(*candidate)) return ResolveSpace(*candidate, fonts_);
  return candidate->EnsureOcr(fonts_) ? Text(Apply(*candidate, candidate->ocr_text)) : std::nullopt;
}

Text CJXQDFLR_AutoOCR::ResolvePerCharacter(Candidate& candidate) {
  if (candidate.font_text.empty() || candidate.alternative.empty()) {
    return ResolveByOcr(candidate, fonts_);
  }
  // Only a reading that a sample has made counts as `read`.
  const char32_t said = SingleCodePointOfText(candidate.font_text),
                 read = SingleCodePointOfText(candidate.ocr_text);
  // A text such as "ffi" is not given up for a single character.
  const bool is_word = candidate.font_text.size() > 2 && candidate.ocr_text.size() == 1;
  if (!is_word && !IsDingbat(said)) {
    // More than a fifth of the votes for the model makes a font suspect: of ten votes three do,
    // two do not. The reading then needs 0.6 instead of 0.9.
    const bool is_suspect = !candidate.box_is_plausible || votes_ * 0.2 < votes_for_ocr_;
    candidate.EnsureOcr(fonts_);
    if (Overrules(read, candidate.confidence, said, is_suspect ? 0.6f : 0.9f)) {
      return ResolveByOcr(candidate, fonts_);
    }
  }
  return ResolveByText(candidate, candidate.alternative, fonts_);
}

}  // namespace layout
