#pragma once

#include <string_view>

#include "layout/elements/fwd.h"
#include "layout/framework/fwd.h"

namespace layout {

// Looks on while a page is recognised: for developers' tools and tests.
class RecognitionObserver {
 public:
  virtual ~RecognitionObserver() = default;

  // False ends the pipeline here, as finished.
  virtual bool StepFinished(std::string_view /*step*/, CJXQDFLR_RecognizeContext&) { return true; }
  // Tells what the following rules are about, until the next call or the end of the step.
  virtual void SubjectChanged(const IJXQDFLR_Element& /*subject*/) {}
  // A row of a list of rules has settled a question, or has added to a score.
  virtual void RuleDecided(std::string_view /*rule*/) {}
  // A rule did not take what it was offered, or does not hold where it must.
  virtual void RuleRefused(std::string_view /*rule*/) {}
  // A rule had to know its own answer to find it, and so was told "no" for now.
  virtual void QuestionReachedItself(std::string_view /*rule*/) {}
  virtual void RuleScored(std::string_view /*reason*/, float /*amount*/) {}
};

}  // namespace layout
