// Marked content that its producer calls an artifact of the whole page (ISO 32000-1, 14.8.2.2).

#include "layout/elements/artifact_marks.h"
#include "layout/processors/watermarks/watermark_output.h"
#include "layout/processors/watermarks/watermark_rule.h"
#include "pdf/core/objects/object.h"

namespace layout {
namespace {

bool IsNamed(const CJXQPDF_Dictionary& properties, std::string_view key, std::string_view name) {
  const CJXQPDF_Object* value = properties.GetDirectObjectFor(key);
  return value && value->IsName() && properties.GetConstStringFor(key) == name;
}

bool IsAttachedToAllEdges(const CJXQPDF_Dictionary& properties) {
  const CJXQPDF_Array* edges = properties.GetArrayFor("Attached");
  if (!edges || edges->size() != 4) return false;
  const auto has = [&](std::string_view edge) {
    for (size_t i = 0; i < edges->size(); ++i) {
      if (edges->GetConstStringAt(i) == edge) return true;
    }
    return false;
  };
  return has("Top") && has("Bottom") && has("Left") && has("Right");
}

bool IsPageArtifact(const CJXQDFLR_ContentElement& element) {
  const CJXQPDF_Dictionary* properties = GetArtifactProperties(element.GetPageObject());
  return properties && IsNamed(*properties, "Type", "Pagination") &&
         !IsNamed(*properties, "Subtype", "Header") && !IsNamed(*properties, "Subtype", "Footer") &&
         IsAttachedToAllEdges(*properties);
}

// They fill the page, from edge to edge and in the middle, and there is text on them.
bool PaginationArtifactsCoverPage(const CJXQDFLR_Rect& page, ElementSpan artifacts, ElementSpan others) {
  constexpr float kMostOfPage = 0.8f;
  constexpr int kCells = 3;
  const CJXQDFLR_Rect box = BoxOf(artifacts);
  if (others.empty() || kMostOfPage * page.Area() > box.Area()) return false;
  if (!std::ranges::any_of(
          others, [&](const auto* element) { return element->IsText() && BoxOf(*element).Intersects(box); }))
    return false;
  const float width = box.Width() / kCells, height = box.Height() / kCells;
  for (int cell = 0; cell < kCells * kCells; ++cell) {
    const float left = box.left + width * static_cast<float>(cell % kCells);
    const float bottom = box.bottom + height * static_cast<float>(cell / kCells);
    const CJXQDFLR_Rect part{left, left + width, bottom, bottom + height};
    if (!std::ranges::any_of(artifacts,
                             [&](const auto* element) { return BoxOf(*element).Intersects(part); }))
      return false;
  }
  return true;
}

}  // namespace

bool RecognizePaginationArtifactWatermark(ExaminedLeaf& leaf) {
  if (leaf.context().options.reduced_analysis) return false;
  // They must all be painted before everything else.
  const auto end = std::ranges::find_if_not(leaf.painted, [](const auto* e) { return IsPageArtifact(*e); });
  const ElementSpan artifacts(leaf.painted.begin(), end), others(end, leaf.painted.end());
  if (artifacts.empty() || std::ranges::any_of(others, [](const auto* e) { return IsPageArtifact(*e); }))
    return false;
  const CJXQDFLR_Rect page = leaf.page.United(BoxOf(leaf.painted));
  if (!PaginationArtifactsCoverPage(page, artifacts, others)) return false;
  MarkWatermark(leaf.element, {ElementList(artifacts.begin(), artifacts.end())});
  return true;
}

}  // namespace layout
