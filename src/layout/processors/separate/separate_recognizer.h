#pragma once

#include <utility>

#include "layout/elements/tree/structure_element.h"

namespace layout {

// Turns one kind of element into a finer structure. RecognizerLoop hands each element of the page to all
// recognisers in turn, and then whatever they have made that needs another look.
class CJXQDFLR_SeparateRecognizer {
 public:
  explicit CJXQDFLR_SeparateRecognizer(CJXQDFLR_RecognizeContext& context) : context_(context) {}
  virtual ~CJXQDFLR_SeparateRecognizer() = default;

  // Returns whether it takes the element. If not, the tree is as it was.
  virtual bool Recognize(CJXQDFLR_StructureElement& element) = 0;
  // This is called after each Recognize that took one. An element that it leaves without contents has left
  // the tree.
  virtual bool Build() { return true; }

  // Returns what Build has made for further recognition.
  StructureList TakeOutput() { return std::exchange(output_, {}); }

 protected:
  CJXQDFLR_RecognizeContext& context_;
  StructureList output_;
};

}  // namespace layout
