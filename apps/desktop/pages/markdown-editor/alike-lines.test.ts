import { expect, test } from 'vitest';
import { matchPlaces } from '../ui/match-places';
import { KINDS, playRound } from './alike-lines.fixture';
import { keepTyped, mergeTexts } from './retype-text';

const ROUNDS = 400;

// A paragraph that the agent has both moved and written anew may stand beside the one that the user has typed in.
test.each(
  Object.entries(KINDS).map(([name, kind]) => ({
    name,
    kind,
    uncertain: name === 'a letter' ? 0.05 : 0.005,
  })),
)('in $name, everyone keeps what each has written about them', ({ kind, uncertain }) => {
  for (const merge of [undefined, keepTyped]) {
    const faults: string[] = [];
    for (let seed = 1; seed <= ROUNDS; seed++) {
      const { before, typed, revised, faultsOf } = playRound(kind, seed);
      const { text } = mergeTexts(before, typed, revised, merge);
      const found = faultsOf(text, matchPlaces(typed, text));
      if (found.length) faults.push([found.join(), before, typed, revised, text].join('\n---\n'));
      expect(found).not.toContain('typed words are lost');
    }
    expect(faults.length, faults[0]).toBeLessThanOrEqual(uncertain * ROUNDS);
  }
});
