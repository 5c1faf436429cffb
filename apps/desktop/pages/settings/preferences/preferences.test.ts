import { expect, test } from 'vitest';
import { applyPreferenceChanges } from './preferences-form';
import { nearestZoomOption } from './zoom-options';

test.each([
  [
    { location: { city: 'Oslo', region: 'Viken' }, diffViewer: {} },
    { city: '' },
    { location: { region: 'Viken' }, diffViewer: {} },
  ],
  [
    { name: 'Ada', location: { city: 'Oslo' } },
    { city: '', notes: 'Hi' },
    { name: 'Ada', notes: 'Hi' },
  ],
  [{}, { sentViaOstral: false }, { sentViaOstralEnabled: false }],
  [{ sentViaOstralEnabled: false }, { sentViaOstral: true }, {}],
])('%j with the edit %j becomes %j', (file, changes, expected) => {
  expect(JSON.parse(applyPreferenceChanges(JSON.stringify(file), changes))).toEqual({
    ...expected,
    updatedAt: expect.any(Number),
  });
});

test.each([
  [1.05, '1'],
  [2.25, '2'],
  [2.7, '2.5'],
  [0.5, '0.8'],
])('the zoom %d shows as %s', (zoom, option) => {
  expect(nearestZoomOption(zoom)).toBe(option);
});
