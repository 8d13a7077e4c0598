#pragma once

#include <memory>

#include "pdf/annot/fwd.h"
#include "pdf/core/objects/object.h"

namespace pdf {

// Makes appearances where the file stores none. This class itself makes none.
class AppearanceMaker {
 public:
  virtual ~AppearanceMaker() = default;

  // For a page that is only looked at: leaves the document as it is. Null if there is nothing to show.
  virtual std::unique_ptr<CJXQPDF_Stream> BuildAppearance(const CJXQPDF_Annot& /*annot*/) { return nullptr; }
  // Stores the appearance in the annotation; `kinds` selects which generators may run.
  virtual bool GenerateAppearance(CJXQPDF_Annot& /*annot*/, int /*kinds*/) { return false; }
  virtual void GenerateWidgetAppearance(CJXQPDF_Document& /*document*/, CJXQPDF_Dictionary& /*widget*/) {}
};

}  // namespace pdf
