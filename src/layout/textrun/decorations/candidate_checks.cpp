// What can be asked of a graphic that may decorate text: is it small, a rule, an underline?

#include "layout/elements/paths/rule_patterns.h"
#include "layout/textrun/decorations/candidate.h"
#include "layout/textrun/decorations/rule_position.h"

namespace layout {
namespace {

// The size by which marks are small; 0 where there is no text.
float SizeOfMarks(const RunGroup& runs) {
  // The smallest of three measures wins, so large type does not make large marks small. Type of 12
  // in a box 15 high gives at most 10, from two thirds of the height.
  const float height = runs.line().Across(runs.box).Length();
  return std::min({runs.FontSize(), 2 * height / 3, kDefaultFontSize});
}

// Keeps the size tests to decorations and figures with usable boxes; an annotation or a form is
// never small by them.
bool IsMeasurable(const RunGroup& runs, const Candidate& mark) {
  return IsAnyOf(mark.element, {StructureType::kDecoration, StructureType::kFigure}) &&
         !runs.box.IsInvalid() && !mark.box.IsEmpty();
}

// Whether a rule stays beside a run, and neither under nor in it.
bool IsClearOfRun(const CJXQDFLR_Rect& rule, const CJXQDFLR_Rect& run, const ReadingFrame& frame) {
  constexpr float kMostOfRule = 0.15f;
  // Two full boxes are compared by their overlap as areas. As soon as one is a mere rule, only the
  // extents along the line count.
  if (!rule.IsRuleLike(-1) && !run.IsRuleLike(-1)) return run.OverlapIsMarginal(rule);
  const CJXQDFLR_FloatRange extent = frame.Along(rule), of_run = frame.Along(run);
  const CJXQDFLR_FloatRange common = extent.Intersection(of_run);
  // A rule at 50-150 is clear of a run at 0-60, as they share 10 of its 100, but not of one at
  // 0-70, which shares 20. A run that lies along the rule with its whole length is never clear,
  // however short it is.
  return !common.HasLength() || (!common.Contains(of_run) && common.Length() < kMostOfRule * extent.Length());
}

// Asks all runs of the line and not just the near ones, since a leader has to stay beside every
// one of them.
bool IsClearOfAllRuns(const Candidate& mark, const CJXQDFLR_Rect& rule) {
  return std::ranges::all_of(mark.context.run_boxes(), [&](const CJXQDFLR_Rect& run) {
    return IsClearOfRun(rule, run, mark.line().frame);
  });
}

}  // namespace

// Only decorations and figures made purely of paths or purely of images can fail here; anything
// else counts as along the text unmeasured.
bool RunsAlongText(const RunGroup& runs, const Candidate& mark) {
  if (!IsAnyOf(mark.element, {StructureType::kDecoration, StructureType::kFigure}) ||
      (!HasOnly(mark.content, {ElementKind::kPath}) && !HasOnly(mark.content, {ElementKind::kImage}))) {
    return true;
  }
  CJXQDFLR_RangeList pieces;
  for (const CJXQDFLR_ContentElement* element : mark.content) {
    pieces.InsertRange(mark.line().Along(BoxOf(*element, mark.line().frame)));
  }
  if (pieces.IsEmpty()) return false;
  const auto is_point = [](const CJXQDFLR_FloatRange& piece) { return piece.Length() < kEpsilon; };
  // Pieces without length could never intersect a stretch of text, so a block of nothing but
  // points is let through.
  if (std::ranges::all_of(pieces.Stored(), is_point)) return true;

  const std::span<const CJXQDFLR_FloatRange> text = runs.Stretches().Stored();
  return std::ranges::any_of(pieces.Stored(), [&](const CJXQDFLR_FloatRange& piece) {
    // The stretches must be in order, as the search jumps to the first that ends at or after the
    // start of the piece. With text at 0-40 and 50-90, a piece at 42-48 lands on the second, which
    // starts too late, and so lies in the gap.
    auto beside = std::ranges::lower_bound(text, piece.lo, {}, &CJXQDFLR_FloatRange::hi);
    for (; beside != text.end() && beside->lo <= piece.hi; ++beside) {
      if (beside->Intersects(piece)) return true;
    }
    return false;
  });
}

// With a size of 10, a mark whose long side is under 1 is small whatever its shape; a larger one
// has to be like a dot.
bool IsSmallMark(const RunGroup& runs, const Candidate& mark) {
  constexpr float kNothing = 0.1f;
  if (!IsMeasurable(runs, mark)) return false;
  const float size = SizeOfMarks(runs);
  return mark.box.LongSide() < kNothing * size || mark.box.IsDotLike(size);
}

bool IsSmallRule(const RunGroup& runs, const Candidate& mark) {
  return IsMeasurable(runs, mark) && mark.box.IsRuleLike(SizeOfMarks(runs));
}

// Needs near runs, which the caller has to make sure of. The place is judged against the ink of
// the whole line, because runs as thin as the rule have no height that tells foot from top.
bool IsUnderlineOfRuns(const Candidate& mark) {
  const CJXQDFLR_Rect& ink = mark.context.line.InkBox();
  const float height = mark.line().Across(ink).Length();
  return mark.box.IsRuleLike(height) && mark.Across().Length() <= mark.Along().Length() &&
         mark.near_runs->box.IsRuleLike(height) &&
         mark.Across().Intersects(mark.line().Across(mark.near_runs->box)) &&
         ClassifyRulePosition(mark.box, ink, mark.line().frame.orientation()) == Decoration::kUnderline;
}

bool IsInsideOtherGraphic(const Candidate& mark) {
  const DecoratedLine& line = mark.line();
  return std::ranges::any_of(mark.context.Drawings(), [&](const auto& drawing) {
    const auto& [element, box] = drawing;
    // The block is itself one of the drawings if it is a decoration of paths, and its box would
    // contain itself.
    if (element == &mark.element) return false;
    // A drawing that does not hold the whole box still counts if it overlaps along the line and
    // reaches further across it. Equal heights do not pass this second test, so level rules are
    // not parts of each other.
    return box.Contains(mark.box) ||
           (line.Along(box).Intersects(mark.Along()) && line.Across(box).Contains(mark.Across()) &&
            !mark.Across().Contains(line.Across(box)));
  });
}

// The count is tested first, so there is an item to look at.
bool IsDotLeaderPath(const Candidate& mark) {
  return mark.content.size() == 1 && IsDottedRule(*mark.content[0]) && IsClearOfAllRuns(mark, mark.box);
}

// The box around all pieces must be clear of the runs, so a row of dots that passes text is no
// leader even if each dot misses it.
bool IsDotLeaderPaths(const Candidate& mark) {
  if (mark.content.size() < 2 || !HasOnly(mark.content, {ElementKind::kPath})) return false;
  const CJXQDFLR_Rect rule = BoxOf(mark.content, mark.line().frame);
  return IsClearOfAllRuns(mark, rule) &&
         std::ranges::all_of(mark.content, [&](const CJXQDFLR_ContentElement* element) {
           return BoxOf(*element, mark.line().frame).IsDotLike(-1) || IsDottedRule(*element);
         });
}

bool LiesBetweenBrackets(const Candidate& mark) {
  constexpr float kLeastShare = 0.5f;
  const DecoratedLine& line = mark.line();
  if (!IsAnyOf(mark.element, {StructureType::kDecoration, StructureType::kFigure}) ||
      !HasOnly(mark.content, {ElementKind::kPath, ElementKind::kImage}) ||
      !mark.box.Meets(mark.context.runs.box))
    return false;
  const std::span<const Bracket> brackets = mark.context.Brackets();
  // The sign of the line start decides whether a pair begins with its opening or its closing
  // bracket in the order of the runs.
  const bool opening_first = line.frame.Sign(kLineStart) > 0;
  for (size_t i = 1; i < brackets.size(); ++i) {
    const Bracket &first = brackets[i - 1], &last = brackets[i];
    // Only neighbours in the list make a pair, so in nested brackets it is the innermost that are
    // tried.
    if (first.opens != opening_first || last.opens == opening_first) continue;
    const CJXQDFLR_FloatRange a = line.Along(first.box), b = line.Along(last.box), span = a.United(b);
    const CJXQDFLR_FloatRange common = span.Intersection(mark.Along());
    if (!common.HasLength()) continue;
    // A block that sticks out needs half of its length within the pair: for brackets spanning
    // 0-100, one at 80-130 shares 20 of 50 and is passed over, one at 80-110 shares 20 of 30 and
    // stays.
    if (!span.Contains(mark.Along()) && common.Length() < kLeastShare * mark.Along().Length()) continue;

    // Taking the lesser end and the greater start gives the inner space whichever bracket comes
    // first: 10-14 and 90-94 leave 14-90.
    const CJXQDFLR_FloatRange between{std::min(a.hi, b.hi), std::max(a.lo, b.lo)};
    const CJXQDFLR_FloatRange rows = line.Across(first.box).United(line.Across(last.box));
    const bool encloses_text = std::ranges::any_of(mark.context.runs.Characters(), [&](const auto& c) {
      return between.Intersection(line.Along(c.box)).HasLength() &&
             rows.Intersection(line.Across(c.box)).HasLength();
    });
    // Brackets with no character between them prove nothing, so the search goes on to the next
    // pair.
    if (encloses_text) return true;
  }
  return false;
}

}  // namespace layout
