// The operators that set the graphics state and the colours.

#include <algorithm>

#include "base/limits.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/content/interpreter.h"

using pdf::SetField;

namespace {

// Such a width is a producer's mistake, and would paint the whole page.
constexpr float kAbsurdLineWidth = 6'000'000;
// Replaces a width above the limit; one of exactly 6,000,000 is still taken as it is.
constexpr float kWidthForAbsurdLines = 10;

}  // namespace

// Beyond the limit a save is only counted, so that the matching restore can be told from the
// others. The content then counts as not completely parsed.
void CJXQPDF_ContentInterpreter::SaveState() {
  if (saved_states_.size() < base::limits::kMaxSavedStates) {
    saved_states_.push_back(state_);
  } else {
    ++unsaved_states_;
    completely_parsed_ = false;
  }
}

void CJXQPDF_ContentInterpreter::RestoreState() {
  // The uncounted saves are the innermost, so their restores come first. With a limit of 2, "q q q
  // Q Q Q" counts the third "q"; the first "Q" takes that back and leaves the state as it is, and
  // the other two restore saved states. A "Q" with nothing to match is ignored.
  if (unsaved_states_ > 0) {
    --unsaved_states_;
  } else if (!saved_states_.empty()) {
    state_ = std::move(saved_states_.back());
    saved_states_.pop_back();
  }
}

// The new matrix applies before the present one, hence the prepending and the operand on the left
// of the exact product. Both versions have to change together, as RestOfTextMatrix works out what
// the single precision one lacks.
void CJXQPDF_ContentInterpreter::ConcatMatrix() {
  state_.ctm.Concat(operands_.GetMatrix(), /*prepend=*/true);
  state_.exact_ctm = ExactOperandMatrix() * state_.exact_ctm;
}

void CJXQPDF_ContentInterpreter::SetLineWidth() {
  const float width = operands_.GetNumber(0);
  SetField(state_.stroke_style, &CJXQ_StrokeStyleData::line_width,
           width > kAbsurdLineWidth ? kWidthForAbsurdLines : width);
}

// Clamping comes first because converting a float outside the range of int is undefined in C++.
// SetLineJoin does the same.
void CJXQPDF_ContentInterpreter::SetLineCap() {
  state_.SetLineCap(base::ToIntClamped(operands_.GetNumber(0)));
}

void CJXQPDF_ContentInterpreter::SetLineJoin() {
  state_.SetLineJoin(base::ToIntClamped(operands_.GetNumber(0)));
}

void CJXQPDF_ContentInterpreter::SetMiterLimit() {
  SetField(state_.stroke_style, &CJXQ_StrokeStyleData::miter_limit, operands_.GetNumber(0));
}

// The pattern is the operand before the last and the phase is the last. Anything but an array
// leaves the dash as it was.
void CJXQPDF_ContentInterpreter::SetDash() {
  const ContentOperand pattern = operands_.Get(1);
  if (options_.text_only || pattern.kind != ContentOperand::Kind::Array) return;
  std::vector<float> lengths;
  for (const ContentOperand& length : operands_.ElementsOf(pattern)) lengths.push_back(length.number);
  state_.SetLineDash(std::move(lengths), operands_.GetNumber(0));
}

void CJXQPDF_ContentInterpreter::SetRenderingIntent() {
  state_.general_state.SetRenderIntent(operands_.GetString(0));
}

void CJXQPDF_ContentInterpreter::SetFlatness() {
  SetField(state_.general_state, &CJXQPDF_ExtGStateData::flatness, operands_.GetNumber(0));
}

void CJXQPDF_ContentInterpreter::SetExtGState() {
  auto* ext_gstate = pdf::As<CJXQPDF_Dictionary>(FindResource("ExtGState", operands_.GetString(0)));
  if (!ext_gstate) return;
  state_.ProcessExtGS(*ext_gstate);
  if (const CJXQPDF_Array* font = ext_gstate->GetArrayFor("Font")) ApplyExtGStateFont(*font);
  // Looks at the state after the dictionary was applied, so a blend mode set earlier and still in
  // force counts too.
  if (state_.general_state->blend_mode > BlendType::Multiply) owner_.SetBackgroundAlphaNeeded();
}

void CJXQPDF_ContentInterpreter::ApplyExtGStateFont(const CJXQPDF_Array& font_and_size) {
  CJXQPDF_Object* font = font_and_size.GetDirectObjectAt(0);
  // The first element is either a name, looked up as for "Tf", or the font dictionary itself. The
  // size is the second element.
  state_.text_state.SetFont(font && font->IsName() ? FindFont(font->GetConstString()) : FindFontByDict(font));
  state_.text_state.GetModify().font_size = font_and_size.GetNumberAt(1);
}

void CJXQPDF_ContentInterpreter::SetColorSpace(Paint paint) {
  // A name that leads to no colour space leaves the present space and colour untouched.
  pdf::ColorSpacePtr space = options_.text_only ? nullptr : FindColorSpace(operands_.GetString(0));
  if (!space) return;
  if (paint == Paint::Fill) {
    state_.color_state.SetFillColorSpace(std::move(space));
  } else {
    state_.color_state.SetStrokeColorSpace(std::move(space));
  }
}

// A null space, as SetColorInCurrentSpace passes it, stands for the space already in force.
void CJXQPDF_ContentInterpreter::SetColor(Paint paint, pdf::ColorSpacePtr space,
                                          std::span<const float> components) {
  if (paint == Paint::Fill) {
    state_.color_state.SetFillColor(std::move(space), components);
  } else {
    state_.color_state.SetStrokeColor(std::move(space), components);
  }
}

void CJXQPDF_ContentInterpreter::SetDeviceColor(Paint paint, ColorSpaceFamily family) {
  pdf::ColorSpacePtr space = GetStockColorSpace(family);
  const auto count = static_cast<size_t>(space->component_count());
  // RGB and CMYK need exactly as many operands as the space has components, or the colour stays as
  // it was. Gray is taken with any number of operands.
  if (family != ColorSpaceFamily::DeviceGray && operands_.size() != count) return;

  const std::span<float> components = operands_.GetNumbers(count);
  if (family == ColorSpaceFamily::DeviceCMYK && paint == Paint::Fill) {
    // Only the inks of a fill are brought into range, so 1.5 becomes 1 and -0.2 becomes 0; those
    // of a stroke go on as given.
    for (float& ink : components) ink = std::clamp(ink, 0.0f, 1.0f);
  }
  SetColor(paint, std::move(space), components);
}

void CJXQPDF_ContentInterpreter::SetColorInCurrentSpace(Paint paint, size_t max_components) {
  if (options_.text_only) return;
  // The smaller count wins: with a maximum of 4, five operands give four components and two give
  // two.
  SetColor(paint, nullptr, operands_.GetNumbers(std::min(operands_.size(), max_components)));
}

void CJXQPDF_ContentInterpreter::SetColorOrPattern(Paint paint) {
  // Without operands there is no last one to look at, and size() - 1 below would wrap round to a
  // huge count.
  if (options_.text_only || operands_.size() == 0) return;
  if (operands_.Get(0).kind != ContentOperand::Kind::Name)
    return SetColorInCurrentSpace(paint, operands_.size());

  std::shared_ptr<CJXQPDF_Pattern> pattern = FindPattern(operands_.GetString(0), pdf::PatternSource::Pattern);
  if (!pattern) return;
  // The numbers before the name colour an uncoloured pattern. In "0.5 0.2 0.1 /P1 scn" the count
  // is 3, and the 1 skips the name at the end.
  const std::span<const float> components = operands_.GetNumbers(operands_.size() - 1, 1);
  if (paint == Paint::Fill) {
    state_.color_state.SetFillPattern(std::move(pattern), components);
  } else {
    state_.color_state.SetStrokePattern(std::move(pattern), components);
  }
}
