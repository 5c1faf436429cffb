import { createContext, type ReactNode } from 'react';

export interface MarkdownLinkOptions {
  /** Without it, a link goes to the window's `onOpenUrl`. */
  onUrlClick?: (url: string) => void;
  onFileClick?: (path: string) => void;
  /** Replaces the whole link element, except for a file link that `onFileClick` takes. */
  renderLink?: (target: string, content: ReactNode) => ReactNode;
}

interface MarkdownOptions extends MarkdownLinkOptions {
  collapsible?: boolean;
  /** The code of the diagram that opens the text, when that diagram is to have no expand button. */
  leadingDiagram?: string;
}

/** Options reach the elements through this, so that the element map never changes and no block is remounted. */
export const MarkdownOptionsContext = createContext<MarkdownOptions>({});
