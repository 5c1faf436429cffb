import type { PreviewError } from '../rich-content/preview/preview-content';

export interface ViewerProps {
  isOpen: boolean;
  onClose: () => void;
  /** Shown as a banner above the content. */
  error?: string;
}

/** The call of an MCP tool, shown above its result. */
export interface ToolCallProps {
  qualifiedToolName?: string;
  toolInput?: unknown;
}

export function errorBanner(label: string, message: string | undefined): PreviewError | undefined {
  return message ? { label, message } : undefined;
}
