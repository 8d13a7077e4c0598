#!/usr/bin/python3
"""Trains the network on page sets for a given time and writes a checkpoint."""
import argparse
import collections
import copy
import ctypes
import math
import os
import time
from pathlib import Path

# With these, which some machines set, matrix products take several times as long.
for variable in ('OPENBLAS_CORETYPE', 'OPENBLAS_L2_SIZE'):
    os.environ.pop(variable, None)

import numpy as np
import torch

import blobs
import distortions
import engine
import network
import non_documents
import pages

PAGES_IN_BATCH = 16
NON_DOCUMENTS_IN_BATCH = 2
NO_TURN = -1  # the label of a non-document
WARM_UP_SHARE = 0.03
AGREEMENT_WEIGHT = 0.25
SLOWEST_AVERAGE = 0.998
SECONDS_BETWEEN_SAVES = 30


class Batches(torch.utils.data.IterableDataset):
    """Endless batches in which each page comes twice in a row, a half turn apart: half turns are what
    the network gets wrong most. A few non-documents follow."""

    def __init__(self, training_pages, size, non_document_count=NON_DOCUMENTS_IN_BATCH):
        self.pages, self.size, self.non_document_count = training_pages, size, non_document_count
        # Rare scripts and looks come more often than their share, but not as often as common ones.
        group_sizes = collections.Counter((page.script, page.look) for page in self.pages)
        weights = np.array([group_sizes[page.script, page.look] ** -0.45 for page in self.pages])
        self.chances = weights / weights.sum()

    def __iter__(self):
        random = np.random.default_rng()
        while True:
            views, labels = [], []
            for page in random.choice(self.pages, PAGES_IN_BATCH, p=self.chances):
                view = distortions.training_view(page.picture(), self.size, 0.35, random)
                first = int(random.integers(2))
                for turns in (first, first + 2):
                    views.append(np.asarray(pages.turned(view, turns)))
                    labels.append(turns)
            for _ in range(self.non_document_count):
                view = non_documents.make(self.size, random)
                views += [np.asarray(pages.turned(view, turns)) for turns in random.permutation(4)[:2]]
                labels += 2 * [NO_TURN]
            yield torch.from_numpy(np.stack(views))[:, None] / 255, torch.tensor(labels)


def loss_of_pages(scores, labels):
    """Cross entropy against the truth, and a little against what both views of a page say together."""
    errors = (torch.arange(4) + labels[:, None]) % 4  # column j: wrong by j quarter turns
    log_chances = scores.log_softmax(1).gather(1, errors)
    together = log_chances.detach().view(-1, 2, 4).mean(1).softmax(1).repeat_interleave(2, 0)
    agreement = (together * log_chances).sum(1)
    return -torch.lerp(log_chances[:, 0], agreement, AGREEMENT_WEIGHT).mean()


def loss_of(scores, labels):
    """A non-document should make all four turns equally likely."""
    is_page = labels != NO_TURN
    unevenness = -scores[~is_page].log_softmax(1).mean()
    return torch.lerp(unevenness, loss_of_pages(scores[is_page], labels[is_page]), is_page.float().mean())


def follow(average, model, step):
    """The checkpoint is a running average of the weights, which is steadier than the last ones."""
    share = 1 - min(SLOWEST_AVERAGE, (1 + step) / (10 + step))
    for old, new in zip(average.state_dict().values(), model.state_dict().values()):
        if old.is_floating_point():
            old.lerp_(new, share)


def train(model, batches, seconds, rate, checkpoint):
    model = model.to(memory_format=torch.channels_last).train()
    average = copy.deepcopy(model)
    optimiser = torch.optim.AdamW([
        {'params': [p for p in model.parameters() if p.ndim > 1], 'weight_decay': 0.03},
        {'params': [p for p in model.parameters() if p.ndim == 1], 'weight_decay': 0}], betas=(0.9, 0.99))

    start = saved = time.monotonic()
    right = []
    for step, (views, labels) in enumerate(batches):
        progress = min(1, (time.monotonic() - start) / seconds)
        for group in optimiser.param_groups:
            group['lr'] = rate * min(1, progress / WARM_UP_SHARE) * (1 + math.cos(math.pi * progress)) / 2

        scores = model(views.contiguous(memory_format=torch.channels_last))
        optimiser.zero_grad()
        loss_of(scores, labels).backward()
        if torch.nn.utils.clip_grad_norm_(model.parameters(), 2).isfinite():
            optimiser.step()
        follow(average, model, step)

        right += (scores.argmax(1) == labels)[labels != NO_TURN].tolist()
        if progress == 1 or time.monotonic() - saved > SECONDS_BETWEEN_SAVES:
            torch.save(average, checkpoint)
            print(f'{progress:4.0%} step {step}: {np.mean(right):.1%} right', flush=True)
            saved, right = time.monotonic(), []
        if progress == 1:
            return


def keep_freed_memory():
    """Each step frees and takes gigabytes; getting them anew from the system costs more than the step."""
    trim_threshold, mmap_max = -1, -4
    ctypes.CDLL(None).mallopt(trim_threshold, -1)
    ctypes.CDLL(None).mallopt(mmap_max, 0)


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument('checkpoint', type=Path)
    parser.add_argument('page_sets', type=Path, nargs='+')
    parser.add_argument('--start', type=Path, help='a checkpoint, or the folder of an exported model')
    parser.add_argument('--minutes', type=float, default=60)
    parser.add_argument('--size', type=int, default=engine.SIDE, help='smaller squares learn faster at first')
    parser.add_argument('--rate', type=float, default=2e-3, help='about 1e-4 when starting from an exported model')
    options = parser.parse_args()

    keep_freed_memory()
    if not options.start:
        model = network.make(normalised=True)
    else:
        model = blobs.read(options.start) if options.start.is_dir() else torch.load(options.start)
    batches = Batches(pages.read(options.page_sets, 'train'), options.size)
    loader = torch.utils.data.DataLoader(batches, batch_size=None, num_workers=2)
    train(model, loader, 60 * options.minutes, options.rate, options.checkpoint)


if __name__ == '__main__':
    main()
