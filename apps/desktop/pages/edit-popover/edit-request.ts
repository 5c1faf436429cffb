import type { ContentBadge } from '@ostral/core/transcript/content-badge';

export interface EditRequestContext {
  /** Names the setting, to the agent and on the message's badge. */
  label: string;
  filePath?: string;
  /** Guidance for the agent. */
  context?: string;
}

/** Puts the block that tells the agent what is meant before the user's text. The badge hides it from the user. */
export function buildEditRequestPrompt({ label, filePath, context }: EditRequestContext, text: string) {
  const lines = [
    '<edit_request>',
    `<label>${label}</label>`,
    filePath && `<file>${filePath}</file>`,
    context && `<context>${context}</context>`,
    '</edit_request>',
  ];
  const block = `${lines.filter(Boolean).join('\n')}\n\n`;
  const badges: ContentBadge[] = [
    { type: 'context', label, rawText: block, start: 0, end: block.length, collapsedLabel: label },
  ];
  return { prompt: block + text, badges };
}
