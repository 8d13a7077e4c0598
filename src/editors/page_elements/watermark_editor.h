#pragma once

#include <memory>

#include "editors/page_elements/element_session.h"
#include "editors/page_elements/text_look.h"
#include "graphics/bitmap/fwd.h"

namespace editors {

class ElementForms;

enum class Tiling { None = 0, Grid = 1, Rows = 3 };

struct WatermarkSettings {
  PageRange pages = {};

  // A picture, if there is one, else text in lines.
  std::shared_ptr<const CJXQ_DIBSource> picture = {};
  std::u16string text = {};
  TextStyle style = {};

  float rotation = 0;  // degrees, counter-clockwise, on the page as seen
  float scale = 1;
  bool is_relative = false;  // the scale is a share of the page, else of the natural size
  float opacity = 1;
  Horizontal horizontal = Horizontal::Centre;
  Vertical vertical = Vertical::Centre;
  CJXQ_PointF offset = {};         // to the right and up
  bool offset_in_percent = false;  // of the page, else in points

  Tiling tiling = Tiling::None;
  CJXQ_PointF interval = {};  // between the copies of a grid
  int rows = 1;

  bool on_screen = true;
  bool on_print = true;
  // An annotation that is printed in the same size and place whatever the paper.
  bool fixed_print = false;

  // These only travel with the document: watermarks lie in front of all else.
  bool on_top = true;
  std::string custom_info = {};
};

}  // namespace editors

class CVQZ_PdfPageWatermarkEditor final : public editors::ElementEditor<editors::WatermarkSettings> {
 public:
  explicit CVQZ_PdfPageWatermarkEditor(std::shared_ptr<editors::PageSource> source)
      : ElementEditor(std::move(source), editors::kWatermarks) {}

  bool AddPageElements(const editors::WatermarkSettings& settings) override;
  int CheckSettings(const editors::WatermarkSettings& settings) override;
  // The width of the widest line of text in points, before it is scaled and turned.
  float MeasureText(const editors::WatermarkSettings& settings);
  std::string WriteSettingsXml(const editors::WatermarkSettings& settings) const override;

 private:
  editors::UndoItem Build(const editors::WatermarkSettings& settings, OldElements old_elements) override;
  editors::UndoItem RemoveOtherElements() override;
};
