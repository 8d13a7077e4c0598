/*
 * Marks stacks of two rows as a reading above its word, then joins neighbours that form one word.
 * The first step changes nothing but types, since the walk over the stacks needs their children in
 * place. Joining moves content and removes elements, so it waits until that walk has ended, and it
 * looks only at the direct children of the line.
 */
#include "layout/textrun/stacks/ruby_organizer.h"

#include <ranges>

#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/stacks/stacks.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsRubyStack(const Stack& stack) {
  // A reading at 25 to 55 over a word at 20 to 60 shares 30 of its 30 and passes; at 48 to 78 it
  // shares 12 of 30, too little.
  constexpr float kSamePlace = 0.8f;     // of the shorter row
  // The lower row may be smaller than the reading, but a reading 10 high needs a word at least 6
  // high.
  constexpr float kNotMuchLower = 0.6f;  // of the reading
  if (stack.rows.size() != 2) return false;
  const StackRow &reading = stack.rows[0], &word = stack.rows[1];
  // A row of ASCII letters or digits passes HasOnly with any scripts, so the stack must also prove
  // that it holds Chinese or Japanese.
  return HoldsChineseOrJapanese(stack) && word.HasOnly(kHan | kLatin) &&
         reading.HasOnly(kKana | kLatin | kHan | kCommonCharacters) &&
         !IsInsideRubyOrWarichu(*reading.element) && reading.along.HasLength() && word.along.HasLength() &&
         reading.along.Intersection(word.along).Length() >=
             kSamePlace * std::min(reading.along.Length(), word.along.Length()) &&
         word.height >= kNotMuchLower * reading.height;
}

// A word that has its reading character by character.
bool Continues(const LineEdit& line, const Element& ruby, const Element& next) {
  constexpr float kSameRow = 0.9f;
  if (ruby.GetContentsKind() != next.GetContentsKind()) return false;
  const CJXQDFLR_FloatRange height = line.Across(ruby), next_height = line.Across(next);
  const CJXQDFLR_FloatRange common = height.Intersection(next_height);
  return common.HasLength() &&
         common.Length() >= kSameRow * std::min(height.Length(), next_height.Length()) &&
         line.Gap(ruby, next) <= std::max(line.Along(ruby).Length(), line.Along(next).Length());
}

void MergeRubies(LineEdit& line, const StructureList& rubies) {
  // Row by row, so that か/日 and か/日 become かか/日日 and not a mixture.
  for (const size_t row : {0, 1}) {
    ElementList content;
    for (const Element* ruby : rubies) {
      const ElementList part = DetachContentElementsDeep(*Children(*ruby)[row]);
      content.insert(content.end(), part.begin(), part.end());
    }
    Children(*rubies.front())[row]->GetContents().SetChildren(std::move(content), ContentsKind::kTextRun,
                                                              line.element.GetOrientation());
  }
  // The first ruby now has all the content; the others go.
  for (Element* ruby : rubies | std::views::drop(1)) {
    std::erase(line.children, ruby);
    Retire(*ruby);
  }
}

void MergeAdjacentRubies(LineEdit& line) {
  // The loop walks this sorted copy, because merging erases from the children of the line.
  StructureList sorted = line.children;
  SortElementsByOrientation(sorted, line.frame, kLineStart);
  bool has_merged = false;
  for (size_t first = 0, next = 1; first < sorted.size(); first = next++) {
    if (!sorted[first]->Is(StructureType::kRuby)) continue;
    // Compares with the last ruby taken, not the first, so a chain can grow longer than the gap
    // allowed between two.
    while (next < sorted.size() && sorted[next]->Is(StructureType::kRuby) &&
           Continues(line, *sorted[next - 1], *sorted[next])) {
      ++next;
    }
    const StructureList rubies(sorted.begin() + first, sorted.begin() + next);
    const auto has_two_rows = [](const Element* ruby) { return Children(*ruby).size() == 2; };
    // MergeRubies reads rows 0 and 1 of each ruby without asking whether they exist.
    if (rubies.size() < 2 || !std::ranges::all_of(rubies, has_two_rows)) continue;
    MergeRubies(line, rubies);
    has_merged = true;
  }
  if (has_merged) line.Sort();
}

}  // namespace

void CJXQDFLR_TextRun_RubyOrganizer::Process(LineEdit& line) {
  ForEachStack(line, [](const Stack& stack) {
    if (!IsRubyStack(stack)) return;
    stack.rows[0].element->SetType(StructureType::kRubyText);
    stack.rows[1].element->SetType(StructureType::kRubyBase);
    stack.element.SetType(StructureType::kRuby);
  });
  MergeAdjacentRubies(line);
}

}  // namespace layout
