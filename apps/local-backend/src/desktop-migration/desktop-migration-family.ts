import type { Family } from '../family';
import { ApiError, needsHostedService } from '../http/api-error';

/** There is no web app to copy to, so nothing that is uploaded is accepted. */
export const desktopMigrationFamily: Family = {
  name: 'desktop-migration',
  routes(app) {
    for (const stream of ['skills', 'memory', 'automations']) {
      app.post(`/api/v1/desktop-migration/${stream}`, () => {
        throw new ApiError(501, 'migration-sync/disabled', needsHostedService('Sync to Web').message);
      });
    }
    app.post('/api/v1/desktop-migration/sync', () => {
      throw needsHostedService('Sync to Web');
    });
  },
};
