#!/usr/bin/python3
"""Says how often a model is right on the "test" pages, in all four turns, as the engine runs it, and how
often it is sure of what is no document."""
import argparse
from pathlib import Path

import numpy as np
from PIL import Image

import engine
import non_documents
import pages

NON_DOCUMENT_COUNT = 500


def score(model, chosen_pages, side=engine.SIDE):
    """Scores by page, true turn and answer. The pages reach the engine `side` pixels large."""
    run = engine.Runner(model)
    pictures = (page.picture().resize((side, side), Image.LANCZOS) for page in chosen_pages)
    return np.array([[run(pages.turned(picture, turns)) for turns in pages.TURNS] for picture in pictures])


def probabilities(scores):
    powers = np.exp(scores - scores.max(-1, keepdims=True))
    return powers / powers.sum(-1, keepdims=True)


def certainty_on_non_documents(model, side):
    run, random = engine.Runner(model), np.random.default_rng(0)
    scores = np.array([run(non_documents.make(side, random)) for _ in range(NON_DOCUMENT_COUNT)])
    return probabilities(scores).max(-1)


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument('model', type=Path, help='a folder; the one built into the module is data/')
    parser.add_argument('page_sets', type=Path, nargs='+')
    parser.add_argument('--side', type=int, default=engine.SIDE,
                        help='hand the pages over at this size: A4 at half scale has 421, US Letter 396')
    options = parser.parse_args()

    test_pages = pages.read(options.page_sets, 'test')
    chances = probabilities(score(options.model, test_pages, options.side))
    errors = (chances.argmax(-1) - np.array(pages.TURNS)) % 4
    right = errors == 0

    print(f'{right.mean():.1%} right on {len(test_pages)} pages; {(errors == 2).mean():.1%} wrong by a half turn')
    for threshold in (0.98, 0.99):
        if (sure := chances.max(-1) > threshold).any():
            print(f'above {threshold}: {sure.mean():.1%} of the answers, {right[sure].mean():.2%} of them right')
    for column in ('look', 'script', 'kind'):
        values = np.array([getattr(page, column) for page in test_pages])
        shares = sorted((right[values == value].mean(), value) for value in set(values))
        print(f'by {column}:', ', '.join(f'{value} {share:.0%} ({(values == value).sum()})' for share, value in shares))

    # A scan is turned on 0.5, if the same is said of it upside down.
    certainty = certainty_on_non_documents(options.model, options.side)
    print(f'non-documents: {(certainty > 0.5).mean():.1%} above 0.5, {(certainty > 0.9).mean():.1%} above 0.9')


if __name__ == '__main__':
    main()
