/*
 * Describes an automation and the file that stores a list of them. Parsing also changes values:
 * the trimmed fields lose their outer blanks before their length checks, and the model id is
 * normalized after its own.
 */
import { z } from 'zod';
import { EFFORT_OPTIONS } from '../models/effort';
import { normalizeModelSelectionId } from '../models/model-registry';
import { isValidAutomationTimezone, validateAutomationCron } from './cron-validation';

export const AUTOMATIONS_CONFIG_VERSION = 1;

const trimmed = z.string().trim();
const timestamp = z.int().min(0);

const cron = trimmed.superRefine((value, context) => {
  // An exception would escape `safeParse`, so it is turned into an issue of this field, reported
  // beside those of the others.
  try {
    validateAutomationCron(value);
  } catch (error) {
    context.addIssue((error instanceof Error && error.message) || 'Invalid cron expression');
  }
});

/**
 * A name of three blanks is trimmed to nothing and then fails the minimum of 1.
 */
export const AutomationSchema = z.object({
  id: z.string().min(1),
  name: trimmed.min(1, 'Name cannot be empty').max(120, 'Name must be 120 characters or fewer'),
  description: trimmed.max(500).optional(),
  prompt: trimmed.min(1, 'Prompt cannot be empty').max(10_000, 'Prompt must be 10000 characters or fewer'),
  cron,
  timezone: trimmed
    .refine(isValidAutomationTimezone, { error: ({ input }) => `Unknown timezone '${input}'` })
    .optional(),
  enabled: z.boolean(),
  model: trimmed
    .min(1)
    .max(200)
    .transform((id) => normalizeModelSelectionId(id))
    .optional(),
  effort: z.enum(EFFORT_OPTIONS).optional(),
  workingDirectory: trimmed.min(1).optional(),
  sourceOverrides: z.array(trimmed.min(1)).max(100).optional(),
  labelId: trimmed.min(1).optional(),
  /** Null keeps every generated session. */
  sessionRetentionCount: z.int().min(1).max(100).nullish(),
  createdAt: timestamp,
  updatedAt: timestamp,
});

/** A workspace's "automations.json". */
export const AutomationConfigFileSchema = z.object({
  version: z.literal(AUTOMATIONS_CONFIG_VERSION),
  automations: z.array(AutomationSchema),
});
