/*
 * Recognises a missing skills folder in the engine's error text and answers with steps to create
 * it, or with undefined, so that the caller goes on to other causes.
 */
import type { AgentEventOf } from '@ostral/core/agent/agent-event';

const DEFAULT_FOLDER = 'C:\\ProgramData\\ClaudeCode\\.claude\\skills';

/** On Windows the engine can fail on a machine-wide skills folder that nothing has created. */
export function buildWindowsSkillsDirError(errorText: string): AgentEventOf<'typed_error'> | undefined {
  if (!errorText.includes('ENOENT') || !errorText.includes('skills')) return undefined;
  // "scandir 'D:\x\skills'" gives D:\x\skills. Text without a quoted folder after "scandir" gets
  // the default.
  const folder = /scandir\s+'([^']+)'/.exec(errorText)?.[1] ?? DEFAULT_FOLDER;
  return {
    type: 'typed_error',
    error: {
      code: 'unknown_error',
      title: 'Windows Setup Required',
      message: `The SDK requires a directory that doesn't exist: ${folder} — Create this folder in File Explorer, then restart the app.`,
      details: [
        'PowerShell (run as Administrator):',
        `New-Item -ItemType Directory -Force -Path "${folder}"`,
      ],
      actions: [],
      originalError: errorText,
    },
  };
}
