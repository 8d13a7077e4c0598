#pragma once

// The engine context: the host's settings, and the font machinery of one thread. It belongs to the
// host; the engine reaches it through the getter that the host installs.

#include <array>
#include <cstdint>
#include <mutex>
#include <string>

#include "services/fwd.h"
#include "services/lazy.h"

class CJXQ_FontFaceManager;

namespace host {

// A bit of EngineOptions::features.
inline constexpr uint16_t kThinLinesAndSmallText = 0x2000;

inline constexpr int32_t kNoCacheLimit = -1;

// The font that the host wants in annotations and form fields.
struct AnnotFontSettings {
  std::u16string name;
  std::array<uint32_t, 4> values{};
};

// What the host decides and the engine only reads.
struct EngineOptions {
  int32_t image_cache_limit = kNoCacheLimit;  // bytes of decoded images per page
  uint16_t features = 0;
  bool feature_switch = false;  // more Unicode from fonts; shaped Thai; spaces found in page text
  bool api_switch = false;
  bool object_editor_switch = false;
  bool render_switch = false;  // colours become 1-bit masks by their luminance
  bool text_editor_switch = false;
  bool table_editor_switch = false;
  uint32_t context_kind = 0;
  AnnotFontSettings annot_font;
  std::array<float, 4> appearance_transform{1, 0, 0, 1};  // a, b, c, d for annotation icons
};

}  // namespace host

class CJXQ_EngineContext {
 public:
  host::EngineOptions& Options() { return options_; }
  const host::EngineOptions& Options() const { return options_; }

  uint16_t TestOptionBits(uint16_t mask) const { return options_.features & mask; }
  bool HasFeature(uint16_t mask) const { return TestOptionBits(mask) != 0; }
  bool HasCacheLimit() const { return options_.image_cache_limit != host::kNoCacheLimit; }
  int32_t GetCacheLimit() const { return options_.image_cache_limit; }
  bool IsFeatureSwitchOn() const { return options_.feature_switch; }
  bool GetRenderSwitch() const { return options_.render_switch; }
  uint32_t GetOptionWord() const { return options_.context_kind; }
  const host::AnnotFontSettings& GetOptionRecord() const { return options_.annot_font; }

  // The lock is held around all work on FreeType faces; it is taken before a font's own lock.
  std::recursive_mutex& TextLock() { return text_lock_; }

  // These are used like pointers: `context.GetFontFaceManager()->...`.
  host::Lazy<CJXQ_FontFaceManager>& GetFontFaceManager() { return font_faces_; }

 private:
  host::EngineOptions options_;
  std::recursive_mutex text_lock_;
  host::Lazy<CJXQ_FontFaceManager> font_faces_;
};

using EngineContextGetter = CJXQ_EngineContext* (*)();

// Holds for the whole process. Null takes the getter away.
void SetEngineContextGetter(EngineContextGetter getter);

// The calling thread's context; null without a host.
CJXQ_EngineContext* GetThreadEngineContext();

// Returns false without a context.
bool IsContextFeatureEnabled();

namespace host {

// Code that cannot run without a host calls this.
inline CJXQ_EngineContext& Context() { return *GetThreadEngineContext(); }

}  // namespace host
