/*
 * Decides how artifacts travel to the backend and extracts a readable message from its error
 * replies.
 */
import { isRecord } from '@ostral/core/json/is-record';
import type { PendingBugReportUpload } from './pending-upload';

export const BUG_REPORTS_API_PATH = '/api/v1/bug-reports';
export const DEV_BUG_REPORTS_API_PATH = '/api/v1/dev/bug-reports';

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '::1', '[::1]'];

/** A standard backend hands out signed storage URLs; a development one takes the uploads itself. */
export type BugReportUploadApi = 'standard' | 'development';

export function bugReportUploadApiForBackendUrl(backendUrl: string): BugReportUploadApi {
  return LOOPBACK_HOSTS.includes(URL.parse(backendUrl)?.hostname ?? '') ? 'development' : 'standard';
}

export function bugReportUploadApiFromPendingUrls(
  uploadUrls: PendingBugReportUpload['uploadUrls'],
): BugReportUploadApi {
  const urls = Object.values(uploadUrls);
  if (urls.some((url) => url.startsWith(DEV_BUG_REPORTS_API_PATH))) return 'development';
  // With no URL to go by, only the development API can still take uploads, since its paths are
  // built from the report ID.
  return urls.some(Boolean) ? 'standard' : 'development';
}

export function bugReportBackendErrorMessage(body: unknown, fallback: string): string {
  if (!isRecord(body)) return fallback;
  // Tried in this order, skipping blank text: { error: { message: 'Not now' } } gives "Not now".
  const candidates = [body.error, isRecord(body.error) && body.error.message, body.message];
  return (
    candidates.find((text): text is string => typeof text === 'string' && text.trim() !== '') ?? fallback
  );
}
