#pragma once

// The questions of script_checks.h for elements. The answer is false for one that is no text.

#include "layout/elements/fwd.h"

namespace layout {

bool IsMostlyArabicElement(const CJXQDFLR_ContentElement& element);
bool IsMostlyHebrewElement(const CJXQDFLR_ContentElement& element);
bool IsMostlyDevanagari(const CJXQDFLR_ContentElement& element);
bool IsMostlyMyanmar(const CJXQDFLR_ContentElement& element);
bool IsMostlyMongolianElement(const CJXQDFLR_ContentElement& element);
bool IsMostlyMongolianPageObject(const CJXQDFLR_PageObjectElement& link);
bool IsThaiElement(const CJXQDFLR_ContentElement& element);
bool IsTibetanElement(const CJXQDFLR_ContentElement& element);

// The same for the text of a span, which must hold nothing else. In Thai and Tibetan a ring behind a letter
// of the script may be a mark that has been misread: Thai text keeps it, Tibetan text then fails.
bool IsArabicTextBlock(const CJXQDFLR_StructureElement& span);
bool IsDevanagariTextBlock(const CJXQDFLR_StructureElement& span);
bool IsMyanmarTextBlock(const CJXQDFLR_StructureElement& span);
bool IsThaiTextBlock(const CJXQDFLR_StructureElement& span);
bool IsTibetanTextBlock(const CJXQDFLR_StructureElement& span);

// Returns whether there is a Chinese, Japanese or Korean character.
bool TextElementHasCjkChar(const CJXQDFLR_ContentElement& element);
bool AnyTextElementHasCjkChar(ElementSpan elements);

// These hold when they do for every character, so also for a text without any.
bool TextElementIsWestern(const CJXQDFLR_ContentElement& element);
bool TextElementIsWesternOrMath(const CJXQDFLR_ContentElement& element);
bool TextElementIsSummationSign(const CJXQDFLR_ContentElement& element);
bool TextElementIsRadicalSign(const CJXQDFLR_ContentElement& element);

// Returns whether it is a number of up to four digits or some letters, with little punctuation and at most
// two pictures; or a picture alone.
bool ElementGroupLooksLikeLabel(ElementSpan elements);
bool IsLabelLikeContentBlock(const CJXQDFLR_StructureElement& leaf);

}  // namespace layout
