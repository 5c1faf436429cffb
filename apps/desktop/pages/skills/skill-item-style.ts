/** Shared by the skills and the "New workflow" item that follows them. */
export const SKILL_CARD =
  'group relative flex flex-col gap-1 rounded-xl bg-card p-2 text-left shadow-minimal transition-shadow [contain-intrinsic-size:auto_18rem] [content-visibility:auto] hover:shadow-medium';
export const SKILL_ROW =
  'group relative flex min-h-14 w-full items-center gap-3 rounded-lg px-2.5 text-left transition-colors hover:bg-foreground/4';
export const SKILL_ROW_TILE =
  'flex size-9 shrink-0 items-center justify-center rounded-lg text-muted-foreground';
export const SKILL_CARD_TEXT = 'line-clamp-3 h-13 px-1.5 text-muted-foreground text-xs leading-[17px]';
