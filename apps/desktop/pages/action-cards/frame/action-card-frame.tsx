import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { Check, CircleAlert } from 'lucide-react';
import { type ReactNode, useCallback, useEffect } from 'react';
import { rpc } from '../../bridge-client/requests';
import { useOnReturn, useRefetchedOnReturn } from '../../stores/data/data-hooks';
import { cn } from '../../ui/cn';
import { Spinner } from '../../ui/spinner';
import { refuseFiles } from '../attachments/refuse-files';
import { type CardSendState, useCardSendState } from './card-send-state';
import { CardTitleRow } from './card-title-row';
import { type PrimaryAction, PrimaryButton } from './primary-button';
import { SendErrorChip } from './send-error-chip';
import { useCardMaxHeight } from './use-card-max-height';
import { useSavedTyping } from './use-saved-typing';

interface ActionCardFrameProps extends PrimaryAction {
  icon: ReactNode;
  title: string;
  /** Between the title and the body, and above its scrolling. */
  pinnedHeader?: ReactNode;
  footerStart?: ReactNode;
  /** The body holds the text field, which comes next after the fields of the header. Otherwise it is there to be read. */
  isWrittenIn?: boolean;
  children: ReactNode;
}

type DrawnFrameProps = ActionCardFrameProps & { state: CardSendState };

function StatusIcon({ succeeded, failed, inFlight }: CardSendState) {
  if (succeeded) return <Check role="img" aria-label="Sent" className="size-3.5 shrink-0 text-success" />;
  if (inFlight) return <Spinner className="shrink-0 text-muted-foreground" />;
  return (
    failed && <CircleAlert role="img" aria-label="Failed" className="size-3.5 shrink-0 text-destructive" />
  );
}

function Pill({ host, state, icon, title }: DrawnFrameProps) {
  return (
    <div
      {...refuseFiles(host.card)}
      data-action-card-id={host.card.id}
      className={cn(
        // A date takes no room from the name, which tells one draft from the next.
        'ml-auto w-50 shrink-0 has-[time]:w-70 rounded-xl bg-popover-solid text-sm shadow-minimal',
        state.done && 'opacity-60',
      )}
    >
      <CardTitleRow {...{ host, state, icon, title }} status={<StatusIcon {...state} />} className="h-9" />
    </div>
  );
}

/** Has the card looked at again whenever the user sees it, since the account can be back by itself. */
function ReconnectNote({ platformName }: { platformName: string }) {
  const { refetch } = useRefetchedOnReturn('actionCards');
  useEffect(() => void refetch(), [refetch]);
  return <span className="truncate text-info-text text-xs">Reconnect {platformName} to send</span>;
}

/** Whenever the user sees the card, it shows the conversation as it is by then, or as it was if nothing can be read. */
function useCurrentThread({ id: actionCardId, workspaceId, context }: ActionCard): void {
  const hasThread = context !== null;
  const refresh = useCallback(() => {
    if (hasThread) void rpc('actionCards.refreshThread', { actionCardId, workspaceId }).catch(() => {});
  }, [hasThread, actionCardId, workspaceId]);
  useEffect(refresh, [refresh]);
  useOnReturn(refresh);
}

function OpenCard({
  icon,
  title,
  pinnedHeader,
  footerStart,
  isWrittenIn = false,
  children,
  ...action
}: DrawnFrameProps) {
  const { host, state } = action;
  const { id, status, sendError, presentation } = host.card;
  const ref = useCardMaxHeight();
  const lock = state.locked && 'full-ink pointer-events-none opacity-80';
  // The keyboard must not change what is on its way either.
  const inert = state.inFlight || state.done;
  useSavedTyping(host, action.draft);
  useCurrentThread(host.card);
  return (
    <section
      {...refuseFiles(host.card)}
      ref={ref}
      aria-label={`${presentation.platformName} card`}
      data-action-card-id={id}
      className={cn(
        'flex max-h-(--card-max-height) w-full flex-col rounded-xl bg-popover-solid text-sm shadow-medium',
        state.done && 'opacity-60',
      )}
    >
      <CardTitleRow {...{ host, state, icon, title }} className="h-10 border-b" />
      {pinnedHeader && (
        <div
          inert={inert}
          // The padding keeps what gets the focus from behind a row that is stuck to the end.
          className={cn('max-h-[calc(var(--card-max-height)/2)] shrink-0 scroll-pb-8 overflow-y-auto', lock)}
        >
          {pinnedHeader}
        </div>
      )}
      <div
        inert={inert}
        data-card-body
        // All that is approved has to be readable from the keyboard.
        tabIndex={isWrittenIn ? -1 : 0}
        className={cn(
          'focus-ring min-h-0 flex-1 overflow-y-auto overflow-x-hidden',
          isWrittenIn ? 'flex flex-col' : 'p-3',
          lock,
        )}
      >
        {children}
      </div>
      <footer className="flex shrink-0 items-center gap-2 border-t px-3 py-2">
        {footerStart && (
          <div inert={state.locked} className={cn('shrink-0', state.locked && 'opacity-50')}>
            {footerStart}
          </div>
        )}
        {sendError && <SendErrorChip sendError={sendError} />}
        {status === 'awaiting_auth' && <ReconnectNote platformName={presentation.platformName} />}
        <PrimaryButton {...action} />
      </footer>
    </section>
  );
}

/** What every kind of card is drawn in: a pill, or the open card with its send state. */
export function ActionCardFrame(props: ActionCardFrameProps) {
  const state = useCardSendState(props.host.card);
  return props.host.minimized ? <Pill {...props} state={state} /> : <OpenCard {...props} state={state} />;
}
