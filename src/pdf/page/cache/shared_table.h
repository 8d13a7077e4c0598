#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

namespace pdf {

// Shared objects by key. It keeps all that somebody else holds, and of the rest at least the `spare` most
// recently used; the others go from time to time, at a constant cost per insertion.
template <class Key, class T>
class SharedTable {
 public:
  explicit SharedTable(size_t spare) : spare_(spare), trim_size_(2 * spare) {}

  std::shared_ptr<T> Find(const Key& key) {
    const auto found = entries_.find(key);
    if (found == entries_.end()) return nullptr;
    found->second.last_use = ++clock_;
    return found->second.value;
  }

  // The value under `key`, else what `make()` gives. A null is not remembered.
  template <class Make>
  std::shared_ptr<T> FindOrMake(const Key& key, Make make) {
    if (std::shared_ptr<T> found = Find(key)) return found;
    std::shared_ptr<T> made = make();
    if (made) Set(key, made);
    return made;
  }

  void Set(const Key& key, std::shared_ptr<T> value) {
    if (entries_.size() >= trim_size_) Trim();
    entries_[key] = {std::move(value), clock_ + 1, clock_ + 1};
    ++clock_;
  }

  void Erase(const Key& key) { entries_.erase(key); }

  template <class Test>
  void EraseIf(Test test) {
    std::erase_if(entries_, [&](const auto& entry) { return test(entry.first, *entry.second.value); });
  }

  // Drops what has been added after Now gave `moment`, unless somebody else holds it.
  uint64_t Now() const { return clock_; }
  void DropIdleSince(uint64_t moment) {
    std::erase_if(entries_, [moment](const auto& entry) {
      return entry.second.added > moment && entry.second.value.use_count() == 1;
    });
  }

  // The least recently used first.
  std::vector<std::shared_ptr<T>> Values() const {
    std::map<uint64_t, std::shared_ptr<T>> by_use;
    for (const auto& [key, entry] : entries_) by_use[entry.last_use] = entry.value;
    std::vector<std::shared_ptr<T>> values;
    for (auto& [use, value] : by_use) values.push_back(std::move(value));
    return values;
  }

  size_t size() const { return entries_.size(); }

 private:
  struct Entry {
    std::shared_ptr<T> value;
    uint64_t added = 0;
    uint64_t last_use = 0;
  };
  using Entries = std::map<Key, Entry>;

  void Trim() {
    std::vector<typename Entries::iterator> idle;
    for (auto it = entries_.begin(); it != entries_.end(); ++it) {
      if (it->second.value.use_count() == 1) idle.push_back(it);
    }
    std::ranges::sort(idle, std::greater(), [](auto it) { return it->second.last_use; });
    for (size_t i = spare_; i < idle.size(); ++i) entries_.erase(idle[i]);
    trim_size_ = entries_.size() + std::max(spare_, entries_.size() / 2);
  }

  Entries entries_;
  size_t spare_;
  size_t trim_size_;
  uint64_t clock_ = 0;
};

// Finds shared objects by key for as long as somebody else holds them. For keys that may go away together
// with the last holder, and for objects that are cheap to make again.
template <class Key, class T>
class WeakTable {
 public:
  template <class Make>
  std::shared_ptr<T> FindOrMake(const Key& key, Make make) {
    if (const auto found = entries_.find(key); found != entries_.end()) {
      if (std::shared_ptr<T> alive = found->second.lock()) return alive;
    }
    std::shared_ptr<T> made = make();
    if (entries_.size() >= sweep_size_) Sweep();
    entries_[key] = made;
    return made;
  }

  void Erase(const Key& key) { entries_.erase(key); }

 private:
  static constexpr size_t kLeastSweepSize = 64;

  void Sweep() {
    std::erase_if(entries_, [](const auto& entry) { return entry.second.expired(); });
    sweep_size_ = kLeastSweepSize + 2 * entries_.size();
  }

  std::map<Key, std::weak_ptr<T>> entries_;
  size_t sweep_size_ = kLeastSweepSize;
};

}  // namespace pdf
