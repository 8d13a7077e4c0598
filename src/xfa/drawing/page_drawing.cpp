/*
 * Turns laid-out boxes into the content stream and resources of a PDF page. DrawPage walks the
 * layout tree through AddBelow, DrawItem takes a single box, and both gather in a Content that
 * Finish makes into a page dictionary. ItemDrawing draws a box on a canvas of its own, in the
 * node's own space, and AddItem places the result by a matrix. Layout counts heights from the top
 * and PDF from the bottom, so AddItem flips them.
 */
#include "xfa/drawing/page_drawing.h"

#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/appearance/widget_appearance.h"

namespace xfa {

DrawnPage::DrawnPage(CJXQPDF_Document& pdf, std::unique_ptr<CJXQPDF_Dictionary> dictionary)
    : dictionary_(std::move(dictionary)) {
  // Loaded from a bare pointer, so the dictionary has to outlive the page: dictionary_ is declared
  // first and therefore destroyed last.
  page_.Load(&pdf, dictionary_.get());
}

struct PageDrawing::Content {
  CJXQ_PointF page_size;
  LayoutStatus where = kOnScreen;
  pdf::ContentText text{pdf::NumberFormat::Short};
  std::map<std::string, pdf::FontPtr> fonts = {};
  std::map<std::string, const CJXQPDF_Stream*> pictures = {};
};

namespace {

// From the space of a node, whose origin is its lower left corner, to that of its box. "rotate" turns against
// the clock.
CJXQ_Matrix TurnMatrix(int turns, Size size) {
  // One turn of a node 40 wide and 10 high sends its lower right corner (40, 0) to (10, 40), the
  // top right of a box 10 wide and 40 high.
  switch (turns) {
    case 1:
      return {0, 1, -1, 0, size.height, 0};
    case 2:
      return {-1, 0, 0, -1, size.width, size.height};
    case 3:
      return {0, -1, 1, 0, 0, size.width};
    default:
      return {};
  }
}

}  // namespace

void PageDrawing::AddItem(CXFA_ContentLayoutItem& item, Content& content) {
  CXFA_Node& node = item.GetFormNode();
  const Box place = item.GetItemRect(/*relative=*/false);
  // Each piece of a text that goes on over several pages is a window on all of it.
  const bool is_text = node.Is(XfaElement::kField) || node.Is(XfaElement::kDraw);
  const float above = is_text ? item.height_above : 0;
  const float height = is_text ? item.whole_height : item.box.height;
  const int turns = is_text ? QuarterTurns(node) : 0;
  const Size size = turns % 2 == 1 ? Size{height, place.width} : Size{place.width, height};

  pdf::ContentCanvas canvas;
  ItemDrawing::Window window;
  // A turned text gets no window, as its lines no longer run down the page; if it is too long, the
  // clip below cuts it.
  if (turns == 0 && height > place.height + kTolerance) window = {above, above + place.height};
  ItemDrawing(canvas, node, size, window, measure_, fonts_, pictures_, long_texts_).Draw();
  if (canvas.content().empty()) return;
  const float bottom = content.page_size.y - place.Bottom();
  content.text.Raw("q\n");
  if (height > place.height + kTolerance)
    content.text.Rect({place.x, bottom}, {place.width, place.height}).Clip(pdf::FillRule::Winding);
  CJXQ_Matrix to_page = TurnMatrix(turns, size);
  // Places the lower edge of the whole text, even where that lies below this piece. On a page 100
  // high, a piece at the top with 80 of 110 above it gets 100 - 0 + 80 - 110 = 70.
  to_page.Translate(place.x, content.page_size.y - place.y + above - height);
  content.text.WriteMatrix(to_page).Raw(canvas.content()).Raw("Q\n");
  // An entry already there stays, so one name must stand for the same font or picture on all
  // canvases of a page.
  content.fonts.insert(canvas.fonts().begin(), canvas.fonts().end());
  content.pictures.insert(canvas.forms().begin(), canvas.forms().end());
}

void PageDrawing::AddBelow(CXFA_LayoutItem& parent, Content& content) {
  for (CXFA_LayoutItem* item = parent.GetFirstChild(); item; item = item->GetNextSibling()) {
    if (CXFA_ContentLayoutItem* const box = item->AsContent(); box && box->IsShown(content.where))
      AddItem(*box, content);
    // Goes on below a box that is not shown, too. Parents come before their children and so lie
    // under them.
    AddBelow(*item, content);
  }
}

std::unique_ptr<DrawnPage> PageDrawing::Finish(const Content& content) {
  auto page = NewPdfDictionary();
  page->SetNameFor("Type", "Page");
  page->SetRectFor("MediaBox", {0, content.page_size.x, 0, content.page_size.y});
  auto resources = NewPdfDictionary();
  for (const auto& [name, font] : content.fonts) {
    resources->GetOrCreateDictFor("Font")->SetFor(
        name, pdf::ReferenceToFont(pdf_, *font->GetFontDict(), pdf::FontAccess::Read));
  }
  for (const auto& [name, picture] : content.pictures)
    resources->GetOrCreateDictFor("XObject")->SetFor(name, picture->ReferenceOrClone(&pdf_));
  page->SetFor("Resources", std::move(resources));
  auto stream = NewPdfStream();
  stream->InitStream(base::ToBytes(base::AsBytes(content.text.text())), NewPdfDictionary());
  page->SetFor("Contents", std::move(stream));
  return std::make_unique<DrawnPage>(pdf_, std::move(page));
}

std::unique_ptr<DrawnPage> PageDrawing::DrawPage(CXFA_ContainerLayoutItem& page, LayoutStatus where) {
  Content content{.page_size = page.GetPageDimensions(), .where = where};
  AddBelow(page, content);
  return Finish(content);
}

std::unique_ptr<DrawnPage> PageDrawing::DrawItem(CXFA_ContentLayoutItem& item, CJXQ_PointF page_size) {
  Content content{.page_size = page_size};
  AddItem(item, content);
  return Finish(content);
}

}  // namespace xfa
