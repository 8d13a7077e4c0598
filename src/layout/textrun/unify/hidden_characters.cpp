// Finds characters that are hidden behind others, as in text that was printed twice.

#include <map>

#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/unify/character_units.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// An alpha of 4 or less counts as invisible on whatever ground.
constexpr int kTransparent = 5;  // of 255

// ---- What lies behind a run

std::optional<Argb> ColorBehind(const Element& ground, const CJXQDFLR_Rect& box, int depth) {
  // Counted in steps from the line outwards. Beyond this a ground tells its colour only by its
  // attribute and is no longer rendered.
  constexpr int kDeepestRendered = 5;
  if (!ground.IsLeaf()) return std::nullopt;
  if (const Argb color = ground.GetAttr(attr::kColor)) return color;
  if (depth > kDeepestRendered) return std::nullopt;
  return GetElementsColorByRendering(Content(ground), box, /*test_edges=*/false);
}

// The nearest ground that covers the box decides, even if it is white.
std::optional<Argb> FindBackgroundColor(const Element& line, const CJXQDFLR_Rect& box) {
  constexpr float kNearlyAll = 0.9f;
  const auto covers = [&](const Element* ground) {
    return ground && BoxOf(*ground).NearlyContains(box, kNearlyAll);
  };
  const Element* element = &line;
  // Climbs from the line through its owners. At each level the background that the element refers
  // to comes first, then a figure or decoration placed as background among its siblings.
  for (int depth = 0; element; element = element->GetOwner(), ++depth) {
    const Element* ground = element->GetAttr(attr::kBackgroundRef).Get();
    if (!covers(ground)) {
      const Element* owner = element->GetOwner();
      const StructureSpan siblings = owner ? Children(*owner) : StructureSpan();
      const auto found = std::ranges::find_if(siblings, [&](const Element* sibling) {
        return sibling != element && HasCode(*sibling, attr::kPlacement, Placement::kBackground) &&
               (sibling->Is(StructureType::kFigure) || sibling->Is(StructureType::kDecoration)) &&
               covers(sibling);
      });
      // Nothing covers the box at this level, so the search goes on with the owner.
      if (found == siblings.end()) continue;
      ground = *found;
    }
    const std::optional<Argb> color = ColorBehind(*ground, box, depth);
    // The search ends here in any case. For a white ground or one of unknown colour the result is
    // empty, and TakeHiddenCharacters then takes nothing.
    return color && !IsWhite(*color) ? color : std::nullopt;
  }
  return std::nullopt;
}

// ---- How a character is painted

struct CharPaint {
  std::optional<Argb> fill, stroke;

  bool operator==(const CharPaint&) const = default;

  bool IsHiddenOn(Argb ground) const {
    // With two different colours at least one is taken to stand out from the ground.
    if (fill && stroke && *fill != *stroke) return false;
    const std::optional<Argb> ink = fill ? fill : stroke;
    // A character without fill and stroke leaves no ink, and so is hidden too.
    return !ink || static_cast<int>(*ink >> 24) < kTransparent || !ColorsDiffer(*ink, ground);
  }
};

// ---- Which character a hidden one covers

// "abcde" with a hidden "c" becomes "ab", "c" with its copy, "de".
std::vector<CharUnit> SplitNormalUnitAtHiddenChar(const CharUnit& unit, const RunChar& hidden) {
  std::vector<RunChar> characters = unit.characters;
  std::ranges::stable_sort(characters, {}, [](const RunChar& c) { return c.box.left; });
  const auto next =
      std::ranges::upper_bound(characters, hidden.box.left, {}, [](const RunChar& c) { return c.box.left; });
  // The last character that begins at or before the hidden one, or the first if none does. With
  // characters at 10, 16 and 22, a hidden one at 17 covers the one at 16.
  const size_t covered = next == characters.begin() ? 0 : next - characters.begin() - 1;
  std::vector<CharUnit> parts;
  const auto add_part = [&](UnitKind kind, size_t begin, size_t end) {
    // Nothing stands before a covered first character or after a covered last one.
    if (begin == end) return;
    parts.push_back({kind, {}, {}});
    for (size_t i = begin; i < end; ++i) parts.back().AddChar(characters[i]);
  };
  add_part(UnitKind::kNormal, 0, covered);
  add_part(UnitKind::kUnify, covered, covered + 1);
  // The part at the back is the covered character, which is never empty. The copy is added without
  // AddChar, so that the box stays that of the visible character.
  parts.back().characters.push_back(hidden);
  add_part(UnitKind::kNormal, covered + 1, characters.size());
  return parts;
}

}  // namespace

// The list must not be empty, since the first paint is read without asking. Colours are read once
// per page object and compared with the ground behind the whole run.
std::vector<RunChar> TakeHiddenCharacters(const LineEdit& line, const CJXQDFLR_Rect& run_box,
                                          std::vector<RunChar>& characters) {
  std::map<int, CharPaint> paints;
  for (const RunChar& c : characters) {
    if (paints.contains(c.object)) continue;
    paints[c.object] = {GetTextFillColor(*c.text->link()), GetTextStrokeColor(*c.text->link())};
  }
  // Text that is painted alike is hidden as a whole or not at all, which changes nothing.
  const CharPaint first = paints.begin()->second;
  if (std::ranges::all_of(paints, [&](const auto& paint) { return paint.second == first; })) return {};
  const std::optional<Argb> ground = FindBackgroundColor(line.element, run_box);
  if (!ground) return {};
  // Visible characters move to the front and the range returned holds the hidden ones; both keep
  // their reading order.
  const auto hidden = std::ranges::stable_partition(
      characters, [&](const RunChar& c) { return !paints[c.object].IsHiddenOn(*ground); });
  std::vector<RunChar> taken(hidden.begin(), hidden.end());
  characters.erase(hidden.begin(), hidden.end());
  return taken;
}

void PlaceHiddenCharacters(const std::vector<RunChar>& hidden, std::vector<CharUnit>& units) {
  constexpr float kLeastShare = 0.3f;  // of the hidden character
  // Nothing visible is left to cover, so the hidden characters form one unit together.
  if (units.empty()) {
    units.push_back({UnitKind::kNormal, hidden, {}});
    return;
  }
  const auto start = [](const CharUnit& unit) { return unit.box.left; };
  // The search below needs the units ordered by their left edge.
  std::ranges::stable_sort(units, {}, start);
  for (const RunChar& character : hidden) {
    // Searched anew for each character, because inserting and erasing make earlier iterators
    // invalid.
    const auto next = std::ranges::upper_bound(units, character.box.left, {}, start);
    const auto unit = next == units.begin() ? next : std::prev(next);
    const float common = unit->box.Horizontal().Intersection(character.box.Horizontal()).Length();
    // A hidden character 10 wide must share more than 3 with the unit. One without width shares
    // nothing and gets a unit of its own.
    if (!(common > 0 && common > kLeastShare * character.box.Width())) {
      units.insert(next, {UnitKind::kNormal, {character}, character.box});
    } else if (unit->kind == UnitKind::kNormal) {
      // Only one character of the unit is covered, so the others must not end up in the unit with
      // the copy. A further copy of the same character then finds that unit and is simply added to
      // it.
      std::vector<CharUnit> parts = SplitNormalUnitAtHiddenChar(*unit, character);
      // Erasing gives the place after the old unit, so the parts go in just where it stood.
      units.insert(units.erase(unit), std::make_move_iterator(parts.begin()),
                   std::make_move_iterator(parts.end()));
    } else {
      unit->characters.push_back(character);  // its box stays that of what shows
    }
  }
}

}  // namespace layout
