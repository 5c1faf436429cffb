/*
 * Turns route text into a typed description of a screen and back into text. `matchWindowRoute`
 * cleans the text, splits off the query and passes one or two path segments to `matchSection` or
 * `matchDetail`, while `serializeWindowRouteMatch` writes the path again. `normalizeWindowRoute`
 * chains both and falls back to `DEFAULT_WINDOW_ROUTE`. A new kind needs its place in the match
 * type, the parser and the serializer alike, or its route does not survive the round trip.
 */
import {
  prepareWindowRouteCandidate,
  type RouteSearch,
  readRouteSearchString,
  routeWithSingleSearchParam,
  splitWindowRoute,
} from './route-text';
import { isValidSettingsSubpage, type SettingsSubpage } from './settings-pages';

export const DEFAULT_WINDOW_ROUTE = '/home';

const ONBOARDING_ROUTE_STEPS = [
  'name',
  'persona',
  'skill',
  'connect',
  'welcome',
  'automations',
  'memory',
  'security',
] as const;

export type OnboardingRouteStep = (typeof ONBOARDING_ROUTE_STEPS)[number];

/**
 * Both members are optional here, but parsing fills in at most one.
 */
export interface MemoryRouteSelection {
  teamMemory?: string;
  filename?: string;
}

/** The kinds whose route is just their name. */
const PLAIN_KINDS = [
  'login',
  'today',
  'sessions',
  'automations',
  'sources',
  'skills',
  'files',
  'settings',
] as const;

/** A screen that a window can show. Identifiers are raw path segments, neither decoded nor encoded. */
export type WindowRouteMatch =
  | { [Kind in (typeof PLAIN_KINDS)[number]]: { kind: Kind } }[(typeof PLAIN_KINDS)[number]]
  | { kind: 'onboarding'; step: OnboardingRouteStep }
  | { kind: 'home'; view?: 'dashboard' }
  | { kind: 'session'; sessionId: string }
  | { kind: 'project'; projectId: string }
  | { kind: 'app'; appId: string }
  | { kind: 'label'; labelId: string }
  | { kind: 'automation'; automationId: string }
  | { kind: 'source'; sourceSlug: string }
  | { kind: 'skill'; skillSlug: string }
  | { kind: 'memory'; selection?: MemoryRouteSelection }
  | { kind: 'settings-subpage'; subpage: SettingsSubpage; section?: 'connections' };

/** Where tasks are listed. */
const TASK_SCREENS = ['home', 'today', 'project', 'app', 'label'];

/**
 * A missing kind becomes an empty string, which is not in the list, so the answer is false.
 */
export const isTaskScreen = (kind: string | undefined | null) => TASK_SCREENS.includes(kind ?? '');

function parseHomeRouteSearch(search: RouteSearch): { view?: 'dashboard' } {
  return search.view === 'dashboard' ? { view: 'dashboard' } : {};
}

/**
 * The team memory wins over the file name: `?filename=a&teamMemory=b` gives only `teamMemory`.
 * Empty values count as absent.
 */
function parseMemoryRouteSearch(search: RouteSearch): MemoryRouteSelection {
  const teamMemory = readRouteSearchString(search, 'teamMemory');
  if (teamMemory) return { teamMemory };
  const filename = readRouteSearchString(search, 'filename');
  return filename ? { filename } : {};
}

/**
 * Runs for every valid subpage, so the section is kept on pages other than `labels` as well.
 */
function parseSettingsRouteSearch(search: RouteSearch): { section?: 'connections' } {
  return search.section === 'connections' ? { section: 'connections' } : {};
}

function matchSection(section: string, search: RouteSearch): WindowRouteMatch | null {
  // Onboarding without a step opens at `persona`, although `name` comes first in the list of
  // steps.
  if (section === 'onboarding') return { kind: 'onboarding', step: 'persona' };
  if (section === 'home') return { kind: 'home', ...parseHomeRouteSearch(search) };
  if (section === 'memory') return { kind: 'memory', selection: parseMemoryRouteSearch(search) };
  // The comparison is exact, so `/SESSIONS` finds nothing. A bare `projects`, `apps` or `labels`
  // also ends in null, as these need an id.
  const kind = PLAIN_KINDS.find((plain) => plain === section);
  return kind ? { kind } : null;
}

/**
 * Sections that take no second segment, such as `home` and `memory`, fall through to null, so
 * `/home/x` names no screen.
 */
function matchDetail(section: string, id: string, search: RouteSearch): WindowRouteMatch | null {
  switch (section) {
    case 'onboarding': {
      const step = ONBOARDING_ROUTE_STEPS.find((known) => known === id);
      return step ? { kind: 'onboarding', step } : null;
    }
    case 'sessions':
      return { kind: 'session', sessionId: id };
    case 'projects':
      return { kind: 'project', projectId: id };
    case 'apps':
      return { kind: 'app', appId: id };
    case 'labels':
      return { kind: 'label', labelId: id };
    case 'automations':
      return { kind: 'automation', automationId: id };
    case 'sources':
      return { kind: 'source', sourceSlug: id };
    case 'skills':
      return { kind: 'skill', skillSlug: id };
    case 'settings':
      return isValidSettingsSubpage(id)
        ? { kind: 'settings-subpage', subpage: id, ...parseSettingsRouteSearch(search) }
        : null;
    default:
      return null;
  }
}

/** Null when the text names no known screen. */
export function matchWindowRoute(route: string | null | undefined): WindowRouteMatch | null {
  const candidate = prepareWindowRouteCandidate(route);
  if (!candidate) return null;
  const { pathname, searchParams } = splitWindowRoute(candidate);
  // Accepts one or two non-empty segments. `/sessions/a/b` does not match, and the empty array
  // then leaves `section` undefined.
  const [, section, id] = /^\/([^/]+)(?:\/([^/]+))?$/.exec(pathname) ?? [];
  if (!section) return null;
  // For a repeated name the later value overwrites the earlier: `view=board&view=dashboard` gives
  // `dashboard`.
  const search = Object.fromEntries(searchParams);
  return id ? matchDetail(section, id, search) : matchSection(section, search);
}

function withParam(pathname: string, key: string, value: string | undefined): string {
  return value ? routeWithSingleSearchParam(pathname, key, value) : pathname;
}

export function serializeWindowRouteMatch(match: WindowRouteMatch): string {
  switch (match.kind) {
    case 'onboarding':
      return `/onboarding/${match.step}`;
    case 'home':
      return withParam('/home', 'view', match.view);
    case 'session':
      return `/sessions/${match.sessionId}`;
    case 'project':
      return `/projects/${match.projectId}`;
    case 'app':
      return `/apps/${match.appId}`;
    case 'label':
      return `/labels/${match.labelId}`;
    case 'automation':
      return `/automations/${match.automationId}`;
    case 'source':
      return `/sources/${match.sourceSlug}`;
    case 'skill':
      return `/skills/${match.skillSlug}`;
    case 'memory':
      // Keeps the precedence of `parseMemoryRouteSearch`, so a selection that has both members is
      // written as it would be read.
      return match.selection?.teamMemory
        ? withParam('/memory', 'teamMemory', match.selection.teamMemory)
        : withParam('/memory', 'filename', match.selection?.filename);
    case 'settings-subpage':
      return withParam(`/settings/${match.subpage}`, 'section', match.section);
    default:
      // Only plain kinds get here, and their kind is also their path. A new kind with an id needs
      // its own case above, or the id would be lost.
      return `/${match.kind}`;
  }
}

/** The one form in which a route crosses the bridge and is stored. */
export function normalizeWindowRoute(route: string | null | undefined): string {
  // Whatever the match does not hold is dropped on the way, such as `tab=1` on a session.
  const match = matchWindowRoute(route);
  return match ? serializeWindowRouteMatch(match) : DEFAULT_WINDOW_ROUTE;
}

/**
 * The id is placed in the path unencoded. An empty one gives `/sessions`, and one with a slash
 * inside it gives `/home`.
 */
export function buildSessionRoute(sessionId: string): string {
  return normalizeWindowRoute(`/sessions/${sessionId}`);
}

export function isAuthWindowRoute(route: string | null | undefined): boolean {
  const kind = matchWindowRoute(route)?.kind;
  return kind === 'login' || kind === 'onboarding';
}

/**
 * The session list gives null too, since it has no id.
 */
export function extractSessionIdFromRoute(route: string | null | undefined): string | null {
  const match = matchWindowRoute(route);
  return match?.kind === 'session' ? match.sessionId : null;
}
