#pragma once

#include <memory>
#include <utility>
#include <vector>

// Lets a higher layer hang its own data on a shared object, such as a document, that knows nothing
// of it. The key is the address of something that the data's owner has. Not locked.
class CJXQ_PrivateData {
 public:
  CJXQ_PrivateData() = default;
  CJXQ_PrivateData(const CJXQ_PrivateData&) = delete;
  CJXQ_PrivateData& operator=(const CJXQ_PrivateData&) = delete;
  ~CJXQ_PrivateData() { ClearAll(); }

  // Replaces what the key had. A null key is ignored.
  void SetPrivateData(const void* key, std::shared_ptr<void> data);

  // T is the type that was stored under this key.
  template <class T>
  T* GetPrivateData(const void* key) const {
    return static_cast<T*>(Find(key));
  }

  // Hands the data back to the caller; null for an unknown key.
  std::shared_ptr<void> RemovePrivateData(const void* key);

  void ClearAll();

 private:
  void* Find(const void* key) const;

  std::vector<std::pair<const void*, std::shared_ptr<void>>> entries_;
};
