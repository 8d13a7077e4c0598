/*
 * Grows the formulas found in a line until they hold what belongs to them, and tells whether the
 * line is one formula as a whole. ConsolidateFormulas repeats four steps, since each may make room
 * for the others: merge overlapping formulas, take in content they cover, take in signs beside
 * them, merge those that nearly touch. Content moves from line.others to line.formulas, and an
 * element left empty is dropped from its list and retired. Pointers to candidates may thus be
 * stale after a pass.
 */
#include "layout/textrun/formulas/formula_candidates.h"

#include "base/function_ref.h"
#include "base/text/unicode_classes.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/formulas/formula_runs.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool ContainsHanCharacter(const Element& element) {
  return std::ranges::any_of(GetContentElementsDeep(element), [](const CJXQDFLR_ContentElement* content) {
    const CJXQDFLR_TextElement* text = AsTextElement(content);
    if (!text) return false;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      if (GetUnicodeScript(text->GetCharCodePoint(i)) == base::Script::Han) return true;
    }
    return false;
  });
}

// The formula becomes a flat leaf: its old content comes first, then the added. Its parts are
// retired only after their content has been detached, so nothing that is still needed goes with
// them.
void AppendContent(Element& formula, const ElementList& added) {
  ElementList content = DetachContentElementsDeep(formula);
  content.insert(content.end(), added.begin(), added.end());
  if (!formula.IsLeaf()) {
    for (Element* part : TakeChildren(formula)) Retire(*part);
  }
  formula.GetContents().SetChildren(std::move(content), ContentsKind::kContent, formula.GetOrientation());
}

void MoveAllContent(Element& from, Element& formula) {
  // Detaching must come first, since the element is retired next and must not be used afterwards.
  AppendContent(formula, DetachContentElementsDeep(from));
  Retire(from);
}

// Joins each formula with all further right for which `belong(its box, the other's box)` holds. The box
// grows.
bool MergeFormulas(FormulaCandidates& line,
                   base::FunctionRef<bool(const CJXQDFLR_Rect&, const CJXQDFLR_Rect&)> belong) {
  StructureList& formulas = line.formulas;
  const size_t count = formulas.size();
  // Sorting lets each formula look only at those behind it.
  line.Sort(formulas);
  for (size_t i = 0; i < formulas.size(); ++i) {
    CJXQDFLR_Rect box = line.BoxOf(*formulas[i]);
    for (size_t next = i + 1; next < formulas.size();) {
      const CJXQDFLR_Rect next_box = line.BoxOf(*formulas[next]);
      if (!belong(box, next_box)) {
        ++next;
        continue;
      }
      box.Union(next_box);
      MoveAllContent(*formulas[next], *formulas[i]);
      formulas.erase(formulas.begin() + next);
      // The box has grown and may now reach a formula that was passed over. If A skips B and then
      // takes C, B is tried again.
      next = i + 1;
    }
  }
  return formulas.size() < count;
}

bool Overlap(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) { return a.Meets(b); }

bool NearlyTouch(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kWidestGap = 0.3f;  // of the narrower one
  // For widths of 10 and 40 the edges must lie less than 3 apart. The absolute value allows a
  // small overlap as well as a gap.
  return std::abs(a.right - b.left) < kWidestGap * std::min(a.Width(), b.Width());
}

// What a run keeps; a run without content is gone.
void StoreRest(FormulaCandidates& line, Element& run, ElementList rest) {
  if (rest.empty()) {
    // The run is emptied and struck from the list before it is retired. A caller must not use it
    // after this.
    TakeContentElements(run);
    std::erase(line.others, &run);
    Retire(run);
    return;
  }
  // Sorting brings pieces of a cut text next to each other again, so that JoinPieces can put them
  // together.
  SortElementsByOrientation(rest, ReadingFrame(run.GetOrientation()), kLineStart);
  JoinPieces(rest);
  // The rectangle stood for the former content, so it is reset before the rest is stored.
  run.SetRect({});
  StoreChildren(run, std::move(rest));
}

// The characters of a run that lie in the formula.
bool MoveCoveredCharacters(FormulaCandidates& line, Element& formula, Element& run) {
  constexpr float kLeastShare = 0.5f;  // of a character's width
  const CJXQDFLR_Rect box = BoxOf(formula);
  ElementList moved, rest;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    // Only text that meets the box is cut. Paths, images and text elsewhere go to the rest
    // unchanged.
    const std::optional<TextPieces> pieces =
        text && BoxOf(*text).Meets(box) ? CutText(*text, box, kLeastShare) : std::nullopt;
    if (!pieces) {
      rest.push_back(element);
      continue;
    }
    moved.push_back(pieces->inside);
    for (CJXQDFLR_TextElement* piece : {pieces->before, pieces->after}) {
      if (piece) rest.push_back(piece);
    }
  }
  if (moved.empty()) return false;
  // The run gives up its old content before the formula takes the moved pieces, and may be retired
  // by this call.
  StoreRest(line, run, std::move(rest));
  AppendContent(formula, moved);
  return true;
}

bool AbsorbOverlappingContent(FormulaCandidates& line) {
  bool changed = false;
  for (Element* formula : line.formulas) {
    // Measured once for each formula. What the formula gains here counts only in the next pass.
    const CJXQDFLR_Rect box = BoxOf(*formula);
    // A copy, because both branches may erase from line.others.
    for (Element* other : StructureList(line.others)) {
      if (!BoxOf(*other).Meets(box)) continue;
      // A plain run loses only the characters inside the formula. Anything else that meets it goes
      // over as a whole.
      if (other->Is(StructureType::kSpan) && other->IsLeaf()) {
        changed = MoveCoveredCharacters(line, *formula, *other) || changed;
      } else {
        std::erase(line.others, other);
        MoveAllContent(*other, *formula);
        changed = true;
      }
    }
  }
  return changed;
}

// Walks from the formula outwards, and takes signs along with up to two letters before each.
class SignsBeside {
 public:
  // False for the third letter in a row, with which the walk ends.
  bool Take(CJXQDFLR_ContentElement& character) {
    // With "ab=" the two letters wait and are taken along with the sign. With "abc=" the third
    // letter ends the walk, and all three stay in waiting for the caller to give back.
    constexpr size_t kMaxLetters = 2;
    waiting_.push_back(&character);
    if (ClassifyElementChars(character) == CharsOfElement::kText) return waiting_.size() <= kMaxLetters;
    taken_.insert(taken_.end(), waiting_.begin(), waiting_.end());
    waiting_.clear();
    return true;
  }
  // Graphics are taken at once and don't release the letters that wait.
  void TakeGraphic(CJXQDFLR_ContentElement& graphic) { taken_.push_back(&graphic); }

  const ElementList& taken() const { return taken_; }
  const ElementList& waiting() const { return waiting_; }

 private:
  ElementList taken_, waiting_;
};

// How near the neighbour must be to the formula; nothing for one that stands by itself.
std::optional<float> ReachToNeighbour(float neighbour_width, float formula_width, bool is_after) {
  constexpr float kTooWide = 2.5f, kAlwaysNarrow = 100, kShare = 0.3f, kLeastBefore = 5;
  // Both limits must be reached: beside a formula 40 wide, a neighbour of 120 is text by itself,
  // but one of 90 still has a reach.
  if (neighbour_width >= kTooWide * formula_width && neighbour_width >= kAlwaysNarrow) return std::nullopt;
  const float narrower = std::min(neighbour_width, formula_width);
  // Before the formula the reach is at least 5, however narrow the two are.
  if (!is_after) return std::max(kShare * narrower, kLeastBefore);
  // A width of zero counts as 1, which leaves a reach of 0.3 instead of none.
  return kShare * (narrower == 0 ? 1 : narrower);
}

bool AbsorbFromNeighbour(FormulaCandidates& line, Element& neighbour, Element& formula, bool is_after) {
  // Returns false, with nothing moved, for a neighbour that has parts or contains a Han character.
  if (!neighbour.IsLeaf() || ContainsHanCharacter(neighbour)) return false;
  const CJXQDFLR_Rect formula_box = line.BoxOf(formula), neighbour_box = line.BoxOf(neighbour);
  // From the edge of the formula to the near side of a box.
  const auto distance = [&](const CJXQDFLR_Rect& box) {
    return is_after ? box.left - formula_box.right : formula_box.left - box.right;
  };
  const std::optional<float> first_reach =
      ReachToNeighbour(neighbour_box.Width(), formula_box.Width(), is_after);
  if (!first_reach || !(distance(neighbour_box) < *first_reach)) return false;

  const LogicalEdge near_edge = is_after ? kLineStart : kLineEnd;
  ElementList content(Content(neighbour).begin(), Content(neighbour).end()), rest;
  // Sorted from the formula outwards, as SignsBeside expects and as the growing reach needs.
  SortElementsByOrientation(content, line.frame, near_edge);
  SignsBeside signs;
  float reach = *first_reach;
  bool goes_on = true;
  for (CJXQDFLR_ContentElement* element : content) {
    const CJXQDFLR_Rect box = line.frame.Turn(BoxOf(*element));
    // Once an element is out of reach, all behind it go to the rest, even if one of them would be
    // near enough.
    goes_on = goes_on && distance(box) < reach;
    if (!goes_on) {
      rest.push_back(element);
      continue;
    }
    // Distances are taken from the formula's edge, so the reach has to grow past each element.
    // With a reach of 3, an element 6 wide at distance 2 raises it to 17; it ends at 8, so the
    // next may follow with a gap below 9.
    reach += distance(box) + 2 * box.Width();
    CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) {
      signs.TakeGraphic(*element);
      continue;
    }
    ElementList characters = CutIntoCharacters(*text);
    SortElementsByOrientation(characters, line.frame, near_edge);
    for (CJXQDFLR_ContentElement* character : characters) {
      if (goes_on) {
        // The character that ends the walk is already in waiting, so it is not lost; those after
        // it go to the rest.
        goes_on = signs.Take(*character);
      } else {
        rest.push_back(character);
      }
    }
  }
  // Letters alone don't join a formula; at least one sign or graphic must have been taken.
  if (signs.taken().empty()) return false;
  // Letters without a sign behind them return to the neighbour, where StoreRest restores their
  // order.
  rest.insert(rest.end(), signs.waiting().begin(), signs.waiting().end());
  StoreRest(line, neighbour, std::move(rest));
  AppendContent(formula, signs.taken());
  return true;
}

bool AbsorbNeighbourSymbols(FormulaCandidates& line) {
  if (line.others.empty()) return false;
  StructureList all = line.others;
  all.insert(all.end(), line.formulas.begin(), line.formulas.end());
  line.Sort(all);
  bool changed = false;
  for (size_t i = 0; i + 1 < all.size();) {
    const bool is_after = all[i]->Is(StructureType::kFormula);
    // Only a formula next to a non-formula is of interest. A neighbour between two formulas is
    // tried with the left one first, and what is left of it with the right one.
    if (is_after == all[i + 1]->Is(StructureType::kFormula)) {
      ++i;
      continue;
    }
    const size_t neighbour = is_after ? i + 1 : i, formula = is_after ? i : i + 1;
    changed = AbsorbFromNeighbour(line, *all[neighbour], *all[formula], is_after) || changed;
    // A neighbour that is used up makes room for the one behind it.
    if (std::ranges::find(line.others, all[neighbour]) == line.others.end()) {
      // The index stays, so the formula meets its new neighbour next. The pointer was only
      // compared, not followed, as the element may be retired.
      all.erase(all.begin() + neighbour);
    } else {
      ++i;
    }
  }
  return changed;
}

}  // namespace

bool IsOneFormula(const FormulaCandidates& line) {
  constexpr float kLeastExtent = 0.8f;
  constexpr float kMostOther = 0.1f;  // of the elements
  CJXQDFLR_RangeList formulas, all;
  size_t formula_elements = 0, other_elements = 0;
  for (const Element* formula : line.formulas) {
    const CJXQDFLR_Rect box = line.BoxOf(*formula);
    // Counted even if the box is invalid, so that the share of elements is complete while the
    // extent leaves it out.
    formula_elements += GetContentElementsDeep(*formula).size();
    if (box.IsInvalid()) continue;
    formulas.InsertRange(box.Horizontal());
    all.InsertRange(box.Horizontal());
  }
  for (const Element* other : line.others) {
    // One Han character outside the formulas shows that the line is text with formulas in it.
    if (ContainsHanCharacter(*other)) return false;
    const CJXQDFLR_Rect box = line.BoxOf(*other);
    other_elements += GetContentElementsDeep(*other).size();
    if (!box.IsInvalid()) all.InsertRange(box.Horizontal());
  }
  // The epsilon keeps a line without extent from dividing by zero.
  const float extent = formulas.TotalLength() / (all.TotalLength() + kEpsilon);
  const float others = static_cast<float>(other_elements) / (formula_elements + other_elements);
  // Formulas over 85 of 100 units suffice. So does one foreign element among 20, however wide it
  // is. Without elements the share is 0 / 0, a NaN that fails both comparisons, and the result is
  // false.
  return extent >= kLeastExtent || (others > 0 && others < kMostOther);
}

void ConsolidateFormulas(FormulaCandidates& line) {
  // Bounds the work if the passes go on changing something.
  constexpr int kMaxPasses = 11;
  for (int pass = 0; pass < kMaxPasses; ++pass) {
    bool changed = MergeFormulas(line, Overlap);
    // The call stands before `||`, so that the step runs even when an earlier one has changed
    // something.
    changed = AbsorbOverlappingContent(line) || changed;
    changed = AbsorbNeighbourSymbols(line) || changed;
    changed = MergeFormulas(line, NearlyTouch) || changed;
    if (!changed) return;
  }
}

}  // namespace layout
