#pragma once

// A script may remove the very field, widget or page that is being worked on. While an event is handled, such
// things therefore only count as gone; they are destroyed when the event has ended.

#include <concepts>
#include <memory>

namespace pdf {

class Removable {
 public:
  // Returns whether the object is gone. This is asked after every script.
  bool IsGone() const { return is_gone_; }
  void MarkGone() { is_gone_ = true; }

 protected:
  ~Removable() = default;

 private:
  bool is_gone_ = false;
};

// Stands at every way in from the host. Scopes may lie inside each other.
class [[nodiscard]] EventScope {
 public:
  EventScope();
  EventScope(const EventScope&) = delete;
  EventScope& operator=(const EventScope&) = delete;
  ~EventScope();

  // Destroys the object when the outermost scope of this thread ends, or at once without one.
  template <class T>
  static void Release(std::unique_ptr<T> object) {
    if constexpr (std::derived_from<T, Removable>) {
      if (object) object->MarkGone();
    }
    Keep(std::shared_ptr<void>(std::shared_ptr<T>(std::move(object))));
  }

 private:
  static void Keep(std::shared_ptr<void> object);
};

}  // namespace pdf
