/*
 * Feeds partly broken input to the parsers of several tools and checks what survives, and also how
 * tool names are split and labelled.
 */
import { expect, test } from 'vitest';
import { parseAskUserQuestionInput } from './ask-user-question';
import { parseQualifiedToolName } from './qualified-tool-name';
import { parseSuggestScheduleInput } from './suggest-schedule';
import { getToolDisplayName } from './tool-display-names';
import { parsePresentWorkflowCardsInput } from './workflow-cards';

test('a qualified name splits at its first separator and needs both halves', () => {
  expect(parseQualifiedToolName('mcp__a__b__c')).toMatchObject({ serverSlug: 'a', toolSlug: 'b__c' });
  // Each name lacks something: "mcp____tool" has an empty server, "mcp__server__" an empty tool,
  // and "Read" no prefix.
  for (const name of ['mcp__', 'mcp____tool', 'mcp__server', 'mcp__server__', 'Read'])
    expect(parseQualifiedToolName(name)).toBeNull();
});

// "constructor" guards the look-up of labels: on a plain object it would find an inherited
// function instead of nothing.
test.each([
  ['Read', 'Reading File'],
  ['mcp__gmail__gmail_send-email', 'Gmail Send-Email'],
  ['api_stripe_charges', 'API: Stripe_charges'],
  ['constructor', 'Constructor'],
])('%s is shown as %s', (name, shown) => {
  expect(getToolDisplayName(name)).toBe(shown);
});

test('questions keep what is usable', () => {
  const questions = [
    null,
    { question: ' ' },
    { question: ' Go? ', header: ' ', multi_select: true, options: [{ label: ' Yes ' }, {}, 3] },
  ];
  // The strict comparison also fails on keys that are set to undefined, so the blank header has to
  // be absent.
  expect(parseAskUserQuestionInput('AskUserQuestion', { questions })).toStrictEqual({
    questions: [{ question: 'Go?', options: [{ label: 'Yes', description: '' }], multiSelect: true }],
  });
});

test('workflow cards keep their input position, lose bad parts and stop at three', () => {
  const cards = [
    'text',
    { title: 't', description: 'd' },
    { slug: 'a', icon: 1, proposal: { evidence: '' } },
    { slug: 'b', requiredApps: ['gmail', 2] },
    { slug: 'c' },
    { slug: 'd' },
  ];
  // The numbers count from zero over the whole input, dropped entries included: the text is 0 and
  // the card without a slug is 1, so "a" becomes "wf-2". "d" would be the fourth card and is left
  // out.
  expect(parsePresentWorkflowCardsInput({ cards }, 'wf')).toStrictEqual([
    { id: 'wf-2', slug: 'a' },
    { id: 'wf-3', slug: 'b', requiredApps: ['gmail'] },
    { id: 'wf-4', slug: 'c' },
  ]);
});

test.each([
  [12.7, 12],
  [0, undefined],
  ['5', undefined],
])('a schedule suggested at %j reads as %j', (suggestedAt, expected) => {
  // A refused time makes the parser return null, which the optional access turns into undefined.
  expect(parseSuggestScheduleInput('mcp__x__suggest_schedule', { suggestedAt })?.suggestedAt).toBe(expected);
});
