// The operators that set the text state, move the text position and show text. Each one that shows text
// makes one object.

#include <utility>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/content/interpreter.h"
#include "pdf/page/text_metrics.h"

using pdf::LinearMap;
using pdf::SetField;
using pdf::TextRenderMode;
using TextData = CJXQPDF_TextStateData;

namespace {

constexpr size_t kMemoryPerGlyph = 128;  // with what text extraction and layout recognition keep of it

// Text of a negative size is the same as text of a positive size, turned upside down.
void MakeSizePositive(TextData& text) {
  // Size and matrix change sign together, so their product stays the same: size -12 with 1 0 0 1
  // becomes 12 with -1 0 0 -1. The spacings are lengths along the turned axis and have to follow.
  text.font_size = -text.font_size;
  text.char_spacing = -text.char_spacing;
  text.word_spacing = -text.word_spacing;
  text.matrix = {-text.matrix.a, -text.matrix.b, -text.matrix.c, -text.matrix.d};
}

}  // namespace

// The positions are relative to the text matrix, so a new matrix puts them back to zero. Each
// value exists in single and in double precision, and every operator that moves text must change
// both.
void CJXQPDF_ContentInterpreter::StartTextLine(const CJXQ_Matrix& text_matrix,
                                               const pdf::ExactMatrix& exact) {
  state_.text_matrix = text_matrix;
  state_.exact_text_matrix = exact;
  state_.text_position = state_.line_start = {};
  state_.exact_text_position = state_.exact_line_start = {};
}

// Operand 5 is the first one written, thus the matrix is filled from 5 down to 0. The lexer
// supplies each number in the precision that the float operands lack.
pdf::ExactMatrix CJXQPDF_ContentInterpreter::ExactOperandMatrix() const {
  const auto number = [&](size_t index) { return lexer_.GetExactNumber(operands_.Get(index)); };
  return {number(5), number(4), number(3), number(2), number(1), number(0)};
}

// Texts collected by AddTextObject join the clip path as one group. The list is emptied in any
// case, and the mode in force now decides: after clipping text, a "0 Tr" before "ET" means that no
// clip is added.
void CJXQPDF_ContentInterpreter::EndText() {
  CJXQPDF_ClipPathData::TextGroup texts = std::exchange(clip_texts_, {});
  if (!texts.empty() && Clips(state_.text_state->render_mode)) state_.clip_path.AppendTexts(std::move(texts));
}

void CJXQPDF_ContentInterpreter::SetCharSpacing() {
  SetField(state_.text_state, &TextData::char_spacing, operands_.GetNumber(0));
}

void CJXQPDF_ContentInterpreter::SetWordSpacing() {
  SetField(state_.text_state, &TextData::word_spacing, operands_.GetNumber(0));
}

void CJXQPDF_ContentInterpreter::SetHorizontalScale() {
  if (operands_.size() != 1) return;
  SetField(state_.text_state, &TextData::horizontal_scale, operands_.GetNumber(0));
  // The text state record keeps the percentage and this the factor used for positions: 80 gives
  // 0.8.
  state_.horizontal_scale = operands_.GetNumber(0) / 100;
}

void CJXQPDF_ContentInterpreter::SetTextLeading() {
  state_.leading = operands_.GetNumber(0);
  state_.exact_leading = lexer_.GetExactNumber(operands_.Get(0));
  SetField(state_.text_state, &TextData::leading, state_.leading);
}

void CJXQPDF_ContentInterpreter::SetTextRise() {
  state_.rise = operands_.GetNumber(0);
  SetField(state_.text_state, &TextData::rise, state_.rise);
}

void CJXQPDF_ContentInterpreter::SetTextRenderMode() {
  const int mode = base::ToIntClamped(operands_.GetNumber(0));
  // A mode out of range leaves the one before in force.
  if (mode < 0 || mode > static_cast<int>(TextRenderMode::Clip)) return;
  SetField(state_.text_state, &TextData::render_mode, static_cast<TextRenderMode>(mode));
}

// The size is set even when the font is not found, and then applies to the font before.
void CJXQPDF_ContentInterpreter::SetTextFont() {
  SetField(state_.text_state, &TextData::font_size, operands_.GetNumber(0));
  if (const auto font = FindFont(operands_.GetString(1))) SetField(state_.text_state, &TextData::font, font);
}

// Moves from the start of the line, not from where the shown text ended. With the line starting at
// 0 700 and the text having reached 80 700, "0 -14 Td" goes to 0 686.
void CJXQPDF_ContentInterpreter::MoveTextPoint() {
  state_.text_position = state_.line_start = state_.line_start + operands_.GetPoint(0);
  state_.exact_line_start.x += lexer_.GetExactNumber(operands_.Get(1));
  state_.exact_line_start.y += lexer_.GetExactNumber(operands_.Get(0));
  state_.exact_text_position = state_.exact_line_start;
}

// The leading is the downward part of the move: "0 -14 TD" sets 14, so that a following "T*" goes
// down by another 14.
void CJXQPDF_ContentInterpreter::MoveTextPointSetLeading() {
  MoveTextPoint();
  state_.leading = -operands_.GetNumber(0);
  state_.exact_leading = -lexer_.GetExactNumber(operands_.Get(0));
}

void CJXQPDF_ContentInterpreter::NextLine() {
  state_.line_start.y -= state_.leading;
  state_.text_position = state_.line_start;
  state_.exact_line_start.y -= state_.exact_leading;
  state_.exact_text_position = state_.exact_line_start;
}

void CJXQPDF_ContentInterpreter::ShowText() {
  const pdf::TextSegment segment{operands_.GetString(0)};
  if (!segment.text.empty() && state_.text_state->font) AddTextObject({&segment, 1});
}

void CJXQPDF_ContentInterpreter::NextLineShowText() {
  NextLine();
  ShowText();
}

// Word spacing, character spacing and string are operands 2, 1 and 0. Both spacings stay in force
// for later text.
void CJXQPDF_ContentInterpreter::ShowTextWithSpacing() {
  SetField(state_.text_state, &TextData::word_spacing, operands_.GetNumber(2));
  SetField(state_.text_state, &TextData::char_spacing, operands_.GetNumber(1));
  NextLineShowText();
}

void CJXQPDF_ContentInterpreter::ShowTextPositioned() {
  if (!state_.text_state->font) return;
  segments_.clear();
  // Numbers before the first string move the text before it is placed, and later ones add up on
  // the string that they follow. "[-50 (A) 120 30 (B) 10] TJ" gives -50 here, 150 for A and 10 for
  // B.
  float leading_kerning = 0;
  for (const ContentOperand& element : operands_.ElementsOf(operands_.Get(0))) {
    if (element.kind == ContentOperand::Kind::String && element.size > 0) {
      segments_.push_back({operands_.BytesOf(element)});
    } else {
      (segments_.empty() ? leading_kerning : segments_.back().kerning) += element.number;
    }
  }
  // Has to precede AddTextObject, which places the text at the current position. An array without
  // strings still moves the text by its numbers.
  ApplyKerning(leading_kerning);
  if (segments_.empty()) return;
  AddTextObject(segments_);
  ApplyKerning(segments_.back().kerning);
}

// The font must be set. Kerning is in thousandths of the font size and is subtracted: 120 at size
// 10 moves back by 1.2. Only the horizontal direction takes the horizontal scale.
void CJXQPDF_ContentInterpreter::ApplyKerning(float kerning) {
  const float distance = pdf::ScaleToFontSize(kerning, state_.text_state->font_size);
  if (state_.text_state->font->IsVerticalCIDFont()) {
    AdvanceText({0, -distance});
  } else {
    AdvanceText({-distance * state_.horizontal_scale, 0});
  }
}

void CJXQPDF_ContentInterpreter::AdvanceText(CJXQ_PointF way) {
  state_.text_position = state_.text_position + way;
  state_.exact_text_position.x += way.x;
  state_.exact_text_position.y += way.y;
}

// What the text's matrix lacks in single precision.
CJXQ_Matrix CJXQPDF_ContentInterpreter::RestOfTextMatrix(const CJXQPDF_TextObject& text,
                                                         bool is_turned) const {
  // The exact product below holds only the text matrix and the CTM, so it can be compared only
  // where content_to_user_ changes nothing.
  if (!content_to_user_.IsIdentity()) return {0, 0, 0, 0, 0, 0};
  const auto& [x, y] = state_.exact_text_position;
  const double scale = is_turned ? -1 : 1;
  // Mirrors what AddTextObject does in single precision: horizontal scale, position with rise, and
  // the sign change of MakeSizePositive. The text matrix and the CTM then follow in that order.
  const pdf::ExactMatrix from_text{scale * state_.horizontal_scale, 0, 0, scale, x, y + state_.rise};
  return (from_text * state_.exact_text_matrix * state_.exact_ctm).Beyond(text.GetTextMatrix());
}

// The font must be set and the segments must not be empty; both callers check this.
void CJXQPDF_ContentInterpreter::AddTextObject(std::span<const pdf::TextSegment> segments) {
  const bool is_type3 = state_.text_state->font->GetKind() == FontKind::kType3;
  const TextRenderMode mode = is_type3 ? TextRenderMode::Fill : state_.text_state->render_mode;

  // The matrices enter the text state only now, so that lines of equal text share one record.
  CJXQ_Matrix to_user = state_.text_matrix * CurrentToUser();
  const CJXQ_PointF position = to_user.Transform(state_.text_position + CJXQ_PointF{0, state_.rise});
  // Comes after the position is worked out, because text_position already contains the horizontal
  // scale from earlier advances and would otherwise be scaled twice.
  to_user.Scale(state_.horizontal_scale, 1, /*prepend=*/true);
  SetField(state_.text_state, &TextData::matrix, LinearMap::Of(to_user));
  // Text that is not stroked gets the default map, so that its record stays equal when only the
  // CTM differs.
  SetField(state_.text_state, &TextData::ctm, Strokes(mode) ? LinearMap::Of(state_.ctm) : LinearMap{});

  auto text = std::make_unique<CJXQPDF_TextObject>();
  text->color_state = state_.color_state;
  text->stroke_style = state_.stroke_style;
  text->text_state = state_.text_state;
  SetGraphicStates(*text);
  // Clipping text is not clipped by the clipping text before it.
  if (Clips(text->text_state->render_mode) && text->clip_path && !text->clip_path->text_groups.empty()) {
    text->clip_path.Release();
  }
  const bool runs_backwards = text->GetFontSize() < 0;
  if (runs_backwards) MakeSizePositive(text->text_state.GetModify());

  text->SetSegments(segments);
  text->SetPosition(position);
  // Needs the final size sign and position of the object, and must run before AdvanceText moves
  // the exact position on to the next text.
  text->SetRestOfMatrix(RestOfTextMatrix(*text, runs_backwards));
  const CJXQ_PointF advance = text->CalcPositions(state_.horizontal_scale);
  // The advance was calculated with the size made positive, so for turned text it is negated: 30
  // then moves the position by -30.
  AdvanceText(advance * (runs_backwards ? -1.0f : 1.0f));
  session_.SpendMemory(text->GetItems().size() * kMemoryPerGlyph);

  // The object itself goes to the page, so the clip keeps a copy of its own until EndText.
  if (Clips(mode)) {
    auto copy = std::make_shared<CJXQPDF_TextObject>();
    copy->CopyObject(*text);
    copy->clip_path.Release();  // only its shape counts, and no chain of clips within clips may form
    clip_texts_.push_back(std::move(copy));
  }
  AddObject(std::move(text));
}
