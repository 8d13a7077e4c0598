#pragma once

// A small XFA document from the XML of its template and data, and a host that notes what it is told.

#include <string>
#include <string_view>
#include <vector>

#include "xfa/layout/layout_item.h"
#include "xfa/model/document.h"
#include "xfa/model/packet_parser.h"

namespace test {

struct RecordingXfaHost : XfaNotifyHandler {
  void OnNodeReady(CXFA_Node& node) override { Note("ready", node); }
  void OnValueChanged(CXFA_Node&, XfaAttribute, CXFA_Node& part, CXFA_Node&) override {
    Note("changed", part);
  }
  void OnChildAdded(CXFA_Node&, CXFA_Node& child) override { Note("added", child); }
  void OnChildRemoved(CXFA_Node&, CXFA_Node& child) override { Note("removed", child); }
  int RunEvent(CXFA_Node& node, xfa::EventType, bool recursive, CXFA_Node*) override {
    Note(recursive ? "run below" : "run", node);
    return 1;
  }
  void InitializeNode(CXFA_Node& node) override { Note("initialize", node); }
  CXFA_ContentLayoutItem* CreateLayoutItem(CXFA_Node& node) override {
    return new CXFA_ContentLayoutItem(node);
  }
  // As the template says; text has no size.
  xfa::Size MeasureField(CXFA_Node& node, std::optional<float> width, std::optional<float> height) override {
    return {width.value_or(node.GetPointsOrZero(XfaAttribute::kW)),
            height.value_or(node.GetPointsOrZero(XfaAttribute::kH))};
  }
  CXFA_Node* GetFocusedNode() const override { return focused; }
  void SetFocusedNode(CXFA_Node* node) override { focused = node; }
  void ResetData(CXFA_Node* node) override { node ? Note("reset", *node) : events.push_back("reset all"); }
  IXFA_AppProvider* GetAppProvider() const override { return application; }
  IXFA_DocProvider* GetDocProvider() const override { return provider; }

  // "removed Row": by name, or by element where there is none.
  void Note(std::string_view what, const CXFA_Node& node) {
    const CJXQ_WideString name = node.GetName();
    events.push_back(std::string(what) + " " +
                     (name.empty() ? CJXQ_WideString(node.GetElementName()) : name).UTF8Encode());
  }
  std::vector<std::string> Take() { return std::exchange(events, {}); }

  std::vector<std::string> events;
  CXFA_Node* focused = nullptr;
  IXFA_AppProvider* application = nullptr;
  IXFA_DocProvider* provider = nullptr;
};

// TestForm form("<subform name='form1'>…</subform>", "<form1><Total>3</Total></form1>");
class TestForm {
 public:
  explicit TestForm(std::string_view template_xml, std::string_view data_xml = {},
                    xfa::DocumentParts parts = {})
      : document(&host, std::move(parts)) {
    xml_ =
        "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'>"
        "<template xmlns='http://www.xfa.org/schema/xfa-template/3.3/'>";
    (xml_ += template_xml) +=
        "</template><xfa:datasets xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><xfa:data>";
    (xml_ += data_xml) += "</xfa:data></xfa:datasets></xdp:xdp>";
    CXFA_SimpleParser parser(document);
    parser.BeginParse(xml_);
    progress = parser.ContinueParse();
    host.events.clear();
  }

  // By names below a packet: Find(u"template", {u"form1", u"Row"}). Null if one is missing.
  CXFA_Node* Find(CJXQ_WideView packet, std::vector<CJXQ_WideString> names) {
    CXFA_Node* node = document.GetPacket(packet);
    for (const CJXQ_WideString& name : names) node = node ? node->FindChildByName(name) : nullptr;
    return node;
  }
  CXFA_Node* Data(std::vector<CJXQ_WideString> names) { return Find(u"data", std::move(names)); }
  CXFA_Node* Template(std::vector<CJXQ_WideString> names) { return Find(u"template", std::move(names)); }

  // A form node for each node of the template, as a merge without data makes them.
  CXFA_Node& CopyTemplate() {
    CXFA_Node* form = document.CreateNode(xfa::kFormPacket, XfaElement::kForm);
    form->WriteTextValue(XfaAttribute::kName, u"form");
    document.GetRoot()->AppendChild(*form);
    for (CXFA_Node& child : document.GetPacket(u"template")->Children()) {
      if (child.Is(XfaElement::kSubform)) form->AppendChild(*child.CopyTemplateIntoForm(true));
    }
    host.events.clear();
    return *form;
  }

  RecordingXfaHost host;
  XfaDocument document;
  int progress = 0;

 private:
  std::string xml_;
};

}  // namespace test
