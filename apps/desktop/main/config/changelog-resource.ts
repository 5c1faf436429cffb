/*
 * Serves the changelog entries to pages, with a failure message and a retry hint for when loading
 * them fails.
 */
import type { ChangelogResource } from '@ostral/contract/resources/changelog';
import { getChangelogEntries } from '@ostral/shared/docs/changelog';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';

export function createChangelogHandler(): ResourceHandlers<ChangelogResource> {
  return { list: () => answer('Failed to load changelog entries', 'retry', getChangelogEntries) };
}
