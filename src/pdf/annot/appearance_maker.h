#pragma once

#include "pdf/annot/fwd.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {

// A caret whose appearance is turned may get a turned "Rect".
enum class CaretRect : bool { Kept, Turned };

// Makes appearances where the file stores none. This class itself makes none.
class AppearanceMaker {
 public:
  virtual ~AppearanceMaker() = default;

  // Gives each annotation of a page that is only looked at what it lacks, and fields new looks if their form
  // asks for them. The document stays as it is.
  virtual void ShowMissingAppearances(CJXQPDF_AnnotList& /*list*/) {}
  // Stores a new appearance in an annotation that an application has changed. Returns false if it then has
  // none.
  virtual bool GenerateAppearance(CJXQPDF_Annot& /*annot*/, CaretRect /*caret*/ = CaretRect::Kept) {
    return false;
  }
};

}  // namespace pdf
