#pragma once

// Page objects for words of a section.

#include <memory>
#include <span>

#include "editors/section/section_edit.h"
#include "editors/section/to_page/inherited_look.h"
#include "editors/section/width_fractions.h"

namespace editors {

// Shows words that look alike, each at its place. Null if there is no font.
std::unique_ptr<CJXQPDF_TextObject> CreateTextObjectFromRun(const CJXQPDF_PageSectionEdit& section,
                                                            CPWL_FontMap& fonts, WidthFractions& fractions,
                                                            const Inherited& inherited,
                                                            std::span<const CJXQPVT_Word> run);

// Says which text the glyphs stand for, where their font says another (ISO 32000-1, 14.9.4).
void MarkWithText(std::span<const CJXQPVT_Word> run, CJXQPDF_TextObject& text);

// Fills a rectangle, which is given in the axes of the section.
std::unique_ptr<CJXQPDF_PathObject> CreateRectPathObject(const CJXQPDF_PageSectionEdit& section,
                                                         uint32_t argb, const CJXQ_FloatRect& rect);

// Tells where the text stands, as if recognition had found it.
std::shared_ptr<TextObjAttr> MakeTextObjAttr(const CJXQPDF_PageSectionEdit& section,
                                             CJXQPDF_TextObject& text);

}  // namespace editors
