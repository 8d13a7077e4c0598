#include "layout/textrun/reposition_organizer.h"

#include <ranges>
#include <unordered_map>

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/input/text_element_walker.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

std::vector<CJXQDFLR_TextWalkItem> WalkRun(const ElementList& content, BlockOrientation orientation) {
  if (orientation == BlockOrientation(BlockRotation::kUpright, WritingDirection::kRightToLeft)) {
    const ElementList from_the_left(content.rbegin(), content.rend());
    std::vector<CJXQDFLR_TextWalkItem> items =
        CreateTextElementWalker(from_the_left, PageDirection::kRight).WalkToEnd();
    std::ranges::reverse(items);
    return items;
  }
  const bool runs_right = orientation.GetWritingDirection() == WritingDirection::kLeftToRight;
  return CreateTextElementWalker(content, runs_right ? PageDirection::kRight : orientation.GetDirectionCode())
      .WalkToEnd();
}

// The pieces of each text that goes on behind a jump.
using CutTexts = std::unordered_map<const IJXQDFLR_Element*, ElementList>;

CutTexts CutAtJumps(const std::vector<CJXQDFLR_TextWalkItem>& items) {
  std::unordered_map<const IJXQDFLR_Element*, std::vector<int>> places;
  const CJXQDFLR_TextWalkItem* last = nullptr;
  bool has_jumped = false;
  for (const CJXQDFLR_TextWalkItem& item : items) {
    has_jumped |= item.kind == WalkItemKind::kBackStep;
    if (!item.element) continue;
    if (has_jumped && last && last->element == item.element) {
      places[item.element].push_back(std::max(last->range.begin, item.range.begin));
    }
    last = &item;
    has_jumped = false;
  }
  CutTexts pieces;
  for (auto& [element, cuts] : places) {
    std::ranges::sort(cuts);
    CJXQDFLR_TextElement& text = *AsTextElement(const_cast<IJXQDFLR_Element*>(element)->AsContentElement());
    pieces[element] = CutTextAt(text, cuts);
  }
  return pieces;
}

void RepositionRun(LineEdit& line, Element& run) {
  ElementList content(Content(run).begin(), Content(run).end());
  if (content.empty()) return;
  SortElementsByOrientation(content, line.FrameOf(run), kLineStart);
  const std::vector<CJXQDFLR_TextWalkItem> items = WalkRun(content, run.GetOrientation());
  if (std::ranges::count(items, WalkItemKind::kBackStep, &CJXQDFLR_TextWalkItem::kind) == 0) return;

  const CutTexts cut_texts = CutAtJumps(items);
  const auto piece_at = [&](const CJXQDFLR_TextWalkItem& item) {
    const auto cut = cut_texts.find(item.element);
    if (cut == cut_texts.end()) return item.element->AsContentElement();
    const auto next = std::ranges::upper_bound(
        cut->second, item.range.begin, {},
        [](const CJXQDFLR_ContentElement* piece) { return piece->GetCharIntRange().begin; });
    return next == cut->second.begin() ? *next : *std::prev(next);
  };
  ElementList ordered;
  std::vector<int> jumps;
  for (const CJXQDFLR_TextWalkItem& item : items) {
    if (item.kind == WalkItemKind::kBackStep) {
      jumps.push_back(static_cast<int>(ordered.size()));
    } else if (item.element && (ordered.empty() || ordered.back() != piece_at(item))) {
      ordered.push_back(piece_at(item));
    }
  }
  // The walk passes over texts without characters.
  for (CJXQDFLR_ContentElement* element : content) {
    const bool was_walked = std::ranges::count(items, element, [](const CJXQDFLR_TextWalkItem& item) {
      return item.element ? item.element->AsContentElement() : nullptr;
    });
    if (!was_walked) ordered.push_back(element);
  }
  StoreChildren(run, std::move(ordered));
  line.CutAt(run, jumps);
}

}  // namespace

void CJXQDFLR_TextRun_RepositionOrganizer::Process(LineEdit& line) {
  if (line.element.GetOrientation().GetRotation() == BlockRotation::kOblique) return;
  const bool has_scripts = line.Traits() & (kClusterScripts | kRightToLeft);
  for (Element* run : StructureList(line.children)) {
    if (run->GetContentsKind() != ContentsKind::kTextRun || run->Is(StructureType::kCluster)) continue;
    if (has_scripts && (IsThaiTextBlock(*run) || IsArabicTextBlock(*run))) continue;
    RepositionRun(line, *run);
  }
}

}  // namespace layout
