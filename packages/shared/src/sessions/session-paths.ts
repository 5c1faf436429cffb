import { mkdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { SESSION_FILE_REF_PREFIXES } from '@ostral/core/transcript/session-file-ref';
import { getWorkspaceSessionsPath } from '../workspaces/workspace-paths';
import { sanitizeSessionId } from './session-id';

export const OSTRAL_SIDECAR_FILENAME = 'session.ostral.json';
export const LEGACY_SESSION_RECORD_FILENAME = 'session.record.json';
export const LEGACY_SESSION_JSONL_FILENAME = 'session.jsonl';

export function ensureSessionsDir(workspaceRootPath: string): string {
  const sessionsDir = getWorkspaceSessionsPath(workspaceRootPath);
  mkdirSync(sessionsDir, { recursive: true });
  return sessionsDir;
}

/** Always a direct child of the sessions folder, because a session is deleted by removing this path whole. */
export function getSessionPath(workspaceRootPath: string, sessionId: string): string {
  const name = sanitizeSessionId(sessionId);
  if (name === '' || name === '.' || name === '..')
    throw new Error('Security Error: Invalid session ID format');
  return join(getWorkspaceSessionsPath(workspaceRootPath), name);
}

/** Not in the session's folder, where the agent works: a search or a script there would take a copy for the file as it is. */
const copiesIn = (folder: string) => (workspaceRootPath: string, sessionId: string) =>
  join(workspaceRootPath, folder, basename(getSessionPath(workspaceRootPath, sessionId)));

const FORMER_VERSIONS = 'former-versions';
export const getFormerVersionsPath = copiesIn(FORMER_VERSIONS);
/** Holds a folder for each chat that has any. */
export const getAllFormerVersionsPath = (workspaceRootPath: string) =>
  join(workspaceRootPath, FORMER_VERSIONS);
export const getOpenedAttachmentsPath = copiesIn('opened-attachments');
export const getTableFilesPath = copiesIn('table-files');

/** Creates what is missing of the session folder and its file folders. */
export function ensureSessionDir(workspaceRootPath: string, sessionId: string): string {
  const sessionDir = getSessionPath(workspaceRootPath, sessionId);
  ensureSessionsDir(workspaceRootPath);
  for (const folder of SESSION_FILE_REF_PREFIXES) mkdirSync(join(sessionDir, folder), { recursive: true });
  return sessionDir;
}

const inSession = (name: string) => (workspaceRootPath: string, sessionId: string) =>
  join(getSessionPath(workspaceRootPath, sessionId), name);

export const ostralSidecarPath = inSession(OSTRAL_SIDECAR_FILENAME);
export const getLegacySessionFilePath = inSession(LEGACY_SESSION_JSONL_FILENAME);
export const getSessionPlansPath = inSession('plans');
export const getSessionDataPath = inSession('data');
export const getSessionDownloadsPath = inSession('downloads');
