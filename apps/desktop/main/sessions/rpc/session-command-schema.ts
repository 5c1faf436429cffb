/*
 * Checks an unknown value against the commands a session understands and returns it typed, or
 * throws an error with one message. The type field selects the schema: commands without further
 * fields share one enum, and the others are built by the command helper.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { isContextWindowBeforeCompaction } from '@ostral/core/models/context-windows';
import { EFFORT_OPTIONS } from '@ostral/core/models/effort';
import type { SessionCommand } from '@ostral/core/sessions/session-command';
import { z } from 'zod';

/**
 * Type is bound to the names in SessionCommand, so a misspelt command name does not compile.
 */
const command = <Type extends SessionCommand['type'], Shape extends z.ZodRawShape>(
  type: Type,
  shape: Shape,
) => z.object({ type: z.literal(type), ...shape });

/**
 * The custom messages matter because parseSessionCommand throws the text of the first issue as it
 * is.
 */
const effort = z.enum(EFFORT_OPTIONS, {
  error: ({ input }) => `Invalid effort level: ${input}. Valid values: ${EFFORT_OPTIONS.join(', ')}`,
});
const compactionWindow = z.custom<number>(isContextWindowBeforeCompaction, {
  error: ({ input }) => `Invalid context window before compaction: ${input}`,
});

/**
 * Several fields accept null as well as absence. scheduledAt accepts null too, but it has to be
 * present, so a schedule is not changed by leaving the field out.
 */
const sessionCommand = z.discriminatedUnion('type', [
  z.object({
    type: z.enum([
      'flag',
      'unflag',
      'archive',
      'unarchive',
      'markRead',
      'markUnread',
      'showInFinder',
      'copyPath',
      'shareToViewer',
      'updateShare',
      'revokeShare',
      'refreshTitle',
      'refreshDescription',
    ]),
  }),
  command('rename', { name: z.string() }),
  command('setEffort', { effort: effort.optional() }),
  command('setContextWindowBeforeCompaction', { value: compactionWindow.nullish() }),
  command('setImageModel', { model: z.string() }),
  command('updateWorkingDirectory', { dir: z.string() }),
  command('setLabel', { label: z.string().nullish() }),
  command('setProject', { projectId: z.string().nullish() }),
  command('setHidden', { hidden: z.boolean() }),
  command('pendingInputPromoteNow', { pendingInputId: z.string() }),
  command('pendingInputDelete', { pendingInputId: z.string() }),
  command('completeAuth', {
    requestId: z.string(),
    sourceSlug: z.string().optional(),
    success: z.boolean(),
    cancelled: z.boolean().optional(),
    error: z.string().optional(),
  }),
  command('setSchedule', { scheduledAt: z.number().nullable() }),
  command('setConnection', { connectionSlug: z.string() }),
  command('forkAtMessage', { messageUuid: z.string() }),
]);

/** Throws a sentence for the page. Members are checked because most of them go straight into the sidecar. */
export function parseSessionCommand(raw: unknown): SessionCommand {
  const parsed = sessionCommand.safeParse(raw);
  if (parsed.success) return parsed.data;
  const [issue] = parsed.error.issues;
  // A value that is no record has no type to blame, hence the separate test. { type: 'dance' } is
  // reported as an unknown command with its JSON, while { type: 'rename' } without a name gets the
  // message about the name.
  const isUnknown = !isRecord(raw) || issue?.path[0] === 'type';
  throw new Error(isUnknown ? `Unknown session command: ${JSON.stringify(raw)}` : issue?.message);
}
