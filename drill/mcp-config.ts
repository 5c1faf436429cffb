import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Lists servers for every workspace by hand, which is how a user adds a command of their own. */
export function writeMcpConfig(configDir: string, mcpServers: Record<string, object>): void {
  writeFileSync(join(configDir, 'mcp.json'), JSON.stringify({ mcpServers }));
}
