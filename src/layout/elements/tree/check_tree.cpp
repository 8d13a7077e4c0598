/*
 * Walks a tree depth first and reports the first fault as text with a path. CheckBelow and
 * CheckItem call each other, sharing one set of elements seen so far, and the path grows from the
 * inside out as they return.
 */
#include "layout/elements/tree/check_tree.h"

#include <cstdio>
#include <cstdlib>
#include <unordered_set>

#include "layout/elements/content_element.h"
#include "layout/elements/tree/structure_element.h"

namespace layout {
namespace {

#ifdef NDEBUG
constexpr bool kChecksTrees = false;
#else
constexpr bool kChecksTrees = true;
#endif

using Seen = std::unordered_set<const IJXQDFLR_Element*>;

std::optional<std::string> CheckBelow(const CJXQDFLR_StructureElement& parent, Seen& seen);

std::optional<std::string> CheckItem(const IJXQDFLR_Element& item, const CJXQDFLR_StructureElement& parent,
                                     Seen& seen) {
  // Inserting before going deeper also stops a cycle, which would otherwise recurse without end.
  if (!seen.insert(&item).second) return " is listed twice";
  if (item.IsRetired()) return " is retired";
  if (item.GetOwner() != &parent) return " names another owner";
  return item.AsStructureElement() ? CheckBelow(*item.AsStructureElement(), seen) : std::nullopt;
}

std::optional<std::string> CheckBelow(const CJXQDFLR_StructureElement& parent, Seen& seen) {
  // A leaf may have no structure children, and any other element no content. This is tested before
  // the items, so a fault of the parent is reported first.
  if (parent.IsLeaf() ? !MainChildren(parent).empty() : !Content(parent).empty()) {
    return " holds the wrong sort of items for its kind";
  }
  for (int index = 0; index < parent.GetContents().Count(); ++index) {
    const IJXQDFLR_Element& item = *parent.GetContents().At(index);
    if (const std::optional<std::string> fault = CheckItem(item, parent, seen)) {
      const std::string tag(item.AsStructureElement() ? TagOf(item.AsStructureElement()->GetType())
                                                      : "content");
      // " is retired" becomes "/P[0] is retired", then "/Sect[2]/P[0] is retired", and CheckTree
      // puts "Page" in front. The index counts all items from 0, not those of one tag.
      return "/" + tag + "[" + std::to_string(index) + "]" + *fault;
    }
  }
  return std::nullopt;
}

}  // namespace

std::optional<std::string> CheckTree(const CJXQDFLR_StructureElement& root) {
  // The root is entered at once, so that it is caught if it is listed below itself.
  Seen seen{&root};
  const std::optional<std::string> fault = CheckBelow(root, seen);
  return fault ? std::optional(std::string(TagOf(root.GetType())) + *fault) : std::nullopt;
}

void AssertSoundTree(const CJXQDFLR_StructureElement* root, std::string_view step) {
  if (!kChecksTrees || !root) return;
  if (const std::optional<std::string> fault = CheckTree(*root)) {
    // A string_view need not end in a null character, so it is copied for "%s".
    std::fprintf(stderr, "%s broke the tree: %s\n", std::string(step).c_str(), fault->c_str());
    std::abort();
  }
}

}  // namespace layout
