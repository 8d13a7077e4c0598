#pragma once

#include <memory>

#include "editors/page_elements/element_session.h"
#include "graphics/bitmap/fwd.h"

namespace editors {

enum class LengthUnit { Point = 0, Inch, Millimetre, Centimetre, Pica, PercentOfPage = 10 };

struct BackgroundSettings {
  PageRange pages = {};

  // Fills the page with the colour unless there is a picture.
  std::shared_ptr<const CJXQ_DIBSource> picture = {};
  std::array<float, 3> color = {1, 1, 1};

  // A positive scale starts from a picture's natural size, a negative one from the size that fits the page.
  // For a colour it starts from the page.
  float scale = 1;
  int rotation = 0;  // degrees, counter-clockwise, on the page as seen
  float opacity = 1;
  Horizontal horizontal = Horizontal::Centre;
  Vertical vertical = Vertical::Centre;
  CJXQ_PointF offset = {};  // inwards from the edge
  LengthUnit unit = LengthUnit::Point;
  bool on_screen = true;
  bool on_print = true;

  // These travel with the document. A picture from a JPEG file is stored as one; `on_top` has no effect.
  std::u16string source_file = {};
  std::u16string page_range_text = {};
  bool on_top = false;
};

}  // namespace editors

class CVQZ_PdfPageBackgroundEditor final : public editors::ElementEditor<editors::BackgroundSettings> {
 public:
  explicit CVQZ_PdfPageBackgroundEditor(std::shared_ptr<editors::PageSource> source)
      : ElementEditor(std::move(source), editors::kBackgrounds) {}

  int CheckSettings(const editors::BackgroundSettings& settings) override;
  std::string WriteSettingsXml(const editors::BackgroundSettings& settings) const override;

 private:
  editors::UndoItem Build(const editors::BackgroundSettings& settings, OldElements old_elements) override;
};
