/** The box shared by text fields, text areas and select triggers. */
export const FIELD_STYLE =
  'w-full text-ellipsis min-w-0 rounded-lg border border-foreground/15 bg-transparent px-3 text-sm outline-none transition-shadow placeholder:text-muted-foreground/85 focus-visible:ring-1 focus-visible:ring-foreground/30 disabled:cursor-not-allowed disabled:opacity-50 aria-invalid:border-destructive aria-invalid:ring-1 aria-invalid:ring-destructive/30';
