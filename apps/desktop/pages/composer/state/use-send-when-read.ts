import { useEffect, useRef } from 'react';
import { useStops } from '../../stores/session/session-messaging';
import { appToast, UNTIL_CLOSED } from '../../ui/app-toast';
import type { SubmitOptions } from '../composer-props';
import type { ComposerState } from './use-composer-state';

interface WaitingSend {
  text: string;
  fileCount: number;
  options?: SubmitOptions;
}

/** Of a chat whose message has stayed behind. It goes with that message. */
export const unsentNotice = (sessionId = '') => `unsent-message-${sessionId}`;

/**
 * Sends the draft as it is now, once the last of its files has been read. A change to it calls that off, and so do a stop and
 * a file that cannot be read.
 */
export function useSendWhenRead(
  { currentInputValueRef, attachmentsRef }: Pick<ComposerState, 'currentInputValueRef' | 'attachmentsRef'>,
  loadingCount: number,
  send: (options?: SubmitOptions) => void,
  sessionId?: string,
) {
  const waiting = useRef<WaitingSend>(undefined);
  useEffect(
    () =>
      useStops.subscribe(() => {
        waiting.current = undefined;
      }),
    [],
  );
  useEffect(() => {
    if (loadingCount > 0 || !waiting.current) return;
    const { text, fileCount, options } = waiting.current;
    waiting.current = undefined;
    if (currentInputValueRef.current !== text) return;
    if (attachmentsRef.current.length === fileCount) {
      send(options);
      return;
    }
    // The user may have turned to something else, and believe that the agent is at work.
    appToast.warning('Message not sent yet', {
      id: unsentNotice(sessionId),
      description: 'Its files are not all those with which you sent it. Send it again if it can go as it is.',
      ...UNTIL_CLOSED,
    });
  });
  useEffect(
    () => () => {
      if (!waiting.current || waiting.current.text !== currentInputValueRef.current) return;
      appToast.warning('Message not sent yet', {
        id: unsentNotice(sessionId),
        description: 'Its files were still being read. You find it in the message field of its chat.',
        ...UNTIL_CLOSED,
      });
    },
    [currentInputValueRef, sessionId],
  );
  return (options?: SubmitOptions): void => {
    const fileCount = attachmentsRef.current.length + loadingCount;
    waiting.current = { text: currentInputValueRef.current, fileCount, options };
  };
}
