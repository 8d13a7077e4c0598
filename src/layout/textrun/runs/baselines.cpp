/*
 * Measures where the text of a line stands and stores it as attributes on the line and the
 * elements below it. BaselineMeter walks the tree from the inside out and lists a weighted
 * TextBaseline for each element; ComputeLineBaselines blends the top ones into one position and
 * writes how far each element is from it. Where the glyphs of a line would mislead, nothing is
 * measured and the boxes stand in. CorrectBaselineUnderUnderlines works on the stored shifts, so
 * it has to run afterwards.
 */
#include "layout/textrun/runs/baselines.h"

#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Where some text stands: the mean of its baselines, and how far it reaches along the line.
class TextBaseline {
 public:
  void Add(const ReadingFrame& frame, float baseline, float weight, float start, float end) {
    sum_ += weight * baseline;
    weight_ += weight;
    Reach(frame, start, end);
  }
  // Merges sums, not means, so that a part counts by its weight: 10 with weight 3 and 14 with
  // weight 1 give 11.
  void Add(const ReadingFrame& frame, const TextBaseline& part) {
    sum_ += part.sum_;
    weight_ += part.weight_;
    Reach(frame, part.start_, part.end_);
  }

  // Across the line; the middle of `box` when nothing has been measured.
  float Position(const ReadingFrame& frame, const CJXQDFLR_Rect& box) const {
    return IsMeasured() ? sum_ / weight_ : (frame.Edge(box, kFoot) + frame.Edge(box, kHead)) / 2;
  }
  // A box without height.
  CJXQDFLR_Rect Segment(const ReadingFrame& frame, const CJXQDFLR_Rect& box) const {
    const float position = Position(frame, box);
    const float start = IsMeasured() ? start_ : frame.Edge(box, kLineStart);
    const float end = IsMeasured() ? end_ : frame.Edge(box, kLineEnd);
    // Sorted, since the start is the larger coordinate where text runs against the axis.
    return CJXQDFLR_Rect::FromRanges(frame.LineAxis(), {std::min(start, end), std::max(start, end)},
                                     {position, position});
  }

  // Guards the division in Position: text without coded characters adds a weight of 0.
  bool IsMeasured() const { return weight_ > 0.0001f; }

 private:
  void Reach(const ReadingFrame& frame, float start, float end) {
    // The first value replaces the NaN. A part that was never measured brings NaN itself, which
    // fails the comparisons and changes nothing.
    if (std::isnan(start_) || (start - start_) * frame.Sign(kLineStart) < 0) start_ = start;
    if (std::isnan(end_) || (end - end_) * frame.Sign(kLineStart) > 0) end_ = end;
  }

  float sum_ = 0, weight_ = 0;
  float start_ = kNaN, end_ = kNaN;  // coordinates
};

// ---- Lines whose glyphs say nothing about the line as a whole

bool IsLineTooThin(const LineEdit& line) {
  // This limit also keeps the height that AddText divides by away from zero.
  constexpr float kThinnest = 2.5f;  // points
  return line.OldHeight() < kThinnest;
}

// More of its length is text than anything else.
bool IsTextLikeFormula(const LineEdit& line, const Element& element) {
  constexpr float kMore = 1.05f;
  float text = 0, other = 0;
  ForEachContentElement(element, [&](CJXQDFLR_ContentElement& content) {
    (content.IsText() ? text : other) += line.Along(content).Length();
  });
  // Text 20 long beside 19 of other content passes, as 19 times 1.05 is 19.95; 20 beside 20 does
  // not.
  return text > kMore * other;
}

// Either of the two alone does no harm; only both together stop the measuring.
bool LineMixesTallLeafAndFormula(const LineEdit& line) {
  constexpr float kTall = 0.75f;  // of the line's height
  bool has_tall_text = false, has_formula = false;
  for (const Element* child : Children(line.AsItWas())) {
    if (child->Is(StructureType::kFormula) && !IsTextLikeFormula(line, *child)) {
      has_formula = true;
    } else if (child->GetContentsKind() == ContentsKind::kTextRun) {
      has_tall_text |= line.Across(*child).Length() > kTall * line.OldHeight();
    }
  }
  return has_tall_text && has_formula;
}

// Drawn text that makes up much of the line, or stands in the middle of much larger text.
bool LineHasCentredPieces(const LineEdit& line) {
  constexpr float kMuch = 0.4f, kMuchLarger = 2.5f, kMargin = 0.2f;
  CJXQDFLR_Rect drawn, typed;
  float drawn_length = 0, typed_length = 0;
  for (const Element* child : Children(line.AsItWas())) {
    const CJXQDFLR_Rect box = BoxOf(*child, line.frame);
    if (child->Is(StructureType::kActualText)) {
      drawn.Union(box);
      drawn_length += line.frame.Along(box).Length();
    } else if (child->Is(StructureType::kSpan)) {
      typed.Union(box);
      typed_length += line.frame.Along(box).Length();
    }
  }
  if (drawn_length < kEpsilon || typed_length < kEpsilon) return false;
  // Drawn text 45 long beside 55 of typed text is enough, being more than 40 of 100.
  if (drawn_length > kMuch * (drawn_length + typed_length)) return true;
  const CJXQDFLR_FloatRange height = line.frame.Across(typed);
  if (!(height.Length() > kMuchLarger * line.frame.Across(drawn).Length())) return false;
  // Typed text 30 high around drawn text 10 high gives a margin of 6 on both sides, and the drawn
  // box has to lie in the 18 between.
  const float margin = kMargin * height.Length();
  return CJXQDFLR_Rect::FromRanges(line.frame.LineAxis(), line.frame.Along(typed),
                                   height.Deflate(margin, margin))
      .Contains(drawn);
}

// ---- Measuring

class BaselineMeter {
 public:
  // Keeps references to the line and its frame, so it must not outlive the line. Whether glyphs
  // are measured is settled once for the whole line; if not, each element still gets its entry,
  // but an unmeasured one.
  explicit BaselineMeter(const LineEdit& line)
      : line_(line),
        frame_(line.frame),
        height_(line.OldHeight()),
        can_measure_(!IsLineTooThin(line) && !LineMixesTallLeafAndFormula(line) &&
                     !LineHasCentredPieces(line)) {}

  struct Measured {
    Element* element;
    TextBaseline baseline;
  };
  // Of all elements below the line, the inner ones first.
  const std::vector<Measured>& measured() const { return measured_; }

  // Each call adds one entry, after those of the children, so calling it for each child of the
  // line covers the whole tree below. The result blends the baselines of the children with the
  // element's own text.
  TextBaseline Measure(Element& element) {
    TextBaseline baseline;
    const StructureSpan children = Children(element);
    for (Element* child : children) baseline.Add(frame_, Measure(*child));
    if (can_measure_ && element.Is(StructureType::kActualText)) {
      // Replaces what the children gave. Without parts the element ends up unmeasured.
      baseline = MeasureParts(element);
    } else if (can_measure_) {
      // Of text printed over each other only the last counts.
      const ElementSpan content = Content(element);
      const bool is_unified = element.GetContentsKind() == ContentsKind::kUnified;
      // The test for empty content is needed because its size less one would wrap around.
      for (const CJXQDFLR_ContentElement* item :
           content.subspan(is_unified && !content.empty() ? content.size() - 1 : 0)) {
        if (const CJXQDFLR_TextElement* text = AsTextElement(item)) AddText(*text, baseline);
      }
    }
    measured_.push_back({&element, baseline});
    return baseline;
  }

 private:
  TextBaseline MeasureParts(const Element& element) const {
    TextBaseline baseline;
    // The count is checked before the part list is dereferenced.
    if (element.GetPartCount() == 0) return baseline;
    const CJXQDFLR_Rect band = element.FindPartList()->GetPartsBand(frame_.orientation());
    if (!band.IsNull()) {
      // The middle of the band stands in for a baseline, and the number of parts for the number of
      // characters.
      baseline.Add(frame_, frame_.Across(band).Center(), static_cast<float>(element.GetPartCount()),
                   frame_.Edge(band, kLineStart), frame_.Edge(band, kLineEnd));
    }
    return baseline;
  }

  void AddText(const CJXQDFLR_TextElement& text, TextBaseline& baseline) const {
    constexpr int kLeastSlant = 26;  // degrees
    const CJXQ_Matrix matrix = text.GetMatrix();
    if (frame_.orientation().GetWritingDirection() == WritingDirection::kVerticalRightToLeft) {
      const int angle = MatrixQuarterTurnAngle(matrix);
      // Glyphs on their side in a vertical line add nothing. An angle of 350 still counts as
      // upright.
      if (angle >= kLeastSlant && angle <= 360 - kLeastSlant) return;
    }
    const CJXQPDF_TextObject& object = text.GetTextObject();
    const CJXQDFLR_Segment& advance = text.GetExtent().advance;
    const auto on_page = [&](CJXQDFLR_Point point) {
      // Extents are in thousandths of the font size: 500 at size 12 is 6 before the matrix is
      // applied.
      const float scale = object.GetFontSize() / 1000;
      const CJXQ_PointF placed = matrix.Transform({point.x * scale, point.y * scale});
      return CJXQDFLR_Point{placed.x, placed.y};
    };
    const CJXQDFLR_Point start = on_page(advance.start), end = on_page(advance.end);
    // One sum tests all four coordinates, since NaN in any of them carries through.
    if (std::isnan(start.x + start.y + end.x + end.y)) return;

    const float likeness = 1 - std::fabs((line_.Across(text).Length() - height_) / height_);
    const float weight = likeness * likeness * static_cast<float>(text.CountCodedChars());
    const Axis along = frame_.LineAxis(), across = Other(along);
    baseline.Add(frame_, (start[across] + end[across]) / 2, weight, start[along], end[along]);
  }

  const LineEdit& line_;
  const ReadingFrame& frame_;
  const float height_;
  const bool can_measure_;
  std::vector<Measured> measured_;
};

bool IsBar(const IJXQDFLR_Element& element) { return BoxOf(element).IsRuleLike(); }

// The text of fractions has two baselines, and none is that of the line. The bar is part of a formula, but
// stands beside the two runs above each other that are a fraction in the lite edition.
std::vector<const Element*> FindFractions(const Element& line) {
  // Gathered before the search, since a bar may come before or after its fraction among the
  // children.
  std::vector<CJXQDFLR_Rect> bars;
  for (const Element* child : Children(line)) {
    if (child->Is(StructureType::kDecoration) && IsBar(*child)) bars.push_back(BoxOf(*child));
  }
  // Keeps the order of the children, on which ComputeLineBaselines relies.
  std::vector<const Element*> fractions;
  for (const Element* child : Children(line)) {
    const bool has_bar = child->Is(StructureType::kFormula)
                             ? std::ranges::any_of(GetContentElementsDeep(*child),
                                                   [](const CJXQDFLR_ContentElement* part) {
                                                     return !part->IsText() && IsBar(*part);
                                                   })
                             : child->GetContentsKind() == ContentsKind::kStacked &&
                                   std::ranges::any_of(bars, [box = BoxOf(*child)](const CJXQDFLR_Rect& bar) {
                                     return box.ContainsPoint(bar.Center());
                                   });
    if (has_bar) fractions.push_back(child);
  }
  return fractions;
}

// Subtracts, so a negative correction makes the shifts larger. It starts below `element`, and a
// child without a shift is passed over with all that is below it.
void AddToBaselineShifts(Element& element, float correction) {
  for (Element* child : Children(element)) {
    float* shift = child->FindAttr(attr::kBaselineShift);
    if (!shift) continue;
    *shift -= correction;
    AddToBaselineShifts(*child, correction);
  }
}

}  // namespace

void ComputeLineBaselines(LineEdit& line) {
  // A line without an owner has no such attribute to ask for and is measured like a straight one.
  const auto slant = line.element.GetOwner() ? FindRotationAttr(*line.element.GetOwner()) : std::nullopt;
  if (slant && slant->angle >= 1) return;

  BaselineMeter meter(line);
  const std::vector<const Element*> fractions = FindFractions(line.AsItWas());
  TextBaseline whole, of_fractions;
  // One pass through the list is enough, as it has the order of the children. Fractions are
  // measured too, because their elements need attributes, but they stay out of the line's mean.
  auto next_fraction = fractions.begin();
  for (Element* child : Children(line.AsItWas())) {
    const bool is_fraction = next_fraction != fractions.end() && *next_fraction == child;
    if (is_fraction) ++next_fraction;
    (is_fraction ? of_fractions : whole).Add(line.frame, meter.Measure(*child));
  }
  // With no other text measured, the fractions are all there is to go by.
  if (!whole.IsMeasured()) whole = of_fractions;
  const CJXQDFLR_Rect line_box = BoxOf(line.AsItWas(), line.frame);
  const float position = whole.Position(line.frame, line_box);

  const auto set_baseline = [](Element& element, const CJXQDFLR_Rect& segment) {
    if (!segment.IsEmpty()) element.SetAttr(attr::kBaseline, segment);
  };
  for (const auto& [element, baseline] : meter.measured()) {
    const CJXQDFLR_Rect box = BoxOf(*element, line.frame);
    element->SetAttr(attr::kLineHeight, line.OldHeight());
    // With a Sign of 1, a line at 100 and an element at 103 give a shift of -3.
    element->SetAttr(attr::kBaselineShift,
                     (position - baseline.Position(line.frame, box)) * line.frame.Sign(kHead));
    set_baseline(*element, baseline.Segment(line.frame, box));
  }
  set_baseline(line.element, whole.Segment(line.frame, line_box));
}

void CorrectBaselineUnderUnderlines(LineEdit& line) {
  constexpr float kLeastDifference = 0.05f;
  float correction = 0;
  for (const Element* mark : line.decorations) {
    if (!HasCode(*mark, attr::kDecoration, Decoration::kUnderline)) continue;
    int covered = 0;
    float lowest = kNaN, highest = kNaN;
    for (const Element* child : line.children) {
      const float* shift = child->FindAttr(attr::kBaselineShift);
      // Children that reach past an end of the underline do not count.
      if (!shift || !line.Along(*mark).Contains(line.Along(*child))) continue;
      ++covered;
      // Both tests are negated so that NaN fails them and the first shift found is taken.
      if (!(lowest <= *shift)) lowest = *shift;
      if (!(highest >= *shift)) highest = *shift;
    }
    // It takes two children or more, a negative shift among them and a spread above 0.05. The
    // smallest shift under any underline wins, since the line is moved only once.
    if (covered > 1 && lowest < 0 && highest - lowest > kLeastDifference)
      correction = std::min(correction, lowest);
  }
  if (correction == 0) return;

  // Shifts and line move together, so they still agree. With a correction of -2 and a Sign of 1, a
  // line at 100 goes to 102, and shifts of -2 and 0 become 0 and 2.
  AddToBaselineShifts(line.element, correction);
  if (CJXQDFLR_Rect* baseline = line.element.FindAttr(attr::kBaseline)) {
    // The stored box has no height, so one end of the range is the position.
    const CJXQDFLR_FloatRange across = line.frame.Across(*baseline);
    const float moved = across.lo - correction * line.frame.Sign(kHead);
    *baseline = CJXQDFLR_Rect::FromRanges(line.frame.LineAxis(), line.frame.Along(*baseline), {moved, moved});
  }
}

}  // namespace layout
