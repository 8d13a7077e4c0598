// One line for each page object. The objects of a form follow it, one level deeper; all coordinates are those
// of the page's user space.

#include <cstdio>
#include <string>

#include "host/command_line/json.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/verbs.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace host {
namespace {

// An empty list is the sign that no separator is needed, so elements must not be empty themselves.
void AddToList(std::string& list, std::string_view element) {
  list.append(list.empty() ? "" : ", ").append(element);
}

// The names stand in the order of the enumerators from Text on, since the difference to Text is
// the index. A type beyond Form would read past the array.
std::string_view KindName(pdf::PageObjectType type) {
  constexpr std::string_view kNames[] = {"text", "path", "image", "shading", "form"};
  return kNames[static_cast<int>(type) - static_cast<int>(pdf::PageObjectType::Text)];
}

std::string TextFields(const CJXQPDF_TextObject& text, const CJXQ_Matrix& to_page) {
  // Points go through the text's own matrix first and then to the page. The e and f of the product
  // are where the text's origin lands, which is printed as "origin".
  const CJXQ_Matrix matrix = text.GetTextMatrix() * to_page;
  std::string origins;
  for (int i = 0; i < text.CountItems(); ++i) {
    const pdf::TextItemInfo item = text.GetItemInfo(i);
    // Kerning entries share the list with the glyphs but draw nothing, so "glyphs" can have fewer
    // points than the text has items.
    if (item.code != pdf::kKerningCode) AddToList(origins, JsonPoint(matrix.Transform(item.origin)));
  }
  return JsonField("text", JsonString(text.GetUnicodeText())) +
         JsonField("origin", JsonPoint({matrix.e, matrix.f})) +
         JsonField("size", JsonNumber(matrix.TransformDistance(text.GetFontSize()))) +
         JsonField("mode", std::to_string(static_cast<int>(text.text_state->render_mode))) +
         JsonField("glyphs", "[" + origins + "]");
}

// "ops" has a letter for each point, as in content: m, l or c; and an h where a figure is closed.
std::string PathFields(const CJXQPDF_PathObject& path, const CJXQ_Matrix& to_page) {
  // Indexed by the fill rule's value. The words carry their own quotation marks because null has
  // to stand in the JSON without them.
  constexpr std::string_view kFillRules[] = {"null", "\"evenodd\"", "\"nonzero\""};
  const CJXQ_Matrix matrix = path.matrix * to_page;
  std::string operators, points;
  for (const CJXQ_PathPoint& point : path.path.GetPoints()) {
    // A triangle whose third point closes it gives "mllh" with three points, so "ops" can be
    // longer than "points".
    operators += point.kind == pdf::PointKind::Move ? 'm' : point.kind == pdf::PointKind::Line ? 'l' : 'c';
    if (point.close) operators += 'h';
    AddToList(points, JsonPoint(matrix.Transform(point.position())));
  }
  return JsonField("fill", kFillRules[static_cast<int>(path.fill_rule)]) +
         JsonField("stroke", path.stroke ? "true" : "false") + JsonField("ops", '"' + operators + '"') +
         JsonField("points", "[" + points + "]");
}

std::string ImageFields(const CJXQPDF_Image& image) {
  return JsonField("width", std::to_string(image.width())) +
         JsonField("height", std::to_string(image.height()));
}

// Prints a form's line before it goes down into the form, so the depth alone tells the reader
// which objects belong to which form.
void PrintObjects(const CJXQPDF_PageObjects& objects, const CJXQ_Matrix& to_page, int depth) {
  for (const auto& object : objects.GetObjects()) {
    std::string line = std::string("{\"kind\": \"").append(KindName(object->GetType())).append("\"");
    line += JsonField("depth", std::to_string(depth)) +
            JsonField("box", JsonBox(to_page.TransformRect(object->GetPaintedBox())));
    // Shadings and forms have no fields beyond kind, depth and box.
    if (object->IsText()) line += TextFields(*object->AsText(), to_page);
    if (object->IsPath()) line += PathFields(*object->AsPath(), to_page);
    if (object->IsImage()) line += ImageFields(*object->AsImage()->image);
    std::puts(line.append("}").c_str());
    if (const CJXQPDF_FormObject* form = object->AsForm()) {
      // The form's matrix stands on the left, since its objects are in the form's coordinates and
      // have to pass through it before whatever leads to the page. Forms within forms gather their
      // matrices this way.
      PrintObjects(*form->form, form->matrix * to_page, depth + 1);
    }
  }
}

}  // namespace

void RunObjects(const Arguments& arguments) {
  const OpenedDocument opened(arguments.Operands()[0], arguments);
  CJXQPDF_Document& document = opened.Document();
  const int index = opened.PageIndex(arguments.Operands()[1]);
  CJXQPDF_Page page;
  page.Load(&document, document.GetPage(index), /*create_render_cache=*/false);
  page.ParseContent();
  // The page's own objects are in its user space already, so nothing is transformed at depth 0.
  PrintObjects(page, {}, 0);
  // Comes after the printing, so that the objects that were read are still put out before the verb
  // fails.
  if (page.HasLostContent()) opened.FailIfIncomplete({&index, 1});
}

}  // namespace host
