/*
 * Shows a text as highlighted code in an overlay, below the input of the tool if one is named. The
 * language is the caller's, or else guessed from the title and then the content, and it also
 * labels the badge.
 */
import { Code } from 'lucide-react';
import { CodeBlock } from '../rich-content/code/code-block';
import { detectContentLanguage, languageForFileName } from '../rich-content/code/content-language';
import { PreviewOverlay } from '../rich-content/preview/preview-overlay';
import { ToolInputSection } from './tool-input-section';
import { ViewerContentFrame } from './viewer-content-frame';
import { errorBanner, type ToolCallProps, type ViewerProps } from './viewer-props';

interface DocumentPreviewViewerProps extends ViewerProps, ToolCallProps {
  content: string;
  language?: string;
  title?: string;
}

/**
 * Only a title with a slash or a dot is taken for a file name, so the default "Preview" goes
 * straight to the content. A file name that yields just "text" is no answer either, and the
 * content decides.
 */
function guessLanguage(title: string, content: string): string {
  const byName = /[/.]/.test(title) ? languageForFileName(title) : 'text';
  return byName === 'text' ? detectContentLanguage(content) : byName;
}

export function DocumentPreviewViewer(props: DocumentPreviewViewerProps) {
  const { isOpen, onClose, error, content, title = 'Preview', qualifiedToolName, toolInput } = props;
  const language = props.language ?? guessLanguage(title, content);
  return (
    <PreviewOverlay
      isOpen={isOpen}
      onClose={onClose}
      typeBadge={{ icon: Code, label: language, variant: 'gray' }}
      title={title}
      error={errorBanner('Tool Failed', error)}
    >
      <ViewerContentFrame title="Preview">
        <div className="space-y-4 p-5">
          {qualifiedToolName && <ToolInputSection toolName={qualifiedToolName} input={toolInput} />}
          <CodeBlock code={content} language={language} mode="minimal" />
        </div>
      </ViewerContentFrame>
    </PreviewOverlay>
  );
}
