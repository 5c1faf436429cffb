import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { LabelConfig } from '@ostral/core/labels/label-config';
import type { MentionableApp } from '@ostral/core/mentions/app-mention-items';
import type { ContextWindowBeforeCompaction } from '@ostral/core/models/context-windows';
import type { EffortLevel } from '@ostral/core/models/effort';
import type { SessionDebugDiagnostics } from '@ostral/core/sessions/session-runtime-projection';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import type { ContentBadge } from '@ostral/core/transcript/content-badge';
import type { ReactNode, RefObject } from 'react';
import type { RichInputHandle } from './rich-input/rich-input-handle';

export interface SubmitOptions {
  priority: 'now';
}

/** Every argument but the text is absent when there is nothing to pass. */
export type ComposerSubmitHandler = (
  text: string,
  attachments?: FileAttachment[],
  skillSlugs?: string[],
  options?: SubmitOptions,
  badges?: ContentBadge[],
) => void;

export interface ContextStatus {
  isCompacting: boolean;
  inputTokens?: number;
  contextMaxTokens?: number;
  debugDiagnostics?: SessionDebugDiagnostics;
}

/** What the composer hands to the popover in which the agent adds a label. */
export interface AddLabelPopoverProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  defaultValue: string;
  workspaceRootPath: string;
  /** The invisible element above whose start the popover opens. */
  trigger: ReactNode;
}

export interface ModelChoiceProps {
  currentModel?: string;
  onModelChange?: (modelId: string, connectionSlug?: string) => void;
  onConnectionChange?: (connectionSlug: string) => void;
  connectionUnavailable?: boolean;
  /** The chat has started on its connection, and only its models can be chosen. */
  connectionFixed?: boolean;
  /** Undefined is "No Thinking". */
  effort?: EffortLevel;
  onEffortChange?: (effort: EffortLevel | undefined) => void;
  /** Undefined is "Auto". */
  contextWindowBeforeCompaction?: number;
  onContextWindowBeforeCompactionChange?: (window: ContextWindowBeforeCompaction | undefined) => void;
  imageModel?: string;
  onImageModelChange?: (imageModel: string) => void;
}

export interface WorkingDirectoryProps {
  workingDirectory?: string;
  /** Without it the composer has no folder control. */
  onWorkingDirectoryChange?: (path: string) => void;
  /** Answers whether the workspace's default was stored. */
  onSetDefaultFolder?: (path: string) => Promise<boolean>;
  sessionFolderPath?: string;
}

/** What a screen decides about its composer. The input zone passes these on unchanged. */
export interface ComposerOwnerProps extends ModelChoiceProps, WorkingDirectoryProps {
  placeholder?: string | readonly string[];
  disabled?: boolean;
  compactMode?: boolean;
  onSubmit?: ComposerSubmitHandler;
  onStop?: (silent: boolean) => void;
  onBackground?: () => void;
  /** The composer keeps the draft and the attachments itself when these are absent. */
  inputValue?: string;
  onInputChange?: (text: string) => void;
  /** Changes the draft as it stands once this composer has gone, when another may show it. */
  onLateInput?: (change: (input: string) => string) => void;
  attachmentsValue?: readonly FileAttachment[];
  onAttachmentsChange?: (attachments: FileAttachment[]) => void;
  /** Adds a file that was still being read as this composer went. */
  onLateAttachment?: (attachment: FileAttachment) => void;
  integrations?: readonly MentionableApp[];
  skills?: readonly LoadedSkill[];
  labels?: readonly LabelConfig[];
  workspaceId?: string | null;
  /** Supplied by the chat, because that popover holds a chat of its own. */
  renderAddLabelPopover?: (props: AddLabelPopoverProps) => ReactNode;
}

export interface FreeformInputProps extends ComposerOwnerProps {
  sessionId?: string;
  isProcessing?: boolean;
  isEmptySession?: boolean;
  /** The chat does not exist yet, so its toolbar has nothing to act on. */
  isOpening?: boolean;
  /** The container draws the frame. */
  unstyled?: boolean;
  inputRef?: RefObject<RichInputHandle | null>;
  /** Whether there is something that the user may go on with: a message, a dictation, or a new label's description. */
  onBegunChange?: (isBegun: boolean) => void;
  currentLabel?: string | null;
  /** Called without a label to clear it. */
  onLabelSelect?: (labelId: string | undefined) => void;
  currentConnection?: string;
  contextStatus?: ContextStatus;
  /** Each increase opens the choice of the context window. */
  compactionSettingsOpenRequest?: number;
}
