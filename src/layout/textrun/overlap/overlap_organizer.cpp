/*
 * Replaces the runs of a line in two stages: what stands in the old runs is collected and turned
 * into plans, and then each plan becomes a run that exists already or a new one. Items are planned
 * separately for each reading direction, and pass through steps that take out what they recognize,
 * so the order of the steps decides which of them gets an item. Old runs that were not used again
 * are retired at the end, once the new ones belong to the line.
 */
#include "layout/textrun/overlap/overlap_organizer.h"

#include <unordered_set>

#include "layout/elements/tree/structure_split.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/textrun/overlap/overlap_group.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// CollectItems adds such a run as a single item and does not look inside. In a line of mixed
// directions Process keeps it untouched.
bool StaysWhole(const Element& run) {
  return !run.Is(StructureType::kSpan) || IsThaiTextBlock(run) || IsArabicTextBlock(run);
}

// Items that are read in the same way.
struct SameDirection {
  BlockOrientation orientation;
  ItemList items;
};

// The content of runs inside runs stands by itself.
void CollectItems(const Element& run, BlockOrientation fallback, std::vector<SameDirection>& groups) {
  BlockOrientation orientation = run.GetOrientation();
  // Neither rotation nor direction counts as not set. Nested runs get the same fallback, the
  // orientation of the line, and not that of the run around them.
  if (orientation.GetRotation() == BlockRotation::kNone &&
      orientation.GetDirectionCode() == PageDirection::kNone) {
    orientation = fallback;
  }
  const auto add = [&](IJXQDFLR_Element& item) {
    const auto reads_alike = [&](const SameDirection& group) {
      return group.orientation.GetDirectionCode() == orientation.GetDirectionCode() &&
             group.orientation.GetRotation() == orientation.GetRotation();
    };
    auto group = std::ranges::find_if(groups, reads_alike);
    // Inserting at the end keeps the directions in the order in which they first appear.
    if (group == groups.end()) group = groups.insert(group, {orientation, {}});
    group->items.push_back(&item);
  };
  for (CJXQDFLR_ContentElement* content : Content(run)) add(*content);
  for (Element* child : Children(run)) {
    if (StaysWhole(*child)) {
      add(*child);
    } else {
      CollectItems(*child, fallback, groups);
    }
  }
}

// Text that was painted against its direction has been cut into characters. Those of a text that still follow
// each other make one run again.
std::vector<RunPlan> TakeCutTexts(ItemList& items, const ReadingFrame& frame) {
  const auto object_of = [](const IJXQDFLR_Element& item) {
    const CJXQDFLR_ContentElement* content = item.AsContentElement();
    const bool is_character = content && content->IsText() && IsMostlyHebrewElement(*content);
    // No value means that the item is no Hebrew text and cannot be part of a cut one.
    return is_character ? std::optional<int>(content->GetPageObjectIndex()) : std::nullopt;
  };
  std::vector<RunPlan> runs;
  ItemList rest;
  for (auto begin = items.begin(); begin != items.end();) {
    const std::optional<int> object = object_of(**begin);
    // An item without an object ends its range at once and goes back to the rest. Objects 7, 7,
    // none, 7 give one run of the first two; the last 7 stands alone and is left over as well.
    const auto end = std::find_if(begin + 1, items.end(), [&](const IJXQDFLR_Element* item) {
      return !object || object_of(*item) != object;
    });
    if (end - begin == 1) {
      rest.push_back(*begin);
    } else {
      ElementList content;
      for (IJXQDFLR_Element* item : std::ranges::subrange(begin, end))
        content.push_back(item->AsContentElement());
      runs.push_back(PlanRow(std::move(content), frame));
    }
    begin = end;
  }
  items = std::move(rest);
  return runs;
}

// Readings and whole rows are taken out before the text is cut, so the cuts do not reach them.
// PlanRuns gets what no other step has taken.
std::vector<RunPlan> PlanAnew(const Element& element, const LineEdit& line) {
  std::vector<SameDirection> groups;
  CollectItems(element, line.element.GetOrientation(), groups);
  std::vector<RunPlan> runs;
  for (SameDirection& group : groups) {
    const BlockOrientation orientation =
        line.frame.rotation() ? group.orientation.Unturned() : group.orientation;
    std::ranges::move(TakeReadings(group.items, line.frame), std::back_inserter(runs));
    std::ranges::move(TakeWholeRows(group.items, line.frame), std::back_inserter(runs));
    SplitOverlappedText(group.items, ReadingFrame(orientation, line.frame.rotation()));
    std::ranges::move(TakeCutTexts(group.items, line.frame), std::back_inserter(runs));
    std::ranges::move(PlanRuns(std::move(group.items), line.frame, line.OldTraits()),
                      std::back_inserter(runs));
  }
  return runs;
}

// The run that holds all these elements; null when they come from several.
Element* CommonOwner(const ElementList& content) {
  // Needs at least one element.
  Element* owner = content.front()->GetOwner();
  const bool is_common = std::ranges::all_of(
      content, [owner](const CJXQDFLR_ContentElement* element) { return element->GetOwner() == owner; });
  return is_common ? owner : nullptr;
}

bool IsRun(const Element* run, ContentsKind kind, BlockOrientation orientation) {
  return run && run->Is(StructureType::kSpan) && run->GetContentsKind() == kind &&
         run->GetOrientation() == orientation;
}

// A run that is there already stays. Pieces of one have its attributes.
Element& RunFor(const RunPlan& plan, BlockOrientation orientation, CJXQDFLR_RecognizeContext& context) {
  if (plan.whole) return *plan.whole->AsStructureElement();
  if (plan.rows.empty()) {
    const Element* owner = CommonOwner(plan.content);
    // The same elements in the same order, kind and orientation: the run is used again, so that
    // organizing a line twice leaves its tree as it is.
    if (IsRun(owner, plan.kind, orientation) && std::ranges::equal(Content(*owner), plan.content)) {
      return *plan.content.front()->GetOwner();
    }
    Element& run = NewStructure(context, StructureType::kSpan);
    if (owner && owner->Is(StructureType::kSpan)) run.CopyAttrsFrom(*owner);
    run.GetContents().SetChildren(plan.content, plan.kind, orientation);
    return run;
  }
  StructureList rows;
  // The rows come first, because a stack that exists already is found through the owner of its
  // first row.
  for (const RunPlan& row : plan.rows) rows.push_back(&RunFor(row, orientation, context));
  Element* owner = rows.front()->GetOwner();
  if (IsRun(owner, ContentsKind::kStacked, orientation) && std::ranges::equal(Children(*owner), rows))
    return *owner;
  return NewGroup(context, StructureType::kSpan, rows, ContentsKind::kStacked, orientation);
}

}  // namespace

void CJXQDFLR_TextRun_OverlapOrganizer::Process(LineEdit& line) {
  line.ReleaseDecorations();

  const BlockOrientation orientation = line.element.GetOrientation();
  const auto runs_otherwise = [&](const Element* child) {
    return child->Is(StructureType::kSpan) &&
           child->GetOrientation().GetWritingDirection() != orientation.GetWritingDirection();
  };
  StructureList runs;
  const auto add = [&](const std::vector<RunPlan>& plans, BlockOrientation direction) {
    for (const RunPlan& plan : plans) runs.push_back(&RunFor(plan, direction, line.context()));
  };
  // Runs that are read in different directions do not mix.
  if (std::ranges::any_of(line.children, runs_otherwise)) {
    // Each child is planned by itself here, so no item moves from one run to another. Otherwise
    // the line is planned as a whole.
    for (Element* child : line.children) {
      if (runs_otherwise(child) || StaysWhole(*child)) {
        runs.push_back(child);
      } else {
        add(PlanAnew(*child, line), child->GetOrientation());
      }
    }
  } else {
    add(PlanAnew(line.AsItWas(), line), orientation);
  }

  // Must come before the loop below: an old run whose owner is still the line, and which is not
  // among the new ones, is no longer needed.
  for (Element* run : runs) run->SetOwner(&line.element);
  // Filled before `runs` is moved into the line.
  const std::unordered_set<const Element*> kept(runs.begin(), runs.end());
  for (Element* old : std::exchange(line.children, std::move(runs))) {
    // Some have become rows of a stack.
    if (!kept.contains(old) && old->GetOwner() == &line.element) Retire(*old);
  }
  // The plans were made by direction and by step, not in the order of the line.
  line.Sort();
}

}  // namespace layout
