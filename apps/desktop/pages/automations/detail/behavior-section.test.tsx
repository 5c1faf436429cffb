/*
 * Renders the behavior section for an automation with a working directory and looks for that
 * folder on the screen.
 */
import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { render } from '../../ui/render.fixture';
import { AutomationBehaviorSection } from './behavior-section';

test('an automation shows in which of two folders of one name it works', () => {
  const automation = {
    id: 'a',
    workspaceId: 'w',
    name: 'Statement',
    prompt: 'Sum up bank.csv',
    cron: '0 9 1 * *',
    enabled: true,
    createdAt: 0,
    updatedAt: 0,
    workingDirectory: '/clients/huber/2026',
  };
  const ignore = () => {};
  render(
    <AutomationBehaviorSection
      automation={automation}
      showEffortSettings={false}
      onRevealEffortSettings={ignore}
      onUpdate={ignore}
    />,
  );
  // The whole path is expected, since "2026" alone could be the folder of another client as well.
  expect(screen.getByText('/clients/huber/2026')).toBeTruthy();
});
