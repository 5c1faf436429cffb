/*
 * Draws a system entry by looking up its subtype in one record, which answers both whether the
 * entry is shown and which component draws it. As both functions read that record, the two answers
 * cannot drift apart. The mapped type demands a value for each subtype and ties a component to the
 * entry shape of its own subtype, so a new subtype does not compile until it gets a row or null.
 */
import type { SystemEntry } from '@ostral/core/transcript/session-entry';
import type { SystemSubtype } from '@ostral/core/transcript/system-subtypes';
import { type ComponentType, createElement } from 'react';
import { AgentErrorCard } from './agent-error-card';
import { AgentNoticeCard } from './agent-notice-card';
import { GoalStatusRow } from './goal-status-row';
import { PlanResolutionCard } from './plan-resolution-card';
import {
  ActionCardResolutionRow,
  AwaitedReplyResolutionRow,
  BackgroundTaskFinishedRow,
  BackgroundTaskStartedRow,
  CompactBoundaryRow,
  PermissionDeniedRow,
} from './status-rows';
import type { SystemRowProps } from './system-row';
import { TaskContractProposalRow, TaskContractResolutionRow } from './task-contract-rows';

/** Null hides a subtype: those are the engine's bookkeeping. */
const SYSTEM_ROWS: { [Subtype in SystemSubtype]: ComponentType<SystemRowProps<Subtype>> | null } = {
  compact_boundary: CompactBoundaryRow,
  task_started: BackgroundTaskStartedRow,
  task_notification: BackgroundTaskFinishedRow,
  action_card_resolution: ActionCardResolutionRow,
  awaited_reply_resolution: AwaitedReplyResolutionRow,
  permission_denied: PermissionDeniedRow,
  goal_status: GoalStatusRow,
  task_contract_confirmation: TaskContractProposalRow,
  task_contract_confirmation_resolution: TaskContractResolutionRow,
  ostral_error: AgentErrorCard,
  ostral_notice: AgentNoticeCard,
  ostral_plan_resolution: PlanResolutionCard,
  task_updated: null,
  task_progress: null,
  init: null,
  status: null,
  api_error: null,
};

/**
 * A subtype that the record does not know at run time reads as undefined, and so counts as hidden,
 * just like null.
 */
export function isShownSystemEntry({ subtype }: SystemEntry): boolean {
  return Boolean(SYSTEM_ROWS[subtype]);
}

export function SystemEntryView<Subtype extends SystemSubtype>({ entry }: SystemRowProps<Subtype>) {
  // The annotation keeps entry and component paired by the same `Subtype`, so that `{ entry }`
  // fits without a cast.
  const Row: ComponentType<SystemRowProps<Subtype>> | null = SYSTEM_ROWS[entry.subtype];
  return Row ? createElement(Row, { entry }) : null;
}
