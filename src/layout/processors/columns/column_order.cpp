#include <algorithm>

#include "base/text/unicode_records.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/columns/column_facts.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {
namespace {

// Whether the text is Arabic or Hebrew, but for a few words.
bool ReadsFromRight(const CJXQDFLR_StructureElement& element) {
  int from_left = 0, from_right = 0;
  ForEachContentElement(element, [&](CJXQDFLR_ContentElement& content) {
    const CJXQDFLR_TextElement* text = AsTextElement(&content);
    if (!text) return;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      const base::BidiClass direction = GetUnicodeBidiClass(text->GetCharCodePoint(i));
      from_left += direction == base::BidiClass::L;
      from_right += direction == base::BidiClass::R || direction == base::BidiClass::AL;
    }
  });
  return from_right > 2 * from_left;
}

}  // namespace

Visit StepOrderColumns(CJXQDFLR_StructureElement& element, ColumnWork&) {
  const bool has_columns = element.Is(StructureType::kColumnSet) ||
                           (element.Is(StructureType::kGroup) && ChildrenAllLackRowSpan(element));
  if (!has_columns || GetColumnWritingMode(element) != WritingDirection::kLeftToRight ||
      !ReadsFromRight(element)) {
    return Visit::kDescend;
  }
  StructureList columns = TakeChildren(element);
  std::ranges::reverse(columns);
  StoreChildren(element, columns);
  std::erase_if(columns, [](const auto* column) { return !column->HasAttr(attr::kRowColSpan); });
  NumberColumns(columns);
  return Visit::kDescend;
}

}  // namespace layout
