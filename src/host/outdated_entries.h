#pragma once

// A file says more about a page than its content does: there is a thumbnail, and the structure tree has words
// for readers who can't see the page. Once the content has been edited, these would still tell what was
// deleted. And a form that asks its readers to draw all fields anew has no need of that once they are drawn.

#include <map>
#include <set>
#include <string_view>

#include "pdf/core/objects/object.h"

namespace host {

class OutdatedEntries {
 public:
  using Keys = std::map<const CJXQPDF_Dictionary*, std::set<std::string_view>>;

  explicit OutdatedEntries(CJXQPDF_Document& document);

  // Returns whether the entry must not be saved.
  bool Contains(const CJXQPDF_Dictionary& dictionary, std::string_view key) const;
  // Returns what is to be saved in place of the object, or null for the object itself.
  pdf::ObjectPtr CopyWithout(const CJXQPDF_Object& object) const;

 private:
  Keys keys_;
};

}  // namespace host
