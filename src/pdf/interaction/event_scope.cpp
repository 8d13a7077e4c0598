#include "pdf/interaction/event_scope.h"

#include <utility>
#include <vector>

namespace pdf {
namespace {

struct ReleasedObjects {
  int open_scopes = 0;
  std::vector<std::shared_ptr<void>> objects;
};

thread_local ReleasedObjects released_objects;

}  // namespace

EventScope::EventScope() { ++released_objects.open_scopes; }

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
