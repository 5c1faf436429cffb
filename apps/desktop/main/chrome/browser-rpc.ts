/*
 * Answers the platform calls for browser profiles, each inside a telemetry span that records its
 * outcome. The Chrome manager opens the managed browser; listing and opening by ID go to the
 * profile inventory.
 */
import { ok } from '@ostral/contract/envelope';
import type { BrowserRpc } from '@ostral/contract/rpc/browser';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { z } from 'zod';
import type { Handlers } from '../ipc/handlers';
import { listBrowserProfiles, openBrowserProfile } from './browser-profile-inventory';
import type { ChromeManager } from './chrome-manager';

const profileParams = z.object({ profileId: z.string().min(1).max(128) });

export function createBrowserRpcs({ chromeManager }: { chromeManager: ChromeManager }): Handlers<BrowserRpc> {
  return {
    'platform.openOstralChrome': () =>
      withSpan('rpc.platform.openOstralChrome', {}, async (span) => {
        await chromeManager.openOstralChrome();
        // Set only after the browser has opened; a throw skips it.
        span.setAttribute('ostral_chrome.opened', true);
        return ok();
      }),
    'platform.listBrowserProfiles': () =>
      withSpan('rpc.platform.listBrowserProfiles', {}, async (span) => {
        const profiles = await listBrowserProfiles();
        span.setAttribute('browser_profile.count', profiles.length);
        return ok({ profiles });
      }),
    'platform.openBrowserProfile': async (params) => {
      // Parsed before the span starts, so an empty ID or one over 128 characters is rejected
      // without starting it.
      const { profileId } = profileParams.parse(params);
      return withSpan(
        'rpc.platform.openBrowserProfile',
        { 'browser_profile.id': profileId },
        async (span) => {
          // The kind is needed only for the span; the reply carries no profile data.
          const { kind } = await openBrowserProfile(profileId, chromeManager);
          span.setAttributes({ 'browser_profile.kind': kind, 'browser_profile.opened': true });
          return ok();
        },
      );
    },
  };
}
