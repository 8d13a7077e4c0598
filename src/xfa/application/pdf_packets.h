#pragma once

#include <string>

#include "pdf/core/objects/fwd.h"

// The XML of the form in a PDF file, its packets one after another. Empty without one.
std::string ReadXfaPackets(CJXQPDF_Document& document);
