import { ok } from '@ostral/contract/envelope';
import { act, fireEvent, screen } from '@testing-library/react';
import { MotionGlobalConfig } from 'motion/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useDataStore } from '../../stores/data/data-state';
import { installMainProcess, settle } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { taskActions } from '../actions/task-actions';
import { TasksAgentBar } from '../agent/tasks-agent-bar';
import { taskRecord } from '../tasks.fixture';
import { SuggestedTasksSection } from './suggested-tasks';

MotionGlobalConfig.skipAnimations = true;

/** Answers each request of the tasks' agent with the next plans. */
const installPlanner = (...plans: object[][]) =>
  installMainProcess(
    {
      'tasks.agentSuggest': () => ok({ suggestions: plans.shift() ?? [] }),
      'heartbeatSettings.get': () => ok(null),
      'heartbeat.getFloatingSpriteVisibility': () => ok(false),
    },
    {
      reportSidebarSpriteRect: async () => undefined,
      clearSidebarSpriteRect: async () => undefined,
      onFloatingSpriteVisibilityChange: () => () => {},
    },
  );

test('a suggestion shows with all that it says until it is accepted or dismissed', async () => {
  const tasks = [
    taskRecord('Answer Bo', { status: 'suggested', rationale: 'Bo waits', description: 'Call **0123**' }),
    taskRecord('Pay rent', { status: 'suggested' }),
  ];
  const { sent } = installMainProcess({
    'tasks.run': ({ id, action }) =>
      ok({
        ...tasks.find((task) => task.id === id),
        status: action === 'accept' ? 'todo' : 'canceled',
        updatedAt: '2027-01-02T00:00:00.000Z',
      }),
  });
  useDataStore.setState({ tasks });
  render(<SuggestedTasksSection />);
  // The button's accessible name runs the title and the preview of the notes together, so this
  // pattern also proves that the rationale shows while the row is closed.
  fireEvent.click(screen.getByRole('button', { name: /^Answer Bo Bo waits/ }));
  // Now the row is open and its notes are rendered as Markdown: the bold number has an element of
  // its own, which `getByText` finds by its full text.
  for (const text of ['Bo waits', '0123']) screen.getByText(text);
  for (const name of ['Accept Answer Bo', 'Dismiss Pay rent']) {
    fireEvent.click(screen.getByRole('button', { name }));
    await act(settle);
  }
  expect(sent('tasks.run').map(({ action }) => action)).toEqual(['accept', 'dismiss']);
  // With neither task left as a suggestion the section draws nothing, its heading included.
  expect(screen.queryByText('Suggested')).toBeNull();
});

test('the agent plans for the open tasks, since no list shows what it would do to a suggestion', async () => {
  // Without plans each request gets an empty list, since only what was sent matters here.
  const { sent } = installPlanner();
  useDataStore.setState({
    tasks: [taskRecord('Pay rent'), taskRecord('Answer Bo', { status: 'suggested' })],
    errors: { tasks: null },
  });
  const { user } = render(<TasksAgentBar workspaceId="one" match={{ kind: 'home' }} />);
  await user.click(screen.getByRole('button', { name: 'Ask the agent' }));
  // `toMatchObject` also compares the length of arrays, so the request must hold the open task
  // alone.
  await vi.waitFor(() => expect(sent('tasks.agentSuggest')).toMatchObject([{ tasks: [{ id: 'Pay rent' }] }]));
});

test("yesterday's plan for tomorrow is not offered today", async () => {
  onTestFinished(() => void vi.useRealTimers());
  const ops = [{ kind: 'schedule', taskIds: ['Pay rent'], scheduledAt: '2026-03-06T16:00:00Z' }];
  // There is one plan only: the second request finds the queue empty. The old title could
  // therefore show on the next day only if the first answer had been kept.
  const { sent } = installPlanner([{ title: 'Pay rent tomorrow', detail: 'It is due.', ops }]);
  useDataStore.setState({ tasks: [taskRecord('Pay rent')], errors: { tasks: null } });
  const openMenu = async (now: string) => {
    // Only `Date` is faked. The timers stay real, so that `findByText` and `waitFor` can go on
    // polling.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) });
    const { user, unmount } = render(<TasksAgentBar workspaceId="two" match={{ kind: 'home' }} />);
    await user.click(screen.getByRole('button', { name: 'Ask the agent' }));
    return unmount;
  };
  const close = await openMenu('2026-03-05T09:00:00');
  await screen.findByText('Pay rent tomorrow');
  close();
  await openMenu('2026-03-06T09:00:00');
  expect(screen.queryByText('Pay rent tomorrow')).toBeNull();
  // The new day must lead to a request of its own, not just hide the old plan.
  await vi.waitFor(() => expect(sent('tasks.agentSuggest')).toHaveLength(2));
});

test('two labels that are chosen quickly both stay', async () => {
  const task = taskRecord('Pay rent');
  const { sent } = installMainProcess({
    'tasks.run': ({ labelIds }) => ok({ ...task, labelIds, updatedAt: '2027-01-02T00:00:00.000Z' }),
  });
  useDataStore.setState({ tasks: [task] });
  // Both calls get the same `task` object and start before either is answered. If each worked from
  // that object alone, the second request would carry `money` without `home`.
  await Promise.all([taskActions.toggleLabel(task, 'home'), taskActions.toggleLabel(task, 'money')]);
  expect(sent('tasks.run').at(-1)).toMatchObject({ labelIds: ['home', 'money'] });
});
