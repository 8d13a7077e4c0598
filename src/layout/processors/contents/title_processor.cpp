#include "layout/processors/contents/title_processor.h"

#include <mutex>

#include "layout/elements/document_outline.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/structure_split.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool HasBookmarks(const CJXQDFLR_RecognizeContext& context) {
  const DocumentMemory* memory = context.options.memory;
  if (!memory || !memory->outline) return false;
  const std::scoped_lock lock(memory->outline->mutex);
  return memory->outline->HasOutlines();
}

bool IsNoPlaceForTitles(const Element& element) {
  if (element.Is(StructureType::kTableHeaderCell) || element.Is(StructureType::kTableCell)) return true;
  const Decoration kind = element.GetAttr(attr::kDecoration);
  return element.Is(StructureType::kDecoration) &&
         (kind == Decoration::kFooter || kind == Decoration::kHeader || kind == Decoration::kWatermark);
}

// The lines of a paragraph that may be a title; none for any other.
StructureList TitleLinesOf(const Element& paragraph) {
  constexpr size_t kMostLines = 2;
  StructureList lines = CollectChildrenOfKind(paragraph, StructureType::kLine);
  const bool is_title = lines.size() <= kMostLines && std::ranges::all_of(lines, [](const Element* line) {
                          const auto [is_emphasized, is_numbered] = line->GetAttr(attr::kTitleFlag);
                          return is_emphasized && is_numbered && line->GetOutlineLevel() <= 0;
                        });
  if (!is_title || FindAncestorIf(paragraph, IsNoPlaceForTitles)) lines.clear();
  return lines;
}

StructureType HeadingFor(std::optional<float> size) {
  if (!size || !(*size > 0)) return StructureType::kHeading;
  if (*size >= 21.8f) return StructureType::kHeading1;
  if (*size >= 15.8f) return StructureType::kHeading2;
  if (*size >= 13.8f) return StructureType::kHeading3;
  return *size >= 11.8f ? StructureType::kHeading4 : StructureType::kHeading5;
}

void MakeHeading(Element& paragraph, const StructureList& lines) {
  constexpr float kSameSize = 1;
  const std::optional<float> size = MeanFontSize(*lines[0]);
  if (lines.size() == 1) {
    paragraph.SetType(HeadingFor(size));
    return;
  }
  const std::optional<float> next_size = MeanFontSize(*lines[1]);
  const bool are_known = size && next_size && *size > 0 && *next_size > 0;
  if (are_known && std::fabs(*size - *next_size) < kSameSize) {
    paragraph.SetType(HeadingFor(size));
    return;
  }

  // A title, and a smaller one below it.
  Element* parent = paragraph.GetOwner();
  const bool can_split = are_known && std::ranges::equal(Children(paragraph), lines) &&
                         std::ranges::count(MainChildren(*parent), &paragraph) > 0;
  Element* second = can_split ? SplitStructureElementAt(paragraph, 1) : nullptr;
  if (!second) {
    paragraph.SetType(StructureType::kHeading);
    return;
  }
  ChildEdit(*parent).InsertAfter(paragraph, *second);
  paragraph.SetType(HeadingFor(size));
  second->SetType(HeadingFor(next_size));
}

}  // namespace

Status CJXQDFLR_TitleProcessor::Run(IJXQDFLR_CallBack*) {
  if (!context().result_root || context().options.reduced_analysis || HasBookmarks(context()))
    return kFinished;
  for (Element* paragraph : CollectChildrenOfKind(*context().result_root, StructureType::kParagraph)) {
    const StructureList lines = TitleLinesOf(*paragraph);
    if (!lines.empty()) MakeHeading(*paragraph, lines);
  }
  return kFinished;
}

}  // namespace layout
