/*
 * Decides whether a drawing on a text line stays with the text or has to leave it.
 * KeepDecorationInLine builds one LineMark, which works out the box, the content and the covered
 * children up front, and the helpers read these shared values. A drawing that covers nothing is
 * judged by size and position. For the others, the tests for panels and frames come first and send
 * the drawing out, then the tests for thin marks keep it, and what is left is compared with the
 * content that it covers.
 */
#include "layout/processors/split_lines/line_decorations.h"

#include "layout/elements/element_boxes.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/processors/split_lines/decoration_drawing.h"
#include "layout/textrun/decorations/rule_position.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// How far one box must lie in the other: nearly all of it, most of it.
constexpr float kNearlyAll = 0.9f, kMost = 0.7f;

// The core of a box, which its margins cannot spoil.
CJXQDFLR_Rect CoreOf(const CJXQDFLR_Rect& box) {
  // A box of 100 by 10 is inflated by -15 and -1.5, so each direction shrinks in proportion to its
  // own size.
  constexpr float kMargin = 0.15f;
  return box.Inflated(-kMargin * box.Width(), -kMargin * box.Height());
}

// The box comes by value, so the caller's box keeps its place.
CJXQDFLR_Rect CentredIn(CJXQDFLR_Rect box, const CJXQDFLR_Rect& place) {
  box.RecentreAt(place.Center().x, place.Center().y);
  return box;
}

bool IsWord(const Element& child) {
  return child.Is(StructureType::kSpan) || child.Is(StructureType::kCluster);
}
bool IsTextOrDrawnText(const Element& child) { return IsWord(child) || child.Is(StructureType::kActualText); }

// Those whose boxes lie in the mark's for the most part, or the mark's in theirs. Without any, those that a
// decoration crosses.
StructureList CollectCoveredLineChildren(const Element& line, const Element& mark) {
  // The least shared thickness, as a part of the thinner of the two, for a decoration to count as
  // crossing a child.
  constexpr float kLeastOverlap = 0.25f;
  const CJXQDFLR_Rect box = BoxOf(mark);
  StructureList covered;
  for (Element* child : MainChildren(line)) {
    const CJXQDFLR_Rect other = BoxOf(*child);
    // Tested both ways, so that a small stroke within a wide word counts as well as a large panel
    // around a short one.
    if (other.NearlyContains(box, kMost) || box.NearlyContains(other, kMost)) covered.push_back(child);
  }
  // Only decorations get the second, looser pass. For anything else an empty list stands, and the
  // caller then judges by size and position.
  if (!covered.empty() || !mark.Is(StructureType::kDecoration)) return covered;
  for (Element* child : MainChildren(line)) {
    const CJXQDFLR_Rect other = BoxOf(*child);
    // On one of the axes the mark must span the child completely and share enough thickness with
    // it. A mark 30 wide and 4 high over a letter 6 wide and 6 high, with 2 of their heights in
    // common, crosses it, since 2 is more than 0.25 * 4 = 1.
    const bool crosses = std::ranges::any_of(base::kAxes, [&](Axis axis) {
      const CJXQDFLR_FloatRange across = Across(box, axis), other_across = Across(other, axis);
      return Along(box, axis).Contains(Along(other, axis)) &&
             across.Intersection(other_across).Length() >
                 kLeastOverlap * std::min(across.Length(), other_across.Length());
    });
    if (crosses) covered.push_back(child);
  }
  return covered;
}

// A drawing on a line. The other members follow from these two.
struct LineMark {
  // Held by reference, so both elements must outlive this object. The members below are
  // initialised in the order of declaration and read these two, which therefore have to come
  // first.
  const Element& mark;
  const Element& line;

  const ReadingFrame frame{line.GetOrientation()};
  const CJXQDFLR_Rect box = BoxOf(mark);
  const ElementList content = GetContentElementsDeep(mark);
  // Children of the line that the mark covers, or that cover it.
  const StructureList covered = CollectCoveredLineChildren(line, mark);

  // Empty content must be refused separately, since all_of is true for an empty range.
  bool HasOnly(ElementKind kind) const {
    return !content.empty() &&
           std::ranges::all_of(content, [kind](const auto* e) { return e->GetKind() == kind; });
  }
};

// ---- Painting order

bool IsDrawnBeforeCoveredText(const LineMark& mark, const StructureList& texts) {
  // Compares the last painted object of the drawing with the first one of the texts. A drawing of
  // objects 3 and 4 comes before texts of 4 and 7, because an equal index still counts. Texts
  // without content leave first_text at -1, which is below the index of any painted object.
  int last = -1, first_text = -1;
  for (const auto* element : mark.content) last = std::max(last, element->GetPageObjectIndex());
  for (const Element* text : texts) {
    for (const auto* element : GetContentElementsDeep(*text)) {
      const int index = element->GetPageObjectIndex();
      if (first_text == -1 || index < first_text) first_text = index;
    }
  }
  return first_text >= last;
}

// Whether all was painted in one go.
bool IsPaintedTogether(const LineMark& mark) {
  // The scan below needs indexes that rise by exactly one: 5, 6, 7 pass, while 5, 7 and also 5, 5
  // fail. Elements that share one page object must therefore be accepted here first.
  if (ContentFromSinglePageObject(mark.mark)) return true;
  ElementList sorted = mark.content;
  SortInPaintingOrder(sorted);
  return std::ranges::adjacent_find(sorted, [](const auto* a, const auto* b) {
           return b->GetPageObjectIndex() != a->GetPageObjectIndex() + 1;
         }) == sorted.end();
}

// Several strokes around a place, none of which touches it.
bool IsSeparateGraphicGroup(const LineMark& mark, const CJXQDFLR_Rect& place) {
  // Each box is tested by itself, since the four sides of a frame can all miss the place although
  // their common box holds it.
  return mark.content.size() > 1 && IsPaintedTogether(mark) &&
         std::ranges::none_of(mark.content,
                              [&](const auto* element) { return BoxOf(*element).Meets(place); });
}

// Only a mark on a line directly in a section qualifies. From that section the search climbs to
// the root, and at each level looks among the siblings for a painted background that holds the
// current element almost entirely.
bool LiesOnBackgroundSection(const Element& mark) {
  constexpr float kMargin = 6;  // points
  const Element* line = mark.GetOwner();
  const Element* inner = line && line->Is(StructureType::kLine) ? line->GetOwner() : nullptr;
  if (!inner || !inner->Is(StructureType::kSection)) return false;
  for (const Element* outer = inner->GetOwner(); outer; inner = outer, outer = outer->GetOwner()) {
    const CJXQDFLR_Rect box = BoxOf(*inner);
    // Allows about 6 points to stick out of the background on large boxes, and a tenth on small
    // ones. A long side of 120 needs 1 - 6 / 120 = 0.95, while one of 30 would give 0.8 and is
    // raised to 0.9.
    const float ratio = std::max(kNearlyAll, 1 - kMargin / box.LongSide());
    const bool has_ground = std::ranges::any_of(Children(*outer), [&](const Element* item) {
      return item != inner && HasCode(*item, attr::kPlacement, Placement::kBackground) &&
             BoxOf(*item).NearlyContains(box, ratio) && FirstPainted(*item);
    });
    if (has_ground) return true;
  }
  return false;
}

// Whether the drawing has paint there that is not paper: a colour, or white on a coloured ground.
enum class Paint : uint8_t { kNone, kPaper, kPainted };
// A colour that differs from white settles it alone. White counts as paint only if the texts were
// painted later and a background lies behind the section; otherwise it is taken for paper.
Paint PaintIn(const LineMark& mark, const CJXQDFLR_Rect& place, const StructureList& texts) {
  const std::optional<Argb> color = InkColor(mark.content, place);
  if (!color) return Paint::kNone;
  const bool shows = ColorsDiffer(kWhite, *color) ||
                     (IsDrawnBeforeCoveredText(mark, texts) && LiesOnBackgroundSection(mark.mark));
  return shows ? Paint::kPainted : Paint::kPaper;
}

// ---- The text under the drawing

// Nothing where the answer would be by chance: for a single punctuation mark, or a character in a long box.
// With `centred`, each character is first moved to the middle of the drawing.
std::optional<CJXQDFLR_Rect> TextUnder(const LineMark& mark, const StructureList& texts, bool centred) {
  // Two results must be kept apart: nullopt means that no judgement is possible, while a box
  // without area means that no character lies wholly in the drawing. In the second case the
  // callers go on with the place they already had.
  constexpr float kLong = 2;
  CJXQDFLR_Rect found;
  const auto add = [&](const CJXQDFLR_Rect& box) {
    // When centred, every character moves to the same middle by itself, so the union is about as
    // large as the largest character and not as the whole word.
    const CJXQDFLR_Rect place = centred ? CentredIn(box, mark.box) : box;
    if (mark.box.Contains(place)) found.Union(place);
  };
  CJXQDFLR_Rect all = BoxOf(texts);
  if (centred) all = CentredIn(all, mark.box);
  // A drawing of 30 by 10 is long, since 30 exceeds 2 * 10. If it lies almost entirely within the
  // box of the texts, a child with a single character gives no answer.
  const bool is_long = mark.box.LongSide() > kLong * mark.box.ShortSide();
  for (const Element* child : texts) {
    const ElementList content = GetContentElementsDeep(*child);
    if (content.size() == 1 && content[0]->IsText()) {
      const CJXQ_WideString text = content[0]->GetText();
      if (text.GetLength() == 1 &&
          (IsPunctuation(text[0]) || (is_long && all.NearlyContains(mark.box, kNearlyAll))))
        return std::nullopt;
    }
    for (const CJXQDFLR_ContentElement* element : content) {
      // Only words are measured character by character. Drawn text, and content that is not text,
      // adds the box of the whole element.
      const auto* text = IsWord(*child) ? AsTextElement(element) : nullptr;
      if (!text) {
        add(BoxOf(*element));
        continue;
      }
      for (const MeasuredChar& c : MeasuredChars(*text)) {
        const CJXQDFLR_Rect box = c.Box(Measure::kFontClipped);
        if (!box.IsInvalid()) add(box);
      }
    }
  }
  return found;
}

// Compares sizes instead of positions: the text is moved to the middle of the drawing, so a panel
// that was placed beside its words is still found. It must be large enough for the core of the
// text and show paint there.
bool CoversRecentredText(const LineMark& mark, const StructureList& texts) {
  CJXQDFLR_Rect place = CoreOf(CentredIn(BoxOf(texts), mark.box));
  if (!mark.box.Contains(place)) return false;
  const std::optional<CJXQDFLR_Rect> text = TextUnder(mark, texts, /*centred=*/true);
  if (!text) return false;
  if (text->HasArea()) place = *text;
  return PaintIn(mark, place, texts) == Paint::kPainted;
}

// Whether another drawing of the line was painted directly before or after this one, on the same place.
bool HasAdjacentDrawing(const LineMark& mark) {
  // The mark must have painted content, because the results are dereferenced at once. The caller
  // makes sure of that by testing its content first.
  const int first = FirstPainted(mark.mark)->GetPageObjectIndex(),
            last = LastPainted(mark.mark)->GetPageObjectIndex();
  return std::ranges::any_of(mark.covered, [&](const Element* child) {
    if (!child->Is(StructureType::kDecoration) && !child->Is(StructureType::kFigure)) return false;
    const CJXQDFLR_Rect box = BoxOf(*child);
    return (box.NearlyContains(mark.box, kMost) || mark.box.NearlyContains(box, kMost)) &&
           std::ranges::any_of(GetContentElementsDeep(*child), [&](const auto* element) {
             const int index = element->GetPageObjectIndex();
             // With a mark of objects 5 to 7, a neighbour that holds object 4 or 8 is adjacent.
             return std::abs(index - first) == 1 || std::abs(index - last) == 1;
           });
  });
}

// A frame drawn together with something else around text.
bool CoversAdjacentObjectText(const LineMark& mark) {
  const CJXQDFLR_Rect all = BoxOf(mark.covered);
  // A drawing that can hold the core of all it covers, in place or recentred, is left to
  // IsPanelOfWords and CoversRecentredText, which look at the same set of children.
  if (mark.box.Contains(CoreOf(all)) || mark.box.Contains(CoreOf(CentredIn(all, mark.box)))) return false;
  if (mark.content.empty() || !IsPaintedTogether(mark) || !HasAdjacentDrawing(mark)) return false;
  StructureList texts;
  // The neighbouring drawings are dropped here, so the place shrinks to the texts alone and may
  // now fit into a box that was too small for everything.
  std::ranges::copy_if(mark.covered, std::back_inserter(texts),
                       [](const Element* child) { return IsTextOrDrawnText(*child); });
  if (texts.empty()) return false;
  CJXQDFLR_Rect place = CoreOf(BoxOf(texts));
  const std::optional<CJXQDFLR_Rect> text =
      mark.box.Contains(place) ? TextUnder(mark, texts, /*centred=*/false) : std::nullopt;
  // Without a measured text, because the place sticks out or the answer would be by chance, only
  // the recentred test remains.
  if (text) {
    if (text->HasArea()) place = *text;
    if (IsSeparateGraphicGroup(mark, place) || PaintIn(mark, place, texts) == Paint::kPainted) return true;
  }
  return CoversRecentredText(mark, texts);
}

// ---- By size

// Whether a drawing that covers no word is too large for the text, a panel, or beside it. A rule below the
// text is none of these.
bool StandsApartFromText(const LineMark& mark) {
  constexpr float kTall = 1.5f, kLongEnd = 0.5f, kPanel = 0.7f;
  CJXQDFLR_Rect text;
  for (const Element* child : MainChildren(mark.line)) {
    if (IsTextOrDrawnText(*child)) text.Union(BoxOf(*child));
  }
  // Only a leaf is judged, and there must be text to compare it with. In all other cases the
  // drawing stays.
  if (!mark.mark.IsLeaf() || !text.HasArea() || mark.content.empty()) return false;
  const CJXQDFLR_Rect& box = mark.box;
  if (!box.Meets(text)) {
    // Clear of the text, only a rule that is classified as an underline stays. One above the line
    // leaves it.
    return !box.IsRuleLike(-1) ||
           ClassifyRulePosition(box, text, mark.line.GetOrientation()) != Decoration::kUnderline;
  }
  // For text 40 wide and 10 high, a drawing stands apart when it is higher than 15 or reaches more
  // than 20 beyond either end.
  if (box.Height() > kTall * text.Height() ||
      std::max(text.left - box.left, box.right - text.right) > kLongEnd * text.Width()) {
    return true;
  }
  // What is thinner than 0.7 of the text is no panel. A thicker drawing must also show a colour in
  // its core, or lie on a background.
  if (box.ShortSide() < kPanel * text.ShortSide()) return false;
  const std::optional<Argb> color = InkColor(mark.content, CoreOf(box));
  return color && (ColorsDiffer(kWhite, *color) || LiesOnBackgroundSection(mark.mark));
}

// A mark of the size of the text or of its strokes.
bool IsThinMark(const LineMark& mark) {
  constexpr float kOfHeight = 0.75f, kOfHeightOverUnified = 1.2f;
  // Measured across the reading direction, so that the limits also hold for vertical lines.
  const float height = mark.frame.Across(BoxOf(mark.covered)).Length();
  if (!mark.box.HasArea()) return true;
  const Element* only = mark.covered.size() == 1 ? mark.covered[0] : nullptr;
  const bool is_unified = only && only->GetContentsKind() == ContentsKind::kUnified &&
                          BoxOf(*only).NearlyContains(mark.box, kNearlyAll);
  // Covered children 10 high give a limit of 7.5, or 12 if a single unified child holds nearly the
  // whole mark. The default font size caps both, so large headings do not let large drawings pass.
  const float most = std::min((is_unified ? kOfHeightOverUnified : kOfHeight) * height, kDefaultFontSize);
  const float length = mark.frame.Along(mark.box).Length(), thickness = mark.frame.Across(mark.box).Length();
  // Pictures are compared with the full height: below half of it in both directions they are thin,
  // above it in both they are not. In between, a picture over a span of a single character is thin
  // too.
  if (mark.HasOnly(ElementKind::kImage)) {
    if (length < height / 2 && thickness < height / 2) return true;
    if (length > height && thickness > height) return false;
    if (only && only->Is(StructureType::kSpan)) {
      const ElementList content = GetContentElementsDeep(*only);
      if (content.size() == 1 && content[0]->GetText().GetLength() == 1) return true;
    }
  } else if (length > most && (thickness > most || (thickness > most / 2 && length > 2 * thickness))) {
    return false;
  }
  CJXQDFLR_Rect all;
  float inside_length = 0, inside_thickness = 0;
  for (const Element* child : mark.covered) {
    ElementList content = GetContentElementsDeep(*child);
    if (content.empty()) continue;
    // One element stands for a unified child, so that the others do not add to the sums.
    if (child->GetContentsKind() == ContentsKind::kUnified) content.resize(1);
    all.Union(BoxOf(*child));
    for (const CJXQDFLR_ContentElement* element : content) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      if (!mark.box.NearlyContains(box, kMost)) continue;
      inside_length += mark.frame.Along(box).Length();
      inside_thickness += mark.frame.Across(box).Length();
    }
  }
  // Both sums must exceed the limit to refuse the mark. At 7.5, two covered letters of 6 by 7 give
  // 12 and 14 and refuse it, while one letter gives 6 and 7 and does not. A mark around everything
  // is refused in any case.
  return all.HasArea() && !(inside_length > most && inside_thickness > most) && !mark.box.Contains(all);
}

// ---- What exactly is under it

bool LiesBetweenDrawnTexts(const LineMark& mark) {
  return std::ranges::any_of(mark.covered, [&](const Element* child) {
    const CJXQDFLR_ElementPartList* parts = child->FindPartList();
    if (!child->Is(StructureType::kActualText) || !parts) return false;
    CJXQDFLR_RangeList texts;
    for (const CJXQDFLR_ElementPart& part : parts->parts()) texts.InsertRange(mark.frame.Along(part.box));
    // Parts from 0 to 10 and from 30 to 40 leave a gap from 10 to 30, which holds a mark from 15
    // to 25. Only the extent along the line counts, not the height.
    for (int gap = 0; gap < texts.GapCount(); ++gap) {
      if (texts.GapAt(gap).Contains(mark.frame.Along(mark.box))) return true;
    }
    return false;
  });
}

// True for drawn text without content as well, since all_of accepts an empty range.
bool HoldsOnlyPaths(const Element* child) {
  return child->Is(StructureType::kActualText) &&
         std::ranges::all_of(GetContentElementsDeep(*child),
                             [](const auto* element) { return element->IsPath(); });
}

// Around the characters, which for a flat one is its whole place.
CJXQDFLR_Rect CharacterCoreOf(const CJXQDFLR_TextElement& text) {
  constexpr float kFlat = 0.2f, kMargin = 0.15f;
  const CJXQDFLR_Rect box = BoxOf(text);
  CJXQDFLR_Rect all;
  for (const MeasuredChar& c : MeasuredChars(text)) {
    CJXQDFLR_Rect character = c.Box(Measure::kFontClipped);
    // In an element 10 high, a clipped box with a short side under 2 is replaced by the full box,
    // or a dash would shrink to almost nothing. The negated comparison sends a NaN the same way.
    if (!(character.ShortSide() >= kFlat * box.Height())) character = c.Box();
    if (character.HasArea()) all.Union(character);
  }
  return all.Inflated(-kMargin * box.Width(), -kMargin * box.Height());
}

// The content that the drawing covers. Nothing where it cannot be told, and the drawing stays.
std::optional<ElementList> CollectCoveredContent(const LineMark& mark) {
  // An empty list is an answer too: everything could be examined, and the drawing holds none of
  // it. Nullopt is returned for children that are not text, for words with other content, and for
  // unified elements that read differently.
  const bool is_picture = mark.HasOnly(ElementKind::kImage);
  ElementList covered;
  for (const Element* child : mark.covered) {
    if (!IsTextOrDrawnText(*child)) return std::nullopt;
    ElementList content = GetContentElementsDeep(*child);
    if (content.empty()) continue;
    if (child->Is(StructureType::kActualText)) {
      std::ranges::copy_if(content, std::back_inserter(covered), [&](const auto* element) {
        return mark.box.NearlyContains(BoxOf(*element), kNearlyAll);
      });
      continue;
    }
    if (!std::ranges::all_of(content, [](const auto* element) { return element->IsText(); }))
      return std::nullopt;
    // If all elements of a unified child read the same, the one painted last stands for them.
    // Hence the sorting before back() is used.
    if (child->GetContentsKind() == ContentsKind::kUnified) {
      SortInPaintingOrder(content);
      const CJXQ_WideString last = content.back()->GetText();
      if (!std::ranges::all_of(content, [&](const auto* element) { return element->GetText() == last; }))
        return std::nullopt;
      if (mark.box.NearlyContains(BoxOf(*content.back()), kNearlyAll)) covered.push_back(content.back());
    } else if (child->GetContentsKind() == ContentsKind::kTextRun) {
      for (CJXQDFLR_ContentElement* element : content) {
        // A picture needs only to touch the box of a text element, while other drawings must hold
        // nearly all of its character core.
        if (mark.box.NearlyContains(CharacterCoreOf(*AsTextElement(element)), kNearlyAll) ||
            (is_picture && mark.box.Intersects(BoxOf(*element)))) {
          covered.push_back(element);
        }
      }
    } else {
      return std::nullopt;
    }
  }
  return covered;
}

// Expects covered content, as the caller has dealt with an empty list. Recognised characters that
// repeat the text are the strongest sign and are tried before any comparison of shapes.
bool BelongsToCoveredContent(const LineMark& mark, const ElementList& covered) {
  if (mark.content.size() == 1 && RepeatsCoveredText(mark.mark, *mark.content[0], covered)) return true;
  if (mark.HasOnly(ElementKind::kPath)) {
    DrawnOverText drawing(mark.content, covered);
    switch (drawing.Read()) {
      case DrawnOverText::Reading::kSameText:
        return true;
      case DrawnOverText::Reading::kDot:
        return false;
      // Paths that neither repeat the text nor form a dot stay, unless they enclose what is
      // covered.
      case DrawnOverText::Reading::kOther:
        return !drawing.IsEnclosingOutline();
    }
  }
  const bool is_of_one_kind = std::ranges::all_of(
      mark.content, [&](const auto* element) { return element->GetKind() == mark.content[0]->GetKind(); });
  if (!is_of_one_kind || mark.content.empty() || mark.HasOnly(ElementKind::kText)) return false;
  const CJXQDFLR_Rect text = BoxOf(covered);
  // Containment in both directions means that the two boxes nearly coincide, so a picture much
  // larger or much smaller than the text does not belong to it.
  return text.NearlyContains(mark.box, kNearlyAll) && mark.box.NearlyContains(text, kNearlyAll);
}

// Whether the drawing holds the words and shows paint, or a frame, around or under them.
bool IsPanelOfWords(const LineMark& mark) {
  // Starts from the core of the covered boxes and narrows to the measured characters if any lie
  // inside. A frame is recognised by pieces that leave this place free, a panel by paint within
  // it.
  CJXQDFLR_Rect place = CoreOf(BoxOf(mark.covered));
  if (!mark.box.Contains(place)) return false;
  const std::optional<CJXQDFLR_Rect> text = TextUnder(mark, mark.covered, /*centred=*/false);
  if (!text) return false;
  if (text->HasArea()) place = *text;
  return IsSeparateGraphicGroup(mark, place) || PaintIn(mark, place, mark.covered) == Paint::kPainted;
}

}  // namespace

bool KeepDecorationInLine(const Element& element, const Element& line) {
  const LineMark mark{.mark = element, .line = line};
  if (mark.covered.empty()) return !StandsApartFromText(mark);
  if (IsPanelOfWords(mark) || CoversRecentredText(mark, mark.covered) || CoversAdjacentObjectText(mark) ||
      LiesBetweenDrawnTexts(mark)) {
    return false;
  }
  if (std::ranges::all_of(mark.covered, HoldsOnlyPaths) || IsThinMark(mark)) return true;
  const std::optional<ElementList> covered = CollectCoveredContent(mark);
  // In doubt the drawing stays, so a line is split only on a definite finding.
  if (!covered) return true;
  if (!covered->empty()) return BelongsToCoveredContent(mark, *covered);
  // The drawing holds no content entirely. It leaves only if it is large enough for the core of
  // the text and was painted before it, and so lies underneath.
  const CJXQDFLR_Rect place = CoreOf(CentredIn(BoxOf(mark.covered), mark.box));
  return !mark.box.Contains(place) || !IsDrawnBeforeCoveredText(mark, mark.covered);
}

}  // namespace layout
