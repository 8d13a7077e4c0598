/*
 * Measures the runs beside a mark, picks the characters that the mark covers, and tells from the
 * boxes how a stroke lies to them. A group measures its characters, stretches and font size when
 * first asked and keeps the results, so the content of its runs must not change while it is in
 * use. The span collected for a mark gives the box that the stroke is then compared with.
 */
#include "layout/textrun/decorations/decorated_text.h"

#include "layout/elements/text/font_size.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/rule_position.h"

namespace layout {

// The box is measured from the member `runs`, which is declared before it and so is filled by
// then; the parameter is already moved from.
RunGroup::RunGroup(StructureList members, const DecoratedLine& line)
    : runs(std::move(members)), box(BoxOf(runs, line.frame)), line_(line) {}

const std::vector<RunGroup::Character>& RunGroup::Characters() const {
  if (characters_) return *characters_;
  characters_.emplace();
  for (const CJXQDFLR_StructureElement* run : runs) {
    ForEachContentElement(*run, [&](const CJXQDFLR_ContentElement& element) {
      const auto* text = AsTextElement(&element);
      if (!text) return;
      for (const MeasuredChar& c : MeasuredChars(*text)) {
        const CJXQDFLR_Rect char_box = line_.CharBox(*text, c.index);
        if (!char_box.IsInvalid()) characters_->push_back({text, char_box});
      }
    });
  }
  return *characters_;
}

const CJXQDFLR_RangeList& RunGroup::Stretches() const {
  if (stretches_) return *stretches_;
  stretches_.emplace();
  for (const CJXQDFLR_StructureElement* run : runs) {
    ForEachContentElement(*run, [&](const CJXQDFLR_ContentElement& element) {
      const auto* text = AsTextElement(&element);
      if (!text) {
        // Content that is not text takes up its whole extent along the line.
        stretches_->InsertRange(line_.Along(BoxOf(element, line_.frame)));
        return;
      }
      for (const MeasuredChar& c : MeasuredChars(*text)) {
        if (c.kind == CharKind::kBlank) continue;
        stretches_->InsertRange(line_.Along(line_.CharBox(*text, c.index, Measure::kFontClipped)));
      }
    });
  }
  return *stretches_;
}

float RunGroup::FontSize() const {
  if (!font_size_) {
    ElementList texts;
    for (const CJXQDFLR_StructureElement* run : runs) {
      const ElementList content = GetContentElementsDeep(*run);
      Append(texts, content);
    }
    // Without a mean size the result is 0, which is kept like any other, so it is not worked out
    // again.
    font_size_ = MeanFontSize(texts).value_or(0);
  }
  return *font_size_;
}

DecoratedTextSpan CollectDecoratedText(const RunGroup& runs, const CJXQDFLR_Rect& decoration) {
  constexpr float kLeastShare = 0.35f;
  const DecoratedLine& line = runs.line();
  DecoratedTextSpan span;
  const CJXQDFLR_FloatRange extent = line.Along(decoration);
  const auto is_marked = [&](const CJXQDFLR_Rect& box, float size) {
    const CJXQDFLR_FloatRange common = line.Along(box).Intersection(extent);
    // A letter 6 wide counts when the mark shares more than 2.1 of its length, so a mark that just
    // touches the next letter doesn't take it in.
    return common.HasLength() && common.Length() > kLeastShare * size;
  };
  for (const RunGroup::Character& c : runs.Characters()) {
    if (!is_marked(c.box, line.Along(c.box).Length())) continue;
    span.rect.Union(c.box);
    // Characters of one element follow each other, so a look at the last entry is enough to list
    // it once.
    if (span.texts.empty() || span.texts.back() != c.text) span.texts.push_back(c.text);
  }
  for (const CJXQDFLR_StructureElement* run : runs.runs) {
    if (!run->Is(StructureType::kActualText)) continue;
    const CJXQDFLR_Rect box = BoxOf(*run, line.frame);
    // The share is taken of the height here, not of the length: of a drawing 40 long and 10 high,
    // more than 3.5 must be covered, not 14.
    if (!is_marked(box, line.Across(box).Length())) continue;
    span.rect.Union(box);
    span.groups.push_back(run);
  }
  return span;
}

CJXQDFLR_Rect GetDecoratedTextBox(const DecoratedTextSpan& span, const RunGroup& runs) {
  // Drawings alone don't suffice: without any text element the box of all runs is used, even if
  // `rect` has an area.
  return span.texts.empty() || !span.rect.HasArea() ? runs.box : span.rect;
}

std::optional<Axis> GetRectLineDirection(const CJXQDFLR_Rect& rect) {
  constexpr float kLeastLength = 1.25f;  // points
  if (rect.IsEmpty()) return std::nullopt;
  // The slope of the diagonal decides. A box of 20 by 2 rises by about 6 degrees and is a
  // horizontal line; one of 20 by 5 rises by 14 and is none.
  const CJXQDFLR_Segment diagonal{{rect.left, rect.top}, {rect.right, rect.bottom}};
  if (diagonal.IsNearHorizontal(kSinTenDegrees, kLeastLength)) return Axis::X;
  if (diagonal.IsNearVertical(kSinTenDegrees, kLeastLength)) return Axis::Y;
  return std::nullopt;
}

std::optional<Decoration> ClassifyLineAgainstText(const CJXQDFLR_Rect& stroke, const CJXQDFLR_Rect& text,
                                                  const ReadingFrame& frame, bool force) {
  constexpr float kLeastRatio = 1.2f;
  if (stroke.IsEmpty() || !text.HasArea() || (!force && !stroke.IsRuleLike(-1))) return std::nullopt;
  // This holds with `force`, too: 13 along the text by 10 across passes, 11 by 10 does not.
  if (!(frame.Along(stroke).Length() > kLeastRatio * frame.Across(stroke).Length())) return std::nullopt;
  return ClassifyRulePosition(stroke, text, frame.orientation());
}

}  // namespace layout
