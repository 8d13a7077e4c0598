/*
 * Applies a fixed table of passes to the lines of a section, in small steps whose position is kept
 * in the state between calls. A first stage lists the flows, those inside frames ahead of the flow
 * around them. A second stage takes the flows one by one: a pass goes through all lines of a flow
 * before the next pass starts there, so later passes find the neighbouring lines already treated
 * by earlier ones. The traits that decide whether a pass has work on a line are cached, and
 * dropped when a pass edits that line.
 */
#include "layout/processors/text_blocks/text_run_processor.h"

#include "layout/framework/verdicts.h"
#include "layout/textrun/actual_text/actual_text_organizer.h"
#include "layout/textrun/bidi/bidi_organizer.h"
#include "layout/textrun/decorations/decoration_organizer.h"
#include "layout/textrun/emphasis_organizer.h"
#include "layout/textrun/formulas/formula_organizer.h"
#include "layout/textrun/formulas/formula_preprocessing_organizer.h"
#include "layout/textrun/links/link_organizer.h"
#include "layout/textrun/marks/artifact_organizer.h"
#include "layout/textrun/misreadings/checker_organizer.h"
#include "layout/textrun/misreadings/list_style_organizer.h"
#include "layout/textrun/overlap/overlap_organizer.h"
#include "layout/textrun/reposition_organizer.h"
#include "layout/textrun/runs/baseline_organizer.h"
#include "layout/textrun/runs/height_organizer.h"
#include "layout/textrun/runs/hyphen_organizer.h"
#include "layout/textrun/runs/interval_organizer.h"
#include "layout/textrun/scripts/shape_text_organizer.h"
#include "layout/textrun/stacks/row_order_organizer.h"
#include "layout/textrun/stacks/ruby_organizer.h"
#include "layout/textrun/stacks/warichu_organizer.h"
#include "layout/textrun/unify/unify_organizer.h"

namespace layout {
namespace {

// The third column is what a pass needs to have anything to do. What cuts at gaps or sorts needs several
// elements in the line, what looks at decorations a mark, what reorders letters those of such a script. Any
// other line would come out as it went in, and is passed over.
constexpr CJXQDFLR_TextRunOrganizer kOrganizers[] = {
    {.name = "drawn text was read",
     .Process = CJXQDFLR_TextRun_ActualTextOrganizer::Process,
     .acts_on = kGraphics,
     .organizes = Organizes::kAnyGroup,
     .editions = kFullOnly,
     .in_reduced_analysis = false,
     .needs_models = true},
    {.name = "misread characters were set right",
     .Process = CJXQDFLR_TextRun_CheckerOrganizer::Process,
     .acts_on = kRecognizedText,
     .organizes = Organizes::kAnyGroup,
     .editions = kFullOnly,
     .in_reduced_analysis = false},
    {"detected formulas were tidied up", CJXQDFLR_TextRun_PreprocessingFormulaOrganizer::Process, kFormulas,
     Organizes::kAnyGroup, kFullOnly},
    {"letters and their marks were put in order", CJXQDFLR_TextRun_ShapeTextOrganizer::Process,
     kClusterScripts},
    {"text from right to left was put in order", CJXQDFLR_TextRun_BidiOrganizer::Process,
     kRightToLeft | kMongolian | kPaintedBackwards},
    {"text that jumps back is two texts", CJXQDFLR_TextRun_RepositionOrganizer::Process, kAnyLine,
     Organizes::kAnyGroup},
    // The dots that stress a text are elements beside it.
    {"dots stress characters", CJXQDFLR_TextRun_EmOrganizer::Process, kSeveralParts},
    // Earlier decorations become runs again, to be looked for anew.
    {"runs were built from all that stands in the line", CJXQDFLR_TextRun_OverlapOrganizer::Process,
     kSeveralParts | kDecorations},
    {"strokes that are one mark were joined", CJXQDFLR_TextRun_ArtifactOrganizer::Process, kGraphics},
    {"text is underlined, struck out or highlighted", CJXQDFLR_TextRun_DecorationOrganizer::Process},
    {"marks between words were joined", CJXQDFLR_TextRun_ArtifactOrganizer::RegroupGapMarks,
     kGraphics | kLinksOrMarkup},
    // One element may hold a raised number, and be underlined in part.
    {"text of several sizes or heights was parted", CJXQDFLR_TextRun_HeightOrganizer::Process,
     kSeveralParts | kRaisedCharacters | kDecorations},
    {"text was parted at wide gaps", CJXQDFLR_TextRun_IntervalOrganizer::Process, kSeveralParts,
     Organizes::kAnyGroup},
    {"text that leaves its row was parted", CJXQDFLR_TextRun_BaselineOrganizer::CutAtRowChanges,
     kSeveralParts, Organizes::kAnyGroup},
    {"text printed twice was made one", CJXQDFLR_TextRun_UnifyOrganizer::Process, kAnyLine},
    {"small characters tell how to read those below", CJXQDFLR_TextRun_RubyOrganizer::Process, kStackedRows},
    {"small rows are a note in the line", CJXQDFLR_TextRun_WarichuOrganizer::Process, kStackedRows},
    {"two rows are two lines", CJXQDFLR_TextRun_RowOrderOrganizer::Process, kStackedRows},
    {"a word goes on in the next line", CJXQDFLR_TextRun_HyphenOrganizer::Process, kHyphenAtEnd},
    // The bar of a fraction is a decoration. A line of graphics becomes one drawing.
    {"formulas were found", CJXQDFLR_TextRun_FormulaOrganizer::Process,
     kOperators | kStackedRows | kDecorations | kGraphics, Organizes::kLines, kFullOnly},
    {"fractions were stacked", CJXQDFLR_TextRun_FormulaOrganizer::StackFractions, kDecorations | kGraphics,
     Organizes::kLines, kLiteOnly},
    {"Latin phrases became one run again", CJXQDFLR_TextRun_BidiOrganizer::RestoreRuns, kRightToLeft},
    {"links were found", CJXQDFLR_TextRun_LinkOrganizer::Process},
    {.name = "drawn text was joined",
     .Process = CJXQDFLR_TextRun_ActualTextOrganizer::MergeAndFileLegends,
     .organizes = Organizes::kAnyGroup,
     .editions = kFullOnly,
     .in_reduced_analysis = false,
     .needs_models = true},
    {"runs from right to left were united", CJXQDFLR_TextRun_BidiOrganizer::MergeRightToLeftLines,
     kRightToLeft},
    {"baselines were measured", CJXQDFLR_TextRun_BaselineOrganizer::SetBaselines},
    {.name = "drawn boxes got characters",
     .Process = CJXQDFLR_TextRun_ListStyleOrganizer::Process,
     .organizes = Organizes::kAnyGroup,
     .editions = kFullOnly,
     .needs_models = true},
};

// Pushes in post-order: what stands in a frame is listed, and so organized, before the flow that
// contains the frame. An element whose contents are not a flow adds nothing and ends the
// recursion.
void CollectFlows(CJXQDFLR_StructureElement& element, StructureList& flows) {
  if (element.GetContentsKind() != ContentsKind::kFlow) return;
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    // The test for children must come first, as front() on an empty list is undefined.
    const bool is_frame = child->Is(StructureType::kFrame) && !Children(*child).empty();
    if (is_frame) CollectFlows(*Children(*child).front(), flows);  // before its rulings
  }
  flows.push_back(&element);
}

// These checks need only the options and the element's type, so they run before any traits are
// worked out. A line suits every pass in this respect. Another group suits only passes marked
// kAnyGroup, and only if it is not a block. An element without children is refused either way.
bool MayOrganize(const CJXQDFLR_TextRunOrganizer& organizer, const CJXQDFLR_StructureElement& line) {
  const CJXQDFLR_RecognizeOptions& options = line.GetRecognizeContext().options;
  return organizer.editions[options.version] &&
         (organizer.in_reduced_analysis || !options.reduced_analysis) &&
         (!organizer.needs_models || options.models) &&
         (line.Is(StructureType::kLine) ||
          (organizer.organizes == Organizes::kAnyGroup && !IsBlockType(line.GetType()))) &&
         !Children(line).empty();
}

}  // namespace

// The table has static storage, so the span stays valid for as long as the program runs.
std::span<const CJXQDFLR_TextRunOrganizer> TextRunOrganizers() { return kOrganizers; }

Status CJXQDFLR_TextRunProcessor::Run(IJXQDFLR_CallBack* callback) {
  // The first stage does its work in one go, while the second is called again for as long as it
  // returns kMore. It relies on the list of flows being complete and in its final order, since it
  // addresses them by index.
  return RunStages(state_->cursor,
                   {[&] { CollectFlows(*state_->element, state_->flows); },
                    [&] {
                      // A reference, so that moving on to the next flow is remembered in the
                      // state. The end is tested before the flow is accessed, which also covers a
                      // section without flows.
                      size_t& flow = state_->cursor.item;
                      if (flow == state_->flows.size()) return kDone;
                      // Finishing a flow still returns kMore. The next call then either starts the
                      // next flow or finds that there is none.
                      if (OrganizeNextLine(*state_->flows[flow]) == kDone) ++flow;
                      return kMore;
                    }},
                   callback);
}

StageResult CJXQDFLR_TextRunProcessor::OrganizeNextLine(CJXQDFLR_StructureElement& flow) {
  for (; state_->organizer < std::size(kOrganizers); ++state_->organizer, state_->line = 0) {
    // A pass may add lines.
    while (state_->line < Children(flow).size()) {
      // The index moves on before the pass runs, so returning here does not repeat the line. Since
      // the number of children is read again each time, lines added further down get this pass
      // too.
      if (Organize(kOrganizers[state_->organizer], flow, state_->line++)) return kMore;
    }
  }
  // The next flow has to begin with the first pass again. The line index is already 0, set by the
  // last step of the loop.
  state_->organizer = 0;
  return kDone;
}

bool CJXQDFLR_TextRunProcessor::Organize(const CJXQDFLR_TextRunOrganizer& organizer,
                                         CJXQDFLR_StructureElement& flow, size_t index) {
  const StructureSpan lines = Children(flow);
  CJXQDFLR_StructureElement& line = *lines[index];
  if (!MayOrganize(organizer, line)) return false;
  // Several passes ask about the same line, so its traits are worked out once. A new entry starts
  // out with default values and is filled in right away.
  const auto [known, is_new] = state_->traits.try_emplace(&line);
  if (is_new) known->second = TraitsOf(line);
  // One common bit is enough: a pass for kSeveralParts | kDecorations runs on a line that has
  // either. kAnyLine skips the test, so even a line without any traits is accepted.
  if (organizer.acts_on != kAnyLine && !(known->second & organizer.acts_on)) return false;

  // The neighbours are taken from the flow as it is now, after the edits of earlier passes. The
  // first line is given no previous one and the last no next one.
  LineSurroundings around{.traits = known->second};
  if (index + 1 < lines.size()) around.next = lines[index + 1];
  if (index > 0) around.previous = lines[index - 1];
  // The centre is that of the whole flow, not of the line, so all its lines are turned about the
  // same point.
  if (const int angle = flow.GetAttr(attr::kRotation); angle > 0)
    around.rotation = {angle, BoxOf(flow).Center()};
  const uint64_t edit_count = context().edit_count();
  {
    // The inner block ends the life of the edit before the count is read again, so whatever its
    // destructor changes is noticed as well.
    LineEdit edit(line, around);
    organizer.Process(edit);
  }
  // Only a real change makes the cached traits stale and is noted as a decision. The next pass
  // that may work on this line then computes them anew.
  if (context().edit_count() != edit_count) {
    state_->traits.erase(&line);
    NoteSubject(context(), line);
    NoteDecision(context(), organizer.name);
  }
  // True even if nothing was edited: the pass has run, and the caller ends its step after that.
  return true;
}

}  // namespace layout
