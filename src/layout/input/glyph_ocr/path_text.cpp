/*
 * Finds paths on a page that may be outlined characters, reads them with the line model, and
 * attaches the text of readings that pass. The constructor does the choosing: it gathers paths and
 * hidden texts in one walk, thins out the paths by number, size, shape and neighbours, and makes
 * pictures of the rest. It may also set kLineOcrOffForPaths in the context's options.
 * ReadNextBatch then takes the pictures in order, one batch per call, and hands each reading to
 * Judge.
 */
#include "layout/input/glyph_ocr/path_text.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/input/glyph_ocr/glyph_recognition.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

constexpr float kPathPixelsHigh = 23;
constexpr size_t kMaxPaths = 3000;
constexpr size_t kMaxPathsForLaterSteps = 5000;
constexpr float kCovered = 0.9f;

bool IsHiddenText(const CJXQDFLR_ContentElement& element) {
  if (!element.IsText()) return false;
  const pdf::TextRenderMode mode = GetTextObjectOfElement(*element.link())->text_state->render_mode;
  return mode == pdf::TextRenderMode::Invisible ||
         (mode == pdf::TextRenderMode::Fill && GetPageObjectAlpha(*element.link(), Paint::kFill) == 0);
}

// A box or a corner: a few segments, most of them along the axes.
bool IsAxisFigure(const CJXQDFLR_PathElement& path) {
  constexpr int kMaxSegments = 4;
  constexpr float kShortestLine = 1.25f, kMostAlongAxes = 0.65f;
  const CJXQDFLR_PathElement::PartCounts& counts = path.GetPartCounts();
  if (counts.Segments() > kMaxSegments) return false;
  int along_axes = 0;
  for (int i = 0; i < counts.straight; ++i) {
    const CJXQDFLR_Segment line = path.GetSegmentLine(i);
    along_axes += line.IsNearHorizontal(kSinTenDegrees, kShortestLine) ||
                  line.IsNearVertical(kSinTenDegrees, kShortestLine);
  }
  // Of four segments three must lie along the axes, and of three or two, two. A path without
  // segments is no such figure.
  return along_axes > kMostAlongAxes * counts.Segments();
}

bool MayBeGlyph(const CJXQDFLR_PathElement& path) {
  constexpr float kLeastSide = 1, kMostSide = 95;
  const float side = BoxOf(path).ShortSide();
  return side >= kLeastSide && side <= kMostSide && !IsAxisFigure(path) && !GetRenderedElementColor(path);
}

// On a page of outlined text nearly every small path looks like a glyph; in a drawing many do, and more do
// not.
bool LooksLikeDrawing(size_t paths, size_t of_text_size, size_t candidates) {
  constexpr size_t kManyCandidates = 85, kVeryManyCandidates = 200;
  // Leaving here also keeps both divisors above zero, as the candidates are a part of each.
  if (candidates < kManyCandidates) return false;
  const float of_all = static_cast<float>(candidates) / paths;
  const float of_small = static_cast<float>(candidates) / of_text_size;
  // Of 1000 paths with 300 small ones, 100 candidates mean a drawing, at 0.1 and 0.33. So do 250,
  // at 0.25 and 0.83, but only because from 200 on the second share may reach 0.905.
  return of_all <= 0.65f && of_small <= (candidates >= kVeryManyCandidates ? 0.905f : 0.4f);
}

ElementList ChooseCandidates(CJXQDFLR_RecognizeContext& context, ElementList paths) {
  CJXQDFLR_RecognizeOptions& options = context.options;
  const bool is_limited = options.line_ocr & options.kLineOcrUnlessCrowded;
  const size_t all = paths.size();
  if (is_limited && (all == 0 || all > kMaxPathsForLaterSteps))
    options.line_ocr |= options.kLineOcrOffForPaths;
  // From 3001 to 5000 paths nothing is chosen here, yet the flag stays as it was.
  if (is_limited && all > kMaxPaths) return {};

  const float page_area = context.GetPageRect().Area();
  std::erase_if(paths, [&](const auto* path) { return !IsOcrCandidateImageBox(BoxOf(*path), page_area); });
  const size_t of_text_size = paths.size();
  std::erase_if(paths, [](const auto* path) { return !MayBeGlyph(*AsPathElement(path)); });
  if (is_limited && LooksLikeDrawing(all, of_text_size, paths.size())) {
    options.line_ocr |= options.kLineOcrOffForPaths;
    return {};
  }
  // The filter compares neighbours in the list, so the order has to be settled first.
  SortInPaintingOrder(paths);
  FilterPathTextCandidates(paths);
  return paths;
}

// Whether, but for a margin, one box has a `first` edge no lower than the other's, and a lower `last` edge.
bool EdgesMatch(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, Side first, Side last, float margin) {
  const auto within = [&](const CJXQDFLR_Rect& inner, const CJXQDFLR_Rect& outer) {
    return inner.Edge(first) >= outer.Edge(first) - margin && inner.Edge(last) < outer.Edge(last) + margin;
  };
  return within(a, b) || within(b, a);
}

}  // namespace

// All of `b` must lie within reach of the centre of `a`, so the order of the two matters. Take
// boxes with the same columns, and with rows 0 to 20 and 21 to 24. The reach is 15, and the second
// lies within -5 to 25; the other way round the bounds are 7.5 and 37.5, and 0 falls outside.
bool ArePathBoxesStacked(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kReach = 0.75f, kMargin = 0.1f;  // of the larger size
  if (!a.HasArea() || !b.HasArea() || FloatRangesOverlapByRatio(a.Vertical(), b.Vertical(), kCovered) ||
      FloatRangesOverlapByRatio(b.Vertical(), a.Vertical(), kCovered)) {
    return false;
  }
  const auto size = [&](Axis axis) { return std::max(Along(a, axis).Length(), Along(b, axis).Length()); };
  const auto is_near = [&](Axis axis) {
    const float centre = a.Center()[axis], reach = kReach * size(axis);
    return Along(b, axis).lo >= centre - reach && Along(b, axis).hi < centre + reach;
  };
  return is_near(Axis::X) && is_near(Axis::Y) &&
         (EdgesMatch(a, b, Side::Left, Side::Right, kMargin * size(Axis::X)) ||
          EdgesMatch(a, b, Side::Top, Side::Bottom, kMargin * size(Axis::Y)));
}

void FilterPathTextCandidates(ElementList& paths) {
  constexpr int kNeighbours = 2;
  constexpr float kSameBox = 0.9f;
  std::vector<bool> doubled(paths.size()), stacked(paths.size());
  for (size_t i = 0; i < paths.size(); ++i) {
    for (size_t j = i + 1; j <= i + kNeighbours && j < paths.size(); ++j) {
      // Where the indices differ by more than the places in the list, another page object lies
      // between the two, and they are not compared.
      if (paths[j]->GetPageObjectIndex() - paths[i]->GetPageObjectIndex() != static_cast<int>(j - i))
        continue;
      const CJXQDFLR_Rect a = BoxOf(*paths[i]), b = BoxOf(*paths[j]);
      // Boxes of ten by ten that lie 0.4 apart sideways give 96 / 104, or 0.92, and count as the
      // same box. The small term covers boxes without area.
      if (a.Intersection(b).Area() / (a.United(b).Area() + kEpsilon) > kSameBox) {
        doubled[i] = doubled[j] = true;
      } else if (ArePathBoxesStacked(a, b) || ArePathBoxesStacked(b, a)) {
        stacked[i] = stacked[j] = true;
      }
    }
  }
  ElementList kept;
  for (size_t i = 0; i < paths.size(); ++i) {
    // Doubling outweighs stacking: a shape painted twice stays, with both its copies, even if
    // another lies against it.
    if (doubled[i] || !stacked[i]) kept.push_back(paths[i]);
  }
  paths = std::move(kept);
}

size_t CountNextBatch(std::span<const int> widths) {
  constexpr int kBestWidth = 488;
  int total = 0;
  size_t count = 0;
  for (const int width : widths) {
    const int with_next = total + PaddedLineWidth(width, 0) + kGapBetweenLines;
    // Stops where one more line would take the total further from 488. Twelve widths of 32 make
    // 480 and a thirteenth 520, so twelve go. The first is taken whatever its width, or a wide
    // picture would hold up all behind it.
    if (count > 0 && std::abs(with_next - kBestWidth) > std::abs(total - kBestWidth)) break;
    total = with_next;
    ++count;
  }
  return count;
}

PathTextReader::PathTextReader(CJXQDFLR_RecognizeContext& context) : context_(context) {
  ElementList paths;
  ForEachContentElement(*context.result_root, [&](CJXQDFLR_ContentElement& element) {
    if (element.IsPath()) paths.push_back(&element);
    if (IsHiddenText(element)) hidden_texts_.push_back(BoxOf(element));
  });
  for (CJXQDFLR_ContentElement* path : ChooseCandidates(context, std::move(paths))) {
    std::optional<TextPicture> picture = TextPicture::Of(*path, kPathPixelsHigh);
    if (!picture) continue;
    // The paper is left out, as its white would raise the mean and let darker ink pass as pale.
    StretchLightBitmapContrast(picture->on_white.bitmap, /*count_white=*/false);
    widths_.push_back(picture->source.width());
    pictures_.push_back(std::move(*picture));
  }
}

void PathTextReader::ReadNextBatch() {
  const auto batch = std::span(pictures_).subspan(next_, CountNextBatch(std::span(widths_).subspan(next_)));
  // Moves on before the model runs, so a batch that fails is not tried again.
  next_ += batch.size();
  CJXQDF_LineOCR_Module& model = *ModelsOf(context_).line_ocr;
  // A picture alone may be too wide for the model. This call cuts it into slices, where the batch
  // call would refuse it.
  if (batch.size() == 1) {
    if (auto reading = RecognizeTextLineWithBoxes(batch[0].on_white.bitmap, model)) Judge(batch[0], *reading);
    return;
  }
  std::vector<const CJXQ_DIBitmap*> lines;
  for (const TextPicture& picture : batch) lines.push_back(&picture.on_white.bitmap);
  if (auto readings = RecognizeTextLinesBatch(lines, model)) {
    for (size_t i = 0; i < batch.size(); ++i) Judge(batch[i], (*readings)[i]);
  }
}

// Invisible text over a path tells that it is text, so less is asked of its reading.
void PathTextReader::Judge(const TextPicture& picture, LineReading& reading) {
  if (!AcceptSingleGlyphOcr(picture.on_white.bitmap, reading, *GetGlyphOcrModule(context_))) return;
  const bool is_text = IsPathCoveredByHiddenText(*picture.element);
  if ((is_text || IsOcrTextPlausible(reading.text, /*lenient=*/false)) &&
      AcceptLineOcrResult(reading, {.lenient = is_text})) {
    picture.Attach(reading, AsPathElement(picture.element)->GetPartList());
  }
}

bool PathTextReader::IsPathCoveredByHiddenText(const CJXQDFLR_ContentElement& path) {
  const CJXQDFLR_Rect box = BoxOf(path);
  // Each path costs as much as there are hidden texts. Once the budget refuses, the path counts as
  // not covered, and Judge asks more of its reading.
  return context_.budget.Spend(std::ssize(hidden_texts_)) &&
         std::ranges::any_of(hidden_texts_, [&](const CJXQDFLR_Rect& text) {
           return box.Intersects(text) && box.NearlyContains(text, kCovered);
         });
}

}  // namespace layout
