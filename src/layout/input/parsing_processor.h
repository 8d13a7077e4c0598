#pragma once

#include "layout/elements/page_object_link.h"
#include "layout/input/page_object_walker.h"
#include "layout/steps/processor.h"

class CJXQPDF_Font;

namespace layout {

class CJXQDFLR_DocDataRevert;
class PathTextReader;

struct CJXQDFLR_ParsingProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  CJXQDFLR_RefCountRef<CJXQDFLR_PageObjectElement_Page> page_link;
  CJXQDFLR_PageObjectWalker walker;
  int page_cursor = 0;  // the next page whose links are read into the document's store
  std::shared_ptr<CJXQDFLR_DocDataRevert> revert;  // while the document's stores are being read
  std::vector<const CJXQPDF_Font*> ocr_fonts;      // whose text is to be checked against their glyphs
  bool vote_done = false;
  std::shared_ptr<PathTextReader> path_reader;
};

// The first step of every pipeline. It links the page's objects and annotations, finds out from the direction
// of the text how the page is turned, reports that, and puts one content element for each link under a new
// root. Where the job has models for it, it reads glyphs, images and paths that do not say what text they
// are.
class CJXQDFLR_ParsingProcessor final : public Step<CJXQDFLR_ParsingProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;

  Status ParsePage(IJXQDFLR_CallBack* callback);
  StageResult CollectPageObjects();
  Status OrientPageAndBuildRoot(IJXQDFLR_CallBack* callback);
  // Gives the object that the walker has come to its link, unless it lies outside the options' clip.
  void LinkObject(CJXQPDF_PageObject& object);

  // These are defined in parsing_processor_annotations.cpp.
  bool ReadsAnnotations() const;
  StageResult ReadDocumentLinks();
  void ReadOutlineAndLabels();
  StageResult CollectAnnotations();
  void LinkAnnotation(CJXQPDF_Annot& annot);

  // These are defined in parsing_processor_ocr.cpp.
  void RecoverMissingUnicode();
  StageResult DecideFonts();
  void RecognizeImageText();
  StageResult RecognizePathText();
};

}  // namespace layout
