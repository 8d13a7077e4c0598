/*
 * Finds out what paths drawn over text stand for: the same text again, a dot-like character, an
 * outline around it, or something else. One check compares the text recorded for a mark with the
 * text it covers. The others work on pixels: Read renders the paths, alone and then with the
 * covered elements, and compares what the recognition models make of both, while
 * IsEnclosingOutline looks for a shape that mirrors from top to bottom. Both first ask
 * IsLargeEnough, which also keeps them from dividing by a height near zero.
 */
#include "layout/processors/split_lines/decoration_drawing.h"

#include "graphics/bitmap/bitmap.h"
#include "layout/elements/ink/color_distance.h"
#include "layout/elements/lookalike_characters.h"
#include "layout/elements/path_element.h"
#include "layout/elements/text_element.h"
#include "layout/framework/model_modules.h"
#include "layout/input/glyph_ocr/glyph_recognition.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

constexpr float kNearlyAllOfDrawing = 0.9f;

// What a drawn dot, bullet or dash is read as.
constexpr std::u16string_view kDotLikeCharacters =
    u"0."
    u"\u00B7\u02D9\u0387\u16EB\u2022\u2024\u2025\u2026\u2027\u2219\u22C5\u2504\u2505\u2508\u2509\u25A1\u25CB"
    u"\u25CF\u2E31\u2E33\u30FB\u53E3\uA78F\uFE52\uFF0E\uFF65";

std::optional<LineReading> ReadPicture(const CJXQ_DIBitmap& picture, const ElementList& elements) {
  // The list must not be empty. Several elements are read as a line and a single one as a glyph,
  // whose result is put into the form of a line of one character. Without the model for its case
  // the result is empty, even if the other model is there.
  const ModelModules& models = ModelsOf(elements[0]->GetRecognizeContext());
  if (elements.size() > 1)
    return models.line_ocr ? RecognizeTextLine(picture, *models.line_ocr) : std::nullopt;
  if (!models.glyph_ocr) return std::nullopt;
  const std::optional<GlyphReading> glyph = RecognizeGlyphBitmap(picture, *models.glyph_ocr);
  if (!glyph) return std::nullopt;
  return LineReading{CJXQ_WideString(std::u16string(1, glyph->character)), {glyph->confidence}};
}

bool IsReadable(const LineReading& reading) {
  // One confidence for each character, and no character that the line model could not name.
  return reading.confidences.size() == reading.text.size() &&
         reading.text.find(CJXQDF_LineOCR_Module::kUnknown) == reading.text.npos;
}

bool ReadsAs(const std::optional<LineReading>& reading, const CJXQ_WideString& text) {
  constexpr float kLeastConfidence = 0.5f;
  // Lengths must agree too, as std::ranges::equal fails on ranges of different size. One character
  // below the least confidence spoils the whole reading.
  return reading && IsReadable(*reading) &&
         std::ranges::all_of(reading->confidences, [](float value) { return value >= kLeastConfidence; }) &&
         std::ranges::equal(text, reading->text, CharsMatchFolded);
}

// The paths with and without the text below them read alike, and the text makes a difference.
bool ReadAlike(const std::optional<LineReading>& a, const std::optional<LineReading>& b) {
  constexpr float kSame = 0.9f;
  if (!a || !b || a->text.empty() || !IsReadable(*a) || !IsReadable(*b) ||
      !std::ranges::equal(a->text, b->text, CharsMatchFolded)) {
    return false;
  }
  if (a->text.size() == 1) return true;
  // Each character must change its confidence noticeably: 0.9 against 0.7 will do, but 0.9 against
  // 0.85 counts as the same and fails the whole line. A single character has passed above without
  // this test.
  return std::ranges::equal(a->confidences, b->confidences,
                            [](float x, float y) { return !(x > kSame * y && y > kSame * x); });
}

// The top byte is the alpha value, so nearly transparent pixels don't count.
bool IsSeen(Argb pixel) { return pixel >> 24 > 15; }

// Whether each run of one row has its like in the other.
bool RowRunsMatch(const CJXQDFLR_IntRangeSet& row, const CJXQDFLR_IntRangeSet& other) {
  constexpr float kTolerance = 0.1f;
  // Shrunk by `margin` at both ends, at most to its middle.
  const auto covers_shrunk = [](const CJXQDFLR_IntRange& range, const CJXQDFLR_IntRange& inner, int margin) {
    CJXQDFLR_IntRange core{inner.begin + margin, inner.end - margin};
    // A short run can turn inside out when shrunk: {5, 6} with a margin of 1 becomes {6, 5}, and
    // is then taken as the empty range at 5.
    if (core.end < core.begin) core.begin = core.end = (inner.begin + inner.end) / 2;
    return range.begin <= core.begin && core.end <= range.end;
  };
  return std::ranges::all_of(row.Stored(), [&](const CJXQDFLR_IntRange& run) {
    return std::ranges::any_of(other.Stored(), [&](const CJXQDFLR_IntRange& like) {
      // The longer run sets the margin, rounded up so that it is at least one pixel. For {10, 25}
      // and {12, 26} it is 2: the second shrinks to {14, 24} and the first to {12, 23}, each lies
      // within the other run, and they match.
      const int margin = static_cast<int>(std::ceil(kTolerance * std::max(run.Length(), like.Length())));
      return run.Intersects(like) && covers_shrunk(run, like, margin) && covers_shrunk(like, run, margin);
    });
  });
}

// Rows of one run each: the upper half widens, or hardly any row differs from the next.
bool IsConvex(const std::vector<CJXQDFLR_IntRangeSet>& rows) {
  constexpr float kTolerance = 0.1f, kMostRows = 0.9f;
  const auto width = [&](size_t row) { return rows[row].Front().Length(); };
  bool widens = true;
  // With fewer than four rows there is nothing to compare, and the shape passes.
  for (size_t i = 1; i < rows.size() / 2; ++i) widens &= width(i) >= width(i - 1);
  if (widens) return true;
  size_t alike = 0;
  for (size_t i = 1; i < rows.size(); ++i) {
    alike += std::abs(width(i) - width(i - 1)) < std::ceil(kTolerance * std::max(width(i), width(i - 1)));
  }
  // Thirty rows make 29 neighbouring pairs, of which 28 must be alike. A pair of widths 20 and 21
  // is, since they differ by less than 3, a tenth of the wider one rounded up.
  return alike > kMostRows * rows.size();
}

}  // namespace

bool RepeatsCoveredText(const CJXQDFLR_StructureElement& mark, const CJXQDFLR_ContentElement& content,
                        const ElementList& covered) {
  constexpr float kLeastShare = 0.6f;
  const CJXQDFLR_ElementPartList* own = content.FindPartList();
  // The mark's own parts come first; those of the content stand in when the mark has none.
  const CJXQDFLR_ElementPartList* parts = mark.GetPartCount() > 0 ? mark.FindPartList() : own;
  if (!parts) return false;
  const CJXQ_WideString text = parts->CollectEntryTexts();
  CJXQ_WideString below;
  for (const CJXQDFLR_ContentElement* element : covered) {
    if (!element->IsText() && !own) return false;
    // A covered element that isn't text has no text to give, so the content's own is taken for it.
    below += element->IsText() ? element->GetText() : own->CollectEntryTexts();
  }
  // The covered text must occur in one piece and make up most of the mark's: 7 of 10 characters
  // are enough, 5 are not.
  return !below.empty() && text.find(below) != text.npos && below.size() > kLeastShare * text.size();
}

bool DrawnOverText::IsLargeEnough() const {
  constexpr float kLeastSize = 3;  // points
  const CJXQDFLR_Rect box = BoxOf(paths_);
  return box.ShortSide() >= kLeastSize && box.NearlyContains(BoxOf(covered_), kNearlyAllOfDrawing);
}

DrawnOverText::Reading DrawnOverText::Read() {
  constexpr float kHeight = 30, kLeastConfidenceOfDot = 0.45f;
  if (!IsLargeEnough()) return Reading::kOther;
  CJXQ_WideString text;
  for (const CJXQDFLR_ContentElement* element : covered_) {
    if (!element->IsText()) return Reading::kOther;
    text += element->GetText();
  }
  const CJXQDFLR_Rect box = BoxOf(paths_);
  // The scale makes the picture about 30 pixels high whatever the size of the drawing: a box 12
  // points high is enlarged 2.5 times.
  picture_ = RenderElementsToBitmap(paths_, box, kHeight / box.Height());
  if (!picture_) return Reading::kOther;
  const CJXQ_DIBitmap& bitmap = picture_->bitmap;
  bool is_seen = false;
  for (int y = 0; y < bitmap.height() && !is_seen; ++y) {
    for (int x = 0; x < bitmap.width() && !is_seen; ++x) is_seen = IsSeen(bitmap.GetPixel(x, y));
  }
  // Paths that leave no visible pixel add nothing to the text. This comes before the models are
  // asked for, so it works without them.
  if (!is_seen) return Reading::kSameText;
  const ModelModules& models = ModelsOf(paths_[0]->GetRecognizeContext());
  if (!models.glyph_ocr && !models.line_ocr) return Reading::kOther;

  const std::optional<LineReading> alone = ReadPicture(bitmap, paths_);
  if (ReadsAs(alone, text)) return Reading::kSameText;
  // Paths may draw only part of the characters, so they are read again together with what they
  // cover, in a box around both.
  ElementList all = paths_;
  all.insert(all.end(), covered_.begin(), covered_.end());
  const CJXQDFLR_Rect common = BoxOf(all);
  const std::optional<ElementPicture> both = RenderElementsToBitmap(all, common, kHeight / common.Height());
  if (!both) return Reading::kOther;
  const std::optional<LineReading> together = ReadPicture(both->bitmap, all);
  if (ReadsAs(together, text)) return Reading::kSameText;
  // Tried only after both readings have failed to give the covered text, so that a drawn dot over
  // a dot of the text counts as the same text.
  if (alone && alone->text.size() == 1 && alone->confidences.size() == 1 &&
      alone->confidences[0] > kLeastConfidenceOfDot &&
      kDotLikeCharacters.find(alone->text[0]) != kDotLikeCharacters.npos) {
    return Reading::kDot;
  }
  return ReadAlike(alone, together) ? Reading::kSameText : Reading::kOther;
}

bool DrawnOverText::IsEnclosingOutline() {
  constexpr float kHeight = 30, kMargin = 0.15f, kWide = 1.5f;
  if (!IsLargeEnough()) return false;
  const CJXQDFLR_PathElement* path = AsPathElement(paths_[0]);
  const bool is_one_path = std::ranges::all_of(paths_, [&](const auto* element) {
    return element->GetPageObjectIndex() == path->GetPageObjectIndex();
  });
  // Four elements from one page object whose path is a rectangle are its sides, so no picture is
  // needed.
  if (paths_.size() == 4 && is_one_path && path->GetPathObject().path.AsRect()) return true;

  CJXQDFLR_Rect text;
  for (const CJXQDFLR_ContentElement* element : covered_) text.Union(BoxOf(*element, Measure::kFontClipped));
  const CJXQDFLR_Rect box = BoxOf(paths_);
  // When this is false, pixels close to white are left out of the shape. It holds for a drawing
  // clearly wider than high, or one whose box contains the whole text.
  const bool any_color = box.Width() > kWide * box.Height() || box.Contains(text);
  // Without the flat arcs at head and foot of a ring: they look different when they miss the pixels by a bit.
  const CJXQDFLR_Rect inner = box.Inflated(0, -kMargin * box.Height());
  const auto picture = RenderElementsToBitmap(paths_, inner, kHeight / inner.Height());
  return picture && IsMirrorSymmetricShape(picture->bitmap, any_color);
}

bool IsMirrorSymmetricShape(const CJXQ_DIBitmap& picture, bool any_color) {
  constexpr int kLowPicture = 40, kMaxBlankRows = 2, kFewPairs = 10;
  constexpr float kMargin = 0.05f, kMostPairs = 0.9f;
  const int height = picture.height();
  // A picture of 50 rows loses 2 at either end, and one of up to 40 rows loses none.
  const int margin = height > kLowPicture ? static_cast<int>(kMargin * height) : 0;
  std::vector<CJXQDFLR_IntRangeSet> rows;
  int last = 0;
  for (int y = margin; y < height - margin; ++y) {
    CJXQDFLR_IntRangeSet runs;
    for (int x = 0; x < picture.width(); ++x) {
      const Argb pixel = picture.GetPixel(x, y);
      // Pixels are added one by one, and neighbours have to join into one run for the count below
      // to mean anything.
      if (pixel >> 24 >= 15 && (any_color || ColorsDiffer(kWhite, pixel))) runs.Insert({x, x + 1});
    }
    if (runs.IsEmpty()) continue;
    // A ring shows at most its two sides in a row. Blank rows above the shape are passed over, but
    // a wide gap inside it ends the search.
    if (runs.Count() > 2 || (!rows.empty() && y - last > kMaxBlankRows)) return false;
    rows.push_back(std::move(runs));
    last = y;
  }
  if (rows.empty()) return false;
  const bool is_filled = std::ranges::all_of(rows, [](const auto& row) { return row.Count() == 1; });
  // One run in each row means a filled shape, which must also have a plausible outline. A ring
  // with two sides skips this.
  if (is_filled && !IsConvex(rows)) return false;
  // The picture covers whole pixels, so the drawing may stand up to a row off its middle.
  const int count = static_cast<int>(rows.size()), pairs = count / 2;
  const auto has_like = [&](int row) {
    // The exact mirror of a row is count - 1 - row, and its neighbours are tried as well. For row
    // 0 of 30 these are 28 and 29, as 30 lies past the end.
    for (int like = count - 2 - row; like <= count - row; ++like) {
      if (like < count && RowRunsMatch(rows[row], rows[like])) return true;
    }
    return false;
  };
  int alike = 0;
  for (int i = 0; i < pairs; ++i) alike += has_like(i);
  // Of 15 pairs 14 must match; with ten pairs or fewer, one may fail. A single row makes no pair
  // and passes.
  return pairs > kFewPairs ? alike > kMostPairs * pairs : alike >= pairs - 1;
}

}  // namespace layout
