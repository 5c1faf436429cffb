/** Teaches the agent to read the application's log. Empty when there is no log file. */
export function formatDebugModeContext(logFilePath?: string): string {
  // An undefined or empty path ends here, so the caller adds no section at all, rather than a
  // heading with no log to point to.
  if (!logFilePath) return '';
  // The path goes once into the prose and once into each of the four sample searches, so the agent
  // can copy any of them as it stands.
  return `## Debug Mode

This is a development build running in debug mode, so you can inspect the application's log.

### Log Access

The log is \`${logFilePath}\`, in JSON Lines: one object per line.

\`\`\`json
{"timestamp":"2026-01-04T10:30:00.000Z","level":"info","scope":"session","message":["Log message here"]}
\`\`\`

### Querying Logs

\`\`\`bash
# By scope: session, ipc, window, agent, main
Grep pattern='"scope":"session"' path="${logFilePath}"

# By level: error, warn, info
Grep pattern='"level":"error"' path="${logFilePath}"

# By keyword
Grep pattern="OAuth" path="${logFilePath}"

# The newest lines
Grep pattern="." path="${logFilePath}" head_limit=50
\`\`\`

Tip: pass "-C 2" to see the lines around each match.`;
}
