/*
 * Turns the parts of a line that form mathematics into formula elements, by running a fixed chain
 * of passes over one shared LineEdit. A line without text skips the chain, and its graphics may be
 * gathered into a single element instead. Operators are cut out of their runs first, so that the
 * building passes find them standing alone. Flattening comes last, because growing still depends
 * on the stacked or composed arrangement that flattening removes. The helpers at the end serve the
 * passes: MakeFormula replaces several children by one formula and keeps its place in the line.
 */
#include "layout/textrun/formulas/formula_organizer.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/textrun/formulas/formula_passes.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Roots, sums, arrows and integral signs, which get a run of their own.
constexpr bool IsBigOperator(char16_t c) {
  return c == u'√' || c == u'∑' || c == u'→' || base::InRange(c, 0x222B, 0x2233);
}

// Gathers in one walk what Process needs to choose between the chain of passes and the grouping of
// graphics.
struct LineContent {
  explicit LineContent(const LineEdit& line) {
    for (const Element* child : line.children) {
      has_text = has_text || child->FindPartList();
      ForEachContentElement(*child, [this](const CJXQDFLR_ContentElement& element) {
        if (element.IsAnnotation()) return;
        // Graphics that carry recognized parts count as text as well, so such a line is not merged
        // into one drawing.
        has_text = has_text || element.IsText() || HasPathOrImageParts(element);
        ++graphics;
        only_paths = only_paths && element.IsPath();
      });
    }
  }

  bool has_text = false;
  int graphics = 0;
  bool only_paths = true;
};

// Annotations and existing formulas survive as they are. Everything else gives up its content to
// one new leaf behind them.
void GroupGraphicsOnlyLine(LineEdit& line, bool only_paths) {
  ElementList content;
  StructureList kept;
  const auto take = [&](StructureList& children) {
    for (Element* child : children) {
      if (child->Is(StructureType::kAnnotation) || child->Is(StructureType::kFormula)) {
        kept.push_back(child);
        continue;
      }
      // The content is taken out before the emptied child is retired, since the new leaf goes on
      // using it.
      const ElementList own = DetachContentElementsDeep(*child);
      content.insert(content.end(), own.begin(), own.end());
      Retire(*child);
    }
    children.clear();
  };
  // Decorations are taken first, so their content comes before that of the children in the new
  // leaf.
  take(line.decorations);
  take(line.children);
  if (!content.empty()) {
    kept.push_back(&NewLeaf(line.context(), only_paths ? StructureType::kDecoration : StructureType::kFigure,
                            std::move(content)));
  }
  line.children = std::move(kept);
  ApplyBlockOrientation(line.element, {});
}

}  // namespace

void CJXQDFLR_TextRun_FormulaOrganizer::Process(LineEdit& line) {
  const LineContent content(line);
  if (!content.has_text) {
    // A single graphic, or a single child, has nothing to be joined with and stays untouched.
    if (content.graphics > 1 && line.children.size() > 1) GroupGraphicsOnlyLine(line, content.only_paths);
    return;
  }
  for (const auto pass : {IsolateMathOperators, BuildBarFractions, BuildSumFormulas, BuildIntegralFormulas,
                          BuildEquationBlocks, TagSpanStackFormulas, GrowFormulas, FlattenFormulas}) {
    pass(line);
  }
}

void CJXQDFLR_TextRun_FormulaOrganizer::StackFractions(LineEdit& line) { StackBarFractions(line); }

void IsolateMathOperators(LineEdit& line) {
  bool has_cut = false;
  for (Element* run : line.Runs()) {
    const bool is_text = !run->Is(StructureType::kHyphen) && !run->Is(StructureType::kCluster) &&
                         std::ranges::all_of(Content(*run), &CJXQDFLR_ContentElement::IsText);
    if (!is_text) continue;
    const CJXQ_WideString text = TextOf(*run);
    std::vector<size_t> places;
    for (size_t i = 0; i < text.size(); ++i) {
      if (!IsBigOperator(text[i])) continue;
      // Cuts go before and after the operator, but not at the ends of the text. In "a√b" the
      // places are 1 and 2. In "√√" the first sign adds 1, and the check on the last place keeps
      // the second from adding it again.
      if (i > 0 && (places.empty() || places.back() != i)) places.push_back(i);
      if (i + 1 < text.size()) places.push_back(i + 1);
    }
    // The cut stands before the "||", so it is carried out even when an earlier run has already
    // been cut.
    if (!places.empty()) has_cut = line.Cut(*run, places).size() > 1 || has_cut;
  }
  if (has_cut) line.Sort();
}

// In the order of the line, but of a fraction first what stands above the bar, and then all below it.
void SortFormula(ElementList& content, const ReadingFrame& frame) {
  constexpr float kMostOfIt = 0.6f;
  struct Key {
    float start = 0;  // of the fraction
    // 0 is above the bar or outside a fraction, 1 is level with the bar, 2 is below it.
    int row = 0;
  };
  SortElementsByOrientation(content, frame, kLineStart);
  std::vector<CJXQDFLR_Rect> bars;
  for (const CJXQDFLR_ContentElement* element : content) {
    // A bar must be longer along the line than across it, so an upright rule is not taken for one.
    const CJXQDFLR_Rect box = BoxOf(*element, frame);
    if (!element->IsText() && box.IsRuleLike() && frame.Along(box).Length() > frame.Across(box).Length())
      bars.push_back(box);
  }
  if (bars.empty()) return;
  // The sign makes the value grow in reading direction, so that smaller means earlier however the
  // frame is turned.
  const auto start_of = [&](const CJXQDFLR_Rect& box) {
    return frame.Edge(box, kLineStart) * frame.Sign(kLineStart);
  };
  const auto key_of = [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element, frame);
    const CJXQDFLR_FloatRange own = frame.Along(box);
    Key key{start_of(box), 0};
    float longest = 0;
    // The longest bar that spans at least 60% of the element decides. In nested fractions this is
    // the outer one, so an inner fraction stays together above or below it.
    for (const CJXQDFLR_Rect& bar : bars) {
      const CJXQDFLR_FloatRange extent = frame.Along(bar);
      if (!(extent.Length() > longest) || !(own.Intersection(extent).Length() >= kMostOfIt * own.Length()))
        continue;
      longest = extent.Length();
      const float below = (frame.Across(box).Center() - frame.Across(bar).Center()) * frame.Sign(kHead);
      // Half a unit of tolerance keeps the bar itself, and what is centred on it, in the middle
      // row: an offset of 3 gives row 2, of -3 row 0, and of 0.2 row 1.
      key = {start_of(bar), below > 0.5f ? 2 : below < -0.5f ? 0 : 1};
    }
    return key;
  };
  std::vector<std::pair<Key, CJXQDFLR_ContentElement*>> keyed;
  for (CJXQDFLR_ContentElement* element : content) keyed.emplace_back(key_of(element), element);
  // Elements with the same start and row keep the order of the first sort. A numerator, its bar
  // and its denominator share the start of the bar and are told apart by the row.
  std::ranges::stable_sort(keyed, [](const auto& a, const auto& b) {
    return a.first.start != b.first.start ? a.first.start < b.first.start : a.first.row < b.first.row;
  });
  std::ranges::transform(keyed, content.begin(), [](const auto& item) { return item.second; });
}

void FlattenFormulas(LineEdit& line) {
  for (Element* formula : line.children) {
    // A formula that is already a leaf holds its content directly and is left in its order.
    if (!formula->Is(StructureType::kFormula) || formula->IsLeaf()) continue;
    const ReadingFrame frame = line.FrameOf(*formula);
    ElementList content;
    if (formula->GetContentsKind() == ContentsKind::kStacked) {  // cases behind a brace: row by row
      for (Element* row : Children(*formula)) {
        ElementList own = DetachContentElementsDeep(*row);
        SortFormula(own, frame);
        content.insert(content.end(), own.begin(), own.end());
      }
    } else {
      content = DetachContentElementsDeep(*formula);
      SortFormula(content, frame);
    }
    ReadEquationsOneByOne(content, frame);
    // By now the content has been detached, so the inner elements are empty and can be retired
    // before the formula receives the content itself.
    for (Element* part : TakeChildren(*formula)) Retire(*part);
    formula->GetContents().SetChildren(std::move(content), ContentsKind::kContent, formula->GetOrientation());
  }
}

bool HasNoVisibleCjk(StructureSpan elements) {
  return std::ranges::none_of(elements, [](const Element* element) {
    return std::ranges::any_of(GetContentElementsDeep(*element), [](const CJXQDFLR_ContentElement* content) {
      return content->IsText() && std::ranges::any_of(content->GetText(), [](char16_t c) {
               return IsCjkScript(GetUnicodeScript(c));
             });
    });
  });
}

// Text without characters passes as well, as no character fails the test.
bool IsRunOf(const Element& run, base::FunctionRef<bool(char32_t)> test) {
  const ElementSpan content = Content(run);
  return run.Is(StructureType::kSpan) && content.size() == 1 && content[0]->IsText() &&
         std::ranges::all_of(content[0]->GetText(), [&](char16_t c) { return test(c); });
}

// The share is taken off at each end: 0.1 of a range 10 long leaves 8.
CJXQDFLR_FloatRange Shrunk(CJXQDFLR_FloatRange range, float share) {
  return range.Deflate(share * range.Length(), share * range.Length());
}

// The list of members must not be empty, and each member leaves the line. Leaves go into the
// formula whole, while others hand over their children and are retired.
Element& MakeFormula(LineEdit& line, const StructureList& members, ContentsKind kind) {
  StructureList parts;
  const auto place = std::ranges::find(line.children, members.front()) - line.children.begin();
  for (Element* member : members) {
    std::erase(line.children, member);
    if (member->IsLeaf()) {
      parts.push_back(member);
      continue;
    }
    const StructureList rows = TakeChildren(*member);
    parts.insert(parts.end(), rows.begin(), rows.end());
    Retire(*member);
  }
  SortElementsByOrientation(parts, line.frame, kLineStart);
  Element& formula =
      NewGroup(line.context(), StructureType::kFormula, parts, kind, line.element.GetOrientation());
  // Erasing shortens the list, so the place is limited to its new end. If the members are the
  // third and first of three children, the place is 2 but only one child remains, and the formula
  // goes in at 1.
  line.children.insert(line.children.begin() + std::min<ptrdiff_t>(place, std::ssize(line.children)),
                       &formula);
  return formula;
}

}  // namespace layout
