import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { z } from 'zod';
import type { WindowReaderFacet } from './facets/window-reader';

/** A reader that an application holds up is ended, and the next question starts another. */
const ANSWER_TIMEOUT_MS = 1500;
/** The active window is asked for ten times a second, which a reader that cannot run must not be started. */
const RESTART_PAUSE_MS = 1000;

const answerSchema = z.union([z.object({ error: z.string() }), z.object({ value: z.unknown() })]);

const activeWindowSchema = z.object({
  id: z.int(),
  title: z.string().optional(),
  url: z.string().optional(),
  bounds: z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() }),
  owner: z.object({ bundleId: z.string(), name: z.string(), processId: z.int(), path: z.string() }),
});

const windowTextSchema = z.object({
  text: z.string(),
  truncated: z.boolean(),
  nodesVisited: z.int(),
  elapsedMs: z.int(),
});

/** It answers each line of its input with one line, in turn, and ends with its input, so also with this process. */
function startReader(executable: string) {
  const child = spawn(executable, { stdio: ['pipe', 'pipe', 'ignore'] });
  const questions: PromiseWithResolvers<unknown>[] = [];
  const reader = { startedAt: Date.now(), hasEnded: false, ask };

  function end(): void {
    reader.hasEnded = true;
    for (const question of questions.splice(0)) question.reject(new Error('The window reader has ended'));
  }
  child.once('error', end).once('close', end);
  // The reader's end tells as much.
  child.stdin.on('error', () => {});
  createInterface({ input: child.stdout }).on('line', (line) => {
    const question = questions.shift();
    try {
      const answer = answerSchema.parse(JSON.parse(line));
      if ('error' in answer) throw new Error(answer.error);
      question?.resolve(answer.value);
    } catch (error) {
      question?.reject(error);
    }
  });

  async function ask(text: string): Promise<unknown> {
    const question = Promise.withResolvers<unknown>();
    questions.push(question);
    child.stdin.write(`${text}\n`);
    const timer = setTimeout(() => child.kill('SIGKILL'), ANSWER_TIMEOUT_MS);
    return question.promise.finally(() => clearTimeout(timer));
  }
  return reader;
}

/** Speaks to the executable that is built from `native/window-reader.swift`. A build may come without it. */
export function findNativeWindowReader(resourcesDir: string): WindowReaderFacet | undefined {
  const executable = join(resourcesDir, 'native', 'window-reader');
  if (!existsSync(executable)) return undefined;
  let reader: ReturnType<typeof startReader> | undefined;
  let activeWindow: Promise<unknown> | undefined;

  async function ask(...words: (string | number)[]): Promise<unknown> {
    if (!reader || (reader.hasEnded && Date.now() - reader.startedAt > RESTART_PAUSE_MS))
      reader = startReader(executable);
    if (reader.hasEnded) throw new Error('The window reader cannot run');
    return reader.ask(words.join(' '));
  }

  return {
    async readActiveWindow() {
      activeWindow ??= ask('active-window').finally(() => {
        activeWindow = undefined;
      });
      return activeWindowSchema.nullable().parse(await activeWindow);
    },
    readWindowText: async (processId, { maxChars, maxNodes, maxDepth, timeoutMs }) =>
      windowTextSchema
        .nullable()
        .parse(await ask('window-text', processId, maxChars, maxNodes, maxDepth, timeoutMs)),
  };
}
