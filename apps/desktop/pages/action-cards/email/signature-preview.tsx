import { type MouseEvent, useMemo } from 'react';
import { openLink } from '../../platform/open-link';
import { TrustedHtml } from '../../ui/trusted-html';
import { sanitizeSignatureHtml } from './sanitize-signature-html';

export function SignaturePreview({
  html,
  onOpenExternal = openLink,
}: {
  html: string;
  onOpenExternal?: (url: string) => void;
}) {
  const safeHtml = useMemo(() => sanitizeSignatureHtml(html), [html]);

  function followLink(event: MouseEvent): void {
    const url = event.target instanceof Element && event.target.closest('[href]')?.getAttribute('href');
    if (!url) return;
    event.preventDefault();
    onOpenExternal(url);
  }

  return (
    // Containment keeps a positioned element of the signature from covering the card.
    <div
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a long signature is scrolled from the keyboard
      tabIndex={0}
      className="focus-ring max-h-25 overflow-y-auto border-t px-3 py-2 text-muted-foreground text-xs contain-paint [&_a]:cursor-pointer [&_a]:underline"
      onClickCapture={followLink}
    >
      <TrustedHtml html={safeHtml} source="sanitized-email-signature" />
    </div>
  );
}
