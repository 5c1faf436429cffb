export interface BackgroundTaskReceipt {
  id: string;
  source: 'agent_id' | 'shell_id' | 'command_background_id' | 'background_task_id';
  displayLabel: string;
}

// Leading white space stops at the line's own: spanning lines would take quadratic time on blank output.
const RECEIPT_PATTERNS: (Omit<BackgroundTaskReceipt, 'id'> & { pattern: RegExp })[] = [
  { source: 'agent_id', displayLabel: 'Task ID', pattern: /^[^\S\r\n]*agentId:\s*([\w-]+)\s*$/m },
  // A sub-agent that has finished names its id too. The text may be a JSON copy of the result's blocks.
  {
    source: 'agent_id',
    displayLabel: 'Task ID',
    pattern: /^(?:[^\S\r\n]*"text": ")?Async agent launched successfully\..{0,300}?agentId: ([\w-]+)/ms,
  },
  { source: 'shell_id', displayLabel: 'Shell ID', pattern: /^[^\S\r\n]*shell_id:\s*([\w-]+)\s*$/m },
  {
    source: 'command_background_id',
    displayLabel: 'Task ID',
    pattern: /^[^\S\r\n]*Command running in background with ID:\s*([\w-]+)(?:\.?\s*$|\. Output is)/m,
  },
  {
    source: 'command_background_id',
    displayLabel: 'Task ID',
    pattern: /^Command .{0,80}(?:backgrounded by user with|moved to the background) \(?ID: ([\w-]+)/m,
  },
  { source: 'background_task_id', displayLabel: 'Task ID', pattern: /^Monitor started \(task ([\w-]+)/ },
  { source: 'background_task_id', displayLabel: 'Task ID', pattern: /"backgroundTaskId":\s*"([\w-]+)"/ },
];

/** Recognises a tool result which says that its task was moved to the background. */
export function parseBackgroundTaskReceiptText(text: string): BackgroundTaskReceipt | null {
  for (const { pattern, source, displayLabel } of RECEIPT_PATTERNS) {
    const id = pattern.exec(text)?.[1];
    if (id) return { id, source, displayLabel };
  }
  return null;
}

export function isBackgroundTaskReceiptText(text: string): boolean {
  return parseBackgroundTaskReceiptText(text) !== null;
}
