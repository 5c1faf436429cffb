import type { ComponentProps } from 'react';
import type { ExtraProps } from 'react-markdown';
import { useScrollFadeMask } from '../frame/use-scroll-fade-mask';

/** Where there is no room for its last columns, a Mac shows no scroll bar, and a table without totals would look whole. */
export function MarkdownTable({ children, dir }: ComponentProps<'table'> & ExtraProps) {
  const { scrollRef, maskImage } = useScrollFadeMask();
  return (
    <div className="my-2 overflow-hidden rounded-lg border">
      {/* One in Arabic or Hebrew begins on the right. */}
      <div
        ref={scrollRef}
        className="overflow-x-auto has-[>table:dir(rtl)]:[direction:rtl]"
        style={{ maskImage }}
      >
        <table dir={dir}>{children}</table>
      </div>
    </div>
  );
}
