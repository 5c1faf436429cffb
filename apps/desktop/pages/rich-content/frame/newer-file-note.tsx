import { usePlatformActionsContext } from '../../platform/platform-actions';
import { useLaterChange } from '../written-at';

/**
 * The next run of an automation may have written its results over those that an answer was about. So does each new version
 * of what the user has the agent work on, which is no cause for alarm.
 */
export function NewerFileNote({ path, as: Note = 'p' }: { path: string | undefined; as?: 'p' | 'span' }) {
  const when = useLaterChange(path, usePlatformActionsContext());
  if (!when) return null;
  return (
    <Note className="mb-1.5 block text-muted-foreground text-xs">
      {`What is shown here is newer than this answer: its file was changed on ${when}.`}
    </Note>
  );
}
