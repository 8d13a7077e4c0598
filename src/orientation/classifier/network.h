#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "orientation/classifier/blob.h"
#include "orientation/classifier/layer.h"

namespace orientation {

// A loaded network whose first blob is its input and whose last is its output. It never changes;
// what a run writes goes into the caller's workspace, so threads can share one network.
class Network {
 public:
  // The blobs of a run. After the first run with an input of some size, further ones allocate nothing.
  struct Workspace {
    Blob input;  // filled by the caller, and left as it is
    std::vector<Blob> buffers;
  };

  // Returns nothing unless both files are sound, fit each other and are used up exactly.
  static std::optional<Network> Load(base::ByteSpan description, base::ByteSpan weights);

  // The output, which lies in the workspace; null when some layer cannot take the shape it gets.
  const Blob* Run(Workspace& workspace) const;

 private:
  // Blobs that are never needed at the same time share a buffer, so that a run stays in the cache.
  using Buffer = int;
  static constexpr Buffer kInputBuffer = -1;

  struct Step {
    std::unique_ptr<Layer> layer;
    std::vector<Buffer> inputs;
    Buffer output;
  };

  class Planner;

  std::vector<Step> steps_;
  Buffer output_ = kInputBuffer;
  int buffer_count_ = 0;
};

}  // namespace orientation
