#pragma once

// An XFA form with all its packets. It owns every node, XML node and list until it goes.

#include <deque>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "base/streams.h"
#include "base/wide_string.h"
#include "base/work_limits.h"
#include "xfa/model/host.h"
#include "xfa/model/node.h"
#include "xfa/xml/xml_tree.h"

namespace xfa {

// Make the parts of a document when they are first needed. Without a maker, or if it returns null, the
// document lacks that part and falls back on the default bodies of its interface.
struct DocumentParts {
  std::function<std::unique_ptr<IXFA_ScriptContext>(XfaDocument&)> scripts = {};
  std::function<std::unique_ptr<IXFA_DocLayout>(XfaDocument&)> layout = {};
  std::function<std::unique_ptr<IXFA_DataMerge>(XfaDocument&)> merge = {};
  // The locale set of the form may be null.
  std::function<std::unique_ptr<IJXQ_LocaleMgr>(CXFA_Node* locale_set, CJXQ_WideView language)> locales = {};
  // Makes the objects for kHostPseudoModel and the like.
  std::function<std::unique_ptr<CXFA_Object>(XfaDocument&, XfaElement)> pseudo_model = {};
};

}  // namespace xfa

class XfaDocument {
 public:
  // The host may be null and must outlive the document.
  explicit XfaDocument(XfaNotifyHandler* host = nullptr, xfa::DocumentParts parts = {});
  ~XfaDocument();
  XfaDocument(const XfaDocument&) = delete;
  XfaDocument& operator=(const XfaDocument&) = delete;

  // Returns null before a load, and after one that has failed.
  CXFA_Node* GetRoot() const { return root_; }
  void SetRoot(CXFA_Node* root) { root_ = root; }

  // The new node has no parent. Null when there are too many: a bound that no honest form meets.
  CXFA_Node* CreateNode(XfaPackets packet, XfaElement element);
  CFDE_XMLDoc& GetXml() { return xml_; }
  template <class T>
  T& Keep(std::unique_ptr<T> object) {  // also RetainNodeList
    kept_.push_back(std::move(object));
    return static_cast<T&>(*kept_.back());
  }

  // Never returns null.
  XfaNotifyHandler* GetFormNotify() const { return host_; }
  IXFA_ScriptContext* GetScriptContext();
  IXFA_DocLayout* EnsureLayoutProcessor();
  IXFA_DataMerge* GetMerge();
  // Returns null without one.
  IJXQ_LocaleMgr* GetLocaleMgr();

  // Returns what scripts reach by name: packets, "data", "record", and the models "host", "event", "layout",
  // …
  CXFA_Object* GetObjectByName(CJXQ_WideView name);
  CXFA_Object* GetObjectByHash(uint32_t name_hash);
  CXFA_Node* GetPacket(CJXQ_WideView name);  // null if it is no node

  static CXFA_Node* FindNodeById(CXFA_Node* start, CJXQ_WideView id);  // at or below it

  // Returns 303 for the namespace ".../xfa-template/3.3/"; 0 for any other than 2.0 to 4.0.
  int ReadTemplateVersion(CJXQ_WideView namespace_uri);
  int GetTemplateVersion() const { return template_version_; }

  enum Flag : unsigned { kStrictScoping = 0x1, kScriptsOfVersion27 = 0x8 };
  void SetFlag(unsigned flags, bool on) { flags_ = on ? flags_ | flags : flags_ & ~flags; }
  bool HasFlag(Flag flag) const { return flags_ & flag; }

  // Rises with every change of the tree, of names and of attributes: what was found before may then be wrong.
  uint64_t GetEditCount() const { return edit_count_; }
  void CountEdit() { ++edit_count_; }
  // Counts only edits of the tree and of names, which decide what a SOM expression finds.
  uint64_t GetTreeEditCount() const { return tree_edit_count_; }
  void CountTreeEdit() {
    ++tree_edit_count_;
    ++edit_count_;
  }

  // What merges keep from one to the next: the data of fields that bind "global", and the form's page sets,
  // which the layout has taken out.
  std::unordered_map<uint32_t, CXFA_Node*> global_bindings;
  std::vector<CXFA_Node*> pending_page_sets;
  // Subforms of a stored form that its data don't ask for, by parent. They were leaders and trailers, and are
  // again: no data hold what was typed into them.
  std::unordered_map<const CXFA_Node*, std::vector<CXFA_Node*>> pending_leaders;
  // Bytes, roughly, for the nodes that scripts load and copy: they stay as long as the document.
  base::WorkBudget script_memory;

 private:
  friend class CXFA_Node;

  XfaNotifyHandler silent_host_;
  XfaNotifyHandler* const host_;
  xfa::DocumentParts parts_;
  CFDE_XMLDoc xml_;
  std::deque<CXFA_Node> nodes_;
  CXFA_Node* root_ = nullptr;
  std::vector<std::unique_ptr<CXFA_Object>> kept_;
  std::unordered_map<uint32_t, CXFA_Object*> models_;
  std::unique_ptr<IJXQ_LocaleMgr> locales_;
  std::unique_ptr<IXFA_DataMerge> merge_;
  std::unique_ptr<IXFA_DocLayout> layout_;
  std::unique_ptr<IXFA_ScriptContext> scripts_;
  // Elements of data that gave way to a text while a node's value was written.
  std::unordered_map<const CXFA_Node*, std::vector<CFDE_XMLNode*>> replaced_xml_;
  uint64_t edit_count_ = 0, tree_edit_count_ = 0;
  int template_version_ = 0;
  unsigned flags_ = 0;
};
