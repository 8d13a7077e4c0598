#include "layout/columnsplit/lines/space_checks.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {

bool IsPairJoinedByKnownGap(const ColumnContext& context, const LineGapPair& pair) {
  return AreRangesJoinedByKnownGap(context, pair.Left().index_range, pair.Right().index_range);
}

bool IsPairJoinedInFlow(const ColumnContext& context, const LineGapPair& pair) {
  return AreRangesJoinedInFlow(context, pair.Left().index_range, pair.Right().index_range);
}

bool DoPairIndexRangesMeet(const ColumnContext& context, const LineGapPair& pair) {
  return DoIndexRangesMeet(pair.Left().index_range, pair.Right().index_range) ||
         IsPairJoinedByKnownGap(context, pair);
}

bool IsPairInterleavedWithLine(const ColumnContext& context, const LineGapPair& pair) {
  if (DoPairIndexRangesMeet(context, pair)) return true;
  CJXQDFLR_IntRange both = pair.Left().index_range;
  both.Union(pair.Right().index_range);
  return std::ranges::any_of(pair.line->items, [&](const LineItem& item) {
    return &item != &pair.Left() && &item != &pair.Right() && item.index_range.HasLength() &&
           (both.ContainsValue(item.index_range.begin) || both.ContainsValue(item.index_range.end - 1));
  });
}

bool IsPairJoinedOrRObjSuc(const ColumnContext& context, const LineGapPair& pair) {
  return IsPairJoinedByKnownGap(context, pair) || TestInlineGap(context, pair, SpaceKind::kReadsOn);
}

bool IsContinuingTextPair(const ColumnContext& context, const LineGapPair& pair) {
  const LineItem &left = pair.Left(), &right = pair.Right();
  if (!IsPairJoinedInFlow(context, pair) ||
      std::fabs(left.last_font_size - right.first_font_size) > kSameFontSize ||
      !RangeListsCorrespond(left.profile, right.profile, Counts::kMustBeEqual, 0.75f, Unmatched::kRefused)) {
    return false;
  }
  return !left.text.IsEmpty() && !right.text.IsEmpty() &&
         (left.FirstChar() == right.FirstChar() || left.LastChar() == right.LastChar());
}

bool IsSemanticSucInlineGapPair(const ColumnContext& context, const LineGapPair& pair) {
  return TestInlineGap(context, pair, SpaceKind::kSameText);
}

bool IsBracketOrDigitBreak(const ColumnContext& context, const LineGapPair& pair) {
  constexpr CharSet kBrackets = U"（）()";
  const char16_t last = pair.Left().LastChar(), first = pair.Right().FirstChar();
  if (kBrackets(last) || kBrackets(first)) return true;
  if (pair.Range().Length() >= 1.5f * pair.line->font_size && !IsPairJoinedInFlow(context, pair))
    return false;
  return IsPunctuationOrEnclosedNumberChar(last) || IsPunctuationOrEnclosedNumberChar(first);
}

bool IsBracketedLineTail(const ColumnContext&, const LineGapPair& pair) {
  const std::vector<LineItem>& items = pair.line->items;
  if (!IsOpenPunctuation(pair.Right().FirstChar()) || !IsClosePunctuation(items.back().LastChar())) {
    return false;
  }
  CJXQ_WideString tail;
  for (size_t i = pair.index + 1; i < items.size(); ++i) tail.append(items[i].text);
  return tail.GetLength() < 3 || std::none_of(tail.begin() + 1, tail.end() - 1, [](char16_t c) {
           return IsOpenPunctuation(c) || IsClosePunctuation(c);
         });
}

bool IsBracketedTailWithoutDelmGap(const ColumnContext& context, const LineGapPair& pair) {
  return IsBracketedLineTail(context, pair) && !TestInlineGap(context, pair, SpaceKind::kPartsTexts);
}

bool AreGapSidesApartInOrder(const ColumnContext& context, const LineGapPairs& pairs) {
  if (pairs.size() < 2) return false;
  CJXQDFLR_IntRange left, right;
  for (const LineGapPair& pair : pairs) {
    if (IsPairJoinedByKnownGap(context, pair)) return false;
    left.Union(pair.Left().index_range);
    right.Union(pair.Right().index_range);
  }
  return left.HasLength() && right.HasLength() && !left.Intersects(right);
}

}  // namespace layout::ColumnSplit
