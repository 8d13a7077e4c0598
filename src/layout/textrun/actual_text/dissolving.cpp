// Readings that the rest of the line speaks against become graphics again.

#include <algorithm>
#include <map>

#include "base/ascii.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/actual_text/actual_text_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Empties and retires the child, and hands its graphics over in the order of their page objects.
// Each group has at least one graphic, so callers may look at graphics[0]. A child without
// graphics gives an empty map.
std::map<int, ElementList> TakeByPageObject(Element& child) {
  std::map<int, ElementList> by_object;
  for (CJXQDFLR_ContentElement* element : TakeContentElements(child))
    by_object[element->GetPageObjectIndex()].push_back(element);
  Retire(child);
  return by_object;
}

// The kind of contents is what sets it apart from NewActualText: the graphics count as plain
// content, not as a text run. The caller has to put the figure into the line.
Element& NewFigure(const LineEdit& line, ElementList graphics, StructureType type) {
  return NewLeaf(line.context(), type, std::move(graphics), ContentsKind::kContent,
                 line.element.GetOrientation());
}

// ---- Latin letters among graphics

// Where the graphics of the line are, each place once, without rules.
std::vector<CJXQDFLR_FloatRange> PlacesOfGraphics(const LineEdit& line) {
  constexpr float kSamePlace = 0.9f;
  std::vector<CJXQDFLR_FloatRange> places;
  for (const Element* child : line.children) {
    ForEachContentElement(*child, [&](CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_Rect box = TurnedBox(line, element);
      // Each graphic is compared with the places found so far, so that number is charged to the
      // budget. When the budget is used up, further graphics are left out instead of being
      // compared.
      if (element.IsText() || box.IsRuleLike() || !line.context().budget.Spend(std::ssize(places))) return;
      const CJXQDFLR_FloatRange range = box.Horizontal();
      // A graphic painted twice, or a detail within a larger one, must not count again, or it
      // would shift the share that CheckLatinActualText works out. A wide range that comes after a
      // narrow one inside it may still be added.
      const bool is_known = std::ranges::any_of(places, [&](const CJXQDFLR_FloatRange& place) {
        return place.Contains(range) || FitsInto(place, range) ||
               FloatRangesOverlapByRatio(place, range, kSamePlace);
      });
      if (!is_known) places.push_back(range);
    });
  }
  return places;
}

// ---- One reading among text

// Images that have been read by themselves, as something else.
bool DiffersFromItsImages(const Element& child) {
  // The comparison is for one character against one image, so longer readings are passed over.
  if (PartsOf(child).size() != 1) return false;
  int read_images = 0;
  return std::ranges::any_of(Content(child), [&](const CJXQDFLR_ContentElement* image) {
    const int count = image->IsImage() ? image->GetPartCount() : 0;
    // Against a text of one character speak an image read as several characters, a second image
    // with a reading of its own, and a single image read as something else. Two images that both
    // say "a" thus contradict the text "a". Images without a reading say nothing.
    return count > 1 || (count == 1 && (++read_images > 1 || !FirstCharsMatchFolded(image->GetPart(0)->text,
                                                                                    PartsOf(child)[0].text)));
  });
}

bool IsRuleOrDot(const CJXQDFLR_Rect& box) { return box.IsDotLike() || box.IsRuleLike(); }

// A piece of a frame: the next one begins where it ends.
bool GoesOnAsRule(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& other) {
  // The coordinates are compared exactly: pieces from 0 to 10 and from 10 to 20 with the same top
  // and bottom go on, while the slightest offset breaks the chain. The caller checks that `box`
  // itself is a rule or a dot.
  return IsRuleOrDot(other) &&
         ((box.Vertical() == other.Vertical() && (box.left == other.right || box.right == other.left)) ||
          (box.Horizontal() == other.Horizontal() && (box.top == other.bottom || box.bottom == other.top)));
}

bool HasCharacterWithin(const LineEdit& line, const CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& box) {
  // The box of a whole text element may just touch the reading, so the characters are tested one
  // by one. The range excludes its end.
  const CJXQDFLR_IntRange characters = text.GetCharIntRange();
  for (int i = characters.begin; i < characters.end; ++i) {
    if (FitsInto(line.frame.Turn(text.GetCharBBox(i)), box)) return true;
  }
  return false;
}

// Whether something of a span or an image takes up the room of a reading.
bool ConflictsWith(const LineEdit& line, const Element& other, const CJXQDFLR_Rect& box) {
  constexpr float kMostOfIt = 0.55f;
  const bool is_span = other.Is(StructureType::kSpan);
  bool conflicts = false;
  ForEachContentElement(other, [&](CJXQDFLR_ContentElement& element) {
    // The walk visits the remaining elements all the same; this spares the work once a conflict is
    // known.
    if (conflicts) return;
    const CJXQDFLR_Rect own = TurnedBox(line, element);
    const CJXQDFLR_TextElement* text = is_span ? AsTextElement(&element) : nullptr;
    // For an image the areas decide: one box contains the other, or the reading lies largely
    // within it. For a span it is enough that one fits into the other along the line, even if they
    // stand at different heights.
    conflicts = box.Contains(own) || own.Contains(box) || FitsInto(box, own, kMostOfIt) ||
                (is_span && (FitsInto(own.Horizontal(), box.Horizontal()) ||
                             FitsInto(box.Horizontal(), own.Horizontal()))) ||
                (text && own.Meets(box) && HasCharacterWithin(line, *text, box));
  });
  return conflicts;
}

struct Surroundings {
  // Collected once, before any reading is removed, so that all readings of the line are judged by
  // the same surroundings.
  StructureList spans_and_images;
  // Stays 0 if no span has an area; IsImplausible then skips its comparison of heights.
  float tallest_span = 0;
};

Surroundings SurroundingsOf(const LineEdit& line) {
  Surroundings around;
  for (Element* child : line.children) {
    if (!child->Is(StructureType::kSpan) && !child->Is(StructureType::kFigure)) continue;
    around.spans_and_images.push_back(child);
    if (const CJXQDFLR_Rect box = TurnedBox(line, *child); child->Is(StructureType::kSpan) && box.HasArea())
      around.tallest_span = std::max(around.tallest_span, box.Height());
  }
  return around;
}

// Needs a child that has parts, since the union of their boxes is used without a test.
// RejectActualTextAmongSpans makes sure of that before it calls.
bool IsImplausible(const LineEdit& line, const Element& child, const Surroundings& around) {
  constexpr float kTooTall = 2;
  const std::span parts = PartsOf(child);
  if (DiffersFromItsImages(child)) return true;
  const CJXQDFLR_Rect box = line.frame.Turn(child.FindPartList()->GetUnionRect());
  // With the tallest span 10 high, a single image read as text is refused when its parts reach
  // more than 20.
  if (Content(child).size() == 1 && Content(child)[0]->IsImage() && around.tallest_span > 0 &&
      box.Height() > kTooTall * around.tallest_span) {
    return true;
  }
  // A dash or a dot that is continued exactly by another child is a piece of a ruled line. The
  // child must not be compared with itself.
  if (parts.size() == 1 && IsRuleOrDot(box) && std::ranges::any_of(line.children, [&](const Element* other) {
        return other != &child && GoesOnAsRule(box, TurnedBox(line, *other));
      })) {
    return true;
  }
  return std::ranges::any_of(around.spans_and_images,
                             [&](const Element* other) { return ConflictsWith(line, *other, box); });
}

// ---- Tables

bool IsSingleCell(const CellSpan& span) { return span.rows.Length() == 1 && span.columns.Length() == 1; }

// The cell must have the figure as its one direct child; a figure beside text or deeper down does
// not count.
bool HoldsOneImage(const Element& cell) {
  return Children(cell).size() == 1 && Children(cell)[0]->Is(StructureType::kFigure);
}

// Whether the cell above or below that of the line shows a picture, so that this is one too.
bool StandsBesideFigureCell(const Element& line) {
  // Climbs to the nearest table and remembers the last cell passed on the way, so a table nested
  // in a cell is judged by its own grid.
  const Element* cell = nullptr;
  const Element* table = line.GetOwner();
  for (; table && !table->Is(StructureType::kTable); table = table->GetOwner()) {
    if (table->Is(StructureType::kTableCell)) cell = table;
  }
  const CellSpan* const place = table && cell ? cell->FindAttr(attr::kRowColSpan) : nullptr;
  if (!place || place->rows.IsNull() || place->columns.IsNull()) return false;
  for (const Element* row : Children(*table)) {
    if (!row->Is(StructureType::kTableRow)) continue;
    for (const Element* other : Children(*row)) {
      const CellSpan* const span = other->FindAttr(attr::kRowColSpan);
      // For a cell that begins in row 3, column 2, this looks for cells that begin in row 2 or 4
      // of column 2. Cells that span several rows or columns are no match.
      if (span && std::abs(span->rows.begin - place->rows.begin) == 1 &&
          span->columns.begin == place->columns.begin && IsSingleCell(*span) && HoldsOneImage(*other)) {
        return true;
      }
    }
  }
  return false;
}

}  // namespace

// The characters read are lost, and the child is retired. The caller still has to put the figures
// in its place.
StructureList DissolveActualTextElement(const LineEdit& line, Element& child) {
  StructureList figures;
  for (auto& [index, graphics] : TakeByPageObject(child)) {
    // The first graphic decides for its whole group. A text made of an image and of two paths from
    // another page object becomes a figure and a decoration.
    const StructureType type = graphics[0]->IsImage() ? StructureType::kFigure : StructureType::kDecoration;
    figures.push_back(&NewFigure(line, std::move(graphics), type));
  }
  return figures;
}

// Acts on all texts of the line, not on a chosen one. Callers that mean a single text must check
// that it is the only one.
void DissolveActualTextChildren(LineEdit& line) {
  for (Element* child : line.Gather(IsActualText))
    line.Replace(*child, DissolveActualTextElement(line, *child));
  line.Sort();
}

// Labels of a diagram look like words, but most of a diagram is no text.
void CheckLatinActualText(LineEdit& line) {
  constexpr float kMostlyLatin = 0.8f, kShareOfGraphics = 0.5f;
  constexpr size_t kLongLine = 10;
  CJXQDFLR_RangeList read;
  CJXQ_WideString text, words;
  for (const Element* child : line.children) {
    if (IsActualText(*child)) text += TextOfParts(*child);
    ForEachContentElement(*child, [&](CJXQDFLR_ContentElement& element) {
      if (element.IsText()) words += element.GetText();
      // The graphics under the readings are merged into ranges along the line, against which the
      // places of all graphics are then measured.
      if (IsActualText(*child))
        read.InsertRange(TurnedBox(line, element, Measure::kFontClipped).Horizontal());
    });
  }
  // A line of nothing but readings has no other graphics to speak against them. Otherwise at least
  // 80 percent of the characters must be ASCII letters, which is 8 of 10, for the check to go on.
  if (std::ranges::all_of(line.children, [](const Element* child) { return IsActualText(*child); }) ||
      read.IsEmpty() || std::ranges::count_if(text, base::IsAsciiLetter) < kMostlyLatin * text.size()) {
    return;
  }
  const std::vector<CJXQDFLR_FloatRange> graphics = PlacesOfGraphics(line);
  // The places include the graphics that were read. With 8 places and 4 of them within the
  // readings, the share is one half and the readings are given up; with 5 they stay.
  const auto matches = std::ranges::count_if(graphics, [&](const CJXQDFLR_FloatRange& graphic) {
    return std::ranges::any_of(read,
                               [&](const CJXQDFLR_FloatRange& range) { return FitsInto(graphic, range); });
  });
  // One letter read in a line with more than 10 characters of real text is more likely an icon
  // beside the words.
  const bool is_stray_letter = text.size() == 1 && words.size() > kLongLine;
  if (!graphics.empty() && (matches <= kShareOfGraphics * graphics.size() || is_stray_letter))
    DissolveActualTextChildren(line);
}

// A ring at the start of a line is a bullet.
void DissolveLeadingFullStop(LineEdit& line) {
  constexpr std::u16string_view kFullStops = u"\u3002\uFE52\uFF0E";
  // The first child counts as the start of the line, so the children must already be sorted. A
  // second reading rules this out, because all of them would be dissolved together with the
  // bullet.
  if (!line.element.Is(StructureType::kLine) || line.children.size() < 2 ||
      !IsActualText(*line.children[0]) || line.Gather(IsActualText).size() > 1) {
    return;
  }
  const CJXQ_WideString text = TextOfParts(*line.children[0]);
  if (text.size() == 1 && kFullStops.find(text[0]) != std::u16string_view::npos)
    DissolveActualTextChildren(line);
}

void RejectActualTextAmongSpans(LineEdit& line) {
  line.Sort();
  const Surroundings around = SurroundingsOf(line);
  // All verdicts are reached before anything is removed, so the fate of one reading does not sway
  // that of the next. The test for parts has to stand before IsImplausible.
  const StructureList rejected = line.Gather([&](const Element& child) {
    return IsActualText(child) && !PartsOf(child).empty() && IsImplausible(line, child, around);
  });
  if (rejected.empty()) return;
  // The rejected readings must leave the line before `kept` is built, or their own ranges would
  // count as occupied.
  std::erase_if(line.children, [&](const Element* child) { return std::ranges::count(rejected, child) > 0; });
  CJXQDFLR_RangeList kept;
  for (const Element* child : line.children) kept.InsertRange(TurnedBox(line, *child).Horizontal());
  for (Element* child : rejected) {
    for (auto& [index, graphics] : TakeByPageObject(*child)) {
      // An image stays whole as a figure. Other graphics are split with regard to what remains in
      // the line, and the pieces are added to its children, which is why the sorting comes last.
      if (graphics[0]->IsImage()) {
        line.children.push_back(&NewFigure(line, std::move(graphics), StructureType::kFigure));
      } else {
        SplitSharedObjectGroup(line, graphics, kept, line.children);
      }
    }
  }
  line.Sort();
}

// Check marks and icons of a table: what is a picture in the next row is one here.
void DissolveActualTextBesideFigureCells(LineEdit& line) {
  if (line.children.size() != 1 || !IsActualText(*line.children[0])) return;
  const ElementSpan content = Content(*line.children[0]);
  // Settled before the text is dissolved, since its content is taken away then.
  const bool may_be_icon = content.size() == 1 && (content[0]->IsImage() || content[0]->IsPath());
  if (!may_be_icon || !StandsBesideFigureCell(line.element)) return;
  DissolveActualTextChildren(line);
  // A path would otherwise come back as a decoration, unlike the image in the neighbouring cell.
  for (Element* child : line.children) child->SetType(StructureType::kFigure);
}

// Of the drawings in a page's header, few are text if most are not.
void DissolveMinorityActualText(LineEdit& line) {
  constexpr float kFew = 0.75f;
  const bool is_in_header = FindAncestorIf(line.element, [](const Element& above) {
    return above.Is(StructureType::kDecoration) && above.GetAttr(attr::kDecoration) == Decoration::kHeader;
  });
  if (!is_in_header) return;
  // Children are counted, not single drawings. With 4 graphics up to 3 readings are given up; with
  // 3 graphics, 3 readings stay, because the limit is 2.25. A single graphic is too little
  // evidence.
  const size_t read = line.Gather(IsActualText).size();
  const size_t graphics =
      line.Gather([](const Element& child) {
            return child.Is(StructureType::kDecoration) || child.Is(StructureType::kFigure);
          })
          .size();
  if (read > 0 && graphics >= 2 && read <= kFew * graphics) DissolveActualTextChildren(line);
}

}  // namespace layout
