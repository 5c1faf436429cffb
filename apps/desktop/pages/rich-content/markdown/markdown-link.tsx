import { filePathOfLink } from '@ostral/core/markdown/file-links';
import { type ComponentProps, createContext, type MouseEvent, useContext } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { MarkdownOptionsContext } from './markdown-options';

/** A picture in a link is no link of its own: a click would open both. */
export const IsInLinkContext = createContext(false);

const TELEPHONE = /^tel:/i;
const WEB_OR_MAIL = /^(https?|mailto):/i;

/** Footnotes. The sanitiser puts a prefix before every id. */
function scrollToFragment(link: Element, fragment: string): void {
  const id = CSS.escape(`user-content-${fragment.slice(1)}`);
  link.closest('.markdown-content')?.querySelector(`#${id}`)?.scrollIntoView({ block: 'nearest' });
}

/** A link in agent-written text. Whatever its target, a click never navigates the window. */
export function MarkdownLink({ href, id, title, children }: ComponentProps<'a'>) {
  const { onUrlClick, onFileClick, renderLink } = useContext(MarkdownOptionsContext);
  const { onOpenUrl, onOpenFile } = usePlatformActionsContext();
  const target = href ?? '';
  const filePath = filePathOfLink(target);
  const isFragment = target.startsWith('#');

  // Nothing here can call it, so it is there to be read, also where only "Call Ada" was written.
  if (TELEPHONE.test(target))
    return (
      <>
        {children}
        {!/(?:\d\D*){3}/.test(String(children)) && ` (${target.replace(TELEPHONE, '')})`}
      </>
    );
  if (target && renderLink && !isFragment && !(filePath && onFileClick)) return renderLink(target, children);

  function follow(event: MouseEvent) {
    const open = filePath ? (onFileClick ?? onUrlClick ?? onOpenFile) : (onUrlClick ?? onOpenUrl);
    // The shell hands a new window for such an address to the system.
    if (!open && WEB_OR_MAIL.test(target)) return;
    event.preventDefault();
    if (isFragment) scrollToFragment(event.currentTarget, target);
    else if (target) open?.(filePath ?? target);
  }

  return (
    <a
      href={target || undefined}
      id={id}
      // Links to the offers to two clients can read the same.
      title={title ?? filePath}
      target="_blank"
      rel="noreferrer"
      onClick={follow}
      onAuxClick={(event) => event.button === 1 && follow(event)}
    >
      <IsInLinkContext value>{children}</IsInLinkContext>
    </a>
  );
}
