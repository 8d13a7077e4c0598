/*
 * Tells scripts apart by the first UTF-16 unit of each item's text. Units are mapped to bits of
 * script_class, and the queries for one record or a whole group test these bits against a mask,
 * stopping at the first match.
 */
#include "pdf/text/merge/group_scripts.h"

#include <algorithm>

#include "base/text/unicode_properties.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/page/text_object.h"
#include "services/engine_context.h"

namespace pdf {

namespace {

// Kerning items and objects without a font give 0, which belongs to no script class.
char16_t UnitOf(const TextObjAttr& attr, const TextItem& item) {
  const CJXQPDF_Font* font = attr.object->GetFont();
  return font && !item.IsKerning() ? font->UnicodeFromCharCode(item.code).c_str()[0] : u'\0';
}

// A combining mark carries the bit of its script too: a Thai one gives 1 | 8 = 9, so asking for
// kThai finds it as well.
uint32_t ScriptClassesOf(char16_t unit) {
  if (IsThaiChar(unit))
    return script_class::kThai | (IsThaiCombiningChar(unit) ? script_class::kThaiMark : 0);
  if (IsArabicBlockChar(unit))
    return script_class::kArabic | (IsArabicMark(unit) ? script_class::kArabicMark : 0);
  constexpr char16_t kFirstIndic = 0x900, kLastIndic = 0xDFF;  // from Devanagari to Sinhala
  return unit >= kFirstIndic && unit <= kLastIndic ? script_class::kIndic : 0;
}

}  // namespace

char16_t FirstUnitOf(const TextObjAttr& attr) {
  return attr.object && attr.object->CountItems() > 0 ? UnitOf(attr, attr.object->GetItems()[0]) : u'\0';
}

bool IsArabicMark(char16_t unit) { return IsArabicBlockChar(unit) && HasArabicMarkDecomposition(unit); }

bool HasScript(const TextObjAttr& attr, uint32_t classes) {
  // One shared bit is enough, so a mask of several scripts means any of them.
  return attr.object && std::ranges::any_of(attr.object->GetItems(), [&](const TextItem& item) {
           return (ScriptClassesOf(UnitOf(attr, item)) & classes) != 0;
         });
}

}  // namespace pdf

bool GroupHasScript(const pdf::TextGroup& group, uint32_t classes) {
  return std::ranges::any_of(group, [&](const auto& attr) { return pdf::HasScript(*attr, classes); });
}

bool GroupHasThai(const pdf::TextGroup& group) {
  return IsContextFeatureEnabled() && GroupHasScript(group, pdf::script_class::kThai);
}
