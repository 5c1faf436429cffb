import { Maximize2 } from 'lucide-react';
import { useState } from 'react';
import { MarkdownRenderer } from '../rich-content/markdown/markdown-renderer';
import { IconButton } from '../ui/icon-button';
import { MarkdownDocumentViewer } from './markdown-document-viewer';

interface InfoMarkdownSectionProps {
  /** Names the text in the full-window view. */
  title: string;
  content: string;
  /** In pixels; a longer text scrolls. */
  maxHeight: number;
}

/** A markdown text in a box, with a button that shows it over the whole window. */
export function InfoMarkdownSection({ title, content, maxHeight }: InfoMarkdownSectionProps) {
  const [fullscreen, setFullscreen] = useState(false);
  return (
    <div className="group/markdown relative">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled from the keyboard */}
      <div tabIndex={0} className="focus-ring select-text overflow-y-auto px-4 py-3" style={{ maxHeight }}>
        <MarkdownRenderer mode="minimal">{content}</MarkdownRenderer>
      </div>
      <IconButton
        label="View Fullscreen"
        size="sm"
        className="absolute top-2 right-3 bg-card opacity-0 focus-visible:opacity-100 group-hover/markdown:opacity-100"
        onClick={() => setFullscreen(true)}
      >
        <Maximize2 />
      </IconButton>
      <MarkdownDocumentViewer
        isOpen={fullscreen}
        title={title}
        content={content}
        onClose={() => setFullscreen(false)}
      />
    </div>
  );
}
