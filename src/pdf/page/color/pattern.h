#pragma once

// Tiling and shading patterns, and the shadings that the "sh" operator paints. They come unloaded from
// CJXQPDF_DocPageData::GetPattern; whoever draws one calls Load first.

#include <memory>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "pdf/page/color/fwd.h"

class CJXQPDF_Document;
class CJXQPDF_Form;
class CJXQPDF_Function;
class CJXQPDF_Object;

enum class ShadingType : uint8_t {
  None = 0,  // not loaded, or of a type that does not exist
  FunctionBased = 1,
  Axial = 2,
  Radial = 3,
  FreeFormMesh = 4,
  LatticeMesh = 5,
  CoonsPatchMesh = 6,
  TensorPatchMesh = 7,
};

namespace pdf {

enum class PatternKind : uint8_t { Tiling = 1, Shading = 2 };

}  // namespace pdf

class CJXQPDF_Pattern {
 public:
  virtual ~CJXQPDF_Pattern() = default;

  // Returns true at once when loaded. A failure leaves the pattern unloaded.
  virtual bool Load() = 0;
  // Returns the pattern to the unloaded state.
  virtual void Clear() = 0;

  pdf::PatternKind kind() const { return kind_; }
  CJXQPDF_TilingPattern* AsTiling();
  CJXQPDF_ShadingPattern* AsShading();

  CJXQPDF_Document& document() const { return document_; }
  // The pattern's dictionary or stream; null for a bare shading.
  CJXQPDF_Object* pattern_object() const { return pattern_object_; }
  // "Matrix" followed by the parent matrix; the identity for a bare shading.
  const CJXQ_Matrix& pattern_matrix() const { return pattern_matrix_; }
  const CJXQ_Matrix& parent_matrix() const { return parent_matrix_; }

 protected:
  CJXQPDF_Pattern(pdf::PatternKind kind, CJXQPDF_Document& document, CJXQPDF_Object* pattern_object,
                  const CJXQ_Matrix& parent_matrix);

 private:
  pdf::PatternKind kind_;
  CJXQPDF_Document& document_;
  CJXQPDF_Object* pattern_object_;
  CJXQ_Matrix pattern_matrix_;
  CJXQ_Matrix parent_matrix_;
};

class CJXQPDF_TilingPattern final : public CJXQPDF_Pattern {
 public:
  CJXQPDF_TilingPattern(CJXQPDF_Document& document, CJXQPDF_Object& object, const CJXQ_Matrix& parent_matrix);
  ~CJXQPDF_TilingPattern() override;

  bool Load() override;
  void Clear() override;

  // Returns whether the tile brings its own colours. Known before Load.
  bool colored() const { return colored_; }
  const CJXQ_FloatRect& tile_box() const { return tile_box_; }
  float x_step() const { return x_step_; }  // both steps are positive
  float y_step() const { return y_step_; }
  // The objects of one tile, parsed with the parent matrix; null until loaded.
  CJXQPDF_Form* tile() const { return tile_.get(); }

 private:
  bool colored_ = false;
  CJXQ_FloatRect tile_box_;
  float x_step_ = 0;
  float y_step_ = 0;
  std::unique_ptr<CJXQPDF_Form> tile_;
};

class CJXQPDF_ShadingPattern final : public CJXQPDF_Pattern {
 public:
  CJXQPDF_ShadingPattern(CJXQPDF_Document& document, CJXQPDF_Object& object, pdf::PatternSource source,
                         const CJXQ_Matrix& parent_matrix);
  ~CJXQPDF_ShadingPattern() override;

  bool Load() override;
  void Clear() override;
  // For editors that have changed the shading's dictionary.
  bool Reload();

  bool is_bare_shading() const { return pattern_object() == nullptr; }
  // The shading's dictionary or stream; null when the pattern names none.
  CJXQPDF_Object* shading_object() const { return shading_object_; }

  // All that follows needs a successful Load.
  ShadingType shading_type() const { return shading_type_; }
  bool IsMesh() const { return shading_type_ >= ShadingType::FreeFormMesh; }
  const pdf::ColorSpacePtr& color_space() const { return color_space_; }
  // Returns up to four functions; null where a function is malformed.
  std::span<const std::unique_ptr<CJXQPDF_Function>> functions() const { return functions_; }

  // Calls the functions on `inputs`, strings their outputs together and converts these as components;
  // components that no function gives are 0. Black where the space has no answer.
  pdf::Rgb ColorAt(std::span<const float> inputs) const;

 private:
  CJXQPDF_Object* shading_object_;
  ShadingType shading_type_ = ShadingType::None;
  pdf::ColorSpacePtr color_space_;
  std::vector<std::unique_ptr<CJXQPDF_Function>> functions_;
};
