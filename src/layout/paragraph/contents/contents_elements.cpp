// Builds what a record of contents stands for. The number of the page gets an element of its own, which
// refers to that page.

#include "layout/elements/element_access.h"
#include "layout/elements/link_destinations.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text/text_cuts.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/paragraph/contents/contents_recognizer.h"
#include "layout/paragraph/contents/entry_lines.h"
#include "layout/paragraph/types/line_elements.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

// ---- The number of the page

struct NumberPlace {
  // Stays null when no number can be cut out, and the other two mean nothing then.
  CJXQDFLR_StructureElement* span = nullptr;
  size_t start = 0, length = 0;  // in the text of the span
};

// The whole rest of the text in which the number begins, or the number if it goes on in the next texts.
NumberPlace FindNumber(const Line& line) {
  const ContentsLineInfo& info = line.contents_info;
  if (info.number_run < 0 || info.number_run >= std::ssize(line.text_runs)) return {};
  const IJXQDFLR_Element* text = line.text_runs[info.number_run].element;
  CJXQDFLR_StructureElement* span = text ? text->GetOwner() : nullptr;
  // Only a span of text directly under the element of the line is accepted, as it is the one that
  // will be cut.
  if (!span || !span->Is(StructureType::kSpan) || span->GetOwner() != line.element ||
      span->GetContentsKind() != ContentsKind::kTextRun) {
    return {};
  }
  const SpanText content(*span);
  // Maps the recorded position, counted within one text, to the characters of the span, which may
  // be made of several texts.
  const auto begins_number = [&](const SpanText::Origin& origin) {
    return origin.element == text && origin.index >= info.number_char;
  };
  const auto first = std::ranges::find_if(content.origins, begins_number);
  if (first == content.origins.end()) return {};
  const size_t start = first - content.origins.begin();
  const size_t rest = std::find_if_not(first, content.origins.end(), begins_number) - first;
  const CJXQ_WideString number = CJXQ_WideString::Format(u"%d", info.number);
  // For 123 with "12" at the end of this text and "3" in the next, the rest is 2 but the span goes
  // on with "123", so the length becomes 3.
  const bool goes_on =
      number.size() > rest && std::u16string_view(content.text).substr(start).starts_with(number);
  return {span, start, goes_on ? number.size() : rest};
}

// Of all lines of an item, without the number.
CJXQ_WideString TitleOf(const Block& block, CJXQDFLR_IntRange item) {
  CJXQ_WideString title;
  for (int i = item.begin; i < item.end; ++i) {
    const TociInfo* info = block.lines[i]->element->FindAttr(attr::kTociInfo);
    // A title stored with the element is preferred to the text of the line. Lines are joined with
    // nothing between them.
    title += info ? info->title : block.lines[i]->run_text;
  }
  return title;
}

void RegisterPageReference(const Block& block, CJXQDFLR_IntRange item, int index,
                           CJXQDFLR_StructureElement& label) {
  const ContentsLineInfo& info = block.lines[index]->contents_info;
  const std::string name = "Reference" + std::to_string(index) + "_" + std::to_string(info.number);
  label.AppendLink({.name = name});

  const DocumentMemory* memory = block.context->options.memory;
  // Without a store the label keeps its link, but no destination is recorded for it.
  if (!memory || !memory->link_targets) return;
  CJXQDFLR_DestStore& targets = *memory->link_targets;
  // The store has its own mutex, held to the end of the function, so the entry is complete before
  // another holder can see it.
  const std::lock_guard lock(targets.mutex);
  // Page numbers count from 1 and indices from 0: page 12 becomes index 11, and 0 stays at 0
  // instead of turning negative.
  targets.destinations[{.name = name}] = {.page_index = std::max(info.number - 1, 0),
                                          .zoom_mode = pdf::ZoomMode::Fit,
                                          .from_contents = true,
                                          .contents_page = block.context->GetPageIndex(),
                                          .title = TitleOf(block, item),
                                          .number_text = info.number_text,
                                          .is_roman = info.is_roman};
}

void SplitPageNumberLabel(const Block& block, CJXQDFLR_IntRange item, int index) {
  const Line& line = *block.lines[index];
  const CJXQPDF_Document* document = block.context->page.GetDocument();
  // A number beyond the count of pages can't be a page of this document, so its line stays uncut
  // and gets no link.
  if (!document || line.contents_info.number < 0 || line.contents_info.number > document->GetPageCount())
    return;
  const auto [span, start, length] = FindNumber(line);
  if (!span) return;
  const size_t end = start + length, whole = TextOf(*span).size();
  // The title, the number and what follows it. In a text of 20 characters with a number of 2 at
  // 17, the pieces are 17, 2 and 1 long.
  const SpanPiece pieces[] = {{start}, {length, StructureType::kReference}, {whole - end}};
  bool is_title = true;
  for (CJXQDFLR_StructureElement* piece : CutSpan(*span, pieces)) {
    if (piece->Is(StructureType::kReference)) {
      RegisterPageReference(block, item, index, *piece);
      is_title = false;
    }
    // The pieces before the number keep their baseline. From the number on, it is narrowed to the
    // box of the piece along the line, while its place across the line is kept.
    CJXQDFLR_Rect* baseline = is_title ? nullptr : piece->FindAttr(attr::kBaseline);
    if (!baseline) continue;
    *baseline = CJXQDFLR_Rect::FromRanges(block.frame.LineAxis(), block.frame.Along(BoxOf(*piece)),
                                          block.frame.Across(*baseline));
  }
}

// ---- Single entries

// Whether a line that stands alone belongs to contents all the same: in a frame of its own, or as the only
// text of the page.
bool IsContentsByItself(const Block& block, const Line& line) {
  const CJXQDFLR_StructureElement& section = *block.element;
  // In a decoration the block must be all there is in its section, and its first line must have no
  // leader.
  if (section.GetContents().Count() == 1 && HasAncestorOfType(section, StructureType::kDecoration) &&
      !block.lines.front()->has_leader) {
    return true;
  }
  const CJXQDFLR_StructureElement* root = block.context->result_root;
  if (section.GetContents().Count() >= 3 || !root) return false;
  const auto sections = std::ranges::count_if(
      Children(*root), [](const auto* child) { return child->Is(StructureType::kSection); });
  // Elsewhere the page must consist of one section, with fewer than three elements in it, and the
  // line needs both a leader and a number.
  return sections == 1 && line.has_leader && HasPageReference(line);
}

}  // namespace

// The cast is not checked, so the record must be one of contents. All numbers are split off before
// the group is built.
void CJXQDFLR_TBPTOCRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  const auto& contents = static_cast<const CJXQDFLR_TBPTOCRecord&>(record);
  const bool is_one_line = contents.segments.size() == 1 && contents.segments.front().lines.Length() == 1;
  // A lone line that nothing else confirms becomes a paragraph, and its number is neither cut off
  // nor linked.
  if (is_one_line && !record.is_nested && !IsContentsByItself(block_, *block_.lines[record.lines.begin])) {
    elements.push_back(&PlainElementFromLines(block_, record.lines, StructureType::kParagraph));
    return;
  }
  StructureList items;
  for (const CJXQDFLR_ListSegment& entry : contents.segments) {
    for (const CJXQDFLR_IntRange lines : entry.items) {
      // FindNumber needs the spans directly under their lines, so the numbers are split off before
      // the lines are handed over to make the item. Every line of an item registers the title of
      // the whole item.
      for (int i = lines.begin; i < lines.end; ++i) SplitPageNumberLabel(block_, lines, i);
      items.push_back(&PlainElementFromLines(block_, lines, StructureType::kContentsItem));
    }
  }
  elements.push_back(&PlainGroup(block_, std::move(items), StructureType::kContents));
}

}  // namespace layout
