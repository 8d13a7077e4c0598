#include "layout/processors/detected_headings/heading_blocks.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsListPart(const Element& element) {
  return element.Is(StructureType::kList) || element.Is(StructureType::kListItem) ||
         element.Is(StructureType::kCaption);
}
bool IsHeadingBlock(const Element& element) { return IsHeadingType(element.GetType()); }

template <class T>
void CopyAttr(const Element& from, Element& to, AttrKey<T> key) {
  if (const T* value = from.FindAttr(key)) to.SetAttr(key, *value);
}

Element& NewParagraphLike(const Element& old, StructureList lines) {
  Element& paragraph = NewGroup(old.GetRecognizeContext(), StructureType::kParagraph, std::move(lines),
                                old.GetContentsKind(), old.GetOrientation());
  CopyAttr(old, paragraph, attr::kLineAlignment);
  CopyAttr(old, paragraph, attr::kWritingMode);
  CopyAttr(old, paragraph, attr::kDropCap);
  return paragraph;
}

void SplitParagraphAroundHeading(Element& line, Element& paragraph) {
  const StructureSpan lines = MainChildren(paragraph);
  const auto place = std::ranges::find(lines, &line);
  Element* owner = paragraph.GetOwner();
  if (lines.size() < 2 || place == lines.end() || !owner) return;
  StructureList before(lines.begin(), place), after(place + 1, lines.end());
  ChildEdit siblings(*owner);
  if (std::ranges::find(siblings.items, &paragraph) == siblings.items.end()) return;
  StoreChildren(paragraph, StructureList{&line});
  if (!after.empty()) siblings.InsertAfter(paragraph, NewParagraphLike(paragraph, std::move(after)));
  if (!before.empty()) siblings.InsertBefore(paragraph, NewParagraphLike(paragraph, std::move(before)));
}

// In reading order.
void TakeListApart(Element& element, StructureList& leaves) {
  if (!IsListPart(element) || element.IsLeaf()) {
    leaves.push_back(&element);
    return;
  }
  for (Element* child : TakeChildren(element)) TakeListApart(*child, leaves);
  Retire(element);
}

void DissolveListAroundHeading(Element& part) {
  Element* list = &part;
  while (list->GetOwner() && IsListPart(*list->GetOwner())) list = list->GetOwner();
  Element* owner = list->GetOwner();
  if (!owner) return;
  ChildEdit siblings(*owner);
  const auto place = std::ranges::find(siblings.items, list);
  if (place == siblings.items.end()) return;
  const ContentsKind kind = owner->GetContentsKind();
  const BlockOrientation orientation = list->GetOrientation();
  StructureList blocks;
  TakeListApart(*list, blocks);
  for (Element*& block : blocks) {
    if (IsBlockType(block->GetType())) continue;
    block = &NewGroup(owner->GetRecognizeContext(), StructureType::kParagraph, {block}, kind, orientation);
  }
  siblings.items.insert(siblings.items.erase(place), blocks.begin(), blocks.end());
}

}  // namespace

void SeparateHeading(const HeadingCandidate& heading) {
  Element& line = *heading.element;
  Element* block = line.GetOwner();
  if (!heading.is_heading || !line.Is(StructureType::kLine) || !block) return;
  if (block->Is(StructureType::kParagraph) && heading.line_count != 1) {
    SplitParagraphAroundHeading(line, *block);
  } else if (block->Is(StructureType::kListItem) || block->Is(StructureType::kCaption)) {
    DissolveListAroundHeading(*block);
  }
}

void AppendHeadingRecords(const std::vector<HeadingCandidate*>& headings,
                          const std::vector<HeadingCandidate*>& items, int page_index,
                          CJXQDFLR_OutlineData& outline) {
  constexpr size_t kMaxRecords = 6144;
  if (outline.has_too_many_headings) return;
  const auto note = [page_index](const HeadingCandidate& line, Element& element, int level, auto& records) {
    element.marks.recorded = true;
    JXQDFLR_HeadingCandidate& record = records.emplace_back(line);
    record.page_index = page_index;
    record.level = level;
    record.element_serial = element.GetSerial();
  };
  for (const HeadingCandidate* line : headings) {
    Element* element = line->element->Is(StructureType::kLine) ? line->element->GetOwner() : line->element;
    if (!element || !(element->Is(StructureType::kParagraph) || IsHeadingBlock(*element))) continue;
    element->marks.heading_role = line->near_figure == Nearness::kCaption  ? HeadingRole::kFigureCaption
                                  : line->near_table == Nearness::kCaption ? HeadingRole::kTableCaption
                                                                           : HeadingRole::kHeading;
    note(*line, *element, line->level, outline.headings);
  }
  for (const HeadingCandidate* line : items) {
    Element* element = line->element;
    if (element->Is(StructureType::kLine)) {
      Element* block = element->GetOwner();
      if (!block || IsHeadingBlock(*block)) continue;
      if (Children(*block).size() < 2) {
        element = block;
      } else if (block->marks.recorded) {
        continue;
      }
    }
    note(*line, *element, 0, outline.numbered_items);
  }
  if (outline.headings.size() + outline.numbered_items.size() <= kMaxRecords) return;
  outline.has_too_many_headings = true;
  outline.headings.clear();
  outline.numbered_items.clear();
}

}  // namespace layout
