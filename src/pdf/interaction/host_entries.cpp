/*
 * Declines font requests by default, here where SuppliedFont is a complete type.
 */
#include "pdf/interaction/host_entries.h"

#include "pdf/interaction/font_request.h"

std::optional<pdf::SuppliedFont> pdf::HostEntries::RequestFont(const FontRequest&) { return {}; }
