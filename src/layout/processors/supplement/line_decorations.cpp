// Underlines that were typed, as rows of dots, dashes or tildes in the place of a rule:
//
//   Name: ............   Born: ____ in ______ ~~~~~~~
//
// Neighbours without words above their gap are one underline, and a short row belongs to the text.

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/code_text.h"
#include "layout/processors/supplement/line_ink.h"
#include "layout/processors/supplement/supplement.h"
#include "layout/textrun/bidi/bidi_organizer.h"
#include "layout/textrun/decorations/rule_position.h"
#include "layout/textrun/line_edit.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using UnderlineKind = UnderlineValues::Kind;

// ---- What a row is made of

enum class LeaderClass : uint8_t { kDots, kDashes, kTildes, kOther };

LeaderClass LeaderClassOf(char32_t c) {
  if (IsDotLeaderChar(c)) return LeaderClass::kDots;
  if (IsDashLeaderChar(c)) return LeaderClass::kDashes;
  return IsTildeChar(c) ? LeaderClass::kTildes : LeaderClass::kOther;
}

// The value of a class is its index in `counts`. Elements without text add nothing, and places
// without a character code are skipped, so they cannot spoil a row.
struct LeaderCounts {
  void Add(const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_TextElement* text = AsTextElement(&element);
    if (!text) return;
    const auto [begin, end] = text->GetCharIntRange();
    for (int i = begin; i < end; ++i) {
      if (text->GetCharCode(i) != kNoCharCode)
        ++counts[static_cast<size_t>(LeaderClassOf(text->GetCharCodePoint(i)))];
    }
  }
  int operator[](LeaderClass which) const { return counts[static_cast<size_t>(which)]; }
  // Nothing for a mixture, and without characters.
  std::optional<LeaderClass> Single() const {
    std::optional<LeaderClass> found;
    // Dots and dashes together stop at the second class found. Dots with one letter among them get
    // through the loop and fail at kOther.
    for (const LeaderClass which : {LeaderClass::kDots, LeaderClass::kDashes, LeaderClass::kTildes}) {
      if ((*this)[which] == 0) continue;
      if (found) return std::nullopt;
      found = which;
    }
    return (*this)[LeaderClass::kOther] == 0 ? found : std::nullopt;
  }

  std::array<int, 4> counts{};
};

LeaderCounts CountLeaderChars(ElementSpan elements) {
  LeaderCounts counts;
  for (const CJXQDFLR_ContentElement* element : elements) counts.Add(*element);
  return counts;
}

// True as well for an element without text, since nothing is counted there, so callers ask IsText
// first.
bool HasOnlyLeaders(const CJXQDFLR_ContentElement& element) {
  LeaderCounts counts;
  counts.Add(element);
  return counts[LeaderClass::kOther] == 0;
}

bool IsUnderline(const Element& mark) {
  return mark.Is(StructureType::kDecoration) && HasCode(mark, attr::kDecoration, Decoration::kUnderline);
}

// Whether both are coloured, and not alike.
bool HaveOtherColors(const Element& a, const Element& b) {
  // A missing colour is no difference: such a row may merge with one of any colour.
  const Argb *first = a.FindAttr(attr::kColor), *second = b.FindAttr(attr::kColor);
  return first && second && ColorsDiffer(*first, *second);
}

// ---- Rows cut out of their spans

// In the picture of a thin row, nearly all is soft edge.
std::optional<Argb> CommonFillOfTexts(ElementSpan texts) {
  std::optional<Argb> common;
  for (const CJXQDFLR_ContentElement* text : texts) {
    const std::optional<Argb> fill = text->IsText() ? GetTextFillColor(*text->link()) : std::nullopt;
    if (!fill || (common && ColorsDiffer(*common, *fill))) return std::nullopt;
    common = fill;
  }
  return common;
}

// Tries the fill colours, then the colour of all elements together, then that of each one. If all
// fail the attribute stays unset, and HaveOtherColors then sees no conflict.
void SetDecorationColor(Element& underline) {
  const ElementList content(Content(underline).begin(), Content(underline).end());
  if (const std::optional<Argb> fill = CommonFillOfTexts(content)) {
    underline.SetAttr(attr::kColor, *fill);
    return;
  }
  if (const std::optional<Argb> color = GetElementsColor(content, /*test_edges=*/false)) {
    underline.SetAttr(attr::kColor, *color);
    return;
  }
  std::vector<Argb> colors;
  for (const CJXQDFLR_ContentElement* element : content) {
    const std::optional<Argb> color = GetElementColor(*element);
    if (!color) return;
    colors.push_back(*color);
  }
  const auto [least, greatest] = std::ranges::minmax(colors);
  if (!ColorsDiffer(least, greatest)) underline.SetAttr(attr::kColor, least);
}

// Nothing for a row that is text all the same, such as a full stop or an ellipsis.
std::optional<LeaderClass> ClassOfRow(ElementSpan row) {
  // Three dots stay text and four are a row; six tildes stay text and seven are a row. Dashes have
  // no least number here: even one counts, and GiveShortRowsBack sorts out the short ones later.
  constexpr int kFewTildes = 7, kFewDots = 3;
  const LeaderCounts counts = CountLeaderChars(row);
  const std::optional<LeaderClass> single = counts.Single();
  if (single == LeaderClass::kDots && counts[LeaderClass::kDots] <= kFewDots) return std::nullopt;
  return single == LeaderClass::kTildes && counts[LeaderClass::kTildes] < kFewTildes ? std::nullopt : single;
}

// A span in no particular order may hold words above their underline; then all text in its lowest third must
// be leaders.
bool MayHoldUnderline(const Element& span, const LineEdit& line) {
  constexpr float kLowestThird = 0.33f;
  if (!span.Is(StructureType::kSpan)) return false;
  if (span.GetContentsKind() == ContentsKind::kTextRun) return true;
  if (span.GetContentsKind() != ContentsKind::kContent) return false;
  // A span 12 high that starts at 100 gets the band 100 to 103.96. An element counts as lying in
  // it just when its whole height fits, so words that reach further up do not speak against the
  // span.
  CJXQDFLR_FloatRange band = line.frame.Across(BoxOf(span, line.frame, Measure::kFontClipped));
  band.hi = band.lo + kLowestThird * band.Length();
  return std::ranges::none_of(Content(span), [&](const CJXQDFLR_ContentElement* element) {
    return element->IsText() &&
           band.Contains(line.frame.Across(BoxOf(*element, line.frame, Measure::kFontClipped))) &&
           !HasOnlyLeaders(*element);
  });
}

// Takes the rows out of the line as underlines.
void SplitUnderlineLeaders(Element& span, LineEdit& line, std::optional<CJXQDFLR_Rect>& ink,
                           StructureList& underlines) {
  constexpr float kMostHeight = 2;
  // A copy, because CutAt changes the span while the element pointers in `rows` are still needed.
  const ElementList content(Content(span).begin(), Content(span).end());
  const auto is_leader = [&](CJXQDFLR_ContentElement* element) {
    if (!element->IsText() || !HasOnlyLeaders(*element)) return false;
    const CJXQDFLR_Rect box = BoxOf(*element, Measure::kFontClipped);
    if (!(Across(box, line.element.GetOrientation().LineAxis()).Length() <= kMostHeight)) return false;
    // Measured on first need and kept by the caller for the other spans, so that the rows of one
    // line are judged against the same box.
    if (!ink) ink = InkBoxOf(line.element);
    if (ClassifyRulePosition(box, *ink, line.element.GetOrientation()) == Decoration::kUnderline) return true;
    // Dots stand on the line, so above the descenders of its words.
    constexpr float kLowerPart = 0.4f;
    // With words from 100 to 110, the centre of a dotted row must lie below 104.
    const CJXQDFLR_FloatRange words = line.frame.Across(*ink);
    return CountLeaderChars({&element, 1}).Single() == LeaderClass::kDots &&
           line.frame.Across(box).Center() < words.lo + kLowerPart * words.Length();
  };

  // Start and end of each row, as places in `content`. For word, row, row, word the cuts are 1 and
  // 3, and `rows` remembers the second element.
  std::vector<int> cuts;
  std::vector<std::pair<CJXQDFLR_ContentElement*, LeaderClass>> rows;  // by their first elements
  for (size_t begin = 0; begin < content.size();) {
    size_t end = begin;
    while (end < content.size() && is_leader(content[end])) ++end;
    if (end > begin) {
      if (const auto which = ClassOfRow(std::span(content).subspan(begin, end - begin))) {
        cuts.push_back(static_cast<int>(begin));
        cuts.push_back(static_cast<int>(end));
        rows.emplace_back(content[begin], *which);
      }
    }
    begin = end + 1;
  }
  if (rows.empty()) return;

  for (Element* piece : line.CutAt(span, cuts)) {
    const auto row = std::ranges::find(rows, Content(*piece)[0], [](const auto& row) { return row.first; });
    if (row == rows.end()) continue;
    std::erase(line.children, piece);
    piece->SetType(StructureType::kDecoration);
    piece->SetAttr(attr::kDecoration, Decoration::kUnderline);
    SetDecorationColor(*piece);
    // Dashes are left without values, which MergeRows takes as no obstacle to joining; dots and
    // tildes record their kind and extent.
    if (row->second != LeaderClass::kDashes) {
      piece->SetAttr(
          attr::kUnderlineValues,
          {.extents = {line.Along(*piece)},
           .kind = row->second == LeaderClass::kDots ? UnderlineKind::kDots : UnderlineKind::kTildes});
    }
    underlines.push_back(piece);
  }
}

// Undoes the marking, though a colour stays. The span goes to the end of the children, so the line
// has to be sorted afterwards.
void MakeSpan(Element& underline, LineEdit& line) {
  underline.RemoveAttr(attr::kDecoration);
  underline.RemoveAttr(attr::kUnderlineValues);
  underline.SetType(StructureType::kSpan);
  line.children.push_back(&underline);
}

// Most of a row is drawn on, and it is none under a link.
bool IsSoundRow(const Element& underline, const LineEdit& line) {
  constexpr float kLeastDrawn = 0.4f, kLeastDotted = 0.15f;  // some fonts have small dots in wide cells
  const bool is_dotted = CountLeaderChars(Content(underline)).Single() == LeaderClass::kDots;
  // A dotted row 100 long needs 15 covered by its characters, another row 40; places without a
  // character code do not help.
  CJXQDFLR_RangeList characters;
  for (const CJXQDFLR_ContentElement* element : Content(underline)) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) return false;
    const auto [begin, end] = text->GetCharIntRange();
    for (int i = begin; i < end; ++i) {
      if (text->GetCharCode(i) != kNoCharCode)
        characters.InsertRange(line.frame.Along(text->GetCharFontClippedBBox(i)));
    }
  }
  if (characters.TotalLength() < (is_dotted ? kLeastDotted : kLeastDrawn) * characters.Extent().Length())
    return false;
  const CJXQDFLR_Rect box = BoxOf(underline);
  return std::ranges::none_of(line.decorations, [&](const Element* mark) {
    return mark->Is(StructureType::kAnnotation) && mark->IsLeaf() && !Content(*mark).empty() &&
           std::ranges::all_of(Content(*mark),
                               [](const auto* element) { return IsLinkAnnotationItself(*element); }) &&
           BoxOf(*mark).Meets(box);
  });
}

// ---- Underlines that are one

// `other` is gone.
void MergeInto(Element& underline, Element& other, const LineEdit& line) {
  ElementList content = DetachContentElementsDeep(underline);
  const ElementList more = DetachContentElementsDeep(other);
  content.insert(content.end(), more.begin(), more.end());
  SortElementsByOrientation(content, line.frame, kLineStart);
  const ContentsKind kind = underline.IsLeaf() ? underline.GetContentsKind() : ContentsKind::kContent;
  underline.GetContents().SetChildren(std::move(content), kind, underline.GetOrientation());
  underline.SetRect({});
  // The callers must drop their pointers: MergeRows leaves it out of `joined`, MergeUnderlines
  // erases it from both lists.
  Retire(other);
}

CJXQDFLR_RangeList CollectTextExtents(const LineEdit& line) {
  CJXQDFLR_RangeList covered;
  for (const Element* child : line.children) {
    // A child that is no span covers its whole extent, so a picture over a gap can stop a merge as
    // a word does. Spans go in character by character, which leaves the space between their boxes
    // open.
    if (!child->Is(StructureType::kSpan)) {
      covered.InsertRange(line.Along(*child));
      continue;
    }
    ForEachContentElement(*child, [&](const CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_TextElement* text = AsTextElement(&element);
      if (!text) {
        covered.InsertRange(line.Along(element));
        return;
      }
      const auto [begin, end] = text->GetCharIntRange();
      for (int i = begin; i < end; ++i)
        covered.InsertRange(line.frame.Along(text->GetCharFontClippedBBox(i)));
    });
  }
  return covered;
}

// Whether more than half of a word stands over the gap.
bool HasWordOver(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_RangeList& text) {
  const std::span<const CJXQDFLR_FloatRange> words = text.Stored();
  // Relies on the ranges being sorted and apart. It starts at the first one that reaches the gap
  // and stops at the first that begins behind it. With a gap from 100 to 130, a range 90 to 120
  // shares 20 of its 30 and counts; 80 to 110 shares 10 and does not.
  auto word = std::ranges::lower_bound(words, gap.lo, {}, &CJXQDFLR_FloatRange::hi);
  for (; word != words.end() && word->lo <= gap.hi; ++word) {
    const CJXQDFLR_FloatRange common = word->Intersection(gap);
    if (common.IsValid() && common.Length() > 0.5f * word->Length()) return true;
  }
  return false;
}

// Joins neighbours of one kind along the line.
void MergeRows(StructureList& rows, bool are_tildes, const CJXQDFLR_RangeList& text, float widest_gap,
               const LineEdit& line) {
  // Each row is tried just against the last one joined, so they must come in order.
  SortElementsByOrientation(rows, line.frame, kLineStart);
  const auto may_join = [&](const Element& a, const Element& b) {
    const CJXQDFLR_RangeList extents{line.Along(a), line.Along(b)};
    if (extents.GapCount() > 0) {
      const CJXQDFLR_FloatRange gap = extents.GapAt(0);
      if (gap.Length() > widest_gap || HasWordOver(gap, text)) return false;
    }
    const UnderlineValues *first = a.FindAttr(attr::kUnderlineValues),
                          *second = b.FindAttr(attr::kUnderlineValues);
    return !HaveOtherColors(a, b) && (are_tildes || !first || !second || first->kind == second->kind);
  };
  StructureList joined;
  for (Element* row : rows) {
    if (joined.empty() || !may_join(*joined.back(), *row)) {
      joined.push_back(row);
      continue;
    }
    // This underline grows with every row it takes in, so the next gap is measured from its new
    // end.
    Element& into = *joined.back();
    UnderlineValues* values = into.FindAttr(attr::kUnderlineValues);
    // Taken over before MergeInto, which retires `row`.
    if (const UnderlineValues* more = row->FindAttr(attr::kUnderlineValues); values && more)
      values->extents.AddAll(more->extents);
    MergeInto(into, *row, line);
    // Merged tildes become one stretch with the gaps filled: 100 to 140 and 146 to 180 give 100 to
    // 180. Dots keep the extents added above.
    if (are_tildes && values && values->kind == UnderlineKind::kTildes) values->extents = {line.Along(into)};
  }
  rows = std::move(joined);
}

// The first element decides the group: tildes, other leaders, or the rest, such as drawn rules,
// which is not merged here. Tildes get a pass of their own, so a row of dots between two of them
// does not break the chain.
void MergeCharacterUnderlines(LineEdit& line, float widest_gap) {
  StructureList rows, tildes, rest;
  for (Element* mark : line.decorations) {
    const std::optional<LeaderClass> which = IsUnderline(*mark) && mark->IsLeaf() && !Content(*mark).empty()
                                                 ? CountLeaderChars(Content(*mark).first(1)).Single()
                                                 : std::nullopt;
    (!which ? rest : *which == LeaderClass::kTildes ? tildes : rows).push_back(mark);
  }
  if (rows.size() + tildes.size() == 0) return;
  const CJXQDFLR_RangeList text = CollectTextExtents(line);
  MergeRows(rows, /*are_tildes=*/false, text, widest_gap, line);
  MergeRows(tildes, /*are_tildes=*/true, text, widest_gap, line);
  line.decorations = std::move(rest);
  line.decorations.insert(line.decorations.end(), rows.begin(), rows.end());
  line.decorations.insert(line.decorations.end(), tildes.begin(), tildes.end());
}

// Rules drawn over each other. The one with a colour keeps it.
void MergeUnderlines(LineEdit& line) {
  StructureList underlines = line.decorations;
  std::erase_if(underlines, [](const Element* mark) { return !IsUnderline(*mark); });
  if (underlines.size() < 2) return;
  SortElementsByOrientation(underlines, line.frame, kLineStart);
  for (size_t i = 0; i + 1 < underlines.size();) {
    Element &a = *underlines[i], &b = *underlines[i + 1];
    if (HaveOtherColors(a, b) || !BoxOf(a).Intersects(BoxOf(b)) || !line.Along(a).Intersects(line.Along(b))) {
      ++i;
      continue;
    }
    // The first survives if it has a colour, otherwise the second, also when neither has one.
    const bool keeps_first = a.HasAttr(attr::kColor);
    Element& gone = keeps_first ? b : a;
    MergeInto(keeps_first ? a : b, gone, line);
    std::erase(line.decorations, &gone);
    // Whichever went, the survivor now stands at `i`. With A, B and C, merging B and C at 1 steps
    // back to 0, where A is tried again.
    underlines.erase(underlines.begin() + i + (keeps_first ? 1 : 0));
    if (i > 0) --i;  // it may have come to touch the one before
  }
}

// ---- Short rows are text

// The longest blank within an underline, by the size of the text.
float WidestGap(const LineEdit& line) {
  constexpr float kOfHeight = 2.0f / 3;
  CJXQDFLR_Rect box;
  for (const Element* child : line.children) box.Union(BoxOf(*child, line.frame));
  // The least of three limits. An average size of 10 and a height of 12 give 8, unless
  // kDefaultFontSize is smaller still.
  return std::min(
      {AverageElementSize(line.children), kOfHeight * line.frame.Across(box).Length(), kDefaultFontSize});
}

void GiveShortRowsBack(LineEdit& line, float widest_gap) {
  // With a widest gap of 8, a row up to 9.6 long becomes text again. Merging has to come first, or
  // the short parts of a longer underline would be lost one by one.
  constexpr float kShort = 1.2f;
  const StructureList marks = std::exchange(line.decorations, {});
  for (Element* mark : marks) {
    // Drawn rules do not pass, so they stay decorations however short they are.
    const bool is_row = IsUnderline(*mark) && mark->IsLeaf() && !Content(*mark).empty() &&
                        std::ranges::all_of(Content(*mark), &CJXQDFLR_ContentElement::IsText) &&
                        CountLeaderChars(Content(*mark).first(1)).Single();
    if (is_row && line.Along(*mark).Length() <= kShort * widest_gap) {
      MakeSpan(*mark, line);
    } else {
      line.decorations.push_back(mark);
    }
  }
}

}  // namespace

void ReorganizeLineDecorations(Supplement& supplement, CJXQDFLR_StructureElement& element) {
  const WritingDirection direction = element.GetOrientation().GetWritingDirection();
  if (element.GetContents().Count() < 2 || MainChildren(element).empty() ||
      (direction != WritingDirection::kLeftToRight && direction != WritingDirection::kRightToLeft)) {
    return;
  }
  LineEdit line(element, {.rotation = supplement.rotation});
  StructureList underlines;
  std::optional<CJXQDFLR_Rect> ink;
  // A copy, as splitting takes rows out of line.children during the loop.
  const StructureList spans = line.children;
  for (Element* span : spans) {
    if (MayHoldUnderline(*span, line)) SplitUnderlineLeaders(*span, line, ink, underlines);
  }
  // Marks the line already had are still merged below, even if no row was found.
  if (underlines.empty() && line.decorations.empty()) return;

  // Taken while the rows are out of the line and before any go back, so it is measured on the text
  // that remains.
  const float widest_gap = WidestGap(line);
  // Asked before the loop, because MakeSpan adds children: in a line of nothing but rows the first
  // one given back would make the second pass for an underline.
  const bool has_text = !line.children.empty();
  for (Element* underline : underlines) {
    if (has_text && IsSoundRow(*underline, line)) {
      line.decorations.push_back(underline);
    } else {
      MakeSpan(*underline, line);
    }
  }
  // The order counts: neighbours are joined, then those that overlap, and just then is length
  // judged.
  MergeCharacterUnderlines(line, widest_gap);
  MergeUnderlines(line);
  GiveShortRowsBack(line, widest_gap);
  // Spans given back were appended at the end and need their place again.
  line.Sort();
  SortAsRead(line);
  SortElementsByOrientation(line.decorations, line.frame, kLineStart);
}

}  // namespace layout
