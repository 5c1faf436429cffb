import { openAsBlob } from 'node:fs';
import { z } from 'zod';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { readJson } from '../http/json';
import { STAGED_UPLOADS_TABLE, StagedFiles } from './staged-files';

const MAX_SIZE_BYTES = 2 * 1024 ** 3;
const SWEEP_INTERVAL_MS = 5 * 60 * 1000;

const slotRequest = z.object({
  fileName: z.string().max(1024),
  mimeType: z.string().regex(/^[\x20-\x7e]{1,255}$/, 'Not a MIME type'),
  sizeBytes: z.number().int().positive(),
});

function contentDispositionOf(fileName: string): string {
  const encoded = encodeURIComponent(fileName.toWellFormed()).replace(
    /['()*]/g,
    (mark) => `%${mark.charCodeAt(0).toString(16)}`,
  );
  return `attachment; filename*=UTF-8''${encoded}`;
}

/** The addresses are on loopback: an app on this machine can fetch a staged file, a cloud service cannot. */
export const stagedUploadsFamily: Family = {
  name: 'staged-uploads',
  migrations: [STAGED_UPLOADS_TABLE],

  routes(app, context) {
    const files = new StagedFiles(context);
    files.removeExpired();
    const sweep = setInterval(() => files.removeExpired(), SWEEP_INTERVAL_MS).unref();
    context.stopped.addEventListener('abort', () => clearInterval(sweep));

    app.post('/api/v1/staged-uploads', async (c) => {
      const { mimeType, sizeBytes, ...request } = await readJson(c, slotRequest);
      if (sizeBytes > MAX_SIZE_BYTES)
        throw new ApiError(413, 'too_large', 'A staged file can be at most 2 GiB.');
      const fileName = request.fileName || 'file';
      const { id, uploadToken, downloadToken } = files.open({ fileName, mimeType, sizeBytes });
      return c.json({
        id,
        uploadUrl: `${context.url}/staged/${uploadToken}`,
        downloadUrl: `${context.url}/staged/${downloadToken}`,
        fileName,
        mimeType,
        contentDisposition: contentDispositionOf(fileName),
      });
    });
  },

  publicRoutes(app, context) {
    const files = new StagedFiles(context);

    app.put('/staged/:token', async (c) => {
      await files.receive(c.req.param('token'), c.req.raw.body ?? []);
      return c.body(null, 200);
    });

    app.get('/staged/:token', async (c) => {
      const { path, fileName, mimeType, sizeBytes } = files.find(c.req.param('token'));
      const headers = {
        'Content-Type': mimeType,
        'Content-Length': String(sizeBytes),
        'Content-Disposition': contentDispositionOf(fileName),
        // A staged page must never run as this backend's own.
        'Content-Security-Policy': 'sandbox',
        'X-Content-Type-Options': 'nosniff',
        'Cache-Control': 'no-store',
      };
      return new Response(await openAsBlob(path), { headers });
    });
  },
};
