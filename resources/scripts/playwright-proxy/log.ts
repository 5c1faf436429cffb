/** Standard output belongs to the protocol. */
export function log(text: string): void {
  process.stderr.write(`[playwright-mcp-profile-proxy] ${text}\n`);
}
