import { createContext, type RefObject } from 'react';
import type { RichInputHandle } from '../composer/rich-input/rich-input-handle';

/** The chat page attaches its input to `textareaRef`, through which the session list hands it the focus. */
export const ChatInputRefContext = createContext<{ textareaRef?: RefObject<RichInputHandle | null> }>({});
