import { accountFamily } from './account/account-family';
import type { Family } from './family';
import { healthFamily } from './health/health-family';
import { modelProxyFamily } from './model-proxy/model-proxy-family';
import { signInFamily } from './sign-in/sign-in-family';
import { workspacesFamily } from './workspaces/workspaces-family';

/** In migration order: a family comes after those whose tables it refers to. */
export const FAMILIES: readonly Family[] = [
  healthFamily,
  accountFamily,
  workspacesFamily,
  signInFamily,
  modelProxyFamily,
];
