#pragma once

#include <memory>
#include <vector>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/content/exact_matrix.h"
#include "pdf/page/state/graphic_states.h"

// The graphics state while content is executed: what "q" saves and "Q" brings back.
struct CJXQPDF_ContentState : CJXQPDF_GraphicStates {
  // Both leave no record null but the clip. `parent` may be null.
  void BeginPage();
  void BeginForm(const CJXQPDF_Form& form, const CJXQPDF_GraphicStates* parent);

  // Applies all entries of an ExtGState dictionary but "Font", which needs resources.
  void ProcessExtGS(CJXQPDF_Dictionary& ext_gstate);

  // Negative lengths count as 0, and a pattern without length is a solid line.
  void SetLineDash(std::vector<float> dashes, float phase);
  // Numbers without a meaning give the initial cap and join.
  void SetLineCap(int number);
  void SetLineJoin(int number);

  CJXQ_Matrix ctm;
  CJXQ_Matrix parent_matrix;  // the CTM at the start of the content: patterns are fixed to it
  CJXQ_Matrix text_matrix;
  CJXQ_PointF text_position;  // both in the space of the text matrix
  CJXQ_PointF line_start;
  pdf::ExactMatrix exact_ctm, exact_text_matrix;
  pdf::ExactPoint exact_text_position, exact_line_start;
  std::shared_ptr<const pdf::MatrixAsRead> ctm_as_read;  // shared by the objects that it places
  float leading = 0;
  double exact_leading = 0;
  float rise = 0;
  float horizontal_scale = 1;
};

namespace pdf {

// Content often sets what is set already; the record then stays shared with the objects made so far.
template <class Record, class Value>
void SetField(base::SharedRecord<Record>& record, Value Record::*field,
              const std::type_identity_t<Value>& value) {
  if (record.IsNull() || !((*record).*field == value)) record.GetModify().*field = value;
}

}  // namespace pdf
