/*
 * Answers questions about bands of rules: whether they run parallel, are crossed, are white, are
 * mostly text or stand inside lines. Several answers are kept in the band itself, so they reflect
 * its state when the question was first asked. Callers therefore have to ask before they change
 * what an answer rests on, such as is_content or the kind. The last two functions work on bare
 * elements instead, and one of them draws the elements to find a long line in the pixels.
 */
#include "layout/columnsplit/rules/band_checks.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/rules/band_kinds.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

using Question = RuleBand::Question;

// The largest colour distance at which two rules still count as one colour, or a rule as white.
constexpr float kSameColor = 50;

// That of the longest rule in a part of the band.
std::optional<Argb> GetWidestElementColor(const ColumnContext& context, const RuleBand& band,
                                          const CJXQDFLR_FloatRange& part) {
  const CJXQDFLR_ContentElement* widest = nullptr;
  // Starting at -1 lets an element without length win over none at all. Of equally long elements
  // the first one stays.
  float length = -1;
  for (const CJXQDFLR_ContentElement* element : band.elements) {
    const CJXQDFLR_FloatRange across = Across(BoxOf(context, *element), band.axis);
    if (!part.Contains(across) || across.Length() <= length) continue;
    widest = element;
    length = across.Length();
  }
  return widest ? GetElementColor(*widest) : std::nullopt;
}

// The section that a table row lies in which holds the region; null when it lies in none.
const ColumnContext* ContextAroundRow(const ColumnContext& context) {
  CJXQDFLR_StructureElement* row = &context.region;
  // The climb stops at the first element that fails HasNoRowSpan, which may be the region itself.
  // From there the nearest ancestor that meets it again gives the section.
  while (HasNoRowSpan(*row)) {
    row = row->GetOwner();
    if (!HoldsBackground(row)) return nullptr;
  }
  return LookupColumnContext(FindAncestorIf(*row, HasNoRowSpan));
}

// The items of a line over a stretch, if they form a piece of their own there.
class CrossingPieces {
 public:
  CrossingPieces(const ColumnContext& context, const RuleBand& band) : context_(context), band_(band) {}

  // False when they belong to the text beside them.
  bool AddLine(const ColumnTextLine& line) {
    const std::span<const LineItem> items = ItemsOver(line, band_.extent);
    if (items.empty()) return true;
    // The subtraction needs ItemsOver to return a view into line.items and not a copy. In a line
    // of 6 items, a view of the third and fourth gives first = 2, last = 3 and count = 6.
    const int first = static_cast<int>(items.data() - line.items.data());
    const int last = first + static_cast<int>(items.size()) - 1, count = static_cast<int>(line.items.size());
    CJXQDFLR_FloatRange along, rows;
    for (const LineItem& item : items) {
      // This comes before the early return below, so items without height still take part in the
      // check for known gaps in AreApart, though not in the height and the reach.
      painted_.InsertRange(item.index_range);
      along.Union(item.extent);
      rows.Union(item.profile.Extent());
    }
    if (!rows.HasLength()) return true;
    height_ += rows.Length();
    reach_.Union(along);
    const auto is_joined = [&](int i) {
      return AreRangesJoinedByKnownGap(context_, line.items[i].index_range, line.items[i + 1].index_range);
    };
    // is_joined(i) looks at items i and i + 1, so first - 1 asks about the left neighbour and last
    // about the right one. A piece that is too wide, is tied to a neighbour, or stands in a line
    // that is joined throughout belongs to the text, which ends the search for the whole band.
    if (along.Length() > 2.5f * line.font_size || (first > 0 && is_joined(first - 1)) ||
        (last + 1 < count && is_joined(last)) ||
        ((first > 0 || last + 1 < count) && AreAllJoinedByKnownGaps(context_, line.index_set))) {
      return false;
    }
    const ElementList pieces = ElementsOver(context_, line.elements, along, band_.axis);
    elements_.insert(elements_.end(), pieces.begin(), pieces.end());
    return true;
  }

  bool AreApart() const {
    // The pieces of all lines added are judged together. Rules with a total length of 200 allow 60
    // of text height, and the common reach keeps out pieces that stand in different places across
    // the band. Without elements there was no piece to set apart.
    return !elements_.empty() && AreAllJoinedByKnownGaps(context_, painted_) &&
           height_ <= 0.3f * band_.profile.TotalLength() &&
           reach_.Length() <= 2.5f * GetContextMinUnit(context_);
  }
  // Not const, so that StandsInsideLines can move the list out.
  ElementList& Elements() { return elements_; }

 private:
  const ColumnContext& context_;
  const RuleBand& band_;
  CJXQDFLR_IntRangeSet painted_;
  // The union over the lines, so it grows when their pieces are not below one another.
  CJXQDFLR_FloatRange reach_;
  float height_ = 0;
  ElementList elements_;
};

// The one long piece of the profile, when the others are specks beside lines of text.
std::optional<CJXQDFLR_FloatRange> FindDominantContentRange(const ColumnContext& context,
                                                            const RuleBand& band) {
  if (!band.IsUpright()) return std::nullopt;
  const float unit = GetContextMinUnit(context);
  const int longest = band.profile.ExtremeLengthIndex(Extreme::kLargest);
  const CJXQDFLR_FloatRange rule = band.profile.At(longest);
  if (longest < 0 || IsBelowOneAndQuarterOf(unit, rule.Length())) return std::nullopt;
  for (int i = 0; i < band.profile.Count(); ++i) {
    const CJXQDFLR_FloatRange speck = band.profile.At(i);
    if (i == longest) continue;
    // A speck must be at least a unit shorter than the rule and short in itself. Widened to the
    // text lines that it overlaps, it may meet no other part of the profile. One part that fails
    // this keeps the whole profile as it is.
    if (rule.Length() - speck.Length() < unit || !IsBelowOneAndQuarterOf(unit, speck.Length()) ||
        RangesMeeting(band.profile, RangeListSpanOverlapping(context.text_extents.y, speck)).Count() != 1) {
      return std::nullopt;
    }
  }
  return rule;
}

}  // namespace

bool AreBlockRecordsParallel(const ColumnContext& context, const RuleBand& a, const RuleBand& b,
                             Counts counts) {
  const bool same_count = a.profile.Count() == b.profile.Count();
  if (counts == Counts::kMustBeEqual && !same_count) return false;
  const float tolerance = 0.3f * GetContextMinUnit(context);
  if (!RangeListsMatchAll(a.profile, b.profile, tolerance, Align::StartsAndEnds)) return false;
  // Past this line the counts differ, which only Counts::kMayDiffer lets through, and the kinds
  // differ too. Colour then decides.
  if (same_count || a.kind == b.kind) return true;
  return std::ranges::any_of(RangeListKeepOverlapping(a.profile, b.profile),
                             [&](const CJXQDFLR_FloatRange& part) {
                               const std::optional<Argb> color_a = GetWidestElementColor(context, a, part);
                               const std::optional<Argb> color_b = GetWidestElementColor(context, b, part);
                               // One pair of matching parts is enough. A part whose colour is
                               // unknown on either side does not match.
                               return color_a && color_b && ColorDistance(*color_a, *color_b) <= kSameColor;
                             });
}

bool HasParallelRecord(const ColumnContext& context, std::span<const RuleBand> bands, const RuleBand& band) {
  if (band.IsUpright()) return false;
  const auto is_parallel = [&](const RuleBand& other) {
    // The band is told from the others by its address, so callers should pass the element of the
    // list itself; a copy would be found parallel to its original.
    return &other != &band && AreBlockRecordsParallel(context, band, other);
  };
  if (std::ranges::any_of(bands, is_parallel)) return true;

  const ColumnContext* around = ContextAroundRow(context);
  if (!around) return false;
  const float reach = 0.5f * GetLocalGapAllowance(context, band, GetContextMinUnit(context));
  const CJXQDFLR_FloatRange place = band.extent.Inflated(reach, reach);
  return std::ranges::any_of(GetContextBlockList(*around, band.axis), [&](const RuleBand& other) {
    // A band of the outer section at this place may be made of the very same rules, so those near
    // it are passed over.
    return !RangesOverlap(other.extent, place, Touching::Counts) && is_parallel(other);
  });
}

bool StandsInsideLines(const ColumnContext& context, const RuleBand& band) {
  return AskOnce(context, band.answers, Question::kInsideLines, [&] {
    const float unit = GetContextMinUnit(context);
    // With a unit of 10 and a line gap of 8, the rules must cover 23, more than a single line
    // would need. A band that no longer counts as content is refused here.
    if (!band.is_content || band.kind != RuleBand::Kind::kPlain ||
        band.profile.TotalLength() < std::max(2 * unit, context.line_gap + 1.5f * unit)) {
      return false;
    }
    const float margin = GetClampedTenth(unit);
    CrossingPieces pieces(context, band);
    for (const ColumnTextLine& line : context.lines) {
      // Shortening the line at both ends keeps out bands that merely touch its edge.
      if (RangesOverlap(line.cross_extent.Deflate(margin, margin), band.extent, Touching::Counts) &&
          !pieces.AddLine(line)) {
        return false;
      }
    }
    if (!pieces.AreApart()) return false;
    // The elements are stored only along with a positive answer, so crossing_elements has meaning
    // only after this question was answered with true.
    band.crossing_elements = std::move(pieces.Elements());
    return true;
  });
}

void OpenBandsInsideLines(const ColumnContext& context, std::span<RuleBand> bands) {
  for (RuleBand& band : bands) {
    // The question has to come before the change, because it is answered with false for a band
    // that is not content.
    if (StandsInsideLines(context, band)) band.is_content = false;
  }
}

bool IsRecordCrossedByBand(const ColumnContext& context, const RuleBand& band) {
  return AskOnce(context, band.answers, Question::kCrossed, [&] {
    if (band.kind != RuleBand::Kind::kPlain) return false;
    const float tolerance = 0.5f * GetClampedTenth(GetContextMinUnit(context));
    return std::ranges::any_of(GetCrossBands(context, band.axis), [&](const RuleBand& cross) {
      // Both directions are needed: the rules of each band must reach the place of the other.
      // Otherwise a short rule far off to the side would count as a crossing.
      return ProfileSpanRelation(band.profile, cross.extent, tolerance) != EdgeRelation::kNone &&
             ProfileSpanRelation(cross.profile, band.extent, tolerance) != EdgeRelation::kNone;
    });
  });
}

bool AreRecordElementsWhite(const RuleBand& band) {
  return band.answers.Ask(Question::kAllWhite, [&] {
    // Without the first check a band with no elements would pass as white. An unknown colour
    // counts as not white.
    return !band.elements.empty() &&
           std::ranges::all_of(band.elements, [](const CJXQDFLR_ContentElement* element) {
             const std::optional<Argb> color = GetElementColor(*element);
             return color && ColorDistance(*color, kWhite) < kSameColor + kEpsilon;
           });
  });
}

bool IsTextDominatedRecord(const ColumnContext& context, const RuleBand& band) {
  return band.answers.Ask(Question::kMostlyText, [&] {
    CJXQDFLR_RangeList texts;
    for (const CJXQDFLR_ContentElement* element : band.elements) {
      if (element->IsText()) texts.InsertRange(Across(BoxOf(context, *element), band.axis));
    }
    // Rules that cover 200 need 130 of text. The check for emptiness keeps out a band whose
    // profile has no length, where 0 >= 0 would hold.
    return !texts.IsEmpty() && texts.TotalLength() >= 0.65f * band.profile.TotalLength();
  });
}

const CJXQDFLR_RangeList& GetRefinedProfile(const ColumnContext& context, const RuleBand& band) {
  return band.refined_profile.Get([&] {
    const std::optional<CJXQDFLR_FloatRange> rule = FindDominantContentRange(context, band);
    // The single rule keeps the direction of the profile, on which ProfileSpanRelation depends.
    return rule ? CJXQDFLR_RangeList({*rule}, band.profile.forward) : band.profile;
  });
}

bool AreProfileGapsFilledInBlock(const ColumnContext& context, const RuleBand& band) {
  const float least = 0.5f * GetContextMinUnit(context);
  const ColumnBlock* block =
      FindSingleBlockOverlapping(context, {band.extent.lo, band.extent.hi + least}, band.axis);
  if (!block) return false;
  const auto is_filled = [&](const RangeGap& gap) {
    return RangeListSpanOverlapping(block->text_profile, gap.range).Length() > least;
  };
  // More than half of the gaps must be filled: of 3 gaps, 2 are enough, since 3 < 4, but 1 is not.
  // A band without gaps gives 0 < 0 and so false.
  return band.profile.GapCount() < 2 * std::ranges::count_if(Gaps(band.profile), is_filled);
}

ElementList CollectElementsOfClass(const ColumnContext& context, ElementSpan elements,
                                   ElementClass element_class) {
  ElementList found;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (GetElementCacheEntry(context, *element) == element_class) found.push_back(element);
  }
  return found;
}

std::optional<CJXQDFLR_FloatRange> FindRuleLineInElements(const ColumnContext& context, ElementSpan elements,
                                                          Axis axis, bool last) {
  constexpr float kLongLine = 0.6f;  // of the picture
  const CJXQDFLR_Rect box = UniteElementBoxes(elements);
  const std::optional<ElementPicture> picture = RenderElementsToBitmap(elements, box, 1);
  if (!picture) return std::nullopt;

  const CJXQ_DIBitmap& bitmap = picture->bitmap;
  // The bitmap shows the page, not the turned frame of the region, so the axes change places when
  // the context is not horizontal.
  const Axis on_page = IsContextHorizontal(context) ? axis : base::Other(axis);
  const bool by_rows = on_page == Axis::Y;
  const int lines = by_rows ? bitmap.height() : bitmap.width();
  const int length = by_rows ? bitmap.width() : bitmap.height();
  // A picture 100 pixels long needs a run of 60. The lower limit of 2 keeps a single pixel from
  // passing as a line in a tiny picture.
  const float least = std::max(kLongLine * length, 2.0f);
  const auto is_long_line = [&](int line) {
    int run = 0, longest = 0;
    for (int i = 0; i < length; ++i) {
      // The top byte is the alpha value: any ink lengthens the run, and an empty pixel starts it
      // again.
      run = bitmap.GetPixel(by_rows ? i : line, by_rows ? line : i) >> 24 ? run + 1 : 0;
      longest = std::max(longest, run);
    }
    return longest >= least;
  };
  CJXQDFLR_IntRangeSet found;
  for (int line = 0; line < lines; ++line) {
    // Neighbouring lines of pixels join into one range, so a thick rule is found as a whole.
    if (is_long_line(line)) found.InsertRange(CJXQDFLR_IntRange::At(line));
  }
  if (found.IsEmpty()) return std::nullopt;

  const CJXQDFLR_IntRange line = last ? found.Back() : found.Front();
  const float scale = CappedScale(box, 1);
  const auto place = [&](int pixel) {
    // Bitmap rows count downwards while y on the page grows upwards, hence the subtraction. With y
    // = 100, 20 rows and a scale of 2, rows 3 to 5 give 58.5 and 57.5, and the minimum and maximum
    // below put them in order.
    return (by_rows ? picture->y + lines - pixel : picture->x + pixel) / scale;
  };
  const CJXQDFLR_FloatRange extent{std::min(place(line.begin), place(line.end)),
                                   std::max(place(line.begin), place(line.end))};
  // The box goes back through the frame, so the answer is in the region's coordinates like the
  // extents of the bands.
  return Along(context.frame.Turn(CombineRectFromExtents(box, extent, on_page)), axis);
}

}  // namespace layout::ColumnSplit
