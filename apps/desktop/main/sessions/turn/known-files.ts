import { createHash } from 'node:crypto';
import { dirname, join, sep } from 'node:path';
import { textOf } from '@ostral/core/json/loose-values';
import { linkedFilesOf } from '@ostral/core/markdown/file-links';
import { ASK_USER_QUESTION_TOOL_NAME } from '@ostral/core/tools/ask-user-question';
import type { ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { matchesWorkResultToolName, parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { isOutOfReach } from '@ostral/shared/files/folder-reach';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { findCollection } from '@ostral/shared/session-tools/crm/crm-tools';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { getWorkspaceSkillsPath } from '@ostral/shared/workspaces/workspace-paths';
import { isForeignPath } from '../../platform/validate-file-path';
import { localClaudeSdkRuntimeBindingFromSession } from '../../session-runtime/local/runtime-binding';
import type { SessionInstance } from '../session-instance';

const FILE_TOOLS = new Set(['Read', 'Write', 'Edit', 'NotebookEdit']);
/** Their tables are files that the user edits in a spreadsheet program. */
const TABLE_TOOLS = new Set(['mcp__session__read_crm', 'mcp__session__save_to_crm']);
/** While they wait for a website, or for the user, who may correct a draft before the answer, the agent changes no file. */
const WAITING_TOOLS = new Set([
  'WebFetch',
  'WebSearch',
  ASK_USER_QUESTION_TOOL_NAME,
  'mcp__session__browser_wait_for_user',
]);

const timeOf = (entry: SessionEntry) => new Date(entry.timestamp ?? Date.now()).getTime();

export const ownFolderOf = ({ workspace, id }: SessionInstance) => getSessionPath(workspace.rootPath, id);

/** The folder in which each command of the agent starts. */
export const engineFolderOf = (session: SessionInstance) =>
  localClaudeSdkRuntimeBindingFromSession(session).sdkCwd ?? ownFolderOf(session);

/** In a chat's folder, with what the agent reads in place of files that have changed. */
export const READABLE_VERSIONS = '.readable-versions';

/** The folder in there for a file as it was at a time. */
export function placeOfVersion(path: string, changedAt: number): string {
  const place = createHash('sha256').update(path).digest('hex').slice(0, 8);
  return join(place, `${Math.floor(changedAt)}`);
}

export interface KnownFile {
  /** When the agent last got, read or wrote it. Of one that it has only handed over, the beginning of that turn. */
  since: number;
  /** The file's own time by then, where it is known. */
  modifiedAt?: number;
}

export interface Call {
  /** When the message came before it, which told the agent what had changed. */
  toldAt: number;
  startedAt: number;
  endedAt: number;
  /** Absent where the tool says which file it reads, writes or hands over. */
  input?: ToolUseBlock['input'];
}

export interface KnownFiles {
  /** The user's own files within reach that the agent got, read, wrote or handed over in a chat, by path. */
  files: Map<string, KnownFile>;
  /** Those among them that the user knows from a card, a link or their list of memories, with the time of the latest. */
  handedOver: Map<string, number>;
  /** The places of the readable versions that the agent has read. */
  readVersions: Set<string>;
  /** Those that have succeeded, or after which the agent went on. It knows nothing of what one did that was cut short. */
  calls: Call[];
  /** When the latest of them ended. */
  lastCallAt: number;
  /** When the message before the latest came. What had changed until then, the agent has been told. */
  toldAt: number;
}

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

export function listKnownFiles(session: SessionInstance): KnownFiles {
  const sessionPath = ownFolderOf(session);

  /** The rows of a chat that was moved, or restored from a backup, name its former folder until it has its first answer. */
  const inOwnFolder = (path: string): string => {
    const [, place] = path.split(`${sep}${session.id}${sep}`);
    return place ? join(sessionPath, place) : path;
  };

  const files = new Map<string, KnownFile>();
  const handedOver = new Map<string, number>();
  const readVersions = new Set<string>();
  const remember = (path: string | undefined, file: KnownFile) => {
    // A fork knows what the chat before it has read.
    const [, version] = path?.split(`${sep}${READABLE_VERSIONS}${sep}`) ?? [];
    if (version) readVersions.add(dirname(version));
    else if (path && !isOutOfReach(path)) files.set(inOwnFolder(path), file);
  };
  const begun = new Map<string, { path: string; isHandOver: boolean; call: Omit<Call, 'endedAt'> }>();
  const calls: Call[] = [];
  let [toldAt, toldBefore] = [0, 0];
  let lastCallAt = 0;
  /** To hand a file over is no look at what the user has done to it. */
  const rememberHandOver = (path: string) => {
    if (!files.has(inOwnFolder(path))) remember(path, { since: toldAt });
  };
  for (const entry of session.entries) {
    // What a sub-agent reads, the chat's own agent does not see.
    if (entry.type === 'system' || entry.parent_tool_use_id) continue;
    if (entry.type === 'assistant') lastCallAt = calls.at(-1)?.endedAt ?? 0;
    const { attachments = [], badges = [] } = (entry.type === 'user' && entry.ostral) || {};
    const since = timeOf(entry);
    if (isUserMessage(entry)) [toldAt, toldBefore] = [since, toldAt];
    for (const { type, rawText } of badges)
      if (type === 'skill') remember(skillFileOf(session, rawText), { since });
    for (const { originalPath, modifiedAt } of attachments) remember(originalPath, { since, modifiedAt });
    // The user may have chosen another folder since, with a file of the same name.
    const cwd = (entry.type === 'assistant' && entry.cwd) || engineFolderOf(session);
    for (const block of blocksOf(entry)) {
      if (block.type === 'text' && entry.type === 'assistant')
        for (const path of linkedFilesOf(block.text).map((path) => expandPath(path, cwd)))
          if (!isForeignPath(path, [cwd])) {
            handedOver.set(inOwnFolder(path), since);
            rememberHandOver(path);
          }
      if (block.type === 'tool_use' && !WAITING_TOOLS.has(block.name)) {
        const path = fileOfCall(session, block.name, block.input);
        const isHandOver = matchesWorkResultToolName(block.name);
        const call = { toldAt, startedAt: since, input: path ? undefined : block.input };
        begun.set(block.id, { path, isHandOver, call });
        if (isHandOver || pathStartsWith(path, getMemoryDir())) handedOver.set(inOwnFolder(path), since);
      }
      const ended = block.type === 'tool_result' && begun.get(block.tool_use_id);
      if (!ended) continue;
      calls.push({ ...ended.call, endedAt: since });
      if (block.is_error) continue;
      lastCallAt = since;
      if (ended.isHandOver) rememberHandOver(ended.path);
      else remember(ended.path, { since });
    }
  }
  return {
    files,
    handedOver,
    readVersions,
    calls: calls.filter(({ endedAt }) => endedAt <= lastCallAt),
    lastCallAt,
    toldAt: toldBefore,
  };
}
