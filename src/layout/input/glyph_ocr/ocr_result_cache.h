#pragma once

#include <algorithm>
#include <cstdint>
#include <list>
#include <unordered_map>

#include "layout/framework/fonts/glyph_readers.h"

namespace layout {

// When it is full, what was asked for longest ago goes.
template <class Value>
class CJXQDFLR_LruCache {
 public:
  explicit CJXQDFLR_LruCache(size_t capacity) : capacity_(std::max<size_t>(capacity, 1)) {}
  CJXQDFLR_LruCache(CJXQDFLR_LruCache&&) = default;  // a copy's places would lie in the other's list
  CJXQDFLR_LruCache& operator=(CJXQDFLR_LruCache&&) = default;

  Value* Find(uint32_t key) {
    const auto place = places_.find(key);
    if (place == places_.end()) return nullptr;
    entries_.splice(entries_.begin(), entries_, place->second);
    return &place->second->second;
  }

  Value& Insert(uint32_t key, Value value) {
    if (Value* old = Find(key)) return *old = std::move(value);
    if (entries_.size() == capacity_) {
      places_.erase(entries_.back().first);
      entries_.pop_back();
    }
    entries_.emplace_front(key, std::move(value));
    places_[key] = entries_.begin();
    return entries_.front().second;
  }

 private:
  using Entries = std::list<std::pair<uint32_t, Value>>;

  size_t capacity_;
  Entries entries_;  // the last used first
  std::unordered_map<uint32_t, typename Entries::iterator> places_;
};

// What the glyphs of one document were read as, by CJXQDFLR_FontUtils::GetFontKey and code. For one job at a
// time.
class CJXQDFLR_OcrResultCache {
 public:
  CJXQDFLR_OcrResultCache(size_t fonts, size_t glyphs_per_font)
      : fonts_(fonts), glyphs_per_font_(glyphs_per_font) {}

  const GlyphReading* Find(uint32_t font_key, int code) {
    Glyphs* const glyphs = fonts_.Find(font_key);
    return glyphs ? glyphs->Find(code) : nullptr;
  }

  void Insert(uint32_t font_key, int code, const GlyphReading& reading) {
    Glyphs* const glyphs = fonts_.Find(font_key);
    (glyphs ? *glyphs : fonts_.Insert(font_key, Glyphs(glyphs_per_font_))).Insert(code, reading);
  }

 private:
  using Glyphs = CJXQDFLR_LruCache<GlyphReading>;

  CJXQDFLR_LruCache<Glyphs> fonts_;
  size_t glyphs_per_font_;
};

}  // namespace layout
