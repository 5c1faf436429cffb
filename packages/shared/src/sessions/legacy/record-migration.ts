/*
 * Builds a sidecar from the older JSON record and hands it back to the caller. The record is read
 * and converted before the disk is changed; then the sidecar path is cleared, the new file written
 * and the journal line added. Null covers a missing record, content that is no object and a failed
 * write alike.
 */
import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { pickDefined } from '@ostral/core/records/pick';
import { readJsonFileSync } from '../../files/read-json';
import { setAside } from '../../files/set-aside';
import {
  getSessionPath,
  LEGACY_SESSION_RECORD_FILENAME,
  OSTRAL_SIDECAR_FILENAME,
  ostralSidecarPath,
} from '../session-paths';
import { type OstralSidecar, writeOstralSidecar } from '../sidecar';
import { buildSidecar, type LegacyFields } from './legacy-fields';
import { appendSessionMigrationJournal } from './migration-journal';

type LegacyRecord = LegacyFields & Pick<OstralSidecar, 'customTitle' | 'pendingInputs'>;

/**
 * Any JSON object counts as a record; its fields are not looked at.
 */
const isLegacyRecord = (content: unknown): content is LegacyRecord => isRecord(content);

/**
 * Title and queue already have the sidecar's names and shape here, unlike in the JSONL header, so
 * they are copied unchanged.
 */
function ostralSidecarFromLegacyRecord(sessionId: string, record: LegacyRecord): OstralSidecar {
  return {
    ...buildSidecar(sessionId, record),
    ...pickDefined(record, ['customTitle', 'pendingInputs']),
  };
}

/** For a session whose sidecar reads as null: builds one from "session.record.json", when there is one. */
export function migrateLegacyRecordToOstralSidecar(
  workspaceRootPath: string,
  sessionId: string,
): OstralSidecar | null {
  try {
    const record = readJsonFileSync(
      join(getSessionPath(workspaceRootPath, sessionId), LEGACY_SESSION_RECORD_FILENAME),
    );
    if (!isLegacyRecord(record)) return null;
    const sidecar = ostralSidecarFromLegacyRecord(sessionId, record);
    // Comes after the conversion, so that a session without a usable record keeps its present
    // sidecar file in place.
    setAside(ostralSidecarPath(workspaceRootPath, sessionId));
    writeOstralSidecar(workspaceRootPath, sessionId, sidecar);
    appendSessionMigrationJournal(workspaceRootPath, sessionId, {
      kind: 'legacy_record_to_ostral_sidecar',
      source: LEGACY_SESSION_RECORD_FILENAME,
      target: OSTRAL_SIDECAR_FILENAME,
      status: 'migrated',
    });
    return sidecar;
  } catch {
    return null;
  }
}
