/*
 * Renders the pane with three schedules under a fixed local time zone, and checks that the zone
 * label is an element of its own beside the words of the schedule.
 */
import { screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from '../ui/render.fixture';
import { AutomationListPane } from './automation-list-pane';

test('after a journey, the zone of a schedule stands apart from its words, which a narrow list cuts off', () => {
  // Makes the Tokyo schedules foreign and the New York one local, whatever the zone of the
  // machine.
  vi.stubEnv('TZ', 'America/New_York');
  onTestFinished(() => void vi.unstubAllEnvs());
  const automation = {
    workspaceId: 'w',
    name: 'Digest',
    prompt: '',
    enabled: true,
    createdAt: 0,
    updatedAt: 0,
  };
  const schedules = [
    { cron: '0 9 * * 1-5', timezone: 'Asia/Tokyo' },
    { cron: '0 9 1,15 * *', timezone: 'Asia/Tokyo' },
    { cron: '0 8 * * *', timezone: 'America/New_York' },
  ];
  const automations = schedules.map((schedule, id) => ({ ...automation, ...schedule, id: `${id}` }));
  render(<AutomationListPane automations={automations} selectedId={undefined} />);
  // `getByText` compares the full text of an element, so this would fail if the zone stood in the
  // same span.
  expect(screen.getByText('9am on weekdays')).toBeTruthy();
  expect(screen.getByText('At 09:00 AM, on day 1 and 15 of the month')).toBeTruthy();
  expect(screen.getByText('8am every day')).toBeTruthy();
  // One label for each Tokyo schedule, none for New York.
  expect(screen.getAllByText('(GMT+9)')).toHaveLength(2);
});
