/*
 * Tells any caller that the backend is up and which features it lacks, and swallows telemetry. The
 * list joins a fixed part with what the upstreams and the data directory show, worked out anew at
 * each request.
 */
import type { BackendFeature } from '@ostral/core/backend/backend-features';
import { hasApps } from '../connectors/catalog';
import type { Family } from '../family';

const API_VERSION = '1.0.0';

/** What takes the hosted service. */
const HOSTED_ONLY: readonly BackendFeature[] = [
  'appCatalog',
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
  'teams',
];

export const healthFamily: Family = {
  name: 'health',
  publicRoutes(app, { upstreams, dataDir }) {
    app.get('/_health', (c) => {
      const apps: BackendFeature[] = hasApps(dataDir) ? [] : ['apps'];
      const notOffered = [...HOSTED_ONLY, ...upstreams.listMissing(), ...apps];
      return c.json({ ok: true, notOffered }, 200, { 'X-API-Version': API_VERSION });
    });

    // Exporters send no token. Nothing they send is kept.
    app.post('/t/v1/:signal{(?:traces|metrics|logs)}', async (c) => {
      // Drains the body chunk by chunk without holding it in memory, and answers only once it has
      // ended.
      await c.req.raw.body?.pipeTo(new WritableStream());
      return c.body(null, 200);
    });
  },
};
