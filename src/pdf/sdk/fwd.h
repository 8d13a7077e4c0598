#pragma once

class CFFL_IFormFiller;
class CPDFDoc_Environment;
class CPDFSDK_ActionHandler;
class CPDFSDK_Annot;
class CPDFSDK_AnnotHandlerMgr;
class CPDFSDK_FileStream;
class CPDFSDK_FormFillDoc;
class CPDFSDK_InterForm;
class CPDFSDK_ViewPage;
class CPDFSDK_Widget;
class CPDFXFA_App;
class CPDFXFA_Document;
class CPDFXFA_Page;
class CXFA_Node;
class IXFA_App;
class IXFA_Doc;
class IXFA_DocView;
class IXFA_PageView;
class IXFA_Widget;
class CJXQ_SystemHandler;
class CPWL_FontMap;

namespace pdf {

class FormEnvironment;
class FormHost;
class PageEditor;
class ScriptRuntime;
class ScriptValue;
class XfaWidget;
class XfaWidgetHandler;

enum class XfaFormType {
  None = 0,
  Dynamic = 1,  // the form lays out its own pages
  Static = 2,   // its fields lie over PDF pages
};

}  // namespace pdf
