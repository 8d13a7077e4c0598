/*
 * Gathers bits for the kinds of content found in the result tree and hands them to the callback.
 * Four stages look at glyphs, at graphics read as text, at detected elements and at tables that
 * carry on from the page before, and add their bits to state_->flags. The fifth stage reports the
 * sum, so it has to stay last. The helpers take result_root as given; Run checks it before any
 * stage is set up.
 */
#include "layout/processors/event_report.h"

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/page_records.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using Options = CJXQDFLR_RecognizeOptions;

// Gives at most one bit, from the first test that fits. A figure with none of the listed
// decorations falls through to the end and yields 0 unless its type counts as a heading.
int FlagOfDetected(const Element& element, const Options& options) {
  const StructureType type = element.GetType();
  if (type == StructureType::kFormula) return event_flag::kFormula;
  if (type == StructureType::kFigure) {
    if (IsDecoratedAs(element, {Decoration::kBarCode, Decoration::kQrCode, Decoration::kStamp}))
      return event_flag::kCodeOrStamp;
    if (IsDecoratedAs(element, {Decoration::kAxisChart, Decoration::kFlowChart, Decoration::kPieChart}))
      return event_flag::kChart;
  }
  if (type == StructureType::kTable && IsDecoratedAs(element, {Decoration::kBorderlessTable}))
    return event_flag::kBorderlessTable;
  if (type == StructureType::kDecoration &&
      IsDecoratedAs(element, {Decoration::kFootNote, Decoration::kBibliography})) {
    return event_flag::kNotes;
  }
  // Headings count only while a heading model is chosen in the options.
  const bool is_heading = IsHeadingType(type);
  return is_heading && options.heading_model != 0 ? event_flag::kHeading : 0;
}

// The mark decides about the element itself, not about its children: an unmarked group still
// passes on the bits of detected elements below it.
int FlagsOfDetected(const Element& element, const Options& options) {
  int flags = element.marks.detected ? FlagOfDetected(element, options) : 0;
  for (const Element* child : Children(element)) flags |= FlagsOfDetected(*child, options);
  return flags;
}

// Whether the provider knows the text of a character that the element shows.
bool IsReadFromGlyphs(const CJXQDFLR_ContentElement& element, UnicodeProvider& provider) {
  // Each step may come out null: the element is no text, has no text object or the object has no
  // font. All of these end in false at the check of the font.
  const auto* text = ElementCast<CJXQDFLR_TextElement>(&element);
  const CJXQPDF_TextObject* object = text ? GetElementTextObject(element) : nullptr;
  const CJXQPDF_Font* font = object ? object->GetFont() : nullptr;
  if (!font) return false;
  const CJXQDFLR_IntRange range = text->GetCharIntRange();
  for (int i = range.begin; i < range.end; ++i) {
    // Negative codes are never put to the provider. The first character that it has read settles
    // the answer.
    if (text->GetCharCode(i) >= 0 && provider.IsOcrApplied(*font, text->GetCharCode(i))) return true;
  }
  return false;
}

bool HasReadGlyphs(CJXQDFLR_RecognizeContext& context) {
  UnicodeProvider* provider = FontUtilsOf(context).unicode_provider.get();
  // The provider is tested before the search, since the lambda dereferences it.
  return context.options.glyph_text != GlyphTextSource::kNone && provider &&
         std::ranges::any_of(GetContentElementsDeep(*context.result_root),
                             [&](const auto* element) { return IsReadFromGlyphs(*element, *provider); });
}

bool HasReadGraphics(const CJXQDFLR_RecognizeContext& context) {
  if (context.options.line_ocr == Options::kLineOcrOff) return false;
  const StructureList texts = CollectDescendants(*context.result_root, StructureType::kActualText);
  return std::ranges::any_of(texts, [](const Element* text) {
    const ElementList content = GetContentElementsDeep(*text);
    // A text without content must not count, but all_of would hold for it. One element that is
    // neither image nor path is enough to rule the text out.
    return !content.empty() && std::ranges::all_of(content, [](const auto* element) {
      return element->IsImage() || element->IsPath();
    });
  });
}

bool HasContinuedTable(const CJXQDFLR_RecognizeContext& context) {
  const DocumentMemory* memory = context.options.memory;
  const int page_index = context.GetPageIndex();
  // Page 0 has no page before it, so the history is not asked there.
  if (!context.options.continue_tables || !memory || !memory->history || page_index <= 0) return false;
  const JXQDFLR_CrossPageRecord* last_page = memory->history->FindPage(page_index - 1);
  if (!last_page) return false;
  return std::ranges::any_of(
      CollectDescendants(*context.result_root, StructureType::kTable), [&](const Element* table) {
        const std::array<int, 3>* keys = table->FindAttr(attr::kCrossUKey);
        // Compares the first of the table's three numbers with the keys recorded for the page
        // before. A table without the attribute has no keys and does not count.
        return keys && std::ranges::find(last_page->tables, (*keys)[0], &CJXQ_TableAttribute::key) !=
                           last_page->tables.end();
      });
}

}  // namespace

Status CJXQDFLR_EventTrackingProcessor::Run(IJXQDFLR_CallBack* callback) {
  // Without a callback there is nobody to report to, which counts as done and not as a failure.
  if (!callback || !context().result_root) return kFinished;
  // Only sets bits, so a stage that finds nothing leaves those of earlier stages alone.
  const auto note = [this](bool is_there, int flag) { state_->flags |= is_there ? flag : 0; };
  return RunStages(state_->cursor,
                   {[&] { note(HasReadGlyphs(context()), event_flag::kReadGlyphs); },
                    [&] { note(HasReadGraphics(context()), event_flag::kReadGraphics); },
                    [&] { state_->flags |= FlagsOfDetected(*context().result_root, context().options); },
                    [&] { note(HasContinuedTable(context()), event_flag::kContinuedTable); },
                    [&] { callback->ReportEventFlags(state_->flags); }},
                   callback);
}

}  // namespace layout
