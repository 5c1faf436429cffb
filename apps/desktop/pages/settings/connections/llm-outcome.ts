import type { LlmOutcome } from '@ostral/contract/rpc/llm';

/** Rejects with the reason when the main process answered with a refusal. */
export async function expectSuccess(request: Promise<LlmOutcome>): Promise<void> {
  const outcome = await request;
  if (!outcome.success) throw new Error(outcome.error);
}
