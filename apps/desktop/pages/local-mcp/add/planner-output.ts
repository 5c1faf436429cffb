import type { TrustedGithubPlannerStreamEvent } from '@ostral/core/local-mcp/github-install';

const MAX_OUTPUT_CHARS = 8000;

export interface PlannerOutput extends Pick<TrustedGithubPlannerStreamEvent, 'repo' | 'prompt'> {
  /** The end of what the planner has said. */
  text: string;
}

function pieceOf({ kind, text }: TrustedGithubPlannerStreamEvent): string {
  if (!text || kind === 'prompt') return '';
  if (kind === 'text_delta' || kind === 'assistant_text') return text;
  return `\n[${kind === 'tool_use' ? 'tool' : kind}] ${text}\n`;
}

/** Events are folded in as they come, so that one costs the same however long the planner has talked. */
export function withPlannerEvent(
  output: PlannerOutput,
  event: TrustedGithubPlannerStreamEvent,
): PlannerOutput {
  return {
    text: (output.text + pieceOf(event)).slice(-MAX_OUTPUT_CHARS),
    repo: event.repo ?? output.repo,
    prompt: event.prompt ?? output.prompt,
  };
}
