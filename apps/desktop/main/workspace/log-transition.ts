/*
 * Writes a workspace transition to the log as one line, with its attributes as JSON.
 */
import { ipcLog } from '@ostral/shared/logging/logger';

export function logTransition(kind: string, attributes: object): void {
  ipcLog.info(`[workspace-transition] ${kind} ${JSON.stringify(attributes)}`);
}
