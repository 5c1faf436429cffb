/*
 * Fills a signed-in home with chats written straight to disk, so that a bench can open long or
 * many chats without a model having to produce them. storeChats signs in through a real launch,
 * quits, points the environment at the driver's folders and writes one chat for each plan. A chat
 * is two files that must agree: a sidecar that describes it and a transcript of its messages,
 * joined by the same sdkSessionId and sdkCwd. The words it answers let a caller wait for a certain
 * message on the page.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { CURRENT_SESSION_SCHEMA_VERSION } from '@ostral/core/sessions/session-binding';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { sdkProjectDirFromCwd } from '@ostral/shared/sessions/engine/sdk-session-store';
import { ensureSessionDir, ostralSidecarPath } from '@ostral/shared/sessions/session-paths';
import { localSdkTranscriptState, OSTRAL_SIDECAR_VERSION } from '@ostral/shared/sessions/sidecar';
import type { AppDriver } from '@ostral/testkit/app-driver';
import { signIn } from '../e2e/sign-in';

export interface StoredChat {
  id: string;
  /** Words that only its first message holds, and only its last. */
  firstWords: string;
  lastWords: string;
}

export interface ChatPlan {
  rows: number;
  /** What each reply says after its own words. */
  reply?: string;
}

const SHORT_REPLY = 'Two **steps**:\n\n- read `notes.md`\n- reply';

const richSection = (index: number) => `### Part ${index}

| Step | Owner | Days |
|---|---|---|
| Draft ${index} | Ada | 2 |
| Review | Lin | 1 |

\`\`\`js
const part = ${index};
export const next = (step) => step + part;
\`\`\``;

/** Headings, tables and code, as agents write them. It is 300 characters for each section. */
export const richText = (sections: number) =>
  Array.from({ length: sections }, (_, index) => richSection(index)).join('\n\n');

/** 15 replies of 18 kB, with 60 tables and 60 blocks of code each. */
export const RICH_CHAT: ChatPlan = { rows: 30, reply: richText(60) };

/**
 * The words around the numbers and the full stop keep one message from matching another: "Message
 * 1 of chat-1." is not found within "Message 11 of chat-1." or "Message 1 of chat-10."
 */
const wordsOf = (id: string, row: number) => `Message ${row} of ${id}.`;

/**
 * Even rows are the user's and odd ones the assistant's, so a plan needs an even number of rows to
 * end in a reply.
 */
function messageOf(id: string, row: number, reply: string) {
  if (row % 2 === 0) return { role: 'user', content: `${wordsOf(id, row)} What comes next?` };
  return {
    id: `msg_${id}_${row}`,
    type: 'message',
    role: 'assistant',
    model: 'claude-sonnet-4-6',
    content: [{ type: 'text', text: `${wordsOf(id, row)} ${reply}` }],
    stop_reason: 'end_turn',
    usage: { input_tokens: 120, output_tokens: 24 },
  };
}

function writeChat(
  workspaceRoot: string,
  index: number,
  { rows: rowCount, reply = SHORT_REPLY }: ChatPlan,
): StoredChat {
  const id = `chat-${index}`;
  const sdkSessionId = randomUUID();
  const sdkCwd = ensureSessionDir(workspaceRoot, id);
  // Each chat is a minute older than the one before, which makes the first plan the newest: index
  // 3 is dated three minutes back.
  const lastMessageAt = Date.now() - index * 60_000;
  // The ids are all made first, since each row names the one before it as its parent. Row 0 finds
  // none and gets null.
  const uuids = Array.from({ length: rowCount }, () => randomUUID());
  const rows = uuids.map((uuid, row) => {
    const message = messageOf(id, row, reply);
    // Rows are a second apart and lie before lastMessageAt: of two rows, the first is 2 s earlier
    // and the last 1 s.
    const timestamp = new Date(lastMessageAt - (rowCount - row) * 1000).toISOString();
    const parentUuid = uuids[row - 1] ?? null;
    return { type: message.role, uuid, parentUuid, sessionId: sdkSessionId, cwd: sdkCwd, timestamp, message };
  });
  const sidecar = {
    sidecarVersion: OSTRAL_SIDECAR_VERSION,
    sessionSchemaVersion: CURRENT_SESSION_SCHEMA_VERSION,
    sessionId: id,
    sdkSessionId,
    sdkCwd,
    customTitle: `Chat ${index}`,
    preview: wordsOf(id, 0),
    description: wordsOf(id, rowCount - 1),
    messageCount: rowCount,
    createdAt: lastMessageAt,
    lastUsedAt: lastMessageAt,
    lastMessageAt,
    connectionBinding: { kind: 'inherited' },
    pendingInputs: [],
    transcriptState: localSdkTranscriptState(),
  };
  writeFileSync(ostralSidecarPath(workspaceRoot, id), JSON.stringify(sidecar, null, 2));

  const projectDir = sdkProjectDirFromCwd(sdkCwd);
  mkdirSync(projectDir, { recursive: true });
  writeFileSync(
    join(projectDir, `${sdkSessionId}.jsonl`),
    rows.map((row) => `${JSON.stringify(row)}\n`).join(''),
  );
  return { id, firstWords: wordsOf(id, 0), lastWords: wordsOf(id, rowCount - 1) };
}

/** The application's own path rules find the driver's folders through the environment. */
function inFoldersOf<Result>({ home, configDir }: AppDriver, run: () => Result): Result {
  const { env } = process;
  const folders = { HOME: home, USERPROFILE: home, OSTRAL_CONFIG_DIR: configDir };
  const before = Object.keys(folders).map((name) => [name, env[name]] as const);
  Object.assign(env, folders);
  try {
    // `run` must finish its work before it returns. If it gave a promise, the old folders would be
    // back before the work was done.
    return run();
  } finally {
    for (const [name, value] of before) {
      // Assigning undefined to process.env would store the text "undefined", so a name that was
      // not set before has to be deleted.
      if (value === undefined) delete env[name];
      else env[name] = value;
    }
  }
}

/** Leaves a signed-in home with one chat for each plan, newest first, and no application running. */
export async function storeChats(driver: AppDriver, modelUrl: string, plans: ChatPlan[]) {
  const { app } = await signIn(driver.launch(), modelUrl);
  await app.quit();
  return inFoldersOf(driver, () => {
    const [workspace] = getWorkspaces();
    if (!workspace) throw new Error('Signing in made no workspace');
    return plans.map((plan, index) => writeChat(workspace.rootPath, index, plan));
  });
}
