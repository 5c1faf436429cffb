import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { type RefObject, useLayoutEffect, useRef } from 'react';

/** The signature's preview arrives late, and only the user attaches files. */
const NEVER_REVISED = ['signature', 'attachments'];

export function saysTheSame(one: CardParams, other: CardParams): boolean {
  return Object.keys({ ...one, ...other }).every(
    (key) => NEVER_REVISED.includes(key) || JSON.stringify(one[key]) === JSON.stringify(other[key]),
  );
}

/**
 * When somebody else last changed what the open card would send. The user's own edits are in `draft` before the stored
 * card has them, and a switch of account is waited for.
 */
export function useLastRevision(
  { params, accountSlug }: ActionCard,
  draft: CardParams,
  isSwitchingAccount: boolean,
): RefObject<number> {
  const revisedAt = useRef(Number.NEGATIVE_INFINITY);
  const shown = { ...params, ...draft, accountSlug };
  const last = useRef({ params, shown });
  useLayoutEffect(() => {
    if (last.current.params !== params && !isSwitchingAccount && !saysTheSame(last.current.shown, shown))
      revisedAt.current = performance.now();
    last.current = { params, shown };
  });
  return revisedAt;
}
