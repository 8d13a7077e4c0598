#include "base/private_data.h"

#include <algorithm>

void CJXQ_PrivateData::SetPrivateData(const void* key, std::shared_ptr<void> data) {
  if (!key) return;
  const std::shared_ptr<void> replaced = RemovePrivateData(key);
  entries_.emplace_back(key, std::move(data));
}

void* CJXQ_PrivateData::Find(const void* key) const {
  for (const auto& [entry_key, data] : entries_) {
    if (entry_key == key) return data.get();
  }
  return nullptr;
}

std::shared_ptr<void> CJXQ_PrivateData::RemovePrivateData(const void* key) {
  const auto entry = std::ranges::find(entries_, key, [](const auto& pair) { return pair.first; });
  if (entry == entries_.end()) return nullptr;
  std::shared_ptr<void> data = std::move(entry->second);
  entries_.erase(entry);
  return data;
}

// Newest first, and each out of the list before it ends: its destructor may ask for older data.
void CJXQ_PrivateData::ClearAll() {
  while (!entries_.empty()) RemovePrivateData(entries_.back().first);
}
