import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { ENTRY_VARIABLES } from '../local-mcp/install-environment';
import { killProcessTree } from '../process/kill-process-tree';
import { environmentWithoutSecrets } from '../session-tools/environment-without-secrets';

interface StdioServer {
  command: string;
  args?: string[];
  env?: Record<string, string>;
}

/** The application sets these as it runs, for the agent engine. */
const FOR_THE_ENGINE = /^(?:ANTHROPIC_|CLAUDE)/;

/** The application's environment without its credentials. A server's own entries win and are never filtered. */
export function buildStdioMcpEnvironment(extraEnv: Record<string, string> = {}): Record<string, string> {
  const inherited: Record<string, string> = {};
  for (const [name, value] of Object.entries(environmentWithoutSecrets()))
    if (value !== undefined && !FOR_THE_ENGINE.test(name)) inherited[name] = value;
  return { ...inherited, ...extraEnv, [ENTRY_VARIABLES]: Object.keys(extraEnv).join() };
}

const running = new Set<OwnedStdioTransport>();
process.on('exit', () => {
  for (const { pid } of running) killProcessTree(pid ?? undefined);
});

/** Ends the server's whole process tree: behind "npx" or a shell, the server is not the process that was started. */
export class OwnedStdioTransport extends StdioClientTransport {
  private errorTail = '';
  private errorTailWasCut = false;
  private closing: Promise<void> | undefined;

  constructor({ command, args, env }: StdioServer, keptErrorChars = 2000) {
    super({ command, args, env: buildStdioMcpEnvironment(env), stderr: 'pipe' });
    this.stderr?.on('data', (chunk: Buffer) => {
      const text = this.errorTail + chunk.toString();
      this.errorTailWasCut ||= text.length > keptErrorChars;
      this.errorTail = text.slice(-keptErrorChars);
    });
  }

  /** The end of what the server has written to standard error, from a whole word on: half a secret cannot be redacted. */
  get errorOutput(): string {
    return this.errorTailWasCut ? this.errorTail.replace(/^\S+/, '') : this.errorTail;
  }

  override start(): Promise<void> {
    running.add(this);
    return super.start();
  }

  override close(): Promise<void> {
    if (!this.closing) {
      killProcessTree(this.pid ?? undefined, 'SIGTERM');
      running.delete(this);
      this.closing = super.close();
    }
    return this.closing;
  }
}
