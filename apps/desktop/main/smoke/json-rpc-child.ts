/*
 * Runs a stdio server as a child process and exchanges one JSON object per line with it. A request
 * files a promise under a fresh id, and the stdout line that carries this id settles it; a timer
 * or the end of the child rejects it otherwise. Stderr is gathered along the way so that the exit
 * error can quote it. Whoever creates an instance has to stop it, since a settled or timed-out
 * request leaves the child running.
 */
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { createInterface, type Interface } from 'node:readline';
import type { McpStdioServerConfig } from '@anthropic-ai/claude-agent-sdk';
import { z } from 'zod';

/**
 * A line without a numeric id, such as a notification, fails this schema and is skipped. A reply
 * with `error: null` still counts as a success.
 */
const answerSchema = z.object({
  id: z.number(),
  result: z.unknown().optional(),
  error: z.object({ code: z.unknown().optional(), message: z.string().optional() }).nullish(),
});

function parseAnswer(line: string) {
  try {
    return answerSchema.parse(JSON.parse(line));
  } catch {
    return undefined;
  }
}

/** The browser's MCP proxy, spoken to line by line so that a failure can tell how it ended and what it printed. */
export class JsonRpcChild {
  private readonly child: ChildProcessWithoutNullStreams;
  private readonly lines: Interface;
  private readonly open = new Map<number, PromiseWithResolvers<unknown>>();
  private lastId = 0;
  private stderr = '';
  /**
   * The first failure stays, so later requests are refused at once instead of waiting for their
   * timeout.
   */
  private failure: Error | undefined;

  constructor(
    { command, args = [], env }: McpStdioServerConfig,
    private readonly timeoutMs: number,
  ) {
    this.child = spawn(command, args, { env: { ...process.env, ...env }, windowsHide: true });
    this.lines = createInterface({ input: this.child.stdout }).on('line', (line) => this.receive(line));
    this.child.stderr.on('data', (text) => {
      this.stderr += text;
    });
    // A write to a child that has gone is reported by its exit.
    this.child.stdin.on('error', () => {});
    this.child.on('error', (error) => this.failAll(error));
    // Node emits `close` after the output streams have ended, whereas `exit` can come while stderr
    // still holds unread text.
    this.child.on('close', (code, signal) => {
      const ending = `Chrome MCP proxy exited before smoke completed (code=${code} signal=${signal})`;
      this.failAll(new Error(this.stderr ? `${ending}\n${this.stderr}` : ending));
    });
  }

  async request(method: string, params?: object): Promise<unknown> {
    if (this.failure) throw this.failure;
    const id = ++this.lastId;
    const answer = Promise.withResolvers<unknown>();
    const timer = setTimeout(
      () => answer.reject(new Error(`Timed out waiting for ${method}`)),
      this.timeoutMs,
    );
    this.open.set(id, answer);
    this.write({ id, method, params });
    // Once the entry is gone, an answer that comes after the timeout finds no request and is
    // dropped.
    try {
      return await answer.promise;
    } finally {
      clearTimeout(timer);
      this.open.delete(id);
    }
  }

  notify(method: string): void {
    this.write({ method });
  }

  stop(): void {
    this.lines.close();
    this.child.stdin.end();
    this.child.kill('SIGTERM');
  }

  private write(message: object): void {
    this.child.stdin.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`);
  }

  private receive(line: string): void {
    const answer = parseAnswer(line);
    if (!answer) return;
    const { id, result, error } = answer;
    const request = this.open.get(id);
    if (error) request?.reject(new Error(error.message || `JSON-RPC error ${error.code ?? 'unknown'}`));
    else request?.resolve(result);
  }

  private failAll(error: Error): void {
    this.failure ??= error;
    for (const request of this.open.values()) request.reject(this.failure);
  }
}
