/*
 * Shows a notice once a chat has been compacted often enough, with the context window that results
 * and a button to change it. Pressing the button stores the session's id in a list of dismissed
 * chats, and an event makes mounted notices read that list again. A dismissed chat therefore stays
 * without the notice after a remount as well.
 */
import {
  formatContextWindowBeforeCompaction,
  REPEATED_SESSION_COMPACTION_THRESHOLD,
  resolveAdaptiveSessionContextWindowBeforeCompaction,
} from '@ostral/core/models/context-windows';
import { isCompactBoundaryEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { useMemo, useSyncExternalStore } from 'react';
import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';
import { Button } from '../../ui/button';

const DISMISSED_EVENT = 'ostral:compaction-usage-tip-changed';
/**
 * Bounds the stored list: the 201st chat pushes out the oldest, which may then show its notice
 * again.
 */
const MAX_DISMISSED = 200;

const readDismissed = () => readStoredValue<unknown[]>(storageKeys.compactionUsageTipDismissed, []);

/** Other windows tell of a change through the storage event. */
function subscribeToDismissed(onChange: () => void): () => void {
  // One abort removes both listeners.
  const stop = new AbortController();
  for (const type of [DISMISSED_EVENT, 'storage'])
    window.addEventListener(type, onChange, { signal: stop.signal });
  return () => stop.abort();
}

/**
 * The set keeps an id at its first place, so dismissing a chat twice neither stores it twice nor
 * makes it newer.
 */
function dismiss(sessionId: string): void {
  writeStoredValue(
    storageKeys.compactionUsageTipDismissed,
    [...new Set([...readDismissed(), sessionId])].slice(-MAX_DISMISSED),
  );
  // The browser fires the storage event only in the other windows, so this one has to tell itself.
  window.dispatchEvent(new Event(DISMISSED_EVENT));
}

interface LongChatContextNoticeProps {
  sessionId: string;
  entries: readonly SessionEntry[];
  compactionCount?: number;
  modelId?: string;
  contextWindowBeforeCompaction?: number;
  onChangeCompactionSetting: () => void;
}

/** Tells that a chat which keeps compacting runs with a fixed context window. */
export function LongChatContextNotice({
  sessionId,
  entries,
  compactionCount = 0,
  modelId,
  contextWindowBeforeCompaction,
  onChangeCompactionSetting,
}: LongChatContextNoticeProps) {
  // The snapshot is a boolean, which compares equal from one read to the next even where the list
  // is read anew.
  const isDismissed = useSyncExternalStore(subscribeToDismissed, () => readDismissed().includes(sessionId));
  const boundaryCount = useMemo(() => entries.filter(isCompactBoundaryEntry).length, [entries]);
  // The larger figure counts: 3 reported with no boundary in the entries gives 3, and none
  // reported with 4 boundaries gives 4.
  const count = Math.max(compactionCount, boundaryCount);
  if (isDismissed || count < REPEATED_SESSION_COMPACTION_THRESHOLD) return null;
  // Takes the same count as the check above, so the window named belongs to the number that
  // brought up the notice.
  const tokens = resolveAdaptiveSessionContextWindowBeforeCompaction({
    modelId,
    contextWindowBeforeCompaction,
    compactionCount: count,
  });

  return (
    <output className="input-container mx-auto mb-3 flex w-fit max-w-[min(560px,100%-24px)] items-center gap-3 py-1.5 pr-1.5 pl-3">
      <span className="truncate text-muted-foreground text-xs">{`Context set to ${formatContextWindowBeforeCompaction(tokens)} to keep this long chat faster and lighter.`}</span>
      <Button
        size="xs"
        aria-label="Adjust context setting"
        onClick={() => {
          dismiss(sessionId);
          onChangeCompactionSetting();
        }}
      >
        Adjust context
      </Button>
    </output>
  );
}
