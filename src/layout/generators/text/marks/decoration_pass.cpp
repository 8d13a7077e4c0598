/*
 * Hands signs, graphics and other marks to the text lines of each section, and makes new lines for
 * some that stand between. Signs go first and are offered to all sections; then each section in
 * turn groups the other content into marks, offers single elements and groups, merges formula
 * lines and offers what is left once more. Each offer removes what was taken from its list, so the
 * order of the offers decides what a mark becomes. New lines are collected apart and join the
 * section at the end.
 */
#include "layout/generators/text/marks/decoration_pass.h"

#include "layout/elements/layers/element_groups.h"
#include "layout/generators/text/line_merging.h"
#include "layout/generators/text/marks/formula_lines.h"
#include "layout/generators/text/marks/mark_types.h"
#include "layout/generators/text/row_merging.h"

namespace layout {
namespace {

using MarkTypes = std::span<const MarkType>;

// The lines of one section, while marks are offered to them.
class LinesForMarks {
 public:
  LinesForMarks(CJXQDFLR_TextSection& section, float text_cell) : section_(section), text_cell_(text_cell) {}

  enum class Order { kDown, kUp };

  // One line after the other takes its own out of `marks`. `types_of` says for each what it may be.
  template <class TypesOf>
  void Offer(std::vector<Mark>& marks, TypesOf types_of, Order order = Order::kDown) {
    if (marks.empty()) return;
    std::vector<CJXQDFLR_Rect> boxes;
    std::vector<CJXQDFLR_FloatRange> rows;
    std::vector<MarkTypes> types;
    for (const Mark& mark : marks) {
      // Boxes are turned into the section's frame, so that Vertical() runs across the lines in
      // vertical text too.
      boxes.push_back(section_.frame.Turn(BoxOf(mark.elements, section_.frame)));
      rows.push_back(boxes.back().Vertical());
      types.push_back(types_of(mark));
    }
    // The index knows marks by their position in `marks`, which boxes and types share. So nothing
    // is erased from `marks` until every line has had its turn.
    RowIndex index(rows);
    for (size_t i = 0; i < marks.size(); ++i) {
      if (boxes[i].IsEmpty() || types[i].empty()) index.Drop(static_cast<int>(i));
    }

    std::vector<bool> is_taken(marks.size());
    const size_t count = section_.lines.size();
    for (size_t n = 0; n < count; ++n) {
      const size_t line = order == Order::kDown ? n : count - 1 - n;
      // A line without text takes nothing, but still counts as a neighbour of the lines beside it.
      if (!section_.lines[line].text_box().HasArea()) continue;
      for (const int i : index.Near(ReachOf(line))) {
        if (!TakesMark(line, marks[i], boxes[i], types[i])) continue;
        is_taken[i] = true;
        index.Drop(i);
      }
    }
    // Relies on erase_if asking once for each mark from the front; the counter is captured by
    // reference, so copies of the predicate share it.
    size_t i = 0;
    std::erase_if(marks, [&](const Mark&) { return is_taken[i++]; });
  }
  void Offer(std::vector<Mark>& marks, MarkKind kind, Order order = Order::kDown) {
    Offer(
        marks, [kind](const Mark&) { return MarkTypesOf(kind); }, order);
  }

  // For what stands between lines.
  CJXQDFLR_TextLine& AddLine() { return new_lines.emplace_back(section_.frame); }

  // Not asked for marks and not counted as neighbours while offers run. A reference from AddLine
  // holds only until the next call, as the vector may move its lines.
  std::vector<CJXQDFLR_TextLine> new_lines;

 private:
  // Callers pass index - 1 for the first line too: it wraps around to the largest size_t and gives
  // null.
  const CJXQDFLR_TextLine* LineAt(size_t index) const {
    return index < section_.lines.size() ? &section_.lines[index] : nullptr;
  }

  // Where marks may lie that the line could take: up to its neighbours, and beyond the first and last line.
  CJXQDFLR_FloatRange ReachOf(size_t index) const {
    constexpr float kBeyondAll = std::numeric_limits<float>::infinity();
    const CJXQDFLR_Rect& box = section_.lines[index].text_box();
    const float near = 2 * box.Height();
    const auto reach = [&](const CJXQDFLR_TextLine* neighbour) {
      CJXQDFLR_FloatRange rows{box.bottom - near, box.top + near};
      if (neighbour) rows.Union(neighbour->full_box().Vertical());
      return rows;
    };
    const CJXQDFLR_TextLine *above = LineAt(index - 1), *below = LineAt(index + 1);
    // The line above has the higher coordinates. A text box from 100 to 110 reaches from 80 to 130
    // by itself; a line above that ends at 160 extends this to 160, while one that ends at 122
    // leaves it at 130.
    return {below ? reach(below).lo : -kBeyondAll, above ? reach(above).hi : kBeyondAll};
  }

  bool TakesMark(size_t index, const Mark& mark, const CJXQDFLR_Rect& box, MarkTypes types) {
    CJXQDFLR_TextLine& line = section_.lines[index];
    const Place at{mark,
                   box,
                   line,
                   LineAt(index - 1),
                   LineAt(index + 1),
                   text_cell_,
                   mark.elements.front()->GetVersion()};
    // The first type that recognizes the mark wins, so the order within `types` matters.
    const auto type = std::ranges::find_if(types, [&](const MarkType& type) { return type.recognize(at); });
    if (type == types.end()) return false;
    if (type->gets_own_line) {
      // A path without extent makes no line.
      if (mark.is_single && mark.elements.front()->IsPath() && !box.HasArea()) return false;
      AddLine().AddElements(mark.elements);
    } else if (type->kept_as == MarkKind::kMember) {
      line.AddElements(mark.elements);
    } else {
      // Filed under the kind the type names, which may differ from the kind offered.
      // RunFormulaPass looks up its bars under the number of kUnderline.
      line.AttachDecoration(static_cast<int>(type->kept_as), mark.elements);
    }
    return true;
  }

  CJXQDFLR_TextSection& section_;
  const float text_cell_;
};

std::vector<Mark> EachAlone(const ElementList& elements) {
  std::vector<Mark> marks;
  for (CJXQDFLR_ContentElement* element : elements) marks.push_back({{element}, /*is_single=*/true});
  return marks;
}

// Dissolves groups: a mark of three elements comes back as three single ones, behind those already
// in the list.
void GiveBack(std::vector<Mark>& marks, ElementList& elements) {
  for (const Mark& mark : marks) elements.insert(elements.end(), mark.elements.begin(), mark.elements.end());
  marks.clear();
}

// Where some lines are horizontal and others vertical, each sign is offered to all before it counts as one
// that stands between lines.
void AttachKindElements(std::vector<LinesForMarks>& sections, SectionContent& content) {
  // With several sections, the types are cut off before the first that makes a line of its own.
  // Otherwise the first section could put a sign on a new line before the second was asked.
  const auto may_be = [&](MarkKind kind) {
    const MarkTypes types = MarkTypesOf(kind);
    const auto stands_alone = std::ranges::find_if(types, &MarkType::gets_own_line);
    return sections.size() == 1 ? types : MarkTypes(types.begin(), stands_alone);
  };
  for (const auto& [kind, elements] : content.signs) {
    std::vector<Mark> signs = EachAlone(elements);
    for (LinesForMarks& section : sections) {
      section.Offer(signs, [&, kind = kind](const Mark&) { return may_be(kind); });
    }
    for (const Mark& sign : signs) sections.front().AddLine().AddElements(sign.elements);
  }
  content.signs.clear();
}

// Single elements, each by what it is.
void ClassifyElements(LinesForMarks& lines, ElementList& elements) {
  SortInPaintingOrder(elements);
  std::vector<Mark> marks = EachAlone(elements);
  lines.Offer(marks, [](const Mark& mark) { return MarkTypesOf(*mark.elements.front()); });
  // Emptied first, or the elements that no line took would be in the list twice.
  elements.clear();
  GiveBack(marks, elements);
}

// Each sees what the ones before it have left.
constexpr struct {
  MarkKind kind;
  MarkFinder* find;
} kFinders[] = {{MarkKind::kImage, CollectImageGroups},
                {MarkKind::kUnified, CollectUnifiedGraphics},
                {MarkKind::kUnderline, CollectHairlineLayers},
                {MarkKind::kApart, CollectTallPathDecorations}};

bool StaysWithoutLine(MarkKind kind) {
  return kind == MarkKind::kApart || kind == MarkKind::kUnified || kind == MarkKind::kBoxed ||
         kind == MarkKind::kAnnotationText;
}

void AttachMarks(CJXQDFLR_TextSection& section, LinesForMarks& lines, SectionContent& content,
                 MarkLists& marks, const MarkView& view) {
  // Kept out of content.others until the end of this function, so that no finder or line takes
  // them; the next section then finds them there again.
  const ElementList rulings = TakeRulings(view, content.others);
  for (const auto& [kind, find] : kFinders) {
    SortInPaintingOrder(content.others);
    // Appended, because `marks` is shared by all sections and may hold marks from the caller or
    // from a section before.
    std::ranges::move(find(view, section, content.others), std::back_inserter(marks[kind]));
  }
  ClassifyElements(lines, content.others);
  ClassifyElements(lines, content.links_and_markup);

  // Strokes get their chance as overlines first, from the last line up. Those left are offered as
  // underlines in the loop below.
  lines.Offer(marks[MarkKind::kUnderline], MarkKind::kOverline, LinesForMarks::Order::kUp);
  std::vector<Mark> left;
  for (auto& [kind, list] : marks) {
    lines.Offer(list, kind);
    if (StaysWithoutLine(kind)) continue;
    std::ranges::move(list, std::back_inserter(left));
    list.clear();
  }
  // Looking up a kind with [] creates its list even when nothing was found.
  std::erase_if(marks, [](const auto& entry) { return entry.second.empty(); });
  // Needs the underlines attached, since it finds fraction bars among them. It also merges lines,
  // so the remaining marks are offered afterwards, to the merged ones.
  RunFormulaPass(section, lines.new_lines);
  lines.Offer(left, MarkKind::kNonText);
  GiveBack(left, content.others);
  content.others.insert(content.others.end(), rulings.begin(), rulings.end());
}

}  // namespace

void AttachAnnotationGroups(std::vector<AnnotationText>& texts, MarkLists& marks) {
  constexpr float kInside = 0.9f;
  const auto boxes = marks.find(MarkKind::kBoxed);
  if (boxes == marks.end()) return;
  for (AnnotationText& text : texts) {
    const CJXQDFLR_Rect text_box = BoxOf(text.elements);
    const CJXQDFLR_IntRangeSet painted = CollectElementIndexRanges(text.elements);
    // A box goes to the first text that fits. Each is compared with the text's own elements,
    // without the boxes taken before.
    std::erase_if(boxes->second, [&](const Mark& box) {
      CJXQDFLR_IntRangeSet together = painted;
      together.AddAll(CollectElementIndexRanges(box.elements));
      // Counts ranges, not elements. Text at 4 and a box at 5 make one range, as before; a box at
      // 6 makes a second and is refused.
      if (together.Count() > painted.Count() || !BoxOf(box.elements).NearlyContains(text_box, kInside))
        return false;
      text.elements.insert(text.elements.end(), box.elements.begin(), box.elements.end());
      return true;
    });
  }
  if (boxes->second.empty()) marks.erase(boxes);
}

void RunDecorationPass(std::vector<CJXQDFLR_TextSection>& sections, SectionContent& content, MarkLists& marks,
                       MarkView view) {
  constexpr size_t kMaxNewLines = 100;
  // AttachKindElements needs a first section for the signs that no line takes.
  if (sections.empty()) return;
  std::vector<LinesForMarks> lines;
  for (CJXQDFLR_TextSection& section : sections) lines.emplace_back(section, view.text_cell);
  AttachKindElements(lines, content);

  for (size_t i = 0; i < sections.size(); ++i) {
    CJXQDFLR_TextSection& section = sections[i];
    view.frame = section.frame;
    AttachMarks(section, lines[i], content, marks, view);
    std::vector<CJXQDFLR_TextLine>& new_lines = lines[i].new_lines;
    // Up to 100 new lines are kept. Beyond that all of them are dissolved and their elements go
    // back to the content, where the next section may still use them.
    if (new_lines.size() > kMaxNewLines) {
      for (CJXQDFLR_TextLine& line : new_lines)
        std::ranges::copy(line.TakeElements(), std::back_inserter(content.others));
    } else {
      MergeOverlappingLines(new_lines);
      // Appended behind the existing lines wherever they stand, so the section may be out of order
      // afterwards.
      std::ranges::move(new_lines, std::back_inserter(section.lines));
    }
  }
}

}  // namespace layout
