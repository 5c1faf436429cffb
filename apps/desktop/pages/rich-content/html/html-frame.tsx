import { type ComponentProps, useMemo } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { cn } from '../../ui/cn';
import { dropStrayPresses, isElement } from '../../ui/stray-press';
import { useLatest } from '../../ui/use-latest';
import { isWebOrMailLink } from '../file-preview/is-web-or-mail-link';
import { injectBaseTarget } from './inject-base-target';

function followLink(event: MouseEvent, openUrl: ((url: string) => void) | undefined) {
  const link = event.composedPath().find(isElement)?.closest('a, area');
  if (!link) return;
  event.preventDefault();
  const href = (link.getAttribute('href') ?? link.getAttribute('xlink:href') ?? '').trim();
  if (isWebOrMailLink(href)) openUrl?.(href);
  else if (href.startsWith('#')) link.ownerDocument.getElementById(href.slice(1))?.scrollIntoView();
}

interface HtmlFrameProps extends Pick<ComponentProps<'iframe'>, 'className' | 'style' | 'hidden'> {
  html: string;
  label: string;
  onLoaded?: (content: Document) => void;
}

/** Shows a document that may be hostile: it runs no script, submits nothing and never navigates. */
export function HtmlFrame({ html, label, onLoaded, className, ...props }: HtmlFrameProps) {
  const openUrl = useLatest(usePlatformActionsContext().onOpenUrl);
  const srcDoc = useMemo(() => injectBaseTarget(html), [html]);

  function handleLoad(frame: HTMLIFrameElement) {
    const content = frame.contentDocument;
    if (!content) return;
    dropStrayPresses(content);
    content.addEventListener('click', (event) => followLink(event, openUrl.current));
    content.addEventListener('auxclick', (event) => event.preventDefault());
    // Keys stay inside a focused frame, yet hotkeys are meant for the window, as Escape is for the view around it. Dictation
    // waits for the end of the press, and until then takes all keys.
    const passOn = (event: KeyboardEvent) => {
      if (event.type === 'keydown' && event.key !== 'Escape' && !event.ctrlKey && !event.metaKey) return;
      if (!frame.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault();
    };
    content.addEventListener('keydown', passOn);
    content.addEventListener('keyup', passOn);
    onLoaded?.(content);
  }

  return (
    <iframe
      // The shared origin lets this page catch clicks and measure. Adding "allow-scripts" would hand the bridge over.
      sandbox="allow-same-origin"
      srcDoc={srcDoc}
      title="HTML Preview"
      aria-label={label}
      className={cn('scheme-light w-full bg-white', className)}
      onLoad={(event) => handleLoad(event.currentTarget)}
      {...props}
    />
  );
}
