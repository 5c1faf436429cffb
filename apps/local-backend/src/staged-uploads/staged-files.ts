import { randomBytes } from 'node:crypto';
import { createWriteStream, mkdirSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { BackendContext } from '../family';
import { ApiError, notFound } from '../http/api-error';

const LIFETIME_MS = 60 * 60 * 1000;

export const STAGED_UPLOADS_TABLE = `
  CREATE TABLE staged_uploads (
    id TEXT PRIMARY KEY,
    upload_token TEXT NOT NULL UNIQUE,
    download_token TEXT NOT NULL UNIQUE,
    file_name TEXT NOT NULL,
    mime_type TEXT NOT NULL,
    size_bytes INTEGER NOT NULL,
    state TEXT NOT NULL CHECK (state IN ('open', 'receiving', 'ready')),
    expires_at INTEGER NOT NULL
  )`;

interface FileFacts {
  fileName: string;
  mimeType: string;
  sizeBytes: number;
}

const newToken = () => randomBytes(24).toString('hex');

/** Files that wait an hour to be fetched. Whoever knows a slot's random token may fill it once, or read it. */
export class StagedFiles {
  constructor(private readonly context: Pick<BackendContext, 'db' | 'dataDir'>) {}

  open({ fileName, mimeType, sizeBytes }: FileFacts) {
    const slot = { id: newToken(), uploadToken: newToken(), downloadToken: newToken() };
    mkdirSync(this.pathOf(''), { recursive: true, mode: 0o700 });
    this.context.db.run(
      "INSERT INTO staged_uploads VALUES (?, ?, ?, ?, ?, ?, 'open', ?)",
      slot.id,
      slot.uploadToken,
      slot.downloadToken,
      fileName,
      mimeType,
      sizeBytes,
      Date.now() + LIFETIME_MS,
    );
    return slot;
  }

  /** Keeps the bytes only when there are exactly as many as were announced. */
  async receive(uploadToken: string, body: AsyncIterable<Uint8Array> | Uint8Array[]): Promise<void> {
    const { db } = this.context;
    const slot = db.get<{ id: string; sizeBytes: number }>(
      `UPDATE staged_uploads SET state = 'receiving' WHERE upload_token = ? AND state = 'open' AND expires_at > ?
       RETURNING id, size_bytes AS sizeBytes`,
      uploadToken,
      Date.now(),
    );
    if (!slot) throw notFound('The upload slot');
    const path = this.pathOf(slot.id);
    try {
      await pipeline(exactly(slot.sizeBytes, body), createWriteStream(path, { mode: 0o600 }));
    } catch (error) {
      await rm(path, { force: true });
      throw error;
    }
    db.run("UPDATE staged_uploads SET state = 'ready' WHERE id = ?", slot.id);
  }

  find(downloadToken: string): FileFacts & { path: string } {
    const file = this.context.db.get<FileFacts & { id: string }>(
      `SELECT id, file_name AS fileName, mime_type AS mimeType, size_bytes AS sizeBytes FROM staged_uploads
       WHERE download_token = ? AND state = 'ready' AND expires_at > ?`,
      downloadToken,
      Date.now(),
    );
    if (!file) throw notFound('The staged file');
    return { ...file, path: this.pathOf(file.id) };
  }

  removeExpired(): void {
    const { db } = this.context;
    for (const { id } of db.all<{ id: string }>(
      'SELECT id FROM staged_uploads WHERE expires_at <= ?',
      Date.now(),
    )) {
      try {
        rmSync(this.pathOf(id), { force: true });
      } catch {
        // Windows keeps a file that is still being read. It is no longer served, and goes at the next sweep.
        continue;
      }
      db.run('DELETE FROM staged_uploads WHERE id = ?', id);
    }
  }

  private pathOf(id: string): string {
    return join(this.context.dataDir, 'staged-uploads', id);
  }
}

async function* exactly(size: number, chunks: AsyncIterable<Uint8Array> | Uint8Array[]) {
  let received = 0;
  for await (const chunk of chunks) {
    received += chunk.length;
    if (received > size) break;
    yield chunk;
  }
  if (received !== size) throw new ApiError(400, 'invalid_request', `The slot takes exactly ${size} bytes.`);
}
