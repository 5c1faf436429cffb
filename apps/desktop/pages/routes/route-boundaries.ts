/*
 * Supplies the id and the wording of the error card for each kind of route. Most entries are built
 * from one sentence by `displaying`; kinds without an entry get only an id.
 */
import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';

interface RouteBoundary {
  boundaryId: string;
  /**
   * Left out together with the description when the card is to use its default words.
   */
  title?: string;
  description?: string;
}

/**
 * The subject lands in the middle of a sentence, so it is written in lower case and brings its own
 * "this" or "the".
 */
function displaying(boundaryId: string, title: string, subject: string): RouteBoundary {
  const description = `Something went wrong displaying ${subject}. Retry to restore it without reloading the app.`;
  return { boundaryId, title, description };
}

const BOUNDARIES: Partial<Record<WindowRouteMatch['kind'], RouteBoundary>> = {
  session: displaying('chat-display', 'Chat display error', 'this conversation'),
  today: displaying('today-project', 'Today error', "today's items"),
  project: displaying('project-detail', 'Project error', 'this project'),
  app: displaying('app-tasks', 'App tasks error', "this app's tasks"),
  label: displaying('label-tasks', 'Label tasks error', "this label's tasks"),
  files: displaying('files', 'Files error', 'the files view'),
  automation: displaying('automation-detail', 'Recurring task error', 'this recurring task'),
  'settings-subpage': {
    boundaryId: 'settings',
    title: 'Settings error',
    description:
      'Something went wrong loading settings. Retry to restore this page without reloading the app.',
  },
};

/** What the card says when a route's screen throws. A screen without words of its own gets the kit's. */
export function routeBoundary(kind: WindowRouteMatch['kind']): RouteBoundary {
  // The kind doubles as the id, so boundaries without an entry still differ from one another:
  // "skill" gives `{ boundaryId: 'skill' }`.
  return BOUNDARIES[kind] ?? { boundaryId: kind };
}
