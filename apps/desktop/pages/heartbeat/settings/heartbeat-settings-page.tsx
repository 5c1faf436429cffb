/*
 * Puts the heartbeat settings page together from one settings record and the list of workspaces.
 * On opening, it first sends any text still waiting to be saved and then fetches the record anew;
 * leaving flushes again. Until there is a record it shows a loading line or an error with a retry.
 * After that, each section gets its values from the record with the unsaved fields laid over it,
 * and writes its own changes.
 */
import { useEffect } from 'react';
import { isMac } from '../../platform/is-mac';
import { SettingsPageFrame } from '../../settings/settings-page-frame';
import { useFeatureGate, useResource } from '../../stores/data/data-hooks';
import { Button } from '../../ui/button';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { flushFieldWriters, withUnsavedFields } from '../write-settings';
import { FollowFocusedAppCard } from './follow-focused-app-card';
import { ModelSection } from './model-section';
import { HeartbeatResetRow } from './reset-row';
import { ScreenContentCard } from './screen-content-card';
import { HeartbeatWorkspaceRow } from './workspace-row';

export function HeartbeatSettingsPage() {
  const { data, error, loading, refetch } = useResource('heartbeatSettings');
  const { data: workspaces } = useResource('workspaces');
  // Both the feature gate and macOS are required, since the two sections this controls depend on
  // macOS permissions.
  const followsApps = useFeatureGate('tasksAlpha') && isMac();
  // Another device may have changed the record, and nothing announces that.
  useEffect(() => void flushFieldWriters().then(refetch), [refetch]);
  // Text is written after a pause in typing, so leaving within that pause would otherwise delay
  // the last edit until a later flush.
  useFlushOnLeave(flushFieldWriters);

  // Only a missing record blocks the page: if a later fetch fails while a record is held, the
  // sections stay up. During a retry `loading` hides the old error, so the user sees "Loading…"
  // again.
  if (!data)
    return (
      <SettingsPageFrame title="Heartbeat">
        {error && !loading ? (
          <div role="alert" className="flex flex-col items-start gap-3 text-sm">
            <p>Could not load heartbeat settings. ({error.message})</p>
            <Button variant="outline" size="sm" onClick={() => void refetch()}>
              Try again
            </Button>
          </div>
        ) : (
          <p className="text-muted-foreground text-sm">Loading…</p>
        )}
      </SettingsPageFrame>
    );

  // Without this overlay, a text whose save failed would seem lost, because the stored record
  // still has the old value. Pass `settings` and not `data` to the sections below.
  const settings = withUnsavedFields(data);
  return (
    <SettingsPageFrame title="Heartbeat">
      <ModelSection model={settings.global.model} />
      {workspaces.length > 0 && (
        <SettingsSection
          title="Workspaces"
          description="Each workspace runs heartbeat on its own schedule with its own prompt. Enable the ones you want monitored and expand a workspace to customize it."
        >
          <SettingsCard>
            {workspaces.map((workspace) => (
              <HeartbeatWorkspaceRow
                key={workspace.id}
                workspace={workspace}
                settings={settings}
                defaultOpen={workspaces.length === 1}
              />
            ))}
          </SettingsCard>
        </SettingsSection>
      )}
      {followsApps && (
        <>
          <SettingsSection
            title="Follow across apps (macOS)"
            description="Let Heartbeat follow you between apps. The character pops up next to whatever app you're using. Requires macOS Accessibility access."
          >
            <FollowFocusedAppCard isOn={settings.global.followAcrossApps === true} />
          </SettingsSection>
          <SettingsSection
            title="Content-aware suggestions (macOS)"
            description="When enabled, Heartbeat can read on-screen content from the active app to suggest tasks. Uses macOS Screen Recording for a screenshot and macOS Accessibility to read visible text (thread names, sender names, ticket IDs, error messages) so suggestions reference what is actually on screen. Reading only happens when you click the Heartbeat character to ask for suggestions; nothing is captured in the background."
          >
            <ScreenContentCard isOn={settings.global.useScreenContext === true} />
          </SettingsSection>
        </>
      )}
      <SettingsSection title="Reset" description="Use this if heartbeat gets into a bad state.">
        <HeartbeatResetRow />
      </SettingsSection>
    </SettingsPageFrame>
  );
}
