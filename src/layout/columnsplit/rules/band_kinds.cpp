/*
 * Decides what part a band of rules plays: plain, the opening, inner or closing part of a frame,
 * or something that belongs to the text. ProfileSpanRelation compares rules with a place, Relate
 * asks it in both directions for crossing bands, and the kind and the links to neighbours follow
 * from the answers. AnalyseRecordKinds then corrects these kinds by looking at the lines of text.
 * MarkRecordRuns uses the kinds and links, so it has to come afterwards. The links are pointers
 * into the caller's spans, which must not be moved or reordered while they are in use.
 */
#include "layout/columnsplit/rules/band_kinds.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

using Kind = RuleBand::Kind;

// Two bands whose rules meet.
struct BandRelation {
  // For example kAfter when the other band's rules start at this band and go on beyond it, as the
  // sides of a box do at its top.
  EdgeRelation of_band;    // how the other band's rules lie to this one
  EdgeRelation of_record;  // how this band's rules lie to the other one
  // May be kPlain in place of the other band's own kind, while that is not decided yet; see
  // Relate.
  Kind band_kind;
  const RuleBand* band;
};
using BandRelations = std::vector<BandRelation>;

// Whether the frames that enclose the band, as far as they are known, begin (or end) at it.
bool BandsLinkBack(const RuleBand& band, const BandRelations& relations, bool at_start) {
  return std::ranges::all_of(relations, [&](const BandRelation& relation) {
    // Only inner frame bands that run past this one can object. If such a band has its end at
    // another band, this one is not the outer edge of the frame.
    return relation.band->kind != Kind::kFrameInner || relation.of_band != EdgeRelation::kCovers ||
           (at_start ? relation.band->leading : relation.band->trailing) == &band;
  });
}

Kind DecideRecordKind(const RuleBand& band, const BandRelations& relations) {
  using enum EdgeRelation;
  if (relations.empty()) return Kind::kPlain;
  const BandRelation &first = relations.front(), &last = relations.back();
  // The clear case is a whole side of a box: its rule starts at the first crossing band, ends at
  // the last, and both of them leave it in the same direction. Relations keep the order of the
  // crossing bands, so front and back are the outer ones.
  if (first.of_record == kAfter && last.of_record == kBefore && first.of_band == last.of_band) {
    if (first.of_band == kAfter && BandsLinkBack(band, relations, /*at_start=*/true)) return Kind::kFrameOpen;
    if (first.of_band == kBefore && BandsLinkBack(band, relations, /*at_start=*/false)) {
      return Kind::kFrameClose;
    }
  }
  int before = 0, after = 0, covers = 0;
  for (const BandRelation& relation : relations) {
    // One crossing band that is known to be part of a frame weighs as much as two plain or white
    // ones, and a weight of 2 is enough below.
    const int weight = relation.band_kind == Kind::kPlain || AreRecordElementsWhite(*relation.band) ? 1 : 2;
    if (relation.of_band == kBefore) before += weight;
    if (relation.of_band == kAfter) after += weight;
    if (relation.of_band == kCovers) covers += weight;
  }
  constexpr int kEnough = 2;
  // The order decides when several sums are high enough: running through comes before opening, and
  // opening before closing. With covers = 1 and before = 2 the band closes a frame.
  if (covers >= kEnough) return Kind::kFrameInner;
  if (after >= kEnough) return Kind::kFrameOpen;
  return before >= kEnough ? Kind::kFrameClose : Kind::kPlain;
}

void LinkRecordBands(RuleBand& band, const BandRelations& relations) {
  using enum EdgeRelation;
  if (band.kind == Kind::kPlain) band.leading = band.trailing = nullptr;
  // Plain bands keep no links, so those of an earlier call are cleared first.
  if (band.kind == Kind::kPlain) return;
  for (const BandRelation& relation : relations) {
    // Bands that merely run through or stay inside do not mark an end. If several qualify for one
    // side, the last of them stays.
    if (relation.of_band != kBefore && relation.of_band != kAfter) continue;
    if (relation.of_record == kAfter) band.leading = relation.band;
    if (relation.of_record == kBefore) band.trailing = relation.band;
  }
}

void Relate(RuleBand& band, std::span<const RuleBand> others, float tolerance, bool others_are_plain) {
  BandRelations relations;
  for (const RuleBand& other : others) {
    const EdgeRelation of_record = ProfileSpanRelation(band.profile, other.extent, tolerance);
    if (of_record == EdgeRelation::kNone) continue;
    const EdgeRelation of_band = ProfileSpanRelation(other.profile, band.extent, tolerance);
    // Both bands must reach each other; a meeting in one direction is no relation.
    if (of_band == EdgeRelation::kNone) continue;
    relations.push_back({of_band, of_record, others_are_plain ? Kind::kPlain : other.kind, &other});
  }
  band.kind = DecideRecordKind(band, relations);
  LinkRecordBands(band, relations);
}

// How far the rules may miss those across them: more where the neighbours are far.
float GetRecordLocalTolerance(std::span<const RuleBand> bands, size_t index, float unit) {
  const float touching = GetClampedTenth(unit);
  // NaN stands for no neighbour yet. The negated comparison below is true for NaN, so the first
  // gap is taken as it comes.
  float nearest = kNaN;
  const auto look_at = [&](size_t other) {
    const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(bands[index].extent, bands[other].extent);
    if (gap.HasLength() && !(nearest <= gap.Length())) nearest = gap.Length();
  };
  if (index > 0) look_at(index - 1);
  if (index + 1 < bands.size()) look_at(index + 1);
  // With a unit of 10, touching is 1.1. A nearest neighbour 4 away gives 2, one 30 away gives 5,
  // which is cut to 3, and without neighbours it stays 1.1.
  return std::isnan(nearest) ? touching : std::min(3.0f, std::max(touching, 0.5f * std::min(unit, nearest)));
}

// ---- Bands that belong to text after all

// The lower side of a box around a word.
bool IsFrameAroundOneLine(const ColumnContext& context, const RuleBand& band, float unit) {
  if (band.kind != Kind::kFrameClose || band.IsUpright() || !band.leading || !band.trailing) return false;
  const CJXQDFLR_FloatRange a = band.leading->profile.Extent(), b = band.trailing->profile.Extent();
  // Sides longer than two units enclose more than a word.
  if (a.Length() > 2 * unit || b.Length() > 2 * unit) return false;
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, a.United(b));
  if (lines.size() != 1) return false;
  const ColumnTextLine& line = lines[0];
  if (line.extent.Length() > std::min(2 * unit, 1.2f * line.font_size)) return false;
  return std::ranges::all_of(band.profile, [&](const CJXQDFLR_FloatRange& rule) {
    float nearest = std::numeric_limits<float>::max();
    for (const CJXQDFLR_FloatRange& text : line.profile) {
      // No text may stand over the rule, yet some must be near it. For pieces that do not overlap,
      // the larger difference is the distance: a rule from 50 to 80 and text from 20 to 45 give 5.
      // A line without pieces leaves the nearest at its maximum and fails.
      if (text.Intersects(rule)) return false;
      nearest = std::min(nearest, std::max(rule.lo - text.hi, text.lo - rule.hi));
    }
    return nearest <= 1.5f * line.font_size;
  });
}

// Below a row of single signs: bullets, numbers in circles, the letter o.
bool IsLineEndingBand(const ColumnContext& context, const RuleBand& band) {
  if (band.kind != Kind::kPlain || band.IsUpright()) return false;
  const float reach = GetLocalGapAllowance(context, band, GetContextMinUnit(context));
  const std::span<const ColumnTextLine> lines =
      CollectLinesOverlappingSpan(context, {band.extent.lo, band.extent.hi + reach});
  if (lines.empty() || !LineIsOneLineThick(context, lines.back())) return false;
  const ColumnTextLine& line = lines.back();
  // The line is cut where the band's rules leave gaps, so that each piece can be compared with a
  // single sign. An empty result has to be refused, since all_of would accept it.
  const CJXQDFLR_RangeList pieces = RangeListSplitByGaps(line.profile, band.profile);
  if (pieces.IsEmpty() || pieces.ExtremeLength(Extreme::kLargest) > 1.2f * line.font_size) return false;
  return std::ranges::all_of(pieces, [&](const CJXQDFLR_FloatRange& piece) {
    const CJXQ_WideString text = CollectLineItemsInSpan(line, piece);
    return text.size() == 1 && (IsPunctuationOrEnclosedNumberChar(text[0]) || IsLowercaseOChar(text[0]));
  });
}

// A frame whose sides are missing, around a single line.
void TestUnlinkedFrameClose(const ColumnContext& context, std::span<RuleBand> bands,
                            std::span<const RuleBand> cross_bands, float unit) {
  for (size_t i = 0; i < bands.size(); ++i) {
    RuleBand& band = bands[i];
    // A closing band has no links when its rules neither begin nor end at the crossing bands. Of
    // several parallel bands only the first is tested, because a later one finds an earlier match.
    if (band.kind != Kind::kFrameClose || band.leading || band.trailing || band.IsUpright() ||
        std::ranges::any_of(bands.first(i), [&](const RuleBand& earlier) {
          return AreBlockRecordsParallel(context, earlier, band);
        })) {
      continue;
    }
    const float tolerance = GetRecordLocalTolerance(bands, i, unit);
    CJXQDFLR_FloatRange sides;
    for (const RuleBand& cross : cross_bands) {
      if (ProfileSpanRelation(band.profile, cross.extent, tolerance) != EdgeRelation::kNone &&
          ProfileSpanRelation(cross.profile, band.extent, tolerance) != EdgeRelation::kNone) {
        // The crossing bands are joined into one stretch, which must then hold exactly one line.
        // If none is met, the range stays invalid and the band keeps its kind.
        sides.Union(cross.profile.Extent());
      }
    }
    const ColumnTextLine* line = sides.IsValid() ? FindSingleLineOverlappingSpan(context, sides) : nullptr;
    if (!line) continue;
    const float size = line->font_size;
    const auto is_filled = [&](const CJXQDFLR_FloatRange& rule) {
      // Text from the first to the last piece over the rule must reach nearly to its ends. With a
      // size of 10, a rule from 0 to 100 needs text over 7 to 93.
      return RangesMeeting(line->profile, rule).Extent().Contains(rule.Deflate(0.7f * size, 0.7f * size));
    };
    if (sides.Length() <= 2 * size && IsBelowOneAndQuarterOf(size, line->extent.Length()) &&
        FloatRangeGapBetween(line->extent, band.extent).Length() <= 0.3f * size &&
        std::ranges::all_of(band.profile, is_filled)) {
      band.kind = Kind::kOfText;
    }
  }
}

// ---- Second thoughts about those

// Underlined entries of a table of contents come in runs. What stands alone is a rule.
void RevertContentsBandKinds(const ColumnContext& context, std::span<RuleBand> bands) {
  if (context.lines.size() < 2 || bands.size() < 2) return;
  const float unit = GetContextMinUnit(context);
  const auto underlines = [](const RuleBand& band) {
    return band.kind == Kind::kOfText && band.underlines_entry;
  };
  for (size_t first = 0; first < bands.size(); ++first) {
    if (!underlines(bands[first])) continue;
    size_t last = bands.size() - 1;
    // The search goes from the end backwards and so finds the farthest underline with the same
    // left and right edges. Without a partner, last comes down to first.
    while (last > first && !(underlines(bands[last]) &&
                             RangesWithinDistance(bands[first].profile.Extent(), bands[last].profile.Extent(),
                                                  0.5f * unit, Align::StartsAndEnds))) {
      --last;
    }
    if (last > first) {
      const CJXQDFLR_FloatRange run = bands[first].extent.United(bands[last].extent);
      const std::span<const ColumnTextLine> lines =
          CollectLinesOverlappingSpan(context, run.Inflated(0, 0.5f * unit));
      const auto entries = std::ranges::count_if(
          lines, [&](const ColumnTextLine& line) { return IsContentsLine(context, line); });
      // More than half of the lines must be entries, and two at least: 3 of 5 are enough, 2 of 4
      // are not.
      if (entries > 1 && entries > 0.5f * lines.size()) {
        // The run keeps its kind, and the loop goes on behind it.
        first = last;
        continue;
      }
    }
    // Other underlines that lie between the two ends lose their kind as well, even if their edges
    // differ.
    for (size_t i = first; i <= last; ++i) {
      if (underlines(bands[i])) bands[i].kind = Kind::kPlain;
    }
    first = last;
  }
}

bool IsHeaderSection(const CJXQDFLR_StructureElement& section) {
  return section.Is(StructureType::kDecoration) && HasCode(section, attr::kDecoration, Decoration::kHeader);
}

// The rule below a page's header goes through all of it.
void ResetSmallHeaderKinds(const ColumnContext& context, std::span<RuleBand> bands) {
  if (bands.empty() || bands.size() > 2 || bands[0].IsUpright()) return;
  const CJXQDFLR_StructureElement* header = context.region.Is(StructureType::kDecoration)
                                                ? &context.region
                                                : FindAncestor(context.region, StructureType::kDecoration);
  if (!header || !IsHeaderSection(*header)) return;

  const float unit = GetContextMinUnit(context);
  CJXQDFLR_FloatRange height;
  CJXQDFLR_RangeList rules;
  for (const RuleBand& band : bands) {
    height.Union(band.element_extent);
    rules.AddAll(band.profile);
  }
  const CJXQDFLR_RangeList& text = context.text_extents.y;
  const CJXQDFLR_Rect box = context.frame.Turn(header->GetBBox());
  const CJXQDFLR_FloatRange width = rules.Extent().Inflated(0.25f * unit, 0.25f * unit);
  // Each of these rules out something other than one thin line under the whole header: nothing
  // marked as text, too much height, a break in the rule, too little text or text below it, a rule
  // narrower than the text or the header, or one away from the header's lower edge.
  if (std::ranges::none_of(bands, [](const RuleBand& band) { return band.kind == Kind::kOfText; }) ||
      height.Length() > std::max(0.35f * unit, 4.5f) || rules.ExtremeGap(Extreme::kLargest) > 0.25f * unit ||
      text.Count() < 2 || text.Back().Center() < height.hi ||
      !width.Contains(context.text_extents.x.Extent()) || !width.Contains(Across(box, bands[0].axis)) ||
      std::fabs(height.lo - Along(box, bands[0].axis).lo) >= 0.5f * unit) {
    return;
  }
  for (RuleBand& band : bands) band.kind = Kind::kPlain;
}

// A rule like others that part something parts something too.
void ReconsiderExcludedKinds(const ColumnContext& context, std::span<RuleBand> bands) {
  // These come first because the comparison below counts the kinds that they leave.
  RevertContentsBandKinds(context, bands);
  if (context.edition() == Edition::Full) ResetSmallHeaderKinds(context, bands);

  const auto is_like = [&](const RuleBand& band, const RuleBand& other) {
    return (other.kind == Kind::kOfText || other.kind == Kind::kPlain) &&
           AreBlockRecordsParallel(context, band, other, Counts::kMayDiffer);
  };
  std::vector<std::pair<RuleBand*, CJXQDFLR_FloatRange>> groups;
  for (RuleBand& band : bands) {
    if (band.kind != Kind::kOfText) continue;
    CJXQDFLR_FloatRange group;
    for (const RuleBand& other : bands) {
      // Excluding bands that contain this one's extent also leaves out the band itself.
      if (!other.extent.Contains(band.extent) && is_like(band, other)) group.Union(other.extent);
    }
    if (group.HasLength()) groups.emplace_back(&band, group.United(band.extent));
  }
  // The groups are complete before a kind changes here. The counts, however, read the current
  // kinds, so a band made plain counts as plain for the groups after it.
  for (const auto& [band, group] : groups) {
    int of_text = 0, plain = 0;
    for (const RuleBand& other : bands) {
      if (&other == band || !group.Contains(other.extent) || !is_like(*band, other)) continue;
      ++(other.kind == Kind::kOfText ? of_text : plain);
    }
    // A tie leaves the band with the text: 2 plain against 1 turns it, 1 against 1 does not.
    if (of_text < plain) band->kind = Kind::kPlain;
  }
}

// ---- Runs

// Framed bands whose frames go on across the gap between them.
void ExtendRunBridges(const ColumnContext& context, std::span<const RuleBand> bands,
                      CJXQDFLR_RangeList& bridges) {
  const float unit = GetContextMinUnit(context), margin = 0.5f * GetClampedTenth(unit);
  const bool is_full = context.edition() == Edition::Full;
  const auto is_framed = [](const RuleBand& band) {
    return band.kind != Kind::kPlain && band.kind != Kind::kOfText;
  };
  for (auto band = bands.begin(); band != bands.end(); ++band) {
    if (!is_framed(*band)) continue;
    const auto is_aligned = [&](const RuleBand& other) {
      return RangesWithinDistance(band->profile.Extent(), other.profile.Extent(), 0.2f * unit,
                                  Align::StartsAndEnds);
    };
    // In the full edition the next framed band decides, and the search fails if it is not aligned.
    // Otherwise framed bands with other edges are skipped until an aligned one comes.
    const auto next = std::find_if(band + 1, bands.end(), [&](const RuleBand& other) {
      return is_framed(other) && (is_full || is_aligned(other));
    });
    if (next == bands.end() || !is_aligned(*next)) continue;
    const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(band->extent, next->extent);
    if (bridges.ContainsRange(gap)) continue;
    for (const auto side : {&RuleBand::leading, &RuleBand::trailing}) {
      const RuleBand *a = (*band).*side, *b = (*next).*side;
      // The two bands share a side only if the linked crossing bands lie at the same place.
      if (!a || !b || !RangesOverlap(a->extent, b->extent, Touching::Counts)) continue;
      CJXQDFLR_RangeList frame = UniteRangeLists(a->profile, b->profile);
      // The side itself is broken at this gap, so there is no bridge, and the other side is not
      // asked either. The margin forgives rules that end slightly within the gap.
      if (frame.FindContainingGap(gap.Deflate(margin, margin)) >= 0) break;
      RangeListCloseGapsBelow(frame, 0.6f * unit);
      // One piece left after closing small breaks means that the side runs through, and its whole
      // length becomes the bridge.
      if (frame.Count() < 2) bridges.AddAll(frame);
      if (frame.Count() < 2 || is_full) break;  // the lite edition asks the other side, too
    }
  }
}

}  // namespace

EdgeRelation ProfileSpanRelation(const CJXQDFLR_RangeList& profile, const CJXQDFLR_FloatRange& span,
                                 float tolerance) {
  const CJXQDFLR_FloatRange wide = span.Inflated(tolerance, tolerance);
  const CJXQDFLR_IntRange met = IndicesOver(profile, wide, Touching::Counts);
  if (!met.HasLength()) return EdgeRelation::kNone;
  // If several rules meet the span, the first one speaks for the profile.
  const CJXQDFLR_FloatRange rule = profile.At(met.begin);
  const bool from_below = rule.lo < wide.lo;
  const bool to_above = rule.hi > wide.hi;
  if (from_below && to_above) return EdgeRelation::kCovers;
  if (!from_below && !to_above) return EdgeRelation::kInside;
  // A rule from 0 to 100 and a span from 98 to 100 with a tolerance of 1 give a widened span of 97
  // to 101. The rule sticks out below only, which is kBefore in a forward profile and kAfter in a
  // reversed one.
  return to_above == profile.forward ? EdgeRelation::kAfter : EdgeRelation::kBefore;
}

void RelateRecordToBands(RuleBand& band, std::span<const RuleBand> cross_bands, float tolerance) {
  Relate(band, cross_bands, tolerance, /*others_are_plain=*/false);
}

void AnalyseRecordKinds(const ColumnContext& context, std::span<RuleBand> bands,
                        std::span<RuleBand> cross_bands, float unit) {
  const float tolerance = 0.5f * GetClampedTenth(unit);
  // The crossing bands go first and take the others as plain, as their kinds are not known yet.
  // The bands below can then rely on the kinds of the crossing ones.
  for (RuleBand& cross : cross_bands) Relate(cross, bands, tolerance, /*others_are_plain=*/true);

  const bool is_table = IsContextInTableBlock(context);
  for (RuleBand& band : bands) {
    RelateRecordToBands(band, cross_bands, tolerance);
    // In a table the tests for text in this loop are left out, but the two passes after it still
    // run.
    if (is_table) continue;
    if (IsFrameAroundOneLine(context, band, unit) || IsLineEndingBand(context, band)) {
      band.kind = Kind::kOfText;
    } else {
      TestRowBandSeparator(context, bands, band, unit);
    }
  }
  TestUnlinkedFrameClose(context, bands, cross_bands, unit);
  ReconsiderExcludedKinds(context, bands);

  // Rules beside a frame that just miss it.
  for (size_t i = 0; i < bands.size(); ++i) {
    const float wider = GetRecordLocalTolerance(bands, i, unit);
    const auto relate_if_framed = [&](size_t neighbour) {
      // For i = 0, i - 1 wraps round to the largest value and fails the bounds check. A band that
      // becomes an inner one here can in turn help the next.
      if (bands[i].kind == Kind::kPlain && neighbour < bands.size() &&
          bands[neighbour].kind == Kind::kFrameInner) {
        RelateRecordToBands(bands[i], cross_bands, wider);
      }
    };
    relate_if_framed(i - 1);
    relate_if_framed(i + 1);
  }
}

void MarkRecordRuns(const ColumnContext& context, std::span<RuleBand> bands, std::span<RuleBand> cross_bands,
                    float unit) {
  const float tolerance = 0.5f * GetClampedTenth(unit), near = 0.3f * unit;
  CJXQDFLR_RangeList bridges;
  for (RuleBand& cross : cross_bands) {
    // White rules cannot be seen on a white page, so they tie no bands together.
    if (AreRecordElementsWhite(cross)) continue;
    for (const RuleBand& band : bands) {
      if (ProfileSpanRelation(cross.profile, band.extent, tolerance) != EdgeRelation::kNone &&
          ProfileSpanRelation(band.profile, cross.extent, tolerance) != EdgeRelation::kNone) {
        bridges.InsertRange(cross.profile.Extent().United(band.extent));
      }
    }
  }
  for (size_t i = 0; i + 1 < bands.size(); ++i) {
    const RuleBand &band = bands[i], &next = bands[i + 1];
    // Two plain bands close together with the same edges form one run, like a double line,
    // although no crossing band ties them.
    if (band.kind == Kind::kPlain && next.kind == Kind::kPlain &&
        !RangeListAnyOverlaps(bridges, band.extent, Touching::Counts) &&
        FloatRangeGapBetween(band.extent, next.extent).Length() <= near &&
        RangesWithinDistance(band.profile.Extent(), next.profile.Extent(), near + kEpsilon,
                             Align::StartsAndEnds)) {
      bridges.InsertRange(band.extent.United(next.extent));
    }
  }
  ExtendRunBridges(context, bands, bridges);

  for (const CJXQDFLR_FloatRange& bridge : bridges) {
    const CJXQDFLR_FloatRange reach = bridge.Inflated(tolerance, tolerance);
    const auto is_met = [&](const RuleBand& band) {
      return RangesOverlap(band.element_extent, reach, Touching::Counts);
    };
    const auto first = std::ranges::find_if(bands, is_met);
    if (first == bands.end()) continue;
    // Going backwards is sure to stop, at first if not before, since that band is met.
    auto last = bands.end() - 1;
    while (!is_met(*last)) --last;
    // The order matters: the ends overwrite the middle, and a run of one band ends up as kSingle.
    // Bands between the two ends are marked even if they do not meet the bridge themselves.
    for (auto band = first; band <= last; ++band) band->run = RuleBand::Run::kMiddle;
    first->run = RuleBand::Run::kFirst;
    last->run = first == last ? RuleBand::Run::kSingle : RuleBand::Run::kLast;
  }
}

}  // namespace layout::ColumnSplit
