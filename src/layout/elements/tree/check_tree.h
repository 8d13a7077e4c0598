#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "layout/elements/fwd.h"

namespace layout {

// The first thing that is wrong with a tree, with the path to it: an element that is listed twice, is retired
// or names another owner, or items of the wrong sort for their kind.
std::optional<std::string> CheckTree(const CJXQDFLR_StructureElement& root);

// Ends the program, in builds with assertions, when the tree is broken, and names the step that has just run.
void AssertSoundTree(const CJXQDFLR_StructureElement* root, std::string_view step);

}  // namespace layout
