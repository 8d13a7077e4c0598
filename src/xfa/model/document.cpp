/*
 * Creates the nodes of a form, makes its script, layout, merge and locale parts on first request,
 * and finds objects by name. Names are looked up by hash: the pseudo-models come first, then
 * "data" and "record", then the children of the root. GetPacket narrows such a result to a node,
 * and the lookup of "data" and "record" itself goes through GetPacket to reach the datasets.
 */
#include "xfa/model/document.h"

#include "base/limits.h"
#include "base/number_text.h"
#include "pdf/sdk/xfa_providers.h"
#include "xfa/data/merge.h"
#include "xfa/locale/locale.h"
#include "xfa/pages/layout_processor.h"

namespace {

constexpr int64_t kScriptMemory = int64_t{256} << 20;

}  // namespace

// `silent_host_` stands in for a missing host, so callers of `host_` need no null check.
XfaDocument::XfaDocument(XfaNotifyHandler* host, xfa::DocumentParts parts)
    : script_memory(kScriptMemory), host_(host ? host : &silent_host_), parts_(std::move(parts)) {}

// Members go in reverse order of declaration: scripts, layout, merge and locales are destroyed
// while the nodes they may point to still exist.
XfaDocument::~XfaDocument() = default;

CXFA_Node* XfaDocument::CreateNode(XfaPackets packet, XfaElement element) {
  const XfaElementInfo* info = XfaGetElementInfo(element);
  if (!info || info->type < XfaObjectType::kStructureNode || nodes_.size() >= base::limits::kMaxXfaNodes) {
    return nullptr;
  }
  // A deque doesn't move its elements when it grows at the end, so pointers to earlier nodes stay
  // valid.
  return &nodes_.emplace_back(*this, *info, packet);
}

namespace {

// What the document was given to make, or else the interface with its own, neutral bodies.
template <class Interface>
Interface* GetOrMake(std::unique_ptr<Interface>& part, const auto& maker, XfaDocument& document) {
  // The part is stored only when the maker returns. A maker that asks the document for the same
  // part would be called again without end.
  if (!part && maker) part = maker(document);
  if (!part) part = std::make_unique<Interface>();
  return part.get();
}

}  // namespace

IXFA_ScriptContext* XfaDocument::GetScriptContext() { return GetOrMake(scripts_, parts_.scripts, *this); }
IXFA_DocLayout* XfaDocument::EnsureLayoutProcessor() { return GetOrMake(layout_, parts_.layout, *this); }
IXFA_DataMerge* XfaDocument::GetMerge() { return GetOrMake(merge_, parts_.merge, *this); }

IJXQ_LocaleMgr* XfaDocument::GetLocaleMgr() {
  // Unlike the other parts this one has no fallback. If the maker returns null, the next call
  // tries again.
  if (!locales_ && parts_.locales) {
    const IXFA_AppProvider* application = host_->GetAppProvider();
    locales_ = parts_.locales(GetPacket(u"localeSet"), application ? application->GetLanguage() : u"");
  }
  return locales_.get();
}

CXFA_Object* XfaDocument::GetObjectByName(CJXQ_WideView name) {
  return GetObjectByHash(HashWideString(name));
}

CXFA_Node* XfaDocument::GetPacket(CJXQ_WideView name) {
  CXFA_Object* object = GetObjectByName(name);
  return object ? object->AsNode() : nullptr;
}

namespace {

struct PseudoModel {
  CJXQ_WideView name;
  XfaElement element;
};

constexpr PseudoModel kPseudoModels[] = {
    {u"dataWindow", XfaElement::kDataWindow},    {u"event", XfaElement::kEventPseudoModel},
    {u"host", XfaElement::kHostPseudoModel},     {u"log", XfaElement::kLogPseudoModel},
    {u"layout", XfaElement::kLayoutPseudoModel}, {u"signature", XfaElement::kSignaturePseudoModel}};

// The group "data" of the datasets, in their own namespace.
CXFA_Node* FindDataRoot(CXFA_Node* datasets) {
  if (!datasets) return nullptr;
  const std::optional<CJXQ_WideString> uri = datasets->FindNamespaceUri();
  for (CXFA_Node& child : datasets->Children()) {
    if (!child.Is(XfaElement::kDataGroup) || child.GetName() != u"data") continue;
    const std::optional<CJXQ_WideString> child_uri = child.FindNamespaceUri();
    // Two missing URIs would compare equal, so a child without one is refused first.
    if (child_uri && child_uri == uri) return &child;
  }
  return nullptr;
}

}  // namespace

CXFA_Object* XfaDocument::GetObjectByHash(uint32_t name_hash) {
  static const uint32_t data_hash = HashWideString(u"data");
  static const uint32_t record_hash = HashWideString(u"record");
  for (const PseudoModel& model : kPseudoModels) {
    if (HashWideString(model.name) != name_hash) continue;
    // `kept_` owns the model and the map only points to it, so each later lookup returns the same
    // object. The reference stays valid if making one model looks up another, as a rehash doesn't
    // move the map's elements.
    CXFA_Object*& object = models_[name_hash];
    if (!object) {
      std::unique_ptr<CXFA_Object> made =
          parts_.pseudo_model ? parts_.pseudo_model(*this, model.element) : nullptr;
      if (!made) made = std::make_unique<CXFA_Object>(*this, XfaObjectType::kScriptObject, model.element);
      object = &Keep(std::move(made));
    }
    return object;
  }
  if (name_hash == data_hash) return FindDataRoot(GetPacket(u"datasets"));
  if (name_hash == record_hash) {
    const CXFA_Node* data = FindDataRoot(GetPacket(u"datasets"));
    return data ? data->FindChildByElement(XfaElement::kDataGroup) : nullptr;
  }
  return root_ ? root_->FindChildByNameHash(name_hash) : nullptr;
}

CXFA_Node* XfaDocument::FindNodeById(CXFA_Node* start, CJXQ_WideView id) {
  // An empty id would match the first node that has none.
  if (!start || id.empty()) return nullptr;
  for (CXFA_Node* node = start; node; node = node->GetNextInOrder(*start)) {
    if (node->GetTextOrEmpty(XfaAttribute::kId) == id) return node;
  }
  return nullptr;
}

int XfaDocument::ReadTemplateVersion(CJXQ_WideView namespace_uri) {
  const CJXQ_WideView prefix = XfaGetPacketInfo(xfa::kTemplatePacket)->uri;
  if (!namespace_uri.starts_with(prefix)) return 0;
  const CJXQ_WideView version = namespace_uri.substr(prefix.size());
  const size_t point = version.find(u'.');
  if (point == version.npos) return 0;
  // For "3.3/" this is 3 * 100 + 3 = 303. The remainders keep the sum small, so that huge numbers
  // in the URI can't overflow it. A refused version leaves `template_version_` as it was.
  const int number = WideStringToInt(version.substr(0, point)) % 256 * 100 +
                     WideStringToInt(version.substr(point + 1)) % 256;
  if (number < 200 || number > 400) return 0;
  return template_version_ = number;
}
