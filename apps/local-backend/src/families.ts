import { accountFamily } from './account/account-family';
import { desktopMigrationFamily } from './desktop-migration/desktop-migration-family';
import { docsFamily } from './docs/docs-family';
import type { Family } from './family';
import { healthFamily } from './health/health-family';
import { modelProxyFamily } from './model-proxy/model-proxy-family';
import { modelRouterFamily } from './model-router/model-router-family';
import { profileFamily } from './profile/profile-family';
import { referralsFamily } from './referrals/referrals-family';
import { sessionRegistryFamily } from './session-registry/session-registry-family';
import { signInFamily } from './sign-in/sign-in-family';
import { teamMemoryFamily } from './team-memory/team-memory-family';
import { workspacesFamily } from './workspaces/workspaces-family';
import { writingStyleFamily } from './writing-style/writing-style-family';

/** In migration order: a family comes after those whose tables it refers to. */
export const FAMILIES: readonly Family[] = [
  healthFamily,
  docsFamily,
  accountFamily,
  workspacesFamily,
  signInFamily,
  modelProxyFamily,
  profileFamily,
  teamMemoryFamily,
  writingStyleFamily,
  desktopMigrationFamily,
  referralsFamily,
  modelRouterFamily,
  sessionRegistryFamily,
];
