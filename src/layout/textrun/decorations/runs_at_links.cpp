// Cuts runs where links, and drawings that stand for text, begin and end.

#include "layout/elements/lookalike_characters.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/decoration_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Makes the text under a link a run of its own. It is taken by whole text elements, and only from runs of
// nothing but text.
void SplitRunByExtent(const CJXQDFLR_Rect& link, Element& run, DecoratedLine& line) {
  // Nothing is changed until all elements are sorted into the three lists, so the early returns
  // leave the run whole.
  const WritingDirection direction = run.GetOrientation().GetWritingDirection();
  const bool is_level =
      direction == WritingDirection::kLeftToRight || direction == WritingDirection::kRightToLeft;
  if (!is_level || !HasOnly(Content(run), {ElementKind::kText})) return;
  const ReadingFrame frame = line.line.FrameOf(run);
  const CJXQDFLR_FloatRange extent = frame.Along(link);
  ElementList inside, after, before;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    const CJXQDFLR_FloatRange own = frame.Along(BoxOf(*element, frame)), common = own.Intersection(extent);
    const bool is_apart = own.hi < extent.lo || own.lo > extent.hi;
    // An element that touches the link without sharing any length with it belongs to neither side
    // clearly, and the run is given up.
    if (!is_apart && !common.HasLength()) return;
    // More than half of the element decides. With a link from 10 to 20, a text from 8 to 13 shares
    // 3 of 5 and goes inside, while one from 8 to 12 shares 2 of 4 and goes before.
    if (!is_apart && common.Length() > own.Length() / 2) {
      inside.push_back(element);
    } else if (own.lo < extent.lo) {
      before.push_back(element);
    } else if (own.hi > extent.hi) {
      after.push_back(element);
    } else {
      return;
    }
  }
  // A text from 0 to 40 over that link shares 10 of 40 and counts as before; with nothing inside,
  // the run stays as it is.
  if (inside.empty()) return;
  // The run itself keeps what stands first.
  if (!after.empty()) line.SplitOff(run, after);
  // With nothing before the link, the run itself is left holding the link's text and needs no
  // second cut.
  if (!before.empty()) line.SplitOff(run, inside);
}

}  // namespace

void SplitRunsAtLinks(DecoratedLine& line) {
  bool has_links = false;
  for (const Element* candidate : line.candidates) {
    if (!candidate->Is(StructureType::kAnnotation) ||
        !HasCode(*candidate, attr::kDecoration, Decoration::kSolid) ||
        !GetAnnotDecorationCode(*candidate).is_link) {
      continue;
    }
    has_links = true;
    const CJXQDFLR_Rect link = BoxOf(*candidate, line.frame);
    // The runs are asked for anew with each link, since the link before may have cut them.
    for (Element* run : line.line.Runs()) {
      if (line.Along(BoxOf(*run, line.frame)).Intersects(line.Along(link)))
        SplitRunByExtent(link, *run, line);
    }
  }
  if (has_links) line.Sort(line.children);
}

// Gives the index of the first character that the drawing's recorded text also has in that place,
// or -1 when there is none.
int MatchActualTextToChars(const Element& drawing, const CJXQDFLR_TextElement& text) {
  constexpr float kNearlyAll = 0.9f;
  const CJXQDFLR_ElementPartList* parts = drawing.FindPartList();
  if (!drawing.Is(StructureType::kActualText) || !parts) return -1;
  const CJXQDFLR_Rect box = BoxOf(drawing);
  for (const MeasuredChar& c : MeasuredChars(text)) {
    const CJXQDFLR_Rect char_box = c.Box();
    if (c.kind == CharKind::kBlank || !char_box.Meets(box)) continue;
    for (const CJXQDFLR_ElementPart& part : parts->parts()) {
      // The common area must nearly fill both boxes, so a small character within a wide part does
      // not match, nor a part within a wide character.
      const CJXQDFLR_Rect common = part.box.Intersection(char_box);
      if (!common.NearlyContains(part.box, kNearlyAll) || !common.NearlyContains(char_box, kNearlyAll))
        continue;
      // The recorded characters are taken to be equally wide.
      const int count = static_cast<int>(part.text.GetLength());
      // A part from 10 to 20 that records two characters gives them 10 to 15 and 15 to 20, and a
      // character box from 10.5 to 20 may match either. With nothing recorded the loop does not
      // run and the width goes unused.
      const float width = part.box.Width() / count;
      for (int k = 0; k < count; ++k) {
        const float start = part.box.left + k * width;
        if (CharsMatchFolded(part.text[k], c.code_point) &&
            CJXQDFLR_FloatRange{start, start + width}.Intersects(char_box.Horizontal())) {
          return c.index;
        }
      }
    }
  }
  return -1;
}

void SplitRunsAtActualText(DecoratedLine& line) {
  const StructureList drawings =
      line.line.Gather([](const Element& child) { return child.Is(StructureType::kActualText); });
  if (drawings.empty() || line.children.size() < 2) return;
  for (const Element* drawing : drawings) {
    const CJXQDFLR_Rect box = BoxOf(*drawing);
    StructureList runs = line.line.Gather(
        [](const Element& child) { return child.Is(StructureType::kSpan) && child.IsLeaf(); });
    // What is left of a run may have more such characters.
    for (size_t i = 0; i < runs.size(); ++i) {
      Element& run = *runs[i];
      // A run of one element has nothing to part from. This also lets the queue end, since a
      // matched character that is alone in its run is not taken up again.
      if (Content(run).size() < 2) continue;
      for (CJXQDFLR_ContentElement* element : Content(run)) {
        CJXQDFLR_TextElement* text = AsTextElement(element);
        if (!text || !BoxOf(*text).Meets(box)) continue;
        const int index = MatchActualTextToChars(*drawing, *text);
        if (index < 0) continue;
        Element& piece = line.SplitOff(run, {text});
        ElementList parts{text};
        // Both cuts go into the last part, and one that would leave an empty part is skipped. A
        // match at 6 in a text of characters 5 to 8 gives 5, then 6, then 7 to 8.
        for (const int cut : {index, index + 1}) {
          auto* last = AsTextElement(parts.back());
          const CJXQDFLR_IntRange range = last->GetCharIntRange();
          if (cut > range.begin && cut < range.end) parts.push_back(&last->SplitOffTail(cut));
        }
        if (parts.size() > 1) StoreChildren(piece, std::move(parts));
        // Both halves are queued again. When the piece now holds the character between its
        // neighbours, the next pass finds it once more and takes it out alone.
        runs.push_back(&run);
        runs.push_back(&piece);
        // The run's content has just changed, so walking on through it would not do.
        break;
      }
    }
  }
  line.Sort(line.children);
}

}  // namespace layout
