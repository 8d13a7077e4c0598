/*
 * Each paragraph below the result root is tested for being a title by its lines, and if it is one,
 * it changes its type in place to a heading whose level follows from the font size. A paragraph of
 * two lines with clearly different sizes is split into two headings. The whole step is skipped
 * where the shared outline already holds bookmarks.
 */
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

// The outline is shared through the document memory, so it is read under its lock. Without a
// memory or an outline there are no bookmarks.
bool HasBookmarks(const CJXQDFLR_RecognizeContext& context) {
  const DocumentMemory* memory = context.options.memory;
  if (!memory || !memory->outline) return false;
  const std::scoped_lock lock(memory->outline->mutex);
  return memory->outline->HasOutlines();
}

// Table cells and three kinds of decoration are excluded. Other decorations may hold titles.
bool IsNoPlaceForTitles(const Element& element) {
  if (element.Is(StructureType::kTableHeaderCell) || element.Is(StructureType::kTableCell)) return true;
  const Decoration kind = element.GetAttr(attr::kDecoration);
  return element.Is(StructureType::kDecoration) &&
         (kind == Decoration::kFooter || kind == Decoration::kHeader || kind == Decoration::kWatermark);
}

// The lines of a paragraph that may be a title; none for any other.
StructureList TitleLinesOf(const Element& paragraph) {
  constexpr size_t kMaxLines = 2;
  StructureList lines = CollectDescendants(paragraph, StructureType::kLine);
  // One line that fails any of the conditions rules out the whole paragraph. Without lines the
  // test passes, but the empty list returned means no title as well.
  const bool is_title = lines.size() <= kMaxLines && std::ranges::all_of(lines, [](const Element* line) {
                          const auto [is_emphasized, is_numbered] = line->GetAttr(attr::kTitleFlag);
                          return is_emphasized && is_numbered && line->GetOutlineLevel() <= 0;
                        });
  if (!is_title || FindAncestorIf(paragraph, IsNoPlaceForTitles)) lines.clear();
  return lines;
}

// Needs one or two lines, as TitleLinesOf gives them.
void MakeHeading(Element& paragraph, const StructureList& lines, const DocumentMemory* memory) {
  constexpr float kSameSize = 1;  // points
  const std::optional<float> size = MeanFontSize(*lines[0]);
  if (lines.size() == 1) {
    paragraph.SetType(HeadingOfSize(memory, size));
    return;
  }
  const std::optional<float> next_size = MeanFontSize(*lines[1]);
  // Sizes can only be compared if both were found. Otherwise the paragraph becomes a heading
  // without a level below.
  const bool are_known = size && next_size && *size > 0 && *next_size > 0;
  if (are_known && std::fabs(*size - *next_size) < kSameSize) {
    paragraph.SetType(HeadingOfSize(memory, size));
    return;
  }

  // A title, and a smaller one below it.
  Element* parent = paragraph.GetOwner();
  // Splitting at child 1 parts the two lines only if they are the direct children of the
  // paragraph, and the second half needs a place among the main children of the parent.
  const bool can_split = are_known && std::ranges::equal(Children(paragraph), lines) &&
                         std::ranges::count(MainChildren(*parent), &paragraph) > 0;
  Element* second = can_split ? SplitStructureElementAt(paragraph, 1) : nullptr;
  if (!second) {
    paragraph.SetType(StructureType::kHeading);
    return;
  }
  ChildEdit(*parent).InsertAfter(paragraph, *second);
  paragraph.SetType(HeadingOfSize(memory, size));
  second->SetType(HeadingOfSize(memory, next_size));
}

}  // namespace

Status CJXQDFLR_TitleProcessor::Run(IJXQDFLR_CallBack*) {
  if (!context().result_root || context().options.reduced_analysis || HasBookmarks(context()))
    return kFinished;
  // The list is complete before anything is changed, so the second half of a split title is not
  // visited again. It has its type by then.
  for (Element* paragraph : CollectDescendants(*context().result_root, StructureType::kParagraph)) {
    const StructureList lines = TitleLinesOf(*paragraph);
    if (!lines.empty()) MakeHeading(*paragraph, lines, context().options.memory);
  }
  return kFinished;
}

}  // namespace layout
