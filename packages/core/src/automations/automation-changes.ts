/*
 * Builds a new automation by applying its input to a set of defaults, with the same merge that
 * serves later updates, so that null and absent mean the same to both in the clearable fields.
 */
import { withoutUndefined } from '../records/without-undefined';
import {
  type Automation,
  DEFAULT_AUTOMATION_MODEL,
  DEFAULT_AUTOMATION_SESSION_RETENTION_COUNT,
} from './automation';
import type { CreateAutomationInput, UpdateAutomationInput } from './automation-input';

function resolveClearableFieldPatch<Value>(
  patch: Value | null | undefined,
  current: Value | undefined,
): Value | undefined {
  // Null must be tested first, since `??` would take it for absent and bring the current value
  // back.
  return patch === null ? undefined : (patch ?? current);
}

export function applyAutomationUpdate(
  current: Automation,
  input: UpdateAutomationInput,
  now: number,
): Automation {
  // The four resolved fields follow the input's spread, so that a null there ends as undefined
  // instead of being stored.
  return withoutUndefined({
    ...current,
    ...withoutUndefined(input),
    model: resolveClearableFieldPatch(input.model, current.model),
    effort: resolveClearableFieldPatch(input.effort, current.effort),
    workingDirectory: resolveClearableFieldPatch(input.workingDirectory, current.workingDirectory),
    labelId: resolveClearableFieldPatch(input.labelId, current.labelId),
    updatedAt: now,
  });
}

/** It is paused unless the input says otherwise. */
export function newAutomation(id: string, input: CreateAutomationInput, now: number): Automation {
  const defaults: Automation = {
    id,
    name: input.name,
    prompt: input.prompt,
    cron: input.cron,
    enabled: false,
    model: DEFAULT_AUTOMATION_MODEL,
    sessionRetentionCount: DEFAULT_AUTOMATION_SESSION_RETENTION_COUNT,
    createdAt: now,
    updatedAt: now,
  };
  return applyAutomationUpdate(defaults, input, now);
}
