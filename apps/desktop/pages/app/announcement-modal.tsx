/*
 * Shows an announcement as a dialog with a Markdown body and one or two buttons. Closing the
 * dialog and pressing a button both end in acknowledgeAnnouncement.
 */
import type { Announcement } from '@ostral/contract/announcement';
import { MarkdownRenderer } from '../rich-content/markdown/markdown-renderer';
import { acknowledgeAnnouncement } from '../stores/app/announcement-store';
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogPanel,
  DialogTitle,
} from '../ui/dialog';
import { AnnouncementButton } from './announcement-button';

export function AnnouncementModal({ announcement }: { announcement: Announcement }) {
  // These defaults stand in for undefined only; an empty title stays empty.
  const { id, title = 'Announcement', bodyMarkdown = '', cta, secondaryCta } = announcement;
  // The dialog is open for as long as it is rendered, so the only change it can ask for is to
  // close. It holds no state of its own: it disappears when the parent stops rendering it. Without
  // a cta, the main button gets an action with no url, which merely acknowledges.
  return (
    <Dialog open onOpenChange={() => acknowledgeAnnouncement(id)}>
      <DialogPanel className="max-w-md">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription className="sr-only">App announcement</DialogDescription>
        </DialogHeader>
        <MarkdownRenderer mode="minimal">{bodyMarkdown}</MarkdownRenderer>
        <DialogFooter>
          {secondaryCta && <AnnouncementButton announcementId={id} action={secondaryCta} variant="outline" />}
          <AnnouncementButton announcementId={id} action={cta ?? { label: 'Close announcement' }} />
        </DialogFooter>
      </DialogPanel>
    </Dialog>
  );
}
