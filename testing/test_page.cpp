/*
 * Turns drawing calls into PDF content and resource text, builds a real file from them and opens
 * it for layout tests. The painting calls all end in Draw, which appends to one content string,
 * while fonts, images and opacities gather in a resource list. The first request for the page goes
 * through Load, which builds the file and parses its last page once; from then on Draw throws. The
 * context and Recognize share that parsed page, but the job of Recognize works apart from the
 * context.
 */
#include "testing/test_page.h"

#include <map>
#include <stdexcept>

#include "base/code_page.h"
#include "layout/elements/element_factory.h"
#include "layout/job/page_context.h"
#include "pdf/page/page.h"
#include "pdf/page/page_object.h"
#include "testing/test_document.h"

namespace test {
namespace {

using layout::CJXQDFLR_Rect;

constexpr float kCourierAdvance = 0.6f, kLinePitch = 1.2f;  // in font sizes

// PDF numbers have no exponents, so the fixed notation of to_string matters. The blank after each
// number lets an operator follow at once.
std::string Numbers(std::initializer_list<float> numbers) {
  std::string text;
  for (const float number : numbers) text += std::to_string(number) + " ";
  return text;
}

std::string RgbBytes(uint32_t color) {
  return {static_cast<char>(color >> 16), static_cast<char>(color >> 8), static_cast<char>(color)};
}

std::string Color(uint32_t color) {
  return Numbers({(color >> 16 & 0xFF) / 255.0f, (color >> 8 & 0xFF) / 255.0f, (color & 0xFF) / 255.0f});
}

// A hexadecimal string needs no escapes for parentheses or backslashes. Bytes from 0x80 up must be
// read as unsigned, or sign extension would print more than two digits.
std::string Hex(std::string_view bytes) {
  std::string text = "<";
  for (const unsigned char byte : bytes) text += CJXQ_ByteString::Format("%02X", byte);
  return text + ">";
}

std::string StandardFont(std::string_view name) {
  // These two fonts have built-in encodings of their own. The others get WinAnsiEncoding so that
  // their codes mean what Text encodes.
  const bool is_symbolic = name == "Symbol" || name == "ZapfDingbats";
  return "<</Type/Font/Subtype/Type1/BaseFont/" + std::string(name) +
         (is_symbolic ? ">>" : "/Encoding/WinAnsiEncoding>>");
}

// Codes are UTF-16 units; installed faces supply the glyphs.
std::string CjkFont(PdfBuilder& pdf, bool vertical) {
  const std::string codes = "1 begincodespacerange <0000> <FFFF> endcodespacerange ";
  std::string to_unicode = codes + "256 beginbfrange\n";
  // A range may only count up in its last byte, so there is one for each high byte: row 0x4E maps
  // 4E00 to 4EFF onto the same values.
  for (int row = 0; row < 256; ++row) {
    to_unicode += CJXQ_ByteString::Format("<%02X00> <%02XFF> <%02X00>\n", row, row, row);
  }
  return std::string("<</Type/Font/Subtype/Type0/BaseFont/SimSun/Encoding/Identity-") +
         (vertical ? "V" : "H") + "/ToUnicode " + pdf.AddStream("", to_unicode + "endbfrange") +
         "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/SimSun/W[0 65535 1000]"
         "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
         "/FontDescriptor<</FontName/SimSun/Flags 4/FontBBox[0 -120 1000 880]>>>>]>>";
}

// Walks the objects depth first, with one counter for all levels. A text, a form with two paths
// and another text get 0, -1, 1, 2 and 3. Forms take no number, so the numbers match the places in
// object_links if that list starts empty.
void AddLinks(const layout::LinkRef& parent, int& next_index) {
  layout::CJXQDFLR_RecognizeContext& context = parent->GetRecognizeContext();
  const CJXQPDF_PageObjects* objects = parent->GetObjectHolder();
  for (size_t i = 0; objects && i < objects->CountObjects(); ++i) {
    CJXQPDF_PageObject& object = *objects->GetObjectAtIndex(i);
    const layout::LinkRef link = CreatePageObjectElement(parent, object, object.IsForm() ? -1 : next_index++);
    (object.IsForm() ? context.form_links : context.object_links).push_back(link);
    if (object.IsForm()) AddLinks(link, next_index);
  }
}

}  // namespace

// Members are destroyed in reverse order, so the job and the context go before the page, and the
// page before the document it was loaded from.
struct TestPage::Loaded {
  explicit Loaded(std::string file) : document(std::move(file)) {
    // File adds the drawn page after any pages that the test has put into pdf, so it is the last.
    page.Load(document.get(), document->GetPage(document->GetPageCount() - 1));
    page.ParseContent({});
  }

  TestDocument document;
  CJXQPDF_Page page;
  layout::ContextRef context;
  std::unique_ptr<layout::IJXQDFLR_Context> job;
};

TestPage::TestPage(float width, float height, layout::Edition edition) : width_(width), height_(height) {
  options.version = edition;
}

TestPage::~TestPage() = default;

// ---- Drawing

void TestPage::Draw(std::string_view content) {
  if (loaded_) throw std::logic_error("the page has been made already");
  // q and Q keep the colours, line width, opacity and matrix of one call out of the next.
  content_ += "q " + std::string(content) + " Q\n";
}

void TestPage::AddResource(std::string_view category, std::string_view name, std::string_view object) {
  resources_.push_back({std::string(category), std::string(name), std::string(object)});
}

bool TestPage::HasFont(std::string_view name) const {
  return std::ranges::any_of(resources_,
                             [name](const auto& entry) { return entry[0] == "Font" && entry[1] == name; });
}

std::string TestPage::Opacity(float opacity) {
  if (opacity == 1) return {};
  const std::string name = "Opacity" + std::to_string(resources_.size());
  AddResource("ExtGState", name, "<</ca " + Numbers({opacity}) + "/CA " + Numbers({opacity}) + ">>");
  return "/" + name + " gs ";
}

void TestPage::DrawText(std::string_view font, std::string_view codes, const TextStyle& style) {
  // The text matrix turns about the start of the baseline: 90 degrees gives 0 1 -1 0, so the text
  // runs upwards from there.
  const float cos = std::cos(base::DegreesToRadians(style.angle));
  const float sin = std::sin(base::DegreesToRadians(style.angle));
  Draw(Opacity(style.opacity) + Color(style.color) + "rg BT /" + std::string(font) + " " +
       Numbers({style.size}) + "Tf " + Numbers({cos, sin, -sin, cos, style.x, style.y}) + "Tm " + Hex(codes) +
       " Tj ET");
}

void TestPage::Text(std::string_view text, const TextStyle& style) {
  if (!HasFont(style.font)) AddFont(style.font, pdf.Add(StandardFont(style.font)));
  DrawText(style.font, CodePageEncode(base::kWesternCodePage, CJXQ_WideString::FromUTF8(text)), style);
}

void TestPage::Typewriter(std::initializer_list<std::string_view> lines, const TextStyle& style) {
  CJXQ_Matrix to_page;
  // Grid steps are scaled first, then turned about the start of the first line, then moved there.
  // The negative height makes rows run downwards. At size 10 from 100, 80 without an angle, column
  // 4 of row 1 lands at 124, 68.
  to_page.Scale(kCourierAdvance * style.size, -kLinePitch * style.size);
  to_page.Rotate(base::DegreesToRadians(style.angle));
  to_page.Translate(style.x, style.y);
  float row = 0;
  for (const std::string_view line : lines) {
    for (size_t begin = line.find_first_not_of(' '); begin != line.npos;) {
      // Without another double space find returns npos, and the text runs to the end of the line.
      // "ab  cd e" gives "ab" at column 0 and "cd e" at column 4.
      const size_t end = std::min(line.find("  ", begin), line.size());
      // Columns count characters, not bytes, so an accented letter further left doesn't shift this
      // text.
      const float column = static_cast<float>(CJXQ_WideString::FromUTF8(line.substr(0, begin)).size());
      const CJXQ_PointF place = to_page.Transform({column, row});
      TextStyle placed = style;
      placed.x = place.x;
      placed.y = place.y;
      Text(line.substr(begin, end - begin), placed);
      begin = line.find_first_not_of(' ', end);
    }
    ++row;
  }
}

void TestPage::Ideographs(std::u16string_view text, const TextStyle& style, bool vertical) {
  const std::string_view font = vertical ? "IdeographsV" : "IdeographsH";
  if (!HasFont(font)) AddFont(font, pdf.Add(CjkFont(pdf, vertical)));
  std::string codes;
  for (const char16_t unit : text) codes += {static_cast<char>(unit >> 8), static_cast<char>(unit)};
  DrawText(font, codes, style);
}

void TestPage::Path(std::string_view construction, const PathStyle& style) {
  const char* const painting = style.fill ? (style.stroke ? " B" : " f") : (style.stroke ? " S" : " n");
  // Colours and width come first, because PDF allows no such operators between the construction of
  // a path and its painting. A missing colour is written as black, which the painting operator
  // then leaves unused.
  Draw(Opacity(style.opacity) + Color(style.fill.value_or(0)) + "rg " + Color(style.stroke.value_or(0)) +
       "RG " + Numbers({style.line_width}) + "w " + std::string(construction) + painting);
}

void TestPage::Box(const CJXQDFLR_Rect& box, const PathStyle& style) {
  // re takes a corner and a size: a box from 90 to 110 and from 70 to 200 becomes 90 70 20 130.
  Path(Numbers({box.left, box.bottom, box.Width(), box.Height()}) + "re", style);
}

void TestPage::Line(CJXQ_PointF from, CJXQ_PointF to, float width, uint32_t color) {
  Path(Numbers({from.x, from.y}) + "m " + Numbers({to.x, to.y}) + "l",
       {.fill = std::nullopt, .stroke = color, .line_width = width});
}

// The height follows from the data: 18 bytes at width 2 make 3 rows. The width must not be 0.
void TestPage::DrawImage(const CJXQDFLR_Rect& box, size_t width, std::string_view rgb) {
  const std::string name = "Image" + std::to_string(resources_.size());
  AddResource("XObject", name,
              pdf.AddStream("/Subtype/Image/ColorSpace/DeviceRGB/BitsPerComponent 8/Width " +
                                std::to_string(width) + "/Height " + std::to_string(rgb.size() / 3 / width),
                            rgb));
  Draw(Numbers({box.Width(), 0, 0, box.Height(), box.left, box.bottom}) + "cm /" + name + " Do");
}

void TestPage::Image(const CJXQDFLR_Rect& box, uint32_t color) { DrawImage(box, 1, RgbBytes(color)); }

void TestPage::Image(const CJXQDFLR_Rect& box, std::initializer_list<std::string_view> rows) {
  const std::map<char, uint32_t> colors = {{'#', 0}, {'r', 0xFF0000}, {'g', 0x00FF00}, {'b', 0x0000FF}};
  std::string rgb;
  for (const std::string_view row : rows) {
    for (const char pixel : row) rgb += RgbBytes(colors.contains(pixel) ? colors.at(pixel) : 0xFFFFFF);
  }
  // The first row sets the width, so there must be at least one row, and the others must be as
  // long.
  DrawImage(box, rows.begin()->size(), rgb);
}

// ---- Asking

std::string TestPage::File() const {
  std::map<std::string, std::string> categories;
  for (const auto& [category, name, object] : resources_) categories[category] += "/" + name + " " + object;
  std::string resources;
  for (const auto& [category, entries] : categories) resources += "/" + category + "<<" + entries + ">>";

  // The page goes into a copy, so that repeated calls don't pile up pages in pdf.
  PdfBuilder file = pdf;
  file.AddPage(content_, "/MediaBox[" + Numbers({0, 0, width_, height_}) + "]/Resources<<" + resources +
                             ">>" + page_entries);
  return file.Build();
}

TestPage::Loaded& TestPage::Load() {
  if (!loaded_) loaded_ = std::make_unique<Loaded>(File());
  return *loaded_;
}

CJXQPDF_Page& TestPage::page() { return Load().page; }

layout::CJXQDFLR_RecognizeContext& TestPage::context() {
  layout::ContextRef& context = Load().context;
  // The options are handed over at the first call, so a test has to set them before it.
  if (!context) {
    context = layout::MakeCounted<layout::CJXQDFLR_RecognizeContext>(page(), options);
    int next_index = 0;
    AddLinks(CreatePageElement(*context), next_index);
  }
  return *context;
}

layout::CJXQDFLR_PageObjectElement& TestPage::Link(size_t index) { return *context().object_links.at(index); }

layout::CJXQDFLR_ContentElement& TestPage::Element(size_t index) {
  if (Link(index).GetType() == layout::LinkType::kText) return TextElement(index);
  return *CreateContentElementForPageObject(Link(index), nullptr);
}

layout::CJXQDFLR_TextElement& TestPage::TextElement(size_t index, layout::CJXQDFLR_IntRange range) {
  if (Link(index).GetType() != layout::LinkType::kText) throw std::runtime_error("the object is no text");
  return context().New<layout::CJXQDFLR_TextElement>(layout::LinkRef(&Link(index)), range, nullptr);
}

layout::ElementList TestPage::Elements() {
  layout::ElementList elements;
  for (size_t i = 0; i < context().object_links.size(); ++i) elements.push_back(&Element(i));
  return elements;
}

TestPage::Result TestPage::Recognize() {
  // Storing the job in Loaded keeps its result alive after the return. The assignment also
  // releases the job of an earlier call, and with it the root that call returned.
  const auto& job = Load().job = layout::CreatePageContext();
  layout::Status status = job->Start(&page(), &options);
  while (status == layout::kToBeContinued) status = job->Continue(nullptr);
  if (status != layout::kFinished) throw std::runtime_error("the layout job failed");
  return {job->GetOrientation(), job->GetResult()};
}

}  // namespace test
