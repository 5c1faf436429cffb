/** Standard output belongs to the protocol. */
export function log(text: string): void {
  process.stderr.write(`[chrome-mcp-proxy] ${text}\n`);
}
