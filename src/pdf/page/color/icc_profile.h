#pragma once

#include <memory>
#include <mutex>

#include "base/bytes.h"

namespace host {
class IccTransform;
}

// An embedded ICC profile. Building a transform takes milliseconds and most profiles are sRGB or never
// used, so only the header is read at first.
class CJXQPDF_IccProfile {
 public:
  explicit CJXQPDF_IccProfile(base::Bytes data);
  ~CJXQPDF_IccProfile();

  base::ByteSpan data() const { return data_; }
  // Returns 0 when the data is no profile.
  int component_count() const { return component_count_; }
  bool is_srgb() const { return is_srgb_; }
  bool is_lab() const;

  // Returns null for sRGB, which needs none, and for an unusable profile.
  const host::IccTransform* GetTransform() const;

 private:
  base::Bytes data_;
  int component_count_;
  bool is_srgb_;
  mutable std::once_flag transform_made_;
  mutable std::unique_ptr<host::IccTransform> transform_;
};
