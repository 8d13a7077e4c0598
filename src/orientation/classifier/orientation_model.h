#pragma once

// Looks at the picture of a page and says how its content is turned.

#include <array>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "orientation/classifier/model_image.h"

namespace orientation {

class Network;

struct Classification {
  int turns = 0;  // the content looks turned clockwise by so many quarter turns
  float probability = 0;
};

// The network's outputs: how much speaks for each number of turns.
using TurnScores = std::array<float, 4>;

// The best score, the first of equals, with its share of the softmax.
Classification MostProbable(const TurnScores& scores);

// How the picture is shown to the network.
enum class View { AsItIs, HalfTurned };

}  // namespace orientation

// A network with four outputs. Threads run it side by side, each in working memory that is kept for
// the next run.
class JXQDFAIMODEL_Rotate {
 public:
  JXQDFAIMODEL_Rotate();
  ~JXQDFAIMODEL_Rotate();

  // Returns false for unsound files, and when a network is loaded already.
  bool Load(base::ByteSpan description, base::ByteSpan weights);

  // Returns nothing for an empty picture, a network that does not end in four values, or lack of memory.
  std::optional<orientation::TurnScores> Run(const ModelImage& image,
                                             orientation::View view = orientation::View::AsItIs);

 private:
  struct Memory;

  std::unique_ptr<Memory> TakeMemory();

  std::unique_ptr<orientation::Network> network_;
  std::mutex mutex_;
  std::vector<std::unique_ptr<Memory>> idle_memory_;
};

// Makes a classifier with the stored model; null for lack of memory.
std::unique_ptr<JXQDFAIMODEL_Rotate> NewRotateModel();

// The one classifier of the process. The first run loads it.
class CJXQDF_Rotate_Module {
 public:
  static CJXQDF_Rotate_Module& GetInstance();

  // The picture may have any shape and be transparent: it is read as lying on a white square.
  std::optional<orientation::Classification> Run(const ModelImage& image,
                                                 orientation::View view = orientation::View::AsItIs);

 private:
  JXQDFAIMODEL_Rotate* Model();

  std::mutex mutex_;
  std::unique_ptr<JXQDFAIMODEL_Rotate> model_;
};
