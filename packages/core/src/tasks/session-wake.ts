import { z } from 'zod';

/** For a session that awaits the reply to an action card's message: the reply came, or the wait ran out. */
export const sessionWakeSchema = z.object({
  id: z.string(),
  workspaceId: z.string(),
  sessionId: z.string(),
  cardId: z.string(),
  actionKind: z.string(),
  outcome: z.enum(['reply', 'timeout']),
  body: z.string().nullish(),
});
export type SessionWake = z.output<typeof sessionWakeSchema>;
