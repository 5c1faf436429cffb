import { existsSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { Automation } from '@ostral/core/automations/automation';
import { AUTOMATIONS_CONFIG_VERSION } from '@ostral/core/automations/automation-schema';
import type { CronScheduleState } from '@ostral/core/automations/cron-reconciliation';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';
import { normalizeModelSelectionId } from '@ostral/core/models/model-registry';
import { atomicWriteJsonSync } from '../files/atomic-write';
import { setAside } from '../files/set-aside';
import {
  getWorkspaceAutomationConfigPath,
  getWorkspaceAutomationSchedulerStatePath,
} from '../workspaces/workspace-paths';

const AUTOMATION_SCHEDULER_STATE_VERSION = 1;

export interface AutomationSchedulerState extends CronScheduleState {
  automationId: string;
}

function parseFile(path: string): unknown {
  const text = existsSync(path) ? readFileSync(path, 'utf8') : '';
  try {
    return text.trim() ? safeJsonParse(text) : undefined;
  } catch (error) {
    throw new SyntaxError(`${basename(path)} is not valid JSON: ${toErrorMessage(error)}`, { cause: error });
  }
}

/** Members are not validated: one bad value must neither hide the others nor be lost at the next write. */
function readList<Entry>(path: string, key: string): Entry[] {
  const file = parseFile(path) ?? {};
  const list = isRecord(file) && (file[key] ?? []);
  if (!Array.isArray(list))
    throw new SyntaxError(`${basename(path)} has no list of ${key}. Fix or delete that file.`);
  return list.filter(isRecord) as Entry[];
}

function normalizeAutomationModel(automation: Automation): Automation {
  return automation.model
    ? { ...automation, model: normalizeModelSelectionId(automation.model) }
    : automation;
}

/** Throws for a file that cannot be read, so that nothing is written over it. */
export function loadAutomations(workspaceRoot: string): Automation[] {
  return readList<Automation>(getWorkspaceAutomationConfigPath(workspaceRoot), 'automations').map(
    normalizeAutomationModel,
  );
}

export function saveAutomationConfig(workspaceRoot: string, automations: readonly Automation[]): void {
  const file = {
    version: AUTOMATIONS_CONFIG_VERSION,
    automations: automations.map(normalizeAutomationModel),
  };
  atomicWriteJsonSync(getWorkspaceAutomationConfigPath(workspaceRoot), file, { createParents: true });
}

/** A file that cannot be read is set aside. That costs at most a catch-up run, where keeping it would stop every schedule. */
export function loadAutomationSchedulerState(workspaceRoot: string): AutomationSchedulerState[] {
  const path = getWorkspaceAutomationSchedulerStatePath(workspaceRoot);
  try {
    return readList(path, 'states');
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    setAside(path);
    return [];
  }
}

export function saveAutomationSchedulerState(
  workspaceRoot: string,
  states: readonly AutomationSchedulerState[],
): void {
  const file = { version: AUTOMATION_SCHEDULER_STATE_VERSION, states };
  atomicWriteJsonSync(getWorkspaceAutomationSchedulerStatePath(workspaceRoot), file, { createParents: true });
}
