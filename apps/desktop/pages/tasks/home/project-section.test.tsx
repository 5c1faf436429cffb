/*
 * Checks which workspace a rename is saved to when the section goes away in mid-edit and another
 * workspace is already active.
 */
import { ok } from '@ostral/contract/envelope';
import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { useWorkspaceStore } from '../../stores/workspace/workspace-state';
import { render } from '../../ui/render.fixture';
import { ProjectSection } from './project-section';

test('a shortcut that leads to another workspace saves the begun name of a project in its own', async () => {
  const project = { id: 'p', workspaceId: 'one', name: 'Audit', icon: null, archived: false, taskCount: 0 };
  const { sent } = installMainProcess({ 'projects.update': () => ok(project) });
  useWorkspaceStore.setState({ workspaceId: 'one' });
  const { user, unmount } = render(
    <ProjectSection section={{ id: 's', label: 'Audit', project, items: [], completedItems: [] }} />,
  );
  await user.dblClick(screen.getByText('Audit'));
  // Position 5 puts the caret behind "Audit", so the field reads "Audit 2027".
  await user.type(await screen.findByLabelText('Rename Audit'), ' 2027', { initialSelectionStart: 5 });
  // The switch comes before the unmount, so a save that used the active workspace would go to
  // "two".
  useWorkspaceStore.setState({ workspaceId: 'two' });
  unmount();
  // Polls for a save set off by the unmount, and expects exactly one.
  await expect.poll(() => sent('projects.update')).toMatchObject([{ workspaceId: 'one', projectId: 'p' }]);
});
