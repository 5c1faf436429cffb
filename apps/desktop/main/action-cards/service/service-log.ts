import { ActionCardId } from '@ostral/ids/kinds';
import { mainLog } from '@ostral/shared/logging/logger';

type Details = Record<string, unknown> & { id?: ActionCardId };

/** The backend knows cards by their bare UUID, so the log does too. */
function withBareId({ id, ...rest }: Details) {
  return id ? { id: ActionCardId.uuid(id), ...rest } : rest;
}

export function warn(message: string, details: Details): void {
  mainLog.warn(`[action-card-service] ${message}`, withBareId(details));
}

export function info(message: string, details: Details): void {
  mainLog.info(`[action-card-service] ${message}`, withBareId(details));
}
