/*
 * Loads and saves two JSON files of a workspace, the automation definitions and the scheduler
 * state. Both are read through readList, which separates a missing file from a broken one, and
 * then pass a schema that judges entry by entry. A broken definitions file stops loading and
 * saving alike, while a broken state file is moved out of the way and replaced by an empty list.
 */
import { existsSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { Automation } from '@ostral/core/automations/automation';
import { AUTOMATIONS_CONFIG_VERSION } from '@ostral/core/automations/automation-schema';
import type { CronScheduleState } from '@ostral/core/automations/cron-reconciliation';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { lenient, lenientList } from '@ostral/core/json/lenient';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';
import { EFFORT_OPTIONS } from '@ostral/core/models/effort';
import { normalizeModelSelectionId } from '@ostral/core/models/model-registry';
import { z } from 'zod';
import { isWhole } from '../config/settings-file';
import { atomicWriteJsonSync } from '../files/atomic-write';
import { keepCopy, setAside } from '../files/set-aside';
import {
  getWorkspaceAutomationConfigPath,
  getWorkspaceAutomationSchedulerStatePath,
} from '../workspaces/workspace-paths';

/**
 * Written with the states, but the load below does not compare it.
 */
const AUTOMATION_SCHEDULER_STATE_VERSION = 1;

export interface AutomationSchedulerState extends CronScheduleState {
  automationId: string;
}

const optionalText = lenient(z.string());
const optionalNumber = lenient(z.number());

/** As far as it can be used: one bad value must neither hide the automation nor stop the others. */
const automationSchema = z.looseObject({
  id: z.string().min(1),
  name: z.string().catch('Untitled'),
  icon: optionalText,
  description: optionalText,
  prompt: z.string().catch(''),
  cron: z.string().catch(''),
  timezone: optionalText,
  enabled: z.boolean().catch(false),
  model: optionalText,
  effort: lenient(z.enum(EFFORT_OPTIONS)),
  workingDirectory: optionalText,
  sourceOverrides: lenient(lenientList(z.string())),
  labelId: optionalText,
  sessionRetentionCount: lenient(z.number().nullable()),
  createdAt: z.number().catch(0),
  updatedAt: z.number().catch(0),
});

/**
 * An entry needs its id and lastEvaluatedAt, or it is dropped. Unknown keys are stripped here,
 * while automationSchema keeps them for the next save.
 */
const schedulerStateSchema = z.object({
  automationId: z.string(),
  lastEvaluatedAt: z.number(),
  lastScheduledFor: optionalNumber,
  nextRunAt: optionalNumber,
});

function parseFile(path: string): unknown {
  // Reading stays outside the try, so a failure of the file system keeps its own error type and is
  // not taken for bad JSON. A missing or blank file gives undefined.
  const text = existsSync(path) ? readFileSync(path, 'utf8') : '';
  try {
    return text.trim() ? safeJsonParse(text) : undefined;
  } catch (error) {
    throw new SyntaxError(`${basename(path)} is not valid JSON: ${toErrorMessage(error)}`, { cause: error });
  }
}

/**
 * A missing file, a JSON null and an absent key all give an empty list. A key with another kind of
 * value, as in {"automations":"none"}, throws a SyntaxError.
 */
function readList(path: string, key: string): unknown[] {
  const file = parseFile(path) ?? {};
  const list = isRecord(file) && (file[key] ?? []);
  if (!Array.isArray(list))
    throw new SyntaxError(`${basename(path)} has no list of ${key}. Fix or delete that file.`);
  return list;
}

/**
 * Applied on loading and on saving, so callers and the file both get normalized model ids. An
 * automation without a model stays without one.
 */
function normalizeAutomationModel(automation: Automation): Automation {
  return automation.model
    ? { ...automation, model: normalizeModelSelectionId(automation.model) }
    : automation;
}

/** Throws for a file that cannot be read, so that nothing is written over it. */
export function loadAutomations(workspaceRoot: string): Automation[] {
  const stored = readList(getWorkspaceAutomationConfigPath(workspaceRoot), 'automations');
  return lenientList(automationSchema).parse(stored).map(normalizeAutomationModel);
}

/** A copy is kept of a file that could not be used in full. */
export function saveAutomationConfig(workspaceRoot: string, automations: readonly Automation[]): void {
  const path = getWorkspaceAutomationConfigPath(workspaceRoot);
  // The file on disk is read again, because the caller's list no longer shows what was dropped or
  // mended. A broken file throws here, before anything is written.
  if (!isWhole(lenientList(automationSchema), readList(path, 'automations'))) keepCopy(path);
  const file = {
    version: AUTOMATIONS_CONFIG_VERSION,
    automations: automations.map(normalizeAutomationModel),
  };
  atomicWriteJsonSync(path, file, { createParents: true, flush: true });
}

/** A file that cannot be read is set aside. That costs at most a catch-up run, where keeping it would stop every schedule. */
export function loadAutomationSchedulerState(workspaceRoot: string): AutomationSchedulerState[] {
  const path = getWorkspaceAutomationSchedulerStatePath(workspaceRoot);
  try {
    return lenientList(schedulerStateSchema).parse(readList(path, 'states'));
  } catch (error) {
    // Only broken content arrives as a SyntaxError. Other failures, such as a denied read, say
    // nothing about the content, so the file stays in place.
    if (!(error instanceof SyntaxError)) throw error;
    setAside(path);
    return [];
  }
}

/**
 * Replaces the whole list: a state that is not passed in is gone.
 */
export function saveAutomationSchedulerState(
  workspaceRoot: string,
  states: readonly AutomationSchedulerState[],
): void {
  const file = { version: AUTOMATION_SCHEDULER_STATE_VERSION, states };
  atomicWriteJsonSync(getWorkspaceAutomationSchedulerStatePath(workspaceRoot), file, { createParents: true });
}
