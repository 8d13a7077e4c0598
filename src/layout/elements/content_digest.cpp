/*
 * Hashes a link's content bytes, which for an image are first extended by its surroundings.
 */
#include "layout/elements/content_digest.h"

#include "base/digests.h"

namespace layout {

std::optional<ContentDigest> GetContentDigest(const CJXQDFLR_PageObjectElement& link) {
  std::optional<std::string> bytes = link.GetContentBytes();
  if (!bytes) return std::nullopt;
  if (link.GetType() == LinkType::kImage) {
    // Numbers are appended from the innermost form outwards, up to the first parent that is no
    // form.
    for (const auto* form = link.GetParent(); form && form->GetType() == LinkType::kForm;
         form = form->GetParent()) {
      *bytes += std::to_string(form->GetObjectNumber());
    }
  }
  return Sha1Digest(base::AsBytes(*bytes));
}

}  // namespace layout
