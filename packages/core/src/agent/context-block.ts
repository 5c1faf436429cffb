/** The most code points that a block of each kind may hold. */
export const OSTRAL_CONTEXT_BLOCK_LIMITS = {
  date_time: 2000,
  cwd: 2000,
  accounts: 16_000,
  heartbeat: 80_000,
  legacy_drafts: 4000,
  task_start: 16_000,
  task_contract_revision: 16_000,
  attachment_recovery: 16_000,
  resolved_events: 16_000,
} as const;

export type OstralContextBlockKind = keyof typeof OSTRAL_CONTEXT_BLOCK_LIMITS;

/** Context that the application sends to the model beside a user's message. */
export interface OstralContextBlock {
  kind: OstralContextBlockKind;
  /** "turn", unless the block's maker names another. */
  scope: string;
  provenance: 'ostral';
  content: string;
  maxChars: number;
}
