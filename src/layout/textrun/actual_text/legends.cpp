// The line below a table that explains its symbols:
//
//   注：●标配〇选配-无此配置        (note: ● standard, 〇 optional, - not available)

#include <algorithm>

#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/page_records.h"
#include "layout/textrun/actual_text/actual_text_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using Legend = std::vector<JXQDFLR_AltTextItem>;

constexpr std::u16string_view kNote = u"注";

CJXQ_WideString TextOf(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text ? text->GetAllText() : CJXQ_WideString();
}

bool StartsAsNote(const Element& first) {
  if (!first.Is(StructureType::kSpan) || !first.IsLeaf() || Content(first).empty()) return false;
  const CJXQ_WideString text = TextOf(*Content(first)[0]);
  if (!std::u16string_view(text).starts_with(kNote)) return false;
  const CJXQ_WideString next = Content(first).size() > 1 ? TextOf(*Content(first)[1]) : CJXQ_WideString();
  const std::u16string_view rest =
      text == kNote ? std::u16string_view(next) : std::u16string_view(text).substr(kNote.size());
  return rest.starts_with(u'：') || rest.starts_with(u':');
}

// Empty if there is more in the line than text.
CJXQ_WideString TextOf(const LineEdit& line) {
  CJXQ_WideString text;
  for (const Element* child : line.children) {
    if (IsActualText(*child)) {
      text += TextOfParts(*child);
      continue;
    }
    if (!child->Is(StructureType::kSpan) || !child->IsLeaf() ||
        !std::ranges::all_of(Content(*child), &CJXQDFLR_ContentElement::IsText)) {
      return {};
    }
    for (const CJXQDFLR_ContentElement* element : Content(*child)) text += TextOf(*element);
  }
  return text;
}

// One entry of a legend: a symbol with what it means on either side of it.
struct Entry {
  std::u16string_view mark;
  size_t place;  // of `mark` in what follows the entry before
};

// What is left of the text behind the mark; nothing if its first place is another one.
std::optional<std::u16string_view> TextBehind(std::u16string_view text, const Entry& entry) {
  if (text.find(entry.mark) != entry.place) return std::nullopt;
  return text.substr(entry.place + entry.mark.size());
}

// Known meanings behind any symbols.
Legend ParseLegendByWords(std::u16string_view text) {
  Legend legend;
  for (const Entry& entry : {Entry{u"标配", 3}, Entry{u"选配", 1}, Entry{u"无此配置", 1}}) {
    const std::optional<std::u16string_view> rest = TextBehind(text, entry);
    if (!rest) return {};
    legend.push_back({CJXQ_WideString(text.substr(entry.place - 1, 1)), CJXQ_WideString(entry.mark)});
    text = *rest;
  }
  return legend;
}

// Known symbols before any meanings of two characters; the last meaning has `last_length`.
Legend ParseLegendBySymbols(std::u16string_view text, std::initializer_list<std::u16string_view> symbols,
                            size_t last_length) {
  constexpr size_t kLength = 2;  // of "注：" too
  Legend legend;
  for (const std::u16string_view symbol : symbols) {
    const std::optional<std::u16string_view> rest = TextBehind(text, {symbol, kLength});
    if (!rest) return {};
    if (!legend.empty()) legend.back().meaning = CJXQ_WideString(text.substr(0, kLength));
    legend.push_back({CJXQ_WideString(symbol), {}});
    text = *rest;
  }
  if (text.size() != last_length) return {};
  legend.back().meaning = CJXQ_WideString(text);
  return legend;
}

Legend ParseLegendByMarks(std::u16string_view text) {
  return ParseLegendBySymbols(text, {u"●", u"〇", u"-"}, 4);
}
Legend ParseLegendByChecks(std::u16string_view text) { return ParseLegendBySymbols(text, {u"√", u"×"}, 2); }

}  // namespace

void CaptureLegendLine(const LineEdit& line) {
  const DocumentMemory* memory = line.context().options.memory;
  JXQDFLR_AltTextStore* const store = memory ? memory->legends.get() : nullptr;
  if (!store || line.children.empty() || !StartsAsNote(*line.children[0])) return;
  const CJXQ_WideString text = TextOf(line);
  Legend legend;
  for (Legend (*const parse)(std::u16string_view) :
       {ParseLegendByWords, ParseLegendByMarks, ParseLegendByChecks}) {
    if (legend.empty()) legend = parse(text);
  }
  const std::optional<int> number = legend.empty() ? std::nullopt : LineNumber(line.element);
  if (!number) return;

  const int page_index = line.context().GetPageIndex();
  const CJXQ_WideString name = CJXQ_WideString::Format(u"AltText_Line_%d_%d", page_index, *number);
  int index = store->FindPage(page_index);
  if (index < 0) {
    index = static_cast<int>(store->pages.size());
    store->pages.push_back({.page_index = page_index, .lines = {}});
  }
  JXQDFLR_AltTextPage& page = store->pages[index];
  if (page.FindLine(name) < 0) page.lines.push_back({name, BoxOf(line.AsItWas()), std::move(legend)});
}

}  // namespace layout
