/*
 * Maps the name of each resource to the type that declares its operations, so that the parameters
 * and result of a call can be looked up by resource and operation. For example,
 * `ResourceOperations['labels']['delete']['result']` is `{ strippedSessions: number }`. The
 * resources about tasks come in through `extends`, the others are listed here. All of this is
 * types, which are gone at run time, so nothing here checks the values that a request really
 * carries.
 */
import type { ActionCardsResource, AwaitedRepliesResource } from './resources/action-cards';
import type { AuthResource } from './resources/auth';
import type { AutomationsResource } from './resources/automations';
import type { ChangelogResource } from './resources/changelog';
import type { ConfigResource } from './resources/config';
import type { HeartbeatSettingsResource } from './resources/heartbeat-settings';
import type { IntegrationsResource } from './resources/integrations';
import type { LabelsResource } from './resources/labels';
import type { LlmConnectionsResource } from './resources/llm-connections';
import type { LocalMcpConfigResource } from './resources/local-mcp-config';
import type { MobileCompanionResource } from './resources/mobile-companion';
import type { ProfileResource } from './resources/profile';
import type { SessionsResource } from './resources/sessions';
import type { SkillsResource } from './resources/skills';
import type { TaskResources } from './resources/tasks';
import type { ThemeResource } from './resources/theme';
import type { ViewsResource } from './resources/views';
import type { WorkspaceNewsResource, WorkspacesResource } from './resources/workspaces';

/** Every resource with its operations. Each is declared in `resources/`. */
export interface ResourceOperations extends TaskResources {
  /**
   * These keys share one namespace with the inherited ones: a key that `TaskResources` also has
   * must keep a compatible type, or the interface does not compile.
   */
  actionCards: ActionCardsResource;
  awaitedReplies: AwaitedRepliesResource;
  automations: AutomationsResource;
  changelog: ChangelogResource;
  config: ConfigResource;
  heartbeatSettings: HeartbeatSettingsResource;
  integrations: IntegrationsResource;
  labels: LabelsResource;
  llmConnections: LlmConnectionsResource;
  localMcpConfig: LocalMcpConfigResource;
  sessions: SessionsResource;
  skills: SkillsResource;
  theme: ThemeResource;
  views: ViewsResource;
  workspaces: WorkspacesResource;
  workspaceNews: WorkspaceNewsResource;
  auth: AuthResource;
  mobileCompanion: MobileCompanionResource;
  profile: ProfileResource;
}
