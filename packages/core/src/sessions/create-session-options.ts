import type { SessionFields } from './session-fields';

export interface CreateSessionOptions
  extends Pick<
    SessionFields,
    | 'sourceOverrides'
    | 'hidden'
    | 'label'
    | 'projectId'
    | 'todoTaskId'
    | 'isFlagged'
    | 'triggeredBy'
    | 'contextBundleId'
    | 'model'
    | 'effort'
  > {
  name?: string;
  /** A path, "none" for the session's own folder, or "user_default" (as when absent) for the workspace's. */
  workingDirectory?: string;
  /** The slug of the preferred LLM connection. */
  llmConnection?: string;
  systemPromptPreset?: 'default' | 'mini';
}
