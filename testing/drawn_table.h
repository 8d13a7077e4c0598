#pragma once

// A page as one table region, for rules that ask how exactly its lines are drawn:
//
//   TestPage page;
//   page.Line({20, 100}, {180, 100});
//   DrawnTable table(page);
//   table.region.rulings

#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/tables/table_region.h"
#include "testing/test_page.h"

namespace test {

class DrawnTable {
 public:
  explicit DrawnTable(TestPage& page, layout::TableKind kind = layout::TableKind::kRuled)
      : section_(layout::NewLeaf(page.context(), layout::StructureType::kGroup, page.Elements())),
        recipe_(layout::MakeSectionRecipe(section_)),
        attempt_(section_, *recipe_, candidates_),
        region(attempt_, kind) {
    region.EnsurePrepared();
  }

 private:
  layout::CJXQDFLR_StructureElement& section_;
  layout::RecipeRef recipe_;
  layout::LayerList candidates_;
  layout::Attempt attempt_;

 public:
  layout::TableRegion region;
};

}  // namespace test
