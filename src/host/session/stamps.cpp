/*
 * Builds the three page-element editors around one shared page source.
 */
#include "host/session/stamps.h"

namespace host {

Stamps::Stamps(CPDFDoc_Environment& environment)
    : Stamps(std::make_shared<editors::PageSource>(environment)) {}

}  // namespace host
