#pragma once

#include "pdf/form/fonts/widget_font_map.h"

namespace pdf {
struct FaceName;
}

// The fonts of one widget or free text. The first is that of its default appearance; others come from the
// form before any is added.
class CBA_FontMap final : public CPWL_FontMap {
 public:
  CBA_FontMap(CJXQPDF_Document& document, const CJXQPDF_Dictionary& annotation,
              pdf::FontAccess access = pdf::FontAccess::MayAdd);

  int DefaultFontIndex() override { return 0; }
  pdf::FontExtent GetFontExtent(int index) override;
  // Takes the font that the annotation has now. The other fonts keep their places.
  void UpdateDefaultFont();
  // A font of this face that the form offers, or that shows the free text now; -1 if there is none.
  int FindFormFontIndex(const pdf::FaceName& face);

 protected:
  pdf::FontPtr FindResourceFontByCharset(pdf::FontCharset charset) override;

 private:
  pdf::FontPtr FindDefaultFont(const CJXQ_ByteString& name) const;
  pdf::FontPtr StandardFont(std::string_view name) const;
  const CJXQPDF_Dictionary* FormDict() const;             // null unless this is a widget
  const CJXQPDF_Dictionary* AppearanceResources() const;  // null if there are none

  CJXQPDF_Document& document_;
  const CJXQPDF_Dictionary& annotation_;
};
