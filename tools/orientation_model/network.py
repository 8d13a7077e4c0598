"""The network for training. It sees grey; export spreads its first layer over red, green and blue."""
from torch import nn

# Input channels, output channels, kernel, stride, and the channels of the gate (0: none).
BLOCKS = [(8, 16, 3, 1, 0), (16, 32, 3, 2, 0), (32, 32, 3, 1, 0), (32, 64, 3, 2, 0), (64, 64, 3, 1, 0),
          (64, 128, 3, 2, 0), *5 * [(128, 128, 5, 1, 0)], (128, 256, 5, 2, 32), (256, 256, 5, 1, 64)]


class ChannelGate(nn.Module):
    """Weighs each channel by what the whole picture shows."""

    def __init__(self, channels, reduced):
        super().__init__()
        self.squeeze = nn.Conv2d(channels, reduced, 1)
        self.expand = nn.Conv2d(reduced, channels, 1)

    def forward(self, values):
        means = values.mean((2, 3), keepdim=True)
        return values * nn.functional.hardsigmoid(self.expand(self.squeeze(means).relu()))


def make(normalised):
    """Training from nothing needs batch normalisation; an exported model has it folded in."""

    def convolution(inputs, outputs, kernel, stride=1, groups=1):
        layer = nn.Conv2d(inputs, outputs, kernel, stride, kernel // 2, groups=groups, bias=not normalised)
        return [layer, *([nn.BatchNorm2d(outputs)] if normalised else []), nn.Hardswish()]

    layers = convolution(1, 8, 3, 2)
    for inputs, outputs, kernel, stride, gate in BLOCKS:
        layers += convolution(inputs, inputs, kernel, stride, groups=inputs)
        layers += [ChannelGate(inputs, gate)] if gate else []
        layers += convolution(inputs, outputs, 1)
    return nn.Sequential(*layers, nn.AdaptiveAvgPool2d(1), nn.Flatten(), nn.Linear(256, 1280), nn.Hardswish(),
                         nn.Dropout(0.1), nn.Linear(1280, 4))


def folded(model):
    """The same function without batch normalisation."""
    result = make(normalised=False)
    layers = list(model.eval())
    for i in reversed(range(len(layers))):
        if isinstance(layers[i], nn.BatchNorm2d):
            layers[i - 1:i + 1] = [nn.utils.fuse_conv_bn_eval(layers[i - 1], layers[i])]
    result.load_state_dict(nn.Sequential(*layers).state_dict())
    return result.eval()
