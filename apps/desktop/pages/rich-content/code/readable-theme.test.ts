/*
 * Pins the replacement that one token colour gets in a theme without an editor background, where
 * the surface comes from the default paper of its side.
 */
import { expect, test } from 'vitest';
import { withReadableColours } from './readable-theme';

// The first colour has contrast enough and only changes case. `#00000040` is first blended with
// the light surface of 224 to 168, then darkened by 42% to 97, which is `61`.
test.each([
  { type: 'light', colour: '#005CC5', shown: '#005cc5' },
  { type: 'light', colour: '#aaa', shown: '#636363' },
  { type: 'light', colour: '#00000040', shown: '#616161' },
  { type: 'dark', colour: '#555555', shown: '#a3a3a3' },
] as const)('a $type theme shows $colour as $shown', ({ type, colour, shown }) => {
  const theme = withReadableColours({ type, tokenColors: [{ settings: { foreground: colour } }] });
  expect(theme.colorReplacements).toEqual({ [colour.toLowerCase()]: shown });
});
