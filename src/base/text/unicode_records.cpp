#include "base/text/unicode_records.h"

namespace base::unicode_tables {

#include "base/text/unicode_records.inc"

}  // namespace base::unicode_tables
