#pragma once

// Reads pictures of one line of text, at most 32 pixels high.

#include <optional>
#include <span>
#include <vector>

#include "graphics/bitmap/bitmap.h"
#include "layout/framework/model_modules.h"

namespace layout {

struct LineReading {
  CJXQ_WideString text;
  std::vector<float> confidences;            // one for each character
  std::vector<CJXQDFLR_FloatRange> spans{};  // their columns in the picture, where these were asked for
};

// The width that the model sees of such a line: whole steps of eight pixels, and `extra` steps more.
int PaddedLineWidth(int width, int extra);

struct PaddedLine {
  CJXQ_DIBitmap bitmap;
  int x = 0;  // where the source begins
};
// Returns nothing for a source that is too large for the model.
std::optional<PaddedLine> PadLineBitmap(const CJXQ_DIBitmap& source, int extra);

// A line that is too wide for the model is read in slices; nothing unless each of them has text.
std::optional<LineReading> RecognizeTextLine(const CJXQ_DIBitmap& line, CJXQDF_LineOCR_Module& model);
std::optional<LineReading> RecognizeTextLineWithBoxes(const CJXQ_DIBitmap& line,
                                                      CJXQDF_LineOCR_Module& model);

// Several short lines side by side in one run of the model, with their spans. Single texts may be empty.
inline constexpr int kGapBetweenLines = 8;
std::optional<std::vector<LineReading>> RecognizeTextLinesBatch(std::span<const CJXQ_DIBitmap* const> lines,
                                                                CJXQDF_LineOCR_Module& model);

}  // namespace layout
