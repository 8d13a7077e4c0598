#pragma once

// What a user has entered goes back into the PDF file that holds the form.

#include <string>
#include <string_view>

#include "base/wide_string.h"
#include "pdf/api/fwd.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/sdk/fwd.h"
#include "xfa/fwd.h"

namespace xfa {

// For an application that is about to save a document: stores what has been entered into its XFA form since
// it was opened. Other programs take the values from there, also where PDF fields show them. Does nothing for
// documents without such a form. False if it can't be stored.
bool StoreForm(const CVQZ_PDFDocument& document);
bool StoreForm(const CPDFXFA_Document& document);

// Stores the data, and the form's state: what the data do not hold, such as parts that scripts have hidden.
// The state comes back as long as nobody else changes the data. False, and nothing changes, if the file has
// no such form.
bool StoreForm(XfaDocument& form, CJXQPDF_Document& pdf);

// Replaces a packet, or adds it as the last. False without a form.
bool StorePacket(CJXQPDF_Document& pdf, std::string_view name, const std::string& xml);

}  // namespace xfa
