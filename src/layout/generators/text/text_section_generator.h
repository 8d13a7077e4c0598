#pragma once

// The generator for running text, which most of a page comes through.
//
// It writes lines only for text that stands alone. Whatever disturbs is peeled off as a layer of its own, and
// the rest comes back for another look:
//
//   in the section                                   what happens
//   no text, or text within a drawing or a table     refused: the next generator takes it
//   slanted, huge or tiny text beside ordinary text  a layer for each
//   a brace beside five lines, text of a comment     a layer for each, one for the text
//   running text                                     a text block, a row for each line
//
// Underlines, small pictures, links and the like stand in the row of their words, other graphics in rows
// between the lines.

#include "layout/generators/cascade.h"
#include "layout/generators/text/marks/decoration_pass.h"
#include "layout/generators/text/section_building.h"

namespace layout {

class CJXQDFLR_TextSectionGenerator final : public IJXQDFLR_RecipeGenerator {
 public:
  bool Run(Attempt& attempt) override;
  bool EmitLayers(LayerList& layers) override;

 private:
  CJXQDFLR_RecognizeContext& context() const { return attempt_->context(); }
  CJXQDFLR_SectRecipe& recipe() const { return attempt_->recipe; }

  // ---- The road of a section

  bool EmitAnnotationSection(LayerList& layers);
  // Makes one layer for each kind of text, if there are several.
  bool EmitMixedSectionLayers(LayerList& layers);
  void ResolveTextRotation();
  // Returns a picture that is not drawn yet.
  TextThumbnail MakeThumbnail() const;
  GroupingFacts GatherFacts(const TextThumbnail& thumbnail, const CJXQDFLR_IntRangeSet& leaders) const;
  // Returns how marks are looked for beside lines of that frame.
  MarkView ViewOfMarks(const ReadingFrame& frame = ReadingFrame()) const;
  void MakeParentAnnotDecorations();

  // ---- Emission

  // What is left over after lines, and marks, are as they should be.
  bool EmitDecorationLayers(LayerList& layers);
  bool EmitInkAnnotationLayers(LayerList& layers);
  bool EmitSectionLayers(LayerList& layers);
  void EmitPieceLayers(CJXQDFLR_TextSection piece, bool is_separate);
  void EmitAnnotationLayers(LayerList& layers);
  void AddLayer(LayerList& layers, ElementSpan elements) const;
  LayerList MakeAnnotationLayers();
  void CommitSplitElements();

  Attempt* attempt_ = nullptr;
  SectionContent content_;
  std::optional<ElementRectRotation> rotation_;  // of turned text
  CJXQDFLR_Rect content_box_;                    // levelled
  float text_cell_ = 0;  // of the thumbnail; that of the section's picture without one
  std::vector<CJXQDFLR_TextSection> sections_;
  std::vector<SplitElement> splits_;
  MarkLists marks_;
};

}  // namespace layout
