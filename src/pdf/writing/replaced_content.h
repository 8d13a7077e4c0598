#pragma once

// What content may have shown before it was written anew. It stays in the document, so that the change can be
// undone; a saved file has what some content still names.
// Reached as `document.GetService<pdf::ReplacedContent>()`.

#include <cstdint>
#include <map>
#include <unordered_set>

#include "pdf/core/objects/object.h"

namespace pdf {

// The keys of "Resources" whose entries show something, or say what something means, and are only used where
// content names them. Default colour spaces are used without their names, and fonts by forms.
inline constexpr const char* kPaintedResources[] = {"XObject", "Shading", "Pattern", "ExtGState",
                                                    "Properties"};

class ReplacedContent {
 public:
  // Entries get numbers of their own, by which they can be left out.
  void AddResources(CJXQPDF_Document& document, const CJXQPDF_Dictionary* resources);
  const std::unordered_set<uint32_t>& GetNumbers() const { return numbers_; }

  // To be called before the page gets other "Contents".
  void AddPage(const CJXQPDF_Dictionary& page);
  // An undo item may bring these "Contents" back, so their streams are not deleted.
  void Keep(const CJXQPDF_Object* contents);
  bool IsKept(uint32_t number) const { return kept_.contains(number); }
  // The "Contents" with which each page came, by the page's number.
  const std::map<uint32_t, ObjectPtr>& GetFirstContents() const { return first_contents_; }

 private:
  std::unordered_set<uint32_t> numbers_, kept_;
  std::map<uint32_t, ObjectPtr> first_contents_;
};

}  // namespace pdf
