import type { SdkTool } from '@ostral/claude-agent-sdk/tools';
import type { SessionToolGates } from './tool-gates';

export interface SessionToolScope {
  /** The key under which a handler looks up its host callbacks, at each call. */
  sessionId: string;
  workspaceRootPath: string;
  workspaceId: string;
}

/** Related tools of the "session" server. They are made anew for each agent and process of the engine, and keep only what it has seen. */
export interface SessionToolFamily {
  /** While it is closed the tools are absent, rather than present and failing. */
  gate?: keyof SessionToolGates;
  /** The app on this machine that the tools reach, and that their names begin with. They come and go with its connection. */
  localApp?: string;
  /** The tools that the agent reaches through the sandbox instead while connector code mode is on. */
  codeModeToolNames?: readonly string[];
  createTools(scope: SessionToolScope): SdkTool[];
}
