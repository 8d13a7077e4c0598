// Makes rows of leader dots runs of their own.

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/code_text.h"
#include "layout/framework/verdicts.h"
#include "layout/input/text_element_walker.h"
#include "layout/textrun/links/link_steps.h"

namespace layout {
namespace {

// Three dots, as in an ellipsis, are no row.
constexpr int kFewDots = 4;

// A character such as … counts as one dot, however many it shows.
bool IsLeaderDot(char32_t c) { return c == '.' || base::InRange(c, 0x2024, 0x2027); }

// Where rows of dots begin and end. One gap may lie within a row.
class DotRows {
 public:
  // A cut is to be made before this character.
  struct Place {
    CJXQDFLR_TextElement* text;
    int character;
  };

  void Add(const CJXQDFLR_TextWalkItem& item) {
    CJXQDFLR_ContentElement* element = item.element ? item.element->AsContentElement() : nullptr;
    CJXQDFLR_TextElement* text = item.kind == WalkItemKind::kCharRun ? AsTextElement(element) : nullptr;
    if (!text) {
      const bool is_gap = item.kind >= WalkItemKind::kSpace && item.kind <= WalkItemKind::kBoxGap;
      // Each dot sets the count of gaps back, so ". . . ." is one row; two gaps without a dot
      // between them end it, and so does anything that is neither text nor gap.
      if (!is_gap || ++gaps_ > 1) End();
      return;
    }
    for (int i = item.range.begin; i < item.range.end; ++i) {
      if (text->GetCharCode(i) == kNoCharCode) continue;
      if (IsLeaderDot(text->GetCharCodePoint(i))) {
        if (dots_++ == 0) first_ = {text, i};
        gaps_ = 0;
        continue;
      }
      // Has to be read before End, which clears the count.
      const bool was_row = dots_ >= kFewDots;
      End();
      // The text behind a row starts a piece of its own. In "Intro.....7" the dots start at 5 and
      // the "7" is at 10, so the places are 5 and 10.
      if (was_row) places_.push_back({text, i});
    }
  }

  std::vector<Place> Finish() {
    // A row that reaches the end of the line has no character after it that would have recorded
    // it.
    End();
    return std::move(places_);
  }

 private:
  void End() {
    if (dots_ >= kFewDots) places_.push_back(first_);
    dots_ = gaps_ = 0;
  }

  std::vector<Place> places_;
  Place first_{};
  int dots_ = 0, gaps_ = 0;
};

// A cheap test that spares most lines the sorting and walking. It counts dots wherever they stand,
// so "a.b.c.d.e" passes here and is turned down later by DotRows.
bool MayHoldRowOfDots(ElementSpan elements) {
  int dots = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    const auto [begin, end] = text->GetCharIntRange();
    for (int i = begin; i < end; ++i) dots += IsLeaderDot(text->GetCharCodePoint(i));
    if (dots >= kFewDots) return true;
  }
  return false;
}

}  // namespace

void IsolateDotLeaders(LineEdit& line) {
  ElementList elements;
  for (CJXQDFLR_StructureElement* child : line.children) {
    const ElementList part = CollectChildContentElementsFrom(*child);
    elements.insert(elements.end(), part.begin(), part.end());
  }
  if (!MayHoldRowOfDots(elements)) return;
  // A row may run through several elements, and its dots are counted together only if these come
  // in reading order.
  SortElementsByOrientation(elements, line.frame, kLineStart);
  DotRows rows;
  for (const CJXQDFLR_TextWalkItem& item :
       CreateTextElementWalker(elements, TextDirection(line.element)).WalkToEnd()) {
    rows.Add(item);
  }
  const std::vector<DotRows::Place> places = rows.Finish();
  // All places in one text are cut in one go, since the pieces then replace the element to which
  // the places refer.
  for (const auto& in_text :
       SplitWhere(places, [](const auto&before, const auto&next) { return before.text != next.text; })) {
    CJXQDFLR_TextElement& text = *in_text.front().text;
    CJXQDFLR_StructureElement* owner = text.GetOwner();
    std::vector<int> characters;
    for (const DotRows::Place& place : in_text) characters.push_back(place.character);
    const ElementList pieces = owner ? CutTextAt(text, characters) : ElementList();
    // The pieces go into the content of the owner; the list of the line's children stays as it is.
    if (pieces.size() > 1) ContentEdit(*owner).Replace(text, pieces);
  }
}

}  // namespace layout
