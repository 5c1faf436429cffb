/*
 * Follows an edit request from its prompt and badge, through the hook that creates a session and
 * sends to it, to the text taken out of an answer. The hook runs once against a fixture of the
 * main process and once against spies on the session store. Both of those tests set a workspace
 * first, since the hook creates no session without one.
 */
import { ok } from '@ostral/contract/envelope';
import { act, renderHook } from '@testing-library/react';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { sessionStore } from '../stores/session/session-store';
import { useWorkspaceStore } from '../stores/workspace/workspace-state';
import { buildEditRequestPrompt } from './edit-request';
import { extractFencedBody } from './extract-fenced-body';
import { placeholderSession } from './placeholder-session';
import { useMiniSession } from './use-mini-session';

test('the badge covers exactly the block in front of the request', () => {
  const { prompt, badges } = buildEditRequestPrompt({ label: 'Notes', context: 'Be brief' }, 'Add a note');
  expect(prompt).toBe(
    '<edit_request>\n<label>Notes</label>\n<context>Be brief</context>\n</edit_request>\n\nAdd a note',
  );
  // The badge's end is exclusive and lies behind the blank line, so the slice begins with the
  // user's first letter.
  expect(prompt.slice(badges[0]?.end)).toBe('Add a note');
});

// The first case has a space after the language and a second block that must not be taken in. In
// the last one the block exists but holds only white space, which gives null and not the whole
// text.
test.each([
  ['Here it is:\n```text \nNew prompt\n```\n```\nother\n```', 'New prompt'],
  ['  No fence  ', 'No fence'],
  ['```\n \n```', null],
])('the result of %j is %j', (answer, result) => {
  expect(extractFencedBody(answer)).toBe(result);
});

test('a request goes to the model and the connection that were chosen, and so does the next one', async () => {
  const { sent } = installMainProcess({ 'sessions.create': () => ok(sessionRecord('s')) });
  useWorkspaceStore.setState({ workspaceId: 'w' });
  const { result } = renderHook(() => useMiniSession({ context: { label: 'Notes' }, setDraft: () => {} }));
  // Needs its own act: the choice is state, and only the send of the next render sees it.
  act(() => result.current.chooseModel('opus', 'gateway'));
  await act(() => result.current.send('Add a note'));
  // The session exists by now, so this choice goes out at once and does not wait for a message.
  act(() => result.current.chooseModel('sonnet', 'gateway'));
  expect(sent('sessions.create')).toMatchObject([{ options: { model: 'opus', llmConnection: 'gateway' } }]);
  expect(sent('session.setModel')).toMatchObject([
    { sessionId: 's', model: 'sonnet', connection: 'gateway' },
  ]);
});

test('a failed start gives the text back, and two quick sends then share one session', async () => {
  useWorkspaceStore.setState({ workspaceId: 'w' });
  const create = vi
    .spyOn(sessionStore, 'create')
    .mockRejectedValueOnce(new Error('Disk full'))
    .mockResolvedValue({ ...placeholderSession(null), id: 's' });
  const sendMessage = vi.spyOn(sessionStore, 'sendMessage').mockResolvedValue(true);
  const { result } = renderHook(() => {
    const [draft, setDraft] = useState('');
    return { draft, ...useMiniSession({ context: { label: 'Notes' }, setDraft }) };
  });

  await act(() => result.current.send('first'));
  expect(result.current.draft).toBe('first');

  await act(() => Promise.all([result.current.send('one'), result.current.send('two')]));
  // One call for the failed start and one for both later sends together.
  expect(create).toHaveBeenCalledTimes(2);
  expect(sendMessage.mock.calls.map(([id]) => id)).toEqual(['s', 's']);
});
