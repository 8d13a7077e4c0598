#pragma once

#include <deque>
#include <memory>

#include "layout/basics/run_stages.h"
#include "layout/processors/separate/separate_recognizer.h"

namespace layout {

// Offers every leaf of the page to the recognisers of sections, table rows and lines, and then whatever they
// have made, until nothing is left to recognise. Each step is a stage for RunStages.
class RecognizerLoop {
 public:
  // The leaves below `root`, but for what has been set aside and the insides of figures.
  void CollectLeafElements(CJXQDFLR_StructureElement& root);
  void Add(CJXQDFLR_StructureElement& leaf) { queue_.push_back(&leaf); }
  void CreateRecognizers(CJXQDFLR_RecognizeContext& context);
  // Asks one recogniser, or lets it build.
  StageResult RunRecognizers();

 private:
  bool TakeNextElement();
  void GoOn();

  std::deque<CJXQDFLR_StructureElement*> queue_;
  std::vector<std::unique_ptr<CJXQDFLR_SeparateRecognizer>> recognizers_;
  // Where the loop stands: null between two elements.
  CJXQDFLR_StructureElement* current_ = nullptr;
  size_t recognizer_ = 0;
  bool has_taken_ = false;  // the recogniser has taken the element, and is yet to build
};

}  // namespace layout
