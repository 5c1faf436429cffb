/*
 * Draws a card's attachment list and the button that adds to it, from the object
 * `useCardAttachments` returns. A chip shows its file at once with name and size, then looks up
 * where the file lies and adds the folder when a label comes back. Opening, removing and attaching
 * are handed back to that object, so nothing here changes the list itself. The only local state is
 * the looked-up path, held per chip.
 */
import { Paperclip, X } from 'lucide-react';
import { type MouseEvent, useEffect, useState } from 'react';
import { useFolderLabel } from '../../platform/use-folder-label';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { Spinner } from '../../ui/spinner';
import { useLatest } from '../../ui/use-latest';
import type { CardAttachments } from './use-card-attachments';

/** Names are shown in full, since versions of a document often differ at the end. */
const CHIP = 'flex min-h-6.5 items-center gap-1.5 rounded-md bg-foreground/5 px-2 text-xs';

/** Whoever attaches a file while they write goes on writing there. From a button, their words would go to the chat's field. */
const leavesCaret = { onMouseDown: (event: MouseEvent) => event.preventDefault() };

/** Tells one pupil's "Essay.docx" from another's before it goes to somebody's parents. */
function AttachmentButton({
  chip: { ref, sizeLabel },
  findAttachment,
  onOpenAttachment,
}: Pick<CardAttachments, 'findAttachment' | 'onOpenAttachment'> & {
  chip: CardAttachments['chips'][number];
}) {
  // Empty until the lookup answers, and still empty when it finds nothing; the tooltip then uses
  // the file name. Chips are keyed by attachment id, so one file's path does not carry over to
  // another.
  const [path, setPath] = useState('');
  // `findAttachment` is a new function on each render of the hook. As a dependency of the effect
  // it would start a lookup every time; through the ref, the effect runs again only for another
  // id.
  const latestFind = useLatest(findAttachment);
  useEffect(() => {
    // A failed lookup is swallowed because the path is only extra detail here. A click does its
    // own lookup.
    latestFind.current(ref.id).then(
      (found = '') => setPath(found),
      () => {},
    );
  }, [ref.id, latestFind]);
  const folder = useFolderLabel(path);
  return (
    <button
      type="button"
      title={`Open ${path || ref.filename}`}
      className="focus-ring flex items-center gap-1.5 rounded-md text-left"
      onClick={() => onOpenAttachment(ref)}
    >
      <Paperclip className="size-3 shrink-0 text-muted-foreground" />
      <span className="wrap-anywhere py-1">{ref.filename}</span>
      {folder && <span className="wrap-anywhere text-muted-foreground">{folder}</span>}
      <span className="shrink-0 text-muted-foreground">{sizeLabel}</span>
    </button>
  );
}

export function CardAttachmentChips({
  chips,
  uploadingCount,
  findAttachment,
  onOpenAttachment,
  onRemoveAttachment,
}: CardAttachments) {
  // Without this, a card with no files would still get an empty, padded list. An upload alone is
  // enough to show it: with no chips and a count of 2, two spinner rows appear.
  if (chips.length === 0 && uploadingCount === 0) return null;
  return (
    <ul aria-label="Attachments" className="flex flex-wrap gap-1.5 px-3 pb-3">
      {chips.map((chip) => (
        <li key={chip.ref.id} className={cn(CHIP, 'group/chip relative')}>
          <AttachmentButton chip={chip} findAttachment={findAttachment} onOpenAttachment={onOpenAttachment} />
          {chip.removable && (
            <button
              {...leavesCaret}
              type="button"
              aria-label={`Remove ${chip.ref.filename}`}
              className="focus-ring absolute inset-y-0 right-0 flex w-6.5 items-center justify-center rounded-md bg-foreground-10 opacity-0 transition-opacity focus-visible:opacity-100 group-hover/chip:opacity-100"
              onClick={() => onRemoveAttachment(chip.ref)}
            >
              <X className="size-3" />
            </button>
          )}
        </li>
      ))}
      {[...Array(uploadingCount).keys()].map((upload) => (
        <li key={upload} className={cn(CHIP, 'text-muted-foreground')}>
          <Spinner />
          Uploading…
        </li>
      ))}
    </ul>
  );
}

/**
 * Preventing the default on mouse down keeps the focus where it was, yet the click still fires.
 */
export function AttachFilesButton({ attachDisabled, onAttachClick }: CardAttachments) {
  return (
    <Button {...leavesCaret} variant="outline" size="sm" disabled={attachDisabled} onClick={onAttachClick}>
      <Paperclip className="size-3.5" />
      Attach files
    </Button>
  );
}
