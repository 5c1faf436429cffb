import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { basename, dirname, join, sep } from 'node:path';
import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { isRecord } from '@ostral/core/json/is-record';
import { textOf } from '@ostral/core/json/loose-values';
import { linkedFilesOf } from '@ostral/core/markdown/file-links';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { matchesWorkResultToolName, parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import type { ToolCall } from '@ostral/shared/agent/hooks/file-guard';
import { isOutOfReach } from '@ostral/shared/files/folder-reach';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { findCollection } from '@ostral/shared/session-tools/crm/crm-tools';
import { getFormerVersionsPath, getSessionPath } from '@ostral/shared/sessions/session-paths';
import { isForeignPath } from '../../platform/validate-file-path';
import { localClaudeSdkRuntimeBindingFromSession } from '../../session-runtime/local/runtime-binding';
import type { SessionInstance } from '../session-instance';
import { documentsIn, isWrittenDocument } from './named-documents';

/** How long a message waits for the disks of its files. */
const PATIENCE_MS = 1000;
const FILE_TOOLS = new Set(['Read', 'Write', 'Edit', 'NotebookEdit']);
/** Their tables are files that the user edits in a spreadsheet program. */
const TABLE_TOOLS = new Set(['mcp__session__read_crm', 'mcp__session__save_to_crm']);

export const timeOfChange = (at: number) =>
  new Date(at).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' });

const timeOf = (entry?: SessionEntry) => new Date(entry?.timestamp ?? Date.now()).getTime();

interface KnownFile {
  /** When the agent last got, read, wrote or handed it over. */
  since: number;
  /** The file's own time by then, where it is known. */
  modifiedAt?: number;
  /** By commands, which mostly read it. One that only lists it is no look at what the user has done to a file from a card. */
  isOnlyNamed?: true;
  /** To the chat: the next call is the first that names it. It is the user's if it was there when they last wrote. */
  isNew?: true;
}

interface KnownFiles {
  /** The user's own files within reach that the agent got, read, wrote or handed over in a chat, by path. */
  files: Map<string, KnownFile>;
  /** Those among them that the user knows from a card or a link. */
  handedOver: Set<string>;
  lastCallAt: number;
}

/** With those that `next` names, a call that has no result yet. */
function listKnownFiles(session: SessionInstance, next?: ToolCall): KnownFiles {
  const sessionPath = getSessionPath(session.workspace.rootPath, session.id);
  const engineCwd = localClaudeSdkRuntimeBindingFromSession(session).sdkCwd ?? sessionPath;
  const pathOf = ({ name, input }: ToolUseBlock): string => {
    if (TABLE_TOOLS.has(name))
      return findCollection(session.workspace.rootPath, textOf(input.collection))?.file ?? '';
    const result = parseWorkResultToolCall(name, input);
    if (result)
      return result.variant === 'link'
        ? ''
        : (result.originalPath ?? expandPath(result.filePath, sessionPath));
    const path = FILE_TOOLS.has(name) ? textOf(input.file_path) || textOf(input.notebook_path) : '';
    return expandPath(path, engineCwd);
  };

  /** The rows of a chat that was moved, or restored from a backup, name its former folder until it has its first answer. */
  const inOwnFolder = (path: string): string => {
    const [, place] = path.split(`${sep}${session.id}${sep}`);
    return place ? join(sessionPath, place) : path;
  };

  const files = new Map<string, KnownFile>();
  const handedOver = new Set<string>();
  const remember = (path: string | undefined, file: KnownFile) => {
    if (path && !isOutOfReach(path)) files.set(inOwnFolder(path), file);
  };
  const called = new Map<string, string>();
  /** By name, what the agent has written into files. A command that runs a script names what is in it. */
  const scripts = new Map<string, string>();
  const namedBy = (input: unknown) => {
    const command = isRecord(input) ? textOf(input.command) : '';
    const run = [...scripts].flatMap(([name, text]) => (command.includes(name) ? text : []));
    return documentsIn([command, ...run].join('\n'), engineCwd).filter(
      (path) => !isForeignPath(path, [engineCwd]),
    );
  };
  const named = new Map<string, string[]>();
  let lastCallAt = 0;
  /** An answer hands the file over as the latest call left it. What the user has done to it since, no answer has seen. */
  const handOver = (path: string) => {
    handedOver.add(inOwnFolder(path));
    if (lastCallAt >= (files.get(inOwnFolder(path))?.since ?? 0)) remember(path, { since: lastCallAt });
  };
  for (const entry of session.entries) {
    // What a sub-agent reads, the chat's own agent does not see.
    if (entry.type === 'system' || entry.parent_tool_use_id) continue;
    const attachments = (entry.type === 'user' && entry.ostral?.attachments) || [];
    const since = timeOf(entry);
    for (const { originalPath, modifiedAt } of attachments) remember(originalPath, { since, modifiedAt });
    for (const block of blocksOf(entry)) {
      if (block.type === 'text' && entry.type === 'assistant')
        for (const path of linkedFilesOf(block.text).map((path) => expandPath(path, engineCwd)))
          if (!isForeignPath(path, [engineCwd])) handOver(path);
      if (block.type === 'tool_use') {
        const path = pathOf(block);
        called.set(block.id, path);
        const { content, new_string: added } = block.input;
        if (path && (content || added))
          scripts.set(basename(path), textOf(content) || `${scripts.get(basename(path))}\n${textOf(added)}`);
        if (block.name === 'Bash') named.set(block.id, namedBy(block.input));
        if (matchesWorkResultToolName(block.name)) handedOver.add(inOwnFolder(path));
      }
      if (block.type !== 'tool_result') continue;
      lastCallAt = since;
      if (block.is_error) continue;
      remember(called.get(block.tool_use_id), { since });
      for (const path of named.get(block.tool_use_id) ?? []) {
        const known = files.get(inOwnFolder(path));
        if (!known || known.isOnlyNamed) remember(path, { since, isOnlyNamed: true });
      }
    }
  }
  if (next?.tool_name === 'Bash') {
    const since = timeOf(session.entries.findLast(isUserMessage));
    for (const path of namedBy(next.tool_input))
      if (!files.has(inOwnFolder(path))) remember(path, { since, isNew: true });
  }
  return { files, handedOver, lastCallAt };
}

/** Where the chat keeps what somebody else had written into a file before a call of the agent's. */
export function formerVersionsFolder({ workspace, id }: SessionInstance, path: string): string {
  const place = createHash('sha256').update(path).digest('hex').slice(0, 8);
  return join(getFormerVersionsPath(workspace.rootPath, id), place);
}

export interface ChangedFile {
  path: string;
  changedAt: number;
  isNew?: true;
}

const waitingForDisk = new WeakSet<SessionInstance>();

/**
 * Waits no longer than `ms` for work on the files of a chat. As long as a disk has not answered, nothing more is asked for
 * that chat: each further look would hold one of the few threads that read all files.
 */
export async function askDisk<Answer>(
  session: SessionInstance,
  ask: () => Promise<Answer>,
  ms: number,
): Promise<Answer | undefined> {
  if (waitingForDisk.has(session)) return undefined;
  let isOver = false;
  const asked = ask().finally(() => {
    isOver = true;
    waitingForDisk.delete(session);
  });
  const answer = await withDeadline(asked, ms);
  if (!isOver) waitingForDisk.add(session);
  return answer;
}

/** The known files that have changed since, as far as their disks tell in time, and what the user has in the way of `next`. */
export async function findChangedFiles(session: SessionInstance, next?: ToolCall): Promise<ChangedFile[]> {
  const changed: ChangedFile[] = [];
  let isOver = false;
  async function look(): Promise<void> {
    const { files } = listKnownFiles(session, next);
    // One by one: a share that is out of reach holds each look for long.
    const latestFirst = [...files].sort(([, one], [, other]) => other.since - one.since);
    for (const [path, { since, modifiedAt, isNew }] of latestFirst) {
      const found = await stat(path).catch(() => undefined);
      if (isOver) return;
      if (!found) continue;
      // A known folder stands for the documents in it, such as a letter for each pupil. They come last.
      if (found.isDirectory() && files.has(path))
        for (const name of await readdir(path).catch(() => []))
          if (isWrittenDocument(name) && !files.has(join(path, name)))
            latestFirst.push([join(path, name), { since }]);
      const now = found.mtimeMs;
      if (isNew ? now < since : modifiedAt === undefined ? now > since : now !== modifiedAt)
        changed.push({ path, changedAt: now, isNew });
    }
  }
  await askDisk(session, look, PATIENCE_MS);
  isOver = true;
  return changed;
}

const isGone = async (path: string) => (await stat(path).catch(getErrorCode)) === 'ENOENT';

/** When the folder changed in which a file was. That of a folder that is gone, too, is the one above it. */
async function folderChangedAt(path: string): Promise<number> {
  const folder = dirname(path);
  if (folder === path) return Date.now();
  return (await stat(folder).catch(() => undefined))?.mtimeMs ?? folderChangedAt(folder);
}

/** Whatever went before the agent's latest call, it has heard of, or has taken away itself. */
async function findGoneFiles(session: SessionInstance): Promise<string[]> {
  const { files, handedOver, lastCallAt } = listKnownFiles(session);
  const gone: string[] = [];
  for (const path of handedOver)
    if (files.has(path) && (await isGone(path)) && (await folderChangedAt(path)) > lastCallAt)
      gone.push(path);
  return gone;
}

/** The engine tells its agent only of changed texts that it has written itself. */
export async function describeChangedFiles(session: SessionInstance): Promise<OstralContextBlock[]> {
  const changed = await findChangedFiles(session);
  const gone = (await askDisk(session, () => findGoneFiles(session), PATIENCE_MS)) ?? [];
  const describe = (path: string, ...notes: string[]) => {
    const versions = formerVersionsFolder(session, path);
    if (existsSync(versions)) notes.push(`former versions in ${quoteName(versions)}`);
    return notes.length > 0 ? `${quoteName(path)} (${notes.join('; ')})` : quoteName(path);
  };
  const texts: string[] = [];
  if (gone.length > 0)
    texts.push(
      `These files that you handed over are no longer where they were: ${gone.map((path) => describe(path)).join(', ')}. The user may have deleted, moved or renamed them, or their disk may not be connected. Do not make one anew unless they want it back.`,
    );
  if (changed.length > 0) {
    const files = changed.map(({ path, changedAt }) =>
      describe(path, `now dated ${timeOfChange(changedAt)}`),
    );
    texts.push(
      `The user, or you, changed these files after you last got, read, wrote or handed them over: ${files.join(', ')}. What you know of one from before that is out of date, so read it again before you rely on it.`,
    );
  }
  return texts.length > 0 ? [createOstralContextBlock('changed_files', texts.join('\n'))] : [];
}
