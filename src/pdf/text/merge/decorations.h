#pragma once

#include <cstdint>

#include "pdf/text/merge/merge_records.h"

// Returns what a path is to a text. Colours are 0xAARRGGBB, both boxes upright.
pdf::Decoration ClassifyDecoration(uint32_t path_color, uint32_t text_color, const CJXQ_FloatRect& path,
                                   const CJXQ_FloatRect& text, int font_size, bool is_filled);
