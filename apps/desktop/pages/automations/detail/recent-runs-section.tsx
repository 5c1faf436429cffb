/*
 * Lists the recorded runs of an automation and links each to its session where that still exists.
 * Two sources are joined by the run's sessionId: the runs from useAutomationRuns and the map of
 * session metadata. The section works out from them whether a run is still going and whether it
 * can be opened, and RunRow draws the result without reading any store.
 */
import type { Automation, AutomationRun } from '@ostral/core/automations/automation';
import { ChevronRight } from 'lucide-react';
import { navigateToSession } from '../../routes/navigation';
import { useSessionMetaMap } from '../../stores/session/session-hooks';
import { cn } from '../../ui/cn';
import { ErrorState } from '../../ui/error-state';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { Skeleton } from '../../ui/skeleton';
import { useAutomationRuns } from '../automation-data';
import { formatRunTime } from './run-time';

/**
 * Needs an entry for every status a run can have, as RunRow looks the label up without a fallback.
 */
const STATUS_LABELS = { started: 'Started', completed: 'Completed', failed: 'Failed', skipped: 'Skipped' };
const TRIGGER_LABELS = { schedule: 'Schedule', manual: 'Manual' };

interface RunRowProps {
  run: AutomationRun;
  timezone: string | undefined;
  /**
   * Takes precedence over the stored status, so a run recorded as completed can read "Running".
   */
  isRunning: boolean;
  /**
   * Undefined when there is no session to open. The chevron then turns invisible but keeps its
   * space, so the times stay aligned.
   */
  onOpen: (() => void) | undefined;
}

/**
 * The time is that of completion, or of the start for a run that has no completion time.
 */
function RunRow({ run, timezone, isRunning, onOpen }: RunRowProps) {
  return (
    <SettingsRow
      className="py-2.5"
      label={
        <>
          <span className={cn(run.status === 'failed' && 'text-destructive-text')}>
            {isRunning ? 'Running' : STATUS_LABELS[run.status]}
          </span>{' '}
          <span className="ml-1 font-normal text-muted-foreground text-xs">
            {TRIGGER_LABELS[run.trigger]}
          </span>
        </>
      }
      description={run.error && <span className="select-text">{run.error}</span>}
      onClick={onOpen}
    >
      <span className="text-muted-foreground text-sm">
        {formatRunTime(run.completedAt ?? run.startedAt, timezone)}
      </span>
      <ChevronRight aria-hidden className={cn('size-3.5 text-muted-foreground', !onOpen && 'invisible')} />
    </SettingsRow>
  );
}

export function AutomationRecentRunsSection({
  workspaceId,
  automation,
}: {
  workspaceId: string;
  automation: Automation;
}) {
  // An error is shown only while there are no runs at hand, so runs that are already loaded stay
  // on screen beside it.
  const { data: runs, error, loading, refetch } = useAutomationRuns(workspaceId, automation.id);
  const sessions = useSessionMetaMap();
  // The history outlives the sessions, of which only the latest are kept.
  const opener = ({ sessionId }: AutomationRun) =>
    sessionId && sessions.has(sessionId) ? () => navigateToSession(sessionId) : undefined;
  // A run is recorded as completed once its session has started. One that the user has answered is a chat of theirs.
  function isRunning({ sessionId, status }: AutomationRun): boolean {
    // When no session is found, the check of triggeredBy makes the run count as finished. Without
    // it, undefined !== 'idle' would hold, and every completed run whose session is gone would
    // read "Running".
    const session = sessions.get(sessionId ?? '');
    return status === 'completed' && Boolean(session?.triggeredBy) && session?.sessionState !== 'idle';
  }

  return (
    <SettingsSection title="Recent runs">
      {loading && <Skeleton className="h-10 rounded-xl" />}
      {error && !runs && (
        <ErrorState
          className="pb-6"
          title="Could not load runs"
          description={error.message}
          onRetry={refetch}
        />
      )}
      {runs?.length === 0 && <p className="px-1 text-muted-foreground text-sm">No runs recorded yet.</p>}
      {runs && runs.length > 0 && (
        <SettingsCard className="max-h-96 overflow-y-auto">
          {runs.map((run) => (
            <RunRow
              key={run.id}
              run={run}
              timezone={automation.timezone}
              isRunning={isRunning(run)}
              onOpen={opener(run)}
            />
          ))}
        </SettingsCard>
      )}
    </SettingsSection>
  );
}
