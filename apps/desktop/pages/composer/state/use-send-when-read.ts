import { useEffect, useRef, useState } from 'react';
import { useStops } from '../../stores/session/session-messaging';
import { appToast, UNTIL_CLOSED } from '../../ui/app-toast';
import type { SubmitOptions } from '../composer-props';
import type { ComposerState } from './use-composer-state';

interface WaitingSend {
  text: string;
  fileCount: number;
  options?: SubmitOptions;
}

/**
 * Sends the draft as it is now, once the last of its files has been read. A change to it calls that off, and so do a stop and
 * a file that cannot be read.
 */
export function useSendWhenRead(
  {
    input,
    currentInputValueRef,
    attachments,
    attachmentsRef,
  }: Pick<ComposerState, 'input' | 'currentInputValueRef' | 'attachments' | 'attachmentsRef'>,
  loadingCount: number,
  send: (options?: SubmitOptions) => void,
) {
  const waiting = useRef<WaitingSend>(undefined);
  /** What stayed, although it was to go. */
  const [left, setLeft] = useState<Omit<WaitingSend, 'options'>>();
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
    if (attachmentsRef.current.length === fileCount) send(options);
    else setLeft({ text, fileCount: attachmentsRef.current.length });
  });
  const isLeft = left?.text === input && left.fileCount === attachments.length;
  // The user may have turned to something else, and believe that the agent is at work. It goes once they touch the message.
  useEffect(() => {
    if (!isLeft) return;
    const id = appToast.warning('Message not sent yet', {
      description: 'Its files are not all those with which you sent it. Send it again if it can go as it is.',
      ...UNTIL_CLOSED,
    });
    return () => {
      appToast.dismiss(id);
      // The field can look the same again, such as empty once the next message has gone.
      setLeft(undefined);
    };
  }, [isLeft]);
  useEffect(
    () => () => {
      if (!waiting.current || waiting.current.text !== currentInputValueRef.current) return;
      appToast.warning('Message not sent yet', {
        description: 'Its files were still being read. You find it in the message field of its chat.',
        ...UNTIL_CLOSED,
      });
    },
    [currentInputValueRef],
  );
  return (options?: SubmitOptions): void => {
    const fileCount = attachmentsRef.current.length + loadingCount;
    waiting.current = { text: currentInputValueRef.current, fileCount, options };
  };
}
