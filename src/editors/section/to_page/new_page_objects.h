#pragma once

// Page objects for words of a section.

#include <memory>
#include <span>

#include "editors/section/section_edit.h"
#include "editors/section/to_page/inherited_look.h"
#include "editors/section/width_fractions.h"

namespace editors {

std::unique_ptr<CJXQPDF_TextObject> CreateTextObjectFromRun(const CJXQPDF_PageSectionEdit& section,
                                                            CPWL_FontMap& fonts, WidthFractions& fractions,
                                                            const Inherited& inherited,
                                                            std::span<const CJXQPVT_Word> run);

void MarkWithText(std::span<const CJXQPVT_Word> run, CJXQPDF_TextObject& text);

std::unique_ptr<CJXQPDF_PathObject> CreateRectPathObject(const CJXQPDF_PageSectionEdit& section,
                                                         uint32_t argb, const CJXQ_FloatRect& rect);

std::shared_ptr<TextObjAttr> MakeTextObjAttr(const CJXQPDF_PageSectionEdit& section,
                                             CJXQPDF_TextObject& text);

}  // namespace editors
