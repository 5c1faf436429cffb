import { createHash } from 'node:crypto';
import { readdir, rmdir, statfs } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { sleep } from '@ostral/core/async/delay';
import { createLimit } from '@ostral/core/async/limit';
import { folderLabel } from '@ostral/core/files/folder-label';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { quoteName } from '@ostral/core/text/quoted-text';
import { parseBackgroundTaskReceiptText } from '@ostral/core/transcript/background-task-receipt';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { getTaskNotificationTaskId, isTaskNotificationEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { isSubagentTool } from '@ostral/shared/agent/engine-tool-names';
import type { FileGuard, ToolCall } from '@ostral/shared/agent/hooks/file-guard';
import { sessionLog } from '@ostral/shared/logging/logger';
import { getAllFormerVersionsPath, getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { listSessionFolders } from '@ostral/shared/sessions/storage';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { askDisk } from './ask-disk';
import { findDocuments, findPlaces, isWritten, type Place } from './chat-documents';
import { DiskThread, type FoundFile, type KeptFile, type LostVersion } from './disk-thread';
import { fileOfCall, listKnownFiles } from './known-files';
import { emitOstralNotice } from './transcript-rows';

/** Of one file, where a copy takes room and time. */
const MAX_BYTES = 100 * 1024 * 1024;
/** Of one file. An automation may write over its document every hour, and the user wants back what they noted there weeks ago. */
const MAX_VERSIONS = 1000;
/** Leaves room for the one that the agent was just told of, beside the one that has taken its place. */
const MAX_BYTES_OF_VERSIONS = 3 * MAX_BYTES;
/** Of all that a chat has lost, such as the pictures that each build makes anew. */
const MAX_BYTES_OF_CHAT = 100 * MAX_BYTES;
/** Of all documents as they are, the latest first. */
const MAX_TOTAL_BYTES = 10 * MAX_BYTES;
/** Nor may they fill a disk that is nearly full. */
const MAX_SHARE_OF_FREE_BYTES = 0.1;
/** A large folder fills that room, so there is a quarter more for what changes during the turn. */
const SHARE_WITH_CHANGES = 1.25;
/** How long a call waits for large files, or for a share that no longer answers. The engine refuses one that waits a minute. */
const PATIENCE_MS = 3000;
/** Of that, for copies. The rest are made while the command is at work. */
const COPY_MS = 2000;
const LOOK_EVERY_MS = 1000;
/** With each look. A slow disk can take a millisecond for each, and the next command must not wait for thousands. */
const MAX_DROPPED = 500;
/** Of a turn, for looks at all files, since a command can go on for hours, in a large folder. */
const MAX_SHARE_OF_TIME = 0.02;
/** Beyond that, so that a short command is watched in a large folder, too. */
const FIRST_LOOKS_MS = 2000;
/** The clocks of a server and of a USB stick. */
const CLOCK_TOLERANCE_MS = 2000;
/** A command can change hundreds. */
const MAX_NAMED = 10;
/** Of one document, such as the one that a command found, and what the user and the command itself saved meanwhile. */
const MAX_NAMED_VERSIONS = 3;
const MAX_FOLDERS = 5;

/** Where the chat keeps what somebody else had written into the files of a folder. */
export function formerVersionsFolder({ workspace, id }: SessionInstance, path: string): string {
  const place = createHash('sha256').update(dirname(path)).digest('hex').slice(0, 8);
  return join(getFormerVersionsPath(workspace.rootPath, id), place);
}

async function findFreeBytes({ workspace }: SessionInstance): Promise<number> {
  const { bavail, bsize } = await statfs(workspace.rootPath);
  return bavail * bsize;
}

/** For more copies of documents as they are. */
async function findRoom(session: SessionInstance, kept: Iterable<KeptFile>, share: number): Promise<number> {
  let taken = 0;
  for (const { takes } of kept) taken += takes;
  const free = (await findFreeBytes(session)) + taken;
  return Math.min(MAX_TOTAL_BYTES, free * MAX_SHARE_OF_FREE_BYTES) * share - taken;
}

/** Of one chat, or of several that are held down together. The copies named `latest` go last. */
async function dropOldest(disk: DiskThread, session: SessionInstance, folders: string[], latest: string[]) {
  // Who has photos deleted to make room is to get it, also where the copies took none until then.
  const share = (await findFreeBytes(session)) * MAX_SHARE_OF_FREE_BYTES;
  return disk.run('dropOldest', {
    folders,
    latest,
    maxVersions: MAX_VERSIONS,
    maxBytesOfVersions: MAX_BYTES_OF_VERSIONS,
    maxBytes: Math.min(MAX_BYTES_OF_CHAT, Math.max(MAX_TOTAL_BYTES, share)),
  });
}

/** Two files that were unpacked, or copied with their times, can have the same. */
const versionOf = ({ path, changedAt, bytes }: FoundFile) => `${changedAt} ${bytes} ${path}`;
/** The same also where the document was moved to. */
const contentOf = ({ changedAt, bytes, id }: FoundFile) => `${changedAt} ${bytes} ${id}`;

const byVersion = (files: readonly FoundFile[]) => new Map(files.map((file) => [versionOf(file), file]));

/** A version that is no more where it was. */
interface Loss {
  path: string;
  /** Where it is kept, if it could be. */
  copy?: string;
  /** Where the document itself lies by now, while another has taken its place. */
  movedTo?: string;
  /** It came up while a command was at work, and few commands save a document twice: the user has most likely. */
  isLate: boolean;
}

interface News {
  losses: Loss[];
  /** What the user has from the agent they may correct at any time, without a sign of who it was. */
  changed: FoundFile[];
  /** A program goes on with what it has loaded. */
  open: FoundFile[];
}

const SCRIPT_TOOLS = new Set(['Bash', 'mcp__session__transform_data']);

/** A tool that runs no script says which file it reads or writes, so the agent knows. */
function isNamedBy(session: SessionInstance, { tool_name, tool_input }: ToolCall, path: string): boolean {
  // A Mac's folder can write an accent as a sign of its own.
  const name = JSON.stringify(basename(path).normalize()).slice(1, -1);
  const isNamed =
    JSON.stringify(tool_input).normalize().includes(name) ||
    fileOfCall(session, tool_name, fieldsOf(tool_input)) === path;
  return !SCRIPT_TOOLS.has(tool_name) && isNamed;
}

const listNames = (files: readonly FoundFile[]) =>
  [...new Set(files.map(({ path }) => quoteName(path)))].slice(0, MAX_NAMED).join(', ');

function describeLoss({ path, copy, movedTo, isLate }: Loss): string {
  if (movedTo)
    return `${quoteName(path)} now lies at ${quoteName(movedTo)}, and another one in its place (where the user has moved it, theirs is the one to go on with)`;
  const name = `${quoteName(path)}${isLate ? ', as saved while a command was at work,' : ''}`;
  return copy ? `${name} was kept as ${quoteName(copy)}` : `${name}, of which there is no copy`;
}

/** First what the user has most likely touched meanwhile: the documents by name, and how many others there are in which folders. */
function describe(losses: Loss[]): string {
  const isTouched = (versions: Loss[]) => versions.some(({ isLate, movedTo }) => isLate || movedTo);
  const named = [...Map.groupBy(losses, ({ path }) => path).values()]
    .sort((one, other) => Number(isTouched(other)) - Number(isTouched(one)))
    .slice(0, MAX_NAMED)
    .flatMap((versions) => versions.slice(0, MAX_NAMED_VERSIONS));
  const notes = named.map(describeLoss);
  const rest = losses.filter((loss) => !named.includes(loss));
  const folders = Map.groupBy(rest, ({ path, copy }) => dirname(copy ?? path));
  for (const [folder, others] of [...folders].slice(0, MAX_FOLDERS)) {
    const [{ path, copy } = { path: '' }] = others;
    const kept = copy
      ? `kept in ${quoteName(folder)}, each behind its time and size`
      : 'of which there are no copies';
    notes.push(`${others.length} more in ${quoteName(dirname(path))}, ${kept}`);
  }
  if (folders.size > MAX_FOLDERS) notes.push('others in more folders');
  return notes.join('; ');
}

function tell({ losses, changed, open }: News): string | undefined {
  const notes: string[] = [];
  if (losses.length > 0)
    notes.push(
      `Meanwhile, files have changed, or went, on which somebody else may have worked: ${describe(losses)}. Where a command of yours did that, compare each with its copies (copy those to names without ".kept" first), also in pictures, charts and text boxes, which libraries such as openpyxl drop, and bring back at once whatever the user did not want gone, or tell them if you cannot. An agent that you started hears itself of what its commands did: once it has reported, see whether all of the user's work is there. If yours is another document, give it another name. What was all your own, or comes from a build, needs nothing. What no such command changed, the user has: leave it as it is, and read it again before you rely on it.`,
    );
  if (changed.length > 0)
    notes.push(
      `Meanwhile, ${listNames(changed)} changed. If no command of yours, or of an agent that you started, did that, the user has made corrections: read them before you go on.`,
    );
  if (open.length > 0)
    notes.push(
      `If you, or an agent that you started, have changed ${listNames(open)}, that does not show in the program in which the user seems to have it open, and is gone once they save there. Tell them so when you are done: they should open the file anew, and first copy elsewhere what they have not saved.`,
    );
  return notes.join('\n') || undefined;
}

/** For the user, who may open one of them next. */
function describeStopped(losses: Omit<Loss, 'isLate'>[]): string {
  const paths = [...new Set(losses.map(({ path }) => path))];
  // A command can change the report of each month, or of each client.
  const byName = Map.groupBy(paths, (path) => basename(path));
  const names = paths.map((path) => {
    const name = basename(path);
    return `"${byName.get(name)?.length === 1 ? name : join(folderLabel(path, homedir()), name)}"`;
  });
  const rest = names.splice(MAX_NAMED).length;
  if (rest > 0) names.push(`${rest} more`);
  const isKept = losses.some(({ copy, movedTo }) => copy ?? movedTo);
  // The user may have saved one of them themselves.
  return `The work was stopped in the middle of a command, while ${names.join(', ')} changed. Unless you did that, what is there now may be incomplete. ${
    isKept
      ? 'If you want back what was there before, ask the agent.'
      : 'There is no copy of what was there before.'
  }`;
}

/**
 * Nobody can tell what a command will write. So while the agent works, each version of a file that lies for a moment in
 * one of the chat's places is kept, and a call that changes one in which somebody else has had a hand tells where it is.
 * Of what a stopped call has changed, the user hears, too.
 */
export function guardFiles(session: SessionInstance, tellUser?: (message: string) => void): FileGuard {
  const copies = getFormerVersionsPath(session.workspace.rootPath, session.id);
  /** What was there before the turn, or the user has got since. They may want it back, also what the agent itself has made. */
  let earlier = new Set<string>();
  /** The documents in which somebody else has had a hand: what a call finds, and no call before it has written. */
  const others = new Set<string>();
  /** By version, the documents as the latest call has found or left them. */
  let found = new Map<string, FoundFile>();
  /** By version, those of which there is a copy, until they are seen to have changed. */
  const kept = new Map<string, KeptFile>();
  /** What each agent has yet to hear of, by its id. That of the chat's own is "". */
  const untold = new Map<string, News>();
  /** The calls before which the documents were looked at. */
  const atWork = new Map<string, { agentId: string; startedAt: number; isAnswered?: boolean }>();
  /** What people write in, as the latest look at everything has found it. */
  let written: FoundFile[] = [];
  let places: readonly Place[] = [];
  let turn: number | undefined;
  let turnStartedAt = 0;
  let isWatching = false;
  const oneByOne = createLimit(1);
  const inTurn = <Answer>(look: (disk: DiskThread) => Promise<Answer>) =>
    oneByOne(() => askDisk(session, look, PATIENCE_MS));

  const isNew = (file: FoundFile) => !found.has(versionOf(file));

  /** Any of those at work may have done it. The chat's own agent answers to the user for all of them. */
  function addNews({ losses, changed = [], open = [] }: Partial<News> & Pick<News, 'losses'>): void {
    for (const agentId of new Set(['', ...[...atWork.values()].map((call) => call.agentId)])) {
      const news = untold.get(agentId) ?? { losses: [], changed: [], open: [] };
      untold.set(agentId, {
        losses: [...news.losses, ...losses],
        changed: [...news.changed, ...changed],
        open: [...news.open, ...open],
      });
    }
  }

  function addOthers(files: readonly FoundFile[]): void {
    for (const { path } of files) others.add(path);
  }

  function takeNews(agentId = ''): string | undefined {
    const news = untold.get(agentId);
    untold.delete(agentId);
    return news && tell(news);
  }

  async function findFiles(disk: DiskThread): Promise<FoundFile[]> {
    const files = await findDocuments(disk, places);
    written = files.filter(isWritten);
    addOthers(files.filter(({ isOpen }) => isOpen));
    return files;
  }

  async function keep(disk: DiskThread, files: readonly FoundFile[], share: number): Promise<void> {
    // What the agent has made may be the user's by now, too, but must take no room from what surely is.
    const ofOthers = files.filter(({ path }) => others.has(path));
    const made = files.filter((file) => !others.has(file.path) && (earlier.has(file.path) || isNew(file)));
    const wanted = [...ofOthers, ...made].filter(
      (file) => !kept.has(versionOf(file)) && file.isHere && file.bytes <= MAX_TOTAL_BYTES,
    );
    if (wanted.length === 0) return;
    const originals = wanted.map((file) => ({ ...file, copies: formerVersionsFolder(session, file.path) }));
    const room = await findRoom(session, kept.values(), share);
    for (const file of await disk.run('copy', { files: originals, room, maxBytes: MAX_BYTES, ms: COPY_MS }))
      kept.set(versionOf(file), file);
  }

  async function keepAll(disk: DiskThread, files: readonly FoundFile[]): Promise<void> {
    const changed = files.filter(({ changedAt }) => changedAt > turnStartedAt - CLOCK_TOLERANCE_MS);
    await keep(disk, changed, SHARE_WITH_CHANGES);
    await keep(disk, files, 1);
  }

  /** Which of the known versions are no more: first those that the call has found, and the latest first. */
  async function findLosses(disk: DiskThread, files: readonly FoundFile[]): Promise<Loss[]> {
    const now = byVersion(files);
    const pathsByContent = new Map(files.map((file) => [contentOf(file), file.path]));
    const paths = new Set(files.map(({ path }) => path));
    const known = new Map<string, FoundFile & { copy?: string }>([
      ...[...found].filter(([, { path }]) => others.has(path)),
      ...kept,
    ]);
    const changed = [...known]
      .filter(([version]) => !now.has(version))
      .sort(
        ([version, one], [otherVersion, other]) =>
          Number(found.has(otherVersion)) - Number(found.has(version)) || other.changedAt - one.changedAt,
      );
    const states = await disk.run(
      'compare',
      changed.map(([, file]) => file),
    );
    const losses: Loss[] = [];
    const unneeded: string[] = [];
    for (const [index, [version, file]] of changed.entries()) {
      if (states[index] === 'there') continue;
      kept.delete(version);
      const { path, copy } = file;
      const isLate = !found.has(version);
      const movedTo = pathsByContent.get(contentOf(file));
      if (movedTo) others.add(movedTo);
      if (movedTo || states[index] !== 'lost') unneeded.push(...(copy ? [copy] : []));
      if (!others.has(path)) continue;
      if (movedTo && paths.has(path)) losses.push({ path, movedTo, isLate });
      else if (!movedTo && states[index] === 'lost') losses.push({ path, copy, isLate });
    }
    for (const [version, file] of kept) {
      if (others.has(file.path) || earlier.has(file.path)) continue;
      kept.delete(version);
      unneeded.push(file.copy);
    }
    found = now;
    await disk.run('drop', unneeded);
    return losses;
  }

  /** Once nothing is at work any more. */
  async function findLastLosses(disk: DiskThread): Promise<Loss[]> {
    const files = await findFiles(disk);
    addOthers(files.filter(isNew));
    const losses = await findLosses(disk, files);
    // Since the last call only the user has changed something, unless one was stopped, or went on in the background.
    if (atWork.size === 0) return [];
    addNews({ losses });
    atWork.clear();
    return losses;
  }

  /** Of a command in the background. Its agent goes on at once, and hears what it has changed. */
  const hasEnded = (callId: string) =>
    session.entries.some(
      (entry) =>
        isTaskNotificationEntry(entry) && entry.originToolUseId === callId && entry.status !== 'stopped',
    );

  /** What is not lost needs no copy until the agent works again. */
  async function dropCopies(disk: DiskThread): Promise<boolean> {
    const isStopped = [...atWork.keys()].some((id) => !hasEnded(id));
    const losses = (await findLastLosses(disk)).filter(({ path }) => earlier.has(path));
    if (isStopped && losses.length > 0) tellUser?.(describeStopped(losses));
    const unneeded = [...kept].slice(0, MAX_DROPPED);
    for (const [version] of unneeded) kept.delete(version);
    await disk.run(
      'drop',
      unneeded.map(([, { copy }]) => copy),
    );
    await dropOldest(disk, session, [copies], []);
    return kept.size === 0;
  }

  /** Others save while a command is at work, too, and commands go on in the background. */
  async function watch(): Promise<void> {
    if (isWatching) return;
    isWatching = true;
    try {
      /** By path, the version that the latest look has seen. */
      const seen = new Map([...found].map(([version, { path }]) => [path, version]));
      let lookedMs = 0;
      /** As many as there were when the oldest went. Until there are others, none is to go. */
      let keptBefore = -1;
      const startedAt = performance.now();
      while (isSessionActive(session) || session.backgroundTasks.length > 0) {
        await sleep(LOOK_EVERY_MS);
        // The agent may wait for its user for hours.
        if (atWork.size === 0 && session.backgroundTasks.length === 0) continue;
        await inTurn(async (disk) => {
          const lookedAt = performance.now();
          // Thousands of scans must not take the time for the few letters and workbooks.
          const isTimeForAll = lookedMs <= FIRST_LOOKS_MS + (lookedAt - startedAt) * MAX_SHARE_OF_TIME;
          const files = isTimeForAll ? await findFiles(disk) : await disk.run('findChanged', written);
          if (isTimeForAll) lookedMs += performance.now() - lookedAt;
          // A script may still be writing what has not lain there since the look before.
          await keepAll(
            disk,
            files.filter((file) => seen.get(file.path) === versionOf(file)),
          );
          for (const file of files) seen.set(file.path, versionOf(file));
          if (kept.size === keptBefore) return;
          const ofFound = [...kept].flatMap(([version, { copy }]) => (found.has(version) ? copy : []));
          // What the call has found goes last, however often its script saves the same document.
          const dropped = new Set(await dropOldest(disk, session, [copies], ofFound));
          for (const [version, { copy }] of kept) if (dropped.has(copy)) kept.delete(version);
          keptBefore = kept.size;
        });
      }
    } finally {
      isWatching = false;
    }
    // What was stopped writes until it has ended.
    await session.agent?.hasLeft;
    // A slow disk may still be at work on them.
    while (!isSessionActive(session) && !(await inTurn(dropCopies))) await sleep(LOOK_EVERY_MS);
  }

  return {
    async beforeCall(call) {
      await inTurn(async (disk) => {
        places = await findPlaces(session, call);
        const files = await findFiles(disk);
        addOthers(files.filter(isNew));
        if (turn !== session.processingGeneration) {
          // Since the turn before, only the user has changed something, unless a command goes on.
          if (atWork.size === 0) await findLosses(disk, files);
          earlier = new Set(files.map(({ path }) => path));
          turnStartedAt = Date.now();
        }
        turn = session.processingGeneration;
        found = byVersion(files);
        atWork.set(call.tool_use_id, { agentId: call.agent_id ?? '', startedAt: Date.now() });
        await keepAll(disk, files);
      });
      watch().catch((error) => sessionLog.warn('Could not watch the documents of a chat:', error));
    },
    async afterCall(call) {
      const answered = atWork.get(call.tool_use_id);
      if (answered) answered.isAnswered = true;
      await inTurn(async (disk) => {
        const files = await findFiles(disk);
        const open = files.filter((file) => file.isOpen && isNew(file));
        const { startedAt = Number.POSITIVE_INFINITY } = atWork.get(call.tool_use_id) ?? {};
        // The user may have put an older one there meanwhile. The agent's own it may have moved.
        const contents = new Set([...found.values()].map(contentOf));
        const isOlder = (file: FoundFile) => file.changedAt < startedAt - CLOCK_TOLERANCE_MS;
        addOthers(files.filter((file) => isNew(file) && isOlder(file) && !contents.has(contentOf(file))));
        const { handedOver } = listKnownFiles(session);
        const changed = files.filter(
          (file) =>
            isNew(file) &&
            handedOver.has(file.path) &&
            !others.has(file.path) &&
            !isNamedBy(session, call, file.path),
        );
        for (const { path } of changed) earlier.add(path);
        const losses = (await findLosses(disk, files)).filter(({ path }) => !isNamedBy(session, call, path));
        addNews({ losses, changed, open });
        // One in the background goes on.
        if (fieldsOf(call.tool_input).run_in_background !== true) atWork.delete(call.tool_use_id);
        // Another may write over what this one has moved or continued.
        if (atWork.size > 0) await keepAll(disk, files);
      });
      return takeNews(call.agent_id);
    },
    async beforeEnd() {
      if (session.backgroundTasks.length === 0) {
        // A call of this turn that has no answer by now was refused, and what has changed since is the user's.
        if (turn === session.processingGeneration)
          for (const [id, { isAnswered }] of atWork) if (!isAnswered) atWork.delete(id);
        if (atWork.size > 0) await inTurn(findLastLosses);
      }
      return takeNews();
    },
  };
}

const guards = new WeakMap<SessionInstance, FileGuard>();

function warnUser(context: SessionContext, session: SessionInstance, message: string): void {
  if (!context.sessions.has(session.id)) return;
  emitOstralNotice(context, session, { message, level: 'warning' });
  context.persistSession(session);
}

/** It outlives the agents of the chat, and knows what they have written. */
export function fileGuardOf(context: SessionContext, session: SessionInstance): FileGuard {
  const guard = guards.get(session) ?? guardFiles(session, (message) => warnUser(context, session, message));
  guards.set(session, guard);
  return guard;
}

/** One for what no chat waits for. */
const ownDisk = new DiskThread();

/** Whether a command or another agent of the latest turn was at work at a time, and never came to its end. */
function wasCutShortAt(entries: readonly SessionEntry[], time: number): boolean {
  const turn = entries.slice(Math.max(0, entries.findLastIndex(isUserMessage)));
  const last = turn.findLast((entry) => entry.type === 'assistant');
  const reported = turn.map((entry) =>
    isTaskNotificationEntry(entry) && entry.status !== 'stopped'
      ? getTaskNotificationTaskId(entry)
      : undefined,
  );
  const blocks = turn.flatMap((entry) =>
    blocksOf(entry).map((block) => ({
      block,
      at: new Date(entry.timestamp ?? 0).getTime(),
      isOfLastStep: entry.type === 'assistant' && entry.message.id === last?.message.id,
    })),
  );
  return blocks.some(({ block: call, at: startedAt, isOfLastStep }) => {
    if (call.type !== 'tool_use' || time < startedAt) return false;
    if (!SCRIPT_TOOLS.has(call.name) && !isSubagentTool(call.name)) return false;
    return blocks.every(({ block, at: endedAt }) => {
      if (block.type !== 'tool_result' || block.tool_use_id !== call.id) return true;
      const task = parseBackgroundTaskReceiptText(toolResultText(block));
      if (task) return !reported.includes(task.id);
      // The engine writes one of its own for what it has to stop, unless it is killed itself.
      return isOfLastStep && block.is_error === true && time <= endedAt + CLOCK_TOLERANCE_MS;
    });
  });
}

/** Of a turn that the application ended in, as of one that was stopped. */
async function tellOfCutShort(
  context: SessionContext,
  session: SessionInstance,
  losses: LostVersion[],
): Promise<void> {
  const run = context.store.readSessionSidecar(session.workspace.rootPath, session.id)?.turnOfRun;
  if (!run || losses.length === 0) return;
  await context.ensureMessagesLoaded(session);
  // The user may have gone on already.
  if (session.entries.at(-1)?.uuid !== run) return;
  const cutShort = losses.filter(({ changedAt }) => wasCutShortAt(session.entries, changedAt));
  if (cutShort.length > 0) warnUser(context, session, describeStopped(cutShort));
}

/** Those of turns that the application ended in. A chat that works again by now drops them with its others. */
export async function dropUnneededCopies(context: SessionContext): Promise<void> {
  const sessions = context.sessions.list();
  for (const [rootPath, chats] of Map.groupBy(sessions, ({ workspace }) => workspace.rootPath)) {
    // Few of thousands have any.
    const withCopies = new Set(await readdir(getAllFormerVersionsPath(rootPath)).catch(() => []));
    for (const session of chats.filter(({ id }) => withCopies.has(id))) {
      if (isSessionActive(session)) continue;
      const losses = await ownDisk.run('dropUnneeded', getFormerVersionsPath(rootPath, session.id));
      await tellOfCutShort(context, session, losses);
    }
  }
}

/**
 * The user's documents as they were outlast the runs that the application clears away. Those of all such runs in the
 * workspace are held down together, since each run leaves some.
 */
export async function dropOldestOfCleared(session: SessionInstance): Promise<void> {
  const { rootPath } = session.workspace;
  const all = getAllFormerVersionsPath(rootPath);
  const names = await readdir(all).catch(() => []);
  const chats = new Set(listSessionFolders(rootPath));
  const cleared = names.filter((name) => !chats.has(name)).map((name) => join(all, name));
  await dropOldest(ownDisk, session, cleared, []);
  // Only those that are empty go.
  for (const folder of cleared) await rmdir(folder).catch(() => {});
}
