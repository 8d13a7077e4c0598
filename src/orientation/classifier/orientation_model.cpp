/*
 * Runs the network on a picture of a page and turns its four scores into a number of quarter turns
 * with a probability. The module loads the one model on first use, under its mutex, and releases
 * the mutex before running. Each run borrows a Memory from a shared stack, or makes one if the
 * stack is empty, and returns it after success. A picture thus passes through the input maker, an
 * optional half turn, the network and MostProbable.
 */
#include "orientation/classifier/orientation_model.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "orientation/classifier/model_input.h"
#include "orientation/classifier/network.h"
#include "orientation/classifier/stored_model.h"

using orientation::Classification;
using orientation::TurnScores;
using orientation::View;

Classification orientation::MostProbable(const TurnScores& scores) {
  // In double precision, where even a wildly sure network does not overflow.
  double sum = 1e-6;
  // A float exponential overflows beyond about 88, a double one only beyond about 709; a score of
  // 200 gives roughly 7e86.
  for (const float score : scores) sum += std::exp(double{score});
  const auto best = std::ranges::max_element(scores);
  return {static_cast<int>(best - scores.begin()), static_cast<float>(std::exp(double{*best}) / sum)};
}

struct JXQDFAIMODEL_Rotate::Memory {
  orientation::ModelInputMaker input_maker;
  orientation::Network::Workspace workspace;
};

// Defined here, where Network and Memory are complete types, as the unique_ptr members need for
// destroying them.
JXQDFAIMODEL_Rotate::JXQDFAIMODEL_Rotate() = default;
JXQDFAIMODEL_Rotate::~JXQDFAIMODEL_Rotate() = default;

// Must be done before other threads call Run, which reads network_ without the lock; the module
// ensures this by loading inside Model().
bool JXQDFAIMODEL_Rotate::Load(base::ByteSpan description, base::ByteSpan weights) try {
  if (network_) return false;
  std::optional<orientation::Network> network = orientation::Network::Load(description, weights);
  if (network) network_ = std::make_unique<orientation::Network>(std::move(*network));
  // Moving the network out leaves the optional engaged, so this still tells whether loading
  // succeeded.
  return network.has_value();
} catch (const std::bad_alloc&) {
  return false;
}

// The lock covers only the stack. The memory leaves it altogether, so no two runs ever share one.
std::unique_ptr<JXQDFAIMODEL_Rotate::Memory> JXQDFAIMODEL_Rotate::TakeMemory() {
  const std::lock_guard lock(mutex_);
  if (idle_memory_.empty()) return std::make_unique<Memory>();
  std::unique_ptr<Memory> memory = std::move(idle_memory_.back());
  idle_memory_.pop_back();
  return memory;
}

std::optional<TurnScores> JXQDFAIMODEL_Rotate::Run(const ModelImage& image, View view) try {
  if (!network_ || image.IsEmpty()) return std::nullopt;
  std::unique_ptr<Memory> memory = TakeMemory();
  memory->input_maker.Make(image, memory->workspace.input);
  if (view == View::HalfTurned) orientation::TurnByHalf(memory->workspace.input);

  const orientation::Blob* const output = network_->Run(memory->workspace);
  TurnScores scores;
  if (!output || output->Values().size() != scores.size()) return std::nullopt;
  // The scores are copied out before the memory goes back, because another thread may take it at
  // once.
  std::ranges::copy(output->Values(), scores.begin());

  const std::lock_guard lock(mutex_);
  idle_memory_.push_back(std::move(memory));
  return scores;
} catch (const std::bad_alloc&) {
  return std::nullopt;
}

std::unique_ptr<JXQDFAIMODEL_Rotate> NewRotateModel() {
  auto model = std::make_unique<JXQDFAIMODEL_Rotate>();
  // Without the move, the conditional expression would have to copy the unique_ptr, which is
  // impossible.
  return model->Load(RotateModelParam(), RotateModelWeights()) ? std::move(model) : nullptr;
}

CJXQDF_Rotate_Module& CJXQDF_Rotate_Module::GetInstance() {
  static CJXQDF_Rotate_Module module;
  return module;
}

JXQDFAIMODEL_Rotate* CJXQDF_Rotate_Module::Model() {
  const std::lock_guard lock(mutex_);
  // After a failed load the pointer stays null and the next call tries again. Once set it is not
  // replaced, so the returned pointer stays good after unlocking.
  if (!model_) model_ = NewRotateModel();
  return model_.get();
}

std::optional<Classification> CJXQDF_Rotate_Module::Run(const ModelImage& image, View view) {
  JXQDFAIMODEL_Rotate* const model = Model();
  const std::optional<TurnScores> scores = model ? model->Run(image, view) : std::nullopt;
  return scores ? std::optional(orientation::MostProbable(*scores)) : std::nullopt;
}
