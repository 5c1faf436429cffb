import type { BackendFeature } from '@ostral/core/backend/backend-features';
import type { Family } from '../family';

const API_VERSION = '1.0.0';

/** What takes the hosted service. */
const HOSTED_ONLY: readonly BackendFeature[] = [
  'referrals',
  'syncToWeb',
  'mobileCompanion',
  'codeMode',
  'cloudSessions',
  'modelRouting',
  'includedUsage',
  'support',
  'publicLinks',
  'replyDetection',
];

export const healthFamily: Family = {
  name: 'health',
  publicRoutes(app, { upstreams }) {
    app.get('/_health', (c) =>
      c.json({ ok: true, notOffered: [...HOSTED_ONLY, ...upstreams.listMissing()] }, 200, {
        'X-API-Version': API_VERSION,
      }),
    );

    // Exporters send no token. Nothing they send is kept.
    app.post('/t/v1/:signal{(?:traces|metrics|logs)}', async (c) => {
      await c.req.raw.body?.pipeTo(new WritableStream());
      return c.body(null, 200);
    });
  },
};
