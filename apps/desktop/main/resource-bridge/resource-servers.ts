import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { isRecord } from '@ostral/core/json/is-record';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { killProcessTree } from '@ostral/shared/process/kill-process-tree';
import type { DesktopBridgeEnvelope, DesktopRelayResourceId } from './desktop-relay';

export type HostedResources = {
  [Resource in DesktopRelayResourceId]?: { command: string; args: string[]; env?: Record<string, string> };
};

/** At most one MCP server process per resource, started by its first frame and again after it has ended. */
export class ResourceServers {
  private readonly children = new Map<DesktopRelayResourceId, ChildProcessWithoutNullStreams>();

  constructor(
    private readonly resources: HostedResources,
    private readonly onResponse: (envelope: DesktopBridgeEnvelope) => void,
    private readonly log: (line: string) => void,
  ) {}

  deliver({ resource, frame }: DesktopBridgeEnvelope): void {
    (this.children.get(resource) ?? this.start(resource))?.stdin.write(`${JSON.stringify(frame)}\n`);
  }

  stop(): void {
    for (const child of this.children.values()) {
      killProcessTree(child.pid, 'SIGTERM');
      child.stdin.end();
    }
    this.children.clear();
  }

  private start(resource: DesktopRelayResourceId): ChildProcessWithoutNullStreams | undefined {
    const { log } = this;
    const config = this.resources[resource];
    if (!config) {
      log(`[bridge] no spawn config for resource=${resource} — dropping frame`);
      return undefined;
    }
    log(`[bridge] spawning ${resource} MCP: ${[config.command, ...config.args].join(' ')}`);
    const child = spawn(config.command, config.args, {
      env: { ...process.env, ...config.env },
      windowsHide: true,
    });
    const forget = (why: string) => {
      log(`[bridge] ${resource} MCP ${why}`);
      if (this.children.get(resource) === child) this.children.delete(resource);
    };
    child.on('error', (error) => forget(`spawn error: ${error.message}`));
    child.on('exit', (code, signal) => forget(`exited code=${code} signal=${signal}`));
    child.stdin.on('error', (error) =>
      log(`[bridge] stdin write failed (resource=${resource}): ${error.message}`),
    );
    child.stderr.on('data', (text) => log(`[${resource}-mcp stderr] ${String(text).trimEnd()}`));
    createInterface({ input: child.stdout }).on('line', (line) => {
      const frame = tryParseJson(line);
      if (
        isRecord(frame) &&
        frame.jsonrpc === '2.0' &&
        'id' in frame &&
        ('result' in frame || 'error' in frame)
      )
        this.onResponse({ resource, frame });
    });
    this.children.set(resource, child);
    return child;
  }
}
