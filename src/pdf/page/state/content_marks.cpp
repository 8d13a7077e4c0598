#include "pdf/page/state/content_marks.h"

void CJXQPDF_ContentMarks::AddMark(CJXQPDF_MarkedContentItem item) {
  GetModify().items.push_back(std::move(item));
}

void CJXQPDF_ContentMarks::DeleteLastMark() {
  if (GetItems().size() <= 1) {
    Release();
  } else {
    GetModify().items.pop_back();
  }
}

const CJXQPDF_MarkedContentItem* CJXQPDF_ContentMarks::LookupMark(std::string_view name) const {
  for (const CJXQPDF_MarkedContentItem& item : GetItems()) {
    if (item.name == name) return &item;
  }
  return nullptr;
}

std::span<const CJXQPDF_MarkedContentItem> CJXQPDF_ContentMarks::GetItems() const {
  if (IsNull()) return {};
  return Get()->items;
}
