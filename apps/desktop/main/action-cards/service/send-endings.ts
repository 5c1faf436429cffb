import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { statusChangedPayload } from '@ostral/action-cards-core/events';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { lenientList } from '@ostral/core/json/lenient';
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { readJsonFileSync } from '@ostral/shared/files/read-json';
import { setAside } from '@ostral/shared/files/set-aside';
import { z } from 'zod';
import { warn } from './service-log';

const sendEnding = z.object({
  id: ActionCardId.schema,
  workspaceId: WorkspaceId.schema,
  payload: statusChangedPayload,
  /** By which the agent can follow a call that was placed. */
  callId: z.string().optional(),
});
const endingsFile = z.object({ endings: lenientList(sendEnding) });

export type SendEnding = z.output<typeof sendEnding>;

/**
 * How sends ended, until the backend and the session know: to tell them, and to refuse a second send. Kept on disk, since
 * after a restart nobody else could tell whether a message has gone out.
 */
export class SendEndings {
  private readonly path = join(getConfigDir(), 'unrecorded-sends.json');
  private readonly byCard = new Map(this.read().map((ending) => [ending.id, ending]));

  has(id: ActionCardId): boolean {
    return this.byCard.has(id);
  }

  isSent(id: ActionCardId): boolean {
    return this.byCard.get(id)?.payload.status === 'executed';
  }

  list(): SendEnding[] {
    return [...this.byCard.values()];
  }

  keep(ending: SendEnding): void {
    this.byCard.set(ending.id, ending);
    this.write();
  }

  forget(id: ActionCardId): void {
    if (this.byCard.delete(id)) this.write();
  }

  private read(): SendEnding[] {
    if (!existsSync(this.path)) return [];
    try {
      return endingsFile.parse(readJsonFileSync(this.path)).endings;
    } catch {
      setAside(this.path);
      return [];
    }
  }

  /** A full disk must not fail the send. This run still knows how it ended. */
  private write(): void {
    try {
      if (this.byCard.size === 0) rmSync(this.path, { force: true });
      else atomicWriteJsonSync(this.path, { endings: this.list() }, { mode: 0o600, flush: true });
    } catch (error) {
      warn('the endings of sends could not be kept on disk', { message: toErrorMessage(error) });
    }
  }
}
