import type { AgentUsage } from '@ostral/core/agent/agent-event';
import type { TypedError } from '@ostral/core/agent/typed-error';

/** What the observer has learned of a turn, for the controller to report when it settles. */
export interface TurnFindings {
  latestTerminalError?: Partial<TypedError>;
  latestUsageSnapshot?: AgentUsage;
  assistantResponseText: string;
  attachmentPayloadRecoveryRetryOffered: boolean;
}
