/*
 * Builds a form from the XML in a PDF file and answers questions about its pages, names and
 * widgets. Load parses the packets into nodes; LayOut then merges them with the data and opens the
 * form with the values of the PDF. Open does both, and callers of Load have to call LayOut
 * themselves. All later calls work on the state in Parts, whose members depend on each other.
 */
#include "xfa/application/read_form.h"

#include <unordered_map>

#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/render/page/render_context.h"
#include "xfa/application/field_counterpart.h"
#include "xfa/application/form_events.h"
#include "xfa/application/pdf_packets.h"
#include "xfa/data/merge.h"
#include "xfa/drawing/page_drawing.h"
#include "xfa/fields/property_views.h"
#include "xfa/locale/locale_manager.h"
#include "xfa/model/document.h"
#include "xfa/model/packet_parser.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/som/plain_names.h"
#include "xfa/som/som_names.h"

namespace xfa {

namespace {

using ScriptsOfForm = std::function<std::unique_ptr<IXFA_ScriptContext>(XfaDocument&)>;

// Ensures that the form gets a script context: one that only resolves names steps in if no maker
// was given or the maker returns null.
ScriptsOfForm WithNamesAtLeast(ScriptsOfForm make_scripts) {
  return [=](XfaDocument& form) {
    std::unique_ptr<IXFA_ScriptContext> scripts = make_scripts ? make_scripts(form) : nullptr;
    return scripts ? std::move(scripts) : MakeNamesOnlyContext(form);
  };
}

}  // namespace

// The order of the members matters. Each is built from those above it: the host needs the fonts,
// the drawing needs the host's measure, and the form takes the host. They are destroyed in
// reverse, so the nodes go before the XML that they refer to.
struct ReadForm::Parts {
  Parts(CJXQPDF_Document& pdf, FormOptions options)
      : pdf(pdf),
        fonts(pdf),
        host(fonts, options.document, options.application),
        drawing(pdf, fonts, host.GetMeasure()),
        form(&host, {.scripts = WithNamesAtLeast(std::move(options.scripts)),
                     .layout = MakeLayoutProcessor,
                     .merge = MakeDataMerge,
                     .locales = MakeLocaleMgr}) {
    host.Attach(form);
  }
  // Runs before any member is destroyed, so the host lets go of a form that still exists.
  ~Parts() { host.Detach(); }

  CJXQPDF_Document& pdf;
  CPWL_FontMap fonts;
  FormEvents host;
  PageDrawing drawing;
  std::string xml;  // which the nodes refer to
  XfaDocument form;
  SomNumbers numbers;
  std::unordered_map<std::u16string, CXFA_Node*> fields;  // by name
  // The state of the tree for which `fields` was filled.
  uint64_t fields_edit_count = 0;
};

ReadForm::ReadForm(CJXQPDF_Document& document, FormOptions options)
    : parts_(std::make_unique<Parts>(document, std::move(options))) {}
ReadForm::~ReadForm() = default;

XfaDocument& ReadForm::GetXfaDocument() { return parts_->form; }
FormEvents& ReadForm::GetEvents() { return parts_->host; }
const IXFA_DocLayout& ReadForm::GetLayout() { return *parts_->form.EnsureLayoutProcessor(); }

std::unique_ptr<DrawnPage> ReadForm::DrawPage(int index) {
  IXFA_LayoutPage* const page = GetLayout().GetPageAt(index);
  return page ? parts_->drawing.DrawPage(static_cast<CXFA_ContainerLayoutItem&>(*page)) : nullptr;
}

void ReadForm::DrawItem(CXFA_ContentLayoutItem& item, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) {
  IXFA_LayoutPage* const page = item.GetPageOfItem();
  if (!page) return;
  const CJXQ_PointF size = page->GetPageDimensions();
  const std::unique_ptr<DrawnPage> drawn = parts_->drawing.DrawItem(item, size);
  drawn->GetPage().ParseContent();
  CJXQPDF_RenderContext context(drawn->GetPage());
  // The drawn page has y growing upwards, so it is flipped before the caller's matrix applies. On
  // a page 792 high, y = 700 becomes 92.
  context.AddLayer(drawn->GetPage(), CJXQ_Matrix{1, 0, 0, -1, 0, size.y} * matrix);
  context.Render(device);
}

std::unique_ptr<ReadForm> ReadForm::Open(CJXQPDF_Document& document, FormOptions options) {
  std::unique_ptr<ReadForm> form = Load(document, std::move(options));
  if (form) form->LayOut();
  return form;
}

void ReadForm::LayOut() {
  const pdf::EventScope opening;  // all scripts that it runs share their time
  // Merging has to come first, as it makes the form's nodes, which the values of the PDF are then
  // meant for.
  parts_->form.GetMerge()->MergeFormData();
  parts_->host.Open(ReadPdfValues(parts_->pdf, *this));
}

std::unique_ptr<ReadForm> ReadForm::Load(CJXQPDF_Document& document, FormOptions options) {
  std::string xml = ReadXfaPackets(document);
  if (xml.empty()) return nullptr;
  std::unique_ptr<ReadForm> form(new ReadForm(document, std::move(options)));
  Parts& parts = *form->parts_;
  // Moved to its final place before parsing, because the nodes refer to this text and would
  // otherwise point into a local string.
  parts.xml = std::move(xml);
  CXFA_SimpleParser parser(parts.form);
  parser.BeginParse(parts.xml);
  return parser.ContinueParse() == kLoaded ? std::move(form) : nullptr;
}

CJXQ_WideString ReadForm::GetFullName(CXFA_Node& field) {
  CXFA_Node* const root = parts_->form.GetPacket(u"form");
  if (!root || !field.IsAtOrBelow(*root) || &field == root) return {};
  // Cuts off the form's own name and the dot after it. If that is "xfa[0].form[0]", 15 characters
  // go, and "xfa[0].form[0].form1[0].Row[2]" becomes "form1[0].Row[2]".
  const size_t prefix = BuildSomName(*root, true, &parts_->numbers).size() + 1;
  return CJXQ_WideString(CJXQ_WideView(BuildSomName(field, true, &parts_->numbers)).substr(prefix));
}

CXFA_Node* ReadForm::FindField(CJXQ_WideView full_name) {
  const uint64_t edit_count = parts_->form.GetTreeEditCount();
  // The map is rebuilt only after the tree was edited, since both names with their indices and
  // node pointers may then be out of date. Lookups in between cost no walk through the form.
  if (std::exchange(parts_->fields_edit_count, edit_count) != edit_count) {
    parts_->fields.clear();
    CXFA_Node* const root = parts_->form.GetPacket(u"form");
    for (CXFA_Node* node = root; node; node = node->GetNextInOrder(*root)) {
      if (node->Is(XfaElement::kField) || node->Is(XfaElement::kExclGroup))
        parts_->fields.emplace(GetFullName(*node), node);
    }
  }
  const auto found = parts_->fields.find(std::u16string(full_name));
  return found == parts_->fields.end() ? nullptr : found->second;
}

int ReadForm::FindListRow(CXFA_Node& field, Size size, float y) {
  FieldMeasure& measure = parts_->host.GetMeasure();
  // One line with an "X" in the field's own font gives the height of a row. With rows of 12 and
  // content that starts at 4, y = 30 lies 26 below the start and gives row 2. Above the content
  // the result is -1; callers must compare it with the number of items themselves.
  const float row = measure.GetTextLayout().Layout(MakeShownText(field, u"X"), std::nullopt).height;
  const float offset = y - measure.GetParts(field, size).content.y;
  return row > 0 && offset >= 0 ? static_cast<int>(offset / row) : -1;
}

// "rotate" turns against the clock.
CJXQ_Matrix ReadForm::GetFieldMatrix(const CXFA_Node& field, const Box& place) {
  switch (QuarterTurns(field)) {
    case 1:
      // The field's origin lands in the lower left corner and its text runs upwards. For a place
      // at (10, 20), 30 wide and 100 high, (0, 0) goes to (10, 120) and (100, 0) to (10, 20).
      return {0, -1, 1, 0, place.x, place.Bottom()};
    case 2:
      return {-1, 0, 0, -1, place.Right(), place.Bottom()};
    case 3:
      return {0, 1, -1, 0, place.Right(), place.y};
    default:
      return {1, 0, 0, 1, place.x, place.y};
  }
}

std::vector<ReadForm::Widget> ReadForm::GetWidgets(CXFA_Node& field) {
  std::vector<Widget> widgets;
  if (field.Is(XfaElement::kExclGroup)) {
    for (CXFA_Node& member : field.Children()) {
      // Other children of a group have no widgets of their own.
      if (!member.Is(XfaElement::kField)) continue;
      const std::vector<Widget> more = GetWidgets(member);
      widgets.insert(widgets.end(), more.begin(), more.end());
    }
    return widgets;
  }
  CXFA_LayoutItem* const item = field.GetLayoutItem();
  CXFA_ContentLayoutItem* const first = item ? item->AsContent() : nullptr;
  // A field that the layout has not placed has no widgets.
  if (!first) return widgets;
  float height = 0, above = 0;
  // The area of the value is measured in the uncut field, so the heights of all its pieces are
  // added up first.
  for (CXFA_ContentLayoutItem* piece = first; piece; piece = piece->GetNextPiece())
    height += piece->box.height;
  const bool lies_on_side = QuarterTurns(field) % 2 == 1;
  const Size size = lies_on_side ? Size{height, first->box.width} : Size{first->box.width, height};
  const Box value = parts_->host.GetMeasure().GetParts(field, size).value;
  for (CXFA_ContentLayoutItem* piece = first; piece; piece = piece->GetNextPiece()) {
    const IXFA_LayoutPage* const page = piece->GetPageOfItem();
    // Has to stand before the test of the page, so that a piece without a page still moves the
    // start of the next one.
    const float start = std::exchange(above, above + piece->box.height);
    if (!page) continue;
    const bool is_whole = !piece->GetNextPiece() && piece == first;
    // Keeps the part of the value that lies in this piece, measured from its top. With pieces of
    // 40 and 60 and a value from 5 to 90, the first shows 5 to 40 and the second 0 to 50. An uncut
    // field's value is not clipped.
    const float top = is_whole ? value.y : std::max(value.y - start, 0.0f);
    const float bottom = is_whole ? value.Bottom() : std::min(value.Bottom() - start, piece->box.height);
    const CJXQ_FloatRect box = GetFieldMatrix(field, piece->GetItemRect(false))
                                   .TransformRect(CJXQ_FloatRect{value.x, value.Right(), top, bottom});
    // On a page whose y grows downwards, the rectangle's "bottom" is its smaller y and so the
    // upper edge of the box.
    widgets.push_back(
        {.page = page->IndexOfPage(),
         .box = {.x = box.left, .y = box.bottom, .width = box.Width(), .height = box.Height()}});
  }
  return widgets;
}

}  // namespace xfa
