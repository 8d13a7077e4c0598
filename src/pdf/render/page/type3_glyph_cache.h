#pragma once

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "pdf/render/text/glyph_cache.h"

struct CJXQPDF_Type3Glyph;

// The glyphs of one Type 3 font that are single images, scaled to the sizes they are drawn at.
class CJXQPDF_Type3GlyphCache {
 public:
  // A DIB_Mask8, or null. `matrix` leads from glyph space to the device; its shift does not count.
  std::shared_ptr<const CJXQ_GlyphBitmap> GetGlyphBitmap(const CJXQPDF_Type3Glyph& glyph,
                                                         const CJXQ_Matrix& matrix);

 private:
  struct Size {
    std::unordered_map<const CJXQPDF_Type3Glyph*, std::shared_ptr<const CJXQ_GlyphBitmap>> glyphs;
    // The rows on which earlier glyphs begin and end, so that letters of nearly one height get the same.
    std::vector<int> top_edges;
    std::vector<int> bottom_edges;
  };

  static std::shared_ptr<const CJXQ_GlyphBitmap> RenderGlyph(Size& size, const CJXQPDF_Type3Glyph& glyph,
                                                             const CJXQ_Matrix& matrix);

  std::mutex mutex_;
  std::map<std::array<int, 4>, Size> sizes_;
  size_t bytes_ = 0;
};
