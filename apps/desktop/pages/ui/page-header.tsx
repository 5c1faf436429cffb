/*
 * Draws the bar at the top of a page, with a title in the middle and optional controls beside it
 * and at both ends. The bar carries the window's drag class, so the slots for controls are wrapped
 * in an element that opts out of it. The title is tidied and shortened before it is shown, and
 * becomes the trigger of a menu when menu items are given. The left padding follows a context
 * value unless the header is told otherwise.
 */
import { ChevronDown } from 'lucide-react';
import { createContext, type ReactNode, useContext } from 'react';
import { cn } from './cn';
import { DropdownMenu, DropdownPanel, DropdownTrigger } from './dropdown-menu';

/** True where a header reaches the window's corner and so would lie under the macOS window buttons. */
export const StoplightContext = createContext(false);

interface PageHeaderProps {
  title?: string;
  badge?: ReactNode;
  /** Items of a menu that the title opens. */
  titleMenu?: ReactNode;
  titleLeading?: ReactNode;
  accessory?: ReactNode;
  leading?: ReactNode;
  actions?: ReactNode;
  /**
   * Left undefined, it follows `StoplightContext`. An explicit false overrides the context too,
   * because the fallback is made with `??`.
   */
  compensateForStoplight?: boolean;
  /** A class name; it applies only when no room is left for the window buttons. */
  paddingLeft?: string;
  className?: string;
  isRegeneratingTitle?: boolean;
}

const MAX_TITLE_LENGTH = 100;

function displayForm(title: string): string {
  // Spreading splits the text by code point, so the cut below cannot halve a surrogate pair as
  // slicing the string could. A run of whitespace, line breaks included, counts as one character.
  const characters = [...title.replace(/\s+/g, ' ')];
  const shown = characters.slice(0, MAX_TITLE_LENGTH).join('');
  // A title of 100 characters stays whole. One of 101 keeps its first 100 and gets an ellipsis,
  // after any space at the cut is dropped.
  return characters.length > MAX_TITLE_LENGTH ? `${shown.trimEnd()}…` : shown;
}

function Clickable({ children }: { children: ReactNode }) {
  // An empty slot gets no wrapper at all, so it adds no gap to the row it stands in.
  return children ? (
    <div className="titlebar-no-drag flex shrink-0 items-center gap-1">{children}</div>
  ) : null;
}

export function PageHeader({
  title = '',
  badge,
  titleMenu,
  titleLeading,
  accessory,
  leading,
  actions,
  compensateForStoplight,
  paddingLeft = 'pl-4',
  className,
  isRegeneratingTitle,
}: PageHeaderProps) {
  const shellWantsRoom = useContext(StoplightContext);
  const fullTitle = title.trim();
  // Differs from `fullTitle` when the title was cut or had whitespace collapsed, and the heading
  // then offers the full text as its tooltip. For a blank title the heading is left out and the
  // block turns transparent, its badge included.
  const shownTitle = displayForm(fullTitle);

  const titleBlock = (
    <div
      className={cn(
        'flex min-w-0 max-w-2xl items-center gap-1.5 transition-opacity duration-150',
        !shownTitle && 'opacity-0',
      )}
    >
      {shownTitle && (
        <h1
          dir="auto"
          title={shownTitle === fullTitle ? undefined : fullTitle}
          className={cn('truncate font-semibold text-sm', isRegeneratingTitle && 'animate-title-pulse')}
        >
          {shownTitle}
        </h1>
      )}
      {badge}
    </div>
  );

  return (
    <header
      className={cn(
        'titlebar-drag relative z-panel grid h-[50px] shrink-0 grid-cols-[minmax(max-content,1fr)_minmax(0,auto)_minmax(max-content,1fr)] items-center gap-2 pr-3 transition-[padding] duration-200',
        (compensateForStoplight ?? shellWantsRoom) ? 'pl-21' : paddingLeft,
        className,
      )}
    >
      <div className="flex">
        <Clickable>{leading}</Clickable>
      </div>
      <div className="flex min-w-0 select-none items-center justify-center gap-1.5">
        <Clickable>{titleLeading}</Clickable>
        {titleMenu ? (
          <DropdownMenu>
            <DropdownTrigger className="focus-ring titlebar-no-drag flex h-7 min-w-0 items-center gap-1 rounded-md px-2 transition-colors hover:bg-foreground/5 data-[state=open]:bg-foreground/5">
              {titleBlock}
              <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
            </DropdownTrigger>
            <DropdownPanel align="center" sideOffset={8}>
              {titleMenu}
            </DropdownPanel>
          </DropdownMenu>
        ) : (
          titleBlock
        )}
        <Clickable>{accessory}</Clickable>
      </div>
      <div className="flex justify-end">
        <Clickable>{actions}</Clickable>
      </div>
    </header>
  );
}
