#pragma once

#include <array>
#include <string_view>

#include "pdf/core/objects/fwd.h"

namespace editors {

// How the elements of one kind are known again: by the "Subtype" of the artifact that they are marked as,
// else by the note that their form carries in "PieceInfo".
struct ElementKind {
  std::array<std::string_view, 2> subtypes;
  std::string_view owner;    // "Private" in the note
  bool lies_behind = false;  // the content of the page
  bool needs_note = false;   // artifacts, too: office programs mark the logo of a letterhead as a header

  bool IsSubtype(std::string_view subtype) const { return subtype == subtypes[0] || subtype == subtypes[1]; }
  bool IsOwnerOf(const CJXQPDF_Dictionary* form) const;
  bool IsArtifact(std::string_view subtype, const CJXQPDF_Dictionary* form) const;
};

inline constexpr ElementKind kHeadersAndFooters{
    .subtypes = {"Header", "Footer"}, .owner = "Header", .needs_note = true};
inline constexpr ElementKind kWatermarks{.subtypes = {"Watermark", "Watermark"}, .owner = "Watermark"};
inline constexpr ElementKind kBackgrounds{
    .subtypes = {"Background", "Background"}, .owner = "Background", .lies_behind = true};

}  // namespace editors
