/*
 * Serves the page's requests that concern the desktop itself: the badge, saving a copy of a file,
 * opening an external address, and the macOS privacy permissions. Each handler that takes
 * parameters checks them at run time, then passes the work to the host or the badge and wraps the
 * result in an envelope. The permission handlers share two helpers that also work where the
 * platform has no such permissions, and note in a trace span whether anything was done.
 */
import { stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { ok } from '@ostral/contract/envelope';
import type { PlatformRpc } from '@ostral/contract/rpc/platform';
import { splitStoredName } from '@ostral/core/files/stored-name';
import type { Host } from '@ostral/host/host';
import { saveCopy } from '@ostral/host/save-copy';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { z } from 'zod';
import { findFileToShow } from '../attachments/shown-file';
import type { Handlers } from '../ipc/handlers';
import type { AppBadge } from '../notifications/app-badge';
import { PRIVACY_PANES, probeFullDiskAccess } from './privacy-permissions';
import { resolveAndValidateFilePath } from './validate-file-path';

interface PlatformDeps {
  host: Host;
  appBadge: AppBadge;
}

/**
 * Compared with the host including its port, so an address on a listed host with a port such as
 * :8443 is refused.
 */
const ALLOWED_EXTERNAL_URL_HOSTS = new Set(['dashboard.vapi.ai']);

const required = z.string().min(1);

/**
 * The source is resolved, admitted and found to be a regular file before the dialog opens, so a
 * refused path fails without a question to the user.
 */
async function saveFileAs({ dialogs, windows }: Host, requested: string) {
  const source = await findFileToShow(await resolveAndValidateFilePath(requested));
  if (!(await stat(source)).isFile()) throw new Error('Source must be a regular file');
  const extension = extname(source).slice(1);
  // A source that ends in .pdf offers the filter "PDF" and then all files; one without an
  // extension gets no filters. The suggested name is the one taken out of the stored name, not the
  // stored name itself.
  const path = await dialogs.saveFile({
    parentId: windows.getFocused()?.id,
    title: 'Save File',
    defaultPath: splitStoredName(basename(source)).name,
    filters: extension
      ? [
          { name: extension.toUpperCase(), extensions: [extension] },
          { name: 'All Files', extensions: ['*'] },
        ]
      : undefined,
  });
  // Closing the dialog is an ordinary outcome, not an error. The literal types let callers tell
  // from `saved` whether there is a path.
  if (!path) return { saved: false as const };
  await saveCopy(source, path);
  return { saved: true as const, path };
}

export function createPlatformRpcs({ host, appBadge }: PlatformDeps): Handlers<PlatformRpc> {
  const { app, privacy, shell } = host;

  // Only macOS has these settings panes. Elsewhere nothing opens and the call still succeeds; the
  // difference shows only in the span, as "fda.opened" or "fda.skipped", for example.
  const openPane = (operation: string, prefix: string, url: string) =>
    withSpan(`rpc.platform.${operation}`, {}, async (span) => {
      const isMac = app.platform === 'darwin';
      if (isMac) await shell.openExternal(url);
      span.setAttribute(`${prefix}.${isMac ? 'opened' : 'skipped'}`, true);
      return ok();
    });

  // The status query and the request differ only in `prompt`, which is passed on to the host and
  // noted in the span.
  const askAccessibility = (operation: string, prompt: boolean) =>
    withSpan(`rpc.platform.${operation}`, {}, (span) => {
      // A host without the privacy facet answers false, the same as a permission that was not
      // granted; only the span tells the two apart.
      const trusted = privacy?.isAccessibilityTrusted(prompt) ?? false;
      span.setAttributes(
        privacy
          ? { 'ax.trusted': trusted, ...(prompt && { 'ax.prompt_fired': true }) }
          : { 'ax.skipped': true },
      );
      return ok({ trusted });
    });

  // Parameters are parsed before anything is done with them, so a malformed call is rejected
  // without an effect.
  return {
    'platform.updateBadge': async (params) => {
      appBadge.updateBadgeCount(z.object({ count: z.number() }).parse(params).count);
      return ok();
    },
    'platform.clearBadge': async () => {
      appBadge.updateBadgeCount(0);
      return ok();
    },
    'platform.setBadgeIcon': async (params) => {
      appBadge.setDockIconWithBadge(z.object({ dataUrl: required }).parse(params).dataUrl);
      return ok();
    },
    'platform.openExternalUrl': async (params) => {
      // The schema accepts addresses of any scheme, so scheme and host are checked on the parsed
      // address. That parsed form is also what gets opened, so the check and the browser cannot
      // read the text differently.
      const url = new URL(z.object({ url: z.url() }).parse(params).url);
      if (url.protocol !== 'https:' || !ALLOWED_EXTERNAL_URL_HOSTS.has(url.host))
        throw new Error('External URL is not allowed');
      return withSpan('rpc.platform.openExternalUrl', { 'external_url.host': url.host }, async (span) => {
        await shell.openExternal(url.href);
        span.setAttribute('external_url.opened', true);
        return ok();
      });
    },
    'platform.saveFileAs': async (params) =>
      ok(await saveFileAs(host, z.object({ path: required }).parse(params).path)),
    'platform.requestFullDiskAccess': async () => ok({ granted: await probeFullDiskAccess(app.platform) }),
    'platform.openFullDiskAccessSettings': () =>
      openPane('openFdaSettings', 'fda', PRIVACY_PANES.fullDiskAccess),
    'platform.isAccessibilityTrusted': () => askAccessibility('isAccessibilityTrusted', false),
    'platform.requestAccessibilityTrust': () => askAccessibility('requestAccessibilityTrust', true),
    'platform.openAccessibilitySettings': () =>
      openPane('openAccessibilitySettings', 'ax', PRIVACY_PANES.accessibility),
    'platform.getScreenRecordingPermissionStatus': () =>
      withSpan('rpc.platform.getScreenRecordingPermissionStatus', {}, (span) => {
        // A host without the privacy facet reports "unsupported", so the page can tell it from a
        // refusal.
        const status = privacy?.getScreenRecordingStatus() ?? 'unsupported';
        span.setAttributes(privacy ? { 'screen.status': status } : { 'screen.skipped': true });
        return ok({ status });
      }),
    'platform.openScreenRecordingSettings': () =>
      openPane('openScreenRecordingSettings', 'screen', PRIVACY_PANES.screenRecording),
  };
}
