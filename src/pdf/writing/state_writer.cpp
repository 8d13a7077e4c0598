/*
 * Keeps a model of the reader's state beside the stream and compares wanted values with it. Save
 * opens a pair and sets the model back to the start; the Write methods and TransformTo then add
 * operators and bring the model up to date where later steps depend on it. Matrices become
 * operands by division by the CTM reached so far, so the operand of a text matrix is asked for
 * after the text state and the last change of the CTM. Names of resources come from ResourceNames.
 */
#include "pdf/writing/state_writer.h"

#include <cmath>

#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/color/pattern.h"

namespace pdf {
namespace {

using GeneralData = CJXQPDF_ExtGStateData;

constexpr int kFontSizeDigits = 2;
constexpr float kUnscaled = 100;  // per cent

// target × base⁻¹, rounded only once.
CJXQ_Matrix Divide(const CJXQ_Matrix& target, const CJXQ_Matrix& base) {
  // The products are formed in double and become float at the end. With a base that scales by 2
  // and moves by (10, 0), an identity target gives a scale of 0.5 and a move of (-5, 0).
  const double determinant = double{base.a} * base.d - double{base.b} * base.c;
  // A base without an inverse cannot be taken off, so the target is returned as it is.
  if (determinant == 0) return target;
  const auto x = [&](double u, double v) {
    return static_cast<float>((u * base.d - v * base.c) / determinant);
  };
  const auto y = [&](double u, double v) {
    return static_cast<float>((v * base.a - u * base.b) / determinant);
  };
  // The base moves after it scales or turns, so its translation comes off before the linear part
  // is undone.
  const double e = double{target.e} - base.e;
  const double f = double{target.f} - base.f;
  return {x(target.a, target.b),
          y(target.a, target.b),
          x(target.c, target.d),
          y(target.c, target.d),
          x(e, f),
          y(e, f)};
}

// The operand from which a reader gets `target`. Rounding would let it creep with every saving; so it is
// read and written here until it stands still.
template <class ToOperand, class FromOperand>
CJXQ_Matrix StableOperand(const CJXQ_Matrix& target, ToOperand to_operand, FromOperand from_operand) {
  constexpr int kMaxRounds = 8;
  CJXQ_Matrix operand = to_operand(target);
  for (int round = 0; round < kMaxRounds; ++round) {
    // One round does what a reader and the next saving would do: apply the operand, then derive it
    // anew. If that changes nothing, the operand is stable; after eight rounds the last one is
    // taken.
    const CJXQ_Matrix again = to_operand(from_operand(operand));
    if (std::exchange(operand, again) == again) break;
  }
  return operand;
}

std::string_view NameOfIntent(RenderIntent intent) {
  // The enumerators serve as indices, so the order of the names is bound to their values.
  constexpr std::string_view kNames[] = {"RelativeColorimetric", "AbsoluteColorimetric", "Saturation",
                                         "Perceptual"};
  return kNames[static_cast<size_t>(intent)];
}

// Enters in an ExtGState dictionary, which leads to the state `reached`, all that `wanted` has otherwise.
class ExtGStateCompleter {
 public:
  ExtGStateCompleter(CJXQPDF_Document& document, CJXQPDF_Dictionary& dictionary, const GeneralData& reached,
                     const GeneralData& wanted)
      : document_(document), dictionary_(dictionary), reached_(reached), wanted_(wanted) {}

  void Complete(bool renew_soft_mask) {
    SetObject(&GeneralData::transfer_function, "TR", "TR2", "Identity");
    // Equal pointers do not tell whether the mask was set in the right space, so the caller
    // decides here instead of Differs.
    if (renew_soft_mask) Store("SMask", wanted_.soft_mask, "None");
    SetNumber(&GeneralData::stroke_alpha, "CA");
    SetNumber(&GeneralData::fill_alpha, "ca");
    SetFlag(&GeneralData::stroke_overprint, "OP");
    // Without "op", "OP" counts for both.
    if (Differs(&GeneralData::stroke_overprint) || Differs(&GeneralData::fill_overprint)) {
      // For overprint of strokes alone, starting from none, "OP" becomes true and "op" false;
      // without the second, fills would overprint too.
      dictionary_.SetBooleanFor("op", wanted_.fill_overprint);
    }
    if (Differs(&GeneralData::overprint_mode)) dictionary_.SetIntegerFor("OPM", wanted_.overprint_mode);
    SetObject(&GeneralData::black_generation, "BG", "BG2", "Default");
    SetObject(&GeneralData::undercolor_removal, "UCR", "UCR2", "Default");
    if (Differs(&GeneralData::halftone)) Store("HT", wanted_.halftone, "Default");
    SetNumber(&GeneralData::smoothness, "SM");
    SetFlag(&GeneralData::stroke_adjust, "SA");
    SetFlag(&GeneralData::alpha_is_shape, "AIS");
    SetFlag(&GeneralData::text_knockout, "TK");
    if (Differs(&GeneralData::blend_mode_name)) dictionary_.SetNameFor("BM", wanted_.blend_mode_name);
  }

 private:
  template <class Value>
  bool Differs(Value GeneralData::*field) const {
    return reached_.*field != wanted_.*field;
  }
  void SetNumber(float GeneralData::*field, std::string_view key) {
    if (Differs(field)) dictionary_.SetNumberFor(key, wanted_.*field);
  }
  void SetFlag(bool GeneralData::*field, std::string_view key) {
    if (Differs(field)) dictionary_.SetBooleanFor(key, wanted_.*field);
  }
  // The newer key wins over the older, and is the only one that may say "Default".
  void SetObject(CJXQPDF_Object* GeneralData::*field, std::string_view key, std::string_view newer_key,
                 std::string_view name_for_none) {
    if (!Differs(field)) return;
    const CJXQPDF_Object* object = wanted_.*field;
    // If the copied dictionary already has the newer key, a value under the older one would have
    // no effect. A missing object or a name also goes to the newer key.
    const bool needs_newer = !object || object->IsName() || dictionary_.KeyExist(newer_key);
    Store(needs_newer ? newer_key : key, object, name_for_none);
  }
  void Store(std::string_view key, const CJXQPDF_Object* object, std::string_view name_for_none) {
    // The absence of an object is spelled out as a name, because a key left out would let the
    // earlier value stand.
    dictionary_.SetFor(key, object ? object->ReferenceOrClone(&document_) : NewPdfName(name_for_none));
  }

  CJXQPDF_Document& document_;
  CJXQPDF_Dictionary& dictionary_;
  const GeneralData& reached_;
  const GeneralData& wanted_;
};

bool HaveSameSoftMask(const GeneralData& a, const GeneralData& b) {
  // Without a mask the matrices mean nothing and may differ.
  return a.soft_mask == b.soft_mask && (!a.soft_mask || a.soft_mask_matrix == b.soft_mask_matrix);
}

// IsEqual, but for the font, which "Tf" sets.
bool HaveSameValues(const GeneralData& reached, GeneralData wanted) {
  // The parameter is a copy, so it can take over the dictionary of `reached`. Which dictionary led
  // to the values then makes no difference.
  wanted.dictionary = reached.dictionary;
  return reached.IsEqual(wanted);
}

}  // namespace

// The model is not filled here but in Save, which therefore has to come before the other writing
// methods.
StateWriter::StateWriter(CJXQPDF_Document& document, const CJXQPDF_ContentState& start, ResourceNames& names,
                         ContentText& content)
    : document_(document), start_(start), names_(names), content_(content) {}

void StateWriter::Save() {
  content_.Operator("q");
  // "q" is expected where the reader is in the start state, and the model keeps no stack. That is
  // why an outer pair must not change what is followed here.
  current_ = start_;
  text_ = *start_.text_state;
}

// The model keeps the values of the closed pair until the next Save resets it.
void StateWriter::Restore() { content_.Operator("Q"); }

void StateWriter::TransformTo(const CJXQ_Matrix& matrix, const MatrixAsRead* as_read) {
  // The unrounded numbers from reading hold only while the matrix is still the one that was read
  // and no other transformation is in force.
  if (as_read && as_read->rounded == matrix && ctm().IsIdentity()) {
    content_.Matrix(as_read->exact, matrix).Operator("cm");
    current_.ctm = matrix;
    return;
  }
  const CJXQ_Matrix operand = StableOperand(
      matrix, [&](const CJXQ_Matrix& m) { return Divide(m, ctm()); },
      [&](const CJXQ_Matrix& m) { return m * ctm(); });
  content_.WriteMatrix(operand);
  // The model gets the product that a reader computes, not `matrix` itself, so that later operands
  // are derived from the CTM that is really in force.
  current_.ctm = operand * ctm();
}

CJXQ_Matrix StateWriter::TextMatrixOperand(CJXQ_Matrix matrix) const {
  const float scale = text_.horizontal_scale / kUnscaled;
  const float rise = text_.rise;
  const auto to_operand = [&](const CJXQ_Matrix& m) {
    // A reader applies scaling and rise before the text matrix, so both are taken out here. With
    // an identity CTM, a scaling of 50, a rise of 3 and the matrix 1 0 0 1 10 20, the operand is 2
    // 0 0 1 10 17. Both values come from text_, so WriteTextState has to run first.
    const CJXQ_PointF origin = m.Transform({0, -rise});
    return Divide({m.a / scale, m.b / scale, m.c, m.d, origin.x, origin.y}, ctm());
  };
  const auto from_operand = [&](const CJXQ_Matrix& operand) {
    const CJXQ_Matrix m = operand * ctm();
    const CJXQ_PointF origin = m.Transform({0, rise});
    return CJXQ_Matrix{m.a * scale, m.b * scale, m.c, m.d, origin.x, origin.y};
  };
  return StableOperand(matrix, to_operand, from_operand);
}

ExactMatrix StateWriter::ExactTextMatrixOperand(const ExactMatrix& matrix) const {
  const double scale = text_.horizontal_scale / kUnscaled, rise = text_.rise;
  // The factor on the left undoes rise and scaling, as to_operand does above, but here the CTM
  // stays in the result.
  return ExactMatrix{1 / scale, 0, 0, 1, 0, -rise} * matrix;
}

void StateWriter::WriteIfChanged(float& current, float wanted, std::string_view operator_name) {
  if (std::exchange(current, wanted) != wanted) content_.Number(wanted).Operator(operator_name);
}

void StateWriter::WriteGeneralState(const CJXQPDF_GeneralState& state) {
  // Save has put the start's record into the model, so the same record needs no operator.
  if (state.IsNull() || state == start_.general_state) return;
  WriteExtGState(*state);
  // Looked up only now, because the dictionary just applied may have set flatness and intent
  // itself. ExtGStateCompleter enters neither, so what still differs gets its own operator.
  const GeneralData& reached = *current_.general_state;
  if (state->flatness != reached.flatness) content_.Number(state->flatness).Operator("i");
  if (state->render_intent != reached.render_intent) {
    content_.Name(NameOfIntent(state->render_intent)).Operator("ri");
  }
}

// The dictionary that was applied last is named again if it says all. Otherwise a copy gets what earlier
// dictionaries or an editor have set.
void StateWriter::WriteExtGState(const GeneralData& wanted) {
  const GeneralData& inherited = *start_.general_state;
  // A dictionary that was already in force at the start has had its effect and need not be named
  // again.
  CJXQPDF_Dictionary* source = wanted.dictionary != inherited.dictionary ? wanted.dictionary : nullptr;
  const bool sets_soft_mask = !HaveSameSoftMask(wanted, inherited);
  // A soft mask lies in the space in which it is set.
  if (sets_soft_mask && wanted.soft_mask && wanted.soft_mask_matrix.Inverse()) {
    TransformTo(wanted.soft_mask_matrix);
  }
  // The model goes through the source as a reader would, so that the comparisons below find only
  // what it leaves open.
  if (source) current_.ProcessExtGS(*source);

  const GeneralData& reached = *current_.general_state;
  // The same mask under another matrix has to be set anew although the pointers are equal. A
  // source with its own "SMask" does that; otherwise the key is entered in the copy.
  const bool lacks_soft_mask =
      reached.soft_mask != wanted.soft_mask || (sets_soft_mask && !(source && source->KeyExist("SMask")));
  // Without a source, equal values mean that no "gs" is needed at all.
  if (!lacks_soft_mask && HaveSameValues(reached, wanted)) {
    if (source) content_.Name(names_.NameOf(*source, "ExtGState")).Operator("gs");
    return;
  }
  // The source may be used elsewhere, so only a clone is completed. NameOfValue lets objects with
  // equal results share one entry.
  const std::unique_ptr<CJXQPDF_Dictionary> complete = source ? source->CloneDict() : NewPdfDictionary();
  ExtGStateCompleter(document_, *complete, reached, wanted).Complete(lacks_soft_mask);
  content_.Name(names_.NameOfValue(*complete, "ExtGState")).Operator("gs");
}

void StateWriter::WriteLineStyle(const CJXQPDF_StrokeStyle& style) {
  if (style.IsNull()) return;
  using Style = CJXQ_StrokeStyleData;
  // Also what a form happens to inherit: its other uses may inherit something else.
  const Style initial;
  const auto needs = [&](auto field) {
    // A width of 3 is written even where 3 is inherited, unless 3 is also the initial value.
    return (*style).*field != (*current_.stroke_style).*field || (*style).*field != initial.*field;
  };
  if (needs(&Style::line_width)) content_.Width(style->line_width);
  if (needs(&Style::line_join)) content_.Integer(static_cast<int>(style->line_join)).Operator("j");
  if (needs(&Style::line_cap)) content_.Integer(static_cast<int>(style->line_cap)).Operator("J");
  if (needs(&Style::miter_limit)) content_.Number(style->miter_limit).Operator("M");
  // Array and phase are operands of one operator, so a difference in either writes both.
  if (needs(&Style::dashes) || needs(&Style::dashes_from_graphic_state) || needs(&Style::dash_phase)) {
    content_.Dash(style->dashes, style->dash_phase);
  }
}

void StateWriter::WriteTextState(const CJXQPDF_TextState& state, TextRenderMode mode) {
  if (state.IsNull()) return;
  if (const CJXQPDF_Dictionary* font = state->font ? state->font->GetFontDict() : nullptr) {
    const float size = state->font_size;
    content_.Name(names_.NameOf(*font, "Font")).WriteNumber(size, kFontSizeDigits);
    // Whole sizes get two decimals: 12 becomes "12.00", while 12.5 keeps the form that WriteNumber
    // gives it. Sizes from 32767 up are left without them.
    const bool is_whole = std::abs(size) < INT16_MAX && size == std::trunc(size);
    content_.Raw(is_whole ? ".00 " : " ").Operator("Tf");
  }
  WriteIfChanged(text_.char_spacing, state->char_spacing, "Tc");
  WriteIfChanged(text_.word_spacing, state->word_spacing, "Tw");
  // A scaling of 0 cannot be taken out of the text matrix again, so it stays there.
  WriteIfChanged(text_.horizontal_scale, state->horizontal_scale != 0 ? state->horizontal_scale : kUnscaled,
                 "Tz");
  WriteIfChanged(text_.leading, state->leading, "TL");
  // The mode comes from the caller and not from the record, and is followed in text_ like the
  // other values.
  if (std::exchange(text_.render_mode, mode) != mode) content_.Integer(static_cast<int>(mode)).Operator("Tr");
  WriteIfChanged(text_.rise, state->rise, "Ts");
}

void StateWriter::WriteColors(const CJXQPDF_ColorState& state) {
  if (state.IsNull()) return;
  WriteColor(state->fill_color, start_.color_state->fill_color, Ink::Fill);
  WriteColor(state->stroke_color, start_.color_state->stroke_color, Ink::Stroke);
}

void StateWriter::WriteColor(const CJXQPDF_Color& color, const CJXQPDF_Color& inherited, Ink ink) {
  // Named again inside a form, an inherited pattern would be fixed to the form instead of the page.
  if (!color.space() || (color.IsPattern() && color.IsEqual(inherited))) return;
  const CJXQPDF_Array* space = color.space()->array();
  // A space without an array needs no resource: Color takes the components directly.
  if (!space && !color.IsPattern()) {
    content_.Color(color.components(), ink);
    return;
  }
  content_.Name(space ? names_.NameOf(*space, "ColorSpace") : "Pattern")
      .Operator(ink == Ink::Fill ? "cs" : "CS");
  const CJXQPDF_Pattern* pattern = color.GetPattern().get();
  // Without a pattern object there is nothing to name, so only the space is selected.
  if (color.IsPattern() && !(pattern && pattern->pattern_object())) return;
  // The operator takes the components of an uncolored pattern before the name of the pattern.
  content_.Numbers(color.components());
  if (pattern) content_.Name(NameOfPattern(*pattern));
  content_.Operator(ink == Ink::Fill ? "scn" : "SCN");
}

// A pattern is fixed to the page or form that names it. One that came from elsewhere needs another matrix.
std::string StateWriter::NameOfPattern(const CJXQPDF_Pattern& pattern) {
  if (pattern.parent_matrix() == start_.ctm) return names_.NameOf(*pattern.pattern_object(), "Pattern");
  // An empty string marks a pattern that has not been moved yet. The key is an address, so a
  // pattern has to stay alive as long as this writer uses the map.
  std::string& name = moved_patterns_[&pattern];
  if (name.empty()) {
    const ObjectPtr moved = pattern.pattern_object()->Clone();
    // A reader multiplies this entry by the matrix at the start and so gets the old placement:
    // with a pattern scaled by 4 in all and a start scaled by 2, the entry scales by 2.
    moved->GetDict()->SetMatrixFor("Matrix", Divide(pattern.pattern_matrix(), start_.ctm));
    name = names_.NameOfValue(*moved, "Pattern");
  }
  return name;
}

}  // namespace pdf
