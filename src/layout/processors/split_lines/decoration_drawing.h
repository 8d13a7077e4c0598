#pragma once

// What paths over text show: the same text, a dot, or an outline around it.

#include <optional>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_rendering.h"

namespace layout {

// Returns whether the characters that were recognised in a drawing, which has one content element, are
// largely those that it covers.
bool RepeatsCoveredText(const CJXQDFLR_StructureElement& mark, const CJXQDFLR_ContentElement& content,
                        const ElementList& covered);

class DrawnOverText {
 public:
  enum class Reading : uint8_t {
    kSameText,  // also when nothing can be seen of the paths
    kDot,       // a leader or a bullet
    kOther,
  };

  // `paths` are paths only.
  DrawnOverText(const ElementList& paths, const ElementList& covered) : paths_(paths), covered_(covered) {}

  Reading Read();
  // Returns whether it is a ring, a box or an oval around what is covered.
  bool IsEnclosingOutline();

 private:
  bool IsLargeEnough() const;

  const ElementList& paths_;
  const ElementList& covered_;
  std::optional<ElementPicture> picture_;  // of the paths alone
};

// Returns whether the rows of a picture are the same from its head and from its foot, as those of a closed
// outline are.
bool IsMirrorSymmetricShape(const CJXQ_DIBitmap& picture, bool any_color);

}  // namespace layout
