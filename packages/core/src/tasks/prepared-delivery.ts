import { z } from 'zod';
import { OSTRAL_CONTEXT_BLOCK_LIMITS, type OstralContextBlockKind } from '../agent/context-block';
import { instructionSchema, taskFields } from './task-input';

export const executionRequestSchema = z.object({
  intent: z.enum(['start', 'optimistic_start', 'retry']),
  instruction: instructionSchema.optional(),
});
export type ExecutionRequest = z.output<typeof executionRequestSchema>;

const existingSession = z.object({ kind: z.literal('existing'), sessionId: z.string() });

const newSession = z.object({
  kind: z.string(),
  workspaceId: z.string(),
  name: z.string(),
  hidden: z.boolean(),
  projectId: z.string().nullish(),
  todoTaskId: z.string().optional(),
  /** To be applied, with the new session's id, once the session exists. */
  taskRuntimePatchAfterCreate: z.object({ taskId: z.string(), status: taskFields.status }),
});
export type NewSessionCommand = z.output<typeof newSession>;

const blockKind = z.custom<OstralContextBlockKind>(
  (kind) => typeof kind === 'string' && Object.hasOwn(OSTRAL_CONTEXT_BLOCK_LIMITS, kind),
);

function preparedWith<Session extends z.ZodType>(session: Session) {
  return z.object({
    delivery: z.object({
      session,
      humanText: z.string(),
      contextBlocks: z.array(
        z.object({ kind: blockKind, content: z.string(), scope: z.string().optional() }),
      ),
    }),
    /** Only logged. */
    prompt: z.object({ kind: z.string(), templateVersion: z.unknown() }),
  });
}

/** What the backend has rendered for the desktop to send, and to which session. */
export const preparedTaskDeliverySchema = preparedWith(z.union([existingSession, newSession]));
export type PreparedTaskDelivery = z.output<typeof preparedTaskDeliverySchema>;

/** A start or a retry always goes to a new session. */
export const preparedTaskExecutionSchema = preparedWith(newSession);
