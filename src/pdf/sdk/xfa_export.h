#pragma once

// The data of an XFA form for others: as a file that the user has chosen, to a web address, or as mail.

#include <optional>
#include <string>
#include <string_view>

#include "pdf/sdk/form_host.h"

namespace pdf {

// Where a form's button sends the form, and what of it.
struct XfaSubmission {
  enum class Format { Xml, Xdp, Other };

  std::u16string target = {};
  Format format = Format::Xdp;
  std::u16string packets = {};  // of an XDP, their names with blanks between them; empty: all
};

// "mailto:a@b.c?cc=d@e.f&subject=Order". Nothing for other addresses, and for one without a receiver.
std::optional<MailRequest> MailToInfo(std::u16string_view url);

}  // namespace pdf
