/*
 * Runs the content of a page or form as a table-driven machine. FindHandler turns a keyword into a
 * member function without parameters, which takes its input from operands_ and the current state_.
 * Handlers that paint build an object, give it the current state and matrix and hand it to
 * AddObject. Since handlers have neither arguments nor results, the operands, graphics state, open
 * path, pending clip and text segments pass between them in members. A nested form runs either
 * through a form object of its own or in a second interpreter on the same owner; both share the
 * session.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "pdf/page/color/pattern.h"
#include "pdf/page/content/content_lexer.h"
#include "pdf/page/content/content_session.h"
#include "pdf/page/content/content_state.h"
#include "pdf/page/form.h"
#include "pdf/page/text_object.h"

class CJXQPDF_DocPageData;
class CJXQPDF_Image;

// Executes the operators of one content and appends the objects that they paint to a page or form. Damaged
// content is no error: what cannot be understood is passed over.
class CJXQPDF_ContentInterpreter {
 public:
  // The owner has a document.
  CJXQPDF_ContentInterpreter(CJXQPDF_PageObjects& owner, pdf::ContentSession& session,
                             const CJXQPDF_ContentParseOptions& options);

  // A page: PreparePage, then Parse while it returns true. It stops after `max_objects` new objects.
  void PreparePage(std::string_view content);
  bool Parse(size_t max_objects = SIZE_MAX);
  // A form: PrepareForm, then ParseForm.
  void PrepareForm(const CJXQPDF_Form& form, const pdf::FormParseSetup& setup);
  // ParseFormInPlace comes here without PrepareForm: it fills resources_, content_to_user_ and
  // state_ by hand, so whatever else a form must inherit has to be set there too.
  void ParseForm(const CJXQPDF_Stream& stream);

  // Returns false if a limit has kept something of this content from becoming an object.
  bool IsCompletelyParsed() const { return completely_parsed_; }
  const pdf::Type3GlyphMetrics& GetGlyphMetrics() const { return glyph_; }

 private:
  using Handler = void (CJXQPDF_ContentInterpreter::*)();
  // Null for a keyword that the table lacks. In the tests "2 0 0 2 0 0 cmx" therefore scales
  // nothing, and the content runs on.
  static Handler FindHandler(std::string_view keyword);

  // ---- interpreter.cpp ----
  void EnterFormSpace(const CJXQPDF_Dictionary& form);
  CJXQPDF_DocPageData& Cache() const;
  CJXQPDF_Object* FindResource(std::string_view category, std::string_view name);
  pdf::ColorSpacePtr FindColorSpace(std::string_view name);
  std::shared_ptr<CJXQPDF_Pattern> FindPattern(std::string_view name, pdf::PatternSource source);
  std::shared_ptr<CJXQPDF_Font> FindFont(std::string_view name);
  std::shared_ptr<CJXQPDF_Font> FindFontByDict(CJXQPDF_Object* object);
  CJXQ_Matrix CurrentToUser() const;
  std::shared_ptr<const pdf::MatrixAsRead> CtmAsRead();
  // Gives the object what all kinds have: general state, clip and marks.
  void SetGraphicStates(CJXQPDF_PageObject& object) const;
  void AddObject(std::unique_ptr<CJXQPDF_PageObject> object);
  void AddClipPath(CJXQPDF_Path path, pdf::FillRule rule);

  // ---- operators_state.cpp ----
  void SaveState();
  void RestoreState();
  // The newest matrix acts first: after "2 0 0 1 0 0 cm 1 0 0 1 10 0 cm" the point 0,0 moves to
  // 10,0 and is then stretched to 20,0.
  void ConcatMatrix();
  void SetLineWidth();
  void SetLineCap();
  void SetLineJoin();
  void SetMiterLimit();
  void SetDash();
  void SetRenderingIntent();
  void SetFlatness();
  void SetExtGState();
  void ApplyExtGStateFont(const CJXQPDF_Array& font_and_size);

  enum class Paint : uint8_t { Fill, Stroke };
  void SetColorSpace(Paint paint);
  void SetColor(Paint paint, pdf::ColorSpacePtr space, std::span<const float> components);
  void SetDeviceColor(Paint paint, ColorSpaceFamily family);
  void SetColorInCurrentSpace(Paint paint, size_t max_components);
  void SetColorOrPattern(Paint paint);
  void SetFillColorSpace() { SetColorSpace(Paint::Fill); }
  void SetStrokeColorSpace() { SetColorSpace(Paint::Stroke); }
  // "sc" takes four components at most, enough for CMYK; a pattern name needs "scn".
  void SetFillColor() { SetColorInCurrentSpace(Paint::Fill, 4); }
  void SetStrokeColor() { SetColorInCurrentSpace(Paint::Stroke, 4); }
  void SetFillColorN() { SetColorOrPattern(Paint::Fill); }
  void SetStrokeColorN() { SetColorOrPattern(Paint::Stroke); }
  void SetFillGray() { SetDeviceColor(Paint::Fill, ColorSpaceFamily::DeviceGray); }
  void SetStrokeGray() { SetDeviceColor(Paint::Stroke, ColorSpaceFamily::DeviceGray); }
  void SetFillRGB() { SetDeviceColor(Paint::Fill, ColorSpaceFamily::DeviceRGB); }
  void SetStrokeRGB() { SetDeviceColor(Paint::Stroke, ColorSpaceFamily::DeviceRGB); }
  void SetFillCMYK() { SetDeviceColor(Paint::Fill, ColorSpaceFamily::DeviceCMYK); }
  void SetStrokeCMYK() { SetDeviceColor(Paint::Stroke, ColorSpaceFamily::DeviceCMYK); }

  // ---- operators_path.cpp ----
  void AddPathPoint(CJXQ_PointF point, pdf::PointKind kind, bool close = false);
  void AddCurve(CJXQ_PointF first_control, CJXQ_PointF second_control, CJXQ_PointF end);
  void AddPathRect(CJXQ_PointF corner, CJXQ_PointF size);
  void AddPathObject(pdf::FillRule fill_rule, bool stroke);
  void ParsePathRun();
  void MoveTo();
  void LineTo();
  void CurveTo();
  // The current point doubles as the first control point: "0 0 m 1 1 2 2 v" has the controls 0,0
  // and 1,1 and ends in 2,2.
  void CurveToV();
  // Here the end doubles as the second control point: "3 3 4 4 y" has the controls 3,3 and 4,4 and
  // ends in 4,4.
  void CurveToY();
  void Rectangle();
  void ClosePath();
  void EndPath() { AddPathObject(pdf::FillRule::None, /*stroke=*/false); }
  void StrokePath() { AddPathObject(pdf::FillRule::None, /*stroke=*/true); }
  void FillPath() { AddPathObject(pdf::FillRule::Winding, /*stroke=*/false); }
  void EvenOddFillPath() { AddPathObject(pdf::FillRule::EvenOdd, /*stroke=*/false); }
  void FillStrokePath() { AddPathObject(pdf::FillRule::Winding, /*stroke=*/true); }
  void EvenOddFillStrokePath() { AddPathObject(pdf::FillRule::EvenOdd, /*stroke=*/true); }
  void CloseStrokePath();
  void CloseFillStrokePath();
  void CloseEvenOddFillStrokePath();
  // Only notes the rule, because the path still has to be painted or ended. The operator that does
  // so turns it into a clip, which holds for later objects and not for the one that this path
  // paints.
  void ClipNonZero() { pending_clip_ = pdf::FillRule::Winding; }
  void ClipEvenOdd() { pending_clip_ = pdf::FillRule::EvenOdd; }

  // ---- operators_text.cpp ----
  void StartTextLine(const CJXQ_Matrix& text_matrix, const pdf::ExactMatrix& exact);
  pdf::ExactMatrix ExactOperandMatrix() const;  // of the last six operands
  void AdvanceText(CJXQ_PointF way);
  CJXQ_Matrix RestOfTextMatrix(const CJXQPDF_TextObject& text, bool is_turned) const;
  // Thousandths of the font size, taken off the position: 100 at size 10 moves the next glyph back
  // by 1, and under "50 Tz" by half of that.
  void ApplyKerning(float kerning);
  void AddTextObject(std::span<const pdf::TextSegment> segments);
  void BeginText() { StartTextLine({}, {}); }
  void SetTextMatrix() { StartTextLine(operands_.GetMatrix(), ExactOperandMatrix()); }
  // Text shown in a clipping mode takes effect here, not at its "Tj", so that strings of one text
  // object do not clip each other.
  void EndText();
  void SetCharSpacing();
  void SetWordSpacing();
  void SetHorizontalScale();
  void SetTextLeading();
  void SetTextRise();
  void SetTextRenderMode();
  void SetTextFont();
  void MoveTextPoint();
  void MoveTextPointSetLeading();
  void NextLine();
  void ShowText();
  void NextLineShowText();
  void ShowTextWithSpacing();
  void ShowTextPositioned();

  // ---- operators_objects.cpp ----
  void ExecuteXObject();
  void AddForm(CJXQPDF_Stream& stream);
  void ParseFormInPlace(const CJXQPDF_Stream& stream);
  void AddImage(std::shared_ptr<CJXQPDF_Image> image);
  void BeginInlineImage();
  int CountInlineImageBits(CJXQPDF_Dictionary& image);
  void ShadeFill();
  void BeginMark(CJXQPDF_MarkedContentItem mark);
  void BeginMarkedContent();
  void BeginMarkedContentWithProperties();
  void EndMarkedContent();
  void SetCharWidth();
  void SetCachedDevice();

  // Held by reference like the session, so both must outlive the interpreter; the options are
  // copied.
  CJXQPDF_PageObjects& owner_;
  pdf::ContentSession& session_;
  const CJXQPDF_ContentParseOptions options_;
  CJXQPDF_Dictionary* resources_;
  CJXQ_Matrix content_to_user_;  // follows the CTM
  CJXQ_FloatRect bounding_box_;  // what a shading covers when nothing clips it

  CJXQPDF_ContentLexer lexer_;
  pdf::OperandStack operands_;

  CJXQPDF_ContentState state_;
  std::vector<CJXQPDF_ContentState> saved_states_;
  CJXQPDF_ContentMarks marks_;
  // What was opened beyond the limits, so that its "Q" or "EMC" still matches.
  size_t unsaved_states_ = 0;
  size_t unkept_marks_ = 0;

  std::vector<CJXQ_PathPoint> path_points_;
  CJXQ_PointF figure_start_;
  CJXQ_PointF current_point_;
  pdf::FillRule pending_clip_ = pdf::FillRule::None;

  std::vector<pdf::TextSegment> segments_;  // of the "TJ" at hand
  CJXQPDF_ClipPathData::TextGroup clip_texts_;

  // Filled by "d0" and "d1", for a caller that runs a glyph procedure.
  pdf::Type3GlyphMetrics glyph_;
  // The object operators only ever clear this, and an inner interpreter's false is carried
  // outwards, so one loss anywhere marks the whole content.
  bool completely_parsed_ = true;
};
