/** A link as it may be logged: its query and fragment can hold codes and tokens. */
export function withoutQuery(link: string): string {
  return link.replace(/[?#].*/s, '');
}
