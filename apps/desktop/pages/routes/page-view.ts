/*
 * Reduces a matched route to a page name and, where the screen has a subject, that subject's id.
 * Details are filed under the page of their list, and the home family shares one page.
 */
import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';

/** How product analytics names a screen. */
export function routeToPageView(match: WindowRouteMatch) {
  switch (match.kind) {
    case 'onboarding':
      // `as const` keeps the page names as literal types, so the result is a union rather than a
      // plain string.
      return { page: 'onboarding', id: match.step } as const;
    case 'today':
      return { page: 'home' } as const;
    case 'project':
      return { page: 'home', id: match.projectId } as const;
    case 'app':
      return { page: 'home', id: match.appId } as const;
    case 'label':
      return { page: 'home', id: match.labelId } as const;
    case 'session':
      return { page: 'sessions', id: match.sessionId } as const;
    case 'automation':
      return { page: 'automations', id: match.automationId } as const;
    case 'source':
      return { page: 'sources', id: match.sourceSlug } as const;
    case 'skill':
      return { page: 'skills', id: match.skillSlug } as const;
    case 'settings-subpage':
      return { page: 'settings', id: match.subpage } as const;
    default:
      // Other kinds report their own name without an id: "skills" gives the same page as a single
      // skill.
      return { page: match.kind };
  }
}
