/*
 * Maps font names to the standard fonts and back, and moves between the styles of a family.
 * StandardFontIndex goes from a name through the alias table, StandardFontName from the enumerator
 * through kNames. Both kNames and WithStyle rely on the numbers of StandardFont: families of four
 * in one fixed order of styles, then the two symbol fonts. A change to that enumeration has to be
 * followed in both.
 */
#include "pdf/font/faces/standard_names.h"

#include <algorithm>

#include "base/ascii.h"

namespace {

using enum pdf::StandardFont;

struct Alias {
  std::string_view name;
  pdf::StandardFont font;
};

// The order matters for fragments: StandardFontIndex takes the first row that contains one, so a
// row put further up can change what a fragment gives. Italic names of Arial and Courier lead to
// oblique fonts, as the standard set has no other slanted ones for them.
constexpr Alias kAliases[] = {
    {"Arial", kHelvetica},
    {"Arial,Bold", kHelveticaBold},
    {"Arial,BoldItalic", kHelveticaBoldOblique},
    {"Arial,Italic", kHelveticaOblique},
    {"Arial-Bold", kHelveticaBold},
    {"Arial-BoldItalic", kHelveticaBoldOblique},
    {"Arial-BoldItalicMT", kHelveticaBoldOblique},
    {"Arial-BoldMT", kHelveticaBold},
    {"Arial-Italic", kHelveticaOblique},
    {"Arial-ItalicMT", kHelveticaOblique},
    {"ArialBold", kHelveticaBold},
    {"ArialBoldItalic", kHelveticaBoldOblique},
    {"ArialItalic", kHelveticaOblique},
    {"ArialMT", kHelvetica},
    {"ArialMT,Bold", kHelveticaBold},
    {"ArialMT,BoldItalic", kHelveticaBoldOblique},
    {"ArialMT,Italic", kHelveticaOblique},
    {"ArialRoundedMTBold", kHelveticaBold},
    {"Courier", kCourier},
    {"Courier,Bold", kCourierBold},
    {"Courier,BoldItalic", kCourierBoldOblique},
    {"Courier,Italic", kCourierOblique},
    {"Courier-Bold", kCourierBold},
    {"Courier-BoldOblique", kCourierBoldOblique},
    {"Courier-Oblique", kCourierOblique},
    {"CourierBold", kCourierBold},
    {"CourierBoldItalic", kCourierBoldOblique},
    {"CourierItalic", kCourierOblique},
    {"CourierNew", kCourier},
    {"CourierNew,Bold", kCourierBold},
    {"CourierNew,BoldItalic", kCourierBoldOblique},
    {"CourierNew,Italic", kCourierOblique},
    {"CourierNew-Bold", kCourierBold},
    {"CourierNew-BoldItalic", kCourierBoldOblique},
    {"CourierNew-Italic", kCourierOblique},
    {"CourierNewBold", kCourierBold},
    {"CourierNewBoldItalic", kCourierBoldOblique},
    {"CourierNewItalic", kCourierOblique},
    {"CourierNewPS-BoldItalicMT", kCourierBoldOblique},
    {"CourierNewPS-BoldMT", kCourierBold},
    {"CourierNewPS-ItalicMT", kCourierOblique},
    {"CourierNewPSMT", kCourier},
    {"CourierStd", kCourier},
    {"CourierStd-Bold", kCourierBold},
    {"CourierStd-BoldOblique", kCourierBoldOblique},
    {"CourierStd-Oblique", kCourierOblique},
    {"Helvetica", kHelvetica},
    {"Helvetica,Bold", kHelveticaBold},
    {"Helvetica,BoldItalic", kHelveticaBoldOblique},
    {"Helvetica,Italic", kHelveticaOblique},
    {"Helvetica-Bold", kHelveticaBold},
    {"Helvetica-BoldItalic", kHelveticaBoldOblique},
    {"Helvetica-BoldOblique", kHelveticaBoldOblique},
    {"Helvetica-Italic", kHelveticaOblique},
    {"Helvetica-Oblique", kHelveticaOblique},
    {"HelveticaBold", kHelveticaBold},
    {"HelveticaBoldItalic", kHelveticaBoldOblique},
    {"HelveticaItalic", kHelveticaOblique},
    {"Symbol", kSymbol},
    {"SymbolMT", kSymbol},
    {"Times-Bold", kTimesBold},
    {"Times-BoldItalic", kTimesBoldItalic},
    {"Times-Italic", kTimesItalic},
    {"Times-Roman", kTimesRoman},
    {"TimesBold", kTimesBold},
    {"TimesBoldItalic", kTimesBoldItalic},
    {"TimesItalic", kTimesItalic},
    {"TimesNewRoman", kTimesRoman},
    {"TimesNewRoman,Bold", kTimesBold},
    {"TimesNewRoman,BoldItalic", kTimesBoldItalic},
    {"TimesNewRoman,Italic", kTimesItalic},
    {"TimesNewRoman-Bold", kTimesBold},
    {"TimesNewRoman-BoldItalic", kTimesBoldItalic},
    {"TimesNewRoman-Italic", kTimesItalic},
    {"TimesNewRomanBold", kTimesBold},
    {"TimesNewRomanBoldItalic", kTimesBoldItalic},
    {"TimesNewRomanItalic", kTimesItalic},
    {"TimesNewRomanPS", kTimesRoman},
    {"TimesNewRomanPS-Bold", kTimesBold},
    {"TimesNewRomanPS-BoldItalic", kTimesBoldItalic},
    {"TimesNewRomanPS-BoldItalicMT", kTimesBoldItalic},
    {"TimesNewRomanPS-BoldMT", kTimesBold},
    {"TimesNewRomanPS-Italic", kTimesItalic},
    {"TimesNewRomanPS-ItalicMT", kTimesItalic},
    {"TimesNewRomanPSMT", kTimesRoman},
    {"TimesNewRomanPSMT,Bold", kTimesBold},
    {"TimesNewRomanPSMT,BoldItalic", kTimesBoldItalic},
    {"TimesNewRomanPSMT,Italic", kTimesItalic},
    {"ZapfDingbats", kZapfDingbats},
};

// Indexed by the number of the StandardFont, so the order must be that of the enumeration.
// Times-Roman, for instance, is at place 8.
constexpr std::string_view kNames[pdf::kStandardFontCount] = {
    "Courier",     "Courier-Bold",   "Courier-BoldOblique",   "Courier-Oblique",
    "Helvetica",   "Helvetica-Bold", "Helvetica-BoldOblique", "Helvetica-Oblique",
    "Times-Roman", "Times-Bold",     "Times-BoldItalic",      "Times-Italic",
    "Symbol",      "ZapfDingbats"};

}  // namespace

std::optional<pdf::StandardFont> StandardFontIndex(std::string_view name) {
  // The empty string is part of any other, so the second search would end at the first row, Arial.
  if (name.empty()) return std::nullopt;
  const Alias* alias = std::ranges::find(kAliases, name, &Alias::name);
  if (alias == std::end(kAliases)) {
    // The alias must contain the name, not the other way round: "Dingbats" finds ZapfDingbats, but
    // "Arial-Black" is in no alias and gives nothing. Exact names are tried first so that a longer
    // alias further up cannot take them.
    alias = std::ranges::find_if(kAliases, [&](const Alias& a) { return base::Contains(a.name, name); });
  }
  if (alias == std::end(kAliases)) return std::nullopt;
  return alias->font;
}

namespace pdf {

std::string_view StandardFontName(StandardFont font) { return kNames[static_cast<int>(font)]; }

// Expects the regular member, as the step is added to whatever comes in: Helvetica at 4 with bold
// and italic gives 6, Helvetica-BoldOblique, but Helvetica-Oblique at 7 with bold alone would give
// 8, Times-Roman.
StandardFont WithStyle(StandardFont regular, bool bold, bool italic) {
  // The symbol fonts must come last in the enumeration for this comparison to catch just them.
  if (regular >= kSymbol) return regular;
  // Each family is listed as regular, bold, bold italic, italic.
  const int step = bold ? (italic ? 2 : 1) : (italic ? 3 : 0);
  return static_cast<StandardFont>(static_cast<int>(regular) + step);
}

}  // namespace pdf
