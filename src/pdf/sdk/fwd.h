#pragma once

class CPDFSDK_Annot;
class CPDFSDK_FileStream;
class CPDFXFA_App;
class CPDFXFA_Document;
class CPDFXFA_Page;
struct HostFileHandler;

namespace pdf {

class FormEnvironment;

enum class XfaFormType {
  None = 0,
  Dynamic = 1,  // the form lays out its own pages
  Static = 2,   // its fields lie over PDF pages
};

}  // namespace pdf
