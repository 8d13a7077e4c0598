#pragma once

#include <deque>
#include <unordered_map>

#include "layout/input/glyph_ocr/ocr_candidate.h"
#include "pdf/page/fwd.h"

namespace layout {

// Finds out whether the fonts of a page tell the truth about their text, by reading some of their glyphs.
// Collect every font, decide the page, then each font; from then on it answers for that font's glyphs.
class CJXQDFLR_AutoOCR final : public UnicodeProvider {
 public:
  enum class PageVerdict : uint8_t { kDoubtful, kSound };

  // Glyphs are read through `fonts`.
  explicit CJXQDFLR_AutoOCR(CJXQDFLR_FontUtils& fonts) : fonts_(fonts) {}

  void CollectFontCandidates(std::span<const CJXQPDF_TextObject* const> texts, const CJXQPDF_Font& font);
  PageVerdict DecidePage();
  void ApplyPageDecision(PageVerdict verdict);
  void DecideFont(const CJXQPDF_Font& font);

  // Returns nothing where the font's own text is all there is to go by.
  std::optional<CJXQ_WideString> GetUnicode(const CJXQPDF_Font& font, int code) override;
  // Returns the alternative text, or the text as it was read, whatever was decided for the glyph.
  enum class Source : uint8_t { kAlternative, kReading };
  std::optional<CJXQ_WideString> GetUnicodeFrom(Source source, const CJXQPDF_Font& font, int code);
  bool IsOcrApplied(const CJXQPDF_Font& font, int code) override;
  GlyphOrientation GetGlyphOrientation(const CJXQPDF_Font& font) override;

 private:
  struct FontEntry {
    CandidateList candidates;                                 // in the order in which they were met
    std::unordered_map<int, CJXQDFLR_OcrCandidate*> by_code;  // null for a blank
    GlyphOrientation orientation = GlyphOrientation::kUpright;
    bool is_decided = false;
  };
  // For the candidates with a plausible box, and for the others.
  struct Sources {
    TextSource plausible, others;
  };

  CJXQDFLR_OcrCandidate* CreateCandidate(const CJXQPDF_Font& font, int code);
  CJXQDFLR_OcrCandidate* FindDecision(const CJXQPDF_Font& font, int code);

  // These are defined in auto_ocr_fonts.cpp.
  Sources ClassifyFontCandidates(const CJXQPDF_Font& font, const FontEntry& entry);
  Sources VoteOnSamples(const CandidateList& candidates);

  // These are defined in auto_ocr_text.cpp.
  std::optional<CJXQ_WideString> ResolvePerCharacter(CJXQDFLR_OcrCandidate& candidate);

  CJXQDFLR_FontUtils& fonts_;
  std::deque<CJXQDFLR_OcrCandidate> candidates_;
  std::unordered_map<const CJXQPDF_Font*, FontEntry> entries_;
  int votes_ = 0, votes_for_ocr_ = 0;  // of all samples that decided anything
};

// The Unicode provider of the font utilities; it takes the place of any other.
CJXQDFLR_AutoOCR& GetOrCreateAutoOCR(CJXQDFLR_FontUtils& fonts);

}  // namespace layout
