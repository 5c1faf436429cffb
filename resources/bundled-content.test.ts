/*
 * Checks the content shipped in this folder, such as skills, themes, prompts and tool icons, with
 * the validators that the shared package exports. Files are found by pattern, so a new skill or
 * theme is covered without a change here. Paths are relative to this folder, and read resolves
 * them the same way.
 */
import { globSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { PERSONAS } from '@ostral/core/transcript/personas';
import { ensurePresetThemes, loadPresetTheme } from '@ostral/shared/config/theme-files';
import { validateThemeContent } from '@ostral/shared/config/validate-theme';
import { validateToolIconsContent } from '@ostral/shared/config/validate-tool-icons';
import { parseFrontMatter } from '@ostral/shared/front-matter/front-matter';
import { setBundledAssetsRoot } from '@ostral/shared/paths/bundled-assets';
import { getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { findSkillFaults } from '@ostral/shared/skills/strict-skill-check';
import { validateSkillContent } from '@ostral/shared/validation/skills';
import { expect, test } from 'vitest';

const filesAt = (pattern: string) => globSync(pattern, { cwd: import.meta.dirname });
const read = (path: string) => readFileSync(join(import.meta.dirname, path), 'utf8');

/**
 * Expects #rrggbb. A three-digit colour yields too few bytes, so the result is NaN and the
 * contrast checks fail.
 */
function luminance(color: string): number {
  const [red, green, blue] = [...Buffer.from(color.slice(1), 'hex')].map(
    (byte) => ((byte / 255 + 0.055) / 1.055) ** 2.4,
  );
  // The 0.05 is the constant that the WCAG contrast ratio adds to both sides. White gives 1.05 and
  // black about 0.0508, a contrast of about 20.7.
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue! + 0.05;
}

/**
 * The larger of the two quotients is taken, so the order of the colours does not matter and the
 * result is at least 1.
 */
const contrast = (a: string, b: string) => Math.max(luminance(a) / luminance(b), luminance(b) / luminance(a));

test('every bundled skill passes both validators', () => {
  const faults = filesAt('**/SKILL.md').flatMap((path) => {
    const slug = basename(dirname(path));
    // Each fault carries its path, so a failing comparison with the empty list names the file.
    return [...validateSkillContent(read(path), slug).errors, ...findSkillFaults(read(path), slug)].map(
      (fault) => ({ path, fault }),
    );
  });
  expect(faults).toEqual([]);
});

test.each(PERSONAS)('the persona %s has a workflow that needs no connected app', (persona) => {
  // The leading newline limits the match to a line that begins with the key; a mention within a
  // sentence does not count.
  const appFree = filesAt('starter-workflows/*/SKILL.md').filter(
    (path) => !read(path).includes('\nrequiredSources:'),
  );
  expect(appFree.map((path) => parseFrontMatter(read(path)).data)).toContainEqual(
    expect.objectContaining({ persona, category: 'workflow' }),
  );
});

test.each(filesAt('themes/*.json'))('%s is valid and readable', (path) => {
  expect(validateThemeContent(read(path)).errors).toEqual([]);
  const theme = JSON.parse(read(path));
  // A theme without a dark part is simply checked twice. A dark part must bring all four colours
  // itself, since none is taken from the light one.
  for (const { background, foreground, accent, destructive } of [theme, theme.dark ?? theme]) {
    expect(contrast(foreground, background)).toBeGreaterThan(7);
    expect(Math.min(contrast(accent, background), contrast(destructive, background))).toBeGreaterThan(4);
  }
});

test('the scenic theme is seeded with its picture', () => {
  // Must come before the seeding, and takes the folder above resources, not resources itself.
  setBundledAssetsRoot(dirname(import.meta.dirname));
  ensurePresetThemes();
  expect(loadPresetTheme('haze')?.theme.backgroundImage).toMatch(/^data:image\/jpeg/);
});

test('the agent of any chat is told where earlier versions of the user’s documents are', () => {
  // Only the name of the folder that holds the session's own is used, so the arguments are mere
  // examples. Renaming that folder in the code fails here until the prompt names it too.
  const folder = basename(dirname(getFormerVersionsPath('workspace', '260101-calm-lake')));
  expect(read('prompts/CORE.md')).toContain(`\`${folder}\``);
});

test('every tool icon that the mapping names is there', () => {
  const mapping = read('tool-icons/tool-icons.json');
  expect(validateToolIconsContent(mapping).errors).toEqual([]);
  const named = JSON.parse(mapping).tools.map(({ icon }: { icon: string }) => icon);
  // Equality works both ways: a missing icon fails, and so does an SVG that no tool names or an
  // icon that two tools share.
  expect(
    filesAt('tool-icons/*.svg')
      .map((path) => basename(path))
      .sort(),
  ).toEqual(named.sort());
});
