import { ChevronUp, Globe, type LucideIcon, MessageCircleQuestion } from 'lucide-react';
import { PERMISSION_LOOKS } from './permission-request-card';
import type { StructuredInputState } from './structured-input';

function summaryOf(state: StructuredInputState): { Icon: LucideIcon; heading: string; text?: string } {
  switch (state.type) {
    case 'ask_user_question':
      return {
        Icon: MessageCircleQuestion,
        heading: 'Needs input',
        text: state.data.questions[0]?.question,
      };
    case 'permission_request': {
      const { title, Icon } = PERMISSION_LOOKS[state.data.type];
      return { Icon, heading: title, text: state.data.description };
    }
    case 'browser_wait_for_user':
      return { Icon: Globe, heading: 'Action needed', text: state.data.reason };
  }
}

interface WaitingRequestProps {
  state: StructuredInputState;
  onOpen: () => void;
}

/** What the agent asks, above the message that the user is writing. */
export function WaitingRequest({ state, onOpen }: WaitingRequestProps) {
  const { Icon, heading, text } = summaryOf(state);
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
