#pragma once

// Web addresses in the text of a line. Between elements the text has no blanks: the page shows where a word
// ends.

#include <optional>
#include <string_view>
#include <vector>

#include "layout/basics/orientation.h"
#include "layout/elements/fwd.h"

namespace layout {

// ---- Texts alone

// Returns whether a dot is followed by a top-level domain, whatever comes behind that.
bool ContainsDomainName(std::u16string_view text);
// Returns whether it may hold an address at all.
bool MayHoldWebAddress(std::u16string_view text);
// Returns whether it is "http...", "www...", or a host that ends in a top-level domain.
bool IsWebAddressCandidate(std::u16string_view text);
bool IsIPv4Address(std::u16string_view text);

// ---- On the page. `direction` is that of the line; ranges count the units of the elements' joined text.

// Returns them in order. Null when a dotted IPv4 address stands before a web address: its numbers may be
// those of something else.
std::optional<std::vector<CJXQDFLR_IntRange>> FindWebAddresses(ElementSpan texts, PageDirection direction);
// Returns how far the address `above` goes on that ends the line before; 0 when it does not.
int FindEndOfWrappedAddress(std::u16string_view above, ElementSpan texts, PageDirection direction);

}  // namespace layout
