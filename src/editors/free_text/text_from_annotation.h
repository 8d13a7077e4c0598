#pragma once

// The text of a note as its appearance shows it, for an editor to take over.

#include <memory>
#include <optional>
#include <vector>

#include "editors/free_text/free_text_edit.h"
#include "editors/section/text_converter.h"
#include "pdf/annot/free_text/free_text_appearance.h"
#include "pdf/page/page_objects.h"

// Returns whether the objects, or those of forms among them, show any text. `has_image` tells of a picture
// that was met on the way.
bool ContainsTextObject(const CJXQPDF_PageObjects& objects, bool* has_image = nullptr);

// The text that the annotation's entries describe, as page objects. For one that shows a picture of its text,
// or nothing.
std::vector<std::unique_ptr<CJXQPDF_PageObject>> ConvertToTextObjects(CJXQPDF_Document& document,
                                                                      const CJXQPDF_Annot& annot);

namespace editors {

// What this appearance of the annotation draws around the text.
pdf::FreeTextColors ShownColors(const CJXQPDF_Annot& annot, const CJXQPDF_Form& appearance);

// Its text is what one sees, or what the annotation says: some programs leave out the lines for which the box
// has no room.
enum class NoteText : uint8_t { Shown, Entries };

// Sets the note's angle, box and text. False if the text cannot be edited: it runs in several directions.
bool FillNote(CJXQPDF_FreetextEdit& note, CJXQPDF_SectionTextConverter& converter,
              NoteText from = NoteText::Shown);

}  // namespace editors
