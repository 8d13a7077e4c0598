#pragma once

#include <functional>
#include <optional>
#include <unordered_set>

#include "pdf/core/objects/fwd.h"
#include "pdf/text/gap_rules.h"
#include "pdf/text/letter_spacing.h"
#include "pdf/text/pending_line.h"

namespace pdf {

// Turns text objects, given in reading order, into characters, with the spaces and line breaks that the page
// shows without drawing them.
class CharacterGenerator {
 public:
  using GapRule = std::function<GapInsert(const TextGap&)>;

  CharacterGenerator(const TextPageOptions& options, std::optional<base::Axis> page_flow, GapRule gap_rule,
                     PageCharacters& page, GlyphTables& glyph_tables, const AccentedLetters& accented);

  // May be called once, with all texts of the page.
  void Emit(std::span<const PlacedText> texts);

 private:
  // The "ActualText" that stands for all objects of a marked sequence.
  struct Replacement {
    CJXQ_WideString text;
    bool is_emitted = false;  // with an earlier object
    bool is_blank = false;    // a tab or the like
  };

  void EmitTextObject(const PlacedText& text);
  base::LetterCounts CountLetters();
  bool IsBlank(const MeasuredText& text);
  std::optional<Replacement> CheckActualText(const CJXQPDF_TextObject& object);
  // Returns false if the object is a hyphen that repeats the one before it.
  bool BridgeGap(const MeasuredText& next);
  void GoOnToTheLeft(const CJXQ_Matrix& form_matrix);
  void BreakLine(const CJXQ_Matrix& form_matrix);
  std::optional<PageCharRecord> MakeGeneratedChar(char16_t unicode, const CJXQ_Matrix& form_matrix);
  void EmitActualText(const MeasuredText& text, std::u16string_view replacement);
  void EmitGlyphs(const MeasuredText& text, GlyphTable& glyphs);
  void EmitSpace(const MeasuredText& text, int item_index);  // before the item
  void EmitGlyph(const MeasuredText& text, int item_index, const GlyphFacts& glyph);

  const TextPageOptions& options_;
  const std::optional<base::Axis> page_flow_;
  const GapRule gap_rule_;
  std::span<const PlacedText> texts_;
  PendingLine line_;
  GlyphTables& glyph_tables_;
  const AccentedLetters& accented_;
  std::unordered_map<const CJXQPDF_TextObject*, float> spaced_out_letters_;
  std::optional<MeasuredText> anchor_;  // the last object that had more than marks
  CJXQ_FloatRect line_box_;
  bool has_space_object_ = false;  // since the anchor
  std::unordered_set<const CJXQPDF_Dictionary*> emitted_replacements_;
  std::unordered_set<const CJXQPDF_Dictionary*> blank_replacements_;
  const CJXQPDF_Dictionary* last_replacement_ = nullptr;
};

}  // namespace pdf
