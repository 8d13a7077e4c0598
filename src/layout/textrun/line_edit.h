#pragma once

// A line while an organizer rewrites what stands in it:
//
//   for (CJXQDFLR_StructureElement* run : line.Runs()) line.CutBetween(*run, StandsApart);
//   line.Sort();
//
// The tree changes when the edit ends. Until then `children` and `decorations` are what the line will hold,
// and `AsItWas()` is what it held; its type, owner and orientation are those of `element`. Nothing is lost or
// listed twice as long as rules go through the operations below.

#include <concepts>
#include <exception>
#include <optional>

#include "layout/elements/element_access.h"
#include "layout/elements/text/text_cuts.h"
#include "layout/textrun/line_traits.h"

namespace layout {

struct LineSurroundings {
  CJXQDFLR_StructureElement* next = nullptr;      // after the line in its section
  CJXQDFLR_StructureElement* previous = nullptr;  // before it
  std::optional<ElementRectRotation> rotation{};  // levels slanted text
  std::optional<LineTraits> traits{};             // if somebody knows them already
};

// Returns whether `a` ends where `b` does, or further along the line.
inline bool EndsNoEarlier(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, const ReadingFrame& frame) {
  return frame.Inset(a, b, kLineEnd) <= 0;
}

class LineEdit {
 public:
  using Element = CJXQDFLR_StructureElement;

  // The line is a group.
  explicit LineEdit(Element& line, const LineSurroundings& surroundings = {});
  LineEdit(const LineEdit&) = delete;
  LineEdit& operator=(const LineEdit&) = delete;
  ~LineEdit() noexcept(false);

  Element& element;
  Element* const next;
  Element* const previous;
  const ReadingFrame frame;

  // These may be changed at will, as long as each element stands in one of the two lists.
  StructureList children;     // runs of text, and whatever stands among them
  StructureList decorations;  // the leading children: underlines, highlights and the like

  CJXQDFLR_RecognizeContext& context() const { return element.GetRecognizeContext(); }
  Edition edition() const { return context().edition(); }
  // The line with the children, the text and the box that it had when the edit began.
  const Element& AsItWas() const { return element; }
  float OldHeight() const { return Across(AsItWas()).Length(); }
  LineTraits OldTraits() const {
    if (!traits_) traits_ = TraitsOf(AsItWas());
    return *traits_;
  }
  // Returns those children that hold text along the line, as a copy that stays good while the line changes.
  StructureList Runs() const;

  // ---- Places, in the direction of the line

  CJXQDFLR_FloatRange Along(const IJXQDFLR_Element& part) const { return frame.Along(BoxOf(part, frame)); }
  CJXQDFLR_FloatRange Across(const IJXQDFLR_Element& part) const { return frame.Across(BoxOf(part, frame)); }
  // Measures from the end of `first` to the start of `next_part`; negative where they overlap.
  float Gap(const IJXQDFLR_Element& first, const IJXQDFLR_Element& next_part) const {
    return frame.GapAlong(BoxOf(first, frame), BoxOf(next_part, frame));
  }
  bool IsAfter(const IJXQDFLR_Element& part, const IJXQDFLR_Element& other) const {
    return frame.Inset(BoxOf(part, frame), BoxOf(other, frame), kLineStart) > 0;
  }
  // Returns whether they overlap across the line by half of `share` (0 to 1) of the thinner one.
  bool SameRow(const IJXQDFLR_Element& a, const IJXQDFLR_Element& b, float share) const {
    return OverlapAcrossLinesByRatio(BoxOf(a, frame), BoxOf(b, frame), frame.orientation(), share);
  }
  // Follows the direction of a run that may differ from that of the line, as of Hebrew words in English text.
  ReadingFrame FrameOf(const Element& run) const;

  // ---- Changes

  // Brings the children into reading order.
  void Sort() { SortElementsByOrientation(children, frame, kLineStart); }
  // The content of a run into its own reading order.
  void SortContent(Element& run) const;

  // All three part a run of the line, or one within a child. The result lists its pieces in order; the first
  // is the run itself, the others have its attributes and stand behind it.
  //
  // Before these of its content elements; places outside it are passed over.
  StructureList CutAt(Element& run, std::span<const int> items);
  // Cuts before each content element for which `parts(elements since the last cut, element)` holds.
  template <std::predicate<ElementSpan, const CJXQDFLR_ContentElement&> Test>
  StructureList CutBetween(Element& run, Test parts) {
    const ElementSpan content = Content(run);
    std::vector<int> items;
    for (size_t begin = 0, i = 1; i < content.size(); ++i) {
      if (!parts(content.subspan(begin, i - begin), *content[i])) continue;
      items.push_back(static_cast<int>(i));
      begin = i;
    }
    return CutAt(run, items);
  }
  // Cuts before these characters, counted in TextOf(run). Blanks at a cut are dropped, ink never is.
  StructureList Cut(Element& run, std::span<const size_t> characters);
  // The same into pieces with types of their own. Empty, and nothing changes, if they don't make up the text.
  StructureList CutInto(Element& run, std::span<const SpanPiece> pieces);

  // Puts other elements into the place of a child. False when it is none.
  bool Replace(const Element& child, const StructureList& with);
  // Makes the decorations plain children, in front of the others, to be judged anew.
  void ReleaseDecorations();
  // One run with the content of all, also of their decorations, in the place of the first. It keeps the type
  // and the attributes of the first; the others are gone.
  Element& Fuse(StructureList members);
  // A new element around them, in the place of the first.
  Element& Wrap(StructureList members, StructureType type, ContentsKind kind);
  // Fuses all neighbours for which `belong(child, next child)` holds. Returns those that have taken others
  // in.
  template <std::predicate<const Element&, const Element&> Test>
  StructureList JoinNeighbours(Test belong) {
    StructureList group, joined;
    const StructureList old = children;
    for (size_t i = 0; i < old.size(); ++i) {
      group.push_back(old[i]);
      if (i + 1 < old.size() && belong(*old[i], *old[i + 1])) continue;
      if (group.size() > 1) joined.push_back(&Fuse(group));
      group.clear();
    }
    return joined;
  }
  // The children that pass, in order.
  template <std::predicate<const Element&> Test>
  StructureList Gather(Test belongs) const {
    StructureList found;
    std::ranges::copy_if(children, std::back_inserter(found),
                         [&](const Element* child) { return belongs(*child); });
    return found;
  }

 private:
  mutable std::optional<LineTraits> traits_;
  const int exceptions_ = std::uncaught_exceptions();
};

}  // namespace layout
