// Loading a face, and its names and style.

#include "pdf/font/fonts/font_face.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_IDS_H
#include FT_TRUETYPE_TABLES_H
#include FT_SFNT_NAMES_H

#include "base/ascii.h"
#include "pdf/font/faces/face_manager.h"
#include "pdf/font/faces/font_mapper.h"
#include "pdf/font/fonts/typeface.h"

namespace {

// FreeType leaves the family or style name null when a face has none, and a string_view must not
// be built from null.
std::string_view OrEmpty(const char* text) { return text ? text : ""; }

// Only the name is lowered, so the word must be given in lower case.
bool Mentions(const char* name, std::string_view word) {
  CJXQ_ByteString lower(OrEmpty(name));
  lower.MakeLower();
  return base::Contains(lower, word);
}

// English names come in one byte or two per character.
CJXQ_WideString ReadEnglishName(base::ByteSpan bytes) {
  CJXQ_WideString name;
  for (size_t i = 0; i < bytes.size(); ++i) {
    // Skips the zero high byte of a two-byte character: 00 41 00 42 reads as "AB", and so does 41
    // 42.
    if (bytes[i] == 0 && i + 1 < bytes.size() && bytes[i + 1] >= ' ') ++i;
    name += bytes[i];
  }
  return name;
}

}  // namespace

FT_FaceRec_* CJXQ_Font::handle() const { return typeface_ ? typeface_->handle() : nullptr; }

// The old index means nothing in another face, so it is reset before Unicode is tried. If the face
// has no Unicode map, the font is left with none selected. A null typeface is stored too and gives
// false.
bool CJXQ_Font::Adopt(std::shared_ptr<pdf::Typeface> typeface) {
  typeface_ = std::move(typeface);
  charmap_ = kNoCharmap;
  SelectCharmap(pdf::CharmapEncoding::kUnicode);
  return HasFace();
}

bool CJXQ_Font::LoadFromMemory(base::ByteSpan data) {
  // A font that already has a face keeps it and reports success; the new data is ignored.
  return HasFace() || LoadFromMemory(pdf::FontData::Holding(base::ToBytes(data)));
}

bool CJXQ_Font::LoadFromMemory(pdf::FontData data) {
  return HasFace() || Adopt(pdf::FaceManager().OpenMemoryFace(std::move(data)));
}

// Unlike LoadFromMemory, this replaces a face that is already there. The vertical flag and the
// substitute record are set even if no face is found, and GetFamilyName can then still answer from
// the record.
bool CJXQ_Font::LoadSubstitute(const pdf::SubstituteRequest& request) {
  pdf::Substitute found = pdf::FaceManager().FindSubstitute(request).value_or(pdf::Substitute{});
  vertical_ = request.vertical;
  substitute_ = std::move(found.record);
  return Adopt(std::move(found.typeface));
}

bool CJXQ_Font::LoadFromSystemFace(const pdf::FaceLocation& location, bool vertical) {
  // On failure the previous face is gone already, while the vertical flag and the substitute
  // record stay as they were.
  if (!Adopt(pdf::FaceManager().FindFace(location))) return false;
  vertical_ = vertical;
  substitute_.emplace();
  // Reads the name from the new face, so it has to come after Adopt.
  substitute_->family = GetFamilyName();
  substitute_->is_exact = true;
  return true;
}

base::ByteSpan CJXQ_Font::GetFontData() const { return HasFace() ? typeface_->bytes() : base::ByteSpan(); }

base::Bytes CJXQ_Font::LoadTable(std::string_view tag) const {
  if (!IsSfnt()) return {};
  // Other fonts may share the face, so FreeType calls that use its state are made under its lock.
  const auto lock = typeface_->Lock();
  FT_ULong size = 0;
  // The tag is packed with its first letter highest: "GSUB" becomes 0x47535542.
  const FT_ULong number = ReadBigEndianU32(tag);
  // The first call, with no buffer, only asks for the length. No table can be longer than the font
  // data, so a false length is refused before memory is allocated for it.
  if (FT_Load_Sfnt_Table(handle(), number, 0, nullptr, &size) != 0 || size > GetFontData().size()) return {};
  base::Bytes table(size);
  if (FT_Load_Sfnt_Table(handle(), number, 0, table.data(), &size) != 0) return {};
  return table;
}

CJXQ_WideString CJXQ_Font::GetFamilyName() const {
  if (HasFace()) return CJXQ_WideString::FromLocal(OrEmpty(handle()->family_name));
  return substitute_ ? substitute_->family : CJXQ_WideString();
}

CJXQ_WideString CJXQ_Font::GetDisplayName() const {
  CJXQ_WideString name = GetFamilyName();
  if (!HasFace()) return name;
  // The placeholder is for a face without a family name; without a face, the name is returned as
  // it is, perhaps empty.
  if (name.empty()) name = u"Untitled";
  const std::string_view style = OrEmpty(handle()->style_name);
  if (!style.empty() && style != "Regular") name += u' ' + CJXQ_WideString::FromLocal(style);
  return name;
}

CJXQ_ByteString CJXQ_Font::GetPsName() const {
  if (!HasFace()) return {};
  const auto lock = typeface_->Lock();
  // The text belongs to the face, so it is copied into the result while the lock is held.
  return OrEmpty(FT_Get_Postscript_Name(handle()));
}

CJXQ_WideString CJXQ_Font::GetNameTableString(int name_id, int language_id) const {
  if (!HasFace() || !FT_Get_Sfnt_Table(handle(), FT_SFNT_OS2)) return {};
  const auto lock = typeface_->Lock();
  FT_SfntName name;
  // FreeType reports an error for the index after the last name, which ends the loop.
  for (FT_UInt i = 0; FT_Get_Sfnt_Name(handle(), i, &name) == 0; ++i) {
    if (name.name_id != name_id || name.language_id != language_id) continue;
    const base::ByteSpan bytes(name.string, name.string_len);
    // The language alone decides how the bytes are read. For languages other than these two,
    // matching entries are passed over and the result is empty.
    if (language_id == TT_MS_LANGID_CHINESE_PRC) return CJXQ_WideString::FromUTF16BE(base::AsText(bytes));
    if (language_id == TT_MS_LANGID_ENGLISH_UNITED_STATES) return ReadEnglishName(bytes);
  }
  return {};
}

bool CJXQ_Font::IsBold(bool style_flag_only) const {
  if (!HasFace()) return false;
  if (handle()->style_flags & FT_STYLE_FLAG_BOLD) return true;
  // Fonts often state their weight only in a name, so "black" counts as bold too, in the style or
  // in the family.
  const auto says_bold = [](const char* name) { return Mentions(name, "bold") || Mentions(name, "black"); };
  return !style_flag_only && (says_bold(handle()->style_name) || says_bold(handle()->family_name));
}

bool CJXQ_Font::IsItalic(bool style_flag_only) const {
  if (!HasFace()) return false;
  if (handle()->style_flags & FT_STYLE_FLAG_ITALIC) return true;
  // Only the style name is searched here, not the family name as in IsBold.
  return !style_flag_only && Mentions(handle()->style_name, "italic");
}

bool CJXQ_Font::IsFixedWidth() const { return HasFace() && FT_IS_FIXED_WIDTH(handle()); }
bool CJXQ_Font::IsSfnt() const { return HasFace() && FT_IS_SFNT(handle()); }
bool CJXQ_Font::HasGlyphNames() const { return HasFace() && FT_HAS_GLYPH_NAMES(handle()); }

bool CJXQ_Font::IsEmbeddingAllowed() const {
  if (!HasFace()) return false;
  const auto lock = typeface_->Lock();
  const FT_UShort rights = FT_Get_FSType_Flags(handle());
  // Bitmap-only rules out embedding whatever else is set. Otherwise 0 allows it, and so does
  // either the preview or the editable bit, even beside the restricted bit: 0x0002 is refused,
  // 0x0006 is allowed and 0x0204 is refused.
  if (rights & FT_FSTYPE_BITMAP_EMBEDDING_ONLY) return false;
  return rights == 0 || (rights & (FT_FSTYPE_PREVIEW_AND_PRINT_EMBEDDING | FT_FSTYPE_EDITABLE_EMBEDDING));
}
