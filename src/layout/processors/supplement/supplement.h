#pragma once

// What a pass over the lines of a section is to the supplement: a row of its list.
//
// The supplement finishes the small things that hang on lines, once paragraphs and lists stand.

#include <optional>

#include "layout/basics/edition.h"
#include "layout/elements/element_access.h"

namespace layout {

// The section whose lines are visited.
struct Supplement {
  CJXQDFLR_StructureElement& section;
  std::optional<ElementRectRotation> rotation{};  // levels slanted text
  ElementList white_paths{};                      // see FindWhitePaths

  CJXQDFLR_RecognizeContext& context() const { return section.GetRecognizeContext(); }
};

struct SupplementPass {
  // Selects those of the section's children below which lines are visited. Lines directly in the section are
  // not.
  bool (*looks_below)(const CJXQDFLR_StructureElement& child);
  bool (*prepare)(Supplement& supplement);  // false when there is nothing to do in this section
  void (*visit)(Supplement& supplement, CJXQDFLR_StructureElement& line);
  Editions editions = kBothEditions;
};

// ---- The passes. Each is given a line that holds structure elements.

// Rows of dots, dashes or tildes typed below words become underlines, and underlines that belong together
// one. Short ones are text.
void ReorganizeLineDecorations(Supplement& supplement, CJXQDFLR_StructureElement& line);

// Tells leader dots in printed contents apart that stand where a line would be underlined or struck through.
void MarkContentsLeaderDots(Supplement& supplement, CJXQDFLR_StructureElement& line);

// Finds white paths that were painted over the section. False without any, and when so much has been set
// aside on the page that looking would take long.
bool FindWhitePaths(Supplement& supplement);
// Rules that such paths cover decorate no text.
void MarkCoveredDecorations(Supplement& supplement, CJXQDFLR_StructureElement& line);

// Returns whether the caller keeps legends.
bool HasLegends(const Supplement& supplement);
// A line that begins with a symbol gets its place in the legends, on a span of its own.
void ApplyAltTextIndex(Supplement& supplement, CJXQDFLR_StructureElement& line);

// Finds out which spans are raised or lowered, as note marks and indices are.
void ClassifyLineScripts(Supplement& supplement, CJXQDFLR_StructureElement& line);

}  // namespace layout
