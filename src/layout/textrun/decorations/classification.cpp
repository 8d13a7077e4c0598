// Decides what a graphic on a line is: underline, stroke, highlight, ground, or no decoration.

#include "layout/basics/rule_thickness.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/framework/verdicts.h"
#include "layout/textrun/decorations/candidate.h"
#include "layout/textrun/decorations/grounds.h"
#include "layout/textrun/decorations/rule_position.h"

namespace layout {
namespace {

// Within this margin one box counts as inside the other.
constexpr float kNearlyAll = 0.9f;

// ---- Strokes

bool IsStrokeAlongText(const Candidate& mark) {
  // A thin rule has to lie lengthwise along the text; a small mark has no clear direction and is
  // taken without that test. Near runs are needed, as they give the size.
  return (IsSmallRule(*mark.near_runs, mark) && mark.Along().Length() > mark.Across().Length()) ||
         IsSmallMark(*mark.near_runs, mark);
}

// Signs that are strokes themselves: a rule at their place is one of them, drawn.
bool IsStrokeSign(char32_t c) { return IsDashLeaderChar(c) || c == U'二' || c == U'三'; }

bool BelongsToStrokeSign(const Candidate& mark) {
  // With several texts covered, the rule belongs to more than one sign, and the question is
  // closed.
  if (mark.covered.texts.size() != 1) return false;
  const CJXQDFLR_TextElement& text = *mark.covered.texts[0];
  const CJXQ_WideString characters = text.GetText();
  // A text of one character is judged by that character alone. In a longer one the block must be a
  // rule and touch the box of such a sign.
  if (characters.GetLength() == 1) return IsStrokeSign(characters[0]);
  if (!mark.box.IsRuleLike(-1)) return false;
  const auto [begin, end] = text.GetCharIntRange();
  for (int i = begin; i < end - 1; ++i) {
    if (IsStrokeSign(text.GetCharCodePoint(i)) && mark.line().CharBox(text, i).Meets(mark.box)) return true;
  }
  return false;
}

// ---- Fills

// Boxes drawn side by side, and drawings of more than one area.
bool IsOutlineOrDrawing(const Candidate& mark) {
  constexpr int kMaxCurves = 2;
  const IJXQDFLR_Element* item = mark.element.GetContents().At(0);
  const auto* path = AsPathElement(item ? item->AsContentElement() : nullptr);
  if (!path) return false;
  const int count = mark.element.GetContents().Count();
  const CJXQDFLR_PathElement::PartCounts& parts = path->GetPartCounts();
  // As many items as the path has straight parts, up to four and without curves, are the sides of
  // one outline if they all come from a single object.
  if (parts.curved == 0 && count > 1 && count == parts.straight && parts.straight <= 4) {
    const CJXQDFLR_IntRangeSet objects = CollectContentIndexRangesDeep(mark.element);
    if (objects.Count() == 1 && objects.Front().Length() == 1) return true;
  }
  // Counts the straight parts within the range of this element: a range of 0-3 with 2 straight
  // parts gives 2, one of 4-5 with 3 gives -1. Below 1 there is no straight area that could be a
  // fill.
  const CJXQDFLR_IntRange range = path->GetCharIntRange();
  return parts.curved > kMaxCurves || std::min(range.end, parts.straight) - range.begin < 1 ||
         parts.shapes > 1;
}

// Whether the block lies over or under all of the text that it marks.
bool CoversMarkedText(const Candidate& mark) {
  constexpr float kLeastHeight = 0.5f;
  const DecoratedLine& line = mark.line();
  const CJXQDFLR_FloatRange text = line.Across(mark.text_box);
  // A single dot or rule thinner than a hairline is no ground, even where the text is so low that
  // the share of height would be met.
  const bool is_thin = IsAnyOf(mark.element, {StructureType::kDecoration, StructureType::kFigure}) &&
                       mark.element.GetContents().Count() == 1 &&
                       mark.Across().Length() < thickest::kHairline &&
                       (mark.box.IsDotLike(-1) || mark.box.IsRuleLike(-1));
  // Both directions have to agree: nearly the whole extent along the line, and half the height of
  // the text, so 5 for text 10 high.
  return !is_thin && FloatRangesOverlapByRatio(mark.Along(), line.Along(mark.text_box), kNearlyAll) &&
         mark.Across().Intersection(text).Length() >= kLeastHeight * text.Length();
}

// Objects with a lower index are painted earlier. If the text begins at 5 and the block at 8, the
// block lies over it and is a highlight; a block at 3 lies under it and is its ground. A block
// with nothing painted counts as ground too.
Decoration FillByPaintingOrder(const Candidate& mark) {
  int first_text = kNoIndex;
  const auto add = [&](const CJXQDFLR_ContentElement* painted) {
    if (painted) first_text = std::min(first_text, painted->GetPageObjectIndex());
  };
  for (const CJXQDFLR_TextElement* text : mark.covered.texts) add(text);
  // A block that covers no text is compared with the near runs instead, by whatever they paint
  // first.
  if (mark.covered.texts.empty()) {
    for (const CJXQDFLR_StructureElement* run : mark.near_runs->runs) add(FirstPainted(*run));
  }
  const CJXQDFLR_ContentElement* own = FirstPainted(mark.element);
  return own && first_text < own->GetPageObjectIndex() ? Decoration::kHighlight : Decoration::kBackground;
}

// ---- The code by place

// Of a mark beside all runs. Only strokes level with them decorate anything.
Decoration CodeBesideRuns(const Candidate& mark) {
  // No run is near, so the place is measured against the box of all runs on the line.
  const auto by_place = [&](Decoration otherwise) {
    return ClassifyLineAgainstText(mark.box, mark.context.runs.box, mark.line().frame,
                                   IsSmallMark(mark.context.runs, mark))
        .value_or(otherwise);
  };
  Decoration code = Decoration::kNone;
  if (mark.element.Is(StructureType::kAnnotation)) {
    const AnnotDecoration annotation = GetAnnotDecorationCode(mark.element);
    // An annotation that names its decoration keeps that code. One that names none is judged by
    // its place, unless it is a link.
    code = annotation.code == Decoration::kSolid && !annotation.is_link ? by_place(annotation.code)
                                                                        : annotation.code;
  } else if (IsAnyOf(mark.element, {StructureType::kDecoration, StructureType::kForm}) &&
             !IsInsideOtherGraphic(mark)) {
    // The code is still none here, so a graphic whose place says nothing stays without decoration.
    code = by_place(code);
  }
  // A highlight or ground needs text beneath or above it, and here there is none; those codes and
  // the solid one are dropped.
  const bool is_stroke = code == Decoration::kUnderline || code == Decoration::kOverline ||
                         code == Decoration::kLineThrough || code == Decoration::kEmphasis;
  return is_stroke ? code : Decoration::kNone;
}

// A stroke at a few small characters, as of an exponent, is judged by the whole line.
Decoration CodeAmongRuns(const Candidate& mark) {
  constexpr float kSmall = 0.33f;
  const RunGroup& runs = mark.context.runs;
  // Size is taken from all runs here, not just the near ones, so a lone speck beside tiny text is
  // measured by the line.
  if (mark.content.size() == 1 && IsSmallMark(runs, mark)) return Decoration::kNone;
  // Comes before the general test, which would compare the rule with dashes as thin as itself and
  // find no reliable place.
  if (IsUnderlineOfRuns(mark)) return Decoration::kUnderline;
  const Decoration code = ClassifyDecorationCandidate(mark);
  const DecoratedLine& line = mark.line();
  if ((code == Decoration::kUnderline || code == Decoration::kOverline || code == Decoration::kLineThrough) &&
      kSmall * line.Across(runs.box).Length() > line.Across(mark.text_box).Length()) {
    return ClassifyLineAgainstText(mark.box, runs.box, line.frame, /*force=*/false).value_or(code);
  }
  return code;
}

// ---- Fills and their colours

std::optional<Argb> ColorOfFill(const Candidate& mark) {
  constexpr float kMargin = 0.12f;
  // The colour of the elements themselves is preferred; rendering is left for a single highlight
  // annotation that yields none.
  if (const std::optional<Argb> color = GetElementsColor(mark.content, /*test_edges=*/true)) return color;
  if (mark.content.size() != 1 || GetAnnotDecorationCode(mark.element).code != Decoration::kHighlight)
    return std::nullopt;
  const CJXQDFLR_Rect box = BoxOf(mark.content);
  if (!box.HasArea()) return std::nullopt;
  // The box is drawn in by 12 percent of its width and height, so that the rim of the mark does
  // not disturb the colour that is read.
  return GetElementsColorByRendering(
      mark.content, box.Inflated(-kMargin * box.Width(), -kMargin * box.Height()), /*test_edges=*/true);
}

// Text in the colour of the fill can be read only if the fill is none: it lies on another ground.
bool HidesText(const Candidate& mark, Argb color) {
  const ReadingFrame& frame = mark.line().frame;
  for (const CJXQDFLR_StructureElement* run : mark.context.runs.runs) {
    for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*run)) {
      const auto* text = AsTextElement(element);
      // Text without a stroke colour is taken as matching; text with a different one stays visible
      // by its outline and is skipped.
      if (!text || GetTextFillColor(*text->link()) != color ||
          GetTextStrokeColor(*text->link()).value_or(color) != color) {
        continue;
      }
      const CJXQDFLR_Rect box = BoxOf(*text, frame);
      // Either box may be the larger one: a fill around a short text counts as much as a small
      // fill within a long one.
      if (!mark.box.NearlyContains(box, kNearlyAll) && !box.NearlyContains(mark.box, kNearlyAll)) continue;
      // The text is hidden only if nothing painted between the two sets it off, and another
      // coloured ground must lie behind the line.
      if (!IsPaintedOverBetween(mark.content, *text, color, mark.line().candidates) &&
          IsOverOtherColoredBackground(mark.line().element(), color)) {
        return true;
      }
    }
  }
  return false;
}

Judgement AsFill(const Candidate& mark, Decoration code) {
  const std::optional<Argb> color = ColorOfFill(mark);
  // Without a usable colour the code is given up as well: the block stays solid, neither highlight
  // nor ground.
  if (!color || *color == 0 || *color == kNoInk) return {.code = Decoration::kSolid};
  // Where the fill would hide the text, only the colour is dropped and the code remains.
  return {.code = code, .color = HidesText(mark, *color) ? std::nullopt : color};
}

// What is no stroke has a colour only if it is as high as the text.
Judgement AsSolid(const Candidate& mark) {
  constexpr float kMostOfHeight = 0.85f, kLeastHeight = 2;
  // The near runs set the height where there are some, otherwise all runs do.
  const CJXQDFLR_FloatRange text =
      mark.line().Across(mark.near_runs ? mark.near_runs->box : mark.context.runs.box);
  const CJXQDFLR_FloatRange common = mark.Across().Intersection(text);
  // Text 12 high asks for a shared height of 10.2; for text 2 high the floor of 2 applies instead
  // of 1.7.
  const bool is_as_high =
      common.IsValid() && common.Length() >= std::max(kMostOfHeight * text.Length(), kLeastHeight);
  return is_as_high ? AsFill(mark, Decoration::kSolid) : Judgement{.code = Decoration::kSolid};
}

// A block that is no stroke and no fill decorates the text if it lies along a good part of it.
Judgement AsSolidAlongText(const Candidate& mark) {
  constexpr float kWholeRun = 0.8f, kGoodPart = 0.53f, kGoodPartOfPicture = 0.45f, kMostOfElement = 0.75f;
  const DecoratedLine& line = mark.line();
  CJXQDFLR_RangeList covered;
  bool holds_run = false;
  for (const CJXQDFLR_Rect& run : mark.context.run_boxes()) {
    const CJXQDFLR_FloatRange common = mark.Along().Intersection(line.Along(run));
    if (!common.IsValid()) continue;
    // One run held nearly whole is enough, even if the block is long and the text fills little of
    // it.
    holds_run |=
        mark.box.NearlyContains(run, kNearlyAll) && common.Length() > kWholeRun * line.Along(run).Length();
    // The shared parts are gathered as ranges, so that the total measures the stretch of the line
    // and not a sum over runs.
    covered.InsertRange(common);
  }
  const float share = covered.TotalLength() / mark.Along().Length();
  // For a block 200 long, 110 along text gives 0.55 and passes. With 100 the share is 0.5, and
  // only a figure gets further.
  if (holds_run || share > kGoodPart) return AsSolid(mark);
  // The empty judgement has the code none, so from here on a block that is no figure decorates
  // nothing.
  if (covered.IsEmpty() || !mark.element.Is(StructureType::kFigure)) return {};

  // An element counts as inside the picture only if more than three quarters of it lie there in
  // each direction, beyond the general test of the boxes.
  const auto lies_in_picture = [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element, line.frame), common = mark.box.Intersection(box);
    return mark.box.NearlyContains(box, kNearlyAll) &&
           line.Across(common).Length() > kMostOfElement * line.Across(box).Length() &&
           line.Along(common).Length() > kMostOfElement * line.Along(box).Length();
  };
  const bool holds_element = std::ranges::any_of(mark.context.runs.runs, [&](const auto* run) {
    return std::ranges::any_of(GetContentElementsDeep(*run), lies_in_picture);
  });
  return holds_element || share > kGoodPartOfPicture ? AsSolid(mark) : Judgement{};
}

// ---- The chain of answers. What it leaves open is judged by its place.

// Nothing leaves the question to the next one.
using Answer = std::optional<Judgement>;

Answer IsEmptyBlock(const Candidate& mark) {
  return mark.content.empty() ? Answer(Judgement{}) : std::nullopt;
}

Answer IsTypedUnderline(const Candidate& mark) {
  // Both the type and the stored attribute are asked, so the answer rests on what was recorded
  // earlier and needs no measuring.
  const bool is_typed = mark.element.Is(StructureType::kDecoration) &&
                        HasCode(mark.element, attr::kDecoration, Decoration::kUnderline);
  return is_typed ? Answer({.code = Decoration::kUnderline}) : std::nullopt;
}

Answer AreEmphasisMarks(const Candidate& mark) {
  return mark.element.Is(StructureType::kEmphasisMarks) ? Answer({.code = Decoration::kEmphasis})
                                                        : std::nullopt;
}

Answer IsDotLeader(const Candidate& mark) {
  // The code stays none, as a leader decorates no text; the flag is what tells it from a refused
  // block.
  return IsDotLeaderPath(mark) || IsDotLeaderPaths(mark) ? Answer({.is_dot_leader = true}) : std::nullopt;
}

Answer IsPartOfFormula(const Candidate& mark) {
  return LiesBetweenBrackets(mark) ? Answer(Judgement{}) : std::nullopt;
}

// Text stands above and below it, and none where it runs: a numerator and its denominator.
Answer IsFractionBar(const Candidate& mark) {
  constexpr float kHalf = 0.5f;
  const ReadingFrame& frame = mark.line().frame;
  // The empty braces stand for no answer here, not for an empty judgement. Near runs are checked
  // before the stroke test, which reads them unchecked.
  if (mark.element.Is(StructureType::kAnnotation) || !mark.near_runs || !IsStrokeAlongText(mark)) return {};
  bool on_one_side = false, on_other_side = false;
  for (const CJXQDFLR_StructureElement* run : mark.near_runs->runs) {
    for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*run)) {
      const CJXQDFLR_Rect box = BoxOf(*element, frame);
      const CJXQDFLR_FloatRange along = frame.Along(box);
      // Text takes part if more than half of its own length lies along the bar: over 5 for an
      // element 10 long.
      if (!element->IsText() || !(along.Intersection(mark.Along()).Length() > kHalf * along.Length()))
        continue;
      // Text at the height of the bar rules out a fraction at once, whatever stands above and
      // below.
      if (frame.Across(box).Intersects(mark.Across())) return {};
      (frame.Across(box).Center() < mark.Across().Center() ? on_one_side : on_other_side) = true;
    }
  }
  return on_one_side && on_other_side ? Answer(Judgement{}) : std::nullopt;
}

// A block without near runs gets no answer here, so that strokes level with the line can still be
// found by place.
Answer MissesAllText(const Candidate& mark) {
  return mark.near_runs && !RunsAlongText(*mark.near_runs, mark) ? Answer(Judgement{}) : std::nullopt;
}

std::string_view NameOf(Decoration code) {
  switch (code) {
    case Decoration::kUnderline:
      return "an underline by its place";
    case Decoration::kOverline:
      return "a line over the text by its place";
    case Decoration::kLineThrough:
      return "a stroke through the text by its place";
    case Decoration::kHighlight:
      return "painted over the text";
    case Decoration::kBackground:
      return "painted under the text";
    default:
      return "no stroke along the text and no fill";
  }
}

Judgement JudgeByPlace(const Candidate& mark) {
  // The two paths must not be swapped: the first reads the near runs without a check, the second
  // works from the line alone.
  const Decoration code = mark.near_runs ? CodeAmongRuns(mark) : CodeBesideRuns(mark);
  NoteDecision(mark.line().context(), NameOf(code));
  switch (code) {
    case Decoration::kNone:
      // A code of none is not final: a block along enough of the text still ends as solid.
      return AsSolidAlongText(mark);
    case Decoration::kSolid:
      return AsSolid(mark);
    case Decoration::kHighlight:
    case Decoration::kBackground:
      return AsFill(mark, code);
    default:
      return {.code = code};
  }
}

// The first answer given wins, so the order matters. Recorded types come before measured shapes,
// and the bar of a fraction is caught before its place could make it an underline.
constexpr Rule<Answer(const Candidate&)> kAnswers[] = {
    {"an empty block", IsEmptyBlock},
    {"a typed underline", IsTypedUnderline},
    {"emphasis marks", AreEmphasisMarks},
    {"a dotted leader", IsDotLeader},
    {"part of a formula in brackets", IsPartOfFormula},
    {"the bar of a fraction", IsFractionBar},
    {"a drawing beside the text", MissesAllText},
};

}  // namespace

// Needs near runs, as the stroke test and the painting order read them unchecked.
Decoration ClassifyDecorationCandidate(const Candidate& mark) {
  const CJXQDFLR_StructureElement& element = mark.element;
  const BlockOrientation orientation = mark.line().frame.orientation();
  // A leaf with a single item that belongs to an annotation is treated like one, whatever type the
  // block has.
  const bool is_annotation =
      element.Is(StructureType::kAnnotation) ||
      (element.IsLeaf() && element.GetContents().Count() == 1 && FindAnnotationOf(element));
  if (is_annotation) {
    const AnnotDecoration annotation = GetAnnotDecorationCode(element);
    const bool is_drawn = annotation.code == Decoration::kSolid && !annotation.is_link;
    // Only an annotation that names no decoration and is no link may become a stroke by its place;
    // a named one is never measured.
    return is_drawn && IsStrokeAlongText(mark) ? ClassifyRulePosition(mark.box, mark.text_box, orientation)
                                               : annotation.code;
  }
  if (IsAnyOf(element, {StructureType::kFigure, StructureType::kForm, StructureType::kDecoration})) {
    if (IsStrokeAlongText(mark)) {
      // A rule that is itself the drawn form of a dash or a similar sign is part of the text and
      // must not underline it.
      return BelongsToStrokeSign(mark) ? Decoration::kSolid
                                       : ClassifyRulePosition(mark.box, mark.text_box, orientation);
    }
    // Forms and drawings of several areas are kept from the fill test, which looks only at boxes
    // and could take them for a ground.
    if (element.Is(StructureType::kForm) || IsOutlineOrDrawing(mark)) return Decoration::kSolid;
  }
  return CoversMarkedText(mark) ? FillByPaintingOrder(mark) : Decoration::kSolid;
}

Judgement JudgeCandidate(const Candidate& mark) {
  const CJXQDFLR_RecognizeContext& context = mark.line().context();
  NoteSubject(context, mark.element);
  for (const auto& rule : kAnswers) {
    const Answer answer = rule.ask(mark);
    if (!answer) continue;
    // An answer with the code none ends the chain like any other; it is only noted as a refusal.
    answer->code == Decoration::kNone ? NoteRefusal(context, rule.name) : NoteDecision(context, rule.name);
    return *answer;
  }
  // Reached only if no rule answered, so the place is judged for blocks that are not empty, typed,
  // leaders or parts of formulas.
  return JudgeByPlace(mark);
}

}  // namespace layout
