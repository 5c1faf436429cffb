import type { AuthRpc } from './rpc/auth';
import type { LlmRpc } from './rpc/llm';
import type { MemoryRpc } from './rpc/memory';
import type { PlatformRpc } from './rpc/platform';
import type { ReferralsRpc } from './rpc/referrals';
import type { SessionRpc } from './rpc/session';
import type { SkillsRpc } from './rpc/skills';
import type { SyncToWebRpc } from './rpc/sync-to-web';
import type { TeamMemoryRpc } from './rpc/team-memory';
import type { ThemeRpc } from './rpc/theme';
import type { WorkspaceRpc } from './rpc/workspace';

/** Every RPC method, by name. Each family declares its own in `rpc/`. */
export type RpcMethods = unknown &
  WorkspaceRpc &
  ThemeRpc &
  LlmRpc &
  SessionRpc &
  SkillsRpc &
  MemoryRpc &
  AuthRpc &
  PlatformRpc &
  ReferralsRpc &
  SyncToWebRpc &
  TeamMemoryRpc;
