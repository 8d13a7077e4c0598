/*
 * Measures a block of graphics against the text of its line, so that the later tests share one set
 * of boxes. The context holds the runs with their boxes and gathers run groups, brackets and
 * drawings when they are first asked for. Building a candidate takes its box, finds the runs
 * beside it through the context and collects the text it covers. The gathered answers are not
 * refreshed, so the line must stay as it is while a context is in use, and the context must
 * outlive its candidates.
 */
#include "layout/textrun/decorations/candidate.h"

#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

constexpr std::u32string_view kOpeningBrackets = U"([{\u2E28\uFF08", kClosingBrackets = U")]}\u2E29\uFF09";

bool Holds(std::u32string_view characters, char32_t c) { return characters.find(c) != characters.npos; }

}  // namespace

// The boxes stand in the same order as the runs, because indices found among the boxes are used to
// pick the runs.
DecorationContext::DecorationContext(DecoratedLine& line, StructureList members)
    : line(line), runs(std::move(members), line) {
  for (const CJXQDFLR_StructureElement* run : runs.runs) run_boxes_.push_back(BoxOf(*run, line.frame));
}

const RunGroup* DecorationContext::FindRunsNear(const CJXQDFLR_Rect& rect) {
  const CJXQDFLR_IntRange range = FindRunsNearRect(run_boxes_, rect, line.frame);
  if (!range.HasLength()) return nullptr;
  const auto [begin, end] = range;
  const StructureList members(runs.runs.begin() + begin, runs.runs.begin() + end);
  // Blocks beside the same runs share one group. Entries of a map do not move when others are
  // added, so the pointer stays good as long as the context does.
  return &groups_.try_emplace({begin, end}, members, line).first->second;
}

std::span<const Bracket> DecorationContext::Brackets() {
  if (brackets_) return *brackets_;
  brackets_.emplace();
  for (const CJXQDFLR_StructureElement* run : runs.runs) {
    if (!run->Is(StructureType::kSpan)) continue;
    for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*run)) {
      const auto* text = AsTextElement(element);
      if (!text) {
        // The list is emptied but stays set, so later calls return this empty answer without
        // another search.
        brackets_->clear();
        return *brackets_;
      }
      for (const MeasuredChar& c : MeasuredChars(*text)) {
        const bool opens = Holds(kOpeningBrackets, c.code_point);
        if (!opens && !Holds(kClosingBrackets, c.code_point)) continue;
        brackets_->push_back({opens, line.CharBox(*text, c.index, Measure::kFontClipped)});
      }
    }
  }
  // An odd count proves that a bracket has no partner, and then none of them is used.
  if (brackets_->size() % 2 != 0) brackets_->clear();
  return *brackets_;
}

std::span<const std::pair<const CJXQDFLR_StructureElement*, CJXQDFLR_Rect>> DecorationContext::Drawings() {
  if (drawings_) return *drawings_;
  drawings_.emplace();
  for (const CJXQDFLR_StructureElement* child : line.children) {
    if (!child->Is(StructureType::kDecoration)) continue;
    const ElementList content = GetContentElementsDeep(*child);
    if (!content.empty() && HasOnly(content, {ElementKind::kPath}))
      drawings_->emplace_back(child, BoxOf(*child, line.frame));
  }
  return *drawings_;
}

// Each member is computed from those declared before it, so their order in the class must be kept:
// the box finds the near runs, and these give the covered text and its box.
Candidate::Candidate(CJXQDFLR_StructureElement& element, DecorationContext& context)
    : element(element),
      context(context),
      content(GetContentElementsDeep(element)),
      box(BoxOf(element, context.line.frame)),
      near_runs(context.FindRunsNear(box)),
      covered(near_runs ? CollectDecoratedText(*near_runs, box) : DecoratedTextSpan{}),
      text_box(near_runs ? GetDecoratedTextBox(covered, *near_runs) : CJXQDFLR_Rect{}) {}

// Goes from the last run to the first: runs behind the rectangle pull the end back, and the first
// one found before it sets the begin and stops the search. For runs at 0-50, 50-100 and 100-150
// and a rectangle at 52-98, the end becomes 2 and the begin 1, which leaves the middle run. An
// overlap of up to 3 counts as a gap, so a rectangle at 48-98 gives the same.
CJXQDFLR_IntRange FindRunsNearRect(std::span<const CJXQDFLR_Rect> runs, const CJXQDFLR_Rect& rect,
                                   const ReadingFrame& frame) {
  constexpr float kLeastOverlap = 3;  // points
  CJXQDFLR_IntRange range{0, static_cast<int>(runs.size())};
  for (int i = range.end - 1; i >= 0; --i) {
    // A run without length has no side to be on; it moves neither end of the range.
    if (frame.Along(runs[i]).IsEmpty()) continue;
    if (frame.GapAlong(runs[i], rect) >= -kLeastOverlap) {
      range.begin = i + 1;
      break;
    }
    if (frame.GapAlong(rect, runs[i]) >= -kLeastOverlap) range.end = i;
  }
  return range;
}

}  // namespace layout
