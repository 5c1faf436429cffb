/*
 * Lists the scheduled follow-ups of one task from the data store, the earliest first, each with
 * its time and its instruction as markdown.
 */
import { Clock } from 'lucide-react';
import { useShallow } from 'zustand/shallow';
import { CompactMarkdown } from '../../rich-content/markdown/markdown-renderer';
import { useDataStore } from '../../stores/data/data-state';
import { InfoBox } from '../../ui/info-box';
import { useNow } from '../../ui/use-now';
import { formatStagedTime } from '../model/task-dates';

/** What the agent will do later, and when. */
export function PendingFollowUps({ taskId }: { taskId: string }) {
  const now = useNow();
  // The filter builds a new array on each call. The shallow comparison keeps the former one while
  // its elements are the same, so unrelated store changes cause no render.
  const followUps = useDataStore(
    useShallow(({ scheduledDispatches }) => scheduledDispatches.filter((one) => one.taskId === taskId)),
  );
  // The map makes a fresh array, so sorting in place leaves the selected one alone.
  return followUps
    .map((followUp) => ({ ...followUp, time: Date.parse(followUp.runAt) }))
    .sort((a, b) => a.time - b.time)
    .map(({ id, time, instruction }) => (
      <InfoBox key={id} icon={<Clock />}>
        <p className="font-medium">Follow-up: {formatStagedTime(time, now)}</p>
        <CompactMarkdown>{instruction}</CompactMarkdown>
      </InfoBox>
    ));
}
