/*
 * Sends a session's bug report to the backend in three stages: prepare obtains a report ID and
 * upload URLs, the session archive and the SDK transcript are uploaded one after the other, and
 * finalize closes the report. A pending record in the session's folder carries the progress from
 * stage to stage and across submissions, so a later run with the same session and description
 * skips prepare and whatever is already uploaded. Artifact failures are noted in that record and
 * do not stop the report; a failed prepare or finalize is returned as a failure that can be
 * retried.
 */
import { readFile } from 'node:fs/promises';
import { fail, type IpcFailure, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { ArtifactUploadState, BugReportReceipt } from '@ostral/contract/rpc/session';
import { ipcLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { z } from 'zod';
import { jsonRequest } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';
import { failureMessage } from '../ipc/failure-message';
import { RetryableStatusError, withBoundedRetry, withTimeoutSignal } from './bounded-request';
import {
  type BugReportArtifact,
  createPendingBugReportUpload,
  deletePendingBugReportUpload,
  type PendingBugReportUpload,
  readPendingBugReportUpload,
  writePendingBugReportUpload,
} from './pending-upload';
import {
  BUG_REPORTS_API_PATH,
  type BugReportUploadApi,
  bugReportBackendErrorMessage,
  bugReportUploadApiForBackendUrl,
  bugReportUploadApiFromPendingUrls,
  DEV_BUG_REPORTS_API_PATH,
} from './report-api';
import { ReportLog } from './report-log';
import { gatherBugReportMetadata } from './report-metadata';
import { buildSessionZipBuffer } from './session-zip';
import { resolveBugReportSdkTranscriptPath } from './transcript-path';

const BUG_REPORT_PREPARE_TIMEOUT_MS = 30_000;
const BUG_REPORT_UPLOAD_TIMEOUT_MS = 60_000;
const BUG_REPORT_FINALIZE_TIMEOUT_MS = 30_000;
const LOGGED_REPLY_LENGTH = 200;

const ARTIFACTS = {
  sessionArchive: { label: 'session zip', contentType: 'application/zip', steps: 'build/upload' },
  sdkTranscript: { label: 'SDK transcript', contentType: 'application/x-ndjson', steps: 'find/read/upload' },
};

const uploadSlot = z.object({ uploadUrl: z.string() });
const prepareReply = z.object({
  reportId: z.string().min(1),
  sessionArchive: uploadSlot,
  sdkTranscript: uploadSlot,
});

export interface BugReportBackend {
  backendFetch: BackendFetch;
  backendUrl: string;
}

interface BugReport {
  sessionId: string;
  description: string;
  sessionDir: string;
  sdkSessionId: string | undefined;
}

type Bytes = Buffer<ArrayBuffer>;

/** One attempt to get a report to the backend: prepare, upload what can be uploaded, finalise. */
export class BugReportSubmission {
  private uploadApi: BugReportUploadApi;
  private readonly log: ReportLog;

  constructor(
    private readonly backend: BugReportBackend,
    private readonly report: BugReport,
  ) {
    // The backend's address decides at first; a resumed report replaces this choice with the one
    // its stored URLs imply.
    this.uploadApi = bugReportUploadApiForBackendUrl(backend.backendUrl);
    this.log = new ReportLog({ sessionId: report.sessionId, uploadApi: this.uploadApi });
  }

  /**
   * Turns what is thrown on the way into an internal failure marked for retry, so that the caller
   * gets a response instead of a rejection.
   */
  async run(): Promise<IpcResponse<BugReportReceipt>> {
    this.log.step('submit.start');
    try {
      const pending = this.resume() ?? (await this.prepare());
      // A failure from prepare is told from a record by its error key, which the record type does
      // not have.
      if ('error' in pending) return pending;
      await this.sendArtifact(pending, 'sessionArchive', () => this.buildArchive());
      await this.sendArtifact(pending, 'sdkTranscript', () => this.readTranscript());
      return await this.finalize(pending);
    } catch (error) {
      this.log.failure('submit.failed', error);
      ipcLog.error('Failed to submit bug report:', error);
      recordError(error, { 'error.type': 'bug_report_submit_failed' });
      return fail('internal', failureMessage(error, 'Failed to submit bug report'), { kind: 'retry' });
    }
  }

  private resume(): PendingBugReportUpload | undefined {
    const { sessionDir, sessionId, description } = this.report;
    const pending = readPendingBugReportUpload(sessionDir, sessionId, description);
    if (!pending) return undefined;
    // The stored URLs outrank the backend's present address: they were handed out when the report
    // was prepared, and the uploads must go where they point.
    this.uploadApi = bugReportUploadApiFromPendingUrls(pending.uploadUrls);
    this.log.learn({ reportId: pending.reportId, uploadApi: this.uploadApi });
    this.log.step('submit.resume_pending', pending.artifacts);
    return pending;
  }

  /**
   * Opens the report at the backend and writes the record before any upload, so that a later
   * interruption can be resumed. A refused request writes no record.
   */
  private async prepare(): Promise<PendingBugReportUpload | IpcFailure> {
    const { sessionDir, sessionId, description } = this.report;
    const body = { sessionId, description, metadata: await gatherBugReportMetadata(sessionId) };
    const path = this.uploadApi === 'development' ? DEV_BUG_REPORTS_API_PATH : BUG_REPORTS_API_PATH;
    this.log.step('prepare.start', { timeoutMs: BUG_REPORT_PREPARE_TIMEOUT_MS });
    const response = await withTimeoutSignal(BUG_REPORT_PREPARE_TIMEOUT_MS, (signal) =>
      this.backend.backendFetch(path, { ...jsonRequest('POST', body), signal }),
    );
    if (!response.ok) return this.refusal('prepare', response);

    const { reportId, sessionArchive, sdkTranscript } = prepareReply.parse(await response.json());
    const uploadUrls = { sessionArchive: sessionArchive.uploadUrl, sdkTranscript: sdkTranscript.uploadUrl };
    // body brings the session ID, description and metadata; finalize sends these stored values
    // again rather than gathering metadata afresh.
    const pending = createPendingBugReportUpload({ reportId, ...body, uploadUrls });
    writePendingBugReportUpload(sessionDir, pending);
    this.log.learn({ reportId });
    this.log.step('prepare.done');
    return pending;
  }

  private async buildArchive(): Promise<Bytes> {
    this.log.step('session_zip.build.start');
    const bytes = await buildSessionZipBuffer(this.report.sessionDir);
    this.log.step('session_zip.build.done', { bytes: bytes.length });
    return bytes;
  }

  /**
   * Without a transcript file the result is undefined and not an error, so sendArtifact leaves the
   * state as it was, "missing" on a first attempt.
   */
  private async readTranscript(): Promise<Bytes | undefined> {
    this.log.step('sdk_transcript.resolve.start');
    const path = await resolveBugReportSdkTranscriptPath(this.report.sdkSessionId, this.report.sessionDir);
    this.log.step(`sdk_transcript.resolve.${path ? 'done' : 'missing'}`);
    if (!path) return undefined;
    const bytes = await readFile(path);
    this.log.step('sdk_transcript.read.done', { bytes: bytes.length });
    return bytes;
  }

  /** A report is worth having without its artifacts, so a failure here is only recorded. */
  private async sendArtifact(
    pending: PendingBugReportUpload,
    artifact: BugReportArtifact,
    load: () => Promise<Bytes | undefined>,
  ): Promise<void> {
    // A development backend needs no URL here, because putBugReportArtifact can build a path from
    // the report ID; with a standard one there would be nowhere to send the bytes.
    const hasTarget = this.uploadApi === 'development' || pending.uploadUrls[artifact] !== '';
    // Only "uploaded" is skipped; an artifact marked "failed" or "missing" is tried again when the
    // report is resumed.
    if (pending.artifacts[artifact] === 'uploaded' || !hasTarget) return;
    try {
      const bytes = await load();
      if (bytes) pending.artifacts[artifact] = await this.putBugReportArtifact(pending, artifact, bytes);
    } catch (error) {
      const { steps, label } = ARTIFACTS[artifact];
      this.log.failure('artifact.upload.failed', error, { artifact });
      ipcLog.error(`Failed to ${steps} ${label}:`, error);
      pending.artifacts[artifact] = 'failed';
    }
    // Written after each artifact, so that an interrupted second upload does not cost the first.
    // It stands outside the try: a failed write ends the submission through the catch in run.
    writePendingBugReportUpload(this.report.sessionDir, pending);
  }

  private async putBugReportArtifact(
    { reportId, uploadUrls }: PendingBugReportUpload,
    artifact: BugReportArtifact,
    body: Bytes,
  ): Promise<ArtifactUploadState> {
    const { label, contentType } = ARTIFACTS[artifact];
    const url =
      uploadUrls[artifact] ||
      `${DEV_BUG_REPORTS_API_PATH}/${encodeURIComponent(reportId)}/artifacts/${artifact}`;
    const headers = { 'Content-Type': contentType, 'Content-Length': String(body.length) };
    // Storage URLs lie outside the backend and get the plain fetch; development paths have no host
    // of their own and need backendFetch.
    const send: BackendFetch = this.uploadApi === 'development' ? this.backend.backendFetch : fetch;

    this.log.step('artifact.upload.start', { artifact, bytes: body.length });
    const response = await withBoundedRetry(
      { log: this.log, phase: 'artifact.upload', timeoutMs: BUG_REPORT_UPLOAD_TIMEOUT_MS, artifact },
      (signal) => send(url, { method: 'PUT', headers, body, signal }),
    ).catch((error: unknown) => {
      // When the retries run out on a status such as 503, the response inside the error is
      // unwrapped and goes through the same check as a refusal, ending as "failed". Other errors
      // are rethrown, and sendArtifact records them.
      if (error instanceof RetryableStatusError) return error.response;
      ipcLog.error(`Failed to upload ${label} after retries:`, error);
      throw error;
    });
    this.log.step('artifact.upload.done', { artifact, status: response.status, ok: response.ok });
    if (response.ok) return 'uploaded';
    ipcLog.error(
      `Failed to upload ${label}: ${response.status} ${(await response.text()).slice(0, LOGGED_REPLY_LENGTH)}`,
    );
    return 'failed';
  }

  private async finalize(pending: PendingBugReportUpload): Promise<IpcResponse<BugReportReceipt>> {
    const { reportId, sessionId, description, metadata, artifacts } = pending;
    const request = jsonRequest('POST', { sessionId, description, metadata, artifacts });
    const path = `${BUG_REPORTS_API_PATH}/${encodeURIComponent(reportId)}/finalize`;
    this.log.step('finalize.start', artifacts);
    // Unlike in the upload, an error that outlasts the retries is not caught here; it reaches run,
    // and the pending record stays for the next submission.
    const response = await withBoundedRetry(
      { log: this.log, phase: 'finalize', timeoutMs: BUG_REPORT_FINALIZE_TIMEOUT_MS },
      (signal) => this.backend.backendFetch(path, { ...request, signal }),
    );
    // Nothing can be resumed of a report that the backend has lost.
    if (response.status === 404) deletePendingBugReportUpload(this.report.sessionDir);
    // After a refusal other than 404 the record stays, so with both artifacts uploaded the next
    // submission sends finalize alone.
    if (!response.ok) return this.refusal('finalize', response);

    // Were the record left behind, sending the same description again would resume a report that
    // is already closed.
    deletePendingBugReportUpload(this.report.sessionDir);
    this.log.step('submit.done', artifacts);
    return ok({
      reportId,
      sessionArchiveState: artifacts.sessionArchive,
      sdkTranscriptState: artifacts.sdkTranscript,
    });
  }

  private async refusal(phase: 'prepare' | 'finalize', response: Response): Promise<IpcFailure> {
    this.log.step(`${phase}.response_failed`, { status: response.status });
    // A reply that is not JSON yields "Unknown error"; the status is shown only for JSON without a
    // usable message, so {} with status 500 gives "HTTP 500".
    const body: unknown = await response.json().catch(() => ({ error: 'Unknown error' }));
    return fail('internal', bugReportBackendErrorMessage(body, `HTTP ${response.status}`), { kind: 'retry' });
  }
}
