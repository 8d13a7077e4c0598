/*
 * Reduces a line to the facts by which it can be compared with a line on another page: text,
 * weights, colors, type sizes, indents and the stretches its characters cover. A paragraph's array
 * builds one record for each of its lines, and each record measures fonts and indents as it is
 * constructed. Indents depend on the column, which GetLineColumnRect derives from the section and,
 * for short sections, from the blocks around it. A record can also be made from the summary of a
 * paragraph, without any element to measure.
 */
#include "layout/processors/continuation/para_line.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/input/text_element_walker.h"
#include "layout/processors/continuation/block_checks.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// ---- Text

CJXQ_WideString TextOfRuns(const Element& line) {
  // The fallback of TextOfLine, built from the page content itself. The content is sorted into
  // reading order before the walk, and each gap the walker reports becomes one space: the runs
  // "ab" and "cd" with a word gap between them give "ab cd".
  ElementList content = GetContentElementsDeep(line);
  SortElementsByOrientation(content, ReadingFrame(line.GetOrientation()), kLineStart);
  std::erase_if(content, [](const auto* element) { return IsLinkAnnotElement(*element); });
  CJXQ_WideString text;
  for (const CJXQDFLR_TextWalkItem& item :
       CreateTextElementWalker(content, TextDirection(line)).WalkToEnd()) {
    const CJXQDFLR_ContentElement* element = item.element ? item.element->AsContentElement() : nullptr;
    if (const auto* run = ElementCast<CJXQDFLR_TextElement>(element)) {
      for (int i = item.range.begin; i < item.range.end; ++i) text += run->GetCharText(i);
    } else if (element && element->FindPartList()) {
      text += element->FindPartList()->CollectEntryTexts();
    } else if (item.kind == WalkItemKind::kWordGap || item.kind == WalkItemKind::kElementGap ||
               item.kind == WalkItemKind::kSpace) {
      text += u' ';
    }
  }
  return text;
}

// ---- Fonts

void MeasureFonts(const Element& line, CJXQDFLR_ParaLine& facts) {
  constexpr int kBold = 700;
  ElementList content = GetContentElementsDeep(line);
  // Sorting makes the first and last weight and color those at the two ends of the line, which are
  // the ends that meet across a break.
  SortElementsByOrientation(content, ReadingFrame(line.GetOrientation()), kLineStart);
  const CJXQPDF_PageObject* last_object = nullptr;
  for (const CJXQDFLR_ContentElement* element : content) {
    const CJXQPDF_TextObject* text = GetElementTextObject(*element);
    // Neighbouring elements cut from the same page object share its font, so it is looked up once.
    if (!text || element->GetPageObject() == last_object) continue;
    last_object = element->GetPageObject();
    CJXQDFLR_FontUtils& fonts = element->GetFontUtils();
    int weight = fonts.GetFontWeight(*text);
    // A font may be bold by name or data while its weight says otherwise. Such a weight is raised
    // to 700: 400 becomes 700, and 800 stays.
    if (weight < kBold &&
        (fonts.IsBoldFont(*text, StyleBy::kName) || fonts.IsBoldFont(*text, StyleBy::kFontData)))
      weight = kBold;
    if (facts.first_weight == kNoIndex) facts.first_weight = weight;
    facts.last_weight = weight;
    if (const std::optional<Argb> color = GetTextFillColor(*element->link())) {
      if (!facts.first_color) facts.first_color = *color;
      facts.last_color = *color;
    }
  }

  const ElementList text = CollectChildContentElementsNoForm(line, Formulas::kLeftOut);
  const CJXQDFLR_Rect box = BoxOf(text);
  const std::vector<float> sizes = box.IsInvalid() ? std::vector<float>() : CollectElementFontSizes(text);
  const float height = facts.Frame().Across(box.IsInvalid() ? facts.box : box).Length();
  // The larger of the first two sizes is taken, so that a small mark at the start does not set the
  // size: 6, 10, 9 gives a start of 10 and an end of 9. With one size, both indexes are 0. Without
  // sizes, the height of the text or line stands in.
  facts.font_start =
      sizes.empty() ? height : std::max(sizes[0], sizes[std::min<size_t>(1, sizes.size() - 1)]);
  facts.font_end = sizes.empty() ? height : sizes.back();
}

// ---- Place in the column

// Without figures and annotations that only happen to be in the line.
CJXQDFLR_Rect ContentBoxOf(const Element& line) {
  CJXQDFLR_Rect box = BoxOf(Content(line));
  for (const Element* mark : LeadingChildren(line)) {
    if (IsLineDecoration(*mark)) box.Union(BoxOf(*mark));
  }
  // A link is opened up so that its annotation can be left out; other children count whole.
  for (const Element* child : MainChildren(line)) {
    if (!child->Is(StructureType::kLink)) {
      box.Union(BoxOf(*child));
      continue;
    }
    box.Union(BoxOf(Content(*child)));
    for (const Element* part : Children(*child)) {
      if (!part->Is(StructureType::kAnnotation)) box.Union(BoxOf(*part));
    }
  }
  return box;
}

// The blocks of text in a group show how wide its column is: a centred title alone does not.
void UniteTextBlocks(const Element& group, CJXQDFLR_Rect& column) {
  // Sections widen the column at any depth of nested groups. Tables, figures and column sets add
  // nothing and are not searched.
  for (const Element* child : Children(group)) {
    if (child->Is(StructureType::kSection)) column.Union(BoxOf(*child));
    if (child->Is(StructureType::kGroup)) UniteTextBlocks(*child, column);
  }
}

struct LineSpacing {
  float gap, height;
};

LineSpacing MeanSpacing(const StructureList& lines, const ReadingFrame& frame) {
  constexpr float kLeastGap = 10;  // points
  float gaps = 0, heights = 0;
  for (size_t i = 0; i < lines.size(); ++i) {
    const CJXQDFLR_Rect box = BoxOf(*lines[i]);
    heights += frame.Across(box).Length();
    if (i > 0) gaps += std::max(frame.GapAcross(BoxOf(*lines[i - 1]), box), 0.0f);
  }
  const auto count = static_cast<float>(lines.size());
  return {std::max(gaps / (count - 1), kLeastGap), heights / count};
}

// The pictures beside a section; none if anything else stands there.
std::vector<CJXQDFLR_Rect> LargePicturesBeside(const Element& section, float least_side) {
  std::vector<CJXQDFLR_Rect> pictures;
  const Element* group = section.GetOwner();
  if (!group || !HoldsBlocks(*group)) return {};
  for (const Element* child : Children(*group)) {
    if (child == &section) continue;
    const Element* figure = child;
    if (child->Is(StructureType::kGroup)) {
      const StructureList figures = CollectDescendants(*child, StructureType::kFigure);
      // A group without exactly one figure is passed over, whereas a direct sibling of another
      // type empties the whole result, including pictures already found.
      if (figures.size() != 1) continue;
      figure = figures[0];
    }
    if (!figure->Is(StructureType::kFigure)) return {};
    const ElementList content = GetContentElementsDeep(*figure);
    const CJXQDFLR_Rect box = BoxOf(*figure);
    if (std::ranges::any_of(content, &CJXQDFLR_ContentElement::IsImage) && box.ShortSide() >= least_side)
      pictures.push_back(box);
  }
  return pictures;
}

// Beside a picture the column is narrower: an indent counts from the picture on.
void CorrectIndentsBesidePictures(const Element& section, const CJXQDFLR_Rect& column,
                                  CJXQDFLR_ParaLine& line) {
  const StructureList lines = CollectDescendants(section, StructureType::kLine);
  if (lines.size() < 2) return;
  const ReadingFrame frame = line.Frame();
  const LineSpacing spacing = MeanSpacing(lines, ReadingFrame(section.GetOrientation()));
  for (const CJXQDFLR_Rect& picture : LargePicturesBeside(section, 2 * spacing.gap + 3 * spacing.height)) {
    const CJXQDFLR_FloatRange extent = frame.Along(picture), own = frame.Along(line.box);
    const CJXQDFLR_FloatRange rows = frame.Across(picture).Inflated(spacing.gap, spacing.gap);
    // The picture matters if it shares rows with the line, give or take one line gap, and lies
    // beside it rather than over it; half a point of overlap is allowed.
    if (!rows.Intersects(frame.Across(line.box)) || extent.Intersection(own).Length() > 0.5f) continue;
    float distance = frame.Along(column).Length();
    for (const Element* other : lines) {
      const CJXQDFLR_FloatRange text = frame.Along(BoxOf(*other));
      // Ranges that do not meet intersect in a negative length, so the minus sign turns it into
      // the gap. The smallest gap to any line beside the picture is the normal distance of the
      // text from it.
      if (rows.Intersects(frame.Across(BoxOf(*other))) && !text.Intersects(extent))
        distance = std::min(distance, -text.Intersection(extent).Length());
    }
    const float overlap = extent.Intersection(frame.Along(column)).Length();
    const bool is_before = frame.GapAlong(picture, line.box) >= -0.5f;
    float& indent = is_before ? line.start_indent : line.end_indent;
    const LogicalEdge edge = is_before ? kLineStart : kLineEnd;
    const bool reaches_out = frame.Inset(picture, column, edge) < 0;
    // With a column from 0, a picture from 0 to 100 and text from 110, a line that starts at 130
    // has an indent of 130 - 10 - 100 = 20. If the picture starts at -20, just the 100 inside the
    // column are taken off, because the indent was measured from the column's edge.
    indent = std::max(indent - distance - (reaches_out ? overlap : extent.Length()), 0.0f);
  }
}

void MeasureIndents(const Element& line, CJXQDFLR_ParaLine& facts) {
  constexpr float kMuchWider = 80;  // points
  const CJXQDFLR_Rect column = GetLineColumnRect(line);
  // Without a column, as for a line outside any section, the indents and line ends keep their
  // initial values.
  if (!column.HasArea()) return;
  const ReadingFrame frame = facts.Frame();
  CJXQDFLR_Rect content = ContentBoxOf(line);
  if (content.IsInvalid()) content = facts.box;
  facts.line_start = frame.Edge(content, kLineStart);
  facts.line_end = frame.Edge(content, kLineEnd);
  const auto measure_in = [&](const CJXQDFLR_Rect& area) {
    facts.start_indent = frame.Inset(content, area, kLineStart);
    facts.end_indent = frame.Inset(content, area, kLineEnd);
  };
  measure_in(column);
  if (const Element* section = SectionOf(line)) CorrectIndentsBesidePictures(*section, column, facts);

  const Element* parent = line.GetOwner();
  if (!parent || parent->GetContents().Count() <= 3) return;
  const CJXQDFLR_Rect paragraph = BoxOf(*parent);
  // A paragraph much narrower than its column is set in as a whole, so its own box becomes the
  // measure: 300 in a column of 400 qualifies, as 100 exceeds 80. This comes last because it
  // replaces the indents corrected for pictures.
  if (!paragraph.IsInvalid() && frame.Along(column).Length() - frame.Along(paragraph).Length() > kMuchWider) {
    measure_in(paragraph);
  }
}

}  // namespace

// The type is that of the owner, which tells a line of a list from one of a paragraph. The
// measuring calls stand in the body because they read the box set above.
CJXQDFLR_ParaLine::CJXQDFLR_ParaLine(Element& line)
    : element(&line),
      type(line.GetOwner() ? line.GetOwner()->GetType() : StructureType::kParagraph),
      text(TextOfLine(line)),
      box(BoxOf(line)),
      char_ranges(BuildLineCharRanges(line)) {
  MeasureFonts(line, *this);
  MeasureIndents(line, *this);
}

// A summary describes the end of a paragraph, so its one size, weight, color and indent go into
// the fields for the end of the line. Fields for the start are not filled in.
CJXQDFLR_ParaLine::CJXQDFLR_ParaLine(const JXQDFLR_CrossPageParagraph& summary)
    : key(summary.key),
      type(summary.type),
      text(summary.text),
      box(summary.box),
      font_end(summary.font_size),
      last_weight(summary.weight),
      last_color(summary.color),
      end_indent(summary.indent),
      ragged(summary.ragged) {}

CJXQDFLR_ParaLineArray::CJXQDFLR_ParaLineArray(Element& paragraph) : element(paragraph) {
  // A paragraph outside any section gets no lines, so users of the array must allow for an empty
  // one.
  if (!FindAncestor(paragraph, StructureType::kSection)) return;
  const StructureList found = CollectDescendants(paragraph, StructureType::kLine, Nested::kToo);
  lines.reserve(found.size());
  for (Element* line : found) lines.emplace_back(*line);
}

int GetCrossKey(const Element& element) {
  const std::array<int, 3>* keys = element.FindAttr(attr::kCrossUKey);
  return keys ? (*keys)[0] : -1;
}

void SetCrossKey(Element& element, int key, int value) {
  // GetCrossKey returns -1 for an element without keys, and such a key can be passed on here
  // without creating the attribute.
  if (key < 0) return;
  std::array<int, 3>& keys = element.GetOrCreateAttr(attr::kCrossUKey);
  keys[0] = key;
  keys[1] = value;
}

// Prefers the text held by the spans and actual texts of the line, looking one level into links.
// If that yields nothing, the text is read from the page content by TextOfRuns.
CJXQ_WideString TextOfLine(const Element& line) {
  CJXQ_WideString text;
  if (!line.Is(StructureType::kLine)) return text;
  const auto add = [&text](const Element& part) {
    if (part.GetContentsKind() != ContentsKind::kTextRun) return;
    if (part.Is(StructureType::kActualText) && part.FindPartList()) {
      text += part.FindPartList()->CollectEntryTexts();
    } else if (part.Is(StructureType::kSpan)) {
      ForEachContentElement(part, [&text](const CJXQDFLR_ContentElement& element) {
        if (element.IsText()) text += element.GetText();
      });
    }
  };
  for (const Element* child : MainChildren(line)) {
    if (child->Is(StructureType::kLink) && !child->IsLeaf()) {
      for (const Element* part : Children(*child)) add(*part);
    } else {
      add(*child);
    }
  }
  return text.empty() ? TextOfRuns(line) : text;
}

CJXQDFLR_RangeList BuildLineCharRanges(const Element& line) {
  CJXQDFLR_RangeList ranges;
  if (line.IsLeaf()) return ranges;
  const Axis axis = line.GetOrientation().LineAxis();
  ForEachContentElement(line, [&](const CJXQDFLR_ContentElement& element) {
    if (IsLinkAnnotElement(element)) return;
    const auto* text = ElementCast<CJXQDFLR_TextElement>(&element);
    if (!text) {
      ranges.InsertRange(Along(BoxOf(element), axis));
      return;
    }
    const CJXQDFLR_IntRange characters = text->GetCharIntRange();
    // Characters go in one by one, so that the spaces between them can remain as gaps; other
    // content goes in with its full extent.
    for (int i = characters.begin; i < characters.end; ++i)
      ranges.InsertRange(Along(text->GetCharBBox(i).NullIfZero(), axis));
  });
  return ranges;
}

CJXQDFLR_Rect GetLineColumnRect(const Element& line) {
  const Element* section = FindAncestor(line, StructureType::kSection);
  if (!section) return {};
  CJXQDFLR_Rect column = BoxOf(*section);
  // Four lines are taken to show the column's width by themselves. A shorter section, such as a
  // title 200 wide above text 400 wide, would make the column too narrow, so its surroundings are
  // consulted.
  if (CollectDescendants(*section, StructureType::kLine).size() >= 4) return column;
  const Element* below = section;
  const Element* above = section->GetOwner();
  // Climbs to the outermost group, the one whose owner is no group. If blocks stand side by side
  // or overlap on the way, uniting them would reach beyond the column, so the section's own box is
  // returned.
  for (; above; below = above, above = above->GetOwner()) {
    if (ChildrenHaveNoSpan(*above, SpanAxis::kRows) || HasOverlappingSibling(*above, *below)) return column;
    if (above->GetOwner() && !above->GetOwner()->Is(StructureType::kGroup)) break;
  }
  // The loop runs past the root if the section stands directly under it; the root then serves as
  // the group.
  if (!above && below->Is(StructureType::kRoot)) above = below;
  if (above && HoldsBlocks(*above)) UniteTextBlocks(*above, column);
  return column;
}

// Reads the tree through line.element, so the line must have been built from an element, not from
// a summary.
float RaggednessAbove(const CJXQDFLR_ParaLine& line) {
  constexpr float kLongWord = 6;  // in type sizes
  const Element* section = SectionOf(*line.element);
  const CJXQDFLR_Rect column = GetLineColumnRect(*line.element);
  if (!section || !column.HasArea()) return 0;
  const ReadingFrame frame = line.Frame();
  float ragged = 0;
  for (const Element* paragraph : Children(*section)) {
    const StructureList lines = ChildLines(*paragraph);
    // The last line of each paragraph is left out because it may end anywhere. Insets of 4 and 25
    // before a last line of 180 give 25, and the cap for type of size 10 is 60.
    for (size_t i = 0; i + 1 < lines.size(); ++i)
      ragged = std::max(ragged, frame.Inset(BoxOf(*lines[i]), column, kLineEnd));
  }
  return std::min(ragged, kLongWord * line.font_end);
}

bool HoldsBlocks(const Element& element) {
  return element.Is(StructureType::kGroup) || element.Is(StructureType::kRoot);
}

// A section counts as its own section, unlike with a plain search of the ancestors.
Element* SectionOf(const Element& element) {
  return element.Is(StructureType::kSection) ? const_cast<Element*>(&element)
                                             : FindAncestor(element, StructureType::kSection);
}

// Takes direct children alone; lines deeper down need CollectDescendants.
StructureList ChildLines(const Element& element) {
  StructureList lines;
  std::ranges::copy_if(Children(element), std::back_inserter(lines),
                       [](const Element* child) { return child->Is(StructureType::kLine); });
  return lines;
}

}  // namespace layout
