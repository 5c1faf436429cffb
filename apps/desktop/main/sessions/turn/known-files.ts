import { readdir, stat } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { textOf } from '@ostral/core/json/loose-values';
import { linkedFilesOf } from '@ostral/core/markdown/file-links';
import { followRenamedFolder } from '@ostral/core/sessions/renamed-folders';
import type { ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { matchesWorkResultToolName, parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { findFolder, isOutOfReach } from '@ostral/shared/files/folder-reach';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { findCollection } from '@ostral/shared/session-tools/crm/crm-tools';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { getWorkspaceSkillsPath } from '@ostral/shared/workspaces/workspace-paths';
import { isForeignPath } from '../../platform/validate-file-path';
import { localClaudeSdkRuntimeBindingFromSession } from '../../session-runtime/local/runtime-binding';
import type { SessionInstance } from '../session-instance';

// A chat knows the files that it was given, read, wrote or handed over, each by its time and size as the agent last had it.

const FILE_TOOLS = new Set(['Read', 'Write', 'Edit', 'NotebookEdit']);
/** Programs write into these at any time, such as the output of a command in the background. */
const OF_PROGRAMS = /\.(?:log|output|db|sqlite3?|tmp)$/i;
/** Their tables are files that the user edits in a spreadsheet program. */
const TABLE_TOOLS = new Set(['mcp__session__read_crm', 'mcp__session__save_to_crm']);

export const ownFolderOf = ({ workspace, id }: SessionInstance) => getSessionPath(workspace.rootPath, id);

/** The folder in which each command of the agent starts. */
export const engineFolderOf = (session: SessionInstance) =>
  localClaudeSdkRuntimeBindingFromSession(session).sdkCwd ?? ownFolderOf(session);

/** With the instructions of a skill, which the user edits in the library. It is named as in "/ostral-work:letters" or "[skill:letters]". */
const skillFileOf = ({ workspace }: SessionInstance, name: string) =>
  join(getWorkspaceSkillsPath(workspace.rootPath), name.replace(/^.*[/:]|\]$/g, ''), 'SKILL.md');

/** The file that the call reads, writes or hands over by its name. */
export function fileOfCall(session: SessionInstance, name: string, input: ToolUseBlock['input']): string {
  if (TABLE_TOOLS.has(name))
    return findCollection(session.workspace.rootPath, textOf(input.collection))?.file ?? '';
  if (name === 'Skill') return skillFileOf(session, textOf(input.skill));
  const result = parseWorkResultToolCall(name, input);
  if (result)
    return result.variant === 'link'
      ? ''
      : (result.originalPath ?? expandPath(result.filePath, ownFolderOf(session)));
  const path = FILE_TOOLS.has(name) ? textOf(input.file_path) || textOf(input.notebook_path) : '';
  return expandPath(path, engineFolderOf(session));
}

interface KnownFiles {
  /** By path, the user's own files that the agent got, read, wrote or handed over in a chat, with their time when they were attached. */
  files: Map<string, number | undefined>;
  /** Those among them that the user knows from a card, a link or their list of memories. */
  handedOver: Set<string>;
}

/** A chat that was moved, or restored from a backup, names its former folder, and so does one whose folder was renamed. */
function presentPlaceOf(session: SessionInstance, path: string): string {
  const [, place] = path.split(`${sep}${session.id}${sep}`);
  return place ? join(ownFolderOf(session), place) : followRenamedFolder(path, session.folders);
}

export function listKnownFiles(session: SessionInstance, entries = session.entries): KnownFiles {
  const files: KnownFiles['files'] = new Map();
  const handedOver: KnownFiles['handedOver'] = new Set();

  function remember(given = '', isHandOver = false, attachedAt?: number): void {
    const path = presentPlaceOf(session, given);
    if (path) files.set(path, attachedAt ?? files.get(path));
    if (path && isHandOver) handedOver.add(path);
  }

  for (const entry of entries) {
    // What a sub-agent reads, the chat's own agent does not see.
    if (entry.type === 'system' || entry.parent_tool_use_id) continue;
    const { attachments = [], badges = [] } = (entry.type === 'user' && entry.ostral) || {};
    for (const { type, rawText } of badges) if (type === 'skill') remember(skillFileOf(session, rawText));
    for (const { originalPath, modifiedAt } of attachments)
      remember(originalPath, false, modifiedAt && Math.floor(modifiedAt));
    // The user may have chosen another folder since, with a file of the same name.
    const cwd = (entry.type === 'assistant' && entry.cwd) || engineFolderOf(session);
    for (const block of blocksOf(entry)) {
      if (block.type === 'text' && entry.type === 'assistant')
        for (const path of linkedFilesOf(block.text).map((path) => expandPath(path, cwd)))
          if (!isForeignPath(path, [cwd])) remember(path, true);
      if (block.type !== 'tool_use') continue;
      const path = fileOfCall(session, block.name, block.input);
      remember(path, matchesWorkResultToolName(block.name) || pathStartsWith(path, getMemoryDir()));
    }
  }
  return { files, handedOver };
}

export interface KnownFile {
  path: string;
  /** Its time and size. Empty where it is gone. */
  version: string;
  changedAt: number;
  bytes: number;
  /** Whether somebody else has changed it since the agent last had it. */
  isNews: boolean;
}

/** As the agent has them now. */
export function noteFiles(
  session: SessionInstance,
  files: readonly Pick<KnownFile, 'path' | 'version'>[],
): void {
  const versions = files.map(({ path, version }) => [path, version]);
  session.fileVersions = { ...session.fileVersions, ...Object.fromEntries(versions) };
}

const timeOf = (entry?: SessionEntry) =>
  entry?.timestamp ? new Date(entry.timestamp).getTime() : Date.now();

const nameTime = (time: number) => new Date(time).toISOString().replaceAll(':', '.');

/** Of the files that the chat knew at this answer. What has changed since is news to a conversation that ends there. */
export function versionsAt(session: SessionInstance, answer: SessionEntry): Record<string, string> {
  const { entries, fileVersions = {} } = session;
  const rows = entries.slice(0, entries.findIndex(({ uuid }) => uuid === answer.uuid) + 1);
  const { files, handedOver } = listKnownFiles(session, rows);
  const end = nameTime(timeOf(answer));
  return Object.fromEntries(
    Object.entries(fileVersions)
      .map(([path, version]) => [presentPlaceOf(session, path), version > end ? '' : version] as const)
      .filter(([path]) => files.has(path) || handedOver.has(dirname(path))),
  );
}

/** Where the agent hands over a folder, such as one with a letter to each client, it hands over what it has put there. */
async function listMadeIn(folder: string, since: number): Promise<string[]> {
  const names = isOutOfReach(folder) ? [] : await readdir(folder).catch(() => []);
  const paths = names.filter((name) => !/^[.~]/.test(name)).map((name) => join(folder, name));
  const times = await Promise.all(paths.map((path) => stat(path).catch(() => undefined)));
  return paths.filter((_, index) => (times[index]?.mtimeMs ?? 0) >= since);
}

/** With those of earlier turns, which are noted, but for a chat that an earlier version has left. */
async function findKnownFiles(session: SessionInstance): Promise<KnownFiles['files']> {
  const { entries, fileVersions } = session;
  const turnStart = Math.max(0, entries.findLastIndex(isUserMessage));
  const { files, handedOver } = listKnownFiles(session, entries.slice(fileVersions ? turnStart : 0));
  const add = (path: string) => files.set(path, files.get(path));
  for (const path of Object.keys(fileVersions ?? {})) add(presentPlaceOf(session, path));
  const folders = new Set([...files.keys()].map((path) => dirname(path)));
  await Promise.all([...folders].map((folder) => findFolder(folder)));
  for (const path of handedOver) (await listMadeIn(path, timeOf(entries[turnStart]))).forEach(add);
  return files;
}

/** As they are now. Those that are new to it, the agent has just had. Those on a disk that does not answer are left out. */
export async function lookAtKnownFiles(session: SessionInstance): Promise<KnownFile[]> {
  const known = await findKnownFiles(session);
  const answeredAt = timeOf(session.entries.findLast(({ type }) => type === 'assistant'));

  async function look([path, attachedAt]: [string, number | undefined]): Promise<KnownFile | undefined> {
    const stats = isOutOfReach(path) ? undefined : await stat(path).catch(getErrorCode);
    const had = session.fileVersions?.[path];
    if (stats === 'ENOENT' && had) return { path, version: '', changedAt: 0, bytes: 0, isNews: true };
    if (typeof stats !== 'object' || !stats.isFile()) return undefined;
    // A program that syncs files can round the rest away.
    const changedAt = Math.floor(stats.mtimeMs);
    const version = `${nameTime(changedAt)} ${stats.size}`;
    const isOther = had === undefined ? attachedAt !== undefined || changedAt > answeredAt : had !== version;
    const isNews = isOther && changedAt !== attachedAt;
    return { path, version, changedAt, bytes: stats.size, isNews };
  }
  const paths = [...known].filter(([path]) => !OF_PROGRAMS.test(path));
  const files = (await Promise.all(paths.map(look))).filter((file) => file !== undefined);
  noteFiles(
    session,
    files.filter(({ isNews }) => !isNews),
  );
  return files;
}
