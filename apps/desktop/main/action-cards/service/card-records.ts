import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { lenientList } from '@ostral/core/json/lenient';
import type { ActionCardId } from '@ostral/ids/kinds';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { readJsonFileSync } from '@ostral/shared/files/read-json';
import { setAside } from '@ostral/shared/files/set-aside';
import { z } from 'zod';
import { warn } from './service-log';

/** What the backend does not know of some cards, one record for each. Kept on disk, since cards wait for days. */
export class CardRecords<CardRecord extends { id: ActionCardId }> {
  private readonly path: string;
  private readonly byCard: Map<ActionCardId, CardRecord>;

  /** The file holds the records as a list of that name. */
  constructor(
    fileName: string,
    private readonly listName: string,
    recordSchema: z.ZodType<CardRecord>,
  ) {
    this.path = join(getConfigDir(), fileName);
    this.byCard = new Map(this.read(recordSchema).map((record) => [record.id, record]));
  }

  get(id: ActionCardId): CardRecord | undefined {
    return this.byCard.get(id);
  }

  list(): CardRecord[] {
    return [...this.byCard.values()];
  }

  keep(record: CardRecord): void {
    this.byCard.set(record.id, record);
    this.write();
  }

  forget(id: ActionCardId): void {
    if (this.byCard.delete(id)) this.write();
  }

  private read(recordSchema: z.ZodType<CardRecord>): CardRecord[] {
    if (!existsSync(this.path)) return [];
    try {
      const file = z.record(z.string(), z.unknown()).parse(readJsonFileSync(this.path));
      return lenientList(recordSchema).parse(file[this.listName]);
    } catch {
      setAside(this.path);
      return [];
    }
  }

  /** A full disk must not fail the send or the edit. This run still knows. */
  private write(): void {
    try {
      if (this.byCard.size === 0) rmSync(this.path, { force: true });
      else atomicWriteJsonSync(this.path, { [this.listName]: this.list() }, { mode: 0o600, flush: true });
    } catch (error) {
      warn(`the ${this.listName} could not be kept on disk`, { message: toErrorMessage(error) });
    }
  }
}
