// Lets the Python tools use the engine's own shrinking and its own runner (see engine.py).
//
//   orientation_probe input                        for each picture: the model's input, 416 * 416 * 3 floats
//   orientation_probe scores DESCRIPTION WEIGHTS   for each picture: the network's outputs, 4 floats
//
// Pictures arrive on standard input: width and height as 32-bit words, then blue, green, red, alpha.

#include <cstdio>
#include <functional>
#include <span>
#include <string_view>

#include "base/file_stream.h"
#include "orientation/classifier/model_input.h"
#include "orientation/classifier/orientation_model.h"

namespace {

constexpr int64_t kLargestFile = 1 << 28;

bool Answer(std::span<const float> values) {
  return std::fwrite(values.data(), values.size_bytes(), 1, stdout) == 1 && std::fflush(stdout) == 0;
}

bool ForEachPicture(const std::function<bool(const ModelImage&)>& answer) {
  for (uint32_t size[2]; std::fread(size, sizeof size, 1, stdin) == 1;) {
    const size_t stride = size_t{4} * size[0];
    base::Bytes pixels(stride * size[1]);
    ModelImage image;
    if (std::fread(pixels.data(), pixels.size(), 1, stdin) != 1) return false;
    if (!image.Set(size[0], size[1], ModelImage::Format::Argb32, pixels, stride) || !answer(image))
      return false;
  }
  return true;
}

bool WriteInputs() {
  orientation::ModelInputMaker maker;
  orientation::Blob input;
  return ForEachPicture([&](const ModelImage& image) {
    maker.Make(image, input);
    return Answer(input.Values());
  });
}

bool WriteScores(const char* description_path, const char* weights_path) {
  const auto description = base::ReadWholeFile(description_path, kLargestFile);
  const auto weights = base::ReadWholeFile(weights_path, kLargestFile);
  JXQDFAIMODEL_Rotate model;
  return description && weights && model.Load(*description, *weights) &&
         ForEachPicture([&](const ModelImage& image) {
           const std::optional<orientation::TurnScores> scores = model.Run(image);
           return scores && Answer(*scores);
         });
}

}  // namespace

int main(int argc, char** argv) {
  const std::string_view verb = argc > 1 ? argv[1] : "";
  if (verb == "input" && argc == 2 && WriteInputs()) return 0;
  if (verb == "scores" && argc == 4 && WriteScores(argv[2], argv[3])) return 0;
  std::fputs("orientation_probe: wrong arguments, a model that the runner refuses, or a broken picture\n",
             stderr);
  return 1;
}
