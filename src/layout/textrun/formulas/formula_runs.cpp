/*
 * Sorts out which stretches of a supposed formula are mathematical and which are plain text.
 * BuildCandidateRuns drives the work: texts are cut into characters, those whose boxes overlap
 * along the line are joined into runs, and later passes set the is_formula flag, split runs or
 * merge neighbours. The passes share one run list and change it in place, so their order matters:
 * some count on plain runs of one element, others on runs sorted from left to right or alternating
 * in kind.
 */
#include "layout/textrun/formulas/formula_runs.h"

#include <optional>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/text_checks.h"

namespace layout {
namespace {

using FormulaRuns = std::vector<FormulaRun>;

// ---- Characters

bool IsMathCharacter(char32_t c) {
  // The minus sign U+2212 and the signs of sums and integrals fall into the second range;
  // comparisons such as U+2264 lie above it and count as mere signs.
  return base::InRange(c, 0x370, 0x3FF) || base::InRange(c, 0x2200, 0x2233);
}

// Digits, punctuation, signs.
bool IsSignCharacter(char32_t c) {
  if (base::InRange(c, 0x21, 0x7E)) return !base::IsAsciiLetter(c);
  constexpr std::pair<char32_t, char32_t> kSigns[] = {
      {0xA1, 0xFF},     {0x2010, 0x205E}, {0x2100, 0x214F}, {0x2234, 0x22FF},
      {0x2460, 0x24FF}, {0x3001, 0x303F}, {0xFF01, 0xFFEE},
  };
  return std::ranges::any_of(kSigns, [c](auto range) { return base::InRange(c, range.first, range.second); });
}

// One mathematical character decides at once, whatever else the text holds. Otherwise the larger
// count wins, and a tie goes to symbols: "a1" has one sign and one other, so it is kSymbols, as is
// a text without countable characters.
CharsOfElement ClassifyChars(const CJXQDFLR_TextElement& text) {
  int signs = 0, others = 0;
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  for (int i = range.begin; i < range.end; ++i) {
    // Entries with the code -1 are skipped before their code point is read, so they count for
    // neither side.
    if (text.GetCharCode(i) == -1) continue;
    const char32_t c = text.GetCharCodePoint(i);
    if (IsMathCharacter(c)) return CharsOfElement::kMath;
    ++(IsSignCharacter(c) ? signs : others);
  }
  return signs < others ? CharsOfElement::kText : CharsOfElement::kSymbols;
}

// More than half of the elements are symbols, or one is mathematical.
bool IsMostlySymbols(const ElementList& elements) {
  size_t symbols = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    const CharsOfElement kind = text ? ClassifyChars(*text) : CharsOfElement::kText;
    if (kind == CharsOfElement::kMath) return true;
    if (kind == CharsOfElement::kSymbols) ++symbols;
  }
  // Exactly half is not enough: one symbol among two elements gives 2 > 2, which fails, while two
  // among three give 4 > 3. An empty list is not symbols either.
  return 2 * symbols > elements.size();
}

enum class Bracket : uint8_t { kNone, kOpening, kClosing };

Bracket BracketOf(const CJXQDFLR_ContentElement& element) {
  constexpr CharSet kOpening = U"[({〈《「『【〔〖〘〚\uFE59\uFE5B\uFE5D\uFE64\u00FE（＜［｛｟｢";
  constexpr CharSet kClosing = U"])}〉》」』】〕〗〙〛\uFE5A\uFE5C\uFE5E\uFE65）＞］｝｠｣";
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  // A bracket counts if it is an element of its own, which is why texts are cut into characters
  // before brackets are paired.
  if (!text || text->GetCharCount() != 1) return Bracket::kNone;
  const char32_t c = text->GetCharCodePoint(text->GetCharIntRange().begin);
  if (kOpening.Contains(c)) return Bracket::kOpening;
  return kClosing.Contains(c) ? Bracket::kClosing : Bracket::kNone;
}

// ---- Places

class FormulaBoxes {
 public:
  // The frame is held by reference and must outlive this object.
  explicit FormulaBoxes(const ReadingFrame& frame) : frame_(frame) {}

  CJXQDFLR_Rect Of(const CJXQDFLR_ContentElement& element, Measure measure = Measure::kGlyphs) const {
    return frame_.Turn(BoxOf(element, measure));
  }
  CJXQDFLR_Rect Of(const FormulaRun& run) const { return frame_.Turn(BoxOf(run.elements)); }
  // A stroke is measured by its ink where that is known, and a text by its font-clipped box; the
  // rest falls back to the glyph box.
  CJXQDFLR_Rect OfInk(const CJXQDFLR_ContentElement& element) const {
    const std::optional<CJXQDFLR_Rect> ink = element.IsPath() ? GetElementInkBox(element) : std::nullopt;
    return ink ? frame_.Turn(*ink) : Of(element, element.IsText() ? Measure::kFontClipped : Measure::kGlyphs);
  }

  void Sort(ElementList& elements) const { SortElementsByOrientation(elements, frame_, kLineStart); }
  void Sort(FormulaRuns& runs) const {
    std::vector<std::pair<float, size_t>> places;
    for (const FormulaRun& run : runs) {
      const float left = Of(run).left;
      // NaN does not compare with anything and would break the sort, so such runs go to the end.
      // The index breaks ties, which keeps runs with the same left edge in their former order.
      places.emplace_back(std::isnan(left) ? std::numeric_limits<float>::infinity() : left, places.size());
    }
    std::ranges::sort(places);
    FormulaRuns sorted;
    for (const auto& [left, index] : places) sorted.push_back(std::move(runs[index]));
    runs = std::move(sorted);
  }

 private:
  const ReadingFrame& frame_;
};

// Small, and clearly above or below the middle of the other.
bool IsSubOrSuperscriptOf(const CJXQDFLR_Rect& base, const CJXQDFLR_Rect& other) {
  constexpr float kTallest = 0.8f, kReachIfItSticksOut = 0.25f, kReach = 1 / 3.0f;  // of the base's height
  if (base.IsInvalid() || other.IsInvalid() || other.Height() > kTallest * base.Height()) return false;
  const float middle = (base.top + base.bottom) / 2;
  // Coordinates grow upwards. With a base from 0 to 10, a box from 8 to 13 sticks out, may reach
  // 2.5 into the base and is raised, since 8 > 7.5. One from 7 to 12 reaches too deep, but one
  // from 7 to 10 stays inside and passes, since 7 > 6.67. Lowered boxes are tested the same way
  // from the bottom.
  const float above = base.Height() * (other.top > base.top ? kReachIfItSticksOut : kReach);
  if (other.bottom > middle && other.bottom > base.top - above) return true;
  const float below = base.Height() * (other.bottom < base.bottom ? kReachIfItSticksOut : kReach);
  return other.top < middle && other.top < base.bottom + below;
}

// ---- Runs

// A run of one element that is a sign belongs to the formula beside it.
void AttachLoneSymbols(FormulaRuns& runs) {
  for (size_t i = 0; i + 1 < runs.size();) {
    const bool text_is_first = runs[i + 1].is_formula;
    FormulaRun &text = runs[text_is_first ? i : i + 1], &formula = runs[text_is_first ? i + 1 : i];
    // Two neighbours of the same kind leave nothing to attach; this also covers the case where
    // both are plain and the names text and formula do not fit.
    if (text.is_formula == formula.is_formula || text.elements.size() != 1 ||
        ClassifyElementChars(*text.elements[0]) == CharsOfElement::kText) {
      ++i;
      continue;
    }
    // The element is copied over before the erase, which invalidates both references.
    formula.elements.push_back(text.elements[0]);
    runs.erase(runs.begin() + (text_is_first ? i : i + 1));
    // The grown formula may now stand beside another lone symbol on its left, so the pair before
    // it is looked at again.
    if (i > 0) --i;
  }
}

// What stands above each other, such as a fraction, is a formula.
FormulaRuns GroupIntoRuns(const ElementList& content, const FormulaBoxes& boxes) {
  constexpr float kLeastOverlap = 0.2f;  // of the narrower one
  ElementList elements;
  for (CJXQDFLR_ContentElement* element : content) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    const ElementList pieces = text ? CutIntoCharacters(*text) : ElementList{element};
    elements.insert(elements.end(), pieces.begin(), pieces.end());
  }
  boxes.Sort(elements);

  FormulaRuns runs;
  CJXQDFLR_Rect reference;
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = boxes.OfInk(*element);
    // Boxes 0 to 10 and 8 to 12 share 2 of the narrower width 4, so they join. A next box from
    // 11.5 to 20 shares 0.5 of 4 with the second one, which is below a fifth, and starts a new
    // run.
    const bool joins =
        !runs.empty() && reference.ToFloatRect().HorizontalOverlapAtLeast(box.ToFloatRect(), kLeastOverlap);
    if (!joins) runs.emplace_back();
    runs.back().elements.push_back(element);
    runs.back().is_formula = joins;
    // The reference is the box that reaches farthest right, not the latest one. Under a fraction
    // bar from 0 to 40 the characters at 5, 15 and 25 are thus all compared with the bar and stay
    // in one run.
    if (!joins || box.right > reference.right) reference = box;
  }
  AttachLoneSymbols(runs);
  return runs;
}

// The last element of a formula that holds a mathematical character.
const CJXQDFLR_ContentElement* LastMathElement(const FormulaRun& run) {
  const auto found = std::find_if(run.elements.rbegin(), run.elements.rend(), [&](const auto* element) {
    return ClassifyElementChars(*element) == CharsOfElement::kMath;
  });
  return found == run.elements.rend() ? nullptr : *found;
}

// Looks for what is raised or lowered beside the mathematical character of one run, from the next run on.
void FindScriptsOf(FormulaRuns& runs, size_t base, const std::vector<CJXQDFLR_Rect>& run_boxes,
                   const FormulaBoxes& boxes) {
  constexpr float kOneLevel = 0.2f;  // of the base's height
  FormulaRun& run = runs[base];
  // A plain run still has a single element here, because joining a second one made it a formula,
  // so looking at the front is enough.
  if (!run.is_formula && ClassifyElementChars(*run.elements.front()) != CharsOfElement::kMath) {
    return;
  }
  const CJXQDFLR_Rect& box = run_boxes[base];
  const CJXQDFLR_ContentElement* marker = run.is_formula ? LastMathElement(run) : nullptr;
  if (run.is_formula && !marker) return;
  for (size_t i = base + 1; i < runs.size(); ++i) {
    FormulaRun& other = runs[i];
    // Two formulas need no decision, but the search goes on behind the second one.
    if (run.is_formula && other.is_formula) continue;
    if (run.is_formula) {
      // The marker is missing if the run was plain at the start and became a formula in an earlier
      // round. From then on candidates are measured against this character.
      if (!marker) marker = LastMathElement(run);
      // A run whose middle lies within a fifth of the height from that of the base is on the same
      // level and ends the search: in "π²r" the 2 is taken in and the r stops it.
      if (std::abs(box.Center().y - run_boxes[i].Center().y) < kOneLevel * box.Height() ||
          !IsSubOrSuperscriptOf(boxes.Of(*marker, Measure::kFontClipped), run_boxes[i])) {
        return;
      }
    } else if (other.is_formula) {
      const CJXQDFLR_ContentElement& first = *other.elements.front();
      if (!first.IsText() || !IsSubOrSuperscriptOf(box, boxes.Of(first, Measure::kFontClipped))) return;
    } else if (!IsSubOrSuperscriptOf(box, run_boxes[i])) {
      return;
    }
    run.is_formula = other.is_formula = true;
  }
}

// Characters of one text object were set as text, even where their boxes overlap.
void SplitSingleSourceFormulaRuns(FormulaRuns& runs) {
  FormulaRuns split;
  for (FormulaRun& run : runs) {
    const bool has_one_source =
        run.is_formula && run.elements.size() > 1 &&
        std::ranges::all_of(run.elements, [&](const CJXQDFLR_ContentElement* element) {
          return element->GetPageObjectIndex() == run.elements.front()->GetPageObjectIndex();
        });
    if (!has_one_source) {
      split.push_back(std::move(run));
      continue;
    }
    // The pieces become plain again, even if a script search had marked the run.
    for (CJXQDFLR_ContentElement* element : run.elements) split.push_back({{element}});
  }
  runs = std::move(split);
}

bool IsComma(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text && text->GetCharCodePoint(text->GetCharIntRange().begin) == ',';
}

// "(a+b)" is a formula, "(a, b)" is not.
void MarkBracketedRuns(FormulaRuns& runs) {
  std::vector<size_t> open;
  std::vector<CJXQDFLR_IntRange> pairs;
  // Kinds of brackets are not compared, so "(" may be closed by "]". A closing bracket without an
  // open one is ignored, and a pair within one run is dropped since it has nothing to spread to.
  const auto close = [&](size_t last, bool without_commas) {
    if (open.empty()) return;
    const size_t first = open.back();
    open.pop_back();
    if (first == last) return;
    const auto has_comma = [](const FormulaRun& run) {
      return !run.is_formula && run.elements.size() == 1 && IsComma(*run.elements[0]);
    };
    // In "(a, b)" the comma is a plain run between the two brackets, so the pair is given up. The
    // check is left out when the closing bracket already belongs to a formula.
    if (without_commas && std::any_of(runs.begin() + first, runs.begin() + last + 1, has_comma)) return;
    pairs.push_back({static_cast<int>(first), static_cast<int>(last) + 1});
  };
  for (size_t i = 0; i < runs.size(); ++i) {
    if (!runs[i].is_formula && runs[i].elements.size() != 1) continue;
    for (const CJXQDFLR_ContentElement* element : runs[i].elements) {
      const Bracket bracket = BracketOf(*element);
      if (bracket == Bracket::kOpening) open.push_back(i);
      if (bracket == Bracket::kClosing) close(i, /*without_commas=*/!runs[i].is_formula);
    }
  }
  // Marking waits until the scan is over, because the comma test reads the same flags and an inner
  // pair could otherwise hide a comma from an outer one.
  for (const CJXQDFLR_IntRange pair : pairs) {
    for (int i = pair.begin; i < pair.end; ++i) runs[i].is_formula = true;
  }
}

void AppendElements(FormulaRun& run, const FormulaRun& added) {
  run.elements.insert(run.elements.end(), added.elements.begin(), added.elements.end());
}

// Afterwards neighbours differ in kind, which AttachShortSymbolRuns relies on.
void MergeSameKindRuns(FormulaRuns& runs) {
  FormulaRuns merged;
  for (FormulaRun& run : runs) {
    if (!merged.empty() && merged.back().is_formula == run.is_formula) {
      AppendElements(merged.back(), run);
    } else {
      merged.push_back(std::move(run));
    }
  }
  runs = std::move(merged);
}

// The runs are of alternating kinds.
void AttachShortSymbolRuns(FormulaRuns& runs) {
  constexpr size_t kLongest = 3;
  // Between two formulas any character will do.
  for (size_t i = 1; i + 1 < runs.size();) {
    if (runs[i].is_formula || runs[i].elements.size() != 1 || !runs[i - 1].is_formula ||
        !runs[i + 1].is_formula) {
      ++i;
      continue;
    }
    // This leaves two formulas side by side, which the last merge in BuildCandidateRuns joins.
    AppendElements(runs[i - 1], runs[i]);
    runs.erase(runs.begin() + i);
  }
  const auto is_attached = [](const FormulaRun& text, const FormulaRun& formula) {
    return !text.is_formula && formula.is_formula && text.elements.size() <= kLongest &&
           IsMostlySymbols(text.elements);
  };
  for (size_t i = 0; i + 1 < runs.size();) {
    // The formula on the left is tried first, so "=2" between two formulas goes to the left one.
    // "x=" is half symbols and stays text, as do four signs in a row. The index stays put because
    // the new neighbour may be attached as well.
    if (is_attached(runs[i + 1], runs[i])) {
      AppendElements(runs[i], runs[i + 1]);
      runs.erase(runs.begin() + i + 1);
    } else if (is_attached(runs[i], runs[i + 1])) {
      AppendElements(runs[i + 1], runs[i]);
      runs.erase(runs.begin() + i);
    } else {
      ++i;
    }
  }
}

}  // namespace

CharsOfElement ClassifyElementChars(const CJXQDFLR_ContentElement& element) {
  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) return ClassifyChars(*text);
  // Strokes count as symbols so that a lone bar can be attached to the formula beside it.
  return element.IsPath() ? CharsOfElement::kSymbols : CharsOfElement::kText;
}

std::vector<FormulaRun> BuildCandidateRuns(ElementList content, const ReadingFrame& frame) {
  // Each run is compared with all that follow it.
  constexpr size_t kMaxRuns = 1000;
  const FormulaBoxes boxes(frame);
  boxes.Sort(content);
  FormulaRuns runs = GroupIntoRuns(content, boxes);
  // Comparing pairs grows with the square of the count, so beyond 1000 runs the whole content is
  // returned uncut as one formula.
  if (runs.size() > kMaxRuns) return {{.elements = std::move(content), .is_formula = true}};

  std::vector<CJXQDFLR_Rect> run_boxes;
  // The boxes are taken once and matched by index, so no run may be added, removed or changed in
  // its elements until the script search is done.
  for (const FormulaRun& run : runs) run_boxes.push_back(boxes.Of(run));
  for (size_t i = 0; i + 1 < runs.size(); ++i) FindScriptsOf(runs, i, run_boxes, boxes);
  SplitSingleSourceFormulaRuns(runs);
  for (FormulaRun& run : runs) {
    // This comes after the split, which would hand back plain runs for strokes too.
    run.is_formula = run.is_formula || (run.elements.size() == 1 && !run.elements[0]->IsText());
  }
  // Brackets are paired by position in the list, so the runs must be in reading order first.
  boxes.Sort(runs);
  MarkBracketedRuns(runs);
  MergeSameKindRuns(runs);
  AttachShortSymbolRuns(runs);
  MergeSameKindRuns(runs);
  return runs;
}

}  // namespace layout
