/*
 * Stacks what stands above the input in one frame: queued messages, messages still waiting for
 * their attachments, background tasks and the goal. It reads most of this from the session's
 * runtime and the waiting messages from a shared store. The frame fades in with the first of them
 * and out with the last.
 */
import { AnimatePresence, motion, useReducedMotion } from 'motion/react';
import { useMemo } from 'react';
import type { ClientSession } from '../../stores/session/reducer/client-session';
import { activeGoalTimeline } from '../../stores/session/reducer/goal-projection';
import { useMissedMessages } from '../../stores/session/session-drafts';
import type { ClearGoalProps } from '../goal/clear-goal-button';
import { GoalChipRail } from '../goal/goal-chip-rail';
import { GoalTimelineRail } from '../goal/goal-status-panel';
import { isGoalJustConfirmed } from '../goal/is-goal-just-confirmed';
import { BackgroundTasks } from './background-tasks';
import { ComposerRailStack } from './composer-dock';
import { SessionPendingInputsQueue, WaitingMessages } from './pending-inputs-queue';

/** The queued messages, what runs in the background and the goal, above the input. */
export function ComposerRails({ session, ...clear }: ClearGoalProps & { session: ClientSession }) {
  const { id, entries } = session;
  const { pendingInputs, backgroundTasks, goalProjection } = session.runtime;
  const { currentGoal } = goalProjection;
  // A timeline goes before the plain goal: the chip shows only when there is a goal without an
  // active timeline. The rail is keyed by the condition, so another goal mounts a new rail.
  const timeline = activeGoalTimeline(goalProjection);
  // Decides only whether the goal's rail starts out expanded. The memo saves going through the
  // entries again on renders that change neither them nor the timeline.
  const isJustConfirmed = useMemo(
    () => timeline !== undefined && isGoalJustConfirmed(entries, timeline),
    [entries, timeline],
  );
  // The store holds the waiting messages of other sessions as well. The selector returns its array
  // as it is and the filter comes after, since filtering in the selector would make a new array on
  // each call.
  const waiting = useMissedMessages(({ shown }) => shown).filter(({ sessionId }) => sessionId === id);
  // Without this check an idle chat would show an empty frame above its input.
  const hasRails = [pendingInputs, waiting, backgroundTasks].some(({ length }) => length > 0);
  // With reduced motion the same fade runs in no time, so no second way of rendering is needed.
  const duration = useReducedMotion() ? 0 : 0.16;

  return (
    <AnimatePresence initial={false}>
      {(hasRails || timeline || currentGoal) && (
        <motion.div
          initial={{ opacity: 0 }}
          animate={{ opacity: 1 }}
          exit={{ opacity: 0 }}
          transition={{ duration, ease: [0.22, 1, 0.36, 1] }}
        >
          <ComposerRailStack chrome="composer">
            <SessionPendingInputsQueue sessionId={id} pendingInputs={pendingInputs} chrome="rail-row" />
            <WaitingMessages messages={waiting} />
            <BackgroundTasks sessionId={id} tasks={backgroundTasks} />
            {timeline && (
              <GoalTimelineRail
                key={timeline.condition}
                timeline={timeline}
                expandedByDefault={isJustConfirmed}
                {...clear}
              />
            )}
            {!timeline && currentGoal && (
              <GoalChipRail condition={currentGoal.condition} startedAt={currentGoal.timestamp} {...clear} />
            )}
          </ComposerRailStack>
        </motion.div>
      )}
    </AnimatePresence>
  );
}
