#pragma once

// A section's content, sorted by what it means to running text.

#include <map>

#include "layout/elements/tree/structure_element.h"
#include "layout/generators/text/marks/mark.h"

class CJXQPDF_Annot;

namespace layout {

// What one annotation shows as text: a typed comment, or the value of a field.
struct AnnotationText {
  const CJXQPDF_Annot* annotation;
  ElementList elements;
};

enum class TextSize : uint8_t { kOversized, kUndersized };  // beside what is usual in the section

struct SectionContent {
  // Upright text, and all text that is to be read with it.
  ElementList text;
  ElementList others;                            // graphics without text; stamps, fields and the like
  ElementList links_and_markup;                  // such as a highlight; also notes with a pop-up
  std::map<int, ElementList> by_angle;           // turned text; in degrees
  std::vector<AnnotationText> annotation_texts;  // in painting order
  std::map<TextSize, ElementList> by_size;
  std::map<MarkKind, ElementList> signs;  // lone characters that belong to the text beside them

  bool HasUprightText() const { return !text.empty() || !annotation_texts.empty(); }
  size_t CountTurnedAndOutsized() const { return by_angle.size() + by_size.size(); }
  // Returns what stands in no line.
  ElementList CollectPendingElements() const;
};

// `usual_size` is the font size of the section.
SectionContent SortSectionElements(const CJXQDFLR_StructureElement& section, ElementSpan elements,
                                   float usual_size);

// Moves lone dots, tildes, ellipses and a few marks from the text to the signs, unless they are too many.
void SiftLeaderCharacters(SectionContent& content, Edition edition);

}  // namespace layout
