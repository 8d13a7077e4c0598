#pragma once

// Bullets that a page draws as shapes or pictures go with the lines that they stand before. New items get one
// like the others.

#include <cstdint>
#include <span>
#include <unordered_set>
#include <vector>

#include "base/geometry.h"
#include "editors/section/object_loan.h"
#include "editors/section/page_content.h"
#include "editors/section/turned_box.h"
#include "editors/section/word_marks.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/page/page_objects.h"

namespace editors {

class DrawnBullets {
 public:
  // Remembers before which lines of the text they stand. One that others have moved since is looked at anew.
  // `own` are the text's objects; `box` is that of the text at present, here and below.
  void Find(CJXQPDF_VariableText& text, const TurnedBox& box, CJXQPDF_PageObjects& page,
            std::span<CJXQPDF_PageObject* const> own, WordMarks& marks);
  bool Has(const void* object) const;

  // Brings them to where their lines stand now, copies them for new items, and takes those of deleted ones
  // off the page. Returns whether it shows anything else.
  bool Follow(CJXQPDF_VariableText& text, const TurnedBox& box, CJXQPDF_Page& page, WordMarks& marks);
  // Somebody has moved the text, and its bullets, by a way on the page.
  void OnMoved(CJXQ_PointF by);

 private:
  struct Copy {
    CJXQPDF_PageObject* object;
    CJXQ_PointF way;  // as below
  };
  struct Bullet {
    CJXQPDF_PageObject* object;          // gone where the page no longer has it
    FormsAround forms;                   // its copies are in there, too
    std::unordered_set<uint32_t> words;  // the marks of those on its line
    bool begins_paragraph;
    CJXQ_PointF line;   // where that began on the page at first
    CJXQ_PointF way{};  // on the page, by which the bullet was moved since
    CJXQ_FloatRect last_box;
    const void* item = nullptr;  // by which the text knows it: the first of its shapes
    bool bears_number = false;   // that of its item
    bool is_repeated = false;    // stands before, or beneath the number of, other paragraphs, too
    std::vector<Copy> copies{};
    std::unique_ptr<CJXQPDF_PageObject> hidden{};  // while its paragraph is deleted
    ObjectLoan::KeptPlace place{};
  };

  static bool Show(Bullet& bullet, bool on, CJXQPDF_Page& page);
  static bool CopyForItems(Bullet& bullet, const std::vector<CJXQ_PointF>& ways, CJXQPDF_Page& page);

  std::vector<Bullet> bullets_;
};

}  // namespace editors
