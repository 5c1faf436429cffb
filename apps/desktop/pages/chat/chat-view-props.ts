import type { ChatInputZoneProps } from '../composer/chat-input-zone-props';
import type { ComposerSubmitHandler } from '../composer/composer-props';

type SuppliedByChat =
  'onSubmit' | 'onStop' | 'onBackground' | 'onComposerHeightChange' | 'onAnimatedHeightChange';

/** Everything but the members declared here goes on to the composer. Files and links open through the platform actions. */
export interface ChatViewProps extends Omit<ChatInputZoneProps, SuppliedByChat> {
  onSendMessage: ComposerSubmitHandler;
  /** Without it no retry is offered. */
  onRetryLastMessage?: () => void;
  onForkAssistantMessage?: (uuid: string) => void;
  messagesLoading?: boolean;
}
