// Text blocks that a column was cut into, one below the other, are one block if nothing sets them apart.
//
// The children of the column are measured once and joined on paper; the tree is written when no two of them
// go on in each other any more. A column of thousands of short blocks takes no longer than its length.

#include <algorithm>

#include "layout/elements/tree/attribute_reader.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/processors/columns/column_facts.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {
namespace {

using enum StructureType;

// A child of the column, with all that has been joined to it.
struct ColumnPiece {
  explicit ColumnPiece(CJXQDFLR_StructureElement& child) : element(&child), box(BoxOf(child)) {
    if (!child.Is(kSection)) return;
    lines = CollectTopmostStructureElementsIf(
        child, [](const CJXQDFLR_StructureElement& below) { return below.Is(kLine); });
    holds_only_lines = std::ranges::all_of(Children(child), [](const auto* item) { return item->Is(kLine); });
    line_thickness = AverageLineThickness(child);
  }

  // Across the lines.
  CJXQDFLR_FloatRange Extent() const { return element->GetOrientation().GetBlockRange(box); }

  CJXQDFLR_StructureElement* element;
  CJXQDFLR_Rect box;
  StructureList lines;
  StructureList joined;  // the elements that came after this one
  bool holds_only_lines = false;
  float line_thickness = 0;
};

bool StructureAttrValuesEqual(const CJXQDFLR_StructureAttr& a, const CJXQDFLR_StructureAttr& b) {
  if (a.key != b.key) return false;
  const AttrValues ours = a.Read(a.key), theirs = b.Read(b.key);
  return ours.type != AttrType::kAbsent && ours.type == theirs.type && ours.values == theirs.values;
}

class ColumnJoiner {
 public:
  explicit ColumnJoiner(CJXQDFLR_StructureElement& column) : column_(column) {
    for (CJXQDFLR_StructureElement* child : Children(column)) pieces_.emplace_back(*child);
  }

  void Join() {
    if (!JoinFirstPair()) return;
    rows_follow_ = true;  // with the first pair joined all are numbered anew, so that more may go on
    SortPieces();
    JoinAllPairs();
    Store();
  }

 private:
  Edition edition() const { return column_.GetVersion(); }

  // ---- Does a text block go on in the next one?

  bool SectionsContinue(const ColumnPiece& first, const ColumnPiece& second) const {
    const CJXQDFLR_StructureElement &a = *first.element, &b = *second.element;
    return a.Is(kSection) && b.Is(kSection) && a.GetContentsKind() == b.GetContentsKind() &&
           a.GetOrientation() == b.GetOrientation() &&
           GetColumnWritingMode(*first.element) == GetColumnWritingMode(*second.element) &&
           !StandSideBySide(first, second) && HaveSameAttributes(a, b) && HaveFewLines(first, second) &&
           AreInReadingOrder(first, second);
  }

  static bool StandSideBySide(const ColumnPiece& first, const ColumnPiece& second) {
    constexpr float kShareOfLine = 0.45f, kLeastMargin = 2;
    const float margin =
        std::max(kShareOfLine * std::min(first.line_thickness, second.line_thickness), kLeastMargin);
    return first.Extent().Intersects(second.Extent()) &&
           first.Extent().Deflate(margin, margin).Intersects(second.Extent());
  }

  bool HaveSameAttributes(const CJXQDFLR_StructureElement& a, const CJXQDFLR_StructureElement& b) const {
    const auto is_same = [&](const auto& ours, const auto& theirs) {
      if (ours->key != theirs->key) return false;
      if (ours->key == attr::kRowColSpan.code) return rows_follow_ || RowsFollow(a, b);
      if (ours->key == attr::kColumnBlockType.code)
        return a.GetAttr(attr::kColumnBlockType) == b.GetAttr(attr::kColumnBlockType);
      return StructureAttrValuesEqual(*ours, *theirs);
    };
    return std::ranges::equal(a.attributes(), b.attributes(), is_same);
  }

  static bool RowsFollow(const CJXQDFLR_StructureElement& a, const CJXQDFLR_StructureElement& b) {
    const CJXQDFLR_IntRange rows = a.GetAttr(attr::kRowColSpan).rows;
    const CJXQDFLR_IntRange next = b.GetAttr(attr::kRowColSpan).rows;
    return rows.HasLength() && next.HasLength() && rows.end == next.begin;
  }

  static bool HaveFewLines(const ColumnPiece& first, const ColumnPiece& second) {
    constexpr size_t kMaxLines = 100;
    return first.lines.size() + second.lines.size() <= kMaxLines;
  }

  bool AreInReadingOrder(const ColumnPiece& first, const ColumnPiece& second) const {
    constexpr Editions kSortsLines = kLiteOnly;
    if (kSortsLines[edition()]) return true;
    if (first.lines.empty() || second.lines.empty()) return false;
    const ReadingFrame frame(first.element->GetOrientation());
    return frame.Inset(BoxOf(*second.lines.front()), BoxOf(*first.lines.back()), kHead) >= 0;
  }

  // ---- Joining

  bool JoinFirstPair() {
    for (size_t next = 1; next < pieces_.size(); ++next) {
      if (!SectionsContinue(pieces_[next - 1], pieces_[next])) continue;
      if (!JoinSections(pieces_[next - 1], pieces_[next])) return false;
      pieces_.erase(pieces_.begin() + static_cast<ptrdiff_t>(next));
      return true;
    }
    return false;
  }

  // Up to the first pair that goes on and yet cannot be joined.
  void JoinAllPairs() {
    bool is_over = false;
    for (ColumnPiece& piece : std::exchange(pieces_, {})) {
      pieces_.push_back(std::move(piece));
      while (!is_over && pieces_.size() > 1 && SectionsContinue(*(pieces_.end() - 2), pieces_.back())) {
        is_over = !JoinSections(*(pieces_.end() - 2), pieces_.back());
        if (!is_over) pieces_.pop_back();
      }
    }
  }

  // False when there is anything but lines in them.
  bool JoinSections(ColumnPiece& first, const ColumnPiece& second) const {
    if (!first.holds_only_lines || !second.holds_only_lines || first.lines.size() + second.lines.size() == 0)
      return false;
    first.lines.insert(first.lines.end(), second.lines.begin(), second.lines.end());
    constexpr Editions kSortsLines = kLiteOnly;
    if (kSortsLines[edition()]) {
      SortElementsByOrientation(first.lines, ReadingFrame(first.element->GetOrientation()), kHead);
    }
    first.joined.push_back(second.element);
    first.joined.insert(first.joined.end(), second.joined.begin(), second.joined.end());
    first.box.Union(second.box);
    first.line_thickness = MeanLineThickness(first.lines);
    return true;
  }

  void SortPieces() {
    constexpr Editions kSortsBlocks = kLiteOnly;
    if (!kSortsBlocks[edition()]) return;
    const ReadingFrame frame = ColumnFrame(GetColumnWritingMode(column_));
    const auto place = [&](const ColumnPiece& piece) {
      const float head = frame.Edge(piece.box, kHead) * frame.Sign(kHead);
      return std::isnan(head) ? std::numeric_limits<float>::infinity() : head;
    };
    std::ranges::stable_sort(pieces_, {}, place);
  }

  void Store() {
    if (pieces_.size() == 1 && column_.Is(kGroup)) {
      BecomeSection(pieces_[0]);
      return;
    }
    TakeChildren(column_);
    StructureList children, numbered;
    for (ColumnPiece& piece : pieces_) {
      children.push_back(piece.element);
      if (piece.element->HasAttr(attr::kRowColSpan)) numbered.push_back(piece.element);
      if (piece.joined.empty()) continue;
      DestroyDetachedElements(piece.joined);
      TakeChildren(*piece.element);
      NumberRows(piece.lines);
      StoreChildren(*piece.element, std::move(piece.lines));
    }
    NumberRows(numbered);
    StoreChildren(column_, std::move(children));
  }

  // The group holds nothing but the joined text, and so is the text block itself.
  void BecomeSection(ColumnPiece& piece) {
    const ContentsKind kind = piece.element->GetContentsKind();
    const BlockOrientation orientation = piece.element->GetOrientation();
    piece.element->RemoveAttr(attr::kRowColSpan);  // the group keeps its own place
    column_.CopyAttrsFrom(*piece.element);

    TakeChildren(column_);
    piece.joined.push_back(piece.element);
    DestroyDetachedElements(piece.joined);
    NumberRows(piece.lines);
    column_.GetContents().SetStructureChildren(std::move(piece.lines), kind, orientation);
    column_.SetType(kSection);
  }

  CJXQDFLR_StructureElement& column_;
  std::vector<ColumnPiece> pieces_;
  bool rows_follow_ = false;  // blocks have been joined, and so all are numbered without gaps
};

bool IsColumnOfRows(const CJXQDFLR_StructureElement& element) {
  return (element.Is(kRoot) || element.Is(kGroup) || element.Is(kTableCell)) &&
         HasCode(element, attr::kLRMode, LRMode::kColumn) && ChildrenAllLackColumnSpan(element);
}

}  // namespace

Visit StepJoinContinuedSections(CJXQDFLR_StructureElement& element, ColumnWork&) {
  if (IsColumnOfRows(element)) ColumnJoiner(element).Join();
  return Visit::kDescend;
}

}  // namespace layout
