#pragma once

#include "pdf/annot/fwd.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {

// Makes appearances where the file stores none. This class itself makes none.
class AppearanceMaker {
 public:
  virtual ~AppearanceMaker() = default;

  // For a page that is only looked at: gives each annotation what it lacks, and fields new looks if their
  // form asks for them. The document stays as it is.
  virtual void ShowMissingAppearances(CJXQPDF_AnnotList& /*list*/) {}
  // For applications that change annotations: stores a new appearance in the annotation. False if it then has
  // none.
  virtual bool GenerateAppearance(CJXQPDF_Annot& /*annot*/) { return false; }
};

}  // namespace pdf
