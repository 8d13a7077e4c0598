// Resolves any expression in a small form: from several nodes, in all ways, also while data are made.

#include "testing/test_form.h"
#include "xfa/som/som_names.h"
#include "xfa/som/som_resolver.h"

namespace {

// Conditions look up names themselves.
struct NestedSearch : xfa::SomScripts {
  bool MeetsCondition(CXFA_Object& object, CJXQ_WideView script, bool) override {
    // A condition can hold a further condition, which leads back here through the resolver. Depths
    // 0, 1 and 2 search and the next level gives false, which bounds the recursion.
    if (depth > 2) return false;
    ++depth;
    const bool found = !resolver->ResolveSomExpression(&object, script, xfa::kSomFromScript).objects.empty();
    --depth;
    return found;
  }
  SomResolver* resolver = nullptr;
  int depth = 0;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const CJXQ_WideString expression = CJXQ_WideString::FromUTF8({reinterpret_cast<const char*>(data), size});
  test::TestForm form(
      "<subform name='a'><field name='b'/><subform name='c'><field name='b'/></subform><subform name='c'>"
      "<subform><field name='b'/></subform></subform><area><field name='d'/></area></subform>",
      "<a><b>1</b><c><b>2</b></c></a>");
  form.CopyTemplate();
  NestedSearch scripts;
  SomResolver resolver(form.document, scripts);
  // Resolver and scripts need each other, so this link is set once both exist and before the first
  // expression, as conditions use it without a null test.
  scripts.resolver = &resolver;
  CXFA_Node* const field =
      xfa::FindDescendantByName(*form.document.GetPacket(u"form"), xfa::SomName(u"d", false));
  for (const unsigned style :
       {unsigned{xfa::kSomFromScript}, unsigned{xfa::kSomAnyChild}, xfa::kSomChildren | xfa::kSomKeepAll,
        xfa::kSomChildren | xfa::kSomCreateNode, xfa::kSomFromScript | xfa::kSomBind}) {
    // Creating starts at the data group a, the other styles at field d. Nodes made in that round
    // are still there for the style after it.
    CXFA_Node* const start = style & xfa::kSomCreateNode ? form.Data({u"a"}) : field;
    for (CXFA_Object* object : resolver.ResolveSomExpression(start, expression, style, field).objects) {
      // Turns a null result into a crash that the fuzzer reports.
      if (!object) __builtin_trap();
      // The text is dropped; building it exercises the climb from the found node to the root.
      if (CXFA_Node* const node = object->AsNode()) xfa::BuildSomName(*node, true);
    }
  }
  return 0;
}
