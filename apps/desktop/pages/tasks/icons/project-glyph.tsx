import { isEmoji } from '@ostral/core/icons/icon-values';
import { cn } from '../../ui/cn';
import { NamedIcon } from '../../ui/icons/named-icon';

function iconInitials(name: string): string {
  const [first = [], second] = name
    .trim()
    .split(/\s+/)
    .map((word) => [...word]);
  const letters = second ? [first[0], second[0]] : first.slice(0, 2);
  return letters.join('').toUpperCase().padEnd(2, '·');
}

interface ProjectGlyphProps {
  /** An emoji, or the name of an icon. */
  icon: string | null;
  /** Its initials stand in for a missing icon; without a name, a folder does. */
  name?: string;
  className?: string;
}

/** A project's icon, as large as the font. Decorative: the project is always named beside it. */
export function ProjectGlyph({ icon, name, className }: ProjectGlyphProps) {
  const value = icon?.trim() ?? '';
  let glyph = <NamedIcon name={value} className="size-[1em] text-muted-foreground" />;
  if (isEmoji(value)) glyph = <span>{value}</span>;
  else if (!value && name !== undefined)
    // Drawn by the style, so that the initials count as a picture and not as the text of their button.
    glyph = (
      <span
        data-initials={iconInitials(name)}
        className="font-bold text-[0.64em] text-muted-foreground before:content-[attr(data-initials)]"
      />
    );
  return (
    <span aria-hidden className={cn('inline-flex shrink-0 items-center text-base leading-none', className)}>
      {glyph}
    </span>
  );
}
