#pragma once

#include <memory>

#include "editors/section_merge/section_merge.h"

namespace editors {

enum class MergeKind : uint8_t {
  TextBoxes = 1,   // by geometry, into paragraphs
  Similarity = 2,  // by geometry, into stacks of lines of one look
  Sections = 3,    // as the layout engine sees the page
};

}  // namespace editors

// Any of the merges behind one type. Its results are those of the last Merge; what it inherits besides
// belongs to no merge, and stays empty.
class CPDFSDK_SectionMergeProxy final : public CPDFSDK_TextBoxMerge {
 public:
  explicit CPDFSDK_SectionMergeProxy(editors::MergeKind kind);

  void SetMergeOption(IJXQ_Page* page) override { inner_->SetMergeOption(page); }
  bool Merge(CJXQPDF_PageObjects* owner, uint32_t mode, const CJXQ_Matrix* matrix = nullptr) override {
    return inner_->Merge(owner, mode, matrix);
  }
  std::vector<TextBoxBlock>& GetBlocks() override { return inner_->GetBlocks(); }
  std::vector<CJXQ_FloatRect> GetRects(pdf::MergeRects kind) override { return inner_->GetRects(kind); }

  // Only MergeKind::Sections has these.
  bool WereObjectsSplit() const { return sections_ && sections_->WereObjectsSplit(); }
  std::vector<MergeSectionRecord>& GetSectionRecords();
  std::vector<LayoutTableHtml> TakeTableLayouts();
  void SetPublisherNotice(const layout::PublisherNotice* notice) {
    if (sections_) sections_->SetPublisherNotice(notice);
  }

 private:
  std::unique_ptr<CPDFSDK_TextBoxMerge> inner_;
  CPDFSDK_LrSectionMerge* sections_ = nullptr;  // the same, if it is one
  std::vector<MergeSectionRecord> no_tables_;
};
