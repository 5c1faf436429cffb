/*
 * An icon button that copies text, along with an HTML form where the caller can make one, and
 * shows a check mark for as long as `useCopy` reports the copy as done.
 */
import { Check, Copy } from 'lucide-react';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { useCopy } from '../../ui/use-copy';

interface CopyButtonProps {
  content: string;
  /**
   * Called on click, not before. Its promise is passed on without waiting, so that `copy` still
   * runs within the click.
   */
  toHtml?: () => Promise<string>;
  title?: string;
  size?: 'sm' | 'md';
  /** What the console says before the error of a failed copy. */
  failureLog?: string;
  className?: string;
}

export function CopyButton({
  content,
  toHtml,
  title = 'Copy',
  size,
  failureLog,
  className,
}: CopyButtonProps) {
  const { copied, copy } = useCopy(failureLog);
  return (
    <IconButton
      label={copied ? 'Copied!' : title}
      size={size}
      className={cn(className, copied && 'opacity-100')}
      onClick={() => copy(content, toHtml?.())}
    >
      {copied ? <Check className="text-success" /> : <Copy />}
    </IconButton>
  );
}
