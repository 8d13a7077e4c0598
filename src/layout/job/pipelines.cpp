/*
 * Chooses the list of recognition steps for a set of options and runs it on a context.
 * BuildTreePipeline narrows the options for the lite edition and gives the job one child, a
 * CJXQDFLR_TreeBuildProcessor over the list from StepsFor. Its Start makes a processor for each
 * entry of the list, and OnChildFinished checks the tree after each one and tells the observer.
 * Child and entry are matched by index alone, so both have to stay in the same order.
 */
#include "layout/job/pipelines.h"

#include "layout/elements/tree/check_tree.h"
#include "layout/framework/observer.h"
#include "layout/input/page_levelling.h"
#include "layout/input/parsing_processor.h"
#include "layout/processors/artifacts/artifact_processor.h"
#include "layout/processors/backgrounds/background_processor.h"
#include "layout/processors/backgrounds/character_vote_processor.h"
#include "layout/processors/backgrounds/ink_box_processor.h"
#include "layout/processors/cell_alignment.h"
#include "layout/processors/columns/column_processor.h"
#include "layout/processors/contents/title_processor.h"
#include "layout/processors/contents/toc_outlines_processor.h"
#include "layout/processors/continuation/continued_tables.h"
#include "layout/processors/continuation/cross_column_paragraphs.h"
#include "layout/processors/continuation/cross_page_paragraphs.h"
#include "layout/processors/cross_page/cross_page_processor.h"
#include "layout/processors/detected_headings/heading_detector.h"
#include "layout/processors/detection/step/detection_processor.h"
#include "layout/processors/event_report.h"
#include "layout/processors/figures/cell_graphics.h"
#include "layout/processors/figures/figure_processor.h"
#include "layout/processors/forms/form_processor.h"
#include "layout/processors/headings/document_heading_processor.h"
#include "layout/processors/navigation/destination_processor.h"
#include "layout/processors/navigation/outlines_processor.h"
#include "layout/processors/nested_tables/nested_table_processor.h"
#include "layout/processors/reading_order.h"
#include "layout/processors/separate/detected_blocks.h"
#include "layout/processors/separate/separate_processor.h"
#include "layout/processors/slides/slide_processor.h"
#include "layout/processors/split_lines/split_line_processor.h"
#include "layout/processors/supplement/supplement_processor.h"
#include "layout/processors/text_blocks/link_references.h"
#include "layout/processors/text_blocks/text_block_processor.h"
#include "layout/processors/text_blocks/text_run_processor.h"
#include "layout/processors/watermarks/watermark_processor.h"
#include "layout/steps/section_walk.h"

namespace layout {
namespace {

// The order is the design: each step works on the tree as those before it left it.
constexpr PipelineStep kFullSteps[] = {
    {"ParsingProcessor", Make<CJXQDFLR_ParsingProcessor>},
    {"ArtifactProcessor", Make<CJXQDFLR_ArtifactProcessor>},
    {"WatermarkProcessor", Make<CJXQDFLR_WatermarkProcessor>},
    {"DetectionProcessor", Make<CJXQDFLR_DetectionProcessor>},
    {"CrossPageProcessor", Make<CJXQDFLR_CrossPageProcessor>},
    {"SeparateProcessor", Make<CJXQDFLR_SeparateProcessor>},
    {"Separate2Processor", Make<CJXQDFLR_Separate2Processor>},
    {"ColumnProcessor", Make<CJXQDFLR_ColumnProcessor>},
    {"SlideProcessor", Make<CJXQDFLR_SlideProcessor>},
    {"BBoxProcessor", Make<CJXQDFLR_BBoxProcessor>},
    {"ActualTextPostProcessor", Make<CJXQDFLR_ActualTextPostProcessor>},
    {"AIFigureProcessor", Make<CJXQDFLR_AIFigureProcessor>},
    {"TextRunProcessor", Make<CJXQDFLR_SectionReverseProcessor<CJXQDFLR_TextRunProcessor>>},
    {"SemanticCorrectionProcessor", Make<CJXQDFLR_SemanticCorrectionProcessor>},
    {"SplitLineProcessor", Make<CJXQDFLR_SplitLineProcessor>},
    {"LinkRefProcessor", Make<CJXQDFLR_LinkRefProcessor>},
    {"OutlinesProcessor", Make<CJXQDFLR_OutlinesProcessor>},
    {"TextBlockProcessor", Make<CJXQDFLR_SectionReverseProcessor<CJXQDFLR_TextBlockProcessor>>},
    {"SupplementProcessor", Make<CJXQDFLR_SectionReverseProcessor<CJXQDFLR_SupplementProcessor>>},
    {"TOCOutlinesProcessor", Make<CJXQDFLR_TOCOutlinesProcessor>},
    {"HeadingDetectionProcessor", Make<CJXQDFLR_HeadingDetectionProcessor>},
    {"TitleProcessor", Make<CJXQDFLR_TitleProcessor>},
    {"NestTableProcessor", Make<CJXQDFLR_NestTableProcessor>},
    {"BackgroundProcessor", Make<CJXQDFLR_BackgroundProcessor>},
    {"FormProcessor", Make<CJXQDFLR_FormProcessor>},
    {"DestinationProcessor", Make<CJXQDFLR_DestinationProcessor>},
    {"DocHeadingProcessor", Make<CJXQDFLR_DocHeadingProcessor>},
    {"PlainHeadingProcessor", Make<PlainHeadingProcessor>},
    {"ReadingOrderProcessor", Make<ReadingOrderProcessor>},
    {"CrossPageTableProcessor", Make<CJXQDFLR_CrossPageTableProcessor>},
    {"CrossParagraphProcessor", Make<CJXQDFLR_CrossParagraphProcessor>},
    {"CrossPageParaProcessor", Make<CJXQDFLR_CrossPageParaProcessor>},
    {"EventTrackingProcessor", Make<CJXQDFLR_EventTrackingProcessor>},
};

// DetectionProcessor rests here: RestrictToLiteEdition turns its model off.
constexpr PipelineStep kLiteSteps[] = {
    {"ParsingProcessor", Make<CJXQDFLR_ParsingProcessor>},
    {"ArtifactProcessor", Make<CJXQDFLR_ArtifactProcessor>},
    {"WatermarkProcessor", Make<CJXQDFLR_WatermarkProcessor>},
    {"DetectionProcessor", Make<CJXQDFLR_DetectionProcessor>},
    {"SeparateProcessor", Make<CJXQDFLR_SeparateProcessor>},
    {"ColumnProcessor", Make<CJXQDFLR_ColumnProcessor>},
    {"TextRunProcessor", Make<CJXQDFLR_SectionReverseProcessor<CJXQDFLR_TextRunProcessor>>},
    {"SplitLineProcessor", Make<CJXQDFLR_SplitLineProcessor>},
    {"TextBlockProcessor", Make<CJXQDFLR_SectionReverseProcessor<CJXQDFLR_TextBlockProcessor>>},
    {"SupplementProcessor", Make<CJXQDFLR_SectionReverseProcessor<CJXQDFLR_SupplementProcessor>>},
    {"NestTableProcessor", Make<CJXQDFLR_NestTableProcessor>},
    {"TableDataCellAlignProcessor", Make<CJXQDFLR_TableDataCellAlignProcessor>},
    {"BackgroundProcessor", Make<CJXQDFLR_BackgroundProcessor>},
    {"ReadingOrderProcessor", Make<ReadingOrderProcessor>},
};

// Only sets aside what is no content: artifacts and watermarks.
constexpr PipelineStep kLiteArtifactSteps[] = {
    {"ParsingProcessor", Make<CJXQDFLR_ParsingProcessor>},
    {"ArtifactProcessor", Make<CJXQDFLR_ArtifactProcessor>},
    {"WatermarkProcessor", Make<CJXQDFLR_WatermarkProcessor>},
};

// The same, and then cuts the page into sections.
constexpr PipelineStep kLiteSectionSteps[] = {
    {"ParsingProcessor", Make<CJXQDFLR_ParsingProcessor>},
    {"ArtifactProcessor", Make<CJXQDFLR_ArtifactProcessor>},
    {"WatermarkProcessor", Make<CJXQDFLR_WatermarkProcessor>},
    {"SeparateProcessor", Make<CJXQDFLR_SeparateProcessor>},
};

// Changes the options in place, so whatever reads them from the context later finds the restricted
// values and not those asked for. version, lite_mode and observer stay as they are, since StepsFor
// and OnChildFinished still read them.
void RestrictToLiteEdition(CJXQDFLR_RecognizeOptions& options) {
  options.glyph_text = GlyphTextSource::kNone;
  options.line_ocr = CJXQDFLR_RecognizeOptions::kLineOcrOff;
  // Taken from default-constructed options, so that a new default needs no change here.
  options.language_model = CJXQDFLR_RecognizeOptions{}.language_model;
  options.detection_model = 0;
  options.heading_model = 0;
  options.restore_charts = false;
  options.reduced_analysis = true;
}

}  // namespace

// The spans point at constexpr arrays of this file, which live as long as the program, so a caller
// may keep them. lite_mode has a say only when the version is not Full, and a mode not named here
// gets the whole lite list of 14 steps.
std::span<const PipelineStep> StepsFor(const CJXQDFLR_RecognizeOptions& options) {
  if (options.version == Edition::Full) return kFullSteps;
  if (options.lite_mode == LiteMode::kArtifacts) return kLiteArtifactSteps;
  if (options.lite_mode == LiteMode::kSections || options.lite_mode == LiteMode::kSectionsToo)
    return kLiteSectionSteps;
  return kLiteSteps;
}

// The processors are made here and not in the constructor, so each start has fresh ones. Appending
// from front to back gives child i the entry steps_[i], which OnChildFinished relies on.
Status CJXQDFLR_TreeBuildProcessor::Start(ContextRef context) {
  // The parameter hides the method context() and is moved from here, so the rest of this function
  // must not use it.
  const Status status = CJXQDFLR_CompositeProcessor::Start(std::move(context));
  for (const PipelineStep& step : steps_) Append(step.make());
  return status;
}

// The tree is checked as the step left it, before LayPageAskewAgain can touch the context. The
// observer comes last, and after the final step it is therefore called with the page already laid
// back.
bool CJXQDFLR_TreeBuildProcessor::OnChildFinished(size_t index) {
  AssertSoundTree(context().result_root, steps_[index].name);
  // True once in a complete run: in the artifact list of three steps at index 2. Steps in between
  // all work before this call.
  if (index + 1 == steps_.size()) LayPageAskewAgain(context());
  RecognitionObserver* observer = context().options.observer;
  // Without an observer the result is true, otherwise the observer's answer is handed on. It is
  // told the name in the table, so renaming an entry changes what observers hear.
  return !observer || observer->StepFinished(steps_[index].name, context());
}

// The restriction has to come first, because both the job and StepsFor are given the context's
// options after it. The reference is const but the context behind it is not, which is why its
// options can be written.
void BuildTreePipeline(const ContextRef& context, CJXQDFLR_CompositeProcessor& job) {
  if (context->edition() == Edition::Lite) RestrictToLiteEdition(context->options);
  job.Start(context);
  job.Append(std::make_unique<CJXQDFLR_TreeBuildProcessor>(StepsFor(context->options)));
}

}  // namespace layout
