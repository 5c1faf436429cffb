import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { deriveSessionPreview } from '@ostral/core/sessions/session-preview';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { findRetryableTurn, isToldToAgent, type Turn } from '@ostral/core/transcript/turns';
import { rewindSessionRuntime } from '../../session-runtime/local/fork';
import { removeBackgroundTaskById } from '../background/background-task-list';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { dropAgent } from '../turn/drop-agent';

function entriesBefore({ entries }: SessionInstance, { rows: [first] }: Turn): SessionEntry[] {
  return entries.slice(0, first ? entries.indexOf(first) : undefined);
}

/**
 * Takes an idle session back to before its newest turn, which is then to be repeated, as if the agent had never heard of
 * it. What happened in the meantime stays, such as an e-mail that was sent.
 */
export async function rewindNewestTurn(
  context: SessionContext,
  session: SessionInstance,
  { dropMedia = false } = {},
): Promise<void> {
  const turn = findRetryableTurn(session.entries);
  if (!turn) return;
  context.stopGoalConvergenceWatch(session.id);
  const generation = session.processingGeneration;
  const bind = await rewindSessionRuntime(
    session,
    {
      isTaken: turn.message ? !turn.message.isUnsent : turn.events.some(({ deliveredAt }) => deliveredAt),
      messageUuid: turn.message?.uuid,
      keptUuids: new Set(entriesBefore(session, turn).map(({ uuid }) => uuid)),
    },
    { dropMedia },
  );
  // A card may have been resolved meanwhile.
  const rewound = findRetryableTurn(session.entries);
  if (isSessionActive(session) || generation !== session.processingGeneration || !rewound)
    throw new Error('The agent has begun something else in the meantime. Retry once it has finished.');

  // The context that came with a message is kept, and with it what the agent was told there.
  const untold = new Set<SessionEntry>(rewound.message ? [] : rewound.events);
  const shown = session.entries;
  session.entries = [...entriesBefore(session, rewound), ...rewound.rows.filter(isToldToAgent)].map(
    (entry) => (untold.has(entry) ? withoutUndefined({ ...entry, deliveredAt: undefined }) : entry),
  );
  bind?.(session);
  session.preview = deriveSessionPreview(session.entries);
  session.messageCount = session.entries.length;
  context.events.emitSessionReplacement(session, shown);
  if (bind) {
    // Only of work that began earlier is the end news: the agent is told that nothing of its failed attempt still runs.
    const calls = new Set(
      rewound.rows.flatMap(blocksOf).flatMap((block) => (block.type === 'tool_use' ? block.id : [])),
    );
    for (const { id, toolUseId } of session.backgroundTasks)
      if (calls.has(toolUseId)) removeBackgroundTaskById(context, session, id);
    dropAgent(session);
  }
  context.persistSession(session);
}
