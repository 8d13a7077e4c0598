#pragma once

// The trained models that rules may ask. None is part of this system: a job has only those that its caller
// names in the options, so every rule must end well without a model, and without an answer from one.
// Pictures are opaque DIB_Argb32; their rows count downwards.

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "graphics/bitmap/fwd.h"
#include "layout/framework/fonts/glyph_readers.h"
#include "layout/framework/recognize_context.h"

namespace layout {

class CJXQDFLR_OcrResultCache;
struct PagePicture;  // layout/processors/detection/page_picture.h

// Reads one character.
class CJXQDF_OCRV2_Module {
 public:
  static constexpr int kLongestSide = 32;  // pixels

  virtual ~CJXQDF_OCRV2_Module() = default;
  virtual std::optional<GlyphReading> Recognize(const CJXQ_DIBitmap& glyph) = 0;
};

// Reads a line of text in strips from left to right.
class CJXQDF_LineOCR_Module {
 public:
  static constexpr int kHeight = 32, kMaxWidth = 2000, kStripWidth = 4;  // pixels
  static constexpr char16_t kUnknown = 0xFFFF;                           // ink that it cannot read

  struct Guess {
    char16_t character = 0;
    float confidence = 0;
  };

  virtual ~CJXQDF_LineOCR_Module() = default;
  // Fills in a guess for each strip.
  virtual bool Recognize(const CJXQ_DIBitmap& line, std::span<Guess> strips) = 0;
  // The characters that neighbouring strips spell, and for each its pixel columns from the first strip on.
  virtual std::vector<Guess> Decode(std::span<const Guess> strips) = 0;
  virtual std::optional<std::vector<CJXQDFLR_FloatRange>> GetCharSpans(std::span<const Guess> strips) = 0;
};

// One of several classes, and how probable it is.
struct ModelVerdict {
  int label = 0;
  float probability = 0;
};

class CJXQDF_ReadingOrderModel_Module {
 public:
  static constexpr int kFollows = 1;

  virtual ~CJXQDF_ReadingOrderModel_Module() = default;
  virtual std::optional<float> Similarity(std::u16string_view a, std::u16string_view b) = 0;  // -1 to 1
  // Returns kFollows, or another label where `second` does not go on from `first`.
  virtual std::optional<ModelVerdict> PairScore(std::u16string_view first, std::u16string_view second) = 0;
};

class CJXQDF_MachineLearning_Module {
 public:
  virtual ~CJXQDF_MachineLearning_Module() = default;
  virtual std::optional<ModelVerdict> Predict(std::span<const float> features) = 0;
};

struct ModelDetection {
  float x0 = 0, y0 = 0, x1 = 0, y1 = 0;  // pixels
  int label = 0;
  float score = 0;
};

// Finds tables, figures and the like in the picture of a page.
class CJXQDF_Detection_Module {
 public:
  virtual ~CJXQDF_Detection_Module() = default;
  virtual std::optional<std::vector<ModelDetection>> Detect(const PagePicture& page) = 0;
};

// Compares the type of two pictured lines.
class CJXQDF_Siamese_Module {
 public:
  struct Comparison {
    int label = 0;
    float distance = 0;
  };

  virtual ~CJXQDF_Siamese_Module() = default;
  virtual std::optional<Comparison> Compare(const CJXQ_DIBitmap& a, const CJXQ_DIBitmap& b) = 0;
};

// Gives texts of like meaning like vectors.
class CJXQDF_ALBERT_Module {
 public:
  virtual ~CJXQDF_ALBERT_Module() = default;
  virtual std::optional<std::vector<float>> Embed(std::u16string_view text) = 0;
};

// Parts text without spaces into words.
class CJXQDF_LM_Module {
 public:
  struct Segmentation {
    std::vector<int> breaks;  // where the second and later words begin
    bool is_sure = false;
  };

  virtual ~CJXQDF_LM_Module() = default;
  virtual bool KnowsChar(char16_t character) = 0;
  // Returns whether it is of the second of two sorts. A text that mixes them is not segmented.
  virtual bool IsOfSecondSort(char16_t character) = 0;
  virtual std::optional<Segmentation> Segment(std::u16string_view text) = 0;
};

// All are borrowed for the length of the job, and called on its thread.
struct ModelModules {
  CJXQDF_OCRV2_Module* glyph_ocr = nullptr;
  CJXQDFLR_OcrResultCache* glyph_readings = nullptr;  // of earlier pages of the same document
  CJXQDF_LineOCR_Module* line_ocr = nullptr;
  CJXQDF_ReadingOrderModel_Module* reading_order = nullptr;
  CJXQDF_MachineLearning_Module* machine_learning = nullptr;
  CJXQDF_Detection_Module* detection = nullptr;
  CJXQDF_Siamese_Module* siamese = nullptr;
  CJXQDF_ALBERT_Module* embedding = nullptr;
  CJXQDF_LM_Module* language = nullptr;
};

inline bool IsModelAvailable(const CJXQDFLR_RecognizeContext& context) { return context.options.models; }

inline const ModelModules& ModelsOf(const CJXQDFLR_RecognizeContext& context) {
  static constexpr ModelModules kNone;
  return IsModelAvailable(context) ? *context.options.models : kNone;
}

inline CJXQDF_OCRV2_Module* GetGlyphOcrModule(const CJXQDFLR_RecognizeContext& context) {
  return ModelsOf(context).glyph_ocr;
}

}  // namespace layout
