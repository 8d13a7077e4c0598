/*
 * Decodes an object stream once and builds an index of its members from the pairs of number and
 * offset at its start. Objects are parsed only on request, by a binary search in that index, which
 * therefore has to stay sorted by number.
 */
#include "pdf/core/file/object_stream.h"

#include <algorithm>

#include "base/limits.h"
#include "pdf/core/file/syntax_parser.h"
#include "pdf/core/objects/stream_reader.h"

namespace pdf {

ObjectStream::ObjectStream(const CJXQPDF_Stream& stream) {
  CJXQPDF_StreamReader reader(&stream);
  is_decoded_ = reader.GetStream() && !reader.HasFailedToDecode();
  data_ = reader.DetachData();
  const int64_t count =
      std::min<int64_t>(stream.GetDict()->GetIntegerFor("N"), base::limits::kMaxObjectNumber);
  const int64_t first = stream.GetDict()->GetIntegerFor("First");

  CJXQPDF_SyntaxParser syntax(base::AsText(data_));
  for (int64_t i = 0; i < count; ++i) {
    const std::optional<int64_t> number = syntax.GetNextInteger();
    const std::optional<int64_t> offset = syntax.GetNextInteger();
    if (!number || !offset) break;
    // Keeps first + offset within the data without adding unchecked values: with First 10 and 100
    // bytes, offsets from -10 to 90 pass. ParseObject relies on this for its substr.
    if (*number <= 0 || *number > INT32_MAX || *offset < -first || *offset > syntax.GetSize() - first)
      continue;
    members_.push_back({static_cast<uint32_t>(*number), first + *offset});
  }
  if (!std::ranges::is_sorted(members_, {}, &Member::number)) {
    // Stable, so of several members with one number the lookup finds the one listed first.
    std::ranges::stable_sort(members_, {}, &Member::number);
  }
}

ObjectPtr ObjectStream::ParseObject(uint32_t number, CJXQPDF_IndirectObjects& holder,
                                    int64_t& allowance) const {
  const auto member = std::ranges::lower_bound(members_, number, {}, &Member::number);
  if (member == members_.end() || member->number != number) return nullptr;
  CJXQPDF_SyntaxParser syntax(base::AsText(data_).substr(member->offset, allowance));
  ObjectPtr object = syntax.GetObject(&holder);
  // The parser began at the member, so its position is the count of bytes used.
  allowance -= syntax.GetPosition();
  return object;
}

}  // namespace pdf
