#pragma once

// Tiny pages of real page objects, for layout rules:
//
//   TestPage page(595, 842, Edition::Lite);
//   page.Text("Region   2021", {.x = 100, .y = 80, .angle = 90});
//   page.Box({90, 110, 70, 200}, {.fill = std::nullopt, .stroke = 0x0000FF});
//
//   page.Recognize().rotation      // after the whole job
//   page.Elements()                // or, without any step, one element for each object
//
// Draw first: the first question makes the page. Places are in its user space, colours 0xRRGGBB.

#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "layout/elements/element_access.h"
#include "layout/elements/text_element.h"
#include "testing/pdf_builder.h"

namespace test {

struct TextStyle {
  float x = 0, y = 0;  // where the baseline begins
  float size = 10;
  float angle = 0;  // degrees, counter-clockwise
  // A standard font, or a name given to AddFont. Courier's glyphs are all 0.6 of the size wide.
  std::string_view font = "Courier";
  uint32_t color = 0;
  float opacity = 1;
};

struct PathStyle {
  std::optional<uint32_t> fill = 0;
  std::optional<uint32_t> stroke = std::nullopt;
  float line_width = 1;
  float opacity = 1;
};

class TestPage {
 public:
  explicit TestPage(float width = 200, float height = 200, layout::Edition edition = layout::Edition::Full);
  ~TestPage();

  layout::CJXQDFLR_RecognizeOptions options;
  PdfBuilder pdf;            // for objects that resources refer to
  std::string page_entries;  // such as "/Rotate 90"

  // ---- Drawing. Each call paints one object, unless it says otherwise.

  // UTF-8, within the Western code page.
  void Text(std::string_view text, const TextStyle& style = {});
  // Lines as typed, the first at the style's place and 1.2 sizes apart. Two or more spaces part objects.
  void Typewriter(std::initializer_list<std::string_view> lines, const TextStyle& style);
  // Text in any script of the basic plane, each character as wide as the size. Vertical text hangs from the
  // style's place.
  void Ideographs(std::u16string_view text, const TextStyle& style, bool vertical = false);

  void Box(const layout::CJXQDFLR_Rect& box, const PathStyle& style = {});
  void Line(CJXQ_PointF from, CJXQ_PointF to, float width = 1, uint32_t color = 0);
  void Path(std::string_view construction, const PathStyle& style = {});  // "0 0 m 5 9 l 9 0 l h"

  void Image(const layout::CJXQDFLR_Rect& box, uint32_t color = 0);
  // Rows from the top: '#' is black, 'r', 'g' and 'b' are red, green and blue, all else is white.
  void Image(const layout::CJXQDFLR_Rect& box, std::initializer_list<std::string_view> rows);

  // Any content, between "q" and "Q".
  void Draw(std::string_view content);
  // `category` is such as "XObject"; `object` a reference or a direct object.
  void AddResource(std::string_view category, std::string_view name, std::string_view object);
  void AddFont(std::string_view name, std::string_view dictionary) { AddResource("Font", name, dictionary); }

  // ---- Asking

  CJXQPDF_Page& page();
  std::string File() const;

  // A context in which no step has run, with the links of all objects in painting order; forms are opened.
  layout::CJXQDFLR_RecognizeContext& context();
  layout::CJXQDFLR_PageObjectElement& Link(size_t index);
  // New elements in that context, without an owner. A missing object, or one of another kind, throws.
  layout::CJXQDFLR_ContentElement& Element(size_t index);
  layout::CJXQDFLR_TextElement& TextElement(size_t index, layout::CJXQDFLR_IntRange range = {});
  layout::ElementList Elements();

  struct Result {
    int rotation;
    layout::CJXQDFLR_StructureElement* root;  // lives until the next call
  };
  // Runs the edition's whole pipeline, in a context of its own; throws if that fails.
  Result Recognize();

 private:
  struct Loaded;

  bool HasFont(std::string_view name) const;
  std::string Opacity(float opacity);
  void DrawText(std::string_view font, std::string_view codes, const TextStyle& style);
  void DrawImage(const layout::CJXQDFLR_Rect& box, size_t width, std::string_view rgb);
  Loaded& Load();

  const float width_, height_;
  std::string content_;
  std::vector<std::array<std::string, 3>> resources_;  // category, name, object
  std::unique_ptr<Loaded> loaded_;
};

}  // namespace test
