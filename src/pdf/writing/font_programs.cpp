/*
 * Builds the streams that embed a font program in a PDF. `FormatOf` sorts faces by the kind of
 * their outlines. `BuildType1Program` unwraps a Type 1 file by itself, while `EmbedFontSubset`
 * sends other faces through HarfBuzz: it opens the face, cuts it down if asked to, and takes out
 * the bare CFF table where there is one. When HarfBuzz yields no bytes, the face's own data is
 * embedded instead.
 */
#include "pdf/writing/font_programs.h"

#include <freetype/freetype.h>
#include <freetype/ftfntfmt.h>
#include <hb-subset.h>

#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/typeface.h"
#include "pdf/writing/harfbuzz_face.h"

namespace {

// Null when HarfBuzz gives up. Without `glyphs` all are kept, which takes one face out of a collection.
pdf::HarfBuzzFace Subset(hb_face_t& face, const pdf::GlyphSet* glyphs) {
  const std::unique_ptr<hb_subset_input_t, base::FreeWith<hb_subset_input_destroy>> input(
      hb_subset_input_create_or_fail());
  // A face that HarfBuzz could not read has no glyphs; null makes the caller go on with the whole
  // face.
  if (!input || hb_face_get_glyph_count(&face) == 0) return nullptr;

  hb_set_t* const kept = hb_subset_input_glyph_set(input.get());
  if (glyphs) {
    for (const int glyph : *glyphs) hb_set_add(kept, glyph);
  } else {
    // The set starts out empty, so its inverse holds every glyph number.
    hb_set_invert(kept);
  }
  // Character codes are glyph numbers, so the glyphs that stay must not be renumbered when others
  // go.
  hb_subset_input_set_flags(input.get(), HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);

  // Text in a PDF is shaped already, and these tables would draw further glyphs in.
  hb_set_t* const dropped = hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG);
  for (const char* table : {"GSUB", "GPOS", "GDEF"}) hb_set_add(dropped, hb_tag_from_string(table, 4));
  return pdf::HarfBuzzFace(hb_subset_or_fail(&face, input.get()));
}

// The result points into `blob` and ends with it.
base::ByteSpan BytesOf(const pdf::HarfBuzzBlob& blob) {
  unsigned size = 0;
  const char* const data = hb_blob_get_data(blob.get(), &size);
  return base::AsBytes({data, size});
}

}  // namespace

pdf::FaceFormat pdf::FormatOf(const CJXQ_Font& face) {
  // A null name must not reach the string view. "CFF" is tested before `IsSfnt`, because an
  // OpenType file may hold CFF outlines as well.
  const char* const name = face.HasFace() ? FT_Get_Font_Format(face.GetTypeface()->handle()) : nullptr;
  const std::string_view format = name ? name : "";
  if (format == "CFF") return FaceFormat::Cff;
  if (format == "Type 1" || format == "CID Type 1") return FaceFormat::Type1;
  return face.IsSfnt() ? FaceFormat::TrueType : FaceFormat::Other;
}

std::unique_ptr<CJXQPDF_Stream> pdf::BuildType1Program(base::ByteSpan file) {
  constexpr uint8_t kSegmentMark = 0x80, kBinary = 2, kEnd = 3;
  constexpr size_t kHeadSize = 6;
  base::Bytes program;
  // Segments of 1000 clear, 3000 binary and 500 clear bytes give the lengths 1000, 3000 and 500:
  // clear text counts as trailer once binary data has been seen.
  size_t clear = 0, binary = 0, trailer = 0;
  if (file.empty() || file[0] != kSegmentMark) {
    program = base::ToBytes(file);
    clear = file.size();
  }
  // A segment head is the mark, a kind and four bytes of size. The end segment has no size, so it
  // must stop the loop before one is read.
  while (file.size() >= kHeadSize && file[0] == kSegmentMark && file[1] != kEnd) {
    const size_t size = base::LittleEndian(file.subspan(2, 4));
    // The subtraction cannot wrap, as the loop has made sure of a full head. A segment that claims
    // more than is left is dropped with all that follows.
    if (size > file.size() - kHeadSize) break;
    (file[1] == kBinary ? binary : binary == 0 ? clear : trailer) += size;
    base::Append(program, file.subspan(kHeadSize, size));
    file = file.subspan(kHeadSize + size);
  }

  auto stream = NewFlateStream(program);
  stream->GetDict()->SetIntegerFor("Length1", static_cast<int>(clear));
  stream->GetDict()->SetIntegerFor("Length2", static_cast<int>(binary));
  stream->GetDict()->SetIntegerFor("Length3", static_cast<int>(trailer));
  return stream;
}

std::unique_ptr<CJXQPDF_Stream> EmbedFontSubset(const CJXQ_Font& face, const pdf::GlyphSet* glyphs) {
  const bool is_cff = pdf::FormatOf(face) == pdf::FaceFormat::Cff;
  const pdf::HarfBuzzFace whole = pdf::OpenInHarfBuzz(*face.GetTypeface());
  const bool is_collection = base::AsText(face.GetFontData()).starts_with("ttcf");
  // A collection is cut to one face even without `glyphs`. CFF needs no such step, since its table
  // is fetched by face index below.
  const pdf::HarfBuzzFace subset = glyphs || (is_collection && !is_cff) ? Subset(*whole, glyphs) : nullptr;

  // A subset is only a list of tables; it is written out, and opened again for the one that CFF wants.
  pdf::HarfBuzzBlob program(hb_face_reference_blob(subset ? subset.get() : whole.get()));
  if (is_cff && face.IsSfnt()) {
    // A subset holds a single face, at index 0; the whole file may be a collection and needs the
    // index it was opened with.
    const pdf::HarfBuzzFace written(
        hb_face_create(program.get(), subset ? 0 : hb_face_get_index(whole.get())));
    program.reset(hb_face_reference_table(written.get(), HB_TAG('C', 'F', 'F', ' ')));
  }

  // `bytes` may point into `program`, which therefore has to stay unchanged until the stream is
  // built.
  const base::ByteSpan bytes = BytesOf(program).empty() ? face.GetFontData() : BytesOf(program);
  auto stream = pdf::NewFlateStream(bytes);
  if (is_cff) {
    stream->GetDict()->SetNameFor("Subtype", "CIDFontType0C");
  } else {
    // This is the length before compression.
    stream->GetDict()->SetIntegerFor("Length1", static_cast<int>(bytes.size()));
  }
  return stream;
}
