import type { OstralContextBlock } from '@ostral/core/agent/context-block';

/** What the agent hears of one matter, beside the user's words. */
export interface Note {
  contextBlocks: OstralContextBlock[];
  /** Called once the agent has them. */
  onTold?(): void;
}
