/*
 * Sets the text of a section into lines anew, character by character. RelineComplexSection pools
 * the elements of the given lines, has their characters grouped for both axes, and hands the
 * groups to a builder as new lines. The builder needs its lines first, then places the elements,
 * cutting those whose characters fell into different lines, and gives up lines and splits at the
 * end. Lines found in the thumbnail form up to one section per axis; other text returns to the
 * pending text.
 */
#include "layout/generators/text/relining.h"

#include <tuple>

#include "layout/elements/text_element.h"

namespace layout {
namespace {

// The line in which a character stands, or a whole element.
struct Home {
  int element;  // its place in the list of those that are put into lines
  int index;
  int line;
};

class LinesFromCharacters {
 public:
  LinesFromCharacters(const ElementList& elements, const GroupingFacts& facts)
      : elements_(elements), facts_(facts) {
    for (size_t i = 0; i < elements.size(); ++i) place_.emplace(elements[i], static_cast<int>(i));
  }

  void AddLine(Axis axis, const CJXQDFLR_TextCharDataGroup& group) {
    for (const CJXQDFLR_CharData& datum : group.characters) {
      // The new line is not in the list yet, so the present size is its number. The lookup throws
      // for an element that was not given to the constructor.
      homes_.push_back({place_.at(datum.element), datum.index, static_cast<int>(lines_.size())});
    }
    lines_.emplace_back(facts_.frames[axis]).is_large_initial = group.is_large_initial;
  }

  // All lines have been added.
  void PlaceElements(const ElementList& blanks) {
    // Characters arrive line by line. Sorting brings those of one element together and in the
    // order of their indices, which finding the cuts relies on.
    std::ranges::sort(homes_, {}, [](const Home& home) { return std::tuple(home.element, home.index); });
    for (auto first = homes_.begin(); first != homes_.end();) {
      const auto end =
          std::find_if(first, homes_.end(), [&](const Home& home) { return home.element != first->element; });
      PlaceElement(*elements_[first->element], {first, end});
      first = end;
    }
    // Blanks come last because they look for their line among the elements placed before.
    PlaceBlanks(blanks);
  }

  std::vector<CJXQDFLR_TextLine> TakeLines() { return std::move(lines_); }
  std::vector<SplitElement> TakeSplits() { return std::move(splits_); }

 private:
  // Cut where the line changes. Blanks stay with the piece before them.
  void PlaceElement(CJXQDFLR_ContentElement& element, std::span<const Home> homes) {
    // An element that is cut counts under its last line, so a blank painted after it follows its
    // end.
    last_lines_.emplace_back(&element, homes.back().line);
    const auto leaves_line = [&](const Home& home) { return home.line != homes.front().line; };
    if (std::ranges::none_of(homes, leaves_line)) {
      lines_[homes.front().line].AddElement(element);
      return;
    }
    SplitElement& split = splits_.emplace_back(&element);
    CJXQDFLR_IntRange rest = element.GetCharIntRange();
    for (size_t i = 0; i < homes.size(); ++i) {
      const bool is_last = i + 1 == homes.size();
      if (!is_last && homes[i + 1].line == homes[i].line) continue;
      // The cut lies at the next line's first character, so what has no home in between stays in
      // front. With a range of 0 to 8, homes 0 to 2 in one line and 5 and 6 in the next, the
      // pieces are 0 to 5 and 5 to 8.
      const int cut = is_last ? rest.end : homes[i + 1].index;
      CJXQDFLR_TextElement& piece = element.GetRecognizeContext().New<CJXQDFLR_TextElement>(
          element.link(), CJXQDFLR_IntRange{rest.begin, cut}, element.GetOwner());
      rest.begin = cut;
      split.pieces.push_back(&piece);
      lines_[homes[i].line].AddElement(piece);
    }
  }

  // Each goes to the line that holds what was painted just before it, or else just after.
  void PlaceBlanks(const ElementList& blanks) {
    const auto by_painting = [](const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b) {
      return ElementContentOrderLess(a, b);
    };
    using Placed = std::pair<CJXQDFLR_ContentElement*, int>;
    // The binary search below needs the placed elements in painting order.
    if (!blanks.empty()) std::ranges::stable_sort(last_lines_, by_painting, &Placed::first);
    for (CJXQDFLR_ContentElement* blank : blanks) {
      const auto next = std::ranges::upper_bound(last_lines_, blank, by_painting, &Placed::first);
      lines_[next == last_lines_.begin() ? next->second : next[-1].second].AddElement(*blank);
    }
  }

  // The builder keeps references, so the list and the facts must outlive it.
  const ElementList& elements_;
  const GroupingFacts& facts_;
  std::unordered_map<const CJXQDFLR_ContentElement*, int> place_;
  std::vector<Home> homes_;
  std::vector<std::pair<CJXQDFLR_ContentElement*, int>> last_lines_;
  std::vector<CJXQDFLR_TextLine> lines_;
  std::vector<SplitElement> splits_;
};

void AddCellsOfText(CJXQDFLR_TextLine& line, const TextThumbnail& thumbnail) {
  for (const CJXQDFLR_ContentElement* element : line.text()) {
    if (const std::optional<GridPlace> place = thumbnail.LocateElement(*element)) line.AddCells(place->box);
  }
}

}  // namespace

std::vector<CJXQDFLR_TextSection> RelineComplexSection(std::vector<CJXQDFLR_TextLine>& cells,
                                                       PendingText& text, const TextThumbnail& thumbnail,
                                                       const GroupingFacts& facts,
                                                       std::vector<SplitElement>& splits) {
  ElementList elements;
  for (CJXQDFLR_TextLine& line : cells) {
    text.AssignElementsToLine(line);
    const ElementList taken = line.TakeElements();
    elements.insert(elements.end(), taken.begin(), taken.end());
  }
  ElementList blanks = elements;
  const PerAxis<std::vector<CJXQDFLR_TextCharDataGroup>> groups =
      GroupCharacterData(BuildCharData(blanks, thumbnail.frame()), facts);

  LinesFromCharacters builder(elements, facts);
  for (const Axis axis : base::kAxes) {
    for (const CJXQDFLR_TextCharDataGroup& group : groups[axis]) builder.AddLine(axis, group);
  }
  // If the elements are nothing but blanks, no element has been placed that a blank could join.
  // Placing is then skipped, no section results, and they return to the pending text.
  if (blanks.size() < elements.size()) builder.PlaceElements(blanks);

  PerAxis<CJXQDFLR_TextSection> by_axis{CJXQDFLR_TextSection(facts.frames[Axis::X]),
                                        CJXQDFLR_TextSection(facts.frames[Axis::Y])};
  ElementList without_cells;
  for (CJXQDFLR_TextLine& line : builder.TakeLines()) {
    AddCellsOfText(line, thumbnail);
    if (line.HasCells()) {
      by_axis[line.frame().LineAxis()].lines.push_back(std::move(line));
    } else {
      const ElementList unplaced = line.TakeElements();
      without_cells.insert(without_cells.end(), unplaced.begin(), unplaced.end());
    }
  }

  std::vector<CJXQDFLR_TextSection> sections;
  for (const Axis axis : base::kAxes) {
    if (by_axis[axis].lines.empty()) continue;
    by_axis[axis].is_relined = true;
    sections.push_back(std::move(by_axis[axis]));
  }
  // Without a section the whole elements go back and the pieces are dropped, so no split is
  // reported. Otherwise the text that goes back may contain pieces, and the caller gets the
  // splits.
  if (sections.empty()) {
    text.Add(elements);
  } else {
    text.Add(without_cells);
    std::ranges::move(builder.TakeSplits(), std::back_inserter(splits));
  }
  return sections;
}

}  // namespace layout
