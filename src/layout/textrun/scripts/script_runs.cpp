// Cuts runs where a complex script begins or ends, and joins neighbours of the same script.

#include "base/text/unicode_classes.h"
#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/scripts/script_shaper.h"

namespace layout {

using Element = CJXQDFLR_StructureElement;

bool CJXQDFLR_ShapeText::IsNeutralCharElement(const CJXQDFLR_ContentElement& element) const {
  if (!element.IsText()) return false;
  // Text of two rings is not neutral: the rule holds for exactly one code unit.
  const CJXQ_WideString text = element.GetText();
  return text.size() == 1 && IsNeutralChar(text[0]);
}

bool CJXQDFLR_ShapeText::IsNeutralCharRun(const Element& run) const {
  return run.Is(StructureType::kSpan) && Content(run).size() == 1 && IsNeutralCharElement(*Content(run)[0]);
}

void CJXQDFLR_ShapeText::NormalizeText(CJXQ_WideString& text) const {
  constexpr char16_t kRingMark = 0x0E4D;
  char16_t before = 0;
  for (char16_t& c : text) {
    const char16_t read = c;
    // Compares with the character as it was read, not as it was replaced. In Thai, a letter
    // followed by "00" gets one mark: the second zero follows a zero, which is no letter of the
    // script. The length stays the same, on which RegroupClusters relies.
    if (before != 0 && IsNeutralChar(read) && IsScriptChar(before)) c = kRingMark;
    before = read;
  }
}

namespace {

// Before each character at which the script begins or ends. The blanks at a cut count to neither side.
std::vector<int> FindScriptChanges(const CJXQDFLR_ShapeText& shaper, const CJXQDFLR_TextElement& text) {
  std::vector<int> places;
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  bool in_script = false, begins_piece = true;
  for (int i = range.begin; i < range.end; ++i) {
    if (text.GetCharCode(i) == -1) continue;
    const char32_t c = text.GetCharCodePoint(i);
    const bool is_script = shaper.IsScriptChar(c);
    if (!begins_piece && is_script != in_script) {
      places.push_back(i);
      begins_piece = true;
    }
    // A blank behind a cut leaves the script of the new piece open until the next visible
    // character. Two Thai letters, a blank and "ab" are cut at 2 alone, so the blank goes with
    // "ab". Before the first cut a blank does count, as text outside the script.
    if (!begins_piece || (!places.empty() && IsSpaceChar(c))) continue;
    in_script = is_script;
    begins_piece = false;
  }
  return places;
}

void SplitMixedElements(const CJXQDFLR_ShapeText& shaper, Element& run) {
  if (shaper.IsScriptRun(run)) return;
  ElementList content;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    // An element that counts as script text stays whole, even if it holds a few other characters.
    if (!text || shaper.IsScriptElement(*text)) {
      content.push_back(element);
      continue;
    }
    const ElementList pieces = CutTextAt(*text, FindScriptChanges(shaper, *text));
    content.insert(content.end(), pieces.begin(), pieces.end());
  }
  // More elements than before means that something was cut; otherwise the run needs no new list.
  if (content.size() > Content(run).size()) StoreChildren(run, std::move(content));
}

}  // namespace

void CJXQDFLR_ShapeText::SplitRunsByScript(LineEdit& line) const {
  // Empty runs are taken out of line.children inside the loop, so the loop must go over a gathered
  // list and not over the children themselves.
  for (Element* run :
       line.Gather([](const Element& child) { return child.Is(StructureType::kSpan) && child.IsLeaf(); })) {
    if (Content(*run).empty()) {
      std::erase(line.children, run);
      Retire(*run);
      continue;
    }
    // CutBetween parts whole elements, so mixed ones have to be split first.
    SplitMixedElements(*this, *run);
    line.CutBetween(*run, [&](ElementSpan before, const CJXQDFLR_ContentElement& next) {
      const bool in_script = IsScriptElement(*before.front());
      // A ring behind script text stays with it as a possible mark. One that stands before script
      // text is parted from it.
      return IsScriptElement(next) != in_script && !(in_script && IsNeutralCharElement(next));
    });
  }
}

void CJXQDFLR_ShapeText::JoinAdjacentScriptRuns(LineEdit& line) const {
  const StructureList joined = line.JoinNeighbours(
      [&](const Element& run, const Element& next) { return IsScriptRun(run) && IsScriptRun(next); });
  // Joined runs may have overlapped, so their elements are put in order for ReorderMarks, which
  // compares neighbours.
  for (Element* run : joined) line.SortContent(*run);
}

}  // namespace layout
