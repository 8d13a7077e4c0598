#pragma once

#include "editors/objects/object_editor.h"

// The editor of shadings, which can be moved, resized, turned and deleted. Their colours can't be changed.
class CJXQPDF_ShadingEditor final : public editors::ObjectEditor {
 public:
  CJXQPDF_ShadingEditor(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager)
      : ObjectEditor(editors::Kind::Shading, environment, manager) {}

  bool ExecuteCommand(Handle*, const editors::EditCommand&, CPDFSDK_ViewPage*) override { return true; }
  bool QueryProperties(Handle*, editors::EditProperties&) override { return true; }
  bool ReleaseObjectResources(Handle* handle) override;
};
