/*
 * Picks an installed face to stand in for a font that is asked for by name, flags and charset. A
 * Search turns the request into a key, a design, a style and a character to cover, then tries ever
 * looser matches: standard font, same name, look-alikes, same kind. Standard fonts are opened from
 * their usual paths; otherwise NearestInStyle ranks the installed faces and the font face manager
 * opens the winner. The record beside the typeface says what drawing must still add, such as
 * weight or slant. MatchFontFaceByName is a separate way in that gives a family name and opens no
 * file.
 */
#include "pdf/font/faces/font_mapper.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "base/ascii.h"
#include "pdf/font/faces/face_manager.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/faces/look_alikes.h"
#include "pdf/font/faces/standard_names.h"
#include "pdf/font/faces/system_fonts.h"

namespace {

using pdf::InstalledFace;
using pdf::StandardFont;
using pdf::Substitute;

constexpr int kLeastBoldWeight = 600;
constexpr int kUsualItalicAngle = -12;

bool Lists(const std::vector<std::u16string>& keys, std::u16string_view key) {
  return std::ranges::find(keys, key) != keys.end();
}

// A wrong slant shows most, then a wrong width, then weight. Of two files of one face, the OpenType
// one opens faster.
int StyleDistance(const InstalledFace& face, pdf::FaceStyle style) {
  const int weight = style.bold ? pdf::kBoldWeight : pdf::kNormalWeight;
  // A wrong slant costs 2000, more than a wrong width and a weight gap below 1000 together; the
  // file format adds 1 and so decides between equals.
  return (face.italic != style.italic) * 2000 + !face.normal_width * 1000 + std::abs(face.weight - weight) +
         !face.is_sfnt;
}

// The first of equally near faces wins. The result points into the list of installed faces, which
// must stay in place while it is used; it is null if no face is accepted.
template <class Accept>
const InstalledFace* NearestInStyle(pdf::FaceStyle style, Accept accept) {
  const InstalledFace* best = nullptr;
  for (const InstalledFace& face : pdf::InstalledFaces()) {
    if (accept(face) && (!best || StyleDistance(face, style) < StyleDistance(*best, style))) best = &face;
  }
  return best;
}

// One search for a substitute.
class Search {
 public:
  // Members are set in the order of their declaration, and design_ and style_ read name_, so it
  // must stay ahead of them. The request is held by reference and must outlive the search.
  Search(CJXQ_FontFaceManager& faces, const pdf::SubstituteRequest& request)
      : faces_(faces),
        request_(request),
        name_(pdf::ParseFaceName(request.name)),
        design_(pdf::GuessDesign(name_.key, request.flags)),
        character_(request.must_cover ? request.must_cover : pdf::TypicalCharacterOf(request.charset)),
        style_{name_.bold, name_.italic} {}

  std::optional<Substitute> Run() {
    // Runs before flags and weight are added to style_, so "ArialMT" with a bold descriptor still
    // opens the regular face.
    if (auto found = FindStandardFont()) return found;

    // The name of a standard font tells its style; others may leave that to the descriptor. Stem
    // widths of CJK fonts are too unreliable for it.
    const bool has_thick_stems = request_.weight >= kLeastBoldWeight && !pdf::IsCjk(request_.charset);
    style_.bold |= has_thick_stems || (request_.flags & pdf::font_flag::kForceBold);
    style_.italic |= request_.italic_angle < 0 || (request_.flags & pdf::font_flag::kItalic);

    if (auto found = FindSameFont()) return found;
    if (auto found = FindAmong(pdf::LookAlikesOf(name_))) return found;

    std::optional<Substitute> found = FindSameKind();
    if (found) found->record.is_generic = true;
    return found;
  }

 private:
  // Does without fontconfig where the usual packages are installed.
  std::optional<Substitute> FindStandardFont() const {
    const std::optional<pdf::StandardFamily> family = pdf::StandardFamilyOf(name_);
    if (!family) return std::nullopt;
    const StandardFont font = pdf::WithStyle(family->regular, style_.bold, style_.italic);
    std::optional<Substitute> found = OpenStandardFont(font, family->office_design);
    if (!found) return std::nullopt;
    // Exact means the very name of the standard font: "Arial,Bold" can find a face here but isn't
    // exact.
    found->record.is_exact = request_.name == CJXQ_WideString::FromLatin1(pdf::StandardFontName(font));
    if (font >= StandardFont::kSymbol) found->record.charset = pdf::FontCharset::kSymbol;
    return found;
  }

  std::optional<Substitute> FindSameFont() const {
    // For "Liberation Mono,Italic" the key is "liberationmonoitalic" and the family
    // "liberationmono". The key is tried as the name of a face, then as that of a family, and the
    // family comes last.
    std::optional<Substitute> found =
        Find([&](const InstalledFace& f) { return Lists(f.name_keys, name_.key); });
    if (!found) found = FindInFamily(name_.key);
    if (!found) found = FindInFamily(name_.family);
    if (found) found->record.is_exact = true;
    return found;
  }

  std::optional<Substitute> FindSameKind() const {
    const bool wants_cjk = pdf::IsCjk(request_.charset);
    if (wants_cjk) {
      if (auto found = FindAmong(pdf::CjkFamiliesFor(request_.charset, design_))) return found;
    } else if (auto found = OpenStandardFont(StandardFontOfKind(), false)) {
      return found;
    }
    if (auto found = FindAmong(pdf::BroadFamiliesFor(design_))) return found;
    if (auto found = Find([](const InstalledFace&) { return true; })) return found;
    // A required character can't be given up, and without a character it wasn't coverage that
    // failed, so a second search would not help.
    if (request_.must_cover || !character_) return std::nullopt;

    // Nothing for the script is installed; at least its Latin letters can be drawn.
    pdf::SubstituteRequest latin = request_;
    latin.charset = pdf::FontCharset::kAnsi;
    // A kAnsi search that fails must stop at the test above, or it would start itself again. That
    // needs TypicalCharacterOf to give nothing for kAnsi.
    return Search(faces_, latin).Run();
  }

  StandardFont StandardFontOfKind() const {
    const StandardFont regular = design_ == pdf::Design::kTypewriter ? StandardFont::kCourier
                                 : design_ == pdf::Design::kSerif    ? StandardFont::kTimesRoman
                                                                     : StandardFont::kHelvetica;
    return pdf::WithStyle(regular, style_.bold, style_.italic);
  }

  std::optional<Substitute> OpenStandardFont(StandardFont font, bool office_design) const {
    for (std::string& path : pdf::UsualPathsOf(font, office_design)) {
      std::shared_ptr<pdf::Typeface> typeface = faces_.FindFace({std::move(path)});
      if (!typeface || (character_ && !typeface->Covers(*character_))) continue;
      Substitute found{std::move(typeface), {}};
      found.record.family = CJXQ_WideString::FromLatin1(pdf::StandardFontName(font));
      found.record.charset = request_.charset;
      return found;
    }
    return std::nullopt;
  }

  std::optional<Substitute> FindAmong(const std::vector<std::u16string_view>& families) const {
    for (const std::u16string_view family : families) {
      // The order of the list counts more than style: a later family with a better slant isn't
      // looked at once an earlier one has a face.
      if (auto found = FindInFamily(family)) return found;
    }
    return std::nullopt;
  }

  std::optional<Substitute> FindInFamily(std::u16string_view key) const {
    return Find([&](const InstalledFace& face) { return Lists(face.family_keys, key); });
  }

  template <class Accept>
  std::optional<Substitute> Find(Accept accept) const {
    const InstalledFace* face = NearestInStyle(
        style_, [&](const InstalledFace& f) { return accept(f) && (!character_ || f.Covers(*character_)); });
    if (!face) return std::nullopt;
    // If the nearest face doesn't open, the next nearest isn't tried; the caller goes on to its
    // next step.
    Substitute found{faces_.FindFace(face->location), {}};
    if (!found.typeface) return std::nullopt;
    found.record.family = face->family;
    found.record.charset = request_.charset;
    // A request for bold that finds a face of weight 400 records kBoldWeight; from 600 on the face
    // is thick enough, and the record is left alone.
    if (style_.bold && face->weight < kLeastBoldWeight) found.record.weight = pdf::kBoldWeight;
    if (style_.italic && !face->italic) {
      found.record.italic_angle = request_.italic_angle < 0 ? request_.italic_angle : kUsualItalicAngle;
    }
    return found;
  }

  CJXQ_FontFaceManager& faces_;
  const pdf::SubstituteRequest& request_;
  const pdf::FaceName name_;
  const pdf::Design design_;
  const std::optional<char32_t> character_;  // that the face must have
  pdf::FaceStyle style_;
};

struct NameAlias {
  std::u16string_view key;
  std::u16string_view other_key;
};

// Matched against the whole key. An entry may lead to another, as honminchom to msmincho to
// msgothic, but must not lead back, since MatchFontFaceByName follows them by recursion.
constexpr NameAlias kNameAliases[] = {
    {u"microsoftyahei", u"微软雅黑"},
    {u"simhei", u"黑体"},
    {u"dfkaisb", u"kaiti"},
    {u"honminchom", u"msmincho"},
    {u"honmincho", u"msmincho"},
    {u"msmincho", u"msgothic"},
    {u"timesnewromanps", u"timesnewroman"},
    {u"timesnewromanpsmt", u"timesnewroman"},
    {u"바탕체", u"batangche"},
    {u"바탕", u"batang"},
    {u"궁서", u"gungsuh"},
    {u"궁서체", u"gungsuhche"},
};

}  // namespace

std::optional<Substitute> CJXQ_FontMapper::FindSubstitute(const pdf::SubstituteRequest& request) const {
  return Search(faces_, request).Run();
}

std::optional<Substitute> CJXQ_FontMapper::FindFaceForChar(char32_t character,
                                                           pdf::FontCharset charset) const {
  pdf::SubstituteRequest request;
  request.charset = charset;
  request.must_cover = character;
  return FindSubstitute(request);
}

bool CJXQ_FontMapper::HasFontFace(std::u16string_view name) {
  return !MatchFontFaceByName(NormalizeFaceKey(name, false)).empty();
}

CJXQ_WideString MatchFontFaceByName(std::u16string_view key, std::optional<pdf::FaceStyle> style) {
  // So "arial" also finds a face listed as "arialmt", if none is listed as "arial".
  const std::u16string key_with_maker = std::u16string(key) + u"mt";
  for (const std::u16string_view wanted : {key, std::u16string_view(key_with_maker)}) {
    const InstalledFace* face = NearestInStyle(style.value_or(pdf::FaceStyle{}), [&](const InstalledFace& f) {
      return Lists(f.family_keys, wanted) || Lists(f.name_keys, wanted);
    });
    if (face) return face->family;
  }
  const NameAlias* alias = std::ranges::find(kNameAliases, key, &NameAlias::key);
  return alias == std::end(kNameAliases) ? CJXQ_WideString() : MatchFontFaceByName(alias->other_key, style);
}
