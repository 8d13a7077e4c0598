// Collects the glyphs of a page, and judges the page as a whole.

#include "layout/input/glyph_ocr/auto_ocr.h"

#include <algorithm>

#include "layout/framework/fonts/font_utils.h"
#include "layout/input/glyph_ocr/glyph_images.h"
#include "layout/input/glyph_ocr/ocr_samples.h"
#include "layout/input/glyph_ocr/ocr_votes.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using Candidate = CJXQDFLR_OcrCandidate;

// A Type 3 glyph is judged by its measured ink box if there is one, any other by the box the font
// gives. A box without area means a blank.
bool HasInk(const CJXQPDF_Font& font, int code) {
  const CJXQPDF_Type3Font* type3 = font.AsType3Font();
  const std::optional<CJXQ_FloatRect> measured = type3 ? type3->MeasureGlyphInkBox(code) : std::nullopt;
  return (measured ? CJXQDFLR_Rect::FromFloatRect(*measured) : GetRawCharBBox(font, code)).HasArea();
}

// Width and height must each be within a factor of 9.5 of the font's box. A glyph 100 wide in a
// box of 1000 fails, one 110 wide passes. A side of zero or less tells nothing and passes, but an
// invalid box fails.
bool SizeFitsFont(const CJXQPDF_Font& font, int code) {
  constexpr float kMostUnlike = 9.5f;
  const auto fits = [](float a, float b) {
    return std::min(a, b) <= 0 || FloatRatioMaxOverMin(a, b) <= kMostUnlike;
  };
  const CJXQDFLR_Rect glyph = GetRawCharBBox(font, code), all = StatedFontBox(font);
  return !glyph.IsInvalid() && !all.IsInvalid() && fits(glyph.Width(), all.Width()) &&
         fits(glyph.Height(), all.Height());
}

}  // namespace

// Returns null for a blank. The pointer stays good while more candidates are added, because they
// are kept in a deque.
Candidate* CJXQDFLR_AutoOCR::CreateCandidate(const CJXQPDF_Font& font, int code) {
  if (!HasInk(font, code)) return nullptr;
  Candidate& candidate = candidates_.emplace_back(Candidate{.font = &font, .code = code});
  FontText corrected = GetCodeTextFromFont(font, code);
  candidate.font_text = font.UnicodeFromCharCode(code);
  // This has to follow the setting of the font text, which it tests, and precede the move out of
  // `corrected`.
  candidate.box_is_plausible =
      corrected.IsUsable() && !candidate.font_text.empty() && SizeFitsFont(font, code);
  candidate.alternative = std::move(corrected.text);
  return &candidate;
}

void CJXQDFLR_AutoOCR::CollectFontCandidates(std::span<const CJXQPDF_TextObject* const> texts,
                                             const CJXQPDF_Font& font) {
  FontEntry& entry = entries_[&font];
  for (const CJXQPDF_TextObject* text : texts) {
    for (const pdf::TextItem& item : text->GetItems()) {
      if (item.IsKerning()) continue;
      // A new code starts as null and stays so for a blank, so its ink is tested once and later
      // uses are skipped.
      const auto [place, is_new] = entry.by_code.try_emplace(static_cast<int>(item.code));
      Candidate*& candidate = place->second;
      if (is_new) candidate = CreateCandidate(font, place->first);
      if (!candidate) continue;
      if (is_new) {
        entry.candidates.push_back(candidate);
      } else {
        // Repeats are counted here; the first use makes the candidate instead.
        ++candidate->occurrences;
      }
    }
  }
}

CJXQDFLR_AutoOCR::PageVerdict CJXQDFLR_AutoOCR::DecidePage() {
  constexpr double kMostlyWithoutText = 0.7;
  CandidateList all;
  for (Candidate& candidate : candidates_) all.push_back(&candidate);
  const auto without_text =
      std::ranges::count_if(all, [](const Candidate* c) { return c->font_text.empty(); });
  // Candidates without font text settle it alone if they are at least 70 percent, say 7 of 10. The
  // sample is then not even taken.
  const bool is_doubtful = without_text >= kMostlyWithoutText * all.size() ||
                           SampleContradictsText(SamplePageCandidates(all, fonts_));
  return is_doubtful ? PageVerdict::kDoubtful : PageVerdict::kSound;
}

// Marks the candidates that exist now, so all fonts must have been collected. It belongs before
// DecideFont, which takes the mark back for fonts whose glyphs lie turned.
void CJXQDFLR_AutoOCR::ApplyPageDecision(PageVerdict verdict) {
  for (Candidate& candidate : candidates_) candidate.page_is_doubtful = verdict == PageVerdict::kDoubtful;
}

// Null has several meanings: an unknown font, one not yet decided, a code never met, or a blank.
Candidate* CJXQDFLR_AutoOCR::FindDecision(const CJXQPDF_Font& font, int code) {
  const auto entry = entries_.find(&font);
  if (entry == entries_.end() || !entry->second.is_decided) return nullptr;
  const auto candidate = entry->second.by_code.find(code);
  return candidate != entry->second.by_code.end() ? candidate->second : nullptr;
}

bool CJXQDFLR_AutoOCR::IsOcrApplied(const CJXQPDF_Font& font, int code) {
  const Candidate* candidate = FindDecision(font, code);
  return candidate && candidate->ocr_applied;
}

GlyphOrientation CJXQDFLR_AutoOCR::GetGlyphOrientation(const CJXQPDF_Font& font) {
  const auto entry = entries_.find(&font);
  // No check for a decision is needed, since an entry is upright until DecideFont finds otherwise.
  return entry != entries_.end() ? entry->second.orientation : GlyphOrientation::kUpright;
}

CJXQDFLR_AutoOCR& GetOrCreateAutoOCR(CJXQDFLR_FontUtils& fonts) {
  std::unique_ptr<UnicodeProvider>& provider = fonts.unicode_provider;
  // The cast gives null both for no provider and for one of another type. A replaced provider is
  // destroyed here, while one of the right type is kept with all it has collected.
  if (!dynamic_cast<CJXQDFLR_AutoOCR*>(provider.get())) provider = std::make_unique<CJXQDFLR_AutoOCR>(fonts);
  return static_cast<CJXQDFLR_AutoOCR&>(*provider);
}

}  // namespace layout
