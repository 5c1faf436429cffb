import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { type RefObject, useLayoutEffect, useRef } from 'react';

/** The signature's preview arrives late, and only the user attaches files. */
const NEVER_REVISED = ['signature', 'attachments'];

function saysTheSame(one: CardParams, other: CardParams): boolean {
  return Object.keys({ ...one, ...other }).every(
    (key) => NEVER_REVISED.includes(key) || JSON.stringify(one[key]) === JSON.stringify(other[key]),
  );
}

/**
 * Since when the open card has stood as it is, apart from the user's own changes. Those are in `draft` before the stored
 * card has them, and a switch of account is waited for.
 */
export function useShownSince(
  { params, accountSlug }: ActionCard,
  draft: CardParams,
  isSwitchingAccount: boolean,
): RefObject<number> {
  const shownSince = useRef(Number.POSITIVE_INFINITY);
  const shown = { ...params, ...draft, accountSlug };
  const last = useRef<{ params: CardParams; shown: CardParams }>(undefined);
  useLayoutEffect(() => {
    const before = last.current;
    const isRevised = before?.params !== params && !isSwitchingAccount;
    if (!before || (isRevised && !saysTheSame(before.shown, shown))) shownSince.current = performance.now();
    last.current = { params, shown };
  });
  return shownSince;
}
