/*
 * Keeps data in line with a description of their shape. LinkDataDescription ties existing data to
 * their descriptions from the top down; CreateDescribedDataNode adds a node only if the parent's
 * description, where there is one, allows it. Both look names up with FindDescribed, which also
 * searches the description's groups.
 */
#include "xfa/data/data_description.h"

#include "base/number_text.h"
#include "xfa/model/document.h"

namespace {

const uint32_t kGroupHash = HashWideString(u"group");

// Descriptions may put their nodes into groups, which are looked through.
CXFA_Node* NextDescriptionGroup(CXFA_Node& start, CXFA_Node* node) {
  if (CXFA_Node* const child = node->FindChildByNameHash(kGroupHash)) return child;
  // Climbs until a following group turns up. Stopping at `start` keeps the walk from reaching the
  // siblings of `start`.
  for (; node != &start; node = node->GetParent()) {
    if (CXFA_Node* const next = node->FindNextSiblingByNameHash(kGroupHash)) return next;
  }
  return nullptr;
}

CXFA_Node* FindDescribed(CXFA_Node& start, uint32_t name_hash) {
  for (CXFA_Node* node = &start; node; node = NextDescriptionGroup(start, node)) {
    // `start` is searched whatever it is; a node that merely bears the name "group" without being
    // a data group in the description's namespace is not.
    if (node != &start && !(node->Is(XfaElement::kDataGroup) && IsInDescriptionNamespace(*node))) continue;
    if (CXFA_Node* const found = node->FindChildByNameHash(name_hash)) return found;
  }
  return nullptr;
}

}  // namespace

bool IsInDescriptionNamespace(const CXFA_Node& data_group) {
  return data_group.FindNamespaceUri() == u"http://ns.adobe.com/data-description/";
}

CXFA_Node* CreateDescribedDataNode(CXFA_Node* parent, XfaElement element, CJXQ_WideView name) {
  if (!parent) return nullptr;
  CXFA_Node* described = nullptr;
  // Without a description, `described` stays null and neither name nor kind is restricted.
  if (CXFA_Node* const description = parent->GetDataDescriptionLink()) {
    described = FindDescribed(*description, HashWideString(name));
    if (!described || !described->Is(element)) return nullptr;
  }
  CXFA_Node* const node = parent->GetDocument().CreateNode(xfa::kDatasetsPacket, element);
  if (!node) return nullptr;
  node->WriteTextValue(XfaAttribute::kName, name);
  node->GetOrCreateXmlNode();
  if (described && element == XfaElement::kDataValue &&
      described->GetEnumOrUnknown(XfaAttribute::kContains) == XfaEnum::kMetaData) {
    node->WriteEnumValue(XfaAttribute::kContains, XfaEnum::kMetaData);
  }
  parent->AppendChild(*node);
  node->SetTemplateLink(described);
  node->ChangeFlag(kNodeInitialized, true);
  return node;
}

void LinkDataDescription(CXFA_Node& data, CXFA_Node& description) {
  for (CXFA_Node& child : data.Children()) {
    // A hash of 0 means no name, so there is nothing to look up.
    if (child.GetNameHash() == 0) continue;
    CXFA_Node* const described = FindDescribed(description, child.GetNameHash());
    // A child of the wrong kind stays unlinked, and so does what is below it. Several children of
    // one name share the same description.
    if (!described || !described->Is(child.GetElementId())) continue;
    child.SetTemplateLink(described);
    LinkDataDescription(child, *described);
  }
}
