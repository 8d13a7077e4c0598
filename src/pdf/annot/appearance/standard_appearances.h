#pragma once

#include "pdf/annot/appearance_maker.h"

namespace pdf {

// Appearances from the entries of annotations and fields.
class StandardAppearances : public AppearanceMaker {
 public:
  void ShowMissingAppearances(CJXQPDF_AnnotList& list) override;
  // Does this only for what marks or holds text: highlights, underlines, fields and the like.
  void ShowMissingTexts(CJXQPDF_AnnotList& list);
  // Free text is left to its editor: the result only tells whether it has an appearance.
  bool GenerateAppearance(CJXQPDF_Annot& annot, CaretRect caret = CaretRect::Kept) override;

 private:
  void ShowMissing(CJXQPDF_AnnotList& list, bool (*is_wanted)(const CJXQPDF_Annot&));
};

}  // namespace pdf
