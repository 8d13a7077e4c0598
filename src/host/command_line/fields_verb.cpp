// `pdfhost fields`: lists the fields of a form with their values.

#include <algorithm>
#include <cstdio>
#include <string>
#include <unordered_map>

#include "base/number_text.h"
#include "host/command_line/form_values.h"
#include "host/command_line/json.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/script_permission.h"
#include "host/command_line/verbs.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "xfa/application/pdf_packets.h"
#include "xfa/application/read_form.h"
#include "xfa/fields/field_data.h"
#include "xfa/model/packet_parser.h"
#include "xfa/pages/layout_processor.h"

namespace host {
namespace {

// By annotation, counted from 1.
using PagesOfAnnotations = std::unordered_map<const CJXQPDF_Dictionary*, int>;

// Maps annotations to their pages, so that JsonWidgets can tell where a widget stands. A
// dictionary listed on several pages keeps the first, as try_emplace does not overwrite.
PagesOfAnnotations FindAnnotations(CJXQPDF_Document& document) {
  PagesOfAnnotations pages;
  for (int i = 0; i < document.GetPageCount(); ++i) {
    const CJXQPDF_Dictionary* const page = document.GetPage(i);
    const CJXQPDF_Array* const annotations = page ? page->GetArrayFor("Annots") : nullptr;
    for (size_t k = 0; annotations && k < annotations->size(); ++k)
      pages.try_emplace(annotations->GetDictObjectAt(k), i + 1);
  }
  return pages;
}

// No text gives "", one gives that text, and two or more give a list, so whoever reads the output
// must expect either a string or an array.
std::string JsonValue(const std::vector<CJXQ_WideString>& texts) {
  if (texts.size() < 2) return JsonString(texts.empty() ? CJXQ_WideString() : texts[0]);
  std::string list;
  for (const CJXQ_WideString& text : texts) list.append(list.empty() ? "" : ", ").append(JsonString(text));
  return "[" + list + "]";
}

// Pairs of export value and label, such as [["1", "One"], ["2", "Two"]]. A field that is no choice
// field gets [], since the condition ends the loop at once.
std::string JsonOptions(const CJXQPDF_FormField& field) {
  std::string list;
  for (int i = 0; field.IsChoice() && i < field.FormFieldCountOptions(); ++i) {
    list.append(list.empty() ? "[" : ", [").append(JsonString(field.FormFieldGetOptionExportValue(i)));
    list.append(", ").append(JsonString(field.FormFieldGetOptionLabel(i))).append("]");
  }
  return "[" + list + "]";
}

std::string JsonWidgets(const CJXQPDF_FormField& field, const PagesOfAnnotations& pages) {
  std::string list;
  for (const CJXQPDF_FormControl* const control : field.GetControls()) {
    const auto page = pages.find(&control->GetWidget());
    // Widgets are matched by the address of their dictionary. One that no page lists has no page
    // number and is left out, so a field may show fewer widgets than it has controls.
    if (page == pages.end()) continue;
    const CJXQ_FloatRect box = control->GetWidget().GetRectFor("Rect").Normalized();
    list.append(list.empty() ? "" : ", ").append("{\"page\": ").append(std::to_string(page->second));
    list.append(JsonField("box", JsonBox(box))).append("}");
  }
  return "[" + list + "]";
}

// With all that lies below it.
std::string JsonXfaNode(CXFA_Node& node) {
  std::string text = "{\"element\": " + JsonString(node.GetElementName());
  if (const CJXQ_WideString name = node.GetName(); !name.empty()) text += JsonField("name", JsonString(name));
  // Only a missing value leaves the member out; an empty one is still written, unlike an empty
  // name.
  const auto value = node.ReadTextValue(XfaAttribute::kValue, false);
  if (value) text += JsonField("value", JsonString(*value));
  std::string children;
  // Each call returns a whole object, so the nesting of the text follows the tree, and the
  // recursion goes as deep as the tree does.
  for (CXFA_Node& child : node.Children()) (children += children.empty() ? "" : ", ") += JsonXfaNode(child);
  if (!children.empty()) text += JsonField("children", "[" + children + "]");
  return text + "}";
}

// The packets of an XFA form; empty for a file without one.
std::string JsonXfaPackets(CJXQPDF_Document& document, bool with_nodes) {
  const std::string xml = ReadXfaPackets(document);
  if (xml.empty()) return {};
  XfaDocument form;
  CXFA_SimpleParser parser(form);
  parser.BeginParse(xml);
  // An unreadable form only warns: the empty result makes RunFields skip the layout as well, and
  // the ordinary fields are still printed.
  if (parser.ContinueParse() != xfa::kLoaded) {
    std::fputs("pdfhost: the XFA form cannot be read\n", stderr);
    return {};
  }
  std::string list;
  for (CXFA_Node& packet : form.GetRoot()->Children()) {
    const auto nodes = packet.Descendants();
    const auto count = std::ranges::distance(nodes.begin(), nodes.end());
    list.append(list.empty() ? "\n  " : ",\n  ").append("{\"name\": ").append(JsonString(packet.GetName()));
    list.append(JsonField("nodes", std::to_string(count)));
    if (with_nodes) list.append(JsonField("tree", JsonXfaNode(packet)));
    list.append("}");
  }
  return JsonField("xfa_packets", "[" + list + "]");
}

// The boxes of the layout measure y down from the top of the page, while the output measures it up
// from the bottom, as PDF does. On a page 792 high, a box from y 100 to 120 becomes bottom 672 and
// top 692. Page indexes count from 0 and are written from 1.
std::string JsonXfaWidgets(xfa::ReadForm& form, CXFA_Node& field) {
  std::string list;
  for (const xfa::ReadForm::Widget& widget : form.GetWidgets(field)) {
    const float height = form.GetLayout().GetPageAt(widget.page)->GetPageDimensions().y;
    const CJXQ_FloatRect box = CJXQ_FloatRect::FromCorners(widget.box.x, height - widget.box.Bottom(),
                                                           widget.box.Right(), height - widget.box.y);
    list.append(list.empty() ? "" : ", ").append("{\"page\": ").append(std::to_string(widget.page + 1));
    list.append(JsonField("box", JsonBox(box))).append("}");
  }
  return "[" + list + "]";
}

// The form as its user sees it: pages, and fields with their values and places.
std::string JsonXfaForm(CJXQPDF_Document& document, std::vector<int>& incomplete_pages) {
  ScriptedHost host(document);
  AllowScripts(host);
  xfa::ReadForm* const form = host.OpenForm();
  if (!form) return {};
  std::string pages, fields;
  const IXFA_DocLayout& layout = form->GetLayout();
  // A layout that was cut short has its last page, counted from 0, noted as incomplete; RunFields
  // passes that on after printing.
  if (layout.IsCutShort()) incomplete_pages.push_back(layout.GetPageCount() - 1);
  for (int i = 0; i < layout.GetPageCount(); ++i) {
    const CJXQ_PointF size = layout.GetPageAt(i)->GetPageDimensions();
    pages.append(pages.empty() ? "[" : ", [").append(FloatToChars(size.x)).append(", ");
    pages.append(FloatToChars(size.y)).append("]");
  }
  CXFA_Node* const root = form->GetXfaDocument().GetPacket(u"form");
  if (!root) return {};
  for (CXFA_Node& node : root->Descendants()) {
    // An exclGroup stands for the fields directly inside it: they are skipped, and the group
    // itself is listed with one name and one value.
    const bool is_member = node.GetParent()->Is(XfaElement::kExclGroup);
    if ((!node.Is(XfaElement::kField) || is_member) && !node.Is(XfaElement::kExclGroup)) continue;
    CXFA_FieldData field(node);
    fields.append(fields.empty() ? "\n  " : ",\n  ").append("{\"name\": ");
    fields.append(JsonString(form->GetFullName(node)));
    fields.append(JsonField("value", JsonString(field.GetRawValue())));
    fields.append(JsonField("shown", JsonString(field.GetValue(xfa::ValueKind::kDisplay))));
    fields.append(JsonField("widgets", JsonXfaWidgets(*form, node))).append("}");
  }
  return JsonField("xfa_pages", "[" + pages + "]") + JsonField("xfa_fields", "[" + fields + "]");
}

}  // namespace

// Builds the whole text before printing, so a Failure on the way leaves standard output empty. The
// ordinary fields come first; the XFA packets and the form laid out from them follow if there are
// any.
void RunFields(const Arguments& arguments) {
  const OpenedDocument opened(arguments.Operands()[0], arguments);
  const PagesOfAnnotations pages = FindAnnotations(opened.Document());
  CJXQPDF_InterForm form(opened.Document());

  std::string list;
  for (const CJXQPDF_FormField* const field : form.GetFields()) {
    list.append(list.empty() ? "\n  " : ",\n  ").append("{\"name\": ");
    list.append(JsonString(field->FormFieldGetFullName()));
    list.append(JsonField("type", "\"" + std::string(FieldTypeName(*field)) + "\""));
    list.append(JsonField("value", JsonValue(StoredValue(*field))));
    list.append(JsonField("options", JsonOptions(*field)));
    list.append(JsonField("widgets", JsonWidgets(*field, pages))).append("}");
  }
  const std::string packets = JsonXfaPackets(opened.Document(), arguments.Has("--nodes"));
  std::vector<int> incomplete_pages;
  // JsonXfaForm also fills incomplete_pages, so it has to run before FailIfIncomplete.
  const std::string xfa_form =
      packets.empty() ? std::string() : JsonXfaForm(opened.Document(), incomplete_pages);
  // The two later parts may be empty, so no comma stands between them here; they have to bring
  // their own.
  std::printf("{\"fields\": [%s]%s%s}\n", list.c_str(), packets.c_str(), xfa_form.c_str());
  // Comes after the output, so that what could be read is printed even if the verb then fails.
  opened.FailIfIncomplete(incomplete_pages);
}

}  // namespace host
