// A rule, or a thin strip of dots, between two columns is no column. Only a strip about as long as the
// shorter of its neighbours counts, and not two side by side.

#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/processors/columns/column_facts.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {
namespace {

using enum StructureType;

// Whether it is all dots or dashes; nothing for what has no characters.
std::optional<bool> IsLeaderText(const CJXQDFLR_TextElement& text) {
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  if (!range.HasLength()) return std::nullopt;
  for (int index = range.begin; index < range.end; ++index) {
    const char32_t character = text.GetCharCodePoint(index);
    // A code point of 0 is passed over and does not speak against leaders, so a text with no other
    // characters counts as leaders too.
    if (character != 0 && !IsLeaderChar(character)) return false;
  }
  return true;
}

// One text with any other character rules the section out. Content without characters counts only
// in the total: 3 leader texts and 3 pictures pass with 6 >= 6, but with a fourth picture 6 >= 7
// fails.
bool IsMostlyLeaders(const CJXQDFLR_StructureElement& section) {
  const ElementList content = GetContentElementsDeep(section);
  size_t leaders = 0;
  for (CJXQDFLR_ContentElement* element : content) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    const std::optional<bool> is_leader = text ? IsLeaderText(*text) : std::nullopt;
    // An empty optional does not equal false, so elements without characters get past this line.
    if (is_leader == false) return false;
    leaders += is_leader.has_value();
  }
  // Without the first condition a section with no content would pass, as 0 >= 0.
  return leaders > 0 && 2 * leaders >= content.size();
}

bool IsSeparatorStrip(CJXQDFLR_StructureElement& element) {
  // The small margins decide the limits themselves: a rule exactly 2 wide still counts, leaders
  // exactly 18 wide do not.
  constexpr double kWidestRule = 2 + 1e-6, kWidestLeaders = 18 - 1e-6;  // points
  if (!element.Is(kDecoration) && !element.Is(kFigure) && !element.Is(kSection)) return false;
  // Width is measured along the lines of text, so in vertical writing it is the height of the box.
  const Axis along_lines = ColumnFrame(GetColumnWritingMode(element)).LineAxis();
  const float width = Along(BoxOf(element), along_lines).Length();
  return element.Is(kSection) ? width <= kWidestLeaders && IsMostlyLeaders(element) : width < kWidestRule;
}

void MarkSeparatorColumns(CJXQDFLR_StructureElement& set) {
  constexpr float kLeastShareOfNeighbour = 0.85f;
  const StructureSpan columns = Children(set);
  std::vector<char> is_strip;
  // All strips are found before the first is marked, because the loop below looks at the
  // neighbours on both sides.
  for (CJXQDFLR_StructureElement* column : columns) is_strip.push_back(IsSeparatorStrip(*column));
  if (std::ranges::count(is_strip, true) == 0) return;

  const Axis across = Other(ColumnFrame(GetColumnWritingMode(set)).LineAxis());
  const auto length = [&](size_t index) { return Along(BoxOf(*columns[index]), across).Length(); };
  bool has_separators = false;
  // The first column is never marked, having nothing before it; the last one can be, and is then
  // measured against the column before it alone.
  for (size_t index = 1; index < columns.size(); ++index) {
    const bool has_next = index + 1 < columns.size();
    if (!is_strip[index] || is_strip[index - 1] || (has_next && is_strip[index + 1])) continue;
    const float previous = length(index - 1), next = has_next ? length(index + 1) : 0;
    // Between columns of 500 and 300 a strip of 260 is measured against the 300 and passes with
    // 0.87. A next column without length is ignored.
    const float neighbour = next > 0 && next < previous ? next : previous;
    // Written so that a neighbour of no length is skipped before the division.
    if (!(neighbour > 0) || length(index) / neighbour < kLeastShareOfNeighbour) continue;
    columns[index]->SetAttr(attr::kDecoration, Decoration::kColumnSeparator);
    has_separators = true;
  }
  if (!has_separators) return;

  StructureList real_columns;
  for (CJXQDFLR_StructureElement* column : columns) {
    if (HasCode(*column, attr::kDecoration, Decoration::kColumnSeparator)) {
      // A separator has no place among the columns. The others are numbered anew without a gap, so
      // a, line, b become 0, none, 1.
      column->RemoveAttr(attr::kRowColSpan);
    } else {
      real_columns.push_back(column);
    }
  }
  NumberColumns(real_columns);
}

}  // namespace

Visit StepMarkSeparatorColumns(CJXQDFLR_StructureElement& element, ColumnWork&) {
  // The walk goes on below a set as well, so sets nested in its columns are reached.
  if (element.Is(kColumnSet)) MarkSeparatorColumns(element);
  return Visit::kDescend;
}

}  // namespace layout
