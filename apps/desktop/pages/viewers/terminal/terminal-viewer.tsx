/*
 * Shows one command with its output in a preview overlay. The tool type picks the badge, and
 * together with the command's text it decides whether the output may be search results. The rest
 * of the session passes on to TerminalOutput, which checks the lines themselves before it shows
 * them as matches.
 */
import { FileSearch, Search, Terminal } from 'lucide-react';
import { PreviewOverlay } from '../../rich-content/preview/preview-overlay';
import { ViewerContentFrame } from '../viewer-content-frame';
import { errorBanner, type ViewerProps } from '../viewer-props';
import { TerminalOutput, type TerminalOutputProps } from './terminal-output';

const TOOL_BADGES = {
  bash: { icon: Terminal, label: 'Bash', variant: 'gray' },
  grep: { icon: Search, label: 'Grep', variant: 'green' },
  glob: { icon: FileSearch, label: 'Glob', variant: 'purple' },
} as const;

/** Other commands may print times, dates or telephone numbers, which look the same. */
const NUMBERED_SEARCH = /(grep|\brg|\bag)\b.*\s(-[a-z]*n|--line-number)/is;

/**
 * isSearch is left out because the viewer derives it from the tool type and the command; a caller
 * cannot set it.
 */
interface TerminalViewerProps extends ViewerProps, Omit<TerminalOutputProps, 'isSearch'> {
  toolType?: keyof typeof TOOL_BADGES;
  description?: string;
}

/**
 * When error and output are the same text, the banner keeps just the first line: "Exit code 2\nno
 * such file" gives "Exit code 2". An error that differs from the output is shown whole, since it
 * appears nowhere else.
 */
export function TerminalViewer({
  isOpen,
  onClose,
  error,
  toolType = 'bash',
  description,
  ...session
}: TerminalViewerProps) {
  // A failed command's error is its whole output, which is shown below.
  const message = error === session.output ? error.split('\n', 1)[0] : error;
  return (
    <PreviewOverlay
      isOpen={isOpen}
      onClose={onClose}
      typeBadge={TOOL_BADGES[toolType]}
      title={description}
      error={errorBanner('Command Failed', message)}
    >
      <ViewerContentFrame title="Terminal">
        <TerminalOutput
          {...session}
          isSearch={toolType === 'grep' || NUMBERED_SEARCH.test(session.command)}
        />
      </ViewerContentFrame>
    </PreviewOverlay>
  );
}
