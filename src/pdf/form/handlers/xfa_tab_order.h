#pragma once

#include <vector>

#include "pdf/sdk/fwd.h"

namespace pdf {

// Puts the fields of a page into the order in which the XFA form below them leads from one to the next. Those
// that it says nothing of stay behind their neighbours, and a page with an order of its own keeps that.
std::vector<CPDFSDK_Annot*> FollowXfaForm(const CPDFSDK_ViewPage& view, std::vector<CPDFSDK_Annot*> annots);

}  // namespace pdf
