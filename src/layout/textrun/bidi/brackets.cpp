// Turns pairs of brackets in a line that has become right-to-left.

#include <ranges>

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/textrun/bidi/direction.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

enum class BracketSide : uint8_t { kNone, kOpening, kClosing };

BracketSide GetBracketSide(char32_t c) {
  switch (c) {
    case U'(':
    case U'[':
    case U'{':
    case 0x2E28:
      return BracketSide::kOpening;
    case U')':
    case U']':
    case U'}':
    case 0x2E29:
      return BracketSide::kClosing;
    default:
      return BracketSide::kNone;
  }
}

// A character that stands for several letters is not taken for a bracket, nor is one whose glyph
// has no area, since there would be nothing to see turned.
bool IsVisibleBracket(const CJXQDFLR_TextElement& text, int index) {
  const CJXQ_WideString characters = text.GetCharText(index);
  return characters.size() == 1 && GetBracketSide(characters[0]) != BracketSide::kNone &&
         text.GetFontUtils().GetCharBBox(text.GetFont(), text.GetCharCode(index)).HasArea();
}

// "a(b)c" becomes "(", "b", ")", "c", "a": until the line is sorted, the text before its first bracket comes
// last.
std::vector<ElementList> CutAtBrackets(CJXQDFLR_TextElement& text) {
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  std::vector<int> places;
  for (int index = range.begin; index < range.end; ++index) {
    // Cuts before and after each bracket. In "a(b)c" the brackets at 1 and 3 give the places 1, 2,
    // 3 and 4, and so five pieces.
    if (IsVisibleBracket(text, index)) places.insert(places.end(), {index, index + 1});
  }
  if (places.empty()) return {};
  std::vector<ElementList> runs;
  for (CJXQDFLR_ContentElement* piece : CutTextAt(text, places)) runs.push_back({piece});
  const CJXQDFLR_TextElement& first = *AsTextElement(runs.front().front());
  // Only text that does not begin with a bracket has a piece in front to move to the end.
  if (!IsVisibleBracket(first, first.GetCharIntRange().begin)) std::ranges::rotate(runs, runs.begin() + 1);
  return runs;
}

// Elements without brackets are gathered and stay together in one run; they are closed off before
// the pieces of an element with brackets, which keeps the content in order. A run without any
// bracket is not touched.
void SplitOutBrackets(LineEdit& line, Element& run) {
  std::vector<ElementList> runs;
  ElementList others;
  const auto close_others = [&] {
    if (!others.empty()) runs.push_back(std::exchange(others, {}));
  };
  bool has_brackets = false;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    std::vector<ElementList> pieces = text ? CutAtBrackets(*text) : std::vector<ElementList>();
    if (pieces.empty()) {
      others.push_back(element);
      continue;
    }
    has_brackets = true;
    close_others();
    std::ranges::move(pieces, std::back_inserter(runs));
  }
  if (!has_brackets) return;
  close_others();

  // The run itself stays as the first span and keeps the first part of the content. The others are
  // new spans with its kind, orientation and attributes, so they are still read as the run was.
  StructureList spans{&run};
  for (ElementList& content : runs | std::views::drop(1)) {
    spans.push_back(&NewLeaf(line.context(), StructureType::kSpan, std::move(content), run.GetContentsKind(),
                             run.GetOrientation()));
    spans.back()->CopyAttrsFrom(run);
  }
  StoreChildren(run, std::move(runs.front()));
  line.Replace(run, spans);
}

// 0 unless the run is one bracket, however often it is repeated.
char32_t BracketOfRun(const Element& run) {
  if (!run.Is(StructureType::kSpan) || !run.IsLeaf() || Content(run).size() != 1) return 0;
  const CJXQDFLR_TextElement* text = AsTextElement(Content(run)[0]);
  if (!text) return 0;
  char32_t bracket = 0;
  const CJXQDFLR_IntRange range = text->GetCharIntRange();
  for (int index = range.begin; index < range.end; ++index) {
    const char32_t c = text->GetCharCodePoint(index);
    if (c == 0) continue;
    if (bracket != 0 && c != bracket) return 0;
    bracket = c;
  }
  return GetBracketSide(bracket) == BracketSide::kNone ? 0 : bracket;
}

}  // namespace

// A pair with something between it needs at least three parts, so shorter lines are left as they
// are. Each bracket is first split into a run of its own, because only whole runs can be turned.
void ReorderRightToLeftContainer(LineEdit& line) {
  if (line.children.size() + line.decorations.size() < 3) return;
  for (Element* child : StructureList(line.children)) {
    if (child->Is(StructureType::kSpan) && child->IsLeaf()) SplitOutBrackets(line, *child);
  }

  // The direction is stored since turning a pair changes its runs, and the second bracket of one
  // pair is looked at again as the first of the next.
  struct Bracket {
    size_t place;
    char32_t character;
    bool is_leftwards;  // before any pair is turned
  };
  std::vector<Bracket> brackets;
  for (size_t i = 0; i < line.children.size(); ++i) {
    const char32_t character = BracketOfRun(*line.children[i]);
    if (character != 0) brackets.push_back({i, character, IsReadLeftwards(*line.children[i])});
  }
  // With an odd number one bracket has no partner, so none is turned.
  if (brackets.size() % 2 != 0) return;
  // Looks at each two brackets that follow one another. In "(a)b(c)" with all of them rightward,
  // the first two are turned, the middle two are not, as a closing bracket comes first there, and
  // the last two are turned again.
  for (size_t i = 1; i < brackets.size(); ++i) {
    const Bracket &first = brackets[i - 1], &last = brackets[i];
    // Parentheses are neighbours in Unicode; square and curly brackets are not.
    const bool are_parentheses =
        first.character + 1 == last.character || last.character + 1 == first.character;
    // A pair needs opposite sides, equal direction and something between. Its first bracket must
    // be an opening one if it is read rightwards, and a closing one if leftwards. Parentheses have
    // the codes 0x28 and 0x29 and pass; square brackets, 0x5B and 0x5D, do not.
    const BracketSide side = GetBracketSide(first.character);
    if (!are_parentheses || last.place == first.place + 1 || side == GetBracketSide(last.character) ||
        first.is_leftwards != last.is_leftwards || (side == BracketSide::kClosing) != first.is_leftwards) {
      continue;
    }
    // Both brackets get the opposite of the direction they had, so they stay a matching pair.
    const PageDirection direction = first.is_leftwards ? PageDirection::kRight : PageDirection::kLeft;
    for (const size_t place : {first.place, last.place}) {
      Element& run = *line.children[place];
      ApplyBlockOrientation(run, MakeBlockOrientation(run.GetOrientation(), direction));
    }
  }
}

}  // namespace layout
