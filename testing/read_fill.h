#pragma once

#include <stdexcept>

#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/grid/ruling_positions.h"

namespace test {

// A table's lines and texts, as the rules find them that add what nobody drew.
struct ReadFill : layout::CJXQDFLR_BorderFillGenerator {
  explicit ReadFill(layout::TableRegion& region) : CJXQDFLR_BorderFillGenerator(WithLines(region)) {
    if (!BuildElementRowMap(*this)) throw std::runtime_error("no content");
  }
  layout::Area All() { return At(lines.TableBox()); }

 private:
  static layout::TableRegion& WithLines(layout::TableRegion& region) {
    if (!ExtractRulingLines(region)) throw std::runtime_error("no lines");
    return region;
  }
};

}  // namespace test
