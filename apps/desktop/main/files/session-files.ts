/*
 * Builds the list of files that belong to one session from two records: the sidecar, which holds
 * the user's attachments, and the engine's transcript, which holds the agent's tool calls. The
 * transcript is read first, because finding the sidecar needs its entries, and the two are then
 * merged into the entries that both collectors walk. Attachments come first in the list, then what
 * the agent presented, then files it wrote and pictures it made that were not presented. Failed
 * calls are left out of the presented and written files, and repeats collapse into the latest one.
 */
import { basename } from 'node:path';
import {
  attachmentTypeFromPath,
  isDeliverablePath,
  mimeTypeFromPath,
} from '@ostral/core/files/listed-file-types';
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { fieldsOf, firstNonBlankString, recordsOf, textOf } from '@ostral/core/json/loose-values';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf, failedCallIds } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { parseSessionFileRef, type SessionFileRef } from '@ostral/core/transcript/session-file-ref';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import { parseWorkResultToolCall, type WorkResultArtifact } from '@ostral/core/work-results/work-result';
import { recognizeWorkResultLink } from '@ostral/core/work-results/work-result-link';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { sessionPersistenceQueue } from '@ostral/shared/sessions/persistence-queue';
import { expandStoredPath } from '@ostral/shared/sessions/session-metadata';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';
import { hydrateOstralTranscript } from '@ostral/shared/sessions/transcript/hydrate-transcript';
import { findOwnResults } from '../sessions/store/own-results';
import { readSdkTranscript } from '../sessions/store/recovery/recover-binding';
import { SidecarStore } from '../sessions/store/sidecar-store';

/** A listed file without the fields that describe its session. */
export type SessionFile = Omit<
  WorkspaceFileItem,
  'sessionId' | 'sessionName' | 'sessionPreview' | 'projectId'
>;

interface Source {
  sessionId: string;
  sessionPath: string;
  /** Where the relative paths of the engine's calls begin. */
  engineCwd: string;
  /** The session's last activity, which stands in for a time that is not recorded. */
  stamp: number;
}

/**
 * A missing timestamp falls back to `stamp` through `??`. One that cannot be parsed gives NaN,
 * which `||` replaces with `stamp` too, so the result can be sorted as a number.
 */
const timeOf = (entry: SessionEntry | undefined, stamp: number) =>
  new Date(entry?.timestamp ?? stamp).getTime() || stamp;

interface ToolCall extends ToolUseBlock {
  time: number;
}

/**
 * Maps each writing tool to the input field that holds its path. A tool that is not listed here
 * adds nothing to the written files.
 */
const WRITTEN_PATH_FIELDS = new Map([
  ['Write', 'file_path'],
  ['Edit', 'file_path'],
  ['NotebookEdit', 'notebook_path'],
]);

const PICTURE_TOOLS = new Set(['mcp__session__generate_image', 'mcp__session__edit_image']);

/**
 * An absent ref is parsed as empty text, so callers can pass an optional field directly. A failed
 * parse gives undefined, which `withoutUndefined` then drops from the item.
 */
function asSessionRef(text = ''): SessionFileRef | undefined {
  const parsed = parseSessionFileRef(text);
  return parsed.ok ? parsed.ref : undefined;
}

/**
 * Presented files, written files and pictures all start from this, so they share the source
 * `work_result_file`. What tells them apart is the middle part of the id that the caller adds,
 * such as `agent_write` or `picture`.
 */
function describePath(path: string) {
  return {
    source: 'work_result_file',
    name: basename(path),
    mimeType: mimeTypeFromPath(path),
    attachmentType: attachmentTypeFromPath(path),
    storedPath: path,
  } as const;
}

function collectAttachedFiles(
  sidecar: OstralSidecar | null,
  entries: readonly SessionEntry[],
  { sessionId, stamp }: Source,
): SessionFile[] {
  // Attachments are stored under the uuid of their message, and the message has the time. If its
  // uuid is not among the entries, `timeOf` receives undefined and the attachment gets the
  // session's stamp.
  const messages = new Map(entries.map((entry) => [entry.uuid, entry]));
  const attachments = Object.entries(sidecar?.entryExtensionsByUuid ?? {}).flatMap(([uuid, extension]) => {
    const attachedAt = timeOf(messages.get(uuid), stamp);
    return (extension.ostralUserPresentation?.attachments ?? []).map((file) => ({ ...file, attachedAt }));
  });
  // A message that was sent anew has them once more.
  const byId = new Map(attachments.map((attachment) => [attachment.id, attachment]));
  return [...byId.values()].map(
    ({ id, type, name, mimeType, size, storedPath, originalPath, ref, markdownPath, attachedAt }) => ({
      id: `${sessionId}:attached:${id}`,
      source: 'attached',
      name,
      mimeType,
      attachmentType: type,
      size,
      storedPath,
      ...withoutUndefined({ originalPath, sessionRef: asSessionRef(ref), markdownPath }),
      attachedAt,
    }),
  );
}

function toolCallsOf(entry: SessionEntry, stamp: number): ToolCall[] {
  if (entry.type !== 'assistant') return [];
  const time = timeOf(entry, stamp);
  // Results refer to calls by id, so each call needs a string here. Without one, the entry's time
  // in digits takes its place.
  return blocksOf(entry)
    .filter((block) => block.type === 'tool_use')
    .map((block) => ({ ...block, id: typeof block.id === 'string' ? block.id : String(time), time }));
}

/**
 * Turns a hand-over into a listed file or link. The order of the spreads matters for a file:
 * `describePath` sets a name from the stored path, and the `name` below it must come later to win.
 * With no title, a file stored as `a1.pdf` whose original was `/w/report.pdf` is listed as
 * `report.pdf`.
 */
function buildWorkResultFile(
  result: WorkResultArtifact,
  call: ToolCall,
  { sessionId, sessionPath }: Source,
): SessionFile {
  const { title, summary } = result;
  const common = { ...withoutUndefined({ title, summary }), attachedAt: call.time };
  if (result.variant === 'link') {
    const { serviceLabel } = recognizeWorkResultLink(result.url);
    return {
      ...common,
      id: `${sessionId}:work_result_link:${call.id}`,
      source: 'work_result_link',
      name: title ?? serviceLabel,
      mimeType: 'text/uri-list',
      attachmentType: 'unknown',
      url: result.url,
      serviceLabel,
    };
  }
  const sessionRef = asSessionRef(result.filePath);
  // A parsed session ref is preferred to the raw text, and either is expanded against the
  // session's folder, not against `engineCwd` as written paths are.
  const file = describePath(expandPath(sessionRef ?? result.filePath, sessionPath));
  return {
    ...common,
    ...file,
    id: `${sessionId}:work_result_file:${call.id}`,
    name: title ?? basename(result.originalPath ?? file.name),
    ...withoutUndefined({ originalPath: result.originalPath, sessionRef }),
  };
}

function pickWrittenFilePath({ name, input }: ToolCall): string | undefined {
  const field = WRITTEN_PATH_FIELDS.get(name);
  // The input comes from the transcript unchecked, so it may be absent or hold something other
  // than text. Both cases end as undefined, as does a path that does not count as deliverable.
  const path = field && input?.[field];
  return typeof path === 'string' && isDeliverablePath(path) ? path : undefined;
}

/** What the image service made. Its tools answer with the block that shows the pictures. */
function collectPictures(entries: readonly SessionEntry[], { sessionId, stamp }: Source): SessionFile[] {
  // Results carry only the id of their call, so the picture calls are indexed first and each
  // result is matched to one. The time of a picture is that of the call, not of the result.
  const calls = new Map(
    entries
      .flatMap((entry) => toolCallsOf(entry, stamp))
      .filter(({ name }) => PICTURE_TOOLS.has(name))
      .map((call) => [call.id, call]),
  );
  return entries.flatMap(blocksOf).flatMap((block) => {
    const call = block.type === 'tool_result' && calls.get(block.tool_use_id);
    if (!call) return [];
    // The dot does not match a line break, so the JSON must fill exactly one line of the block. An
    // answer without such a block leaves `json` empty.
    const [, json = ''] = /```image-preview\n(.+)\n```/.exec(toolResultText(block)) ?? [];
    const preview = fieldsOf(tryParseJson(json));
    // A preview can hold one picture itself, several in `items`, or both. Entries without `src` go
    // before the index is given: a preview with no `src` of its own and two items yields indexes 0
    // and 1. The title "Cats" with the label "left" gives the name "Cats, left".
    return [preview, ...recordsOf(preview.items)]
      .filter(({ src }) => textOf(src))
      .map(({ src, label }, index) => {
        const file = describePath(textOf(src));
        const title = firstNonBlankString(preview.title) ?? file.name;
        return {
          ...file,
          id: `${sessionId}:picture:${call.id}:${index}`,
          name: [title, textOf(label)].filter(Boolean).join(', '),
          attachedAt: call.time,
        };
      });
  });
}

function collectAgentFiles(entries: readonly SessionEntry[], source: Source): SessionFile[] {
  // Each correction is handed over again. The earlier hand-overs lead to the same file, and would pass for its former versions.
  const presented = new Map<string | undefined, SessionFile>();
  // Keyed by expanded path, so a file written and then edited three times is listed once, with the
  // id and time of the last call. A Map keeps a key where it was first set, so the file holds the
  // position of its first write.
  const written = new Map<string, SessionFile>();
  const failed = failedCallIds(entries);
  for (const call of entries.flatMap((entry) => toolCallsOf(entry, source.stamp))) {
    if (failed.has(call.id)) continue;
    const result = parseWorkResultToolCall(call.name, call.input);
    const file = result && buildWorkResultFile(result, call, source);
    // The original path goes before the stored one in the key, so hand-overs of the same original
    // replace each other even if their stored paths differ.
    if (file) presented.set(file.url ?? file.originalPath ?? file.storedPath, file);
    const writtenPath = pickWrittenFilePath(call);
    const path = writtenPath && expandPath(writtenPath, source.engineCwd);
    if (path)
      written.set(path, {
        ...describePath(path),
        id: `${source.sessionId}:agent_write:${call.id}`,
        attachedAt: call.time,
      });
  }
  // Holds every path under which a presented file is known. If the agent writes `/w/report.md` and
  // hands it over from a stored copy, the original path matches the written entry, which is then
  // dropped. The undefined values collected here match nothing, since written files and pictures
  // have a stored path.
  const declared = new Set(
    [...presented.values()].flatMap(({ sessionRef, storedPath, originalPath }) => [
      sessionRef,
      storedPath,
      originalPath,
    ]),
  );
  const others = [...written.values(), ...collectPictures(entries, source)];
  return [...presented.values(), ...others.filter(({ storedPath }) => !declared.has(storedPath))];
}

/** What the user attached to one session, then what the agent presented or wrote in it. */
export async function collectSessionFiles(
  workspaceRootPath: string,
  sessionId: string,
  stamp: number,
): Promise<SessionFile[]> {
  const sessionPath = getSessionPath(workspaceRootPath, sessionId);
  // A transcript that cannot be read counts as empty, so the sidecar is still looked up and its
  // attachments can be listed.
  const engineEntries = await readSdkTranscript(sessionPath).catch(() => []);
  const address = { workspaceRootPath, sessionId };
  const sidecar = await findOwnResults(new SidecarStore(sessionPersistenceQueue), address, engineEntries);
  const entries = hydrateOstralTranscript(engineEntries, sidecar);
  const engineCwd = expandStoredPath(sidecar?.sdkCwd) ?? sessionPath;
  const source = { sessionId, sessionPath, engineCwd, stamp };
  return [...collectAttachedFiles(sidecar, entries, source), ...collectAgentFiles(entries, source)];
}
