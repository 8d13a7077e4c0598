#pragma once

// Carries out the actions of links, bookmarks, pages, documents and fields, with those that follow them.

#include <string_view>

#include "pdf/core/navigation/actions.h"
#include "pdf/form/model/fwd.h"
#include "pdf/interaction/script_host.h"
#include "pdf/sdk/fwd.h"

// The actions may be null. The results tell whether the chain ran to its end.
class CPDFSDK_ActionHandler {
 public:
  explicit CPDFSDK_ActionHandler(CPDFSDK_FormFillDoc& document) : document_(document) {}

  bool DoActionDocOpen(const CJXQPDF_Dictionary* action);
  bool DoActionPage(const CJXQPDF_Dictionary* action, pdf::Trigger trigger);
  bool DoActionDocument(const CJXQPDF_Dictionary* action, pdf::Trigger trigger) {
    return DoActionPage(action, trigger);
  }
  bool DoActionBookmark(const CJXQPDF_Dictionary& bookmark, const CJXQPDF_Dictionary* action);
  bool DoActionLink(const CJXQPDF_Dictionary* action);
  bool DoActionPlain(const CJXQPDF_Dictionary* action);
  bool DoActionField(const CJXQPDF_Dictionary* action, pdf::Trigger trigger, CJXQPDF_FormField* field,
                     CPDFSDK_FieldActionData& data);

  // These run a script only, without what follows it. False if there is none.
  bool DoActionJavaScript(const CJXQPDF_Dictionary* action, std::u16string_view script_name);
  bool DoActionFieldJavaScript(const CJXQPDF_Dictionary* action, pdf::Trigger trigger,
                               CJXQPDF_FormField* field, CPDFSDK_FieldActionData& data);

  // Shows the place in the application. False if the document has no such page.
  bool GoTo(const CJXQPDF_Array* destination);

 private:
  struct Chain;
  bool RunChain(const CJXQPDF_Dictionary* action, const pdf::ScriptEvent& event);
  bool RunStep(const CJXQPDF_Dictionary* action, Chain& chain, int depth);
  bool RunScript(const CJXQPDF_Dictionary& action, const pdf::ScriptEvent& event);
  void DoActionNoJs(const CJXQPDF_Dictionary& action);

  CPDFSDK_FormFillDoc& document_;
};
