// "xfa.signature". Documents are not signed by scripts, so there is nothing to list, verify or clear.

#include "xfa/script/models/models.h"

namespace xfa {
namespace {

using Ignored = std::optional<Value>;

int Verify(CXFA_Object&, Value, Ignored, Ignored, Ignored) { return 0; }
bool Sign(CXFA_Object&, Value, Value, Value, Ignored, Ignored, Ignored, Ignored) { return false; }
Value Enumerate(CXFA_Object&) { return {}; }
bool Clear(CXFA_Object&, Value, Ignored) { return false; }

constexpr XfaElement kSignatures[] = {XfaElement::kSignaturePseudoModel};
constexpr Member kSignatureMembers[] = {Call<Verify>(u"verify"), Call<Sign>(u"sign"),
                                        Call<Enumerate>(u"enumerate"), Call<Clear>(u"clear")};
constexpr ElementMembers kSignatureElementMembers[] = {{kSignatures, kSignatureMembers}};

}  // namespace

std::span<const ElementMembers> GetSignatureMembers() { return kSignatureElementMembers; }

}  // namespace xfa
