/*
 * Shows the workspace's brief in a card whose footer button asks the main process for a new sweep.
 * The button is busy from the click until the sweep has ended, which joins two states: a local
 * flag for a request not yet begun, and the running state reported from outside. A failed request
 * or a sweep that never begins clears the local flag, so the button comes back.
 */
import { RefreshCw, Sparkles } from 'lucide-react';
import { useEffect, useState } from 'react';
import { rpcResponse } from '../../bridge-client/requests';
import type { TodoDraftHandler } from '../../heartbeat/brief/fyi-group-row';
import { HeartbeatBriefCard } from '../../heartbeat/brief/heartbeat-brief-card';
import { useHeartbeatBrief } from '../../heartbeat/brief/use-heartbeat-brief';
import { useIsHeartbeatRunning } from '../../heartbeat/heartbeat-state';
import { useLatestHeartbeatSession } from '../../heartbeat/use-latest-heartbeat-session';
import { navigate } from '../../routes/navigation';
import { useResource } from '../../stores/data/data-hooks';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { Spinner } from '../../ui/spinner';
import { useNow } from '../../ui/use-now';
import { dataOrToast } from '../actions/task-requests';
import { formatBriefAge } from '../model/task-dates';

/** How long a requested sweep may take to begin before the button is offered again. */
const SWEEP_START_TIMEOUT_MS = 30_000;

function explainHeartbeatIsOff(): void {
  appToast.info('Turn on Heartbeat to get a brief', {
    description: 'It is off for this workspace.',
    action: {
      label: 'Open settings',
      onClick: () => navigate({ kind: 'settings-subpage', subpage: 'heartbeat' }),
    },
  });
}

/**
 * A workspace without a session counts as idle. Either signal, the heartbeat state or the
 * session's own state, is enough to count as running.
 */
function useSweep(workspaceId: string) {
  const { data: settings } = useResource('heartbeatSettings');
  const { sessionState = 'idle' } = useLatestHeartbeatSession(workspaceId) ?? {};
  const isRunning = useIsHeartbeatRunning(workspaceId) || sessionState !== 'idle';
  const [isRequested, setRequested] = useState(false);
  // Hands over from requested to running during render. If the flag stayed up, the button would
  // remain busy after a short sweep, until the timeout.
  if (isRequested && isRunning) setRequested(false);

  // The timer lives just as long as the request: clearing the flag or unmounting cancels it, so it
  // can't cut short a later request.
  useEffect(() => {
    if (!isRequested) return;
    const timer = setTimeout(() => setRequested(false), SWEEP_START_TIMEOUT_MS);
    return () => clearTimeout(timer);
  }, [isRequested]);

  async function request(): Promise<void> {
    // The main process would accept the request and then drop it.
    if (settings && !settings.workspaceIds.includes(workspaceId)) return explainHeartbeatIsOff();
    // Raised before the await so that a second click finds the button disabled. Success leaves the
    // flag up for the running state or the timer to clear.
    setRequested(true);
    if (!(await dataOrToast(rpcResponse('heartbeat.run', { workspaceId }), 'Failed to start task sweep')))
      setRequested(false);
  }

  return { isBusy: isRequested || isRunning, request };
}

/**
 * Busy wins over age, so a first sweep shows "Scanning" and not "Create brief".
 */
function briefButtonLook(isBusy: boolean, age: string | undefined) {
  if (isBusy) return { icon: <Spinner />, text: 'Scanning', label: 'Heartbeat brief refreshing' };
  if (!age) return { icon: <Sparkles />, text: 'Create brief', label: 'Create heartbeat brief' };
  return {
    icon: <RefreshCw />,
    text: `Refresh brief · ${age}`,
    label: `Refresh heartbeat brief, last updated ${age}`,
  };
}

export function HomeBrief({
  workspaceId,
  onTodoDraft,
}: {
  workspaceId: string;
  onTodoDraft: TodoDraftHandler;
}) {
  const brief = useHeartbeatBrief(workspaceId);
  const { isBusy, request } = useSweep(workspaceId);
  const age = formatBriefAge(brief?.generatedAt, useNow());
  const { icon, text, label } = briefButtonLook(isBusy, age);
  return (
    <HeartbeatBriefCard
      brief={brief}
      collapsedAside={isBusy ? 'Scanning' : age}
      onReviewItemTodoDraft={onTodoDraft}
      footer={
        <Button variant="outline" size="xs" title={label} disabled={isBusy} onClick={request}>
          {icon}
          {text}
        </Button>
      }
    />
  );
}
