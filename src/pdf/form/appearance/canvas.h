#pragma once

// Where a control is drawn: the screen while it is used, or the content of its stored appearance. Each
// control is drawn once, for both.

#include <array>
#include <map>
#include <span>
#include <string>

#include "base/scope_exit.h"
#include "graphics/raster/path_data.h"
#include "pdf/edit/font_map.h"
#include "pdf/form/appearance/text_runs.h"
#include "pdf/form/appearance/widget_color.h"
#include "pdf/writing/content_text.h"

namespace pdf {

// Returns a line through the corners, which is closed where a fill needs it.
CJXQ_PathData PolygonPath(std::span<const CJXQ_PointF> corners);
inline CJXQ_PathData PolygonPath(std::initializer_list<CJXQ_PointF> corners) {
  return PolygonPath(std::span(corners.begin(), corners.size()));
}

struct LineStyle {
  float width = 1;
  std::array<float, 2> dash{};  // dash and gap; all zero: a solid line
  float phase = 0;
  bool is_round = false;  // at its ends and corners
};

class Canvas {
 public:
  virtual ~Canvas() = default;

  // Returns whether it shows what only the screen does, such as the caret.
  virtual bool IsScreen() const = 0;

  // What is transparent draws nothing.
  virtual void Fill(const CJXQ_PathData& path, const DeviceColor& color,
                    FillRule rule = FillRule::Winding) = 0;
  virtual void Stroke(const CJXQ_PathData& path, const DeviceColor& color, const LineStyle& line) = 0;
  virtual void Text(std::span<const TextRun> runs, IJXQ_Edit_FontMap& fonts, const DeviceColor& color) = 0;

  // Until the returned object is destroyed, only what lies inside the rectangle shows.
  auto Clip(const CJXQ_FloatRect& rect) {
    PushClip(rect);
    return base::ScopeExit([this] { PopClip(); });
  }

  void FillRect(const CJXQ_FloatRect& rect, const DeviceColor& color);

  uint8_t alpha = UINT8_MAX;  // of what is drawn next, on the screen

 private:
  virtual void PushClip(const CJXQ_FloatRect& rect) = 0;
  virtual void PopClip() = 0;
};

// The content of an appearance, and the resources that it names.
class ContentCanvas final : public Canvas {
 public:
  bool IsScreen() const override { return false; }
  void Fill(const CJXQ_PathData& path, const DeviceColor& color, FillRule rule = FillRule::Winding) override;
  void Stroke(const CJXQ_PathData& path, const DeviceColor& color, const LineStyle& line) override;
  void Text(std::span<const TextRun> runs, IJXQ_Edit_FontMap& fonts, const DeviceColor& color) override;
  void Form(std::string_view name, const CJXQPDF_Stream& form, const CJXQ_Matrix& placement);

  // Marks the text of a field, which other programs replace when they fill it (ISO 32000-1, 12.7.3.3).
  auto MarkFieldText() {
    content_.Raw("/Tx BMC\n");
    return base::ScopeExit([this] { content_.Raw("EMC\n"); });
  }

  const std::string& content() const { return content_.text(); }
  const std::map<std::string, FontPtr>& fonts() const { return fonts_; }
  const std::map<std::string, const CJXQPDF_Stream*>& forms() const { return forms_; }

 private:
  void PushClip(const CJXQ_FloatRect& rect) override;
  void PopClip() override { content_.Raw("Q\n"); }

  ContentText content_{NumberFormat::Short};
  std::map<std::string, FontPtr> fonts_;
  std::map<std::string, const CJXQPDF_Stream*> forms_;
};

}  // namespace pdf
