// Arabic letters join their neighbours and Thai marks stand over their letters: which glyph shows such a
// word, and where, depends on the words beside it.

#include "pdf/edit/shaping.h"

#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "pdf/edit/edit.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/writing/text_shaper.h"
#include "services/engine_context.h"

namespace {

using Place = CJXQPVT_WordPlace;

enum class ShapedScript : uint8_t { None, Thai, Arabic };

// SARA AM is two glyphs for one word, and fonts draw it well as one.
ShapedScript ScriptOf(char16_t unit) {
  constexpr char16_t kSaraAm = 0x0E33;
  if (IsThaiBlockChar(unit) && unit != kSaraAm) return ShapedScript::Thai;
  return IsArabicBlockChar(unit) && !IsArabicIndicDigit(unit) ? ShapedScript::Arabic : ShapedScript::None;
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
    ShapeRun(placed.range, placed.run.font_index, placed.run.script == ShapedScript::Arabic);
  }
  return !runs.empty();
}

void CJXQ_Edit::ShapeRun(const Range& run, int font_index, bool is_arabic) {
  const pdf::FontPtr font = GetFontMap()->GetFontByIndex(font_index);
  if (!font) return;
  // Only fonts that are written by glyph numbers can show glyphs that no character names. Plain text has no
  // place for them; it is joined when it is drawn.
  const bool takes_glyphs = IsRichText() && font->UsesGlyphIdCodes();
  if (is_arabic && !takes_glyphs) return;
  if (shaped_font_ != font) {
    shaped_font_ = font;
    shaper_ = std::make_unique<CJXQ_FontShaper>(font->GetFace());
  }
  const std::u16string text = text_.GetText(run);
  const std::vector<CJXQ_ShapedCluster> clusters =
      is_arabic ? shaper_->ShapeText(text) : shaper_->ShapeThaiClusters(text);
  const bool has_glyphs =
      std::ranges::any_of(clusters, [](const auto& cluster) { return cluster.glyph != 0; });
  if (!has_glyphs || (!is_arabic && clusters.size() != text.size())) return;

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
      const uint32_t code = takes_glyphs ? static_cast<uint32_t>(cluster.glyph) : pdf::kNoCharCode;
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
