import { expect, test } from 'vitest';
import { matchPlaces } from './match-places';

test.each([
  ['I can do it|, Ada', 'I can do it|. Yours, Ada'],
  ['I can |do it', 'I surely can |do it'],
  ['Hi Bo,\n\n|it works', 'Hi Bo Berg,\n\n|it works'],
  ['Hi Bo,\n|\nit works', 'Hi Bo Berg,\n|\nit works'],
  ['Hi Bo,\n\n|\n\nit works', 'Hi Bo,|\nit works'],
  ['Hi Bo\n\n\n|', 'Hi Bo|'],
  ['It takes |long', 'It takes |me long'],
  ['German: 0.14|\nDutch: 0.12\nHebrew: 0.18', 'Dutch: 0.12\nGerman: 0.14|\nHebrew: 0.18'],
  // Rows of a table, in which two prices are the same.
  ['German\t0.14|\nDutch\t0.14\nCzech', 'Czech\nDutch\t0.14\nGerman\t0.14|'],
  ['German\t0.14|\nDutch\t0.14\nCzech', 'Czech\tnew\nDutch\t0.14\nGerman\t0.14|\told'],
  // The next word goes on here, also where the text does not keep the blank.
  ['It takes |', 'It takes|\n\nYours, Ada'],
  ['It takes |\n', 'It takes |\n\nYours, Ada\n'],
])('who writes at the bar in %j goes on there in %j', (before, after) => {
  const findPlace = matchPlaces(before.replace('|', ''), after.replace('|', ''));
  expect(findPlace(before.indexOf('|'))).toBe(after.indexOf('|'));
});
