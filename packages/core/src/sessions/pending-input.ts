import type { OstralContextBlock } from '../agent/context-block';
import type { ContentBadge } from '../transcript/content-badge';
import type { StoredAttachment } from '../transcript/stored-attachment';

/** "now" interrupts the running turn; the other two wait for its end. */
export type SendPriority = 'now' | 'next' | 'later';

export interface OnboardingNextStep {
  slug: string;
  name: string;
  description: string;
  requiredApps: string[];
}

export interface SendMessageOptions {
  ultrathinkEnabled?: boolean;
  skillSlugs?: string[];
  badges?: ContentBadge[];
  priority?: SendPriority;
  onboardingNextSteps?: OnboardingNextStep[];
  /** The names of files that the user chose for the message, and that could not be attached. */
  missingFiles?: string[];
  /** The remaining options are set by the main process alone; a page cannot send them. */
  internalCaller?: boolean;
  /** The message came from a window, where the user may have typed "@path" to include a file. */
  isFromUser?: boolean;
  modelContextBlocks?: OstralContextBlock[];
  bypassPreconditions?: boolean;
  /** Nobody is watching this send, as with automations and scheduled dispatches. */
  unattended?: boolean;
  attachmentRecoveryAttempt?: boolean;
}

/** A user message that waits for the running turn to end. */
export interface PendingInput {
  id: string;
  content: string;
  queuedAt: number;
  /** The one that the user had chosen for the chat by then. */
  folder?: string;
  priority?: SendPriority;
  storedAttachments?: StoredAttachment[];
  options?: SendMessageOptions;
  /** Only the user sends it: it waited when the agent was stopped or the application ended, or a skill that it names lacks something. */
  isHeld?: boolean;
}
