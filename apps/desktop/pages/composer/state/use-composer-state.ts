/*
 * Holds the text, files and badges of the draft and passes changes on to the owner. Each change is
 * committed here first; text reaches the owner after a delay or on a flush, files at once. The
 * refs carry the newest values between renders, so callbacks that run late should read them and
 * not the rendered state.
 */
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { rangesOverlap } from '@ostral/core/mentions/app-mention-badges';
import type { ContentBadge } from '@ostral/core/transcript/content-badge';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { useLatest } from '../../ui/use-latest';
import type { ComposerOwnerProps } from '../composer-props';
import { selectRenderableBadges } from '../rich-input/rich-input-content';
import { useControlledValue } from './use-controlled-value';

const REPORT_DELAY_MS = 300;

type DraftProps = Pick<
  ComposerOwnerProps,
  'inputValue' | 'onInputChange' | 'attachmentsValue' | 'onAttachmentsChange' | 'onLateAttachment'
>;

/** The draft. Its owner hears of typing a few times a second, so most keys redraw nothing but the composer. */
export function useComposerState(props: DraftProps) {
  const owner = useLatest(props);
  const [input, commitInput, currentInputValueRef] = useControlledValue(props.inputValue, '');
  const [attachments, setAttachments, attachmentsRef] = useControlledValue<readonly FileAttachment[]>(
    props.attachmentsValue,
    [],
  );
  const [badges, setBadges] = useState<ContentBadge[]>([]);
  const reportTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const flushInput = useCallback(() => {
    // Without a timer there is nothing unreported, so a second flush does not call the owner
    // again.
    if (reportTimer.current === undefined) return;
    clearTimeout(reportTimer.current);
    reportTimer.current = undefined;
    owner.current.onInputChange?.(currentInputValueRef.current);
  }, [owner, currentInputValueRef]);

  useFlushOnLeave(flushInput);

  const isShownRef = useRef(false);
  // The effect sets the flag, not just the initial value, so that it is true again if React runs
  // the cleanup and then the effect once more.
  useEffect(() => {
    isShownRef.current = true;
    return () => {
      isShownRef.current = false;
    };
  }, []);

  function setInput(text: string): void {
    commitInput(text);
    // Badges never move: an edit that shifts their text turns them into plain text.
    setBadges((current) => selectRenderableBadges(text, current));
    // A timer that is already running is left alone, so steady typing cannot put off the report.
    // Keys at 0, 100 and 200 ms lead to one report at 300 ms, with the text as it is then.
    reportTimer.current ??= setTimeout(flushInput, REPORT_DELAY_MS);
  }

  function commitAttachments(update: (current: readonly FileAttachment[]) => FileAttachment[]): void {
    // Starts from the ref, not from the rendered list: two files that arrive before the next
    // render are both kept.
    const next = update(attachmentsRef.current);
    setAttachments(next);
    owner.current.onAttachmentsChange?.(next);
  }

  function addAttachment(attachment: FileAttachment): void {
    const { onLateAttachment } = owner.current;
    // After the composer has gone, the file goes to the owner's late handler if there is one, and
    // otherwise into the draft as usual.
    if (onLateAttachment && !isShownRef.current) onLateAttachment(attachment);
    else commitAttachments((current) => [...current, attachment]);
  }

  const removeBadge = (badge: ContentBadge) =>
    setBadges((current) => current.filter((other) => !rangesOverlap(other, badge)));

  function addBadge(badge: ContentBadge): void {
    // Clears whatever overlaps the new range first, so that no two badges claim the same text.
    removeBadge(badge);
    setBadges((current) => [...current, badge]);
  }

  return {
    input,
    currentInputValueRef,
    setInput,
    flushInput,
    attachments,
    attachmentsRef,
    commitAttachments,
    addAttachment,
    /** False once the composer has gone, while a file or a transcript may still be on its way to the draft. */
    isShownRef,
    badges,
    addBadge,
    removeBadge,
  };
}

export type ComposerState = ReturnType<typeof useComposerState>;
