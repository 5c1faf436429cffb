import type { ReactNode } from 'react';
import { PageBody, PageColumn } from '../ui/page-column';
import { PageHeader } from '../ui/page-header';
import { Spinner } from '../ui/spinner';

interface SettingsPageFrameProps {
  title: string;
  /** Shows a spinner in place of the sections. */
  loading?: boolean;
  /** For a page that may hold no control, and so could not be scrolled from the keyboard. */
  focusable?: boolean;
  children?: ReactNode;
}

export function SettingsPageFrame({ title, loading, focusable, children }: SettingsPageFrameProps) {
  return (
    <PageColumn>
      <PageHeader title={title} />
      <div className="fade-edges-y flex min-h-0 flex-1 flex-col">
        {loading ? (
          <Spinner className="m-auto text-lg text-muted-foreground" />
        ) : (
          <PageBody focusable={focusable} className="pt-6">
            {children}
          </PageBody>
        )}
      </div>
    </PageColumn>
  );
}
