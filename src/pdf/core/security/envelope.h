#pragma once

// PKCS#7 envelopes: a secret that only the holders of certain certificates can read.

#include <optional>
#include <string>

#include "pdf/core/security/security_handler.h"

namespace pdf {

// The content of the first envelope that the PKCS#12 file opens and that `is_wanted`.
std::optional<std::string> OpenFirstEnvelope(std::span<const std::string> envelopes,
                                             const CertificateFile& identity,
                                             bool (*is_wanted)(std::string_view content));

// The recipients' files may be DER, PEM or PKCS#12. Nothing if one of them cannot be read.
std::optional<std::string> SealEnvelope(std::string_view content,
                                        std::span<const CertificateFile> recipients);

}  // namespace pdf
