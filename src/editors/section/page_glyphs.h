#pragma once

// The glyphs that a page had where a section was opened. Words that nobody has changed are written with them:
// an editor can't know all that a page says by its codes, marks and order of drawing.

#include <cstdint>
#include <vector>

#include "pdf/edit/text/records.h"
#include "pdf/page/fwd.h"

namespace editors {

struct PageGlyph {
  const CJXQPDF_TextObject* text = nullptr;  // only compared; null for a blank that the page did not have
  int item = 0;
  size_t drawn_at = 0;    // the text's place among the objects of the page
  CJXQPVT_Word opened{};  // as the section has set it at first
  bool is_set = false;
};

class PageGlyphs {
 public:
  // Returns the number by which a word knows its glyph.
  uint32_t Add(const CJXQPDF_TextObject* text = nullptr, int item = 0, size_t drawn_at = 0) {
    glyphs_.push_back({.text = text, .item = item, .drawn_at = drawn_at});
    return static_cast<uint32_t>(glyphs_.size());
  }
  // The path underlines, strikes out or highlights the glyph.
  void AddMark(uint32_t glyph, const CJXQPDF_PathObject* path) { marks_.push_back({path, glyph}); }
  // The section has been filled with `words`, and is turned by `angle`.
  void SetOpened(const std::vector<CJXQPVT_Word>& words, float angle);
  // The section and its objects on the page have moved together.
  void MoveBy(CJXQ_PointF way);

  // Returns null for words that the section did not have when it was opened.
  const PageGlyph* Find(const CJXQPVT_Word& word) const;
  const std::vector<PageGlyph>& GetAll() const { return glyphs_; }
  struct Mark {
    const CJXQPDF_PathObject* path;  // only compared
    uint32_t glyph;
  };
  const std::vector<Mark>& GetMarks() const { return marks_; }
  float GetAngle() const { return angle_; }

 private:
  std::vector<PageGlyph> glyphs_;
  std::vector<Mark> marks_;
  float angle_ = 0;
};

}  // namespace editors
