/*
 * Finds the method or property that a script means by a name at an element. On first use the
 * member lists of all script classes are gathered into one table, by name, with the elements or
 * kinds of objects that own each entry. A lookup asks for owners by element, then for the
 * element's attributes, then for owners by kind, and the first match wins. The order in which the
 * table is filled therefore decides between members of the same name.
 */
#include "xfa/script/property_table.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "xfa/script/members/lists.h"
#include "xfa/script/models/models.h"

namespace xfa {
namespace {

using enum XfaElement;

// Bits, because an object is of several kinds at once: a field is an object, a node and a
// container, 0x1 | 0x8 | 0x10 = 0x19.
enum KindOfObject : unsigned {
  kAnyObject = 0x1,
  kListKind = 0x2,
  kNamedList = 0x4,
  kAnyNode = 0x8,
  kContainer = 0x10,
  kModel = 0x20,
  kTextKind = 0x40
};

constexpr XfaElement kModels[] = {kHostPseudoModel, kLayoutPseudoModel,    kEventPseudoModel,
                                  kLogPseudoModel,  kSignaturePseudoModel, kDataWindow};
constexpr XfaElement kContainers[] = {kSubformSet, kArea,     kField, kContentArea, kSubform,
                                      kPageSet,    kPageArea, kDraw,  kVariables};
constexpr XfaElement kPacketModels[] = {kSourceSet, kXfa, kDataModel, kTemplate, kForm, kConnectionSet};

// The returns come before the node bits, so lists and the objects without nodes don't get the
// members of nodes. A kDelta has no kind at all and is left with the members listed for its
// element and its attributes.
unsigned KindsOf(XfaElement element) {
  if (element == kDelta) return 0;
  if (element == kNodeList) return kAnyObject | kListKind | kNamedList;
  if (element == kList || element == kDeltas) return kAnyObject | kListKind;
  if (std::ranges::count(kModels, element)) return kAnyObject;
  unsigned kinds = kAnyObject | kAnyNode;
  if (std::ranges::count(kContainers, element)) kinds |= kContainer;
  if (std::ranges::count(kPacketModels, element)) kinds |= kModel;
  if (XfaGetElementInfo(element)->type == XfaObjectType::kContentValueNode) kinds |= kTextKind;
  return kinds;
}

// Who has a member: elements, or kinds of objects.
struct Owner {
  // One of the two below is filled. An empty span matches no element and 0 shares no bit with any
  // kind, so each search in FindScriptMember passes over the other sort of owner.
  const Member* member;
  std::span<const XfaElement> elements = {};
  unsigned kinds = 0;
};
using Table = std::unordered_map<std::u16string_view, std::vector<Owner>>;

Table MakeTable() {
  Table table;
  for (const auto lists :
       {GetValueMembers(), GetChoiceMembers(), GetInstanceMembers(), GetEventMembers(), GetPacketMembers(),
        GetHostMembers(), GetLayoutMembers(), GetEventModelMembers(), GetSignatureMembers()}) {
    for (const ElementMembers& list : lists) {
      // Stores the address of the entry, so the lists must live as long as the table, which is
      // until the program ends.
      for (const Member& member : list.members)
        table[member.name].push_back({.member = &member, .elements = list.elements});
    }
  }
  // The special before the general.
  const std::pair<unsigned, std::span<const Member>> kinds[] = {
      {kTextKind, GetTextNodeMembers()},   {kModel, GetModelMembers()},
      {kContainer, GetContainerMembers()}, {kAnyNode, GetNodeMembers()},
      {kAnyNode, GetFragmentMembers()},    {kAnyNode, GetTreeMembers()},
      {kNamedList, GetNamedListMembers()}, {kListKind, GetListMembers()},
      {kAnyObject, GetObjectMembers()}};
  // Appends in the order of the list above, and the lookup takes the first kind that fits: a name
  // that both containers and nodes have is found at the container.
  for (const auto& [kind, members] : kinds) {
    for (const Member& member : members) table[member.name].push_back({.member = &member, .kinds = kind});
  }
  return table;
}

}  // namespace

const Member* FindScriptMember(XfaElement element, CJXQ_WideView name) {
  // Built at the first call and shared by all later ones.
  static const Table table = MakeTable();
  const auto found = table.find(name);
  if (found != table.end()) {
    for (const Owner& owner : found->second) {
      if (std::ranges::count(owner.elements, element)) return owner.member;
    }
  }
  // Attributes stand between the two searches: a member made for this element hides an attribute
  // of the same name, and the attribute hides a member of the general kinds.
  if (const Member* const attribute = FindAttributeMember(element, name)) return attribute;
  // Can't be asked earlier, as the names of attributes are not in the table.
  if (found == table.end()) return nullptr;
  const unsigned kinds = KindsOf(element);
  const auto owner = std::ranges::find_if(found->second, [&](const Owner& o) { return o.kinds & kinds; });
  return owner == found->second.end() ? nullptr : owner->member;
}

}  // namespace xfa

const xfa::Member* XfaFindScriptAttribute(XfaElement element, CJXQ_WideView name) {
  const xfa::Member* const member = xfa::FindScriptMember(element, name);
  // Methods have no getter, so they are reported as missing here, though FindScriptMember finds
  // them.
  return member && member->get ? member : nullptr;
}
