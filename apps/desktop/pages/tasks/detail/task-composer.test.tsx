import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess, settle } from '../../stores/main-process.fixture';
import { useSessionStore } from '../../stores/session/session-state';
import { render } from '../../ui/render.fixture';
import { taskRecord } from '../tasks.fixture';
import { TaskComposer } from './task-composer';

test('a task whose chat is missing is run again, but not while the chats are still loading', async () => {
  const { sent } = installMainProcess();
  render(<TaskComposer task={taskRecord('rent', { sessionId: 'chat' })} onClose={() => {}} />);
  const pressEnter = () =>
    act(async () => {
      fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' });
      await settle();
    });
  await pressEnter();
  expect(sent('tasks.run')).toEqual([]);
  act(() => useSessionStore.setState({ isHydrated: true }));
  await pressEnter();
  expect(sent('tasks.run')).toMatchObject([{ action: 'retry', id: 'rent' }]);
});
