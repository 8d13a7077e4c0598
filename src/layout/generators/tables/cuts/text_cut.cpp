/*
 * Divides texts at the edges of a box in two steps: the first reports which texts fall into
 * pieces, and the second builds a new list from that, so the given list stays as it was.
 */
#include "layout/generators/tables/cuts/text_cut.h"

#include <unordered_map>

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"

namespace layout {

std::vector<TextCut> SplitTextElementsAtRect(ElementSpan elements, const CJXQDFLR_Rect& box) {
  std::vector<TextCut> cuts;
  for (CJXQDFLR_ContentElement* element : elements) {
    CJXQDFLR_TextElement* const text = AsTextElement(element);
    const std::optional<TextPieces> found = text ? CutText(*text, box) : std::nullopt;
    if (!found) continue;
    TextCut cut{element, {}};
    // This order is also the order of the pieces in the new list.
    for (CJXQDFLR_TextElement* piece : {found->before, found->inside, found->after}) {
      if (piece) cut.pieces.push_back(piece);
    }
    // With a single piece nothing was divided, so the text itself stays.
    if (cut.pieces.size() > 1) cuts.push_back(std::move(cut));
  }
  return cuts;
}

ElementList ReplaceByPieces(ElementSpan elements, std::span<const TextCut> cuts) {
  // Keyed by the element's address; of two cuts for one text, emplace keeps the first.
  std::unordered_map<const CJXQDFLR_ContentElement*, const TextCut*> cut_of;
  for (const TextCut& cut : cuts) cut_of.emplace(cut.text, &cut);
  ElementList result;
  for (CJXQDFLR_ContentElement* element : elements) {
    const auto cut = cut_of.find(element);
    if (cut == cut_of.end()) {
      result.push_back(element);
    } else {
      result.insert(result.end(), cut->second->pieces.begin(), cut->second->pieces.end());
    }
  }
  return result;
}

}  // namespace layout
