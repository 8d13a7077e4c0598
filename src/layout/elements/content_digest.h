#pragma once

#include "layout/elements/page_object_link.h"

namespace layout {

// Returns the SHA-1 of the bytes that GetContentBytes tells; nothing where there are none. One image within
// different forms has different digests.
std::optional<ContentDigest> GetContentDigest(const CJXQDFLR_PageObjectElement& link);

}  // namespace layout
