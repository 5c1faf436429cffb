import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry, SystemEntry } from '@ostral/core/transcript/session-entry';

export interface TaskContract {
  requestId: string;
  title?: string;
  description?: string;
  goalCondition: string;
}

/** What the goal and task-contract rows have to know of each other. */
export interface TaskContractPresentation {
  /** The latest decision on each request. */
  resolutionsByRequestId: Map<string, string>;
  proposalRequestIds: Set<string>;
  /** For confirmations that have neither a proposal nor a goal text of their own. */
  fallbackSnapshotsByResolutionUuid: Map<string, TaskContract>;
  /** Goal rows that only repeat a confirmed contract. */
  duplicateGoalSetUuids: Set<string>;
}

/** The goal that a confirmation set: the next one, if it comes before any other contract and says the same. */
function findGoalSetBy(entries: readonly SessionEntry[], position: number, condition: string | undefined) {
  for (const entry of entries.slice(position + 1)) {
    if (entry.type !== 'system') continue;
    if (entry.subtype.startsWith('task_contract_')) return undefined;
    if (entry.subtype === 'goal_status' && entry.goalKind === 'set') {
      return !condition || entry.condition.trim() === condition ? entry : undefined;
    }
  }
  return undefined;
}

export function buildTaskContractPresentation(entries: readonly SessionEntry[]): TaskContractPresentation {
  const proposals = new Map<string, TaskContract>();
  const resolutions: [position: number, SystemEntry<'task_contract_confirmation_resolution'>][] = [];
  for (const [position, entry] of entries.entries()) {
    if (isSystemSubtypeEntry(entry, 'task_contract_confirmation')) proposals.set(entry.requestId, entry);
    if (isSystemSubtypeEntry(entry, 'task_contract_confirmation_resolution'))
      resolutions.push([position, entry]);
  }

  const presentation: TaskContractPresentation = {
    resolutionsByRequestId: new Map(resolutions.map(([, { requestId, decision }]) => [requestId, decision])),
    proposalRequestIds: new Set(proposals.keys()),
    fallbackSnapshotsByResolutionUuid: new Map(),
    duplicateGoalSetUuids: new Set(),
  };
  for (const [position, { uuid, requestId, decision, title, description, goalCondition }] of resolutions) {
    if (decision !== 'confirm') continue;
    const proposal = proposals.get(requestId);
    const goal = findGoalSetBy(entries, position, goalCondition?.trim() || proposal?.goalCondition.trim());
    if (!goal) continue;
    presentation.duplicateGoalSetUuids.add(goal.uuid);
    if (!proposal && !goalCondition) {
      presentation.fallbackSnapshotsByResolutionUuid.set(uuid, {
        requestId,
        title,
        description,
        goalCondition: goal.condition,
      });
    }
  }
  return presentation;
}
