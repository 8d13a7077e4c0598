"""The two files that the engine reads (src/orientation/classifier/network_format.cpp)."""
import struct

import numpy as np
import torch
from torch import nn

import engine
import network

MAGIC, END_OF_SETTINGS, FIRST_ARRAY_ID, HALF_PRECISION = 7767517, -233, -23300, 0x01306B47
(CONVOLUTION, FLATTEN, INNER_PRODUCT, INPUT, POOLING, REDUCTION, SPLIT, BINARY_OP, DEPTHWISE, HARD_SIGMOID,
 HARD_SWISH) = 6, 14, 15, 16, 21, 25, 33, 40, 42, 65, 67
GATE_SLOPE = {0: 1 / 6}
BRIGHTNESS = torch.tensor([0.299, 0.587, 0.114]).view(1, 3, 1, 1)


def _words(*values):
    return b''.join(struct.pack('<f' if isinstance(value, float) else '<i', value) for value in values)


def _stored_weight(model, layer):
    return layer.weight.detach() * (BRIGHTNESS if layer is model[0] else 1)


def _weighted_layers(model):
    return [layer for layer in model.modules() if isinstance(layer, (nn.Conv2d, nn.Linear))]


class _Description:
    def __init__(self, model):
        self.model, self.layers, self.blob_count = model, [], 0
        blob = self.add(INPUT, [], {})
        for layer in model:
            blob = self.add_module(layer, blob)

    def add(self, kind, inputs, settings, outputs=1):
        """Answers the first output blob."""
        first = self.blob_count
        self.blob_count += outputs
        words = [kind, len(inputs), outputs, *inputs, *range(first, self.blob_count)]
        for key, value in settings.items():
            words += [FIRST_ARRAY_ID - key, len(value), *value] if isinstance(value, list) else [key, value]
        self.layers.append(_words(*words, END_OF_SETTINGS))
        return first

    def add_convolution(self, layer, blob, relu=False):
        settings = {0: layer.out_channels, 1: layer.kernel_size[0], 3: layer.stride[0], 4: layer.padding[0], 5: 1,
                    6: _stored_weight(self.model, layer).numel(), 7: layer.groups, 9: int(relu)}
        defaults = {3: 1, 4: 0, 7: 1, 9: 0}
        settings = {key: value for key, value in settings.items() if value != defaults.get(key)}
        return self.add(DEPTHWISE if layer.groups > 1 else CONVOLUTION, [blob], settings)

    def add_gate(self, gate, blob):
        kept = self.add(SPLIT, [blob], {}, outputs=2)
        means = self.add(REDUCTION, [kept + 1], {0: 3, 1: 0, 3: [2, 3], 4: 1})
        factors = self.add_convolution(gate.expand, self.add_convolution(gate.squeeze, means, relu=True))
        return self.add(BINARY_OP, [kept, self.add(HARD_SIGMOID, [factors], GATE_SLOPE)], {0: 2})

    def add_module(self, layer, blob):
        match layer:
            case nn.Conv2d():
                return self.add_convolution(layer, blob)
            case network.ChannelGate():
                return self.add_gate(layer, blob)
            case nn.Hardswish():
                return self.add(HARD_SWISH, [blob], GATE_SLOPE)
            case nn.AdaptiveAvgPool2d():
                return self.add(POOLING, [blob], {0: 1, 4: 1})
            case nn.Linear():
                blob = self.add(FLATTEN, [blob], {}) if layer is self.model[-1] else blob
                return self.add(INNER_PRODUCT, [blob], {0: layer.out_features, 1: 1, 2: layer.weight.numel()})
            case nn.Flatten() | nn.Dropout():
                return blob
        raise ValueError(f'the runner has no layer for {layer}')

    def __bytes__(self):
        return _words(MAGIC, len(self.layers), self.blob_count) + b''.join(self.layers)


def write(model, folder):
    """The model must be without batch normalisation."""
    weights = b''
    for layer in _weighted_layers(model):
        halves = _stored_weight(model, layer).numpy().astype('<f2')
        if not np.isfinite(halves).all():
            raise SystemExit('a weight is too large for half precision')
        weights += _words(HALF_PRECISION) + halves.tobytes() + bytes(-halves.nbytes % 4)
        weights += layer.bias.detach().numpy().astype('<f4').tobytes()
    folder.mkdir(parents=True, exist_ok=True)
    (folder / engine.DESCRIPTION).write_bytes(bytes(_Description(model)))
    (folder / engine.WEIGHTS).write_bytes(weights)


def read(folder):
    model = network.make(normalised=False)
    if (folder / engine.DESCRIPTION).read_bytes() != bytes(_Description(model)):
        raise SystemExit(f'the model in {folder} is not built like the one in network.py')

    with open(folder / engine.WEIGHTS, 'rb') as file:
        for layer in _weighted_layers(model):
            shape = _stored_weight(model, layer).shape
            file.read(4)  # the tag
            halves = np.fromfile(file, '<f2', shape.numel())
            file.read(-halves.nbytes % 4)
            weight = torch.tensor(halves.astype(np.float32)).view(shape)
            layer.weight.data = weight.sum(1, keepdim=True) if layer is model[0] else weight
            layer.bias.data = torch.tensor(np.fromfile(file, '<f4', layer.bias.numel()))
    return model
