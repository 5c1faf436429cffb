/*
 * Cuts the options a page sends for a session down to the ones it may choose. Send options pass
 * through a schema that lists the permitted fields, and whatever it does not name falls away.
 * Create options lose triggeredBy and keep systemPromptPreset only if it is a known one.
 */
import type { RendererCreateSessionOptions } from '@ostral/contract/resources/sessions';
import type { RendererSendMessageOptions } from '@ostral/contract/rpc/session';
import { isRecord } from '@ostral/core/json/is-record';
import { lenient } from '@ostral/core/json/lenient';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { ContentBadge } from '@ostral/core/transcript/content-badge';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';

/** A list that keeps only the elements which fit. */
const listOf = <Schema extends z.ZodType>(element: Schema) =>
  z.array(z.unknown()).transform((items) => items.flatMap((item) => element.safeParse(item).data ?? []));

/**
 * requiredApps may be empty but not absent: a step without it does not parse, and listOf then
 * leaves the step out.
 */
const nextStep = z.object({
  slug: z.string(),
  name: z.string(),
  description: z.string(),
  requiredApps: listOf(z.string()),
});

/**
 * Each field is judged by itself, so an ultrathinkEnabled of 'yes' disappears while a valid
 * priority beside it survives.
 */
const sendOptions = z.object({
  ultrathinkEnabled: lenient(z.boolean()),
  skillSlugs: lenient(listOf(z.string())),
  badges: lenient(z.array(z.custom<ContentBadge>())),
  priority: lenient(z.enum(['now', 'next', 'later'])),
  missingFiles: lenient(listOf(z.string())),
  onboardingNextSteps: lenient(listOf(nextStep).refine((steps) => steps.length > 0)),
});

/** An allow list: options such as the precondition bypass are the main process's alone. */
export function sanitizeRendererSendMessageOptions(raw: unknown): RendererSendMessageOptions | undefined {
  // Input that is no object at all, such as the string 'now', fails to parse and ends as
  // undefined, just like an object with nothing usable in it.
  const options = withoutUndefined(sendOptions.safeParse(raw).data ?? {});
  return Object.keys(options).length > 0 ? options : undefined;
}

type UncheckedCreateOptions = Omit<RendererCreateSessionOptions, 'systemPromptPreset'> & {
  systemPromptPreset?: unknown;
  triggeredBy?: unknown;
};

export const rendererCreateSessionOptionsSchema = z
  .custom<UncheckedCreateOptions>(isRecord, 'Expected a record')
  .nullish();

export function sanitizeRendererCreateSessionOptions(
  options: UncheckedCreateOptions | null | undefined,
): RendererCreateSessionOptions | undefined {
  if (!options) return undefined;
  // Session routing takes triggeredBy.automationId as the sign of an automation session, so the
  // field is split off and never reaches the result.
  const { triggeredBy: _automationRun, systemPromptPreset, ...rest } = options;
  if (systemPromptPreset === 'default' || systemPromptPreset === 'mini')
    return { ...rest, systemPromptPreset };
  // An absent preset is normal and passes silently; only a value that gets dropped is logged.
  if (systemPromptPreset !== undefined)
    ipcLog.warn('sessions.create: stripped unsupported renderer systemPromptPreset');
  return rest;
}
