/*
 * Keeps one table of note styles for the whole process, guarded by a mutex, and derives from it
 * the format for text being typed. Only the "FreeText" entry affects that format.
 */
#include "pdf/sdk/text_styles.h"

#include <map>
#include <mutex>

#include "pdf/annot/annotation_entries.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"

namespace {

struct NamedStyles {
  // Must be held for every use of by_name.
  std::mutex mutex;
  std::map<std::string, CJXQPDF_FreeTextProps, std::less<>> by_name;
};

NamedStyles& AllNamedStyles() {
  static NamedStyles styles;
  return styles;
}

}  // namespace

// Returns a copy, since a reference could change once the lock is released.
CJXQPDF_FreeTextProps pdf::GetNamedStyle(std::string_view name) {
  NamedStyles& styles = AllNamedStyles();
  const std::lock_guard lock(styles.mutex);
  const auto found = styles.by_name.find(name);
  return found == styles.by_name.end() ? CJXQPDF_FreeTextProps{} : found->second;
}

// Replaces the whole style; members set earlier are not merged in.
void pdf::SetNamedStyle(std::string_view name, CJXQPDF_FreeTextProps style) {
  NamedStyles& styles = AllNamedStyles();
  const std::lock_guard lock(styles.mutex);
  styles.by_name.insert_or_assign(std::string(name), std::move(style));
}

CJXQPDF_SectionTextFormat CPDFSDK_FormFillDoc::GetTextStyleFor() const {
  constexpr uint32_t kAllProperties = 0x3FFFFF;
  constexpr int kNoteTool = 1, kLastTextTool = 3;
  CJXQPDF_SectionTextFormat format{.mask = kAllProperties, .highlight_color = 0xFFFF00};
  const CJXQPDF_Annot* focus = focus_ ? focus_->GetPDFAnnot() : nullptr;
  // A focused free text counts unless tool 2 or 3 is chosen: with tool 0 it gets the note style,
  // with tool 2 the plain format.
  const bool types_note = edit_tool_ == kNoteTool || ((edit_tool_ <= 0 || edit_tool_ > kLastTextTool) &&
                                                      focus && AnnotIsFreeText(*focus));
  if (!types_note) return format;

  namespace prop = pdf::free_text_prop;
  const CJXQPDF_FreeTextProps style = pdf::GetNamedStyle("FreeText");
  // Has is true if either bit is set, and text_color is used in both cases.
  if (style.Has(prop::kTextColor | prop::kColor)) format.color = style.text_color;
  if (style.Has(prop::kFontName)) format.font_name = style.font_name;
  if (style.Has(prop::kFontSize)) format.font_size = style.font_size;
  return format;
}
