/*
 * Checks the field under a task through its main paths: starting a task again, writing to its
 * chat, and choosing the key that sends. The commands that reach the stubbed main process show
 * what was submitted, and the field's value shows which draft it reads. Each test lets pending
 * promises settle before it looks, since submitting is asynchronous.
 */
import { ok } from '@ostral/contract/envelope';
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess, settle } from '../../stores/main-process.fixture';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { render } from '../../ui/render.fixture';
import { taskRecord } from '../tasks.fixture';
import { TaskComposer } from './task-composer';

test('a task whose chat is missing is run again, but not while the chats are still loading', async () => {
  const { sent } = installMainProcess();
  // The task names a chat, but no sessionId is passed, which is how both a deleted chat and one
  // not yet listed look to the composer.
  render(<TaskComposer task={taskRecord('rent', { sessionId: 'chat' })} onClose={() => {}} />);
  const pressEnter = () =>
    act(async () => {
      fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' });
      await settle();
    });
  await pressEnter();
  expect(sent('tasks.run')).toEqual([]);
  // Once the chats count as loaded, the absence means that the chat is gone, and the same key
  // press now runs the task again.
  act(() => useSessionStore.setState({ isHydrated: true }));
  await pressEnter();
  expect(sent('tasks.run')).toMatchObject([{ action: 'retry', id: 'rent' }]);
});

test("what is typed in a task's row is the draft of its chat, also when the chat begins later or refuses it", async () => {
  const file = { type: 'text', name: 'a.txt', path: 'a.txt', mimeType: 'text/plain', size: 1 } as const;
  const { sent } = installMainProcess(
    { 'session.sendMessage': () => Promise.reject(new Error('offline')) },
    { storeAttachment: async () => ({ ...file, id: 'f', storedPath: '/a.txt' }) },
  );
  const task = taskRecord('hall');
  const { rerender } = render(<TaskComposer task={task} onClose={() => {}} />);
  const field = () => screen.getByRole<HTMLTextAreaElement>('textbox');
  fireEvent.change(field(), { target: { value: 'For forty' } });
  // The text was typed under the task's id. When the chat appears it must move to the chat's
  // draft, and the field must show no loss.
  rerender(<TaskComposer task={task} sessionId="chat" onClose={() => {}} />);
  expect(field().value).toBe('For forty');
  act(() => sessionStore.setAttachments('chat', [file]));
  await act(async () => {
    fireEvent.keyDown(field(), { key: 'Enter' });
    await settle();
  });
  // The send was rejected, so the text and the file, both cleared on submit, must be back.
  expect(field().value).toBe('For forty');
  screen.getByText('1 file');
  // Writing to the chat's draft from elsewhere changes the field, which proves that the row keeps
  // no copy of its own.
  act(() => sessionStore.setInput('chat', 'For fifty'));
  expect(field().value).toBe('For fifty');
  expect(sent('session.sendMessage')).toMatchObject([{ storedAttachments: [{ name: 'a.txt' }] }]);
});

test('a message to a task goes with the key that the user has chosen for sending', async () => {
  const { sent } = installMainProcess({ 'config.get': () => ok({ sendMessageKey: 'cmd-enter' }) });
  render(<TaskComposer task={taskRecord('hall')} sessionId="chat" onClose={() => {}} />);
  // The chosen key is read from the config asynchronously; it has to arrive before the first key
  // press.
  await act(settle);
  const press = (modifiers = {}) =>
    fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter', ...modifiers });
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'For forty' } });
  await act(async () => {
    // Enter alone must send nothing under this setting; with Ctrl held it sends, once.
    press();
    await settle();
    expect(sent('session.sendMessage')).toEqual([]);
    press({ ctrlKey: true });
    await settle();
  });
  expect(sent('session.sendMessage')).toHaveLength(1);
});
