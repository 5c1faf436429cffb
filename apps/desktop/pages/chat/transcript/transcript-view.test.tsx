/*
 * Renders real projections through the message column and checks the text a reader ends up with.
 * Entries go through the same projection as in the chat, so each test covers the projection and
 * the views together. Most use `draw`, which projects a session at rest; the offline test builds
 * its own projection, because the wait for the model appears only in a running one.
 */
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { render } from '../../ui/render.fixture';
import { assistant, call, result, system, text, user } from './transcript.fixture';
import { buildTranscriptProjection } from './transcript-projection';
import { TranscriptView } from './transcript-view';

const draw = (...entries: SessionEntry[]) =>
  render(<TranscriptView projection={buildTranscriptProjection({ entries })} />).container;

// The first render holds just the newest chunks, and older ones are added over the following
// animation frames. That is why the oldest message is first absent and then waited for.
test('every entry of a long chat gets into the document, the newest first', async () => {
  const column = draw(...Array.from({ length: 70 }, (_, index) => user(`u${index}`, `Message ${index}.`)));
  expect(column.textContent).toContain('Message 69.');
  expect(column.textContent).not.toContain('Message 0.');
  await waitFor(() => expect(column.textContent).toContain('Message 0.'));
});

test('badges replace their text, in order, and a stale one is ignored', () => {
  const badges = [
    { type: 'file', label: 'a.md', rawText: '@a', start: 10, end: 12 },
    { type: 'context', label: 'Edit', rawText: '<ctx/>', start: 0, end: 6 },
    { type: 'skill', label: 'stale', rawText: '/x', start: 13, end: 15 },
  ] as const;
  expect(draw(user('u', '<ctx/>see @a now', { ostral: { badges: [...badges] } })).textContent).toBe(
    'Editsee +a.md now',
  );
});

test('the last answer of an earlier day says from when a "tomorrow" counts', () => {
  const answer = (uuid: string, timestamp: string | number) => ({
    ...assistant(uuid, text('The dentist is tomorrow.')),
    timestamp,
  });
  draw(
    answer('morning', '2024-12-28T11:00:00Z'),
    answer('a', '2024-12-28T12:00:00Z'),
    user('u', 'Thanks'),
    answer('b', Date.now()),
    answer('c', 'then'),
  );
  const days = screen.getAllByRole('article', { name: 'Ostral' }).map((each) => each.querySelector('time'));
  // `morning` is followed by another answer of its day, so only `a` carries the date. `b` is from
  // today, and the timestamp of `c` cannot be read as a date.
  expect(days.map((day) => day?.textContent)).toEqual([undefined, 'Dec 28, 2024', undefined, undefined]);
});

test('a question shows the answers of its result', () => {
  const options = ['Red, dark', 'Teal'].map((label) => ({ label, description: '' }));
  const questions = [
    { question: 'Which "colours"?', options, multiSelect: true },
    { question: 'Why?' },
    { question: 'When?' },
  ];
  // The result text escapes nothing. A label contains a comma, and a typed answer contains the
  // same `", "` that separates the pairs, so splitting on punctuation alone would break both.
  // `When?` is missing and must read as unanswered.
  const answers =
    'Your questions have been answered: "Which "colours"?"="Red, dark,Teal", "Why?"="I said "so", "no"". You can now continue.';
  draw(assistant('a', call('t', 'AskUserQuestion', { questions })), user('r', [result('t', answers)]));
  for (const label of ['Red, dark', 'Teal', 'I said "so", "no"', 'No answer'])
    expect(screen.getByText(label)).toBeTruthy();
});

test('a confirmed contract stands for the goal it set, with or without its proposal', () => {
  const proposal = system('p', 'task_contract_confirmation', {
    requestId: 'r',
    title: '',
    description: '',
    goalCondition: 'Ship it',
  });
  const confirmation = system('c', 'task_contract_confirmation_resolution', {
    requestId: 'r',
    decision: 'confirm',
  });
  const goal = system('g', 'goal_status', { goalKind: 'set', condition: 'Ship it' });
  expect(draw(proposal, confirmation, goal).textContent).toBe('Goal proposedConfirmedShip itGoal');
  // Neither entry before the goal has its text here, so the confirmation borrows `Ship it` from
  // the goal row, which is then left out as a duplicate. With no confirmation, the goal keeps its
  // own row.
  expect(draw(confirmation, goal).textContent).toBe('Goal proposedConfirmedShip itGoal');
  expect(draw(goal).textContent).toBe('Goal set: Ship it');
});

test('without a network, the wait for the model says so', () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const projection = buildTranscriptProjection({ entries: [user('u', 'Hello')], isRunning: true });
  render(<TranscriptView projection={projection} />);
  expect(screen.getByText(/^This computer is offline/)).toBeTruthy();
});
