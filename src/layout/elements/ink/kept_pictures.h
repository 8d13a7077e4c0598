#pragma once

// What the questions about ink and colour share: where and how finely to look at an element, and the pictures
// that have been made of it.

#include <map>
#include <memory>
#include <optional>
#include <tuple>

#include "graphics/bitmap/fwd.h"
#include "layout/elements/content_element.h"

namespace layout {

// An element is judged by a picture of about so many pixels, but no coarser than this.
inline constexpr float kJudgedPixels = 1000;
inline constexpr float kCoarsestScale = 0.1f;

// Returns at most 1.
float ScaleToJudgedPixels(const CJXQDFLR_Rect& rect);
inline float UsualScale(const CJXQDFLR_Rect& rect) {
  return std::max(ScaleToJudgedPixels(rect), kCoarsestScale);
}

// The box, made a unit larger all round if it has no area, as far as it is on the page and in `clip`. An
// empty clip is none.
CJXQDFLR_Rect AreaToJudge(const CJXQDFLR_Rect& box, const CJXQDFLR_RecognizeContext& context,
                          const CJXQDFLR_Rect& clip = {});

// Returns whether it is known without rendering that nothing shows: invisible text, a path that is not
// painted, a hidden annotation, no opacity.
bool IsUnpainted(const CJXQDFLR_ContentElement& element);
// Returns whether it is known without rendering that all shows: opaque, legible text of one colour, all on
// the page and under no clip or mask. Elements have no blank glyphs at their ends, so there is ink in it.
bool IsPlainText(const CJXQDFLR_ContentElement& element);

// The job's one renders what an element covers once for each view of it. Pictures belong to the page object
// and range, so they outlast an element that is made only to measure, and a split leaves none stale.
class KeptPictures {
 public:
  using Picture = std::shared_ptr<const CJXQ_DIBitmap>;  // null where rendering failed
  enum class Need : uint8_t { kAlpha, kColors };

  static KeptPictures& Of(const CJXQDFLR_ContentElement& element) {
    return element.GetRecognizeContext().PerJob<KeptPictures>();
  }

  Picture PictureOf(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& rect, float scale,
                    Need need);
  // Ink boxes come from pictures that are mostly too large to keep.
  std::optional<CJXQDFLR_Rect> InkBoxOf(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& within,
                                        base::FunctionRef<std::optional<CJXQDFLR_Rect>()> measure);

  int render_count() const { return render_count_; }

 private:
  // Link, the page's turn, range, edges, scale.
  using View =
      std::tuple<const CJXQDFLR_PageObjectElement*, int, int, int, float, float, float, float, float>;
  struct Entry {
    LinkRef link;  // so that no other gets its address
    Picture picture{};
    bool has_colors = false;
    std::optional<CJXQDFLR_Rect> ink_box{};
  };

  static View ViewOf(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& rect, float scale);

  std::map<View, Entry> pictures_;
  std::map<View, Entry> ink_boxes_;
  size_t kept_bytes_ = 0;
  int render_count_ = 0;
};

}  // namespace layout
