#pragma once

// Glyph images and outlines of one face, made by FreeType when first asked for.
//
//   const auto lock = font.GetTypeface()->Lock();
//   auto& size = GetFaceCache(font).GetSize(font, matrix, pdf::GlyphMode::Smooth);
//   const CJXQ_GlyphBitmap* image = size.Load(glyph, /*width=*/0);

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>

#include "base/geometry.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/raster/path_data.h"

class CJXQ_Font;

namespace pdf {

enum class GlyphMode : uint8_t {
  Smooth,   // DIB_Mask8
  Mono,     // DIB_Mask1
  Stripes,  // DIB_Mask8 with three columns for each pixel
};

// A pixel has three colour stripes, and a glyph may begin at any of them.
inline constexpr int kStripesPerPixel = 3;

// What tells the glyphs of one substitute font from those of another on the same face.
struct GlyphStyle {
  static GlyphStyle Of(const CJXQ_Font& font);
  auto operator<=>(const GlyphStyle&) const = default;

  int weight = 0;
  int italic_angle = 0;
  bool vertical = false;
  bool japanese = false;
  bool widens = false;  // glyphs may be made wider, not only narrower, to fit their advance
};

}  // namespace pdf

struct CJXQ_GlyphBitmap {
  int left = 0;  // pixels right of the origin
  int top = 0;   // rows above it
  CJXQ_DIBitmap bitmap;
};

// Belongs to its face, whose lock guards it. What it hands out stays valid until Trim. A `width` is the
// advance in 1/1000 em that the glyph of a substitute face is fitted to; 0 leaves it as it is.
class CJXQ_FaceCache {
 public:
  // The glyphs of one size, style and mode. Null stands for a glyph without ink, or an oversized one.
  class Size {
   public:
    const CJXQ_GlyphBitmap* Load(int glyph, int width);
    // Returns, in mode Stripes, the glyph moved right by `phase` stripes, with one grey level for each pixel.
    const CJXQ_GlyphBitmap* LoadAveraged(int glyph, int width, int phase);

   private:
    friend CJXQ_FaceCache;
    struct Images {
      std::unique_ptr<CJXQ_GlyphBitmap> plain;
      std::array<std::unique_ptr<CJXQ_GlyphBitmap>, pdf::kStripesPerPixel> averaged;
    };

    Images& Find(int glyph, int width);

    CJXQ_FaceCache* cache_ = nullptr;
    const CJXQ_Font* font_ = nullptr;  // of the latest GetSize
    CJXQ_Matrix matrix_;
    pdf::GlyphMode mode_ = pdf::GlyphMode::Smooth;
    std::unordered_map<uint64_t, Images> images_;
  };

  // `matrix` leads from the em square to pixels, y upwards in both.
  Size& GetSize(const CJXQ_Font& font, const CJXQ_Matrix& matrix, pdf::GlyphMode mode);

  // The path is in units of the em; null for a glyph without ink.
  std::shared_ptr<const CJXQ_PathData> GetGlyphPath(const CJXQ_Font& font, int glyph, int width = 0);

  // Starts afresh if the cache has grown large: installed faces live as long as their thread.
  void Trim();

 private:
  struct SizeKey {
    auto operator<=>(const SizeKey&) const = default;
    std::array<int, 4> matrix;
    pdf::GlyphStyle style;
    pdf::GlyphMode mode;
  };
  struct PathKey {
    auto operator<=>(const PathKey&) const = default;
    int glyph;
    int width;
    pdf::GlyphStyle style;
  };

  void Count(const CJXQ_GlyphBitmap* image);

  std::map<SizeKey, Size> sizes_;
  std::map<PathKey, std::shared_ptr<const CJXQ_PathData>> paths_;
  size_t bytes_ = 0;
};

// The font must have a face, and the caller must hold that face's lock.
CJXQ_FaceCache& GetFaceCache(const CJXQ_Font& font);
