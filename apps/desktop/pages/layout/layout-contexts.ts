import { createContext, type RefObject } from 'react';
import type { RichInputHandle } from '../composer/rich-input/rich-input-handle';

/** The chat page attaches its input to `textareaRef`, through which the session list hands it the focus. */
export const ChatInputRefContext = createContext<{ textareaRef?: RefObject<RichInputHandle | null> }>({});

/** True in a window opened in focused mode, and while the user has focus mode on. */
export const FocusModeContext = createContext(false);

/** Starts a chat in which the agent writes a new workflow with the user. */
export const CreateWorkflowContext = createContext<(() => Promise<void>) | null>(null);
