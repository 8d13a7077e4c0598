/*
 * Finds which figures and lines lie under the links and annotations of a page and notes it as
 * attributes on both sides. Figures, decorations and lines are gathered first; those that are
 * links themselves or have a pop-up are taken out and become the annotations, and the rest go into
 * box grids. The annotations are then matched against the grids one by one, with the position kept
 * in the state's cursor. Last, lines that carry the part numbers of a wrapped link are joined,
 * from a fresh walk of the tree.
 */
#include "layout/processors/text_blocks/link_references.h"

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using References = std::vector<ElementRef>;

// How little a thing may stick out and still be covered.
constexpr float kCovered = 0.9f;

// All lines of the page outside figures.
void CollectLines(Element& element, StructureList& lines) {
  if (element.Is(StructureType::kLine)) {
    lines.push_back(&element);
  } else if (!element.Is(StructureType::kArtifacts) && !element.Is(StructureType::kFigure)) {
    for (Element* child : Children(element)) CollectLines(*child, lines);
  }
}

// Figures and decorations that hold content, outside lines. Annotations are among them.
void CollectFigures(Element& element, StructureList& figures) {
  if (element.Is(StructureType::kLine) || element.Is(StructureType::kArtifacts)) return;
  for (Element* child : Children(element)) CollectFigures(*child, figures);
  if (element.IsLeaf() && (element.Is(StructureType::kFigure) || element.Is(StructureType::kDecoration))) {
    figures.push_back(&element);
  }
}

// Moves those that are nothing but a link, or an annotation with a pop-up, to lists of their own.
void TakeAnnotations(StructureList& elements, StructureList& links, StructureList& popups) {
  // The predicate sorts as it filters: what it adds to a list is erased here, so an element ends
  // up in one list only. The link test comes first, so a link that also has a pop-up counts as a
  // link.
  std::erase_if(elements, [&](Element* element) {
    const CJXQDFLR_ContentElement* only = Content(*element).size() == 1 ? Content(*element)[0] : nullptr;
    const bool holds_link = Children(*element).size() == 1 && Children(*element)[0]->Is(StructureType::kLink);
    if (holds_link || (only && IsLinkAnnotElement(*only))) {
      links.push_back(element);
    } else if (only && HasPopupAnnot(*only)) {
      popups.push_back(element);
    } else {
      return false;
    }
    return true;
  });
}

// A figure as wide as the link, and covered in height; or the other way round.
bool CoversFigure(const CJXQDFLR_Rect& link, const CJXQDFLR_Rect& figure) {
  constexpr float kSameSize = 0.8f;
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    const CJXQDFLR_FloatRange extent = Along(link, axis), other = Along(figure, axis);
    const float common = extent.Intersection(other).Length();
    // For a link 100 wide and a figure 90 wide, the 90 they share is more than 0.8 * 100. The test
    // against 0 keeps out two ranges without length, for which 0 >= 0 would hold.
    return common > 0 && common >= kSameSize * std::max(extent.Length(), other.Length()) &&
           FloatRangesOverlapByRatio(Across(link, axis), Across(figure, axis), kCovered);
  });
}

void Refer(Element& from, const StructureList& targets, AttrKey<References> there, AttrKey<References> back) {
  // The forward list is set anew, but the list at a target grows, since several links may cover
  // the same element.
  from.SetAttr(there, References(targets.begin(), targets.end()));
  for (Element* target : targets) {
    References references = target->GetAttr(back);
    references.push_back(&from);
    target->SetAttr(back, std::move(references));
  }
}

// The parts of a wrapped link are numbered from 0. Where the numbers break off, what was found before them is
// not trusted either.
void ConnectWrappedLinks(const StructureList& lines) {
  std::vector<StructureList> links;
  StructureList link;
  for (Element* line : lines) {
    const int part = line->GetAttr(attr::kLinkWrap, -1);
    if (!line->HasAttr(attr::kLinkWrap)) continue;
    // Parts 0, 1, 0, 1, 2 give a link of two lines and one of three. Lines without a number in
    // between are passed over and do not end a link.
    if (part == 0) {
      if (!link.empty()) links.push_back(std::move(link));
      link = {line};
    } else if (!link.empty() && part == link.back()->GetAttr(attr::kLinkWrap) + 1) {
      link.push_back(line);
    } else {
      links.clear();
      break;
    }
  }
  links.push_back(std::move(link));
  for (const StructureList& parts : links) {
    // A link within one line has no other parts to refer to. This also skips the empty list that
    // is left when no line has a number.
    if (parts.size() < 2) continue;
    Refer(*parts[0], {parts.begin() + 1, parts.end()}, attr::kLinkElementRef, attr::kLinkElement);
  }
}

}  // namespace

Status CJXQDFLR_LinkRefProcessor::Run(IJXQDFLR_CallBack* callback) {
  if (!context().result_root) return kFinished;
  return RunStages(state_->cursor,
                   {[&] { Collect(); },
                    [&] {
                      return ForEachItem(state_->cursor, state_->annotations,
                                         [&](Element*) { ReferToCovered(state_->cursor.item - 1); });
                    },
                    [&] {
                      // Collected again, because Collect has taken the lines that are links out of
                      // the state's list.
                      StructureList lines;
                      CollectLines(*context().result_root, lines);
                      ConnectWrappedLinks(lines);
                    }},
                   callback);
}

void CJXQDFLR_LinkRefProcessor::Collect() {
  StructureList popups;
  CollectFigures(*context().result_root, state_->figures);
  CollectLines(*context().result_root, state_->lines);
  for (StructureList* list : {&state_->figures, &state_->lines}) {
    // The grid is built after the annotations are gone, so that an index into it also fits its
    // list. Figures come first and lines second, as ReferToCovered expects.
    TakeAnnotations(*list, state_->annotations, popups);
    state_->boxes.emplace_back(BoxesOf(*list));
  }
  // Counted before the pop-ups are appended, so that an index below it means a link.
  state_->link_count = state_->annotations.size();
  state_->annotations.insert(state_->annotations.end(), popups.begin(), popups.end());
}

void CJXQDFLR_LinkRefProcessor::ReferToCovered(size_t index) {
  Element& annotation = *state_->annotations[index];
  const CJXQDFLR_Rect box = BoxOf(annotation);
  const auto &figure_boxes = state_->boxes[0], &line_boxes = state_->boxes[1];
  StructureList covered;
  for (const int figure : figure_boxes.Meeting(box)) {
    if (CoversFigure(box, figure_boxes[figure])) covered.push_back(state_->figures[figure]);
  }
  for (const int line : line_boxes.Meeting(box)) {
    if (box.NearlyContains(line_boxes[line], kCovered)) covered.push_back(state_->lines[line]);
  }
  if (covered.empty()) return;
  // An annotation that was chosen for its single link child passes the reference on to that child.
  Element& holder = annotation.IsLeaf() ? annotation : *Children(annotation)[0];
  if (index < state_->link_count) {
    Refer(holder, covered, attr::kLinkElementRef, attr::kLinkElement);
  } else {
    Refer(holder, covered, attr::kPopupElementRef, attr::kPopupElement);
  }
}

}  // namespace layout
