/*
 * Checks the chat actions through what the user and the main process see: toasts, the location and
 * the commands sent. Each test fills the session store, calls an action directly and, where it
 * matters, presses Undo in the rendered toaster. The main process is a fixture that records
 * commands and can be told to fail.
 */
import { fail, ok } from '@ostral/contract/envelope';
import { screen, within } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { navigate, navigateToSession, useLocation } from '../routes/navigation';
import { installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { buildSessionMaps } from '../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../stores/session/session-state';
import { AppToaster } from '../ui/app-toaster';
import { render } from '../ui/render.fixture';
import { chatActions } from './chat-actions';

test('an automation that is taken back out of the archive is on the screen again', async () => {
  const main = installMainProcess();
  // Runs share the automation `daily` unless told otherwise, so a, b and c belong together and d
  // stands apart.
  const run = (id: string, hasUnread: boolean, automationId = 'daily') =>
    sessionRecord(id, { hasUnread, triggeredBy: { automationId, runId: id } });
  const sessions = [run('a', false), run('b', true), run('c', true), run('d', true, 'weekly')];
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  const { user } = render(<AppToaster theme="light" />);
  navigateToSession('c', { fromKind: 'home' });
  // Archiving a takes the open chat c along, since both are runs of `daily`. That is why Undo has
  // to lead back to c, not to a.
  chatActions.onArchiveSession('a');
  // Moves the screen on before Undo, so the test fails if Undo merely stays where it is.
  navigateToSession('d');
  await user.click(await screen.findByRole('button', { name: 'Undo' }));
  expect(useLocation.getState()).toMatchObject({ match: { sessionId: 'c' }, origin: { fromKind: 'home' } });
  // Only the chat that was named is sent, once each way; its sibling runs get no commands of their
  // own.
  expect(main.sent('sessions.update').map(({ sessionId, command }) => [sessionId, command])).toEqual([
    ['a', { type: 'archive' }],
    ['a', { type: 'unarchive' }],
  ]);
});

test('Undo opens no chat of a workspace that the window has left', async () => {
  installMainProcess();
  useSessionStore.setState(buildSessionMaps([sessionRecord('a')], {}, NO_SESSIONS));
  const { user } = render(<AppToaster theme="light" />);
  navigateToSession('a');
  chatActions.onArchiveSession('a');
  // With a gone from the store, Undo finds no chat to return to and leaves the list's page open.
  useSessionStore.setState(buildSessionMaps([], {}, NO_SESSIONS));
  navigate({ kind: 'sessions' });
  await user.click(await screen.findByRole('button', { name: 'Undo' }));
  expect(useLocation.getState().match).toEqual({ kind: 'sessions' });
});

test('of three chats, those that can be deleted go after one question, and one Undo brings all back from the archive', async () => {
  // The first question is answered with no, all later ones with yes.
  const showDeleteSessionConfirmation = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  const main = installMainProcess(
    { 'sessions.delete': ({ sessionId }) => (sessionId === 'b' ? fail('internal', 'Not now') : ok(null)) },
    { showDeleteSessionConfirmation },
  );
  const sessions = ['a', 'b', 'c'].map((id) => sessionRecord(id, { name: `Chat ${id}` }));
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  const { user } = render(<AppToaster theme="light" />);

  chatActions.onArchiveSession('a', 'b', 'c');
  const toast = (await screen.findByText('3 sessions archived')).closest('li');
  await user.click(within(toast as HTMLElement).getByRole('button', { name: 'Undo' }));
  const commands = main.sent('sessions.update').map(({ sessionId, command }) => [sessionId, command]);
  // The first three commands archive the chats, so those from index 3 on are the work of Undo.
  expect(commands.slice(3)).toEqual(['a', 'b', 'c'].map((id) => [id, { type: 'unarchive' }]));

  // A refusal answers with an empty list, and no delete command may have gone out.
  expect(await chatActions.onDeleteSession('a', 'b', 'c')).toEqual([]);
  expect(main.sent('sessions.delete')).toEqual([]);
  // The failure of b does not stop the loop: c, which comes after it, is still deleted, and the
  // answer names only a and c.
  expect(await chatActions.onDeleteSession('a', 'b', 'c')).toEqual(['a', 'c']);
  // Two calls for three chats make two questions, not six, and each one holds all the names.
  expect(showDeleteSessionConfirmation.mock.calls).toEqual(Array(2).fill(['Chat a', 'Chat b', 'Chat c']));
  await screen.findByText('2 sessions deleted');
  await screen.findByText('Could not delete conversation');
});

test('a label for several chats can be undone, since each may have had another', async () => {
  const main = installMainProcess();
  // Covers another label, the same label and none, the three cases that Undo must restore.
  const labels = { a: 'home', b: 'club', c: undefined };
  const sessions = Object.entries(labels).map(([id, label]) => sessionRecord(id, { label }));
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  const { user } = render(<AppToaster theme="light" />);
  chatActions.onLabelSession('club', 'a', 'b', 'c');
  const toast = (await screen.findByText('For 3 sessions')).closest('li');
  await user.click(within(toast as HTMLElement).getByRole('button', { name: 'Undo' }));
  // Skips the three commands that set `club`. The rest give each chat its own label back in order,
  // with `null` for c, which had none.
  const undone = main.sent('sessions.update').slice(3);
  expect(undone.map(({ command }) => command)).toEqual(
    ['home', 'club', null].map((label) => ({ type: 'setLabel', label })),
  );
});

test('a chat that is marked as unread is closed, since it would pass for read at the next look', () => {
  const main = installMainProcess();
  navigateToSession('a');
  chatActions.onMarkUnread('b');
  // Marking a chat that is not open must leave the screen alone.
  expect(useLocation.getState().match).toMatchObject({ sessionId: 'a' });
  chatActions.onMarkUnread('a');
  expect(useLocation.getState().match).toEqual({ kind: 'sessions' });
  expect(main.sent('sessions.update').map(({ sessionId }) => sessionId)).toEqual(['b', 'a']);
});
