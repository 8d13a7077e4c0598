#pragma once

// Links, highlights and notes that lie on a text go with its words when these come to stand elsewhere.

#include <memory>
#include <span>
#include <vector>

#include "base/function_ref.h"
#include "base/geometry.h"
#include "editors/section/turned_box.h"
#include "editors/section/word_marks.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/edit/text/variable_text.h"

namespace editors {

class AnnotationsOnText {
 public:
  AnnotationsOnText(CJXQPDF_VariableText& text, WordMarks& marks);
  ~AnnotationsOnText();

  // Remembers on which words the annotation lies. One that others have changed since is looked at anew.
  // `box` is that of the text at present, here and below.
  void Add(const pdf::AnnotPtr& annot, const TurnedBox& box);
  bool Has(const void* dictionary) const;  // of an annotation

  // Brings the annotations to where their words stand now that the text was set anew, moved or turned. Where
  // these stand as at first, it has its first shape too. `area` is where an annotation was and is now.
  void Follow(const TurnedBox& box,
              base::FunctionRef<void(CJXQPDF_Annot&, const CJXQ_FloatRect& area)> on_moved);
  // Somebody has moved the text, and all that lies on it, by a way on the page.
  void OnMoved(CJXQ_PointF by);

 private:
  struct Follower;

  static bool MoveTo(Follower& follower, CJXQ_PointF way, bool restores_shape);
  static void Cover(Follower& follower, std::span<const PlacedWord> words, const CJXQ_Matrix& to_page);

  CJXQPDF_VariableText& text_;
  std::vector<std::unique_ptr<Follower>> followers_;
  WordMarks& marks_;
};

}  // namespace editors
