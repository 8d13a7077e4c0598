// Finds check boxes: characters that look like one, drawn squares, and frames.

#include "layout/elements/ink/color_distance.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/forms/form_field.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr char16_t kSquare = u'□';

void MarkCheckBox(Element& element) {
  element.SetAttr(attr::kFormType, FormType::kCheckBox);
  SetFieldBox(element, BoxOf(element));
}

// A square is noted by its element and its index there, the form that CutOutCharacters() takes.
// One span may hold several.
std::vector<FieldCharacter> FindSquares(const Element& span) {
  std::vector<FieldCharacter> squares;
  for (CJXQDFLR_ContentElement* element : Content(span)) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      if (text->GetCharCodePoint(i) == kSquare) squares.push_back({element, i});
    }
  }
  return squares;
}

// ---- Squares that are drawn: as one path, as four strokes, or as a white square on a dark one

CJXQDFLR_Rect InsideOf(const CJXQDFLR_Rect& square) {
  // Leaves the middle half in each direction: of a square of 12 by 12, the inner 6 by 6. The tests
  // below keep this part clear of strokes.
  constexpr float kEdge = 0.25f;  // of the side
  return square.Inflated(-kEdge * square.Width(), -kEdge * square.Height());
}

bool IsEdgeOf(const CJXQDFLR_Rect& square, const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_Rect box = BoxOf(element);
  return box.IsRuleLike() && !box.Intersects(InsideOf(square));
}

// A path without a fill colour is compared as 0.
bool IsWhite(const CJXQDFLR_PathElement& path) {
  return !ColorsDiffer(GetPathFillColor(*path.link()).value_or(0), kWhite);
}

// An outer and an inner square, with the paint between them.
bool IsFilledFrame(const CJXQDFLR_PathElement& path) {
  constexpr int kSides = 8;
  constexpr float kLeastLength = 0.5f;  // of the square
  if (path.IsStrokedPath() || !path.IsFilledPath() || IsWhite(path) || path.GetPartCounts().curved > 0)
    return false;
  const CJXQDFLR_Rect square = BoxOf(path);
  const CJXQDFLR_IntRange sides = path.GetSegmentRange();
  for (int i = sides.begin; i < sides.end; ++i) {
    const CJXQDFLR_Rect side = path.GetSegmentRect(i);
    if (side.LongSide() < kLeastLength * square.ShortSide() || side.Intersects(InsideOf(square)))
      return false;
  }
  return sides.Length() == kSides;
}

bool IsOutline(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  if (!path) return false;
  // Without a stroke, the outline can only come from the fill.
  if (!path->IsStrokedPath()) return IsFilledFrame(*path);
  // A stroked rectangle may have a white fill, but a coloured one makes it a filled patch and not
  // an empty box.
  return path->GetPathObject().path.AsRect() && (!path->IsFilledPath() || IsWhite(*path));
}

// The order matters: the dark rectangle is painted first and the white one over it, so that only a
// rim of the dark one shows. The white one has to cover at least the inner part.
bool IsWhiteOnDark(const CJXQDFLR_ContentElement& lower, const CJXQDFLR_ContentElement& upper) {
  const CJXQDFLR_PathElement *ground = AsPathElement(&lower), *inside = AsPathElement(&upper);
  return ground && inside && ground->IsFilledPath() && inside->IsFilledPath() && !IsWhite(*ground) &&
         IsWhite(*inside) && ground->GetPathObject().path.AsRect() && inside->GetPathObject().path.AsRect() &&
         BoxOf(upper).Contains(InsideOf(BoxOf(lower)));
}

// At a font size of 10, the short side must be at least 5.5 and the long one at most 20, and they
// may differ by a fifth of the long one: 10 by 8 passes, 10 by 7 does not. A font size of 0, from
// a line without text, rules out squares of any real size.
bool IsEmptySquare(const Element& element, float font_size) {
  constexpr float kSmallest = 0.55f, kLargest = 2;  // times the font size
  constexpr float kUneven = 0.2f;
  const CJXQDFLR_Rect box = BoxOf(element);
  if (!element.IsLeaf() || Content(element).empty() || !(box.ShortSide() >= kSmallest * font_size) ||
      !(box.LongSide() <= kLargest * font_size) ||
      box.LongSide() - box.ShortSide() > kUneven * box.LongSide()) {
    return false;
  }
  const ElementSpan content = Content(element);
  // A text or picture inside means that the element is not an empty box.
  if (!std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsPath)) return false;
  if (content.size() == 1) return IsOutline(*content[0]);
  if (content.size() == 2) return IsWhiteOnDark(*content[0], *content[1]);
  // Four strokes or more, as a side may be drawn in pieces. Three paths fit none of the forms.
  return content.size() >= 4 &&
         std::ranges::all_of(content, [&](const auto* path) { return IsEdgeOf(box, *path); });
}

// The largest size in the line, so that small print beside the main text does not lower the limits
// for a box. It is 0 if there is no text.
float FontSizeOf(const Element& line) {
  float size = 0;
  ForEachContentElement(line, [&](const CJXQDFLR_ContentElement& element) {
    if (element.IsText()) size = std::max(size, GetElementFontSize(element).value_or(0));
  });
  return size;
}

void MarkSquaresIn(const Element& line) {
  const auto is_candidate = [](const Element* child) {
    return (child->Is(StructureType::kDecoration) || child->Is(StructureType::kFigure)) &&
           !child->HasAttr(attr::kDecoration) && !child->HasAttr(attr::kFormType);
  };
  // Spares the walk over the line's content for the font size when there is nothing to measure.
  if (std::ranges::none_of(Children(line), is_candidate)) return;
  const float size = FontSizeOf(line);
  for (Element* child : Children(line)) {
    if (is_candidate(child) && IsEmptySquare(*child, size)) MarkCheckBox(*child);
  }
}

// The middle fifth of its height.
CJXQDFLR_FloatRange MiddleOf(const CJXQDFLR_Rect& box) { return box.Vertical().Subrange(0.6f); }

// Just before the line and level with it.
bool IsTickedFor(const CJXQDFLR_Rect& frame, const Element& line) {
  constexpr float kFarthest = 5;  // widths of the frame
  const CJXQDFLR_Rect text = BoxOf(line);
  // A frame 10 wide that ends at 30 belongs to a line that begins between 30 and 80.
  const float blank = text.left - frame.right;
  return TextDirection(line) == PageDirection::kRight && blank >= 0 && blank <= kFarthest * frame.Width() &&
         text.Vertical().ContainsValue(frame.Vertical().Center()) &&
         frame.Vertical().Contains(MiddleOf(text));
}

// Works together with MarkCheckBoxFrames(): a child that is no frame is searched with lines of its
// own, while a frame is compared with the lines below `parent` and not entered.
void MarkCheckBoxFramesIn(Element& parent, std::span<Element* const> lines) {
  for (Element* child : Children(parent)) {
    if (!child->Is(StructureType::kFrame)) {
      MarkCheckBoxFrames(*child);
    } else if (!child->HasAttr(attr::kFormType) && std::ranges::any_of(lines, [&](const Element* line) {
                 return IsTickedFor(BoxOf(*child), *line);
               })) {
      child->SetAttr(attr::kFormType, FormType::kCheckBox);
    }
  }
}

}  // namespace

void MarkCheckBoxGlyphs(Element& lines) {
  for (const Element* line : CollectLineElements(lines)) {
    MarkSquaresIn(*line);
    const StructureSpan current = MainChildren(*line);
    // Runs over a copy, since cutting squares out of a span may change the line's children.
    for (Element* part : StructureList(current.begin(), current.end())) {
      if (part->HasAttr(attr::kFormType) || !part->IsLeaf()) continue;
      if (part->Is(StructureType::kSpan)) {
        const std::vector<FieldCharacter> squares = FindSquares(*part);
        if (squares.empty()) continue;
        for (Element* box : CutOutCharacters(*part, squares)) {
          if (box) MarkCheckBox(*box);
        }
      } else if (part->Is(StructureType::kActualText) && part->FindPartList() &&
                 part->FindPartList()->CollectEntryTexts() == std::u16string_view(&kSquare, 1)) {
        MarkCheckBox(*part);
      }
    }
  }
}

// A figure counts only with a line to its right, and its size is judged by the font of that same
// line.
void MarkCheckBoxFigures(const Element& root, const StructureList& lines) {
  const StructureList figures = CollectDescendants(root, StructureType::kFigure);
  for (Element* figure : figures) {
    if (figure->HasAttr(attr::kFormType) || figure->HasAttr(attr::kDecoration)) continue;
    const CJXQDFLR_Rect box = BoxOf(*figure);
    const bool has_answer = std::ranges::any_of(lines, [&](const Element* line) {
      return IsTickedFor(box, *line) && IsEmptySquare(*figure, FontSizeOf(*line));
    });
    if (has_answer) MarkCheckBox(*figure);
  }
}

// Without text in the cell there is no line to measure by, so a figure alone in it is judged by
// the largest font size in the table. This finds columns that hold nothing but boxes.
void MarkCheckBoxesInCells(const Element& table) {
  const float size = FontSizeOf(table);
  ForEachTableCell(table, [&](Element& cell) {
    const StructureList lines = CollectLineElements(cell);
    if (!lines.empty()) {
      MarkCheckBoxFigures(cell, lines);
      return;
    }
    const StructureSpan content = Children(cell);
    if (content.size() == 1 && content[0]->Is(StructureType::kFigure) &&
        !content[0]->HasAttr(attr::kFormType) && IsEmptySquare(*content[0], size)) {
      MarkCheckBox(*content[0]);
    }
  });
}

// Lines are collected only if there is a frame among the children to compare them with; otherwise
// the empty list is not looked at.
void MarkCheckBoxFrames(Element& element) {
  const bool has_frames = std::ranges::any_of(
      Children(element), [](const Element* child) { return child->Is(StructureType::kFrame); });
  MarkCheckBoxFramesIn(element, has_frames ? CollectLineElements(element) : StructureList());
}

}  // namespace layout
