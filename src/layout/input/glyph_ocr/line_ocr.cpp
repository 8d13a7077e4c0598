/*
 * Turns pictures of text lines into characters with confidences and, where asked for, column
 * spans. A single line is cut into slices no wider than the model takes; each is padded with
 * white, run through the model and decoded from the strips that come back. A batch instead lays
 * its padded lines side by side on one canvas, and each line gets the strips over its own part. On
 * both ways the padding has to come off the spans again.
 */
#include "layout/input/glyph_ocr/line_ocr.h"

#include <algorithm>

#include "layout/input/glyph_ocr/ocr_pictures.h"

namespace layout {
namespace {

using Model = CJXQDF_LineOCR_Module;
using Strips = std::span<const Model::Guess>;

std::optional<std::vector<Model::Guess>> ReadStrips(const CJXQ_DIBitmap& picture, Model& model) {
  std::vector<Model::Guess> strips(picture.width() / Model::kStripWidth);
  if (!model.Recognize(picture, strips)) return std::nullopt;
  return strips;
}

// Appends the characters, and returns whether there were any.
bool Decode(Strips strips, Model& model, LineReading& reading) {
  const std::vector<Model::Guess> characters = model.Decode(strips);
  for (const auto& [character, confidence] : characters) {
    reading.text += character;
    reading.confidences.push_back(confidence);
  }
  return !characters.empty();
}

// Appends the spans of a source of `width` that begins `padding` into the strips, and at `offset` in its
// line.
bool AddSpans(Strips strips, int padding, int width, int offset, Model& model, LineReading& reading) {
  const std::optional<std::vector<CJXQDFLR_FloatRange>> spans = model.GetCharSpans(strips);
  if (!spans) return false;
  for (const CJXQDFLR_FloatRange& span : *spans) {
    // A span may reach into the padding, so it is cut to the source, whose width must be at least
    // 1. With a width of 50 and a padding of 11, columns 5 to 20 become 0 to 9, and 2 to 6, which
    // are all padding, become 0 to 1.
    reading.spans.push_back({offset + std::clamp<float>(span.lo - padding, 0, width - 1),
                             offset + std::clamp<float>(span.hi - padding, 1, width)});
  }
  return true;
}

// When this fails, `reading` may be partly filled; ReadLine then drops it whole.
bool ReadSlice(const CJXQ_DIBitmap& slice, int offset, bool with_spans, Model& model, LineReading& reading) {
  const std::optional<PaddedLine> padded = PadLineBitmap(slice, with_spans ? 2 : 1);
  const auto strips = padded ? ReadStrips(padded->bitmap, model) : std::nullopt;
  if (!strips) return false;
  if (with_spans && !AddSpans(*strips, padded->x, slice.width(), offset, model, reading)) return false;
  return Decode(*strips, model, reading);
}

std::optional<LineReading> ReadLine(const CJXQ_DIBitmap& line, bool with_spans, Model& model) {
  if (line.width() < 1) return std::nullopt;
  LineReading reading;
  for (int offset = 0; offset < line.width(); offset += Model::kMaxWidth) {
    const CJXQ_IntRect columns{offset, 0, std::min(offset + Model::kMaxWidth, line.width()), line.height()};
    const std::unique_ptr<CJXQ_DIBitmap> slice = line.Clone(&columns);
    if (!slice || !ReadSlice(*slice, offset, with_spans, model, reading)) return std::nullopt;
  }
  return reading;
}

}  // namespace

int PaddedLineWidth(int width, int extra) {
  constexpr int kStep = 8, kLeastWidth = 32;  // pixels
  // A width of 50 takes seven steps, so 56 pixels without extra and 72 with two; a width of 13
  // would come to 16 and is raised to 32.
  return std::max(kStep * (extra + (width + kStep - 1) / kStep), kLeastWidth);
}

std::optional<PaddedLine> PadLineBitmap(const CJXQ_DIBitmap& source, int extra) {
  // The cap lets a slice of the model's full width through without padding. A wider source does
  // not fit the sheet, and PadSourceToBitmap refuses it.
  const int width = std::min(PaddedLineWidth(source.width(), extra), Model::kMaxWidth);
  std::optional<CJXQ_DIBitmap> padded = PadSourceToBitmap(source, width, Model::kHeight);
  if (!padded) return std::nullopt;
  // Has to match the left margin in PadSourceToBitmap, which also rounds half the spare width
  // down.
  return PaddedLine{std::move(*padded), (width - source.width()) / 2};
}

std::optional<LineReading> RecognizeTextLine(const CJXQ_DIBitmap& line, Model& model) {
  return ReadLine(line, /*with_spans=*/false, model);
}

std::optional<LineReading> RecognizeTextLineWithBoxes(const CJXQ_DIBitmap& line, Model& model) {
  return ReadLine(line, /*with_spans=*/true, model);
}

std::optional<std::vector<LineReading>> RecognizeTextLinesBatch(std::span<const CJXQ_DIBitmap* const> lines,
                                                                Model& model) {
  struct Slot {
    PaddedLine line;
    int left;
  };
  std::vector<Slot> slots;
  int width = 0;
  for (const CJXQ_DIBitmap* line : lines) {
    std::optional<PaddedLine> padded = line ? PadLineBitmap(*line, 0) : std::nullopt;
    if (!padded) return std::nullopt;
    // Half a gap lies on each side of a line: padded widths of 32 and 40 begin at 4 and 44, on a
    // canvas of 88.
    slots.push_back({std::move(*padded), width + kGapBetweenLines / 2});
    width += slots.back().line.bitmap.width() + kGapBetweenLines;
  }

  CJXQ_DIBitmap canvas;
  if (!canvas.Create(width, Model::kHeight, DIB_Argb32)) return std::nullopt;
  canvas.Clear(pdf::kOpaqueWhite);
  for (const auto& [line, left] : slots) {
    canvas.CopyRectFrom(left, 0, line.bitmap.width(), Model::kHeight, line.bitmap, 0, 0);
  }
  const auto strips = ReadStrips(canvas, model);
  if (!strips) return std::nullopt;

  std::vector<LineReading> readings(lines.size());
  for (size_t i = 0; i < lines.size(); ++i) {
    const auto& [line, left] = slots[i];
    const Strips own =
        Strips(*strips).subspan(left / Model::kStripWidth, line.bitmap.width() / Model::kStripWidth);
    if (!AddSpans(own, line.x, lines[i]->width(), 0, model, readings[i])) return std::nullopt;
    Decode(own, model, readings[i]);
  }
  return readings;
}

}  // namespace layout
