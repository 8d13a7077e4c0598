// Which editor edits which kind of thing. A kind without one can't be selected.

#include "editors/manager/edit_manager.h"

void CJXQPDF_EditManager::CreateEditors() {}
