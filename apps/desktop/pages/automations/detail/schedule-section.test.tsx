import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { render } from '../../ui/render.fixture';
import { AutomationScheduleSection } from './schedule-section';

test('the next runs of a reminder for one day name their year', () => {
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
  const inTwoYears = new RegExp(`Jan 14, ${new Date().getFullYear() + 2}`);
  expect(screen.getByText(inTwoYears)).toBeTruthy();
});
