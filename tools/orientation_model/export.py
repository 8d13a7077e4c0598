#!/usr/bin/python3
"""Calibrates a checkpoint on the "val" pages and writes it as the two files that the engine reads."""
import argparse
from pathlib import Path

import numpy as np
import torch

import blobs
import network
import pages
import report


def best_temperature(scores):
    """The engine acts on probabilities near 0.98 and 0.99, so they have to be honest."""
    def surprise(temperature):
        return -np.log(report.probabilities(scores / temperature).diagonal(axis1=1, axis2=2) + 1e-12).mean()
    return float(min(np.geomspace(0.25, 4, 81), key=surprise))


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument('checkpoint', type=Path)
    parser.add_argument('model', type=Path, help='a folder; the one built into the module is data/')
    parser.add_argument('page_sets', type=Path, nargs='+')
    options = parser.parse_args()

    model = network.folded(torch.load(options.checkpoint))
    blobs.write(model, options.model)
    temperature = best_temperature(report.score(options.model, pages.read(options.page_sets, 'val')))
    for values in model[-1].parameters():
        values.data /= temperature
    blobs.write(model, options.model)
    print(f'written to {options.model}, with a temperature of {temperature:.2f}')


if __name__ == '__main__':
    main()
