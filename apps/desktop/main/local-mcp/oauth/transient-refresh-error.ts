/*
 * Sorts refresh failures by searching the joined messages and telling members of an error and its
 * causes for signs of a passing fault.
 */
import { causeChain } from '@ostral/core/errors/cause-chain';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';

const MAX_OAUTH_REFRESH_ERROR_CAUSE_DEPTH = 5;
const TELLING_MEMBERS = ['name', 'error', 'errorCode', 'code', 'status', 'statusCode'];
const TRANSIENT =
  /fetch failed|network|timeout|temporar|server_?error|too_many_requests|econn|socket|dns|429|50[234]/i;

function oauthRefreshErrorText(error: unknown): string {
  // The slice keeps the error itself and up to five causes, six links in all. A link with
  // `statusCode: 503` adds "503", which matches `50[234]`.
  return causeChain(error)
    .slice(0, MAX_OAUTH_REFRESH_ERROR_CAUSE_DEPTH + 1)
    .flatMap((link) => [
      toErrorMessage(link),
      ...(isRecord(link) ? TELLING_MEMBERS.map((name) => link[name]) : []),
    ])
    .filter((piece) => typeof piece === 'string' || typeof piece === 'number')
    .join(' ');
}

/** Whether trying again later could succeed without a new sign-in. */
export function isTransientOAuthRefreshError(error: unknown): boolean {
  return TRANSIENT.test(oauthRefreshErrorText(error));
}
