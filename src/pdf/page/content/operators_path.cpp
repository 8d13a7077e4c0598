// The operators that build a path, paint it and clip with it. When only text is wanted no figure is ever
// started, so that all others have nothing to do.

#include <array>
#include <cfloat>
#include <cmath>
#include <utility>

#include "base/number_text.h"
#include "pdf/page/content/interpreter.h"
#include "pdf/page/path_object.h"

using pdf::FillRule;
using pdf::PointKind;

// The current point moves even where nothing is stored, because "v" and ClosePath read it. Only a
// Move can start the list, so under text_only it stays empty and all Line and Bezier points end at
// the second return. A list that is not empty therefore has a Move as its first point.
void CJXQPDF_ContentInterpreter::AddPathPoint(CJXQ_PointF point, PointKind kind, bool close) {
  current_point_ = point;
  if (kind == PointKind::Move) {
    if (options_.text_only) return;
    figure_start_ = point;
    // A Move that directly follows another replaces it: "0 0 m 5 5 m" leaves only 5 5. Two Moves
    // never stand side by side in the list, which AddPathObject relies on when it drops a trailing
    // one.
    if (!path_points_.empty() && path_points_.back().kind == PointKind::Move) path_points_.pop_back();
  } else if (path_points_.empty()) {
    return;
  }
  session_.SpendMemory(2 * sizeof(CJXQ_PathPoint));  // here, and in the finished path
  path_points_.push_back({point.x, point.y, kind, close});
}

// A curve is stored as three Bezier points in a row; its start is whatever point was stored
// before. The points come by value, so that current_point_ can be passed as a control while
// AddPathPoint changes it.
void CJXQPDF_ContentInterpreter::AddCurve(CJXQ_PointF first_control, CJXQ_PointF second_control,
                                          CJXQ_PointF end) {
  for (const CJXQ_PointF point : {first_control, second_control, end}) AddPathPoint(point, PointKind::Bezier);
}

// Corner 10 20 with size 30 5 gives 10 20, 40 20, 40 25, 10 25 and again 10 20, which carries the
// close mark. A negative size only puts the opposite corner on the other side. Afterwards the
// current point is the corner.
void CJXQPDF_ContentInterpreter::AddPathRect(CJXQ_PointF corner, CJXQ_PointF size) {
  const CJXQ_PointF opposite = corner + size;
  AddPathPoint(corner, PointKind::Move);
  AddPathPoint({opposite.x, corner.y}, PointKind::Line);
  AddPathPoint(opposite, PointKind::Line);
  AddPathPoint({corner.x, opposite.y}, PointKind::Line);
  AddPathPoint(corner, PointKind::Line, /*close=*/true);
}

void CJXQPDF_ContentInterpreter::MoveTo() {
  if (operands_.size() != 2) return;
  AddPathPoint(operands_.GetPoint(0), PointKind::Move);
  ParsePathRun();
}

// Drawings are mostly long runs of these few operators, which are executed here without the operand stack.
// A number that a statement lacks is that of the statement before.
void CJXQPDF_ContentInterpreter::ParsePathRun() {
  // Kept across the statements of one run and zero at its start. After "1 2 l", the statement "7
  // l" overwrites only the first number and draws to 7 2.
  std::array<float, 6> numbers{};
  const auto point = [&](size_t index) { return CJXQ_PointF{numbers[2 * index], numbers[2 * index + 1]}; };
  while (!session_.IsOutOfMemory()) {
    const size_t start = lexer_.GetPosition();
    pdf::Token token = lexer_.NextWord();
    for (size_t count = 0; token.kind == pdf::TokenKind::Number; token = lexer_.NextWord()) {
      // Numbers after the sixth are read and dropped. Under text_only none is converted, as no
      // point would be stored anyway.
      if (count < numbers.size() && !options_.text_only) numbers[count++] = ParseNumber(token.text).real;
    }
    if (token.text == "l") {
      AddPathPoint(point(0), PointKind::Line);
    } else if (token.text == "c") {
      AddCurve(point(0), point(1), point(2));
    } else if (token.text == "m") {
      AddPathPoint(point(0), PointKind::Move);
    } else if (token.text == "h") {
      ClosePath();
    } else if (token.text == "v") {
      AddCurve(current_point_, point(0), point(1));
    } else if (token.text == "y") {
      AddCurve(point(0), point(1), point(1));
    } else if (token.text == "re") {
      AddPathRect(point(0), point(1));
    } else {
      // The numbers before this word were consumed here, so the lexer goes back to before them and
      // the statement is read again from its first operand. For "3 w" that is the 3.
      return lexer_.SetPosition(start);
    }
  }
}

void CJXQPDF_ContentInterpreter::LineTo() {
  if (operands_.size() == 2) AddPathPoint(operands_.GetPoint(0), PointKind::Line);
}

// Operands are counted from the last one backwards: the end point is at 0, the second control at 2
// and the first control at 4.
void CJXQPDF_ContentInterpreter::CurveTo() {
  AddCurve(operands_.GetPoint(4), operands_.GetPoint(2), operands_.GetPoint(0));
}

void CJXQPDF_ContentInterpreter::CurveToV() {
  AddCurve(current_point_, operands_.GetPoint(2), operands_.GetPoint(0));
}

void CJXQPDF_ContentInterpreter::CurveToY() {
  AddCurve(operands_.GetPoint(2), operands_.GetPoint(0), operands_.GetPoint(0));
}

void CJXQPDF_ContentInterpreter::Rectangle() { AddPathRect(operands_.GetPoint(2), operands_.GetPoint(0)); }

void CJXQPDF_ContentInterpreter::ClosePath() {
  if (path_points_.empty()) return;
  // After "0 0 m 10 0 l 10 10 l" the gap is -10 -10 and a closing line is added. Had the figure
  // returned to 0 0 by itself, only its last point would be marked, with no line of zero length. A
  // second "h" in a row changes nothing for the same reason.
  const CJXQ_PointF gap = figure_start_ - current_point_;
  // A closed lone point is a dot when stroked with round caps (ISO 32000-1, 8.5.3.2).
  const bool is_dot = path_points_.back().kind == PointKind::Move;
  if (is_dot || std::abs(gap.x) > FLT_EPSILON || std::abs(gap.y) > FLT_EPSILON) {
    AddPathPoint(figure_start_, PointKind::Line, /*close=*/true);
  } else {
    path_points_.back().close = true;
  }
}

void CJXQPDF_ContentInterpreter::CloseStrokePath() {
  ClosePath();
  StrokePath();
}

void CJXQPDF_ContentInterpreter::CloseFillStrokePath() {
  ClosePath();
  FillStrokePath();
}

void CJXQPDF_ContentInterpreter::CloseEvenOddFillStrokePath() {
  AddPathPoint(figure_start_, PointKind::Line, /*close=*/true);
  EvenOddFillStrokePath();
}

// Ends the current path, whatever comes of it: the points and the pending clip are used up on
// every way out. With FillRule::None and no stroke nothing is painted, but the path can still
// clip.
void CJXQPDF_ContentInterpreter::AddPathObject(FillRule fill_rule, bool stroke) {
  const FillRule clip_rule = std::exchange(pending_clip_, FillRule::None);
  if (path_points_.size() <= 1) {
    // A lone point paints nothing, and as a clip leaves nothing.
    const bool clips_all = !path_points_.empty() && clip_rule != FillRule::None;
    if (clips_all) AddClipPath(CJXQPDF_Path::FromRect({}), FillRule::Winding);
    path_points_.clear();
    return;
  }
  // A Move after the last figure draws nothing: in "0 0 m 9 0 l 5 5 m" the point 5 5 goes. As
  // Moves never adjoin, at least a Move and one further point remain.
  if (path_points_.back().kind == PointKind::Move) path_points_.pop_back();
  CJXQPDF_Path path;
  path.Emplace(path_points_);
  path_points_.clear();

  const CJXQ_Matrix to_user = CurrentToUser();
  if (fill_rule != FillRule::None || stroke) {
    auto object = std::make_unique<CJXQPDF_PathObject>();
    object->path = path;
    object->fill_rule = fill_rule;
    object->stroke = stroke;
    object->matrix = to_user;
    object->color_state = state_.color_state;
    object->stroke_style = state_.stroke_style;
    SetGraphicStates(*object);
    object->CalcBoundingBox();
    AddObject(std::move(object));
  }
  // The clip is added after the object, so that painting a path is not clipped by that same path.
  // The object keeps its points and its matrix apart; the clip gets no matrix, so its points
  // themselves are brought to user space.
  if (clip_rule != FillRule::None) {
    if (!to_user.IsIdentity()) path.GetModify().Transform(to_user);
    AddClipPath(std::move(path), clip_rule);
  }
}
