// One run of the stored network: by our runner, and layer by layer by oneDNN as a yardstick.
// Run it with OMP_NUM_THREADS=1.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <oneapi/dnnl/dnnl.hpp>

#include "orientation/classifier/model_input.h"
#include "orientation/classifier/network.h"
#include "orientation/classifier/stored_model.h"

namespace orientation {
namespace {

// Each iteration builds a whole network from both stored files and destroys it within the same
// statement, so freeing it counts in the time as well.
void Load(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(Network::Load(RotateModelParam(), RotateModelWeights()));
}

void MakeInputOfA4(benchmark::State& state) {
  // These sides keep the proportions of A4: 421 / 298 is about 1.413, and 297 mm / 210 mm about
  // 1.414.
  constexpr int kWidth = 298, kHeight = 421;
  // Each byte is 200, the alpha included, so every pixel is partly transparent. Rows follow one
  // another without gaps, which is why the stride below is the width times 4.
  const base::Bytes pixels(kWidth * kHeight * 4, 200);
  ModelImage image;
  image.Set(kWidth, kHeight, ModelImage::Format::Argb32, pixels, kWidth * 4);
  ModelInputMaker maker;
  Blob input;
  for (auto _ : state) maker.Make(image, input);
}

void Run(benchmark::State& state) {
  const Network network = *Network::Load(RotateModelParam(), RotateModelWeights());
  Network::Workspace workspace;
  // The input is made once, before the timing, and the loop then reuses one workspace, much as the
  // classifier keeps its working memory between runs.
  ModelInputMaker().Make({}, workspace.input);
  for (auto _ : state) benchmark::DoNotOptimize(network.Run(workspace));
}

// Only the convolutions over pictures, each with its hard swish, in the layouts that oneDNN likes
// best and without conversions between them: this flatters it a little.
void RunConvolutionsInOneDnn(benchmark::State& state) {
  using dnnl::memory;
  const dnnl::engine engine(dnnl::engine::kind::cpu, 0);
  dnnl::stream stream(engine);
  const auto any_layout = [](const memory::dims& sizes) {
    return memory::desc(sizes, memory::data_type::f32, memory::format_tag::any);
  };
  // get_size() counts bytes, including any padding the chosen layout adds, hence the fill through
  // a char pointer. Filling also touches the memory before the timing starts.
  const auto zeros = [&](const memory::desc& layout) {
    memory values(layout, engine);
    std::fill_n(static_cast<char*>(values.get_data_handle()), layout.get_size(), 0);
    return values;
  };
  // As a post-operation the hard swish is part of executing the convolution, with no second step
  // over its output.
  dnnl::post_ops swish;
  swish.append_eltwise(1, dnnl::algorithm::eltwise_hardswish, 0, 0);
  dnnl::primitive_attr attributes;
  attributes.set_post_ops(swish);

  std::vector<std::pair<dnnl::primitive, std::unordered_map<int, memory>>> steps;
  const NetworkDescription description = *ReadNetworkDescription(RotateModelParam());
  // These two follow the picture from one convolution to the next, since the description stores no
  // input sizes.
  int side = kModelInputSide, inputs = 3;
  bool on_means = false;
  for (const LayerDescription& layer : description.layers) {
    // A reduction leaves the picture for its channel means, and the multiplication that applies
    // the resulting factors returns to it. Convolutions between the two work on single pixels and
    // are skipped.
    if (layer.type == LayerType::Reduction || layer.type == LayerType::BinaryOp) on_means = !on_means;
    const bool depthwise = layer.type == LayerType::ConvolutionDepthWise;
    if (on_means || (!depthwise && layer.type != LayerType::Convolution)) continue;

    const int outputs = layer.Int(0), kernel = layer.Int(1), stride = layer.Int(3, 1), padding = layer.Int(4);
    // Depthwise weights get a leading dimension for the groups, one per channel. Dividing the side
    // by the stride gives the true output size where padding is half the kernel, rounded down, and
    // the stride divides the side: 64 with kernel 3, stride 2 and padding 1 gives (64 + 2 - 3) / 2
    // + 1 = 32.
    const dnnl::convolution_forward::desc wanted(
        dnnl::prop_kind::forward_inference, dnnl::algorithm::convolution_direct,
        any_layout({1, inputs, side, side}),
        depthwise ? any_layout({outputs, 1, 1, kernel, kernel})
                  : any_layout({outputs, inputs, kernel, kernel}),
        any_layout({outputs}), any_layout({1, outputs, side / stride, side / stride}), {stride, stride},
        {padding, padding}, {padding, padding});
    const dnnl::convolution_forward::primitive_desc chosen(wanted, attributes, engine);
    // The memory is laid out as the chosen primitive asks, so execution needs no reordering. All
    // of this is built before the timed loop.
    steps.push_back({dnnl::convolution_forward(chosen),
                     {{DNNL_ARG_SRC, zeros(chosen.src_desc())},
                      {DNNL_ARG_WEIGHTS, zeros(chosen.weights_desc())},
                      {DNNL_ARG_BIAS, zeros(chosen.bias_desc())},
                      {DNNL_ARG_DST, zeros(chosen.dst_desc())}}});
    side /= stride;
    inputs = outputs;
  }

  for (auto _ : state) {
    for (const auto& [convolution, arguments] : steps) convolution.execute(stream, arguments);
    // Waiting inside the loop makes the iteration's time cover the finished work, not just its
    // submission.
    stream.wait();
  }
}

BENCHMARK(Load)->Unit(benchmark::kMillisecond);
BENCHMARK(MakeInputOfA4)->Unit(benchmark::kMillisecond);
BENCHMARK(Run)->Unit(benchmark::kMillisecond);
BENCHMARK(RunConvolutionsInOneDnn)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace orientation
