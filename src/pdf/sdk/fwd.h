#pragma once

class CPDFSDK_Annot;
class CPDFSDK_FileStream;
class CPDFXFA_App;
class CPDFXFA_Document;
class CPDFXFA_Page;
class CXFA_Node;
class IXFA_App;
class IXFA_Doc;
class IXFA_DocView;
class IXFA_PageView;
class IXFA_Widget;

namespace pdf {

class FormEnvironment;
class FormHost;
class ScriptContext;
class ScriptRuntime;
class ScriptValue;

enum class XfaFormType {
  None = 0,
  Dynamic = 1,  // the form lays out its own pages
  Static = 2,   // its fields lie over PDF pages
};

}  // namespace pdf
