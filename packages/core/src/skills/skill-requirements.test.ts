/*
 * Pins how a message's skills are resolved, which apps count as missing and how the error words
 * them.
 */
import { expect, test } from 'vitest';
import { getMissingRequiredSources } from './required-sources';
import type { LoadedSkill } from './skill';
import { SkillPreconditionFailedError } from './skill-precondition-error';
import { resolveActiveSkillSlugs } from './skill-requirements';

const skills = ['prep', 'brief'].map(
  (slug): LoadedSkill => ({
    slug,
    sdkCommand: slug,
    metadata: { name: slug, description: slug },
    content: '',
    path: '',
    source: 'workspace',
  }),
);

// The first row keeps the order of first mention, drops the repeat and the unknown "other", and
// lets the comma end a slug. In the last, "gone" is no loaded skill, so the text decides.
test.each([
  ['/brief then /prep, /prep /other', [], ['brief', 'prep']],
  ['see a/prep', [], []],
  ['/prep', ['brief'], ['brief']],
  ['/prep', ['gone'], ['prep']],
])('%j with declared %j activates %j', (message, declared, active) => {
  expect(resolveActiveSkillSlugs(message, skills, declared)).toEqual(active);
});

test('an app is missing only when none of its accounts is usable', () => {
  // The usable "gmail-2" covers "gmail". The status "novel" is unknown and so not usable, and both
  // slack slugs collapse into one.
  const integrations = [
    { id: 'gmail', status: 'auth_required' },
    { id: 'gmail-2', status: 'degraded' },
    { id: 'slack', status: 'novel' },
  ];
  expect(getMissingRequiredSources(['gmail', 'slack-2', 'slack', 'notion'], integrations)).toEqual([
    'slack',
    'notion',
  ]);
});

test('the error names what is missing', () => {
  const error = new SkillPreconditionFailedError({
    skillSlugs: [],
    missingSlugs: ['gmail', 'slack'],
    missingCapabilities: ['full_disk_access'],
  });
  expect(error.message).toBe(
    'Skill precondition failed: missing sources [gmail, slack] and capabilities [full_disk_access]',
  );
});
