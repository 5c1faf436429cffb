/*
 * Shows the title of the latest release in a settings row, and the notes of all releases in a
 * dialog opened from it. Both draw on the same changelog resource, so the dialog needs no request
 * of its own.
 */
import { useState } from 'react';
import { MarkdownRenderer } from '../../rich-content/markdown/markdown-renderer';
import { useResource } from '../../stores/data/data-hooks';
import { Button } from '../../ui/button';
import { Dialog, DialogDescription, DialogHeader, DialogPanel, DialogTitle } from '../../ui/dialog';
import { SettingsRow } from '../../ui/settings/settings-row';

/**
 * The line under each release title skips a missing subtitle: version 1.2 without one reads
 * "Version 1.2", with no trailing dot.
 */
export function ReleaseNotesRow() {
  const { data: releases } = useResource('changelog');
  const [isOpen, setOpen] = useState(false);
  // The first entry counts as the latest. Nothing here sorts, so the resource has to list the
  // newest release first.
  const [latest] = releases;
  // Without releases there is no row at all. The return has to stay below the hooks, which must
  // run in each render.
  if (!latest) return null;
  return (
    <SettingsRow label="Release notes" description={latest.title}>
      <Button variant="outline" size="sm" onClick={() => setOpen(true)}>
        Read
      </Button>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        <DialogPanel className="max-w-xl">
          <DialogHeader>
            <DialogTitle>Release notes</DialogTitle>
            <DialogDescription>What each version of Ostral brought.</DialogDescription>
          </DialogHeader>
          {releases.map(({ slug, title, version, subtitle, content }) => (
            <section
              key={slug}
              className="border-border/60 border-t pt-4 text-sm [&_h2]:mt-3! [&_h2]:mb-1! [&_h2]:text-sm!"
            >
              <h3 className="font-semibold text-base">{title}</h3>
              <p className="mb-2 text-muted-foreground text-xs">
                {[`Version ${version}`, subtitle].filter(Boolean).join(' · ')}
              </p>
              <MarkdownRenderer mode="minimal">{content}</MarkdownRenderer>
            </section>
          ))}
        </DialogPanel>
      </Dialog>
    </SettingsRow>
  );
}
