#pragma once

// The XFA form of a PDF file, merged with its data and laid out.

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "xfa/fwd.h"
#include "xfa/layout/layout_item.h"

class CJXQ_RenderDevice;

namespace xfa {

class DrawnPage;
class FormEvents;

// Nothing has to be given. Without scripts a form can be read, but neither calculates nor reacts.
struct FormOptions {
  std::function<std::unique_ptr<IXFA_ScriptContext>(XfaDocument&)> scripts = {};
  IXFA_DocProvider* document = nullptr;
  IXFA_AppProvider* application = nullptr;
};

class ReadForm {
 public:
  // Returns null for a file without a form that can be read.
  static std::unique_ptr<ReadForm> Open(CJXQPDF_Document& document, FormOptions options = {});
  // Reads the form in two steps. Scripts run in the second one only.
  static std::unique_ptr<ReadForm> Load(CJXQPDF_Document& document, FormOptions options = {});
  void LayOut();
  ~ReadForm();

  XfaDocument& GetXfaDocument();
  FormEvents& GetEvents();
  const IXFA_DocLayout& GetLayout();
  // Returns null if there is no such page.
  std::unique_ptr<DrawnPage> DrawPage(int index);
  // A box without those in it. `matrix` leads from its page, whose y grows downwards, to the device.
  void DrawItem(CXFA_ContentLayoutItem& item, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix);

  // Finds a field by its path below the form, with every index: "form1[0].Row[2].Price[0]". Null if there is
  // none.
  CXFA_Node* FindField(CJXQ_WideView full_name);
  // Returns an empty text for a node that stands alone in the form.
  CJXQ_WideString GetFullName(CXFA_Node& field);

  struct Widget {
    int page = 0;  // from 0
    Box box;       // of the value alone, from the page's upper left corner
  };
  // Returns the widgets of a field that has been laid out; for a group, those of its members. Parts of a cut
  // field stand one by one.
  std::vector<Widget> GetWidgets(CXFA_Node& field);
  // The matrix leads from the field's own space, in which its text is upright, to its page, where it fills
  // `place`.
  static CJXQ_Matrix GetFieldMatrix(const CXFA_Node& field, const Box& place);
  // The item of a list that stands so far below the upper edge of the field.
  int FindListRow(CXFA_Node& field, Size size, float y);

 private:
  struct Parts;
  ReadForm(CJXQPDF_Document& document, FormOptions options);

  std::unique_ptr<Parts> parts_;
};

}  // namespace xfa
