/*
 * Holds the children of a line in two lists while they are cut, fused, wrapped or swapped, and
 * writes these lists back when the edit ends. The constructor copies the leading children into
 * `decorations` and the others into `children`; the destructor stores a list only where it differs
 * from what the element still has. The runs themselves change at once, so a cut or fused run has
 * its new content before the line has its new children. Cut turns places into lengths for CutInto,
 * which like CutAt enters its pieces through Replace.
 */
#include "layout/textrun/line_edit.h"

#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

// Levelled boxes are upright.
ReadingFrame FrameFor(BlockOrientation orientation, const std::optional<ElementRectRotation>& rotation) {
  return ReadingFrame(rotation ? orientation.Unturned() : orientation, rotation);
}

StructureList Copy(StructureSpan span) { return {span.begin(), span.end()}; }

}  // namespace

LineEdit::LineEdit(Element& line, const LineSurroundings& surroundings)
    : element(line),
      next(surroundings.next),
      previous(surroundings.previous),
      frame(FrameFor(line.GetOrientation(), surroundings.rotation)),
      children(Copy(MainChildren(line))),
      decorations(Copy(LeadingChildren(line))),
      traits_(surroundings.traits) {}

LineEdit::~LineEdit() noexcept(false) {
  // More exceptions in flight than at construction mean that the edit is being unwound, so its
  // half-changed lists are dropped.
  if (std::uncaught_exceptions() > exceptions_) return;
  // Nothing can be marked where there is nothing else.
  if (children.empty()) children = std::exchange(decorations, {});
  // Compared before TakeLeading, after which the old decorations are no longer there to compare
  // with.
  const bool has_new_decorations = !std::ranges::equal(decorations, LeadingChildren(element));
  if (has_new_decorations) element.GetContents().TakeLeading();
  if (!std::ranges::equal(children, MainChildren(element))) StoreChildren(element, std::move(children));
  if (has_new_decorations) element.GetContents().SetLeadingChildren(decorations);
}

StructureList LineEdit::Runs() const { return Gather(IsTextRun); }

void LineEdit::ReleaseDecorations() {
  // The attribute has to go along with the move, or a plain child would still be marked as a
  // decoration.
  for (Element* mark : decorations) mark->SetAttr(attr::kDecoration, Decoration::kNone);
  children.insert(children.begin(), decorations.begin(), decorations.end());
  decorations.clear();
}

ReadingFrame LineEdit::FrameOf(const Element& run) const {
  return FrameFor(run.GetOrientation(), frame.rotation());
}

void LineEdit::SortContent(Element& run) const {
  ElementList content(Content(run).begin(), Content(run).end());
  SortElementsByOrientation(content, FrameOf(run), kLineStart);
  if (!std::ranges::equal(content, Content(run))) StoreChildren(run, std::move(content));
}

StructureList LineEdit::CutAt(Element& run, std::span<const int> items) {
  const int count = static_cast<int>(Content(run).size());
  if (std::ranges::none_of(items, [count](int item) { return 0 < item && item < count; })) return {&run};
  // A copy, as storing the first piece overwrites the content of the run from which the later
  // pieces are taken.
  const ElementList content(Content(run).begin(), Content(run).end());
  StructureList pieces{&run};
  int begin = 0;
  const auto add_piece = [&](int end) {
    // Skips a place at 0, a repeated one and one that lies before the last cut. With four
    // elements, places 0, 1, 1, 3 and 9 give the pieces 0-1, 1-3 and 3-4.
    if (end <= begin) return;
    ElementList part(content.begin() + begin, content.begin() + end);
    if (begin == 0) {
      StoreChildren(run, std::move(part));
    } else {
      Element& piece =
          NewLeaf(context(), run.GetType(), std::move(part), run.GetContentsKind(), run.GetOrientation());
      piece.CopyAttrsFrom(run);
      pieces.push_back(&piece);
    }
    begin = end;
  };
  for (const int item : items) {
    if (item < count) add_piece(item);
  }
  add_piece(count);
  // The old box enclosed the content of all pieces.
  run.SetRect({});
  // Replace knows only `children`; a run that stands deeper is exchanged in the list of its owner.
  if (!Replace(run, pieces) && run.GetOwner()) ChildEdit(*run.GetOwner()).Replace(run, pieces);
  return pieces;
}

StructureList LineEdit::Cut(Element& run, std::span<const size_t> characters) {
  const size_t length = TextOf(run).size();
  std::vector<SpanPiece> lengths;
  size_t begin = 0;
  const auto add_piece = [&](size_t end) {
    if (end > begin && end <= length) lengths.push_back({end - begin, run.GetType()});
    begin = std::max(begin, end);
  };
  for (const size_t character : characters) add_piece(character);
  add_piece(length);
  // A single length is the whole text, so there is nothing to cut.
  if (lengths.size() < 2) return {&run};
  const StructureList pieces = CutInto(run, lengths);
  return pieces.empty() ? StructureList{&run} : pieces;
}

StructureList LineEdit::CutInto(Element& run, std::span<const SpanPiece> lengths) {
  // The line still lists what it held when the edit began; it must not take that back.
  CJXQDFLR_StructureElement* const owner = run.GetOwner();
  run.SetOwner(nullptr);
  const StructureList pieces = CutSpan(run, lengths);
  run.SetOwner(owner);
  for (Element* piece : pieces) piece->SetOwner(owner);
  // With no pieces, Replace would erase the run from the line.
  if (!pieces.empty()) Replace(run, pieces);
  return pieces;
}

bool LineEdit::Replace(const Element& child, const StructureList& with) {
  const auto found = std::ranges::find(children, &child);
  if (found == children.end()) return false;
  // The child is erased first, because `with` may contain it, as the pieces of a cut do; so it is
  // not listed twice.
  children.insert(children.erase(found), with.begin(), with.end());
  return true;
}

// Needs at least one member. The list is taken by value because a caller may pass `children`
// itself, from which members are erased below.
CJXQDFLR_StructureElement& LineEdit::Fuse(StructureList members) {
  Element& first = *members.front();
  ElementList content;
  for (Element* member : members) {
    // The content of all members is taken out before any of them is retired, so that none goes
    // with them.
    const ElementList part = DetachContentElementsDeep(*member);
    content.insert(content.end(), part.begin(), part.end());
  }
  for (Element* member : members) {
    if (member == &first) continue;
    std::erase(children, member);
    std::erase(decorations, member);
    Retire(*member);
  }
  // A first member that was a group now holds the content directly, and its emptied children are
  // retired.
  if (!first.IsLeaf()) {
    for (Element* child : TakeChildren(first)) Retire(*child);
  }
  // Members follow each other as the line is read; Latin words in a Hebrew line are read the other way.
  const auto is_read_leftwards = [](const Element& part) {
    return part.GetOrientation().GetWritingDirection() == WritingDirection::kRightToLeft;
  };
  // Of two Latin words in a Hebrew line the right one comes first, so they are sorted by their own
  // direction. Otherwise the order of the members stands.
  if (is_read_leftwards(first) != is_read_leftwards(element))
    SortElementsByOrientation(content, FrameOf(first), kLineStart);
  first.SetRect({});
  first.GetContents().SetChildren(std::move(content), ContentsKind::kTextRun, first.GetOrientation());
  return first;
}

CJXQDFLR_StructureElement& LineEdit::Wrap(StructureList members, StructureType type, ContentsKind kind) {
  Element& group = NewGroup(context(), type, members, kind, element.GetOrientation());
  // The group takes the place of the first member before the members are erased, since afterwards
  // that place could not be found. Wrapping b and c in a, b, c, d gives a, group, d.
  for (StructureList* list : {&children, &decorations}) std::ranges::replace(*list, members.front(), &group);
  for (Element* member : members) {
    std::erase(children, member);
    std::erase(decorations, member);
  }
  return group;
}

}  // namespace layout
