import type { ToolDetailTarget } from '../../viewers/tool-results/tool-detail-view';

export interface LinkHandlers {
  onOpenUrl?: (url: string) => void;
  /** Takes a path or a session file reference. */
  onOpenFile?: (path: string) => void;
}

export interface TranscriptHandlers extends LinkHandlers {
  onOpenToolDetails?: (target: ToolDetailTarget) => void;
  onForkAssistantMessage?: (uuid: string) => void;
}
