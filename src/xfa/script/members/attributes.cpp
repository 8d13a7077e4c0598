// Attributes as properties: "presence", "name", "lock" …

#include <algorithm>
#include <array>
#include <vector>

#include "xfa/model/document.h"
#include "xfa/script/members/lists.h"
#include "xfa/som/som_resolver.h"

namespace {

using xfa::Member;
using xfa::Value;
using enum XfaElement;

// "#id" or a SOM expression, looked up among the prototypes of the form.
CXFA_Node* FindPrototype(XfaDocument& document, CJXQ_WideView reference) {
  CXFA_Node* node = document.GetPacket(u"template");
  // Goes from the template to its subform and on to proto; once a step is missing, null is passed
  // along to the end.
  for (const XfaElement step : {kSubform, kProto}) node = node ? node->FindChildByElement(step) : nullptr;
  if (!node || reference.empty()) return nullptr;
  // "#a1" looks for the id "a1" from proto downwards; other text is an expression that starts at
  // proto.
  if (reference.starts_with(u'#')) return XfaDocument::FindNodeById(node, reference.substr(1));
  const SomResult found =
      document.GetScriptContext()->ResolveSomExpression(node, reference, xfa::kSomFromScript);
  return found.objects.empty() ? nullptr : found.objects[0]->AsNode();
}

// A description that uses a prototype takes over what is in it.
void TakePrototype(CXFA_Node& description, CJXQ_WideView reference) {
  CXFA_Node* const prototype = FindPrototype(description.GetDocument(), reference);
  // An unknown reference leaves the description as it is: the old content goes only when there is
  // a prototype to replace it.
  if (!prototype) return;
  while (CXFA_Node* const child = description.GetFirstChild()) description.UnlinkChild(*child, true);
  CXFA_Node* const copy = prototype->CopyTemplateIntoForm(true);
  // A child has to leave the copy before it can join the description. Taking the first and
  // appending it at the end keeps the order.
  while (CXFA_Node* const child = copy ? copy->GetFirstChild() : nullptr) {
    copy->UnlinkChild(*child, true);
    description.AppendChild(*child);
  }
}

Value GetText(CXFA_Object& object, const Member& member) {
  // An absent attribute reads as an empty text.
  return object.AsNode()->GetAttributeText(*member.attribute).value_or(CJXQ_WideString());
}
void SetText(CXFA_Object& object, const Member& member, const Value& value) {
  const auto text = xfa::FromValue<CJXQ_WideString>(value);
  object.AsNode()->SetAttributeFromText(*member.attribute, text, true);
  // The attribute is already set here, so it keeps the reference even if no prototype is found.
  if (member.attribute == XfaAttribute::kUse && object.Is(kDesc)) TakePrototype(*object.AsNode(), text);
}

Value GetTruth(CXFA_Object& object, const Member& member) {
  // Scripts get the texts "1" and "0", and an absent attribute counts as "0".
  return object.AsNode()->ReadBooleanValue(*member.attribute).value_or(false) ? u"1" : u"0";
}
void SetTruth(CXFA_Object& object, const Member& member, const Value& value) {
  object.AsNode()->WriteBooleanValue(*member.attribute, xfa::FromValue<bool>(value), true);
}

Value GetInteger(CXFA_Object& object, const Member& member) {
  return object.AsNode()->GetIntegerOrZero(*member.attribute);
}
void SetInteger(CXFA_Object& object, const Member& member, const Value& value) {
  object.AsNode()->WriteIntegerValue(*member.attribute, xfa::FromValue<int>(value), true);
}

// The order matters: FindAttributeMember uses the value as an index, with kText as 0, kTruth as 1
// and kInteger as 2.
enum class AttributeForm { kText, kTruth, kInteger };

// The element decides together with the attribute. kLevel is an integer for kArea but a text
// elsewhere, and kLock is a truth value except in the elements listed here.
AttributeForm FormOf(XfaElement element, XfaAttribute attribute) {
  static constexpr XfaElement kTextLocks[] = {kADBEJSConsole, kADBEJSDebugger, kAutoSave, kNumberOfCopies,
                                              kStaple,        kTemplateCache,  kZpl};
  if (attribute == XfaAttribute::kLock && !std::ranges::count(kTextLocks, element))
    return AttributeForm::kTruth;
  if ((attribute == XfaAttribute::kForce && element == kEquate) ||
      (attribute == XfaAttribute::kIsNull && element == kDataValue) ||
      (attribute == XfaAttribute::kOverride && element == kValue))
    return AttributeForm::kTruth;
  if ((attribute == XfaAttribute::kLevel && element == kArea) ||
      (attribute == XfaAttribute::kNumberOfCells && element == kComb))
    return AttributeForm::kInteger;
  return AttributeForm::kText;
}

// What an element has, but does not show to scripts, or only in another way.
struct Hidden {
  XfaElement element;
  XfaAttribute attribute;
};
// Each pair hides an attribute in one element only: kUse is hidden in kSubjectDN, but not in
// kDesc.
constexpr Hidden kHidden[] = {
    {kText, XfaAttribute::kRid},
    {kToolTip, XfaAttribute::kRid},
    {kExData, XfaAttribute::kRid},
    {kSpeak, XfaAttribute::kRid},
    {kSubjectDNs, XfaAttribute::kUse},
    {kSubjectDNs, XfaAttribute::kUsehref},
    {kSubjectDN, XfaAttribute::kUse},
    {kSubjectDN, XfaAttribute::kUsehref},
    {kSetProperty, XfaAttribute::kRef},
    {kBindItems, XfaAttribute::kRef},
    {kDataValue, XfaAttribute::kValue},
    {kDSigData, XfaAttribute::kValue},
    {kPara, XfaAttribute::kWidows},
    {kPara, XfaAttribute::kOrphans},
    {kFilter, XfaAttribute::kVersion},
    {kEvent, XfaAttribute::kListen},
    {kPageOffset, XfaAttribute::kX},
    {kPageOffset, XfaAttribute::kY},
    {kDateTimeEdit, XfaAttribute::kPicker},
    {kPageSet, XfaAttribute::kDuplexImposition},
    {kTemplate, XfaAttribute::kBaseProfile},
    {kSignature, XfaAttribute::kType},
    {kMedium, XfaAttribute::kTrayIn},
    {kMedium, XfaAttribute::kTrayOut},
    {kFont, XfaAttribute::kPsName},
    {kFont, XfaAttribute::kGenericFamily},
};

// One member for each attribute and form.
std::vector<Member> MakeAttributeMembers(AttributeForm form) {
  std::vector<Member> members;
  // Counts up from 0 to the first id without info, so the member of attribute 5 stands at index 5.
  // FindAttributeMember relies on this.
  for (int id = 0; const XfaAttributeInfo* const info = XfaGetAttributeInfo(static_cast<XfaAttribute>(id));
       ++id) {
    Member member = {.name = info->name, .get = GetText, .set = SetText, .attribute = info->id};
    if (form == AttributeForm::kTruth) member.get = GetTruth, member.set = SetTruth;
    if (form == AttributeForm::kInteger) member.get = GetInteger, member.set = SetInteger;
    members.push_back(member);
  }
  return members;
}

}  // namespace

const Member* xfa::FindAttributeMember(XfaElement element, CJXQ_WideView name) {
  const XfaAttributeInfo* const info = XfaFindAttributeInfoByName(name);
  if (!info) return nullptr;
  const bool is_shown = std::ranges::none_of(kHidden, [&](const Hidden& hidden) {
    return hidden.element == element && hidden.attribute == info->id;
  });
  // A known name isn't enough: the element itself must have the attribute, as the lists below hold
  // members for all attributes.
  if (!is_shown || !XfaGetElementAttribute(element, info->id)) return nullptr;
  // Built on the first call and not changed later, so the returned pointers stay good while the
  // program runs. The lists must stand in the order of AttributeForm.
  static const std::array<std::vector<Member>, 3> members = {MakeAttributeMembers(AttributeForm::kText),
                                                             MakeAttributeMembers(AttributeForm::kTruth),
                                                             MakeAttributeMembers(AttributeForm::kInteger)};
  // The form picks the list and the id the member: a truth value with id 5 is members[1][5].
  return &members[static_cast<size_t>(FormOf(element, info->id))][static_cast<size_t>(info->id)];
}
