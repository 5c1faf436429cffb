import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { z } from 'zod';
import { getConfigDir } from './config-dir';
import { readSettingsFile, writeSettingsFile } from './settings-file';

const INDEX = 'index.json';

/** What is told of a file on an unsent message. Its content lies beside the list, under the name `keptAs`. */
export const keptFileSchema = z.object({
  type: z.enum(['image', 'pdf', 'office', 'text']),
  path: z.string(),
  name: z.string(),
  mimeType: z.string(),
  size: z.number(),
  modifiedAt: z.number().optional(),
  thumbnailBase64: z.string().optional(),
  keptAs: z.uuid(),
}) satisfies z.ZodType<FileAttachment>;

export type KeptFile = z.infer<typeof keptFileSchema>;

const indexSchema = z.record(z.string(), z.array(keptFileSchema));

const pathOf = (name: string) => join(getConfigDir(), 'draft-files', name);

/** By session id, the files that were on its unsent messages since the start. Those of sent ones are still there. */
const written = new Map<string, Set<string>>();

/** By session id. */
export function getAllDraftFiles(): Record<string, KeptFile[]> {
  return indexSchema.safeParse(readSettingsFile(pathOf(INDEX))).data ?? {};
}

export async function writeDraftFile(content: Uint8Array | string): Promise<string> {
  const keptAs = randomUUID();
  await mkdir(pathOf(''), { recursive: true });
  await writeFile(pathOf(keptAs), content, { mode: 0o600 });
  return keptAs;
}

export function readDraftFile(keptAs: string): Promise<Buffer> {
  return readFile(pathOf(keptAs));
}

/** The content of a file that is taken off stays until the next start: a message that is refused comes back with it. */
export function setDraftFiles(sessionId: string, files: readonly KeptFile[]): void {
  const { [sessionId]: before, ...others } = getAllDraftFiles();
  if (!before && files.length === 0) return;
  const names = [...(before ?? []), ...files].map(({ keptAs }) => keptAs);
  written.set(sessionId, new Set([...(written.get(sessionId) ?? []), ...names]));
  const index = files.length > 0 ? { ...others, [sessionId]: files } : others;
  writeSettingsFile(pathOf(INDEX), index, (content) => indexSchema.safeParse(content).success, {
    flush: false,
  });
}

function usedNames(): string[] {
  return Object.values(getAllDraftFiles()).flatMap((files) => files.map(({ keptAs }) => keptAs));
}

/** With the chat that they were for, unless they are on the message of another one by now. */
export async function deleteDraftFiles(sessionId: string): Promise<void> {
  setDraftFiles(sessionId, []);
  const used = usedNames();
  const names = [...(written.get(sessionId) ?? [])].filter((name) => !used.includes(name));
  written.delete(sessionId);
  await Promise.all(names.map((name) => rm(pathOf(name), { force: true })));
}

/** For the start, when no window has one that is on no message. */
export async function deleteUnusedDraftFiles(): Promise<void> {
  if (existsSync(pathOf(INDEX)) && !indexSchema.safeParse(readSettingsFile(pathOf(INDEX))).success) return;
  const used = usedNames();
  const names = await readdir(pathOf('')).catch(() => []);
  const unused = names.filter((name) => z.uuid().safeParse(name).success && !used.includes(name));
  await Promise.all(unused.map((name) => rm(pathOf(name), { force: true })));
}
