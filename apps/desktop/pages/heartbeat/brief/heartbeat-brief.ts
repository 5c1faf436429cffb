/*
 * Combines the latest sweep summary, the review items and the app list into the model behind the
 * brief card, and derives the notification count and the summary line from it. Unread items are
 * grouped by the provider of the app whose connected account they came from. The functions keep no
 * state and leave their inputs unchanged.
 */
import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import type { ReviewItem } from '@ostral/core/tasks/review-item';
import type { TaskSweepSummary } from '@ostral/core/tasks/sweep-summary';
import { countOf } from '@ostral/core/text/count-of';

const UNMATCHED_GROUP = { key: '__unmatched__', name: 'Other' };

export interface FyiSection {
  /** The provider of the group's apps. */
  key: string;
  name: string;
  /** The newest first. */
  items: ReviewItem[];
  /**
   * All listed apps of the provider, including those that no item in the group came from.
   */
  integrations: IntegrationListItem[];
}

export interface HeartbeatBrief {
  workspaceId: string;
  heartbeatSessionId: string | null;
  generatedAt: string | null;
  /** Markdown. */
  description: string | null;
  counts: TaskSweepSummary['counts'];
  scannedApps: string[];
  integrations: IntegrationListItem[];
  fyiSections: FyiSection[];
}

/** The app that has the account which the item came from. */
export function integrationOf(
  { sourceId }: ReviewItem,
  integrations: readonly IntegrationListItem[],
): IntegrationListItem | undefined {
  return integrations.find(({ connectedAccounts }) => connectedAccounts?.some(({ id }) => id === sourceId));
}

/** In the order of the app list; what belongs to no app comes last. */
function buildFyiSections(items: readonly ReviewItem[], list: readonly IntegrationListItem[]): FyiSection[] {
  // Sorting has to come before grouping: `Map.groupBy` keeps the input order inside each group,
  // which is what puts the newest first there.
  const newestFirst = items.toSorted((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt));
  const groups = Map.groupBy(
    newestFirst,
    (item) => integrationOf(item, list)?.provider ?? UNMATCHED_GROUP.key,
  );
  function rank({ key }: FyiSection): number {
    // A group ranks by the first app of its provider. With providers a, b, a in the list, group a
    // gets 0 and group b gets 1. The unmatched key is not found, so -1 becomes the largest safe
    // integer and the group sorts last.
    const position = key ? list.findIndex(({ provider }) => provider === key) : -1;
    return position < 0 ? Number.MAX_SAFE_INTEGER : position;
  }
  return [...groups]
    .map(([key, grouped]) => {
      const integrations = list.filter(({ provider }) => provider === key);
      // A provider may have several apps. Only those that the items came from name the group.
      const sources = integrations.filter((app) => grouped.some((item) => integrationOf(item, [app])));
      // Two source apps give a name such as "Gmail, Calendar". The unmatched group has no sources,
      // so the empty join falls back to "Other".
      const name = sources.map((app) => app.name).join(', ') || UNMATCHED_GROUP.name;
      return { key, name, items: grouped, integrations };
    })
    .sort((a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name));
}

export function buildHeartbeatBrief(
  workspaceId: string,
  sweep: TaskSweepSummary | null,
  reviewItems: readonly ReviewItem[],
  integrations: readonly IntegrationListItem[],
): HeartbeatBrief {
  // A sweep of another workspace is treated like no sweep, and its fields fall back to null, zero
  // or empty. The review items are not checked against the workspace here.
  const summary = sweep?.workspaceId === workspaceId ? sweep : null;
  return {
    workspaceId,
    heartbeatSessionId: summary?.heartbeatSessionId ?? null,
    generatedAt: summary?.updatedAt ?? null,
    description: summary?.summary ?? null,
    counts: summary?.counts ?? { created: 0, updated: 0, completed: 0, dismissed: 0 },
    scannedApps: summary?.scannedApps ?? [],
    integrations: [...integrations],
    fyiSections: buildFyiSections(
      reviewItems.filter(({ status }) => status === 'unread'),
      integrations,
    ),
  };
}

export function countFyis(brief: HeartbeatBrief | null): number {
  return brief?.fyiSections.reduce((total, { items }) => total + items.length, 0) ?? 0;
}

export function briefSummaryLine(brief: HeartbeatBrief | null, triageCount: number): string {
  const counted = (count: number, noun: string) => (count > 0 ? [countOf(count, noun)] : []);
  // A zero count adds no part: 3 FYIs and 0 triage items leave only the first. If both are zero,
  // the line says whether a brief exists at all.
  const parts = [...counted(countFyis(brief), 'FYI'), ...counted(triageCount, 'triage item')];
  return parts.join(' · ') || (brief ? 'Latest sweep' : 'No brief yet');
}
