// Cuts a region at its rules: at one that parts two articles, or around what two of them frame.

#include "layout/columnsplit/rules/rule_cuts.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/rules/band_revision.h"
#include "layout/columnsplit/rules/band_selections.h"
#include "layout/elements/element_boxes.h"

namespace layout::ColumnSplit {
namespace {

using Kind = RuleBand::Kind;
using Run = RuleBand::Run;

// What a selection of bands cuts out.
enum class ArtifactSplitKind : uint8_t {
  kNone,
  kSingle,         // one rule
  kPair,           // what lies between two, with these
  kFramed,         // a frame
  kOpenToEnd,      // a frame that is open at the end: all behind its first rule
  kOpenFromStart,  // all before its last rule
};

// Tests for upright sides that enclose the region's text over its whole height: their profiles
// together must span all lines and leave no gap above 0.2 units. The full edition also asks for a
// width of 3.5 units, 35 at a unit of 10. The selection must hold at least two bands, or the range
// between first and last would run backwards.
bool IsFramedBandRun(const ColumnContext& context, const BandSelection& selection) {
  const RuleBand &first = *selection.front(), &last = *selection.back();
  const float unit = GetContextMinUnit(context);
  return first.IsUpright() && first.run == Run::kFirst && last.run == Run::kLast &&
         std::all_of(selection.begin() + 1, selection.end() - 1,
                     [](const RuleBand* band) {
                       return band->kind == Kind::kFrameInner || band->run == Run::kMiddle;
                     }) &&
         (context.edition() == Edition::Lite || first.extent.United(last.extent).Length() >= 3.5f * unit) &&
         first.profile.Extent().United(last.profile.Extent()).Contains(context.text_extents.y.Extent()) &&
         UniteRangeLists(first.profile, last.profile).ExtremeGap(Extreme::kLargest) <= 0.2f * unit;
}

// Two like rules with the rows of a table between them.
bool IsTextRowPair(const ColumnContext& context, const BandSelection& selection) {
  constexpr float kTable = 0.66f;
  const RuleBand &first = *selection.front(), &last = *selection.back();
  if (context.edition() == Edition::Lite || first.IsUpright() ||
      !AreBlockRecordsParallel(context, first, last) ||
      !std::ranges::all_of(selection, [](const RuleBand* band) {
        return band->kind == Kind::kPlain || band->kind == Kind::kOfText;
      })) {
    return false;
  }
  const float margin = 0.2f * GetContextMinUnit(context);
  const CJXQDFLR_FloatRange rows = first.element_extent.United(last.element_extent);
  // The text is measured over whole blocks that overlap the rows, so a block wider than the rules
  // speaks against a table. It may stick out by 0.2 units at either end.
  const CJXQDFLR_FloatRange text = GetBlocksSpan(CollectBlocksOverlapping(context, rows, Axis::Y));
  return first.profile.Extent().United(last.profile.Extent()).Contains(text.Deflate(margin, margin)) &&
         ReadTableRows(context, CollectLinesOverlappingSpan(context, rows)).share >= kTable;
}

// For a frame between gaps: does one of its sides go on beyond it?
ArtifactSplitKind ClassifyGroupPartners(const ColumnContext& context, const BandSelection& selection) {
  // Two bands alone pass as a whole frame, whatever the rules across them do.
  if (selection.size() < 3) return ArtifactSplitKind::kFramed;
  CJXQDFLR_FloatRange at_close, at_open;
  for (const RuleBand* band : selection) {
    if (band->kind != Kind::kFrameClose && band->kind != Kind::kFrameOpen) continue;
    for (const RuleBand* cross : {band->leading, band->trailing}) {
      // The two sides are kept apart since each tells of the opposite end: what meets the closing
      // side may reach out before the first side, and what meets the opening side may reach out
      // behind the last.
      if (cross) (band->kind == Kind::kFrameClose ? at_close : at_open).Union(cross->profile.Extent());
    }
  }
  const float least = GetClampedTenth(GetContextMinUnit(context));
  const CJXQDFLR_FloatRange &first = selection.front()->extent, &last = selection.back()->extent;
  const bool ascends = last.lo >= first.lo;
  const bool goes_before = ascends ? first.lo - at_close.lo >= least : at_close.hi - first.hi >= least;
  const bool goes_behind = ascends ? at_open.hi - last.hi >= least : last.lo - at_open.lo >= least;
  // With upright sides at 100 and 300, a rule that meets the closing side and starts at 60 shows
  // that the frame goes on before 100, so it is open from the start. If both ends or neither go
  // on, the frame is taken as it stands.
  if (goes_before == goes_behind) return ArtifactSplitKind::kFramed;
  return goes_before ? ArtifactSplitKind::kOpenFromStart : ArtifactSplitKind::kOpenToEnd;
}

// An upright rule at the edge of a column outside the pair, such as the axis of a chart there, is no side of
// what lies between the two. A little blank may part it from its column, if there is more on the inside.
bool BelongsToColumnOutside(const ColumnContext& context, const RuleBand& first, const RuleBand& last) {
  if (!first.IsUpright()) return false;
  const CJXQDFLR_FloatRange between = first.extent.United(last.extent);
  CJXQDFLR_FloatRange inside;
  for (const CJXQDFLR_FloatRange& column : context.text_extents.x) {
    // The centre decides what is inside. A column that only reaches in from outside is not counted
    // here, and its overlap settles the answer below.
    if (between.ContainsValue(column.Center())) inside.Union(column);
  }
  const float most = 0.5f * GetContextMinUnit(context);
  return std::ranges::any_of(context.text_extents.x, [&](const CJXQDFLR_FloatRange& column) {
    if (between.ContainsValue(column.Center())) return false;
    if (RangesOverlap(column, between, Touching::DoesNotCount)) return true;
    const bool is_behind = column.lo >= between.hi;
    const float blank = is_behind ? column.lo - between.hi : between.lo - column.hi;
    const float blank_inside = is_behind ? between.hi - inside.hi : inside.lo - between.lo;
    // At a unit of 10, a column 2 behind the last rule claims it if the text inside ends 9 before
    // the rule, since 2 <= 5 and 9 > 4. If that text ends 3 before it, the rule stays a side of
    // the pair. Without a column inside there is nothing to compare, and the blank proves nothing.
    return blank <= most && inside.IsValid() && blank_inside > 2 * blank;
  });
}

// Decides from the kinds of the first and last band, and from whether they lie in the text, what
// may be cut out. A side within the text cannot bound a cut, so a frame with one such side is
// treated as open there, and with two it gives nothing.
ArtifactSplitKind ClassifyArtifactSelection(const ColumnContext& context, const BandSelection& selection) {
  using enum ArtifactSplitKind;
  if (selection.empty()) return kNone;
  const RuleBand &first = *selection.front(), &last = *selection.back();
  if (selection.size() == 1) {
    if (first.is_content) return kNone;
    return first.kind == Kind::kPlain        ? kSingle
           : first.kind == Kind::kFrameOpen  ? kOpenToEnd
           : first.kind == Kind::kFrameClose ? kOpenFromStart
                                             : kNone;
  }
  const bool opens = first.kind == Kind::kFrameOpen, closes = last.kind == Kind::kFrameClose;
  if (opens && closes) {
    // Comes before the tests of is_content, so that a frame around all the text is kept even if
    // its sides count as content.
    if (IsFramedBandRun(context, selection)) return kFramed;
    if (first.is_content) return last.is_content ? kNone : kOpenFromStart;
    return last.is_content ? kOpenToEnd : ClassifyGroupPartners(context, selection);
  }
  if (closes) return last.is_content ? kNone : kOpenFromStart;
  if (opens) return first.is_content ? kNone : kOpenToEnd;
  const bool are_plain = first.kind == Kind::kPlain && last.kind == Kind::kPlain;
  if (are_plain && BelongsToColumnOutside(context, first, last)) return kNone;
  // Two plain rules need gaps at both places. The rows of a table between them make up for a rule
  // that lies in the text.
  return are_plain && ((!first.is_content && !last.is_content) || IsTextRowPair(context, selection)) ? kPair
                                                                                                     : kNone;
}

// ---- The strip

// A selection of bands as a cut.
class RuleCut {
 public:
  // The selection must not be empty. The cut keeps references to its first and last band and to
  // the context, so these have to outlive it.
  RuleCut(const ColumnContext& context, const BandSelection& selection)
      : context_(context),
        first_(*selection.front()),
        last_(*selection.back()),
        axis_(first_.axis),
        kind_(ClassifyArtifactSelection(context, selection)) {
    for (const RuleBand* band : selection) {
      whole_.Union(band->extent);
      // A plain rule that stands inside lines takes the pieces of those lines along as artifacts.
      // They are then missing from elements_, so they cannot pass for a graphic or a rule in
      // FindJunctionBand.
      if (band->kind != Kind::kPlain || !band->answers.IsYes(RuleBand::Question::kInsideLines)) continue;
      cut_.artifacts.insert(cut_.artifacts.end(), band->crossing_elements.begin(),
                            band->crossing_elements.end());
    }
    cut_.axis = axis_;
    cut_.classify_strips = selection.size() == 1 && first_.kind == Kind::kPlain;
    for (CJXQDFLR_ContentElement* element : context.elements) {
      if (std::ranges::find(cut_.artifacts, element) == cut_.artifacts.end()) elements_.push_back(element);
    }
  }

  // Nothing when the cut would part nothing, or something that is one.
  std::optional<ColumnCut> Make() {
    // To be called once, since success moves cut_ out. FindStrip is no mere query either: for a
    // frame it also sets the exclusion rectangle of the cut.
    if (kind_ == ArtifactSplitKind::kNone) return std::nullopt;
    const CJXQDFLR_FloatRange strip = FindStrip();
    // A strip over the whole region leaves nothing on either side, so such a cut is worth making
    // only if it takes artifacts out.
    if (cut_.artifacts.empty() && strip.Contains(Along(context_.box, axis_))) return std::nullopt;
    if (!IsSpanFreeOfGapRecords(strip)) return std::nullopt;
    cut_.strips = {{strip, CutStrip::Edges::kWidened}};
    cut_.reported_rect = CombineRectFromExtents(context_.box, whole_, axis_);
    if (!cut_.Groups(context_, context_.elements)) return std::nullopt;
    return std::move(cut_);
  }

 private:
  CJXQDFLR_FloatRange FindStrip() {
    using enum ArtifactSplitKind;
    const CJXQDFLR_FloatRange rules = first_.extent.United(last_.extent);
    if (kind_ == kSingle) return rules;
    const std::optional<CJXQDFLR_FloatRange> graphic = FindJunctionBand();
    if (kind_ == kOpenToEnd || kind_ == kOpenFromStart) {
      if (graphic) return *graphic;
      const CJXQDFLR_FloatRange region = Along(context_.box, axis_);
      // Reading order rises on X and falls on Y, so the end is the high side on X alone. On Y, in
      // a region from 0 to 600, a frame that opens with a rule at 400 to 402 gets the strip 0 to
      // 402, with the rule in it.
      const bool reaches_high = (kind_ == kOpenToEnd) == (axis_ == Axis::X);
      return reaches_high ? CJXQDFLR_FloatRange{rules.lo, region.hi}
                          : CJXQDFLR_FloatRange{region.lo, rules.hi};
    }
    const CJXQDFLR_FloatRange strip = graphic.value_or(rules);
    if (kind_ != kFramed) return strip;
    CJXQDFLR_Rect frame = RectBetweenRecords();
    if (!frame.HasArea()) return strip;
    // The title bar may stick out beyond the first rule, so the frame is stretched to cover it.
    // Otherwise the exclusion rectangle would leave part of the bar outside.
    if (graphic) frame = CombineRectFromExtents(frame, Along(frame, axis_).United(strip), axis_);
    cut_.exclusion_rect = frame;
    return Along(frame, axis_);
  }

  // From the outer edge of the first rule to that of the last.
  CJXQDFLR_Rect RectBetweenRecords() const {
    // Falls back on the extent of the band where its elements yield no line.
    const auto edge_of = [&](const RuleBand& band, bool last) {
      return FindRuleLineInElements(context_, band.elements, axis_, last).value_or(band.extent);
    };
    const CJXQDFLR_FloatRange along = edge_of(first_, false).United(edge_of(last_, true));
    return CJXQDFLR_Rect::FromRanges(axis_, along, first_.profile.Extent().United(last_.profile.Extent()));
  }

  // Takes the elements that lie in the range on one axis, at least with their centre, and returns
  // what they cover on the other.
  CJXQDFLR_RangeList Project(ElementSpan elements, const CJXQDFLR_FloatRange& range, Axis by,
                             Axis onto) const {
    CJXQDFLR_RangeList covered;
    for (const CJXQDFLR_ContentElement* element : elements) {
      const CJXQDFLR_Rect box = BoxOf(context_, *element);
      const CJXQDFLR_FloatRange place = Along(box, by);
      if (range.Contains(place) || range.ContainsValue(place.Center())) covered.InsertRange(Along(box, onto));
    }
    return covered;
  }

  // The bands with a graphic at their first edge that is as wide as they are: the bar with a box's title.
  std::optional<CJXQDFLR_FloatRange> FindJunctionBand() const {
    const ElementList graphics = CollectElementsOfClass(context_, elements_, ElementClass::kGraphic);
    if (graphics.empty()) return std::nullopt;
    ElementList drawn = graphics;
    const ElementList rules = CollectElementsOfClass(context_, elements_, ElementClass::kRule);
    drawn.insert(drawn.end(), rules.begin(), rules.end());

    const Axis across = base::Other(axis_);
    const CJXQDFLR_FloatRange bands = first_.element_extent.United(last_.element_extent);
    CJXQDFLR_FloatRange width = first_.profile.Extent();
    // The order matters: places are sought under the first band's width alone, and only then is
    // the width extended by the last band for the comparison with the graphic.
    CJXQDFLR_RangeList places = Project(drawn, width, across, axis_);
    RangeListCloseGapsBelow(places, 1);
    width.Union(last_.profile.Extent());
    // Keeps a large picture behind the rules from passing for a title bar. If no element has a
    // size, the mean is 0 and no place with a length gets through.
    const float longest = std::min(3 * MeanSizeIn(drawn, first_.profile.Extent()), 2 * bands.Length());
    const float edge = axis_ == Axis::X ? bands.lo : bands.hi;
    for (const CJXQDFLR_FloatRange& place : places) {
      // The place has to hold the edge where reading begins and to stick out of the bands. One
      // within them would add nothing to the strip.
      if (!place.ContainsValue(edge) || place.Length() > longest || bands.Contains(place)) continue;
      const CJXQDFLR_FloatRange reach = Project(graphics, place, axis_, across).Extent();
      constexpr PerEdition<float> kWider{.full = 1, .lite = 0.5f};  // points at either end
      const float wider = kWider[context_.edition()];
      // The graphic may fall short by a point at either end, but go beyond the width by a full
      // point only in the full edition. For a width of 100 to 400, a reach of 99.2 to 400.8 fits
      // there and not in the lite one.
      if (reach.Inflated(1, 1).Contains(width) && width.Contains(reach.Deflate(wider, wider))) {
        return place.United(bands);
      }
    }
    return std::nullopt;
  }

  // Averages over the elements within the width, leaving out those without a size, which would
  // pull the mean down.
  float MeanSizeIn(ElementSpan elements, const CJXQDFLR_FloatRange& width) const {
    float sum = 0;
    int count = 0;
    for (const CJXQDFLR_ContentElement* element : elements) {
      const float size = GetElementCachedValue(context_, *element);
      const CJXQDFLR_FloatRange place = Across(BoxOf(context_, *element), axis_);
      if (size <= kEpsilon || !(width.Contains(place) || width.ContainsValue(place.Center()))) continue;
      sum += size;
      ++count;
    }
    return count > 0 ? sum / count : 0;
  }

  // False when the strip is only a piece of a part that has columns there.
  bool IsSpanFreeOfGapRecords(const CJXQDFLR_FloatRange& strip) const {
    if (axis_ == Axis::X || kind_ == ArtifactSplitKind::kSingle || kind_ == ArtifactSplitKind::kPair) {
      return true;
    }
    const ColumnStrips& sections = ColumnContextBuildGaps(context_);
    const int index = sections.Find(strip);
    const float margin = 0.2f * GetContextMinUnit(context_);
    // Passes when the strip takes in the whole section but for 0.2 units at either end, when the
    // section has fewer than two pieces side by side, or when the blocks there yield no merged
    // ranges. A strip in no section passes as well.
    return index < 0 || strip.Inflated(margin, margin).Contains(sections.ranges.At(index)) ||
           sections.items[index].profile.Count() < 2 ||
           MergeBlocksRangesInto(context_, CollectBlocksOverlapping(context_, strip, axis_)).IsEmpty();
  }

  // The order of these members counts: axis_ is initialized from first_, so it has to be declared
  // after it.
  const ColumnContext& context_;
  const RuleBand &first_, &last_;
  const Axis axis_;
  const ArtifactSplitKind kind_;
  // Of all the bands selected, whereas the strip starts from the first and last alone.
  CJXQDFLR_FloatRange whole_;
  ElementList elements_;  // without the pieces of lines that go with the rules
  ColumnCut cut_;
};

// Works on a copy because revision and selection change the bands, while those of the context are
// worked out once and shared. The pointers to the rules across are copied as they are.
std::vector<RuleBand> BandsForCut(const ColumnContext& context, Axis axis) {
  const std::span<const RuleBand> bands = GetContextBlockList(context, axis);
  std::vector<RuleBand> copy(bands.begin(), bands.end());
  ReviseBandsForCut(context, copy);
  return copy;
}

// Frames with all inside them, and every other rule for itself.
std::vector<BandSelection> GroupBands(std::vector<RuleBand>& bands) {
  // The groups point into `bands`, which must not be resized while they are in use.
  std::vector<BandSelection> groups;
  std::optional<Kind> previous;
  bool in_run = false;
  for (RuleBand& band : bands) {
    const bool is_side = band.kind == Kind::kFrameOpen || band.kind == Kind::kFrameClose;
    const bool is_inside = (previous == Kind::kFrameOpen || previous == Kind::kFrameInner) &&
                           (band.kind == Kind::kFrameInner || band.kind == Kind::kFrameClose);
    // The kinds open, inner, close, plain give a group of three and a group of one. Within a run
    // only sides join the group before them; a plain band there starts its own.
    if (groups.empty() || !((in_run && is_side) || is_inside)) groups.emplace_back();
    groups.back().push_back(&band);
    previous = band.kind;
    // Set after the band is placed, so the first of a run does not join what stands before it,
    // while the last still joins its run.
    if (band.run == Run::kFirst) in_run = true;
    if (band.run == Run::kLast) in_run = false;
  }
  return groups;
}

// Rules of any length between lines that are no rows: no later cut would find a table there.
bool HoldsNoTableRows(const ColumnContext& context) {
  constexpr float kTable = 0.66f;
  return ReadTableRows(context, context.lines).share < kTable;
}

// The rules that would be cut off one by one.
std::vector<CutStrip> StripsOfSingleRules(std::vector<RuleBand>& bands) {
  std::vector<CutStrip> strips;
  for (const RuleBand& band : bands) {
    // Rules inside lines are left out, since RuleCut takes pieces of the lines along with them and
    // a bare strip carries none.
    if (band.kind == Kind::kPlain && band.run == Run::kSingle && !band.is_content &&
        !band.answers.IsYes(RuleBand::Question::kInsideLines)) {
      strips.push_back({band.extent, CutStrip::Edges::kWidened});
    }
  }
  return strips;
}

}  // namespace

// Tries the patterns in turn and returns the first cut that can be made. Single rules come last,
// so that a rule which bounds something larger is not cut off by itself before that has been
// tried.
std::optional<ColumnCut> SplitArtifactByPatterns(const ColumnContext& context, Axis axis) {
  using enum BandPattern;
  std::vector<RuleBand> bands = BandsForCut(context, axis);
  if (bands.empty()) return std::nullopt;
  for (const BandPattern pattern :
       {kBetweenFrames, kParallelRun, kRun, kParallelSelection, kParallelToEnd, kParallelOverText, kSingle}) {
    while (true) {
      // The loop ends only when SelectBands returns nothing. A selection whose cut fails changes
      // nothing else here, so progress rests on the marks that SelectBands leaves in the bands.
      const BandSelection selection = SelectBands(context, bands, pattern);
      if (selection.empty()) break;
      std::optional<ColumnCut> cut = RuleCut(context, selection).Make();
      if (!cut) continue;
      // With many bands, the other single rules are passed on with this cut as being alike. For
      // patterns other than kSingle this is done only if the lines are no table rows, as those
      // rules might belong to a table.
      if (bands.size() >= kManyCuts && (pattern == kSingle || HoldsNoTableRows(context))) {
        cut->alike = StripsOfSingleRules(bands);
      }
      return cut;
    }
    // Bands used up by one pattern must be free again for the next.
    for (RuleBand& band : bands) band.is_taken = false;
  }
  return std::nullopt;
}

// Makes one cut with a strip for each group that can be cut out, instead of stopping at the first.
// Unlike RuleCut, it looks for no title bar and does not extend open frames to the edge of the
// region.
std::optional<ColumnCut> SplitArtifactRuns(const ColumnContext& context, Axis axis) {
  std::vector<RuleBand> bands = BandsForCut(context, axis);
  ColumnCut cut;
  cut.axis = axis;
  cut.classify_strips = true;
  for (const BandSelection& group : GroupBands(bands)) {
    if (ClassifyArtifactSelection(context, group) == ArtifactSplitKind::kNone) continue;
    // Reaches from the first to the last band by their elements alone, so what else widened a
    // band's extent stays out of the strip.
    const CJXQDFLR_FloatRange strip = group.front()->element_extent.United(group.back()->element_extent);
    if (strip.HasLength()) cut.strips.push_back({strip, CutStrip::Edges::kWidened});
  }
  if (cut.strips.empty() || !cut.Groups(context, context.elements)) return std::nullopt;
  return cut;
}

}  // namespace layout::ColumnSplit
