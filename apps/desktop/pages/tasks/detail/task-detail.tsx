/*
 * Lays out an open task row as a scrolling column with the composer docked beneath it. The list
 * entry of the session is enough to begin with; opening the row requests the transcript, and from
 * its entries come the latest exchange, the work results and any setback. Until the transcript is
 * there, the main content falls back on the session's description and progress. Pending inputs are
 * split by whether they are held: held ones go to the rail above the composer, the others follow
 * the thread as bubbles.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import { taskNotes } from '@ostral/core/tasks/user-updates';
import { isOstralErrorEntry } from '@ostral/core/transcript/entry-predicates';
import { useEffect, useMemo, useState } from 'react';
import { SessionWorkResultCard } from '../../chat/cards/work-result/session-work-result-card';
import { ComposerDock, ComposerRailStack } from '../../composer/dock/composer-dock';
import { SessionPendingInputsQueue } from '../../composer/dock/pending-inputs-queue';
import { GoalTimelineRail } from '../../composer/goal/goal-status-panel';
import { isGoalJustConfirmed } from '../../composer/goal/is-goal-just-confirmed';
import { CompactMarkdown } from '../../rich-content/markdown/markdown-renderer';
import { WrittenAtContext } from '../../rich-content/written-at';
import type { ClientSession } from '../../stores/session/reducer/client-session';
import { activeGoalTimeline } from '../../stores/session/reducer/goal-projection';
import { reportFailure } from '../../stores/session/session-failures';
import { useIsSessionLoaded, useSession, useStreamingText } from '../../stores/session/session-hooks';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { sessionStore } from '../../stores/session/session-store';
import { cn } from '../../ui/cn';
import { InfoBox } from '../../ui/info-box';
import { Spinner } from '../../ui/spinner';
import { FailedFollowUps } from './failed-follow-ups';
import { PendingFollowUps } from './pending-follow-ups';
import { TaskAttentionItems } from './task-attention-items';
import { TaskComposer } from './task-composer';
import { type Bubble, collectWorkResults, latestSetback, readLatestExchange } from './task-thread';

/**
 * The text is shown as plain text, not markdown, with its line breaks kept.
 */
function Bubbles({ bubbles }: { bubbles: readonly Bubble[] }) {
  return bubbles.map(({ key, text }) => (
    <p
      key={key}
      dir="auto"
      className="wrap-anywhere max-w-4/5 self-end whitespace-pre-wrap rounded-xl bg-foreground/5 px-3 py-1.5"
    >
      {text}
    </p>
  ));
}

function ThreadStatusLine({ text }: { text: string }) {
  return (
    <p role="status" className="flex items-center gap-2 text-muted-foreground">
      <Spinner />
      <span className="truncate">{text}</span>
    </p>
  );
}

/** The session's description is blank while it is being worked out again. */
function useLastNonBlank(text: string | undefined): string {
  const current = text?.trim() ?? '';
  const [last, setLast] = useState(current);
  // Setting state during render makes React render again at once, before the children. The check
  // against the last value ends that after one round. If the text goes from "Drafted" to blank,
  // "Drafted" is still returned.
  if (current && current !== last) setLast(current);
  return current || last;
}

interface MainContentProps {
  meta?: SessionListMeta;
  /**
   * Undefined until the transcript has loaded, which the status lines below must allow for.
   */
  runtime?: ClientSession['runtime'];
  /** Undefined while the agent has written no entry. */
  reply?: string;
  /**
   * True when the transcript's latest setback is shown beneath, so that no starting line
   * contradicts it.
   */
  hasEnded: boolean;
}

/**
 * Tries its sources in order and shows the first that has something to say: streamed or written
 * text, the next step, the running status, the starting line, and last the placeholder.
 */
function MainContent({ meta, runtime, reply, hasEnded }: MainContentProps) {
  const description = useLastNonBlank(meta?.description);
  const next = meta?.progressNext?.trim();
  const streaming = useStreamingText(meta?.id);
  // Streamed text wins while there is any. The description stands in only for an undefined reply:
  // an empty reply counts as written, so the choice moves on to the next step rather than showing
  // an older description.
  const text = streaming?.text || (reply ?? description);
  if (text) return <CompactMarkdown>{text}</CompactMarkdown>;
  if (next)
    return (
      <div>
        <h3 className="font-medium text-2xs text-muted-foreground uppercase tracking-wide">Next</h3>
        {next}
      </div>
    );
  if (runtime?.sessionState === 'running' && runtime.currentStatus)
    return <ThreadStatusLine text={runtime.currentStatus.message} />;
  // A session that waits for the user, or has stopped, is not starting.
  if (hasEnded || meta?.isWaitingForUser) return null;
  // A runtime that has not loaded is not "idle" either, so a listed session reads as starting
  // until its state is known. Without a session the placeholder follows.
  if (meta && runtime?.sessionState !== 'idle') return <ThreadStatusLine text="Starting…" />;
  return <i className="text-muted-foreground">No thread content yet.</i>;
}

/** The messages that wait for the user since a stop, and the goal. */
function TaskRails({ session: { id, entries, runtime } }: { session: ClientSession }) {
  const timeline = activeGoalTimeline(runtime.goalProjection);
  // Only held messages belong here; TaskDetail shows the rest as bubbles, so no message appears in
  // both places.
  const held = runtime.pendingInputs.filter(({ isHeld }) => isHeld);
  // Returning nothing avoids an empty frame above the composer.
  if (!timeline && held.length === 0) return null;
  return (
    <ComposerRailStack chrome="composer">
      <SessionPendingInputsQueue sessionId={id} pendingInputs={held} chrome="rail-row" />
      {timeline && (
        <div data-attention-kind="goal-status" data-task-goal-status>
          <GoalTimelineRail timeline={timeline} expandedByDefault={isGoalJustConfirmed(entries, timeline)} />
        </div>
      )}
    </ComposerRailStack>
  );
}

/** The session with its transcript, which is asked for only now that the row is open. */
function useLoadedSession(meta: SessionListMeta | undefined): ClientSession | undefined {
  const sessionId = meta?.id;
  const hasDescription = Boolean(meta?.description?.trim());
  // Depends on the id alone, so updates to the list entry do not ask for the transcript again.
  useEffect(() => {
    if (sessionId) void sessionStore.ensureSessionMessagesLoaded(sessionId);
  }, [sessionId]);
  // Asks for a description whenever there is none. The dependency is a boolean, so a reworded
  // description triggers nothing, while one that turns blank triggers a new request. A failure is
  // reported and leaves the row usable.
  useEffect(() => {
    if (!sessionId || hasDescription) return;
    sessionStore
      .runCommand(sessionId, { type: 'refreshDescription' })
      .catch((error: unknown) => reportFailure('Failed to refresh session description', error));
  }, [sessionId, hasDescription]);
  const session = useSession(sessionId);
  // The store may hold a session before its transcript has loaded. Returning undefined until then
  // keeps callers from reading missing entries as an empty thread.
  return useIsSessionLoaded(sessionId) ? session : undefined;
}

interface TaskDetailProps {
  task: TodoTask;
  /**
   * The list entry, not the full session; absent when the task has no session to show.
   */
  session?: SessionListMeta;
  onClose: () => void;
}

/** What an open row shows: the task's notes, the latest of the agent's work, and a field to answer it or to start the task. */
export function TaskDetail({ task, session: meta, onClose }: TaskDetailProps) {
  const session = useLoadedSession(meta);
  const entries = session?.entries;
  // The fallback array is made inside each memo. Outside, it would be a new dependency on each
  // render and all three results would be worked out again.
  const { above, reply, below } = useMemo(() => readLatestExchange(entries ?? []), [entries]);
  const workResults = useMemo(() => collectWorkResults(entries ?? []), [entries]);
  const setback = useMemo(() => latestSetback(entries ?? []), [entries]);
  const notes = taskNotes(task);
  // Messages not held back by a stop; they are placed after the latest exchange because the agent
  // has yet to take them up.
  const queued = session?.runtime.pendingInputs.filter(({ isHeld }) => !isHeld) ?? [];

  // Notes get a limited height only beside a session; alone they may fill the column, and then the
  // main content is left out so that no placeholder stands under them. Failed follow-ups are given
  // the same draft id that the composer works out, the session's or else the task's, so that
  // taking one up fills the field below.
  return (
    <div className="pt-1 pr-1 pb-3">
      <div className="flex max-h-[70vh] flex-col rounded-xl border">
        <div className="flex min-h-0 select-text flex-col gap-3 overflow-y-auto p-3 text-base *:shrink-0">
          {notes && (
            // However long they are, the agent's latest words stay in view below.
            <div className={cn(meta && 'max-h-32 overflow-y-auto border-b pb-3')}>
              <CompactMarkdown>{notes}</CompactMarkdown>
            </div>
          )}
          <Bubbles bubbles={above} />
          {session && <TaskAttentionItems task={task} session={session} />}
          {(meta || !notes) && (
            <MainContent
              meta={meta}
              runtime={session?.runtime}
              reply={reply}
              hasEnded={setback !== undefined}
            />
          )}
          <Bubbles bubbles={[...below, ...queued.map(({ id, content }) => ({ key: id, text: content }))]} />
          {setback && (
            <InfoBox role="alert" variant={isOstralErrorEntry(setback) ? 'error' : 'default'}>
              {setback.message}
            </InfoBox>
          )}
          <PendingFollowUps taskId={task.id} />
          <FailedFollowUps task={task} draftId={meta?.id ?? task.id} />
          {workResults.map(([key, { artifact, writtenAt }]) => (
            <WrittenAtContext key={key} value={writtenAt}>
              <SessionWorkResultCard artifact={artifact} sessionId={meta?.id} />
            </WrittenAtContext>
          ))}
        </div>
        <ComposerDock className="m-2 mt-0" railSlot={session && <TaskRails session={session} />}>
          <TaskComposer task={task} sessionId={meta?.id} onClose={onClose} />
        </ComposerDock>
      </div>
    </div>
  );
}
