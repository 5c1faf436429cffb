import { fail, ok } from '@ostral/contract/envelope';
import type { ChangelogResource } from '@ostral/contract/resources/changelog';
import { getChangelogEntries } from '@ostral/shared/docs/changelog';
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';

export function createChangelogHandler(): ResourceHandlers<ChangelogResource> {
  return {
    list: async () => {
      try {
        return ok(getChangelogEntries());
      } catch (error) {
        return fail('internal', failureMessage(error, 'Failed to load changelog entries'), { kind: 'retry' });
      }
    },
  };
}
