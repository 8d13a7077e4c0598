#pragma once

// The attributes of text, as the text and table editors report and apply them: CJXQPDF_SectionTextFormat, and
// the bits of its mask in pdf::text_format.

#include "pdf/edit/text_format.h"

// This is SimSun, by its Chinese name.
constexpr std::u16string_view DefaultFontName() { return u"宋体"; }
