import { type FSWatcher, watch } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { SessionFileNode } from '@ostral/contract/rpc/session';
import { ipcLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';

const QUIET_MS = 100;

/** The application's own records, with their temporary files. They change at every turn and are not the user's. */
const BOOKKEEPING = /^session\.(jsonl|ostral\.json|migrations\.jsonl)/;

const isHidden = (name: string) => name.startsWith('.') || BOOKKEEPING.test(name);

/** Folders first, each group by name. Empty folders are left out. */
export async function scanSessionFolder(dir: string): Promise<SessionFileNode[]> {
  const nodes: SessionFileNode[] = [];
  for (const entry of await readdir(dir, { withFileTypes: true })) {
    const { name } = entry;
    if (isHidden(name)) continue;
    const path = join(dir, name);
    if (entry.isDirectory()) {
      const children = await scanSessionFolder(path);
      if (children.length > 0) nodes.push({ name, path, type: 'directory', children });
    } else {
      nodes.push({ name, path, type: 'file', size: (await stat(path)).size });
    }
  }
  return nodes.sort(
    (a, b) => Number(a.type === 'file') - Number(b.type === 'file') || a.name.localeCompare(b.name),
  );
}

/** Watches one session's folder at a time, and reports a burst of changes once. */
export class SessionFolderWatch {
  private watcher: FSWatcher | undefined;
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly onChange: (sessionId: string) => void) {}

  start(sessionId: string, dir: string): void {
    this.stop();
    const report = (error: unknown) => {
      ipcLog.error('Failed to start session file watcher:', error);
      recordError(error, { 'error.type': 'session_file_watcher_failed' });
    };
    try {
      this.watcher = watch(dir, { recursive: true, persistent: false }, (_event, name) => {
        if (name && isHidden(name)) return;
        clearTimeout(this.timer);
        this.timer = setTimeout(() => this.onChange(sessionId), QUIET_MS);
      }).on('error', report);
    } catch (error) {
      report(error);
    }
  }

  stop(): void {
    this.watcher?.close();
    this.watcher = undefined;
    clearTimeout(this.timer);
  }
}
