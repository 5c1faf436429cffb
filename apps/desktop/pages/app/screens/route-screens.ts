/*
 * Maps each kind of route to a component whose module is fetched by a dynamic import. `lazy`
 * expects a module with a default export, so each loader wraps a named export in an object with
 * `default`. The components suspend until their module arrives, so they need a Suspense above
 * them.
 */
import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';
import { type ComponentType, lazy } from 'react';
import type { RouteScreenProps } from '../../routes/route-screen-props';

/**
 * The table is mapped over this union, so a new kind of route fails to compile until it has a
 * screen that accepts its props.
 */
type RouteKind = WindowRouteMatch['kind'];

/**
 * Created once and used for two kinds. React compares components by identity, so a second `lazy`
 * call for the subpages would remount the whole screen on the way from 'settings' to
 * 'settings-subpage'.
 */
const SettingsScreen = lazy(async () => ({
  default: (await import('./settings-screen')).SettingsScreen,
}));

const SourcesPage = lazy(async () => ({ default: (await import('../../sources/sources-page')).SourcesPage }));

/**
 * Going from the list to one automation changes only the props, so the text typed into the list's
 * search stays.
 */
const AutomationsScreen = lazy(async () => ({
  default: (await import('../../automations/automations-page')).AutomationsScreen,
}));

const SkillsPage = lazy(async () => ({ default: (await import('../../skills/skills-page')).SkillsPage }));

/** The screen of each kind of route, loaded when it is first shown. Kinds may share one, which then stays mounted. */
export const ROUTE_SCREENS: { [Kind in RouteKind]: ComponentType<RouteScreenProps<Kind>> } = {
  sources: SourcesPage,
  source: SourcesPage,
  automations: AutomationsScreen,
  automation: AutomationsScreen,
  skills: SkillsPage,
  skill: SkillsPage,
  memory: lazy(async () => ({ default: (await import('../../memory/memory-page')).MemoryPage })),
  home: lazy(async () => ({ default: (await import('../../tasks/home/home-page')).HomePage })),
  project: lazy(async () => ({ default: (await import('../../tasks/pages/project-page')).ProjectPage })),
  today: lazy(async () => ({ default: (await import('../../tasks/pages/task-slice-pages')).TodayPage })),
  label: lazy(async () => ({ default: (await import('../../tasks/pages/task-slice-pages')).LabelViewPage })),
  app: lazy(async () => ({ default: (await import('../../tasks/pages/task-slice-pages')).AppViewPage })),
  files: lazy(async () => ({ default: (await import('../../files/files-page')).FilesPage })),
  login: lazy(async () => ({ default: (await import('../../sign-in/sign-in-screen')).SignInScreen })),
  onboarding: lazy(async () => ({
    default: (await import('../../onboarding/onboarding-screen')).OnboardingScreen,
  })),
  settings: SettingsScreen,
  'settings-subpage': SettingsScreen,
  session: lazy(async () => ({ default: (await import('../../session-page/session-screen')).SessionScreen })),
  sessions: lazy(async () => ({ default: (await import('./sessions-start-screen')).SessionsStartScreen })),
};
