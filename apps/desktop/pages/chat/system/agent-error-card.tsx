/*
 * Renders an agent error in the transcript with its message, collapsible technical details and the
 * buttons that may help. The entry supplies the text and the action labels, while the transcript
 * slot context says which entry can be retried and how. Buttons appear on that one entry only, so
 * older errors stay readable but offer no actions.
 */
import { navigate } from '../../routes/navigation';
import { Button } from '../../ui/button';
import { StatusBadge } from '../../ui/status-badge';
import { CopyTextButton } from '../cards/copy-text-button';
import { useTranscriptSlotContext } from '../transcript/transcript-slot-context';
import { SystemRow, type SystemRowProps } from './system-row';

/** Both lead to the connections. */
const SETTINGS_ACTIONS = ['settings', 'reauth'];

function ErrorActions({ entry }: SystemRowProps<'ostral_error'>) {
  const { retryableUuid, onRetryLastMessage } = useTranscriptSlotContext();
  // Hides the settings button as well, not just the retry.
  if (entry.uuid !== retryableUuid) return null;
  const { actions } = entry;
  // Takes the first action that matches either name, so an entry listing both still gets one
  // settings button, with the label of the first.
  const settings = actions?.find(({ action }) => action && SETTINGS_ACTIONS.includes(action));
  // Retry is offered even if the entry lists no such action; the list can only change its label.
  // The plain default gets a fuller aria-label below, while a custom label is used for both.
  const label = actions?.find(({ action }) => action === 'retry')?.label ?? 'Retry';
  return (
    <div className="flex shrink-0 gap-2">
      {settings && (
        <Button
          variant="outline"
          size="sm"
          onClick={() => navigate({ kind: 'settings-subpage', subpage: 'app', section: 'connections' })}
        >
          {settings.label}
        </Button>
      )}
      <Button
        variant="outline"
        size="sm"
        aria-label={label === 'Retry' ? 'Retry last message' : label}
        onClick={() => onRetryLastMessage?.()}
      >
        {label}
      </Button>
    </div>
  );
}

export function AgentErrorCard({ entry }: SystemRowProps<'ostral_error'>) {
  const { errorTitle, errorCode = 'unknown', message } = entry;
  // Anything but an array counts as no details. Values become strings before duplicates go,
  // because each line is also its React key: [1, '1', 'x'] leaves '1' and 'x'. The same reduced
  // list, after the message, is what the copy button gets.
  const details = Array.isArray(entry.details) ? [...new Set(entry.details.map(String))] : [];
  return (
    <SystemRow
      subtype={entry.subtype}
      data-error-code={errorCode}
      className="w-fit max-w-full gap-4 rounded-lg bg-destructive-3 px-3 py-2.5 text-xs shadow-minimal"
    >
      <div className="min-w-0 space-y-1">
        <div className="flex items-center gap-2">
          {errorTitle && <span className="truncate font-medium text-destructive-text">{errorTitle}</span>}
          <StatusBadge variant="error" size="sm">
            Error
          </StatusBadge>
        </div>
        <p className="wrap-anywhere select-text">{message}</p>
        {details.length > 0 && (
          <details className="text-2xs">
            <summary className="focus-ring w-fit cursor-pointer select-none rounded-sm hover:text-foreground">
              Technical details
            </summary>
            <ul className="wrap-anywhere mt-1 select-text rounded-md bg-foreground/4 px-2 py-1.5 font-mono">
              {details.map((line) => (
                <li key={line}>{line}</li>
              ))}
            </ul>
            <CopyTextButton text={[message, ...details].join('\n')} />
          </details>
        )}
      </div>
      <ErrorActions entry={entry} />
    </SystemRow>
  );
}
