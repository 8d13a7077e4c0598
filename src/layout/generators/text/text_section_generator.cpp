/*
 * Decides whether a section is running text and, if so, sorts it into lines with their marks.
 * Run() sorts the elements by kind, refuses what does not read as text, settles the turn of the
 * text, draws a thumbnail of it, looks for marks and has the lines built; lines and leftovers then
 * go to EmitLayers(). The steps hand their results on through content_, rotation_, text_cell_ and
 * marks_, so their order matters.
 */
#include "layout/generators/text/text_section_generator.h"

#include "layout/elements/layers/element_groups.h"
#include "layout/elements/order/writing_direction.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/text/accents.h"
#include "layout/generators/text/drawing_checks.h"
#include "layout/generators/text/line_merging.h"

namespace layout {
namespace {

// Axis X gives rows and Y gives columns from right to left. The block counts as upright in both
// cases; a slant is carried by `rotation` alone.
ReadingFrame FrameOfLines(Axis axis, const std::optional<ElementRectRotation>& rotation) {
  const WritingDirection direction =
      axis == Axis::X ? WritingDirection::kLeftToRight : WritingDirection::kVerticalRightToLeft;
  return ReadingFrame({BlockRotation::kUpright, direction}, rotation);
}

}  // namespace

bool CJXQDFLR_TextSectionGenerator::Run(Attempt& attempt) {
  attempt_ = &attempt;
  LayerList& layers = attempt.candidates;
  const ElementSpan elements = attempt.elements();
  if (elements.empty()) return false;
  content_ = SortSectionElements(attempt.section, elements, recipe().canvas->grid.cell);
  // Equal sizes mean that there is nothing but links and markup. This has to be settled first, as
  // the next check refuses a section with neither upright nor turned or outsized text.
  if (content_.links_and_markup.size() == elements.size()) return EmitAnnotationSection(layers);

  const bool is_all_upright = content_.CountTurnedAndOutsized() == 0;
  // Turned or outsized text lets a section without upright text pass, since ResolveTextRotation()
  // can make that the text to read.
  if (is_all_upright && !content_.HasUprightText()) return false;
  const CJXQDFLR_PixelGrid& grid = recipe().canvas->grid;
  if (HasConnectedRotatedLabels(content_, grid)) return false;
  if (is_all_upright && IsTextCoveredByFrame(content_)) return false;
  if (EmitMixedSectionLayers(layers)) return true;

  // Must come before MakeThumbnail(), which takes its grid and frame from content_box_ and
  // rotation_.
  ResolveTextRotation();
  TextThumbnail thumbnail = MakeThumbnail();
  SiftLeaderCharacters(content_, attempt.edition());
  // Loose accents leave the text before it is drawn, so they make no cells in the thumbnail.
  // PlaceAccents() brings them back once there are lines.
  const std::vector<LooseAccent> accents = TakeLooseAccents(content_.text, thumbnail.frame());
  if (HasDominantGraphic(content_, grid) || !thumbnail.Render(content_.text)) return false;
  // Set before the marks are looked for: until then ViewOfMarks() falls back on the cell of the
  // section's picture.
  text_cell_ = thumbnail.cell();
  const MarkView view = ViewOfMarks(thumbnail.frame());
  CollectPathObjectDecorations(view, content_.others, marks_);
  CollectPathRunDecorations(view, content_.others, marks_);
  if (HasTableLikeGraphic(content_, grid)) return false;
  // Needs the annotation texts, which the next call moves out and clears.
  AttachAnnotationGroups(content_.annotation_texts, marks_);
  MakeParentAnnotDecorations();

  constexpr Editions kPassesOverLeaders = kFullOnly;
  const CJXQDFLR_IntRangeSet leaders = kPassesOverLeaders[attempt.edition()]
                                           ? CollectElementIndexRanges(content_.signs[MarkKind::kDot])
                                           : CJXQDFLR_IntRangeSet();
  SectionText block(thumbnail, content_.text, GatherFacts(thumbnail, leaders), attempt.edition());
  if (!BuildSections(block)) return false;
  // Text that was left over, or came back from a line that has been taken apart, may find its line now.
  for (CJXQDFLR_TextSection& section : block.sections) block.text.FinishSection(section);
  // Read after each section has had its turn, because FinishSection() may still find lines for
  // waiting text.
  content_.text = block.text.TakeAll();
  sections_ = std::move(block.sections);
  splits_ = std::move(block.splits);
  PlaceAccents(accents, sections_, content_.text);
  return EmitLayers(layers);
}

// Each link or markup is a line, as far as they do not overlap.
bool CJXQDFLR_TextSectionGenerator::EmitAnnotationSection(LayerList& layers) {
  CJXQDFLR_TextSection& section = sections_.emplace_back(FrameOfLines(Axis::X, std::nullopt));
  for (CJXQDFLR_ContentElement* annotation : content_.links_and_markup)
    section.AppendLine().AddElement(*annotation);
  MergeOverlappingLines(section.lines);
  content_.links_and_markup.clear();
  return EmitLayers(layers);
}

// Text at one angle, or of one unusual size, is read by itself.
void CJXQDFLR_TextSectionGenerator::ResolveTextRotation() {
  // A single angle goes before a single size. When neither group stands alone, content_.text stays
  // as it was sorted.
  if (content_.by_angle.size() == 1) {
    const auto& [angle, elements] = *content_.by_angle.begin();
    content_.text = elements;
    if (angle > 0) rotation_ = {.angle = angle};
  } else if (content_.by_size.size() == 1) {
    content_.text = content_.by_size.begin()->second;
  }
  const ElementList elements = content_.CollectPendingElements();
  content_box_ = BoxOf(elements);
  // The box is measured twice: as the elements lie, to find the centre to turn about, and then
  // levelled around that centre.
  if (rotation_) {
    rotation_->centre = content_box_.Center();
    content_box_ = BoxOf(elements, rotation_);
  }
  SortInPaintingOrder(content_.text);
}

TextThumbnail CJXQDFLR_TextSectionGenerator::MakeThumbnail() const {
  const CJXQDFLR_PixelGrid& section_grid = recipe().canvas->grid;
  const GroupAnalysis analysis = AnalyseElementsToBitmap(content_.text, rotation_);
  // Columns use the grid that the analysis found, if it found one. Rows get a grid laid over the
  // levelled box, so that it fits turned text.
  if (analysis.direction == WritingDirection::kVerticalRightToLeft) {
    return {analysis.grid.value_or(section_grid), FrameOfLines(Axis::Y, rotation_)};
  }
  return {{content_box_, section_grid.cell}, FrameOfLines(Axis::X, rotation_)};
}

GroupingFacts CJXQDFLR_TextSectionGenerator::GatherFacts(const TextThumbnail& thumbnail,
                                                         const CJXQDFLR_IntRangeSet& leaders) const {
  // `bridges` holds the address of `leaders`, so the caller's set must live as long as the facts
  // are in use; Run() keeps it beside the block.
  return {.frames = {FrameOfLines(Axis::X, rotation_), FrameOfLines(Axis::Y, rotation_)},
          .block_axis = thumbnail.frame().LineAxis(),
          .reference_size = thumbnail.cell(),
          .bridges = {&ArtifactIndices(context()), &leaders}};
}

MarkView CJXQDFLR_TextSectionGenerator::ViewOfMarks(const ReadingFrame& frame) const {
  const CJXQDFLR_PixelGrid& grid = recipe().canvas->grid;
  return {frame, grid, text_cell_ > 0 ? text_cell_ : grid.cell, attempt_->edition()};
}

void CJXQDFLR_TextSectionGenerator::MakeParentAnnotDecorations() {
  // Each annotation text becomes a mark of its own, so two comments are not mixed.
  for (AnnotationText& text : content_.annotation_texts) {
    marks_[MarkKind::kAnnotationText].push_back({std::move(text.elements)});
  }
  content_.annotation_texts.clear();
}

}  // namespace layout
