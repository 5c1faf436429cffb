/*
 * Offers the changelog's entries for reading only, through a single `list`.
 */
import type { ChangelogEntry } from '@ostral/core/docs/changelog-entry';

export interface ChangelogResource {
  /** Newest first. */
  list: { params: void; result: ChangelogEntry[] };
}
