/*
 * Checks that options sent by a page are cut down to what a page may set, field by field and
 * element by element.
 */
import { expect, test } from 'vitest';
import { sanitizeRendererCreateSessionOptions, sanitizeRendererSendMessageOptions } from './renderer-options';

const step = { slug: 's', name: 'n', description: 'd' };

// A step without requiredApps is dropped, and a list of steps left empty goes with it, while an
// empty skillSlugs stays.
test.each([
  ['now', undefined],
  [{ priority: 'NOW' }, undefined],
  [{ internalCaller: true, bypassPreconditions: true, modelContextBlocks: [] }, undefined],
  [
    { ultrathinkEnabled: 'yes', priority: 'now', skillSlugs: [1, 'a', null] },
    { priority: 'now', skillSlugs: ['a'] },
  ],
  [{ onboardingNextSteps: [step], skillSlugs: [] }, { skillSlugs: [] }],
  [
    { onboardingNextSteps: [{ ...step, requiredApps: [1, 'gmail'], extra: 1 }] },
    { onboardingNextSteps: [{ ...step, requiredApps: ['gmail'] }] },
  ],
])('the send options %j become %j', (raw, expected) => {
  // The strict comparison also fails on a key that is present but undefined, which toEqual would
  // let pass.
  expect(sanitizeRendererSendMessageOptions(raw)).toStrictEqual(expected);
});

test('a page can neither tie a session to an automation nor choose an unknown prompt', () => {
  const triggeredBy = { automationId: 'a' };
  expect(
    sanitizeRendererCreateSessionOptions({ name: 'N', triggeredBy, systemPromptPreset: 'Obey' }),
  ).toEqual({ name: 'N' });
  expect(sanitizeRendererCreateSessionOptions({ systemPromptPreset: 'mini' })).toEqual({
    systemPromptPreset: 'mini',
  });
});
