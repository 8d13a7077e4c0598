// Extends formulas by the text that stands close to them.

#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/textrun/formulas/formula_passes.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// A bar alone between two bands of text.
bool HasBarInTheMiddle(const LineEdit& line, const ElementList& content) {
  // Extents across the line are collected as bands. A fraction gives exactly three of them: what
  // stands above, the bar, and what stands below.
  CJXQDFLR_RangeList bands;
  for (const CJXQDFLR_ContentElement* element : content) bands.InsertRange(line.Across(*element));
  if (bands.Count() != 3) return false;
  const CJXQDFLR_ContentElement* bar = nullptr;
  for (const CJXQDFLR_ContentElement* element : content) {
    // Only content in the middle band counts. A second element there means the band holds more
    // than a lone bar, so the stack is not taken for a fraction by its shape.
    if (!bands.At(1).Contains(line.Across(*element))) continue;
    if (bar) return false;
    bar = element;
  }
  return bar && BoxOf(*bar).IsRuleLike();
}

bool IsArranged(const Element& element) {
  const ContentsKind kind = element.GetContentsKind();
  return kind == ContentsKind::kComposed || kind == ContentsKind::kStacked ||
         kind == ContentsKind::kSideBySide;
}

// How close the neighbour must be: closer than its own letters are to each other. Nothing for Chinese text.
std::optional<float> GapWithin(const LineEdit& line, const Element& neighbour) {
  const ElementList content = GetContentElementsDeep(neighbour);
  // The last content element speaks for the whole neighbour. Without content, or when that element
  // is not text, there is no gap, and BelongsToFormula then refuses the neighbour.
  const auto* text = content.empty() ? nullptr : ElementCast<CJXQDFLR_TextElement>(content.back());
  if (!text) return std::nullopt;
  CJXQDFLR_RangeList letters;
  const CJXQDFLR_IntRange range = text->GetCharIntRange();
  for (int i = range.begin; i < range.end; ++i) {
    const char32_t c = text->GetCharCodePoint(i);
    // The character 一 is Han too, but it is a single stroke like a minus sign, so it alone does
    // not rule the neighbour out.
    if (c != U'一' && GetUnicodeScript(c) == base::Script::Han) return std::nullopt;
    letters.InsertRange(line.frame.Along(text->GetCharFontClippedBBox(i)));
  }
  if (letters.IsEmpty()) return std::nullopt;
  // Letters that leave no space between them end up as one range with no gap to measure, so the
  // length of that range serves as the limit instead.
  return letters.Count() == 1 ? letters.At(0).Length() : letters.ExtremeGap(Extreme::kSmallest);
}

// The neighbour must be near and also about as tall as the formula. With a formula 20 high and a
// smallest letter gap of 3, it has to be nearer than min(3, 10) = 3 and higher than 15. Small text
// beside a tall fraction therefore stays outside.
bool BelongsToFormula(const LineEdit& line, const Element& formula, const Element& neighbour,
                      bool is_before) {
  const float height = line.Across(formula).Length();
  const std::optional<float> gap =
      neighbour.Is(StructureType::kSpan) ? GapWithin(line, neighbour) : std::nullopt;
  // The element that comes first in the line is passed first, so the distance is measured from its
  // end to the start of the other.
  const float distance = is_before ? line.Gap(neighbour, formula) : line.Gap(formula, neighbour);
  return gap && distance < std::min(*gap, 0.5f * height) && line.Across(neighbour).Length() > 0.75f * height;
}

// The formula and its neighbours that belong to it.
StructureList WithNeighbours(const LineEdit& line, size_t index) {
  Element* formula = line.children[index];
  StructureList members{formula};
  // A list of one member tells GrowBy that there is nothing to join.
  if (!formula->Is(StructureType::kFormula) || !IsArranged(*formula)) return members;
  // Members stay in the order of the line, because MakeFormula puts the new formula where the
  // first member stood.
  if (index > 0 && BelongsToFormula(line, *formula, *line.children[index - 1], /*is_before=*/true))
    members.insert(members.begin(), line.children[index - 1]);
  if (index + 1 < line.children.size() &&
      BelongsToFormula(line, *formula, *line.children[index + 1], /*is_before=*/false)) {
    members.push_back(line.children[index + 1]);
  }
  return members;
}

// What stands above or below it.
StructureList WithCovered(const LineEdit& line, size_t index) {
  Element* formula = line.children[index];
  if (!IsArranged(*formula) ||
      !(formula->Is(StructureType::kFormula) || formula->Is(StructureType::kWarichu)))
    return {formula};
  const CJXQDFLR_FloatRange extent = line.Along(*formula);
  // The formula is named explicitly, so it is gathered whatever the range comparison says about
  // its own extent.
  return line.Gather(
      [&](const Element& child) { return &child == formula || extent.Contains(line.Along(child)); });
}

// Each formula that grows has fewer neighbours left, so this ends.
void GrowBy(LineEdit& line, StructureList (*members_of)(const LineEdit&, size_t)) {
  // Joining changes the list and its order, so the search starts again from the first child. The
  // result is kComposed, which IsArranged accepts, so it can grow further in a later round.
  for (size_t i = 0; i < line.children.size();) {
    const StructureList members = members_of(line, i);
    if (members.size() < 2) {
      ++i;
      continue;
    }
    MakeFormula(line, members, ContentsKind::kComposed);
    line.Sort();
    i = 0;
  }
}

}  // namespace

// Only the type changes here. The rows stay stacked, so GrowFormulas still sees an arranged
// element that may take in neighbours.
void TagSpanStackFormulas(LineEdit& line) {
  for (Element* stack : line.children) {
    if (stack->GetContentsKind() != ContentsKind::kStacked || !stack->Is(StructureType::kSpan)) continue;
    const ElementList content = GetContentElementsDeep(*stack);
    const bool has_symbol = std::ranges::any_of(content, [](const auto* element) {
      return element->IsText() && std::ranges::any_of(element->GetText(), IsMathSymbol);
    });
    if (has_symbol || HasBarInTheMiddle(line, content)) stack->SetType(StructureType::kFormula);
  }
}

void GrowFormulas(LineEdit& line) {
  // Without an arranged child the whole step is skipped, the marks below included.
  if (std::ranges::none_of(line.children, [](const Element* child) { return IsArranged(*child); })) return;
  // Neighbours come first: they widen the formula, and the wider extent can then cover more of
  // what stands above or below it.
  GrowBy(line, WithNeighbours);
  GrowBy(line, WithCovered);
  // The loops run over copies, since the lists themselves are changed inside: marks leave the
  // decorations and are appended to the children.
  for (const Element* formula : StructureList(line.children)) {
    if (!formula->Is(StructureType::kFormula)) continue;
    const CJXQDFLR_Rect box = BoxOf(*formula, line.frame);
    for (Element* mark : StructureList(line.decorations)) {
      if (!mark->Is(StructureType::kDecoration) || !box.Contains(BoxOf(*mark, line.frame))) continue;
      std::erase(line.decorations, mark);
      // The mark is now an ordinary child of the line, so it no longer carries the attribute of a
      // decoration.
      mark->RemoveAttr(attr::kDecoration);
      line.children.push_back(mark);
    }
  }
}

}  // namespace layout
