import { z } from 'zod';
import { instructionSchema, taskPatchSchema, taskRuntimePatchSchema } from './task-input';

const id = z.uuid();

export const taskCommandSchema = z.discriminatedUnion('action', [
  z.object({ action: z.enum(['accept', 'dismiss', 'complete']), id }),
  z.object({ action: z.enum(['start', 'retry']), id, instruction: instructionSchema.optional() }),
  taskPatchSchema.omit({ rationale: true, status: true }).extend({ action: z.literal('update'), id }),
  // A plain restore opens a finished task again. An undo names the status and the session to put back.
  taskRuntimePatchSchema.partial().extend({ action: z.literal('restore'), id }),
]);
export type TaskCommand = z.output<typeof taskCommandSchema>;
