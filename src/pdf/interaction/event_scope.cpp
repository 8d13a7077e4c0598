#include "pdf/interaction/event_scope.h"

#include <atomic>
#include <utility>
#include <vector>

#include "pdf/interaction/event_number.h"

namespace pdf {
namespace {

struct ReleasedObjects {
  int open_scopes = 0;
  uint64_t event = 0;
  std::vector<std::shared_ptr<void>> objects;
};

thread_local ReleasedObjects released_objects;

}  // namespace

EventScope::EventScope() {
  static std::atomic<uint64_t> events = 0;
  if (released_objects.open_scopes++ == 0) released_objects.event = ++events;
}

uint64_t GetEventNumber() { return released_objects.open_scopes > 0 ? released_objects.event : 0; }

EventScope::~EventScope() {
  // What is destroyed may release more, so the scope stays open until nothing is left.
  while (released_objects.open_scopes == 1 && !released_objects.objects.empty()) {
    auto objects = std::exchange(released_objects.objects, {});
    for (std::shared_ptr<void>& object : objects) object.reset();  // in the order in which they went
  }
  --released_objects.open_scopes;
}

void EventScope::Keep(std::shared_ptr<void> object) {
  if (released_objects.open_scopes > 0) released_objects.objects.push_back(std::move(object));
}

}  // namespace pdf
