/*
 * Creates the merge for a kind; tables are asked of it through a second pointer, and the kinds
 * without tables answer with empty lists.
 */
#include "editors/section_merge/section_merge_proxy.h"

#include "pdf/text/merge/similarity_merge.h"

CPDFSDK_SectionMergeProxy::CPDFSDK_SectionMergeProxy(editors::MergeKind kind) {
  if (kind == editors::MergeKind::Sections) {
    auto sections = std::make_unique<CPDFSDK_LrSectionMerge>();
    // Taken before the move below, which leaves the local pointer null; inner_ stays the owner.
    sections_ = sections.get();
    inner_ = std::move(sections);
  } else if (kind == editors::MergeKind::Similarity) {
    inner_ = std::make_unique<CPDFSDK_SimilarityMerge>();
  } else {
    inner_ = std::make_unique<CPDFSDK_TextBoxMerge>();
  }
}

std::vector<MergeSectionRecord>& CPDFSDK_SectionMergeProxy::GetSectionRecords() {
  return sections_ ? sections_->GetSectionRecords() : no_tables_;
}

std::vector<LayoutTableHtml> CPDFSDK_SectionMergeProxy::TakeTableLayouts() {
  return sections_ ? sections_->TakeTableLayouts() : std::vector<LayoutTableHtml>();
}
