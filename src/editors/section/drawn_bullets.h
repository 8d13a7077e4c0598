#pragma once

// Bullets that a page draws as shapes or pictures go with the lines that they stand before.

#include <cstdint>
#include <span>
#include <unordered_set>
#include <vector>

#include "base/geometry.h"
#include "editors/section/turned_box.h"
#include "editors/section/word_marks.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/page/page_objects.h"

namespace editors {

class DrawnBullets {
 public:
  // Remembers before which lines of the text they stand. One that others have moved since is looked at anew.
  // `own` are the text's objects; `box` is that of the text at present, here and below.
  void Find(CJXQPDF_VariableText& text, const TurnedBox& box, const CJXQPDF_PageObjects& page,
            std::span<CJXQPDF_PageObject* const> own, WordMarks& marks);
  bool Has(const void* object) const;

  // Brings them to where their lines stand now. Returns whether any has moved.
  bool Follow(CJXQPDF_VariableText& text, const TurnedBox& box, const CJXQPDF_PageObjects& page,
              WordMarks& marks);
  // Somebody has moved the text, and its bullets, by a way on the page.
  void OnMoved(CJXQ_PointF by);

 private:
  struct Bullet {
    CJXQPDF_PageObject* object;          // gone where the page no longer has it
    std::unordered_set<uint32_t> words;  // the marks of those on its line
    bool begins_paragraph;
    CJXQ_PointF line;   // where that began on the page at first
    CJXQ_PointF way{};  // on the page, by which the bullet was moved since
    CJXQ_FloatRect last_box;
  };

  std::vector<Bullet> bullets_;
};

}  // namespace editors
