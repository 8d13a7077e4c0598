#pragma once

// A table region to try stages on, from a drawing (see test_region.h) or from a picture (see test_picture.h):
//
//   TestTable table({"+----+----+", "| a  | b  |", "+----+----+"});
//   TestMarks marks({"#####", "#.T.#", "#####"});   // it has no elements but a word
//   table.region.rulings
//   RowsOf(table.region.picture())
//   PageTable drawn(page);                           // all that a TestPage shows

#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/tables/table_region.h"
#include "testing/test_picture.h"
#include "testing/test_region.h"

namespace test {

class TestTable {
 public:
  explicit TestTable(const std::vector<std::string_view>& drawing, const RegionOptions& options = {},
                     layout::TableKind kind = layout::TableKind::kRuled)
      : drawing_(drawing, options),
        recipe_(layout::MakeSectionRecipe(drawing_.section())),
        attempt_(drawing_.section(), *recipe_, candidates_),
        region(attempt_, kind) {
    region.EnsurePrepared();
  }
  layout::CJXQDFLR_TextElement& Text(std::string_view text) { return drawing_.Text(text); }

 private:
  TestRegion drawing_;
  layout::RecipeRef recipe_;
  layout::LayerList candidates_;
  layout::Attempt attempt_;

 public:
  layout::TableRegion region;
};

// A pixel is one unit wide.
class TestMarks : public TestTable {
 public:
  explicit TestMarks(const PictureRows& rows, const RegionOptions& options = {},
                     layout::TableKind kind = layout::TableKind::kRuled)
      : TestTable({"word"}, options, kind) {
    layout::LayerBitmap picture = KeyPicture(rows);
    const auto width = static_cast<float>(picture->width()), height = static_cast<float>(picture->height());
    region.SetPicture(std::move(picture), {{0, width, 0, height}, 1}, {});
  }
};

// The section is the only one of its page.
class PageTable {
 public:
  explicit PageTable(TestPage& page, layout::TableKind kind = layout::TableKind::kRuled)
      : section(layout::NewLeaf(page.context(), layout::StructureType::kGroup, page.Elements())),
        recipe(layout::MakeSectionRecipe(section)),
        attempt(section, *recipe, candidates_),
        region(attempt, kind) {
    page.context().result_root = &layout::NewGroup(page.context(), layout::StructureType::kRoot, {&section});
    region.EnsurePrepared();
  }

 private:
  layout::LayerList candidates_;

 public:
  layout::CJXQDFLR_StructureElement& section;
  layout::RecipeRef recipe;
  layout::Attempt attempt;
  layout::TableRegion region;
};

}  // namespace test
