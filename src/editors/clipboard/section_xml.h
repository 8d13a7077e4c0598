#pragma once

// Notes on the host's clipboard: an XML document of lines, runs of equal words, and the look of each note.

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "editors/clipboard/section_clipboard.h"

// Writes only notes. Returns an empty text if there is nothing to write.
std::string WriteSectionClipXml(std::span<const SectionClipRecord> records, CPWL_FontMap& fonts);

// All notes of the document as one. Its rectangle hangs from the origin, and its words stand upright. Nothing
// for a document that is damaged, or says things that no note can have.
std::optional<SectionClipRecord> ReadSectionClipXml(std::string_view xml, CPWL_FontMap& fonts);
