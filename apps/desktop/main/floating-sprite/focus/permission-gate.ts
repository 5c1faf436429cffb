import type { Unsubscribe } from '@ostral/contract/bridge/transport';
import type { PrivacyFacet } from '@ostral/host/facets/privacy';

const POLL_INTERVAL_MS = 1000;

/** Reports Accessibility trust at once and at each change. The system sends no notice, so this polls. */
export function watchAccessibilityTrust(
  privacy: PrivacyFacet | undefined,
  listener: (trusted: boolean) => void,
): Unsubscribe {
  let lastTrusted = privacy?.isAccessibilityTrusted(false) ?? false;
  listener(lastTrusted);
  if (!privacy) return () => {};
  const timer = setInterval(() => {
    const trusted = privacy.isAccessibilityTrusted(false);
    if (trusted === lastTrusted) return;
    lastTrusted = trusted;
    listener(trusted);
  }, POLL_INTERVAL_MS);
  return () => clearInterval(timer);
}
