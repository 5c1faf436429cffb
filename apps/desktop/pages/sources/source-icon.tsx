import { isEmoji } from '@ostral/core/icons/icon-values';
import { cn } from '../ui/cn';
import { ImageWithFallback } from '../ui/icons/image-with-fallback';

const SIZES = {
  sm: { box: 'size-5 rounded-[5px] text-2xs', picture: 'size-3.5' },
  md: { box: 'size-8 rounded-lg text-base', picture: 'size-5' },
  lg: { box: 'size-12 rounded-xl text-xl', picture: 'size-7' },
};

interface SourceIconProps {
  name: string;
  /** An emoji or the address of an image. Without one the name's first letter is shown. */
  icon?: string;
  size?: keyof typeof SIZES;
  /** In greys, until the pointer is over the enclosing `group`. */
  dimmed?: boolean;
  className?: string;
}

/** An app's logo on a tile. Decorative: the app's name always stands beside it. */
export function SourceIcon({ name, icon, size = 'md', dimmed, className }: SourceIconProps) {
  const { box, picture } = SIZES[size];
  const letter = <span className="font-medium text-muted-foreground uppercase">{[...name][0]}</span>;
  return (
    <span
      aria-hidden
      className={cn(
        'inline-flex shrink-0 select-none items-center justify-center bg-card shadow-minimal transition',
        box,
        dimmed && 'opacity-70 grayscale group-hover:opacity-100 group-hover:grayscale-0',
        className,
      )}
    >
      {!icon && letter}
      {icon &&
        (isEmoji(icon) ? (
          icon
        ) : (
          <ImageWithFallback src={icon} alt="" fallback={letter} className={picture} />
        ))}
    </span>
  );
}
