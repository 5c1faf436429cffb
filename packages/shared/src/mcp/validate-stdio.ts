/*
 * Runs a local MCP server once to see whether it starts, answers and offers usable tool schemas.
 * One deadline covers the handshake and the listing together. On failure, the thrown error and the
 * tail of the server's standard error are turned into one readable message, which is redacted
 * before it is logged or returned.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { ErrorCode, McpError } from '@modelcontextprotocol/sdk/types.js';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { redactDiagnosticText } from '../local-mcp/secrets/redact-text';
import { debug } from '../logging/debug';
import { commandExists } from '../process/command-exists';
import { listAllTools } from './list-all-tools';
import { OwnedStdioTransport } from './stdio-transport';
import { type McpValidationResult, validateToolSchemas } from './validation-result';
import { withTimeout } from './with-timeout';

const KEPT_ERROR_CHARS = 10_000;

interface StdioMcpValidationConfig {
  command: string;
  args?: string[];
  env?: Record<string, string>;
  timeout?: number;
}

/**
 * The first matching case wins, so a timeout is reported as such only when the command was found.
 * `message` may be the server's own error output, not just the text of an exception.
 */
async function explain(
  message: string,
  { command, env }: StdioMcpValidationConfig,
  errorOutput: string,
): Promise<string> {
  if (/EACCES|permission denied/.test(message))
    return `Permission denied running "${command}". Check file permissions.`;
  // On Windows a shell looks for the program, and says in the user's language that there is none.
  const isThere = await commandExists(command, env?.PATH ?? process.env.PATH ?? '');
  if (!isThere || /ENOENT|not found/.test(message))
    return `Command not found: "${command}". Install the required dependency and try again.`;
  // Matches the wording of the timeout error built in `validateStdioMcpConnection`; the two must
  // change together.
  if (message.includes('Timeout'))
    return 'Server startup timeout. The process may be hanging or waiting for input.';
  // Only the first line is shown, and it is the first of the kept tail if the server wrote more
  // than that.
  return errorOutput ? `Process error: ${errorOutput.split('\n')[0]}` : message;
}

/** Starts a local server, checks its tools' schemas and stops it. Never throws. */
export async function validateStdioMcpConnection(
  config: StdioMcpValidationConfig,
): Promise<McpValidationResult> {
  const { command, args = [], env, timeout = 30_000 } = config;
  debug(`[stdio-validation] Spawning: ${command}`);
  const transport = new OwnedStdioTransport(config, KEPT_ERROR_CHARS);
  const client = new Client({ name: 'ostral-validator', version: '1.0.0' });
  try {
    // The timeout abandons this work without stopping it; closing the transport in the `finally`
    // block is what ends the process.
    const tools = await withTimeout(
      client.connect(transport).then(() => listAllTools(client)),
      timeout,
      (ms) => new Error(`Timeout: Process did not respond within ${ms}ms`),
    );
    debug(`[stdio-validation] Found ${tools.length} tools`);
    const result = validateToolSchemas(tools);
    // Names the server by its command line: "npx" with two arguments gives the name "npx" and both
    // arguments, joined by a space, as the version.
    return result.success ? { ...result, serverInfo: { name: command, version: args.join(' ') } } : result;
  } catch (error) {
    const redact = (text: string) => redactDiagnosticText(text, { type: 'stdio', command, args, env });
    const errorOutput = transport.errorOutput.trim();
    // A closed connection says nothing about the cause, so what the process wrote before it ended
    // takes the place of the library's message.
    const exited = error instanceof McpError && error.code === ErrorCode.ConnectionClosed;
    const message = exited ? errorOutput || 'Process exited before it answered.' : toErrorMessage(error);
    debug(`[stdio-validation] Error: ${redact(message)}`);
    // Redaction comes last, over the finished text, because `explain` may quote both the command
    // and the server's output.
    return {
      success: false,
      errorType: 'failed',
      error: redact(await explain(message, config, errorOutput)),
    };
  } finally {
    await transport.close().catch(() => undefined);
  }
}
