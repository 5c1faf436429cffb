import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';
import type { OstralContextBlock } from '@ostral/core/agent/context-block';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { BackendConfig } from './backend-config';
import type { Diagnosis } from './errors/stream-failure';

interface SystemPromptOptions
  extends Pick<
    BackendConfig,
    | 'debugMode'
    | 'codeModeEnabled'
    | 'extraSystemPromptSections'
    | 'onboardingNextStepsHint'
    | 'writingStyles'
  > {
  pinnedPreferencesPrompt: string;
  workingDirectory?: string;
  advisorModel?: string;
}

interface TurnInput {
  text: string;
  attachments: FileAttachment[];
  modelContextBlocks?: OstralContextBlock[];
  userMessageUuid?: string;
  contextMessageUuid?: string;
  workspaceRootPath: string;
  session: BackendConfig['session'];
  accountsBlock?: string;
}

/** What the driver leaves to others: the words the model reads, and the search for the cause of a crash. */
export interface AgentCollaborators {
  getSystemPrompt(options: SystemPromptOptions): string;
  getMiniAgentSystemPrompt(workspaceRootPath: string): string;
  buildSDKUserMessages(turn: TurnInput): SDKUserMessage[];
  /** Checks the connection of the given configuration, which is that of the agent that failed. */
  diagnoseFailure(rawError: string, config: BackendConfig): Promise<Diagnosis>;
}
