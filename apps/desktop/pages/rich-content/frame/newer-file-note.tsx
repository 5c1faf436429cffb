import { usePlatformActionsContext } from '../../platform/platform-actions';
import { InfoBox } from '../../ui/info-box';
import { useLaterChange } from '../written-at';

/** The next run of an automation may have written its results over those that an answer was about. */
export function NewerFileNote({ path }: { path: string | undefined }) {
  const when = useLaterChange(path, usePlatformActionsContext());
  if (!when) return null;
  return (
    <InfoBox variant="warning" className="mb-2">
      {`What is shown here is newer than this answer: its file was changed on ${when}.`}
    </InfoBox>
  );
}
