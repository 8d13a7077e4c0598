#include "pdf/text/text_page.h"

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/text_object.h"
#include "pdf/text/character_generation.h"
#include "pdf/text/missing_unicode.h"
#include "pdf/text/object_order.h"

namespace {

// One for each item, and a line break for each object.
size_t EstimateRecords(std::span<const pdf::PlacedText> texts) {
  size_t count = 0;
  for (const pdf::PlacedText& text : texts) count += text.object->GetItems().size() + 2;
  return count;
}

}  // namespace

bool CJXQPDF_TextPage::ExtractPage() {
  is_extracted_ = false;
  chars_ = {};
  if (!page_) return false;
  const CJXQPDF_Document* document = page_->GetDocument();
  base::PartialBudget work(base::limits::kContentWork +
                           base::limits::kWorkPerFileByte * (document ? document->GetFileSize() : 0));
  const base::BudgetScope scope(work);

  const std::unique_ptr<pdf::CharacterMapper> mapper =
      use_missing_unicode_provider_ ? pdf::MakeCharacterMapper(*page_) : nullptr;
  pdf::GlyphTables glyph_tables(mapper.get());
  const pdf::AccentedLetters accented(pdf::CollectTextObjects(*page_), glyph_tables);

  pdf::OrderedTexts texts = pdf::OrderTextObjects(*page_, options_.sort_line_objects);
  std::erase_if(texts.objects,
                [&](const pdf::PlacedText& text) { return accented.IsOnlyAccents(*text.object); });
  box_table_ = std::move(texts.lines);
  if (!options_.text_only) chars_.records.reserve(EstimateRecords(texts.objects));

  const auto flow = options_.compact_mode ? std::nullopt : pdf::DetectPageFlowDirection(*page_);
  const auto decide_gap = [this](const pdf::TextGap& gap) {
    return pdf::DecideGapByGeometry(gap, box_table_.OnSameLine(gap.previous.object, gap.next.object));
  };
  pdf::CharacterGenerator generator(options_, flow, decide_gap, chars_, glyph_tables, accented);
  generator.Emit(texts.objects);
  is_extracted_ = true;
  return true;
}
