#pragma once

// A region of a page, drawn as it would be typed, for the rules that cut sections:
//
//   TestRegion form({"+-------+------+",
//                    "| Name  | 2021 |",
//                    "+-------+------+",
//                    "  ####   caption"}, {.edition = Edition::Lite});
//   form.section()        // a leaf with all that was drawn; the only section of its page
//   form.Text("caption")  // its element
//
// Two or more spaces part texts. Rules are rows of '-' and columns of '|', each at least two long or ending
// at a '+'; rows of
// '_' are rules under the line that they stand in. Areas of '#' are pictures. A sign takes 6 by 12 units.

#include "testing/test_page.h"

namespace test {

// In which order the texts are painted.
enum class PaintingOrder : uint8_t { kLineByLine, kColumnByColumn };

struct RegionOptions {
  layout::Edition edition = layout::Edition::Full;
  PaintingOrder order = PaintingOrder::kLineByLine;
};

class TestRegion {
 public:
  explicit TestRegion(const std::vector<std::string_view>& drawing, const RegionOptions& options = {});

  layout::CJXQDFLR_RecognizeContext& context() { return page_.context(); }
  layout::CJXQDFLR_StructureElement& section() { return *section_; }
  layout::ElementSpan elements() { return layout::Content(*section_); }

  // The first element with that text. Throws if there is none.
  layout::CJXQDFLR_TextElement& Text(std::string_view text);

 private:
  TestPage page_;
  layout::CJXQDFLR_StructureElement* section_ = nullptr;
};

}  // namespace test
