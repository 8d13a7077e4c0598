#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "base/shared_record.h"
#include "base/shared_stack.h"
#include "pdf/page/fwd.h"
#include "pdf/page/path.h"

// What is left visible: the intersection of all paths and all text groups. Empty, it clips nothing.
struct CJXQPDF_ClipPathData {
  struct Entry {
    CJXQPDF_Path path;  // in the user space of the page or form; never null
    pdf::FillRule rule;
    // What this path and those around it leave: by their boxes, and by those alone that are rectangles.
    CJXQ_FloatRect box;
    std::optional<CJXQ_FloatRect> window;
  };
  // The texts of one BT ... ET. They clip with the union of their glyphs.
  using TextGroup = std::vector<std::shared_ptr<const CJXQPDF_TextObject>>;

  // The innermost is on top.
  base::SharedStack<Entry> paths;
  base::SharedStack<TextGroup> text_groups;
};

class CJXQPDF_ClipPath : public base::SharedRecord<CJXQPDF_ClipPathData> {
 public:
  // With `merge`, a last path that is a rectangle around the new one is dropped: it clips nothing more.
  void AppendPath(CJXQPDF_Path path, pdf::FillRule rule, bool merge);
  // A group that would take the clip beyond about a thousand texts is dropped.
  void AppendTexts(CJXQPDF_ClipPathData::TextGroup texts);
  // Paths count from the outermost.
  void DeletePath(std::size_t index);
  void ReplacePath(std::size_t index, const CJXQPDF_Path& path);
  void Transform(const CJXQ_Matrix& matrix);
  // Widens every path that is a rectangle until it covers `rect`.
  void UniteRectClips(const CJXQ_FloatRect& rect);

  // All zero for a null or empty clip.
  CJXQ_FloatRect GetClipBox() const;
  CJXQ_FloatRect GetStrokeClipBox(float line_width, float miter_limit) const;
  // Returns what those paths leave that are rectangles; nothing if there is none.
  std::optional<CJXQ_FloatRect> GetWindow() const;

 private:
  template <class Change>
  void ChangePaths(Change change);
};
