/*
 * Supplies a script context that passes each expression to its own resolver, which is given a
 * plain SomScripts instead of a script engine.
 */
#include "xfa/som/plain_names.h"

namespace xfa {
namespace {

class NamesOnlyContext final : public IXFA_ScriptContext {
 public:
  explicit NamesOnlyContext(XfaDocument& document) : resolver_(document, no_scripts_) {}

  SomResult ResolveSomExpression(CXFA_Object* reference, CJXQ_WideView expression, unsigned style,
                                 CXFA_Node* bind_item) override {
    return resolver_.ResolveSomExpression(reference, expression, style, bind_item);
  }

 private:
  // Must stay above resolver_, whose constructor receives it: members are built in this order and
  // destroyed in reverse.
  SomScripts no_scripts_;
  SomResolver resolver_;
};

}  // namespace

std::unique_ptr<IXFA_ScriptContext> MakeNamesOnlyContext(XfaDocument& document) {
  return std::make_unique<NamesOnlyContext>(document);
}

}  // namespace xfa
