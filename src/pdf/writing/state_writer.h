#pragma once

#include "pdf/page/content/content_state.h"
#include "pdf/writing/content_text.h"
#include "pdf/writing/resource_names.h"

namespace pdf {

// Writes the operators that lead from the state at the start of a page or form to that of one object. It
// follows the state that a reader has after each of them, so that only what differs is written.
class StateWriter {
 public:
  // `start` has all records but the clip.
  StateWriter(CJXQPDF_Document& document, const CJXQPDF_ContentState& start, ResourceNames& names,
              ContentText& content);

  // "q" and "Q" around one object. An outer pair may hold nothing of the state but clips.
  void Save();
  void Restore();

  // Makes `matrix` the CTM, or as nearly as it can be reached from the present one. `as_read` may be null.
  void TransformTo(const CJXQ_Matrix& matrix, const MatrixAsRead* as_read = nullptr);
  // The operand of "Tm" for a text whose matrix, scaling and rise included, is `matrix`.
  CJXQ_Matrix TextMatrixOperand(CJXQ_Matrix matrix) const;
  // The same before the CTM, which the operand leaves out, is taken off.
  ExactMatrix ExactTextMatrixOperand(const ExactMatrix& matrix) const;
  const CJXQ_Matrix& ctm() const { return current_.ctm; }

  // A null record leaves all as it is. The general state comes first: it may set line style and font, and
  // for a soft mask the CTM.
  void WriteGeneralState(const CJXQPDF_GeneralState& state);
  void WriteLineStyle(const CJXQPDF_StrokeStyle& style);
  void WriteTextState(const CJXQPDF_TextState& state, TextRenderMode mode);
  void WriteColors(const CJXQPDF_ColorState& state);

 private:
  void WriteExtGState(const CJXQPDF_ExtGStateData& wanted);
  void WriteColor(const CJXQPDF_Color& color, const CJXQPDF_Color& inherited, Ink ink);
  std::string NameOfPattern(const CJXQPDF_Pattern& pattern);
  void WriteIfChanged(float& current, float wanted, std::string_view operator_name);

  CJXQPDF_Document& document_;
  const CJXQPDF_ContentState start_;
  ResourceNames& names_;
  ContentText& content_;
  CJXQPDF_ContentState current_;
  CJXQPDF_TextStateData text_;  // of the current state
  std::unordered_map<const CJXQPDF_Pattern*, std::string> moved_patterns_;
};

}  // namespace pdf
