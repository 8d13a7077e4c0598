/*
 * Loads tiling and shading patterns from their dictionaries and computes shading colours.
 * Construction only records the objects and matrices; Load does the parsing under the document's
 * mutex and returns early when the work is done. In each class one member marks the loaded state,
 * tile_ or color_space_, and it is set only after the checks have passed. Clear resets that
 * member, so a later Load starts afresh.
 */
#include "pdf/page/color/pattern.h"

#include <algorithm>
#include <cmath>

#include "pdf/core/functions/function.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/form.h"

namespace {

constexpr int kColoredPaintType = 1;
constexpr float kSmallestStep = 1e-5f;
constexpr size_t kMaxShadingFunctions = 4;

std::vector<std::unique_ptr<CJXQPDF_Function>> LoadFunctions(const CJXQPDF_Object* entry) {
  std::vector<std::unique_ptr<CJXQPDF_Function>> functions;
  if (const CJXQPDF_Array* array = ToArray(entry)) {
    for (size_t i = 0; i < std::min(array->size(), kMaxShadingFunctions); ++i) {
      // A malformed function keeps its place as a null entry. The list is then still not empty,
      // and a mesh goes on reading one parameter per colour.
      functions.push_back(CreatePdfFunction(array->GetObjectAt(i)));
    }
  } else if (entry) {
    functions.push_back(CreatePdfFunction(entry));
  }
  return functions;
}

}  // namespace

CJXQPDF_Pattern::CJXQPDF_Pattern(pdf::PatternKind kind, CJXQPDF_Document& document,
                                 CJXQPDF_Object* pattern_object, const CJXQ_Matrix& parent_matrix)
    : kind_(kind), document_(document), pattern_object_(pattern_object), parent_matrix_(parent_matrix) {
  // The pattern's own matrix applies first: a shift by 3 under a parent that doubles becomes a
  // shift by 6.
  if (pattern_object) pattern_matrix_ = pattern_object->GetDict()->GetMatrixFor("Matrix") * parent_matrix;
}

// kind_ is fixed by the subclass constructor, which is what makes the static_cast here and in
// AsShading valid.
CJXQPDF_TilingPattern* CJXQPDF_Pattern::AsTiling() {
  return kind_ == pdf::PatternKind::Tiling ? static_cast<CJXQPDF_TilingPattern*>(this) : nullptr;
}

CJXQPDF_ShadingPattern* CJXQPDF_Pattern::AsShading() {
  return kind_ == pdf::PatternKind::Shading ? static_cast<CJXQPDF_ShadingPattern*>(this) : nullptr;
}

CJXQPDF_TilingPattern::CJXQPDF_TilingPattern(CJXQPDF_Document& document, CJXQPDF_Object& object,
                                             const CJXQ_Matrix& parent_matrix)
    : CJXQPDF_Pattern(pdf::PatternKind::Tiling, document, &object, parent_matrix),
      colored_(object.GetDict()->GetIntegerFor("PaintType") == kColoredPaintType) {}

CJXQPDF_TilingPattern::~CJXQPDF_TilingPattern() = default;

bool CJXQPDF_TilingPattern::Load() {
  const std::scoped_lock lock(document().GetMutex());
  if (tile_) return true;
  CJXQPDF_Stream* stream = pattern_object()->AsStream();
  if (!stream) return false;

  const CJXQPDF_Dictionary& dictionary = *stream->GetDict();
  // The sign of a step is dropped, so -20 gives 20. The check below then upholds the promise that
  // the steps of a loaded pattern are positive.
  x_step_ = std::abs(dictionary.GetNumberFor("XStep"));
  y_step_ = std::abs(dictionary.GetNumberFor("YStep"));
  if (x_step_ < kSmallestStep || y_step_ < kSmallestStep) return false;
  tile_box_ = dictionary.GetRectFor("BBox");

  tile_ = std::make_unique<CJXQPDF_Form>(&document(), stream);
  tile_->ParseContent({.parent_matrix = &parent_matrix()});
  return true;
}

void CJXQPDF_TilingPattern::Clear() { tile_.reset(); }

// The base class is initialised before the members, so is_bare_shading() can already be asked when
// shading_object_ is set. A bare shading is the object itself, while a pattern refers to its
// shading by an entry.
CJXQPDF_ShadingPattern::CJXQPDF_ShadingPattern(CJXQPDF_Document& document, CJXQPDF_Object& object,
                                               pdf::PatternSource source, const CJXQ_Matrix& parent_matrix)
    : CJXQPDF_Pattern(pdf::PatternKind::Shading, document,
                      source == pdf::PatternSource::Pattern ? &object : nullptr, parent_matrix),
      shading_object_(is_bare_shading() ? &object : object.GetDict()->GetDirectObjectFor("Shading")) {}

CJXQPDF_ShadingPattern::~CJXQPDF_ShadingPattern() = default;

bool CJXQPDF_ShadingPattern::Load() {
  const std::scoped_lock lock(document().GetMutex());
  if (color_space_) return true;
  const CJXQPDF_Dictionary* dictionary = shading_object_ ? shading_object_->GetDict() : nullptr;
  if (!dictionary) return false;
  pdf::ColorSpacePtr space = document().LoadColorSpace(dictionary->GetDirectObjectFor("ColorSpace"));
  // ColorAt needs a space that turns numbers into a colour, which a Pattern space cannot do by
  // itself.
  if (!space || space->family() == ColorSpaceFamily::Pattern) return false;

  functions_ = LoadFunctions(dictionary->GetDirectObjectFor("Function"));
  const int type = dictionary->GetIntegerFor("ShadingType");
  // The number comes from the file and is checked before the cast. Type 9 becomes None: Load still
  // succeeds, but IsMesh is false.
  const bool is_known = type > 0 && type <= static_cast<int>(ShadingType::TensorPatchMesh);
  shading_type_ = is_known ? static_cast<ShadingType>(type) : ShadingType::None;
  // Comes last because color_space_ is the mark that the early return above tests.
  color_space_ = std::move(space);
  return true;
}

void CJXQPDF_ShadingPattern::Clear() {
  shading_type_ = ShadingType::None;
  color_space_.reset();
  functions_.clear();
}

bool CJXQPDF_ShadingPattern::Reload() {
  // Without this, Load would return at once and keep the old values. If loading then fails, the
  // shading stays unloaded.
  Clear();
  return Load();
}

pdf::Rgb CJXQPDF_ShadingPattern::ColorAt(std::span<const float> inputs) const {
  int output_count = 0;
  for (const auto& function : functions_) output_count += function ? function->output_count() : 0;

  // Large enough for both sides: functions may give more values than the space takes, or fewer.
  ComponentScratch components(std::max(output_count, color_space_->component_count()));
  std::span<float> rest = components;
  for (const auto& function : functions_) {
    // Each function writes behind the outputs of those before it. For input 0.5, exponents 1 and 2
    // give 0.5 and 0.25, and a third RGB component stays 0.
    if (function && function->Call(inputs, rest)) rest = rest.subspan(function->output_count());
  }
  return color_space_->ComponentsToRGB(components).value_or(pdf::Rgb{});
}
