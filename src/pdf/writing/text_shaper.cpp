/*
 * Turns UTF-16 text into positioned glyphs with HarfBuzz. The constructor opens the face once and
 * keeps it; each shaping call then cuts its text into pieces, shapes every piece in a buffer of
 * its own and joins the results. Cluster numbers therefore count from 0 within a piece, not within
 * the whole text. Pieces with Arabic characters are turned from visual into reading order, and the
 * Thai letter variant puts swapped marks back in the order of the text.
 */
#include "pdf/writing/text_shaper.h"

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/writing/harfbuzz_face.h"

namespace {

// The pieces are views into `text`, without gaps or overlaps, so the caller's string must outlive
// them. Empty text gives no piece at all.
std::vector<std::u16string_view> Pieces(std::u16string_view text) {
  const auto is_cut = [](char16_t first, char16_t second) {
    return (first == u'ฤ' || first == u'ฦ') && (second == u'า' || second == u'ๅ');
  };
  std::vector<std::u16string_view> pieces;
  while (!text.empty()) {
    // The search stops at the first letter of a pair, and the 1 keeps that letter in this piece:
    // of กฤา it finds index 1, giving กฤ and then า. Without a pair the length is one too many,
    // which `substr` cuts down; hence the prefix is removed by the size of the piece.
    pieces.push_back(text.substr(0, std::ranges::adjacent_find(text, is_cut) - text.begin() + 1));
    text.remove_prefix(pieces.back().size());
  }
  return pieces;
}

// `glyphs` stand from left to right, so their clusters run backwards through the piece. Where there are
// as many glyphs as units, each gets one of them; a ligature gets all that it stands for.
std::vector<CJXQ_ShapedCluster> InReadingOrder(const std::vector<CJXQ_ShapedGlyph>& glyphs,
                                               std::u16string_view piece) {
  std::vector<CJXQ_ShapedCluster> clusters;
  // The last unit that no glyph has taken yet. It moves towards the start of the piece as the
  // glyphs go from left to right.
  int last_unit = static_cast<int>(piece.size()) - 1;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    const int cluster = glyphs[i].cluster;
    const bool is_last = i + 1 == glyphs.size();
    const int step = i == 0 ? 0 : glyphs[i - 1].cluster - cluster;
    // After the reversal below, the next glyph stands before this one, so this one continues the
    // cluster.
    const bool shares_cluster = !is_last && glyphs[i + 1].cluster == cluster;
    const bool takes_one =
        glyphs.size() >= piece.size() || (!is_last && (i == 0 ? shares_cluster : step == 0 || step == 1));
    // A glyph that doesn't take one unit takes all from its cluster up to `last_unit`. With three
    // units and two glyphs of clusters 2 and 0, the first gets unit 2 and the second, a ligature,
    // units 0 and 1.
    const int first_unit = takes_one ? last_unit : cluster;

    // Stays empty once the units are used up, as happens to the last of three glyphs for two
    // units.
    std::u16string characters;
    if (first_unit >= 0 && first_unit <= last_unit)
      characters = piece.substr(first_unit, last_unit - first_unit + 1);
    clusters.push_back({glyphs[i], glyphs[i].glyph, shares_cluster, std::move(characters)});
    last_unit = first_unit - 1;
  }
  std::ranges::reverse(clusters);
  return clusters;
}

}  // namespace

CJXQ_FontShaper::CJXQ_FontShaper(const CJXQ_Font& face) : typeface_(face.ShareTypeface()) {
  const pdf::HarfBuzzFace opened =
      typeface_ ? pdf::OpenInHarfBuzz(*typeface_) : pdf::HarfBuzzFace(hb_face_create(hb_blob_get_empty(), 0));
  // The font holds its own reference to the HarfBuzz face, so `opened` may go at the end of the
  // constructor.
  font_.reset(hb_font_create(opened.get()), hb_font_destroy);
}

std::vector<CJXQ_ShapedGlyph> CJXQ_FontShaper::ShapePiece(std::u16string_view piece, Mode mode) const {
  const std::unique_ptr<hb_buffer_t, base::FreeWith<hb_buffer_destroy>> buffer(hb_buffer_create());
  const int length = static_cast<int>(piece.size());
  // HarfBuzz numbers the clusters by the index of the UTF-16 unit, which is why they can be used
  // as positions in the piece.
  hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(piece.data()), length, 0, length);
  if (mode != Mode::AnyScript) hb_buffer_set_script(buffer.get(), HB_SCRIPT_THAI);
  // At this level marks aren't merged into the cluster of their letter, as they are by default.
  if (mode == Mode::ThaiCharacters)
    hb_buffer_set_cluster_level(buffer.get(), HB_BUFFER_CLUSTER_LEVEL_CHARACTERS);
  // Only fills in what is still unset, so the Thai script has to be set before. The direction
  // follows from the script.
  hb_buffer_guess_segment_properties(buffer.get());
  hb_shape(font_.get(), buffer.get(), nullptr, 0);

  // The font was left at its own units, which are cut down like those of a font's widths.
  const auto scaled = [units = int64_t{hb_face_get_upem(hb_font_get_face(font_.get()))}](int64_t value) {
    // An advance of 1024 in a font of 2048 units per em becomes 1024 * 1000 / 2048 = 500. The
    // product is taken in 64 bits so that it can't overflow.
    return pdf::ClampMetric(value * pdf::kGlyphUnitsPerEm / units);
  };
  unsigned count = 0;
  const hb_glyph_info_t* const infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
  const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(buffer.get(), &count);
  std::vector<CJXQ_ShapedGlyph> glyphs;
  for (unsigned i = 0; places && i < count; ++i) {
    const hb_glyph_position_t& place = places[i];
    // After shaping, `codepoint` holds the glyph's index and no longer a character.
    glyphs.push_back(
        {{scaled(place.x_advance), scaled(place.y_advance), scaled(place.x_offset), scaled(place.y_offset)},
         static_cast<int>(infos[i].codepoint),
         static_cast<int>(infos[i].cluster)});
  }
  return glyphs;
}

std::vector<CJXQ_ShapedCluster> CJXQ_FontShaper::ShapeClusters(std::u16string_view text, Mode mode) const {
  std::vector<CJXQ_ShapedCluster> clusters;
  for (const std::u16string_view piece : Pieces(text)) {
    const std::vector<CJXQ_ShapedGlyph> glyphs = ShapePiece(piece, mode);
    if (mode == Mode::AnyScript && std::ranges::any_of(piece, IsArabicBlockChar)) {
      const std::vector<CJXQ_ShapedCluster> read = InReadingOrder(glyphs, piece);
      clusters.insert(clusters.begin(), read.begin(), read.end());
      continue;
    }
    // Both numbers start again at 0 with each piece. With one glyph for each unit, clusters 0, 0,
    // 2 give false, true, false.
    for (int i = 0; i < std::ssize(glyphs); ++i)
      clusters.push_back({glyphs[i], glyphs[i].glyph, glyphs[i].cluster != i, {}});
  }
  return clusters;
}

std::vector<CJXQ_ShapedCluster> CJXQ_FontShaper::ShapeText(std::u16string_view text) const {
  return ShapeClusters(text, Mode::AnyScript);
}

std::vector<CJXQ_ShapedCluster> CJXQ_FontShaper::ShapeThaiClusters(std::u16string_view text) const {
  return ShapeClusters(text, Mode::ThaiClusters);
}

std::vector<CJXQ_ShapedCluster> CJXQ_FontShaper::ShapeThaiLetters(std::u16string_view text) const {
  std::vector<CJXQ_ShapedCluster> clusters = ShapeThaiClusters(text);
  // The loop below uses one index for both text and clusters, so it needs them to be equally long.
  if (clusters.size() != text.size()) return {};
  // Many fonts draw a tone mark before the vowel below the letter, though it is written behind that.
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    // The swap only happens if the next cluster has the plain glyph of this mark; a mark drawn
    // with a substituted glyph stays where the font put it.
    if (IsThaiCombiningChar(text[i]) && clusters[i + 1].glyph == GlyphForChar(text[i]))
      std::swap(clusters[i], clusters[i + 1]);
  }
  return clusters;
}

std::vector<CJXQ_ShapedGlyph> CJXQ_FontShaper::ShapeThaiText(std::u16string_view text) const {
  std::vector<CJXQ_ShapedGlyph> glyphs;
  for (const std::u16string_view piece : Pieces(text)) {
    const std::vector<CJXQ_ShapedGlyph> shaped = ShapePiece(piece, Mode::ThaiCharacters);
    glyphs.insert(glyphs.end(), shaped.begin(), shaped.end());
  }
  return glyphs;
}

// Looks the character up in the font's character map only, without the substitutions that shaping
// makes.
int CJXQ_FontShaper::GlyphForChar(char32_t character) const {
  hb_codepoint_t glyph = 0;
  return hb_font_get_nominal_glyph(font_.get(), character, &glyph) ? static_cast<int>(glyph) : 0;
}
