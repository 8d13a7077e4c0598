#!/usr/bin/python3
"""Makes a finished model unsure of non-documents in minutes, and writes a checkpoint. Only the layers from the
first gate on learn, so what the others make of each picture is computed once."""
import argparse
import itertools
from pathlib import Path

import train  # first: it prepares the environment for torch

import numpy as np
import torch

import blobs
import distortions
import engine
import network
import non_documents
import pages

PAGES_IN_STEP, NON_DOCUMENTS_IN_STEP = 40, 8
PICTURES_AT_ONCE = 16  # with fewer, torch takes a way that is ten times slower
GENTLE_SHARE = 0.6
TRUTH_SHARE = 0.5
DOUBT_WEIGHT = 0.5
HARMLESS_LOG_CHANCE = -1.1  # a third


def page_views(training_pages, random):
    """Endless pictures with their turns, each page twice in a row."""
    while True:
        for page in random.permutation(training_pages):
            view = distortions.training_view(page.picture(), engine.SIDE, GENTLE_SHARE, random)
            yield from ((pages.turned(view, turns), turns) for turns in random.permutation(4)[:2])


def non_document_views(random):
    while True:
        view = non_documents.make(engine.SIDE, random)
        yield from ((pages.turned(view, turns), train.NO_TURN) for turns in random.permutation(4)[:2])


@torch.no_grad()
def features_of(views, count, layers):
    """What the layers make of the next pictures, 43 KB for each, and the pictures' turns."""
    features, labels = [], []
    for _ in range(count // PICTURES_AT_ONCE):
        pictures, turns = zip(*itertools.islice(views, PICTURES_AT_ONCE))
        values = torch.from_numpy(np.stack([np.asarray(picture) for picture in pictures]))[:, None] / 255
        features.append(layers(values.contiguous(memory_format=torch.channels_last)).half())
        labels += turns
    return torch.cat(features), torch.tensor(labels)


@torch.no_grad()
def present_answers(head, features, labels):
    """What pages are held to: what the model now says of both their views together, mixed with the truth."""
    log_chances = torch.cat([head(batch.float()) for batch in features.split(64)]).log_softmax(1)
    errors = (torch.arange(4) + labels[:, None]) % 4  # column j: wrong by j quarter turns
    together = log_chances.gather(1, errors).view(-1, 2, 4).mean(1).repeat_interleave(2, 0)
    chances = together.softmax(1) * (1 - TRUTH_SHARE)
    chances[:, 0] += TRUTH_SHARE
    return torch.zeros_like(chances).scatter(1, errors, chances)


def loss_of(page_scores, answers, non_document_scores):
    drift = torch.nn.functional.cross_entropy(page_scores, answers)
    certainty = (non_document_scores.log_softmax(1).amax(1) - HARMLESS_LOG_CHANCE).relu()
    return drift + DOUBT_WEIGHT * certainty.square().mean()


def teach(head, page_features, answers, non_document_features, steps, rate):
    optimiser = torch.optim.Adam(head.parameters())
    schedule = torch.optim.lr_scheduler.OneCycleLR(optimiser, rate, total_steps=steps, pct_start=0.05)
    for _ in range(steps):
        chosen = torch.randint(len(page_features), [PAGES_IN_STEP])
        others = torch.randint(len(non_document_features), [NON_DOCUMENTS_IN_STEP])
        scores = head(torch.cat([page_features[chosen], non_document_features[others]]).float())
        optimiser.zero_grad()
        loss_of(scores[:PAGES_IN_STEP], answers[chosen], scores[PAGES_IN_STEP:]).backward()
        optimiser.step()
        schedule.step()


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument('model', type=Path, help='the folder of an exported model')
    parser.add_argument('checkpoint', type=Path)
    parser.add_argument('page_sets', type=Path, nargs='+')
    parser.add_argument('--pictures', type=int, default=16000, help='of pages, and as many of non-documents')
    parser.add_argument('--steps', type=int, default=1500)
    parser.add_argument('--rate', type=float, default=2e-4)
    options = parser.parse_args()

    train.keep_freed_memory()
    model = blobs.read(options.model).eval().to(memory_format=torch.channels_last)
    cut = [type(layer) for layer in model].index(network.ChannelGate)
    body, head, random = model[:cut], model[cut:], np.random.default_rng(0)

    views = page_views(pages.read(options.page_sets, 'train'), random)
    page_features, labels = features_of(views, options.pictures, body)
    non_document_features, _ = features_of(non_document_views(random), options.pictures, body)
    answers = present_answers(head, page_features, labels)
    teach(head, page_features, answers, non_document_features, options.steps, options.rate)
    torch.save(model, options.checkpoint)


if __name__ == '__main__':
    main()
