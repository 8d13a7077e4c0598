// Cuts drawings that stand for text, and corrects what was read in them.

#include <algorithm>

#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/input/glyph_ocr/glyph_recognition.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"
#include "layout/textrun/actual_text/actual_text_steps.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Part boxes are stored untouched and turned at each use. In the turned frame left and right run
// along the line, so the tests on gaps and heights below need no case for upright lines.
CJXQDFLR_Rect TurnedBox(const LineEdit& line, const CJXQDFLR_ElementPart& part) {
  return line.frame.Turn(part.box);
}

// Between two characters, whichever comes first: the model reads from left to right, also in a Hebrew line.
CJXQDFLR_FloatRange GapBetween(const LineEdit& line, const CJXQDFLR_ElementPart& a,
                               const CJXQDFLR_ElementPart& b) {
  // Boxes from 0 to 10 and from 14 to 20 give the gap 10 to 14 in either order. If they overlap,
  // as 0 to 10 and 6 to 20, the result is 10 to 6, with its begin behind its end.
  const CJXQDFLR_Rect first = TurnedBox(line, a), second = TurnedBox(line, b);
  return {std::min(first.right, second.right), std::max(first.left, second.left)};
}

// ---- Cutting

struct Piece {
  ElementParts parts;
  ElementList graphics;
};

// Begins a new piece before each part for which `parts_here(part before it, part)` holds.
template <class Test>
std::vector<Piece> CutBetweenParts(const Element& child, Test parts_here) {
  // It starts with one empty piece, so that back() is valid. A child without parts yields just
  // this piece, which ReplaceByPieces ignores.
  std::vector<Piece> pieces(1);
  for (const CJXQDFLR_ElementPart& part : PartsOf(child)) {
    // The first part has no part before it and is not tested. Parts A, B, C with a cut between B
    // and C give {A, B} and {C}; the graphics of the pieces are still empty then.
    if (!pieces.back().parts.empty() && parts_here(pieces.back().parts.back(), part)) pieces.emplace_back();
    pieces.back().parts.push_back(part);
  }
  return pieces;
}

// Gives each graphic to the piece that it matches best. A cut through a graphic is none: then the child stays
// whole.
void ReplaceByPieces(LineEdit& line, Element& child, std::vector<Piece> pieces) {
  if (pieces.size() < 2) return;
  std::vector<CJXQDFLR_Rect> boxes;
  for (const Piece& piece : pieces) {
    CJXQDFLR_Rect& box = boxes.emplace_back();
    for (const CJXQDFLR_ElementPart& part : piece.parts) box.Union(TurnedBox(line, part));
  }
  // The measure is the common area divided by the united area. With pieces from 0 to 9 and 11 to
  // 20 of equal height, a graphic from 0 to 10 scores 0.9 for the first. One from 0 to 20 scores
  // 0.45 for both and goes to the first, which leaves the second without a graphic.
  for (CJXQDFLR_ContentElement* graphic : Content(child)) {
    const CJXQDFLR_Rect own = TurnedBox(line, *graphic);
    size_t best = 0;
    float best_share = 0;
    for (size_t i = 0; i < boxes.size(); ++i) {
      // The epsilon keeps the division defined when both boxes have no area.
      const float share = own.Intersection(boxes[i]).Area() / (own.United(boxes[i]).Area() + kEpsilon);
      // A tie keeps the earlier piece, and a graphic that meets no piece stays with the first, so
      // each graphic ends up in exactly one piece.
      if (share <= best_share) continue;
      best = i;
      best_share = share;
    }
    pieces[best].graphics.push_back(graphic);
  }
  // Up to here nothing has been changed, so returning leaves the child and its graphics as they
  // were.
  if (std::ranges::any_of(pieces, [](const Piece& piece) { return piece.graphics.empty(); })) return;

  // The child must let go of its graphics before the new texts take them over. The result can be
  // dropped, since the pieces hold the same pointers. The child is retired last because Replace
  // still has to find it.
  TakeContentElements(child);
  StructureList texts;
  for (Piece& piece : pieces)
    texts.push_back(&NewActualText(line, std::move(piece.graphics), std::move(piece.parts)));
  line.Replace(child, texts);
  Retire(child);
}

// ---- Joining

// The same character, read twice at one place.
bool IsDuplicate(const CJXQDFLR_ElementPart& part, const CJXQDFLR_ElementPart& next) {
  // The shared area is checked against both boxes, so that a small box inside a large one is no
  // duplicate. Two boxes of 10 by 10, shifted by 7, share 30 of 100 and stay apart.
  constexpr float kLeastShare = 0.34f;
  const CJXQDFLR_Rect common = part.box.Intersection(next.box);
  return FitsInto(part.box, common) && FitsInto(next.box, common) &&
         FirstCharsMatchFolded(part.text, next.text) && common.Area() > kLeastShare * part.box.Area() &&
         common.Area() > kLeastShare * next.box.Area();
}

// The result keeps the graphics of both, even those of a part that is dropped as a duplicate.
// Afterwards `next` is empty and retired, and the caller must not keep it among the children.
void AbsorbActualTextElement(Element& child, Element& next) {
  ElementParts parts(PartsOf(child).begin(), PartsOf(child).end());
  std::ranges::copy(PartsOf(next), std::back_inserter(parts));
  // std::unique compares a part with the last one kept, so this finds a duplicate where the two
  // lists meet: "ab" and "bc" with the same b become "abc". Equal parts with another one between
  // them both stay.
  parts.erase(std::unique(parts.begin(), parts.end(), IsDuplicate), parts.end());
  SetParts(child, std::move(parts));
  ElementList graphics = TakeContentElements(child);
  std::ranges::copy(TakeContentElements(next), std::back_inserter(graphics));
  child.GetContents().SetChildren(std::move(graphics), ContentsKind::kTextRun, child.GetOrientation());
  Retire(next);
}

// Returns whether there was anything to join.
bool JoinNeighbours(StructureList& children, const ReadingFrame& frame) {
  const auto is_pair = [&](const Element* child, const Element* next) {
    return IsActualText(*child) && IsActualText(*next) &&
           OverlapAcrossLinesByRatio(BoxOf(*child), BoxOf(*next), frame.orientation(), /*ratio=*/1);
  };
  if (std::ranges::count_if(children, [](const Element* child) { return IsActualText(*child); }) < 2)
    return false;
  // Joining looks at neighbours in the list alone, so the children must be in reading order first.
  // Any other child between two texts keeps them apart.
  SortElementsByOrientation(children, frame, kLineStart);
  StructureList joined;
  for (Element* child : children) {
    // The comparison is with the text joined so far, whose content has grown with each join. That
    // way a chain of several texts can collapse into one.
    if (!joined.empty() && is_pair(joined.back(), child)) {
      AbsorbActualTextElement(*joined.back(), *child);
    } else {
      joined.push_back(child);
    }
  }
  children = std::move(joined);
  // True means that there were two texts or more, even if none of them were joined; the children
  // have then been sorted in any case.
  return true;
}

// Works on a copy of the children, inner links first. The copy is stored back if JoinNeighbours
// has touched it; otherwise the link keeps its list.
void MergeAdjacentActualTextInLink(Element& link, const ReadingFrame& frame) {
  StructureList children(MainChildren(link).begin(), MainChildren(link).end());
  for (Element* child : children) {
    if (child->Is(StructureType::kLink)) MergeAdjacentActualTextInLink(*child, frame);
  }
  if (JoinNeighbours(children, frame)) StoreChildren(link, std::move(children));
}

}  // namespace

// The list is emptied before it is filled, so the parts have to come in a container of their own.
// Callers that change a part copy all of them, edit the copy and hand it back here.
void SetParts(Element& child, ElementParts parts) {
  CJXQDFLR_ElementPartList& list = child.GetPartList();
  list.Clear();
  for (CJXQDFLR_ElementPart& part : parts) list.Add(std::move(part));
}

// The new text is not yet among the children of the line: the caller has to put it there. The
// graphics must have been taken from their former owner before.
Element& NewActualText(const LineEdit& line, ElementList graphics, ElementParts parts) {
  Element& text = NewLeaf(line.context(), StructureType::kActualText, std::move(graphics),
                          ContentsKind::kTextRun, line.element.GetOrientation());
  SetParts(text, std::move(parts));
  return text;
}

// With parts from 0 to 10 and 30 to 40 and an image from 15 to 25, the image fits into the gap
// from 10 to 30, and the text is cut there.
void SplitActualTextPerPart(LineEdit& line) {
  std::vector<CJXQDFLR_FloatRange> others;
  for (const Element* child : line.children) {
    if (!IsActualText(*child)) others.push_back(TurnedBox(line, *child).Horizontal());
  }
  for (Element* child : line.Gather(IsActualText)) {
    // A single graphic cannot be shared out among several pieces, so the cut would be refused
    // anyway.
    if (others.empty() || Content(*child).size() < 2) continue;
    const auto stands_between = [&](const CJXQDFLR_ElementPart& part, const CJXQDFLR_ElementPart& next) {
      const CJXQDFLR_FloatRange gap = GapBetween(line, part, next);
      return std::ranges::any_of(others,
                                 [&](const CJXQDFLR_FloatRange& other) { return FitsInto(other, gap); });
    };
    ReplaceByPieces(line, *child, CutBetweenParts(*child, stands_between));
  }
  // Once a text is cut, another child belongs between its pieces, so the order has to be made
  // anew.
  line.Sort();
}

void SplitActualTextAtWideGaps(LineEdit& line) {
  constexpr float kWide = 2;  // in heights of the line
  if (!line.element.Is(StructureType::kLine)) return;
  for (Element* child : line.Gather(IsActualText)) {
    const auto is_wide = [&](const CJXQDFLR_ElementPart& part, const CJXQDFLR_ElementPart& next) {
      return GapBetween(line, part, next).Length() > kWide * line.OldHeight();
    };
    ReplaceByPieces(line, *child, CutBetweenParts(*child, is_wide));
  }
}

void RecheckRoundGlyphs(LineEdit& line) {
  constexpr std::u16string_view kRound = u".oO\u3002";
  constexpr float kPixelsHigh = 25, kLeast = 0.8f;
  CJXQDF_OCRV2_Module* const model = GetGlyphOcrModule(line.context());
  if (!model) return;
  StructureList texts = line.Gather(IsActualText);
  for (const Element* child : line.children)
    std::ranges::copy(CollectDescendants(*child, StructureType::kActualText), std::back_inserter(texts));
  for (Element* child : texts) {
    ElementParts parts(PartsOf(*child).begin(), PartsOf(*child).end());
    // The number of parts is tested first, since parts[0] exists only then.
    if (parts.size() != 1 || parts[0].text.size() != 1 || kRound.find(parts[0].text[0]) == kRound.npos)
      continue;
    const CJXQDFLR_Rect box = BoxOf(*child);
    const float height = std::max(box.Height(), line.OldHeight());
    const auto picture =
        RenderElementsToBitmap(Content(*child), box, height < kEpsilon ? 1 : kPixelsHigh / height);
    const auto on_white = picture ? ConvertSourceToBitmap(picture->bitmap) : std::nullopt;
    const auto glyph = on_white ? RecognizeGlyphBitmap(*on_white, *model) : std::nullopt;
    // Without a picture or a confident answer the earlier reading stands.
    if (!glyph || glyph->confidence < kLeast) continue;
    parts[0].text = CJXQ_WideString(std::u16string_view(&glyph->character, 1));
    SetParts(*child, std::move(parts));
  }
}

void SetActualTextFontSize(LineEdit& line) {
  constexpr size_t kEnoughTexts = 3;
  constexpr float kLeastHeight = 0.3f, kLow = 0.5f, kForDescent = 0.15f;  // in heights of the line
  ElementList texts;
  float sum = 0;
  int count = 0;
  for (const Element* child : line.children) {
    ForEachContentElement(*child, [&](CJXQDFLR_ContentElement& element) {
      if (element.IsText()) texts.push_back(&element);
    });
    if (!IsActualText(*child)) continue;
    for (const CJXQDFLR_ElementPart& part : PartsOf(*child)) {
      const float height = TurnedBox(line, part).Height();
      // Written as a negation so that a height that is not a number is skipped too. Low parts such
      // as dots and dashes would pull the mean down.
      if (!(height >= kLeastHeight * line.OldHeight())) continue;
      sum += height;
      ++count;
    }
  }
  // Real text in the line is the better witness, but fewer than three elements are not relied on.
  std::optional<float> size = texts.size() >= kEnoughTexts ? MeanFontSize(texts) : std::nullopt;
  if (!size) {
    float mean = count > 0 ? sum / count : kLeastHeight * line.OldHeight();
    if (count > 0 && mean < kLow * line.OldHeight()) mean += kForDescent * line.OldHeight();
    size = std::min(mean, line.OldHeight());
  }
  for (Element* child : line.Gather(IsActualText)) {
    ElementParts parts(PartsOf(*child).begin(), PartsOf(*child).end());
    for (CJXQDFLR_ElementPart& part : parts) part.line_height = *size;
    SetParts(*child, std::move(parts));
  }
}

// Texts inside a link and those outside it are in separate lists, so they are not joined with each
// other. For the line itself the result can be ignored, because its own list is edited in place.
void MergeAdjacentActualText(LineEdit& line) {
  for (Element* child : line.children) {
    if (child->Is(StructureType::kLink)) MergeAdjacentActualTextInLink(*child, line.frame);
  }
  JoinNeighbours(line.children, line.frame);
}

}  // namespace layout
