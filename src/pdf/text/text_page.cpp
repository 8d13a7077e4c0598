/*
 * Builds the records and the text of a page. ExtractPage collects the painted texts, finds the
 * turn that sets them upright, orders them, lets a generator write into `chars_`, and turns the
 * records back to the page. While it writes, the generator asks DecideGapInsert, which looks into
 * the table of lines kept from the ordering. The two classes made by the factory functions differ
 * here only in that decision.
 */
#include "pdf/text/text_page.h"

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/text_object.h"
#include "pdf/text/character_generation.h"
#include "pdf/text/missing_unicode.h"
#include "pdf/text/object_order.h"
#include "pdf/text/upright_turn.h"

namespace {

// One for each item, and a line break for each object.
size_t EstimateRecords(std::span<const pdf::PlacedText> texts) {
  size_t count = 0;
  for (const pdf::PlacedText& text : texts) count += text.object->GetItems().size() + 2;
  return count;
}

void SetBack(std::vector<PageCharRecord>& records, const CJXQ_Matrix& turn) {
  if (turn.IsIdentity()) return;
  // The records were made in upright coordinates, while callers ask in those of the page; hence
  // this runs after the generator is done.
  const CJXQ_Matrix back = turn.InverseOrIdentity();
  for (PageCharRecord& record : records) {
    record.origin = back.Transform(record.origin);
    record.box = back.TransformRect(record.box);
    record.matrix = record.matrix * back;
  }
}

}  // namespace

std::unique_ptr<pdf::CharacterMapper> CJXQPDF_TextPage::MakeMapper() const {
  return use_missing_unicode_provider_ ? pdf::MakeCharacterMapper(*page_) : nullptr;
}

bool CJXQPDF_TextPage::ExtractPage() {
  // Cleared first, so that a call without a page leaves no results of an earlier one behind.
  is_extracted_ = false;
  chars_ = {};
  cached_rects_.clear();
  cached_segments_.clear();
  if (!page_) return false;
  const CJXQPDF_Document* document = page_->GetDocument();
  // The allowance grows with the file; without a document only the fixed part counts.
  base::PartialBudget work(base::limits::kContentWork +
                           base::limits::kWorkPerFileByte * (document ? document->GetFileSize() : 0));
  const base::BudgetScope scope(work);

  // Declared before `glyph_tables`, which is given a bare pointer to it, and so destroyed after
  // it.
  const std::unique_ptr<pdf::CharacterMapper> mapper = MakeMapper();
  pdf::GlyphTables glyph_tables(mapper.get());
  const std::vector<pdf::PlacedText> painted = pdf::CollectTextObjects(*page_);
  const pdf::AccentedLetters accented(painted, glyph_tables);

  const CJXQ_Matrix turn = pdf::FindTurnToUpright(painted);
  pdf::OrderedTexts texts = pdf::OrderTextObjects(*page_, turn, options_.sort_line_objects);
  std::erase_if(texts.objects,
                [&](const pdf::PlacedText& text) { return accented.IsOnlyAccents(*text.object); });
  // Has to be set before Emit, for DecideGapInsert looks up the lines in it.
  box_table_ = std::move(texts.lines);
  if (!options_.text_only) chars_.records.reserve(EstimateRecords(texts.objects));

  const auto flow = options_.compact_mode ? std::nullopt : pdf::DetectPageFlowDirection(*page_, turn);
  // Calls the virtual method, so that a derived class decides about its own gaps.
  const auto decide_gap = [this](const pdf::TextGap& gap) { return DecideGapInsert(gap); };
  pdf::CharacterGenerator generator(options_, flow, decide_gap, chars_, glyph_tables, accented);
  generator.Emit(texts.objects);
  SetBack(chars_.records, turn);
  is_extracted_ = true;
  return true;
}

pdf::GapInsert CJXQPDF_TextPage::DecideGapInsert(const pdf::TextGap& gap) const {
  return pdf::DecideGapByGeometry(gap, box_table().OnSameLine(gap.previous.object, gap.next.object));
}

pdf::GapInsert CJXQPDF_TextPageFixed::DecideGapInsert(const pdf::TextGap& gap) const {
  return pdf::DecideGapByLines(gap, box_table().OnSameLine(gap.previous.object, gap.next.object));
}

std::unique_ptr<IJXQPDF_TextPage> CJXQPDF_TextPageFactoryCreate(CJXQPDF_Page* page,
                                                                const TextPageOptions& options) {
  return std::make_unique<CJXQPDF_TextPage>(page, options);
}

std::unique_ptr<IJXQPDF_TextPage> CJXQPDF_TextPageFixedCreate(CJXQPDF_Page* page,
                                                              const TextPageOptions& options) {
  return std::make_unique<CJXQPDF_TextPageFixed>(page, options);
}
