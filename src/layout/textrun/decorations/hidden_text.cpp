// Moves text that a fill hides into that fill.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/decoration_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Takes content out of an element and of all below it. False when nothing is left in it.
bool KeepWithout(Element& element, const ElementList& taken) {
  if (element.IsLeaf()) {
    ElementList kept = TakeContentElements(element);
    std::erase_if(kept, [&](const auto* item) { return std::ranges::find(taken, item) != taken.end(); });
    // The element is left empty here; retiring it falls to the caller, as the loop below does for
    // children.
    if (kept.empty()) return false;
    StoreChildren(element, std::move(kept));
    return true;
  }
  StructureList kept;
  for (Element* child : TakeChildren(element)) {
    if (KeepWithout(*child, taken)) {
      kept.push_back(child);
    } else {
      Retire(*child);
    }
  }
  if (kept.empty()) return false;
  StoreChildren(element, std::move(kept));
  return true;
}

bool IsWhiteText(const CJXQDFLR_ContentElement& element) {
  // Text that has no stroke colour passes as well; an outline in another colour rules it out.
  return element.IsText() && GetTextFillColor(*element.link()) == kWhite &&
         GetTextStrokeColor(*element.link()).value_or(kWhite) == kWhite;
}

ElementList TextHiddenBy(const Element& fill, const CJXQDFLR_Rect& box, int painted, const Element& run) {
  ElementList hidden;
  ForEachContentElement(run, [&](CJXQDFLR_ContentElement& element) {
    // Hidden is what was painted before the fill's first element and lies wholly in its box. White
    // text that came later is left alone.
    if (element.GetPageObjectIndex() < painted && box.Contains(BoxOf(element)) && IsWhiteText(element))
      hidden.push_back(&element);
  });
  // The fill's colour is read last, and only when text was found. When no single colour can be
  // told, it does not equal white, and nothing is moved.
  if (!hidden.empty() && GetElementsColor(GetContentElementsDeep(fill), /*test_edges=*/true) != kWhite)
    hidden.clear();
  return hidden;
}

}  // namespace

void MoveHiddenTextIntoFills(DecoratedLine& line) {
  for (Element* fill : line.candidates) {
    const CJXQDFLR_ContentElement* first = IsFill(*fill) && fill->IsLeaf() ? FirstPainted(*fill) : nullptr;
    if (!first) continue;
    const CJXQDFLR_Rect box = BoxOf(*fill);
    ElementList moved;
    // The predicate does the moving: it strips a run of its hidden text, and drops the run from
    // the children when nothing is left in it.
    std::erase_if(line.children, [&](Element* run) {
      if (!run->Is(StructureType::kSpan) || !BoxOf(*run).Intersects(box)) return false;
      const ElementList hidden = TextHiddenBy(*fill, box, first->GetPageObjectIndex(), *run);
      if (hidden.empty()) return false;
      Append(moved, hidden);
      if (KeepWithout(*run, hidden)) return false;
      Retire(*run);
      return true;
    });
    if (moved.empty()) continue;
    // The fill is changed after all runs have been gone through, so each was tested against the
    // same paint. The text is then sorted in with that paint.
    ElementList content = TakeContentElements(*fill);
    Append(content, moved);
    line.StoreSorted(*fill, std::move(content), ContentsKind::kContent);
  }
}

}  // namespace layout
