/*
 * Copies the given text on a click, and shows a check mark and `Copied!` for as long as `useCopy`
 * reports it.
 */
import { Check, Copy } from 'lucide-react';
import { Button } from '../../ui/button';
import { useCopy } from '../../ui/use-copy';

export function CopyTextButton({ text }: { text: string }) {
  const { copied, copy } = useCopy();
  return (
    <Button
      variant="ghost"
      size="xs"
      className={copied ? 'text-success-text' : 'text-muted-foreground'}
      onClick={() => copy(text)}
    >
      {copied ? <Check /> : <Copy />}
      {copied ? 'Copied!' : 'Copy'}
    </Button>
  );
}
