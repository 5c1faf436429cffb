/*
 * Gives tests a real persistence service over a temporary workspace, and puts engine transcripts
 * under the SDK config folder for that service to read.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { Workspace } from '@ostral/core/config/stored-config';
import { getOstralSdkConfigDir } from '@ostral/shared/agent/launch/sdk-config';
import type { CreateStoredSessionOptions } from '@ostral/shared/sessions/create-session';
import { sdkProjectKeyFromCwd } from '@ostral/shared/sessions/engine/sdk-session-store';
import { writeRecords } from '@ostral/shared/sessions/entries.fixture';
import { listSessions } from '@ostral/shared/sessions/storage';
import { tempDir } from '@ostral/testkit/temp-dir';
import { onTestFinished } from 'vitest';
import { buildNewSessionInstance, buildSessionInstanceFromMetadata } from '../build-session-instance';
import type { SessionInstance } from '../session-instance';
import { SessionPersistenceService } from './session-persistence-service';
import type { ToolDisplayDeps } from './transcript-loader';

/** A workspace with a service over it; `restart` forgets everything that is not on disk. */
export function setUpStore(deps: ToolDisplayDeps = {}) {
  const workspace: Workspace = { id: 'w', name: 'Work', rootPath: tempDir(), createdAt: 0 };
  const service = new SessionPersistenceService({ ...deps, getWorkspaces: () => [workspace] });
  // The service is built without a queue of its own, so it uses the one shared by the module, and
  // writes left waiting would outlast the test. The hook needs a running test, so `setUpStore`
  // must be called inside one.
  onTestFinished(() => service.flushAllSessions());
  return {
    workspace,
    service,
    async create(options?: CreateStoredSessionOptions): Promise<SessionInstance> {
      const record = await service.createSession(workspace.rootPath, options);
      return buildNewSessionInstance(workspace, record, { connectionBinding: { kind: 'inherited' } });
    },
    async restart(session: SessionInstance): Promise<SessionInstance> {
      // The flush comes first because the new instance is built from listed metadata. The service
      // itself stays, and so does its run id. The session must belong to this workspace, or
      // nothing is found.
      await service.flushAllSessions();
      return listSessions(workspace.rootPath)
        .map((metadata) => buildSessionInstanceFromMetadata(workspace, metadata, undefined))
        .find(({ id }) => id === session.id)!;
    },
  };
}

/** Puts rows where the engine would keep them, and returns the engine session id. */
export function writeEngineTranscript(cwd: string, rows: readonly object[]): string {
  // Each call makes a new id and so a new file. The folder follows from `cwd`, so a session finds
  // these rows only when it is bound to both this id and the same `cwd`.
  const sdkSessionId = randomUUID();
  writeRecords(
    join(getOstralSdkConfigDir(), 'projects', sdkProjectKeyFromCwd(cwd), `${sdkSessionId}.jsonl`),
    ...rows,
  );
  return sdkSessionId;
}
