/** The most content a block of each kind may hold, in code points. */
export const OSTRAL_CONTEXT_BLOCK_LIMITS = {
  date_time: 2_000,
  cwd: 2_000,
  folder_missing: 2_000,
  changed_files: 30_000,
  missing_files: 2_000,
  waited: 2_000,
  changed_cards: 4_000,
  changed_records: 8_000,
  accounts: 16_000,
  heartbeat: 80_000,
  legacy_drafts: 4_000,
  unattended: 1_000,
  earlier_runs: 16_000,
  workflows_missing: 2_000,
  current_task: 16_000,
  open_requests: 16_000,
  missed_message: 1_000,
  cut_short: 1_000,
  forked: 1_000,
  retry: 16_000,
  servers_in_use: 2_000,
  servers_unavailable: 2_000,
  apps_unavailable: 1_000,
  task_start: 16_000,
  task_contract_revision: 16_000,
  attachment_recovery: 16_000,
  resolved_events: 16_000,
} as const;

export type OstralContextBlockKind = keyof typeof OSTRAL_CONTEXT_BLOCK_LIMITS;

/** Text that the application tells the model beside the user's message. The user never sees it. */
export interface OstralContextBlock {
  kind: OstralContextBlockKind;
  scope: string;
  provenance: 'ostral';
  content: string;
  maxChars: number;
}

const TRUNCATION_MARKER = '\n\n[Ostral context truncated]';

export function fitsContextLimit(content: string, maxChars: number): boolean {
  return content.length <= maxChars || Array.from(content).length <= maxChars;
}

/** Content that is too long comes back with exactly `maxChars` code points, the marker included. */
export function truncateContextContent(content: string, maxChars: number): string {
  if (fitsContextLimit(content, maxChars)) return content;
  const room = maxChars - TRUNCATION_MARKER.length;
  if (room <= 0) return TRUNCATION_MARKER.slice(0, maxChars);
  return Array.from(content).slice(0, room).join('') + TRUNCATION_MARKER;
}

export function createOstralContextBlock(
  kind: OstralContextBlockKind,
  content: string,
  {
    maxChars = OSTRAL_CONTEXT_BLOCK_LIMITS[kind],
    scope = 'turn',
  }: { maxChars?: number; scope?: string } = {},
): OstralContextBlock {
  return { kind, scope, provenance: 'ostral', content: truncateContextContent(content, maxChars), maxChars };
}

/** Catches blocks that were put together by hand. */
export function assertContextBlocksWithinBudget(blocks: readonly OstralContextBlock[]): void {
  const oversized = blocks.find(({ content, maxChars }) => !fitsContextLimit(content, maxChars));
  if (oversized)
    throw new Error(`Ostral context block ${oversized.kind} exceeds ${oversized.maxChars} chars`);
}
