/*
 * Checks that the history menu leaves archived runs out of its unread count and moves its day
 * headings on after midnight.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { render } from '../../ui/render.fixture';
import { RunHistoryMenu } from './run-history-menu';

test('the run of the evening is of yesterday after midnight, and an archived one is no news', () => {
  // Set before `run` reads the clock, so both sessions begin at 22:59 on the same local day.
  vi.useFakeTimers({ now: new Date(2026, 4, 3, 23, 59) });
  onTestFinished(() => void vi.useRealTimers());
  const run = (id: string, fields: Partial<SessionListMeta>) =>
    ({ id, createdAt: Date.now() - 3_600_000, hasUnread: true, ...fields }) as SessionListMeta;
  render(
    <RunHistoryMenu
      displayName="Digest"
      items={[run('a', {}), run('b', { isArchived: true })]}
      currentSessionId="a"
      onSelectSession={() => {}}
    />,
  );
  fireEvent.keyDown(screen.getByRole('button', { name: 'Open Digest history (2 runs, 1 unread)' }), {
    key: 'Enter',
  });
  expect(screen.getByText('Today')).toBeTruthy();
  // Two minutes lead to 00:01 on the next day, and `act` applies the re-render before the heading
  // is checked.
  act(() => void vi.advanceTimersByTime(2 * 60_000));
  expect(screen.getByText('Yesterday')).toBeTruthy();
});
