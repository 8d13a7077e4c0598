// Looks up symbols at the start of lines in the document's legends.

#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/page_records.h"
#include "layout/processors/supplement/supplement.h"

namespace layout {
namespace {

// Null without a document memory and also when the memory holds no legends. ApplyAltTextIndex
// dereferences the result unchecked, so it may run just where HasLegends is true.
const JXQDFLR_AltTextStore* LegendsOf(const CJXQDFLR_RecognizeContext& context) {
  const DocumentMemory* memory = context.options.memory;
  return memory ? memory->legends.get() : nullptr;
}

// Legends hold for the pages that follow them; on a page the lowest one above the line counts.
std::optional<AltTextIndex> FindInLegends(const JXQDFLR_AltTextStore& legends, int page, float line_top,
                                          char16_t symbol) {
  // The caller hands over one UTF-16 unit, so an entry with a symbol of two units or more cannot
  // match.
  const auto explains = [symbol](const JXQDFLR_AltTextItem& item) {
    return item.symbol.size() == 1 && item.symbol[0] == symbol;
  };
  // Backwards, so that the nearest legend page wins, which needs the pages stored in ascending
  // order. With pages 2, 5 and 9 and a line on page 6, page 9 is skipped and 5 is searched before
  // 2. The index returned is the place in the store, not the page number.
  for (int i = static_cast<int>(legends.pages.size()) - 1; i >= 0; --i) {
    if (legends.pages[i].page_index > page) continue;
    const std::vector<JXQDFLR_AltTextLine>& lines = legends.pages[i].lines;
    for (int j = static_cast<int>(lines.size()) - 1; j >= 0; --j) {
      const auto found = std::ranges::find_if(lines[j].items, explains);
      if (found != lines[j].items.end() && lines[j].box.bottom > line_top)
        return AltTextIndex{i, j, static_cast<int>(found - lines[j].items.begin())};
    }
  }
  return std::nullopt;
}

// The texts of the parts that the first element shows.
CJXQ_WideString TextOfFirst(const CJXQDFLR_StructureElement& span, const CJXQDFLR_ContentElement& first) {
  // Any other type gives an empty text, on which the caller leaves the line alone.
  if (span.Is(StructureType::kSpan)) return first.GetText();
  const CJXQDFLR_ElementPartList* parts = span.FindPartList();
  return span.Is(StructureType::kActualText) && parts ? parts->CollectEntryTexts() : CJXQ_WideString();
}

}  // namespace

bool HasLegends(const Supplement& supplement) { return LegendsOf(supplement.context()); }

void ApplyAltTextIndex(Supplement& supplement, CJXQDFLR_StructureElement& line) {
  if (MainChildren(line).empty() || !MainChildren(line)[0]->IsLeaf()) return;
  CJXQDFLR_StructureElement& span = *MainChildren(line)[0];
  const ElementSpan content = Content(span);
  if (content.empty()) return;
  const CJXQ_WideString text = TextOfFirst(span, *content[0]);
  if (text.empty()) return;
  const std::optional<AltTextIndex> place = FindInLegends(
      *LegendsOf(supplement.context()), supplement.context().GetPageIndex(), BoxOf(line).top, text[0]);
  if (!place) return;
  // A lone element is not cut: the whole span takes the index, even when more text follows the
  // symbol in it.
  if (content.size() == 1) {
    span.SetAttr(attr::kAltTextIndex, *place);
    return;
  }
  // Such a span is kept whole, and marked just when the parts within the box of its first element
  // come to exactly one.
  if (span.Is(StructureType::kActualText)) {
    const CJXQDFLR_ElementPartList* parts = span.FindPartList();
    if (parts && parts->CollectTextsInRect(BoxOf(*content[0])).size() == 1)
      span.SetAttr(attr::kAltTextIndex, *place);
    return;
  }

  // The symbol gets a span for itself.
  ElementList rest(content.begin(), content.end());
  CJXQDFLR_ContentElement* symbol = rest.front();
  if (text.size() == 1) {
    rest.erase(rest.begin());
  } else {
    CJXQDFLR_TextElement* first = AsTextElement(symbol);
    if (!first) return;
    const CJXQDFLR_IntRange characters = first->GetCharIntRange();
    int begin = characters.begin;
    while (begin < characters.end && first->GetCharText(begin).size() != 1) ++begin;
    if (begin == characters.begin || begin == characters.end) return;
    symbol = &first->SplitOffHead(begin);
  }
  CJXQDFLR_StructureElement& first_span = NewLeaf(supplement.context(), StructureType::kSpan, {symbol},
                                                  span.GetContentsKind(), span.GetOrientation());
  first_span.CopyAttrsFrom(span);
  // Set after the copy, so that no copied value replaces it.
  first_span.SetAttr(attr::kAltTextIndex, *place);
  // Something is left for the old span, since a span with one element returned above.
  StoreChildren(span, std::move(rest));
  ChildEdit(line).InsertBefore(span, first_span);
}

}  // namespace layout
