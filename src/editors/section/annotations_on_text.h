#pragma once

// Links, highlights and notes that lie on a text go with its words when these come to stand elsewhere.

#include <memory>
#include <span>
#include <vector>

#include "base/function_ref.h"
#include "base/geometry.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/edit/text/variable_text.h"

namespace editors {

class AnnotationsOnText {
 public:
  // The matrices lead from the upright text to the page, and back.
  AnnotationsOnText(CJXQPDF_VariableText& text, const CJXQ_Matrix& to_page, const CJXQ_Matrix& from_page);
  ~AnnotationsOnText();

  // Remembers on which words the annotation lies. One that others have changed since is looked at anew.
  void Add(const pdf::AnnotPtr& annot);
  bool Has(const void* dictionary) const;  // of an annotation

  // Brings the annotations to where their words stand now that the text was set anew. Where these stand as at
  // first, it has its first shape too.
  void Follow(base::FunctionRef<void(CJXQPDF_Annot&)> on_moved);
  // Somebody has moved the text, and all that lies on it, by a way on the page.
  void OnMoved(CJXQ_PointF by);

 private:
  struct Follower;
  struct PlacedWord;

  std::vector<PlacedWord> GetWords() const;
  static bool MoveTo(Follower& follower, CJXQ_PointF way, bool restores_shape);
  void Cover(Follower& follower, std::span<const PlacedWord> words);

  CJXQPDF_VariableText& text_;
  const CJXQ_Matrix to_page_, from_page_;
  std::vector<std::unique_ptr<Follower>> followers_;
  uint32_t last_mark_ = 0;
};

}  // namespace editors
