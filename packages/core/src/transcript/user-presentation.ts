import type { ContentBadge } from './content-badge';
import type { StoredAttachment } from './stored-attachment';

/** A stored attachment as a row keeps it: never with inline content or thumbnails. */
export type AttachmentPresentation = StoredAttachment;

/** The note that tells the user which model was chosen automatically for a turn, and why. */
export interface ModelRoutingPresentation {
  provider: 'morph';
  action: string;
  reason: string;
  selectedModel: string;
  selectedAdvisorModel?: string;
  baseModel: string;
  baseAdvisorModel?: string;
  difficulty?: string;
  latencyMs?: number;
}

/** The display extras of a user row. */
export interface OstralUserPresentation {
  badges?: ContentBadge[];
  attachments?: AttachmentPresentation[];
  /** The application sent the row on the user's behalf, so its text is not shown. */
  internal?: boolean;
  /** The user may have named files with "@path" in it, which a retry includes again. */
  mayNameFiles?: boolean;
  modelRouting?: ModelRoutingPresentation;
}
