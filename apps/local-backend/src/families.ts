import { accountFamily } from './account/account-family';
import { actionCardsFamily } from './action-cards/action-cards-family';
import { announcementsFamily } from './announcements/announcements-family';
import { bugReportsFamily } from './bug-reports/bug-reports-family';
import { connectorsFamily } from './connectors/connectors-family';
import { desktopMigrationFamily } from './desktop-migration/desktop-migration-family';
import { dictationFamily } from './dictation/dictation-family';
import { docsFamily } from './docs/docs-family';
import { egressFamily } from './egress/egress-family';
import type { Family } from './family';
import { healthFamily } from './health/health-family';
import { heartbeatFamily } from './heartbeat/heartbeat-family';
import { hostedAgentFamily } from './hosted-agent/hosted-agent-family';
import { legalFamily } from './legal/legal-family';
import { mobileLogFamily } from './mobile-log/mobile-log-family';
import { modelProxyFamily } from './model-proxy/model-proxy-family';
import { modelRouterFamily } from './model-router/model-router-family';
import { profileFamily } from './profile/profile-family';
import { referralsFamily } from './referrals/referrals-family';
import { sessionRegistryFamily } from './session-registry/session-registry-family';
import { sharesFamily } from './shares/shares-family';
import { signInFamily } from './sign-in/sign-in-family';
import { stagedUploadsFamily } from './staged-uploads/staged-uploads-family';
import { tasksFamily } from './tasks/tasks-family';
import { teamMemoryFamily } from './team-memory/team-memory-family';
import { testSeedingFamily } from './test-seeding/test-seeding-family';
import { workspacesFamily } from './workspaces/workspaces-family';
import { writingStyleFamily } from './writing-style/writing-style-family';

/** In migration order: a family comes after those whose tables it refers to. */
export const FAMILIES: readonly Family[] = [
  healthFamily,
  docsFamily,
  accountFamily,
  workspacesFamily,
  signInFamily,
  legalFamily,
  modelProxyFamily,
  profileFamily,
  teamMemoryFamily,
  writingStyleFamily,
  desktopMigrationFamily,
  referralsFamily,
  announcementsFamily,
  modelRouterFamily,
  sessionRegistryFamily,
  sharesFamily,
  bugReportsFamily,
  dictationFamily,
  egressFamily,
  stagedUploadsFamily,
  mobileLogFamily,
  tasksFamily,
  connectorsFamily,
  actionCardsFamily,
  heartbeatFamily,
  hostedAgentFamily,
  testSeedingFamily,
];
