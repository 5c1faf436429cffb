import { createContext, useContext } from 'react';

/** What the chat offers to the cards and system rows of its transcript. A streamed delta never changes it. */
export interface TranscriptSlotContext {
  sessionId: string;
  /** Empty when there is none. */
  workspaceId: string;
  /** The one error or notice that offers a retry. */
  retryableUuid?: string;
  /** Absent where the chat offers no retry. */
  onRetryLastMessage?: () => void;
  /** Scrolls to the end and sends a message as the user. */
  onSendMessage?: (text: string, skillSlugs?: string[]) => void;
}

export const SlotContext = createContext<TranscriptSlotContext>({ sessionId: '', workspaceId: '' });

export const useTranscriptSlotContext = () => useContext(SlotContext);
