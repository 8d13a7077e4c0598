#pragma once

// Small operations that editors and forms share.

#include <memory>
#include <string_view>
#include <vector>

#include "base/byte_string.h"
#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

class CJXQ_XMLElement;

namespace pdf {

struct PixelBox {
  int x = 0, y = 0, width = 0, height = 0;
  bool operator==(const PixelBox&) const = default;
};

}  // namespace pdf

// These normalise the rectangle first, but not afterwards.
void FloatRectInflate(CJXQ_FloatRect& rect, float dx, float dy);
void FloatRectDeflate(CJXQ_FloatRect& rect, float dx, float dy);
void FloatRectDeflateSides(CJXQ_FloatRect& rect, float left, float bottom, float right, float top);

// Boxes that lie apart give a negative size.
void IntRectIntersect(pdf::PixelBox& box, const pdf::PixelBox& other);

// As a text is cut into lines: a separator at the end starts no further piece.
std::vector<CJXQ_WideString> SplitWideText(std::u16string_view text, char16_t separator);

// Empty if there is no such attribute.
CJXQ_WideString XmlGetAttrValue(const CJXQ_XMLElement& element, std::string_view name);

// For what stands where an action may: a bare destination is a "GoTo".
CJXQ_ByteString ActionGetType(const CJXQPDF_Object& action);
CJXQ_WideString ActionGetJavaScript(const CJXQPDF_Object& action);

// Hands the object to the caller; null if it is not in the list.
std::unique_ptr<CJXQPDF_PageObject> RemovePageObject(CJXQPDF_PageObjects& objects,
                                                     const CJXQPDF_PageObject& object);
