/*
 * Shows a waiting request in a small space, either as the whole permission card or as a one-button
 * summary that opens the form. The state's type decides between the two, and the summary helper
 * accepts only the types that are left once permissions have been handled.
 */
import { ChevronUp, Globe, type LucideIcon, MessageCircleQuestion } from 'lucide-react';
import { PermissionRequestCard } from './permission-request-card';
import type { StructuredInputState } from './structured-input';
import type { StructuredInputViewProps } from './structured-input-view';

/**
 * The Exclude type makes the compiler refuse a permission here, so the caller has to branch on it
 * first. An empty question list gives no text, and of several questions the first one stands for
 * the rest.
 */
function summaryOf(state: Exclude<StructuredInputState, { type: 'permission_request' }>): {
  Icon: LucideIcon;
  heading: string;
  text?: string;
} {
  return state.type === 'ask_user_question'
    ? { Icon: MessageCircleQuestion, heading: 'Needs input', text: state.data.questions[0]?.question }
    : { Icon: Globe, heading: 'Action needed', text: state.data.reason };
}

interface WaitingRequestProps extends Pick<StructuredInputViewProps, 'state' | 'onResponse'> {
  onOpen: () => void;
}

/**
 * What the agent asks, above the message that the user is writing. A permission is answered there, since it takes no keys
 * from the message. The other forms wait until they are opened.
 */
export function WaitingRequest({ state, onResponse, onOpen }: WaitingRequestProps) {
  // The request id is the key, so the next permission mounts a new card. That restarts the card's
  // opening time, from which early presses are judged; without the key the old time would carry
  // over.
  if (state.type === 'permission_request')
    return (
      <div className="border-foreground/6 border-b">
        <PermissionRequestCard
          key={state.data.requestId}
          request={state.data}
          onResponse={onResponse}
          unstyled
        />
      </div>
    );
  const { Icon, heading, text } = summaryOf(state);
  // The text sits in a bdi element because it may run in the other writing direction, and would
  // otherwise disturb the order of the heading beside it.
  return (
    <button
      type="button"
      className="focus-ring flex min-h-10 w-full items-center gap-2.5 rounded-t-[10px] border-foreground/6 border-b bg-info/8 px-4 py-2 text-left text-sm ring-inset hover:bg-info/12"
      onClick={onOpen}
    >
      <Icon className="size-4 shrink-0 text-info-text" />
      <span className="wrap-anywhere line-clamp-2 min-w-0 flex-1">
        <span className="font-medium">{heading}</span> <bdi className="text-muted-foreground">{text}</bdi>
      </span>
      <ChevronUp className="size-3.5 shrink-0 text-muted-foreground" />
    </button>
  );
}
