// Operations that do nothing yet. Each leaves this file when its body is written.

#include "editors/section/controller/section_controller.h"

using Controller = CJXQPDF_PageSectionEditCtrl;

std::optional<std::u16string> Controller::GetFocusHtml(Page*) { return {}; }
