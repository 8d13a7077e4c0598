/*
 * Turns thin strokes into rows of pixel spans, groups rows with like spans into blocks, and makes
 * the blocks fit each other. CollectBorderEntries comes first, and BuildBorderBlocks works on its
 * spans. After that either FindStackedHeader yields a header for WidenHeaderSpans, or
 * WidenBlockLayouts and then MergeContainedBlocks bring equal blocks together. Spans are compared
 * in pixels, but whether one may grow is decided on the page, against the gaps in the text. The
 * link between the two is the table of page coordinates by pixel column, so a span can grow only
 * if both of its ends are in it.
 */
#include "layout/generators/tables/fill/borderless/column_blocks.h"

#include <algorithm>

namespace layout {
namespace {

constexpr float kNearlyInside = 0.9f;

CJXQDFLR_FloatRange AsFloats(CJXQDFLR_IntRange range) {
  return {static_cast<float>(range.begin), static_cast<float>(range.end)};
}

// Also a span that sticks out a little.
bool LiesWithin(CJXQDFLR_IntRange outer, CJXQDFLR_IntRange inner) {
  return FloatRangesOverlapByRatio(AsFloats(outer), AsFloats(inner), kNearlyInside);
}

// ---- Strokes

struct Edges {
  void Add(float place) { places.push_back(place); }
  // Needs at least one place, as it divides by their number. Every entry made here gets one when
  // it is created.
  float Mean() const {
    float sum = 0;
    for (const float place : places) sum += place;
    return sum / static_cast<float>(places.size());
  }

  std::vector<float> places;
};

struct CollectedStrokes {
  // Points into the strokes of the caller, so it must not outlive the call that fills it.
  SpanTable<std::vector<const GridPlace*>> rows;
  // Left and right edges share a column: where one stroke ends and the next begins, both are
  // averaged.
  std::map<int, Edges> edges;
};

// Strokes that touch in the picture, though they are apart on the page, have been taken for one.
CJXQDFLR_IntRangeSet SplitJoinedSpan(CJXQDFLR_IntRange span, const std::vector<const GridPlace*>& strokes,
                                     std::map<int, Edges>& edges) {
  constexpr int kWide = 10, kNarrow = 4;  // pixels
  constexpr float kApart = 1;             // points
  std::vector<const GridPlace*> inside;
  for (const GridPlace* stroke : strokes) {
    if (span.Contains(stroke->box.Columns())) inside.push_back(stroke);
  }
  const auto columns = [](const GridPlace* stroke) {
    return std::pair(stroke->box.x, stroke->box.Columns().end);
  };
  // Strokes drawn twice over the same columns are reduced to one, or a copy would stand between a
  // stroke and its true neighbour.
  std::ranges::stable_sort(inside, {}, columns);
  const auto repeated = std::ranges::unique(inside, {}, columns);
  inside.erase(repeated.begin(), repeated.end());
  if (span.Length() < kWide || inside.size() < 2) return {span};

  CJXQDFLR_IntRangeSet split;
  for (size_t i = 0; i < inside.size(); ++i) {
    const GridPlace& stroke = *inside[i];
    CJXQDFLR_IntRange part = stroke.box.Columns();
    const GridPlace* const next = i + 1 < inside.size() ? inside[i + 1] : nullptr;
    // Two strokes are parted when each is at least four pixels wide, they meet in the picture, and
    // a point or more lies between them on the page.
    if (next && part.Length() >= kNarrow && next->box.width >= kNarrow && next->box.x == part.end &&
        next->rect.left - stroke.rect.right >= kApart) {
      for (const float place : std::vector(edges[part.end].places)) {
        // The end is about to move one pixel to the left, and SpanToPageRange must find a
        // coordinate there too. Only the right edge of this stroke is copied, not the left edge of
        // its neighbour.
        if (FloatNearlyEqual(place, stroke.rect.right)) edges[part.end - 1].Add(place);
      }
      // Leaves one free pixel, so the set doesn't join the parts again: strokes 10 to 20 and 20 to
      // 30 become 10 to 19 and 20 to 30.
      --part.end;
    }
    split.Insert(part);
  }
  return split;
}

}  // namespace

std::optional<BorderEntries> CollectBorderEntries(std::span<const GridPlace> strokes,
                                                  const PixelRect& region) {
  BorderEntries entries;
  CollectedStrokes collected;
  for (const GridPlace& stroke : strokes) {
    const PixelRect& box = stroke.box;
    const CJXQDFLR_IntRange rows = box.Rows();
    // Strokes on the top row of the region belong to the line above it. One that starts left of
    // the region is dropped, while on the right one pixel of excess is allowed.
    if (region.Intersection(box).IsEmpty() || rows.ContainsValue(region.y) || box.x < region.x ||
        box.Columns().end > region.Columns().end + 1) {
      continue;
    }
    entries.spans[rows].Insert(box.Columns());
    entries.page_rows[rows].Union(stroke.rect.Vertical());
    collected.rows[rows].push_back(&stroke);
    collected.edges[box.x].Add(stroke.rect.left);
    collected.edges[box.Columns().end].Add(stroke.rect.right);
  }
  if (entries.spans.empty()) return std::nullopt;
  for (auto& [rows, spans] : entries.spans) {
    const std::vector<const GridPlace*>& row = collected.rows.at(rows);
    // More strokes than spans means that some were joined on insertion. Only rows one pixel high
    // are taken apart.
    if (rows.Length() > 1 || std::ssize(row) <= spans.Count()) continue;
    CJXQDFLR_IntRangeSet split;
    for (const CJXQDFLR_IntRange span : spans) split.AppendAll(SplitJoinedSpan(span, row, collected.edges));
    spans = split;
  }
  for (const auto& [column, places] : collected.edges) entries.columns[column] = places.Mean();
  return entries;
}

// ---- Blocks

BorderlessBlocks BuildBorderBlocks(const PixelRect& region, const SpanTable<CJXQDFLR_IntRangeSet>& rows) {
  // Alike means the same number of spans, each end at most one pixel off: 10 to 40 matches 11 to
  // 39.
  const auto are_alike = [](const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b) {
    return std::ranges::equal(a.Stored(), b.Stored(), [](CJXQDFLR_IntRange one, CJXQDFLR_IntRange other) {
      return std::abs(one.begin - other.begin) <= 1 && std::abs(one.end - other.end) <= 1;
    });
  };
  BorderlessBlocks blocks;
  for (const auto& [row, spans] : rows) {
    const CJXQDFLR_IntRange extent = spans.IntExtent();
    if (row.begin <= region.y || row.end > region.Rows().end + 1 || !extent.IsValid() ||
        extent.begin < region.x || extent.end > region.Columns().end + 1) {
      continue;
    }
    // Rows are compared with the spans of the block's first row, which never change here, so small
    // shifts can't add up from row to row.
    const auto block = std::ranges::find_if(
        blocks, [&](const BorderlessBlock& other) { return are_alike(other.spans, spans); });
    if (block == blocks.end()) {
      blocks.push_back({spans, {row}});
    } else {
      block->rows.Insert(row);
    }
  }
  return blocks;
}

CJXQDFLR_FloatRange BlockSurroundings::SpanToPageRange(CJXQDFLR_IntRange span) const {
  // The ends must match a known column exactly. Otherwise the range is empty, and callers test
  // HasLength before they use it.
  const auto begin = places.find(span.begin), end = places.find(span.end);
  if (begin == places.end() || end == places.end()) return {};
  return {begin->second, end->second};
}

// ---- A header over other blocks

std::optional<BorderlessBlock> FindStackedHeader(const PixelRect& region, const BorderlessBlocks& blocks) {
  constexpr float kWholeWidth = 0.9f;
  if (blocks.size() < 2) return std::nullopt;
  CJXQDFLR_IntRangeSet rows;
  for (const BorderlessBlock& block : blocks) rows.AppendAll(block.rows);
  if (rows.Count() < 2) return std::nullopt;
  const CJXQDFLR_IntRange top = rows.Front();
  const auto header = std::ranges::find_if(
      blocks, [&](const BorderlessBlock& block) { return block.rows.ContainsRange(top); });
  // A single stroke over more than nine tenths of the width, say 190 of 200 pixels, is a line
  // across the table and no title.
  if (header == blocks.end() || header->IsEmpty() ||
      (header->spans.Count() == 1 &&
       header->spans.At(0).Length() > static_cast<int>(kWholeWidth * static_cast<float>(region.width)))) {
    return std::nullopt;
  }
  const auto divides = [](const BorderlessBlock& block, CJXQDFLR_IntRange title) {
    CJXQDFLR_IntRangeSet parts;
    for (const CJXQDFLR_IntRange span : block.spans) {
      if (LiesWithin(title, span)) parts.Insert(span);
    }
    // One title with at least two spans below it is enough to make the whole top block a header.
    return parts.Count() >= 2;
  };
  for (const BorderlessBlock& block : blocks) {
    if (block.rows.Front().begin < top.begin) continue;
    for (const CJXQDFLR_IntRange title : header->spans) {
      if (divides(block, title)) return *header;
    }
  }
  return std::nullopt;
}

namespace {

enum class Narrow : uint8_t { kOneSide, kBothSides };  // must be narrow beside the stretch

// Whether a span may grow by the stretch `more` of the page. Text stands in between when a gap lies there.
bool MayGrowBy(const BlockSurroundings& text, const CJXQDFLR_FloatRange& more, Narrow narrow) {
  for (int i = 0; i < text.columns.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = text.columns.GapAt(i);
    if (!gap.Intersects(more)) continue;
    if (gap.Contains(more)) return true;
    // The stretch would pass a real gap and reach the text behind it.
    if (more.Contains(gap) && gap.Length() > text.pixel) return false;
    const float before = gap.lo - more.lo, behind = more.hi - gap.hi;
    // With a pixel of 1, a gap from 10 to 20 and a stretch from 8 to 15, 2 stick out before the
    // gap and nothing behind. That will do for kOneSide, but not for kBothSides.
    const bool is_narrow = narrow == Narrow::kOneSide ? before <= text.pixel || behind <= text.pixel
                                                      : before <= text.pixel && behind <= text.pixel;
    if (is_narrow && (before < text.pixel / 2 || behind < text.pixel / 2)) return true;
  }
  return false;
}

// The spans below that stick out of a title, but don't reach into the next one.
CJXQDFLR_IntRangeSet SpansBeyond(const CJXQDFLR_IntRangeSet& titles, int index,
                                 const CJXQDFLR_IntRangeSet& lower) {
  const CJXQDFLR_IntRange title = titles.At(index);
  // The gap after the title, or for the last title the one before it. A single title has neither,
  // hence the test for validity below.
  const CJXQDFLR_IntRange gap = titles.GapAt(index + 1 < titles.Count() ? index : index - 1);
  CJXQDFLR_IntRangeSet beyond;
  for (const CJXQDFLR_IntRange span : lower) {
    const bool bridges = gap.IsValid() && span.begin <= gap.begin && span.end >= gap.end;
    // Tests the pixel just outside either edge. For a title from 20 to 50 with the next at 60, a
    // span from 15 to 30 sticks out, while one from 45 to 65 bridges the gap and is left out.
    const bool crosses_edge =
        span.Contains({title.begin - 1, title.begin}) || span.Contains({title.end, title.end + 1});
    if (!bridges && crosses_edge) beyond.Insert(span);
  }
  return beyond;
}

}  // namespace

void WidenHeaderSpans(const BlockSurroundings& text, const BorderlessBlocks& blocks,
                      BorderlessBlock& header) {
  CJXQDFLR_IntRangeSet lower;
  for (const BorderlessBlock& block : blocks) {
    if (block.rows.Front().begin > header.rows.Front().begin) lower.AppendAll(block.spans);
  }
  // A copy, so that each title is judged by the original gaps and not by neighbours already
  // widened.
  const CJXQDFLR_IntRangeSet titles = header.spans;
  for (int i = 0; i < titles.Count(); ++i) {
    const CJXQDFLR_IntRangeSet beyond = SpansBeyond(titles, i, lower);
    CJXQDFLR_IntRange title = titles.At(i);
    const CJXQDFLR_FloatRange own = text.SpanToPageRange(title);
    if (beyond.IsEmpty() || !own.HasLength()) continue;
    const CJXQDFLR_IntRange first = beyond.Front(), last = beyond.Back();
    const CJXQDFLR_FloatRange left = text.SpanToPageRange(first), right = text.SpanToPageRange(last);
    const int columns = text.columns.Count();
    // Pixels and page must agree that the span below starts further left. Without text nothing
    // stands in the way; nor does a single column of text that starts right of the title's edge.
    if (first.begin < title.begin && left.HasLength() && left.lo < own.lo &&
        (columns == 0 || (columns == 1 && text.columns.At(0).lo > own.lo) ||
         MayGrowBy(text, {left.lo, own.lo}, Narrow::kOneSide))) {
      title.begin = first.begin;
    }
    if (last.end > title.end && right.HasLength() && right.hi > own.hi &&
        (columns == 0 || (columns == 1 && right.hi > text.columns.At(0).hi) ||
         MayGrowBy(text, {own.hi, right.hi}, Narrow::kBothSides))) {
      title.end = last.end;
    }
    header.spans.SetAt(i, title);
  }
}

// ---- Blocks that agree

namespace {

// All of the text is covered, but for slivers at the sides.
bool CoversText(const BlockSurroundings& text, const CJXQDFLR_FloatRange& range) {
  return FloatRangesOverlapByRatio(range, text.columns.Extent(), 0.95f);
}

bool MayWidenToUnion(const BlockSurroundings& text, CJXQDFLR_IntRange span, CJXQDFLR_IntRange wider) {
  const CJXQDFLR_FloatRange outer = text.SpanToPageRange(wider), inner = text.SpanToPageRange(span);
  if (!outer.HasLength() || !inner.HasLength() || !outer.Contains(inner)) return false;
  // Without text, or when the wider span covers nearly all of it, the gaps don't matter.
  if (text.columns.IsEmpty() || CoversText(text, outer)) return true;
  CJXQDFLR_RangeList columns;
  for (const CJXQDFLR_FloatRange column : text.columns) {
    if (column.Intersects(outer)) columns.InsertRange(column);
  }
  const auto crosses_gap = [&](const CJXQDFLR_FloatRange& more) {
    for (int i = 0; i < columns.GapCount(); ++i) {
      const CJXQDFLR_FloatRange gap = columns.GapAt(i);
      if (gap.Length() > text.pixel && FloatRangesOverlapByRatio(more, gap, kNearlyInside)) return true;
    }
    return false;
  };
  // Growth by a single pixel on a side isn't checked. From two pixels on, the stretch must not
  // cover a gap wider than a pixel between columns that the wider span touches.
  return !(span.begin - wider.begin >= 2 && crosses_gap({outer.lo, inner.lo})) &&
         !(wider.end - span.end >= 2 && crosses_gap({inner.hi, outer.hi}));
}

bool MayWidenToSpan(const BlockSurroundings& text, CJXQDFLR_IntRange span, CJXQDFLR_IntRange wider) {
  const CJXQDFLR_FloatRange outer = text.SpanToPageRange(wider), inner = text.SpanToPageRange(span);
  if (!outer.HasLength() || !inner.HasLength() || !outer.Contains(inner)) return false;
  const auto lies_in_gap = [&](const CJXQDFLR_FloatRange& more) {
    return text.columns.FindContainingGap(more) >= 0;
  };
  // Stricter than MayWidenToUnion: on both sides the added stretch has to lie inside one gap of
  // the text.
  return text.columns.IsEmpty() || CoversText(text, outer) ||
         (lies_in_gap({outer.lo, inner.lo}) && lies_in_gap({inner.hi, outer.hi}));
}

// The span of the set that holds another one and is not the same; null without any.
CJXQDFLR_IntRange WiderSpan(const CJXQDFLR_IntRangeSet& spans, CJXQDFLR_IntRange span) {
  for (const CJXQDFLR_IntRange other : spans.Stored()) {
    if (other.Contains(span)) return other == span ? CJXQDFLR_IntRange{} : other;
  }
  return {};
}

}  // namespace

void WidenBlockLayouts(const BlockSurroundings& text, BorderlessBlocks& blocks) {
  if (blocks.size() < 2) return;
  CJXQDFLR_IntRangeSet all;
  for (const BorderlessBlock& block : blocks) all.AppendAll(block.spans);
  for (BorderlessBlock& block : blocks) {
    // Collected in a new set, since several spans may widen to the same one.
    CJXQDFLR_IntRangeSet widened;
    for (const CJXQDFLR_IntRange span : block.spans) {
      const CJXQDFLR_IntRange wider = WiderSpan(all, span);
      widened.Insert(wider.IsValid() && MayWidenToUnion(text, span, wider) ? wider : span);
    }
    block.spans = widened;
  }
  // The second pass compares with each other block in turn and changes spans in place, so later
  // blocks already see the wider ones.
  for (BorderlessBlock& block : blocks) {
    for (const BorderlessBlock& other : blocks) {
      for (int i = 0; &other != &block && i < block.spans.Count(); ++i) {
        const CJXQDFLR_IntRange span = block.spans.At(i), wider = WiderSpan(other.spans, span);
        if (wider.IsValid() && MayWidenToSpan(text, span, wider)) block.spans.SetAt(i, wider);
      }
    }
  }
}

// The surviving block keeps its spans, so one sweep finds all.
void MergeContainedBlocks(BorderlessBlocks& blocks) {
  const auto belongs_to = [](const BorderlessBlock& inner, const BorderlessBlock& outer) {
    return std::ranges::all_of(inner.spans.Stored(), [&](CJXQDFLR_IntRange span) {
      return std::ranges::any_of(outer.spans.Stored(), [&](CJXQDFLR_IntRange other) {
        // Every inner span needs an outer one at most a pixel larger on each side, but outer spans
        // may be left over: 10 to 40 alone belongs to 10 to 41 and 50 to 80.
        return other.Contains(span) && span.begin - other.begin <= 1 && other.end - span.end <= 1;
      });
    });
  };
  for (size_t outer = 0; outer < blocks.size(); ++outer) {
    for (size_t inner = 0; inner < blocks.size();) {
      if (inner == outer || !belongs_to(blocks[inner], blocks[outer])) {
        ++inner;
        continue;
      }
      blocks[outer].rows.AppendAll(blocks[inner].rows);
      blocks.erase(blocks.begin() + static_cast<ptrdiff_t>(inner));
      // Erasing an earlier block moves the outer one down by one, so its index follows: with outer
      // at 2 and inner at 0, outer becomes 1. The inner index stays, as the next block has moved
      // into its place.
      outer -= inner < outer;
    }
  }
}

}  // namespace layout
