/*
 * Shows a settings section for each workspace, not just for the active one. Every section loads
 * its own settings, so a failure in one leaves the others usable and can be retried there. Loaded
 * settings go down to the rows as props, and the rows do their own saving. Deleting is the last
 * row of each card.
 */
import type { WorkspaceSettings } from '@ostral/contract/resources/workspaces';
import type { Workspace } from '@ostral/core/config/stored-config';
import { useWorkspaceSettingsData } from '../../stores/data/workspace-settings';
import { useWorkspaces } from '../../stores/workspace/workspace-hooks';
import { ColorPill } from '../../ui/color-pill';
import { ErrorState } from '../../ui/error-state';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { Spinner } from '../../ui/spinner';
import { SettingsPageFrame } from '../settings-page-frame';
import { DeleteWorkspaceAction } from './delete-workspace-action';
import {
  LocalMcpToggle,
  WorkingDirectoryRow,
  WorkspaceIconRow,
  WorkspaceIdentifiers,
  WorkspaceNameRow,
} from './workspace-rows';
import { WorkspaceThemeRow } from './workspace-theme-row';

/**
 * Rendered only once the settings are loaded, so the rows need not deal with missing data.
 */
function WorkspaceSettingsView({
  workspace,
  settings,
}: {
  workspace: Workspace;
  settings: WorkspaceSettings;
}) {
  const workspaceId = workspace.id;
  // An empty name also becomes Untitled, which a check for null alone would let through. The
  // delete dialog shows this same text.
  const name = settings.name || 'Untitled';
  // DeleteWorkspaceAction makes the same test to disable its button; here it picks the text that
  // explains why. The two must change together.
  const isOnlyOne = useWorkspaces().workspaces.length <= 1;
  return (
    <SettingsCard>
      <WorkspaceNameRow name={name} />
      <WorkspaceIconRow workspaceId={workspaceId} icon={settings.icon} />
      <WorkingDirectoryRow workspaceId={workspaceId} directory={settings.workingDirectory} />
      <LocalMcpToggle workspaceId={workspaceId} enabled={settings.localMcpEnabled} />
      <WorkspaceThemeRow workspaceId={workspaceId} />
      <WorkspaceIdentifiers workspace={workspace} />
      <SettingsRow
        label="Delete Workspace"
        description={
          isOnlyOne
            ? 'Your only workspace cannot be deleted.'
            : 'Remove this workspace from Ostral and delete all that belongs to it.'
        }
      >
        <DeleteWorkspaceAction workspaceId={workspaceId} workspaceName={name} />
      </SettingsRow>
    </SettingsCard>
  );
}

/**
 * Until the settings are there, or if their name is empty, the title falls back to the name in the
 * workspace list. The heading is therefore readable during loading and after an error.
 */
function WorkspaceSettingsSection({ workspace, isCurrent }: { workspace: Workspace; isCurrent: boolean }) {
  // Settings take precedence over an error: if both are set, the rows stay on screen. The error
  // shows only when there are no settings, and the spinner when there is neither.
  const { data: settings, error, refetch } = useWorkspaceSettingsData(workspace.id);
  return (
    <SettingsSection
      title={settings?.name || workspace.name}
      titleBadge={isCurrent && <ColorPill color="success">Current Workspace</ColorPill>}
    >
      {settings ? (
        <WorkspaceSettingsView workspace={workspace} settings={settings} />
      ) : (
        <SettingsCard className="flex min-h-24 items-center justify-center">
          {error ? (
            <ErrorState
              className="pb-6"
              title="Could not load workspace settings"
              description={error.message || 'Unknown error'}
              onRetry={refetch}
            />
          ) : (
            <Spinner className="text-muted-foreground" />
          )}
        </SettingsCard>
      )}
    </SettingsSection>
  );
}

/**
 * The active workspace affects only the badge. Keying by id ties open dialogs and panels to their
 * workspace when the list changes, for example after a deletion.
 */
export function WorkspaceSettingsPage() {
  const { workspaces, activeWorkspaceId } = useWorkspaces();
  return (
    <SettingsPageFrame title="Workspaces">
      {workspaces.map((workspace) => (
        <WorkspaceSettingsSection
          key={workspace.id}
          workspace={workspace}
          isCurrent={workspace.id === activeWorkspaceId}
        />
      ))}
    </SettingsPageFrame>
  );
}
