import type { ReactNode, RefObject } from 'react';
import type { ClientSession } from '../stores/session/reducer/client-session';
import type { ComposerOwnerProps } from './composer-props';
import type { RichInputHandle } from './rich-input/rich-input-handle';
import type { UserActionCallbacks } from './structured/structured-input';

export interface ChatInputZoneProps extends ComposerOwnerProps, UserActionCallbacks {
  session: ClientSession;
  textareaRef?: RefObject<RichInputHandle | null>;
  ultrathinkEnabled?: boolean;
  onUltrathinkChange?: (enabled: boolean) => void;
  onLabelChange?: (labelId: string | undefined) => void;
  /** The height of the notice and the dock; what floats above them does not count. */
  onComposerHeightChange?: (height: number) => void;
  /** The height of what floats above the dock and so covers the end of the transcript. */
  onFloatingHeightChange?: (height: number) => void;
  /** Each step of the input's height, in pixels, so that the transcript can stay at its bottom. */
  onAnimatedHeightChange?: (delta: number) => void;
  /** Floats above the dock. */
  actionCardTray?: ReactNode;
}
