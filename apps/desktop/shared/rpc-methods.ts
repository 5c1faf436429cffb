import type { ActionCardsRpc } from './rpc/action-cards';
import type { AuthRpc } from './rpc/auth';
import type { BrowserRpc } from './rpc/browser';
import type { ConfigRpc } from './rpc/config';
import type { ConnectorsRpc } from './rpc/connectors';
import type { FloatingSpriteRpc } from './rpc/floating-sprite';
import type { HeartbeatRpc } from './rpc/heartbeat';
import type { IntegrationsRpc } from './rpc/integrations';
import type { LegalRpc } from './rpc/legal';
import type { LlmRpc } from './rpc/llm';
import type { LocalMcpRpc } from './rpc/local-mcp';
import type { MemoryRpc } from './rpc/memory';
import type { PlatformRpc } from './rpc/platform';
import type { PopPhoneRpc } from './rpc/pop-phone';
import type { ReferralsRpc } from './rpc/referrals';
import type { SessionRpc } from './rpc/session';
import type { SkillsRpc } from './rpc/skills';
import type { SyncToWebRpc } from './rpc/sync-to-web';
import type { TasksRpc } from './rpc/tasks';
import type { TeamMemoryRpc } from './rpc/team-memory';
import type { TestControlRpc } from './rpc/test-control';
import type { ThemeRpc } from './rpc/theme';
import type { WorkspaceRpc } from './rpc/workspace';

/** Every RPC method, by name. Each family declares its own in `rpc/`. */
export type RpcMethods = unknown &
  ActionCardsRpc &
  WorkspaceRpc &
  ThemeRpc &
  ConfigRpc &
  PopPhoneRpc &
  LlmRpc &
  LocalMcpRpc &
  SessionRpc &
  SkillsRpc &
  MemoryRpc &
  BrowserRpc &
  ConnectorsRpc &
  FloatingSpriteRpc &
  IntegrationsRpc &
  AuthRpc &
  HeartbeatRpc &
  LegalRpc &
  PlatformRpc &
  ReferralsRpc &
  SyncToWebRpc &
  TasksRpc &
  TestControlRpc &
  TeamMemoryRpc;
