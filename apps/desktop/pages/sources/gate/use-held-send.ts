/*
 * Decides what becomes of a message that was held back because a workflow lacked apps or system
 * access. The missing apps are compared with the live integrations, and once nothing is missing an
 * effect retries the message. Rechecking, running anyway and dismissing are the manual ways out.
 * Each outcome is logged before the session store is told to retry or drop the message.
 */
import { getMissingRequiredSources } from '@ostral/core/skills/required-sources';
import { useEffect, useRef, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { useIntegrations } from '../../stores/data/data-hooks';
import type { PreconditionFailure } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';

/**
 * The outcome becomes part of the event name: 'connected' is logged as "skill.launch.connected",
 * with the slugs joined by commas.
 */
function record(
  outcome: string,
  { skillSlugs }: PreconditionFailure,
  attributes: Record<string, string> = {},
) {
  rendererErrorReporter.info(`skill.launch.${outcome}`, {
    'skill.slugs': skillSlugs.join(','),
    ...attributes,
  });
}

/** The ways in which one held-back message goes on or is dropped. It goes on by itself once nothing is missing. */
export function useHeldSend(failure: PreconditionFailure) {
  const { missingSlugs, missingCapabilities } = failure;
  // Worked out anew on each render. If two apps were missing and one gets connected, only the
  // other remains here.
  const missingApps = getMissingRequiredSources(missingSlugs, useIntegrations().data);
  const [checking, setChecking] = useState(false);
  const capabilities = { 'skill.missing_capabilities': missingCapabilities.join(',') };

  // The capabilities do not change within a failure, so one that lists any never goes on by itself
  // and needs the recheck.
  const isSatisfied = missingApps.length === 0 && missingCapabilities.length === 0;
  // Lets the automatic retry happen once per mount, even if the effect runs again for a new
  // failure object. A ref does so without causing a render.
  const advanced = useRef(false);
  useEffect(() => {
    if (!isSatisfied || advanced.current) return;
    advanced.current = true;
    record('connected', failure);
    void sessionStore.retryPreconditionFailure();
  }, [isSatisfied, failure]);

  async function recheck(): Promise<void> {
    setChecking(true);
    try {
      if (
        missingCapabilities.includes('full_disk_access') &&
        !(await rpc('platform.requestFullDiskAccess')).granted
      ) {
        appToast.error('Still missing access. Grant it in System Settings, then recheck.');
        // The finally block still runs, so the recheck button becomes usable again.
        return;
      }
      record('capability_granted', failure, capabilities);
      void sessionStore.retryPreconditionFailure();
    } catch (error) {
      rendererErrorReporter.reportError('Failed to recheck OS capability from gate', error, {
        'error.type': 'capability_recheck_failed',
      });
      appToast.error('Could not check access');
    } finally {
      setChecking(false);
    }
  }

  return {
    missingApps,
    checking,
    recheck,
    runAnyway() {
      // Logs the apps missing at the time of the failure, including those connected since.
      record('overrode', failure, { 'skill.missing_sources': missingSlugs.join(',') });
      void sessionStore.retryPreconditionFailure();
    },
    dismiss() {
      record('dismissed', failure, capabilities);
      void sessionStore.dismissPreconditionFailure();
    },
  };
}
