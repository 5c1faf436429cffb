/*
 * Opens a legal page of the web app through the shell, with its name checked against LEGAL_PAGES.
 */
import { ok } from '@ostral/contract/envelope';
import { LEGAL_PAGES, type LegalRpc } from '@ostral/contract/rpc/legal';
import type { Host } from '@ostral/host/host';
import { z } from 'zod';
import type { BackendConfig } from '../backend/backend-config';
import type { Handlers } from '../ipc/handlers';

const openParams = z.object({ page: z.enum(LEGAL_PAGES) });

export function createLegalRpcs({
  host,
  backend,
}: {
  host: Pick<Host, 'shell'>;
  backend: Pick<BackendConfig, 'webUrl'>;
}): Handlers<LegalRpc> {
  return {
    'legal.open': async (params) => {
      // For an unlisted page parse throws while the address is being built, so openExternal is not
      // reached.
      await host.shell.openExternal(new URL(`/${openParams.parse(params).page}`, backend.webUrl).href);
      return ok();
    },
  };
}
