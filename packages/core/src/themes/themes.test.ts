/*
 * Covers the theme functions and the colour checks together: the CSS made from a theme, the
 * merging of two themes, and which colour texts and values are accepted or explained.
 */
import { expect, test } from 'vitest';
import { getEntityColorProblems, isValidCSSColor, isValidSystemColor } from './entity-color';
import { DEFAULT_THEME, mergeThemes } from './theme';
import { hexToRgbValues, themeToCSS } from './theme-css';

test('turns a theme into custom properties, with surfaces falling back to the background', () => {
  expect(themeToCSS(DEFAULT_THEME)).toContain('--accent: #5F665D;\n  --accent-rgb: 67, 71, 65;');
  expect(themeToCSS(DEFAULT_THEME, true)).toContain('--foreground-rgb: 247, 247, 245;');
  // Comparing the whole list also fixes the order and shows what is missing: "red" yields no
  // `--accent-rgb`, and `--popover-solid` takes the popover's colour before the background.
  expect(themeToCSS({ accent: 'red', popover: '#111' }).split('\n  ')).toEqual([
    '--accent: red;',
    '--paper: var(--background);',
    '--navigator: var(--background);',
    '--input: var(--background);',
    '--popover: #111;',
    '--popover-solid: #111;',
    '--theme-mode: solid;',
  ]);
  // The leading "#" is optional, but four digits are not a known form.
  expect(['fff', '#ffff'].map((hex) => hexToRgbValues(hex))).toEqual(['255, 255, 255', undefined]);
});

test('an override changes only the colours it sets', () => {
  const base = { ...DEFAULT_THEME, name: 'Base' };
  // The override's name is ignored, and its dark part replaces one colour instead of the whole
  // dark set.
  expect(mergeThemes(base, { name: 'Other', accent: '#f00', dark: { background: '#000' } })).toEqual({
    ...base,
    accent: '#f00',
    dark: { ...base.dark, background: '#000' },
  });
});

test('accepts only the documented colour forms', () => {
  // The opacity is compared as a number, so "007" counts as 7.
  const system = ['accent', 'info/0', 'accent/100', 'accent/007'];
  expect(
    [...system, 'accent/101', 'Accent', 'primary', 'accent/', 'accent/5.5'].filter(isValidSystemColor),
  ).toEqual(system);
  const css = ['#abc', '#aabbccdd', 'oklch(0.7 0.15 20 / 50%)', 'rgb(1,2,3,0.5)', 'hsl(200, 50%, 50%)'];
  // Here oklch takes plain numbers and a percent sign only on the opacity, and rgb needs its
  // commas.
  expect(
    [...css, '#abcd', 'oklch(70% 0.15 20)', 'rgb(255 0 0)', 'hsl(200deg, 50%, 50%)', ' #abc'].filter(
      isValidCSSColor,
    ),
  ).toEqual(css);
});

// Both fields are reported at once in the second row. An empty array reaches the general message,
// which calls it an object.
test.each([
  [{ light: '#EF4444' }, []],
  [{ light: 'red', dark: 5 }, ['Invalid "light" color "red"', 'Invalid "dark" color "5"']],
  [{}, ['requires a "light" field']],
  [[], ['(got object)']],
])('explains what is wrong with the colour %j', (value, messages) => {
  // The lists must also be equally long, so an unexpected extra problem fails the test.
  expect(getEntityColorProblems(value)).toEqual(messages.map((text) => expect.stringContaining(text)));
});
