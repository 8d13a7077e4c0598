// Joins runs of complex scripts whose signs reach over each other.

#include <deque>

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/textrun/scripts/script_shaper.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// The content of a run, seen from a stretch of the line.
struct AroundStretch {
  // Before and after follow the reading direction of the line. The stretch is what both runs of a
  // pair cover.
  ElementList before, inside, after;
};

// One pair of runs, cut where they begin and end to lie over each other.
class OverlappingPair {
 public:
  // The stretch is fixed here, before anything is cut: runs from 10 to 60 and from 40 to 90 share
  // 40 to 60. The caller passes runs that overlap.
  OverlappingPair(const CJXQDFLR_ShapeText& shaper, LineEdit& line, Element& first, Element& second)
      : shaper_(shaper),
        line_(line),
        first_(first),
        second_(second),
        shared_(line.Along(first).Intersection(line.Along(second))) {}

  // The new runs in reading order; none when the two stay as they are.
  StructureList Merge() {
    // The new runs take contents kind and orientation from the first run, so the two must agree in
    // kind and writing direction.
    if (first_.GetContentsKind() != second_.GetContentsKind() ||
        first_.GetOrientation().GetWritingDirection() != second_.GetOrientation().GetWritingDirection()) {
      return {};
    }
    // Runs of equal extent count as the first containing the second, so the content of the second
    // is then put inside the first.
    const std::vector<ElementList> parts =
        line_.Along(first_).Contains(line_.Along(second_))   ? CutOuter(first_, second_)
        : line_.Along(second_).Contains(line_.Along(first_)) ? CutOuter(second_, first_)
                                                             : CutBoth();
    if (parts.empty()) return {};

    StructureList runs;
    for (const ElementList& content : parts) {
      // Parts may be empty, so one to three runs come out. MergeOverlappingRuns tells by their
      // number whether to look at them again.
      if (content.empty()) continue;
      runs.push_back(&NewLeaf(line_.context(), StructureType::kSpan, content, first_.GetContentsKind(),
                              first_.GetOrientation()));
      runs.back()->CopyAttrsFrom(first_);
    }
    // Only after the new runs have been built from their content are the two old ones emptied and
    // retired.
    for (Element* old : {&first_, &second_}) {
      TakeContentElements(*old);
      Retire(*old);
    }
    return runs;
  }

 private:
  std::vector<ElementList> CutOuter(const Element& outer, const Element& inner) const {
    AroundStretch parts = Place(outer);
    // The inner run goes in whole and uncut, since the stretch is its own extent. The sort then
    // mixes its elements with those of the outer run by where they start.
    parts.inside.insert(parts.inside.end(), Content(inner).begin(), Content(inner).end());
    SortElementsByOrientation(parts.inside, line_.FrameOf(first_), kLineStart);
    return {parts.before, parts.inside, parts.after};
  }

  // The first run, what both have in the stretch, the second run. Where only one has something there, it is
  // put to the rest of its run.
  std::vector<ElementList> CutBoth() const {
    // Place may cut elements of either run, so from here on a result must be returned that holds
    // the pieces, unless nothing was cut.
    const AroundStretch first = Place(first_), second = Place(second_);
    const ElementList first_rest = Joined(first.before, first.after),
                      second_rest = Joined(second.before, second.after);
    // Then nothing has been cut either.
    if (first.inside.empty() && second.inside.empty()) return {};
    // Two runs come back, each with content of one old run. MergeOverlappingRuns does not queue a
    // result of two again.
    if (second.inside.empty()) return {Joined(first.inside, first_rest), second_rest};
    if (first.inside.empty()) return {first_rest, Joined(second.inside, second_rest)};
    ElementList inside = Joined(first.inside, second.inside);
    SortElementsByOrientation(inside, line_.FrameOf(first_), kLineStart);
    return {first_rest, inside, second_rest};
  }

  static ElementList Joined(ElementList a, const ElementList& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
  }

  AroundStretch Place(const Element& run) const {
    AroundStretch parts;
    // The second argument says where an element goes that touches the stretch: before for one left
    // whole, inside for a piece that was split off.
    const auto place = [&](CJXQDFLR_ContentElement& element, ElementList& meeting) {
      const CJXQDFLR_FloatRange along = line_.Along(element);
      (along.Intersects(shared_) ? meeting
       : shared_.lo > along.hi   ? parts.before
                                 : parts.after)
          .push_back(&element);
    };
    for (CJXQDFLR_ContentElement* element : Content(run)) {
      const ElementList pieces =
          line_.Along(*element).Intersects(shared_) ? SplitElementAtSpan(*element) : ElementList();
      // An element that overlaps the stretch but cannot be split joins the part before it. With a
      // stretch from 40 to 60, a picture from 30 to 70 stays with the rest of its run.
      if (pieces.empty()) place(*element, parts.before);
      for (CJXQDFLR_ContentElement* piece : pieces) place(*piece, parts.inside);
    }
    return parts;
  }

  // Nothing for longer text that lies on one side only, and for what is no text of the script.
  ElementList SplitElementAtSpan(CJXQDFLR_ContentElement& element) const {
    CJXQDFLR_TextElement* text = AsTextElement(&element);
    if (!text || !(shaper_.IsScriptElement(element) || shaper_.IsNeutralCharElement(element))) return {};
    // A single character cannot be cut and counts as its own piece, which puts it inside.
    if (text->GetCharCount() < 2) return {&element};
    std::vector<int> places;
    bool was_inside = false, is_first = true;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      const int code = text->GetCharCode(i);
      // Characters without a visible shape have no place of their own. They cause no cut and stay
      // with the character before them.
      if (code == -1 || !text->GetFontUtils().GetCharBBox(text->GetFont(), code).HasArea()) continue;
      const CJXQDFLR_Rect box = line_.frame.rotation()
                                    ? text->GetCharRotatedFontClippedBBox(i, *line_.frame.rotation())
                                    : text->GetCharFontClippedBBox(i);
      const bool is_inside = line_.frame.Along(box).Intersects(shared_);
      // If characters 5 to 8 lie outside, inside, inside and outside, the places are 6 and 8 and
      // the pieces hold 5, then 6 and 7, then 8.
      if (!is_first && is_inside != was_inside) places.push_back(i);
      was_inside = is_inside;
      is_first = false;
    }
    const ElementList pieces = CutTextAt(*text, places);
    // One piece means no change along the text. The empty list makes Place treat the element as a
    // whole, even where its characters lie in the stretch throughout.
    return pieces.size() > 1 ? pieces : ElementList();
  }

  const CJXQDFLR_ShapeText& shaper_;
  LineEdit& line_;
  Element &first_, &second_;
  const CJXQDFLR_FloatRange shared_;
};

}  // namespace

void CJXQDFLR_ShapeText::MergeOverlappingRuns(LineEdit& line) const {
  if (line.children.size() + line.decorations.size() < 2) return;
  struct Queued {
    Element* run;
    bool may_merge;
    CJXQDFLR_FloatRange along;
  };
  // Groups and runs of other text are queued as well, but they pass through unmerged, so that the
  // line loses none of its children. A lone ring may merge because it can be a mark of the script.
  const auto queued = [&](Element* run) {
    const bool is_run = run->Is(StructureType::kSpan) && run->IsLeaf();
    return Queued{run, is_run && (IsScriptRun(*run) || IsNeutralCharRun(*run)), line.Along(*run)};
  };
  std::deque<Queued> queue;
  for (Element* child : line.children) queue.push_back(queued(child));

  StructureList finished;
  while (!queue.empty()) {
    // A copy, since pop_front destroys the entry.
    const Queued first = queue.front();
    queue.pop_front();
    StructureList merged;
    for (auto other = queue.begin(); first.may_merge && other != queue.end(); ++other) {
      if (!other->may_merge || !first.along.Intersects(other->along)) continue;
      // The cost is the number of elements in both runs. When the budget is spent, the first run
      // is finished as it is, so the queue still empties even though results of three go back into
      // it.
      if (!line.context().budget.Spend(Content(*first.run).size() + Content(*other->run).size())) break;
      merged = OverlappingPair(*this, line, *first.run, *other->run).Merge();
      if (merged.empty()) continue;
      // Erasing from a deque invalidates its iterators, so the loop must end here.
      queue.erase(other);
      break;
    }
    if (merged.size() > 2) {
      // The outer parts may lie over further runs.
      for (Element* run : merged) queue.push_back(queued(run));
      // The new runs were added at the end and have to move to their places by where they start,
      // as the first in the queue is compared with those behind it.
      std::ranges::stable_sort(queue, [&](const Queued& a, const Queued& b) {
        return line.frame.Inset(BoxOf(*b.run, line.frame), BoxOf(*a.run, line.frame), kLineStart) > 0;
      });
    } else if (merged.empty()) {
      finished.push_back(first.run);
    } else {
      finished.insert(finished.end(), merged.begin(), merged.end());
    }
  }
  line.children = std::move(finished);
  // Runs are finished in the order in which the queue let them go, which need not be the reading
  // order.
  line.Sort();
}

}  // namespace layout
