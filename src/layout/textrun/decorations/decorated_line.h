#pragma once

// A line while its decorations are told from its text. They are blocks of graphics and annotations beside,
// under or over the runs of text: underlines, strokes through the text, highlights, grounds.

#include "layout/elements/tree/structure_checks.h"
#include "layout/textrun/line_edit.h"

namespace layout {

struct DecoratedLine {
  using Element = CJXQDFLR_StructureElement;

  explicit DecoratedLine(LineEdit& line) : line(line), children(line.children), frame(line.frame) {}

  LineEdit& line;
  StructureList& children;    // the runs, and blocks that decorate nothing
  StructureList candidates;   // blocks that decorate text, or may do so
  const ReadingFrame& frame;  // rules measure in it, so slanted text is level

  const Element& element() const { return line.element; }
  CJXQDFLR_RecognizeContext& context() const { return line.context(); }

  // ---- Measures

  CJXQDFLR_FloatRange Along(const CJXQDFLR_Rect& box) const { return frame.Along(box); }
  CJXQDFLR_FloatRange Across(const CJXQDFLR_Rect& box) const { return frame.Across(box); }
  // Returns null for a blank.
  CJXQDFLR_Rect CharBox(const CJXQDFLR_TextElement& text, int index,
                        Measure measure = Measure::kGlyphs) const;
  // The line's text without blanks, and all other content.
  const CJXQDFLR_Rect& InkBox();

  // ---- Changes

  void Sort(StructureList& elements) const { SortElementsByOrientation(elements, frame, kLineStart); }
  // Elements of a run into a run of their own, which stands behind it. The run keeps some.
  Element& SplitOff(Element& run, const ElementList& content);
  // A new block with the content of all members, which are gone. The caller puts it into one of the lists.
  Element& FuseIntoBlock(const StructureList& members, StructureType type = StructureType::kDecoration);
  // Moves all content of `source`, which is gone then, into `target`. False, and nothing changes, unless both
  // are leaves.
  bool MergeBlockContents(Element& target, Element& source);
  void StoreSorted(Element& leaf, ElementList content, ContentsKind kind) const;

 private:
  std::optional<CJXQDFLR_Rect> ink_;
};

using DecorationStep = void (*)(DecoratedLine&);

// ---- What many steps need

template <class Item>
void Append(std::vector<Item*>& list, const std::vector<Item*>& added) {
  list.insert(list.end(), added.begin(), added.end());
}

inline bool IsAnyOf(const CJXQDFLR_StructureElement& element, std::initializer_list<StructureType> types) {
  return std::ranges::find(types, element.GetType()) != types.end();
}
inline bool IsFill(const CJXQDFLR_StructureElement& element) {
  return IsDecoratedAs(element, {Decoration::kBackground, Decoration::kHighlight, Decoration::kSolid});
}
bool HasOnly(ElementSpan content, std::initializer_list<ElementKind> kinds);  // also true without content

}  // namespace layout
