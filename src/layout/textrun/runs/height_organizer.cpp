/*
 * Cuts the runs of a line in four rounds: at turned glyphs, raised characters, changes of height
 * and decorations. Each round asks the line for its runs again, and so works on the pieces left by
 * the one before. Raised characters within one text object need their own round, because the
 * height test keeps such an object whole. The line is sorted last, when no more pieces are made.
 */
#include "layout/textrun/runs/height_organizer.h"

#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/textrun/runs/height_changes.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// In vertical lines, words that lie on their side.
void CutAtTurnedGlyphs(LineEdit& line) {
  if (line.element.GetOrientation().GetWritingDirection() != WritingDirection::kVerticalRightToLeft) return;
  const StructureList runs =
      line.Gather([](const Element& child) { return child.Is(StructureType::kSpan) && child.IsLeaf(); });
  for (Element* run : runs) {
    line.CutBetween(*run, [](ElementSpan before, const CJXQDFLR_ContentElement& next) {
      // Any change of angle cuts, with no tolerance.
      return MatrixQuarterTurnAngle(before.back()->GetMatrix()) != MatrixQuarterTurnAngle(next.GetMatrix());
    });
  }
}

// "x²+y²" becomes "x", "²", "+y", "²". Where such characters have objects of their own, their height tells.
void CutAtRaisedCharacters(LineEdit& line, Element& run) {
  const SpanText text(Content(run));
  std::vector<size_t> places;
  bool is_inside_object = false;
  for (size_t i = 1; i < text.text.size(); ++i) {
    // In "x²+y²" the kind changes at 1, 2 and 4; + and y are of one kind and stay together.
    if (IsSuperOrSubscriptChar(text.text[i - 1]) == IsSuperOrSubscriptChar(text.text[i])) continue;
    places.push_back(i);
    is_inside_object |=
        text.origins[i - 1].element->GetPageObjectIndex() == text.origins[i].element->GetPageObjectIndex();
  }
  // One change within an object is enough to cut at all the places. Without one the run is left
  // whole for CutAtHeightChanges.
  if (is_inside_object) line.Cut(run, places);
}

// So that every decoration begins and ends between two elements.
void CutTextAtDecorations(const LineEdit& line, Element& run) {
  constexpr float kCoveredShare = 0.5f;
  ElementList content;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    content.push_back(element);
    CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    std::vector<int> places;
    const CJXQDFLR_Rect box = BoxOf(*text, line.frame);
    for (const Element* mark : line.decorations) {
      const CJXQDFLR_Rect mark_box = BoxOf(*mark, line.frame);
      if (!box.Intersection(mark_box).HasArea()) continue;
      // Stretches the mark over the full height of the text, so that its length alone decides
      // which characters are covered. A thin underline would hardly cover half of a glyph.
      const CJXQDFLR_Rect above = CJXQDFLR_Rect::FromRanges(line.frame.LineAxis(), line.frame.Along(mark_box),
                                                            line.frame.Across(box));
      if (const auto covered = text->FindCharRangeInRect(above, kCoveredShare, line.frame.rotation())) {
        places.insert(places.end(), {covered->begin, covered->end});
      }
    }
    // Places have to rise, because each cut goes on in the tail of the last. For characters 0 to
    // 10 with marks over 3 to 6 and 6 to 10, the cuts fall at 3 and 6; the second 6 and the 10 are
    // by then ends of the piece and are skipped.
    std::ranges::sort(places);
    for (const int place : places) {
      const CJXQDFLR_IntRange range = text->GetCharIntRange();
      if (place <= range.begin || place >= range.end) continue;
      text = &text->SplitOffTail(place);
      content.push_back(text);
    }
  }
  // The tails become part of the run only here; if nothing was split, its children stay as they
  // are.
  if (content.size() > Content(run).size()) StoreChildren(run, std::move(content));
}

void CutAtDecorations(LineEdit& line, Element& run) {
  constexpr float kLeastOverlap = 0.1f;  // of the run's height
  CutTextAtDecorations(line, run);
  // Taken only after the texts are split, since that may store a new list of children.
  const ElementSpan content = Content(run);
  const float least_overlap = kLeastOverlap * line.Across(run).Length();
  std::vector<int> places;
  for (const Element* mark : line.decorations) {
    const CJXQDFLR_Rect mark_box = BoxOf(*mark, line.frame);
    const bool is_plain_rule = HasCode(*mark, attr::kDecoration, Decoration::kSolid);
    CJXQDFLR_IntRange covered;
    for (size_t i = 0; i < content.size(); ++i) {
      const CJXQDFLR_Rect box = BoxOf(*content[i], line.frame);
      // A solid rule that lies almost wholly within an item's box does not mark that item off.
      if (is_plain_rule && box.NearlyContains(mark_box, 0.9f)) continue;
      // In a run 12 high, an overlap of 1.2 or less passes for a mere touch.
      if (line.frame.Along(mark_box).Intersection(line.frame.Along(box)).Length() > least_overlap) {
        covered.AddIndex(static_cast<int>(i));
      }
    }
    if (covered.HasLength()) places.insert(places.end(), {covered.begin, covered.end});
  }
  std::ranges::sort(places);
  line.CutAt(run, places);
}

}  // namespace

void CJXQDFLR_TextRun_HeightOrganizer::Process(LineEdit& line) {
  if (line.element.GetOrientation().GetRotation() == BlockRotation::kOblique) return;
  CutAtTurnedGlyphs(line);
  const auto has_direction = [&](const Element& run) {
    const PageDirection direction = run.GetOrientation().GetDirectionCode();
    return direction != PageDirection::kUndetermined && direction != PageDirection::kOblique;
  };
  // Thai and Arabic runs are kept from the cuts at raised characters and heights. The traits of
  // the line are asked first, so the text of a run is looked at only where they allow such a
  // script.
  const auto is_other_script = [&](const Element& run) {
    return (line.OldTraits() & (kClusterScripts | kRightToLeft)) &&
           (IsThaiTextBlock(run) || IsArabicTextBlock(run));
  };
  if (line.OldTraits() & kRaisedCharacters) {
    for (Element* run : line.Runs()) {
      if (has_direction(*run) && !is_other_script(*run)) CutAtRaisedCharacters(line, *run);
    }
  }
  for (Element* run : line.Runs()) {
    if (has_direction(*run) && !is_other_script(*run)) CutAtHeightChanges(line, *run);
  }
  if (!line.decorations.empty()) {
    // Here script and direction make no difference.
    for (Element* run : line.Runs()) CutAtDecorations(line, *run);
  }
  line.Sort();
}

}  // namespace layout
