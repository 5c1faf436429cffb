/*
 * Checks how run times are worded: with the year where a schedule is yearly, and with the zone
 * where it differs from the clock's.
 */
import { screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from '../../ui/render.fixture';
import { formatRunTime } from './run-time';
import { AutomationScheduleSection } from './schedule-section';

test('the next runs of a reminder for one day name their year, and that they take an open application', () => {
  const automation = {
    id: 'a',
    workspaceId: 'w',
    name: 'Hotel',
    prompt: 'Remind me',
    cron: '0 9 14 1 *',
    enabled: true,
    createdAt: 0,
    updatedAt: 0,
  };
  render(<AutomationScheduleSection automation={automation} />);
  // The slot two years ahead is at the latest the third to come: until January 14 the list starts
  // with this year's, afterwards with next year's.
  const inTwoYears = new RegExp(`Jan 14, ${new Date().getFullYear() + 2}`);
  expect(screen.getByText(inTwoYears)).toBeTruthy();
  expect(screen.getByText(/only while Ostral is open/)).toBeTruthy();
});

test('after a journey, a time that is not the one on the clock names its zone', () => {
  vi.stubEnv('TZ', 'America/New_York');
  onTestFinished(() => void vi.unstubAllEnvs());
  // In January this is 9:00 in Berlin and 3:00 in New York. The $ in the last pattern rejects a
  // zone name after the time.
  const run = Date.parse('2026-01-05T08:00Z');
  expect(formatRunTime(run, 'Europe/Berlin')).toMatch(/9:00\sAM GMT\+1$/);
  expect(formatRunTime(run, 'America/New_York')).toMatch(/3:00\sAM$/);
});
