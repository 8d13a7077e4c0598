#include "pdf/font/faces/system_fonts.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <tuple>

#include "pdf/font/faces/face_names.h"

namespace pdf {
namespace {

// The deleter is a type without data, so it adds nothing to the pointer. It is not called for
// null, which fontconfig may return on failure.
template <class T, auto kDestroy>
using Owned = std::unique_ptr<T, decltype([](T* object) { kDestroy(object); })>;

// Null when the property is missing or `index` is past its last value, as `text` is then left
// alone. The text belongs to the pattern and must not be freed.
const char* StringOf(const FcPattern* pattern, const char* property, int index = 0) {
  FcChar8* text = nullptr;
  FcPatternGetString(pattern, property, index, &text);
  return reinterpret_cast<const char*>(text);
}

// `fallback` doubles as the place for the result and stays as it is when the property is missing
// or is no number.
int IntegerOf(const FcPattern* pattern, const char* property, int fallback) {
  FcPatternGetInteger(pattern, property, 0, &fallback);
  return fallback;
}

void AddKeys(const FcPattern* pattern, const char* property, std::vector<std::u16string>& keys) {
  for (int i = 0; const char* name = StringOf(pattern, property, i); ++i) {
    keys.push_back(NormalizeFaceKey(CJXQ_WideString::FromUTF8(name), false));
  }
}

std::optional<InstalledFace> Describe(const FcPattern* pattern) {
  const char* path = StringOf(pattern, FC_FILE);
  const char* family = StringOf(pattern, FC_FAMILY);
  const char* format = StringOf(pattern, FC_FONTFORMAT);
  FcBool has_outlines = FcFalse;
  FcCharSet* characters = nullptr;
  FcPatternGetBool(pattern, FC_OUTLINE, 0, &has_outlines);
  FcPatternGetCharSet(pattern, FC_CHARSET, 0, &characters);
  // Bitmap fonts and incomplete patterns are left out, so the code below can use these values
  // without further tests.
  if (!path || !family || !format || !has_outlines || !characters) return std::nullopt;

  InstalledFace face;
  face.location = {path, IntegerOf(pattern, FC_INDEX, 0)};
  face.family = CJXQ_WideString::FromUTF8(family);
  AddKeys(pattern, FC_FAMILY, face.family_keys);
  AddKeys(pattern, FC_FULLNAME, face.name_keys);
  AddKeys(pattern, FC_POSTSCRIPT_NAME, face.name_keys);
  // fontconfig has its own scale of weights: its regular is 80 and its bold 200, which become 400
  // and 700.
  face.weight = FcWeightToOpenType(IntegerOf(pattern, FC_WEIGHT, FC_WEIGHT_REGULAR));
  face.italic = IntegerOf(pattern, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
  face.normal_width = IntegerOf(pattern, FC_WIDTH, FC_WIDTH_NORMAL) == FC_WIDTH_NORMAL;
  face.is_sfnt = std::string_view(format) != "Type 1";
  // The copy is a reference of its own, which keeps the set alive after the configuration is
  // destroyed.
  face.characters.reset(FcCharSetCopy(characters), FcCharSetDestroy);
  return face;
}

std::vector<InstalledFace> EnumerateFaces() {
  // A configuration of our own: the host application may be using the default one.
  const Owned<FcConfig, FcConfigDestroy> config(FcInitLoadConfigAndFonts());
  const FcFontSet* fonts = config ? FcConfigGetFonts(config.get(), FcSetSystem) : nullptr;
  std::vector<InstalledFace> faces;
  for (int i = 0; fonts && i < fonts->nfont; ++i) {
    if (std::optional<InstalledFace> face = Describe(fonts->fonts[i])) faces.push_back(std::move(*face));
  }
  // Makes the order independent of the one in which fontconfig reports the files. The index
  // separates the faces of a collection.
  std::ranges::sort(faces, {},
                    [](const InstalledFace& f) { return std::tie(f.location.path, f.location.index); });
  return faces;
}

struct StandInFiles {
  std::string_view urw;
  std::string_view liberation;
};

// By StandardFont. The symbol fonts are taken as Type 1 files, whose built-in encoding we rely on.
constexpr StandInFiles kStandIns[kStandardFontCount] = {
    {"NimbusMonoPS-Regular.otf", "LiberationMono-Regular.ttf"},
    {"NimbusMonoPS-Bold.otf", "LiberationMono-Bold.ttf"},
    {"NimbusMonoPS-BoldItalic.otf", "LiberationMono-BoldItalic.ttf"},
    {"NimbusMonoPS-Italic.otf", "LiberationMono-Italic.ttf"},
    {"NimbusSans-Regular.otf", "LiberationSans-Regular.ttf"},
    {"NimbusSans-Bold.otf", "LiberationSans-Bold.ttf"},
    {"NimbusSans-BoldItalic.otf", "LiberationSans-BoldItalic.ttf"},
    {"NimbusSans-Italic.otf", "LiberationSans-Italic.ttf"},
    {"NimbusRoman-Regular.otf", "LiberationSerif-Regular.ttf"},
    {"NimbusRoman-Bold.otf", "LiberationSerif-Bold.ttf"},
    {"NimbusRoman-BoldItalic.otf", "LiberationSerif-BoldItalic.ttf"},
    {"NimbusRoman-Italic.otf", "LiberationSerif-Italic.ttf"},
    {"StandardSymbolsPS.t1", ""},
    {"D050000L.t1", ""},
};

constexpr std::string_view kUrwFolders[] = {"opentype/urw-base35/", "type1/urw-base35/", "urw-base35/"};
constexpr std::string_view kLiberationFolders[] = {"truetype/liberation/", "truetype/liberation2/",
                                                   "liberation/"};

void AddPaths(std::span<const std::string_view> folders, std::string_view file,
              std::vector<std::string>& paths) {
  if (file.empty()) return;
  for (const std::string_view folder : folders) {
    paths.push_back(std::string("/usr/share/fonts/").append(folder).append(file));
  }
}

}  // namespace

bool InstalledFace::Covers(char32_t character) const { return FcCharSetHasChar(characters.get(), character); }

std::span<const InstalledFace> InstalledFaces() {
  // Initialized once even if several threads arrive together, and kept until the program ends, so
  // the span stays valid. Fonts installed later do not show up.
  static const std::vector<InstalledFace> faces = EnumerateFaces();
  return faces;
}

// With `office_design`, Helvetica gives three paths of LiberationSans-Regular.ttf, then three of
// NimbusSans-Regular.otf; without it the Nimbus ones lead. Symbol has no Liberation file and gives
// three paths either way.
std::vector<std::string> UsualPathsOf(StandardFont font, bool office_design) {
  const StandInFiles& files = kStandIns[static_cast<int>(font)];
  std::vector<std::string> paths;
  if (office_design) AddPaths(kLiberationFolders, files.liberation, paths);
  AddPaths(kUrwFolders, files.urw, paths);
  if (!office_design) AddPaths(kLiberationFolders, files.liberation, paths);
  return paths;
}

}  // namespace pdf
