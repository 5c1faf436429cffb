/*
 * Draws the proposal of a goal and the decision on it. A proposal entry looks up its decision by
 * request id in the context, while a decision entry asks the same context whether its proposal is
 * in the transcript. If it is not, the decision draws the proposal card itself, so that the goal
 * is still seen, and seen once.
 */
import { truncate } from '@ostral/core/text/truncate';
import { Undo2 } from 'lucide-react';
import { useContext } from 'react';
import { StatusBadge } from '../../ui/status-badge';
import type { TaskContract } from '../transcript/task-contract-presentation';
import { BadgeRow } from './status-rows';
import { SYSTEM_PANEL, SystemRow, type SystemRowProps } from './system-row';
import { TaskContractContext } from './task-contract-context';

const SUMMARY_LENGTH = 90;

/**
 * No decision yet means pending. Of the others only `confirm` counts as confirmed; whatever else
 * comes in is shown as revised.
 */
function resolutionLook(decision: string | undefined) {
  if (decision === undefined)
    return { tag: 'pending', label: 'Awaiting review', variant: 'context' } as const;
  if (decision === 'confirm') return { tag: 'confirmed', label: 'Confirmed', variant: 'success' } as const;
  return { tag: 'revised', label: 'Revised', variant: 'default' } as const;
}

interface TaskContractProposalCardProps {
  contract: TaskContract;
  resolution: string | undefined;
  /**
   * The type allows `true` or nothing, so a card drawn from its own proposal carries no such data
   * attribute at all.
   */
  derivedFromResolution?: true;
}

function TaskContractProposalCard({
  contract,
  resolution,
  derivedFromResolution,
}: TaskContractProposalCardProps) {
  const { requestId, title, description } = contract;
  const { tag, label, variant } = resolutionLook(resolution);
  const goal = contract.goalCondition.trim();
  // The preview is the first line, cut to the limit: from "Fix login\nAdd tests" it takes "Fix
  // login".
  const summary = truncate(goal.split('\n', 1).join(''), SUMMARY_LENGTH);
  // Any difference means that the preview hides something. The two-line goal above can be
  // expanded; a goal of just "Fix login" equals its preview, so the full text is not drawn a
  // second time.
  const isExpandable = summary !== goal;
  return (
    <SystemRow
      subtype="task_contract_confirmation"
      data-request-id={requestId}
      data-resolution={tag}
      data-derived-from-resolution={derivedFromResolution}
    >
      <div className={SYSTEM_PANEL}>
        <div className="flex items-center gap-2 font-medium text-foreground text-xs">
          Goal proposed
          <StatusBadge variant={variant} size="sm">
            {label}
          </StatusBadge>
        </div>
        {(title || description) && (
          <p className="wrap-break-word">
            <span className="font-medium text-foreground">{title}</span>
            {title && description && ' · '}
            {description}
          </p>
        )}
        <details className="group/goal text-xs">
          <summary className="focus-ring flex cursor-pointer gap-3 rounded-md bg-foreground/4 px-2 py-1">
            <span className="flex-1 truncate">{summary || 'Goal text'}</span>
            <span className="group-open/goal:hidden">{isExpandable ? 'Expand' : 'Goal'}</span>
            {isExpandable && <span className="hidden group-open/goal:inline">Collapse</span>}
          </summary>
          {isExpandable && (
            <p className="wrap-break-word mt-1 whitespace-pre-wrap rounded-md bg-foreground/2 p-2">{goal}</p>
          )}
        </details>
      </div>
    </SystemRow>
  );
}

/**
 * The map has no value for a request that is still open, and that undefined is what the card shows
 * as awaiting review.
 */
export function TaskContractProposalRow({ entry }: SystemRowProps<'task_contract_confirmation'>) {
  const { resolutionsByRequestId } = useContext(TaskContractContext);
  return (
    <TaskContractProposalCard contract={entry} resolution={resolutionsByRequestId.get(entry.requestId)} />
  );
}

/**
 * May draw two things, one or none: the card if the proposal is absent and a contract is known,
 * and the revision badge unless the decision is `confirm`. A confirmed decision whose proposal is
 * shown draws nothing, as the proposal's own badge tells it.
 */
export function TaskContractResolutionRow({
  entry,
}: SystemRowProps<'task_contract_confirmation_resolution'>) {
  const { proposalRequestIds, fallbackSnapshotsByResolutionUuid } = useContext(TaskContractContext);
  const { uuid, subtype, requestId, decision, goalCondition } = entry;
  // The goal text on the decision itself comes first. Without one, the snapshot kept under the
  // decision's uuid stands in, and if that is missing too, no card is drawn.
  const contract = goalCondition ? { ...entry, goalCondition } : fallbackSnapshotsByResolutionUuid.get(uuid);
  return (
    <>
      {contract && !proposalRequestIds.has(requestId) && (
        <TaskContractProposalCard contract={contract} resolution={decision} derivedFromResolution />
      )}
      {decision !== 'confirm' && (
        <BadgeRow subtype={subtype} data-decision={decision} icon={<Undo2 />} badge="Revision Requested">
          Clarification reopened
        </BadgeRow>
      )}
    </>
  );
}
