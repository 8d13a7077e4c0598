/*
 * Makes, finds, copies and empties the contexts that hold what the split knows of each section.
 * They sit in a store of the job, keyed by section, and a context finds its parent by looking up
 * the owner of its region. A new one knows only its region and reading direction until it is
 * prepared. After the split it is reset but not removed, because sections inside still ask where
 * the parent was cut.
 */
#include "layout/columnsplit/context/column_context.h"

#include <algorithm>
#include <unordered_map>

#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/figures/covers/figure_record.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/element_access.h"
#include "layout/elements/order/writing_direction.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/observer.h"

namespace layout::ColumnSplit {
namespace {

// Only looked up, never walked.
struct ColumnContexts {
  // The pointers keep each context at its address while the map grows, so references stay good
  // until the entry is erased.
  std::unordered_map<const CJXQDFLR_StructureElement*, std::unique_ptr<ColumnContext>> of;
};

}  // namespace

ColumnContext::ColumnContext(CJXQDFLR_StructureElement& region, WritingDirection direction)
    : region(region), frame({BlockRotation::kUpright, direction}) {}

// The copy is not entered in the job's store: looking up the region still finds the registered
// context. Strips and kept rule data start out empty and are worked out from the new content,
// while box and measures remain those of the whole. The facts are sized from `elements`, since
// `content` has been moved from by then.
ColumnContext::ColumnContext(const ColumnContext& whole, ElementList content)
    : region(whole.region),
      frame(whole.frame),
      elements(std::move(content)),
      box(whole.box),
      element_facts(elements.size()),
      text_extents(whole.text_extents),
      text_indices(whole.text_indices),
      base_unit(whole.base_unit),
      recipe_unit(whole.recipe_unit),
      line_gap(whole.line_gap),
      lines(whole.lines),
      in_table_cell(whole.in_table_cell),
      single_line_bands(whole.single_line_bands),
      split_result(whole.split_result),
      answers(whole.answers) {
  // The lines are copied with what was noted about them in the whole, so their parting spaces have
  // to be forgotten for the other content.
  std::ranges::for_each(lines, ForgetPartingSpaces);
}

// Defined here because destroying the lines needs the full type of ColumnTextLine, which the
// header leaves to text_line.h.
ColumnContext::~ColumnContext() = default;

CJXQDFLR_RecognizeContext& ColumnContext::job() const { return region.GetRecognizeContext(); }

bool ColumnContext::CutsSingleLines() const {
  return edition() == Edition::Full && job().options.cut_single_lines;
}

void NoteCircle(const ColumnContext& context, const std::source_location& question) {
  RecognitionObserver* observer = context.job().options.observer;
  if (!observer) return;
  // "bool layout::ColumnSplit::IsListLine(const ColumnContext&, …)"
  std::string_view name = question.function_name();
  name = name.substr(0, name.find('('));
  // Without parameters the name follows the last colon or space, here "IsListLine". A bare name
  // has neither and is passed on whole.
  const size_t before = name.find_last_of(": ");
  observer->QuestionReachedItself(before == name.npos ? name : name.substr(before + 1));
}

ColumnContext* LookupColumnContext(const CJXQDFLR_StructureElement* section) {
  if (!section) return nullptr;
  const auto& contexts = section->GetRecognizeContext().PerJob<ColumnContexts>().of;
  const auto found = contexts.find(section);
  return found == contexts.end() ? nullptr : found->second.get();
}

ColumnContext& GetOrCreateColumnContext(CJXQDFLR_StructureElement& section) {
  if (ColumnContext* known = LookupColumnContext(&section)) return *known;
  const ElementList content = GetContentElementsDeep(section);
  // The direction is settled once, from the content at this moment, and the frame is const. Only
  // removing the context and making a new one can change it.
  const bool is_vertical = RunsDown(content);
  section.SetAttr(attr::kColumnWritingMode,
                  is_vertical ? WritingMode::kVerticalRightToLeft : WritingMode::kLeftToRight);
  auto& contexts = section.GetRecognizeContext().PerJob<ColumnContexts>().of;
  auto made = std::make_unique<ColumnContext>(
      section, is_vertical ? WritingDirection::kVerticalRightToLeft : WritingDirection::kLeftToRight);
  return *contexts.emplace(&section, std::move(made)).first->second;
}

// References to the context end here, and for sections inside, ColumnContextAxisExtent then
// returns null.
void RemoveColumnContext(const CJXQDFLR_StructureElement& section) {
  section.GetRecognizeContext().PerJob<ColumnContexts>().of.erase(&section);
}

void ResetColumnContext(ColumnContext& context) {
  context.is_prepared = false;
  context.answers = {};
  context.elements.clear();
  ForgetElementFacts(context, Overrides::kForget);
  ForgetGapLists(context);
  ForgetFigureRecords(context);
  for (ColumnTextLine& line : context.lines) line.elements.clear();
  // Goes to the strips directly, since GapContextStrips would build those that nobody has asked
  // for.
  for (const Axis axis : base::kAxes) {
    for (ColumnBlock& block : context.strips_[axis].items) KeepOnlyExtents(block);
  }
}

CJXQDFLR_FloatRange ColumnContextAxisExtent(const ColumnContext& context, Axis axis) {
  const ColumnContext* parent = LookupColumnContext(context.region.GetOwner());
  if (!parent || !parent->split_result.cut) return {};
  const CJXQDFLR_Rect region = GetSplitRegionRect(*parent, parent->split_result);
  // The two regions may be turned differently, so the rectangle goes from the parent's frame to
  // the page and from there into this one.
  const CJXQDFLR_FloatRange extent = Along(context.frame.Turn(parent->frame.Back(region)), axis);
  switch (parent->split_result.kind) {
    case SplitKind::kGap:
      return extent;
    case SplitKind::kFigure:
    case SplitKind::kArtifact: {
      // With this region at 100 to 300 and the figure at 320 to 400, the result is 300 to 320. If
      // they overlap or touch on this axis, there is no space between them and the result is null.
      const CJXQDFLR_FloatRange own = Along(context.box, axis);
      if (RangesOverlap(own, extent, Touching::Counts)) return {};
      return FloatRangeGapBetween(own, extent);
    }
    default:
      return {};
  }
}

// At size 10 a height below 12.5 is enough by itself. Up to 18 in the full edition, or 15.5 in the
// lite one, the line also needs such an inline gap. A line without a font size fails both tests.
bool LineIsOneLineThick(const ColumnContext& context, const ColumnTextLine& line) {
  constexpr PerEdition<float> kRaisedPieces{.full = 1.8f, .lite = 1.55f};
  const float height = line.extent.Length();
  return IsBelowOneAndQuarterOf(line.font_size, height) ||
         (height < kRaisedPieces[context.edition()] * line.font_size &&
          LineHasRObjSucInlineGap(context, line));
}

// A block of size 10 and height 15 fails the first test, but can still pass by the line at its
// extent, which is judged by its own size and may have raised pieces. Without a single line there
// the answer is no.
bool BlockIsOneLineThick(const ColumnContext& context, const ColumnBlock& block) {
  if (IsBelowOneAndQuarterOf(block.font_size, block.extent.Length())) return true;
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, block.extent);
  return line && LineIsOneLineThick(context, *line);
}

}  // namespace layout::ColumnSplit
