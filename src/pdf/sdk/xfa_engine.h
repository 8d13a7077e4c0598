#pragma once

// What the SDK layer asks of an XFA engine. Without one, XFA forms are told apart but not run.

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/sdk/fwd.h"

class CJXQ_RenderDevice;
class IXFA_DocProvider;

namespace pdf {

// A rectangle in points; y grows downwards.
struct XfaRect {
  float x = 0, y = 0, width = 0, height = 0;

  bool operator==(const XfaRect&) const = default;
  float Right() const { return x + width; }
  float Bottom() const { return y + height; }
};

// Bits: what a widget's context menu offers.
inline constexpr unsigned kMenuUndo = 1;
inline constexpr unsigned kMenuRedo = 2;
inline constexpr unsigned kMenuCut = 4;
inline constexpr unsigned kMenuCopy = 8;
inline constexpr unsigned kMenuSelectAll = 16;
inline constexpr unsigned kMenuPaste = 32;

enum class XfaDocumentEvent { PreSubmit, PostSubmit, PreSave, PostSave, PrePrint, PostPrint };

enum class ScriptEngineState { Ready, Unavailable, Refused };

}  // namespace pdf

class IXFA_PageView {
 public:
  virtual ~IXFA_PageView() = default;
  virtual pdf::XfaRect GetViewPageRect() const = 0;
  virtual int GetViewPageIndex() const = 0;
  virtual void LoadViewPage() = 0;
  // Everything on the page. `matrix` leads from the page, whose y grows downwards, to the device.
  virtual void Draw(CJXQ_RenderDevice& /*device*/, const CJXQ_Matrix& /*matrix*/, bool /*printing*/) {}
};

class IXFA_Widget {
 public:
  virtual ~IXFA_Widget() = default;
  virtual IXFA_PageView* GetWidgetPage() const = 0;
  virtual pdf::XfaRect GetWidgetRect() const = 0;
  virtual int GetRotation() const = 0;  // in degrees
  virtual unsigned GetMenuItems() const = 0;
};

// Owns its page views. It tells its provider before one goes.
class IXFA_DocView {
 public:
  virtual ~IXFA_DocView() = default;
  virtual bool BeginLayout() = 0;
  virtual void ContinueLayout() = 0;  // to the end
  virtual void EndLayout() = 0;
  virtual int CountViewPages() const = 0;
  virtual IXFA_PageView* GetViewPage(int index) const = 0;
  // Does what all parts of the form do then. Returns false if one of them wants what is to come cancelled.
  virtual bool RunDocumentEvent(pdf::XfaDocumentEvent) { return true; }
  virtual bool HasEmptyRequiredField() { return false; }
  // Returns what the form's fields are used through. Only asked of a form that lays out its own pages.
  virtual pdf::XfaWidgetHandler* GetWidgetHandler() { return nullptr; }
};

class IXFA_Doc {
 public:
  virtual ~IXFA_Doc() = default;
  virtual void BeginLoad() = 0;
  virtual bool ContinueLoad() = 0;  // to the end
  virtual void EndLoad() = 0;
  virtual bool IsStatic() const = 0;
  // Asked once the form is loaded. Without scripts it never needs an engine, which takes long to start.
  virtual bool HasScripts() const { return true; }
  virtual void SetScriptEngine(pdf::ScriptRuntime& runtime) = 0;
  virtual IXFA_DocView* CreateView() = 0;  // stays the document's
  virtual void CloseDocument() = 0;
  // "datasets", "form", or "data" for the user's data alone, as XML. Nothing for others.
  virtual std::optional<std::string> SavePacket(std::string_view /*name*/) const { return {}; }
};

class IXFA_App {
 public:
  virtual ~IXFA_App() = default;
  // Forms cannot run without scripts. May be called again and again.
  virtual pdf::ScriptEngineState InitJSEngine() = 0;
  virtual std::unique_ptr<IXFA_Doc> CreateDocument(IXFA_DocProvider& provider,
                                                   CJXQPDF_Document& document) = 0;
};
