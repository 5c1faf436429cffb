/*
 * Connects one session to the help menu by counting its errors, offering live chat and submitting
 * bug reports. Submission is a plain function outside the component and reports its progress and
 * outcome through toasts, so a retry needs neither the dialog nor the menu.
 */
import { useMemo } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { rpc } from '../bridge-client/requests';
import { productLinks, useOpenProductLink } from '../platform/product-links';
import { useIsSessionLoaded, useSessionSelector } from '../stores/session/session-hooks';
import { appToast, UNTIL_CLOSED } from '../ui/app-toast';
import { HelpMenu } from './help-menu';
import { toastReportStored } from './toast-report-stored';

/**
 * Resolves to false when the request fails instead of rejecting, so callers branch on the result.
 * Retry submits the same report object again, and the result of that second run reaches nobody but
 * the toasts.
 */
async function submitBugReport(report: { sessionId: string; description: string }): Promise<boolean> {
  const progress = appToast.loading('Sending your report…');
  try {
    await rpc('session.submitBugReport', report);
    toastReportStored();
    return true;
  } catch (error) {
    // The dialog has closed, so the toast is what still holds the text.
    appToast.error('Could not send your report', {
      description: getUserErrorMessage(error),
      ...UNTIL_CLOSED,
      action: { label: 'Retry', onClick: () => void submitBugReport(report) },
    });
    return false;
  } finally {
    // Runs after success and failure alike, so the loading toast does not outlive the request.
    appToast.dismiss(progress);
  }
}

export function SessionHelpMenu({ sessionId, isLoading }: { sessionId: string; isLoading?: boolean }) {
  // Until the session is loaded the menu gets undefined instead of 0, which keeps "not known yet"
  // apart from "no errors".
  const isLoaded = useIsSessionLoaded(sessionId);
  const entries = useSessionSelector(sessionId, (session) => session.entries);
  // The subtype is matched by its ending, so one named `some_error` counts and `error_some` does
  // not.
  const errorCount = useMemo(
    () => entries?.filter((entry) => entry.type === 'system' && entry.subtype.endsWith('error')).length ?? 0,
    [entries],
  );
  const openLiveChat = useOpenProductLink('liveChat', 'Live chat');
  return (
    <HelpMenu
      sessionId={sessionId}
      isLoading={isLoading}
      errorCount={isLoaded ? errorCount : undefined}
      onOpenLiveChat={productLinks.liveChat && openLiveChat}
      onSubmitBugReport={submitBugReport}
    />
  );
}
