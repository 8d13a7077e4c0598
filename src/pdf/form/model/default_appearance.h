#pragma once

// The "DA" of a form, field or free text: a scrap of content such as "/Helv 12 Tf 0 g".

#include <cstdint>
#include <string_view>

#include "base/byte_string.h"
#include "pdf/core/objects/device_color.h"

struct DAComponentMask {
  static constexpr unsigned kFont = 1;
  static constexpr unsigned kFillColor = 2;
  static constexpr unsigned kStrokeColor = 4;
  static constexpr unsigned kTextMatrix = 8;
  static constexpr unsigned kLeading = 16;
};

namespace pdf {

enum class DAPaint : bool { Fill, Stroke };

struct DAFont {
  CJXQ_ByteString key;  // among the font resources
  float size = 0;
};

}  // namespace pdf

class CJXQPDF_DAString {
 public:
  explicit CJXQPDF_DAString(std::string_view text = {}) : text_(text) {}

  const CJXQ_ByteString& DAStringGetText() const { return text_; }

  bool DAStringHasFont() const;
  pdf::DAFont DAStringGetFont() const;

  // Gray wins over RGB and that over CMYK, wherever they stand.
  bool DAStringHasColor(pdf::DAPaint paint) const;
  pdf::DeviceColor DAStringGetColor(pdf::DAPaint paint) const;
  uint32_t DAStringGetColorARGB(pdf::DAPaint paint) const;  // 0 without a colour
  CJXQ_ByteString DAStringGetColorOperation(pdf::DAPaint paint) const;

  // The components whose bits (DAComponentMask) are set, as written.
  CJXQ_ByteString DAStringComposeExcept(unsigned kept) const;

  // These drop all operators that are no components.
  void DAStringSetFont(std::string_view key, float size);
  void DAStringSetColorRGB(float red, float green, float blue, pdf::DAPaint paint);
  void DAStringSetLeading(float leading);

 private:
  void Replace(unsigned component, const std::string& operation);

  CJXQ_ByteString text_;
};
