import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { ReviewQueueSection } from '../../action-cards/review-queue/review-queue-section';
import { installMainProcess, sessionRecord } from '../../stores/main-process.fixture';
import { buildSessionMaps } from '../../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../../stores/session/session-state';
import { render } from '../../ui/render.fixture';
import { taskRecord } from '../tasks.fixture';

test('only open tasks ask for a review', () => {
  installMainProcess();
  const sessions = ['rent', 'lunch'].map((id) =>
    sessionRecord(id, {
      pendingUserActionRequests: [
        { type: 'task_browser_action_request', requestId: id, taskId: id, reason: 'Sign in' },
      ],
    }),
  );
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  const tasks = [
    taskRecord('rent', { sessionId: 'rent', status: 'done' }),
    taskRecord('lunch', { sessionId: 'lunch', status: 'in_progress' }),
  ];
  render(<ReviewQueueSection workspaceId="one" tasks={tasks} />);
  expect(screen.getAllByRole('heading', { level: 3 }).map(({ textContent }) => textContent)).toEqual([
    'Task: "lunch"',
  ]);
  expect(screen.queryByRole('button', { name: 'Next task needing review' })).toBeNull();
});
