/*
 * Builds the names and targets that tie a mark to its place, and reads the short texts by which
 * marks and notes are recognized. NameReference puts a name on the mark and passes its target to
 * RememberLink, which stores it in the document's memory under a lock. LineNumberForNames supplies
 * a number for such names from a table of the page's lines.
 */
#include "layout/processors/notes/link_names.h"

#include <unordered_map>

#include "layout/elements/element_access.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/document_memory.h"

namespace layout {
namespace {

class NumberedLines {
 public:
  explicit NumberedLines(CJXQDFLR_RecognizeContext& context) {
    // The size is read before the line is inserted, so numbers run from 0 in the order of
    // PageLines.
    for (const CJXQDFLR_StructureElement* line : PageLines(context))
      numbers_.emplace(line, static_cast<int>(numbers_.size()));
  }
  int NumberOf(const CJXQDFLR_StructureElement& line) const {
    const auto found = numbers_.find(&line);
    return found == numbers_.end() ? static_cast<int>(numbers_.size()) : found->second;
  }

 private:
  // Keyed by address: a line that is built anew counts as unknown, even with the same content.
  std::unordered_map<const CJXQDFLR_StructureElement*, int> numbers_;
};

}  // namespace

std::string LinkName(std::string_view kind, std::initializer_list<int> numbers) {
  std::string name = "Reference_" + std::string(kind);
  for (const int number : numbers) name += '_' + std::to_string(number);
  return name;
}

int LineNumberForNames(const CJXQDFLR_StructureElement& line) {
  return line.GetRecognizeContext().PerJob<NumberedLines>().NumberOf(line);
}

// Where the display matrix has no inverse, the box is used as it is.
CJXQDFLR_DestInfo DestinationAt(const CJXQDFLR_StructureElement& element) {
  const CJXQDFLR_RecognizeContext& context = element.GetRecognizeContext();
  // Destinations are told in the page's user space.
  const CJXQDFLR_Rect box = BoxOf(element).Transformed(context.GetDisplayMatrix().InverseOrIdentity());
  return {.page_index = context.GetPageIndex(),
          .zoom_mode = pdf::ZoomMode::XYZ,
          .parameters = {box.Center().x, box.Center().y}};
}

bool RememberLink(const CJXQDFLR_RecognizeContext& context, const std::string& name,
                  CJXQDFLR_DestInfo target) {
  const DocumentMemory* memory = context.options.memory;
  if (!memory || !memory->link_targets) return false;
  // Held until the return, so that looking for the name and adding it are one step for all who
  // take this mutex.
  const std::scoped_lock lock(memory->link_targets->mutex);
  return memory->link_targets->destinations.try_emplace({.name = name}, std::move(target)).second;
}

void NameReference(CJXQDFLR_StructureElement& mark, const std::string& name, CJXQDFLR_DestInfo target) {
  mark.AppendLink({.name = name});
  RememberLink(mark.GetRecognizeContext(), name, std::move(target));
}

CJXQ_WideString PlainTextOf(const CJXQDFLR_StructureElement& span) {
  const bool is_plain = span.Is(StructureType::kSpan) && span.IsLeaf() &&
                        std::ranges::all_of(Content(span), &CJXQDFLR_ContentElement::IsText);
  return is_plain ? TextOf(Content(span)) : CJXQ_WideString();
}

CJXQ_WideString LeadingLabelOf(const CJXQDFLR_StructureElement& line) {
  const StructureSpan parts = MainChildren(line);
  if (!line.Is(StructureType::kLine) || parts.empty()) return {};
  // An actual text is read from its recognized entries; without a part list it falls to
  // PlainTextOf, which gives an empty text for it.
  const CJXQDFLR_ElementPartList* recognized =
      parts[0]->Is(StructureType::kActualText) ? parts[0]->FindPartList() : nullptr;
  CJXQ_WideString text = recognized ? recognized->CollectEntryTexts() : PlainTextOf(*parts[0]);
  if (text.empty()) return text;
  // The first character sets the kind, and the text ends before the first one of another kind:
  // "12) text" stops at the bracket.
  const NumberingKind kind = ClassifyNumberingChar(text[0]);
  text.erase(std::ranges::find_if(text, [&](char16_t c) { return ClassifyNumberingChar(c) != kind; }),
             text.end());
  return text;
}

}  // namespace layout
