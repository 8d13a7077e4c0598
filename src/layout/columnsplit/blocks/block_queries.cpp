/*
 * Answers questions about the blocks of a region, on either axis. Most lookups turn a range into
 * an index in the strips that the context keeps for an axis, and return pointers into those
 * strips. Neighbours follow the order of that list, which may run from high to low coordinates.
 * Questions about the inside of a block go through Divided, which supplies its pieces; a piece has
 * the other axis, so its extent lies across the block and its profiles lie along it. Several tests
 * scale their tolerances with the context's smallest unit.
 */
#include "layout/columnsplit/blocks/block_queries.h"

#include <ranges>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/rules/rule_band.h"
#include "layout/elements/ink/element_color.h"

namespace layout::ColumnSplit {
namespace {

// The strip that a walk from `from` meets first, itself included; may lie outside the list.
int FirstFrom(const CJXQDFLR_RangeList& ranges, const CJXQDFLR_FloatRange& from, Neighbour side) {
  // Both searches need strips sorted in list order; with `forward` unset the list runs from high
  // to low. Touching does not count as meeting. For strips [0,10], [12,20], [25,30] and the gap
  // [10,12], kAfter gives index 1 and kBefore index 0. At the ends the result is -1 or the count,
  // which BlockAt turns into null.
  const auto lies_before = [&](int i) {
    const CJXQDFLR_FloatRange range = ranges.At(i);
    return ranges.forward ? !(range.hi > from.lo) : !(from.hi > range.lo);
  };
  const auto starts_before_end = [&](int i) {
    const CJXQDFLR_FloatRange range = ranges.At(i);
    return ranges.forward ? from.hi > range.lo : range.hi > from.lo;
  };
  const auto indices = std::views::iota(0, ranges.Count());
  if (side == Neighbour::kAfter) return *std::ranges::partition_point(indices, lies_before);
  return *std::ranges::partition_point(indices, starts_before_end) - 1;
}

const ColumnBlock* BlockAt(const ColumnStrips& strips, int index) {
  return index >= 0 && index < strips.Count() ? &strips.items[index] : nullptr;
}

// A step in list order, not in coordinates.
int Step(Neighbour side) { return side == Neighbour::kAfter ? 1 : -1; }

// How near the content on one side of a gap comes to it within `cross_span`. Where there is none, the region
// ends.
CJXQDFLR_FloatRange GetBlockEdgeInSpan(const ColumnContext& context, const ColumnBlock& block,
                                       const CJXQDFLR_FloatRange& cross_span, Neighbour side) {
  // The walk starts at the block's own extent, so the block itself is tried first and those
  // farther from the gap after it.
  const ColumnBlock* found =
      FindBlockFromGapSide(context, block.extent, block.axis, side, [&](const ColumnBlock& candidate) {
        return RangesOverlap(candidate.cross_extent, cross_span, Touching::DoesNotCount);
      });
  if (!found) {
    const CJXQDFLR_FloatRange region = Along(context.box, block.axis);
    // In a list that runs from high to low, "after" means lower coordinates, so the region then
    // ends at its low edge. The edge is returned as a range without length.
    const bool is_forward = GapContextRangesForAxis(context, block.axis).forward;
    return CJXQDFLR_FloatRange::At(is_forward == (side == Neighbour::kAfter) ? region.hi : region.lo);
  }
  const ColumnBlock& divided = Divided(context, *found);
  // Stays invalid if the span falls between two pieces, although the block as a whole reaches over
  // it.
  CJXQDFLR_FloatRange content;
  for (const ColumnBlock& piece : divided.sub_blocks) {
    if (RangesOverlap(piece.extent, cross_span, Touching::DoesNotCount)) content.Union(piece.cross_extent);
  }
  return content;
}

// Adds to what is covered already, so one query can gather over several blocks.
void AddSelected(const ColumnBlock& piece, ProfileQuery& query) {
  if (query.text) query.covered.AddAll(piece.text_profile);
  if (query.graphics) query.covered.AddAll(piece.graphic_profile);
  if (query.lines) query.covered.AddAll(piece.line_profile);
}

bool AsksForSomething(const ProfileQuery& query) {
  return query.probe.IsValid() && (query.text || query.graphics || query.lines);
}

}  // namespace

// ---- Which blocks?

std::span<const ColumnBlock> CollectBlocksOverlapping(const ColumnContext& context,
                                                      const CJXQDFLR_FloatRange& range, Axis axis) {
  return GapContextStrips(context, axis).Over(range);
}

const ColumnBlock* FindSingleBlockOverlapping(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                              Axis axis) {
  const std::span<const ColumnBlock> blocks = CollectBlocksOverlapping(context, range, axis);
  return blocks.size() == 1 ? blocks.data() : nullptr;
}

bool ForAllBlocksOverlapping(const ColumnContext& context, const CJXQDFLR_FloatRange& range, Axis axis,
                             base::FunctionRef<bool(const ColumnBlock&)> test) {
  const std::span<const ColumnBlock> blocks = CollectBlocksOverlapping(context, range, axis);
  // all_of is true for an empty list, hence the separate check. It stops at the first block that
  // fails, so a test that collects something must return true to be called for the rest.
  return !blocks.empty() && std::ranges::all_of(blocks, [&](const ColumnBlock& block) {
    const ColumnBlock& divided = Divided(context, block);
    return test(divided);
  });
}

CJXQDFLR_RangeList BuildOverlappingBlockProfile(const ColumnContext& context,
                                                const CJXQDFLR_FloatRange& range, Axis axis) {
  CJXQDFLR_RangeList covered;
  for (const ColumnBlock& block : CollectBlocksOverlapping(context, range, axis)) {
    // The direction has to be set before the first ranges go in. A block with an empty profile
    // leaves the list empty, and the next block sets it again.
    if (covered.IsEmpty()) covered.forward = block.profile.forward;
    covered.AddAll(block.profile);
  }
  return covered;
}

const ColumnBlock* FindAdjacentBlock(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                     Axis axis, Neighbour side) {
  const ColumnStrips& strips = GapContextStrips(context, axis);
  // The indices are half open: if strips 2 and 3 are met, `met` is 2 to 4, so the neighbours are
  // strip 4 after and strip 1 before.
  const CJXQDFLR_IntRange met = IndicesOver(strips.ranges, range);
  if (!met.HasLength()) return nullptr;
  return BlockAt(strips, side == Neighbour::kAfter ? met.end : met.begin - 1);
}

const ColumnBlock* FindBlockBesideProbe(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                        Axis axis, Neighbour side) {
  const ColumnStrips& strips = GapContextStrips(context, axis);
  // Unlike FindAdjacentBlock, this needs one strip that holds the range, and counts from there.
  const int holder = strips.Find(range);
  return holder < 0 ? nullptr : BlockAt(strips, holder + Step(side));
}

const ColumnBlock* FindBlockBesideBlock(const ColumnContext& context, const ColumnBlock& block,
                                        Neighbour side) {
  // Looked up by extent, so `block` may be a copy, as long as a strip holds its extent.
  return FindBlockBesideProbe(context, block.extent, block.axis, side);
}

const ColumnBlock* FindBlockFromGapSide(const ColumnContext& context, const CJXQDFLR_FloatRange& from,
                                        Axis axis, Neighbour side,
                                        base::FunctionRef<bool(const ColumnBlock&)> test) {
  if (!from.IsValid()) return nullptr;
  const ColumnStrips& strips = GapContextStrips(context, axis);
  // Ends when BlockAt returns null past either end of the list. Started from a gap, the walk
  // begins with the strip next to it; started from a strip, with that strip.
  for (int i = FirstFrom(strips.ranges, from, side); const ColumnBlock* block = BlockAt(strips, i);
       i += Step(side)) {
    if (test(*block)) return block;
  }
  return nullptr;
}

const ColumnBlock* FindBlockCoveringCrossSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& from,
                                              Axis axis, Neighbour side,
                                              const CJXQDFLR_FloatRange& cross_span) {
  // Blocks that reach over a part of the span are passed by: for [10,50], a block over [10,40] is
  // skipped and one over [0,60] is taken.
  return FindBlockFromGapSide(context, from, axis, side, [&](const ColumnBlock& block) {
    return block.cross_extent.Contains(cross_span);
  });
}

CJXQDFLR_FloatRange GetBlocksSpan(std::span<const ColumnBlock> blocks) {
  CJXQDFLR_FloatRange span;
  for (const ColumnBlock& block : blocks) span.Union(block.cross_extent);
  return span;
}

// ---- Two blocks

float GetCommonFontSize(const ColumnBlock& a, const ColumnBlock& b, float fallback) {
  constexpr float kClearlyLarger = 2;  // points
  const auto [smaller, larger] = std::minmax(a.font_size, b.font_size);
  const auto is_mostly_graphic = [](const ColumnBlock& block) {
    return GraphicElementShare(block.elements, block.font_size, /*recognised_only=*/false) > 0.67f;
  };
  // A smaller size near zero says nothing, so the larger one is taken. Otherwise it takes a
  // difference of more than 2 points and one mostly graphic block, whichever of the two: 9 and 12
  // then give 12, while 9 and 11 still give 9. If both sizes are near zero, the fallback is
  // returned.
  const bool take_larger = smaller <= kEpsilon || (larger - smaller > kClearlyLarger &&
                                                   (is_mostly_graphic(a) || is_mostly_graphic(b)));
  const float size = take_larger ? larger : smaller;
  return size > kEpsilon ? size : fallback;
}

bool AreBlocksLineAligned(const ColumnBlock& a, const ColumnBlock& b, float overlap,
                          const LineAlignment& how) {
  if (how.check_sizes) {
    const auto [smaller, larger] = std::minmax(a.font_size, b.font_size);
    // 8 and 16 points pass, 8 and 17 don't. A size near zero fails as well.
    if (smaller < kEpsilon || larger > 2 * smaller) return false;
  }
  // Copies, since they are trimmed and perhaps swapped below.
  CJXQDFLR_RangeList lines_a = a.GetProfile(how.profile), lines_b = b.GetProfile(how.profile);
  if (lines_a.IsEmpty() || lines_b.IsEmpty()) {
    // With one side empty there is nothing to compare: two empty profiles agree, a single one only
    // if lines may go unmatched.
    return how.allow_unmatched || lines_a.IsEmpty() == lines_b.IsEmpty();
  }
  // Drops slivers below a fifth of the font size, 2 points at size 10, which would otherwise count
  // as lines. Each list is trimmed by its own block's size, so this comes before the swap.
  lines_a.RemoveShorterThan(0.2f * a.font_size);
  lines_b.RemoveShorterThan(0.2f * b.font_size);
  if (lines_b.Count() < lines_a.Count()) std::swap(lines_a, lines_b);
  return RangeListsCorrespond(lines_a, lines_b, how.same_count ? Counts::kMustBeEqual : Counts::kMayDiffer,
                              overlap, how.allow_unmatched ? Unmatched::kAllowed : Unmatched::kRefused);
}

bool BlocksShareRows(const ColumnBlock& a, const ColumnBlock& b) {
  // Profiles lie across the axis, so a common stretch means a common line. The last case is for
  // blocks whose parts interleave without meeting: [0,10] and [20,30] in one, [12,18] in the
  // other. They count if their index ranges are disjoint.
  return a.extent.Intersects(b.extent) || !IntersectRangeLists(a.profile, b.profile).IsEmpty() ||
         (RangesOverlap(a.cross_extent, b.cross_extent, Touching::Counts) &&
          !a.index_range.Intersects(b.index_range));
}

bool SubBlocksLineAligned(const ColumnContext& context, const ColumnBlock& block, float overlap) {
  const ColumnBlock& divided = Divided(context, block);
  // Compares each piece with the one before it, not all pairs. Lines may lack a counterpart, and
  // fewer than two pieces pass.
  for (size_t i = 1; i < divided.sub_blocks.size(); ++i) {
    if (!AreBlocksLineAligned(divided.sub_blocks[i - 1], divided.sub_blocks[i], overlap,
                              {.allow_unmatched = true})) {
      return false;
    }
  }
  return true;
}

bool IsRowWiseReadingAcrossSpan(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                                const CJXQDFLR_FloatRange& probe) {
  if (a.axis == Axis::X) return false;
  const ColumnBlock& whole_a = Divided(context, a);
  const ColumnBlock& whole_b = Divided(context, b);

  // What stands before the probe goes into sides[0], what follows it into sides[1], over both
  // bands. Say the left pieces hold indices 0-3 in `a` and 3-6 in `b`, the right ones 6-8 and
  // 8-10: the sides are 0-6 and 6-10, disjoint, so the answer is yes. Written line by line, as 0-3
  // and 6-9 on the left, 3-6 and 9-12 on the right, they are 0-9 and 3-12, which overlap.
  CJXQDFLR_IntRange sides[2];
  bool has_piece_a = false, has_piece_b = false;
  for (const Neighbour side : {Neighbour::kBefore, Neighbour::kAfter}) {
    // An index found in the profile is used for sub_blocks too, so the two must match one to one.
    const int index_a = RangeListFindAdjacent(whole_a.profile, probe, side);
    const int index_b = RangeListFindAdjacent(whole_b.profile, probe, side);
    CJXQDFLR_IntRange& indices = sides[side == Neighbour::kAfter];
    if (index_a >= 0) indices.Union(whole_a.sub_blocks[index_a].index_range);
    if (index_b >= 0) indices.Union(whole_b.sub_blocks[index_b].index_range);
    has_piece_a |= index_a >= 0;
    has_piece_b |= index_b >= 0;
    // On each side the piece of `a` must end before that of `b` begins, so the caller has to pass
    // the band written earlier as `a`.
    if (index_a >= 0 && index_b >= 0 &&
        whole_b.sub_blocks[index_b].index_range.begin < whole_a.sub_blocks[index_a].index_range.end) {
      return false;
    }
  }
  // A band may lack a piece on one side, but not on both, and neither side may be empty. Which
  // side was written first is not asked.
  return has_piece_a && has_piece_b && sides[0].HasLength() && sides[1].HasLength() &&
         !sides[0].Intersects(sides[1]);
}

bool AreBlockPartsJoinableInSpan(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                                 const CJXQDFLR_FloatRange& probe) {
  if (a.axis == Axis::X) return false;
  // Unites the indices of the pieces over the probe into one range. It stays without length if the
  // block has none there.
  const auto indices_over_probe = [&](const ColumnBlock& block) {
    const ColumnBlock& divided = Divided(context, block);
    const CJXQDFLR_IntRange pieces = IndicesOver(divided.profile, probe);
    CJXQDFLR_IntRange indices;
    for (int i = pieces.begin; i < pieces.end; ++i) indices.Union(divided.sub_blocks[i].index_range);
    return indices;
  };
  const CJXQDFLR_IntRange indices_a = indices_over_probe(a);
  return AreRangesJoinableByGap(context, indices_a, indices_over_probe(b));
}

// ---- Gaps between blocks

CJXQDFLR_FloatRange GetNeighbourGapInSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                                          const CJXQDFLR_FloatRange& cross_span, Axis axis) {
  const ColumnStrips& strips = GapContextStrips(context, axis);
  // Gap i lies between strips i and i + 1, so `before + 1` exists whenever a gap was found.
  const int before = strips.FindGap(gap);
  if (before < 0) return {};
  // Each edge may come from a block farther off, if the neighbour has nothing within the span.
  // Content over [0,8] on one side and [15,20] on the other gives the gap [8,15], even where the
  // whole blocks stand closer.
  const CJXQDFLR_FloatRange edge_before =
      GetBlockEdgeInSpan(context, strips.items[before], cross_span, Neighbour::kBefore);
  const CJXQDFLR_FloatRange edge_after =
      GetBlockEdgeInSpan(context, strips.items[before + 1], cross_span, Neighbour::kAfter);
  if (!edge_before.IsValid() || !edge_after.IsValid()) return {};
  return FloatRangeGapBetween(edge_before, edge_after);
}

bool IsFontSizeChangeAtGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap, Axis axis,
                           float difference) {
  const ColumnStrips& strips = GapContextStrips(context, axis);
  const int before = gap.HasLength() ? strips.FindGap(gap) : -1;
  if (before < 0) return false;
  const ColumnBlock &a = strips.items[before], &b = strips.items[before + 1];
  // The blocks' own sizes are compared first; if they are closer than `difference`, the costlier
  // tests below are skipped.
  if (std::fabs(a.font_size - b.font_size) < difference) return false;

  SizeRange sizes_a, sizes_b;
  // The size ranges are used below even if a block is not uniform, so both calls are made before
  // either result is looked at.
  const bool is_uniform_a = AreElementSizesUniform(context, a.elements, a.font_size, &sizes_a);
  const bool is_uniform_b = AreElementSizesUniform(context, b.elements, b.font_size, &sizes_b);
  if (is_uniform_a && is_uniform_b) return true;
  // The ranges must lie apart by the whole difference: 14 to 16 against 9 to 11 passes for 3,
  // since 14 - 11 = 3. A largest size of 0 gives nothing to compare with.
  const auto is_larger = [&](const SizeRange& large, const SizeRange& small) {
    return large.smallest - small.largest >= difference && small.largest > 0;
  };
  if (is_larger(sizes_a, sizes_b) || is_larger(sizes_b, sizes_a)) return true;
  if (context.edition() == Edition::Lite || axis == Axis::X) return false;

  // Blocks of mixed sizes may still change right at the gap, so the last step compares just the
  // two lines beside it. If a line or its size can't be had, the answer is no.
  const ColumnTextLine* line_before = FindLineAtPosition(context, gap, Neighbour::kBefore);
  const ColumnTextLine* line_after = FindLineAtPosition(context, gap, Neighbour::kAfter);
  if (!line_before || !line_after) return false;
  const std::optional<float> size_before = GetLineFontSize(context, *line_before);
  const std::optional<float> size_after = GetLineFontSize(context, *line_after);
  return size_before && size_after && std::fabs(*size_before - *size_after) >= difference;
}

CJXQDFLR_RangeList GetLargeGapRanges(const ColumnContext& context) {
  CJXQDFLR_RangeList bands = GapContextRangesForAxis(context, Axis::Y);
  // The gaps to close are gathered first, since closing one at once would shift the indices of
  // those that follow.
  std::vector<int> closed;
  for (int i = 0; i < bands.GapCount(); ++i) {
    if (!IsLargeGapRelation(context, bands.GapAt(i))) closed.push_back(i);
  }
  RangeListMergeAtGaps(bands, closed);
  return bands;
}

bool HasFOGapBetweenLines(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                          const CJXQDFLR_RangeList& column_gaps) {
  const CJXQDFLR_FloatRange between = FloatRangeGapBetween(a.extent, b.extent);
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  // The lines of the context share their indices with these ranges: `above` is the line before the
  // gap and `above + 1` the one after it.
  const int above = IndexOfGapHolding(lines, between);
  if (above < 0) return false;

  const PlainLineBox upwards = FindFirstPlainLineBox(context, context.lines[above], Neighbour::kBefore);
  const PlainLineBox downwards = FindFirstPlainLineBox(context, context.lines[above + 1], Neighbour::kAfter);
  if (!upwards.is_closed && !downwards.is_closed) return false;
  // The stretch reached by both walks, cut to the two bands so that text outside them has no say.
  const CJXQDFLR_FloatRange band =
      upwards.extent.United(downwards.extent).Intersection(a.extent.United(b.extent));
  const CJXQDFLR_RangeList text = BuildLineRangesInSpan(context, band);
  const CJXQDFLR_FloatRange envelope = text.Extent();
  // A column gap parts the text if it lies within the text's reach and no single stretch of text
  // holds it. With text over [50,200] and [220,400], the gap [205,215] does so; [410,420] lies
  // outside and doesn't.
  const auto parts_text = [&](const CJXQDFLR_FloatRange& gap) {
    return envelope.Contains(gap) && !text.ContainsRange(gap);
  };
  return std::ranges::any_of(column_gaps, parts_text) && !IsDelmGapRelation(context, between) &&
         WereWrittenAsGroup(context, between);
}

// ---- Graphics in and behind a block

bool CollectSubBlockProfiles(const ColumnBlock& block, CJXQDFLR_RangeList& covered) {
  // True on both paths, so that ForAllBlocksOverlapping goes on to the next block. The pieces are
  // read directly, so the block must be divided already, as it is there.
  if (!HasGraphicsOrRules(block)) return true;
  for (const ColumnBlock& piece : block.sub_blocks) {
    covered.AddAll(piece.graphic_profile);
    covered.AddAll(piece.line_profile);
  }
  return true;
}

bool CollectSubBlockProfilesInSpan(const ColumnBlock& block, ProfileQuery& query) {
  if (!AsksForSomething(query)) return false;
  // Finding no piece over the probe is no failure: the result is still true, and nothing is added.
  for (const ColumnBlock& piece : block.sub_blocks) {
    if (RangesOverlap(piece.extent, query.probe, Touching::DoesNotCount)) AddSelected(piece, query);
  }
  return true;
}

bool CollectSubBlockProfilesAt(const ColumnBlock& block, ProfileQuery& query) {
  if (!AsksForSomething(query)) return false;
  const std::vector<ColumnBlock>& pieces = block.sub_blocks;
  // Takes the pieces to run from low to high. With pieces [0,10] and [20,30], a probe [12,15]
  // finds the second and then steps back to the first, while [12,22] stays with the second. Before
  // the first piece the first counts; past the last one nothing is added.
  auto piece =
      std::ranges::find_if(pieces, [&](const ColumnBlock& p) { return p.extent.hi >= query.probe.lo; });
  if (piece == pieces.end()) return true;
  // Between two pieces, the first of them counts.
  if (query.probe.hi < piece->extent.lo && piece != pieces.begin()) --piece;
  AddSelected(*piece, query);
  return true;
}

bool IsBlockUnderlaidByGraphics(const ColumnContext& context, const ColumnBlock& block) {
  // Coloured graphics are projected on both axes, and each projection is tested by itself.
  // `across` takes the direction of the block's profile, with which it is compared below.
  CJXQDFLR_RangeList along, across(block.profile.forward);
  for (const CJXQDFLR_ContentElement* element : block.graphic_elements) {
    if (!GetElementColor(*element)) continue;
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    along.InsertRange(Along(box, block.axis));
    across.InsertRange(Across(box, block.axis));
  }
  if (along.IsEmpty() || across.IsEmpty()) return false;

  // With a unit of 10 the tolerance is 2: graphics behind a block over [100,200] must reach from
  // 102 or less to 198 or more, with no gap wider than 2 between them.
  const float tolerance = 0.2f * GetContextMinUnit(context);
  return along.ExtremeGap(Extreme::kLargest) <= tolerance &&
         along.Extent().Contains(block.extent.Deflate(tolerance, tolerance)) &&
         RangeListCoversAll(across, block.profile, tolerance);
}

std::optional<Argb> GetHighlightColorInSpan(const ColumnContext& context, const ColumnBlock& block,
                                            const CJXQDFLR_FloatRange& probe) {
  // Has to come before the loop, which reads the highlights from local_answers. The first one that
  // overlaps the probe gives the colour.
  if (!Recognize(context, block, LocalQuestion::kHighlight, probe)) return std::nullopt;
  for (const Highlight& highlight : block.local_answers.highlights) {
    if (RangesOverlap(Across(highlight.box, block.axis), probe, Touching::DoesNotCount))
      return highlight.color;
  }
  return std::nullopt;
}

bool IsTextInsideGraphicFrames(const ColumnContext& context, const ColumnBlock& block) {
  const float tolerance = 0.25f * GetContextMinUnit(context);
  const CJXQDFLR_RangeList frames = GraphicsAndRulesOf(block);
  // Tested on both axes: first across the block, then along it within each block of the other axis
  // that it crosses. There only the ranges that meet this block's extent are compared. A block
  // without graphics or rules fails at once.
  return !frames.IsEmpty() && RangeListCoversAll(frames, block.text_profile, tolerance) &&
         std::ranges::all_of(CollectBlocksOverlapping(context, block.cross_extent, Other(block.axis)),
                             [&](const ColumnBlock& b) {
                               return RangeListCoversAll(RangesMeeting(GraphicsAndRulesOf(b), block.extent),
                                                         RangesMeeting(b.text_profile, block.extent),
                                                         tolerance);
                             });
}

bool IsGraphicDominatedBlock(const ColumnContext& context, const ColumnBlock& block) {
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_RangeList graphics = GraphicsAndRulesOf(block);
  // The tests that need no pieces come first. Both the content and the graphics must have a gap of
  // at least half a unit, and graphics must make up 55% of covered_length, which therefore has to
  // be measured by then.
  if (graphics.IsEmpty() || IsBelowOneAndQuarterOf(unit, block.extent.Length()) ||
      block.profile.ExtremeGap(Extreme::kLargest) < 0.5f * unit ||
      graphics.ExtremeGap(Extreme::kLargest) < 0.5f * unit ||
      graphics.TotalLength() < 0.55f * block.covered_length) {
    return false;
  }

  const ColumnBlock& divided = Divided(context, block);
  // The same share is asked for along the block's own axis, from the profiles of its pieces. One
  // stretch of graphics must also be 1.8 units long, 18 for a unit of 10.
  CJXQDFLR_RangeList graphics_along, all_along;
  for (const ColumnBlock& piece : divided.sub_blocks) {
    graphics_along.AddAll(GraphicsAndRulesOf(piece));
    all_along.AddAll(piece.profile);
  }
  return graphics_along.ExtremeLength(Extreme::kLargest) >= 1.8f * unit &&
         graphics_along.TotalLength() >= 0.55f * all_along.TotalLength();
}

bool IsNarrowRuleBlock(const ColumnContext& context, const ColumnBlock& block) {
  const float thickness = block.extent.Length();
  // The limit on thickness follows the unit between fixed bounds: 0.65 * 8 = 5.2 for a unit of 8,
  // but 2 for a unit of 2 and 6.5 for one of 12. The block must also be at least twice as long as
  // thick, have rules over 75% of covered_length, and meet exactly one rule band.
  return !block.line_elements.empty() &&
         thickness <= std::clamp(0.65f * GetContextMinUnit(context), 2.0f, 6.5f) &&
         block.line_profile.TotalLength() >= 0.75f * block.covered_length &&
         2 * thickness <= block.cross_extent.Length() &&
         std::ranges::count_if(GetContextBlockList(context, block.axis), [&](const RuleBand& band) {
           return RangesOverlap(band.extent, block.extent, Touching::DoesNotCount);
         }) == 1;
}

}  // namespace layout::ColumnSplit
