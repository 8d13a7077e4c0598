#include "pdf/writing/form_rebinding.h"

#include <memory>
#include <ranges>
#include <vector>

#include "pdf/page/form_object.h"

namespace pdf {

void RebindForm(CJXQPDF_FormObject& object, CJXQPDF_Stream& stream) {
  CJXQPDF_Form& before = *object.form;
  auto form = std::make_unique<CJXQPDF_Form>(
      before.GetDocument(), &stream,
      pdf::FormResources{.page = before.GetPageResources(), .parent = before.GetResources()});
  // Only what was parsed counts as complete. Then the objects that others know take the places of their
  // twins.
  form->ParseContent({.parent_states = &before.GetInheritedStates()});
  while (form->CountObjects() > 0) form->RemoveObject(form->CountObjects() - 1);
  std::vector<std::unique_ptr<CJXQPDF_PageObject>> moved;
  while (before.CountObjects() > 0) moved.push_back(before.RemoveObject(before.CountObjects() - 1));
  for (auto& each : std::views::reverse(moved)) form->AppendObject(std::move(each));
  object.form = std::move(form);
}

}  // namespace pdf
