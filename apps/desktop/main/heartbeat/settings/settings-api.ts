import {
  HEARTBEAT_SETTINGS_PATH,
  type HeartbeatSettings,
  type HeartbeatSettingsWrite,
  heartbeatSettingsSchema,
  type VersionedHeartbeatChoices,
} from '@ostral/core/heartbeat/heartbeat-settings';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { jsonRequest } from '../../backend/api-client';
import { readBackendEnvelope } from '../../backend/backend-envelope';

const QUOTED_BODY_LENGTH = 500;

type ReplyError = { code: string; message: string };

export type SettingsFailure =
  /** The status was not a success. `body` is only its beginning. */
  | { kind: 'http_error'; status: number; body: string; error: ReplyError | undefined }
  /** The status was a success, but the envelope was not. */
  | { kind: 'envelope_error'; status: number; error: ReplyError };

export type SettingsReply = { kind: 'ok'; status: number; settings: HeartbeatSettings } | SettingsFailure;

export const isConflict = ({ status }: SettingsReply) => status === 409;

async function readReply(response: Response): Promise<SettingsReply> {
  const { status } = response;
  const body = response.ok
    ? ''
    : await response
        .clone()
        .text()
        .catch(() => '');
  const envelope = await readBackendEnvelope(response, heartbeatSettingsSchema);
  if (!response.ok) {
    const error = envelope.ok ? undefined : envelope.error;
    return { kind: 'http_error', status, body: body.slice(0, QUOTED_BODY_LENGTH), error };
  }
  return envelope.ok
    ? { kind: 'ok', status, settings: envelope.data }
    : { kind: 'envelope_error', status, error: envelope.error };
}

/** Like `putHeartbeatSettings`, it throws only when there is no answer: without a sign-in or a network. */
export async function getHeartbeatSettings(backendFetch: BackendFetch): Promise<SettingsReply> {
  return readReply(await backendFetch(HEARTBEAT_SETTINGS_PATH));
}

/** Stores the choices, unless the backend has moved on from their `updatedAt`. */
export async function putHeartbeatSettings(
  backendFetch: BackendFetch,
  { global, workspaceIds, workspaceOverrides, introSeen, updatedAt }: VersionedHeartbeatChoices,
): Promise<SettingsReply> {
  const write: HeartbeatSettingsWrite = {
    global,
    workspaceIds,
    workspaceOverrides,
    introSeen,
    expectedUpdatedAt: updatedAt ?? null,
  };
  return readReply(await backendFetch(HEARTBEAT_SETTINGS_PATH, jsonRequest('PUT', write)));
}
