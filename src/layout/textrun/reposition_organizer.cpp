/*
 * Puts the texts of a run into the order in which a text walker passes them, and cuts the run
 * where the walk steps back. Process chooses the runs of a line; RepositionRun sorts and walks the
 * content, has CutAtJumps split texts that go on behind a jump, and stores the pieces as the run's
 * new children. A run without a back step keeps its children as they were.
 */
#include "layout/textrun/reposition_organizer.h"

#include <ranges>
#include <unordered_map>
#include <unordered_set>

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/input/text_element_walker.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

std::vector<CJXQDFLR_TextWalkItem> WalkRun(const ElementList& content, BlockOrientation orientation) {
  // Sorted content starts at the right here. It is walked from the left, and the items are then
  // turned round into reading order.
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

// The pieces of each text that goes on behind a jump. It is one stretch of the walk.
using CutTexts = std::unordered_map<const IJXQDFLR_Element*, ElementList>;

CutTexts CutAtJumps(const std::vector<CJXQDFLR_TextWalkItem>& items) {
  CutTexts pieces;
  std::vector<int> places;
  const CJXQDFLR_TextWalkItem* last = nullptr;
  const auto cut_last = [&] {
    if (places.empty()) return;
    std::ranges::sort(places);
    pieces[last->element] = CutTextAt(*AsTextElement(last->element->AsContentElement()), places);
    places.clear();
  };
  bool has_jumped = false;
  for (const CJXQDFLR_TextWalkItem& item : items) {
    // The jump is remembered across items without an element, until the next text is reached.
    has_jumped |= item.kind == WalkItemKind::kBackStep;
    if (!item.element) continue;
    if (last && last->element != item.element) {
      cut_last();
    } else if (last && has_jumped) {
      // The cut falls at the higher of the two starts, whichever was walked first: going from 3 to
      // 7 or from 7 to 3 both cut at 7.
      places.push_back(std::max(last->range.begin, item.range.begin));
    }
    last = &item;
    has_jumped = false;
  }
  cut_last();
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
    // Finds the last piece that begins at or before the item: with pieces from 0, 4 and 9, an item
    // at 5 belongs to the one from 4.
    const auto next = std::ranges::upper_bound(
        cut->second, item.range.begin, {},
        [](const CJXQDFLR_ContentElement* piece) { return piece->GetCharIntRange().begin; });
    return next == cut->second.begin() ? *next : *std::prev(next);
  };
  ElementList ordered;
  std::vector<int> jumps;
  std::unordered_set<const IJXQDFLR_Element*> walked;
  for (const CJXQDFLR_TextWalkItem& item : items) {
    // The number of children so far is the index of the first one behind the jump.
    if (item.kind == WalkItemKind::kBackStep) jumps.push_back(static_cast<int>(ordered.size()));
    if (!item.element) continue;
    walked.insert(item.element);
    if (ordered.empty() || ordered.back() != piece_at(item)) ordered.push_back(piece_at(item));
  }
  // The walk passes over texts without characters.
  std::ranges::copy_if(content, std::back_inserter(ordered),
                       [&](const CJXQDFLR_ContentElement* element) { return !walked.contains(element); });
  // The jumps count places in the new order, so it must be stored before the cut. Texts added last
  // do not shift them.
  StoreChildren(run, std::move(ordered));
  line.CutAt(run, jumps);
}

}  // namespace

void CJXQDFLR_TextRun_RepositionOrganizer::Process(LineEdit& line) {
  if (line.element.GetOrientation().GetRotation() == BlockRotation::kOblique) return;
  const bool has_scripts = line.OldTraits() & (kClusterScripts | kRightToLeft);
  for (Element* run : StructureList(line.children)) {
    if (run->GetContentsKind() != ContentsKind::kTextRun || run->Is(StructureType::kCluster)) continue;
    // Thai and Arabic runs keep their order. The line's traits are asked first, so other lines are
    // spared the look at each run.
    if (has_scripts && (IsThaiTextBlock(*run) || IsArabicTextBlock(*run))) continue;
    RepositionRun(line, *run);
  }
}

}  // namespace layout
