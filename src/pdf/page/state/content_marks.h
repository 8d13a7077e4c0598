#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/shared_record.h"
#include "pdf/core/objects/fwd.h"

// One open marked-content sequence: its tag and its properties, if any.
struct CJXQPDF_MarkedContentItem {
  const CJXQPDF_Dictionary* GetProperties() const { return direct ? direct.get() : resource; }

  std::string name;
  CJXQPDF_Dictionary* resource = nullptr;              // named in the "Properties" resources; borrowed
  std::shared_ptr<const CJXQPDF_Dictionary> direct{};  // written in the content itself
};

struct CJXQPDF_ContentMarksData {
  std::vector<CJXQPDF_MarkedContentItem> items;  // the innermost last
};

// The marked-content sequences around a page object; null outside all of them.
class CJXQPDF_ContentMarks : public base::SharedRecord<CJXQPDF_ContentMarksData> {
 public:
  void AddMark(CJXQPDF_MarkedContentItem item);
  // Becomes null with its last mark.
  void DeleteLastMark();

  // The outermost mark with this tag, or null.
  const CJXQPDF_MarkedContentItem* LookupMark(std::string_view name) const;
  bool HasMark(std::string_view name) const { return LookupMark(name) != nullptr; }
  std::span<const CJXQPDF_MarkedContentItem> GetItems() const;
};
