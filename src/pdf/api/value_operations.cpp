/*
 * Free functions that change rectangles and boxes in place, cut text, read XML attributes and
 * actions, and take objects off a page. They keep no state between calls. Inflating is deflating
 * by negative amounts, and both end in FloatRectDeflateSides.
 */
#include "pdf/api/value_operations.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/xml_reader.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/page_objects.h"

void FloatRectInflate(CJXQ_FloatRect& rect, float dx, float dy) { FloatRectDeflate(rect, -dx, -dy); }

void FloatRectDeflate(CJXQ_FloatRect& rect, float dx, float dy) {
  FloatRectDeflateSides(rect, dx, dy, dx, dy);
}

void FloatRectDeflateSides(CJXQ_FloatRect& rect, float left, float bottom, float right, float top) {
  // The margins go by side, so with left and right swapped a positive one would widen the
  // rectangle.
  rect.Normalize();
  rect =
      CJXQ_FloatRect::FromCorners(rect.left + left, rect.bottom + bottom, rect.right - right, rect.top - top);
}

void IntRectIntersect(pdf::PixelBox& box, const pdf::PixelBox& other) {
  const auto intersect = [](int& start, int& size, int other_start, int other_size) {
    // The sums are 64-bit because start + size may pass INT_MAX. For 0 to 10 and 15 to 25, end is
    // 10 and start becomes 15, so the size is -5.
    const int64_t end = std::min(int64_t{start} + size, int64_t{other_start} + other_size);
    start = std::max(start, other_start);
    size = base::ToIntClamped(static_cast<double>(end - start));
  };
  intersect(box.x, box.width, other.x, other.width);
  intersect(box.y, box.height, other.y, other.height);
}

std::vector<CJXQ_WideString> SplitWideText(std::u16string_view text, char16_t separator) {
  std::vector<CJXQ_WideString> pieces;
  // "a,,b," gives "a", "" and "b": after "b" the start equals the text's size and the loop stops.
  // Empty text gives no pieces.
  for (size_t start = 0; start < text.size(); start += pieces.back().size() + 1) {
    pieces.emplace_back(text.substr(start, text.find(separator, start) - start));
  }
  return pieces;
}

CJXQ_WideString XmlGetAttrValue(const CJXQ_XMLElement& element, std::string_view name) {
  return element.GetAttrValue(name).value_or(CJXQ_WideString());
}

CJXQ_ByteString ActionGetType(const CJXQPDF_Object& action) {
  const CJXQPDF_Object* direct = action.GetDirect();
  if (!direct) return {};
  if (direct->IsString() || direct->IsName() || direct->IsArray()) return "GoTo";
  return direct->IsDictionary() ? direct->GetDict()->GetStringFor("S") : CJXQ_ByteString();
}

CJXQ_WideString ActionGetJavaScript(const CJXQPDF_Object& action) {
  return ActionGetType(action) == "JavaScript" ? ActionGetJavaScript(action.GetDict()) : CJXQ_WideString();
}

std::unique_ptr<CJXQPDF_PageObject> RemovePageObject(CJXQPDF_PageObjects& objects,
                                                     const CJXQPDF_PageObject& object) {
  const std::optional<size_t> index = objects.GetObjectIndex(&object);
  if (!index) return nullptr;
  // The object is unregistered while the list still owns it.
  objects.UnregisterObject(&object);
  return objects.RemoveObject(*index);
}
