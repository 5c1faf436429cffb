import { appToast } from '../../ui/app-toast';
import type { ClientSession } from './reducer/client-session';

export function browserWaitToastId(requestId: string): string {
  return `browser-wait-${requestId}`;
}

/**
 * The toast has no time-out, so it has to go when its wait ends, also when that happens elsewhere.
 * Without `after`, the session itself is gone, or its workspace is no longer shown.
 */
export function dismissEndedBrowserWaits(before: ClientSession | undefined, after?: ClientSession): void {
  for (const { type, requestId } of before?.pendingUserActionRequests ?? []) {
    const isOpen = after?.pendingUserActionRequests.some((request) => request.requestId === requestId);
    if (type === 'browser_wait_for_user' && !isOpen) appToast.dismiss(browserWaitToastId(requestId));
  }
}
