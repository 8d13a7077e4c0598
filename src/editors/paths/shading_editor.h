#pragma once

#include "editors/objects/object_editor.h"

// Shadings are moved, resized, turned and deleted as a whole; what they look like stays.
class CJXQPDF_ShadingEditor final : public editors::ObjectEditor {
 public:
  CJXQPDF_ShadingEditor(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager)
      : ObjectEditor(editors::Kind::Shading, environment, manager) {}

  bool ExecuteCommand(Handle*, const editors::EditCommand&, CPDFSDK_ViewPage*) override { return true; }
  bool QueryProperties(Handle*, editors::EditProperties&) override { return true; }
  bool ReleaseObjectResources(Handle* handle) override;
};
