// Cuts runs where highlights, grounds and strokes begin and end.

#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/decoration_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Where a text that no character of has its place in `rect` is cut: at the first character that ends beyond
// it, but not before the second. -1 for nowhere.
int FindCutBehind(const CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& rect, const DecoratedLine& line,
                  const ReadingFrame& frame) {
  const int begin = text.GetCharIntRange().begin;
  for (const MeasuredChar& c : MeasuredChars(text)) {
    const CJXQDFLR_Rect box = line.CharBox(text, c.index);
    if (c.index == begin || !box.HasArea() || c.kind == CharKind::kBlank) continue;
    if (EndsNoEarlier(box, rect, frame)) return c.index;
  }
  return -1;
}

// The pieces of a text that begin and end with the rectangle.
ElementList CutTextAtRect(CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& rect, const DecoratedLine& line,
                          const ReadingFrame& frame) {
  constexpr float kLeastShare = 0.35f;
  const CJXQDFLR_Rect box = BoxOf(text, frame);
  if (!frame.Along(box).Intersects(frame.Along(rect))) return {&text};
  const CJXQDFLR_Rect band =
      CJXQDFLR_Rect::FromRanges(frame.LineAxis(), frame.Along(rect), frame.Across(box));
  ElementList pieces{&text};
  CJXQDFLR_TextElement* last = &text;
  const auto cut = [&](int index) {
    const CJXQDFLR_IntRange range = last->GetCharIntRange();
    if (index <= range.begin || index >= range.end) return;
    last = &last->SplitOffTail(index);
    pieces.push_back(last);
  };
  if (const auto inside = text.FindCharRangeInRect(band, kLeastShare, frame.rotation())) {
    cut(inside->begin);
    cut(inside->end);
  } else {
    cut(FindCutBehind(text, band, line, frame));
  }
  return pieces;
}

// Breaks the texts of a run at both ends of a block. True when it did, or when the two meet anyway.
bool SplitRunAtDecorationRect(const CJXQDFLR_Rect& rect, Element& run, DecoratedLine& line) {
  if (run.GetContentsKind() != ContentsKind::kTextRun) return false;
  const ReadingFrame frame = line.line.FrameOf(run);
  ElementList pieces;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    if (CJXQDFLR_TextElement* text = AsTextElement(element)) {
      const ElementList cut = CutTextAtRect(*text, rect, line, frame);
      Append(pieces, cut);
    } else {
      pieces.push_back(element);
    }
  }
  if (pieces.size() == Content(run).size()) return BoxOf(run, line.frame).Meets(rect);
  SortElementsByOrientation(pieces, frame, kLineStart);
  StoreChildren(run, std::move(pieces));
  return true;
}

}  // namespace

void SplitRunsAtDecorations(DecoratedLine& line) {
  if (line.candidates.empty()) return;
  // Cutting a text does not change where its run lies.
  std::vector<std::pair<Element*, CJXQDFLR_FloatRange>> runs;
  for (Element* child : line.children) {
    if (IsTextRun(*child)) runs.emplace_back(child, line.Along(BoxOf(*child, line.frame)));
  }
  for (const Element* candidate : line.candidates) {
    const CJXQDFLR_Rect rect = BoxOf(*candidate, line.frame);
    for (const auto& [run, extent] : runs) {
      if (extent.Intersects(line.Along(rect))) SplitRunAtDecorationRect(rect, *run, line);
    }
  }
}

void SplitRunsAroundBlocks(DecoratedLine& line) {
  StructureList blocks = line.line.Gather([](const Element& child) {
    return IsAnyOf(child, {StructureType::kActualText, StructureType::kFigure, StructureType::kDecoration});
  });
  if (blocks.empty() || line.children.size() < 2) return;
  for (const Element* block : blocks) {
    const CJXQDFLR_Rect rect = BoxOf(*block, line.frame);
    const StructureList runs =
        line.line.Gather([](const Element& child) { return child.Is(StructureType::kSpan); });
    for (Element* run : runs) {
      if (!line.Along(rect).Intersection(line.Along(BoxOf(*run, line.frame))).HasLength()) continue;
      if (!SplitRunAtDecorationRect(rect, *run, line)) continue;
      ElementList behind;
      for (CJXQDFLR_ContentElement* element : Content(*run)) {
        if (EndsNoEarlier(BoxOf(*element, line.frame), rect, line.frame)) behind.push_back(element);
      }
      if (!behind.empty() && behind.size() < Content(*run).size()) line.SplitOff(*run, behind);
    }
  }
  line.Sort(line.children);
}

}  // namespace layout
