// Dissolves drawings that were read as text, but decorate other text.

#include <algorithm>

#include "layout/elements/element_boxes.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/actual_text/actual_text_steps.h"
#include "layout/textrun/decorations/rule_position.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Flattens the children into one list, so that each candidate can be measured against the content
// of all the others. The elements are only pointed to and stay with their owners.
ElementList ContentOf(const LineEdit& line) {
  ElementList content;
  for (const Element* child : line.children) {
    ForEachContentElement(*child, [&](CJXQDFLR_ContentElement& element) { content.push_back(&element); });
  }
  return content;
}

// The shorter range sets the measure, so a small mark over a long text can still pass. With
// lengths 10 and 4 and a share of 0.75, a common stretch of 3 is just enough. The test for more
// than 0 keeps out ranges without length, for which 0 >= 0 would hold.
bool OverlapBy(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b, float share_of_smaller) {
  const float common = a.Intersection(b).Length();
  return common > 0 && common >= share_of_smaller * std::min(a.Length(), b.Length());
}

// Along the line three quarters of the smaller box must be shared, across it only half, so a
// graphic may sit somewhat higher or lower than the text.
bool LieOverEachOther(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kAlong = 0.75f, kAcross = 0.5f;
  return OverlapBy(a.Horizontal(), b.Horizontal(), kAlong) && OverlapBy(a.Vertical(), b.Vertical(), kAcross);
}

// Whether a graphic lies within a character, shows the same one, or begins at the same place.
bool RepeatsCharacter(const LineEdit& line, const CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& graphic,
                      std::u16string_view shown) {
  constexpr float kMargin = 0.1f, kShift = 0.25f;
  const float font_size = GetScaledFontSize(*text.link());
  const CJXQDFLR_IntRange characters = text.GetCharIntRange();
  for (int i = characters.begin; i < characters.end; ++i) {
    if (text.GetCharCode(i) == -1) continue;
    const CJXQDFLR_Rect box = line.frame.Turn(text.GetCharBBox(i));
    if (!box.HasArea() || !LieOverEachOther(box, graphic)) continue;
    // The shift allowed grows with the character but is bounded by its shorter side: a box of 6 by
    // 8 at font size 10 gives 0.25 * 6 = 1.5. Both left and top must agree within it.
    const float shift = kShift * std::min(font_size, box.ShortSide());
    if (box.Inflated(kMargin, kMargin).Contains(graphic) ||
        (!shown.empty() && FirstCharsMatchFolded(shown, text.GetCharText(i))) ||
        (std::fabs(box.left - graphic.left) <= shift && std::fabs(box.top - graphic.top) <= shift)) {
      return true;
    }
  }
  return false;
}

// A graphic that encloses a whole text element counts at once; otherwise the two must overlap and
// one single character must confirm it. Boxes are compared in the frame of the line, so turned
// lines need no case of their own. A graphic without area never counts.
bool GraphicOverlapsText(const LineEdit& line, const ElementList& content, const Element& graphic,
                         std::u16string_view shown) {
  const CJXQDFLR_Rect box = TurnedBox(line, graphic);
  return box.HasArea() && std::ranges::any_of(content, [&](const CJXQDFLR_ContentElement* element) {
           const CJXQDFLR_TextElement* text = AsTextElement(element);
           if (!text) return false;
           const CJXQDFLR_Rect text_box = TurnedBox(line, *text);
           return box.Contains(text_box) ||
                  (LieOverEachOther(box, text_box) && RepeatsCharacter(line, *text, box, shown));
         });
}

// An underline that is drawn in several pieces. A single stroke is no candidate for text anyway.
bool IsUnderlineGroup(const LineEdit& line, const ElementList& content, const Element& mark) {
  if (!ContentFromSinglePageObject(mark) ||
      !std::ranges::all_of(Content(mark), &CJXQDFLR_ContentElement::IsPath)) {
    return false;
  }
  // Splits the line's content in two boxes by owner: the pieces of the mark together form the
  // rule, all else is what it might underline. One piece alone may be too short to look like a
  // rule.
  CJXQDFLR_Rect rule, others;
  for (const CJXQDFLR_ContentElement* element : content) {
    (element->GetOwner() == &mark ? rule : others).Union(TurnedBox(line, *element, Measure::kFontClipped));
  }
  return rule.IsRuleLike() && ClassifyRulePosition(rule, others, {}) == Decoration::kUnderline;
}

// Anything that holds real text is kept. Recognised text brings its own wording for the
// comparison; a plain mark is first tried as an underline, and only then are the texts of its
// parts collected.
bool IsTextDecorationGraphic(const LineEdit& line, const ElementList& content, const Element& child) {
  if (!IsMark(child) && !IsActualText(child)) return false;
  const ElementSpan own = Content(child);
  if (own.empty() || std::ranges::any_of(own, &CJXQDFLR_ContentElement::IsText)) return false;
  if (IsActualText(child)) return GraphicOverlapsText(line, content, child, TextOfParts(child));
  if (IsUnderlineGroup(line, content, child)) return true;
  CJXQ_WideString shown;
  for (const CJXQDFLR_ContentElement* element : own) {
    if (const CJXQDFLR_ElementPartList* parts = element->FindPartList()) shown += parts->CollectEntryTexts();
  }
  return GraphicOverlapsText(line, content, child, shown);
}

}  // namespace

// With fewer than two content elements there is nothing that a graphic could decorate.
StructureList CollectDecorationGraphics(const LineEdit& line) {
  const ElementList content = ContentOf(line);
  if (content.size() < 2) return {};
  return line.Gather([&](const Element& child) { return IsTextDecorationGraphic(line, content, child); });
}

void DissolveDecorationActualText(LineEdit& line, const StructureList& decorations) {
  for (Element* child : decorations) {
    const auto is_graphic = [](const auto* element) { return element->IsPath() || element->IsImage(); };
    // The list may also hold plain marks, which are left as they are here. Only recognised text
    // made wholly of paths and images is dissolved.
    if (!IsActualText(*child) || !std::ranges::all_of(Content(*child), is_graphic)) continue;
    const StructureList figures = DissolveActualTextElement(line, *child);
    // The figures get their type before they take the child's place in the line, so the line never
    // holds them as ordinary content.
    for (Element* figure : figures) figure->SetType(StructureType::kDecoration);
    line.Replace(*child, figures);
  }
}

}  // namespace layout
