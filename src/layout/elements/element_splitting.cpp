/*
 * Decides whether a path or a text should fall apart, and cuts it in place. Each public function
 * first tests the element without changing it and returns nothing if it does not qualify.
 * Otherwise it cuts tails off repeatedly, each tail becoming the element to cut next, so the
 * pieces come out in drawing order and the given element is the first to be shortened. Text is cut
 * at gaps first, and each piece then goes through the leader split.
 */
#include "layout/elements/element_splitting.h"

#include "base/text/unicode_classes.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/leader_chars.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// ---- Paths

ElementList SplitIntoParts(CJXQDFLR_PathElement& path) {
  ElementList pieces{&path};
  // Each cut leaves one part behind and moves on to the tail, so a range of 0 to 4 is cut at 1, 2
  // and 3 and gives four pieces.
  for (CJXQDFLR_PathElement* rest = &path; rest->GetCharIntRange().Length() > 1;) {
    rest = &rest->SplitOffTail(rest->GetCharIntRange().begin + 1);
    pieces.push_back(rest);
  }
  return pieces;
}

// Without the outlines of the shapes.
ElementList SplitIntoShapes(CJXQDFLR_PathElement& path) {
  const CJXQDFLR_PathElement::PartCounts& counts = path.GetPartCounts();
  // Shapes are numbered after all segments: with 20 segments and 5 shapes the range becomes 20 to
  // 25. It must be narrowed before the split, or each edge would become a piece too.
  path.SetPartRange({counts.Segments(), counts.Segments() + counts.shapes});
  return SplitIntoParts(path);
}

// The path must still hold all its shapes, so one that was already split is refused. Edges are
// counted in total, not shape by shape.
bool FillsFourSidedShapes(const CJXQDFLR_PathElement& path) {
  constexpr int kSides = 4;
  const CJXQDFLR_PathElement::PartCounts& counts = path.GetPartCounts();
  return !path.IsStrokedPath() && !path.CarriesText() && path.GetShapeRange().Length() == counts.shapes &&
         counts.curved == 0 && counts.straight == kSides * counts.shapes;
}

bool IsRule(const CJXQDFLR_PathElement& path, float size) {
  return PathElementRuleTest(path, size, /*strict=*/false, /*use_default_thickness=*/true);
}

float SumOverSegments(const CJXQDFLR_PathElement& path, auto measure) {
  float sum = 0;
  for (int index = path.GetSegmentRange().begin; index < path.GetSegmentRange().end; ++index) {
    sum += measure(index);
  }
  return sum;
}

bool HasGaps(const CJXQDFLR_PathElement& rule) {
  const float drawn = SumOverSegments(rule, [&](int index) { return rule.GetSegmentLine(index).Length(); });
  // The strokes may fall short of the long side by one default font size before this counts as a
  // gap.
  return drawn < rule.GetBBox().LongSide() - kDefaultFontSize;
}

// A large outline with several slanted edges in a row, such as an arrow, is one figure.
bool IsLargeFigure(const CJXQDFLR_PathElement& path) {
  constexpr Editions kKeepsFigures = kFullOnly;
  constexpr int kTooManyEdges = 100, kMaxSlantedInARow = 3;
  constexpr float kLargeSide = 100;  // points
  const CJXQDFLR_IntRange edges = path.GetSegmentRange();
  if (!kKeepsFigures[path.GetVersion()] || edges.Length() >= kTooManyEdges) return false;
  if (!(path.GetBBox().ShortSide() > kLargeSide)) return false;
  for (int index = edges.begin, slanted = 0; index < edges.end; ++index) {
    // A level or upright edge starts the count again, so only a fourth slanted edge in direct
    // succession makes a figure.
    slanted = IsRuleOrDot(path.GetSegmentRect(index)) ? 0 : slanted + 1;
    if (slanted > kMaxSlantedInARow) return true;
  }
  return false;
}

// ---- Text

std::u32string CodePointsOf(const CJXQDFLR_TextElement& text) {
  std::u32string characters;
  for (int index = text.GetCharIntRange().begin; index < text.GetCharIntRange().end; ++index) {
    if (text.GetCharCode(index) != -1) characters += text.GetCharCodePoint(index);
  }
  return characters;
}

// Its sign and its decimal point are no leaders.
bool ReadsAsNumber(std::u32string_view text) {
  constexpr std::u32string_view kSigns = U"+-\u00B1\u2212\u1806\u2010\u2011\u2012\u2013\uFF0D";
  // Only one leading sign is dropped: "-3.50" reads as a number, but "1-2" does not. A lone sign
  // leaves nothing to check and passes as well.
  if (!text.empty() && kSigns.find(text.front()) != kSigns.npos) text.remove_prefix(1);
  return std::ranges::all_of(text, [](char32_t c) {
    return base::MajorClassOf(c) == base::MajorClass::Number ||
           GetCharClass(c) == base::CharClass::CurrencySymbol || c == U'.' || c == U'\uFF0E';
  });
}

std::optional<int> FindLeader(const CJXQDFLR_TextElement& text) {
  for (int index = text.GetCharIntRange().begin; index < text.GetCharIntRange().end; ++index) {
    if (text.GetCharCode(index) != -1 && IsLeaderChar(text.GetCharCodePoint(index))) return index;
  }
  return std::nullopt;
}

// Finds the places at which a text, and then each of its tails, falls apart.
class GapFinder {
 public:
  explicit GapFinder(const CJXQDFLR_TextElement& text)
      : first_(text.GetCharIntRange().begin), boxes_from_(text.GetCharCount() + 1) {
    // Built from the back, each entry joins one character's box to the union of all that follow.
    // The finder must be made before the first cut; its entries then serve every tail, because
    // tails keep the character indices of the whole text and run to its end.
    for (int i = text.GetCharCount() - 1; i >= 0; --i) {
      boxes_from_[i] = boxes_from_[i + 1].United(text.GetCharBBox(first_ + i));
    }
  }

  std::optional<int> FirstIn(const CJXQDFLR_TextElement& tail) const {
    CJXQDFLR_Rect before;
    for (int index = tail.GetCharIntRange().begin; index < tail.GetCharIntRange().end; ++index) {
      if (tail.GetCharCode(index) == -1) continue;
      if (IsSpaceChar(tail.GetCharCodePoint(index))) return index;
      // Everything before the index is compared with everything from it onwards, so a character
      // that steps back over earlier ones closes the gap.
      if (IsFarFromStart(tail.GetTextObject(), index) && AreApart(before, boxes_from_[index - first_])) {
        return index;
      }
      before.Union(tail.GetCharBBox(index));
    }
    return std::nullopt;
  }

 private:
  static constexpr float kLeastOffset = 2.5f;                  // font sizes
  static constexpr float kLeastGap = 1.5f * kDefaultFontSize;  // page units

  static bool IsFarFromStart(const CJXQPDF_TextObject& text, int index) {
    // The position is that of the item in the text object, not in the tail. At font size 10 it has
    // to exceed 25.
    return text.GetFontSize() > 0 && text.GetItems()[index].position > kLeastOffset * text.GetFontSize();
  }
  static bool AreApart(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
    // The intersection of separate boxes has a negative size, which is the gap: boxes ending at 50
    // and beginning at 70 give a width of -20.
    const CJXQDFLR_Rect common = a.Intersection(b);
    return -common.Width() >= kLeastGap || -common.Height() >= kLeastGap;
  }

  const int first_;
  std::vector<CJXQDFLR_Rect> boxes_from_;  // of each character and all after it
};

// Cuts before the character at `index`, or behind it if it is the first.
CJXQDFLR_TextElement& CutAt(CJXQDFLR_TextElement& text, int index) {
  // Cutting at the very first character would leave an empty piece and an unchanged tail, and the
  // callers' loops would not advance.
  return text.SplitOffTail(std::max(index, text.GetCharIntRange().begin + 1));
}

}  // namespace

ElementList SplitSparsePath(CJXQDFLR_PathElement& path, float size) {
  constexpr float kLeastSizes = 1.6f, kMostCovered = 0.45f;
  const CJXQDFLR_PathElement::PartCounts& counts = path.GetPartCounts();
  if (path.GetCharIntRange().Length() < 2 || counts.curved > 0 || counts.shapes > 0) return {};
  if (path.CarriesText() || !(path.GetBBox().LongSide() >= kLeastSizes * size)) return {};
  if (IsRule(path, size) || StrokedPathIsMostlySlanted(path, size)) return {};
  // Rects that overlap are counted once each. In a box of 100 by 20, they may add up to at most
  // 900 of the 2000.
  const float covered = SumOverSegments(path, [&](int index) { return path.GetSegmentRect(index).Area(); });
  return covered <= kMostCovered * path.GetBBox().Area() ? SplitIntoParts(path) : ElementList{};
}

ElementList SplitBrokenRule(CJXQDFLR_PathElement& path, float size) {
  constexpr int kManyParts = 100;
  constexpr float kGlyphSizes = 1.05f;  // many parts in so small a box draw a character
  const int parts = path.GetCharIntRange().Length();
  if (parts < 2 || path.CarriesText() || !IsRule(path, size)) return {};
  const CJXQDFLR_Rect box = path.GetBBox();
  // A box as thin as a rule is split only if the strokes leave gaps. A larger box holds several
  // rules and goes on, unless it is a mere dot.
  if (box.IsRuleLike() ? !HasGaps(path) : box.IsDotLike()) return {};
  if (parts > kManyParts && box.LongSide() < kGlyphSizes * size) return {};
  return IsLargeFigure(path) ? ElementList{} : SplitIntoParts(path);
}

ElementList SplitGrid(CJXQDFLR_PathElement& path, float size) {
  constexpr int kFrame = 4;
  if (!FillsFourSidedShapes(path) || path.GetPartCounts().shapes <= kFrame) return {};
  PerAxis<bool> has_rules{false, false};
  for (int shape = 0; shape < path.GetPartCounts().shapes; ++shape) {
    const CJXQDFLR_Rect box = path.GetShapeRect(shape);
    if (!IsRuleOrDot(box, size)) return {};
    // Dots do not rule out a grid, but they do not count as a rule in either direction.
    has_rules[LongAxis(box)] |= !box.IsDotLike(size);
  }
  return has_rules.x && has_rules.y ? SplitIntoShapes(path) : ElementList{};
}

ElementList SplitGrounds(CJXQDFLR_PathElement& path, float size) {
  constexpr int kMostRows = 1000;
  constexpr float kSameEdge = 1;  // points
  const CJXQDFLR_PathElement::PartCounts& counts = path.GetPartCounts();
  if (!FillsFourSidedShapes(path) || counts.shapes < 2 || counts.shapes > kMostRows) return {};
  const CJXQDFLR_Rect first = path.GetShapeRect(0);
  for (int row = 0; row < counts.shapes; ++row) {
    const CJXQDFLR_Rect box = path.GetShapeRect(row);
    const bool has_same_ends =
        std::abs(box.left - first.left) < kSameEdge && std::abs(box.right - first.right) < kSameEdge;
    if (!has_same_ends || box.Height() < size || box.Width() < box.Height()) return {};
  }
  return SplitIntoShapes(path);
}

ElementList SplitTextAtLeaders(CJXQDFLR_TextElement& text) {
  // Past this point there is at least one character, which the call to front() below relies on.
  if (!FindLeader(text)) return {};
  const std::u32string characters = CodePointsOf(text);
  if (characters.find_first_not_of(characters.front()) == characters.npos || ReadsAsNumber(characters)) {
    return {};
  }
  ElementList pieces;
  const auto keep = [&](CJXQDFLR_TextElement& piece) {
    piece.GetCharCount() > 0 ? pieces.push_back(&piece) : Retire(piece);
  };
  CJXQDFLR_TextElement* rest = &text;
  while (rest->GetCharCount() > 1) {
    const std::optional<int> leader = FindLeader(*rest);
    if (!leader) break;
    // The old rest, now cut short, is kept while its tail takes over. "a..b" is cut before the
    // first dot, then behind each dot, and gives "a", ".", "." and "b".
    keep(*std::exchange(rest, &CutAt(*rest, *leader)));
  }
  keep(*rest);
  return pieces;
}

SplitText SplitTextAtGaps(CJXQDFLR_TextElement& text) {
  const GapFinder gaps(text);
  std::optional<int> gap = gaps.FirstIn(text);
  if (!gap) return {};

  SplitText result;
  const auto keep = [&](CJXQDFLR_TextElement& piece) {
    if (piece.GetCharCount() <= 0) return result.others.push_back(&piece);
    const ElementList smaller = SplitTextAtLeaders(piece);
    // A piece that was split is already the first of its smaller ones, so adding it here as well
    // would list it twice.
    if (smaller.empty()) result.pieces.push_back(&piece);
    result.pieces.insert(result.pieces.end(), smaller.begin(), smaller.end());
  };
  CJXQDFLR_TextElement* rest = &text;
  // The gap is looked for again in each new tail, and a tail of one character is not cut further
  // even if a gap is found.
  for (; gap && rest->GetCharCount() > 1; gap = gaps.FirstIn(*rest)) {
    keep(*std::exchange(rest, &CutAt(*rest, *gap)));
  }
  gap ? result.others.push_back(rest) : keep(*rest);  // a gap that is left is a lone space
  return result;
}

}  // namespace layout
