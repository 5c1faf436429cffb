/*
 * Checks that the inbox card cuts a long list short and shows the rest on request.
 */
import { screen } from '@testing-library/react';
import { MotionGlobalConfig } from 'motion/react';
import { expect, test } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { taskRecord } from '../tasks.fixture';
import { InboxCard } from './task-cards';

// Skips Motion's animations so that the row counts do not depend on their timing.
MotionGlobalConfig.skipAnimations = true;

test('the rest of a long inbox is a click away', async () => {
  installMainProcess();
  // Seven tasks against a limit of five leave 7 - 5 = 2 for the button's name.
  const tasks = ['1', '2', '3', '4', '5', '6', '7'].map((id) => taskRecord(id));
  const { user } = render(<InboxCard tasks={tasks} />);
  expect(screen.getAllByTestId('todo-row')).toHaveLength(5);
  await user.click(screen.getByRole('button', { name: '+2 more' }));
  expect(screen.getAllByTestId('todo-row')).toHaveLength(7);
});
